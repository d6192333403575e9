#pragma once
#include "Base/Types.h"

// For tests: sees every message that the client sends, also when there is no connection to take it.
using MsgWatcher = void (*)(u32 channel, const void* record, u32 bytes);
void MsgSetWatcher(MsgWatcher watcher);  // null: nobody
