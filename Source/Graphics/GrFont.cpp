/*
 * Turns a line of text into a model of textured quads. Glyph pictures are decoded from font files
 * or, for many characters these lack, drawn with a system font and kept. A walk along the line
 * places the glyphs; the line is then cut into bands, and each band is drawn as coverage, coloured
 * through a ramp and written to a place on a shared page. Neighbouring bands on one page become
 * one geoset, which holds its places until it is destroyed. The first AddRange also sets the
 * font's thresholds, so it must come before any text is looked up.
 */
#include "Graphics/GrFont.h"

#include <unordered_map>
#include <vector>

#include "Base/Log.h"
#include "Graphics/FileInternal.h"
#include "Graphics/Font/FntBitmapInternal.h"
#include "Graphics/Font/FntGlyphInternal.h"
#include "Graphics/Font/FntPageInternal.h"
#include "Graphics/GeosetInternal.h"
#include "Graphics/GrModel.h"
#include "Platform/PlatText.h"

namespace {

// A little below the faintest level, which would be drawn far too strong if alpha grew from 0: edges are smooth.
constexpr u8 ALPHA_START = FNT_LEVELS[1] * 3 / 4;

// The pixels of all glyphs lie in one array and a glyph knows only its offset, so the array may
// move while it grows.
struct Range {
    char16_t first, last;
    TArray<u8> pixels;
    FntHash glyphs;
};

class CGrFont : public CRefObject {
public:
    // Estimates that hold until a range brings an 'x' or an 'l' to measure. A cell 32 high gives
    // baseline 25, middle 19 and spacing 2.
    explicit CGrFont(const Coord2u& cell)
        : m_cell(cell), m_baseline(cell.y * 4 / 5), m_middle(cell.y * 3 / 5), m_spacing(1 + cell.y / 28) {}
    ~CGrFont() override {
        if (m_systemFont) PlatFontDestroy(m_systemFont);
        FntColorAge(true);
    }

    void AddRange(char16_t first, char16_t last, std::span<const u8> file, const char16_t* name);
    const FntGlyph* Find(char16_t code) {
        // Where ranges overlap, the one added first wins. A character missing from one range is
        // still looked for in the later ones before it is borrowed.
        for (const Range& range : m_ranges)
            if (code >= range.first && code <= range.last)
                if (const FntGlyph* glyph = range.glyphs.Find(code)) return glyph;
        return Borrow(code);
    }

    const Coord2u m_cell;
    FntThresholds m_thresholds;
    u32 m_baseline;  // row under the letters
    u32 m_middle;    // row for a line through them
    u32 m_spacing;   // columns between the ink of two letters
    // Glyphs name their range by its index here, so ranges may be appended but not removed or
    // reordered.
    std::vector<Range> m_ranges;

private:
    void SetThresholds(const Range& range);
    void MeasureLetters(const Range& range);
    const FntGlyph* Borrow(char16_t code);

