#pragma once
#include "Graphics/Picture.h"
#include "Map/MapApi.h"
#include "Model/MdlApi.h"

// One frame of the map, drawn in the order of the game view. `addAgents` puts into the list of models who stands on the
// map. GrDeviceEndFrame is left to the caller.
template <class F>
void DrawMapFrame(f32 seconds, const Coord3f& eye, const Coord3f& target, f32 fieldOfView, F addAgents) {
    PictureLookFrom(eye, target, fieldOfView, 48000);
    ModelUpdate(seconds);
    Coord3f direction;
    MapUpdate(seconds, eye, target, {0, 0, -1}, &direction);
    ModelSetView(eye, direction);
    ModelList models;
    addAgents(&models);
    MapRenderReflection(seconds, {});
    bool mustClear;
    GrColor clearColor = 0xFF000000;
    MapRender(seconds, &models, nullptr, &mustClear, &clearColor);
    GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, clearColor);
    GrDeviceRender({}, models.Span(), 0);
}
inline void DrawMapFrame(f32 seconds, const Coord3f& eye, const Coord3f& target) {
    DrawMapFrame(seconds, eye, target, 0.9f, [](ModelList*) {});
}
