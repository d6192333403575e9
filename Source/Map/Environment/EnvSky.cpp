/*
 * Draws the sky as one or two domes and a sun quad, with pixel programs where they can be used and
 * with layered textures otherwise. The selection must have its weights before an update, which
 * creates the models when needed, changes materials when other skies are chosen, and moves the
 * clouds. Rendering then sets the constants or the texture transform and adds the models, so it
 * has to follow an update. The environment's light must exist by then and already have its new
 * direction, because the sun is placed by it.
 */
#include <cmath>

#include "Graphics/GrDevice.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrProgramText.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Image/GrImage.h"
#include "Map/Environment/EnvInternal.h"
#include "Map/MapInternal.h"

// A dome around the viewer: the sky itself, clouds that drift over it, and on a second dome clouds below it. Towards
// the horizon it fades into the haze. The skies of two environments mix.

namespace {

constexpr u32 SEGMENTS = 24;  // the last one closes the ring
// Height and radius are parts of the far distance. From the horizon up, the rings form an upright
// wall and then a flat lid that closes at the middle, while v falls from 1 to almost 0.
// Neighbouring rows are joined by quads, so their order matters.
constexpr struct {
    f32 height, radius, v;
} RINGS[] = {
    {0, 1, 1},        {0.03125f, 1, 0.96875f}, {0.0625f, 1, 0.9375f}, {0.125f, 1, 0.875f},   {0.25f, 1, 0.75f},
    {1, 1, 0.25f},    {1, 0.5f, 0.125f},       {1, 0.25f, 0.0625f},   {1, 0.125f, 0.03125f}, {1, 0.0625f, 0.015625f},
    {1, 0, 0.001953f}};

// The grey of the vertices is how far they are out of the haze.
HGrGeoset BuildDome() {
    std::vector<EnvVertex> vertices;
    std::vector<u16> indices;
    for (const auto& ring : RINGS) {
        // Squaring keeps the low rings hazy for longer: v = 0.75 gives 15, v = 0.25 gives 143 and
        // the top gives 254. The horizon would be 0 and is raised to 1.
        const u32 clear = std::max(static_cast<u32>((1 - ring.v) * (1 - ring.v) * 255), 1u);
        for (u32 segment = 0; segment < SEGMENTS; ++segment) {
            // Dividing by one less than the count puts the last vertex where the first is, but
            // with the other end of the texture, so that the picture goes round exactly once.
            const f32 turn = static_cast<f32>(segment) / (SEGMENTS - 1), angle = turn * 2 * MATH_PI;
            vertices.push_back(
                {Coord3f{std::cos(angle) * ring.radius, std::sin(angle) * ring.radius, -ring.height} * ENV_FAR_DISTANCE,
                 GrColorMake(clear, clear, clear),
                 {1 - turn, ring.v}});
        }
    }
    for (u32 ring = 0; ring + 1 < arrsize(RINGS); ++ring)
        for (u32 segment = 0; segment + 1 < SEGMENTS; ++segment)
            EnvAddQuad(&indices, ring * SEGMENTS + segment, SEGMENTS);
    return EnvCreateGeoset(vertices, indices);
}

HGrModel CreateDome() {
    const HGrGeoset geoset = BuildDome();
    const HGrMaterial material = GrBuildColorMaterial(0, 0, 0);
    const HGrModel model = GrModelCreate(1, &geoset, &material);
    GrModelSetMode(model, GR_MODEL_SKY);
    HandleClose(geoset);
    HandleClose(material);
    return model;
}

// The scale reaches the model through the world matrix; push and pop keep the caller's matrix as
// it was.
void SetScale(HGrModel model, f32 scale) {
    GrTransformPush(GR_TRANSFORM_WORLD);
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    if (scale != 1) GrTransformScale(GR_TRANSFORM_WORLD, scale);
    GrModelSetTransform(model, 0);
    GrTransformPop(GR_TRANSFORM_WORLD);
}

// ---- Materials ----

constexpr u32 SKY_FLAGS = GR_MATERIAL_NO_DEPTH_WRITE | GR_MATERIAL_DISABLE_CULLING | GR_MATERIAL_NO_HAZE;

// skyHazeScale: how fast it clears, and from which height on.
constexpr char CLEAR[] = R"(
    add r4, color.x, skyHazeScale.y
    mul_sat r4, r4, skyHazeScale.x)";

