#include "Settings/Pref.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <functional>
#include <random>
#include <string>
#include <vector>

#include "Base/File.h"
#include "Base/Io.h"
#include "Base/Time.h"
#include "Event/Event.h"
#include "Event/ProgramRun.h"
#include "Graphics/GrDevice.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatTime.h"
#include "Settings/PrefInternal.h"
#include "Text/ConstKey.h"

namespace {

using Blob = std::vector<u8>;
using Step = std::function<void()>;

std::vector<Step> s_steps;
std::vector<std::string> s_log;
std::vector<Blob> s_sent;

void Log(const char* what, u32 pref, u32 value) {
    s_log.push_back(what + std::to_string(pref) + "=" + std::to_string(value));
}

void OnFrame(const EventInfo&, const void*) {
    static std::size_t s_step = 0;
    if (s_step == s_steps.size()) return EventQuit();
    s_steps[s_step++]();
    TimeAdvanceContextClock(60000);
}

// Preferences are there once in a process, so each run of the program gets one of its own. The folder with its data
// archive stays from run to run.
class PrefTest : public testing::Test {
protected:
    PrefTest() {
        std::string name = testing::TempDir() + "PrefXXXXXX";
        m_archive = std::string(mkdtemp(name.data())) + "/test.dat";
    }
    ~PrefTest() override { std::filesystem::remove_all(std::filesystem::path(m_archive).parent_path()); }

    // The steps are a minute of the game's time apart.
    void Run(std::vector<Step> steps, const std::u16string& prefsFile = {}) {
        EXPECT_RUN(RunHere(std::move(steps), prefsFile));
    }

private:
    void RunHere(std::vector<Step> steps, const std::u16string& prefsFile) {
        const HArchive archive =
            FileOpenArchive(PlatPathFromNative(m_archive).c_str(), FILE_OPEN_READ | FILE_OPEN_WRITE);
        FileSetDefaultArchive(archive);
        if (!prefsFile.empty()) {
            const HFile file = FileOpenId(3, FILE_OPEN_WRITE);
            FileWrite(file, {reinterpret_cast<const u8*>(prefsFile.data()), prefsFile.size() * sizeof(char16_t)});
            HandleClose(file);
        }
        PrefStartup();
        g_prefHooks.enumChanged = [](u32 pref, u32 index) { Log("enum ", pref, index); };
        g_prefHooks.flagChanged = [](u32 pref, u32 value) { Log("flag ", pref, value); };
        g_prefHooks.valueSet = [](u32 pref, u32 value) { Log("value ", pref, value); };
        g_prefHooks.windowChanged = [](u32 pref, const PrefWindow& window) { Log("window ", pref, window.flags); };
        g_prefHooks.sendAccount = [](std::span<const u8> blob) { s_sent.emplace_back(blob.begin(), blob.end()); };
        s_steps = std::move(steps);
        EventContextCreate(
            [](const EventInfo&, const void*) {
                EventRegisterHandler(EVENT_FRAME, OnFrame, 0);
                EventRegisterHandler(
                    EVENT_QUIT, [](const EventInfo&, const void*) { PrefFlushLocal(); }, 0);
            },
            {}, nullptr);
        IoWaitForExit();
        HandleClose(archive);
        while (IoPerfGet(IOPERF_FILES))  // the last changes are written in the background
            PlatSleep(1);
    }

    std::string m_archive;
};

Blob Write(u32 location) {
    TArray<u8> blob;
    PrefBlobWrite(location, blob);
    return {blob.begin(), blob.end()};
}

}  // namespace

