/*
 * Changes and searches a set of bits kept in 32-bit words. Writers first grow the array to cover
 * the words they touch, and those that may leave zero words at the end trim it again. The searches
 * for set and for clear bits share one loop.
 */
#include "Base/BitArray.h"

#include "Base/Math.h"

void CBitArray::SetBit(u32 bit) {
    Grow(bit / 32 + 1);
    m_words[bit / 32] |= 1u << bit % 32;
}

void CBitArray::ClearBit(u32 bit) {
    if (!IsSet(bit)) return;
    m_words[bit / 32] &= ~(1u << bit % 32);
    Trim(m_words.Count());
}

void CBitArray::SetBits(u32 bitIndex, u32 count, u32 value) {
    ASSERT(count >= 1 && count <= 32);
    ASSERT((count == 8 * sizeof(value)) || !(value >> count));
    // Writing 11 into bits 30 to 33 spans two words: the low halves of mask and bits are both
    // 0xC0000000, and their high halves, 3 and 2, go to the next word, which Grow has already
    // counted.
    const u32 word = bitIndex / 32;
    const u32 shift = bitIndex % 32;
    Grow((bitIndex + count - 1) / 32 + 1);
    const u64 mask = u64{MathBitMaskCreate(count)} << shift;
    const u64 bits = u64{value} << shift;
    m_words[word] = (m_words[word] & ~static_cast<u32>(mask)) | static_cast<u32>(bits);
    if (mask >> 32)
        m_words[word + 1] = (m_words[word + 1] & ~static_cast<u32>(mask >> 32)) | static_cast<u32>(bits >> 32);
    Trim(m_words.Count());
}

void CBitArray::SetBytes(std::span<const u8> data) {
    const u32 words = static_cast<u32>((data.size() + 3) / 4);
    m_words.Truncate(0);
    m_words.SetCountZeroed(words);
    if (words) std::memcpy(m_words.Data(), data.data(), data.size());
    Trim(words);
}

void CBitArray::Or(const CBitArray& other) {
    Grow(other.m_words.Count());
    for (u32 i = 0; i < other.m_words.Count(); ++i)
        m_words[i] |= other.m_words[i];
}

void CBitArray::Trim(u32 count) {
    ASSERT(count <= m_words.Count());
    while (count && !m_words[count - 1])
        --count;
    m_words.Truncate(count);
}

u32 CBitArray::Find(u32 wordIndex, u32 mask, u32 invert) const {
    // With invert all ones, clear bits show up as set. The caller's mask holds for the first word
    // only.
    for (; wordIndex < m_words.Count(); ++wordIndex, mask = 0xFFFFFFFF)
        if (const u32 bits = (m_words[wordIndex] ^ invert) & mask) return wordIndex * 32 + MathLowBitPos(bits);
    return BIT_NONE;
}