constexpr char LOWER_ONE[] = R"(
    texld r0, t0, s0
    add r1.xy, t0, skyCloudScroll1
    texld r1, r1, s1
    lrp r0, r1.w, r1, r0)";
// Samplers 0 and 1 are the sky and clouds of the first environment, 2 and 3 those of the second.
// Each pair is mixed by the alpha of its clouds, then the two results are added by weight; weights
// that don't add up to 1 would change the brightness.
constexpr char LOWER_TWO[] = R"(
    texld r0, t0, s0
    add r1.xy, t0, skyCloudScroll1
    texld r2, t0, s2
    texld r3, r1, s3
    texld r1, r1, s1
    lrp r0, r1.w, r1, r0
    lrp r2, r3.w, r3, r2
    mul r0, r0, skyBlendWeights0.w
    mad r0, r2, skyBlendWeights1.w, r0)";
constexpr char LOWER_END[] = R"(
    lrp r0.xyz, r4, r0, grFogColor
    mov r0.w, 1
    mov oC0, r0)";

constexpr char UPPER_ONE[] = R"(
    add r1.xy, t0, skyCloudScroll2
    texld r0, r1, s0)";
// Colours mix by alpha times weight, so a transparent part of one sky doesn't tint the other. With
// alphas 0.5 and 1 and weights of 0.5 each, the parts are 0.25 and 0.5: the second colour counts
// for two thirds, and the alpha is 0.75. The lower limit of 0.001 avoids dividing by zero where
// both are transparent.
constexpr char UPPER_TWO[] = R"(
    add r1.xy, t0, skyCloudScroll2
    texld r0, r1, s0
    texld r1, r1, s1
    mul r0.w, r0.w, skyBlendWeights0.w
    mul r1.w, r1.w, skyBlendWeights1.w
    add r2, r0.w, r1.w
    max r3, r2, 0.001
    rcp r3, r3.w
    mul r3, r3, r1.w
    lrp r0, r3, r1, r0
    mov r0.w, r2)";
// Haze takes away alpha here instead of mixing in the fog colour, as the lower dome already shows
// that behind it.
constexpr char UPPER_END[] = R"(
    mul r0.w, r0.w, r4.w
    mov oC0, r0)";

// Null when the device can't draw it.
HGrMaterial CreateProgramMaterial(std::span<const HGrTexture> textures, bool isUpper, u32 skies) {
    const char* const layers = isUpper ? (skies > 1 ? UPPER_TWO : UPPER_ONE) : skies > 1 ? LOWER_TWO : LOWER_ONE;
    const CGrProgramText program(std::string("ps_2_0") + CLEAR + layers + (isUpper ? UPPER_END : LOWER_END));
    constexpr GrStateValue smooth[] = {{2, 3}, {5, 2}, {6, 2}, {7, 1}};  // and not repeated at the top
    constexpr GrStateValue blending[] = {{19, 5}, {20, 6}, {27, 1}};
    constexpr u32 coordinates[] = {0};
    const u32 count = static_cast<u32>(textures.size());
    // Enough for the lower dome, which has two textures for each of at most two skies; the upper
    // one has a single texture for each.
    GrSamplerData samplers[4];
    for (u32 i = 0; i < count; ++i)
        samplers[i] = {static_cast<i32>(i), smooth};
    const GrPassData pass = {.pixel = program.GetData(),
                             .renderStates = isUpper ? std::span(blending) : std::span<const GrStateValue>(),
                             .samplers = std::span(samplers).first(count),
                             .texCoords = coordinates,
                             .generatorFlags = SHADERGEN_DIFFUSE};
    const std::vector<u8> data =
        GrMaterialBuildData({.textureCount = count,
                             .sortOrder = isUpper ? u32{GR_SORT_UPPER_SKY} : u32{GR_SORT_SKY_DOME},
                             .passes = {&pass, 1}});
    const HGrMaterial material = GrMaterialCreateFromData(data, textures, {}, SKY_FLAGS);
    if (GrDeviceValidateMaterial({}, material)) return material;
    HandleClose(material);
    return {};
}

