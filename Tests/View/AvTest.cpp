#include <unistd.h>

#include <map>

#include "Frame/FrApi.h"
#include "Game/Gadget/GadgetWire.h"
#include "Game/Item/ItemWire.h"
#include "Game/Preferences.h"
#include "Model/MdlInst.h"
#include "Platform/PlatBase.h"
#include "Text/ConstPropWire.h"
#include "View/AvAgents.h"
#include "View/AvChar.h"
#include "View/AvCharAnim.h"
#include "View/AvGadget.h"
#include "View/AvItem.h"
#include "View/AvManager.h"
#include "View/AvMap.h"
#include "View/AvSelect.h"
#include "View/AvShadow.h"
#include "View/AvUiMsg.h"

TEST_F(Agents, ShowWhatWasReportedBeforeTheyCame) {
    m_run.Receive(CharMsgVital{.agentId = WOLF, .stat = AV_CHAR_STAT_HEALTH, .maximum = 100, .fraction = 0.5f});
    EXPECT_FALSE(AvFindChar(WOLF));
    EXPECT_EQ(AvGetCharStatus(WOLF).maximum, 100u);
    AddAnna();
    Add(WOLF, CLASS_WOLF, {100, 0}, "wild");
    EXPECT_TRUE(AvValidate(WOLF));
    EXPECT_EQ(AvGetType(WOLF), AV_TYPE_CHAR);
    EXPECT_FLOAT_EQ(AvGetCharStatus(WOLF).fraction, 0.5f);
    EXPECT_EQ(AvGetLevel(WOLF), 3u);
    EXPECT_EQ(AvGetAllegiance(WOLF), CHAR_ALLEGIANCE_ENEMY);
    u32 primary, secondary;
    AvGetProfessions(ANNA, &primary, &secondary);
    EXPECT_EQ(primary, 1u);
    EXPECT_EQ(secondary, 3u);
    HModel model;
    HComposite composite;
    AvGetPortraitModels(ANNA, &model, &composite);
    EXPECT_TRUE(model);
    HandleClose(model);
    HandleClose(composite);
    AvGetPortraitModels(GUIDE, &model, &composite);
    EXPECT_FALSE(composite);

    m_run.Receive(CharMsgStatus{.agentId = WOLF, .status = CHAR_STATUS_DEAD});
    Pass(0.1f);
    const AvStat dead = AvGetCharStatus(WOLF);
    EXPECT_EQ(dead.fraction, 0);
    EXPECT_EQ(dead.value, 1);
    EXPECT_EQ(dead.status, CHAR_STATUS_DEAD);
}

TEST_F(Agents, AreShownWhateverPartsTheServerNames) {
    constexpr u32 CLASS_PUPPET = CHAR_CLASS_NPC + 3;
    CharMsgClass msg{.classId = CLASS_PUPPET, .flags = CHAR_CLASS_COMPOSITE, .level = 3, .look = CHAR_CLASS_LOOK};
    msg.modelFileId = FILE_HOUND;
    SetText(msg.name, 26000);
    m_run.Receive(msg);
    msg.compositeCount = 1;
    for (const u32 part : {FILE_ID_RESERVED_BIT - 1, ~0u, 0u}) {  // what no archive has, and what is no file
        msg.composites[0] = part;
        m_run.Receive(msg);
        Add(WOLF, CLASS_PUPPET, {100, 0}, "wild");
        EXPECT_TRUE(AvValidate(WOLF));
        m_run.Receive(AgentMsgDestroy{.agentId = WOLF});
    }
}

TEST_F(Agents, HaveLabelsWhileThoseShow) {
    AddAnna();
    Add(GUIDE, CLASS_GUIDE, {100, 0}, "cnon");
    Add(WOLF, CLASS_WOLF, {-100, 0}, "wild");
    m_run.TakeUiMsgs();
    AvSetLabelFilter(AV_FILTER_TALKERS);
    EXPECT_TRUE(Told(UI_MSG_AGENT_NAME_CREATE));
    AvSetManualTarget(WOLF);
    EXPECT_TRUE(Told(UI_MSG_AGENT_NAME_CREATE));
    EXPECT_EQ(AvGetTarget(), WOLF);

    AvHideLabels();
    EXPECT_EQ(AvGetTarget(), 0u);
    AvHideLabels();
    AvShowLabels();
    AvSetManualTarget(GUIDE);  // not while labels are hidden
    EXPECT_EQ(AvGetTarget(), 0u);
    m_run.TakeUiMsgs();
    AvShowLabels();
    EXPECT_EQ(AvGetTarget(), WOLF);
    m_run.TakeUiMsgs();

    // Who comes back is the target again.
    m_run.Receive(AgentMsgDestroy{.agentId = WOLF});
    EXPECT_EQ(AvGetTarget(), 0u);
    EXPECT_TRUE(Told(UI_MSG_AGENT_VIEW_DESTROYED));
    Add(WOLF, CLASS_WOLF, {-100, 0}, "wild");
    EXPECT_EQ(AvGetTarget(), WOLF);
}

