#pragma once
#include "Frame/FrApi.h"

// A text that opens the web page about a thing of the game. Its tooltip tells where it leads.

u32 UiCtlWebLinkProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 UI_WEB_LINK_STYLE_SPACED = 0x1000;  // a little higher

enum EUiCtlWebLinkMsg : u32 {
    UI_WEB_LINK_MSG_SET_URL = FRAME_MSG_EX,  // value: of Base/Url.h
    UI_WEB_LINK_MSG_SET_QUEST,               // value
    UI_WEB_LINK_MSG_SET_GUILD,               // its name
    UI_WEB_LINK_MSG_SET_MAP,                 // UiWebLinkMap
    UI_WEB_LINK_MSG_SET_SKILL,               // value
    UI_WEB_LINK_MSG_SET_PROFESSION,          // value: the page about its skills
    UI_WEB_LINK_MSG_GET_CAPTION,             // out TArray<char16_t>, decoded
    UI_WEB_LINK_MSG_SET_CAPTION,             // coded text
};
struct UiWebLinkMap {
    u32 missionId;
    u32 missionMap;  // 0 its outpost, 1 the land itself
};

constexpr u32 UI_WEB_LINK_NOTIFY_CAPTION = FRAME_NOTIFY_EX + 1;  // it is decoded; param: the tag
