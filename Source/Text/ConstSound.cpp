#include "Text/ConstSound.h"

#include "Base/Assert.h"

u32 ConstSoundGetHitFile(u32 soundClass, u32 material) {
    if (soundClass == SOUND_CLASS_BODY || soundClass >= SOUND_CLASS_FIRST_SPELL) return 0;
    if (material & (SOUND_MATERIAL_MAIL | SOUND_MATERIAL_PLATE | SOUND_MATERIAL_STONE)) return FILE_SOUND_CLASH;
    if (material & (SOUND_MATERIAL_BONE | SOUND_MATERIAL_SHELL | SOUND_MATERIAL_WOOD)) return FILE_SOUND_KNOCK;
    return soundClass == SOUND_CLASS_HAMMER || soundClass == SOUND_CLASS_BOW ? FILE_SOUND_BLOW : FILE_SOUND_CUT;
}

// Track 0 gives the music back to the map; the others are pieces that a server asks for.
MusicRow ConstMusicGet(u32 trackId) {
    ASSERT(trackId < MUSIC_TRACKS);
    return {trackId ? 1 : 0, static_cast<i32>(trackId)};
}
