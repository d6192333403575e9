/*
 * Converts points between the world, offsets and the frame, and turns textures with the view. A
 * world point is scaled and rotated into an offset, then spread over the rectangle; FrameToWorld
 * goes the same way back. For that, the rotation must have length 1 and the rectangle must not be
 * empty.
 */
#include "Windows/Compass/CompassInternal.h"

// ---- Geometry ----

Coord2f CompassView::WorldToOffset(Coord2f world) const {
    // With north up, a point 2250 units east of the centre gets the offset (0.203125, 0), half way
    // to the rim.
    const Coord2f way = (world - centre) * COMPASS_SCALE;
    return {MathCross(way, rotation), MathDot(way, rotation)};
}

Coord2f CompassView::OffsetToFrame(Coord2f offset) const {
    return {rect.left + (offset.x + 0.5f) * rect.Width(), rect.bottom + (offset.y + 0.5f) * rect.Height()};
}

Coord2f CompassView::FrameToOffset(Coord2f point) const {
    return {(point.x - rect.left) / rect.Width() - 0.5f, (point.y - rect.bottom) / rect.Height() - 0.5f};
}

Coord2f CompassView::WorldToFrame(Coord2f world, f32 radius) const {
    return OffsetToFrame(CompassClampOffset(WorldToOffset(world), radius));
}

Coord2f CompassView::FrameToWorld(Coord2f point) const {
    const Coord2f offset = FrameToOffset(point), right{rotation.y, -rotation.x};
    return centre + (right * offset.x + rotation * offset.y) * (1 / COMPASS_SCALE);
}

bool CompassView::Contains(Coord2f point) const {
    return UiLength(FrameToOffset(point)) < COMPASS_RADIUS;
}

Coord2f CompassClampOffset(Coord2f offset, f32 radius) {
    const f32 length = UiLength(offset);
    // A length of 0 isn't above the radius, so there is no division by it.
    return length > radius ? offset * (radius / length) : offset;
}

// ---- Models ----

UiModelHandle CompassCreateDisc(u32 textureMode, HGrMaterial material) {
    constexpr u32 SEGMENTS = 16;
    return UiAdoptModel(GrBuildDisc({}, COMPASS_RADIUS, SEGMENTS, textureMode, material));
}

void CompassTurnTexture(HGrModel model, u32 slot, Coord2f rotation, Coord2f middle, f32 scale) {
    GrTransformLoadIdentity(GR_TRANSFORM_TEXTURE);
    // The scale acts first, on coordinates from -1 to 1, and y is negated because texture rows run
    // downwards. With north up and the defaults, y = 1 gives v = 0.5 - 0.5 = 0, the top row.
    GrTransformMultAxes(GR_TRANSFORM_TEXTURE, {rotation.y, rotation.x, 0, middle.x},
                        {rotation.x, -rotation.y, 0, middle.y}, {0, 0, 1, 0});
    GrTransformScale(GR_TRANSFORM_TEXTURE, scale);
    GrModelSetTextureTransform(model, slot);
}
