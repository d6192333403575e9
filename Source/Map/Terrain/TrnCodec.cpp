/*
 * Expands packed heights into floats, and turns shadow bitmaps into run lengths and back. Each
 * chunk of heights brings two value ranges and a Huffman table, then blocks of sums and
 * differences that are unfolded into samples. One bit reader runs through all chunks, so each must
 * be consumed exactly before the next can be read. The shadow pair works row by row and carries no
 * run from one row to the next.
 */
#include "Map/Terrain/TrnCodec.h"

#include <algorithm>

#include "Map/MapTypes.h"

// ---- Codes ----

bool CTrnHuffDecoder::Read(CTrnBitReader& reader) {
    const u32 countBits = reader.Read(8) + 1;
    if (countBits > 31) return false;
    u32 counts[MAX_LENGTH + 1] = {}, total = 0;
    for (u32 length = 1; length <= MAX_LENGTH; ++length) {
        counts[length] = reader.Read(countBits);
        // Comparing with the room that is left, instead of adding first, keeps a huge count from
        // overflowing total and the symbols within m_symbols.
        if (counts[length] > MAX_SYMBOLS - total) return false;
        total += counts[length];
    }
    if (reader.IsAtEnd()) return false;
    for (u32 i = 0; i < total; ++i)
        m_symbols[i] = static_cast<u16>(reader.Read(SYMBOL_BITS));

    std::fill(std::begin(m_fast), std::end(m_fast), Fast{});
    u32 code = 0, index = 0;
    // Codes are handed out in rising order and doubled for each longer length. Counts of 1, 1 and
    // 2 for lengths 1 to 3 give 0, 10, 110 and 111; a third code of length 3 would make 6 + 3 > 8
    // and fail.
    for (u32 length = 1; length <= MAX_LENGTH; ++length, code *= 2) {
        const u32 count = counts[length];
        if (code + count > 1u << length) return false;  // more codes than there are
        m_lengths[length] = {index, code, count ? static_cast<i32>(code + count - 1) : -1};
        for (u32 i = 0; i < count; ++i, ++index, ++code) {
            if (length > FAST_BITS) continue;
            const u32 spare = FAST_BITS - length;
            // Every 8-bit value that begins with the code gets its symbol: the code 10 fills the
            // 64 entries from 128 to 191.
            std::fill_n(m_fast + (code << spare), 1u << spare, Fast{m_symbols[index], static_cast<u8>(length)});
        }
    }
    return true;
}

u32 CTrnHuffDecoder::Decode(CTrnBitReader& reader) const {
    u32 code = reader.Peek(FAST_BITS);
    const Fast& fast = m_fast[code];
    if (fast.length) {
        reader.Skip(fast.length);
        return fast.symbol;
    }
    reader.Skip(FAST_BITS);
    for (u32 length = FAST_BITS + 1; length <= MAX_LENGTH; ++length) {
        code = code * 2 + reader.Read(1);
        const Length& codes = m_lengths[length];
        // Shorter codes take the lowest values, so one that got this far can't lie below firstCode
        // and the upper bound is enough. The comparison is signed so that a lastCode of -1 matches
        // nothing.
        if (static_cast<i32>(code) <= codes.lastCode) return m_symbols[codes.firstIndex + code - codes.firstCode];
    }
    return 0;  // no such code
}

// ---- Heights ----

namespace {

constexpr u32 BLOCK = 4, CHUNK_SAMPLES = MAP_CHUNK_TILES * MAP_CHUNK_TILES;
constexpr u32 MIN_CHUNK_BYTES = CHUNK_SAMPLES / 8;  // every sample takes a bit
constexpr u32 SYMBOL_ESCAPE = 1023, SYMBOL_ZERO = 512;

struct Range {  // of values that are stored as they are
    u32 base, bits;

