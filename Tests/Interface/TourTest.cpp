#include "Game/Mission/MsCli.h"
#include "Interface/Tour.h"

// Whatever the game can do, a player can meet. Each stop says who stands where, what he does with mouse and keyboard,
// and what he must have seen at the end.

namespace {

enum EPlace : u32 { LANDING, HOLLOW, QUAY };

const TourStop STOPS[] = {
    {"Ferry", {.mapId = LANDING}, {Meet(u"Ferryman"), Answer(60379)}, [] { return MissionCliGetMapId() == QUAY; }},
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
