#include "View/AvChar.h"

#include <bit>
#include <cmath>
#include <utility>

#include "Base/Log.h"
#include "Base/Math.h"
#include "Base/Time.h"
#include "Frame/FrApi.h"
#include "Game/Char/CharCli.h"
#include "Game/Guild/GuildCli.h"
#include "Game/Mission/MsCli.h"
#include "Game/Mission/MsCliMatch.h"
#include "Game/Party/PartyCli.h"
#include "Game/UiMsg.h"
#include "Map/MapApi.h"
#include "Settings/Pref.h"
#include "Text/ConstColor.h"
#include "Text/TextApi.h"
#include "View/AvApi.h"
#include "View/AvManager.h"
#include "View/AvMap.h"
#include "View/AvSelect.h"
#include "View/AvUtil.h"

namespace {

constexpr u32 MODEL_CLASS_NO_SHADOW = 0x20;
constexpr u32 EFFECT_STATUS = 3;

constexpr u32 TEXT_NAME_WITH_TAG = 2067;
constexpr u32 TEXT_NAME_WITH_OWN_TAG = 2068;
constexpr u32 TEXT_NAME_WITH_ALLIED_TAG = 32577;
constexpr u32 TEXT_NAME_OF_DEAD = 2027;

// The color with another opacity.
constexpr GrColor WithAlpha(GrColor color, u32 alpha) {
    return (color & 0xFFFFFF) | alpha << 24;
}
// The colour at three quarters of its brightness.
constexpr GrColor Darken(GrColor color) {
    return (color & 0xFF000000) | ((color >> 2 & 0x3F3F3F) * 3);
}

CharClass const& GetClassOf(u32 classId) {
    return *CharCliClassGetData(classId);
}

}  // namespace

// ---- Life ----

CAvChar::CAvChar(u32 agentId, u32 classId, u32 allegiance, u32 player)
    : CAvAgent(agentId, AV_TYPE_CHAR),
      m_classId(classId),
      m_player(player),
      m_data(*AvCharDataGet(agentId)),
      m_allegiance(allegiance) {
    SetState(AV_CHAR_OWN, player && player == MissionCliGetPlayerId());
    if (m_data.level == AV_LEVEL_UNKNOWN) m_data.level = static_cast<u8>(std::min(GetClass().level, 255u));
    m_dataVisible = m_data;
    BuildModel();
    if (m_data.status & AV_CHAR_STATUS_EFFECT) ModelAddEffect(GetModel(), EFFECT_STATUS);
    if (m_data.IsDead()) {
        SetState(AV_CHAR_DEAD, true);
        SetGroundAligned(true);
    }
    RefreshParty();
    PlayRest();
    ArmIdleVariant();
}

CAvChar::~CAvChar() {
    if (!TestState(AV_CHAR_IN_PARTY)) m_data = {};
    while (EffectChar* const effect = m_effectQueue.Head())
        EffectFree(effect);
    HandleCloseSafe(m_shadow);
    HandleCloseSafe(m_transformedComposite);
    HandleCloseSafe(m_composite);
}

void CAvChar::Shutdown() {
    ApplyEffects();
    while (CTrigger* const trigger = m_triggerList.Head())
        TriggerCancel(trigger);
}

// ---- The body ----

const CharClass& CAvChar::GetClass() const {
    return GetClassOf(m_transformedClass ? m_transformedClass : m_classId);
}

// In towns stand so many people that all but the player himself make do with smaller textures.
bool CAvChar::WantsFullTextures() const {
    return TestState(AV_CHAR_OWN) || AvMapGetMode() == MISSION_MAP_GAME || PrefGetFlag(PREF_FLAG_PLAYER_RESOLUTION);
}

void CAvChar::TakeModel(HModel model, f32 scale) {
    constexpr f32 SMALLEST = 0.05f, LARGEST = 20;
    SetScale(std::clamp(scale, SMALLEST, LARGEST), false);  // the model has it already
    if (GetModel()) ReleaseModel();
    SetModel(model);
    m_animations = AvCharAnimGetSet(model, GetClass().flags & CHAR_CLASS_RANDOM_IDLES);
    HandleClose(model);
    if (m_animation == CHAR_ANIMATIONS) return;
    m_sequence = {};  // of the old model
    PlayRest();
}

