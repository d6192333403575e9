/*
 * Gives the counts, picture files and prices for guilds and their capes. An emblem or shape out of
 * range falls back to number 0, whereas such a pattern gives no file.
 */
#include "Text/ConstGuild.h"

#include <array>

#include "Base/Assert.h"
#include "Text/ConstFile.h"

namespace {

// The last two emblems have files but are left out of the valid count.
constexpr u32 EMBLEMS = 174, VALID_EMBLEMS = EMBLEMS - 2;
constexpr u32 SHAPES = 9, PATTERNS = 32;

}  // namespace

u32 ConstGuildGetEmblemCount() {
    return EMBLEMS;
}

u32 ConstGuildGetValidEmblemCount() {
    return VALID_EMBLEMS;
}

u32 ConstGuildGetEmblemFileId(u32 emblem) {
    return FILE_GUILD_EMBLEMS + (emblem < EMBLEMS ? emblem : 0);
}

u32 ConstGuildGetPatternCount() {
    return SHAPES;
}

const ConstCapeFiles& ConstGuildGetCapeFiles(u32 shape) {
    static constexpr auto FILES = [] {
        std::array<ConstCapeFiles, SHAPES> files;
        for (u32 i = 0; i < SHAPES; ++i)
            files[i] = {FILE_CAPES + 2 * i, FILE_CAPES + 2 * i + 1};
        return files;
    }();
    return FILES[shape < SHAPES ? shape : 0];
}

u32 ConstGuildGetPatternVariantCount() {
    return PATTERNS;
}

u32 ConstGuildGetPatternFile(u32 pattern) {
    return pattern && pattern < PATTERNS ? FILE_CAPE_PATTERNS + pattern : 0;  // 0: a plain cape
}

u32 ConstGuildGetServicePrice(u32 service) {
    static constexpr u32 PRICES[GUILD_SERVICES] = {1000,   10000, 100000, 50000, 100000, 100000, 25000, 50000,
                                                   100000, 10000, 25000,  10000, 10000,  10000,  10000};
    ASSERT(service < GUILD_SERVICES);
    return PRICES[service];
}
