/*
 * Runs the program as a process through the turns of its life: a first start with nothing but the
 * server, its end by signal, window or loss of the screen, a crash, the change to another version,
 * an installer beside a game and missing drivers. The tests reach it from outside, by options,
 * environment, signals and xdotool, and judge it by exit status, log, files and windows. Those
 * that skip the download first put the composite data into Qz.snapshot.
 */
#include <optional>

#include "Base/Prop.h"
#include "Client/Program.h"
#include "Download/DnManifest.h"
#include "Platform/PlatWindowFind.h"
#include "Platform/XServer.h"

TEST_F(Program, StartsFromNothingAndRecordsNoPassword) {
    m_realm.isCutting = true;
    m_realm.Start();
    const std::string recording = "-record=" + (m_home / "run.rec").native();
    const pid_t process = Start({recording, "-email=me@example.org", "-password=Open-Sesame-7"});
    EXPECT_TRUE(WaitUntil([this] { return HasLogged("progress: complete"); })) << ReadText(m_home / "Qz.log");
    usleep(100'000);  // some ticks of the game
    EXPECT_EQ(End(process), 0);
    // Shows that the run did meet cuts; without this the test would also pass if there were none.
    EXPECT_GT(m_realm.cuts, 0u);
    for (const u32 fileId : ConstManifestGet(0))
        EXPECT_TRUE(CTestArchive(m_folder.In("Qz.dat")).Has(fileId));

    // Puts a zero byte behind each character, so that "me" becomes 'm', 0, 'e', 0. That is how
    // ASCII looks in UTF-16 with the low byte first.
    const auto widen = [](std::string_view text) {
        std::string wide;
        for (const char c : text)
            wide += {c, '\0'};
        return wide;
    };
    const std::string recorded = ReadText(m_home / "run.rec");
    // Finding the address proves that the recording holds text in this form, so that not finding
    // the password below means something.
    EXPECT_NE(recorded.find(widen("me@example.org")), recorded.npos);
    for (const char* file : {"run.rec", "Qz.log", "Qz.dat"}) {
        const std::string content = ReadText(m_home / file);
        EXPECT_EQ(content.find(widen("Sesame")), content.npos) << file;
        EXPECT_EQ(content.find("Sesame"), content.npos) << file;
    }

    // The same run again, without a server. It ends by itself.
    m_realm.Stop();
    EXPECT_EQ(End(Start({"-playback=" + (m_home / "run.rec").native()}), 0), 0) << ReadText(m_home / "Qz.log");
}

TEST_F(Program, EndsWithItsWindowAndWithTheScreen) {
    CTestArchive(m_folder.In("Qz.snapshot")).Write(FILE_COMPOSITE_DATA, 0, NO_RACES);
    for (const bool isScreenGoing : {false, true}) {
        // An optional, so that the screen can go while the program still runs.
        std::optional<CXServer> screen(std::in_place);
        const pid_t process = Start({"-nodownload", "-windowed"});
        EXPECT_TRUE(WaitUntil([] { return PlatWindowActivate(u"Halcyra", u"Ostrevale Vessary"); }));
        if (isScreenGoing)
            screen.reset();
        else
            EXPECT_EQ(std::system("xdotool search --name 'Ostrevale Vessary' windowclose %@"), 0);
        // No signal is sent: the program has to notice by itself and exit with code 0.
        EXPECT_EQ(End(process, 0), 0);
    }
    for (const fs::directory_entry& file : fs::recursive_directory_iterator(m_home))
        EXPECT_NE(file.path().filename(), "Halcyra.log") << ReadText(file.path());
}

TEST_F(Program, ANewStartBringsTheReportOfACrashForward) {
    CTestArchive(m_folder.In("Qz.snapshot")).Write(FILE_COMPOSITE_DATA, 0, NO_RACES);
    const CXServer screen;
    const pid_t crashed = Start({"-nodownload", "-windowed"});
    EXPECT_TRUE(WaitUntil([] { return PlatWindowActivate(u"Halcyra", u"Ostrevale Vessary"); }));
    kill(crashed, SIGSEGV);
    // Writes down the process of the last window that the search lists. If it lists none the file
    // is empty and atoi makes 0 of it, hence the check of front below.
    const std::string find = "xdotool search --onlyvisible --name 'Ostrevale Vessary' getwindowpid %@ | tail -n 1 > " +
                             (m_home / "front").native();
    const auto isReportInFront = [&] {
        EXPECT_EQ(std::system(find.c_str()), 0);
        const int front = std::atoi(ReadText(m_home / "front").c_str());
        return front && front != crashed;
    };
    EXPECT_TRUE(WaitUntil(isReportInFront));
    // The second start must end by itself and leave the report's window in front. The crashed
    // process still exists beside the report, which makes two.
    EXPECT_EQ(End(Start({"-nodownload"}), 0), 0);
    EXPECT_TRUE(isReportInFront());
    EXPECT_EQ(Find().size(), 2u);
    // Kills and reaps the child; the report is left to the destructor of the fixture.
    End(crashed, SIGKILL);
}

TEST_F(Program, BecomesTheVersionThatTheServerWants) {
    // Another version is this one with another number, which stands somewhere in its code.
    constexpr u32 NEXT_PROGRAM = FILE_PROGRAM + 1;
    // Takes the number by reference because the view points at its bytes; those of a copy would be
    // gone on return.
    const auto bytesOf = [](const u32& number) { return std::string_view(reinterpret_cast<const char*>(&number), 4); };
    const fs::path next = m_home / "next";
    ASSERT_EQ(std::system(("strip -o " + next.native() + " " + (m_home / "Qz").native()).c_str()), 0);
    std::string image = ReadText(next);
    // The search goes on from the same place, as the bytes there have just been replaced and can't
    // match again.
    for (std::size_t at = 0; (at = image.find(bytesOf(FILE_PROGRAM), at)) != image.npos;)
        image.replace(at, 4, bytesOf(NEXT_PROGRAM));
    const std::span<const u8> bytes(reinterpret_cast<const u8*>(image.data()), image.size());
    m_realm.files.SetProgram(NEXT_PROGRAM, ProductGetBuild(), bytes, {});
    m_realm.Start();

    // The successor is no child of the test, so from here on it is followed by the log, the files
    // and Find.
    EXPECT_EQ(End(Start({}), 0), 0);  // it ends to make way
    EXPECT_TRUE(WaitUntil([&] { return HasLogged("progress: complete") && ReadText(m_home / "Qz") == image; }));
    EXPECT_TRUE(WaitUntil([this] { return !fs::exists(m_home / "Qz.tmp"); }));
    for (const pid_t process : Find())
        kill(process, SIGTERM);
    EXPECT_TRUE(WaitUntil([this] { return Find().empty(); }));
}

// The folder of a game came here from another machine, where nothing tells that it is installed.
TEST_F(Program, InstallerLeavesAGameThatLiesBesideIt) {
    CTestArchive(m_folder.In("Qz.dat")).Write(FILE_MANIFESTS, 0, MakeNoise(1, 1000));
    m_realm.Start();
    const CXServer screen;
    // Goes around Start, which would add -nopatchui.
    const std::string start = (m_home / "Qz").native() + " -authsrv=127.0.0.1:" + std::to_string(m_realm.GetPort());
    ASSERT_EQ(std::system((start + " &").c_str()), 0);
    EXPECT_TRUE(WaitUntil([] { return PlatWindowActivate(u"Halcyra", u"Ostrevale Vessary"); }));
    EXPECT_EQ(std::system("xdotool search --name 'Ostrevale Vessary' windowclose %@"), 0);
    EXPECT_TRUE(WaitUntil([this] { return Find().empty(); }));
    EXPECT_TRUE(fs::exists(m_home / "Qz.dat"));
}

TEST_F(Program, SaysThatItNeedsADriver) {
    CTestArchive(m_folder.In("Qz.snapshot")).Write(FILE_COMPOSITE_DATA, 0, NO_RACES);
    const CXServer screen;
    constexpr const char* DRIVERS[][2] = {{"__EGL_VENDOR_LIBRARY_FILENAMES", "/dev/null"},  // none
                                          {"MESA_GLES_VERSION_OVERRIDE", "2.0"}};           // an old one
    for (const auto& [name, value] : DRIVERS) {
        setenv(name, value, 1);
        const pid_t process = Start({"-nodownload", "-windowed"});
        // The anchors keep the usual window, "Ostrevale Vessary", from matching.
        const auto isToldSo = [] { return !std::system("xdotool search --name '^Ostrevale$' >/dev/null"); };
        EXPECT_TRUE(WaitUntil(isToldSo)) << name;
        usleep(500'000);
        EXPECT_TRUE(isToldSo()) << "until the player has read it";
        EXPECT_EQ(End(process), 0);
        // Otherwise the second round would run with the first setting as well.
        unsetenv(name);
    }
}
