#include "Game/Agent/AgentWire.h"
#include "Game/Char/CharConditionWire.h"
#include "Game/Chat/ChatConstWire.h"
#include "Game/Chat/ChatWire.h"
#include "Game/Item/ItemWire.h"
#include "Game/RealmPlay.h"
#include "Realm/Game/Companions.h"
#include "Realm/Game/Effects.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Looks.h"
#include "Realm/Game/Members.h"

// What skills do, how one learns them from others, and what is called out about them.

namespace {

constexpr char16_t ANNA[] = u"Anna Of The Tarn", BJARNE[] = u"Bjarne Stonehand";
constexpr u32 HOLLOW = 1, SALT_MINE = 3, DRILL_YARD = 4;
enum : u32 {
    SKILL_TAUNT = 8,
    SKILL_SLOW_SALVE = 10,
    SKILL_HEARTH = 13,
    SKILL_CATCH_YOUR_BREATH = 17,
    SKILL_KINDLE = 37,
    SKILL_FROSTBITE,
    SKILL_SHATTER,
    SKILL_RING_OF_LIGHT = 51,
    SKILL_FIRST_CUT = 57,
    SKILL_SECOND_CUT,
    SKILL_LAST_CUT,
    SKILL_QUICK_HANDS,
};

class RealmFight : public testing::Test {
protected:
    RealmFight() { LoadSampleWorld(m_realm); }
    // In the drill yard, beside somebody, with these skills.
    CTestPlayer Meet(const char16_t* person, std::initializer_list<u32> bar, const char16_t* weapon = u"Staff") {
        CTestPlayer player(m_realm, ANNA, DRILL_YARD);
        std::ranges::copy(bar, player->sheet.build.bar);
        player.GetInventory().At({BAG_WORN, 0}) = MakeItem({m_realm.world.FindItem(weapon)}, 0);
        player->agent->vitals[VITAL_ENERGY] = {1000, 1000};
        WalkPlace(*player->agent, player.Find(person).point + Coord2f{60, 0});
        return player;
    }
    static void Use(CTestPlayer& player, u32 slot, const Agent& target, f32 seconds) {
        player.Ask(CharAskSkillUse{.agentId = player->agent->id, .hotKey = slot, .target = target.id});
        player.Pass(seconds);
    }
    CRealm m_realm;
};

u32 s_slayer;  // agent id of whoever has killed last
const CGameModule s_witness({}, {.fall = [](Agent&, Agent& slayer) { s_slayer = slayer.id; }});

bool HasCalled(CTestPlayer& player, const CText& text) {
    ChatMsgAgent line{
        .commType = COMM_PARTY, .codedText = {}, .codedSender = {}, .agentId = player->agent->id, .noBubble = 1};
    text.CopyTo(line.codedText);
    LooksGetName(*player->agent).CopyTo(line.codedSender);
    return player.HasHeard(line);
}

}  // namespace

TEST_F(RealmFight, TheDrillMasterSparsUntilSheHasHadEnough) {
    constexpr u32 FIGHT_ME = 62273;
    CTestPlayer anna(m_realm, ANNA, DRILL_YARD);
    Agent& master = anna.Find(u"DrillMaster");
    for (const bool isAnnaStronger : {true, false}) {
        anna.TalkTo(u"DrillMaster");
        anna.Ask(CharAskChoice{.choice = 32 << 24 | FIGHT_ME});
        ASSERT_TRUE(FightAreFoes(*anna->agent, master));
        EXPECT_FALSE(MemberGetCalled(*anna)) << "that was before";
        anna->agent->vitals[VITAL_HEALTH] = {isAnnaStronger ? 5000.0f : 10, 5000};
        anna.Ask(CharAskAttack{.agentId = master.id, .callout = 1});
        EXPECT_EQ(MemberGetCalled(*anna), master.id);
        anna.Pass(60);
        EXPECT_FALSE(FightAreFoes(*anna->agent, master));
        EXPECT_TRUE(master.IsAlive());
        EXPECT_FALSE(anna->agent->foe);
        EXPECT_EQ(anna->agent->IsAlive(), true);
    }
}

