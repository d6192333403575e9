#pragma once
#include "Text/Lang.h"

// Marked words in texts, such as "[nosep]", that change what stands beside them as a language wants it. A word
// is known by its StrHashI, without the brackets.

enum ETextFixup : u32 {
    TEXT_FIXUP_NUMBER = 4,  // changes the number behind it
    TEXT_FIXUP_ARTICLE = 5,
};
constexpr u32 TEXT_FIXUP_ANY_LANGUAGE = LANGUAGES;

enum ETextFixupPosition : u32 {
    TEXT_FIXUP_ALONE = 0,
    TEXT_FIXUP_BEFORE_PARAMETER = 1,
    TEXT_FIXUP_ANYWHERE = 2,
};

struct TextFixup {
    u32 language;
    u32 type;  // 0 to 6, see ETextFixup
    u32 hash;
    u32 position;
};
const TextFixup* TextFixupFind(u32 hash, u32 language, u32 position);  // null: the word is plain text