// For devices without programs. `textures`: sky and clouds of the first environment, then those of the second, which
// comes as strong as the model's colour.
HGrMaterial CreateLayerMaterial(std::span<const HGrTexture> textures, bool hasClouds) {
    constexpr u32 SKY = GR_TEXFLAG_CLAMP_V | GR_TEXFLAG_WRAP_U, DRIFTING = SKY | GR_TEXFLAG_TRANSFORM;
    constexpr u32 BY_MODEL = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA;
    constexpr u32 ops[] = {GR_TEXOP_LOAD, GR_TEXOP_BLEND, GR_TEXOP_BLEND, GR_TEXOP_BLEND};
    constexpr u32 flags[] = {SKY, DRIFTING, SKY | BY_MODEL, DRIFTING | BY_MODEL};
    constexpr i32 arrays[4] = {}, transforms[4] = {};
    HGrTexture usedTextures[4];
    u32 usedFlags[4], count = 0;
    // Without clouds, every second texture is left out. The flags go by the position in the full
    // list, so the second sky, at 2, still follows the model's colour although it becomes layer 1.
    for (u32 i = 0; i < textures.size(); i += hasClouds ? 1 : 2) {
        usedTextures[count] = textures[i];
        usedFlags[count++] = flags[i];
    }
    return GrMaterialCreate(count, usedTextures, ops, usedFlags, arrays, transforms, SKY_FLAGS, GR_SORT_SKY_DOME);
}

void SetConstant(const char* name, const Coord4f& value) {
    GrDeviceSetMaterialConstant({}, GrMatConstGetIndex(name), value);
}

}  // namespace

// ---- Textures ----

CEnvSky::~CEnvSky() {
    for (const HGrModel model : {m_lower, m_upper, m_sun})
        HandleCloseSafe(model);
    HandleCloseSafe(m_placeholder);
    for (const auto& [name, texture] : m_textures)
        HandleClose(texture);
}

void CEnvSky::AddTexture(const char16_t* name) {
    // Before creation it isn't known whether programs are used, which decides how a texture is
    // loaded. Names that come too early are dropped; a layer without an entry is loaded when it is
    // selected.
    if (!m_isCreated || !name || m_textures.contains(std::u16string_view(name))) return;
    HGrTexture& texture = m_textures[name];
    if (m_usesPrograms) {
        texture = GrTextureCreateFromFile(name, 0);
        return;
    }
    u8** bits;
    u32 format;
    Coord2u dims;
    // A file that can't be read still gets an entry, with the placeholder, so it isn't tried
    // again.
    if (!GrImageReadFile(name, &bits, nullptr, &format, &dims)) {
        texture = HandleDuplicate(m_placeholder);
        return;
    }
    // The copy has no alpha channel. Its memory passes to the texture, so only the image that was
    // read is freed here.
    u8** const opaque = GrImageAlloc(GR_FORMAT_RGB565, dims, 1);
    GrImageBlt(opaque, nullptr, GR_FORMAT_RGB565, bits, nullptr, format, dims, 1, 0);
    GrImageFree(bits);
    texture = GrTextureCreate({opaque, GR_FORMAT_RGB565, dims, 1, GR_TEXTURE_TRANSFER_OWNERSHIP});
}

// A new handle.
HGrTexture CEnvSky::GetLayer(const char16_t* name) const {
    if (!name) return HandleDuplicate(m_placeholder);
    const auto found = m_textures.find(std::u16string_view(name));
    return found == m_textures.end() ? GrTextureCreateFromFile(name, 0) : HandleDuplicate(found->second);
}

// ---- Models ----

