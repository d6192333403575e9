#pragma once
#include <cstddef>
#include <cstdint>

// The number types of the whole program, and the small shapes that every room passes around.

using u8 = std::uint8_t;
using u16 = std::uint16_t;
using u32 = std::uint32_t;
using u64 = std::uint64_t;
using i8 = std::int8_t;
using i16 = std::int16_t;
using i32 = std::int32_t;
using i64 = std::int64_t;
using f32 = float;
using f64 = double;

template <class T, std::size_t N>
constexpr u32 arrsize(const T (&)[N]) {
    return static_cast<u32>(N);
}
