/*
 * Draws the ribbons that moving points of a model leave behind, each as a vertex buffer of
 * segments that fade and are used again. AvStreakCreate adds a streak if the points can be found;
 * AvStreakUpdateAll updates each one, removes those that are over and hands the models of the rest
 * to the caller. Within an update Fade must come before Lay: it lowers the alpha and fills
 * `s_freeSlots` with the segments that have vanished, which Lay then overwrites with new ones.
 * That list is shared by all streaks and holds slots of the current one only.
 */
#include "View/AvStreak.h"

#include <algorithm>
#include <cmath>
#include <list>
#include <optional>

#include "Base/Math.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Text/ConstColor.h"
#include "Text/ConstEffect.h"
#include "Text/ConstFile.h"
#include "View/AvUtil.h"
#include "View/CpsTexture.h"

namespace {

struct Edge {  // across the ribbon
    Coord3f a, b;
};

struct Vertex {
    Coord3f position;
    u8 color[3];
    u8 alpha;
    Coord2f uv;
};
// Lock treats the buffer as these structs, so they must match FVF without padding: 12 bytes of
// position, 4 of color and 8 of texture coordinates.
static_assert(sizeof(Vertex) == 24);
constexpr u32 FVF = GR_FVF_POSITION | GR_FVF_DIFFUSE | GR_FVF_TEXCOORDS(1);

// There are no indices, so the two corners that both triangles share are stored twice; whoever
// changes a corner must change its copy as well.
struct Segment {  // two triangles
    Vertex startB, startA, endA, startBCopy, endACopy, endB;
};
constexpr u32 SEGMENT_VERTICES = sizeof(Segment) / sizeof(Vertex);
constexpr u32 NO_SLOT = ~0u;

// Answers where the ribbon's edge is now, or nothing if the model lacks the points or their x
// isn't finite. With a single point the edge is made up: 10 units along z with the point in its
// middle.
std::optional<Edge> GetEdge(HModel model, bool allowSinglePoint) {
    constexpr u32 POINT_STREAK = 0x5D820664;
    constexpr Coord3f HALF_WIDTH = {0, 0, 5};
    Coord3f points[2];
    if (!AvUtilGetActionPoints(model, POINT_STREAK, points)) {
        Coord3f middle;
        if (!allowSinglePoint || !AvUtilGetActionPoint(model, 0, &middle)) return {};
        points[0] = middle - HALF_WIDTH;
        points[1] = middle + HALF_WIDTH;
    }
    if (!std::isfinite(points[0].x) || !std::isfinite(points[1].x)) return {};
    return Edge{points[0], points[1]};
}

HGrMaterial CreateMaterial(const StreakClass& row) {
    constexpr GrColor PLAIN = 0xFFC04040;
    constexpr u32 OP = GR_TEXOP_BLEND, LAYER_FLAGS = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_LIT_ALPHA;
    const HGrTexture texture =
        row.textureFileId ? GrTextureCreateFromFile(ConstFileName(row.textureFileId), GR_TEXTURE_ENABLE_MODIFICATION)
                          : GrBuildColorTextureEx(PLAIN, GR_TEXTURE_ENABLE_MODIFICATION);
    // This changes the texture itself, which is why both ways of creating it above ask for
    // modification to be enabled.
    CpsTexAdjustColor(texture, ConstColorHsvToFloats(row.hue, row.saturation, row.value));
    const HGrMaterial material = GrMaterialCreate(
        1, &texture, &OP, &LAYER_FLAGS, nullptr, nullptr,
        GR_MATERIAL_WAIT_UNTIL_READY | GR_MATERIAL_NO_DEPTH_WRITE | GR_MATERIAL_DISABLE_CULLING, GR_SORT_TRANSLUCENT);
    HandleClose(texture);
    return material;
}

class CAvStreak {
public:
    CAvStreak(const StreakClass& row, HModel owner, const Edge& edge, f32 duration, bool allowSinglePoint);
    ~CAvStreak();
    // The destructor closes the handles, so a copy would close them a second time.
    CAvStreak(const CAvStreak&) = delete;
    CAvStreak& operator=(const CAvStreak&) = delete;

    bool Update(f32 seconds);  // true: it is over
    HGrModel GetModel() const { return m_model; }

private:
    std::span<Segment> Lock();
    void Unlock() { GrDynasetUnlockVertices(m_dynaset, m_boundsMin, m_boundsMax); }
    bool Fade(f32 seconds);
    void Lay(const Edge& edge, u32 count);
    void WriteSegment(const Edge& edge, f32 t, const Segment* previous, Segment* segment);
    void GrowBounds(const Coord3f& position);

