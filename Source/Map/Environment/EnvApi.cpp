/*
 * Mixes the settings of the regions around the camera with the map's default and hands the result
 * to haze, wind, clouds, light, sky and water. EnvUpdate does so once a frame: BlendAt computes
 * the settings, the parts compare them with environment.previous to find what changed, and then
 * previous is replaced. The getters for haze, light and water read previous, so they tell of the
 * last update, or of the default before the first. A region number of -1 stands for the default,
 * which the fireworks overwrite for a time.
 */
#include <algorithm>
#include <bit>
#include <cmath>

#include "Base/Log.h"
#include "Graphics/GrDevice.h"
#include "Graphics/PostProc.h"
#include "Map/Environment/EnvInternal.h"
#include "Map/Environment/MapWater.h"

namespace {

constexpr u32 PARTITION_TILES = 16;
constexpr f32 MIN_HAZE_SCALE = 0.1f;
// Shared by all environments. UpdateHaze notices a change by comparing it with the environment's
// previousHazeScale.
f32 s_hazeScale = 1;

// Takes the environment over and returns a raw pointer, which EnvDestroy must end. The partition
// refers to the regions by pointer, so they have to outlive its entries. Polygon regions are filed
// by a circle too, which therefore has to enclose them.
CEnvironment* Attach(std::unique_ptr<CEnvironment> environment, const Rect4f& mapRect) {
    environment->rect = mapRect;
    environment->previous = environment->base.settings;
    environment->previousHazeScale = s_hazeScale;
    environment->light = std::make_unique<CEnvLight>(mapRect, environment->base.settings);
    PartitionCreate(environment->partition, mapRect, PARTITION_TILES);
    for (const auto& region : environment->regions)
        PartitionUpdateCircle(environment->partition, region.get(), region->center, std::sqrt(region->outerSq));
    return environment.release();
}

// ---- Blending ----

using Floats = std::array<f32, ENV_BLEND_FLOATS>;

// The cast treats a blend as a plain row of floats, so that one loop mixes all its groups. A
// member of another type in EnvBlend would be mixed as if its bits were a float.
void AddWeighted(Floats* sum, const EnvBlend& blend, f32 weight) {
    const Floats floats = std::bit_cast<Floats>(blend);
    for (std::size_t i = 0; i < floats.size(); ++i)
        (*sum)[i] += floats[i] * weight;
}

// Groups that the region doesn't set come from the default, so that its weight counts for the
// default there.
EnvBlend WithOwnGroups(const EnvRegion& region, const EnvBlend& base) {
    const EnvBlend& own = region.settings.blend;
    EnvBlend blend = base;
    if (region.groups & ENV_GROUP_POST_PROCESS) blend.postProcess = own.postProcess;
    if (region.groups & ENV_GROUP_HAZE) blend.haze = own.haze;
    if (region.groups & ENV_GROUP_LIGHT) blend.light = own.light;
    if (region.groups & ENV_GROUP_SKY) blend.sky = own.sky;
    if (region.groups & ENV_GROUP_WATER) blend.water = own.water;
    if (region.groups & ENV_GROUP_WIND) blend.wind = own.wind;
    return blend;
}

// What can't be mixed comes from the region that weighs most.
struct Dominant {
    const EnvRegion* region;
    u32 group;
    // Below 0, so that the first region with the group displaces the default, even if it weighs
    // just 0.1. On a tie the earlier region stays.
    f32 weight = -1;
    void Offer(const EnvRegion& other, f32 otherWeight) {
        if (otherWeight <= weight || !(other.groups & group)) return;
        region = &other;
        weight = otherWeight;
    }
};

EnvSettings BlendAt(CEnvironment& environment, Coord2f point) {
    const EnvSettings& base = environment.base.settings;
    CEnvSelection &clouds = environment.clouds.m_selection, &sky = environment.sky.m_selection;
    clouds.Reset();
    sky.Reset();
    Dominant cloudsFrom = {&environment.base, ENV_GROUP_CLOUDS}, skyFrom = {&environment.base, ENV_GROUP_SKY},
             waterFrom = {&environment.base, ENV_GROUP_WATER};
    Floats sum = {};
    f32 total = 0;

    constexpr f32 AROUND = 16;
    CPartition& partition = environment.partition;
    const u32 stamp = ++partition.queryStamp;
    const Rect4f around = {point.x, point.y, point.x + AROUND, point.y + AROUND};
    for (PartitionCell* cell : PartitionQueryCells(partition, PartitionGetCellRect(partition, around)))
        for (PartitionTag* tag = cell->tags.Head(); tag; tag = cell->tags.Next(tag)) {
            const EnvRegion& region = *static_cast<EnvRegion*>(tag->item);
            f32 weight;
            // A region that reaches over several cells turns up in each of them; the stamp makes
            // it count once.
            if (std::exchange(tag->item->stampA, stamp) == stamp || region.isOff ||
                !EnvRegionGetWeight(point, region, &weight))
                continue;
            for (Dominant* dominant : {&cloudsFrom, &skyFrom, &waterFrom})
                dominant->Offer(region, weight);
            // A region without the group gives its weight to the default, so that both selections
            // add up to the same total.
            clouds.Add(region.groups & ENV_GROUP_CLOUDS ? region.index : -1, weight);
            sky.Add(region.groups & ENV_GROUP_SKY ? region.index : -1, weight);
            AddWeighted(&sum, WithOwnGroups(region, base.blend), weight);
            total += weight;
        }
    // One region at 0.25 leaves 0.75 to the default. Two at 1 and 0.5 leave it nothing and are
    // divided by 1.5, which gives 0.67 and 0.33.
    if (total < 1) {  // the default fills the rest
        clouds.Add(-1, 1 - total);
        sky.Add(-1, 1 - total);
        AddWeighted(&sum, base.blend, 1 - total);
    } else {
        clouds.Normalize(total);
        sky.Normalize(total);
        for (f32& value : sum)
            value /= total;
    }

    EnvSettings settings = base;
    settings.blend = std::bit_cast<EnvBlend>(sum);
    // Whole numbers keep ToColor from cutting 117.99 down to 117, and keep tiny drifts from
    // looking like a new haze colour to UpdateHaze.
    for (EnvColor* color : {&settings.blend.postProcess.tint, &settings.blend.haze.color, &settings.blend.light.ambient,
                            &settings.blend.light.sun, &settings.blend.water.absorption, &settings.blend.water.pattern})
        color->Round();
    settings.clouds = cloudsFrom.region->settings.clouds;
    settings.sunTexture = skyFrom.region->settings.sunTexture;
    settings.water = waterFrom.region->settings.water;
    if (!settings.water.pattern) settings.water.pattern = base.water.pattern;
    if (!settings.water.perturbation) settings.water.perturbation = base.water.perturbation;
    return settings;
}

// ---- Parts of the update ----

void UpdateHaze(CEnvironment& environment, const EnvBlend::Haze& haze) {
    const EnvBlend::Haze& old = environment.previous.blend.haze;
    // True in the first update alone, when the device hasn't had this environment's values yet.
    // isShown later tells EnvDestroy to reset them.
    const bool isFirst = !std::exchange(environment.isShown, true);
    if (isFirst || environment.previousHazeScale != s_hazeScale || haze.color != old.color || haze.start != old.start ||
        haze.end != old.end)
        GrDeviceSetHaze({}, haze.color.ToColor(), haze.start, haze.end * s_hazeScale);
    if (isFirst || haze.rangeA != old.rangeA || haze.rangeB != old.rangeB)
        GrDeviceSetHazeRange({}, -haze.rangeA, -haze.rangeB);
}

void UpdateWind(CEnvironment& environment, f32 seconds, const EnvBlend::Wind& wind) {
    environment.windClock += seconds;
    // The sines run at different speeds, so that the gust's direction wanders. The offset in this
    // one keeps the vector from being zero at clock 0, where it would have no direction.
    const f32 gust1 = std::sin(3.223f * environment.windClock + 0.1243123f);
    const f32 gust2 = std::sin(2.223f * environment.windClock);
    const Coord2f gust = MathNormalize(Coord2f{gust2, gust1});
    const Coord3f direction = {std::cos(wind.heading) * std::cos(wind.elevation),
                               std::sin(wind.heading) * std::cos(wind.elevation), std::sin(wind.elevation)};
    environment.windDirection = direction;
    // Runs from the steady direction at gusts = 0 to the pure gust at 1. This goes to the models;
    // clouds and water take the steady windDirection.
    const Coord3f blown = direction + (Coord3f{gust.x, gust.y, 0} - direction) * wind.gusts;
    ModelSetWind(MathNormalize(blown) * wind.strength);
}

void UpdateWater(CEnvironment& environment, CMapWater& water, f32 seconds, const Coord3f& camera,
                 const EnvSettings& settings) {
    const EnvSettings::Water &names = settings.water, &old = environment.previous.water;
    const auto text = [](const char16_t* name) { return name ? name : u""; };
    // Names are compared as pointers with those of the last update, so that a texture is set again
    // only when the name's pointer changes.
    if (names.pattern != old.pattern) MapWaterSetPatternTexture(water, text(names.pattern));
    if (names.perturbation != old.perturbation) MapWaterSetPerturbationTexture(water, text(names.perturbation));
    EnvColor sun = settings.blend.light.sun;
    for (f32* channel : {&sun.red, &sun.green, &sun.blue})
        *channel *= settings.blend.light.sunIntensity;
    const Coord2f wind = MathNormalize(Coord2f{environment.windDirection.x, environment.windDirection.y});
    environment.isReflectionActive = MapWaterUpdate(water, {seconds, camera, environment.light->Direction(), sun,
                                                            settings.blend.water, settings.water.offset, wind});
}

EnvLightGroup GetLight(const EnvSettings& settings) {
    const EnvBlend::Light& light = settings.blend.light;
    return {light.ambient.ToColor(), light.ambientIntensity, light.sun.ToColor(), light.sunIntensity,
            settings.sunElevation};
}

// Those that stay when the fireworks are over.
EnvSettings& GetLastingSettings(CEnvironment& environment, i32 region) {
    // During the fireworks the base holds night settings, which EnvFireworksEnd throws away, so a
    // lasting change has to go to the saved ones.
    if (region >= 0) return environment.regions[static_cast<std::size_t>(region)]->settings;
    return environment.fireworks ? environment.savedSettings : environment.base.settings;
}

}  // namespace

