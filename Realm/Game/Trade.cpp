/*
 * Runs a trade from the request to the exchange. Both players hold the same Trade through a shared
 * pointer, and the two pointers are set together and cleared together. OnAsk creates it and
 * OnAgree starts it; from then on OnCommand passes each command to the matching Do, which changes
 * the sender's side and tells the partner. Items and gold must be submitted by both before either
 * can accept, and withdrawing an offer cancels both acceptances. Once both have accepted, Complete
 * moves everything at once.
 */
#include <algorithm>

#include "Game/Char/CharAskWire.h"
#include "Game/Item/ItemWire.h"
#include "Game/Trade/TradeWire.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Walking.h"
#include "Realm/Realm.h"

// The trade between two players. An offer only names things, which stay in their owner's bags; when the second player
// accepts, everything is checked once more and then changes hands in one step, or nothing does.

struct Trade {
    // A snapshot of the item as it was offered. HasOffer compares it with the real item, so that
    // an item changed after the offer, say by losing its upgrade, no longer passes for it.
    struct Entry {
        u32 itemId, count;
        const ItemKind* kind;  // as the partner was shown it
        u32 color;
        u32 componentId;  // of the upgrade that is on it, 0 none
        u32 pages;
        std::u16string owner;  // to whom it has been fitted
    };
    // Items can be added or removed only while isSubmitted is false. Once wasWithdrawn is set it
    // stays set for the rest of the trade, so each later submission gets a settling time, while a
    // first one can be accepted at once.
    struct Side {
        Player* player;
        std::vector<Entry> items = {};
        u32 gold = 0;
        bool isSubmitted = false, isAccepted = false;
        bool wasWithdrawn = false;
        f64 settlesAt = 0;  // until then the partner can't accept it
    };

    // The comparison serves as the index: for the second player it is true and picks sides[1],
    // otherwise sides[0]. Against tests the first player instead and so picks the other side. Both
    // expect a player who belongs to this trade.
    Side& Of(const Player& player) { return sides[sides[1].player == &player]; }
    Side& Against(const Player& player) { return sides[sides[0].player == &player]; }

    Side sides[2];  // who asked, and who was asked
    bool isStarted = false;
    f32 farthest = 0;  // apart; who goes farther away has ended it
};

