/*
 * Builds the store's entries at compile time and answers lookups in them. A table of runs says
 * what neighbouring entries have in common, a table of products gives each entry its name, and
 * MakeEntry joins the two into s_store, which is indexed by entry id. s_sorted holds the same
 * entries grouped by category, so that a category can be handed out as one span. Both tables are
 * constant, so references and spans into them stay good as long as the program runs.
 */
#include "Text/ConstStore.h"

#include <algorithm>
#include <array>

#include "Base/Assert.h"

namespace {

constexpr u32 TEXT_STORE_NAMES = 61000;         // + product, 78
constexpr u32 TEXT_STORE_DESCRIPTIONS = 61100;  // + kind
constexpr u32 TEXT_STORE_DETAILS = 61130;       // + EStoreDetails

constexpr u32 PRODUCT_UNKNOWN = 31;
// Indexed by entry id. Regional variants share a product and so a name: entries 7 to 12 all have
// product 2, text 61002. A new entry needs its product at the same position here, since a list
// that is too short is filled up with 0.
constexpr u8 s_products[STORE_ENTRIES] = {
    1,  1,  1,  1,  1,  1,  15, 2,  2,  2,  2,  2,  2,  16, 13, 17, 23, 21, 32, 3,   //
    4,  5,  6,  7,  8,  9,  10, 11, 12, 14, 22, 18, 18, 18, 18, 18, 18, 19, 19, 19,  //
    19, 19, 19, 20, 20, 20, 20, 20, 20, 24, 25, 26, 27, 28, 29, 30, 33, 35, 38, 39,  //
    36, 37, 41, 40, 42, 43, 44, 45, 46, 47, 48, 50, 49, 51, 52, 53, 54, 55, 56, 57,  //
    59, 61, 62, 64, 58, 60, 63, 65, 66, 67, 68, 69, 70, 71, 72, 73, 75, 74, 76, 77};

struct Run {  // of entries, up to the next one
    u32 first;
    EStoreCategory category;
    EStoreKind kind;
    u8 maxCount = 1;
    bool isRegional = false;
};
constexpr EStoreCategory CAMPAIGNS = STORE_CATEGORY_CAMPAIGNS, UPGRADES = STORE_CATEGORY_UPGRADES;
// Must ascend by the first entry and begin at entry 0, because MakeEntry searches it by halves and
// steps back by one.
constexpr Run s_runs[] = {
    {STORE_FIRST_PLAIN_VARIANTS, CAMPAIGNS, STORE_KIND_FIRST, 1, true},
    {STORE_FIRST_COLLECTORS, CAMPAIGNS, STORE_KIND_FIRST},
    {STORE_SECOND_VARIANTS, CAMPAIGNS, STORE_KIND_SECOND, 1, true},
    {STORE_SECOND_COLLECTORS, CAMPAIGNS, STORE_KIND_SECOND},
    {STORE_THIRD, CAMPAIGNS, STORE_KIND_THIRD},
    {STORE_EXPANSION_PREVIEW, CAMPAIGNS, STORE_KIND_EXPANSION},
    {STORE_STARTER_BUNDLE, CAMPAIGNS, STORE_KIND_BUNDLE},
    {STORE_CHARACTER_SLOT, UPGRADES, STORE_KIND_SLOT, 26},
    {STORE_CHARACTER_SLOT + 1, UPGRADES, STORE_KIND_UNLOCK},
    {STORE_SKILLS_WITH_CORE, UPGRADES, STORE_KIND_SKILLS},
    {STORE_SKILLS_WITH_CORE + 3, UPGRADES, STORE_KIND_UNLOCK},
    {STORE_FIRST_VARIANTS, CAMPAIGNS, STORE_KIND_FIRST, 1, true},
    {STORE_FIRST_UPGRADE_VARIANTS, UPGRADES, STORE_KIND_FIRST, 1, true},
    {STORE_FIRST_DELUXE_VARIANTS, CAMPAIGNS, STORE_KIND_FIRST, 1, true},
    {STORE_SKILLS, UPGRADES, STORE_KIND_SKILLS},
    {STORE_ARENA_PASS, UPGRADES, STORE_KIND_UNLOCK},
    {STORE_MAKEOVER, UPGRADES, STORE_KIND_MAKEOVER, 250},
    {STORE_RENAME, UPGRADES, STORE_KIND_RENAME, 250},
    {STORE_STORAGE_PANE, UPGRADES, STORE_KIND_STORAGE, 4},
    {STORE_TOURNAMENT_TOKENS, UPGRADES, STORE_KIND_UNLOCK, 250},
    {STORE_TRILOGY, CAMPAIGNS, STORE_KIND_BUNDLE},
    {STORE_COSTUMES, UPGRADES, STORE_KIND_COSTUME},
    {STORE_MERCENARY, UPGRADES, STORE_KIND_MERCENARY, 8},
    {STORE_THREE_MERCENARIES, UPGRADES, STORE_KIND_MERCENARY, 4},
    {STORE_ALL_MERCENARIES, UPGRADES, STORE_KIND_MERCENARY},
    {STORE_MORE_COSTUMES, UPGRADES, STORE_KIND_COSTUME},
};

constexpr StoreEntry MakeEntry(u32 id) {
    // The search stops at the first run that starts behind id, so the one before it holds id: for
    // 28 it stops at the run from 30 and takes the one from 27.
    const Run& run = std::ranges::upper_bound(s_runs, id, {}, &Run::first)[-1];
    const bool hasSkills = run.kind == STORE_KIND_SKILLS;
    // Relies on the order of EStoreKind: the kinds of boxes must stay in front, up to
    // STORE_KIND_BUNDLE.
    const u32 details = hasSkills                       ? STORE_DETAILS_SKILLS
                        : run.kind <= STORE_KIND_BUNDLE ? STORE_DETAILS_BOX
                                                        : STORE_DETAILS_PLAIN;
    // Variants count from 1, as 0 means offered everywhere: entry 9 in the run from 7 gets 1 + 9 -
    // 7 = 3.
    return {.id = id,
            .category = static_cast<u8>(run.category),
            .maxCount = run.maxCount,
            .regionVariant = run.isRegional ? 1 + id - run.first : 0,
            .nameText = TEXT_STORE_NAMES + s_products[id],
            .descText = TEXT_STORE_DESCRIPTIONS + run.kind,
            .detailsKind = details,
            .detailsText = TEXT_STORE_DETAILS + details,
            .detailsArt = {FILE_STORE_PICTURES + run.kind, 0, 0},
            .previewArt = hasSkills ? FILE_STORE_SKILLS_PREVIEW : 0};
}

using Entries = std::array<StoreEntry, STORE_ENTRIES>;
constexpr Entries s_store = [] {
    Entries entries{};
    for (u32 id = 0; id < STORE_ENTRIES; ++id)
        entries[id] = MakeEntry(id);
    return entries;
}();
constexpr Entries s_sorted = [] {
    Entries entries = s_store;
    // The sort isn't stable, so the id is part of the key and keeps the entries of a category in
    // their order.
    std::ranges::sort(entries, {}, [](const StoreEntry& entry) { return std::pair(entry.category, entry.id); });
    return entries;
}();

}  // namespace

