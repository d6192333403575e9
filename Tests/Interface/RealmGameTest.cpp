#include "Base/Log.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Game/Char/CharCliAction.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Char/CharCliMap.h"
#include "Game/Char/CharCliMove.h"
#include "Game/Char/CharCliQuest.h"
#include "Game/Char/CharCliService.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/Chat/ChatWire.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemInventory.h"
#include "Game/Mission/CharSummary.h"
#include "Game/Mission/MsCli.h"
#include "Game/Mission/MsCliConnect.h"
#include "Game/Party/PartyCli.h"
#include "Game/Party/PartyEnter.h"
#include "Game/UiMsg.h"
#include "Interface/Talking.h"
#include "Map/MapApi.h"
#include "Model/MdlInst.h"
#include "Net/NetCharacter.h"
#include "Net/NetGame.h"
#include "Realm/Game/Achievements.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Gadgets.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Walking.h"
#include "Text/ConstEffectWire.h"
#include "View/AvApi.h"
#include "View/AvChar.h"
#include "View/AvManager.h"
#include "Windows/Core/GmWalk.h"

// The client and the realm play together.

using RealmGameDeathTest = InGameDeathTest;

TEST_F(RealmGameDeathTest, TheCharacterArrivesWithAllItHas) {
    Play({Do([] {
        const u32 agent = CharCliAgentGetControlled();
        EXPECT_EQ(agent, GetRealmPlayer().agent->id);
        EXPECT_EQ(CharCliGetStat(CHAR_STAT_LEVEL), 12u);
        EXPECT_EQ(CharCliAgentGetPrimaryProfession(agent), 1u);
        EXPECT_EQ(ItemCliGetGold(), GetRealm().world.outfit.gold);
        EXPECT_EQ(ItemCliGetBagItemCount(0), GetRealm().world.outfit.carried.size());
        EXPECT_TRUE(CharCliAgentGetProp(agent, ITEM_EQUIP_CHEST));
    })});
}

// The realm's coarse ground and the client's paths must lead to the same places in the land of the current map.
static void EverybodyStandsWhereOneCanGetTo() {
    const u32 land = GetRealmPlayer().zone->map.land;
    const CGround& ground = GetRealm().grounds[land];
    for (const MapInfo& map : GetRealm().world.maps) {
        if (map.land != land) continue;
        std::vector<Coord2f> points = {map.start.point};
        if (map.exit) points.insert(points.end(), {*map.exit, map.entrance.point});
        if (map.treasure.kind) points.push_back(map.chest);
        for (const Spawn& spawn : map.spawns)
            points.insert(points.end(), spawn.route.begin(), spawn.route.end());
        for (const Coord2f point : points) {
            const std::vector<Coord2f> way = ground.FindWay(map.start.point, point);
            const bool isReached = point == map.start.point || (!way.empty() && way.back() == point);
            EXPECT_TRUE(ground.IsOpen(point) && isReached) << point.x << ", " << point.y;
            EXPECT_TRUE(MapPathIsPointFree({point.x, point.y, ground.GetPlane(point)})) << point.x << ", " << point.y;
        }
    }
}

TEST_F(RealmGameDeathTest, EverybodyInTheValleyStandsWhereOneCanGetTo) {
    Play({Do([] {
        EverybodyStandsWhereOneCanGetTo();
        EXPECT_FALSE(GetRealmPlayer().zone->ground.IsOpen({8500, 3700}));  // the lake
        EXPECT_FALSE(GetRealmPlayer().zone->ground.IsOpen({6020, 5410}));  // a house
    })});
}

TEST_F(RealmGameDeathTest, AFerryLeadsToTheShore) {
    constexpr u32 QUAY = 2, SALT_MINE = 3;
    Play({TalkTo(u"Ferryman"), Until("an answer", [] { return GetAnswers().size() == 1; }), Do([] {
              const u32 anna = GetRealmPlayer().agent->id;  // an offer comes behind her talk
              RealmSay(CharMsgSkillCapture{.bossCount = 1, .bosses = {anna}, .skillCount = 2, .skills = {1, 3}});
          }),
          Until("the offer", [] { return DialogGetFrame(GetGameView(), DLG_SKILL_CAPTURE) != 0; }), Settle(),
          Do([] { ClickOn(GetAnswers()[0]); }),
          Until("the quay", [] { return MissionCliGetMapId() == QUAY && CInGame::IsInGame(); }), Do([] {
              EverybodyStandsWhereOneCanGetTo();
              for (const u32 map : {QUAY, SALT_MINE})  // whose signs don't call for attention any more
                  AchievementAdd(GetRealmPlayer(), map, ACHIEVED_NORMAL, CHAR_MISSION_MEDALS - 1);
          }),
          Do([] { PressKey('M'); }, 40), Shot("QuayOnTheMap")});
}

