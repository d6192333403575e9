/*
 * Answers look-ups on campaigns, maps and the pictures of the world map from tables that are fixed
 * at compile time. Names are handed out as string ids: a base id plus the chapter where the ids
 * follow one another, else an entry of a table. A map's row names its world, and that number picks
 * the row of s_worldData. Nothing changes at run time, so the references that are returned stay
 * valid.
 */
#include "Text/ConstMission.h"

#include "Text/ConstFile.h"
#include "Text/ConstTable.h"

namespace {

// These ids don't follow one another, so each chapter has its own entry. A new chapter needs one
// here, as a missing entry would silently be 0.
constexpr u32 s_groupNames[CHAPTERS] = {2153, 2155, 40924, 40926, 57897, 72578};

struct MissionChapterRow {
    u32 port;
};
// By chapter: 1 lands at map 0 and 2 at map 2, the others have MISSIONS. Map 0 is a real port, so
// 0 can't stand for none.
constexpr MissionChapterRow s_missionChapterData[CHAPTERS] = {{MISSIONS}, {0}, {2}, {MISSIONS}, {MISSIONS}, {MISSIONS}};

// EMissionCategory has no name for this value; map 4 below uses it.
constexpr u32 CATEGORY_TRAINING = 11;
constexpr u32 FILE_SHORE = 409500;  // from above

// A square of 128 units on each side (1920 - 1792 and 1024 - 896), shared by maps 0 and 1 for both
// of their rects. Both markers lie inside it, while the ferry of map 8 at x = 1960 lies outside.
constexpr Rect4i VALLEY{1792, 896, 1920, 1024};
// The places of Salters' Shore lie in one land, but apart on the world map, so that its frontier has room. Beyond 190
// units between two peoples it fades away.
constexpr Rect4i QUAY{1000, 1000, 1064, 1064}, MINE{1085, 879, 1149, 943}, RING{1168, 998, 1232, 1062};

// clang-format off
constexpr auto s_missionClientData = MakeConstTable<MISSIONS, MissionRow>({
    // Tarn Landing, where play begins, and Tarn Hollow around it
    {0, {.world = 1, .category = MISSION_CATEGORY_OUTPOST, .picture = FILE_PLACE_PICTURES, .fullParty = 4, .maxParty = 4, .maxPlayers = 100, .factionThreshold = 1000,
         .marker = {1862, 970}, .outpostRect = VALLEY, .missionRect = VALLEY, .name = TEXT_MISSIONS, .description = TEXT_MISSIONS + 1}},
    {1, {.world = 1, .category = MISSION_CATEGORY_EXPLORABLE, .flags = MISSION_COUNTS_OBJECTIVES, .picture = FILE_PLACE_PICTURES + 1, .fullParty = 4, .maxParty = 4, .maxPlayers = 4,
         .marker = {1839, 902}, .outpostRect = VALLEY, .missionRect = VALLEY, .name = TEXT_MISSIONS + 2, .description = TEXT_MISSIONS + 3}},

    // Salters' Shore: the quay, where the Salt Road ends, and what lies behind it
    {2, {.world = 2, .category = MISSION_CATEGORY_MISSION_OUTPOST, .flags = MISSION_ASK_SMALL_PARTY | MISSION_FROM_LIST, .picture = FILE_PLACE_PICTURES + 2, .minimap = FILE_SHORE,
         .fullParty = 4, .maxParty = 4, .maxPlayers = 100, .factionThreshold = 5000,
         .marker = {1032, 1048}, .outpostRect = QUAY, .missionRect = QUAY, .name = TEXT_MISSIONS + 4, .description = TEXT_MISSIONS + 5}},
    {3, {.world = 2, .category = MISSION_CATEGORY_MISSION, .picture = FILE_PLACE_PICTURES + 3, .minimap = FILE_SHORE, .fullParty = 4, .maxParty = 4, .maxPlayers = 4, .faction = 1,
         .marker = {1105, 905}, .outpostRect = MINE, .missionRect = MINE, .name = TEXT_MISSIONS + 6, .description = TEXT_MISSIONS + 7}},
    {4, {.world = 2, .category = CATEGORY_TRAINING, .picture = FILE_PLACE_PICTURES + 4, .minimap = FILE_SHORE, .fullParty = 1, .maxParty = 4, .maxPlayers = 4,
         .marker = {}, .outpostRect = QUAY, .missionRect = QUAY, .name = TEXT_MISSIONS + 8, .description = TEXT_MISSIONS + 9}},
    {5, {.world = 2, .category = MISSION_CATEGORY_BATTLE_OUTPOST, .picture = FILE_PLACE_PICTURES + 5, .minimap = FILE_SHORE, .fullParty = 4, .maxParty = 4, .maxPlayers = 100, .faction = 0,
         .marker = {1215, 1030}, .outpostRect = RING, .missionRect = RING, .name = TEXT_MISSIONS + 10, .description = TEXT_MISSIONS + 11}},
    {6, {.world = 2, .category = MISSION_CATEGORY_PVP, .flags = MISSION_TEAMS, .picture = FILE_PLACE_PICTURES + 6, .minimap = FILE_SHORE, .fullParty = 4, .maxParty = 4, .maxPlayers = 8,
         .marker = {}, .outpostRect = RING, .missionRect = RING, .name = TEXT_MISSIONS + 12, .description = TEXT_MISSIONS + 13}},
    {7, {.world = 2, .category = MISSION_CATEGORY_GUILD_HALL, .picture = FILE_PLACE_PICTURES + 7, .minimap = FILE_SHORE, .fullParty = 4, .maxParty = 4, .maxPlayers = 100,
         .marker = {}, .outpostRect = QUAY, .missionRect = QUAY, .name = TEXT_MISSIONS + 14, .description = TEXT_MISSIONS + 15}},

    // The ferries of both lands: signs on the world map that offer the ports of the others
    {8, {.world = 1, .category = MISSION_CATEGORY_OUTPOST, .flags = MISSION_PORT, .marker = {1960, 1010}, .outpostRect = {}, .missionRect = {}, .name = TEXT_MISSIONS + 16}},
    {9, {.world = 2, .category = MISSION_CATEGORY_OUTPOST, .flags = MISSION_PORT, .marker = {1130, 1096}, .outpostRect = {}, .missionRect = {}, .name = TEXT_MISSIONS + 16}},
});

// The place in the array is the number of the world. Rows are filled by position, so a change in
// the order of WorldRow's fields must be repeated here. The chunks must cover the rect: row 1 has
// 8 x 4 pictures of 512 units, thus 4096 x 2048, of which 3072 x 1728 are shown.
constexpr WorldRow s_worldData[WORLDS] = {
    {1, {16, 32}, {4, 8}, 512, {2, 4}, {0, 0, 8192, 9216}},
    {1, {8, 4},   {2, 1}, 512, {2, 1}, {0, 0, 3072, 1728}},  // of the valley
    {2, {8, 4},   {2, 1}, 512, {2, 1}, {0, 0, 3072, 1728}},  // of the shore
    {0, {4, 8},   {2, 4}, 512, {1, 2}, {416, 256, 1632, 1280}},
    {3, {16, 12}, {4, 3}, 512, {2, 2}, {0, 0, 6144, 4608}},
    {3, {4, 8},   {2, 4}, 512, {1, 2}, {384, 0, 1664, 960}},
    {4, {8, 16},  {2, 4}, 512, {2, 4}, {0, 0, 4096, 3072}},
    {1, {16, 32}, {4, 8}, 512, {2, 4}, {0, 0, 8192, 9216}},
    {0, {4, 8},   {2, 4}, 512, {1, 2}, {416, 256, 1632, 1280}},
};
// clang-format on

}  // namespace

