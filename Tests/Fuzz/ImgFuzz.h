/*
 * Probes an image, allocates levels from the format and dimensions found, reads into them and sums
 * up each byte of the result.
 */
#pragma once
#include <cstdlib>

#include "Image/ImgFile.h"
#include "Image/ImgMem.h"

// Does what GrImageRead does with one kind of file, and looks at every pixel.
template <class Probe, class Read>
void ImgFuzz(std::span<const u8> data, Probe probe, Read read) {
    const std::optional<ImgFileInfo> info = probe(data);
    if (!info) return;
    // The loop below indexes the levels by this count, so it can't be zero or more than the
    // dimensions allow.
    if (!info->levels || info->levels > ImgCalcLevels(info->dims)) std::abort();
    GrColor* palette;
    u8** levels = ImgMemAlloc(info->format, info->dims, 0, &palette);
    if (read(data, *info, levels, palette)) {
        u32 sum = 0;
        for (u32 level = 0; level < info->levels; ++level) {
            const u64 bytes = ImgCalcLevelSize(info->format, info->dims, level);
            for (u64 i = 0; i < bytes; ++i)
                sum += levels[level][i];
        }
        // The volatile store keeps the compiler from dropping the sum and with it the reads, which
        // let a sanitizer notice bytes that were never written.
        volatile u32 keep = sum;
        (void)keep;
    }
    MemFree(levels);
}
