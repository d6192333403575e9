#pragma once
#include <span>

#include "Base/Math.h"
#include "Pack/StoredModel.h"

// What the models of the sample world are built of. Each function adds a piece to a mesh, in the model's space: up is
// -z. A triangle a, b, c is seen from where cross(b - a, c - a) points.
//
//   StoredMesh mesh;
//   mesh.texCoords.resize(1);
//   ShapeTube(&mesh, {{{0, 0, 0}, 20}, {{4, 0, -150}, 12}}, 8);

enum EMaterialFile : u16 {  // flags of texture layers, as model files number them
    LAYER_MODULATE = 0x2,
    LAYER_LIT = 0x8,
    LAYER_MOVING = 0x40,   // by the layer's texture animation
    LAYER_FADING = 0x802,  // with the opacity that code gives the model
    LAYER_CLAMP_U = 0x80,
    LAYER_CLAMP_V = 0x100,
    LAYER_CLAMP = LAYER_CLAMP_U | LAYER_CLAMP_V,
    LAYER_SHARP_MIPS = 0x4000,
    LAYER_SMOOTH_MIPS = 0x8000,
};
constexpr u16 LAYER_IN_LIGHT = LAYER_MODULATE | LAYER_LIT | LAYER_SMOOTH_MIPS;
enum EMaterialOp : u8 {  // how a layer joins those before it, as model files number it
    LAYER_OP_LOAD = 0,
    LAYER_OP_ADD = 1,
    LAYER_OP_BLEND = 4,
    LAYER_OP_MODULATE = 6,
    LAYER_OP_MODULATE_2X = 7,
    LAYER_OP_ALPHA_TEST = 8,
};
enum EMaterialLook : u8 {  // StoredMaterial::flags
    MATERIAL_TWO_SIDED = 0x1,
    MATERIAL_NO_DEPTH_WRITE = 0x8,
};

std::u16string PackFileName(u32 fileId);                                           // as models name their textures
StoredMesh& ShapeAddMesh(StoredModel* model, u32 material, u32 texCoordSets = 1);  // that looks the same from afar
void ShapeAddLoop(StoredModel* model, f32 seconds);                                // its only sequence

// A surface of columns x rows tiles. getPoint(column, row) also answers between the tiles' corners and beside the
// surface: its slope gives the normals. getUv(column, row, set) answers the texture coordinates.
template <class P, class U>
void ShapeGrid(StoredMesh* mesh, u32 columns, u32 rows, const P& getPoint, const U& getUv) {
    const u32 first = static_cast<u32>(mesh->positions.size());
    constexpr f32 NEAR = 0.3f;
    for (u32 row = 0; row <= rows; ++row)
        for (u32 column = 0; column <= columns; ++column) {
            const f32 x = static_cast<f32>(column), y = static_cast<f32>(row);
            mesh->positions.push_back(getPoint(x, y));
            mesh->normals.push_back(MathNormalize(MathCross(getPoint(x + NEAR, y) - getPoint(x - NEAR, y),
                                                            getPoint(x, y + NEAR) - getPoint(x, y - NEAR))));
            for (u32 set = 0; set < mesh->texCoords.size(); ++set)
                mesh->texCoords[set].push_back(getUv(x, y, set));
            if (row == rows || column == columns) continue;
            const u32 at = first + row * (columns + 1) + column, below = at + columns + 1;
            for (const u32 corner : {at, at + 1, below, below, at + 1, below + 1})
                mesh->indices.push_back(static_cast<u16>(corner));
        }
}

struct ShapeRing {
    Coord3f middle;
    f32 radius;
};
// A trunk, a log, a pole: the texture goes `aroundTimes` around it, and along it without being stretched.
void ShapeTube(StoredMesh* mesh, std::span<const ShapeRing> rings, u32 sides, f32 aroundTimes = 1);

struct ShapeUv {  // a part of a texture
    Coord2f from{0, 0}, to{1, 1};
};
// A flat picture: of leaves, grass or light.
void ShapeCard(StoredMesh* mesh, const Coord3f& topLeft, const Coord3f& right, const Coord3f& down,
               const ShapeUv& uv = {});

// The same without its corners, for a round picture: a sixth of the pixels fewer.
void ShapeRoundCard(StoredMesh* mesh, const Coord3f& middle, const Coord3f& right, const Coord3f& down,
                    const ShapeUv& uv = {});
constexpr u32 SHAPE_ROUND_CARD_VERTICES = 8;

// For a mesh that is always seen from about one place: what is near is drawn first, so that nothing is spent on the
// pixels that it hides.
void ShapeSortNearFirst(StoredMesh* mesh, const Coord3f& eye);

// A ball that wind and ice have worked on, sunk into the ground.
void ShapeRock(StoredMesh* mesh, const Coord3f& middle, const Coord3f& size, u32 seed, u32 steps = 8);
