/*
 * Starts and ends the client's network modules and brings them what other threads have learnt.
 * Such threads call NetPost, which puts an event into the client's context; OnMessage then runs in
 * that context and hands it to the module concerned. NetClientStart sets the context before
 * anything can post, and NetClientShutdown clears it last.
 */
#include "Net/NetCli.h"

#include "Base/Lock.h"
#include "Base/Log.h"
#include "Base/Url.h"
#include "Event/EventSecret.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/Msg/ServerKey.h"
#include "Net/MsgConn.h"
#include "Net/NetInternal.h"
#include "Net/NetLogin.h"
#include "Platform/PlatLogin.h"
#include "Settings/Param.h"
#include "Settings/Pref.h"

namespace {

CCritSect s_contextLock;  // guards the next one
CEventContext* s_context = nullptr;

ExeAddress s_authServer;  // family 0: none was given

u32 GetHomeTerritoryForPrefs() {
    return static_cast<u32>(NetGameClientGetHomeTerritory());
}

// What other threads have learnt. The interface doesn't see it.
void OnMessage(const EventInfo& info, const void* payload) {
    const EventMessage& message = *static_cast<const EventMessage*>(payload);
    const std::span<const u8> data(static_cast<const u8*>(message.Data()), message.bytes);
    switch (message.messageId) {
        case NET_EVENT_RECEIVED:
        case NET_EVENT_CONNECTION:
            MsgConnOnEvent(message.messageId, data);
            break;
        case NET_EVENT_PORTAL:
            NetPortalOnAnswer(data);
            break;
        case NET_EVENT_MACHINE:
            NetAuthOnMachine(data);
            break;
        case NET_EVENT_AUTH_ADDRESSES:
            NetAuthOnAddresses(data);
            break;
        case NET_EVENT_PLATFORM_ANSWER:
            NetPortalOnPlatformTicket(data);
            break;
        // Returns without setting handled, so this event also reaches the interface, like those
        // that aren't listed here.
        case NET_EVENT_CREDENTIALS_WRITTEN:
            return NetCredentialsOnWritten(*static_cast<const u32*>(message.Data()));
        default:
            return;
    }
    *info.handled = true;
}

bool s_isStarted = false;

}  // namespace

// ---- Start and end ----

bool NetSetAuthServer(const char16_t* address) {
    if (!ExeAddrFromString(&s_authServer, address, NET_DEFAULT_PORT)) {
        LogMsg(LOG_ERROR, u"'%s' is no address of a server", address);
        return false;
    }
    LogMsg(LOG_PERF, u"AuthSrv (%s)", address);
    if (ServerKeyIsLocal(s_authServer)) UrlSetLocalPort(ExeAddrGetPort(s_authServer));
    return true;
}

// Null makes NetAuthConnect look for the server by name.
const ExeAddress* NetGetAuthServer() {
    return s_authServer.family ? &s_authServer : nullptr;
}

// The order matters: the context and the handler must exist before NetAuthConnect, whose lookup
// answers with an event, and PARAM_FQDN must be set because the lookup reads it.
bool NetClientStart() {
    NetSetContext(EventContextGetActive());
    ParamSetFlag(PARAM_FQDN, !ParamGetFlag(PARAM_NOFQDN));
    g_prefHooks.getHomeTerritory = GetHomeTerritoryForPrefs;
    EventRegisterHandler(EVENT_MESSAGE, OnMessage, 1);  // before the interface
    EventSetSecretFilter(NetHideSecrets);
    s_isStarted = true;
    NetAuthConnect();
    return true;
}

// The credentials come first, even without a start, because their threads still post into the
// context. What waits for the game server is flushed before NetAuthShutdown, which may take a
// second.
void NetClientShutdown() {
    NetCredentialsShutdown();
    if (s_isStarted) {
        s_isStarted = false;
        MsgConnFlush(MSG_CHANNEL_GAME);
        NetAuthShutdown();
        NetGameReset();
        NetPortalReset();
        NetLoginReset();
        NetCharacterReset();
        EventUnregisterHandler(EVENT_MESSAGE, OnMessage);
    }
    NetSetContext(nullptr);
}

// ---- Events ----

void NetSetContext(CEventContext* context) {
    CAutoLock lock(s_contextLock);
    s_context = context;
}

// The lock is held during the post. So once NetSetContext(nullptr) has returned, no thread is
// still posting into the old context, and later posts just answer false.
bool NetPost(ENetEvent event, const void* record, u32 bytes) {
    CAutoLock lock(s_contextLock);
    return s_context && EventPost(s_context, 0, event, record, bytes);
}

void NetPostStreamReady(u32 fileId) {
    CAutoLock lock(s_contextLock);
    if (s_context) EventStreamReady(s_context, fileId);
}

// ---- The platform ----

bool GcPlatformIsSteamDeck() {
    // Without a platform the answer is false.
    IPlatLogin* const platform = PlatLoginGet();
    return platform && platform->IsHandheld();
}
