#include "Sound/SndCacheInternal.h"
#include "Sound/SndMusicInternal.h"
#include "SoundStage.h"

// What is played, what is left out, and what is kept. Most of it needs no samples, only the time that passes.

static u32 GetVoices() {
    return SndGetStat(SND_STAT_VOICES);
}

static bool IsLoaded() {
    return SndGetStat(SND_STAT_CACHE_BYTES);
}

// Each frame of the tone at ten times its bit rate: a file that is long enough to be streamed.
static std::vector<u8> MakeLongFile(u32 frames) {
    constexpr u32 FRAME = 104, BIG_FRAME = 1044;
    const std::vector<u8> tone = ReadFixture("Tone.mp3");
    std::vector<u8> file;
    while (file.size() < frames * BIG_FRAME)
        for (std::size_t at = 0; at + FRAME <= tone.size(); at += FRAME + (tone[at + 2] >> 1 & 1)) {
            const std::size_t first = file.size();
            file.insert(file.end(), tone.begin() + static_cast<std::ptrdiff_t>(at),
                        tone.begin() + static_cast<std::ptrdiff_t>(at + FRAME));
            file.resize(first + BIG_FRAME);
            file[first + 2] = static_cast<u8>((file[first + 2] & 0x0D) | 0xE0);
        }
    file.resize(frames * BIG_FRAME);
    return file;
}

// The decode thread takes its tasks in turn: when a new one is done, the older ones have had their turn, too.
static void LetStreamsRefill(const char16_t* path) {
    const HFile file = FileOpen(path, FILE_OPEN_READ);
    HDecodeTask task = SndDecodeCreate(file, 0, nullptr);
    HandleClose(file);
    SndDecodeResult result;
    while (!SndDecodePoll(&task, &result))
        PlatSleep(1);
    SndGetDevice()->ReleaseSound(result.sound);
}

TEST(SoundEngine, StreamsLongFilesToTheirEnd) {
    for (const u32 frames : {294u, 304u, 308u}) {  // the ring has 152: to its middle, its end, and just beyond
        SCOPED_TRACE(frames);
        CSoundStage stage;
        const u32 length = frames * 1152 * 10 / 441;
        const std::u16string tone = stage.Write("Tone", MakeLoop());
        const HSound sound = SndPlay(stage.Write("Long", MakeLongFile(frames)), 1);
        ASSERT_TRUE(stage.WaitFor([] { return SndGetStat(SND_STAT_STREAMS); }));
        const f32 loudness = stage.Play(1000).left;
        EXPECT_GT(loudness, 0.1f);
        for (u32 ms = 1000; ms + 1000 < length; ms += 1000) {
            LetStreamsRefill(tone.c_str());
            EXPECT_NEAR(stage.Play(1000).left, loudness, 0.02f) << ms;
            EXPECT_TRUE(SndIsPlaying(sound)) << ms;
        }
        LetStreamsRefill(tone.c_str());
        stage.Play(1100);
        for (u32 seconds = 0; seconds < 4 && SndIsPlaying(sound); ++seconds) {  // the rest of the ring
            LetStreamsRefill(tone.c_str());
            EXPECT_LT(stage.Play(1000).left, 0.01f);
        }
        EXPECT_FALSE(SndIsPlaying(sound));
        EXPECT_EQ(SndGetStat(SND_STAT_STREAMS), 0u);
        HandleClose(sound);
    }
}

TEST(SoundEngine, LimitsTheSoundsOfACategory) {
    CSoundStage stage(SND_DEVICE_MUTE);
    EXPECT_EQ(SndCategoryGetKey(u"default"), SND_CATEGORY_DEFAULT);
    EXPECT_EQ(SndCategoryGetKey(u"music"), SND_CATEGORY_MUSIC);
    SndLoadCategories(stage.Write("Categories", ToProfile(u"[default]\nMaxSounds = 3\nMinSounds = 3\nSoundType = 1\n"
                                                          u"[toolongname]\n[music]\nMute = 1\n")));
    ASSERT_EQ(stage.s_log.size(), 1u);
    EXPECT_EQ(SndCategoryGet(SND_CATEGORY_MUSIC)->m_limit, 0);
    const std::u16string path = stage.Write("Tone", MakeLoop());
    const HSound first = SndPlay(path.c_str(), 0);
    ASSERT_TRUE(stage.WaitFor(IsLoaded));
    const HSound alone = SndPlay(path.c_str(), SND_FLAG_UNIQUE);
    EXPECT_FALSE(SndIsPlaying(alone));
    HandleClose(alone);
    for (u32 i = 0; i < 5; ++i)
        SndPlay(path.c_str(), SND_FLAG_NO_HANDLE);
    EXPECT_EQ(GetVoices(), 3u);
    for (u32 i = 0; i < 5; ++i)
        stage.Advance(200);
    EXPECT_EQ(GetVoices(), 0u);
    EXPECT_FALSE(SndIsPlaying(first));
    HandleClose(first);
}

