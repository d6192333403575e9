#pragma once
#include "Base/Array.h"
#include "Base/Compress/CmpIo.h"

// Huffman codes as the compressor stores them: one table before each block, which gives the length of
// every symbol's code. Among codes of one length the smaller symbol has the larger value; the first
// symbol of the shortest length is all ones. So the symbols, taken by (length, symbol), fill the space of
// codes from its top downwards without a gap.

constexpr u32 HUFF_MAX_BITS = 31;
constexpr u32 HUFF_MAX_SYMBOLS = 320;
constexpr u32 HUFF_NO_SYMBOL = 0xFFFFFFFF;

struct HuffCode {
    u32 bitCount;
    u32 value;
};

class CHuffEncoder {
public:
    // Makes the best code for symbols that occur so often, and writes its table.
    CHuffEncoder(std::span<const u32> frequencies, CCmpBitWriter& writer);
    void WriteSymbol(CCmpBitWriter& writer, u32 symbol) const {
        const HuffCode& code = m_codes[symbol];
        writer.Write(code.value, code.bitCount);
    }

private:
    TArray<HuffCode> m_codes;
};

class CHuffDecoder {
public:
    // False for a table that no compressor writes.
    bool ReadTable(CCmpBitReader& reader, u32 alphabetSize);

    // HUFF_NO_SYMBOL for bits that are no code.
    u32 Decode(CCmpBitReader& reader) const {
        u32 bitCount;
        const u32 symbol = Find(reader.Peek(), &bitCount);
        if (symbol != HUFF_NO_SYMBOL) reader.Skip(bitCount);
        return symbol;
    }
    u32 Find(u32 bits, u32* bitCount) const;

    // For look-up tables that are indexed by the next `tableBits` bits. Calls visit(symbol, length of the
    // code, first index, number of indices) for every code that fits, from the end of the table downwards
    // without a gap, and answers the lowest first index.
    template <class Visit>
    u32 VisitCodes(u32 tableBits, Visit visit) const {
        u32 first = 1u << tableBits;
        u32 index = 0;
        for (u32 length = 0; length <= tableBits; ++length) {
            const u32 count = 1u << (tableBits - length);
            for (; index < m_end[length]; ++index)
                visit(u32{m_symbols[index]}, length, first -= count, count);
        }
        return first;
    }

private:
    // m_symbols is ordered by (length, symbol). Those of length L end at m_end[L], and all codes up to
    // that length are at least m_smallest[L], when they stand at the top of 32 bits.
    u16 m_symbols[HUFF_MAX_SYMBOLS];
    u16 m_end[HUFF_MAX_BITS + 1];
    u64 m_smallest[HUFF_MAX_BITS + 1];
};
