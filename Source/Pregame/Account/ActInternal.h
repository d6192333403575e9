#pragma once
#include "Base/OsStore.h"
#include "Frame/FrApi.h"
#include "Net/NetEvent.h"

// What the screens around the account share.

constexpr u32 ACT_PASSWORD_CHARS = 101;  // with the terminator

// What the player has typed. Wiped wherever a copy ends.
struct ActCredentials {
    ActCredentials() = default;
    ActCredentials(const ActCredentials&) = delete;
    ActCredentials& operator=(const ActCredentials&) = delete;
    ~ActCredentials() { OsSecureZero(this, sizeof *this); }

    char16_t account[NET_ACCOUNT_CHARS] = {};
    char16_t password[ACT_PASSWORD_CHARS] = {};
};

// ---- A login, as each dialog that asks for a password does it ----
struct ActLoginCodes {  // child codes of the dialog
    i32 wait;           // DlgNetCancelProc; its notification is ActCancelLogin's
    i32 error;          // box of UiError.h
};
// The first disables the dialog and listens to NET_EVENT_LOGIN, the second also begins a login. False when the name
// can't be one: the error box tells so.
void ActWaitForLogin(FrameId dialogId, const ActLoginCodes& codes);
bool ActLogIn(FrameId dialogId, const ActLoginCodes& codes, const ActCredentials& credentials);
void ActCancelLogin(FrameId waitId);
void ActEndWait(FrameId dialogId, i32 waitCode);  // the answer is there
FrameId ActShowLoginError(FrameId dialogId, i32 errorCode, const NetLogin& login, u32 netEvent = NET_EVENT_LOGIN);
void ActRememberLogin(const NetLogin& login, bool isByPlatform);
bool ActTakeAutoLogin();  // the option means the start of the program: who logs out stays there

constexpr u32 ACT_ERR_SEVERAL_LOGINS = 3039;  // read as the next one
constexpr u32 ACT_ERR_ONE_TIME_CODE = 247;

// What the login dialogs tell the login frame.
enum EActDlgLoginNotify : u32 {
    ACT_DLG_LOGIN_NOTIFY_DONE = FRAME_NOTIFY_EX,  // ActLoggedIn
    ACT_DLG_LOGIN_NOTIFY_CREATE,                  // the player wants a new account
    ACT_DLG_LOGIN_NOTIFY_FORGOT,
    ACT_DLG_LOGIN_NOTIFY_CHOOSE,         // one of several game accounts
    ACT_DLG_LOGIN_NOTIFY_ONE_TIME_CODE,  // u32 kind
};
struct ActLoggedIn {
    const NetLogin* login;
    u32 emailStatus;  // ENetMailStatus
    u32 isByPlatform;
};
// And what it tells them.
enum EActDlgLoginMsg : u32 {
    ACT_DLG_LOGIN_MSG_LOG_IN = 84,           // const char16_t* password
    ACT_DLG_LOGIN_MSG_CLEAR = 85,            // name and password
    ACT_DLG_LOGIN_MSG_CLEAR_PASSWORD = 86,   //
    ACT_DLG_LOGIN_MSG_GET_CREDENTIALS = 87,  // ActCredentials*
    ACT_DLG_LOGIN_MSG_FOCUS = 88,            //
    ACT_DLG_LOGIN_MSG_GO_ON = 89,            // const char16_t* game account that was chosen
};

// ---- The dialogs of the login frame; what they tell it stands at its handlers ----
u32 ActDlgLoginProc(const FrameHdr* hdr, const void* msg, void* out);
u32 ActDlgLoginPlatformNativeProc(const FrameHdr* hdr, const void* msg, void* out);
u32 ActDlgEulaProc(const FrameHdr* hdr, const void* msg, void* out);                 // value: territory
u32 ActDlgMatrixCardProc(const FrameHdr* hdr, const void* msg, void* out);           // const u32[3]: cells
u32 ActCtlChangeEmailProc(const FrameHdr* hdr, const void* msg, void* out);          //
u32 ActDlgValidationErrorProc(const FrameHdr* hdr, const void* msg, void* out);      // const ActLoggedIn*
u32 ActDlgChooseAccountProc(const FrameHdr* hdr, const void* msg, void* out);        //
u32 ActDlgOneTimeCodeProc(const FrameHdr* hdr, const void* msg, void* out);          // value: kind of the code
u32 ActDlgPlatformAccountLinkProc(const FrameHdr* hdr, const void* msg, void* out);  //
u32 ActMotdProc(const FrameHdr* hdr, const void* msg, void* out);

// ---- Pieces ----
constexpr GrColor ACT_COLOR_LINK = 0xFFFFEAB8;
constexpr GrColor ACT_COLOR_LINK_HOVERED = 0xFFFFF5DF;

FrameId ActAddText(FrameId parentId, i32 code, u32 textId, const char16_t* name, u32 styles = 0, i32 textStyle = -1);
FrameId ActAddBtn(FrameId parentId, i32 code, u32 textId, const char16_t* name, u32 styles, i32 textStyle = -1);
FrameId ActAddLink(FrameId parentId, i32 code, u32 textId, const char16_t* name);
FrameId ActAddSupportLink(FrameId parentId, i32 code);
// The upper left part of a picture.
FrameId ActAddPicture(FrameId parentId, i32 code, const char16_t* name, u32 fileId, Coord2u fileDims, Coord2u dims);
u32 ActBottomBarProc(const FrameHdr* hdr, const void* msg, void* out);  // lies behind the buttons of a screen
// Whoever hides the account's name sees asterisks where it would stand.
const char16_t* ActGetShownName(const char16_t* accountName);
