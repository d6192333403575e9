#pragma once
#include <span>

#include "Base/Array.h"
#include "Graphics/GrTypes.h"

// Textures: pictures that materials draw with, files that arrive later, surfaces that are drawn into, and
// sheets into which small pictures are packed. Formats are those of the image room.
//
// Changes (copies, colours, flips) need GR_TEXTURE_ENABLE_MODIFICATION. They happen in the order of the calls,
// at once when all pictures are there, else as soon as they are.

template <class Block>
struct TGrTextureDesc {
    Block bits = nullptr;  // as ImgMemAlloc lays it out
    u32 format = 0;
    Coord2u dims;
    u32 levels = 0;  // 0: the full chain
    u32 flags = 0;   // EGrTextureFlag
};
using GrTextureDesc = TGrTextureDesc<u8**>;
using GrTextureCubeDesc = TGrTextureDesc<u8***>;

HGrTexture GrTextureCreate(const GrTextureDesc& desc);
HGrTexture GrTextureCreateEmpty(u32 format, const Coord2u& dims, u32 levels, u32 flags);  // zero bytes, modifiable
// A path or an encoded archive name. Always a texture, which shows nothing until its file is there; null only
// for a null name. Textures of one name are shared, unless they are modifiable.
HGrTexture GrTextureCreateFromFile(const char16_t* name, u32 flags);
HGrTextureCube GrTextureCubeCreate(const GrTextureCubeDesc& desc);
HGrTextureCube GrTextureCubeCreateFromFile(const char16_t* name, u32 flags);
// Before a picture that must be whole at once: waits for the files of all textures, but for those that are missing.
void GrTextureWaitForFiles();
HGrTexture GrTextureDuplicate(HGrTexture texture);  // of a modifiable one: a copy that changes alone

// ---- Render targets ----
HGrTexture GrTextureCreateRenderTarget(const Coord2u& dims, bool noDepth);
HGrTexture GrTextureCreateRenderTargetFormat(const Coord2u& dims, u32 format, bool renderTarget);
void GrTextureResetRenderTarget(HGrTexture texture, const Coord2u& dims, u32 format);

// ---- Modifications ----
// Flags are the blit flags of the image room. The position may be negative: what lies outside is cut off.
void GrTextureCopy(HGrTexture dest, const Coord2i& position, HGrTexture source, u32 flags);
void GrTextureBlt(HGrTexture dest, const Coord2i& position, HGrTexture source, const Rect4i& sourceRect, u32 flags,
                  u32 flags2);  // both are blit flags
void GrTextureAdjustColor(HGrTexture texture, f32 brightness, f32 contrast, f32 hue, f32 saturation,
                          f32 value);  // (0, 1, 0, 1, 1) changes nothing
void GrTextureUnpack(HGrTexture texture, bool lowHalf);
void GrTextureRemoveLevel(HGrTexture texture, u32 level);  // 0: the largest; another one ends the chain before it
void GrTextureFlip(HGrTexture texture, u32 flags);         // 1 mirror, 2 upside down
void GrTextureLimitModifications(bool limit);              // to what a frame has time for
void GrTextureHurryModifications(bool hurry);              // those that follow go before others that wait

u32 GrTextureSample(HGrTexture texture, const Coord2f& uv, u32 level);  // alpha of the texel, 0 to 255

// ---- Sheets ----
HGrTextureSheet GrTextureSheetCreate(const Coord2u& dims);
HGrTexture GrTextureSheetGetTexture(HGrTextureSheet sheet);
// The handle stands for the rectangle (in pixels) and gives it back when it closes. It draws as the whole
// sheet: coordinates and viewport are the caller's. Null when nothing that large is free.
HGrTexture GrTextureSheetAlloc(HGrTextureSheet sheet, const Coord2u& dims, Rect4i* rect);
bool GrTextureSheetCanFit(HGrTextureSheet sheet, const Coord2u& dims);
bool GrTextureSheetIsFull(HGrTextureSheet sheet);

// Rebuilds the missing levels of a downloaded texture file, as ImgAtexBloat does; false when it needs nothing.
struct AtexBloatParam;
bool GrTextureBloat(std::span<const u8> data, TArray<u8>* replacement, AtexBloatParam** job = nullptr);

// ---- Textures of one colour ----
HGrTexture GrBuildColorTexture(GrColor color);
HGrTexture GrBuildColorTextureEx(GrColor color, u32 textureFlags);
HGrTextureCube GrBuildColorTextureCube(GrColor color, u32 textureFlags);
