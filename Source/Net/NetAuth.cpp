/*
 * Keeps the connection to the account server and the list of requests that wait for its answers.
 * NetRequest numbers a request, puts it into the list and starts a connection if there is none;
 * SendWaiting sends its message once the connection and, where it is needed, the login are there.
 * An answer finds its request by the number, and NetFinish posts the result as an event.
 * NetAuthConnect goes through addresses, given or looked up, until OnOpened hears of a success.
 * When that fails or the connection breaks, the requests in the list end with an error. They all
 * share s_auth, which has no lock.
 */
#include <algorithm>
#include <vector>

#include "Base/ByteReader.h"
#include "Base/Compress.h"
#include "Base/Crc.h"
#include "Base/DnsName.h"
#include "Base/ExeTime.h"
#include "Base/File.h"
#include "Base/Io.h"
#include "Base/Log.h"
#include "Base/OsSystem.h"
#include "Base/Thread.h"
#include "Net/AuthWire.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/Msg/MsgConnect.h"
#include "Net/MsgConn.h"
#include "Net/NetInternal.h"
#include "Net/NetLogin.h"
#include "Settings/Param.h"

namespace {

// The names that are looked up carry the numbers 1 to 16. The value also marks a search as
// finished, see NetAuthOnAddresses.
constexpr u32 MAX_SERVERS = 16;
constexpr u32 FILE_MOTD = 10;
constexpr u32 NO_LANGUAGE = ~0u;
// Only the numbers 0 to 10 are sent. Anything else, NO_LANGUAGE included, is remembered but not
// told to the server.
constexpr u32 LANGUAGES_OF_SERVER = 11;

struct Auth {
    bool isMachineAsked = false;
    TArray<u8> machine;                 // AuthMachine; empty before it is known
    u32 lookup = 0;                     // the server whose name is being looked up; 0: none
    u32 lastLookup = 0;                 // of this search
    std::vector<ExeAddress> addresses;  // that are still to be tried
    i32 territory = TERRITORY_UNKNOWN;  // the server's
    u32 language = NO_LANGUAGE;
    u32 lastNumber = 0;
    // Sent and unsent ones together. SendWaiting clears the message of a request when it sends it,
    // so an empty message means that the server has been asked.
    std::vector<NetTransaction> transactions;
    std::vector<NetTransaction> tooLate;  // cancelled, but the server may do it all the same
};
Auth s_auth;

void Send(const auto& message) {
    MsgConnSend(MSG_CHANNEL_AUTH, message);
    MsgConnFlush(MSG_CHANNEL_AUTH);  // they are few, and somebody waits for each
}

// ---- Requests ----

bool NeedsLogin(u32 request) {
    return request != NET_REQUEST_ACCOUNT_CREATE && request != NET_REQUEST_LOGIN;
}

// Of the other kinds NetRequest refuses a second one while the first is in the list.
// NetGameClientCancel relies on that: a kind in ChangesAccount must not be listed here, or it
// would keep only the first of several for a late answer.
bool MayRunTwice(u32 request) {
    switch (request) {
        case NET_REQUEST_ACCOUNT_SETTINGS:
        case NET_REQUEST_CHARACTER_SUMMARY:
        case NET_REQUEST_DISTRICT_COUNTS:
        case NET_REQUEST_FRIEND_UPDATE:
        case NET_REQUEST_FRIEND_RENAME:
            return true;
        default:
            return false;
    }
}

// The server may do them after they were cancelled, and the player has to know.
bool ChangesAccount(u32 request) {
    switch (request) {
        case NET_REQUEST_ACCOUNT_CREATE:
        case NET_REQUEST_EMAIL_CHANGE:
        case NET_REQUEST_CHARACTER_DELETE:
        case NET_REQUEST_CHARACTER_RENAME:
        case NET_REQUEST_CHARACTER_PAID_RENAME:
            return true;
        default:
            return false;
    }
}

// Without a match the result is an empty transaction. Callers recognize it by the number 0, which
// is why numbers start at 1.
NetTransaction Take(std::vector<NetTransaction>& transactions, u32 number) {
    const auto found = std::ranges::find(transactions, number, &NetTransaction::number);
    if (found == transactions.end()) return {};
    NetTransaction transaction = std::move(*found);
    transactions.erase(found);
    return transaction;
}

// A success may belong to a request that was cancelled after it had been sent; then it is found in
// tooLate, and its event is posted a second time, now with the success. The list of characters is
// brought up to date first, so that whoever gets the event sees the new state.
void OnResult(const AuthResult& message) {
    NetTransaction transaction = NetTake(message.transaction);
    if (!message.result) {
        if (!transaction.number) transaction = Take(s_auth.tooLate, message.transaction);
        NetCharacterOnDone(transaction);
    }
    NetFinish(transaction, message.result);
}

// Called whenever something may have changed: a new request, a new connection, a login. It sends
// each message once and leaves those that still lack the login for a later call. The flush comes
// after the loop, so that several requests can share a packet.
void SendWaiting() {
    if (!NetAuthIsConnected()) return;
    for (NetTransaction& transaction : s_auth.transactions) {
        if (transaction.message.IsEmpty() || (NeedsLogin(transaction.request) && !NetLoginIsInForce())) continue;
        MsgConnSend(MSG_CHANNEL_AUTH, transaction.message.Count(), transaction.message.Data());
        transaction.message.Clear();
    }
    MsgConnFlush(MSG_CHANNEL_AUTH);
}

// Taking a request out moves the next one to the same index, so i only grows past those that stay.
// With three requests of which the second is meant, i goes 0, 1, 1 and ends at 2, the size that is
// left.
void EndAll(u32 result, const auto& isMeant) {
    for (std::size_t i = 0; i < s_auth.transactions.size();) {
        if (!isMeant(s_auth.transactions[i].request)) {
            ++i;
            continue;
        }
        NetTransaction transaction = NetTake(s_auth.transactions[i].number);
        NetFinish(transaction, result);
    }
}
void EndAll(u32 result) {
    EndAll(result, [](u32) { return true; });
}

// A login that fails for want of a server tells which one.
void EndAllWithoutServer(u32 result) {
    // The address has to be in the record before EndAll, which posts the record and removes the
    // request.
    for (NetTransaction& transaction : s_auth.transactions)
        if (transaction.request == NET_REQUEST_LOGIN)
            transaction.Get<NetLogin>().server = MsgConnGetServer(MSG_CHANNEL_AUTH);
    NetLoginOnNoServer();
    EndAll(result);
}

// ---- The connection ----

void OnLookedUp(void*, const char16_t*, std::span<const ExeAddress> addresses) {
    // The answer goes through an event to NetAuthOnAddresses as plain ExeAddress records. Even an
    // empty span is posted, with 0 bytes, because the search goes on or ends only with that event.
    NetPost(NET_EVENT_AUTH_ADDRESSES, addresses.data(), static_cast<u32>(addresses.size_bytes()));
}

// Until NetAuthOnAddresses clears it, lookup keeps NetAuthConnect from starting a second search.
// During playback no name is asked for; the recorded event brings the addresses.
void LookUp(u32 server) {
    s_auth.lookup = server;
    if (EventContextIsPlayback()) return;
    char16_t name[128];
    DnsNameBuild(0, u"Auth", server, 1, arrsize(name), name, ParamGetFlag(PARAM_FQDN) ? u32{DNS_NAME_QUALIFIED} : 0);
    u32 lookupId;
    ExeAddrLookup(&lookupId, OnLookedUp, name, NET_DEFAULT_PORT, nullptr);
}

void GiveUp(u32 result) {
    // At the start nobody needs it yet.
    LogMsg(s_auth.transactions.empty() ? LOG_PERF : LOG_ERROR, "There is no connection to the account server (%u)",
           result);
    s_auth.addresses.clear();
    EndAllWithoutServer(result);
}

void OnOpened(u32 result);
void OnLost();

// One step of the search: the next address, or else the next name, or else the end. A given
// address leaves lastLookup at 0, so its failure ends the search without any lookup. Otherwise the
// names follow each other up to number 16.
void TryNext() {
    if (s_auth.addresses.empty()) {
        if (s_auth.lastLookup && s_auth.lastLookup < MAX_SERVERS)
            LookUp(++s_auth.lastLookup);
        else
            GiveUp(NET_ERR_CONNECTION);
        return;
    }
    // A copy, since the erase would invalidate a reference. The address leaves the list before the
    // attempt, so that a failed one is not tried again.
    const ExeAddress address = s_auth.addresses.front();
    s_auth.addresses.erase(s_auth.addresses.begin());
    MsgConnOpen(MSG_CHANNEL_AUTH, CONNECT_AUTH, address, {}, {OnOpened, OnLost});
}

// Computed over the unpacked text, the same bytes that OnMotd checks and writes. Without a file it
// is 0.
u32 GetMotdCrc() {
    u32 crc = 0;
    if (const HFile file = FileOpenId(FILE_MOTD, FILE_OPEN_READ)) {
        const std::span<const u8> text = FileLock(file);
        crc = CrcCompute(0, text);
        FileUnlock(file, text.data());
        HandleClose(file);
    }
    return crc;
}

// Runs on its own thread and therefore leaves s_auth alone; the event carries the result to
// NetAuthOnMachine.
u32 MachineThread(ThreadRec*) {  // it takes a while to find out
    AuthMachine machine{.infoBytes = sizeof(OsSystemInfo), .info = {}, .computerName = {}, .userName = {}};
    OsSystemInfo info;
    OsQuerySystemInfo(&info);
    std::memcpy(machine.info, &info, sizeof info);
    OsGetComputerName(arrsize(machine.computerName), machine.computerName);
    OsGetUserName(arrsize(machine.userName), machine.userName);
    NetPost(NET_EVENT_MACHINE, &machine, sizeof machine);
    return 0;
}

// Sends without a flush, which SendWaiting does at the end of OnOpened. If nothing is known yet,
// the thread is started, once until the shutdown, and NetAuthOnMachine sends the answer later.
void TellMachine() {
    if (!s_auth.machine.IsEmpty()) {
        MsgConnSend(MSG_CHANNEL_AUTH, s_auth.machine.Count(), s_auth.machine.Data());
    } else if (!s_auth.isMachineAsked && !EventContextIsPlayback()) {
        s_auth.isMachineAsked = true;
        PlatThreadClose(ThreadCreate(MachineThread, nullptr, u"NetMachine"));
    }
}

// Only NET_ERR_NO_SERVER moves on to the next address; any other error ends the search. After a
// success the greeting goes first, then the login module gets its turn, and the waiting requests
// come last, because some of them may go only with a login in force.
void OnOpened(u32 result) {
    if (result == NET_ERR_NO_SERVER) return TryNext();
    if (result) return GiveUp(result);
    constexpr u32 IS_UP = 1;
    NetPost(NET_EVENT_AUTH_CONNECTION, &IS_UP, sizeof IS_UP);
    if (s_auth.language < LANGUAGES_OF_SERVER) Send(AuthLanguage{.language = s_auth.language});
    Send(AuthMotdCheck{.crc = GetMotdCrc()});
    TellMachine();
    NetLoginOnConnected();
    SendWaiting();
}

void OnLost() {
    LogMsg(LOG_ERROR, "The connection to the account server is lost");
    constexpr u32 IS_UP = 0;
    NetPost(NET_EVENT_AUTH_CONNECTION, &IS_UP, sizeof IS_UP);
    s_auth.territory = TERRITORY_UNKNOWN;
    EndAllWithoutServer(NET_ERR_CONNECTION);
}

// ---- What the server says ----

void OnTerritory(const AuthTerritory& message) {
    s_auth.territory = message.territory;
    NetPost(NET_EVENT_AUTH_TERRITORY, &message.territory, sizeof message.territory);
}

void OnMotd(const AuthMotd& message) {
    // Together the two checks give bytes <= size <= sizeof packed, so the unpacking below can't
    // read past the array. Equal sizes are accepted.
    if (message.size > sizeof message.packed || message.size < message.bytes) return;
    char16_t name[FILE_ID_MAX_PATH];
    FileIdToPath(FILE_MOTD, name);
    // A size of 0 means that there is no message of the day any more.
    if (!message.size) {
        FileDelete(name);
    } else {
        std::vector<u8> text(message.size);
        // The text is unpacked and compared before the file is opened for writing, so a damaged
        // message leaves the old file as it was.
        if (!CmpDecompress(text, {message.packed, message.bytes}) || CrcCompute(0, text) != message.crc) {
            LogMsg(LOG_ERROR, "The message of the day is damaged");
            return;
        }
        const HFile file = FileOpen(name, FILE_OPEN_WRITE);
        if (!file) return;
        FileWrite(file, text);
        HandleClose(file);
    }
    NetPost(NET_EVENT_MOTD_REPLACED, nullptr, 0);
}

const CMsgModule s_messages(MSG_CHANNEL_AUTH,
                            {MsgSend<AuthLanguage>(), MsgSend<AuthMotdCheck>(), MsgSend<AuthMachine>()},
                            {MsgReceive<OnTerritory>(), MsgReceive<OnMotd>(), MsgReceive<OnResult>()});

}  // namespace

