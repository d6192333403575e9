/*
 * Shows the detailed graphics settings as lists, check boxes and a gamma slider, with the controls
 * themselves as the only state. Refresh loads them from the device, map, view and preferences, and
 * Apply writes them back, whichever control was changed. Gamma, shaders, textures and vsync are
 * exceptions, written only if the caller passes their dirty bit. Apply ends by notifying the
 * parent page, which in turn sends OPT_MSG_REFRESH after changes of its own.
 */
#include <algorithm>

#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlDropList.h"
#include "Frame/Controls/CtlSlider.h"
#include "Game/Mission/MsCliConfig.h"
#include "Graphics/Ddi.h"
#include "Graphics/GrDevice.h"
#include "Graphics/PostProc.h"
#include "Map/MapApi.h"
#include "Pregame/Options/DlgOptions.h"
#include "Pregame/Options/OptPage.h"
#include "Settings/Param.h"
#include "Settings/Pref.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlStat.h"
#include "Ui/Core/UiApi.h"
#include "View/AvApi.h"

namespace {

// OnFrameNotify tests ranges of these codes: 8 to 15 must be check boxes, and from 18 on lists,
// apart from CHILD_GAMMA. Codes 1 to 6 are the list labels, given in s_lists. A new control has to
// get a code in the right range.
enum EChild : i32 {
    CHILD_HEADER = 0,
    CHILD_GAMMA_LABEL = 7,
    CHILD_FORCE_FILTERING = 8,
    CHILD_HD_UI = 9,
    CHILD_POST_PROCESS = 10,
    CHILD_BLOOM_HD = 11,
    CHILD_SSAO = 12,
    CHILD_VSYNC = 13,
    CHILD_PLAYER_RESOLUTION = 14,
    CHILD_NO_LOD = 15,
    CHILD_INTERFACE = 16,
    CHILD_AUTO_DETECT = 17,
    CHILD_TERRAIN = 18,
    CHILD_REFLECTIONS = 19,
    CHILD_TEXTURES = 20,
    CHILD_SHADOWS = 21,
    CHILD_SHADERS = 22,
    CHILD_FPS = 23,
    CHILD_GAMMA = 24,
};

// The value is the setting itself and becomes the item data, so rows can be put in any order. The
// texture items use this and run from 2 down to 0.
struct Item {
    u32 textId;
    u32 value;
};
constexpr Item s_terrainItems[] = {{1389, 1}, {1390, 2}, {1391, 3}};
constexpr Item s_reflectionItems[] = {{1384, 0}, {1385, 1}, {1386, 2}, {1387, 3}};
constexpr Item s_textureItems[] = {{1407, 2}, {1408, 1}, {1409, 0}};
constexpr Item s_shadowItems[] = {{1401, 0}, {1402, 1}, {1403, 2}, {1404, 3}, {100274, 4}};
constexpr Item s_shaderItems[] = {{44169, 1}, {44170, 2}, {44171, 3}};
constexpr Item s_fpsItems[] = {{1360, 0}, {78866, 1}, {78867, 2}, {78868, 3}};

struct List {
    i32 code;
    i32 labelCode;
    u32 labelTextId;
    const char16_t* labelName;
    const char16_t* name;
    std::span<const Item> items;
};
// Creation and layout go through this table, but a new row also needs its label code in Arrange
// and its own lines in Refresh and Apply.
constexpr List s_lists[] = {
    {CHILD_TERRAIN, 1, 1388, u"TxtTerrainQlty", u"CboTerrainQlty", s_terrainItems},
    {CHILD_REFLECTIONS, 2, 1383, u"TxtReflectQlty", u"CboReflectQlty", s_reflectionItems},
    {CHILD_TEXTURES, 3, 1406, u"TxtTextureQlty", u"CboTextureQlty", s_textureItems},
    {CHILD_SHADOWS, 4, 1400, u"TxtShadowQlty", u"CboShadowQlty", s_shadowItems},
    {CHILD_SHADERS, 5, 44168, u"TxtShaderQlty", u"CboShaderQlty", s_shaderItems},
    {CHILD_FPS, 6, 78865, u"TxtFps", u"CboFpsLimit", s_fpsItems},
};

constexpr i32 GAMMA_STEPS = 1000;
// Step 0 is a gamma of 0.5 and step 1000 one of 3.5.
constexpr f32 GAMMA_MIN = 0.5f, GAMMA_RANGE = 3;
// The step nearest below a gamma of 1: (1 - 0.5) / 3 * 1000 is 166.67, cut to 166.
constexpr i32 GAMMA_NEUTRAL = 166;

// Covers the mode not in use as well, so that a setting survives a switch between window and full
// screen.
void SetBothModes(u32 metric, u32 value) {
    for (const u32 mode : {GR_MODE_WINDOWED, GR_MODE_FULL_SCREEN})
        GrDeviceSetModeMetric({}, mode, metric, value);
}

class CAdvanced : public CUiCtl {
    // Bits that can be combined. A new one must go into DIRTY_ALL too, or AutoDetect would leave
    // its setting unwritten.
    enum EDirty : u32 {  // what is set only when the player changed it
        DIRTY_NONE = 0,
        DIRTY_GAMMA = 1,
        DIRTY_SHADERS = 2,
        DIRTY_TEXTURES = 4,
        DIRTY_VSYNC = 8,
        DIRTY_ALL = 0xF,
    };

