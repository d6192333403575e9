#pragma once
#include <optional>

#include "Game/UiMsg.h"
#include "GameView/GmView.h"
#include "Windows/Core/GmWorld.h"

// What the files of the game view share. A window joins by rows of tables:
//
//   GmViewHud.cpp      the panels that are there from the start
//   GmViewDialogs.cpp  the floating dialogs
//   GmViewWindows.cpp  the other children, which are made when they are needed
//   GmViewKeys.cpp     what key commands do
//   GmViewMsgs.cpp     what UI messages do
//   GmViewNotify.cpp   what the notifications of the children do
//
// and has its place in Content/Forms/View.txt. A row without a procedure stands for a window that isn't there, and what
// would open it does nothing.

enum EGmViewFlag : u32 {
    GM_VIEW_FLAG_MOUSE_MOVED = 0x1,
    GM_VIEW_FLAG_HOVER_HELD = 0x2,  // by a window: the mouse doesn't change it
    GM_VIEW_FLAG_SKILL_EVENTS = 0x4,
    GM_VIEW_FLAG_EXAMINE = 0x8,
    GM_VIEW_FLAG_MATCH_LABELS = 0x10,           // have been made
    GM_VIEW_FLAG_LABEL_AFTER_CINEMATIC = 0x20,  // the map's name waits for its end
    GM_VIEW_FLAG_LABEL_AFTER_GUILD = 0x40,      // or for the guild that holds the place
    GM_VIEW_FLAG_DOUBLE_CLICK_ACTS = 0x80,      // and a single one only selects
    GM_VIEW_FLAG_MOUSE_INSIDE = 0x100,
    GM_VIEW_FLAG_DRAG_USE = 0x200,  // something is dragged that only gadgets take
    GM_VIEW_FLAG_NO_CLICK_WALK = 0x400,
    GM_VIEW_FLAG_REFLECT_AGENTS = 0x800,
    GM_VIEW_FLAG_OTHER_NAMES = 0x4000,
    GM_VIEW_FLAG_TARGET_NAMES = 0x8000,
    GM_VIEW_FLAG_SUPPRESS_ACTIONS = 0x10000,
    GM_VIEW_FLAG_CONCISE_TOGGLED = 0x20000,
    GM_VIEW_FLAG_AWAITS_CINEMATIC = 0x40000,  // the world isn't drawn before it begins
    GM_VIEW_FLAG_WORLD_MAP = 0x80000,         // it covers everything
    GM_VIEW_FLAG_ALL_NAMES = 0x100000,
    GM_VIEW_FLAG_FREE_POINTER = 0x200000,  // of the gamepad; it ends with the view
};

enum EGmViewTimer : u32 { GM_VIEW_TIMER_ERROR_TEXT = 0, GM_VIEW_TIMER_WORLD_MAP = 1 };

struct GmViewState {  // begins anew with each view
    bool Has(u32 anyFlags) const { return flags & anyFlags; }
    void Set(u32 changed, bool on) { flags = on ? flags | changed : flags & ~changed; }

    u32 flags = 0;
    u8 hideMasks[CONTROL_DIRECTLY_MAPPED_TERM] = {};  // bit n: hidden by show type n
    bool hasGamepad = false;
    bool isMobile = false;

    Coord3f eye{}, target{};  // the same until the camera has been asked
    f32 fieldOfView = 0;

    Coord2f mouse{};           // from -1 to 1
    f32 idleClicks = 0;        // attacks clicked again and again; one less each second
    u32 clickedAgent = 0;      // by the last click on the world or on a name there
    u32 interactionAgent = 0;  // whom the transient dialogs speak with
    u32 lastTradeMs = 0;
    std::optional<u32> swipeTouch{};  // the finger that leads the camera
    u32 screenEffect = 0;             // preset; 0: none
    f32 screenEffectStrength = 0;
};
extern GmViewState g_gmView;

bool GmViewIsOutpost();
bool GmViewIsGameMap();

// ---- Which agents are meant: masks of EAvFilter ----
constexpr u32 GM_FILTER_PICK = 0x40026DB;  // by the mouse
u32 GmViewWithoutSelf(u32 filter);         // an observer has none
u32 GmViewGetFoeFilter();                  // in an outpost the other players
u32 GmViewGetAllyFilter();                 // and there those to talk to

