#pragma once
#include "Base/Types.h"

// Numbers that the client and its servers agree on.

enum ETerritory : i32 {
    TERRITORY_INTERNATIONAL = -2,
    TERRITORY_UNKNOWN = -1,
    TERRITORY_AMERICA = 0,
    TERRITORY_KOREA = 1,
    TERRITORY_EUROPE = 2,
    TERRITORY_CHT = 3,  // Traditional Chinese
    TERRITORY_JAPAN = 4,
    TERRITORY_CHS = 5,  // Simplified Chinese
    TERRITORY_CHINA = 6,
    TERRITORIES = 7,  // also stands for none
};

constexpr u32 NAME_MODES = 5;  // writing systems of names: Simplified and Traditional Chinese, Latin, Japanese, Korean
constexpr u32 NET_NAME_CHARS = 20;     // of a character, with the terminator
constexpr u32 NET_ACCOUNT_CHARS = 64;  // of an account's name and e-mail address, with the terminator
constexpr u32 NET_CHARACTER_SUMMARY_MAX = 64;
constexpr u32 ACCOUNT_FEATURES = 132;  // that have a name in the constant tables

constexpr u32 NET_SHOP_CURRENCIES = 4;
constexpr u32 NET_SHOP_DISCOUNTS = 4;
constexpr u32 NET_SHOP_ITEMS = 78;

// Which game the player wants to get into.
enum ENetGameKind : u32 {
    NET_GAME_BY_KEY,  // one that is running
    NET_GAME_BY_MAP,
    NET_GAME_RETURN_POINT,
    NET_GAME_CHARACTER_CREATION,
};

// What a server answers to a request. The interface has a text for each; these have a further meaning.
enum ENetResult : u32 {
    NET_SUCCESS = 0,
    NET_CANCELLED = 1,
    NET_ERR_CONNECTION = 4,  // a server of the account doesn't answer
    NET_ERR_GAME_LOST = 5,   // of an attempt to connect: the player may try again
    NET_ERR_NO_SERVER = 7,   // a game server can't be reached, or the connection broke
    NET_ERR_TERRITORY = 8,
    NET_ERR_CHARACTER_UNKNOWN = 9,
    NET_ERR_NO_GAME_ACCOUNT = 11,
    NET_ERR_LOGIN_AGAIN = 14,
    NET_ERR_ACCOUNT_UNKNOWN = 21,  // or a wrong password, so that nobody learns who has an account
    NET_ERR_ACCOUNT_NAME = 22,
    NET_ERR_NAME_TAKEN = 25,
    NET_ERR_NO_SLOT = 26,
    NET_ERR_INCOMPLETE = 27,
    NET_ERR_CHARACTER = 28,  // one that may not be in there
    NET_ERR_NAME_REFUSED = 29,
    NET_ERR_TOO_LONG = 30,
    NET_ERR_NO_DISTRICT = 33,
    NET_ERR_TRANSACTION_IN_PROGRESS = 34,
    NET_ERR_SUSPENDED = 45,
    NET_ERR_GAME_ENDED = 47,
    NET_ERR_RESTART_PROGRAM = 58,  // the server speaks another version
    NET_ERR_NOT_NOW = 93,
    NET_ERR_FRIENDS_FULL = 94,
    NET_ERR_FRIEND_LISTED = 95,
    NET_ERR_EDIT_ACCOUNT = 106,
    NET_ERR_RENAME_CHARACTER = 107,
    NET_ERR_CHAT_TEXT = 138,
    NET_ERR_SHOP_CLOSED = 173,
    NET_ERR_PORTAL = 175,  // the next word of the record tells more
    NET_ERR_NO_RENAMES = 232,
    NET_ERR_CHOOSE_ACCOUNT = 245,
    NET_ERR_NO_LINKING = 253,
    NET_ERR_NO_CREDENTIALS = 254,
    NET_ERR_CREDENTIALS_WRITE = 255,
    NET_ERR_CREDENTIALS_DELETE = 256,
    NET_ERR_DISPLAY_NAME = 3061,  // a new account needs one
};

// What the account server knows of an e-mail address. These two open a dialog, others let the login go on.
enum ENetMailStatus : u32 {
    NET_MAIL_VALIDATION_REJECTED = 2,
    NET_MAIL_VALIDATION_RETURNED = 3,
};