    PlatFont* m_systemFont = nullptr;  // both null and empty before they are needed
    // Adding to this map does not move its elements, so glyph pointers already placed in a line
    // survive the borrowing of further characters.
    std::unordered_map<char16_t, FntGlyph> m_borrowed;
    u32 m_borrowedRange = 0;  // for their pixels
};

CGrFont* FromHandle(HGrFont font) {
    CGrFont* ptr = HandleGet<CGrFont>(font, GR_KEY_FONT);
    ASSERT(ptr);
    return ptr;
}

// Letters are spaced by their ink, everything else by the width of its picture.
bool IsLetter(char16_t code) {
    // Leaves A to Z, a to z and the codes 192 to 383.
    return code >= 'A' && code <= 383 && !(code > 'Z' && code <= 96) && !(code >= 123 && code <= 191);
}

// The file has one record per character in order of code, and only decoding a record tells where
// the next begins. Damage therefore ends the loop, while the characters before it stay usable; a
// file that ends early merely leaves the rest out.
void CGrFont::AddRange(char16_t first, char16_t last, std::span<const u8> file, const char16_t* name) {
    ASSERT(first && first <= last);
    Range range{first, last, {}, {}};
    range.glyphs.Init();
    range.glyphs.SetSlotCount(last - first + 1u);
    // The counter is wider than char16_t because with a last of 0xFFFF a 16-bit one would wrap and
    // never pass it.
    for (u32 code = first; code <= last && !file.empty(); ++code) {
        // The offset is taken before the decoder appends the pixels, and the range number is the
        // index that the push_back at the end will give.
        FntGlyph glyph{
            .offset = range.pixels.Count(), .picture = {}, .ink = {}, .range = static_cast<u32>(m_ranges.size())};
        const u32 recordBytes = FntRleDecode(file, &glyph.picture, &range.pixels);
        if (!recordBytes) {
            LogMsg(LOG_ERROR, "Glyph file '%s' is damaged at character %u", name, code);
            break;
        }
        range.glyphs.Add(static_cast<char16_t>(code), glyph);
        file = file.subspan(recordBytes);
    }
    // All characters of a font look alike, so the first range speaks for all.
    if (m_ranges.empty()) SetThresholds(range);
    // Halfway between the two alpha levels: 30 and 90 give 60. This needs the thresholds, so it
    // cannot move above SetThresholds.
    const u32 inkThreshold = (m_thresholds.alphaStart + m_thresholds.alphaFull) / 2u;
    char16_t code;
    for (FntGlyph* glyph = nullptr; (glyph = range.glyphs.Next(glyph, &code));)
        glyph->ComputeInk(range.pixels.Data(), m_cell, inkThreshold, IsLetter(code));
    // Reads the ink widths computed just above, and must run before the range is moved away.
    MeasureLetters(range);
    std::memset(range.pixels.Append(FNT_SLACK), 0, FNT_SLACK);
    m_ranges.push_back(std::move(range));
}

// The results are ordered on purpose. Base is at least 2, so that the levels 1 to base - 1
// searched for alphaFull are never an empty range, and alphaFull is at least one above
// ALPHA_START, so that the two never coincide.
void CGrFont::SetThresholds(const Range& range) {
    FntHist hist;
    FntHistBuild(&hist, range.pixels.Span());
    // The inside of the letters is what there is most of; all that is lighter is there for highlights.
    const u32 base = std::max<u32>(2, FntHistPeak(hist, FntHistPercentile(hist, 1, 254, 50), 255));
    const u8 alphaFull = std::max<u8>(ALPHA_START + 1, FntHistPercentile(hist, 1, base - 1, 90));
    // The lower bound is held at 255 for the case that base is already the brightest level.
    const u8 highlight = FntHistPercentile(hist, std::min(base + 1, 255u), 255, 95);
    m_thresholds = {ALPHA_START, alphaFull, static_cast<u8>(base), highlight};
}

void CGrFont::MeasureLetters(const Range& range) {
    // An 'x' stands on the baseline without reaching below it. With its top at row 10 and a height
    // of 12, the baseline is 22 and the middle 16.
    if (const FntGlyph* glyph = range.glyphs.Find('x')) {
        m_baseline = glyph->picture.top + glyph->picture.dims.y;
        m_middle = glyph->picture.top + glyph->picture.dims.y / 2;
    }
    if (const FntGlyph* glyph = range.glyphs.Find('l')) {
        // Stems need room between them, which the serifs of some fonts give.
        u32 stem = ~0u, widest = 0;
        for (const u32 width : glyph->ink.width) {
            if (width) stem = std::min(stem, width);
            widest = std::max(widest, width);
        }
        // The narrowest inked part of the 'l' is its stem, and what the widest has beyond it is
        // serif. In a cell 28 high 3 columns are wanted: widths of 2 and 4 give serifs of 2 and
        // leave the spacing at 2, while an even width of 2 raises it to 3. Without any ink the min
        // makes serifs 0 instead of wrapping.
        const u32 wanted = 1 + m_cell.y / 14, serifs = widest - std::min(stem, widest);
        if (wanted > serifs) m_spacing = std::max(m_spacing, wanted - serifs);
    }
}

// Players write in more languages than the files have letters for. The others come from the system's fonts.
const FntGlyph* CGrFont::Borrow(char16_t code) {
    // Halves of surrogate pairs are no characters by themselves, and private codes have no agreed
    // picture, so neither is asked of the system.
    constexpr char16_t FIRST = 0x250, SURROGATES = 0xD800, PRIVATE_END = 0xF900;
    if (code < FIRST || (code >= SURROGATES && code < PRIVATE_END)) return nullptr;
    // The entry is made before it is known whether the system can draw the character. If it
    // cannot, the empty picture stays behind and later calls return null at once.
    const auto [found, isNew] = m_borrowed.try_emplace(code);
    FntGlyph& glyph = found->second;
    if (!isNew) return glyph.picture.dims.x ? &glyph : nullptr;
    if (!m_systemFont) {
        m_systemFont = PlatFontCreate({.height = static_cast<i32>(m_cell.y)});
        m_borrowedRange = static_cast<u32>(m_ranges.size());
        // Its first and last are 0, and layout stops at a zero character, so Find passes over this
        // range and its glyphs are reached only through m_borrowed.
        m_ranges.emplace_back();
    }
    const std::u16string_view text(&code, 1);
    const Coord2u dims = {PlatTextGetWidth(m_systemFont, text), m_cell.y};
    if (!dims.x) return nullptr;
    constexpr u32 PIXEL_BYTES = 3;
    std::vector<u8> image(dims.x * dims.y * PIXEL_BYTES);
    const Rect4i all = {0, 0, static_cast<i32>(dims.x), static_cast<i32>(dims.y)};
    PlatTextDraw(m_systemFont, {image.data(), dims.x, dims.y, dims.x * PIXEL_BYTES, PIXEL_BYTES}, {}, all, 0xFFFFFF,
                 text);
    TArray<u8>& pixels = m_ranges[m_borrowedRange].pixels;
    // Takes off the zero tail that the previous borrowed glyph left, so that glyphs follow each
    // other directly and one tail ends the array. The min covers the first glyph, when there is no
    // tail yet.
    pixels.Truncate(pixels.Count() - std::min(pixels.Count(), FNT_SLACK));
    glyph = {.offset = pixels.Count(), .picture = {0, dims}, .ink = {}, .range = m_borrowedRange};
    // The text is white on black, so the first of the three bytes stands for the pixel. Its value
    // is scaled to an index into the levels: if there were 16, a 128 would become 128 * 15 / 255 =
    // 7.
    for (std::size_t i = 0; i < image.size(); i += PIXEL_BYTES)
        pixels.Add(FNT_LEVELS[image[i] * (arrsize(FNT_LEVELS) - 1) / 255]);
    std::memset(pixels.Append(FNT_SLACK), 0, FNT_SLACK);
    glyph.ComputeInk(pixels.Data(), m_cell, 0, false);
    return &glyph;
}

// ---- Layout: a walk along the line ----

class CLine {
public:
    CLine(CGrFont& font, u32 textFlags)
        : m_font(font),
          m_hasHotkey(textFlags & GR_TEXT_HOTKEY),
          m_spacing(font.m_spacing + (textFlags & GR_TEXT_BOLD ? 1 : 0)) {}

