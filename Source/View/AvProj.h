#pragma once
#include <optional>

#include "Model/MdlApi.h"

// Projectiles: models that fly from one place to another in a given time, in a bow that clears the ground.

struct AvProjPath {
    Coord3f start;
    Coord3f velocity;  // at the start
    f32 accel;         // half of what pulls it down

    Coord3f GetPosition(f32 t) const { return start + velocity * t + Coord3f{0, 0, accel * t * t}; }
    Coord3f GetVelocity(f32 t) const { return velocity + Coord3f{0, 0, 2 * accel * t}; }
};
// `profile`: the ground on the way, from one end to the other. No answer: nothing flies like that.
std::optional<AvProjPath> AvProjSolvePath(const Coord3f& start, const Coord3f& end, f32 flightTime,
                                          std::span<const Coord3f> profile);

struct AvProjectile;
// Null when its file isn't there yet, or it can't fly there. It is gone when it has landed.
AvProjectile* AvProjCreate(u32 modelFileId, const Coord3f& start, const Coord3f& end, f32 flightTime);
void AvProjSetStreakClass(AvProjectile* projectile, u32 streakClass);
void AvProjUpdateAll(f32 seconds, ModelList* models);
void AvProjShutdown();
