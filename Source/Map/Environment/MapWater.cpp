/*
 * Moves one level of water with a sum of waves and draws it by the richest technique that the look
 * asks for and the device can do. The update comes first in a frame: it sets the level, rebuilds
 * textures, materials and model if the technique, the reflection's size or a texture name has
 * changed, then sets transforms, colours and constants. Its result says whether the reflection
 * needs to be rendered, and the calls that render it and add the model use what the update left
 * behind. Scrolling and wave phases are shared by all water objects, so they run on when one
 * replaces another.
 */
#include "Map/Environment/MapWater.h"

#include <algorithm>
#include <cmath>

#include "Base/ByteReader.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Map/Environment/EnvInternal.h"
#include "Map/Environment/MapWaterInternal.h"
#include "Map/MapInternal.h"

namespace {

constexpr u32 VERSION = 1;
constexpr GrColor NO_PATTERN = 0xFF000000, NO_NOISE = 0xFF808080;

constexpr f32 WAVE_SPEEDS[] = {4.586267f, 2.327106f, 0.9336085f, 0.2861196f};  // radians a second
constexpr u32 WAVES = arrsize(WAVE_SPEEDS);

// What goes on from one map to the next.
struct {
    f32 phases[WAVES] = {};
    Coord2f patternScroll, perturbationScroll;
    f32 noisePhase = 0;
} s_motion;

// The sun's glitter exists only as a second pass of the program technique, so specular has no
// effect while fresnel is 0.
u32 GetWantedTechnique(const EnvBlend::Water& look) {
    if (look.fresnel > 0) return look.specular == 0 ? WATER_PROGRAM : WATER_PROGRAM_SUN;
    return look.perturbation > 0 ? WATER_BUMP : WATER_NOISE;
}

// Alpha stays within 1 to 254, so the result can't equal the initial 0 of CMapWater::color, and
// the first Apply after creation fills the colour texture.
GrColor GetAbsorption(const EnvColor& color) {
    EnvColor clamped = color;
    clamped.alpha = std::clamp(clamped.alpha, 1.0f, 254.0f);
    return clamped.ToColor();
}

Coord4f ToConstant(const EnvColor& color) {
    return Coord4f{color.red / 255, color.green / 255, color.blue / 255, color.alpha / 255};
}

}  // namespace

struct CMapWater {
    ~CMapWater() { Release(); }

    // WATER_TECHNIQUES equals no wanted technique, which is what makes Choose build again. Names,
    // refusals and the last colour survive.
    void Release() {  // the next frame builds it anew
        HandleCloseSafe(std::exchange(model, {}));
        for (const HGrMaterial material : materials)
            HandleClose(material);
        materials.clear();
        textures.Close();
        technique = WATER_TECHNIQUES;
    }
    void SetName(std::u16string* name, const char16_t* text) {
        // Setting the same name again must not throw away everything that was built. The text
        // can't be null, as it is compared as a string.
        if (*name == text) return;
        Release();
        *name = text;
    }

    bool IsAllowed(u32 wanted) const;
    void Choose(const EnvBlend::Water& look);
    bool Build(u32 wanted);
    void Apply(const EnvWaterFrame& frame);
    void MirrorSun(const EnvWaterFrame& frame);
    void PlaceInWorld(u32 slot, Coord2f scroll, f32 scale);  // a texture
    void PlaceOnScreen(u32 slot, Coord2f offset, f32 scale);

    MapNames noiseNames;
    std::u16string patternName, perturbationName;
    bool isReflectionHigh = false;

    u32 technique = WATER_TECHNIQUES;
    // Kept for the life of the object, so that a technique which the device turned down isn't
    // tried anew each frame.
    bool isRefused[WATER_TECHNIQUES] = {};  // by the device
    WaterTextures textures;
    Coord2u reflectionDims;
    // The index is the noise layer, so Apply can step through the film by switching materials.
    std::vector<HGrMaterial> materials;  // one, or one for each picture of the noise
    HGrModel model;
    GrColor color = 0;  // of textures.color
    u32 noiseLayer = 0;

    f32 level = 0;
    bool isVisible = false;
};

// ---- Building ----

bool CMapWater::IsAllowed(u32 wanted) const {
    // Always allowed, which is where the loops in Choose that count downwards come to an end.
    if (wanted == WATER_PLAIN) return true;
    // All the other techniques show a reflection, so they need render targets.
    if (isRefused[wanted] || !(GrDeviceGetMetric({}, GR_METRIC_CAPS) & GR_CAPS_RENDER_TARGETS)) return false;
    return wanted < WATER_PROGRAM || MapCanUsePrograms();
}

