#include "Base/Address.h"

#include <string>

// The text of a network address is read, written and read again.

extern "C" int LLVMFuzzerTestOneInput(const u8* bytes, std::size_t size) {
    const std::u16string text(bytes, bytes + size);
    ExeAddress address, again;
    if (!ExeAddrFromString(&address, text.c_str(), 6112)) return 0;
    char16_t written[32];
    ExeAddrToString(address, written, arrsize(written), EXE_ADDR_HOST_AND_PORT);
    if (!ExeAddrFromString(&again, written, 1) || ExeAddrCompare(address, again)) __builtin_trap();
    return 0;
}
