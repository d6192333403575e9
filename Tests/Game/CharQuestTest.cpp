/*
 * Feeds quest, objective, completion, exploration and marker messages into a CCharRun and checks
 * what the client makes of them. Each test looks at up to three results: what the getters return,
 * which requests went out and which UI messages were raised, in order. Taking the UI messages
 * empties the list, so every comparison covers what came since the last taking.
 */
#include "Game/Char/CharCliQuest.h"

#include "Game/Char/CharCliMap.h"
#include "Game/CharRun.h"

// An infinite coordinate means the point lies nowhere on the map. Quest 11 is placed this way, and
// choosing it later sends hasNoMarker as 1.
constexpr f32 NOWHERE = std::numeric_limits<f32>::infinity();

// The one x serves both coordinates, so MakeQuest(12, 50) puts the marker at 50, 50.
static CharMsgQuest MakeQuest(u32 quest, f32 x) {
    CharMsgQuest msg{.quest = quest, .flags = 0x11, .marker = {x, x}, .mapId = 1};
    SetText(msg.name, 26000);
    return msg;
}

TEST(CharQuest, GoTheirWay) {
    CCharRun run;
    run.Receive(MakeQuest(12, 50));
    run.Receive(MakeQuest(11, NOWHERE));
    run.Receive(MakeQuest(1452, 0));
    u32 index = 0;
    // Quest 11 comes before 12 although it arrived later, and 1452 is not listed at all. The index
    // carries the position from call to call until QUEST_NONE ends the walk.
    EXPECT_EQ(CharCliQuestEnum(&index), 11);
    EXPECT_EQ(CharCliQuestEnum(&index), 12);
    EXPECT_EQ(CharCliQuestEnum(&index), QUEST_NONE);
    CharQuestInfo info;
    CharCliQuestGetInfo(12, &info);
    EXPECT_TRUE(IsText(info.name, 26000));
    EXPECT_TRUE(IsText(info.category, TEXT_EMPTY));
    EXPECT_EQ(info.flags, u32{QUEST_AREA});  // the details aren't there yet
    CharQuestDetails details;
    EXPECT_FALSE(CharCliQuestGetDetails(12, &details));
    CharCliQuestRequestDetails(12);
    EXPECT_EQ(run.TakeSent<CharAskQuestDetails>().quest, 12u);
    run.TakeUiMsgs();
    // The details are fetched while the UI message is being handled, so they must be stored before
    // it is raised. For other messages the left side is already true and the getter isn't called.
    run.m_onUiMsg = [&](u32 uiMsg, const void*, void*) {
        EXPECT_TRUE(uiMsg != UI_MSG_QUEST_DETAILS || CharCliQuestGetDetails(12, &details));
    };
    run.Receive(CharMsgQuestDetails{.quest = 12, .mapId = MISSIONS});
    EXPECT_EQ(details.mapId, MISSIONS);

    MarkerPoint marker;
    u32 quest, mapId;
    // With no active quest the result is false, yet mapId is still written, with MISSIONS standing
    // for no map. Outputs nobody wants may be null.
    EXPECT_FALSE(CharCliQuestGetActive(nullptr, nullptr, &mapId));
    EXPECT_EQ(mapId, MISSIONS);
    CharCliQuestSetActive(11);
    EXPECT_EQ(run.TakeSent<CharAskQuestActive>().hasNoMarker, 1u);
    CharCliQuestSetActive(12);
    EXPECT_EQ(run.TakeSent<CharAskQuestActive>().hasNoMarker, 0u);
    ASSERT_TRUE(CharCliQuestGetActive(&quest, &marker, nullptr));
    EXPECT_EQ(quest, 12u);
    EXPECT_EQ(marker, (MarkerPoint{50, 50, 0, 0}));
    run.Receive(CharMsgQuestMarker{.quest = 12, .marker = {NOWHERE, NOWHERE}});
    run.Receive(CharMsgQuestGone{.quest = 12});
    // The active quest went away with its removal, so the marker comes back as not placed instead
    // of keeping 50, 50.
    EXPECT_FALSE(CharCliQuestGetActive(nullptr, &marker, nullptr));
    EXPECT_FALSE(marker.IsPlaced());
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_QUEST_DETAILS, UI_MSG_QUEST_MARKER, UI_MSG_QUEST_MARKER_SET,
                                        UI_MSG_QUEST_REMOVED, UI_MSG_QUEST_ACTIVE_CLEARED}));
}

