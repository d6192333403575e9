#pragma once
#include "Base/Compress/CmpIo.h"

// The dictionary coder behind Base/Compress.h. A stream is 4 bits of form, 4 bits each for the shortest
// match, and blocks. A block is its code tables, 4 bits of size, and symbols: literals, matches that
// repeat earlier output (the window), and in the delta form matches that copy from the old source.

constexpr u32 DICT_MODE_BITS = 4;
enum EDictMode : u32 { DICT_MODE_WINDOW = 0, DICT_MODE_DELTA = 1 };

constexpr u32 DICT_BLOCK_UNIT = 4096;  // a block's size counts these
constexpr u32 DICT_BLOCK_UNITS = 16;
constexpr u32 DICT_WINDOW = 32768;

// Literal/length symbols: 256 bytes, then a code for each range of window lengths and of delta lengths.
constexpr u32 DICT_LENGTH_CODES = 29;
constexpr u32 DICT_FIRST_WINDOW_MATCH = 256;
constexpr u32 DICT_FIRST_DELTA_MATCH = DICT_FIRST_WINDOW_MATCH + DICT_LENGTH_CODES;
constexpr u32 DICT_SYMBOLS = DICT_FIRST_DELTA_MATCH;
constexpr u32 DICT_SYMBOLS_DELTA = DICT_FIRST_DELTA_MATCH + DICT_LENGTH_CODES;
constexpr u32 DICT_DISTANCES = 32;         // the last two are never used
constexpr u32 DICT_DISTANCES_DELTA = 124;  // two for each magnitude: forwards, backwards

// A value is coded as a range and its place in it: `base` and that many extra bits.
struct DictRange {
    u32 base;
    u32 extraBits;
};

constexpr DictRange DictDistanceRange(u32 code) {
    if (code < 4) return {code, 0};
    return {(2 + (code & 1)) << (code / 2 - 1), code / 2 - 1};
}
constexpr u32 DictDistanceCode(u32 value) {
    if (value < 4) return value;
    const u32 top = static_cast<u32>(std::bit_width(value)) - 1;
    return 2 * top + (value >> (top - 1) & 1);
}

// Lengths are counted from the shortest one, so that they fill 0 to 255.
constexpr DictRange DictLengthRange(u32 code) {
    if (code < 8) return {code, 0};
    if (code == DICT_LENGTH_CODES - 1) return {255, 0};
    return {(4 + (code & 3)) << (code / 4 - 1), code / 4 - 1};
}

// Answers the bytes written to `output`, which is no larger than the source; what doesn't fit is dropped.
u32 DictEncode(std::span<u8> output, std::span<const u8> source, std::span<const u8> oldSource);
bool DictDecode(std::span<u8> output, std::span<const u8> compressed, std::span<const u8> oldSource);
