/*
 * The tests put players from a sample world into a realm, let them ask for things as a client
 * would, and then look at what has become of their inventories, their companions or the messages
 * they heard. Give and the Items functions arrange things without a request where a test needs a
 * certain state first. Keep writes a sheet and reads it back, to show what outlasts a change of
 * map. What a player has heard piles up until Forget, so some tests call that before the request
 * whose answer matters. The last test has no players and works out prices from the world's own
 * tables.
 */
#include "Game/Account/AccountWire.h"
#include "Game/Chat/ChatConstWire.h"
#include "Game/Chat/ChatWire.h"
#include "Game/Item/ItemWire.h"
#include "Game/RealmPlay.h"
#include "Realm/Game/Builds.h"
#include "Realm/Game/Companions.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Quests.h"
#include "Realm/Game/Unlocks.h"

// What people on Salters' Quay do for players, and what becomes of things there.

namespace {

constexpr char16_t ANNA[] = u"Anna Of The Tarn", BJARNE[] = u"Bjarne Stonehand", CORIN[] = u"Corin Reedcutter";
constexpr u32 LANDING = 0, QUAY = 2;

// googletest builds a new fixture for each test, so a test may change the world or the accounts
// without disturbing the next.
class RealmMarket : public testing::Test {
protected:
    RealmMarket() { LoadSampleWorld(m_realm); }
    void Give(CTestPlayer& player, const char16_t* key, u32 quantity = 1) {
        ItemsGive(*player, MakeItem({m_realm.world.FindItem(key), quantity}, 1));
    }
    // As the character is kept between two maps.
    Sheet Keep(CTestPlayer& player) {
        Character character = *player->account->Find(player->character.c_str());
        SheetKeep(player->sheet, player->account, &character);
        return SheetLoad(m_realm.world, *player->account, character).value();
    }
    CRealm m_realm;
};

Item& GetWeapon(CTestPlayer& player) {
    return *player.GetInventory().At({BAG_WORN, ITEM_EQUIP_PRIMARY_HAND});
}

}  // namespace

TEST_F(RealmMarket, AFittedWeaponServesItsOwnerOnly) {
    CTestPlayer anna(m_realm, ANNA, QUAY);
    const u32 weapon = GetWeapon(anna).id, most = GetWeapon(anna).GetWeapon().most;
    const CharAskTransact fit{
        .service = CHAR_TRANSACTION_CUSTOMIZE, .goldGiven = 100, .giveCount = 1, .give = {weapon}};
    anna.Ask(fit);
    EXPECT_TRUE(GetWeapon(anna).owner.empty()) << "nobody is there";
    anna.TalkTo(u"Engraver");
    const u32 gold = anna.GetInventory().gold;
    // The second request finds a weapon that is fitted already and must cost nothing, so the gold
    // is down by 100 and not by 200.
    for (u32 times = 0; times < 2; ++times)
        anna.Ask(fit);
    EXPECT_EQ(anna.GetInventory().gold, gold - 100);
    EXPECT_GT(GetWeapon(anna).GetWeapon().most, most);
    GetWeapon(anna).isSharp = true;

    const Sheet kept = Keep(anna);
    const Item& sword = *kept.inventory.GetWorn(ITEM_EQUIP_PRIMARY_HAND);
    EXPECT_EQ(sword.owner, ANNA);
    EXPECT_TRUE(sword.isSharp);

    CTestPlayer corin(m_realm, CORIN, QUAY);
    const Place place = corin.GetInventory().FindFree(sword.kind).value();
    // The sword is handed over directly, since only the wearing is to be tested. It keeps Anna as
    // its owner, so Corin's request must leave it in the bag.
    ItemsPut(*corin, place, ItemsTake(*anna, {BAG_WORN, ITEM_EQUIP_PRIMARY_HAND}, 1));
    corin.Ask(CharAskEquip{.itemId = weapon});
    EXPECT_TRUE(corin.GetInventory().At(place));
}

