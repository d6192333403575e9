/*
 * Finds the public key by which a server is known: for one on this machine it is reckoned from the
 * secret of the user's realm, for any other it is read from hex digits built into the program.
 */
#include "Net/Msg/ServerKey.h"

#include "Base/Log.h"
#include "Base/Sites.h"
#include "Base/Str.h"
#include "Platform/PlatStore.h"

bool ServerKeyIsLocal(const ExeAddress& server) {
    // The lowest byte of the host is the first number of the address, as in 127.0.0.1.
    constexpr u8 LOCAL_NET = 127;
    return static_cast<u8>(server.host) == LOCAL_NET;
}

bool ServerKeyFind(const ExeAddress& server, PlatCurveKey* publicKey) {
    if (ServerKeyIsLocal(server)) {
        PlatCurveKey secret;
        if (ServerKeyGetSecret(&secret, false)) {
            *publicKey = PlatCurveGetPublic(secret);
            return true;
        }
        LogMsg(LOG_ERROR, "This user has no realm on this machine");
        return false;
    }
    const char* digits = SITE_SERVER_KEY;
    if (StrParseHex(&digits, sizeof *publicKey, publicKey->data(), nullptr)) return true;
    LogMsg(LOG_ERROR, "The program doesn't know the key of its servers");
    return false;
}

// ProgramSign.cpp signs with this secret, too, so a new one also makes the realm's older
// signatures invalid.
bool ServerKeyGetSecret(PlatCurveKey* secret, bool create) {
    return PlatUserKeyGet("Realm", *secret, create);
}
