/*
 * Sends the player's talk, trade and guild requests to the server and turns its answers into UI
 * messages. A sent transaction sets CHAR_TRANSACTION on the controlled character, and a refusal, a
 * completion or a new partner clears it. Offers come in steps: the partner message empties the
 * shared lists, list messages append to them, and a service or offer message takes both lists and
 * broadcasts them. The records broadcast for talk, services and offers point into data owned by
 * the handler, so a receiver that needs it later has to copy it.
 */
#include "Game/Char/CharCliService.h"

#include <algorithm>

#include "Base/CodedText.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharInternal.h"
#include "Game/Char/CharWire.h"
#include "Game/Item/ItemCli.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/NetGame.h"

// Limits each of the two collected lists over all messages since they were last taken, not a
// single message.
constexpr u32 MAX_LIST = 4096;
// Compared before a piece is added: at 16383 characters the next piece still goes in whole, at
// 16384 it is dropped.
constexpr u32 MAX_TALK_CHARS = 16384;

// ---- Talk ----

bool CharCliSendDialogChoice(u32 choice) {
    if (!CharGetUnlocked()) return false;
    GcSendMessage(CharAskChoice{.choice = choice});
    return true;
}

bool CharCliSendGadgetDialogChoice(u32 choice) {
    if (!CharGetUnlocked()) return false;
    GcSendMessage(CharAskGadgetChoice{.choice = choice});
    return true;
}

static void OnTalk(const CharMsgTalk& msg) {
    // Talk comes in pieces, which gather here until OnTalkEnd takes them.
    std::u16string& talk = CharGetState().services.talk;
    if (talk.size() < MAX_TALK_CHARS) talk += msg.text;
}

static void OnTalkEnd(const CharMsgTalkEnd& msg) {
    // Taking the text out first lets the next talk start from nothing, even when this one turns
    // out to be invalid.
    const std::u16string talk = std::exchange(CharGetState().services.talk, {});
    const bool isSaid = TextValidateCoded(talk.c_str());
    // Invalid text is reported and reaches the UI as null; the second test keeps an empty talk
    // from being reported.
    if (!isSaid && !talk.empty()) CharRefuse("talk of agent", msg.agentId);
    const UiMsgNpcInteract interact{1, msg.agentId, isSaid ? talk.c_str() : nullptr};
    FrameBroadcastMsg(UI_MSG_NPC_INTERACT, &interact);
}

static void OnAnswer(const CharMsgAnswer& msg) {
    constexpr u32 ICON_SKILL = 27;
    // With this icon the value is a skill and has to be below SKILLS; with other icons it passes
    // unchecked.
    if (msg.icon == ICON_SKILL && msg.value >= SKILLS) return (void)CharRefuse("skill", msg.value);
    const UiMsgNpcChoice choice{msg.icon, GameShowText(msg.label), msg.choice, msg.value};
    FrameBroadcastMsg(UI_MSG_NPC_CHOICE, &choice);
}

// ---- Transactions ----

static void SetItems(u32 (&items)[CHAR_MAX_TRANSACT_ITEM_COUNT], u32* count, std::span<const u32> from) {
    const std::size_t itemCount = from.size();
    // Has to come before the copy, which would otherwise write past the fixed array.
    ASSERT(itemCount <= CHAR_MAX_TRANSACT_ITEM_COUNT);
    *count = static_cast<u32>(itemCount);
    std::copy(from.begin(), from.end(), items);
}

static void SetQuantities(u8 (&quantities)[CHAR_MAX_TRANSACT_ITEM_COUNT], u32* count, std::size_t items,
                          std::span<const u32> from) {
    ASSERT(from.empty() || from.size() == items);
    *count = static_cast<u32>(items);
    // Each quantity travels as one byte, so larger ones are capped: 300 becomes 255, where a bare
    // cast would make it 44.
    for (u32 i = 0; i < items; ++i)
        quantities[i] = static_cast<u8>(from.empty() ? 1 : std::min(from[i], 255u));
}

// True when each given quantity equals what the client knows of that item's stack. An unknown item
// makes it false, an empty list of quantities true.
static bool AreWholeStacks(std::span<const u32> items, std::span<const u32> quantities) {
    for (u32 i = 0; i < quantities.size(); ++i) {
        if (!ItemCliValidate(items[i]) || ItemCliGetQuantity(items[i]) != quantities[i]) return false;
    }
    return true;
}

