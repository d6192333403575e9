/*
 * Turns what is reported of a character into what the player sees and hears. QueueEffect puts an
 * effect at the end of the character's queue and offers it to an announced action; ApplyEffects
 * works the queue off from the front and stops at the first effect that has a cause to wait for.
 * RunWaitingEffects takes an action whose moment has come and applies its effects together with
 * whatever stands before them. ApplyEffect carries out a single effect and changes m_dataVisible,
 * the state as the player knows it.
 */
#include <bit>

#include "Base/Log.h"
#include "Base/Math.h"
#include "Frame/FrApi.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Text/TextApi.h"
#include "View/AvChar.h"
#include "View/AvItem.h"
#include "View/AvManager.h"
#include "View/AvMap.h"
#include "View/AvMusic.h"
#include "View/AvSelect.h"
#include "View/AvUtil.h"

// What has been reported of a character shows in that order. What belongs to a blow or a spell waits until it falls.

namespace {

constexpr u32 EFFECT_STATUS = 3;

constexpr u32 CHANGE_QUIET = 0x1;  // flag of a change of a bar

constexpr u32 FILE_HEAL = 9185, FILE_HARM = 9182, FILE_LEVEL_UP = 9190;

constexpr GrColor HEAL = 0xFF00FFFF, LOSS = 0xFFFF8080;

// Fractions and positions travel in the words as the bits of a float: 1.0f is 0x3F800000, which a
// cast by value would turn into 1065353216. Whoever queues an effect has to pack them the same
// way.
f32 ToFloat(u32 word) {
    return std::bit_cast<f32>(word);
}

}  // namespace

// ---- The queue ----

static EffectChar* CreateEffect(EAvCharEffect code, u32 agentId, std::initializer_list<u32> words) {
    EffectChar* const effect = EffectAlloc();
    effect->code = code;
    effect->agentId = agentId;
    ASSERT(words.size() <= std::size(effect->words));
    std::copy(words.begin(), words.end(), effect->words);
    return effect;
}

void CAvChar::QueueEffect(EAvCharEffect code, std::initializer_list<u32> words) {
    EffectChar* const effect = CreateEffect(code, GetId(), words);
    m_effectQueue.Link(effect);
    // The answer isn't needed: an effect that found no action keeps its place in the queue, and
    // ApplyEffects takes it in its turn.
    CAvCharActions::LinkToAnnounced(effect);
}

// Belongs to no character, hence agent id 0 and no queue. It either waits with an announced
// action, and RunWaitingEffects frees it, or it shows and is freed right here.
void CAvChar::QueueGroundEffect(std::initializer_list<u32> words) {
    EffectChar* const effect = CreateEffect(AV_CHAR_EFFECT_GROUND, 0, words);
    if (CAvCharActions::LinkToAnnounced(effect)) return;
    ApplyGroundEffect(*effect);
    EffectFree(effect);
}

// Who falls or dies of a blow doesn't flinch.
bool CAvChar::IsFelledWith(const EffectChar& damage) {
    // The damage must have a cause. The whole list of that action is searched, so a death or a
    // fall that was reported after the damage counts as well.
    const TList<EffectChar>& effects = damage.cause->effects;
    for (EffectChar* effect = effects.Head(); effect; effect = effects.Next(effect)) {
        const bool isDeath = effect->code == AV_CHAR_EFFECT_STATUS && effect->words[0] & CHAR_STATUS_DEAD;
        if (effect->agentId == damage.agentId && (isDeath || effect->code == AV_CHAR_EFFECT_KNOCK_DOWN)) return true;
    }
    return false;
}

