#pragma once
#include "Frame/FrApi.h"

// In place of a window's contents that need the account server: tells that the login is lost, and offers to log in
// again.

u32 UiReauthProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 UI_REAUTH_MSG_IS_OPEN = FRAME_MSG_EX;       // out bool: the player is typing his password
constexpr u32 UI_REAUTH_NOTIFY_CLOSED = FRAME_NOTIFY_EX;  // he has logged in, or doesn't want to
