/*
 * Holds the fixed tables for crafting, PvP items and upgrades, and books, and hands out single
 * rows by index. Each getter asserts its index and returns a const reference into one table, which
 * lives as long as the program. The tables are built at compile time, so nothing has to be set up
 * before the first read. Formula and book rows refer to their lists through spans, so the arrays
 * behind them need static storage, as the constants here have.
 */
#include "Text/ConstItem.h"

#include "Text/ConstFile.h"
#include "Text/ConstItemWire.h"
#include "Text/ConstLookWire.h"
#include "Text/ConstTable.h"

namespace {

// clang-format off
constexpr auto s_elements = MakeConstTable<ITEM_ELEMENTS, ItemElementRow>({
    {0, {.name = TEXT_ELEMENTS, .displayIndex = 0}},      // iron
    {1, {.name = TEXT_ELEMENTS + 1, .displayIndex = 1}},  // wood
    {2, {.name = TEXT_ELEMENTS + 2, .displayIndex = 2}},  // linen
    {3, {.name = TEXT_ELEMENTS + 3, .displayIndex = 3}},  // leather
    {4, {.name = TEXT_ELEMENTS + 4, .displayIndex = 4}},  // feathers
    {5, {.name = TEXT_ELEMENTS + 5, .flags = ITEM_ELEMENT_RARE, .displayIndex = 5}},  // amber
});

// Each pair is an element and its amount: CLOTH_ARMOR takes 10 of element 2 (linen) and 5 of
// element 4 (feathers).
constexpr ItemFormulaPart CLOTH_ARMOR[] = {{2, 10}, {4, 5}};
constexpr ItemFormulaPart LEATHER_ARMOR[] = {{3, 10}, {0, 2}};
constexpr ItemFormulaPart IRON_ARMOR[] = {{0, 15}, {3, 5}};
constexpr ItemFormulaPart IRON_WEAPON[] = {{0, 10}};
constexpr ItemFormulaPart WOODEN_WEAPON[] = {{1, 10}};
constexpr auto s_formulas = MakeConstTable<ITEM_FORMULAS, ItemFormulaRow>({
    {0, {.gold = 100, .parts = CLOTH_ARMOR}},
    {1, {.gold = 150, .parts = LEATHER_ARMOR}},
    {2, {.gold = 200, .parts = IRON_ARMOR}},
    {3, {.gold = 100, .parts = IRON_WEAPON}},
    {4, {.gold = 100, .parts = WOODEN_WEAPON}},
});
// clang-format on

// The same things that others find in the valley: its weapons, then a row for each suit of each profession. Row 0 is no
// item.
constexpr auto s_pvpItems = [] {
    constexpr u32 TEXT_SWORD = 60407, TEXT_CLOTH = 60413, TWO_HANDED = 0x200000, COMPOSITE = 0x4;
    // The position also selects the file, the name and the two-handed test in the loop below, so
    // this list cannot be reordered alone: type 15 at position 2 goes with FILE_ITEM_HAMMER and
    // text 60409.
    constexpr u32 WEAPON_TYPES[] = {27, 2, 15, 5, 26, 24};  // in the order of their files and names
    // The order here sets the order of rows and names, while the armor value sets the composite.
    // They differ: the head is at position 2, but ARMOR_HEAD is 3.
    constexpr struct {
        EConstArmor armor;
        u32 type;
    } PIECES[] = {{ARMOR_CHEST, 7}, {ARMOR_LEGS, 19}, {ARMOR_HEAD, 16}, {ARMOR_FEET, 4}, {ARMOR_HANDS, 13}};
    constexpr u32 PROFESSIONS = 10;

    // Only the first 1 + 6 + 10 * 3 * 5 = 157 rows are covered below; the rest keep fileId 0, like
    // row 0.
    std::array<ItemPvpRow, ITEM_PVP_ITEM_COUNT> rows{};
    u32 index = 1;
    for (u32 i = 0; i < arrsize(WEAPON_TYPES); ++i) {
        const bool isTwoHanded = i >= 2 && i <= 4;
        rows[index++] = {.fileId = FILE_ITEM_SWORD + i,
                         .name = TEXT_SWORD + i,
                         .type = WEAPON_TYPES[i],
                         .flags = isTwoHanded ? TWO_HANDED : 0,
                         .modifiers = {}};
    }
    // Profession 2, SUIT_LEATHER, head lands in row 7 + (1 * 3 + 1) * 5 + 2 = 29, with composite
    // 100 + (1 * 4 + 1) * 5 + 3 = 128 and name 60413 + 5 + 2 = 60420. Names do not depend on the
    // profession. SUIT_FEAST gets no rows, though it counts in the composite's step of 4.
    for (u32 profession = 1; profession <= PROFESSIONS; ++profession)
        for (u32 suit = 0; suit <= SUIT_IRON; ++suit)
            for (u32 i = 0; i < arrsize(PIECES); ++i)
                rows[index++] = {.fileId = ConstCompositeArmor(profession, suit, PIECES[i].armor),
                                 .name = TEXT_CLOTH + suit * ARMOR_PIECES + i,
                                 .type = PIECES[i].type,
                                 .profession = profession,
                                 .flags = COMPOSITE,
                                 .modifiers = {}};
    return rows;
}();

constexpr u32 PREFIX = 0x10000, SUFFIX = 0x100000, INSCRIPTION = 0x4000000;
// SWORDS is the number that the sword has in WEAPON_TYPES, so the two must change together.
constexpr u32 ANY_ARMOR = 0, SWORDS = 27, ANY_WEAPON = 37, ANY_HELD = 40;
constexpr auto s_pvpUnlocks = MakeConstTable<ITEM_PVP_UNLOCK_COUNT, ItemPvpUnlockRow>({
    {1, {.fileId = FILE_ITEM_HILT, .type = ANY_WEAPON, .flags = PREFIX, .sortKey = 1}},
    {2, {.fileId = FILE_ITEM_IRON, .type = ANY_WEAPON, .flags = PREFIX, .sortKey = 2}},
    {3, {.fileId = FILE_ITEM_AMBER, .type = SWORDS, .flags = SUFFIX}},
    {4, {.fileId = FILE_ITEM_LETTER, .type = ANY_HELD, .flags = INSCRIPTION}},
    {5, {.fileId = FILE_ITEM_LEATHER, .type = ANY_ARMOR, .flags = PREFIX}},
    {6, {.fileId = FILE_ITEM_RUNE, .type = ANY_ARMOR, .flags = SUFFIX}},
});

// ---- Books. Item keys are the numbers of Content/World/Items.txt ----

constexpr u32 KEY_LINEN = 3, KEY_FEATHER = 5, KEY_AMBER = 6, KEY_HILT = 37, KEY_RUNE = 38, KEY_TORN_PAGE = 60,
              KEY_STAINED_PAGE = 61, KEY_CODED_STRIP = 62;
// clang-format off
constexpr ItemBookPageDef TALES[] = {
    {.page = 0, .fileId = FILE_BOOK_PICTURES + 1},
    {KEY_TORN_PAGE, 1, BOOK_PAGE_REMOVABLE, FILE_BOOK_PICTURES + 2},
    {.page = 2, .fileId = FILE_BOOK_PICTURES + 3},
    {KEY_STAINED_PAGE, 3, BOOK_PAGE_REMOVABLE, FILE_BOOK_PICTURES + 4},
    {.page = 4, .fileId = FILE_BOOK_PICTURES + 5},
    {.page = 5},  // eaten by mice
};
// clang-format on
constexpr ItemBookPageDef CIPHER[] = {
    {KEY_CODED_STRIP, 0, BOOK_PAGE_REMOVABLE, FILE_BOOK_PICTURES + 10},
    {KEY_CODED_STRIP, 1, BOOK_PAGE_REMOVABLE, FILE_BOOK_PICTURES + 11},
    {KEY_CODED_STRIP, 2, BOOK_PAGE_REMOVABLE, FILE_BOOK_PICTURES + 12},
};
constexpr u32 THING = BOOK_PAGE_ITEM_PICTURE | BOOK_PAGE_SMALL_PICTURE | BOOK_PAGE_REMOVABLE;
constexpr ItemBookPageDef CABINET[] = {
    {KEY_FEATHER, 0, THING, FILE_ITEM_FEATHER}, {KEY_LINEN, 1, THING, FILE_ITEM_LINEN},
    {KEY_AMBER, 2, THING, FILE_ITEM_AMBER},     {KEY_RUNE, 3, THING, FILE_ITEM_RUNE},
    {KEY_HILT, 4, THING, FILE_ITEM_HILT},
};
// With no itemKey, the page needs no item to add it, and with fileId 0 it has no picture.
constexpr ItemBookPageDef SCROLL[] = {{.page = 0}};

// The key finds the row and bookId is what the row reports, so both must be the same number.
constexpr auto s_books = MakeConstTable<ITEM_BOOKS, ItemBookRow>({
    {0, {0, BOOK_TYPE_TURNING, BOOK_FLAG_ACTION, TEXT_BOOK_COVER, FILE_BOOK_PICTURES, TALES}},
    {1, {1, BOOK_TYPE_CIPHER, 0, TEXT_NONE, 0, CIPHER}},
    {2, {2, BOOK_TYPE_COLLECTION, 0, TEXT_NONE, 0, CABINET}},
    {3, {3, BOOK_TYPE_SCROLL, 0, TEXT_NONE, 0, SCROLL}},
});

}  // namespace

const ItemElementRow& ConstItemGetElement(u32 element) {
    // ITEM_ELEMENTS itself means none, so a caller has to sort that value out before asking.
    ASSERT(element < ITEM_ELEMENTS);
    return s_elements[element];
}

const ItemFormulaRow& ConstItemGetFormula(u32 formula) {
    ASSERT(formula < ITEM_FORMULAS);
    return s_formulas[formula];
}

const ItemPvpRow& ConstItemPvpGetItem(u32 index) {
    // A valid index can still lead to an empty row; fileId tells.
    ASSERT(index < ITEM_PVP_ITEM_COUNT);
    return s_pvpItems[index];
}

const ItemPvpUnlockRow& ConstItemPvpGetUnlock(u32 index) {
    ASSERT(index < ITEM_PVP_UNLOCK_COUNT);
    return s_pvpUnlocks[index];
}

const ItemBookRow& ConstItemGetBook(u32 book) {
    ASSERT(book < ITEM_BOOKS);
    return s_books[book];
}
