#pragma once
#include "Text/Lang.h"

// The licence agreements that players accept, by territory.

struct ConstEula {
    i32 territory;
    u32 version;                  // 0: there is none
    u32 files[LANG_RUSSIAN + 1];  // ids of plain texts, by language
};
const ConstEula& ConstEulaGet(i32 territory);