const StoreEntry& ConstStoreGetEntry(u32 index) {
    ASSERT(index < s_store.size());
    return s_store[index];
}

std::span<const StoreEntry> ConstStoreGetCategory(u32 category) {
    ASSERT(category < STORE_CATEGORIES);
    const auto found = std::ranges::equal_range(s_sorted, static_cast<u8>(category), {}, &StoreEntry::category);
    return {found.begin(), found.end()};
}

// Numbers the regions 1 to 6, as regionVariant does. Outside Europe the language doesn't matter;
// within it, language 3 gives 5, and one beyond the table is treated like language 0 and gives 2.
u32 ConstStoreGetRegionVariant(i32 homeTerritory, u32 textLanguage) {
    constexpr i32 EUROPE = 2;
    constexpr u32 BY_LANGUAGE[] = {2, 2, 3, 5, 4, 6};
    if (homeTerritory != EUROPE) return 1;
    return BY_LANGUAGE[textLanguage < std::size(BY_LANGUAGE) ? textLanguage : 0];
}

// Accepts any number, STORE_ENTRIES included: what is no entry gets PRODUCT_UNKNOWN, which no
// entry has in s_products.
u32 StoreGetProductId(u32 entryId) {
    return entryId < STORE_ENTRIES ? s_products[entryId] : PRODUCT_UNKNOWN;
}
