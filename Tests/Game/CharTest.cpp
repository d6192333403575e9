/*
 * Checks how characters appear on the map, whose side they are on, what they are called and what
 * the agent view is told of them. Messages may come before the thing they speak of exists, so
 * several tests send them early and check that they take effect once the agent arrives or the own
 * team is known. Results are read through the getters, through the UI messages and through s_view,
 * which holds the calls to the view in order.
 */
#include "Game/Char/CharCli.h"

#include "Game/Char/CharCliMove.h"
#include "Game/CharRun.h"
#include "Text/ConstSkill.h"

// A class id is a base for its kind plus a number. Player characters use CHAR_CLASS_PLAYER plus
// the player number instead.
constexpr u32 WOLF = CHAR_CLASS_NPC + 1, GUIDE = CHAR_CLASS_NPC + 2, HENCHMAN = CHAR_CLASS_NPC + 3;

static CharMsgClass MakeClass(u32 classId, u32 flags) {
    // The top byte of look is a scale in percent, here 2, and the rest is the appearance. The
    // composites 11 and 12 are told apart by their sum of 23 later.
    CharMsgClass msg{.classId = classId, .flags = flags, .level = 3, .look = 0x02000005};
    msg.compositeCount = 2;
    msg.composites[0] = 11;
    msg.composites[1] = 12;
    SetText(msg.name, 26000);
    return msg;
}

TEST(Char, TheViewOpensWhenTheOwnCharacterStandsOnTheMap) {
    CCharRun run;
    // The agent doesn't exist yet, so the item is kept. It reaches the view right after the
    // character is created, as s_view shows below.
    run.Receive(CharMsgEquip{.agentId = 7, .slot = 0, .itemId = 40});
    run.Receive(run.Player());
    run.Receive(CharMsgOwn{.agentId = 7, .chapter = 1});
    run.Receive(run.Professions(7, 1, 3));
    // Being named as the own agent isn't control yet: that waits for the control message and for
    // the agent itself.
    EXPECT_EQ(CharCliGetPlayerAgent(), 7u);
    EXPECT_EQ(CharCliAgentGetControlled(), 0u);
    run.TakeUiMsgs();
    run.Receive(CharMsgControl{.agentId = 7});  // before it exists: the rest waits
    EXPECT_EQ(run.TakeUiMsgs(), MsgIds{});
    // Runs while the UI is being told, so control and the link from player 5 to agent 7 must be in
    // place before the message is raised.
    run.m_onUiMsg = [](u32 uiMsg, const void*, void*) {
        EXPECT_EQ(uiMsg, UI_MSG_AGENT_INIT);
        EXPECT_EQ(CharCliAgentGetControlled(), 7u);
        EXPECT_EQ(CharCliPlayerGetAgent(5), 7u);
    };
    run.Receive(run.Agent(7, CHAR_CLASS_PLAYER + 5, "blue"));
    EXPECT_EQ(run.TakeUiMsgs(), MsgIds{UI_MSG_AGENT_INIT});
    EXPECT_EQ(s_view, "player(7,5) equip(7,0,40) allegiance(7,1) view(7)");

    // The callback accepts nothing but UI_MSG_AGENT_INIT and would fail on the messages still to
    // come.
    run.m_onUiMsg = {};
    // Turns the camera to look the opposite way, so that the check below can see the second
    // control message turn it back.
    CharCliSetCameraDir(AgentGetDirection(7) * -1.0f);
    run.Receive(CharMsgControl{.agentId = 7});
    EXPECT_EQ(run.TakeUiMsgs(), MsgIds{}) << "once for each map";
    EXPECT_EQ(CharCliGetCameraDir(), AgentGetDirection(7)) << "a new beginning";
    // A new map forgets players and control. The world bounds have to be set again before agents
    // arrive, and then the opening works a second time on the same run.
    AgentResetAll(true);
    EXPECT_EQ(CharCliAgentGetControlled(), 0u);
    EXPECT_EQ(CharCliPlayerGetName(5), nullptr);
    AgWorldSetBounds({0, 0, 6144, 6144});
    run.Enter();
    EXPECT_EQ(CharCliAgentGetControlled(), 7u);
}

