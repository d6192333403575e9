#include <tmmintrin.h>

#include "Base/Compress/CmpDict.h"
#include "Base/Compress/CmpHuff.h"

// Most symbols are found by one look into a table with the next bits. What the tables don't hold (long
// codes, matches from the old source) and the symbols near the ends of output and block take the careful
// way, one at a time.

namespace {

constexpr u32 SYMBOL_BITS = 11;
constexpr u32 DISTANCE_BITS = 9;
constexpr u32 COPY_AHEAD = 32;  // a match may write this much beyond its end
constexpr u32 CHUNK_BYTES = 4096;
constexpr u32 CHUNK_AHEAD = 32;  // what one round may look at beyond its start

// What the next SYMBOL_BITS bits mean. Bits 0-7 hold the number of bits to take, 8-15 a literal or the
// mask of a length's extra bits, 16-30 the length. 0: careful.
constexpr u32 ENTRY_LITERAL = 1u << 31;

// The same for distances: bits 0-7, mask of the extra bits in 16-31, distance in 32-47. 0: careful.

// Matches that are closer than 16 bytes repeat a pattern, of which as many whole ones are written at a
// time as fit into 16 bytes.
struct Patterns {
    alignas(16) u8 order[16][16];
    u8 stride[16];
};
constexpr Patterns PATTERNS = [] {
    Patterns patterns{};
    for (u32 distance = 1; distance < 16; ++distance) {
        for (u32 i = 0; i < 16; ++i)
            patterns.order[distance][i] = static_cast<u8>(i % distance);
        patterns.stride[distance] = static_cast<u8>(16 / distance * distance);
    }
    return patterns;
}();

class CDictDecoder {
public:
    CDictDecoder(std::span<u8> output, std::span<const u8> compressed, std::span<const u8> old)
        : m_begin(output.data()),
          m_end(output.data() + output.size()),
          m_out(m_begin),
          m_compressed(compressed.first(compressed.size() & ~std::size_t{3})),
          m_old(old),
          m_reader(compressed) {}
    bool Decode();

private:
    void BuildTables();
    bool DecodeBlock(u32 symbolsLeft);
    bool DecodeRounds(u32& symbolsLeft);
    const u8* LoadChunk(std::size_t offset);
    bool CarefulSymbol();
    bool WindowMatch(u32 length);
    bool OldMatch(u32 length);

    u8* const m_begin;
    u8* const m_end;
    u8* m_out;
    const std::span<const u8> m_compressed;
    const std::span<const u8> m_old;
    CCmpBitReader m_reader;
    u32 m_minLength = 0;
    u32 m_minOldLength = 0;
    i64 m_oldShift = 0;  // from a place in the output to the one in the old source that goes with it
    i64 m_lastOld = 0;

    CHuffDecoder m_symbols;
    CHuffDecoder m_distances;
    CHuffDecoder m_oldDistances;
    u32 m_symbolTable[1 << SYMBOL_BITS];
    u64 m_distanceTable[1 << DISTANCE_BITS];

