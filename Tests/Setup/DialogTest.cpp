#include "Setup/DnDialog.h"

#include <gtest/gtest.h>

#include "Base/Key.h"
#include "Event/OsInput.h"
#include "Setup/DnEdit.h"

namespace {

constexpr GrColor GREY = 0xFF808080, BLACK = 0xFF000000;

// Two buttons, of which the second is the default, and a choice. Input comes as the window would send it.
class CTestDialog : public CDnDialog {
public:
    CTestDialog() : CDnDialog(u"Test", {300, 100}) {
        Add({new CDnText(9, {0, 0, 300, 20}, BLACK, 0, u"Text"),
             new CDnButton(1, {10, 50, 90, 70}, GREY, BLACK, 0, u"One"),
             new CDnButton(2, {110, 50, 190, 70}, GREY, BLACK, DN_DEFAULT, u"Two"),
             new CDnChoice(3, {210, 50, 290, 70}, GREY, BLACK, 0, u"Three")});
    }
    void OnControl(i32 id) override { said += std::to_string(id); }

    void Send(u32 type, i32 x, i32 y) { OnEvent({.type = type, .x = x, .y = y}); }
    void Key(u32 key) {
        OnEvent({.type = OS_INPUT_KEY_DOWN, .a = key});
        OnEvent({.type = OS_INPUT_KEY_UP, .a = key});
    }
    void Click(i32 x, i32 y) {
        Send(OS_INPUT_MOUSE_DOWN, x, y);
        Send(OS_INPUT_MOUSE_UP, x, y);
    }

    std::string said;
};

}  // namespace

TEST(Dialog, ActivatesWhatIsPressedAndReleased) {
    CTestDialog dialog;
    dialog.Click(20, 60);
    dialog.Click(109, 60);  // beside the button
    dialog.Click(110, 50);  // its first pixel
    dialog.Click(20, 10);   // the text has an id, too
    EXPECT_EQ(dialog.said, "129");

    dialog.Send(OS_INPUT_MOUSE_DOWN, 20, 60);
    dialog.Send(OS_INPUT_MOUSE_UP, 250, 60);
    dialog.Send(OS_INPUT_MOUSE_UP, 20, 60);
    EXPECT_EQ(dialog.said, "129") << "leaving the button takes the press back";
}

TEST(Dialog, KeysMoveTheFocusAndPressButtons) {
    CTestDialog dialog;
    dialog.OnEvent({.type = OS_INPUT_KEY_DOWN, .a = KEY_ENTER});
    EXPECT_EQ(dialog.said, "") << "only the release activates";
    dialog.OnEvent({.type = OS_INPUT_KEY_UP, .a = KEY_ENTER});
    dialog.Key(KEY_LEFT);  // around to the last one
    dialog.Key(KEY_SPACE);
    dialog.Key(KEY_TAB);
    dialog.Key(KEY_DOWN);
    dialog.Key(KEY_ENTER);
    EXPECT_EQ(dialog.said, "132");
}

TEST(Dialog, BothEnterKeysPressButtons) {
    CTestDialog dialog;
    dialog.Key(KEY_ENTER);
    dialog.Key(KEY_KEYPAD_ENTER);
    EXPECT_EQ(dialog.said, "11");

    CDnEdit notes(1, {0, 0, 100, 100}, true, 10);
    for (const u32 key : {KEY_ENTER, KEY_KEYPAD_ENTER})
        EXPECT_TRUE(notes.OnInput({.type = OS_INPUT_KEY_DOWN, .a = key})) << "a button would send what isn't finished";
    EXPECT_EQ(notes.GetText(), u"\n\n");
}

TEST(Dialog, TheFocusFollowsARestingPointer) {
    CTestDialog dialog;
    dialog.Send(OS_INPUT_MOUSE_MOVE, 250, 60);
    dialog.Key(KEY_SPACE);
    dialog.Send(OS_INPUT_TIMER, 0, 0);
    dialog.Key(KEY_SPACE);
    dialog.Send(OS_INPUT_MOUSE_MOVE, 20, 60);  // buttons don't take it
    dialog.Send(OS_INPUT_TIMER, 0, 0);
    dialog.Key(KEY_SPACE);
    EXPECT_EQ(dialog.said, "133");
}

TEST(Dialog, WithoutFocusableControlsEnterPressesNothing) {
    CTestDialog dialog;
    dialog.Clear();
    dialog.Add({new CDnFill({0, 0, 300, 100}, GREY)});
    for (const u32 key : {KEY_TAB, KEY_ENTER, KEY_SPACE})
        dialog.Key(key);
    EXPECT_EQ(dialog.said, "");
    EXPECT_DEATH(dialog.SetValue(5, 1), "control");
}

TEST(Dialog, LinesBreakBetweenWords) {
    setenv("LC_ALL", "ja_JP.UTF-8", 1);  // for which there may be no text but the English one
    CTestDialog dialog;
    const auto breakLines = [&](std::u16string_view text, std::u16string_view longest) {
        const u32 width = dialog.MeasureText(0, longest) + 1;
        std::vector<std::u16string> lines;
        while (!text.empty())
            lines.emplace_back(dialog.TakeLine(0, width, OS_TEXT_WRAP, &text));
        return lines;
    };
    using Lines = std::vector<std::u16string>;
    EXPECT_EQ(breakLines(u"mmm  mmm\nm mmmmmmm", u"mmmm"), (Lines{u"mmm", u"mmm", u"m", u"mmmm", u"mmm"}));
    EXPECT_EQ(breakLines(u"\u3042\u3042\u3042mm \u3042", u"\u3042\u3042\u3042m"),
              (Lines{u"\u3042\u3042\u3042", u"mm \u3042"}));
    EXPECT_EQ(breakLines(u"\u3042\u3042\u3042", u"\u3042\u3042"), (Lines{u"\u3042\u3042", u"\u3042"}));
}

TEST(Dialog, FoldersBeginWithTheHomeAndTheRoot) {
    setenv("HOME", "/tmp", 1);
    CDnFolders folders(1, {0, 0, 100, 100});
    EXPECT_EQ(folders.GetPath(), u"\\tmp");
    while (folders.GetPath() != u"\\" && folders.OnInput({.type = OS_INPUT_KEY_DOWN, .a = KEY_DOWN})) {
    }
    folders.OnInput({.type = OS_INPUT_KEY_DOWN, .a = KEY_RIGHT});
    folders.OnInput({.type = OS_INPUT_KEY_DOWN, .a = KEY_DOWN});
    EXPECT_NE(folders.GetPath(), u"\\") << "it has opened";
}

TEST(Dialog, PicturesStayInsideOfTheWindow) {
    EXPECT_EQ(DnPlaceInBox({28, 50, 488, 186}, {460, 136}, {512, 360}), (Rect4i{28, 50, 488, 186}));
    EXPECT_EQ(DnPlaceInBox({28, 50, 488, 186}, {512, 360}, {512, 360}), (Rect4i{0, 0, 512, 360}));
    EXPECT_EQ(DnPlaceInBox({400, 0, 500, 20}, {200, 100}, {512, 360}), (Rect4i{312, 0, 512, 100}));
}
