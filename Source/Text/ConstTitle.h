#pragma once
#include "Base/Types.h"

// Titles that a character can earn. Their tiers come from the server.

constexpr u32 TITLES = 48;  // also: none

struct TitleRow {
    u32 name;  // string id
};
const TitleRow& ConstTitleGetData(u32 title);
