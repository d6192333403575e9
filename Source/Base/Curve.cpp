/*
 * Multiplies points of Curve25519 by secrets, as X25519 does, with x coordinates alone.
 * CurveGetPublic starts from the base point, CurveAgree from the other side's public value.
 * Multiply loads the 32 bytes into a Field, goes through the secret's bits from the highest down,
 * and divides with Invert before Store packs the one fully reduced form. The secret's bits choose
 * masks, not branches.
 */
#include "Base/Curve.h"

#include <cstring>

#include "Base/Assert.h"
#include "Platform/PlatSystem.h"

namespace {

using u128 = unsigned __int128;

constexpr u32 LIMBS = 5;
constexpr u32 LIMB_BITS = 51;
constexpr u64 MASK = (u64{1} << LIMB_BITS) - 1;

// A number modulo 2^255 - 19. Products have limbs of 51 bits and a little more, sums and differences of products one
// or two more, which the next product takes.
struct Field {
    u64 limbs[LIMBS] = {};
};

Field operator+(const Field& a, const Field& b) {
    Field sum;
    for (u32 i = 0; i < LIMBS; ++i)
        sum.limbs[i] = a.limbs[i] + b.limbs[i];
    return sum;
}

// b must come from Load or a product: the limbs of a sum may be larger than what is added here.
Field operator-(const Field& a, const Field& b) {
    Field difference;
    for (u32 i = 0; i < LIMBS; ++i)  // with twice the modulus, so that no limb falls below 0
        difference.limbs[i] = a.limbs[i] + 2 * (i ? MASK : MASK - 18) - b.limbs[i];
    return difference;
}

Field operator*(const Field& a, const Field& b) {
    u128 sums[LIMBS] = {};
    for (u32 i = 0; i < LIMBS; ++i)
        for (u32 j = 0; j < LIMBS; ++j) {
            // Limbs 3 and 4 stand for 2^153 and 2^204. Their product, 2^357, is 2^255 times 2^102,
            // so 19 times it goes to limb 2.
            const bool isAround = i + j >= LIMBS;  // 2^255 is 19
            sums[(i + j) % LIMBS] += static_cast<u128>(a.limbs[i]) * (isAround ? 19 * b.limbs[j] : b.limbs[j]);
        }
    Field product;
    for (u32 i = 0; i < LIMBS; ++i) {
        product.limbs[i] = static_cast<u64>(sums[i]) & MASK;
        if (i + 1 < LIMBS) sums[i + 1] += sums[i] >> LIMB_BITS;
    }
    const u128 first = product.limbs[0] + 19 * (sums[LIMBS - 1] >> LIMB_BITS);
    product.limbs[0] = static_cast<u64>(first) & MASK;
    product.limbs[1] += static_cast<u64>(first >> LIMB_BITS);
    return product;
}

Field Invert(const Field& a) {  // to the power of the modulus less 2, in which only the bits 2 and 4 are 0
    Field result{{1}};
    for (u32 bit = 255; bit--;) {
        result = result * result;
        if (bit != 2 && bit != 4) result = result * a;
    }
    return result;
}

// `condition` must be 0 or 1, which becomes a mask of no bits or of all.
void SwapIf(u64 condition, Field& a, Field& b) {
    for (u32 i = 0; i < LIMBS; ++i) {
        const u64 change = (0 - condition) & (a.limbs[i] ^ b.limbs[i]);
        a.limbs[i] ^= change;
        b.limbs[i] ^= change;
    }
}

Field Load(const CurveKey& bytes) {
    u64 words[4];
    std::memcpy(words, bytes.data(), sizeof words);
    // Limb 1 takes the top 13 bits of the first word and 38 of the second. The last mask drops bit
    // 255.
    return {{words[0] & MASK, (words[0] >> 51 | words[1] << 13) & MASK, (words[1] >> 38 | words[2] << 26) & MASK,
             (words[2] >> 25 | words[3] << 39) & MASK, words[3] >> 12 & MASK}};
}

CurveKey Store(const Field& number) {
    u64 limbs[LIMBS];
    std::memcpy(limbs, number.limbs, sizeof limbs);
    const auto carry = [&](u64 added) {  // answers what stands above 255 bits
        for (u64& limb : limbs) {
            limb += added;
            added = limb >> LIMB_BITS;
            limb &= MASK;
        }
        return added;
    };
    carry(19 * carry(19 * carry(0)));
    // The number is below 2^255 now. It is the modulus or more when 19 more reach that.
    const Field reduced{{limbs[0], limbs[1], limbs[2], limbs[3], limbs[4]}};
    // Adding 19 and dropping bit 255 subtracts the modulus, so the modulus itself becomes 0. This
    // test changes the limbs, hence the copy in `reduced`.
    const u64 isTooLarge = carry(19);
    std::memcpy(limbs, reduced.limbs, sizeof limbs);
    carry(19 * isTooLarge);

    const u64 words[4] = {limbs[0] | limbs[1] << 51, limbs[1] >> 13 | limbs[2] << 38, limbs[2] >> 26 | limbs[3] << 25,
                          limbs[3] >> 39 | limbs[4] << 12};
    CurveKey bytes;
    std::memcpy(bytes.data(), words, sizeof words);
    return bytes;
}

CurveKey Multiply(CurveKey secret, const CurveKey& point) {
    // Makes a multiple of 8 with bit 254 set and bit 255 clear. `secret` is a copy, so the
    // caller's bytes stay as they are.
    secret[0] &= 0xF8;
    secret[31] = static_cast<u8>((secret[31] & 0x7F) | 0x40);
    const Field base = Load(point);
    // Two neighbours among the multiples of the point, each as a fraction.
    Field x2{{1}}, z2, x3 = base, z3{{1}};
    u64 areSwapped = 0;
    for (u32 bit = 255; bit--;) {
        const u64 isSet = secret[bit / 8] >> bit % 8 & 1;
        // Before each step the pair is k and k + 1 times the point, k being the bits read so far.
        // A 1 doubles the larger: 2 and 3 become 5 and 6, held as 6 and 5 until the next swap.
        SwapIf(areSwapped ^ isSet, x2, x3);
        SwapIf(areSwapped ^ isSet, z2, z3);
        areSwapped = isSet;

        const Field sum = x2 + z2, difference = x2 - z2;
        const Field sumSquare = sum * sum, differenceSquare = difference * difference;
        const Field between = sumSquare - differenceSquare;
        const Field cross = (x3 - z3) * sum, otherCross = (x3 + z3) * difference;
        const Field crossSum = cross + otherCross, crossDifference = cross - otherCross;
        x3 = crossSum * crossSum;
        // The two neighbours differ by the point itself, which is why its x comes in here.
        z3 = base * (crossDifference * crossDifference);
        x2 = sumSquare * differenceSquare;
        z2 = between * (sumSquare + between * Field{{121665}});
    }
    SwapIf(areSwapped, x2, x3);
    SwapIf(areSwapped, z2, z3);
    return Store(x2 * Invert(z2));
}

}  // namespace

CurveKey CurveMakeSecret() {
    CurveKey secret;
    const bool isRandom = PlatRandomBytes(secret);
    ASSERT(isRandom);
    return secret;
}

CurveKey CurveGetPublic(const CurveKey& secret) {
    return Multiply(secret, {9});
}

bool CurveAgree(const CurveKey& secret, const CurveKey& publicValue, CurveKey* shared) {
    *shared = Multiply(secret, publicValue);
    // A point of small order, such as 0, ends with z2 = 0, which Invert leaves at 0, so `shared`
    // is all zeros and the answer false.
    return *shared != CurveKey{};
}
