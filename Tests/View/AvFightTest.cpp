#include "Game/Party/PartyWire.h"
#include "Map/MapApi.h"
#include "Model/MdlInst.h"
#include "Text/ConstEffect.h"
#include "Text/ConstSkill.h"
#include "View/AvAgents.h"
#include "View/AvChar.h"
#include "View/AvGhost.h"
#include "View/AvManager.h"
#include "View/AvMusic.h"
#include "View/AvProj.h"
#include "View/AvSound.h"
#include "View/AvStreak.h"

namespace {

class Fights : public Agents {
protected:
    Fights() {
        AddAnna();
        Add(WOLF, CLASS_WOLF, {400, 0}, "wild");
        m_run.Receive(CharMsgVital{.agentId = WOLF, .stat = AV_CHAR_STAT_HEALTH, .maximum = 100, .fraction = 1});
        Happen(ANNA, {.event = CHAR_EVENT_ATTACK_SPEED, .number = 1, .factor = 1});
        Run(0.1f);
    }

    void Hurt(f32 amount) {
        m_run.Receive(CharMsgChange{.agentId = WOLF, .source = ANNA, .stat = AV_CHAR_STAT_HEALTH, .amount = amount});
    }
    void DropLoot() {
        CreateItem(LOOT_ITEM, 0);
        m_run.Receive(ItemMsgAgentExpected{.agentId = LOOT, .sourceAgent = WOLF, .ownerAgent = 0});
        AgentMsgCreate loot = m_run.Agent(LOOT, LOOT_ITEM, "none");
        loot.definition = QZ_AGENTDEF_ITEM;
        loot.point[0] = MEADOW.x;
        loot.point[1] = MEADOW.y;
        m_run.Receive(loot);
    }

    static constexpr u32 LOOT = 31, LOOT_ITEM = 40;
};

}  // namespace

TEST_F(Fights, AShotHurtsWhenItLands) {
    Happen(ANNA, {.event = CHAR_EVENT_ATTACK, .target = WOLF});
    Happen(ANNA, {.event = CHAR_EVENT_FIRE,
                  .target = WOLF,
                  .value = EFFECT_ARROW,
                  .number = 1,
                  .point = {MEADOW.x + 400, MEADOW.y}});
    Happen(ANNA, {.event = CHAR_EVENT_WAIT_PROJECTILE, .target = WOLF});
    Hurt(-0.25f);
    EXPECT_EQ(Run(0.4f), 0u);
    EXPECT_GE(Run(1), 1u);  // it left the bow after half a second
    EXPECT_EQ(AvGetCharStatus(WOLF).fraction, 1);
    Run(0.3f);
    EXPECT_EQ(AvGetCharStatus(WOLF).fraction, 0.75f);
    EXPECT_EQ(Run(0.5f), 0u);  // and its streak has faded
}

TEST_F(Fights, NoArrowStaysInTheHand) {
    constexpr u32 BOW = 50;
    CreateItem(BOW, HELD_BOW);
    m_run.Receive(CharMsgEquip{.agentId = ANNA, .slot = 0, .itemId = BOW});
    Run(0.1f);
    const auto countHeld = [] {
        u32 held = 0;
        for (const MdlActionPoint& point : ModelFromHandle(ManagerFindChar(ANNA)->GetModel())->m_actionPoints)
            held += static_cast<u32>(std::size(point.children));
        return held;
    };
    const u32 before = countHeld();
    Happen(ANNA, {.event = CHAR_EVENT_ATTACK, .target = WOLF});
    Happen(ANNA, {.event = CHAR_EVENT_STRIKE});
    Run(0.3f);
    EXPECT_EQ(countHeld(), before + 1);
    ManagerFindChar(ANNA)->GetActions().CatchUp();  // as when too much happens everywhere
    Run(2);
    EXPECT_EQ(countHeld(), before);
}

TEST_F(Fights, EachBlowShowsItsOwnDamage) {
    for (const f32 amount : {-0.25f, -0.5f}) {
        Happen(ANNA, {.event = CHAR_EVENT_ATTACK, .target = WOLF});
        Happen(ANNA, {.event = CHAR_EVENT_STRIKE});
        Hurt(amount);
    }
    Run(0.7f);
    EXPECT_EQ(AvGetCharStatus(WOLF).fraction, 0.75f);
    Run(0.6f);
    EXPECT_EQ(AvGetCharStatus(WOLF).fraction, 0.25f);
}

