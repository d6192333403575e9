#pragma once
#include "Game/Chat/ChatConstWire.h"
#include "Net/Msg/MsgField.h"

// Chat lines between client and game server. A type is one of ECommType. What a player typed goes as it is; names of
// those who have no player's name are coded texts.

struct ChatMsgText {  // a line without a speaker
    static constexpr MsgField FIELDS[] = {288, MsgBelow(COMM_TYPES, MSG_U8), MSG_NEEDED | MsgCoded(256)};
    u32 id = FIELDS[0];
    u32 commType;
    char16_t codedText[256];
};

struct ChatMsgAgent {  // somebody on the map who isn't a player
    static constexpr MsgField FIELDS[] = {
        289,   MsgBelow(COMM_TYPES, MSG_U8), MSG_NEEDED | MsgCoded(256), MSG_NEEDED | MsgCoded(64), MSG_AGENT_OR_0,
        MSG_U8};
    u32 id = FIELDS[0];
    u32 commType;
    char16_t codedText[256];
    char16_t codedSender[64];
    u32 agentId;
    u32 noBubble;
};

struct ChatMsgName {  // a player who may be on another map
    static constexpr MsgField FIELDS[] = {290, MsgBelow(COMM_TYPES, MSG_U8), MsgText(138), MsgText(20), MsgText(32)};
    u32 id = FIELDS[0];
    u32 commType;
    char16_t text[138];
    char16_t sender[20];
    char16_t second[32];  // such as the tag of his guild
};

struct ChatMsgPlayer {  // a player on the map
    static constexpr MsgField FIELDS[] = {291, MsgBelow(COMM_TYPES, MSG_U8), MsgText(138), MSG_PLAYER};
    u32 id = FIELDS[0];
    u32 commType;
    char16_t text[138];
    u32 playerNumber;
};

struct ChatCmdSend {  // begins with the sign of its type (Game/Chat/CommCli.h)
    static constexpr MsgField FIELDS[] = {100, MsgText(138), MSG_U32};
    u32 id = FIELDS[0];
    char16_t text[138];
    u32 targetAgent;
};
