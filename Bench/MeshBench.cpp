#include <benchmark/benchmark.h>
#include <meshoptimizer.h>

#include <cmath>
#include <cstdio>
#include <functional>
#include <string>
#include <vector>

#include "Base/Math.h"
#include "Graphics/GrTypes.h"
#include "Graphics/MeshReduce.h"

// Meshes of about 10,000 triangles are brought down to a quarter, with nothing but positions, since the peer counts
// nothing else. The notes tell how far the results miss the meshes.

namespace {

struct Mesh {
    std::vector<Coord3f> vertices;
    std::vector<u16> indices;

    // A sheet of squares that `place` bends; u and v run from 0 to 1.
    void AddSheet(u32 across, u32 down, const std::function<Coord3f(f32 u, f32 v)>& place) {
        const u32 first = static_cast<u32>(vertices.size());
        for (u32 y = 0; y <= down; ++y)
            for (u32 x = 0; x <= across; ++x)
                vertices.push_back(place(static_cast<f32>(x) / across, static_cast<f32>(y) / down));
        for (u32 y = 0; y < down; ++y)
            for (u32 x = 0; x < across; ++x) {
                const u32 a = first + y * (across + 1) + x, b = a + 1, c = a + across + 1, d = c + 1;
                for (u32 i : {a, b, c, b, d, c})
                    indices.push_back(static_cast<u16>(i));
            }
    }
};

f32 Bumps(const Coord3f& p) {
    return std::sin(p.x * 3) * std::sin(p.y * 4 + 1) * std::sin(p.z * 5 + 2) +
           0.3f * std::sin(p.x * 11 + p.y * 7 + p.z * 13);
}

Mesh MakeHills() {  // ends somewhere
    Mesh mesh;
    mesh.AddSheet(70, 70, [](f32 u, f32 v) { return Coord3f{u * 1000, v * 1000, 100 * Bumps({u * 2, v * 2, u + v})}; });
    return mesh;
}

Mesh MakeRock() {  // closed, of six sheets
    Mesh mesh;
    for (u32 side = 0; side < 6; ++side)
        mesh.AddSheet(29, 29, [side](f32 u, f32 v) {
            const f32 a = std::tan((u - 0.5f) * MATH_PI / 2), b = std::tan((v - 0.5f) * MATH_PI / 2);
            const Coord3f faces[] = {{a, b, 1}, {b, a, -1}, {1, a, b}, {-1, b, a}, {b, 1, a}, {a, -1, b}};
            const Coord3f p = MathNormalize(faces[side]);
            return p * (100 + 15 * Bumps(p));
        });
    return mesh;
}

Mesh MakeRope() {  // a knot
    Mesh mesh;
    const auto path = [](f32 t) {
        const f32 radius = 100 + 40 * std::cos(3 * t);
        return Coord3f{radius * std::cos(2 * t), radius * std::sin(2 * t), 40 * std::sin(3 * t)};
    };
    mesh.AddSheet(250, 20, [&](f32 u, f32 v) {
        const f32 t = u * 2 * MATH_PI, angle = v * 2 * MATH_PI;
        const Coord3f along = MathNormalize(path(t + 0.01f) - path(t - 0.01f));
        const Coord3f side = MathNormalize(MathCross(along, {0, 0, 1})), up = MathCross(side, along);
        return path(t) + side * (15 * std::cos(angle)) + up * (15 * std::sin(angle));
    });
    return mesh;
}

Mesh MakeGear() {  // flat faces and sharp edges
    Mesh mesh;
    const auto rim = [](f32 u) {
        const f32 tooth = u * 20 - std::floor(u * 20), angle = u * 2 * MATH_PI;
        const f32 height = std::clamp(std::min(tooth - 0.25f, 1 - tooth) * 4, 0.0f, 1.0f);
        return Coord2f{std::cos(angle), std::sin(angle)} * (80 + 20 * height);
    };
    for (bool isTop : {false, true})
        mesh.AddSheet(160, 10, [&](f32 u, f32 v) {
            const Coord2f p = rim(isTop ? 1 - u : u) * (0.2f + 0.8f * v);
            return Coord3f{p.x, p.y, isTop ? 10.0f : -10.0f};
        });
    mesh.AddSheet(160, 8, [&](f32 u, f32 v) { return Coord3f{rim(u).x, rim(u).y, v * 20 - 10}; });
    mesh.AddSheet(160, 3, [&](f32 u, f32 v) {
        const Coord2f p = rim(1 - u) * 0.2f;
        return Coord3f{p.x, p.y, v * 20 - 10};
    });
    return mesh;
}

// ---- The mean distance (root of the squares) between two surfaces ----

struct Triangle {
    Coord3f a, b, c, middle;
    f32 radius;
    f32 GetDistance(const Coord3f& p) const {
        f32 u, v;
        MathBarycentric(a, b, c, p, &u, &v);
        const bool isInside = u >= 0 && v >= 0 && u + v <= 1;
        const Coord3f way = p - (isInside ? a + (b - a) * u + (c - a) * v : MathTriangleNearestEdgePoint(p, a, b, c));
        return MathLength(way);
    }
};

std::vector<Triangle> GetTriangles(const Mesh& mesh, const std::vector<u16>& indices) {
    std::vector<Triangle> triangles;
    for (std::size_t i = 0; i < indices.size(); i += 3) {
        Triangle t = {mesh.vertices[indices[i]], mesh.vertices[indices[i + 1]], mesh.vertices[indices[i + 2]], {}, 0};
        t.middle = (t.a + t.b + t.c) * (1 / 3.0f);
        for (const Coord3f& corner : {t.a, t.b, t.c})
            t.radius = std::max(t.radius, MathLength(corner - t.middle));
        triangles.push_back(t);
    }
    return triangles;
}

f64 GetMeanSquare(const std::vector<Triangle>& from, const std::vector<Triangle>& to) {
    f64 sum = 0;
    for (const Triangle& start : from) {
        f32 nearest = INFINITY;
        for (const Triangle& end : to) {
            const Coord3f way = end.middle - start.middle;
            const f32 reach = nearest + end.radius;
            if (MathDot(way, way) < reach * reach) nearest = std::min(nearest, end.GetDistance(start.middle));
        }
        sum += f64{nearest} * nearest;
    }
    return sum / static_cast<f64>(from.size());
}

std::string Describe(const Mesh& mesh, const std::vector<u16>& result) {
    const std::vector<Triangle> before = GetTriangles(mesh, mesh.indices), after = GetTriangles(mesh, result);
    char text[64];
    std::snprintf(text, sizeof text, "%zu miss by %.3f", after.size(),
                  std::sqrt((GetMeanSquare(before, after) + GetMeanSquare(after, before)) / 2));
    return text;
}

// ---- Both ----

void Reduce(const Mesh& mesh, TArray<u16>* result) {
    static MeshAdjacency s_adjacency;
    const u32 vertexCount = static_cast<u32>(mesh.vertices.size()), indexCount = static_cast<u32>(mesh.indices.size());
    MeshReduceAdjBuild(sizeof(Coord3f), vertexCount, mesh.vertices.data(), indexCount, mesh.indices.data(), 0.1f,
                       &s_adjacency);
    result->Truncate(0);
    MeshReduceByFaceCount(GR_FVF_POSITION, vertexCount, mesh.vertices.data(), indexCount, mesh.indices.data(), 0,
                          nullptr, s_adjacency, indexCount / 3 / 4, 10, 1, result);  // the peer's weights
}

template <Mesh (*make)()>
void Ours(benchmark::State& state) {
    const Mesh mesh = make();
    TArray<u16> result;
    for (auto _ : state)
        Reduce(mesh, &result);
    static const std::string s_label = Describe(mesh, {result.begin(), result.end()});
    state.SetLabel(s_label);
}

template <Mesh (*make)()>
void Meshoptimizer(benchmark::State& state) {
    const Mesh mesh = make();
    TArray<u16> ours;
    Reduce(mesh, &ours);
    std::vector<u16> result(mesh.indices.size());
    std::size_t count = 0;
    for (auto _ : state)
        count = meshopt_simplify(result.data(), mesh.indices.data(), mesh.indices.size(), &mesh.vertices[0].x,
                                 mesh.vertices.size(), sizeof(Coord3f), ours.Count(), 1);
    result.resize(count);
    static const std::string s_label = Describe(mesh, result);
    state.SetLabel(s_label);
}

BENCHMARK(Ours<MakeHills>)->Name("MeshHills/ours")->Unit(benchmark::kMicrosecond);
BENCHMARK(Meshoptimizer<MakeHills>)->Name("MeshHills/meshoptimizer")->Unit(benchmark::kMicrosecond);
BENCHMARK(Ours<MakeRock>)->Name("MeshRock/ours")->Unit(benchmark::kMicrosecond);
BENCHMARK(Meshoptimizer<MakeRock>)->Name("MeshRock/meshoptimizer")->Unit(benchmark::kMicrosecond);
BENCHMARK(Ours<MakeRope>)->Name("MeshRope/ours")->Unit(benchmark::kMicrosecond);
BENCHMARK(Meshoptimizer<MakeRope>)->Name("MeshRope/meshoptimizer")->Unit(benchmark::kMicrosecond);
BENCHMARK(Ours<MakeGear>)->Name("MeshGear/ours")->Unit(benchmark::kMicrosecond);
BENCHMARK(Meshoptimizer<MakeGear>)->Name("MeshGear/meshoptimizer")->Unit(benchmark::kMicrosecond);

}  // namespace
