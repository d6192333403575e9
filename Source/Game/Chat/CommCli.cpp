/*
 * Passes chat between the network and the frames. An arriving message becomes a record and is
 * broadcast, except for whispers that the player's preference shuts out; typed texts are wrapped
 * as literals first, coded ones go through unchanged. The records point to texts they don't own,
 * so a receiver that keeps one has to copy it. Whispers also feed the names in ChatEdit.
 */
#include "Game/Chat/CommCli.h"

#include <array>
#include <string>

#include "Base/Str.h"
#include "Frame/FrApi.h"
#include "Game/Chat/ChatEdit.h"
#include "Game/Chat/ChatWire.h"
#include "Game/Friend/Friend.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/NetGame.h"
#include "Settings/Pref.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"

namespace {

std::array<std::u16string, 16> s_sent;  // for whoever looks into a run
u32 s_sentCount;

// What a player typed is never taken for a coded text.
const char16_t* EncodeTyped(const char16_t* text) {
    return TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, text}});
}

bool IsFriend(const char16_t* characterName) {
    // Only this category counts: FriendEnum also yields ignored players and party members, who are
    // no friends here.
    for (u32 iterator = 0; const FriendRecord* const record = FriendEnum(&iterator);)
        if (record->category == FRIEND_CATEGORY_FRIEND && !StrCmpI(record->characterName, characterName)) return true;
    return false;
}

void OnText(const ChatMsgText& line) {
    const UiMsgChatText msg{line.commType, line.codedText};
    FrameBroadcastMsg(UI_MSG_CHAT_TEXT, &msg);
}
void OnAgent(const ChatMsgAgent& line) {
    const UiMsgChatAgent msg{line.commType, line.codedText, line.codedSender, line.agentId, line.noBubble};
    FrameBroadcastMsg(UI_MSG_CHAT_AGENT, &msg);
}
void OnName(const ChatMsgName& line) {
    const char16_t* const text = EncodeTyped(line.text);
    if (line.commType == COMM_WHISPER) {
        // The player sees his own whispers, too, if there was somebody to hear them.
        const bool isOwn = !StrCmpI(line.sender, MissionCliGetPlayerName());
        // Leaves before the name is remembered, so a whisper that is shut out doesn't become the
        // last whisper name either.
        if (!isOwn && PrefGetFlag(PREF_FLAG_FRIENDS_WHISPER_ONLY) && !IsFriend(line.sender)) return;
        // If Ann whispers to Bob, her own line has sender Ann and second Bob; his answer has
        // sender Bob. Both times Bob is remembered.
        ChatEditAddWhisperName(isOwn ? line.second : line.sender);
    }
    const UiMsgChatName msg{line.commType, text, line.sender, line.second};
    FrameBroadcastMsg(UI_MSG_CHAT_NAME, &msg);
}
void OnPlayer(const ChatMsgPlayer& line) {
    const char16_t* const text = EncodeTyped(line.text);
    const UiMsgChatPlayer msg{line.commType, text, line.playerNumber};
    FrameBroadcastMsg(UI_MSG_CHAT_PLAYER, &msg);
}

const CMsgModule s_messages(MSG_CHANNEL_GAME, {MsgSend<ChatCmdSend>()},
                            {MsgReceive<OnText>(), MsgReceive<OnAgent>(), MsgReceive<OnName>(),
                             MsgReceive<OnPlayer>()});

}  // namespace

void CommCliSendChat(const char16_t* text, u32 targetAgent) {
    // A ring: the 17th text has count 16 and overwrites place 0. The latest stands at (s_sentCount
    // - 1) % 16.
    s_sent[s_sentCount++ % s_sent.size()] = text;
    ChatCmdSend message{.text = {}, .targetAgent = targetAgent};
    // The field has room for 137 characters and the terminator, while s_sent keeps the whole text.
    StrCopy(message.text, text, arrsize(message.text));
    GcSendMessage(message);
}
void CommCliFreeCache() {
    s_sent = {};
    s_sentCount = 0;
}

void CommCliPostCodedText(u32 commType, const char16_t* codedText) {
    // The same record as in OnText, so receivers treat the program's own lines like those of the
    // server.
    const UiMsgChatText msg{commType, codedText};
    FrameBroadcastMsg(UI_MSG_CHAT_TEXT, &msg);
}

u32 CommCliGetErrorTextId(u32 code) {
    switch (code) {
        case 2:
        case 118:
            return 1646;
        case 21:
        case 23:
            return 501;
        case 28:
            return 715;
        case 31:
            return 1275;
        case 36:
            return 499;
        case 37:
            return 500;
        case 44:
            return 1268;
        case 52:
            return 1922;
        case 53:
            return 1920;
        case 54:
            return 1921;
        case 55:
            return 1918;
        case 65:
            return 1924;
        case 91:
            return 502;
        case 117:
            return 1919;
        case 123:
            return 1294;
        case 231:
            return 83574;
        default:
            // Codes without a case get a text as well, so a caller needn't handle a missing id.
            return 1272;
    }
}