namespace {

// Kept by the Do for TradeCmdAddItem, per side.
constexpr std::size_t MAX_ITEMS = 7;
// An acceptance that was on its way while the offer changed must not count for the new one.
constexpr f64 SETTLE_SECONDS = 1;

enum ETradeText : u32 { TEXT_NO_ROOM = 60761, TEXT_OFFER_GONE, TEXT_JUST_CHANGED, TEXT_PARTED = 62297 };

// Moving the pointer out leaves the player without a trade, and the local copy keeps the Trade
// alive while the partner's pointer is reset. The player himself is told nothing here; callers do
// that where he needs to know. Without a trade it does nothing.
void End(Player& player) {  // his partner hears of it
    const std::shared_ptr<Trade> trade = std::move(player.trade);
    if (!trade) return;
    Player& partner = *trade->Against(player).player;
    partner.trade.reset();
    partner.session->Say(TradeMsgStatus{.status = TRADE_CLOSED});
}

// Both players must have an agent in the zone.
f32 GetDistance(const Trade& trade) {
    return GetDistance(trade.sides[0].player->agent->point, trade.sides[1].player->agent->point);
}

void EndWhereTheyPart(CZone& zone, f32) {
    for (Player* const player : zone.GetPlayers()) {
        if (!player->trade || !player->trade->isStarted) continue;
        // Reaching the limit exactly already ends the trade.
        if (GetDistance(*player->trade) < player->trade->farthest) continue;
        // Fetched before End, which takes away the trade that leads to him. The loop may come to
        // the partner later, but he has no trade by then and is passed over, so both are told
        // once.
        Player& partner = *player->trade->Against(*player).player;
        End(*player);
        player->session->Say(TradeMsgStatus{.status = TRADE_CLOSED});
        for (const Player* const each : {player, &partner})
            Refuse(*each, TEXT_PARTED);
    }
}

// ---- The beginning ----

void OnAsk(Player& player, const CharAskTrade& wish) {
    const Agent* const agent = player.zone->Find(wish.agentId);
    if (!agent || !agent->player || agent == player.agent) return Refuse(player, TEXT_BAD_TARGET);
    if (player.trade && player.trade->Against(player).player == agent->player) return;  // both ask at the same time
    // A trade that has started isn't dropped for a new request. One still waiting for an answer
    // is, by the End below, even if the new request is then refused.
    if (player.trade && player.trade->isStarted) return Refuse(player, TEXT_NOT_NOW);
    End(player);
    Player& partner = *agent->player;
    // Any trade makes the partner busy, even an unanswered request. Being ignored gives the same
    // answer as being busy.
    if (partner.trade || partner.account->Ignores(*player.account)) return Refuse(player, TEXT_BUSY);
    // The order matters: the one who asks is sides[0], and OnAgree lets only sides[1] agree.
    player.trade = partner.trade = std::make_shared<Trade>(Trade{{{&player}, {&partner}}});
    partner.session->Say(TradeMsgRequest{.partnerNumber = player.number});
}

void OnAgree(Player& player, const TradeCmdAgree& wish) {
    Trade* const trade = player.trade.get();
    if (!trade || trade->isStarted || trade->sides[1].player != &player) return;
    // The number ties the agreement to the one who asked, so a late answer to an earlier request
    // doesn't start a trade with somebody else.
    if (trade->sides[0].player->number != wish.partnerNumber) return;
    trade->isStarted = true;
    // The leeway is added to the distance at which they begin, so players who start far apart
    // aren't parted at once by EndWhereTheyPart.
    trade->farthest = GetDistance(*trade) + 3 * TALK_REACH;
    for (const Trade::Side& side : trade->sides)
        side.player->session->Say(TradeMsgStarted{.partnerNumber = trade->Against(*side.player).player->number});
}

// Also turns down a request that hasn't started, and reports success even if there was no trade.
void OnCancel(Player& player, const TradeCmdCancel&) {
    End(player);
    player.session->Say(TradeMsgResult{.isDone = true});
}

// ---- Checks ----

const Item* FindCarried(Player& player, u32 itemId) {
    // Items that he owns but doesn't carry count as not found, so moving an offered item out of
    // the bags voids the offer.
    const std::optional<Place> place = player.sheet.inventory.Find(itemId);
    return place && place->IsCarried() ? player.sheet.inventory.At(*place).get() : nullptr;
}

u32 GetComponentId(const Item& item) {
    return item.component ? item.component->id : 0;
}

// Kinds are compared by address. More than was offered may be there: with 5 offered of a stack of
// 20, the stack may shrink to 5 but not to 4. An offer without items passes if the gold is there.
bool HasOffer(const Trade::Side& side) {
    return side.gold <= side.player->sheet.inventory.gold && std::ranges::all_of(side.items, [&](const auto& entry) {
               const Item* const item = FindCarried(*side.player, entry.itemId);
               return item && &item->kind == entry.kind && item->color == entry.color &&
                      GetComponentId(*item) == entry.componentId && item->pages == entry.pages &&
                      item->owner == entry.owner && item->quantity >= entry.count;
           });
}

// Plays through on a copy of his cells what giving and getting will do.
bool HasRoom(const Trade::Side& own, const Trade::Side& other) {
    Inventory& inventory = own.player->sheet.inventory;
    struct Cell : Stack {
        Place place;
    };
    std::vector<Cell> cells;
    for (const Place& place : inventory.GetPlaces()) {
        if (!place.IsCarried()) continue;
        const Item* const item = inventory.At(place).get();
        const auto given = std::ranges::find(own.items, item ? item->id : 0, &Trade::Entry::itemId);
        // HasOffer must have passed before, or the subtraction could go below zero. A cell that
        // gives everything away keeps its kind but has quantity 0, which counts as empty below.
        const u32 left = item ? item->quantity - (given == own.items.end() ? 0 : given->count) : 0;
        cells.push_back({{item ? &item->kind : nullptr, left}, place});
    }
    // Stacks are filled up first, and the rest needs one free cell: if 30 arrive and a stack has
    // room for 10, the other 20 go to a cell that takes this kind. ItemsGive does the real placing
    // later, so both have to agree on how things are placed.
    for (const Trade::Entry& entry : other.items) {
        u32 left = entry.count;
        for (Cell& cell : cells) {
            if (!cell.quantity || cell.kind != entry.kind || !(entry.kind->flags & ITEM_FLAG_STACKABLE)) continue;
            const u32 moved = std::min(left, ITEM_STACK_SIZE_MAX - cell.quantity);
            cell.quantity += moved;
            left -= moved;
        }
        if (!left) continue;
        const auto free = std::ranges::find_if(
            cells, [&](const Cell& cell) { return !cell.quantity && cell.place.IsFor(*entry.kind); });
        if (free == cells.end()) return false;
        free->kind = entry.kind;
        free->quantity = left;
    }
    // Having 100, giving 30 and getting 50 makes 120. HasOffer has made sure that he has what he
    // gives, so the subtraction comes first without wrapping.
    return inventory.gold - own.gold + other.gold <= ITEM_GOLD_MAX;
}

// Both offers are checked before any room, because HasRoom counts on the offered quantities being
// there. The message to both names the player on whose side it failed.
bool CanComplete(Trade& trade) {  // else both hear why not
    const auto refuse = [&](u32 text, const Trade::Side& cause) {
        for (const Trade::Side& side : trade.sides)
            Refuse(*side.player, CText(text, {{TEXT_STR1, cause.player->character.c_str()}}));
        return false;
    };
    for (const Trade::Side& side : trade.sides)
        if (!HasOffer(side)) return refuse(TEXT_OFFER_GONE, side);
    for (const Trade::Side& side : trade.sides)
        if (!HasRoom(side, trade.Against(*side.player))) return refuse(TEXT_NO_ROOM, side);
    return true;
}

// ---- The exchange ----

std::vector<ItemPtr> TakeOffer(const Trade::Side& side) {
    std::vector<ItemPtr> items;
    for (const Trade::Entry& entry : side.items) {
        // Find is used without a check, which holds only because CanComplete has just passed.
        items.push_back(ItemsTake(*side.player, *side.player->sheet.inventory.Find(entry.itemId), entry.count));
        // The same id means that the item itself has left the bags, not a part split off its
        // stack, so the owner's client must forget it.
        if (items.back()->id == entry.itemId) side.player->session->Say(ItemMsgGone{.itemId = entry.itemId});
    }
    return items;
}

// The pointer is taken by value: OnCommand passes the player's own pointer, which the loop resets,
// and this copy keeps the Trade alive until the end.
void Complete(const std::shared_ptr<Trade> trade) {
    for (const Trade::Side& side : trade->sides) {  // first, while the clients still know the items by these ids
        side.player->session->Say(TradeMsgStatus{.status = TRADE_LOCKED});
        side.player->session->Say(TradeMsgStatus{.status = TRADE_COMPLETE});
        side.player->trade.reset();
    }
    // Both offers are taken out before anything is given, so the cells that HasRoom counted as
    // freed really are free.
    std::vector<ItemPtr> taken[] = {TakeOffer(trade->sides[0]), TakeOffer(trade->sides[1])};
    for (u32 i = 0; i < 2; ++i) {
        Player& player = *trade->sides[i].player;
        for (ItemPtr& item : taken[1 - i])
            ItemsGive(player, std::move(item));
        // If side 0 gives 100 and side 1 gives 30, side 0 gets 30 - 100 = -70 and side 1 gets 70.
        // The casts let the difference be negative.
        ItemsAddGold(player, static_cast<i32>(trade->sides[1 - i].gold) - static_cast<i32>(trade->sides[i].gold));
    }
    trade->sides[0].player->zone->realm.accounts.SetChanged();
}

// ---- Commands of a trade that has begun; they answer whether they were done ----

bool Do(Trade::Side& own, Trade::Side& other, const TradeCmdAddItem& wish) {
    const Item* const item = FindCarried(*own.player, wish.itemId);
    // An item can be offered once, so a different count means removing it and adding it again.
    if (own.isSubmitted || !item || item->kind.flags & ITEM_FLAG_BOUND || !wish.count || wish.count > item->quantity ||
        own.items.size() == MAX_ITEMS || std::ranges::count(own.items, item->id, &Trade::Entry::itemId))
        return false;
    own.items.push_back(
        {item->id, wish.count, &item->kind, item->color, GetComponentId(*item), item->pages, item->owner});
    // Until the offer is submitted, the partner learns only how many entries it has.
    other.player->session->Say(TradeMsgOfferCount{.count = static_cast<u32>(own.items.size())});
    return true;
}

bool Do(Trade::Side& own, Trade::Side& other, const TradeCmdRemoveItem& wish) {
    // Takes the whole entry away; nothing erased means that it wasn't offered.
    if (own.isSubmitted || !std::erase_if(own.items, [&](const auto& entry) { return entry.itemId == wish.itemId; }))
        return false;
    other.player->session->Say(TradeMsgOfferCount{.count = static_cast<u32>(own.items.size())});
    return true;
}

bool Do(Trade::Side& own, Trade::Side& other, const TradeCmdSubmit& wish) {
    if (own.isSubmitted) return false;
    // Set before the check, because HasOffer reads the gold from the side. If the check fails, the
    // next submission overwrites it.
    own.gold = wish.gold;
    if (!HasOffer(own)) {
        Refuse(*own.player, CText(TEXT_OFFER_GONE, {{TEXT_STR1, own.player->character.c_str()}}));
        return false;
    }
    own.isSubmitted = true;
    // Submitted again at 10.0, the offer can be accepted from 11.0 on.
    if (own.wasWithdrawn) own.settlesAt = own.player->zone->now + SETTLE_SECONDS;
    for (const Trade::Entry& entry : own.items) {
        // The item is described before the message that names it by its id, which the partner's
        // client may not know yet.
        ItemDescribe(*other.player->session, *FindCarried(*own.player, entry.itemId));
        other.player->session->Say(TradeMsgItem{.itemId = entry.itemId, .count = entry.count});
    }
    other.player->session->Say(TradeMsgGold{.gold = own.gold});
    return true;
}

bool Do(Trade::Side& own, Trade::Side& other, const TradeCmdRevoke&) {
    if (!own.isSubmitted) return false;
    // The partner's acceptance was for the old offer, so it goes as well. His own offer stays
    // submitted.
    own.isSubmitted = own.isAccepted = other.isAccepted = false;
    own.wasWithdrawn = true;
    other.player->session->Say(TradeMsgWithdrawn{.mustAcceptAgain = true});
    return true;
}
// Taking back an acceptance withdraws the whole offer, so it has to be submitted again before
// anyone can accept.
bool Do(Trade::Side& own, Trade::Side& other, const TradeCmdUnaccept&) {
    return Do(own, other, TradeCmdRevoke{});
}

bool Do(Trade::Side& own, Trade::Side& other, const TradeCmdAccept&) {
    if (!own.isSubmitted || !other.isSubmitted || own.isAccepted) return false;
    if (own.player->zone->now < other.settlesAt) {
        Refuse(*own.player, TEXT_JUST_CHANGED);
        return false;
    }
    // Runs at the first acceptance and again at the second: nothing is reserved in between, so
    // bags and gold may have changed.
    if (!CanComplete(*own.player->trade)) return false;
    own.isAccepted = true;
    other.player->session->Say(TradeMsgAccepted{});
    return true;
}

// The type of the command picks the Do. Each command is answered, with false when no trade has
// started. Complete follows directly on the second acceptance, so nothing can change between its
// CanComplete and the exchange.
template <class Command>
void OnCommand(Player& player, const Command& wish) {
    Trade* const trade = player.trade && player.trade->isStarted ? player.trade.get() : nullptr;
    const bool isDone = trade && Do(trade->Of(player), trade->Against(player), wish);
    player.session->Say(TradeMsgResult{.isDone = isDone});
    if (isDone && trade->sides[0].isAccepted && trade->sides[1].isAccepted) Complete(player.trade);
}

// A player who leaves ends his trade, whether it has started or is only a request.
const CGameModule s_module({GameReceive<OnAsk>(), GameReceive<OnAgree>(), GameReceive<OnCancel>(),
                            GameReceive<OnCommand<TradeCmdAddItem>>(), GameReceive<OnCommand<TradeCmdRemoveItem>>(),
                            GameReceive<OnCommand<TradeCmdSubmit>>(), GameReceive<OnCommand<TradeCmdRevoke>>(),
                            GameReceive<OnCommand<TradeCmdUnaccept>>(), GameReceive<OnCommand<TradeCmdAccept>>()},
                           {.leave = [](CGameSession& session) { End(session.GetPlayer()); },
                            .pass = EndWhereTheyPart});

}  // namespace
