#pragma once
#include "Base/Types.h"
#include "Game/Chat/ChatConstWire.h"

// Chat lines on their way: what the player sends, and what the program itself has to say. Lines that arrive become
// UI_MSG_CHAT_TEXT, _AGENT, _NAME or _PLAYER, and the root frame adds them to the log (Game/Chat/ChatLog.h).

// A text begins with the sign of its type: '%' alliance, '!' all, '@' guild, '#' party, '$' trade, '"' whisper, which
// goes on with the name and a comma. '/' begins a command to the server.
constexpr u32 COMM_TEXT_CHARS = 138;
void CommCliSendChat(const char16_t* text, u32 targetAgent = 0);
void CommCliFreeCache();  // forgets what was sent last

// The coded text may be a temporary one.
void CommCliPostCodedText(u32 commType, const char16_t* codedText);

u32 CommCliGetErrorTextId(u32 code);  // string id of what a server refused

// ---- Records of the messages; texts are coded, names plain ----
struct UiMsgChatText {
    u32 commType;
    const char16_t* text;
};
struct UiMsgChatAgent {
    u32 commType;
    const char16_t* text;
    const char16_t* sender;  // coded
    u32 agent;
    u32 noBubble;
};
struct UiMsgChatName {
    u32 commType;
    const char16_t* text;
    const char16_t* sender;
    const char16_t* second;  // empty when there is none
};
struct UiMsgChatPlayer {
    u32 commType;
    const char16_t* text;
    u32 playerNumber;
};