TEST_F(Fights, LootFallsWithTheDeadAndGoesWhenTheHandReachesIt) {
    AvSetNearLabelFilter(AV_FILTER_ITEMS);
    Happen(ANNA, {.event = CHAR_EVENT_ATTACK, .target = WOLF});
    Happen(ANNA, {.event = CHAR_EVENT_STRIKE});
    m_run.Receive(CharMsgStatus{.agentId = WOLF, .status = CHAR_STATUS_DEAD});
    DropLoot();
    Run(0.3f);
    EXPECT_FALSE(AvMatchFilter(LOOT, AV_FILTER_ITEMS));
    m_run.TakeUiMsgs();
    Run(2);
    EXPECT_TRUE(AvMatchFilter(LOOT, AV_FILTER_ITEMS));
    EXPECT_TRUE(Told(UI_MSG_AGENT_NAME_CREATE));

    Happen(ANNA, {.event = CHAR_EVENT_PICK_UP});
    m_run.Receive(ItemMsgPickedUp{.agentId = LOOT, .characterAgent = ANNA});
    Run(0.3f);
    EXPECT_EQ(AvGetType(LOOT), AV_TYPE_ITEM);
    Run(0.6f);
    EXPECT_EQ(AvGetType(LOOT), 0u);
}

TEST_F(Fights, LootMayBeGoneBeforeItHasFallen) {
    Happen(ANNA, {.event = CHAR_EVENT_ATTACK, .target = WOLF});
    Happen(ANNA, {.event = CHAR_EVENT_STRIKE});
    m_run.Receive(CharMsgStatus{.agentId = WOLF, .status = CHAR_STATUS_DEAD});
    DropLoot();
    Run(0.3f);
    m_run.Receive(ItemMsgGone{.itemId = LOOT_ITEM});
    Run(2);
    EXPECT_EQ(AvGetType(LOOT), AV_TYPE_ITEM);
}

TEST_F(Fights, LootAppearsAlsoWhenItsOwnerRisesAtOnce) {
    Happen(ANNA, {.event = CHAR_EVENT_ATTACK, .target = WOLF});
    Happen(ANNA, {.event = CHAR_EVENT_STRIKE});
    Happen(WOLF, {.event = CHAR_EVENT_STATUS, .value = CHAR_STATUS_DEAD});
    DropLoot();
    m_run.Receive(CharMsgStatus{.agentId = WOLF, .status = 0});
    Run(2);
    EXPECT_TRUE(AvMatchFilter(LOOT, AV_FILTER_ITEMS));
}

TEST_F(Fights, AnAgentMayHaveTheIdOfWhatIsJustPickedUp) {
    DropLoot();
    Run(0.1f);
    Happen(ANNA, {.event = CHAR_EVENT_PICK_UP});
    m_run.Receive(ItemMsgPickedUp{.agentId = LOOT, .characterAgent = ANNA});
    m_run.Receive(AgentMsgDestroy{.agentId = LOOT});
    Run(0.1f);
    EXPECT_EQ(AvGetType(LOOT), AV_TYPE_ITEM);
    Add(LOOT, CLASS_WOLF, {10, 10}, "wild");
    Run(2);
    EXPECT_EQ(AvGetType(LOOT), AV_TYPE_CHAR);
}

TEST_F(Fights, EverySpellIsActedOut) {
    constexpr u32 SPARK = 35;
    const HModel anna = ManagerFindChar(ANNA)->GetModel();
    AvSequence spell;
    ASSERT_TRUE(AvCharAnimGetSet(anna)->Lookup(CHAR_ANIMATION_SPELL, 0, &spell));
    for (u32 ms = 12; ms < 40; ++ms) {  // between two pictures
        const f32 frame = static_cast<f32>(ms) / 1000;
        Run(1.5f, frame);
        Happen(ANNA, {.event = CHAR_EVENT_START_SKILL, .target = WOLF, .value = SPARK});
        Happen(ANNA, {.event = CHAR_EVENT_SKILL_EFFECT_HIT});
        Run(ConstSkillGetData(SPARK).activationTime - 2 * frame, frame);
        EXPECT_EQ(ModelFromHandle(anna)->m_main.sequence->id, spell.id) << ms;
    }
}

TEST_F(Fights, WhatTheLivingDropShowsAtOnce) {
    DropLoot();
    EXPECT_TRUE(AvMatchFilter(LOOT, AV_FILTER_ITEMS));
}

TEST_F(Fights, MarkersOutlastAChangeOfTheBody) {
    constexpr u32 MARKED = 0x4;
    EXPECT_FALSE(AvMatchFilter(WOLF, MARKED));
    Happen(WOLF, {.event = CHAR_EVENT_NPC_MARKER, .value = NPC_MARKER_QUEST});
    Happen(WOLF, {.event = CHAR_EVENT_AURA, .value = AURA_WARD, .word = 1});
    Run(0.1f);
    Happen(WOLF, {.event = CHAR_EVENT_TRANSFORM, .value = CLASS_GUIDE});
    Run(0.1f);
    EXPECT_TRUE(AvMatchFilter(WOLF, MARKED));
    Happen(WOLF, {.event = CHAR_EVENT_NO_NPC_MARKER});
    EXPECT_FALSE(AvHasNpcMarker(WOLF));
}

