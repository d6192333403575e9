/*
 * Answers what characters can look like and which composites their clothes have, from constant
 * tables and plain arithmetic. Hair and colour choices are stored as one number across all races,
 * which Join builds and Split takes apart; the index within the race then selects an entry in that
 * race's colour table. Clothes go through ConstCompositeArmor, and the costume functions search or
 * compute the same ids. The painting functions lead from a type to a component and from there to
 * its rectangle in a texture. Nothing here keeps changing state, and many parameters are only
 * checked, without affecting the result.
 */
#include "Text/ConstLook.h"

#include <algorithm>
#include <array>

#include "Base/Assert.h"
#include "Image/ImgFormat.h"
#include "Text/ConstChar.h"
#include "Text/ConstMission.h"

// ---- Choices ----

namespace {

constexpr u32 RACES = 3;
// COLORS must equal the 8 columns of the colour tables below, because stored choices are counted
// with it.
constexpr u32 FACES = 4, HAIR_STYLES = 4, COLORS = 8;

// The pictures are painted in a middle brown and a middle skin, from which these lead to what is seen.
constexpr ConstColorEntry s_hairColors[RACES][8] = {
    {{128, 64, 250, 18, 43},
     {128, 64, 252, 38, 63},
     {128, 64, 253, 57, 88},
     {128, 64, 247, 72, 82},
     {128, 64, 252, 97, 114},
     {128, 64, 5, 85, 149},
     {128, 64, 9, 74, 187},
     {128, 64, 7, 10, 198}},
    {{128, 64, 214, 3, 32},
     {128, 64, 241, 12, 42},
     {128, 64, 247, 31, 53},
     {128, 64, 241, 46, 62},
     {128, 64, 253, 47, 87},
     {128, 64, 4, 32, 117},
     {128, 64, 249, 5, 157},
     {128, 64, 4, 5, 223}},
    {{128, 64, 172, 9, 47},
     {128, 64, 247, 17, 69},
     {128, 64, 253, 63, 107},
     {128, 64, 251, 94, 128},
     {128, 64, 5, 82, 168},
     {128, 64, 11, 56, 213},
     {128, 64, 1, 18, 167},
     {128, 64, 9, 9, 249}},
};
constexpr ConstColorEntry s_skinColors[RACES][8] = {
    {{128, 64, 3, 52, 160},
     {128, 64, 2, 60, 148},
     {128, 64, 1, 64, 137},
     {128, 64, 0, 64, 128},
     {128, 64, 1, 68, 116},
     {128, 64, 0, 67, 100},
     {128, 64, 255, 62, 87},
     {128, 64, 0, 54, 73}},
    {{128, 64, 5, 64, 144},
     {128, 64, 4, 71, 129},
     {128, 64, 3, 72, 113},
     {128, 64, 3, 70, 97},
     {128, 64, 1, 63, 81},
     {128, 64, 1, 53, 67},
     {128, 64, 0, 43, 53},
     {128, 64, 255, 33, 42}},
    {{128, 64, 3, 43, 168},
     {128, 64, 2, 52, 157},
     {128, 64, 2, 60, 145},
     {128, 64, 253, 58, 137},
     {128, 64, 255, 64, 123},
     {128, 64, 255, 63, 108},
     {128, 64, 255, 60, 91},
     {128, 64, 255, 54, 75}},
};

// With count 4, choice 9 gives race 2 and index 1. Choice 12 is beyond the 3 * 4 known ones, so
// index becomes 12 and race is not written; the caller must therefore set race beforehand.
void Split(u32 choice, u32 count, u32* index, u32* race) {
    const bool isKnown = choice < RACES * count;
    if (isKnown) *race = choice / count;
    *index = isKnown ? choice % count : choice;
}

// The reverse of Split: index 1 of race 2 with count 4 gives 9. The index must be below count,
// since index 5 of race 0 would read back as index 1 of race 1.
u32 Join(u32 index, u32 race, u32 profession, u32 count) {
    ASSERT(race < RACES);
    ASSERT(profession < CHAR_PROFESSIONS);
    return race * count + index;
}

}  // namespace

u32 ConstCharGetAppearanceCount(u32 slot, u32 race, u32 profession, u32 sex) {
    // One entry for each slot, in slot order. Profession 0 is not a choice, hence the 1 taken off.
    static constexpr u32 COUNTS[] = {FACES, COLORS, HAIR_STYLES, CHAR_PROFESSIONS - 1, RACES, 16, 2, COLORS};
    ASSERT(slot < arrsize(COUNTS));
    ASSERT(race < RACES);
    ASSERT(profession < CHAR_PROFESSIONS);
    ASSERT(sex < 2);
    return COUNTS[slot];
}

