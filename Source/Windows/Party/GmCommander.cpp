#include <algorithm>

#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliAction.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/GmText.h"
#include "Game/Item/ItemCli.h"
#include "Ui/Core/UiTip.h"
#include "View/AvApi.h"
#include "Windows/Core/GmHeroCommander.h"
#include "Windows/Core/GmViewWindows.h"
#include "Windows/Hud/GmAgentStatus.h"
#include "Windows/Hud/GmEffect.h"
#include "Windows/Hud/GmSkBar.h"
#include "Windows/Item/GmAgentDoll.h"
#include "Windows/Party/PtParts.h"
#include "Windows/Party/PtWindows.h"

// The small windows in which the player tells a hero or a pet how to fight, and whom.

namespace {

constexpr f32 BUTTON_SIZE = 32, SMALL_EFFECT_SIZE = 26;
constexpr u32 MSG_SET_AGENT = FRAME_MSG_EX;  // of buttons, bars and effects alike; value
static_assert(MSG_SET_AGENT == AGENT_STATUS_MSG_SET_AGENT && MSG_SET_AGENT == GM_EFFECT_MSG_SET_AGENT);

bool GmAgentCommanderIsAttackTarget(u32 agentId) {
    if (!agentId || !AvValidate(agentId) || AvGetType(agentId) != AV_TYPE_CHAR) return false;
    return AvGetAllegiance(agentId) == CHAR_ALLEGIANCE_NEUTRAL || AvGetAllegiance(agentId) == CHAR_ALLEGIANCE_ENEMY;
}

const char16_t* GetTargetTip(const char16_t* name, u32 lockedTarget) {
    constexpr u32 TEXT_LOCK = 56285, TEXT_RELEASE = 56286, TEXT_NO_TARGET = 56287;
    const u32 target = lockedTarget ? lockedTarget : AvGetTarget();
    const u32 textId = lockedTarget                             ? TEXT_RELEASE
                       : GmAgentCommanderIsAttackTarget(target) ? TEXT_LOCK
                                                                : TEXT_NO_TARGET;
    const bool isInSight = target && AvValidate(target) && AvGetType(target) == AV_TYPE_CHAR;
    return TextEncodeIdArgs(textId, {{TEXT_CODED1, name}, {TEXT_CODED2, PtGetAgentName(isInSight ? target : 0)}});
}

// A picture that acts on a press.
class CCommanderBtn : public CUiCtl {
protected:
    virtual void Press() = 0;
    void Draw(const FrameMsgDraw& draw, HFrameImageList images, u32 image) const {
        const f32 half = std::min({draw.size.width, draw.size.height, BUTTON_SIZE}) / 2;
        const f32 x = draw.size.width / 2, y = draw.size.height / 2;
        PtDrawButton(m_frameId, draw, {x - half, y - half, x + half, y + half}, images, image);
    }

private:
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (UiIsClick(mouse) && FrameIsEnabled(m_frameId)) Press();
    }
    void OnFrameMouseHover(bool) override { Redraw(); }
};

// What both kinds of window show of their agent.
class CCommander : public CUiCtl {
protected:
    enum EChild : i32 {
        CHILD_MODE,  // + ECharAiMode
        CHILD_DOLL = CHAR_AI_MODES,
        CHILD_EFFECTS,
        CHILD_SKILLS,
        CHILD_ENERGY,
        CHILD_HEALTH,
        CHILD_TARGET,
        CHILD_UPKEEP,
    };
    static constexpr u32 STYLES = FRAME_STYLE_PARENT_LAYOUT;

