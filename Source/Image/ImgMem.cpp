/*
 * Places an image in a single heap block and can later work out from the block itself how it was
 * laid out. ImgMemLayout derives the level offsets in one walk from the smallest level up, and
 * allocation, resizing and validation share that walk, so a change to it reaches all three. The
 * number of table slots isn't stored; it is recovered from the distance between the table and the
 * smallest level. Resizing therefore needs an intact table, while validation checks the block's
 * size before it trusts a pointer.
 */
#include "Image/ImgMem.h"

#include <algorithm>
#include <cstring>

#include "Base/Assert.h"
#include "Base/Mem.h"
#include "Image/ImgFormat.h"

namespace {

constexpr u32 CUBE_FACES = 6;
constexpr std::size_t CUBE_TABLE_BYTES = CUBE_FACES * sizeof(u8**);
constexpr std::size_t PALETTE_BYTES = 256 * sizeof(GrColor);
constexpr std::size_t HEAP_SLACK = 4096;  // the heap may give a block this much more than was asked for

// `multiple` must be a power of two: Align(10, 4) is 13 & ~3, which is 12.
constexpr std::size_t Align(std::size_t bytes, std::size_t multiple) {
    return (bytes + multiple - 1) & ~(multiple - 1);
}

u32 SettleLevels(const Coord2u& dims, u32 levels) {
    const u32 full = ImgCalcLevels(dims);
    return levels && levels <= full ? levels : full;
}

struct ImgMemLayout {
    u32 format;
    Coord2u dims;
    u32 levels;
    u32 levelSlots;  // at least one more than levels
    bool palette;

    std::size_t TableBytes() const { return levelSlots * sizeof(u8*); }
    std::size_t PaletteBytes() const { return palette ? PALETTE_BYTES : 0; }

    // Calls visit(level, offset) from the smallest level to the largest; answers where the last one ends.
    template <class F>
    std::size_t ForEachLevel(F visit) const {
        ASSERT(levelSlots > levels);
        // With 8-byte pointers and 12 slots, a 4 x 4 L8 image of three levels has level 2 at 96,
        // level 1 at 100 and level 0 at 104, and ends at 120.
        std::size_t offset = TableBytes() + PaletteBytes();
        for (u32 level = levels; level--;) {
            visit(level, offset);
            offset += Align(ImgCalcLevelSize(format, dims, level), 4);
        }
        return offset;
    }
    std::size_t Bytes() const {
        return ForEachLevel([](u32, std::size_t) {});
    }
    // Levels end on multiples of 4, but the next face begins with pointers: where these take 8
    // bytes, 100 becomes 104.
    std::size_t FaceBytes() const { return Align(Bytes(), alignof(u8*)); }

    u8** WriteTable(u8* block) const {
        u8** table = reinterpret_cast<u8**>(block);
        ForEachLevel([&](u32 level, std::size_t offset) { table[level] = block + offset; });
        // All spare slots are cleared: ImgMemSetLevels counts levels up to the first null, and
        // HasTable expects every slot after the levels to be null.
        std::fill(table + levels, table + levelSlots, nullptr);
        return table;
    }
    // Reads all slots of the table, so the caller must first make sure that the block is large
    // enough for the layout.
    bool HasTable(const u8* block) const {
        const auto table = reinterpret_cast<const u8* const*>(block);
        bool same = true;
        ForEachLevel([&](u32 level, std::size_t offset) { same &= table[level] == block + offset; });
        return same && std::all_of(table + levels, table + levelSlots, [](const u8* slot) { return !slot; });
    }
};

// Leaves at least five slots beyond the levels, one of them for the closing null, so that
// ImgMemSetLevels can add levels without a larger table. Three levels get 12 slots, nine get 14.
ImgMemLayout NewLayout(u32 format, const Coord2u& dims, u32 levels, bool palette) {
    levels = SettleLevels(dims, levels);
    return {format, dims, levels, std::max(levels + 5, 12u), palette};
}

// The number of slots between a table and the smallest level, if the block can hold such a table at all.
u32 SlotsBetween(const void* table, const u8* smallest, std::size_t paletteBytes, std::size_t blockBytes) {
    // Subtracts integers, since the pointer may not belong to this block at all. One that lies
    // below the table wraps round to a huge distance, which the upper bound turns away.
    const std::size_t bytes = reinterpret_cast<std::uintptr_t>(smallest) - reinterpret_cast<std::uintptr_t>(table);
    if (bytes < paletteBytes || bytes > blockBytes || (bytes - paletteBytes) % sizeof(u8*)) return 0;
    return static_cast<u32>((bytes - paletteBytes) / sizeof(u8*));
}

}  // namespace

u8** ImgMemAlloc(u32 format, const Coord2u& dims, u32 levels, GrColor** palette) {
    // A paletted format gets room for a palette only if the caller asks for it with a non-null
    // `palette`; ImgMemIsValid has to be told the same choice.
    const bool paletted = palette && ImgFmtClassify(format) & IMG_FMT_PALETTED;
    const ImgMemLayout layout = NewLayout(format, dims, levels, paletted);
    u8* block = static_cast<u8*>(MemAlloc(layout.Bytes()));
    if (palette) *palette = paletted ? reinterpret_cast<GrColor*>(block + layout.TableBytes()) : nullptr;
    return layout.WriteTable(block);
}