TEST_F(PrefTest, ChangesAreAnnouncedOnceAndWrittenTogether) {
    Run({[] {
             EXPECT_TRUE(PrefGetFlag(PREF_FLAG_VERTICAL_SYNC));
             PrefSetFlag(PREF_FLAG_VERTICAL_SYNC, 5);  // as true as before
             PrefSetFlag(PREF_FLAG_VERTICAL_SYNC, 0);
             PrefSetEnum(PREF_ENUM_UI_SCALE, static_cast<u32>(-1));
             PrefSetEnum(PREF_ENUM_FPS_LIMIT, 9);  // there is no such limit, and the first is set already
             PrefSetValue(PREF_VALUE_CAMERA_FOV, 120);
             PrefSetValue(PREF_VALUE_SKILL_LIST_SORT_METHOD, 3);
             PrefSetString(PREF_STRING_EMAIL, u"me@example.org");
             PrefSetWindowVisible(7, false);
             const std::vector<std::string> expected{"flag 65=0", "enum 6=0", "value 36=50", "value 17=3",
                                                     "window 7=2"};
             EXPECT_EQ(s_log, expected);
             EXPECT_TRUE(s_sent.empty());
         },
         [] { EXPECT_EQ(s_sent.size(), 1u); },
         [] {
             EXPECT_EQ(s_sent.size(), 1u);
             PrefSetValue(PREF_VALUE_VOL_MUSIC, 40);  // written at the end of the program
         }});
    Run({[] {
        EXPECT_FALSE(PrefGetFlag(PREF_FLAG_VERTICAL_SYNC));
        EXPECT_EQ(PrefGetEnum(PREF_ENUM_UI_SCALE), static_cast<u32>(-1));
        EXPECT_EQ(PrefGetValue(PREF_VALUE_CAMERA_FOV), 50u);
        EXPECT_EQ(PrefGetValue(PREF_VALUE_VOL_MUSIC), 40u);
        EXPECT_EQ(PrefGetString(PREF_STRING_EMAIL), std::u16string(u"me@example.org"));
        EXPECT_EQ(PrefGetValue(PREF_VALUE_SKILL_LIST_SORT_METHOD), 0u);  // the account's
    }});
}

TEST_F(PrefTest, ADamagedFileCostsTheDamagedValuesOnly) {
    Run({[] {
            EXPECT_EQ(PrefGetValue(PREF_VALUE_VOL_MUSIC), 40u);
            EXPECT_EQ(PrefGetValue(PREF_VALUE_VOL_EFFECT), 75u);
            EXPECT_EQ(PrefGetEnum(PREF_ENUM_SHADER_QUALITY), 3u);
            EXPECT_EQ(PrefGetEnum(PREF_ENUM_MULTI_SAMPLE), 4u);
            EXPECT_EQ(PrefGetValue(PREF_VALUE_MOBILE_UI_SCALE), 2u);
            EXPECT_EQ(PrefGetValue(PREF_VALUE_SCREEN_SIZE_X), 640u);
            EXPECT_FALSE(PrefGetFlag(PREF_FLAG_VERTICAL_SYNC));
        }},
        u"\uFEFFx=1\r\n[Prefs]\r\nVolMusic=40\r\nVolEffect=loud\r\nShaderQuality=4\r\nMultiSample=4\r\n"
        u"MobileUiScale=77\r\nScreenSizeX=3\r\n=\r\n\x01\xFFFF,,,\r\nVerticalSync=0\r\n[");
    Run({[] { EXPECT_EQ(PrefGetValue(PREF_VALUE_VOL_MUSIC), 75u); }}, u"not a profile");
}

