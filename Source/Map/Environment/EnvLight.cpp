/*
 * Keeps three directional lights in step with the environment's settings: two suns alike in
 * colour, intensity and direction, each in a different zone, and a white light that follows the
 * view. The constructor applies the settings it is given, but the camera light gets its direction
 * only in an update. An update passes on just the values that differ from the previous settings,
 * so these must be the ones applied last.
 */
#include <cmath>

#include "Map/Environment/EnvInternal.h"

namespace {

constexpr GrRgb WHITE = {255, 255, 255};
constexpr f32 CAMERA_PART = 0.35f;  // of the sun's intensity
constexpr u32 LIGHT_TILES = 32;

}  // namespace

CEnvLight::CEnvLight(const Rect4f& mapRect, const EnvSettings& settings)
    : m_cameraZone(GrLightZoneCreate(0)), m_aloneZone(GrLightZoneCreate(GR_LIGHT_ZONE_ALONE)) {
    const EnvBlend::Light& light = settings.blend.light;
    m_camera = GrLightCreateInZone(m_cameraZone, GR_LIGHT_DIRECTIONAL, WHITE, light.sunIntensity * CAMERA_PART);
    m_suns[0] = GrLightCreate(GR_LIGHT_DIRECTIONAL, light.sun.ToRgb(), light.sunIntensity);
    m_suns[1] = GrLightCreateInZone(m_aloneZone, GR_LIGHT_DIRECTIONAL, light.sun.ToRgb(), light.sunIntensity);
    for (const HGrLight sun : m_suns)
        GrLightSetColor2(sun, light.ambient.ToRgb(), light.ambientIntensity);
    SetDirection(settings.sunElevation);
    GrLightSetMapRect({}, mapRect, LIGHT_TILES);
}

CEnvLight::~CEnvLight() {
    for (const HGrLight light : {m_suns[0], m_suns[1], m_camera})
        HandleClose(light);
    HandleClose(m_cameraZone);
    HandleClose(m_aloneZone);
}

void CEnvLight::SetDirection(f32 elevation) {
    // Up is negative z, so a positive elevation sends the light downwards: pi/4 gives about (0.71,
    // 0, 0.71).
    m_direction = {std::cos(elevation), 0, std::sin(elevation)};
    for (const HGrLight sun : m_suns)
        GrLightSetDirection(sun, m_direction, false);
}

void CEnvLight::Update(const Coord3f& forward, const EnvSettings& previous, const EnvSettings& settings) {
    const EnvBlend::Light &old = previous.blend.light, &light = settings.blend.light;
    if (light.sun != old.sun || light.sunIntensity != old.sunIntensity) {
        for (const HGrLight sun : m_suns)
            GrLightSetColor(sun, light.sun.ToRgb(), light.sunIntensity);
        GrLightSetColor(m_camera, WHITE, light.sunIntensity * CAMERA_PART);
    }
    if (light.ambient != old.ambient || light.ambientIntensity != old.ambientIntensity)
        for (const HGrLight sun : m_suns)
            GrLightSetColor2(sun, light.ambient.ToRgb(), light.ambientIntensity);
    if (settings.sunElevation != previous.sunElevation) SetDirection(settings.sunElevation);

    // The level axis at right angles to the view: for (1, 0, 0) it is (0, -1, 0). A view straight
    // up or down has no level part and would leave no axis to turn about, so x stands in.
    const Coord2f side = MathNormalize(Coord2f{forward.y, -forward.x});
    const Coord3f axis = side == Coord2f{} ? Coord3f{1, 0, 0} : Coord3f{side.x, side.y, 0};
    GrLightSetDirection(m_camera, MathRotateAxis(forward, axis, MATH_PI / 3), false);
}

HGrLightZone CEnvLight::SelectZone(u32 zone) const {
    switch (zone) {
        case 0:
            return GrLightZoneSelectDefault();
        case 1:
            return GrLightZoneSelect(m_cameraZone);
        case 2:
            return GrLightZoneSelect(m_aloneZone);
        default:
            ASSERT_SWITCH(zone);
    }
}
