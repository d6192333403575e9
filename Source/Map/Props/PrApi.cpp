/*
 * Makes and destroys the props of a map, picks the visible ones each frame, and changes or reads
 * single props by index. Settings are stored in the prop whether or not it has a model; an
 * existing model takes them at once, a later one in PrCreateModel. PrUpdateVisible only fills the
 * two visible lists, and PrAnimate then makes and animates the models.
 */
#include "Map/Props/PrApi.h"

#include <algorithm>

#include "Base/Math.h"
#include "Graphics/PostProc.h"
#include "Map/MapApi.h"
#include "Map/MapVis.h"
#include "Map/Props/PrInternal.h"

namespace {

constexpr u32 CELL_TILES = 16;
constexpr u32 CELL_VIS_MIP = 3;  // where a bit covers a cell
constexpr f32 CELL_SIDE = CELL_TILES * XY_DIST;
// View level 1 sees 21504 far. Level 2 would give 43008 and is cut to 36864, so higher levels add
// nothing.
constexpr f32 VIEW_DISTANCE = 21504, MAX_VIEW_DISTANCE = 36864;

u32 s_viewLevel = 1;

u32 GetVisibleRadius(f32 distance) {  // in cells
    // Rounded up so that a partly covered cell counts: a distance of 2.5 cells gives 3.
    return MathCeilToUnsigned(distance / CELL_SIDE);
}

Prop& GetProp(CProps& props, u32 propIndex) {
    ASSERT(propIndex < props.props.size());
    return props.props[propIndex];
}
const Prop& GetProp(const CProps& props, u32 propIndex) {
    return GetProp(const_cast<CProps&>(props), propIndex);
}

u32 GetColorKey(const PrColorAdjust& adjust) {
    const auto bits = [](f32 value) { return std::bit_cast<u32>(value); };
    return bits(adjust.brightness) ^ bits(adjust.contrast) ^ bits(adjust.hue) ^ bits(adjust.saturation) ^
           bits(adjust.value);
}
bool AreEqual(const PrColorAdjust& a, const PrColorAdjust& b) {
    // The key is a quick first test that can't prove equality. XOR ignores order, so brightness 1
    // with contrast 0 has the same key as the reverse; the fields decide.
    return GetColorKey(a) == GetColorKey(b) && a.brightness == b.brightness && a.contrast == b.contrast &&
           a.hue == b.hue && a.saturation == b.saturation && a.value == b.value;
}

}  // namespace

// ---- Life ----

CProps::CProps(const Rect4f& mapRect, MapNames mapNames, u32 count)
    : names(std::move(mapNames)),
      modelData(names.size()),
      props(count),
      viewDistance(std::min(static_cast<f32>(s_viewLevel) * VIEW_DISTANCE, MAX_VIEW_DISTANCE)),
      refraction(PostProcGetRenderTarget(POST_SURFACE_SCENE)) {
    // The vector of props has its full size by now and must not grow later: the partition and the
    // visible lists hold pointers into it.
    PartitionCreate(partition, mapRect, CELL_TILES);
    partition.visibleRadius = GetVisibleRadius(viewDistance);
    partition.visibilityMip = CELL_VIS_MIP;
}

CProps::~CProps() {
    // The partition goes first, while the props that its tags point to still exist.
    PartitionClear(partition);
    for (const Prop& prop : props)
        HandleCloseSafe(prop.model);
}

CProps* PrCreate(const Rect4f& mapRect) {
    return new CProps(mapRect, {}, 0);
}

void PrDestroy(CProps* props) {
    ASSERT(props);
    delete props;
}

void PrSetViewLevel(u32 level) {
    s_viewLevel = std::max(level, 1u);
}

// ---- Each frame ----

void PrUpdateVisible(CProps& props, const Coord3f& viewer, const Coord3f& target, f32 viewDistance) {
    props.viewer = viewer;
    props.target = target;

    CPartition& partition = props.partition;
    partition.visibleRadius = GetVisibleRadius(std::min(props.viewDistance, viewDistance));
    props.visible.clear();
    props.visibleInWater.clear();
    const u32* land = MapVisGetLevel(MAP_VIS_BLOCKS, CELL_VIS_MIP).data();
    const u32* water = MapVisGetLevel(MAP_VIS_WATER, CELL_VIS_MIP).data();
    // A prop that lies in several cells turns up in each of them. The first meeting sets its stamp
    // to this query's number, and later ones see that number and skip it. Each list has its own
    // stamp because a prop may belong to both.
    const u32 stamp = ++partition.queryStamp;
    for (PartitionCell* cell : PartitionQueryVisible(partition, {viewer.x, viewer.y}, land, water)) {
        for (PartitionTag* tag = cell->tags.Head(); tag; tag = cell->tags.Next(tag)) {
            Prop* prop = static_cast<Prop*>(tag->item);
            if (cell->visibility & 1 && std::exchange(prop->stampA, stamp) != stamp) props.visible.push_back(prop);
            if (cell->visibility & 2 && std::exchange(prop->stampB, stamp) != stamp)
                props.visibleInWater.push_back(prop);
        }
    }
    // These props aren't found by cell, and they take part in both passes.
    for (std::vector<Prop*>* list : {&props.visible, &props.visibleInWater})
        list->insert(list->end(), props.alwaysVisible.begin(), props.alwaysVisible.end());
}

