/*
 * Shows one cost or time of a skill as a value with an icon, and decides which of them a skill
 * has. GmCtlSkStatGetColumns picks stat types by asking GmCtlSkStatApplies, and a type together
 * with the skill is what the control is created with. The control and its tooltip both take their
 * text from GetValueText, so they show the same value. The icons come from a static list, which
 * Register must cut before the first control is created.
 */
#include "Windows/Skill/GmCtlSkStat.h"

#include <utility>

#include "Frame/Controls/CtlImageList.h"
#include "Frame/Controls/CtlText.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiTip.h"
#include "Windows/Skill/GmSkHelpers.h"

namespace {

constexpr u32 FILE_STAT_ICONS = 9131;
constexpr u32 STAT_ICONS = 11;
constexpr u32 TEXT_PERCENT = 858;

// The same for every skill, as GetValueText reads no field of the row for it.
constexpr u32 WEAR_PERCENT = 5;
constexpr u32 SKILLFLAG_SECOND_COST = 0x1;
constexpr u32 SKILL_SPECIAL_UPKEEP = 0x20000;

struct StatLook {
    u32 icon;
    u32 tipText;
};
// Indexed by stat type, so the order must match EGmSkStat: type 1, adrenaline, has icon 4 and text
// 905. Types 0 and 8 have no name there but still need their entries to keep the later ones in
// place.
constexpr StatLook s_looks[GM_CTL_SKILL_STAT_TYPES] = {
    {8, TEXT_UNKNOWN}, {4, 905}, {5, 906}, {1, 907},          {7, 73188},
    {2, 910},          {3, 908}, {0, 909}, {6, TEXT_UNKNOWN}, {10, TEXT_UNKNOWN},
};

HFrameImageList s_iconImageList;

// Doesn't check whether the skill has this stat; that is what GmCtlSkStatApplies is for. A
// percentage is built in two steps, with the coded number as an argument of the text around it.
const char16_t* GetValueText(const GmCtlSkStatCreate& stat) {
    const auto number = [](u32 value) { return TextEncodeIdArgs(TEXT_NUMBER, {{TEXT_NUM1, value}}); };
    const auto percent = [&](u32 value) { return TextEncodeIdArgs(TEXT_PERCENT, {{TEXT_CODED1, number(value)}}); };
    const SkillRow& row = ConstSkillGetData(stat.skillId);
    switch (stat.statType) {
        case GM_SK_STAT_ADRENALINE:
            return number(GmSkGetStrikes(stat.skillId));
        case GM_SK_STAT_WEAR:
            return percent(WEAR_PERCENT);
        case GM_SK_STAT_ENERGY:
            return number(ConstSkillGetEnergyCost(row.energyIndex));
        case GM_SK_STAT_SACRIFICE:
            return percent(row.stat4Value);
        case GM_SK_STAT_ACTIVATION:
            return GmSkFormatQuarters(row.activationTime);
        case GM_SK_STAT_RECHARGE:
            return number(row.recharge);
        case GM_SK_STAT_UPKEEP:
            // The amount is fixed at 1, passed without a sign because the text is the one for
            // negative numbers.
            return TextEncodeIdArgs(TEXT_NEGATIVE_NUMBER, {{TEXT_NUM1, 1}});
        case GM_SK_STAT_SECOND_COST:
            return number(row.stat9Value);
    }
    return TextEncodeId(TEXT_UNKNOWN);
}

// Adds the stat to the base that the tip system passes around, so that CStatTip::Create can get it
// back.
struct StatTipCreate : UiTipDynamic {
    GmCtlSkStatCreate stat;
};

class CStatTip : public ITipContent {
public:
    static ITipContent* Create(const UiTipDynamic* param) {
        // The cast relies on this function being named only in a StatTipCreate; any other
        // UiTipDynamic would be read past its end.
        return new CStatTip(static_cast<const StatTipCreate*>(param)->stat);
    }
    // Builds the text on request from the two ids kept in m_stat, and puts the value into the
    // explanation for its type.
    const char16_t* GetText() override {
        return TextEncodeIdArgs(s_looks[m_stat.statType].tipText, {{TEXT_CODED1, GetValueText(m_stat)}});
    }
    bool OnMessage(u32, FrameParam) override { return false; }
    void GetMessageIds(TArray<u32>*) override {}

private:
    explicit CStatTip(const GmCtlSkStatCreate& stat) : m_stat(stat) {}
    GmCtlSkStatCreate m_stat;
};

class CSkStat : public CUiCtl {
    enum EChild : i32 { CHILD_ICON, CHILD_VALUE };

public:
    static void Register() {
        // A second Register would lose the handle of the first list.
        ASSERT(!s_iconImageList);
        s_iconImageList = UiCutImages(FILE_STAT_ICONS, {128, 32}, {16, 16}, STAT_ICONS);
    }
    static void Unregister() { HandleClose(std::exchange(s_iconImageList, {})); }

