#include <cmath>

#include "Interface/Tour.h"
#include "Model/MdlInst.h"
#include "Platform/PlatAudio.h"
#include "Sound/SndMain.h"
#include "Text/ConstFile.h"
#include "View/AvChar.h"
#include "View/AvManager.h"
#include "View/AvMusic.h"

// How loud a player hears the world at the standard settings, in decibels. What he plays is rendered as it would go to
// his loudspeakers.

namespace {

constexpr u32 RATE = 44100;
enum EMap : u32 { LANDING, HOLLOW, QUAY, SALT_MINE };
constexpr u32 ALL_TYPES = (1 << SND_NUM_TYPES) - 1;

f32 ToDecibels(f64 level) {
    return static_cast<f32>(20 * std::log10(std::max(level, 1e-6)));
}

// The sliders of the options: those of these types stay where they are at first, the others are down.
void SetSliders(u32 types) {
    constexpr std::pair<u32, u32> SLIDERS[] = {{SND_TYPE_BACKGROUND, PREF_VALUE_VOL_BACKGROUND},
                                               {SND_TYPE_EFFECT, PREF_VALUE_VOL_EFFECT},
                                               {SND_TYPE_UI, PREF_VALUE_VOL_UI},
                                               {SND_TYPE_MUSIC, PREF_VALUE_VOL_MUSIC},
                                               {SND_TYPE_DIALOG, PREF_VALUE_VOL_DIALOG}};
    for (const auto& [type, value] : SLIDERS)
        SndSetTypeVolume(type, types >> type & 1 ? static_cast<f32>(PrefGetValue(value)) / 100 : 0);
}

GameStep TurnSoundOn() {
    return Do([] {
        PlatAudioSetLoopback(RATE);
        SndSetDeviceChoice(SND_DEVICE_OPENAL);
        SndLoadCategories(ConstFileName(FILE_SOUND_CATEGORIES));
        SndLoadEnvironments(ConstFileName(FILE_SOUND_ENVIRONMENTS));
        SndInit(1);
        SndSetMasterScale(static_cast<f32>(PrefGetValue(PREF_VALUE_VOL_MASTER)) / 100);
        SndSetQuality(PrefGetValue(PREF_VALUE_SOUND_QUALITY));
        SetSliders(ALL_TYPES);
    });
}

struct Loudness {
    f32 mean;
    f32 quietest;  // half second
    f32 peak;
    f32 lowPeak;  // of half a second: on a slow machine several steps fall together
};

// He listens for some seconds, once what he heard before has died away.
GameStep Listen(const char* what, u32 types, f32 seconds, std::function<void(const Loudness&)> judge) {
    constexpr u32 PART = RATE / 2;
    struct Ear {
        u32 lastMs = 0, heard = 0;
        f64 power = 0, partPower = 0, leastPart = 1e9;
        f32 partPeak = 0;
        std::vector<f32> peaks = {};
    };
    return {what, [=, ear = Ear()]() mutable {
                const u32 now = PlatTimeMs();
                if (!ear.lastMs) SetSliders(types);
                const u32 ms = ear.lastMs ? std::min(now - ear.lastMs, 200u) : 1;
                ear.lastMs = now;
                std::vector<f32> samples(RATE * ms / 1000 * 2);
                PlatAudioRender(samples);
                for (std::size_t i = 0; i + 1 < samples.size(); i += 2) {
                    if (++ear.heard <= RATE) continue;
                    const f64 power = (f64{samples[i]} * samples[i] + f64{samples[i + 1]} * samples[i + 1]) / 2;
                    ear.power += power;
                    ear.partPower += power;
                    ear.partPeak = std::max({ear.partPeak, std::abs(samples[i]), std::abs(samples[i + 1])});
                    if (ear.heard % PART) continue;
                    ear.leastPart = std::min(ear.leastPart, std::exchange(ear.partPower, 0));
                    ear.peaks.push_back(std::exchange(ear.partPeak, 0));
                }
                if (static_cast<f32>(ear.heard) < (seconds + 1) * RATE) return false;
                std::ranges::sort(ear.peaks);
                const Loudness heard{ToDecibels(std::sqrt(ear.power / (ear.heard - RATE))),
                                     ToDecibels(std::sqrt(ear.leastPart / PART)), ToDecibels(ear.peaks.back()),
                                     ToDecibels(ear.peaks[ear.peaks.size() / 4])};
                std::fprintf(stderr, "%s: %.1f dB, at least %.1f dB, peaks at %.1f dB\n", what, f64{heard.mean},
                             f64{heard.quietest}, f64{heard.peak});  // shown when the test fails
                judge(heard);
                return true;
            }};
}

constexpr f32 CLOSE = 3;
GameStep HearSurroundings() {
    return Listen("the surroundings", 1 << SND_TYPE_BACKGROUND, 4, [](const Loudness& heard) {
        EXPECT_NEAR(heard.mean, -33, CLOSE);
        EXPECT_GT(heard.quietest, -43);
    });
}
GameStep HearMusic(f32 level) {
    return Listen("the music", 1 << SND_TYPE_MUSIC, 4,
                  [=](const Loudness& heard) { EXPECT_NEAR(heard.mean, level, CLOSE); });
}
GameStep HearSteps() {
    return Listen("the steps", 1 << SND_TYPE_EFFECT, 3,
                  [=](const Loudness& heard) { EXPECT_NEAR(heard.lowPeak, -15, CLOSE); });
}
GameStep HearBlows() {
    return Listen("the blows", 1 << SND_TYPE_EFFECT, 5,
                  [](const Loudness& heard) { EXPECT_NEAR(heard.peak, -9, 4); });  // -11 alone, -6 when two fall together
}

GameStep Hold(u32 key) {
    return Do([=] { KeyOnDownEvent({key, 0, 0}); });
}

class HearingDeathTest : public InGameDeathTest {
protected:
    void PlayWithSound(u32 mapId, std::vector<GameStep> steps) {
        steps.insert(steps.begin(), {TurnSoundOn(), {"the login", CInGame::ClickPlay}, {"the way", CInGame::IsInGame}});
        Play(std::move(steps), {.mapId = mapId, .entersGame = false});
    }
};

}  // namespace

