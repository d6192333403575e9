/*
 * Checks the services characters offer, the texts they speak, gadgets and account unlocks, all
 * driven by server messages. Lists arrive ahead of the service or offer that uses them, and text
 * arrives in pieces ahead of its end message, so the order of the messages matters throughout.
 * Unknown ids and incomplete offers must not reach the UI, which the tests prove by comparing the
 * full list of UI messages.
 */
#include "Game/Char/CharCliService.h"

#include "Game/Account/AccountWire.h"
#include "Game/Account/AcctCli.h"
#include "Game/CharRun.h"
#include "Game/Gadget/GadgetCli.h"
#include "Game/Gadget/GadgetWire.h"

TEST(CharService, AMerchantOffersAndSells) {
    CCharRun run;
    run.Enter();
    std::vector<CharTransactionService> services;
    MsgIds items;
    // The item ids are copied while the message is being handled, because prices.items is just a
    // pointer. Afterwards the stored services are read for their plain values alone.
    run.m_onUiMsg = [&](u32 uiMsg, const void* msg, void*) {
        if (uiMsg != UI_MSG_CHAR_TRANSACTION_SERVICE) return;
        services.push_back(*static_cast<const CharTransactionService*>(msg));
        const auto& prices = services.back().prices;
        if (services.back().service == CHAR_TRANSACTION_BUY) items.assign(prices.items, prices.items + prices.count);
    };
    run.Receive(CharMsgPartner{.agentId = 21});
    // Lists add up until a service takes them: 40, 41 and then 42 become one offer. Selling works
    // without a list, collecting does not, so three services give two UI messages.
    run.Receive(CharMsgList{.valueCount = 2, .values = {40, 41}});
    run.Receive(CharMsgList{.valueCount = 1, .values = {42}});
    run.Receive(CharMsgService{.service = CHAR_TRANSACTION_BUY, .factor = 1.5f});
    run.Receive(CharMsgService{.service = CHAR_TRANSACTION_SELL});
    run.Receive(CharMsgService{.service = CHAR_TRANSACTION_COLLECT});  // without a list there is nothing to collect
    ASSERT_EQ(services.size(), 2u);
    EXPECT_EQ(items, (MsgIds{40, 41, 42}));
    EXPECT_EQ(services[0].agentId, 21u);
    EXPECT_EQ(services[0].prices.factor, 1.5f);
    // The first service after the partner was named opens the trade, and the second joins it.
    EXPECT_TRUE(services[0].isNew);
    EXPECT_FALSE(services[1].isNew);

    const u32 wanted[] = {41}, quantity[] = {3};
    // A result of 0 means the request was sent. With quantities it goes out as
    // CharAskTransactParts, without them as CharAskTransact further down.
    EXPECT_EQ(CharCliTransact(CHAR_TRANSACTION_BUY, 90, {}, {}, 0, wanted, quantity), 0u);
    const auto ask = run.TakeSent<CharAskTransactParts>();
    EXPECT_EQ(ask.goldGiven, 90u);
    EXPECT_EQ(ask.receive[0], 41u);
    EXPECT_EQ(ask.receiveQuantities[0], 3u);
    // One at a time, until the answer.
    EXPECT_EQ(CharCliTransact(CHAR_TRANSACTION_BUY, 90, {}, {}, 0, wanted, {}), CHAR_TRANSACT_LOCKED);
    // An open transaction holds back dialog choices too: nothing is sent. The same call goes
    // through at the end, once the transaction is done.
    CharCliSendDialogChoice(1);
    EXPECT_EQ(run.TakeSentIds(), MsgIds{});
    run.TakeUiMsgs();
    // A refusal ends the wait just as a completed deal does, so the next transaction is accepted.
    run.Receive(CharMsgRefused{.service = CHAR_TRANSACTION_BUY, .reason = 1});
    EXPECT_EQ(CharCliTransact(CHAR_TRANSACTION_BUY, 30, {}, {}, 0, wanted, {}), 0u);
    EXPECT_EQ(run.TakeSent<CharAskTransact>().receiveCount, 1u);
    run.Receive(CharMsgDone{.service = CHAR_TRANSACTION_BUY});
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_CHAR_TRANSACTION_FAILED, UI_MSG_CHAR_TRANSACTION_DONE}));
    CharCliSendDialogChoice(1);
    EXPECT_EQ(run.TakeSent<CharAskChoice>().choice, 1u);
}

