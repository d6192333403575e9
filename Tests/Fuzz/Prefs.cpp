#include "Settings/PrefInternal.h"

// Preferences that a server kept. The first byte chooses the account or the character.

extern "C" int LLVMFuzzerTestOneInput(const u8* bytes, std::size_t size) {
    static const bool s_isStarted = (PrefStartup(), true);
    if (!size || !s_isStarted) return 0;
    PrefBlobRead(*bytes & 1, {bytes + 1, size - 1});
    TArray<u8> blob;
    PrefBlobWrite(*bytes & 1, blob);  // whatever was read can be written
    return 0;
}
