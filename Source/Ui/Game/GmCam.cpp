/*
 * Works out a camera 400 away from its target, with a fixed pitch and turned by the yaw.
 */
#include "Ui/Game/GmCam.h"

#include <cmath>

#include "Map/MapApi.h"

void GmCamGetPreviewView(const Coord2f& point, f32 yaw, Coord3f* eye, Coord3f* target) {
    // With yaw 0 the eye lies at the target minus about (390, 0, 88.9).
    constexpr f32 HEIGHT = 80, DISTANCE = 400, PITCH = 0.224f;
    *target = {point.x, point.y, MapQueryTerrainAltitude(point, 0) - HEIGHT};
    *eye =
        *target - Coord3f{std::cos(PITCH) * std::cos(yaw), std::cos(PITCH) * std::sin(yaw), std::sin(PITCH)} * DISTANCE;
}