TEST_F(Agents, LoseAForcedLabelOnceNobodyProposesThem) {
    AddAnna();
    Add(WOLF, CLASS_WOLF, {100, 0}, "wild");
    Add(WOLF + 1, CLASS_WOLF, {200, 0}, "wild");
    AvSetAutoTargetMode(AV_AUTO_TARGET_GAMEPAD);
    AvSelectSetTargets(WOLF, WOLF + 1);
    AvSetAutoTargetMode(AV_AUTO_TARGET_MOUSE);  // which wouldn't have marked him
    m_run.TakeUiMsgs();
    AvSelectSetTargets(WOLF, 0);
    EXPECT_TRUE(Told(UI_MSG_AGENT_NAME_REMOVE));
}

TEST_F(Agents, PlayersAreColouredByWhetherTheyHaveAParty) {
    constexpr u32 BOB = 30, BOB_PLAYER = 6;
    StartPreferences();
    g_mission->facts.map = MISSION_MAP_OUTPOST;
    AvMapLoaded();
    AddAnna();
    CharMsgPlayer bob = m_run.Player();
    bob.player = BOB_PLAYER;
    bob.agentId = BOB;
    bob.groupCount = 1;
    m_run.Receive(bob);
    Add(BOB, CHAR_CLASS_PLAYER + BOB_PLAYER, {100, 0});
    AvSetLabelFilter(AV_FILTER_PLAYERS);
    const GrColor alone = AvGetColor(BOB, true);
    m_run.TakeUiMsgs();
    bob.groupCount = 3;
    m_run.Receive(bob);
    EXPECT_NE(AvGetColor(BOB, true), alone);
    EXPECT_TRUE(Told(UI_MSG_AGENT_NAME_UPDATE));
}

TEST_F(Agents, ComeWithoutLabelsWhileTheInterfaceIsHidden) {
    FrameShowCachedFrames(false);
    AvHideLabels();
    AvShutdown();
    AvStartup();  // on another map
    EXPECT_FALSE(ManagerLabelsShown());
    FrameShowCachedFrames(true);
    AvShowLabels();
    EXPECT_TRUE(ManagerLabelsShown());
}

TEST_F(Agents, StayWhatTheyAreInAnotherBody) {
    AddAnna();
    Add(WOLF, CLASS_WOLF, {100, 0}, "wild");
    AvSetManualTarget(WOLF);
    AvSetHoverTarget(WOLF);
    const auto happen = [&](u32 event, u32 value) {
        m_run.Receive(CharMsgEvent{.agentId = WOLF, .event = event, .value = value});
        Pass(0.1f);
    };
    happen(CHAR_EVENT_TINT, 0xFF8000);
    const f32 height = AvGetHeight(WOLF);
    happen(CHAR_EVENT_TRANSFORM, CLASS_GUIDE);
    EXPECT_NE(AvGetHeight(WOLF), height);
    EXPECT_EQ(AvGetTarget(), WOLF);
    EXPECT_EQ(AvGetHoverTarget(), WOLF);
    happen(CHAR_EVENT_REVERT, 0);
    EXPECT_EQ(AvGetHeight(WOLF), height);
    EXPECT_TRUE(ManagerFindChar(WOLF)->TestState(AV_CHAR_GLOWS));
    happen(CHAR_EVENT_TINT, 0);
    EXPECT_FALSE(ManagerFindChar(WOLF)->TestState(AV_CHAR_GLOWS));

    m_run.Receive(CharMsgStatus{.agentId = WOLF, .status = CHAR_STATUS_DEAD});
    Pass(0.1f);
    Pass(0.1f);
    EXPECT_EQ(AvGetTarget(), 0u);
    EXPECT_FALSE(AvMatchFilter(WOLF, AV_FILTER_ENEMIES | AV_FILTER_NO_DEAD));
    EXPECT_TRUE(AvMatchFilter(WOLF, AV_FILTER_ENEMIES));
    m_run.Receive(CharMsgStatus{.agentId = WOLF, .status = 0});
    Pass(0.1f);
    EXPECT_TRUE(AvMatchFilter(WOLF, AV_FILTER_ENEMIES | AV_FILTER_NO_DEAD));
}

