/*
 * Keeps one table row for each floating window and does all opening, closing and placing by it. A
 * dialog's number is the index of its row and also gives its child code in the view, so whether a
 * window is open is read from the frame tree and not stored. Show is the centre: the public
 * functions that open or close a dialog go through it, and CreateDialog dresses the new frame with
 * title, hotkey, form and remembered place. Preferences hold what outlives a window, namely
 * whether it was open and where it stood. On mobile, places are neither applied nor saved.
 */
#include "Game/Mission/MsCli.h"
#include "GameView/GmMobile.h"
#include "GameView/GmNpc.h"
#include "GameView/GmViewInternal.h"
#include "Net/NetCli.h"
#include "Settings/Pref.h"
#include "Text/ConstKey.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiInput.h"
#include "Windows/Attributes/AttribFrame.h"
#include "Windows/Chat/GmChat.h"
#include "Windows/Feat/FeatBoard.h"
#include "Windows/Friend/GmFriendsList.h"
#include "Windows/Guild/Guild.h"
#include "Windows/Help/Announcement.h"
#include "Windows/Help/HelpGuide.h"
#include "Windows/Hud/GmStartMenuBase.h"
#include "Windows/Inventory/Inv.h"
#include "Windows/Look/GmLook.h"
#include "Windows/Observe/Observe.h"
#include "Windows/Party/GmSelectMission.h"
#include "Windows/Party/GmVote.h"
#include "Windows/Party/PtWindows.h"
#include "Windows/PvpItem/PvpItem.h"
#include "Windows/Quest/QuestLog.h"
#include "Windows/Score/Score.h"
#include "Windows/Skill/GmDeckBuilder.h"
#include "Windows/Skill/GmSkLearn.h"
#include "Windows/Template/Templates.h"
#include "Windows/Tournament/AtnMain.h"
#include "Windows/Trade/GmTrade.h"
#include "Windows/Vendor/VnFrame.h"
#include "Windows/WorldMap/GmMapWindow.h"

// The windows that float over the game, and what is remembered of them: whether they were open, and where.