TEST_F(RealmGameDeathTest, WhatFoundNoRoomIsHandedOverInTheNextOutpost) {
    constexpr u32 QUAY = 2;
    const auto getWindow = [] { return DialogGetFrame(GetGameView(), DLG_INV_AUXILIARY); };
    static const auto give = [](std::u16string_view key) {
        ItemsGive(GetRealmPlayer(), MakeItem({GetRealm().world.FindItem(key)}, 1));
    };
    static const auto destroy = [](std::u16string_view key) {
        Inventory& inventory = GetRealmPlayer().sheet.inventory;
        for (const Place& place : inventory.GetPlaces())
            if (const ItemPtr& item = inventory.At(place); item && item->kind.key == key)
                return ItemsDestroy(GetRealmPlayer(), place, 1);
    };
    Play({Do([] {
              while (GetRealmPlayer().sheet.inventory.FindFree(*GetRealm().world.FindItem(u"Tusk")))
                  give(u"Hammer");
              give(u"Bow");
              give(u"Amber");
          }),
          TalkTo(u"Ferryman"), Until("an answer", [] { return GetAnswers().size() == 1; }),
          Do([] { ClickOn(GetAnswers()[0]); }),
          Until("the quay", [] { return MissionCliGetMapId() == QUAY && CInGame::IsInGame(); }),
          Until("what was kept for her", getWindow), Do([=] {
              destroy(u"Hammer");
              ClickOn(FrameGetChild(getWindow(), 0));
          }),
          Until("one of the things",
                [] { return GetRealmPlayer().sheet.inventory.Count(*GetRealm().world.FindItem(u"Bow")); }),
          Do([=] {
              EXPECT_TRUE(getWindow()) << "there was no room for the other";
              destroy(u"Hammer");
              ClickOn(FrameGetChild(getWindow(), 0));
          }),
          Until("the window has nothing left", [=] { return !getWindow(); })});
}

static u32 s_screenEffect;
static void WatchScreenEffect() {
    const FrameId eyeId =
        FrameCreate(FRAME_ROOT, FRAME_STYLE_HIDDEN, 77, [](const FrameHdr* hdr, const void* msg, void*) {
            if (hdr->msgId == UI_MSG_SCREEN_EFFECT) s_screenEffect = static_cast<const UiMsgScreenEffect*>(msg)->preset;
            return 0u;
        });
    FrameSubscribeMsg(eyeId, UI_MSG_SCREEN_EFFECT);
}

