/*
 * Checks attributes, professions, the skill bar, learned skills and effects of a character.
 * Attribute changes show at once on the client and are then confirmed or taken back by the
 * server's answer, while skill slots follow the events the server sends for them. Most tests start
 * from Enter, so the expected numbers come from the professions and the skill bar set there.
 */
#include "Game/Char/CharCliSkill.h"

#include "Base/Time.h"
#include "Game/CharRun.h"

TEST(CharSkill, AttributePointsMoveBeforeTheServerAnswers) {
    CCharRun run;
    run.Enter();  // attribute 0: 4 points, raising it costs 6, lowering it gives 1; 10 points are free
    EXPECT_EQ(CharCliAgentGetPrimaryProfession(7), 1u);
    EXPECT_EQ(CharCliAttribGet(7, 0)->effective, 5);
    // The client works ahead of the server: 4 points become 5, and the cost of 6 leaves 10 - 6 = 4
    // free. Both changes are told to the UI before any answer.
    CharCliAttribIncrease(7, 0);
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_ATTRIB_CHANGED, UI_MSG_ATTRIB_POINTS_CHANGED}));
    EXPECT_EQ(CharCliAttribGet(7, 0)->base, 5u);
    EXPECT_EQ(CharCliAttribGetPointsFree(7), 4u);
    CharCliAttribIncrease(7, 0);  // what the next step costs isn't known yet
    const auto ask = run.TakeSent<CharAskAttribRaise>();

    CharCliAttribDecrease(7, 6);  // has no points
    EXPECT_EQ(run.TakeSentIds(), MsgIds{});
    // The answer carries the sequence of the request and the full new row. It confirms 5 points
    // with 4 free and brings the next cost, 7.
    run.Receive(CharMsgAttrib{.agentId = 7, .sequence = ask.sequence, .attrib = {0, 5, 6, 6, 7}, .pointsFree = 4});
    EXPECT_EQ(CharCliAttribGetPointsFree(7), 4u);
    EXPECT_EQ(CharCliAttribGet(7, 0)->raiseCosts, 7u);
    // Raising costs 7 and only 4 points are free, so no request leaves the client.
    CharCliAttribIncrease(7, 0);  // too dear
    EXPECT_EQ(run.TakeSentIds(), MsgIds{});

    // Lowering gives back the 6 points the last step took: 4 + 6 = 10, again ahead of the server.
    CharCliAttribDecrease(7, 0);
    EXPECT_EQ(CharCliAttribGetPointsFree(7), 10u);
    const auto lower = run.TakeSent<CharAskAttribLower>();
    // The server refuses by sending the old row under the new sequence. The client takes it over,
    // and the step it had already shown is undone.
    run.Receive(CharMsgAttrib{.agentId = 7, .sequence = lower.sequence, .attrib = {0, 5, 6, 6, 7}, .pointsFree = 4});
    EXPECT_EQ(CharCliAttribGetPointsFree(7), 4u);  // the server says no
    EXPECT_EQ(CharCliAttribGet(7, 0)->base, 5u);

    u32 index = 0, active = 0;
    while (CharCliAttribEnum(7, &index))
        ++active;
    EXPECT_EQ(active, 2u);
}

TEST(CharSkill, ProfessionsAreCheckedBeforeTheWindowsSeeThem) {
    CCharRun run;
    run.Enter();
    // The primary profession can't be 0, the two can't be the same, and 11 is past the last one. A
    // refused message raises no UI message at all.
    for (const auto& [primary, secondary] : {std::pair{0, 3}, {1, 1}, {1, 11}, {11, 0}}) {
        run.Receive(run.Professions(7, primary, secondary));
        EXPECT_EQ(run.TakeUiMsgs(), MsgIds{});
    }
    // No secondary profession is allowed. The free points are still the 10 from Enter, so just the
    // reset is told; the build with 3 points below adds the points message.
    run.Receive(run.Professions(7, 1, 0));
    EXPECT_EQ(run.TakeUiMsgs(), MsgIds{UI_MSG_ATTRIB_RESET});
    EXPECT_EQ(CharCliAgentGetSecondaryProfession(7), 0u);

    CharMsgProfessions build = run.Professions(7, 1, 0);  // another one, and so other points
    build.pointsFree = 3;
    run.Receive(build);
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_ATTRIB_RESET, UI_MSG_ATTRIB_POINTS_CHANGED}));
}

