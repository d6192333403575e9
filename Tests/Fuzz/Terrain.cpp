#include "Graphics/GrDevice.h"
#include "Map/Terrain/TrnApi.h"

// The land of a map as it travels, for one chunk: whatever can be expanded and loaded can also be built, textured and
// asked. The first byte chooses whether the data has been expanded before.

static HGrDevice MakeDevice() {  // that draws nothing
    DdiSetEntry(GR_INTERFACE_NULL, [](u32, u32, const GrCommand*) -> u32 { return DDI_RESULT_OK; });
    return GrDeviceCreate(GR_INTERFACE_NULL);
}

extern "C" int LLVMFuzzerTestOneInput(const u8* bytes, std::size_t count) {
    static const HGrDevice s_device = MakeDevice();
    if (!count) return 0;
    std::span<const u8> data(bytes + 1, count - 1);
    constexpr Rect4f RECT = {0, 0, MAP_CHUNK_DIST, MAP_CHUNK_DIST};
    CMsProgress progress;
    TArray<u8> expanded;
    if (bytes[0]) {
        if (!TrnBloat(RECT, data, progress, &expanded)) return 0;
        data = expanded.Span();
    }
    CTerrain* const terrain = TrnCreateFromData(RECT, MAP_PARAMS_FLAG_FLOOR, data, {}, progress);
    if (!terrain) return 0;
    TrnSetBudget(*terrain, 2);
    for (const f32 x : {1500.0f, 9000.0f, 30000.0f}) {  // near, and from further and further away
        TrnUpdateView(*terrain, {x, 1500, -500}, {}, true);
        f32 altitude, distance = 10000;
        Coord3f normal;
        TArray<Coord3f> line;
        TrnQueryAltitude(*terrain, {1000, 1000, 150}, &altitude, &normal);
        TrnQueryAltitudeLod(*terrain, {1000, 1000, 150}, &altitude);
        TrnQueryIntersect(*terrain, {50, 60, -3000}, {0.5f, 0.5f, 0.7f}, &distance);
        TrnQueryLineVertices(*terrain, {-100, 20}, {4000, 2900}, &line);
        TrnQueryFullShadow(*terrain, {1000, 1000});
    }
    TrnFree(terrain);
    GrDeviceFlush(s_device);
    return 0;
}
