/*
 * Appends one JPEG of quality 95 to the output; it refuses all but single-level XRGB8888 images
 * and answers false if the encoder returns nothing.
 */
#include "Image/ImgFile.h"
#include "Platform/PlatJpeg.h"

bool ImgJpegWrite(TArray<u8>& output, const u8* const* levels, const GrColor*, const ImgFileInfo& info) {
    constexpr u32 QUALITY = 95;
    if (info.format != GR_FORMAT_XRGB8888 || info.levels != 1) return false;
    const std::vector<u8> file =
        PlatJpegEncode(reinterpret_cast<const u32*>(levels[0]), info.dims.x, info.dims.y, QUALITY);
    output.Append(file);
    return !file.empty();
}