u32 ConstCharGetHairStyleTotal(u32 profession, u32 sex) {
    // Unlike the count for a slot, the totals refuse profession 0.
    ASSERT(profession && profession < CHAR_PROFESSIONS);
    ASSERT(sex < 2);
    return RACES * HAIR_STYLES;
}

u32 ConstCharGetHairColorTotal(u32 profession) {
    ASSERT(profession && profession < CHAR_PROFESSIONS);
    return RACES * COLORS;
}

u32 ConstCharGetSkinColorTotal(u32 profession) {
    ASSERT(profession && profession < CHAR_PROFESSIONS);
    return RACES * COLORS;
}

u32 ConstCharGetHairStyleValue(u32 index, u32 race, u32 profession, u32 sex) {
    // Join takes no sex, so it is checked here.
    ASSERT(sex < 2);
    return Join(index, race, profession, HAIR_STYLES);
}

// Index 3 of race 1 becomes 1 * 8 + 3 = 11.
u32 ConstCharGetHairColorValue(u32 index, u32 race, u32 profession) {
    return Join(index, race, profession, COLORS);
}

u32 ConstCharGetSkinColorValue(u32 index, u32 race, u32 profession) {
    return Join(index, race, profession, COLORS);
}

void ConstCharSplitHairChoice(u32 choice, u32 profession, u32* index, u32* race, u32 sex) {
    ASSERT(profession < CHAR_PROFESSIONS);
    ASSERT(sex < 2);
    Split(choice, HAIR_STYLES, index, race);
}

void ConstCharSplitHairColorChoice(u32 choice, u32 profession, u32* index, u32* race) {
    ASSERT(profession < CHAR_PROFESSIONS);
    Split(choice, COLORS, index, race);
}

void ConstCharSplitSkinColorChoice(u32 choice, u32 profession, u32* index, u32* race) {
    ASSERT(profession < CHAR_PROFESSIONS);
    Split(choice, COLORS, index, race);
}

std::span<const ConstColorEntry> ConstColorHairGet(u32 race, u32 sex, u32 profession) {
    ASSERT(race <= RACES);
    ASSERT(sex < 2);
    ASSERT(profession < CHAR_PROFESSIONS);
    // The assertion lets race 3 through, one past the last, and it is treated as race 2. The span
    // covers that race's 8 colours and is indexed within the race, not by the stored choice.
    return s_hairColors[std::min(race, RACES - 1)];
}

std::span<const ConstColorEntry> ConstColorSkinGet(u32 race, u32 sex, u32 profession) {
    ASSERT(race <= RACES);
    ASSERT(sex < 2);
    ASSERT(profession < CHAR_PROFESSIONS);
    return s_skinColors[std::min(race, RACES - 1)];
}

u32 ConstColorHairGetFlags(u32 index) {
    ASSERT(index < 243);
    return CONST_COLOR_RANDOM;
}

u32 ConstColorSkinGetFlags(u32 index) {
    // The limit is inclusive here, while the hair limit above is not.
    ASSERT(index <= 160);
    return CONST_COLOR_RANDOM;
}

// ---- Clothes ----

u32 ConstItemGetStarter(u32 chapter, u32 profession, u32 type, u32* flags) {
    // The chapter is only checked; the clothes are the same in all of them.
    ASSERT(chapter);
    ASSERT(chapter <= MISSION_CHAPTER_COUNT);
    ASSERT(profession < CHAR_PROFESSIONS);
    ASSERT(type < ITEM_STARTER_TYPES);
    static constexpr EConstArmor PIECES[] = {ARMOR_CHEST, ARMOR_LEGS, ARMOR_HANDS, ARMOR_FEET};
    *flags = ITEM_DYE_MATERIAL_ANY;
    // Types 4 and 5 have no piece. Profession 0 must be caught as well, because
    // ConstCompositeArmor subtracts 1 from it and the unsigned result would wrap. Profession 3
    // with type 1 gives the legs, 100 + (2 * 4 + 0) * 5 + 4 = 144.
    return profession && type < arrsize(PIECES) ? ConstCompositeArmor(profession, 0, PIECES[type]) : 0;
}

u32 ConstItemGetCreationColor(u32 index) {
    static constexpr u32 COLORS_OFFERED[] = {9, 2, 3, 4, 5, 6, 7, 8};
    // Index 0 gives 9 and index 7 gives 8; anything beyond gives 0 instead of an assertion.
    return index < arrsize(COLORS_OFFERED) ? COLORS_OFFERED[index] : 0;
}

u32 ConstItemGetColorName(u32 dye) {
    constexpr u32 TEXT_DYES = 25980;
    ASSERT(dye < ITEM_COLORS);
    return TEXT_DYES + dye;
}

