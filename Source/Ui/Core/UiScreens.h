#pragma once
#include "Base/GameKey.h"
#include "Frame/FrMsg.h"
#include "Net/NetConst.h"

// How the screens of the game join, and the few dialogs that lower rooms open. Whoever needs one makes it by its
// number, gives it the create parameter below, and gets its notifications. The start of the interface says which
// procedure stands for which number.

enum EUiScreen : u32 {
    UI_SCREEN_LOGIN = 0,           // in the pregame scene; const char16_t* account name, or nothing
    UI_SCREEN_CHAR_SELECT = 1,     // in the pregame scene
    UI_SCREEN_ACCOUNT_CREATE = 2,  // const i32* territory, or nothing
    UI_SCREEN_ACCOUNT_EDIT = 3,
    UI_SCREEN_CHAR_CREATE = 4,  // const CharCreateParam*
    UI_SCREEN_STORE = 5,        // const StoreCreateParam*
    UI_SCREEN_GAME_VIEW = 6,    // value: the connect flags of the map
    UI_SCREEN_CONCISE_SKILLS = 7,
    UI_SCREEN_LOGIN_AGAIN = 8,  // the account server has forgotten the login
    UI_SCREEN_CHAR_DELETE = 9,  // the player types a name to confirm; const char16_t* name
    UI_SCREENS
};
// 0 while that screen isn't there.
FrameId UiScreenCreate(EUiScreen screen, FrameId parentId, u32 styles, i32 childCode, FrameParam createParam = {});
void UiScreenSetProc(EUiScreen screen, FrameMsgProc proc);  // none: what would open it does nothing

struct CharCreateParam {
    u32 isPvp;
    FrameId pregameId;  // shows the character; takes the messages below
};
struct StoreCreateParam {
    u32 reserved;
    u32 cartFlags;
    u32 isPromotionShown;
};

// ---- The Game frame's children ----
enum EGameChild : i32 {
    GAME_CHILD_LOADING = 0,
    GAME_CHILD_ACCOUNT_CREATE = 1,
    GAME_CHILD_ACCOUNT_EDIT = 2,
    GAME_CHILD_CHAR_CREATE = 3,
    GAME_CHILD_STORE = 4,
    GAME_CHILD_PREGAME = 5,
    GAME_CHILD_VIEW = 6,
    GAME_CHILD_CONCISE_SKILLS = 7,
    GAME_CHILD_CREATION_WAIT = 8,
    GAME_CHILD_RECONNECT = 9,
    GAME_CHILD_RECONNECT_LOGIN = 10,
    GAME_CHILD_SERVER_MESSAGE = 11,
    GAME_CHILD_SERVER_QUESTION = 12,
    GAME_CHILD_TRAVEL_WAIT = 13,
    GAME_CHILD_TERRITORY_ERROR = 14,
    GAME_CHILD_CONNECT_ERROR = 16,
    GAME_CHILD_LOST_ERROR = 17,
    GAME_CHILD_LAST = GAME_CHILD_LOST_ERROR,
};

// ---- The pregame scene ("UiPregame") ----
enum EPregameChild : i32 {
    PREGAME_CHILD_LOGIN = 0,
    PREGAME_CHILD_CHAR_SELECT = 1,
    PREGAME_CHILD_PVP_CHOICE = 2,
    PREGAME_CHILD_DOWNLOAD_STATUS = 3,
};

struct PregameSpan {
    f32 low, high;  // of the screen's height, -1 to 1
};
struct PregameItem {
    u32 itemId;  // 0: none
    u32 slot;
};
struct PregameAutologin {
    const char16_t* accountName;
    const char16_t* password;
    const char16_t* characterName;
};
enum EPregameMsg : u32 {
    PREGAME_MSG_CREATION_CANCELLED = 84,   //
    PREGAME_MSG_CREATION_PREPARE = 85,     // makes the character that is being created
    PREGAME_MSG_GET_CREATION_HEIGHT = 86,  // out f32
    PREGAME_MSG_GET_CREATION_SPAN = 87,    // out PregameSpan
    PREGAME_MSG_SET_APPEARANCE = 88,       // const u32* packed appearance
    PREGAME_MSG_SET_ITEM = 89,             // PregameItem
    PREGAME_MSG_FOCUS_CREATION = 90,       // value: the camera looks at that character, or at none
    PREGAME_MSG_GET_CREATION_SLOT = 91,    // out u32, -1 when there is none
    PREGAME_MSG_GET_STATE = 92,            // out u32 EUiState
    PREGAME_MSG_AUTOLOGIN = 93,            // PregameAutologin
    PREGAME_MSG_LOGGED_IN = 94,            // NetLogin
    PREGAME_MSG_SET_CAMERA_MODE = 95,      // value: EPregameCamera
    PREGAME_MSG_STORE_CLOSED = 96,         //
    PREGAME_MSG_SHOW_SCREEN = 97,          // value: the screen in it is shown, or covered
};
enum EPregameCamera : u32 {
    PREGAME_CAMERA_LOGIN = 0,  // turns by itself
    PREGAME_CAMERA_TURN = 1,   // the player may turn it
    PREGAME_CAMERA_CLOSE = 2,  // and tilt and zoom it, here and in the next
    PREGAME_CAMERA_SELECT = 3,
};

