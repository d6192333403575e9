#include "Platform/PlatImage.h"

#define STB_IMAGE_IMPLEMENTATION
#define STB_IMAGE_STATIC
#define STBI_ONLY_JPEG
#define STBI_ONLY_PNG
#define STBI_NO_STDIO
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-function"
#include <stb/stb_image.h>
#pragma GCC diagnostic pop

bool PlatImageDecode(std::span<const u8> file, Coord2u* dims, std::vector<GrColor>* pixels) {
    i32 width, height, channels;
    u8* const rgba = stbi_load_from_memory(file.data(), static_cast<i32>(file.size()), &width, &height, &channels, 4);
    if (!rgba) return false;
    *dims = {static_cast<u32>(width), static_cast<u32>(height)};
    pixels->resize(std::size_t{dims->x} * dims->y);
    for (std::size_t i = 0; i < pixels->size(); ++i)
        (*pixels)[i] = GrColorMake(rgba[4 * i], rgba[4 * i + 1], rgba[4 * i + 2], rgba[4 * i + 3]);
    stbi_image_free(rgba);
    return true;
}