// Expects everything to be released: the lists of noise and materials are appended to. On failure
// it releases what it has made so far and leaves a mark for IsAllowed.
bool CMapWater::Build(u32 wanted) {
    const auto load = [](const std::u16string& name) { return GrTextureCreateFromFile(name.c_str(), 0); };
    textures.pattern = patternName.empty() ? GrBuildColorTexture(NO_PATTERN) : load(patternName);
    if (wanted != WATER_PLAIN) {
        textures.reflection = GrTextureCreateRenderTarget(reflectionDims, false);
        GrDevicePrepareTextures({}, {&textures.reflection, 1});
    }
    // These techniques read the absorption from a texture, which Apply overwrites when the colour
    // changes; the programs take it as a constant.
    if (wanted == WATER_NOISE || wanted == WATER_BUMP)
        textures.color = GrBuildColorTextureEx(color, GR_TEXTURE_ENABLE_MODIFICATION);
    if (wanted == WATER_NOISE) {
        for (const std::u16string& name : noiseNames)
            textures.noise.push_back(load(name));
        // Without names all 32 places get the same plain picture, so each layer finds a texture.
        while (textures.noise.size() < WATER_NOISE_LAYERS)
            textures.noise.push_back(GrBuildColorTexture(NO_NOISE));
    }
    // The comparisons rest on the order of EWaterTechnique, where each step up from WATER_BUMP
    // keeps the textures of the one before.
    if (wanted >= WATER_BUMP)
        textures.perturbation = perturbationName.empty() ? WaterBuildPerturbation() : load(perturbationName);
    if (wanted >= WATER_PROGRAM) textures.fresnel = WaterBuildFresnel();
    if (wanted == WATER_PROGRAM_SUN) textures.specular = WaterBuildSpecular();

    for (u32 layer = 0; layer < (wanted == WATER_NOISE ? WATER_NOISE_LAYERS : 1); ++layer) {
        const HGrMaterial material = WaterCreateMaterial(wanted, textures, layer);
        if (!material) {
            isRefused[wanted] = true;
            Release();
            return false;
        }
        materials.push_back(material);
    }
    // Goes with materials[0] below. If the film is elsewhere by now, the next Apply switches the
    // material.
    noiseLayer = 0;
    model = WaterCreateModel(materials[0]);
    technique = wanted;
    return true;
}

void CMapWater::Choose(const EnvBlend::Water& look) {
    constexpr u32 ENOUGH_MEMORY = 0x4000000;
    // Once lowered, the quality stays low for this object.
    if (isReflectionHigh && GrDeviceGetMetric({}, GR_METRIC_VIDEO_MEMORY) < ENOUGH_MEMORY) isReflectionHigh = false;
    const Coord2u screen = {GrDeviceGetMetric({}, GR_METRIC_WIDTH), GrDeviceGetMetric({}, GR_METRIC_HEIGHT)};
    const Coord2u dims = WaterGetReflectionDims(screen, isReflectionHigh);
    u32 wanted = GetWantedTechnique(look);
    // Lowered before it is compared, so that a device without programs compares the technique it
    // really uses and doesn't rebuild in every frame.
    while (!IsAllowed(wanted))
        --wanted;
    if (wanted == technique && (dims == reflectionDims || technique == WATER_PLAIN)) return;
    Release();
    reflectionDims = dims;
    // A failed Build marks its technique as refused, and the next lower one follows: 4, then 3,
    // then 2. WATER_PLAIN skips the device's check in WaterCreateMaterial.
    while (!IsAllowed(wanted) || !Build(wanted))
        --wanted;
}

// ---- Each frame ----

void CMapWater::PlaceInWorld(u32 slot, Coord2f scroll, f32 scale) {
    // The call made last acts first: camera space to world, then the scale, then the scroll. The
    // scroll therefore counts in repeats of the texture, whatever the scale; a scale of 0.00025
    // repeats it every 4000 units.
    GrTransformLoadIdentity(GR_TRANSFORM_TEXTURE);
    GrTransformTranslate(GR_TRANSFORM_TEXTURE, {scroll.x, scroll.y, 0});
    GrTransformScale(GR_TRANSFORM_TEXTURE, scale);
    GrTransformMultInverseView(GR_TRANSFORM_TEXTURE);
    GrModelSetTextureTransform(model, slot);
}

