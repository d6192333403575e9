#pragma once
#include "Base/Coord.h"
#include "Pack/Art/Palette.h"
#include "Text/ConstFile.h"

// The place behind the login: a meadow above a lake, at the evening of a late summer day. Characters stand at the
// middle and look north; the sun goes down over the water in the south-west. x runs east and y north, heights are in
// units above the meadow. Angles are in radians: an azimuth of 0 is north, and east is a quarter of a turn.

constexpr f32 EVENING_SUN_AZIMUTH = -2.5708f, EVENING_SUN_ELEVATION = 0.13f;
constexpr f32 EVENING_WATER = -46;         // its height
constexpr Coord3f EVENING_EYE{0, 0, -75};  // about where the camera is, as models have it
constexpr Coord2f EVENING_FIRE{96, -128}, EVENING_TREE{-345, -235}, EVENING_POOL{-52, -128};

// The sky with the mountains, in the direction that one looks. `pixel`: how much of it one colour covers.
Ink EveningView(f32 azimuth, f32 elevation, f32 pixel);
Ink EveningHaze(f32 azimuth);  // what hides distant things

f32 EveningHeight(Coord2f at);                            // of the ground
Ink EveningGround(Coord2f at, f32 pixel);                 // in the evening's light
inline Coord3f EveningPoint(Coord2f at, f32 above = 0) {  // on the ground, as models have it
    return {at.x, at.y, -EveningHeight(at) - above};
}

inline Ink AddLight(const Ink& a, const Ink& b, f32 amount) {
    return {a.red + b.red * amount, a.green + b.green * amount, a.blue + b.blue * amount, a.alpha};
}

struct StoredModel;
// Lets a model be heard as long as it is there: an ESoundLoop.
void EveningAddSound(StoredModel* model, u32 loop, const Coord3f& at, f32 range);

constexpr u32 FILE_FLAMES = FILE_PREGAME_TEXTURES + 22;  // 4 x 4 pictures of a tongue of fire

// ---- The parts of the scene ----
void PackEveningSky();
void PackEveningLand();
void PackEveningThings();