TEST(CharQuest, ObjectivesAreToldByWhatChanges) {
    CCharRun run;
    // The same objective number arrives three times: new, then with another text, then with the
    // completed flag added. Each arrival gives one UI message that names the difference.
    CharMsgObjective objective{.objective = 3, .flags = OBJECTIVE_BULLET};
    SetText(objective.text, 26000);
    run.Receive(objective);
    SetText(objective.text, 26001);
    run.Receive(objective);
    objective.flags |= OBJECTIVE_COMPLETED;
    run.Receive(objective);
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_OBJECTIVE_ADDED, UI_MSG_OBJECTIVE_CHANGED, UI_MSG_OBJECTIVE_COMPLETED}));
    run.Receive(CharMsgComplete{.kind = CHAR_COMPLETE_MISSION, .flags = 3, .gained = 2});  // in world 1
    run.Receive(CharMsgComplete{.kind = CHAR_COMPLETE_MISSION_MEDAL, .medal = 1});         // not there
    run.Receive(CharMsgComplete{.kind = 99});
    EXPECT_EQ(run.TakeUiMsgs(), MsgIds{UI_MSG_QUEST_COMPLETE_MISSION_NON_MEDAL});
}

TEST(CharMap, KnowsWhatTheCharacterHasSeen) {
    CCharRun run;
    // The map has 96 * 54 = 5184 bits, which is 162 words of 32. The words 5 and 6 go to indexes 2
    // and 3; starting at 161 with two words would end at 163 and is refused.
    run.Receive(CharMsgExplored{.width = 96, .height = 54, .firstWord = 2, .wordCount = 2, .words = {5, 6}});
    run.Receive(CharMsgExplored{.width = 96, .height = 54, .firstWord = 161, .wordCount = 2});  // a word too many
    run.Receive(CharMsgExplored{.width = 97, .height = 54});
    run.Receive(CharMsgExplored{.width = 96, .height = 53});  // less than the world
    EXPECT_EQ(*CharCliGetMapDims(), (Coord2u{96, 54}));
    ASSERT_EQ(CharCliGetMapBits()->Count(), 162u);
    EXPECT_EQ((*CharCliGetMapBits())[3], 6u);
    // Both words are bit sets by mission: 2 holds bit 1, and 6 holds bits 1 and 2. The primary set
    // adds 1 to the result and the complete set adds 2, so mission 1 gives 3 and mission 2 gives
    // 2.
    run.Receive(CharMsgMapBits{.primaryCount = 1, .primary = {2}, .completeCount = 1, .complete = {6}});
    EXPECT_EQ(CharCliGetMissionCompletion(1), 3u);
    EXPECT_EQ(CharCliGetMissionCompletion(2), 2u);
    EXPECT_EQ(CharCliGetMissionCompletion(876), 0u);

    run.TakeUiMsgs();
    run.Receive(CharMsgMarker{.marker = 9, .point = {1, 2}, .iconFileId = 33});
    MapMarker marker;
    ASSERT_TRUE(CharCliMarkerGet(9, &marker));
    EXPECT_EQ(marker.iconFileId, 33u);
    EXPECT_EQ(marker.tip, nullptr);
    run.Receive(CharMsgMarkerGone{.marker = 9});
    // In round brackets this is a count and a value: the same id twice, once for setting the
    // marker and once for removing it.
    EXPECT_EQ(run.TakeUiMsgs(), MsgIds(2, UI_MSG_MAP_MARKER_CHANGED));
    EXPECT_FALSE(CharCliMarkerGet(9, &marker));
    // A failed lookup clears the output, so the 33 from the call before doesn't remain.
    EXPECT_EQ(marker.iconFileId, 0u);
}
