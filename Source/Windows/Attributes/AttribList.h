#pragma once
#include "Frame/FrApi.h"

// The attributes of the player's character or of a hero, each with its level and the buttons that lower and raise it.

u32 AttribListProc(const FrameHdr* hdr, const void* msg, void* out);

bool AttribMayRaiseHere();  // not in a match

constexpr u32 ATTRIB_LIST_STYLE_NO_PANEL = 0x1000;
constexpr u32 ATTRIB_LIST_MSG_SET_AGENT = FRAME_MSG_EX;  // value, 0 none

enum EAttribRowChild : i32 {  // of a row, whose own code is its attribute
    ATTRIB_ROW_DECREASE,
    ATTRIB_ROW_INCREASE,
    ATTRIB_ROW_LEVEL,
    ATTRIB_ROW_NAME,
};