TEST_F(RealmMarket, WeaponsGoFromHandToHandAndOntoTheTrash) {
    CTestPlayer anna(m_realm, ANNA, QUAY);
    for (const u32 hero : {1, 2})
        CompanionHire(*anna, *m_realm.world.FindHero(hero));
    const Agent &first = *anna->zone->Find(anna->companions[0].agentId),
                &second = *anna->zone->Find(anna->companions[1].agentId);
    const auto getHeld = [](const Agent& agent) { return ItemGetWorn(agent, 0) ? ItemGetWorn(agent, 0)->id : 0; };
    const u32 sword = GetWeapon(anna).id, firsts = getHeld(first), seconds = getHeld(second);
    anna.Ask(CharAskHeroEquip{.agentId = first.id, .itemId = sword});
    EXPECT_EQ(getHeld(first), sword);
    EXPECT_FALSE(anna.GetInventory().GetWorn(0));
    EXPECT_TRUE(anna.GetInventory().Find(firsts));
    // Taken from one hero for another, the sword leaves the first with nothing; the second's old
    // weapon goes to Anna and not across to the first.
    anna.Ask(CharAskHeroEquip{.agentId = second.id, .itemId = sword});
    EXPECT_EQ(getHeld(first), 0u);
    EXPECT_EQ(getHeld(second), sword);
    EXPECT_TRUE(anna.GetInventory().Find(seconds));
    anna.Ask(CharAskEquip{.itemId = sword});
    EXPECT_EQ(GetWeapon(anna).id, sword);
    EXPECT_EQ(getHeld(second), 0u);

    anna.Ask(CharAskHeroEquip{.agentId = first.id, .itemId = firsts});
    // The hero still holds this one, so destroying it must empty a hand that is not in Anna's own
    // inventory.
    anna.Ask(ItemCmdDestroy{.itemId = firsts});
    EXPECT_EQ(getHeld(first), 0u);
    EXPECT_TRUE(anna.HasHeard(ItemMsgGone{.itemId = firsts}));
    Bag(&bags)[ITEM_BAG_SLOTS + 1] = anna.GetInventory().bags;
    const u32 backpack = bags[0].item->id, pouch = bags[1].item->id;
    Give(anna, u"Amber");
    const Place amber = *anna.GetInventory().Find(anna.GetItemId(u"Amber"));
    // Place {1, 0} is the first cell of the pouch, which therefore is not empty when both bags are
    // to be destroyed.
    ItemsSwap(*anna, amber, {1, 0});
    for (const u32 bag : {backpack, pouch})
        anna.Ask(ItemCmdDestroy{.itemId = bag});
    EXPECT_TRUE(bags[0].item && bags[1].item) << "the first one, and one that isn't empty";
    ItemsSwap(*anna, {1, 0}, amber);
    anna.Ask(ItemCmdDestroy{.itemId = pouch});
    EXPECT_FALSE(bags[1].item);
}

TEST_F(RealmMarket, AChangeOfWeaponsThatFailsChangesNothing) {
    CTestPlayer anna(m_realm, ANNA, QUAY);
    Inventory& inventory = anna.GetInventory();
    inventory.At({BAG_WORN, 1}) = MakeItem({m_realm.world.FindItem(u"Shield")}, 0);
    ItemsSettle(*anna);
    const u32 sword = GetWeapon(anna).id, shield = inventory.GetWorn(1)->id;
    while (inventory.FindFree(*m_realm.world.FindItem(u"Axe")))
        Give(anna, u"Axe");
    Give(anna, u"Bow");  // waits, and takes both hands
    // One cell is free now, but the bow would send two things into the bags, sword and shield. The
    // change must be refused before either has been moved, or be taken back whole.
    inventory.At({0, 0}) = {};
    anna.Ask(CharAskEquip{.itemId = anna.GetItemId(u"Bow")});
    EXPECT_EQ(GetWeapon(anna).id, sword);
    ASSERT_TRUE(inventory.GetWorn(1));
    EXPECT_EQ(inventory.GetWorn(1)->id, shield);
}