u32 CharCliTransact(u32 service, u32 goldGiven, std::span<const u32> giveItems, std::span<const u32> giveQuantities,
                    u32 goldReceived, std::span<const u32> receiveItems, std::span<const u32> receiveQuantities) {
    // Checked ahead of the lock, so too long a list shows up even while another transaction is
    // waiting.
    ASSERT(giveItems.size() <= CHAR_MAX_TRANSACT_ITEM_COUNT);
    ASSERT(receiveItems.size() <= CHAR_MAX_TRANSACT_ITEM_COUNT);
    CharControlled* const controlled = CharGetUnlocked();
    if (!controlled) return CHAR_TRANSACT_LOCKED;
    if (AreWholeStacks(giveItems, giveQuantities)) giveQuantities = {};
    // The shorter message carries no quantities and does when neither side needs them. Giving 20
    // from a stack of 20 gets here if nothing is said of the received quantities; giving 15 of the
    // 20 needs the longer message.
    if (giveQuantities.empty() && receiveQuantities.empty()) {
        CharAskTransact message{.service = service, .goldGiven = goldGiven, .goldReceived = goldReceived};
        SetItems(message.give, &message.giveCount, giveItems);
        SetItems(message.receive, &message.receiveCount, receiveItems);
        GcSendMessage(message);
    } else {
        CharAskTransactParts message{.service = service, .goldGiven = goldGiven, .goldReceived = goldReceived};
        SetItems(message.give, &message.giveCount, giveItems);
        SetItems(message.receive, &message.receiveCount, receiveItems);
        SetQuantities(message.giveQuantities, &message.giveQuantitiesBytes, giveItems.size(), giveQuantities);
        SetQuantities(message.receiveQuantities, &message.receiveQuantitiesBytes, receiveItems.size(),
                      receiveQuantities);
        GcSendMessage(message);
    }
    // Holds back further commands until OnDone, OnRefused or OnPartner clears it through
    // UnlockTransactions.
    controlled->flags |= CHAR_TRANSACTION;
    return 0;
}

static void UnlockTransactions() {
    // Goes to the state directly, because CharGetUnlocked is the very check that this flag makes
    // fail.
    CharGetState().own.controlled.flags &= ~CHAR_TRANSACTION;
}

// Leaves CHAR_TRANSACTION alone, so asking for a quote doesn't hold back the commands after it.
bool CharCliTransactionQuote(u32 service, bool isList, u32 value, std::span<const u32> give, u32 value2,
                             std::span<const u32> receive) {
    if (!CharGetUnlocked()) return false;
    CharAskQuote message{.service = service, .isList = isList, .value = value, .value2 = value2};
    SetItems(message.give, &message.giveCount, give);
    SetItems(message.receive, &message.receiveCount, receive);
    GcSendMessage(message);
    return true;
}

void CharCliTransactionCancel(u32 service) {
    // Under the same lock as the other commands: a transaction already sent isn't cancelled by
    // this, and the caller isn't told.
    if (CharGetUnlocked()) GcSendMessage(CharAskTransactCancel{.service = service});
}

bool CharCliTransactionSetName(u32 service, const char16_t* name) {
    if (!CharGetUnlocked()) return false;
    CharAskServiceName message{.service = service};
    StrCopy(message.name, name, arrsize(message.name));
    GcSendMessage(message);
    return true;
}

// ---- Guild services ----

bool CharCliGuildAddService(u32 service, u32 price, std::span<const u32> items) {
    if (!CharGetUnlocked()) return false;
    CharAskGuildService message{.service = service, .price = price};
    // SetItems takes the array by reference with its exact size, so message.items has to stay
    // CHAR_MAX_TRANSACT_ITEM_COUNT long.
    SetItems(message.items, &message.itemCount, items);
    GcSendMessage(message);
    return true;
}

bool CharCliGuildAdjustFaction(u32 word, u32 faction, u32 points) {
    if (!CharGetUnlocked()) return false;
    GcSendMessage(CharAskGuildFaction{.word = word, .faction = faction, .points = points});
    return true;
}

bool CharCliGuildRegister(u32 price, const char16_t* name, const char16_t* tag) {
    if (!CharGetUnlocked()) return false;
    CharAskGuildRegister message{.price = price};
    StrCopy(message.name, name, arrsize(message.name));
    StrCopy(message.tag, tag, arrsize(message.tag));
    GcSendMessage(message);
    return true;
}

