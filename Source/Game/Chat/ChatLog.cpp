/*
 * Keeps the latest chat lines in coded form, lets callers walk through them, and writes them
 * decoded to a text file. A decoded text may come back later through OnDecoded, so CtChatDump
 * parks its work in s_dump and counts the answers; whoever brings the count to zero writes the
 * file. Hidden channels are left out of the file, but the log stores them. Start and reset also
 * drive the state of the input line.
 */
#include "Game/Chat/ChatLog.h"

#include <deque>
#include <memory>
#include <string>
#include <vector>

#include "Base/Log.h"
#include "Base/OsTime.h"
#include "Base/Path.h"
#include "Base/Str.h"
#include "Base/Time.h"
#include "Game/Chat/ChatEdit.h"
#include "Game/Chat/ChatEditInternal.h"
#include "Game/Chat/CommCli.h"
#include "Platform/PlatFile.h"
#include "Settings/Pref.h"
#include "Setup/InInstall.h"
#include "Text/TextApi.h"

namespace {

constexpr u32 MAX_LINES = 512;

struct ChatLine {
    u32 commType;
    u64 time;
    std::u16string text;  // coded
};
std::deque<ChatLine> s_lines;

// A file of the decoded lines, which is written when the last text is there.
struct ChatDump {
    char16_t path[PATH_CHARS];
    // OnDecoded gets the addresses of these strings, so the size must not change once decoding has
    // begun.
    std::vector<std::u16string> lines;
    u32 missing;
};
std::unique_ptr<ChatDump> s_dump;

void WriteDump() {
    // The byte order mark tells readers of the file that it is UTF-16.
    std::u16string text = u"\uFEFF";
    for (const std::u16string& line : s_dump->lines)
        text += line + u"\r\n";
    const std::span bytes(reinterpret_cast<const u8*>(text.data()), text.size() * sizeof text[0]);
    if (!PlatFileReplace(s_dump->path, bytes, false))
        LogMsg(LOG_ERROR, "The chat can't be written to %s: error %u", s_dump->path, PlatLastError());
    // Done after a failure, too, since a leftover dump would block the next ones. The strings that
    // OnDecoded points to die here.
    s_dump.reset();
}

void OnDecoded(void* line, const char16_t* text) {
    *static_cast<std::u16string*>(line) += text;
    if (!--s_dump->missing) WriteDump();
}

bool MakeDumpPath(char16_t (&path)[PATH_CHARS]) {
    InInstallGetUserDataPath(PATH_CHARS, path);
    PathJoin(path, path, u"ChatDumps", PATH_CHARS);
    if (PathCreateDirectory(path, PATH_FLAG_PARENTS)) return false;
    OsTimeDesc now;
    OsTimeToLocalDesc(TimeGetFileTime(), &now);
    char16_t name[32];
    // Dashes stand in the time because Windows allows no colon in file names.
    StrPrintf(name, u"%04u-%02u-%02u %02u-%02u-%02u.txt", now.year, now.month, now.day, now.hour, now.minute,
              now.second);
    PathJoin(path, path, name, PATH_CHARS);
    return true;
}

}  // namespace

void ChatLogStart() {
    ChatEditRefresh();
}
void ChatLogReset() {
    s_lines.clear();
    ChatEditReset();
}

void ChatLogAddLine(const char16_t* codedText, u32 commType) {
    ASSERT(commType < COMM_TYPES);
    if (commType == COMM_ERROR) return;
    // Dropping the oldest line moves the others down by one index, so a walk with CtChatLogEnum
    // that is under way would skip a line.
    if (s_lines.size() == MAX_LINES) s_lines.pop_front();
    s_lines.push_back({commType, TimeGetFileTime(), codedText});
}

// The windows show new lines from the messages and read the log when they open: it has to go on all the time.
void ChatLogEnterGame() {}
void ChatLogLeaveGame() {}

const char16_t* CtChatLogEnum(u32* index, u32* commType, u64* time) {
    if (*index >= s_lines.size()) {
        *commType = COMM_TYPES;
        return nullptr;
    }
    const ChatLine& line = s_lines[(*index)++];
    *commType = line.commType;
    *time = line.time;
    return line.text.c_str();
}

void CtChatDump() {
    if (s_dump) return;  // the one before still waits for texts
    auto dump = std::make_unique<ChatDump>();
    if (!MakeDumpPath(dump->path)) {
        LogMsg(LOG_ERROR, "There is no folder for the chat: %s", dump->path);
        return;
    }
    std::vector<const ChatLine*> shown;
    for (const ChatLine& line : s_lines) {
        if (!CtChatIsChannelHidden(line.commType)) shown.push_back(&line);
    }
    dump->lines.resize(shown.size());
    // With three lines the count starts at 4. If all are decoded at once it falls to 1, and the
    // file is written below the loop; without the extra one, s_dump would already be gone there.
    // With no lines the count goes from 1 to 0 and the file holds just the mark.
    dump->missing = static_cast<u32>(shown.size()) + 1;  // the last is this function itself
    // Has to stand before the loop, because OnDecoded reaches the count through s_dump.
    s_dump = std::move(dump);
    for (std::size_t i = 0; i < shown.size(); ++i) {
        OsTimeDesc time;
        OsTimeToLocalDesc(shown[i]->time, &time);
        char16_t clock[16];
        StrPrintf(clock, u"[%02u:%02u:%02u] ", time.hour, time.minute, time.second);
        s_dump->lines[i] = clock;
        TextDecode(shown[i]->text.c_str(), OnDecoded, &s_dump->lines[i]);
    }
    if (!--s_dump->missing) WriteDump();
}

u32 CtChatGetFilterPref(u32 commType) {
    ASSERT(commType < COMM_TYPES);
    switch (commType) {
        case COMM_ALLIANCE:
            return PREF_FLAG_HIDE_CHAT_ALLIANCE;
        case COMM_ALL:
            return PREF_FLAG_HIDE_CHAT_ALL;
        case COMM_EMOTE:
            return PREF_FLAG_HIDE_CHAT_6;
        case COMM_GUILD:
            return PREF_FLAG_HIDE_CHAT_GUILD;
        case COMM_AGENT:
        case COMM_PARTY:
            return PREF_FLAG_HIDE_CHAT_PARTY;
        case COMM_TRADE:
            return PREF_FLAG_HIDE_CHAT_TRADE;
        default:
            // No preference hides these channels, whispers among them.
            return PREF_FLAGS;
    }
}
bool CtChatIsChannelHidden(u32 commType) {
    const u32 pref = CtChatGetFilterPref(commType);
    return pref != PREF_FLAGS && PrefGetFlag(pref);
}
