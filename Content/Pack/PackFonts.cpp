/*
 * Queues the jobs that turn typefaces into the glyph files of the pack. One job draws the small
 * digits from the table of strings here; each of the others renders one row of the font table, a
 * file for each range of letters. Both kinds collect encoded glyphs in a stream and store it under
 * an id.
 */
#include <string_view>

#include "Graphics/Font/FntRle.h"
#include "Pack/Glyphs.h"
#include "Pack/Pack.h"
#include "Text/ConstFile.h"
#include "Text/ConstFont.h"
#include "Text/ConstHudFile.h"

namespace {

constexpr const char* SANS = "LinBiolinum_R.otf";
constexpr const char* SANS_BOLD = "LinBiolinum_RB.otf";
constexpr const char* SERIF = "LinLibertine_R.otf";
constexpr const char* SERIF_DISPLAY = "LinLibertine_DR.otf";
// Indexed by the font of a ConstFont row, so the order has to follow that numbering. Several fonts
// share a typeface.
constexpr const char* s_fontFiles[CONST_FONTS] = {SANS,  SANS_BOLD, SERIF,         SERIF,
                                                  SERIF, SERIF,     SERIF_DISPLAY, SERIF_DISPLAY};

// Too small for letters that are drawn by rule. The rows of 0 to 9 and the colon, one above the other.
constexpr u32 DIGIT_HEIGHT = 7;
constexpr std::string_view DIGITS[DIGIT_HEIGHT] = {
    " ##    #   ##   ##    #  ####  ##  ####  ##   ##   ", "#  #  ##  #  # #  #  ##  #    #  #    # #  # #  #  ",
    "#  #   #     #    # # #  ###  #       # #  # #  # #", "#  #   #    #   ##  ####    # ###    #   ##   ###  ",
    "#  #   #   #      #   #     # #  #   #  #  #    # #", "#  #   #  #    #  #   #  #  # #  #  #   #  # #  #  ",
    " ##   ### ####  ##    #   ##   ##   #    ##   ##   ",
};

void PackChartDigits() {
    constexpr u32 WIDTH = 5, FULL_LEVEL = 15;
    TArray<u8> stream;
    // Each letter from ( to > gets an entry, in order. Those that aren't drawn get a single empty
    // pixel, so that the later ones keep their places.
    for (char16_t letter = '('; letter <= '>'; ++letter) {
        // A digit has four columns and a gap: 7 starts at column 35 and ends with 38. The colon
        // has only column 50, the last of a row. Below 0 the subtraction wraps, but left isn't
        // used then.
        const u32 left = (letter - u'0') * WIDTH, width = letter == ':' ? 1 : WIDTH - 1;
        if (letter < '0' || letter > ':') {
            FntRleEncode(&stream, {0, {1, 1}}, std::vector<u8>(1));
            continue;
        }
        std::vector<u8> levels;
        for (const std::string_view row : DIGITS)
            for (u32 x = left; x < left + width; ++x)
                levels.push_back(row[x] == '#' ? FULL_LEVEL : 0);
        FntRleEncode(&stream, {0, {width, DIGIT_HEIGHT}}, levels);
    }
    PackStore(FILE_CHART_DIGITS, {stream.begin(), stream.end()});
}

}  // namespace

void PackFonts() {
    PackAddJob(PackChartDigits);
    for (u32 index = 0; index < CONST_FONTS * CONST_FONT_SIZES; ++index) {  // those of the first language
        // The index is copied, as the loop's variable may be gone when the job runs.
        PackAddJob([index] {
            const ConstFont& row = ConstFontGet(index);
            const std::string file = std::string(PACK_FONTS) + s_fontFiles[row.font];
            for (u32 range = 0; range < CONST_FONT_FILES; ++range) {
                const ConstFontRange& letters = ConstFontGetGlyphCache()[range];
                TArray<u8> stream;
                if (!GlyphsRender(&stream, file.c_str(), row.extents.y, static_cast<char16_t>(letters.first),
                                  static_cast<char16_t>(letters.last)))
                    PackError(file, "can't be read. ./play installs it");
                PackStore(ConstFileGlyphs(row.sizeStep, row.font, range), {stream.begin(), stream.end()});
            }
        });
    }
}
