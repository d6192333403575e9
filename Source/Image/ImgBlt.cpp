/*
 * Finds a converter for a pair of pixel formats and runs it over whole images or rectangles, level
 * by level. The converters stand in a table that is filled once and asked through ImgBltFind.
 * CPasses turns the answer into one pass, or into two with a strip of ARGB 8888 between them, and
 * holds what a blit needs for all its levels. ImgBlt takes each level from the same level of the
 * source. ImgBltRect does so only while both images round alike and builds the rest from the level
 * above, so it has to go from large levels to small ones.
 */
#include "Image/ImgBlt.h"

#include <algorithm>
#include <cstring>

#include "Base/Array.h"
#include "Base/Math.h"
#include "Image/ImgBltInternal.h"
#include "Image/ImgDxt.h"
#include "Image/ImgMip.h"
#include "Image/ImgPal.h"

namespace {

// ---- The table of converters ----

// Copies pixels, or blocks of the given side.
template <u32 bytes, u32 side>
void CopyArea(const ImgBltArea& area) {
    // A last block that is only partly covered is copied whole: 6 pixels in blocks of 4 make (6 +
    // 3) / 4 = 2 blocks.
    const std::size_t rowBytes = std::size_t{(area.dims.x + side - 1) / side} * bytes;
    const u32 rows = (area.dims.y + side - 1) / side;
    if (!rowBytes || !rows) return;
    // Without gaps between the rows on either side the area is a single run of bytes. Otherwise
    // the rows go one by one, and the padding behind them in the destination stays as it is.
    if (area.destPitch == rowBytes && area.sourcePitch == rowBytes) {
        std::memcpy(area.destBits, area.sourceBits, rows * rowBytes);
        return;
    }
    for (u32 row = 0; row < rows; ++row)
        std::memcpy(area.DestRow(row), area.SourceRow(row), rowBytes);
}

// The size alone picks the copy. 8 and 16 bytes are taken for DXT blocks, so a format with single
// pixels of that size must not come here: its sides would be divided by the block's.
ImgBlitter* GetCopy(u32 format) {
    switch (ImgFmtGetBlockBytes(format)) {
        case 1:
            return CopyArea<1, 1>;
        case 2:
            return CopyArea<2, 1>;
        case 3:
            return CopyArea<3, 1>;
        case 4:
            return CopyArea<4, 1>;
        case 8:
            return CopyArea<8, DXT_BLOCK_CX>;
        case 16:
            return CopyArea<16, DXT_BLOCK_CX>;
        default:
            ASSERT_SWITCH(format);
    }
}

}  // namespace

CImgBltTable::CImgBltTable() {
    for (u32 format = 0; format < GR_FORMAT_INTZ; ++format)  // that one and those behind it are only for devices
        AddCopies(0, {format});
    // For these formats a blend onto the same format is registered as a plain copy, which spares
    // it the decoding.
    AddCopies(GR_BLT_BLEND, {GR_FORMAT_RGB888, GR_FORMAT_RGB565, GR_FORMAT_RGB555, GR_FORMAT_L8, GR_FORMAT_VU88,
                             GR_FORMAT_DXTA, GR_FORMAT_DXTL});
    AddPixels();
    AddEncoders();
    AddDecoders();
    AddBlocks();
}

// A copy has the same format as source and destination, so one format serves as both indices. The
// flags are used as an index just as they are.
void CImgBltTable::AddCopies(u32 flags, std::initializer_list<u32> formats) {
    for (const u32 format : formats)
        m_converters[format][flags][format] = GetCopy(format);
}

ImgBlitter* ImgBltFind(u32 destFormat, u32 sourceFormat, u32 bltFlags) {
    // The first call fills the table, and the language makes other threads wait until that is
    // done. Afterwards it is only read, so converting needs no lock.
    static const CImgBltTable s_table;
    return s_table.Find(destFormat, sourceFormat, bltFlags);
}

// ---- The drivers ----

namespace {

// The way from one format to another, in one pass or two, with what it needs as long as a blit lasts.
class CPasses {
public:
    CPasses(const GrColor* destPalette, u32 destFormat, const GrColor* sourcePalette, u32 sourceFormat, u32 bltFlags);
    ~CPasses() {
        if (m_lookup) ImgPalInverseFree(m_lookup);
    }
    // A copy would free the same lookup a second time.
    CPasses(const CPasses&) = delete;
    CPasses& operator=(const CPasses&) = delete;

