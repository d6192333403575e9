/*
 * Works out whether a selection is paid for with a free unlock or with reward points, puts that
 * into words, and runs the page that unlocking pages derive from. Build creates the controls, the
 * derived page answers OnFilter and passes the cost of its selection to SetCost, and
 * PlaceSurroundings leaves it the middle of the page. A new cost, a changed balance and a changed
 * account count all end in Refresh, which renews the texts and decides whether the player can
 * accept.
 */
#include "Windows/Vendor/VnUnlock.h"

#include <vector>

#include "Game/Account/AcctCli.h"
#include "Game/Char/CharCli.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Core/UiAccountFeature.h"
#include "Windows/Vendor/VnIconButton.h"

namespace {

enum EUnlockType : u32 { TYPE_ARMOR_UPGRADE, TYPE_ANY_UPGRADE, TYPE_WEAPON_UPGRADE, TYPE_SKILL, TYPE_ELITE_SKILL };

const char16_t* GetCountedName(u32 stringId, u32 count, u32 type) {
    return TextEncodeIdArgs(stringId,
                            {{TEXT_NUM1, count}, {TEXT_CODED1, TextEncodeId(UiAccountFeatureGetNameText(type))}});
}

std::vector<u32> GetAvailableTypes() {  // as they are listed
    std::vector<u32> types;
    // The test reads the value before it is lowered, so the body runs from the last type down to
    // 0; with five types that is 4, 3, 2, 1, 0. Types with nothing left are dropped.
    for (u32 type = ACCOUNT_UNLOCK_TYPES; type--;)
        if (VnUnlockGetFree(type)) types.push_back(type);
    return types;
}

}  // namespace

// An upgrade uses its own free unlock first and falls back on TYPE_ANY_UPGRADE, even if none of
// those is left either. The result therefore names a type without promising that one is available;
// VnUnlockGetFree tells that. Skills have no fallback, and an elite skill does not use the unlock
// of an ordinary one.
u32 UnlockTypeFor(u32 kind) {
    const auto orAny = [](u32 type) { return VnUnlockGetFree(type) ? type : TYPE_ANY_UPGRADE; };
    switch (kind) {
        case VN_UNLOCK_ARMOR_UPGRADE:
            return orAny(TYPE_ARMOR_UPGRADE);
        case VN_UNLOCK_WEAPON_UPGRADE:
            return orAny(TYPE_WEAPON_UPGRADE);
        case VN_UNLOCK_SKILL:
            return TYPE_SKILL;
        case VN_UNLOCK_ELITE_SKILL:
            return TYPE_ELITE_SKILL;
    }
    // One past the last type. VnUnlockGetFree gives 0 for it, so VN_UNLOCK_NONE never counts as
    // free.
    return ACCOUNT_UNLOCK_TYPES;
}

u32 VnUnlockGetFree(u32 type) {
    return type < ACCOUNT_UNLOCK_TYPES ? UiAccountFeatureGetAvailable(type) : 0;
}

u32 VnGetRewardPoints() {
    return CharCliGetStat(CHAR_STAT_FACTION_2);
}

const char16_t* VnUnlockGetCostText(const VnUnlockCost& cost) {
    constexpr u32 TEXT_ITEM_FREE = 1074, TEXT_ITEM_POINTS = 1075, TEXT_SKILL_FREE = 1080, TEXT_SKILL_POINTS = 1081;
    if (cost.kind == VN_UNLOCK_NONE) return TextEncodeId(TEXT_UNKNOWN);
    // Rests on the order of EVnUnlockKind: both upgrades come before VN_UNLOCK_SKILL, and
    // VN_UNLOCK_NONE, which comes after it, has been dealt with above.
    const bool isSkill = cost.kind >= VN_UNLOCK_SKILL;
    // A free unlock goes before points, however many points there are. The count is 1 because this
    // is the price, not what the account has left.
    if (cost.IsFree()) return GetCountedName(isSkill ? TEXT_SKILL_FREE : TEXT_ITEM_FREE, 1, UnlockTypeFor(cost.kind));
    return VnTextWithNumber(isSkill ? TEXT_SKILL_POINTS : TEXT_ITEM_POINTS, cost.points);
}

const char16_t* VnAccountFeaturesGetSummary(u32 kind) {
    constexpr u32 TEXT_ITEM = 1065, TEXT_SUMMARY = 1066, TEXT_PAIR = 1067, TEXT_EARLIER = 1068, TEXT_LAST_TWO = 1069;
    const std::vector<u32> types = GetAvailableTypes();
    const char16_t* list = TextEncodeId(TEXT_UNKNOWN);
    // Each joint takes the text so far as its second part, so the list has to grow from its end.
    // For A, B and C it starts with C, puts B before it with TEXT_LAST_TWO, then A with
    // TEXT_EARLIER. Two types are joined by TEXT_PAIR, a single one stands alone, and without any
    // the text stays TEXT_UNKNOWN.
    for (std::size_t listed = 0; listed < types.size(); ++listed) {  // from the end
        const u32 type = types[types.size() - 1 - listed];
        const char16_t* item = GetCountedName(TEXT_ITEM, VnUnlockGetFree(type), type);
        if (type == UnlockTypeFor(kind)) item = VnTextInColor(u"<c=@Quest>", item);
        const u32 joint = types.size() == 2 ? TEXT_PAIR : listed == 1 ? TEXT_LAST_TWO : TEXT_EARLIER;
        list = listed ? TextEncodeIdArgs(joint, {{TEXT_CODED1, item}, {TEXT_CODED2, list}}) : item;
    }
    return VnTextWithText(TEXT_SUMMARY, list);
}

