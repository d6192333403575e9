#include <gtest/gtest.h>

#include "Base/Key.h"
#include "Event/OsInput.h"
#include "Platform/PlatWindowFind.h"
#include "Platform/XServer.h"
#include "Setup/DnDialog.h"
#include "Setup/DnEdit.h"

namespace {

constexpr GrColor BLACK = 0xFF000000;

class CPainted : public CDnDialog {
public:
    CPainted() : CDnDialog(u"Painted", {120, 80}) {}
    void Paint(const OsWindowImage& image) override {
        CDnDialog::Paint(image);
        size = {image.width, image.height};
        pixels.assign(image.pixels, image.pixels + std::size_t{image.rowBytes} * image.height);
    }
    u32 Blue(u32 x, u32 y) const { return pixels[(y * size.x + x) * 3]; }
    bool HasDark(const Rect4i& rect) const {
        for (i32 y = rect.top; y < rect.bottom; ++y)
            for (i32 x = rect.left; x < rect.right; ++x)
                if (Blue(static_cast<u32>(x), static_cast<u32>(y)) < 100) return true;
        return false;
    }

    Coord2u size;
    std::vector<u8> pixels;
};

}  // namespace

TEST(Window, WithoutADisplayItIsClosed) {
    unsetenv("DISPLAY");
    CPainted window;
    EXPECT_FALSE(window.IsOpen());
    EXPECT_FALSE(OsWindowPump(true));
}

TEST(Window, DrawsItsControlsInOrder) {
    CXServer server;
    ASSERT_EQ(std::system("setxkbmap fr"), 0);
    CPainted window;
    ASSERT_TRUE(window.IsOpen());
    window.Add({new CDnFill({0, 0, 120, 80}, 0xFFFFFFFF), new CDnFill({0, 0, 60, 40}, 0x80000000),
                new CDnBar(1, {60, 70, 120, 80}, BLACK),
                new CDnText(2, {10, 40, 60, 80}, BLACK, OS_TEXT_WRAP, u"mmmmmmm mmm")});
    window.SetValue(1, 2048);
    while (window.pixels.empty())
        OsWindowPump(false);
    EXPECT_TRUE(PlatWindowActivate(u"Halcyra", u"Painted")) << "a second copy of the program finds it";
    EXPECT_EQ(window.size, (Coord2u{120, 80}));
    EXPECT_EQ(window.Blue(5, 5), 127u);
    EXPECT_EQ(window.Blue(89, 75), 0u);
    EXPECT_EQ(window.Blue(90, 75), 255u);
    EXPECT_TRUE(window.HasDark({10, 40, 60, 55}));
    EXPECT_TRUE(window.HasDark({10, 57, 60, 70})) << "the second line";

    // Somebody types faster than the window draws.
    CDnEdit* const edit = new CDnEdit(3, {0, 0, 80, 80}, true, 100, u"mmm mmm mmm mmm");
    window.Add({edit});
    window.pixels.clear();
    while (window.pixels.empty())
        OsWindowPump(false);
    window.OnEvent({.type = OS_INPUT_KEY_DOWN, .a = KEY_TAB});
    for (u32 i = 0; i < 10; ++i)
        window.OnEvent({.type = OS_INPUT_KEY_DOWN, .a = KEY_BACKSPACE});
    for (const u32 key : {KEY_UP, KEY_DOWN, KEY_END})
        window.OnEvent({.type = OS_INPUT_KEY_DOWN, .a = key});
    window.OnEvent({.type = OS_INPUT_CHAR, .a = 'x'});
    EXPECT_EQ(edit->GetText(), u"mmm mx");
    window.OnEvent({.type = OS_INPUT_MOUSE_DOWN, .x = 1, .y = 5});
    window.OnEvent({.type = OS_INPUT_MOUSE_MOVE, .x = 60, .y = 75});
    window.OnEvent({.type = OS_INPUT_CHAR, .a = 'y'});
    EXPECT_EQ(edit->GetText(), u"y") << "what is selected is typed over";
    ASSERT_EQ(std::system("xdotool keydown Control_L"), 0);
    window.OnEvent({.type = OS_INPUT_KEY_DOWN, .a = 'Q'});  // a French one has A there
    window.OnEvent({.type = OS_INPUT_CHAR, .a = 'z'});
    EXPECT_EQ(edit->GetText(), u"z");

    OsWindowEndAll();
    EXPECT_FALSE(OsWindowPump(true));
    EXPECT_FALSE(CPainted().IsOpen());
}