TEST_F(RealmMarket, AFittedWeaponKnowsItsOwnersNewName) {
    CTestPlayer anna(m_realm, ANNA, QUAY);
    GetWeapon(anna).owner = ANNA;
    Account& account = *anna->account;
    SheetKeep(anna->sheet, &account, account.Find(ANNA));
    CTestPlayer bjarne(m_realm, BJARNE, QUAY);  // whom she serves
    ItemPtr lent = MakeItem({m_realm.world.FindItem(u"Axe"), 1}, 1);
    lent->owner = ANNA;
    // A second character of the same account has a hero with a weapon of Anna's. The renaming has
    // to reach into that sheet too, for an owner is known by name: left with the old one, the axe
    // would belong to nobody.
    bjarne->sheet.heroHands[HERO_MERCENARY][0] = std::move(lent);
    SheetKeep(bjarne->sheet, &account, account.Find(BJARNE));
    BuildNameAccount(*bjarne, ANNA);
    account.holdings.features[FEATURE_RENAMES] = 1;
    AuthCharacterPaidRename request{};
    StrCopy(request.oldName, ANNA, AUTH_NAME);
    StrCopy(request.newName, u"Anna Oak", AUTH_NAME);
    CTestLogin(m_realm, account).Ask(request);
    const Character* const renamed = account.Find(u"Anna Oak");
    ASSERT_TRUE(renamed);
    const Sheet sheet = SheetLoad(m_realm.world, account, *renamed).value();
    EXPECT_EQ(sheet.inventory.GetWorn(ITEM_EQUIP_PRIMARY_HAND)->owner, renamed->name);
    Sheet other = SheetLoad(m_realm.world, account, *account.Find(BJARNE)).value();
    EXPECT_EQ(other.heroHands[HERO_MERCENARY][0]->owner, renamed->name);
    EXPECT_TRUE(std::ranges::equal(account.notes[u"AccountName"], renamed->name)) << "so does the account";
}

TEST_F(RealmMarket, WhatOneHasAlreadyCountsForAQuestWithoutBeingNews) {
    CTestPlayer anna(m_realm, ANNA, LANDING);
    const Quest& quest = *m_realm.world.FindQuest(2);
    ASSERT_EQ(anna.Count(u"Tusk"), 1u);
    ChatMsgText news{.commType = COMM_SYSTEM, .codedText = {}};
    CText(TEXT_QUEST_UPDATED, {{TEXT_CODED1, CText(quest.texts + QUEST_TEXT_NAME).Get()}}).CopyTo(news.codedText);
    anna.Forget();
    QuestAccept(*anna, quest);
    // She starts with one tusk, and this step brings the progress to 1 without a message. Only the
    // tusk given later is to be announced.
    QuestStep(*anna);
    EXPECT_FALSE(anna.HasHeard(news)) << "the quest is new";
    EXPECT_EQ(anna->sheet.quests[quest.number].progress, 1u);
    Give(anna, u"Tusk");
    QuestStep(*anna);
    EXPECT_TRUE(anna.HasHeard(news));
}

