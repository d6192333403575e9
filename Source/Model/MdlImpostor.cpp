/*
 * Shows far models as flat pictures and blends between the two. Each impostor holds a counted
 * reference to a target set, shared by those with the same geometry, skeleton, heading side and
 * flags, which keeps one picture for each of eight camera sides. In a frame ImpostorSelect comes
 * first: it picks the side, moves the fade and has a missing picture made. ImpostorFade then
 * splits the opacity between picture and model, and ImpostorSetFacing turns the quad to the view.
 * Quads are built when first needed and may be dropped at any time between frames, since GetQuad
 * rebuilds them.
 */
#include "Model/MdlImpostor.h"

#include <algorithm>
#include <deque>

#include "Base/Math.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrTransform.h"
#include "Model/MdlApi.h"
#include "Model/MdlImpostorInternal.h"
#include "Model/MdlPose.h"
#include "Model/MdlTex.h"

// Impostors point straight at the values. That works because a map's elements stay where they are
// until they are erased, which happens when the last impostor lets go.
std::map<ImpostorSetKey, ImpostorTargetSet> g_impostorSets;

namespace {

constexpr i32 FADE_TICKS = 150000;
constexpr f32 CAMERA_SLOPE = 0.9659258f;  // the cosine of 15 degrees
constexpr f32 CAMERA_HEIGHT = 129.4f;     // above what it looks at
constexpr f32 CELL_MARGIN = 1.536f;       // pixels that aren't shown, so that no neighbour shines in

// The sides that a model can be seen from, as ImpostorChooseAngle numbers them.
constexpr Coord2f SIDES[] = {{0.892399f, -0.369644f},  {0.369644f, -0.892399f}, {-0.369644f, -0.892399f},
                             {-0.892399f, -0.369644f}, {-0.892399f, 0.369644f}, {-0.369644f, 0.892399f},
                             {0.369644f, 0.892399f},   {0.892399f, 0.369644f}};
static_assert(arrsize(SIDES) == MODEL_IMPOSTOR_ANGLES);

struct Impostor {
    HGrModel quad;
    HGrMaterial mtl;  // that the quad shows
    i32 alpha = -1;   // of the quad's colour
    // Counted in the set's `count`, so it changes only through ImpostorAcquireTargetSet and
    // ImpostorReleaseTargetSet.
    ImpostorTargetSet* set = nullptr;
    Coord3f position;
    i32 lastTime = 0;
    i32 fade = -1;         // 0: the model alone, FADE_TICKS: the picture alone; -1: nobody has looked yet
    Coord4f rollA, rollB;  // turn the quad in its plane
};

// By id. The ids of released ones are given out again, the oldest first. None moves: while one takes its picture, its
// model may bring others.
std::deque<Impostor> s_impostors(1);
std::deque<u32> s_freeIds;

// Slot 0 exists from the start and is never handed out, so id 0 can mean "no impostor"; callers
// that accept 0 must return before they get here. The reference outlasts the creation of further
// impostors, as a deque doesn't move its elements when it grows at the end.
Impostor& Get(u32 impostorId) {
    ASSERT(impostorId);
    ASSERT(impostorId < s_impostors.size());
    return s_impostors[impostorId];
}

// The side that looks against the vector.
u32 ImpostorChooseAngle(const Coord2f& v) {
    // Each side covers an eighth of the circle, and exact diagonals count as steep. The vector (3,
    // 1) isn't steep and gives 3, whose entry in SIDES is (-0.89, -0.37), the opposite direction.
    // A zero vector ends up at 5.
    const bool isSteep = std::abs(v.x) <= std::abs(v.y);
    if (v.y > 0) return v.x >= 0 ? (isSteep ? 2 : 3) : (isSteep ? 1 : 0);
    return v.x >= 0 ? (isSteep ? 5 : 4) : (isSteep ? 6 : 7);
}

// A vector without a horizontal part has no heading; it gets +y, so that the choice of a side and
// the set's direction still have something to work with.
Coord2f GetHeading(const Coord3f& forward) {
    const Coord2f heading = MathNormalize(Coord2f{forward.x, forward.y});
    return heading == Coord2f() ? Coord2f{0, 1} : heading;
}

// What the camera has to show of the model from any side.
void ImpostorComputeWindow(const CModelSkeleton& skeleton, ImpostorTargetSet* set) {
    const auto [radius, top, bottom] = skeleton.m_extents[0];
    GrTransformPush(GR_TRANSFORM_WORLD);
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    GrTransformLookAt(GR_TRANSFORM_WORLD,
                      {CAMERA_SLOPE * skeleton.m_impostorSize, 0, -IMPOSTOR_AIM_HEIGHT - CAMERA_HEIGHT},
                      {0, 0, -IMPOSTOR_AIM_HEIGHT}, {0, 0, -1});
    Coord3f corners[8];
    // A box with the radius as half its width and depth encloses the model however it is turned,
    // so one window serves all sides. Up is -z here, hence the negated heights.
    for (u32 i = 0; i < 8; ++i)
        corners[i] = {i & 1 ? radius : -radius, i & 2 ? radius : -radius, i & 4 ? -top : -bottom};
    GrTransformPoints(GR_TRANSFORM_WORLD, false, corners);
    GrTransformPop(GR_TRANSFORM_WORLD);
    // The deepest corner must be known before the window is measured, because all corners are
    // projected onto the plane at that depth.
    for (const Coord3f& corner : corners)
        set->depth = std::max(set->depth, corner.z);
    set->window = {INFINITY, INFINITY, -INFINITY, -INFINITY};
    for (const Coord3f& corner : corners) {
        // A corner at x = 10 and z = 400 lands at 12.5 on a plane at depth 500. This needs corners
        // in front of the camera.
        const f32 x = corner.x * set->depth / corner.z, y = corner.y * set->depth / corner.z;
        set->window = {std::min(set->window.left, x), std::min(set->window.bottom, y), std::max(set->window.right, x),
                       std::max(set->window.top, y)};
    }
}

Coord2u GetCellDims(const MdlExtents& extents) {
    const f32 height = std::abs(extents.top - extents.bottom);
    // The order matters, as small models take the smallest cell whatever their shape. Radius 50
    // with height 20 gives 64x32, radius 20 with height 100 gives 32x64, and radius 50 with height
    // 100 gives 64x64.
    if (extents.radius <= 45 && height <= 90) return {32, 32};
    if (extents.radius > 2 * height) return {64, 32};
    if (4 * extents.radius < height) return {32, 64};
    return {64, 64};
}

void ImpostorAcquireTargetSet(Impostor* impostor, CModelGeometry* geometry, CModelSkeleton* skeleton,
                              const Coord2f& heading, u32 flags) {
    const ImpostorSetKey key = {geometry, skeleton, ImpostorChooseAngle(heading), flags};
    const auto [place, isNew] = g_impostorSets.try_emplace(key);
    ImpostorTargetSet* const set = impostor->set = &place->second;
    ++set->count;
    // Whoever comes first settles position, direction and eyes for all that share the set; later
    // ones only add to the count. No picture is made yet, that waits for ImpostorSelect.
    if (!isNew) return;
    set->key = key;
    set->position = impostor->position;
    set->direction = {heading.x, heading.y, 0};
    ImpostorComputeWindow(*skeleton, set);
    set->cellDims = GetCellDims(skeleton->m_extents[0]);
    for (u32 i = 0; i < MODEL_IMPOSTOR_ANGLES; ++i)
        set->targets[i].eye =
            set->position + Coord3f{SIDES[i].x * skeleton->m_impostorSize, SIDES[i].y * skeleton->m_impostorSize,
                                    -IMPOSTOR_AIM_HEIGHT - CAMERA_HEIGHT};
}

void ImpostorReleaseTargetSet(Impostor* impostor) {
    ImpostorTargetSet* const set = std::exchange(impostor->set, nullptr);
    // The last user frees the pictures before the entry that lists them goes. Afterwards `set`
    // points to nothing.
    if (--set->count) return;
    for (ImpostorTarget& target : set->targets)
        if (target.renderTarget) ImpostorFreeTarget(&target);
    g_impostorSets.erase(set->key);
}

HGrModel ImpostorCreateQuad(const ImpostorTargetSet& set) {
    const CModelSkeleton& skeleton = *set.key.skeleton;
    const MdlExtents& extents = skeleton.m_extents[0];
    // The window was measured at set.depth; this brings it to the camera's horizontal distance
    // from the model.
    const f32 scale = skeleton.m_impostorSize * CAMERA_SLOPE / set.depth;
    // The share of a cell inside its margins: 1 - 3.072 / 32 = 0.904 for 32 pixels. The quad
    // shrinks by as much as ShowPicture cuts off the picture, so the model keeps its size.
    const auto getShown = [](u32 pixels) { return 1 - 2 * CELL_MARGIN / static_cast<f32>(pixels); };
    const f32 shownWidth = scale * getShown(set.cellDims.x), shownHeight = scale * getShown(set.cellDims.y);
    const f32 left = set.window.left * shownWidth, right = set.window.right * shownWidth;
    const f32 middle = -(extents.top + extents.bottom) / 2, half = set.window.Height() * shownHeight / 2;
    const struct {
        Coord3f position;
        Coord2f uv;
    } vertices[] = {{{left, 0, middle - half}, {1, 1}},
                    {{right, 0, middle - half}, {0, 1}},
                    {{left, 0, middle + half}, {1, 0}},
                    {{right, 0, middle + half}, {0, 0}}};
    constexpr u16 indices[] = {0, 2, 1, 1, 2, 3};
    const HGrGeoset geoset =
        GrGeosetCreate(arrsize(vertices), GR_FVF_POSITION | GR_FVF_TEXCOORDS(1), vertices, arrsize(indices), indices);
    const HGrMaterial placeholder = ImpostorGetPlaceholder();
    const HGrModel quad = GrModelCreate(1, &geoset, &placeholder);
    HandleClose(geoset);
    GrModelSetMode(quad, GR_MODEL_IMPOSTOR);
    GrModelSetJoinable(quad);
    GrModelSetTag(quad, ExtractArchiveFileId(skeleton.m_name.c_str()) | 0xC0000000);
    return quad;
}

HGrModel GetQuad(Impostor* impostor) {
    if (!impostor->quad) {
        impostor->quad = ImpostorCreateQuad(*impostor->set);
        // The new quad has neither picture nor colour, so the remembered values are reset.
        // Otherwise ShowPicture and ImpostorFade would take them for already set.
        impostor->mtl = {};
        impostor->alpha = -1;
    }
    return impostor->quad;
}

void ShowPicture(Impostor* impostor, const ImpostorTarget& target) {
    const HGrModel quad = GetQuad(impostor);
    // Material and texture transform are set together, so the same material means that both are in
    // place.
    if (impostor->mtl == target.mtl) return;
    impostor->mtl = target.mtl;
    GrModelSetMaterial(quad, 0, target.mtl);
    const Rect4f& cell = target.cell;
    GrTransformPush(GR_TRANSFORM_TEXTURE);
    GrTransformLoadIdentity(GR_TRANSFORM_TEXTURE);
    const Coord2f margin = {CELL_MARGIN / IMPOSTOR_SHEET.x, CELL_MARGIN / IMPOSTOR_SHEET.y};
    // Maps the quad's 0 to 1 onto the cell without its margins. The negative scale turns v round:
    // v = 1, at the quad's upper edge, reaches the cell's top.
    GrTransformTranslate(GR_TRANSFORM_TEXTURE, {cell.left + margin.x, 1 - (cell.bottom + margin.y), 0});
    GrTransformScale3(GR_TRANSFORM_TEXTURE, {cell.Width() - 2 * margin.x, -(cell.Height() - 2 * margin.y), 1});
    GrModelSetTextureTransform(quad, 0);
    GrTransformPop(GR_TRANSFORM_TEXTURE);
}

// How far a model leans, seen from the side and from the front.
void ImpostorSetRoll(Impostor* impostor, const Coord3f& up, const Coord2f& heading) {
    const auto roll = [&](f32 lean) {
        // Squares the lean but keeps its sign, then scales the result to unit length. A lean of
        // 0.5 gives 0.25 and a scale of 0.970, thus {0, 0.243, 0, -0.970}. With `up` pointing down
        // (z > 0) the two parts trade places, which adds a half turn.
        const f32 squared = lean * std::abs(lean), scale = 1 / std::sqrt(squared * squared + 1);
        return up.z > 0 ? Coord4f{0, -scale, 0, squared * scale} : Coord4f{0, squared * scale, 0, -scale};
    };
    impostor->rollA = roll(up.x * heading.y - heading.x * up.y);
    impostor->rollB = roll(heading.x * up.x + up.y * heading.y);
}

}  // namespace

