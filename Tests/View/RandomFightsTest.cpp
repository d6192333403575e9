/*
 * Drives four characters through seeded random sequences of server messages and checks that the
 * bodies on screen end up agreeing with the character data. The constructor sets the people up
 * once, and the test then loops over seeds on that same fixture, so what one round leaves behind
 * is where the next begins. A round is sixteen calls of ActOnce, twelve seconds of quiet, then a
 * comparison of Describe's text with the state that the data reports. For the living the body is
 * also rebuilt, and the text must come out the same. Random choices go through Below, whose order
 * of draws gives a seed its meaning.
 */
#include <random>
#include <sstream>

#include "Base/Setting.h"
#include "Base/Time.h"
#include "Graphics/GrDevice.h"
#include "Model/MdlInst.h"
#include "Platform/PlatTime.h"
#include "View/AvAgents.h"
#include "View/AvChar.h"
#include "View/AvManager.h"

// Whatever a server says of people who fight, in any order and at any moment: when it is over, they stand or lie, are
// seen, and hold what they should.
//
//   QZ_TEST_SECONDS=3600 build/dev/bin/TestView --gtest_filter=RandomFights*
//
// goes on for an hour. A failure tells the seed (QZ_TEST_SEED) that repeats the run with the one before it, since the
// people stay, and what happened in it.

namespace {

constexpr u32 BEN = 22;
constexpr u32 PEOPLE[] = {ANNA, BEN, WOLF, GUIDE};
// The item id of a weapon is FIRST_WEAPON plus its index in WEAPONS, so the five take 51 to 55 and
// must stay clear of SHIELD.
constexpr u32 SHIELD = 50, FIRST_WEAPON = 51, WEAPONS[] = {HELD_SWORD, HELD_BOW, HELD_STAFF, HELD_DAGGERS, HELD_HAMMER};

class RandomFights : public Agents {
protected:
    RandomFights() {
        AvSetPrefValue(AV_PREF_SHADOWS, 3);
        // Switched on for the life of the fixture; the destructor switches it off again so that
        // the setting does not outlast this test.
        ModelSuspendMaterialWait(true);
        CreateItem(SHIELD, HELD_SHIELD);
        for (u32 i = 0; i < arrsize(WEAPONS); ++i)
            CreateItem(FIRST_WEAPON + i, WEAPONS[i]);
        AddAnna();
        for (const u32 agentId : PEOPLE)
            if (agentId != ANNA) Come(agentId);
        Run(1);
    }
    ~RandomFights() override { ModelSuspendMaterialWait(false); }

    // Serves both the first arrival and the return after a destroy in ActOnce, so it sends
    // everything again: full health and the attack speed as well as the agent. BEN needs his
    // player message before he is added, because his class, CHAR_CLASS_PLAYER + 9, refers to
    // player 9.
    void Come(u32 agentId) {
        if (agentId == BEN) {
            CharMsgPlayer ben = m_run.Player();
            ben.player = 9;
            m_run.Receive(ben);
        }
        Add(agentId,
            agentId == BEN    ? CHAR_CLASS_PLAYER + 9
            : agentId == WOLF ? CLASS_WOLF
                              : CLASS_GUIDE,
            {static_cast<f32>(agentId) * 60 - 1200, 0}, "wild");
        m_run.Receive(CharMsgVital{.agentId = agentId, .stat = AV_CHAR_STAT_HEALTH, .maximum = 100, .fraction = 1});
        Happen(agentId, {.event = CHAR_EVENT_ATTACK_SPEED, .number = 1.33f, .factor = 1});
    }

    // Gives 0 to end - 1; end must not be 0. One draw is taken per call, so adding, removing or
    // reordering calls changes what an old seed plays.
    u32 Below(u32 end) { return static_cast<u32>(m_random() % end); }
    void SetStatus(u32 agentId, u32 status) { m_run.Receive(CharMsgStatus{.agentId = agentId, .status = status}); }
    // The two draws are independent: a blow kills one time in four and knocks down one time in
    // four, so one in sixteen does both, with the death sent first.
    void Hurt(u32 agentId, u32 source) {
        m_run.Receive(
            CharMsgChange{.agentId = agentId, .source = source, .stat = AV_CHAR_STAT_HEALTH, .amount = -0.1f});
        if (!Below(4)) Happen(agentId, {.event = CHAR_EVENT_STATUS, .value = CHAR_STATUS_DEAD});
        if (!Below(4)) Happen(agentId, {.event = CHAR_EVENT_KNOCK_DOWN, .number = 2});
    }

