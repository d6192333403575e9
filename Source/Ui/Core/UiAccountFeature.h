#pragma once
#include "Base/Types.h"

// What an account has bought to unlock things with in the game. An unlock type is below ACCOUNT_UNLOCK_TYPES
// (Game/Account/AcctCli.h).

u32 UiAccountFeatureGetNameText(u32 unlockType);     // string id
u32 UiAccountFeatureGetAvailable(u32 unlockType);    // how many unlocks are left
u32 UiAccountFeatureTypeFromId(u32 accountFeature);  // ACCOUNT_UNLOCK_TYPES: none
