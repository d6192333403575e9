/*
 * Measures and draws text with several fonts and checks only what holds for any font. Widths must
 * grow with each character, and PlatTextFit must be the inverse of PlatTextGetWidth. Drawing must
 * change pixels inside the clip rectangle and nowhere else, and must bear positions outside the
 * picture.
 */
#include "Platform/PlatText.h"

#include <gtest/gtest.h>

#include <vector>

// Which fonts there are differs from system to system, and so do the pixels: only the layout is tested.

TEST(PlatText, MeasuresAndFits) {
    const struct {
        PlatFontParams params;
        // A positive height is that of the whole line, so the range is narrow. A negative one is
        // that of the characters alone, and the line may be a good deal higher.
        u32 least, most;  // height of a line
    } cases[] = {
        {{.height = 20}, 19, 21},
        {{.height = -20}, 20, 32},
        {{.height = -20, .isBold = true, .face = "MS Shell Dlg"}, 20, 32},
        {{.height = 16, .isUnderlined = true, .face = "Courier New"}, 15, 17},
    };
    for (const auto& c : cases) {
        PlatFont* font = PlatFontCreate(c.params);
        EXPECT_GE(PlatFontGetHeight(font), c.least);
        EXPECT_LE(PlatFontGetHeight(font), c.most);
        const std::u16string_view text = u"Vessel \u00fc\u4e00\U0001F600!";
        u32 last = 0;
        for (u32 count = 1; count <= text.size(); ++count) {
            // The emoji takes two units, 0xD83D and 0xDE00. A cut after the first would leave half
            // a pair, whose width means nothing. 0xD83D >> 10 is 54, the same as 0xD800 >> 10, so
            // that count is passed over.
            if (text[count - 1] >> 10 == 0xD800 >> 10) continue;  // half a character
            const u32 width = PlatTextGetWidth(font, text.substr(0, count));
            EXPECT_GT(width, last);
            // At exactly the measured width all characters fit, and with one pixel less at least
            // one must drop out.
            EXPECT_EQ(PlatTextFit(font, text, width), count);
            EXPECT_LT(PlatTextFit(font, text, width - 1), count);
            last = width;
        }
        PlatFontDestroy(font);
    }
}

TEST(PlatText, DrawsInsideItsRectangle) {
    constexpr u32 WIDTH = 120, HEIGHT = 40;
    PlatFont* font = PlatFontCreate({.height = 24, .isUnderlined = true});
    const Rect4i clip = {10, 5, 60, 30};
    for (const u32 pixelBytes : {3u, 4u}) {
        // Every byte starts as 77, so any other value afterwards was written by the drawing.
        std::vector<u8> pixels(WIDTH * HEIGHT * pixelBytes, 77);
        // The text begins left of the picture and of the clip rectangle, so its first letters are
        // cut.
        PlatTextDraw(font, {pixels.data(), WIDTH, HEIGHT, WIDTH * pixelBytes, pixelBytes}, {-5, 3}, clip, 0xFF2000,
                     u"Wonderful things");
        u32 changed = 0;
        for (u32 i = 0; i < pixels.size(); ++i) {
            if (pixels[i] == 77) continue;
            ++changed;
            const i32 x = static_cast<i32>(i / pixelBytes % WIDTH), y = static_cast<i32>(i / pixelBytes / WIDTH);
            // Right and bottom are exclusive: of the columns, 10 to 59 may change.
            EXPECT_TRUE(x >= clip.left && x < clip.right && y >= clip.top && y < clip.bottom);
            // With four bytes to a pixel, the fourth must stay as it was.
            EXPECT_LT(i % pixelBytes, 3u);
        }
        EXPECT_GT(changed, 100u);
        // Far outside of the picture.
        PlatTextDraw(font, {pixels.data(), WIDTH, HEIGHT, WIDTH * pixelBytes, pixelBytes}, {-500, 900},
                     {-1000, -1000, 1000, 1000}, 0, u"W");
    }
    PlatFontDestroy(font);
}