    void CreateStatus(FrameMsgProc modeProc) const {
        for (u32 mode = 0; mode < CHAR_AI_MODES; ++mode)
            FrameCreate(m_frameId, STYLES, CHILD_MODE + static_cast<i32>(mode), modeProc, mode);
        FrameCreate(m_frameId, AGENT_DOLL_STYLE_BORDER, CHILD_DOLL, GmAgentDollProc);
        const DollControl still{false, false, DOLL_FOCUS_MODES};
        Send(CHILD_DOLL, AGENT_DOLL_MSG_SET_CONTROL, &still);
        FrameCreate(m_frameId, STYLES | GM_EFFECT_STYLE_CALM, CHILD_EFFECTS, GmEffectProc);
        FrameCreate(m_frameId, STYLES | GM_EFFECT_STYLE_CALM | GM_EFFECT_STYLE_UPKEEP, CHILD_UPKEEP, GmEffectProc);
        CreateBar(CHILD_HEALTH, AGENT_STATUS_STYLE_SHOW_HEALTH);
    }
    void CreateBar(EChild child, u32 style) const {
        FrameCreate(m_frameId, STYLES | AGENT_STATUS_STYLE_NUMBERS | style, child, GmAgentStatusProc);
    }
    void ShowAgent(u32 agentId) {
        m_agentId = agentId;
        for (const i32 child : {CHILD_EFFECTS, CHILD_ENERGY, CHILD_HEALTH, CHILD_UPKEEP})
            Send(child, MSG_SET_AGENT, agentId);
        const DollFocus portrait{DOLL_FOCUS_PORTRAIT, true};
        Send(CHILD_DOLL, AGENT_DOLL_MSG_SET_AGENT, agentId);
        Send(CHILD_DOLL, AGENT_DOLL_MSG_SET_FOCUS, &portrait);
    }

    void OnFrameMeasure(const FrameMsgMeasure&) override {}  // the form knows
    void PlaceDoll(CUiRoom& room) const {
        room.Inset(3, FRAME_MARGIN_LEFT);
        room.TopLeft(CHILD_DOLL, {room.GetRect().Height(), room.GetRect().Height()});
        room.Inset(2, UI_EDGES_V);
        room.Inset(4, FRAME_MARGIN_LEFT);
    }
    void HangEffects(f32 width, f32 iconSize) const {  // below the window
        f32 top = -9;
        for (const i32 child : {CHILD_UPKEEP, CHILD_EFFECTS}) {
            const f32 size = child == CHILD_UPKEEP ? std::min(iconSize, SMALL_EFFECT_SIZE) : iconSize;
            Send(child, GM_EFFECT_MSG_SET_ICON_SIZE, &size);
            const f32 height = FrameMeasure(Child(child), {width, 0}).height;
            FrameSetRect(Child(child), {0, top - height}, {width, height});
            top -= height + 3;
        }
    }

    u32 m_agentId = 0;
};

// ---- Heroes ----

// The create parameter is the value of its mode.
class CHeroModeBtn : public CCommanderBtn, public TPtImages<CHeroModeBtn> {
public:
    static constexpr PtSheet SHEET{265563, {128, 64}, {32, 32}, 2 * CHAR_AI_MODES};

private:
    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_FIRST_MODE = 44156;
        m_aiMode = createParam.Value();
        UiTipSetText(m_frameId, TextEncodeId(TEXT_FIRST_MODE + m_aiMode));
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        const CharHero* const hero = CharCliHeroFindByAgent(m_agentId);
        Draw(draw, sm_buttonImageList, 2 * m_aiMode + (hero && hero->aiMode == m_aiMode));
    }
    void Press() override {
        if (CharCliHeroFindByAgent(m_agentId)) CharCliHeroSetAiMode(m_agentId, m_aiMode);
    }
    void SetAgent(u32 agentId) {
        m_agentId = agentId;
        Redraw();
    }

    u32 m_agentId = 0;
    u32 m_aiMode = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<MSG_SET_AGENT, &CHeroModeBtn::SetAgent>(),
                                             UiOn<UI_MSG_HERO_AI_MODE, &CHeroModeBtn::Redraw>()};
};