    void OnFrameCreate(FrameParam) override {
        OptAddHeader(m_frameId, CHILD_HEADER, 1366);
        for (const List& list : s_lists) {
            OptAddLabel(m_frameId, list.labelCode, list.labelTextId, list.labelName);
            const FrameId id = OptAddList(m_frameId, list.code, list.name);
            // With the value as item data, Refresh can select by setting and GetData can return
            // one without a table lookup.
            for (const Item& item : list.items)
                CtlDropListAddItem(id, TextEncodeId(item.textId), item.value);
        }
        // A rate limit given as a parameter locks the list.
        if (ParamGetValue(PARAM_FPS)) Enable(CHILD_FPS, false);
        OptAddLabel(m_frameId, CHILD_GAMMA_LABEL, 1368, u"TxtGamma");
        OptAddSlider(m_frameId, CHILD_GAMMA, 0, GAMMA_STEPS, 0, u"SliderGamma");
        Enable(CHILD_GAMMA, GrDeviceChooseInterface() != GR_INTERFACE_GLES3);  // which has no gamma
        OptAddCheck(m_frameId, CHILD_FORCE_FILTERING, 73189, false, u"ChkForceFiltering");
        OptAddCheck(m_frameId, CHILD_POST_PROCESS, 1365, false, u"ChkPostProcess");
        // These two boxes are made together or not at all, so ApplyEffects needs to look for only
        // one of them.
        if (FeatureIsEnabled(FEATURE_ADVANCED_POST_PROCESSING)) {
            OptAddCheck(m_frameId, CHILD_BLOOM_HD, 79608, false, u"ChkBloomHD");
            OptAddCheck(m_frameId, CHILD_SSAO, 79609, false, u"ChkSsao");
        }
        OptAddCheck(m_frameId, CHILD_VSYNC, 1369, false, u"ChkVsync");
        if (FeatureIsEnabled(FEATURE_HD_UI)) OptAddCheck(m_frameId, CHILD_HD_UI, 79610, false, u"ChkHdUi");
        OptAddCheck(m_frameId, CHILD_PLAYER_RESOLUTION, 94122, false, u"ChkPlayerResolution");
        OptAddCheck(m_frameId, CHILD_NO_LOD, 78869, false, u"ChkNoLod");
        OptAddButton(m_frameId, CHILD_AUTO_DETECT, 1367, u"BtnAutoDetect");
        if (GrDeviceChooseInterface() == GR_INTERFACE_DX9) {
            constexpr u32 TEXT_INTERFACE = 1370, TEXT_DX9 = 1372;
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_INTERFACE, UiCtlSmallTextProc,
                        TextEncodeIdArgs(TEXT_INTERFACE, {{TEXT_CODED1, TextEncodeId(TEXT_DX9)}}), u"TxtInterface");
        }
        // The boxes are made unchecked and the slider at 0; the real state comes in here, once the
        // controls exist.
        Refresh();
    }

