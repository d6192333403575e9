#pragma once
#include <string>
#include <string_view>

#include "Base/Types.h"

// Requests to a web service, each on a thread of its own. The certificate of a server is always checked, and nobody is
// sent on to another address.

struct PlatHttp;
// Called once, on the request's thread, with the status of the answer; 0: there is none.
using PlatHttpProc = void (*)(void* argument, u32 status, std::string_view body);

// The body and what the service answers may be secret: both are wiped. Null when the request can't be made at all.
PlatHttp* PlatHttpPost(const char* url, const char* contentType, std::string body, u32 timeoutMs, PlatHttpProc proc,
                       void* argument);
void PlatHttpClose(PlatHttp* http);  // after the call or before: then it doesn't come any more
