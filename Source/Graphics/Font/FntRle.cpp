/*
 * Unpacks and packs the pictures of characters as half bytes. FntRleDecode reads one record
 * through HalfReader and answers its size, so that a caller can step to the next; FntRleEncode
 * writes the same form through HalfWriter. Number and Run exist in both classes and must stay
 * exact counterparts.
 */
#include "Graphics/Font/FntRle.h"

namespace {

enum ERleType : u32 { RLE_FROM_CLEAR = 0, RLE_LEVELS = 1, RLE_FROM_FULL = 15 };

// ---- Reading ----

class HalfReader {
public:
    explicit HalfReader(std::span<const u8> stream) : m_stream(stream) {}

    u32 Half() {  // behind the end: 0
        const std::size_t byte = m_halves / 2;
        const u32 shift = m_halves++ % 2 * 4;
        return byte < m_stream.size() ? m_stream[byte] >> shift & 15 : 0;
    }
    // 300 is stored as the halves 12, 15, 5, 2, which gives 4 + 8 * 5 + 128 * 2. A second half of
    // 15 marks this long form, so the short one ends at 119.
    u32 Number() {
        const u32 first = Half();
        if (first < 8) return first;
        const u32 second = Half();
        if (second < 15) return (first & 7) + 8 * second;
        // Read in a statement of its own, since the order of two Half calls within one sum isn't
        // fixed.
        const u32 third = Half();
        return (first & 7) + 8 * third + 128 * Half();
    }
    u32 Run() {
        u32 half = Half();
        u32 count = half + 1;
        // A run of 20 is stored as 15, 4 and one of 16 as 15, 0. Behind the end of the stream Half
        // answers 0, which stops this loop too.
        while (half == 15) {
            half = Half();
            count += half;
        }
        return count;
    }
    std::size_t Bytes() const { return (m_halves + 1) / 2; }
    bool IsInside() const { return Bytes() <= m_stream.size(); }

private:
    const std::span<const u8> m_stream;
    std::size_t m_halves = 0;
};

}  // namespace

u32 FntRleDecode(std::span<const u8> stream, FntPicture* picture, TArray<u8>* pixels) {
    HalfReader reader(stream);
    picture->top = reader.Number();
    picture->dims.x = reader.Number() + 1;
    picture->dims.y = reader.Number() + 1;
    const u32 type = reader.Half(), start = pixels->Count();
    bool isSound = type == RLE_LEVELS || type == RLE_FROM_CLEAR || type == RLE_FROM_FULL;
    // Starts opposite to the first run, because the loop flips it before use.
    u32 level = type == RLE_FROM_CLEAR ? 15 : 0;  // of two-level pictures: changes before every run
    for (u32 left = picture->dims.x * picture->dims.y; left && isSound;) {
        level = type == RLE_LEVELS ? reader.Half() : 15 - level;
        const u32 count = level == 0 || level == 15 ? reader.Run() : 1;
        // Tested before anything is appended. An overlong run makes left wrap around below, but
        // isSound then ends the loop.
        isSound = count <= left && reader.IsInside();
        if (isSound) std::memset(pixels->Append(count), FNT_LEVELS[level], count);
        left -= count;
    }
    if (!isSound) pixels->Truncate(start);
    return isSound ? static_cast<u32>(reader.Bytes()) : 0;
}

// ---- Writing ----

namespace {

class HalfWriter {
public:
    explicit HalfWriter(TArray<u8>* out) : m_out(out) {}
    void Half(u32 value) {
        if (m_highHalf)
            *m_out->Top() |= static_cast<u8>(value << 4);
        else
            m_out->Add(static_cast<u8>(value));
        m_highHalf = !m_highHalf;
    }
    void Number(u32 value) {
        ASSERT(value <= FNT_MAX_NUMBER);
        if (value < 8) {
            Half(value);
        } else if (value < 120) {
            Half(8 | (value & 7));
            Half(value / 8);
        } else {
            Half(8 | (value & 7));
            Half(15);
            Half(value / 8 & 15);
            Half(value / 128);
        }
    }
    void Run(u32 count) {
        // count must be at least 1, or rest wraps around.
        u32 rest = count - 1;
        for (; rest >= 15; rest -= 15)
            Half(15);
        Half(rest);
    }

private:
    TArray<u8>* m_out;
    bool m_highHalf = false;
};

}  // namespace

void FntRleEncode(TArray<u8>* stream, const FntPicture& picture, std::span<const u8> levels) {
    const Coord2u& dims = picture.dims;
    ASSERT(dims.x && dims.y && levels.size() == std::size_t{dims.x} * dims.y);
    const bool isTwoLevel = std::all_of(levels.begin(), levels.end(), [](u8 level) { return !level || level == 15; });
    HalfWriter writer(stream);
    writer.Number(picture.top);
    writer.Number(dims.x - 1);
    writer.Number(dims.y - 1);
    writer.Half(isTwoLevel ? levels[0] : u32{RLE_LEVELS});
    for (std::size_t i = 0; i < levels.size();) {
        const u8 level = levels[i];
        std::size_t end = i + 1;
        // Levels 0, 0, 0, 7 become the halves 0, 2, 7: a level with its run, then a single pixel.
        // Two-level runs need no level, as neighbouring ones differ.
        if (!isTwoLevel) writer.Half(level);
        if (level == 0 || level == 15) {
            while (end < levels.size() && levels[end] == level)
                ++end;
            writer.Run(static_cast<u32>(end - i));
        }
        i = end;
    }
}