// ---- Colours ----

void EnvColor::Round() {
    for (f32* channel : {&red, &green, &blue, &alpha}) {
        // Keeps the rounded channel at 255 or less: ToRgb and ToColor cast it to a byte, and for a
        // float out of range that cast is undefined.
        ASSERT(*channel < 255.5f);
        *channel = MathRound(*channel);
    }
}

GrRgb EnvColor::ToRgb() const {
    return {static_cast<u8>(red), static_cast<u8>(green), static_cast<u8>(blue)};
}

GrColor EnvColor::ToColor() const {
    return GrColorMake(static_cast<u8>(red), static_cast<u8>(green), static_cast<u8>(blue), static_cast<u8>(alpha));
}

// ---- Regions ----

bool EnvRegionGetWeight(Coord2f point, const EnvRegion& region, f32* weight) {
    if (!region.polygon.empty()) {
        if (!MathPointInPolygon2d(point, region.polygon)) return false;
        *weight = 1;
        if (region.innerSq == 0) return true;
        // For a polygon, innerSq is the squared width of the fade inside its edge. Starting from
        // it caps the weight at 1: with a width of 10, a point 5 from the edge gets 25 / 100 =
        // 0.25, one 30 from it gets 1.
        f32 edgeSq = region.innerSq;
        Coord2f from = region.polygon.back();
        for (const Coord2f to : region.polygon)
            edgeSq = std::min(edgeSq, MathDistSqPointSegment2d(point, std::exchange(from, to), to));
        *weight = edgeSq / region.innerSq;
        return true;
    }
    const f32 distanceSq = MathDot(point - region.center, point - region.center);
    if (distanceSq > region.outerSq) return false;
    // With radii of 10 and 20, a point at distance 15 weighs (400 - 225) / (400 - 100) = 0.58. An
    // inner radius not below the outer one means no fade, and would otherwise divide by zero or
    // less.
    const bool isInside = distanceSq < region.innerSq || region.innerSq >= region.outerSq;
    *weight = isInside ? 1 : (region.outerSq - distanceSq) / (region.outerSq - region.innerSq);
    return true;
}

