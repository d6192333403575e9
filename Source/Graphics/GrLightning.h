#pragma once
#include "Graphics/GrTypes.h"

// Bolts that strike from sources to targets. Each source strikes once in a while, at one of the targets that it may
// reach. A bolt is a jagged ribbon that faces the viewer; its ends follow their source and target.
//
//   HGrLightning lightning = GrLightningCreate(0, {0.1f, 0.3f}, 20, 16, 0, 100, 5, 0.2f, 0);
//   GrLightningAddSource(lightning, GR_LIGHTNING_SHAPE_SPHERE, 0.2f, {0, 10}, {0, 0, -500}, 1);
//   GrLightningAddTarget(lightning, GR_LIGHTNING_SHAPE_RING, {0, 50}, {});
//   GrLightningUpdate(lightning, seconds, 1, 1);  // once a frame
//
// Times are in seconds; places and lengths in units of the effect's own space.

enum EGrLightningFlag : u32 {
    GR_LIGHTNING_BOLT_PHASE = 1,  // the texture starts somewhere else on each bolt
};

enum EGrLightningShape : u32 {  // where around its point a bolt ends
    GR_LIGHTNING_SHAPE_RING = 0,
    GR_LIGHTNING_SHAPE_HEMISPHERE = 1,  // on the side of the other end
    GR_LIGHTNING_SHAPE_SPHERE = 2,
};

constexpr u32 GR_LIGHTNING_MAX_ENDS = 32;  // sources, and targets: the masks have as many bits

// The bolts change their shape `restrikeRate` times a second, 0: never. `scrollRate`: how often in a second the texture
// passes by; `textureLength`: of bolt that it covers; `jitter`: how far a bolt leaves its line, as a part of its
// length.
HGrLightning GrLightningCreate(u32 transformIndex, const GrRange& lifetime, f32 restrikeRate, u32 numSegments,
                               f32 scrollRate, f32 textureLength, f32 halfWidth, f32 jitter, u32 flags);

// ---- Ends ----
// A source strikes every `period` seconds, at the targets whose bits are set in its mask.
u32 GrLightningAddSource(HGrLightning lightning, u32 shape, f32 period, const GrRange& range, const Coord3f& position,
                         u32 targetMask);
void GrLightningAddTarget(HGrLightning lightning, u32 shape, const GrRange& range, const Coord3f& position);
void GrLightningSetSource(HGrLightning lightning, u32 index, u32 shape, f32 period, const GrRange& range,
                          const Coord3f& position, u32 targetMask);
void GrLightningSetTarget(HGrLightning lightning, u32 index, u32 shape, const GrRange& range, const Coord3f& position);

void GrLightningSetColorRamp(HGrLightning lightning, u32 rampKeyCount, const f32* rampTime, const GrColor* rampColor);

// Whether bolts live. Only the sources and targets whose bits are set take part in new strikes.
bool GrLightningUpdate(HGrLightning lightning, f32 seconds, u32 sourceMask, u32 targetMask);
