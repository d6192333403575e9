/*
 * Packs a land of tiles into the chunk that the client reads. A caller fills the public fields,
 * and Write then goes through the map in squares of SIDE tiles, row after row, once for each kind
 * of data: heights, tile numbers, variations and shadows. Heights become means and differences in
 * one stream of bits that the squares share, and shadows become an encoded image with a mask. The
 * order of the squares is the same in each of these blocks and has to stay so.
 */
#include "Pack/Map/StoredTerrain.h"

#include <algorithm>
#include <cmath>

#include "Map/Terrain/TrnCodec.h"

namespace {

// A shadow image has a border of one tile on each side: with 32 tiles that is (32 + 2) * 8 = 272
// bits a row, or 34 bytes.
constexpr u32 SIDE = MAP_CHUNK_TILES, SHADOW_SIDE = (SIDE + 2) * 8, SHADOW_STRIDE = SHADOW_SIDE / 8;

class CBits {  // the highest first
public:
    void Put(u32 value, u32 count) {
        // The count falls before the shift, so 5 in three bits is shifted by 2, 1 and 0 and goes
        // out as 1, 0, 1.
        while (count--) {
            if (m_used % 8 == 0) m_bytes.push_back(0);
            m_bytes.back() = static_cast<u8>(m_bytes.back() | (value >> count & 1) << (7 - m_used++ % 8));
        }
    }
    // Moving the counter is enough: the rest of the last byte is zero already, and the next bit
    // opens a new byte.
    void Align() { m_used = (m_used + 7) / 8 * 8; }
    std::span<const u8> Bytes() const { return m_bytes; }

private:
    std::vector<u8> m_bytes;
    u32 m_used = 0;
};

// The client makes four heights of a mean and three differences, first down, then across.
void Fold(f32& a, f32& b, f32& c, f32& d) {
    // Heights 10, 14, 20, 24 give the mean 17 and the differences 5, 2, 2. Going back, 17 - 5 = 12
    // is the middle of the first pair, and 12 - 2 and 12 + 2 are its heights.
    const f32 low = a + b, high = c + d;
    const f32 folded[] = {(low + high) / 4, (high - low) / 4, (b - a) / 2, (d - c) / 2};
    a = folded[0];
    b = folded[1];
    c = folded[2];
    d = folded[3];
}

struct Range {
    i32 low = 0, bits = 1;

    // Finds the lowest value and the fewest bits that hold the distance to the highest. From -3 to
    // 4 that is 7, which needs 3 bits; equal values still take one. The list must not be empty, as
    // both extremes are read at once.
    explicit Range(std::vector<i32> values) {
        const auto [first, last] = std::minmax_element(values.begin(), values.end());
        low = *first;
        while (*last - low >= 1 << bits)
            ++bits;
    }
    void Write(CBits& out) const {
        out.Put(static_cast<u16>(low), 16);
        // The width travels less one, so four bits cover widths from 1 to 16.
        out.Put(static_cast<u32>(bits - 1), 4);
    }
    void Put(CBits& out, i32 value) const { out.Put(static_cast<u32>(value - low), static_cast<u32>(bits)); }
};

// One code serves for all differences: a single bit, and then the value as it is.
void WriteHeights(CBits& out, const std::function<f32(u32 x, u32 y)>& getZ) {
    // A block of 4 by 4 heights adds one mean and 15 differences, so difference k of block i
    // stands at i * 15 + k.
    std::vector<i32> means, differences;
    for (u32 y = 0; y < SIDE; y += 4)
        for (u32 x = 0; x < SIDE; x += 4) {
            f32 block[16];
            for (u32 i = 0; i < 16; ++i)
                block[i] = getZ(x + i % 4, y + i / 4);
            for (u32 i = 0; i < 16; i += 4)
                Fold(block[i], block[i + 1], block[i + 2], block[i + 3]);
            // The first pass has left the mean of each row in column 0. Folding down the columns
            // makes block[0] the mean of all sixteen; the rest are differences.
            for (u32 i = 0; i < 4; ++i)
                Fold(block[i], block[i + 4], block[i + 8], block[i + 12]);
            means.push_back(static_cast<i32>(std::lround(block[0])));
            for (u32 i = 1; i < 16; ++i)
                differences.push_back(static_cast<i32>(std::lround(block[i])));
        }
    const Range mean(means), difference(differences);
    mean.Write(out);
    difference.Write(out);
    out.Align();
    constexpr u32 COUNT_BITS = 1, MAX_LENGTH = 18, ESCAPE = 1023;
    out.Put(COUNT_BITS - 1, 8);
    // Tells how many codes there are of each length: one of length 1 and none from 2 to 18. The
    // symbol of that one code follows.
    for (u32 length = 1; length <= MAX_LENGTH; ++length)
        out.Put(length == 1, COUNT_BITS);
    out.Put(ESCAPE, 10);
    for (u32 i = 0; i < means.size(); ++i) {
        mean.Put(out, means[i]);
        for (u32 k = 0; k < 15; ++k) {
            out.Put(0, 1);
            difference.Put(out, differences[i * 15 + k]);
        }
    }
    // The next square starts on a whole byte of the shared stream.
    out.Align();
}

// Writes the count in 8 bits, the width in 3 and then the values in 7 bits each, so a value must
// stay below 128. Two entries take 8 + 3 + 14 = 25 bits, which fill four bytes.
void WriteTable(CChunkWriter& writer, u32 tag, const std::vector<u8>& values) {
    CBits bits;
    bits.Put(static_cast<u32>(values.size()), 8);
    constexpr u32 WIDTH = 7;
    bits.Put(WIDTH, 3);
    for (const u8 value : values)
        bits.Put(value, WIDTH);
    writer.Write(static_cast<u8>(tag)).WriteBytes(bits.Bytes());
}

}  // namespace

