/*
 * Turns the environment stream of a map into a CEnvironment, or into null if the stream is
 * damaged. Tables of rows come first; the default and the regions then pick one row from each
 * table by index, and tags and polygons refer to regions by index, so the parts must be read in
 * stream order. Two states track failure: the reader's own for running out of data, and m_isOk for
 * values that can't be used. Helpers only clear m_isOk, and ReadRows and ReadPolygons turn it into
 * a failed import.
 */
#include <cmath>

#include "Map/Environment/EnvInternal.h"
#include "Map/MapFile.h"
#include "Map/MsChunk.h"

namespace {

// ReadTable and ReadRows index both arrays by table number, so their order must be that of the
// tables in the stream and of the structs ReadRow reads. A sky row may be one byte longer than
// given here.
constexpr u32 ROW_BYTES[ENV_FILE_TABLES] = {
    sizeof(EnvFileClouds), sizeof(EnvFilePostProcess), sizeof(EnvFileHaze),  sizeof(EnvFileLight),
    sizeof(u16),           sizeof(EnvFileSky),         sizeof(EnvFileWater), sizeof(EnvFileWind)};
constexpr u32 GROUPS[ENV_FILE_TABLES] = {ENV_GROUP_CLOUDS, ENV_GROUP_POST_PROCESS, ENV_GROUP_HAZE,  ENV_GROUP_LIGHT,
                                         ENV_GROUP_EXTRA,  ENV_GROUP_SKY,          ENV_GROUP_WATER, ENV_GROUP_WIND};

// Good for a single Read, which moves the environment out.
class CImport {
public:
    CImport(std::span<const u8> data, const MapNames& names)
        : m_reader(data), m_environment(std::make_unique<CEnvironment>(names)) {}

    std::unique_ptr<CEnvironment> Read() {
        const u32 magic = m_reader.Read<u32>(), version = m_reader.Read<u32>();
        if (!m_reader.IsOk() || magic != ENV_FILE_MAGIC || (version & 0xFFFF) != ENV_FILE_VERSION) return nullptr;
        // The lower half of the version must match exactly; a nonzero upper half means that each
        // sky row has an extra byte. This has to be known before ReadTable works out row sizes.
        m_hasHazeOffset = version >> 16;
        for (u32 table = 0; table < ENV_FILE_TABLES; ++table)
            if (!ReadTable(table)) return nullptr;
        // The order of these calls is the order of the stream, and the first failure stops the
        // rest.
        if (!ReadDefault() || !ReadRegions() || !ReadTags() || !ReadPolygons() || !ReadTag(MS_CHUNK_END))
            return nullptr;
        // A member isn't moved implicitly on return, and a unique_ptr can't be copied.
        return std::move(m_environment);
    }

private:
    // These streams have no lengths, whatever the stage of the map.
    bool ReadTag(u32 tag) { return MsChunkRead(MAP_STAGE_STRIP, m_reader, tag); }

    bool ReadTable(u32 table) {
        if (!ReadTag(table)) return false;
        const u32 count = m_reader.Read<u16>();
        // The condition adds 0 or 1 byte. A wrong row size would shift each later row and the tag
        // after the table.
        const u32 rowBytes = ROW_BYTES[table] + (table == ENV_FILE_SKY && m_hasHazeOffset);
        m_tables[table] = {count, rowBytes, m_reader.Bytes(std::size_t{count} * rowBytes)};
        return m_reader.IsOk();
    }

    // ---- Rows ----
    static f32 Fraction(u8 value) { return static_cast<f32>(value) / 256; }
    // 0 gives -1, 32768 gives 0 and 65535 just under 1.
    static f32 SignedFraction(u16 value) { return static_cast<f32>(value) / 32768 - 1; }
    // A full turn has 256 steps: 64 is a quarter turn.
    static f32 Angle(u8 value) { return static_cast<f32>(value) * 2 * MATH_PI / 256; }
    // Channels keep their range of 0 to 255, only as floats.
    static EnvColor Color(const MapFileColor& stored, u8 alpha = 255) {
        return {static_cast<f32>(stored.red), static_cast<f32>(stored.green), static_cast<f32>(stored.blue),
                static_cast<f32>(alpha)};
    }
    // A number of the wire that later sums can bear.
    f32 Float(f32 value) {
        // Once cleared, m_isOk stays so. The value is returned regardless, and the caller's later
        // check rejects the import.
        m_isOk &= std::isfinite(value);
        return value;
    }
    // The marker for no name gives null without an error, while an index past the end gives null
    // and fails the import. The pointer refers to the string in names, so it is good only while
    // that string is kept unchanged.
    const char16_t* Name(u16 index) {
        if (index == MAP_FILE_NO_NAME) return nullptr;
        const MapNames& names = m_environment->names;
        m_isOk &= index < names.size();
        return index < names.size() ? names[index].c_str() : nullptr;
    }