TEST(Char, FriendsAndFoesAreToldByTheirTeams) {
    CCharRun run;
    run.Receive(MakeClass(WOLF, 0));
    run.Receive(MakeClass(GUIDE, 0));
    run.Receive(MakeClass(HENCHMAN, CHAR_CLASS_HENCHMAN));
    // These agents come before the player's own, so their sides can't be settled yet. Entering
    // afterwards must sort all of them again.
    run.Receive(run.Agent(20, WOLF, "wild"));
    run.Receive(run.Agent(21, GUIDE, "cnon"));
    run.Receive(run.Agent(22, HENCHMAN, "blue"));
    run.Receive(run.Agent(23, WOLF, "nnon"));
    run.Receive(run.Agent(24, WOLF, "blue"));
    EXPECT_EQ(CharCliAgentGetAllegiance(22), CHAR_ALLEGIANCE_ENEMY);  // the own team isn't known yet
    run.Enter();
    // In the order of agents 20 to 24. 22 and 24 are both on the blue team; the henchman flag of
    // its class makes 22 one of the own, while 24 is a friend.
    const u32 expected[] = {CHAR_ALLEGIANCE_ENEMY, CHAR_ALLEGIANCE_TALKER, CHAR_ALLEGIANCE_OWN, CHAR_ALLEGIANCE_NEUTRAL,
                            CHAR_ALLEGIANCE_FRIEND};
    for (u32 i = 0; i < 5; ++i)
        EXPECT_EQ(CharCliAgentGetAllegiance(20 + i), expected[i]) << i;
    // Joining the own team at run time changes the side, and the view hears of that one agent.
    run.Receive(AgentMsgTeam{.agentId = 20, .teamToken = AgentGetTeamToken(7)});
    EXPECT_EQ(s_view, "allegiance(20,4)");
    // A neutral character may be targeted as a foe. The own character counts as a friend but not
    // as another friend.
    EXPECT_TRUE(CharCliSkillCanTarget(SKILL_TARGET_FOE, 23));
    EXPECT_FALSE(CharCliSkillCanTarget(SKILL_TARGET_FOE, 20));
    EXPECT_TRUE(CharCliSkillCanTarget(SKILL_TARGET_FRIEND, 7));
    EXPECT_FALSE(CharCliSkillCanTarget(SKILL_TARGET_OTHER_FRIEND, 7));
    // Death moves a friend from one target group to another: the skill for dead friends now fits,
    // and even SKILL_TARGET_ANY no longer does.
    run.Receive(CharMsgStatus{.agentId = 22, .status = CHAR_STATUS_DEAD});
    EXPECT_TRUE(CharCliSkillCanTarget(SKILL_TARGET_DEAD_FRIEND, 22));
    EXPECT_FALSE(CharCliSkillCanTarget(SKILL_TARGET_ANY, 22));
}

TEST(Char, ClassesAndPlayersSayWhoSomebodyIs) {
    CCharRun run;
    run.Enter();
    run.Receive(MakeClass(GUIDE, 0));
    run.Receive(run.Agent(21, GUIDE, "cnon"));
    EXPECT_TRUE(IsText(CharCliAgentGetName(21), 26000));
    // The class was sent with 0x02 in the top byte; it becomes 0x64, which is 100 percent, and the
    // lower part stays 5.
    EXPECT_EQ(CharCliAgentGetClassAppearance(21), 0x64000005u);  // a scale of 2 percent is none
    u32 index = 0, composite, sum = 0;
    while (CharCliCharacterEnumCompositeData(21, &index, &composite))
        sum += composite;
    EXPECT_EQ(sum, 23u);
    // A name given to the agent itself goes before the name of its class.
    CharMsgName name{.agentId = 21};
    SetText(name.name, 26001);
    run.Receive(name);
    EXPECT_TRUE(IsText(CharCliAgentGetName(21), 26001));
    EXPECT_EQ(run.TakeUiMsgs(), MsgIds{UI_MSG_AGENT_NAME_OVERRIDE});

    EXPECT_EQ(CharCliPlayerFindByName(u"Anna"), 5u);
    // Names are compared with their case, and 0 means no such player.
    EXPECT_EQ(CharCliPlayerFindByName(u"anna"), 0u);
    // A player's name is plain text, so it is wrapped as a literal to be read like every coded
    // name.
    EXPECT_TRUE(IsText(CharCliAgentGetName(7), TEXT_LITERAL));
    EXPECT_EQ(CharCliAgentGetNpcClass(7), nullptr);
    CharMsgPlayer player = run.Player();
    player.agentId = 7;
    player.groupCount = 2;
    player.titleTier = 9;
    player.appearance = 1;
    player.isPvp = 1;
    // One message changes several things about a known player, and the UI hears of look, group and
    // title separately. The PvP mark is stored without a message of its own.
    run.Receive(player);
    EXPECT_EQ(run.TakeUiMsgs(),
              (MsgIds{UI_MSG_AGENT_LOOK_CHANGED, UI_MSG_PARTY_MARKER_CHANGED, UI_MSG_PLAYER_TITLE_CHANGED}));
    EXPECT_EQ(CharCliPlayerGetGroup(5)->count, 2u);
    EXPECT_TRUE(CharCliIsPvpCharacter());
    run.Receive(AgentMsgDestroy{.agentId = 21});
    EXPECT_EQ(CharCliAgentGetName(21), nullptr);
    EXPECT_EQ(s_view, "create(21,5.36871e+08) destroy(21)");
}

