#pragma once
#include "Base/Coord.h"

// Tells the scripts of the music how the fight around the player stands, and remembers who dances.

enum EAvMusicState : i32 {  // of the sound engine
    MUSIC_STATE_CALM = 0,
    MUSIC_STATE_TRACK = 1,
    MUSIC_STATE_BATTLE = 2,
    MUSIC_STATE_OTHER_TRACK = 3,
};
constexpr u32 MUSIC_VALUE_IN_BATTLE = 0x8F249BB0;

void AvMusicStartup();
void AvMusicShutdown();
void AvMusicUpdate(f32 seconds);

void AvMusicResetCombat();          // a blow has fallen between the party and somebody else
void AvMusicSetTrack(u32 trackId);  // unknown ones are ignored

// Those who dance near the camera while a track plays, for twelve seconds each.
void AvMusicCue(u32 agentId, const Coord3f& position, u32 sequenceKey);
void AvMusicCancelCue(u32 agentId);
u32 AvMusicGetCueCount(u32 sequenceKey);
