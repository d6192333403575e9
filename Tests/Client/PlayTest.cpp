#include <filesystem>

#include "Client/Program.h"
#include "Graphics/Picture.h"
#include "Platform/PlatWindowFind.h"
#include "Platform/XServer.h"

// Plays as a person does: with the mouse and the keys of a screen, on the sample world. What was on the screen is kept
// beside the program, in the folder Played.

namespace {

constexpr PicturePart OPTIONS = {322, 124, 958, 774};  // the window; behind it the valley moves

class Play : public Program {
protected:
    Play() {
        fs::create_symlink(fs::read_symlink("/proc/self/exe").replace_filename("Qz.snapshot"), m_home / "Qz.snapshot");
        const fs::path browser = m_home / "xdg-open";
        std::ofstream(browser) << "#!/bin/sh\necho \"$1\" >>\"$HOME/opened\"\n";
        fs::permissions(browser, fs::perms::owner_all);
        setenv("PATH", (m_home.native() + ":" + getenv("PATH")).c_str(), 1);
    }

    pid_t StartOnScreen(const std::vector<std::string>& options) {
        std::vector<std::string> all = {"-nodownload", "-windowed", "-bmp"};
        all.insert(all.end(), options.begin(), options.end());
        const pid_t process = Start(all);
        EXPECT_TRUE(WaitUntil([] { return PlatWindowActivate(u"Halcyra", u"Ostrevale Vessary"); }));
        for (u32 i = 0; i < 60 && !fs::exists(GetShot(m_shots + 1)); ++i) {  // the key is lost until the root is there
            Type("key F12");
            usleep(500'000);
        }
        CountShots();
        return process;
    }
    // Arguments of xdotool. Returns when the client has drawn what comes of it, and kept a picture.
    void Do(const std::string& what) {
        Type(what);
        Type("key F12");
        WaitForShot();
    }
    void WaitForShot() {
        const fs::path shot = GetShot(++m_shots);
        EXPECT_TRUE(WaitUntil([&] {
            u32 bytes = 0;  // stands in the third to sixth byte
            std::ifstream(shot, std::ios::binary).ignore(2).read(reinterpret_cast<char*>(&bytes), sizeof bytes);
            return bytes && fs::file_size(shot) >= bytes;
        })) << ReadText(m_home / "Qz.log");
    }
    // Opens the page of help by the link of the login, and answers the question whether that is meant.
    bool OpensHelp() {
        for (u32 i = 0; i < 12 && GetOpenedPages().empty(); ++i) {
            Do("mousemove 749 566 click 1");
            Do("key Return");
        }
        return WaitUntil([&] { return GetOpenedPages().ends_with('\n'); });
    }
    std::string GetOpenedPages() const { return ReadText(m_home / "opened"); }
    // Opens the options by the button below the login. It isn't there at once, and while a screenshot is made a click
    // hits nothing; files that the options need may still be on their way.
    bool OpensOptions(const char* picture) {
        for (u32 i = 0; i < 12; ++i) {
            Do("mousemove 1208 865 click 1");
            if (ShowsOptions(picture, 8, false)) return true;
        }
        return ShowsOptions(picture);
    }
    // Whether the options come to look like the picture.
    bool ShowsOptions(const char* picture, u32 patience = 30, bool isFault = true) {
        for (u32 i = 0; i < patience; ++i) {
            if (PictureFileLooksLike("Client", picture, Keep(picture), false, OPTIONS)) return true;
            usleep(200'000);
            Do("sleep 0");
        }
        return PictureFileLooksLike("Client", picture, Keep(picture), isFault, OPTIONS);
    }
    // The newest picture becomes Played/NAME.bmp.
    std::string Keep(const char* name) const {
        const fs::path kept = fs::read_symlink("/proc/self/exe").replace_filename("Played");
        fs::create_directories(kept);
        const fs::path file = kept / (std::string(name) + ".bmp");
        fs::copy_file(GetShot(m_shots), file, fs::copy_options::overwrite_existing);
        return file;
    }
    // A slow client may have answered more of the keys that were pressed while it started, and later.
    u32 CountShots() {
        while (fs::exists(GetShot(m_shots + 1)))
            ++m_shots;
        return m_shots;
    }

    const CXServer m_screen;

private:
    static void Type(const std::string& what) { EXPECT_EQ(std::system(("xdotool " + what).c_str()), 0) << what; }
    fs::path GetShot(u32 number) const {
        char file[16];
        std::snprintf(file, sizeof file, "qz%03u.bmp", number);
        return m_home / "Documents/Ostrevale/Screens" / file;
    }

    u32 m_shots = 0;
};

}  // namespace

TEST_F(Play, AChangedOptionIsKeptAndTheRecordedRunGoesTheSameWay) {
    const std::string recording = (m_home / "run.rec").native();
    pid_t process = StartOnScreen({"-record=" + recording});
    EXPECT_TRUE(OpensHelp());
    EXPECT_NE(GetOpenedPages().find(std::to_string(m_realm.GetPort())), std::string::npos);
    EXPECT_TRUE(OpensOptions("Options"));
    Do("mousemove 700 229 click 1");  // the language of texts
    Do("mousemove 700 268 click 1");
    Do("mousemove 1000 850");
    EXPECT_TRUE(ShowsOptions("OptionsChosen"));
    EXPECT_EQ(End(process), 0);
    const u32 recordedShots = CountShots();

    process = StartOnScreen({});
    EXPECT_TRUE(OpensOptions("OptionsGerman"));
    EXPECT_EQ(End(process), 0);
    CountShots();

    const std::string opened = GetOpenedPages();
    const pid_t playback = Start({"-nodownload", "-windowed", "-bmp", "-playback=" + recording});
    for (u32 i = 0; i < recordedShots; ++i)
        WaitForShot();
    EXPECT_TRUE(PictureFileLooksLike("Client", "OptionsChosen", Keep("OptionsPlayedBack"), true, OPTIONS));
    EXPECT_EQ(End(playback, 0), 0) << ReadText(m_home / "Qz.log");
    EXPECT_EQ(GetOpenedPages(), opened) << "the page opens once more";
}