TEST(CharService, OffersMustBeWhole) {
    CCharRun run;
    // Two values with one price don't match, so the offer is dropped. Each bad list is used up by
    // the message after it; otherwise 40 would stand in the first row of the hero offer at the
    // end.
    run.Receive(CharMsgList{.valueCount = 2, .values = {40, 41}, .priceCount = 1, .prices = {5}});
    run.Receive(CharMsgOffer{.service = CHAR_TRANSACTION_TRADE_BUY});
    run.Receive(CharMsgList{.valueCount = 1, .values = {37}});
    run.Receive(CharMsgOffer{.service = CHAR_TRANSACTION_UNLOCK_HERO});  // unknown
    run.Receive(CharMsgList{.valueCount = 1, .values = {5000}});
    run.Receive(CharMsgOffer{.service = CHAR_TRANSACTION_UNLOCK_SKILL});
    // The shift binds before the or, so this is 5000 with bit 31 set. The number is refused with
    // the bit as it was without it.
    run.Receive(CharMsgList{.valueCount = 1, .values = {5000 | 1u << 31}});
    run.Receive(CharMsgService{.service = CHAR_TRANSACTION_LEARN_SKILL});
    run.Receive(CharMsgService{.service = 99});
    EXPECT_EQ(run.TakeUiMsgs(), MsgIds{});
    run.Receive(CharMsgHeroData{.hero = 37, .primary = 3, .geometryFileId = 8, .modelFileId = 9});
    run.Receive(CharMsgList{.valueCount = 1, .values = {37}});
    run.m_onUiMsg = [](u32, const void* msg, void*) {
        // One hero is a row of nine numbers: the id at 0, the primary profession at 3 and the two
        // files at 5 and 6. Comparing the whole row shows that the rest stays zero.
        const u32(&hero)[9] = static_cast<const UiMsgUnlockHeroes*>(msg)->heroes[0];
        EXPECT_EQ(MsgIds(hero, hero + 9), (MsgIds{37, 0, 0, 3, 0, 8, 9, 0, 0}));
    };
    run.Receive(CharMsgOffer{.service = CHAR_TRANSACTION_UNLOCK_HERO});
    EXPECT_EQ(run.TakeUiMsgs(), MsgIds{UI_MSG_UNLOCK_HEROES});
}

TEST(CharService, TextsComeInPieces) {
    CCharRun run;
    TArray<char16_t> text;
    TextEncodeIdToBuffer(text, 26000);
    TextAppendIdToBuffer(text, 26001);
    std::u16string shown;
    run.m_onUiMsg = [&](u32 uiMsg, const void* msg, void*) {
        ASSERT_EQ(uiMsg, u32{UI_MSG_NPC_INTERACT});
        const char16_t* const said = static_cast<const UiMsgNpcInteract*>(msg)->text;
        // The text may be null when nothing was said, and a string can't be made from null.
        shown = said ? said : u"";
    };
    // One unit per message cuts the text even inside a coded string, so it can't be read until the
    // end message arrives.
    for (const char16_t* unit = text.Data(); *unit; ++unit)
        run.Receive(CharMsgTalk{.text = {*unit}});
    run.Receive(CharMsgTalkEnd{.agentId = 21});
    EXPECT_EQ(shown, text.Data());
    // The first unit alone is no complete coded string. The earlier text must be gone by now as
    // well, or it would be shown again.
    run.Receive(CharMsgTalk{.text = {text[0]}});  // broken: as if nothing had been said
    run.Receive(CharMsgTalkEnd{.agentId = 21});
    EXPECT_EQ(shown, u"");
}