    // A piece of the compressed data with the bytes of each word turned round, so that the bits of the
    // stream follow each other across words.
    u8 m_chunk[CHUNK_BYTES + CHUNK_AHEAD];
    std::size_t m_chunkOffset = 0;
    std::size_t m_chunkBytes = 0;
};

bool CDictDecoder::Decode() {
    const u32 mode = m_reader.Read(DICT_MODE_BITS);
    if (mode != DICT_MODE_WINDOW && mode != DICT_MODE_DELTA) return false;
    const bool delta = mode == DICT_MODE_DELTA;
    m_minLength = m_reader.Read(4) + 1;
    if (delta) m_minOldLength = m_reader.Read(4) + 1;
    while (m_out < m_end) {
        if (!m_symbols.ReadTable(m_reader, delta ? DICT_SYMBOLS_DELTA : DICT_SYMBOLS)) return false;
        if (!m_distances.ReadTable(m_reader, DICT_DISTANCES)) return false;
        if (delta && !m_oldDistances.ReadTable(m_reader, DICT_DISTANCES_DELTA)) return false;
        BuildTables();
        if (!DecodeBlock((m_reader.Read(4) + 1) * DICT_BLOCK_UNIT)) return false;
    }
    return true;
}

void CDictDecoder::BuildTables() {
    const u32 lowest = m_symbols.VisitCodes(SYMBOL_BITS, [this](u32 symbol, u32 bits, u32 first, u32 count) {
        u32 entry = 0;
        if (symbol < DICT_FIRST_WINDOW_MATCH) {
            entry = ENTRY_LITERAL | symbol << 8 | bits;
        } else if (symbol < DICT_FIRST_DELTA_MATCH) {
            const DictRange range = DictLengthRange(symbol - DICT_FIRST_WINDOW_MATCH);
            entry = (range.base + m_minLength) << 16 | ((1u << range.extraBits) - 1) << 8 | (bits + range.extraBits);
        }
        std::fill_n(m_symbolTable + first, count, entry);
    });
    std::fill_n(m_symbolTable, lowest, 0);

    const u32 lowestDistance = m_distances.VisitCodes(DISTANCE_BITS, [this](u32 code, u32 bits, u32 first, u32 count) {
        const DictRange range = DictDistanceRange(code);
        const u64 entry = u64{range.base + 1} << 32 | ((1u << range.extraBits) - 1) << 16 | (bits + range.extraBits);
        std::fill_n(m_distanceTable + first, count, range.base < DICT_WINDOW ? entry : 0);
    });
    std::fill_n(m_distanceTable, lowestDistance, 0);
}

bool CDictDecoder::DecodeBlock(u32 symbolsLeft) {
    while (symbolsLeft && m_out < m_end) {
        if (!DecodeRounds(symbolsLeft)) return false;
        if (!symbolsLeft || m_out == m_end) break;
        if (!CarefulSymbol()) return false;
        --symbolsLeft;
    }
    return true;
}

// Answers the place of that byte of the compressed data in m_chunk.
const u8* CDictDecoder::LoadChunk(std::size_t offset) {
    if (offset < m_chunkOffset || offset >= m_chunkOffset + m_chunkBytes) {
        m_chunkOffset = std::min(offset, m_compressed.size()) & ~std::size_t{3};
        const std::size_t bytes = std::min(sizeof m_chunk, m_compressed.size() - m_chunkOffset);
        const __m128i order = _mm_set_epi8(12, 13, 14, 15, 8, 9, 10, 11, 4, 5, 6, 7, 0, 1, 2, 3);
        std::size_t done = 0;
        for (; done + 16 <= bytes; done += 16) {
            const __m128i words =
                _mm_loadu_si128(reinterpret_cast<const __m128i*>(&m_compressed[m_chunkOffset + done]));
            _mm_storeu_si128(reinterpret_cast<__m128i*>(m_chunk + done), _mm_shuffle_epi8(words, order));
        }
        for (; done < bytes; done += 4) {
            u32 word;
            std::memcpy(&word, &m_compressed[m_chunkOffset + done], sizeof word);
            word = __builtin_bswap32(word);
            std::memcpy(m_chunk + done, &word, sizeof word);
        }
        m_chunkBytes = std::min<std::size_t>(bytes, CHUNK_BYTES);
        std::memset(m_chunk + bytes, 0, std::min<std::size_t>(sizeof m_chunk - bytes, CHUNK_AHEAD));
    }
    return m_chunk + (offset - m_chunkOffset);
}

bool CDictDecoder::DecodeRounds(u32& blockSymbolsLeft) {
    const std::size_t position = m_reader.Position();
    if (position / 8 >= m_compressed.size()) return true;
    const u8* in = LoadChunk(position / 8);
    const u8* const lastIn = m_chunk + m_chunkBytes;
    u8* out = m_out;
    u8* const begin = m_begin;
    u8* const end = m_end;
    u32 symbolsLeft = blockSymbolsLeft;

    // The next bits stand at the top of `rack`; `valid` of them count.
    u64 rack = 0;
    u32 valid = 0;
    const auto fill = [&] {  // to 56 bits or more
        u64 bytes;
        std::memcpy(&bytes, in, sizeof bytes);
        rack |= __builtin_bswap64(bytes) >> valid;
        in += (63 - valid) / 8;
        valid |= 56;
    };
    const auto take = [&](u32 entry) {
        rack <<= entry & 63;
        valid -= entry & 0xFF;
    };
    const auto lookUp = [&] { return m_symbolTable[rack >> (64 - SYMBOL_BITS)]; };
    const auto lookUpDistance = [&] { return m_distanceTable[rack >> (64 - DISTANCE_BITS)]; };

    fill();
    take(position % 8);
    fill();
    u32 entry = lookUp();
    do {
        // Both tables are asked before it is known which one is meant: after a wrong guess the answer is there.
        const u64 bits = rack;
        take(entry);
        const u32 next = lookUp();
        const u64 place = lookUpDistance();
        if (entry & ENTRY_LITERAL) {
            *out++ = static_cast<u8>(entry >> 8);
            --symbolsLeft;
            fill();
            entry = next;
            continue;
        }
        if (!entry) break;
        --symbolsLeft;
        const u32 length = (entry >> 16) + (static_cast<u32>(std::rotl(bits, entry & 63)) & (entry >> 8 & 0xFF));
        // 56 - 11 - 16 = 29 bits are left, a distance takes up to 22.
        if (!place || length + COPY_AHEAD > end - out) {
            m_out = out;
            m_reader.Seek((m_chunkOffset + (in - m_chunk)) * 8 - valid);
            blockSymbolsLeft = symbolsLeft;
            return WindowMatch(length);
        }
        const u64 distance = (place >> 32) + (std::rotl(rack, place & 63) & (place >> 16 & 0xFFFF));
        take(static_cast<u32>(place));
        fill();
        entry = lookUp();
        if (distance > static_cast<u64>(out - begin)) return false;
        const u8* const from = out - distance;
        u8* const to = out;
        out += length;
        const __m128i first = _mm_loadu_si128(reinterpret_cast<const __m128i*>(from));
        if (distance >= 16) {
            // Most matches end within 32 bytes; copying too much costs less than a wrong guess.
            _mm_storeu_si128(reinterpret_cast<__m128i*>(to), first);
            std::memcpy(to + 16, from + 16, 16);
            for (u32 done = 32; done < length; done += 16)
                std::memcpy(to + done, from + done, 16);
        } else {
            const __m128i order = _mm_load_si128(reinterpret_cast<const __m128i*>(PATTERNS.order[distance]));
            const __m128i pattern = _mm_shuffle_epi8(first, order);
            const u32 stride = PATTERNS.stride[distance];
            for (u32 done = 0; done < length; done += stride)
                _mm_storeu_si128(reinterpret_cast<__m128i*>(to + done), pattern);
        }
    } while (symbolsLeft && out < end && in < lastIn);
    m_reader.Seek((m_chunkOffset + (in - m_chunk)) * 8 - valid);
    m_out = out;
    blockSymbolsLeft = symbolsLeft;
    return true;
}

bool CDictDecoder::CarefulSymbol() {
    const u32 symbol = m_symbols.Decode(m_reader);
    if (symbol == HUFF_NO_SYMBOL) return false;
    if (symbol < DICT_FIRST_WINDOW_MATCH) {
        *m_out++ = static_cast<u8>(symbol);
        return true;
    }
    const bool old = symbol >= DICT_FIRST_DELTA_MATCH;
    const DictRange range = DictLengthRange(symbol - (old ? DICT_FIRST_DELTA_MATCH : DICT_FIRST_WINDOW_MATCH));
    const u32 length = range.base + m_reader.Read(range.extraBits);
    return old ? OldMatch(length + m_minOldLength) : WindowMatch(length + m_minLength);
}

bool CDictDecoder::WindowMatch(u32 length) {
    const u32 code = m_distances.Decode(m_reader);
    if (code >= DictDistanceCode(DICT_WINDOW)) return false;
    const DictRange range = DictDistanceRange(code);
    const std::size_t distance = std::size_t{range.base} + m_reader.Read(range.extraBits) + 1;
    if (distance > static_cast<std::size_t>(m_out - m_begin) || length > m_end - m_out) return false;
    for (u8* const end = m_out + length; m_out < end; ++m_out)
        *m_out = *(m_out - distance);
    return true;
}

bool CDictDecoder::OldMatch(u32 length) {
    const u32 code = m_oldDistances.Decode(m_reader);
    if (code == HUFF_NO_SYMBOL) return false;
    const DictRange range = DictDistanceRange(code / 2);
    const i64 magnitude = i64{range.base} + m_reader.Read(range.extraBits);
    const i64 here = m_out - m_begin;
    const i64 from = here + m_oldShift + (code & 1 ? -magnitude : magnitude);
    if (from < 0 || from + length > static_cast<i64>(m_old.size()) || length > m_end - m_out) return false;
    std::memcpy(m_out, m_old.data() + from, length);
    m_out += length;
    // The old source is followed from there on, unless the match only leapt to it once.
    if (std::abs(from - m_lastOld) <= m_minOldLength + 255) m_oldShift = from - here;
    m_lastOld = from;
    return true;
}

}  // namespace

bool DictDecode(std::span<u8> output, std::span<const u8> compressed, std::span<const u8> oldSource) {
    return CDictDecoder(output, compressed, oldSource).Decode();
}