TEST(SoundEngine, TakesVoicesFromLessImportantSounds) {
    CSoundStage stage(SND_DEVICE_MUTE);
    SndLoadCategories(stage.Write("Categories", ToProfile(u"[default]\nMaxSounds = 900\nMinSounds = 900\n")));
    const std::u16string path = stage.Write("Tone", MakeLoop());
    SndPlay(path.c_str(), SND_FLAG_NO_HANDLE | 1);
    ASSERT_TRUE(stage.WaitFor(IsLoaded));
    for (u32 i = 0; i < 300; ++i)
        SndPlay(path.c_str(), SND_FLAG_NO_HANDLE | 1);
    const u32 full = GetVoices();
    EXPECT_EQ(full, 255u);
    const HSound important = SndPlay(path.c_str(), SND_FLAG_LOOPING | 1);
    EXPECT_TRUE(SndIsPlaying(important));
    EXPECT_EQ(GetVoices(), full);
    HandleClose(important);
    EXPECT_EQ(GetVoices(), full - 1);
}

TEST(SoundEngine, SoundsOnceForAllWhoWaitedForAFile) {
    CSoundStage stage(SND_DEVICE_MUTE);
    const std::u16string path = stage.Write("Tone", MakeLoop());
    for (u32 i = 0; i < 5; ++i)
        SndPlay(path.c_str(), SND_FLAG_NO_HANDLE | 1);
    ASSERT_TRUE(stage.WaitFor(IsLoaded));
    EXPECT_EQ(GetVoices(), 1u);
}

TEST(SoundEngine, TellsOfAMissingFileOnce) {
    CSoundStage stage(SND_DEVICE_MUTE);
    for (u32 i = 0; i < 3; ++i) {
        const HSound sound = SndPlay(u"C:\\No\\Such.mp3", 0);
        EXPECT_TRUE(stage.WaitFor([&] { return !SndIsPlaying(sound); }));
        HandleClose(sound);
    }
    ASSERT_EQ(stage.s_log.size(), 1u);
    EXPECT_EQ(stage.s_log[0], u"Sound 'C:\\No\\Such.mp3' not found");
}

TEST(SoundEngine, PlaysAFileThatComesLater) {
    CSoundStage stage(SND_DEVICE_MUTE);
    const std::u16string path = stage.Write("Tone", {});
    std::filesystem::remove(PlatPathToNative(path.c_str()));
    const HSound early = SndPlay(path.c_str(), 0);
    EXPECT_TRUE(stage.WaitFor([&] { return !SndIsPlaying(early); }));
    HandleClose(early);
    stage.Write("Tone", MakeLoop());
    const HSound sound = SndPlay(path.c_str(), 0);
    EXPECT_TRUE(stage.WaitFor(IsLoaded));
    EXPECT_TRUE(SndIsPlaying(sound));
    HandleClose(sound);
}

// Effects that nobody would hear aren't decoded; when they are wanted again, they are.
TEST(SoundEngine, PlaysAgainWhatWasLeftOut) {
    CSoundStage stage(SND_DEVICE_MUTE);
    const std::u16string path = stage.Write("Tone", MakeLoop());
    SndSetTypeVolume(1, 0);
    const HSound silent = SndPlay(path.c_str(), 1);
    EXPECT_TRUE(stage.WaitFor([&] { return !SndIsPlaying(silent); }));
    EXPECT_EQ(SndGetStat(SND_STAT_CACHE_BYTES), 0u);
    SndSetTypeVolume(1, 1);
    SndPlay(path.c_str(), SND_FLAG_NO_HANDLE | 1);
    EXPECT_TRUE(stage.WaitFor(IsLoaded));
    HandleClose(silent);
}