    void Arrange(CUiRoom& room) override {
        // The numbers are the label codes of s_lists. Measuring these together with the gamma
        // label gives the rows one common column.
        const f32 widest = OptMeasureLabels(m_frameId, {1, 2, 3, 4, 5, 6, CHILD_GAMMA_LABEL});
        // A widest label of 200 gives 225; one of 290 would give 315 and is held at 300.
        const f32 labelWidth = std::min(25 + widest, 300.0f);
        room.Gap(3);
        room.TopNarrow(CHILD_HEADER);
        room.Gap(5);
        for (const List& list : s_lists)
            OptPlaceRow(room, list.labelCode, labelWidth, list.code);
        OptPlaceRow(room, CHILD_GAMMA_LABEL, labelWidth, CHILD_GAMMA);
        // The order on the page is set here and follows neither the codes nor the order of
        // creation. Some of these boxes may not have been made.
        for (const i32 check :
             {CHILD_VSYNC, CHILD_HD_UI, CHILD_POST_PROCESS, CHILD_BLOOM_HD, CHILD_SSAO, CHILD_FORCE_FILTERING,
              CHILD_NO_LOD, CHILD_PLAYER_RESOLUTION, CHILD_AUTO_DETECT, CHILD_INTERFACE})
            room.TopNarrow(check);
    }

    // ---- Boxes that may not be there ----

    bool IsChecked(i32 code) const { return Child(code) && CtlBtnIsChecked(Child(code)); }
    // A missing box is passed over, so Refresh and AutoDetect needn't know which features are on.
    // IsChecked gives false for one, which mustn't be mistaken for the player's choice when
    // storing.
    void SetChecked(i32 code, bool isChecked) {
        if (const FrameId id = Child(code)) CtlBtnSetChecked(id, isChecked);
    }
    void EnableEffects(bool isOn) {
        Enable(CHILD_BLOOM_HD, isOn);
        Enable(CHILD_SSAO, isOn);
    }
    // Gives the setting and not the row: the first texture row returns 2. The list must have a
    // selection.
    u32 GetData(i32 code) const { return CtlDropListGetItemData(Child(code), CtlDropListGetSelection(Child(code))); }

    // ---- Settings ----

    void Refresh() {
        // Settings are read where they take effect if possible, and from the preferences
        // otherwise.
        OptSelectData(Child(CHILD_FPS), PrefGetEnum(PREF_ENUM_FPS_LIMIT));
        OptSelectData(Child(CHILD_SHADERS), GrDeviceGetMetric({}, GR_METRIC_SHADER_QUALITY));
        OptSelectData(Child(CHILD_SHADOWS), AvGetPrefValue(AV_PREF_SHADOWS));
        OptSelectData(Child(CHILD_TERRAIN), MapGetPref(MAP_PREF_TEX_QUALITY));
        OptSelectData(Child(CHILD_REFLECTIONS), MapGetPref(MAP_PREF_REFLECTIONS));
        OptSelectData(Child(CHILD_TEXTURES), GrDeviceGetMetric({}, GR_METRIC_TEXTURE_DETAIL));
        SetChecked(CHILD_FORCE_FILTERING, GrDeviceGetMetric({}, GR_METRIC_ANISOTROPIC));
        SetChecked(CHILD_HD_UI, PrefGetFlag(PREF_FLAG_HD_UI));
        // Shows whether the effects are running, which is also what decides if the two boxes below
        // can be used.
        SetChecked(CHILD_POST_PROCESS, PostProcIsInitialized());
        SetChecked(CHILD_BLOOM_HD, PrefGetFlag(PREF_FLAG_POST_PROC_BLOOM_HD));
        SetChecked(CHILD_SSAO, PrefGetFlag(PREF_FLAG_POST_PROC_SSAO));
        EnableEffects(PostProcIsInitialized());
        SetChecked(CHILD_PLAYER_RESOLUTION, PrefGetFlag(PREF_FLAG_PLAYER_RESOLUTION));
        SetChecked(CHILD_VSYNC, GrDeviceGetMetric({}, GR_METRIC_VSYNC));
        SetChecked(CHILD_NO_LOD, PrefGetFlag(PREF_FLAG_NO_LOD));
        const u32 metric = GrDeviceGetModeMetric({}, GR_MODE_FULL_SCREEN, GR_METRIC_GAMMA);
        // The metric is fixed point with 65536 for 1, and 0 counts as a gamma of 1. So 131072 is
        // 2, which gives (2 - 0.5) / 3 * 1000 = step 500.
        const f32 gamma = metric ? static_cast<f32>(metric) / 65536 : 1;
        const i32 step = static_cast<i32>((gamma - GAMMA_MIN) / GAMMA_RANGE * GAMMA_STEPS);
        // A gamma outside the slider's range goes to the nearer end: 4 would be step 1166 and
        // shows as 1000.
        CtlSliderSetValue(Child(CHILD_GAMMA), std::clamp(step, 0, GAMMA_STEPS));
    }

