/*
 * Draws a flat, scrolling cloud layer for each selected region and keeps, per cloud altitude, a
 * picture of where the land leaves clouds visible. BuildShadows makes these pictures from the
 * terrain and BuildModels looks them up by altitude, so layers built before them go without.
 * Update rebuilds the layers when Choose asks for it and moves the scroll they share; Render then
 * places each layer and appends it to the list. Layer i belongs to entry i of the selection in
 * both BuildModels and Render.
 */
#include <algorithm>
#include <cmath>

#include "Base/Log.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Image/GrImage.h"
#include "Map/Environment/EnvInternal.h"
#include "Map/Terrain/TrnApi.h"

// A disc of clouds high above the viewer. Where mountains reach into them, a picture of the land takes the clouds away.

namespace {

constexpr u32 SEGMENTS = 24, RINGS = 7;  // the last segment closes the ring
constexpr f32 DIAMETER = 2 * ENV_CLOUD_RADIUS;

// Alpha falls with the square of the radius, so the rim can't be seen: ring 3 has part 0.5 and
// alpha 191, ring 6 has part 1 and alpha 0. Texture coordinates run from -0.5 to 0.5, so the
// diameter spans one unit; the transforms in Render depend on that.
HGrGeoset BuildDome() {
    std::vector<EnvVertex> vertices = {{{}, 0xFFFFFFFF, {}}};
    std::vector<u16> indices;
    for (u32 ring = 0; ring < RINGS; ++ring) {
        const f32 part = static_cast<f32>(ring) / (RINGS - 1);
        const u32 alpha = static_cast<u32>((1 - part * part) * 255);
        for (u32 segment = 0; segment < SEGMENTS; ++segment) {
            const f32 angle = static_cast<f32>(segment) / (SEGMENTS - 1) * 2 * MATH_PI;
            const f32 x = std::cos(angle) * part, y = std::sin(angle) * part;
            vertices.push_back({{x * ENV_CLOUD_RADIUS, y * ENV_CLOUD_RADIUS, 0},
                                GrColorMake(255, 255, 255, alpha),
                                {x * 0.5f, y * 0.5f}});
        }
    }
    // Vertex 0 is the centre and ring r starts at 1 + r * SEGMENTS. The loop ends one segment
    // early because each step also uses the next segment's vertices.
    for (u32 segment = 0; segment + 1 < SEGMENTS; ++segment) {
        EnvAddTriangle(&indices, 0, 1 + segment, 2 + segment);
        for (u32 ring = 0; ring + 1 < RINGS; ++ring)
            EnvAddQuad(&indices, 1 + ring * SEGMENTS + segment, SEGMENTS);
    }
    return EnvCreateGeoset(vertices, indices);
}

HGrTexture BuildShadow(const EnvSettings::Clouds& clouds, const CTerrain& terrain) {
    const MapCellRect rect = TrnGetVertexRect(terrain);
    const Coord2u dims = {(rect.x1 - rect.x0) / 2, (rect.y1 - rect.y0) / 2};
    const TMapGrid<f32>& heights = TrnMapHeightIter(terrain, rect).Grid();
    // Clouds thin out from bottom up to their own altitude. With thickness 0.25 and altitude 1000,
    // fade and bottom are both 500, and land at 750 gets alpha 127. Neither factor may be zero,
    // since fade is a divisor below; AddShadow sees to that.
    const f32 fade = clouds.thickness * clouds.altitude * 2, bottom = clouds.altitude - fade;
    u8** const plain = GrImageAlloc(GR_FORMAT_ARGB8888, dims);
    GrColor* pixel = reinterpret_cast<GrColor*>(plain[0]);
    for (u32 y = 0; y < dims.y; ++y)
        for (u32 x = 0; x < dims.x; ++x) {
            // Heights are negative upwards. The step of 2 matches the halved dims.
            const f32 altitude = -heights.At(rect.x0 + 2 * x, rect.y0 + 2 * y);
            const f32 inside = std::clamp((altitude - bottom) / fade, 0.0f, 1.0f);
            *pixel++ = GrColorMake(255, 255, 255, static_cast<u32>((1 - inside) * 255));
        }
    // The smaller levels are made while the picture is uncompressed, then all levels are packed
    // together. Only plain is freed here, because the texture takes over packed.
    GrImageBuildMips(plain, nullptr, GR_FORMAT_ARGB8888, dims.x, dims.y, 1, 0, 0);
    u8** const packed = GrImageAlloc(GR_FORMAT_DXT5, dims);
    GrImageBlt(packed, nullptr, GR_FORMAT_DXT5, plain, nullptr, GR_FORMAT_ARGB8888, dims, GrImageCalcLevelCount(dims),
               0);
    GrImageFree(plain);
    return GrTextureCreate({packed, GR_FORMAT_DXT5, dims, 0, GR_TEXTURE_TRANSFER_OWNERSHIP});
}

// Null when the device can't draw it.
HGrMaterial CreateMaterial(HGrTexture cloud, HGrTexture shadow) {
    constexpr u32 BUFFER_OP = GR_TEXOP_BLEND;
    constexpr u32 FLAGS = GR_MATERIAL_DISABLE_CULLING | GR_MATERIAL_NO_DEPTH_WRITE;
    constexpr struct {
        u32 count;
        u32 arguments[3], colorOps[3], alphaOps[3], texFlags[3];
        i32 texArrays[3], transforms[3];
    } PLAIN = {2, {35, 8}, {13, 16}, {13, 13}, {3584, 0}, {0, 0}, {0, -1}},
      SHADOWED = {3, {35, 3, 8}, {13, 13, 16}, {13, 13, 13}, {3584, 2432, 0}, {0, 0, 0}, {0, 1, -1}};
    // Both layouts use transform 0 for the clouds, and SHADOWED uses transform 1 for the land
    // picture; Render sets them by these numbers.
    const auto& stages = shadow ? SHADOWED : PLAIN;
    const HGrTexture textures[3] = {cloud, shadow, {}};
    const HGrMaterial material = GrMaterialCreateStages(1, &BUFFER_OP, &stages.count, stages.count, stages.arguments,
                                                        textures, stages.colorOps, stages.alphaOps, stages.texFlags,
                                                        stages.texArrays, stages.transforms, FLAGS, GR_SORT_CLOUDS);
    if (GrDeviceValidateMaterial({}, material)) return material;
    HandleClose(material);
    return {};
}

}  // namespace

