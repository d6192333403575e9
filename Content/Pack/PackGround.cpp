/*
 * Samples the paths of two maps into grids of one byte per cell and writes both to one file, the
 * valley's before the shore's, without a header. A map whose paths don't load gives an empty grid,
 * which makes the whole call fail.
 */
#include <fstream>

#include "Base/Riff.h"
#include "Map/Path/PathApi.h"
#include "Pack/Pack.h"
#include "Pack/PackMap.h"
#include "Pack/Shore.h"
#include "Text/ConstLand.h"

// The grids of Realm/Game/Ground.h, one for each land: what the paths of the expanded map say of the middle of each
// cell.

namespace {

constexpr u32 CELLS = 512;
constexpr u8 STREAM_EXPANDED = 1;
constexpr u32 CHUNK_PATHS = 0x20000008;

std::string MakeGrid(const CPath& path, const Rect4f& rect) {
    constexpr f32 CELL_SIZE = 24;
    std::string cells(CELLS * CELLS, 0);
    const auto middle = [](u32 cell) { return (static_cast<f32>(cell) + 0.5f) * CELL_SIZE; };
    // A cell that is free on no plane stays 0. Where planes overlap, the highest number wins, as
    // it is written last.
    for (u32 plane = 0; plane < PathGetMapCount(path); ++plane)
        for (u32 index = 0; index < cells.size(); ++index) {
            // Rows follow each other: index 513 is column 1 of row 1, with its middle at 36, 36.
            const f32 x = middle(index % CELLS), y = middle(index / CELLS);
            if (x < rect.right && y < rect.top && PathIsPointFree(path, rect, {x, y, plane}))
                cells[index] = static_cast<char>(1 + plane);
        }
    return cells;
}

std::string ReadGrid(u32 fileId, const Rect4f& rect) {
    const HFile file = FileOpenArchiveId({}, fileId, STREAM_EXPANDED, FILE_OPEN_READ);
    if (!file) return std::string(CELLS * CELLS, 1);  // left out
    const std::span<const u8> data = FileLock(file);
    const HRiff riff = RiffOpen(RIFF_OPEN_IN_PLACE, data);
    CMsProgress progress;
    CPath* const path = PathLoad({}, RiffChunkLock(riff, CHUNK_PATHS), progress);
    const std::string grid = path ? MakeGrid(*path, rect) : "";
    if (path) PathDestroy(path);
    RiffChunkUnlock(riff, CHUNK_PATHS);
    HandleClose(riff);
    FileUnlock(file, data.data());
    HandleClose(file);
    return grid;
}

}  // namespace

bool PackGround(const std::filesystem::path& target) {
    const std::string valley = ReadGrid(ConstLandGetMapFile(LAND_VALLEY), VALLEY_RECT),
                      shore = ReadGrid(ConstLandGetMapFile(LAND_SHORE), SHORE_RECT);
    // The target is opened only if both grids exist, so a failure before that leaves an old file
    // as it was. The flush brings write errors into the result.
    return !valley.empty() && !shore.empty() && (std::ofstream(target, std::ios::binary) << valley << shore).flush();
}
