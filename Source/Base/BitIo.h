/*
 * Packs and unpacks bit fields through a 64-bit rack between the fields and the bytes. New bits
 * enter above those already there, and finished ones leave at the bottom. Fewer than 8 bits stay
 * in it between calls, so even a 32-bit field needs no more than 39. The writer emits whole bytes
 * only, so Flush has to follow the last field.
 */
#pragma once
#include "Base/Array.h"
#include "Base/Math.h"

// Fields of 0 to 32 bits, packed from the lowest bit of each byte upwards.

class CBitReader {
public:
    explicit CBitReader(std::span<const u8> bytes) : m_bytes(bytes) {}

    // Bits beyond the end read as 0; IsPastEnd tells.
    u32 Read(u32 bitCount) {
        ASSERT(bitCount <= 32);
        while (m_rackBitCount < bitCount) {
            if (m_at == m_bytes.size()) {
                m_isPastEnd = true;
                // The rack is 0 above the loaded bits, so raising the count is enough to supply
                // the missing ones.
                m_rackBitCount = bitCount;
                break;
            }
            m_rackData |= u64{m_bytes[m_at++]} << m_rackBitCount;
            m_rackBitCount += 8;
        }
        const u32 value = static_cast<u32>(m_rackData) & MathBitMaskCreate(bitCount);
        m_rackData >>= bitCount;
        m_rackBitCount -= bitCount;
        return value;
    }
    bool IsPastEnd() const { return m_isPastEnd; }
    bool IsAtEnd() const { return !m_rackBitCount && m_at == m_bytes.size(); }
    // A byte counts as soon as it enters the rack, even if only one of its bits was read.
    u32 BytesConsumed() const { return static_cast<u32>(m_at); }

private:
    std::span<const u8> m_bytes;
    std::size_t m_at = 0;
    u64 m_rackData = 0;
    u32 m_rackBitCount = 0;
    bool m_isPastEnd = false;
};

class CBitWriter {
public:
    explicit CBitWriter(TArray<u8>& target) : m_targetArray(target) {}  // appends

    void Write(u32 bitCount, u32 value) {
        ASSERT(!(value & ~MathBitMaskCreate(bitCount)));
        m_rackData |= u64{value} << m_rackBitCount;
        for (m_rackBitCount += bitCount; m_rackBitCount >= 8; m_rackBitCount -= 8, m_rackData >>= 8)
            m_targetArray.Add(static_cast<u8>(m_rackData));
    }
    void Flush() {  // the last byte, filled up with zeros
        if (m_rackBitCount) Write(8 - m_rackBitCount, 0);
    }

private:
    TArray<u8>& m_targetArray;
    u64 m_rackData = 0;
    u32 m_rackBitCount = 0;
};