TEST(CharSkill, ASlotShowsWhatBecomesOfItsSkill) {
    CCharRun run;
    run.Enter();  // slots: 1, 2 (copy 1), none, 9
    // Slot 2 is empty, so there is nothing to use. Slot 1 holds skill 2 and sends its request.
    EXPECT_EQ(CharCliUseSkill(7, 2, 0, 0), CHAR_USE_SKILL_CANNOT_ACT);
    EXPECT_EQ(CharCliUseSkill(7, 1, 20, 0), CHAR_USE_SKILL_SENT);
    EXPECT_EQ(run.TakeSent<CharAskSkillUse>().target, 20u);
    ASSERT_TRUE(CharCliSkillBarGetInfo(7, 1));
    EXPECT_EQ(CharCliSkillBarGetInfo(7, 1)->copy, 1u);
    // Empties the UI messages first, so that the result holds those of this one event. Skill 2
    // with copy 1 is what identifies slot 1.
    const auto event = [&](u32 kind, u32 value = 0, f32 left = 0, f32 total = 0) {
        run.TakeUiMsgs();
        run.Receive(CharMsgSkillSlot{.agentId = 7,
                                     .event = kind,
                                     .skill = 2,
                                     .copy = 1,
                                     .value = value,
                                     .secondsLeft = left,
                                     .secondsTotal = total});
        return run.TakeUiMsgs();
    };
    // The use sent above left the skill pending, and becoming active ends that. The second event
    // finds nothing pending and tells the active state alone.
    EXPECT_EQ(event(CHAR_SLOT_ACTIVE, 1), (MsgIds{UI_MSG_SKILL_PENDING, UI_MSG_SKILL_ACTIVE}));
    EXPECT_TRUE(CharCliSkillBarIsActive(7, 1));
    EXPECT_EQ(event(CHAR_SLOT_ACTIVE, 0), MsgIds{UI_MSG_SKILL_ACTIVE});
    EXPECT_EQ(event(CHAR_SLOT_RECHARGE, 0, 5, 8), MsgIds{UI_MSG_SKILL_RECHARGE});
    // 5 seconds left are 5000 ms, counted down by the context clock: after 4999 ms there is 1
    // left.
    EXPECT_EQ(CharCliSkillBarGetRechargeMs(7, 1), 5000u);
    TimeAdvanceContextClock(4999);
    EXPECT_EQ(CharCliSkillBarGetRechargeMs(7, 1), 1u);
    // An infinite time is not converted to milliseconds but reported as SKILL_RECHARGE_NEVER. Zero
    // seconds, as in the next event, end the recharge.
    event(CHAR_SLOT_RECHARGE, 0, std::numeric_limits<f32>::infinity(), 8);
    EXPECT_EQ(CharCliSkillBarGetRechargeMs(7, 1), SKILL_RECHARGE_NEVER);
    event(CHAR_SLOT_RECHARGE);
    EXPECT_EQ(CharCliSkillBarGetRechargeMs(7, 1), 0u);
    // Gaining adrenaline is told in addition to the update; dropping to 0 gives the update alone.
    EXPECT_EQ(event(CHAR_SLOT_ADRENALINE, 50, 20), (MsgIds{UI_MSG_ADRENALINE_UPDATED, UI_MSG_ADRENALINE_GAINED}));
    EXPECT_EQ(event(CHAR_SLOT_ADRENALINE, 0), MsgIds{UI_MSG_ADRENALINE_UPDATED});

    // The bar moves with its state, and only outposts change it.
    CharCliSkillBarSwap(7, 1, 4);
    u32 skill, copy;
    CharCliSkillBarGetSkill(7, 4, &skill, &copy);
    EXPECT_EQ(skill, 2u);
    // This map is no outpost, so setting a skill does nothing and the swap is the one request
    // sent. FIELDS[0] is the id of that message.
    CharCliSkillBarSetSkill(7, 0, 17, 0);
    EXPECT_EQ(run.TakeSentIds(), MsgIds{CharAskSkillSwap::FIELDS[0]});
    g_mission->facts.map = MISSION_MAP_OUTPOST;
    // SKILLS is one past the last skill. It is sent as 0, which is an empty slot.
    CharCliSkillBarSetSkill(7, 0, SKILLS, 0);
    EXPECT_EQ(run.TakeSent<CharAskSkillSet>().skill, 0u);
    // In an outpost skills can't be used: the result is the kind of map and no request is sent.
    EXPECT_EQ(CharCliUseSkill(7, 4, 0, 0), u32{MISSION_MAP_OUTPOST});
    EXPECT_EQ(run.TakeSentIds(), MsgIds{});
}

