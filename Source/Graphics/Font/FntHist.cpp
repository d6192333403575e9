/*
 * Counts values of coverage and answers the most frequent one or a percentile within an inclusive
 * range.
 */
#include "Graphics/Font/FntGlyphInternal.h"

void FntHistBuild(FntHist* hist, std::span<const u8> pixels) {
    *hist = {};
    for (const u8 pixel : pixels)
        ++hist->counters[pixel];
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
        // With counts 2, 6, 2 and 50 percent, below starts at 5, drops to 3 and stops at the
        // second value; 100 percent ends at last.
        if (below < hist.counters[i]) return static_cast<u8>(i);
        below -= hist.counters[i];
    }
    return static_cast<u8>(last);
}