    // Places a character; m_glyph is null when it has no picture.
    void Add(char16_t code) {
        m_glyph = nullptr;
        // A mark lasts for exactly one character: the underscore sets it, and the next call turns
        // it into the underline. Of two underscores in a row the second is drawn, underlined.
        m_isUnderlined = m_isMarked;
        m_isMarked = false;
        if (m_hasHotkey && code == '_' && !m_isUnderlined) {
            m_isMarked = true;
            return;
        }
        if (code == ' ' || code == 0xA0) {
            m_pen.AdvanceBlank(std::max(1u, m_font.m_cell.x / 3));
            // Blanks move the end of the line too, so trailing spaces count in the measured width.
            m_right = m_pen.pen;
            return;
        }
        m_glyph = m_font.Find(code);
        if (!m_glyph) return;
        m_pen.Approach(m_glyph->ink, m_spacing);
        m_right = m_pen.Place(m_glyph->ink, 0);
    }

    FntPen m_pen;     // its place is that of the character
    u32 m_right = 0;  // end of the line
    const FntGlyph* m_glyph = nullptr;
    bool m_isUnderlined = false;

private:
    CGrFont& m_font;
    const bool m_hasHotkey;
    const u32 m_spacing;
    bool m_isMarked = false;  // the next one is the hot key
};

struct PlacedGlyph {
    const FntGlyph* glyph;
    u32 x;
};
struct Stroke {  // a horizontal line through or under the text
    u32 left, right, row;
};

// What a line of text consists of; kept between calls for its memory.
struct Layout {
    Coord2u dims;
    TArray<PlacedGlyph> glyphs;
    TArray<Stroke> strokes;
    FntBand band;
    TArray<FntPlace> places;  // of each band
    TArray<FntVertex> vertices;
    TArray<u16> indices;
};

// Everything here is in pixels of the font's cell; scaling to the wanted height comes later. Both
// arrays are emptied first because the layout still holds the previous line.
void LayOut(Layout* layout, CGrFont& font, const char16_t* text, u32 length, u32 textFlags) {
    layout->glyphs.Truncate(0);
    layout->strokes.Truncate(0);
    CLine line(font, textFlags);
    for (u32 i = 0; i < length && text[i]; ++i) {
        line.Add(text[i]);
        if (!line.m_glyph) continue;
        layout->glyphs.Add({line.m_glyph, line.m_pen.pen});
        if (line.m_isUnderlined) layout->strokes.Add({line.m_pen.pen, line.m_right, font.m_baseline + 1});
    }
    // Lines along the whole text can only be added after the walk, when its right end is known.
    if (textFlags & GR_TEXT_UNDERLINE) layout->strokes.Add({0, line.m_right, font.m_baseline + 1});
    if (textFlags & GR_TEXT_STRIKE) layout->strokes.Add({0, line.m_right, font.m_middle});
    layout->dims = {line.m_right, font.m_cell.y};
}

// Draws the part of the line inside rect into a buffer whose first pixel is the rect's top left
// corner. Glyphs that cross the edge of a band are drawn in both bands, each time clipped to its
// share.
const u8* DrawBand(Layout* layout, const CGrFont& font, const Rect4i& rect, const Coord2u& dims) {
    u8* coverage = layout->band.Clear(dims);
    for (const PlacedGlyph& placed : layout->glyphs) {
        const i32 x = static_cast<i32>(placed.x);
        if (x >= rect.right) continue;
        const i32 hidden = std::max(0, rect.left - x);  // columns of the glyph before the band
        // For a band from column 200, a glyph at 190 hides 10 columns and starts at buffer column
        // 0; one at 210 hides none and starts at column 10.
        placed.glyph->Draw(coverage + x + hidden - rect.left, font.m_ranges[placed.glyph->range].pixels.Data(), dims.x,
                           {hidden, rect.top, rect.right - x, rect.bottom});
    }
    const i32 thickness = std::max(1, static_cast<i32>(font.m_cell.y) / 16);
    for (const Stroke& stroke : layout->strokes) {
        const i32 left = std::max(rect.left, static_cast<i32>(stroke.left));
        const i32 right = std::min(rect.right, static_cast<i32>(stroke.right));
        const i32 row = static_cast<i32>(stroke.row);
        for (i32 y = std::max(row, rect.top); y < std::min(row + thickness, rect.bottom); ++y)
            for (i32 x = left; x < right; ++x) {
                u8& pixel = coverage[(y - rect.top) * static_cast<i32>(dims.x) + x - rect.left];
                // The brighter value wins, so a line does not dim the highlights of letters it
                // crosses, and elsewhere it has the level of their insides.
                pixel = std::max(pixel, font.m_thresholds.base);
            }
    }
    return coverage;
}

// The quads of a line that show one page.
class CFntGeoset final : public CGrGeoset {
public:
    // Vertices and indices are copied, since the layout's arrays are overwritten by the next text.
    // Each place is a quad of 4 vertices and 6 indices.
    CFntGeoset(std::span<const FntPlace> places, const FntVertex* vertices, const u16* indices)
        : CGrGeoset(MakeVertices(vertices, static_cast<u32>(places.size())), static_cast<u32>(places.size()) * 6,
                    static_cast<u16*>(MemDup(indices, places.size() * 6 * sizeof(u16)))),
          m_places(places.begin(), places.end()) {}
    // The places are taken in GrFontBuildModel and given back here, so a part of a page is not
    // reused while a geoset still shows it.
    ~CFntGeoset() override { std::for_each(m_places.begin(), m_places.end(), FntPageGiveBack); }

private:
    static CGrVertices* MakeVertices(const FntVertex* vertices, u32 quads) {
        return new CGrVertices(quads * 4, GR_FVF_POSITION | GR_FVF_TEXCOORDS(1),
                               MemDup(vertices, quads * 4 * sizeof(FntVertex)), {GrGroup()});
    }
    const std::vector<FntPlace> m_places;
};

}  // namespace