class CHeroTargetBtn : public CCommanderBtn, public TPtImages<CHeroTargetBtn> {
    enum EImage : u32 { IMAGE_LOCK, IMAGE_RELEASE, IMAGE_DISABLED, IMAGE_DROP, IMAGES };

public:
    static constexpr PtSheet SHEET{265564, {128, 32}, {32, 32}, IMAGES};

private:
    void OnFrameCreate(FrameParam) override { Refresh(); }
    void OnFrameDraw(const FrameMsgDraw& draw) override { Draw(draw, sm_buttonImageList, GetImage()); }
    void Press() override {
        const CharHero* const hero = CharCliHeroFindByAgent(m_agentId);
        if (!hero) return;
        if (!CharCliAgentGetBundle(m_agentId))
            CharCliHeroSetTarget(m_agentId, hero->lockedTarget ? 0 : AvGetTarget());
        else if (m_agentId == CharCliAgentGetControlled())
            CharCliDropBundle();
        else
            CharCliHeroDropBundle(m_agentId);
        Refresh();
    }

    EImage GetImage() const {
        const CharHero* const hero = CharCliHeroFindByAgent(m_agentId);
        if (!hero || !HudIsGameMap()) return IMAGE_DISABLED;
        if (CharCliAgentGetBundle(m_agentId)) return IMAGE_DROP;
        if (hero->lockedTarget) return IMAGE_RELEASE;
        return GmAgentCommanderIsAttackTarget(AvGetTarget()) ? IMAGE_LOCK : IMAGE_DISABLED;
    }
    const char16_t* GetTip(const CharHero& hero) const {
        constexpr u32 TEXT_DROP = 57912, TEXT_NOT_HERE = 56288;
        const char16_t* const name = PtGetAgentName(m_agentId);
        if (const u32 bundle = CharCliAgentGetBundle(m_agentId))
            return TextEncodeIdArgs(TEXT_DROP,
                                    {{TEXT_CODED1, name}, {TEXT_CODED2, GameShowText(ItemCliGetName({bundle, 0, 0}))}});
        return HudIsOutpost() ? TextEncodeIdArgs(TEXT_NOT_HERE, {{TEXT_CODED1, name}})
                              : GetTargetTip(name, hero.lockedTarget);
    }
    void Refresh() const {
        FrameEnable(m_frameId, GetImage() != IMAGE_DISABLED);
        if (const CharHero* const hero = CharCliHeroFindByAgent(m_agentId))
            UiTipSetText(m_frameId, GetTip(*hero));
        else
            FrameClearTip(m_frameId);
        Redraw();
    }
    void SetAgent(u32 agentId) {
        m_agentId = agentId;
        Refresh();
    }

    u32 m_agentId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<MSG_SET_AGENT, &CHeroTargetBtn::SetAgent>(),
                                             UiOn<UI_MSG_AGENT_VIEW_CREATED, &CHeroTargetBtn::Refresh>(),
                                             UiOn<UI_MSG_TARGET_CHANGED, &CHeroTargetBtn::Refresh>(),
                                             UiOn<UI_MSG_BUNDLE_HELD, &CHeroTargetBtn::Refresh>(),
                                             UiOn<UI_MSG_BUNDLE_DROPPED, &CHeroTargetBtn::Refresh>(),
                                             UiOn<UI_MSG_HERO_TARGET, &CHeroTargetBtn::Refresh>()};
};

class CAgentCommander : public CCommander {
    void OnFrameCreate(FrameParam) override {
        CreateStatus(UiCtlProc<CHeroModeBtn>);
        CreateBar(CHILD_ENERGY, AGENT_STATUS_STYLE_SHOW_ENERGY);
        FrameCreate(m_frameId,
                    STYLES | SKILL_BAR_STYLE_SINGLE_ROW | SKILL_SLOT_STYLE_USE_ON_CLICK |
                        (HudIsOutpost() ? SKILL_SLOT_STYLE_DECK_BUILDER_BUTTON : 0),
                    CHILD_SKILLS, GmSkBarProc);
        FrameCreate(m_frameId, STYLES, CHILD_TARGET, UiCtlProc<CHeroTargetBtn>);
    }
    // Not when it is asked to close: its key and Escape don't ask.
    void OnFrameDestroy() override { FrameBroadcastMsg(UI_MSG_HERO_COMMANDER_CLOSED, m_agentId); }