namespace {

enum EFlag : u32 {
    REMEMBERED = 0x1,  // whether it is open
    REOPENS = 0x2,     // on the next map, though the start menu doesn't offer it
    // Keeps Show from giving the window the gamepad, even when the player asked for it.
    NO_GAMEPAD_FOCUS = 0x4,
    FOR_PLAYERS = 0x8,  // those who watch have no key for it
};

// The defaults matter: a field left out of a row means no title, no key, no item in the start menu
// and no remembered place.
struct FloatingDialog {
    // A null one turns the dialog off, as Show then returns before it does anything. DialogSetProc
    // can replace it, which is why the table isn't constant.
    FrameMsgProc proc;
    const char16_t* name;  // in Content/Forms/View.txt, which says where it opens first
    u32 classFlags;        // EUiDlg
    u32 styles = FRAME_STYLE_POPUP;
    u32 flags = 0;
    u32 title = TEXT_NONE;
    // Its key stands in the title bar, and opens and closes it, unless GmViewKeys.cpp says something else.
    u32 command = CONST_KEY_TERM;
    u32 startItem = START_MENU_ITEMS;  // that opens it
    u32 pref = PREF_WINDOWS;           // the number of its remembered place; a new one raises PREF_WINDOWS
};

// The sets build on each other: WINDOW adds sizing in both directions to FIXED.
// DialogApplyPrefPosition is told of the sizing bits, so they also decide whether a remembered
// size is used.
constexpr u32 FIXED = UI_DLG_CLOSE | UI_DLG_TITLE | UI_DLG_MAXIMIZE;
constexpr u32 WINDOW = FIXED | UI_DLG_SIZE_WIDTH | UI_DLG_SIZE_HEIGHT;
// The last flag is read again in DialogShowPins, so that a commander doesn't begin to answer the
// close keys when pinning is switched off.
constexpr u32 COMMANDER = FIXED | UI_DLG_THIN | UI_DLG_NO_CLOSE_KEYS;
constexpr u32 MODAL = FRAME_STYLE_POPUP | FRAME_STYLE_MODAL;

// In the order of EGmDialog.
FloatingDialog s_floatingDialogs[] = {
    {.proc = GmAgentCommanderProc,
     .name = u"AgentCommander0",
     .classFlags = COMMANDER,
     .flags = REMEMBERED,
     .command = CONST_KEY_HERO1_COMMANDER,
     .pref = 54},
    {.proc = GmAgentCommanderProc,
     .name = u"AgentCommander1",
     .classFlags = COMMANDER,
     .flags = REMEMBERED,
     .command = CONST_KEY_HERO1_COMMANDER + 1,
     .pref = 55},
    {.proc = GmAgentCommanderProc,
     .name = u"AgentCommander2",
     .classFlags = COMMANDER,
     .flags = REMEMBERED,
     .command = CONST_KEY_HERO1_COMMANDER + 2,
     .pref = 56},
    {.proc = GmAgentCommanderProc,
     .name = u"AgentCommander3",
     .classFlags = COMMANDER,
     .flags = REMEMBERED,
     .command = CONST_KEY_HERO4_COMMANDER,
     .pref = 97},
    {.proc = GmAgentCommanderProc,
     .name = u"AgentCommander4",
     .classFlags = COMMANDER,
     .flags = REMEMBERED,
     .command = CONST_KEY_HERO4_COMMANDER + 1,
     .pref = 98},
    {.proc = GmAgentCommanderProc,
     .name = u"AgentCommander5",
     .classFlags = COMMANDER,
     .flags = REMEMBERED,
     .command = CONST_KEY_HERO4_COMMANDER + 2,
     .pref = 99},
    {.proc = GmAgentCommanderProc,
     .name = u"AgentCommander6",
     .classFlags = COMMANDER,
     .flags = REMEMBERED,
     .command = CONST_KEY_HERO4_COMMANDER + 3,
     .pref = 100},
    {.proc = AnnouncementProc, .name = u"Announcement", .classFlags = WINDOW, .title = 823},
    {.proc = AttribFrameProc,
     .name = u"Attributes",
     .classFlags = WINDOW,
     .flags = REMEMBERED | FOR_PLAYERS,
     .title = 706,
     .command = CONST_KEY_ATTRIBUTES,
     .startItem = START_MENU_ATTRIBUTES,
     .pref = 57},
    {.proc = AtnMainProc, .name = u"AutoTourn", .classFlags = WINDOW, .pref = 58},
    {.proc = DeckBuilderProc,
     .name = u"DeckBuilder",
     .classFlags = WINDOW,
     .flags = REMEMBERED | FOR_PLAYERS,
     .command = CONST_KEY_SKILLS,
     .startItem = START_MENU_SKILLS,
     .pref = 59},
    {.proc = DyeProc, .name = u"Dye", .classFlags = WINDOW, .title = 56399, .pref = 60},
    {.proc = FeatBoardProc, .name = u"FeatBoard", .classFlags = WINDOW},
    {.proc = GmFriendsListProc,
     .name = u"Friends",
     .classFlags = WINDOW,
     .flags = REMEMBERED,
     .title = 1343,
     .command = CONST_KEY_FRIENDS,
     .startItem = START_MENU_FRIENDS,
     .pref = 61},
    {.proc = GuildWindowProc,
     .name = u"Guild",
     .classFlags = WINDOW,
     .flags = REMEMBERED,
     .title = 1344,
     .command = CONST_KEY_GUILD,
     .startItem = START_MENU_GUILD,
     .pref = 62},
    {.proc = GmHairStyleProc, .name = u"HairStyle", .classFlags = FIXED, .title = 84433, .pref = 63},
    {.proc = HelpGuideProc,
     .name = u"HelpGuide",
     .classFlags = WINDOW,
     .flags = REMEMBERED,
     .title = 69097,
     .command = CONST_KEY_HELP,
     .startItem = START_MENU_HELP,
     .pref = 64},
    {.proc = InvProc,
     .name = u"Inventory",
     .classFlags = FIXED,
     .flags = REMEMBERED | FOR_PLAYERS,
     .command = CONST_KEY_INVENTORY,
     .startItem = START_MENU_INVENTORY,
     .pref = 65},
    {.proc = InvAccountProc, .name = u"InvAccount", .classFlags = FIXED, .title = 795, .pref = 66},
    {.proc = InvAggregateProc,
     .name = u"InvAggregate",
     .classFlags = WINDOW,
     .flags = REMEMBERED,
     .title = 843,
     .command = CONST_KEY_ALL_BAGS,
     .startItem = START_MENU_ALL_BAGS,
     .pref = 67},
    {.proc = InvAuxProc, .name = u"InvAuxiliary", .classFlags = FIXED, .styles = 0, .title = 802, .pref = 68},
    {.proc = InvEquipSetProc, .name = u"InvEquipSet", .classFlags = FIXED, .title = 1161},
    {.proc = InvUpgradeProc, .name = u"InvUpgrade", .classFlags = FIXED, .styles = MODAL, .title = 39909, .pref = 94},
    {.proc = MapWindowProc,
     .name = u"MapWindow",
     .classFlags = WINDOW,
     .flags = REMEMBERED,
     .command = CONST_KEY_MAP,
     .startItem = START_MENU_MAP,
     .pref = 69},
    {.proc = GmMercenaryRosterProc, .name = u"MercenaryRoster", .classFlags = FIXED, .title = 93655},
    {.proc = GmNpcInteractProc, .name = u"NPCInteract", .classFlags = UI_DLG_CLOSE},
    {.proc = ObGameSelectProc,
     .name = u"ObserveSelect",
     .classFlags = WINDOW,
     .flags = REMEMBERED,
     .title = 827,
     .command = CONST_KEY_OBSERVE,
     .startItem = START_MENU_OBSERVE,
     .pref = 71},
    {.proc = PtBattleGuideProc, .name = u"PartyBattle", .classFlags = WINDOW, .pref = 74},
    {.proc = PartyContextMenuProc, .name = u"PartyContextMenu", .classFlags = 0},
    {.proc = PtMinionWindowProc,
     .name = u"PartyMinions",
     .classFlags = WINDOW,
     .flags = REMEMBERED | REOPENS | NO_GAMEPAD_FOCUS | FOR_PLAYERS,
     .title = 88052,
     .command = CONST_KEY_MINIONS,
     .pref = 96},
    {.proc = PtSearchProc,
     .name = u"PartySearch",
     .classFlags = WINDOW,
     .flags = REMEMBERED,
     .title = 52266,
     .command = CONST_KEY_PARTY,
     .startItem = START_MENU_PARTY_SEARCH,
     .pref = 76},
    {.proc = GmPetCommanderProc,
     .name = u"PetCommanderPlayer",
     .classFlags = COMMANDER,
     .command = CONST_KEY_PET,
     .pref = 77},
    {.proc = GmPetCommanderProc,
     .name = u"PetCommanderHero0",
     .classFlags = COMMANDER,
     .command = CONST_KEY_HERO1_PET,
     .pref = 78},
    {.proc = GmPetCommanderProc,
     .name = u"PetCommanderHero1",
     .classFlags = COMMANDER,
     .command = CONST_KEY_HERO1_PET + 1,
     .pref = 79},
    {.proc = GmPetCommanderProc,
     .name = u"PetCommanderHero2",
     .classFlags = COMMANDER,
     .command = CONST_KEY_HERO1_PET + 2,
     .pref = 80},
    {.proc = GmPetCommanderProc,
     .name = u"PetCommanderHero3",
     .classFlags = COMMANDER,
     .command = CONST_KEY_HERO4_PET,
     .pref = 101},
    {.proc = GmPetCommanderProc,
     .name = u"PetCommanderHero4",
     .classFlags = COMMANDER,
     .command = CONST_KEY_HERO4_PET + 1,
     .pref = 102},
    {.proc = GmPetCommanderProc,
     .name = u"PetCommanderHero5",
     .classFlags = COMMANDER,
     .command = CONST_KEY_HERO4_PET + 2,
     .pref = 103},
    {.proc = GmPetCommanderProc,
     .name = u"PetCommanderHero6",
     .classFlags = COMMANDER,
     .command = CONST_KEY_HERO4_PET + 3,
     .pref = 104},
    {.proc = PvpItemCreateProc,
     .name = u"PvpItemCreate",
     .classFlags = WINDOW,
     .title = 50515,
     .command = CONST_KEY_PVP_ITEM_CREATE,
     .pref = 81},
    {.proc = QuestLogProc,
     .name = u"Quest",
     .classFlags = WINDOW,
     .flags = REMEMBERED | FOR_PLAYERS,
     .title = 1116,
     .command = CONST_KEY_QUEST_LOG,
     .startItem = START_MENU_QUESTS,
     .pref = 82},
    {.proc = InvSalvageProc, .name = u"Salvage", .classFlags = FIXED, .styles = MODAL, .title = 38526, .pref = 83},
    {.proc = ScoreChartProc,
     .name = u"ScoreChart",
     .classFlags = WINDOW,
     .flags = REMEMBERED,
     .title = 1151,
     .command = CONST_KEY_SCORES,
     .startItem = START_MENU_SCORES,
     .pref = 84},
    {.proc = GmSelectMissionProc, .name = u"SelectMission", .classFlags = WINDOW, .title = 836, .pref = 86},
    {.proc = GmSkCaptureProc, .name = u"DlgSkillCapture", .classFlags = WINDOW, .title = 860},
    {.proc = GmSkPlaceProc, .name = u"DlgSkillPlace", .classFlags = UI_DLG_CLOSE},
    {.proc = GmSkTomeProc, .name = u"SkillTome", .classFlags = WINDOW, .pref = 87},
    {.proc = TemplatesCodeProc,
     .name = u"TempltCodeEquip",
     .classFlags = FIXED,
     .title = 50525,
     .command = CONST_KEY_LOAD_EQUIPMENT},
    {.proc = TemplatesCodeProc,
     .name = u"TempltCodeSkill",
     .classFlags = FIXED,
     .title = 50526,
     .command = CONST_KEY_LOAD_SKILLS},
    {.proc = TemplatesLoadProc,
     .name = u"TempltLoadEquip",
     .classFlags = WINDOW,
     .title = 50525,
     .command = CONST_KEY_LOAD_EQUIPMENT,
     .pref = 88},
    {.proc = TemplatesLoadProc,
     .name = u"TempltLoadSkill",
     .classFlags = WINDOW,
     .title = 50526,
     .command = CONST_KEY_LOAD_SKILLS,
     .pref = 88},
    {.proc = TemplatesManageProc,
     .name = u"TempltManage",
     .classFlags = WINDOW,
     .title = 54203,
     .command = CONST_KEY_MANAGE_TEMPLATES,
     .pref = 90},
    {.proc = TemplatesSaveProc,
     .name = u"TempltSaveEquip",
     .classFlags = WINDOW,
     .title = 50530,
     .command = CONST_KEY_SAVE_EQUIPMENT,
     .pref = 91},
    {.proc = TemplatesSaveProc,
     .name = u"TempltSaveSkill",
     .classFlags = WINDOW,
     .title = 50531,
     .command = CONST_KEY_SAVE_SKILLS,
     .pref = 92},
    {.proc = GmTradeProc, .name = u"DlgTrade", .classFlags = FIXED, .pref = 93},
    {.proc = VnFrameProc, .name = u"Vendor", .classFlags = WINDOW},
    {.proc = VnFrameProc, .name = u"NPCInteract", .classFlags = FIXED},
    {.proc = GmVoteProc, .name = u"Vote", .classFlags = 0, .styles = MODAL},
};
// This catches a missing or extra row but not two rows in the wrong order, which would open the
// wrong window under a dialog's number.
static_assert(arrsize(s_floatingDialogs) == DLGS, "each dialog of EGmDialog needs a row");

void ShowHotkey(FrameId id, u32 command) {
    if (command != CONST_KEY_TERM) UiInputShowHotkey(id, command);
}

// A row without a remembered place keeps its flags as they are. One with a place loses
// UI_DLG_MAXIMIZE while pinning is off: the inventory, with place 65, can then not be pinned, but
// the announcement can.
u32 GetClassFlags(const FloatingDialog& row) {
    const bool canPin = row.pref == PREF_WINDOWS || PrefGetFlag(PREF_FLAG_DIALOG_PINNING);
    return canPin ? row.classFlags : row.classFlags & ~UI_DLG_MAXIMIZE;
}

// Makes the frame first and dresses it afterwards. The row's name and styles go into the creation
// itself, the dialog behaviour is laid over the row's own procedure by subclassing.
FrameId CreateDialog(FrameId view, u32 dialog, FrameParam createParam, bool takesGamepad) {
    const FloatingDialog& row = s_floatingDialogs[dialog];
    const FrameId id = FrameCreate(view, row.styles, DialogGetCode(dialog), row.proc, createParam, row.name);
    if (!FrameIsValid(id)) return 0;  // it had nothing to show
    FrameSetGamepadFlags(id, FRAME_GAMEPAD_NAVIGABLE | FRAME_GAMEPAD_SCOPE, 0);
    // A window that is masked at the moment is made all the same, but stays hidden and must not
    // take the gamepad.
    if (g_gmView.hideMasks[DialogGetCode(dialog)])
        FrameShow(id, false);
    else if (takesGamepad)
        FrameGamepadEnable(id);

    FrameSubclass(id, UiCtlDlgProc, GetClassFlags(row));
    if (row.title != TEXT_NONE) FrameSetTitle(id, TextEncodeId(row.title));
    ShowHotkey(id, row.command);

    // The form goes first and the remembered place after it, so that the place of the player's
    // choice has the last word.
    FrameSetForm(view, u"GmView-Dialog");
    if (row.pref != PREF_WINDOWS)
        DialogApplyPrefPosition(id, row.classFlags & UI_DLG_SIZE_WIDTH, row.classFlags & UI_DLG_SIZE_HEIGHT, row.pref);
    return id;
}

// The one way by which dialogs are opened and closed. It returns the open frame, or 0 if the
// dialog was closed, has no procedure or had nothing to show. With recreate an open window is
// replaced; without it the window is only brought forward and createParam is not used. isAsked
// tells that the player wants to work in the window, so it may take the gamepad.
FrameId Show(FrameId view, u32 dialog, bool show, FrameParam createParam, bool recreate, bool isAsked) {
    ASSERT(dialog < arrsize(s_floatingDialogs));
    const FloatingDialog& row = s_floatingDialogs[dialog];
    const bool takesGamepad = isAsked && !(row.flags & NO_GAMEPAD_FOCUS);
    if (!row.proc) return 0;
    // Written before the frame is looked for, so the wish is kept even if no window comes of it.
    // One who watches doesn't change what is remembered for play.
    if (row.flags & REMEMBERED && !MissionCliIsObserver()) PrefSetWindowVisible(row.pref, show);
    if (const FrameId existing = DialogGetFrame(view, dialog)) {
        if (show && !recreate) {
            FrameActivate(existing);
            if (takesGamepad) FrameGamepadEnable(existing);
            return existing;
        }
        // The old frame has to go before a new one is made, since both would have the same child
        // code.
        FrameDestroy(existing);
    }
    return show ? CreateDialog(view, dialog, createParam, takesGamepad) : 0;
}

// On a Steam Deck the inventory and the window of all bags open and close as a pair, and both are
// made anew each time. The result is the inventory's frame alone.
FrameId ShowWithBags(FrameId view, u32 dialog, bool show, FrameParam createParam, bool isAsked) {
    const bool withBags = dialog == DLG_INVENTORY && GcPlatformIsSteamDeck();
    if (withBags) Show(view, DLG_INV_AGGREGATE, show, {}, true, isAsked);
    // A creation record forces a new window, because Show would ignore it for one that is already
    // open.
    return Show(view, dialog, show, createParam, withBags || createParam, isAsked);
}

}  // namespace