TEST(Char, NothingIsKnownBeforeItArrives) {
    // Uses the plain CGameRun, because CCharRun already fills in the player and the map.
    CGameRun run;
    EXPECT_EQ(CharCliGetAccountNameData(), nullptr);
    // CHAR_PROFESSIONS, one past the last profession, stands for unknown, since 0 already means
    // none.
    EXPECT_EQ(CharCliAgentGetPrimaryProfession(7), CHAR_PROFESSIONS);
    EXPECT_EQ(CharCliPlayerGetAgent(5), 0u);
    EXPECT_EQ(CharCliAgentGetName(7), nullptr);
    EXPECT_EQ(CharCliGetAgentPercent(7), 100u);
    EXPECT_EQ(CharCliGetAllegiance(), 4u);
    CharMsgAccountName name{.values = {1, 2, 3, 4, 5, 6}};
    StrCopy(name.name, u"anna@example.com", arrsize(name.name));
    run.Receive(name);
    // The account data outlives the reset, unlike the players and the control of a map.
    AgentResetAll(true);  // another map, the same account
    ASSERT_TRUE(CharCliGetAccountNameData());
    EXPECT_EQ(CharCliGetAccountNameData()->values[5], 6u);
    // The name stays the same and one value differs, so the second message tells just the values.
    name.values[0] = 7;
    run.Receive(name);
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_ACCOUNT_DATA_SET, UI_MSG_ACCOUNT_VALUES_CHANGED}));
}

TEST(Char, StatsAreToldWhenTheyChange) {
    CCharRun run;
    // Two stats differ from zero, at 0 and 9, and the second message changes the first alone: 2 +
    // 1 = 3 UI messages.
    run.Receive(CharMsgStats{.statCount = 15, .stats = {1500, 0, 0, 0, 0, 0, 0, 0, 0, 2}});
    run.Receive(CharMsgStats{.statCount = 15, .stats = {1600, 0, 0, 0, 0, 0, 0, 0, 0, 2}});
    EXPECT_EQ(run.TakeUiMsgs(), MsgIds(3, UI_MSG_CHAR_STAT_CHANGED));
    EXPECT_EQ(CharCliGetStat(CHAR_STAT_LEVEL), 2u);
    run.Receive(CharMsgFacts{.visibility = 0xFD, .modeOption = 1, .allegiance = {2, 5}});
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_VISIBILITY_CHANGED, UI_MSG_MODE_OPTION}));
    EXPECT_EQ(CharCliGetAllegiance(), 1u);

    struct Case {
        u32 experience, start, next;
    };
    // Up to 190000 each level needs 1000 more than the last: 171000 is the sum of 18 steps, 190000
    // of 19. From there on every step is 20000. A value on a border belongs to the upper range,
    // and the last end, 4294970000, doesn't fit into 32 bits and is cut to the maximum.
    for (const Case& test : {Case{0, 0, 1000},
                             {999, 0, 1000},
                             {1000, 1000, 3000},
                             {189999, 171000, 190000},
                             {190000, 190000, 210000},
                             {250001, 250000, 270000},
                             {0xFFFFFFFF, 4294950000, 0xFFFFFFFF}}) {
        u32 start, next;
        CharCliGetExperienceRange(test.experience, &start, &next);
        EXPECT_EQ(start, test.start) << test.experience;
        EXPECT_EQ(next, test.next) << test.experience;
    }
}

