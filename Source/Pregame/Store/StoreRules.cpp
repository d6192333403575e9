/*
 * Works out how many of a store entry an account can still add to its cart and, if none, which
 * reason to give. A CRules object is built for one question and sums up the cart as quantities and
 * game groups. GetAddable finds the entry's row in s_rules and branches: rows with a feature go to
 * GetOfFeatures, the others to GetOfGames. ShopGetRefusal turns to GetNeed only when the result is
 * 0.
 */
#include "Pregame/Store/StoreRules.h"

#include <algorithm>
#include <array>
#include <bit>
#include <optional>

namespace {

// Bits of the account's access. Campaign n (0 to 2) has bit n, and its group bit n + 1.
constexpr u32 FIRST = 0x1, SECOND = 0x2, THIRD = 0x4, CAMPAIGNS = FIRST | SECOND | THIRD;
constexpr u32 ACCESS_SKILLS_OF_FIRST = 0x8;  // then those of the second and third
constexpr u32 ACCESS_ANY = 0x3F;

constexpr u64 RIGHTS_FIRST_EDITIONS = 0x3F80;
constexpr u64 RIGHT_PREVIEW = 0x10000;
constexpr u64 RIGHT_EXPANSION = 0x20000;
// Needs u64{1}, as shifting a 32-bit 1 by 32 is undefined.
constexpr u64 RIGHT_SKILLS_OF_EXPANSION = u64{1} << 32;
constexpr u64 RIGHT_MISSION_PACK = u64{2} << 32;

struct StoreProductRule {
    u32 first, count;  // of the entries
    u32 campaignBits;
    u64 rights;   // any of them: the account has it already
    u32 feature;  // of the first entry, the others count on; 0: none
};
// FindRule takes the first row that fits, so the order counts wherever ranges overlap. An entry
// without a row can't be added.
constexpr StoreProductRule s_rules[] = {
    {STORE_FIRST_PLAIN_VARIANTS, STORE_REGION_VARIANTS + 1, FIRST, 0, 0},
    {STORE_SECOND_VARIANTS, STORE_REGION_VARIANTS + 1, SECOND, 0, 0},
    {STORE_THIRD, 2, THIRD, 0, 0},
    {STORE_EXPANSION_PREVIEW, 1, 0, RIGHT_PREVIEW, 0},
    {STORE_EXPANSION, 1, 0, RIGHT_EXPANSION, 0},
    {STORE_STARTER_BUNDLE, 1, FIRST, RIGHT_EXPANSION, 0},
    {STORE_CHARACTER_SLOT, 1, 0, 0, 1},
    {STORE_SKILLS_WITH_CORE, 1, 0, 0, 15},
    {STORE_SKILLS_WITH_CORE + 1, 2, 0, 0, 17},
    {STORE_FIRST_VARIANTS, STORE_REGION_VARIANTS, FIRST, RIGHTS_FIRST_EDITIONS, 0},
    {STORE_FIRST_UPGRADE_VARIANTS, STORE_REGION_VARIANTS, 0, RIGHTS_FIRST_EDITIONS, 0},
    {STORE_FIRST_DELUXE_VARIANTS, STORE_REGION_VARIANTS, FIRST, RIGHTS_FIRST_EDITIONS, 0},
    {STORE_SKILLS, 5, 0, 0, 28},
    {STORE_ARENA_PASS, 1, 0, 0, 88},
    {STORE_ITEM_UNLOCKS, 1, 0, 0, 33},
    {STORE_MISSION_PACK, 1, 0, RIGHT_MISSION_PACK, 0},
    {STORE_PET_UNLOCKS, 1, 0, 0, 87},
    {STORE_MAKEOVER, 2, 0, 0, 91},
    {STORE_RENAME, 2, 0, 0, 89},
    {STORE_TOURNAMENT_TOKENS, 1, 0, 0, 93},
    {STORE_TRILOGY, 1, CAMPAIGNS, 0, 0},
    {STORE_WITH_EXPANSION, 1, FIRST, RIGHT_EXPANSION, 0},
    {STORE_WITH_EXPANSION + 1, 1, SECOND, RIGHT_EXPANSION, 0},
    {STORE_WITH_EXPANSION + 2, 1, THIRD, RIGHT_EXPANSION, 0},
    {STORE_COMPLETE, 1, CAMPAIGNS, RIGHT_EXPANSION, 0},
    {STORE_COSTUMES, 2, 0, 0, 98},
    {70, 10, 0, 0, 101},
    {80, 1, 0, 0, 112},
    {81, 2, 0, 0, 114},
    {83, 1, 0, 0, 117},
    {STORE_MERCENARY, 9, 0, 0, 118},
    {96, 4, 0, 0, 129},
};

const StoreProductRule* FindRule(u32 entryId) {
    const auto found = std::ranges::find_if(
        s_rules, [entryId](const StoreProductRule& rule) { return StoreIsAmong(entryId, rule.first, rule.count); });
    return found == std::end(s_rules) ? nullptr : found;
}

// Costumes come singly and in packs, and some packs again in one collection.
struct CostumePack {
    u32 entryId;
    u32 firstPart, parts;
    u32 mostTaken;  // parts that one may have and still buy the pack
    bool isInCollection;
};
// Pack 70 holds 68 and 69 and may be bought with one of them taken. Pack 73 may not once 71 or 72
// is taken. Pack 83 has three parts, 80 to 82, and allows one.
constexpr CostumePack s_packs[] = {{70, 68, 2, 1, true},  {73, 71, 2, 0, false}, {76, 74, 2, 0, false},
                                   {79, 77, 2, 1, true},  {83, 80, 3, 1, false}, {92, 90, 2, 0, false},
                                   {95, 93, 2, 0, false}, {98, 96, 2, 1, true}};

u32 GetGroups(u32 entryId) {
    if (StoreIsAmong(entryId, STORE_FIRST_VARIANTS, STORE_REGION_VARIANTS)) return SHOP_GROUP_FIRST;
    if (StoreIsAmong(entryId, STORE_SECOND_VARIANTS, STORE_REGION_VARIANTS)) return SHOP_GROUP_SECOND;
    // The offset picks the campaign: STORE_WITH_EXPANSION + 1 gives the second campaign's group
    // together with the expansion's.
    if (StoreIsAmong(entryId, STORE_WITH_EXPANSION, 3))
        return SHOP_GROUP_FIRST << (entryId - STORE_WITH_EXPANSION) | SHOP_GROUP_EXPANSION;
    switch (entryId) {
        case STORE_THIRD:
            return SHOP_GROUP_THIRD;
        case STORE_EXPANSION:
            return SHOP_GROUP_EXPANSION;
        case STORE_STARTER_BUNDLE:
            return SHOP_GROUP_FIRST | SHOP_GROUP_EXPANSION;
        case STORE_TRILOGY:
            return SHOP_GROUP_CAMPAIGNS;
        case STORE_COMPLETE:
            return SHOP_GROUP_ANY;
    }
    return 0;
}

// Stops at 0, where the unsigned subtraction would wrap round to a huge number.
constexpr u32 Minus(u32 a, u32 b) {
    return a > b ? a - b : 0;
}

// The rules, asked about one entry.
class CRules {
public:
    CRules(const ShopAccount& account, ShopCartLines lines, u32 entryId, bool countCart)
        : m_account(account), m_id(entryId), m_max(ConstStoreGetEntry(entryId).maxCount) {
        for (const ShopCartEntry& line : lines) {
            // Without its own line the question becomes how many that line may hold in all; the
            // other lines still count. Entry ids index m_quantities, so they must be below
            // STORE_ENTRIES.
            if (!countCart && line.entry->id == entryId) continue;
            m_quantities[line.entry->id] = line.quantity;
            m_groups |= GetGroups(line.entry->id);
        }
    }
    u32 GetAddable() const;
    EShopRefusal GetNeed() const;

private:
    // A line with quantity 0 counts here, but not for InCart.
    bool HasLine(u32 entryId) const { return m_quantities[entryId].has_value(); }
    u32 InCart(u32 entryId) const { return m_quantities[entryId].value_or(0); }
    // The entry must have a row, as the pointer isn't checked. Features run along with the
    // entries: 73 is in the row that starts at 70 with feature 101, so feature 104 is read.
    u32 Held(u32 entryId) const {
        const StoreProductRule& rule = *FindRule(entryId);
        return rule.feature ? m_account.getFeature(rule.feature + entryId - rule.first) : 0;
    }
    bool IsTaken(u32 entryId) const { return Held(entryId) || HasLine(entryId); }
    u32 Room() const { return Minus(m_max, InCart(m_id)); }
    bool IsNew() const { return !Held(m_id) && !InCart(m_id); }

