#include "Pack/Map/StoredEnvironment.h"

#include <algorithm>
#include <cmath>

namespace {

class CEnvironmentWriter {
public:
    explicit CEnvironmentWriter(bool hasHazeOffset) : m_hasHazeOffset(hasHazeOffset) {
        m_out.Write<u32>(0x92991030).Write<u32>(hasHazeOffset ? 0x10010 : 0x10);
    }

    void Row(u32 group, const EnvSettings& settings) {
        const EnvBlend& blend = settings.blend;
        switch (group) {
            case ENV_GROUP_CLOUDS:
                Fraction(settings.clouds.opacity);
                Fraction(settings.clouds.thickness);
                m_out.Write(static_cast<u32>(settings.clouds.altitude));
                Fraction((settings.clouds.tiling - 1) / 15);
                Fraction(settings.clouds.speed);
                Name(settings.clouds.texture);
                return;
            case ENV_GROUP_POST_PROCESS:
                Fraction(blend.postProcess.bloom);
                Fraction(blend.postProcess.saturation);
                Fraction(blend.postProcess.tintAmount);
                Color(blend.postProcess.tint);
                return;
            case ENV_GROUP_HAZE:
                Color(blend.haze.color);
                m_out.Write(static_cast<u32>(blend.haze.start)).Write(static_cast<u32>(blend.haze.end));
                m_out.Write(static_cast<i32>(blend.haze.rangeA)).Write(static_cast<i32>(blend.haze.rangeB));
                return;
            case ENV_GROUP_LIGHT:
                Color(blend.light.ambient);
                Fraction(blend.light.ambientIntensity);
                Color(blend.light.sun);
                Fraction(blend.light.sunIntensity);
                return;
            case ENV_GROUP_EXTRA:
                Name(settings.extraTexture);
                return;
            case ENV_GROUP_SKY:
                Fraction(blend.sky.upperScale);
                for (const char16_t* const layer : settings.skyLayers)
                    Name(layer);
                Name(settings.sunTexture);
                Fraction(blend.sky.hazeFalloff);
                SignedFraction(blend.sky.scroll1);
                SignedFraction(blend.sky.scroll2);
                Fraction(blend.sky.sunSize);
                if (m_hasHazeOffset) Fraction(blend.sky.hazeOffset);
                return;
            case ENV_GROUP_WATER: {
                const EnvBlend::Water& water = blend.water;
                m_out.Write(static_cast<u8>(settings.water.kind)).Write(static_cast<u8>(settings.water.content));
                m_out.WriteBytes(std::array<u8, 3>{}).Write(settings.water.offset);
                for (const f32 value :
                     {water.amplitude, water.noiseScale, water.perturbation, water.perturbationSpeed,
                      water.patternScale, water.patternSpeed, water.fresnel, water.specular, water.specularSize})
                    m_out.Write(value);
                for (const EnvColor& color : {water.absorption, water.pattern}) {
                    Color(color);
                    m_out.Write(static_cast<u8>(color.alpha));
                }
                Name(settings.water.pattern);
                Name(settings.water.perturbation);
                return;
            }
            case ENV_GROUP_WIND:
                Angle(blend.wind.heading);
                Angle(blend.wind.elevation);
                Fraction(blend.wind.gusts);
                Fraction(blend.wind.strength / 1000);
                return;
            default:
                ASSERT_SWITCH(group);
        }
    }
    void Angle(f32 angle) { m_out.Write(static_cast<u8>(MathRoundToInt(angle / (2 * MATH_PI) * 256))); }

    CChunkWriter m_out;

private:
    void Fraction(f32 value) { m_out.Write(static_cast<u8>(std::clamp(value * 256 + 0.5f, 0.0f, 255.0f))); }
    void SignedFraction(f32 value) {
        m_out.Write(static_cast<u16>(std::clamp((value + 1) * 32768 + 0.5f, 0.0f, 65535.0f)));
    }
    void Color(const EnvColor& color) {
        for (const f32 channel : {color.blue, color.green, color.red})
            m_out.Write(static_cast<u8>(channel));
    }
    void Name(const char16_t* name) {
        constexpr u16 NONE = 0xFFFF;
        m_out.Write(name ? m_out.AddName(name) : NONE);
    }

    const bool m_hasHazeOffset;
};

}  // namespace

StoredChunk StoredEnvironment::Write(bool hasHazeOffset) const {
    constexpr u32 GROUPS[] = {ENV_GROUP_CLOUDS, ENV_GROUP_POST_PROCESS, ENV_GROUP_HAZE,  ENV_GROUP_LIGHT,
                              ENV_GROUP_EXTRA,  ENV_GROUP_SKY,          ENV_GROUP_WATER, ENV_GROUP_WIND};
    CEnvironmentWriter writer(hasHazeOffset);
    CChunkWriter& out = writer.m_out;
    const auto count = [](const auto& list) { return static_cast<u16>(list.size()); };

    u8 tag = 0;
    for (const u32 group : GROUPS) {  // the default's settings, then those of the regions that have their own
        const auto isOwn = [group](const StoredRegion& region) { return (region.groups & group) != 0; };
        out.Write(tag++).Write(static_cast<u16>(1 + std::count_if(regions.begin(), regions.end(), isOwn)));
        writer.Row(group, base);
        for (const StoredRegion& region : regions)
            if (isOwn(region)) writer.Row(group, region.settings);
    }
    out.Write<u8>(8).WriteBytes(std::array<u8, 2 * std::size(GROUPS)>{});
    writer.Angle(base.sunElevation);

    u16 used[std::size(GROUPS)] = {};
    out.Write<u8>(9).Write(count(regions));
    for (const StoredRegion& region : regions) {
        for (u32 i = 0; i < std::size(GROUPS); ++i)
            out.Write<u16>(region.groups & GROUPS[i] ? ++used[i] : 0);
        out.Write(static_cast<i32>(region.center.x)).Write(static_cast<i32>(region.center.y));
        out.Write(static_cast<u32>(region.inner)).Write(static_cast<u32>(region.outer));
    }
    out.Write<u8>(11).Write(count(tags));
    for (const StoredTag& entry : tags)
        out.Write(entry.id).Write(static_cast<u16>(entry.region)).Write<u8>(entry.isOff);

    const auto hasPolygon = [](const StoredRegion& region) { return !region.polygon.empty(); };
    const auto polygons = std::count_if(regions.begin(), regions.end(), hasPolygon);
    if (polygons) out.Write<u8>(12).Write(static_cast<u16>(polygons));
    for (u16 i = 0; i < regions.size(); ++i) {
        if (!hasPolygon(regions[i])) continue;
        out.Write(static_cast<u8>(regions[i].polygon.size())).Write(i);
        for (const Coord2f point : regions[i].polygon)
            out.Write(point);
    }
    return out.Write<u8>(MS_CHUNK_END).Take();
}

StoredChunk StoreShore(std::span<const ShrChain> chains) {
    CChunkWriter out;
    out.Write<u32>(0x53484F52).Write<u32>(3).Write(static_cast<u32>(chains.size()));
    for (const ShrChain& chain : chains) {
        out.Write<u32>(chain.isClosed).Write(chain.height).Write(chain.alpha).Write(chain.frequency);
        out.Write(static_cast<u32>(chain.points.size()));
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
