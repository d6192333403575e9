/*
 * Compares our path search with Detour on one map. FindOurs and FindDetour each open the valley
 * and hand Measure a function that finds one way and returns its length; Measure answers the mean
 * seconds and the mean length of a way. Detour's mesh is built from our own test of which points
 * are on the ground. Show passes the time on to the benchmark and puts the length in the label,
 * where the two can be compared.
 */
#include <benchmark/benchmark.h>
#include <recastnavigation/DetourNavMesh.h>
#include <recastnavigation/DetourNavMeshBuilder.h>
#include <recastnavigation/DetourNavMeshQuery.h>
#include <recastnavigation/Recast.h>

#include <ctime>

#include "Apart.h"
#include "Base/File.h"
#include "Base/Path.h"
#include "Base/Prop.h"
#include "Base/Time.h"
#include "Graphics/GrDevice.h"
#include "Map/MapApi.h"
#include "Map/MapInternal.h"
#include "Map/Path/PathApi.h"
#include "Text/ConstFile.h"

// The way from one place of the valley to another, with its corners: the mean of many. The peer walks on the same
// ground, in cells of 24 units. The label tells how long the ways are. Ours takes longer: the map's file divides the
// ground into 690 trapezoids, which fit it exactly and of which a search meets 160, and the peer's cells become 115
// polygons.

