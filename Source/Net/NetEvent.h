#pragma once
#include "Base/Address.h"
#include "Base/GameKey.h"
#include "Net/NetConst.h"

// What the network client tells the interface: each is an EVENT_MESSAGE, which frames get as FRAME_MSG_NET. The
// record begins with a result (ENetResult), but for those with "no result". A request that has a result event ends
// with exactly one, also when it was cancelled or the connection was lost. The client's own state has changed before.
// Only what changes an account or its characters may be done all the same after it was cancelled, and ends once more.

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
    NET_EVENT_RECEIVED = 256,         // bytes of a connection for messages
    NET_EVENT_CONNECTION = 257,       // it stands, or has ended
    NET_EVENT_PORTAL = 258,           // an answer of the account portal
    NET_EVENT_UPDATE_DONE = 259,      // no record: the game may start
    NET_EVENT_MACHINE = 260,          // what the account server is told of this machine
    NET_EVENT_AUTH_ADDRESSES = 261,   // where the account server was found
    NET_EVENT_PLATFORM_ANSWER = 262,  // a ticket
    NET_EVENT_MAP_READY = 263,        // no record: all files for the next map are there
    NET_EVENT_GAME_GRANTED = 300,
    NET_EVENT_FRIEND_CHANGED = 301,
    NET_EVENT_FRIEND_REMOVED = 302,
    NET_EVENT_FRIEND_RENAMED = 303,
};

struct NetAccountCreated {  // NET_EVENT_ACCOUNT_CREATED
    u32 result;
    char16_t email[NET_ACCOUNT_CHARS];
    ExeAddress server;
};
struct NetLogin {  // NET_EVENT_LOGIN
    u32 result;
    char16_t accountName[NET_ACCOUNT_CHARS];  // as it was typed
    u32 licenceVersion;                       // that the account has accepted
    GameKey loginKey;                         // the account's own
    bool hasGame;                             // its last one still runs
    i32 territories[4];
    i32 refusedTerritory;  // of NET_ERR_TERRITORY
    ExeAddress server;
    u32 suspensionMinutes;  // of NET_ERR_SUSPENDED; 0: for good
    u32 suspensionReason;
    i16 diagnosticA;
    u16 diagnosticB, diagnosticC;
    i16 diagnosticD;
};
struct NetEmailChanged {  // NET_EVENT_EMAIL_CHANGED
    u32 result;
    char16_t oldAddress[NET_ACCOUNT_CHARS];
    char16_t newAddress[NET_ACCOUNT_CHARS];
};
struct NetDistrictCounts {  // NET_EVENT_DISTRICT_COUNTS
    u32 result;
    u32 mapId;
    i32 territory;
    u32 counts[11];  // by the district's language
};
struct NetCharacterPlayed {  // NET_EVENT_CHARACTER_PLAYED
    u32 result;
    char16_t name[NET_NAME_CHARS];
    ExeAddress server;
};
struct NetCharacterDeleted {  // NET_EVENT_CHARACTER_DELETED
    u32 result;
    char16_t name[NET_NAME_CHARS];
};
struct NetCharacterRenamed {  // NET_EVENT_CHARACTER_RENAMED and _PAID_RENAME
    u32 result;
    char16_t newName[NET_NAME_CHARS];
    char16_t oldName[NET_NAME_CHARS];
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

struct NetFriendChanged {  // NET_EVENT_FRIEND_CHANGED
    u32 result;            // other than 0: the update was refused
    u32 category;
    u32 onlineStatus;
    GameKey user;
    char16_t friendName[NET_NAME_CHARS];
    char16_t characterName[NET_NAME_CHARS];
    u32 mapId;
};
struct NetFriendRemoved {  // NET_EVENT_FRIEND_REMOVED
    u32 result;
    GameKey user;
};
struct NetFriendRenamed {  // NET_EVENT_FRIEND_RENAMED
    u32 result;
    GameKey user;
    char16_t newName[NET_NAME_CHARS];
};

struct NetShopStarted {  // NET_EVENT_SHOP_STARTED
    u32 error;
    u32 portalCode;  // of NET_ERR_PORTAL
};
struct NetShopCatalogReply {  // NET_EVENT_SHOP_CATALOG
    u32 error;
    u32 currency;
    u32 discount;
    u32 itemCount;
    u32 productIds[128];
    f32 prices[NET_SHOP_CURRENCIES][128];
    u8 reserved[8192];
};
static_assert(sizeof(NetShopCatalogReply) == 10768);
struct NetShopCheckoutReply {  // NET_EVENT_SHOP_CHECKOUT
    u32 error;
    u32 portalCode;
    u32 currency;
    i32 order;
    f32 amounts[5];
};
static_assert(sizeof(NetShopCheckoutReply) == 36);
struct NetShopPromotionBits {  // NET_EVENT_SHOP_PROMOTION_BITS
    u32 result;
    u32 bits;
};

struct NetCredentials {  // NET_EVENT_CREDENTIALS_READ; the record is a secret
    u32 result;
    char16_t account[NET_ACCOUNT_CHARS];
    char16_t password[101];
};
