/*
 * Turns the zone data of a map from its compact stored form into an expanded one, and the expanded
 * one into a CZones. ZnBloat runs CBloat, which drops the names of definitions and works out a
 * coverage bitmap for each zone it keeps; ZnImport reads the result chunk by chunk. The chunks
 * come in a fixed order of definitions, textures, zones, coverage and end mark, and both halves
 * must agree on it, since textures and zones look up definitions and the coverage check goes
 * through the zones. When a reader fails, ZnImport drops the whole CZones, so a reader may leave
 * it half filled.
 */
#include <algorithm>
#include <cmath>
#include <memory>

#include "Base/Log.h"
#include "Map/MapFile.h"
#include "Map/MsChunk.h"
#include "Map/Zones/ZnInternal.h"

namespace {

// Bytes of one entry and one reference over all their columns: six columns of four bytes and one
// of a single byte make 25, a probability with its flags makes 8. ReadDef bounds its counts with
// them and ConvertDefs copies by them, so a new column has to change them too.
constexpr u32 ENTRY_BYTES = 25, REFERENCE_BYTES = 8;

// ---- Loading ----

u32 GetLevel(f32 size) {
    // Stops at the first level whose cells are more than ten times as wide as the radius, or at
    // the last level. Below the last one a plant is thus narrower than a fifth of its cell, which
    // leaves it room to move within a slot of two fifths.
    u32 level = 0;
    while (level + 1 < ZONE_LEVEL_COUNT && !(size < ZnCellSide(level) * 0.1f))
        ++level;
    return level;
}

bool ReadDef(CByteReader& reader, CZones& zones, u32* name) {
    const u32 id = reader.Read<u32>(), count = reader.Read<u32>(), referenceCount = reader.Read<u32>();
    // Dividing what is left, instead of multiplying the counts, keeps a huge count from wrapping
    // around, and no column is allocated before this test. Id 0 is refused because a zone uses it
    // to say that it has no definition.
    if (!reader.IsOk() || !id || count > reader.Left() / ENTRY_BYTES ||
        referenceCount > reader.Left() / REFERENCE_BYTES)
        return false;
    // References take the map's names in sequence, and name runs on over all definitions. A
    // definition that succeeds moves it on by exactly referenceCount, so the subtraction can't
    // wrap: with 10 names and 7 used, 4 references are refused.
    if (referenceCount > zones.names.size() - *name) return false;
    TArray<u32> classes, counts, flags;
    TArray<f32> sizes, spacings, densities, variations, probabilities;
    TArray<u8> patterns;
    reader.ReadArray(&classes, count);
    for (TArray<f32>* column : {&sizes, &spacings, &densities, &variations})
        reader.ReadArray(column, count);
    reader.ReadArray(&patterns, count);
    reader.ReadArray(&counts, count);
    reader.ReadArray(&probabilities, referenceCount);
    reader.ReadArray(&flags, referenceCount);
    if (!reader.IsOk()) return false;
    if (!referenceCount) LogMsg(LOG_PERF, "Zones: Zone id #%d has zero models", id);

    // A second definition with the same id fails the load. Zones later keep pointers to these
    // values, which an unordered_map leaves in place when it grows.
    const auto [def, isNew] = zones.defs.try_emplace(id);
    if (!isNew) return false;
    u32 next = 0;
    for (u32 i = 0; i < count; ++i) {
        // next doesn't pass referenceCount, so the difference is what the remaining entries may
        // still claim.
        if (counts[i] > referenceCount - next || patterns[i] > 4) return false;
        // Written so that a NaN in one of these columns fails as well. The limit of 0.5 keeps
        // Place from scaling a plant to less than half its size.
        if (!(sizes[i] >= 0 && sizes[i] < 1e6f && spacings[i] >= 0 && variations[i] >= 0 && variations[i] <= 0.5f))
            return false;
        const u32 level = GetLevel(sizes[i]);
        ZnEntry& entry =
            def->second.entries.emplace_back(ZnEntry{.level = level,
                                                     .distance = ZnGetEntryDistance(zones.detail, level, classes[i]),
                                                     .size = sizes[i],
                                                     .spacing = spacings[i],
                                                     .density = densities[i],
                                                     .scaleVariation = variations[i],
                                                     .pattern = patterns[i],
                                                     .references = {}});
        for (const u32 end = next + counts[i]; next < end; ++next)
            entry.references.push_back({.name = (*name)++, .probability = probabilities[next], .flags = flags[next]});
    }
    // References that no entry claimed fail the load too; otherwise name would lag behind and the
    // next definition would get the wrong names.
    return next == referenceCount;
}

bool ReadDefs(CByteReader& reader, CZones& zones) {
    if (!MsChunkRead(MAP_STAGE_BLOAT, reader, ZONES_CHUNK_DEFS)) return false;
    u32 name = 0;
    for (u32 left = reader.Read<u32>(); left--;)
        if (!ReadDef(reader, zones, &name)) return false;
    return reader.IsOk();
}

bool ReadTextures(CByteReader& reader, CZones& zones) {
    if (!MsChunkRead(MAP_STAGE_BLOAT, reader, ZONES_CHUNK_TEXTURES)) return false;
    const u32 count = reader.Read<u8>();
    TArray<u32> names;
    TArray<u8> codes;
    reader.ReadArray(&names, count);
    reader.ReadArray(&codes, (count + 1) / 2);
    if (!reader.IsOk()) return false;
    const auto findSprite = [&zones](u32 name) {
        const auto found = std::ranges::find_if(zones.spriteNames, [&](u32 other) {
            return !StrCmpI(zones.names[other].c_str(), zones.names[name].c_str());
        });
        return static_cast<u32>(found - zones.spriteNames.begin());
    };
    for (u32 i = 0; i < count; ++i) {
        if (names[i] >= zones.names.size()) return false;
        // Names that differ only in case share the first one's sprite. i moves on regardless, so
        // the size codes stay in step with the names.
        if (findSprite(names[i]) < zones.spriteNames.size()) continue;
        // Two codes share a byte, the one with the even index in the low half.
        const u32 code = codes[i / 2] >> i % 2 * 4 & 0xF;
        zones.spriteNames.push_back(names[i]);
        // Even codes give squares, odd ones double the first side: code 2 is 16 x 16, code 3 is 32
        // x 16, code 15 is 2048 x 1024.
        zones.spriteDims.push_back({8u << (code + 1) / 2, 8u << code / 2});
    }
    for (auto& [id, def] : zones.defs)
        for (ZnEntry& entry : def.entries)
            for (ZnReference& reference : entry.references) {
                if (entry.level) continue;
                // findSprite returns the length of the list when it finds nothing, so a missing
                // texture lands one past the last valid number and fails the next test.
                reference.sprite = findSprite(reference.name) + 1;
                if (reference.sprite > zones.spriteNames.size()) return false;
            }
    return true;
}

bool ReadVertices(CByteReader& reader, std::vector<Coord2f>* vertices) {  // none: the zone is left out
    const u32 count = reader.Read<u32>();
    if (count > reader.Left() / sizeof(Coord2f)) return reader.Fail();
    vertices->resize(count);
    reader.ReadTo(vertices->data(), count * sizeof(Coord2f));
    if (count < 3 || !std::ranges::all_of(
                         *vertices, [](const Coord2f& v) { return std::fabs(v.x) < 1e7f && std::fabs(v.y) < 1e7f; }))
        return reader.Fail();
    // Too many vertices are no failure. The reader has already passed them, so the caller can read
    // on behind the polygon.
    if (count <= ZONE_MAX_VERTICES) return reader.IsOk();
    LogMsg(LOG_ERROR, "Zone vertex count exceeded 100");
    vertices->clear();
    return reader.IsOk();
}

bool ReadZones(CByteReader& reader, CZones& zones) {
    if (!MsChunkRead(MAP_STAGE_BLOAT, reader, ZONES_CHUNK_ZONES)) return false;
    // The least that a zone takes up: its fixed part, the vertex count, the coverage offset and
    // the rectangle. It bounds the count before the zones are allocated.
    constexpr u32 MIN_ZONE_BYTES = sizeof(MapFileZoneExpanded) + 2 * sizeof(u32) + sizeof(ZnCellRect);
    const u32 count = reader.Read<u32>();
    if (count > reader.Left() / MIN_ZONE_BYTES) return false;
    // Has to keep its size from here on, because the partition holds the address of each zone that
    // is entered below.
    zones.zones = std::vector<Zone>(count);
    std::vector<Coord2f> vertices;
    for (Zone& zone : zones.zones) {
        const auto stored = reader.Read<MapFileZoneExpanded>();
        zone.seed = stored.seed;
        zone.altitude = std::round(stored.altitude);
        if (!ReadVertices(reader, &vertices)) return false;
        zone.coverageOffset = reader.Read<u32>();
        zone.coverageRect = reader.Read<ZnCellRect>();
        // The coverage fields had to be read first to reach the next zone. A zone left out here
        // stays in the list, but without a definition or a place in the partition, so
        // ZnPopulateCell doesn't meet it.
        if (vertices.empty()) continue;
        const auto def = zones.defs.find(u32{stored.def});
        if (stored.def && def == zones.defs.end()) return false;
        if (stored.def) zone.def = &def->second;
        zone.bsp = ZnBuildBsp(vertices);
        Rect4f box = {vertices[0].x, vertices[0].y, vertices[0].x, vertices[0].y};
        for (const Coord2f& vertex : vertices)
            box = {std::min(box.left, vertex.x), std::min(box.bottom, vertex.y), std::max(box.right, vertex.x),
                   std::max(box.top, vertex.y)};
        // ZnPopulateCell finds zones through this box, so it has to enclose the whole polygon.
        PartitionUpdate(zones.partition, &zone, box);
    }
    return reader.IsOk();
}

bool ReadCoverage(CByteReader& reader, CZones& zones) {
    u32 length;
    if (!MsChunkRead(MAP_STAGE_BLOAT, reader, ZONES_CHUNK_COVERAGE, &length)) return false;
    const std::span<const u8> bytes = reader.Bytes(length);
    zones.coverage.assign(bytes.begin(), bytes.end());
    // A byte covers four squares of a row, so the width must be a multiple of 4. A rectangle of 8
    // x 3 at offset 10 takes 2 * 3 bytes and needs a length of at least 16. With 64 bits, corners
    // that lie far apart can't overflow.
    return reader.IsOk() && std::ranges::all_of(zones.zones, [&](const Zone& zone) {
               const ZnCellRect& rect = zone.coverageRect;
               const i64 width = i64{rect.x1} - rect.x0, height = i64{rect.y1} - rect.y0;
               return width >= 0 && height >= 0 && width % 4 == 0 && width < 0x10000 && height < 0x10000 &&
                      zone.coverageOffset + width / 4 * height <= i64{length};
           });
}

// ---- Expanding ----

class CBloat {
public:
    CBloat(const Rect4f& mapRect, std::span<const u8> data, TArray<u8>* out)
        : m_mapRect(mapRect), m_reader(data), m_writer(*out), m_out(out) {}

