/*
 * Answers questions about items from the tables in the shared `g_item`, which it reads and doesn't
 * change. ItemFind takes any id, ItemGet asserts that the item exists and ItemGetDetailed that its
 * detail has come too; most answers are built on these. Facts from modifiers go through
 * GetModifier, which falls back to a default. Names and gold are coded texts, put together on each
 * call, while descriptions point into the item itself.
 */
#include "Game/Item/ItemCli.h"

#include "Game/Item/ItemInternal.h"
#include "Game/Item/ItemRarityWire.h"
#include "Text/TextApi.h"

const TPropState<PROP_ITEM, ItemState> g_item;
ItemHooks g_itemHooks;

namespace {

constexpr u32 TEXT_COUNTED = 2506;    // %1% × %7%
constexpr u32 NAME_FLAG_COLOR = 0x1;  // of its rarity

enum EGoldText : u32 {
    TEXT_GOLD = 2498,
    TEXT_PLATINUM = 2499,
    TEXT_PLATINUM_AND_GOLD = 2500,
    TEXT_PLATINUM_AND_GOLD_SHORT = 2501,
};
constexpr u32 GOLD_PER_PLATINUM = 1000;

// An empty description becomes null. Otherwise the pointer leads into the item and holds only as
// long as that string does.
const char16_t* GetDescription(const Item& item) {
    return item.description.empty() ? nullptr : item.description.c_str();
}
// Takes the rarity color off a name. The coded name must be one single text from the range of
// rarity texts, with the real name as its first coded argument; any other name is returned as it
// is.
const char16_t* GetPlainName(const Item& item) {
    std::u16string_view rest = item.name;
    CodedString outer;
    const bool isColored = TextReadCoded(&rest, &outer) && rest.empty() &&
                           outer.stringId - ITEM_TEXT_RARITY_FIRST < ITEM_RARITIES && outer.given & 1u << TEXT_CODED1;
    if (!isColored || outer.texts[0].empty()) return item.name.c_str();
    // The inner name is a piece of a longer string and needs its own end, hence the copy. That
    // copy dies with the statement, so the result has to be a string of its own.
    return TextConcatCoded(TextEncodeId(TEXT_EMPTY), std::u16string(outer.texts[0]).c_str());
}
const char16_t* GetCountedName(const Item& item, u32 flags, u32 count) {
    const char16_t* const name = item.name.empty()         ? TextEncodeId(TEXT_NONE)
                                 : flags & NAME_FLAG_COLOR ? item.name.c_str()
                                                           : GetPlainName(item);
    // Counts of 0 and 1 both give the bare name. An item without a name gets the text for "none",
    // which can be counted as well.
    return count > 1 ? TextEncodeIdArgs(TEXT_COUNTED, {{TEXT_NUM1, count}, {TEXT_CODED1, name}}) : name;
}

// The item must exist, but its detail may be missing, and then the default is returned. Many
// callers pass the size of an enumeration, such as ITEM_ELEMENTS, as a default that can't be
// mistaken for a real value.
u32 GetModifier(u32 itemId, EItemModifier code, u32 defaultValue) {
    const u32* const modifier = ItemGet(itemId).FindModifier(code);  // none without its detail
    return modifier ? ItemModifierValue(*modifier) : defaultValue;
}

}  // namespace

// Null for an unknown id. The pointer leads into the table and must not outlive the entry.
Item* ItemFind(u32 itemId) {
    const auto found = g_item->items.find(itemId);
    return found == g_item->items.end() ? nullptr : &found->second;
}
const Item& ItemGet(u32 itemId) {
    const Item* const item = ItemFind(itemId);
    ASSERT(item);
    return *item;
}
const Item& ItemGetDetailed(u32 itemId) {
    const Item* const item = &ItemGet(itemId);
    ASSERT(item->IsDetailHigh());
    return *item;
}

bool ItemCliValidate(u32 itemId) {
    return ItemFind(itemId);
}
const ItemData* ItemCliGetData(u32 itemId) {
    return &ItemGet(itemId).data;
}
u32 ItemCliGetQuantity(u32 itemId) {
    return ItemGet(itemId).quantity;
}
u32 ItemCliGetAgentItemId(u32 agentId) {
    const auto found = g_item->agentItems.find(agentId);
    return found == g_item->agentItems.end() ? 0 : found->second;
}