// Merges equal regions, so that the shares which several regions leave to the default end up in
// one entry.
void CEnvSelection::Add(i32 region, f32 weight) {
    for (EnvWeight& other : m_weights)
        if (other.region == region) {
            other.weight += weight;
            return;
        }
    m_weights.Add({region, weight});
}

void CEnvSelection::Normalize(f32 total) {
    for (EnvWeight& entry : m_weights)
        entry.weight /= total;
}

// Tells whether the regions to show, or their order, have changed; new weights alone give false.
// It needs an entry, which BlendAt provides: the default's if the regions don't reach a total of
// 1.
bool CEnvSelection::Choose() {
    ASSERT(m_weights.Count());
    std::stable_sort(m_weights.begin(), m_weights.end(),
                     [](const EnvWeight& a, const EnvWeight& b) { return a.weight > b.weight; });
    if (m_weights.Count() > MAX_LAYERS) {
        m_weights.Truncate(MAX_LAYERS);
        // Shares out the dropped weight: 0.5, 0.3 and 0.2 become 0.625 and 0.375. The sum takes
        // two entries, so it fits a MAX_LAYERS of 2.
        Normalize(m_weights[0].weight + m_weights[1].weight);
    }
    const i32 second = m_weights.Count() > 1 ? m_weights[1].region : ENV_NONE;
    if (m_chosen[0] == m_weights[0].region && m_chosen[1] == second) return false;
    m_chosen[0] = m_weights[0].region;
    m_chosen[1] = second;
    return true;
}

