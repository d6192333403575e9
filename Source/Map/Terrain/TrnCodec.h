#pragma once
#include <span>
#include <vector>

#include "Base/ByteReader.h"
#include "Base/Coord.h"
#include "Map/Terrain/TrnBitStore.h"

// How the grids of the land travel. Heights are packed chunk by chunk in blocks of 4 x 4 samples: sums and differences
// of each, as Huffman codes.

// The codes of a chunk: counts for each length, and the symbols in the order of their codes.
class CTrnHuffDecoder {
public:
    static constexpr u32 MAX_LENGTH = 18, MAX_SYMBOLS = 1024, SYMBOL_BITS = 10;

    bool Read(CTrnBitReader& reader);  // false when these can't be codes
    u32 Decode(CTrnBitReader& reader) const;

private:
    static constexpr u32 FAST_BITS = 8;
    struct Fast {
        u16 symbol;
        u8 length;  // 0: the code is longer, or there is none
    };
    struct Length {
        u32 firstIndex;
        u32 firstCode;
        i32 lastCode;  // -1: no codes of this length
    };
    Fast m_fast[1 << FAST_BITS];
    Length m_lengths[MAX_LENGTH + 1];
    u16 m_symbols[MAX_SYMBOLS];
};

// Answers width x height values, chunk after chunk, and takes their bytes from the reader.
bool TrnCodecHeightDecode(Coord2u dims, CByteReader& reader, TArray<f32>* out);

// ---- Shadows ----
// One bit for each sample, packed as the lengths of runs; each row begins with a run of zeros. 255 stands for 254
// samples after which the run goes on.
std::vector<u8> TrnCodecShadowEncode(std::span<const u8> rows, u32 width, u32 stride, u32 rowCount);
// False for runs that don't fill a row exactly; the rows before it have been written.
bool TrnCodecShadowDecode(std::span<const u8> encoded, u8* rows, u32 width, u32 stride, u32 rowCount);
