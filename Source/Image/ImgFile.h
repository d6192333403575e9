#pragma once
#include <optional>
#include <span>

#include "Base/Array.h"
#include "Base/Coord.h"
#include "Image/ImgFormat.h"

// The kinds of image files, one probe, reader and writer each. GrImage.h chooses between them; the rest of the
// program calls that.
//
// A probe answers what a file holds, or nothing when it isn't one that the reader can read. It has checked
// everything that decides about memory: the header's sizes are backed by the file's length. A reader fills the
// levels of an image that was allocated for the probe's answer, and the palette when it isn't null. A writer
// replaces the output and refuses what such a file can't hold.

struct ImgFileInfo {
    u32 format = GR_FORMATS;
    Coord2u dims;
    u32 levels = 1;
    bool operator==(const ImgFileInfo&) const = default;
};

// The game's own textures: DXT blocks, packed further. "ATTX" is for terrain.
std::optional<ImgFileInfo> ImgAtexProbe(std::span<const u8> data);
bool ImgAtexRead(std::span<const u8> data, const ImgFileInfo& info, u8* const* levels, GrColor* palette);
bool ImgAtexWrite(TArray<u8>& output, const u8* const* levels, const GrColor* palette, const ImgFileInfo& info);
bool ImgAttxWrite(TArray<u8>& output, const u8* const* levels, const GrColor* palette, const ImgFileInfo& info);

std::optional<ImgFileInfo> ImgDdsReadHeader(std::span<const u8> data);
bool ImgDdsReadLevels(std::span<const u8> data, const ImgFileInfo& info, u8* const* levels, GrColor* palette);
bool ImgDdsWrite(TArray<u8>& output, const u8* const* levels, const GrColor* palette, const ImgFileInfo& info);
// A cube map has six faces, each with all levels.
std::optional<ImgFileInfo> ImgDdsReadCubeHeader(std::span<const u8> data);
bool ImgDdsReadCubeLevels(std::span<const u8> data, const ImgFileInfo& info, u8* const* const* faces);

std::optional<ImgFileInfo> ImgBmpProbe(std::span<const u8> data);
bool ImgBmpRead(std::span<const u8> data, const ImgFileInfo& info, u8* const* levels, GrColor* palette);
bool ImgBmpWrite(TArray<u8>& output, const u8* const* levels, const GrColor* palette, const ImgFileInfo& info);
bool ImgBmpRleWrite(TArray<u8>& output, const u8* const* levels, const GrColor* palette, const ImgFileInfo& info);

std::optional<ImgFileInfo> ImgPcxProbe(std::span<const u8> data);
bool ImgPcxRead(std::span<const u8> data, const ImgFileInfo& info, u8* const* levels, GrColor* palette);
bool ImgPcxWrite(TArray<u8>& output, const u8* const* levels, const GrColor* palette, const ImgFileInfo& info);

// A chain of PCX files, one for each level.
std::optional<ImgFileInfo> ImgDcxProbe(std::span<const u8> data);
bool ImgDcxRead(std::span<const u8> data, const ImgFileInfo& info, u8* const* levels, GrColor* palette);
bool ImgDcxWrite(TArray<u8>& output, const u8* const* levels, const GrColor* palette, const ImgFileInfo& info);

std::optional<ImgFileInfo> ImgPsdProbe(std::span<const u8> data);
bool ImgPsdRead(std::span<const u8> data, const ImgFileInfo& info, u8* const* levels, GrColor* palette);
bool ImgPsdWrite(TArray<u8>& output, const u8* const* levels, const GrColor* palette, const ImgFileInfo& info);

std::optional<ImgFileInfo> ImgTgaProbe(std::span<const u8> data);
bool ImgTgaRead(std::span<const u8> data, const ImgFileInfo& info, u8* const* levels, GrColor* palette);
bool ImgTgaWrite(TArray<u8>& output, const u8* const* levels, const GrColor* palette, const ImgFileInfo& info);

// Written only: the bare pixels of one level, and JPEG.
bool ImgRawWrite(TArray<u8>& output, const u8* const* levels, const GrColor* palette, const ImgFileInfo& info);
bool ImgJpegWrite(TArray<u8>& output, const u8* const* levels, const GrColor* palette, const ImgFileInfo& info);

// Fills in the mip levels that a downloaded ATEX file was sent without and writes it anew. With `job` it works
// in small steps: call again with the same data while `job` isn't null; the last call writes the output. False
// when the data can't be read.
struct AtexBloatParam;
bool ImgAtexBloat(std::span<const u8> data, TArray<u8>& output, AtexBloatParam** job = nullptr);
