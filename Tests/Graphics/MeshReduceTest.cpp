/*
 * Checks that meshes are connected and simplified without holes, torn seams or lost locked
 * vertices. Mesh builds cubes and flat sheets and passes them on: Connect finds the neighbours of
 * each triangle side, and Reduce does that first because the reduction takes the adjacency as
 * input. The tests look at the adjacency itself, then at properties of the reduced index list such
 * as its area, its outer sides and its length. The last one feeds random triangles in.
 */
#include "Graphics/GrTypes.h"
#include "Graphics/MeshReduce.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

#include "Base/Math.h"

namespace {

// The layout has to agree with FVF below: three floats of position, then one pair of texture
// coordinates. The reduction reads the raw vertices by that description.
struct Vertex {
    Coord3f position;
    Coord2f uv;
};
constexpr u32 FVF = GR_FVF_POSITION | GR_FVF_TEXCOORDS(1);

struct Mesh {
    std::vector<Vertex> vertices;
    std::vector<u16> indices;

    // Splits the quad along the side from b to d. The first triangle has that diagonal as its
    // second side and the second triangle as its third, which is what the checks on raw[1] and
    // raw[5] below count on.
    void AddQuad(u32 a, u32 b, u32 c, u32 d) {  // clockwise
        for (u32 i : {a, b, d, b, c, d})
            indices.push_back(static_cast<u16>(i));
    }
    // A flat sheet of squares with sides of 10.
    void AddSheet(f32 left, u32 across, u32 down, f32 firstU) {
        // Read before vertices are added, so that a second sheet's indices start behind those of
        // the first. Indices have 16 bits, which limits a mesh to 65536 vertices.
        const u32 first = static_cast<u32>(vertices.size());
        for (u32 y = 0; y <= down; ++y)
            for (u32 x = 0; x <= across; ++x)
                vertices.push_back({{left + 10.0f * x, 10.0f * y, 0}, {firstU + 0.1f * x, 0.1f * y}});
        for (u32 y = 0; y < down; ++y)
            for (u32 x = 0; x < across; ++x) {
                // A row has across + 1 vertices. With across = 10, the square at x = 3, y = 2 of
                // the first sheet gets a = 25 and the corners 25, 26, 37 and 36.
                const u32 a = first + y * (across + 1) + x;
                AddQuad(a, a + 1, a + across + 2, a + across + 1);
            }
    }
    u32 VertexCount() const { return static_cast<u32>(vertices.size()); }
    // Returns 0 for a well formed mesh and 1 for the one below with a triangle that stands there
    // twice. The index list is passed in so that a reduced one can be connected as well.
    i32 Connect(const u16* index, u32 indexCount, MeshAdjacency* adjacency, f32 tolerance = 0.1f) const {
        return MeshReduceAdjBuild(sizeof(Vertex), VertexCount(), vertices.data(), indexCount, index, tolerance,
                                  adjacency);
    }
    i32 Connect(MeshAdjacency* adjacency, f32 tolerance = 0.1f) const {
        return Connect(indices.data(), static_cast<u32>(indices.size()), adjacency, tolerance);
    }
    // The vertices stay as they are; the result is a new index list into them.
    std::vector<u16> Reduce(f32 maximumError, std::span<const u16> locks = {}) const {
        MeshAdjacency adjacency;
        Connect(&adjacency);
        TArray<u16> result;
        MeshReduceByError(FVF, VertexCount(), vertices.data(), static_cast<u32>(indices.size()), indices.data(),
                          static_cast<u32>(locks.size()), locks.data(), adjacency, maximumError, 100, 100, &result);
        return {result.begin(), result.end()};
    }
    f32 GetArea(const std::vector<u16>& index) const {  // seen from above; what has turned over counts against it
        f32 area = 0;
        for (std::size_t i = 0; i < index.size(); i += 3) {
            const Coord3f a = vertices[index[i]].position;
            // The z of the cross product is twice the signed area. Each half of an upright square
            // of the sheet adds 50, a flipped one takes 50 away, so folds and holes both show in
            // the sum.
            area += MathCross(vertices[index[i + 1]].position - a, vertices[index[i + 2]].position - a).z / 2;
        }
        return area;
    }
};

// A side without a neighbour is marked -1.
u32 CountOpenSides(const TArray<i32>& neighbors) {
    return static_cast<u32>(std::count(neighbors.begin(), neighbors.end(), -1));
}

}  // namespace

