/*
 * Picks a character's animation from how it moves and what state it is in. Choices go through
 * PlayAnimation to StartSequence, which merely notes the sequence and its speed; BeginSequence
 * later hands it to the model and sets triggers for footsteps and the end. When the end trigger
 * fires, OnTrigger passes it to OnAnimationEnd, which chooses what follows. UpdateMovement breaks
 * in when the movement changes, and a separate timer breaks up long idling. These steps share
 * m_animation, m_animationFlags and m_sequence.
 */
#include <cmath>
#include <utility>

#include "Base/Log.h"
#include "Base/Math.h"
#include "Base/Time.h"
#include "Frame/FrApi.h"
#include "Game/Char/CharCli.h"
#include "Game/Cinematic/CinematicCli.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "View/AvChar.h"
#include "View/AvMap.h"
#include "View/AvMusic.h"
#include "View/AvUtil.h"

// How characters move: what they do when nothing else is asked of them.

namespace {

constexpr u32 EVENT_STEP_RIGHT = 2, EVENT_STEP_LEFT = 6;

// By the direction of the movement, from forwards on to the left all the way round.
constexpr u32 DIRECTIONS = 8;
// The numbers are animations, indexed by GetDirection. Indices 3 to 5 hold 20, 18 and 19 in all
// five rows, so going backwards looks the same whatever the speed.
constexpr u8 SWIM[DIRECTIONS] = {29, 29, 29, 20, 18, 19, 29, 29};
constexpr u8 RUN_FAST[DIRECTIONS] = {30, 30, 26, 20, 18, 19, 25, 30};
constexpr u8 RUN[DIRECTIONS] = {24, 28, 26, 20, 18, 19, 25, 27};
constexpr u8 RUN_IN_COMBAT[DIRECTIONS] = {21, 23, 26, 20, 18, 19, 25, 22};
constexpr u8 WALK[DIRECTIONS] = {17, 17, 17, 20, 18, 19, 17, 17};

// Sorts the angle between facing and velocity into eight sectors of 45 degrees, with 0 ahead and 4
// behind. Facing must have length 1 and velocity must not be zero, since the dot product is
// divided by the velocity's length alone. A cosine of 0.5 lies between the two limits, so it gives
// 7 or 1 by the sign of the cross product.
u32 GetDirection(Coord2f facing, Coord2f velocity) {
    constexpr f32 STRAIGHT = 0.92388f,
                  SIDEWAYS = 0.382683f;  // cosines of an eighth, and of three eighths, of a half turn
    const f32 dot = MathDot(facing, velocity) / MathLength(velocity);
    if (dot > STRAIGHT) return 0;
    if (dot < -STRAIGHT) return 4;
    const bool isLeft = MathCross(facing, velocity) >= 0;
    if (dot > SIDEWAYS) return isLeft ? 7 : 1;
    if (dot > -SIDEWAYS) return isLeft ? 6 : 2;
    return isLeft ? 5 : 3;
}

}  // namespace

// ---- Playing ----

void CAvChar::PlayAnimation(u32 animation, const AvSequence& sequence, f32 seconds) {
    const CharAnimation& row = AvCharAnimGet(animation);
    if (m_player && (m_animationFlags ^ row.flags) & AV_ANIM_EMOTES) {
        if (row.flags & AV_ANIM_EMOTES)
            AvMusicCue(GetId(), GetPosition(), sequence.id);
        else
            AvMusicCancelCue(GetId());
    }
    // The old animation takes its own flags with it, but not its lastingFlags, which stay until
    // something else clears them. CHAR_ANIMATIONS stands for no animation, so then there is
    // nothing to take away.
    if (m_animation != CHAR_ANIMATIONS) m_animationFlags &= ~u32{AvCharAnimGet(m_animation).flags};
    if (!row.keepsSwing) m_animationFlags &= ~AV_ANIM_SWING;
    m_animationFlags |= row.flags | row.lastingFlags;
    m_animation = animation;
    StartSequence(sequence, seconds);
}

void CAvChar::PlayAnimationDefault(u32 animation) {
    AvSequence sequence;
    m_animations->Lookup(animation, m_modelClass, &sequence);
    PlayAnimation(animation, sequence);
}