void CMapWater::PlaceOnScreen(u32 slot, Coord2f offset, f32 scale) {
    const Coord2f half = GrTransformGetProjectionScale();
    GrTransformLoadIdentity(GR_TRANSFORM_TEXTURE);
    GrTransformMapRect(GR_TRANSFORM_TEXTURE, {-half.x, -half.y, half.x, half.y}, {0, 0, 1, 1}, offset, {scale, scale},
                       true);
    GrModelSetTextureTransform(model, slot);
}

static void SetConstant(const char* name, const Coord4f& value) {
    GrDeviceSetMaterialConstant({}, GrMatConstGetIndex(name), value);
}

void CMapWater::Apply(const EnvWaterFrame& frame) {
    const EnvBlend::Water& look = frame.look;
    GrModelSetColor(model, look.pattern.ToColor());
    GrTransformPush(GR_TRANSFORM_WORLD);
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    GrTransformTranslate(GR_TRANSFORM_WORLD, {0, 0, level});
    GrModelSetTransform(model, 0);
    GrTransformPop(GR_TRANSFORM_WORLD);

    // Added up frame by frame rather than worked out from a clock, so a change of wind or speed
    // bends the motion without a jump.
    s_motion.patternScroll = s_motion.patternScroll + frame.wind * (frame.seconds * 0.01f * look.patternSpeed);
    PlaceInWorld(WATER_TRANSFORM_PATTERN, s_motion.patternScroll, look.patternScale * 0.00025f);
    if (technique == WATER_PLAIN) return;
    PlaceOnScreen(WATER_TRANSFORM_REFLECTION, {}, 1);

    if (technique == WATER_NOISE) {
        PlaceInWorld(WATER_TRANSFORM_PERTURBATION, {}, look.noiseScale * 0.001f);
        if (look.noiseScale != 0) {
            constexpr f32 LAYERS = WATER_NOISE_LAYERS, SECONDS = 3;
            // 32 pictures in 3 seconds, in a circle: from 31.5, a frame of 0.1 seconds leads to
            // 32.57, which wraps to 0.57 and shows layer 0.
            s_motion.noisePhase = std::fmod(s_motion.noisePhase + frame.seconds * LAYERS / SECONDS, LAYERS);
            const u32 layer = static_cast<u32>(s_motion.noisePhase) % WATER_NOISE_LAYERS;
            if (std::exchange(noiseLayer, layer) != layer) GrModelSetMaterial(model, 0, materials[layer]);
        }
    } else {
        // Moves against the pattern, so that the ripples slide across it.
        s_motion.perturbationScroll =
            s_motion.perturbationScroll - frame.wind * (frame.seconds * 0.02f * look.perturbationSpeed);
        PlaceInWorld(WATER_TRANSFORM_PERTURBATION, s_motion.perturbationScroll, look.noiseScale * 0.0005f);
        GrTransformLoadIdentity(GR_TRANSFORM_BUMP);
        GrTransformScale(GR_TRANSFORM_BUMP, look.perturbation * 0.04f);
        // The same slot as the texture transform above; the programs read this matrix as
        // grBumpMatrices[2].
        GrModelSetBumpTransform(model, WATER_TRANSFORM_PERTURBATION);
    }

    const GrColor absorption = GetAbsorption(look.absorption);
    // Only the techniques that have the texture reach the exchange, so the field keeps describing
    // what the texture holds.
    if (textures.color && std::exchange(color, absorption) != absorption) {
        const HGrTexture solid = GrBuildColorTexture(absorption);
        GrTextureCopy(textures.color, {}, solid, 0);
        HandleClose(solid);
    }
    if (technique < WATER_PROGRAM) return;

    Coord4f absorbed = ToConstant(look.absorption);
    // Only alpha comes from the clamped colour, so it lies between 1/255 and 254/255.
    absorbed.w = static_cast<f32>(absorption >> 24) / 255;
    SetConstant("waterAbsorption", absorbed);
    SetConstant("waterPattern", ToConstant(look.pattern));
    SetConstant("waterFresnel", {look.fresnel, look.fresnel, look.fresnel, look.fresnel});
    if (technique == WATER_PROGRAM_SUN) MirrorSun(frame);
}