    // Fills only the settings that belong to this table. The row reader is a copy limited to one
    // row, so the position in the stream doesn't move.
    void ReadRow(u32 table, CByteReader row, EnvSettings* settings) {
        EnvBlend& blend = settings->blend;
        switch (table) {
            case ENV_FILE_CLOUDS: {
                const auto clouds = row.Read<EnvFileClouds>();
                // Fraction divides by 256, so it stays below 1. Tiling therefore runs from 1 to
                // just under 16: a stored 128 gives 0.5 * 15 + 1 = 8.5.
                settings->clouds = {.opacity = Fraction(clouds.opacity),
                                    .thickness = Fraction(clouds.thickness),
                                    .altitude = static_cast<f32>(clouds.altitude),
                                    .tiling = Fraction(clouds.tiling) * 15 + 1,
                                    .speed = Fraction(clouds.speed),
                                    .texture = Name(clouds.texture)};
                return;
            }
            case ENV_FILE_POST_PROCESS: {
                const auto post = row.Read<EnvFilePostProcess>();
                blend.postProcess = {.bloom = Fraction(post.bloom),
                                     .saturation = Fraction(post.saturation),
                                     .tintAmount = Fraction(post.tintAmount),
                                     .tint = Color(post.tint)};
                return;
            }
            case ENV_FILE_HAZE: {
                const auto haze = row.Read<EnvFileHaze>();
                blend.haze = {.color = Color(haze.color),
                              .start = static_cast<f32>(haze.start),
                              .end = static_cast<f32>(haze.end),
                              .rangeA = static_cast<f32>(haze.rangeA),
                              .rangeB = static_cast<f32>(haze.rangeB)};
                return;
            }
            case ENV_FILE_LIGHT: {
                // The sun's elevation isn't in this table; ReadDefault reads it once, and regions
                // get it with their copy of the base settings.
                const auto light = row.Read<EnvFileLight>();
                blend.light = {.ambient = Color(light.ambient),
                               .ambientIntensity = Fraction(light.ambientIntensity),
                               .sun = Color(light.sun),
                               .sunIntensity = Fraction(light.sunIntensity)};
                return;
            }
            case ENV_FILE_EXTRA:
                settings->extraTexture = Name(row.Read<u16>());
                return;
            case ENV_FILE_SKY: {
                const auto sky = row.Read<EnvFileSky>();
                for (u32 i = 0; i < std::size(settings->skyLayers); ++i)
                    settings->skyLayers[i] = Name(sky.layers[i]);
                settings->sunTexture = Name(sky.sunTexture);
                // The extra byte follows the fixed struct, so it can only be read once the struct
                // has been.
                blend.sky = {.upperScale = Fraction(sky.upperScale),
                             .hazeOffset = m_hasHazeOffset ? Fraction(row.Read<u8>()) : 0,
                             .hazeFalloff = Fraction(sky.hazeFalloff),
                             .scroll1 = SignedFraction(sky.scroll1),
                             .scroll2 = SignedFraction(sky.scroll2),
                             .sunSize = Fraction(sky.sunSize)};
                return;
            }
            case ENV_FILE_WATER: {
                constexpr u32 KINDS = 4, CONTENT = 0x7;
                const auto water = row.Read<EnvFileWater>();
                // An unknown kind fails the import, whereas unknown content bits are dropped by
                // the mask.
                m_isOk &= water.kind < KINDS;
                settings->water = {.kind = water.kind,
                                   .content = water.content & CONTENT,
                                   .offset = Float(water.offset),
                                   .pattern = Name(water.patternTexture),
                                   .perturbation = Name(water.perturbationTexture)};
                // These are stored as floats and could be infinite or not a number, hence the
                // check on each. The other tables hold integers, which can't be either.
                blend.water = {.amplitude = Float(water.amplitude),
                               .noiseScale = Float(water.noiseScale),
                               .perturbation = Float(water.perturbation),
                               .perturbationSpeed = Float(water.perturbationSpeed),
                               .patternScale = Float(water.patternScale),
                               .patternSpeed = Float(water.patternSpeed),
                               .fresnel = Float(water.fresnel),
                               .specular = Float(water.specular),
                               .specularSize = Float(water.specularSize),
                               .absorption = Color(water.absorption, water.absorptionAlpha),
                               .pattern = Color(water.pattern, water.patternAlpha)};
                return;
            }
            case ENV_FILE_WIND: {
                const auto wind = row.Read<EnvFileWind>();
                blend.wind = {.heading = Angle(wind.heading),
                              .elevation = Angle(wind.elevation),
                              .gusts = Fraction(wind.gusts),
                              .strength = Fraction(wind.strength) * 1000};
                // Angles past a quarter turn become negative: a stored 240 is 337.5 degrees and
                // turns into -22.5.
                if (blend.wind.elevation > MATH_PI / 2) blend.wind.elevation -= 2 * MATH_PI;
                return;
            }
            default:
                ASSERT_SWITCH(table);
        }
    }

