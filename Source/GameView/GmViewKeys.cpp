/*
 * Turns key commands into actions of the view. GmViewRegisterKeys registers the rows of s_commands
 * and the keys of dialogs that no row answers, and GmViewOnKeyCommand later finds the row or
 * dialog by the same numbers. Before that lookup a command passes a fixed chain: game master keys,
 * free camera, cinematic, world map, start menu and walking, each of which can take or stop it.
 * Releases skip this chain, so whatever a key holds on is let go. Which keys are registered
 * depends on the player's role and the camera's mode, so a change of either calls for
 * GmViewRebuildKeys.
 */
#include <algorithm>

#include "Base/Key.h"
#include "Frame/FrKeyPress.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliAction.h"
#include "Game/Char/CharCliMove.h"
#include "Game/Chat/ChatEdit.h"
#include "Game/Cinematic/CinematicCli.h"
#include "Game/Item/ItemInventory.h"
#include "Game/Mission/MsCli.h"
#include "Game/Party/PartyCli.h"
#include "GameView/GmViewInternal.h"
#include "Net/NetCli.h"
#include "Settings/Pref.h"
#include "Text/ConstKey.h"
#include "View/AvApi.h"
#include "Windows/Chat/GmChat.h"
#include "Windows/Core/GmCam.h"
#include "Windows/Core/GmViewWindows.h"
#include "Windows/Core/GmWalk.h"
#include "Windows/Hud/GmStartMenu.h"
#include "Windows/Hud/GmWeaponBar.h"
#include "Windows/Skill/GmSkHelpers.h"

// What the key commands do. A row of the table registers its commands and answers them. The key of a window that has
// none opens and closes it.

