/*
 * Builds the smallest useful sight data by hand, one cube with one placement, and casts lines at
 * it. MakeData writes the tree, placements and models into separate buffers first, because each
 * chunk header needs the size of what follows it. The tests then check where lines end, how kinds
 * and placement states decide whether the cube counts, and that loading copes with data cut short
 * or altered.
 */
#include <gtest/gtest.h>

#include "Base/ByteReader.h"
#include "Map/MsChunk.h"
#include "Map/Sight/StInternal.h"

namespace {

// A cube from -1 to 1, scaled by 10 and placed at (100, 0, 0).
TArray<u8> MakeData(u32 flags) {
    TArray<u8> tree, placements, models, out;
    CByteWriter treeWriter(tree), modelWriter(models), writer(out);
    for (const u32 word : {0u, 0u, 0u, 1u, 0u})
        treeWriter.Write(word);
    // The matrix leads from the map into the model's space: x = 100 gives 0.1 * 100 - 10 = 0, and
    // the near face at x = 90 gives -1. The 77 is the key that StSetPlacementState looks for.
    const StPlacement placement = {0, {{0.1f, 0, 0, -10}, {0, 0.1f, 0, 0}, {0, 0, 0.1f, 0}}, 77};
    CByteWriter(placements).Write(placement);
    for (const u32 word : {1u, 8u, flags, 6u})
        modelWriter.Write(word);
    // One plane for each face, with the normal pointing outward: a point is inside while normal *
    // point - 1 is negative for all six.
    for (const f32 side : {-1.0f, 1.0f})
        for (u32 axis = 0; axis < 3; ++axis)
            modelWriter.Write(Coord4f{axis == 0 ? side : 0, axis == 1 ? side : 0, axis == 2 ? side : 0, -1});
    writer.Write(SIGHT_MAGIC);
    writer.Write(SIGHT_VERSION);
    const TArray<u8>* lists[] = {&tree, &placements, &models};
    for (u32 tag = 0; tag < 3; ++tag) {
        MsChunkWrite(MAP_STAGE_BLOAT, tag, lists[tag]->Count(), nullptr, &out);
        out.Append(lists[tag]->Span());
    }
    MsChunkWrite(MAP_STAGE_BLOAT, MS_CHUNK_END, 0, nullptr, &out);
    return out;
}

}  // namespace

TEST(Sight, EndsAtSolids) {
    CSight* sight = StLoad({}, {}, MakeData(12).Span());
    ASSERT_TRUE(sight);
    const struct {
        Coord3f from, to;
        f32 radius, fraction;
    } cases[] = {
        {{0, 0, 0}, {200, 0, 0}, 0, 0.45f},       // through it
        {{0, 0, 0}, {90, 0, 0}, 0, 1},            // up to it
        {{0, 11, 0}, {200, 11, 0}, 0, 1},         // past it
        {{0, 11, 0}, {200, 11, 0}, 0.2f, 0.44f},  // which is too narrow; the radius counts in the model's space
        {{100, 0, 0}, {200, 0, 0}, 0, 1},         // out of it
        {{100, 0, 0}, {200, 0, 0}, 0.2f, 0},     {{80, 0, 0}, {100, 30, 0}, 0, 1},  // past a corner
        {{80, 0, 0}, {100, 30, 0}, 0.01f, 1},                                       // also with a radius
    };
    // The first line meets the cube after 90 of 200 units, hence 0.45. A radius of 0.2 in the
    // model is 2 units on the map, so the face moves to 88 and the fraction to 0.44. A start
    // inside is free without a radius and blocked at once with one. The fraction is written even
    // if nothing is hit, and is then 1.
    for (const auto& line : cases) {
        f32 fraction;
        EXPECT_EQ(StQueryLine(*sight, line.from, line.to, 0, &fraction, line.radius), line.fraction < 1);
        EXPECT_NEAR(fraction, line.fraction, 1e-4f) << line.to.x << ' ' << line.to.y << ' ' << line.radius;
    }
    StDestroy(sight);

    // One that counts only in a state, and only when one asks for its kind.
    sight = StLoad({}, {}, MakeData(4 | SOLID_IN_STATE_2).Span());
    f32 fraction;
    const auto isBlocked = [&](u32 kinds) { return StQueryLine(*sight, {0, 0, 0}, {200, 0, 0}, kinds, &fraction); };
    EXPECT_FALSE(isBlocked(4));
    // No placement has key 78, so the second call must leave the cube in state 2.
    StSetPlacementState(*sight, 77, 2);
    StSetPlacementState(*sight, 78, 1);
    EXPECT_TRUE(isBlocked(4));
    EXPECT_FALSE(isBlocked(0));
    StDestroy(sight);
}

TEST(Sight, RefusesDamagedData) {
    TArray<u8> data = MakeData(12);
    for (u32 size = 0; size < data.Count(); ++size)
        EXPECT_FALSE(StLoad({}, {}, data.Span().first(size))) << size;
    for (u32 i = 0; i < data.Count(); ++i)
        for (const u8 change : {0x01, 0x04, 0x80}) {
            data[i] ^= change;
            // Altered data may still load, with other planes or flags, so no result is expected of
            // the query; it only has to come to an end.
            if (CSight* sight = StLoad({}, {}, data.Span())) {
                f32 fraction;
                StQueryLine(*sight, {0, 0, 0}, {200, 1, 0}, 12, &fraction, 1);
                StDestroy(sight);
            }
            data[i] ^= change;
        }
}