TEST_F(RealmGameDeathTest, TheSaltMineIsWorkedThroughForAMedal) {
    constexpr u32 QUAY = 2, SALT_MINE = 3, RING_FIELD = 5;
    constexpr u32 LAMP = 62192, WINCH = 62193, THROWER = 62194;
    const auto use = [](u32 thing) {
        for (const auto& [id, agent] : GetRealmPlayer().zone->agents)
            if (agent.gadget && agent.gadget->name == thing && agent.gadget->use) return CharCliActionUse(id, 0);
    };
    const auto killFoes = [] {
        for (Agent* const foe : FightFindNear(*GetRealmPlayer().agent, 10'000, true))
            FightHurt(*foe, *GetRealmPlayer().agent, 10'000, 0);
    };
    const auto isDone = [](u32 objective) {
        return [=] {
            CharObjective data{};
            u32 index = 0;
            for (i32 id; (id = CharCliObjectiveEnum(&index)) >= 0;)
                if (id == static_cast<i32>(objective)) CharCliObjectiveGet(objective, &data);
            return (data.flags & OBJECTIVE_COMPLETED) != 0;
        };
    };
    const auto takeCask = [] {
        for (const auto& [id, agent] : GetRealmPlayer().zone->agents)
            if (agent.item && agent.item->kind.key == u"OilCask") return CharCliActionPickUp(id, 0);
    };
    std::vector<GameStep> steps = {Do(WatchScreenEffect), Do(takeCask),
                                   Until("she carries the oil", CharCliHoldsBundle)};
    for (const u32 left : {2, 1, 0}) {
        steps.push_back(Do([=] {
            killFoes();
            use(LAMP);
        }));
        steps.push_back(
            Until("a lamp is lit", [=] { return CharCliGetAgentCounter(CharCliAgentGetControlled()) == left; }));
    }
    std::ranges::copy(
        std::vector{
            Until("all lamps are lit", isDone(1)),
            Until("miners and a spirit come to the light", [] { return PartyCliGetTeamAgentCount(0) == 3; }),
            Do([=] { use(WINCH); }), Until("the water is gone", isDone(2)), Do([=] {
                killFoes();
                use(THROWER);
            }),
            Until("the wall is gone", isDone(3)), Until("bad air comes out", [] { return s_screenEffect != 0; }),
            Do(killFoes), Until("the Digger is defeated", isDone(4)),
            Until("the air is good again", [] { return !s_screenEffect; }),
            Until("her medal shows on both maps",
                  [] { return CharCliGetMissionCompletionAlt(QUAY) && CharCliGetMissionCompletionAlt(SALT_MINE); }),
            Until("the party moves on",
                  [] {
                      PartyCliAcceptRedirect();  // as soon as it is offered
                      return MissionCliGetMapId() == RING_FIELD && CInGame::IsInGame();
                  })},
        std::back_inserter(steps));
    Play(std::move(steps), {.mapId = SALT_MINE});
}

TEST_F(RealmGameDeathTest, APartyGoesToTheHollowAndKillsABoar) {
    static u32 s_boar, s_experience;
    const auto findLoot = [] {
        for (const auto& [id, agent] : GetRealmPlayer().zone->agents)
            if (agent.definition == QZ_AGENTDEF_ITEM && agent.item->kind.key == u"Tusk") return id;
        return 0u;
    };
    Play({Do([] {
              GcSendMessage(CharAskHeroAdd{.hero = 3});
              PartyCliInviteAgent(GetRealmAgent(u"Rook").id);
              CharCliActionInteract(GetRealmAgent(u"Merchant").id, 0);
          }),
          Until("she has walked to the merchant",
                [] {
                    const Agent& agent = *GetRealmPlayer().agent;
                    return GetRealmPlayer().talk.partner && GetDistance(AgentGetPointXY(agent.id), agent.point) < 100;
                }),
          Do([] { WalkPlace(*GetRealmPlayer().agent, *GetRealmPlayer().zone->map.exit); }),
          Until("the hollow", [] { return MissionCliGetMapId() == 1 && CInGame::IsInGame(); }), Do([] {
              EXPECT_EQ(GetRealmPlayer().companions.size(), 2u);
              EXPECT_TRUE(CharCliHeroFindByAgent(GetRealmPlayer().companions[0].agentId));
              s_experience = CharCliGetStat(CHAR_STAT_EXPERIENCE);
              s_boar = GetRealmAgent(u"Boar").id;
              GcSendMessage(CharAskSkillUse{.agentId = CharCliAgentGetControlled(), .hotKey = 0, .target = s_boar});
          }),
          Until("it is hurt", [] { return GetRealmPlayer().agent->calmAt > 0; }),
          Until("it is dead", [] { return CharCliGetStat(CHAR_STAT_EXPERIENCE) > s_experience; }),
          Do([=] { CharCliActionPickUp(findLoot(), 0); }), Until("she has two tusks", [] {
              const u32 tusk = GetRealm().world.FindItem(u"Tusk")->number;
              TArray<u32> cells;
              ItemCliGetBagInfo(0, &cells);
              return std::ranges::any_of(cells, [=](u32 itemId) {
                  return itemId && ItemCliGetData(itemId)->definition == tusk && ItemCliGetQuantity(itemId) == 2;
              });
          })});
}

// As far as both agree on it.
static bool IsWhereTheRealmSeesHim() {
    constexpr f32 AGREED = 48;
    const Coord2f apart = AgentGetPointXY(CharCliAgentGetControlled()) - GetRealmPlayer().agent->point;
    return MathDot(apart, apart) <= AGREED * AGREED;
}

TEST_F(RealmGameDeathTest, WhoeverActsWhileHeRunsIsWhereTheRealmSeesHim) {
    constexpr u32 HEALING = 0;  // takes a second
    const auto stands = [] { return AgentGetVelocity(CharCliAgentGetControlled()) == Coord2f{}; };
    const auto follow = [] {
        const Coord2f own = GetRealmPlayer().agent->point;
        for (const Agent* const foe : FightFindNear(*GetRealmPlayer().agent, 5000, true))
            if (MathDot(foe->point - own, foe->point - own) > 600 * 600) return CharCliActionFollow(foe->id);
        ADD_FAILURE() << "nobody is far away";
    };
    const auto hold = [] { KeyOnDownEvent({'W', 0, 0}); };
    const auto letGo = [] { KeyOnUpEvent({'W', 0, 0}); };
    const auto heal = [] {
        const u32 agent = CharCliAgentGetControlled();
        EXPECT_EQ(CharCliUseSkill(agent, HEALING, agent, 0), CHAR_USE_SKILL_SENT);
    };
    Play({Do(hold, 15), Do(heal), Until("he casts", [] { return GetRealmPlayer().agent->action.has_value(); }),
          Until("he stands where it sees him", [=] { return stands() && IsWhereTheRealmSeesHim(); }), Do(follow, 10),
          Do(letGo, 10), Do([=] { EXPECT_FALSE(stands()) << "the key was held before"; }), Until("he is there", stands),
          Do([] { EXPECT_TRUE(IsWhereTheRealmSeesHim()); })},
         {.mapId = 1, .character = u"Bjarne Stonehand"});
}

static std::vector<GameStep> RunOnAfterACastAndAFall(void (*hold)()) {
    constexpr u32 HEALING = 0;  // takes a second
    const auto runs = [] { return AgentGetVelocity(CharCliAgentGetControlled()) != Coord2f{}; };
    const auto stands = [=] { return !runs(); };
    const auto heal = [] {
        const u32 agent = CharCliAgentGetControlled();
        EXPECT_EQ(CharCliUseSkill(agent, HEALING, agent, 0), CHAR_USE_SKILL_SENT);
    };
    const auto hasHealed = [] { return GetRealmPlayer().agent->slots[HEALING].readyAt > 0; };
    return {Do(hold),
            Until("he runs", runs),
            Do(heal),
            Until("he has cast it", hasHealed),
            Until("he runs on", runs),
            Do([] { FightKnockDown(*GetRealmPlayer().agent, 1); }, 10),
            Do([=] { EXPECT_TRUE(stands()) << "he slides"; }),
            Until("he runs on again", runs)};
}

TEST_F(RealmGameDeathTest, WhoeverHoldsAKeyRunsOnAfterACastAndAFall) {
    Play(RunOnAfterACastAndAFall([] { KeyOnDownEvent({'W', 0, 0}); }), {.mapId = 1, .character = u"Bjarne Stonehand"});
}

TEST_F(RealmGameDeathTest, WhoeverHoldsTheStickRunsOnAfterACastAndAFall) {
    Play(RunOnAfterACastAndAFall([] { GmWalkSetStick({0, 1}); }), {.mapId = 1, .character = u"Bjarne Stonehand"});
}

TEST_F(RealmGameDeathTest, OnlyANewPushOfTheStickBreaksOffACast) {
    constexpr u32 HEALING = 0;  // takes a second
    const auto runs = [] { return AgentGetVelocity(CharCliAgentGetControlled()) != Coord2f{}; };
    const auto push = [](f32 forward) { return Do([=] { GmWalkSetStick({0, forward}); }); };
    const auto heal = Do([] { CharCliUseSkill(CharCliAgentGetControlled(), HEALING, 0, 0); });
    const auto casts = Until("he casts", [] { return GetRealmPlayer().agent->action.has_value(); });
    const auto hasHealed = [] { return GetRealmPlayer().agent->slots[HEALING].readyAt > 0; };
    Play({push(1), Until("he runs", runs), push(0), Until("he stands", [=] { return !runs(); }), heal, casts, push(1),
          Until("he runs on", runs), Do([=] { EXPECT_FALSE(hasHealed()) << "he has cast it to the end"; }), heal, casts,
          push(0.4f), Until("he runs on again", runs),
          Do([=] { EXPECT_TRUE(hasHealed()) << "he has only pushed it less hard"; })},
         {.mapId = 1, .character = u"Bjarne Stonehand"});
}

TEST_F(RealmGameDeathTest, AKeyLeadsOnWhenAFallHasEndedTheWayToAPlaceAhead) {
    const auto runs = [] { return AgentGetVelocity(CharCliAgentGetControlled()) != Coord2f{}; };
    Play({Do([] {
              const Coord2f place = AgentGetPointXY(CharCliAgentGetControlled()) + CharCliGetCameraDir() * 2000.0f;
              GmWalkWalkToPoint({place.x, place.y});
          }),
          Until("he is on his way", runs), Do([] { FightKnockDown(*GetRealmPlayer().agent, 1); }, 10), Do([] {
              KeyOnDownEvent({'W', 0, 0});
          }),
          Until("he runs on", runs)},
         {.mapId = 1, .character = u"Bjarne Stonehand"});
}

TEST_F(RealmGameDeathTest, AClickOnTheGroundOutlastsTheKeyThatWasHeldBefore) {
    static constexpr Coord2f FAR_AHEAD{650, 430};
    Play({Do(
              [] {
                  KeyOnDownEvent({'W', 0, 0});
              },
              15),
          Do([] { DragMouse(FAR_AHEAD, FAR_AHEAD); }),
          Do(
              [] {
                  KeyOnUpEvent({'W', 0, 0});
              },
              5),
          Do([] { EXPECT_NE(AgentGetVelocity(CharCliAgentGetControlled()), Coord2f{}); })},
         {.mapId = 1, .character = u"Bjarne Stonehand"});
}

TEST_F(RealmGameDeathTest, WhoeverRunsAgainstAWallIsThereForTheRealmToo) {
    static constexpr struct {
        Coord2f from, direction;
    } RUNS[] = {{{6157, 1451}, {-0.998f, -0.07f}},  // along the slope at the edge of the valley
                {{5110, 6960}, {0.65f, -0.76f}}};   // into the rail of the bridge that leads to the exit
    std::vector<GameStep> steps;
    for (const auto& run : RUNS)
        steps.insert(steps.end(), {Do([&run] { WalkPlace(*GetRealmPlayer().agent, run.from); }, 10),
                                   Do([&run] { CharCliMoveDirection(run.direction, 768, 1, 0, true); }, 120), Do([] {
                                       ASSERT_EQ(MissionCliGetMapId(), 1u) << "while he stood at the rail";
                                       const Coord2f place = AgentGetPointXY(CharCliAgentGetControlled());
                                       EXPECT_LT(GetDistance(GetRealmPlayer().agent->point, place), 150);
                                   })});
    Play(std::move(steps), {.mapId = 1, .character = u"Bjarne Stonehand"});
}

// He presses against a house and looks a little to the left and to the right.
TEST_F(RealmGameDeathTest, WhoeverPressesAgainstAHouseIsThereForTheRealmToo) {
    std::vector<GameStep> steps{Do([] { WalkPlace(*GetRealmPlayer().agent, {6270, 5782}); }, 10)};
    for (u32 turn = 0; turn < 11; ++turn) {
        steps.push_back(Do(
            [=] {
                const f32 angle = (turn % 2 ? 108.0f : 96.0f) * MATH_PI / 180;
                CharCliMoveDirection({std::cos(angle), std::sin(angle)}, 768, 1, 0, true);
            },
            8));
        steps.push_back(Do([=] {
            const Coord2f place = AgentGetPointXY(CharCliAgentGetControlled()), realm = GetRealmPlayer().agent->point;
            EXPECT_LT(GetDistance(realm, place), 150) << turn;
        }));
    }
    Play(std::move(steps), {.mapId = 0});
}

TEST_F(RealmGameDeathTest, ADanceLastsUntilOneWantsToStand) {
    static constexpr auto say = [](const char16_t* command) {
        ChatCmdSend line{.text = {}, .targetAgent = 0};
        StrCopy(line.text, command, arrsize(line.text));
        GcSendMessage(line);
    };
    static constexpr auto dances = [] {
        const CAvChar& anna = *ManagerFindChar(CharCliAgentGetControlled());
        return ModelFromHandle(anna.GetModel())->m_main.sequence->id == EMOTE_DANCE;
    };
    static constexpr auto stands = [] { return !dances(); };
    Play({Do([] { say(u"/dance"); }), Until("she dances", dances), Do([] {
              KeyOnDownEvent({'A', 0, 0});
          }),
          Until("she turns", stands),
          Do(
              [] {
                  KeyOnUpEvent({'A', 0, 0});
              },
              15),
          Do([] { say(u"/dance"); }), Until("she dances again", dances), Do([] { say(u"/stand"); }),
          Until("she stands", stands)});
}

TEST_F(RealmGameDeathTest, WhoeverMakesAnAccountGoesOnWithItsPassword) {
    enum EWizard : i32 { EMAIL = 4, CREATE = 7, START = 8, NEXT = 10, DONE = 18, START_CREATE = 3 };
    constexpr i32 LOG_OUT = 6, LOGIN_CREATE = 3, LICENCE = 10, ACCEPT = 2, CONCISE = 0;
    constexpr std::u16string_view NEW = u"dora@example.org", PASSWORD = u"secret7";
    const auto find = [](i32 screen, const std::vector<i32>& codes) {
        FrameId id = UiGameGetScreen(screen);
        for (const i32 code : codes)
            id = id ? FrameGetChild(id, code) : 0;
        return id;
    };
    const auto click = [=](const char* what, i32 screen, const std::vector<i32>& codes) {
        return Until(what, [=] {
            const FrameId id = find(screen, codes);
            if (!id || !FrameIsVisible(id) || !FrameIsEnabled(id)) return false;
            ClickOn(id);
            return true;
        });
    };
    Play({click("the characters", GAME_CHILD_PREGAME, {PREGAME_CHILD_CHAR_SELECT, LOG_OUT}), Do([] {}, 20),
          click("the login", GAME_CHILD_PREGAME, {PREGAME_CHILD_LOGIN, LOGIN_CHILD_DIALOG, LOGIN_CREATE}),
          click("the first page", GAME_CHILD_ACCOUNT_CREATE, {START, START_CREATE}),
          click("the way on", GAME_CHILD_ACCOUNT_CREATE, {NEXT}), Do([=] {
              for (const i32 field : {4, 6, 8, 10}) {
                  ClickOn(find(GAME_CHILD_ACCOUNT_CREATE, {EMAIL, field}));
                  TypeText(field < 8 ? NEW : PASSWORD);
              }
          }),
          click("the last page", GAME_CHILD_ACCOUNT_CREATE, {CREATE}),
          click("the answer", GAME_CHILD_ACCOUNT_CREATE, {DONE, DLG_MSG_CHILD_BTN_5}),
          Until("the wizard is gone", [=] { return !find(GAME_CHILD_ACCOUNT_CREATE, {}); }), Do([=] {
              TypeText(PASSWORD);
              PressKey(KEY_ENTER);
          }),
          click("the licence", GAME_CHILD_PREGAME, {PREGAME_CHILD_LOGIN, LICENCE, ACCEPT}),
          click("how much he wants to read of skills", GAME_CHILD_CONCISE_SKILLS, {CONCISE}), Do([] {}, 10), Do([=] {
              EXPECT_TRUE(PrefGetFlag(PREF_FLAG_CONCISE_SKILLS));
              EXPECT_FALSE(find(GAME_CHILD_CONCISE_SKILLS, {}));
          })},
         {.entersGame = false});
}

TEST_F(RealmGameDeathTest, WhoeverLosesHisPlaceToSomebodyElseIsToldSo) {
    static u32 secondary;
    static FrameId rootId;
    static const auto getSecondary = [] {
        CharacterInfo info;
        CharSummary summary;
        u32 error;
        NetGameClientCharacterGetSummary(nullptr, &info);
        CharSummaryDecode({info.summary, info.summaryBytes}, &summary, &error);
        return summary.secondaryProfession;
    };
    Play({Do(
              [] {
                  secondary = getSecondary();
                  EXPECT_TRUE(secondary);
                  rootId = FrameGetParent(FrameGetParent(GetGameView()));
                  FrameBroadcastMsg(UI_MSG_OPEN_OPTIONS);
                  FrameBroadcastMsg(UI_MSG_OPEN_MENU);
              },
              40),
          Do([] {
              u32 latest, average;
              NetGetPing(&latest, &average);
              EXPECT_TRUE(average);
              CPlayers& players = GetRealm().players;
              Player& player = GetRealmPlayer();
              players.Arrive(players.Admit(*player.account, player.character, 0).key);  // from another machine
          }),
          Until("the message", [] { return UiGameGetScreen(GAME_CHILD_LOST_ERROR) != 0; }), Shot("AccountInUse"),
          Do([] {
              EXPECT_FALSE(MissionCliIsConnected());
              // The selection shows him as he was, and nothing of the game.
              EXPECT_EQ(getSecondary(), secondary);
              for (const i32 child : {UI_ROOT_OPTIONS, UI_ROOT_GAME_MENU})
                  EXPECT_FALSE(FrameGetChild(rootId, child));
              u32 latest, average;
              NetGetPing(&latest, &average);
              EXPECT_EQ(latest + average, 0u);
          })});
}

// The client logs what it finds wrong in a message.
TEST_F(RealmGameDeathTest, TheClientTakesAllThatPeopleSayAndOffer) {
    constexpr u32 READ_POST = 0x02000001, ACCEPT_POST = 0x03000001, FINISH_POST = 0x04000001;
    std::vector<GameStep> steps = {Do([] {
        LogSinkRegister([](ELogSeverity severity, const char16_t* text) {
            const std::string line(text, text + StrLen(text));
            for (const char* const fault : {"game server", "message", "broken", "dropped"})
                EXPECT_FALSE(severity >= LOG_ERROR && line.find(fault) != line.npos) << line;
        });
    })};
    const auto talkTo = [&steps](const char16_t* person, std::vector<u32> choices = {}) {
        steps.push_back(Do([=] {
            WalkPlace(*GetRealmPlayer().agent, GetRealmAgent(person).point);
            CharCliActionInteract(GetRealmAgent(person).id, 0);
            for (const u32 choice : choices)
                CharCliSendDialogChoice(choice);
        }));
        steps.push_back(
            Until("the partner", [=] { return GetRealmPlayer().talk.partner == GetRealmAgent(person).id; }));
    };
    talkTo(u"Guide", {READ_POST, ACCEPT_POST});
    for (const char16_t* const person :
         {u"Merchant", u"Trader", u"Crafter", u"Collector", u"Trainer", u"Keeper", u"Stylist", u"Elin", u"Registrar"})
        talkTo(person);
    talkTo(u"Guide", {FINISH_POST});
    steps.push_back(Until("the reward", [] { return ItemCliGetGold() == GetRealm().world.outfit.gold + 50; }));
    steps.push_back(Do([] { FightHurt(*GetRealmPlayer().agent, GetRealmAgent(u"Guide"), 1000, 0); }, 10));
    steps.push_back(Until("an empty bar", [] { return AvGetCharStatus(GetRealmPlayer().agent->id).fraction == 0; }));
    steps.push_back(Do([] { FightRaise(*GetRealmPlayer().agent, 0.5f); }));
    steps.push_back(Until("the health", [] { return AvGetCharStatus(GetRealmPlayer().agent->id).fraction >= 0.5f; }));
    Play(std::move(steps));
}

TEST_F(RealmGameDeathTest, ChestsOpenBeforeTheirTreasureLiesThere) {
    static u32 s_chest, s_openedMs;
    const auto countItems = [] {
        TArray<u32> agentIds;
        AvEnumAgents(AV_FILTER_ITEMS, &agentIds);
        return agentIds.Count();
    };
    Play({Do([] {
              for (auto& [id, agent] : GetRealmPlayer().zone->agents)
                  if (agent.gadget && agent.item) s_chest = id;
              Agent& chest = *GetRealmPlayer().zone->Find(s_chest);
              chest.gadget->use(GetRealmPlayer(), chest);
              s_openedMs = PlatTimeMs();
          }),
          Until("the treasure", countItems), Do([] { EXPECT_GE(PlatTimeMs() - s_openedMs, 600u); })},
         {.mapId = 1});
}
