#include <algorithm>

#include "Base/Str.h"
#include "Base/TokenTable.h"
#include "Base/Url.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/Chat/ChatLog.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Ui/Core/UiApi.h"
#include "View/AvApi.h"
#include "Windows/Chat/GmChatInternal.h"

namespace {

enum ECommand : i32 { NONE = -1, EXAMINE, TOGGLE_EXAMINE, CHAT_DUMP, WIKI, REPORT, HELP };

constexpr CTokenTable::Token COMMANDS[] = {
    {u".examine", EXAMINE},    {u".toggleexamine", TOGGLE_EXAMINE},
    {u".chatDump", CHAT_DUMP}, {u"wiki", WIKI},
    {u"report", REPORT},       {u"help", HELP},
    {u"도움", HELP},           {u"도움줘", HELP},
    {u"aide", HELP},           {u"hilfe", HELP},
    {u"aiuto", HELP},          {u"ayuda", HELP},
    {u"幫助", HELP},           {u"帮助", HELP},
    {u"ヘルプ", HELP},         {u"pomoc", HELP},
};

struct Command {
    i32 command = NONE;
    const char16_t* arguments = u"";
};

Command Parse(const char16_t* message) {
    static const CTokenTable s_commands(COMMANDS);
    if (*message++ != u'/') return {};
    const std::u16string_view text = message;
    const std::size_t wordEnd = std::min(text.find(u' '), text.size());
    Command parsed{NONE, message + std::min(text.find_first_not_of(u' ', wordEnd), text.size())};
    s_commands.Find(std::u16string(text.substr(0, wordEnd)).c_str(), &parsed.command);
    return parsed;
}

void OpenWiki(const char16_t* searchText) {
    if (!*searchText) return UiOpenUrl(URL_ID_WIKI);
    char url[256];
    UrlSearch(searchText, arrsize(url), url);
    UiOpenUrlText(url);
}

}  // namespace

bool GmChatRunLocalCommand(const char16_t* message) {
    if (!MissionCliIsGameMaster()) return false;
    const auto [command, arguments] = Parse(message);
    switch (command) {
        case EXAMINE:
            if (*arguments || !AvGetManualTarget()) return false;
            FrameBroadcastMsg(UI_MSG_EXAMINE);
            return true;
        case TOGGLE_EXAMINE:
            FrameBroadcastMsg(UI_MSG_EXAMINE_TOGGLE);
            return true;
        case CHAT_DUMP:
            CtChatDump();
            return true;
    }
    return false;
}

bool GmChatRunWebCommand(const char16_t* message, const char16_t* whisperName) {
    const auto [command, arguments] = Parse(message);
    switch (command) {
        case WIKI:
            OpenWiki(arguments);
            return true;
        case REPORT: {
            if (*arguments || !*whisperName) return false;
            const UiMsgVoteOpen vote{false, whisperName};
            FrameBroadcastMsg(UI_MSG_VOTE_OPEN, &vote);
            return true;
        }
        case HELP:
            FrameBroadcastMsg(UI_MSG_HELP_OPEN);
            return true;
    }
    return false;
}
