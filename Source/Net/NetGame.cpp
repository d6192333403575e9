/*
 * Gets the player into a game and looks after the connection to its server. The account server
 * grants a game with an address and a key, and GcConnect opens the connection with them. From then
 * on a chain of timers sends pings, and the answers feed the figures that the interface asks for.
 * s_game holds the state of one connection: it is cleared before each attempt and after each
 * reported loss, so a reason for the loss must be read before that.
 */
#include "Net/NetGame.h"

#include <algorithm>

#include "Base/Time.h"
#include "Net/AuthWire.h"
#include "Net/GameWire.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/Msg/MsgConnect.h"
#include "Net/MsgConn.h"
#include "Net/NetInternal.h"
#include "Net/NetLogin.h"

namespace {

constexpr u32 SAMPLES = 10;
constexpr u32 MAX_PING_MS = 5000;
constexpr u32 PING_INTERVAL_MS = 1000;

struct Game {
    // NetGameClientGameLeave changes it to NET_CANCELLED, by which OnLost and OnEnd know that the
    // player left first.
    u32 lossReason = NET_ERR_NO_SERVER;  // when the connection ends from now on
    u32 lastFlush = 0;
    u32 pings[SAMPLES] = {};  // 0: none yet
    // Also gives the place in the ring: the twelfth sample is stored while this is 11 and
    // overwrites slot 1.
    u32 pingCount = 0;        // ever
    u32 openPings = 0;        // since the latest answer
    GameServerLoad load = {};
};
Game s_game;

// ---- The connection ----

void OnPingIsDue(const EventTimer&) {
    // Returning without a new timer ends the chain once the connection is gone.
    if (MsgConnGetMode(MSG_CHANNEL_GAME) != MSGCONN_MODE_ENCRYPTED) return;
    MsgConnSend(MSG_CHANNEL_GAME, GamePing{.timeMs = TimeGetMs()});
    ++s_game.openPings;
    EventTimerCreate(PING_INTERVAL_MS / 1000.0f, OnPingIsDue, nullptr);
}

void OnOpened(u32 result) {
    const NetGameConnected record{result, MsgConnGetServer(MSG_CHANNEL_GAME), 0};
    NetPost(NET_EVENT_GAME_CONNECTED, &record, sizeof record);
    if (result) return;
    // A timer left from the last connection would find the new one encrypted and go on, and two
    // chains would ping side by side.
    EventTimerCancel(OnPingIsDue, nullptr);  // that of the connection before this one
    EventTimerCreate(0, OnPingIsDue, nullptr);
}

void PostLoss(u32 reason) {
    const NetGameLost record{reason};
    NetPost(NET_EVENT_GAME_LOST, &record, sizeof record);
    s_game = {};
}

void OnLost() {
    PostLoss(s_game.lossReason);
}

// Ends the connection from this side and posts the event that is owed: an attempt ends as a failed
// NET_EVENT_GAME_CONNECTED, an established connection as NET_EVENT_GAME_LOST. In other modes
// nothing is posted.
void Close(u32 reason) {
    // Read before closing, since it decides below which event is due.
    const EMsgConnMode mode = MsgConnGetMode(MSG_CHANNEL_GAME);
    MsgConnFlush(MSG_CHANNEL_GAME);
    MsgConnClose(MSG_CHANNEL_GAME);
    if (mode == MSGCONN_MODE_CONNECTING) OnOpened(reason);
    if (mode == MSGCONN_MODE_ENCRYPTED) PostLoss(reason);
}

void OnPong(const GamePong& message) {
    // The pong brings back the time of its ping. The unsigned difference holds when the clock
    // wraps: 0x10 - 0xFFFFFFF0 is 32 ms.
    const u32 ms = TimeGetMs() - message.timeMs;
    // A slower answer is left out of the samples, yet still clears openPings below, as the server
    // is alive.
    if (ms <= MAX_PING_MS) s_game.pings[s_game.pingCount++ % SAMPLES] = ms;
    s_game.openPings = 0;
}

void OnLoad(const GameServerLoad& message) {
    s_game.load = message;
}

// Behind it the server takes the player's world away, of which the client still has something to tell.
void OnEnd(const GameEnd& message) {
    // When the player left first, the server's own reason is replaced by NET_CANCELLED.
    const bool wasPlayerFirst = s_game.lossReason == NET_CANCELLED;
    Close(wasPlayerFirst ? u32{NET_CANCELLED} : message.reason);
}

const CMsgModule s_gameMessages(MSG_CHANNEL_GAME, {MsgSend<GamePing>()},
                                {MsgReceive<OnPong>(), MsgReceive<OnLoad>(), MsgReceive<OnEnd>()});

// ---- What the account server knows of games ----

void OnGranted(const AuthGameGranted& message) {
    NetTransaction request = NetTake(message.transaction, NET_REQUEST_GAME);
    if (!request.number) return;  // the player has thought better of it
    if (!message.result) {
        NetGameGranted& record = request.Get<NetGameGranted>();
        // The account server's address is the default: host 0 in the message keeps it, and only
        // the port is taken from the message.
        record.server = MsgConnGetServer(MSG_CHANNEL_AUTH);
        if (message.host) record.server.host = __builtin_bswap32(message.host);
        ExeAddrSetPort(message.port, &record.server);
        record.key = message.key;
        record.mapId = message.mapId;
        // Comes before NetFinish, so that the client's state is up to date when the event is told.
        NetLoginSetDistrict(message.territory);
    }
    NetFinish(request, message.result);
}

void OnCounts(const AuthDistrictCounts& message) {
    NetTransaction request = NetTake(message.transaction, NET_REQUEST_DISTRICT_COUNTS);
    if (!request.number) return;
    std::copy_n(message.counts, message.count, request.Get<NetDistrictCounts>().counts);
    NetFinish(request, message.result);
}

const CMsgModule s_authMessages(MSG_CHANNEL_AUTH,
                                {MsgSend<AuthGameRequest>(), MsgSend<AuthGameCancel>(), MsgSend<AuthGameLeave>(),
                                 MsgSend<AuthDistrictQuery>()},
                                {MsgReceive<OnGranted>(), MsgReceive<OnCounts>()});

}  // namespace

