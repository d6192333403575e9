/*
 * Reads the occlusion planes of a map, keeps them with their centroids, and answers which are near
 * a place. The chunk kind at the end ties their creation, loading and destruction to those of the
 * map.
 */
#include "Map/Occluders.h"

#include "Base/Log.h"
#include "Map/MapInternal.h"

namespace {

constexpr f32 RANGE = 20000;

bool ReadPlanes(CByteReader& reader, std::vector<COccluders::Plane>& planes) {
    const u32 planeCount = reader.Read<u16>();
    for (u32 i = 0; i < planeCount; ++i) {
        const u32 pointCount = reader.Read<u8>();
        reader.Read<u32>();  // its id, for the editor
        // Checked before a plane is added, so a count that promises more points than there are
        // bytes fails the whole import.
        if (!reader.IsOk() || reader.Left() < pointCount * sizeof(Coord3f)) return false;
        if (pointCount != 4) {  // the renderer takes no others, and would misread those that follow
            reader.Skip(pointCount * sizeof(Coord3f));
            continue;
        }
        COccluders::Plane& plane = planes.emplace_back();
        for (Coord3f& point : plane.points) {
            point = reader.Read<Coord3f>();
            plane.centroid += point * 0.25f;
        }
    }
    return reader.IsOk();
}

}  // namespace

COccluders* OccludersCreate() {
    return new COccluders;
}

COccluders* OccludersDataImport(std::span<const u8> data) {
    CByteReader reader(data);
    if (reader.Read<u32>() != OCCLUDERS_MAGIC || reader.Read<u32>() != OCCLUDERS_VERSION) return nullptr;
    auto occluders = std::make_unique<COccluders>();
    // Stripped chunks have no length, so the end tag is found only if the planes were read to
    // their last byte.
    if (!MsChunkRead(MAP_STAGE_STRIP, reader, 0) || !ReadPlanes(reader, occluders->planes) ||
        !MsChunkRead(MAP_STAGE_STRIP, reader, MS_CHUNK_END))
        return nullptr;
    return occluders.release();
}

void OccludersDestroy(COccluders* occluders) {
    delete occluders;
}

// The distance is measured to the centroid and compared squared, which saves the root. Each plane
// counted adds four points, so 3 planes append 12.
u32 OccludersQuery(const COccluders& occluders, const Coord3f& position, TArray<Coord3f>* points) {
    u32 count = 0;
    for (const COccluders::Plane& plane : occluders.planes) {
        const Coord3f away = plane.centroid - position;
        if (MathDot(away, away) > RANGE * RANGE) continue;
        points->Append(std::span(plane.points));
        ++count;
    }
    return count;
}

void OccludersToggleRender() {
    LogMsg(LOG_DEBUG, "Occlusion plane rendering is only enabled for Dev. build versions.");
}

const MapChunkKind g_mapOccludersChunk = {
    .name = "Occluders",
    .create = [](CMap& map, Size2f) { map.occluders = OccludersCreate(); },
    .destroy = [](CMap& map) { OccludersDestroy(std::exchange(map.occluders, nullptr)); },
    .load =
        [](CMap& map, const MapChunkSource& source) {
            map.occluders = OccludersDataImport(source.data);
            return map.occluders != nullptr;
        },
};
