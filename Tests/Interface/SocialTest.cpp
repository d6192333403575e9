#include "Frame/Controls/CtlEdit.h"
#include "Frame/Controls/CtlPage.h"
#include "Frame/Controls/CtlView.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Game/Char/CharCliAction.h"
#include "Game/Friend/Friend.h"
#include "Game/Guild/GuildCli.h"
#include "Game/Guild/GuildWire.h"
#include "Game/Item/ItemInventory.h"
#include "Game/RealmPlay.h"
#include "Game/Trade/TradeCli.h"
#include "Game/Trade/TradeWire.h"
#include "Game/UiMsg.h"
#include "GameView/GmViewInternal.h"
#include "Interface/Hands.h"
#include "Interface/InGame.h"
#include "Net/AuthWire.h"
#include "Net/NetCli.h"
#include "Net/NetLogin.h"
#include "Realm/Game/Items.h"
#include "Text/ConstSkill.h"
#include "Ui/Controls/UiCtlDropMenu.h"
#include "Windows/Friend/Person.h"
#include "Windows/Guild/GuildUiInternal.h"
#include "Windows/Help/HelpGuide.h"
#include "Windows/Hud/GmCharAction.h"
#include "Windows/Inventory/InvInternal.h"
#include "Windows/Item/GmCtlItemImage.h"
#include "Windows/Item/GmGold.h"
#include "Windows/Item/GmItemSplit.h"
#include "Windows/Item/GmTradeCart.h"
#include "Windows/Trade/GmTrade.h"

// Friends, help, trade and guild, against the realm.

namespace {

using SocialDeathTest = InGameDeathTest;

constexpr char16_t CORIN[] = u"Corin Reedcutter", EDDA[] = u"Edda Larkspur";
constexpr CInGame::Options LARGE{.dims = {1024, 768}};

// By child codes; a view counts as its page. 0: it isn't there.
FrameId Find(FrameId id, std::initializer_list<u32> path) {
    for (const u32 code : path) {
        if (id && FrameHasClass(id, CtlViewProc)) id = CtlViewGetPage(id);
        if (id) id = FrameGetChild(id, static_cast<i32>(code));
    }
    return id;
}
FrameId In(u32 dialog, std::initializer_list<u32> path = {}) {
    return Find(DialogGetFrame(GetGameView(), dialog), path);
}
std::vector<u32> GetCodes(FrameId listId) {
    std::vector<u32> codes;
    for (FrameId id = FrameGetRelative(listId, FRAME_REL_CHILD_FIRST); id;
         id = FrameGetRelative(listId, FRAME_REL_CHILD_NEXT, id))
        codes.push_back(static_cast<u32>(FrameGetChildCode(id)));
    return codes;
}
GameStep Open(u32 dialog) {
    return Do([dialog] { DialogShow(GetGameView(), dialog, true); });
}
void Enter(FrameId editId, std::u16string_view text) {
    FrameSetFocus(editId);
    TypeText(text);
    TypeKey(KEY_ENTER, u'\r');
}
void SayYes(FrameId boxId) {
    ASSERT_TRUE(boxId);
    CtlBtnClick(FrameGetChild(boxId, DLG_MSG_CHILD_BTN_6));
}

u32 s_lines;
void CountChatLines() {
    const FrameId earId = FrameCreate(FRAME_ROOT, FRAME_STYLE_HIDDEN, 77, [](const FrameHdr* hdr, const void*, void*) {
        s_lines += hdr->msgId == UI_MSG_CHAT_TEXT;
        return 0u;
    });
    FrameSubscribeMsg(earId, UI_MSG_CHAT_TEXT);
}

CTestPlayer* s_other;  // he plays without a client
GameStep Arrive(const char16_t* name) {
    return Do([name] { s_other = new CTestPlayer(GetRealm(), name, 0); });
}
GameStep Depart() {
    return Do([] { delete std::exchange(s_other, nullptr); });
}

// ---- Friends ----
enum EGroup : u32 { ONLINE = 2, OFFLINE, IGNORED };
constexpr u32 GROUP_BOX = 1, GROUP_LIST = 3, GROUP_HEADER = 4, GROUP_RENAME = 5;
FrameId InGroup(u32 group, u32 child) {
    return In(DLG_FRIENDS, {0, group, child});
}
void ChooseForFirst(u32 group, u32 action) {
    const FrameId listId = InGroup(group, GROUP_LIST);
    FrameNotify(Find(listId, {GetCodes(listId)[0], 0}), CHAR_ACTION_NOTIFY_CHOSEN, action);
}

// ---- The trade ----
FrameId InTrade(EGmTradeChild child) {
    return In(DLG_TRADE, {static_cast<u32>(child)});
}
GameStep WhenEnabled(EGmTradeChild child) {
    return Until("the trade goes on", [child] { return InTrade(child) && FrameIsEnabled(InTrade(child)); });
}
GameStep Click(EGmTradeChild child) {
    return Do([child] { ClickOn(InTrade(child)); });
}
GameStep OtherAsks() {
    return Do([] { s_other->Ask(CharAskTrade{.agentId = GetRealmPlayer().agent->id}); });
}
u32 CountOwn(const char16_t* key) {
    return GetRealmPlayer().sheet.inventory.Count(*GetRealm().world.FindItem(key));
}
u32 FindOwn(const char16_t* key) {
    Inventory& inventory = GetRealmPlayer().sheet.inventory;
    for (const Place& place : inventory.GetPlaces())
        if (const Item* const item = inventory.At(place).get(); item && item->kind.key == key) return item->id;
    return 0;
}
void OfferOne(u32 itemId) {
    const GmItemCount chosen{itemId, 1};
    const FrameId cartId = InTrade(TRADE_CHILD_PLAYER_CART);
    FrameSendMsg(cartId, GM_TRADE_CART_MSG_ADD, &chosen);
    FrameNotify(cartId, GM_TRADE_CART_NOTIFY_ADDED, &chosen);
}
GameStep PutIntoCart(const char16_t* key) {
    return Do([key] { OfferOne(FindOwn(key)); });
}

// ---- The guild ----
enum EPage : u32 { ROSTER, NEWS, INVITATIONS, ALLIANCE };
constexpr u32 CATEGORY_EDITOR = 1, CATEGORY_ROWS = 2;
FrameId InPage(u32 page, std::initializer_list<u32> path) {
    return Find(In(DLG_GUILD, {0, 3, page}), path);
}
GameStep Turn(i32 page) {
    return Do([page] { ClickOn(FrameGetChild(In(DLG_GUILD, {0, 3}), ~page)); });
}
std::vector<std::u16string> GetNames(u32 rank) {
    std::vector<std::u16string> names;
    for (const u32 memberId : GetCodes(InPage(ROSTER, {0, rank, CATEGORY_ROWS})))
        names.push_back(GuildCliGetMember(memberId)->characterName);
    return names;
}
FrameId GetFirstRow(u32 rank) {
    const FrameId listId = InPage(ROSTER, {0, rank, CATEGORY_ROWS});
    return Find(listId, {GetCodes(listId)[0]});
}

}  // namespace