TEST_F(Agents, AreTargetsOneAfterTheOther) {
    AddAnna();
    for (u32 i = 0; i < 3; ++i)
        Add(WOLF + i, CLASS_WOLF, {200 + 100 * static_cast<f32>(i), 0}, "wild");
    Add(WOLF + 3, CLASS_WOLF, {5000, 0}, "wild");  // out of reach
    Pass(0.1f);
    EXPECT_EQ(AvGetNearestTarget(AV_FILTER_ENEMIES), WOLF);
    EXPECT_EQ(AvGetNextTarget(AV_FILTER_ENEMIES), WOLF + 1);
    EXPECT_EQ(AvGetNextTarget(AV_FILTER_ENEMIES), WOLF + 2);
    EXPECT_EQ(AvGetNextTarget(AV_FILTER_ENEMIES), WOLF);  // round again
    EXPECT_EQ(AvGetPrevTarget(AV_FILTER_ENEMIES), WOLF + 2);
    m_run.Receive(AgentMsgDestroy{.agentId = WOLF + 2});
    EXPECT_EQ(AvGetTarget(), 0u);
    EXPECT_EQ(AvGetNextTarget(AV_FILTER_TALKERS), 0u);
}

TEST_F(Agents, AreHurtWhenTheBlowFalls) {
    AddAnna();
    Add(WOLF, CLASS_WOLF, {60, 0}, "wild");
    m_run.Receive(CharMsgVital{.agentId = ANNA, .stat = AV_CHAR_STAT_HEALTH, .maximum = 100, .fraction = 1});
    Pass(0.1f);
    AvSetCamera(AvGetPosition(WOLF), AvGetPosition(ANNA));
    const auto happen = [&](CharMsgEvent event) {
        event.agentId = WOLF;
        m_run.Receive(event);
    };
    happen({.event = CHAR_EVENT_ATTACK_SPEED, .number = 2, .factor = 1});
    happen({.event = CHAR_EVENT_ATTACK, .target = ANNA});
    happen({.event = CHAR_EVENT_STRIKE});
    m_run.Receive(CharMsgChange{.agentId = ANNA, .source = WOLF, .stat = AV_CHAR_STAT_HEALTH, .amount = -0.25f});
    m_run.Receive(CharMsgStatus{.agentId = ANNA, .status = CHAR_STATUS_DEAD});
    for (u32 i = 0; i < 9; ++i)
        Pass(0.1f);
    EXPECT_FLOAT_EQ(AvGetCharStatus(ANNA).fraction, 1);
    m_run.TakeUiMsgs();
    Pass(0.2f);  // half of the time of an attack
    Pass(0.05f);
    EXPECT_EQ(AvGetCharStatus(ANNA).status, CHAR_STATUS_DEAD);
    const MsgIds told = m_run.TakeUiMsgs();
    EXPECT_EQ(std::ranges::count(told, UI_MSG_DAMAGE_TAKEN), 1);
    EXPECT_EQ(std::ranges::count(told, UI_MSG_AGENT_FLOAT_NUMBER), 1);

    // What waits for a blow that never falls shows in the end.
    happen({.event = CHAR_EVENT_STRIKE});
    m_run.Receive(CharMsgStatus{.agentId = ANNA, .status = 0});
    m_run.Receive(AgentMsgDestroy{.agentId = WOLF});
    EXPECT_EQ(AvGetCharStatus(ANNA).status, 0u);
}

