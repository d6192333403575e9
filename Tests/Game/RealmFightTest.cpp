#include "Game/Chat/ChatConstWire.h"
#include "Game/Chat/ChatWire.h"
#include "Game/RealmPlay.h"
#include "Realm/Game/Effects.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Looks.h"

// What skills do, how one learns them from others, and what is called out about them.

namespace {

constexpr char16_t ANNA[] = u"Anna Of The Tarn", BJARNE[] = u"Bjarne Stonehand";
constexpr u32 HOLLOW = 1, SALT_MINE = 3;

class RealmFight : public testing::Test {
protected:
    RealmFight() { LoadSampleWorld(m_realm); }
    CRealm m_realm;
};

bool HasCalled(CTestPlayer& player, const CText& text) {
    ChatMsgAgent line{
        .commType = COMM_PARTY, .codedText = {}, .codedSender = {}, .agentId = player->agent->id, .noBubble = 1};
    text.CopyTo(line.codedText);
    LooksGetName(*player->agent).CopyTo(line.codedSender);
    return player.HasHeard(line);
}

}  // namespace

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

TEST_F(RealmFight, ThePartyHearsWhatSomebodyFightsWithAndHoldsUp) {
    constexpr u32 TEXT_UPKEEP = 62110, TEXT_WEAPONS = 62112;
    CTestPlayer bjarne(m_realm, BJARNE, HOLLOW);
    Agent& agent = *bjarne->agent;
    const auto getName = [&](const char16_t* key) { return ItemGetName(*m_realm.world.FindItem(key)); };
    bjarne.Ask(CharAskWeaponCallout{
        .agentId = agent.id, .mainItem = bjarne.GetItemId(u"Axe"), .offItem = bjarne.GetItemId(u"Shield")});
    EXPECT_TRUE(HasCalled(
        bjarne, {TEXT_WEAPONS, {{TEXT_CODED1, getName(u"Axe").Get()}, {TEXT_CODED2, getName(u"Shield").Get()}}}));

    EffectAdd(agent, agent, SKILL_HEARTH, 0);
    bjarne.Ask(CharAskUpkeepCallout{.agentId = agent.id, .buffId = EffectFind(agent, SKILL_HEARTH)->id});
    const CText hearth(ConstSkillGetData(SKILL_HEARTH).name);
    EXPECT_TRUE(
        HasCalled(bjarne, {TEXT_UPKEEP, {{TEXT_CODED1, LooksGetName(agent).Get()}, {TEXT_CODED2, hearth.Get()}}}));
}