    u32 Count() const { return m_second ? 2 : 1; }
    void Convert(u8* dest, u32 destPitch, const u8* source, u32 sourcePitch, const Coord2u& dims);

private:
    // Two passes go over a few rows at a time, so that what lies between them stays in the cache.
    static constexpr u32 SCRATCH_PIXELS = 8192;

    const GrColor* m_destPalette;
    const GrColor* m_sourcePalette;
    // Pitches lead from one row of blocks to the next, so Convert divides pixel rows by these
    // heights.
    u32 m_destBlockCy;
    u32 m_sourceBlockCy;
    ImgBlitter* m_first = nullptr;
    // Stays null when one pass is enough; Count and Convert go by that.
    ImgBlitter* m_second = nullptr;
    // Owned by this object. Exists only for a paletted destination.
    u8* m_lookup = nullptr;
    TArray<GrColor> m_scratch;
};

// A palette passed for a format that has none is dropped, so that two such formats compare as null
// against null and count as having the same palette. Otherwise a stray pointer could force a plain
// copy into two passes.
CPasses::CPasses(const GrColor* destPalette, u32 destFormat, const GrColor* sourcePalette, u32 sourceFormat,
                 u32 bltFlags)
    : m_destPalette(ImgFmtClassify(destFormat) & IMG_FMT_PALETTED ? destPalette : nullptr),
      m_sourcePalette(ImgFmtClassify(sourceFormat) & IMG_FMT_PALETTED ? sourcePalette : nullptr),
      m_destBlockCy(ImgFmtGetBlockDims(destFormat).y),
      m_sourceBlockCy(ImgFmtGetBlockDims(sourceFormat).y) {
    ASSERT(destPalette || !(ImgFmtClassify(destFormat) & IMG_FMT_PALETTED));
    ASSERT(sourcePalette || !(ImgFmtClassify(sourceFormat) & IMG_FMT_PALETTED));

    // Indices keep their meaning only under the same palette.
    if (destFormat != sourceFormat || bltFlags & GR_BLT_BLEND || m_destPalette == m_sourcePalette)
        m_first = ImgBltFind(destFormat, sourceFormat, bltFlags);
    // Either the table has no converter for the pair, or one paletted format stands on both sides
    // with different palettes. The flags go to the second pass alone, since the first one writes
    // to the scratch strip, where there is nothing to blend with or preserve.
    if (!m_first) {
        m_first = ImgBltFind(GR_FORMAT_ARGB8888, sourceFormat, 0);
        m_second = ImgBltFind(destFormat, GR_FORMAT_ARGB8888, bltFlags);
        ASSERT(m_first);
        ASSERT(m_second);
    }
    // Made once here, so that all levels of the blit share it.
    if (m_destPalette) m_lookup = ImgPalInverseCreate(m_destPalette);
}

void CPasses::Convert(u8* dest, u32 destPitch, const u8* source, u32 sourcePitch, const Coord2u& dims) {
    const ImgBltArea area = {dest, m_destPalette, m_lookup, destPitch, source, m_sourcePalette, sourcePitch, dims};
    if (!m_second) {
        m_first(area);
        return;
    }
    // An empty width would divide by zero below. An empty height needs no test, as the loop then
    // doesn't run.
    if (!dims.x) return;
    // Rounded down to whole blocks, so that each strip starts on a border of blocks, but at least
    // one row of blocks. A width of 100 gives 8192 / 100 = 81, so 80 rows; a width of 3000 gives
    // 2, which rounds to 0 and is raised to 4.
    const u32 stripCy = std::min(dims.y, std::max(SCRATCH_PIXELS / dims.x & ~(DXT_BLOCK_CY - 1), DXT_BLOCK_CY));
    m_scratch.SetCount(dims.x * stripCy);
    u8* const scratch = reinterpret_cast<u8*>(m_scratch.Data());
    const u32 scratchPitch = dims.x * sizeof(GrColor);
    for (u32 y = 0; y < dims.y; y += stripCy) {
        // The last strip takes what is left: 100 rows in strips of 32 end with one of 4.
        const Coord2u strip = {dims.x, std::min(stripCy, dims.y - y)};
        // The row is one of blocks: pixel row 32 of a DXT image is its block row 8. The scratch
        // strip is written from its start each time and has no palette.
        m_first({scratch, nullptr, nullptr, scratchPitch, area.SourceRow(y / m_sourceBlockCy), m_sourcePalette,
                 sourcePitch, strip});
        m_second({area.DestRow(y / m_destBlockCy), m_destPalette, m_lookup, destPitch, scratch, nullptr, scratchPitch,
                  strip});
    }
}

// A pitch for each level: the caller's, or those of tightly packed rows.
class CPitches {
public:
    // Given pitches are only pointed to and must outlive this object.
    CPitches(const u32* pitches, u32 format, u32 width, u32 levels) : m_pitches(pitches ? pitches : m_packed) {
        ASSERT(levels < MAX_LEVEL_COUNT);
        if (!pitches) ImgBltCalcPitches(format, width, levels, m_packed);
    }
    u32 operator[](u32 level) const { return m_pitches[level]; }

private:
    u32 m_packed[MAX_LEVEL_COUNT];
    // May point to m_packed of this very object, so a copy of the object would still read the old
    // one's array.
    const u32* m_pitches;
};

}  // namespace