TEST_F(Agents, GadgetsFadeWhileTheyHideOnesOwnFigure) {
    constexpr u32 BOARD = 30;
    AddAnna();
    m_run.Receive(GadgetMsgKind{.kind = 1, .modelFileId = FILE_ROCK, .flags = GADGET_SELECTABLE, .scale = 100});
    AgentMsgCreate board = m_run.Agent(BOARD, 1, "none");
    board.definition = QZ_AGENTDEF_GADGET;
    board.point[0] = MEADOW.x + 200;
    board.point[1] = MEADOW.y;
    m_run.Receive(board);
    LookFrom({500, 0, 50}, {0, 0, 50});
    for (u32 i = 0; i < 2; ++i)
        Draw();
    EXPECT_LT(ManagerFindGadget(BOARD)->GetShownAlpha(), 100u);
    LookFrom({250, 0, 10}, {0, 0, 10});
    Draw();
    EXPECT_EQ(ManagerFindGadget(BOARD)->GetShownAlpha(), 0u) << "the picture would begin within it";
    LookFrom({-500, 0, 50}, {0, 0, 50});
    Draw();
    EXPECT_EQ(ManagerFindGadget(BOARD)->GetShownAlpha(), 255u);
}

TEST_F(Agents, WhoeverStandsBeforeTheCameraIsSeenThrough) {
    AddAnna();
    Add(WOLF, CLASS_WOLF, {60, 0}, "wild");
    for (const auto& [x, alpha] : {std::pair(110.0f, 0u), {150.0f, 255u}}) {
        LookFrom({x, 0, 10}, {0, 0, 10});
        Draw();
        EXPECT_EQ(ManagerFindChar(WOLF)->GetShownAlpha(), alpha);
        EXPECT_EQ(ManagerFindChar(ANNA)->GetShownAlpha(), 255u);
    }
}

TEST_F(Agents, CinematicsShowEverybodyAsTheirScriptsSay) {
    AddAnna();
    Add(WOLF, CLASS_WOLF, {60, 0}, "wild");
    LookFrom({110, 0, 10}, {0, 0, 10});
    AvSetCameraCloseness(1);
    AvCinematicBegin();
    for (const auto& [opacity, alpha] : {std::pair(1.0f, 255u), {0.2f, 51u}}) {
        m_run.Receive(CharMsgEvent{.agentId = WOLF, .event = CHAR_EVENT_FADE, .number = opacity});
        Draw();
        EXPECT_EQ(ManagerFindChar(WOLF)->GetShownAlpha(), alpha);
        EXPECT_EQ(ManagerFindChar(ANNA)->GetShownAlpha(), 255u);
    }
    AvCinematicEnd();
    Draw();
    EXPECT_EQ(ManagerFindChar(WOLF)->GetShownAlpha(), 51u);
    EXPECT_EQ(ManagerFindChar(ANNA)->GetShownAlpha(), 0u);
}

