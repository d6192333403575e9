#include "Ui/Core/UiChatLine.h"

#include "Game/Char/CharCli.h"
#include "Game/Chat/CommCli.h"
#include "Game/Mission/MsCli.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"

namespace {

constexpr u32 TEXT_SAYS = 1643;
constexpr u32 TEXT_OBSERVER_SAYS = 1644;
constexpr u32 TEXT_ALLY_SAYS = 36304;
constexpr u32 TEXT_TWO_NAMES = 2067;
constexpr u32 TEXT_WHISPERS = 60765;
constexpr u32 TEXT_OWN_WHISPER = 62229;

const char16_t* Say(u32 textId, const char16_t* sender, const char16_t* message) {
    return TextEncodeIdArgs(textId, {{TEXT_CODED1, sender}, {TEXT_CODED2, message}});
}

UiChatLine GetLine(const UiMsgChatName& line) {
    const bool hasSecond = line.second && line.second[0];
    if (hasSecond && line.commType == COMM_WHISPER)  // one's own, and who has heard it
        return {line.commType,
                Say(TEXT_OWN_WHISPER, TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, line.second}}), line.text)};
    const char16_t* sender =
        hasSecond ? TextEncodeIdArgs(TEXT_TWO_NAMES, {{TEXT_STR1, line.sender}, {TEXT_STR2, line.second}})
                  : TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, line.sender}});
    // Whispers and the party's lines have the same colours.
    return {line.commType, Say(line.commType == COMM_WHISPER ? TEXT_WHISPERS : TEXT_SAYS, sender, line.text)};
}

UiChatLine GetLine(const UiMsgChatPlayer& line) {
    const char16_t* name = CharCliPlayerGetCodedName(line.playerNumber);
    if (!name) return {};
    const u32 textId = line.commType == COMM_AGENT                             ? TEXT_ALLY_SAYS
                       : line.commType == COMM_PARTY && MissionCliIsObserver() ? TEXT_OBSERVER_SAYS
                                                                               : TEXT_SAYS;
    return {line.commType, Say(textId, name, line.text)};
}

}  // namespace

UiChatLine UiChatGetLine(u32 msgId, const void* msg) {
    switch (msgId) {
        case UI_MSG_CHAT_TEXT: {
            const auto& line = *static_cast<const UiMsgChatText*>(msg);
            return {line.commType, line.text};
        }
        case UI_MSG_CHAT_AGENT: {
            const auto& line = *static_cast<const UiMsgChatAgent*>(msg);
            return {line.commType, Say(TEXT_SAYS, line.sender, line.text)};
        }
        case UI_MSG_CHAT_NAME:
            return GetLine(*static_cast<const UiMsgChatName*>(msg));
        case UI_MSG_CHAT_PLAYER:
            return GetLine(*static_cast<const UiMsgChatPlayer*>(msg));
    }
    return {};
}
