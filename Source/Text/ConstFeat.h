#pragma once
#include "Text/TextId.h"

// What lists of the best there are. Their entries come from the server.

constexpr u32 FEATS = 13;  // also: none

struct FeatRow {
    u32 description = TEXT_UNKNOWN;  // string id
};
const FeatRow& ConstFeatGet(u32 feat);