bool CharCliGuildSetTabard(u32 price, const u32 (&tabard)[7]) {
    if (!CharGetUnlocked()) return false;
    CharAskGuildTabard message{.price = price};
    std::copy(std::begin(tabard), std::end(tabard), message.tabard);
    GcSendMessage(message);
    return true;
}

// ---- What the server offers ----

static void OnPartner(const CharMsgPartner& msg) {
    // Starts over with this partner: lists left from the one before are dropped, and a transaction
    // still waiting no longer blocks.
    CharServices& services = CharGetState().services;
    services.partner = msg.agentId;
    services.isNew = true;
    services.values.Clear();
    services.prices.Clear();
    UnlockTransactions();
}

static void OnList(const CharMsgList& msg) {
    CharServices& services = CharGetState().services;
    // Both totals are checked before either list grows, so a refused message changes neither. With
    // 4000 values present, 96 more fit and 97 are refused.
    if (services.values.Count() + msg.valueCount > MAX_LIST || services.prices.Count() + msg.priceCount > MAX_LIST) {
        return (void)CharRefuse("length of a list", services.values.Count());
    }
    services.values.Append(msg.values, msg.valueCount);
    services.prices.Append(msg.prices, msg.priceCount);
}

// The lists that have come since the last service; they are used up.
struct TakenLists {
    TArray<u32> values, prices;
    TakenLists() {
        // Swapping with new arrays moves the contents without copying and leaves the shared lists
        // empty, even if the handler then refuses the message.
        values.Swap(CharGetState().services.values);
        prices.Swap(CharGetState().services.prices);
    }
};

static void OnService(const CharMsgService& msg) {
    CharServices& services = CharGetState().services;
    TakenLists lists;
    CharTransactionService record{};
    record.service = msg.service;
    record.agentId = services.partner;
    // True for the first service after OnPartner, false for those that follow.
    record.isNew = std::exchange(services.isNew, false);
    // A factor of zero or less counts as 1.
    const f32 factor = msg.factor > 0 ? msg.factor : 1;
    // Declared outside the switch because record.skills points into it until the broadcast.
    TArray<u32> pairs;
    switch (msg.service) {
        case CHAR_TRANSACTION_GUILD_ADD_SERVICE:
        case CHAR_TRANSACTION_GUILD_ADJUST_FACTION:
            std::copy(msg.words, msg.words + 2, record.two.values);
            break;
        case CHAR_TRANSACTION_BUY:
        case CHAR_TRANSACTION_CRAFT:
            record.prices = {factor, lists.values.Count(), lists.values.Data()};
            break;
        case CHAR_TRANSACTION_COLLECT:
            // The first value is the trophy and the rest are items: 500, 11, 12 gives trophy 500
            // and two items. Without this test the count of an empty list would wrap around.
            if (lists.values.IsEmpty()) return (void)CharRefuse("list of a collector", 0);
            record.collector = {1.0f, lists.values.Count() - 1, lists.values.Data() + 1, GameShowText(msg.text),
                                lists.values[0]};
            break;
        case CHAR_TRANSACTION_LEARN_SKILL:
            for (const u32 skill : lists.values) {
                // The top bit is the mark and the rest the skill: 0x80000005 becomes the pair 5,
                // 1.
                pairs.Add(skill & 0x7FFFFFFF);
                pairs.Add(skill >> 31);
                if ((skill & 0x7FFFFFFF) >= SKILLS) return (void)CharRefuse("skill", skill);
            }
            // Reads the flat list as rows of two. The pointer is taken after the loop, since
            // adding may move the storage.
            record.skills = {lists.values.Count(), reinterpret_cast<const u32(*)[2]>(pairs.Data())};
            break;
        case CHAR_TRANSACTION_TRADE_BUY:
        case CHAR_TRANSACTION_TRADE_SELL:
            record.trader = {msg.words[0], msg.words[1], msg.words[2]};
            break;
        default:
            // Services without a case of their own are still broadcast, with just this value;
            // OnOffer refuses those it doesn't list.
            record.value = msg.value;
    }
    FrameBroadcastMsg(UI_MSG_CHAR_TRANSACTION_SERVICE, &record);
}

