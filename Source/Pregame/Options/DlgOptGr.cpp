/*
 * Runs the graphics options page: it fills the lists from the device, and turns what the player
 * picks into device metrics and stored preferences. A pick in the resolution, refresh or
 * multisample list goes through ApplyAndAsk, which applies these three lists together and then
 * reverts, asks or accepts. The way back is a set of list indices kept as user data on the lists,
 * so they must be filled and selected before it is saved. The quality slider writes a whole preset
 * without asking. The nested advanced page is sent a refresh after such changes, and notifies this
 * page after its own.
 */
#include <algorithm>

#include "Base/Str.h"
#include "Event/Event.h"
#include "Frame/Controls/CtlDropList.h"
#include "Frame/Controls/CtlSlider.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Mission/MsCliConfig.h"
#include "Graphics/GrDevice.h"
#include "Graphics/PostProc.h"
#include "Map/MapApi.h"
#include "Net/NetCli.h"
#include "Pregame/Options/DlgOptions.h"
#include "Pregame/Options/DlgTimeout.h"
#include "Pregame/Options/OptPage.h"
#include "Settings/Pref.h"
#include "Setup/Alert.h"
#include "Text/ConstTxtEmb.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiApi.h"
#include "View/AvApi.h"

namespace {

// OnFrameNotify gets these codes as childCode and Child() looks frames up by them, so they must
// differ within the page. CHILD_COUNTDOWN isn't made with the rest but by AskToKeep;
// OnScreenChanged takes its presence as the sign that a question is open.
enum EChild : i32 {
    CHILD_ADVANCED = 0,
    CHILD_RESOLUTION_LABEL = 1,
    CHILD_REFRESH_LABEL = 2,
    CHILD_MULTI_SAMPLE_LABEL = 3,
    CHILD_QUALITY_LABEL = 4,
    CHILD_QUALITY_LOW = 5,
    CHILD_QUALITY_HIGH = 6,
    CHILD_SCALE_LABEL = 7,
    CHILD_COUNTDOWN = 8,
    CHILD_MESSAGE = 9,
    CHILD_HEADER = 10,
    CHILD_RESOLUTION = 11,
    CHILD_REFRESH = 12,
    CHILD_MULTI_SAMPLE = 13,
    CHILD_QUALITY = 14,
    CHILD_SCALE = 15,
    CHILD_DPI = 16,
};

enum EText : u32 {
    TEXT_RESOLUTION = 1352,
    TEXT_REFRESH_RATE = 1354,
    TEXT_REFRESH_DEFAULT = 1355,
    TEXT_REJECTED = 1356,
    TEXT_KEEP_QUESTION = 1373,
    TEXT_REVERT = 30,
    TEXT_KEEP = 1374,
};

// FillResolutions stores the index as the row's borderless value, which Apply hands to
// UiSetWindowStyle. Moving an entry would therefore put its text on a different window style.
constexpr u32 s_windowedTexts[] = {1351, 78864, 100267};  // by GR_METRIC_BORDERLESS
constexpr u32 COUNTDOWN_SECONDS = 15;

// One row of the resolution list, at the same index in m_resolutions as in the list. A windowed
// row has width and height 0, as only its borderless value counts. The two refresh fields cut a
// slice out of m_refreshRates; the windowed rows share the slice at 0 with length 1.
struct OptGrResolution {
    u32 mode;  // EGrMode
    u32 borderless;
    u32 width, height;
    u32 firstRefresh;  // in the page's rates
    u32 refreshCount;
};

// One possible row of the multisample list. The first two both have value 0, because FXAA is a
// post-processing effect and not a device setting, so a value alone can't tell them apart.
struct MultiSample {
    u32 caps;  // that it needs
    u32 textId;
    u32 value;  // GR_METRIC_ANTIALIAS
};
constexpr MultiSample s_multiSamples[] = {{0, 1360, 0},
                                          {GR_CAPS_PIXEL_SHADER_3_0, 79607, 0},
                                          {GR_CAPS_SAMPLES_2, 1361, 1},
                                          {GR_CAPS_SAMPLES_3, 1362, 2},
                                          {GR_CAPS_SAMPLES_4, 1363, 3},
                                          {GR_CAPS_SAMPLES_8, 100268, 4}};
// Indices into s_multiSamples. The rows from ROW_SAMPLES on are the ones that set device samples,
// and their values run on from 1 without a gap, which FillMultiSamples relies on to get from a
// value to its row.
constexpr u32 ROW_NONE = 0, ROW_FXAA = 1, ROW_SAMPLES = 2;

// The value is the interface step. It is signed, but goes through the list's item data as u32, so
// -1 becomes 0xFFFFFFFF there; filling and selecting use the same cast and so still match.
struct Scale {
    u32 textId;
    i32 value;
};
constexpr Scale s_scales[] = {{1397, -1}, {1396, 0}, {1398, 1}, {1399, 2}, {79617, 3}, {79618, 4}};

// What one stop of the quality slider sets, in the units of the preferences themselves. That is
// why textureLod goes down, from 1 to 0, where the other numbers go up.
struct Preset {
    u32 terrain, reflections, shaders, filtering, shadows, textureLod;
    bool hasPostProcess, hasPlayerResolution;
};
// The index is the slider position. GetQuality finds the position again from terrain,
// post-processing, reflections and shadows, so a change to those columns needs a matching change
// there.
constexpr Preset s_presets[] = {{1, 0, 1, 0, 1, 1, false, false},
                                {2, 1, 2, 0, 2, 0, false, false},
                                {3, 2, 3, 0, 3, 0, true, false},
                                {3, 3, 3, 1, 4, 0, true, true}};

// The device keeps separate metrics for each mode. Writing just the current one would bring the
// old value back when the player switches between window and full screen.
void SetBothModes(u32 metric, u32 value) {
    for (const u32 mode : {GR_MODE_WINDOWED, GR_MODE_FULL_SCREEN})
        GrDeviceSetModeMetric({}, mode, metric, value);
}

// Stores the flag, then starts or stops the effects only if they aren't already in that state.
// Effects that already run keep the mask they were started with; Apply has its own restart for a
// changed mask.
void SetPostProcess(bool isOn) {
    PrefSetFlag(PREF_FLAG_POST_PROCESS, isOn);
    if (isOn && !PostProcIsInitialized()) PostProcInit(PrefGetPostProcessMask());
    if (!isOn && PostProcIsInitialized()) PostProcShutdown();
}

// The selections in the lists are the working state: Apply takes no values but reads what is
// selected. The refresh list shows the slice that belongs to the selected resolution, so the two
// have to be changed together.
class CGraphics : public CUiCtl {
    // ---- Making it ----

