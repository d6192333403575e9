#include "Base/Math.h"
#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlImageList.h"
#include "Frame/Controls/CtlSlider.h"
#include "Frame/Controls/CtlText.h"
#include "Image/ImgFormat.h"
#include "Pregame/Options/DlgOptions.h"
#include "Pregame/Options/OptPage.h"
#include "Settings/Param.h"
#include "Settings/Pref.h"
#include "Sound/SndMain.h"
#include "Text/ConstFile.h"
#include "Text/TextApi.h"
#include "Ui/Core/UiTip.h"

namespace {

enum EChild : i32 {
    CHILD_HEADER = 0,
    CHILD_MASTER = 2,
    CHILD_QUIET_IN_BACKGROUND = 13,
    CHILD_QUALITY_TITLE = 14,
    CHILD_QUALITY_TEXT = 15,
    CHILD_QUALITY_LABEL = 16,
    CHILD_QUALITY = 17,
    CHILD_OPTIMIZE_STEREO = 18,
    CHILD_OUTPUT = 19,
    CHILD_SOFTWARE_3D = 20,
    CHILD_RESET = 21,
    CHILD_PLUGIN = 22,
};

constexpr u32 TEXT_MASTER = 78870;
struct Volume {
    i32 labelCode;  // the slider has the next one
    u32 labelTextId;
    u32 pref;
    u32 type;
};
constexpr Volume s_volumes[] = {
    {3, 1413, PREF_VALUE_VOL_MUSIC, SND_TYPE_MUSIC},   {5, 1411, PREF_VALUE_VOL_BACKGROUND, SND_TYPE_BACKGROUND},
    {7, 1412, PREF_VALUE_VOL_EFFECT, SND_TYPE_EFFECT}, {9, 38705, PREF_VALUE_VOL_DIALOG, SND_TYPE_DIALOG},
    {11, 38706, PREF_VALUE_VOL_UI, SND_TYPE_UI},
};
constexpr u32 MAX_QUALITY = 4;

enum EText : u32 { TEXT_OUTPUT = 83470, TEXT_OUTPUT_KINDS = 83471 };  // 5, by ESndSpeakerMode

u32 GetPercent(u32 type) {
    return MathRoundToUnsigned(SndGetTypeScale(type) * 100);
}

// What has become of the player's own music library; without one there is nothing to see.
class CDirectSongStatus : public CUiCtl {
    void OnFrameCreate(FrameParam) override {
        constexpr struct {
            u32 tipTextId;
            u32 image;
        } STATES[] = {{481, 1}, {482, 3}, {483, 0}};
        const u32 state = SndGetMusicPluginState() - 1;
        if (state >= arrsize(STATES)) return;
        constexpr u32 FILE_IMAGES = 153578;
        const HFrameImageList images = FrameImageListCreateFromArt(GR_FORMAT_ARGB8888, GR_TEXOP_BLEND, 0, {64, 64},
                                                                   {128, 128}, ConstFileName(FILE_IMAGES), 4);
        const CtlImageListImage image{images, STATES[state].image};
        const FrameId id =
            FrameCreate(m_frameId, FRAME_STYLE_FILL | FRAME_STYLE_PARENT_SIZE, 0, CtlImageListProc, &image);
        HandleClose(images);
        FrameSetMouseFlags(id, FRAME_MOUSE_HOVER, 0);  // for the tip
        UiTipSetText(id, TextEncodeId(STATES[state].tipTextId));
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        const FrameId id = Child(0);
        *measure.size = id ? FrameGetIdealSize(id) : Size2f{};
    }
};

class CAudio : public CUiCtl {
    void OnFrameCreate(FrameParam) override {
        OptAddHeader(m_frameId, CHILD_HEADER, 1410);
        OptAddText(m_frameId, CHILD_MASTER - 1, TEXT_MASTER, nullptr);
        OptAddSlider(m_frameId, CHILD_MASTER, 0, 100, 0);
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
        CtlTextSetCodedText(
            OptAddText(m_frameId, CHILD_OUTPUT, TEXT_OUTPUT, nullptr),
            TextEncodeIdArgs(TEXT_OUTPUT,
                             {{TEXT_CODED1, TextEncodeId(TEXT_OUTPUT_KINDS + SndGetDeviceSpeakerMode())}}));
        OptAddButton(m_frameId, CHILD_RESET, 22);
        FrameSetLayer(FrameCreate(m_frameId, 0, CHILD_PLUGIN, UiCtlProc<CDirectSongStatus>, {}, u"DirectSongStatus"),
                      1);
        Refresh();
    }

