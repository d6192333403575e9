/*
 * Builds Huffman codes, writes them as lists of code lengths and reads them back. Only the lengths
 * travel: both sides number the codes by the same rule, where shorter codes stand above longer
 * ones and, within a length, values fall as symbols rise. The lengths are packed as runs in a
 * fixed code, which MakeEntryCode lays out at compile time by that rule. CHuffEncoder gets its
 * lengths from CountLengths; ReadTable checks what it reads and sets up the limits that Find
 * searches.
 */
#include "Base/Compress/CmpHuff.h"

#include <array>

namespace {

// Codes grow this long only if the frequencies rise like the Fibonacci numbers, and a total that
// fits into u32 ends that before 48 bits.
constexpr u32 MAX_POSSIBLE_BITS = 48;
constexpr u32 MAX_RUN = 8;

// ---- The fixed code of the table entries ----
// An entry stands for a run of up to 8 neighbouring symbols with codes of one length:
// 32 * (run - 1) + length. Lengths above 17 have codes of 16 bits.
constexpr u8 ENTRY_CODE_LENGTHS[MAX_RUN][18] = {
    {4, 10, 10, 7, 6, 6, 5, 4, 3, 3, 3, 4, 4, 7, 11, 15, 15, 15},
    {6, 16, 13, 9, 8, 7, 7, 7, 6, 5, 5, 6, 6, 10, 13, 16, 16, 16},
    {6, 16, 16, 10, 10, 10, 9, 8, 7, 7, 6, 8, 8, 11, 14, 16, 16, 16},
    {9, 16, 16, 9, 11, 10, 10, 9, 9, 8, 8, 11, 11, 14, 16, 16, 16, 16},
    {10, 16, 16, 12, 11, 11, 12, 10, 9, 9, 10, 11, 13, 15, 16, 16, 16, 16},
    {9, 16, 16, 16, 11, 11, 12, 12, 10, 10, 11, 15, 15, 16, 16, 16, 16, 16},
    {10, 16, 16, 16, 13, 16, 14, 12, 11, 10, 12, 16, 15, 16, 16, 16, 16, 16},
    {5, 16, 16, 16, 13, 11, 13, 12, 9, 10, 15, 16, 14, 16, 16, 16, 16, 16},
};
constexpr u32 ENTRY_MAX_BITS = 16;
constexpr u32 ENTRY_LOOKUP_BITS = 10;

struct EntryCode {
    std::array<HuffCode, 256> codes{};
    std::array<u8, 256> entries{};              // ordered by (length of the code, entry)
    std::array<u16, ENTRY_MAX_BITS + 1> end{};  // as in CHuffDecoder, in 16 bits
    std::array<u32, ENTRY_MAX_BITS + 1> smallest{};
    std::array<u16, 1 << ENTRY_LOOKUP_BITS> lookup{};  // length of the code << 8 | entry; 0: a longer code
};

constexpr EntryCode MakeEntryCode() {
    EntryCode code;
    u32 count = 0;
    u32 smallest = 1 << ENTRY_MAX_BITS;
    for (u32 length = 1; length <= ENTRY_MAX_BITS; ++length) {
        for (u32 entry = 0; entry < 256; ++entry) {
            const u32 column = entry % 32;
            if ((column < 18 ? ENTRY_CODE_LENGTHS[entry / 32][column] : 16) != length) continue;
            // Codes are dealt from the top down, each taking its share of the 65536 patterns of 16
            // bits. Entry 8, the first of length 3, gets 57344 to 65535: code 111, with 128 lookup
            // slots from 896 on. Entry 9 follows with 110.
            smallest -= 1 << (ENTRY_MAX_BITS - length);
            code.codes[entry] = {length, smallest >> (ENTRY_MAX_BITS - length)};
            code.entries[count++] = static_cast<u8>(entry);
            if (length > ENTRY_LOOKUP_BITS) continue;
            const u32 first = smallest >> (ENTRY_MAX_BITS - ENTRY_LOOKUP_BITS);
            for (u32 i = 0; i < 1u << (ENTRY_LOOKUP_BITS - length); ++i)
                code.lookup[first + i] = static_cast<u16>(length << 8 | entry);
        }
        code.end[length] = static_cast<u16>(count);
        code.smallest[length] = smallest;
    }
    return code;
}

constexpr EntryCode ENTRY_CODE = MakeEntryCode();
static_assert(!ENTRY_CODE.smallest[ENTRY_MAX_BITS], "the code has no gap");

u32 ReadEntry(CCmpBitReader& reader) {
    const u32 bits = reader.Peek() >> (32 - ENTRY_MAX_BITS);
    if (const u32 found = ENTRY_CODE.lookup[bits >> (ENTRY_MAX_BITS - ENTRY_LOOKUP_BITS)]) {
        reader.Skip(found >> 8);
        return found & 0xFF;
    }
    u32 length = ENTRY_LOOKUP_BITS + 1;
    // The limit for 16 bits is 0, so this ends there at the latest. Values fall as entries rise,
    // hence the index below counts back from the end of the length's group.
    while (bits < ENTRY_CODE.smallest[length])
        ++length;
    reader.Skip(length);
    return ENTRY_CODE
        .entries[ENTRY_CODE.end[length] - 1 - ((bits - ENTRY_CODE.smallest[length]) >> (ENTRY_MAX_BITS - length))];
}

// ---- Lengths from frequencies ----
struct Leaf {
    u32 symbol;
    u32 frequency;
};

// How many codes there are of each length, for leaves in decreasing order of frequency.
void CountLengths(std::span<const Leaf> leaves, u32 (&groupCount)[MAX_POSSIBLE_BITS]) {
    struct Node {
        u32 weight;
        u32 child;  // the first of two neighbours; HUFF_NO_SYMBOL for a leaf
        u32 depth;
    };
    // Leaves and merged nodes share one list in order of increasing weight, so the next two
    // without a parent are the lightest. Frequencies 4, 2, 1, 1 go in as 1, 1, 2, (2), 4, (4),
    // (8), merged ones in brackets, and give lengths 1, 2, 3, 3. There must be at least two
    // leaves.
    TArray<Node> nodes;
    nodes.Reserve(static_cast<u32>(2 * leaves.size()), 0);
    std::size_t unused = leaves.size();
    const auto addLeaf = [&] { nodes.Add({leaves[--unused].frequency, HUFF_NO_SYMBOL, 0}); };
    addLeaf();
    addLeaf();
    for (u32 merged = 0; nodes.Count() < 2 * leaves.size() - 1;) {
        const u32 weight = merged + 2 <= nodes.Count() ? nodes[merged].weight + nodes[merged + 1].weight : 0;
        if (weight && (!unused || weight < leaves[unused - 1].frequency)) {
            nodes.Add({weight, merged, 0});
            merged += 2;
        } else {
            addLeaf();
        }
    }
    // Parents stand behind their children, so going backwards each depth is known before it is
    // passed on.
    for (u32 i = nodes.Count(); i--;) {
        const Node node = nodes[i];
        if (node.child == HUFF_NO_SYMBOL) {
            const u32 bitCount = node.depth;
            ASSERT(bitCount < MAX_POSSIBLE_BITS);
            ++groupCount[bitCount];
        } else {
            nodes[node.child].depth = nodes[node.child + 1].depth = node.depth + 1;
        }
    }
    // Two codes that are too long move up beside a shorter one, whose place they take with it.
    for (u32 length = MAX_POSSIBLE_BITS - 1; length > HUFF_MAX_BITS; --length) {
        while (groupCount[length]) {
            u32 shorter = length - 2;
            while (!groupCount[shorter])
                --shorter;
            // One of the pair takes their parent's place, a bit shorter; the other and the shorter
            // code become neighbours one bit longer than that was. The number of codes and the
            // space they fill stay the same, so no gap opens.
            groupCount[length] -= 2;
            groupCount[length - 1] += 1;
            groupCount[shorter + 1] += 2;
            groupCount[shorter] -= 1;
        }
    }
    ASSERT(!groupCount[0]);
}

}  // namespace

