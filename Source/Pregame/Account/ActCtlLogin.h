#pragma once
#include "Frame/FrApi.h"

// Fields for the name and the password of an account, with a box behind each that keeps it for the next time. The
// create parameter is an ActLoginInit*.

u32 ActCtlLoginProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 ACT_CTL_LOGIN_STYLE_FIXED_NAME = 0x1000;
constexpr u32 ACT_CTL_LOGIN_STYLE_PLAIN = 0x4000;  // without the boxes, and without what was kept

struct ActLoginInit {
    const char16_t* accountName;
    const char16_t* characterName;  // nobody asks for it yet
};
ActLoginInit ActGetLoginInit();  // as the command line says, else as it was kept

enum EActCtlLoginMsg : u32 {
    ACT_CTL_LOGIN_MSG_GET_CREDENTIALS = 1084,  // ActCredentials*
    ACT_CTL_LOGIN_MSG_CLEAR,                   //
    ACT_CTL_LOGIN_MSG_CLEAR_PASSWORD,          // unless it was kept
    ACT_CTL_LOGIN_MSG_IS_COMPLETE,             // out u32
    ACT_CTL_LOGIN_MSG_FOCUS_NAME,              //
    ACT_CTL_LOGIN_MSG_FOCUS,                   // to the first empty field
    ACT_CTL_LOGIN_MSG_SET_TERRITORY,           // value: 0 to 2, whose addresses are completed
    ACT_CTL_LOGIN_MSGS_END,
};
enum EActCtlLoginNotify : u32 {
    ACT_CTL_LOGIN_NOTIFY_CHANGED = FRAME_NOTIFY_EX,  // param: complete
    ACT_CTL_LOGIN_NOTIFY_LOG_IN,                     // at once, with the password that was kept
};

bool ActCtlLoginIsComplete(FrameId frameId);