    void Arrange(CUiRoom& room) override {
        const f32 gap = FrameGetTextHeight(Child(CHILD_HEADER)) / 2;
        room.TopNarrow(CHILD_HEADER);
        room.TopNarrow(CHILD_MASTER - 1);
        room.Top(CHILD_MASTER);
        room.Gap(gap);
        for (const Volume& volume : s_volumes) {
            room.TopNarrow(volume.labelCode);
            room.Top(volume.labelCode + 1);
        }
        room.TopNarrow(CHILD_QUIET_IN_BACKGROUND);
        room.Gap(gap);
        room.TopNarrow(CHILD_QUALITY_TITLE);
        room.TopNarrow(CHILD_QUALITY_TEXT);
        room.TopNarrow(CHILD_QUALITY_LABEL);
        room.Top(CHILD_QUALITY);
        for (const i32 code : {CHILD_SOFTWARE_3D, CHILD_OPTIMIZE_STEREO, CHILD_OUTPUT}) {
            room.Gap(gap);
            room.TopNarrow(code);
        }
        room.TopNarrow(CHILD_RESET);
        room.TopNarrow(CHILD_PLUGIN);
    }

    void Refresh() {
        OptSetSlider(Child(CHILD_MASTER), 0, 100, PrefGetValue(PREF_VALUE_VOL_MASTER));
        for (const Volume& volume : s_volumes)
            OptSetSlider(Child(volume.labelCode + 1), 0, 100, GetPercent(volume.type));
        CtlBtnSetChecked(Child(CHILD_QUIET_IN_BACKGROUND), !SndGetGlobalFocus());
        OptSetSlider(Child(CHILD_QUALITY), 0, MAX_QUALITY, SndGetQuality());
        Enable(CHILD_SOFTWARE_3D, !ParamGetFlag(PARAM_SMIX));
        CtlBtnSetChecked(Child(CHILD_SOFTWARE_3D), SndGetUseOpenAL());
        CtlBtnSetChecked(Child(CHILD_OPTIMIZE_STEREO), SndGetForceStereo());
    }
    void Reset() {
        SndResetOptions();
        SndSetUseOpenAL(!ParamGetFlag(PARAM_SMIX));
        SetMaster(100);
        for (const Volume& volume : s_volumes)
            PrefSetValue(volume.pref, GetPercent(volume.type));
        PrefSetValue(PREF_VALUE_SOUND_QUALITY, SndGetQuality());
        PrefSetFlag(PREF_FLAG_SOUND_OPTIMIZE_STEREO, SndGetForceStereo());
        PrefSetFlag(PREF_FLAG_SOUND_HARDWARE_3D, SndGetHardware3d());
        PrefSetFlag(PREF_FLAG_SOUND_EAX, SndGetEax());
        PrefSetFlag(PREF_FLAG_SOUND_SOFTWARE_3D, SndGetUseOpenAL());
        PrefSetFlag(PREF_FLAG_SOUND_GLOBAL_FOCUS, SndGetGlobalFocus());
        Refresh();
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (OptIsCheck(notify)) OnCheck(notify.childCode, notify.notifyId == OPT_NOTIFY_CHECKED);
        if (notify.childCode == CHILD_RESET) {
            if (notify.notifyId == CTL_BTN_NOTIFY_CLICK) Reset();
        } else if (notify.notifyId == CTL_SLIDER_NOTIFY_CHANGE) {
            OnSlide(notify.childCode, notify.param.Value());
        }
    }
    static void OnCheck(i32 code, bool isChecked) {
        switch (code) {
            case CHILD_QUIET_IN_BACKGROUND:
                SndSetGlobalFocus(!isChecked);
                PrefSetFlag(PREF_FLAG_SOUND_GLOBAL_FOCUS, !isChecked);
                break;
            case CHILD_OPTIMIZE_STEREO:
                SndSetForceStereo(isChecked);
                PrefSetFlag(PREF_FLAG_SOUND_OPTIMIZE_STEREO, isChecked);
                break;
            case CHILD_SOFTWARE_3D:
                SndSetUseOpenAL(isChecked);
                PrefSetFlag(PREF_FLAG_SOUND_SOFTWARE_3D, isChecked);
                break;
        }
    }
    static void SetMaster(u32 percent) {
        SndSetMasterScale(static_cast<f32>(percent) / 100);
        PrefSetValue(PREF_VALUE_VOL_MASTER, percent);
    }
    static void OnSlide(i32 code, u32 value) {
        if (code == CHILD_MASTER) SetMaster(value);
        if (code == CHILD_QUALITY) {
            SndSetQuality(value);
            PrefSetValue(PREF_VALUE_SOUND_QUALITY, value);
        }
        for (const Volume& volume : s_volumes) {
            if (code != volume.labelCode + 1) continue;
            SndSetTypeVolume(volume.type, static_cast<f32>(value) / 100);
            PrefSetValue(volume.pref, value);
        }
    }
};

}  // namespace

u32 DlgOptAudioProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAudio>(hdr, msg, out);
}
