/*
 * Runs the path engine on a made-up navigation library, so that its answers can be worked out by
 * hand. CLibrary registers itself while it lives and hands out CPlain meshes, to which the engine
 * passes its questions. The test first creates an engine without a library, so that part has to
 * stay ahead of the CLibrary object.
 */
#include <gtest/gtest.h>

#include "Map/Path/PeApi.h"
#include "Platform/PlatNavMesh.h"

namespace {

// An endless plain with a wall that stands across, from (100, 1000) to (100, -1000); its front looks towards smaller x.
class CPlain : public IPlatNavMesh {
public:
    // A third value of -1 marks a place off the mesh, here whatever has y above 5000.
    PlatNavPosition FindPosition(i32 x, i32 y, i32) override { return {x, y, y > 5000 ? -1 : 1}; }
    f32 GetHeight(const PlatNavPosition& position) override { return static_cast<f32>(position.x); }
    // Three positions come back, and CurvePath takes one away, so the number of points tells
    // whether the engine asked for a curve.
    bool FindShortestPath(const PlatNavPosition& start, const PlatNavPosition& goal,
                          std::vector<PlatNavPosition>* path) override {
        *path = {start, {5, 5, 1}, goal};
        return true;
    }
    bool CurvePath(i32, f32, f32, std::vector<PlatNavPosition>* path) override {
        path->pop_back();
        return true;
    }
    bool FindFirstCollision(const PlatNavPosition& start, Coord2i target, PlatNavLine* wall) override {
        *wall = {{100, -1000}, {100, 1000}};
        return start.x <= 100 && target.x > 100;
    }
};

class CLibrary : public IPlatNavLibrary {
public:
    CLibrary() { PlatNavLibrarySet(this); }
    // Without this, the library pointer would outlive the object and reach into later tests.
    ~CLibrary() override { PlatNavLibrarySet(nullptr); }
    void SetErrorHandler(ErrorHandler) override {}
    std::unique_ptr<IPlatNavMesh> LoadMesh(const char*, std::span<const u8> data, std::span<const Coord2i>) override {
        // The first byte decides between a mesh and a failed load, so the data must not be empty.
        return data[0] ? std::make_unique<CPlain>() : nullptr;
    }
};

}  // namespace

TEST(PathEngine, AnswersFromItsMesh) {
    constexpr u8 GOOD[] = {1}, BAD[] = {0};
    CPathEngine* engine = PeCreateWithMesh(GOOD);  // no library
    ASSERT_TRUE(engine);
    EXPECT_FALSE(PeHasMesh(*engine));
    f32 altitude;
    EXPECT_FALSE(PeQueryAltitude(*engine, {7, 0}, &altitude));
    PeDestroy(engine);

    const CLibrary library;
    EXPECT_FALSE(PeCreateWithMesh(BAD));
    engine = PeCreateWithMesh(GOOD);
    ASSERT_TRUE(engine && PeHasMesh(*engine));
    EXPECT_TRUE(PeQueryAltitude(*engine, {7.4f, 0}, &altitude));
    // The height equals x, taken as the whole number 7, and the engine turns its sign.
    EXPECT_EQ(altitude, -7);
    EXPECT_FALSE(PeQueryAltitude(*engine, {7, 6000}, &altitude));

    PathPoint points[4];
    EXPECT_EQ(PeFindPath(*engine, {0, 0, 0}, {9, 9, 0}, false, points), 3u);
    EXPECT_EQ(PeFindPath(*engine, {0, 0, 0}, {9, 9, 0}, true, points), 2u);
    // A short buffer cuts the path off instead of failing.
    EXPECT_EQ(PeFindPath(*engine, {0, 0, 0}, {9, 9, 0}, false, std::span(points, 1)), 1u);
    EXPECT_EQ(PeFindPath(*engine, {0, 0, 0}, {9, 6000, 0}, false, points), 0u);

    EXPECT_EQ(PeFindDirection(*engine, {0, 0}, {50, 50}, false, points), 1u);
    EXPECT_EQ(PeFindDirection(*engine, {0, 0}, {200, 200}, true, points), 1u);
    EXPECT_EQ(points[0].x, 100);
    EXPECT_EQ(points[0].y, 100);
    // Now the walk goes on after the wall: the straight line would be at y = 200 by its end, the
    // slide reaches 300.
    ASSERT_EQ(PeFindDirection(*engine, {0, 0}, {200, 200}, false, points), 2u);
    EXPECT_EQ(points[1].x, 100);  // along the wall
    EXPECT_EQ(points[1].y, 300);
    PeDestroy(engine);
}
