#include "Game/Char/CharCli.h"
#include "Game/Item/ItemInventory.h"
#include "Game/Mission/MsCli.h"
#include "Game/Mission/MsCliConfig.h"
#include "GameView/GmMobile.h"
#include "GameView/GmProximity.h"
#include "GameView/GmSwipeZone.h"
#include "GameView/GmViewInternal.h"
#include "Settings/Param.h"
#include "Settings/Pref.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDistrict.h"
#include "Ui/Controls/UiCtlPlace.h"
#include "Ui/Core/DnStat.h"
#include "Ui/Core/UiFrameQueue.h"
#include "View/AvApi.h"
#include "Windows/Chat/GmChat.h"
#include "Windows/Compass/Compass.h"
#include "Windows/Core/GmCtlVirtualJoystick.h"
#include "Windows/Hud/GmAgentStatus.h"
#include "Windows/Hud/GmBlurb.h"
#include "Windows/Hud/GmBundle.h"
#include "Windows/Hud/GmDmgMonitor.h"
#include "Windows/Hud/GmEffect.h"
#include "Windows/Hud/GmLevelProgress.h"
#include "Windows/Hud/GmMatch.h"
#include "Windows/Hud/GmMissionStatus.h"
#include "Windows/Hud/GmPerf.h"
#include "Windows/Hud/GmSkBar.h"
#include "Windows/Hud/GmSkMonitor.h"
#include "Windows/Hud/GmStartMenu.h"
#include "Windows/Hud/GmWeaponBar.h"
#include "Windows/Observe/Observe.h"
#include "Windows/Party/PtWindows.h"
#include "Windows/Quest/QuestTaskTracker.h"

// The panels that are there from the start, what hides them, and where the player has put them.

