/*
 * Gives game masters debugging keys and shows them what agents do. Keys from s_keys are registered
 * with Ctrl and Shift, and GmViewOnGmKey calls the row's function, which flips a switch, moves the
 * character, writes to the log or sends a chat command. The reactions work on messages instead:
 * they print skill events, examine the target and adapt the keys when the player's rights change.
 * Modes that a key or message turns on are kept as flags in g_gmView or in the statics here.
 */
#include <algorithm>

#include "Base/File.h"
#include "Base/Log.h"
#include "Base/Str.h"
#include "Game/Chat/CommCli.h"
#include "Game/Mission/MsCli.h"
#include "GameView/GmViewInternal.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrTransform.h"
#include "Map/MapApi.h"
#include "Settings/Pref.h"
#include "Text/ConstSkill.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "View/AvApi.h"
#include "Windows/Core/GmCam.h"
#include "Windows/Core/GmWalk.h"

// The tools of game masters: keys with Ctrl and Shift, and the examination of agents.

namespace {

constexpr u32 CTRL_SHIFT = FRAME_KEY_PRIORITY | FRAME_KEY_CTRL | FRAME_KEY_SHIFT;

// The switches outlive the view, as what they switch does.
u32 s_location;
u32 s_screenEffect;
bool s_isHighDetail;
bool s_isRendererDebugged;

void StepLocation(bool next) {
    const u32 count = MapGetStartPointCount(GM_WALK_LOCATIONS);
    if (!count) return;
    // Stepping back adds count - 1, because subtracting 1 from an unsigned 0 would wrap round.
    // With 5 places, going back from 0 gives 4. The remainder also brings an index from a larger
    // map into range: 7 stepping forward among 5 gives 3.
    s_location = (s_location + (next ? 1 : count - 1)) % count;
    GmWalkTeleportToLocation(s_location);
}

// Both belong together: impostors are flat pictures in place of distant models, and would hide the
// detail that is forced.
void ToggleHighDetail(FrameId) {
    s_isHighDetail = !s_isHighDetail;
    ModelForceHighDetail(s_isHighDetail);
    ModelSuspendImpostors(s_isHighDetail);
}

// Returns the new window, or 0 when it closed the old one, so a caller knows whether there is
// something to set up.
FrameId ToggleWindow(FrameId view, i32 code) {
    if (!FrameGetChild(view, code)) return GmViewCreateWindow(view, code);
    GmViewDestroyChild(view, code);
    return 0;
}

void ToggleSoundDialog(FrameId view) {
    if (const FrameId id = ToggleWindow(view, CONTROL_DEV_SOUND))
        FrameSubclass(id, UiCtlDlgProc, UI_DLG_CLOSE | UI_DLG_TITLE);
}

void StepScreenEffect(FrameId) {
    // The divisor is one more than the number of effects, so that 0 comes round as well. With 3
    // effects the steps are 1, 2, 3, 0.
    s_screenEffect = (s_screenEffect + 1) % (GM_SCREEN_EFFECTS + 1);
    GmViewSetScreenEffect(s_screenEffect, 1);
}

void LogPropUnderMouse(FrameId) {
    const Coord3f start = GrTransformUnproject(g_gmView.mouse.x, g_gmView.mouse.y, false);
    const Coord3f direction = GrTransformGetPickDirection(g_gmView.mouse.x, g_gmView.mouse.y);
    // The furthest reach of the search. The terrain is queried first and shares this distance with
    // the search for props, so that ground in front of a prop limits it.
    f32 distance = 25000;
    MapQueryTerrainIntersect(start, direction, &distance);
    u32 prop;
    if (!MapPropFindAt(start, direction, &distance, &prop)) return LogMsg(LOG_DEBUG, "No prop intersection found");
    const char16_t* const name = MapPropGetModelName(prop);
    // A name that holds no archive id gives 0 and is logged as text instead.
    if (const u32 fileId = ExtractArchiveFileId(name))
        LogMsg(LOG_DEBUG, "Intersection with prop file 0x%x found", fileId);
    else
        LogMsg(LOG_DEBUG, "Intersection with prop file \"%s\" found", name);
}

// While the key is held it is registered for any modifiers, so that its release arrives.
constexpr u32 KEY_CONCISE = 'D';

// The flag lets only a real change through. Each release of the key ends up here, also that of a
// player who never engaged it, and a held key may repeat.
void SetConciseToggled(FrameId view, bool isToggled) {
    if (g_gmView.Has(GM_VIEW_FLAG_CONCISE_TOGGLED) == isToggled) return;
    LogMsg(LOG_DEBUG, isToggled ? "Engaging quick-toggle of concise skill descriptions."
                                : "Disengaging quick-toggle of concise skill descriptions.");
    g_gmView.Set(GM_VIEW_FLAG_CONCISE_TOGGLED, isToggled);
    // Flipped once on the press and once on the release, so the option ends as it began.
    PrefSetFlag(PREF_FLAG_CONCISE_SKILLS, !PrefGetFlag(PREF_FLAG_CONCISE_SKILLS));
    constexpr u32 HELD = FRAME_KEY_PRIORITY | FRAME_KEY_ANY_MODIFIERS;
    // The key is removed with the modifiers it was registered with, which are those of the state
    // being left, and then registered with those of the new one.
    FrameUnregisterKey(view, KEY_CONCISE, isToggled ? CTRL_SHIFT : HELD);
    FrameRegisterKey(view, KEY_CONCISE, isToggled ? HELD : CTRL_SHIFT);
}

void ToggleFreeCamera(FrameId view) {
    GmCamSetMode(GM_CAM_MODE_FREE, !GmCamGetMode(GM_CAM_MODE_FREE));
    // Must follow the change of mode, because GmViewRegisterKeys adds the camera's keys only if
    // the mode is already on.
    GmViewRebuildKeys(view);
}

void ToggleVisibilityView(FrameId) {
    // Any value other than 1 becomes 1, and 1 becomes 0.
    MapSetPref(MAP_PREF_VIS_DEBUG, MapGetPref(MAP_PREF_VIS_DEBUG) != 1);
}

// Relies on the codes of the function keys being consecutive: 5 gives KEY_F1 + 4.
constexpr u32 FunctionKey(u32 number) {
    return KEY_F1 + number - 1;
}

struct MasterKey {
    u32 key;
    void (*press)(FrameId view);
};
// GmViewOnGmKey uses up the keys of each row, even one whose function is empty. The renderer's row
// flips its switch and passes on the new value in one expression.
constexpr MasterKey s_keys[] = {
    {KEY_PAGE_DOWN, [](FrameId) { StepLocation(false); }},
    {KEY_PAGE_UP, [](FrameId) { StepLocation(true); }},
    {FunctionKey(2), [](FrameId) { MapToggleTerrainDebugView(); }},
    {FunctionKey(3), ToggleHighDetail},
    {FunctionKey(5), ToggleSoundDialog},
    {FunctionKey(6), [](FrameId view) { ToggleWindow(view, CONTROL_DEV_TEXT); }},
    {FunctionKey(7), StepScreenEffect},
    {FunctionKey(8), [](FrameId) { MapPropCycleVisMode(); }},
    {FunctionKey(9), [](FrameId) { GrSetDebugSwitch(s_isRendererDebugged = !s_isRendererDebugged); }},
    {FunctionKey(10), [](FrameId) { CommCliSendChat(u"/.write"); }},
    {FunctionKey(11), LogPropUnderMouse},
    {KEY_CONCISE, [](FrameId view) { SetConciseToggled(view, true); }},
    {'E', [](FrameId) {}},
    {'F', ToggleFreeCamera},
    {'K', [](FrameId) { MapTogglePathOverlay(); }},
    {'L', [](FrameId) { g_gmView.flags ^= GM_VIEW_FLAG_SKILL_EVENTS; }},
    {'O', [](FrameId) { MapOccludersToggleRender(); }},
    {'P', [](FrameId) { MapPathToggleDebug(); }},
    {'S', [](FrameId) { AgentToggleDebug(); }},
    {'T', [](FrameId) { GmWalkTeleportToCursor(g_gmView.mouse); }},
    {'V', ToggleVisibilityView},
    {'Z', [](FrameId) { CommCliSendChat(u"/.hotkey 1 4"); }},
};

// ---- Messages ----

const char16_t* Literal(const char16_t* text) {
    // Chat lines take coded text, so plain words are wrapped as the argument of a text that
    // consists of nothing else.
    return TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, text}});
}