CHuffEncoder::CHuffEncoder(std::span<const u32> frequencies, CCmpBitWriter& writer) {
    TArray<Leaf> leaves;
    for (u32 symbol = 0; symbol < frequencies.size(); ++symbol) {
        if (frequencies[symbol]) leaves.Add({symbol, frequencies[symbol]});
    }
    const u32 count = leaves.IsEmpty() ? 0 : leaves.Top()->symbol + 1;
    ASSERT(count < 65536);
    m_codes.SetCountZeroed(count);
    // A lone symbol keeps length 0, which ReadTable takes for a code without bits. Sorting has to
    // wait until `count` is taken from the last leaf.
    if (leaves.Count() > 1) {
        std::sort(leaves.begin(), leaves.end(), [](const Leaf& a, const Leaf& b) {
            return a.frequency != b.frequency ? a.frequency > b.frequency : a.symbol < b.symbol;
        });
        u32 groupCount[MAX_POSSIBLE_BITS] = {};
        CountLengths(leaves.Span(), groupCount);

        u32 index = 0;
        for (u32 length = 1; length <= HUFF_MAX_BITS; ++length) {
            for (u32 i = 0; i < groupCount[length]; ++i)
                m_codes[leaves[index++].symbol].bitCount = length;
        }
        // `next` is the greatest code still free; doubling it and adding 1 carries it to the next
        // length. Lengths 1, 2, 2 give the codes 1, 01 and 00.
        u32 next = 0;
        for (u32 length = 1; length <= HUFF_MAX_BITS; ++length) {
            next = 2 * next + 1;
            if (!groupCount[length]) continue;
            for (HuffCode& code : m_codes) {
                if (code.bitCount == length) code.value = next--;
            }
        }
    }

    writer.Write(count, 16);
    for (u32 symbol = count; symbol;) {
        const u32 length = m_codes[symbol - 1].bitCount;
        u32 run = 1;
        while (run < MAX_RUN && run < symbol && m_codes[symbol - 1 - run].bitCount == length)
            ++run;
        const HuffCode& code = ENTRY_CODE.codes[32 * (run - 1) + length];
        writer.Write(code.value, code.bitCount);
        symbol -= run;
    }
}