namespace {

// ---- The panels ----

enum EWhen : u32 {  // a panel is made when all that it names hold
    PLAYER = 0x1,
    OBSERVER = 0x2,
    DESKTOP = 0x4,
    MOBILE = 0x8,
    WEAPON_SETS = 0x10,
    DISTRICT = 0x20,
    PERF = 0x40,
};

struct HudPanel {
    i32 code;
    const char16_t* name = nullptr;
    FrameMsgProc proc = nullptr;
    const void* createParam = nullptr;
    void (*start)(FrameId panel) = nullptr;  // when it has been made
    u32 styles = 0;
    u32 outpostStyles = 0;  // besides those
    u32 mobileStyles = 0;   //
    i32 layer = 0;
    u32 title = TEXT_NONE;
    u32 when = 0;
    bool isFormless = false;  // in the mobile HUD, where the view places it
};

constexpr u32 TEXT_TRADE = 1094, TEXT_BAGS = 843;

void StartTradeButton(FrameId panel) {
    CtlBtnSetText(panel, TextEncodeId(TEXT_TRADE));
    GmViewSetShow(FrameGetParent(panel), CONTROL_TRADE_BUTTON, false, SHOW_TYPE_GAME);
}

void StartCameraSwipe(FrameId panel) {
    constexpr SwipeZonePhysical SWIPE{{1000, 500}, 3, 0.75f, 6, 1.5f};
    FrameSendMsg(panel, SWIPE_ZONE_MSG_SET_PHYSICAL, &SWIPE);
}

void StartDistrict(FrameId panel) {
    const UiMsgDistrict here{MissionCliGetMapId(), MissionCliGetDistrictTerritory(), MissionCliGetDistrictLanguage(),
                             MissionCliGetDistrict()};
    FrameSendMsg(panel, UI_DISTRICT_MSG_SET, &here);
}

constexpr UiFrameQueueCreate QUEUE_DIALOGUES{.priority = 3};  // before all other notices
constexpr UiFrameQueueCreate QUEUE_HINTS{.priority = 2, .hasOwnQueue = true};

template <u32 msgId>
void ShowOwnAgent(FrameId panel) {
    FrameSendMsg(panel, msgId, CharCliAgentGetControlled());
}

constexpr u32 OWN_BAR_STYLES = AGENT_STATUS_STYLE_NUMBERS | AGENT_STATUS_STYLE_BAR_SIZE;

// In the order in which they are made.
constexpr HudPanel s_panels[] = {
    {.code = CONTROL_OBSERVE_AUTO, .name = u"ObserveAuto", .proc = ObCameraPanelProc, .title = 743, .when = OBSERVER},

    {.code = CONTROL_OBSERVED_PARTIES,
     .name = u"ObservedPartiesHud",
     .proc = PtObservedHudProc,
     .layer = -3,
     .title = 744,
     .when = OBSERVER},

    {.code = CONTROL_NPC_DIALOGUE1,
     .name = u"NpcDialogue1",
     .proc = UiFrameQueueProc,
     .createParam = &QUEUE_DIALOGUES,
     .title = 731,
     .when = PLAYER},

    {.code = CONTROL_NPC_DIALOGUE2,
     .name = u"NpcDialogue2",
     .proc = UiFrameQueueProc,
     .createParam = &QUEUE_DIALOGUES,
     .title = 732,
     .when = PLAYER},

    {.code = CONTROL_BUNDLE, .name = u"Bundle", .proc = GmBundleProc, .layer = 2, .title = 734, .when = PLAYER},

    {.code = CONTROL_JOYSTICK,
     .name = u"JoystickRegion",
     .proc = GmCtlVirtualJoystickProc,
     .start = [](FrameId panel) { GmCtlVirtualJoystickEnable(panel, true); },
     .layer = -1,
     .when = PLAYER | MOBILE},

    {.code = CONTROL_CAMERA_SWIPE,
     .name = u"CameraSwipeZone",
     .proc = CameraSwipeZoneProc,
     .start = StartCameraSwipe,
     .layer = -1,
     .when = PLAYER | MOBILE},

    {.code = CONTROL_MOBILE_ACTIONS,
     .name = u"MobileActionCluster",
     .proc = MobileActionClusterProc,
     .start = ShowOwnAgent<SKILL_SLOT_MSG_SET_AGENT>,
     .styles = SKILL_SLOT_STYLE_USE_ON_CLICK,
     .outpostStyles = SKILL_SLOT_STYLE_DECK_BUILDER_BUTTON,
     .when = PLAYER | MOBILE},

    {.code = CONTROL_MOBILE_BACK,
     .proc = UiCtlBtnProc,
     .start = [](FrameId panel) { CtlBtnSetText(panel, TextEncodeId(TEXT_BAGS)); },
     .styles = CTL_BTN_STYLE_NO_BOX,
     .layer = 8,
     .when = PLAYER | MOBILE},

    {.code = CONTROL_COMPASS,
     .name = u"Compass",
     .proc = CompassFrameProc,
     .layer = -1,
     .title = 735,
     .when = PLAYER,
     .isFormless = true},

    {.code = CONTROL_EFFECTS,
     .name = u"Effects",
     .proc = GmEffectProc,
     .start = ShowOwnAgent<GM_EFFECT_MSG_SET_AGENT>,
     .styles = GM_EFFECT_STYLE_WHOLE_AREA,
     .layer = -2,
     .title = 737,
     .when = PLAYER,
     .isFormless = true},

    {.code = CONTROL_HINT,
     .name = u"Hint",
     .proc = UiFrameQueueProc,
     .createParam = &QUEUE_HINTS,
     .title = 741,
     .when = PLAYER},

    {.code = CONTROL_LEVEL_PROGRESS,
     .name = u"LevelProgress",
     .proc = GmLevelProgressProc,
     .title = 739,
     .when = PLAYER,
     .isFormless = true},

    {.code = CONTROL_MISSION_PROGRESS,
     .name = u"MissionProgress",
     .proc = GmMissionProgressProc,
     .title = 742,
     .when = PLAYER,
     .isFormless = true},

    {.code = CONTROL_SKILL_BAR,
     .name = u"SkillBar",
     .proc = GmSkBarProc,
     .start = ShowOwnAgent<SKILL_BAR_MSG_SET_AGENT>,
     .styles = SKILL_BAR_STYLE_BORDER | SKILL_SLOT_STYLE_USE_ON_CLICK,
     .outpostStyles = SKILL_SLOT_STYLE_DECK_BUILDER_BUTTON,
     .title = 745,
     .when = PLAYER | DESKTOP},

    {.code = CONTROL_SKILL_WARMUP,
     .name = u"SkillWarmup",
     .proc = GmSkWarmupProc,
     .layer = 1,
     .title = 747,
     .when = PLAYER},

    {.code = CONTROL_SKILL_UPKEEP,
     .name = u"SkillUpkeep",
     .proc = GmEffectProc,
     .start = ShowOwnAgent<GM_EFFECT_MSG_SET_AGENT>,
     .styles = GM_EFFECT_STYLE_WHOLE_AREA | GM_EFFECT_STYLE_UPKEEP,
     .title = 748,
     .when = PLAYER,
     .isFormless = true},

    {.code = CONTROL_STAT_ENERGY,
     .name = u"StatEnergy",
     .proc = GmAgentStatusProc,
     .start = ShowOwnAgent<AGENT_STATUS_MSG_SET_AGENT>,
     .styles = OWN_BAR_STYLES | AGENT_STATUS_STYLE_SHOW_ENERGY,
     .mobileStyles = AGENT_STATUS_STYLE_OPEN_LEFT,
     .layer = 1,
     .title = 738,
     .when = PLAYER,
     .isFormless = true},

    {.code = CONTROL_STAT_HEALTH,
     .name = u"StatHealth",
     .proc = GmAgentStatusProc,
     .start = ShowOwnAgent<AGENT_STATUS_MSG_SET_AGENT>,
     .styles = OWN_BAR_STYLES | AGENT_STATUS_STYLE_SHOW_HEALTH,
     .mobileStyles = AGENT_STATUS_STYLE_OPEN_RIGHT,
     .layer = 1,
     .title = 740,
     .when = PLAYER,
     .isFormless = true},

    {.code = CONTROL_TRADE_BUTTON,
     .name = u"BtnTrade",
     .proc = UiCtlBtnProc,
     .start = StartTradeButton,
     .styles = CTL_BTN_STYLE_NO_BOX,
     .title = 39368,
     .when = PLAYER},

    {.code = CONTROL_WEAPON_BAR,
     .name = u"WeaponBar",
     .proc = GmWeaponBarProc,
     .title = 752,
     .when = PLAYER | DESKTOP | WEAPON_SETS},

    {.code = CONTROL_TASK_TRACKER,
     .name = u"TaskTracker",
     .proc = QuestTaskTrackerProc,
     .layer = -1,
     .title = 79570,
     .when = PLAYER},

    // Empty: it gives the guide, which stands in the task tracker, a check box of its own in the options.
    {.code = CONTROL_INPUT_GUIDE,
     .name = u"InputGuide",
     .proc = FrameDefProc,
     .start = [](FrameId panel) { FrameSetMouseFlags(panel, 0, FRAME_ALL_FLAGS); },
     .title = 79568,
     .when = PLAYER},

    {.code = CONTROL_BLURB,
     .name = u"Blurb",
     .proc = UiFrameQueueProc,
     .start = [](FrameId panel) { UiFrameQueueEnqueue(panel, 0, 0, GmBlurbProc); },
     .title = 733},

    {.code = CONTROL_CHAT, .name = u"Chat", .proc = GmChatProc, .title = 845, .isFormless = true},

    {.code = CONTROL_DAMAGE_MONITOR, .name = u"DamageMonitor", .proc = GmDmgMonitorProc, .layer = 1, .title = 51742},

    {.code = CONTROL_DISTRICT,
     .name = u"District",
     .proc = UiCtlDistrictProc,
     .start = StartDistrict,
     .styles = UI_DISTRICT_STYLE_TRAVELS,
     .title = 736,
     .when = DISTRICT},

    {.code = CONTROL_DOWNLOAD_STATUS, .name = u"DnStat", .proc = DnStatProc, .title = 57883},

    {.code = CONTROL_CLOCK, .name = u"StClock", .proc = StClockProc, .styles = 0x800, .layer = 10, .title = 78872},

    {.code = CONTROL_MISSION_STATUS,
     .name = u"MissionStatus",
     .proc = UiPlacementContainerProc,
     .start = [](FrameId panel) { UiPlacementContainerAddItem(panel, 0, 0, GmMissionStatusProc); },
     .layer = 4,
     .title = 59866},

    {.code = CONTROL_NOTIFY_TEXT, .name = u"NotifyText", .proc = UiFrameQueueProc, .title = 51771},

    {.code = CONTROL_PERF, .name = u"Perf", .proc = GmPerfProc, .layer = 9, .when = PERF},

    {.code = CONTROL_SKILL_MONITOR,
     .name = u"SkillMonitor",
     .proc = GmSkMonitorProc,
     .layer = 1,
     .title = 746,
     .isFormless = true},

    {.code = CONTROL_START_MENU,
     .name = u"StartMenuBar",
     .proc = GmStartMenuButtonProc,
     .styles = FRAME_STYLE_POPUP,
     .layer = 8,
     .title = 749,
     .isFormless = true},

    {.code = CONTROL_TARGET,
     .name = u"Target",
     .proc = GmAgentSelectionProc,
     .mobileStyles = AGENT_SELECTION_STYLE_TIGHT,
     .title = 750,
     .isFormless = true},
};

// While the player uses a gamepad.
constexpr HudPanel s_proximity = {.code = CONTROL_PROXIMITY,
                                  .name = u"ProximityInteractions",
                                  .proc = GmProximityProc,
                                  .title = 79569,
                                  .isFormless = true};

u32 GetCircumstances() {
    u32 when = (MissionCliIsObserver() ? OBSERVER : PLAYER) | (g_gmView.isMobile ? MOBILE : DESKTOP);
    if (!GmViewIsGameMap() || !MissionCliIsMapChapter5()) when |= WEAPON_SETS;
    if (GmViewIsOutpost() && MissionCliGetDistrict()) when |= DISTRICT;
    if (ParamGetFlag(PARAM_PERF)) when |= PERF;
    return when;
}

void CreatePanel(FrameId view, const HudPanel& panel) {
    const u32 styles =
        panel.styles | (GmViewIsOutpost() ? panel.outpostStyles : 0) | (g_gmView.isMobile ? panel.mobileStyles : 0);
    const char16_t* const name = panel.isFormless && g_gmView.isMobile ? nullptr : panel.name;
    const FrameId id = FrameCreate(view, styles, panel.code, panel.proc, panel.createParam, name);
    if (panel.layer) FrameSetLayer(id, panel.layer);
    if (panel.title != TEXT_NONE) FrameSetTitle(id, TextEncodeId(panel.title));
    if (panel.start) panel.start(id);
}

// ---- What the player may hide and move ----

constexpr u32 ALWAYS_SHOWN = UiWindow::NO_VISIBILITY;
constexpr u32 SHOWS_ITSELF = 0x4;  // the preference is the panel's own business

constexpr UiWindow s_playerWindows[] = {
    {CONTROL_BUNDLE, ALWAYS_SHOWN, 3},
    {CONTROL_CHAT, 0, 4},
    {CONTROL_COMPASS, 0, 7},
    {CONTROL_DAMAGE_MONITOR, 0, 8},
    {CONTROL_CLOCK, 0, 6},
    {CONTROL_DISTRICT, 0, 10},
    {CONTROL_DOWNLOAD_STATUS, 0, 11},
    {CONTROL_EFFECTS, 0, 12},
    {CONTROL_LEVEL_PROGRESS, 0, 31},
    {CONTROL_MISSION_PROGRESS, 0, 15},
    {CONTROL_MISSION_STATUS, ALWAYS_SHOWN, 16},
    {CONTROL_PROXIMITY, ALWAYS_SHOWN, 21},
    {CONTROL_NPC_DIALOGUE1, 0, 0},
    {CONTROL_NPC_DIALOGUE2, 0, 1},
    {CONTROL_BLURB, 0, 2},
    {CONTROL_HINT, 0, 13},
    {CONTROL_NOTIFY_TEXT, 0, 18},
    {CONTROL_SKILL_BAR, 0, 22},
    {CONTROL_SKILL_MONITOR, 0, 23},
    {CONTROL_SKILL_UPKEEP, 0, 25},
    {CONTROL_SKILL_WARMUP, 0, 26},
    {CONTROL_START_MENU, ALWAYS_SHOWN, 28},
    {CONTROL_STAT_ENERGY, 0, 30},
    {CONTROL_STAT_HEALTH, 0, 32},
    {CONTROL_TARGET, 0, 33},
    {CONTROL_TRADE_BUTTON, 0, 36},
    {CONTROL_WEAPON_BAR, 0, 37},
    {CONTROL_TASK_TRACKER, SHOWS_ITSELF, 35},
    {CONTROL_INPUT_GUIDE, UiWindow::NO_PLACE, 14},
};
constexpr UiWindow s_observerWindows[] = {
    {CONTROL_CHAT, 0, 5},          {CONTROL_DAMAGE_MONITOR, 0, 9},         {CONTROL_MISSION_STATUS, 0, 17},
    {CONTROL_OBSERVE_AUTO, 0, 19}, {CONTROL_OBSERVED_PARTIES, 0, 20},      {CONTROL_SKILL_MONITOR, 0, 24},
    {CONTROL_SKILL_WARMUP, 0, 27}, {CONTROL_START_MENU, ALWAYS_SHOWN, 29}, {CONTROL_TARGET, 0, 34},
};

std::span<const UiWindow> GetWindows() {
    if (MissionCliIsObserver()) return s_observerWindows;
    return s_playerWindows;
}

}  // namespace

