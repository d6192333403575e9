#include "Pack/Glyphs.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <vector>

#include "Graphics/Font/FntRle.h"

namespace {

// Parts of a line: capitals with their accents above the baseline, the tails of letters below it.
constexpr f32 EM = 0.9f;
constexpr f32 BASELINE = 0.76f;

// The fullest level would be drawn lighter than the colour of the text.
constexpr u32 FULL_LEVEL = 15;

void Append(TArray<u8>* stream, const FT_Bitmap& bitmap, i32 top, i32 lineHeight) {
    const i32 firstRow = std::max(0, -top);
    const i32 rows = std::min(static_cast<i32>(bitmap.rows), lineHeight - top) - firstRow;
    if (!bitmap.width || rows <= 0) {
        FntRleEncode(stream, {0, {1, 1}}, std::vector<u8>(1));
        return;
    }
    std::vector<u8> levels;
    for (i32 y = firstRow; y < firstRow + rows; ++y)
        for (u32 x = 0; x < bitmap.width; ++x)
            levels.push_back(
                static_cast<u8>((bitmap.buffer[y * bitmap.pitch + static_cast<i32>(x)] * FULL_LEVEL + 127) / 255));
    FntRleEncode(stream, {static_cast<u32>(top + firstRow), {bitmap.width, static_cast<u32>(rows)}}, levels);
}

}  // namespace

bool GlyphsRender(TArray<u8>* stream, const char* fontFile, u32 lineHeight, char16_t first, char16_t last) {
    FT_Library library;
    FT_Face face;
    if (FT_Init_FreeType(&library)) return false;
    const bool isOpen = !FT_New_Face(library, fontFile, 0, &face);
    if (isOpen) {
        const f32 height = static_cast<f32>(lineHeight);
        FT_Set_Char_Size(face, 0, static_cast<FT_F26Dot6>(height * EM * 64), 72, 72);
        const i32 baseline = static_cast<i32>(height * BASELINE + 0.5f);
        for (u32 code = first; code <= last; ++code) {
            // Stems that fill whole pixels are sharper than their true width.
            const u32 index = FT_Get_Char_Index(face, code);
            const bool isDrawn = index && !FT_Load_Glyph(face, index, FT_LOAD_RENDER | FT_LOAD_FORCE_AUTOHINT);
            Append(stream, isDrawn ? face->glyph->bitmap : FT_Bitmap{}, baseline - face->glyph->bitmap_top,
                   static_cast<i32>(lineHeight));
        }
    }
    FT_Done_FreeType(library);
    return isOpen;
}
