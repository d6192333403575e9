#pragma once
#include <span>

#include "Base/Types.h"

// What a recording must not hold. It gets asterisks in its place, and its run plays back all the same, because nothing
// is sent to a server then.

void EventSetSecretInput(bool isSecret);  // what is typed from now on
// The procedure gets a copy of the data of each message, and hides what is secret there.
void EventSetSecretFilter(void (*filter)(u32 messageId, std::span<u8> data));