void GmViewSkillDebugText(const GmViewMsg& msg) {
    if (!g_gmView.Has(GM_VIEW_FLAG_SKILL_EVENTS)) return;
    // In the order of the message ids, which must be consecutive from UI_MSG_SKILL_CANCELED: an id
    // 2 above it is the instant skill and picks " used ". A new message needs its verb in the same
    // place.
    constexpr const char16_t* VERBS[] = {u" canceled ", u" executed ", u" used ", u" was interrupted while using ",
                                         u" is warming up "};
    const auto& [agentId, skill] = msg.As<u32[2]>();
    const char16_t* text = TextConcatCoded(GmViewGetAgentName(agentId), Literal(VERBS[msg.id - UI_MSG_SKILL_CANCELED]));
    const u32 name = ConstSkillGetData(skill).name;
    // A skill without a name gets the text for unknown, so the line is never cut short.
    const UiMsgChatText line{COMM_GAME_MASTER, TextConcatId(text, name == TEXT_NONE ? u32{TEXT_UNKNOWN} : name)};
    FrameBroadcastMsg(UI_MSG_CHAT_TEXT, &line);
}

void GmViewExamineTarget(const GmViewMsg&) {
    if (!MissionCliIsGameMaster() || !AvGetTarget()) return;
    // Large enough for each id: the command takes 10 characters, a 32-bit number at most 10 more,
    // and the end 1, which makes 21.
    char16_t command[24];
    StrPrintf(command, u"/.examine %u", AvGetTarget());
    CommCliSendChat(command);
}

