/*
 * Keeps the player's friends and acquaintances, with the place in s_friends as the friend id.
 * Categories that the auth server keeps are changed by request: the public functions send it, and
 * the list follows when the answer comes in through OnMessage. The other categories live only here
 * and change at once. Changes are broadcast to the frames. Answers reach the list only between
 * FriendAttachUi and FriendDetachUi.
 */
#include "Game/Friend/Friend.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "Base/Log.h"
#include "Base/Str.h"
#include "Event/Event.h"
#include "Frame/FrApi.h"
#include "Game/UiMsg.h"
#include "Net/NetEvent.h"
#include "Net/NetFriend.h"
#include "Text/ConstMission.h"

namespace {

using FriendPtr = std::unique_ptr<FriendRecord>;
// Pointers keep a record's address the same while the vector grows. After a removal an id may come
// to mean somebody else.
std::vector<FriendPtr> s_friends;  // by friend id; places of the removed ones are used again
u32 s_status = FRIEND_STATUS_OFFLINE;

FriendRecord* Get(u32 friendId) {
    ASSERT(friendId < s_friends.size());
    FriendRecord* const data = s_friends[friendId].get();
    ASSERT(data);
    return data;
}
template <class Test>
FriendRecord* Find(Test test) {
    const auto found =
        std::ranges::find_if(s_friends, [&](const FriendPtr& record) { return record && test(*record); });
    return found == s_friends.end() ? nullptr : found->get();
}

bool IsKept(u32 category) {  // by the auth server
    return category < FRIEND_CATEGORY_PARTY;
}

// The friendId in values is ignored; the first empty place decides. With places 0 to 2 and 1 empty
// the new id is 1; with all three taken it is 3.
void Add(const FriendRecord& values) {
    auto place = std::ranges::find_if(s_friends, [](const FriendPtr& record) { return !record; });
    if (place == s_friends.end()) place = s_friends.insert(place, nullptr);
    *place = std::make_unique<FriendRecord>(values);
    (*place)->friendId = static_cast<u32>(place - s_friends.begin());
    const UiMsgFriend msg{place->get()};
    FrameBroadcastMsg(UI_MSG_FRIEND_ADDED, &msg);
}
// By value, since callers pass the friendId of the very record that dies here. The place itself
// stays, so that the other ids don't move.
void Remove(u32 friendId) {
    s_friends[friendId].reset();
    FrameBroadcastMsg(UI_MSG_FRIEND_REMOVED, &friendId);
}

// ---- What the auth server says ----

void OnChanged(const NetFriendChanged& event) {
    if (event.result) {
        FrameBroadcastMsg(UI_MSG_FRIEND_REFUSED);
        return;
    }
    // FRIEND_STATUSES itself is let through: it stands for a status that isn't known.
    if (!IsKept(event.category) || event.onlineStatus > FRIEND_STATUSES) {
        LogMsg(LOG_ERROR, "A friend has category %u and status %u", event.category, event.onlineStatus);
        return;
    }
    FriendRecord values = {event.category, event.onlineStatus, event.user, {}, {}, 0, event.mapId};
    StrCopy(values.friendName, event.friendName, arrsize(values.friendName));
    StrCopy(values.characterName, event.characterName, arrsize(values.characterName));
    FriendRecord* const record = Find([&](const FriendRecord& known) { return known.userGuid == event.user; });
    if (!record) {
        Add(values);
        return;
    }
    // Without this the record would lose its id, as values has 0 there.
    values.friendId = record->friendId;
    // Built before the record is overwritten: for a friend who comes online previousStatus is 0,
    // while the record shows 1 by the time of the broadcast.
    const UiMsgFriendChanged msg{record, 0, record->status};
    *record = values;
    FrameBroadcastMsg(UI_MSG_FRIEND_CHANGED, &msg);
}
void OnRemoved(const NetFriendRemoved& event) {
    const FriendRecord* const record = FriendFindByUserGuid(event.user);
    if (!event.result && record) Remove(record->friendId);
}
void OnRenamed(const NetFriendRenamed& event) {
    FriendRecord* const record = Find([&](const FriendRecord& known) { return known.userGuid == event.user; });
    if (!event.result && record) StrCopy(record->friendName, event.newName, arrsize(record->friendName));
    // Sent after a failure, too, with its result, and even if the user isn't in the list.
    const UiMsgFriendRenamed msg{event.newName, event.result};
    FrameBroadcastMsg(UI_MSG_FRIEND_RENAMED, &msg);
}

void OnMessage(const EventInfo&, const void* payload) {
    const EventMessage& message = *static_cast<const EventMessage*>(payload);
    switch (message.messageId) {
        case NET_EVENT_FRIEND_CHANGED:
            OnChanged(*static_cast<const NetFriendChanged*>(message.Data()));
            break;
        case NET_EVENT_FRIEND_REMOVED:
            OnRemoved(*static_cast<const NetFriendRemoved*>(message.Data()));
            break;
        case NET_EVENT_FRIEND_RENAMED:
            OnRenamed(*static_cast<const NetFriendRenamed*>(message.Data()));
            break;
    }
}

}  // namespace