TEST(SoundEngine, GoesOnAfterARestartOfTheDevice) {
    CSoundStage stage;
    const std::u16string path = stage.Write("Tone", MakeLoop());
    const std::u16string music = stage.Write("Long", MakeLongFile(1000));
    const auto isHeard = [] { return CSoundStage::Play(20).left > 0.01f; };
    const HSound loop = SndPlay(path.c_str(), SND_FLAG_LOOPING | 1);
    ASSERT_TRUE(stage.WaitFor(isHeard));
    SndSetForceStereo(true);
    EXPECT_FALSE(SndIsOff());
    EXPECT_TRUE(stage.WaitFor(isHeard));
    EXPECT_TRUE(SndIsPlaying(loop));
    HandleClose(loop);
    EXPECT_TRUE(stage.WaitFor([&] { return !isHeard(); }));

    SndPlay(music.c_str(), SND_FLAG_NO_HANDLE | SND_TYPE_MUSIC);  // whose end nobody would notice
    EXPECT_TRUE(stage.WaitFor(isHeard));
    SndSetForceStereo(false);
    EXPECT_TRUE(stage.WaitFor(isHeard));
    EXPECT_TRUE(stage.s_log.empty());
}

TEST(SoundEngine, GoesOnWithAnotherDevice) {
    CSoundStage stage;
    const std::u16string path = stage.Write("Tone", MakeLoop());
    const auto isHeard = [] { return CSoundStage::Play(20).left > 0.01f; };
    const HSound loop = SndPlay(path.c_str(), SND_FLAG_LOOPING | 1);
    EXPECT_TRUE(stage.WaitFor(isHeard));
    PlatAudioSetLoopback(1);  // it refuses at first
    PlatAudioPullOut();
    EXPECT_TRUE(stage.WaitFor([&] { return stage.Advance(100), !stage.s_log.empty(); }));
    PlatAudioSetLoopback(CSoundStage::RATE);
    EXPECT_TRUE(stage.WaitFor(isHeard));
    HandleClose(loop);
}

TEST(SoundEngine, IsHeardOnADeviceThatComesLater) {
    CSoundStage stage;
    SndShutdown();
    PlatAudioSetLoopback(1);  // it refuses
    SndInit(1);
    const HSound loop = SndPlay(stage.Write("Tone", MakeLoop()), SND_FLAG_LOOPING | 1);
    EXPECT_TRUE(stage.WaitFor([&] { return stage.Advance(100), SndIsPlaying(loop); }));
    PlatAudioSetLoopback(CSoundStage::RATE);
    EXPECT_TRUE(stage.WaitFor([] { return CSoundStage::Play(20).left > 0.01f; }));
    HandleClose(loop);
}

TEST(SoundEngine, IsHarmlessWhileItIsOff) {
    CSoundStage stage(SND_DEVICE_NONE);
    EXPECT_TRUE(SndIsOff());
    const HSound sound = SndPlay(u"Any", SND_FLAG_LOOPING);
    EXPECT_FALSE(SndIsPlaying(sound));
    SndSetVolume(sound, 0.5f);
    EXPECT_FALSE(SndSetPosition(sound, {}));
    SndStop(sound, 500);
    SndUpdate();
    HandleClose(sound);
    EXPECT_FALSE(SndPlay(u"Any", SND_FLAG_NO_HANDLE));
    EXPECT_TRUE(stage.s_log.empty());
}

// While one piece ends, only the last of the others keeps its turn.
TEST(SoundEngine, PlaysOnePieceOfMusicAfterTheOther) {
    CSoundStage stage(SND_DEVICE_MUTE);
    const std::u16string path = stage.Write("Tone", MakeLongFile(1));
    SndPlayInfo info;
    info.flags = SND_TYPE_MUSIC | SND_FLAG_LOOPING;
    const auto play = [&] { return SndMusicPlay(path.c_str(), info); };
    const HMusic first = play();
    stage.Advance(10);
    const HMusic second = play(), third = play(), missing = SndMusicPlay(u"C:\\None.mp3", info);
    const HMusic last = play();
    EXPECT_TRUE(SndMusicIsPlaying(second));
    ASSERT_TRUE(stage.WaitFor([&] { return stage.Advance(20), !SndMusicIsPlaying(first); }));
    EXPECT_FALSE(SndMusicIsPlaying(second) || SndMusicIsPlaying(third) || SndMusicIsPlaying(missing));
    for (u32 i = 0; i < 100; ++i)
        stage.Advance(100);
    EXPECT_TRUE(SndMusicIsPlaying(last));
    SndMusicFadeOut(0);
    EXPECT_TRUE(stage.WaitFor([&] { return stage.Advance(20), !SndMusicIsPlaying(last); }));
    const HMusic stopped = play();
    SndStopAll(0);
    EXPECT_FALSE(SndMusicIsPlaying(stopped));
    HandleClose(stopped);
    for (const HMusic music : {first, second, third, missing, last})
        HandleClose(music);
}

