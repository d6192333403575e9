/*
 * Keeps the current map in a property slot and offers the calls by which other code opens, closes,
 * tunes and queries it. MapOpenOrCreate loads a file, expands the archive's data again if that
 * fails and falls back to a default map; only then does it replace the old map in the slot. Many
 * of the queries use MapGet() unchecked and so need a map. Preferences are held partly in s_prefs
 * and partly by the terrain code.
 */
#include "Map/MapApi.h"

#include "Base/File.h"
#include "Base/Log.h"
#include "Base/Prop.h"
#include "Event/Event.h"
#include "Graphics/GrDevice.h"
#include "Map/CubeMap.h"
#include "Map/MapData.h"
#include "Map/MapInternal.h"
#include "Map/MapParams.h"
#include "Map/MapSound.h"
#include "Map/MapVis.h"
#include "Map/Occluders.h"
#include "Map/Terrain/TrnApi.h"
#include "Map/Zones/ZnApi.h"
#include "Sound/SndMain.h"

namespace {

constexpr Size2f DEFAULT_DIMS = {6144, 6144};
constexpr u32 LEAVE_FADE_MS = 500;
constexpr u8 STREAM_STRIPPED = 0, STREAM_BLOATED = 1;

// Whether something muffles a sound: the ground, or what stands on it.
bool IsSoundBlocked(const Coord3f& from, const Coord3f& to, f32* fraction) {
    return MapQueryLineOfSight(from, to, 0x1C, fraction);
}

struct Prefs {
    u32 visDebug = 0;
    bool isInFullDetail = false;
} s_prefs;

// Everything is drawn as if one stood next to it.
void SetFullDetail(bool on) {
    // Setting the same state again changes nothing. This can run before there is a map, and then
    // the terrain handed on is null.
    if (std::exchange(s_prefs.isInFullDetail, on) == on) return;
    const u32 level = on ? 2 : 1;
    EnvSetHazeScale(on ? 1.55f : 1);
    ZnSetViewLevel(level);
    PrSetViewLevel(level);
    TrnSetRangeMultiplier(level);
    TrnSetLodScale(MapGet() ? MapGet()->terrain : nullptr, on ? 10 : 1);
    ModelForceHighDetail(on);
    ModelSuspendImpostors(on);
}

void SetCinematic(CMap& map, bool on) {
    map.isCinematic = on;
    TrnSetBudget(*map.terrain, on);
    PrEnableFade(*map.props, !on);
    ZnSetSuspended(*map.zones, !on);
    MapSoundEnable(*map.sound, !on, true);
}

// Takes over the file handle and closes it whether or not the load succeeds. The bytes are
// unlocked once MapDataLoad returns, so the map mustn't go on using them.
CMap* LoadFile(HFile file, const char16_t* fileName, CMsProgress& progress) {
    if (!file) return nullptr;
    const std::span<const u8> data = FileLock(file);
    CMap* map = data.empty() ? nullptr : MapDataLoad(fileName, data, progress);
    FileUnlock(file, data.data());
    HandleClose(file);
    return map;
}

bool BloatFile(u32 fileId) {
    const HFile file = FileOpenArchiveId({}, fileId, STREAM_STRIPPED, FILE_OPEN_READ);
    if (!file) return false;
    const std::span<const u8> data = FileLock(file);
    CMsProgress progress;
    const bool isOk = !data.empty() && MapBloatToArchive(fileId, data, progress);
    FileUnlock(file, data.data());
    HandleClose(file);
    return isOk;
}

CMap* MapCreateDefault(Coord2f place, CMsProgress& progress) {
    CMap* const map = MapDataCreateDefault(DEFAULT_DIMS, place, progress);
    map->isDefault = true;
    return map;
}

CMap* MapOpen(const char16_t* fileName, Coord2f place, CMsProgress& progress) {
    if (!StrCmp(fileName, u"(null)")) return MapCreateDefault(place, progress);
    const u32 fileId = ExtractArchiveFileId(fileName);
    const auto open = [&] {
        return fileId ? FileOpenArchiveId({}, fileId, STREAM_BLOATED, FILE_OPEN_READ)
                      : FileOpen(fileName, FILE_OPEN_READ);
    };
    CMap* map = LoadFile(open(), fileName, progress);
    // Only a name that gives an archive id has a stripped form to go back to; a plain path fails
    // at once. There is one retry, and only if BloatFile succeeds. LoadFile has closed the first
    // handle, so the file is opened anew.
    if (!map && fileId) {  // not expanded yet, or by an older client
        LogMsg(LOG_PERF, "Map file '%s' failed to load.  Attempting to re-bloat.",
               FileGetDisplayName(fileName).c_str());
        if (BloatFile(fileId)) map = LoadFile(open(), fileName, progress);
    }
    if (!map && !EventContextIsPlayback())
        LogMsg(LOG_ERROR, "Map '%s' failed to load", FileGetDisplayName(fileName).c_str());
    return map;
}

}  // namespace

CMap* MapGet() {
    return static_cast<CMap*>(PropGetSlot(PROP_MAP));
}

