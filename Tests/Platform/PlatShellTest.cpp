/*
 * Tests what the platform layer does on the user's desktop: starting programs, opening addresses,
 * choosing folders, keeping keys and writing shortcuts. The fixture points HOME and PATH at a
 * temporary folder, where small shell scripts take the place of the desktop's own programs. Each
 * script writes its arguments to a file ending in .said, and a test reads them back to see what
 * was really passed. Tests change the environment as they go, and SetUp sets it anew for the next.
 */
#include "Platform/PlatShell.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "Platform/PlatBase.h"
#include "Platform/PlatClipboard.h"
#include "Platform/PlatFile.h"
#include "Platform/PlatLibrary.h"
#include "Platform/PlatStore.h"

namespace {

// A home of its own, whose programs write down their arguments.
class PlatShellTest : public testing::Test {
protected:
    void SetUp() override {
        char folder[] = "/tmp/PlatShellXXXXXX";
        m_home = mkdtemp(folder);
        setenv("HOME", m_home.c_str(), 1);
        // The temporary folder comes first, so a script named xdg-open or zenity is found before
        // an installed one.
        setenv("PATH", (m_home.native() + ":/usr/bin:/bin").c_str(), 1);
        // Settings of whoever runs the tests would otherwise lead out of the temporary home.
        for (const char* name : {"XDG_CONFIG_HOME", "XDG_DATA_HOME"})
            unsetenv(name);
    }
    void TearDown() override { std::filesystem::remove_all(m_home); }