// ---- Shadows ----

CEnvClouds::~CEnvClouds() {
    // A layer has no model if its region has no cloud texture or no material could be made, and
    // the dome is null until BuildModels has run.
    for (const Layer& layer : m_layers)
        HandleCloseSafe(layer.model);
    for (const Shadow& shadow : m_shadows)
        HandleClose(shadow.texture);
    HandleCloseSafe(m_dome);
}

void CEnvClouds::BuildShadows(const CTerrain& terrain) {
    AddShadow(m_environment.base.settings.clouds, terrain);
    for (const auto& region : m_environment.regions)
        if (region->groups & ENV_GROUP_CLOUDS) AddShadow(region->settings.clouds, terrain);
}

// Shadows are keyed by altitude alone: of several settings at one altitude, the first decides the
// thickness. Past MAX_SHADOWS, FindShadow returns null and the layer is drawn without a land
// picture.
void CEnvClouds::AddShadow(const EnvSettings::Clouds& clouds, const CTerrain& terrain) {
    if (!clouds.texture || clouds.thickness == 0 || clouds.altitude == 0 || FindShadow(clouds.altitude)) return;
    if (m_shadows.size() == MAX_SHADOWS) {
        LogMsg(LOG_PERF, "Maps can have a maximum of %d cloud alpha textures.", MAX_SHADOWS);
        return;
    }
    m_shadows.push_back({clouds.altitude, BuildShadow(clouds, terrain)});
}

HGrTexture CEnvClouds::FindShadow(f32 altitude) const {
    for (const Shadow& shadow : m_shadows)
        if (shadow.altitude == altitude) return shadow.texture;
    return {};
}

// ---- Drawing ----

