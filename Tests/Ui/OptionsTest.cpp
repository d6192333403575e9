/*
 * Plays the options dialog step by step, without a display and in a home folder of its own. Start
 * opens the interface and a stage frame, whose render messages drive everything: the begin of a
 * frame moves the texts on, the end may run the next step. The steps wait until all requested
 * texts have been answered. They then work the dialog through clicks and keys and check
 * preferences, frames or pictures. After the last step the loop quits and the interface is shut
 * down.
 */
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "Base/File.h"
#include "Base/Io.h"
#include "Base/Path.h"
#include "Event/Event.h"
#include "Event/ProgramRun.h"
#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlPage.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlView.h"
#include "Frame/FrKey.h"
#include "Graphics/Picture.h"
#include "Platform/PlatBase.h"
#include "Settings/Pref.h"
#include "Setup/InInstall.h"
#include "Text/ConstKey.h"
#include "Text/Lang.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiLanguage.h"
#include "Ui/Options/DlgOptions.h"
#include "Ui/Options/DlgTimeout.h"

namespace {

enum EPage : i32 { PAGE_GENERAL, PAGE_GRAPHICS, PAGE_AUDIO, PAGE_KEYS };

constexpr Coord2u DIMS{1024, 768};
constexpr i32 CHILD_PAGES = 1;

std::vector<std::function<void()>> s_steps;
bool (*s_isWaiting)();  // holds the next step up
FrameId s_stageId;
FrameId s_optionsId;
u32 s_filesAsked, s_filesThere;

// Texts come as their files are read, so the steps wait for all files.
void ReadTexts() {
    const auto onText = [](void*, const char16_t*) { ++s_filesThere; };
    const auto ask = [&](u32 stringId) {
        static char s_arguments[1000];  // tell the requests apart
        TextDecode(TextEncodeId(stringId), onText, &s_arguments[s_filesAsked++]);
    };
    for (u32 file = 0; file < 99; ++file)
        ask(file * 1024 + 2);
    for (u32 i = 0; i < LangGetCount(); ++i) {
        TextSetLanguage(LangGetByIndex(i));
        ask(LangGetNameText(LangGetByIndex(i)));
    }
    TextSetLanguage(LANG_ENGLISH);
}

void OnRenderEnd() {
    constexpr u32 FRAMES_A_STEP = 10;  // until everything has found its place
    static u32 s_frames;
    // The order matters: a frame counts only when the texts are there and nothing waits. Frame 10
    // runs step 0 and frame 20 step 1, and a step that sets s_isWaiting is followed by ten full
    // frames once the wait is over.
    if (s_filesThere < s_filesAsked || (s_isWaiting && s_isWaiting()) || ++s_frames % FRAMES_A_STEP) return;
    const u32 step = s_frames / FRAMES_A_STEP - 1;
    if (step < s_steps.size())
        s_steps[step]();
    else
        EventQuit();
}

// In place of the game's own root.
u32 StageProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CREATE:
            FrameSubscribeMsg(hdr->frameId, FRAME_MSG_RENDER_BEGIN);
            FrameSubscribeMsg(hdr->frameId, FRAME_MSG_RENDER_END);
            break;
        case FRAME_MSG_RENDER_BEGIN:
            TextUpdate(16);
            // Coded texts made in a step last until the next frame begins, so a step must not keep
            // them for a later one.
            TextReleaseTempBuffers();
            break;
        case FRAME_MSG_RENDER_END:
            OnRenderEnd();
            break;
    }
    return FrameDefProc(hdr, msg, out);
}

void Start(const EventInfo&, const void*) {
    // The window takes its size from these, so they are set before the interface starts. The
    // pictures are compared at the same size.
    PrefSetFlag(PREF_FLAG_WINDOWED, true);
    PrefSetValue(PREF_VALUE_SCREEN_BORDERLESS, 0);
    PrefSetValue(PREF_VALUE_WINDOW_SIZE_X, DIMS.x);
    PrefSetValue(PREF_VALUE_WINDOW_SIZE_Y, DIMS.y);
    if (!UiInitialize({})) std::abort();
    // Answers the EventQuit that OnRenderEnd sends after the last step.
    EventRegisterHandler(
        EVENT_QUIT, [](const EventInfo&, const void*) { UiShutdown(); }, 0);
    s_stageId = FrameCreate(FRAME_ROOT, FRAME_STYLE_FILL, 0, StageProc);
    ReadTexts();
}