TEST(MeshReduce, ConnectsWhatLiesAtTheSamePlace) {
    Mesh cube;  // with vertices of its own for each face
    constexpr u32 FACES[6][4] = {{0, 1, 3, 2}, {4, 6, 7, 5}, {0, 4, 5, 1}, {2, 3, 7, 6}, {0, 2, 6, 4}, {1, 5, 7, 3}};
    for (const auto& face : FACES) {
        const u32 first = cube.VertexCount();
        // The bits of the corner number choose x, y and z, each 0 or 10: corner 6 is {0, 10, 10}.
        // Eight places end up with three vertices each, 24 in all.
        for (u32 corner : face)
            cube.vertices.push_back({{10.0f * (corner & 1), 5.0f * (corner & 2), 2.5f * (corner & 4)}, {}});
        cube.AddQuad(first, first + 1, first + 2, first + 3);
    }
    MeshAdjacency adjacency;
    EXPECT_EQ(cube.Connect(&adjacency), 0);
    // Of 36 sides, the diagonals account for 12. raw compares indices, so faces with vertices of
    // their own don't touch there; welded compares places and finds the cube closed.
    EXPECT_EQ(CountOpenSides(adjacency.raw), 24u);  // all but the two sides of each face's diagonal
    EXPECT_EQ(CountOpenSides(adjacency.welded), 0u);
    // A group is a count followed by its vertices, the highest first. Corner 0 is used by vertices
    // 0, 8 and 16, hence 3, 16, 8, 0.
    ASSERT_EQ(adjacency.groups.Count(), 8u * 4);
    EXPECT_EQ(std::vector<u16>(adjacency.groups.begin(), adjacency.groups.begin() + 4),
              (std::vector<u16>{3, 16, 8, 0}));
    EXPECT_EQ(adjacency.raw[1], 1);  // from the second corner to the third
    EXPECT_EQ(adjacency.raw[5], 0);

    std::copy_n(cube.indices.begin(), 3, cube.indices.begin() + 3);  // twice the same triangle
    EXPECT_EQ(cube.Connect(&adjacency), 1);
}

TEST(MeshReduce, WeldsWithinTheTolerance) {
    Mesh mesh;
    // Neighbouring heights differ by less than the tolerance of 0.1, but the first and the last by
    // 0.11. The third vertex must not join through the second, and a vertex left alone gets no
    // group.
    for (f32 z : {0.2f, 0.25f, 0.31f})
        mesh.vertices.push_back({{0, 0, z}, {}});
    mesh.indices = {0, 1, 2};
    MeshAdjacency adjacency;
    mesh.Connect(&adjacency);
    EXPECT_EQ(std::vector<u16>(adjacency.groups.begin(), adjacency.groups.end()), (std::vector<u16>{2, 1, 0}));
}

TEST(MeshReduce, FlatSheetsKeepTheirOutlineAndTheirSeam) {
    Mesh mesh;
    mesh.AddSheet(0, 10, 20, 0);
    mesh.AddSheet(100, 10, 20, 5);  // beside it, with another part of the texture
    const std::vector<u16> reduced = mesh.Reduce(8);
    EXPECT_LT(reduced.size(), mesh.indices.size() / 4);
    // Two sheets of 100 by 200 lie side by side, so the area has to remain 40000.
    EXPECT_NEAR(mesh.GetArea(reduced), 200 * 200, 0.01f);
    MeshAdjacency adjacency;
    mesh.Connect(reduced.data(), static_cast<u32>(reduced.size()), &adjacency);
    for (u32 i = 0; i < reduced.size(); ++i) {
        // The next corner of the same triangle; the third one wraps round to the first.
        const Vertex &a = mesh.vertices[reduced[i]], &b = mesh.vertices[reduced[i % 3 == 2 ? i - 2 : i + 1]];
        // Inside a sheet u spans at most 1, whereas from one sheet to the other it jumps by at
        // least 4.
        EXPECT_LT(std::fabs(a.uv.x - b.uv.x), 1.1f);  // nothing stretches across the seam
        if (adjacency.welded[i] != -1) continue;
        // A side still open after welding has to lie on the outer border. A crack along the seam
        // would leave open sides with their middle at x = 100. Comparing exactly works as all
        // coordinates are multiples of 10.
        const Coord3f middle = (a.position + b.position) * 0.5f;
        EXPECT_TRUE(middle.x == 0 || middle.x == 200 || middle.y == 0 || middle.y == 200);
    }
}