// ---- Life ----

u32 ImpostorCreate(CModelGeometry* geometry, CModelSkeleton* skeleton, const Coord3f& position, const Coord3f& forward,
                   const Coord3f& up, u32 flags) {
    if (s_freeIds.empty()) {
        s_freeIds.push_back(static_cast<u32>(s_impostors.size()));
        s_impostors.emplace_back();
    }
    const u32 impostorId = s_freeIds.front();
    s_freeIds.pop_front();
    // Clears what the slot's former owner left. The position has to be in place before the target
    // set is acquired, because a new set copies it.
    Impostor& impostor = s_impostors[impostorId] = {};
    impostor.position = position;
    ImpostorSetRoll(&impostor, up, MathNormalize(Coord2f{forward.x, forward.y}));
    ImpostorAcquireTargetSet(&impostor, geometry, skeleton, GetHeading(forward), flags);
    return impostorId;
}

void ImpostorDestroy(u32 impostorId) {
    if (!impostorId) return;
    Impostor& impostor = Get(impostorId);
    ImpostorReleaseTargetSet(&impostor);
    // An empty quad also makes the loops of ImpostorForgetPicture and ImpostorForgetQuads pass
    // over the released slot.
    HandleCloseSafe(std::exchange(impostor.quad, {}));
    s_freeIds.push_back(impostorId);
}

