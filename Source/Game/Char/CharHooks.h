#pragma once
#include "Game/Agent/AgApi.h"
#include "Game/ViewHook.h"

// What the server reports of characters and can be seen in the world. The agent view sets these functions at its start;
// until then nothing happens. It keeps what it shows and tells the interface of it. View/AvHooks.cpp says what each of
// them does there.

struct CharHooks {
    // ---- Life ----
    TViewHook<void(u32 agent, u32 classId)> createChar;
    TViewHook<void(u32 agent, u32 classId, u32 player)> createPlayerChar;
    TViewHook<void(u32 agent)> destroyChar;
    TViewHook<void(u32 agent)> setViewAgent;
    TViewHook<void(u32 marker)> setViewMarker;
    TViewHook<bool()> isCinematic;
    TViewHook<u32()> getManualTarget;

    // ---- What it is ----
    TViewHook<void(u32 agent, u32 guild)> setGuild;
    TViewHook<void(u32 agent)> nameChanged;
    TViewHook<void(u32 agent, u32 color)> setTeamColour;
    TViewHook<void(u32 agent)> refreshColor;
    TViewHook<void(u32 agent, u32 level)> setLevel;
    TViewHook<void(u32 agent, u32 level)> levelUp;
    TViewHook<void(u32 agent, u32 primary, u32 secondary)> setProfessions;
    TViewHook<void(u32 agent, u32 pose)> setPoseKind;
    TViewHook<void(u32 agent, u32 color)> setTint;
    TViewHook<void(u32 agent, f32 alpha, u32 ms)> setAlphaTarget;
    TViewHook<void(u32 agent, u32 status)> setStatus, setStatus2;
    TViewHook<void(u32 agent, f32 seconds, f32 factor)> setAttackSpeed;
    TViewHook<void(u32 agent, u32 allegiance)> charSetAllegiance;
    TViewHook<void(u32 agent)> charRefreshParty;
    TViewHook<void()> charRefreshAllParty;

    // ---- Health (stat 1) and energy (0), as fractions ----
    TViewHook<void(u32 agent, u32 stat, f32 value, f32 rate)> setStatValue;
    TViewHook<void(u32 agent, u32 stat, u32 maximum)> setStatMax;
    TViewHook<void(u32 agent, u32 stat, f32 rate)> setStatRate;
    TViewHook<void(u32 agent, u32 stat, f32 fraction)> setStatFraction;
    TViewHook<void(u32 agent, u32 source, u32 stat, f32 amount, u32 skill, u32 flags)> statChange;
    TViewHook<void(u32 agent, u32 source, f32 amount, u32 skill, u32 flags)> healthChange;
    TViewHook<void(u32 agent, u32 stat, f32 amount)> energyChange;

    // ---- How it looks ----
    TViewHook<void(u32 agent, u32 slot, u32 item)> charEquip;
    TViewHook<void(u32 agent, u32 slot)> charUnequip;
    TViewHook<void(u32 agent, u32 value)> charRebuildModel;
    TViewHook<void(u32 agent, u32 classId)> charTransform;
    TViewHook<void(u32 agent)> charRevert, charApplyNpcParts;
    TViewHook<void(u32 agent, u32 marker)> charAddNpcMarker;
    TViewHook<void(u32 agent)> charRemoveNpcMarker;
    TViewHook<void(u32 agent, bool show)> charShowCape;
    TViewHook<void(u32 agent, u32 aura, u32 on)> charAura;
    TViewHook<void(u32 agent, u32 state)> charSetComboState;

    // ---- What it does ----
    TViewHook<void(u32 agent)> charStrike, charStrike2, charStopAttack, charMarkCritical;
    TViewHook<void(u32 agent, u32 target, u32 flag)> charAttack;
    TViewHook<void(u32 agent, const AgentPoint& target, f32 seconds, u32 effect, u32 targetAgent)> charFire;
    TViewHook<void(u32 agent, u32 key, u32 sound)> charWaitProjectile;
    TViewHook<void(u32 agent, u32 target, u32 skill)> charUseSkill, charStartSkill;
    TViewHook<void(u32 agent)> charSkillHit, charSkillPhase2, charSkillInterrupt, charSkillEffectHit, charSkillDone;
    TViewHook<void(u32 agent, f32 seconds)> charNextActivation;
    TViewHook<void(u32 agent, f32 seconds)> charKnockDown;
    TViewHook<void(u32 agent, u32 key, u32 flags, f32 offset)> charEmote;
    TViewHook<void(u32 agent, u32 word, u32 choice)> charGreet;
    TViewHook<void(u32 agent, u32 key, f32 strength)> charTimedAnimation;
    TViewHook<void(u32 agent, u32 key, u32 count)> charCountedAnimation;
    TViewHook<void(u32 agent, u32 word)> charPickUp;

    // ---- What is seen of it ----
    TViewHook<void(u32 agent)> charViewRequest;
    TViewHook<void(u32 agent, u32 value)> charFloatText;
    TViewHook<void(u32 agent, u32 color, u32 value)> charColourText;
    TViewHook<void(u32 agent, u32 other, u32 kind)> charCombatText;
    TViewHook<void(u32 agent, u32 word, u32 value)> charFloatNumber;
    TViewHook<void(u32 agent, u32 other, u32 effect)> charEffectGhost;
    TViewHook<void(const AgentPoint& point, u32 word, u32 effect, f32 timeScale, u32 word2)> charGroundEffect;

    // ---- Costume displays ----
    TViewHook<void(u32 index, u32 appearance, u32 count, const u32* composites, const u32* dyes, const u32* dyeIndexes)>
        mannequinCreate;
    TViewHook<void(u32 index)> mannequinDestroy;
    TViewHook<void(u32 index, const AgentPoint& point, Coord2f facing)> mannequinPlace;
};
extern CharHooks g_charHooks;