TEST_F(SocialDeathTest, FriendsAreAddedRenamedAndIgnored) {
    constexpr u32 IGNORE = 3, STOP_IGNORING = 4, RENAME = 5, NEW_NAME = 5;
    Play({Open(DLG_FRIENDS), Do([] {
              EXPECT_FALSE(FrameIsShown(In(DLG_FRIENDS, {0, OFFLINE})));
              CountChatLines();
              Enter(InGroup(ONLINE, GROUP_BOX), u"nobody");
              EXPECT_FALSE(FrameIsEnabled(InGroup(ONLINE, GROUP_BOX)));
          }),
          Until("the refusal", [] { return FrameIsEnabled(InGroup(ONLINE, GROUP_BOX)); }), Do([] {
              EXPECT_EQ(CtlEditGetTextLength(InGroup(ONLINE, GROUP_BOX)), 6u);
              EXPECT_GT(s_lines, 0u);
              CtlEditSetText(InGroup(ONLINE, GROUP_BOX), u"");
              Enter(InGroup(ONLINE, GROUP_BOX), u"edda larkspur");
          }),
          Until("the first friend", [] { return FriendFindByName(EDDA); }),
          Do([] { Enter(InGroup(ONLINE, GROUP_BOX), CORIN); }),
          Until("the second", [] { return FriendFindByName(CORIN); }), Do([] {
              EXPECT_EQ(GetCodes(InGroup(OFFLINE, GROUP_LIST)), (std::vector<u32>{1, 0}));
              ChooseForFirst(OFFLINE, RENAME);
          }),
          Shot("Friends"), Do([] { Enter(Find(InGroup(OFFLINE, GROUP_RENAME), {NEW_NAME}), u"Reedy"); }),
          Until("the new name", [] { return !InGroup(OFFLINE, GROUP_RENAME); }), Do([] {
              EXPECT_EQ(GetCodes(InGroup(OFFLINE, GROUP_LIST)), (std::vector<u32>{0, 1}));
              ChooseForFirst(OFFLINE, IGNORE);
          }),
          Until("she is ignored", [] { return GetCodes(InGroup(IGNORED, GROUP_LIST)).size() == 1; }),
          Do([] { ChooseForFirst(IGNORED, STOP_IGNORING); }),
          Until("she is gone", [] { return GetCodes(InGroup(IGNORED, GROUP_LIST)).empty(); }), Do([] {
              ClickOn(InGroup(ONLINE, GROUP_HEADER));
              DialogShow(GetGameView(), DLG_FRIENDS, false);
          }),
          Open(DLG_FRIENDS), Do([] { EXPECT_FALSE(FrameIsShown(InGroup(ONLINE, GROUP_BOX))); })},
         LARGE);
}

