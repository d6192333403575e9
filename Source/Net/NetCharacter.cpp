/*
 * Holds the characters of the account and the name of the current one, and turns the player's
 * wishes about them into requests. Each wish puts the names into a message for the server and into
 * a record that comes back with the event. The list follows the server: OnPlayed and
 * NetCharacterOnDone change it only after a success, while a summary is entered at once. The last
 * summary is kept in s_told, so that NetCharacterTellAgain can repeat it when the server's list
 * shows another.
 */
#include "Net/NetCharacter.h"

#include <algorithm>
#include <vector>

#include "Base/Str.h"
#include "Net/AuthWire.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/MsgConn.h"
#include "Net/NetInternal.h"
#include "Net/NetLogin.h"

namespace {

std::vector<CharacterInfo> s_characters;
char16_t s_current[NET_NAME_CHARS];  // empty: none
AuthCharacterSummary s_told;         // the last one that was sent to the server; without a name: none

// The first match is taken, and a later one replaces it only if it is listed. With a deleted entry
// at index 0 and a listed one of the same name at index 2, the answer is index 2; in the reverse
// order it stays at index 0. The pointer is good until s_characters changes.
CharacterInfo* Find(const char16_t* name) {  // a deleted one only when nobody else has its name now
    CharacterInfo* found = nullptr;
    for (CharacterInfo& info : s_characters)
        if (!StrCmp(info.characterName, name) && (!found || info.state == CHARACTER_LISTED)) found = &info;
    return found;
}

void Copy(char16_t (&out)[NET_NAME_CHARS], const char16_t* name) {
    StrCopy(out, name, NET_NAME_CHARS);
}

void SendSummary() {
    if (CharacterInfo* const info = Find(s_told.name)) {  // the selection screen shows it at once
        info->summaryBytes = s_told.bytes;
        std::ranges::copy(s_told.summary, info->summary);
    }
    NetRequest(NET_REQUEST_CHARACTER_SUMMARY, s_told);
}

// A request that was cancelled meanwhile is no longer found, and then neither the list nor the
// current character changes.
void OnPlayed(const AuthCharacterPlayed& message) {
    NetTransaction request = NetTake(message.transaction, NET_REQUEST_CHARACTER_PLAY);
    if (!request.number) return;
    if (!message.result) {
        NetCharacterAdd(NetCharacterFrom(message));
        Copy(s_current, message.name);
    }
    NetFinish(request, message.result);
}

const CMsgModule s_messages(MSG_CHANNEL_AUTH,
                            {MsgSend<AuthCharacterDelete>(), MsgSend<AuthCharacterPlay>(),
                             MsgSend<AuthCharacterRename>(), MsgSend<AuthCharacterPaidRename>(),
                             MsgSend<AuthCharacterSummary>()},
                            {MsgReceive<OnPlayed>()});

// Serves both kinds of renaming, whose messages have the same fields. The names in the record are
// also what NetCharacterOnDone reads when the server agrees.
template <class Message>
void Rename(u32 request, ENetEvent event, const char16_t* oldName, const char16_t* newName) {
    Message message{.transaction = 0, .oldName = {}, .newName = {}};
    NetCharacterRenamed record{};
    Copy(message.oldName, oldName);
    Copy(message.newName, newName);
    Copy(record.oldName, oldName);
    Copy(record.newName, newName);
    NetRequest(request, message, event, record);
}

}  // namespace

// ---- For the other parts ----

void NetCharacterAdd(const CharacterInfo& info) {
    if (CharacterInfo* const known = Find(info.characterName))
        *known = info;
    else
        s_characters.push_back(info);
}

// With null for current only the list is replaced; the current name and the last summary stay.
void NetCharacterSetAll(std::span<const CharacterInfo> characters, const char16_t* current) {
    s_characters.assign(characters.begin(), characters.end());
    if (!current) return;
    Copy(s_current, current);
    s_told = {};
}

// Compares the entry in the list with what was sent last. SendSummary makes the two equal, so
// another call sends nothing until the list is replaced or a new difference appears.
void NetCharacterTellAgain() {
    if (const CharacterInfo* const info = Find(s_told.name); info && !std::ranges::equal(info->summary, s_told.summary))
        SendSummary();
}

