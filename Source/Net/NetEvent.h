#pragma once
#include "Base/Address.h"
#include "Base/GameKey.h"
#include "Net/NetConst.h"

// What the network client tells the interface: each is an EVENT_MESSAGE, which frames get as FRAME_MSG_NET. The
// record begins with a result (ENetResult), but for those with "no result". A request that has a result event ends
// with exactly one, also when it was cancelled or the connection was lost. The client's own state has changed before.

enum ENetEvent : u32 {
    NET_EVENT_AUTH_TERRITORY = 10,  // no result
    NET_EVENT_ACCOUNT_CREATED = 13,
    NET_EVENT_LOGIN = 14,
    NET_EVENT_EMAIL_STATUS = 15,  // no result; before NET_EVENT_LOGIN
    NET_EVENT_EMAIL_CHANGED = 16,
    NET_EVENT_VALIDATION_SENT = 17,
    NET_EVENT_ACCOUNT_UPGRADED = 20,  // no result
    NET_EVENT_RIGHTS_UPDATED = 26,    // no result
    NET_EVENT_DISTRICT_COUNTS = 27,
    NET_EVENT_GAME_CONNECTED = 29,
    NET_EVENT_GAME_LOST = 31,
    NET_EVENT_CHARACTER_DELETED = 33,
    NET_EVENT_CHARACTER_PLAYED = 35,
    NET_EVENT_CHARACTER_CREATED = 36,  // no result
    NET_EVENT_CHARACTER_RENAMED = 37,
    NET_EVENT_AUTH_CONNECTION = 43,  // no result; u32: 1 up, 0 down
    NET_EVENT_MOTD_REPLACED = 51,    // no record
    NET_EVENT_SHOP_STARTED = 55,
    NET_EVENT_SHOP_CATALOG = 56,
    NET_EVENT_SHOP_CHECKOUT = 59,
    NET_EVENT_SHOP_ENDED = 62,
    NET_EVENT_SHOP_PROMOTION_BITS = 193,
    NET_EVENT_CHARACTER_PAID_RENAME = 203,
    NET_EVENT_ONE_TIME_CODE = 205,  // no result
    NET_EVENT_PLATFORM_LINK = 209,
    NET_EVENT_CREDENTIALS_READ = 210,
    NET_EVENT_CREDENTIALS_WRITTEN = 211,
    NET_EVENT_CREDENTIALS_DELETED = 212,
    NET_EVENT_PLATFORM_TICKET = 213,

    // From here on the client's own; those below 300 don't reach the interface.
    NET_EVENT_UPDATE_DONE = 259,  // no record: the game may start
    NET_EVENT_GAME_GRANTED = 300,
    NET_EVENT_FRIEND_CHANGED = 301,
    NET_EVENT_FRIEND_REMOVED = 302,
    NET_EVENT_FRIEND_RENAMED = 303,
};

struct NetGameConnected {  // NET_EVENT_GAME_CONNECTED
    u32 result;
    ExeAddress server;
    u32 flag;
};
struct NetGameLost {  // NET_EVENT_GAME_LOST
    u32 reason;       // 0 the server ended the game, 1 the player, NET_ERR_NO_SERVER the connection broke
};
struct NetGameGranted {  // NET_EVENT_GAME_GRANTED
    u32 result;
    ExeAddress server;  // for GcConnect,
    GameKey key;        // and its connect data
    u32 mapId;
};
