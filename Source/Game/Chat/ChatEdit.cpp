/*
 * One state, s_edit, serves three separate jobs: stepping through the lines sent before, holding
 * unsent text, and offering names for completion. Whisper names are remembered here; friends,
 * guild and party are read anew by ChatEditRefresh, which merges them all and tells the frames
 * when the list differs. Nothing here watches those sources, so the refresh has to be called after
 * they change.
 */
#include "Game/Chat/ChatEdit.h"

#include <algorithm>
#include <deque>
#include <string>
#include <vector>

#include "Base/Str.h"
#include "Frame/FrApi.h"
#include "Game/Char/CharCli.h"
#include "Game/Chat/ChatEditInternal.h"
#include "Game/Friend/Friend.h"
#include "Game/Guild/GuildCli.h"
#include "Game/Mission/MsCli.h"
#include "Game/Party/PartyCli.h"
#include "Game/UiMsg.h"

namespace {

constexpr u32 MAX_HISTORY = 50;
constexpr u32 MAX_WHISPER_NAMES = 20;

struct Fragment {
    std::u16string text;
    bool hadFocus = false;
};

struct ChatEditState {
    std::deque<std::u16string> history;
    u32 cursor = 0;  // lines back from the newest; 0: in none
    Fragment message, name;
    std::deque<std::u16string> whisperNames;  // the latest first
    TArray<char16_t> names;                   // for completion
};
ChatEditState s_edit;

void GetFragment(const Fragment& fragment, TArray<char16_t>* text, bool* hadFocus) {
    // The + 1 copies the terminator too, so even an empty fragment gives an array of one
    // character.
    text->Assign(fragment.text.c_str(), static_cast<u32>(fragment.text.size()) + 1);
    *hadFocus = fragment.hadFocus;
}

void AddName(TArray<char16_t>* names, const char16_t* name) {
    if (!name || !*name || !StrCmpI(name, MissionCliGetPlayerName())) return;  // nobody whispers to himself
    // Steps from name to name: "Ann" and "Bob" take 8 characters with their terminators, so known
    // goes 0, 4, 8 and stops. A name already there keeps its place and spelling.
    for (const char16_t* known = names->begin(); known != names->end(); known += StrLen(known) + 1) {
        if (!StrCmpI(known, name)) return;
    }
    names->Append(name, StrLen(name) + 1);
}

}  // namespace

void ChatEditReset() {
    s_edit = {};
}

// ---- History ----

void CtEditHistoryAdd(const char16_t* text) {
    ASSERT(text && *text);
    if (s_edit.history.size() == MAX_HISTORY) s_edit.history.pop_front();
    s_edit.history.push_back(text);
    s_edit.cursor = 0;
}
const char16_t* CtEditHistoryOlder() {
    if (s_edit.cursor == s_edit.history.size()) return nullptr;
    // With lines A, B, C the cursor goes 1, 2, 3 and yields index 2, 1, 0, so C, B, A. After that
    // it stays at 3 and the result is null.
    return s_edit.history[s_edit.history.size() - ++s_edit.cursor].c_str();
}
const char16_t* CtEditHistoryNewer() {
    // At 1 the newest line is out already. The cursor stays there, so the next older line is the
    // second newest.
    if (s_edit.cursor <= 1) return nullptr;
    return s_edit.history[s_edit.history.size() - --s_edit.cursor].c_str();
}
void CtEditHistoryReset() {
    s_edit.cursor = 0;
}

// ---- Unsent text ----

void CtEditGetMessageFragment(TArray<char16_t>* text, bool* hadFocus) {
    GetFragment(s_edit.message, text, hadFocus);
}
void CtEditSetMessageFragment(const char16_t* text, bool hadFocus) {
    s_edit.message = {text, hadFocus};
}
void CtEditGetNameFragment(TArray<char16_t>* text, bool* hadFocus) {
    GetFragment(s_edit.name, text, hadFocus);
}
void CtEditSetNameFragment(const char16_t* text, bool hadFocus) {
    s_edit.name = {text, hadFocus};
}

// ---- Names ----

void CtEditGetRecentNames(TArray<char16_t>* names) {
    names->Assign(s_edit.names.Span());
}
const char16_t* CtEditGetLastWhisperName() {
    return s_edit.whisperNames.empty() ? nullptr : s_edit.whisperNames.front().c_str();
}

void ChatEditAddWhisperName(const char16_t* name) {
    if (!*name) return;
    auto& names = s_edit.whisperNames;
    // Taking out the old entry first moves a repeated name to the front, in its latest spelling.
    std::erase_if(names, [&](const std::u16string& known) { return !StrCmpI(known.c_str(), name); });
    names.push_front(name);
    if (names.size() > MAX_WHISPER_NAMES) names.pop_back();
    ChatEditRefresh();
}

void ChatEditRefresh() {
    TArray<char16_t> names;
    for (const std::u16string& name : s_edit.whisperNames)
        AddName(&names, name.c_str());
    u32 iterator = 0;
    while (const FriendRecord* record = FriendEnum(&iterator)) {
        if (record->category == FRIEND_CATEGORY_FRIEND) AddName(&names, record->characterName);
    }
    for (const GuildMember* member = nullptr; (member = GuildCliNextMember(member));)
        AddName(&names, member->characterName);
    for (u32 i = 0; const PartyPlayer* player = PartyCliGetPlayer(0, i); ++i)
        AddName(&names, CharCliPlayerGetName(player->playerNumber));

    if (std::ranges::equal(names, s_edit.names)) return;
    // Stored before the broadcast, so that a receiver that calls CtEditGetRecentNames gets the new
    // list.
    s_edit.names = std::move(names);
    FrameBroadcastMsg(UI_MSG_CHAT_NAMES_CHANGED, &s_edit.names);
}
