#pragma once
#include "Base/GameKey.h"
#include "Net/Msg/MsgField.h"

// What the client and the account server say to each other. A request carries a transaction number, which its answer
// repeats. Results are those of ENetResult.
//
// The client tells its language and its copy of the message of the day, the server its territory. A login is answered
// by AuthPreferences, AuthAccount and one AuthCharacter for each character; AuthLoginDone comes last.

constexpr u32 AUTH_NAME = 20;     // characters of a name, with the terminator
constexpr u32 AUTH_ACCOUNT = 64;  // of an account or an e-mail address
constexpr u32 AUTH_SUMMARY = 64;  // bytes that a character's summary may have
constexpr u32 AUTH_SETTINGS = 2048;
constexpr u32 AUTH_DIGEST = 32;

// ---- Of the client ----

struct AuthCharacterDelete {
    static constexpr MsgField FIELDS[] = {7, MSG_U32, MsgText(AUTH_NAME)};
    u32 id = FIELDS[0];
    u32 transaction;
    char16_t name[AUTH_NAME];
};
struct AuthCharacterPlay {
    static constexpr MsgField FIELDS[] = {10, MSG_U32, MsgText(AUTH_NAME)};
    u32 id = FIELDS[0];
    u32 transaction;
    char16_t name[AUTH_NAME];
};
struct AuthGameCancel {
    static constexpr MsgField FIELDS[] = {15, MSG_U32};
    u32 id = FIELDS[0];
    u32 transaction;  // of the AuthGameRequest
};
struct AuthGameLeave {
    static constexpr MsgField FIELDS[] = {16};
    u32 id = FIELDS[0];
};
struct AuthLanguage {
    static constexpr MsgField FIELDS[] = {22, MSG_U8};
    u32 id = FIELDS[0];
    u32 language;
};
struct AuthMotdCheck {
    static constexpr MsgField FIELDS[] = {35, MSG_U32};
    u32 id = FIELDS[0];
    u32 crc;  // of the client's copy; 0: it has none
};
struct AuthAcceptEula {
    static constexpr MsgField FIELDS[] = {38, MSG_U8};
    u32 id = FIELDS[0];
    u32 version;
};
struct AuthCharacterRename {
    static constexpr MsgField FIELDS[] = {42, MSG_U32, MsgText(AUTH_NAME), MsgText(AUTH_NAME)};
    u32 id = FIELDS[0];
    u32 transaction;
    char16_t oldName[AUTH_NAME];
    char16_t newName[AUTH_NAME];
};
struct AuthPromotionBits {
    static constexpr MsgField FIELDS[] = {53, MSG_U32};
    u32 id = FIELDS[0];
    u32 transaction;
};
struct AuthCharacterPaidRename {
    static constexpr MsgField FIELDS[] = {55, MSG_U32, MsgText(AUTH_NAME), MsgText(AUTH_NAME)};
    u32 id = FIELDS[0];
    u32 transaction;
    char16_t oldName[AUTH_NAME];
    char16_t newName[AUTH_NAME];
};