TEST_F(SocialDeathTest, FriendsAreShownWithTheTownInWhichTheyPlay) {
    static CTestLogin* s_login;
    Play({Arrive(CORIN), Open(DLG_FRIENDS), Do([] { Enter(InGroup(ONLINE, GROUP_BOX), CORIN); }),
          Until("he is a friend", [] { return FriendFindByName(CORIN); }), Do([] {
              s_login = new CTestLogin(GetRealm(), *s_other->GetAccount());
              s_login->Ask(AuthFriendStatus{.status = FRIEND_STATUS_ONLINE});
          }),
          Until("he is online", [] { return FriendFindByName(CORIN)->status == FRIEND_STATUS_ONLINE; }),
          Shot("FriendInTown")},
         LARGE);
}

TEST_F(SocialDeathTest, AFriendWhoComesOnlineIsStillBeingRenamed) {
    constexpr u32 RENAME = 5, NEW_NAME = 5;
    static CTestLogin* s_login;
    Play({Arrive(CORIN), Open(DLG_FRIENDS), Do([] { Enter(InGroup(ONLINE, GROUP_BOX), CORIN); }),
          Until("he is a friend", [] { return FriendFindByName(CORIN); }), Do([] {
              ChooseForFirst(OFFLINE, RENAME);
              TypeText(u"Ree");
          }),
          Do([] {
              EXPECT_TRUE(FrameIsVisible(InGroup(OFFLINE, GROUP_RENAME)));
              s_login = new CTestLogin(GetRealm(), *s_other->GetAccount());
              s_login->Ask(AuthFriendStatus{.status = FRIEND_STATUS_ONLINE});
          }),
          Until("he is online", [] { return FriendFindByName(CORIN)->status == FRIEND_STATUS_ONLINE; }), Do([] {
              EXPECT_TRUE(FrameIsVisible(InGroup(OFFLINE, GROUP_RENAME))) << "the dialog has vanished with its group";
              PressKey('K');
              EXPECT_FALSE(In(DLG_DECK_BUILDER)) << "what he types goes to the game";
              TypeText(u"dy");
              EXPECT_EQ(CtlEditGetTextLength(Find(InGroup(OFFLINE, GROUP_RENAME), {NEW_NAME})), 5u);
              FrameDestroy(InGroup(OFFLINE, GROUP_RENAME));
          }),
          Do([] {
              EXPECT_FALSE(FrameIsShown(In(DLG_FRIENDS, {0, OFFLINE})));
              ChooseForFirst(ONLINE, RENAME);
          }),
          Do([] { DialogShow(GetGameView(), DLG_FRIENDS, false); })},
         LARGE);
}

TEST_F(SocialDeathTest, HelpListsWhatWasMetAndNewsOfOnePersonMerge) {
    constexpr u32 MISSIONS_GROUP = 2, SKILLS_GROUP = 3, OWN_GROUP = 4;
    static constexpr auto count = [](u32 group) { return GetCodes(In(DLG_HELP_GUIDE, {3, 1, group, 1})).size(); };
    Play({Open(DLG_HELP_GUIDE), Do([] {
              EXPECT_EQ(count(MISSIONS_GROUP), 1u);
              EXPECT_GT(count(OWN_GROUP), 1u);
              HelpGuideAddRecentSkill(GetRealmPlayer().sheet.build.bar[0]);
              EXPECT_FALSE(FrameIsShown(In(DLG_HELP_GUIDE, {3, 1, SKILLS_GROUP})));
              for (u32 skill = 0; skill <= SKILLS; ++skill)
                  HelpGuideAddRecentSkill(skill);
              EXPECT_EQ(count(SKILLS_GROUP), 10u);
              for (const u32 map : {1u, 0u, 1u})
                  HelpGuideAddRecentMission(map, map);
              EXPECT_EQ(count(MISSIONS_GROUP), 2u);
          }),
          Shot("Help"), Do([] {
              CountChatLines();
              PersonNotifyFriendOnline(u"Reedy", CORIN);
              PersonUpdate(1.5f);
              PersonNotifyGuildMemberOnline(CORIN, u"CORIN REEDCUTTER");
              PersonNotifyFriendOffline(u"Reedy", CORIN);
              EXPECT_EQ(s_lines, 0u);
              PersonUpdate(0.5f);
              EXPECT_EQ(s_lines, 1u);
              PersonUpdate(2);
              EXPECT_EQ(s_lines, 2u);
              PersonNotifyFriendOffline(u"Anna", u"Anna Of The Tarn");
              PersonUpdate(2);
              EXPECT_EQ(s_lines, 2u) << "a party says itself who of it is gone";
          })},
         LARGE);
}