// Gives 0 for a dialog that isn't open, which the callers use as the test for it.
FrameId DialogGetFrame(FrameId view, u32 dialog) {
    return FrameGetChild(view, DialogGetCode(dialog));
}

// Counts as asked for by the player, so the window may take the gamepad. With a record an open
// window is replaced, without one it is only activated.
FrameId DialogShow(FrameId view, u32 dialog, bool show, FrameParam createParam) {
    return ShowWithBags(view, dialog, show, createParam, true);
}

// For a window that comes up by itself: it leaves the gamepad where it is, and it doesn't bring
// the bags along.
FrameId DialogShowBeside(FrameId view, u32 dialog, FrameParam createParam) {
    return Show(view, dialog, true, createParam, static_cast<bool>(createParam), false);
}

// A window that is open but hidden by a mask counts as open, so this closes it.
FrameId DialogToggle(FrameId view, u32 dialog, FrameParam createParam) {
    return DialogShow(view, dialog, !DialogGetFrame(view, dialog), createParam);
}

void GmViewShowDialogOrMenu(FrameId view, u32 dialog, FrameParam createParam) {
    // Page 0 means that the mobile menu has no page for the dialog, and then the window is used
    // there as well.
    if (const u32 page = g_gmView.isMobile ? MobileMenuGetPage(dialog) : 0)
        GmViewToggleMobileMenu(view, page);
    else
        DialogToggle(view, dialog, createParam);
}