void CMapWater::MirrorSun(const EnvWaterFrame& frame) {
    const EnvBlend::Water& look = frame.look;
    const Coord4f sun = ToConstant(frame.sun);
    SetConstant("waterSpecularColor", {sun.x * look.specular, sun.y * look.specular, sun.z * look.specular, 1});
    // Where the sun's mirror image stands on the screen. Behind the viewer it has no place there.
    Coord3f image = frame.camera - frame.sunDirection * ENV_FAR_DISTANCE;
    // Mirrors the sun's place at the water: with a level of 10, a z of -100 becomes 120.
    image.z = 2 * level - image.z;
    GrTransformPoints(GR_TRANSFORM_VIEW, false, {&image, 1});
    Coord4f onScreen = {image.x, image.y, image.z, 1};
    GrTransformProject({&onScreen, 1});
    constexpr f32 OUTSIDE = 1000;
    const bool isAhead = onScreen.w > 0;
    // Dividing by a negative w would put a sun behind the viewer onto the screen, so it goes far
    // outside instead.
    const Coord2f place = isAhead ? Coord2f{onScreen.x, onScreen.y} * (1 / onScreen.w) : Coord2f{OUTSIDE, OUTSIDE};
    const f32 scale = 1 / (2 * std::max(look.specularSize, 0.001f));
    // The place runs from -1 to 1 across the screen, the texture from 0 to 1, hence the half. With
    // a size of 0.5 the scale is 1, and a sun at the right edge gives an offset of -0.5, so the
    // texture's middle lies at that edge.
    PlaceOnScreen(WATER_TRANSFORM_SUN, place * (-0.5f * scale), scale);
}

bool MapWaterUpdate(CMapWater& water, const EnvWaterFrame& frame) {
    f32 waves = 0;
    for (u32 i = 0; i < WAVES; ++i) {
        f32& phase = s_motion.phases[i];
        // Wrapping at a full turn keeps the phase small and the sine exact however long the game
        // runs.
        phase = std::fmod(phase + frame.seconds * WAVE_SPEEDS[i], 2 * MATH_PI);
        // The weights are 0, 0.25, 0.5 and 0.75, so the slowest wave counts most and the sum stays
        // within 1.5 either way. The level thus moves by at most 3 amplitudes around -offset.
        waves += static_cast<f32>(i) * 0.25f * std::sin(phase);
    }
    water.level = 2 * frame.look.amplitude * waves - frame.offset;

    water.Choose(frame.look);
    const EnvColor &absorption = frame.look.absorption, &pattern = frame.look.pattern;
    water.isVisible = absorption.alpha != 0 || pattern.alpha != 0;
    if (water.isVisible) water.Apply(frame);
    // An opaque pattern would cover the reflection completely, so rendering it would be wasted.
    return water.technique != WATER_PLAIN && absorption.alpha != 0 && pattern.alpha != 255;
}

void MapWaterAddToRenderList(CMapWater& water, ModelList* models) {
    if (!water.isVisible) return;
    ASSERT(water.model);
    models->Add(water.model);
}

void MapWaterRenderReflection(CMapWater& water, std::span<const HGrModel> models) {
    if (!water.textures.reflection) return;
    // Keeps what has z up to level + 1. Up is negative z, so this is all above the water and one
    // unit below it, which leaves no gap where the surface meets the shore.
    const Coord4f aboveWater = {0, 0, -1, water.level + 1};
    GrDeviceSetRenderTarget({}, water.textures.reflection, true);
    GrDeviceSetClipPlanes({}, {&aboveWater, 1});
    // Only the depth is cleared, so the models passed in have to fill the picture themselves.
    GrDeviceClear({}, GR_CLEAR_DEPTH, 0);
    GrDeviceRender({}, models, 0);
    // Back to the usual target and no clip planes, or whatever is drawn next would land in the
    // reflection or be cut.
    GrDeviceSetRenderTarget({}, {}, true);
    GrDeviceSetClipPlanes({}, {});
}

// ---- Life ----

CMapWater* MapWaterCreate() {
    return new CMapWater;
}

CMapWater* MapWaterLoad(std::span<const u8> data, const MapNames& names) {
    // Names come as a full film or not at all. Checked before anything is allocated.
    if (!names.empty() && names.size() != WATER_NOISE_LAYERS) return nullptr;
    CMapWater* water = MapWaterCreate();
    CByteReader reader(data);
    const u32 version = reader.Read<u32>(), quality = reader.Read<u8>();
    // No data at all means high quality. Data that is too short or of another version lowers the
    // quality but still gives a lake.
    water->isReflectionHigh = data.empty() || (reader.IsOk() && version == VERSION && quality);
    water->noiseNames = names;
    return water;
}

void MapWaterDestroy(CMapWater* water) {
    delete water;
}

f32 MapWaterGetLevel(const CMapWater& water) {
    return water.level;
}

void MapWaterSetPatternTexture(CMapWater& water, const char16_t* name) {
    water.SetName(&water.patternName, name);
}

void MapWaterSetPerturbationTexture(CMapWater& water, const char16_t* name) {
    water.SetName(&water.perturbationName, name);
}
