/*
 * Holds a list of stacks for each element, sorted by rising quantity, in one table shared by the
 * functions here. ElementCacheCreate makes the table and fills it from the player's items; it must
 * run before the others, and ElementCacheDestroy must run before it can be called again. Later the
 * owner passes on each item event, and a changed stack is taken out and put back in its new place.
 */
#include "Windows/Vendor/VnElementCache.h"

#include <algorithm>
#include <array>
#include <optional>
#include <vector>

#include "Game/Item/ItemCli.h"
#include "Text/ConstItem.h"
#include "Windows/Vendor/VnItem.h"

namespace {

struct Stack {
    u32 itemId;
    u32 quantity;
};
using Stacks = std::vector<Stack>;

std::optional<std::array<Stacks, ITEM_ELEMENTS>> s_elementTable;

Stacks& GetStacks(u32 element) {
    ASSERT(s_elementTable);
    ASSERT(element < ITEM_ELEMENTS);
    return (*s_elementTable)[element];
}

const Stack* Find(u32 itemId) {
    ASSERT(s_elementTable);
    for (const Stacks& stacks : *s_elementTable)
        if (const auto found = std::ranges::find(stacks, itemId, &Stack::itemId); found != stacks.end()) return &*found;
    return nullptr;
}

}  // namespace

void ElementCacheCreate() {
    ASSERT(!s_elementTable);
    s_elementTable.emplace();
    for (const u32 itemId : VnGetOwnItems())
        ElementCacheItemAdded(itemId);
}

void ElementCacheDestroy() {
    ASSERT(s_elementTable);
    s_elementTable.reset();
}

u32 ElementCacheTotal(u32 element) {
    u32 total = 0;
    for (const Stack& stack : GetStacks(element))
        total += stack.quantity;
    return total;
}

u32 ElementCacheNextStack(u32 element, u32* cursor) {
    const Stacks& stacks = GetStacks(element);
    // The cursor is an index into the live list, so adding or removing stacks between two calls
    // can skip one or give it twice.
    return *cursor < stacks.size() ? stacks[(*cursor)++].itemId : 0;
}

bool ElementCacheItemAdded(u32 itemId) {
    const u32 element = ItemCliGetElement(itemId), quantity = ItemCliGetQuantity(itemId);
    // Find keeps an item from being entered twice, which would count its quantity double in
    // ElementCacheTotal.
    if (ItemCliGetData(itemId)->type != ITEM_TYPE_MATERIAL || element >= ITEM_ELEMENTS || Find(itemId)) return false;
    Stacks& stacks = GetStacks(element);
    // With 5, 10, 10 in the list, a new 10 goes to index 3, behind its equals.
    stacks.insert(std::ranges::upper_bound(stacks, quantity, {}, &Stack::quantity), {itemId, quantity});
    return true;
}

bool ElementCacheItemRemoved(u32 itemId) {
    if (!Find(itemId)) return false;
    for (Stacks& stacks : *s_elementTable)
        std::erase_if(stacks, [=](const Stack& stack) { return stack.itemId == itemId; });
    return true;
}

bool ElementCacheItemChanged(u32 itemId) {
    const Stack* const stack = Find(itemId);
    // An unchanged quantity ends here, so the stack keeps its place among equals.
    if (!stack || stack->quantity == ItemCliGetQuantity(itemId)) return false;
    // This invalidates the pointer from Find; ElementCacheItemAdded reads the new quantity from
    // the item itself.
    ElementCacheItemRemoved(itemId);
    ElementCacheItemAdded(itemId);
    return true;
}
