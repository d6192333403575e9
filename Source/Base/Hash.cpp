#include "Base/Hash.h"

#include <array>

namespace {

// 256 different words without a pattern: each step of the mixer can be undone, so none comes twice.
constexpr std::array<u32, 256> MakeTable() {
    std::array<u32, 256> table{};
    for (u32 i = 0; i < 256; ++i) {
        u32 x = (i + 1) * 0x9E3779B9;
        x = (x ^ x >> 16) * 0x85EBCA6B;
        x = (x ^ x >> 13) * 0xC2B2AE35;
        table[i] = x ^ x >> 16;
    }
    return table;
}
constexpr std::array<u32, 256> TABLE = MakeTable();

}  // namespace

u32 HashBytes(const void* data, std::size_t bytes) {
    u32 h = 0x325D1EAE;
    for (const u8 b : std::span(static_cast<const u8*>(data), bytes))
        h += TABLE[h >> 24] ^ TABLE[b] ^ h >> 6;
    return h;
}