void CAvChar::BuildModel() {
    const u32 id = GetId();
    const HComposite old = m_composite;
    HModel model;
    f32 scale = 1;
    m_hasFullTextures = WantsFullTextures();
    const u32 resolution = m_hasFullTextures ? CPS_RESOLUTION_FULL : CPS_RESOLUTION_HALF;
    const u32 flags = TestState(AV_CHAR_OWN) ? u32{CPS_PLAYER_HIGH_DETAIL} : 0;
    if (const u32 appearance = CharCliAgentGetModelOverride(id)) {
        m_composite = CpsCreatePlayer(flags, resolution, appearance, GetPosition(), &model, &scale);
        constexpr u32 PARTS = 5;
        for (u32 index = 0; index < PARTS; ++index) {
            const u32 part = CharCliAgentGetPart(id, index);
            const u32 dye = part >> 16;
            if (part & 0xFFFF)
                CpsSetItem(m_composite, part & 0xFFFF, CharCliAgentGetPartDye(id, index),
                           dye ? dye : ITEM_DYE_MATERIAL_ANY);
        }
    } else if (m_player) {
        m_composite =
            CpsCreatePlayer(flags, resolution, GetClassOf(m_classId).appearance, GetPosition(), &model, &scale);
    } else {
        m_composite = CpsCreateMonster(id, m_classId, GetPosition(), &model, &scale);
    }
    HandleCloseSafe(old);
    for (u32 slot = 0; slot < CPS_EQUIP_SLOTS; ++slot)
        if (m_slotItems[slot]) CpsSetSlotItem(m_composite, slot, m_slotItems[slot], 0);
    if (TestState(AV_CHAR_OWN)) CpsSetControlledPlayer(m_composite);
    if (m_transformedComposite)
        HandleClose(model);
    else
        TakeModel(model, scale);
    RefreshTeamColor();
}

void CAvChar::RebuildModel() {
    BuildModel();
    AvSelectRefresh(GetId());
}

void CAvChar::SetSlotItem(u32 slot, u32 itemId) {
    constexpr u32 HANDS = 2;
    m_slotItems[slot] = itemId;
    CpsSetSlotItem(m_composite, slot, itemId, 0);
    if (slot >= HANDS) return;
    if (m_transformedComposite) CpsSetSlotItem(m_transformedComposite, slot, itemId, 0);
    ChooseModelClass();
}

void CAvChar::Transform(u32 classId) {
    HModel model;
    f32 scale = 1;
    const HComposite old = m_transformedComposite;
    m_transformedClass = classId;
    m_transformedComposite = CpsCreateMonster(GetId(), classId, GetPosition(), &model, &scale);
    HandleCloseSafe(old);
    for (const u32 hand : {0u, 1u})
        if (m_slotItems[hand]) CpsSetSlotItem(m_transformedComposite, hand, m_slotItems[hand], 0);
    TakeModel(model, scale);
    AvSelectRefresh(GetId());
}

void CAvChar::Revert() {
    if (!m_transformedComposite) return;
    HandleClose(std::exchange(m_transformedComposite, {}));
    m_transformedClass = 0;
    ASSERT(m_composite);
    const HModel model = CpsGetModel(m_composite);
    TakeModel(model, ModelGetScale(model));
    AvSelectRefresh(GetId());
}

void CAvChar::ApplyNpcComposites() {
    CpsApplyNpcComposites(m_composite, GetId());
}

// ---- Each frame ----

void CAvChar::UpdateWater() {
    constexpr f32 DEEP = 24;
    const f32 depth = GetPosition().z - MapGetWaterHeight();
    SetState(AV_CHAR_IN_WATER, depth > 0 && MapEnvGetWaterKind());
    SetState(AV_CHAR_DEEP_IN_WATER, depth > DEEP && MapEnvGetWaterKind());
}

