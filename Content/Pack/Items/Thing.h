#pragma once
#include "Pack/Art/Canvas.h"
#include "Pack/Shapes.h"

// Small things: what is held, carried and found. Each is made of rods whose section changes along their way, and its
// picture for the interface is drawn from the same triangles. Up is -z; what is held has its grip at the origin and
// points along y.
//
//   CThing staff;
//   staff.Rod(STUFF_WOOD, {{{0, -30, 0}, 1}, {{0, 30, 0}, 0.8f}});
//   staff.Store(FILE_ITEM_STAFF, VIEW_HELD);

enum EStuff : u32 {
    STUFF_STEEL,
    STUFF_IRON,
    STUFF_GOLD,
    STUFF_WOOD,
    STUFF_PALE_WOOD,
    STUFF_LEATHER,
    STUFF_DARK_LEATHER,
    STUFF_LINEN,
    STUFF_RED,
    STUFF_GREEN,
    STUFF_BLUE,
    STUFF_AMBER,
    STUFF_STONE,
    STUFF_LIGHT,
    STUFF_GLASS,
    STUFF_DYE,  // takes the item's colour
    STUFFS,
};

struct ThingRing {
    Coord3f middle;
    f32 width;          // half of it, across `side`
    f32 thickness = 0;  // half of it, along `side`; 0: as the width
};
struct ThingSection {
    f32 corners = 2;  // 1 a diamond, 2 round, more a box
    Coord3f side{1, 0, 0};
};
struct ThingView {  // radians: the camera looks along x, turns about z and looks down; then the picture is turned
    f32 turn, tilt, roll;
    f32 size = 1;
};
constexpr ThingView VIEW_HELD{0.25f, 0.1f, 0.9f}, VIEW_STANDING{0.5f, 0.3f, 0}, VIEW_LYING{0.7f, 0.75f, 0};

class CThing {
public:
    CThing() { m_mesh.texCoords.resize(1); }

    void Rod(EStuff stuff, std::vector<ThingRing> rings, const ThingSection& section = {});
    void Box(EStuff stuff, const Coord3f& middle, const Coord3f& half, f32 corners = 8);
    void Ball(EStuff stuff, const Coord3f& middle, f32 radius);
    void Edge(const Coord3f& hilt, const Coord3f& tip);  // that leaves a streak, and is heard

    void Draw(CCanvas& picture, CCanvas& mask, const ThingView& view, const Rect4f& room) const;
    void Store(u32 fileId, const ThingView& view) const;

private:
    StoredMesh m_mesh;
    std::vector<MdlFileActionPoint> m_points;
};

Ink ThingGetInk(EStuff stuff);
void ThingPackTexture();

// The picture of an item, and where dye colours it. The interface shows this part of it.
constexpr Coord2u THING_PICTURE{64, 64};
constexpr Rect4f THING_PICTURE_ROOM{4, 11, 44, 59};  // left, top, right, bottom

void ThingDrawItem(CCanvas& canvas, u32 fileId, const Rect4f& room);  // one of Text/ConstItemWire.h
