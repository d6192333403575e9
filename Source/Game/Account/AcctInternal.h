/*
 * Declares the state that the account messages and the template store share through
 * AccountGetContext.
 */
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "Game/Account/AcctCli.h"
#include "Game/Account/AcctCliTemplate.h"
#include "Net/NetConst.h"

struct CTemplate {
    u32 templateId;
    u32 type;
    std::u16string path;                             // relative
    std::optional<AccountTemplateDataSkill> skills;  // once it has been read
    std::optional<AccountTemplateDataEquip> equip;
};
struct CTemplateDir {
    u32 dirId;
    u32 type;
    std::u16string path;
};

struct AccountContext {
    struct Count {
        u32 total = 0;
        u32 used = 0;
    };
    Count counts[ACCOUNT_FEATURES];
    CBitArray skills;
    bool hasPvpUnlocks = false;
    CBitArray pvpUnlocks;
    struct UnlockText {
        std::u16string name, description;
    };
    // Empty until the first text arrives, then ITEM_PVP_UNLOCK_COUNT long.
    std::vector<UnlockText> unlockTexts;
    TArray<u32> promotions;

    std::vector<CTemplate> templates;  // by id
    std::vector<CTemplateDir> dirs;    // by id
    // The last id given, for templates and folders alike; it never goes back, so ids aren't used
    // twice while the context lives.
    u32 lastId = 0;
    bool isReady[ACCOUNT_TEMPLATE_TYPES] = {};
};
AccountContext& AccountGetContext();
