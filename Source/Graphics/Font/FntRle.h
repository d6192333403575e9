#pragma once
#include <span>

#include "Base/Array.h"
#include "Base/Coord.h"

// The pictures of characters, as fonts store them: each is a short record of 8-bit coverage, packed as runs of
// half bytes, the lower half of a byte first. The records of consecutive characters follow each other in a
// glyph stream with nothing between them; a record ends with the byte that holds its last half.
//
//   header   top (empty rows above the picture), width - 1, height - 1: numbers of 1, 2 or 4 halves; the type
//   type 0, 15: runs that alternate between 0 and 255, beginning with the one that the type names
//   type 1:     levels of FNT_LEVELS; after level 0 or 15 a run follows, each other level is one pixel

constexpr u8 FNT_LEVELS[16] = {0, 102, 121, 141, 151, 165, 175, 189, 198, 206, 214, 222, 231, 239, 247, 255};
constexpr u32 FNT_MAX_NUMBER = 2047;  // of a header

struct FntPicture {
    u32 top;
    Coord2u dims;
};

// Reads the record at the beginning of the stream and appends its pixels, row after row. Answers its bytes, or 0
// when it is broken; nothing is appended then.
u32 FntRleDecode(std::span<const u8> stream, FntPicture* picture, TArray<u8>* pixels);

// Appends the record of a picture whose pixels are numbers of levels, 0 to 15.
void FntRleEncode(TArray<u8>* stream, const FntPicture& picture, std::span<const u8> levels);
