#include "View/AvProj.h"

#include <algorithm>
#include <cmath>
#include <list>

#include "Base/Math.h"
#include "Map/MapApi.h"
#include "Text/ConstEffect.h"
#include "Text/ConstFile.h"
#include "View/AvSound.h"
#include "View/AvStreak.h"
#include "View/AvUtil.h"

struct AvProjectile {
    HModel model;
    AvProjPath path;
    f32 flightTime;
    f32 elapsed = 0;
    u32 streakClass = 0;  // until its streak has begun
};

namespace {

std::list<AvProjectile> s_projList, s_projPool;
TArray<Coord3f> s_profile;

f32 GetFlatDistance(const Coord3f& a, const Coord3f& b) {
    return std::hypot(b.x - a.x, b.y - a.y);
}

void AvProjPlace(const AvProjectile& projectile) {
    const Coord3f forward = MathNormalize(projectile.path.GetVelocity(projectile.elapsed));
    const Coord3f up = MathNormalize(MathCross(forward, MathCross(forward, Coord3f{0, 0, 1})));
    ModelSetPosition(projectile.model, projectile.path.GetPosition(projectile.elapsed), forward, up);
}

// False when it has landed.
bool AvProjUpdate(AvProjectile* projectile, f32 seconds, ModelList* models) {
    constexpr f32 TOO_LATE = 1;  // to be heard
    projectile->elapsed += seconds;
    const f32 left = projectile->flightTime - projectile->elapsed;
    if (left < 0) {
        if (-left < TOO_LATE)
            AvSoundModelEvent(projectile->model, SOUND_EVENT_IMPACT,
                              projectile->path.GetPosition(projectile->flightTime), false);
        return false;
    }
    AvProjPlace(*projectile);
    ModelAnimate(projectile->model, seconds, models, 0);
    if (projectile->streakClass)
        AvStreakCreate(std::exchange(projectile->streakClass, 0), projectile->model, left, true);
    return true;
}

}  // namespace

std::optional<AvProjPath> AvProjSolvePath(const Coord3f& start, const Coord3f& end, f32 flightTime,
                                          std::span<const Coord3f> profile) {
    constexpr f32 PULL = 720, STRONGEST_PULL = 7200, FASTEST_RISE = 5000, STRAIGHT_SECONDS = 0.25f;
    if (profile.empty()) return {};
    const f32 time = flightTime, speed = GetFlatDistance(start, profile.back()) / time;
    if (speed == 0) return {};
    const f32 drop = std::min(profile.back().z, end.z) - start.z;
    f32 accel = PULL;
    const auto getRise = [&] { return drop / time - accel * time; };
    for (std::size_t i = 1; time > STRAIGHT_SECONDS && i + 1 < profile.size(); ++i) {
        const f32 distance = GetFlatDistance(start, profile[i]), ground = profile[i].z - start.z, t = distance / speed;
        const f32 divisor = (distance - time * speed) * distance * time;
        if (t * (accel * t + getRise()) > ground && divisor != 0)  // it would go through the ground here
            accel = std::min(speed * (ground * speed * time - distance * drop) / divisor, STRONGEST_PULL);
    }
    if (!(std::abs(accel) <= STRONGEST_PULL && std::abs(getRise()) <= FASTEST_RISE)) return {};
    const f32 heading = std::atan2(end.y - start.y, end.x - start.x);
    return AvProjPath{start, {std::cos(heading) * speed, std::sin(heading) * speed, getRise()}, accel};
}

AvProjectile* AvProjCreate(u32 modelFileId, const Coord3f& start, const Coord3f& end, f32 flightTime) {
    constexpr f32 NEAREST = 12, FARTHEST = 5000, SHORTEST = 0.001f, LONGEST = 60;
    constexpr u32 SEQUENCE_FLY = 0xF60D3909;
    const f32 distance = GetFlatDistance(start, end);
    if (!(flightTime >= SHORTEST && flightTime < LONGEST && distance >= NEAREST && distance <= FARTHEST))
        return nullptr;
    s_profile.SetCount(0);
    if (!modelFileId || !AvUtilHasModel(modelFileId) ||
        !MapQueryTerrainLine({start.x, start.y}, {end.x, end.y}, &s_profile))
        return nullptr;
    const std::optional<AvProjPath> path = AvProjSolvePath(start, end, flightTime, s_profile.Span());
    if (!path) return nullptr;

    if (s_projPool.empty()) s_projPool.emplace_back();
    s_projList.splice(s_projList.end(), s_projPool, s_projPool.begin());
    AvProjectile& projectile = s_projList.back();
    projectile = {ModelCreate(ConstFileName(modelFileId), start, MODEL_CREATE_NO_IMPOSTOR), *path, flightTime};
    ModelPlaySequence(projectile.model, SEQUENCE_FLY, MODEL_PLAY_NO_BLEND | MODEL_PLAY_ONCE);
    return &projectile;
}

void AvProjSetStreakClass(AvProjectile* projectile, u32 streakClass) {
    ASSERT(streakClass < STREAK_CLASSES);
    projectile->streakClass = streakClass;
}

void AvProjUpdateAll(f32 seconds, ModelList* models) {
    for (auto next = s_projList.begin(); next != s_projList.end();) {
        const auto projectile = next++;
        if (AvProjUpdate(&*projectile, seconds, models)) continue;
        HandleClose(projectile->model);
        s_projPool.splice(s_projPool.end(), s_projList, projectile);
    }
}

void AvProjShutdown() {
    for (const AvProjectile& projectile : s_projList)
        HandleClose(projectile.model);
    s_projList.clear();
    s_projPool.clear();
    s_profile.Clear();
}
