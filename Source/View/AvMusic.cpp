#include "View/AvMusic.h"

#include <algorithm>
#include <vector>

#include "Game/Mission/MsCli.h"
#include "Sound/SndMain.h"
#include "Text/ConstEffectWire.h"
#include "Text/ConstSound.h"
#include "View/AvChar.h"
#include "View/AvManager.h"
#include "View/AvMap.h"

namespace {

constexpr u32 VALUE_BOSS_BEATEN = 0xCCBDD8BD, VALUE_GREAT_THREAT = 0x44F40CE5;
constexpr f32 PEACE_SECONDS = 30;  // since the last blow

struct Cue {
    u32 agentId;
    u32 group;
    f32 expiry;
};
struct Music {
    f32 sinceCount = 0;  // seconds
    f32 sinceBlow = PEACE_SECONDS;
    f32 intensity = 0;  // the foes' levels against the party's
    bool isBattle = false;
    f32 cueClock = 0;
    std::vector<Cue> cues;  // the oldest first
    TArray<u32> agentIds;
};
Music& State() {
    static Music& music = *new Music;
    return music;
}

// ---- Battles ----

template <class Visit>
void ForEachLiving(u32 filter, Visit visit) {
    TArray<u32>& agentIds = State().agentIds;
    agentIds.SetCount(0);
    ManagerEnumAgents(filter | AV_FILTER_NO_DEAD, &agentIds);
    for (const u32 agentId : agentIds) {
        const CAvChar& character = *ManagerFindChar(agentId);
        visit(character, u32{character.GetShownData().level});
    }
}

// True when a boss is among the foes.
bool CountIntensity() {
    constexpr f32 NEAR = 1200, FAR = 2400;
    constexpr u32 BOSS_WEIGHT = 4, FAR_DIVISOR = 3;
    u32 strength = 0, threat = 0;
    bool hasBoss = false;
    ForEachLiving(AV_FILTER_PLAYERS | AV_FILTER_OWN | AV_FILTER_TALKERS, [&](const CAvChar& character, u32 level) {
        if (character.TestState(AV_CHAR_IN_PARTY)) strength += level;
    });
    ForEachLiving(AV_FILTER_ENEMIES, [&](const CAvChar& character, u32 level) {
        const f32 distance = AvGetCameraDistance(character.GetPosition());
        if (distance >= FAR) return;
        const bool isBoss = character.TestState(AV_CHAR_GLOWS);
        hasBoss |= isBoss;
        threat += level * (isBoss ? BOSS_WEIGHT : 1) / (distance > NEAR ? FAR_DIVISOR : 1);
    });
    State().intensity = static_cast<f32>(threat) / static_cast<f32>(std::max(strength, 1u));
    return hasBoss;
}

bool IsBattle(const Music& music) {
    constexpr f32 BEGINS = 0.5f, ENDS = 0.1f, LAST_BLOW_SECONDS = 5;
    const bool isRecent = music.sinceBlow < PEACE_SECONDS;
    if (!music.isBattle) return ManagerIsAlert() && isRecent && music.intensity >= BEGINS;
    return (ManagerIsAlert() || isRecent) && (music.intensity > ENDS || music.sinceBlow < LAST_BLOW_SECONDS);
}

void TellScripts(bool hasBoss) {
    constexpr f32 GREAT = 1.5f;
    const Music& music = State();
    if (SndGetMusicState() == (music.isBattle ? MUSIC_STATE_CALM : MUSIC_STATE_BATTLE)) {
        SndSetValue(VALUE_BOSS_BEATEN, !music.isBattle && hasBoss);
        SndSetValue(VALUE_GREAT_THREAT, !music.isBattle && music.intensity >= GREAT);
        SndSetMusicState(music.isBattle ? MUSIC_STATE_BATTLE : MUSIC_STATE_CALM, 0);
    }
    SndSetValue(MUSIC_VALUE_IN_BATTLE, music.isBattle);
}

// A script asks at the end of a piece whether to go on.
void OnPieceEnd(void*) {
    constexpr f32 NEARLY_OVER = 0.2f;
    Music& music = State();
    if (!music.isBattle || SndGetMusicState() != MUSIC_STATE_BATTLE || music.intensity > NEARLY_OVER) return;
    music.isBattle = false;
    SndSetMusicState(MUSIC_STATE_CALM, 0);
}

// ---- Dances ----

constexpr u32 NO_GROUP = ~0u;
u32 GetCueGroup(u32 sequenceKey) {
    static constexpr u32 KEYS[] = {0x363540B9, 0x303BDCAA, EMOTE_DANCE, 0x36B83630, 0x31D95054, 0xBD7C136B, 0x9D210D0E};
    const u32* const found = std::ranges::find(KEYS, sequenceKey == EMOTE_DANCE_SPECIAL ? EMOTE_DANCE : sequenceKey);
    return found == std::end(KEYS) ? NO_GROUP : static_cast<u32>(found - KEYS);
}

bool IsTrackPlaying() {
    const i32 state = SndGetMusicState();
    return state == MUSIC_STATE_TRACK || state == MUSIC_STATE_OTHER_TRACK;
}

void UpdateCues(f32 seconds) {
    constexpr u32 FIRST_DANCE_GROUP = 2;
    Music& music = State();
    if (IsTrackPlaying()) {
        music.cueClock += seconds;
        std::erase_if(music.cues, [&](const Cue& cue) { return cue.expiry <= music.cueClock; });
    } else if (std::ranges::any_of(music.cues, [](const Cue& cue) { return cue.group >= FIRST_DANCE_GROUP; })) {
        music.cues.clear();
    }
}

}  // namespace

