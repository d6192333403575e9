#include "View/AvGhost.h"

#include "View/AvTrigger.h"
#include "View/PeopleScene.h"

namespace {

constexpr f32 FOREVER = std::numeric_limits<f32>::infinity();
GhostAnchor s_agent;
std::vector<u32> s_told;
u32 s_ended;

class Ghosts : public People {
protected:
    Ghosts() : m_name(FILE_PEOPLE + 30) {
        s_agent = {{10, 20, 0}, {0, -1}, 70, {}};
        s_told.clear();
        s_ended = 0;
        ModelSuspendMaterialWait(true);
        TriggerStartup([](u32 agentId, CTrigger* trigger) { s_told.push_back(agentId + trigger->words[0]); });
        AvGhostStartup([](u32 agentId, GhostAnchor* anchor) {
            *anchor = s_agent;
            return agentId == 7;
        });
    }
    ~Ghosts() override {
        AvGhostShutdown();
        TriggerShutdown();
        ModelSuspendMaterialWait(false);
    }
    CAvGhost* Add(f32 duration, u32 flags = 0) {
        CAvGhost* const ghost = AvGhostCreateFromFile(m_name, 1, duration, {}, flags | GHOST_FLAG_AT_ONCE);
        AvGhostSetEndCallback(ghost, [](CAvGhost*) { ++s_ended; });
        return ghost;
    }
    u32 Count() {
        ModelList models;
        AvGhostUpdateAll(0.01f, &models);
        return models.Count();
    }
    const ConstFileName m_name;
};

}  // namespace

TEST_F(Ghosts, TriggersFireOnceAndInOrder) {
    TriggerAddForAgent(TRIGGER_TYPE_SEQUENCE_CHANGE, 2, 5, 0, 100);
    TriggerAddForAgent(TRIGGER_TYPE_SEQUENCE_CHANGE, 1, 6, 0, 100);
    CTrigger* const cancelled = TriggerAddForAgent(TRIGGER_TYPE_SEQUENCE_CHANGE, 1, 7, 0, 100);
    TriggerAddCallback(TRIGGER_TYPE_SEQUENCE_CHANGE, 1, nullptr, [](CTrigger* trigger) { TriggerCancel(trigger); });
    TriggerCancel(cancelled);
    TriggerUpdate(0.5f);
    EXPECT_TRUE(s_told.empty());
    TriggerUpdate(1.5f);  // exactly then
    EXPECT_EQ(s_told, (std::vector<u32>{106, 105}));
    TriggerUpdate(5);
    EXPECT_EQ(s_told.size(), 2u);
}

TEST_F(Ghosts, LiveForTheirTime) {
    Add(1);
    CAvGhost* const lasting = Add(FOREVER);
    CAvGhost* const killed = Add(FOREVER);
    EXPECT_EQ(Count(), 3u);
    TriggerUpdate(1);
    EXPECT_EQ(s_ended, 1u);
    EXPECT_EQ(Count(), 2u);
    AvGhostKill(killed);  // without a call
    AvGhostEnd(lasting, 0.5f);
    TriggerUpdate(0.4f);
    EXPECT_EQ(s_ended, 1u);
    EXPECT_EQ(Count(), 1u);
    TriggerUpdate(0.2f);
    EXPECT_EQ(s_ended, 2u);
    EXPECT_EQ(Count(), 0u);
}

TEST_F(Ghosts, FollowAgents) {
    CAvGhost* const ghost = Add(FOREVER, GHOST_FLAG_CENTER_ON_BODY);
    AvGhostFollowAgent(ghost, 7);
    ModelList models;
    AvGhostUpdateAll(0.01f, &models);
    const auto getPlace = [&] { return AvGhostGetPosition(ghost); };
    EXPECT_EQ(getPlace(), (Coord3f{10, 20, -35}));
    s_agent.position.x = 50;
    AvGhostUpdateAll(0.01f, &models);
    EXPECT_EQ(getPlace().x, 50);
    AvGhostFollowAgent(ghost, 8);  // who has no view
    AvGhostUpdateAll(0.01f, &models);
    EXPECT_EQ(getPlace().x, 50);
}