void GmViewCreateHud(FrameId view) {
    g_gmView.hasGamepad = FeatureIsEnabled(FEATURE_GAMEPAD);
    g_gmView.isMobile = FeatureIsEnabled(FEATURE_MOBILE_HUD);
    const u32 circumstances = GetCircumstances();
    for (const HudPanel& panel : s_panels)
        if (panel.proc && !(panel.when & ~circumstances)) CreatePanel(view, panel);
    GmViewCreateStartIcons(view);
    if (GmViewIsOutpost() && ItemCliIsAvailable() && ItemCliGetBagId(BAG_SLOT_AUXILIARY))
        DialogShowBeside(view, DLG_INV_AUXILIARY);
}

void GmViewSetGamepadActive(FrameId view, bool isActive) {
    AvSetAutoTargetMode(isActive ? AV_AUTO_TARGET_GAMEPAD : AV_AUTO_TARGET_MOUSE);
    const bool showsProximity = isActive && g_gmView.hasGamepad && !MissionCliIsObserver();
    if (showsProximity == (FrameGetChild(view, CONTROL_PROXIMITY) != 0)) return;
    ProximityClear();
    if (!showsProximity) return GmViewDestroyChild(view, CONTROL_PROXIMITY);
    CreatePanel(view, s_proximity);
    FrameSetForm(view, u"GmView");
    FrameInvalidateLayout(view);
    GmViewApplyCustomizeAll(view);
}

