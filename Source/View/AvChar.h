#pragma once
#include <limits>

#include "View/AvAgent.h"
#include "View/AvCharAnim.h"
#include "View/AvCharData.h"
#include "View/AvShadow.h"
#include "View/CpsApi.h"

// What can be seen of a character: a body put together of what it wears (View/CpsApi.h), and its data as the player
// sees them. What is reported of it waits in a queue of effects until its moment.

enum EAvCharState : u32 {
    AV_CHAR_OWN = 0x4,  // the player's
    AV_CHAR_DEAD = 0x8,
    AV_CHAR_TINTED = 0x400,
    AV_CHAR_COLOR_HIDDEN = 0x1000,  // of its team
    AV_CHAR_IN_WATER = 0x4000,
    AV_CHAR_DEEP_IN_WATER = 0x8000,
    AV_CHAR_IN_PARTY = 0x20000,
    AV_CHAR_FOLLOWED = 0x400000,  // by the game view
};

enum EAvCharEffect : u32 {
    AV_CHAR_EFFECT_COMBO_STATE = 3,
    AV_CHAR_EFFECT_LEVEL = 6,
    AV_CHAR_EFFECT_ALLEGIANCE = 8,
    AV_CHAR_EFFECT_STAT_CHANGE = 11,
    AV_CHAR_EFFECT_STAT_VALUE = 12,
    AV_CHAR_EFFECT_STAT_MAXIMUM = 14,
    AV_CHAR_EFFECT_STAT_RATE = 15,
    AV_CHAR_EFFECT_STAT_ADJUST = 16,
    AV_CHAR_EFFECT_STATUS = 17,
};

class CAvChar final : public CAvAgent {
public:
    CAvChar(u32 agentId, u32 classId, u32 allegiance, u32 player);  // 0: it is no player's
    ~CAvChar() override;

    bool GetSelectionArt(u32 variant, GrColor* color) override;
    void GetLabels(AvLabel* label, AvLabel* target) override;
    void Update(f32 seconds) override;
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

    // ---- Changes ----
    void QueueEffect(EAvCharEffect code, std::initializer_list<u32> words);
    void SetSlotItem(u32 slot, u32 itemId);
    void RebuildModel();  // it keeps what it wears
    void Transform(u32 classId);
    void Revert();
    void ApplyNpcComposites();
    void SetAlphaTarget(f32 alpha, u32 ms);
    void SetAttackSpeed(f32 interval, f32 modifier);
    void SetTint(u32 color);
    void SetColorHidden(bool isHidden);
    void SetFollowed(bool on);
    void RefreshTeamColor();  // and the guild's emblem
    void RefreshParty();

    AvCharData& EditShownData() { return m_dataVisible; }

    // ---- Movement (AvCharMove.cpp). What is asked for begins when the model is drawn next ----
    static constexpr f32 NATURAL = std::numeric_limits<f32>::infinity();
    void PlayAnimation(u32 animation, const AvSequence& sequence, f32 seconds = NATURAL);
    void PlayAnimationDefault(u32 animation);
    void PlayRest();  // it moves, idles or lies dead

private:
    void StartSequence(const AvSequence& sequence, f32 seconds);
    void BeginSequence();
    u32 GetMoveAnimation();
    u32 GetIdleAnimation() const;
    void UpdateMovement();
    void OnAnimationEnd(u32 animation);
    void PlayIdleVariant();
    void ArmIdleVariant();
    void AddTrigger(ETriggerType type, f32 delay, u32 word = 0);
    void CancelTriggers(ETriggerType type);
    void Footstep(u32 foot);
    void ChooseModelClass();

    void BuildModel();
    void TakeModel(HModel model, f32 scale);
    bool WantsFullTextures() const;
    void UpdateWater();
    void UpdateAlpha(f32 seconds);
    bool UpdateShadow(f32 seconds, bool isHidden);
    void ApplyEffects();
    void ApplyEffect(const EffectChar& effect);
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
    f32 m_alpha = 1, m_alphaRate = 0, m_alphaTarget = 1;
    f32 m_attackInterval = 0, m_attackModifier = 1;
    u32 m_state = 0;  // EAvCharState
    u32 m_allegiance;
    u32 m_comboState = 0;
    TList<CTrigger> m_triggerList{&CTrigger::ownerLink};

    CAvCharAnimSet* m_animations = nullptr;  // of the shown model
    u32 m_modelClass = 0;
    u32 m_animation = CHAR_ANIMATIONS;
    u32 m_animationFlags = 0;  // ECharAnimFlag
    AvSequence m_sequence;
    f32 m_sequenceSeconds = 1;
    f32 m_sequenceSpeed = 1;
    bool m_isSequenceNew = false, m_isSequenceRestarted = false;
    HShadow m_shadow;
};