// ---- For the other parts ----

bool NetAuthIsConnected() {
    return MsgConnGetMode(MSG_CHANNEL_AUTH) == MSGCONN_MODE_ENCRYPTED;
}

// Does nothing while a connection exists or is being made, or while a name is being looked up, so
// NetRequest can call it each time.
void NetAuthConnect() {
    if (MsgConnGetMode(MSG_CHANNEL_AUTH) != MSGCONN_MODE_CLOSED || s_auth.lookup) return;
    s_auth.addresses.clear();
    s_auth.lastLookup = 0;
    if (const ExeAddress* const given = NetGetAuthServer()) {
        s_auth.addresses.push_back(*given);
        TryNext();
    } else {
        LookUp(++s_auth.lastLookup);
    }
}

// An event that nobody waits for, such as one after a shutdown, is ignored. The list was empty
// when the lookup began, so if it is empty now the name had no address; setting lastLookup to 16
// then makes TryNext give up instead of asking for the next name.
void NetAuthOnAddresses(std::span<const u8> data) {
    if (!s_auth.lookup) return;
    s_auth.lookup = 0;
    CByteReader reader(data);
    while (reader.Left() >= sizeof(ExeAddress))
        s_auth.addresses.push_back(reader.Read<ExeAddress>());
    if (s_auth.addresses.empty()) s_auth.lastLookup = MAX_SERVERS;  // the names end here
    TryNext();
}

