#pragma once
#include <unordered_map>
#include <vector>

#include "Base/Partition.h"
#include "Map/MapFade.h"
#include "Map/Props/PrApi.h"

// The props of a map. Their models are made when they come into view for the first time, and stay.

constexpr u32 PROP_VIS_NORMAL = 6;

struct PrModelData {  // of a model file
    f32 radius = 0, top = 0, bottom = 0;
    bool isKnown = false;  // since the first prop of this file was shown
    bool isSolid = false;  // it never fades
};

struct Prop : PartitionItem {
    Coord3f position, forward, up;
    f32 scale = 1;
    u32 flags = 0;
    u32 index = 0;
    u32 modelName = 0;            // index of the map's names; also that of its PrModelData
    u32 textureName = PROP_NONE;  // of its own texture
    u32 planeKey = PROP_NONE;

    HModel model;
    u32 lastFrame = 0;
    u32 generation = 0;            // in which these were drawn:
    u32 grIndex = 0, grCount = 0;  // its part of CProps::grModels
    u32 sequenceId = 0, sequenceFlags = 0;
    CMapFade fade;
    u32 colorAdjust = 0, textureCallback = 0;  // 0: none
};

struct CProps {
    CProps(const Rect4f& mapRect, MapNames mapNames, u32 count);
    ~CProps();

    struct TextureCallback {
        void* user;
        PrTextureCallback call;
    };

    MapNames names;
    std::vector<PrModelData> modelData;  // for each name
    CPartition partition;
    std::vector<Prop> props;
    std::vector<Prop*> alwaysVisible;
    std::unordered_map<u32, u32> planes;  // plane key -> prop
    std::vector<PrColorAdjust> colorAdjusts{{}};
    std::vector<TextureCallback> textureCallbacks{{}};

    // Of the last PrUpdateVisible.
    Coord3f viewer, target;
    std::vector<Prop*> visible, visibleInWater;

    f32 viewDistance;
    bool isFadeEnabled = true;
    u32 visMode = PROP_VIS_NORMAL;
    u32 generation = 1;  // counts the main passes
    ModelList grModels;  // of the last one
    HGrTexture refraction;

    // For builders, right after a conversion.
    std::vector<PrCollisionPoint> collisionPoints;
    std::vector<u16> polygonOwners;
    std::vector<Coord2f> portalPoints;
};

void PrCreateModel(CProps& props, Prop& prop);
void PrApplyColorAdjust(const CProps& props, const Prop& prop);
void PrApplyTextureCallback(const CProps& props, const Prop& prop);
void PrApplyVisMode(const Prop& prop, u32 mode, u32 oldMode);

// What the models' outlines become on the map.
struct PrCollision {
    std::vector<PrCollisionPoint> loosePoints, polygonPoints;  // without and with a polygon; stored in this order
    std::vector<u16> polygonOwners;
    u32 polygonBase = 0, portalBase = 0;
};
struct PrModelCollision {
    TArray<MdlFilePathPoint> points;
    f32 radius = 0;
};
void PrCollisionAddModel(PrCollision* collision, const PrModelCollision& model, u32 propIndex, const Coord3f& position,
                         const Coord3f& forward, f32 scale);
std::vector<Coord2f> PrCollisionGetPortals(const PrCollision& collision);