TEST(SoundEngine, MusicThatFadesInBeginsInSilence) {
    CSoundStage stage;
    SndPlayInfo info;
    info.flags = SND_TYPE_MUSIC | SND_FLAG_VOLUME | SND_FLAG_VOLUME_ENV;
    info.volumeEnv.AddKey(SND_SILENCE, 0);
    info.volumeEnv.AddKey(0, 1000);
    const HMusic music = SndMusicPlay(stage.Write("Long", MakeLongFile(200)), info);
    ASSERT_TRUE(stage.WaitFor([] { return CSoundStage::Play(10).left > 0; }));
    EXPECT_LT(stage.Play(60).left, 0.01f);
    stage.Play(1000);
    EXPECT_GT(stage.Play(100).left, 0.1f);
    HandleClose(music);
}

// Lips move with the voice that is heard, however early it was decoded.
TEST(SoundEngine, FollowsTheLoudnessOfAVoice) {
    constexpr SndWaveFormat FORMAT{1, 1, 44100, 88200, 2, 16, 0};
    constexpr u32 BLOCK = 44;
    std::vector<u8> loud(BLOCK * 2 * 1000, 0x7F);
    CSndFilter* filter = new CSndFilter;
    filter->AddRef();
    filter->Init(FORMAT, static_cast<u32>(loud.size()));
    filter->Process(std::span(loud).first(BLOCK * 2 * 10 + 2));
    EXPECT_NEAR(filter->GetLevel(), 0.00495f, 0.00001f);  // rises evenly faster
    filter->Process(loud);
    EXPECT_EQ(filter->GetLevel(), 0.4f);
    filter->Release();

    CSoundStage stage(SND_DEVICE_MUTE);
    SndPlayInfo info;
    info.flags = SND_TYPE_DIALOG | SND_FLAG_FILTER | SND_FLAG_LOOPING;
    const HSound voice = SndStart(stage.Write("Tone", MakeLoop()), info);
    ASSERT_TRUE(stage.WaitFor(IsLoaded));
    stage.Advance(10);
    EXPECT_EQ(SndGetAmplitude(voice), 0.4f);
    HandleClose(voice);
}

// A hall goes on sounding when its sound has ended, also a distant one.
TEST(SoundEngine, EchoesInTheEnvironmentThatAScriptChose) {
    CSoundStage stage;
    const std::u16string path = stage.Write("Tone", MakeLoop());
    const auto getEcho = [&](f32 distance) {
        const HSound sound = SndPlayAt(path.c_str(), 1, {0, distance, 0}, 1000);
        EXPECT_TRUE(stage.WaitFor([] { return CSoundStage::Play(20).left > 0.001f; }));
        EXPECT_TRUE(stage.WaitFor([&] { return CSoundStage::Play(20), !SndIsPlaying(sound); }));
        HandleClose(sound);
        return stage.Play(200).left;
    };
    for (const f32 distance : {100.0f, 3000.0f}) {
        SndLoadCategories(stage.Write("Categories", ToProfile(u"[default]\nMaxSounds = 9\nEffects = 0\n")));
        const f32 echo = getEcho(distance);
        SndLoadCategories(stage.Write("Dry", ToProfile(u"[default]\nMaxSounds = 9\nEffects = -10000\n")));
        EXPECT_GT(echo, 10 * getEcho(distance)) << distance;
    }
}

TEST(SoundEngine, MufflesWhatStandsBehindAWall) {
    CSoundStage stage;
    SndSetQuality(4);
    const auto getLoudness = [&] {
        SndSetListener({}, {0, 1, 0});
        const HSound sound = SndPlayAt(stage.Write("Tone", MakeLoop()), SND_FLAG_LOOPING | 1, {0, 800, 0}, 1000);
        EXPECT_TRUE(stage.WaitFor([] { return SndSetListener({}, {0, 1, 0}), CSoundStage::Play(20).left > 0.001f; }));
        const f32 loudness = stage.Play(200).left;
        HandleClose(sound);
        stage.Play(1000);
        return loudness;
    };
    const f32 open = getLoudness();
    static u32 s_tests;
    SndSetLineOfSight([](const Coord3f&, const Coord3f&, f32* fraction) { return ++s_tests, *fraction = 0.5f, true; });
    EXPECT_LT(getLoudness() / open, 0.9f);
    EXPECT_GT(s_tests, 0u);
    SndSetLineOfSight(nullptr);
    EXPECT_NEAR(getLoudness() / open, 1, 0.02f);
}
