#include <algorithm>

#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/CtlInstance.h"
#include "Graphics/GrFont.h"
#include "Pregame/Character/CrPages.h"
#include "Text/ConstFont.h"
#include "Text/ConstLook.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlScroll.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiArt.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Core/GmCtlColorPick.h"

namespace {

FrameId AddLabel(FrameId frameId, i32 childCode, u32 textId, const char16_t* name) {
    const FrameId id = FrameCreate(frameId, CTLTEXT_STYLE_VCENTER, childCode, CtlTextProc, TextEncodeId(textId), name);
    FrameSetTextStyle(id, TEXT_STYLE_HEADER_2);
    CtlTextSetColor(id, &UI_COLOR_SELECTED);
    CtlTextSetFlags(id, GR_TEXT_SHADOW_DOWN_RIGHT);
    return id;
}

// ---- How tall the character is: a slider beside it, from the smallest to the tallest that it could be ----

class CCrBodyScale : public CUiCtl {
public:
    static u32 FrameProc(const FrameHdr* hdr, const void* msg, void* out) {
        if (hdr->msgId != CR_MSG_APPEARANCE && hdr->msgId != CR_MSG_SEX && hdr->msgId != CR_MSG_PROFESSION)
            return UiCtlProc<CCrBodyScale>(hdr, msg, out);
        UiCtlPtr<CCrBodyScale>(hdr)->Refresh();
        return 0;
    }

private:
    enum EChild : i32 { CHILD_LABEL = 0, CHILD_SLIDER = 1 };
    static constexpr f32 FADE_SECONDS = 1;

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_HEIGHT = 418;
        constexpr CtlSliderRange RANGE{-8, 7};
        m_context = createParam.As<CrContext>();
        AddLabel(m_frameId, CHILD_LABEL, TEXT_HEIGHT, u"Label");
        FrameCreate(m_frameId, CTL_SLIDER_STYLE_VERTICAL, CHILD_SLIDER, UiCtlSliderProc, &RANGE, u"ScaleSlider");
        for (const u32 msgId :
             {u32{FRAME_MSG_PREPARE}, u32{CR_MSG_APPEARANCE}, u32{CR_MSG_SEX}, u32{CR_MSG_PROFESSION}})
            FrameSubscribeMsg(m_frameId, msgId);
        Refresh();
    }

    void OnFrameShow(bool isShown) override {
        if (isShown) FrameFade(m_frameId, 0, 1, FADE_SECONDS, FRAME_FADE_FROM_SOURCE);
    }

    void OnFrameLayout(const FrameMsgLayout&) override { Place(GetSpan()); }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_SLIDER) return;
        if (notify.notifyId == CTL_SLIDER_NOTIFY_CHANGE || notify.notifyId == CTL_SLIDER_NOTIFY_RELEASE)
            m_context->SetAppearance(CHAR_APPEARANCE_HEIGHT, notify.param.Value());
    }

    void OnFramePrepare(f32) override {
        constexpr f32 TOLERANCE = 0.02f;  // of the screen's height: the character breathes
        const PregameSpan span = GetSpan();
        if (std::abs(span.low - m_span.low) > TOLERANCE || std::abs(span.high - m_span.high) > TOLERANCE) Place(span);
    }

    PregameSpan GetSpan() const {
        PregameSpan span{};
        FrameSendMsg(m_context->GetPreviewFrame(), PREGAME_MSG_GET_CREATION_SPAN, {}, &span);
        return span;
    }

    void Refresh() {
        i32 height = static_cast<i32>(m_context->GetAppearance(CHAR_APPEARANCE_HEIGHT));
        if (height > 7) height -= 16;
        CtlSliderSetValue(FrameGetChild(m_frameId, CHILD_SLIDER), height);
        Place(GetSpan());
    }

    // The thumb stands where the head is.
    void Place(const PregameSpan& span) {
        constexpr f32 WIDTH = 32, MIN_HEIGHT = 120, LABEL_GAP = 8;
        const bool isUsable = (span.low != 0 || span.high != 0) && span.high <= 1 && span.low >= -1;
        const FrameId sliderId = FrameGetChild(m_frameId, CHILD_SLIDER),
                      labelId = FrameGetChild(m_frameId, CHILD_LABEL);
        if (isUsable != m_isShown) FrameFade(m_frameId, isUsable ? 0 : 1, isUsable ? 1 : 0, FADE_SECONDS);
        m_isShown = isUsable;
        if (!isUsable) return;
        m_span = span;
        const auto getY = [this](f32 y) {
            const FrameId parentId = FrameGetParent(m_frameId);
            return FrameMapPoint(parentId, FrameNormalizedToLocal(parentId, {0, y}), m_frameId).y;
        };
        const f32 low = getY(span.low), high = getY(span.high);
        const f32 height = std::max(high - low, MIN_HEIGHT), bottom = (low + high - height) / 2;
        FrameSetRect(sliderId, {0, bottom}, {WIDTH, height});
        const Size2f label = FrameMeasure(labelId, {});
        FrameSetRect(labelId, {0, bottom + height + LABEL_GAP}, label);
    }

    CrContext* m_context = nullptr;
    PregameSpan m_span{};
    bool m_isShown = true;
};

// ---- The colours of its clothes: one row for each piece ----

constexpr u32 ROW_MSG_SET_COLOR = FRAME_MSG_EX;  // value: a dye
enum ERowNotify : u32 { ROW_NOTIFY_HELM = FRAME_NOTIFY_EX, ROW_NOTIFY_COLOR };

bool HasHelmColor(u32 profession) {
    return profession != 6 && profession != 9;
}