    void ActOnce() {
        // The 4 must match the size of PEOPLE, and 24 the cases below. Both people are drawn from
        // the same list, so somebody may well attack himself.
        const u32 agentId = PEOPLE[Below(4)], other = PEOPLE[Below(4)], action = Below(24);
        // Written before the action is carried out, as action(agent,other); 6(22,22) means that
        // case 6 was applied to BEN. The second number appears even where the case ignores it.
        m_story << ' ' << action << '(' << agentId << ',' << other << ')';
        switch (action) {
            case 0:
            case 1:
                Happen(agentId, {.event = CHAR_EVENT_ATTACK, .target = other});
                Happen(agentId, {.event = CHAR_EVENT_STRIKE});
                return Hurt(other, agentId);
            case 2:
                return Happen(agentId, {.event = CHAR_EVENT_STOP_ATTACK});
            case 3:
            case 4:
                Happen(agentId, {.event = CHAR_EVENT_START_SKILL, .target = other, .value = 33 + Below(20)});
                Happen(agentId, {.event = CHAR_EVENT_SKILL_EFFECT_HIT});
                Hurt(other, agentId);
                if (!Below(3)) Happen(agentId, {.event = CHAR_EVENT_SKILL_INTERRUPT});
                return;
            case 5:
                return Happen(agentId, {.event = CHAR_EVENT_KNOCK_DOWN, .number = 0.5f + static_cast<f32>(Below(3))});
            case 6:
                return SetStatus(agentId, CHAR_STATUS_DEAD);
            case 7:
                return SetStatus(agentId, 0);
            case 8:
                return Happen(agentId, {.event = CHAR_EVENT_TRANSFORM, .value = Below(2) ? CLASS_WOLF : CLASS_GUIDE});
            case 9:
                return Happen(agentId, {.event = CHAR_EVENT_REVERT});
            case 10:
                return Happen(agentId, {.event = CHAR_EVENT_EMOTE, .value = EMOTE_WAVE});
            case 11:
                return m_run.Receive(
                    CharMsgEquip{.agentId = agentId, .slot = 0, .itemId = FIRST_WEAPON + Below(arrsize(WEAPONS))});
            case 12:
                return m_run.Receive(CharMsgEquip{.agentId = agentId, .slot = 1, .itemId = Below(2) ? SHIELD : 0});
            case 13:
                return m_run.Receive(
                    AgentMsgGoal{.agentId = agentId, .point = {MEADOW.x + static_cast<f32>(Below(300)), MEADOW.y}});
            case 14:
                Happen(agentId, {.event = CHAR_EVENT_ATTACK, .target = other});
                Happen(agentId, {.event = CHAR_EVENT_FIRE,
                                 .target = other,
                                 .value = EFFECT_ARROW,
                                 .number = 0.5f,
                                 .point = {MEADOW.x, MEADOW.y}});
                Happen(agentId, {.event = CHAR_EVENT_WAIT_PROJECTILE, .target = other});
                return Hurt(other, agentId);
            case 15:
                return Happen(agentId, {.event = CHAR_EVENT_AURA, .value = AURA_WARD, .word = Below(2)});
            case 16:
                return AvSetHoverTarget(Below(2) ? agentId : 0);
            case 17:
                return Happen(agentId, {.event = CHAR_EVENT_TINT, .value = Below(2) ? 0xFF102030 : 0});
            case 18:
                return SetStatus(agentId, AV_CHAR_STATUS_EFFECT);
            case 19:
                // ANNA was set up by AddAnna, not by Come, so she is never destroyed here.
                if (agentId == ANNA) return;
                m_run.Receive(AgentMsgDestroy{.agentId = agentId});
                return Come(agentId);
            // Cases 20 to 23 land here, so about one action in six lets time pass, from 0 to 1.49
            // seconds. The other actions follow one another with no time between them, which piles
            // messages up within one moment.
            default:
                Run(static_cast<f32>(Below(150)) / 100, static_cast<f32>(10 + Below(60)) / 1000);
        }
    }