    // Members are initialized as declared, so the base is read before the width. A negative base
    // keeps its sign and the sum wraps: 0xFFFF is -1, and with 3 read it gives 2.
    explicit Range(CTrnBitReader& reader)
        : base(static_cast<u32>(i32{static_cast<i16>(reader.Read(16))})), bits(reader.Read(4) + 1) {}
    u32 Read(CTrnBitReader& reader) const { return base + reader.Read(bits); }
};

// Sums that leave the range wrap, as they do in the file's maker.
void Unfold(u32& a, u32& b, u32& c, u32& d) {
    // Here a is the mean of the four results, and b, c and d are half differences: 10, 2, 1, 3
    // become 7, 9, 9, 15.
    const u32 low = a - b, high = a + b;
    a = low - c;
    b = low + c;
    c = high - d;
    d = high + d;
}

bool DecodeChunk(CTrnBitReader& reader, f32* out) {
    const Range mean(reader), escape(reader);
    reader.Align();
    CTrnHuffDecoder codes;
    if (!codes.Read(reader)) return false;
    for (u32 row = 0; row < MAP_CHUNK_TILES; row += BLOCK)
        for (u32 column = 0; column < MAP_CHUNK_TILES; column += BLOCK) {
            u32 x[BLOCK * BLOCK];
            if (reader.IsAtEnd()) return false;
            x[0] = mean.Read(reader);
            for (u32 i = 1; i < BLOCK * BLOCK; ++i) {
                if (reader.IsAtEnd()) return false;
                const u32 symbol = codes.Decode(reader);
                // Symbol 500 is a difference of -12, held as a wrapped u32 until the cast to i32
                // below.
                x[i] = symbol == SYMBOL_ESCAPE ? escape.Read(reader) : symbol - SYMBOL_ZERO;
            }
            for (u32 c = 0; c < BLOCK; ++c)
                Unfold(x[c], x[4 + c], x[8 + c], x[12 + c]);
            for (u32 r = 0; r < BLOCK; ++r) {
                u32* const line = x + r * BLOCK;
                Unfold(line[0], line[1], line[2], line[3]);
                for (u32 c = 0; c < BLOCK; ++c)
                    out[(row + r) * MAP_CHUNK_TILES + column + c] = static_cast<f32>(static_cast<i32>(line[c]));
            }
        }
    reader.Align();
    return true;
}

}  // namespace

bool TrnCodecHeightDecode(Coord2u dims, CByteReader& reader, TArray<f32>* out) {
    ASSERT(dims.x % MAP_CHUNK_TILES == 0);
    ASSERT(dims.y % MAP_CHUNK_TILES == 0);
    const u32 chunkCount = dims.x / MAP_CHUNK_TILES * (dims.y / MAP_CHUNK_TILES);
    if (reader.Left() / MIN_CHUNK_BYTES < chunkCount) return false;  // before memory is taken for them
    out->SetCount(chunkCount * CHUNK_SAMPLES);
    // Runs ahead of reader, which moves on only when all chunks have succeeded, by the bytes they
    // took.
    CTrnBitReader bits(reader.Rest());
    for (u32 i = 0; i < chunkCount; ++i)
        if (!DecodeChunk(bits, out->Data() + i * CHUNK_SAMPLES)) return false;
    return reader.Skip(bits.BytesConsumed());
}

// ---- Shadows ----

constexpr u32 LONG_RUN = 254;
constexpr u8 RUN_GOES_ON = 255;

std::vector<u8> TrnCodecShadowEncode(std::span<const u8> rows, u32 width, u32 stride, u32 rowCount) {
    ASSERT(width && rows.size() >= std::size_t{rowCount - 1} * stride + (width + 7) / 8);
    std::vector<u8> out;
    for (u32 row = 0; row < rowCount; ++row) {
        CTrnBitReader bits(rows.subspan(std::size_t{row} * stride, (width + 7) / 8));
        u32 value = 0, run = 0;
        const auto endRun = [&] {
            // A run of 300 becomes 255, 46, while one of exactly 254 stays a single byte.
            for (; run > LONG_RUN; run -= LONG_RUN)
                out.push_back(RUN_GOES_ON);
            out.push_back(static_cast<u8>(run));
        };
        for (u32 x = 0; x < width; ++x, ++run) {
            if (bits.Read(1) == value) continue;
            endRun();
            value ^= 1;
            // The loop's ++run then counts the sample that ended the last run.
            run = 0;
        }
        endRun();
    }
    return out;
}

bool TrnCodecShadowDecode(std::span<const u8> encoded, u8* rows, u32 width, u32 stride, u32 rowCount) {
    const u8* at = encoded.data();
    const u8* const end = at + encoded.size();
    for (u32 row = 0; row < rowCount; ++row) {
        CTrnBitWriter bits({rows + std::size_t{row} * stride, (width + 7) / 8});
        u32 sum = 0, value = 0;
        while (sum < width && at != end) {
            const u32 run = *at == RUN_GOES_ON ? LONG_RUN : *at;
            for (u32 left = run; left;) {
                // A shift by 32 would be undefined, so long runs are written in pieces of at most
                // 31 bits.
                const u32 count = std::min(left, 31u);
                bits.Put(value ? (1u << count) - 1 : 0, count);
                left -= count;
            }
            // A run of 0 writes no bits but still flips the value, which lets a row start with
            // ones.
            if (*at++ != RUN_GOES_ON) value ^= 1;
            sum += run;
        }
        if (sum != width) return false;
    }
    return true;
}