// ---- Children; all of these take it when there is none ----
bool GmViewSend(FrameId view, i32 code, u32 msgId, FrameParam msg = {}, void* out = nullptr);  // false: there is none
void GmViewDestroyChild(FrameId view, i32 code);                                               // all with that code
bool GmViewIsHidden(i32 code, u32 showType);

// ---- The HUD ----
struct UiWindowList;
void GmViewCreateHud(FrameId view);
void GmViewIntroduceMatch(FrameId view);  // once
void GmViewMobileLayout(FrameId view, Size2f size);
void GmViewGetCustomizeTable(FrameId view, UiWindowList* list);
void GmViewApplyCustomize(FrameId view, u32 customizeIndex);
void GmViewApplyCustomizeAll(FrameId view);
void GmViewOnWindowPref(FrameId view, u32 windowPref);
void GmViewApplyHideMask(FrameId view, i32 code);  // for a child that is made later

// ---- Texts over the agents ----
void GmViewStartAgentTexts(FrameId view);  // before any name can show

// ---- The chat, the map's name and the start menu ----
void GmViewBeginChatLine(FrameId view);
void GmViewSendChatEdit(FrameId view, const char16_t* whisperName /* or null */);
void GmViewWhisperToTarget(FrameId view);
void GmViewNameMap(FrameId view);  // on arrival, or when what it waits for has come
void GmViewCreateStartIcons(FrameId view);
void GmViewOnStartMenuNotify(FrameId view, const FrameMsgNotify& notify);
void GmViewOnStartIconNotify(FrameId view, const FrameMsgNotify& notify);

// ---- Dialogs ----
constexpr u32 GM_WINDOW_PREF_PARTY = 75, GM_WINDOW_PREF_VENDOR = 95;
constexpr i32 DialogGetCode(u32 dialog) {
    return CONTROL_DIALOG + static_cast<i32>(dialog);
}
FrameId DialogToggle(FrameId view, u32 dialog, FrameParam createParam = {});
void DialogReopenRemembered(FrameId view);
void DialogCloseTransient(FrameId view);
bool DialogCloseAll(FrameId view, bool escape);  // false: none was open
void DialogApplyPrefPosition(FrameId frameId, bool isResizableX, bool isResizableY, u32 windowPref);
void DialogSavePrefPosition(FrameId frameId, u32 windowPref);
void DialogOnMoved(FrameId view, FrameId frameId);
// Toggles it; in the mobile HUD the menu that has it as a page.
void GmViewShowDialogOrMenu(FrameId view, u32 dialog, FrameParam createParam = {});

FrameMsgProc DialogGetProc(u32 dialog);
u32 DialogGetCommand(u32 dialog);  // of its key; CONST_KEY_TERM: it has none for this player
u32 DialogGetStartItem(u32 dialog);
u32 DialogGetWindowPref(u32 dialog);
void DialogShowHotkeys(FrameId view);
void DialogShowPins(FrameId view);                  // of those that are open, as the option wants it now
void DialogSetProc(u32 dialog, FrameMsgProc proc);  // in place of the table's, for tests

// ---- Windows that are made when they are needed ----
FrameId GmViewCreateWindow(FrameId view, i32 code, FrameParam createParam = {}, u32 styles = 0);  // 0: there is none
void GmViewSetWindowProc(i32 code, FrameMsgProc proc);  // in place of the table's, for tests
void GmViewShowCredits(FrameId view, bool show);        // those that roll
void GmViewAskReturnHome(FrameId view);
void GmViewToggleMobileMenu(FrameId view, u32 page);  // an open one closes, whatever its page
bool GmViewIsWorldMapOpen(FrameId view);              // or opening
void GmViewWorldMap(FrameId view, bool open);
void GmViewToggleWorldMap(FrameId view);
void GmViewToggleTemplates(u32 templatesDialog);  // one of those that have a key
void GmViewOnTimer(FrameId view, u32 timer);

// ---- The party; `slot` is that of a hero's commander ----
void GmViewTogglePartyWindow(FrameId view);
void GmViewShowObservedParties(FrameId view);  // as the party window is shown
void GmViewOnPartyWindowNotify(FrameId view, const FrameMsgNotify& notify);
void GmViewSelectPartySlot(u32 partySlot);
void GmViewCyclePartyTarget(bool next);
void GmViewToggleHeroCommander(u32 slot);
void GmViewTogglePetCommander(u32 ownerAgent);
void GmViewToggleHeroPetCommander(u32 slot);
void GmViewUseHeroSkill(u32 slot, u32 hotKey);
void GmViewRememberPlayer(u32 player, u32 friendCategory);

