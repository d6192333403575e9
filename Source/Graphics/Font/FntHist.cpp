#include "Graphics/Font/FntGlyphInternal.h"

void FntHistBuild(FntHist* hist, const u8* firstRecord, const u8* streamEnd) {
    *hist = {};
    for (const u8* record = firstRecord; record < streamEnd;) {
        FntRle rle;
        rle.Init(record);
        u8 value;
        for (u32 count; rle.ReadSpan(&value, &count);)
            hist->counters[value] += count;
        record = rle.End();
        ASSERT(record <= streamEnd);
    }
}

u8 FntHistPeak(const FntHist& hist, u32 first, u32 last) {
    ASSERT(first <= last);
    return static_cast<u8>(std::max_element(hist.counters + first, hist.counters + last + 1) - hist.counters);
}

u8 FntHistPercentile(const FntHist& hist, u32 first, u32 last, u32 percent) {
    ASSERT(first <= last);
    u64 total = 0;
    for (u32 i = first; i <= last; ++i)
        total += hist.counters[i];
    if (!total) return static_cast<u8>(first);
    u64 below = percent * total / 100;
    for (u32 i = first; i <= last; ++i) {
        if (below < hist.counters[i]) return static_cast<u8>(i);
        below -= hist.counters[i];
    }
    return static_cast<u8>(last);
}
