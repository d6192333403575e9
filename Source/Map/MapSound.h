#pragma once
#include <span>
#include <vector>

#include "Map/MapTypes.h"
#include "Sound/SndMain.h"

// The sounds of places: streams, mills, birds. Layer A mixes all emitters around the listener, layer B plays the one
// that he is closest to. Where emitters don't reach, the sounds of the whole map fill in.

struct MapSoundEmitter {
    const char16_t* soundA = nullptr;  // of CMapSound::names, or null
    const char16_t* soundB = nullptr;
    Coord2f at;
    f32 innerSq = 0, middleSq = 0, outerSq = 0;  // squared radii
};

class CMapSoundMixer {
public:
    explicit CMapSoundMixer(u32 soundFlags) : m_soundFlags(soundFlags) {}
    ~CMapSoundMixer();
    void Enable(bool enabled);  // off: its sounds fade out and are forgotten

    void Begin() { ++m_stamp; }
    void Add(i32 key, const char16_t* sound, f32 weight);
    void Apply();  // starts, fades and stops

    struct Entry {
        i32 key;
        const char16_t* name;
        f32 weight;
        u32 stamp;
        HSound sound;
        bool isFailed;
    };
    std::span<const Entry> Entries() const { return m_entries; }

private:
    u32 m_soundFlags;
    bool m_isEnabled = true;
    u32 m_stamp = 0;
    std::vector<Entry> m_entries;
};

struct CMapSound {
    MapNames names;
    MapSoundEmitter defaults;  // only its sounds count
    std::vector<MapSoundEmitter> emitters;
    CMapSoundMixer layerA{0};
    CMapSoundMixer layerB{SND_TYPE_MUSIC};
};

CMapSound* MapSoundCreate();
CMapSound* MapSoundDataImport(std::span<const u8> data, const MapNames& names);  // null: damaged
void MapSoundDestroy(CMapSound* sound);
void MapSoundEnable(CMapSound& sound, bool layerB, bool layerA);
void MapSoundUpdate(CMapSound& sound, const Coord3f& listener);