void CAvChar::UpdateAlpha(f32 seconds) {
    if (m_alphaRate != 0) {
        m_alpha += m_alphaRate * seconds;
        if (m_alphaRate > 0 ? m_alpha >= m_alphaTarget : m_alpha <= m_alphaTarget) {
            m_alpha = m_alphaTarget;
            m_alphaRate = 0;
        }
    }
    const u32 alpha = MathRoundToUnsigned(m_alpha * 255);
    SetBaseAlpha(alpha);
    SetFading(alpha < 255);
}

void CAvChar::Update(f32 seconds) {
    static u64 s_rebuildTime;  // one body in a tick is enough
    if (m_player && WantsFullTextures() != m_hasFullTextures && s_rebuildTime != TimeGetFileTime()) {
        s_rebuildTime = TimeGetFileTime();
        RebuildModel();
    }
    CAvAgent::Update(seconds);
    if (TestState(AV_CHAR_FOLLOWED)) ManagerSetFocus(GetPosition());
    UpdateWater();
    ApplyEffects();
    UpdateMovement();
    UpdateAlpha(seconds);
    if (TestState(AV_CHAR_DEAD)) return;
    for (AvCharStat& stat : m_dataVisible.stats)
        stat.Advance(seconds);
}

// True when the shadow has let the model's time pass.
bool CAvChar::UpdateShadow(f32 seconds, bool isHidden) {
    const f32 distance = AvGetCameraDistance(GetPosition());
    const bool hasShadow = !isHidden && m_renderCount && !(ModelGetClassFlags(GetModel()) & MODEL_CLASS_NO_SHADOW) &&
                           distance < AvShadowGetDistance() && !(m_dataVisible.status & AV_CHAR_STATUS_POSE);
    if (!hasShadow) {
        HandleCloseSafe(std::exchange(m_shadow, {}));
        return false;
    }
    if (!m_shadow) m_shadow = AvShadowCreate(GetModel(), GetPosition(), GetId() == ManagerGetViewAgent());
    const MapPoint point = GetMapPoint();
    return AvShadowUpdate(m_shadow, {GetModel(), GetPosition(), point.plane, seconds, distance});
}

bool CAvChar::Render(bool isHidden, f32 seconds, ModelList* models) {
    UpdateFade();
    BeginSequence();
    const bool isShown = !isHidden && GetShownAlpha();
    seconds *= m_sequenceSpeed;
    const bool isAnimated = UpdateShadow(seconds, !isShown);
    ModelAnimate(GetModel(), isAnimated ? 0 : seconds, isShown ? models : nullptr, 0);
    m_flags |= AV_FLAG_MODEL_TESTS;
    return isShown;
}

// ---- What the player sees of its data ----

void CAvChar::QueueEffect(EAvCharEffect code, std::initializer_list<u32> words) {
    EffectChar* const effect = EffectAlloc();
    effect->code = code;
    effect->agentId = GetId();
    ASSERT(words.size() <= std::size(effect->words));
    std::copy(words.begin(), words.end(), effect->words);
    m_effectQueue.Link(effect);
}

void CAvChar::ApplyEffects() {
    while (EffectChar* const effect = m_effectQueue.Head()) {
        if (effect->cause) return;  // it waits for an action
        ApplyEffect(*effect);
        EffectFree(effect);
    }
    for (u32 stat = 0; stat < AV_CHAR_STATS; ++stat)
        m_dataVisible.stats[stat].predicted = std::min(m_data.stats[stat].value, m_data.stats[stat].predicted);
}

