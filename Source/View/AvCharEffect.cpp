#include <bit>
#include <cmath>

#include "Base/Log.h"
#include "Base/Math.h"
#include "Base/Time.h"
#include "Frame/FrApi.h"
#include "Game/Char/CharCli.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Text/TextApi.h"
#include "View/AvApi.h"
#include "View/AvChar.h"
#include "View/AvManager.h"
#include "View/AvMap.h"
#include "View/AvSelect.h"
#include "View/AvUtil.h"

// What has been reported of a character shows in that order. What belongs to a blow or a spell waits until it falls.

namespace {

constexpr u32 EFFECT_STATUS = 3, EFFECT_FLASH = 8;

// Flags of damage and of changes.
enum : u32 { QUIET = 0x1, NO_NUMBER = 0x2, NO_REACTION = 0x10000, HAS_REACTED = 0x20000 };

constexpr GrColor HEAL = 0xFF00FFFF, LOSS = 0xFFFF8080;

f32 ToFloat(u32 word) {
    return std::bit_cast<f32>(word);
}

}  // namespace

// ---- The queue ----

void CAvChar::RunWaitingEffects(ActionChar* action) {
    while (EffectChar* const effect = action->effects.Head()) {
        CAvChar* const view = ManagerFindChar(effect->agentId);
        if (!view) {
            EffectFree(effect);
            continue;
        }
        // Who falls or dies of a blow doesn't flinch.
        EffectChar* damage = nullptr;
        bool isFelled = false;
        const TList<EffectChar>& queue = view->m_effectQueue;
        for (EffectChar* before = queue.Head(); before && before != effect; before = queue.Next(before)) {
            if (before->code == AV_CHAR_EFFECT_DAMAGE) damage = before;
            isFelled |= before->code == AV_CHAR_EFFECT_KNOCK_DOWN ||
                        (before->code == AV_CHAR_EFFECT_STATUS && before->words[0] & CHAR_STATUS_DEAD);
        }
        if (damage && isFelled) damage->words[4] |= NO_REACTION;
        for (bool isLast = false; !isLast;) {
            EffectChar* const next = queue.Head();
            isLast = next == effect;
            view->ApplyEffect(*next);
            EffectFree(next);
        }
        view->ApplyEffects();
    }
    ActionFree(action);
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
    constexpr u32 TEXT_POINTS = 1149, TEXT_OTHER_POINTS = 1150;
    const u32(&words)[6] = effect.words;
    const auto post = [&](u32 msgId, u32 value) {
        const u32 msg[] = {GetId(), value};
        FrameBroadcastMsg(msgId, msg);
    };
    switch (effect.code) {
        case AV_CHAR_EFFECT_DAMAGE:
            return ApplyDamage(effect);
        case AV_CHAR_EFFECT_COMBO_STATE:
            m_comboState = words[0];
            return post(UI_MSG_AGENT_COMBO_STATE, words[0]);
        case AV_CHAR_EFFECT_TEXT:
            return PostSpeech(0, TextEncodeIdArgs(TEXT_POINTS, {{TEXT_NUM1, words[0]}}), 0xFF00FF00, 0, 0);
        case AV_CHAR_EFFECT_COLOR_TEXT: {
            constexpr GrColor COLORS[] = {0xFF0000FF, 0xFFFF0000, 0xFFFADC46, 0xFF7D6E96, 0xFFFFFFFF};
            const GrColor color = COLORS[std::min<std::size_t>(words[0], std::size(COLORS) - 1)];
            return PostSpeech(0, TextEncodeIdArgs(TEXT_OTHER_POINTS, {{TEXT_NUM1, words[1]}}), color, 0, 0);
        }
        case AV_CHAR_EFFECT_LEVEL:
            m_dataVisible.level = static_cast<u8>(words[0]);
            return post(UI_MSG_AGENT_LEVEL_CHANGED, words[0]);
        case AV_CHAR_EFFECT_COMBAT:
            EnterCombatStance();
            if (effect.cause)
                if (CAvChar* const attacker = ManagerFindChar(effect.cause->agentId)) attacker->EnterCombatStance();
            return ShowCombatText(words[0], words[1]);
        case AV_CHAR_EFFECT_ALLEGIANCE:
            m_allegiance = words[0];
            ManagerApplyLabelFilters(this);
            OnFlagsChanged(m_flags, m_flags, true);
            return AvSelectRefresh(GetId());
        case AV_CHAR_EFFECT_STAT_CHANGE:
            return ApplyStatChange(effect);
        case AV_CHAR_EFFECT_STAT_ADJUST:
            m_dataVisible.stats[words[0]].Predict(ToFloat(words[1]));
            return;
        case AV_CHAR_EFFECT_STAT_VALUE:
            m_dataVisible.stats[words[0]].value = ToFloat(words[1]);
            m_dataVisible.stats[words[0]].valueRate = ToFloat(words[2]);
            return;
        case AV_CHAR_EFFECT_NUMBER:
            return PostNumber(static_cast<i32>(words[0]), GetId(), 0);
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
            m_dataVisible.stats[words[0]].predictedRate = ToFloat(words[1]);
            return;
        case AV_CHAR_EFFECT_STATUS:
            return SetStatus(words[0]);
        case AV_CHAR_EFFECT_KNOCK_DOWN:
            return KnockDown(ToFloat(words[0]));
    }
    ASSERT_SWITCH(effect.code);
}