    // Only a reference: the row must outlive the streak.
    const StreakClass& m_class;
    const HModel m_owner;
    const bool m_allowSinglePoint;
    // 20 segments in a duration of 0.5 seconds make 40 a second.
    const f32 m_createRate;  // segments a second
    const f32 m_fadeRate;    // alpha a second
    f32 m_age = 0;
    f32 m_fadeRest = 0;  // what frames that are too short to fade anything add up to
    // The two edges before the newest one; with it they shape the curve that new segments follow.
    Edge m_prevPoints, m_points;
    Coord3f m_boundsMin, m_boundsMax;
    u32 m_slotCount = 0, m_lastSlot = NO_SLOT;
    u32 m_created = 0;
    const HGrDynaset m_dynaset = GrDynasetCreate(FVF);
    HGrModel m_model;
};

// A streak can be neither copied nor moved, so it needs a container that builds elements in place
// and leaves them there.
std::list<CAvStreak> s_streakList;
std::vector<u32> s_freeSlots;  // of the streak that is being updated

// `duration` must be above 0 because the rate divides by it; AvStreakCreate sees to that. Both
// earlier edges begin as the first one, so the curve has something to start from.
CAvStreak::CAvStreak(const StreakClass& row, HModel owner, const Edge& edge, f32 duration, bool allowSinglePoint)
    : m_class(row),
      m_owner(HandleDuplicate(owner)),
      m_allowSinglePoint(allowSinglePoint),
      m_createRate(static_cast<f32>(row.segments) / duration),
      m_fadeRate(row.alpha / row.fadeSeconds),
      m_prevPoints(edge),
      m_points(edge),
      m_boundsMin(edge.a),
      m_boundsMax(edge.a) {
    GrowBounds(edge.b);
    const HGrGeoset geoset = m_dynaset;
    const HGrMaterial material = CreateMaterial(row);
    m_model = GrModelCreate(1, &geoset, &material);
    HandleClose(material);
    // The segments are drawn where their vertices say, so the model gets the identity as its
    // transform.
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    GrModelSetTransform(m_model, 0);
    GrModelSetMode(m_model, GR_MODEL_DECAL);
}

CAvStreak::~CAvStreak() {
    HandleClose(m_model);
    HandleClose(m_dynaset);
    HandleClose(m_owner);
}

// Both users count on finding the segments of earlier frames in the buffer, also after
// `m_slotCount` has grown. The span is good only until Unlock.
std::span<Segment> CAvStreak::Lock() {
    return {static_cast<Segment*>(GrDynasetLockVertices(m_dynaset, m_slotCount * SEGMENT_VERTICES)), m_slotCount};
}

// Notes the slots that have faded away. True while something is left to be seen.
bool CAvStreak::Fade(f32 seconds) {
    s_freeSlots.clear();
    if (!m_slotCount) return false;
    // Alpha goes in whole steps, so the remainder is carried over. At 100 a second a frame of 16
    // ms gives 1.6: 1 is taken and 0.6 kept, and the next frame has 2.2 and takes 2. The limit of
    // 255 keeps the cast within a byte.
    const f32 amount = std::min(m_fadeRest + seconds * m_fadeRate, 255.0f);
    const u8 fade = static_cast<u8>(amount);
    m_fadeRest = amount - fade;
    u32 slot = 0;
    for (Segment& s : Lock()) {
        for (Vertex* const vertex : {&s.startB, &s.startA, &s.endA, &s.startBCopy, &s.endACopy, &s.endB})
            vertex->alpha -= std::min(vertex->alpha, fade);
        // Looking at the end is enough: WriteSegment never gives it less alpha than the start, and
        // both lose the same.
        if (!s.endA.alpha && !s.endB.alpha) {
            s_freeSlots.push_back(slot);
            // This slot may now be overwritten, so the next segment can't continue from it and
            // starts at `m_points` instead.
            if (slot == m_lastSlot) m_lastSlot = NO_SLOT;
        }
        ++slot;
    }
    Unlock();
    return s_freeSlots.size() < m_slotCount;
}

bool CAvStreak::Update(f32 seconds) {
    const bool isVisible = Fade(seconds);
    m_age += seconds;
    // The number of segments that should exist by now, over the whole life of the streak. At 40 a
    // second and an age of 0.26 it is 10; if 8 have been created, 2 are laid.
    const u32 due = static_cast<u32>(std::min(m_createRate * m_age, static_cast<f32>(m_class.segments)));
    // Without new segments the streak is over only when all have been created and all have faded.
    if (due <= m_created) return !isVisible && m_created == m_class.segments;
    const std::optional<Edge> edge = GetEdge(m_owner, m_allowSinglePoint);
    if (edge) Lay(*edge, due - m_created);
    // If the points are lost while segments are still due, the streak ends at once, even with
    // parts of it still visible.
    return !edge;
}

void CAvStreak::Lay(const Edge& edge, u32 count) {
    // Slots that have faded are used first; the buffer grows only by what is lacking. This has to
    // come before Lock, which covers just `m_slotCount` segments.
    while (s_freeSlots.size() < count)
        s_freeSlots.push_back(m_slotCount++);
    const std::span<Segment> segments = Lock();
    for (u32 i = 1; i <= count; ++i) {
        const u32 slot = s_freeSlots.back();
        s_freeSlots.pop_back();
        // The segments share the way since the last edge evenly: two of them end at t = 0.5 and t
        // = 1.
        WriteSegment(edge, static_cast<f32>(i) / static_cast<f32>(count),
                     m_lastSlot == NO_SLOT ? nullptr : &segments[m_lastSlot], &segments[slot]);
        ++m_created;
        m_lastSlot = slot;
    }
    Unlock();
    m_prevPoints = m_points;
    m_points = edge;
}

// It ends at the part `t` of the curve from the last edge to this one.
void CAvStreak::WriteSegment(const Edge& edge, f32 t, const Segment* previous, Segment* segment) {
    constexpr f32 TEXTURE_STEP = 0.1f;
    // Each segment covers a tenth of the texture and begins where the one before it ended: the one
    // after three others goes from 0.3 to 0.4.
    const f32 u = static_cast<f32>(m_created) * TEXTURE_STEP;
    // Taking over the end of the previous segment leaves no gap between the two.
    const Edge start = previous ? Edge{previous->endA.position, previous->endB.position} : m_points;
    const Edge end = {MathSpline3(t, m_prevPoints.a, m_points.a, edge.a),
                      MathSpline3(t, m_prevPoints.b, m_points.b, edge.b)};
    const u8 startAlpha = previous ? previous->endA.alpha : m_class.alpha;
    // The previous end has faded since it was written, so alpha climbs back to full by t = 1
    // instead of jumping. From 180 to a full 200, two segments end at 190 and 200.
    const u8 endAlpha = static_cast<u8>(MathRoundToUnsigned(std::lerp(f32(startAlpha), f32(m_class.alpha), t)));
    const auto make = [](const Coord3f& position, u8 alpha, Coord2f uv) {
        return Vertex{position, {255, 255, 255}, alpha, uv};
    };
    const Vertex startB = make(start.b, startAlpha, {u, 0}), endA = make(end.a, endAlpha, {u + TEXTURE_STEP, 1});
    *segment = {startB, make(start.a, startAlpha, {u, 1}),           endA, startB,
                endA,   make(end.b, endAlpha, {u + TEXTURE_STEP, 0})};
    GrowBounds(end.a);
    GrowBounds(end.b);
}

// The box only ever grows, so it also covers places where the ribbon has faded.
void CAvStreak::GrowBounds(const Coord3f& p) {
    m_boundsMin = {std::min(m_boundsMin.x, p.x), std::min(m_boundsMin.y, p.y), std::min(m_boundsMin.z, p.z)};
    m_boundsMax = {std::max(m_boundsMax.x, p.x), std::max(m_boundsMax.y, p.y), std::max(m_boundsMax.z, p.z)};
}

}  // namespace

void AvStreakCreate(u32 streakClass, HModel model, f32 duration, bool allowSinglePoint) {
    ASSERT(streakClass < STREAK_CLASSES);
    ASSERT(duration < 60.0f);
    // Class 0 stands for no streak.
    if (!streakClass || !model || duration <= 0) return;
    if (const std::optional<Edge> edge = GetEdge(model, allowSinglePoint))
        s_streakList.emplace_back(ConstStreakGetClass(streakClass), model, *edge, duration, allowSinglePoint);
}

bool AvStreakUpdateAll(f32 seconds, ModelList* models) {
    // The list may already hold models of the caller; only those added after this count get the
    // frustum and decide the answer.
    const u32 first = models->Count();
    s_streakList.remove_if([&](CAvStreak& streak) { return streak.Update(seconds); });
    for (const CAvStreak& streak : s_streakList)
        models->Add(streak.GetModel());
    GrModelsSetFrustum(models->Span().subspan(first));
    return models->Count() != first;
}

void AvStreakShutdown() {
    s_streakList.clear();
    s_freeSlots = {};
}
