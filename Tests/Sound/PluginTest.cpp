#include "Base/OsStore.h"
#include "Base/Path.h"
#include "Sound/Artistry/ArtistryInternal.h"
#include "Sound/SndMusicInternal.h"
#include "SoundStage.h"

// The build has put a small music library into the folder Plugin beside the tests.

TEST(MusicPlugin, MakesTheMusicWhereItIsInstalled) {
    std::string registry = testing::TempDir() + "PluginXXXXXX";
    PlatRegSetFolder(PlatPathFromNative(mkdtemp(registry.data())).c_str());
    const auto setPath = [](const char16_t* folder) {
        char16_t path[PATH_CHARS];
        PathGetProgramDir(path, PATH_CHARS);
        PathJoin(path, path, folder, PATH_CHARS);
        const OsRegKey key = OsRegCreateKey(PlatRegRoot(PLAT_REG_USER), u"Software\\DirectSong");
        EXPECT_TRUE(OsRegWriteString(key, u"MusicPath", path));
        OsRegCloseKey(key);
    };
    SndPlayInfo info;
    info.flags = SND_TYPE_MUSIC;
    {
        CSoundStage stage;
        EXPECT_EQ(SndGetMusicPluginState(), u32{MUSIC_PLUGIN_NONE});
        setPath(u"Elsewhere");
    }
    {
        CSoundStage stage;
        EXPECT_EQ(SndGetMusicPluginState(), u32{MUSIC_PLUGIN_FOUND});
        setPath(u"Plugin");
    }
    {
        CSoundStage stage;
        EXPECT_EQ(SndGetMusicPluginState(), u32{MUSIC_PLUGIN_READY});
        SndSetMusicState(50, 0);
        const HMusic music = SndMusicPlay(u"C:\\None.mp3", info);
        ASSERT_TRUE(stage.WaitFor([] { return CSoundStage::Play(10).left > 0.01f; }));
        EXPECT_EQ(SndGetMusicPluginState(), u32{MUSIC_PLUGIN_PLAYING});
        const f32 half = stage.Play(100).left;
        EXPECT_TRUE(stage.WaitFor([&] { return stage.Play(100), !SndMusicIsPlaying(music); }));
        EXPECT_EQ(SndGetMusicPluginState(), u32{MUSIC_PLUGIN_READY});
        HandleClose(music);

        SndSetMusicState(25, 0);
        const HMusic quiet = SndMusicPlay(u"C:\\None.mp3", info);
        ASSERT_TRUE(stage.WaitFor([] { return CSoundStage::Play(10).left > 0.01f; }));
        EXPECT_NEAR(stage.Play(100).left / half, 0.5f, 0.01f);
        HandleClose(quiet);
    }
    PlatRegSetFolder(nullptr);
    std::filesystem::remove_all(registry);
}