// ---- Health and energy ----

void CAvChar::ApplyDamage(const EffectChar& effect) {
    const u32 source = effect.words[0], flags = effect.words[4];
    const f32 amount = ToFloat(effect.words[1]);
    if (!(flags & NO_NUMBER)) ShowNumber(source, amount, ToFloat(effect.words[2]), effect.words[3], false);
    Flash();
    EnterCombatStance();
    CAvChar* const attacker = effect.cause ? ManagerFindChar(effect.cause->agentId) : nullptr;
    if (!attacker) return;
    attacker->EnterCombatStance();
    if (!(flags & (HAS_REACTED | NO_REACTION))) ReactToHit(flags & QUIET);
}

void CAvChar::ApplyStatChange(const EffectChar& effect) {
    const u32 source = effect.words[0], stat = effect.words[1], flags = effect.words[5];
    const f32 amount = ToFloat(effect.words[2]), change = ToFloat(effect.words[3]);
    if (stat != AV_CHAR_STAT_HEALTH) {
        if (!(flags & QUIET)) m_dataVisible.stats[stat].Predict(change);
        return;
    }
    if (amount < 0) {
        EnterCombatStance();
        Flash();
    }
    if (!(flags & QUIET)) ShowNumber(source, amount, change, effect.words[4], amount > 0);
}

// Players see what happens to themselves, and what they do to others.
void CAvChar::ShowNumber(u32 source, f32 amount, f32 change, u32 skill, bool isHeal) {
    const bool isWatched = TestState(AV_CHAR_FOLLOWED) && MissionCliIsObserver();
    const CAvChar* const cause = ManagerFindChar(source);
    if (TestState(AV_CHAR_OWN) || isWatched || (cause && cause->TestState(AV_CHAR_OWN))) {
        const i32 points = MathRoundToInt(amount * static_cast<f32>(m_dataVisible.stats[AV_CHAR_STAT_HEALTH].maximum));
        const GrColor color = isHeal ? HEAL : isWatched || m_allegiance != CHAR_ALLEGIANCE_ENEMY ? LOSS : 0xFFFFFF00;
        if ((isWatched || color == LOSS) && (points < 0 || (!points && !isHeal))) {
            const u32 msg[] = {static_cast<u32>(-points), skill};
            FrameBroadcastMsg(UI_MSG_DAMAGE_TAKEN, msg);
        }
        if (GetShownAlpha()) {
            if (skill)
                PostSkillNumber(skill, points, source, 0);
            else
                PostNumber(points, source, 0);
        } else if (!isWatched && color == LOSS) {
            const u32 msg[] = {color, 1};
            FrameBroadcastMsg(UI_MSG_SCREEN_FLASH, msg);
        }
    }
    if (!m_dataVisible.IsDead()) m_dataVisible.stats[AV_CHAR_STAT_HEALTH].Predict(change);
}

