#pragma once
#include "Graphics/Font/FntBitmapInternal.h"

// Textures that the lines of all texts share, so that one draw can show many of them. A line takes a place for the
// picture of each of its bands and gives it back when its geometry dies.
//
//   const FntPlace place = FntPageTake(dims);
//   FontConvert(FntPageGetPixels(place), FONT_PAGE_SIDE, coverage, dims, effects, ramp);
//   FntPageShow(place, dims);

constexpr u32 FONT_PAGE_SIDE = 512;

struct FntPlace {
    u32 page = 0;
    Coord2u position;
    Coord2u dims;  // a little more than was asked for, so that all that touches a picture is clear
};
FntPlace FntPageTake(const Coord2u& dims);  // at most a band and FONT_MAX_CY rows
void FntPageGiveBack(const FntPlace& place);
GrColor* FntPageGetPixels(const FntPlace& place);              // in rows of FONT_PAGE_SIDE
void FntPageShow(const FntPlace& place, const Coord2u& dims);  // after its pixels are written
HGrMaterial FntPageGetMaterial(u32 page);                      // the page's own
void FntPagesFreeUnused(bool all);                             // or all but one
