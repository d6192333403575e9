/*
 * Walks through the credits of one chapter, with the caller's iterator as index into a sorted
 * table.
 */
#include "Text/ConstCredits.h"

#include <algorithm>

#include "Base/Types.h"
#include "Text/TextId.h"

static constexpr CreditsRow s_credits[] = {
    {2, 34088, 32430, TEXT_NONE, 32431},
    {2, TEXT_NONE, TEXT_CREDITS, TEXT_CREDITS + 1, TEXT_NONE},
    {2, TEXT_NONE, TEXT_CREDITS + 2, TEXT_CREDITS + 3, TEXT_CREDITS + 4},
    {2, TEXT_CREDITS + 5, TEXT_NONE, TEXT_CREDITS + 6, TEXT_NONE},
};
static_assert(std::ranges::is_sorted(s_credits, {}, &CreditsRow::chapter));

const CreditsRow* CreditsGetEntry(u32 chapter, u32* iterator) {
    // Zero starts the search; after each row the iterator is at least 1. A chapter without rows
    // fails the comparison below and gives null.
    if (!*iterator)
        *iterator =
            static_cast<u32>(std::ranges::lower_bound(s_credits, chapter, {}, &CreditsRow::chapter) - s_credits);
    if (*iterator >= arrsize(s_credits) || s_credits[*iterator].chapter != chapter) return nullptr;
    return &s_credits[(*iterator)++];
}
