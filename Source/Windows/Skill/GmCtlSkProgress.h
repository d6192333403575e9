#pragma once
#include "Frame/FrApi.h"

// A skill that is being used: its icon, and a bar with its name that fills until it takes effect.

u32 GmCtlSkProgressProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 GM_CTL_SKILL_PROGRESS_STYLE_NO_ICON = 0x1000;

enum EGmCtlSkProgressMsg : u32 {
    GM_CTL_SKILL_PROGRESS_MSG_COMPLETE = FRAME_MSG_EX,
    GM_CTL_SKILL_PROGRESS_MSG_INSTANT,  // complete without having begun
    GM_CTL_SKILL_PROGRESS_MSG_INTERRUPT,
    GM_CTL_SKILL_PROGRESS_MSG_GET_SKILL,  // out u32
    GM_CTL_SKILL_PROGRESS_MSG_SET_SKILL,  // value
    GM_CTL_SKILL_PROGRESS_MSG_START,      // f32 seconds
};

enum EGmCtlSkProgressNotify : u32 {
    GM_CTL_SKILL_PROGRESS_NOTIFY_FULL = FRAME_NOTIFY_EX,
    GM_CTL_SKILL_PROGRESS_NOTIFY_MOUSE_DOWN,  // on the icon; param FrameMsgMouse
};