void CAvChar::ApplyEffect(const EffectChar& effect) {
    const u32(&words)[6] = effect.words;
    const auto getFloat = [&](u32 index) { return std::bit_cast<f32>(words[index]); };
    switch (effect.code) {
        case AV_CHAR_EFFECT_COMBO_STATE: {
            m_comboState = words[0];
            const u32 msg[] = {GetId(), m_comboState};
            return FrameBroadcastMsg(UI_MSG_AGENT_COMBO_STATE, msg);
        }
        case AV_CHAR_EFFECT_LEVEL: {
            m_dataVisible.level = static_cast<u8>(words[0]);
            const u32 msg[] = {GetId(), words[0]};
            return FrameBroadcastMsg(UI_MSG_AGENT_LEVEL_CHANGED, msg);
        }
        case AV_CHAR_EFFECT_ALLEGIANCE:
            m_allegiance = words[0];
            ManagerApplyLabelFilters(this);
            OnFlagsChanged(m_flags, m_flags, true);
            return AvSelectRefresh(GetId());
        case AV_CHAR_EFFECT_STAT_CHANGE:
        case AV_CHAR_EFFECT_STAT_ADJUST:
            m_dataVisible.stats[words[0]].Predict(getFloat(1));
            return;
        case AV_CHAR_EFFECT_STAT_VALUE:
            m_dataVisible.stats[words[0]].value = getFloat(1);
            m_dataVisible.stats[words[0]].valueRate = getFloat(2);
            return;
        case AV_CHAR_EFFECT_STAT_MAXIMUM: {
            AvCharStat& stat = m_dataVisible.stats[words[0]];
            if (m_dataVisible.IsDead())
                stat.maximum = words[1];
            else
                stat.SetMaximum(words[1]);
            if (AvMapGetMode() == MISSION_MAP_OUTPOST) stat.predicted = 1;
            return;
        }
        case AV_CHAR_EFFECT_STAT_RATE:
            m_dataVisible.stats[words[0]].predictedRate = getFloat(1);
            return;
        case AV_CHAR_EFFECT_STATUS:
            return SetStatus(words[0]);
    }
    ASSERT_SWITCH(effect.code);
}

void CAvChar::SetStatus(u32 status) {
    const u32 old = m_dataVisible.status, changed = status ^ old;
    if (!changed) return;
    if (changed & AV_CHAR_STATUS_EFFECT) {
        if (status & AV_CHAR_STATUS_EFFECT)
            ModelAddEffect(GetModel(), EFFECT_STATUS);
        else
            ModelRemoveEffect(GetModel(), EFFECT_STATUS);
    }
    m_dataVisible.status = status;
    if (changed & CHAR_STATUS_DEAD) SetDead(status & CHAR_STATUS_DEAD);
    const auto change = [&](u32 bit, u32 enter, u32 leave) {
        if (changed & bit && !TestState(AV_CHAR_DEAD)) PlayAnimationDefault(status & bit ? enter : leave);
    };
    change(AV_CHAR_STATUS_POSE, CHAR_ANIMATION_ENTER_POSE, CHAR_ANIMATION_LEAVE_POSE);
    change(AV_CHAR_STATUS_POSE_1, CHAR_ANIMATION_ENTER_POSE_1, CHAR_ANIMATION_LEAVE_POSE_1);
    change(AV_CHAR_STATUS_POSE_2, CHAR_ANIMATION_ENTER_POSE_2, CHAR_ANIMATION_LEAVE_POSE_2);
    if (!(changed & AV_CHAR_STATUS_REPORTED)) return;
    const u32 msg[] = {GetId(), status & AV_CHAR_STATUS_REPORTED, changed & AV_CHAR_STATUS_REPORTED};
    FrameBroadcastMsg(UI_MSG_CHAR_FLAGS_CHANGED, msg);
}

void CAvChar::SetDead(bool isDead) {
    SetState(AV_CHAR_DEAD, isDead);
    SetGroundAligned(isDead);
    if (isDead) {
        m_dataVisible.Empty();
        PlayAnimationDefault(CHAR_ANIMATION_DIE);
        if (m_allegiance != CHAR_ALLEGIANCE_OWN) AvSelectOnViewGone(GetId(), false);
        return;
    }
    if (m_dataVisible.stats[AV_CHAR_STAT_HEALTH].GetShown() != 0) LogMsg(LOG_DEBUG, "Health non-zero on resurrect");
    ManagerApplyLabelFilters(this);
    if (m_shadow) AvShadowFadeOut(m_shadow, 0);
    PlayAnimationDefault(CHAR_ANIMATION_RISE);
    if (TestState(AV_CHAR_FOLLOWED)) FrameBroadcastMsg(UI_MSG_PLAYER_RESURRECTED);
    OnFlagsChanged(m_flags, m_flags, true);
    AvSelectRefresh(GetId());
}

// ---- Looks ----

void CAvChar::SetAlphaTarget(f32 alpha, u32 ms) {
    m_alphaTarget = alpha;
    if (ms) {
        m_alphaRate = (alpha - m_alpha) / (static_cast<f32>(ms) / 1000);
    } else {
        m_alpha = alpha;
        m_alphaRate = 0;
    }
    UpdateAlpha(0);
}

