#include "Game/Char/CharCliHero.h"

#include "Game/CharRun.h"

// Hero 3 is agent 30, hero 4 agent 29.
static void Join(CGameRun& run, u32 hero, u32 agentId) {
    run.Receive(CharMsgHeroData{.hero = hero, .level = 5, .primary = 1, .flags = 2});
    run.Receive(CCharRun::Professions(agentId, 1, 3));
    run.Receive(CharMsgHero{.hero = hero, .agentId = agentId, .inventoryId = 60 + hero, .aiMode = 1});
}

TEST(CharHero, JoinAndLeaveTheParty) {
    CCharRun run;
    run.Enter();
    run.Receive(CharMsgHeroData{.hero = 3, .primary = 1, .flags = 2});
    run.Receive(CharMsgHero{.hero = 3, .agentId = 30});  // without his attributes the windows would fail
    EXPECT_EQ(run.TakeUiMsgs(), MsgIds{UI_MSG_HERO_AVAILABLE});
    Join(run, 3, 30);
    Join(run, 4, 29);
    u32 index = 0;
    EXPECT_EQ(CharCliHeroEnum(&index)->hero, 4u);  // in the order of their agents
    EXPECT_EQ(CharCliHeroEnum(&index)->hero, 3u);
    EXPECT_EQ(CharCliHeroEnum(&index), nullptr);
    EXPECT_EQ(CharCliHeroFind(3)->agentId, 30u);

    run.TakeUiMsgs();
    run.Receive(CharMsgOrder{.agentId = 30, .aiMode = 1, .lockedTarget = 9});
    run.Receive(CharMsgOrder{.agentId = 30, .aiMode = 2, .lockedTarget = 9});
    run.Receive(CharMsgOrder{.agentId = 30, .aiMode = 3, .lockedTarget = 9});
    run.Receive(CharMsgFlag{.agentId = 30, .point = {5, 6}});
    run.m_onUiMsg = [](u32 uiMsg, const void* msg, void*) {
        if (uiMsg != UI_MSG_HERO_REMOVED) return;
        EXPECT_EQ(static_cast<const CharHero*>(msg)->flag, (Coord2f{5, 6}));
        EXPECT_EQ(CharCliHeroFind(3)->agentId, 0u);
    };
    run.Receive(CharMsgHeroGone{.agentId = 30});
    EXPECT_EQ(run.TakeUiMsgs(),
              (MsgIds{UI_MSG_HERO_TARGET, UI_MSG_HERO_AI_MODE, UI_MSG_HERO_FLAG_MOVED, UI_MSG_HERO_REMOVED}));
    EXPECT_EQ(CharCliHeroGetCount(), 1u);
    CharCliHeroAdd(3);  // not out here
    EXPECT_EQ(run.TakeSentIds(), MsgIds{});
    g_mission->facts.map = MISSION_MAP_OUTPOST;
    CharCliHeroRemove(HEROES);
    EXPECT_EQ(run.TakeSent<CharAskHeroRemove>().hero, HEROES);
}

TEST(CharHero, MercenariesLookLikeThePlayer) {
    CCharRun run;
    run.Enter();
    const auto available = [] {
        MsgIds heroes;
        for (u32 index = 0; const CharHeroData* data = CharCliAvailableHeroEnum(&index);)
            heroes.push_back(data->hero);
        return heroes;
    };
    ASSERT_TRUE(CharCliHeroFind(30));
    EXPECT_EQ(available(), MsgIds{});
    run.Receive(CharMsgHeroData{.hero = 30, .level = 20, .primary = 1, .flags = 2});
    CharCliMercenaryCreate(30, 4);
    EXPECT_EQ(run.TakeSent<CharAskMercenary>().chatter, 5u);
    EXPECT_EQ(CharCliHeroFind(30)->appearance, run.Player().appearance);
    EXPECT_EQ(std::u16string(CharCliHeroFind(30)->name), u"Anna");
    EXPECT_EQ(available(), MsgIds{30});
    g_mission->facts.mapId = MISSIONS;
    CharCliMercenaryRelease(30);
    EXPECT_EQ(run.TakeSentIds(), (MsgIds{CharAskMercenaryHero::FIELDS[0], CharAskMercenary::FIELDS[0]}));
    EXPECT_EQ(available(), MsgIds{});
    run.TakeUiMsgs();
    run.Receive(CharMsgHeroData{.hero = 30});
    EXPECT_EQ(run.TakeUiMsgs(), MsgIds{UI_MSG_HERO_BLOCKED}) << "lists still offer him";
}

TEST(CharHero, HenchmenAndPets) {
    CCharRun run;
    run.Receive(CharMsgHenchman{.agentId = 40, .isOffered = 1});
    run.Receive(CharMsgHenchman{.agentId = 40, .isOffered = 1});  // twice would be a second row
    run.Receive(CharMsgHenchman{.agentId = 40});
    run.Receive(CharMsgHenchman{.agentId = 40});
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_HENCHMAN_ADDED, UI_MSG_HENCHMAN_REMOVED}));
    CharMsgPet pet{.agentId = 50, .owner = 7, .modelFileId = 405000};
    SetText(pet.name, 26000);
    run.Receive(pet);
    SetText(pet.name, 26001);
    run.Receive(pet);
    run.Receive(CharMsgOrder{.agentId = 50, .aiMode = 1});
    CharPet data;
    ASSERT_TRUE(CharCliPetGetInfo(50, &data));
    EXPECT_TRUE(IsText(data.name, 26001));
    run.Receive(CharMsgPetGone{.agentId = 50});
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_PET_ADDED, UI_MSG_PET_NAME, UI_MSG_PET_AI_MODE, UI_MSG_PET_REMOVED}));
    EXPECT_FALSE(CharCliPetGetInfo(50, &data));
}