// ---- The page ----

void CVnUnlockPage::Build(u32 helpText, u32 unlockText, FrameMsgProc filterProc, std::span<const u32> filters,
                          u32 firstFilter) {
    const FrameId summaryId = FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_SUMMARY, CtlTextMlProc);
    FrameSubclass(summaryId, UiCtlPanelProc, UI_PANEL_SUNKEN);
    CreateButtons(unlockText);
    AddText(m_codes.balance, TEXT_EMPTY, {.styles = CTLTEXT_STYLE_RIGHT});
    AddText(m_codes.cost, TEXT_EMPTY, {.styles = CTLTEXT_STYLE_RIGHT});
    FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, m_codes.help, CtlTextMlProc, TextEncodeId(helpText));
    VnFilterCreate(m_frameId, m_codes.firstFilter, filterProc, filters);
    m_filterCount = static_cast<u32>(filters.size());
    Refresh();
    // Comes last because a checked button can notify OnFilter, and a derived page may answer with
    // SetCost, which writes to the controls created above.
    VnFilterCheck(m_frameId, m_codes.firstFilter, filters, firstFilter);
}

void CVnUnlockPage::SetCost(const VnUnlockCost& cost) {
    m_cost = cost;
    Refresh();
}

void CVnUnlockPage::Refresh() const {
    CtlTextMlSetCodedText(Child(CHILD_SUMMARY), VnAccountFeaturesGetSummary(m_cost.kind));
    CtlTextSetCodedText(Child(m_codes.balance), VnTextWithNumber(VN_TEXT_REWARD_POINTS, VnGetRewardPoints()));
    CtlTextSetColor(Child(m_codes.balance), VnGetRewardPoints() ? &UI_COLOR_SELECTED : &VN_COLOR_LACKING);
    const FrameId costId = Child(m_codes.cost);
    CtlTextSetCodedText(costId, VnUnlockGetCostText(m_cost));
    CtlTextSetColor(costId, m_cost.CanAfford() ? &UI_COLOR_SELECTED : &VN_COLOR_LACKING);
    FrameShow(costId, m_cost.kind != VN_UNLOCK_NONE);
    // Without a selection the kind is VN_UNLOCK_NONE, which CanAfford refuses, so the button is
    // disabled then as well as while a request is out.
    EnableAccept(!m_isIssued && m_cost.CanAfford());
    FrameInvalidateLayout(m_frameId);
}

void CVnUnlockPage::OnStat(u32 stat) const {
    if (stat == CHAR_STAT_FACTION_2) Refresh();
}

void CVnUnlockPage::OnFrameNotify(const FrameMsgNotify& notify) {
    // Each code from firstFilter upwards is taken for a filter button, so a derived page must give
    // its other children lower codes, or their notifications won't reach the base page.
    if (notify.childCode < m_codes.firstFilter) return CVnPage::OnFrameNotify(notify);
    if (notify.notifyId == CTL_BTN_NOTIFY_CHECKED) OnFilter(UiGet(notify.frameId, VN_FILTER_MSG_GET_VALUE));
}

// Each call takes its strip from what the earlier ones left, so their order is the layout. Help,
// balance and filters go to the top, the cost and the summary to the bottom, and the derived page
// fills the rest.
void CVnUnlockPage::PlaceSurroundings(CUiRoom& room, f32 gapBelowFilters, f32 minRest) const {
    constexpr f32 GAP = 4;
    room.Top(m_codes.help);
    room.Gap(FrameGetTextHeight(m_frameId) / 2);
    room.Top(m_codes.balance);
    room.Gap(GAP);
    VnFilterPlace(room, m_codes.firstFilter, m_filterCount);
    room.Gap(gapBelowFilters);
    PlaceButtons(room);
    room.Bottom(m_codes.cost);
    room.Inset(GAP, FRAME_MARGIN_BOTTOM);

    // Measured at the width that is left, since the height of a text with several lines depends on
    // it.
    const f32 summaryHeight = FrameMeasure(Child(CHILD_SUMMARY), {room.GetRect().Width(), 0}).height + GAP / 2;
    // The summary gives way before the list gets too small: with a minRest of 200 and a summary of
    // 42, at least 242 must be left. It is also hidden if the account has no free unlocks.
    const bool hasSummary = !GetAvailableTypes().empty() && room.GetRect().Height() >= minRest + summaryHeight;
    FrameShow(Child(CHILD_SUMMARY), hasSummary);
    if (!hasSummary) return;
    room.Bottom(CHILD_SUMMARY);
    room.Inset(GAP / 2, FRAME_MARGIN_BOTTOM);
}