// Kept for later connections as well, where TellMachine sends it again.
void NetAuthOnMachine(std::span<const u8> data) {
    s_auth.machine.Assign(data);
    if (!NetAuthIsConnected()) return;
    MsgConnSend(MSG_CHANNEL_AUTH, s_auth.machine.Count(), s_auth.machine.Data());
    MsgConnFlush(MSG_CHANNEL_AUTH);
}

// Waits up to a second for the server to close the connection after the logout. The loop asks
// MsgConnIsClosedByServer because this thread handles no events meanwhile. Requests that are still
// in the list vanish with s_auth and get no event.
void NetAuthShutdown() {
    if (NetAuthIsConnected()) {
        constexpr u32 PATIENCE_MS = 1000;
        Send(AuthLogout{.isLast = 1});
        const u32 since = ExeTimeGetMs();
        while (!MsgConnIsClosedByServer(MSG_CHANNEL_AUTH) && ExeTimeGetMs() - since < PATIENCE_MS)
            ExeSleep(1);
    }
    MsgConnClose(MSG_CHANNEL_AUTH);
    s_auth = {};
}

// The same counter as in NetRequest, so that numbers from both places never meet in the list.
u32 NetNextNumber() {
    return ++s_auth.lastNumber;
}

bool NetIsRequestRunning(u32 request) {
    return std::ranges::find(s_auth.transactions, request, &NetTransaction::request) != s_auth.transactions.end();
}