    void Arrange(CUiRoom& room) override {
        const f32 width = room.GetRect().Width();
        room.BottomLeft(CHILD_TARGET, {BUTTON_SIZE, BUTTON_SIZE});
        room.Inset(2, FRAME_MARGIN_LEFT);
        HangEffects(width, room.Place(CHILD_SKILLS, FRAME_MARGIN_FILL_H | FRAME_MARGIN_BOTTOM).Height());
        room.EndRow(FRAME_MARGIN_BOTTOM);
        room.Inset(3, FRAME_MARGIN_BOTTOM);
        PlaceDoll(room);
        const f32 height = room.GetRect().Height();
        for (i32 mode = CHAR_AI_MODES; mode--;)
            room.Right(CHILD_MODE + mode, {std::max(height - 4, 0.0f), std::max(height - 4, 0.0f)});
        room.Inset(2, FRAME_MARGIN_RIGHT);
        for (const i32 bar : {CHILD_HEALTH, CHILD_ENERGY})
            room.Top(bar, {.height = height / 2});
    }

    void OnLevel(const UiMsgAgentValue& change) const { Refresh(change.agentId); }
    void OnProfessions(const UiMsgProfessions& change) const { Refresh(change.agentId); }
    void OnName(const u32& agentId) const { Refresh(agentId); }
    void Refresh(u32 agentId) const {
        if (agentId == m_agentId) GmAgentCommanderUpdateTitle();
    }
    std::optional<u32> IsOpenFor(u32 agentId) const {
        return agentId == m_agentId ? std::optional<u32>(true) : std::nullopt;
    }
    void GmAgentCommanderSetAgent(u32 agentId) {
        if (agentId == m_agentId) return;
        ShowAgent(agentId);
        GmAgentCommanderUpdateTitle();
        for (i32 mode = 0; mode < i32{CHAR_AI_MODES}; ++mode)
            Send(CHILD_MODE + mode, MSG_SET_AGENT, agentId);
        Send(CHILD_TARGET, MSG_SET_AGENT, agentId);
        Send(CHILD_SKILLS, SKILL_BAR_MSG_SET_AGENT, agentId);
        FrameBroadcastMsg(UI_MSG_HERO_COMMANDER_SHOWN, agentId);
    }
    void GmAgentCommanderUpdateTitle() const {
        constexpr u32 TEXT_HERO = 50497, TEXT_OTHER = 44155;
        if (!m_agentId) return;
        const CharHero* const hero = CharCliHeroFindByAgent(m_agentId);
        const GmHeroCommander* const commander = hero ? GmHeroCommanderFind(hero->hero) : nullptr;
        FrameSetTitle(m_frameId, TextEncodeIdArgs(commander ? TEXT_HERO : TEXT_OTHER,
                                                  {{TEXT_NUM1, commander ? commander->rosterIndex + 1 : 0},
                                                   {TEXT_CODED1, GmAgentProfessionLevelText(m_agentId, true)},
                                                   {TEXT_CODED2, PtGetAgentName(m_agentId)}}));
    }

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<HERO_COMMANDER_MSG_SET_AGENT, &CAgentCommander::GmAgentCommanderSetAgent>(),
        UiOn<UI_MSG_AGENT_LEVEL_CHANGED, &CAgentCommander::OnLevel>(),
        UiOn<UI_MSG_AGENT_PROFESSIONS_CHANGED, &CAgentCommander::OnProfessions>(),
        UiOn<UI_MSG_AGENT_NAME_OVERRIDE, &CAgentCommander::OnName>(),
        UiOn<UI_MSG_HERO_COMMANDER_REFRESH, &CAgentCommander::Refresh>(),
        UiOn<UI_MSG_HERO_COMMANDER_QUERY, &CAgentCommander::IsOpenFor>()};
};