void FriendAttachUi() {
    EventRegisterHandler(EVENT_MESSAGE, OnMessage, 0);
}
void FriendDetachUi() {
    EventUnregisterHandler(EVENT_MESSAGE, OnMessage);
}
void FriendListClear() {
    // Sends no removal messages, and ids begin at 0 again.
    s_friends.clear();
}

void FriendSetStatus(u32 status) {
    ASSERT(status < FRIEND_STATUSES);
    s_status = status;
    NetGameClientFriendSetStatus(status);
}
u32 FriendGetStatus() {
    return s_status;
}

const FriendRecord* FriendEnum(u32* iterator) {
    while (*iterator < s_friends.size()) {
        // The iterator is already past the record it yields, so that one may be removed during the
        // walk. With places 0 to 2 and 1 empty it goes to 1, then to 3, and then null follows.
        if (const FriendRecord* const record = s_friends[(*iterator)++].get()) return record;
    }
    return nullptr;
}
const FriendRecord* FriendGet(u32 friendId) {
    return Get(friendId);
}
const FriendRecord* FriendFindByName(const char16_t* friendName) {
    return Find([&](const FriendRecord& record) { return !StrCmpI(record.friendName, friendName); });
}
const FriendRecord* FriendFindByUserGuid(const GameKey& userGuid) {
    return Find([&](const FriendRecord& record) { return record.userGuid == userGuid; });
}
u32 FriendGetCategoryCount(u32 category) {
    ASSERT(category < FRIEND_CATEGORIES);
    return static_cast<u32>(std::ranges::count_if(
        s_friends, [&](const FriendPtr& record) { return record && record->category == category; }));
}

void FriendAdd(const char16_t* characterName, const char16_t* friendName, u32 category) {
    ASSERT(characterName && *characterName);
    ASSERT(friendName && *friendName);
    if (IsKept(category)) {
        NetGameClientFriendUpdate(characterName, friendName, category);
        return;
    }
    ASSERT(category < FRIEND_CATEGORIES);
    // The name may be in any category, so a friend isn't listed again as a party member. No
    // message follows then.
    if (FriendFindByName(friendName)) return;
    // The server isn't asked, so user, status and map stay unknown.
    FriendRecord record = {category, FRIEND_STATUSES, {}, {}, {}, 0, MISSIONS};
    StrCopy(record.friendName, friendName, arrsize(record.friendName));
    StrCopy(record.characterName, characterName, arrsize(record.characterName));
    Add(record);
}

void FriendSetCategory(u32 friendId, u32 category) {
    FriendRecord* const record = Get(friendId);
    if (category == FRIEND_CATEGORY_IGNORED) record->mapId = MISSIONS;
    if (IsKept(record->category)) {
        NetGameClientFriendUpdate(record->userGuid, category);
        return;
    }
    // A local record has no guid and goes by its names. TRADE, 4, is sent as PARTY, 3. The + turns
    // the enum into a plain number, because std::min wants two arguments of one type.
    NetGameClientFriendUpdate(record->characterName, record->friendName, std::min(category, +FRIEND_CATEGORY_PARTY));
    // Comes last, because the request reads the names in the record. If the server accepts a
    // friend, OnChanged adds him as a new record.
    Remove(friendId);
}
void FriendRemove(u32 friendId) {
    const FriendRecord* const record = Get(friendId);
    // A kept record stays in the list until OnRemoved brings the answer.
    if (IsKept(record->category))
        NetGameClientFriendUpdate(record->userGuid, FRIEND_CATEGORY_NONE);
    else
        Remove(friendId);
}
void FriendRename(u32 friendId, const char16_t* newName) {
    const FriendRecord* const record = Get(friendId);
    // For other categories the call does nothing. The new name is entered by OnRenamed, not here.
    if (record->category == FRIEND_CATEGORY_FRIEND || record->category == FRIEND_CATEGORY_IGNORED)
        NetGameClientFriendRename(record->userGuid, newName);
}