TEST_F(Agents, GadgetsOpenAndThrow) {
    constexpr u32 CHEST = 30, LOOT = 31, ITEM = 40;
    m_run.Receive(GadgetMsgKind{.kind = 1, .modelFileId = FILE_ROCK, .flags = GADGET_SELECTABLE, .scale = 50});
    AgentMsgCreate chest = m_run.Agent(CHEST, 1, "none");
    chest.definition = QZ_AGENTDEF_GADGET;
    m_run.Receive(chest);
    EXPECT_EQ(AvGetType(CHEST), AV_TYPE_GADGET);
    EXPECT_TRUE(AvMatchFilter(CHEST, AV_FILTER_GADGETS));

    // What is of no use any more loses its name.
    AvSetLabelFilter(AV_FILTER_GADGETS);
    m_run.TakeUiMsgs();
    m_run.Receive(GadgetMsgEvent{.agentId = CHEST, .event = GADGET_EVENT_DISABLED, .value = 1});
    EXPECT_FALSE(AvMatchFilter(CHEST, AV_FILTER_GADGETS));
    EXPECT_TRUE(Told(UI_MSG_AGENT_NAME_REMOVE));
    m_run.Receive(GadgetMsgEvent{.agentId = CHEST, .event = GADGET_EVENT_DISABLED, .value = 0});

    // What lies in it appears when it is open.
    ItemWaitForSource(LOOT, CHEST);
    m_run.Receive(ItemMsgRecord{.itemId = ITEM,
                                .fileId = FILE_ROCK,
                                .type = 0,
                                .dye = 0,
                                .color = 0,
                                .value = 0,
                                .flags = ITEM_FLAG_NEW_COLOR,
                                .definition = 0,
                                .quantity = 1});
    AgentMsgCreate loot = m_run.Agent(LOOT, ITEM, "none");
    loot.definition = QZ_AGENTDEF_ITEM;
    m_run.Receive(loot);
    EXPECT_EQ(AvGetItemId(LOOT), ITEM);
    EXPECT_FALSE(AvMatchFilter(LOOT, AV_FILTER_ITEMS));
    m_run.Receive(GadgetMsgEvent{.agentId = CHEST, .event = GADGET_EVENT_OPEN});
    Pass(0.1f);
    EXPECT_TRUE(AvMatchFilter(LOOT, AV_FILTER_ITEMS));

    m_run.Receive(GadgetMsgEvent{.agentId = CHEST, .event = GADGET_EVENT_LAUNCH});
    m_run.Receive(GadgetMsgEvent{.agentId = CHEST, .event = GADGET_EVENT_PROJECTILE, .seconds = 1, .point = {1, 1}});
    m_run.Receive(GadgetMsgEvent{.agentId = CHEST, .event = GADGET_EVENT_LAUNCH_DATA, .value = 5});
    Pass(0.5f);
    m_run.TakeUiMsgs();
    Pass(0.5f);
    EXPECT_FALSE(Told(UI_MSG_GADGET_EVENT));
    Pass(0.6f);
    EXPECT_TRUE(Told(UI_MSG_GADGET_EVENT));

    for (const f32 seconds : {1.0f, 2.0f}) {  // one shot right after the other
        m_run.Receive(GadgetMsgEvent{.agentId = CHEST, .event = GADGET_EVENT_LAUNCH});
        m_run.Receive(
            GadgetMsgEvent{.agentId = CHEST, .event = GADGET_EVENT_PROJECTILE, .seconds = seconds, .point = {1, 1}});
        m_run.Receive(GadgetMsgEvent{.agentId = CHEST, .event = GADGET_EVENT_LAUNCH_DATA, .value = 5});
    }
    Pass(0.1f);
    for (u32 shot = 0; shot < 2; ++shot) {
        m_run.TakeUiMsgs();
        Pass(1.05f);
        EXPECT_TRUE(Told(UI_MSG_GADGET_EVENT));
    }
}

TEST_F(Agents, ChestsStayOpenInAnotherModel) {
    constexpr u32 CHEST = 30;
    m_run.Receive(GadgetMsgKind{.kind = 1, .modelFileId = FILE_PROPS + PROP_CHEST, .scale = 100});
    AgentMsgCreate chest = m_run.Agent(CHEST, 1, "none");
    chest.definition = QZ_AGENTDEF_GADGET;
    m_run.Receive(chest);
    CAvGadget* const view = ManagerFindGadget(CHEST);
    const auto isOpen = [&] {
        const MdlSlot& shown = ModelFromHandle(view->GetModel())->m_main;
        return shown.sequence->id == PROP_SEQUENCE_OPEN && shown.time == shown.sequence->end;
    };
    view->RebuildModel();
    EXPECT_FALSE(isOpen());
    m_run.Receive(GadgetMsgEvent{.agentId = CHEST, .event = GADGET_EVENT_OPEN});
    view->RebuildModel();
    EXPECT_TRUE(isOpen());
}

TEST_F(Agents, MoveWhenTheFileOfTheirModelHasCome) {
    constexpr u32 FILE_LATE = 999990, CLASS = CHAR_CLASS_NPC + 77;
    AddAnna();
    m_run.Receive(CharMsgClass{.classId = CLASS, .modelFileId = FILE_LATE});
    Add(WOLF, CLASS, {100, -100}, "wild");
    Run(0.1f);
    const auto knowsHowToWalk = [] {
        AvSequence sequence;
        return AvCharAnimGetSet(ManagerFindChar(WOLF)->GetModel())->Lookup(CHAR_ANIMATION_WALK, 0, &sequence);
    };
    EXPECT_FALSE(knowsHowToWalk());

    const std::string native = testing::TempDir() + "Late" + std::to_string(getpid());
    const std::u16string path = PlatPathFromNative(native);
    PropContext* const context = PropContextGet();
    PropContextSet(nullptr);  // archives belong to all
    const HArchive late = FileOpenArchive(path.c_str(), FILE_OPEN_READ | FILE_OPEN_WRITE);
    FileAddArchive(late);
    PropContextSet(context);
    for (const u8 stream : {MODEL_STREAM_STORED, MODEL_STREAM_EXPANDED}) {
        const HFile from = FileOpenArchiveId({}, FILE_HOUND, stream, FILE_OPEN_READ);
        if (!from) continue;
        const HFile to = FileOpenArchiveId(late, FILE_LATE, stream, FILE_OPEN_WRITE);
        const std::span<const u8> data = FileLock(from);
        FileWrite(to, data);
        FileUnlock(from, data.data());
        HandleClose(from);
        HandleClose(to);
    }
    Run(0.1f);
    EXPECT_TRUE(knowsHowToWalk());
    PropContextSet(nullptr);
    HandleClose(late);
    PropContextSet(context);
    unlink(native.c_str());
}

