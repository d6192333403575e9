#pragma once
#include "Windows/Vendor/VnPage.h"

// Items and skills are unlocked for the account with reward points, or with a free unlock that the account holds.

enum EVnUnlockKind : u32 {  // what a selection needs
    VN_UNLOCK_ARMOR_UPGRADE,
    VN_UNLOCK_WEAPON_UPGRADE,
    VN_UNLOCK_SKILL,
    VN_UNLOCK_ELITE_SKILL,
    VN_UNLOCK_NONE,
};

u32 UnlockTypeFor(u32 kind);    // the free unlock that pays for it; ACCOUNT_UNLOCK_TYPES: none
u32 VnUnlockGetFree(u32 type);  // how many the account has left

u32 VnGetRewardPoints();

struct VnUnlockCost {
    EVnUnlockKind kind = VN_UNLOCK_NONE;
    u32 points = 0;

    bool IsFree() const { return VnUnlockGetFree(UnlockTypeFor(kind)); }
    bool CanAfford() const { return kind != VN_UNLOCK_NONE && (IsFree() || VnGetRewardPoints() >= points); }
};

// Coded, temporary.
const char16_t* VnUnlockGetCostText(const VnUnlockCost& cost);
const char16_t* VnAccountFeaturesGetSummary(u32 kind);  // the free unlocks; the one that `kind` would use stands out

struct VnUnlockCodes {
    i32 balance, cost, help, firstFilter;
};

// A page with the balance and a row of filters above its list, the free unlocks and the cost below.
class CVnUnlockPage : public CVnPage {
protected:
    enum EChild : i32 { CHILD_SUMMARY, CHILD_UNLOCK, CHILD_EXIT, CHILD_NOTICE, CHILD_EX };

    CVnUnlockPage(u32 service, const VnUnlockCodes& codes)
        : CVnPage({service, CHILD_UNLOCK, CHILD_EXIT, CHILD_NOTICE, VN_SOUND_BOUGHT}), m_codes(codes) {}

    void Build(u32 helpText, u32 unlockText, FrameMsgProc filterProc, std::span<const u32> filters, u32 firstFilter);
    virtual void OnFilter(u32 value) = 0;
    void SetCost(const VnUnlockCost& cost);  // of the selection
    void PlaceSurroundings(CUiRoom& room, f32 gapBelowFilters, f32 minRest) const;

    void OnFrameNotify(const FrameMsgNotify& notify) override;

private:
    void OnStat(u32 stat) const;
    void Refresh() const;
    void OnFailed(u32) final { Refresh(); }
    void OnDone() final { Refresh(); }

    const VnUnlockCodes m_codes;
    u32 m_filterCount = 0;
    VnUnlockCost m_cost;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_ACCOUNT_COUNT_SET, &CVnUnlockPage::Refresh>(),
                                             UiOn<UI_MSG_CHAR_STAT_CHANGED, &CVnUnlockPage::OnStat>(),
                                             UiOnAll(CVnPage::HANDLERS)};
};