namespace {

// What a row's function gets to know. The modifiers are passed along because commands are
// registered for any of them, which leaves it to each row whether Shift or Ctrl changes its
// meaning.
struct KeyPress {
    FrameId view;
    u32 index;  // among the commands of its row
    bool isShift;
    bool isCtrl;
};

// Looked at only when keys are registered: an observer does not get the keys of PLAYERS rows, and
// a press is not tested again.
enum EWho : u32 { EVERYBODY, PLAYERS };

// Covers the commands from first to first + count - 1, which have to be consecutive numbers. A
// null release means that letting go of the key does nothing.
struct KeyCommand {
    u32 first;
    EWho who;
    void (*press)(const KeyPress& key);
    u32 count = 1;
    void (*release)() = nullptr;
};

// ---- Windows ----

void OnAllBags(const KeyPress& key) {
    GmViewShowDialogOrMenu(key.view, GcPlatformIsSteamDeck() ? DLG_INVENTORY : DLG_INV_AGGREGATE);
}

void OnParty(const KeyPress& key) {
    if (GmViewIsGameMap())
        GmViewTogglePartyWindow(key.view);
    else
        GmViewShowDialogOrMenu(key.view, DLG_PARTY_SEARCH);
}

void OnObserve(const KeyPress& key) {
    // The same key starts observing and ends it.
    if (MissionCliIsObserver())
        GmViewAskReturnHome(key.view);
    else
        GmViewShowDialogOrMenu(key.view, DLG_OBSERVE_SELECT);
}

void OnPartyFocus(const KeyPress& key) {
    if (!GmViewIsHidden(CONTROL_PARTY_MAIN, SHOW_TYPE_GAME))
        GmViewSend(key.view, CONTROL_PARTY_MAIN, PARTY_WINDOW_MSG_ASK_TARGET);
}

// ---- Actions ----

void GmViewCancelAction(const KeyPress& key) {
    // The key for this is not registered for observers, but OnClose also ends up here and has its
    // key for everybody.
    if (MissionCliIsObserver()) return;
    CharCliCancelAction();
    CharCliStopMoving();
    GmWalkSuspend();
    // The hero keys send an index from 0 to 7 with this message. Here the compass gets
    // AI_COMMAND_FLAGS instead.
    GmViewSend(key.view, CONTROL_COMPASS, COMPASS_MSG_SELECT_FLAG, AI_COMMAND_FLAGS);
}

// Ends the first of these that there is.
void OnClose(const KeyPress& key) {
    const FrameId creditsId = FrameGetChild(key.view, CONTROL_CREDITS_ROLL);  // hidden as long as somebody talks
    // The order decides what one press ends: the world map, the credits, the manual target, a
    // bundle in hand, then windows, and last the action. Each press stops at the first that
    // applies, so several presses work down the list. Only when DialogCloseAll finds nothing to
    // close is the action cancelled.
    if (GmViewIsWorldMapOpen(key.view))
        GmViewWorldMap(key.view, false);
    else if (creditsId && FrameIsShown(creditsId))
        FrameDestroy(creditsId);
    else if (AvGetManualTarget())
        AvResetTargetCycle();
    else if (CharCliHoldsBundle())
        CharCliDropBundle();
    else if (FrameGetPressedKey() == KEY_ESCAPE && PrefGetFlag(PREF_FLAG_ESCAPE_KEEPS_WINDOWS)) {
        GmViewSend(key.view, CONTROL_CHAT, GM_CHAT_MSG_LEAVE_LINE);  // which is no window
        GmViewCancelAction(key);
    } else if (!DialogCloseAll(key.view, true))
        GmViewCancelAction(key);
}

// ---- Targets ----

constexpr u32 FILTER_THINGS = AV_FILTER_ITEMS_FOR_PLAYER | AV_FILTER_ITEMS | AV_FILTER_GADGETS;

// Callers pass the Shift state as the direction, negated for a key that steps forward. Shift thus
// turns both the next and the previous key round.
void StepTarget(u32 filter, bool next) {
    if (next)
        AvGetNextTarget(filter);
    else
        AvGetPrevTarget(filter);
}

// An id without a valid agent leaves the present target as it is. The key that clears the target
// passes its 0 directly to AvSetManualTarget and does not come through here.
void SetTarget(u32 agentId) {
    if (AvValidate(agentId)) AvSetManualTarget(agentId);
}

// Steps on only from a foe that the player chose himself. If only the automatic target is a foe,
// the first press makes that one his choice, and the next press moves on. Without either it takes
// the nearest.
void OnCycleTargets(const KeyPress&) {
    const u32 filter = GmViewGetFoeFilter();
    if (AvMatchFilter(AvGetManualTarget(), filter))
        AvGetNextTarget(filter);
    else if (AvMatchFilter(AvGetAutoTarget(), filter))
        SetTarget(AvGetAutoTarget());
    else
        AvGetNearestTarget(filter);
}

void OnCalledTarget(const KeyPress&) {
    const PartyPlayer* const caller = PartyCliGetLatestCaller();
    if (!caller) return;
    // The flag makes this a mere selection: the called target is picked without walking to it or
    // using it.
    const UiMsgGameSelect select{UiMsgGameSelect::FLAG_NO_INTERACT, caller->calledTarget};
    FrameBroadcastMsg(UI_MSG_GAME_SELECT, &select);
}

void OnCameraFocus(const KeyPress&) {
    // The camera follows the manual target, so the automatic one is made manual first. With
    // neither, the focus is set to no agent.
    if (!AvGetManualTarget()) SetTarget(AvGetAutoTarget());
    GmCamSetFocusAgent(AvGetManualTarget());
}

// ---- Names: while the key is held the option counts the other way round ----

template <u32 flag, u32 pref>
void InvertNames(const KeyPress&) {
    // Worked out from the option and not from the flag's present state, so a repeated press while
    // the key is held gives the same result. The release brings back the option's own value.
    g_gmView.Set(flag, !PrefGetFlag(pref));
    GmViewApplyLabelPrefs();
}

void OnAllNames(const KeyPress&) {
    // A real switch, which stays after the key is released. With other names on and target names
    // off in the options, the first press shows both and the second hides the target names again
    // but keeps the others.
    g_gmView.flags ^= GM_VIEW_FLAG_ALL_NAMES;
    const bool showsAll = g_gmView.Has(GM_VIEW_FLAG_ALL_NAMES);
    g_gmView.Set(GM_VIEW_FLAG_OTHER_NAMES, showsAll || PrefGetFlag(PREF_FLAG_SHOW_OTHER_NAMES));
    g_gmView.Set(GM_VIEW_FLAG_TARGET_NAMES, showsAll || PrefGetFlag(PREF_FLAG_SHOW_TARGET_NAMES));
    GmViewApplyLabelPrefs();
}

// ---- Heroes: the first three have their keys in one run, the other four in another ----

constexpr u32 FIRST_HEROES = 3, LATER_HEROES = 4;

// The run that starts with the henchmen sends 0 to 3, and heroes 1 to 3 have their own numbers
// there. The second run starts at 4, so its third key, index 2, sends 6 for hero 6.
template <u32 firstFlag>
void GmViewHeroCommandKey(const KeyPress& key) {
    GmViewSend(key.view, CONTROL_COMPASS, COMPASS_MSG_SELECT_FLAG, firstFlag + key.index);
}

// Hero slots count from 0, unlike the flags above: the second run starts at slot 3, which is hero
// 4.
template <u32 firstSlot, void (*call)(u32 slot)>
void ForHero(const KeyPress& key) {
    call(firstSlot + key.index);
}

// The skills of all heroes in a run follow each other, so the quotient is the hero and the
// remainder the skill. If a hero had 8 hotkeys, index 19 would be skill 3 of the third hero in the
// run, which is slot 2 in the first run and slot 5 in the second.
template <u32 firstSlot>
void OnHeroSkill(const KeyPress& key) {
    GmViewUseHeroSkill(firstSlot + key.index / CHAR_SKILL_HOTKEYS, key.index % CHAR_SKILL_HOTKEYS);
}

// ---- The chat and the start menu ----

void OnChatLine(const KeyPress& key) {
    (key.isCtrl ? GmViewWhisperToTarget : GmViewBeginChatLine)(key.view);
}

void OnStartMenu(const KeyPress& key) {
    // The menu need not exist, and then the key does nothing.
    if (const FrameId id = FrameGetChild(key.view, CONTROL_START_MENU)) GmStartMenuToggle(id);
}

// ---- Skills ----

void UseSkill(const KeyPress& key) {
    // There may be no controlled agent, and then the key is ignored.
    if (const u32 agentId = CharCliAgentGetControlled()) GmSkUseHotkey(agentId, key.index);
}

// ---- Items ----

void CycleWeapons(FrameId view, bool isForward) {
    // The gamepad has two commands in one row for this, and their index is the direction: 0 goes
    // forward and 1 back.
    GmViewSend(view, CONTROL_WEAPON_BAR, GM_WEAPON_BAR_MSG_CYCLE, isForward);
}

// ---- The gamepad's pointer ----

// Brings it, or sends it away: then the windows that are open leave the stick to the character.
void OnVirtualPointer(const KeyPress& key) {
    const bool isThere = FrameIsShown(FrameGetChild(FRAME_ROOT, FRAME_CHILD_POINTER));
    if (isThere) GamepadRemoveRoot(key.view);
    // Pointer and flag can disagree, and the flag changes only when they agree. With both there,
    // the pointer is removed and the flag cleared. With neither, the flag is set. A pointer
    // without the flag is only removed, and a flag without the pointer stays.
    if (g_gmView.Has(GM_VIEW_FLAG_FREE_POINTER) != isThere) return;
    g_gmView.flags ^= GM_VIEW_FLAG_FREE_POINTER;
    FrameGamepadToggleOverride();
}

// The ranges of rows must not overlap, since the lookup takes the first row that fits and a later
// one would never be called. Rows that act only while a key is held give a release that undoes
// their press. Party slots come in two runs, 0 to 7 and 8 to 11, because their commands do.
constexpr KeyCommand s_commands[] = {
    // Windows
    {CONST_KEY_CLOSE_ALL, EVERYBODY, [](const KeyPress& key) { DialogCloseAll(key.view, false); }},
    {CONST_KEY_GAMEPAD_INVENTORY, EVERYBODY,
     [](const KeyPress& key) { GmViewShowDialogOrMenu(key.view, DLG_INVENTORY); }},
    {CONST_KEY_ALL_BAGS, PLAYERS, OnAllBags},
    {CONST_KEY_PARTY, EVERYBODY, OnParty},
    {CONST_KEY_PARTY_FOCUS, EVERYBODY, OnPartyFocus},
    {CONST_KEY_OBSERVE, EVERYBODY, OnObserve},
    {CONST_KEY_PVP_ITEM_CREATE, EVERYBODY, [](const KeyPress& key) { GmViewTogglePvpItems(key.view); }},
    {CONST_KEY_WORLD_MAP, EVERYBODY, [](const KeyPress& key) { GmViewToggleWorldMap(key.view); }},
    {CONST_KEY_LOAD_EQUIPMENT, EVERYBODY,
     [](const KeyPress& key) { GmViewToggleTemplates(TEMPLATES_DIALOG_LOAD_EQUIP + key.index); }, 5},

    // Actions
    {CONST_KEY_INTERACT, EVERYBODY, [](const KeyPress&) { GmViewOnWorldSelect(AvGetTarget(), false, 0); }},
    {CONST_KEY_INTERACT_CURRENT, PLAYERS, [](const KeyPress&) { GmViewOnWorldSelect(AvGetTarget(), true, 0); }},
    {CONST_KEY_ACTION_CANCEL, PLAYERS, GmViewCancelAction},
    {CONST_KEY_CLOSE, EVERYBODY, OnClose},
    {CONST_KEY_DROP_BUNDLE, PLAYERS, [](const KeyPress&) { CharCliDropBundle(); }},
    {CONST_KEY_SUPPRESS_SKILLS, EVERYBODY, [](const KeyPress&) { g_gmView.Set(GM_VIEW_FLAG_SUPPRESS_ACTIONS, true); },
     1, [] { g_gmView.Set(GM_VIEW_FLAG_SUPPRESS_ACTIONS, false); }},

    // Targets
    {CONST_KEY_FOE_NEAREST, EVERYBODY, [](const KeyPress&) { AvGetNearestTarget(GmViewGetFoeFilter()); }},
    {CONST_KEY_FOE_NEXT, EVERYBODY, [](const KeyPress& key) { StepTarget(GmViewGetFoeFilter(), !key.isShift); }},
    {CONST_KEY_FOE_PREVIOUS, EVERYBODY, [](const KeyPress& key) { StepTarget(GmViewGetFoeFilter(), key.isShift); }},
    {CONST_KEY_TARGET_RIGHT, EVERYBODY, [](const KeyPress&) { AvGetRightTarget(GmViewGetFoeFilter()); }},
    {CONST_KEY_TARGET_LEFT, EVERYBODY, [](const KeyPress&) { AvGetLeftTarget(GmViewGetFoeFilter()); }},
    {CONST_KEY_CYCLE_TARGETS, EVERYBODY, OnCycleTargets},
    {CONST_KEY_ALLY_NEAREST, EVERYBODY, [](const KeyPress&) { AvGetNearestTarget(GmViewGetAllyFilter()); }},
    {CONST_KEY_ITEM_NEAREST, EVERYBODY, [](const KeyPress&) { AvGetNearestTarget(FILTER_THINGS); }},
    {CONST_KEY_ITEM_NEXT, EVERYBODY, [](const KeyPress& key) { StepTarget(FILTER_THINGS, !key.isShift); }},
    {CONST_KEY_ITEM_PREVIOUS, EVERYBODY, [](const KeyPress& key) { StepTarget(FILTER_THINGS, key.isShift); }},
    {CONST_KEY_SELF, EVERYBODY, [](const KeyPress&) { SetTarget(CharCliAgentGetControlled()); }},
    {CONST_KEY_TARGET_CLEAR, EVERYBODY, [](const KeyPress&) { AvSetManualTarget(0); }},
    {CONST_KEY_PARTY_CALL, EVERYBODY, OnCalledTarget},
    {CONST_KEY_PARTY_MEMBER1, EVERYBODY, [](const KeyPress& key) { GmViewSelectPartySlot(key.index); }, 8},
    {CONST_KEY_PARTY_MEMBER9, EVERYBODY, [](const KeyPress& key) { GmViewSelectPartySlot(8 + key.index); }, 4},
    {CONST_KEY_PARTY_MEMBER_NEXT, PLAYERS, [](const KeyPress& key) { GmViewCyclePartyTarget(!key.isShift); }},
    {CONST_KEY_PARTY_MEMBER_PREVIOUS, PLAYERS, [](const KeyPress& key) { GmViewCyclePartyTarget(key.isShift); }},

    // The camera and what is seen
    {CONST_KEY_REVERSE_CAMERA, EVERYBODY, [](const KeyPress&) { GmCamSetReverse(true); }, 1,
     [] { GmCamSetReverse(false); }},
    {CONST_KEY_FREE_LOOK, EVERYBODY, [](const KeyPress&) { GmCamSetDetached(true); }, 1,
     [] { GmCamSetDetached(false); }},
    {CONST_KEY_ZOOM_IN, EVERYBODY, [](const KeyPress&) { GmCamZoom(1); }},
    {CONST_KEY_ZOOM_OUT, EVERYBODY, [](const KeyPress&) { GmCamZoom(-1); }},
    {CONST_KEY_CAMERA_FOCUS, PLAYERS, OnCameraFocus},
    {CONST_KEY_SHOW_OTHER_NAMES, EVERYBODY, InvertNames<GM_VIEW_FLAG_OTHER_NAMES, PREF_FLAG_SHOW_OTHER_NAMES>, 1,
     [] { GmViewOnFlagPref(PREF_FLAG_SHOW_OTHER_NAMES); }},
    {CONST_KEY_SHOW_TARGET_NAMES, EVERYBODY, InvertNames<GM_VIEW_FLAG_TARGET_NAMES, PREF_FLAG_SHOW_TARGET_NAMES>, 1,
     [] { GmViewOnFlagPref(PREF_FLAG_SHOW_TARGET_NAMES); }},
    {CONST_KEY_LABELS, EVERYBODY, OnAllNames},
    {CONST_KEY_VIRTUAL_POINTER, EVERYBODY, OnVirtualPointer},

    // Heroes and pets
    {CONST_KEY_COMMAND_HENCHMEN, EVERYBODY, GmViewHeroCommandKey<0>, 1 + FIRST_HEROES},
    {CONST_KEY_COMMAND_HERO4, EVERYBODY, GmViewHeroCommandKey<1 + FIRST_HEROES>, LATER_HEROES},
    {CONST_KEY_COMMAND_PARTY_CANCEL, EVERYBODY,
     [](const KeyPress& key) { GmViewSend(key.view, CONTROL_COMPASS, COMPASS_MSG_CLEAR_FLAGS); }},
    {CONST_KEY_HERO1_COMMANDER, EVERYBODY, ForHero<0, GmViewToggleHeroCommander>, FIRST_HEROES},
    {CONST_KEY_HERO4_COMMANDER, EVERYBODY, ForHero<FIRST_HEROES, GmViewToggleHeroCommander>, LATER_HEROES},
    {CONST_KEY_PET, EVERYBODY, [](const KeyPress&) { GmViewTogglePetCommander(CharCliAgentGetControlled()); }},
    {CONST_KEY_HERO1_PET, EVERYBODY, ForHero<0, GmViewToggleHeroPetCommander>, FIRST_HEROES},
    {CONST_KEY_HERO4_PET, EVERYBODY, ForHero<FIRST_HEROES, GmViewToggleHeroPetCommander>, LATER_HEROES},
    {CONST_KEY_HERO1_SKILL1, PLAYERS, OnHeroSkill<0>, CHAR_SKILL_HOTKEYS* FIRST_HEROES},
    {CONST_KEY_HERO4_SKILL1, PLAYERS, OnHeroSkill<FIRST_HEROES>, CHAR_SKILL_HOTKEYS* LATER_HEROES},

    // The chat and the start menu
    {CONST_KEY_CHAT_LINE, EVERYBODY, OnChatLine},
    {CONST_KEY_CHAT_REPLY, EVERYBODY,
     [](const KeyPress& key) { GmViewSendChatEdit(key.view, CtEditGetLastWhisperName()); }},
    {CONST_KEY_START_MENU, EVERYBODY, OnStartMenu},

    // Skills
    {CONST_KEY_SKILL1, PLAYERS, UseSkill, CHAR_SKILL_HOTKEYS},

    // Items
    {CONST_KEY_WEAPON_SET1, PLAYERS,
     [](const KeyPress& key) { GmViewSend(key.view, CONTROL_WEAPON_BAR, GM_WEAPON_BAR_MSG_SELECT, key.index); },
     ITEM_PLAYER_EQUIP_SETS},
    {CONST_KEY_WEAPON_SET_NEXT, PLAYERS, [](const KeyPress& key) { CycleWeapons(key.view, !key.isShift); }},
    {CONST_KEY_GAMEPAD_WEAPON_SET1, EVERYBODY, [](const KeyPress& key) { CycleWeapons(key.view, !key.index); }, 2},
    {CONST_KEY_BAG1, PLAYERS, [](const KeyPress& key) { GmViewOpenBag(key.view, key.index); }, ITEM_CARRIED_BAGS - 1},
};

const KeyCommand* FindCommand(u32 command) {
    // One comparison tests both ends, because the subtraction is unsigned. For a row with first
    // 100 and count 4, command 103 gives 3 and fits, 104 gives 4 and does not, and 99 wraps round
    // to a huge number and does not either.
    const auto row =
        std::ranges::find_if(s_commands, [command](const KeyCommand& row) { return command - row.first < row.count; });
    // Points into the constant table, so the result stays valid and nobody has to free it.
    return row == std::end(s_commands) ? nullptr : row;
}

u32 FindDialog(u32 command) {  // DLGS: none
    u32 dialog = 0;
    while (dialog < DLGS && DialogGetCommand(dialog) != command)
        ++dialog;
    return dialog;
}

}  // namespace