// An answer of the wrong kind leaves the request in the list, where the right answer can still
// find it. NET_REQUEST_ANY skips that check.
NetTransaction NetTake(u32 number, u32 request) {
    const auto found = std::ranges::find(s_auth.transactions, number, &NetTransaction::number);
    if (found == s_auth.transactions.end()) return {};  // it was cancelled
    if (request != NET_REQUEST_ANY && found->request != request) {
        LogMsg(LOG_ERROR, "The account server answers request %u as if it were of kind %u", number, request);
        return {};
    }
    return Take(s_auth.transactions, number);
}

// The result overwrites the first four bytes of the record, so a record that goes with an event
// has to begin with a u32 for it. An event of 0 means that nobody is told.
void NetFinish(NetTransaction& transaction, u32 result) {
    if (!transaction.event) return;
    std::memcpy(transaction.record.Data(), &result, sizeof result);
    NetPost(static_cast<ENetEvent>(transaction.event), transaction.record.Data(), transaction.record.Count());
}

NetTransaction NetTakeKind(u32 request) {
    const auto found = std::ranges::find(s_auth.transactions, request, &NetTransaction::request);
    return found == s_auth.transactions.end() ? NetTransaction() : NetTake(found->number);
}

// Account creation and login stay in the list, as they don't depend on a login.
void NetEndRequests(u32 result) {
    EndAll(result, NeedsLogin);
}

