#include "Pack/Map/StoredEnvironment.h"

#include <algorithm>

namespace {

u8 Fraction(f32 value) {
    return static_cast<u8>(std::clamp(value * 256 + 0.5f, 0.0f, 255.0f));
}
u16 SignedFraction(f32 value) {
    return static_cast<u16>(std::clamp((value + 1) * 32768 + 0.5f, 0.0f, 65535.0f));
}
u8 Angle(f32 angle) {
    return static_cast<u8>(MathRoundToInt(angle / (2 * MATH_PI) * 256));
}
MapFileColor Color(const EnvColor& color) {
    return {static_cast<u8>(color.blue), static_cast<u8>(color.green), static_cast<u8>(color.red)};
}

void WriteRow(CChunkWriter& out, u32 group, const EnvSettings& settings, bool hasHazeOffset) {
    const EnvBlend& blend = settings.blend;
    const auto add = [&out](const char16_t* name) { return name ? out.AddName(name) : MAP_FILE_NO_NAME; };
    switch (group) {
        case ENV_GROUP_CLOUDS:
            out.Write(EnvFileClouds{.opacity = Fraction(settings.clouds.opacity),
                                    .thickness = Fraction(settings.clouds.thickness),
                                    .altitude = static_cast<u32>(settings.clouds.altitude),
                                    .tiling = Fraction((settings.clouds.tiling - 1) / 15),
                                    .speed = Fraction(settings.clouds.speed),
                                    .texture = add(settings.clouds.texture)});
            return;
        case ENV_GROUP_POST_PROCESS:
            out.Write(EnvFilePostProcess{.bloom = Fraction(blend.postProcess.bloom),
                                         .saturation = Fraction(blend.postProcess.saturation),
                                         .tintAmount = Fraction(blend.postProcess.tintAmount),
                                         .tint = Color(blend.postProcess.tint)});
            return;
        case ENV_GROUP_HAZE:
            out.Write(EnvFileHaze{.color = Color(blend.haze.color),
                                  .start = static_cast<u32>(blend.haze.start),
                                  .end = static_cast<u32>(blend.haze.end),
                                  .rangeA = static_cast<i32>(blend.haze.rangeA),
                                  .rangeB = static_cast<i32>(blend.haze.rangeB)});
            return;
        case ENV_GROUP_LIGHT:
            out.Write(EnvFileLight{.ambient = Color(blend.light.ambient),
                                   .ambientIntensity = Fraction(blend.light.ambientIntensity),
                                   .sun = Color(blend.light.sun),
                                   .sunIntensity = Fraction(blend.light.sunIntensity)});
            return;
        case ENV_GROUP_EXTRA:
            out.Write(add(settings.extraTexture));
            return;
        case ENV_GROUP_SKY: {
            const u16 layers[] = {add(settings.skyLayers[0]), add(settings.skyLayers[1]), add(settings.skyLayers[2])};
            out.Write(EnvFileSky{.upperScale = Fraction(blend.sky.upperScale),
                                 .layers = {layers[0], layers[1], layers[2]},
                                 .sunTexture = add(settings.sunTexture),
                                 .hazeFalloff = Fraction(blend.sky.hazeFalloff),
                                 .scroll1 = SignedFraction(blend.sky.scroll1),
                                 .scroll2 = SignedFraction(blend.sky.scroll2),
                                 .sunSize = Fraction(blend.sky.sunSize)});
            if (hasHazeOffset) out.Write(Fraction(blend.sky.hazeOffset));
            return;
        }
        case ENV_GROUP_WATER: {
            const EnvBlend::Water& water = blend.water;
            out.Write(EnvFileWater{.kind = static_cast<u8>(settings.water.kind),
                                   .content = static_cast<u8>(settings.water.content),
                                   .unread = {},
                                   .offset = settings.water.offset,
                                   .amplitude = water.amplitude,
                                   .noiseScale = water.noiseScale,
                                   .perturbation = water.perturbation,
                                   .perturbationSpeed = water.perturbationSpeed,
                                   .patternScale = water.patternScale,
                                   .patternSpeed = water.patternSpeed,
                                   .fresnel = water.fresnel,
                                   .specular = water.specular,
                                   .specularSize = water.specularSize,
                                   .absorption = Color(water.absorption),
                                   .absorptionAlpha = static_cast<u8>(water.absorption.alpha),
                                   .pattern = Color(water.pattern),
                                   .patternAlpha = static_cast<u8>(water.pattern.alpha),
                                   .patternTexture = add(settings.water.pattern),
                                   .perturbationTexture = add(settings.water.perturbation)});
            return;
        }
        case ENV_GROUP_WIND:
            out.Write(EnvFileWind{.heading = Angle(blend.wind.heading),
                                  .elevation = Angle(blend.wind.elevation),
                                  .gusts = Fraction(blend.wind.gusts),
                                  .strength = Fraction(blend.wind.strength / 1000)});
            return;
        default:
            ASSERT_SWITCH(group);
    }
}

}  // namespace