// The interface without a display, on the world that the build has packed.
class OptionsDeathTest : public testing::Test {
protected:
    OptionsDeathTest() {
        std::string name = testing::TempDir() + "OptionsXXXXXX";
        m_home = mkdtemp(name.data());
    }
    ~OptionsDeathTest() override { std::filesystem::remove_all(m_home); }

    void Play(std::vector<std::function<void()>> steps) {
        s_steps = std::move(steps);
        EXPECT_RUN(PlayHere());
    }

private:
    // The environment comes first, before anything looks for a folder. The XDG variables would
    // take precedence over HOME and lead to the real user's settings.
    void PlayHere() {
        setenv("HOME", m_home.c_str(), 1);
        for (const char* variable : {"DISPLAY", "XDG_CONFIG_HOME", "XDG_DATA_HOME"})
            unsetenv(variable);
        const char* texts[IN_STRS];
        std::ranges::fill(texts, "Ostrevale");
        InInstallInit(texts);
        char16_t path[PATH_CHARS];
        PathGetProgramDir(path, PATH_CHARS);
        PathJoin(path, path, u"Qz.snapshot", PATH_CHARS);
        const std::string archive = m_home + "/Qz.dat";
        // The archive is opened for writing, so the test works on a copy and leaves the packed one
        // as it was.
        std::filesystem::copy_file(PlatPathToNative(path), archive);
        FileSetDefaultArchive(FileOpenArchive(PlatPathFromNative(archive).c_str(), FILE_OPEN_READ | FILE_OPEN_WRITE));
        PrefStartup();
        EventContextCreate(Start, {}, nullptr);
        IoWaitForExit();
    }

    std::string m_home;
};

void Open() {
    s_optionsId = FrameCreate(s_stageId, FRAME_STYLE_POPUP, 0, DlgOptionsProc, {}, u"Options");
    FrameSubclass(s_optionsId, UiCtlDlgProc, UI_DLG_CLOSE | UI_DLG_SIZE_WIDTH | UI_DLG_SIZE_HEIGHT);
    FrameSetTitle(s_optionsId, TextEncodeId(1345));
    FrameSetForm(s_stageId, u"UiOptions");
}
void Select(i32 page) {
    CtlPageSelectPage(FrameGetChild(s_optionsId, CHILD_PAGES), page);
}
// The keys page holds its controls itself. On the other pages they are one level further in, under
// child 0 of the page that a scrolling view shows.
FrameId Child(i32 page, i32 code) {
    FrameId id = CtlPageGetPageFrame(FrameGetChild(s_optionsId, CHILD_PAGES), page);
    if (page != PAGE_KEYS) id = FrameGetChild(CtlViewGetPage(id), 0);
    return FrameGetChild(id, code);
}
void PressKey(u32 key) {
    KeyOnDownEvent({key, 0, 0});
    KeyOnUpEvent({key, 0, 0});
}
// Moves the choice on by one entry from where it stands, so the result depends on what was chosen
// before.
void ChooseNext(i32 page, i32 listCode) {
    FrameSetFocus(Child(page, listCode));
    PressKey(KEY_DOWN);  // opens the list
    PressKey(KEY_DOWN);
    PressKey(KEY_ENTER);
}

}  // namespace

TEST_F(OptionsDeathTest, LookAsAlways) {
    Play({Open, [] { EXPECT_TRUE(PictureLooksLike("Ui", "OptionsGeneral", DIMS)); }, [] { Select(PAGE_GRAPHICS); },
          [] { EXPECT_TRUE(PictureLooksLike("Ui", "OptionsGraphics", DIMS)); },
          [] {
              Select(PAGE_KEYS);
              FrameSetFocus(Child(PAGE_KEYS, 8));
              PressKey(KEY_F1);
          },
          [] {
              constexpr i32 ACTIONS = 2;
              // The key pressed above makes the list of actions scroll. The picture has to wait
              // until it has left the top.
              s_isWaiting = [] { return !CtlViewGetVScrollData(Child(PAGE_KEYS, ACTIONS)).position; };
          },
          [] { EXPECT_TRUE(PictureLooksLike("Ui", "OptionsKeys", DIMS)); }});
}

