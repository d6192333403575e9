#pragma once
#include "Game/UiMsg.h"
#include "Ui/Game/GmView.h"

// What the files of the game view share. A window joins by rows of tables:
//
//   GmViewHud.cpp      the panels that are there from the start
//   GmViewDialogs.cpp  the floating dialogs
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
};

enum EGmViewTimer : u32 { GM_VIEW_TIMER_ERROR_TEXT = 0, GM_VIEW_TIMER_WORLD_MAP = 1 };

struct GmViewState {  // begins anew with each view
    bool Has(u32 anyFlags) const { return flags & anyFlags; }
    void Set(u32 changed, bool on) { flags = on ? flags | changed : flags & ~changed; }

    u32 flags = 0;
    u8 hideMasks[CONTROL_DIRECTLY_MAPPED_TERM] = {};  // bit n: hidden by show type n
    bool hasGamepad = false;
    bool isMobile = false;
    Size2f size{};

    Coord3f eye{}, target{};  // the same until the camera has been asked
    f32 fieldOfView = 0;

    Coord2f mouse{};           // from -1 to 1
    f32 idleClicks = 0;        // attacks clicked again and again; one less each second
    u32 interactionAgent = 0;  // whom the transient dialogs speak with
    u32 lastTradeMs = 0;
};
extern GmViewState g_gmView;

bool GmViewIsOutpost();
bool GmViewIsGameMap();

// ---- Which agents are meant: masks of EAvFilter ----
constexpr u32 GM_FILTER_PICK = 0x40026DB;  // by the mouse
u32 GmViewWithoutSelf(u32 filter);         // an observer has none
u32 GmViewGetFoeFilter();                  // in an outpost the other players

// ---- Children; all of these take it when there is none ----
bool GmViewSend(FrameId view, i32 code, u32 msgId, FrameParam msg = {}, void* out = nullptr);  // false: there is none
void GmViewDestroyChild(FrameId view, i32 code);                                               // all with that code
bool GmViewIsHidden(i32 code, u32 showType);

// ---- The HUD ----
struct UiWindowList;
void GmViewCreateHud(FrameId view);
void GmViewGetCustomizeTable(FrameId view, UiWindowList* list);
void GmViewApplyCustomize(FrameId view, u32 customizeIndex);
void GmViewApplyCustomizeAll(FrameId view);
void GmViewOnWindowPref(FrameId view, u32 windowPref);
void GmViewApplyHideMask(FrameId view, i32 code);  // for a child that is made later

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

// ---- Each frame ----
void GmViewOpenRender();
void GmViewCloseRender();
void GmViewOnUpdate(const FrameMsgUpdate& update);
void GmViewOnRenderBegin(FrameId view, const FrameMsgRenderBegin& msg);
void GmViewSetupCamera(FrameId view, const Coord3f& eye, const Coord3f& target, f32 fov);
void GmViewRenderWorld(FrameId view, f32 seconds);
void GmViewOnRender3d();

// ---- Input ----
void GmViewRegisterKeys(FrameId view);
void GmViewOnKeyCommand(FrameId view, const FrameMsgKey& key);
void GmViewOnKeyRelease(FrameId view, const FrameMsgKey& key);
void GmViewOnMouseMove(const FrameMsgMouse& mouse);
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
void GmViewSubscribe(FrameId view);
void GmViewOnUiMsg(const GmViewMsg& msg);

// ---- Preferences ----
void GmViewApplyPrefs();
void GmViewOnFlagPref(u32 pref);
void GmViewApplyLabelPrefs();