void PrEnableFade(CProps& props, bool enable) {
    props.isFadeEnabled = enable;
}

// ---- One prop ----

u32 PrGetCount(const CProps& props) {
    return static_cast<u32>(props.props.size());
}

HModel PrGetModel(CProps& props, u32 index) {
    const HModel model = GetProp(props, index).model;
    // The caller gets a handle of its own to close, since PrAnimate may close the prop's handle
    // and make another model.
    return model ? HandleDuplicate(model) : HModel();
}

const char16_t* PrGetModelName(const CProps& props, u32 index) {
    const Prop& prop = GetProp(props, index);
    return prop.model ? props.names[prop.modelName].c_str() : nullptr;
}

u32 PrFindByPlane(const CProps& props, u32 planeKey) {
    const auto plane = props.planes.find(planeKey);
    return plane == props.planes.end() ? PROP_NONE : plane->second;
}

void PrRestoreTexture(CProps& props, u32 index, u32 blitTexId) {
    const Prop& prop = GetProp(props, index);
    if (prop.model) ModelRestoreTexture(prop.model, blitTexId);
}

void PrPlaySequence(CProps& props, u32 index, u32 sequenceId, u32 flags) {
    Prop& prop = GetProp(props, index);
    // Kept even without a model; PrCreateModel plays it once there is one.
    prop.sequenceId = sequenceId;
    prop.sequenceFlags = flags;
    if (prop.model) ModelPlaySequence(prop.model, sequenceId, flags);
}

void PrSetColorAdjust(CProps& props, u32 index, const PrColorAdjust& adjust) {
    Prop& prop = GetProp(props, index);
    std::vector<PrColorAdjust>& known = props.colorAdjusts;
    const auto found = std::find_if(known.begin() + 1, known.end(),
                                    [&](const PrColorAdjust& other) { return AreEqual(other, adjust); });
    // Worked out before push_back, which may move the vector and make the iterator invalid. If
    // nothing matched, the distance is the old size and so the new entry's index: with entries 0
    // to 2 it is 3. The search skips entry 0, which means no adjustment.
    const u32 entry = static_cast<u32>(found - known.begin());
    if (found == known.end()) known.push_back(adjust);
    if (std::exchange(prop.colorAdjust, entry) != entry && prop.model) PrApplyColorAdjust(props, prop);
}

void PrSetTextureCallback(CProps& props, u32 index, void* user, PrTextureCallback callback) {
    Prop& prop = GetProp(props, index);
    prop.textureCallback = 0;
    // A null user removes the callback. Otherwise the user alone picks the entry, so one user
    // stands for one callback.
    if (user) {
        std::vector<CProps::TextureCallback>& known = props.textureCallbacks;
        const auto found = std::find_if(known.begin() + 1, known.end(),
                                        [=](const CProps::TextureCallback& other) { return other.user == user; });
        prop.textureCallback = static_cast<u32>(found - known.begin());
        if (found == known.end()) known.push_back({user, callback});
    }
    if (prop.model) PrApplyTextureCallback(props, prop);  // without one the texture is as the file has it
}

void PrCycleVisMode(CProps& props) {
    const u32 oldMode = props.visMode;
    ASSERT(oldMode <= PROP_VIS_NORMAL);
    // After the normal mode comes 0. The old mode is passed along so that PrApplyVisMode can undo
    // the complexity material; props without a model take up the new mode when theirs is made.
    props.visMode = oldMode == PROP_VIS_NORMAL ? 0 : oldMode + 1;
    for (const Prop& prop : props.props)
        if (prop.model) PrApplyVisMode(prop, props.visMode, oldMode);
}

// ---- For the builders of paths and sight ----

std::span<const u16> PrGetPolygonOwners(const CProps& props) {
    return props.polygonOwners;
}

void PrGetCollision(const CProps& props, std::vector<PrCollisionPoint>* collisionPoints,
                    std::vector<Coord2f>* portalPoints) {
    ASSERT(collisionPoints);
    ASSERT(portalPoints);
    collisionPoints->insert(collisionPoints->end(), props.collisionPoints.begin(), props.collisionPoints.end());
    portalPoints->insert(portalPoints->end(), props.portalPoints.begin(), props.portalPoints.end());
}

void PrExport(const CProps& props, std::vector<PrExportRecord>* records) {
    // The records point to model names that the props own, so they must not be used after
    // PrDestroy.
    records->reserve(records->size() + props.props.size());
    for (const Prop& prop : props.props)
        records->push_back({props.names[prop.modelName].c_str(), prop.position, prop.forward, prop.up, prop.scale,
                            prop.planeKey, prop.flags, prop.index});
}
