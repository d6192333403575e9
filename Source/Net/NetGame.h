#pragma once
#include <span>

#include "Base/Address.h"
#include "Base/GameKey.h"
#include "Net/NetConst.h"

// The way to a game server, and the conversation with it. What it says reaches the handlers that modules register for
// their messages (Net/Msg/MsgChannel.h). Only the thread of the client's event context calls.

// ---- Messages ----
// The record of a message that a module has registered, as Net/Msg/MsgField.h describes it:
//
//   GcSendMessage(AgentWalk{.direction = direction});
//
// Without a connection it is dropped. What is sent waits for the next flush, or until a packet is full.
void GcSendMessage(u32 bytes, const void* record);
template <class Record>
void GcSendMessage(const Record& record) {
    GcSendMessage(sizeof record, &record);
}
void GcFlushMessages(u32 intervalMs);  // with each frame; writes when the interval has passed

// ---- Getting into a game ----
constexpr i32 NET_GAME_OWN_TERRITORY = -3;
struct NetGameRequest {
    u32 kind = NET_GAME_BY_KEY;
    GameKey key = {};
    u32 mapId = 0;
    i32 territory = NET_GAME_OWN_TERRITORY;
    u32 district = 0;
    i32 language = -1;  // the server chooses
    u32 flag = 0;       // of the map's category, or an option of the character creation
    u32 textLanguage = 0;
    u32 audioLanguage = 0;
};
void NetGameClientGameRequest(const NetGameRequest& request);  // NET_EVENT_GAME_GRANTED
void NetGameClientGameCancel();                                // withdraws it; the event says NET_CANCELLED
void NetGameClientGameLeave();                                 // gives up the game that was granted

// NET_EVENT_GAME_CONNECTED tells the end of the attempt, NET_EVENT_GAME_LOST that of the connection. Both come with a
// later tick, never within the call. The connect data is the key of the granted game.
void GcConnect(const ExeAddress& server, std::span<const u8> connectData);
void GcDisconnect();
void GcSuspendConnections();  // closes it as a broken connection would, so that the player may come back

// ---- How the connection does ----
// How many districts a map has: NET_EVENT_DISTRICT_COUNTS.
void NetGameClientQueryDistrictCounts(u32 districtKind, u32 mapId, i32 territory);
void NetGetPing(u32* latest, u32* average);  // milliseconds; 0 when nothing is known
void NetGetServerContextCpu(f32* processorShare, f32* ticksPerSecond);
u32 MsgPerfGetRate(u32 counter);  // bytes per second: 0 received, 1 sent
