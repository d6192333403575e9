#include <cmath>

#include "Base/Log.h"
#include "Map/Environment/EnvInternal.h"
#include "Map/MsChunk.h"

// The stored form: a table of rows for each group of settings, then the default and the regions, which name a row of
// each table. Most values are bytes.

namespace {

constexpr u32 MAGIC = 0x92991030;
constexpr u16 VERSION = 16;

enum ETag : u32 {
    TAG_CLOUDS = 0,  // the first eight are the tables, in the order of a region's row numbers
    TAG_POST_PROCESS = 1,
    TAG_HAZE = 2,
    TAG_LIGHT = 3,
    TAG_EXTRA = 4,
    TAG_SKY = 5,
    TAG_WATER = 6,
    TAG_WIND = 7,
    TABLES = 8,
    TAG_DEFAULT = 8,
    TAG_REGIONS = 9,
    TAG_TAGS = 11,
    TAG_POLYGONS = 12,
};
constexpr u32 ROW_BYTES[TABLES] = {10, 6, 19, 8, 2, 15, 57, 4};
constexpr u32 GROUPS[TABLES] = {ENV_GROUP_CLOUDS, ENV_GROUP_POST_PROCESS, ENV_GROUP_HAZE,  ENV_GROUP_LIGHT,
                                ENV_GROUP_EXTRA,  ENV_GROUP_SKY,          ENV_GROUP_WATER, ENV_GROUP_WIND};
constexpr u16 NO_NAME = 0xFFFF, TAG_OF_DEFAULT = 0xFFFF;

class CImport {
public:
    CImport(std::span<const u8> data, const MapNames& names)
        : m_reader(data), m_environment(std::make_unique<CEnvironment>(names)) {}

    std::unique_ptr<CEnvironment> Read() {
        const u32 magic = m_reader.Read<u32>(), version = m_reader.Read<u32>();
        if (!m_reader.IsOk() || magic != MAGIC || (version & 0xFFFF) != VERSION) return nullptr;
        m_hasHazeOffset = version >> 16;
        for (u32 table = 0; table < TABLES; ++table)
            if (!ReadTable(table)) return nullptr;
        if (!ReadDefault() || !ReadRegions() || !ReadTags() || !ReadPolygons() || !ReadTag(MS_CHUNK_END))
            return nullptr;
        return std::move(m_environment);
    }

private:
    // These streams have no lengths, whatever the stage of the map.
    bool ReadTag(u32 tag) { return MsChunkRead(MAP_STAGE_STRIP, m_reader, tag); }

    bool ReadTable(u32 table) {
        if (!ReadTag(table)) return false;
        const u32 count = m_reader.Read<u16>();
        const u32 rowBytes = ROW_BYTES[table] + (table == TAG_SKY && m_hasHazeOffset);
        m_tables[table] = {count, rowBytes, m_reader.Bytes(std::size_t{count} * rowBytes)};
        return m_reader.IsOk();
    }

    // ---- Rows ----
    static f32 Fraction(CByteReader& row) { return static_cast<f32>(row.Read<u8>()) / 256; }
    static f32 SignedFraction(CByteReader& row) { return static_cast<f32>(row.Read<u16>()) / 32768 - 1; }
    static f32 Angle(CByteReader& row) { return static_cast<f32>(row.Read<u8>()) * 2 * MATH_PI / 256; }
    static EnvColor Color(CByteReader& row) {
        EnvColor color;
        color.blue = row.Read<u8>();
        color.green = row.Read<u8>();
        color.red = row.Read<u8>();
        return color;
    }
    static EnvColor ColorWithAlpha(CByteReader& row) {
        EnvColor color = Color(row);
        color.alpha = row.Read<u8>();
        return color;
    }
    // A number of the wire that later sums can bear.
    f32 Float(CByteReader& row) {
        const f32 value = row.Read<f32>();
        m_isOk &= std::isfinite(value);
        return value;
    }
    const char16_t* Name(CByteReader& row) {
        const u32 index = row.Read<u16>();
        if (index == NO_NAME) return nullptr;
        const MapNames& names = m_environment->names;
        m_isOk &= index < names.size();
        return index < names.size() ? names[index].c_str() : nullptr;
    }