HGrFont GrFontCreate(bool, const Coord2u& cell) {
    ASSERT(cell.x && cell.y && cell.y < FONT_MAX_CY);
    return HandleCreate<HGrFont>(new CGrFont(cell), "HGrFont", GR_KEY_FONT);
}

HGrFont GrFontCreateDefault() {
    const FntDefaultFont builtIn = FntGetDefaultFont();
    const HGrFont font = GrFontCreate(false, builtIn.cell);
    FromHandle(font)->AddRange(builtIn.first, builtIn.last, builtIn.stream, u"");
    return font;
}

void GrFontAddFile(HGrFont font, char16_t first, char16_t last, const char16_t* fileName) {
    CGrFont* ptr = FromHandle(font);
    CGrFileWait file;
    file.Open(fileName);
    // AddRange decodes into arrays of its own, so the file's bytes are not needed after this call.
    file.Take([&](std::span<const u8> bytes) {
        ptr->AddRange(first, last, bytes, fileName);
        return true;
    });
}

Coord2u GrFontGetMetrics(HGrFont font) {
    return FromHandle(font)->m_cell;
}

void GrFontFitText(HGrFont font, const char16_t* text, u32 length, f32 width, f32 height, u32 textFlags,
                   u32* characters, f32* fittedWidth) {
    ASSERT(characters || fittedWidth);
    ASSERT(height > 0);
    ASSERT(text);
    constexpr f32 SAME_PIXEL = 0.01f;  // so that a text fits into the width that was measured for it
    CGrFont& ptr = *FromHandle(font);
    const f32 scale = height / static_cast<f32>(ptr.m_cell.y);
    // The limit is converted to font pixels instead of scaling every glyph: text 16 high from a
    // cell of 32 has scale 0.5, so a width of 100 leaves room for 200.01.
    const f32 room = width / scale + SAME_PIXEL;
    CLine line(ptr, textFlags);
    u32 count = 0, right = 0;
    for (; count < length && text[count]; ++count) {
        line.Add(text[count]);
        if (static_cast<f32>(line.m_right) > room) break;
        // Kept apart from the line's own end, which already includes the character that did not
        // fit when the loop breaks.
        right = line.m_right;
    }
    if (characters) *characters = count;
    if (fittedWidth) *fittedWidth = static_cast<f32>(right) * scale;
}