    void OnFrameCreate(FrameParam createParam) override {
        ASSERT(createParam);
        const auto& stat = *createParam.As<const GmCtlSkStatCreate>();
        // The type indexes s_looks here and again in the tip, with no further check there.
        ASSERT(stat.statType < GM_CTL_SKILL_STAT_TYPES);
        constexpr u32 STYLES = UI_STYLE_IN_LAYOUT;
        const CtlImageListImage icon{s_iconImageList, s_looks[stat.statType].icon};
        FrameCreate(m_frameId, STYLES, CHILD_ICON, CtlImageListProc, &icon);
        const FrameId valueId = FrameCreate(m_frameId, STYLES | CTLTEXT_STYLE_SINGLE_LINE | CTLTEXT_STYLE_RIGHT,
                                            CHILD_VALUE, CtlTextProc, GetValueText(stat));
        FrameSetTextStyle(valueId, TEXT_STYLE_BODY_EMPHASIS);
        const StatTipCreate tip{{CStatTip::Create}, stat};
        FrameSetTip(m_frameId, 0, UiTipDynamicProc, &tip, sizeof tip);
    }
    void Arrange(CUiRoom& room) override {
        // The places are taken from the right edge inward: first the icon, then a gap, then the
        // value to the left of it.
        room.Right(CHILD_ICON);
        room.Gap(4);
        room.Right(CHILD_VALUE);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        const Size2f icon = FrameMeasure(Child(CHILD_ICON), {});
        const Size2f value = FrameMeasure(Child(CHILD_VALUE), {});
        *measure.size = {icon.width + value.width, std::max(icon.height, value.height)};
    }
};

}  // namespace

u32 GmCtlSkStatProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CSkStat>(hdr, msg, out);
}

// Nonzero amounts count as present. Types without a case, such as GM_SK_STAT_WEAR, are never
// reported.
bool GmCtlSkStatApplies(u32 skillId, u32 statType) {
    const SkillRow& row = ConstSkillGetData(skillId);
    switch (statType) {
        case GM_SK_STAT_ADRENALINE:
            return row.adrenalineCost;
        case GM_SK_STAT_ENERGY:
            return ConstSkillGetEnergyCost(row.energyIndex);
        case GM_SK_STAT_SACRIFICE:
            return row.stat4Value;
        case GM_SK_STAT_ACTIVATION:
            return row.activationTime != 0;
        case GM_SK_STAT_RECHARGE:
            // The marker for skills that never recharge is no time to show, so it counts as none.
            return row.recharge && row.recharge != SKILL_RECHARGE_NEVER;
        case GM_SK_STAT_UPKEEP:
            return row.special == SKILL_SPECIAL_UPKEEP;
        case GM_SK_STAT_SECOND_COST:
            // The value counts only together with its flag; a row may hold one without the other.
            return row.stat9Value && row.flags & SKILLFLAG_SECOND_COST;
    }
    return false;
}

// Each column takes the first type in its list that applies, so energy goes before adrenaline and
// upkeep before sacrifice. A skill with energy, activation and both upkeep and sacrifice, but no
// recharge, gives 3, 5, 0, 7.
GmSkStatColumns GmCtlSkStatGetColumns(u32 skillId) {
    const auto firstOf = [=](std::initializer_list<u32> statTypes) {
        for (const u32 statType : statTypes)
            if (GmCtlSkStatApplies(skillId, statType)) return statType;
        // No named stat has the number 0, so it can stand for an empty column.
        return 0u;
    };
    return {firstOf({GM_SK_STAT_ENERGY, GM_SK_STAT_ADRENALINE}), firstOf({GM_SK_STAT_ACTIVATION}),
            firstOf({GM_SK_STAT_RECHARGE}), firstOf({GM_SK_STAT_UPKEEP, GM_SK_STAT_SACRIFICE, GM_SK_STAT_SECOND_COST})};
}
