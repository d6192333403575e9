/*
 * Plays the sounds of emitters around the listener on two layers. Loading resolves name indices to
 * pointers into the CMapSound's own list of names. Each update calls Begin on both mixers, feeds
 * them by Add with weights that depend on distance, and ends with Apply, which alone starts sounds
 * and sets volumes. A mixer knows a sound again by its key, the emitter's index, so it plays on
 * from one update to the next.
 */
#include "Map/MapSound.h"

#include <algorithm>
#include <cmath>

#include "Map/MapFile.h"
#include "Map/MapInternal.h"

namespace {

constexpr i32 KEY_DEFAULT = -1;
constexpr u32 MAX_SOUNDS = 4;  // of a layer
constexpr u32 DISABLE_FADE_MS = 500;
constexpr u32 LEAVE_FADE_MS = 1000;

// MAP_FILE_NO_NAME is valid and gives null; false means an index beyond the list. The answer
// points into `names`, which must stay unchanged as long as it is used.
bool FindName(const MapNames& names, u16 index, const char16_t** name) {
    *name = nullptr;
    if (index == MAP_FILE_NO_NAME) return true;
    if (index >= names.size()) return false;
    *name = names[index].c_str();
    return true;
}

bool ReadEmitters(CByteReader& reader, CMapSound& sound) {
    const u32 count = reader.Read<u16>();
    if (!reader.IsOk() || reader.Left() < count * sizeof(MapFileEmitter)) return false;
    for (u32 i = 0; i < count; ++i) {
        const auto stored = reader.Read<MapFileEmitter>();
        MapSoundEmitter emitter;
        emitter.at = stored.at;
        if (!FindName(sound.names, stored.soundA, &emitter.soundA)) return false;
        if (!FindName(sound.names, stored.soundB, &emitter.soundB)) return false;
        // Radii that are zero or out of order drop the emitter without failing the load, whereas a
        // bad name index above fails it.
        if (!stored.inner || stored.inner > stored.middle || stored.middle > stored.outer) continue;
        if (!std::isfinite(emitter.at.x + emitter.at.y)) continue;
        // Multiplied as f32, since a u32 product would overflow from a radius of 65536 on.
        const auto square = [](u32 radius) { return static_cast<f32>(radius) * static_cast<f32>(radius); };
        emitter.innerSq = square(stored.inner);
        emitter.middleSq = square(stored.middle);
        emitter.outerSq = square(stored.outer);
        sound.emitters.push_back(emitter);
    }
    return true;
}

// Whether the listener hears the second emitter's own sound rather than the best so far.
bool IsBetter(const MapSoundEmitter& best, f32 bestSq, const MapSoundEmitter& other, f32 distSq) {
    // Three cases, by where the listener stands to the best so far. Beyond its middle circle,
    // another wins by having him within its own middle circle or by being no farther. Within its
    // inner circle, another must have him in its inner circle too and be no farther. In between,
    // it must have him within its middle circle, and either within the inner one or no farther. At
    // equal terms the later emitter wins.
    if (bestSq > best.middleSq) return distSq <= other.middleSq || distSq <= bestSq;
    if (bestSq <= best.innerSq) return distSq <= other.innerSq && distSq <= bestSq;
    return distSq <= other.middleSq && (distSq <= other.innerSq || distSq <= bestSq);
}

// 1 inside the inner circle, 0 outside the outer one.
f32 Fade(f32 distSq, f32 innerSq, f32 outerSq) {
    // Falls evenly with the squared distance: radii 100 and 200 give 17500 / 30000, or 0.58, at
    // 150. Callers stay within the outer circle, so equal radii end in the first case and nothing
    // is divided by zero.
    return distSq <= innerSq ? 1 : (outerSq - distSq) / (outerSq - innerSq);
}

}  // namespace

// ---- A layer ----

CMapSoundMixer::~CMapSoundMixer() {
    for (const Entry& entry : m_entries)
        if (entry.sound) HandleClose(entry.sound);
}

void CMapSoundMixer::Enable(bool enabled) {
    m_isEnabled = enabled;
    if (enabled) return;
    for (const Entry& entry : m_entries) {
        if (!entry.sound) continue;
        SndStop(entry.sound, DISABLE_FADE_MS);
        HandleClose(entry.sound);
    }
    // This also forgets which sounds failed, so they are tried again once the layer is back on.
    m_entries.clear();
}

void CMapSoundMixer::Add(i32 key, const char16_t* sound, f32 weight) {
    if (!m_isEnabled) return;
    for (Entry& entry : m_entries) {
        if (entry.key != key) continue;
        // The first feed of an update replaces the old weight, further ones add to it: 0.4 and 0.3
        // give 0.7. For a known key the name passed in is ignored, so a key must keep standing for
        // the same sound.
        entry.weight = entry.stamp == m_stamp ? entry.weight + weight : weight;
        entry.stamp = m_stamp;
        return;
    }
    m_entries.push_back({key, sound, weight, m_stamp, {}, false});
}