void GmViewIntroduceMatch(FrameId view) {
    if (!g_gmView.Has(GM_VIEW_FLAG_MATCH_LABELS)) GmMatchCreate(view);
    g_gmView.Set(GM_VIEW_FLAG_MATCH_LABELS, true);
}

void GmViewMobileLayout(FrameId view, Size2f size) {
    const auto [width, height] = size;
    const f32 middle = width / 2;
    const struct {
        i32 code;
        Coord2f position;
        Size2f size;
    } places[] = {
        {CONTROL_JOYSTICK, {0, 0}, {0.3f * width, height}},
        {CONTROL_CAMERA_SWIPE, {0.3f * width, 0.2f * height}, {0.7f * width, 0.8f * height}},
        {CONTROL_PROXIMITY, {middle + 38.4f, height / 2 - 96}, {192, 128}},
        {CONTROL_TARGET, {middle - 160, height - 52}, {320, 48}},
        {CONTROL_SKILL_MONITOR, {middle - 160, height - 100}, {320, 44}},
        {CONTROL_SKILL_UPKEEP, {middle - 155, 68}, {310, 32}},
        {CONTROL_STAT_HEALTH, {middle - 155, 44}, {310, 20}},
        {CONTROL_STAT_ENERGY, {middle - 155, 22}, {310, 20}},
        {CONTROL_LEVEL_PROGRESS, {middle - 155, 4}, {310, 16}},
        {CONTROL_MOBILE_ACTIONS, {width - 388, 4}, {384, 320}},
        {CONTROL_COMPASS, {width - 204, height - 222}, {196, 196}},
        {CONTROL_EFFECTS, {8, height - 140}, {320, 104}},
        {CONTROL_MISSION_PROGRESS, {8, height - 240}, {190, 94}},
        {CONTROL_CHAT, {4, height - 400}, {296, 160}},
        {CONTROL_START_MENU, {4, 4}, {}},
        {CONTROL_MOBILE_BACK, {100, 4}, {80, 26}},
    };
    for (const auto& place : places)
        if (const FrameId id = FrameGetChild(view, place.code)) FrameSetRect(id, place.position, place.size);
}