TEST_F(SocialDeathTest, ATradeIsDeclinedThenChangedAndMade) {
    Play(
        {Arrive(CORIN), OtherAsks(), WhenEnabled(TRADE_CHILD_DECLINE), Shot("TradePrompt"), Click(TRADE_CHILD_DECLINE),
         Until("it closes", [] { return !In(DLG_TRADE); }), OtherAsks(), WhenEnabled(TRADE_CHILD_VIEW), Do([] {}),
         Click(TRADE_CHILD_VIEW), PutIntoCart(u"Axe"), WhenEnabled(TRADE_CHILD_MODIFY), PutIntoCart(u"Shield"),
         WhenEnabled(TRADE_CHILD_MODIFY), Do([] {
             constexpr i32 CHILD_PLATINUM = 1;
             const FrameId goldId = InTrade(TRADE_CHILD_PLAYER_GOLD);
             FrameSetFocus(FrameGetChild(goldId, CHILD_PLATINUM));
             FrameSendMsg(goldId, GM_GOLD_EDIT_MSG_SET_VALUE, 20);
             TypeText(u"9999");  // more than she has
             u32 offered = 0;
             FrameSendMsg(goldId, GM_GOLD_EDIT_MSG_GET_VALUE, {}, &offered);
             EXPECT_EQ(offered, 20u);
             FrameSendMsg(goldId, GM_GOLD_EDIT_MSG_SET_VALUE, 250);
         }),
         Shot("TradeOffer"), Do([] { ClickOn(InTrade(TRADE_CHILD_MODIFY)); }), WhenEnabled(TRADE_CHILD_MODIFY), Do([] {
             ClickAgainOn(InTrade(TRADE_CHILD_MODIFY));  // doesn't take the offer back
             EXPECT_FALSE(FrameIsEnabled(InTrade(TRADE_CHILD_ACCEPT)));
             s_other->Ask(TradeCmdAddItem{.itemId = s_other->GetItemId(u"Iron"), .count = 7});
             s_other->Ask(TradeCmdSubmit{.gold = 40});
         }),
         WhenEnabled(TRADE_CHILD_ACCEPT), Shot("TradeBoth"), Click(TRADE_CHILD_ACCEPT), WhenEnabled(TRADE_CHILD_MODIFY),
         // What leaves her bags leaves the offer, which is taken back for that.
         Do([] {
             ItemsConsume(GetRealmPlayer(), {GetRealm().world.FindItem(u"Shield"), 1});
         }),
         Until("the shield is out", [] { return TradeCliGetPlayerOffer().items.size() == 1; }),
         WhenEnabled(TRADE_CHILD_PLAYER_GOLD), Click(TRADE_CHILD_MODIFY), WhenEnabled(TRADE_CHILD_ACCEPT), Do([] {
             s_other->Ask(TradeCmdRevoke{});
             s_other->Ask(TradeCmdSubmit{.gold = 4});
         }),
         Until("the warning", [] { return FrameIsShown(InTrade(TRADE_CHILD_WARN_MODIFIED)); }), Do([] {
             CInGame::Get().sent.clear();
             ClickOn(InTrade(TRADE_CHILD_ACCEPT));
             EXPECT_FALSE(TakeSent<TradeCmdAccept>()) << "the click had set out for the other offer";
         }),
         Shot("TradeChanged"), Do([] {}, 45),
         Do(
             [] {
                 s_other->Pass(1.5f);
                 s_other->Ask(TradeCmdAccept{});
                 ClickOn(InTrade(TRADE_CHILD_ACCEPT));
                 ClickAgainOn(InTrade(TRADE_CHILD_ACCEPT));
                 EXPECT_FALSE(TakeSent<TradeCmdAccept>()) << "first she sees the other offer";
                 EXPECT_FALSE(FrameIsShown(InTrade(TRADE_CHILD_WARN_MODIFIED)));
             },
             45),
         Click(TRADE_CHILD_ACCEPT), Until("the gold moves", [] { return ItemCliGetGold() == 1250 - 250 + 4; }), Do([] {
             EXPECT_FALSE(In(DLG_TRADE));
             EXPECT_EQ(CountOwn(u"Iron"), 27u);
             EXPECT_EQ(CountOwn(u"Axe"), 0u);
             EXPECT_EQ(s_other->Count(u"Axe"), 2u);
             EXPECT_EQ(FriendFindByName(CORIN)->category, FRIEND_CATEGORY_TRADE);
         }),
         Shot("TradeDone"), OtherAsks(), WhenEnabled(TRADE_CHILD_VIEW), Depart(),
         Until("it closes with his leaving", [] { return !In(DLG_TRADE); })},
        LARGE);
}