void CMapSoundMixer::Apply() {
    // The loudest of this update come first, what wasn't fed any more last.
    std::stable_sort(m_entries.begin(), m_entries.end(), [](const Entry& a, const Entry& b) {
        return a.stamp != b.stamp ? a.stamp > b.stamp : a.weight > b.weight;
    });
    std::size_t kept = 0;
    f32 total = 0;
    // Takes the front of the list only while it was fed in this update; `total` counts just what
    // is kept.
    while (kept < m_entries.size() && kept < MAX_SOUNDS && m_entries[kept].stamp == m_stamp)
        total += m_entries[kept++].weight;
    for (std::size_t i = kept; i < m_entries.size(); ++i) {
        if (!m_entries[i].sound) continue;
        SndStop(m_entries[i].sound, LEAVE_FADE_MS);
        HandleClose(m_entries[i].sound);
    }
    // What is cut off here is forgotten, and starts from the beginning if it comes back among the
    // loudest.
    m_entries.resize(kept);

    for (Entry& entry : m_entries) {
        if (!entry.sound && !entry.isFailed) {
            entry.sound = SndPlay(entry.name, m_soundFlags);
            // A sound that fails isn't tried at each update, but only after its entry was dropped
            // and made again.
            entry.isFailed = !entry.sound;
        }
        // Weights are scaled down only if they exceed 1 together: 1, 1 and 0.5 play at 0.4, 0.4
        // and 0.2, while a lone 0.3 stays 0.3.
        if (entry.sound) SndSetVolume(entry.sound, std::min(entry.weight / std::max(total, 1.0f), 1.0f));
    }
}

// ---- The map's sounds ----

CMapSound* MapSoundCreate() {
    return new CMapSound;
}

CMapSound* MapSoundDataImport(std::span<const u8> data, const MapNames& names) {
    CByteReader reader(data);
    if (reader.Read<u32>() != MAP_SOUND_MAGIC || reader.Read<u32>() != MAP_SOUND_VERSION) return nullptr;
    auto sound = std::make_unique<CMapSound>();
    // Copied before any name is looked up, since the emitters point into this copy.
    sound->names = names;
    // The operands read the data in its stored order, so they can't be swapped. The first failure
    // ends the reading and frees what was built.
    if (!MsChunkRead(MAP_STAGE_STRIP, reader, 0) ||
        !FindName(sound->names, reader.Read<u16>(), &sound->defaults.soundA) ||
        !FindName(sound->names, reader.Read<u16>(), &sound->defaults.soundB) ||
        !MsChunkRead(MAP_STAGE_STRIP, reader, 1) || !ReadEmitters(reader, *sound) ||
        !MsChunkRead(MAP_STAGE_STRIP, reader, MS_CHUNK_END))
        return nullptr;
    return sound.release();
}

void MapSoundDestroy(CMapSound* sound) {
    delete sound;
}

// Layer B comes first among the arguments.
void MapSoundEnable(CMapSound& sound, bool layerB, bool layerA) {
    sound.layerB.Enable(layerB);
    sound.layerA.Enable(layerA);
}

void MapSoundUpdate(CMapSound& sound, const Coord3f& listener) {
    sound.layerA.Begin();
    sound.layerB.Begin();

    f32 sum = 0;
    const MapSoundEmitter* best = nullptr;
    f32 bestSq = 0;
    for (const MapSoundEmitter& emitter : sound.emitters) {
        // Height doesn't count, only the distance over the ground.
        const Coord2f away = emitter.at - Coord2f{listener.x, listener.y};
        const f32 distSq = MathDot(away, away);
        if (distSq > emitter.outerSq) continue;
        if (emitter.soundA) {
            const f32 weight = Fade(distSq, emitter.innerSq, emitter.outerSq);
            // The index serves as key, so the list must keep its order while sounds play.
            // KEY_DEFAULT is negative and meets no index.
            sound.layerA.Add(static_cast<i32>(&emitter - sound.emitters.data()), emitter.soundA, weight);
            sum += weight;
        }
        if (emitter.soundB && (!best || IsBetter(*best, bestSq, emitter, distSq))) {
            best = &emitter;
            bestSq = distSq;
        }
    }
    // The map's own sound fills up what the emitters lack: a sum of 0.3 leaves it 0.7.
    if (sum < 1 && sound.defaults.soundA) sound.layerA.Add(KEY_DEFAULT, sound.defaults.soundA, 1 - sum);

    const char16_t* defaultB = sound.defaults.soundB;
    if (!best) {
        if (defaultB) sound.layerB.Add(KEY_DEFAULT, defaultB, 1);
    } else if (bestSq > best->middleSq) {
        // Layer B never mixes two sounds in one update. The emitter's fades from 1 at the inner
        // circle to 0 at the middle one; from there the default rises to 1 at the outer circle.
        if (defaultB) sound.layerB.Add(KEY_DEFAULT, defaultB, 1 - Fade(bestSq, best->middleSq, best->outerSq));
    } else {
        sound.layerB.Add(static_cast<i32>(best - sound.emitters.data()), best->soundB,
                         Fade(bestSq, best->innerSq, best->middleSq));
    }

    sound.layerA.Apply();
    sound.layerB.Apply();
}

// Destroying also clears map.sound, and damaged data leaves it null and makes the load fail.
const MapChunkKind g_mapSoundChunk = {
    .name = "Sound",
    .create = [](CMap& map, Size2f) { map.sound = MapSoundCreate(); },
    .destroy = [](CMap& map) { MapSoundDestroy(std::exchange(map.sound, nullptr)); },
    .load =
        [](CMap& map, const MapChunkSource& source) {
            map.sound = MapSoundDataImport(source.data, source.names);
            return map.sound != nullptr;
        },
};
