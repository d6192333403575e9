#pragma once
#include <span>

#include "Text/ConstTxtEmb.h"

struct TxtEmb {
    u32 id;
    const char16_t* text;
};

// What a language says differently from English; empty for most.
std::span<const TxtEmb> TxtEmbGetTranslation(u32 language);