    void OnFrameCreate(FrameParam) override {
        OptAddHeader(m_frameId, CHILD_HEADER, 1349);
        OptAddText(m_frameId, CHILD_RESOLUTION_LABEL, 1350, u"TxtResolution");
        OptAddList(m_frameId, CHILD_RESOLUTION, u"DropResolution");
        OptAddText(m_frameId, CHILD_REFRESH_LABEL, 1353, u"TxtRefresh");
        OptAddList(m_frameId, CHILD_REFRESH, u"DropRefresh");
        OptAddText(m_frameId, CHILD_SCALE_LABEL, 1395, u"TxtScale");
        OptAddList(m_frameId, CHILD_SCALE, u"DropScale");
        OptAddText(m_frameId, CHILD_MULTI_SAMPLE_LABEL, 1364, u"TxtMultiSample");
        OptAddList(m_frameId, CHILD_MULTI_SAMPLE, u"DropMultiSample");
        OptAddCheck(m_frameId, CHILD_DPI, 79619, PrefGetFlag(PREF_FLAG_DPI_SCALING), u"ChkDpiScaling");
        OptAddText(m_frameId, CHILD_QUALITY_LABEL, 1357, u"TxtQualityLabel");
        OptAddText(m_frameId, CHILD_QUALITY_LOW, 1358, u"TxtQualityLow");
        OptAddText(m_frameId, CHILD_QUALITY_HIGH, 1359, u"TxtQualityHigh", CTLTEXT_STYLE_RIGHT);
        // The range is that of the preset indices, 0 to 3, so ApplyPreset can use the slider's
        // value directly. The starting 0 is replaced by ShowCurrent below.
        OptAddSlider(m_frameId, CHILD_QUALITY, 0, arrsize(s_presets) - 1, 0, u"SliderQuality");
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_ADVANCED, DlgOptGrAdvancedProc, {}, u"Advanced");
        // The order counts: ShowCurrent indexes m_resolutions and selects rows, so the resolutions
        // must be there first, and SaveRevertPoint reads the selections that ShowCurrent makes.
        FillScales();
        FillResolutions();
        ShowCurrent();
        SaveRevertPoint();
    }

