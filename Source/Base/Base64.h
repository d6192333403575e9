#pragma once
#include <span>

#include "Base/Types.h"

// Base64 text, padded with '='. Read is also text with '-' in place of '/'.

constexpr u32 Base64EncodeSize(u32 bytes) {  // room for the text and its terminator
    return 4 * bytes / 3 + 4;
}
constexpr u32 Base64DecodeSize(u32 chars) {
    return 3 * chars / 4 + 3;
}
u32 Base64Encode(std::span<const u8> src, u32 dstChars, char* dst);  // answers the characters with the terminator
u32 Base64Decode(std::span<const char> src, u32 dstBytes, u8* dst);  // answers the bytes; stops where no text goes on
