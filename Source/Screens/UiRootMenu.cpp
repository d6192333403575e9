#include "Event/Event.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Pregame/Options/DlgOptions.h"
#include "Screens/UiRoot.h"
#include "Settings/Pref.h"
#include "Text/ConstKey.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiInput.h"

// The game menu and the options: a class that is added to the root frame, so that they can be reached from everywhere.

namespace {

constexpr u32 TEXT_OPTIONS = 1345;
constexpr u32 TEXT_GAME_MENU = 1145;
constexpr u32 TEXT_MENU_EXIT = 79594;
constexpr u32 TEXT_MENU_LOG_OUT = 79595;
constexpr u32 TEXT_MENU_BACK = 79596;
constexpr u32 TEXT_MENU_CHARACTERS = 58772;

// ---- The game menu ----

enum EGameMenuChild : i32 {
    GAME_MENU_TITLE = 0,
    GAME_MENU_BACK = 1,
    GAME_MENU_CHARACTERS = 2,
    GAME_MENU_LOG_OUT = 3,
    GAME_MENU_EXIT = 4,
};
// What it tells its parent when one of the buttons is clicked.
enum EGameMenuNotify : u32 {
    GAME_MENU_NOTIFY_BACK = FRAME_NOTIFY_EX,
    GAME_MENU_NOTIFY_CHARACTERS,
    GAME_MENU_NOTIFY_LOG_OUT,
    GAME_MENU_NOTIFY_EXIT,
};

class CGameMenu : public CUiCtl {  // the create parameter is the state of the interface
    void OnFrameCreate(FrameParam createParam) override {
        const u32 state = createParam.Value();
        constexpr u32 WIDE = CTL_BTN_STYLE_ASPECT_6;
        AddText(GAME_MENU_TITLE, TEXT_GAME_MENU);
        AddButton(GAME_MENU_BACK, TEXT_MENU_BACK, WIDE | CTL_BTN_STYLE_KEY_9);
        if (state == UI_STATE_GAME) AddButton(GAME_MENU_CHARACTERS, TEXT_MENU_CHARACTERS, WIDE);
        if (state != UI_STATE_PREGAME_NONE)
            AddButton(GAME_MENU_LOG_OUT, TEXT_MENU_LOG_OUT, WIDE | CTL_BTN_STYLE_KEYS_ALT);
        AddButton(GAME_MENU_EXIT, TEXT_MENU_EXIT, WIDE | UI_BTN_STYLE_ACCENT);
        for (const i32 button : {GAME_MENU_CHARACTERS, GAME_MENU_LOG_OUT, GAME_MENU_EXIT})
            if (const FrameId id = Child(button)) FrameInvalidatePresses(id);  // Space and clicks attack
        FrameSubclass(m_frameId, UiCtlDlgProc);
    }

    void Arrange(CUiRoom& room) override {
        constexpr f32 MARGIN = 10, WIDTH = 170;
        room.FitWidth();
        room.Inset(MARGIN);
        room.TopMiddle(GAME_MENU_TITLE);
        for (i32 button = GAME_MENU_BACK; button <= GAME_MENU_EXIT; ++button)
            room.TopMiddle(button, {.width = WIDTH});
    }

    void OnFrameGamepadTarget(Coord2f, FrameGamepadTarget& target) override {
        target.redirectId = Child(GAME_MENU_BACK);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId == CTL_BTN_NOTIFY_CLICK && notify.childCode >= GAME_MENU_BACK)
            FrameNotify(m_frameId, GAME_MENU_NOTIFY_BACK + static_cast<u32>(notify.childCode - GAME_MENU_BACK));
    }
};

void OpenGameMenu(FrameId rootId) {
    const u32 state = UiGetState();
    if (state == UI_STATE_ACCOUNT || state == UI_STATE_PREGAME_LOGIN || state == UI_STATE_LOADING ||
        state == UI_STATE_GAME_LEAVING || FrameGetChild(rootId, UI_ROOT_GAME_MENU))
        return;
    FrameCreate(rootId, FRAME_STYLE_MODAL | FRAME_STYLE_POPUP, UI_ROOT_GAME_MENU, UiCtlProc<CGameMenu>, state);
}