struct AuthMachine {
    static constexpr MsgField FIELDS[] = {64, MsgBlock(180), MsgText(16), MsgText(258)};
    u32 id = FIELDS[0];
    u32 infoBytes;
    u8 info[180];  // OsSystemInfo
    char16_t computerName[16];
    char16_t userName[258];
};
struct AuthLogin {
    static constexpr MsgField FIELDS[] = {65, MSG_U32, MsgText(AUTH_ACCOUNT), MSG_KEY};
    u32 id = FIELDS[0];
    u32 transaction;
    char16_t account[AUTH_ACCOUNT];
    GameKey ticket;  // from the account portal
};
struct AuthLogout {
    static constexpr MsgField FIELDS[] = {66, MSG_U8};
    u32 id = FIELDS[0];
    u32 isLast;  // the server closes the connection when it has dealt with all that came before
};
struct AuthAccountCreate {
    static constexpr MsgField FIELDS[] = {67, MSG_U32, MsgText(AUTH_ACCOUNT), MsgBlock(AUTH_DIGEST)};
    u32 id = FIELDS[0];
    u32 transaction;
    char16_t email[AUTH_ACCOUNT];
    u32 digestBytes;
    u8 digest[AUTH_DIGEST];  // of address and password
};
struct AuthEmailChange {
    static constexpr MsgField FIELDS[] = {68, MSG_U32, MsgText(AUTH_ACCOUNT), MsgBlock(AUTH_DIGEST),
                                          MsgBlock(AUTH_DIGEST)};
    u32 id = FIELDS[0];
    u32 transaction;
    char16_t newAddress[AUTH_ACCOUNT];
    u32 proofBytes;
    u8 proof[AUTH_DIGEST];  // the digest with the old address,
    u32 digestBytes;
    u8 digest[AUTH_DIGEST];  // and the one that takes its place
};
struct AuthValidationResend {
    static constexpr MsgField FIELDS[] = {69, MSG_U32};
    u32 id = FIELDS[0];
    u32 transaction;
};
struct AuthAccountSettings {
    static constexpr MsgField FIELDS[] = {70, MSG_U32, MsgBlock(AUTH_SETTINGS)};
    u32 id = FIELDS[0];
    u32 transaction;
    u32 bytes;
    u8 data[AUTH_SETTINGS];
};
struct AuthCharacterSummary {
    static constexpr MsgField FIELDS[] = {71, MSG_U32, MsgText(AUTH_NAME), MSG_KEY, MsgBlock(AUTH_SUMMARY)};
    u32 id = FIELDS[0];
    u32 transaction;
    char16_t name[AUTH_NAME];
    GameKey gameKey;
    u32 bytes;
    u8 summary[AUTH_SUMMARY];
};
struct AuthGameRequest {
    static constexpr MsgField FIELDS[] = {72,      MSG_U32, MSG_U8,  MSG_KEY, MSG_U32, MSG_U32,
                                          MSG_U32, MSG_U32, MSG_U32, MSG_U8,  MSG_U8};
    u32 id = FIELDS[0];
    u32 transaction;
    u32 kind;  // ENetGameKind
    GameKey key;
    u32 mapId;
    i32 territory;
    u32 district;
    i32 language;
    u32 flag;
    u32 textLanguage;
    u32 audioLanguage;
};
struct AuthDistrictQuery {
    static constexpr MsgField FIELDS[] = {73, MSG_U32, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 transaction;
    u32 districtKind;
    u32 mapId;
    i32 territory;
};
struct AuthFriendAdd {
    static constexpr MsgField FIELDS[] = {74, MSG_U32, MsgText(AUTH_NAME), MsgText(AUTH_NAME), MSG_U8};
    u32 id = FIELDS[0];
    u32 transaction;
    char16_t characterName[AUTH_NAME];
    char16_t friendName[AUTH_NAME];
    u32 category;
};
struct AuthFriendMove {
    static constexpr MsgField FIELDS[] = {75, MSG_U32, MSG_KEY, MSG_U8};
    u32 id = FIELDS[0];
    u32 transaction;
    GameKey user;
    u32 category;  // 0 removes it
};
struct AuthFriendRename {
    static constexpr MsgField FIELDS[] = {76, MSG_U32, MSG_KEY, MsgText(AUTH_NAME)};
    u32 id = FIELDS[0];
    u32 transaction;
    GameKey user;
    char16_t newName[AUTH_NAME];
};
struct AuthFriendStatus {
    static constexpr MsgField FIELDS[] = {77, MsgBelow(4, MSG_U8)};
    u32 id = FIELDS[0];
    u32 status;  // EFriendStatus
};
struct AuthShopStart {
    static constexpr MsgField FIELDS[] = {78, MSG_U32};
    u32 id = FIELDS[0];
    u32 transaction;
};
struct AuthShopCatalog {
    static constexpr MsgField FIELDS[] = {79, MSG_U32};
    u32 id = FIELDS[0];
    u32 transaction;
};
struct AuthShopCheckout {
    static constexpr MsgField FIELDS[] = {80, MSG_U32, MsgList(100), MsgList(100)};
    u32 id = FIELDS[0];
    u32 transaction;
    u32 count;
    u32 productIds[100];
    u32 quantityCount;
    u32 quantities[100];
};
struct AuthShopEnd {
    static constexpr MsgField FIELDS[] = {81, MSG_U32};
    u32 id = FIELDS[0];
    u32 transaction;
};

// ---- Of the server ----

struct AuthTerritory {  // as soon as the connection stands
    static constexpr MsgField FIELDS[] = {64, MSG_U32};
    u32 id = FIELDS[0];
    i32 territory;
};
struct AuthResult {  // of a request that has no answer of its own, or that was refused
    static constexpr MsgField FIELDS[] = {65, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 transaction;
    u32 result;
};
struct AuthPreferences {  // what AuthAccountSettings has stored
    static constexpr MsgField FIELDS[] = {66, MsgBlock(AUTH_SETTINGS)};
    u32 id = FIELDS[0];
    u32 bytes;
    u8 data[AUTH_SETTINGS];
};
struct AuthAccount {  // also by itself, when the account has got more
    static constexpr MsgField FIELDS[] = {67,      MSG_U32, MSG_U32, MSG_U32, MSG_U32,     MSG_U32,
                                          MSG_U32, MSG_U8,  MSG_U32, MSG_U8,  MsgList(64), MsgList(64)};
    u32 id = FIELDS[0];
    i32 homeTerritory;
    u32 type;
    u32 accessLow, accessHigh;
    u32 rightsLow, rightsHigh;
    u32 licenceVersion;  // that it has accepted
    u32 renamesUsed;
    u32 mailStatus;  // ENetMailStatus
    u32 featureCount;
    u32 features[64];  // what it has,
    u32 amountCount;
    u32 amounts[64];  // and how many of each
};
struct AuthCharacter {  // of the list; also by itself, when one was created
    static constexpr MsgField FIELDS[] = {68, MSG_KEY, MsgText(AUTH_NAME), MSG_U32, MsgBlock(AUTH_SUMMARY)};
    u32 id = FIELDS[0];
    GameKey gameKey;
    char16_t name[AUTH_NAME];
    u32 status;  // why it can't play; 0: it can
    u32 bytes;
    u8 summary[AUTH_SUMMARY];
};
struct AuthLoginDone {
    static constexpr MsgField FIELDS[] = {69,      MSG_U32, MSG_U32, MSG_KEY, MsgText(AUTH_NAME),
                                          MSG_U8,  MSG_U32, MSG_U32, MSG_U32, MSG_U32,
                                          MSG_U32, MSG_U32, MSG_U32, MSG_U16, MSG_U16,
                                          MSG_U16, MSG_U16};
    u32 id = FIELDS[0];
    u32 transaction;
    u32 result;
    GameKey loginKey;                   // the account's own
    char16_t characterName[AUTH_NAME];  // who played last; empty: nobody knows
    u32 hasGame;                        // the last one still runs
    i32 territories[4];
    i32 refusedTerritory;
    u32 suspensionMinutes;
    u32 suspensionReason;
    u32 diagnostics[4];
};
struct AuthCharacterPlayed {
    static constexpr MsgField FIELDS[] = {
        70, MSG_U32, MSG_U32, MSG_KEY, MsgText(AUTH_NAME), MSG_U32, MsgBlock(AUTH_SUMMARY)};
    u32 id = FIELDS[0];
    u32 transaction;
    u32 result;
    GameKey gameKey;  // from here on as in AuthCharacter
    char16_t name[AUTH_NAME];
    u32 status;
    u32 bytes;
    u8 summary[AUTH_SUMMARY];
};
struct AuthGameGranted {
    static constexpr MsgField FIELDS[] = {71, MSG_U32, MSG_U32, MSG_U32, MSG_U16, MSG_KEY, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 transaction;
    u32 result;
    u32 host;  // 127.0.0.1 is 0x7F000001; 0: the account server's own
    u32 port;
    GameKey key;
    u32 mapId;
    i32 territory;  // of the district
};
struct AuthDistrict {  // the player has travelled
    static constexpr MsgField FIELDS[] = {72, MSG_U32};
    u32 id = FIELDS[0];
    i32 territory;
};
struct AuthMotd {
    static constexpr MsgField FIELDS[] = {73, MSG_U32, MSG_U32, MsgBlock(0x8000)};
    u32 id = FIELDS[0];
    u32 size;  // of the text; 0: there is none any more
    u32 crc;
    u32 bytes;
    u8 packed[0x8000];
};
struct AuthDistrictCounts {
    static constexpr MsgField FIELDS[] = {74, MSG_U32, MSG_U32, MsgList(11)};
    u32 id = FIELDS[0];
    u32 transaction;
    u32 result;
    u32 count;
    u32 counts[11];  // by the district's language
};
struct AuthFriend {  // was added or has changed; transaction 0: by itself
    static constexpr MsgField FIELDS[] = {
        75, MSG_U32, MSG_U8, MSG_U8, MSG_KEY, MsgText(AUTH_NAME), MsgText(AUTH_NAME), MSG_U32};
    u32 id = FIELDS[0];
    u32 transaction;
    u32 category;
    u32 onlineStatus;
    GameKey user;
    char16_t friendName[AUTH_NAME];
    char16_t characterName[AUTH_NAME];
    u32 mapId;
};
struct AuthShopStarted {
    static constexpr MsgField FIELDS[] = {76, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 transaction;
    u32 error;
    u32 portalCode;
};
struct AuthShopOffer {
    static constexpr MsgField FIELDS[] = {77,          MSG_U32,     MSG_U32,     MSG_U32,     MSG_U32,
                                          MsgList(78), MsgList(78), MsgList(78), MsgList(78), MsgList(78)};
    struct Prices {
        u32 count;
        f32 prices[78];
    };
    u32 id = FIELDS[0];
    u32 transaction;
    u32 error;
    u32 currency;
    u32 discount;
    u32 count;
    u32 productIds[78];
    Prices currencies[4];
};
struct AuthShopReceipt {
    static constexpr MsgField FIELDS[] = {78,      MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32,
                                          MSG_F32, MSG_F32, MSG_F32, MSG_F32, MSG_F32};
    u32 id = FIELDS[0];
    u32 transaction;
    u32 error;
    u32 portalCode;
    u32 currency;
    i32 order;
    f32 amounts[5];
};
struct AuthPromotions {
    static constexpr MsgField FIELDS[] = {79, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 transaction;
    u32 result;
    u32 bits;
};