// Needs three things of a row: that it is remembered, that it is offered now, and that it was
// open. The quest log is offered if the start menu has its item. The minions have no item and come
// back through REOPENS. The commanders have neither, so they are not reopened here though their
// state is remembered. Nothing opened here takes the gamepad.
void DialogReopenRemembered(FrameId view) {
    for (u32 dialog = 0; dialog < DLGS; ++dialog) {
        const FloatingDialog& row = s_floatingDialogs[dialog];
        const bool isOffered =
            row.startItem == START_MENU_ITEMS ? row.flags & REOPENS : GmStartMenuIsItemAvailable(row.startItem);
        if (row.flags & REMEMBERED && isOffered && PrefGetWindowVisible(row.pref))
            ShowWithBags(view, dialog, true, {}, false);
    }
    // Sent to the window if it is there after the loop, so that it can tell a reopening from an
    // opening by the player.
    if (const FrameId id = DialogGetFrame(view, DLG_OBSERVE_SELECT)) FrameSendMsg(id, OB_SELECT_MSG_REOPENED);
}

FrameMsgProc DialogGetProc(u32 dialog) {
    return s_floatingDialogs[dialog].proc;
}

// For one who watches, a dialog marked FOR_PLAYERS reports CONST_KEY_TERM, the same as a dialog
// that never had a key.
u32 DialogGetCommand(u32 dialog) {
    const FloatingDialog& row = s_floatingDialogs[dialog];
    return row.flags & FOR_PLAYERS && MissionCliIsObserver() ? u32{CONST_KEY_TERM} : row.command;
}

