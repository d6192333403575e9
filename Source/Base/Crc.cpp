#include "Base/Crc.h"

#include <immintrin.h>

#include <array>

namespace {

constexpr u32 POLYNOMIAL = 0xEDB88320;  // bit 31 stands for x^0

constexpr u32 TimesX(u32 value) {
    return value >> 1 ^ (value & 1 ? POLYNOMIAL : 0);
}

constexpr std::array<u32, 256> TABLE = [] {
    std::array<u32, 256> table{};
    for (u32 i = 0; i < 256; ++i) {
        table[i] = i;
        for (u32 bit = 0; bit < 8; ++bit)
            table[i] = TimesX(table[i]);
    }
    return table;
}();

// These leave out the inversions at both ends.
u32 Update(u32 crc, std::span<const u8> data);  // takes the fastest way
u32 Bytewise(u32 crc, std::span<const u8> data) {
    for (const u8 b : data)
        crc = TABLE[static_cast<u8>(crc) ^ b] ^ crc >> 8;
    return crc;
}

// ---- Folding ----
// A carry-less multiplication moves 16 bytes of the message a fixed distance ahead, where they are added
// to the bytes that lie there without changing the remainder. Several vectors move side by side.

// x^power in the form that the multiplication of reflected bits wants.
constexpr i64 Power(u32 power) {
    u32 value = 0x80000000;
    for (u32 i = 0; i < power; ++i)
        value = TimesX(value);
    return static_cast<i64>(u64{value} << 1);
}

struct Distance {
    constexpr explicit Distance(u32 bytes) : low(Power(8 * bytes + 32)), high(Power(8 * bytes - 32)) {}
    i64 low, high;  // for the two halves of a vector
};
constexpr u32 LANES = 8;
constexpr Distance MOVE_ALL(16 * LANES);
constexpr Distance MOVE_ONE(16);

[[gnu::target("pclmul,sse4.1")]] inline __m128i Fold(__m128i value, __m128i distance, __m128i next) {
    const __m128i low = _mm_clmulepi64_si128(value, distance, 0x00);
    const __m128i high = _mm_clmulepi64_si128(value, distance, 0x11);
    return _mm_xor_si128(_mm_xor_si128(low, high), next);
}

[[gnu::target("pclmul,sse4.1")]] u32 Folded(u32 crc, std::span<const u8> data) {
    const auto load = [&](std::size_t at) {
        return _mm_loadu_si128(reinterpret_cast<const __m128i*>(data.data() + at));
    };
    const __m128i byAll = _mm_set_epi64x(MOVE_ALL.high, MOVE_ALL.low);
    const __m128i byOne = _mm_set_epi64x(MOVE_ONE.high, MOVE_ONE.low);

    __m128i lanes[LANES];
    for (u32 i = 0; i < LANES; ++i)
        lanes[i] = load(16 * i);
    lanes[0] = _mm_xor_si128(lanes[0], _mm_cvtsi32_si128(static_cast<i32>(crc)));
    std::size_t at = 16 * LANES;
    for (; at + 16 * LANES <= data.size(); at += 16 * LANES)
        for (u32 i = 0; i < LANES; ++i)
            lanes[i] = Fold(lanes[i], byAll, load(at + 16 * i));
    __m128i all = lanes[0];
    for (u32 i = 1; i < LANES; ++i)
        all = Fold(all, byOne, lanes[i]);
    for (; at + 16 <= data.size(); at += 16)
        all = Fold(all, byOne, load(at));

    u8 rest[16];
    _mm_storeu_si128(reinterpret_cast<__m128i*>(rest), all);
    return Bytewise(Bytewise(0, rest), data.subspan(at));
}

// The same with vectors of 64 bytes, for processors that have them. What the folding leaves stands for the
// whole message so far and goes the narrow way.
[[gnu::target("vpclmulqdq,avx512f")]] u32 FoldedWide(u32 crc, std::span<const u8> data) {
    constexpr u32 WIDE_LANES = 8;
    constexpr Distance MOVE_WIDE(64 * WIDE_LANES);
    const __m512i distance = _mm512_set4_epi64(MOVE_WIDE.high, MOVE_WIDE.low, MOVE_WIDE.high, MOVE_WIDE.low);
    __m512i lanes[WIDE_LANES];
    for (u32 i = 0; i < WIDE_LANES; ++i)
        lanes[i] = _mm512_loadu_si512(data.data() + 64 * i);
    lanes[0] = _mm512_xor_si512(lanes[0], _mm512_zextsi128_si512(_mm_cvtsi32_si128(static_cast<i32>(crc))));
    std::size_t at = sizeof lanes;
    for (; at + sizeof lanes <= data.size(); at += sizeof lanes) {
        for (u32 i = 0; i < WIDE_LANES; ++i) {
            const __m512i low = _mm512_clmulepi64_epi128(lanes[i], distance, 0x00);
            const __m512i high = _mm512_clmulepi64_epi128(lanes[i], distance, 0x11);
            const __m512i next = _mm512_loadu_si512(data.data() + at + 64 * i);
            lanes[i] = _mm512_xor_si512(_mm512_xor_si512(low, high), next);
        }
    }
    const std::span<const u8> left(reinterpret_cast<const u8*>(lanes), sizeof lanes);
    return Update(Folded(0, left), data.subspan(at));
}

u32 Update(u32 crc, std::span<const u8> data) {
    static const bool canFold = __builtin_cpu_supports("pclmul");
    static const bool canFoldWide = __builtin_cpu_supports("vpclmulqdq") && __builtin_cpu_supports("avx512f");
    if (canFoldWide && data.size() >= 2048) return FoldedWide(crc, data);
    if (canFold && data.size() >= 16 * LANES) return Folded(crc, data);
    return Bytewise(crc, data);
}

}  // namespace

u32 CrcCompute(u32 crc, std::span<const u8> data) {
    return ~Update(~crc, data);
}
