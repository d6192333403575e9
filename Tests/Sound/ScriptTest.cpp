#include "Base/Riff.h"
#include "Sound/SndScriptOp.h"
#include "SoundStage.h"

// Sound scripts leave what they find in global values of the game.

namespace {

constexpr i32 RESULT = 77;

class CScript {
public:
    CScript& Push(i32 value) {
        m_code.push_back(2);
        for (u32 shift = 0; shift < 32; shift += 8)
            m_code.push_back(static_cast<u8>(static_cast<u32>(value) >> shift));
        return *this;
    }
    CScript& Op(std::initializer_list<u8> ops) {
        m_code.insert(m_code.end(), ops);
        return *this;
    }
    CScript& Keep(i32 key = RESULT) { return Push(key).Op({46}); }  // the top of the stack

    std::vector<u8> GetFile(std::u16string_view names = {}) const {
        const HRiff riff = RiffCreate(RIFF_TYPE_SOUND);
        RiffChunkLockWrite(riff, 1).Assign(reinterpret_cast<const u8*>(names.data()),
                                           static_cast<u32>(names.size() * 2));
        RiffChunkUnlockWrite(riff, 1);
        RiffChunkLockWrite(riff, 2).Assign(m_code);
        RiffChunkUnlockWrite(riff, 2);
        TArray<u8> file;
        RiffSerialize(riff, &file);
        HandleClose(riff);
        return {file.begin(), file.end()};
    }

private:
    std::vector<u8> m_code;
};

}  // namespace

TEST(SoundScript, Calculates) {
    CSoundStage stage(SND_DEVICE_MUTE);
    const struct {
        const char* what;
        CScript script;
        i32 result;
    } CASES[] = {
        {"sums", CScript().Push(7).Push(5).Op({4}).Push(20).Op({5}).Keep(), -8},
        {"comparisons", CScript().Push(-3).Push(2).Op({6}).Keep(), 1},
        {"registers", CScript().Push(9).Op({1, 5, 3, 0, 5}).Keep(), 9},
        {"registers that don't exist", CScript().Push(9).Op({1, 200, 3, 0, 0}).Keep(), 9},
        {"jumps", CScript().Push(0).Op({7, 13, 0}).Push(1).Push(2).Keep(), 2},
        {"an empty stack", CScript().Op({3, 3, 4, 5}).Push(6).Keep(), 6},
        {"random numbers but one", CScript().Push(5).Push(4).Push(5).Op({39}).Keep(), 4},
        {"local values", CScript().Push(11).Push(1).Op({44}).Push(1).Op({45}).Keep(), 11},
        {"an end in the middle of an instruction", CScript().Push(3).Keep().Op({2, 0, 0}), 3},
        {"no instruction", CScript().Push(4).Keep().Op({48}).Push(5).Keep(), 4},
        {"a loop without end", CScript().Push(8).Keep().Op({9, 11, 0}), 8},
    };
    for (const auto& test : CASES) {
        SndSetValue(RESULT, -1);
        const HSound sound = SndPlay(stage.Write(test.what, test.script.GetFile()), 0);
        EXPECT_TRUE(stage.WaitFor([&] { return !SndIsPlaying(sound); })) << test.what;
        EXPECT_EQ(SndGetValue(RESULT), test.result) << test.what;
        HandleClose(sound);
    }
}

TEST(SoundScript, MayPlayItself) {  // a little at a time
    CSoundStage stage(SND_DEVICE_MUTE);
    const HSound sound = SndPlay(stage.Write("Echo", CScript().Push(0).Op({13}).GetFile({u"Echo\0", 5})), 0);
    EXPECT_TRUE(stage.WaitFor([] { return SndGetStat(SND_STAT_SCRIPTS) > 3; }));
    HandleClose(sound);
    EXPECT_EQ(SndGetStat(SND_STAT_SCRIPTS), 0u);
}

TEST(SoundScript, PlaysWaitsAndEndsWithItsHandle) {
    CSoundStage stage(SND_DEVICE_MUTE);
    stage.Write("Tone", MakeLoop());
    // A looping sound at half volume for a second, then one that ends by itself.
    const CScript script = CScript()
                               .Push(0)
                               .Op({19})
                               .Push(50)
                               .Op({15})
                               .Push(1)
                               .Op({13})
                               .Push(1000)
                               .Op({11})
                               .Push(1)
                               .Keep()
                               .Push(1)
                               .Op({13, 27})
                               .Push(2)
                               .Keep();
    const char16_t* path = stage.Write("Script", script.GetFile({u"Missing\0Tone\0", 13}));
    HSound sound = SndPlay(path, 0);
    const auto isHeard = [] { return SndGetStat(SND_STAT_VOICES) == 1; };
    ASSERT_TRUE(stage.WaitFor(isHeard));
    EXPECT_EQ(SndGetStat(SND_STAT_SCRIPTS), 1u);
    EXPECT_EQ(SndGetValue(RESULT), 0);
    stage.Advance(1000);
    EXPECT_EQ(SndGetValue(RESULT), 1);
    EXPECT_EQ(SndGetStat(SND_STAT_VOICES), 2u);
    SndStop(sound, 0);
    EXPECT_EQ(SndGetStat(SND_STAT_VOICES), 0u);
    HandleClose(sound);

    sound = SndPlay(path, 0);
    ASSERT_TRUE(stage.WaitFor(isHeard));
    HandleClose(sound);
    EXPECT_EQ(SndGetStat(SND_STAT_VOICES), 0u);
}