TEST_F(RealmMarket, ARewardThatFindsNoRoomWaitsInTheNextOutpost) {
    CTestPlayer anna(m_realm, ANNA, LANDING);
    Give(anna, u"Tusk", 3);
    anna.TalkTo(u"Collector");
    const Quest& quest = *m_realm.world.FindQuest(2);
    QuestAccept(*anna, quest);
    // Hammers fill the bags until iron would find no place either, so both bows have to wait in
    // the auxiliary bag, where Count does not see them.
    while (anna.GetInventory().FindFree(*m_realm.world.FindItem(u"Iron")))
        Give(anna, u"Hammer");
    Give(anna, u"Bow");
    Give(anna, u"Bow");
    EXPECT_EQ(anna.Count(u"Bow"), 0u);
    Inventory& inventory = anna.GetInventory();
    const u32 bag = inventory.bags[BAG_SLOT_AUXILIARY].id;
    ASSERT_EQ(inventory.bags[BAG_SLOT_AUXILIARY].cells.size(), 2u);
    EXPECT_EQ(Keep(anna).inventory.bags[BAG_SLOT_AUXILIARY].cells.size(), 2u);

    anna.Ask(ItemCmdMove{.itemId = anna.GetItemId(u"Iron"), .bagId = bag, .cell = 0});
    EXPECT_EQ(inventory.At({BAG_SLOT_AUXILIARY, 0})->kind.key, u"Bow") << "nothing is put there";
    // One hammer less makes room for one bow, so taking all gets the first and leaves the second
    // waiting.
    ItemsDestroy(*anna, *inventory.Find(anna.GetItemId(u"Hammer")), 1);
    anna.Ask(ItemCmdTakeAll{.bagId = bag});
    EXPECT_EQ(anna.Count(u"Bow"), 1u);
    ItemsDestroy(*anna, *inventory.Find(anna.GetItemId(u"Hammer")), 1);
    anna.Ask(ItemCmdTakeAll{.bagId = bag});
    EXPECT_EQ(anna.Count(u"Bow"), 2u);
    EXPECT_FALSE(Keep(anna).inventory.bags[BAG_SLOT_AUXILIARY].id) << "it is empty";
}

TEST_F(RealmMarket, WhatTheWorldHasLostComesBackWithIt) {
    CTestPlayer anna(m_realm, ANNA, LANDING);
    Give(anna, u"Tusk", 2);
    GetWeapon(anna).isSharp = true;
    GetWeapon(anna).component = MakeItem({m_realm.world.FindItem(u"Hilt")}, 0);
    Character character = *anna->account->Find(ANNA);
    SheetKeep(anna->sheet, anna->account, &character);
    const auto change = [&](u32 by) {
        for (ItemKind& kind : m_realm.world.items)
            if (kind.key == u"Sword" || kind.key == u"Tusk") kind.number += by;
    };
    // With their numbers moved by 5000, the sword and the tusks in the kept sheet name kinds the
    // world no longer has.
    change(5000);
    Sheet sheet = SheetLoad(m_realm.world, *anna->account, character).value();
    EXPECT_FALSE(sheet.inventory.GetWorn(ITEM_EQUIP_PRIMARY_HAND));
    // Kept once more while the world still lacks them: what could not be loaded has to be written
    // out again, or this would lose it for good.
    SheetKeep(sheet, anna->account, &character);
    // Unsigned arithmetic wraps, so adding 0u - 5000 takes the 5000 off again.
    change(0u - 5000);
    sheet = SheetLoad(m_realm.world, *anna->account, character).value();
    const std::vector<ItemPtr>& waiting = sheet.inventory.bags[BAG_SLOT_AUXILIARY].cells;
    // They come back into the waiting bag, not where they were: the tusks as one stack of 1 + 2
    // pieces, then the sword with its hilt.
    ASSERT_EQ(waiting.size(), 2u);
    EXPECT_EQ(waiting[0]->quantity, anna.Count(u"Tusk"));
    EXPECT_TRUE(waiting[1]->isSharp);
    EXPECT_EQ(waiting[1]->component->kind.key, u"Hilt");
    EXPECT_TRUE(sheet.inventory.absent.empty());
}