void AvMusicStartup() {
    State() = {};
    SndRegisterCallback(OnPieceEnd, SOUND_CALL_PIECE_END, nullptr);
}

void AvMusicShutdown() {
    SndUnregisterCallback(SOUND_CALL_PIECE_END);
    State() = {};
    TellScripts(false);  // the battle stays behind with its map
}

void AvMusicUpdate(f32 seconds) {
    Music& music = State();
    bool hasBoss = false;
    music.sinceCount += seconds;
    if (AvMapGetMode() == MISSION_MAP_OUTPOST) {
        music.intensity = 0;
    } else if (music.sinceCount >= 1) {
        music.sinceCount = 0;
        hasBoss = CountIntensity();
    }
    music.sinceBlow += seconds;
    music.isBattle = IsBattle(music);
    TellScripts(hasBoss);
    UpdateCues(seconds);
}

void AvMusicResetCombat() {
    State().sinceBlow = 0;
}

void AvMusicSetTrack(u32 trackId) {
    if (trackId >= MUSIC_TRACKS) return;
    const MusicRow row = ConstMusicGet(trackId);
    SndSetMusicState(row.state, row.track);
}

void AvMusicCue(u32 agentId, const Coord3f& position, u32 sequenceKey) {
    constexpr f32 REACH = 1800, SECONDS = 12;
    constexpr u32 GROUP_CUES = 4;
    Music& music = State();
    const u32 group = GetCueGroup(sequenceKey);
    if (!IsTrackPlaying() || group == NO_GROUP || AvGetCameraDistance(position) > REACH) return;
    if (AvMusicGetCueCount(sequenceKey) == GROUP_CUES)
        music.cues.erase(std::ranges::find(music.cues, group, &Cue::group));
    AvMusicCancelCue(agentId);
    music.cues.push_back({agentId, group, music.cueClock + SECONDS});
}

void AvMusicCancelCue(u32 agentId) {
    std::erase_if(State().cues, [&](const Cue& cue) { return cue.agentId == agentId; });
}

u32 AvMusicGetCueCount(u32 sequenceKey) {
    return static_cast<u32>(std::ranges::count(State().cues, GetCueGroup(sequenceKey), &Cue::group));
}
