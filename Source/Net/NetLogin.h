#pragma once
#include "Base/Array.h"
#include "Net/NetConst.h"

// The login, and what the account server says of the account. The account's data stays when the connection to the
// server is lost; the next request connects again with the login that is known.

// ---- Login ----
// At the account portal, then at the account server: NET_EVENT_LOGIN tells the end. Before it NET_EVENT_ONE_TIME_CODE
// may ask for a second proof. A login may also be repeated while one is in force. The character may be null. With
// three nulls the server is connected again, and no event follows.
void NetGameClientPortalLogin(const char16_t* loginName, const char16_t* password, const char16_t* character);
void NetGameClientPortalLoginSecondary(const char16_t* oneTimeCode, bool isRemembered);
// NET_ERR_CHOOSE_ACCOUNT: several accounts belong to the login. The names are valid until the next login.
struct NetPortalAccounts {
    const char16_t* const* names;
    u32 count;
};
NetPortalAccounts NetGameClientGetPortalAccounts();
void NetGameClientChooseAccount(const char16_t* name);  // goes on with it: NET_EVENT_LOGIN

// Ends the running requests of a kind, each with NET_CANCELLED. Without one nothing happens.
enum ENetRequest : u32 {
    NET_REQUEST_ACCOUNT_CREATE = 0,
    NET_REQUEST_LOGIN = 1,
    NET_REQUEST_EMAIL_CHANGE = 2,
    NET_REQUEST_VALIDATION = 4,
    NET_REQUEST_CHARACTER_DELETE = 12,
    NET_REQUEST_CHARACTER_RENAME = 13,
    NET_REQUEST_CHARACTER_PAID_RENAME = 14,
    NET_REQUEST_GAME = 15,
    NET_REQUEST_CHARACTER_PLAY = 17,
    NET_REQUEST_ACCOUNT_SETTINGS = 18,
    NET_REQUEST_CHARACTER_SUMMARY = 19,
    NET_REQUEST_DISTRICT_COUNTS = 20,
    NET_REQUEST_FRIEND_UPDATE = 22,
    NET_REQUEST_FRIEND_RENAME = 24,
    NET_REQUEST_SHOP_START = 28,
    NET_REQUEST_SHOP_CATALOG = 29,
    NET_REQUEST_SHOP_CHECKOUT = 30,
    NET_REQUEST_SHOP_PROMOTION_BITS = 32,
    NET_REQUEST_SHOP_END = 33,
};
void NetGameClientCancel(u32 request);

void NetGameClientLogout();  // forgets the account; running requests end without an event

bool NetGameClientHasAuthConnection();  // with the account server
bool NetGameClientIsAuthConnected();    // and the login is in force there
// Answers 0 once the server has told its own territory, -1 before, and an error without a connection.
i32 NetGameClientGetAuthTerritory(i32* territory);
void NetGameClientSetLanguage(u32 language);  // the interface's; the server is told now and at each connection

// ---- The account ----
i32 NetGameClientGetHomeTerritory();  // TERRITORY_UNKNOWN before the login
i32 NetGameClientGetTerritory();      // of the district; TERRITORIES when it has none yet
u32 NetGameClientAccountGetType();
u32 NetGameClientAccountGetLoginKind();  // 1: through the portal, 2: otherwise
void NetGameClientAccountGetLoginName(char16_t* buffer, u32 chars);
u64 NetGameClientAccountGetAccess(u32 isEffective);  // bits 0 to 5 are the campaigns that it owns
u64 NetGameClientAccountGetRights(u32 isEffective);
u32 NetGameClientAccountGetFeature(u32 feature);  // how many of it the account has
u32 NetGameClientAccountGetRenamesUsed();

// The preferences that the account server keeps, at most 2048 bytes. False without a login.
constexpr u32 NET_ACCOUNT_SETTINGS_MAX = 2048;
bool NetGameClientSendAccountSettings(u32 bytes, const void* data);
void NetGameClientGetAccountPrefData(TArray<u8>* data);  // what was sent last

void NetGameClientAcceptEula(u32 version);
void NetGameClientAccountCreate(const char16_t* email, const char16_t* password);     // NET_EVENT_ACCOUNT_CREATED
void NetGameClientChangeEmail(const char16_t* newAddress, const char16_t* password);  // NET_EVENT_EMAIL_CHANGED
void NetGameClientResendValidation();                                                 // NET_EVENT_VALIDATION_SENT

// ---- Stored credentials, in the desktop's keyring, which may ask the user ----
bool NetGameClientCanStoreCredentials();
void NetGameClientCredentialsRead();                                                    // NET_EVENT_CREDENTIALS_READ
void NetGameClientCredentialsWrite(const char16_t* account, const char16_t* password);  // NET_EVENT_CREDENTIALS_WRITTEN
void NetGameClientCredentialsDelete();                                                  // NET_EVENT_CREDENTIALS_DELETED

// ---- Login through the platform that has started the program ----
bool NetGameClientPlatformLoginAvailable();
bool NetGameClientPlatformCanLink();
enum ENetPlatformText : u32 { NET_PLATFORM_ICON, NET_PLATFORM_TEXTS = 10 };  // 1 to 9 are texts
u32 NetGameClientPlatformGetText(u32 string);                                // the file id of the icon, or a text id
void NetGameClientPlatformRequestTicket();                                   // NET_EVENT_PLATFORM_TICKET
void NetGameClientPlatformCancelTicket();
void NetGameClientPlatformLogin(bool isCreating, const char16_t* displayName);  // NET_EVENT_LOGIN; the name may be null
void NetGameClientPlatformLink();                                               // NET_EVENT_PLATFORM_LINK
