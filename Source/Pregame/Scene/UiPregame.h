#pragma once
#include "Frame/FrMsg.h"

// The scene before the game ("UiPregame"): the valley, and in it the login, the selection of characters and the first
// step of a new one. Its messages stand in Ui/Core/UiScreens.h. The create parameter is the account name that the
// login shows; without one the selection comes at once.

u32 UiPregameProc(const FrameHdr* hdr, const void* msg, void* out);

enum EPregameNotify : u32 {
    PREGAME_NOTIFY_CREATE_ACCOUNT = 7,  // const i32* territory
    PREGAME_NOTIFY_EDIT_ACCOUNT = 8,
    PREGAME_NOTIFY_FORGOT_PASSWORD = 10,
    PREGAME_NOTIFY_STORE = 11,             // StoreCreateParam
    PREGAME_NOTIFY_LOGGED_IN = 12,         // NetLogin
    PREGAME_NOTIFY_PLAY = 13,              // CharacterPlayInfo
    PREGAME_NOTIFY_ACCOUNT_NAME = 14,      // const char16_t*
    PREGAME_NOTIFY_CREATE_CHARACTER = 15,  // value: 1 for a PvP character
};
