/*
 * Sells unlocks on three pages and takes vouchers before points. Open offers the pages and fills
 * them; after that Choose turns a page or buys a skill or a hero, while UnlockUpgrade buys
 * upgrades, which the client knows by the item ids of samples. A purchase goes in a fixed order:
 * check that the thing exists and is still locked, let Pay take the price, then add the unlock.
 * The functions that buy return 0 or the number of the text that says why not.
 */
#include "Game/Account/AccountWire.h"
#include "Game/Item/ItemRarityWire.h"
#include "Realm/Game/Builds.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Services.h"
#include "Realm/Game/Unlocks.h"
#include "Realm/Realm.h"
#include "Text/ConstHero.h"

// The quartermaster, with whom an account unlocks skills, heroes and upgrades for its reward points.

namespace {

constexpr u32 TEXT_NO_REWARD_POINTS = 62028;
constexpr u32 UPGRADE_COST = 1000, SKILL_COST = 1000, ELITE_SKILL_COST = 3000;

// With what the account has for free, or else with points. False: it has neither.
bool Pay(Player& player, std::initializer_list<u32> freeFeatures, u32 cost) {
    Holdings& holdings = player.account->holdings;
    // Tried in the order given, and the first one he holds pays the whole price, however high.
    // With 3 and 45 asked for and only a 45 held, one 45 goes and no points are spent.
    for (const u32 feature : freeFeatures) {
        // Must come before the decrement, so that a count of 0 isn't lowered.
        if (!holdings.Count(feature)) continue;
        --holdings.features[feature];
        player.zone->realm.accounts.SetChanged();
        ServiceTellVouchers(player);
        return true;
    }
    // Reached only when he has none of the vouchers.
    return UnlocksSpendPoints(player, cost);
}

// ---- Skills ----

void ListSkills(Player& player, u32 profession) {
    CharMsgList list;
    for (u32 skill = 1; skill < SKILLS; ++skill) {
        if (!BuildIsReal(player.zone->realm.world, skill) || ConstSkillGetData(skill).profession != profession)
            continue;
        // Both lists hold skill numbers: values those he has, prices those he could still buy. No
        // amounts are sent here.
        if (UnlocksHasSkill(player, skill))
            list.values[list.valueCount++] = skill;
        else
            list.prices[list.priceCount++] = skill;
    }
    player.session->Say(list);
    player.session->Say(CharMsgOffer{.service = CHAR_TRANSACTION_UNLOCK_SKILL});
}

u32 UnlockSkill(Player& player, u32 skill) {
    constexpr u32 FREE = 2, FREE_44 = 44, FREE_ELITE = 3, FREE_ELITE_45 = 45;
    // Tested before Pay, so that nobody is charged for a skill he has or one that isn't real.
    if (!BuildIsReal(player.zone->realm.world, skill) || UnlocksHasSkill(player, skill)) return TEXT_NOT_OFFERED;
    const bool isElite = ConstSkillGetData(skill).flags & SKILLFLAG_ELITE;
    // An elite skill takes its own vouchers or 3000 points, another takes the ordinary ones or
    // 1000. Neither can be paid with vouchers of the other sort.
    const bool isPaid =
        isElite ? Pay(player, {FREE_ELITE, FREE_ELITE_45}, ELITE_SKILL_COST) : Pay(player, {FREE, FREE_44}, SKILL_COST);
    if (!isPaid) return TEXT_NO_REWARD_POINTS;
    UnlocksAddSkill(player, skill);
    return 0;
}

// ---- Heroes ----

void ListHeroes(Player& player) {
    CharMsgList list;
    // Lists heroes he already has as well; UnlockHero refuses those.
    for (const Person& person : player.zone->realm.world.people)
        if (person.hero) list.values[list.valueCount++] = person.hero;
    player.session->Say(list);
    player.session->Say(CharMsgOffer{.service = CHAR_TRANSACTION_UNLOCK_HERO});
}

u32 UnlockHero(Player& player, u32 number) {
    const Person* const hero = player.zone->realm.world.FindHero(number);
    if (!hero || UnlocksHasHero(player, *hero)) return TEXT_NOT_OFFERED;
    // No voucher counts for heroes, so the price from the hero's own row is always paid in points.
    if (!Pay(player, {}, ConstHeroGetData(number).cost)) return TEXT_NO_REWARD_POINTS;
    UnlocksAddHero(player, number);
    return 0;
}

// ---- Upgrades of PvP items. The page shows them as things ----

const ItemKind& GetKind(u32 upgrade) {
    // Built once, at the first call, and never resized. Samples refer to these kinds and are
    // recognised by their addresses, so the entries must not move. Entry 0 stays blank, as
    // upgrades count from 1.
    static const std::vector<ItemKind> s_kinds = [] {
        std::vector<ItemKind> kinds(PVP_UPGRADES);
        for (u32 i = 1; i < PVP_UPGRADES; ++i) {
            const ItemPvpUnlockRow& row = ConstItemPvpGetUnlock(i);
            kinds[i].name = ItemGetPvpUpgradeText(i);
            // The description is the text right after the name.
            kinds[i].description = kinds[i].name + 1;
            kinds[i].weapon = {PVP_UPGRADE_EFFECTS[i].damage, PVP_UPGRADE_EFFECTS[i].armor};  // the numbers in it
            kinds[i].rarity = ITEM_TEXT_RARITY_FIRST;
            kinds[i].fileId = row.fileId;
            kinds[i].type = ITEM_TYPE_UPGRADE;
            kinds[i].flags = row.flags;
            kinds[i].fits = row.type;
        }
        return kinds;
    }();
    return s_kinds[upgrade];
}

// Samples stay, as those of merchants do, so none is made twice.
u32 ShowUpgrade(Player& player, u32 upgrade) {
    // A price of 0 marks an upgrade that he has. As the price is part of the search below, buying
    // one leads to a second sample instead of a change to the first.
    const u32 cost = UnlocksHasUpgrade(player, upgrade) ? 0 : UPGRADE_COST;
    for (const ItemPtr& sample : player.goods)
        if (&sample->kind == &GetKind(upgrade) && sample->unlockCost == cost) return sample->id;
    ItemPtr& sample = player.goods.emplace_back(MakeItem({&GetKind(upgrade)}, 0));
    sample->unlockCost = cost;
    // The client has to know the item before a list or an answer names its id.
    ItemDescribe(*player.session, *sample);
    return sample->id;
}

void ListUpgrades(Player& player, u32 itemType) {
    constexpr u32 FOCUS = 12, SHIELD = 24, ANY_WEAPON = 37, ANY_HELD = 40;
    // Neither armour, focus nor shield counts as a weapon here. For a shield, 24, upgrades that
    // fit 24 or 40 are shown, but not those for 37. A weapon gets those of its own type, 37 and
    // 40. Armour gets only its own.
    const bool isWeapon = itemType != ITEM_UPGRADE_ANY_ARMOR && itemType != FOCUS && itemType != SHIELD;
    CharMsgList list;
    for (u32 upgrade = 1; upgrade < PVP_UPGRADES; ++upgrade) {
        const u32 fits = GetKind(upgrade).fits;
        if (fits == itemType || (fits == ANY_WEAPON && isWeapon) ||
            (fits == ANY_HELD && itemType != ITEM_UPGRADE_ANY_ARMOR))
            list.values[list.valueCount++] = ShowUpgrade(player, upgrade);
    }
    player.session->Say(list);
    player.session->Say(CharMsgOffer{.service = CHAR_TRANSACTION_UNLOCK_ITEM});
}

u32 UnlockUpgrade(Player& player, const Deal& deal) {
    constexpr u32 FREE_FOR_ARMOR = 5, FREE_FOR_WEAPONS = 4, FREE_FOR_ANY = 36;
    u32 upgrade = 1;
    // Holds upgrade by reference, so the loop below asks about the next upgrade each time it
    // counts on. The id alone doesn't say which upgrade a sample stands for; its kind does.
    const auto isMeant = [&](const ItemPtr& sample) {
        return sample->id == deal.received && &sample->kind == &GetKind(upgrade);
    };
    while (upgrade < PVP_UPGRADES && std::ranges::none_of(player.goods, isMeant))
        ++upgrade;
    // Reaching PVP_UPGRADES means that no sample has this id. That is tested first, because there
    // is no upgrade of that number to ask about.
    if (upgrade == PVP_UPGRADES || UnlocksHasUpgrade(player, upgrade)) return TEXT_NOT_OFFERED;
    // An upgrade that fits 0 is one for armour. The voucher for its sort goes first, and the one
    // for any sort is used only if he has none of those.
    const u32 free = GetKind(upgrade).fits ? FREE_FOR_WEAPONS : FREE_FOR_ARMOR;
    if (!Pay(player, {free, FREE_FOR_ANY}, UPGRADE_COST)) return TEXT_NO_REWARD_POINTS;
    UnlocksAddUpgrade(player, upgrade);
    // ShowUpgrade must run after the unlock is added: only then does it give the sample with price
    // 0, which the message names beside the one he bought.
    player.session->Say(CharMsgUnlockItem{.itemId = deal.received, .entry = ShowUpgrade(player, upgrade)});
    player.session->Say(
        AccountMsgUnlocked{.kind = ACCOUNT_UNLOCK_ITEM, .unlock = upgrade, .iconFileId = GetKind(upgrade).fileId});
    return 0;
}

// ---- The pages ----

void Open(Player& player, const Person& person) {
    // Sent at the start, so that he sees what he can pay with; Pay sends them again when one is
    // used.
    ServiceTellVouchers(player);
    for (const u32 service :
         {CHAR_TRANSACTION_UNLOCK_SKILL, CHAR_TRANSACTION_UNLOCK_ITEM, CHAR_TRANSACTION_UNLOCK_HERO})
        ServiceOffer(player, person, {.service = service});
    // What the pages begin with; the player chooses others.
    ListSkills(player, player.sheet.build.primary);
    ListUpgrades(player, ITEM_UPGRADE_ANY_ARMOR);
    ListHeroes(player);
}

// What number means depends on the page: an item type to list, a hero to buy, or on the skill page
// either a profession or a skill.
void Choose(Player& player, u32 service, u32 number) {
    constexpr u32 PROFESSION_SHIFT = 16;  // else it is a skill
    if (service == CHAR_TRANSACTION_UNLOCK_ITEM) return ListUpgrades(player, number);
    if (service == CHAR_TRANSACTION_UNLOCK_HERO) return ServiceAnswer(player, service, UnlockHero(player, number));
    // A profession comes in the upper 16 bits: 0x30000 lists the skills of profession 3, while 291
    // has nothing there and buys skill 291.
    if (number >> PROFESSION_SHIFT) return ListSkills(player, number >> PROFESSION_SHIFT);
    ServiceAnswer(player, service, UnlockSkill(player, number));
}

// UnlockUpgrade is given separately from Choose because it needs the Deal, whose received item is
// the sample.
const CService s_quartermaster({u"Quartermaster",
                                Open,
                                {CHAR_TRANSACTION_UNLOCK_SKILL, CHAR_TRANSACTION_UNLOCK_ITEM,
                                 CHAR_TRANSACTION_UNLOCK_HERO},
                                UnlockUpgrade,
                                Choose});

}  // namespace