bool ImgBltIsDirect(u32 destFormat, u32 sourceFormat) {
    // Goes by the formats alone; CPasses also weighs the flags and the palettes.
    return ImgBltFind(destFormat, sourceFormat, 0);
}

bool ImgBltIsPossible(u32 destFormat, u32 sourceFormat, u32 bltFlags) {
    // What is to be preserved must exist in the destination: preserving alpha in a format without
    // it leaves a bit in kept that the format doesn't have, and the answer is no.
    const u32 kept = (bltFlags & GR_BLT_PRESERVE_DEST_ALPHA ? u32{IMG_FMT_ALPHA} : 0) |
                     (bltFlags & GR_BLT_PRESERVE_DEST_RGB ? u32{IMG_FMT_COLOR} : 0);
    return !(kept & ~ImgFmtClassify(destFormat)) &&
           (ImgBltFind(destFormat, sourceFormat, bltFlags) || ImgBltFind(destFormat, GR_FORMAT_ARGB8888, bltFlags));
}

void ImgBltCalcPitches(u32 format, u32 width, u32 levels, u32* pitches) {
    const u32 blockCx = ImgFmtGetBlockDims(format).x;
    for (u32 level = 0; level < levels; ++level) {
        // Small levels still take a whole block. A width of 16 with blocks of 4 pixels and 8 bytes
        // gives 32, 16, 8, 8, 8.
        pitches[level] = (width + blockCx - 1) / blockCx * ImgFmtGetBlockBytes(format);
        width = std::max(width / 2, 1u);
    }
}

u32 ImgBlt(u8* const* destBits, const GrColor* destPalette, u32 destFormat, const u32* destPitches,
           const u8* const* sourceBits, const GrColor* sourcePalette, u32 sourceFormat, const u32* sourcePitches,
           const Coord2u& dims, u32 levels, u32 bltFlags) {
    // One object serves all levels, so the converters are looked up only once.
    CPasses passes(destPalette, destFormat, sourcePalette, sourceFormat, bltFlags);
    const CPitches destPitch(destPitches, destFormat, dims.x, levels);
    const CPitches sourcePitch(sourcePitches, sourceFormat, dims.x, levels);
    Coord2u levelDims = dims;
    for (u32 level = 0; level < levels; ++level) {
        ASSERT(destBits[level]);
        ASSERT(sourceBits[level]);
        passes.Convert(destBits[level], destPitch[level], sourceBits[level], sourcePitch[level], levelDims);
        levelDims = ImgHalveDims(levelDims);
    }
    return passes.Count();
}

// ---- Rectangles ----