// ---- What the screens in it tell the scene ----
enum ELoginNotify : u32 {
    LOGIN_NOTIFY_DONE = 7,            // NetLogin
    LOGIN_NOTIFY_CREATE_ACCOUNT = 8,  // const i32* territory
    LOGIN_NOTIFY_FORGOT_PASSWORD = 9,
};
// The login frame's child that takes a password (const char16_t*) and logs in with it.
constexpr i32 LOGIN_CHILD_DIALOG = 11;
constexpr u32 LOGIN_DIALOG_MSG_LOGIN = 84;

struct CharacterInfo;
class CUiChModel;
struct CharSelectSlot {
    const CharacterInfo* character;  // both null: an empty slot
    CUiChModel* model;
};
struct CharacterNames {
    char16_t oldName[NET_NAME_CHARS];
    char16_t newName[NET_NAME_CHARS];
};
struct CharacterPlayInfo {
    GameKey gameKey;
    char16_t characterName[NET_NAME_CHARS];
    u32 summaryBytes;
    u8 summary[NET_CHARACTER_SUMMARY_MAX];
    u32 onlineStatus;
};
enum ECharSelectNotify : u32 {
    CHAR_SELECT_NOTIFY_EDIT_ACCOUNT = 7,   //
    CHAR_SELECT_NOTIFY_ADD = 8,            // CharSelectSlot
    CHAR_SELECT_NOTIFY_CREATE = 9,         // value: slot
    CHAR_SELECT_NOTIFY_CLEAR = 10,         //
    CHAR_SELECT_NOTIFY_REMOVE = 11,        // const char16_t* name
    CHAR_SELECT_NOTIFY_LOGOUT = 12,        //
    CHAR_SELECT_NOTIFY_STORE = 13,         // StoreCreateParam
    CHAR_SELECT_NOTIFY_RENAME = 14,        // CharacterNames
    CHAR_SELECT_NOTIFY_PLAY = 15,          // CharacterPlayInfo
    CHAR_SELECT_NOTIFY_FOCUS = 16,         // const char16_t* name, or nothing
    CHAR_SELECT_NOTIFY_ACCOUNT_NAME = 17,  // const char16_t* name
};
enum ECharSelectMsg : u32 {
    CHAR_SELECT_MSG_GET_SLOT = 84,      // out i32
    CHAR_SELECT_MSG_PLAY = 85,          // const char16_t* name
    CHAR_SELECT_MSG_SELECT = 86,        // const char16_t* name, or nothing
    CHAR_SELECT_MSG_STORE_CLOSED = 87,  //
};

// ---- What the Game frame's own children tell it ----
constexpr u32 ACCOUNT_EDIT_STYLE_PASSWORD = 0x2000;  // for who has forgotten his password
constexpr u32 ACCOUNT_EDIT_STYLE_CONTENT = 0x4000;   // straight to what the account holds
enum EAccountWizardNotify : u32 {
    ACCOUNT_WIZARD_NOTIFY_CLOSED = 7,
    ACCOUNT_WIZARD_NOTIFY_WEBSITE = 8,
};
enum ECharCreateNotify : u32 {
    CHAR_CREATE_NOTIFY_ENDED = 7,      // without a character
    CHAR_CREATE_NOTIFY_CANCELLED = 8,  // by the player
    CHAR_CREATE_NOTIFY_DONE = 9,       // UiMsgCharCreated
};
constexpr u32 STORE_NOTIFY_CLOSED = 7;

// ---- What the dialogs tell whoever opened them; they end by themselves ----
enum ELoginAgainNotify : u32 { LOGIN_AGAIN_NOTIFY_DONE = 7, LOGIN_AGAIN_NOTIFY_CANCELLED = 8 };
constexpr i32 CHAR_DELETE_CHILD_QUESTION = 0;  // a CtlTextProc
enum ECharDeleteNotify : u32 {
    CHAR_DELETE_NOTIFY_CONFIRM = 7,  // const char16_t* name
    CHAR_DELETE_NOTIFY_CANCEL = 8,
};
