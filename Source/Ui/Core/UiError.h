#pragma once
#include "Base/Address.h"
#include "Frame/FrMsg.h"

// What the player reads when a request to a server has failed: a box, which is a child of the frame that asked. It
// tells its parent with a notification how it was closed, and destroys itself.

enum EUiErrorNotify : u32 {
    UI_ERROR_NOTIFY_CLOSED = FRAME_NOTIFY_EX,
    UI_ERROR_NOTIFY_ACCEPTED,  // of a box that asks
};

// What is known about a failure. Which parts count depends on the request.
struct UiNetError {
    u32 code = 0;
    const char16_t* name = u"";  // of the account or character that it is about
    const ExeAddress* address = nullptr;
    i32 territory = 0;  // that was refused
    u32 suspensionMinutes = 0;
    u32 suspensionReason = 0;
    u32 portalCode = 0;
    bool flag = false;
    struct {
        i16 a;
        u16 b, c;
        i16 d;
    } diagnostics{};
};

// Each answers the box. `netEvent` is the ENetEvent that reported the failure. The last two texts are coded.
FrameId UiErrorShowNet(FrameId parentId, i32 childCode, u32 netEvent, const UiNetError& error);
FrameId UiErrorShowCodeOnly(FrameId parentId, i32 childCode, u32 errorCode);
FrameId UiErrorShowCodeNamed(FrameId parentId, i32 childCode, u32 errorCode, const char16_t* name);
FrameId UiErrorShowCode(FrameId parentId, i32 childCode, const char16_t* codedText, u32 errorCode);
FrameId UiErrorShowText(FrameId parentId, i32 childCode, const char16_t* codedText, bool isWide, bool flag);
// Asks for the password, as the others do for NET_ERR_LOGIN_AGAIN: accepted once the player is logged in again.
FrameId UiErrorShowReauth(FrameId parentId, i32 childCode);

// The texts alone, coded and valid until the end of the frame.
const char16_t* UiErrorGetText(u32 netEvent, const UiNetError& error, u32* errorCode);
const char16_t* UiErrorGetCodeText(u32 errorCode);
const char16_t* UiErrorGetSuspensionText(u32 minutes, u32 reason);
