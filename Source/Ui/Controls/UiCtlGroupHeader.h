#pragma once
#include "Frame/FrApi.h"

// The line above a group in a list, which opens and closes it. The create parameter points to a UiCtlGroupHeaderCreate.

u32 UiCtlGroupHeaderProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 UI_GROUP_HEADER_STYLE_STATIC = 0x1000;    // always as it is
constexpr u32 UI_GROUP_HEADER_STYLE_NO_MOUSE = 0x2000;  // only the small button can be clicked

struct UiCtlGroupHeaderCreate {
    const char16_t* codedName;
};

enum EUiCtlGroupHeaderMsg : u32 {
    UI_GROUP_HEADER_MSG_IS_OPEN = FRAME_MSG_EX,  // out u32
    UI_GROUP_HEADER_MSG_GET_NAME,                // out TArray<char16_t>
    UI_GROUP_HEADER_MSG_OPEN,                    // value: 1 open, 0 close
    UI_GROUP_HEADER_MSG_SET_NAME,                // coded text
};

enum EUiCtlGroupHeaderNotify : u32 {
    UI_GROUP_HEADER_NOTIFY_OPEN = FRAME_NOTIFY_EX,  // param: 1 opened, 0 closed
    UI_GROUP_HEADER_NOTIFY_NAME,                    // the name is decoded; param: the tag
};