    void ReadRow(u32 table, CByteReader row, EnvSettings* settings) {
        EnvBlend& blend = settings->blend;
        switch (table) {
            case TAG_CLOUDS:
                settings->clouds.opacity = Fraction(row);
                settings->clouds.thickness = Fraction(row);
                settings->clouds.altitude = static_cast<f32>(row.Read<u32>());
                settings->clouds.tiling = Fraction(row) * 15 + 1;
                settings->clouds.speed = Fraction(row);
                settings->clouds.texture = Name(row);
                return;
            case TAG_POST_PROCESS:
                blend.postProcess.bloom = Fraction(row);
                blend.postProcess.saturation = Fraction(row);
                blend.postProcess.tintAmount = Fraction(row);
                blend.postProcess.tint = Color(row);
                return;
            case TAG_HAZE:
                blend.haze.color = Color(row);
                blend.haze.start = static_cast<f32>(row.Read<u32>());
                blend.haze.end = static_cast<f32>(row.Read<u32>());
                blend.haze.rangeA = static_cast<f32>(row.Read<i32>());
                blend.haze.rangeB = static_cast<f32>(row.Read<i32>());
                return;
            case TAG_LIGHT:
                blend.light.ambient = Color(row);
                blend.light.ambientIntensity = Fraction(row);
                blend.light.sun = Color(row);
                blend.light.sunIntensity = Fraction(row);
                return;
            case TAG_EXTRA:
                settings->extraTexture = Name(row);
                return;
            case TAG_SKY:
                blend.sky.upperScale = Fraction(row);
                for (const char16_t*& layer : settings->skyLayers)
                    layer = Name(row);
                settings->sunTexture = Name(row);
                blend.sky.hazeFalloff = Fraction(row);
                blend.sky.scroll1 = SignedFraction(row);
                blend.sky.scroll2 = SignedFraction(row);
                blend.sky.sunSize = Fraction(row);
                blend.sky.hazeOffset = m_hasHazeOffset ? Fraction(row) : 0;
                return;
            case TAG_WATER: {
                constexpr u32 KINDS = 4, CONTENT = 0x7, UNUSED_BYTES = 3;
                settings->water.kind = row.Read<u8>();
                m_isOk &= settings->water.kind < KINDS;
                settings->water.content = row.Read<u8>() & CONTENT;
                row.Skip(UNUSED_BYTES);
                settings->water.offset = Float(row);
                EnvBlend::Water& water = blend.water;
                for (f32* value :
                     {&water.amplitude, &water.noiseScale, &water.perturbation, &water.perturbationSpeed,
                      &water.patternScale, &water.patternSpeed, &water.fresnel, &water.specular, &water.specularSize})
                    *value = Float(row);
                water.absorption = ColorWithAlpha(row);
                water.pattern = ColorWithAlpha(row);
                settings->water.pattern = Name(row);
                settings->water.perturbation = Name(row);
                return;
            }
            case TAG_WIND:
                blend.wind.heading = Angle(row);
                blend.wind.elevation = Angle(row);
                if (blend.wind.elevation > MATH_PI / 2) blend.wind.elevation -= 2 * MATH_PI;
                blend.wind.gusts = Fraction(row);
                blend.wind.strength = Fraction(row) * 1000;
                return;
            default:
                ASSERT_SWITCH(table);
        }
    }

