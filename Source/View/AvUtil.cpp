/*
 * Wraps archive, model and geometry calls in short queries. Both action point queries share two
 * static arrays that each lookup empties and refills, so they copy the points out before
 * returning.
 */
#include "View/AvUtil.h"

#include "Base/Math.h"
#include "Download/DnApi.h"

namespace {

TArray<Coord3f>& GetActionPoints(HModel model, u32 pointId) {
    static TArray<Coord3f> s_actionPoints, s_directions;
    s_actionPoints.SetCount(0);
    s_directions.SetCount(0);
    ModelGetActionPoints(model, pointId, &s_actionPoints, &s_directions);
    return s_actionPoints;
}

}  // namespace

bool AvUtilHasModel(u32 fileId) {
    if (FileExistsId({}, fileId, 0)) return true;
    DownloadRequest({&fileId, 1}, DOWNLOAD_FLAG_HIGH_PRIORITY);
    return false;
}

u32 AvUtilGetModelFile(u32 fileId) {
    return fileId ? fileId : FILE_ID_RESERVED_BIT - 1;
}

bool AvUtilGetActionPoint(HModel model, u32 pointId, Coord3f* point) {
    const TArray<Coord3f>& found = GetActionPoints(model, pointId);
    *point = found.IsEmpty() ? Coord3f{} : found[0];
    return !found.IsEmpty();
}

bool AvUtilGetActionPoints(HModel model, u32 pointId, std::span<Coord3f> points) {
    const TArray<Coord3f>& found = GetActionPoints(model, pointId);
    // All or nothing: with two points found and three asked for, nothing is written; points beyond
    // those asked for are dropped.
    if (found.Count() < points.size()) return false;
    std::copy_n(found.begin(), points.size(), points.begin());
    return true;
}

f32 AvUtilGetSeqDuration(HModel model, u32 sequenceIndex) {
    if (sequenceIndex == ~0u) return 1;
    ModelSeqInfo info;
    ModelGetSequenceInfo(model, sequenceIndex, &info);
    return info.duration;
}

bool AvUtilRayCylinder(const AvCylinder& cylinder, const Coord3f& start, const Coord3f& direction, f32* distance) {
    f32 t1, t2;
    if (!MathIntersectLineCircle2d({cylinder.center.x, cylinder.center.y, cylinder.radius}, {start.x, start.y},
                                   {direction.x, direction.y}, &t1, &t2))
        return false;
    // The ray is over the circle from t1 to t2: a circle wholly behind the start, or entered
    // beyond `distance`, is no hit.
    if (*distance < t1 || t2 < 0) return false;
    const f32 z1 = start.z + direction.z * t1, z2 = start.z + direction.z * t2;
    // With top -10 and bottom 0, a stretch from z -15 to -5 hits, and one from -15 to -10 just
    // misses. The distance stays t1 even where the ray comes in through the top.
    if (std::max(z1, z2) <= cylinder.top || std::min(z1, z2) >= cylinder.bottom) return false;
    *distance = t1;
    return true;
}