TEST_F(Fights, NothingThatAServerSaysBreaksAView) {
    CreateItem(1, 5);
    m_run.Receive(CharMsgEquip{.agentId = ANNA, .slot = 0, .itemId = 1});
    for (const u32 word : {0u, 3u, 0x01020000u, 0x00058200u, ~0u}) {
        for (const f32 number : {0.0f, 0.3f, 1e30f}) {
            for (u32 event = CHAR_EVENT_STATUS; event <= CHAR_EVENT_GROUND_EFFECT; ++event) {
                const u32 target = word == 3 ? WOLF : word;
                Happen(ANNA, {.event = event,
                              .target = target,
                              .value = word,
                              .word = word,
                              .number = number,
                              .factor = 1,
                              .point = {MEADOW.x + number, MEADOW.y},
                              .plane = word});
                if (event % 8 == 0) Run(0.05f);
            }
        }
    }
    m_run.Receive(CharMsgStatus{.agentId = WOLF, .status = CHAR_STATUS_DEAD});
    for (u32 second = 0; second < 40; ++second)
        Pass(1);
    EXPECT_EQ(AvGetCharStatus(WOLF).status, CHAR_STATUS_DEAD);
}

TEST_F(Fights, MusicFollowsTheBattle) {
    Add(WOLF + 5, CLASS_WOLF, {300, 0}, "wild");
    Run(1.2f);
    EXPECT_EQ(SndGetMusicState(), MUSIC_STATE_CALM);
    Happen(ANNA, {.event = CHAR_EVENT_ATTACK, .target = WOLF});
    Happen(ANNA, {.event = CHAR_EVENT_STRIKE});
    Hurt(-0.1f);
    Run(0.7f);
    EXPECT_EQ(SndGetMusicState(), MUSIC_STATE_BATTLE);
    for (const u32 foe : {WOLF, WOLF + 5})
        m_run.Receive(AgentMsgDestroy{.agentId = foe});
    Pass(4);
    EXPECT_EQ(SndGetValue(MUSIC_VALUE_IN_BATTLE), 1);
    Pass(1.5f);
    EXPECT_EQ(SndGetMusicState(), MUSIC_STATE_CALM);

    // Four dancers of a kind are remembered, while a track plays.
    const auto dance = [](u32 agentId) { AvMusicCue(agentId, AvGetCameraEye(), EMOTE_DANCE); };
    dance(1);
    EXPECT_EQ(AvMusicGetCueCount(EMOTE_DANCE), 0u);
    AvSetMusicTrack(3);
    for (const u32 agentId : {1, 2, 3, 4, 5})
        dance(agentId);
    AvMusicCancelCue(1);
    EXPECT_EQ(AvMusicGetCueCount(EMOTE_DANCE), 4u);
    Pass(12);
    EXPECT_EQ(AvMusicGetCueCount(EMOTE_DANCE), 0u);
    AvSetMusicTrack(0);
}

TEST_F(Fights, HeroesAreOfThePartyThatTheyJoin) {
    constexpr u32 HERO = 22, CLASS_HERO = CHAR_CLASS_NPC + 3, PARTY = 1;
    CharMsgClass heroes{.classId = CLASS_HERO, .flags = CHAR_CLASS_HENCHMAN, .level = 3, .look = CHAR_CLASS_LOOK};
    heroes.modelFileId = FILE_BOAR;
    SetText(heroes.name, 26000);
    m_run.Receive(heroes);
    Add(HERO, CLASS_HERO, {100, 0});
    const auto isMember = [] { return ManagerFindChar(HERO)->TestState(AV_CHAR_IN_PARTY); };
    EXPECT_FALSE(isMember());
    m_run.Receive(PartyMsgOwn{.party = PARTY, .isLeader = 1, .isActive = 0, .mode = 0, .entering = 0});
    m_run.Receive(PartyMsgHero{.party = PARTY, .agentId = HERO, .ownerNumber = 1, .heroId = 1, .level = 3});
    EXPECT_TRUE(isMember());
    m_run.Receive(PartyMsgHeroGone{.party = PARTY, .agentId = HERO});
    EXPECT_FALSE(isMember());
}

