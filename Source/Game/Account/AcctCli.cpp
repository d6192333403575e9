/*
 * Keeps what the game server tells of the account and passes it on to the frames. The handlers at
 * the end receive messages of the game channel, write into the one AccountContext and broadcast a
 * UI message, in that order, so that a frame which asks a getter on hearing it sees the new state.
 * The getters only read that context. Promotions are stored without a broadcast, and announcements
 * are broadcast without being stored.
 */
#include "Game/Account/AcctCli.h"

#include <string>
#include <vector>

#include "Base/Log.h"
#include "Base/PropState.h"
#include "Frame/FrApi.h"
#include "Game/Account/AccountWire.h"
#include "Game/Account/AcctInternal.h"
#include "Game/Char/CharCliHero.h"
#include "Game/UiMsg.h"
#include "Net/Msg/MsgChannel.h"
#include "Text/ConstMission.h"
#include "Text/ConstSkill.h"
#include "Text/TextApi.h"

// The template store works on this same state, through AccountGetContext.
static const TPropState<PROP_ACCOUNT, AccountContext> s_context;

AccountContext& AccountGetContext() {
    return *s_context;
}

// ---- Getters ----

u32 AccountCliGetCount(u32 entry) {
    return entry < ACCOUNT_FEATURES ? AccountGetContext().counts[entry].total : 0;
}

// The test before the subtraction keeps the unsigned result from wrapping: total 3 and used 5 give
// 0.
u32 AccountCliGetCountFree(u32 entry) {
    if (entry >= ACCOUNT_FEATURES) return 0;
    const AccountContext::Count& count = AccountGetContext().counts[entry];
    return count.total > count.used ? count.total - count.used : 0;
}

void AccountCliGetUnlockedSkills(const CBitArray** skills) {
    *skills = &AccountGetContext().skills;
}

bool AccountCliHasPvpUnlocks() {
    return AccountGetContext().hasPvpUnlocks;
}

// Points at the live bits, which change as later messages arrive.
const CBitArray* AccountCliGetPvpUnlocks() {
    return &AccountGetContext().pvpUnlocks;
}

// Until the first text arrives the table is empty, and each unlock gets the fallback texts. The
// references avoid a copy, since the pointers handed out go into the stored strings.
void AccountCliPvpUnlockText(u32 unlock, u32, const char16_t** name, const char16_t** description) {
    const auto& texts = AccountGetContext().unlockTexts;
    static const AccountContext::UnlockText s_none;
    const AccountContext::UnlockText& text = unlock < texts.size() ? texts[unlock] : s_none;
    if (name) *name = text.name.empty() ? TextEncodeId(TEXT_UNKNOWN) : text.name.c_str();
    if (description) *description = text.description.empty() ? TextEncodeId(TEXT_EMPTY) : text.description.c_str();
}

// Promotions in the message are below 10, so ACCOUNT_PROMOTIONS can't be mistaken for one of them.
u32 AccountCliGetPromotion() {
    const TArray<u32>& promotions = AccountGetContext().promotions;
    return promotions.IsEmpty() ? ACCOUNT_PROMOTIONS : promotions[0];
}

// ---- What the server says ----

static void Refuse(const char* what, u32 value) {
    // Callers return right after this, so a refused message changes no state and reaches no frame.
    LogMsg(LOG_ERROR, "The game server names the unknown %s %u", what, value);
}

// The entry is used as an index unchecked: the limit in AccountMsgCount::FIELDS must not exceed
// ACCOUNT_FEATURES.
static void OnCount(const AccountMsgCount& msg) {
    AccountGetContext().counts[msg.entry] = {msg.total, msg.used};
    const UiMsgAccountCount count{msg.entry, msg.total, msg.used};
    FrameBroadcastMsg(UI_MSG_ACCOUNT_COUNT_SET, &count);
}

// Replaces the whole set. Words come in steps of 32 bits, so the last one may reach past `end`;
// those bits are cleared, lest they name things that don't exist. With an end of 70 and 3 words,
// bits 70 to 95 go. Fewer words than that need no clearing.
static void SetBits(CBitArray& bits, const u32* words, u32 count, u32 end) {
    bits.SetBytes({reinterpret_cast<const u8*>(words), count * sizeof(u32)});
    for (u32 bit = end; bit < 32 * count; ++bit)
        bits.ClearBit(bit);
}

static void OnSkills(const AccountMsgSkills& msg) {
    SetBits(AccountGetContext().skills, msg.words, msg.wordCount, SKILLS);
    FrameBroadcastMsg(UI_MSG_UNLOCKED_SKILLS_SET);
}