// ---- Texts ----

const char16_t* ItemCliGetName(const ItemNameQuery& query) {
    // The count of the query matters only if its flags ask for it; ItemCliGetInfoText uses its
    // count without such a flag.
    return GetCountedName(ItemGet(query.itemId), query.flags, query.flags & ITEM_NAME_COUNTED ? query.count : 1);
}
const char16_t* ItemCliGetDescription(u32 itemId, u32, u32) {
    return GetDescription(ItemGet(itemId));
}
const char16_t* ItemCliGetDetailText(u32 itemId, u32) {
    return GetDescription(ItemGet(itemId));
}
void ItemCliGetInfoText(u32 itemId, u32 flags, u32 count, u32, const char16_t** name, const char16_t** description) {
    const Item& item = ItemGet(itemId);
    // Either pointer may be null when the caller doesn't want that text.
    if (name) *name = GetCountedName(item, flags, count);
    if (description) *description = GetDescription(item);
}
const char16_t* ItemCliGetElementName(u32 element) {
    return TextEncodeId(ConstItemGetElement(element).name);
}

// Splits the amount at 1000: 2500 gives 2 platinum and 500 gold, 3000 just platinum. As platinum
// is tested first, 0 is written as 0 gold. The flag chooses the short form and has an effect only
// when both parts are there.
const char16_t* ItemCliFormatGold(u32 amount, u32 flag) {
    const u32 platinum = amount / GOLD_PER_PLATINUM, gold = amount % GOLD_PER_PLATINUM;
    if (!platinum) return TextEncodeIdArgs(TEXT_GOLD, {{TEXT_NUM1, gold}});
    if (!gold) return TextEncodeIdArgs(TEXT_PLATINUM, {{TEXT_NUM1, platinum}});
    return TextEncodeIdArgs(flag ? TEXT_PLATINUM_AND_GOLD_SHORT : TEXT_PLATINUM_AND_GOLD,
                            {{TEXT_NUM1, platinum}, {TEXT_NUM2, gold}});
}

// ---- Facts that come with the item's detail ----

u32 ItemCliGetProfession(u32 itemId) {
    // Asserts the detail, unlike the modifier functions below, which return their default without
    // it.
    return ItemGetDetailed(itemId).profession;
}
u32 ItemCliGetSoundModifier(u32 itemId) {
    return GetModifier(itemId, ITEM_MODIFIER_SOUND, 14);
}
u32 ItemCliGetStyleModifier(u32 itemId) {
    return GetModifier(itemId, ITEM_MODIFIER_STYLE, 0);
}
u32 ItemCliGetElement(u32 itemId) {
    return GetModifier(itemId, ITEM_MODIFIER_ELEMENT, ITEM_ELEMENTS);
}
u32 ItemCliGetUnlockCost(u32 itemId) {
    return GetModifier(itemId, ITEM_MODIFIER_UNLOCK_COST, 0);
}
u32 ItemCliGetModifierKind(u32 itemId) {
    const u32 kind = GetModifier(itemId, ITEM_MODIFIER_KIND, ITEM_TYPES);
    // Other items may carry the same modifier, but its value is given out only for upgrades.
    return ItemGet(itemId).GetType() == ITEM_TYPE_UPGRADE ? kind : ITEM_TYPES;
}
// One modifier holds both values: the first goes to `components`, which may be null, the second is
// the color. Without it they are 0 and ITEM_COLORS.
u32 ItemCliGetDyeColor(u32 itemId, u32* components) {
    const u32* const modifier = ItemGetDetailed(itemId).FindModifier(ITEM_MODIFIER_DYE);
    if (components) *components = modifier ? ItemModifierValue1(*modifier) : 0;
    return modifier ? ItemModifierValue2(*modifier) : ITEM_COLORS;
}
u32 ItemCliGetFormula(u32 itemId) {
    return GetModifier(itemId, ITEM_MODIFIER_FORMULA, ITEM_FORMULAS);
}
u32 ItemCliGetFormulaScale(u32 itemId) {
    return GetModifier(itemId, ITEM_MODIFIER_FORMULA_SCALE, 0);
}
u32 ItemCliGetTool(u32 itemId) {
    return GetModifier(itemId, ITEM_MODIFIER_TOOL, ITEM_TOOLS);
}
u32 ItemCliGetPvpItemIndex(u32 itemId) {
    return ItemGet(itemId).pvpItemIndex;
}