static void OfferHeroes(const TArray<u32>& heroes) {
    struct HeroWords {
        u32 words[9];
    };
    TArray<HeroWords> records;
    for (const u32 hero : heroes) {
        const CharHeroData* const data = CharCliHeroFind(hero);
        if (!data) return (void)CharRefuse("hero", hero);
        // Copies the first nine words of the hero's data as they lie in memory, so the start of
        // CharHeroData has to keep the layout the UI message expects. One unknown hero drops the
        // whole offer.
        std::memcpy(records.Append(1), data, sizeof(HeroWords));
    }
    const UiMsgUnlockHeroes msg{records.Count(), reinterpret_cast<const u32(*)[9]>(records.Data())};
    FrameBroadcastMsg(UI_MSG_UNLOCK_HEROES, &msg);
}

static void OnOffer(const CharMsgOffer& msg) {
    TakenLists lists;
    const TArray<u32>&values = lists.values, &prices = lists.prices;
    switch (msg.service) {
        case CHAR_TRANSACTION_TRADE_BUY:
        case CHAR_TRANSACTION_TRADE_SELL: {
            // The message has a single count for both lists, so they must be equally long.
            if (values.Count() != prices.Count()) return (void)CharRefuse("number of prices", prices.Count());
            const UiMsgTransactionItems items{msg.service, values.Count(), values.Data(), prices.Data()};
            return FrameBroadcastMsg(UI_MSG_CHAR_TRANSACTION_ITEMS, &items);
        }
        case CHAR_TRANSACTION_UNLOCK_HERO:
            return OfferHeroes(values);
        case CHAR_TRANSACTION_UNLOCK_ITEM: {
            const UiMsgUnlockItems items{msg.service, values.Count(), values.Data()};
            return FrameBroadcastMsg(UI_MSG_UNLOCK_ITEMS, &items);
        }
        case CHAR_TRANSACTION_UNLOCK_SKILL: {
            // Here both lists hold skills, prices too, and their lengths may differ. All are
            // checked before anything is broadcast.
            for (const TArray<u32>* const list : {&values, &prices}) {
                for (const u32 skill : *list) {
                    if (skill >= SKILLS) return (void)CharRefuse("skill", skill);
                }
            }
            const UiMsgUnlockSkills skills{msg.service, values.Count(), values.Data(), prices.Count(), prices.Data()};
            return FrameBroadcastMsg(UI_MSG_UNLOCK_SKILLS, &skills);
        }
    }
    CharRefuse("service", msg.service);
}

static void OnRefused(const CharMsgRefused& msg) {
    // The lock goes first, so that whoever reacts to the message can already send the next
    // command.
    UnlockTransactions();
    CharPost(UI_MSG_CHAR_TRANSACTION_FAILED, msg.service, msg.reason);
}

static void OnDone(const CharMsgDone& msg) {
    UnlockTransactions();
    CharPost(UI_MSG_CHAR_TRANSACTION_DONE, msg.service);
}

static void OnUnlockItem(const CharMsgUnlockItem& msg) {
    CharPost(UI_MSG_UNLOCK_ITEM_CHANGED, CHAR_TRANSACTION_UNLOCK_ITEM, msg.itemId, msg.entry);
}

static void OnQuote(const CharMsgQuote& msg) {
    CharPost(UI_MSG_CHAR_TRANSACTION_QUOTE, msg.itemId, msg.price);
}

// Ties the request structs and handlers above to the game channel; a new one needs its entry here.
static const CMsgModule s_messages(
    MSG_CHANNEL_GAME,
    {MsgSend<CharAskChoice>(), MsgSend<CharAskGadgetChoice>(), MsgSend<CharAskTransact>(),
     MsgSend<CharAskTransactParts>(), MsgSend<CharAskTransactCancel>(), MsgSend<CharAskQuote>(),
     MsgSend<CharAskServiceName>(), MsgSend<CharAskGuildService>(), MsgSend<CharAskGuildFaction>(),
     MsgSend<CharAskGuildRegister>(), MsgSend<CharAskGuildTabard>()},
    {MsgReceive<OnTalk>(), MsgReceive<OnTalkEnd>(), MsgReceive<OnAnswer>(), MsgReceive<OnPartner>(),
     MsgReceive<OnList>(), MsgReceive<OnService>(), MsgReceive<OnOffer>(), MsgReceive<OnRefused>(),
     MsgReceive<OnDone>(), MsgReceive<OnUnlockItem>(), MsgReceive<OnQuote>()});
