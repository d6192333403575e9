#pragma once
#include "Base/Types.h"

// What the capes of guilds are made of: a shape, a pattern on it and an emblem. Files are pictures of the archive; what
// is out of range looks like the first.

u32 ConstGuildGetEmblemCount();
u32 ConstGuildGetValidEmblemCount();  // those that can be chosen
u32 ConstGuildGetEmblemFileId(u32 emblem);

struct ConstCapeFiles {
    u32 background;
    u32 trim;
};
u32 ConstGuildGetPatternCount();  // shapes
const ConstCapeFiles& ConstGuildGetCapeFiles(u32 shape);
u32 ConstGuildGetPatternVariantCount();     // patterns
u32 ConstGuildGetPatternFile(u32 pattern);  // 0 none

// What guilds can buy besides; number 0 isn't for sale.
constexpr u32 GUILD_SERVICES = 15;
u32 ConstGuildGetServicePrice(u32 service);