    // The first row of a table is that of the default; a region that names another one has a group of its own.
    bool ReadRows(EnvRegion* region) {
        region->groups = 0;
        for (u32 table = 0; table < TABLES; ++table) {
            const u32 index = m_reader.Read<u16>();
            const Table& rows = m_tables[table];
            if (!m_reader.IsOk() || index >= rows.count) return false;
            ReadRow(table, CByteReader(rows.data.subspan(std::size_t{index} * rows.rowBytes, rows.rowBytes)),
                    &region->settings);
            if (index) region->groups |= GROUPS[table];
        }
        return m_isOk;
    }

    // ---- Regions ----
    bool ReadDefault() {
        EnvRegion& base = m_environment->base;
        if (!ReadTag(TAG_DEFAULT) || !ReadRows(&base)) return false;
        base.settings.sunElevation = Angle(m_reader);
        base.groups = ENV_GROUPS_ALL;
        return m_reader.IsOk();
    }

    bool ReadRegions() {
        constexpr u32 REGION_BYTES = 32;
        if (!ReadTag(TAG_REGIONS)) return false;
        const u32 count = m_reader.Read<u16>();
        if (!m_reader.IsOk() || count > m_reader.Left() / REGION_BYTES) return false;
        m_environment->regions.reserve(count);
        for (u32 i = 0; i < count; ++i) {
            auto region = std::make_unique<EnvRegion>();
            region->settings = m_environment->base.settings;
            if (!ReadRows(region.get())) return false;
            region->center.x = static_cast<f32>(m_reader.Read<i32>());
            region->center.y = static_cast<f32>(m_reader.Read<i32>());
            const f32 inner = static_cast<f32>(m_reader.Read<u32>()), outer = static_cast<f32>(m_reader.Read<u32>());
            region->innerSq = inner * inner;
            region->outerSq = outer * outer;
            region->index = static_cast<i32>(i);
            m_environment->regions.push_back(std::move(region));
        }
        return m_reader.IsOk();
    }

    EnvRegion* GetRegion(u32 index) {
        const auto& regions = m_environment->regions;
        return index < regions.size() ? regions[index].get() : nullptr;
    }

    bool ReadTags() {
        if (!ReadTag(TAG_TAGS)) return false;
        for (u32 left = m_reader.Read<u16>(); left; --left) {
            const u32 id = m_reader.Read<u16>(), index = m_reader.Read<u16>(), flags = m_reader.Read<u8>();
            EnvRegion* region = index == TAG_OF_DEFAULT ? &m_environment->base : GetRegion(index);
            if (!m_reader.IsOk() || !region) return false;
            region->isOff = flags & 1;
            m_environment->tags.push_back({id, region->index});
        }
        return m_reader.IsOk();
    }

    bool ReadPolygons() {
        CByteReader ahead = m_reader;
        if (!MsChunkRead(MAP_STAGE_STRIP, ahead, TAG_POLYGONS)) return true;  // there need not be any
        m_reader = ahead;
        for (u32 left = m_reader.Read<u16>(); left; --left) {
            const u32 count = m_reader.Read<u8>();
            EnvRegion* region = GetRegion(m_reader.Read<u16>());
            if (!m_reader.IsOk() || !region) return false;
            for (u32 i = 0; i < count; ++i) {
                const f32 x = Float(m_reader), y = Float(m_reader);
                region->polygon.push_back({x, y});
            }
            if (!m_reader.IsOk() || !m_isOk) return false;
            if (!region->polygon.empty()) region->center = MathPolygonCenter2d(region->polygon, &region->outerSq);
        }
        return m_reader.IsOk();
    }

    CByteReader m_reader;
    std::unique_ptr<CEnvironment> m_environment;
    bool m_hasHazeOffset = false;
    bool m_isOk = true;  // of the values
    struct Table {
        u32 count = 0, rowBytes = 0;
        std::span<const u8> data;
    } m_tables[TABLES];
};

}  // namespace

std::unique_ptr<CEnvironment> EnvImport(std::span<const u8> data, const MapNames& names) {
    return CImport(data, names).Read();
}