TEST_F(PrefTest, ServersKeepWhatDiffersFromTheDefaults) {
    Run({[] {
        u32 keys[KEYS];
        std::ranges::copy(PrefGetKeys(), keys);
        keys[KEY_TAB] = CONST_KEY_CHAT;
        PrefSetKeys(keys);
        PrefSetString(PREF_STRING_SLOT_ORDER, std::u16string(255, u'\x8001').c_str());
        PrefSetFlag(PREF_FLAG_HIDE_ACCOUNT_NAME, 1);  // not the account's
        PrefSetFlag(PREF_FLAG_COMPASS_LOCK, 1);
        PrefSetValue(PREF_VALUE_SKILL_LIST_SORT_METHOD, 3);
        PrefSetValue(PREF_VALUE_VOTE, 0xFFFFFFFF);
        PrefSetWindowVisible(30, false);
        PrefSetWindowVisible(60, true);  // one that is closed by default
        const std::vector<PrefWindow> windows{
            {PREF_WINDOW_VISIBLE | PREF_WINDOW_LEFT | PREF_WINDOW_TOP, 10, 20, 110, 220},
            {PREF_WINDOW_RIGHT | PREF_WINDOW_BOTTOM | PREF_WINDOW_MAXIMIZED, 900, 500, 100, 40},
            {PREF_WINDOW_VISIBLE, 100, -127, 50, 300},
            {PREF_WINDOW_LEFT | PREF_WINDOW_RIGHT, 20, 0, 5, 0},
        };
        for (u32 i = 0; i < windows.size(); ++i)
            PrefSetWindow(i, windows[i]);

        const Blob blob = Write(PREF_LOCATION_ACCT);
        PrefResetLogin();
        EXPECT_TRUE(PrefIsWindowDefault(0));
        EXPECT_TRUE(PrefGetFlag(PREF_FLAG_HIDE_ACCOUNT_NAME));
        PrefLoadAccount(blob);
        EXPECT_EQ(PrefGetKeys()[KEY_TAB], u32{CONST_KEY_CHAT});
        EXPECT_EQ(std::u16string(PrefGetString(PREF_STRING_SLOT_ORDER)).size(), 254u);
        EXPECT_TRUE(PrefGetFlag(PREF_FLAG_COMPASS_LOCK));
        EXPECT_EQ(PrefGetValue(PREF_VALUE_SKILL_LIST_SORT_METHOD), 3u);
        EXPECT_EQ(PrefGetValue(PREF_VALUE_VOTE), 0xFFFFFFFF);
        for (u32 i = 0; i < windows.size(); ++i)
            EXPECT_TRUE(PrefWindowEqual(PrefGetWindow(i), windows[i])) << i;
        EXPECT_EQ(PrefGetWindow(30).flags, u32{PREF_WINDOW_DEFAULT});  // hidden, not moved
        EXPECT_EQ(PrefGetWindow(60).flags, u32{PREF_WINDOW_DEFAULT | PREF_WINDOW_VISIBLE});
        EXPECT_LE(blob.size(), PREF_ACCOUNT_BYTES);
        EXPECT_LE(Write(PREF_LOCATION_CHAR).size(), PREF_CHARACTER_BYTES);

        // A hidden window at its default place: one byte of flags, and two short pairs of zeros.
        PrefResetLogin();
        PrefSetWindowVisible(30, false);
        const Blob hidden = Write(PREF_LOCATION_ACCT);
        EXPECT_EQ(Blob(hidden.end() - 5, hidden.end()), (Blob{0x60, 0, 0, 0, 0}));
    }});
}

TEST_F(PrefTest, DamagedBlobsAreReadAsFarAsTheyMakeSense) {
    Run({[] {
        PrefSetFlag(PREF_FLAG_COMPASS_LOCK, 1);
        for (u32 i = 0; i < PREF_WINDOWS; ++i)
            PrefSetWindow(i, {PREF_WINDOW_LEFT, static_cast<f32>(i), 0, 500, 0});
        const Blob blob = Write(PREF_LOCATION_ACCT);
        PrefResetLogin();
        Blob unknown = blob;  // a record of a later build between the others
        const Blob record{'z', 5, 0, 1, 2, 3, 4, 5};
        unknown.insert(unknown.begin() + 2, record.begin(), record.end());
        PrefLoadAccount(unknown);
        EXPECT_TRUE(PrefGetFlag(PREF_FLAG_COMPASS_LOCK));
        EXPECT_EQ(PrefGetWindow(72).left, 72);
        PrefLoadAccount(Blob{8, 0, 'K', 10, 0, 2, 0, 'W', 0, 0, 16, 'S', 0, CONST_KEY_RUN, 0});
        EXPECT_EQ(PrefGetKeys()['W'], u32{CONST_KEY_FORWARD});  // the page of the keys couldn't name the other one
        EXPECT_EQ(PrefGetKeys()['S'], u32{CONST_KEY_RUN});

        std::minstd_rand random;
        for (std::size_t bytes = 0; bytes < blob.size(); ++bytes)
            PrefLoadAccount({blob.data(), bytes});
        for (u32 version : {1, 2, 3, 4, 8}) {
            for (u32 i = 0; i < 2000; ++i) {
                Blob damaged = blob;
                damaged[0] = static_cast<u8>(version);
                for (u32 changes = 0; changes < 4; ++changes)
                    damaged[2 + random() % (damaged.size() - 2)] = static_cast<u8>(random());
                PrefLoadAccount(damaged);
                PrefLoadCharacter(damaged);
            }
        }
    }});
}

