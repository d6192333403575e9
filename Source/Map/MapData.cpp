/*
 * Builds a map from a chunk file or from nothing, and turns the stripped form of a file into the
 * bloated one, each time by walking the table CHUNKS in order. Loading locks an entry's data and
 * names and hands them to the kind's load function, or calls its create function if both are
 * absent. Conversion runs the kinds' convert functions over a scratch map and collects the results
 * in a second chunk file. The first entry that fails ends either walk, and a load then destroys
 * the layers built so far.
 */
#include "Map/MapData.h"

#include <cmath>

#include "Base/File.h"
#include "Base/Log.h"
#include "Base/Riff.h"
#include "Event/Event.h"
#include "Map/MapApi.h"
#include "Map/MapFile.h"
#include "Map/MapInternal.h"
#include "Map/MapParams.h"
#include "Map/MapPath.h"
#include "Map/Zones/ZnApi.h"
#include "Model/MdlApi.h"

namespace {

bool LoadHeader(CMap&, const MapChunkSource& source) {
    CByteReader reader(source.data);
    const u32 magic = reader.Read<u32>(), version = reader.Read<u32>();
    // Reading past the end shows up in IsOk, so data shorter than 8 bytes fails here as a wrong
    // magic does. LoadChunk logs either as corrupt.
    if (!reader.IsOk() || magic != MAP_FILE_MAGIC) return false;
    if (version == MAP_FILE_VERSION) return true;
    LogMsg(LOG_ERROR, "Map incorrect header version (found %u, expected %u)", version, MAP_FILE_VERSION);
    return false;
}
// Without create, a file that lacks this chunk is refused; without convert, the chunk is copied
// unchanged into the bloated form.
constexpr MapChunkKind HEADER_CHUNK = {.name = "Header", .load = LoadHeader};

// In the order in which they are loaded: parameters before all that fills the map, zones before the terrain, both
// before the environment, and what people bump into before paths and sight.
struct ChunkEntry {
    EMapChunk id;
    const MapChunkKind& kind;
};
constexpr ChunkEntry CHUNKS[] = {
    {MAP_CHUNK_HEADER, HEADER_CHUNK},
    {MAP_CHUNK_PARAMS, g_mapParamsChunk},
    {MAP_CHUNK_PROPS, g_mapPropsChunk},
    {MAP_CHUNK_ZONES, g_mapZonesChunk},
    {MAP_CHUNK_COLLISION, g_mapCollisionChunk},
    {MAP_CHUNK_CUBE_MAP, g_mapCubeMapChunk},
    {MAP_CHUNK_TERRAIN, g_mapTerrainChunk},
    {MAP_CHUNK_MISSION, g_mapMissionChunk},
    {MAP_CHUNK_WATER, g_mapWaterChunk},
    {MAP_CHUNK_PATH, g_mapPathChunk},
    {MAP_CHUNK_ENVIRONMENT, g_mapEnvironmentChunk},
    {MAP_CHUNK_LOCATIONS, g_mapLocationsChunk},
    {MAP_CHUNK_LIGHT, g_mapLightChunk},
    {MAP_CHUNK_SHORE, g_mapShoreChunk},
    {MAP_CHUNK_SIGHT, g_mapSightChunk},
    {MAP_CHUNK_SOUND, g_mapSoundChunk},
    {MAP_CHUNK_VIS_DATA, g_mapVisDataChunk},
    {MAP_CHUNK_OCCLUDERS, g_mapOccludersChunk},
    {MAP_CHUNK_PATH_ENGINE, g_mapPathEngineChunk},
};
constexpr f32 CHUNK_COST = 1.0f / std::size(CHUNKS);

constexpr const char* STAGE_TEXT[MAP_STAGES] = {"Raw", "Stripped", "Bloated"};
enum EChunkType : u32 { CHUNK_DATA = 0, CHUNK_DEPENDENCIES = 1 };
constexpr const char* TYPE_TEXT[] = {"Data", "Dependencies"};

// The id has to stay below 1 << 24, since type and stage sit above it: id 5 with type 1 and stage
// 2 gives 0x21000005.
constexpr u32 ChunkId(u32 id, EMapStage stage, EChunkType type) {
    return id | type << 24 | stage << 28;
}

bool IsMapFile(const char16_t* fileName, std::span<const u8> data) {
    const u32 type = RiffGetType(data);
    if (type == RIFF_TYPE_MAP || type == RIFF_TYPE_MAP_PART) return true;
    LogMsg(LOG_ERROR, "Map '%s' is not a valid riff type", FileGetDisplayName(fileName).c_str());
    return false;
}

void LogFault(const char16_t* fileName, const char* fault, const MapChunkKind& kind, EMapStage stage, EChunkType type) {
    LogMsg(LOG_ERROR, "Map '%s' %s chunk '%s %s %s'", FileGetDisplayName(fileName).c_str(), fault, kind.name,
           STAGE_TEXT[stage], TYPE_TEXT[type]);
}

// Both chunks of a kind, for as long as this lives.
class CChunkPair {
public:
    // The names are read at once and their chunk is unlocked here, while the data stays locked
    // until the destructor. An empty span counts as an absent chunk, which leaves AreNamesOk true.
    CChunkPair(HRiff riff, u32 id, EMapStage stage) : m_riff(riff), m_dataId(ChunkId(id, stage, CHUNK_DATA)) {
        m_data = RiffChunkLock(riff, m_dataId);
        const u32 namesId = ChunkId(id, stage, CHUNK_DEPENDENCIES);
        const std::span<const u8> names = RiffChunkLock(riff, namesId);
        if (names.empty()) return;
        m_areNamesOk = MapPathRead(names, &m_names);
        RiffChunkUnlock(riff, namesId);
    }
    ~CChunkPair() {
        if (!m_data.empty()) RiffChunkUnlock(m_riff, m_dataId);
    }
    CChunkPair(const CChunkPair&) = delete;
    CChunkPair& operator=(const CChunkPair&) = delete;