TEST_F(Agents, ComeWithoutAFileForTheirModel) {
    constexpr u32 CLASS = CHAR_CLASS_NPC + 77;
    AddAnna();
    for (u32 agentId = 30; const u32 fileId : {0u, 1u, 0x80000001u, ~0u}) {
        m_run.Receive(GadgetMsgKind{.kind = 1, .modelFileId = fileId, .scale = 100});
        m_run.Receive(CharMsgClass{.classId = CLASS, .modelFileId = fileId, .textureFileId = fileId});
        ItemMsgRecord item{};
        item.itemId = 40;
        item.fileId = fileId;
        m_run.Receive(item);
        for (const auto& [definition, data] :
             {std::pair{QZ_AGENTDEF_GADGET, 1u}, {QZ_AGENTDEF_CHAR, CLASS}, {QZ_AGENTDEF_ITEM, 40u}}) {
            AgentMsgCreate agent = m_run.Agent(agentId, data, "none");
            agent.definition = definition;
            m_run.Receive(agent);
            Pass(0.1f);
            EXPECT_TRUE(AvValidate(agentId)) << agentId;
            m_run.Receive(AgentMsgDestroy{.agentId = agentId++});
        }
    }
}

TEST_F(Agents, StandOnTheMeadow) {
    AddAnna();
    CharMsgPlayer bert{.player = 6, .appearance = 0x200041, .primary = 2, .secondary = 0, .groupCount = 1};
    StrCopy(bert.name, u"Bert", arrsize(bert.name));
    m_run.Receive(bert);
    Add(8, CHAR_CLASS_PLAYER + 6, {70, 10}, "blue", -1.9f);
    Dress(ANNA, 1, 0, 3);
    Dress(8, 2, 1, 5);
    Add(WOLF, CLASS_WOLF, {-75, -10}, "wild", -0.6f);
    Add(GUIDE, CLASS_GUIDE, {-130, 60}, "cnon", -2.2f);
    m_run.Receive(CharMsgVital{.agentId = WOLF, .stat = AV_CHAR_STAT_HEALTH, .maximum = 100, .fraction = 0.6f});
    AvSetManualTarget(WOLF);
    AvSetHoverTarget(8);
    LookFrom({-10, -230, 120}, {-10, 0, 45});
    Draw();
    EXPECT_TRUE(m_device.LooksLike("Meadow"));
}

TEST_F(Agents, RunAndLeaveFootprints) {
    AddAnna();
    Dress(ANNA, 1, 2, 2);
    Pass(0.1f);
    m_run.Receive(AgentMsgGoal{.agentId = ANNA, .point = {MEADOW.x - 400, MEADOW.y - 100}});
    LookFrom({-180, -240, 120}, {-200, -50, 25});
    Draw();
    EXPECT_TRUE(m_device.LooksLike("Running"));
}

TEST_F(Agents, DisplaysShowCostumes) {
    CharMsgMannequin msg{.index = 3, .appearance = 0x100000, .compositeCount = 2, .dyeCount = 2, .dyeIndexCount = 2};
    msg.composites[0] = ConstCompositeArmor(1, 0, ARMOR_CHEST);
    msg.composites[1] = 60000;  // there is no such thing
    msg.point[0] = MEADOW.x;
    msg.point[1] = MEADOW.y;
    m_run.Receive(msg);
    msg.index = 64;
    m_run.Receive(msg);
    AvSetCamera({MEADOW.x, MEADOW.y, -100}, {MEADOW.x, MEADOW.y + 1, -100});
    ModelList models;
    u32 first, count;
    AvCollectRender(0, &models, &first, &count);
    EXPECT_EQ(count, 1u);
}

