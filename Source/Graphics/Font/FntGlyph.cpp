/*
 * Draws characters into rows of coverage, finds them by code and spaces them by their ink.
 * ComputeInk measures where a picture's ink lies in the quarters of the cell, and FntPen places
 * characters by those edges: Approach finds the position first, then Place moves the edges behind
 * the new ink. FntHash keeps its characters in one array, home slots first and displaced entries
 * behind them, linked by index.
 */
#include <bit>

#include "Graphics/Font/FntGlyphInternal.h"

namespace {

// Sixteen pixels at a time; those behind the last column change nothing.
using Pixels [[gnu::vector_size(FNT_SLACK)]] = u8;

Pixels Load(const u8* pixels) {
    Pixels result;
    std::memcpy(&result, pixels, sizeof result);
    return result;
}

void DrawPixels(u8* dest, const u8* source, i32 columns) {
    static constexpr u8 MASKS[2 * FNT_SLACK] = {255, 255, 255, 255, 255, 255, 255, 255,
                                                255, 255, 255, 255, 255, 255, 255, 255};
    const Pixels before = Load(dest);
    // The window into MASKS begins with as many 255s as columns remain: for 5 it starts at MASKS +
    // 11 and holds 5 times 255, then 11 zeros. Masked pixels are 0 and lose the comparison below,
    // so dest keeps its bytes there.
    const Pixels drawn = Load(source) & Load(MASKS + FNT_SLACK - std::min<i32>(FNT_SLACK, columns));
    const Pixels result = before > drawn ? before : drawn;
    std::memcpy(dest, &result, sizeof result);
}

}  // namespace

// ---- Characters ----

void FntGlyph::ComputeInk(const u8* pixels, const Coord2u& cell, u32 threshold, bool measure) {
    ink = {};
    if (!measure) {
        std::fill(std::begin(ink.width), std::end(ink.width), picture.dims.x);
        return;
    }
    u32 right[FNT_QUARTERS] = {};  // behind the last ink
    std::fill(std::begin(ink.left), std::end(ink.left), ~0u);
    const u8* pixel = pixels + offset;
    for (u32 y = 0; y < picture.dims.y; ++y) {
        // With cell.y 16, row 8 of the cell gives 4 * 8 / 16 = 2, the third quarter. The minimum
        // keeps rows below the cell in the last one.
        const u32 quarter = std::min(FNT_QUARTERS - 1, FNT_QUARTERS * (picture.top + y) / cell.y);
        for (u32 x = 0; x < picture.dims.x; ++x) {
            if (*pixel++ < threshold) continue;
            ink.left[quarter] = std::min(ink.left[quarter], x);
            right[quarter] = std::max(right[quarter], x + 1);
        }
    }
    // right is 0 just where no ink was found, since x + 1 is at least 1; left is then still ~0 and
    // must not be used.
    for (u32 i = 0; i < FNT_QUARTERS; ++i)
        ink.width[i] = right[i] ? right[i] - ink.left[i] : 0;
    ink.valid = true;
}

void FntGlyph::Draw(u8* dest, const u8* pixels, u32 pitch, const Rect4i& clip) const {
    const i32 glyphTop = static_cast<i32>(picture.top), width = static_cast<i32>(picture.dims.x);
    const i32 top = std::max(clip.top, glyphTop);
    const i32 bottom = std::min(clip.bottom, glyphTop + static_cast<i32>(picture.dims.y));
    const i32 columns = std::min(clip.right, width) - clip.left;
    if (bottom <= top || columns <= 0) return;
    dest += static_cast<std::size_t>(top - clip.top) * pitch;
    const u8* source = pixels + offset + (top - glyphTop) * width + clip.left;
    for (i32 y = top; y < bottom; ++y, dest += pitch, source += width)
        for (i32 x = 0; x < columns; x += FNT_SLACK)
            DrawPixels(dest + x, source + x, columns - x);
}

// ---- The table of a range ----

void FntHash::Init() {
    m_glyphs.Clear();
    m_glyphs.SetChunk(4);
    m_mask = 2047;
}

void FntHash::SetSlotCount(u32 count) {
    m_mask = std::bit_ceil(count) - 1;
}

void FntHash::Add(char16_t code, const FntGlyph& glyph) {
    ASSERT(code);
    if (m_glyphs.IsEmpty()) m_glyphs.SetCountZeroed(m_mask + 1);
    const u32 home = code & m_mask;
    // The newest entry takes the home slot, so Find meets it first; the older one moves to the end
    // and keeps its own next. With 128 slots, code 321 displaces code 65 from slot 65, to index
    // 128 if nothing moved before.
    if (m_glyphs[home].code) m_glyphs[home].next = m_glyphs.Add(m_glyphs[home]);
    FntGlyph& slot = m_glyphs[home];
    const u32 next = slot.next;
    slot = glyph;
    slot.code = code;
    slot.next = next;
}

FntGlyph* FntHash::Next(const FntGlyph* previous, char16_t* code) {
    for (FntGlyph* glyph = previous ? m_glyphs.Data() + (previous - m_glyphs.Data()) + 1 : m_glyphs.begin();
         glyph != m_glyphs.end(); ++glyph) {
        if (!glyph->code) continue;
        *code = glyph->code;
        return glyph;
    }
    return nullptr;
}

// ---- The pen ----

void FntPen::Reset(u32 value) {
    pen = value;
    std::fill(std::begin(right), std::end(right), value);
}

u32 FntPen::AdvanceBlank(u32 advance) {
    const u32 end = std::max(pen, *std::max_element(std::begin(right), std::end(right)));
    // The edges move to one value with the pen, so no later character slides under ink before the
    // blank.
    Reset(end + advance);
    return end;
}

u32 FntPen::Approach(const FntInk& ink, u32 spacing) {
    u32 inkRight = 0;
    for (u32 i = 0; i < FNT_QUARTERS; ++i) {
        if (!ink.width[i]) continue;
        // An edge at 20 and ink that starts at column 2 put the pen at 18 or further right.
        // Quarters where this character has no ink don't hold it back.
        pen = std::max(pen, ink.left[i] <= right[i] ? right[i] - ink.left[i] : right[i]);
        inkRight = std::max(inkRight, ink.left[i] + ink.width[i]);
    }
    pen += spacing;
    // At most a third of the character slides under the ink before it.
    for (const u32 edge : right)
        if (edge >= inkRight / 3) pen = std::max(pen, edge - inkRight / 3);
    return pen;
}

u32 FntPen::Place(const FntInk& ink, u32 advance) {
    pen += advance;
    if (!ink.valid) {
        std::fill(std::begin(right), std::end(right), std::max(right[0] + advance, pen + ink.width[0]));
        return right[0];
    }
    u32 result = pen;
    for (u32 i = 0; i < FNT_QUARTERS; ++i) {
        right[i] = std::max(right[i] + advance, pen + (ink.width[i] ? ink.left[i] + ink.width[i] : 0));
        result = std::max(result, right[i]);
    }
    return result;
}
