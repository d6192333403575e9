#include "View/AvHooks.h"

#include <algorithm>
#include <bit>

#include "Base/Log.h"
#include "Frame/FrApi.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharHooks.h"
#include "Game/Cinematic/CinematicCli.h"
#include "Game/Gadget/GadgetCli.h"
#include "Game/Item/ItemCli.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Map/MapApi.h"
#include "View/AvApi.h"
#include "View/AvChar.h"
#include "View/AvGadget.h"
#include "View/AvItem.h"
#include "View/AvManager.h"
#include "View/AvMannequin.h"
#include "View/AvMap.h"
#include "View/AvSelect.h"

// What is reported of a character goes into its data first; its view follows when the player shall see it.

namespace {

u32 ToWord(f32 value) {
    return std::bit_cast<u32>(value);
}

AvCharData& GetData(u32 agentId) {
    const u32 agent = agentId;
    ASSERT(agent);
    return *AvCharDataGet(agentId);
}

template <class Record, class... Args>
void Post(TUiMsg<const Record&> msgId, Args... args) {
    const Record msg{args...};
    FrameBroadcastMsg(msgId, &msg);
}

// ---- Life ----

// The id may have been that of a thing for which somebody is still reaching.
void MakeRoom(u32 agentId) {
    if (CAvAgent* const old = ManagerFindAgent(agentId)) ManagerRemoveAgent(old);
}

void CreatePlayerChar(u32 agentId, u32 classId, u32 player) {
    MakeRoom(agentId);
    ManagerAddAgent(new CAvChar(agentId, classId, CharCliAgentGetAllegiance(agentId), player));
    if (agentId == ManagerGetViewAgent()) ManagerFindChar(agentId)->SetFollowed(true);
    AvSelectRestoreTarget(agentId);
    FrameBroadcastMsg(UI_MSG_AGENT_VIEW_CREATED, agentId);
}
void CreateChar(u32 agentId, u32 classId) {
    CreatePlayerChar(agentId, classId, 0);
}
void DestroyChar(u32 agentId) {
    if (CAvChar* const character = ManagerFindChar(agentId)) ManagerRemoveAgent(character);
    FrameBroadcastMsg(UI_MSG_AGENT_VIEW_DESTROYED, agentId);
}

void OnNameChanged(u32 agentId) {
    if (CAvAgent* const view = ManagerFindAgent(agentId)) view->ShowLabelAnew();
}

// ---- Data of characters ----

void SetGuild(u32 agentId, u32 guild) {
    GetData(agentId).guild = static_cast<u16>(guild);  // perhaps the same, with another cape
    if (CAvChar* const character = ManagerFindChar(agentId)) character->RefreshTeamColor();
}

void SetTeamColour(u32 agentId, u32 color) {
    AvCharData& data = GetData(agentId);
    if (data.teamColor == color) return;
    data.teamColor = static_cast<u8>(color);
    if (CAvChar* const character = ManagerFindChar(agentId)) character->RefreshTeamColor();
    AvSelectRefresh(agentId);
}

void SetLevel(u32 agentId, u32 level) {
    const u8 byte = static_cast<u8>(std::min(level, AV_LEVEL_UNKNOWN));
    GetData(agentId).level = byte;
    if (CAvChar* const character = ManagerFindChar(agentId)) character->EditShownData().level = byte;
    Post(UI_MSG_AGENT_LEVEL_CHANGED, agentId, level);
}

void LevelUp(u32 agentId, u32 level) {
    CAvChar* const character = ManagerFindChar(agentId);
    if (!character) return SetLevel(agentId, level);
    GetData(agentId).level = static_cast<u8>(std::min(level, AV_LEVEL_UNKNOWN));
    character->QueueEffect(AV_CHAR_EFFECT_LEVEL, {level});
}

void SetProfessions(u32 agentId, u32 primary, u32 secondary) {
    const auto set = [&](AvCharData& data) {
        data.primary = static_cast<u8>(primary);
        data.secondary = static_cast<u8>(secondary);
    };
    set(GetData(agentId));
    if (CAvChar* const character = ManagerFindChar(agentId)) set(character->EditShownData());
    Post(UI_MSG_AGENT_PROFESSIONS_CHANGED, agentId, primary, secondary);
}

void SetPoseKind(u32 agentId, u32 pose) {
    GetData(agentId).pose = static_cast<u8>(pose);
    if (CAvChar* const character = ManagerFindChar(agentId)) character->EditShownData().pose = static_cast<u8>(pose);
}

// ---- Changes of the bars, as far as they weren't empty or full already ----

void StatChange(u32 agentId, u32 source, u32 stat, f32 amount, u32 skill, u32 flags) {
    constexpr u32 QUIET = 0x1;
    const f32 change = flags & QUIET ? 0 : GetData(agentId).stats[stat].Predict(amount);
    if (CAvChar* const character = ManagerFindChar(agentId))
        character->QueueEffect(AV_CHAR_EFFECT_STAT_CHANGE,
                               {source, stat, ToWord(amount), ToWord(change), skill, flags});
}
void HealthChange(u32 agentId, u32 source, f32 amount, u32 skill, u32 flags) {
    const f32 change = flags & AV_HIT_NO_NUMBER ? 0 : GetData(agentId).stats[AV_CHAR_STAT_HEALTH].Predict(amount);
    if (CAvChar* const character = ManagerFindChar(agentId))
        character->QueueEffect(AV_CHAR_EFFECT_DAMAGE, {source, ToWord(amount), ToWord(change), skill, flags});
}
void EnergyChange(u32 agentId, u32 stat, f32 amount) {
    ASSERT(stat == AV_CHAR_STAT_ENERGY);
    const f32 change = GetData(agentId).stats[stat].Predict(amount);
    if (CAvChar* const character = ManagerFindChar(agentId))
        character->QueueEffect(AV_CHAR_EFFECT_STAT_ADJUST, {stat, ToWord(change)});
}

void SetStatValue(u32 agentId, u32 stat, f32 value, f32 rate) {
    AvCharStat& entry = GetData(agentId).stats[stat];
    entry.value = value;
    entry.valueRate = rate;
    if (CAvChar* const character = ManagerFindChar(agentId))
        character->QueueEffect(AV_CHAR_EFFECT_STAT_VALUE, {stat, ToWord(value), ToWord(rate)});
}

void SetStatFraction(u32 agentId, u32 stat, f32 fraction) {
    GetData(agentId).stats[stat].predicted = fraction;
    if (CAvChar* const character = ManagerFindChar(agentId))
        character->EditShownData().stats[stat].predicted = fraction;
}

void SetStatMax(u32 agentId, u32 stat, u32 maximum) {
    AvCharData& data = GetData(agentId);
    CAvChar* const character = ManagerFindChar(agentId);
    if (!character || data.IsDead())
        data.stats[stat].maximum = maximum;
    else
        data.stats[stat].SetMaximum(maximum);
    if (!character) return;
    u32& shown = character->EditShownData().stats[stat].maximum;
    if (!shown) shown = maximum;
    if (AvMapGetMode() == MISSION_MAP_OUTPOST) data.stats[stat].predicted = 1;
    character->QueueEffect(AV_CHAR_EFFECT_STAT_MAXIMUM, {stat, maximum});
}

void SetStatRate(u32 agentId, u32 stat, f32 rate) {
    GetData(agentId).stats[stat].predictedRate = rate;
    if (CAvChar* const character = ManagerFindChar(agentId))
        character->QueueEffect(AV_CHAR_EFFECT_STAT_RATE, {stat, ToWord(rate)});
}

void SetStatus(u32 agentId, u32 status) {
    AvCharData& data = GetData(agentId);
    const u32 changed = std::exchange(data.status, status) ^ status;
    if (data.IsDead() && changed & CHAR_STATUS_DEAD) data.Empty();
    if (CAvChar* const character = ManagerFindChar(agentId))
        character->QueueEffect(AV_CHAR_EFFECT_STATUS, {status});
    else if (changed & AV_CHAR_STATUS_REPORTED)
        Post(UI_MSG_CHAR_FLAGS_CHANGED, agentId, status & AV_CHAR_STATUS_REPORTED, changed & AV_CHAR_STATUS_REPORTED);
}

// ---- Looks of characters ----

template <auto Function, class... Args>
void CallChar(u32 agentId, Args... args) {
    if (CAvChar* const character = ManagerFindChar(agentId)) (character->*Function)(args...);
}

// Actions and effects that are handed on as they are.
template <EAvCharAction Code, class... Args>
void Act(u32 agentId, Args... args) {
    if (CAvChar* const character = ManagerFindChar(agentId))
        character->GetActions().Queue(Code, {std::bit_cast<u32>(args)...});
}
template <EAvCharEffect Code, class... Args>
void Show(u32 agentId, Args... args) {
    if (CAvChar* const character = ManagerFindChar(agentId))
        character->QueueEffect(Code, {std::bit_cast<u32>(args)...});
}

void Equip(u32 agentId, u32 slot, u32 itemId) {
    if (slot < CPS_EQUIP_SLOTS) Act<AV_CHAR_ACTION_EQUIP>(agentId, slot, itemId);
}
void Unequip(u32 agentId, u32 slot) {
    Equip(agentId, slot, 0);
}

void Fire(u32 agentId, const AgentPoint& target, f32 seconds, u32 effect, u32 targetAgent) {
    Act<AV_CHAR_ACTION_FIRE>(agentId, targetAgent, seconds, effect, target.x, target.y, target.plane);
}

void ShowGroundEffect(const AgentPoint& point, u32, u32 effect, f32 seconds, u32 teamColor) {
    constexpr f32 LONGEST = 255;
    const u32 whole = static_cast<u32>(std::clamp(seconds, 0.0f, LONGEST));
    CAvChar::QueueGroundEffect({effect, ToWord(point.x), ToWord(point.y), point.plane, whole, teamColor});
}

void SetHooks(CharHooks& hooks) {
    hooks.createChar = CreateChar;
    hooks.createPlayerChar = CreatePlayerChar;
    hooks.destroyChar = DestroyChar;
    hooks.setViewAgent = AvSetViewAgent;
    hooks.setViewMarker = AvSetViewMarker;
    hooks.isCinematic = AvIsCinematic;
    hooks.getManualTarget = AvGetManualTarget;

    hooks.setGuild = SetGuild;
    hooks.nameChanged = OnNameChanged;
    hooks.setTeamColour = SetTeamColour;
    hooks.refreshColor = CallChar<&CAvChar::RefreshColor>;
    hooks.setLevel = SetLevel;
    hooks.levelUp = LevelUp;
    hooks.setProfessions = SetProfessions;
    hooks.setPoseKind = SetPoseKind;
    hooks.setTint = CallChar<&CAvChar::SetTint, u32>;
    hooks.setAlphaTarget = CallChar<&CAvChar::SetAlphaTarget, f32, u32>;
    hooks.setStatus = hooks.setStatus2 = SetStatus;
    hooks.setAttackSpeed = CallChar<&CAvChar::SetAttackSpeed, f32, f32>;
    hooks.charSetAllegiance = Show<AV_CHAR_EFFECT_ALLEGIANCE, u32>;
    hooks.charRefreshParty = CallChar<&CAvChar::RefreshParty>;
    hooks.charRefreshAllParty = AvCharRefreshAllParty;
    hooks.charSetComboState = CallChar<&CAvChar::SetComboState, u32>;

    hooks.setStatValue = SetStatValue;
    hooks.setStatMax = SetStatMax;
    hooks.setStatRate = SetStatRate;
    hooks.setStatFraction = SetStatFraction;
    hooks.statChange = StatChange;
    hooks.healthChange = HealthChange;
    hooks.energyChange = EnergyChange;

    hooks.charEquip = Equip;
    hooks.charUnequip = Unequip;
    hooks.charRebuildModel = +[](u32 agentId, u32) { CallChar<&CAvChar::RebuildModel>(agentId); };
    hooks.charTransform = CallChar<&CAvChar::Transform, u32>;
    hooks.charRevert = CallChar<&CAvChar::Revert>;
    hooks.charApplyNpcParts = Act<AV_CHAR_ACTION_NPC_PARTS>;
    hooks.charAddNpcMarker = CallChar<&CAvChar::ShowNpcMarker, u32>;
    hooks.charRemoveNpcMarker = CallChar<&CAvChar::HideNpcMarker>;
    hooks.charShowCape = AvShowTeamColour;
    hooks.charAura = Show<AV_CHAR_EFFECT_AURA, u32, u32>;

    hooks.charStrike = Act<AV_CHAR_ACTION_STRIKE>;
    hooks.charStrike2 = Act<AV_CHAR_ACTION_STRIKE_2>;
    hooks.charStopAttack = Act<AV_CHAR_ACTION_STOP_ATTACK>;
    hooks.charMarkCritical = +[](u32 agentId) {
        if (ManagerFindChar(agentId)) CAvCharActions::MarkCritical();
    };
    hooks.charAttack = Act<AV_CHAR_ACTION_ATTACK, u32, u32>;
    hooks.charFire = Fire;
    hooks.charWaitProjectile = Act<AV_CHAR_ACTION_WAIT_PROJECTILE, u32, u32>;
    hooks.charUseSkill = Act<AV_CHAR_ACTION_USE_SKILL, u32, u32>;
    hooks.charStartSkill = Act<AV_CHAR_ACTION_START_SKILL, u32, u32>;
    hooks.charSkillHit = Act<AV_CHAR_ACTION_SKILL_HIT>;
    hooks.charSkillPhase2 = Act<AV_CHAR_ACTION_SKILL_PHASE_2>;
    hooks.charSkillInterrupt = Act<AV_CHAR_ACTION_SKILL_INTERRUPT>;
    hooks.charSkillEffectHit = Act<AV_CHAR_ACTION_SKILL_EFFECT_HIT>;
    hooks.charSkillDone = Act<AV_CHAR_ACTION_SKILL_DONE>;
    hooks.charNextActivation = Act<AV_CHAR_ACTION_NEXT_ACTIVATION, f32>;
    hooks.charEmote = +[](u32 agentId, u32 key, u32 flags, f32 offset) {
        Act<AV_CHAR_ACTION_EMOTE>(agentId, key, flags, static_cast<u32>(std::clamp(offset, 0.0f, 65535.0f)));
    };
    hooks.charGreet = Act<AV_CHAR_ACTION_GREET, u32, u32>;
    hooks.charTimedAnimation = Act<AV_CHAR_ACTION_TIMED, u32, f32>;
    hooks.charCountedAnimation = Act<AV_CHAR_ACTION_COUNTED, u32, u32>;
    hooks.charPickUp = Act<AV_CHAR_ACTION_PICK_UP, u32>;

    hooks.charKnockDown = Show<AV_CHAR_EFFECT_KNOCK_DOWN, f32>;
    hooks.charViewRequest = Show<AV_CHAR_EFFECT_SHAKE>;
    hooks.charEffectGhost = Show<AV_CHAR_EFFECT_GHOST, u32, u32>;
    hooks.charGroundEffect = ShowGroundEffect;
    hooks.charFloatText = Show<AV_CHAR_EFFECT_TEXT, u32>;
    hooks.charColourText = Show<AV_CHAR_EFFECT_COLOR_TEXT, u32, u32>;
    hooks.charCombatText = Show<AV_CHAR_EFFECT_COMBAT, u32, u32>;
    hooks.charFloatNumber = +[](u32 agentId, u32, u32 value) { Show<AV_CHAR_EFFECT_NUMBER>(agentId, value); };

    hooks.mannequinCreate =
        +[](u32 index, u32 appearance, u32 count, const u32* composites, const u32* dyes, const u32* dyeIndexes) {
            if (index >= MANNEQUINS) return LogMsg(LOG_ERROR, "There is no room for display %u", index);
            std::vector<CpsSummary::Item> items;
            for (u32 i = 0; i < count; ++i)
                if (CpsIsItemComposite(composites[i])) items.push_back({composites[i], dyes[i], dyeIndexes[i]});
            MannequinCreate(index, appearance, items);
        };
    hooks.mannequinDestroy = +[](u32 index) {
        if (index < MANNEQUINS) MannequinDestroy(index);
    };
    hooks.mannequinPlace = +[](u32 index, const AgentPoint& point, Coord2f facing) {
        if (index < MANNEQUINS) MannequinSetPlacement(index, AvMapGroundPoint({point.x, point.y}, point.plane), facing);
    };
}

// ---- Gadgets ----

template <auto Function, class... Args>
void CallGadget(u32 agentId, Args... args) {
    CAvGadget* const agent = ManagerFindGadget(agentId);
    ASSERT(agent);
    (agent->*Function)(args...);
}

void SetHooks(GadgetHooks& hooks) {
    hooks.createGadget = +[](u32 agent, u32 kind) {
        MakeRoom(agent);
        ManagerAddAgent(new CAvGadget(agent, kind));
    };
    hooks.destroyGadget = +[](u32 agentId) {
        if (CAvGadget* const gadget = ManagerFindGadget(agentId)) ManagerRemoveAgent(gadget);
    };
    hooks.nameChanged = OnNameChanged;
    hooks.gadgetPlayOpen = CallGadget<&CAvGadget::PlayOpen, u32>;
    hooks.gadgetPlayIdle = CallGadget<&CAvGadget::PlayIdle, u32>;
    hooks.gadgetLaunch = CallGadget<&CAvGadget::Launch>;
    hooks.gadgetQueueProjectile = +[](u32 agentId, const AgentPoint& target, f32 seconds, u32 effect, u32) {
        CallGadget<&CAvGadget::QueueProjectile>(agentId, MapPoint{target.x, target.y, target.plane}, seconds, effect);
    };
    hooks.gadgetQueueCallback = CallGadget<&CAvGadget::QueueLaunchCallback, CAvGadget::Callback, u32>;
    hooks.gadgetSetDye = CallGadget<&CAvGadget::SetDye, u32>;
    hooks.gadgetSetTeam = CallGadget<&CAvGadget::SetTeamColours, u32>;
    hooks.gadgetSetDisabled = +[](u32 agentId, u32 on) { CallGadget<&CAvGadget::SetDisabled>(agentId, on != 0); };
}

// ---- Items ----

template <auto Function, class... Args>
void CallItem(u32 agentId, Args... args) {
    if (CAvItem* const item = ManagerFindItem(agentId)) (item->*Function)(args...);
}

void CreateItem(u32 agentId, u32 itemId) {
    if (const u32 type = AvGetType(agentId)) LogMsg(LOG_ERROR, "Agentview type %d replaced by item", type);
    MakeRoom(agentId);
    ManagerAddAgent(new CAvItem(agentId, itemId));
}

void SetHooks(ItemHooks& hooks) {
    hooks.createItem = CreateItem;
    hooks.rebuildItem = CallItem<&CAvItem::RebuildModel>;
    hooks.destroyItem = CallItem<&CAvItem::RemoveUnlessPicked>;
    hooks.itemExpectFrom = ItemWaitForSource;
    hooks.setItemOwner = CallItem<&CAvItem::SetOwner, u32>;
    hooks.itemPickedUp = +[](u32 agentId, u32 character) {
        CallItem<&CAvItem::HoldForPickup>(agentId, character);
        CAvChar* const view = ManagerFindChar(character);
        if (!view || !view->GetActions().IsAboutToPickUp()) ItemsPickedUp(character);
    };
}

}  // namespace

void AvHooksSet() {
    SetHooks(g_charHooks);
    SetHooks(g_gadgetHooks);
    SetHooks(g_itemHooks);
    g_cinematicHooks.begin = +[] {
        AvCinematicBegin();
        MapBeginCinematic();
    };
    g_cinematicHooks.end = +[] {
        MapEndCinematic();
        AvCinematicEnd();
    };
}

void AvHooksClear() {
    g_charHooks = {};
    g_gadgetHooks = {};
    g_cinematicHooks = {};
    const auto onItemChanged = g_itemHooks.onItemChanged;  // composites hear of items outside of maps, too
    g_itemHooks = {};
    g_itemHooks.onItemChanged = onItemChanged;
}