// What the interface was told last of the names over agents.
class NamedAgents : public Agents {
protected:
    struct Name {
        GrColor color = 0;
        std::u16string text;
    };
    NamedAgents() {
        AddAnna();
        AvSetViewAgent(ANNA);
        m_run.m_onUiMsg = [this](u32 uiMsg, const void* msg, void*) {
            if (uiMsg != UI_MSG_AGENT_NAME_CREATE && uiMsg != UI_MSG_AGENT_NAME_UPDATE) return;
            const auto& name = *static_cast<const UiMsgAgentName*>(msg);
            m_names[name.agentId] = {name.color, name.name};
        };
    }
    std::map<u32, Name> m_names;
};

TEST_F(NamedAgents, AreCalledAsTheServerSaysLast) {
    constexpr u32 CHEST = 30, NEW_NAME = 26001;
    AvSetLabelFilter(AV_FILTER_GADGETS | AV_FILTER_TALKERS);
    m_run.Receive(GadgetMsgKind{.kind = 1, .modelFileId = FILE_ROCK, .flags = GADGET_SELECTABLE, .scale = 50});
    AgentMsgCreate chest = m_run.Agent(CHEST, 1, "none");
    chest.definition = QZ_AGENTDEF_GADGET;
    m_run.Receive(chest);
    GadgetMsgName chestName{.agentId = CHEST};
    SetText(chestName.name, NEW_NAME);
    m_run.Receive(chestName);
    Add(WOLF, CLASS_WOLF, {200, 0}, "cnon");
    CharMsgName petName{.agentId = WOLF};  // as pets come
    SetText(petName.name, NEW_NAME);
    m_run.Receive(petName);
    Run(1);
    EXPECT_TRUE(IsText(m_names[CHEST].text.c_str(), NEW_NAME));
    EXPECT_TRUE(IsText(m_names[WOLF].text.c_str(), NEW_NAME));
}

TEST_F(NamedAgents, ItemsAreGreyAsLongAsTheyAreForOthers) {
    constexpr u32 LOOT = 31, ITEM = 40;
    Add(WOLF, CLASS_WOLF, {100, 0});
    AvSetLabelFilter(AV_FILTER_ITEMS);
    CreateItem(ITEM, 0);
    m_run.Receive(ItemMsgAgentExpected{.agentId = LOOT, .sourceAgent = 0, .ownerAgent = WOLF});
    AgentMsgCreate loot = m_run.Agent(LOOT, ITEM, "none");
    loot.definition = QZ_AGENTDEF_ITEM;
    m_run.Receive(loot);
    Run(0.2f);
    EXPECT_EQ(m_names[LOOT].color, 0xFF808080);
    m_run.Receive(AgentMsgDestroy{.agentId = WOLF});
    Run(0.2f);
    EXPECT_EQ(m_names[LOOT].color, 0u);
}

TEST_F(Agents, FarDisplaysKeepNoShadowFromOthers) {
    AddAnna();
    AvSetViewAgent(ANNA);
    AvSetPrefValue(AV_PREF_SHADOWS, 2);  // one outline
    CharMsgMannequin msg{.index = 3, .appearance = 0x100000, .compositeCount = 1, .dyeCount = 1, .dyeIndexCount = 1};
    msg.composites[0] = ConstCompositeArmor(1, 0, ARMOR_CHEST);
    msg.point[0] = MEADOW.x + 300;
    msg.point[1] = MEADOW.y;
    m_run.Receive(msg);
    const HModel model = ManagerFindChar(ANNA)->GetModel();
    for (const f32 distance : {3000.0f, 5500.0f}) {
        HShadow shadow;
        const auto run = [&](f32 way) {
            bool isOutline = false;
            u32 first, count;
            ModelList models;
            const Coord3f eye{MEADOW.x - way, MEADOW.y, -100};
            for (u32 frame = 0; frame < 60; ++frame) {
                Pass(0.05f);
                ModelUpdate(0.05f);
                AvSetCamera(eye, eye + Coord3f{0, 1, 0});
                models.SetCount(0);
                AvCollectRender(0.05f, &models, &first, &count);
                if (shadow) isOutline = AvShadowUpdate(shadow, {model, AvGetPosition(ANNA), 0, 0.05f, 100});
            }
            return isOutline;
        };
        run(1600);  // Anna is too far away for a shadow, and the display has the outline
        run(distance);
        shadow = AvShadowCreate(model, AvGetPosition(ANNA), false);
        EXPECT_TRUE(run(distance)) << distance;
        HandleClose(shadow);
    }
}
