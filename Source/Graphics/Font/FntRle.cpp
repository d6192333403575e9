#include "Graphics/Font/FntRle.h"

namespace {

enum ERleType : u32 { RLE_FROM_CLEAR = 0, RLE_LEVELS = 1, RLE_FROM_FULL = 15 };

}  // namespace

// ---- Reading ----

u32 FntRle::ReadNumber() {
    const u32 first = ReadHalf();
    if (first < 8) return first;
    const u32 second = ReadHalf();
    if (second < 15) return (first & 7) + 8 * second;
    const u32 third = ReadHalf();
    return (first & 7) + 8 * third + 128 * ReadHalf();
}

u32 FntRle::ReadRun() {
    u32 half = ReadHalf();
    u32 count = half + 1;
    while (half == 15) {
        half = ReadHalf();
        count += half;
    }
    return count;
}

void FntRle::ReadHeader(const u8* record) {
    m_position = record;
    m_highHalf = false;
    m_top = ReadNumber();
    m_width = ReadNumber() + 1;
    m_height = ReadNumber() + 1;
    m_rleType = ReadHalf();
    m_value = static_cast<u8>(~FNT_LEVELS[m_rleType]);
    m_remaining = m_width * m_height;
}

void FntRle::LoadSpan() {
    if (m_rleType != RLE_LEVELS) {
        m_value = static_cast<u8>(~m_value);
        m_spanCount = ReadRun();
        return;
    }
    const u32 level = ReadHalf();
    m_value = FNT_LEVELS[level];
    m_spanCount = level == 0 || level == 15 ? ReadRun() : 1;
}

void FntRle::Init(const u8* record) {
    ReadHeader(record);
    ASSERT(m_rleType == RLE_LEVELS || m_rleType == RLE_FROM_CLEAR || m_rleType == RLE_FROM_FULL);
    NextSpan();
}

bool FntRle::ReadPixel(u8* value) {
    return m_remaining && TakeSpan(1, value);
}

bool FntRle::ReadSpan(u8* value, u32* count) {
    if (!m_remaining) return false;
    *count = TakeSpan(m_spanCount, value);
    return true;
}

bool FntRle::Skip(u32 count) {
    u8 value;
    while (count) {
        if (!m_remaining) return false;
        count -= TakeSpan(count, &value);
    }
    return true;
}

Coord2u FntRle::GetDims(const u8* record) {
    FntRle rle;
    rle.ReadHeader(record);
    return {rle.m_width, rle.m_height};
}

u32 FntRleMeasure(const u8* record, const u8* streamEnd) {
    FntRle rle;
    rle.ReadHeader(record);
    if (rle.m_rleType != RLE_LEVELS && rle.m_rleType != RLE_FROM_CLEAR && rle.m_rleType != RLE_FROM_FULL) return 0;
    while (rle.m_remaining && rle.End() <= streamEnd) {
        rle.LoadSpan();
        if (rle.m_spanCount > rle.m_remaining) return 0;
        rle.m_remaining -= rle.m_spanCount;
    }
    return rle.End() <= streamEnd ? static_cast<u32>(rle.End() - record) : 0;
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

void FntRleEncode(TArray<u8>* stream, u32 top, const Coord2u& dims, std::span<const u8> levels) {
    ASSERT(dims.x && dims.y && levels.size() == std::size_t{dims.x} * dims.y);
    const bool isTwoLevel = std::all_of(levels.begin(), levels.end(), [](u8 level) { return !level || level == 15; });
    HalfWriter writer(stream);
    writer.Number(top);
    writer.Number(dims.x - 1);
    writer.Number(dims.y - 1);
    writer.Half(isTwoLevel ? levels[0] : u32{RLE_LEVELS});
    for (std::size_t i = 0; i < levels.size();) {
        const u8 level = levels[i];
        std::size_t end = i + 1;
        if (!isTwoLevel) writer.Half(level);
        if (level == 0 || level == 15) {
            while (end < levels.size() && levels[end] == level)
                ++end;
            writer.Run(static_cast<u32>(end - i));
        }
        i = end;
    }
}
