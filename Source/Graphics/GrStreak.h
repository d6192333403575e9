#pragma once
#include "Graphics/GrTypes.h"

// Ribbons behind moving edges, such as the blade of a sword. Each emitter follows one edge, from A to B, and leaves
// copies of it behind, which fade and are joined into a strip.
//
//   HGrStreak streak = GrStreakCreate(0);
//   const u32 blade = GrStreakAddEmitter(streak, 0.3f, 0.02f, 1, 0);
//   GrStreakUpdateEmitter(streak, blade, seconds, hilt, {}, tip, {});  // once a frame
//   GrStreakUpdateBounds(streak);                                      // after all emitters
//
// Points and velocities are in the effect's own space.

enum EGrStreakFlag : u32 {
    GR_STREAK_NO_FADE = 1,
    GR_STREAK_FIXED_TEXTURE = 2,  // the texture stays where it was laid down, else it moves along with the edge
    GR_STREAK_BY_DISTANCE = 4,    // times of the emitter count the way of point A in place of seconds
};

HGrStreak GrStreakCreate(u32 transformIndex);
// A copy of the edge each `period`, which fades within `lifeTime`. `textureScale`: repeats of the texture over that
// time.
u32 GrStreakAddEmitter(HGrStreak streak, f32 lifeTime, f32 period, f32 textureScale, u32 flags);
void GrStreakSetEmitterColor(HGrStreak streak, u32 emitter, GrColor color);

// The copies go on with the velocities that the points had.
void GrStreakUpdateEmitter(HGrStreak streak, u32 emitter, f32 seconds, const Coord3f& pointA, const Coord3f& velocityA,
                           const Coord3f& pointB, const Coord3f& velocityB);
void GrStreakUpdateBounds(HGrStreak streak);
