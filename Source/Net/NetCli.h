#pragma once
#include "Base/Types.h"

// The program's conversations with its servers, and what they say about the account. Unless said otherwise, only
// the thread of the client's event context calls. Results come as events (Net/NetEvent.h).

// ---- Start and end ----
// The address that was given with "authsrv": "127.0.0.1" or "10.0.0.1:6112". All servers are looked for there. Before
// any event context exists. False when it is none.
bool NetSetAuthServer(const char16_t* address);
bool NetClientStart();     // false: the game can't run
void NetClientShutdown();  // also without a start; from then on no event follows

// ---- The account ----
i32 NetGameClientGetHomeTerritory();  // TERRITORY_UNKNOWN before the login
i32 NetGameClientGetTerritory();      // of the district; TERRITORIES when it has none yet

// ---- The platform that the program was started from ----
bool GcPlatformIsSteamDeck();
