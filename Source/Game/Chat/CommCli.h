#pragma once
#include "Base/Types.h"

// Chat lines on their way: what the player sends, and what the program itself has to say. Lines that arrive become
// UI_MSG_CHAT_TEXT, _AGENT, _NAME or _PLAYER, and the root frame adds them to the log (Game/Chat/ChatLog.h).

enum ECommType : u32 {
    COMM_ALLIANCE = 0,
    COMM_AGENT = 1,     // speech of agents
    COMM_REMINDER = 2,  // of the program
    COMM_ALL = 3,       // everyone on the map
    COMM_GAME_MASTER = 5,
    COMM_EMOTE = 6,
    COMM_ERROR = 7,  // shown on the screen and never kept
    COMM_GUILD = 9,
    COMM_SYSTEM = 10,
    COMM_PARTY = 11,  // or the other observers
    COMM_TRADE = 12,
    COMM_WHISPER = 14,
    COMM_TYPES = 15,  // also: none
};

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
