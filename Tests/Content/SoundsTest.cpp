#include <gtest/gtest.h>

#include <cstring>
#include <fstream>
#include <set>

#include "Base/Riff.h"
#include "Content/World.h"
#include "Pack/Pack.h"
#include "Pack/Sound/Script.h"
#include "Pack/Sound/Sounds.h"
#include "Platform/PlatBase.h"
#include "Sound/Mp3/Mp3Api.h"
#include "Sound/SoundStage.h"
#include "Text/ConstSound.h"

namespace fs = std::filesystem;

// What the client hears begins and ends where the sound did, and sounds like it.
TEST(PackSounds, ComeBackAsTheyWere) {
    std::string name = testing::TempDir() + "PackSoundsXXXXXX";
    const fs::path folder = mkdtemp(name.data());
    fs::create_directories(folder / "Sounds");
    std::ofstream(folder / "Sounds/Sounds.txt") << "chime = 5 6\nchyme = 7\ntick = x\n";
    PackBegin(folder);
    PackSounds();
    const PackFiles& files = PackRun();
    fs::remove_all(folder);
    EXPECT_EQ(PackGetErrors().size(), 2u);
    ASSERT_TRUE(files.contains(5));
    const PackData& file = files.at(5).at(0);
    EXPECT_EQ(files.at(6).at(0), file);

    constexpr u32 HEADER_BYTES = 11;
    u32 skippedAtStart, skippedAtEnd;
    std::memcpy(&skippedAtStart, &file[3], 4);
    std::memcpy(&skippedAtEnd, &file[7], 4);
    Mp3Startup();
    const Mp3Handle mp = Mp3Create();
    ASSERT_TRUE(Mp3Open(mp.get(), std::span(file).subspan(HEADER_BYTES), nullptr));
    std::vector<i16> samples;
    u8 frame[MP3_MAX_FRAME_BYTES];
    for (std::span<u8> room; room = frame, Mp3Read(mp.get(), &room) == MP3_FRAME;) {
        const i16* first = reinterpret_cast<const i16*>(frame);
        samples.insert(samples.end(), first, first + (sizeof frame - room.size()) / 2);
    }
    const Wave wave = SoundFind("chime")().left;
    ASSERT_EQ(samples.size(), skippedAtStart + wave.size() + skippedAtEnd);
    f64 signal = 0, noise = 0;
    for (std::size_t i = 0; i < wave.size(); ++i) {
        const f32 sample = samples[skippedAtStart + i] / 32767.0f;
        signal += f64{wave[i]} * wave[i];
        noise += f64{sample - wave[i]} * (sample - wave[i]);
    }
    EXPECT_LT(noise, signal / 100);
}

// The player's sliders and the echoes of places change something only if scripts choose them.
TEST_F(SampleWorld, HasSoundsOfAllKindsAndAllEchoes) {
    std::set<i32> kinds, echoes;
    for (u32 fileId = FILE_SOUNDS; fileId < FILE_SOUNDS + 1000; ++fileId) {
        const HFile file = FileOpenArchiveId({}, fileId, 0, FILE_OPEN_READ);
        if (!file) continue;
        const std::span<const u8> data = FileLock(file);
        if (RiffGetType(data) == RIFF_TYPE_SOUND) {
            const HRiff riff = RiffOpen(0, data);
            CByteReader code(RiffChunkLock(riff, SND_SCRIPT_CHUNK_CODE));
            for (i32 top = 0; code.Left();) {
                const u8 op = code.Read<u8>();
                if (op == SND_OP_PUSH) top = code.Read<i32>();
                if (op <= SND_OP_SET) code.Read<u8>();
                if (op >= SND_OP_JUMP_IF_ZERO && op <= SND_OP_JUMP) code.Read<u16>();
                if (op == SND_OP_CATEGORY) kinds.insert(top);
                if (op == SND_OP_ENVIRONMENT) echoes.insert(top);
            }
            RiffChunkUnlock(riff, SND_SCRIPT_CHUNK_CODE);
            HandleClose(riff);
        }
        FileUnlock(file, data.data());
        HandleClose(file);
    }
    for (const char16_t* kind : {u"ambient", u"steps", u"combat", u"speech"})
        EXPECT_TRUE(kinds.contains(SoundCategory(kind))) << PlatPathToNative(kind);
    EXPECT_EQ(echoes, (std::set<i32>{0, 1, 2, 3}));  // of Content/Settings/SoundEnvironments.txt
}

// A blow lingers longer in the mine than in the meadow.
TEST(PackSounds, EchoAsTheirPlaceDoes) {
    constexpr u32 PLACE_MEADOW = FILE_SOUNDS + 50, PLACE_MINE = FILE_SOUNDS + 54;
    CSoundStage stage;
    char16_t path[PATH_CHARS];
    PathGetProgramDir(path, PATH_CHARS);
    PathJoin(path, path, u"Qz.snapshot", PATH_CHARS);
    const HArchive archive = FileOpenArchive(path, FILE_OPEN_READ | FILE_OPEN_SHARED_READ);
    FileSetDefaultArchive(archive);
    SndLoadCategories(ConstFileName(FILE_SOUND_CATEGORIES));
    SndLoadEnvironments(ConstFileName(FILE_SOUND_ENVIRONMENTS));
    SndSetTypeVolume(SND_TYPE_BACKGROUND, 0);
    const auto getEcho = [&](u32 place) {
        const HSound surroundings = SndPlay(ConstFileName(place), 0);
        EXPECT_TRUE(stage.WaitFor([] { return SndGetStat(SND_STAT_VOICES) == 2; }));
        SndSetListener({}, {0, 1, 0});
        stage.Play(500);
        SndPlayAt(ConstFileName(FILE_SOUND_CUT), SND_TYPE_EFFECT | SND_FLAG_NO_HANDLE, {0, 100, 0}, 0);
        EXPECT_TRUE(stage.WaitFor([&] { return stage.Play(10).left > 0.01f; }));  // the blow itself
        stage.Play(600);
        const CSoundStage::Loudness echo = stage.Play(500);
        EXPECT_LT(echo.right, 3 * echo.left);  // all around
        HandleClose(surroundings);
        stage.Play(4000);
        return echo.left;
    };
    const f32 meadow = getEcho(PLACE_MEADOW);
    EXPECT_GT(meadow, 1e-5f);
    EXPECT_GT(getEcho(PLACE_MINE), 4 * meadow);
    SndShutdown();
    HandleClose(archive);
}