TEST(Char, AppearanceWordsTakeTheirPartsApart) {
    u32 word = 0;
    // The -3 belongs to the height, which keeps four bits: -3 there reads back as 13. The other
    // values fit their fields and come back unchanged.
    const i32 values[] = {21, 30, 33, 10, 2, -3, 1, 17};
    for (u32 slot = 0; slot < CHAR_APPEARANCES; ++slot)
        word |= CharCliAppearanceSet(slot, values[slot]);
    for (u32 slot = 0; slot < CHAR_APPEARANCES; ++slot)
        EXPECT_EQ(CharCliAppearanceGet(slot, word), slot == CHAR_APPEARANCE_HEIGHT ? 13u : u32(values[slot]));
    u32 mask = 0;
    // A value of -1 fills all bits of its field. With xor instead of or, a bit shared by two
    // fields would cancel out and leave a hole.
    for (u32 slot = 0; slot < CHAR_APPEARANCES; ++slot)
        mask ^= CharCliAppearanceSet(slot, -1);
    EXPECT_EQ(mask, 0xFFFFFFFFu);  // no gap, and no bit twice
}

TEST(Char, TheViewIsToldOnlyWhatItCanShow) {
    CCharRun run;
    run.Enter();
    g_charHooks.setAttackSpeed = +[](u32, f32 seconds, f32 factor) { NoteView("speed", {seconds, factor}); };
    g_charHooks.healthChange = +[](u32, u32 source, f32 amount, u32 skill, u32) {
        NoteView("hurt", {f64(source), amount, f64(skill)});
    };
    g_charHooks.statChange = +[](u32, u32, u32 stat, f32 amount, u32, u32) { NoteView("heal", {f64(stat), amount}); };
    g_charHooks.charStartSkill = +[](u32, u32 target, u32 skill) { NoteView("skill", {f64(target), f64(skill)}); };
    g_charHooks.charKnockDown = +[](u32 agent, f32 seconds) { NoteView("down", {f64(agent), seconds}); };
    constexpr f32 INFINITE = std::numeric_limits<f32>::infinity();
    struct Case {
        CharMsgEvent event;
        const char* view;
    };
    // An empty view means the event was dropped: a factor of 0, an infinite time, a skill past the
    // last one or an unknown event. A negative knock-down time is not dropped but raised to 0.
    for (Case test : {Case{{.event = CHAR_EVENT_ATTACK_SPEED, .number = 1.5f, .factor = 0.5f}, "speed(1.5,0.5)"},
                      {{.event = CHAR_EVENT_ATTACK_SPEED, .number = 1.5f}, ""},
                      {{.event = CHAR_EVENT_ATTACK_SPEED, .number = INFINITE, .factor = 1}, ""},
                      {{.event = CHAR_EVENT_START_SKILL, .target = 8, .value = 9}, "skill(8,9)"},
                      {{.event = CHAR_EVENT_START_SKILL, .target = 8, .value = SKILLS}, ""},
                      {{.event = CHAR_EVENT_KNOCK_DOWN, .number = -3}, "down(7,0)"},
                      {{.event = CHAR_EVENTS}, ""}}) {
        test.event.agentId = 7;
        run.Receive(test.event);
        EXPECT_EQ(s_view, test.view) << test.event.event;
        // The same event for an agent that doesn't exist must add nothing, so s_view is compared
        // once more before it is cleared.
        test.event.agentId = 8;  // nobody
        run.Receive(test.event);
        EXPECT_EQ(s_view, test.view) << test.event.event;
        s_view.clear();
    }
    // A loss goes to healthChange with its source and skill, a gain to statChange. The gain of 5
    // is cut to 1, and stat 2 isn't passed on at all.
    run.Receive(CharMsgChange{.agentId = 7, .source = 8, .stat = 1, .amount = -0.25f, .skill = 3});
    run.Receive(CharMsgChange{.agentId = 7, .source = 8, .stat = 1, .amount = 5});
    run.Receive(CharMsgChange{.agentId = 7, .source = 8, .stat = 2, .amount = 5});
    EXPECT_EQ(s_view, "hurt(8,-0.25,3) heal(1,1)");
}