namespace {

// A set's number is its position here plus 1, so new suits belong at the end to keep the existing
// numbers.
constexpr u32 s_bodyCostumes[] = {SUIT_FEAST}, s_headCostumes[] = {SUIT_FEAST};

// Builds the id that each suit would have for this profession and compares. For index 0 the chest
// of SUIT_FEAST is 100 + (0 * 4 + 3) * 5 + 1 = 116, which gives set 1; the same suit's chest for
// another profession gives 0.
u32 FindSet(std::span<const u32> suits, u32 compositeId, u32 professionIndex, EConstArmor piece) {
    if (professionIndex >= CHAR_PROFESSIONS - 1) return 0;
    for (u32 i = 0; i < suits.size(); ++i)
        if (ConstCompositeArmor(professionIndex + 1, suits[i], piece) == compositeId) return i + 1;
    return 0;
}

}  // namespace

u32 ConstCostume1FindSet(u32 compositeId, u32 professionIndex) {
    // Only the chest identifies a body set; its legs, hands and feet are not found.
    return FindSet(s_bodyCostumes, compositeId, professionIndex, ARMOR_CHEST);
}

u32 ConstCostume2FindSet(u32 compositeId, u32 professionIndex) {
    return FindSet(s_headCostumes, compositeId, professionIndex, ARMOR_HEAD);
}

u32 ConstCostumeGetPiece(u32 set, u32 piece, u32 professionIndex) {
    // This order is the meaning of the piece parameter and differs from both EConstArmor and the
    // starter types.
    static constexpr EConstArmor PIECES[] = {ARMOR_FEET, ARMOR_LEGS, ARMOR_HANDS, ARMOR_CHEST};
    // Set 0 must be refused, as set - 1 would wrap.
    ASSERT(set && set <= arrsize(s_bodyCostumes));
    ASSERT(piece < arrsize(PIECES));
    return ConstCompositeArmor(professionIndex + 1, s_bodyCostumes[set - 1], PIECES[piece]);
}

u32 ConstCostume2GetPiece(u32 set, u32 professionIndex) {
    ASSERT(set && set <= arrsize(s_headCostumes));
    return ConstCompositeArmor(professionIndex + 1, s_headCostumes[set - 1], ARMOR_HEAD);
}

// ---- How composites are painted ----

u32 ConstCompositeGetComponent(u32 type) {
    // A result of 8 must be handled by the caller, since ConstCompositeGetRects accepts only 0 to
    // 7. Types can share a component: 7, 8 and 9 all give 7.
    static constexpr u32 s_components[] = {8, 8, 8, 3, 6, 4, 5, 7, 7, 7, 0, 0, 2, 2, 6, 3, 4, 2, 5, 1};
    ASSERT(type < arrsize(s_components));
    return s_components[type];
}

const ConstBlitTexture& ConstCompositeGetTexture(u32 blitId) {
    // Blit ids 3 to 5 are valid but have an empty size and GR_FORMATS as their format.
    static constexpr ConstBlitTexture s_textures[] = {{{512, 256}, GR_FORMAT_DXT1},
                                                      {{512, 512}, GR_FORMAT_DXT5},
                                                      {{256, 128}, GR_FORMAT_DXT5},
                                                      {{}, GR_FORMATS},
                                                      {{}, GR_FORMATS},
                                                      {{}, GR_FORMATS}};
    ASSERT(blitId < arrsize(s_textures));
    return s_textures[blitId];
}

std::span<const Rect4i> ConstCompositeGetRects(u32 profession, u32 sex, u32 blitId, u32 component) {
    constexpr u32 COMPONENTS = 8, COLUMNS = 4, PAINTED = 2;  // the emblem is painted as a whole
    // A cell of the same grid for each, whoever it is.
    static constexpr auto RECTS = [] {
        std::array<std::array<Rect4i, COMPONENTS>, PAINTED> rects;
        for (u32 blit = 0; blit < PAINTED; ++blit)
            for (u32 i = 0; i < COMPONENTS; ++i) {
                // Four columns and two rows of these cells fill the textures above exactly: 512 by
                // 256 for blit 0, 512 by 512 for blit 1. Component 5 sits in column 1, row 1, so
                // it gets {128, 128, 256, 256} in the first and {128, 256, 256, 512} in the
                // second.
                const i32 width = 128, height = blit ? 256 : 128;
                const i32 x = static_cast<i32>(i % COLUMNS) * width, y = static_cast<i32>(i / COLUMNS) * height;
                rects[blit][i] = {x, y, x + width, y + height};
            }
        return rects;
    }();
    ASSERT(profession < CHAR_PROFESSIONS);
    ASSERT(sex < 2);
    ASSERT(blitId < 6);
    ASSERT(component < COMPONENTS);
    // Blit ids 2 to 5 have no rectangles by component, so the span is empty and must not be read
    // without a look at its size.
    if (blitId >= PAINTED) return {};
    return {&RECTS[blitId][component], 1};
}
