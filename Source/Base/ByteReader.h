#pragma once
#include "Base/Array.h"

// Reads and writes the little-endian bytes of files and messages. A reader never leaves its bytes: the
// first read that doesn't fit is a fault, and from then on everything it yields is zero or empty. So a
// parser may read on and ask once at the end:
//
//   CByteReader reader(bytes);
//   const u32 count = reader.Read<u32>();
//   reader.ReadArray(&vertices, count);  // a count that can't be true allocates nothing
//   if (!reader.IsOk()) return false;
//
// Only the reader's copy of a value is used, so a record type may be read whole when a static_assert holds
// its size.

class CByteReader {
public:
    CByteReader() = default;
    explicit CByteReader(std::span<const u8> bytes) : m_bytes(bytes) {}

    bool IsOk() const { return m_isOk; }
    bool IsAtEnd() const { return m_at == m_bytes.size(); }
    u32 Position() const { return static_cast<u32>(m_at); }
    u32 Left() const { return static_cast<u32>(m_bytes.size() - m_at); }  // 0 after a fault

    std::span<const u8> Rest() const { return m_bytes.subspan(m_at); }  // without taking it

    template <class T>
    T Read() {
        T value{};
        ReadTo(&value, sizeof value);
        return value;
    }
    bool ReadTo(void* out, std::size_t count) {  // a fault leaves zeros
        const std::span<const u8> bytes = Bytes(count);
        if (bytes.size() == count) {
            if (count) std::memcpy(out, bytes.data(), count);
            return m_isOk;
        }
        std::memset(out, 0, count);
        return false;
    }
    template <class T>
    bool ReadArray(TArray<T>* out, std::size_t count) {  // replaces the contents; a fault leaves none
        out->Truncate(0);
        if (count > (m_bytes.size() - m_at) / sizeof(T)) return Fail();
        out->SetCount(static_cast<u32>(count));
        return ReadTo(out->Data(), count * sizeof(T));
    }
    std::span<const u8> Bytes(std::size_t count) {  // the next bytes where they lie; none after a fault
        if (count > m_bytes.size() - m_at) {
            Fail();
            return {};
        }
        m_at += count;
        return m_bytes.subspan(m_at - count, count);
    }
    CByteReader Part(std::size_t count) {  // a reader of the next bytes; it shares a fault of this one
        CByteReader part(Bytes(count));
        part.m_isOk = m_isOk;
        return part;
    }
    bool Skip(std::size_t count) {
        Bytes(count);
        return m_isOk;
    }
    bool Seek(std::size_t position) {
        if (!m_isOk || position > m_bytes.size()) return Fail();
        m_at = position;
        return true;
    }
    bool Fail() {  // for a parser that finds a value impossible; answers false
        m_isOk = false;
        m_at = m_bytes.size();
        return false;
    }

private:
    std::span<const u8> m_bytes;
    std::size_t m_at = 0;
    bool m_isOk = true;
};

class CByteWriter {
public:
    explicit CByteWriter(TArray<u8>& out) : m_out(out) {}  // appends to `out`

    u32 Position() const { return m_out.Count(); }
    template <class T>
    void Write(const T& value) {
        static_assert(std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>);
        m_out.Append(reinterpret_cast<const u8*>(&value), sizeof value);
    }
    void WriteBytes(std::span<const u8> bytes) { m_out.Append(bytes); }
    template <class T>
    void WriteArray(std::span<const T> values) {
        static_assert(std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>);
        m_out.Append(reinterpret_cast<const u8*>(values.data()), static_cast<u32>(values.size_bytes()));
    }
    template <class T>
    void Overwrite(u32 position, const T& value) {  // for a size that is known only at the end
        static_assert(std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>);
        ASSERT(position <= m_out.Count() && sizeof value <= m_out.Count() - position);
        std::memcpy(m_out.Data() + position, &value, sizeof value);
    }

private:
    TArray<u8>& m_out;
};
