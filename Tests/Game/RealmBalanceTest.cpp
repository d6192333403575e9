/*
 * Plays simulated fights for each profession, prints what it measures and holds the results within
 * bounds. Make adds a new fighter to the realm that the whole test shares. FightOne, FightAhead or
 * the party test then sets foes before him, and Act decides what he does in each step of 0.3
 * seconds until one side is dead. Seconds are averaged over the runs, whereas of health the worst
 * run is kept, so a single lost fight among thirty fails a test.
 */
#include <cmath>
#include <set>

#include "Game/RealmPlay.h"
#include "Realm/Game/Companions.h"
#include "Realm/Game/Effects.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Skills.h"
#include "Text/ConstSkill.h"

// Beginners of all professions fight alike well. The test prints its measurements: look at them after every change of
// numbers in Content/World/Skills.txt and Source/Text/ConstSkill.cpp.

namespace {

constexpr u32 HOLLOW = 1;

// The defaults suit both uses, one fight and the sum of many: seconds are added up from 0, and
// health is only lowered from 1 by std::min.
struct Outcome {
    f32 seconds = 0;
    f32 health = 1;  // the least share that was left to him; 0: he has lost
};

// Somebody with a little sense heals when he is hurt, and rests when he is tired.
bool IsWasted(const Agent& user, u32 skill) {
    const auto getShare = [&](EVital vital) { return user.vitals[vital].value / user.vitals[vital].most; };
    const bool heals = SkillDoes(user, skill, DEED_HEAL) || SkillGetAmount(user, skill, 0, DEED_RATE) > 0;
    const bool refreshes = SkillDoes(user, skill, DEED_ENERGY);
    // A skill that does both is kept back only if neither is needed. With health at 0.7 a mere
    // healing skill is wasted; one that also gives energy is not, if energy stands at 0.4.
    const bool isNeeded = (heals && getShare(VITAL_HEALTH) < 0.6f) || (refreshes && getShare(VITAL_ENERGY) < 0.5f);
    // Skills that neither heal nor refresh leave here as false and are up to the other checks in
    // Act.
    return (heals || refreshes) && !isNeeded;
}

// The first skill on his bar that is of use now; else he goes on striking.
void Act(CTestPlayer& player, Agent& foe) {
    constexpr u32 RUN = 18, PLAY_DEAD = 20, LEAP_OF_THE_HARE = 32;
    Agent& self = *player->agent;
    // CHAR_SKILL_HOTKEYS is one past the last slot and stands for no slot in use. While an action
    // or a skill is under way nothing new is asked for.
    if (self.action || self.usedSlot != CHAR_SKILL_HOTKEYS || !FightCanAct(self)) return;
    for (u32 slot = 0; slot < CHAR_SKILL_HOTKEYS; ++slot) {
        const u32 skill = self.build->bar[slot], type = ConstSkillGetData(skill).targetType;
        // Whatever isn't aimed at a foe is aimed at himself, so the skills that need another
        // friend have to be skipped below.
        Agent& target = type == SKILL_TARGET_FOE ? foe : self;
        const bool isForOthers = type == SKILL_TARGET_DEAD_FRIEND || type == SKILL_TARGET_OTHER_FRIEND;
        const bool isToFlee = skill == RUN || skill == PLAY_DEAD || skill == LEAP_OF_THE_HARE;
        // A skill whose effect still lasts on its target is passed over; else the first lasting
        // skill on the bar would be renewed again and again and the later slots would hardly get a
        // turn.
        if (!skill || isForOthers || isToFlee || IsWasted(self, skill) || EffectFind(target, skill)) continue;
        if (SkillFindFault(self, slot, &target)) continue;
        // One request a call is enough: the order on the bar is the order of preference.
        return player.Ask(CharAskSkillUse{.agentId = self.id, .hotKey = slot, .target = target.id});
    }
    if (self.foe != foe.id) player.Ask(CharAskAttack{.agentId = foe.id});
}

void Fight(CTestPlayer& player, Agent& foe, bool usesSkills, Outcome& outcome) {
    constexpr f32 REACTION = 0.3f;
    const Agent& self = *player->agent;
    // Seconds are added to what the outcome already holds, so FightAhead can pass the same one
    // through several fights. Time counts in whole steps: a foe who falls within the tenth makes
    // it 3.0 s.
    for (; self.IsAlive() && foe.IsAlive(); outcome.seconds += REACTION) {
        if (usesSkills)
            Act(player, foe);
        else if (self.foe != foe.id)
            player.Ask(CharAskAttack{.agentId = foe.id});
        player.Pass(REACTION);
        outcome.health = std::min(outcome.health, self.vitals[VITAL_HEALTH].value / self.vitals[VITAL_HEALTH].most);
    }
}

Outcome FightOne(CTestPlayer& player, const char16_t* person) {
    Agent &self = *player->agent, &foe = player.Find(person);
    // Those without a spawn, such as the fighter himself, are left as they are.
    for (auto& [id, agent] : player->zone->agents)  // the others look on
        if (agent.spawn && id != foe.id) agent.downUntil = INFINITY;
    WalkPlace(self, foe.point + Coord2f{500, 0});
    foe.foe = self.id;
    Outcome outcome;
    Fight(player, foe, true, outcome);
    return outcome;
}

// As the attack key takes them from the entrance on, without a rest: who is ahead, rather than who is near.
Outcome FightAhead(CTestPlayer& player, u32 count, bool usesSkills) {
    constexpr f32 RANGE = 1250, FAR = 12500;
    const Agent& self = *player->agent;
    const f32 facing = player->zone->map.start.facing;
    const Coord2f ahead = {std::cos(facing), std::sin(facing)};
    const auto getScore = [&](const Agent* foe) {
        const f32 distance = GetDistance(self.point, foe->point);
        const Coord2f way = foe->point - self.point;
        // The cosine is stretched so that 60 degrees off the way gives 0 and straight ahead gives
        // 1. Distance costs 0.1 at most within RANGE: a foe straight ahead at 1000 scores 1 - 0.08
        // = 0.92, one 60 degrees aside at 250 only -0.02.
        const f32 alignment = 2 * (way.x * ahead.x + way.y * ahead.y) / distance - 1;
        return std::pow(std::max(alignment, 0.0f), 3.0f) - distance / FAR;
    };
    Outcome outcome;
    while (count-- && self.IsAlive()) {
        // Sought anew after each fight, from where he stands then; there has to be a foe within
        // RANGE each time.
        const std::vector<Agent*> foes = FightFindNear(self, RANGE, true);
        Fight(player, **std::ranges::max_element(foes, {}, getScore), usesSkills, outcome);
    }
    return outcome;
}

class RealmBalance : public testing::Test {
protected:
    RealmBalance() { LoadSampleWorld(m_realm); }

