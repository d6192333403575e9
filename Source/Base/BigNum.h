#pragma once
#include "Base/Array.h"

// Whole numbers of any size, never negative, with what a key agreement needs. The result of an operation
// is the object itself, which may also be one of the operands.

class CBigNum {
public:
    CBigNum() = default;  // zero
    explicit CBigNum(u32 value) { Set(value); }
    explicit CBigNum(std::span<const u8> bytes) { SetBytes(bytes); }
    CBigNum(const CBigNum& other) { Copy(other); }
    CBigNum(CBigNum&&) = default;
    CBigNum& operator=(const CBigNum& other) {
        Copy(other);
        return *this;
    }
    CBigNum& operator=(CBigNum&&) = default;

    void Set(u32 value);
    void SetBytes(std::span<const u8> bytes);  // the least significant first
    void SetBits(u32 start, u32 count);        // 1 in these bits, 0 in all others
    void Copy(const CBigNum& other);
    std::span<const u8> GetData() const;  // as SetBytes takes it, in multiples of 4; empty for zero
    u32 Count() const { return m_limbs.Count(); }
    u32 operator[](u32 index) const { return m_limbs[index]; }

    i32 Compare(const CBigNum& other) const;  // 1, 0, -1
    void Mul(const CBigNum& a, const CBigNum& b);
    void ShiftLeft(const CBigNum& a, u32 b);  // up to 31 bits
    void ShiftRight(const CBigNum& a, u32 b);
    // Either output may be null.
    static void DivRem(const CBigNum& numerator, const CBigNum& denominator, CBigNum* remainder, CBigNum* quotient);
    void Mod(const CBigNum& a, const CBigNum& m) { DivRem(a, m, this, nullptr); }
    void ModExp(const CBigNum& base, const CBigNum& exponent, const CBigNum& modulus);
    // A random number of up to `bits` bits. The limbs of the seed are the generators, which go on.
    void Random(u32 bits, CBigNum& seed);

private:
    void Trim();

    TArray<u32> m_limbs;  // the least significant first; the last is not 0
};
