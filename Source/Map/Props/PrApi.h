#pragma once
#include "Map/MapTypes.h"
#include "Map/MsProgress.h"
#include "Model/MdlApi.h"

// Props: the models that the map's author has placed, such as houses, bridges and rocks. An index names a prop, a plane
// key one of the surfaces to walk on.

CProps* PrCreate(const Rect4f& mapRect);
// `keepCollision`: right after PrDataBloat, for the builders of paths and sight. Null: damaged.
CProps* PrDataImport(const Rect4f& mapRect, std::span<const u8> bloatData, const MapNames& names, bool keepCollision);
bool PrDataBloat(std::span<const u8> stripData, const MapNames& names, CMsProgress& progress, TArray<u8>* out);
void PrDestroy(CProps* props);
void PrSetViewLevel(u32 level);  // of props created later: 1, or 2 to see farther

// ---- Each frame ----
void PrUpdateVisible(CProps& props, const Coord3f& viewer, const Coord3f& target, f32 viewDistance);
// Appends. `modelsB`, which may be null, gets the second group.
void PrAnimate(CProps& props, bool secondPass, f32 seconds, u32 frame, ModelList* models, ModelList* modelsB);
void PrEnableFade(CProps& props, bool enable);

// ---- One prop ----
constexpr u32 PROP_NONE = 0xFFFFFFFF;
struct PrColorAdjust {
    f32 brightness = 0, contrast = 0, hue = 0, saturation = 0, value = 0;
};
// Changes a prop's own copy of a texture. `isSecond`: of the model's texture 2, else of texture 1.
using PrTextureCallback = void (*)(HGrTexture texture, void* user, bool isSecond);
u32 PrGetCount(const CProps& props);
HModel PrGetModel(CProps& props, u32 index);                     // a new handle, or null while it has none
const char16_t* PrGetModelName(const CProps& props, u32 index);  // null while it has no model
u32 PrFindByPlane(const CProps& props, u32 planeKey);            // PROP_NONE: no such plane
void PrRestoreTexture(CProps& props, u32 index, u32 blitTexId);
void PrPlaySequence(CProps& props, u32 index, u32 sequenceId, u32 flags);
void PrSetColorAdjust(CProps& props, u32 index, const PrColorAdjust& adjust);
void PrSetTextureCallback(CProps& props, u32 index, void* user, PrTextureCallback callback);
void PrCycleVisMode(CProps& props);

// ---- Queries ----
bool PrQueryAltitude(CProps& props, u32 index, u32 layer, const Coord3f& point, f32 range, f32* altitude);
// The nearest hit along a ray of unit direction; each shortens the distance. PrIntersectModels passes through what has
// faded from the view.
bool PrIntersectRay(CProps& props, const Coord3f& origin, const Coord3f& direction, f32* distance, u32* index,
                    u32* layer);
bool PrIntersectBounds(CProps& props, u32 index, const Coord3f& origin, const Coord3f& direction, f32* distance);
bool PrIntersectModels(CProps& props, u32 index, const Coord3f& origin, const Coord3f& direction, f32* distance);

// ---- For the builders of paths and sight ----
enum EPropFlag : u32 {
    PROP_WITHOUT_COLLISION = 0x1,
    PROP_ALWAYS_VISIBLE = 0x2,
    PROP_PLANE_IS_ORDINARY = 0x4,  // a surface to walk on doesn't set the next but one
    PROP_MTL_1000 = 0x8,
    PROP_HAS_PLANE = 0x10,  // not stored
    PROP_MIRRORS_CUBE = 0x20,
    PROP_REFRACTS = 0x40,
    PROP_WITHOUT_SIGHT = 0x80,  // one can look through it
};
enum EPrCollisionPoint : u32 {
    PROP_POINT_SINGLE = 0x1,
    PROP_POINT_LAST = 0x2,    // of its outline
    PROP_POINT_PORTAL = 0x4,  // an edge that leads to another surface begins here
};
struct PrCollisionPoint {  // of the outlines, one after the other; as stored
    f32 x = 0, y = 0, z = 0;
    u32 polygon = 0;  // 0: none
    u32 flags = 0;
    u16 portal = 0;         // 0 without a portal,
    u16 linkedPolygon = 0;  // as is this
};
static_assert(sizeof(PrCollisionPoint) == 24);
struct PrExportRecord {
    const char16_t* modelName;
    Coord3f position, forward, up;
    f32 scale;
    u32 planeKey;  // PROP_NONE without a surface
    u32 flags;
    u32 index;
};
std::span<const u16> PrGetPolygonOwners(const CProps& props);  // the prop of each polygon; that of 0 says nothing
// Both append. The portals' points come in pairs.
void PrGetCollision(const CProps& props, std::vector<PrCollisionPoint>* collisionPoints,
                    std::vector<Coord2f>* portalPoints);
void PrExport(const CProps& props, std::vector<PrExportRecord>* records);  // appends