u32 DialogGetStartItem(u32 dialog) {
    return s_floatingDialogs[dialog].startItem;
}

u32 DialogGetWindowPref(u32 dialog) {
    return s_floatingDialogs[dialog].pref;
}

// Works for windows made from now on; one that is open keeps the procedure it was created with.
void DialogSetProc(u32 dialog, FrameMsgProc proc) {
    s_floatingDialogs[dialog].proc = proc;
}

// Sets the key in the title bar again for the windows that are open; closed ones get theirs in
// CreateDialog.
void DialogShowHotkeys(FrameId view) {
    for (u32 dialog = 0; dialog < DLGS; ++dialog)
        if (const FrameId id = DialogGetFrame(view, dialog)) ShowHotkey(id, s_floatingDialogs[dialog].command);
}

// Brings the open windows in line with the pinning preference, which CreateDialog reads only once
// for each window.
void DialogShowPins(FrameId view) {
    for (u32 dialog = 0; dialog < DLGS; ++dialog) {
        const FrameId id = DialogGetFrame(view, dialog);
        if (!id) continue;
        const u32 flags = GetClassFlags(s_floatingDialogs[dialog]);
        // Touches the maximize bit alone, so changes made to the other flags since the creation
        // are kept.
        FrameSetClassFlags(id, UiCtlDlgProc, flags & UI_DLG_MAXIMIZE, UI_DLG_MAXIMIZE);
        FrameInvalidate(id);
        if (flags & UI_DLG_MAXIMIZE) continue;
        // Without the flag a window can't remain pinned, so the anchor is taken off and the rest
        // of its position stays.
        FramePosition position = FrameGetPosition(id);
        position.anchors &= ~FRAME_ANCHOR_MAXIMIZED;
        FrameSetPosition(id, position);
        // The row decides again what closes the window: the inventory gets its close keys, a
        // commander passes false for them.
        UiCtlDlgSetCloseKeys(id, flags & UI_DLG_CLOSE, !(flags & UI_DLG_NO_CLOSE_KEYS));
    }
}

