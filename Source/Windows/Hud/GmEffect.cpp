#include "Windows/Hud/GmEffect.h"

#include <utility>

#include "Base/Log.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharUiMsg.h"
#include "Windows/Help/HelpGuide.h"
#include "Windows/Hud/GmEffectInternal.h"
#include "Windows/Skill/GmSkHelpers.h"

namespace {

constexpr f32 DEFAULT_ICON_SIZE = 52;
constexpr u32 SKILL_OBJECTIVES = 1912;

// ---- The order of the icons ----

enum EGroup : u32 { GROUP_OBJECTIVES, GROUP_PERCENT, GROUP_COUNTER, GROUP_UPKEEP, GROUP_SKILL, GROUP_NONE = 14 };
constexpr u32 TYPES_IN_ORDER[] = {
    SKILL_TYPE_CONDITION, SKILL_TYPE_CALL, SKILL_TYPE_GLOBAL, SKILL_TYPE_SPELL, 10, SKILL_TYPE_STANCE, 19, 12,
    SKILL_TYPE_BLESSING};  // then all others

u32 GetGroup(i32 code) {
    if (code == CTL_EFFECT_OBJECTIVES) return GROUP_OBJECTIVES;
    if (code == CTL_EFFECT_PERCENT) return GROUP_PERCENT;
    if (code == CTL_EFFECT_COUNTER) return GROUP_COUNTER;
    if (code >= CTL_EFFECT_UPKEEP_FIRST) return GROUP_UPKEEP;
    const u32 skillId = static_cast<u32>(code - CTL_EFFECT_SKILL_FIRST);
    const u32 type = ConstSkillGetData(skillId).type;
    if (type && type < SKILL_TYPES)
        return GROUP_SKILL + static_cast<u32>(std::ranges::find(TYPES_IN_ORDER, type) - TYPES_IN_ORDER);
    LogMsg(LOG_ERROR,
           "GmEffect::ActivateEffect() ERROR: Skill type %u could not be assigned to a sort group. (Skill: %u) \n "
           "PLEASE REPORT THIS ERROR IN THE FORUMS!",
           type, skillId);
    return GROUP_NONE;
}

class CGmEffectMonitor : public CUiCtl {
    void OnFrameCreate(FrameParam) override { FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS); }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId == EFFECT_ICON_NOTIFY_CHANGED) {
            ActivateEffect(notify.frameId, false);
        } else if (notify.notifyId == EFFECT_ICON_NOTIFY_OVER) {
            FrameDestroy(notify.frameId);
            Rearrange();
        }
    }
    void OnFrameRectChanged(const FrameMsgRect& rect) override {
        const HudPlacement placement = HudGetPlacement(rect);
        if (std::exchange(m_placement, placement) == placement) return;
        ForEachIcon([&](FrameId id) { FrameSendMsg(id, EFFECT_ICON_MSG_SET_PLACEMENT, &m_placement); });
        FrameInvalidateLayout(m_frameId);
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        const auto [width, height] = layout.size;
        const f32 cell = GetCell(layout.size);
        const bool areRows = width >= height;
        const u32 perLine = CountCells(std::max(width, height), cell);
        const bool wraps = CountCells(std::min(width, height), cell) > 1;
        u32 index = 0;
        ForEachIcon([&](FrameId id) {
            const f32 along = static_cast<f32>(wraps ? index % perLine : index) * cell;
            const f32 across = static_cast<f32>(wraps ? index / perLine : 0) * cell;
            const Coord2f at = areRows ? Coord2f{along, across} : Coord2f{across, along};
            FrameSetRect(
                id,
                {m_placement.isRight ? width - cell - at.x : at.x, m_placement.isUpper ? height - cell - at.y : at.y},
                {cell, cell});
            ++index;
        });
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        const auto [width, height] = *measure.size = measure.maxSize;
        if (FrameTestStyles(m_frameId, GM_EFFECT_STYLE_WHOLE_AREA)) return;
        u32 icons = 0;
        ForEachIcon([&](FrameId) { ++icons; });
        const f32 cell = GetCell(measure.maxSize);
        const u32 fitShort = CountCells(std::min(width, height), cell);
        const u32 lines = CountCells(std::max(width, height), cell) > 1 ? (icons + fitShort - 1) / fitShort : 1;
        const f32 shortSide = static_cast<f32>(std::min(icons, fitShort)) * cell;
        const f32 longSide = static_cast<f32>(lines) * cell;
        *measure.size = width >= height ? Size2f{longSide, shortSide} : Size2f{shortSide, longSide};
    }

    bool ShowsUpkeeps() const { return FrameTestStyles(m_frameId, GM_EFFECT_STYLE_UPKEEP); }
    f32 GetCell(Size2f room) const { return std::max(std::min({room.width, room.height, m_iconSize}), 1.0f); }
    static u32 CountCells(f32 length, f32 cell) { return static_cast<u32>(std::max(length / cell, 1.0f)); }
    void Rearrange() const {
        FrameInvalidateLayout(m_frameId);
        FrameInvalidateSize(m_frameId);
    }
    template <class F>
    void ForEachIcon(F visit) const {
        UiForEachChild(m_frameId, [&](FrameId id) {
            if (FrameGetChildCode(id) < CTL_EFFECT_UPKEEP_TERM) visit(id);
        });
    }

    void SetAgent(u32 agentId) {
        if (std::exchange(m_agentId, agentId) == agentId) return;
        TArray<FrameId> icons;
        ForEachIcon([&](FrameId id) { icons.Add(id); });
        for (const FrameId id : icons)
            FrameDestroy(id);
        Rearrange();
        if (!agentId) return;
        u32 index = 0;
        if (ShowsUpkeeps()) {
            while (const CharUpkeep* upkeep = CharCliEnumUpkeeps(agentId, &index))
                AddUpkeep(*upkeep);
            return;
        }
        AddStateIcons();
        while (const CharEffect* effect = CharCliEnumEffects(agentId, &index))
            AddSkillEffect(*effect);
    }

    bool FollowsEffects(u32 agentId) const { return m_agentId && agentId == m_agentId && !ShowsUpkeeps(); }
    void OnState(const u32& agentId) {
        if (FollowsEffects(agentId)) AddStateIcons();
    }
    void OnEffect(const UiMsgEffect& added) {
        if (FollowsEffects(added.agentId)) AddSkillEffect(*added.effect);
    }
    void OnUpkeep(const UiMsgUpkeep& added) {
        if (m_agentId && added.agentId == m_agentId && ShowsUpkeeps()) AddUpkeep(*added.upkeep);
    }
    void SetIconSize(const f32& size) {
        if (std::exchange(m_iconSize, size) != size) Rearrange();
    }

    void AddStateIcons() {
        if (CharCliGetAgentCounter(m_agentId)) EnsureIcon(CTL_EFFECT_COUNTER, GmEffectCounterIconProc, {m_agentId});
        if (CharCliGetAgentPercent(m_agentId) != EFFECT_PERCENT_NONE)
            EnsureIcon(CTL_EFFECT_PERCENT, GmEffectPercentIconProc, {m_agentId});
    }
    void AddSkillEffect(const CharEffect& effect) {
        if (!effect.skill) return;
        const GmEffectIconCreate create{m_agentId, effect.skill};
        const FrameId iconId =
            effect.skill == SKILL_OBJECTIVES
                ? EnsureIcon(CTL_EFFECT_OBJECTIVES, GmEffectObjectivesIconProc, create)
                : EnsureIcon(CTL_EFFECT_SKILL_FIRST + static_cast<i32>(effect.skill), GmEffectSkillIconProc, create);
        FrameSendMsg(iconId, EFFECT_ICON_MSG_ADD_EFFECT, &effect);
        constexpr u32 SKILL_TYPE_WITHOUT_HELP = 8;
        if (effect.skill < SKILLS && ConstSkillGetData(effect.skill).type != SKILL_TYPE_WITHOUT_HELP)
            HelpGuideAddRecentSkill(effect.skill);
    }
    void AddUpkeep(const CharUpkeep& upkeep) {
        ASSERT(upkeep.buffId < CTL_EFFECT_UPKEEP_TERM - CTL_EFFECT_UPKEEP_FIRST);
        EnsureIcon(CTL_EFFECT_UPKEEP_FIRST + static_cast<i32>(upkeep.buffId), GmEffectUpkeepIconProc,
                   {m_agentId, upkeep.skill, &upkeep});
    }

    FrameId EnsureIcon(i32 code, FrameMsgProc proc, const GmEffectIconCreate& create) {
        if (const FrameId iconId = Child(code)) return iconId;
        const u32 styles =
            UI_STYLE_IN_LAYOUT | (FrameTestStyles(m_frameId, GM_EFFECT_STYLE_CALM) ? EFFECT_ICON_STYLE_CALM : 0);
        const FrameId iconId = FrameCreate(m_frameId, styles, code, proc, &create);
        FrameSendMsg(iconId, EFFECT_ICON_MSG_SET_PLACEMENT, &m_placement);
        FrameSetUserData(iconId, GetGroup(code));
        ActivateEffect(iconId, true);
        return iconId;
    }

    // The icon becomes the last of its group, and draws the eye unless it was that already.
    void ActivateEffect(FrameId iconId, bool isNew) {
        const u32 group = FrameGetUserData(iconId).Value();
        FrameId nextId = 0;
        ForEachIcon([&](FrameId id) {
            if (!nextId && FrameGetUserData(id).Value() > group) nextId = id;
        });
        if (!isNew && FrameGetRelative(m_frameId, FRAME_REL_CHILD_NEXT, iconId) == nextId) return;
        FrameReorder(iconId, 1, nextId);
        Rearrange();
        FrameSendMsg(iconId, EFFECT_ICON_MSG_POP_IN);
        FrameSetLayer(iconId, m_nextLayer++);
    }

    u32 m_agentId = 0;
    f32 m_iconSize = DEFAULT_ICON_SIZE;
    i32 m_nextLayer = 0;
    HudPlacement m_placement;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<GM_EFFECT_MSG_SET_AGENT, &CGmEffectMonitor::SetAgent>(),
                                             UiOn<GM_EFFECT_MSG_SET_ICON_SIZE, &CGmEffectMonitor::SetIconSize>(),
                                             UiOn<UI_MSG_AGENT_COUNTER_CHANGED, &CGmEffectMonitor::OnState>(),
                                             UiOn<UI_MSG_AGENT_PERCENT_CHANGED, &CGmEffectMonitor::OnState>(),
                                             UiOn<UI_MSG_EFFECT_ADDED, &CGmEffectMonitor::OnEffect>(),
                                             UiOn<UI_MSG_UPKEEP_ADDED, &CGmEffectMonitor::OnUpkeep>()};
};

}  // namespace

u32 GmEffectProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmEffectMonitor>(hdr, msg, out);
}

f32 GmEffectGetDefaultIconSize() {
    return DEFAULT_ICON_SIZE;
}
