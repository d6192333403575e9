#include "Text/ConstMission.h"

#include "Text/ConstTable.h"

namespace {

constexpr u32 s_groupNames[CHAPTERS] = {2153, 2155, 40924, 40926, 57897, 72578};

struct MissionChapterRow {
    u32 port;
};
constexpr MissionChapterRow s_missionChapterData[CHAPTERS] = {{MISSIONS}, {0},        {MISSIONS},
                                                              {MISSIONS}, {MISSIONS}, {MISSIONS}};

constexpr Rect4i VALLEY{768, 640, 896, 768};

// clang-format off
constexpr auto s_missionClientData = MakeConstTable<MISSIONS, MissionRow>({
    // Tarn Landing, where play begins, and Tarn Hollow around it
    {0, {.world = 1, .category = MISSION_CATEGORY_OUTPOST, .picture = 164483, .fullParty = 4, .maxParty = 4, .maxPlayers = 100,
         .marker = {846, 722}, .outpostRect = VALLEY, .missionRect = VALLEY, .name = TEXT_MISSIONS, .description = TEXT_MISSIONS + 1}},
    {1, {.world = 1, .category = MISSION_CATEGORY_EXPLORABLE, .picture = 164483, .fullParty = 4, .maxParty = 4, .maxPlayers = 4,
         .marker = {830, 700}, .outpostRect = VALLEY, .missionRect = VALLEY, .name = TEXT_MISSIONS + 2, .description = TEXT_MISSIONS + 3}},
});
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