void NetCharacterReset() {
    s_characters.clear();
    *s_current = 0;
    s_told = {};
}

// Called by OnResult after a success, before the event is posted. The names come from the
// request's record, as the server's answer holds only number and result.
void NetCharacterOnDone(NetTransaction& request) {
    switch (request.request) {
        case NET_REQUEST_CHARACTER_DELETE: {
            const char16_t* const name = request.Get<NetCharacterDeleted>().name;
            // The entry stays in the list, marked as deleted, and NetGameClientCharacterEnum still
            // counts it.
            if (CharacterInfo* const info = Find(name)) info->state = CHARACTER_DELETED;
            if (!StrCmp(s_told.name, name)) s_told = {};
            break;
        }
        case NET_REQUEST_CHARACTER_PAID_RENAME:
            // Counts the use of the paid rename and then goes on like a free one.
            NetLoginAddRenameUsed();
            [[fallthrough]];
        case NET_REQUEST_CHARACTER_RENAME: {
            const NetCharacterRenamed& names = request.Get<NetCharacterRenamed>();
            if (CharacterInfo* const info = Find(names.oldName)) {
                Copy(info->characterName, names.newName);
                info->status = 0;
            }
            // The last summary has to follow the new name, or NetCharacterTellAgain wouldn't find
            // its character any more.
            for (char16_t* const name : {s_current, s_told.name})
                if (!StrCmp(name, names.oldName)) StrCopy(name, names.newName, NET_NAME_CHARS);
            break;
        }
    }
}

// ---- For everybody ----

bool NetGameClientCharacterEnum(u32 index, CharacterInfo* info) {
    const bool isThere = index < s_characters.size();
    *info = isThere ? s_characters[index] : CharacterInfo{};
    return isThere;
}

bool NetGameClientCharacterGetSummary(const char16_t* name, CharacterInfo* info) {
    const CharacterInfo* const found = Find(name ? name : s_current);
    *info = found ? *found : CharacterInfo{};
    return found;
}

// From here until OnPlayed reports a success there is no current character; after a refusal it
// stays that way.
void NetGameClientCharacterPlay(const char16_t* name) {
    *s_current = 0;
    AuthCharacterPlay message{.transaction = 0, .name = {}};
    NetCharacterPlayed record{};
    Copy(message.name, name);
    Copy(record.name, name);
    record.server = MsgConnGetServer(MSG_CHANNEL_AUTH);
    NetRequest(NET_REQUEST_CHARACTER_PLAY, message, NET_EVENT_CHARACTER_PLAYED, record);
}

// The current name is cleared at once, whatever the server answers, whereas the entry in the list
// waits for NetCharacterOnDone.
void NetGameClientCharacterDelete(const char16_t* name) {
    if (!StrCmp(s_current, name)) *s_current = 0;
    AuthCharacterDelete message{.transaction = 0, .name = {}};
    NetCharacterDeleted record{};
    Copy(message.name, name);
    Copy(record.name, name);
    NetRequest(NET_REQUEST_CHARACTER_DELETE, message, NET_EVENT_CHARACTER_DELETED, record);
}

void NetGameClientCharacterRename(const char16_t* oldName, const char16_t* newName) {
    Rename<AuthCharacterRename>(NET_REQUEST_CHARACTER_RENAME, NET_EVENT_CHARACTER_RENAMED, oldName, newName);
}
void NetGameClientCharacterPaidRename(const char16_t* oldName, const char16_t* newName) {
    Rename<AuthCharacterPaidRename>(NET_REQUEST_CHARACTER_PAID_RENAME, NET_EVENT_CHARACTER_PAID_RENAME, oldName,
                                    newName);
}

void NetGameClientSendCharacterSummary(const char16_t* name, const GameKey& gameKey, u32 bytes, const void* summary) {
    // The whole summary starts as zeros, so that the bytes behind a short one are defined when
    // NetCharacterTellAgain compares the full arrays. The caller must keep bytes within the size
    // of the array.
    s_told = {.transaction = 0, .name = {}, .gameKey = gameKey, .bytes = bytes, .summary = {}};
    ASSERT(bytes <= sizeof s_told.summary);
    Copy(s_told.name, name);
    std::memcpy(s_told.summary, summary, bytes);
    SendSummary();
}
