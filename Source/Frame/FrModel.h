#pragma once
#include "Frame/FrApi.h"

// The models that frames are drawn with: flat pictures, borders and outlines, in frame units. The top of a
// picture lies at the top of its rectangle.

HGrModel FrameModelQuad(const Rect4f& rect, Coord2f texOrigin, Size2f texSize, HGrMaterial material);
HGrModel FrameModelArtQuad(const Rect4f& rect, const char16_t* artFile, Coord2u artSize, Coord2u sourcePosition,
                           Coord2u sourceSize, u32 texOp, u32 texFlags);
// Nine parts: the corners keep the size of the insets, the rest stretches.
HGrModel FrameModelArtBorder(const Rect4f& rect, const Rect4f& insets, const char16_t* artFile, Coord2u artSize,
                             u32 texOp, u32 texFlags);
HGrModel FrameModelStipple(const Rect4f& rect, GrColor color, u32 pattern);

HGrMaterial FrameModelColorMaterial(GrColor color);  // kept by this module, until FrameModelCacheFree
