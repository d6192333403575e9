#include "Frame/Controls/CtlDropList.h"
#include "Frame/Controls/CtlView.h"
#include "Frame/FrInternal.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Char/CharWire.h"
#include "Game/Friend/Friend.h"
#include "Game/Mission/MissionWire.h"
#include "Game/Party/PartyCli.h"
#include "Game/Party/PartySearch.h"
#include "Game/RealmPlay.h"
#include "GameView/GmViewInternal.h"
#include "Hands.h"
#include "InGame.h"
#include "Realm/Game/Companions.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Minds.h"
#include "View/AvApi.h"
#include "Windows/Core/GmHeroCommander.h"
#include "Windows/Core/GmViewWindows.h"
#include "Windows/Item/GmAgentDoll.h"
#include "Windows/Party/PtInternal.h"

namespace {

using PartyDeathTest = InGameDeathTest;

// A view stands for its page where its own child is missing.
FrameId Find(FrameId id, std::initializer_list<u32> codes) {
    for (const u32 code : codes) {
        if (id && FrameHasClass(id, CtlViewProc)) id = CtlViewGetPage(id);
        if (id) id = FrameGetChild(id, static_cast<i32>(code));
    }
    return id;
}

enum EFormation : u32 { REMOVE = 1, LEAVE = 2, SEARCH = 4, MEMBERS = 8, JOIN = 9 };
enum ERoster : u32 { PLAYERS, HENCHMEN, INVITES_IN, PETS, ALLIES, INVITES_OUT };
enum ESearch : u32 { ACCEPT, ADD_HERO, HIRE, DECLINE, ASK = 5, DISMISS, WITHDRAW, LISTED = 11, DESCRIPTION, PAGES };
constexpr u32 HERO_ADD = 3, FIRST_HERO = 4;

FrameId Window() {
    return FrameGetChild(GetGameView(), CONTROL_PARTY_MAIN);
}
FrameId Formation(std::initializer_list<u32> codes) {
    return Find(Find(Window(), {1}), codes);
}
FrameId Roster(std::initializer_list<u32> codes) {
    return Find(HudIsOutpost() ? Formation({MEMBERS, 0}) : Find(Window(), {0}), codes);
}
FrameId Dialog(u32 dialog, std::initializer_list<u32> codes = {}) {
    return Find(DialogGetFrame(GetGameView(), dialog), codes);
}
FrameId Search(std::initializer_list<u32> codes) {
    return Dialog(DLG_PARTY_SEARCH, codes);
}
u32 HeroAgent(u32 hero) {
    return CharCliHeroFind(hero)->agentId;
}
FrameId HeroRow(u32 hero, u32 child) {
    return Roster({PLAYERS, MissionCliGetPlayerId(), FIRST_HERO + HeroAgent(hero), child});
}
GameStep Click(std::function<FrameId()> find) {
    return Do(
        [=] {
            ASSERT_TRUE(find() && FrameIsVisible(find()));
            ClickOn(find());
        },
        3);
}
GameStep OpenTab(u32 list) {
    return Click([=] { return Search({PAGES, ~list}); });
}
GameStep UntilTitle(FrameId (*find)(), std::u16string_view title) {
    return Until("the title", [=] { return find() && FrameGetTitle(find()) == title; });
}
GameStep UntilSize(u32 size) {
    return Until("the party has its size", [=] { return PtGetPartySize(PT_OWN_PARTY) == size; });
}
GameStep Settle() {  // for so long that the buttons below can be pressed again
    return Do([] {}, 21);
}
f32 GetHeight(FrameId id) {
    Size2f size;
    FrameGetGeometry(id, nullptr, &size);
    return size.height;
}

void ReceiveStranger(u32 party) {  // alone in his party, whose number is his
    ClientReceive(PartyMsgPlayer{.party = party, .playerNumber = party, .calledTarget = 0, .flags = 1});
}

TEST(PtUtil, OrdersTheTypesOfTheSearch) {
    for (u32 type = 0; type <= PT_SEARCH_TYPES; ++type)
        EXPECT_EQ(PtSearchTypeFromIndex(static_cast<u32>(PtSearchIndexFromType(type))), type);
    EXPECT_EQ(PtSearchTypeFromIndex(0), 1u);
    EXPECT_EQ(PtSearchTypeFromIndex(9), PT_SEARCH_TYPES);
    EXPECT_EQ(PtSearchIndexFromType(7), -1);
}

TEST_F(PartyDeathTest, HeroesAndHenchmenAreAddedAndDismissed) {
    static u32 s_henchman;
    static f32 s_heightAlone;
    Play({UntilTitle(Window, u"Party (1/4)"),
          Until("she can choose heroes",
                [] {
                    return Roster({PLAYERS, MissionCliGetPlayerId(), HERO_ADD}) != 0;
                }),
          Settle(),
          Do([] {
              s_heightAlone = GetHeight(Window());
              s_henchman = GetRealmAgent(u"Elin").id;
              EXPECT_FALSE(FrameIsShown(Formation({LEAVE})));
              EXPECT_FALSE(FrameIsEnabled(Formation({REMOVE})));
          }),
          Click([] { return Formation({SEARCH}); }),
          OpenTab(1),
          Click([] {
              return Search({PAGES, 1, 0, 2});
          }),
          Settle(),
          Click([] { return Search({ADD_HERO}); }),
          UntilSize(2),
          Do([] {
              EXPECT_TRUE(HeroRow(2, 0));
              EXPECT_FALSE(FrameIsEnabled(Search({ADD_HERO})));
              EXPECT_TRUE(FrameIsEnabled(Search({DISMISS})));
              const FrameId list = Roster({PLAYERS, MissionCliGetPlayerId(), HERO_ADD, 0});
              EXPECT_EQ(CtlDropListGetItemCount(list), 4u);  // the prompt and the three others
              FrameNotify(list, CTL_DROPLIST_NOTIFY_SELECT, 1);
          }),
          UntilSize(3),
          OpenTab(2),
          Click([] {
              return Search({PAGES, 2, 0, s_henchman});
          }),
          Settle(),
          Click([] { return Search({HIRE}); }),
          UntilTitle(Window, u"Party (4/4)"),
          Settle(),
          Do([] {
              EXPECT_GT(GetHeight(Window()), s_heightAlone);
              EXPECT_FALSE(FrameIsShown(Formation({MEMBERS, 1})));  // nobody can be invited into a full party
          }),
          Shot("Party", CONTROL_PARTY_MAIN),
          Shot("PartySearchHenchmen"),
          Click([] { return HeroRow(2, 0); }),
          Click([] { return Formation({REMOVE}); }),
          UntilSize(3),
          Settle(),
          Do([] {
              EXPECT_FALSE(HeroAgent(2));
              EXPECT_FALSE(FrameIsEnabled(Formation({REMOVE})));
          }),
          Click([] {
              return Roster({HENCHMEN, s_henchman});
          }),
          Click([] { return Formation({REMOVE}); }),
          UntilSize(2),
          Settle(),
          Do([] {
              CInGame::Get().sent.clear();
              ClickAgainOn(Formation({LEAVE}));
              EXPECT_FALSE(TakeSent<PartyCmdLeave>()) << "the second half of a double click was for \"Remove\"";
              const FrameMsgRect moved{};  // as somebody else goes
              FrameSend(FrameFromId(Formation({LEAVE})), FRAME_MSG_RECT_CHANGED, &moved);
              ClickOn(Formation({LEAVE}));
              EXPECT_FALSE(TakeSent<PartyCmdLeave>()) << "it was meant for the button that was there before";
          }),
          Settle(),
          Click([] { return Formation({LEAVE}); }),
          UntilSize(1),
          Settle(),
          Do([] { EXPECT_EQ(GetHeight(Window()), s_heightAlone); })},
         {.dims = {1024, 768}});
}

TEST_F(PartyDeathTest, TheTargetIsInvitedAndRemovedAfterAQuestion) {
    const auto ask = Do([] { FrameSendMsg(Window(), PARTY_WINDOW_MSG_ASK_TARGET); });
    const auto accept = Click([] { return Dialog(DLG_PARTY_CONTEXT_MENU, {1}); });
    Play({ask, Do([] {
              EXPECT_TRUE(Search({}));  // without a target
              AvSetManualTarget(GetRealmAgent(u"Rook").id);
          }),
          ask, accept, UntilSize(2), Do([] { EXPECT_FALSE(Dialog(DLG_PARTY_CONTEXT_MENU)); }), ask, accept,
          UntilSize(1)});
}

TEST_F(PartyDeathTest, InvitationsAreSentWithdrawnAndAnswered) {
    static constexpr auto invite = [](u32 party, bool isOutgoing) {
        ReceiveStranger(party);
        ClientReceive(PartyMsgInvitation{.party = party, .isOutgoing = isOutgoing});
    };
    Play({Do([] {
              for (const char16_t* const name : {u"Ida Reed", u"Too Soon"}) {
                  FrameSetFocus(Formation({MEMBERS, 2}));
                  TypeText(name);
                  PressKey(KEY_ENTER);
              }
              const auto sent = TakeSent<PartyCmdInviteName>();
              EXPECT_TRUE(sent && std::u16string_view(sent->name) == u"Ida Reed");
              EXPECT_FALSE(TakeSent<PartyCmdInviteName>());
              EXPECT_FALSE(FrameIsShown(Formation({JOIN})));
              invite(50, true);
              invite(51, false);
              invite(52, false);
          }),
          Settle(), Click([] {
              return Roster({INVITES_OUT, 50});
          }),
          Click([] { return Formation({REMOVE}); }), Click([] {
              return Formation({JOIN, 2});
          }),
          Do([] {
              EXPECT_EQ(TakeSent<PartyCmdCancelInvitation>().value().party, 50u);
              EXPECT_EQ(TakeSent<PartyCmdDeclineInvitation>().value().party, 51u);
              EXPECT_FALSE(FrameIsEnabled(Formation({JOIN, 1})));
              ClientReceive(PartyMsgGone{.party = 51});
              ClickAgainOn(Formation({JOIN, 2}));
              EXPECT_FALSE(TakeSent<PartyCmdDeclineInvitation>()) << "the second half of a double click was for 51";
              ClickOn(Formation({JOIN, 1}));
              EXPECT_FALSE(TakeSent<PartyCmdAcceptInvitation>()) << "it was meant for 51, who has just left";
          }),
          Settle(), Click([] {
              return Formation({JOIN, 1});
          }),
          Do([] {
              EXPECT_EQ(TakeSent<PartyCmdAcceptInvitation>().value().party, 52u);
              ClientReceive(PartyMsgInvitationGone{.party = 52, .kind = 0});
              EXPECT_FALSE(FrameIsShown(Formation({JOIN})));
          })},
         {.dims = {1024, 768}});
}

TEST_F(PartyDeathTest, AnotherPlayersRequestIsAcceptedAndHisPartyLeftAgain) {
    static CTestPlayer* s_cleo;  // as long as the realm lives
    Play({Do([] {
              s_cleo = new CTestPlayer(GetRealm(), u"Cleo Reed", 0);
              s_cleo->Ask(CharAskHeroAdd{.hero = 1});
              s_cleo->Ask(PartyCmdSearchPost{});
              s_cleo->Ask(PartyCmdInvitePlayer{.playerNumber = GetRealmPlayer().number});
          }),
          Until("the invitation", [] { return Formation({JOIN}) && FrameIsShown(Formation({JOIN})); }), Settle(),
          Click([] { return Formation({SEARCH}); }), Settle(), Click([] { return Search({ACCEPT}); }),
          UntilTitle(Window, u"Party (3/4)"), Settle(), Do([] {
              EXPECT_TRUE(Roster({PLAYERS, (*s_cleo)->number}));
              EXPECT_TRUE(Roster({PLAYERS, MissionCliGetPlayerId()}));
              EXPECT_FALSE(FrameIsShown(Formation({JOIN})));
              EXPECT_FALSE(FrameIsShown(Search({LISTED})));
          }),
          Click([] { return Formation({LEAVE}); }), UntilTitle(Window, u"Party (1/4)"), Do([] {
              EXPECT_FALSE(Roster({PLAYERS, (*s_cleo)->number}));
              EXPECT_TRUE(Roster({PLAYERS, MissionCliGetPlayerId(), HERO_ADD}));
          })},
         {.dims = {1024, 768}});
}

TEST_F(PartyDeathTest, TheWindowCountsThePlacesOfWhoeverIsAway) {
    static CTestPlayer* s_cleo;
    Play({Do([] {
              s_cleo = new CTestPlayer(GetRealm(), u"Cleo Reed", 0);
              s_cleo->Ask(CharAskHeroAdd{.hero = 1});
              s_cleo->Ask(PartyCmdInvitePlayer{.playerNumber = GetRealmPlayer().number});
          }),
          Until("the invitation", [] { return PartyCliGetInvitation(true, 0) != 0; }),
          Do([] { PartyCliAcceptInvitation(PartyCliGetInvitation(true, 0)); }), UntilTitle(Window, u"Party (3/4)"),
          Do([] { s_cleo->CutOff(); }),
          Until("her hero is awaited", [] { return PartyCliGetExtraSize(PT_OWN_PARTY) == 1; }),
          UntilTitle(Window, u"Party (3/4)")});
}

TEST_F(PartyDeathTest, WhoeverWasAwayIsRememberedOnceHeIsThere) {
    static CTestPlayer *s_cleo, *s_dora;
    Play({Do([] {
              s_cleo = new CTestPlayer(GetRealm(), u"Cleo Reed", 0);
              s_dora = new CTestPlayer(GetRealm(), u"Dora Reed", 0);
              s_cleo->Ask(PartyCmdInvitePlayer{.playerNumber = (*s_dora)->number});
              s_dora->Ask(PartyCmdAcceptInvitation{.party = (*s_cleo)->party->number});
              s_dora->CutOff();
              s_cleo->Ask(PartyCmdInvitePlayer{.playerNumber = GetRealmPlayer().number});
          }),
          Until("the invitation", [] { return PartyCliGetInvitation(true, 0) != 0; }),
          Do([] { PartyCliAcceptInvitation(PartyCliGetInvitation(true, 0)); }), UntilSize(3), Do([] {
              EXPECT_TRUE(FriendFindByName(u"Cleo Reed"));
              EXPECT_FALSE(FriendFindByName(u"Dora Reed"));
              s_dora->ComeBack();
          }),
          Until("she is remembered", [] { return FriendFindByName(u"Dora Reed") != nullptr; })});
}

TEST_F(PartyDeathTest, WhoeverLeadsNextIsNotLeftWaiting) {
    constexpr u32 RING_FIELD = 5;
    static constexpr u32 ENTER = 0, NOTICE = 1;
    static CTestPlayer* s_cleo;
    static u32 s_number;
    static constexpr auto notice = [] {
        return Find(FrameGetChild(GetGameView(), CONTROL_MISSION_STATUS), {0, NOTICE});
    };
    Play({Do([] {
              s_cleo = new CTestPlayer(GetRealm(), u"Cleo Reed", RING_FIELD);
              s_number = (*s_cleo)->number;
              s_cleo->Ask(PartyCmdActivate{});
              s_cleo->Ask(PartyCmdInvitePlayer{.playerNumber = GetRealmPlayer().number});
          }),
          Until("the invitation",
                [] {
                    return PartyCliGetPlayerCount((*s_cleo)->party->number) && Formation({JOIN}) &&
                           FrameIsShown(Formation({JOIN}));
                }),
          Do([] { PartyCliAcceptInvitation((*s_cleo)->party->number); }),
          Until("she reads that the leader chooses", [] { return notice() != 0; }), Do([] {
              EXPECT_TRUE(Roster({PLAYERS, s_number}));
              EXPECT_FALSE(FrameIsShown(Formation({ENTER})));
              delete s_cleo;  // whose connection breaks
          }),
          Until("she leads", [] { return PartyCliIsLeader() && !PartyCliIsActive(); }), Settle(), Do([] {
              EXPECT_FALSE(notice());
              EXPECT_TRUE(FrameIsShown(Formation({ENTER})) && FrameIsShown(Formation({LEAVE})));
              EXPECT_TRUE(Roster({PLAYERS, s_number})) << "he still belongs to it";
          }),
          Shot("PartyAbsent", CONTROL_PARTY_MAIN),
          Do([] { CompanionHire(GetRealmPlayer(), *GetRealm().world.FindPerson(10)); }), UntilSize(3), Do([] {
              const u32 own = CharCliAgentGetControlled();
              AvSetManualTarget(own);
              GmViewCyclePartyTarget(true);
              EXPECT_EQ(AvGetTarget(), GetRealmPlayer().companions[0].agentId) << "nobody can be targeted who is away";
              GmViewCyclePartyTarget(true);
              EXPECT_EQ(AvGetTarget(), own);
          })},
         {.mapId = RING_FIELD, .dims = {1024, 768}});
}

TEST_F(PartyDeathTest, NobodyLeavesWhoRestsOnTheWayIntoBattleWhileAFriendJoins) {
    constexpr u32 RING_FIELD = 5, ENTER = 0;
    static CTestPlayer* s_cleo;
    static Coord2f s_point;
    Play({Do([] {
              s_cleo = new CTestPlayer(GetRealm(), u"Cleo Reed", RING_FIELD);
              FrameSetFocus(Formation({MEMBERS, 2}));
              TypeText(u"Cleo Reed");
          }),
          Settle(), Click([] {
              return Formation({MEMBERS, 1});
          }),
          Do([] { EXPECT_EQ(FrameGetFocus(), 0u) << "whoever has invited by mouse walks on"; }),
          Until("she is invited", [] { return PartyCliGetInvitation(false, 0) != 0; }), Settle(), Do([] {
              s_point = GetMiddle(Formation({ENTER}));
              s_cleo->Ask(PartyCmdAcceptInvitation{.party = GetRealmPlayer().party->number});
          }),
          UntilSize(2), Settle(), Do([] {
              EXPECT_TRUE(FrameIsShown(Formation({LEAVE})));
              DragMouse(s_point, s_point);
              EXPECT_FALSE(TakeSent<PartyCmdLeave>());
          })},
         {.mapId = RING_FIELD, .dims = {1024, 768}});
}

TEST_F(PartyDeathTest, TheBoardListsSortsAndTakesRequests) {
    static constexpr auto post = [](u32 searchId, u32 type, u32 size) {
        ClientReceive(PartyMsgSearchEntry{PartyMsgSearchEntry::FIELDS[0], searchId, type, 0, 1, 200, size, 0,
                                          u"<b>No markup", u"Ida Reed", 1, 2, 7, searchId});
    };
    static constexpr auto entry = [](u32 type, u32 searchId) { return Search({PAGES, 0, 1, type, 1, searchId}); };
    static constexpr auto tellsOfRequest = [] {
        constexpr i32 CHILD_STATUS = 2;
        return FrameIsShown(FrameGetChild(FrameGetChild(FRAME_ROOT, FRAME_CHILD_TIP), CHILD_STATUS));
    };
    Play({Do([] {
              post(70, 1, 1);
              post(71, 1, 2);
              post(72, 0, 4);
              DialogShow(GetGameView(), DLG_PARTY_SEARCH, true);
              EXPECT_TRUE(FrameIsShown(Search({ASK})) && !FrameIsEnabled(Search({ASK})));  // type 0 is first: too large
              EXPECT_FALSE(FrameIsShown(Search({PAGES, 0, 1, 2})));
              ClientReceive(PartyMsgSearchRequest{.searchId = 71, .request = PARTY_SEARCH_REQUEST_FROM});
          }),
          Click([] { return entry(1, 71); }), Do([] {
              EXPECT_GT(GetMiddle(entry(1, 71)).y, GetMiddle(entry(1, 70)).y);
              EXPECT_TRUE(FrameIsEnabled(Search({ACCEPT})) && FrameIsShown(Search({DECLINE})));
              for (const u32 request : {PARTY_SEARCH_REQUEST_NONE, PARTY_SEARCH_REQUEST_FROM}) {
                  ClientReceive(PartyMsgSearchRequest{.searchId = 71, .request = request});
                  EXPECT_EQ(tellsOfRequest(), request == PARTY_SEARCH_REQUEST_FROM) << "the tip is open";
              }
              post(72, 3, 4);
              EXPECT_TRUE(!entry(0, 72) && entry(3, 72) && !FrameIsShown(Search({PAGES, 0, 1, 0})));
              ClientReceive(PartyMsgSearchGone{.searchId = 71});
              EXPECT_FALSE(FrameIsShown(Search({ACCEPT})));
              EXPECT_FALSE(FrameIsShown(Search({ASK}))) << "a press would ask another party";

              FrameSetFocus(Search({DESCRIPTION, 0}));
              TypeText(u"Boars");
              PressKey(KEY_ENTER);
              EXPECT_TRUE(TakeSent<PartyCmdSearchPost>());
          }),
          Until("the realm lists the party", PartyCliSearchGetOwnId), Do([] {
              EXPECT_TRUE(entry(1, PartyCliSearchGetOwnId()));
              EXPECT_EQ(std::u16string(PartyCliGetSearchEntry(PartyCliSearchGetOwnId())->description), u"Boars");
              CtlDropListSelect(Search({DESCRIPTION, 1}), 1);
              FrameNotify(Search({DESCRIPTION, 1}), CTL_DROPLIST_NOTIFY_SELECT, 1);
              EXPECT_FALSE(TakeSent<PartyCmdSearchPost>());  // only its type has changed
          }),
          Until("it moves", [] { return entry(2, PartyCliSearchGetOwnId()); }), Shot("PartySearch"),
          Click([] { return Search({LISTED}); }), Until("it is taken off", [] { return !PartyCliSearchGetOwnId(); })},
         {.dims = {1024, 768}});
}

TEST_F(PartyDeathTest, AHeroIsCommanded) {
    static constexpr auto commander = [](u32 child) { return Dialog(DLG_AGENT_COMMANDER + 1, {child}); };
    static constexpr auto hero = [] { return CharCliHeroFindByAgent(HeroAgent(2)); };
    static constexpr u32 GUARD = 1, TARGET = 8;
    Play({Do([] {
              for (const u32 heroId : {1, 2})
                  CompanionHire(GetRealmPlayer(), *GetRealm().world.FindHero(heroId));
          }),
          UntilSize(3), Settle(), Click([] { return HeroRow(2, 1); }), Do([] {
              EXPECT_EQ(FrameGetTitle(Dialog(DLG_AGENT_COMMANDER + 1))[0], u'2');
              AvSetManualTarget(GetRealmAgent(u"Boar").id);
          }),
          Click([] { return commander(GUARD); }), Until("he guards", [] { return hero()->aiMode == GUARD; }),
          Click([] { return commander(TARGET); }),
          Until("he attacks", [] { return hero()->lockedTarget == GetRealmAgent(u"Boar").id; }),
          Click([] { return commander(TARGET); }), Until("he is called back", [] { return !hero()->lockedTarget; }),
          Do([] { CompanionDismiss(GetRealmPlayer(), HeroAgent(1)); }), UntilSize(2), Do([] {
              EXPECT_EQ(FrameGetTitle(Dialog(DLG_AGENT_COMMANDER + 1))[0], u'1');
              EXPECT_TRUE(CtlBtnIsChecked(HeroRow(2, 1)));
              DialogCloseAll(GetGameView(), false);
              EXPECT_FALSE(CtlBtnIsChecked(HeroRow(2, 1)));
          })},
         {.mapId = 1, .dims = {1024, 768}});
}

TEST_F(PartyDeathTest, AnAllyBecomesAPetThatGetsItsModeBack) {
    static constexpr u32 PET = 5001, GUARD = 1;
    const auto attack = Do([] { ClickOn(Dialog(DLG_PET_COMMANDER_PLAYER, {0})); }, 0);
    Play({Do([] {
              ClientReceive(PartyMsgTeamAgent{.party = PartyCliGetPartyId(), .agentId = PET, .isMember = 1});
              EXPECT_FALSE(FrameIsShown(Roster({ALLIES, PET, 1})));
              ClientReceive(CharMsgPet{.agentId = PET, .owner = CharCliAgentGetControlled(), .aiMode = GUARD});
              EXPECT_FALSE(Roster({ALLIES, PET}));
              AvSetManualTarget(GetRealmAgent(u"Boar").id);
          }),
          Settle(), Click([] {
              return Roster({PETS, PET, 1});
          }),
          attack, attack, Do([] {
              EXPECT_TRUE(CtlBtnIsChecked(Roster({PETS, PET, 1})));
              EXPECT_EQ(TakeSent<CharAskHeroTarget>().value().targetAgent, GetRealmAgent(u"Boar").id);
              EXPECT_EQ(TakeSent<CharAskHeroAiMode>().value().mode, CHAR_AI_MODE_AGGRESSIVE);
              EXPECT_EQ(TakeSent<CharAskHeroTarget>().value().targetAgent, 0u);
              EXPECT_EQ(TakeSent<CharAskHeroAiMode>().value().mode, GUARD);
              ClientReceive(CharMsgPetGone{.agentId = PET});
              EXPECT_FALSE(Dialog(DLG_PET_COMMANDER_PLAYER));
          })},
         {.mapId = 1, .dims = {1024, 768}});
}

// What the realm says of a pet may come after the next order.
TEST_F(PartyDeathTest, APetsWindowKnowsItsModeWhenTheFoeFallsAndWhenOrdersFollowFast) {
    static constexpr u32 PET = 5001, GUARD = 1, AVOID = 2;
    static constexpr auto press = [](u32 mode) { ClickOn(Dialog(DLG_PET_COMMANDER_PLAYER, {mode})); };
    static constexpr auto isAsked = [](u32 mode) {
        const std::optional<CharAskHeroAiMode> ask = TakeSent<CharAskHeroAiMode>();
        return ask && ask->mode == mode;
    };
    static constexpr auto say = [](u32 mode, u32 target) {
        ClientReceive(CharMsgOrder{.agentId = PET, .aiMode = mode, .lockedTarget = target});
    };
    static u32 s_boar;
    Play({Do([] {
              ClientReceive(PartyMsgTeamAgent{.party = PartyCliGetPartyId(), .agentId = PET, .isMember = 1});
              ClientReceive(CharMsgPet{.agentId = PET, .owner = CharCliAgentGetControlled(), .aiMode = AVOID});
              AvSetManualTarget(s_boar = GetRealmAgent(u"Boar").id);
          }),
          Settle(), Click([] {
              return Roster({PETS, PET, 1});
          }),
          Do([] {
              press(CHAR_AI_MODE_AGGRESSIVE);
              EXPECT_TRUE(isAsked(CHAR_AI_MODE_AGGRESSIVE));
              say(CHAR_AI_MODE_AGGRESSIVE, s_boar);
              say(CHAR_AI_MODE_AGGRESSIVE, 0);  // the boar has fallen
              EXPECT_TRUE(isAsked(AVOID)) << "it goes on fighting, and the window shows that it doesn't";
              say(AVOID, 0);

              press(CHAR_AI_MODE_AGGRESSIVE);
              press(GUARD);
              say(CHAR_AI_MODE_AGGRESSIVE, s_boar);
              say(GUARD, 0);
              EXPECT_TRUE(isAsked(CHAR_AI_MODE_AGGRESSIVE) && isAsked(GUARD));
              press(CHAR_AI_MODE_AGGRESSIVE);
              press(CHAR_AI_MODE_AGGRESSIVE);
              EXPECT_TRUE(isAsked(CHAR_AI_MODE_AGGRESSIVE));
              EXPECT_TRUE(isAsked(GUARD)) << "the window has lost its mode";
          })},
         {.mapId = 1, .dims = {1024, 768}});
}

// Somebody falls, and the realm says so before it hears of the player's next order.
TEST_F(PartyDeathTest, APetFightsWhomItsPlayerHasNamedAndThenHasItsModeBack) {
    static constexpr u32 JORY = 4, AVOID = 2;
    static constexpr auto button = [](u32 mode) { return Dialog(DLG_PET_COMMANDER_HERO, {mode}); };
    static constexpr auto pet = []() -> Agent& { return GetRealmAgent(u"Biscuit"); };
    static constexpr auto fights = [](u32 foe) {
        return pet().lockedTarget == foe && pet().aiMode == (foe ? u32{CHAR_AI_MODE_AGGRESSIVE} : AVOID);
    };
    static constexpr auto sendAgainst = [](u32 foe, u32 fallen) {
        if (Agent* const agent = pet().zone->Find(fallen)) FightHurt(*agent, *agent, 10'000, 0);
        MindsStep(*pet().zone, 0);
        AvSetManualTarget(foe);
        ClickOn(button(CHAR_AI_MODE_AGGRESSIVE));
    };
    static u32 s_boar, s_sow, s_hound, s_young;
    const auto isCalm = Until("it has its mode back", [] { return fights(0); });
    Play({Do([] {
              CompanionHire(GetRealmPlayer(), *GetRealm().world.FindHero(JORY));
              s_boar = GetRealmAgent(u"Boar").id;
              s_sow = GetRealmAgent(u"Sow").id;
              s_hound = GetRealmAgent(u"Hound").id;
              s_young = GetRealmAgent(u"YoungBoar").id;
          }),
          UntilSize(2),
          Settle(),
          Click([] {
              return Roster({PETS, pet().id, 1});
          }),
          Settle(),
          Click([] { return button(AVOID); }),
          isCalm,
          Settle(),
          Do([] { sendAgainst(s_boar, 0); }),
          Until("it has its first foe", [] { return fights(s_boar); }),
          Settle(),
          Do([] { sendAgainst(s_sow, s_boar); }),
          Settle(),
          Do([] { EXPECT_TRUE(fights(s_sow)) << "it stands still before its next foe"; }),
          Do([] { sendAgainst(s_hound, s_hound); }),
          Settle(),
          isCalm,
          Settle(),
          Do([] { sendAgainst(s_young, s_young); }),
          Settle(),
          isCalm,
          Settle(),
          Do([] { sendAgainst(s_sow, 0); }),
          Until("it fights again", [] { return fights(s_sow); }),
          Settle(),
          Do([] { sendAgainst(CharCliAgentGetControlled(), 0); }),  // no foe
          Settle(),
          isCalm},
         {.mapId = 1, .dims = {1024, 768}});
}

TEST_F(PartyDeathTest, ACallShowsAnArrowThatTargets) {
    static constexpr auto arrow = [] { return Roster({PLAYERS, 60, 2}); };
    static constexpr auto call = [](u32 target) {
        ClientReceive(
            PartyMsgPlayer{.party = PartyCliGetPartyId(), .playerNumber = 60, .calledTarget = target, .flags = 1});
    };
    Play({Do([] { call(GetRealmAgent(u"Boar").id); }), Settle(), Click(arrow), Do([] {
              EXPECT_EQ(AvGetTarget(), GetRealmAgent(u"Boar").id);
              EXPECT_LT(GetMiddle(arrow()).x, FrameGetBounds(Roster({PLAYERS})).left);
              call(0);
              EXPECT_FALSE(FrameIsShown(arrow()));
          })},
         {.mapId = 1, .dims = {1024, 768}});
}

TEST_F(PartyDeathTest, AnObserverSwitchesBetweenTeams) {
    Play({Do([] {
              for (const u32 party : {7, 8}) {
                  MissionMsgParty team{};
                  team.party = team.teamToken = party;
                  team.colorId = party - 6;
                  StrCopy(team.codedName, HudNumberText(party), arrsize(team.codedName));
                  ClientReceive(team);
                  ReceiveStranger(party);
              }
              PrefSetFlag(PREF_FLAG_OBSERVER_PARTIES, true);
              ClientReceive(MissionMsgPlayer{
                  .playerNumber = MissionCliGetPlayerId(), .flags = MISSION_PLAYER_OBSERVER, .serverTime = 0});
              ClientReceive(PartyMsgDataReady{});
          }),
          Settle(), Click([] {
              return Find(Window(), {2, 0, 8 + 1});
          }),
          UntilTitle(Window, u"8"), Settle(), Click([] {
              return Find(Window(), {2, 0, 0});
          }),
          Do([] {
              EXPECT_TRUE(Find(Window(), {2, 1, PLAYERS, 8}));
              EXPECT_TRUE(Find(GetGameView(), {CONTROL_PARTY_SPAWNED, 2, 1, PLAYERS, 8}));
          })},
         {.mapId = 1, .dims = {1024, 768}});
}

TEST_F(PartyDeathTest, TheBattleGuideSortsAndAsksForAName) {
    enum : u32 { BTN_JOIN = 0, NAME = 4, LIST = 5 };
    static constexpr auto guide = [](u32 child) { return Dialog(DLG_PARTY_BATTLE, {child}); };
    static constexpr auto offer = [](u32 type) {
        PartyMsgBattle battle{};
        battle.battleId = 100 + type;
        battle.type = type;
        ClientReceive(battle);
    };
    Play({Do([] {
              for (const u32 type : {3, 8, 0, 7})
                  offer(type);
              ClientReceive(
                  PartyMsgOwn{.party = PartyCliGetPartyId(), .isLeader = 1, .isActive = 1, .mode = 0, .entering = 0});
              ASSERT_TRUE(guide(LIST));
              std::vector<i32> listed;
              for (const FrameId id : CtlFrameListGetItems(guide(LIST)))
                  listed.push_back(FrameGetChildCode(id));
              EXPECT_EQ(listed, (std::vector<i32>{107, 100, 103}));
              CtlFrameListSelect(guide(LIST), 107);
              EXPECT_FALSE(FrameIsEnabled(guide(BTN_JOIN)));  // its tournament is unknown
          }),
          Click([] { return Find(guide(LIST), {103}); }), Do([] {
              EXPECT_FALSE(FrameIsEnabled(guide(BTN_JOIN)));
              TypeText(u"Ida");
              PressKey(KEY_ESCAPE);
              EXPECT_NE(FrameGetFocus(), guide(NAME));
              EXPECT_TRUE(guide(NAME)) << "only the next Escape is for the window";
              FrameSetFocus(guide(BTN_JOIN));
              offer(1);
              EXPECT_EQ(FrameGetFocus(), guide(BTN_JOIN));  // a new list doesn't take the keyboard
              DialogShow(GetGameView(), DLG_PARTY_BATTLE, false);
              DialogShow(GetGameView(), DLG_PARTY_BATTLE, true);
          }),
          Click([] { return guide(BTN_JOIN); }), Do([] {
              const auto sent = TakeSent<PartyCmdJoinBattle>();
              EXPECT_TRUE(sent && sent->battleId == 103 && std::u16string_view(sent->text) == u"Ida");
              EXPECT_FALSE(Dialog(DLG_PARTY_BATTLE));
          })},
         {.dims = {1024, 768}});
}

// With a match for whoever leads the party, as the player does.
static constexpr u32 CUP = 7;
static void OpenCup() {
    PartyMsgBattle battle{};
    battle.battleId = 5;
    battle.tournamentId = CUP;
    ClientReceive(battle);
    ClientReceive(PartyMsgOwn{.party = PartyCliGetPartyId(), .isLeader = 1, .isActive = 1, .mode = 0, .entering = 0});
}

TEST_F(PartyDeathTest, ACallToTheCupIsAnsweredOnce) {
    Play({Do([] {
             OpenCup();
             for (u32 clicks = 0; clicks < 2; ++clicks)
                 FrameBroadcastMsg(UI_MSG_BATTLE_JOIN, &CUP);
             EXPECT_TRUE(TakeSent<PartyCmdJoinBattle>());
             EXPECT_FALSE(Find(GetGameView(), {CONTROL_ENTER_REFUSED}));
         })},
         {.dims = {1024, 768}});
}

TEST_F(PartyDeathTest, TheBattleGuideClosesWhenTheOldLeaderIsBack) {
    Play({Do([] {
              OpenCup();
              EXPECT_TRUE(Dialog(DLG_PARTY_BATTLE));
              ClientReceive(
                  PartyMsgOwn{.party = PartyCliGetPartyId(), .isLeader = 0, .isActive = 0, .mode = 0, .entering = 0});
          }),
          Do([] { EXPECT_FALSE(Dialog(DLG_PARTY_BATTLE)); })},
         {.dims = {1024, 768}});
}

TEST_F(PartyDeathTest, ACallToTheCupStandsBeforeOpenWindows) {
    constexpr u32 REDIRECT = 2, JOIN = 0;
    Play({Do([] {
              OpenCup();
              DialogShow(GetGameView(), DLG_INVENTORY, true);
          }),
          Do([] {
              constexpr u32 CAN_JOIN = 1;
              FrameSetPosition(DialogGetFrame(GetGameView(), DLG_INVENTORY), {460, 200});
              MissionMsgRedirect call{.codedText = {}, .word = 0, .tournamentId = CUP, .seconds = 9, .flags = CAN_JOIN};
              CText(TEXT_EMPTY).CopyTo(call.codedText);
              ClientReceive(call);
          }),
          Settle(), Click([] {
              return Find(GetGameView(), {CONTROL_MISSION_STATUS, 0, REDIRECT, JOIN});
          }),
          Do([] { EXPECT_TRUE(TakeSent<PartyCmdJoinBattle>()); })},
         {.dims = {1024, 768}});
}

TEST_F(PartyDeathTest, AHeroStaysInHisWindowsWhenHeGoesIntoAnotherPartyWithHer) {
    static FrameId s_rosterId;
    static const auto getSelected = [] {
        u32 agentId = 0;
        FrameSendMsg(s_rosterId, POSSE_ROSTER_MSG_GET_SELECTED, {}, &agentId);
        return agentId;
    };
    Play({Do([] { CharCliHeroAdd(2); }), Until("the hero", [] { return GmHeroCommanderFind(2) && HeroAgent(2); }),
          Do([] {
              GmViewToggleHeroCommander(0);
              s_rosterId = FrameCreate(GetGameView(), FRAME_STYLE_POPUP, 0x7000, GmPosseRosterProc);
              FrameSendMsg(s_rosterId, POSSE_ROSTER_MSG_SELECT, HeroAgent(2));
              GetRealmPlayer().party->number += 50;
          }),
          Until("the other party", [] { return PartyCliGetPartyId() == GetRealmPlayer().party->number; }), Do([] {
              EXPECT_TRUE(Dialog(DLG_AGENT_COMMANDER));
              EXPECT_EQ(getSelected(), HeroAgent(2));
          })});
}

}  // namespace