void ImpostorSetPlacement(u32 impostorId, const Coord3f& position, const Coord3f& forward, const Coord3f& up) {
    if (!impostorId) return;
    Impostor& impostor = Get(impostorId);
    impostor.position = position;
    const Coord2f heading = GetHeading(forward);
    // A copy, because the release below may erase the set that holds the key.
    const ImpostorSetKey key = impostor.set->key;
    if (ImpostorChooseAngle(heading) == key.angle) return;
    // The quad can stay: its size depends on the skeleton, which remains the same. The next
    // ShowPicture gives it the new set's picture.
    ImpostorReleaseTargetSet(&impostor);
    ImpostorAcquireTargetSet(&impostor, key.geometry, key.skeleton, heading, key.flags);
    ImpostorSetRoll(&impostor, up, heading);
}

// ---- Each frame ----

bool ImpostorSelect(u32 impostorId, const Coord3f& camera, f32 switchDistanceSq, i32 now, u32 animateFlags,
                    bool* handled) {
    Impostor& impostor = Get(impostorId);
    ImpostorTargetSet& set = *impostor.set;
    const Coord3f way = impostor.position - camera;
    const u32 angle = ImpostorChooseAngle({way.x, way.y});
    ImpostorTarget& target = set.targets[angle];
    const bool hasRoom = target.renderTarget || ImpostorHasRoom(set.cellDims);
    const bool isFar = MathDot(way, way) >= switchDistanceSq;
    // The first look decides at once, without a fade. Setting lastTime makes the step below 0.
    if (impostor.fade < 0) {
        impostor.fade = isFar && hasRoom ? FADE_TICKS : 0;
        impostor.lastTime = now;
    }
    if (!(animateFlags & MODEL_ANIMATE_KEEP_DETAIL)) {
        // After 50000 ticks beyond the switch distance the picture has a third of the opacity.
        // Without room for a picture the fade runs back to the model, however far away it is.
        const i32 step = std::min(now - std::exchange(impostor.lastTime, now), FADE_TICKS);
        impostor.fade = std::clamp(impostor.fade + (isFar && hasRoom ? step : -step), 0, FADE_TICKS);
    }
    if (animateFlags & MODEL_ANIMATE_NO_FADE && !isFar) return false;
    if (!(animateFlags & MODEL_ANIMATE_KEEP_DETAIL) && (isFar || impostor.fade)) {
        // Counts how many impostors want this picture at the same `now`; the first one at a new
        // time starts over.
        if (target.stamp != now) target.useCount = 0;
        target.stamp = now;
        ++target.useCount;
    }
    *handled = true;
    // The picture is made last, after the cheaper conditions hold. `handled` stays true on
    // failure, while the result tells the caller that there is no picture to show.
    if (!target.renderTarget &&
        (!hasRoom || !ModelGeometryIsReady(*set.key.geometry) || !ImpostorMakePicture(&set, angle)))
        return false;
    ShowPicture(&impostor, target);
    return true;
}

