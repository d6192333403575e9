#include "Base/Base64.h"

#include <array>

#include "Base/Assert.h"

namespace {

constexpr char ALPHABET[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr u8 NO_VALUE = 127;

constexpr std::array<u8, 256> VALUES = [] {
    std::array<u8, 256> values{};
    values.fill(NO_VALUE);
    for (u8 i = 0; i < 64; ++i)
        values[static_cast<u8>(ALPHABET[i])] = i;
    values['-'] = 63;
    return values;
}();

}  // namespace

u32 Base64Encode(std::span<const u8> srcData, u32 dstChars, char* dstData) {
    ASSERT(dstData);
    ASSERT(dstChars >= Base64EncodeSize(static_cast<u32>(srcData.size())));
    char* out = dstData;
    for (std::size_t at = 0; at < srcData.size(); at += 3) {
        const std::size_t left = srcData.size() - at;
        const u32 group =
            u32{srcData[at]} << 16 | (left > 1 ? u32{srcData[at + 1]} << 8 : 0) | (left > 2 ? u32{srcData[at + 2]} : 0);
        *out++ = ALPHABET[group >> 18];
        *out++ = ALPHABET[group >> 12 & 63];
        *out++ = left > 1 ? ALPHABET[group >> 6 & 63] : '=';
        *out++ = left > 2 ? ALPHABET[group & 63] : '=';
    }
    *out++ = 0;
    return static_cast<u32>(out - dstData);
}

u32 Base64Decode(std::span<const char> srcData, u32 dstBytes, u8* dstData) {
    ASSERT(dstData);
    ASSERT(dstBytes >= Base64DecodeSize(static_cast<u32>(srcData.size())));
    u8* out = dstData;
    for (std::size_t at = 0; at + 4 <= srcData.size(); at += 4) {
        u8 value[4];
        for (u32 i = 0; i < 4; ++i)
            value[i] = VALUES[static_cast<u8>(srcData[at + i])];
        *out++ = static_cast<u8>(value[0] << 2 | value[1] >> 4);
        if (value[2] == NO_VALUE) break;
        *out++ = static_cast<u8>(value[1] << 4 | value[2] >> 2);
        if (value[3] == NO_VALUE) break;
        *out++ = static_cast<u8>(value[2] << 6 | value[3]);
    }
    return static_cast<u32>(out - dstData);
}
