#pragma once
#include "Base/Array.h"

// A set of small numbers, one bit each. Bits beyond the stored words read as clear, and trailing zero
// words are dropped, so that equal sets have equal words.
//
//   for (u32 bit = set.First(); bit != BIT_NONE; bit = set.Next(bit)) ...

constexpr u32 BIT_NONE = 0xFFFFFFFF;

class CBitArray {
public:
    u32 Bytes() const { return m_words.Count() * sizeof(u32); }
    std::span<const u32> Words() const { return m_words.Span(); }
    bool IsSet(u32 bit) const { return bit / 32 < m_words.Count() && m_words[bit / 32] >> bit % 32 & 1; }
    u32 First() const { return FindNextSet(0, 0xFFFFFFFF); }
    u32 Next(u32 bit) const { return FindNextSet(bit / 32, 0xFFFFFFFE << bit % 32); }

    void SetBit(u32 bit);
    void ClearBit(u32 bit);
    void SetBits(u32 bitIndex, u32 bitCount, u32 value);  // 1 to 32 bits, which the value must fit
    void SetBytes(std::span<const u8> data);              // the whole content
    void Or(const CBitArray& other);
    void Trim(u32 count);  // keeps at most `count` words
    void Clear() { m_words.Clear(); }

    // The lowest bit from a word on; `firstWordMask` picks the bits of that word. BIT_NONE when there is
    // none in the stored words.
    u32 FindNextSet(u32 wordIndex, u32 firstWordMask) const { return Find(wordIndex, firstWordMask, 0); }
    u32 FindNextClear(u32 wordIndex, u32 firstWordMask) const { return Find(wordIndex, firstWordMask, 0xFFFFFFFF); }

private:
    u32 Find(u32 wordIndex, u32 mask, u32 invert) const;
    void Grow(u32 words) {
        if (words > m_words.Count()) m_words.SetCountZeroed(words);
    }

    TArray<u32> m_words;
};
