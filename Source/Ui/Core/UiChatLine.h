#pragma once
#include "Game/UiMsg.h"

// What the messages of the chat say, as one coded text. Where somebody speaks, his name is link 1 and what he says
// stands behind "<quote>", so that none of it is taken for markup.

constexpr u32 UI_CHAT_LINE_MSGS[] = {UI_MSG_CHAT_TEXT, UI_MSG_CHAT_AGENT, UI_MSG_CHAT_NAME, UI_MSG_CHAT_PLAYER};

struct UiChatLine {
    u32 commType = 0;
    const char16_t* text = nullptr;  // until the end of the frame; null: another message, or the speaker has left
};
UiChatLine UiChatGetLine(u32 msgId, const void* msg);
