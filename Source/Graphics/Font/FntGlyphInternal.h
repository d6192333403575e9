#pragma once
#include "Graphics/Font/FntRle.h"

// Where the ink of characters is, and how a line of text is spaced by it: each character moves to the left
// until its ink, looked at in four quarters of the line's height, nearly touches that of the ones before.

constexpr u32 FNT_QUARTERS = 4;  // of the cell's height, the top one first

struct FntInk {
    u32 left[FNT_QUARTERS] = {};   // first column with ink
    u32 width[FNT_QUARTERS] = {};  // up to the last one; 0: no ink
    bool valid = false;            // measured; else each quarter has the whole width of the picture
};

// One character: where its pixels are, and its ink.
struct FntGlyph {
    // `pixels`: those of its range, here and below.
    void ComputeInk(const u8* pixels, const Coord2u& cell, u32 threshold, bool measure);
    // Draws the part inside `clip` (pixels of the cell), whose corner is at `dest`. Where characters overlap the
    // stronger coverage stays. Both need room for FNT_SLACK more bytes behind them.
    void Draw(u8* dest, const u8* pixels, u32 pitch, const Rect4i& clip) const;

    u32 offset = 0;  // of its pixels
    FntPicture picture;
    FntInk ink;
    u32 range = 0;
    char16_t code = 0;  // 0: an empty slot
    u32 next = 0;       // entry of the same home slot; 0: none
};
constexpr u32 FNT_SLACK = 16;

// The characters of one range by their code.
class FntHash {
public:
    void Init();
    void SetSlotCount(u32 count);                    // before the first is added; rounded up to a power of two
    void Add(char16_t code, const FntGlyph& glyph);  // the last one added under a code is found
    const FntGlyph* Find(char16_t code) const {
        if (!code || m_glyphs.IsEmpty()) return nullptr;
        for (u32 index = code & m_mask;; index = m_glyphs[index].next) {
            const FntGlyph& glyph = m_glyphs[index];
            if (glyph.code == code) return &glyph;
            if (!glyph.next) return nullptr;
        }
    }
    FntGlyph* Next(const FntGlyph* previous, char16_t* code);  // null: from the start

private:
    TArray<FntGlyph> m_glyphs;  // the home slots, then those that had to move
    u32 m_mask = 0;
};

// The end of a line of text, in pixels from its start.
struct FntPen {
    u32 pen = 0;
    u32 right[FNT_QUARTERS] = {};  // behind the last ink of each quarter

    void Reset(u32 value);
    void Clear() { Reset(0); }
    u32 AdvanceBlank(u32 advance);                 // answers where the blank begins
    u32 Approach(const FntInk& ink, u32 spacing);  // to the place of the next character
    u32 Place(const FntInk& ink, u32 advance);     // answers the right end of the line
};

// How often each value of coverage occurs.
struct FntHist {
    u32 counters[256];
};
void FntHistBuild(FntHist* hist, std::span<const u8> pixels);
u8 FntHistPeak(const FntHist& hist, u32 first, u32 last);  // the most frequent value
u8 FntHistPercentile(const FntHist& hist, u32 first, u32 last, u32 percent);

struct FntDefaultFont {
    char16_t first, last;
    std::span<const u8> stream;
    Coord2u cell;
};
FntDefaultFont FntGetDefaultFont();
