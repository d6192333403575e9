#pragma once
#include "Graphics/Ddi.h"
#include "Graphics/GrTypes.h"

// Lights stand in zones; a model is lit by the zone that it was given (GrModelsSetLightZone). Which lights reach
// a model is settled in GrDeviceRender.

struct GrRgb {
    u8 red = 0, green = 0, blue = 0;
};

constexpr u32 GR_LIGHT_ZONE_ALONE = 1;  // without it the lights of the default zone join in
HGrLightZone GrLightZoneCreate(u32 flags);
HGrLightZone GrLightZoneSelect(HGrLightZone zone);  // makes it the current one and answers it
HGrLightZone GrLightZoneSelectDefault();

// Colours are intensity x byte / 255. A new light is enabled.
HGrLight GrLightCreate(EGrLight type, GrRgb color, f32 intensity);  // in the default zone
HGrLight GrLightCreateInZone(HGrLightZone zone, EGrLight type, GrRgb color, f32 intensity);
void GrLightSetColor(HGrLight light, GrRgb color, f32 intensity);
void GrLightSetColor2(HGrLight light, GrRgb color, f32 intensity);  // ambient
// `worldTransform`: the vector goes through the current world matrix.
void GrLightSetDirection(HGrLight light, const Coord3f& direction, bool worldTransform = true);
void GrLightSetPosition(HGrLight light, const Coord3f& position, bool worldTransform = true);
void GrLightSetRange(HGrLight light, f32 nearRange, f32 farRange);  // without one a point light lights nothing
void GrLightEnable(HGrLight light);                                 // both may be repeated
void GrLightDisable(HGrLight light);

// The map over which point lights are spread, and the side of a cell in tiles.
void GrLightSetMapRect(HGrDevice device, const Rect4f& rect, u32 cellTiles);
