#pragma once
#include "Frame/FrApi.h"

// A list of the districts of a map, with a dialog for those of other territories and languages. Districts are
// UiMsgDistrict records (Game/Mission/MsCli.h), in which district 0 is any.

u32 UiCtlDistrictProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 UI_DISTRICT_STYLE_FULL_WIDTH = 0x1000;
constexpr u32 UI_DISTRICT_STYLE_TRAVELS = 0x2000;  // after a question, in place of telling its parent

constexpr u32 UI_DISTRICT_MSG_SET = FRAME_MSG_EX;           // the district where the player is
constexpr u32 UI_DISTRICT_NOTIFY_CHOSEN = FRAME_NOTIFY_EX;  // param: the district
