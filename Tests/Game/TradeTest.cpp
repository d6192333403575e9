/*
 * Plays the realm's part towards the client's side of a trade: messages are fed in, and the
 * commands sent and the interface messages raised are taken out and compared. A command stays open
 * until its result arrives, and the next one is refused until then, so the tests answer each
 * before going on. Taking a list also empties it, which keeps the steps apart.
 */
#include "Game/GameRun.h"
#include "Game/Item/ItemWire.h"
#include "Game/Trade/TradeCli.h"
#include "Game/Trade/TradeWire.h"

namespace {

class TradeTest : public testing::Test {
protected:
    TradeTest() {
        run.Receive(TradeMsgStarted{.partnerNumber = 2});
        run.TakeUiMsgs();
    }
    void Answer(u32 isDone = 1) { run.Receive(TradeMsgResult{.isDone = isDone}); }
    // Goes through a whole exchange, answer included, and empties both lists so that a test sees
    // only what follows.
    void Add(u32 itemId) {
        EXPECT_TRUE(TradeCliAddItem(itemId, 1));
        Answer();
        run.TakeUiMsgs();
        run.TakeSentIds();
    }
    CGameRun run;
};

}  // namespace

TEST(Trade, ARequestIsAnsweredAndThenPrompts) {
    CGameRun run;
    EXPECT_TRUE(TradeCliCancel());  // nothing to cancel
    EXPECT_EQ(run.TakeSentIds(), MsgIds());
    run.Receive(TradeMsgRequest{.partnerNumber = 2});
    // The client agrees by itself, without asking the player first.
    EXPECT_EQ(run.TakeSent<TradeCmdAgree>().partnerNumber, 2u);
    // The list of messages holds only their ids, so the contents have to be checked while the
    // message is being delivered. The handler must be set before that.
    run.m_onUiMsg = [](u32, const void* msg, void*) {
        EXPECT_EQ(static_cast<const UiMsgTradeStart*>(msg)->prompt, 1u);
    };
    run.Receive(TradeMsgStarted{.partnerNumber = 2});
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_TRADE_START}));
}

// The client remembers who asked. Player 2 did, but the trade starts with 3, so it is the player's
// own request that was met and no prompt is due.
TEST(Trade, WhoeverAsksSomebodyElseIsNotPrompted) {
    CGameRun run;
    run.Receive(TradeMsgRequest{.partnerNumber = 2});  // who went away again
    run.m_onUiMsg = [](u32, const void* msg, void*) {
        EXPECT_EQ(static_cast<const UiMsgTradeStart*>(msg)->prompt, 0u);
    };
    run.Receive(TradeMsgStarted{.partnerNumber = 3});
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_TRADE_START}));
}

TEST_F(TradeTest, CommandsWaitForEachOther) {
    EXPECT_TRUE(TradeCliAddItem(31, 5));
    EXPECT_TRUE(TradeCliIsBusy());
    EXPECT_FALSE(TradeCliAddItem(32, 1));
    EXPECT_FALSE(TradeCliCancel());
    EXPECT_EQ(run.TakeSent<TradeCmdAddItem>().count, 5u);
    Answer();
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_TRADE_ITEM_ADDED, UI_MSG_TRADE_TRANSACT_DONE}));
    EXPECT_EQ(TradeCliGetPlayerOffer().items[0].itemId, 31u);
    // Each of these fails for want of its object: item 32 isn't in the offer, and nothing has been
    // submitted or accepted yet.
    EXPECT_FALSE(TradeCliRemoveItem(32));
    EXPECT_FALSE(TradeCliRevokeOffer());  // not submitted
    EXPECT_FALSE(TradeCliUnaccept());

    EXPECT_TRUE(TradeCliSubmitOffer(200));
    // A refused submission leaves the gold at 0 and may be repeated. Once granted, it blocks
    // another until the offer is taken back.
    Answer(0);
    EXPECT_EQ(TradeCliGetPlayerOffer().gold, 0u);
    EXPECT_TRUE(TradeCliSubmitOffer(200));
    Answer();
    EXPECT_EQ(TradeCliGetPlayerOffer().gold, 200u);
    EXPECT_FALSE(TradeCliSubmitOffer(300));

    // The partner takes his offer back while the acceptance is on its way.
    EXPECT_TRUE(TradeCliAccept());
    // The withdrawal overtakes the answer to the acceptance. The player must still be able to take
    // the acceptance back, and then to submit the 300 refused before.
    run.Receive(TradeMsgWithdrawn{.mustAcceptAgain = 1});
    Answer();
    EXPECT_TRUE(TradeCliUnaccept());
    Answer();
    EXPECT_TRUE(TradeCliSubmitOffer(300));
}

TEST_F(TradeTest, TheEndReleasesTheOfferedItems) {
    Add(31);
    Add(32);
    run.Receive(TradeMsgItem{.itemId = 99, .count = 1});  // its record never came
    run.Receive(ItemMsgRecord{.itemId = 40,
                              .fileId = 1,
                              .type = 11,
                              .dye = 0,
                              .color = 0,
                              .value = 0,
                              .flags = 0,
                              .definition = 0,
                              .quantity = 1});
    run.Receive(TradeMsgItem{.itemId = 40, .count = 1});
    run.Receive(TradeMsgGold{.gold = 5});
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_TRADE_PARTNER_SUBMITTED}));
    // Only item 40 counts; 99 is left out because the client has no record of it.
    EXPECT_EQ(TradeCliGetPartnerOffer().items.size(), 1u);

    // The partner's offer must still be readable while the completion is announced, and is cleared
    // only afterwards.
    run.m_onUiMsg = [](u32 msgId, const void*, void*) {
        if (msgId != UI_MSG_TRADE_COMPLETE) return;
        EXPECT_EQ(TradeCliGetPartnerOffer().gold, 5u);
    };
    run.Receive(TradeMsgStatus{.status = TRADE_COMPLETE});
    // On completion the end is announced before the two items are released. When a trade is
    // closed, the release comes first.
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_TRADE_COMPLETE, UI_MSG_TRADE_ITEM_REMOVED, UI_MSG_TRADE_ITEM_REMOVED}));
    EXPECT_EQ(TradeCliGetPartnerOffer().gold, 0u);

    run.Receive(TradeMsgStarted{.partnerNumber = 3});
    // Item 31 can be offered again, so the last trade has let go of it.
    Add(31);
    run.Receive(TradeMsgStatus{.status = TRADE_CLOSED});
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_TRADE_ITEM_REMOVED, UI_MSG_TRADE_CLOSED}));
}
