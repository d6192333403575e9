#include "Pack/Glyphs.h"
#include "Pack/Pack.h"
#include "Text/ConstFile.h"
#include "Text/ConstFont.h"

namespace {

constexpr const char* SANS = "LinBiolinum_R.otf";
constexpr const char* SANS_BOLD = "LinBiolinum_RB.otf";
constexpr const char* SERIF = "LinLibertine_R.otf";
constexpr const char* SERIF_DISPLAY = "LinLibertine_DR.otf";
constexpr const char* s_fontFiles[CONST_FONTS] = {SANS,  SANS_BOLD, SERIF,         SERIF,
                                                  SERIF, SERIF,     SERIF_DISPLAY, SERIF_DISPLAY};

}  // namespace

void PackFonts() {
    for (u32 index = 0; index < CONST_FONTS * CONST_FONT_SIZES; ++index) {  // those of the first language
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