void CAvChar::StartSequence(const AvSequence& sequence, f32 seconds) {
    constexpr f32 FASTEST = 50;
    m_isSequenceNew = true;
    // Must compare before m_sequence is overwritten. A looping sequence asked for again runs on
    // without a jump, and the or keeps an earlier request for a restart that BeginSequence has not
    // yet served.
    m_isSequenceRestarted |= sequence.index != m_sequence.index || !(m_animationFlags & AV_ANIM_LOOPS);
    m_sequence = sequence;
    m_sequenceSeconds = AvUtilGetSeqDuration(GetModel(), sequence.index);
    // Seconds that are infinite, NaN, zero or negative mean the natural length. A sequence of 2
    // seconds squeezed into 0.5 gets speed 4; squeezed into 0.01 it would need 200, which is past
    // FASTEST and falls back to 1.
    m_sequenceSpeed = std::isfinite(seconds) && seconds > 0 ? m_sequenceSeconds / seconds : 1;
    if (m_sequenceSpeed <= FASTEST) return;
    LogMsg(LOG_ERROR, "Animation scale limit exceeded");
    m_sequenceSpeed = 1;
}

// Starts what StartSequence noted last, once, however many requests came in between. The triggers
// are renewed even when the model's sequence simply runs on, because their times count from now.
void CAvChar::BeginSequence() {
    if (!std::exchange(m_isSequenceNew, false)) return;
    u32 playFlags = AvCharAnimGet(m_animation).playFlags;
    const bool loops = !(playFlags & MODEL_PLAY_ONCE);
    if (std::exchange(m_isSequenceRestarted, false)) {
        if (!TestFlags(AV_FLAG_MODEL_TESTS)) playFlags |= MODEL_PLAY_NO_BLEND;  // it hasn't been seen yet
        ModelPlaySequenceIndex(GetModel(), m_sequence.index, playFlags);
    }
    m_animationFlags = loops ? m_animationFlags | AV_ANIM_LOOPS : m_animationFlags & ~AV_ANIM_LOOPS;
    CancelTriggers(TRIGGER_TYPE_SEQUENCE_END);
    CancelTriggers(TRIGGER_TYPE_FOOTSTEP);
    const f32 speed = m_sequenceSpeed;
    if (TestState(AvMapGetMode() == MISSION_MAP_GAME ? AV_CHAR_IN_PARTY : AV_CHAR_OWN)) {
        for (const u32 foot : {0u, 1u}) {
            const f32 time = AvSeqGetEventTime(GetModel(), m_sequence.index, foot ? EVENT_STEP_LEFT : EVENT_STEP_RIGHT);
            // Event times are in the sequence's own seconds: an event at 1 second, played at speed
            // 4, comes after 0.25. A time that isn't finite means no footstep.
            if (std::isfinite(time)) AddTrigger(TRIGGER_TYPE_FOOTSTEP, time / speed, foot);
        }
    }
    AddTrigger(TRIGGER_TYPE_SEQUENCE_END, m_sequenceSeconds / speed, m_animation);
}

// ---- Choosing ----

u32 CAvChar::GetMoveAnimation() {
    constexpr f32 RUN_SPEED = 150, FAST_SPEED = 315;
    constexpr u32 STATUS_SWIMS = 0x8;
    const Coord3f velocity3 = GetVelocity();
    const Coord2f velocity{velocity3.x, velocity3.y};
    const f32 speedSq = MathDot(velocity, velocity);
    if (speedSq == 0) {
        if (TestFlags(AV_FLAG_TURN_LEFT)) return CHAR_ANIMATION_TURN_LEFT;
        return TestFlags(AV_FLAG_TURN_RIGHT) ? u32{CHAR_ANIMATION_TURN_RIGHT} : CHAR_ANIMATIONS;
    }
    const u32 direction = GetDirection(GetFacing(), velocity);
    if (m_dataVisible.status & STATUS_SWIMS) return SWIM[direction];
    if (m_player && speedSq >= FAST_SPEED * FAST_SPEED) return RUN_FAST[direction];
    if (speedSq < RUN_SPEED * RUN_SPEED) return WALK[direction];
    return TestState(AV_CHAR_FIGHTS) ? RUN_IN_COMBAT[direction] : RUN[direction];
}