    void Arrange(CUiRoom& room) override {
        // Label rows and the list rows under them share this width, which keeps each label above
        // its own list.
        constexpr f32 LEFT_WIDTH = 300;
        room.TopNarrow(CHILD_HEADER);
        room.Gap(3);
        OptPlaceRow(room, CHILD_RESOLUTION_LABEL, LEFT_WIDTH, CHILD_REFRESH_LABEL);
        OptPlaceRow(room, CHILD_RESOLUTION, LEFT_WIDTH, CHILD_REFRESH);
        OptPlaceRow(room, CHILD_SCALE_LABEL, LEFT_WIDTH, CHILD_MULTI_SAMPLE_LABEL);
        OptPlaceRow(room, CHILD_SCALE, LEFT_WIDTH, CHILD_MULTI_SAMPLE);
        room.TopNarrow(CHILD_DPI);
        room.Gap(3);
        room.TopNarrow(CHILD_QUALITY_LABEL);
        room.Gap(1);
        room.Left(CHILD_QUALITY_LOW);
        room.Right(CHILD_QUALITY_HIGH);
        room.EndRow(FRAME_MARGIN_TOP);
        room.Top(CHILD_QUALITY);
        room.Top(CHILD_ADVANCED);
    }

    // ---- Lists ----

    void FillResolutions() {
        // Rate 0 stands for the default rate and is the one entry that the windowed rows point to.
        // This method appends without clearing, so it may run only once for a page.
        m_refreshRates.Add(0);
        for (u32 variant = 0; variant < arrsize(s_windowedTexts); ++variant)
            m_resolutions.Add({GR_MODE_WINDOWED, variant, 0, 0, 0, 1});

        // The field order matters. The defaulted comparison goes by width, then height, then rate,
        // so sorting puts the rates of one size next to each other, lowest first.
        struct Mode {
            u32 width, height, rate;
            auto operator<=>(const Mode&) const = default;
        };
        TArray<Mode> modes;
        u32 width, height, colorBits, rate;
        // Runs until the device has no further mode. Both limits must be met: 1024 x 576 is left
        // out for its height.
        for (u32 i = 0; GrDeviceEnumMode(0, 0, i, &width, &height, &colorBits, &rate); ++i)
            if (colorBits >= 24 && width >= 800 && height >= 600) modes.Add({width, height, rate});
        // The loop below starts a new row whenever the size differs from the last one. Unsorted, a
        // size that the device lists in two places would get two rows.
        std::sort(modes.begin(), modes.end());
        for (const Mode& mode : modes) {
            // The windowed rows come first, so there is a last row even for the first mode, and
            // its 0 x 0 differs from any size let through above. The reference may dangle once
            // m_resolutions grows, so it is read only before the Add, and the count below goes
            // through a new lookup.
            const OptGrResolution& last = m_resolutions[m_resolutions.Count() - 1];
            if (last.width != mode.width || last.height != mode.height) {
                // Each size starts with a default entry, hence the count of 1 and the 0 added
                // next. If 1920 x 1080 at 60 and 144 comes first, the rates become 0, 0, 60, 144
                // and the row gets firstRefresh 1 and refreshCount 3.
                m_resolutions.Add({GR_MODE_FULL_SCREEN, 0, mode.width, mode.height, m_refreshRates.Count(), 1});
                m_refreshRates.Add(0);
            }
            m_refreshRates.Add(mode.rate);
            ++m_resolutions[m_resolutions.Count() - 1].refreshCount;
        }

        const FrameId listId = Child(CHILD_RESOLUTION);
        for (const OptGrResolution& resolution : m_resolutions) {
            // Just enough for two u32 of ten digits, the three characters between them and the
            // terminator: 10 + 3 + 10 + 1 = 24.
            char16_t dims[24];
            StrPrintf(dims, u"%u x %u", resolution.width, resolution.height);
            const bool isWindowed = resolution.mode == GR_MODE_WINDOWED;
            // Rows are added in the order of m_resolutions, so the list index is enough to find
            // the entry and the item data stays 0.
            CtlDropListAddItem(listId,
                               isWindowed ? TextEncodeId(s_windowedTexts[resolution.borderless])
                                          : TextEncodeIdArgs(TEXT_RESOLUTION, {{TEXT_STR1, dims}}),
                               0);
        }
    }