static void OnPvpUnlocks(const AccountMsgPvpUnlocks& msg) {
    AccountContext& context = AccountGetContext();
    SetBits(context.pvpUnlocks, msg.words, msg.wordCount, ITEM_PVP_UNLOCK_COUNT);
    // Tells an account without unlocks from one whose list hasn't come yet. A single unlock in
    // OnUnlocked doesn't set it.
    context.hasPvpUnlocks = true;
    FrameBroadcastMsg(UI_MSG_PVP_UNLOCKS_SET);
}

static void OnUnlockText(const AccountMsgUnlockText& msg) {
    auto& texts = AccountGetContext().unlockTexts;
    // Only the first text makes the table grow. After that its size stays, and msg.unlock fits
    // because the message field has the same limit.
    texts.resize(ITEM_PVP_UNLOCK_COUNT);
    texts[msg.unlock] = {msg.name, msg.description};
    FrameBroadcastMsg(UI_MSG_UNLOCK_ITEM);  // another text, no unlock
}

// The message carries the unlock as a plain number, since its range depends on the kind, so each
// case checks it before use. Items and skills are also stored; heroes and maps are only announced.
static void OnUnlocked(const AccountMsgUnlocked& msg) {
    AccountContext& context = AccountGetContext();
    switch (msg.kind) {
        case ACCOUNT_UNLOCK_HERO: {
            const CharHeroData* const hero = CharCliHeroFind(msg.unlock);
            if (!hero) return Refuse("hero", msg.unlock);
            return FrameBroadcastMsg(UI_MSG_UNLOCK_HERO, hero);
        }
        case ACCOUNT_UNLOCK_ITEM: {
            if (msg.unlock >= ITEM_PVP_UNLOCK_COUNT) return Refuse("PvP unlock", msg.unlock);
            context.pvpUnlocks.SetBit(msg.unlock);
            UiMsgUnlockItem item{msg.unlock, nullptr, nullptr, msg.iconFileId};
            // Takes the texts that came earlier with OnUnlockText, or the fallbacks. The item
            // lives on the stack, so listeners must not keep its address.
            AccountCliPvpUnlockText(msg.unlock, 0, &item.name, &item.description);
            return FrameBroadcastMsg(UI_MSG_UNLOCK_ITEM, &item);
        }
        case ACCOUNT_UNLOCK_MAP:
            if (msg.unlock >= MISSIONS) return Refuse("map", msg.unlock);
            return FrameBroadcastMsg(UI_MSG_UNLOCK_MAP, msg.unlock);
        case ACCOUNT_UNLOCK_SKILL:
            // Skill 0 means none and is refused as well.
            if (!msg.unlock || msg.unlock >= SKILLS) return Refuse("skill", msg.unlock);
            context.skills.SetBit(msg.unlock);
            return FrameBroadcastMsg(UI_MSG_UNLOCK_SKILL, msg.unlock);
    }
    // Each known kind has returned by now.
    Refuse("kind of unlock", msg.kind);
}

static void OnChanged(const AccountMsgChanged&) {
    FrameBroadcastMsg(UI_MSG_ACCOUNT_CHANGED);
    FrameBroadcastMsg(UI_MSG_UNLOCK_ITEM);  // the lists of PvP items sort by the allowed chapters
}

static void OnPromotions(const AccountMsgPromotions& msg) {
    TArray<u32>& promotions = AccountGetContext().promotions;
    // The message holds the full list, so the old one goes first. An empty message leaves no
    // promotion running.
    promotions.Truncate(0);
    promotions.Append(msg.promotions, msg.promotionCount);
}

static void OnAnnounce(const AccountMsgAnnounce& msg) {
    // `current` counts only for a repeated announcement and is passed on as 0 for the others.
    const UiMsgPromotion promotion{msg.promotion, msg.secondsLeft, msg.kind == ACCOUNT_ANNOUNCE_AGAIN ? msg.current : 0,
                                   msg.endTime};
    switch (msg.kind) {
        case ACCOUNT_ANNOUNCE:
            return FrameBroadcastMsg(UI_MSG_PROMOTION, &promotion);
        case ACCOUNT_ANNOUNCE_TIMED:
            return FrameBroadcastMsg(UI_MSG_PROMOTION_TIMED, &promotion);
        case ACCOUNT_ANNOUNCE_AGAIN:
            return FrameBroadcastMsg(UI_MSG_PROMOTION_REPEAT, &promotion);
    }
    Refuse("kind of announcement", msg.kind);
}

// A new handler must be listed here to be called; its parameter type tells which message it takes.
static const CMsgModule s_messages(MSG_CHANNEL_GAME, {},
                                   {MsgReceive<OnCount>(), MsgReceive<OnSkills>(), MsgReceive<OnPvpUnlocks>(),
                                    MsgReceive<OnUnlockText>(), MsgReceive<OnUnlocked>(), MsgReceive<OnChanged>(),
                                    MsgReceive<OnPromotions>(), MsgReceive<OnAnnounce>()});