StoredChunk StoredEnvironment::Write(bool hasHazeOffset) const {
    constexpr u32 GROUPS[ENV_FILE_TABLES] = {ENV_GROUP_CLOUDS, ENV_GROUP_POST_PROCESS, ENV_GROUP_HAZE,  ENV_GROUP_LIGHT,
                                             ENV_GROUP_EXTRA,  ENV_GROUP_SKY,          ENV_GROUP_WATER, ENV_GROUP_WIND};
    CChunkWriter out;
    out.Write(ENV_FILE_MAGIC).Write(ENV_FILE_VERSION).Write<u16>(hasHazeOffset);
    const auto count = [](const auto& list) { return static_cast<u16>(list.size()); };

    u8 tag = 0;
    for (const u32 group : GROUPS) {  // the default's settings, then those of the regions that have their own
        const auto isOwn = [group](const StoredRegion& region) { return (region.groups & group) != 0; };
        out.Write(tag++).Write(static_cast<u16>(1 + std::count_if(regions.begin(), regions.end(), isOwn)));
        WriteRow(out, group, base, hasHazeOffset);
        for (const StoredRegion& region : regions)
            if (isOwn(region)) WriteRow(out, group, region.settings, hasHazeOffset);
    }
    out.Write<u8>(ENV_FILE_DEFAULT).Write(EnvFileRows{}).Write(Angle(base.sunElevation));

    u16 used[ENV_FILE_TABLES] = {};
    out.Write<u8>(ENV_FILE_REGIONS).Write(count(regions));
    for (const StoredRegion& region : regions) {
        EnvFileRegion stored{.rows = {},
                             .x = static_cast<i32>(region.center.x),
                             .y = static_cast<i32>(region.center.y),
                             .inner = static_cast<u32>(region.inner),
                             .outer = static_cast<u32>(region.outer)};
        for (u32 i = 0; i < ENV_FILE_TABLES; ++i)
            if (region.groups & GROUPS[i]) stored.rows.rows[i] = ++used[i];
        out.Write(stored);
    }
    out.Write<u8>(ENV_FILE_TAGS).Write(count(tags));
    for (const StoredTag& entry : tags)
        out.Write(EnvFileTag{entry.id, static_cast<u16>(entry.region), entry.isOff});

    const auto hasPolygon = [](const StoredRegion& region) { return !region.polygon.empty(); };
    const auto polygons = std::count_if(regions.begin(), regions.end(), hasPolygon);
    if (polygons) out.Write<u8>(ENV_FILE_POLYGONS).Write(static_cast<u16>(polygons));
    for (u16 i = 0; i < regions.size(); ++i) {
        if (!hasPolygon(regions[i])) continue;
        out.Write(EnvFilePolygon{static_cast<u8>(regions[i].polygon.size()), i});
        for (const Coord2f point : regions[i].polygon)
            out.Write(point);
    }
    return out.Write<u8>(MS_CHUNK_END).Take();
}

StoredChunk StoreShore(std::span<const ShrChain> chains) {
    CChunkWriter out;
    out.Write(SHORE_MAGIC).Write(SHORE_VERSION).Write(static_cast<u32>(chains.size()));
    for (const ShrChain& chain : chains) {
        out.Write(MapFileShore{.flags = chain.isClosed,
                               .height = chain.height,
                               .alpha = chain.alpha,
                               .frequency = chain.frequency,
                               .pointCount = static_cast<u32>(chain.points.size())});
        for (const Coord2f point : chain.points)
            out.Write(point);
        out.Write<u32>(out.AddName(chain.texture));
    }
    return out.Write<u8>(MS_CHUNK_END).Write<u32>(0).Take();
}

StoredChunk StoreWater(bool isReflectionHigh, const MapNames& noise) {
    StoredChunk chunk = CChunkWriter().Write<u32>(1).Write<u8>(isReflectionHigh).Take();
    chunk.names = noise;
    return chunk;
}