static std::string GetPlaceName(const testing::TestParamInfo<u32>& map) {
    constexpr const char* NAMES[] = {"Landing", "Meadow", "Quay"};
    return NAMES[map.param];
}

class HearingPlacesDeathTest : public HearingDeathTest, public testing::WithParamInterface<u32> {};
TEST_P(HearingPlacesDeathTest, AreAtTheirLevels) {
    PlayWithSound(GetParam(), {HearSurroundings(), HearMusic(-27), Hold('W'), HearSteps()});
}
INSTANTIATE_TEST_SUITE_P(On, HearingPlacesDeathTest, testing::Values(LANDING, HOLLOW, QUAY), GetPlaceName);

TEST_F(HearingDeathTest, TheMineIsNeverSilent) {
    PlayWithSound(SALT_MINE, {HearSurroundings()});
}

TEST_F(HearingDeathTest, GreetingsAreVoices) {
    PlayWithSound(QUAY, {Hold('W'), Listen("the greetings", 1 << SND_TYPE_DIALOG, 5,
                                           [](const Loudness& heard) { EXPECT_GT(heard.peak, -35); })});
}

TEST_F(HearingDeathTest, TheSaltFaceMovesItsMouthWhenItSpeaks) {
    PlayWithSound(QUAY, {Meet(u"SaltFace"), Until("its mouth is open", [] {
                             std::vector<f32> samples(RATE / 10);
                             PlatAudioRender(samples);
                             CAvChar* const face = ManagerFindChar(GetRealmAgent(u"SaltFace").id);
                             const auto& mouths = ModelFromHandle(face->GetModel())->m_deformers;
                             if (mouths.empty()) {  // a slow machine may have missed what it said: it says it again
                                 const Agent& speaker = GetRealmAgent(u"SaltFace");
                                 speaker.zone->SayEvent(speaker, {.event = CHAR_EVENT_GREET});
                                 return false;
                             }
                             const auto& [flags, time, sequence] = mouths[0].slot;
                             return time - sequence->start > (sequence->end - sequence->start) / 5;
                         })});
}

TEST_F(HearingDeathTest, AFightHasBlowsAndMusicOfItsOwn) {
    PlayWithSound(HOLLOW, {Press('C'), Press(KEY_SPACE),
                           Until("the fight", [] { return SndGetMusicState() == MUSIC_STATE_BATTLE; }), HearBlows(),
                           HearMusic(-23)});
}