    // Brings preferences and running effects in line with the boxes. Turning off only shuts down,
    // turning on only initializes, and a changed mask while on does both, as the mask is handed
    // over at initialization. With nothing changed, neither happens.
    void ApplyEffects() {
        const bool isOn = IsChecked(CHILD_POST_PROCESS);
        EnableEffects(isOn);
        // Must be read before the flags are stored, or there would be no old mask to compare with.
        const u32 effects = PrefGetPostProcessMask();
        // Without the boxes the stored flags stay as they are, where IsChecked would report false
        // and clear them.
        if (isOn && Child(CHILD_BLOOM_HD)) {
            PrefSetFlag(PREF_FLAG_POST_PROC_BLOOM_HD, IsChecked(CHILD_BLOOM_HD));
            PrefSetFlag(PREF_FLAG_POST_PROC_SSAO, IsChecked(CHILD_SSAO));
        }
        PrefSetFlag(PREF_FLAG_POST_PROCESS, isOn);
        if (PostProcIsInitialized() && (!isOn || PrefGetPostProcessMask() != effects)) PostProcShutdown();
        if (isOn && !PostProcIsInitialized()) PostProcInit(PrefGetPostProcessMask());
    }

    // Writes the whole page, whichever control was changed; dirty adds the settings that are
    // otherwise left alone.
    void Apply(u32 dirty) {
        PrefSetEnum(PREF_ENUM_FPS_LIMIT, GetData(CHILD_FPS));
        UiSetFrameRateLimit(0);
        if (dirty & DIRTY_SHADERS) {
            SetBothModes(GR_METRIC_SHADER_QUALITY, GetData(CHILD_SHADERS));
            PrefSetEnum(PREF_ENUM_SHADER_QUALITY, GetData(CHILD_SHADERS));
        }
        AvSetPrefValue(AV_PREF_SHADOWS, GetData(CHILD_SHADOWS));
        PrefSetEnum(PREF_ENUM_SHADOW_QUALITY, GetData(CHILD_SHADOWS));
        MapSetPref(MAP_PREF_TEX_QUALITY, GetData(CHILD_TERRAIN));
        PrefSetEnum(PREF_ENUM_TERRAIN_QUALITY, GetData(CHILD_TERRAIN));
        MapSetPref(MAP_PREF_REFLECTIONS, GetData(CHILD_REFLECTIONS));
        PrefSetEnum(PREF_ENUM_REFLECTIONS, GetData(CHILD_REFLECTIONS));
        MapSetPref(MAP_PREF_FULL_DETAIL, IsChecked(CHILD_NO_LOD));
        PrefSetFlag(PREF_FLAG_NO_LOD, IsChecked(CHILD_NO_LOD));
        if (dirty & DIRTY_TEXTURES) {
            SetBothModes(GR_METRIC_TEXTURE_DETAIL, GetData(CHILD_TEXTURES));
            PrefSetValue(PREF_VALUE_TEXTURE_LOD, GetData(CHILD_TEXTURES));
        }
        const bool isForced = IsChecked(CHILD_FORCE_FILTERING);
        // The flag goes in as 0 or 1, the same two values that the presets of the parent page use.
        SetBothModes(GR_METRIC_ANISOTROPIC, isForced);
        PrefSetValue(PREF_VALUE_TEX_FILTER_MODE, isForced);
        ApplyEffects();
        // Called once, after the map preferences above have been set.
        MapApplyTexturePrefs();
        if (dirty & DIRTY_VSYNC) {
            SetBothModes(GR_METRIC_VSYNC, IsChecked(CHILD_VSYNC));
            PrefSetFlag(PREF_FLAG_VERTICAL_SYNC, IsChecked(CHILD_VSYNC));
        }
        // Going through the slider isn't exact: a gamma of 1 shows as step 166, which would be
        // written as 0.998. Unless the slider was moved, the device's value is therefore kept.
        if (dirty & DIRTY_GAMMA) {
            const f32 step = static_cast<f32>(CtlSliderGetValue(Child(CHILD_GAMMA)));
            // The reverse of the sum in Refresh: step 500 gives 0.5 * 3 + 0.5 = 2, stored as
            // 131072.
            const u32 gamma = static_cast<u32>((step / GAMMA_STEPS * GAMMA_RANGE + GAMMA_MIN) * 65536);
            SetBothModes(GR_METRIC_GAMMA, gamma);
            PrefSetValue(PREF_VALUE_FULLSCREEN_GAMMA, gamma);
        }
        // With no box IsChecked gives false, and the stored flag would be lost.
        if (Child(CHILD_HD_UI)) PrefSetFlag(PREF_FLAG_HD_UI, IsChecked(CHILD_HD_UI));
        PrefSetFlag(PREF_FLAG_PLAYER_RESOLUTION, IsChecked(CHILD_PLAYER_RESOLUTION));
        // Comes last, because the parent reads the new settings back from the device and the map
        // when it gets this.
        FrameNotify(m_frameId, OPT_NOTIFY_APPLIED);
    }