// Uses up the action, which is freed at the end. The loop relies on EffectFree to take an effect
// off the action's list as well as off the character's queue.
void CAvChar::RunWaitingEffects(ActionChar* action) {
    while (EffectChar* const effect = action->effects.Head()) {
        CAvChar* const view = ManagerFindChar(effect->agentId);
        if (!view) {
            // Without its character an effect is dropped, except for one on the ground, which
            // never had a character.
            if (effect->code == AV_CHAR_EFFECT_GROUND) ApplyGroundEffect(*effect);
            EffectFree(effect);
            continue;
        }
        if (effect->code == AV_CHAR_EFFECT_DAMAGE && IsFelledWith(*effect))
            effect->words[AV_DAMAGE_FLAGS_WORD] |= AV_HIT_NO_FLINCH;
        const TList<EffectChar>& queue = view->m_effectQueue;
        // Everything in front of the effect goes first, even what waits for another action, since
        // the order of the reports must hold. With A, B and this effect in the queue, all three
        // are applied in that order.
        for (bool isLast = false; !isLast;) {
            EffectChar* const next = queue.Head();
            // Compared before the effect is applied and freed.
            isLast = next == effect;
            view->ApplyEffect(*next);
            EffectFree(next);
        }
        // Those behind it that wait for nothing were held up only by this effect, and can follow
        // now.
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
    // Reached only when the queue is empty. All that was reported has been shown by then, so the
    // visible prediction can catch up: a reported value of 0.7 with a prediction of 0.6 gives 0.6.
    for (u32 stat = 0; stat < AV_CHAR_STATS; ++stat)
        m_dataVisible.stats[stat].predicted = std::min(m_data.stats[stat].value, m_data.stats[stat].predicted);
}

// Doesn't free the effect; that is left to the caller, as SetComboState also passes a temporary
// one. What the words mean depends on the code, and those that name a bar are used as an index
// without a check.
void CAvChar::ApplyEffect(const EffectChar& effect) {
    constexpr u32 TEXT_POINTS = 1149, TEXT_OTHER_POINTS = 1150;
    const u32(&words)[6] = effect.words;
    const auto post = [&](TUiMsg<const UiMsgAgentValue&> msgId, u32 value) {
        const UiMsgAgentValue msg{GetId(), value};
        FrameBroadcastMsg(msgId, &msg);
    };
    switch (effect.code) {
        case AV_CHAR_EFFECT_AURA:
            // Taken out in either case, so that an aura is in the list once at most; one that is
            // reported again moves to the end.
            std::erase(m_auras, words[0]);
            if (!words[1]) return m_links.Remove(AV_LINK_AURA, words[0]);
            m_auras.push_back(words[0]);
            return RefreshAuras();
        case AV_CHAR_EFFECT_SHAKE: {
            const UiMsgCameraJitterAgent msg{GetId(), 16, 0.25f};
            return FrameBroadcastMsg(UI_MSG_CAMERA_JITTER_AGENT, &msg);
        }
        case AV_CHAR_EFFECT_GHOST:
            return SpawnGhost(AvSpawnGetEffectFile(words[1]), words[0]);
        case AV_CHAR_EFFECT_DAMAGE:
            return ApplyDamage(effect);
        case AV_CHAR_EFFECT_COMBO_STATE:
            m_comboState = words[0];
            return post(UI_MSG_AGENT_COMBO_STATE, words[0]);
        case AV_CHAR_EFFECT_TEXT:
            return PostSpeech(0, TextEncodeIdArgs(TEXT_POINTS, {{TEXT_NUM1, words[0]}}), 0xFF00FF00, 0, 0);
        case AV_CHAR_EFFECT_COLOR_TEXT: {
            constexpr GrColor COLORS[] = {0xFF0000FF, 0xFFFF0000, 0xFFFADC46, 0xFF7D6E96, 0xFFFFFFFF};
            // Numbers beyond the table get its last color: 7 is read as 4.
            const GrColor color = COLORS[std::min<std::size_t>(words[0], std::size(COLORS) - 1)];
            return PostSpeech(0, TextEncodeIdArgs(TEXT_OTHER_POINTS, {{TEXT_NUM1, words[1]}}), color, 0, 0);
        }
        case AV_CHAR_EFFECT_LEVEL:
            m_dataVisible.level = static_cast<u8>(words[0]);
            AvSpawnGhost(
                {.fileId = FILE_LEVEL_UP, .owner = GetId(), .flags = GHOST_FLAG_CENTER_ON_BODY | GetGhostFlags()});
            return post(UI_MSG_AGENT_LEVEL_CHANGED, words[0]);
        case AV_CHAR_EFFECT_COMBAT:
            return ApplyCombatEvent(effect);
        case AV_CHAR_EFFECT_ALLEGIANCE:
            m_allegiance = words[0];
            ManagerApplyLabelFilters(this);
            ShowLabelAnew();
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
            // A dead character's prediction is 0 and has to stay there. SetMaximum keeps the
            // missing points, so going from 100 to 120 would lift it to 20 / 120.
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

// A state that is about to be replaced shows first, so that the interface hears of each.
void CAvChar::SetComboState(u32 state) {
    // The first waiting state is applied ahead of its turn. The loop must end once it is freed,
    // because the next step would read from it.
    for (EffectChar* effect = m_effectQueue.Head(); effect; effect = m_effectQueue.Next(effect)) {
        if (effect->code != AV_CHAR_EFFECT_COMBO_STATE) continue;
        ApplyEffect(*effect);
        EffectFree(effect);
        break;
    }
    if (state) return QueueEffect(AV_CHAR_EFFECT_COMBO_STATE, {state});
    // An end of the state isn't queued but applied at once, with its words at 0.
    ApplyEffect({.code = AV_CHAR_EFFECT_COMBO_STATE});
}

void CAvChar::ApplyGroundEffect(const EffectChar& effect) {
    const u32(&words)[6] = effect.words;
    // The duration in words[4] is a whole number and is converted, unlike the position, which
    // comes as the bits of floats.
    AvSpawnGhost({.fileId = AvSpawnGetEffectFile(words[0]),
                  .type = SPAWN_AT_POSITION,
                  .position = AvMapGroundPoint({ToFloat(words[1]), ToFloat(words[2])}, words[3]),
                  .duration = static_cast<f32>(words[4]),
                  .teamColor = words[5]});
}

// ---- Health and energy ----

void CAvChar::ApplyDamage(const EffectChar& effect) {
    const f32 amount = ToFloat(effect.words[1]);
    u32 flags = effect.words[AV_DAMAGE_FLAGS_WORD];
    // Without a number the bar doesn't move either, since the prediction is changed in
    // DamageNumbers.
    if (!(flags & AV_HIT_NO_NUMBER))
        DamageNumbers(effect.words[0], amount, ToFloat(effect.words[2]), effect.words[3], false);
    Flash();
    EnterCombatStance();
    CryOut(amount);
    const ActionChar* const cause = effect.cause;
    // Taken from the action that was waited for, not from the source in words[0]. Damage without a
    // cause ends here, with no reaction to the hit.
    CAvChar* const attacker = cause ? ManagerFindChar(cause->agentId) : nullptr;
    if (!attacker) return;
    attacker->EnterCombatStance();
    // True when just one of the two is in the party; blows among members or among strangers don't
    // reach the music.
    if (TestState(AV_CHAR_IN_PARTY) != attacker->TestState(AV_CHAR_IN_PARTY)) AvMusicResetCombat();
    if (cause->code == AV_CHAR_ACTION_SKILL_EFFECT_HIT) flags |= AV_HIT_NO_SOUND;
    if (cause->code == AV_CHAR_ACTION_WAIT_PROJECTILE) flags |= AV_HIT_OWN_SOUND;
    if (!(flags & AV_HIT_HAS_REACTED)) attacker->HitReaction(GetId(), flags, cause->words[1]);
}

void CAvChar::ApplyStatChange(const EffectChar& effect) {
    const u32 source = effect.words[0], stat = effect.words[1];
    const f32 amount = ToFloat(effect.words[2]), change = ToFloat(effect.words[3]);
    const bool isQuiet = effect.words[5] & CHANGE_QUIET;
    const auto show = [&](u32 fileId, const CAvChar* other) {
        AvSpawnGhost(
            {.fileId = fileId, .owner = GetId(), .type = SPAWN_SCALED | SPAWN_FOLLOWS, .flags = GetGhostFlags(other)});
    };
    if (stat != AV_CHAR_STAT_HEALTH) {
        // A quiet change still shows its effect but leaves the prediction alone. For health the
        // same holds below, where the prediction is part of DamageNumbers.
        if (!isQuiet) m_dataVisible.stats[stat].Predict(change);
        return show(FILE_HEAL, nullptr);
    }
    if (amount < 0) {
        EnterCombatStance();
        Flash();
    }
    if (amount != 0) show(amount > 0 ? FILE_HEAL : FILE_HARM, ManagerFindChar(source));
    if (!isQuiet) DamageNumbers(source, amount, change, effect.words[4], amount > 0);
}

// Players see what happens to themselves, and what they do to others.
void CAvChar::DamageNumbers(u32 source, f32 amount, f32 change, u32 skill, bool isHeal) {
    const bool isWatched = TestState(AV_CHAR_FOLLOWED) && MissionCliIsObserver();
    const CAvChar* const cause = ManagerFindChar(source);
    if (TestState(AV_CHAR_OWN) || isWatched || (cause && cause->TestState(AV_CHAR_OWN))) {
        // The amount is a fraction of the maximum: -0.25 of 480 is -120 points.
        const i32 points = MathRoundToInt(amount * static_cast<f32>(m_dataVisible.stats[AV_CHAR_STAT_HEALTH].maximum));
        const GrColor color = isHeal ? HEAL : isWatched || m_allegiance != CHAR_ALLEGIANCE_ENEMY ? LOSS : 0xFFFFFF00;
        // The message carries the loss as a positive number. Harm that rounds to 0 points is
        // reported too, while a heal that does so isn't.
        if ((isWatched || color == LOSS) && (points < 0 || (!points && !isHeal))) {
            const UiMsgDamage msg{-points, skill};
            FrameBroadcastMsg(UI_MSG_DAMAGE_TAKEN, &msg);
        }
        // A character that can't be seen gets no number. A loss flashes the screen instead, unless
        // the character is only being watched.
        if (GetShownAlpha()) {
            if (skill)
                PostSkillNumber(skill, points, source, 0);
            else
                PostNumber(points, source, 0);
        } else if (!isWatched && color == LOSS) {
            const UiMsgScreenFlash msg{color, 1};
            FrameBroadcastMsg(UI_MSG_SCREEN_FLASH, &msg);
        }
    }
    // Stands outside the condition above because the bar changes for everyone, whether or not a
    // number shows. The dead are left out so that their prediction stays at 0.
    if (!m_dataVisible.IsDead()) m_dataVisible.stats[AV_CHAR_STAT_HEALTH].Predict(change);
}

// A blow has done nothing.
void CAvChar::ApplyCombatEvent(const EffectChar& effect) {
    constexpr u32 TEXTS[] = {471, 473, 475, 476, 478, 480};  // why
    constexpr u32 BLOCKED = 0;
    const u32 otherId = effect.words[0], kind = effect.words[1];
    EnterCombatStance();
    if (CAvChar* const attacker = effect.cause ? ManagerFindChar(effect.cause->agentId) : nullptr) {
        attacker->EnterCombatStance();
        AvSoundBuildUp(attacker->m_soundClass, PickBodyMaterial(), kind, GetPosition(), IsFollowed(attacker));
        const CAvChar* const other = ManagerFindChar(otherId);
        if (other && kind == BLOCKED) SpawnHitGhost(*other, HIT_GHOST_BLOCKED);
    }
    // The text is only for the player whose view belongs to the other side of the blow.
    if (otherId != ManagerGetViewAgent()) return;
    // A kind beyond the table gets its last text, 480.
    PostSpeech(0, TextEncodeId(TEXTS[std::min<std::size_t>(kind, std::size(TEXTS) - 1)]), 0xFFFFFF00, 0, 0);
}

void CAvChar::KnockDown(f32 seconds) {
    // A fall has priority 0x201, so the scripted animations (0x300) and death (0x500) keep it from
    // starting. The time must be above 0 for the scaling below.
    if (seconds <= 0 || AvCharAnimGet(m_animation).priority > AvCharAnimGet(CHAR_ANIMATION_FALL).priority) return;
    AvSequence fall, rise;
    const bool hasFall = m_animations->Lookup(CHAR_ANIMATION_FALL, m_modelClass, &fall);
    const bool hasRise = m_animations->Lookup(CHAR_ANIMATION_GET_UP, m_modelClass, &rise);
    // A model without both sequences spends the whole time on getting up.
    if (!hasFall || !hasRise) return PlayAnimation(CHAR_ANIMATION_GET_UP, rise, seconds);
    f32 fallSeconds = AvUtilGetSeqDuration(GetModel(), fall.index);
    f32 riseSeconds = AvUtilGetSeqDuration(GetModel(), rise.index);
    // Both are shortened by the same factor when time is too short: a fall of 1.5 and a rise of
    // 2.5 seconds within 2 become 0.75 and 1.25. If there is time to spare, it lies between the
    // two.
    if (const f32 both = fallSeconds + riseSeconds; both > seconds) {
        fallSeconds *= seconds / both;
        riseSeconds *= seconds / both;
    }
    const bool isDown = m_animation == CHAR_ANIMATION_FALL || m_animation == CHAR_ANIMATION_LIE;
    // Someone already down doesn't fall again; only the moment of getting up is set anew.
    if (isDown)
        CancelTriggers(TRIGGER_TYPE_KNOCK_DOWN_END);
    else
        PlayAnimation(CHAR_ANIMATION_FALL, fall, fallSeconds);
    // With 3 seconds and a rise of 1, the trigger comes after 2. It carries the length of the rise
    // as the bits of a float.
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
    // Comes before the changes of pose: a return to life clears AV_CHAR_DEAD, which would keep
    // them from playing.
    if (changed & CHAR_STATUS_DEAD) SetDead(status & CHAR_STATUS_DEAD);
    const auto change = [&](u32 bit, u32 enter, u32 leave) {
        if (changed & bit && !TestState(AV_CHAR_DEAD)) PlayAnimationDefault(status & bit ? enter : leave);
    };
    // A character that was created in the pose has nothing to enter, so the first change only
    // clears the mark and plays no animation.
    if (changed & AV_CHAR_STATUS_POSE && TestState(AV_CHAR_CREATED_IN_POSE))
        SetState(AV_CHAR_CREATED_IN_POSE, false);
    else
        change(AV_CHAR_STATUS_POSE, CHAR_ANIMATION_ENTER_POSE, CHAR_ANIMATION_LEAVE_POSE);
    change(AV_CHAR_STATUS_POSE_1, CHAR_ANIMATION_ENTER_POSE_1, CHAR_ANIMATION_LEAVE_POSE_1);
    change(AV_CHAR_STATUS_POSE_2, CHAR_ANIMATION_ENTER_POSE_2, CHAR_ANIMATION_LEAVE_POSE_2);
    if (changed & (AV_CHAR_STATUS_SHEATHED | AV_CHAR_STATUS_HAND_MODE | AV_CHAR_STATUS_HAND_SELECTOR |
                   AV_CHAR_STATUS_PROP | CHAR_STATUS_DEAD))
        RefreshProps();
    // The interface gets both the new bits and those that changed, each cut down to the ones it
    // knows.
    if (!(changed & AV_CHAR_STATUS_REPORTED)) return;
    const UiMsgCharFlags msg{GetId(), status & AV_CHAR_STATUS_REPORTED, changed & AV_CHAR_STATUS_REPORTED};
    FrameBroadcastMsg(UI_MSG_CHAR_FLAGS_CHANGED, &msg);
}

void CAvChar::SetDead(bool isDead) {
    if (isDead) {
        // Empties only the predictions. The reported values stay, and GetShown answers 0 because
        // it takes the lower of the two.
        m_dataVisible.Empty();
        // Auras outlast death here; AV_CHAR_EFFECT_AURA takes them off one at a time.
        m_links.RemoveKinds(AV_LINKS_ALL & ~AvLinkBit(AV_LINK_AURA));
        RemoveDancer();
        SetState(AV_CHAR_DYING, true);
        if (m_allegiance != CHAR_ALLEGIANCE_OWN) AvSelectOnViewGone(GetId(), false);
        return;
    }
    // All three marks go, as the character may return to life while it is still dying or after it
    // has come to lie dead.
    SetState(AV_CHAR_DEAD | AV_CHAR_DYING | AV_CHAR_LIES_DEAD, false);
    ItemsRelease(GetId());  // perhaps nobody has seen it dead
    SetGroundAligned(false);
    // Death has set the prediction to 0, so anything else means that it was raised in the
    // meantime. This is only logged, and the character rises all the same.
    if (m_dataVisible.stats[AV_CHAR_STAT_HEALTH].GetShown() != 0) LogMsg(LOG_DEBUG, "Health non-zero on resurrect");
    ManagerApplyLabelFilters(this);
    if (m_shadow) AvShadowFadeOut(m_shadow, 0);
    PlayAnimationDefault(CHAR_ANIMATION_RISE);
    ArmIdleVariant();
    if (GetId() == CharCliAgentGetControlled()) FrameBroadcastMsg(UI_MSG_PLAYER_RESURRECTED);
    ShowLabelAnew();
    AvSelectRefresh(GetId());
}