void CEnvClouds::BuildModels() {
    if (!m_dome) m_dome = BuildDome();
    // All layers are cleared first, as the new selection may be shorter than the old one.
    for (Layer& layer : m_layers) {
        HandleCloseSafe(layer.model);
        layer = {};
    }
    const std::span<const EnvWeight> selected = m_selection.Get();
    for (u32 i = 0; i < selected.size(); ++i) {
        const EnvSettings::Clouds& clouds = m_environment.Settings(selected[i].region).clouds;
        if (!clouds.texture) continue;
        const HGrTexture texture = GrTextureCreateFromFile(clouds.texture, 0), shadow = FindShadow(clouds.altitude);
        HGrMaterial material;
        if (shadow) material = CreateMaterial(texture, shadow);
        // Set from the first attempt only, so that Render leaves transform 1 alone when the plain
        // material is used instead.
        m_layers[i].hasShadow = static_cast<bool>(material);
        if (!material) material = CreateMaterial(texture, {});
        HandleClose(texture);
        if (!material) continue;
        m_layers[i].model = GrModelCreate(1, &m_dome, &material);
        GrModelSetMode(m_layers[i].model, GR_MODEL_SKY);
        HandleClose(material);
    }
}

void CEnvClouds::Update(f32 seconds, const Coord3f& wind) {
    if (m_selection.Choose()) BuildModels();
    // The layers share one scroll, so their speeds are blended by weight: 0.4 at weight 0.25 and
    // 0.8 at weight 0.75 give 0.7.
    f32 speed = 0;
    for (const EnvWeight& entry : m_selection.Get())
        speed += entry.weight * m_environment.Settings(entry.region).clouds.speed;
    m_scroll = m_scroll + Coord2f{wind.x, wind.y} * (speed * seconds * 0.01f);
}

void CEnvClouds::Render(const Coord3f& camera, ModelList* models) {
    constexpr f32 FADE_DISTANCE = 500;  // from the layer
    const std::span<const EnvWeight> selected = m_selection.Get();
    for (u32 i = 0; i < selected.size(); ++i) {
        const Layer& layer = m_layers[i];
        if (!layer.model) continue;
        const EnvSettings::Clouds& clouds = m_environment.Settings(selected[i].region).clouds;
        // A layer fades as the camera nears its height, which hides the flat sheet while passing
        // through. At 250 from it, away is 0.5; with opacity 0.8 and weight 1, alpha is 0.25 * 0.8
        // * 255 = 51.
        const f32 away = std::min(std::fabs(-camera.z - clouds.altitude) / FADE_DISTANCE, 1.0f);
        const u32 alpha = static_cast<u32>(away * away * clouds.opacity * selected[i].weight * 255);
        if (!alpha) return;

        // Moving the camera by one diameter shifts the texture by one unit before tiling, so the
        // clouds stay put over the land while the disc follows the viewer.
        const Coord2f middle = m_scroll + Coord2f{camera.x, camera.y} * (1 / DIAMETER);
        GrTransformLoadIdentity(GR_TRANSFORM_TEXTURE);
        GrTransformScaleTranslate(GR_TRANSFORM_TEXTURE, {clouds.tiling, clouds.tiling, 1},
                                  {middle.x * clouds.tiling, middle.y * clouds.tiling, 0});
        GrModelSetTextureTransform(layer.model, 0);
        if (layer.hasShadow) {
            // Maps the disc onto the whole map: its centre gets the camera's place in the map
            // rectangle as a part from 0 to 1. The second axis is flipped, so the map's bottom
            // edge lies at 1.
            const Rect4f& map = m_environment.rect;
            GrTransformLoadIdentity(GR_TRANSFORM_TEXTURE);
            GrTransformScaleTranslate(
                GR_TRANSFORM_TEXTURE, {DIAMETER / map.Width(), -DIAMETER / map.Height(), 1},
                {(camera.x - map.left) / map.Width(), 1 - (camera.y - map.bottom) / map.Height(), 0});
            GrModelSetTextureTransform(layer.model, 1);
        }
        GrModelSetColor(layer.model, GrColorMake(255, 255, 255, alpha));
        GrTransformPush(GR_TRANSFORM_WORLD);
        GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
        GrTransformTranslate(GR_TRANSFORM_WORLD, {0, 0, -clouds.altitude});
        GrModelSetTransform(layer.model, 0);
        GrTransformPop(GR_TRANSFORM_WORLD);
        models->Add(layer.model);
    }
}
