/*
 * Compares our terrain with Embree on rays and heights, and times the building of our chunks
 * against a plain copy and as a whole. GetZ is the one source of the ground: COurLand stores it as
 * a height map, CPeerLand as triangles on the same grid. Measure runs the same 1,000 rays through
 * either and shows the mean answer in the label, so a difference between the two lands can be seen
 * there. Up is towards negative z.
 */
#include <benchmark/benchmark.h>
#if __has_include(<embree4/rtcore.h>)
#include <embree4/rtcore.h>
#else
#include <embree3/rtcore.h>
#endif

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "Graphics/GrDevice.h"
#include "Map/Terrain/TrnInternal.h"

// Hills of 4 x 4 chunks: 1,000 looks at them from 200 units above the ground, and 1,000 times the height of a point.
// The peer gets the same triangles. Then the vertices of a chunk that is drawn tile by tile; to copy them is the floor.

namespace {

constexpr u32 CHUNKS = 4, TILES = CHUNKS * MAP_CHUNK_TILES, COUNT = 1000;
constexpr f32 SIDE = CHUNKS * MAP_CHUNK_DIST, REACH = 6000;

// The waves add up to at most 320, so the ground stays between -720 and -80. AltitudePeer needs
// this, as its rays start at -2000.
f32 GetZ(f32 x, f32 y) {
    return -400 + 200 * std::sin(x / 700) * std::cos(y / 900) + 100 * std::sin((x + 2 * y) / 1700) +
           20 * std::sin(x / 90 + y / 130);
}

struct Ray {
    Coord3f from, along;
};
std::vector<Ray> MakeRays() {
    CRandom random(5);
    std::vector<Ray> rays(COUNT);
    for (Ray& ray : rays) {
        const f32 x = random.Float() * SIDE, y = random.Float() * SIDE, angle = random.Float() * 2 * MATH_PI;
        // Less z is higher, so the start is 200 above the ground and the positive z of the
        // direction leads down. The direction has length 1, which makes the distances plain units.
        ray = {{x, y, GetZ(x, y) - 200},
               MathNormalize(Coord3f{std::cos(angle), std::sin(angle), 0.3f * random.Float()})};
    }
    return rays;
}

u32 Ignore(u32, u32, const GrCommand*) {
    return DDI_RESULT_OK;
}

class COurLand {
public:
    COurLand()
        : m_before(DdiSetEntry(GR_INTERFACE_NULL, Ignore)),
          m_device(GrDeviceCreate(GR_INTERFACE_NULL)),
          m_land(TrnCreate({0, 0, SIDE, SIDE}, 0)) {
        // Heights belong to the corners of tiles, so there is one more than tiles each way. Row 0
        // lies at y = SIDE, and y falls as the rows go on.
        for (u32 y = 0; y <= TILES; ++y)
            for (u32 x = 0; x <= TILES; ++x)
                m_land->map.heights.At(x, y) =
                    GetZ(XY_DIST * static_cast<f32>(x), SIDE - XY_DIST * static_cast<f32>(y));
        // After the loops, so that the ranges come from the finished heights.
        TrnMapComputeAllRanges(*m_land);
    }
    ~COurLand() {
        TrnFree(m_land);
        HandleClose(m_device);
        DdiSetEntry(GR_INTERFACE_NULL, m_before);
    }
    CTerrain& operator*() { return *m_land; }

private:
    const DdiExecute m_before;
    const HGrDevice m_device;
    CTerrain* const m_land;
};

class CPeerLand {
public:
    CPeerLand() : m_device(rtcNewDevice(nullptr)), m_scene(rtcNewScene(m_device)) {
        const RTCGeometry geometry = rtcNewGeometry(m_device, RTC_GEOMETRY_TYPE_TRIANGLE);
        constexpr u32 POINTS = TILES + 1;
        // The geometry owns this buffer and the one for the indices; they are filled in place,
        // before the commit.
        f32* vertex = static_cast<f32*>(rtcSetNewGeometryBuffer(geometry, RTC_BUFFER_TYPE_VERTEX, 0, RTC_FORMAT_FLOAT3,
                                                                3 * sizeof(f32), POINTS * POINTS));
        for (u32 i = 0; i < POINTS * POINTS; ++i) {
            const f32 x = XY_DIST * static_cast<f32>(i % POINTS), y = SIDE - XY_DIST * static_cast<f32>(i / POINTS);
            vertex = std::ranges::copy(std::array{x, y, GetZ(x, y)}, vertex).out;
        }
        u32* index = static_cast<u32*>(rtcSetNewGeometryBuffer(geometry, RTC_BUFFER_TYPE_INDEX, 0, RTC_FORMAT_UINT3,
                                                               3 * sizeof(u32), TILES * TILES * 2));
        for (u32 i = 0; i < TILES * TILES; ++i) {
            // The corner with the lowest index. A row has one point more than tiles, so tile
            // TILES, the first of the second row, starts at point POINTS.
            const u32 a = i / TILES * POINTS + i % TILES;
            // Two triangles that share the edge from a + 1 to a + POINTS. The other diagonal would
            // give a different surface wherever the four corners are not in one plane.
            for (const u32 corner : {a, a + 1, a + POINTS, a + 1, a + POINTS + 1, a + POINTS})
                *index++ = corner;
        }
        rtcCommitGeometry(geometry);
        rtcAttachGeometry(m_scene, geometry);
        // The scene holds a reference of its own since the attach, so the geometry lives on until
        // the scene goes.
        rtcReleaseGeometry(geometry);
        // Builds the search tree, without which the scene can't be asked.
        rtcCommitScene(m_scene);
    }
    ~CPeerLand() {
        rtcReleaseScene(m_scene);
        rtcReleaseDevice(m_device);
    }
    f32 Look(const Ray& ray, f32 distance) {
        RTCRayHit hit = {};
        const auto& [from, along] = ray;
        // In the order of Embree's fields: start, near limit, direction, time, far limit, mask, id
        // and flags. The full mask leaves no geometry out.
        hit.ray = {from.x, from.y, from.z, 0, along.x, along.y, along.z, 0, distance, ~0u, 0, 0};
        hit.hit.geomID = RTC_INVALID_GEOMETRY_ID;
#if RTC_VERSION_MAJOR >= 4
        rtcIntersect1(m_scene, &hit);
#else
        RTCIntersectContext context;
        rtcInitIntersectContext(&context);
        rtcIntersect1(m_scene, &context, &hit);
#endif
        // A hit shortens tfar to its distance. On a miss it is still the limit that was given, so
        // a miss adds REACH to the sum.
        return hit.ray.tfar;
    }

private:
    const RTCDevice m_device;
    const RTCScene m_scene;
};

template <class F>
void Measure(benchmark::State& state, F look) {
    const std::vector<Ray> rays = MakeRays();
    f64 sum = 0;
    for (auto _ : state) {
        // Starts again in each pass, so the label shows the mean of one pass.
        sum = 0;
        for (const Ray& ray : rays)
            sum += f64{look(ray)};
        benchmark::DoNotOptimize(sum);
    }
    state.SetLabel("mean " + std::to_string(static_cast<i32>(sum / COUNT)));
}

void RaysOurs(benchmark::State& state) {
    COurLand land;
    Measure(state, [&](const Ray& ray) {
        f32 distance = REACH;
        TrnQueryIntersect(*land, ray.from, ray.along, &distance);
        return distance;
    });
}
void RaysPeer(benchmark::State& state) {
    CPeerLand land;
    Measure(state, [&](const Ray& ray) { return land.Look(ray, REACH); });
}

void AltitudeOurs(benchmark::State& state) {
    COurLand land;
    Measure(state, [&](const Ray& ray) {
        f32 z;
        TrnQueryAltitude(*land, {ray.from.x, ray.from.y, 0}, &z, nullptr);
        return z;
    });
}
void AltitudePeer(benchmark::State& state) {
    CPeerLand land;
    Measure(state, [&](const Ray& ray) {
        // Falls from above the highest hill: with the ground at -500 the ray goes 1500, and -2000
        // + 1500 is the height again. REACH takes it to 4000, far below the lowest ground.
        return -2000 + land.Look({{ray.from.x, ray.from.y, -2000}, {0, 0, 1}}, REACH);
    });
}

void ChunkOurs(benchmark::State& state) {
    COurLand land;
    for (auto _ : state)
        TrnBuildDetailedVertices(*land, {1, 1});
}
void ChunkCopy(benchmark::State& state) {
    // Four vertices for each tile, as tiles share none here.
    std::vector<TrnDetailedVertex> from(4 * MAP_CHUNK_TILES * MAP_CHUNK_TILES), to(from.size());
    for (auto _ : state) {
        std::copy(from.begin(), from.end(), to.begin());
        // Makes the compiler treat the copy as used, or it could drop it.
        benchmark::ClobberMemory();
    }
}

// Everything about a chunk in the distance, from its vertices to its textures.
void WholeChunk(benchmark::State& state) {
    COurLand land;
    // The setting is not bound to this land and would hold for whatever runs next, so it is set to
    // 2 at the end.
    TrnPrefsSetTexQuality(0);
    for (u32 chunks = 0; auto _ : state) {
        // Back and forth between two places that have no chunk in common.
        TrnUpdateView(*land, {chunks++ % 2 ? 1e6f : 5000.0f, 5000, -900}, {}, true);
        TrnFlush(*land);
    }
    TrnPrefsSetTexQuality(2);
    state.SetLabel("16 chunks every other time");
}

BENCHMARK(RaysOurs)->Name("TerrainRays/ours");
BENCHMARK(RaysPeer)->Name("TerrainRays/embree");
BENCHMARK(AltitudeOurs)->Name("TerrainAltitude/ours");
BENCHMARK(AltitudePeer)->Name("TerrainAltitude/embree");
BENCHMARK(ChunkOurs)->Name("TerrainChunk/ours");
BENCHMARK(ChunkCopy)->Name("TerrainChunk/copy");
BENCHMARK(WholeChunk)->Name("TerrainWhole/ours");

}  // namespace