// Closes what belongs to a passing talk. DLG_VENDOR isn't among them, so a new talk leaves it open
// until something closes it by name.
void DialogCloseTransient(FrameId view) {
    for (const u32 dialog : {DLG_NPC_INTERACT, DLG_PARTY_CONTEXT_MENU, DLG_VENDOR_INTERACT})
        DialogShow(view, dialog, false);
}

// Tells whether at least one window was closed. Pinned windows don't count, nor does the chat,
// which gets its message in any case.
bool DialogCloseAll(FrameId view, bool escape) {
    bool hasClosed = false;
    for (u32 dialog = 0; dialog < DLGS; ++dialog) {
        const FrameId id = DialogGetFrame(view, dialog);
        // The trade is left alone in both cases; the minions stay only on escape and are closed
        // otherwise.
        if (!id || dialog == DLG_TRADE || (escape && dialog == DLG_PARTY_MINIONS)) continue;
        if (FrameGetPosition(id).anchors & FRAME_ANCHOR_MAXIMIZED) {  // pinned: it stays, and a gamepad leaves it
            if (escape) GamepadRemoveRoot(id);
            continue;
        }
        if (escape) FrameGamepadBringToFront(id);
        FrameClose(id);
        hasClosed = true;
    }
    GmViewSend(view, CONTROL_CHAT, GM_CHAT_MSG_CLOSE);
    return hasClosed;
}

