#pragma once
#include "Frame/FrApi.h"

// Asks the player to type the name of the character that is to be deleted. The create parameter is that name. It is
// gone after either of its notifications.

u32 UiChDeleteProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr i32 CH_DELETE_CHILD_QUESTION = 0;  // a CtlTextProc
enum EChDeleteNotify : u32 {
    CH_DELETE_NOTIFY_CONFIRM = FRAME_NOTIFY_EX,  // const char16_t* name
    CH_DELETE_NOTIFY_CANCEL,
};
