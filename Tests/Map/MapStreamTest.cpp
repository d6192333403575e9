/*
 * Checks the small tools that map files are read and written with: chunk headers, the progress of
 * nested tasks and the grid of vertices. Headers are written for each stage and read back, or read
 * from bytes made by hand with a length that is too large. The grid is walked in runs and compared
 * with a plain loop over rows and columns.
 */
#include <gtest/gtest.h>

#include "Map/MapIter.h"
#include "Map/MsChunk.h"
#include "Map/MsProgress.h"

TEST(MsChunk, ReadsWhatItWrote) {
    for (const EMapStage stage : {MAP_STAGE_RAW, MAP_STAGE_STRIP, MAP_STAGE_BLOAT}) {
        TArray<u8> data;
        u32 position = 0;
        MsChunkWrite(stage, 7, 0, &position, &data);
        CByteWriter(data).Write<u16>(0x1234);
        if (stage != MAP_STAGE_STRIP) MsChunkEnd(stage, position, &data);
        MsChunkWrite(stage, MS_CHUNK_END, 0, nullptr, &data);
        // A header takes 5 bytes, one for the number and four for the length, but only the one
        // byte in the strip stage. Two headers and the 2 bytes of content make 12 or 4.
        EXPECT_EQ(data.Count(), stage == MAP_STAGE_STRIP ? 4u : 12u);

        CByteReader reader(data.Span());
        CByteReader other = reader;
        EXPECT_FALSE(MsChunkRead(stage, other, 8));  // but the header is taken
        EXPECT_EQ(other.Read<u16>(), 0x1234);
        u32 length = 2;
        EXPECT_TRUE(MsChunkRead(stage, reader, 7, stage == MAP_STAGE_STRIP ? nullptr : &length));
        EXPECT_EQ(length, 2u);
        EXPECT_EQ(reader.Read<u16>(), 0x1234);
        EXPECT_TRUE(MsChunkRead(stage, reader, MS_CHUNK_END));
        EXPECT_TRUE(reader.IsAtEnd());
    }
}

TEST(MsChunk, RefusesLengthsBeyondTheEnd) {
    const u8 data[] = {3, 2, 0, 0, 0, 9};
    u32 length = 0;
    CByteReader reader(data);
    // The length is handed out and the header consumed even though the read fails.
    EXPECT_FALSE(MsChunkRead(MAP_STAGE_BLOAT, reader, 3, &length));
    EXPECT_EQ(length, 2u);
    EXPECT_EQ(reader.Left(), 1u);
    EXPECT_FALSE(MsChunkRead(MAP_STAGE_BLOAT, reader, 9));  // no room for a header
    EXPECT_EQ(reader.Left(), 1u);
}

TEST(MsProgress, MovesWhenTasksEnd) {
    std::vector<f32> reports;
    CMsProgress progress([](void* user, f32 at) { static_cast<std::vector<f32>*>(user)->push_back(at); }, &reports);
    // A share is part of the whole task around it, not of what is left: both inner halves are
    // 0.25, and the second ends at 0.5. Only Pop reports.
    progress.Push(0.5f);
    progress.Push(0.5f);
    progress.Pop();
    progress.Push(0.5f);
    progress.Pop();
    progress.Pop();
    progress.Push(0.5f);
    progress.Pop();
    EXPECT_EQ(reports, (std::vector<f32>{0.25f, 0.5f, 0.5f, 1}));
}

TEST(MapGrid, HoldsEachVertexOnce) {
    constexpr u32 WIDTH = 64, HEIGHT = 96;
    TMapGrid<u32> grid;
    // 64 by 96 cells have 65 by 97 vertices, hence the loops up to and including the size.
    grid.Create({WIDTH, HEIGHT});
    for (u32 y = 0; y <= HEIGHT; ++y)
        for (u32 x = 0; x <= WIDTH; ++x)
            grid.At(x, y) = 1000 * y + x;
    for (const MapCellRect& rect :
         {MapCellRect{0, 0, WIDTH + 1, HEIGHT + 1}, {30, 31, 34, 65}, {64, 0, 65, 97}, {5, 5, 5, 9}}) {
        std::vector<u32> expected, found;
        for (u32 y = rect.y0; y < rect.y1; ++y)
            for (u32 x = rect.x0; x < rect.x1; ++x)
                expected.push_back(1000 * y + x);
        if (rect.IsEmpty()) expected.clear();
        for (TMapIter iter(grid, rect); !iter.IsAtEnd(); iter.NextRun())
            found.insert(found.end(), iter.Run().begin(), iter.Run().end());
        EXPECT_EQ(found, expected);
    }
}