    // Shows the rates of one resolution and goes back to the default one. Callers that want
    // another rate, like ShowCurrent and Revert, must select it after this call. The count is at
    // least 1, so entry 0 exists and Apply finds a selection.
    void FillRefreshRates(const OptGrResolution& resolution) {
        ASSERT(resolution.refreshCount);
        const FrameId listId = Child(CHILD_REFRESH);
        CtlDropListClear(listId);
        for (u32 i = 0; i < resolution.refreshCount; ++i) {
            const u32 rate = m_refreshRates[resolution.firstRefresh + i];
            CtlDropListAddItem(
                listId,
                rate ? TextEncodeIdArgs(TEXT_REFRESH_RATE, {{TEXT_NUM1, rate}}) : TextEncodeId(TEXT_REFRESH_DEFAULT),
                0);
        }
        CtlDropListSelect(listId, 0);
        // A windowed row has just the default entry, so there is nothing to pick.
        FrameEnable(listId, resolution.mode == GR_MODE_FULL_SCREEN);
    }

    // Rebuilds the list with the rows that can be used now. Skipped rows make list index and table
    // row differ, so the row goes into the item data: with post-processing off, index 1 can be row
    // 2. Apply reads the row back from there.
    void FillMultiSamples() {
        const FrameId listId = Child(CHILD_MULTI_SAMPLE);
        CtlDropListClear(listId);
        const u32 caps = GrDeviceGetMetric({}, GR_METRIC_CAPS);
        // Apply leaves the full-screen samples alone under this same metric, so in full screen the
        // sample rows would have no effect.
        const bool excludesSamples = GrDeviceGetMode({}) == GR_MODE_FULL_SCREEN &&
                                     GrDeviceGetModeMetric({}, GR_MODE_FULL_SCREEN, GR_METRIC_DIALOG_MODE);
        for (u32 row = 0; row < arrsize(s_multiSamples); ++row) {
            // The caps test wants all the needed bits, not just one of them. Row 0 needs none and
            // passes the other two tests as well, so the list is never empty.
            const bool isShown = (caps & s_multiSamples[row].caps) == s_multiSamples[row].caps &&
                                 !(row >= ROW_SAMPLES && excludesSamples) &&
                                 !(row == ROW_FXAA && !PrefGetFlag(PREF_FLAG_POST_PROCESS));
            if (isShown) CtlDropListAddItem(listId, TextEncodeId(s_multiSamples[row].textId), row);
        }
        const u32 value = GrDeviceGetMetric({}, GR_METRIC_ANTIALIAS);
        // Samples win over FXAA, as a nonzero value is tested first. Value 2 gives 2 + 2 - 1 = 3,
        // the row of s_multiSamples that holds value 2.
        OptSelectData(listId, value                                      ? value + ROW_SAMPLES - 1
                              : PrefGetPostProcessMask() & POSTPROC_FXAA ? ROW_FXAA
                                                                         : ROW_NONE);
    }

