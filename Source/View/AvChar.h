#pragma once
#include <limits>
#include <optional>
#include <vector>

#include "View/AvAgent.h"
#include "View/AvCharActions.h"
#include "View/AvCharAnim.h"
#include "View/AvCharData.h"
#include "View/AvLink.h"
#include "View/AvOverhead.h"
#include "View/AvShadow.h"
#include "View/AvSound.h"
#include "View/AvSpawn.h"
#include "View/CpsApi.h"

// What can be seen of a character: a body put together of what it wears (View/CpsApi.h), and its data as the player
// sees them. What is reported of it waits in a queue of effects until its moment.

enum EAvCharState : u32 {
    AV_CHAR_FIGHTS = 0x1,
    AV_CHAR_OWN = 0x4,  // the player's
    AV_CHAR_DEAD = 0x8,
    AV_CHAR_EMOTE_PROPS = 0x40,
    AV_CHAR_TINTED = 0x400,         // in the colour of its team
    AV_CHAR_GLOWS = 0x800,          // in a colour of its own
    AV_CHAR_COLOR_HIDDEN = 0x1000,  // of its team
    AV_CHAR_FLASHES = 0x2000,       // it has been hit
    AV_CHAR_IN_WATER = 0x4000,
    AV_CHAR_DEEP_IN_WATER = 0x8000,
    AV_CHAR_DYING = 0x10000,  // with the next frame
    AV_CHAR_IN_PARTY = 0x20000,
    AV_CHAR_CREATED_IN_POSE = 0x40000,  // which it is leaving already
    AV_CHAR_LIES_DEAD = 0x80000,        // and throws no shadow any more
    AV_CHAR_FOLLOWED = 0x400000,        // by the game view
};

enum EAvCharEffect : u32 {
    AV_CHAR_EFFECT_AURA = 0,  // words: aura, is on
    AV_CHAR_EFFECT_SHAKE = 1,
    AV_CHAR_EFFECT_DAMAGE = 2,  // words: source, amount, change, skill, flags
    AV_CHAR_EFFECT_COMBO_STATE = 3,
    AV_CHAR_EFFECT_TEXT = 4,
    AV_CHAR_EFFECT_COLOR_TEXT = 5,
    AV_CHAR_EFFECT_LEVEL = 6,
    AV_CHAR_EFFECT_COMBAT = 7,
    AV_CHAR_EFFECT_ALLEGIANCE = 8,
    AV_CHAR_EFFECT_GHOST = 9,         // words: target, effect
    AV_CHAR_EFFECT_GROUND = 10,       // of no agent; words: effect, x, y, plane, seconds, team colour
    AV_CHAR_EFFECT_STAT_CHANGE = 11,  // words: source, stat, amount, change, skill, flags
    AV_CHAR_EFFECT_STAT_VALUE = 12,
    AV_CHAR_EFFECT_NUMBER = 13,
    AV_CHAR_EFFECT_STAT_MAXIMUM = 14,
    AV_CHAR_EFFECT_STAT_RATE = 15,
    AV_CHAR_EFFECT_STAT_ADJUST = 16,
    AV_CHAR_EFFECT_STATUS = 17,
    AV_CHAR_EFFECT_KNOCK_DOWN = 19,
};

enum EAvHitFlag : u32 {  // of damage
    AV_HIT_CRITICAL = 0x1,
    AV_HIT_NO_NUMBER = 0x2,
    AV_HIT_NO_FLINCH = 0x10000,    // it falls or dies of it
    AV_HIT_HAS_REACTED = 0x20000,  // at the strike
    AV_HIT_NO_SOUND = 0x40000,
    AV_HIT_OWN_SOUND = 0x80000,  // of a projectile
};
constexpr u32 AV_DAMAGE_FLAGS_WORD = 4;

enum EAvHeldType : u32 {  // types of items
    HELD_AXE = 2,
    HELD_BOW = 5,
    HELD_BUNDLE = 6,
    HELD_HAMMER = 15,
    HELD_WAND = 22,
    HELD_SHIELD = 24,
    HELD_STAFF = 26,
    HELD_SWORD = 27,
    HELD_THROWN = 28,
    HELD_DAGGERS = 32,
    HELD_SCYTHE = 35,
    HELD_SPEAR = 36,
    HELD_TOSSED = 42,
    HELD_NOTHING = 46,
};
constexpr u32 AV_MODEL_CLASS_BOW = 4, AV_MODEL_CLASS_WAND = 7, AV_MODEL_CLASS_STAFF = 8;

