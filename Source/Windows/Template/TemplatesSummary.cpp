/*
 * Shows what a template contains as a title, lines of text and a grid of icons, with an optional
 * button that opens its code; a tip wraps the same summary in compact form. Show stores what to
 * display, and Refresh destroys the children and builds them anew, also when the template or the
 * agent's professions change. The helpers at the top turn template data into coded text and skill
 * ids. One routine, Walk, computes the positions for both measuring and layout, so the two agree
 * for the same width.
 */
#include <ranges>
#include <vector>

#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Game/Char/CharCli.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Text/ConstFont.h"
#include "Text/ConstSealedDeck.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Controls/UiCtlTip.h"
#include "Windows/Chat/GmChat.h"
#include "Windows/Item/GmCtlItemImage.h"
#include "Windows/Skill/GmCtlSkImage.h"
#include "Windows/Skill/GmSkHelpers.h"
#include "Windows/Skill/GmTipSkill.h"
#include "Windows/Template/TemplatesInternal.h"

namespace {

enum ESummaryText : u32 {
    TEXT_BOTH_PROFESSIONS = 767,
    TEXT_ATTRIBUTE_POINTS = 47348,
    TEXT_BAD_CODE = 47349,
    TEXT_BAD_TEMPLATE = 47350,
    TEXT_BAD_FILE = 47351,
    TEXT_CODE = 59953,
};
// Private to these lines of code: others reach it through TemplatesSummaryShow.
constexpr u32 SUMMARY_MSG_SHOW = FRAME_MSG_EX;
constexpr f32 COMPACT_SKILL_SIDE = 32, COMPACT_EQUIPMENT_WIDTH = 400, GAP = 2;
constexpr Size2f ITEM_SIZE{29.25f, 36};

const char16_t* GetProfessionText(u32 profession, bool isWarning) {
    const char16_t* name = GmSkGetProfessionText(profession);
    return isWarning ? GmSkTextInColor(u"<c=@Warning>", name) : name;
}

const char16_t* GetSkillProfessions(const TemplateData& data, u32 agentId) {
    if (!data.skills.profPrimary) return TextEncodeId(TEXT_UNKNOWN);
    // Being in the wrong place must not colour a profession, so that error is masked out. Of the
    // rest, the primary error marks the primary profession, and whatever else remains marks the
    // secondary.
    const u32 errors = TemplatesCanApply(agentId, data).errors & ~TEMPLATES_ERROR_NOT_HERE;
    const char16_t* primary = GetProfessionText(data.skills.profPrimary, errors & TEMPLATES_ERROR_PRIMARY);
    if (!AccountCliTemplateUsesSecondary(data.skills)) return primary;
    const char16_t* secondary = GetProfessionText(data.skills.profSecondary, errors & ~TEMPLATES_ERROR_PRIMARY);
    return TextEncodeIdArgs(TEXT_BOTH_PROFESSIONS, {{TEXT_CODED1, primary}, {TEXT_CODED2, secondary}});
}

const char16_t* GetAttributes(const AccountTemplateDataSkill& data) {  // the lowest first; null for none
    std::vector<u32> order;
    for (u32 i = 0; i < data.attribCount; ++i)
        order.push_back(i);
    // Sorted from high to low and then walked backwards, which also reverses equal values. Values
    // 9, 12, 9 give the order 1, 0, 2 and are listed as 2, 0, 1: the last 9, the first 9, then 12.
    std::ranges::stable_sort(order, std::greater{}, [&](u32 i) { return data.attribValue[i]; });
    const char16_t* text = nullptr;
    for (const u32 i : order | std::views::reverse) {
        const char16_t* name = TextEncodeId(ConstAttribGetName(data.attrib[i]));
        const char16_t* one =
            TextEncodeIdArgs(TEXT_ATTRIBUTE_POINTS, {{TEXT_NUM1, data.attribValue[i]}, {TEXT_CODED1, name}});
        text = text ? TextConcatCoded(TextConcatId(text, TEXT_LIST_SEPARATOR), one) : one;
    }
    return text;
}

u32 GetShownSkill(u32 stored) {
    constexpr u32 SKILL_WITH_SEALED_FORM = 411;
    // This one skill has its own form on sealed deck maps and must be caught before the general
    // lookup. Stored ids of SKILLS or above become 0, which keeps them out of that lookup.
    if (stored == SKILL_WITH_SEALED_FORM && ConstSealedDeckIsMap(MissionCliGetMapId()))
        return ConstSkillGetData(stored).sealedDeckSkill;
    return stored < SKILLS ? GmSkGetFormForMap(stored) : 0;
}

// An attribute that the template doesn't list counts as 0 points.
u32 GetPoints(const AccountTemplateDataSkill& data, u32 attrib) {
    for (u32 i = 0; i < data.attribCount; ++i)
        if (data.attrib[i] == attrib) return data.attribValue[i];
    return 0;
}

// Lines of text, below them a grid of icons, and perhaps a button.
class CTemplatesSummary : public CUiCtl {
    // Text lines share one code and icons another, so they are reached through m_lines and
    // m_icons; only the title and the button are looked up by code.
    enum EChild : i32 { CHILD_CODE_BUTTON, CHILD_TITLE, CHILD_LINE, CHILD_ICON };

public:
    void OnFrameCreate(FrameParam) override {
        if (IsCompact()) FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_CODE_BUTTON || notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        TArray<char16_t> name;
        if (const FrameId titleId = Child(CHILD_TITLE)) CtlTextGetText(titleId, &name);
        // Without a title the array holds just this 0, so Data() still points to a terminated
        // text.
        name.Add(0);
        // Kept in a local because the message holds only a pointer into it, which must stay valid
        // during the broadcast.
        const std::u16string code = m_data.Encode();
        const UiMsgTemplateCode open{0, m_data.type, code.c_str(), name.Data()};
        FrameBroadcastMsg(UI_MSG_TEMPLATE_CODE_OPEN, &open);
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        // Walk counts y down from the top, while the frame rectangle counts it up from the bottom.
        // In a layout 100 high, a child 20 high at 10 from the top gets y = 100 - 10 - 20 = 70.
        Walk(layout.size.width, [&](FrameId frameId, Coord2f fromTopLeft, Size2f size) {
            FrameSetRect(frameId, {fromTopLeft.x, layout.size.height - fromTopLeft.y - size.height}, size);
        });
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        const f32 compactWidth = m_data.IsSkills() ? COMPACT_SKILL_SIDE * TEMPLATE_SKILLS : COMPACT_EQUIPMENT_WIDTH;
        // The compact form is never wider than its fixed width: equipment with 300 available takes
        // 300, with 600 it takes 400. The full form takes all the width offered.
        const f32 width = IsCompact() ? std::min(compactWidth, measure.maxSize.width) : measure.maxSize.width;
        *measure.size = {width, Walk(width, [](FrameId, Coord2f, Size2f) {})};
    }

private:
    struct Icon {
        FrameId frameId;
        u32 column, row;
    };

