/*
 * Keeps the tokens in two open-addressed hash tables of equal size, one keyed by text and one by
 * value. The constructor fills both in the order given, and lookups probe forward until a match or
 * an empty slot. Nothing is removed later, so of several matches the one given first is found
 * first.
 */
#include "Base/TokenTable.h"

#include <bit>

#include "Base/Str.h"

CTokenTable::CTokenTable(std::span<const Token> tokens) {
    const u32 count = static_cast<u32>(tokens.size());
    ASSERT(count);
    // Hashing no more than the shortest token's length lets ParseToken hash a text without knowing
    // where its token ends. With "<brx" and "<br" the length is 3, so both share a hash and the
    // earlier match wins.
    m_hashLength = STR_ALL;
    for (const Token& token : tokens)
        m_hashLength = std::min(m_hashLength, StrLen(token.text));
    ASSERT(m_hashLength);

    // At least half of the slots stay empty, which is what ends every probe. Three tokens get
    // bit_ceil(6) = 8 slots and a mask of 7.
    const u32 slots = std::bit_ceil(2 * count);
    m_mask = slots - 1;
    m_entries.SetCount(slots);
    m_byValue.SetCount(slots);
    std::fill(m_entries.begin(), m_entries.end(), Entry{});
    std::fill(m_byValue.begin(), m_byValue.end(), Token{});
    for (const Token& token : tokens) {
        const u32 hash = StrHashI(token.text, m_hashLength);
        u32 index = hash & m_mask;
        while (m_entries[index].text)
            index = (index + 1) & m_mask;
        m_entries[index] = {token.text, token.value, hash, StrLen(token.text)};
        index = static_cast<u32>(token.value) & m_mask;
        while (m_byValue[index].text)
            index = (index + 1) & m_mask;
        m_byValue[index] = token;
    }
}

template <class Matches>
const CTokenTable::Entry* CTokenTable::Search(const char16_t* text, const Matches& matches) const {
    const u32 hash = StrHashI(text, m_hashLength);
    for (u32 index = hash & m_mask; m_entries[index].text; index = (index + 1) & m_mask)
        if (m_entries[index].hash == hash && matches(m_entries[index])) return &m_entries[index];
    return nullptr;
}

bool CTokenTable::ParseToken(const char16_t** cursor, i32* value) const {
    // Compares the token's own length alone, since the text may run on behind it.
    const Entry* entry = Search(*cursor, [&](const Entry& e) { return !StrCmpI(*cursor, e.text, e.length); });
    *value = entry ? entry->value : -1;
    if (entry) *cursor += entry->length;
    return entry;
}

bool CTokenTable::Find(const char16_t* text, i32* value) const {
    const Entry* entry = Search(text, [&](const Entry& e) { return !StrCmpI(text, e.text); });
    *value = entry ? entry->value : -1;
    return entry;
}

const char16_t* CTokenTable::GetText(i32 value) const {
    u32 index = static_cast<u32>(value) & m_mask;
    while (m_byValue[index].text && m_byValue[index].value != value)
        index = (index + 1) & m_mask;
    return m_byValue[index].text;
}