// Relies on consecutive ids for the names of all chapters: chapter 2 gets TEXT_CHAPTERS + 2. The
// assertion keeps a wrong chapter from giving the id of some other string.
u32 ConstChapterGetName(u32 chapter) {
    ASSERT(chapter < CHAPTERS);
    return TEXT_CHAPTERS + chapter;
}

u32 ConstChapterGetInfoName(u32 chapter) {
    ASSERT(chapter < CHAPTERS);
    return TEXT_CHAPTER_INFOS + chapter;
}

u32 ConstChapterGetListName(u32 chapter) {
    ASSERT(chapter < CHAPTERS);
    return TEXT_CHAPTER_LISTS + chapter;
}

u32 ConstChapterGetGroupName(u32 chapter) {
    ASSERT(chapter < CHAPTERS);
    return s_groupNames[chapter];
}

u32 ConstChapterGetPort(u32 index) {
    ASSERT(index < arrsize(s_missionChapterData));
    return s_missionChapterData[index].port;
}

// MISSIONS, the value for none, is one past the last valid index, so test for it first: the port
// of chapter 0 can't be passed on as it is.
const MissionRow& ConstMissionGetData(u32 index) {
    ASSERT(index < MISSIONS);
    return s_missionClientData[index];
}

// Takes the world field of a map's row as it is: maps 2 to 7 and 9 have world 2 and so share one
// row.
const WorldRow& ConstWorldGetData(u32 index) {
    ASSERT(index < arrsize(s_worldData));
    return s_worldData[index];
}