TEST_F(RealmMarket, TheFifthBagTakesOnlyWhatCanBeWorn) {
    CTestPlayer anna(m_realm, ANNA, LANDING);
    Inventory& inventory = anna.GetInventory();
    inventory.OpenBag(BAG_SLOT_PACK, MakeItem({m_realm.world.FindItem(u"Pack")}, 0), 10);
    const u32 pack = inventory.bags[BAG_SLOT_PACK].id;
    const auto isEmpty = [&] { return std::ranges::count(inventory.bags[BAG_SLOT_PACK].cells, ItemPtr()) == 10; };
    anna.Ask(ItemCmdMove{.itemId = anna.GetItemId(u"Iron"), .bagId = pack, .cell = 0});
    // The loop ends when no place for a letter is left. If the pack counted as one, letters would
    // land there and isEmpty would tell.
    while (inventory.FindFree(*m_realm.world.FindItem(u"Letter")))
        Give(anna, u"Letter");
    EXPECT_TRUE(isEmpty());
    anna.Ask(ItemCmdExchangeBags{.fromBagSlot = 1, .toBagSlot = BAG_SLOT_PACK});
    EXPECT_TRUE(isEmpty());
    Give(anna, u"Sword");
    EXPECT_FALSE(isEmpty());
}

TEST_F(RealmMarket, ARuneGoesOnArmourOfItsProfession) {
    CTestPlayer anna(m_realm, ANNA, QUAY);
    const Item& cap = *anna.GetInventory().At(anna.GetInventory().Find(anna.GetItemId(u"LeatherHead")).value());
    // An upgrade takes two requests: the first names the item to be changed, the second the rune
    // to put in.
    const auto put = [&](const char16_t* rune) {
        Give(anna, rune);
        anna.Ask(ItemCmdUpgradeStart{.inventoryId = INVENTORY_OWN, .targetItemId = cap.id});
        anna.Ask(ItemCmdUpgradeStep{.inventoryId = INVENTORY_OWN, .componentItemId = anna.GetItemId(rune)});
    };
    put(u"MenderRune");
    EXPECT_FALSE(cap.component);
    put(u"WardenRune");
    ASSERT_TRUE(cap.component);
    EXPECT_EQ(cap.GetArmor(), cap.kind.armor + 7);
}

TEST_F(RealmMarket, TheClientHearsOfStorageThatWasBought) {
    // Set before she enters, because the count is among the messages a player gets on arriving.
    m_realm.accounts.Find(u"anna@example.org")->holdings.features[FEATURE_STORAGE_PANES] = 4;
    CTestPlayer anna(m_realm, ANNA, LANDING);
    EXPECT_TRUE(anna.HasHeard(AccountMsgCount{.entry = 100, .total = 4}));
    EXPECT_TRUE(anna.GetInventory().bags[BAG_SLOT_STORAGE + 4].id);
}

TEST_F(RealmMarket, OthersHearThatACapeIsHidden) {
    CTestPlayer anna(m_realm, ANNA, LANDING), corin(m_realm, CORIN, LANDING);
    // Drops what Corin heard on arriving, so that an event from then can't pass for the answer.
    corin.Forget();
    anna.Ask(CharAskVisibility{.setBits = 0, .clearBits = CHAR_VISIBLE_CAPE});
    EXPECT_TRUE(corin.HasHeard(CharMsgEvent{.agentId = anna->agent->id, .event = CHAR_EVENT_CAPE, .value = 0}));
}

TEST_F(RealmMarket, PeopleGreetWhoeverComesNearOnce) {
    CTestPlayer anna(m_realm, ANNA, QUAY);
    const Agent& dyer = anna.Find(u"Dyer");
    const auto isGreeted = [&] {
        anna.Forget();
        anna.Pass(2);
        return anna.HasHeard(CharMsgEvent{.agentId = dyer.id, .event = CHAR_EVENT_GREET});
    };
    // Going away makes a new greeting possible, so the second round repeats the first; staying
    // near does not, so the third question of each round gets no greeting.
    for (u32 times = 0; times < 2; ++times) {
        WalkPlace(*anna->agent, dyer.point + Coord2f{0, 2000});
        EXPECT_FALSE(isGreeted());
        WalkPlace(*anna->agent, dyer.point + Coord2f{0, 100});
        EXPECT_TRUE(isGreeted());
        EXPECT_FALSE(isGreeted());
    }
}

