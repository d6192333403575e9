/*
 * Looks up the description of a feat; numbers from FEATS on assert.
 */
#include "Text/ConstFeat.h"

#include "Text/ConstTable.h"

static constexpr auto s_featData = MakeConstTable<FEATS, FeatRow>({
    {0, {.description = TEXT_FEATS}},  // guilds by their rating
});

const FeatRow& ConstFeatGet(u32 feat) {
    ASSERT(feat < FEATS);
    return s_featData[feat];
}
