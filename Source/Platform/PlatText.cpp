/*
 * Lays out and draws a line of text with FreeType, in fonts that fontconfig has sorted by how well
 * they suit the request. Creating a font only collects the candidates and opens one for the
 * metrics; the others are opened when a character first needs them. Measuring, fitting and drawing
 * all go through the same layout loop, which picks a face for each character and hands the glyph
 * to a callback, so the three share one way of advancing. Drawing blends the glyphs' grey bitmaps
 * into the caller's pixels.
 */
#include "Platform/PlatText.h"

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_SYNTHESIS_H

#include <algorithm>
#include <cstring>
#include <vector>

// The candidates, faces and isTried run in parallel: one index means the same font in all three.
struct PlatFont {
    FT_Library library;
    FcFontSet* candidates;       // the best first
    std::vector<FT_Face> faces;  // of the candidates; null while not opened, or when that failed
    // Tells a face that failed to open from one not yet opened, as both are null.
    std::vector<bool> isTried;
    PlatFontParams params;
    i32 ascent = 0;  // of the first face
    i32 descent = 0;
};

namespace {

// Rounds to the nearest pixel: 95 gives 127 >> 6 = 1, and 96 gives 128 >> 6 = 2.
constexpr i32 Pixels(FT_Pos value) {  // from 1/64
    return static_cast<i32>((value + 32) >> 6);
}

// Maps names of Windows fonts to generic families; other names go to fontconfig as they are, which
// finds a substitute if need be.
const char* FamilyOf(const char* face) {
    if (!face || !std::strcmp(face, "MS Shell Dlg") || !std::strcmp(face, "Verdana")) return "sans-serif";
    return std::strcmp(face, "Courier New") ? face : "monospace";
}

FcFontSet* FindFonts(const PlatFontParams& params) {
    FcPattern* pattern = FcPatternCreate();
    FcPatternAddString(pattern, FC_FAMILY, reinterpret_cast<const FcChar8*>(FamilyOf(params.face)));
    FcPatternAddInteger(pattern, FC_WEIGHT, params.isBold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
    FcPatternAddBool(pattern, FC_SCALABLE, FcTrue);
    FcConfigSubstitute(nullptr, pattern, FcMatchPattern);
    FcDefaultSubstitute(pattern);
    FcResult result;
    // FcTrue drops fonts that add no characters to those before them, which keeps the list short.
    FcFontSet* fonts = FcFontSort(nullptr, pattern, FcTrue, nullptr, &result);
    FcPatternDestroy(pattern);
    // An empty set instead of null lets the callers read nfont without a test.
    return fonts ? fonts : FcFontSetCreate();
}

// A height of characters is that of the em; one of lines holds ascent and descent.
void SetSize(FT_Face face, i32 height) {
    FT_Size_RequestRec request{};
    request.type = height < 0 ? FT_SIZE_REQUEST_TYPE_NOMINAL : FT_SIZE_REQUEST_TYPE_REAL_DIM;
    // FreeType counts in 1/64 of a pixel: a height of -15 asks for 960, and 0 is treated as 1.
    request.height = std::max(1, std::abs(height)) * 64;
    FT_Request_Size(face, &request);
}

FT_Face OpenFace(PlatFont* font, u32 index) {
    if (font->isTried[index]) return font->faces[index];
    // Set before the attempt, so that a broken file isn't opened again for each character.
    font->isTried[index] = true;
    FcPattern* pattern = font->candidates->fonts[index];
    FcChar8* file;
    i32 faceIndex = 0;
    FT_Face face;
    FcPatternGetInteger(pattern, FC_INDEX, 0, &faceIndex);
    if (FcPatternGetString(pattern, FC_FILE, 0, &file) != FcResultMatch ||
        FT_New_Face(font->library, reinterpret_cast<const char*>(file), faceIndex, &face))
        return nullptr;
    SetSize(face, font->params.height);
    return font->faces[index] = face;
}

// The first face that has the character, else the first of all; null when the system has no font.
FT_Face FindFace(PlatFont* font, char32_t character) {
    for (u32 i = 0; i < font->faces.size(); ++i) {
        FcCharSet* characters;
        // The character set comes from fontconfig's pattern, so fonts that lack the character
        // needn't be opened.
        if (FcPatternGetCharSet(font->candidates->fonts[i], FC_CHARSET, 0, &characters) != FcResultMatch ||
            !FcCharSetHasChar(characters, character))
            continue;
        if (FT_Face face = OpenFace(font, i)) return face;
    }
    return font->faces.empty() ? nullptr : OpenFace(font, 0);
}

// Joins a surrogate pair and moves the index past both units: D83D DE00 gives 0x10000 + 0xF400 +
// 0x200 = 0x1F600. A surrogate without its partner is returned as it is.
char32_t ReadCharacter(std::u16string_view text, u32* index) {
    const char32_t unit = text[(*index)++];
    if (unit >> 10 != 0xD800 >> 10 || *index == text.size() || text[*index] >> 10 != 0xDC00 >> 10) return unit;
    return 0x10000 + ((unit & 0x3FF) << 10) + (text[(*index)++] & 0x3FF);
}

// Calls place(glyph, x, units up to its end, right end) for every character until it answers false.
template <class Place>
void LayOut(PlatFont* font, std::u16string_view text, i32 loadFlags, Place place) {
    i32 x = 0;
    for (u32 i = 0; i < text.size();) {
        const char32_t character = ReadCharacter(text, &i);
        const FT_Face face = FindFace(font, character);
        // A character that can't be loaded is skipped and takes no width.
        if (!face || FT_Load_Char(face, character, loadFlags | FT_LOAD_TARGET_LIGHT)) continue;
        // Must come before the advance is read, since emboldening widens that, too.
        if (font->params.isBold && !(face->style_flags & FT_STYLE_FLAG_BOLD)) FT_GlyphSlot_Embolden(face->glyph);
        const i32 right = x + Pixels(face->glyph->advance.x);
        if (!place(face->glyph, x, i, right)) return;
        x = right;
    }
}

void BlendPixel(u8* pixel, GrColor color, u32 alpha) {
    // Only three bytes change, the lowest of the colour first. Adding 127 rounds to nearest: 255
    // over 0 with alpha 128 gives (32640 + 127) / 255 = 128.
    for (u32 i = 0; i < 3; ++i)
        pixel[i] = static_cast<u8>(((color >> 8 * i & 255) * alpha + pixel[i] * (255 - alpha) + 127) / 255);
}

void DrawGlyph(const PlatTextImage& image, FT_GlyphSlot glyph, Coord2i origin, const Rect4i& clip, GrColor color) {
    const FT_Bitmap& bitmap = glyph->bitmap;
    if (bitmap.pixel_mode != FT_PIXEL_MODE_GRAY) return;  // a picture in colours of its own
    const i32 left = origin.x + glyph->bitmap_left, top = origin.y - glyph->bitmap_top;
    const i32 right = std::min(clip.right, left + static_cast<i32>(bitmap.width));
    const i32 bottom = std::min(clip.bottom, top + static_cast<i32>(bitmap.rows));
    // The loops start and end inside the clip, so a glyph that lies outside draws nothing.
    for (i32 y = std::max(top, clip.top); y < bottom; ++y)
        for (i32 x = std::max(left, clip.left); x < right; ++x)
            BlendPixel(image.pixels + y * i64{image.rowBytes} + x * i64{image.pixelBytes}, color,
                       bitmap.buffer[(y - top) * bitmap.pitch + x - left]);
}

}  // namespace

PlatFont* PlatFontCreate(const PlatFontParams& params) {
    PlatFont* font = new PlatFont{};
    font->params = params;
    FT_Init_FreeType(&font->library);
    font->candidates = FindFonts(params);
    font->faces.resize(static_cast<std::size_t>(font->candidates->nfont));
    font->isTried.resize(font->faces.size());
    // The face that serves 'x' sets the line height for the whole font, even where other faces
    // step in. Without a font both values stay 0.
    if (const FT_Face face = FindFace(font, 'x')) {
        font->ascent = Pixels(face->size->metrics.ascender);
        // FreeType's descender is negative below the baseline; turned round, it can be added to
        // the ascent.
        font->descent = Pixels(-face->size->metrics.descender);
    }
    return font;
}

void PlatFontDestroy(PlatFont* font) {
    FT_Done_FreeType(font->library);  // and its faces
    FcFontSetDestroy(font->candidates);
    delete font;
}

u32 PlatFontGetHeight(PlatFont* font) {
    return static_cast<u32>(font->ascent + font->descent);
}

u32 PlatTextGetWidth(PlatFont* font, std::u16string_view text) {
    i32 width = 0;
    LayOut(font, text, FT_LOAD_DEFAULT, [&](FT_GlyphSlot, i32, u32, i32 right) {
        width = right;
        return true;
    });
    return static_cast<u32>(width);
}

u32 PlatTextFit(PlatFont* font, std::u16string_view text, u32 width) {
    u32 count = 0;
    LayOut(font, text, FT_LOAD_DEFAULT, [&](FT_GlyphSlot, i32, u32 end, i32 right) {
        // With characters 8 pixels wide and a width of 20, the right ends are 8, 16 and 24, so two
        // fit. The count is in UTF-16 units and never splits a pair.
        if (static_cast<u32>(right) > width) return false;
        count = end;
        return true;
    });
    return count;
}

void PlatTextDraw(PlatFont* font, const PlatTextImage& image, Coord2i position, const Rect4i& clip, GrColor color,
                  std::u16string_view text) {
    // Cutting the clip to the image keeps all writes within the pixels, even when the caller's
    // clip reaches beyond them.
    const Rect4i inside = {std::max(0, clip.left), std::max(0, clip.top),
                           std::min(static_cast<i32>(image.width), clip.right),
                           std::min(static_cast<i32>(image.height), clip.bottom)};
    const i32 baseline = position.y + font->ascent;
    i32 width = 0;
    LayOut(font, text, FT_LOAD_RENDER, [&](FT_GlyphSlot glyph, i32 x, u32, i32 right) {
        DrawGlyph(image, glyph, {position.x + x, baseline}, inside, color);
        width = right;
        return true;
    });
    // The underline is one row just below the baseline, drawn last because its length is known
    // only after the layout.
    if (!font->params.isUnderlined || baseline + 1 < inside.top || baseline + 1 >= inside.bottom) return;
    for (i32 x = std::max(inside.left, position.x); x < std::min(inside.right, position.x + width); ++x)
        BlendPixel(image.pixels + (baseline + 1) * i64{image.rowBytes} + x * i64{image.pixelBytes}, color, 255);
}