bool CHuffDecoder::ReadTable(CCmpBitReader& outerReader, u32 alphabetSize) {
    ASSERT(alphabetSize <= HUFF_MAX_SYMBOLS);
    CCmpBitReader reader = outerReader;  // a copy, which can live in registers
    const u32 count = reader.Read(16);
    if (count > alphabetSize) return false;

    u8 lengths[HUFF_MAX_SYMBOLS];
    u16 lengthCount[HUFF_MAX_BITS + 1] = {};
    for (u32 symbol = count; symbol;) {
        const u32 entry = ReadEntry(reader);
        const u32 run = entry / 32 + 1;
        // A longer run would write before the start of `lengths`.
        if (run > symbol) return false;
        symbol -= run;
        std::memset(lengths + symbol, static_cast<int>(entry % 32), run);
        lengthCount[entry % 32] = static_cast<u16>(lengthCount[entry % 32] + run);
    }
    outerReader = reader;

    // Length 0 marks a symbol without a code, unless no other has one: then the last symbol is coded in
    // no bits at all.
    const u32 silent = lengthCount[0];
    lengthCount[0] = count && silent == count;
    u64 smallest = u64{1} << 32;
    u32 end = 0;
    u16 place[HUFF_MAX_BITS + 1];
    for (u32 length = 0; length <= HUFF_MAX_BITS; ++length) {
        place[length] = static_cast<u16>(end);
        end += lengthCount[length];
        const u64 taken = u64{lengthCount[length]} << (32 - length);
        // Codes that need more than the space left would overlap, so the table is refused. Unused
        // space is accepted: Find answers HUFF_NO_SYMBOL for bits that fall into it, which with a
        // `count` of 0 is every pattern.
        if (taken > smallest) return false;
        smallest -= taken;
        m_end[length] = static_cast<u16>(end);
        m_smallest[length] = smallest;
    }
    if (lengthCount[0]) {
        m_symbols[0] = static_cast<u16>(count - 1);
        return true;
    }
    for (u32 symbol = 0; symbol < count; ++symbol) {
        if (lengths[symbol]) m_symbols[place[lengths[symbol]]++] = static_cast<u16>(symbol);
    }
    return true;
}

u32 CHuffDecoder::Find(u32 bits, u32* bitCount) const {
    u32 length = 0;
    // The limits never rise with the length, so the first one that `bits` reaches tells the
    // length. With lengths 1, 2, 2, bits that begin with 01 lie below the first limit, 2^31, and
    // reach the second, 0; the index is 3 - 1 - 1 = 1.
    while (bits < m_smallest[length]) {
        if (++length > HUFF_MAX_BITS) return HUFF_NO_SYMBOL;
    }
    *bitCount = length;
    return m_symbols[m_end[length] - 1 - ((bits - m_smallest[length]) >> (32 - length))];
}