// Registers for the role and camera mode of this moment. It removes nothing, so on a view that
// already has keys GmViewRebuildKeys is the one to call.
void GmViewRegisterKeys(FrameId view) {
    for (const KeyCommand& row : s_commands) {
        if (row.who == PLAYERS && MissionCliIsObserver()) continue;
        // Any modifiers, because otherwise a command would not arrive with Shift held, and the
        // rows that turn round with Shift could not work.
        for (u32 i = 0; i < row.count; ++i)
            FrameRegisterKey(view, row.first + i, FRAME_KEY_ANY_MODIFIERS);
    }
    // CONST_KEY_TERM marks a dialog without a command. A command that a row already answers is
    // left out, as it is registered above and the row would win in GmViewOnKeyCommand anyway.
    for (u32 dialog = 0; dialog < DLGS; ++dialog)
        if (const u32 command = DialogGetCommand(dialog); command != CONST_KEY_TERM && !FindCommand(command))
            FrameRegisterKey(view, command, FRAME_KEY_ANY_MODIFIERS);
    if (!MissionCliIsObserver()) GmWalkRegisterKeys(view);
    if (MissionCliIsGameMaster()) GmViewRegisterGmKeys(view);
    if (GmCamGetMode(GM_CAM_MODE_FREE)) GmCamRegisterFreeKeys(view);
}

