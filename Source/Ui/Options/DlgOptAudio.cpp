/*
 * Shows the sound options and keeps them in step with the preferences. OnFrameCreate adds the
 * controls with placeholder values, and Refresh then fills them from the stored preferences. A
 * moved slider or a changed check box is written to its preference at once, through OnFrameNotify
 * and OnSlide, so there is nothing to confirm. Reset writes the defaults and calls Refresh to
 * bring the controls into line.
 */
#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlSlider.h"
#include "Frame/Controls/CtlText.h"
#include "Settings/Param.h"
#include "Settings/Pref.h"
#include "Text/TextApi.h"
#include "Ui/Options/DlgOptions.h"
#include "Ui/Options/OptPage.h"

namespace {

// The codes 1 to 12 between the header and the first check box belong to the six volumes in
// s_volumes.
enum EChild : i32 {
    CHILD_HEADER = 0,
    CHILD_QUIET_IN_BACKGROUND = 13,
    CHILD_QUALITY_TITLE = 14,
    CHILD_QUALITY_TEXT = 15,
    CHILD_QUALITY_LABEL = 16,
    CHILD_QUALITY = 17,
    CHILD_OPTIMIZE_STEREO = 18,
    CHILD_OUTPUT = 19,
    CHILD_SOFTWARE_3D = 20,
    CHILD_RESET = 21,
};

struct Volume {
    i32 labelCode;  // the slider has the next one
    u32 labelTextId;
    u32 pref;
    u32 defaultValue;
};
// Each row takes two child codes, so the label codes go up in steps of two; Refresh, OnSlide and
// the layout rely on labelCode + 1 being the slider.
constexpr Volume s_volumes[] = {
    {1, 78870, PREF_VALUE_VOL_MASTER, 100},   {3, 1413, PREF_VALUE_VOL_MUSIC, 75},
    {5, 1411, PREF_VALUE_VOL_BACKGROUND, 75}, {7, 1412, PREF_VALUE_VOL_EFFECT, 75},
    {9, 38705, PREF_VALUE_VOL_DIALOG, 75},    {11, 38706, PREF_VALUE_VOL_UI, 75},
};
constexpr u32 MAX_QUALITY = 4, DEFAULT_QUALITY = 2;

enum EText : u32 { TEXT_OUTPUT = 83470, TEXT_OUTPUT_NONE = 83471 };

class CAudio : public COptPage<CAudio> {
    void OnFrameCreate(FrameParam) override {
        OptAddHeader(m_frameId, CHILD_HEADER, 1410);
        for (const Volume& volume : s_volumes) {
            OptAddText(m_frameId, volume.labelCode, volume.labelTextId, nullptr);
            OptAddSlider(m_frameId, volume.labelCode + 1, 0, 100, 0);
        }
        OptAddCheck(m_frameId, CHILD_QUIET_IN_BACKGROUND, 50543, false);
        OptAddText(m_frameId, CHILD_QUALITY_TITLE, 1414, nullptr);
        OptAddText(m_frameId, CHILD_QUALITY_TEXT, 50541, nullptr);
        OptAddText(m_frameId, CHILD_QUALITY_LABEL, 50542, nullptr);
        OptAddSlider(m_frameId, CHILD_QUALITY, 0, MAX_QUALITY, 0);
        OptAddCheck(m_frameId, CHILD_SOFTWARE_3D, 79620, false);
        OptAddCheck(m_frameId, CHILD_OPTIMIZE_STEREO, 83476, false);
        // The text has a place for an argument, so it is set a second time in coded form, with the
        // text for no output filled in.
        CtlTextSetCodedText(OptAddText(m_frameId, CHILD_OUTPUT, TEXT_OUTPUT, nullptr),
                            TextEncodeIdArgs(TEXT_OUTPUT, {{TEXT_CODED1, TextEncodeId(TEXT_OUTPUT_NONE)}}));
        OptAddButton(m_frameId, CHILD_RESET, 22);
        // Has to come last, as it sets values on children that must exist by then.
        Refresh();
    }

    void OnBuildLayout(Ui::CLayout& layout) override {
        // Half a line of the header, so the gaps follow the size of the text.
        const f32 gap = FrameGetTextHeight(Child(CHILD_HEADER)) / 2;
        const auto add = [&](i32 code) { layout.AddFrame(code, Ui::HPLACE_LEFT, Ui::VPLACE_TOP, true); };
        const auto addGap = [&] { layout.AddCustom(gap, Ui::HPLACE_LEFT, Ui::VPLACE_TOP); };
        const auto addSlider = [&](i32 code) { layout.AddFrame(code, Ui::HPLACE_FILL, Ui::VPLACE_TOP, true); };
        layout.BeginColumn(Ui::HPLACE_FILL, Ui::VPLACE_TOP, true);
        add(CHILD_HEADER);
        for (const Volume& volume : s_volumes) {
            add(volume.labelCode);
            addSlider(volume.labelCode + 1);
            // Sets the master volume apart from the five volumes below it.
            if (volume.pref == PREF_VALUE_VOL_MASTER) addGap();
        }
        add(CHILD_QUIET_IN_BACKGROUND);
        addGap();
        add(CHILD_QUALITY_TITLE);
        add(CHILD_QUALITY_TEXT);
        add(CHILD_QUALITY_LABEL);
        addSlider(CHILD_QUALITY);
        // The order here decides what is seen, not the child codes: 20 comes before 18 and 19.
        for (const i32 code : {CHILD_SOFTWARE_3D, CHILD_OPTIMIZE_STEREO, CHILD_OUTPUT}) {
            addGap();
            add(code);
        }
        add(CHILD_RESET);
        layout.End();
    }

