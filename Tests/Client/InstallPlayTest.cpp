/*
 * Takes the installer from a download folder through its window and the file server to a login,
 * then checks what is left on the disk. The test drives the window with xdotool and reads success
 * from outside: from the installed archive, the session of the account on the server and the
 * processes below the home folder. The archive is opened last, after the processes have gone.
 */
#include "Client/Program.h"
#include "Download/DnManifest.h"
#include "Net/RealmTest.h"
#include "Platform/PlatWindowFind.h"
#include "Platform/XServer.h"

// A player has only the installer. All else comes from the file server.
TEST_F(Program, InstallsItselfStartsAndLogsIn) {
    const fs::path build = fs::read_symlink("/proc/self/exe").parent_path();
    const auto inBuild = [&](const char* path) { return PlatPathFromNative((build / path).native()); };
    CTestRealm realm;
    ASSERT_TRUE(realm.LoadWorld(inBuild("../../../Content/World").c_str(), u""));
    ASSERT_TRUE(realm.files.AddArchive(inBuild("Qz.snapshot").c_str()));
    realm.Start();

    const CXServer screen;
    const fs::path downloads = m_home / "Downloads", installed = m_home / ".local/opt/Ostrevale";
    fs::create_directory(downloads);
    fs::rename(m_home / "Qz", downloads / "QzSetup");
    // The shell puts it in the background, so it is no child of the test and can't be waited for;
    // Find takes that place. The character's name has spaces and needs the quotes.
    const std::string start =
        (downloads / "QzSetup").native() + " -log -windowed -email=anna@example.org" +
        " -password=secret7 '-character=Anna Of The Tarn' -authsrv=127.0.0.1:" + std::to_string(realm.port) + " &";
    ASSERT_EQ(std::system(start.c_str()), 0);
    EXPECT_TRUE(WaitUntil([] { return PlatWindowActivate(u"Halcyra", u"Ostrevale Vessary"); }));
    // Clicks again on each try, as a click before the window is ready may hit nothing.
    EXPECT_TRUE(WaitUntil([&] {  // "OK" below the folder
        std::system("xdotool mousemove 840 540 click 1");
        return fs::exists(installed / "Qz.dat");
    }));
    EXPECT_TRUE(WaitUntil([&] { return realm.accounts.Find(u"anna@example.org")->session != nullptr; }))
        << ReadText(installed / "Qz.log");
    for (const pid_t process : Find()) {
        EXPECT_EQ(ReadText("/proc/" + std::to_string(process) + "/cmdline").find("secret7"), std::string::npos);
        kill(process, SIGTERM);
    }
    EXPECT_TRUE(WaitUntil([this] { return Find().empty(); }));
    EXPECT_FALSE(fs::exists(downloads / "Qz.dat")) << "it would be taken for a game";
    const CTestArchive archive(PlatPathFromNative((installed / "Qz.dat").native()));
    for (const u32 fileId : {FILE_MANIFESTS, u32{FILE_FORMS}, ConstFileText(0, 50), ConstFileGlyphs(0, 0, 0)})
        EXPECT_TRUE(archive.Has(fileId)) << fileId;
}