void CEnvSky::Create() {
    // Set first, since AddTexture does nothing until then.
    m_isCreated = true;
    for (HGrModel* model : {&m_lower, &m_upper})
        HandleCloseSafe(std::exchange(*model, {}));
    if (!m_placeholder) m_placeholder = GrBuildColorTexture(0);
    m_lower = CreateDome();
    SetScale(m_lower, 1);
    if (m_usesPrograms) m_upper = CreateDome();
    AddTexture(m_environment.base.settings.skyLayers[0]);
    for (const auto& region : m_environment.regions)
        if (region->groups & ENV_GROUP_SKY) AddTexture(region->settings.skyLayers[0]);
    // The new domes have plain materials. Forgetting the choice makes the next Choose report a
    // change, and SelectLayers then gives them their real ones.
    m_selection.Invalidate();
}

void CEnvSky::SelectLayers() {
    const std::span<const EnvWeight> selected = m_selection.Get();
    ASSERT(selected.size() <= CEnvSelection::MAX_LAYERS);
    std::vector<HGrTexture> lower, upper;
    bool hasClouds = false;
    m_hasUpperLayer = false;
    for (const EnvWeight& entry : selected) {
        const char16_t* const(&names)[3] = m_environment.Settings(entry.region).skyLayers;
        lower.push_back(GetLayer(names[0]));
        lower.push_back(GetLayer(names[1]));
        upper.push_back(GetLayer(names[2]));
        hasClouds |= names[1] != nullptr;
        m_hasUpperLayer |= names[2] != nullptr;
    }
    const u32 skies = static_cast<u32>(selected.size());
    HGrMaterial material;
    if (m_usesPrograms) material = CreateProgramMaterial(lower, false, skies);
    // Reached without programs, and also when the device rejects the one for the lower dome. The
    // upper dome has no such substitute and is hidden instead.
    if (!material) material = CreateLayerMaterial(lower, hasClouds);
    GrModelSetMaterial(m_lower, 0, material);
    HandleClose(material);
    if (m_upper) {
        material = CreateProgramMaterial(upper, true, skies);
        m_hasUpperLayer &= static_cast<bool>(material);
        if (material) GrModelSetMaterial(m_upper, 0, material);
        HandleCloseSafe(material);
    }
    for (const std::vector<HGrTexture>& textures : {lower, upper})
        for (const HGrTexture texture : textures)
            HandleClose(texture);
}

void CEnvSky::BuildSun(const EnvSettings& settings) {
    HandleCloseSafe(std::exchange(m_sun, {}));
    // No texture or no size means no sun; the old model is already gone by now.
    if (!settings.sunTexture || settings.blend.sky.sunSize == 0) return;
    constexpr f32 FULL_SIZE = 25000;
    const Coord3f& light = m_environment.light->Direction();
    // Light that falls straight down has no cross product with the vertical, so a fixed axis takes
    // its place.
    const Coord3f across = MathNormalize(MathCross(light, {0, 0, 1}));
    const Coord3f right = across == Coord3f{} ? Coord3f{0, 1, 0} : across, down = MathCross(light, right);
    const Coord3f middle = -light * ENV_FAR_DISTANCE;
    // Half the side of the quad: a sun size of 0.1 gives 2500, so 5000 across.
    const f32 size = settings.blend.sky.sunSize * FULL_SIZE;
    std::vector<EnvVertex> vertices;
    for (const Coord2f corner : {Coord2f{0, 0}, Coord2f{1, 0}, Coord2f{0, 1}, Coord2f{1, 1}})
        vertices.push_back(
            {middle + right * (size * (2 * corner.x - 1)) + down * (size * (2 * corner.y - 1)), 0xFFFFFFFF, corner});
    constexpr u16 indices[] = {0, 1, 2, 2, 1, 3};
    const HGrGeoset geoset = EnvCreateGeoset(vertices, indices);
    const HGrTexture texture = GrTextureCreateFromFile(settings.sunTexture, 0);
    constexpr u32 op = GR_TEXOP_BLEND, flags = GR_TEXFLAG_CLAMP_U | GR_TEXFLAG_CLAMP_V;
    const HGrMaterial material = GrMaterialCreate(1, &texture, &op, &flags, nullptr, nullptr, SKY_FLAGS, GR_SORT_DECAL);
    m_sun = GrModelCreate(1, &geoset, &material);
    GrModelSetMode(m_sun, GR_MODEL_SKY);
    SetScale(m_sun, 1);
    HandleClose(geoset);
    HandleClose(texture);
    HandleClose(material);
}