// ---- Hiding ----

bool GmViewIsHidden(i32 code, u32 showType) {
    return g_gmView.hideMasks[code] >> showType & 1;
}

void GmViewApplyHideMask(FrameId view, i32 code) {
    if (const FrameId id = FrameGetChild(view, code)) FrameShow(id, !g_gmView.hideMasks[code]);
}

void GmViewSetShow(FrameId view, i32 code, bool show, u32 showType) {
    ASSERT(code >= 0 && code < CONTROL_DIRECTLY_MAPPED_TERM);
    ASSERT(showType < SHOW_TYPES);
    u8& mask = g_gmView.hideMasks[code];
    mask = static_cast<u8>(show ? mask & ~(1 << showType) : mask | 1 << showType);
    GmViewApplyHideMask(view, code);
}

void GmViewSetShowAll(FrameId view, u32 showType, bool show) {
    if (showType != SHOW_TYPE_CINEMATIC && showType != SHOW_TYPE_WORLD_MAP) ASSERT_SWITCH(showType);
    const bool isCinematic = showType == SHOW_TYPE_CINEMATIC;
    const i32 first = isCinematic ? CONTROL_BOOK : CONTROL_BUNDLE;
    const i32 last = isCinematic ? CONTROL_WORLD_MAP : CONTROL_START_ICON_TERM;
    for (i32 code = first; code <= last; ++code)
        GmViewSetShow(view, code, show, showType);
    GmViewShowObservedParties(view);
}