    bool IsCompact() const { return FrameTestStyles(m_frameId, TEMPLATES_SUMMARY_STYLE_COMPACT); }
    FrameId Create(i32 code, FrameMsgProc proc, FrameParam createParam = {}, u32 styles = 0) const {
        styles |= UI_STYLE_IN_LAYOUT;
        return IsCompact() ? UiCreatePassive(m_frameId, styles, code, proc, createParam)
                           : FrameCreate(m_frameId, styles, code, proc, createParam);
    }
    void AddLine(const char16_t* codedText) {
        // Null text adds no line, which is how a template without attributes goes without one.
        if (codedText) m_lines.push_back(Create(CHILD_LINE, CtlTextMlProc, codedText));
    }

    void Show(const TemplatesSummary& summary) {
        m_templateId = summary.templateId;
        m_agentId = summary.agentId;
        // The data is copied, so the summary doesn't depend on the caller's struct afterwards. It
        // matters when there is no template id; with one, Refresh loads the data itself.
        m_data = summary.data ? *summary.data : TemplateData{};
        m_title = summary.title  ? summary.title
                  : m_templateId ? TemplatesLiteral(AccountCliTemplateGetName(m_templateId))
                                 : u"";
        Refresh();
    }
    void OnTemplate(const u32& templateId) {
        if (templateId == m_templateId) Refresh();
    }
    void OnProfessions(const UiMsgAgentValue& professions) {
        // The warning colours depend on the agent's professions, so the text has to be made again.
        if (professions.agentId == m_agentId) Refresh();
    }
    void Refresh() {
        // Both lists hold ids of the children destroyed below, so they are emptied first. The
        // title is added before any other line, which puts it at the top.
        m_lines.clear();
        m_icons.clear();
        FrameDestroyChildren(m_frameId);
        if (!m_title.empty()) {
            const FrameId titleId = m_lines.emplace_back(Create(CHILD_TITLE, CtlTextProc, m_title.c_str()));
            FrameSetTextStyle(titleId, TEXT_STYLE_HEADER_1);
            CtlTextSetColor(titleId, &UI_COLOR_SELECTED);
        }
        // A stored template is loaded on every refresh, so a change to it shows up. On failure the
        // title is followed by a single line with the reason, without icons or button.
        const u32 result = m_templateId ? m_data.Load(m_templateId) : ACCOUNT_TEMPLATE_SUCCESS;
        if (result != ACCOUNT_TEMPLATE_SUCCESS) {
            AddLine(TextEncodeId(result == ACCOUNT_TEMPLATE_BAD_CODE   ? TEXT_BAD_CODE
                                 : result == ACCOUNT_TEMPLATE_BAD_FILE ? TEXT_BAD_FILE
                                                                       : TEXT_BAD_TEMPLATE));
        } else if (m_data.type != ACCOUNT_TEMPLATE_TYPES) {
            m_data.IsSkills() ? AddSkills() : AddEquipment();
            if (FrameTestStyles(m_frameId, TEMPLATES_SUMMARY_STYLE_CODE_BUTTON))
                Create(CHILD_CODE_BUTTON, UiCtlBtnProc, TextEncodeId(TEXT_CODE), CTL_BTN_STYLE_NO_BOX);
        }
        Rearrange();
    }
    void AddSkills() {
        AddLine(GetSkillProfessions(m_data, m_agentId));
        AddLine(GetAttributes(m_data.skills));
        // The column advances for empty slots too, so each skill keeps its place in the bar.
        for (u32 column = 0; const u32 stored : m_data.skills.skill) {
            const u32 skillId = GetShownSkill(stored);
            const FrameId iconId = Create(CHILD_ICON, GmCtlSkImageProc);
            m_icons.push_back({iconId, column++, 0});
            FrameSendMsg(iconId, GM_CTL_SKILL_IMAGE_MSG_SET_SKILL, skillId);
            if (!skillId || IsCompact()) continue;
            // The level comes from the template's own attribute points, not from those of the
            // agent.
            GmTipSkillSet(iconId, {.skillId = skillId,
                                   .powerType = TIP_SKILL_POWER_LEVEL,
                                   .level = GetPoints(m_data.skills, ConstSkillGetData(skillId).attribute)});
        }
    }
    void AddEquipment() {
        // Without an agent the check is made for the controlled character.
        const TemplatesCheck check = TemplatesCanApply(m_agentId ? m_agentId : CharCliAgentGetControlled(), m_data);
        if (check.primary && check.primary != CHAR_PROFESSIONS)
            AddLine(GetProfessionText(check.primary, check.errors & TEMPLATES_ERROR_PRIMARY));
        u32 column = 0;
        // Reads column by reference, so an item and its unlocks share one column: the third item
        // shown, with two unlocks, takes column 2 and rows 0 to 2.
        const auto add = [&](u32 row, const GmCtlItemImageCreate& item) {
            m_icons.push_back({Create(CHILD_ICON, GmCtlItemImageProc, &item), column, row});
        };
        for (const auto& entry : std::span(m_data.equip.entries, m_data.equip.count)) {
            // Skipped entries leave no gap, because the column advances only after an item was
            // added.
            if (!entry.pvpItemIndex || entry.equipSlot >= TEMPLATES_FIRST_COSTUME_SLOT) continue;
            add(0, {0, entry.dye, entry.pvpItemIndex, GM_CTL_ITEM_TYPE_PVP_ITEM});
            for (u32 i = 0; i < entry.unlockCount; ++i)
                add(1 + i, {0, 0, entry.unlockIds[i], GM_CTL_ITEM_TYPE_PVP_UNLOCK});
            ++column;
        }
    }