TEST_F(Fights, TheDeadCastNoShadowAgainWhenTheyAreSeenAgain) {
    const auto getBrightness = [&](f32 x) {  // of the ground around the wolf
        LookFrom({x, -200, 300}, {x, -199, 0});
        Draw();
        constexpr u32 SIDE = DIMS.y / 2;
        const std::vector<GrColor> pixels = m_device.Read();
        u32 sum = 0;
        for (u32 row = 0; row < SIDE; ++row)
            for (u32 column = 0; column < SIDE; ++column)
                sum += pixels[(row + SIDE / 2) * DIMS.x + column + (DIMS.x - SIDE) / 2] >> 8 & 255;
        return static_cast<f32>(sum) / (SIDE * SIDE);
    };
    m_run.Receive(AgentMsgPlace{.agentId = WOLF, .point = {MEADOW.x, MEADOW.y - 200}});
    m_run.Receive(CharMsgStatus{.agentId = WOLF, .status = CHAR_STATUS_DEAD});
    const f32 before = getBrightness(0);
    Run(8);
    const f32 without = getBrightness(0);
    EXPECT_GT(without, before + 0.5f);
    getBrightness(20000);
    EXPECT_NEAR(getBrightness(0), without, 0.1f);
}

TEST_F(Fights, WhoeverRisesInWaterHasRingsAgain) {
    Coord2f lake = MEADOW;
    while (MapGetAltitude({lake.x, lake.y, 0}, 1) < MapGetWaterHeight() + 10)
        lake.x -= 50;
    m_run.Receive(AgentMsgPlace{.agentId = ANNA, .point = {lake.x, lake.y}});
    AvSetViewAgent(ANNA);
    for (const bool isDead : {false, true, false}) {
        m_run.Receive(CharMsgStatus{.agentId = ANNA, .status = isDead ? CHAR_STATUS_DEAD : 0u});
        Run(1);
        EXPECT_EQ(AvGhostFindWaterEffect(ANNA) != nullptr, !isDead);
    }
}

TEST_F(Fights, BodiesHaveStepsForEveryGround) {
    const HModel boar = ModelCreate(ConstFileName(FILE_BOAR), {}, 0);
    for (u32 key = 1; key <= SOUND_FOOTSTEP_KEYS; ++key) {
        const char16_t* const file = AvSoundPickModelSound(boar, key);
        ASSERT_TRUE(file && FileExistsName({}, file)) << key;
    }
    EXPECT_FALSE(AvSoundPickModelSound(boar, SOUND_FOOTSTEP_KEYS + 1));
    HandleClose(boar);
}

TEST_F(Fights, StreaksFadeHoweverShortTheFramesAre) {
    constexpr u32 SLOW = 11;
    const HModel arrow = ModelCreate(ConstFileName(FILE_ARROW), {}, 0);
    ModelList models;
    AvStreakCreate(SLOW, arrow, 0.1f, false);  // it has one point only
    EXPECT_FALSE(AvStreakUpdateAll(0.05f, &models));
    AvStreakCreate(SLOW, arrow, 0.1f, true);
    HandleClose(arrow);
    u32 ms = 0;
    while (ms < 2000 && AvStreakUpdateAll(0.001f, &models))
        ++ms;
    EXPECT_NEAR(ms, 1100, 20);
}

TEST(Projectiles, ClearTheGroundAndLandInTime) {
    const Coord3f start = {0, 0, -50}, end = {0, 1000, 20};
    const auto solve = [&](f32 hill, f32 seconds) {
        const Coord3f profile[] = {{0, 0, 0}, {0, 500, hill}, {0, 1000, -10}};
        return AvProjSolvePath(start, end, seconds, profile);
    };
    EXPECT_EQ(solve(0, 1)->accel, 720);
    EXPECT_NEAR(solve(-600, 1)->GetPosition(0.5f).z, -600, 0.1);
    EXPECT_NEAR(solve(-600, 1)->GetPosition(1).y, 1000, 0.1);
    EXPECT_NEAR(solve(-600, 1)->GetPosition(1).z, -10, 0.1);  // the ground is above its target
    EXPECT_EQ(solve(-600, 0.25f)->accel, 720);
    EXPECT_EQ(solve(-3000, 0.5f)->accel, 7200);
    EXPECT_FALSE(solve(0, 10));
}

TEST(HitRate, CountsTheLastSixSeconds) {
    CAvHitRate rate;
    EXPECT_EQ(rate.Add(0), 1u);
    EXPECT_EQ(rate.Add(2), 2u);
    EXPECT_EQ(rate.Add(5.9f), 3u);
    EXPECT_EQ(rate.Add(6.1f), 3u);
    EXPECT_EQ(rate.Add(10.6f), 2u);
    EXPECT_EQ(rate.Add(100), 1u);
}
