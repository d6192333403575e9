#pragma once
#include "Base/Types.h"

// Who made the game, by campaign.

struct CreditsRow {
    u32 chapter;
    u32 title, subtitle;     // string ids, or TEXT_NONE
    u32 names, pairedNames;  // the same: one text with ';' between the names; the paired ones stand in two columns
};
// From 0 on; null behind the last of the chapter.
const CreditsRow* CreditsGetEntry(u32 chapter, u32* iterator);