TEST_F(SocialDeathTest, WhoHasLookedAtAChangedOfferAcceptsItAtOnce) {
    static const auto change = [](u32 gold) {
        return Do(
            [gold] {
                s_other->Ask(TradeCmdRevoke{});
                s_other->Ask(TradeCmdSubmit{.gold = gold});
                s_other->Pass(1.5f);
            },
            15);
    };
    static const auto accepts = [] {
        ClickOn(InTrade(TRADE_CHILD_ACCEPT));
        return TakeSent<TradeCmdAccept>().has_value();
    };
    static const auto look = [] { PointAt(GetMiddle(InTrade(TRADE_CHILD_PARTNER_CART))); };
    Play({Arrive(CORIN),
          OtherAsks(),
          WhenEnabled(TRADE_CHILD_VIEW),
          Do([] { CtlBtnClick(InTrade(TRADE_CHILD_VIEW)); }),
          Click(TRADE_CHILD_MODIFY),
          Do([] { s_other->Ask(TradeCmdSubmit{.gold = 9}); }),
          WhenEnabled(TRADE_CHILD_ACCEPT),
          Do([] {}, 15),
          Do([] { EXPECT_TRUE(accepts()) << "nothing has changed"; }),
          WhenEnabled(TRADE_CHILD_MODIFY),
          change(8),
          change(7),
          Do(look),
          Do([] { EXPECT_TRUE(accepts()) << "she has looked"; }),
          WhenEnabled(TRADE_CHILD_MODIFY),
          Do(look),
          change(6),
          Do([] { EXPECT_TRUE(accepts()) << "she was looking all the time"; }),
          WhenEnabled(TRADE_CHILD_MODIFY),
          change(5),
          Do([] { EXPECT_FALSE(accepts()); }, 15),
          change(4),
          Do([] { EXPECT_FALSE(accepts()); }, 3),
          Do([] { EXPECT_FALSE(accepts()) << "she only clicks on"; }, 3),
          Do([] { EXPECT_FALSE(accepts()) << "she only clicks on"; }, 33),
          Do([] { EXPECT_TRUE(accepts()); }),
          Depart()},
         {.dims = {800, 600}});
}

TEST_F(SocialDeathTest, ALateAnswerLeavesTheOfferAsItIsAndTheWayOutOpen) {
    static const auto getShown = [](i32 slot) {
        return GmCtlItemGetItem(FrameGetChild(InTrade(TRADE_CHILD_PLAYER_CART), GM_TRADE_CART_CHILD_SLOTS + slot));
    };
    Play({Arrive(CORIN), OtherAsks(), WhenEnabled(TRADE_CHILD_VIEW), Do([] { CtlBtnClick(InTrade(TRADE_CHILD_VIEW)); }),
          PutIntoCart(u"Axe"), WhenEnabled(TRADE_CHILD_MODIFY), Do([] {
              const u32 capId = FindOwn(u"LeatherHead");
              CharCliEquipItem(capId);
              OfferOne(capId);
              EXPECT_EQ(getShown(1), capId);
          }),
          WhenEnabled(TRADE_CHILD_MODIFY), Do([] {
              EXPECT_EQ(getShown(0), FindOwn(u"Axe"));
              EXPECT_EQ(getShown(1), 0u);
              OfferOne(FindOwn(u"Shield"));
              FrameClose(In(DLG_TRADE));
          }),
          Until("it closes once that is answered", [] { return !In(DLG_TRADE); }), Depart()});
}