// Death comes before poses, and poses before readiness for combat. The choice is partly random, so
// two calls in the same state may differ.
u32 CAvChar::GetIdleAnimation() const {
    if (TestState(AV_CHAR_DEAD)) return CHAR_ANIMATION_DEAD;
    if (m_dataVisible.status & AV_CHAR_STATUS_POSE_2) return CHAR_ANIMATION_IDLE_POSE_2;
    if (m_dataVisible.status & AV_CHAR_STATUS_POSE_1) return CHAR_ANIMATION_IDLE_POSE_1;
    const bool isReady = TestState(AV_CHAR_FIGHTS) || (GetClass().flags & CHAR_CLASS_OUTPOST_MODEL && !(RandU32() % 4));
    if (!isReady) return CHAR_ANIMATION_IDLE;
    return RandU32() % 8 < 5 ? CHAR_ANIMATION_VARIANT_COMBAT : CHAR_ANIMATION_IDLE_COMBAT;
}

void CAvChar::PlayRest() {
    const u32 movement = TestState(AV_CHAR_DEAD) ? CHAR_ANIMATIONS : GetMoveAnimation();
    PlayAnimationDefault(movement == CHAR_ANIMATIONS ? GetIdleAnimation() : movement);
}

// Who comes into the world in the pose leaves it in the way of its kind.
void CAvChar::LeaveFirstPose() {
    constexpr u32 SEQUENCES[] = {0xB0C99972, 0xD5AA4667, 0x592F606E, 0x3597DD74, 0x34EEBC0B};
    SetState(AV_CHAR_CREATED_IN_POSE, true);
    // Poses count from 1. For pose 0 the unsigned subtraction wraps to a huge number, fails the
    // range check and leads to the default animation.
    const u32 kind = m_data.pose - 1u;
    const bool hasOwn = kind < std::size(SEQUENCES) && PlayEmote(SEQUENCES[kind], 0, CHAR_ANIMATION_LEAVE_POSE);
    if (!hasOwn) PlayAnimationDefault(CHAR_ANIMATION_LEAVE_POSE);
}

void CAvChar::UpdateMovement() {
    const u32 movement = GetMoveAnimation();
    if (movement != CHAR_ANIMATIONS) {
        if (movement != m_animation && AvCharAnimGet(movement).priority >= AvCharAnimGet(m_animation).priority)
            PlayAnimationDefault(movement);
    } else if (m_animationFlags & AV_ANIM_MOVES) {
        if (m_player) ArmIdleVariant();
        PlayAnimationDefault(GetIdleAnimation());
    }
}

void CAvChar::OnAnimationEnd(u32 animation) {
    switch (animation) {
        case CHAR_ANIMATION_IDLE_POSE_2:
        case CHAR_ANIMATION_IDLE_POSE_1:
        case CHAR_ANIMATION_IDLE:
        case CHAR_ANIMATION_LIE:
            return PlayAnimationDefault(animation);
        case CHAR_ANIMATION_VARIANT_POSE_2:
        case CHAR_ANIMATION_VARIANT_POSE_1:
        case CHAR_ANIMATION_VARIANT:
        case CHAR_ANIMATION_VARIANT_COMBAT:
            // Subtracting the first variant leaves 0 for CHAR_ANIMATION_VARIANT_POSE_2, 1 for the
            // next number and so on, so the idle animations must be numbered from 0 in the same
            // order. PlayIdleVariant adds the same number to go the other way.
            return PlayAnimationDefault(animation - CHAR_ANIMATION_VARIANT_POSE_2);
        case CHAR_ANIMATION_IDLE_COMBAT:
        case CHAR_ANIMATION_EMOTE:
        case CHAR_ANIMATION_GET_UP:
        case CHAR_ANIMATION_SCRIPTED:
            return PlayAnimationDefault(GetIdleAnimation());
        case CHAR_ANIMATION_FALL:  // without another animation it stays as it fell
            if (AvSequence lie; m_animations->Lookup(CHAR_ANIMATION_LIE, m_modelClass, &lie))
                PlayAnimation(CHAR_ANIMATION_LIE, lie);
            return;
        case CHAR_ANIMATION_EMOTE_LOOPED:
        case CHAR_ANIMATION_SCRIPTED_LOOPED:
            return PlayAnimation(animation, m_sequence);
        case CHAR_ANIMATION_TURN_LEFT:
        case CHAR_ANIMATION_TURN_RIGHT:
        case CHAR_ANIMATION_HIT:
        case CHAR_ANIMATION_HIT_POSE_2:
            return;
        case CHAR_ANIMATION_DEAD:  // in place of the other, when the body has changed meanwhile
        case CHAR_ANIMATION_DIE:
            if (TestState(AV_CHAR_LIES_DEAD)) return;
            SetState(AV_CHAR_LIES_DEAD, true);
            if (m_shadow) AvShadowFadeOut(m_shadow, 5);
            if (GetId() == CharCliAgentGetControlled()) FrameBroadcastMsg(UI_MSG_PLAYER_DIED);
            return;
    }
    // The ranges here rest on the order of the animation numbers. A movement goes on with the same
    // sequence and flags; UpdateMovement is what changes it.
    if (animation >= CHAR_ANIMATION_WALK && animation <= CHAR_ANIMATION_RUN_FAST)
        return StartSequence(m_sequence, NATURAL);
    if (animation >= CHAR_ANIMATION_WAIT_TO_ATTACK && animation <= CHAR_ANIMATION_FLINCH)
        return PlayAnimationDefault(animation);
    if (animation >= CHAR_ANIMATION_ATTACK && animation <= CHAR_ANIMATION_SPELL_SHORT) EnterCombatStance();
    PlayRest();
}

