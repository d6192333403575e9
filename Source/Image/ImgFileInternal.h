#pragma once
#include <cstring>

#include "Image/ImgFile.h"

// What the readers and writers of image files share.

// A header's field, by its place in the file: little-endian, and 0 where the file has ended already.
template <class T>
T ImgFileGet(std::span<const u8> data, std::size_t offset) {
    T value = 0;
    if (offset <= data.size() && data.size() - offset >= sizeof value)
        std::memcpy(&value, data.data() + offset, sizeof value);
    return value;
}

template <class T>
void ImgFilePut(TArray<u8>& output, std::size_t offset, T value) {
    ASSERT(offset + sizeof value <= output.Count());
    std::memcpy(output.Data() + offset, &value, sizeof value);
}

// Whether memory may be taken for an image. `packedBytes` are the file's pixels, of which one byte can stand for
// at most `ratio` bytes in memory. Small images are let through even so: files that were cut, or that leave
// pixels out, are read as far as they go.
bool ImgFileIsPlausible(const ImgFileInfo& info, u64 packedBytes, u32 ratio);

// The packed format whose channels lie where a file says, GR_FORMATS when there is none. Formats with the same
// masks are told apart by the size of a pixel.
u32 ImgFileFindFormat(const ImgChannelMasks& masks, bool luminance, u32 bitsPerPixel);
ImgChannelMasks ImgFileGetMasks(u32 format);  // as a file states them
