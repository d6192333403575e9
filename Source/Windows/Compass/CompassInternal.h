#pragma once
#include "Ui/Core/UiModel.h"

// What the parts of the compass share.

// ---- Geometry ----
// An offset counts from the middle of the compass's square, in lengths of its side.
constexpr f32 COMPASS_RANGE = 4500;                      // world units from the middle to the rim
constexpr f32 COMPASS_RADIUS = 0.40625f;                 // offset of the rim
constexpr f32 COMPASS_INNER_RADIUS = 0.375f;             // pings and drawings stay within it
constexpr f32 COMPASS_FADE_RADIUS = COMPASS_RADIUS / 4;  // markers fade within it, so as not to hide the player
constexpr f32 COMPASS_SCALE = COMPASS_RADIUS / COMPASS_RANGE;
constexpr f32 COMPASS_ART_SIDE = 256;  // sizes are given for a compass that large
constexpr f32 COMPASS_MAP_UNIT = 96;   // world units in a texel of the map, and in a step of a drawing
constexpr Coord2f COMPASS_NORTH{0, 1};

struct CompassView {
    Rect4f rect;                       // the square, in the frame
    Coord2f centre;                    // of the world, in its middle
    Coord2f rotation = COMPASS_NORTH;  // the direction in the world that is shown upwards

    f32 Side() const { return std::min(rect.Width(), rect.Height()); }
    f32 ArtUnit() const { return Side() / COMPASS_ART_SIDE; }
    Coord2f WorldToOffset(Coord2f world) const;
    Coord2f OffsetToFrame(Coord2f offset) const;
    Coord2f FrameToOffset(Coord2f point) const;
    Coord2f WorldToFrame(Coord2f world, f32 radius) const;  // what lies further out is moved onto that circle
    Coord2f FrameToWorld(Coord2f point) const;
    bool Contains(Coord2f point) const;
};

Coord2f CompassClampOffset(Coord2f offset, f32 radius);

// ---- Models ----
constexpr GrColor COMPASS_WHITE = 0xFFFFFFFF;
UiModelHandle CompassCreateDisc(u32 textureMode, HGrMaterial material);  // of COMPASS_RADIUS
// For centred texture coordinates: `middle` of the picture lies in the middle, and its top points north.
void CompassTurnTexture(HGrModel model, u32 slot, Coord2f rotation, Coord2f middle = {0.5f, 0.5f}, f32 scale = 0.5f);
