#include "View/AvChar.h"

#include <utility>

#include "Base/Math.h"
#include "Base/Time.h"
#include "Frame/FrApi.h"
#include "Game/Char/CharCli.h"
#include "Game/Guild/GuildCli.h"
#include "Game/Item/ItemCli.h"
#include "Game/Mission/MsCli.h"
#include "Game/Mission/MsCliMatch.h"
#include "Game/Party/PartyCli.h"
#include "Settings/Pref.h"
#include "Text/ConstColor.h"
#include "Text/TextApi.h"
#include "View/AvApi.h"
#include "View/AvFootprint.h"
#include "View/AvItem.h"
#include "View/AvManager.h"
#include "View/AvMap.h"
#include "View/AvMusic.h"
#include "View/AvSelect.h"
#include "View/AvUtil.h"

namespace {

constexpr u32 MODEL_CLASS_NO_SHADOW = 0x20;
constexpr u32 EFFECT_STATUS = 3, EFFECT_TINT = 10;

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
    SetState(AV_CHAR_DEAD | AV_CHAR_LIES_DEAD, m_data.IsDead());
    BuildModel();
    SetGroundAligned(m_data.IsDead());
    RefreshParty();
    if (m_data.status & AV_CHAR_STATUS_POSE && !m_data.IsDead())
        LeaveFirstPose();
    else
        PlayRest();
    ArmIdleVariant();
}

CAvChar::~CAvChar() {
    LeaveCombatStance();
    RemoveDancer();
    EndRings();
    AvSpawnCancel(GetId());
    AvMusicCancelCue(GetId());
    HandleCloseSafe(m_sound);
    HandleCloseSafe(m_lipSyncSound);
    if (!TestState(AV_CHAR_IN_PARTY)) m_data = {};
    while (EffectChar* const effect = m_effectQueue.Head())
        EffectFree(effect);
    HandleCloseSafe(m_shadow);
    HandleCloseSafe(m_transformedComposite);
    HandleCloseSafe(m_composite);
}

void CAvChar::Shutdown() {
    ApplyEffects();
    m_actions.Flush();
    ItemsRelease(GetId());
}

void CAvChar::Die() {
    SetState(AV_CHAR_DYING, false);
    LeaveCombatStance();
    SetState(AV_CHAR_DEAD, true);
    ManagerApplyLabelFilters(this);
    m_actions.Flush();
    ItemsRelease(GetId());
    if (!TestState(AV_CHAR_DEAD)) {  // something that had waited has raised it
        ArmIdleVariant();
        return PlayRest();
    }
    SetGroundAligned(true);
    PlayAnimationDefault(CHAR_ANIMATION_DIE);
    ShowLabelAnew();
    AvSelectRefresh(GetId());
}

// ---- The stance ----

void CAvChar::EnterCombatStance() {
    constexpr f32 SECONDS = 4;
    if (TestState(AV_CHAR_DEAD)) return;
    if (!TestState(AV_CHAR_FIGHTS)) {
        if (TestState(AV_CHAR_IN_PARTY)) ManagerAlertAddRef();
        SetState(AV_CHAR_FIGHTS, true);
        if (m_animation == CHAR_ANIMATION_IDLE || m_animation == CHAR_ANIMATION_VARIANT)
            PlayAnimationDefault(CHAR_ANIMATION_IDLE_COMBAT);
    }
    CancelTriggers(TRIGGER_TYPE_STANCE_END);
    AddTrigger(TRIGGER_TYPE_STANCE_END, SECONDS);
}

