#pragma once
#include <algorithm>
#include <bit>
#include <cstring>
#include <span>

#include "Base/Assert.h"
#include "Base/Types.h"

// Bit streams of the compressor and of texture files: 32-bit little-endian words, each filled from its
// highest bit down. A value goes in and comes out with its highest bit first. (Base/BitIo.h packs the
// other way round.)
//
//   CCmpBitWriter writer(output);
//   writer.Write(5, 3);
//   writer.Flush();
//   CCmpBitReader reader(output.first(writer.Bytes()));
//   reader.Read(3);  // 5

static_assert(std::endian::native == std::endian::little);

class CCmpBitWriter {
public:
    // Words that don't fit in `output` are dropped: Bytes() then stands at its end.
    explicit CCmpBitWriter(std::span<u8> output) : m_output(output.first(output.size() & ~std::size_t{3})) {}

    void Write(u32 value, u32 bitCount) {
        ASSERT(bitCount < 8 * sizeof(value));
        ASSERT(!(value & ~((1u << bitCount) - 1)));
        m_rack = m_rack << bitCount | value;
        m_used += bitCount;
        if (m_used >= 32) {
            m_used -= 32;
            Store(static_cast<u32>(m_rack >> m_used));
        }
    }
    void Flush() {  // fills the last word with zero bits
        if (m_used) Store(static_cast<u32>(m_rack << (32 - m_used)));
        m_used = 0;
    }
    u32 Bytes() const { return m_bytes; }  // stored so far

private:
    void Store(u32 word) {
        if (m_bytes == m_output.size()) return;
        std::memcpy(m_output.data() + m_bytes, &word, sizeof word);
        m_bytes += sizeof word;
    }

    std::span<u8> m_output;
    u64 m_rack = 0;  // its lowest m_used bits wait for the rest of their word
    u32 m_used = 0;
    u32 m_bytes = 0;
};

class CCmpBitReader {
public:
    // Only whole words are read. After the last one come zero bits without end.
    explicit CCmpBitReader(std::span<const u8> data) : m_data(data.data()), m_wordCount(data.size() / 4) { Refill(); }

    u32 Peek() const { return static_cast<u32>(m_rackData0 >> 32); }  // the next 32 bits
    void Skip(u32 bitCount) {
        ASSERT(bitCount < 32);
        m_rackData0 <<= bitCount;
        m_valid -= bitCount;
        if (m_valid < 32) Refill();
    }
    u32 Read(u32 bitCount) {
        const u32 value = static_cast<u32>(m_rackData0 >> 32 >> (32 - bitCount));
        Skip(bitCount);
        return value;
    }
    std::size_t Position() const { return m_word * 32 - m_valid; }  // bits read and skipped so far
    void Seek(std::size_t position) {
        m_word = position / 32;
        m_rackData0 = m_valid = 0;
        Refill();
        Skip(position % 32);
    }
    // Where the first whole word behind the bits that were read begins.
    std::size_t BytesUsed() const { return std::min((Position() + 31) / 32, m_wordCount) * 4; }

private:
    void Refill() {
        u32 word = 0;
        if (m_word < m_wordCount) std::memcpy(&word, m_data + m_word * 4, sizeof word);
        m_rackData0 |= u64{word} << (32 - m_valid);
        m_valid += 32;
        ++m_word;
    }

    const u8* m_data;
    std::size_t m_wordCount;
    std::size_t m_word = 0;  // the next to take; goes on past the end
    u64 m_rackData0 = 0;     // the next bits, from the highest down
    u32 m_valid = 0;         // how many of them count
};