// ---- Pets ----

// As the window knows them. A pet that is sent against a target turns aggressive, and gets its mode back afterwards.
struct PetOrders {
    u32 GetShownMode() const { return lockedTarget ? CHAR_AI_MODE_AGGRESSIVE : aiMode; }

    u32 agentId = 0;
    u32 aiMode = 0;
    u32 lockedTarget = 0;
};
constexpr u32 PET_BTN_NOTIFY_GET_ORDERS = FRAME_NOTIFY_EX;  // data: PetOrders**

// The create parameter is the value of its mode.
class CPetModeBtn : public CCommanderBtn, public TPtImages<CPetModeBtn> {
public:
    static constexpr PtSheet SHEET{283999, {128, 64}, {32, 32}, 2 * CHAR_AI_MODES};

private:
    void OnFrameCreate(FrameParam createParam) override {
        m_aiMode = createParam.Value();
        FrameNotify(m_frameId, PET_BTN_NOTIFY_GET_ORDERS, {}, &m_orders);
        ASSERT(m_orders);
        Refresh();
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        Draw(draw, sm_buttonImageList, 2 * m_aiMode + (m_orders->GetShownMode() == m_aiMode));
    }
    void Press() override {
        const bool isAttack = m_aiMode == CHAR_AI_MODE_AGGRESSIVE;
        const u32 target = isAttack && AvGetTarget() != m_orders->lockedTarget ? AvGetTarget() : 0;
        m_orders->lockedTarget = target;
        if (!isAttack) m_orders->aiMode = m_aiMode;
        CharCliHeroSetTarget(m_orders->agentId, target);
        CharCliHeroSetAiMode(m_orders->agentId, target ? m_aiMode : m_orders->aiMode);
        UiForEachChild(FrameGetParent(m_frameId), FrameInvalidate);
    }
    void Refresh() const {
        constexpr u32 TEXT_FIRST_MODE = 58774;
        CharPet pet{};
        const bool isAttack = m_aiMode == CHAR_AI_MODE_AGGRESSIVE, isKnown = CharCliPetGetInfo(m_orders->agentId, &pet);
        if (isAttack)
            FrameEnable(m_frameId, isKnown && (pet.lockedTarget || GmAgentCommanderIsAttackTarget(AvGetTarget())));
        UiTipSetText(m_frameId, isAttack && isKnown ? GetTargetTip(GameShowText(pet.name), pet.lockedTarget)
                                                    : TextEncodeId(TEXT_FIRST_MODE + m_aiMode));
        Redraw();
    }

    PetOrders* m_orders = nullptr;  // the window's
    u32 m_aiMode = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_TARGET_CHANGED, &CPetModeBtn::Refresh>(),
                                             UiOn<UI_MSG_PET_TARGET, &CPetModeBtn::Refresh>(),
                                             UiOn<UI_MSG_PET_AI_MODE, &CPetModeBtn::Refresh>()};
};