i32 ImpostorGetFade(u32 impostorId) {
    return Get(impostorId).fade;
}

// Empty until ShowPicture or ImpostorSetFacing has built the quad, and again after
// ImpostorForgetQuads.
HGrModel ImpostorGetModel(u32 impostorId) {
    return Get(impostorId).quad;
}

bool ImpostorFade(u32 impostorId, f32 opacity, u32* modelOpacity) {
    Impostor& impostor = Get(impostorId);
    // Opacity 255 at fade 50000 gives the picture 85 and the model the remaining 170. The quad is
    // used as it is, so it must have been built before.
    const i32 alpha = static_cast<i32>(opacity * static_cast<f32>(impostor.fade) / FADE_TICKS);
    *modelOpacity = static_cast<u32>(opacity - static_cast<f32>(alpha));
    if (alpha != impostor.alpha) {
        impostor.alpha = alpha;
        GrModelSetSubmodelColor(impostor.quad, 0, GrColorMake(255, 255, 255, static_cast<u32>(alpha)));
    }
    return impostor.fade == FADE_TICKS;
}

void ImpostorSetFacing(u32 impostorId, const Coord4f viewRows[3], const Coord2f& direction, f32 scale) {
    Impostor& impostor = Get(impostorId);
    Coord4f rollA = impostor.rollA;
    // From the opposite side the sideways lean appears mirrored.
    if (direction.y > 0) rollA.y = -rollA.y;
    // The squared y is the weight between the two rolls, 0.36 for 0.6, so `direction` should have
    // unit length.
    const Coord4f roll = MdlBlendRotations(impostor.rollB, rollA, direction.y * direction.y);
    const Coord3f& position = impostor.position;
    GrTransformPush(GR_TRANSFORM_WORLD);
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    GrTransformMultAxes(GR_TRANSFORM_WORLD, {viewRows[0].x, viewRows[0].y, viewRows[0].z, position.x},
                        {viewRows[1].x, viewRows[1].y, viewRows[1].z, position.y},
                        {viewRows[2].x, viewRows[2].y, viewRows[2].z, position.z});
    const GrMatrix rotation = MdlRotationMatrix(roll, {});
    // Multiplied after the view's axes, so that the roll acts in the quad's own plane.
    GrTransformLoad(GR_TRANSFORM_WORLD, GrMatrixMultiply(*GrTransformGetCurrent(GR_TRANSFORM_WORLD), rotation));
    if (scale != 1) GrTransformScale(GR_TRANSFORM_WORLD, scale);
    GrModelSetTransform(GetQuad(&impostor), 0);
    GrTransformPop(GR_TRANSFORM_WORLD);
}

// ---- Quads ----

void ImpostorForgetPicture(HGrMaterial mtl) {
    for (Impostor& impostor : s_impostors) {
        if (!impostor.quad || impostor.mtl != mtl) continue;
        // Without this, ShowPicture would take the picture for still shown and leave the
        // placeholder on the quad.
        impostor.mtl = {};
        GrModelSetMaterialAll(impostor.quad, ImpostorGetPlaceholder());
    }
}

// mtl and alpha keep their old values here; GetQuad resets them when it builds the next quad.
void ImpostorForgetQuads() {
    for (Impostor& impostor : s_impostors)
        HandleCloseSafe(std::exchange(impostor.quad, {}));
}