TEST(CharSkill, LearnedSkillsCount) {
    CCharRun run;
    // The list may name a skill more than once, and each mention counts as a copy: 17 appears
    // twice. The 0 is no skill and isn't listed later.
    run.Receive(CharMsgSkills{.skillCount = 4, .skills = {1, 17, 17, 0}});
    EXPECT_EQ(CharCliIsSkillLearned(17), 2u);
    run.Receive(CharMsgSkillLearned{.skill = 9, .copies = 1});
    // No copies left means the skill is forgotten, so 1 is missing from the owned skills, which
    // come in ascending order.
    run.Receive(CharMsgSkillLearned{.skill = 1, .copies = 0});
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_SKILLS_LEARNED_SET, UI_MSG_SKILL_LEARNED, UI_MSG_SKILL_FORGOTTEN}));
    u32 index = 0, skill, count;
    MsgIds owned;
    while (CharCliSkillEnumOwned(&index, &skill, &count))
        owned.push_back(skill);
    EXPECT_EQ(owned, (MsgIds{9, 17}));
    index = 0;
    MsgIds mender;
    // Walks the skills of profession 3 from the skill data, whether learned or not: 10 to 16 were
    // never sent.
    while (SkillIterNext(0, 3, &index, &skill))
        mender.push_back(skill);
    EXPECT_EQ(mender, (MsgIds{9, 10, 11, 12, 13, 14, 15, 16}));
}

TEST(CharSkill, AnEffectKeepsItsRecordUntilItsEndIsTold) {
    CCharRun run;
    run.Enter();
    const CharEffect* record = nullptr;
    run.m_onUiMsg = [&](u32 uiMsg, const void* msg, void*) {
        // An added effect comes wrapped in UiMsgEffect, while for a removed one the message is the
        // record itself. The record must therefore stay readable until that message has been
        // handled.
        if (uiMsg == UI_MSG_EFFECT_ADDED && !record) record = static_cast<const UiMsgEffect*>(msg)->effect;
        if (uiMsg == UI_MSG_EFFECT_REMOVED) {
            EXPECT_EQ(msg, record);
            EXPECT_EQ(record->effectId, 100u);
        }
    };
    run.Receive(CharMsgEffect{.agentId = 7, .skill = 5, .effectId = 100, .source = 7, .seconds = 8});
    run.Receive(CharMsgEffect{.agentId = 7, .skill = 6, .effectId = 101, .source = 7});
    // The same effect id renews the record in place, so the pointer kept above stays good and now
    // shows source 8. Effect 101 is a record of its own.
    run.Receive(CharMsgEffect{.agentId = 7, .skill = 5, .effectId = 100, .source = 8, .seconds = 9});
    u32 index = 0;
    EXPECT_EQ(CharCliEnumEffects(7, &index), record);
    EXPECT_EQ(record->sourceAgent, 8u);
    run.Receive(CharMsgEffectGone{.agentId = 7, .effectId = 100});
    run.Receive(CharMsgUpkeep{.agentId = 7, .skill = 13, .buffId = 200});
    run.Receive(CharMsgUpkeepGone{.agentId = 7, .buffId = 200});
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_EFFECT_ADDED, UI_MSG_EFFECT_ADDED, UI_MSG_EFFECT_RENEWED,
                                        UI_MSG_EFFECT_REMOVED, UI_MSG_UPKEEP_ADDED, UI_MSG_UPKEEP_REMOVED}));
}
