#pragma once
#include "Base/Address.h"
#include "Platform/PlatCurve.h"

// By which the client knows a server, before it says anything: nobody else has the secret that belongs to the server's
// public key. That of the site's servers is built in (Base/Sites.h). The realm of this machine has made its secret
// itself, in a file that only this player can read.

[[nodiscard]] bool ServerKeyFind(const ExeAddress& server,
                                 PlatCurveKey* publicKey);  // false: nobody could tell it from others
bool ServerKeyIsLocal(const ExeAddress& server);            // it is on this machine

// The secret of this user's realm, which makes it when there is none.
[[nodiscard]] bool ServerKeyGetSecret(PlatCurveKey* secret, bool create);
