/*
 * Describes the image lists for map icons as two constant tables: layouts with the measures, and
 * lists that join a file number, a format and one of those layouts. Lists choose their layout by
 * position, and callers get the whole list table through one function, so positions are what ties
 * everything together. All of it is fixed at compile time and needs no loading or set-up here.
 */
#include "Text/ConstMapIcons.h"

#include "Image/GrImage.h"

namespace {

// In each row the third number is how many areas of the second size fit into the first: 256 by 128
// holds 2 of 128 by 128, 128 by 128 holds 16 of 32 by 32, and in row 22 two strips of 256 by 64
// lie one above the other. Both remaining pairs stay within one such area. Change a size and the
// count has to follow. New rows belong at the end, because a row put in between would shift the
// layouts of the lists below. Rows 12 and 21 are equal but serve different lists, so either can
// change without the other.
constexpr MapIconLayout s_layouts[] = {
    {{256, 128}, {128, 128}, 2, {80, 54}, {64, 64}},  // 0
    {{128, 64}, {64, 64}, 2, {16, 4}, {30, 40}},      // 1
    {{128, 128}, {32, 32}, 16, {4, 0}, {16, 2}},      // 2
    {{64, 32}, {32, 32}, 2, {6, 4}, {15, 20}},        // 3
    {{256, 128}, {128, 128}, 2, {38, 38}, {64, 64}},  // 4
    {{128, 64}, {64, 64}, 2, {20, 20}, {32, 32}},     // 5
    {{128, 64}, {64, 64}, 2, {32, 26}, {32, 32}},     // 6
    {{256, 128}, {128, 128}, 2, {60, 60}, {64, 64}},  // 7
    {{256, 128}, {128, 128}, 2, {56, 44}, {64, 64}},  // 8
    {{128, 64}, {64, 64}, 2, {14, 4}, {32, 32}},      // 9
    {{256, 128}, {128, 128}, 2, {42, 42}, {64, 64}},  // 10
    {{256, 128}, {128, 128}, 2, {46, 32}, {64, 64}},  // 11
    {{256, 128}, {128, 128}, 2, {36, 36}, {64, 64}},  // 12
    {{256, 128}, {128, 128}, 2, {34, 34}, {64, 64}},  // 13
    {{128, 64}, {64, 64}, 2, {16, 16}, {32, 32}},     // 14
    {{256, 128}, {128, 128}, 2, {72, 72}, {64, 64}},  // 15
    {{256, 128}, {128, 128}, 2, {40, 40}, {64, 64}},  // 16
    {{128, 64}, {64, 64}, 2, {0, 0}, {32, 32}},       // 17
    {{64, 32}, {32, 32}, 2, {0, 0}, {16, 16}},        // 18
    {{128, 64}, {64, 64}, 2, {32, 18}, {32, 32}},     // 19
    {{128, 64}, {64, 64}, 2, {24, 24}, {32, 32}},     // 20
    {{256, 128}, {128, 128}, 2, {36, 36}, {64, 64}},  // 21
    {{256, 128}, {256, 64}, 2, {0, 0}, {128, 56}},    // 22
};

// These only give the bare true and false in the list rows a readable form. LIGHT is the last
// value of a row, and rows without it keep that member's default.
constexpr bool SINGLE = true, SHEET = false, LIGHT = true;

// The position identifies a list, not the file number, which can occur twice: lists 25 and 27 both
// use 265594, with layouts 13 and 14, and lists 45 and 46 both use 329775, with layouts 17 and 18.
// The file numbers are not sorted either, so they cannot be searched by halving. One layout may
// serve both kinds of list, as layout 0 does for list 5 (SHEET) and list 9 (SINGLE). LIGHT does
// not follow from the format: it stands with GR_FORMAT_DXTL in list 8 and with GR_FORMAT_DXT5 in
// list 17.
constexpr MapIconList s_lists[] = {
    {55410, SHEET, GR_FORMAT_DXT3, s_layouts[1]},            // 0
    {79517, SHEET, GR_FORMAT_DXT3, s_layouts[2]},            // 1
    {79518, SHEET, GR_FORMAT_DXTL, s_layouts[2], LIGHT},     // 2
    {164508, SHEET, GR_FORMAT_DXT3, s_layouts[4]},           // 3
    {164510, SHEET, GR_FORMAT_DXT5, s_layouts[5]},           // 4
    {164512, SHEET, GR_FORMAT_DXT3, s_layouts[0]},           // 5
    {337393, SHEET, GR_FORMAT_DXT3, s_layouts[1]},           // 6
    {175139, SHEET, GR_FORMAT_DXT3, s_layouts[0]},           // 7
    {175141, SINGLE, GR_FORMAT_DXTL, s_layouts[0], LIGHT},   // 8
    {175143, SINGLE, GR_FORMAT_DXT3, s_layouts[0]},          // 9
    {175145, SINGLE, GR_FORMAT_DXT3, s_layouts[0]},          // 10
    {175147, SHEET, GR_FORMAT_DXT3, s_layouts[1]},           // 11
    {175149, SHEET, GR_FORMAT_DXT3, s_layouts[3]},           // 12
    {175151, SHEET, GR_FORMAT_DXT3, s_layouts[1]},           // 13
    {175153, SHEET, GR_FORMAT_DXT5, s_layouts[6]},           // 14
    {175155, SHEET, GR_FORMAT_DXT5, s_layouts[8]},           // 15
    {175157, SHEET, GR_FORMAT_DXT5, s_layouts[7]},           // 16
    {175159, SINGLE, GR_FORMAT_DXT5, s_layouts[7], LIGHT},   // 17
    {175161, SINGLE, GR_FORMAT_DXT5, s_layouts[7]},          // 18
    {175163, SINGLE, GR_FORMAT_DXT5, s_layouts[7]},          // 19
    {175165, SINGLE, GR_FORMAT_DXT5, s_layouts[7]},          // 20
    {175167, SHEET, GR_FORMAT_DXT5, s_layouts[8]},           // 21
    {175169, SHEET, GR_FORMAT_DXT5, s_layouts[9]},           // 22
    {175171, SHEET, GR_FORMAT_DXT5, s_layouts[7]},           // 23
    {265592, SINGLE, GR_FORMAT_DXTL, s_layouts[12], LIGHT},  // 24
    {265594, SINGLE, GR_FORMAT_DXT5, s_layouts[13]},         // 25
    {265596, SHEET, GR_FORMAT_DXT5, s_layouts[13], LIGHT},   // 26
    {265594, SINGLE, GR_FORMAT_DXT5, s_layouts[14]},         // 27
    {265596, SHEET, GR_FORMAT_DXT5, s_layouts[14], LIGHT},   // 28
    {229446, SHEET, GR_FORMAT_DXT5, s_layouts[11]},          // 29
    {229448, SHEET, GR_FORMAT_DXT5, s_layouts[12]},          // 30
    {229452, SINGLE, GR_FORMAT_DXT5, s_layouts[12]},         // 31
    {229454, SINGLE, GR_FORMAT_DXT5, s_layouts[12]},         // 32
    {229456, SINGLE, GR_FORMAT_DXT5, s_layouts[12]},         // 33
    {229458, SHEET, GR_FORMAT_DXT5, s_layouts[12]},          // 34
    {205483, SHEET, GR_FORMAT_DXT5, s_layouts[15]},          // 35
    {205485, SHEET, GR_FORMAT_DXT5, s_layouts[16]},          // 36
    {275558, SHEET, GR_FORMAT_DXT5, s_layouts[10]},          // 37
    {229462, SHEET, GR_FORMAT_DXT5, s_layouts[11]},          // 38
    {229464, SHEET, GR_FORMAT_DXT5, s_layouts[12]},          // 39
    {229468, SINGLE, GR_FORMAT_DXT5, s_layouts[12]},         // 40
    {229470, SINGLE, GR_FORMAT_DXT5, s_layouts[12]},         // 41
    {229472, SINGLE, GR_FORMAT_DXT5, s_layouts[12]},         // 42
    {205487, SHEET, GR_FORMAT_DXT5, s_layouts[15]},          // 43
    {205489, SHEET, GR_FORMAT_DXT5, s_layouts[16]},          // 44
    {329775, SHEET, GR_FORMAT_ARGB8888, s_layouts[17]},      // 45
    {329775, SHEET, GR_FORMAT_ARGB8888, s_layouts[18]},      // 46
    {329777, SHEET, GR_FORMAT_ARGB8888, s_layouts[19]},      // 47
    {329776, SHEET, GR_FORMAT_ARGB8888, s_layouts[20]},      // 48
    {284001, SHEET, GR_FORMAT_DXT5, s_layouts[22]},          // 49
    {284003, SHEET, GR_FORMAT_DXT5, s_layouts[21]},          // 50
    {284005, SINGLE, GR_FORMAT_DXTL, s_layouts[21], LIGHT},  // 51
    {284007, SINGLE, GR_FORMAT_DXT5, s_layouts[21]},         // 52
    {284009, SINGLE, GR_FORMAT_DXT5, s_layouts[21]},         // 53
    {284011, SINGLE, GR_FORMAT_DXT5, s_layouts[21]},         // 54
    {284013, SHEET, GR_FORMAT_DXT5, s_layouts[21]},          // 55
    {329779, SHEET, GR_FORMAT_ARGB8888, s_layouts[19]},      // 56
    {329778, SHEET, GR_FORMAT_ARGB8888, s_layouts[20]},      // 57
};

}  // namespace

// The span has a fixed length, so this compiles only while the table has exactly
// LOCATION_IMAGE_LISTS rows; adding or removing a list means changing that constant too. It refers
// to the table itself, which stays valid for the whole run.
std::span<const MapIconList, LOCATION_IMAGE_LISTS> ConstMapIconGetLists() {
    return s_lists;
}
