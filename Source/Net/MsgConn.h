#pragma once
#include <span>

#include "Base/Address.h"
#include "Base/GameKey.h"

// The client's connections for messages, one for each channel. What comes in arrives as events, so that a recorded run
// plays back without a server. Only the thread of the client's event context calls.

enum EMsgConnMode : u32 {
    MSGCONN_MODE_CLOSED,
    MSGCONN_MODE_CONNECTING,  // until both sides have agreed on their keys
    MSGCONN_MODE_ENCRYPTED,
};
struct MsgConnHandlers {
    void (*opened)(u32 result);  // the end of the attempt; other than 0: there is no connection
    void (*lost)();              // only after a success
};

// In place of the channel's connection, if it has one, of which nothing more is heard.
void MsgConnOpen(u32 channel, u8 protocol, const ExeAddress& server, const GameKey& key,
                 const MsgConnHandlers& handlers);
void MsgConnClose(u32 channel);  // no handler is called
EMsgConnMode MsgConnGetMode(u32 channel);
const ExeAddress& MsgConnGetServer(u32 channel);  // the last one

// A message for a connection that isn't encrypted yet, or any more, is dropped. The others wait for a full packet or
// the flush.
void MsgConnSend(u32 channel, u32 bytes, const void* record);
template <class Record>
void MsgConnSend(u32 channel, const Record& record) {
    MsgConnSend(channel, sizeof record, &record);
}
void MsgConnFlush(u32 channel);
bool MsgConnIsClosedByServer(u32 channel);  // without waiting for its event

void MsgConnOnEvent(u32 messageId, std::span<const u8> data);  // NET_EVENT_RECEIVED and NET_EVENT_CONNECTION

// For tests: sees every message that the client sends, also when there is no connection to take it.
using MsgWatcher = void (*)(u32 channel, const void* record, u32 bytes);
void MsgSetWatcher(MsgWatcher watcher);  // null: nobody
