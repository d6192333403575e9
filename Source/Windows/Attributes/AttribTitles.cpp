/*
 * Lists titles with their tier and progress and lets the player choose the displayed one. The page
 * enumerates the titles and adds a row for each, with the title id as its item code. When a title
 * changes, the page adds its row if it is missing, while an existing row updates itself and
 * notifies its parent. The list passes that on to the page, which puts the row in its new place
 * and marks the ends again. A click on a row only sends a request, and the check follows when the
 * player's title is reported as changed.
 */
#include <tuple>

#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliTitle.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Windows/Attributes/AttribFrameInternal.h"

// The titles that the character has begun to earn. The player checks the one that others are to see.

namespace {

enum ETitleText : u32 {
    TEXT_HIGHEST_TIER = 27531,
    TEXT_NO_TIER_YET = 30909,
    TEXT_DISPLAYED_FROM = 32619,
    TEXT_POINTS_OF = 32924,
};

enum ETitleFlags : u32 { TITLE_IN_TENTHS = 0x1, TITLE_SHOWS_TARGET = 0x2 };
// Stands in nextTierPoints when the highest tier is reached.
constexpr u32 NO_NEXT_TIER = 0xFFFFFFFF;
constexpr u32 ROW_NOTIFY_CHANGED = FRAME_NOTIFY_EX;

struct Progress {
    u32 value;
    u32 maximum;
};
// Gives the progress within the current tier. A title in tenths runs from 0 to 1000, so 437 points
// are 437 of 1000. Otherwise 160 points between tiers at 100 and 250 are 60 of 150. Without a
// higher next tier the bar is full, 1 of 1. The maximum is never 0, and GetRank divides by it.
Progress GetProgress(const CharTitle& data) {
    constexpr u32 ALL_TENTHS = 1000;
    if (data.flags & TITLE_IN_TENTHS) return {std::min(data.points, ALL_TENTHS), ALL_TENTHS};
    if (data.nextTierPoints == NO_NEXT_TIER || data.nextTierPoints <= data.tierPoints) return {1, 1};
    // The case above has made sure that the lower bound is below the upper one, as the clamp and
    // the unsigned difference need.
    return {std::clamp(data.points, data.tierPoints, data.nextTierPoints) - data.tierPoints,
            data.nextTierPoints - data.tierPoints};
}

// Titles stand in the order of these, the greatest first.
auto GetRank(FrameId rowId) {
    // The child code of a row is its title id.
    const CharTitle& data = *CharCliGetTitle(static_cast<u32>(FrameGetChildCode(rowId)));
    const u32 tierPoints = CharCliGetTitleTier(data.tier)->points;
    const Progress progress = GetProgress(data);
    // Tuples compare from left to right: a finished title outranks an unfinished one, then come
    // those with a tier, then those not counted in tenths, then the points of the tier. The share
    // of progress decides only between titles equal in all of these.
    return std::tuple(data.nextTierPoints == NO_NEXT_TIER, tierPoints != 0,
                      tierPoints && !(data.flags & TITLE_IN_TENTHS), tierPoints,
                      static_cast<f32>(progress.value) / static_cast<f32>(progress.maximum));
}

const char16_t* GetTierName(u32 tier) {
    // The name of a tier depends on the sex of the player's character.
    const u32 appearance = CharCliPlayerGetAppearance(MissionCliGetPlayerId());
    return CharCliTitleTierGetName(tier, CharCliAppearanceGet(CHAR_APPEARANCE_SEX, appearance), true);
}

const char16_t* GetTitleName(u32 title) {
    return TextEncodeId(ConstTitleGetData(title).name);
}

const char16_t* GetTipText(u32 title) {
    const CharTitle& data = *CharCliGetTitle(title);
    // Handled first, since the text further down names a next tier.
    if (data.nextTierPoints == NO_NEXT_TIER) {
        return TextEncodeIdArgs(TEXT_HIGHEST_TIER,
                                {{TEXT_CODED1, GetTierName(data.tier)}, {TEXT_CODED2, GetTitleName(title)}});
    }
    const char16_t* text = TextEncodeCodedArgs(
        CharCliTitleGetTipTemplate(title), {{TEXT_CODED1, GetTierName(data.nextTier)},
                                            {TEXT_CODED2, CharCliTitleFormatPoints(data.flags, data.nextTierPoints)}});
    // The addition is for a title that has a tier but not yet the first one that can be displayed,
    // which is also when the row hides its check button.
    if (!data.tierPoints || data.tier >= data.firstTier) return text;
    return TextConcatIdArgs(TextConcatId(text, TEXT_PARAGRAPH), TEXT_DISPLAYED_FROM,
                            {{TEXT_CODED1, GetTierName(data.firstTier)}});
}

const char16_t* GetBarText(u32 title) {
    const CharTitle& data = *CharCliGetTitle(title);
    // At the highest tier the points of that tier serve as the target.
    const u32 target = data.nextTierPoints == NO_NEXT_TIER ? data.tierPoints : data.nextTierPoints;
    // Both flags are masked together, so the target appears only for 0x2 alone. With 0x3 the
    // tenths win and the points are formatted by themselves.
    const char16_t* points = (data.flags & (TITLE_IN_TENTHS | TITLE_SHOWS_TARGET)) == TITLE_SHOWS_TARGET
                                 ? TextEncodeIdArgs(TEXT_POINTS_OF, {{TEXT_NUM1, data.points}, {TEXT_NUM2, target}})
                                 : CharCliTitleFormatPoints(data.flags, data.points);
    return TextEncodeCodedArgs(CharCliTitleGetBarTemplate(title), {{TEXT_CODED1, points}});
}

class CTitleRow : public CAttribBarRow {
public:
    void OnFrameCreate(FrameParam createParam) override {
        // Set first, as the tooltip and Update use it.
        m_title = createParam.Value();
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | CTL_BTN_STYLE_TOGGLE | CTL_BTN_STYLE_CLICK_ON_PRESS, CHILD_LEAD,
                    UiCtlBtnProc);
        CreateNameAndBar();
        AttribSetLiveTip(m_frameId, GetTipText, m_title, UI_MSG_TITLE_CHANGED);
        FrameSetTipPlacement(m_frameId, FRAME_TIP_TOP | FRAME_TIP_LEFT, FRAME_TIP_BOTTOM | FRAME_TIP_LEFT, {32, 0});
        Update();
    }
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        // A press anywhere on the row counts as one on the button, unless the button is disabled
        // because the tier is too low.
        if (UiIsClick(mouse) && mouse.inside && FrameIsEnabled(Child(CHILD_LEAD))) CtlBtnClick(Child(CHILD_LEAD));
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_LEAD || notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        if (CtlBtnIsChecked(notify.frameId))
            CharCliSetDisplayedTitle(m_title);
        else
            CharCliClearDisplayedTitle();
    }