HGrModel GrFontBuildModel(HGrFont font, const char16_t* text, u32 length, f32 height, const Coord3f& origin,
                          const Rect4f& lineRect, GrColor color, u32 textFlags) {
    // One layout serves all calls and is never freed, so two calls must not run at the same time.
    static Layout& layout = *new Layout;
    CGrFont& ptr = *FromHandle(font);
    LayOut(&layout, ptr, text, length, textFlags);
    FntBand& band = layout.band;
    band.Init(height, origin, lineRect, layout.dims);

    const FntRamp& ramp = FntColorGetRamp(color, ptr.m_thresholds);
    layout.places.Truncate(0);
    for (u32 i = 0; i < band.GetCount(); ++i) {
        const Coord2u dims = band.GetDims(i);
        // The coverage lives in the band's one buffer, which the next turn clears, so it has to be
        // converted to the page before the loop goes on.
        const u8* coverage = DrawBand(&layout, ptr, band.GetRect(i), dims);
        const FntPlace place = FntPageTake(dims);
        FontConvert(FntPageGetPixels(place), FONT_PAGE_SIDE, coverage, dims, textFlags, ramp);
        FntPageShow(place, dims);
        layout.places.Add(place);
    }
    FntGeoBuild(height, origin, layout.dims, band, layout.places.Span(), &layout.vertices, &layout.indices);

    std::vector<HGrGeoset> geosets;
    std::vector<HGrMaterial> materials;
    const std::span<const FntPlace> places = layout.places.Span();
    // Only neighbours are joined: bands on pages 0, 0, 1, 0 give three geosets, each with the
    // material of its page.
    for (std::size_t first = 0, end; first < places.size(); first = end) {
        for (end = first + 1; end < places.size() && places[end].page == places[first].page;)
            ++end;
        // Vertices start at the run's own first quad but indices at the beginning of the array, as
        // they count from the geoset's first vertex. A run from place 3 takes vertices from 12 on
        // and still uses index 0 onwards.
        geosets.push_back(HandleCreate<HGrGeoset>(
            new CFntGeoset(places.subspan(first, end - first), &layout.vertices[static_cast<u32>(first) * 4],
                           layout.indices.Data()),
            "HGrGeoset", GR_KEY_GEOMETRY));
        materials.push_back(FntPageGetMaterial(places[first].page));
    }
    const HGrModel model = GrModelCreate(static_cast<u32>(geosets.size()), geosets.data(), materials.data());
    for (const HGrGeoset geoset : geosets)
        HandleClose(geoset);
    return model;
}

void GrFontReleaseCaches() {
    FntColorAge(true);
    FntPagesFreeUnused(true);
}