TEST_F(SocialDeathTest, AnItemIsDraggedOutOfTheOfferAndLetGoAnywhere) {
    static const auto getSlot = [] {
        return FrameGetChild(InTrade(TRADE_CHILD_PLAYER_CART), GM_TRADE_CART_CHILD_SLOTS);
    };
    static const auto getEdge = [](FrameId id) { return FrameMapPoint(id, {1, 1}, FRAME_ROOT); };
    std::vector<GameStep> steps = {Arrive(CORIN), OtherAsks(), WhenEnabled(TRADE_CHILD_VIEW), Do([] {
                                       CtlBtnClick(InTrade(TRADE_CHILD_VIEW));
                                       FrameMove(In(DLG_TRADE), {0, 250});
                                       FrameMove(DialogShow(GetGameView(), DLG_INVENTORY, true), {400, 80});
                                       FrameMove(DialogShow(GetGameView(), DLG_INV_AGGREGATE, true), {700, 80});
                                   })};
    for (Coord2f (*const getPlace)() : {
             +[] { return GetMiddle(InTrade(TRADE_CHILD_PARTNER_MODIFYING)); },
             +[] { return GetMiddle(FrameGetChild(GetGameView(), CONTROL_STAT_HEALTH)); },
             +[] { return getEdge(In(DLG_INVENTORY)); },
             +[] { return getEdge(In(DLG_INV_AGGREGATE)); },
         })
        for (const GameStep& step : {PutIntoCart(u"Axe"), WhenEnabled(TRADE_CHILD_MODIFY), Do([getPlace] {
                                         ASSERT_TRUE(GmCtlItemGetItem(getSlot()));
                                         DragMouse(GetMiddle(getSlot()), getPlace());
                                         EXPECT_FALSE(GmCtlItemGetItem(getSlot()));
                                     }),
                                     WhenEnabled(TRADE_CHILD_MODIFY)})
            steps.push_back(step);
    steps.push_back(Depart());
    Play(steps, LARGE);
}

TEST_F(SocialDeathTest, ABusyTradeKeepsItsWindowWhenAnotherPlayerIsAsked) {
    Play({Arrive(CORIN), OtherAsks(), WhenEnabled(TRADE_CHILD_VIEW), Do([] {
              CtlBtnClick(InTrade(TRADE_CHILD_VIEW));
              CtlBtnClick(InTrade(TRADE_CHILD_MODIFY));
              FrameBroadcastMsg(UI_MSG_TRADE_REQUEST, GetRealmPlayer().agent->id);
              EXPECT_TRUE(In(DLG_TRADE));
          }),
          WhenEnabled(TRADE_CHILD_MODIFY), Do([] {
              FrameBroadcastMsg(UI_MSG_TRADE_REQUEST, GetRealmPlayer().agent->id);
              EXPECT_FALSE(In(DLG_TRADE));
          }),
          Until("the trade has ended", [] { return !GetRealmPlayer().trade; }), Depart()});
}

