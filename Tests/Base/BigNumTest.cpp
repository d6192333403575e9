/*
 * Checks big number arithmetic mostly by laws that must hold, such as quotient times divisor plus
 * remainder, and less by stored results. Number and Hex turn hex text into numbers and back, so
 * the expected values can be read. Random operands come from fixed seeds, so every run checks the
 * same cases.
 */
#include "Base/BigNum.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

// Takes two digits at a time from the end, since the lowest byte comes first; an odd digit at the
// front makes a byte alone. "123" gives 0x23, then 0x01.
CBigNum Number(const char* hex) {
    std::vector<u8> bytes;
    for (const char* end = hex + std::strlen(hex); end > hex; end -= std::min<std::ptrdiff_t>(2, end - hex)) {
        const std::string digits(std::max(hex, end - 2), end);
        bytes.push_back(static_cast<u8>(std::stoul(digits, nullptr, 16)));
    }
    return CBigNum(bytes);
}
// Puts each higher byte in front and strips the leading zeros, so equal numbers give equal text;
// zero gives "0".
std::string Hex(const CBigNum& number) {
    std::string text;
    for (const u8 b : number.GetData())
        text = std::string{"0123456789abcdef"[b >> 4], "0123456789abcdef"[b & 15]} + text;
    const std::size_t first = text.find_first_not_of('0');
    return first == text.npos ? "0" : text.substr(first);
}

constexpr char PRIME[] =
    "d4a1c95f3be2078d6f1e4b9a5c30d7e8f2916b4a0c8d3e7f5a6b1c2d9e0f4837"
    "b5c6d7e8f90a1b2c3d4e5f60718293a4b5c6d7e8f9011223344556677889902f";

}  // namespace

TEST(BigNum, ImportsAndExportsBytes) {
    const u8 bytes[] = {1, 2, 3, 4, 5};
    EXPECT_EQ(CBigNum(bytes).Count(), 2u);
    EXPECT_EQ(Hex(CBigNum(bytes)), "504030201");
    const u8 zeros[4] = {};
    EXPECT_TRUE(CBigNum(zeros).GetData().empty());
    CBigNum bits;
    // Sets 35 bits from bit 30 on, thus 30 to 64, which touches three limbs of 32 bits.
    bits.SetBits(30, 35);
    EXPECT_EQ(Hex(bits), "1ffffffffc0000000");
}

TEST(BigNum, DividesExactly) {
    CBigNum seed(12345), remainder, quotient, product;
    for (u32 i = 0; i < 3000; ++i) {
        CBigNum a, b;
        a.Random(i % 300, seed);
        b.Random(1 + i % 170, seed);
        if (i % 3 == 0) {  // limbs of ones make the guessed digits too large
            CBigNum ones;
            ones.SetBits(i % 64, 1 + i % 90);
            a.Mul(a, ones);
            b = ones;
        }
        // A random number can be zero, and dividing by zero ends the program, as the last check
        // here expects.
        if (!b.Count()) b.Set(1);
        CBigNum::DivRem(a, b, &remainder, &quotient);
        EXPECT_EQ(remainder.Compare(b), -1);
        // quotient * b + remainder, checked modulo two other numbers, is a
        for (const u32 m : {4294967291u, 65521u}) {
            const CBigNum modulus(m);
            // Residues are below 2^32, so a product fits in 64 bits; it is reduced before the
            // remainder is added. Zero has no limbs, so r[0] must not be read then.
            const auto mod = [&](const CBigNum& n) {
                CBigNum r;
                r.Mod(n, modulus);
                return r.Count() ? u64{r[0]} : 0;
            };
            EXPECT_EQ((mod(quotient) * mod(b) % m + mod(remainder)) % m, mod(a));
        }
    }
    // The quotient is 1, so the remainder is the plain difference: the top limbs 1 23456789 less
    // ffffffff leave 2345678a.
    CBigNum::DivRem(Number("123456789abcdef0123456789"), Number("ffffffff0000000100000000"), &remainder, &quotient);
    EXPECT_EQ(Hex(quotient), "1");
    EXPECT_EQ(Hex(remainder), "2345678aabcdef0023456789");
    EXPECT_DEATH(CBigNum::DivRem(quotient, CBigNum(), &remainder, nullptr), "count");
}

TEST(BigNum, RaisesToPowers) {
    const CBigNum prime = Number(PRIME);
    CBigNum base = Number("123456789abcdef0fedcba9876543210aabbccddeeff00112233445566778899"), power;
    power.ModExp(base, CBigNum(), prime);
    EXPECT_EQ(Hex(power), "1");
    power.ModExp(base, CBigNum(1), prime);
    EXPECT_EQ(power.Compare(base), 0);

    // Both sides of a key agreement get the same number.
    CBigNum seed(99), one, two;
    one.Random(512, seed);
    two.Random(512, seed);
    CBigNum onePublic, twoPublic, oneShared, twoShared;
    onePublic.ModExp(CBigNum(5), one, prime);
    twoPublic.ModExp(CBigNum(5), two, prime);
    oneShared.ModExp(twoPublic, one, prime);
    twoShared.ModExp(onePublic, two, prime);
    EXPECT_EQ(oneShared.Compare(twoShared), 0);

    // The way for odd moduli agrees with the way for others: modulo m from modulo 2 m.
    for (u32 i = 1; i < 40; ++i) {
        CBigNum modulus, exponent, even, viaEven;
        modulus.Random(16 * i, seed);
        exponent.Random(3 * i, seed);
        // Zero and even draws are skipped, because the modulus itself has to take the odd way.
        if (!modulus.Count() || !(modulus[0] & 1)) continue;
        even.Mul(modulus, CBigNum(2));
        viaEven.ModExp(base, exponent, even);
        viaEven.Mod(viaEven, modulus);
        power.ModExp(base, exponent, modulus);
        EXPECT_EQ(Hex(power), Hex(viaEven));
    }
}

TEST(BigNum, DrawsRandomNumbersFromTheSeed) {
    const u8 bytes[20] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20};
    CBigNum seed(bytes), same(bytes), a, b;
    a.Random(512, seed);
    b.Random(512, same);
    EXPECT_EQ(a.Compare(b), 0);
    EXPECT_LE(a.Count(), 16u);
    // The first draw has changed the seed, so the same call gives another number.
    b.Random(512, same);
    EXPECT_NE(a.Compare(b), 0);
    for (u32 i = 0; i < 50; ++i) {
        a.Random(33, seed);
        EXPECT_LE(Hex(a).size(), 9u);
        // With 33 bits the second limb can only be 1; if it is 0 it must not be counted.
        EXPECT_TRUE(a.Count() < 2 || a[1] == 1);
    }
}