class CAvChar final : public CAvAgent {
public:
    CAvChar(u32 agentId, u32 classId, u32 allegiance, u32 player);  // 0: it is no player's
    ~CAvChar() override;

    bool GetSelectionArt(u32 variant, GrColor* color) override;
    void GetLabels(AvLabel* label, AvLabel* target) override;
    void Update(f32 seconds) override;
    void RebuildModel() override;  // it keeps what it wears
    void Shutdown() override;
    bool HitTest(const Coord3f& start, const Coord3f& direction, f32* distance) override;
    bool Render(bool isHidden, f32 seconds, ModelList* models) override;
    bool MatchFilter(u32 mask, f32* weight) override;
    void OnTrigger(CTrigger* trigger) override;

    // ---- Questions ----
    GrColor GetColor(bool isLabel) const;
    const char16_t* GetName() const;  // coded; null: none
    const AvCharData& GetShownData() const { return m_dataVisible; }
    u32 GetAllegiance() const { return m_allegiance; }
    u32 GetPlayer() const { return m_player; }
    u32 GetComboState() const { return m_comboState; }
    bool TestState(u32 mask) const { return m_state & mask; }
    const struct CharClass& GetClass() const;  // of the body that it shows

    HComposite CreatePortrait(HModel* model) const;  // new handles

    // ---- Changes ----
    void QueueEffect(EAvCharEffect code, std::initializer_list<u32> words);
    static void QueueGroundEffect(std::initializer_list<u32> words);
    void SetComboState(u32 state);
    void Transform(u32 classId);
    void Revert();
    void SetAlphaTarget(f32 alpha, u32 ms);
    void SetAttackSpeed(f32 interval, f32 modifier);
    void SetTint(GrColor color);  // 0: none any more
    void SetColorHidden(bool isHidden);
    void SetFollowed(bool on);
    void RefreshTeamColor();  // and the guild's emblem
    void RefreshParty();

    AvCharData& EditShownData() { return m_dataVisible; }
    CAvCharActions& GetActions() { return m_actions; }
    void EnterCombatStance();

    // ---- What it holds and carries (AvCharHands.cpp) ----
    void SetWeapons(bool isEmpty);  // else those that were reported last
    void ShowNpcMarker(u32 marker);
    void HideNpcMarker();
    bool HasNpcMarker() const { return m_npcMarker.has_value(); }

    // ---- What it acts out (AvCharEmote.cpp) ----
    bool PlayScripted(u32 sequenceId, bool isLooped, u32 offset);
    void StopScripted();
    void SetLipSync(HSound sound);  // gets a handle of its own
    void StopLipSync();
    void PlaySound(const char16_t* file, u32 flags);

    // ---- Movement (AvCharMove.cpp). What is asked for begins when the model is drawn next ----
    static constexpr f32 NATURAL = std::numeric_limits<f32>::infinity();
    void PlayAnimation(u32 animation, const AvSequence& sequence, f32 seconds = NATURAL);
    void PlayAnimationDefault(u32 animation);
    void PlayRest();  // it moves, idles or lies dead
    void LeaveFirstPose();

private:
    friend CAvCharActions;

    void StartSequence(const AvSequence& sequence, f32 seconds);
    void BeginSequence();
    u32 GetMoveAnimation();
    u32 GetIdleAnimation() const;
    void UpdateMovement();
    void OnAnimationEnd(u32 animation);
    void PlayIdleVariant();
    void ArmIdleVariant();
    CTrigger* AddTrigger(ETriggerType type, f32 delay, u32 wordA = 0, u32 wordB = 0);
    void CancelTriggers(ETriggerType type);
    CTrigger* FindTrigger(ETriggerType type) const;
    CTrigger* EnsureTrigger(ETriggerType type);

    void LeaveCombatStance();
    void Die();

    void SetSlotItem(u32 slot, u32 itemId);
    void ShowInSlot(u32 slot, u32 itemId);
    void RefreshHands();
    void RefreshProps();
    void RefreshAuras();
    void AddLinkObject(EAvLinkKind kind, u32 key, u32 fileId, f32 scale = 1);
    HComposite GetShownComposite() const { return m_transformedComposite ? m_transformedComposite : m_composite; }
    HModel GetWeaponModel(u32 hand) const;  // a new handle, or null
    void StartWeaponStreaks(u32 streakClass, f32 seconds);
    void PlaySwingSound();