    bool Run() {
        // The version is one byte here but four in the output, which is how ZnImport reads it.
        if (m_reader.Read<u32>() != ZONES_MAGIC || m_reader.Read<u8>() != ZONES_VERSION) return false;
        m_writer.Write(ZONES_MAGIC);
        m_writer.Write(u32{ZONES_VERSION});
        if (!ConvertDefs() || !CopyChunk() || !ConvertZones()) return false;
        // Has to come after ConvertZones, which fills m_coverage.
        MsChunkWrite(MAP_STAGE_BLOAT, ZONES_CHUNK_COVERAGE, static_cast<u32>(m_coverage.size()), nullptr, m_out);
        m_writer.WriteBytes(m_coverage);
        return CopyChunk();
    }

private:
    bool BeginList(u32 tag, u32* lengthPosition, u32* count) {
        if (!MsChunkRead(MAP_STAGE_STRIP, m_reader, tag)) return false;
        m_reader.Skip(sizeof(u32));
        *count = m_reader.Read<u32>();
        // The length isn't known yet; 0 holds its place until the caller passes lengthPosition to
        // MsChunkEnd.
        MsChunkWrite(MAP_STAGE_BLOAT, tag, 0, lengthPosition, m_out);
        m_writer.Write(*count);
        return m_reader.IsOk();
    }
    bool CopyChunk() {  // this one has its length in every stage
        const u8 tag = m_reader.Read<u8>();
        const u32 length = m_reader.Read<u32>();
        const std::span<const u8> content = m_reader.Bytes(length);
        if (!m_reader.IsOk()) return false;
        MsChunkWrite(MAP_STAGE_BLOAT, tag, length, nullptr, m_out);
        m_writer.WriteBytes(content);
        return true;
    }
    bool ConvertDefs() {
        u32 length, count;
        if (!BeginList(ZONES_CHUNK_DEFS, &length, &count)) return false;
        for (; count; --count) {
            m_writer.Write(m_reader.Read<u32>());
            // The expanded form has no name: ReadDef expects the counts right after the id. IsOk
            // ends the loop if the data stops before the closing zero.
            while (m_reader.IsOk() && m_reader.Read<char16_t>()) {
            }  // the name
            // 64 bits, so that the byte count below can't wrap around. The columns are the same in
            // both forms and are copied as one block.
            const u64 entries = m_reader.Read<u32>(), references = m_reader.Read<u32>();
            m_writer.Write(static_cast<u32>(entries));
            m_writer.Write(static_cast<u32>(references));
            m_writer.WriteBytes(m_reader.Bytes(ENTRY_BYTES * entries + REFERENCE_BYTES * references));
            if (!m_reader.IsOk()) return false;
        }
        MsChunkEnd(MAP_STAGE_BLOAT, length, m_out);
        return true;
    }
    bool ConvertZones() {
        u32 length, count;
        if (!BeginList(ZONES_CHUNK_ZONES, &length, &count)) return false;
        // BeginList has just written the count as its last four bytes. It is corrected at the end,
        // because zones with too many vertices are dropped.
        const u32 countPosition = m_writer.Position() - sizeof(u32);
        u32 kept = 0;
        std::vector<Coord2f> vertices;
        for (; count; --count) {
            const auto stored = m_reader.Read<MapFileZone>();
            if (!ReadVertices(m_reader, &vertices)) return false;
            if (vertices.empty()) continue;
            Zone zone;
            // The tree isn't written; ReadZones builds it again from the vertices.
            zone.bsp = ZnBuildBsp(vertices);
            ZnBuildCoverage(m_mapRect, vertices, &zone, &m_coverage);
            const f32 altitude = static_cast<f32>(stored.altitude) * ZONE_ALTITUDE_STEP + ZONE_MIN_ALTITUDE;
            m_writer.Write(MapFileZoneExpanded{stored.def, stored.seed, altitude});
            m_writer.Write(static_cast<u32>(vertices.size()));
            m_writer.WriteArray<Coord2f>(vertices);
            m_writer.Write(zone.coverageOffset);
            m_writer.Write(zone.coverageRect);
            ++kept;
        }
        m_writer.Overwrite(countPosition, kept);
        MsChunkEnd(MAP_STAGE_BLOAT, length, m_out);
        return true;
    }

    const Rect4f m_mapRect;
    CByteReader m_reader;
    CByteWriter m_writer;
    TArray<u8>* const m_out;
    std::vector<u8> m_coverage;
};

}  // namespace

CZones* ZnImport(const Rect4f& mapRect, u32 flags, std::span<const u8> bloatData, const MapNames& names) {
    CByteReader reader(bloatData);
    if (reader.Read<u32>() != ZONES_MAGIC || reader.Read<u32>() != ZONES_VERSION) return nullptr;
    auto zones = std::make_unique<CZones>(mapRect, flags, names);
    const bool isOk = ReadDefs(reader, *zones) && ReadTextures(reader, *zones) && ReadZones(reader, *zones) &&
                      ReadCoverage(reader, *zones) && MsChunkRead(MAP_STAGE_BLOAT, reader, MS_CHUNK_END);
    // The caller owns the result and hands it to ZnDestroy in the end.
    return isOk ? zones.release() : nullptr;
}

// On failure out may already hold part of the output.
bool ZnBloat(const Rect4f& mapRect, u32, std::span<const u8> stripData, TArray<u8>* out) {
    ASSERT(out);
    return CBloat(mapRect, stripData, out).Run();
}