TEST_F(PrefTest, OlderBlobsAreConverted) {
    Run({[] {
        // Flag 22 has the key 5, flag 2 the key 17; window 7 has the key 0.
        PrefLoadAccount(Blob{1, 0, 'f', 0x20, 0});
        EXPECT_TRUE(PrefGetFlag(22));
        EXPECT_TRUE(PrefGetFlag(48));  // the character's flag with the key 6 stays
        PrefLoadAccount(Blob{3, 0, 'f', 1, 0x20, 0, 'k', 1, KEY_TAB, CONST_KEY_CHAT, 'w', 1, 1, 0x61, 7, 9, 0, 0});
        EXPECT_FALSE(PrefGetFlag(22));
        EXPECT_EQ(PrefGetKeys()[KEY_TAB], u32{CONST_KEY_CHAT});
        EXPECT_EQ(PrefGetWindow(7).left, 7);
        PrefLoadAccount(Blob{5, 0});  // since then the window looks different
        EXPECT_TRUE(PrefIsWindowDefault(7));
        PrefLoadAccount(Blob{9, 0, 'f', 3, 0, 1, 0x20, 0x20});
        EXPECT_FALSE(PrefGetFlag(22));

        // The character's weapon sets 2 to 4 have the keys 11 to 13, the flag 49 the key 7.
        PrefLoadCharacter(Blob{4, 0, 'f', 0x80, 0, 0x80, 0, 'k', 1, 2, 3, 'w', 1, 1, 0x61, 7, 9, 0, 0});
        EXPECT_TRUE(PrefGetFlag(49));
        PrefLoadCharacter(Blob{1, 0, 0});  // which nobody reads any more: as one who has never played
        EXPECT_FALSE(PrefGetFlag(49));
    }});
}

TEST_F(PrefTest, TheInterfaceKeepsTheRanges) {
    EXPECT_EXIT((PrefStartup(), PrefSetValue(PREF_VALUE_VOL_MUSIC, 101)), ::testing::ExitedWithCode(1),
                "clampedValue == clientValue");
    EXPECT_EXIT(PrefGetFlag(0), ::testing::ExitedWithCode(1), "s_initialized");
}

TEST(PrefGraphics, SuitWhatTheCardCan) {
    constexpr u32 simple = GR_CAPS_HARDWARE_TRANSFORM,
                  shaders = simple | GR_CAPS_PIXEL_SHADER_1_1 | GR_CAPS_VERTEX_SHADER_2;
    constexpr u32 all = shaders | GR_CAPS_PIXEL_SHADER_3_0 | GR_CAPS_DEPTH_TEXTURES;
    const struct {
        u32 caps, megabytes, family, family2;
        u32 reflections, shadows, terrain, lod;
        bool post, advanced, filtering;
    } rows[] = {
        {0, 0, 1, 1, 0, 1, 1, 2, false, false, false},       {simple, 16, 1, 1, 0, 1, 2, 1, false, false, false},
        {shaders, 64, 1, 1, 2, 2, 3, 0, true, false, false}, {all, 512, 2, 2, 3, 2, 3, 0, true, true, true},
        {all, 512, 0, 0, 1, 1, 1, 0, false, false, false},
    };
    for (const auto& row : rows) {
        const PrefGraphics graphics = PrefChooseGraphics(row.caps, row.megabytes << 20, row.family, row.family2);
        EXPECT_EQ(graphics.reflections, row.reflections);
        EXPECT_EQ(graphics.shadowQuality, row.shadows);
        EXPECT_EQ(graphics.terrainQuality, row.terrain);
        EXPECT_EQ(graphics.textureLod, row.lod);
        EXPECT_EQ(graphics.hasPostProcess, row.post);
        EXPECT_EQ(graphics.hasAdvancedPostProcess, row.advanced);
        EXPECT_EQ(graphics.isFilteringForced, row.filtering);
    }
}