class CColorRow : public CtlInstance<CColorRow> {
    enum EChild : i32 { CHILD_SHOW_HELM = 0, CHILD_COLORS = 2 };

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_SHOW_HELM = 409, ROWS = 1;
        m_slot = createParam.Value();
        ASSERT(m_slot < EQUIPMENT_SLOTS);
        u32 colors[CR_COLORS];
        for (u32 i = 0; i < CR_COLORS; ++i)
            colors[i] = ConstItemGetCreationColor(i);
        const GmCtlColorPickCreate create{colors, 0, 0, CR_COLORS, ROWS, COLOR_PICK_NONE};
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_COLORS, GmCtlColorPickProc, &create, u"Colors");
        if (m_slot == CR_SLOT_HEAD)
            FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT | CTL_BTN_STYLE_TOGGLE, CHILD_SHOW_HELM, UiCtlBtnProc,
                        TextEncodeId(TEXT_SHOW_HELM), u"ShowHead");
    }

    void OnBuildLayout(Ui::CLayout& layout) override {
        constexpr f32 GAP = 6;
        layout.BeginColumn(Ui::HPLACE_FILL, Ui::VPLACE_TOP, false);
        layout.AddFrame(CHILD_COLORS, Ui::HPLACE_LEFT, Ui::VPLACE_TOP, true);
        layout.AddCustom(GAP, Ui::HPLACE_LEFT, Ui::VPLACE_TOP);
        layout.AddFrame(CHILD_SHOW_HELM, Ui::HPLACE_LEFT, Ui::VPLACE_TOP, true);
        layout.End();
    }

    void OnFrameMsg(const FrameHdr* hdr, const void* msg, void*) override {
        if (hdr->msgId != ROW_MSG_SET_COLOR) return;
        for (u32 i = 0; i < CR_COLORS; ++i)
            if (ConstItemGetCreationColor(i) == FrameParam(msg).Value())
                GmCtlColorPickSelect(FrameGetChild(m_frameId, CHILD_COLORS), i);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_COLORS && notify.notifyId == COLOR_PICK_NOTIFY_PICK) {
            const u32 color = notify.param.Value();
            if (const FrameId id = FrameGetChild(m_frameId, CHILD_SHOW_HELM)) {  // so that the player sees it
                CtlBtnSetChecked(id, true);
                FrameNotify(m_frameId, ROW_NOTIFY_HELM, 1);
            }
            FrameNotify(m_frameId, ROW_NOTIFY_COLOR, color);
        } else if (notify.childCode == CHILD_SHOW_HELM && notify.notifyId == CTL_BTN_NOTIFY_CLICK) {
            FrameNotify(m_frameId, ROW_NOTIFY_HELM, CtlBtnIsChecked(notify.frameId));
        }
    }

    u32 m_slot = 0;
};

class CCrItemColor : public CUiCtl {
public:
    static u32 FrameProc(const FrameHdr* hdr, const void* msg, void* out) {
        if (hdr->msgId != CR_MSG_PROFESSION) return UiCtlProc<CCrItemColor>(hdr, msg, out);
        UiCtlPtr<CCrItemColor>(hdr)->SetForm();
        return 0;
    }

private:
    void OnFrameCreate(FrameParam createParam) override {
        constexpr struct {
            const char16_t *name, *labelName;
            u32 textId;
        } ROWS[CR_ARMOR_SLOTS] = {{u"Head", u"HeadLabel", 385},
                                  {u"Torso", u"TorsoLabel", 386},
                                  {u"Legs", u"LegsLabel", 387},
                                  {u"Hands", u"HandsLabel", 388},
                                  {u"Feet", u"FeetLabel", 389}};
        m_context = createParam.As<CrContext>();
        ASSERT(m_context);
        FrameSubclass(m_frameId, UiArtPanelProc);
        for (u32 slot = 0; slot < CR_ARMOR_SLOTS; ++slot) {
            const i32 code = static_cast<i32>(slot);
            const FrameId id = FrameCreate(m_frameId, 0, code, CColorRow::FrameProc, slot, ROWS[slot].name);
            FrameSendMsg(id, ROW_MSG_SET_COLOR, m_context->GetSlotColour(slot));
            AddLabel(m_frameId, code + static_cast<i32>(CR_ARMOR_SLOTS), ROWS[slot].textId, ROWS[slot].labelName);
        }
        FrameSubscribeMsg(m_frameId, CR_MSG_PROFESSION);
        SetForm();
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const u32 slot = static_cast<u32>(notify.childCode);
        if (slot >= CR_ARMOR_SLOTS || notify.notifyId < FRAME_NOTIFY_EX) return;
        UiPlaySound(CR_SOUND_CLICK);
        const u32 value = notify.param.Value();
        if (notify.notifyId == ROW_NOTIFY_COLOR)
            return m_context->SetSlotColour(slot, ConstItemGetCreationColor(value));
        if (value)
            m_context->SetFlags(CR_FLAG_SHOW_HELM);
        else
            m_context->ClearFlags(CR_FLAG_SHOW_HELM);
    }

    void SetForm() {
        const bool hasHelm = HasHelmColor(m_context->GetProfession());
        FrameShow(FrameGetChild(m_frameId, CR_SLOT_HEAD), hasHelm);
        FrameShow(FrameGetChild(m_frameId, CR_ARMOR_SLOTS), hasHelm);
        FrameSetForm(m_frameId, hasHelm ? u"CharCreate-ItemColorGroup" : u"CharCreate-ItemColorGroupNoHelmColor");
    }

    CrContext* m_context = nullptr;
};

}  // namespace

u32 CrBodyScaleProc(const FrameHdr* hdr, const void* msg, void* out) {
    return CCrBodyScale::FrameProc(hdr, msg, out);
}
u32 CrItemColorProc(const FrameHdr* hdr, const void* msg, void* out) {
    return CCrItemColor::FrameProc(hdr, msg, out);
}