void CAvChar::ShowCombatText(u32 other, u32 kind) {
    constexpr u32 TEXTS[] = {471, 473, 475, 476, 478, 480};  // why a blow did nothing
    if (other != ManagerGetViewAgent()) return;
    PostSpeech(0, TextEncodeId(TEXTS[std::min<std::size_t>(kind, std::size(TEXTS) - 1)]), 0xFFFFFF00, 0, 0);
}

// ---- What a hit does to the body ----

void CAvChar::Flash() {
    constexpr f32 SECONDS = 0.15f;
    if (!ManagerLabelsShown() || TestState(AV_CHAR_FLASHES)) return;
    SetState(AV_CHAR_FLASHES, true);
    ModelAddEffect(GetModel(), EFFECT_FLASH);
    AddTrigger(TRIGGER_TYPE_FLASH_END, SECONDS);
}

void CAvChar::ReactToHit(bool isCritical) {
    if (m_animationFlags & AV_ANIM_DOWN || TestState(AV_CHAR_DEAD)) return;
    const u32 animation = m_dataVisible.status & AV_CHAR_STATUS_POSE_2 ? CHAR_ANIMATION_HIT_POSE_2 : CHAR_ANIMATION_HIT;
    AvSequence sequence;
    if (!m_animations->Lookup(animation, m_modelClass, &sequence)) return;
    if (isCritical)
        ModelPlaySequenceOverlay(GetModel(), sequence.index, 0, 0.4f, 0.1f, 0.3f, 0.8f);
    else
        ModelPlaySequenceOverlay(GetModel(), sequence.index, 0, 0.25f, 0.05f, 0.2f, 0.5f);
}

void CAvChar::KnockDown(f32 seconds) {
    if (seconds <= 0 || AvCharAnimGet(m_animation).priority > AvCharAnimGet(CHAR_ANIMATION_FALL).priority) return;
    AvSequence fall, rise;
    const bool hasFall = m_animations->Lookup(CHAR_ANIMATION_FALL, m_modelClass, &fall);
    const bool hasRise = m_animations->Lookup(CHAR_ANIMATION_GET_UP, m_modelClass, &rise);
    if (!hasFall || !hasRise) return PlayAnimation(CHAR_ANIMATION_GET_UP, rise, seconds);
    f32 fallSeconds = AvUtilGetSeqDuration(GetModel(), fall.index);
    f32 riseSeconds = AvUtilGetSeqDuration(GetModel(), rise.index);
    if (const f32 both = fallSeconds + riseSeconds; both > seconds) {
        fallSeconds *= seconds / both;
        riseSeconds *= seconds / both;
    }
    const bool isDown = m_animation == CHAR_ANIMATION_FALL || m_animation == CHAR_ANIMATION_LIE;
    if (isDown)
        CancelTriggers(TRIGGER_TYPE_KNOCK_DOWN_END);
    else
        PlayAnimation(CHAR_ANIMATION_FALL, fall, fallSeconds);
    AddTrigger(TRIGGER_TYPE_KNOCK_DOWN_END, seconds - riseSeconds, std::bit_cast<u32>(riseSeconds));
}

// ---- Its status ----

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
    if (isDead) {
        m_dataVisible.Empty();
        SetState(AV_CHAR_DYING, true);
        if (m_allegiance != CHAR_ALLEGIANCE_OWN) AvSelectOnViewGone(GetId(), false);
        return;
    }
    SetState(AV_CHAR_DEAD | AV_CHAR_DYING, false);
    SetGroundAligned(false);
    if (m_dataVisible.stats[AV_CHAR_STAT_HEALTH].GetShown() != 0) LogMsg(LOG_DEBUG, "Health non-zero on resurrect");
    ManagerApplyLabelFilters(this);
    if (m_shadow) AvShadowFadeOut(m_shadow, 0);
    PlayAnimationDefault(CHAR_ANIMATION_RISE);
    if (TestState(AV_CHAR_FOLLOWED)) FrameBroadcastMsg(UI_MSG_PLAYER_RESURRECTED);
    OnFlagsChanged(m_flags, m_flags, true);
    AvSelectRefresh(GetId());
}