TEST_F(OptionsDeathTest, ChangeAtOnceWhatThePlayerChooses) {
    // Static because one step fills them and a later one compares them.
    static TArray<char16_t> s_english, s_other;
    constexpr i32 HEADER = 32, TEXT_LANGUAGE = 33, DONT_WALK = 8, SCALE = 15;
    constexpr i32 CAPTURE = 8, BIND = 9, UNDO = 12;
    Play({Open,
          [] {
              const u32 clickWalks = PrefGetFlag(PREF_FLAG_CLICK_WALKS);
              CtlBtnClick(Child(PAGE_GENERAL, DONT_WALK));
              EXPECT_NE(PrefGetFlag(PREF_FLAG_CLICK_WALKS), clickWalks);
              // The box says the opposite of the flag: if walking was on, the click turns the flag
              // off and leaves the box checked.
              EXPECT_EQ(CtlBtnIsChecked(Child(PAGE_GENERAL, DONT_WALK)), clickWalks != 0);

              CtlTextGetText(Child(PAGE_GENERAL, HEADER), &s_english);
              ChooseNext(PAGE_GENERAL, TEXT_LANGUAGE);
              EXPECT_EQ(PrefGetValue(PREF_VALUE_LANGUAGE), LANG_KOREAN);
              // The first move went to Korean, and two more reach German. The texts are checked a
              // step later, when the dialog has had frames to change them.
              for (u32 i = 0; i < 2; ++i)
                  ChooseNext(PAGE_GENERAL, TEXT_LANGUAGE);
          },
          [] {
              EXPECT_EQ(UiLanguageGet(LANGUAGE_USE_TEXT), LANG_GERMAN);
              EXPECT_EQ(PrefGetValue(PREF_VALUE_LANGUAGE), LANG_GERMAN);
              CtlTextGetText(Child(PAGE_GENERAL, HEADER), &s_other);
              // One side has to be a string, as two pointers would be compared by address.
              EXPECT_NE(std::u16string(s_other.begin()), s_english.begin());

              Select(PAGE_GRAPHICS);
          },
          [] {
              ChooseNext(PAGE_GRAPHICS, SCALE);
              EXPECT_EQ(PrefGetEnum(PREF_ENUM_UI_SCALE), 1u);
              EXPECT_EQ(FrameGetResolutionStep(), 1);
              Select(PAGE_KEYS);
          },
          [] {
              FrameSetFocus(Child(PAGE_KEYS, CAPTURE));
              // The field takes the key first, then the button binds it to the selected action.
              PressKey(KEY_F1 + 4);
              CtlBtnClick(Child(PAGE_KEYS, BIND));
              EXPECT_EQ(PrefGetKeys()[KEY_F1 + 4], u32{CONST_KEY_FIRST});
              CtlBtnClick(Child(PAGE_KEYS, UNDO));
              EXPECT_TRUE(std::ranges::equal(PrefGetKeys(), ConstKeyGetDefaultBindings()));
              // With the focus in the field Escape is just another key to capture. Without a focus
              // it reaches the dialog and closes it.
              PressKey(KEY_ESCAPE);  // belongs to the field
              EXPECT_TRUE(FrameIsValid(s_optionsId));
              FrameSetFocus(0);
              PressKey(KEY_ESCAPE);
              EXPECT_FALSE(FrameIsValid(s_optionsId));
          }});
}

TEST_F(OptionsDeathTest, TakeBackWhatNobodyConfirms) {
    static u32 s_answer;
    Play({[] {
              // Listens before the dialog exists, so that its answer cannot be missed.
              FrameSubclass(s_stageId, [](const FrameHdr* hdr, const void* msg, void* out) {
                  const auto* notify = static_cast<const FrameMsgNotify*>(msg);
                  if (hdr->msgId == FRAME_MSG_NOTIFY && notify->notifyId >= FRAME_NOTIFY_EX)
                      s_answer = notify->notifyId;
                  return FrameDefProc(hdr, msg, out);
              });
              const FrameId id = FrameCreate(s_stageId, FRAME_STYLE_POPUP, 5, DlgTimeoutProc, TextEncodeId(1373));
              DlgTimeoutStart(id, 1);
              // Nobody presses a button. The next step is held up until the time has run out and
              // the dialog has answered by itself.
              s_isWaiting = [] { return !s_answer; };
          },
          [] {
              EXPECT_EQ(s_answer, u32{DLG_MSG_NOTIFY_BTN_4});
              // The dialog also has to remove itself: child 5 of the stage is gone.
              EXPECT_FALSE(FrameGetChild(s_stageId, 5));
          }});
}