    // His attributes have grown with him.
    CTestPlayer Make(u32 profession, u32 level, u32 mapId = HOLLOW) {
        constexpr u32 SUMMARY_VERSION = 6, APPEARANCE_PROFESSION = 20, SUMMARY_LEVEL = 4, CHAPTER = 1;
        m_realm.Step(1000 * (m_fighters + 1));  // everybody has a luck of his own, and the same one each time
        std::u16string name = u"Fighter ";
        // The number in base 26 with letters for digits, the lowest first: 1 gives "b", 26 gives
        // "ab". Counting from 1 makes sure of at least one letter and of a new name each time.
        for (u32 rest = ++m_fighters; rest; rest /= 26)
            name += static_cast<char16_t>(u'a' + rest % 26);
        u8 summary[41] = {SUMMARY_VERSION};
        // Level 5 makes the word 5 << 4 | 1 = 0x51; the bytes of the summary that aren't set here
        // stay 0.
        const u32 appearance = profession << APPEARANCE_PROFESSION, word = CHAPTER | level << SUMMARY_LEVEL;
        memcpy(summary + 8, &appearance, 4);
        memcpy(summary + 28, &word, 4);
        m_realm.accounts.Add(name.c_str()).characters.push_back({name, {std::begin(summary), std::end(summary)}});
        CTestPlayer player(m_realm, name.c_str(), mapId);
        // Only the attributes of his own profession grow, by half his level rounded down: 0 at
        // level 1, 2 at level 5, 4 at level 8.
        for (u32 attrib = 0; attrib < CHAR_ATTRIBS; ++attrib)
            if (ConstAttribGetData(attrib).profession == profession)
                player->sheet.build.attribs[attrib] += static_cast<u8>(level / 2);
        FightFillVitals(*player->agent);
        return player;
    }
    // GoogleTest makes a new fixture for each test, so the realm and the count of fighters start
    // afresh there, and the names can't clash.
    CRealm m_realm;
    u32 m_fighters = 0;
};

}  // namespace