    // The first row of a table is that of the default; a region that names another one has a group of its own.
    bool ReadRows(const EnvFileRows& indices, EnvRegion* region) {
        // Row 0 is read into a region too, though it sets no group bit; the bit tells which
        // settings differ from the default's.
        region->groups = 0;
        for (u32 table = 0; table < ENV_FILE_TABLES; ++table) {
            const u32 index = indices.rows[table];
            const Table& rows = m_tables[table];
            // Also catches a failed read of the indices themselves, which the callers pass on
            // unchecked. The index must be in range before subspan is called.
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
        if (!ReadTag(ENV_FILE_DEFAULT) || !ReadRows(m_reader.Read<EnvFileRows>(), &base)) return false;
        base.settings.sunElevation = Angle(m_reader.Read<u8>());
        // Replaces what ReadRows found, as the default has to supply every group.
        base.groups = ENV_GROUPS_ALL;
        return m_reader.IsOk();
    }

    bool ReadRegions() {
        if (!ReadTag(ENV_FILE_REGIONS)) return false;
        const u32 count = m_reader.Read<u16>();
        // Each region takes at least one record, so a count that the remaining bytes can't hold is
        // refused before memory is reserved for it.
        if (!m_reader.IsOk() || count > m_reader.Left() / sizeof(EnvFileRegion)) return false;
        m_environment->regions.reserve(count);
        for (u32 i = 0; i < count; ++i) {
            auto region = std::make_unique<EnvRegion>();
            // Brings along the settings that no table holds, such as the sun's elevation. The
            // default must have been read by now.
            region->settings = m_environment->base.settings;
            const auto stored = m_reader.Read<EnvFileRegion>();
            if (!ReadRows(stored.rows, region.get())) return false;
            region->center = {static_cast<f32>(stored.x), static_cast<f32>(stored.y)};
            const f32 inner = static_cast<f32>(stored.inner), outer = static_cast<f32>(stored.outer);
            // Radii are kept squared: a stored 100 becomes 10000.
            region->innerSq = inner * inner;
            region->outerSq = outer * outer;
            // Equals the position in the regions list; ReadTags stores it as the link from a tag
            // to its region.
            region->index = static_cast<i32>(i);
            m_environment->regions.push_back(std::move(region));
        }
        return m_reader.IsOk();
    }

    // Null for an index past the end, which both callers treat as damage. The default can't be
    // reached this way.
    EnvRegion* GetRegion(u32 index) {
        const auto& regions = m_environment->regions;
        return index < regions.size() ? regions[index].get() : nullptr;
    }

    bool ReadTags() {
        if (!ReadTag(ENV_FILE_TAGS)) return false;
        for (u32 left = m_reader.Read<u16>(); left; --left) {
            const auto tag = m_reader.Read<EnvFileTag>();
            EnvRegion* region = tag.region == ENV_FILE_TAG_DEFAULT ? &m_environment->base : GetRegion(tag.region);
            if (!m_reader.IsOk() || !region) return false;
            // Only the lowest bit counts. Several tags may name one region, and then the last one
            // decides.
            region->isOff = tag.isOff & 1;
            m_environment->tags.push_back({tag.id, region->index});
        }
        return m_reader.IsOk();
    }

    bool ReadPolygons() {
        // Looks for the tag with a copy of the reader. If another tag follows, m_reader hasn't
        // moved and Read can still check for the end tag there.
        CByteReader ahead = m_reader;
        if (!MsChunkRead(MAP_STAGE_STRIP, ahead, ENV_FILE_POLYGONS)) return true;  // there need not be any
        m_reader = ahead;
        for (u32 left = m_reader.Read<u16>(); left; --left) {
            const auto polygon = m_reader.Read<EnvFilePolygon>();
            EnvRegion* region = GetRegion(polygon.region);
            if (!m_reader.IsOk() || !region) return false;
            for (u32 i = 0; i < polygon.pointCount; ++i) {
                const f32 x = Float(m_reader.Read<f32>()), y = Float(m_reader.Read<f32>());
                region->polygon.push_back({x, y});
            }
            if (!m_reader.IsOk() || !m_isOk) return false;
            // A polygon replaces the centre and outer radius that came with the region's record;
            // the inner radius stays. One without points leaves the circle as it was.
            if (!region->polygon.empty()) region->center = MathPolygonCenter2d(region->polygon, &region->outerSq);
        }
        return m_reader.IsOk();
    }

    CByteReader m_reader;
    std::unique_ptr<CEnvironment> m_environment;
    bool m_hasHazeOffset = false;
    bool m_isOk = true;  // of the values
    // The data is a view into the input, not a copy, so the input must stay in place during the
    // import.
    struct Table {
        u32 count = 0, rowBytes = 0;
        std::span<const u8> data;
    } m_tables[ENV_FILE_TABLES];
};

}  // namespace

// The result keeps no view of data, which may be released afterwards; its texture names do point
// into the environment's names.
std::unique_ptr<CEnvironment> EnvImport(std::span<const u8> data, const MapNames& names) {
    return CImport(data, names).Read();
}
