#include <filesystem>

#include "Client/Program.h"
#include "Graphics/Picture.h"
#include "Platform/PlatWindowFind.h"
#include "Platform/XServer.h"

// Plays as a person does: with the mouse and the keys of a screen, on the sample world. What was on the screen is kept
// beside the program, in the folder Played.

namespace {

class Play : public Program {
protected:
    Play() {
        fs::create_symlink(fs::read_symlink("/proc/self/exe").replace_filename("Qz.snapshot"), m_home / "Qz.snapshot");
    }

    pid_t StartOnScreen(const std::vector<std::string>& options) {
        std::vector<std::string> all = {"-nodownload", "-windowed", "-bmp"};
        all.insert(all.end(), options.begin(), options.end());
        const pid_t process = Start(all);
        EXPECT_TRUE(WaitUntil([] { return PlatWindowActivate(u"Halcyra", u"Ostrevale Vessary"); }));
        usleep(1'500'000);
        return process;
    }
    // Arguments of xdotool, and time for the client to draw what comes of it.
    static void Do(const std::string& what) {
        EXPECT_EQ(std::system(("xdotool " + what).c_str()), 0) << what;
        usleep(500'000);
    }
    // The newest screenshot becomes Played/NAME.bmp.
    std::string Keep(const char* name) {
        const fs::path shots = m_home / "Documents/Ostrevale/Screens";
        char file[16];
        std::snprintf(file, sizeof(file), "qz%03u.bmp", ++m_shots);
        EXPECT_TRUE(WaitUntil([&] { return HasLogged(file); })) << ReadText(m_home / "Qz.log");
        const fs::path kept = fs::read_symlink("/proc/self/exe").replace_filename("Played");
        fs::create_directories(kept);
        fs::copy_file(shots / file, kept / (std::string(name) + ".bmp"), fs::copy_options::overwrite_existing);
        return kept / (std::string(name) + ".bmp");
    }

    const CXServer m_screen;

private:
    u32 m_shots = 0;
};

}  // namespace

TEST_F(Play, AChangedOptionIsKeptAndTheRecordedRunGoesTheSameWay) {
    const std::string recording = (m_home / "run.rec").native();
    pid_t process = StartOnScreen({"-prefresetlocal", "-record=" + recording});
    Do("key o");
    Do("mousemove 400 453 click 1 mousemove 400 471 click 1 mousemove 1000 850");
    Do("key F12");
    EXPECT_TRUE(PictureFileLooksLike("Client", "Options", Keep("Options")));
    EXPECT_EQ(End(process), 0);

    process = StartOnScreen({});
    Do("key o");
    Do("mousemove 1000 850");
    Do("key F12");
    EXPECT_TRUE(PictureFileLooksLike("Client", "Options", Keep("OptionsKept")));
    EXPECT_EQ(End(process), 0);

    EXPECT_EQ(End(Start({"-nodownload", "-windowed", "-bmp", "-prefresetlocal", "-playback=" + recording}), 0), 0)
        << ReadText(m_home / "Qz.log");
    EXPECT_TRUE(PictureFileLooksLike("Client", "Options", Keep("OptionsPlayedBack")));
}
