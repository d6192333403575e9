#include "Net/NetCli.h"

#include "Base/Lock.h"
#include "Base/Log.h"
#include "Net/NetConst.h"
#include "Net/NetInternal.h"
#include "Net/NetLogin.h"
#include "Platform/PlatLogin.h"
#include "Settings/Param.h"
#include "Settings/Pref.h"

namespace {

CCritSect s_contextLock;  // guards the next one
CEventContext* s_context = nullptr;

ExeAddress s_authServer;  // family 0: none was given

struct Account {
    i32 homeTerritory = TERRITORY_UNKNOWN;
    i32 territory = TERRITORIES;
};
Account s_account;

u32 GetHomeTerritoryForPrefs() {
    return static_cast<u32>(NetGameClientGetHomeTerritory());
}

}  // namespace

// ---- Start and end ----

bool NetSetAuthServer(const char16_t* address) {
    if (!ExeAddrFromString(&s_authServer, address, NET_DEFAULT_PORT)) {
        LogMsg(LOG_ERROR, u"'%s' is no address of a server", address);
        return false;
    }
    LogMsg(LOG_PERF, u"AuthSrv (%s)", address);
    return true;
}

const ExeAddress* NetGetAuthServer() {
    return s_authServer.family ? &s_authServer : nullptr;
}

bool NetClientStart() {
    NetSetContext(EventContextGetActive());
    ParamSetFlag(PARAM_FQDN, !ParamGetFlag(PARAM_NOFQDN));
    g_prefHooks.getHomeTerritory = GetHomeTerritoryForPrefs;
    return true;
}

void NetClientShutdown() {
    NetSetContext(nullptr);
    s_account = {};
}

// ---- Events ----

void NetSetContext(CEventContext* context) {
    CAutoLock lock(s_contextLock);
    s_context = context;
}

bool NetPost(ENetEvent event, const void* record, u32 bytes) {
    CAutoLock lock(s_contextLock);
    return s_context && EventPost(s_context, 0, event, record, bytes);
}

void NetPostStreamReady(u32 fileId) {
    CAutoLock lock(s_contextLock);
    if (s_context) EventStreamReady(s_context, fileId);
}

// ---- The account ----

i32 NetGameClientGetHomeTerritory() {
    return s_account.homeTerritory;
}

i32 NetGameClientGetTerritory() {
    return s_account.territory;
}

// ---- The platform ----

bool GcPlatformIsSteamDeck() {
    IPlatLogin* const platform = PlatLoginGet();
    return platform && platform->IsHandheld();
}