static bool GetDefinition(u32 itemId, bool isLoot, u32* definition) {
    const Item& item = ItemGet(itemId);
    // An item has a single definition, and the loot flag says of which kind, so at most one of the
    // two callers gets it. The negations turn both sides into plain truth values; the masked flag
    // itself need not equal `true`.
    const bool found = item.IsDetailHigh() && !(item.data.flags & ITEM_FLAG_LOOT_DEFINITION) == !isLoot;
    *definition = found ? item.data.definition : 0;
    return found;
}
bool ItemCliGetItemKey(u32 itemId, u32* key) {
    return GetDefinition(itemId, false, key);
}
bool ItemCliGetTrophyLootDef(u32 itemId, u32* definition) {
    return GetDefinition(itemId, true, definition);
}

bool ItemCliIsCustomized(u32 itemId) {
    // The name of the character is an empty text when there is none, so its first character
    // decides.
    return ItemGet(itemId).customizedFor[0];
}
bool ItemCliIsCustomizable(u32 itemId) {
    const Item& item = ItemGet(itemId);
    // Stacks are excluded: a quantity of 2 fails, 1 passes.
    return item.quantity <= 1 && !item.customizedFor[0] && !(item.data.flags & ITEM_FLAG_NO_CUSTOMIZE);
}

// ---- Books ----

u32 ItemCliGetBook(u32 itemId) {
    return GetModifier(itemId, ITEM_MODIFIER_BOOK, ITEM_BOOKS);
}
u32 ItemCliGetBookPageMask(u32 itemId) {
    return GetModifier(itemId, ITEM_MODIFIER_BOOK_PAGES, 0);
}
ItemBookPage ItemCliGetBookPageTexts(u32 itemId, u32 page) {
    // Book and page form one key, as if all pages were numbered in a row. Page ITEM_BOOK_PAGES of
    // one book would have the key of page 0 of the next, so the range test below must reject it
    // even if something was found.
    const auto found = g_item->bookPages.find(ItemCliGetBook(itemId) * ITEM_BOOK_PAGES + page);
    // An empty result has four null pointers.
    if (page >= ITEM_BOOK_PAGES || found == g_item->bookPages.end()) return {};
    const auto& texts = found->second;
    return {texts[0].c_str(), texts[1].c_str(), texts[2].c_str(), texts[3].c_str()};
}

// ---- PvP items ----

void ItemCliPvpItemText(u32 pvpItemIndex, u32, const char16_t** name, const char16_t** description) {
    ASSERT(pvpItemIndex < ITEM_PVP_ITEM_COUNT);
    if (name) *name = TextEncodeId(ConstItemPvpGetItem(pvpItemIndex).name);
    if (description) *description = nullptr;
}

bool ItemCliPvpItemRequirement(u32 pvpItemIndex, u32* attribute, u32* value) {
    constexpr u32 NO_ATTRIBUTE = 51;
    u32 found = 0;
    // An attribute modifier wins over a requirement and ends the search; among several
    // requirements the last one counts. With a requirement first and an attribute after it, the
    // attribute is returned. If neither is there, `found` stays 0, and the caller gets 51, 0 and
    // false.
    for (const u32 modifier : ConstItemPvpGetItem(pvpItemIndex).modifiers) {
        const u32 code = ItemModifierCode(modifier);
        if (code == ITEM_MODIFIER_REQUIREMENT || code == ITEM_MODIFIER_ATTRIBUTE) found = modifier;
        if (code == ITEM_MODIFIER_ATTRIBUTE) break;
    }
    *attribute = found ? ItemModifierValue1(found) : NO_ATTRIBUTE;
    *value = found ? ItemModifierValue2(found) : 0;
    return found;
}