private:
    // Choosing another title must also clear the check of the former one, so each row looks again
    // when the own player's title changes.
    void OnPlayer(const u32& playerNumber) const {
        if (playerNumber == MissionCliGetPlayerId()) Update();
    }
    void OnTitle(u32 title) const {
        if (title != m_title) return;
        Update();
        // Lets the page sort the row anew, since its rank may have changed with the points.
        FrameNotify(m_frameId, ROW_NOTIFY_CHANGED);
    }
    void Update() const {
        const CharTitle& data = *CharCliGetTitle(m_title);
        const FrameId checkId = Child(CHILD_LEAD);
        // The displayed title is known by its tier, so the tiers are compared and not the title
        // ids.
        CtlBtnSetChecked(checkId, CharCliPlayerGetDisplayedTitleTier(MissionCliGetPlayerId()) == data.tier);
        FrameShow(checkId, data.tier >= data.firstTier);
        // Hiding the button does not stop OnFrameMouseDown, which asks whether it is enabled.
        FrameEnable(checkId, data.tier >= data.firstTier);
        const Progress progress = GetProgress(data);
        SetBar(progress.value, progress.maximum, GetBarText(m_title));
        CtlTextSetCodedText(Child(CHILD_NAME),
                            CharCliGetTitleTier(data.tier)->points
                                ? GetTierName(data.tier)
                                : TextEncodeIdArgs(TEXT_NO_TIER_YET, {{TEXT_CODED1, GetTitleName(m_title)}}));
    }

    u32 m_title = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_PLAYER_TITLE_CHANGED, &CTitleRow::OnPlayer>(),
                                             UiOn<UI_MSG_TITLE_CHANGED, &CTitleRow::OnTitle>(),
                                             UiOnAll(CAttribBarRow::HANDLERS)};
};

class CTitlesPage : public CUiCtl {
public:
    void OnFrameCreate(FrameParam) override {
        m_listId = CAttribBarRow::CreateList(m_frameId);
        // Set before the first row is added. Ranks are worked out from current data at each
        // comparison.
        CtlFrameListSetSortFunc(m_listId, [](FrameId a, FrameId b) { return GetRank(a) <= GetRank(b); });
        u32 index = 0;
        // The result is signed because a negative one ends the enumeration.
        for (i32 title; (title = CharCliTitleEnum(&index)) >= 0;)
            AddRow(static_cast<u32>(title));
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != CTL_FRAME_LIST_NOTIFY_ITEM) return;
        // The list's notification carries the row's own one, whose child code is the title to
        // sort.
        CtlFrameListResortItem(m_listId, static_cast<u32>(notify.param.As<const FrameMsgNotify>()->childCode));
        CAttribBarRow::MarkEnds(m_listId);
    }

private:
    void AddRow(u32 title) const {
        // Also runs for each changed title, most often one that has its row already.
        if (CtlFrameListGetItemFrameId(m_listId, title)) return;
        CtlFrameListAddItem(m_listId, 0, title, UiCtlProc<CTitleRow>, title);
        // Sorting can put the new row at either end, so the ends are marked after each one.
        CAttribBarRow::MarkEnds(m_listId);
    }

    FrameId m_listId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_TITLE_CHANGED, &CTitlesPage::AddRow>()};
};

}  // namespace

u32 AttribTitlesProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CTitlesPage>(hdr, msg, out);
}