namespace {

// One side of a rectangle on its way down the levels, in blocks.
struct Span {
    // The end lies just outside. Rounding inwards can put it before the beginning, so IsEmpty
    // doesn't test for equality alone.
    u32 begin, end;
    bool IsEmpty() const { return end <= begin; }
};

// Where a coordinate of level 0 lies in a smaller level: rounded down or up, or what rounding cuts off.
constexpr u32 RoundDown(u32 position, u32 level) {
    return position >> level;
}
constexpr u32 RoundUp(u32 position, u32 level) {
    // Added in 64 bits, as a position near the top of the range would wrap around in 32.
    return static_cast<u32>((position + (u64{1} << level) - 1) >> level);
}
constexpr u32 GetFraction(u32 position, u32 level) {
    return position & ((1u << level) - 1);
}

// What is touched at a level, and what lies wholly inside.
Span GetOuter(const Span& span, u32 level) {
    // A span from 3 to 9 becomes 1 to 5 at level 1.
    return {RoundDown(span.begin, level), RoundUp(span.end, level)};
}
Span GetInner(const Span& span, u32 level) {
    // The same span from 3 to 9 becomes 2 to 4 here; blocks 1 and 4 are only half covered.
    return {RoundUp(span.begin, level), RoundDown(span.end, level)};
}

struct DestImage {
    u8* const* bits;
    u32 format;
    Coord2u dims;
    // Refers to an object of the caller, which has to live longer.
    const CPitches& pitches;

    u8* GetBlock(u32 level, u32 x, u32 y) const {
        return bits[level] + std::size_t{y} * pitches[level] + std::size_t{x} * ImgFmtGetBlockBytes(format);
    }
};

// Makes a part of a level from the level above it.
void ImgBltRebuildRect(const DestImage& dest, u32 level, const Span& x, const Span& y) {
    // Border strips are often empty, at level 0 all of them, so this test has to come before the
    // one for the level.
    if (x.IsEmpty() || y.IsEmpty()) return;
    ASSERT(level);
    const Coord2u block = ImgFmtGetBlockDims(dest.format);
    // Twice the size in the level above, but no more than that level has. A parent 4 pixels wide
    // is one DXT block, and so is its child: 2 * 1 * 4 = 8 is cut to 4.
    const Coord2u parentDims = {std::min(2 * (x.end - x.begin) * block.x, std::max(dest.dims.x >> (level - 1), 1u)),
                                std::min(2 * (y.end - y.begin) * block.y, std::max(dest.dims.y >> (level - 1), 1u))};
    // The part is passed on as a small image of two levels, parent first. The parent must be
    // finished by now, border included.
    u8* const levels[2] = {dest.GetBlock(level - 1, 2 * x.begin, 2 * y.begin), dest.GetBlock(level, x.begin, y.begin)};
    const u32 pitches[2] = {dest.pitches[level - 1], dest.pitches[level]};
    ImgMipGenerate(levels, dest.format, parentDims, pitches, 1, 2);
}

}  // namespace