// ---- Idle moments ----

void CAvChar::PlayIdleVariant() {
    if (CinematicCliIsRunning()) return;
    switch (m_animation) {
        case CHAR_ANIMATION_IDLE_POSE_2:
        case CHAR_ANIMATION_IDLE_POSE_1:
            return PlayAnimationDefault(m_animation + CHAR_ANIMATION_VARIANT_POSE_2);
        case CHAR_ANIMATION_IDLE:
            const bool hasOwn = GetClass().flags & CHAR_CLASS_RANDOM_IDLES;
            const u32 id = hasOwn ? m_animations->PickRandom() : AV_SEQ_NONE;
            if (id == AV_SEQ_NONE) return PlayAnimationDefault(CHAR_ANIMATION_VARIANT);
            return PlayAnimation(CHAR_ANIMATION_EMOTE, {id, AvSeqPickVariant(GetModel(), id, 0)});
    }
}

// Replaces the timer rather than adding to it. The upper bound is not reached: 5 to 19 seconds for
// players, 60 to 399 for classes with random idles, 5 to 14 for others. During a cinematic none is
// set, so the chain stops until something calls this again.
void CAvChar::ArmIdleVariant() {
    CancelTriggers(TRIGGER_TYPE_IDLE_VARIANT);
    if (CinematicCliIsRunning()) return;
    u32 least = 5, most = 15;  // seconds
    if (m_player)
        most = 20;
    else if (GetClass().flags & CHAR_CLASS_RANDOM_IDLES)
        least = 60, most = 400;
    AddTrigger(TRIGGER_TYPE_IDLE_VARIANT, static_cast<f32>(least + RandU32() % (most - least)));
}

// ---- Triggers ----

CTrigger* CAvChar::AddTrigger(ETriggerType type, f32 delay, u32 wordA, u32 wordB) {
    CTrigger* const trigger = TriggerAddForAgent(type, delay, wordA, wordB, GetId());
    m_triggerList.Link(trigger);
    return trigger;
}

CTrigger* CAvChar::FindTrigger(ETriggerType type) const {
    CTrigger* trigger = m_triggerList.Head();
    while (trigger && (trigger->GetType() != type || trigger->isFired))
        trigger = m_triggerList.Next(trigger);
    return trigger;
}

CTrigger* CAvChar::EnsureTrigger(ETriggerType type) {
    CTrigger* const trigger = FindTrigger(type);
    return trigger ? trigger : AddTrigger(type, 0);
}

void CAvChar::CancelTriggers(ETriggerType type) {
    for (CTrigger* trigger = m_triggerList.Head(); trigger;) {
        CTrigger* const next = m_triggerList.Next(trigger);
        // Triggers that actions wait for are spared, since those actions depend on them firing.
        if (trigger->GetType() == type && trigger->waitingActions.IsEmpty()) TriggerCancel(trigger);
        trigger = next;
    }
}

void CAvChar::OnTrigger(CTrigger* trigger) {
    switch (trigger->GetType()) {
        case TRIGGER_TYPE_SEQUENCE_END:
            if (m_isSequenceNew) return;  // another one begins with the next picture
            return OnAnimationEnd(trigger->words[0]);
        case TRIGGER_TYPE_IDLE_VARIANT:
            PlayIdleVariant();
            return ArmIdleVariant();
        case TRIGGER_TYPE_FOOTSTEP:
            return Footstep(trigger->words[0]);
        default:
            return m_actions.OnTrigger(trigger);
    }
}
