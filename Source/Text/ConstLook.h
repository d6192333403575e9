#pragma once
#include <span>

#include "Base/Coord.h"
#include "Text/ConstColor.h"
#include "Text/ConstLookWire.h"

// How characters can look: the choices of the appearance word (Game/Char/CharConst.h) and the tables by which models of
// characters are put together. Races count from 0 to 2, professions from 0 to 10, sexes 0 and 1.
//
// Stored choices count through the races: first all of race 0, then those of race 1, then those of race 2.

// ---- Choices ----
u32 ConstCharGetAppearanceCount(u32 slot, u32 race, u32 profession, u32 sex);  // ECharAppearance
u32 ConstCharGetHairStyleTotal(u32 profession, u32 sex);                       // over all races, as the next two
u32 ConstCharGetHairColorTotal(u32 profession);
u32 ConstCharGetSkinColorTotal(u32 profession);
// From the index within a race to the stored choice,
u32 ConstCharGetHairStyleValue(u32 index, u32 race, u32 profession, u32 sex);
u32 ConstCharGetHairColorValue(u32 index, u32 race, u32 profession);
u32 ConstCharGetSkinColorValue(u32 index, u32 race, u32 profession);
// and back. A choice that no race has leaves the race as it is.
void ConstCharSplitHairChoice(u32 choice, u32 profession, u32* index, u32* race, u32 sex);
void ConstCharSplitHairColorChoice(u32 choice, u32 profession, u32* index, u32* race);
void ConstCharSplitSkinColorChoice(u32 choice, u32 profession, u32* index, u32* race);

std::span<const ConstColorEntry> ConstColorHairGet(u32 race, u32 sex, u32 profession);
std::span<const ConstColorEntry> ConstColorSkinGet(u32 race, u32 sex, u32 profession);
enum EConstColorFlag : u32 { CONST_COLOR_RANDOM = 0x1 };  // offered as a random look
u32 ConstColorHairGetFlags(u32 index);
u32 ConstColorSkinGetFlags(u32 index);

// ---- Clothes, by their composite ids (View/CpsApi.h) ----
constexpr u32 ITEM_STARTER_TYPES = 6;
u32 ConstItemGetStarter(u32 chapter, u32 profession, u32 type, u32* flags);  // 0 none; chapters from 1 on
u32 ConstItemGetCreationColor(u32 index);
u32 ConstItemGetColorName(u32 dye);  // string id

// Costumes: sets of pieces for each profession (its number less 1). The item of a costume shows the chest, or the head,
// of the first one. Sets count from 1; 0 is none.
u32 ConstCostume1FindSet(u32 compositeId, u32 professionIndex);  // of the body
u32 ConstCostume2FindSet(u32 compositeId, u32 professionIndex);  // of the head
u32 ConstCostumeGetPiece(u32 set, u32 piece, u32 professionIndex);
u32 ConstCostume2GetPiece(u32 set, u32 professionIndex);

// ---- How composites are painted ----
u32 ConstCompositeGetComponent(u32 type);  // 0 to 7; 8 none
struct ConstBlitTexture {
    Coord2u dims;
    u32 format;  // EGrFormat
};
const ConstBlitTexture& ConstCompositeGetTexture(u32 blitId);
// In texels of the full texture; x1 and y1 lie just outside.
std::span<const Rect4i> ConstCompositeGetRects(u32 profession, u32 sex, u32 blitId, u32 component);