// ---- Each frame ----

void CEnvSky::Update(f32 seconds, const EnvSettings& previous, const EnvSettings& settings) {
    // Remembered before Create sets the flag, because the sun has to be built the first time even
    // when no setting differs.
    const bool isNew = !m_isCreated, usesPrograms = MapCanUsePrograms();
    if (isNew || usesPrograms != m_usesPrograms) {
        m_usesPrograms = usesPrograms;
        Create();
    }
    if (isNew || settings.blend.sky.sunSize != previous.blend.sky.sunSize ||
        settings.sunTexture != previous.sunTexture || settings.sunElevation != previous.sunElevation)
        BuildSun(settings);
    if (m_selection.Choose()) SelectLayers();
    const std::span<const EnvWeight> selected = m_selection.Get();
    // Weights shift while the same two skies stay chosen, so they are set in each update and not
    // just along with the materials.
    if (selected.size() == 2 && m_usesPrograms) {
        SetConstant("skyBlendWeights0", {0, 0, 0, selected[0].weight});
        SetConstant("skyBlendWeights1", {0, 0, 0, selected[1].weight});
    } else if (selected.size() == 2) {
        // The first sky lies underneath and needs no weight of its own: at 0.75 it leaves 255 -
        // 191 = 64 for the second.
        const u32 second = 255 - static_cast<u32>(selected[0].weight * 255);
        GrModelSetColor(m_lower, GrColorMake(second, second, second, second));
    }
    // In radians: a speed of 1 takes 64 pi, about 201 seconds, to go round once.
    m_scroll1 += previous.blend.sky.scroll1 * seconds / 32;
    m_scroll2 += previous.blend.sky.scroll2 * seconds / 32;
}

void CEnvSky::Render(const EnvBlend::Sky& sky, ModelList* models) {
    // Radians to widths of the texture, without the whole turns, which don't show because it
    // repeats sideways: 3 pi gives 0.5.
    const auto turns = [](f32 angle) { return std::fmod(angle / (2 * MATH_PI), 1.0f); };
    if (m_usesPrograms) {
        const f32 falloffSq = sky.hazeFalloff * sky.hazeFalloff;
        // The program takes the offset from the grey and multiplies by the first value. With a
        // falloff of 0.5 that is 4, so the sky is clear 0.25 above the offset. No falloff gives a
        // huge factor, hence a hard edge, and no division by zero.
        SetConstant("skyHazeScale", {falloffSq == 0 ? 1e8f : 1 / falloffSq, -sky.hazeOffset, 0, 0});
        SetConstant("skyCloudScroll1", {turns(m_scroll1), 0, 0, 0});
        SetConstant("skyCloudScroll2", {turns(m_scroll2), 0, 0, 0});
    } else {
        GrTransformLoadIdentity(GR_TRANSFORM_TEXTURE);
        GrTransformTranslate(GR_TRANSFORM_TEXTURE, {turns(m_scroll1), 0, 0});
        GrModelSetTextureTransform(m_lower, 0);
    }
    models->Add(m_lower);
    if (m_upper && m_hasUpperLayer) {
        constexpr f32 MAX_SCALE = 0.95f;  // it never touches the lower one
        // Scales from 0 upwards give a dome of 0.5 to 0.975 times the size of the lower one.
        SetScale(m_upper, 0.5f + 0.5f * std::min(sky.upperScale, MAX_SCALE));
        models->Add(m_upper);
    }
    if (m_sun) models->Add(m_sun);
}
