#pragma once
#include "Map/MapTypes.h"
#include "Model/MdlApi.h"

// The air of the map: sky, clouds, haze, sun and fireworks. Regions have settings of their own, which blend into each
// other where they meet.

struct EnvLightGroup {
    GrColor ambient = 0;
    f32 ambientIntensity = 0;
    GrColor sun = 0;
    f32 sunIntensity = 0;
    f32 sunElevation = 0;  // radians
};

CEnvironment* EnvCreate(const Rect4f& mapRect);
CEnvironment* EnvLoad(std::span<const u8> bloatData, const MapNames& names, const Rect4f& mapRect, CTerrain* terrain,
                      CMapWater* water);  // null: damaged
void EnvDestroy(CEnvironment* environment);

void EnvUpdate(CEnvironment& environment, CMapWater* water, f32 seconds, const Coord3f& camera, const Coord3f& forward);
void EnvRender(CEnvironment& environment, const Coord3f& camera, ModelList* models);  // appends
void EnvFade(CEnvironment& environment, u32 fromTag, u32 toTag, f32 seconds);
void EnvSetHazeScale(f32 scale);  // of all environments

// ---- As of the last frame ----
GrColor EnvGetHazeColor(const CEnvironment& environment);
f32 EnvGetViewDistance(const CEnvironment& environment);
EnvLightGroup EnvGetLight(const CEnvironment& environment);
EnvLightGroup EnvGetDefaultLight(const CEnvironment& environment);
Coord3f EnvGetSunDirection(const CEnvironment& environment);
HGrLightZone EnvGetLightZone(CEnvironment& environment, u32 zone);  // 0, 1 or 2; makes it current
u32 EnvGetWaterKind(const CEnvironment& environment);
enum EWaterFlag : u32 { WATER_SHOWS_EXTRAS = 1, WATER_SHOWS_MODELS = 2, WATER_SHOWS_LAND = 4 };
u32 EnvGetWaterFlags(const CEnvironment& environment);  // what the reflection shows
f32 EnvGetWaterDepth(const CEnvironment& environment);  // negated, the height of resting water
bool EnvIsReflectionActive(const CEnvironment& environment);
f32 EnvGetSwaySpeed(const CEnvironment& environment);

// ---- Fireworks ----
void EnvFireworksBegin(CEnvironment& environment, const char16_t* const (&textures)[4], const char16_t* skyTexture,
                       const char16_t* sound, u32 palette);
void EnvFireworksEnd(CEnvironment& environment);