    // Puts the recommendation into the controls and then applies the page once, with DIRTY_ALL
    // because gamma, textures and vsync would be skipped otherwise. The shader and frame rate
    // lists aren't touched, so their present selections are written again.
    void AutoDetect() {
        const PrefGraphics best = PrefRecommendGraphics(true);
        OptSelectData(Child(CHILD_SHADOWS), best.shadowQuality);
        OptSelectData(Child(CHILD_TERRAIN), best.terrainQuality);
        OptSelectData(Child(CHILD_REFLECTIONS), best.reflections);
        OptSelectData(Child(CHILD_TEXTURES), best.textureLod);
        SetChecked(CHILD_FORCE_FILTERING, best.isFilteringForced);
        SetChecked(CHILD_POST_PROCESS, best.hasPostProcess);
        SetChecked(CHILD_BLOOM_HD, best.hasAdvancedPostProcess);
        SetChecked(CHILD_SSAO, best.hasAdvancedPostProcess);
        // From here on the values are fixed and don't come from the recommendation.
        SetChecked(CHILD_VSYNC, true);
        SetChecked(CHILD_HD_UI, true);
        SetChecked(CHILD_PLAYER_RESOLUTION, false);
        SetChecked(CHILD_NO_LOD, false);
        CtlSliderSetValue(Child(CHILD_GAMMA), GAMMA_NEUTRAL);
        Apply(DIRTY_ALL);
    }

    // The order of the tests matters: CHILD_GAMMA is 24 and would also pass the test for lists, so
    // it is caught before that. CHILD_AUTO_DETECT, 17, lies between the two ranges.
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const i32 code = notify.childCode;
        if (code == CHILD_AUTO_DETECT) {
            if (notify.notifyId == CTL_BTN_NOTIFY_CLICK) AutoDetect();
        } else if (code >= CHILD_FORCE_FILTERING && code <= CHILD_NO_LOD) {
            // Vsync is the only box with a dirty bit; the others are written by every Apply.
            if (OptIsCheck(notify)) Apply(code == CHILD_VSYNC ? DIRTY_VSYNC : DIRTY_NONE);
        } else if (code == CHILD_GAMMA) {
            if (notify.notifyId == CTL_SLIDER_NOTIFY_CHANGE) Apply(DIRTY_GAMMA);
        } else if (code >= CHILD_TERRAIN && notify.notifyId == CTL_DROPLIST_NOTIFY_SELECT) {
            Apply(code == CHILD_TEXTURES ? DIRTY_TEXTURES : code == CHILD_SHADERS ? DIRTY_SHADERS : DIRTY_NONE);
        }
    }

public:
    // Lets the parent have the controls loaded again after it has set values itself, as its
    // presets do.
    static constexpr UiHandler HANDLERS[] = {UiOn<OPT_MSG_REFRESH, &CAdvanced::Refresh>()};
};

}  // namespace

u32 DlgOptGrAdvancedProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAdvanced>(hdr, msg, out);
}