u32 ImgBltRect(u8* const* destBits, const GrColor* destPalette, u32 destFormat, const Coord2u& destPos,
               const Coord2u& destDims, const u32* destPitches, const u8* const* sourceBits,
               const GrColor* sourcePalette, u32 sourceFormat, const ImgRect& sourceRect, const Coord2u& sourceDims,
               const u32* sourcePitches, u32 levels, u32 bltFlags) {
    ASSERT(MathIsPow2(destDims.x));
    ASSERT(MathIsPow2(destDims.y));
    ASSERT(MathIsPow2(sourceDims.x));
    ASSERT(MathIsPow2(sourceDims.y));
    ASSERT(destPos.x <= destDims.x);
    ASSERT(destPos.y <= destDims.y);
    ASSERT(sourceRect.x1 <= sourceDims.x);
    ASSERT(sourceRect.y1 <= sourceDims.y);
    ASSERT(sourceRect.x1 >= sourceRect.x0);
    ASSERT(sourceRect.y1 >= sourceRect.y0);
    ASSERT(ImgBltIsPossible(destFormat, sourceFormat, bltFlags));
    ASSERT(levels);

    CPasses passes(destPalette, destFormat, sourcePalette, sourceFormat, bltFlags);
    const CPitches destPitch(destPitches, destFormat, destDims.x, levels);
    const CPitches sourcePitch(sourcePitches, sourceFormat, sourceDims.x, levels);
    const DestImage dest = {destBits, destFormat, destDims, destPitch};

    // From here on the rectangles count blocks of their formats.
    const Coord2u destBlock = ImgFmtGetBlockDims(destFormat), sourceBlock = ImgFmtGetBlockDims(sourceFormat);
    // The position was checked against the size above, so the differences can't wrap. A part 64
    // wide put at 224 of 256 is cut to 32.
    const ImgRect destRect = {destPos.x, destPos.y,
                              destPos.x + std::min(sourceRect.x1 - sourceRect.x0, destDims.x - destPos.x),
                              destPos.y + std::min(sourceRect.y1 - sourceRect.y0, destDims.y - destPos.y)};
    // One mask serves both directions, which takes blocks to be square with a power of two as
    // side.
    const u32 destBlockMask = destBlock.x - 1, sourceBlockMask = sourceBlock.x - 1;
    ASSERT(!((destDims.x | destDims.y) & destBlockMask));
    ASSERT(!((sourceDims.x | sourceDims.y) & sourceBlockMask));
    ASSERT(!((destRect.x0 | destRect.y0 | destRect.x1 | destRect.y1) & destBlockMask));
    ASSERT(!((sourceRect.x0 | sourceRect.y0 | sourceRect.x1 | sourceRect.y1) & sourceBlockMask));
    const Span x = {destRect.x0 / destBlock.x, destRect.x1 / destBlock.x};
    const Span y = {destRect.y0 / destBlock.y, destRect.y1 / destBlock.y};
    const Coord2u start = {sourceRect.x0 / sourceBlock.x, sourceRect.y0 / sourceBlock.y};

    // As long as both images are cut at the same places, the inside of a level comes from the source's level and
    // only its border, where old and new pixels mix, from the level above.
    u32 level = 0;
    for (; level < levels; ++level) {
        const Span outerX = GetOuter(x, level), outerY = GetOuter(y, level);
        const Span innerX = GetInner(x, level), innerY = GetInner(y, level);
        // Compared in pixels, as the blocks may differ in size. Destination block 1 of a DXT
        // format and source pixel 4 start together at level 0, but at level 1 the fractions are 1
        // * 4 and 0: the block rounds up to pixel 4, the source to pixel 2.
        const bool inPhase = GetFraction(x.begin, level) * destBlock.x == GetFraction(start.x, level) * sourceBlock.x &&
                             GetFraction(y.begin, level) * destBlock.y == GetFraction(start.y, level) * sourceBlock.y;
        if (!inPhase || innerX.IsEmpty() || innerY.IsEmpty()) break;
        ASSERT(destBits[level]);
        ASSERT(sourceBits[level]);
        // Rounded up like the beginning of the inner span, so that both sides start at the same
        // place of the picture.
        const u8* source = sourceBits[level] + std::size_t{RoundUp(start.y, level)} * sourcePitch[level] +
                           std::size_t{RoundUp(start.x, level)} * ImgFmtGetBlockBytes(sourceFormat);
        passes.Convert(dest.GetBlock(level, innerX.begin, innerY.begin), destPitch[level], source, sourcePitch[level],
                       {(innerX.end - innerX.begin) * destBlock.x, (innerY.end - innerY.begin) * destBlock.y});

        // The strips above and below take the corners with them, those at the sides only the inner
        // height, so no block is built twice. They read the level above, which the previous round
        // has completed.
        ImgBltRebuildRect(dest, level, outerX, {outerY.begin, innerY.begin});
        ImgBltRebuildRect(dest, level, outerX, {innerY.end, outerY.end});
        ImgBltRebuildRect(dest, level, {outerX.begin, innerX.begin}, innerY);
        ImgBltRebuildRect(dest, level, {innerX.end, outerX.end}, innerY);
    }
    // At level 0 all fractions are 0 and the inside is the whole rectangle, so nothing else ends
    // the loop there.
    ASSERT(level);  // the rectangle is empty
    // From here on everything touched is built from the destination itself, and the source is no
    // longer read. Each level needs the one before it.
    for (; level < levels; ++level)
        ImgBltRebuildRect(dest, level, GetOuter(x, level), GetOuter(y, level));
    return passes.Count();
}