void OnExamineToggle(const GmViewMsg&) {
    if (!MissionCliIsGameMaster()) return;
    // While this is on, each change of target examines the new one without a further key.
    g_gmView.flags ^= GM_VIEW_FLAG_EXAMINE;
    CommCliPostCodedText(COMM_SYSTEM, Literal(g_gmView.Has(GM_VIEW_FLAG_EXAMINE) ? u"Examine mode enabled."
                                                                                 : u"Examine mode disabled."));
}

void OnPlayerFlags(const GmViewMsg& msg) {
    // A player who is no longer a game master loses the mode, since he could not switch it off
    // himself. The keys are rebuilt either way, because the role decides which are registered.
    if (!MissionCliIsGameMaster()) g_gmView.Set(GM_VIEW_FLAG_EXAMINE, false);
    GmViewRebuildKeys(msg.view);
}

constexpr GmViewReaction s_reactions[] = {
    {UI_MSG_SKILL_CANCELED, GmViewSkillDebugText},
    {UI_MSG_SKILL_COMPLETED, GmViewSkillDebugText},
    {UI_MSG_SKILL_INSTANT, GmViewSkillDebugText},
    {UI_MSG_SKILL_INTERRUPTED, GmViewSkillDebugText},
    {UI_MSG_SKILL_STARTED, GmViewSkillDebugText},
    {UI_MSG_EXAMINE, GmViewExamineTarget},
    {UI_MSG_EXAMINE_TOGGLE, OnExamineToggle},
    {UI_MSG_TARGET_CHANGED,
     [](const GmViewMsg& msg) {
         if (g_gmView.Has(GM_VIEW_FLAG_EXAMINE)) GmViewExamineTarget(msg);
     }},
    {UI_MSG_PLAYER_FLAGS_CHANGED, OnPlayerFlags},
};

}  // namespace

std::span<const GmViewReaction> GmViewGetMasterReactions() {
    return s_reactions;
}

void GmViewRegisterGmKeys(FrameId view) {
    for (const MasterKey& row : s_keys)
        FrameRegisterKey(view, row.key, CTRL_SHIFT);
}

// True means that the key is used up and GmViewOnKeyCommand stops. The caller has to make sure of
// the role first.
bool GmViewOnGmKey(FrameId view, u32 key, u32 modifiers) {
    ASSERT(MissionCliIsGameMaster());
    const MasterKey* const row = std::ranges::find(s_keys, key, &MasterKey::key);
    // The modifiers must match exactly, so a press with a further one is left to the ordinary
    // commands. The row is followed only after the test against the end.
    if (modifiers != (FRAME_MODIFIER_CTRL | FRAME_MODIFIER_SHIFT) || row == std::end(s_keys)) return false;
    row->press(view);
    return true;
}

void GmViewOnGmKeyRelease(FrameId view, u32 key) {
    // Modifiers are not looked at, because Ctrl or Shift may be let go before the key itself.
    if (key == KEY_CONCISE) SetConciseToggled(view, false);
}