// ---- Life ----

CEnvironment* EnvCreate(const Rect4f& mapRect) {
    auto environment = std::make_unique<CEnvironment>(MapNames());
    environment->base.groups = ENV_GROUPS_ALL;
    return Attach(std::move(environment), mapRect);
}

CEnvironment* EnvLoad(std::span<const u8> bloatData, const MapNames& names, const Rect4f& mapRect, CTerrain* terrain,
                      CMapWater* water) {
    std::unique_ptr<CEnvironment> imported = EnvImport(bloatData, names);
    if (!imported) return nullptr;
    CEnvironment* environment = Attach(std::move(imported), mapRect);
    if (terrain) environment->clouds.BuildShadows(*terrain);
    // Attach has already made these the previous settings, so UpdateWater would see no change and
    // wouldn't set the textures.
    const EnvSettings::Water& textures = environment->base.settings.water;
    if (water && textures.pattern) MapWaterSetPatternTexture(*water, textures.pattern);
    if (water && textures.perturbation) MapWaterSetPerturbationTexture(*water, textures.perturbation);
    return environment;
}

void EnvDestroy(CEnvironment* environment) {
    // The fireworks end while the settings that they restore still exist, and the partition is
    // cleared before the regions it refers to are deleted.
    EnvFireworksEnd(*environment);
    PartitionClear(environment->partition);
    // Read before the delete. An environment that was never updated hasn't set the haze, so it
    // leaves alone what another may have set.
    const bool wasShown = environment->isShown;
    delete environment;
    if (!wasShown) return;
    GrDeviceSetHaze({}, 0, 0, 0);
    GrDeviceSetHazeRange({}, 0, 0);
    PostProcSetBloomBase(0, false);
    PostProcSetTintBase(0, 0xFFFFFFFF, 1);
}

// ---- Each frame ----

void EnvUpdate(CEnvironment& environment, CMapWater* water, f32 seconds, const Coord3f& camera,
               const Coord3f& forward) {
    if (environment.fireworks) EnvFireworksUpdate(*environment.fireworks, seconds, forward);
    const EnvSettings settings = BlendAt(environment, {camera.x, camera.y});

    const EnvBlend::PostProcess& post = settings.blend.postProcess;
    PostProcSetBloomBase(post.bloom, false);
    PostProcSetTintBase(post.tintAmount, post.tint.ToColor(), post.saturation);
    PostProcUpdate(seconds);
    UpdateHaze(environment, settings.blend.haze);
    // Comes before the clouds and the water, which use the windDirection set here. The light in
    // turn comes before the water, which asks it for its direction.
    UpdateWind(environment, seconds, settings.blend.wind);
    environment.clouds.Update(seconds, environment.windDirection);
    environment.light->Update(forward, environment.previous, settings);
    environment.sky.Update(seconds, environment.previous, settings);
    if (water) UpdateWater(environment, *water, seconds, camera, settings);

    // Replaced last, because the calls above compare with the old values.
    environment.previous = settings;
    environment.previousHazeScale = s_hazeScale;
}

void EnvRender(CEnvironment& environment, const Coord3f& camera, ModelList* models) {
    environment.clouds.Render(camera, models);
    environment.sky.Render(environment.previous.blend.sky, models);
    if (environment.fireworks) EnvFireworksRender(*environment.fireworks, models);
}

