#pragma once
#include <span>

#include "Base/Array.h"
#include "Graphics/GrTypes.h"

// How a line of text becomes textured quads. The visible part of the line is cut into bands of at most 256
// columns, each with a picture on one of the pages (FntPageInternal.h). The coverage of a band is turned into colours
// by a ramp, in which every possible result stands ready.
//
// Columns count from the left edge of the text, rows from its top. On the screen x grows to the right and y
// upwards, and the text's origin is its lower left corner.

constexpr u32 FONT_MAX_CY = 256;  // no line has so many rows

class FntBand {
public:
    // `layout`: size of the line in pixels, which is drawn `height` high.
    void Init(f32 height, const Coord3f& origin, const Rect4f& clip, const Coord2u& layout);
    u32 GetCount() const;
    // The columns and rows that a band shows, and those of its picture, which also has the columns beside them, for
    // effects that look at neighbours.
    Rect4i GetShown(u32 index) const;
    Rect4i GetRect(u32 index) const;
    Coord2u GetDims(u32 index) const {  // of the picture
        const Rect4i rect = GetRect(index);
        return {static_cast<u32>(rect.Width()), static_cast<u32>(rect.Height())};
    }
    u8* Clear(const Coord2u& dims);  // the band's coverage, all 0, in rows of dims.x bytes

    u32 m_firstColumn = 0, m_endColumn = 0;
    u32 m_firstRow = 0, m_endRow = 0;

private:
    TArray<u8> m_coverage;
};

// ---- Colours ----
struct FntThresholds {
    u8 alphaStart = 0;  // up to here nothing is seen
    u8 alphaFull = 1;
    u8 base = 1;  // the text's own colour; darker below, lighter above
    u8 highlight = 1;
    bool operator==(const FntThresholds&) const = default;
};

constexpr u32 FONT_RAMP_NORMAL = 0;
constexpr u32 FONT_RAMP_BLENDED_BLACK = 1;  // 16 rows: over a black shadow of growing strength
constexpr u32 FONT_RAMP_ROWS = 17;
using FntRamp = GrColor[FONT_RAMP_ROWS][256];

const FntRamp& FntColorGetRamp(GrColor color, const FntThresholds& thresholds);
void FntColorAge(bool freeAll);  // after every frame; forgets what wasn't asked for in 6000 frames

// ---- Effects ----
// Colours the coverage of a band. Effects are bits of EGrTextFlag, one at a time.
void FontConvert(GrColor* dest, u32 destWidth, const u8* coverage, const Coord2u& bandDims, u32 effects,
                 const FntRamp& ramp);

// ---- Quads ----
struct FntVertex {
    Coord3f position;
    Coord2f uv;
};
struct FntPlace;
// Four vertices and six indices for each band, which has its picture at one of the places. Indices count from the first
// vertex.
void FntGeoBuild(f32 height, const Coord3f& origin, const Coord2u& layout, const FntBand& band,
                 std::span<const FntPlace> places, TArray<FntVertex>* vertices, TArray<u16>* indices);