    void Refresh() {
        for (const Volume& volume : s_volumes)
            OptSetSlider(Child(volume.labelCode + 1), 0, 100, PrefGetValue(volume.pref));
        // The box says the opposite of the flag: it is checked when the sound does not have global
        // focus. OnFrameNotify turns it round again when storing.
        CtlBtnSetChecked(Child(CHILD_QUIET_IN_BACKGROUND), !PrefGetFlag(PREF_FLAG_SOUND_GLOBAL_FOCUS));
        OptSetSlider(Child(CHILD_QUALITY), 0, MAX_QUALITY, PrefGetValue(PREF_VALUE_SOUND_QUALITY));
        // With PARAM_SMIX the player can't change this box, though it still shows the stored flag.
        FrameEnable(Child(CHILD_SOFTWARE_3D), !ParamGetFlag(PARAM_SMIX));
        CtlBtnSetChecked(Child(CHILD_SOFTWARE_3D), PrefGetFlag(PREF_FLAG_SOUND_SOFTWARE_3D));
        CtlBtnSetChecked(Child(CHILD_OPTIMIZE_STEREO), PrefGetFlag(PREF_FLAG_SOUND_OPTIMIZE_STEREO));
    }
    void Reset() {
        for (const Volume& volume : s_volumes)
            PrefSetValue(volume.pref, volume.defaultValue);
        PrefSetValue(PREF_VALUE_SOUND_QUALITY, DEFAULT_QUALITY);
        // Hardware 3D and EAX have no control on this page but are switched off with the rest.
        // Clearing the global focus flag leaves the box for quiet in the background checked.
        for (const u32 flag : {PREF_FLAG_SOUND_OPTIMIZE_STEREO, PREF_FLAG_SOUND_HARDWARE_3D, PREF_FLAG_SOUND_EAX,
                               PREF_FLAG_SOUND_GLOBAL_FOCUS})
            PrefSetFlag(flag, false);
        // On by default, except with PARAM_SMIX, where the box is disabled as well.
        PrefSetFlag(PREF_FLAG_SOUND_SOFTWARE_3D, !ParamGetFlag(PARAM_SMIX));
        // Setting the preferences doesn't touch the controls in this class, so they are read again
        // here.
        Refresh();
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId == FRAME_NOTIFY_SIZE) return;
        // False for a box that was unchecked, but also for notifications that have nothing to do
        // with checking. The cases below therefore ask OptIsCheck first; without it an unrelated
        // notification would be stored as unchecked.
        const bool isChecked = notify.notifyId == OPT_NOTIFY_CHECKED;
        switch (notify.childCode) {
            case CHILD_QUIET_IN_BACKGROUND:
                if (OptIsCheck(notify)) PrefSetFlag(PREF_FLAG_SOUND_GLOBAL_FOCUS, !isChecked);
                break;
            case CHILD_OPTIMIZE_STEREO:
                if (OptIsCheck(notify)) PrefSetFlag(PREF_FLAG_SOUND_OPTIMIZE_STEREO, isChecked);
                break;
            case CHILD_SOFTWARE_3D:
                if (OptIsCheck(notify)) PrefSetFlag(PREF_FLAG_SOUND_SOFTWARE_3D, isChecked);
                break;
            case CHILD_RESET:
                if (notify.notifyId == CTL_BTN_NOTIFY_CLICK) Reset();
                break;
            default:
                // The sliders have no cases of their own, and OnSlide finds the preference by the
                // child code.
                if (notify.notifyId == CTL_SLIDER_NOTIFY_CHANGE) OnSlide(notify.childCode, notify.param.Value());
                break;
        }
    }
    static void OnSlide(i32 code, u32 value) {
        // The quality slider has code 17 and the volume sliders have even codes from 2 to 12, so
        // the loop finds nothing for it. Code 4 fits the row with label 3 and sets the music
        // volume.
        if (code == CHILD_QUALITY) PrefSetValue(PREF_VALUE_SOUND_QUALITY, value);
        for (const Volume& volume : s_volumes)
            if (code == volume.labelCode + 1) PrefSetValue(volume.pref, value);
    }
};

}  // namespace

u32 DlgOptAudioProc(const FrameHdr* hdr, const void* msg, void* out) {
    return CAudio::FrameProc(hdr, msg, out);
}