// Closes without Close and so posts no event from here.
void NetGameReset() {
    MsgConnClose(MSG_CHANNEL_GAME);
    s_game = {};
}

// ---- Messages ----

void GcSendMessage(u32 bytes, const void* record) {
    MsgConnSend(MSG_CHANNEL_GAME, bytes, record);
}

void GcFlushMessages(u32 intervalMs) {
    constexpr u32 MAX_INTERVAL_MS = 1000;  // whatever the server would like
    // Caps the interval: 3000 becomes 1000, 50 stays 50. Messages to the account server are
    // flushed with each call regardless.
    MsgConnFlush(MSG_CHANNEL_AUTH);
    const u32 now = TimeGetMs();
    if (now - s_game.lastFlush < std::min(intervalMs, MAX_INTERVAL_MS)) return;
    s_game.lastFlush = now;
    MsgConnFlush(MSG_CHANNEL_GAME);
}

// ---- Getting into a game ----

void NetGameClientGameRequest(const NetGameRequest& request) {
    const AuthGameRequest message{.transaction = 0,
                                  .kind = request.kind,
                                  .key = request.key,
                                  .mapId = request.mapId,
                                  .territory = request.territory,
                                  .district = request.district,
                                  .language = request.language,
                                  .flag = request.flag,
                                  .textLanguage = request.textLanguage,
                                  .audioLanguage = request.audioLanguage};
    NetGameGranted record{};
    record.mapId = request.mapId;
    NetRequest(NET_REQUEST_GAME, message, NET_EVENT_GAME_GRANTED, record);
}

void NetGameClientGameCancel() {
    NetTransaction request = NetTakeKind(NET_REQUEST_GAME);
    if (!request.number) return;
    // A message still waiting here was never sent, so the server has nothing to withdraw. Either
    // way the request is taken out, and a late grant finds none in OnGranted.
    if (request.message.IsEmpty()) {  // it was sent
        MsgConnSend(MSG_CHANNEL_AUTH, AuthGameCancel{.transaction = request.number});
        MsgConnFlush(MSG_CHANNEL_AUTH);
    }
    NetFinish(request, NET_CANCELLED);
}

void NetGameClientGameLeave() {
    // The connection isn't closed here; this only settles which reason its end will report.
    s_game.lossReason = NET_CANCELLED;
    MsgConnSend(MSG_CHANNEL_AUTH, AuthGameLeave());
    MsgConnFlush(MSG_CHANNEL_AUTH);
}

void GcConnect(const ExeAddress& server, std::span<const u8> connectData) {
    GameKey key;
    ASSERT(connectData.size() == sizeof key);
    // Copied because the bytes of a span needn't be aligned for a GameKey.
    std::memcpy(&key, connectData.data(), sizeof key);
    // Clears what the last game left, above all a NET_CANCELLED from leaving it.
    s_game = {};
    MsgConnOpen(MSG_CHANNEL_GAME, CONNECT_GAME, server, key, {OnOpened, OnLost});
}

void GcDisconnect() {
    Close(NET_CANCELLED);
}

void GcSuspendConnections() {
    Close(NET_ERR_NO_SERVER);
}

// ---- How the connection does ----

void NetGameClientQueryDistrictCounts(u32 districtKind, u32 mapId, i32 territory) {
    const AuthDistrictQuery message{
        .transaction = 0, .districtKind = districtKind, .mapId = mapId, .territory = territory};
    // The record keeps map and territory as asked, so the event tells what its counts belong to;
    // OnCounts adds the numbers.
    NetRequest(NET_REQUEST_DISTRICT_COUNTS, message, NET_EVENT_DISTRICT_COUNTS,
               NetDistrictCounts{0, mapId, territory, {}});
}

void NetGetPing(u32* latest, u32* average) {
    ASSERT(latest && average);
    *latest = s_game.pingCount ? s_game.pings[(s_game.pingCount - 1) % SAMPLES] : 0;
    // Lets the figure grow while the server is silent: with four pings open the oldest has waited
    // about three intervals, so at least 3000 ms is shown. A single open ping adds nothing.
    if (s_game.openPings) *latest = std::max(*latest, (s_game.openPings - 1) * PING_INTERVAL_MS);
    u32 sum = 0, count = 0;
    for (const u32 ping : s_game.pings) {
        sum += ping;
        // Empty slots don't count: 40, 60 and eight zeros give 100 / 2 = 50.
        count += ping != 0;
    }
    *average = count ? sum / count : 0;
}

// Gives what the server last reported, or zeros before its first report and after a loss.
void NetGetServerContextCpu(f32* processorShare, f32* ticksPerSecond) {
    ASSERT(processorShare && ticksPerSecond);
    *processorShare = s_game.load.processorShare;
    *ticksPerSecond = s_game.load.ticksPerSecond;
}