    // The arguments are written to a .new file that is then renamed, so Said can't find a
    // half-written one. What stands in end runs after that and gives the script its output or exit
    // code.
    void WriteProgram(const char* name, const std::string& end) {
        std::ofstream(m_home / name) << "#!/bin/sh\nfor word; do printf '<%s>' \"$word\"; done > " << m_home.native()
                                     << "/" << name << ".said.new\nmv " << m_home.native() << "/" << name
                                     << ".said.new " << m_home.native() << "/" << name << ".said\n"
                                     << end << "\n";
        chmod((m_home / name).c_str(), 0755);
    }
    // A started program runs on its own, so its file may take a while. After 1000 rounds of 10 ms
    // the wait ends, and a missing file reads as empty text, which then fails the comparison.
    std::string Said(const char* name) {
        const std::filesystem::path file = m_home / (std::string(name) + ".said");
        for (u32 i = 0; i < 1000 && !std::filesystem::exists(file); ++i)
            usleep(10'000);
        return Read(file);
    }
    static std::string Read(const std::filesystem::path& file) {
        std::stringstream text;
        text << std::ifstream(file).rdbuf();
        return text.str();
    }
    std::u16string Path(const char* name) { return PlatPathFromNative((m_home / name).native()); }

    std::filesystem::path m_home;
};

TEST_F(PlatShellTest, ProgramsGetTheirArgumentsWordByWord) {
    WriteProgram("game", "");
    // A shell on the way would split the second word, run the third, lose the empty one and strip
    // the quotes from the last.
    const std::u16string arguments[] = {u"-a", u"two words", u"$(ls)", u"", u"\"x\""};
    EXPECT_TRUE(PlatProgramStart(Path("game").c_str(), arguments));
    EXPECT_EQ(Said("game"), "<-a><two words><$(ls)><><\"x\">");
    EXPECT_FALSE(PlatProgramStart(Path("missing").c_str(), {}));
    // The program does stand in a folder of PATH, so only the missing path can be the reason for
    // the refusal.
    EXPECT_FALSE(PlatProgramStart(u"game", {})) << "the search path doesn't count";
}

TEST_F(PlatShellTest, OnlyWebAddressesAreOpened) {
    WriteProgram("xdg-open", "");
    for (const char16_t* address : {u"file:///etc/passwd", u"--help", u"", u"https://a b", u"javascript:x"})
        EXPECT_FALSE(PlatWebOpen(address));
    EXPECT_FALSE(std::filesystem::exists(m_home / "xdg-open.said"));
    EXPECT_TRUE(PlatWebOpen(u"https://example.com/?q=ü&x=1"));
    EXPECT_EQ(Said("xdg-open"), "<https://example.com/?q=ü&x=1>");
    // The address is a good one, but now there is no xdg-open to be found.
    setenv("PATH", "/nowhere", 1);
    EXPECT_FALSE(PlatWebOpen(u"https://example.com"));
}

TEST_F(PlatShellTest, WhoPretendsLeavesTheUsersThingsAsTheyAre) {
    WriteProgram("xdg-open", "");
    std::ofstream(m_home / "kept") << "kept";
    // Runs in a child process, so the pretending ends with it and can't reach other tests. Only
    // the exit code comes back: 0 if each step answered as expected.
    const auto pretend = [&] {
        constexpr u8 CONTENT[] = {'n', 'e', 'w'};
        PlatPretend();
        // Changes to what was there before only claim success: "kept" can still be deleted after
        // it was moved. Deleting what doesn't exist fails as ever. New files are really written,
        // and "brief", made while pretending, can be replaced, read back and deleted.
        const bool isDone =
            PlatWebOpen(u"https://example.com") && PlatFileReplace(Path("kept").c_str(), CONTENT, false) &&
            PlatFileMove(Path("kept").c_str(), Path("moved").c_str()) && PlatFileDelete(Path("kept").c_str()) &&
            !PlatFileDelete(Path("missing").c_str()) && PlatFileReplace(Path("fresh").c_str(), CONTENT, false) &&
            PlatFileReplace(Path("brief").c_str(), {}, false) &&
            PlatFileReplace(Path("brief").c_str(), CONTENT, false) && PlatFileRead(Path("brief").c_str()).size() == 3 &&
            PlatFileDelete(Path("brief").c_str()) && PlatClipboardSet(u"text") && PlatClipboardGet() == u"text";
        std::_Exit(isDone ? 0 : 1);
    };
    EXPECT_EXIT(pretend(), testing::ExitedWithCode(0), "");
    // The parent looks at the real disk: the old file is unchanged, the new one is there, and no
    // browser was started.
    EXPECT_EQ(Read(m_home / "kept"), "kept");
    EXPECT_EQ(Read(m_home / "fresh"), "new");
    EXPECT_FALSE(std::filesystem::exists(m_home / "brief"));
    EXPECT_FALSE(std::filesystem::exists(m_home / "xdg-open.said"));
}

TEST_F(PlatShellTest, TheUserChoosesAFolder) {
    std::u16string folder;
    // echo ends the path with a line break, which must not become part of the folder's name. The
    // slashes come back as backslashes.
    WriteProgram("zenity", "echo '/home/me/My games'");
    EXPECT_EQ(PlatFolderPick(u"Where to?", &folder), PLAT_PICK_DONE);
    EXPECT_EQ(folder, u"\\home\\me\\My games");
    EXPECT_EQ(Said("zenity"), "<--file-selection><--directory><--title=Where to?>");
    // An exit code of 1 means that the user cancelled, which must be told apart from having no
    // dialog program at all, as below.
    WriteProgram("zenity", "exit 1");
    EXPECT_EQ(PlatFolderPick(u"", &folder), PLAT_PICK_CANCELLED);
    setenv("PATH", "/nowhere", 1);
    EXPECT_EQ(PlatFolderPick(u"", &folder), PLAT_PICK_MISSING);
}

TEST_F(PlatShellTest, FoldersFollowTheDesktopsSettings) {
    EXPECT_EQ(PlatUserFolder(PLAT_FOLDER_DOCUMENTS, false), u"");
    EXPECT_EQ(PlatUserFolder(PLAT_FOLDER_DOCUMENTS, true), Path("Documents"));
    std::filesystem::create_directory(m_home / ".config");
    // The settings name the folder relative to $HOME, which must be replaced by the home folder.
    // The comment line before it must be skipped.
    std::ofstream(m_home / ".config/user-dirs.dirs") << "# set\nXDG_DOCUMENTS_DIR=\"$HOME/Dokumente\"\n";
    EXPECT_EQ(PlatUserFolder(PLAT_FOLDER_DOCUMENTS, true), Path("Dokumente"));
    // A relative path doesn't count, so the default below the home folder is used as if nothing
    // were set.
    setenv("XDG_DATA_HOME", "relative", 1);
    EXPECT_EQ(PlatUserFolder(PLAT_FOLDER_MENU, true), Path(".local/share/applications"));
    setenv("XDG_DATA_HOME", (m_home / "data").c_str(), 1);
    EXPECT_EQ(PlatUserFolder(PLAT_FOLDER_MENU, true), Path("data/applications"));
}

TEST_F(PlatShellTest, KeysAreSharedByTheUsersProgramsAlone) {
    std::array<u8, 32> key, again;
    EXPECT_FALSE(PlatUserKeyGet("Realm", key, false));
    EXPECT_TRUE(PlatUserKeyGet("Realm", key, true));
    // Once the key exists, being allowed to create one must not replace it. Both calls give the
    // first key.
    for (const bool create : {false, true}) {
        EXPECT_TRUE(PlatUserKeyGet("Realm", again, create));
        EXPECT_EQ(key, again);
    }
    const std::filesystem::path file = m_home / ".config/halcyra/Realm.key";
    // Mode 0644 lets others read the file. Even with leave to create, the key is then refused and
    // not quietly made anew.
    chmod(file.c_str(), 0644);
    EXPECT_FALSE(PlatUserKeyGet("Realm", again, true)) << "somebody may have read it";
}

TEST_F(PlatShellTest, ShortcutsAreDesktopEntries) {
    const PlatShortcutAction actions[] = {{u"Web Site", u"https://example.com/?a=1%"}, {u"Fix", u"/opt/fix", u"-a"}};
    // The drive is dropped and the backslashes turned, so the program becomes /opt/My $game. The
    // dollar sign is escaped for the quoted argument and its backslash once more for the entry's
    // text, giving two in the file. The percent sign of the first action is doubled because a
    // single one begins a field code. The entry's name comes from the file's name.
    ASSERT_TRUE(PlatShortcutWrite(Path("Play.desktop").c_str(), {u"C:\\opt\\My $game", u"/opt/game.png", actions}));
    EXPECT_EQ(Read(m_home / "Play.desktop"),
              "[Desktop Entry]\nType=Application\nCategories=Game;\nName=Play\n"
              "Exec=\"/opt/My \\\\$game\"\nStartupWMClass=My $game\nIcon=/opt/game.png\nActions=Action0;Action1;\n"
              "\n[Desktop Action Action0]\nName=Web Site\nExec=xdg-open \"https://example.com/?a=1%%\"\n"
              "\n[Desktop Action Action1]\nName=Fix\nExec=\"/opt/fix\" \"-a\"\n");
    EXPECT_FALSE(PlatShortcutWrite(Path("none/x.desktop").c_str(), {u"/opt/x"}));
}

TEST(PlatCommandLine, HidesASecretThatAnOptionsNameHolds) {
    // The arguments are overwritten in place, so they must be arrays and not literals. The secret
    // also occurs inside "password", and there too it is replaced by as many stars as it has
    // letters.
    char option[] = "-password=word", other[] = "-email=me@example.org";
    char* arguments[] = {option, other, nullptr};
    PlatCommandLineHide(arguments, u"word");
    EXPECT_STREQ(option, "-pass****=****");
    EXPECT_STREQ(other, "-email=me@example.org");
}

TEST(PlatLibrary, IsFoundByItsOldName) {
    // The name is that of a Windows library, but this system's own OpenAL must be loaded for it.
    PlatLibrary* const library = PlatLibraryLoad(u"OpenAL32.dll");
    ASSERT_TRUE(library);
    EXPECT_TRUE(PlatLibrarySymbol(library, "alcOpenDevice"));
    // A symbol that the library lacks gives null, and so does a library that has no counterpart
    // here.
    EXPECT_FALSE(PlatLibrarySymbol(library, "EAXSetDirect"));
    PlatLibraryFree(library);
    EXPECT_FALSE(PlatLibraryLoad(u"PathEngine.dll"));
}

}  // namespace