TEST_F(RealmBalance, AllProfessionsWinTheirFirstFightsAndNoneMuchFasterThanTheWarden) {
    constexpr u32 WARDEN = 1, LAMPLIGHTER = 6, FIGHTS = 30;
    constexpr f32 MUCH = 1.6f;
    constexpr struct {
        u32 level;
        const char16_t* foe;
    } CASES[] = {{1, u"Boar"}, {5, u"Boar"}, {5, u"Hound"}, {8, u"Hound"}};
    for (const auto& [level, foe] : CASES) {
        f32 ofWarden = 0;
        // The Warden has to come first, as his mean is the measure for the others. If he takes 16
        // s, they must take more than 10 s and less than 25.6 s.
        for (u32 profession = WARDEN; profession <= LAMPLIGHTER; ++profession) {
            Outcome all;
            for (u32 i = 0; i < FIGHTS; ++i) {
                CTestPlayer player = Make(profession, level);
                const Outcome outcome = FightOne(player, foe);
                all.seconds += outcome.seconds / FIGHTS;
                all.health = std::min(all.health, outcome.health);
            }
            if (profession == WARDEN) ofWarden = all.seconds;
            std::printf("Level %u, %s, profession %u: %4.1f s, health at least %2.0f %%\n", level,
                        *foe == u'B' ? "boar " : "hound", profession, all.seconds, 100 * all.health);
            EXPECT_GT(all.health, 0);
            EXPECT_GT(all.seconds, ofWarden / MUCH);
            EXPECT_LT(all.seconds, ofWarden * MUCH);
        }
    }
}

TEST_F(RealmBalance, BeginnersOfAllProfessionsSurviveThreeFoesInARow) {
    constexpr u32 RUNS = 30, FOES = 3;
    for (u32 profession = 1; profession < CHAR_PROFESSIONS; ++profession) {
        // Strikes alone must be enough too, so a beginner who doesn't know his skills yet gets
        // through. Time is printed here but not tested.
        for (const bool usesSkills : {false, true}) {
            Outcome all;
            for (u32 i = 0; i < RUNS; ++i) {
                CTestPlayer player = Make(profession, 1);
                const Outcome outcome = FightAhead(player, FOES, usesSkills);
                all.seconds += outcome.seconds / RUNS;
                all.health = std::min(all.health, outcome.health);
            }
            std::printf("Three foes, profession %u, %s: %4.1f s, health at least %2.0f %%\n", profession,
                        usesSkills ? "with skills" : "strikes only", all.seconds, 100 * all.health);
            EXPECT_GT(all.health, 0);
        }
    }
}

TEST_F(RealmBalance, TheDiggerIsAFightForAParty) {
    constexpr u32 SALT_MINE = 3, PROFESSIONS = 6, FIGHTS = 5, LEVEL = 5;
    constexpr f32 FAR = 240;  // seconds: nobody wants to fight as long as that
    for (u32 profession = 1; profession <= PROFESSIONS; ++profession) {
        f32 seconds = 0, fallen = 0;
        for (u32 i = 0; i < FIGHTS; ++i) {
            CTestPlayer player = Make(profession, LEVEL, SALT_MINE);
            for (const char16_t* const hero : {u"Sunniva", u"Mirel", u"Torvald"})
                CompanionHire(*player, *m_realm.world.FindPerson(hero));
            for (const char16_t* const helper : {u"Miner", u"Miner", u"LampSpirit"})
                CompanionCall(*player, *m_realm.world.FindPerson(helper));
            Agent& digger = *MindsCall(*player->zone, u"Digger").front();
            WalkPlace(*player->agent, digger.point + Coord2f{450, 0});
            for (const Companion& companion : player->companions)
                WalkPlace(*player->zone->Find(companion.agentId), digger.point + Coord2f{550, 50});
            // A set, since diedAt is looked at after every step and somebody who has fallen must
            // count once.
            std::set<u32> dead;
            f32 lasted = 0;
            // The fight goes on without the player when he falls, as long as his companions can
            // end it. A fight cut off at FAR still counts: with four others of 100 s the mean is
            // 80 + 48 = 128 s, just within the bound.
            for (constexpr f32 REACTION = 0.3f; digger.IsAlive() && lasted < FAR; lasted += REACTION) {
                if (player->agent->IsAlive()) Act(player, digger);
                player.Pass(REACTION);
                for (const auto& [id, agent] : player->zone->agents)
                    if (agent.diedAt && agent.team == TEAM_PLAYERS) dead.insert(id);
            }
            seconds += lasted / FIGHTS;
            fallen += static_cast<f32>(dead.size()) / FIGHTS;
        }
        std::printf("The Digger, profession %u: %4.1f s, %3.1f of 7 fall\n", profession, seconds, fallen);
        EXPECT_GT(seconds, 50);
        EXPECT_LT(seconds, 130);
        EXPECT_LT(fallen, 3);
    }
}
