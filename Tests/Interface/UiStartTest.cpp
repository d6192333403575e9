/*
 * Runs the interface without a display and checks it step by step. A test hands its steps to Run,
 * which stores them in s_steps and starts RunHere; there the archive, the preferences and the
 * event loop are set up, and OnFrame calls the current step once a frame until it returns true.
 * After the last step, or when its patience ends, it asks for the quit that shuts the interface
 * down. The last test needs no steps and asks for screenshot paths directly.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <vector>

#include "Base/File.h"
#include "Base/Io.h"
#include "Base/Path.h"
#include "Download/DnApi.h"
#include "Event/Event.h"
#include "Event/ProgramRun.h"
#include "Frame/Controls/CtlBtn.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Frame/FrKey.h"
#include "Game/UiMsg.h"
#include "Interface/FrameClock.h"
#include "Net/NetEvent.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatTime.h"
#include "Screens/UiContext.h"
#include "Screens/UiRoot.h"
#include "Screens/UiScreen.h"
#include "Settings/Pref.h"
#include "Setup/InInstall.h"
#include "Text/ConstFile.h"
#include "Text/TextApi.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiDistrictCounts.h"
#include "Ui/Core/UiError.h"
#include "Ui/Core/UiLanguage.h"
#include "Ui/Core/UiScreens.h"

namespace {

namespace fs = std::filesystem;
using Step = std::function<bool()>;  // again and again until it is true

std::vector<Step> s_steps;

void OnFrame(const EventInfo&, const void*) {
    constexpr u32 PATIENCE_MS = 60000;
    // Neither s_step nor s_start is ever reset, so another list of steps needs a process of its
    // own.
    static std::size_t s_step = 0;
    static const u32 s_start = PlatTimeMs();
    CFrameClock::OnFrame();
    if (s_step == s_steps.size()) return EventQuit();
    // At most one step ends in a frame, so what it has started gets a turn of the event loop
    // before the next step looks at it.
    if (s_steps[s_step]()) ++s_step;
    // Counts from the first frame and for all steps together, not for each.
    if (PlatTimeMs() - s_start < PATIENCE_MS) return;
    ADD_FAILURE() << "step " << s_step << " has no end";
    EventQuit();
}

// The whole interface with an empty data archive, in a home of its own and without a display.
class UiStartDeathTest : public testing::Test {
protected:
    static void SetUpTestSuite() {
        const char* texts[IN_STRS];
        std::ranges::fill(texts, "Ostrevale");
        InInstallInit(texts);
    }
    void SetUp() override {
        std::string name = testing::TempDir() + "UiXXXXXX";
        // mkdtemp writes the final name over the X's, so it needs a buffer it may change.
        m_home = mkdtemp(name.data());
        setenv("HOME", m_home.c_str(), 1);
        setenv("XDG_RUNTIME_DIR", m_home.c_str(), 1);
        // If set, the two XDG folders would go before HOME, and files could land outside the
        // folder that TearDown removes.
        for (const char* variable : {"DISPLAY", "XDG_CONFIG_HOME", "XDG_DATA_HOME"})
            unsetenv(variable);
    }
    void TearDown() override { fs::remove_all(m_home); }

    void Run(std::vector<Step> steps) {
        s_steps = std::move(steps);
        EXPECT_RUN(RunHere());
    }
    fs::path Screens() const { return m_home / "Documents/Ostrevale/Screens"; }

private:
    void RunHere() {
        const std::u16string path = PlatPathFromNative((m_home / "test.dat").c_str());
        FileSetDefaultArchive(FileOpenArchive(path.c_str(), FILE_OPEN_READ | FILE_OPEN_WRITE));
        DownloadSetEnabled(false);
        PrefStartup();
        EventContextCreate(
            [](const EventInfo&, const void*) {
                ASSERT_TRUE(UiInitialize({}));
                UiScreenSetProc(UI_SCREEN_LOGIN, nullptr);  // it would take the keys
                UiCreateRoot();
                FrameSetRect(FrameGetChild(FRAME_ROOT, 0), {}, {800, 600});  // there is no form to say it
                EventRegisterHandler(EVENT_FRAME, OnFrame, -1);
                EventRegisterHandler(
                    EVENT_QUIT, [](const EventInfo&, const void*) { UiShutdown(); }, 0);
            },
            {}, nullptr);
        IoWaitForExit();
    }

    fs::path m_home;
};

void Press(u32 key, u32 modifiers = 0) {
    KeyOnDownEvent({key, 0, modifiers});
    KeyOnUpEvent({key, 0, modifiers});
}

// A file of the sample world has come into the data archive.
void Fetch(u32 fileId) {
    char16_t path[PATH_CHARS];
    PathGetProgramDir(path, PATH_CHARS);
    PathJoin(path, path, u"Qz.snapshot", PATH_CHARS);
    const HArchive world = FileOpenArchive(path, FILE_OPEN_READ | FILE_OPEN_SHARED_READ);
    // The file keeps its id: it is read from the sample world and written under the same number to
    // the default archive set in RunHere.
    const HFile from = FileOpenArchiveId(world, fileId, 0, FILE_OPEN_READ), to = FileOpenId(fileId, FILE_OPEN_WRITE);
    const std::span<const u8> data = FileLock(from);
    EXPECT_TRUE(!data.empty() && FileWrite(to, data));
    // The data are lent by the lock, so they have to be written before this.
    FileUnlock(from, data.data());
    HandleClose(to);
    HandleClose(from);
    HandleClose(world);
}

}  // namespace

TEST_F(UiStartDeathTest, TakesScreenshots) {
    std::vector<Step> steps{[] { return EventGetClientSize().x && UiGetState() == UI_STATE_PREGAME_NONE; }};
    for (const char* name : {"qz001.jpg", "qz002.jpg"}) {
        steps.push_back([] {
            Press(KEY_PRINT_SCREEN);
            FrameCreate(FRAME_ROOT, FRAME_STYLE_POPUP | FRAME_STYLE_MODAL, 1, nullptr);  // doesn't stop the next one
            return true;
        });
        // The second key press waits for this, so that the first file is there and the next number
        // is 002.
        steps.push_back([path = Screens() / name] { return fs::exists(path); });
    }
    Run(steps);
    for (const char* name : {"qz001.jpg", "qz002.jpg"}) {
        std::ifstream file(Screens() / name, std::ios::binary);
        // get() returns an int and gives -1 at the end, so a missing or empty file fails here
        // instead of passing for 0xFF.
        EXPECT_EQ(file.get(), 0xFF) << name;  // the mark of a JPEG
        EXPECT_EQ(file.get(), 0xD8) << name;
    }
}

TEST_F(UiStartDeathTest, SpeaksTheLanguageOfThePlayer) {
    Run({[] {
        u32 refusal;
        EXPECT_TRUE(UiLanguageSet(LANG_GERMAN, LANGUAGE_USE_TEXT));
        EXPECT_EQ(PrefGetValue(PREF_VALUE_LANGUAGE), LANG_GERMAN);
        // Only the language on show turns English. The chosen one stays German in the preference
        // and in UiLanguageGetCurrent, and UiLanguageRestore goes back to it.
        UiLanguageShowAlternate();
        EXPECT_EQ(TextGetLanguage(), LANG_ENGLISH);
        EXPECT_EQ(UiLanguageGet(LANGUAGE_USE_TEXT), LANG_ENGLISH);
        EXPECT_EQ(UiLanguageGetCurrent(LANGUAGE_USE_TEXT), LANG_GERMAN);
        EXPECT_EQ(PrefGetValue(PREF_VALUE_LANGUAGE), LANG_GERMAN);
        UiLanguageRestore();
        EXPECT_EQ(TextGetLanguage(), LANG_GERMAN);

        for (const u32 language : {LANG_FRENCH, LANG_CHINESE_SIMPLIFIED, LANG_POLISH}) {  // nobody has written in them
            for (const u32 use : {LANGUAGE_USE_TEXT, LANGUAGE_USE_AUDIO}) {
                EXPECT_FALSE(UiLanguageSet(language, use, &refusal));
                EXPECT_EQ(refusal, LANGUAGE_REFUSAL_NOT_USABLE);
            }
        }
        EXPECT_EQ(TextGetLanguage(), LANG_GERMAN);
        return true;
    }});
}

TEST_F(UiStartDeathTest, ShowsEnglishTextsUntilTheOthersHaveCome) {
    // A text file holds TEXT_STRINGS_PER_FILE strings, so the division gives the file with this
    // text, under the same index in both languages.
    constexpr u32 TEXT_OPTIONS = 1345, INDEX = TEXT_OPTIONS / TEXT_STRINGS_PER_FILE;
    static FrameId s_window;
    const auto says = [](std::u16string_view title) { return [=] { return FrameGetTitle(s_window) == title; }; };
    Run({[] {
             // Only the English file is there when German is applied, so the title has to come in
             // English first.
             Fetch(ConstFileText(LANG_ENGLISH, INDEX));
             UiLanguageApply(LANG_GERMAN, LANGUAGE_USE_TEXT);
             s_window = FrameCreate(FRAME_ROOT, FRAME_STYLE_POPUP, 1, nullptr);
             FrameSetTitle(s_window, TextEncodeId(TEXT_OPTIONS));
             return true;
         },
         says(u"Options"),
         [] {
             // Nobody sets the title again: the window must follow by itself once the German file
             // is there.
             Fetch(ConstFileText(LANG_GERMAN, INDEX));
             return true;
         },
         says(u"Optionen")});
}

TEST_F(UiStartDeathTest, OpensTheMenuAndTheOptionsWithTheirKeys) {
    static const auto child = [](i32 code) { return FrameGetChild(FrameGetChild(FRAME_ROOT, 0), code); };
    constexpr u32 KEY_F10 = KEY_F1 + 9;
    Run({
        [] { return EventGetClientSize().x != 0; },
        [] {
            Press(KEY_F10);
            return child(UI_ROOT_GAME_MENU) != 0;
        },
        [] {
            Press('O');  // the menu shuts out what lies below it
            EXPECT_FALSE(child(UI_ROOT_OPTIONS));
            Press(KEY_ESCAPE);
            return !child(UI_ROOT_GAME_MENU);
        },
        [] {
            // The keys toggle, so the second press brings the frames back before the options are
            // tried.
            Press('H', EVENT_MODIFIER_CTRL | EVENT_MODIFIER_SHIFT);
            EXPECT_FALSE(FrameAreCachedFramesShown());
            Press('H', EVENT_MODIFIER_CTRL | EVENT_MODIFIER_SHIFT);
            EXPECT_TRUE(FrameAreCachedFramesShown());
            Press('O');
            EXPECT_TRUE(child(UI_ROOT_OPTIONS));
            Press('O');
            EXPECT_FALSE(child(UI_ROOT_OPTIONS));
            return true;
        },
    });
}

TEST_F(UiStartDeathTest, AsksBeforeItOpensAWebPage) {
    // Static, because a frame procedure is a plain function pointer and its lambda can't capture;
    // the same goes for s_told below.
    static std::string s_declined;
    Run({[] {
        const FrameId rootId = FrameGetChild(FRAME_ROOT, 0);
        const FrameId id = FrameCreate(FRAME_ROOT, 0, 1, [](const FrameHdr* hdr, const void* msg, void*) -> u32 {
            if (hdr->msgId == UI_MSG_URL_DECLINED) s_declined = static_cast<const char*>(msg);
            return 0;
        });
        FrameSubscribeMsg(id, UI_MSG_URL_DECLINED);
        PrefSetFlag(PREF_FLAG_WARN_ON_URL_LAUNCH_WIKI, 1);
        UiOpenUrlText("https://a.example");
        UiOpenUrlWide(u"https://wiki.example/\u00DC");  // takes the place of the first question
        // Both questions share one box, and declining it reports the second address only.
        const FrameId boxId = FrameGetChild(rootId, UI_ROOT_URL_CONFIRM);
        CtlBtnClick(FrameGetChild(boxId, DLG_MSG_CHILD_BTN_2));
        // The wide address comes back as UTF-8: U+00DC has become the two bytes C3 9C.
        EXPECT_EQ(s_declined, "https://wiki.example/\xC3\x9C");
        EXPECT_FALSE(FrameGetChild(rootId, UI_ROOT_URL_CONFIRM));
        return true;
    }});
}

TEST_F(UiStartDeathTest, SaysWhatWentWrong) {
    // Makes coded text comparable: the id of a string, then its coded parameters in brackets, its
    // plain ones in quotes and its first number after a #. So 1323#1 is string 1323 with the
    // number 1.
    static const auto ids = [](const char16_t* codedText) {  // of the strings, those of parameters in brackets
        const std::function<std::string(std::u16string_view)> read = [&read](std::u16string_view text) {
            std::string result;
            // TextReadCoded moves text on past what it has read. The reset to {} keeps the
            // parameters of one string from showing up in the next.
            for (CodedString string; TextReadCoded(&text, &string); string = {}) {
                result += (result.empty() ? "" : " ") + std::to_string(string.stringId);
                for (u32 place = 0; place < TEXT_PLACES; ++place) {
                    // given has one bit for each kind and place of a parameter. Coded ones may
                    // hold parameters themselves, so they are read by the same function.
                    if (string.given >> (TEXT_CODED1 + place) & 1) result += "(" + read(string.texts[place]) + ")";
                    if (string.given >> (TEXT_STR1 + place) & 1)
                        result += "'" + std::string(string.texts[place].begin(), string.texts[place].end()) + "'";
                }
                if (string.given >> TEXT_NUM1 & 1) result += "#" + std::to_string(string.numbers[0]);
            }
            return result;
        };
        return read(codedText);
    };
    Run({[] {
        u32 code;
        ExeAddress address;
        EXPECT_TRUE(ExeAddrFromString(&address, u"10.0.0.1:80", 0));
        // The event matters as well as the code: 29 gives 1274 with the name after a renaming, but
        // 1272 after a deletion. A long suspension is told in hours, 525540 / 60 = 8759, and a
        // single minute more switches to 1315, which has no number.
        const struct {
            u32 netEvent;
            UiNetError error;
            const char* text;
        } cases[] = {
            {NET_EVENT_LOGIN, {.code = 21, .name = u"me@a.example"}, "1277'me@a.example'"},
            {NET_EVENT_LOGIN, {.code = 21, .diagnostics = {-1, 65535, 2, 7}}, "1277'' 8'\n\n[-1:65535:2:7]'"},
            {NET_EVENT_LOGIN, {.code = 5, .address = &address}, "1241(1258)'10.0.0.1:80'"},
            {NET_EVENT_LOGIN, {.code = 8, .address = &address, .territory = 2}, "1296(2578)'10.0.0.1:80'(17)"},
            {NET_EVENT_LOGIN, {.code = 45}, "1271"},
            {NET_EVENT_LOGIN, {.code = 45, .suspensionMinutes = 1}, "1323#1"},
            {NET_EVENT_LOGIN, {.code = 45, .suspensionMinutes = 525540, .suspensionReason = 4}, "1322#8759"},
            {NET_EVENT_LOGIN, {.code = 45, .suspensionMinutes = 525541, .suspensionReason = 4}, "1315"},
            {NET_EVENT_CHARACTER_RENAMED, {.code = 29, .name = u"Ann"}, "1274'Ann'"},
            {NET_EVENT_CHARACTER_DELETED, {.code = 29, .name = u"Ann"}, "1272"},
            {NET_EVENT_SHOP_STARTED, {.code = 175, .portalCode = 1001}, "1272"},
        };
        for (const auto& row : cases)
            EXPECT_EQ(ids(UiErrorGetText(row.netEvent, row.error, &code)), row.text);
        // Still the code of the last row, where the error and the portal code are joined: 175 *
        // 10000 + 1001 = 1751001.
        EXPECT_EQ(code, 1751001u);
        PrefSetFlag(PREF_FLAG_HIDE_ACCOUNT_NAME, 1);
        // Eight stars stand for a name of twelve characters, so its length stays hidden too.
        EXPECT_EQ(ids(UiErrorGetText(NET_EVENT_LOGIN, cases[0].error, &code)), "1277'********'");
        return true;
    }});
}

TEST_F(UiStartDeathTest, TellsItsFramesOfNewPreferences) {
    static u32 s_told;
    Run({[] {
        const FrameId id = FrameCreate(FRAME_ROOT, 0, 1, [](const FrameHdr* hdr, const void* msg, void*) -> u32 {
            if (hdr->msgId == UI_MSG_PREF_FLAG_CHANGED) s_told = *static_cast<const u32*>(msg);
            return 0;
        });
        FrameSubscribeMsg(id, UI_MSG_PREF_FLAG_CHANGED);
        // Flips the flag whatever it was, so that it does change. s_told is checked right after,
        // so the frames must hear of it within this call and not a frame later.
        PrefSetFlag(PREF_FLAG_CHAT_TIMESTAMPS, !PrefGetFlag(PREF_FLAG_CHAT_TIMESTAMPS));
        EXPECT_EQ(s_told, PREF_FLAG_CHAT_TIMESTAMPS);
        return true;
    }});
}

TEST_F(UiStartDeathTest, CountsDistrictsOnceInAWhile) {
    Run({[] {
             EXPECT_EQ(DistrictCountsGetStatus(1, TERRITORY_EUROPE), DISTRICT_COUNTS_NONE);
             DistrictCountsRequest(1, TERRITORY_EUROPE);
             EXPECT_EQ(DistrictCountsGetStatus(1, TERRITORY_EUROPE), DISTRICT_COUNTS_FRESH);
             // strange answers a question nobody has asked, for 2 and territory 0, and must not be
             // kept.
             const NetDistrictCounts strange{NET_SUCCESS, 2, 0, {}}, reply{NET_SUCCESS, 1, TERRITORY_EUROPE, {3}};
             // The posted replies are looked for in the next step, when the event loop has had its
             // turn.
             EventPost(EventContextGetActive(), 0, NET_EVENT_DISTRICT_COUNTS, &strange, sizeof strange);
             EventPost(EventContextGetActive(), 0, NET_EVENT_DISTRICT_COUNTS, &reply, sizeof reply);
             return true;
         },
         [] {
             EXPECT_EQ(DistrictCountsGet(1, TERRITORY_EUROPE, 0), 3u);
             EXPECT_EQ(DistrictCountsGetStatus(2, 0), DISTRICT_COUNTS_NONE);
             // The same login key keeps the counts, while a new one drops them.
             UiContextReset(UiContextGet().loginKey);
             EXPECT_EQ(DistrictCountsGetStatus(1, TERRITORY_EUROPE), DISTRICT_COUNTS_FRESH);
             UiContextReset({{1}});
             EXPECT_EQ(DistrictCountsGetStatus(1, TERRITORY_EUROPE), DISTRICT_COUNTS_NONE);
             return true;
         }});
}

TEST_F(UiStartDeathTest, NumbersScreenshots) {
    // The next number is one above the highest in use, whether jpg or bmp: 001, 002 and 010 lead
    // to 011 and leave the gap open, and a name without a number is passed over. After 999 the
    // first free number from 001 on is taken, so a 001 that is there leads to 002.
    const struct {
        std::vector<std::string> files;
        const char16_t* next;
    } cases[] = {
        {{"qz001.jpg", "qz002.bmp", "qz010.jpg", "qzabc.jpg"}, u"qz011.jpg"},
        {{"qz999.jpg"}, u"qz001.jpg"},
        {{"qz999.jpg", "qz001.bmp"}, u"qz002.jpg"},
        {{}, u"qz001.jpg"},
    };
    char16_t path[PATH_CHARS];
    for (const auto& row : cases) {
        fs::remove_all(Screens());
        fs::create_directories(Screens());
        for (const std::string& name : row.files)
            std::ofstream(Screens() / name) << "x";
        ASSERT_TRUE(UiScreenMakePath(PATH_CHARS, path));
        EXPECT_EQ(std::u16string(PathGetFileName(path)), row.next);
    }
    // With 001 to 999 all taken no name is left, and the call has to fail rather than give one
    // that is in use.
    for (int number = 1; number < 1000; ++number) {
        char name[24];
        std::snprintf(name, sizeof name, "qz%03d.jpg", number);
        std::ofstream(Screens() / name) << "x";
    }
    EXPECT_FALSE(UiScreenMakePath(PATH_CHARS, path));
}
