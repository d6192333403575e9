/*
 * Shows one skill through child controls and keeps them in step with the entry and agent it is
 * told about. A new skill rebuilds the stat children and then the texts, while a change of agent,
 * flags, attribute, title or preference only refreshes what depends on it. All of these paths end
 * in UpdateTexts, which also picks the layout form. Each setter compares with the old value first,
 * so repeated messages cost nothing.
 */
#include "Windows/Skill/GmCtlSkCard.h"

#include <utility>

#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/Controls/CtlView.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/UiMsg.h"
#include "Settings/Pref.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Skill/GmCtlSkImage.h"
#include "Windows/Skill/GmCtlSkListInternal.h"
#include "Windows/Skill/GmCtlSkStat.h"
#include "Windows/Skill/GmSkHelpers.h"

namespace {

class CSkCard : public CUiCtl {
    // Codes 1 to 4 belong to the stats, one for each column, which is why the description has to
    // start at 5.
    enum EChild : i32 { CHILD_ICON, CHILD_FIRST_STAT, CHILD_DESCRIPTION = 5, CHILD_TAG, CHILD_NAME };

public:
    void OnFrameCreate(FrameParam) override {
        // With its mouse flags cleared the icon leaves the mouse to the card, whose
        // OnFrameMouseDown starts the drag.
        FrameSetMouseFlags(FrameCreate(m_frameId, 0, CHILD_ICON, GmCtlSkImageProc, {}, u"ImgIcon"), 0, FRAME_ALL_FLAGS);
        const CtlViewChildCreate page{0, CtlTextMlProc, {}};
        FrameCreate(m_frameId, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, CHILD_DESCRIPTION, UiCtlViewProc, &page, u"TxtDesc");
        FrameCreate(m_frameId, CTLTEXT_STYLE_SINGLE_LINE, CHILD_NAME, CtlTextProc, {}, u"TxtName");
        FrameCreate(m_frameId, CTLTEXT_STYLE_SINGLE_LINE | CTLTEXT_STYLE_RIGHT, CHILD_TAG, CtlTextProc, {}, u"TxtTag");
        FrameSetTextStyle(Child(CHILD_NAME), TEXT_STYLE_HEADER_2);
        FrameSetTextStyle(Child(CHILD_TAG), TEXT_STYLE_BODY_DEEMPHASIS);
        // Has to come last, as it writes to the children made above.
        UpdateTexts();
    }

    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (!UiIsClick(mouse) || !m_entry.skillId) return;
        GmSkEntryBeginDrag(m_frameId, m_entry, m_agentId, GM_CTL_SKILL_LIST_NOTIFY_MAY_DRAG,
                           GM_CTL_SKILL_LIST_NOTIFY_DRAG_SIZE);
    }

private:
    void SetAgent(u32 agentId) {
        // The description is worked out for the agent. The stat children are given only the skill
        // and their column, so they can stay.
        if (std::exchange(m_agentId, agentId) != agentId) UpdateTexts();
    }
    void SetFlags(u32 flags) {
        if (std::exchange(m_entry.flags, flags) == flags) return;
        GmSkEntryShowOn(Child(CHILD_ICON), m_entry);
        UpdateTexts();
    }
    void SetSkill(u32 skillId) {
        if (std::exchange(m_entry.skillId, skillId) != skillId) ShowSkill();
    }

    // The description has numbers that follow these.
    void OnAttribute(const UiMsgAttrib& changed) const {
        // Skill 0 is ruled out first, so that no row is looked up for an empty card.
        if (m_entry.skillId && changed.agentId == m_agentId &&
            changed.attrib->attrib == ConstSkillGetData(m_entry.skillId).attribute)
            UpdateTexts();
    }
    void OnTitle(u32 title) const {
        if (m_entry.skillId && title == ConstSkillGetData(m_entry.skillId).title) UpdateTexts();
    }
    void OnPref(const UiMsgPref& changed) const {
        if (m_entry.skillId && changed.pref == PREF_FLAG_CONCISE_SKILLS) UpdateTexts();
    }

    void ShowSkill() const {
        // In the order of the columns, not of the numbers in the names: column 0 is SkillStat2 and
        // column 3 is SkillStat1.
        constexpr const char16_t* NAMES[] = {u"SkillStat2", u"SkillStat3", u"SkillStat4", u"SkillStat1"};
        GmSkEntryShowOn(Child(CHILD_ICON), m_entry);
        const auto columns = m_entry.skillId ? GmCtlSkStatGetColumns(m_entry.skillId) : GmSkStatColumns{};
        for (u32 column = 0; column < columns.size(); ++column) {
            const i32 code = CHILD_FIRST_STAT + static_cast<i32>(column);
            const GmCtlSkStatCreate stat{m_entry.skillId, columns[column]};
            // The old stat must go before its code is used again. A column without a stat type
            // then leaves its place empty.
            UiDestroyChild(m_frameId, code);
            if (stat.statType) FrameCreate(m_frameId, 0, code, GmCtlSkStatProc, &stat, NAMES[column]);
        }
        UpdateTexts();
        // Done here and not in UpdateTexts, which also runs when only a number in the same
        // description has changed.
        CtlViewSetVScrollPos(Child(CHILD_DESCRIPTION), 0);
    }

    void UpdateTexts() const {
        const u32 skillId = m_entry.skillId;
        CtlTextMlSetCodedText(Child(CHILD_DESCRIPTION),
                              skillId ? GmSkGetDescriptionFor(skillId, m_agentId) : TextEncodeId(TEXT_EMPTY));
        CtlTextSetCodedText(Child(CHILD_NAME), TextEncodeId(skillId ? ConstSkillGetData(skillId).name : TEXT_EMPTY));
        const bool hasTag = m_entry.flags & GM_SK_ENTRY_LABELS;
        // Without a label the child keeps its old text, but it is hidden and the form without a
        // tag is used.
        if (hasTag) CtlTextSetCodedText(Child(CHILD_TAG), GmSkEntryGetLabel(m_entry.flags));
        FrameShow(Child(CHILD_TAG), hasTag);
        FrameSetForm(m_frameId, hasTag ? u"GmCtlSkList-Description-Tag" : u"GmCtlSkList-Description-NoTag");
    }

    GmSkListEntry m_entry;
    u32 m_agentId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<GM_CTL_SKILL_CARD_MSG_SET_AGENT, &CSkCard::SetAgent>(),
                                             UiOn<GM_CTL_SKILL_CARD_MSG_SET_FLAGS, &CSkCard::SetFlags>(),
                                             UiOn<GM_CTL_SKILL_CARD_MSG_SET_SKILL, &CSkCard::SetSkill>(),
                                             UiOn<UI_MSG_ATTRIB_CHANGED, &CSkCard::OnAttribute>(),
                                             UiOn<UI_MSG_TITLE_CHANGED, &CSkCard::OnTitle>(),
                                             UiOn<UI_MSG_PREF_FLAG_CHANGED, &CSkCard::OnPref>()};
};

}  // namespace

u32 GmCtlSkCardProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CSkCard>(hdr, msg, out);
}
