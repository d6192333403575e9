#pragma once
#include <map>

#include "Model/MdlImpostor.h"

// The pictures of impostors lie in one sheet, from which MdlImpostorSheet.cpp hands out cells: with one texture a whole
// wood is one draw. Impostors of one model that face the same way share a set of pictures, one for each side that they
// can be seen from.

constexpr Coord2u IMPOSTOR_SHEET = {1024, 896};
constexpr f32 IMPOSTOR_AIM_HEIGHT = 76;  // above the origin of the model; up is -z

struct ImpostorTarget {
    Coord3f eye;  // from where the picture is taken
    i32 stamp = 0;
    u32 useCount = 0;         // impostors that drew it in the frame `stamp`
    HGrTexture renderTarget;  // the cell; null while there is no picture
    HGrMaterial mtl;          // shows it
    Rect4f cell;              // fractions of the sheet, y upwards
};

struct ImpostorSetKey {
    CModelGeometry* geometry;
    CModelSkeleton* skeleton;
    u32 angle;  // that the model faces to
    u32 flags;  // MODEL_CREATE_MTL_1000
    auto operator<=>(const ImpostorSetKey&) const = default;
};

struct ImpostorTargetSet {
    ImpostorSetKey key;
    u32 count = 0;  // of impostors
    Coord3f position, direction;
    Rect4f window;  // of the camera, at `depth`
    f32 depth = 0;
    Coord2u cellDims;
    ImpostorTarget targets[MODEL_IMPOSTOR_ANGLES];
};
extern std::map<ImpostorSetKey, ImpostorTargetSet> g_impostorSets;

// ---- Sheets ----
bool ImpostorHasRoom(const Coord2u& cellDims);
// Takes the picture, if there is room for it.
bool ImpostorMakePicture(ImpostorTargetSet* set, u32 angle);
void ImpostorFreeTarget(ImpostorTarget* target);
HGrMaterial ImpostorGetPlaceholder();

// ---- Quads ----
void ImpostorForgetPicture(HGrMaterial mtl);  // who shows it shows the placeholder instead
void ImpostorForgetQuads();
