#pragma once
#include "Base/Types.h"

// The program's conversations with its servers, from start to end. What can be said stands in its own headers:
// NetLogin.h, NetCharacter.h, NetGame.h, NetFriend.h and NetShop.h. Unless said otherwise, only the thread of the
// client's event context calls. Results come as events (NetEvent.h).

// The address that was given with "authsrv": "127.0.0.1" or "10.0.0.1:6112". All servers are looked for there. Before
// any event context exists. False when it is none.
bool NetSetAuthServer(const char16_t* address);
bool NetClientStart();     // false: the game can't run
void NetClientShutdown();  // also without a start; from then on no event follows

bool GcPlatformIsSteamDeck();  // the program was started from a small computer that is held in both hands
