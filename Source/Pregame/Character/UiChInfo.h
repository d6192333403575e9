#pragma once
#include "Frame/FrApi.h"

// Some lines about a character of the account. The create parameter is its name.

u32 UiChInfoProc(const FrameHdr* hdr, const void* msg, void* out);

enum EChInfoMsg : u32 {
    CH_INFO_MSG_GET_CHAPTER = FRAME_MSG_EX,  // out i32; -1 when it isn't known
    CH_INFO_MSG_IS_PVP,                      // out i32
    CH_INFO_MSG_GET_PROFESSION,              // out i32; CHAR_PROFESSIONS when it isn't known, as the next
    CH_INFO_MSG_GET_SECONDARY_PROFESSION,    // out i32
    CH_INFO_MSG_IS_VALID,                    // out i32
    CH_INFO_MSG_SHOW,                        // const char16_t* name
};