TEST_F(RealmMarket, PointsUnlockWhatIsLocked) {
    CTestPlayer corin(m_realm, CORIN, QUAY);
    const Person& runa = *m_realm.world.FindPerson(u"Runa");
    const CharAskHeroAdd call{.hero = runa.hero};
    // The top 8 bits say what is to be unlocked and the lower 24 which one.
    const CharAskChoice unlock{.choice = CHAR_TRANSACTION_UNLOCK_HERO << 24 | runa.hero};
    corin.TalkTo(u"Quartermaster");
    corin.Ask(unlock);
    corin.Ask(call);
    EXPECT_TRUE(corin->companions.empty());
    UnlocksWinPoints(*corin, 6000);
    const u32 points = UnlocksGetPoints(*corin).left;
    for (u32 times = 0; times < 2; ++times)
        corin.Ask(unlock);
    EXPECT_EQ(UnlocksGetPoints(*corin).left, points - 6000);
    corin.Ask(call);
    EXPECT_EQ(corin->companions.size(), 1u);
    for (const u32 skill : runa.build.bar)
        EXPECT_TRUE(!skill || UnlocksHasHeroWith(*corin, skill)) << "taken off her bar it can be put back";

    constexpr u32 WARDENS = 1 << 16, FIRM_FOOTING = 345;
    // The four requests together may spend 1000 points, as 7000 against the 6000 before shows. The
    // last number fills all 24 bits left below the transaction, so it arrives whole and has to be
    // turned down as a skill.
    for (const u32 number : {WARDENS, FIRM_FOOTING, 0xFFFFu, 0xFFFFFFu})
        corin.Ask(CharAskChoice{.choice = CHAR_TRANSACTION_UNLOCK_SKILL << 24 | number});
    EXPECT_TRUE(UnlocksHasSkill(*corin, FIRM_FOOTING));
    EXPECT_EQ(UnlocksGetPoints(*corin).left, points - 7000);
}

TEST_F(RealmMarket, APvpCharacterArmsItsHeroes) {
    CTestPlayer anna(m_realm, ANNA, LANDING);
    anna->sheet.chapter = 0;
    CompanionHire(*anna, *m_realm.world.FindHero(1));
    constexpr u32 HERO_INVENTORY = INVENTORY_OWN + 1, AXE = 2, HEAVY = 1;
    ItemCmdCreatePvp axe{};
    axe.inventoryId = HERO_INVENTORY;
    axe.pvpItemIndex = AXE;
    axe.unlockCount = 1;
    axe.unlockIds[0] = HEAVY;
    anna.Forget();
    anna.Ask(axe);
    const Item& held = *anna->sheet.heroHands.at(1)[ITEM_EQUIP_PRIMARY_HAND];
    EXPECT_EQ(ItemGetPvpIndex(held), AXE);
    EXPECT_EQ(GetWeapon(anna).kind.key, u"Sword");
    EXPECT_TRUE(anna.HasHeard(
        ItemMsgPvpInfo{.inventoryId = HERO_INVENTORY, .wordCount = 7, .words = {0, AXE, 1, HEAVY, 0, 0, 0}}));
    axe.inventoryId = 99;
    anna.Ask(axe);
    EXPECT_EQ(GetWeapon(anna).kind.key, u"Sword");
}

