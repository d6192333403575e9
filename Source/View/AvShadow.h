#pragma once
#include "Model/MdlApi.h"

// The shadows of characters on the ground: of those next to the player their outline as the sun draws it, of all others
// a soft spot.

using HShadow = THandle<struct HShadowTag>;

constexpr f32 AV_SHADOW_DISTANCE = 1500;  // from the camera
constexpr f32 AV_SHADOW_DISTANCE_BEST = 2500;
constexpr u32 AV_SHADOW_SETTINGS = 5;
f32 AvShadowGetDistance();

void AvShadowStartup();  // a map must be there
void AvShadowShutdown();
u32 AvShadowGetPref();
void AvShadowSetPref(u32 setting);  // 0 and 1: spots only; 2 to 4: 1, 9 or 32 outlines

HShadow AvShadowCreate(HModel model, const Coord3f& position, bool isNear);  // near: before all others
struct AvShadowUpdateParam {
    HModel model;
    Coord3f position;
    u32 plane;
    f32 seconds;
    f32 cameraDistance;
};
// True when it has animated the model; the caller then doesn't.
bool AvShadowUpdate(HShadow shadow, const AvShadowUpdateParam& param);
void AvShadowFadeOut(HShadow shadow, f32 seconds);

void AvShadowUpdateProximity(u32 viewAgentId);  // once a frame, before the shadows are drawn
void AvShadowCompleteTransitions();