// Reads the remembered place and lays it on the frame. The two flags tell which sides the player
// can size.
void DialogApplyPrefPosition(FrameId frameId, bool isResizableX, bool isResizableY, u32 windowPref) {
    if (g_gmView.isMobile) return;
    const FramePosition position = PrefWindowToFrame(PrefGetWindow(windowPref));
    FrameSetPosition(frameId, position);
    // A place that still leans on the form keeps the size that goes with it.
    if (position.anchors & FRAME_ANCHOR_FORM) return;
    // A remembered size counts only where the window can be sized. For the inventory both sides
    // are set to 0, for the quest log both are kept.
    if (!isResizableX) FrameSetWidth(frameId, 0);
    if (!isResizableY) FrameSetHeight(frameId, 0);
}

// The counterpart of DialogApplyPrefPosition. Mobile is left out here too, so the places stored
// for the ordinary layout stay as they are.
void DialogSavePrefPosition(FrameId frameId, u32 windowPref) {
    if (!g_gmView.isMobile) PrefSetWindow(windowPref, PrefWindowFromFrame(windowPref, FrameGetPosition(frameId)));
}

void DialogOnMoved(FrameId view, FrameId frameId) {
    // Only direct children of the view have codes that can be looked up below; a frame deeper down
    // could have the same number by chance.
    if (FrameGetParent(frameId) != view) return;
    const i32 code = FrameGetChildCode(frameId);
    u32 pref = PREF_WINDOWS;
    if (code == CONTROL_PARTY_MAIN)
        pref = GM_WINDOW_PREF_PARTY;
    else if (code == DialogGetCode(DLG_VENDOR))
        pref = GM_WINDOW_PREF_VENDOR;
    else if (code >= CONTROL_DIALOG && code < DialogGetCode(DLGS))
        pref = s_floatingDialogs[code - CONTROL_DIALOG].pref;
    // PREF_WINDOWS still stands here for a frame without a remembered place, such as the vote.
    // With code CONTROL_DIALOG the index is 0, and the place saved is 54.
    if (pref != PREF_WINDOWS) DialogSavePrefPosition(frameId, pref);
}
