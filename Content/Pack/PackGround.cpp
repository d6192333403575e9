#include <fstream>

#include "Base/Riff.h"
#include "Map/Path/PathApi.h"
#include "Pack/Pack.h"
#include "Pack/PackMap.h"
#include "Text/ConstFile.h"

// The grid of Realm/Game/Ground.h: what the paths of the expanded map say of the middle of each cell.

namespace {

constexpr u32 CELLS = 256;
constexpr u8 STREAM_EXPANDED = 1;
constexpr u32 CHUNK_PATHS = 0x20000008;

std::string MakeGrid(const CPath& path) {
    std::string cells(CELLS * CELLS, 0);
    const auto middle = [](u32 cell) { return (static_cast<f32>(cell) + 0.5f) * VALLEY_SIZE / CELLS; };
    for (u32 plane = 0; plane < PathGetMapCount(path); ++plane)
        for (u32 index = 0; index < cells.size(); ++index)
            if (PathIsPointFree(path, VALLEY_RECT, {middle(index % CELLS), middle(index / CELLS), plane}))
                cells[index] = static_cast<char>(1 + plane);
    return cells;
}

}  // namespace

bool PackGround(const std::filesystem::path& target) {
    const HFile file = FileOpenArchiveId({}, FILE_MAP, STREAM_EXPANDED, FILE_OPEN_READ);
    if (!file) return true;  // left out
    const std::span<const u8> data = FileLock(file);
    const HRiff riff = RiffOpen(RIFF_OPEN_IN_PLACE, data);
    CMsProgress progress;
    CPath* const path = PathLoad({}, RiffChunkLock(riff, CHUNK_PATHS), progress);
    const bool isWritten = path && (std::ofstream(target, std::ios::binary) << MakeGrid(*path)).flush();
    if (path) PathDestroy(path);
    RiffChunkUnlock(riff, CHUNK_PATHS);
    HandleClose(riff);
    FileUnlock(file, data.data());
    HandleClose(file);
    return isWritten;
}