void NetCancelRequests() {
    NetLoginCancel();
    EndAll(NET_CANCELLED);
}

// Unlike NetCancelRequests, this posts no events.
void NetForgetRequests() {
    s_auth.transactions.clear();
    s_auth.tooLate.clear();
}

void NetSendWaiting() {
    SendWaiting();
}

// The player hears of the cancellation at once. A change to the account that was already sent
// moves to tooLate, where OnResult finds it if the server reports success after all; one that was
// never sent is simply dropped. EndAll then ends what is left of the kind, for instance several
// friend updates.
void NetGameClientCancel(u32 request) {
    if (request == NET_REQUEST_LOGIN) NetLoginCancel();
    if (ChangesAccount(request)) {
        NetTransaction transaction = NetTakeKind(request);
        NetFinish(transaction, NET_CANCELLED);
        if (transaction.number && transaction.message.IsEmpty()) s_auth.tooLate.push_back(std::move(transaction));
    }
    EndAll(NET_CANCELLED, [request](u32 other) { return other == request; });
}

bool NetGameClientHasAuthConnection() {
    return NetAuthIsConnected();
}

// The territory is written in any case. The answer is NET_ERR_NO_SERVER without a connection, -1
// while the server hasn't named the territory, and 0 when it is known.
i32 NetGameClientGetAuthTerritory(i32* territory) {
    ASSERT(territory);
    *territory = s_auth.territory;
    if (!NetAuthIsConnected()) return NET_ERR_NO_SERVER;
    return s_auth.territory == TERRITORY_UNKNOWN ? -1 : 0;
}

// Kept even without a connection; OnOpened sends it then.
void NetGameClientSetLanguage(u32 language) {
    s_auth.language = language;
    if (NetAuthIsConnected() && language < LANGUAGES_OF_SERVER) Send(AuthLanguage{.language = language});
}

// Refusals don't come back as a return value but as the same event that an answer would cause, so
// callers have one path for both. The request is in the list before NetAuthConnect is called, so
// that a failure to connect ends it too.
void NetRequest(u32 request, std::span<const u8> message, u32 event, std::span<const u8> record) {
    NetTransaction transaction;
    transaction.number = ++s_auth.lastNumber;
    transaction.request = request;
    transaction.event = event;
    transaction.record.Assign(record);
    transaction.message.Assign(message);
    // The number goes into the second u32 of the message, at offset 4. A message that isn't empty
    // therefore needs at least 8 bytes, and callers can leave its transaction at 0.
    if (!message.empty()) std::memcpy(transaction.message.Data() + sizeof(u32), &transaction.number, sizeof(u32));
    if (!MayRunTwice(request) && NetIsRequestRunning(request)) {
        NetFinish(transaction, NET_ERR_TRANSACTION_IN_PROGRESS);
    } else if (NeedsLogin(request) && !NetLoginIsKnown()) {
        NetFinish(transaction, NET_ERR_LOGIN_AGAIN);
    } else {
        s_auth.transactions.push_back(std::move(transaction));
        NetAuthConnect();
        SendWaiting();
    }
}
