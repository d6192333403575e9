/*
 * Sends changes of the friend list to the account server as requests and turns the entries that it
 * reports into events. Each request brings along the record of its own end, filled with what was
 * asked, while OnFriend posts a record with what the server says. The player's own status takes
 * another way: it is kept here and sent as a plain message, at once or after the next login.
 */
#include "Net/NetFriend.h"

#include "Base/Str.h"
#include "Net/AuthWire.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/MsgConn.h"
#include "Net/NetInternal.h"
#include "Net/NetLogin.h"

// Outlives a connection, so that a status chosen while logged out can be told after the login.
static u32 s_status = 0;  // the player's own

static void OnFriend(const AuthFriend& message) {
    // Takes the request out without finishing it; otherwise it would end with a second event. The
    // result is ignored because the server also reports entries that nobody asked for.
    NetTake(message.transaction);  // this is its event
    NetFriendChanged record{.result = NET_SUCCESS,
                            .category = message.category,
                            .onlineStatus = message.onlineStatus,
                            .user = message.user,
                            .friendName = {},
                            .characterName = {},
                            .mapId = message.mapId};
    StrCopy(record.friendName, message.friendName, NET_NAME_CHARS);
    StrCopy(record.characterName, message.characterName, NET_NAME_CHARS);
    NetPost(NET_EVENT_FRIEND_CHANGED, &record, sizeof record);
}

static const CMsgModule s_messages(MSG_CHANNEL_AUTH,
                                   {MsgSend<AuthFriendAdd>(), MsgSend<AuthFriendMove>(), MsgSend<AuthFriendRename>(),
                                    MsgSend<AuthFriendStatus>()},
                                   {MsgReceive<OnFriend>()});

void NetGameClientFriendUpdate(const char16_t* characterName, const char16_t* friendName, u32 category) {
    AuthFriendAdd message{.transaction = 0, .characterName = {}, .friendName = {}, .category = category};
    StrCopy(message.characterName, characterName, AUTH_NAME);
    StrCopy(message.friendName, friendName, AUTH_NAME);
    // What a name can't tell, the user's key and the map, stays zero; if the request fails, the
    // names identify the entry.
    NetFriendChanged record{};
    record.category = category;
    StrCopy(record.characterName, characterName, NET_NAME_CHARS);
    StrCopy(record.friendName, friendName, NET_NAME_CHARS);
    NetRequest(NET_REQUEST_FRIEND_UPDATE, message, NET_EVENT_FRIEND_CHANGED, record);
}

void NetGameClientFriendUpdate(const GameKey& user, u32 category) {
    const AuthFriendMove message{.transaction = 0, .user = user, .category = category};
    // The message is the same either way, but the end differs: category 2 ends with
    // NET_EVENT_FRIEND_CHANGED, category 0 with NET_EVENT_FRIEND_REMOVED.
    if (category) {
        NetFriendChanged record{};
        record.category = category;
        record.user = user;
        NetRequest(NET_REQUEST_FRIEND_UPDATE, message, NET_EVENT_FRIEND_CHANGED, record);
    } else {
        NetRequest(NET_REQUEST_FRIEND_UPDATE, message, NET_EVENT_FRIEND_REMOVED, NetFriendRemoved{0, user});
    }
}

void NetGameClientFriendRename(const GameKey& user, const char16_t* newName) {
    AuthFriendRename message{.transaction = 0, .user = user, .newName = {}};
    StrCopy(message.newName, newName, AUTH_NAME);
    NetFriendRenamed record{0, user, {}};
    StrCopy(record.newName, newName, NET_NAME_CHARS);
    NetRequest(NET_REQUEST_FRIEND_RENAME, message, NET_EVENT_FRIEND_RENAMED, record);
}

void NetGameClientFriendSetStatus(u32 status) {
    constexpr u32 STATUSES = 4;
    ASSERT(status < STATUSES);
    // Stored before the login is checked, as NetFriendTellStatus sends what stands here.
    s_status = status;
    if (NetLoginIsInForce()) NetFriendTellStatus();  // else the login does it
}

void NetFriendTellStatus() {
    MsgConnSend(MSG_CHANNEL_AUTH, AuthFriendStatus{.status = s_status});
    // Without this the status would wait for the next flush or a full packet.
    MsgConnFlush(MSG_CHANNEL_AUTH);
}