    void FillScales() {
        const FrameId listId = Child(CHILD_SCALE);
        CtlDropListClear(listId);
        // The screen height decides here, which is why OnScreenChanged fills this list again.
        const bool hasLargest = !GcPlatformIsSteamDeck() && FeatureIsEnabled(FEATURE_LARGEST_FONTS) &&
                                GrDeviceGetMetric({}, GR_METRIC_HEIGHT) >= LARGEST_FONTS_SCREEN_HEIGHT;
        // Steps 3 and 4 are the largest ones and need hasLargest; the four rows from -1 to 2 are
        // there in either case.
        for (const Scale& scale : s_scales)
            if (scale.value < 3 || hasLargest)
                CtlDropListAddItem(listId, TextEncodeId(scale.textId), static_cast<u32>(scale.value));
        OptSelectData(listId, static_cast<u32>(FrameGetResolutionStep()));
        // A screen of 800 x 600 or smaller in either direction can't change the scale, nor can one
        // whose step is chosen automatically.
        FrameEnable(listId, GrDeviceGetMetric({}, GR_METRIC_WIDTH) > 800 &&
                                GrDeviceGetMetric({}, GR_METRIC_HEIGHT) > 600 && !FrameIsResolutionStepAuto());
    }

    // ---- What is set ----

    void ShowCurrent() {
        // Windowed rows are told apart by borderless, full-screen rows by size. If no row fits,
        // index keeps its 0 and the first windowed row is shown.
        const u32 mode = GrDeviceGetMode({});
        u32 index = 0;
        for (u32 i = m_resolutions.Count(); i--;) {
            const OptGrResolution& resolution = m_resolutions[i];
            const bool isSame = mode == GR_MODE_WINDOWED
                                    ? resolution.borderless == GrDeviceGetMetric({}, GR_METRIC_BORDERLESS)
                                    : resolution.width == GrDeviceGetMetric({}, GR_METRIC_WIDTH) &&
                                          resolution.height == GrDeviceGetMetric({}, GR_METRIC_HEIGHT);
            if (resolution.mode == mode && isSame) index = i;
        }
        CtlDropListSelect(Child(CHILD_RESOLUTION), index);
        const OptGrResolution& resolution = m_resolutions[index];
        FillRefreshRates(resolution);
        const u32 rate = GrDeviceGetMetric({}, GR_METRIC_REFRESH_RATE);
        // Without a match the default entry that FillRefreshRates selected stays. Going down means
        // that the lowest matching index is selected last and wins.
        for (u32 i = resolution.refreshCount; i--;)
            if (m_refreshRates[resolution.firstRefresh + i] == rate) CtlDropListSelect(Child(CHILD_REFRESH), i);
        FillMultiSamples();
        CtlSliderSetValue(Child(CHILD_QUALITY), GetQuality());
    }

    // The reverse of ApplyPreset, but settings made one by one needn't fit a preset, so this picks
    // a stop that comes near. Terrain 1 gives 0, yet with post-processing running it shows 2;
    // reflections 3 with shadows 4 show 3 whatever the rest. The clamp keeps the result inside the
    // slider's range.
    static i32 GetQuality() {
        i32 quality = std::clamp(static_cast<i32>(MapGetPref(MAP_PREF_TEX_QUALITY)), 1, 3) - 1;
        if (PostProcIsInitialized()) quality = std::max(quality, 2);
        if (MapGetPref(MAP_PREF_REFLECTIONS) == 3 && AvGetPrefValue(AV_PREF_SHADOWS) == 4) quality = 3;
        return quality;
    }