// ---- Agents ----
const char16_t* GmViewGetAgentName(u32 agentId);  // coded; never null
bool GmViewIsOtherFriendlyPlayer(u32 agentId);
u32 GmViewGetSelectAction(u32 agentId, bool onlyWalk, u32 selectFlags);  // EWorldAction
void GmViewOnWorldSelect(u32 agentId, bool onlyWalk, u32 selectFlags);
void GmViewBeginTrade(FrameId view);
void GmViewPostArrivalNotices();

// ---- Items ----
void GmViewDropOnWorld(FrameId view, const FrameMsgDrag& drag);  // gold, items and bags
void GmViewOpenBag(FrameId view, u32 bagSlot);
void GmViewTogglePvpItems(FrameId view);
void GmViewOnItemNotify(FrameId view, const FrameMsgNotify& notify);  // of any child

// ---- The camera and the picture ----
void GmViewOpenScene();
void GmViewCloseScene();
constexpr u32 GM_SCREEN_EFFECTS = 8;
void GmViewSetScreenEffect(u32 preset, f32 strength);  // from 1 on; 0 ends it

// ---- Each frame ----
void GmViewOpenRender();
void GmViewCloseRender();
void GmViewOnUpdate(FrameId view, const FrameMsgUpdate& update);
void GmViewOnRenderBegin(FrameId view, const FrameMsgRenderBegin& msg);
void GmViewSetupCamera(FrameId view, const Coord3f& eye, const Coord3f& target, f32 fov);
void GmViewRenderWorld(FrameId view, f32 seconds);
void GmViewOnRender3d();

// ---- Input ----
void GmViewRegisterKeys(FrameId view);
void GmViewOnKeyCommand(FrameId view, const FrameMsgKey& key);
void GmViewOnKeyRelease(FrameId view, const FrameMsgKey& key);
void GmViewRebuildKeys(FrameId view);
void GmViewRegisterGmKeys(FrameId view);
bool GmViewOnGmKey(FrameId view, u32 key, u32 modifiers);  // false: it is none of theirs
void GmViewOnGmKeyRelease(FrameId view, u32 key);
void GmViewOnMouseDown(FrameId view, const FrameMsgMouse& mouse);
void GmViewOnMouseUp(const FrameMsgMouse& mouse);
void GmViewOnMouseMove(const FrameMsgMouse& mouse);
void GmViewOnMouseWheel(const FrameMsgMouse& mouse);
void GmViewDragQuery(FrameId view, const FrameMsgDrag& drag);
void GmViewOnDrop(FrameId view, const FrameMsgDrag& drag);
void GmViewOnSwipeNotify(FrameId view, const FrameMsgNotify& notify);
void GmViewOnStick(FrameId view, const FrameMsgGamepadStick& stick);
void GmViewSetWalkStick(FrameId view, Coord2f stick);
void GmViewReleaseSticks();
void GmViewSetGamepadActive(FrameId view, bool isActive);
void GmViewOnNotify(FrameId view, const FrameMsgNotify& notify);

// ---- UI messages ----
struct GmViewMsg {
    template <class Record>
    const Record& As() const {  // also the first field of a record
        return *param.As<const Record>();
    }

    FrameId view;
    u32 id;
    FrameParam param;
    void* out;
};
struct GmViewReaction {
    u32 msgId;
    void (*answer)(const GmViewMsg& msg);
};
std::span<const GmViewReaction> GmViewGetAgentTextReactions();
std::span<const GmViewReaction> GmViewGetDealReactions();
std::span<const GmViewReaction> GmViewGetItemReactions();
std::span<const GmViewReaction> GmViewGetMasterReactions();
std::span<const GmViewReaction> GmViewGetNewsReactions();
std::span<const GmViewReaction> GmViewGetNoticeReactions();
std::span<const GmViewReaction> GmViewGetPartyReactions();
std::span<const GmViewReaction> GmViewGetSceneReactions();
std::span<const GmViewReaction> GmViewGetSelectReactions();
std::span<const GmViewReaction> GmViewGetWindowReactions();
void GmViewSubscribe(FrameId view);
void GmViewOnUiMsg(const GmViewMsg& msg);

// ---- Preferences ----
void GmViewApplyPrefs();
void GmViewOnFlagPref(u32 pref);
void GmViewApplyLabelPrefs();
