#include "Base/BigNum.h"

#include "Base/Math.h"
#include "Platform/PlatModExp.h"

void CBigNum::Trim() {
    u32 count = m_limbs.Count();
    while (count && !m_limbs[count - 1])
        --count;
    m_limbs.Truncate(count);
}

void CBigNum::Set(u32 value) {
    m_limbs.SetCount(1);
    m_limbs[0] = value;
    Trim();
}

void CBigNum::SetBytes(std::span<const u8> bytes) {
    ASSERT(bytes.data() || bytes.empty());
    TArray<u32> limbs;  // the bytes may be our own
    limbs.SetCountZeroed(static_cast<u32>((bytes.size() + 3) / 4));
    if (!bytes.empty()) std::memcpy(limbs.Data(), bytes.data(), bytes.size());
    m_limbs.Swap(limbs);
    Trim();
}

void CBigNum::SetBits(u32 start, u32 count) {
    m_limbs.Truncate(0);
    m_limbs.SetCountZeroed((start + count + 31) / 32);
    for (u32 bit = start; bit < start + count; ++bit)
        m_limbs[bit / 32] |= 1u << bit % 32;
    Trim();
}

void CBigNum::Copy(const CBigNum& other) {
    if (this != &other) m_limbs.Assign(other.m_limbs.Span());
}

std::span<const u8> CBigNum::GetData() const {
    return {reinterpret_cast<const u8*>(m_limbs.Data()), m_limbs.Count() * sizeof(u32)};
}

i32 CBigNum::Compare(const CBigNum& other) const {
    if (Count() != other.Count()) return Count() > other.Count() ? 1 : -1;
    for (u32 i = Count(); i--;)
        if (m_limbs[i] != other[i]) return m_limbs[i] > other[i] ? 1 : -1;
    return 0;
}

void CBigNum::Mul(const CBigNum& a, const CBigNum& b) {
    TArray<u32> product;
    product.SetCountZeroed(a.Count() + b.Count());
    for (u32 i = 0; i < a.Count(); ++i) {
        u64 carry = 0;
        for (u32 j = 0; j < b.Count(); ++j) {
            carry += u64{a[i]} * b[j] + product[i + j];
            product[i + j] = static_cast<u32>(carry);
            carry >>= 32;
        }
        product[i + b.Count()] = static_cast<u32>(carry);
    }
    m_limbs.Swap(product);
    Trim();
}

void CBigNum::ShiftLeft(const CBigNum& a, u32 b) {
    ASSERT(b < 32);
    const u32 count = a.Count();
    m_limbs.SetCount(count + 1);
    u64 above = 0;
    for (u32 i = count + 1; i--;) {
        const u64 limb = i ? a[i - 1] : 0;
        m_limbs[i] = static_cast<u32>((above << 32 | limb) << b >> 32);
        above = limb;
    }
    Trim();
}
void CBigNum::ShiftRight(const CBigNum& a, u32 b) {
    ASSERT(b < 32);
    const u32 count = a.Count();
    m_limbs.SetCount(count);
    for (u32 i = 0; i < count; ++i) {
        const u64 above = i + 1 < count ? a[i + 1] : 0;
        m_limbs[i] = static_cast<u32>((above << 32 | a[i]) >> b);
    }
    Trim();
}

// Long division, limb by limb from the top, with the divisor shifted until its top bit is set: the digit
// guessed from the first limbs is then at most one too large after its correction.
void CBigNum::DivRem(const CBigNum& numerator, const CBigNum& denominator, CBigNum* remainder, CBigNum* quotient) {
    const u32 count = denominator.Count();
    ASSERT(count && denominator[count - 1]);
    ASSERT(remainder || quotient);
    ASSERT(remainder != quotient);
    if (numerator.Compare(denominator) < 0) {
        if (remainder) remainder->Copy(numerator);
        if (quotient) quotient->Set(0);
        return;
    }
    const u32 shift = 31 - MathHighBitPos(denominator[count - 1]);
    CBigNum rest, divisor;
    rest.ShiftLeft(numerator, shift);
    divisor.ShiftLeft(denominator, shift);
    const u32 digits = numerator.Count() - count + 1;
    rest.m_limbs.SetCountZeroed(numerator.Count() + 1);

    TArray<u32> result;
    result.SetCount(digits);
    const u32* v = divisor.m_limbs.Data();
    const u32 top = v[count - 1];
    const u32 second = count > 1 ? v[count - 2] : 0;
    for (u32 digitIndex = digits; digitIndex--;) {
        u32* u = rest.m_limbs.Data() + digitIndex;
        const u64 high = u64{u[count]} << 32 | u[count - 1];
        u64 digit = high / top;
        u64 left = high % top;
        const u64 next = count > 1 ? u[count - 2] : 0;
        while (digit >> 32 || digit * second > (left << 32 | next)) {
            --digit;
            left += top;
            if (left >> 32) break;
        }
        u64 carry = 0;
        i64 borrow = 0;
        for (u32 i = 0; i < count; ++i) {
            carry += digit * v[i];
            borrow += i64{u[i]} - static_cast<u32>(carry);
            u[i] = static_cast<u32>(borrow);
            carry >>= 32;
            borrow >>= 32;
        }
        borrow += i64{u[count]} - static_cast<i64>(carry);
        u[count] = static_cast<u32>(borrow);
        if (borrow < 0) {  // one too many: add the divisor back
            --digit;
            carry = 0;
            for (u32 i = 0; i < count; ++i) {
                carry += u64{u[i]} + v[i];
                u[i] = static_cast<u32>(carry);
                carry >>= 32;
            }
            u[count] += static_cast<u32>(carry);
        }
        result[digitIndex] = static_cast<u32>(digit);
    }
    if (quotient) {
        quotient->m_limbs.Swap(result);
        quotient->Trim();
    }
    if (remainder) {
        rest.Trim();
        remainder->ShiftRight(rest, shift);
    }
}

void CBigNum::ModExp(const CBigNum& base, const CBigNum& exponent, const CBigNum& modulus) {
    ASSERT(modulus.Count());
    TArray<u32> power;
    power.SetCount(modulus.Count());
    PlatModExp({reinterpret_cast<u8*>(power.Data()), power.Count() * sizeof(u32)}, base.GetData(), exponent.GetData(),
               modulus.GetData());
    m_limbs.Swap(power);
    Trim();
}

void CBigNum::Random(u32 bits, CBigNum& seed) {
    ASSERT(&seed != this);
    if (!seed.Count()) seed.Set(1);
    TArray<u32>& states = seed.m_limbs;
    u32 k = 0;
    m_limbs.SetCount((bits + 31) / 32);
    for (u32 j = 0; j < m_limbs.Count(); ++j) {
        u32 x = states[k] ^ (k == j ? 0x075BD924 : 0);
        u32 limb = 0;
        for (const u32 shift : {0, 16}) {
            x = (48271 * x + x / 44488) & 0x7FFFFFFF;
            limb |= (x & 0xFFFF) << shift;
        }
        states[k] = x;
        m_limbs[j] = limb;
        k = (k + 1) % states.Count();
    }
    if (bits % 32) *m_limbs.Top() &= MathBitMaskCreate(bits % 32);
    Trim();
    std::rotate(states.begin(), states.begin() + k, states.end());  // the next call goes on with the next generator
    seed.Trim();
}
