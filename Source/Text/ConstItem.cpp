#include "Text/ConstItem.h"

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
    constexpr u32 WEAPON_TYPES[] = {27, 2, 15, 5, 26, 24};  // in the order of their files and names
    constexpr struct {
        EConstArmor armor;
        u32 type;
    } PIECES[] = {{ARMOR_CHEST, 7}, {ARMOR_LEGS, 19}, {ARMOR_HEAD, 16}, {ARMOR_FEET, 4}, {ARMOR_HANDS, 13}};
    constexpr u32 PROFESSIONS = 10;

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
    for (u32 profession = 1; profession <= PROFESSIONS; ++profession)
        for (u32 suit = 0; suit < ARMOR_SUITS; ++suit)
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
constexpr u32 ANY_ARMOR = 0, SWORDS = 27, ANY_WEAPON = 37, ANY_HELD = 40;
constexpr auto s_pvpUnlocks = MakeConstTable<ITEM_PVP_UNLOCK_COUNT, ItemPvpUnlockRow>({
    {1, {.fileId = FILE_ITEM_HILT, .type = ANY_WEAPON, .flags = PREFIX, .sortKey = 1}},
    {2, {.fileId = FILE_ITEM_IRON, .type = ANY_WEAPON, .flags = PREFIX, .sortKey = 2}},
    {3, {.fileId = FILE_ITEM_AMBER, .type = SWORDS, .flags = SUFFIX}},
    {4, {.fileId = FILE_ITEM_LETTER, .type = ANY_HELD, .flags = INSCRIPTION}},
    {5, {.fileId = FILE_ITEM_LEATHER, .type = ANY_ARMOR, .flags = PREFIX}},
    {6, {.fileId = FILE_ITEM_RUNE, .type = ANY_ARMOR, .flags = SUFFIX}},
});

}  // namespace

const ItemElementRow& ConstItemGetElement(u32 element) {
    ASSERT(element < ITEM_ELEMENTS);
    return s_elements[element];
}

const ItemFormulaRow& ConstItemGetFormula(u32 formula) {
    ASSERT(formula < ITEM_FORMULAS);
    return s_formulas[formula];
}

const ItemPvpRow& ConstItemPvpGetItem(u32 index) {
    ASSERT(index < ITEM_PVP_ITEM_COUNT);
    return s_pvpItems[index];
}

const ItemPvpUnlockRow& ConstItemPvpGetUnlock(u32 index) {
    ASSERT(index < ITEM_PVP_UNLOCK_COUNT);
    return s_pvpUnlocks[index];
}

// The world has no books with pages of their own yet.

const ItemBookRow& ConstItemGetBook(u32 book) {
    static constexpr ItemBookRow s_none;
    ASSERT(book < ITEM_BOOKS);
    return s_none;
}