TEST_F(RealmFight, EachVictoryOverTheDiggerTeachesOneOfHisSkills) {
    constexpr u32 FELLING_STROKE = 3, TAUNT = 8;
    CTestPlayer anna(m_realm, ANNA, SALT_MINE);
    const CharAskCapture felling{.skill = FELLING_STROKE};
    anna.Ask(felling);
    EXPECT_FALSE(anna->sheet.skills.contains(FELLING_STROKE)) << "he still stands";
    const auto defeat = [&](const CharAskCapture& wish) {
        MindsCall(*anna->zone, u"Digger");
        FightHurt(anna.Find(u"Digger"), *anna->agent, 10'000, 0);
        anna.Ask(wish);
    };
    defeat({.skill = TAUNT});
    EXPECT_FALSE(anna->sheet.skills.contains(TAUNT)) << "he doesn't know it";
    anna.Ask(felling);
    EXPECT_FALSE(anna->sheet.skills.contains(FELLING_STROKE)) << "she has chosen already";
    defeat(felling);
    EXPECT_TRUE(anna->sheet.skills.contains(FELLING_STROKE));
}

TEST_F(RealmFight, TheFallenLieThereWhileSomebodyChoosesOneOfTheirSkills) {  // their names are read from them
    constexpr u32 OPENING_CUT = 57;
    constexpr f32 LONG = 100;
    CTestPlayer anna(m_realm, ANNA, DRILL_YARD);
    anna->sheet.build.secondary = ConstSkillGetData(OPENING_CUT).profession;
    const u32 tove = anna.Find(u"Tove").id;
    FightHurt(anna.Find(u"Tove"), *anna->agent, 10'000, 0);
    anna.Pass(LONG);
    EXPECT_TRUE(anna->zone->Find(tove));
    anna.CutOff();
    anna.ComeBack();
    anna.Pass(LONG);
    EXPECT_TRUE(anna->zone->Find(tove));
    anna.Ask(CharAskCaptureCancel{});
    anna.Pass(1);
    EXPECT_FALSE(anna->zone->Find(tove));
}

TEST_F(RealmFight, ThePartyHearsWhatSomebodyUsesFightsWithAndHoldsUp) {
    constexpr u32 TEXT_UPKEEP = 62110, TEXT_WEAPONS = 62112, TEXT_USE = 62125;
    CTestPlayer bjarne(m_realm, BJARNE, HOLLOW);
    Agent& agent = *bjarne->agent;
    const auto getName = [&](const char16_t* key) { return CText(m_realm.world.FindItem(key)->name); };
    bjarne.Ask(CharAskWeaponCallout{
        .agentId = agent.id, .mainItem = bjarne.GetItemId(u"Axe"), .offItem = bjarne.GetItemId(u"Shield")});
    EXPECT_TRUE(HasCalled(
        bjarne, {TEXT_WEAPONS, {{TEXT_CODED1, getName(u"Axe").Get()}, {TEXT_CODED2, getName(u"Shield").Get()}}}));

    const CText skill(ConstSkillGetData(agent.build->bar[0]).name);
    bjarne.Ask(CharAskSkillUse{.agentId = agent.id, .hotKey = 0, .target = 0, .callout = 1});
    EXPECT_TRUE(HasCalled(bjarne, {TEXT_USE, {{TEXT_CODED1, skill.Get()}}}));

    EffectAdd(agent, agent, SKILL_HEARTH, 0);
    bjarne.Ask(CharAskUpkeepCallout{.agentId = agent.id, .buffId = EffectFind(agent, SKILL_HEARTH)->id});
    const CText hearth(ConstSkillGetData(SKILL_HEARTH).name);
    EXPECT_TRUE(
        HasCalled(bjarne, {TEXT_UPKEEP, {{TEXT_CODED1, LooksGetName(agent).Get()}, {TEXT_CODED2, hearth.Get()}}}));
}

TEST_F(RealmFight, EachProfessionBeginsWithItsOwnSkillsAndWeapon) {
    for (u32 profession = 1; profession <= 6; ++profession) {
        const Person& beginner = *m_realm.world.beginners[profession - 1];
        EXPECT_EQ(beginner.build.primary, profession);
        u32 own = 0;
        for (u32 skill = 1; skill < SKILLS; ++skill) {
            const SkillRow& row = ConstSkillGetData(skill);
            own += row.isPlayable && row.profession == profession;
            if (!std::ranges::count(beginner.build.bar, skill)) continue;
            EXPECT_TRUE(!row.profession || row.profession == profession) << skill;
            EXPECT_TRUE(!row.attackCompat || beginner.held->slot == 0) << skill;
        }
        EXPECT_GE(own, 8u) << profession;
    }
}

TEST_F(RealmFight, EachCutOpensTheWayForTheNext) {
    CTestPlayer anna = Meet(u"StrawMan", {SKILL_FIRST_CUT, SKILL_SECOND_CUT, SKILL_LAST_CUT}, u"Daggers");
    Agent& straw = anna.Find(u"StrawMan");
    straw.vitals[VITAL_HEALTH] = {10'000, 10'000};
    const auto cut = [&](u32 slot) {
        anna.Forget();
        Use(anna, slot, straw, 3);
        return anna.HasHeard(CharMsgEvent{.agentId = straw.id, .event = CHAR_EVENT_COMBO_STATE, .value = slot + 1});
    };
    EXPECT_FALSE(cut(1) || cut(2));
    EXPECT_TRUE(cut(0));
    EXPECT_FALSE(cut(2));
    EXPECT_TRUE(cut(1));
    anna.Pass(2);
    Use(anna, 0, straw, 0.2f);
    Use(anna, 1, straw, 0.2f);
    Use(anna, 2, straw, 0.1f);  // it can't follow the first one, and takes nobody's place
    anna.Pass(1);
    EXPECT_TRUE(cut(2)) << "the second one has waited its turn";
    anna.Forget();
    anna.Pass(20);
    EXPECT_TRUE(anna.HasHeard(CharMsgEvent{.agentId = straw.id, .event = CHAR_EVENT_COMBO_STATE, .value = 0}));
}

TEST_F(RealmFight, QuickHandsHastenOneSkill) {
    CTestPlayer anna = Meet(u"DrillMaster", {SKILL_QUICK_HANDS, SKILL_CATCH_YOUR_BREATH});
    Agent& agent = *anna->agent;
    Use(anna, 0, agent, 0.1f);
    agent.vitals[VITAL_HEALTH].value = 10;
    Use(anna, 1, agent, 0.6f);  // else it takes 2 seconds
    EXPECT_GE(agent.vitals[VITAL_HEALTH].value, 50);
    EXPECT_TRUE(anna.HasHeard(CharMsgEvent{.agentId = agent.id, .event = CHAR_EVENT_NEXT_ACTIVATION, .number = 0.5f}));
    EXPECT_TRUE(agent.effects.empty());
}

TEST_F(RealmFight, TheNextSkillAndABlowWaitForTheSkillThatIsUnderWay) {
    CTestPlayer anna = Meet(u"StrawMan", {SKILL_CATCH_YOUR_BREATH, SKILL_KINDLE, SKILL_SHATTER});
    Agent &agent = *anna->agent, &straw = anna.Find(u"StrawMan");
    agent.vitals[VITAL_HEALTH].value = 10;
    Use(anna, 0, agent, 0.5f);
    Use(anna, 2, straw, 0.1f);
    Use(anna, 1, straw, 0.1f);  // in place of the other
    anna.Ask(CharAskAttack{.agentId = straw.id});
    anna.Pass(2);
    EXPECT_GE(agent.vitals[VITAL_HEALTH].value, 50);
    anna.Pass(3);
    EXPECT_TRUE(EffectFind(straw, DEED_RATE)) << "he should burn";
    EXPECT_EQ(agent.foe, straw.id);
    EXPECT_EQ(agent.slots[2].readyAt, 0);
}

TEST_F(RealmFight, ASkillThatWaitsHelpsNobodyElseWhenItsTargetFalls) {
    CTestPlayer anna = Meet(u"StrawMan", {SKILL_CATCH_YOUR_BREATH, SKILL_SLOW_SALVE});
    CompanionHire(*anna, *m_realm.world.FindHero(1));
    Agent &agent = *anna->agent, &hero = *anna->zone->Find(anna->companions[0].agentId);
    Use(anna, 0, agent, 0.5f);
    Use(anna, 1, hero, 0.1f);
    FightHurt(hero, agent, 10'000, 0);
    anna.Forget();
    anna.Pass(4);
    EXPECT_EQ(agent.slots[1].readyAt, 0);
    EXPECT_TRUE(
        anna.HasHeard(CharMsgSkillSlot{.agentId = agent.id, .event = CHAR_SLOT_REFUSED, .skill = SKILL_SLOW_SALVE}));
}

TEST_F(RealmFight, ARingHelpsFriendsAndHurtsFoesThatStandInIt) {
    CTestPlayer anna = Meet(u"StrawMan", {SKILL_RING_OF_LIGHT});
    Agent &agent = *anna->agent, &straw = anna.Find(u"StrawMan");
    agent.vitals[VITAL_HEALTH].value = 10;
    Use(anna, 0, agent, 4);
    EXPECT_GE(agent.vitals[VITAL_HEALTH].value, 20);
    const f32 left = straw.vitals[VITAL_HEALTH].value;
    EXPECT_LT(left, straw.vitals[VITAL_HEALTH].most);
    straw.point.x += 1000;
    anna.Pass(2);
    EXPECT_GE(straw.vitals[VITAL_HEALTH].value, left);
}

// Clients show the least of what was told and what has happened since.
TEST_F(RealmFight, WhoeverGetsBetterIsToldAnew) {
    CTestPlayer anna = Meet(u"StrawMan", {});
    Agent& agent = *anna->agent;
    agent.vitals[VITAL_HEALTH].value = 10;
    anna.Forget();
    FightChange(agent, agent, VITAL_HEALTH, 20, 0);
    EXPECT_TRUE(anna.HasHeard(LooksOfVital(agent, VITAL_HEALTH)));
    anna.Forget();
    anna.Pass(0.05f);
    EXPECT_GT(agent.vitals[VITAL_HEALTH].rate, 0);
    EXPECT_TRUE(anna.HasHeard(LooksOfVital(agent, VITAL_HEALTH)));
}

TEST_F(RealmFight, ColdSlowsFireKills) {
    CTestPlayer anna = Meet(u"Tove", {SKILL_FROSTBITE, SKILL_SHATTER, SKILL_KINDLE});
    Agent& tove = anna.Find(u"Tove");
    const auto lose = [&](u32 slot) {
        tove.vitals[VITAL_HEALTH] = {200, 200};
        Use(anna, slot, tove, 1.2f);
        return 200 - tove.vitals[VITAL_HEALTH].value;
    };
    const f32 shattered = lose(1);
    lose(0);
    EXPECT_LT(tove.speed, tove.pace);
    anna.Pass(4);
    anna->agent->slots[1] = {};
    EXPECT_GT(lose(1), 1.5f * shattered);
    anna.Pass(4);
    EXPECT_EQ(tove.speed, tove.pace);
    lose(2);
    tove.vitals[VITAL_HEALTH].value = 5;
    anna.Pass(4);
    EXPECT_FALSE(tove.IsAlive());
}

TEST_F(RealmFight, WhoBurnsToDeathUnderASalveWasKilledByTheFire) {
    CTestPlayer anna(m_realm, ANNA, HOLLOW);
    Agent& boar = anna.Find(u"Boar");
    EffectAdd(*anna->agent, *anna->agent, SKILL_SLOW_SALVE, 10);
    EffectAdd(*anna->agent, boar, SKILL_KINDLE, 6);
    anna->agent->vitals[VITAL_HEALTH].value = 0.1f;
    anna->agent->vitals[VITAL_HEALTH].rate = -100;
    s_slayer = 0;
    anna.Pass(0.05f);
    ASSERT_FALSE(anna->agent->IsAlive());
    EXPECT_EQ(s_slayer, boar.id);
}

TEST_F(RealmFight, ATauntTurnsThoseWhoStandBesideHimForAWhile) {
    CTestPlayer anna(m_realm, ANNA, HOLLOW), cleo(m_realm, u"Cleo Reed", HOLLOW);
    std::vector<Agent*> boars = FightFindNear(*anna->agent, 20'000, true);
    ASSERT_GE(boars.size(), 2u);
    Agent &near = *boars[0], &far = *boars[1];
    for (Agent* const foe : boars)
        foe->vitals[VITAL_HEALTH] = {90'000, 90'000};
    CompanionHire(*anna, *m_realm.world.FindHero(1));
    Agent& hero = *anna->zone->Find(anna->companions[0].agentId);
    for (Agent* const own : {anna->agent, &hero})
        own->vitals[VITAL_HEALTH] = {90'000, 90'000};
    anna->sheet.build.bar[0] = SKILL_TAUNT;
    WalkPlace(far, near.point + Coord2f{700, 0});
    WalkPlace(*anna->agent, near.point - Coord2f{150, 0});
    WalkPlace(hero, near.point + Coord2f{20, 0});
    near.foe = far.foe = hero.id;
    Use(anna, 0, far, 0);
    EXPECT_EQ(near.foe, anna->agent->id);
    EXPECT_EQ(far.foe, hero.id);
    while (EffectFind(near, SKILL_TAUNT)) {
        ASSERT_EQ(near.foe, anna->agent->id);
        anna.Pass(0.05f);
    }
    EXPECT_EQ(near.foe, 0u) << "it looks round anew";
}

TEST_F(RealmFight, WhatSomebodyIsUnderIsSeenAsLongAsItLasts) {
    CTestPlayer anna = Meet(u"Tove", {SKILL_FROSTBITE});
    const Agent& tove = anna.Find(u"Tove");
    Use(anna, 0, tove, 1.2f);
    EXPECT_TRUE(anna.HasHeard(CharMsgStatus{.agentId = tove.id, .status = CHAR_CONDITION_WEAKENED}));
    anna.Forget();
    anna.Pass(7);
    EXPECT_TRUE(anna.HasHeard(CharMsgStatus{.agentId = tove.id, .status = 0}));
}

TEST_F(RealmFight, AWildBeastIsNobodysEnemyUntilSomebodyHurtsIt) {
    CTestPlayer anna(m_realm, ANNA, HOLLOW);
    Agent& sow = anna.Find(u"Sow");
    const AgentMsgTeam foe{.agentId = sow.id, .teamToken = TEAM_FOES};
    WalkPlace(*anna->agent, sow.point + Coord2f{100, 0});
    anna.Pass(2);
    EXPECT_FALSE(sow.foe || anna.HasHeard(foe));
    FightHurt(sow, *anna->agent, 1, 0);
    EXPECT_TRUE(anna.HasHeard(foe));
    FightCancel(sow);
    EXPECT_TRUE(anna.HasHeard(AgentMsgTeam{.agentId = sow.id, .teamToken = TEAM_TOKEN_NEUTRAL}));
}

TEST_F(RealmFight, TheFallenWatchTheirPartyUntilTheyRise) {
    CTestPlayer anna(m_realm, ANNA, DRILL_YARD);
    CompanionHire(*anna, *m_realm.world.FindHero(1));
    const u32 own = anna->agent->id, hero = anna->companions[0].agentId;
    const auto watches = [&](u32 agentId) {
        anna.Forget();
        anna.Ask(CharAskWatchAgent{.agentId = agentId});
        anna.Pass(0.05f);
        return anna.HasHeard(CharMsgWatch{.agentId = agentId});
    };
    EXPECT_FALSE(watches(hero));
    FightHurt(*anna->agent, *anna->agent, 10'000, 0);
    EXPECT_FALSE(watches(anna.Find(u"Tove").id)) << "who is none of them";
    EXPECT_TRUE(watches(hero));
    FightRaise(*anna->agent, 1);
    anna.Pass(0.05f);
    EXPECT_TRUE(anna.HasHeard(CharMsgWatch{.agentId = own}));
}

TEST_F(RealmFight, ADraughtMakesAHoundOfHimForAMinute) {
    CTestPlayer anna(m_realm, ANNA, DRILL_YARD);
    ItemsGive(*anna, MakeItem({m_realm.world.FindItem(u"HoundDraught"), 1}, 0));
    const CharMsgEvent shape{.agentId = anna->agent->id,
                             .event = CHAR_EVENT_TRANSFORM,
                             .value = CHAR_CLASS_NPC + m_realm.world.FindPerson(u"Hound")->number};
    anna.Ask(ItemCmdUse{.itemId = anna.GetItemId(u"HoundDraught")});
    EXPECT_TRUE(anna.HasHeard(shape));
    EXPECT_EQ(anna.Count(u"HoundDraught"), 0u);
    anna.Pass(61);
    CharMsgEvent end = shape;
    end.event = CHAR_EVENT_REVERT;
    EXPECT_TRUE(anna.HasHeard(end));
}