    // What one sees of somebody.
    static std::string Describe(u32 agentId) {
        const HModel body = ManagerFindChar(agentId)->GetModel();
        const CModel& model = *ModelFromHandle(body);
        CAvCharAnimSet* const animations = AvCharAnimGetSet(body);
        // True if the main sequence of the model is the one that some animation from first to
        // last, both included, resolves to in some model class. It compares sequence ids, and it
        // relies on the animation constants of a range being contiguous.
        const auto plays = [&](u32 first, u32 last) {
            for (u32 animation = first; animation <= last; ++animation)
                for (u32 modelClass = 0; modelClass < AV_MODEL_CLASSES; ++modelClass)
                    if (AvSequence sequence; animations->Lookup(animation, modelClass, &sequence) &&
                                             model.m_main.sequence->id == sequence.id)
                        return true;
            return false;
        };
        std::ostringstream text;
        // A death counts as "lies" only once its sequence has reached the end; a body still
        // falling is reported as "moves".
        const bool isOver = model.m_main.time == model.m_main.sequence->end;
        text << (plays(CHAR_ANIMATION_DEAD, CHAR_ANIMATION_DIE) && isOver           ? "lies"
                 : plays(CHAR_ANIMATION_IDLE_POSE_2, CHAR_ANIMATION_VARIANT_COMBAT) ? "stands"
                                                                                    : "moves");
        text << ", opacity " << model.m_targetOpacity << ", effects";
        for (const u32 effect : model.m_effectIds)
            if (effect) text << ' ' << effect;
        text << ", holds";
        // The index of the action point is part of the text, so an item that hangs from the wrong
        // place after a rebuild makes the texts differ, just as a missing one does.
        for (const MdlActionPoint& point : model.m_actionPoints)
            for (const CModel* const child : point.children)
                text << ' ' << ExtractArchiveFileId(child->m_geom->m_name.c_str()) << " at "
                     << &point - &model.m_actionPoints[0];
        return text.str();
    }

    std::mt19937 m_random;
    std::ostringstream m_story;
};

}  // namespace

TEST_F(RandomFights, LeaveEverybodyAsHisStateSays) {
    const u32 ms = GetSetting("QZ_TEST_SECONDS", 2) * 1000, startMs = PlatTimeMs();
    const u32 first = GetSetting("QZ_TEST_SEED", 1);
    u32 seed = first;
    for (; !HasFailure() && PlatTimeMs() - startMs < ms; ++seed) {
        m_random.seed(seed);
        // The program's own random numbers are seeded along with m_random, since a seed has to fix
        // more than the choice of actions.
        RandSeed(seed, 1);
        m_story.str("");
        for (u32 i = 0; i < 16; ++i)
            ActOnce();
        // Time for knock-downs, which last at most 2.5 seconds, and other unfinished actions to
        // run out before anybody is judged.
        for (u32 second = 0; second < 12; ++second) {
            Run(1);
            GrDeviceEndFrame({});  // pictures of new bodies are finished between frames
        }
        for (const u32 agentId : PEOPLE) {
            const std::string seen = Describe(agentId);
            const bool isDead = AvCharDataGet(agentId)->IsDead();
            // Just posture and opacity are tested here. Effects and held items come later in the
            // text and are checked by the comparison after the rebuild.
            EXPECT_TRUE(seen.starts_with(isDead ? "lies, opacity 255" : "stands, opacity 255")) << seen;
            if (!isDead) {
                ManagerFindChar(agentId)->RebuildModel();
                Run(0.2f);
                EXPECT_EQ(seen, Describe(agentId)) << "after its body was made anew";
            }
            if (HasFailure()) {
                // Gives the seed before the failing one: if seed 7 fails it prints 6, and a run
                // started there plays 6 and then 7. The story covers the failing seed alone, since
                // it is cleared every round.
                ADD_FAILURE() << agentId << " with QZ_TEST_SEED=" << seed - 1 << ":" << m_story.str();
                break;
            }
        }
    }
    // The loop increments seed after a failed round too, so that round is counted: starting at 1
    // and failing at 5 prints 5.
    std::printf("%u runs\n", seed - first);
}