void GmViewRebuildKeys(FrameId view) {
    // Everything goes first. Otherwise keys of the former role or camera mode would remain, and
    // the others would be registered twice.
    FrameUnregisterKeys(view);
    GmViewRegisterKeys(view);
}

void GmViewOnKeyCommand(FrameId view, const FrameMsgKey& key) {
    // Comes before all other tests, so these keys also work during a cinematic, with the world map
    // open and with the free camera.
    if (MissionCliIsGameMaster() && GmViewOnGmKey(view, key.key, key.modifiers)) return;
    const bool isCameraFree = GmCamGetMode(GM_CAM_MODE_FREE);
    // The free camera gets its keys even during a cinematic, while every other command stops here.
    if ((isCameraFree && GmCamFreeKeyDown(key.key)) || CinematicCliIsRunning()) return;
    // The map covers the game, so only the two commands that can close it get through.
    if (g_gmView.Has(GM_VIEW_FLAG_WORLD_MAP) && key.key != CONST_KEY_WORLD_MAP && key.key != CONST_KEY_CLOSE) return;
    if (GmStartMenuBlocksCommand(key.key)) return;
    // A walking key is used up here, and setting off closes the transient dialogs. Observers and
    // the free camera skip this, and the command is looked up below.
    if (!MissionCliIsObserver() && !isCameraFree && GmWalkKeyDown(key.key)) return DialogCloseTransient(view);
    // The row gets the distance from its first command, so the function for a run of keys knows
    // which one was pressed.
    if (const KeyCommand* row = FindCommand(key.key))
        row->press({view, key.key - row->first, (key.modifiers & FRAME_MODIFIER_SHIFT) != 0,
                    (key.modifiers & FRAME_MODIFIER_CTRL) != 0});
    else if (const u32 dialog = FindDialog(key.key); dialog < DLGS)
        GmViewShowDialogOrMenu(view, dialog);
}

// None of the tests for presses apply here. A cinematic or the world map may have started while a
// key was down, and if its release were stopped, the camera would stay reversed or actions
// suppressed. For the same reason each receiver is told, and none uses the release up.
void GmViewOnKeyRelease(FrameId view, const FrameMsgKey& key) {
    GmViewOnGmKeyRelease(view, key.key);
    if (const KeyCommand* row = FindCommand(key.key); row && row->release) row->release();
    GmCamFreeKeyUp(key.key);
    if (!MissionCliIsObserver()) GmWalkKeyUp(key.key);
}