void CAvChar::SetAttackSpeed(f32 interval, f32 modifier) {
    m_attackInterval = interval;
    m_attackModifier = modifier;
}

void CAvChar::SetColorHidden(bool isHidden) {
    if (isHidden == TestState(AV_CHAR_COLOR_HIDDEN)) return;
    SetState(AV_CHAR_COLOR_HIDDEN, isHidden);
    RefreshTeamColor();
}

void CAvChar::RefreshTeamColor() {
    if (!m_player) return;
    const u32 teamColor = TestState(AV_CHAR_COLOR_HIDDEN) ? 0 : m_data.teamColor;
    const GuildTabard* const tabard = m_data.guild ? GuildCliGetTabard(m_data.guild) : nullptr;
    if (tabard || teamColor)
        CpsSetEmblem(m_composite, tabard, teamColor);
    else
        CpsClearEmblem(m_composite);
    OnFlagsChanged(m_flags, m_flags, true);
}

void CAvChar::SetFollowed(bool on) {
    SetState(AV_CHAR_FOLLOWED, on);
}

void CAvChar::RefreshParty() {
    const u32 id = GetId(), classFlags = GetClassOf(m_classId).flags;
    bool isMember;
    if (AvMapGetMode() != MISSION_MAP_GAME)
        isMember = m_player || classFlags & CHAR_CLASS_HENCHMAN;
    else if (m_player)
        isMember = TestState(AV_CHAR_OWN) || PartyCliFindPlayer(0, m_player);
    else if (classFlags & CHAR_CLASS_HENCHMAN)
        isMember = PartyCliFindHenchman(0, id);
    else if (classFlags & CHAR_CLASS_PAIRED)
        isMember = PartyCliFindPairedAgent(0, id);
    else
        isMember = CharCliIsPartyAgent(id);
    SetState(AV_CHAR_IN_PARTY, isMember);
}

// ---- Its colour and its name ----

GrColor CAvChar::GetColor(bool isLabel) const {
    constexpr GrColor DEAD = 0xFFA0A0A0, ENEMY = 0xFFFF0000, TALKER = 0xFFA0FF00, OTHER = 0xFF00FF00;
    constexpr GrColor SELF = 0xFF40FF40, PLAYER = 0xFF9BBEFF, PLAYER_IN_GROUP = 0xFF6060FF;
    const bool isDead = TestState(AV_CHAR_DEAD);
    const u32 mode = AvMapGetMode();
    if (mode != MISSION_MAP_NONE && mode != MISSION_MAP_OUTPOST && AvMapGetMapFlags() & MISSION_TEAMS) {
        if (m_data.teamColor) {
            const GrColor color =
                isLabel ? ConstColorGetTeamAlt(m_data.teamColor) : ConstColorGetTeam(m_data.teamColor);
            return isDead ? Darken(color) : color;
        }
        if (m_allegiance == CHAR_ALLEGIANCE_ENEMY && MissionCliGetTeamCount() >= 2) return DEAD;
    }
    if (isDead) return DEAD;
    if (m_player && mode == MISSION_MAP_OUTPOST) {
        if (TestState(AV_CHAR_OWN)) return SELF;
        const CharPlayerGroup* const group = CharCliPlayerGetGroup(m_player);
        return group && group->count >= 2 ? PLAYER_IN_GROUP : PLAYER;
    }
    return m_allegiance == CHAR_ALLEGIANCE_ENEMY ? ENEMY : m_allegiance == CHAR_ALLEGIANCE_TALKER ? TALKER : OTHER;
}