    std::span<const u8> Data() const { return m_data; }
    const MapNames& Names() const { return m_names; }
    bool AreNamesOk() const { return m_areNamesOk; }
    bool IsEmpty() const { return m_data.empty() && m_names.empty(); }

private:
    HRiff m_riff;
    u32 m_dataId;
    std::span<const u8> m_data;
    MapNames m_names;
    bool m_areNamesOk = true;
};

// A pair with names but no data still goes to load. Only when both are absent does create stand
// in, and a kind without create then makes the load fail.
bool LoadChunk(CMap& map, const ChunkEntry& entry, HRiff riff, const char16_t* fileName, CMsProgress& progress) {
    const CChunkPair chunks(riff, entry.id, MAP_STAGE_BLOAT);
    if (!chunks.AreNamesOk()) {
        LogFault(fileName, "corrupt", entry.kind, MAP_STAGE_BLOAT, CHUNK_DEPENDENCIES);
        return false;
    }
    if (chunks.IsEmpty()) {
        if (entry.kind.create) {
            // The size comes from map.params, which is why the parameters precede the layers that
            // may be created here.
            entry.kind.create(map, {map.params.rect.Width(), map.params.rect.Height()});
            return true;
        }
        LogFault(fileName, "missing", entry.kind, MAP_STAGE_BLOAT, CHUNK_DATA);
        return false;
    }
    if (entry.kind.load(map, {fileName, chunks.Data(), chunks.Names(), progress})) return true;
    LogFault(fileName, "corrupt", entry.kind, MAP_STAGE_BLOAT, CHUNK_DATA);
    return false;
}

// Plants grow on the terrain.
void TellZones(CMap& map, EMapChunk newLayer) {
    // Zones precede the terrain in CHUNKS, so they can be given it only now. Either may be null
    // while converting, where an absent chunk is skipped.
    if (newLayer == MAP_CHUNK_TERRAIN && map.zones && map.terrain) ZnSetTerrain(*map.zones, map.terrain);
}

CMap* NewMap() {
    auto* map = new CMap;
    map->overlays = MapOverlayListCreate();
    return map;
}

// With the layers of the first `count` entries, the last one first.
void DeleteMap(CMap* map, std::size_t count) {
    MapOverlayListDestroy(map->overlays);
    // The count is tested before it is lowered: 2 destroys entries 1 and 0, and 0 destroys none.
    // After a failed load the entry that failed isn't counted, so its destroy isn't called.
    while (count--)
        if (CHUNKS[count].kind.destroy) CHUNKS[count].kind.destroy(*map);
    delete map;
}

bool ConvertChunk(CMap& scratch, const ChunkEntry& entry, HRiff source, HRiff dest, const char16_t* fileName,
                  CMsProgress& progress) {
    const CChunkPair chunks(source, entry.id, MAP_STAGE_STRIP);
    if (!chunks.AreNamesOk()) {
        LogFault(fileName, "corrupt", entry.kind, MAP_STAGE_STRIP, CHUNK_DEPENDENCIES);
        return false;
    }
    if (chunks.IsEmpty()) {
        // Nothing is written for an absent layer; LoadChunk finds it absent again and creates it
        // then.
        if (entry.kind.create) return true;
        LogFault(fileName, "missing", entry.kind, MAP_STAGE_STRIP, CHUNK_DATA);
        return false;
    }
    const u32 dataId = ChunkId(entry.id, MAP_STAGE_BLOAT, CHUNK_DATA);
    TArray<u8>& data = RiffChunkLockWrite(dest, dataId);
    const bool isOk =
        !entry.kind.convert || entry.kind.convert(scratch, {fileName, chunks.Data(), chunks.Names(), progress}, &data);
    // A kind without convert, or one whose convert succeeds but writes nothing, keeps its stripped
    // bytes under the bloated id.
    if (isOk && !data.Count()) data.Append(chunks.Data());
    // The array belongs to the locked chunk, so the lock has to end on failure, too, before the
    // return below.
    RiffChunkUnlockWrite(dest, dataId);
    if (!isOk) {
        LogFault(fileName, "corrupt", entry.kind, MAP_STAGE_STRIP, CHUNK_DATA);
        return false;
    }
    if (!chunks.Names().empty()) {
        const u32 namesId = ChunkId(entry.id, MAP_STAGE_BLOAT, CHUNK_DEPENDENCIES);
        MapPathWrite(chunks.Names(), &RiffChunkLockWrite(dest, namesId));
        RiffChunkUnlockWrite(dest, namesId);
    }
    return true;
}

}  // namespace

