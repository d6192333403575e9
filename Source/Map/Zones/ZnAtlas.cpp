/*
 * Sorts pictures into classes by area, counts from the smallest class up how many blocks each
 * needs, then cuts blocks in two from the largest class down and hands them out.
 */
#include "Map/Zones/ZnAtlas.h"

#include <algorithm>
#include <bit>

#include "Base/Types.h"

namespace {

constexpr u32 CLASSES = 17;  // each has twice the area of the one before

Coord2u GetClassDims(u32 size) {
    return {8u << (size + 1) / 2, 8u << size / 2};
}

u32 GetClass(Coord2u dims) {
    const bool isRegular = dims.y >= 8 && dims.y <= dims.x && dims.x <= 512 && dims.x <= 2 * dims.y &&
                           std::has_single_bit(dims.x) && std::has_single_bit(dims.y);
    return isRegular ? static_cast<u32>(std::countr_zero(dims.x * dims.y)) - 6 : 0;
}

}  // namespace

ZnAtlasLayout ZnLayOutAtlas(std::span<const Coord2u> pictures) {
    ZnAtlasLayout layout;
    layout.corners.resize(pictures.size());
    std::vector<u32> ofClass[CLASSES];
    for (u32 i = static_cast<u32>(pictures.size()); i--;)
        ofClass[GetClass(pictures[i])].push_back(i);
    u32 needed[CLASSES];  // blocks
    // A class needs blocks for its own pictures and one for every two blocks of the class below.
    // Three pictures of 8 x 8 need 3, 2 and 1 blocks, so the result is class 2, 16 x 16.
    for (u32 size = 0; size < CLASSES; ++size)
        needed[size] = static_cast<u32>(ofClass[size].size()) + (size ? (needed[size - 1] + 1) / 2 : 0);
    u32 largest = CLASSES - 1;
    layout.isFull = needed[largest] > 1;
    while (largest > 1 && needed[largest - 1] == 1)
        --largest;
    layout.dims = GetClassDims(largest);
    if (layout.isFull) return layout;

    std::vector<Coord2u> blocks(1);
    for (u32 size = largest;; --size) {
        const u32 split = size ? (needed[size - 1] + 1) / 2 : 0;
        // The first `split` blocks are kept to be halved, and the pictures take those after them.
        // Odd classes are twice as wide as high and are cut across their width, which leaves
        // squares.
        for (u32 i = 0; i < ofClass[size].size(); ++i)
            layout.corners[ofClass[size][i]] = blocks[split + i];
        if (!size) return layout;
        const Coord2u dims = GetClassDims(size);
        std::vector<Coord2u> halves;
        for (u32 i = 0; i < split; ++i) {
            const Coord2u corner = blocks[i];
            halves.push_back(corner);
            halves.push_back(size % 2 ? Coord2u{corner.x + dims.x / 2, corner.y}
                                      : Coord2u{corner.x, corner.y + dims.y / 2});
        }
        blocks = std::move(halves);
    }
}