    // Calls place for each child with its offset from the top left and its size. Lines come first,
    // each followed by GAP, then the grid, then the button. Two lines of height 14 put the grid at
    // 32; an item icon in column 2, row 2 then lies at x 58.5, y 104 and ends at 140.
    template <class Place>
    f32 Walk(f32 width, Place place) const {  // answers the height
        f32 top = 0;
        for (const FrameId lineId : m_lines) {
            const f32 height = FrameMeasure(lineId, {width, 0}).height;
            place(lineId, Coord2f{0, top}, Size2f{width, height});
            top += height + GAP;
        }
        // Skill cells are square and share the full width, while item cells have a fixed size.
        const f32 side = width / TEMPLATE_SKILLS;
        const Size2f cell = m_data.IsSkills() ? Size2f{side, side} : ITEM_SIZE;
        f32 bottom = top;
        for (const Icon& icon : m_icons) {
            const Coord2f at{cell.width * static_cast<f32>(icon.column),
                             top + cell.height * static_cast<f32>(icon.row)};
            place(icon.frameId, at, cell);
            // Columns can have different numbers of rows, so the last icon isn't necessarily the
            // lowest.
            bottom = std::max(bottom, at.y + cell.height);
        }
        if (const FrameId buttonId = Child(CHILD_CODE_BUTTON)) {
            const Size2f size = FrameMeasure(buttonId, {});
            bottom += FrameGetTextHeight(m_frameId) / 2;
            place(buttonId, Coord2f{0, bottom}, size);
            bottom += size.height;
        }
        // Keeps the height at 1 or more even when there is nothing to show.
        return std::max(bottom, 1.0f);
    }

