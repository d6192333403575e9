/*
 * Loads bytes as a string file and reads each unit of the strings 0 to 1099.
 */
#include "Text/TextFile.h"

// String files, which are downloaded.

extern "C" int LLVMFuzzerTestOneInput(const u8* bytes, std::size_t size) {
    CTextFile file;
    u32 sum = 0;
    if (file.Load({bytes, size})) {
        for (u32 index = 0; index < 1100; ++index)
            for (const char16_t unit : file.Get(index))
                sum += unit;
    }
    return static_cast<int>(sum & 0);
}
