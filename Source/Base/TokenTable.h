#pragma once
#include "Base/Array.h"

// Keywords and their values. Upper and lower case are alike for ASCII letters. The texts must outlive the
// table.
//
//   constexpr CTokenTable::Token TAGS[] = {{u"<brx", 1}, {u"<br", 2}};
//   static const CTokenTable s_tags(TAGS);

class CTokenTable {
public:
    struct Token {
        const char16_t* text;
        i32 value;
    };
    explicit CTokenTable(std::span<const Token> tokens);

    // The token that the text begins with; of several the first in the table. The cursor moves behind it.
    bool ParseToken(const char16_t** cursor, i32* value) const;
    bool Find(const char16_t* text, i32* value) const;  // the whole text; without a token the value is -1
    const char16_t* GetText(i32 value) const;           // null when no token has it

private:
    struct Entry {
        const char16_t* text;
        i32 value;
        u32 hash;  // of the first m_hashLength characters
        u32 length;
    };
    template <class Matches>
    const Entry* Search(const char16_t* text, const Matches& matches) const;

    u32 m_hashLength;  // of the shortest token
    u32 m_mask;
    TArray<Entry> m_entries;
    TArray<Token> m_byValue;
};