TEST_F(RealmMarket, APvpCharacterChangesWhatItStartsWith) {
    constexpr u32 HEAVY = 1, BLUE = 4;
    for (const char16_t* const name : {ANNA, u"Finn Fletcher", u"Wilda Thorn", u"Mina Lute", u"Lars Wick"}) {
        CTestPlayer player(m_realm, name, LANDING);
        player->sheet.chapter = 0;
        Inventory& inventory = player.GetInventory();
        for (u32 slot = 0; slot < ITEM_EQUIP_COSTUME_1; ++slot) {
            if (!inventory.GetWorn(slot)) continue;
            // The key is copied, because the request replaces the item it is read from.
            const std::u16string key = inventory.GetWorn(slot)->kind.key;
            SCOPED_TRACE(PlatPathToNative(name) + ": " + PlatPathToNative(key.c_str()));
            ItemCmdCreatePvp change{};
            change.inventoryId = INVENTORY_OWN;
            change.equipSlot = slot;
            change.dye = BLUE;
            // The comparison gives 1 for the weapon and 0 for armour. The id is filled in either
            // way, so for armour the count alone must keep the upgrade off.
            change.unlockCount = slot == ITEM_EQUIP_PRIMARY_HAND;
            change.unlockIds[0] = HEAVY;
            player.Ask(change);
            const Item& made = *inventory.GetWorn(slot);
            EXPECT_TRUE(made.kind.flags & ITEM_FLAG_PVP);
            EXPECT_EQ(made.kind.key, key);
            EXPECT_EQ(made.color, BLUE);
            EXPECT_EQ(made.upgrades[0], slot == ITEM_EQUIP_PRIMARY_HAND ? HEAVY : 0);
        }
    }
}

// Else anybody could go round between them for ever.
TEST_F(RealmMarket, NothingSellsForMoreThanItCosts) {
    constexpr f32 LEAST_FACTOR = 0.9f;  // with a guild's pact
    // Stands for the price of a kind that nobody has been found to offer yet. It is finite, so
    // sums with it still work, and large, so it passes the check at the end.
    constexpr f32 NEVER = 1e9f;
    std::map<const ItemKind*, f32> costs;  // of one piece, in gold
    const auto costOf = [&](const ItemKind* kind) { return costs.try_emplace(kind, NEVER).first->second; };
    const auto offer = [&](const ItemKind* kind, f32 cost) { costs[kind] = std::min(costOf(kind), cost); };
    const ItemKind* const kit = m_realm.world.FindItem(u"SalvageKit");
    // Prices hang on each other: something crafted from salvaged material can only be priced once
    // the material is. Each round carries a lower price at least one link further, and offer never
    // lets one rise.
    for (u32 round = 0; round < 10; ++round) {
        for (const Person& person : m_realm.world.people)
            for (const auto& [kind, quantity] : person.goods) {
                // A thing worth 100 is sold at 200, or 180 with the pact, which leaves it above
                // the 100 it brings.
                if (person.role == u"Merchant" || person.role == u"Trader")
                    offer(kind, static_cast<f32>(2 * kind->value) * LEAST_FACTOR);
                if (person.role == u"Collector")
                    offer(kind, static_cast<f32>(person.wanted.quantity) * costOf(person.wanted.kind));
                if (person.role != u"Crafter") continue;
                const ItemFormulaRow& formula = ConstItemGetFormula(kind->formula);
                f32 cost = static_cast<f32>(formula.gold);
                for (const ItemFormulaPart& part : formula.parts)
                    cost += static_cast<f32>(part.amount) * costOf(m_realm.world.FindMaterial(part.element));
                offer(kind, cost);
            }
        // Salvaging an item worth 100 into material worth 10 gives 100 / 20 = 5 pieces, so each
        // costs a fifth of the item and the kit together. An item too cheap for one piece by this
        // sum still gives one.
        for (const ItemKind& kind : m_realm.world.items)
            if (kind.salvage)
                offer(kind.salvage, (costOf(&kind) + costOf(kit)) /
                                        static_cast<f32>(std::max(1u, kind.value / (2 * kind.salvage->value))));
    }
    // The value is what a player gets for selling one piece. Every kind that was priced or looked
    // up is here, and those still at NEVER pass.
    for (const auto& [kind, cost] : costs)
        EXPECT_LE(static_cast<f32>(kind->value), cost) << PlatPathToNative(kind->key.c_str());
}
