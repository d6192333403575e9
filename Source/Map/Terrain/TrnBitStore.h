#pragma once
#include <cstring>
#include <span>

#include "Base/Assert.h"
#include "Base/Types.h"

// Bits in the order of a page: the highest bit of each byte comes first.

class CTrnBitReader {
public:
    explicit CTrnBitReader(std::span<const u8> bytes)
        : m_start(bytes.data()), m_at(m_start), m_end(m_start + bytes.size()) {}

    u32 Peek(u32 bitCount) {  // behind the end there are zeros
        ASSERT(bitCount);
        ASSERT(bitCount < 8 * sizeof(u32));
        Refill();
        return static_cast<u32>(m_window >> (64 - bitCount));
    }
    void Skip(u32 bitCount) {
        Refill();
        m_window <<= bitCount;
        m_bitCount -= bitCount < m_bitCount ? bitCount : m_bitCount;
    }
    u32 Read(u32 bitCount) {
        const u32 value = Peek(bitCount);
        Skip(bitCount);
        return value;
    }
    bool IsAtEnd() const { return !m_bitCount && m_at == m_end; }
    void Align() { Skip(m_bitCount % 8); }  // to the next byte
    std::size_t BytesConsumed() const { return static_cast<std::size_t>(m_at - m_start) - m_bitCount / 8; }

private:
    void Refill() {  // to at least 32 bits while there are as many
        if (m_bitCount >= 32) return;
        if (m_end - m_at >= 4) {
            u32 word;
            std::memcpy(&word, m_at, sizeof word);
            m_window |= u64{__builtin_bswap32(word)} << (32 - m_bitCount);
            m_bitCount += 32;
            m_at += 4;
            return;
        }
        for (; m_at != m_end; m_bitCount += 8)
            m_window |= u64{*m_at++} << (56 - m_bitCount);
    }

    const u8* m_start;
    const u8* m_at;
    const u8* m_end;
    u64 m_window = 0;  // the next bit is the highest
    u32 m_bitCount = 0;
};

class CTrnBitWriter {  // what doesn't fit is dropped
public:
    explicit CTrnBitWriter(std::span<u8> bytes) : m_at(bytes.data()), m_end(m_at + bytes.size()) {}
    ~CTrnBitWriter() { Flush(); }
    CTrnBitWriter(const CTrnBitWriter&) = delete;
    CTrnBitWriter& operator=(const CTrnBitWriter&) = delete;

    void Put(u32 value, u32 bitCount) {
        ASSERT(bitCount < 8 * sizeof(u32));
        ASSERT(!(value & ~((1u << bitCount) - 1)));
        m_window = m_window << bitCount | value;
        for (m_bitCount += bitCount; m_bitCount >= 8;) {
            m_bitCount -= 8;
            PutByte(static_cast<u8>(m_window >> m_bitCount));
        }
    }
    void Flush() {  // the last byte, filled up with zeros
        if (m_bitCount) PutByte(static_cast<u8>(m_window << (8 - m_bitCount)));
        m_bitCount = 0;
    }

private:
    void PutByte(u8 byte) {
        if (m_at != m_end) *m_at++ = byte;
    }

    u8* m_at;
    u8* m_end;
    u64 m_window = 0;
    u32 m_bitCount = 0;
};
