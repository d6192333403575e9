/*
 * Answers height and ray questions about props, from coarse to fine: an upright cylinder around a
 * prop, its model, or the graphics models it was drawn with. Except for the bounds, a prop without
 * a model gives no hit. The ray functions take the distance as input and change it on a hit.
 */
#include "Base/Math.h"
#include "Graphics/GrModel.h"
#include "Map/Props/PrInternal.h"

namespace {

constexpr f32 NO_DISTANCE = 0.1f;

}  // namespace

bool PrQueryAltitude(CProps& props, u32 index, u32 layer, const Coord3f& point, f32 range, f32* altitude) {
    ASSERT(altitude);
    ASSERT(index < props.props.size());
    *altitude = 0;
    const HModel model = props.props[index].model;
    // Layers count from 0 here, but from 1 in ModelGetHeight.
    return model && ModelGetHeight(model, point, layer + 1, range, altitude);
}

bool PrIntersectRay(CProps& props, const Coord3f& origin, const Coord3f& direction, f32* distance, u32* index,
                    u32* layer) {
    ASSERT(index);
    ASSERT(layer);
    *index = *layer = 0;
    bool isHit = false;
    for (const Prop* prop : props.visible) {
        // A local one, so that a miss can't change the layer of an earlier hit.
        u32 hitLayer = 0;
        if (!prop->model || !ModelIntersectRay(prop->model, origin, direction, 0, distance, &hitLayer)) continue;
        *index = prop->index;
        *layer = hitLayer;
        isHit = true;
    }
    return isHit;
}

bool PrIntersectBounds(CProps& props, u32 index, const Coord3f& origin, const Coord3f& direction, f32* distance) {
    ASSERT(index < props.props.size());
    ASSERT(distance);
    if (*distance < NO_DISTANCE) return false;
    const Prop& prop = props.props[index];
    const PrModelData& model = props.modelData[prop.modelName];
    const Coord3f& position = prop.position;
    // z grows downwards, so top is the smaller number: at z 0 with scale 2 and a model top of 30
    // it is -60.
    const f32 top = position.z - prop.scale * model.top, bottom = position.z - prop.scale * model.bottom;

    const Coord3f line = direction * *distance;
    f32 enter, leave;
    if (!MathIntersectSegmentCircle2d({position.x, position.y, prop.scale * model.radius}, {origin.x, origin.y},
                                      {line.x, line.y}, &enter, &leave))
        return false;
    const f32 enterZ = origin.z + line.z * enter, leaveZ = origin.z + line.z * leave;
    // Passes over or under when both crossings lie on the same side. With top -60, heights -80 and
    // -70 miss, while -80 and -50 hit.
    if ((enterZ <= top && leaveZ <= top) || (enterZ >= bottom && leaveZ >= bottom)) return false;
    // The distance handed back is measured on the ground, without z.
    const Coord2f way{line.x * enter, line.y * enter};
    *distance = MathSqrt(MathDot(way, way));
    return true;
}

bool PrIntersectModels(CProps& props, u32 index, const Coord3f& origin, const Coord3f& direction, f32* distance) {
    ASSERT(index < props.props.size());
    ASSERT(distance);
    const Prop& prop = props.props[index];
    // grIndex and grCount refer to the grModels of the pass in which the prop was last drawn. With
    // another generation they would point at other props' models.
    if (!prop.model || !prop.grCount || prop.generation != props.generation || prop.fade.GetOpacity() < 1) return false;
    ASSERT(prop.grIndex + prop.grCount <= props.grModels.Count());
    bool isHit = false;
    for (const HGrModel model : props.grModels.Span().subspan(prop.grIndex, prop.grCount))
        isHit |= GrModelIntersectRay(model, origin, direction, 0, distance);
    return isHit;
}
