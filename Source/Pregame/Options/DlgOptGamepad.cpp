#include "Base/Math.h"
#include "Base/Str.h"
#include "Frame/Controls/CtlDropList.h"
#include "Frame/Controls/CtlSlider.h"
#include "Frame/Controls/CtlText.h"
#include "Pregame/Options/DlgOptions.h"
#include "Pregame/Options/OptPage.h"
#include "Settings/Pref.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiApi.h"

namespace {

enum EChild : i32 {
    CHILD_HEADER,
    CHILD_MODE_LABEL,
    CHILD_MODE,
    CHILD_PRESET_LABEL,
    CHILD_PRESET,
    CHILD_SPEED,
    CHILD_SPEED_TEXT,
    CHILD_DYNAMIC,
};

constexpr u32 PRESETS = 3;
constexpr u32 CUSTOM = PRESETS;
constexpr u32 TEXT_SPEED = 79611;
constexpr u32 s_modeTexts[] = {79555, 79556};
constexpr u32 s_presetTexts[] = {79615, 79613, 79614, 79554};  // slow, normal, fast, custom

u32 GetPresetValue(u32 preset) {
    return UiGamepadSpeedToSlider(UiGetGamepadTuning().cursorSpeeds[preset]);
}

class CGamepad : public CUiCtl {
    void OnFrameCreate(FrameParam) override {
        CtlTextSetColor(OptAddHeader(m_frameId, CHILD_HEADER, 79606), &UI_COLOR_SELECTED);
        OptAddLabel(m_frameId, CHILD_MODE_LABEL, 79571);
        FillList(OptAddList(m_frameId, CHILD_MODE), s_modeTexts);
        CtlDropListSelect(Child(CHILD_MODE), PrefGetFlag(PREF_FLAG_ENABLE_GAMEPAD) != 0);
        OptAddLabel(m_frameId, CHILD_PRESET_LABEL, 79616);
        FillList(OptAddList(m_frameId, CHILD_PRESET), s_presetTexts);

        u32 value = PrefGetValue(PREF_VALUE_GAMEPAD_CURSOR_SPEED);
        if (!value) {
            value = UiGamepadSpeedToSlider(UiGetGamepadCursorSpeed());
            PrefSetValue(PREF_VALUE_GAMEPAD_CURSOR_SPEED, value);
        }
        OptAddSlider(m_frameId, CHILD_SPEED, static_cast<i32>(GetPresetValue(0)),
                     static_cast<i32>(GetPresetValue(PRESETS - 1)), value);
        FrameCreate(m_frameId, CTLTEXT_STYLE_VCENTER | CTLTEXT_STYLE_SINGLE_LINE, CHILD_SPEED_TEXT, CtlTextProc);
        CtlTextSetColor(Child(CHILD_SPEED_TEXT), &UI_COLOR_SELECTED);
        OptAddCheck(m_frameId, CHILD_DYNAMIC, 79612, PrefGetFlag(PREF_FLAG_GAMEPAD_ADVANCED_TARGETING_DYNAMIC_MODE));
        ShowSpeed();
    }

    static void FillList(FrameId listId, std::span<const u32> texts) {
        for (const u32 textId : texts)
            CtlDropListAddItem(listId, TextEncodeId(textId), 0);
    }

    void Arrange(CUiRoom& room) override {
        const f32 labelWidth = 10 + OptMeasureLabels(m_frameId, {CHILD_MODE_LABEL, CHILD_PRESET_LABEL});
        room.TopNarrow(CHILD_HEADER);
        room.Gap(6);
        OptPlaceRow(room, CHILD_MODE_LABEL, labelWidth, CHILD_MODE);
        OptPlaceRow(room, CHILD_PRESET_LABEL, labelWidth, CHILD_PRESET);
        room.Inset(labelWidth, FRAME_MARGIN_LEFT);
        OptPlaceRow(room, CHILD_SPEED_TEXT, 60, CHILD_SPEED);
        room.Gap(6);
        room.TopNarrow(CHILD_DYNAMIC);
    }

    u32 GetValue() const { return static_cast<u32>(CtlSliderGetValue(Child(CHILD_SPEED))); }

    void ShowSpeed() {
        const u32 value = GetValue();
        u32 preset = 0;
        while (preset < PRESETS && GetPresetValue(preset) != value)
            ++preset;
        CtlDropListSelect(Child(CHILD_PRESET), preset);
        const u32 hundredths = MathRoundToUnsigned(UiGamepadSliderToSpeed(value) * 100);
        char16_t decimals[3];
        StrPrintf(decimals, u"%02u", hundredths % 100);
        CtlTextSetCodedText(Child(CHILD_SPEED_TEXT),
                            TextEncodeIdArgs(TEXT_SPEED, {{TEXT_NUM1, hundredths / 100}, {TEXT_STR1, decimals}}));
    }
    void ApplySpeed() {
        PrefSetValue(PREF_VALUE_GAMEPAD_CURSOR_SPEED, GetValue());
        const f32 speed = UiGamepadSliderToSpeed(GetValue());
        const f32 seconds = UiGetGamepadTuning().cursorAccelerationTime;
        GamepadSetSpeed(speed, seconds > 0 ? speed / seconds : 0);
        ShowSpeed();
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const u32 param = notify.param.Value();
        switch (notify.childCode) {
            case CHILD_MODE:
                if (notify.notifyId != CTL_DROPLIST_NOTIFY_SELECT) break;
                FrameSetGamepadModifierMode(param == 1);
                PrefSetFlag(PREF_FLAG_ENABLE_GAMEPAD, param == 1);
                break;
            case CHILD_PRESET:
                if (notify.notifyId != CTL_DROPLIST_NOTIFY_SELECT || param == CUSTOM) break;
                CtlSliderSetValue(Child(CHILD_SPEED), static_cast<i32>(GetPresetValue(param)));
                ApplySpeed();
                break;
            case CHILD_SPEED:
                if (notify.notifyId == CTL_SLIDER_NOTIFY_CHANGE) ShowSpeed();
                if (notify.notifyId == CTL_SLIDER_NOTIFY_RELEASE) ApplySpeed();
                break;
            case CHILD_DYNAMIC:
                if (OptIsCheck(notify))
                    PrefSetFlag(PREF_FLAG_GAMEPAD_ADVANCED_TARGETING_DYNAMIC_MODE,
                                notify.notifyId == OPT_NOTIFY_CHECKED);
                break;
        }
    }
};

}  // namespace

u32 DlgOptGamepadProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGamepad>(hdr, msg, out);
}
