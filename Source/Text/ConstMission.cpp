#include "Text/ConstMission.h"

#include "Text/ConstFile.h"
#include "Text/ConstTable.h"

namespace {

constexpr u32 s_groupNames[CHAPTERS] = {2153, 2155, 40924, 40926, 57897, 72578};

struct MissionChapterRow {
    u32 port;
};
constexpr MissionChapterRow s_missionChapterData[CHAPTERS] = {{MISSIONS}, {0},        {MISSIONS},
                                                              {MISSIONS}, {MISSIONS}, {MISSIONS}};

constexpr Rect4i VALLEY{1792, 896, 1920, 1024};

// clang-format off
constexpr auto s_missionClientData = MakeConstTable<MISSIONS, MissionRow>({
    // Tarn Landing, where play begins, and Tarn Hollow around it
    {0, {.world = 1, .category = MISSION_CATEGORY_OUTPOST, .picture = FILE_PLACE_PICTURES, .fullParty = 4, .maxParty = 4, .maxPlayers = 100,
         .marker = {1862, 970}, .outpostRect = VALLEY, .missionRect = VALLEY, .name = TEXT_MISSIONS, .description = TEXT_MISSIONS + 1}},
    {1, {.world = 1, .category = MISSION_CATEGORY_EXPLORABLE, .picture = FILE_PLACE_PICTURES + 1, .fullParty = 4, .maxParty = 4, .maxPlayers = 4,
         .marker = {1839, 924}, .outpostRect = VALLEY, .missionRect = VALLEY, .name = TEXT_MISSIONS + 2, .description = TEXT_MISSIONS + 3}},
});

constexpr WorldRow s_worldData[WORLDS] = {
    {1, {16, 32}, {4, 8}, 512, {2, 4}, {0, 0, 8192, 9216}},
    {1, {8, 4},   {2, 1}, 512, {2, 1}, {0, 0, 3072, 1728}},  // of the valley
    {2, {16, 12}, {4, 3}, 512, {2, 2}, {0, 0, 6144, 4608}},
    {0, {4, 8},   {2, 4}, 512, {1, 2}, {416, 256, 1632, 1280}},
    {3, {16, 12}, {4, 3}, 512, {2, 2}, {0, 0, 6144, 4608}},
    {3, {4, 8},   {2, 4}, 512, {1, 2}, {384, 0, 1664, 960}},
    {4, {8, 16},  {2, 4}, 512, {2, 4}, {0, 0, 4096, 3072}},
    {1, {16, 32}, {4, 8}, 512, {2, 4}, {0, 0, 8192, 9216}},
    {0, {4, 8},   {2, 4}, 512, {1, 2}, {416, 256, 1632, 1280}},
};
// clang-format on

}  // namespace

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

const MissionRow& ConstMissionGetData(u32 index) {
    ASSERT(index < MISSIONS);
    return s_missionClientData[index];
}

const WorldRow& ConstWorldGetData(u32 index) {
    ASSERT(index < arrsize(s_worldData));
    return s_worldData[index];
}