class CPetCommander : public CCommander {
    void OnFrameCreate(FrameParam createParam) override {
        CharPet pet{};
        CharCliPetGetInfo(createParam.Value(), &pet);
        m_orders = {createParam.Value(), pet.aiMode, 0};
        CreateStatus(UiCtlProc<CPetModeBtn>);
        ShowAgent(m_orders.agentId);
        UpdateTitle();
        FrameBroadcastMsg(UI_MSG_PET_COMMANDER_OPENED, m_agentId);
    }
    void OnFrameDestroy() override { FrameBroadcastMsg(UI_MSG_PET_COMMANDER_CLOSED, m_agentId); }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode < CHILD_DOLL && notify.notifyId == PET_BTN_NOTIFY_GET_ORDERS)
            *notify.data.As<PetOrders*>() = &m_orders;
    }
    void Arrange(CUiRoom& room) override {
        HangEffects(room.GetRect().Width(), SMALL_EFFECT_SIZE);
        PlaceDoll(room);
        const f32 side = std::max(room.GetRect().Height() - 20, 0.0f), left = room.GetRect().left;
        for (i32 mode = 0; mode < i32{CHAR_AI_MODES}; ++mode)
            room.TopLeft(CHILD_MODE + mode, {side, side});
        room.Widen();
        room.Inset(left, FRAME_MARGIN_LEFT);
        room.Gap(side + 2);
        room.Rest(CHILD_HEALTH);
    }

    u32 GetPet() const { return m_agentId; }
    std::optional<u32> IsOpenFor(u32 agentId) const {
        return agentId == m_agentId ? std::optional<u32>(true) : std::nullopt;
    }
    void OnName(u32 agentId) const {
        if (agentId == m_agentId) UpdateTitle();
    }
    void OnHero(const CharHero&) const { UpdateTitle(); }  // pets are numbered behind heroes
    void OnRemoved(u32 agentId) const {
        if (agentId == m_agentId) FrameDestroy(m_frameId);
    }
    // A mode that comes with a target is for that fight only. While the player's last order is on its way the realm
    // speaks of what was before. But it never answers one against somebody who has fallen meanwhile or is no foe.
    void OnOrders(const UiMsgAgentValue& change) {
        CharPet pet{};
        if (change.agentId != m_agentId || !CharCliPetGetInfo(m_agentId, &pet)) return;
        const u32 named = m_orders.lockedTarget;
        const bool isHeard = std::exchange(m_toldTarget, pet.lockedTarget) == named;
        if (!isHeard && (!named || CharCliSkillCanTarget(SKILL_TARGET_FOE, named))) return;
        m_orders.lockedTarget = pet.lockedTarget;
        if (pet.lockedTarget) return;
        if (!named)
            m_orders.aiMode = pet.aiMode;
        else if (pet.aiMode == CHAR_AI_MODE_AGGRESSIVE && m_orders.aiMode != pet.aiMode)
            CharCliHeroSetAiMode(m_agentId, m_orders.aiMode);
    }
    void UpdateTitle() const {
        constexpr u32 TEXT_PET = 63271;
        u32 number = 0;
        FrameBroadcastMsg(UI_MSG_PET_QUERY_NUMBER, m_agentId, &number);
        CharPet pet{};
        const bool hasName = CharCliPetGetInfo(m_agentId, &pet) && pet.name && pet.name[0];
        FrameSetTitle(m_frameId, TextEncodeIdArgs(TEXT_PET, {{TEXT_NUM1, number},
                                                             {TEXT_CODED1, hasName ? pet.name : PtGetAgentName(0)}}));
    }

    PetOrders m_orders;
    u32 m_toldTarget = 0;  // by the realm

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<PET_COMMANDER_MSG_GET_PET, &CPetCommander::GetPet>(),
                                             UiOn<UI_MSG_PET_COMMANDER_QUERY, &CPetCommander::IsOpenFor>(),
                                             UiOn<UI_MSG_PET_NAME, &CPetCommander::OnName>(),
                                             UiOn<UI_MSG_HERO_ADDED, &CPetCommander::OnHero>(),
                                             UiOn<UI_MSG_HERO_REMOVED, &CPetCommander::OnHero>(),
                                             UiOn<UI_MSG_PET_REMOVED, &CPetCommander::OnRemoved>(),
                                             UiOn<UI_MSG_PET_AI_MODE, &CPetCommander::OnOrders>(),
                                             UiOn<UI_MSG_PET_TARGET, &CPetCommander::OnOrders>()};
};

}  // namespace

u32 GmAgentCommanderProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAgentCommander>(hdr, msg, out);
}

u32 GmPetCommanderProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPetCommander>(hdr, msg, out);
}