// Whole chunks away from where it is, so that the place lies on it.
static void MoveTo(Rect4f& rect, Coord2f place) {
    const auto shift = [](f32 at) {
        constexpr f32 LIMIT = 64 * MAP_CHUNK_DIST;  // no map reaches further
        // A place 1.6 chunks from 0 shifts by 2 chunks. NaN fails the comparison, so it shifts by
        // 0 like a place beyond the limit.
        return std::abs(at) <= LIMIT ? std::round(at / MAP_CHUNK_DIST) * MAP_CHUNK_DIST : 0;
    };
    const f32 x = shift(place.x), y = shift(place.y);
    rect = {rect.left + x, rect.bottom + y, rect.right + x, rect.top + y};
}

CMap* MapDataCreateDefault(Size2f dims, Coord2f place, CMsProgress& progress) {
    CMap* map = NewMap();
    for (const ChunkEntry& entry : CHUNKS) {
        progress.Push(CHUNK_COST);
        if (entry.kind.create) entry.kind.create(*map, dims);
        // Done before the next entries, so that their layers are created with the rectangle in its
        // final place.
        if (entry.id == MAP_CHUNK_PARAMS) MoveTo(map->params.rect, place);
        TellZones(*map, entry.id);
        progress.Pop();
    }
    return map;
}

CMap* MapDataLoad(const char16_t* fileName, std::span<const u8> data, CMsProgress& progress) {
    ASSERT(fileName);
    if (!IsMapFile(fileName, data)) return nullptr;
    const HRiff riff = RiffOpen(RIFF_OPEN_IN_PLACE, data);
    CMap* map = NewMap();
    std::size_t loaded = 0;
    for (const ChunkEntry& entry : CHUNKS) {
        progress.Push(CHUNK_COST);
        const bool isOk = LoadChunk(*map, entry, riff, fileName, progress);
        progress.Pop();
        if (!isOk) break;
        TellZones(*map, entry.id);
        ++loaded;
    }
    HandleClose(riff);
    if (loaded == std::size(CHUNKS)) {
        // Applied only once every layer is loaded, so a load that fails never gets here.
        MapParamsApplyLighting(map->params);
        return map;
    }
    DeleteMap(map, loaded);
    return nullptr;
}

void MapDataDestroy(CMap* map) {
    ASSERT(map);
    ModelSetLightingMode(0);
    DeleteMap(map, std::size(CHUNKS));
}

bool MapDataConvert(const char16_t* fileName, std::span<const u8> data, CMsProgress& progress, TArray<u8>* out) {
    ASSERT(fileName);
    if (!IsMapFile(fileName, data)) return false;
    const HRiff source = RiffOpen(RIFF_OPEN_IN_PLACE, data);
    const HRiff dest = RiffCreate(RIFF_TYPE_MAP_PART);
    // All conversions share this map, so a later one can use the layers that an earlier one left
    // in it. It gets no overlay list, unlike a map from NewMap, and isn't passed to DeleteMap.
    CMap scratch;
    bool isOk = true;
    for (const ChunkEntry& entry : CHUNKS) {
        progress.Push(CHUNK_COST);
        isOk = ConvertChunk(scratch, entry, source, dest, fileName, progress);
        progress.Pop();
        if (!isOk) break;
        TellZones(scratch, entry.id);
    }
    if (isOk) RiffSerialize(dest, out);

    // Reached after a failure, too; the tests skip layers that no conversion has made.
    if (scratch.terrain) g_mapTerrainChunk.destroy(scratch);
    if (scratch.zones) g_mapZonesChunk.destroy(scratch);
    if (scratch.props) g_mapPropsChunk.destroy(scratch);
    if (scratch.collision) g_mapCollisionChunk.destroy(scratch);
    HandleClose(dest);
    HandleClose(source);
    return isOk;
}

bool MapBloatToArchive(u32 fileId, std::span<const u8> data, CMsProgress& progress) {
    char16_t name[FILE_ID_MAX_PATH + 1] = {};
    FileIdToPath(fileId, name);
    TArray<u8> bloated;
    // The whole file is converted in memory first, so damaged data returns before the archive is
    // opened for writing.
    if (!MapDataConvert(name, data, progress, &bloated)) return false;
    const HFile file = FileOpenArchiveId({}, fileId, 1, FILE_OPEN_WRITE);
    if (!file) {
        if (!EventContextIsPlayback())
            LogMsg(LOG_ERROR, "Map '%s' could not be opened for writing", FileGetDisplayName(name).c_str());
        return false;
    }
    const bool isWritten = FileWrite(file, bloated.Span());
    HandleClose(file);
    return isWritten;
}

bool MapBloatClientFile(u32 fileId, std::span<const u8> data) {
    CMsProgress progress;
    return MapBloatToArchive(fileId, data, progress);
}
