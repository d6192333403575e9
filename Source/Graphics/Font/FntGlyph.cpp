#include <bit>

#include "Graphics/Font/FntGlyphInternal.h"

// ---- Characters ----

u32 FntGlyph::Measure(std::span<const u8> stream, u32 streamOffset, u32 rangeIndex) {
    offset = streamOffset;
    range = rangeIndex;
    return FntRleMeasure(stream.data() + streamOffset, stream.data() + stream.size());
}

void FntGlyph::ComputeInk(const u8* stream, const Coord2u& cell, u32 threshold, bool measure) {
    ink = {};
    FntRle rle;
    rle.Init(stream + offset);
    if (!measure) {
        std::fill(std::begin(ink.width), std::end(ink.width), rle.m_width);
        return;
    }
    u32 right[FNT_QUARTERS] = {};  // behind the last ink
    std::fill(std::begin(ink.left), std::end(ink.left), ~0u);
    for (u32 y = 0; y < rle.m_height; ++y) {
        const u32 quarter = std::min(FNT_QUARTERS - 1, FNT_QUARTERS * (rle.m_top + y) / cell.y);
        u8 value;
        for (u32 x = 0; x < rle.m_width;) {
            const u32 count = rle.TakeSpan(rle.m_width - x, &value);
            if (value >= threshold) {
                ink.left[quarter] = std::min(ink.left[quarter], x);
                right[quarter] = std::max(right[quarter], x + count);
            }
            x += count;
        }
    }
    for (u32 i = 0; i < FNT_QUARTERS; ++i)
        ink.width[i] = right[i] ? right[i] - ink.left[i] : 0;
    ink.valid = true;
}

void FntGlyph::Draw(u8* dest, const u8* stream, u32 pitch, const Rect4i& clip) const {
    FntRle rle;
    rle.Init(stream + offset);
    const i32 glyphTop = static_cast<i32>(rle.m_top), width = static_cast<i32>(rle.m_width);
    const i32 top = std::max(clip.top, glyphTop);
    const i32 bottom = std::min(clip.bottom, glyphTop + static_cast<i32>(rle.m_height));
    const i32 columns = std::min(clip.right, width) - clip.left;
    if (bottom <= top || columns <= 0) return;
    dest += static_cast<std::size_t>(top - clip.top) * pitch;
    rle.Skip(static_cast<u32>((top - glyphTop) * width + clip.left));
    for (i32 y = top;;) {
        u8 value;
        for (u32 x = 0; x < static_cast<u32>(columns);) {
            const u32 end = x + rle.TakeSpan(static_cast<u32>(columns) - x, &value);
            if (!value) x = end;
            for (; x < end; ++x)
                dest[x] = std::max(dest[x], value);
        }
        if (++y == bottom) break;
        dest += pitch;
        rle.Skip(static_cast<u32>(width - columns));
    }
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
    Reset(end + advance);
    return end;
}

u32 FntPen::Approach(const FntInk& ink, u32 spacing) {
    u32 inkRight = 0;
    for (u32 i = 0; i < FNT_QUARTERS; ++i) {
        if (!ink.width[i]) continue;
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