    void Emote(u32 sequenceId, u32 flags, u32 offset);
    bool PlayEmote(u32 sequenceId, u32 offset, u32 animation);
    bool BeginSpecialDance(u32 flags);
    void RemoveDancer();
    void Greet(u32 ghostChoice);
    void PlayTimed(u32 sequenceId, f32 strength);
    void PlayCounted(u32 sequenceId, u32 count);
    void UpdateEmote();
    void UpdateSounds();
    bool IsFemale() const;

    // ---- Blows and steps (AvCharHit.cpp) ----
    u32 GetBodyMaterial(u32 slot) const;  // ESoundMaterial
    u32 PickBodyMaterial() const;
    void HitReaction(u32 targetId, u32 flags, u32 soundWord);  // of the attacker
    void Flinch(bool isCritical);
    enum EHitGhost : u32 { HIT_GHOST_NORMAL, HIT_GHOST_BLOCKED, HIT_GHOST_CRITICAL };
    void SpawnHitGhost(const CAvChar& other, EHitGhost choice);
    void SpawnGhost(u32 fileId, u32 target = 0);  // on its body
    u32 GetGhostFlags(const CAvChar* other = nullptr) const;
    bool IsFollowed(const CAvChar* other = nullptr) const;  // either of them
    void CryOut(f32 amount);
    void Flash();
    void EndFlash();
    void Footstep(u32 foot);
    void UpdateWater();
    void EndRings();

    HComposite CreateComposite(u32 flags, u32 resolution, HModel* model, f32* scale) const;
    void BuildModel();
    void TakeModel(HModel model, f32 scale);
    bool WantsFullTextures() const;
    void AdvanceAlpha(f32 seconds);
    void RefreshEffects();
    void ShowTint(u32 state, GrColor color);
    void DrawOverhead(ModelList* models);
    bool UpdateShadow(f32 seconds, bool isHidden);
    // ---- What the player sees of it (AvCharEffect.cpp) ----
    static void RunWaitingEffects(ActionChar* action);  // and frees it
    void ApplyEffects();
    void ApplyEffect(const EffectChar& effect);
    static bool IsFelledWith(const EffectChar& damage);
    void ApplyDamage(const EffectChar& effect);
    void ApplyStatChange(const EffectChar& effect);
    void DamageNumbers(u32 source, f32 amount, f32 change, u32 skill, bool isHeal);
    void ApplyCombatEvent(const EffectChar& effect);
    static void ApplyGroundEffect(const EffectChar& effect);
    void KnockDown(f32 seconds);
    void SetStatus(u32 status);
    void SetDead(bool isDead);
    void SetState(u32 mask, bool on) { m_state = on ? m_state | mask : m_state & ~mask; }

    const u32 m_classId;
    const u32 m_player;
    u32 m_transformedClass = 0;
    HComposite m_composite, m_transformedComposite;
    bool m_hasFullTextures = true;
    u32 m_slotItems[CPS_EQUIP_SLOTS] = {};
    AvCharData& m_data;
    AvCharData m_dataVisible;  // as the player has seen it
    TList<EffectChar> m_effectQueue{&EffectChar::queueLink};
    f32 m_alphaRate = 0, m_alphaTarget = 1;
    f32 m_attackInterval = 0, m_attackModifier = 1;
    u32 m_state = 0;  // EAvCharState
    u32 m_allegiance;
    u32 m_comboState = 0;
    GrColor m_tint = 0;
    bool m_hasEffects = false;  // a model takes none before it is there
    TList<CTrigger> m_triggerList{&CTrigger::ownerLink};
    CAvCharActions m_actions{*this};

    CAvCharAnimSet* m_animations = nullptr;  // of the shown model
    u32 m_modelClass = 0;
    u32 m_animation = CHAR_ANIMATIONS;
    u32 m_animationFlags = 0;  // ECharAnimFlag
    AvSequence m_sequence;
    f32 m_sequenceSeconds = 1;
    f32 m_sequenceSpeed = 1;
    bool m_isSequenceNew = false, m_isSequenceRestarted = false;
    CAvLinks m_links;
    std::vector<u32> m_auras;
    std::optional<u32> m_npcMarker;
    u32 m_rightType = HELD_NOTHING;
    u32 m_soundClass = SOUND_CLASS_BODY;
    CAvGhost* m_dancer = nullptr;
    bool m_isWading = false, m_hasRings = false;
    HSound m_sound, m_lipSyncSound;
    HShadow m_shadow;
    CAvOverhead m_overhead;
};