    // What the player gets back who doesn't like a change, or doesn't see it.
    void SaveRevertPoint() {
        // A refresh index means something only within the slice of its resolution, so the lists
        // are saved together.
        for (const i32 list : {CHILD_RESOLUTION, CHILD_REFRESH, CHILD_MULTI_SAMPLE})
            FrameSetUserData(Child(list), CtlDropListGetSelection(Child(list)));
    }
    // Selects the saved rows and sends them through Apply like a choice of the player's. The
    // resolution has to come first and its rates be filled in, or the saved refresh index would be
    // looked up in another size's slice.
    bool Revert() {  // false: the device rejects it
        const auto select = [&](i32 list) {
            const u32 index = FrameGetUserData(Child(list)).Value();
            // A list may have become shorter since the save; an index past its end leaves the
            // present selection.
            if (index < CtlDropListGetItemCount(Child(list))) CtlDropListSelect(Child(list), index);
        };
        select(CHILD_RESOLUTION);
        FillRefreshRates(m_resolutions[CtlDropListGetSelection(Child(CHILD_RESOLUTION))]);
        select(CHILD_REFRESH);
        select(CHILD_MULTI_SAMPLE);
        // ASKS is dropped, since going back to the old settings needs no question.
        return !(Apply() & REJECTED);
    }

    // ---- Changes ----

    enum EResult : u32 { REJECTED = 1, ASKS = 2 };

    // Puts the selected rows into effect and returns EResult bits. Values are compared with the
    // device first, so an unchanged list causes no write and no question. Preferences are stored
    // before the device has its say at the end, so undoing a rejected change takes another Apply
    // with the old rows, which Revert does.
    u32 Apply() {
        const u32 resIndex = CtlDropListGetSelection(Child(CHILD_RESOLUTION));
        ASSERT(resIndex != CTL_DROPLIST_INDEX_NULL);
        const OptGrResolution& resolution = m_resolutions[resIndex];
        u32 result = 0;
        // Tells whether the value was new, so that the full-screen lines can ask only about a real
        // change.
        const auto set = [](u32 mode, u32 metric, u32 value) {
            if (GrDeviceGetModeMetric({}, mode, metric) == value) return false;
            GrDeviceSetModeMetric({}, mode, metric, value);
            return true;
        };
        // The size and rate are written before the mode is switched further down, so the device
        // already has them when it enters full screen.
        if (resolution.mode == GR_MODE_FULL_SCREEN) {
            if (set(GR_MODE_FULL_SCREEN, GR_METRIC_WIDTH, resolution.width)) result = ASKS;
            if (set(GR_MODE_FULL_SCREEN, GR_METRIC_HEIGHT, resolution.height)) result = ASKS;
            const u32 refreshIndex = CtlDropListGetSelection(Child(CHILD_REFRESH));
            ASSERT(refreshIndex != CTL_DROPLIST_INDEX_NULL);
            // The index counts within the slice: with firstRefresh 1, index 2 reads
            // m_refreshRates[3].
            const u32 rate = m_refreshRates[resolution.firstRefresh + refreshIndex];
            if (set(GR_MODE_FULL_SCREEN, GR_METRIC_REFRESH_RATE, rate)) {
                PrefSetValue(PREF_VALUE_REFRESH, rate);
                result = ASKS;
            }
        } else if (GrDeviceGetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_BORDERLESS) != resolution.borderless) {
            // A change of window style sets no ASKS, and neither does the switch to windowed mode
            // below.
            UiSetWindowStyle(resolution.borderless);
            PrefSetValue(PREF_VALUE_SCREEN_BORDERLESS, resolution.borderless);
        }
        if (GrDeviceGetMode({}) != resolution.mode) {
            GrDeviceSetMode({}, resolution.mode);
            if (resolution.mode == GR_MODE_WINDOWED)
                PrefSetFlag(PREF_FLAG_WINDOWED, true);
            else
                result = ASKS;
        }