TEST_F(SocialDeathTest, TheLeaderRunsHerGuild) {
    using Names = std::vector<std::u16string>;
    constexpr u32 ROW_MENU = 0, ROW_QUESTION = 3, INVITE_EDIT = 1, INVITE_QUESTION = 4, MOTD_TEXT = 2, MOTD_EDIT = 3;
    constexpr u32 DISMISS_GUILD = 3, ALLIANCE_QUESTION = 8, TRAVEL = 2;
    Play({Open(DLG_GUILD),
          Do([] {
              EXPECT_TRUE(GetNames(GUILD_RANK_MEMBER) == (Names{EDDA, u"Halvard Moss", u"Ylva Thornapple"}));
          }),
          Arrive(u"Ylva Thornapple"),
          Until("she is first", [] { return GetNames(GUILD_RANK_MEMBER)[0] == u"Ylva Thornapple"; }),
          Do([] { ClickOn(Find(GetFirstRow(GUILD_RANK_MEMBER), {ROW_MENU})); }),
          Shot("GuildRoster"),
          Do([] {
              ClickOn(Find(GetFirstRow(GUILD_RANK_MEMBER), {ROW_MENU}));
              FrameNotify(Find(GetFirstRow(GUILD_RANK_MEMBER), {ROW_MENU}), UI_DROP_MENU_NOTIFY_CHOOSE,
                          TRANSACTION_PROMOTE_OFFICER);
              SayYes(Find(GetFirstRow(GUILD_RANK_MEMBER), {ROW_QUESTION}));
          }),
          Until("the promotion", [] { return GetNames(GUILD_RANK_OFFICER).size() == 2; }),
          Depart(),
          Arrive(u"Una Wayfarer"),
          Do([] {
              Enter(InPage(ROSTER, {0, GUILD_RANK_INVITED, CATEGORY_EDITOR, INVITE_EDIT}), u"una wayfarer");
          }),
          Shot("GuildInvite"),
          Do([] {
              SayYes(InPage(ROSTER, {0, GUILD_RANK_INVITED, CATEGORY_EDITOR, INVITE_QUESTION}));
          }),
          Until("the invitation", [] { return GetNames(GUILD_RANK_INVITED).size() == 1; }),
          Turn(NEWS),
          Do([] {
              ClickOn(InPage(NEWS, {0, MOTD_EDIT}));
              CtlEditSetText(InPage(NEWS, {0, MOTD_TEXT}), u"");
              Enter(InPage(NEWS, {0, MOTD_TEXT}), u"Supper at eight.");
          }),
          Until("the message", [] { return !StrCmp(GuildCliGetMotd(), u"Supper at eight."); }),
          Shot("GuildNews"),
          Turn(ALLIANCE),
          Do([] {
              EXPECT_FALSE(FrameIsShown(InPage(ALLIANCE, {DISMISS_GUILD})));
              ClickOn(InPage(ALLIANCE, {0, GUILD_ALLIANCE_MEMBER, CATEGORY_ROWS, 2}));
          }),
          Shot("GuildAlliance"),
          Do([] {
              ClickOn(InPage(ALLIANCE, {DISMISS_GUILD}));
              SayYes(InPage(ALLIANCE, {ALLIANCE_QUESTION}));
          }),
          Until("the ally is gone",
                [] {
                    return !FrameIsShown(InPage(ALLIANCE, {0, GUILD_ALLIANCE_MEMBER}));
                }),
          Do([] {
              DialogShow(GetGameView(), DLG_GUILD, false);
              DialogShow(GetGameView(), DLG_GUILD, true);
              EXPECT_EQ(CtlPageGetSelectedPage(In(DLG_GUILD, {0, 3})), i32{ALLIANCE});
              FrameNotify(In(DLG_GUILD, {0, TRAVEL}), CTL_BTN_NOTIFY_CLICK);
              EXPECT_FALSE(FrameIsEnabled(In(DLG_GUILD, {0, TRAVEL})));
              FrameBroadcastMsg(UI_MSG_TRAVEL_CANCELLED);
              EXPECT_TRUE(FrameIsEnabled(In(DLG_GUILD, {0, TRAVEL}))) << "she has thought better of it";
          }),
          Depart()},
         LARGE);
}

TEST_F(SocialDeathTest, AGuestReadsWhereTheWayToTheHallBegins) {
    Play({Open(DLG_GUILD), Turn(INVITATIONS), Do([] {
              ClientReceive(GuildMsgInvitation{.index = 9,
                                               .guildName = u"The Ferry Folk",
                                               .tag = u"OARS",
                                               .inviter = u"Tormod Longoar",
                                               .minutes = 0,
                                               .date = 0,
                                               .kind = GUILD_INVITATION_GUEST,
                                               .guildKey = {}});
          }),
          Shot("GuildGuest")},
         LARGE);
}

TEST_F(SocialDeathTest, WhoHasLeftAGuildJoinsAnother) {
    constexpr u32 MEMBERSHIPS = 2, ACCEPT = 2;
    Play({Open(DLG_GUILD), Arrive(u"Tormod Longoar"), Do([] {
              GuildTransactionBegin(TRANSACTION_TRANSFER_LEADERSHIP, CORIN);
              GuildTransactionBegin(TRANSACTION_LEAVE, GuildCliGetName(0));
          }),
          Until("she has left", [] { return !GuildCliGetPlayerGuild(); }), Do([] {
              EXPECT_FALSE(FrameIsEnabled(In(DLG_GUILD, {0, MEMBERSHIPS, ACCEPT})));
              s_other->Ask(
                  GuildCmdInvite{.name = u"Anna Of The Tarn", .kind = GUILD_INVITATION_MEMBER, .transactionId = 1});
          }),
          Until("the invitation",
                [] {
                    return FrameIsEnabled(In(DLG_GUILD, {0, MEMBERSHIPS, ACCEPT}));
                }),
          Shot("GuildNone"), Do([] {
              ClickOn(In(DLG_GUILD, {0, MEMBERSHIPS, ACCEPT}));
          }),
          Until("she is in", [] { return GuildCliGetPlayerGuild() == 2 && GetNames(GUILD_RANK_MEMBER).size() == 1; }),
          Do([] {
              EXPECT_FALSE(FrameIsShown(InPage(ROSTER, {0, GUILD_RANK_INVITED})));
              EXPECT_EQ(GuildTransactionBegin(TRANSACTION_KICK_MEMBER, u"Tormod Longoar"), 0u);  // refused at once
          }),
          Shot("GuildRefused"), Depart()},
         LARGE);
}