void CAvChar::LeaveCombatStance() {
    if (!TestState(AV_CHAR_FIGHTS)) return;
    SetState(AV_CHAR_FIGHTS, false);
    CancelTriggers(TRIGGER_TYPE_STANCE_END);
    if (TestState(AV_CHAR_IN_PARTY)) ManagerAlertRelease();
    if (m_animation == CHAR_ANIMATION_IDLE_COMBAT || m_animation == CHAR_ANIMATION_VARIANT_COMBAT)
        PlayAnimationDefault(CHAR_ANIMATION_IDLE);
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
    if (GetModel()) {
        EndFlash();
        m_links.Clear();
        ReleaseModel();
    }
    SetModel(model);
    m_animations = AvCharAnimGetSet(model);
    HandleClose(model);
    SetState(AV_CHAR_EMOTE_PROPS, false);
    RefreshEffects();
    RefreshProps();
    if (m_animation == CHAR_ANIMATIONS) return;
    m_sequence = {};
    CancelTriggers(TRIGGER_TYPE_ATTACK_START);
    CancelTriggers(TRIGGER_TYPE_SKILL_START);
    PlayRest();
}

// In what it wears; the model is a handle of the caller's own.
HComposite CAvChar::CreateComposite(u32 flags, u32 resolution, HModel* model, f32* scale) const {
    const u32 id = GetId();
    HComposite composite;
    if (const u32 appearance = CharCliAgentGetModelOverride(id)) {
        composite = CpsCreatePlayer(flags, resolution, appearance, GetPosition(), model, scale);
        constexpr u32 PARTS = 5;
        for (u32 index = 0; index < PARTS; ++index) {
            const u32 part = CharCliAgentGetPart(id, index);
            const u32 dye = part >> 16;
            if (part & 0xFFFF)
                CpsSetItem(composite, part & 0xFFFF, CharCliAgentGetPartDye(id, index),
                           dye ? dye : ITEM_DYE_MATERIAL_ANY);
        }
    } else if (m_player) {
        composite = CpsCreatePlayer(flags, resolution, GetClassOf(m_classId).appearance, GetPosition(), model, scale);
    } else {
        composite = CpsCreateMonster(id, m_classId, GetPosition(), model, scale);
    }
    for (u32 slot = 0; slot < CPS_EQUIP_SLOTS; ++slot)
        if (m_slotItems[slot] && ItemCliValidate(m_slotItems[slot]))
            CpsSetSlotItem(composite, slot, m_slotItems[slot], 0);
    return composite;
}

HComposite CAvChar::CreatePortrait(HModel* model) const {
    constexpr u32 SEQUENCE_IDLE = 0x8985FC38;
    const HComposite composite = m_transformedClass
                                     ? CpsCreateMonster(GetId(), m_transformedClass, GetPosition(), model, nullptr)
                                     : CreateComposite(0, CPS_RESOLUTION_FULL, model, nullptr);
    ModelPlaySequence(*model, SEQUENCE_IDLE, 0);
    return composite;
}

void CAvChar::BuildModel() {
    HModel model;
    f32 scale = 1;
    m_hasFullTextures = WantsFullTextures();
    const HComposite old = std::exchange(
        m_composite, CreateComposite(TestState(AV_CHAR_OWN) ? u32{CPS_PLAYER_HIGH_DETAIL} : 0,
                                     m_hasFullTextures ? CPS_RESOLUTION_FULL : CPS_RESOLUTION_HALF, &model, &scale));
    HandleCloseSafe(old);
    if (TestState(AV_CHAR_OWN)) CpsSetControlledPlayer(m_composite);
    if (m_transformedComposite)
        HandleClose(model);
    else
        TakeModel(model, scale);
}

void CAvChar::RebuildModel() {
    if (m_transformedComposite && ModelHasCome(GetModel())) return Transform(m_transformedClass);
    BuildModel();
    AvSelectRefresh(GetId());
}

