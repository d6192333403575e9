#pragma once
#include <initializer_list>

#include "Base/Array.h"
#include "Image/ImgBlt.h"
#include "Image/ImgFormat.h"

// What a converter works on: a rectangle of one level. Pitches count bytes from row to row, for block formats
// from one row of blocks to the next.
struct ImgBltArea {
    u8* destBits;
    const GrColor* destPalette;  // this and the next only of a paletted destination
    const u8* destLookup;        // from ImgPalInverseCreate
    u32 destPitch;
    const u8* sourceBits;
    const GrColor* sourcePalette;
    u32 sourcePitch;
    Coord2u dims;  // in pixels

    u8* DestRow(u32 row) const { return destBits + std::size_t{row} * destPitch; }
    const u8* SourceRow(u32 row) const { return sourceBits + std::size_t{row} * sourcePitch; }
};

using ImgBlitter = void(const ImgBltArea& area);  // a converter

// Changes the pixels of levels of any format by way of ARGB 8888; `dims` are those of the first.
template <class F>
void ImgChangeLevels(u8* const* bits, u32 format, Coord2u dims, u32 levels, F change) {
    TArray<GrColor> buffer;
    buffer.SetCount(dims.x * dims.y);
    u8* const pixels = reinterpret_cast<u8*>(buffer.Data());
    for (u32 level = 0; level < levels; ++level, dims = ImgHalveDims(dims)) {
        ImgBlt(&pixels, nullptr, GR_FORMAT_ARGB8888, nullptr, &bits[level], nullptr, format, nullptr, dims, 1, 0);
        change(pixels, dims);
        ImgBlt(&bits[level], nullptr, format, nullptr, &pixels, nullptr, GR_FORMAT_ARGB8888, nullptr, dims, 1, 0);
    }
}

// The converter that leads from one format straight to another under a set of flags, or null.
ImgBlitter* ImgBltFind(u32 destFormat, u32 sourceFormat, u32 bltFlags);

// The table of all converters, filled at its first use and then only read.
class CImgBltTable {
public:
    CImgBltTable();
    ImgBlitter* Find(u32 destFormat, u32 sourceFormat, u32 bltFlags) const {
        ASSERT(destFormat < GR_FORMATS && sourceFormat < GR_FORMATS);
        return bltFlags < FLAGS ? m_converters[sourceFormat][bltFlags][destFormat] : nullptr;
    }

private:
    void AddCopies(u32 flags, std::initializer_list<u32> formats);
    // One row of the table: Add<Converter, SOURCE, FLAGS, DESTINATIONS...>();
    template <template <u32 dest, u32 source, u32 flags> class Converter, u32 source, u32 flags, u32... dests>
    void Add() {
        ((m_converters[source][flags][dests] = Converter<dests, source, flags>::Convert), ...);
    }
    // Each stands beside its converters.
    void AddPixels();    // between uncompressed formats
    void AddEncoders();  // from pixels into blocks
    void AddDecoders();  // from blocks into pixels
    void AddBlocks();    // between block formats

    static constexpr u32 FLAGS = 6;
    ImgBlitter* m_converters[GR_FORMATS][FLAGS][GR_FORMATS] = {};
};
