/*
 * Provides the table of fonts for each language, size and use, the character ranges of the glyph
 * files, and the styles of texts. Ranges and styles are constants, while the font rows are built
 * on the first request because their file names are made at run time. Positions matter throughout,
 * as the getters go by index alone.
 */
#include "Text/ConstFont.h"

#include "Base/Assert.h"
#include "Base/File.h"
#include "Graphics/GrFont.h"
#include "Text/ConstFile.h"
#include "Text/Lang.h"

namespace {

constexpr u32 s_fontHeights[CONST_FONTS] = {14, 14, 16, 20, 17, 22, 25, 40};
constexpr f32 s_fontSizes[CONST_FONT_SIZES] = {1, 1.15f, 1.3f, 1.5f, 1.75f};
// All others use those of English.
constexpr u32 s_fontLanguages[] = {LANG_ENGLISH, LANG_FRENCH, LANG_POLISH, LANG_RUSSIAN, LANG_PSEUDO};
// 8 fonts in 5 sizes for 5 languages make the 200 rows.
static_assert(CONST_FONTS * CONST_FONT_SIZES * arrsize(s_fontLanguages) == CONST_FONT_ROWS);

// The position is the number of the glyph file, so a range can't move without its file: file 3
// holds 0x180 to 0x24F.
constexpr ConstFontRange s_glyphCache[CONST_FONT_FILES] = {
    {0x21, 0x7E},                                                            // ASCII
    {0xA1, 0xFF},     {0x100, 0x17F},                                        // Latin
    {0x180, 0x24F},   {0x370, 0x3FF},                                        // more Latin, Greek
    {0x400, 0x45F},   {0x460, 0x4FF},                                        // Cyrillic
    {0x2010, 0x2044}, {0x20A0, 0x20BF},                                      // punctuation, currencies
    {0x2190, 0x21FF}, {0x2200, 0x22FF}, {0x25A0, 0x25FF}, {0x2600, 0x266F},  // arrows, mathematics, shapes
};
static_assert(CONST_FONT_FILES == GLYPH_FILES);

// The rows point into names of the same object, so a copy would still refer to the names of the
// original.
struct Fonts {
    ConstFont s_fontTable[CONST_FONT_ROWS];
    // There is no index for the language, because the glyph files don't depend on it: the rows of
    // all languages share these names, and each language writes the same ones again.
    char16_t names[CONST_FONT_SIZES][CONST_FONTS][CONST_FONT_FILES][FILE_ID_MAX_PATH];

    Fonts() {
        // The order of the loops fixes the index: (language place * 5 + size step) * 8 + font.
        // Russian, at place 3, in size step 2 with font 1 is row 137.
        ConstFont* row = s_fontTable;
        for (const u32 language : s_fontLanguages)
            for (u32 sizeStep = 0; sizeStep < CONST_FONT_SIZES; ++sizeStep)
                for (u32 font = 0; font < CONST_FONTS; ++font)
                    Fill(row++, language, sizeStep, font);
    }
    void Fill(ConstFont* row, u32 language, u32 sizeStep, u32 font) {
        // Adding a half rounds to the nearest pixel: 14 * 1.15 is 16.1 and gives 16. The width is
        // six sevenths of that, rounded down to 13.
        const u32 height = static_cast<u32>(static_cast<f32>(s_fontHeights[font]) * s_fontSizes[sizeStep] + 0.5f);
        *row = {language, sizeStep, font, 0, {height * 6 / 7, height}, 0, {}};
        for (u32 file = 0; file < CONST_FONT_FILES; ++file) {
            row->files[file] = names[sizeStep][font][file];
            FileIdToPath(ConstFileGlyphs(sizeStep, font, file), names[sizeStep][font][file]);
        }
    }
};

constexpr u32 SHADOW = GR_TEXT_SHADOW_DOWN_RIGHT;
// Rows stand in the order of ETextStyle, since the getter doesn't compare the style column. The
// styles for books have dark letters and no shadow.
constexpr ConstTxtStyle s_textStyleTable[TEXT_STYLES] = {
    {TEXT_STYLE_BODY, FONT_BODY, SHADOW, 0xF0, 0xF0, 0xF0, u"BODY"},
    {TEXT_STYLE_BODY_EMPHASIS, FONT_BODY_EMPHASIS, SHADOW, 0xFF, 0xFF, 0xFF, u"BODY_EMPHASIS"},
    {TEXT_STYLE_BODY_DEEMPHASIS, FONT_BODY, SHADOW, 0xA0, 0xA0, 0xA0, u"BODY_DEEMPHASIS"},
    {TEXT_STYLE_CONTROL, FONT_BODY, SHADOW, 0xF0, 0xF0, 0xF0, u"CONTROL"},
    {TEXT_STYLE_CONTROL_DISABLED, FONT_BODY, SHADOW, 0x7F, 0x7F, 0x7F, u"CONTROL_DISABLED"},
    {TEXT_STYLE_CONTROL_HIGHLIGHT, FONT_BODY, SHADOW, 0xFF, 0xF5, 0xDF, u"CONTROL_HIGHLIGHT"},
    {TEXT_STYLE_TITLEBAR, FONT_TITLEBAR, SHADOW, 0xFF, 0xEA, 0xB8, u"TITLEBAR"},
    {TEXT_STYLE_HEADER_1, FONT_HEADER_1, SHADOW, 0xFF, 0xEA, 0xB8, u"HEADER_1"},
    {TEXT_STYLE_HEADER_2, FONT_HEADER_2, SHADOW, 0xFF, 0xEA, 0xB8, u"HEADER_2"},
    {TEXT_STYLE_BANNER_SUB, FONT_BANNER_SUB, SHADOW, 0xFF, 0xFF, 0xFF, u"BANNER_SUB"},
    {TEXT_STYLE_BANNER, FONT_BANNER, SHADOW, 0xFF, 0xFF, 0xFF, u"BANNER"},
    {TEXT_STYLE_CINECAPTION, FONT_CINECAPTION, SHADOW, 0xFF, 0xFF, 0xFF, u"CINECAPTION"},
    {TEXT_STYLE_BOOK_BODY, FONT_BODY, 0, 0x3B, 0x2B, 0x1C, u"BOOK_BODY"},
    {TEXT_STYLE_BOOK_TITLE, FONT_HEADER_1, 0, 0x3B, 0x2B, 0x1C, u"BOOK_TITLE"},
    {TEXT_STYLE_BOOK_HEADER, FONT_HEADER_2, 0, 0x3B, 0x2B, 0x1C, u"BOOK_HEADER"},
};

}  // namespace

const ConstFont& ConstFontGet(u32 index) {
    ASSERT(index < CONST_FONT_ROWS);
    // Built once, on the first call; later calls only read it.
    static const Fonts fonts;
    return fonts.s_fontTable[index];
}

std::span<const ConstFontRange, CONST_FONT_FILES> ConstFontGetGlyphCache() {
    return s_glyphCache;
}

const ConstTxtStyle& ConstTxtStyleGet(u32 index) {
    ASSERT(index < TEXT_STYLES);
    return s_textStyleTable[index];
}