void CloseChild(FrameId rootId, i32 childCode) {
    if (const FrameId child = FrameGetChild(rootId, childCode)) FrameDestroy(child);
}

void LeaveGame(FrameId rootId, bool toCharacters) {
    if (toCharacters) {
        MissionCliResetChapterMasks();
    } else {  // the next start asks again who plays
        PrefSetValue(PREF_VALUE_LAST_LOGIN_METHOD, 0);
        PrefSetFlag(PREF_FLAG_PLATFORM_AUTO_LOGIN, 0);
    }
    const UiMsgGameLeave leave{true, toCharacters};
    FrameBroadcastMsg(UI_MSG_GAME_LEAVE, &leave);
    CloseChild(rootId, UI_ROOT_OPTIONS);
}

void OnGameMenu(FrameId rootId, u32 notifyId) {
    if (notifyId < GAME_MENU_NOTIFY_BACK) return;
    if (notifyId == GAME_MENU_NOTIFY_EXIT) return EventQuit();
    CloseChild(rootId, UI_ROOT_GAME_MENU);
    const u32 state = UiGetState();  // what the player wants to leave may have ended meanwhile
    if (notifyId == GAME_MENU_NOTIFY_BACK || state == UI_STATE_PREGAME_LOGIN || state == UI_STATE_LOADING ||
        state == UI_STATE_GAME_LEAVING)
        return;
    LeaveGame(rootId, notifyId == GAME_MENU_NOTIFY_CHARACTERS);
}

// ---- The options ----

void ToggleOptions(FrameId rootId, bool customize) {
    const u32 state = UiGetState();
    if (state == UI_STATE_LOADING || state == UI_STATE_NONE || (customize && state != UI_STATE_GAME)) return;
    if (const FrameId open = FrameGetChild(rootId, UI_ROOT_OPTIONS)) return FrameDestroy(open);

    u32 styles = FRAME_STYLE_POPUP;
    if (state != UI_STATE_GAME) styles |= DLG_OPTIONS_STYLE_PREGAME;
    if (customize) styles |= DLG_OPTIONS_STYLE_CUSTOMIZE;
    const FrameId id = FrameCreate(rootId, styles, UI_ROOT_OPTIONS, DlgOptionsProc, {}, u"Options");
    FrameSubclass(id, UiCtlDlgProc, UI_DLG_CLOSE | UI_DLG_SIZE_WIDTH | UI_DLG_SIZE_HEIGHT | UI_DLG_TITLE);
    FrameSetTitle(id, TextEncodeId(TEXT_OPTIONS));
    UiInputShowHotkey(id, CONST_KEY_OPTIONS);
    FrameSetForm(rootId, u"UiOptions");
    FrameGamepadEnable(id);
}

class CRootMenu : public CUiCtl {
    void OnFrameCreate(FrameParam) override {
        for (const u32 command : {CONST_KEY_CUSTOMIZE, CONST_KEY_OPTIONS, CONST_KEY_GAME_MENU})
            FrameRegisterKey(m_frameId, command, FRAME_KEY_ANY_MODIFIERS);
    }
    void OnFrameKeyDown(const FrameMsgKey& key) override {
        if (key.key == CONST_KEY_GAME_MENU) OpenMenu();
        if (key.key == CONST_KEY_OPTIONS) OpenOptions();
        if (key.key == CONST_KEY_CUSTOMIZE) ToggleOptions(m_frameId, true);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == UI_ROOT_GAME_MENU) OnGameMenu(m_frameId, notify.notifyId);
    }
    void OpenMenu() { OpenGameMenu(m_frameId); }
    void OpenOptions() { ToggleOptions(m_frameId, false); }
    void Close() {
        CloseChild(m_frameId, UI_ROOT_GAME_MENU);
        CloseChild(m_frameId, UI_ROOT_OPTIONS);
    }

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<UI_MSG_MAP_CHANGE_START, &CRootMenu::Close>(), UiOn<UI_MSG_MISSION_RESET, &CRootMenu::Close>(),
        UiOn<UI_MSG_OPEN_MENU, &CRootMenu::OpenMenu>(), UiOn<UI_MSG_OPEN_OPTIONS, &CRootMenu::OpenOptions>()};
};

}  // namespace

u32 UiRootMenuProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CRootMenu>(hdr, msg, out);
}