    // 0 when the data was handed over directly instead of being loaded.
    u32 m_templateId = 0;
    u32 m_agentId = 0;
    TemplateData m_data;
    std::u16string m_title;  // coded
    std::vector<FrameId> m_lines;
    std::vector<Icon> m_icons;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<SUMMARY_MSG_SHOW, &CTemplatesSummary::Show>(),
                                             UiOn<UI_MSG_TEMPLATE_CHANGED, &CTemplatesSummary::OnTemplate>(),
                                             UiOn<UI_MSG_PROFESSION_BITS_CHANGED, &CTemplatesSummary::OnProfessions>()};
};

class CTemplatesTip : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = UiCtlTipProc;

    void OnFrameCreate(FrameParam createParam) override {
        // The parameter is read as the TemplatesSummary that TemplatesTipSet passes, so the two
        // must keep the same type.
        ASSERT(createParam);
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        m_summaryId =
            FrameCreate(m_frameId, FRAME_STYLE_FILL | FRAME_STYLE_PARENT_SIZE | TEMPLATES_SUMMARY_STYLE_COMPACT, 0,
                        TemplatesSummaryProc);
        TemplatesSummaryShow(m_summaryId, *createParam.As<const TemplatesSummary>());
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = FrameMeasure(m_summaryId, measure.maxSize);
    }

private:
    FrameId m_summaryId = 0;
};

}  // namespace

u32 TemplatesSummaryProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CTemplatesSummary>(hdr, msg, out);
}

void TemplatesSummaryShow(FrameId summaryId, const TemplatesSummary& summary) {
    FrameSendMsg(summaryId, SUMMARY_MSG_SHOW, &summary);
}

void TemplatesTipSet(FrameId frameId, u32 templateId, u32 agentId) {
    // The summary passed on carries no data and no title, so both must be found through this id.
    ASSERT(templateId);
    const TemplatesSummary summary{templateId, agentId};
    FrameSetTip(frameId, 0, UiCtlProc<CTemplatesTip>, &summary, sizeof summary);
}