u8*** ImgMemAllocCube(u32 format, const Coord2u& dims, u32 levels) {
    ASSERT(!(ImgFmtClassify(format) & IMG_FMT_PALETTED));
    const ImgMemLayout layout = NewLayout(format, dims, levels, false);
    const std::size_t faceBytes = layout.FaceBytes();
    u8* block = static_cast<u8*>(MemAlloc(CUBE_TABLE_BYTES + CUBE_FACES * faceBytes));
    u8*** faces = reinterpret_cast<u8***>(block);
    for (u32 face = 0; face < CUBE_FACES; ++face)
        faces[face] = layout.WriteTable(block + CUBE_TABLE_BYTES + face * faceBytes);
    return faces;
}

// The block must come from a layout without palette and hold at least one level. If the image
// moves, the old block is freed, so callers must go on with the returned pointer.
u8** ImgMemSetLevels(u8** block, u32 format, const Coord2u& dims, u32 levels) {
    ASSERT(!(ImgFmtClassify(format) & IMG_FMT_PALETTED));
    levels = SettleLevels(dims, levels);
    u32 prevLevels = 0;
    while (block[prevLevels])
        ++prevLevels;
    ASSERT(prevLevels);
    if (levels == prevLevels) return block;

    u8* bytes = reinterpret_cast<u8*>(block);
    // With no palette in between, the distance from the table to the smallest level consists of
    // slots alone.
    const u32 levelSlots = static_cast<u32>((block[prevLevels - 1] - bytes) / sizeof(u8*));
    if (levelSlots > levels) {
        // Keeping the old slot count keeps the smallest level at its offset, and with it every
        // level that stays. Levels come or go at the end of the block, so only the table has to be
        // written anew.
        const ImgMemLayout layout{format, dims, levels, levelSlots, false};
        const std::size_t size = layout.Bytes();
        // A heap that can't shrink a block where it lies would keep the dropped level's memory: move then.
        if (MemRealloc(block, size, MEM_FLAG_INPLACE) && MemSize(block) <= size + HEAP_SLACK)
            return layout.WriteTable(bytes);
    }

    u8** moved = ImgMemAlloc(format, dims, levels, nullptr);
    // Levels are matched from the smallest end. Going from 3 to 5, `added` is 2 and new levels 2
    // to 4 come from old 0 to 2; going from 5 to 3, `dropped` is 2 and new levels 0 to 2 come from
    // old 2 to 4.
    const u32 added = levels > prevLevels ? levels - prevLevels : 0;
    const u32 dropped = levels < prevLevels ? prevLevels - levels : 0;
    for (u32 level = added; level < levels; ++level)
        std::memcpy(moved[level], block[level - added + dropped], ImgCalcLevelSize(format, dims, level));
    MemFree(block);
    return moved;
}

bool ImgMemIsValid(const u8* const* block, u32 format, const Coord2u& dims, u32 levels, bool palette) {
    palette = palette && ImgFmtClassify(format) & IMG_FMT_PALETTED;
    levels = SettleLevels(dims, levels);
    const std::size_t size = block ? MemSize(block) : 0;
    // The block must hold the pointers and their closing null before block[levels - 1] may be
    // read.
    if (size <= (levels + 1) * sizeof(u8*)) return false;

    const u32 levelSlots = SlotsBetween(block, block[levels - 1], palette ? PALETTE_BYTES : 0, size);
    if (levelSlots <= levels) return false;
    const ImgMemLayout layout{format, dims, levels, levelSlots, palette};
    const std::size_t expected = layout.Bytes();
    // The size is tested first, because HasTable reads as many slots as the recovered count says.
    return size >= expected && size <= expected + HEAP_SLACK && layout.HasTable(reinterpret_cast<const u8*>(block));
}

bool ImgMemIsValidCube(const u8* const* const* block, u32 format, const Coord2u& dims, u32 levels) {
    ASSERT(!(ImgFmtClassify(format) & IMG_FMT_PALETTED));
    levels = SettleLevels(dims, levels);
    const std::size_t size = block ? MemSize(block) : 0;
    if (size <= CUBE_TABLE_BYTES + (levels + 1) * sizeof(u8*)) return false;

    const u8* firstFace = reinterpret_cast<const u8*>(block) + CUBE_TABLE_BYTES;
    const u8* smallest = reinterpret_cast<const u8* const*>(firstFace)[levels - 1];
    // The first face gives the slot count for all six; a face with another count fails HasTable
    // below.
    const u32 levelSlots = SlotsBetween(firstFace, smallest, 0, size - CUBE_TABLE_BYTES);
    if (levelSlots <= levels) return false;
    const ImgMemLayout layout{format, dims, levels, levelSlots, false};
    const std::size_t faceBytes = layout.FaceBytes(), expected = CUBE_TABLE_BYTES + CUBE_FACES * faceBytes;
    if (size < expected || size > expected + HEAP_SLACK) return false;
    for (u32 face = 0; face < CUBE_FACES; ++face) {
        const u8* table = firstFace + face * faceBytes;
        if (reinterpret_cast<const u8*>(block[face]) != table || !layout.HasTable(table)) return false;
    }
    return true;
}