// The connection is back some seconds after a window was opened, since its place is sent to the account server.
TEST_F(SocialDeathTest, WhoLogsInAgainForHisFriendsIsntInterrupted) {
    constexpr u32 BOX_LOG_IN = 2, BOX_ERROR = 7, REAUTH = 1;
    static constexpr auto getBox = [] { return In(DLG_FRIENDS, {REAUTH, 2, 0}); };
    static constexpr auto logIn = [](const char16_t* password) {
        TypeText(password);
        CtlBtnClick(Find(getBox(), {BOX_LOG_IN}));
    };
    Play({Do([] {
              Account& anna = *GetRealm().accounts.Find(u"anna@example.org");
              anna.session->End();
              anna.ticketDigest = {};  // as after a new start of the realm
          }),
          Until("the break", [] { return !NetGameClientHasAuthConnection(); }), Open(DLG_FRIENDS), Do([] {
              ClickOn(In(DLG_FRIENDS, {REAUTH, 0}));
          }),
          Until("the connection", [] { return NetGameClientHasAuthConnection(); }), Do([] {
              ASSERT_TRUE(getBox());
              logIn(u"wrong77");
          }),
          Until("the refusal", [] { return Find(getBox(), {BOX_ERROR}) != 0; }), Do([] {
              CtlBtnClick(Find(getBox(), {BOX_ERROR, 0, DLG_MSG_CHILD_BTN_5}));
              logIn(u"secret7");
          }),
          Until("his friends", [] { return InGroup(ONLINE, GROUP_BOX) != 0; })},
         LARGE);
}

TEST_F(SocialDeathTest, WhoseFriendsAreAwayCanStillChat) {
    Play({Do([] {
              GetRealm().accounts.Find(u"anna@example.org")->session->End();
              NetSetAuthServer(u"127.0.0.1:1");  // where nobody answers
          }),
          Until("the break", [] { return !NetGameClientHasAuthConnection(); }), Open(DLG_FRIENDS),
          Do([] { PressKey(KEY_ENTER); }), Do([] {
              EXPECT_FALSE(In(DLG_FRIENDS, {1, 2}));
              EXPECT_TRUE(FrameGetFocus());  // the chat's line
              TypeText(u"hello");
              TypeKey(KEY_ENTER, u'\r');
          }),
          Do([] {
              EXPECT_FALSE(In(DLG_FRIENDS, {1, 2}));
              EXPECT_FALSE(FrameGetFocus());
          })},
         LARGE);
}

TEST_F(SocialDeathTest, NothingIsOfferedThatWasDroppedOnAWindowAboveTheTrade) {
    static const auto getSlot = [] {
        return FrameGetChild(InTrade(TRADE_CHILD_PLAYER_CART), GM_TRADE_CART_CHILD_SLOTS);
    };
    static const auto getCell = [](const char16_t* key) {
        return FrameGetChild(FrameGetChild(In(DLG_INVENTORY), 0),
                             INV_BAG_CHILD_CELLS + static_cast<i32>(ItemCliGetItemCell(FindOwn(key))));
    };
    static const auto isOf = [](u32 dialog, Coord2f at) {
        u32 element;
        const FrameId hit = FrameHitTest(at, FRAME_MOUSE_LEFT, &element);
        return hit == In(dialog) || FrameIsDescendant(In(dialog), hit);
    };
    Play({Arrive(CORIN), OtherAsks(), WhenEnabled(TRADE_CHILD_VIEW),
          Do(
              [] {
                  CtlBtnClick(InTrade(TRADE_CHILD_VIEW));
                  FrameMove(In(DLG_TRADE), {0, 250});
                  FrameSendMsg(DialogShow(GetGameView(), DLG_INVENTORY, true), INV_MSG_OPEN_BAG, 0);
              },
              10),
          Do(
              [] {
                  FrameMove(In(DLG_INVENTORY), {700, 80});
                  FrameMove(DialogShow(GetGameView(), DLG_QUEST, true), GetMiddle(getSlot()) - Coord2f{50, 50});
              },
              10),
          Do(
              [] {
                  const Coord2f from = GetMiddle(getCell(u"Axe")), to = GetMiddle(getSlot());
                  ASSERT_TRUE(isOf(DLG_QUEST, to));
                  ASSERT_TRUE(isOf(DLG_INVENTORY, from));
                  DragMouse(from, to);
                  EXPECT_TRUE(isOf(DLG_QUEST, to));
                  EXPECT_FALSE(GmCtlItemGetItem(getSlot())) << "it is in the offer, behind the quest log";
              },
              20),
          Depart()},
         LARGE);
}
