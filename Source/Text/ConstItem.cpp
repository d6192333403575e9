#include "Text/ConstItem.h"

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

}  // namespace

const ItemElementRow& ConstItemGetElement(u32 element) {
    ASSERT(element < ITEM_ELEMENTS);
    return s_elements[element];
}

const ItemFormulaRow& ConstItemGetFormula(u32 formula) {
    ASSERT(formula < ITEM_FORMULAS);
    return s_formulas[formula];
}

// The world has no PvP items and no books with pages of their own yet.

const ItemPvpRow& ConstItemPvpGetItem(u32 index) {
    static constexpr ItemPvpRow s_none;
    ASSERT(index < ITEM_PVP_ITEM_COUNT);
    return s_none;
}

const ItemPvpUnlockRow& ConstItemPvpGetUnlock(u32 index) {
    static constexpr ItemPvpUnlockRow s_none;
    ASSERT(index < ITEM_PVP_UNLOCK_COUNT);
    return s_none;
}

const ItemBookRow& ConstItemGetBook(u32 book) {
    static constexpr ItemBookRow s_none;
    ASSERT(book < ITEM_BOOKS);
    return s_none;
}
