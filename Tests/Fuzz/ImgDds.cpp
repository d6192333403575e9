/*
 * Reads the input as a flat DDS image through ImgFuzz and then on its own as a cube map, whose
 * faces are allocated from the cube header, filled and freed here.
 */
#include "ImgFuzz.h"

extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t bytes) {
    ImgFuzz({data, bytes}, ImgDdsReadHeader, [](auto data, const auto& info, u8* const* levels, GrColor*) {
        return ImgDdsReadLevels(data, info, levels, nullptr);
    });
    if (const std::optional<ImgFileInfo> info = ImgDdsReadCubeHeader({data, bytes})) {
        u8*** faces = ImgMemAllocCube(info->format, info->dims, 0);
        ImgDdsReadCubeLevels({data, bytes}, *info, faces);
        MemFree(faces);
    }
    return 0;
}
