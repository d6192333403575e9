#pragma once
#include <span>

#include "Base/Array.h"
#include "Base/Coord.h"

// The pictures of characters, as fonts store them: each is a short record of 8-bit coverage, packed as runs of
// half bytes, the lower half of a byte first. The records of consecutive characters follow each other in a
// glyph stream with nothing between them; a record ends with the byte that holds its last half.
//
//   header   top (empty rows above the picture), width - 1, height - 1: numbers of 1, 2 or 4 halves; the type
//   type 0, 15: runs that alternate between 0 and 255, beginning with the one that the type names
//   type 1:     levels of FNT_LEVELS; after level 0 or 15 a run follows, each other level is one pixel

constexpr u8 FNT_LEVELS[16] = {0, 102, 121, 141, 151, 165, 175, 189, 198, 206, 214, 222, 231, 239, 247, 255};
constexpr u32 FNT_MAX_NUMBER = 2047;  // of a header
constexpr u32 FNT_PADDING = 16;       // zero bytes that must follow a stream, so that a broken record ends

// Reads one record that FntRleMeasure has found sound. Copies read on their own.
class FntRle {
public:
    void Init(const u8* record);
    bool ReadPixel(u8* value);                                 // false after the last one
    bool ReadSpan(u8* value, u32* count);                      // equal pixels that follow each other, also across rows
    bool Skip(u32 count);                                      // false when fewer are left
    const u8* End() const { return m_position + m_highHalf; }  // behind what has been read
    static Coord2u GetDims(const u8* record);

    // The same as ReadSpan, of at most `limit` pixels. For loops that know how many are left.
    u32 TakeSpan(u32 limit, u8* value) {
        ASSERT(m_spanCount);
        const u32 count = std::min(limit, m_spanCount);
        *value = m_value;
        m_spanCount -= count;
        m_remaining -= count;
        if (!m_spanCount && m_remaining) NextSpan();
        return count;
    }

    u32 m_width, m_height;
    u32 m_top;

private:
    friend u32 FntRleMeasure(const u8* record, const u8* streamEnd);
    u32 ReadHalf() {
        m_highHalf = !m_highHalf;
        return m_highHalf ? *m_position & 15 : *m_position++ >> 4;
    }
    u32 ReadNumber();
    u32 ReadRun();
    void ReadHeader(const u8* record);
    void LoadSpan();  // whatever it is
    void NextSpan() {
        LoadSpan();
        ASSERT(m_remaining >= m_spanCount);
    }

    const u8* m_position;
    bool m_highHalf;  // of the byte at m_position is next
    u8 m_value;
    u32 m_rleType;
    u32 m_spanCount;
    u32 m_remaining;
};

// Bytes of a record that lies in a stream; 0 when it is broken.
u32 FntRleMeasure(const u8* record, const u8* streamEnd);

// Appends the record of a picture whose pixels are numbers of levels, 0 to 15.
void FntRleEncode(TArray<u8>* stream, u32 top, const Coord2u& dims, std::span<const u8> levels);