    // With what is in the cart.
    bool HasAnyGame() const { return m_account.access & ACCESS_ANY || m_groups; }
    bool HasCampaign() const { return m_account.access & CAMPAIGNS || m_groups & SHOP_GROUP_CAMPAIGNS; }
    bool CanUseSkills(u32 campaign) const;

    u32 GetOfGames(const StoreProductRule& rule) const;
    u32 GetOfFeatures() const;
    u32 GetOfSlots() const;
    bool IsSkillsAddable(u32 campaign) const;
    bool HasAllSkills() const;
    u32 GetOfMercenaries() const;
    bool IsCostumeAddable() const;
    bool IsCollectionAddable() const;

    // Kept by reference, so the account has to outlive this object.
    const ShopAccount& m_account;
    const u32 m_id;
    const u32 m_max;
    std::array<std::optional<u32>, STORE_ENTRIES> m_quantities;
    u32 m_groups = 0;
};

u32 CRules::GetAddable() const {
    const StoreProductRule* const rule = FindRule(m_id);
    if (!rule) return 0;
    return rule->feature ? GetOfFeatures() : GetOfGames(*rule);
}

u32 CRules::GetOfGames(const StoreProductRule& rule) const {
    // Tested before the general rule, because a single owned campaign doesn't rule these two out:
    // access 0x4 still gives Room(), while 0x5 has two campaigns and gives 0. A campaign in the
    // cart gives 0 too.
    if (m_id == STORE_TRILOGY || m_id == STORE_COMPLETE)
        return std::popcount(m_account.access & CAMPAIGNS) > 1 || m_groups & SHOP_GROUP_CAMPAIGNS ? 0 : Room();
    // The shift turns access bits into group bits: THIRD is 0x4 in the access and 0x8 in the
    // groups. Rows without campaign bits pass.
    if (m_groups & rule.campaignBits << 1 || m_account.access & rule.campaignBits) return 0;
    if (StoreIsAmong(m_id, STORE_FIRST_VARIANTS, STORE_REGION_VARIANTS)) return Room();
    // Comes before the test of the rights, so an account with the expansion can still add such a
    // bundle for a campaign it lacks.
    if (StoreIsAmong(m_id, STORE_WITH_EXPANSION, 3)) return InCart(STORE_EXPANSION) ? 0 : Room();
    if (m_account.rights & rule.rights) return 0;

    bool isPossible = true;
    if (m_id == STORE_STARTER_BUNDLE) {
        isPossible = !InCart(STORE_EXPANSION);
    } else if (m_id == STORE_EXPANSION) {
        const auto hasLine = [this](u32 entryId) { return HasLine(entryId); };
        constexpr u32 BUNDLES[] = {STORE_STARTER_BUNDLE, STORE_WITH_EXPANSION, STORE_WITH_EXPANSION + 1,
                                   STORE_WITH_EXPANSION + 2, STORE_COMPLETE};
        // The expansion isn't added beside a bundle that contains it. The campaign it needs may be
        // on the account or in the cart.
        isPossible = std::ranges::none_of(BUNDLES, hasLine) && HasCampaign();
    } else if (m_id == STORE_MISSION_PACK) {
        isPossible = HasCampaign();
    } else if (rule.rights == RIGHTS_FIRST_EDITIONS) {
        // Of the rows with these rights, those without campaign bits are the upgrades: they need
        // the first campaign on the account, and one in the cart isn't enough.
        isPossible = rule.campaignBits ? !InCart(STORE_STARTER_BUNDLE) : m_account.access & FIRST;
    }
    return isPossible ? Room() : 0;
}

u32 CRules::GetOfFeatures() const {
    if (m_id == STORE_PET_UNLOCKS) return m_account.access & ACCESS_ANY && !m_groups && !Held(m_id) ? Room() : 0;
    // The bool becomes 1 or 0, so here and in the next three cases at most one can be added.
    if (StoreIsAmong(m_id, STORE_SKILLS_WITH_CORE, 3)) return IsNew();
    if (StoreIsAmong(m_id, STORE_SKILLS, 5)) return IsSkillsAddable(m_id - STORE_SKILLS) && IsNew();
    if (m_id == STORE_ARENA_PASS) return !HasAllSkills() && IsNew();
    if (m_id == STORE_ITEM_UNLOCKS) return CanUseSkills(0) && IsNew();

    if (!HasAnyGame()) return 0;
    if (m_id == STORE_CHARACTER_SLOT) return GetOfSlots();
    if (StoreIsAmong(m_id, STORE_MERCENARY, 3)) return GetOfMercenaries();
    if (StoreIsCostume(m_id))
        return IsNew() && (m_id == STORE_COSTUME_COLLECTION ? IsCollectionAddable() : IsCostumeAddable());
    return Held(m_id) >= Room() ? 0 : m_max - Held(m_id);
}

// Each game after the first brings two slots, which don't count as bought.
u32 CRules::GetOfSlots() const {
    const int games = std::popcount(m_account.rights & RIGHT_EXPANSION) + std::popcount(m_account.access & CAMPAIGNS);
    // Two campaigns and the expansion make 3 games, so 4 slots came with them and 5 held count as
    // 1 bought. Both uses of Minus guard against wrapping, for no game at all and for fewer slots
    // than expected.
    const u32 bought = Minus(Held(m_id), 2 * Minus(static_cast<u32>(games), 1));
    return bought >= Room() ? 0 : m_max - bought;
}

bool CRules::CanUseSkills(u32 campaign) const {
    constexpr u32 EXPANSION = 4;
    if (HasLine(STORE_ARENA_PASS)) return true;
    if (!campaign) return HasAnyGame();
    // Campaigns 1 to 3 have their own access bits: 2 tests 0x10. The expansion, 4, has a right
    // instead. The group below is shifted for 4 as well, which relies on SHOP_GROUP_EXPANSION
    // being the bit after SHOP_GROUP_THIRD.
    const bool isOwned = campaign == EXPANSION ? m_account.rights & RIGHT_SKILLS_OF_EXPANSION
                                               : m_account.access & ACCESS_SKILLS_OF_FIRST << (campaign - 1);
    return isOwned || m_groups & SHOP_GROUP_FIRST << (campaign - 1);
}

bool CRules::IsSkillsAddable(u32 campaign) const {
    // Campaign 0 is blocked by any of the three entries with core, 1 to 3 by their own one, and 4
    // by none of them.
    for (u32 other = 1; other <= 3; ++other)
        if ((!campaign || campaign == other) && Held(STORE_SKILLS_WITH_CORE + other - 1)) return false;
    return CanUseSkills(campaign);
}

bool CRules::HasAllSkills() const {
    // A campaign's skills count in either form, with core or alone, but only when held; the cart
    // isn't asked.
    for (u32 campaign = 1; campaign <= 3; ++campaign)
        if (!Held(STORE_SKILLS_WITH_CORE + campaign - 1) && !Held(STORE_SKILLS + campaign)) return false;
    return Held(STORE_SKILLS + 4);
}

u32 CRules::GetOfMercenaries() const {
    constexpr u64 SLOTS = 8;
    const auto count = [this](u32 entryId) { return u64{Held(entryId)} + InCart(entryId); };
    if (count(STORE_ALL_MERCENARIES)) return 0;
    // Two singles and one pack of three leave 8 - (2 + 3) = 3: three more singles, one more pack,
    // and no set of all, which needs the 8 untouched. The cap at SLOTS keeps the subtraction from
    // wrapping.
    const u32 free =
        static_cast<u32>(SLOTS - std::min(count(STORE_MERCENARY) + 3 * count(STORE_THREE_MERCENARIES), SLOTS));
    return m_id == STORE_MERCENARY ? free : m_id == STORE_THREE_MERCENARIES ? free / 3 : free == SLOTS;
}

bool CRules::IsCostumeAddable() const {
    // The result is used unchecked, so each costume entry apart from the collection must occur in
    // s_packs as a pack or a part.
    const CostumePack& pack = *std::ranges::find_if(s_packs, [this](const CostumePack& some) {
        return m_id == some.entryId || StoreIsAmong(m_id, some.firstPart, some.parts);
    });
    if (pack.isInCollection && (Held(STORE_COSTUME_COLLECTION) || InCart(STORE_COSTUME_COLLECTION))) return false;
    if (m_id != pack.entryId) return !IsTaken(pack.entryId);
    u32 taken = 0;
    for (u32 part = 0; part < pack.parts; ++part)
        taken += IsTaken(pack.firstPart + part);
    return taken <= pack.mostTaken;
}

bool CRules::IsCollectionAddable() const {
    constexpr u32 COSTUMES = 6;
    u32 held = 0;
    for (const CostumePack& pack : s_packs) {
        if (!pack.isInCollection) continue;
        // Packs in the collection have two parts, so these three ids cover them. Pack 70 counts 2
        // and the single costumes 77 and 78 one each, which makes 4 and passes; with pack 98 as
        // well it is 6 and fails.
        for (const u32 entryId : {pack.entryId, pack.firstPart, pack.firstPart + 1}) {
            if (HasLine(entryId)) return false;
            if (Held(entryId)) held += entryId == pack.entryId ? pack.parts : 1;
        }
    }
    return held < COSTUMES;
}

// Why what can't be added can't be.
EShopRefusal CRules::GetNeed() const {
    // Once the prerequisite is met, SHOP_REFUSAL_HELD is left, so it also stands for a full cart
    // line or a clash with another entry in the cart.
    const auto unless = [](bool isMet, EShopRefusal need) { return isMet ? SHOP_REFUSAL_HELD : need; };
    if (m_id == STORE_EXPANSION || m_id == STORE_MISSION_PACK)
        return unless(HasCampaign(), SHOP_REFUSAL_NEEDS_CAMPAIGN);
    if (m_id == STORE_CHARACTER_SLOT || m_id == STORE_MERCENARY || StoreIsAmong(m_id, STORE_MAKEOVER, 5) ||
        (StoreIsCostume(m_id) && FindRule(m_id)))
        return unless(HasAnyGame(), SHOP_REFUSAL_NEEDS_CAMPAIGN);
    if (StoreIsAmong(m_id, STORE_FIRST_UPGRADE_VARIANTS, STORE_REGION_VARIANTS))
        return unless(m_account.access & FIRST, SHOP_REFUSAL_NEEDS_FIRST);
    if (StoreIsAmong(m_id, STORE_SKILLS, 5))
        return unless(CanUseSkills(m_id - STORE_SKILLS), SHOP_REFUSAL_NEEDS_ITS_CAMPAIGN);
    if (m_id == STORE_ITEM_UNLOCKS) return unless(CanUseSkills(0), SHOP_REFUSAL_NEEDS_ITS_CAMPAIGN);
    if (m_id == STORE_PET_UNLOCKS) return unless(m_account.access & CAMPAIGNS || m_groups, SHOP_REFUSAL_NEEDS_CAMPAIGN);
    return SHOP_REFUSAL_HELD;
}

}  // namespace

bool ShopHasGroup(ShopCartLines lines, u32 groups) {
    // One shared group bit is enough for a match; an empty cart gives false.
    return std::ranges::any_of(lines,
                               [groups](const ShopCartEntry& line) { return GetGroups(line.entry->id) & groups; });
}

u32 ShopGetAddable(const ShopAccount& account, ShopCartLines lines, u32 entryId, bool countCart) {
    return CRules(account, lines, entryId, countCart).GetAddable();
}

EShopRefusal ShopGetRefusal(const ShopAccount& account, ShopCartLines lines, u32 entryId) {
    // The entry's own line is counted, so one that is already full in the cart is refused.
    const CRules rules(account, lines, entryId, true);
    return rules.GetAddable() ? SHOP_CAN_ADD : rules.GetNeed();
}
