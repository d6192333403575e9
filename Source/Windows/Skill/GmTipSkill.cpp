#include "Windows/Skill/GmTipSkill.h"

#include "Frame/Controls/CtlTextMl.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/UiMsg.h"
#include "Settings/PrefId.h"
#include "Text/ConstKey.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Controls/UiCtlTip.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiInput.h"
#include "Windows/Skill/GmCtlSkStat.h"
#include "Windows/Skill/GmSkHelpers.h"

namespace {

constexpr u32 TEXT_DISABLE_AI_HINT = 54515;
constexpr u32 TEXT_ENABLE_AI_HINT = 56680;
constexpr u32 TEXT_AI_HINT_WITHOUT_KEY = 54518;

constexpr u32 STATS_FROM_THE_RIGHT[] = {GM_SK_STAT_RECHARGE, GM_SK_STAT_ACTIVATION,  GM_SK_STAT_ADRENALINE,
                                        GM_SK_STAT_ENERGY,   GM_SK_STAT_SECOND_COST, GM_SK_STAT_SACRIFICE,
                                        GM_SK_STAT_UPKEEP};
constexpr f32 STAT_MIN_WIDTH = 35;
constexpr f32 STAT_OVERHANG = 4;  // above the frame's top
constexpr f32 NAME_GAP = 2;
constexpr f32 DESCRIPTION_GAP = 5;
constexpr f32 DESCRIPTION_WIDTH = 200;  // unless the head is wider

class CTipSkill : public CUiCtl {
    enum EChild : i32 { CHILD_STAT_TERM = GM_CTL_SKILL_STAT_TYPES, CHILD_DESCRIPTION, CHILD_NAME };
    static constexpr u32 STYLES = UI_STYLE_IN_LAYOUT;

public:
    static constexpr FrameMsgProc BASE = UiCtlTipProc;

    void OnFrameCreate(FrameParam createParam) override {
        ASSERT(createParam);
        m_tip = *createParam.As<const TipSkillMsgCreate>();
        ASSERT(m_tip.skillId);
        for (const u32 statType : STATS_FROM_THE_RIGHT) {
            const GmCtlSkStatCreate stat{m_tip.skillId, statType};
            if (GmCtlSkStatApplies(m_tip.skillId, statType))
                UiCreatePassive(m_frameId, STYLES, static_cast<i32>(statType), GmCtlSkStatProc, &stat);
        }
        CtlTextMlSetCodedText(CreateText(CHILD_NAME, UI_COLOR_SELECTED), TextEncodeId(Row().name));
        CreateText(CHILD_DESCRIPTION, UI_COLOR_TEXT);
        UpdateText();
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        const FrameId descriptionId = Child(CHILD_DESCRIPTION);
        Size2f size = MeasureHead();
        if (size.width < DESCRIPTION_WIDTH)
            size.width = std::max(size.width, FrameMeasure(descriptionId, {DESCRIPTION_WIDTH, 0}).width);
        size.height += DESCRIPTION_GAP + FrameMeasure(descriptionId, {size.width, 0}).height;
        *measure.size = size;
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        const auto [width, height] = layout.size;
        const FrameId nameId = Child(CHILD_NAME);
        const Size2f name = FrameMeasure(nameId, {});
        FrameSetRect(nameId, {0, height - name.height}, name);

        f32 x = width;
        ForEachStat([&](FrameId statId, Size2f cell) {
            x -= cell.width;
            FrameSetRect(statId, {x, height + STAT_OVERHANG - cell.height}, cell);
        });
        const f32 rest = std::max(height - MeasureHead().height - DESCRIPTION_GAP, 0.0f);
        FrameSetRect(Child(CHILD_DESCRIPTION), {}, {width, rest});
    }

private:
    const SkillRow& Row() const { return ConstSkillGetData(m_tip.skillId); }

    FrameId CreateText(i32 childCode, GrColor color) const {
        const FrameId textId = UiCreatePassive(m_frameId, STYLES, childCode, CtlTextMlProc);
        CtlTextMlSetThirdColor(textId, &color);
        return textId;
    }

    template <class F>
    void ForEachStat(F visit) const {
        for (const u32 statType : STATS_FROM_THE_RIGHT) {
            const FrameId statId = Child(static_cast<i32>(statType));
            if (!statId) continue;
            const Size2f size = FrameMeasure(statId, {});
            visit(statId, Size2f{std::max(size.width, STAT_MIN_WIDTH), size.height});
        }
    }

    Size2f MeasureHead() const {  // the name and the costs beside it
        Size2f head = FrameMeasure(Child(CHILD_NAME), {});
        head.width += NAME_GAP;
        ForEachStat([&](FrameId, Size2f cell) {
            head = {head.width + cell.width, std::max(head.height, cell.height - STAT_OVERHANG)};
        });
        return head;
    }

    bool IsOfAgent() const { return m_tip.powerType == TIP_SKILL_POWER_AGENT; }
    void OnAttrib(const UiMsgAttrib& changed) const {
        if (IsOfAgent() && changed.agentId == m_tip.agentId && changed.attrib->attrib == Row().attribute) UpdateText();
    }
    void OnTitle(u32 title) const {
        if (IsOfAgent() && title == Row().title) UpdateText();
    }
    void OnPref(const UiMsgPref& changed) const {
        if (changed.pref == PREF_FLAG_CONCISE_SKILLS) UpdateText();
    }

    const char16_t* GetDescription() const {
        if (m_tip.powerType == TIP_SKILL_POWER_RANGE) return GmSkGetDescriptionDefault(m_tip.skillId);
        return GmSkGetDescriptionAtLevel(
            m_tip.skillId, IsOfAgent() ? GmSkGetAttributeLevel(m_tip.skillId, m_tip.agentId) : m_tip.level);
    }

    void UpdateText() const {
        const char16_t* text = GetDescription();
        if (m_tip.flags) {
            const u32 key = UiInputGetKey(CONST_KEY_SUPPRESS_SKILLS);
            const u32 hint = !key                                      ? TEXT_AI_HINT_WITHOUT_KEY
                             : m_tip.flags & FLAG_SHOW_DISABLE_AI_HINT ? TEXT_DISABLE_AI_HINT
                                                                       : TEXT_ENABLE_AI_HINT;
            text = TextConcatIdArgs(TextConcatId(text, TEXT_PARAGRAPH), hint,
                                    {{TEXT_CODED1, ConstKeyGetText(key ? key : CONST_KEY_SUPPRESS_SKILLS)}});
        }
        CtlTextMlSetCodedText(Child(CHILD_DESCRIPTION), text);
    }

    TipSkillMsgCreate m_tip;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_ATTRIB_CHANGED, &CTipSkill::OnAttrib>(),
                                             UiOn<UI_MSG_TITLE_CHANGED, &CTipSkill::OnTitle>(),
                                             UiOn<UI_MSG_PREF_FLAG_CHANGED, &CTipSkill::OnPref>()};
};

}  // namespace

u32 GmTipSkillProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CTipSkill>(hdr, msg, out);
}

void GmTipSkillSet(FrameId frameId, const TipSkillMsgCreate& tip) {
    FrameSetTip(frameId, 0, GmTipSkillProc, &tip, sizeof tip);
}