namespace {

constexpr f32 CELL = 24, REACH = 1e5f;
constexpr u32 WAYS = 200, CORNERS = 64;

u32 Ignore(u32, u32, const GrCommand*) {
    return DDI_RESULT_OK;
}

// Has to run before GetPath, which reads the path data of the open map. The map comes last, after
// the archive, the context, the clock and the device are set up.
void OpenValley() {
    char16_t file[PATH_CHARS];
    PathGetProgramDir(file, PATH_CHARS);
    PathJoin(file, file, u"Qz.snapshot", PATH_CHARS);
    FileSetDefaultArchive(FileOpenArchive(file, FILE_OPEN_READ | FILE_OPEN_SHARED_READ));
    PropContextSet(PropContextCreate(PROP_CONTEXT_INTERACTIVE));
    TimeSetContextClock(TimeSecondsToFileTime(800'000'000), 5000);
    DdiSetEntry(GR_INTERFACE_NULL, Ignore);
    GrDeviceCreate(GR_INTERFACE_NULL);
    MapOpenOrCreate(ConstFileName(FILE_MAP));
}

CPath& GetPath() {
    return *MapGet()->path;
}

// Places that one can get to from each other.
std::vector<MapPoint> ChoosePlaces() {
    std::vector<MapPoint> places;
    // The fixed seed gives both searches the same places.
    CRandom random(3);
    const Rect4f rect = MapGetRect();
    // One place more than there are ways, 201, because way i leads from place i to place i + 1.
    while (places.size() <= WAYS) {
        const MapPoint place = {rect.left + random.Float() * rect.Width(),
                                rect.bottom + random.Float() * rect.Height()};
        PathPoint corners[CORNERS];
        // Each further place must be within reach of the first, so neighbours in the list are
        // joined at least by way of it.
        if (PathIsPointLocatable(GetPath(), place) &&
            (places.empty() || PathFindGoal(GetPath(), places[0], place, REACH, corners)))
            places.push_back(place);
    }
    return places;
}

// `find` answers the length of the way.
template <class F>
std::vector<f64> Measure(F find) {
    const std::vector<MapPoint> places = ChoosePlaces();
    const std::clock_t start = std::clock();
    std::clock_t end = start;
    f64 ways = 0, length = 0;
    // The clock is read only after a full round of 200, so each way weighs the same in the means.
    // The first round always runs, so ways is never 0 below. Five rounds in 1.1 seconds would give
    // 1.1 milliseconds a way.
    for (; end - start < CLOCKS_PER_SEC; end = std::clock())
        for (u32 i = 0; i < WAYS; ++i, ++ways)
            length += f64{find(places[i], places[i + 1])};
    return {static_cast<f64>(end - start) / CLOCKS_PER_SEC / ways, length / ways};
}

std::vector<f64> FindOurs() {
    OpenValley();
    return Measure([](const MapPoint& from, const MapPoint& to) {
        PathPoint corners[CORNERS];
        const u32 count = PathFindGoal(GetPath(), from, to, REACH, corners);
        f32 length = 0;
        // The sum begins at the start itself, so the leg to the first corner counts: from (0, 0)
        // by (3, 4) to (3, 10) it is 5 + 6 = 11.
        Coord2f at = {from.x, from.y};
        for (u32 i = 0; i < count; ++i) {
            const Coord2f next = {corners[i].x, corners[i].y};
            length += MathLength(next - at);
            at = next;
        }
        return length;
    });
}

// On the ground the peer's x and z are ours.
dtNavMesh* BuildMesh() {
    const Rect4f rect = MapGetRect();
    // Rounds down, so a strip narrower than a cell may be left out at the right and the top: a
    // width of 1000 gives 41 cells, which cover 984.
    const i32 width = static_cast<i32>(rect.Width() / CELL), height = static_cast<i32>(rect.Height() / CELL);
    const f32 low[] = {rect.left, 0, rect.bottom}, high[] = {rect.right, 10, rect.top};
    rcContext context(false);
    rcHeightfield& field = *rcAllocHeightfield();
    rcCreateHeightfield(&context, field, width, height, low, high, CELL, 1);
    for (i32 y = 0; y < height; ++y)
        for (i32 x = 0; x < width; ++x)
            if (PathIsPointLocatable(GetPath(), {rect.left + (static_cast<f32>(x) + 0.5f) * CELL,
                                                 rect.bottom + (static_cast<f32>(y) + 0.5f) * CELL}))
                rcAddSpan(&context, field, x, y, 0, 1, RC_WALKABLE_AREA, 1);
    rcCompactHeightfield& cells = *rcAllocCompactHeightfield();
    rcBuildCompactHeightfield(&context, 3, 1, field, cells);
    // The regions are grown from these distances, so this has to come first.
    rcBuildDistanceField(&context, cells);
    // No border; regions under 8 cells that stand alone are dropped, and those under 20 are merged
    // with a neighbour where possible.
    rcBuildRegions(&context, cells, 0, 8, 20);
    rcContourSet& contours = *rcAllocContourSet();
    rcBuildContours(&context, cells, 1.3f, 0, contours);
    rcPolyMesh& mesh = *rcAllocPolyMesh();
    rcBuildPolyMesh(&context, contours, DT_VERTS_PER_POLYGON, mesh);
    // Recast leaves the flags at 0, and the default filter of the query refuses a polygon without
    // any flag, so no way would be found.
    std::fill_n(mesh.flags, mesh.npolys, u16{1});

    dtNavMeshCreateParams params = {};
    params.verts = mesh.verts;
    params.vertCount = mesh.nverts;
    params.polys = mesh.polys;
    params.polyAreas = mesh.areas;
    params.polyFlags = mesh.flags;
    params.polyCount = mesh.npolys;
    params.nvp = mesh.nvp;
    std::copy_n(mesh.bmin, 3, params.bmin);
    std::copy_n(mesh.bmax, 3, params.bmax);
    params.walkableHeight = 3;
    params.walkableClimb = 1;
    // The vertices are whole cells counted from bmin, so these sizes must be those of the height
    // field: a vertex at x = 10 lies 240 units from the left.
    params.cs = CELL;
    params.ch = 1;
    params.buildBvTree = true;
    u8* data;
    int bytes;
    dtNavMesh* const result = dtAllocNavMesh();
    if (!dtCreateNavMeshData(&params, &data, &bytes)) return nullptr;
    // With this flag the mesh owns data and frees it.
    result->init(data, bytes, DT_TILE_FREE_DATA);
    return result;
}

std::vector<f64> FindDetour() {
    OpenValley();
    dtNavMeshQuery& query = *dtAllocNavMeshQuery();
    query.init(BuildMesh(), 4096);
    const dtQueryFilter filter;
    return Measure([&](const MapPoint& from, const MapPoint& to) {
        // Half the size of the search box. A place that is good for us may lie in a cell whose
        // middle is not ground, so the nearest polygon within two cells is taken.
        constexpr f32 AROUND[] = {2 * CELL, 10, 2 * CELL};
        const f32 ends[2][3] = {{from.x, 0, from.y}, {to.x, 0, to.y}};
        f32 places[2][3];
        dtPolyRef polys[2];
        for (u32 i = 0; i < 2; ++i)
            query.findNearestPoly(ends[i], AROUND, &filter, &polys[i], places[i]);
        dtPolyRef way[1024];
        f32 corners[CORNERS][3];
        int polyCount = 0, count = 0;
        // First the chain of polygons, then the corners of the shortest line through that chain.
        query.findPath(polys[0], polys[1], places[0], places[1], &filter, way, &polyCount, 1024);
        query.findStraightPath(places[0], places[1], way, polyCount, corners[0], nullptr, nullptr, &count, CORNERS);
        f32 length = 0;
        // Detour's first corner is the start itself, so the legs begin with the second one.
        for (int i = 1; i < count; ++i)
            length += MathLength(Coord2f{corners[i][0] - corners[i - 1][0], corners[i][2] - corners[i - 1][2]});
        return length;
    });
}

void Show(benchmark::State& state, const CApart& search) {
    std::vector<f64> results;
    for (auto _ : state) {
        results = search.Measure();
        // An empty result means failure; leaving here also keeps the label from reading
        // results[1].
        if (results.empty()) return state.SkipWithError("it fails");
        state.SetIterationTime(results[0]);
    }
    state.SetLabel("mean " + std::to_string(static_cast<i32>(results[1])));
}

const CApart s_ours("PathsOurs", FindOurs), s_detour("PathsDetour", FindDetour);

}  // namespace

BENCHMARK_CAPTURE(Show, , s_ours)->Name("PathSearch/ours")->UseManualTime()->Iterations(1);
BENCHMARK_CAPTURE(Show, , s_detour)->Name("PathSearch/detour")->UseManualTime()->Iterations(1);
