/*
 * Checks the sizes that image files state and matches their channel masks to a packed format, as
 * shared help for the file kinds.
 */
#include "Image/ImgFile.h"

#include <utility>

#include "Image/ImgFileInternal.h"

bool ImgFileIsPlausible(const ImgFileInfo& info, u64 packedBytes, u32 ratio) {
    constexpr u64 MAX_PIXELS = 1 << 27;
    constexpr u64 SMALL_BYTES = 1 << 24;
    const u64 pixels = u64{info.dims.x} * info.dims.y;
    if (!pixels || pixels > MAX_PIXELS) return false;
    const u64 bytes = pixels * ImgFmtGetBitsPerPixel(info.format) / 8;
    // `ratio` must not be 0 for images above 16 MiB, where the division is reached.
    return bytes <= SMALL_BYTES || bytes / ratio <= packedBytes;
}

ImgChannelMasks ImgFileGetMasks(u32 format) {
    ImgChannelMasks masks = ImgFmtGetMasks(format);
    if (ImgFmtClassify(format) & IMG_FMT_REVERSED_ORDER) std::swap(masks.red, masks.blue);
    return masks;
}

u32 ImgFileFindFormat(const ImgChannelMasks& masks, bool luminance, u32 bitsPerPixel) {
    const u32 packed = luminance ? IMG_FMT_PACKED_LUMINANCE : IMG_FMT_PACKED_COLOR;
    // The first match wins. For 8 bit colours without alpha, 24 bits give RGB 888, while 0 bits
    // fall through to XRGB 8888.
    for (u32 format = 0; format < GR_FORMATS; ++format) {
        if (ImgFmtClassify(format) & packed && ImgFmtGetBitsPerPixel(format) == bitsPerPixel &&
            ImgFileGetMasks(format) == masks)
            return format;
    }
    return ImgFmtFindByMasks(masks, luminance);  // many files give no size, or that of a wider pixel
}
