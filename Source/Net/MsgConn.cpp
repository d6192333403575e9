#include "Net/MsgConn.h"

#include "Net/Msg/MsgChannel.h"
#include "Net/NetGame.h"

static MsgWatcher s_watcher = nullptr;

void MsgSetWatcher(MsgWatcher watcher) {
    s_watcher = watcher;
}

void GcSendMessage(u32 bytes, const void* record) {
    if (s_watcher) s_watcher(MSG_CHANNEL_GAME, record, bytes);
}