        const u32 multiSampleIndex = CtlDropListGetSelection(Child(CHILD_MULTI_SAMPLE));
        ASSERT(multiSampleIndex != CTL_DROPLIST_INDEX_NULL);
        // The item data holds the row of s_multiSamples, as the list leaves out rows that can't be
        // used.
        const u32 row = CtlDropListGetItemData(Child(CHILD_MULTI_SAMPLE), multiSampleIndex);
        const u32 samples = s_multiSamples[row].value;
        if (GrDeviceGetMetric({}, GR_METRIC_ANTIALIAS) != samples) {
            GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_ANTIALIAS, samples);
            if (!GrDeviceGetModeMetric({}, GR_MODE_FULL_SCREEN, GR_METRIC_DIALOG_MODE))
                GrDeviceSetModeMetric({}, GR_MODE_FULL_SCREEN, GR_METRIC_ANTIALIAS, samples);
            PrefSetEnum(PREF_ENUM_MULTI_SAMPLE, samples);
        }
        // Validation covers the metrics written above, so it has to follow them. Leaving here also
        // keeps the FXAA flag and the running effects untouched on a rejected change.
        if (!GrDeviceValidate({})) return result | REJECTED;

        // The effects are handed over at initialization, so running ones must be restarted to
        // change. Comparing the mask from before and after the flag avoids a restart when FXAA
        // stays as it was.
        const u32 effects = PrefGetPostProcessMask();
        PrefSetFlag(PREF_FLAG_POST_PROC_FXAA, row == ROW_FXAA);
        if (PrefGetPostProcessMask() != effects && PostProcIsInitialized()) {
            PostProcShutdown();
            PostProcInit(PrefGetPostProcessMask());
        }
        return result;
    }

    // On a rejection the old rows are applied again and the player is told.
    bool ApplyAndAsk() {  // false: rejected
        const u32 result = Apply();
        if (result & REJECTED) {
            if (Revert()) {
                OptShowMessage(m_frameId, CHILD_MESSAGE, TextEncodeId(TEXT_REJECTED));
                return false;
            }
            // If the device rejects the old settings too, there is nothing left to go back to, so
            // the program ends after the alert.
            constexpr u32 URL_NO_3D = 1;
            AlertShow(ConstTxtEmbGet(TXT_EMB_CANT_REVERT_VIDEO), URL_NO_3D);
            EventQuit();
            return false;
        }
        // While the question is open the revert point must stay the old one; saving it here would
        // leave Revert with the very settings in doubt. It is saved once the answer is to keep
        // them.
        if (result & ASKS)
            AskToKeep();
        else
            SaveRevertPoint();
        return true;
    }
    // A second change while a question is open replaces the dialog, so the 15 seconds start again
    // and there aren't two children with the same code. The revert point is still the last
    // accepted one.
    void AskToKeep() {
        if (const FrameId oldId = Child(CHILD_COUNTDOWN)) FrameDestroy(oldId);
        const FrameId id = FrameCreate(m_frameId, FRAME_STYLE_POPUP, CHILD_COUNTDOWN, DlgTimeoutProc,
                                       TextEncodeId(TEXT_KEEP_QUESTION));
        FrameSubclass(id, UiCtlDlgProc);
        DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_4, TextEncodeId(TEXT_REVERT));
        DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_6, TextEncodeId(TEXT_KEEP));
        DlgTimeoutStart(id, COUNTDOWN_SECONDS);
    }

    // Gives each value both to the part that uses it now and to the preferences. It bypasses
    // Apply, so there is no validation, question or revert point.
    void ApplyPreset(u32 quality) {
        ASSERT(quality < arrsize(s_presets));
        const Preset& preset = s_presets[quality];
        MapSetPref(MAP_PREF_TEX_QUALITY, preset.terrain);
        PrefSetEnum(PREF_ENUM_TERRAIN_QUALITY, preset.terrain);
        MapSetPref(MAP_PREF_REFLECTIONS, preset.reflections);
        PrefSetEnum(PREF_ENUM_REFLECTIONS, preset.reflections);
        SetBothModes(GR_METRIC_SHADER_QUALITY, preset.shaders);
        PrefSetEnum(PREF_ENUM_SHADER_QUALITY, preset.shaders);
        SetBothModes(GR_METRIC_ANISOTROPIC, preset.filtering);
        PrefSetValue(PREF_VALUE_TEX_FILTER_MODE, preset.filtering);
        AvSetPrefValue(AV_PREF_SHADOWS, preset.shadows);
        PrefSetEnum(PREF_ENUM_SHADOW_QUALITY, preset.shadows);
        SetBothModes(GR_METRIC_TEXTURE_DETAIL, preset.textureLod);
        PrefSetValue(PREF_VALUE_TEXTURE_LOD, preset.textureLod);
        SetPostProcess(preset.hasPostProcess);
        PrefSetFlag(PREF_FLAG_PLAYER_RESOLUTION, preset.hasPlayerResolution);
        MapApplyTexturePrefs();
        // The FXAA row depends on the post-processing flag that the preset has just set.
        FillMultiSamples();
        RefreshAdvanced();
    }
    void RefreshAdvanced() { Send(CHILD_ADVANCED, OPT_MSG_REFRESH); }

    // ---- What comes in ----

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // For a list this is the index of the selected row, for the slider its value.
        const u32 param = notify.param.Value();
        const bool isSelect = notify.notifyId == CTL_DROPLIST_NOTIFY_SELECT;
        switch (notify.childCode) {
            case CHILD_ADVANCED:
                if (notify.notifyId == OPT_NOTIFY_APPLIED) ShowCurrent();
                break;
            case CHILD_COUNTDOWN:
                if (notify.notifyId == DLG_MSG_NOTIFY_BTN_6) SaveRevertPoint();
                if (notify.notifyId == DLG_MSG_NOTIFY_BTN_4) Revert();
                break;
            case CHILD_RESOLUTION:
                if (!isSelect) break;
                // Apply looks the selected rate up in the slice of the new resolution, so the
                // refresh list must be filled for it first.
                FillRefreshRates(m_resolutions[param]);
                ApplyAndAsk();
                break;
            case CHILD_REFRESH:
                if (isSelect) ApplyAndAsk();
                break;
            case CHILD_MULTI_SAMPLE:
                if (isSelect && ApplyAndAsk()) RefreshAdvanced();
                break;
            case CHILD_QUALITY:
                if (notify.notifyId == CTL_SLIDER_NOTIFY_CHANGE) ApplyPreset(param);
                break;
            case CHILD_SCALE:
                // The index isn't the step: row 0 stands for -1. The step is in the item data.
                if (isSelect) SetScale(CtlDropListGetItemData(notify.frameId, param));
                break;
            case CHILD_DPI:
                if (!OptIsCheck(notify)) break;
                PrefSetFlag(PREF_FLAG_DPI_SCALING, notify.notifyId == OPT_NOTIFY_CHECKED);
                FrameSetDpiScaling(notify.notifyId == OPT_NOTIFY_CHECKED);
                FrameSetResolutionStep(UiGetInterfaceSize());
                break;
        }
    }
    // The step isn't taken from value directly but from UiGetInterfaceSize, once the preference is
    // stored.
    static void SetScale(u32 value) {
        if (GcPlatformIsSteamDeck())
            PrefSetValue(PREF_VALUE_MOBILE_UI_SCALE, value);
        else
            PrefSetEnum(PREF_ENUM_UI_SCALE, value);
        FrameSetResolutionStep(UiGetInterfaceSize());
    }

    // Apply can cause this message itself. With the question open, the selections and the revert
    // point are left alone, or the unconfirmed settings would become the ones to go back to. The
    // scales are filled in any case, as they depend on the new size.
    void OnScreenChanged() {
        FillScales();
        if (Child(CHILD_COUNTDOWN)) return;
        ShowCurrent();
        SaveRevertPoint();
    }

    TArray<u32> m_refreshRates;
    // Filled once by FillResolutions and not changed afterwards, so references to its entries stay
    // valid in ShowCurrent and Apply.
    TArray<OptGrResolution> m_resolutions;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_SCREEN_CHANGED, &CGraphics::OnScreenChanged>(),
                                             UiOn<FRAME_MSG_IME_STATE_CHANGED, &CGraphics::FillMultiSamples>()};
};

}  // namespace

u32 DlgOptGrProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGraphics>(hdr, msg, out);
}