StoredTerrain::StoredTerrain(Coord2u size)
    : dims(size), heights(size.x * size.y), tiles(size.x * size.y), variations(size.x * size.y) {}

void StoredTerrain::SetHeights(const std::function<f32(u32 x, u32 y)>& getZ) {
    for (u32 y = 0; y < dims.y; ++y)
        for (u32 x = 0; x < dims.x; ++x)
            heights[y * dims.x + x] = getZ(x, y);
}

StoredChunk StoredTerrain::Write() const {
    const auto forChunks = [&](auto visit) {
        for (u32 y = 0; y < dims.y; y += SIDE)
            for (u32 x = 0; x < dims.x; x += SIDE)
                visit(x, y);
    };
    CChunkWriter writer;
    writer.Write(TRN_DATA_MAGIC).Write(TRN_DATA_VERSION).Write<u8>(TRN_DATA_HEADER);
    // The chunk counts travel less one: 128 tiles in squares of 32 are stored as 3. The land must
    // therefore have at least one square each way.
    writer.Write(TrnFileHeader{.viewRange = static_cast<u8>(viewRange | 0x80),
                               .tileSide = static_cast<u8>(XY_DIST),
                               .lastChunkY = static_cast<u8>(dims.y / SIDE - 1),
                               .lastChunkX = static_cast<u8>(dims.x / SIDE - 1),
                               .sunElevation = sunElevation,
                               .shadowColor = shadowColor,
                               .ambient = ambient,
                               .diffuse = diffuse});

    CBits packed;
    forChunks([&](u32 x0, u32 y0) {
        WriteHeights(packed, [&](u32 x, u32 y) { return heights[(y0 + y) * dims.x + x0 + x]; });
    });
    writer.Write<u8>(TRN_DATA_HEIGHTS).WriteBytes(packed.Bytes());

    writer.Write<u8>(TRN_DATA_TILES);
    forChunks([&](u32 x0, u32 y0) {
        for (u32 y = y0; y < y0 + SIDE; ++y)
            writer.WriteBytes(std::span(tiles).subspan(y * dims.x + x0, SIDE));
    });
    WriteTable(writer, TRN_DATA_TILE_TYPES, types);
    WriteTable(writer, TRN_DATA_TILE_IDS, ids);

    writer.Write<u8>(TRN_DATA_VARIATIONS);
    forChunks([&](u32 x0, u32 y0) {
        for (u32 y = y0; y < y0 + SIDE; ++y)
            for (u32 x = x0; x < x0 + SIDE; x += 4) {
                const u8* const v = &variations[y * dims.x + x];
                // The leftmost tile takes the lowest two bits: 1, 0, 3, 2 become 1 + 0 + 48 + 128
                // = 177. A value above 3 would spill into its neighbour.
                writer.Write(static_cast<u8>(v[0] | v[1] << 2 | v[2] << 4 | v[3] << 6));
            }
    });

    writer.Write<u8>(TRN_DATA_SHADOWS);
    forChunks([&](u32 x0, u32 y0) {
        std::vector<u8> image(SHADOW_SIDE * SHADOW_STRIDE), mask(SIDE * SIDE / 8);
        // Without a function the loop ends at once, and an image and a mask of zeros are written.
        for (u32 y = 0; isShadowed && y < SHADOW_SIDE; ++y)
            for (u32 x = 0; x < SHADOW_SIDE; ++x)
                if (isShadowed(static_cast<i32>(x0 * 8 + x) - 8, static_cast<i32>(y0 * 8 + y) - 8))
                    image[y * SHADOW_STRIDE + x / 8] |= static_cast<u8>(0x80 >> x % 8);
        for (u32 tile = 0; tile < SIDE * SIDE; ++tile) {
            bool isFull = true;  // with all that lies around it, whose light would reach in
            // Behind the border, tile 0 covers bits 8 to 15, and 7 to 16 adds one bit on each
            // side.
            for (u32 y = tile / SIDE * 8 + 7; y <= tile / SIDE * 8 + 16; ++y)
                for (u32 x = tile % SIDE * 8 + 7; x <= tile % SIDE * 8 + 16; ++x)
                    isFull &= image[y * SHADOW_STRIDE + x / 8] >> (7 - x % 8) & 1;
            if (isFull) mask[tile / 8] |= static_cast<u8>(0x80 >> tile % 8);
        }
        const std::vector<u8> runs = TrnCodecShadowEncode(image, SHADOW_SIDE, SHADOW_STRIDE, SHADOW_SIDE);
        // The encoded image varies in length and needs its size in front; the mask has a fixed
        // one.
        writer.Write(static_cast<u32>(runs.size())).WriteBytes(runs).WriteBytes(mask);
    });
    if (shine > 0)  // smooth, so its ripples have no strength
        writer.Write<u8>(TRN_DATA_SHINY).Write<u8>(0).Write(0.0f).Write(shineHeight).Write(1.0f).Write(shine);
    writer.Write<u8>(MS_CHUNK_END);
    StoredChunk chunk = writer.Take();
    chunk.names = textures;
    return chunk;
}
