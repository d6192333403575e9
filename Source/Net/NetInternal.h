#pragma once
#include <algorithm>
#include <string>

#include "Base/Address.h"
#include "Base/Array.h"
#include "Base/Str.h"
#include "Event/Event.h"
#include "Net/NetCharacter.h"
#include "Net/NetEvent.h"

// What the parts of the network client share.

constexpr u32 NET_DEFAULT_PORT = 6112;

const ExeAddress* NetGetAuthServer();  // null: none was given

// The event context that hears of everything. It ends before the threads do that have something to tell: what comes
// too late is dropped. Any thread.
void NetSetContext(CEventContext* context);              // null at its end
void NetHideSecrets(u32 messageId, std::span<u8> data);  // from recordings
bool NetPost(ENetEvent event, const void* record, u32 bytes);
void NetPostStreamReady(u32 fileId);

// ---- The account server (NetAuth.cpp) ----
void NetAuthConnect();  // unless it is connected, or on its way
bool NetAuthIsConnected();
void NetAuthOnAddresses(std::span<const u8> data);  // NET_EVENT_AUTH_ADDRESSES
void NetAuthOnMachine(std::span<const u8> data);    // NET_EVENT_MACHINE
void NetAuthShutdown();                             // what was sent last still arrives

// A request waits until the login is in force, for which the client connects again when it has to. It ends with its
// event, whose record is made with the request: only the result and what the answer adds are filled in at the end.
struct NetTransaction {
    u32 number = 0;      // which the answer repeats; 0: there is no such request
    u32 request = 0;     // ENetRequest
    u32 event = 0;       // ENetEvent; 0: nobody waits for the end
    TArray<u8> record;   // of the event; begins with the result
    TArray<u8> message;  // begins with its id and the number; empty: it was sent

    template <class Record>
    Record& Get() {
        ASSERT(record.Count() == sizeof(Record));
        return *reinterpret_cast<Record*>(record.Data());
    }
};
void NetRequest(u32 request, std::span<const u8> message, u32 event, std::span<const u8> record);
template <class Message, class Record>
void NetRequest(u32 request, const Message& message, ENetEvent event, const Record& record) {
    NetRequest(request, {reinterpret_cast<const u8*>(&message), sizeof message}, event,
               {reinterpret_cast<const u8*>(&record), sizeof record});
}
template <class Message>
void NetRequest(u32 request, const Message& message) {
    NetRequest(request, {reinterpret_cast<const u8*>(&message), sizeof message}, 0, {});
}
// Takes an answered request out: the caller brings the client's state up to date and then tells the end. An answer to a
// request of another kind finds none.
constexpr u32 NET_REQUEST_ANY = ~0u;
NetTransaction NetTake(u32 number, u32 request = NET_REQUEST_ANY);
void NetFinish(NetTransaction& transaction, u32 result);
bool NetIsRequestRunning(u32 request);
NetTransaction NetTakeKind(u32 request);
u32 NetNextNumber();
void NetSendWaiting();            // the login is in force
void NetEndRequests(u32 result);  // those that wait for a login
void NetCancelRequests();         // all
void NetForgetRequests();         // all, without their events

// ---- The login (NetLogin.cpp) ----
struct NetTicket {                        // what the account portal gives for a password
    char16_t name[NET_ACCOUNT_CHARS];     // as it was typed
    char16_t account[NET_ACCOUNT_CHARS];  // the game account that the ticket opens
    GameKey ticket;
    bool isOfPlatform;  // without a password
};
void NetLoginWithTicket(const NetTicket& ticket);  // for the running request
void NetLoginCancel();
bool NetLoginIsKnown();                   // it can be repeated
bool NetLoginIsInForce();                 // the server knows it
void NetLoginOnConnected();               // says who is there
void NetLoginOnNoServer();                // the connection failed, or is lost
void NetLoginSetDistrict(i32 territory);  // where the player plays now
void NetLoginAddRenameUsed();
void NetLoginReset();
const char16_t* NetLoginGetAccount();  // of the last login; empty after a logout

// ---- The account's characters (NetCharacter.cpp) ----
void NetCharacterOnDone(NetTransaction& transaction);  // a request has succeeded
void NetCharacterAdd(const CharacterInfo& info);       // in place of one with its name
template <class Message>
CharacterInfo NetCharacterFrom(const Message& message) {  // that tells of one
    CharacterInfo info{.state = CHARACTER_LISTED,
                       .summaryBytes = message.bytes,
                       .gameKey = message.gameKey,
                       .characterName = {},
                       .summary = {},
                       .status = message.status};
    StrCopy(info.characterName, message.name, NET_NAME_CHARS);
    std::ranges::copy(message.summary, info.summary);
    return info;
}
void NetCharacterSetAll(std::span<const CharacterInfo> characters, const char16_t* current);  // null: as it is
void NetCharacterTellAgain();  // what the server may not have heard before the connection broke
void NetCharacterReset();

// ---- The keyring (NetCredentials.cpp) ----
void NetCredentialsOnWritten(u32 result);  // NET_EVENT_CREDENTIALS_WRITTEN
void NetCredentialsShutdown();             // takes back what the keyring asks the user

// ---- The friends (NetFriend.cpp) ----
void NetFriendTellStatus();  // to a server that has just let the player in

// ---- The account portal (NetPortal.cpp) ----
struct NetPortalPlace {
    std::string url;   // with https,
    ExeAddress local;  // or on this machine; neither: it can't be reached in a safe way
    bool IsLocal() const { return local.host; }
};
NetPortalPlace NetPortalFind();
void NetPortalCancel();
void NetPortalOnAnswer(std::span<const u8> data);            // NET_EVENT_PORTAL
void NetPortalHideTickets(std::span<u8> data);               // of the same event
void NetPortalOnPlatformTicket(std::span<const u8> ticket);  // NET_EVENT_PLATFORM_ANSWER
void NetPortalReset();

// ---- The game server (NetGame.cpp) ----
void NetGameReset();