// Callers can't know whether a file that is still being read is a script.
TEST(SoundScript, GetsValuesThatCameBeforeIt) {
    CSoundStage stage(SND_DEVICE_MUTE);
    const HSound script = SndPlay(stage.Write("Script", CScript().Push(4).Op({45}).Keep().GetFile()), 0);
    const HSound tone = SndPlay(stage.Write("Tone", MakeLoop()), SND_FLAG_LOOPING);
    for (const HSound sound : {script, tone})
        SndSetSoundValue(sound, 4, 42);
    EXPECT_TRUE(stage.WaitFor([&] { return !SndIsPlaying(script) && SndGetStat(SND_STAT_CACHE_BYTES) > 10'000; }));
    EXPECT_EQ(SndGetValue(RESULT), 42);
    SndSetSoundValue(tone, 4, 43);
    HandleClose(script);
    HandleClose(tone);
}

TEST(SoundScript, EndsWithAHandleThatWasClosedBeforeItCame) {
    CSoundStage stage(SND_DEVICE_MUTE);
    const std::u16string closed = stage.Write("Closed", CScript().Push(1).Keep(1).GetFile());
    const std::u16string detached = stage.Write("Detached", CScript().Push(1).Keep(2).GetFile());
    HandleClose(SndPlay(closed.c_str(), 0));
    const HSound sound = SndPlay(detached.c_str(), 0);
    SndDetach(sound);
    HandleClose(sound);
    EXPECT_TRUE(stage.WaitFor([] { return SndGetValue(2); }));
    EXPECT_EQ(SndGetValue(1), 0);
}

TEST(SoundScript, BeginsAgainWhenTheDeviceDoes) {
    CSoundStage stage(SND_DEVICE_MUTE);
    stage.Write("Tone", MakeLoop());
    const CScript script =
        CScript().Push(0).Op({SND_OP_DURATION}).Push(0).Op({SND_OP_PLAY}).Push(300'000).Op({SND_OP_WAIT});
    const auto write = [&](const char* name, std::u16string_view played) -> std::u16string {
        return stage.Write(name, script.GetFile(played));
    };
    const std::u16string inner = write("Inner", {u"Tone", 5});
    const std::u16string outer = write("Outer", {u"Inner", 6});
    const HSound sounds[] = {SndPlay(outer.c_str(), 0), SndPlay(outer.c_str(), 0), SndPlay(inner.c_str(), 0)};
    const auto areAllHeard = [] { return SndGetStat(SND_STAT_SCRIPTS) == 5 && SndGetStat(SND_STAT_VOICES) == 3; };
    ASSERT_TRUE(stage.WaitFor(areAllHeard));
    SndSetForceStereo(true);
    EXPECT_TRUE(stage.WaitFor(areAllHeard));
    for (const HSound sound : sounds)
        HandleClose(sound);
}

// What a script calls may end the sound that it belongs to.
TEST(SoundScript, OutlivesItsOwnSound) {
    CSoundStage stage(SND_DEVICE_MUTE);
    static HSound s_sound;
    constexpr u32 KEY = 5;
    bool isCalled = false;
    const SndCallback end = [](void* called) {
        HandleClose(s_sound);
        *static_cast<bool*>(called) = true;
    };
    SndRegisterCallback(end, KEY, &isCalled);
    s_sound = SndPlay(stage.Write("Script", CScript().Push(KEY).Op({37}).Push(3).Keep().GetFile()), 0);
    EXPECT_TRUE(stage.WaitFor([&] { return isCalled; }));
    EXPECT_EQ(SndGetValue(RESULT), 0);
    EXPECT_EQ(SndGetStat(SND_STAT_SCRIPTS), 0u);
}

// The game runs faster than the world's sounds come back: no step may be too small to be heard.
TEST(SoundScript, MayMuffleTheWorldForAWhile) {
    CSoundStage stage;
    const auto listen = [] { return SndSetListener({}, {0, 1, 0}), CSoundStage::Play(100).left; };
    const HSound sound = SndPlayAt(stage.Write("Tone", MakeLoop()), SND_FLAG_LOOPING | 1, {0, 200, 0}, 1000);
    ASSERT_TRUE(stage.WaitFor([&] { return listen() > 0.1f; }));
    CSoundStage::Play(1000);  // newer mixers begin softly
    const f32 open = listen();
    for (const i32 percent : {0, 100}) {
        const CScript script = CScript().Push(100).Push(percent).Op({SND_OP_FADE_DIRECT});
        const HSound fade = SndPlay(stage.Write(percent ? "Open" : "Muffle", script.GetFile()), 0);
        EXPECT_TRUE(stage.WaitFor([&] { return !SndIsPlaying(fade); }));
        HandleClose(fade);
        CSoundStage::Play(3000);
        EXPECT_NEAR(listen() / open, static_cast<f32>(percent) / 100, 0.05f) << percent;
    }
    HandleClose(sound);
}
