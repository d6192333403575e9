#pragma once
#include <span>

#include "Game/Char/CharConst.h"

// Talking to characters and gadgets, and dealing with them. None of these commands goes out while a transaction waits
// for its answer: false says that it hasn't.

bool CharCliSendDialogChoice(u32 choice);
bool CharCliSendGadgetDialogChoice(u32 choice);

// What the partner offers: the record of UI_MSG_CHAR_TRANSACTION_SERVICE.
struct CharTransactionService {
    u32 service;  // ECharTransaction
    u32 agentId;  // the partner
    u32 value;
    u32 isNew;  // the first service of this partner
    union {
        struct {
            u32 values[2];
        } two;  // CHAR_TRANSACTION_GUILD_ADD_SERVICE: offered and owned services; GUILD_ADJUST_FACTION: the faction
        struct {
            f32 factor;
            u32 count;
            const u32* items;
        } prices;  // BUY, CRAFT
        struct {
            f32 factor;
            u32 count;
            const u32* items;
            const char16_t* text;
            u32 trophy;  // item, 0 none
        } collector;     // COLLECT
        struct {
            u32 count;
            const u32 (*skills)[2];  // skill, and whether it is marked
        } skills;                    // LEARN_SKILL
        struct {
            u32 category;
            u32 batchSize;
            u32 extra;
        } trader;  // TRADE_BUY, TRADE_SELL
    };
};

constexpr u32 CHAR_TRANSACT_LOCKED = 1;
// Answers 0 when it was sent. At most CHAR_MAX_TRANSACT_ITEM_COUNT items on each side; quantities: one for each item,
// or none for whole stacks.
u32 CharCliTransact(u32 service, u32 goldGiven, std::span<const u32> giveItems, std::span<const u32> giveQuantities,
                    u32 goldReceived, std::span<const u32> receiveItems, std::span<const u32> receiveQuantities);
// With isList the trader answers with his prices for the given items, else with a binding price.
bool CharCliTransactionQuote(u32 service, bool isList, u32 value, std::span<const u32> give, u32 value2,
                             std::span<const u32> receive);
void CharCliTransactionCancel(u32 service);
bool CharCliTransactionSetName(u32 service, const char16_t* name);

// ---- Guild services ----
bool CharCliGuildAddService(u32 service, u32 price, std::span<const u32> items);
bool CharCliGuildAdjustFaction(u32 word, u32 faction, u32 points);
bool CharCliGuildRegister(u32 price, const char16_t* name, const char16_t* tag);
bool CharCliGuildSetTabard(u32 price, const u32 (&tabard)[7]);
