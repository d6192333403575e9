#pragma once
#include "Base/Address.h"
#include "Event/Event.h"
#include "Net/NetEvent.h"

// What the parts of the network client share.

constexpr u32 NET_DEFAULT_PORT = 6112;

const ExeAddress* NetGetAuthServer();  // null: none was given

// The event context that hears of everything. It ends before the threads do that have something to tell: what comes
// too late is dropped. Any thread.
void NetSetContext(CEventContext* context);  // null at its end
bool NetPost(ENetEvent event, const void* record, u32 bytes);
void NetPostStreamReady(u32 fileId);