void EnvFade(CEnvironment& environment, u32 fromTag, u32 toTag, f32) {
    const auto find = [&](u32 id) {
        return std::find_if(environment.tags.begin(), environment.tags.end(),
                            [id](const EnvTag& tag) { return tag.id == id; });
    };
    const auto from = find(fromTag), to = find(toTag);
    if (to == environment.tags.end()) {
        LogMsg(LOG_ERROR, "EnvFade() could not find tagged environment %u", toTag);
        return;
    }
    // An unknown source tag stands for the default. The target's settings are copied over the
    // source's at once, and the target keeps its own.
    const i32 changed = from == environment.tags.end() ? -1 : from->region;
    if (changed != to->region) GetLastingSettings(environment, changed) = GetLastingSettings(environment, to->region);
    // Choose compares region numbers, and these stay the same although the settings behind them
    // have changed.
    environment.clouds.m_selection.Invalidate();
    environment.sky.m_selection.Invalidate();
}

void EnvSetHazeScale(f32 scale) {
    s_hazeScale = std::max(scale, MIN_HAZE_SCALE);
}

// ---- As of the last frame ----

GrColor EnvGetHazeColor(const CEnvironment& environment) {
    return environment.previous.blend.haze.color.ToColor();
}

f32 EnvGetViewDistance(const CEnvironment& environment) {
    // The scale of the last update. A haze end of 1000 gives 500 at a scale of 0.5, and 1000 *
    // (1.5 + 0.5) = 2000 at 1.5.
    const f32 scale = environment.previousHazeScale;
    return environment.previous.blend.haze.end * (scale > 1 ? scale + 0.5f : scale);
}

EnvLightGroup EnvGetLight(const CEnvironment& environment) {
    return GetLight(environment.previous);
}

EnvLightGroup EnvGetDefaultLight(const CEnvironment& environment) {
    return GetLight(environment.base.settings);
}

Coord3f EnvGetSunDirection(const CEnvironment& environment) {
    return environment.light->Direction();
}

HGrLightZone EnvGetLightZone(CEnvironment& environment, u32 zone) {
    return environment.light->SelectZone(zone);
}

u32 EnvGetWaterKind(const CEnvironment& environment) {
    return environment.previous.water.kind;
}

u32 EnvGetWaterFlags(const CEnvironment& environment) {
    return environment.previous.water.content;
}

f32 EnvGetWaterDepth(const CEnvironment& environment) {
    return environment.previous.water.offset;
}

bool EnvIsReflectionActive(const CEnvironment& environment) {
    return environment.isReflectionActive;
}

f32 EnvGetSwaySpeed(const CEnvironment& environment) {
    return environment.previous.blend.wind.strength / 800;
}

// ---- Fireworks: the default turns into night ----

void EnvFireworksBegin(CEnvironment& environment, const char16_t* const (&textures)[4], const char16_t* skyTexture,
                       const char16_t* sound, u32 palette) {
    // A second start would save the night as the settings to return to.
    if (environment.fireworks) return;
    environment.fireworks = EnvFireworksCreate(textures, sound, palette);
    EnvSettings& settings = environment.base.settings;
    environment.savedSettings = settings;
    settings.blend.light = {{105, 116, 118}, 0.2f, {118, 127, 255}, 0.896094f};
    settings.blend.sky.hazeFalloff = 1;
    settings.blend.sky.sunSize = 0;
    settings.blend.haze.color = {0, 0, 0};
    settings.blend.postProcess.bloom = 0.6f;
    settings.skyLayers[1] = settings.skyLayers[2] = nullptr;
    if (skyTexture && *skyTexture) {
        // The settings hold just a pointer, so the environment has to keep the text itself.
        environment.nightSky = skyTexture;
        settings.skyLayers[0] = environment.nightSky.c_str();
        environment.sky.AddTexture(skyTexture);
    }
    environment.sky.m_selection.Invalidate();
}

// May be called without fireworks, as EnvDestroy can do; the settings then stay as they are.
void EnvFireworksEnd(CEnvironment& environment) {
    if (environment.fireworks) {
        EnvFireworksDestroy(std::exchange(environment.fireworks, nullptr));
        environment.base.settings = environment.savedSettings;
    }
    environment.sky.m_selection.Invalidate();
}