void CAvChar::Transform(u32 classId) {
    HModel model;
    f32 scale = 1;
    const HComposite old = m_transformedComposite;
    m_transformedClass = classId;
    m_transformedComposite = CpsCreateMonster(GetId(), classId, GetPosition(), &model, &scale);
    HandleCloseSafe(old);
    TakeModel(model, scale);
    if (AvSequence change;
        !TestState(AV_CHAR_DEAD) && m_animations->Lookup(CHAR_ANIMATION_TRANSFORM, m_modelClass, &change))
        PlayAnimation(CHAR_ANIMATION_TRANSFORM, change);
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

// ---- Each frame ----

void CAvChar::AdvanceAlpha(f32 seconds) {
    if (m_alphaRate == 0) return;
    m_opacity += m_alphaRate * seconds;
    if (m_alphaRate > 0 ? m_opacity < m_alphaTarget : m_opacity > m_alphaTarget) return;
    m_opacity = m_alphaTarget;
    m_alphaRate = 0;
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
    if (TestState(AV_CHAR_OWN) && !ManagerIsObserving()) AvFootprintMarkVisited({GetPosition().x, GetPosition().y});
    ApplyEffects();
    if (TestState(AV_CHAR_DYING)) Die();
    m_actions.Update();
    UpdateMovement();
    UpdateEmote();
    UpdateSounds();
    m_links.Update();
    AdvanceAlpha(seconds);
    if (TestState(AV_CHAR_DEAD)) return;
    for (AvCharStat& stat : m_dataVisible.stats)
        stat.Advance(seconds);
}

// True when the shadow has let the model's time pass.
bool CAvChar::UpdateShadow(f32 seconds, bool isHidden) {
    const f32 distance = AvGetCameraDistance(GetPosition());
    const bool hasShadow = !isHidden && m_renderCount && !(ModelGetClassFlags(GetModel()) & MODEL_CLASS_NO_SHADOW) &&
                           distance < AvShadowGetDistance() && !(m_dataVisible.status & AV_CHAR_STATUS_POSE) &&
                           (m_shadow || !TestState(AV_CHAR_LIES_DEAD));
    if (!hasShadow) {
        HandleCloseSafe(std::exchange(m_shadow, {}));
        return false;
    }
    if (!m_shadow) m_shadow = AvShadowCreate(GetModel(), GetPosition(), GetId() == ManagerGetViewAgent());
    const MapPoint point = GetMapPoint();
    return AvShadowUpdate(m_shadow, {GetModel(), GetPosition(), point.plane, seconds, distance});
}

// Who is hurt or pointed at has a bar over his head.
void CAvChar::DrawOverhead(ModelList* models) {
    constexpr f32 NEAREST = 100, FARTHEST = 3000;
    constexpr u32 POINTED_AT = AV_FLAG_LABEL_FORCED | AV_FLAG_SECOND_MARK | AV_FLAG_TARGETED;
    const f32 distance = AvGetCameraDistance(GetPosition());
    const f32 health = m_dataVisible.stats[AV_CHAR_STAT_HEALTH].GetShown();
    if (TestState(AV_CHAR_DEAD | AV_CHAR_OWN) || AvMapGetMode() == MISSION_MAP_OUTPOST || distance < NEAREST ||
        distance > FARTHEST || !ManagerLabelsShown() || (!TestFlags(POINTED_AT) && health == 1))
        return;
    m_overhead.Draw({.top = GetPosition() - Coord3f{0, 0, GetHeight()},
                     .fraction = health,
                     .isLarge = TestFlags(POINTED_AT),
                     .hasPointer = TestFlags(AV_FLAG_SECOND_MARK) && !FrameIsGamepadActive(),
                     .color = GetColor(false)},
                    models);
}

bool CAvChar::Render(bool isHidden, f32 seconds, ModelList* models) {
    UpdateFade();
    BeginSequence();
    const bool isShown = !isHidden && GetShownAlpha();
    const bool isPosed = isShown || (!isHidden && TestState(AV_CHAR_FOLLOWED));  // one sees what happens to oneself
    seconds *= m_sequenceSpeed;
    const bool isAnimated = UpdateShadow(seconds, !isShown);
    ModelAnimate(GetModel(), isAnimated ? 0 : seconds, isPosed ? models : nullptr, 0);
    if (isShown) DrawOverhead(models);
    m_flags |= AV_FLAG_MODEL_TESTS;
    if (!m_hasEffects && ModelIsLoaded(GetModel())) RefreshEffects();
    return isPosed;
}

// ---- Looks ----

// All that shows on the body itself. One that it had before shows what it did then.
void CAvChar::RefreshEffects() {
    m_hasEffects = ModelIsLoaded(GetModel());
    ModelSetOpacity(GetModel(), GetShownAlpha());
    Highlight(TestFlags(AV_FLAG_TARGETED));
    for (const u32 effect : {EFFECT_STATUS, EFFECT_TINT})
        ModelRemoveEffect(GetModel(), effect);
    if (m_dataVisible.status & AV_CHAR_STATUS_EFFECT) ModelAddEffect(GetModel(), EFFECT_STATUS);
    if (TestState(AV_CHAR_GLOWS)) ShowTint(AV_CHAR_GLOWS, m_tint);
    RefreshTeamColor();
}

void CAvChar::SetAlphaTarget(f32 alpha, u32 ms) {
    m_alphaTarget = alpha;
    m_alphaRate = ms ? (alpha - m_opacity) / (static_cast<f32>(ms) / 1000) : 0;
    if (!ms) m_opacity = alpha;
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
    const bool isOnMap = AvMapGetMode() != MISSION_MAP_NONE;
    const u32 teamColor = isOnMap && AvMapGetMapFlags() & MISSION_TEAMS ? m_data.teamColor : 0;
    if (m_player) {
        const bool isShown = teamColor || !TestState(AV_CHAR_COLOR_HIDDEN);
        const GuildTabard* const tabard = m_data.guild ? GuildCliGetTabard(m_data.guild) : nullptr;
        if (isShown && (tabard || teamColor))
            CpsSetEmblem(m_composite, tabard, teamColor);
        else
            CpsClearEmblem(m_composite);
    } else if (teamColor) {
        ShowTint(AV_CHAR_TINTED, ConstColorGetTeam(teamColor));
    } else if (TestState(AV_CHAR_TINTED)) {
        SetState(AV_CHAR_TINTED, false);
        if (!TestState(AV_CHAR_GLOWS)) ModelRemoveEffect(GetModel(), EFFECT_TINT);
    }
    ShowLabelAnew();
}

void CAvChar::ShowTint(u32 state, GrColor color) {
    constexpr u32 PARAM_COLOR = 0;
    ModelAddEffect(GetModel(), EFFECT_TINT);
    SetState(state, true);
    m_tint = color;
    const auto getPart = [&](u32 shift) { return static_cast<f32>(color >> shift & 255) / 255; };
    ModelSetParam(GetModel(), PARAM_COLOR, {getPart(16), getPart(8), getPart(0), 1});
}

void CAvChar::SetTint(GrColor color) {
    if (color) return ShowTint(AV_CHAR_GLOWS, color);
    SetState(AV_CHAR_GLOWS, false);
    ModelRemoveEffect(GetModel(), EFFECT_TINT);
    RefreshTeamColor();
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
        isMember = PartyCliFindHenchman(0, id) || PartyCliFindHero(0, id);
    else if (classFlags & CHAR_CLASS_PAIRED)
        isMember = PartyCliFindPairedAgent(0, id);
    else
        isMember = CharCliIsPartyAgent(id);
    if (isMember == TestState(AV_CHAR_IN_PARTY)) return;
    SetState(AV_CHAR_IN_PARTY, isMember);
    if (!TestState(AV_CHAR_FIGHTS)) return;
    if (isMember)
        ManagerAlertAddRef();
    else
        ManagerAlertRelease();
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
        MARKED = 0x4,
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
    const bool isWanted = (mask & PLAYERS && m_player) || (mask & MARKED && HasNpcMarker()) ||
                          (mask & HENCHMEN && classFlags & CHAR_CLASS_HENCHMAN) || mask & WANTED[index];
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
