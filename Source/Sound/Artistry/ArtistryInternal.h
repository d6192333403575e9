#pragma once
#include <span>

#include "Base/Types.h"

struct SndMusicRequest;
struct SndWaveFormat;

// A music library that the player may have installed. Where the registry names its folder, it makes the
// music in place of the game's files. It plays one stream at a time; calls for an older one answer 0.

enum EMusicPluginState : u32 {
    MUSIC_PLUGIN_NONE = 0,
    MUSIC_PLUGIN_FOUND = 1,  // but it can't be used
    MUSIC_PLUGIN_READY = 2,
    MUSIC_PLUGIN_PLAYING = 3,
};
u32 MusicPluginGetState();

bool MusicPluginStartup();
void MusicPluginShutdown();
u32 MusicPluginStart(const SndMusicRequest& request);  // the stream, or 0
void MusicPluginStop(u32 stream);
bool MusicPluginGetFormat(u32 stream, SndWaveFormat* format);
u32 MusicPluginGetData(u32 stream, std::span<u8> dest);  // answers the bytes written; fewer only at the end
i32 MusicPluginGetVolume(u32 stream);