const char16_t* CAvChar::GetName() const {
    const char16_t* const name = CharCliAgentGetName(GetId());
    if (!name) return nullptr;
    if (!m_player) return TestState(AV_CHAR_DEAD) ? TextEncodeIdArgs(TEXT_NAME_OF_DEAD, {{TEXT_CODED1, name}}) : name;
    const char16_t* const tag = m_data.guild ? GuildCliGetTag(m_data.guild) : nullptr;
    if (!tag || !*tag || (TestState(AV_CHAR_OWN) && CharCliOwnNameTagOff())) return name;
    u32 text = TEXT_NAME_WITH_TAG;
    if (AvMapGetMode() == MISSION_MAP_OUTPOST) {
        if (m_data.guild == GuildCliGetPlayerGuild())
            text = TEXT_NAME_WITH_OWN_TAG;
        else if (GuildCliIsMarked(m_data.guild) && GuildCliGetCount(m_data.guild) > 1)
            text = TEXT_NAME_WITH_ALLIED_TAG;
    }
    return TextEncodeIdArgs(text, {{TEXT_CODED1, name}, {TEXT_STR2, tag}});
}

bool CAvChar::GetSelectionArt(u32 variant, GrColor* color) {
    *color = WithAlpha(GetColor(false), variant ? 0xC0 : 0x60);
    return true;
}

void CAvChar::GetLabels(AvLabel* label, AvLabel* target) {
    const GrColor color = GetColor(true);
    *label = {.text = GetName(), .color = color, .nearColor = WithAlpha(color, 0xC0)};
    if (!target) return;
    *target = {};
    const u32 guild = m_player && AvMapGetMode() == MISSION_MAP_OUTPOST ? CharCliPlayerGetGuild(m_player) : 0;
    if (!guild) return;
    const u32 sex = CharCliAppearanceGet(CHAR_APPEARANCE_SEX, GetClassOf(m_classId).appearance);
    target->text = CharCliPlayerGetCapeImage(guild, sex, 0);
    target->color = Darken(color);
}

// ---- Picking ----

bool CAvChar::HitTest(const Coord3f& start, const Coord3f& direction, f32* distance) {
    if (!GetShownAlpha()) return false;
    const Coord3f& position = GetPosition();
    const f32 height = GetHeight();
    const bool isDead = TestState(AV_CHAR_DEAD);
    return AvUtilRayCylinder({{position.x, position.y},
                              GetRadius(),
                              position.z - height * (isDead ? 0.2f : 0.8f),
                              position.z - (isDead ? 0 : height * 0.2f)},
                             start, direction, distance);
}

bool CAvChar::MatchFilter(u32 mask, f32* weight) {
    // Bits by which allegiances 1 to 6 are wanted, left out when dead, and left out when alive.
    static constexpr u32 WANTED[] = {0x1, 0x2, 0x8, 0x10, 0x40, 0x80};
    static constexpr u32 NOT_DEAD[] = {0x800, 0x1000, 0x2000, 0x4000, 0x8000, 0x10000};
    static constexpr u32 NOT_ALIVE[] = {0x40000, 0x80000, 0x100000, 0x200000, 0x400000, 0x800000};
    enum : u32 {
        PLAYERS = 0x100,
        HENCHMEN = 0x20,
        NOT_DEAD_WITH_EFFECT = 0x20000,
        NOT_FOLLOWED = 0x2000000,
        DEAD_LAST = 0x4000000,
        TALKERS_LAST = 0x8000000,
    };
    *weight = 0;
    const u32 classFlags = GetClass().flags;
    if (classFlags & CHAR_CLASS_UNTARGETED) return false;
    ASSERT(m_allegiance - 1 < std::size(WANTED));
    const u32 index = m_allegiance - 1;
    const bool isWanted =
        (mask & PLAYERS && m_player) || (mask & HENCHMEN && classFlags & CHAR_CLASS_HENCHMAN) || mask & WANTED[index];
    if (!isWanted) return false;
    if (TestState(AV_CHAR_DEAD)) {
        if (!(classFlags & CHAR_CLASS_MATCH_DEAD) || mask & NOT_DEAD[index]) return false;
        if (mask & NOT_DEAD_WITH_EFFECT && m_dataVisible.status & AV_CHAR_STATUS_EFFECT) return false;
        if (mask & DEAD_LAST) *weight = 1;
    } else if (mask & NOT_ALIVE[index]) {
        return false;
    }
    if (mask & NOT_FOLLOWED && TestState(AV_CHAR_FOLLOWED)) return false;
    if (mask & TALKERS_LAST && m_allegiance == CHAR_ALLEGIANCE_TALKER) *weight = 1;
    return true;
}