TEST(Gadget, HasAKindAndMayHaveAName) {
    CCharRun run;
    g_gadgetHooks.createGadget = +[](u32 agent, u32 kind) {
        // The kind must already be known when the hook runs. That holds for the undescribed 77
        // too, which is passed on as kind 0.
        EXPECT_TRUE(GadgetCliGetKind(kind));
        NoteView("gadget", {f64(agent), f64(kind)});
    };
    GadgetMsgKind kind{.kind = 3, .modelFileId = 405010, .flags = GADGET_SELECTABLE, .scale = 100};
    SetText(kind.name, 26000);
    run.Receive(kind);
    // Agent builds a character, so the definition is changed; the class id in data then serves as
    // the gadget kind.
    AgentMsgCreate gadget = run.Agent(60, 3, "cnon");
    gadget.definition = QZ_AGENTDEF_GADGET;
    run.Receive(gadget);
    EXPECT_TRUE(IsText(GadgetCliGetName(60), 26000));
    gadget.agentId = 61;
    gadget.data = 77;  // nobody has described that
    run.Receive(gadget);
    EXPECT_EQ(s_view, "gadget(60,3) gadget(61,0)");
    run.Receive(GadgetMsgEvent{.agentId = 60, .event = GADGET_EVENT_DATA, .value = 5});
    // Three messages give two UI messages: event 99 is dropped, while a talk without text is still
    // told.
    run.Receive(GadgetMsgEvent{.agentId = 60, .event = 99});
    run.Receive(GadgetMsgTalk{.agentId = 60});
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_GADGET_EVENT, UI_MSG_NPC_INTERACT}));
    // CCharRun puts back the character hooks but not these.
    g_gadgetHooks = {};
}

TEST(Account, KnowsWhatIsUnlocked) {
    CCharRun run;
    run.Receive(AccountMsgCount{.entry = 100, .total = 4, .used = 1});
    // Entry 132 is ignored, so the list below has a single count message. Entry 100 has 4 - 1 = 3
    // free.
    run.Receive(AccountMsgCount{.entry = 132, .total = 4});
    EXPECT_EQ(AccountCliGetCount(100), 4u);
    EXPECT_EQ(AccountCliGetCountFree(100), 3u);
    EXPECT_FALSE(AccountCliHasPvpUnlocks());
    // The thirteenth word covers bits 384 to 415 and all are sent as set, but the client keeps
    // them up to 389 and drops the rest.
    run.Receive(AccountMsgPvpUnlocks{.wordCount = 13, .words = {2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0xFFFFFFFF}});
    EXPECT_TRUE(AccountCliGetPvpUnlocks()->IsSet(389));
    EXPECT_FALSE(AccountCliGetPvpUnlocks()->IsSet(390));
    run.Receive(AccountMsgUnlocked{.kind = ACCOUNT_UNLOCK_SKILL, .unlock = 17});
    // Skill 5000 doesn't exist and brings no message, and the hero after it isn't announced
    // either: one UI_MSG_UNLOCK_SKILL remains.
    run.Receive(AccountMsgUnlocked{.kind = ACCOUNT_UNLOCK_SKILL, .unlock = 5000});
    run.Receive(AccountMsgUnlocked{.kind = ACCOUNT_UNLOCK_HERO, .unlock = 3});
    const CBitArray* skills;
    AccountCliGetUnlockedSkills(&skills);
    EXPECT_TRUE(skills->IsSet(17));
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_ACCOUNT_COUNT_SET, UI_MSG_PVP_UNLOCKS_SET, UI_MSG_UNLOCK_SKILL}));
    // ACCOUNT_PROMOTIONS, the count, means there is no promotion.
    EXPECT_EQ(AccountCliGetPromotion(), ACCOUNT_PROMOTIONS);
    run.Receive(AccountMsgPromotions{.promotionCount = 2, .promotions = {4, 9}});
    EXPECT_EQ(AccountCliGetPromotion(), 4u);
}
