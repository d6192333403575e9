/*
 * Draws lines of text into a picture of 480 by 260 and compares it with a named one, once for
 * fonts and sizes and once for effects. The fixture holds the device and the height reached so
 * far, so successive calls of Draw stack their lines without overlap. A test has to clear the
 * device before its first line.
 */
#include <gtest/gtest.h>

#include "Graphics/GrFont.h"
#include "Graphics/GrModel.h"
#include "Graphics/Picture.h"

namespace {

struct TextPicture : testing::Test {
    // In a font of the folder, whose files hold the characters from '!' to '~'; null: the built-in one.
    void Draw(const char* fontName, u32 cell, const char16_t* text, GrColor color, u32 flags = 0, f32 scale = 1) {
        HGrFont font = fontName ? GrFontCreate(false, {cell, cell}) : GrFontCreateDefault();
        if (fontName) GrFontAddFile(font, '!', '~', TestFilePath(fontName).c_str());
        const f32 height = static_cast<f32>(cell) * scale;
        // Both are filled in by GrFontFitText and then shape the model. It gets the same height
        // and flags as the model, so that the measured width belongs to the text as drawn.
        u32 count;
        f32 width;
        GrFontFitText(font, text, 1000, static_cast<f32>(m_device.m_dims.x), height, flags, &count, &width);
        // Moves on before drawing, by the line's height and a gap of 4. The first line of Sizes,
        // 40 high, lies between 212 and 252; its seven lines end at 63 and the nine of Effects at
        // 31, which is the room left for more.
        m_top -= height + 4;
        const HGrModel model = GrFontBuildModel(font, text, count, height, {8, m_top, 1},
                                                {8, m_top, 8 + width, m_top + height}, color, flags);
        GrModelSetFrustum(model);
        GrDeviceRender({}, {&model, 1}, 0);
        HandleClose(model);
        HandleClose(font);
    }
    CPictureDevice m_device{{480, 260}};
    // Starts afresh for each test, since GoogleTest makes a new fixture every time.
    f32 m_top = 256;
};

}  // namespace

TEST_F(TextPicture, Sizes) {
    GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, 0xFF1B1916);
    Draw("Graphics/Fonts/Banner", 40, u"Tarn Hollow", 0xFFFFEAB8);
    Draw("Graphics/Fonts/Header", 20, u"The Mill at the Landing Stage", 0xFFA68D5B);
    Draw("Graphics/Fonts/Body", 14, u"\"Illness kills millions,\" says Will; bring 1,234 gold (or 56%).", 0xFFFFFFFF);
    Draw("Graphics/Fonts/Body", 14, u"WAVE TO YOU, Ay! [Esc] quick brown foxes jump over lazy dogs?", 0xFFFFEAB8);
    // Needs the built-in font, because the font files are added for '!' to '~' alone and these
    // letters lie beyond.
    Draw(nullptr, 21, u"Za\u017c\u00f3\u0142\u0107 g\u0119\u015bl\u0105 ja\u017a\u0144, Gr\u00f6\u00dfe, \u00c9t\u00e9",
         0xFF7FB0D8);
    Draw(nullptr, 21, u"Twice as large", 0xFF66803D, 0, 2);
    Draw(nullptr, 21, u"And smaller than it was made", 0xFFFFFFFF, 0, 2.0f / 3);
    EXPECT_TRUE(m_device.LooksLike("TextSizes"));
}

TEST_F(TextPicture, Effects) {
    GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, 0xFF7FB0D8);
    Draw(nullptr, 21, u"Plain text over a light sky", 0xFFFFFFFF);
    Draw(nullptr, 21, u"Bold text, too", 0xFFFFFFFF, GR_TEXT_BOLD);
    Draw(nullptr, 21, u"With an outline", 0xFFFFEAB8, GR_TEXT_OUTLINE);
    Draw(nullptr, 21, u"With a halo", 0xFFFFEAB8, GR_TEXT_HALO);
    Draw(nullptr, 21, u"With a shadow below", 0xFFFFFFFF, GR_TEXT_SHADOW_DOWN_RIGHT);
    Draw(nullptr, 21, u"With a shadow above", 0xFFFFFFFF, GR_TEXT_SHADOW_UP_LEFT);
    Draw(nullptr, 21, u"Inverse", 0xFF8C4632, GR_TEXT_INVERSE);
    Draw(nullptr, 21, u"Underlined or struck", 0xFF2F5F6B, GR_TEXT_UNDERLINE | GR_TEXT_STRIKE);
    // The alpha of 0x80 makes this black text half transparent.
    Draw(nullptr, 21, u"_Save and e_xit", 0x80000000, GR_TEXT_HOTKEY);
    EXPECT_TRUE(m_device.LooksLike("TextEffects"));
}
