#pragma once
#include <vector>

#include "Pack/Art/Palette.h"
#include "Pack/People/Figure.h"
#include "Pack/StoredModel.h"

// Parts of people, as the client puts them together. A part is a few sheets that lie on a shape: each has rows of
// points, which are looked for from an axis outwards, and a place in the part's textures. A sheet is made for the right
// side and mirrored, with its picture. Pictures are painted point by point on the shape itself.

enum EPartMaterial : u32 {
    PART_BODY,   // skin, and over it what the colour texture has
    PART_SKIN,   // skin alone; also the hide of animals
    PART_CLOTH,  // the colour texture alone, seen from both sides; its holes are holes
    PART_OPEN,   // the same, but its holes show the skin
    PART_CAPE,   // the emblem's texture, seen from both sides
    PART_MATERIALS,
};

struct PartRow {  // from where and in which directions its points are looked for
    Coord3f origin;
    Coord3f up = {0, 0, 1}, front = {0, 1, 0};
    f32 lift = 0;    // of the directions, in radians above the plane across `up`
    f32 reach = 10;  // no point lies farther away
};

struct PartPoint {  // what there is to paint
    Coord3f position, normal;
    f32 around;  // 0 to 1: from the front to the back, or once around a limb from its inner side by way of the front
    f32 along;   // from the first row to the last
    f32 shade;   // 1 in the open, less in folds
    u32 sheet;
};

struct PartSheet {
    u32 columns, rows;  // of faces
    bool isLimb;        // closed around the right side's own axis; else half of what is closed around the middle
    Rect4i place;       // in a texture of 128 x 128
    EPartMaterial material;
    std::function<PartRow(f32 along)> row;
    std::function<std::vector<u8>(const Coord3f& position, f32 along)> bones;  // up to four, each as heavy as often
    f32 front = 1;            // above 1 the columns stand closer in front
    f32 firstTurn = 0;        // part of the way to the back where it begins
    bool isUnfolded = false;  // the left side has a picture of its own, as a cape has
};

constexpr u32 PART_ALONE = 8;  // in place of a component: the picture is the whole texture

class CPart {
public:
    CPart(u32 component, Shape shape) : m_component(component), m_shape(std::move(shape)) {}

    u32 Add(const PartSheet& sheet);
    StoredModel MakeModel(u32 sex) const;      // a part of people
    void AddMeshes(StoredModel* model) const;  // to what is whole; it names the textures

    // Calls paint(PartPoint) -> Ink for each pixel that a sheet has; others take the colours beside them.
    using Paint = std::function<Ink(const PartPoint&)>;
    std::vector<Ink> Bake(const Coord2u& dims, const Paint& paint) const;
    // The part itself, seen from in front and a little from its left, to fill a square picture. One without its
    // other side is seen from that side.
    std::vector<Ink> Draw(u32 side, bool hasBothSides, bool isLit, const Paint& paint) const;

private:
    struct Points {
        PartSheet sheet;
        std::vector<PartPoint> points;  // rows of columns + 1
    };
    PartPoint Find(const PartSheet& sheet, f32 around, f32 along) const;

    const u32 m_component;
    const Shape m_shape;
    std::vector<Points> m_sheets;
};

// Which bones a point follows that lies at a height along a chain: those below and above the nearest joint share it
// within `width` of it.
struct PartJoint {
    f32 place;
    u8 below, above;  // in the order of places
    f32 width;
};
std::vector<u8> PartFollow(f32 place, std::initializer_list<PartJoint> joints);

std::vector<u8> PartEncode(const std::vector<Ink>& pixels, const Coord2u& dims, bool hasAlpha);
std::vector<Ink> PartHalve(const std::vector<Ink>& pixels, const Coord2u& dims);
// Stores the picture, and its half size behind it.
void PartStore(u32 fileId, const std::vector<Ink>& pixels, const Coord2u& dims, bool hasAlpha);

constexpr u32 PEOPLE_SIGNATURE = 0x7E091E00;  // + sex: parts and skeletons that fit each other
