#include "Frame/Controls/CtlFrameList.h"
#include "Game/Char/CharCliQuest.h"
#include "Game/Mission/MsCli.h"
#include "Game/Party/PartyCli.h"
#include "Interface/Tour.h"
#include "Windows/Party/GmSelectMission.h"

// Whatever the game can do, a player can meet. Each stop says who stands where, what he does with mouse and keyboard,
// and what he must have seen at the end.

namespace {

enum EPlace : u32 { LANDING, HOLLOW, QUAY, SALT_MINE, DRILL_YARD };

FrameId InParty(std::initializer_list<i32> codes) {
    constexpr i32 FORMATION = 1;
    FrameId id = FrameGetChild(FrameGetChild(GetGameView(), CONTROL_PARTY_MAIN), FORMATION);
    for (const i32 code : codes)
        if (id) id = FrameGetChild(id, code);
    return id;
}
FrameId GetEnterButton() {
    return InParty({0});
}
FrameId GetHardModeButton() {
    return InParty({7, 0});
}
FrameId GetDialog(u32 dialog) {
    return DialogGetFrame(GetGameView(), dialog);
}
FrameId InMissionList(i32 child) {
    const FrameId dialog = GetDialog(DLG_SELECT_MISSION);
    return dialog ? FrameGetChild(dialog, child) : 0;
}
FrameId GetDrillYardEntry() {
    const FrameId list = InMissionList(SELECT_MISSION_CHILD_LIST);
    return list ? CtlFrameListGetItemFrameId(list, DRILL_YARD) : 0;
}
FrameId GetAcceptButton() {
    return InMissionList(SELECT_MISSION_CHILD_ACCEPT);
}

const TourStop STOPS[] = {
    {"Ferry", {.mapId = LANDING}, {Meet(u"Ferryman"), Answer(60379)}, [] { return MissionCliGetMapId() == QUAY; }},

    {"HardMode",
     {.mapId = LANDING},
     {Click(GetHardModeButton), Until("the foes are stronger", PartyCliGetMode), Click(GetEnterButton)},
     [] { return InParty({10}) != 0; }},  // he is asked whether he wants to go alone
    {"FoesLeft",
     {.mapId = LANDING},
     {Click(GetHardModeButton), Until("the foes are stronger", PartyCliGetMode), Click(GetEnterButton),
      Until("he is asked", [] { return InParty({10}) != 0; }), Press(KEY_ENTER)},
     [] { return MissionCliGetMapId() == HOLLOW && CharCliGetObjectiveCount(); }},
    {"NoticeBoard",
     {.mapId = QUAY},
     {Use(62205), Answer(26000), Answer(62209), Answer(62210)},
     [] { return GetDialog(DLG_ANNOUNCEMENT) != 0; }},
    {"MissionList",
     {.mapId = QUAY},
     {Click(GetEnterButton), Until("he may go alone", [] { return InParty({11}) != 0; }), Press(KEY_ENTER),
      Click(GetDrillYardEntry), Click(GetAcceptButton)},
     [] { return MissionCliGetMapId() == DRILL_YARD; }},
    {"Hint",
     {.mapId = DRILL_YARD},
     {Meet(u"DrillMaster"), Answer(62215)},
     [] { return FrameGetChild(FrameGetChild(GetGameView(), CONTROL_HINT), 62215) != 0; }},
    {"Objectives",
     {.mapId = SALT_MINE},
     {Use(62192)},
     [] { return CharCliGetAgentCounter(CharCliAgentGetControlled()) == 2; }},
};

}  // namespace

class TourDeathTest : public InGameDeathTest, public testing::WithParamInterface<TourStop> {};

TEST_P(TourDeathTest, Shows) {
    std::vector<GameStep> steps = GetParam().steps;
    steps.push_back(Until(GetParam().name, GetParam().sees));
    Play(std::move(steps), GetParam().start);
}
INSTANTIATE_TEST_SUITE_P(Stop, TourDeathTest, testing::ValuesIn(STOPS),
                         [](const auto& stop) { return std::string(stop.param.name); });
