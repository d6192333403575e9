#pragma once
#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "Base/File.h"
#include "Base/Io.h"
#include "Base/OwnFolder.h"
#include "Base/Path.h"
#include "Download/DnApi.h"
#include "Event/Event.h"
#include "Event/ProgramRun.h"
#include "Frame/FrApi.h"
#include "Graphics/GrDevice.h"
#include "Graphics/Picture.h"
#include "Interface/FrameClock.h"
#include "Platform/PlatBase.h"
#include "Settings/Pref.h"
#include "Setup/InInstall.h"
#include "Text/Lang.h"
#include "Text/TextApi.h"
#include "Ui/Core/UiApi.h"

// Runs the interface step by step, each some frames after the one before, and looks at it.

constexpr Coord2u DIMS{1024, 768};

inline std::vector<std::function<void()>> s_steps;
inline bool (*s_isWaiting)();                // holds the next step up
inline std::function<void()> s_beforeFrame;  // for what may not happen while a picture is drawn, such as a new focus
inline FrameId s_stageId;                    // stands for the game's own root
inline u32 s_filesAsked, s_filesThere;

// Texts come as their files are read, so the steps wait for all files.
inline void ReadTexts(u32 language = LANG_ENGLISH) {
    const auto onText = [](void*, const char16_t*) { ++s_filesThere; };
    const auto ask = [&](u32 stringId) {
        static char s_arguments[1000];  // tell the requests apart
        TextDecode(TextEncodeId(stringId), onText, &s_arguments[s_filesAsked++]);
    };
    TextSetLanguage(language);
    for (u32 file = 0; file < 99; ++file)
        ask(file * 1024 + 2);
    for (u32 i = 0; i < LangGetCount(); ++i) {
        TextSetLanguage(LangGetByIndex(i));
        ask(LangGetNameText(LangGetByIndex(i)));
    }
    TextSetLanguage(language);
}

inline void OnRenderEnd() {
    constexpr u32 FRAMES_A_STEP = 10;  // until everything has found its place
    static u32 s_frames;
    CFrameClock::OnFrame();
    if (s_filesThere < s_filesAsked || (s_isWaiting && s_isWaiting()) || ++s_frames % FRAMES_A_STEP) return;
    const u32 step = s_frames / FRAMES_A_STEP - 1;
    if (step < s_steps.size())
        s_steps[step]();
    else
        EventQuit();
}

inline u32 StageProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CREATE:
            FrameSubscribeMsg(hdr->frameId, FRAME_MSG_RENDER_BEGIN);
            FrameSubscribeMsg(hdr->frameId, FRAME_MSG_RENDER_END);
            break;
        case FRAME_MSG_RENDER_BEGIN:
            if (s_beforeFrame) std::exchange(s_beforeFrame, {})();
            TextUpdate(16);
            TextReleaseTempBuffers();
            GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, 0xFF30506A);
            break;
        case FRAME_MSG_RENDER_END:
            OnRenderEnd();
            break;
    }
    return FrameDefProc(hdr, msg, out);
}

inline void Start(const EventInfo&, const void*) {
    PrefSetFlag(PREF_FLAG_WINDOWED, true);
    PrefSetValue(PREF_VALUE_SCREEN_BORDERLESS, 0);
    PrefSetValue(PREF_VALUE_WINDOW_SIZE_X, DIMS.x);
    PrefSetValue(PREF_VALUE_WINDOW_SIZE_Y, DIMS.y);
    if (!UiInitialize({})) std::abort();
    EventRegisterHandler(
        EVENT_QUIT, [](const EventInfo&, const void*) { UiShutdown(); }, 0);
    s_stageId = FrameCreate(FRAME_ROOT, FRAME_STYLE_FILL, 0, StageProc);
    ReadTexts();
}

// The interface without a display, on the world that the build has packed.
class UiRunDeathTest : public testing::Test {
protected:
    UiRunDeathTest() {
        std::string name = testing::TempDir() + "UiRunXXXXXX";
        m_home = mkdtemp(name.data());
        constexpr int HOME = 99;  // has the same path in every run, since windows show it
        dup2(open(m_home.c_str(), O_PATH), HOME);
        setenv("HOME", ("/proc/self/fd/" + std::to_string(HOME)).c_str(), 1);
        for (const char* variable : {"DISPLAY", "XDG_CONFIG_HOME", "XDG_DATA_HOME"})
            unsetenv(variable);
    }
    ~UiRunDeathTest() override { std::filesystem::remove_all(m_home); }

    void Play(std::vector<std::function<void()>> steps) {
        s_steps = std::move(steps);
        EXPECT_RUN(RunHere(Start));
    }

    void RunHere(void (*start)(const EventInfo&, const void*)) {
        const char* texts[IN_STRS];
        std::ranges::fill(texts, "Ostrevale");
        InInstallInit(texts);
        OpenArchive();
        PrefStartup();
        EventContextCreate(start, {}, nullptr);
        IoWaitForExit();
    }

private:
    void OpenArchive() const {
        if (std::getenv("OWN_FOLDER")) {  // as the client does, so that screens can ask for downloads
            DownloadSetEnabled(false);
            if (!DownloadStartup()) std::abort();
            return;
        }
        char16_t path[PATH_CHARS];
        PathGetProgramDir(path, PATH_CHARS);
        PathJoin(path, path, u"Qz.snapshot", PATH_CHARS);
        const std::string archive = m_home + "/Qz.dat";
        std::filesystem::copy_file(PlatPathToNative(path), archive);
        FileSetDefaultArchive(FileOpenArchive(PlatPathFromNative(archive).c_str(), FILE_OPEN_READ | FILE_OPEN_WRITE));
    }

    std::string m_home;
};