// ---- The player's arrangement ----

void GmViewGetCustomizeTable(FrameId view, UiWindowList* list) {
    *list = {view, GetWindows(), CONTROL_PLACEMENT};
}

void GmViewApplyCustomize(FrameId view, u32 customizeIndex) {
    const std::span<const UiWindow> windows = GetWindows();
    ASSERT(customizeIndex < windows.size());
    const UiWindow& window = windows[customizeIndex];
    const FrameId id = FrameGetChild(view, window.code);
    if (!id) return;
    const PrefWindow pref = PrefGetWindow(window.pref);
    if (!g_gmView.isMobile) FrameSetPosition(id, PrefWindowToFrame(pref));
    const bool show = window.flags & (ALWAYS_SHOWN | SHOWS_ITSELF) || pref.flags & PREF_WINDOW_VISIBLE;
    GmViewSetShow(view, window.code, show, SHOW_TYPE_CUSTOMIZE);
}

void GmViewApplyCustomizeAll(FrameId view) {
    for (u32 i = 0; i < GetWindows().size(); ++i)
        GmViewApplyCustomize(view, i);
}

void GmViewOnWindowPref(FrameId view, u32 windowPref) {
    for (u32 i = 0; i < GetWindows().size(); ++i)
        if (GetWindows()[i].pref == windowPref) GmViewApplyCustomize(view, i);
}