TEST(MeshReduce, LockedVerticesStay) {
    Mesh mesh;
    mesh.AddSheet(0, 20, 20, 0);
    // The sheet has 21 vertices in a row: 0, 20 and 440 are corners, 220 is the centre, and 100
    // and 313 lie at no special place.
    const std::vector<u16> locks = {0, 20, 100, 220, 313, 440};
    const std::vector<u16> reduced = mesh.Reduce(1000, locks);
    EXPECT_LT(reduced.size(), 100u);
    for (u16 vertex : locks)
        EXPECT_TRUE(std::count(reduced.begin(), reduced.end(), vertex)) << vertex;
    std::vector<u16> all(mesh.VertexCount());
    for (u32 i = 0; i < all.size(); ++i)
        all[i] = static_cast<u16>(i);
    // With nothing free to move, even the order of the indices has to survive.
    EXPECT_EQ(mesh.Reduce(1000, all), mesh.indices);
}

TEST(MeshReduce, StopsAtTheWantedNumber) {
    Mesh mesh;
    mesh.AddSheet(0, 20, 20, 0);
    // Bends the sheet, so that removing vertices has a cost and the number of faces is what ends
    // the reduction.
    for (Vertex& vertex : mesh.vertices)
        vertex.position.z = 5 * std::sin(vertex.position.x / 20) * std::cos(vertex.position.y / 30);
    MeshAdjacency adjacency;
    mesh.Connect(&adjacency);
    TArray<u16> result;
    result.Add(7);  // what stands there stays
    MeshReduceByFaceCount(FVF, mesh.VertexCount(), mesh.vertices.data(), 2400, mesh.indices.data(), 0, nullptr,
                          adjacency, 200, 100, 100, &result);
    EXPECT_EQ(result[0], 7);
    // The 800 triangles may not fall below 200, but a few more may remain: up to 259 pass. The 1
    // is the entry that stood there before.
    EXPECT_GE(result.Count(), 1 + 200u * 3);
    EXPECT_LT(result.Count(), 1 + 260u * 3);
}

// Whatever a model file holds, the result is made of its vertices.
TEST(MeshReduce, EndsWithAnyTriangles) {
    // A fixed seed makes the runs the same each time, so a failure can be repeated.
    std::mt19937 random(1);
    for (u32 run = 0; run < 300; ++run) {
        Mesh mesh;
        // Up to 62 vertices share as few as one place across, which yields many coincident
        // vertices and triangles without area.
        const u32 vertexCount = 3 + random() % 60, places = 1 + random() % 20;
        for (u32 i = 0; i < vertexCount; ++i)
            mesh.vertices.push_back(
                {{f32(random() % places), f32(random() % places), f32(random() % 3)}, {f32(random() % 3), 0}});
        // Every tenth run has a coordinate that compares with nothing. Those runs are even, so
        // they meet the unlimited error below.
        if (run % 10 == 0) mesh.vertices[1].position.x = NAN;
        for (u32 i = 3 * (1 + random() % 100); i--;)
            mesh.indices.push_back(static_cast<u16>(random() % vertexCount));
        const std::vector<u16> reduced = mesh.Reduce(run % 2 ? 1 : INFINITY);
        EXPECT_LE(reduced.size(), mesh.indices.size());
        EXPECT_EQ(reduced.size() % 3, 0u);
        for (u16 index : reduced)
            EXPECT_LT(index, vertexCount);
    }
}
