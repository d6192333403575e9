#pragma once
#include "Frame/FrApi.h"

// The window in which the player reads and writes chat. Closed it shows only the latest lines, over the world. What he
// hasn't sent yet outlives it, and so do its state and its tab.

u32 GmChatProc(const FrameHdr* hdr, const void* msg, void* out);

enum EGmChatMsg : u32 {
    GM_CHAT_MSG_CLOSE = FRAME_MSG_EX,
    GM_CHAT_MSG_FOCUS,
    GM_CHAT_MSG_OPEN,            // with all its lines, until it is closed
    GM_CHAT_MSG_OPEN_TEMPORARY,  // for one line to be written
    GM_CHAT_MSG_WHISPER,         // the player's name, or nothing
    GM_CHAT_MSG_LEAVE_LINE,      // closes what was opened for one line
};

GrColor GmChatGetTextColor(u32 commType);
GrColor GmChatGetNameColor(u32 commType);

bool GmChatIsCalloutKeyDown();  // what the player does now is also told to his party

struct UiMsgTemplateCode {  // of UI_MSG_TEMPLATE_CODE_OPEN; both texts are plain
    u32 agentId;
    u32 type;
    const char16_t* code;
    const char16_t* name;
};
