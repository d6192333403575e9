#include "Ui/Core/UiAccountFeature.h"

#include "Base/Assert.h"
#include "Game/Account/AcctCli.h"

namespace {

struct Unlock {
    u32 textId;
    u32 features[2];  // that count for it; the second may be 0
};
constexpr Unlock s_unlocks[ACCOUNT_UNLOCK_TYPES] = {
    {2076, {5}}, {78987, {36}}, {2077, {4}}, {2074, {2, 44}}, {2075, {3, 45}}};

const Unlock& Get(u32 unlockType) {
    if (unlockType >= ACCOUNT_UNLOCK_TYPES) ASSERT_SWITCH(unlockType);
    return s_unlocks[unlockType];
}

}  // namespace

u32 UiAccountFeatureGetNameText(u32 unlockType) {
    return Get(unlockType).textId;
}

u32 UiAccountFeatureGetAvailable(u32 unlockType) {
    u32 available = 0;
    for (const u32 feature : Get(unlockType).features)
        if (feature) available += AccountCliGetCountFree(feature);
    return available;
}

u32 UiAccountFeatureTypeFromId(u32 accountFeature) {
    for (u32 type = 0; type < ACCOUNT_UNLOCK_TYPES; ++type)
        for (const u32 feature : s_unlocks[type].features)
            if (feature && feature == accountFeature) return type;
    return ACCOUNT_UNLOCK_TYPES;
}