bool MapOpenOrCreate(const char16_t* fileName, Coord2f place, MsProgressCallback callback, void* user) {
    ASSERT(fileName);
    MapVisReset();
    CMsProgress progress(callback, user);
    CMap* map = MapOpen(fileName, place, progress);
    if (!map) {
        if (!EventContextIsPlayback()) LogMsg(LOG_ERROR, "Creating default map");
        progress = CMsProgress(callback, user);
        progress.Report(0);
        map = MapCreateDefault(place, progress);
    }
    // The old map goes only after the new one is complete, so during loading MapGet() still gives
    // the old one and both are in memory. The new map's lighting is applied once the old one has
    // been destroyed.
    if (CMap* old = MapGet()) {
        MapDataDestroy(old);
        MapParamsApplyLighting(map->params);
    }
    PropSetSlot(PROP_MAP, map);
    SndSetLineOfSight(IsSoundBlocked);
    // A failed load ends in the default map, so callers learn of it from MapIsDefault, not from
    // this result.
    return true;
}

void MapDestroy() {
    MapVisDebugFree();
    SndStopAll(LEAVE_FADE_MS);
    // Sound has to let go of the line of sight test before the map is destroyed, since that test
    // queries the map. This and the steps above run even if there is no map.
    SndSetLineOfSight(nullptr);
    CMap* map = MapGet();
    if (!map) return;
    MapDataDestroy(map);
    PropSetSlot(PROP_MAP, nullptr);
}

bool MapIsCreated() {
    return MapGet();
}

// Needs a map, like the id calls below: the result of MapGet() isn't checked.
bool MapIsDefault() {
    return MapGet()->isDefault;
}

void MapSetId(u32 id) {
    MapGet()->id = id;
}

u32 MapGetId() {
    return MapGet()->id;
}

void MapBeginCinematic() {
    SetCinematic(*MapGet(), true);
}

// Unlike MapBeginCinematic, this may be called after the map is gone.
void MapEndCinematic() {
    CMap* map = MapGet();
    if (!map) return;
    SetCinematic(*map, false);
    TrnSetActive(*map->terrain, true);
}

// ---- Preferences ----

void MapSetPref(u32 pref, u32 value) {
    switch (pref) {
        case MAP_PREF_VIS_DEBUG:
            s_prefs.visDebug = value;
            if (!value) MapVisDebugFree();
            break;
        case MAP_PREF_REFLECTIONS:
            TrnPrefsSetReflections(value);
            break;
        case MAP_PREF_TEX_QUALITY:
            TrnPrefsSetTexQuality(value);
            break;
        case MAP_PREF_FULL_DETAIL:
            SetFullDetail(value);
            break;
    }
}

// Reflections and texture quality are asked of the terrain code, which was given them by
// MapSetPref. Full detail has no branch here, so it can't be read back.
u32 MapGetPref(u32 pref) {
    ASSERT(pref <= MAP_PREF_TEX_QUALITY);
    return pref == MAP_PREF_VIS_DEBUG     ? s_prefs.visDebug
           : pref == MAP_PREF_REFLECTIONS ? TrnPrefsGetReflections()
                                          : TrnPrefsGetTexQuality();
}

bool MapCanUsePrograms() {
    constexpr u32 NEEDED = GR_CAPS_PIXEL_SHADER_2_0 | GR_CAPS_VERTEX_SHADER_2;
    // Compared with NEEDED and not with zero, because one of the two bits alone would otherwise
    // pass. With no device the test stops before any metric is asked for.
    return GrDeviceExists() && (GrDeviceGetMetric({}, GR_METRIC_CAPS) & NEEDED) == NEEDED &&
           GrDeviceGetMetric({}, GR_METRIC_SHADER_QUALITY);
}

void MapApplyTexturePrefs() {
    if (const CMap* map = MapGet()) TrnPrefsApply(*map->terrain);
}

// ---- The land ----

Size2f MapGetElementSize(u32 element) {
    ASSERT(element < MAP_ELEMENTS);
    return element == MAP_ELEMENT_CHUNK ? Size2f{MAP_CHUNK_DIST, MAP_CHUNK_DIST} : Size2f{XY_DIST, XY_DIST};
}

Rect4f MapGetRect() {
    return MapGet()->params.rect;
}

void MapGetMissionCamera(Coord3f* position, Coord3f* direction) {
    const CMap* map = MapGet();
    ASSERT(map);
    *position = map->mission.cameraPosition;
    *direction = map->mission.cameraDirection;
}

const MapStartPoint* MapGetStartPoint(u32 type, u32 index) {
    return MapMissionGetStartPoint(MapGet()->mission, type, index);
}

u32 MapGetStartPointCount(u32 type) {
    return MapMissionGetStartPointCount(MapGet()->mission, type);
}

HGrTextureCube MapCubeMapGetTexture(const Coord3f& position) {
    return CubeMapGetTexture(*MapGet()->cubeMaps, position);
}

HGrTextureCube MapCubeMapGetGlobal(u32 kind) {
    // Works with no map too, and then gives an empty handle; MapCubeMapGetTexture has no such
    // check.
    const CMap* map = MapGet();
    return map ? CubeMapGetGlobal(map->cubeMaps, kind) : HGrTextureCube{};
}

void MapOccludersToggleRender() {
    OccludersToggleRender();
}
