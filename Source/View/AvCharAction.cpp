/*
 * Queues the actions reported of a character, runs them once a frame's update comes to them, and
 * times their animations so that reported effects show when the blow or spell lands. An announcing
 * action moves from the action queue to the sideline queue and onto a trigger, and effects queued
 * after it are tied to it through one file-wide record. The blocked flag holds back the other
 * actions until a hit or recovery trigger clears it and runs the waiting effects. Old queues are
 * hurried along, and death flushes everything, so effects may come early but are not dropped.
 */
#include <bit>
#include <cmath>
#include <limits>
#include <utility>

#include "Base/Log.h"
#include "Base/Math.h"
#include "Frame/FrApi.h"
#include "Game/Char/CharCli.h"
#include "Game/UiMsg.h"
#include "Text/ConstSkill.h"
#include "View/AvChar.h"
#include "View/AvManager.h"
#include "View/AvSelect.h"
#include "View/AvUtil.h"

// What characters do. An action plays an animation and sets triggers for its moments. Those actions that only announce
// what will be reported next wait for such a moment, and meanwhile no other action begins.

namespace {

// How long actions may take, in seconds.
constexpr f32 BLOCKED_MAX = 6, LATE = 2, IN_TIME = 0.05f;

// Events of sequences.
constexpr u32 EVENT_HIT = 1, EVENT_SECOND_HIT = 21;

// Shared by all characters, since an announcement by one usually concerns effects on another. It
// ties effects to actions by order of calls alone: an action must be queued before the effects
// that belong to it.
struct {  // what the next effects belong to
    u32 code = 0;
    u32 agentId = 0;  // 0: to nothing
} s_announced;
// Set by MarkCritical and used up by the next attack or skill that is queued, of whichever
// character, so the mark must come directly before it.
bool s_isCritical;  // the next attack or skill

f32 GetAge(const ActionChar& action) {
    return static_cast<f32>(TriggerGetClock()) - action.time;
}

// The moment for which it waits.
std::optional<ETriggerType> GetMoment(u32 code) {
    // An ordinary blow waits for the strike, where the target flinches, and is then handed on to
    // the hit. A second blow waits for the recovery, and a spell's effect goes to the hit
    // directly.
    switch (code) {
        case AV_CHAR_ACTION_STRIKE:
        case AV_CHAR_ACTION_SKILL_HIT:
            return TRIGGER_TYPE_STRIKE;
        case AV_CHAR_ACTION_STRIKE_2:
        case AV_CHAR_ACTION_SKILL_PHASE_2:
            return TRIGGER_TYPE_RECOVERY;
        case AV_CHAR_ACTION_SKILL_EFFECT_HIT:
            return TRIGGER_TYPE_HIT;
    }
    // Empty means that the action announces nothing and runs as soon as the queue reaches it.
    return {};
}

// These may be queued between an announcement and its effects without cutting the tie between
// them. Any other action that waits for no moment ends the announcement.
bool LeavesAnnouncement(u32 code) {
    switch (code) {
        case AV_CHAR_ACTION_STOP_ATTACK:
        case AV_CHAR_ACTION_SKILL_INTERRUPT:
        case AV_CHAR_ACTION_SKILL_DONE:
        case AV_CHAR_ACTION_NEXT_ACTIVATION:
            return true;
    }
    return false;
}

}  // namespace

// ---- The queue ----

void CAvChar::QueueAction(EAvCharAction code, std::initializer_list<u32> words) {
    // The time stamp taken here is what UpdateActions later measures lateness by.
    ActionChar* const action = ActionAlloc();
    action->code = code;
    action->agentId = GetId();
    action->time = static_cast<f32>(TriggerGetClock());
    std::copy(words.begin(), words.end(), action->words);
    m_actionQueue.Link(action);
    if (GetMoment(code))
        s_announced = {code, GetId()};
    else if (!LeavesAnnouncement(code))
        s_announced = {};
    // Overwrites the third word whatever the caller passed, so attacks and skills can use only the
    // first two for themselves.
    if (code == AV_CHAR_ACTION_ATTACK || code == AV_CHAR_ACTION_USE_SKILL)
        action->words[2] = std::exchange(s_isCritical, false);
}

void CAvChar::MarkCritical() {
    s_isCritical = true;
}

// The effect always enters this character's own queue. If an announcement stands, it is also
// linked to the announcing action, which may be another character's, and then that action's moment
// decides when it shows.
void CAvChar::QueueEffect(EAvCharEffect code, std::initializer_list<u32> words) {
    EffectChar* const effect = EffectAlloc();
    effect->code = code;
    effect->agentId = GetId();
    ASSERT(words.size() <= std::size(effect->words));
    std::copy(words.begin(), words.end(), effect->words);
    m_effectQueue.Link(effect);
    // Looked up by id on each call, because the announcer may be gone by now; the effect then
    // stays in the queue without a cause.
    const CAvChar* const announcer = ManagerFindChar(s_announced.agentId);
    if (!announcer) return;
    // The announcing action may still be queued or may already wait on a trigger, so both queues
    // are searched. The first action with the announced code takes the effect.
    for (const TList<ActionChar>* const queue : {&announcer->m_actionQueue, &announcer->m_actionSidelineQueue}) {
        for (ActionChar* action = queue->Head(); action; action = queue->Next(action)) {
            if (action->code != s_announced.code) continue;
            effect->cause = action;
            action->effects.Link(effect);
            return;
        }
    }
}

void CAvChar::UpdateActions() {
    // Death comes before everything else, even a blocked queue, since Die flushes all that is
    // left.
    if (TestState(AV_CHAR_DYING)) return Die();
    if (m_actionQueue.IsEmpty()) return;
    if (m_animationFlags & AV_ANIM_BLOCKED) {
        // While blocked, the oldest action may wait up to six seconds. After that the block is
        // lifted by force, so that a moment that never comes can't hold up the queue for good.
        if (GetAge(*m_actionQueue.Head()) <= BLOCKED_MAX) return;
        LogMsg(LOG_DEBUG, "ActionChar queue congestion");
        m_animationFlags &= ~AV_ANIM_BLOCKED;
    }
    // Below two seconds of delay the normal pace is kept. Catching up starts at two seconds but
    // goes on until the oldest action is younger than 0.05, so it doesn't switch on and off around
    // one limit.
    if (GetAge(*m_actionQueue.Head()) < LATE) return ProcessActions();
    // Too much has happened: the moments come early until the queue is in time again.
    for (u32 loop = 0; loop < 100 && !m_actionQueue.IsEmpty() && GetAge(*m_actionQueue.Head()) >= IN_TIME; ++loop) {
        for (CTrigger* trigger = m_triggerList.Head(); trigger;) {
            const bool isAwaited = !trigger->waitingActions.IsEmpty();
            if (isAwaited) TriggerFire(trigger);
            // Firing can change the list, so the walk starts again at its head. This also catches
            // a hit trigger that has just been given the actions of a strike.
            trigger = isAwaited ? m_triggerList.Head() : m_triggerList.Next(trigger);
        }
        ProcessActions();
    }
}

void CAvChar::ProcessActions() {
    u32 loop = 0;
    while (ActionChar* const action = m_actionQueue.Head()) {
        const std::optional<ETriggerType> moment = GetMoment(action->code);
        // Only actions without a moment stop at the block. Announcing ones go on through it, so
        // several can gather on the same trigger, as when one blow is followed by more reports.
        if (m_animationFlags & AV_ANIM_BLOCKED && !moment) return;
        ++loop;
        ASSERT(loop < 500);
        if (moment)
            WaitForTrigger(action, *moment);
        else if (RunAction(action))
            RunWaitingEffects(action);
    }
}

// The action sits in two lists at once: the trigger's, which releases it, and the sideline queue,
// where QueueEffect and FlushActions still find it. Linking it to the sideline takes it out of the
// action queue, without which the loop in ProcessActions would not end.
void CAvChar::WaitForTrigger(ActionChar* action, ETriggerType type) {
    EnsureTrigger(type)->waitingActions.Link(action);
    EnterCombatStance();
    m_actionSidelineQueue.Link(action);
    m_animationFlags |= AV_ANIM_BLOCKED;
}

// True tells ProcessActions that the action is finished and that its effects may run and it be
// freed, so the action must not be used afterwards.
bool CAvChar::RunAction(ActionChar* action) {
    const u32(&words)[6] = action->words;
    const auto playOnce = [&](u32 id, u32 offset, u32 animation) {
        // If the model lacks the sequence, nothing is played, but the action still counts as done.
        const u32 index = AvSeqPickVariant(GetModel(), id, offset);
        if (index != AV_SEQ_NONE) PlayAnimation(animation, {id, index});
    };
    switch (action->code) {
        case AV_CHAR_ACTION_STOP_ATTACK:
            StopAttack();
            return true;
        case AV_CHAR_ACTION_ATTACK:
            Attack(*action);
            return true;
        case AV_CHAR_ACTION_EMOTE: {
            constexpr u32 LOOPED = 0x1;
            playOnce(words[0], words[2], words[1] & LOOPED ? CHAR_ANIMATION_EMOTE_LOOPED : CHAR_ANIMATION_EMOTE);
            return true;
        }
        case AV_CHAR_ACTION_TIMED:
        case AV_CHAR_ACTION_COUNTED:
            playOnce(words[0], 0, CHAR_ANIMATION_EMOTE);
            return true;
        case AV_CHAR_ACTION_PICK_UP:
            // Picking up is only a gesture: it gives way to an animation of the same or a higher
            // priority.
            if (AvCharAnimGet(m_animation).priority < AvCharAnimGet(CHAR_ANIMATION_PICK_UP).priority)
                PlayAnimationDefault(CHAR_ANIMATION_PICK_UP);
            return true;
        case AV_CHAR_ACTION_SKILL_INTERRUPT:
            EndSkill(true);
            return true;
        case AV_CHAR_ACTION_USE_SKILL:
            UseSkill(*action);
            return true;
        case AV_CHAR_ACTION_SKILL_DONE:
            EndSkill(false);
            return true;
        case AV_CHAR_ACTION_NEXT_ACTIVATION:
            // The word carries the bits of a float. StartSkill uses the value once; stopping an
            // attack or ending a skill discards it.
            m_nextActivation = std::bit_cast<f32>(words[0]);
            return true;
        case AV_CHAR_ACTION_START_SKILL:
            StartSkill(*action);
            return true;
    }
    ASSERT_SWITCH(action->code);
}

// Nothing that was reported is lost.
void CAvChar::FlushActions() {
    // The sidelined actions go first, as they were taken from the queue earlier, which keeps the
    // order of reports.
    for (TList<ActionChar>* const queue : {&m_actionSidelineQueue, &m_actionQueue})
        while (ActionChar* const action = queue->Head())
            RunWaitingEffects(action);
    // The triggers go only after the actions that waited on them have been run. With no trigger
    // left to clear the block, it is cleared by hand.
    while (CTrigger* const trigger = m_triggerList.Head())
        TriggerCancel(trigger);
    m_animationFlags &= ~AV_ANIM_BLOCKED;
}

// The order matters. The stance is left while the character still counts as alive, and the dead
// flag is set before the flush, so that no flushed effect can bring the stance back through
// EnterCombatStance. The animation of dying comes after both, replacing the idle one that leaving
// the stance may start.
void CAvChar::Die() {
    SetState(AV_CHAR_DYING, false);
    LeaveCombatStance();
    SetState(AV_CHAR_DEAD, true);
    ManagerApplyLabelFilters(this);
    FlushActions();
    SetGroundAligned(true);
    PlayAnimationDefault(CHAR_ANIMATION_DIE);
    OnFlagsChanged(m_flags, m_flags, true);
    AvSelectRefresh(GetId());
}

// ---- The stance ----

void CAvChar::EnterCombatStance() {
    constexpr f32 SECONDS = 4;
    if (TestState(AV_CHAR_DEAD)) return;
    // Only the change into the stance takes an alert reference, so repeated calls hold just one,
    // which LeaveCombatStance gives back.
    if (!TestState(AV_CHAR_FIGHTS)) {
        if (TestState(AV_CHAR_IN_PARTY)) ManagerAlertAddRef();
        SetState(AV_CHAR_FIGHTS, true);
        if (m_animation == CHAR_ANIMATION_IDLE || m_animation == CHAR_ANIMATION_VARIANT)
            PlayAnimationDefault(CHAR_ANIMATION_IDLE_COMBAT);
    }
    // Each call starts the four seconds anew, so the stance ends four seconds after the last cause
    // for it.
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

// ---- Attacks ----

void CAvChar::Attack(const ActionChar& action) {
    constexpr f32 CRITICAL = 1.25f;
    const bool isOther = action.words[1], isCritical = action.words[2];
    // Later choices override earlier ones: a critical blow wins over the other kind of attack, and
    // that over the alternation of forward and back swing.
    u32 animation = m_animationFlags & AV_ANIM_SWING ? CHAR_ANIMATION_ATTACK_BACK : CHAR_ANIMATION_ATTACK;
    if (isOther) animation = CHAR_ANIMATION_ATTACK_OTHER;
    if (isCritical) animation = CHAR_ANIMATION_ATTACK_CRITICAL;
    AvSequence sequence;
    m_animations->Lookup(animation, m_modelClass, &sequence);
    // A critical attack takes 1.25 times as long, but its blow falls at 0.4 instead of 0.5 of it.
    // As 1.25 × 0.4 = 0.5, the blow lands at the same moment as an ordinary one.
    TimeAttack(animation, sequence, isCritical, m_attackInterval * m_attackModifier * (isCritical ? CRITICAL : 1));
    if (CAvChar* const target = ManagerFindChar(action.words[0])) target->EnterCombatStance();
}

// The blow falls at a fixed part of the attack: the sequence waits for it, or plays faster or slower.
void CAvChar::TimeAttack(u32 animation, const AvSequence& sequence, bool isCritical, f32 seconds) {
    constexpr f32 BEFORE = 0.1f, TOLERANCE = 0.05f, AT_ONCE = 0.001f;
    f32 hit = AvSeqGetEventTime(GetModel(), sequence.index, EVENT_HIT);
    // A sequence without a usable hit event counts as hitting at once. As the wanted moment is at
    // least 0.1, such a sequence takes the waiting branch, and the division below never meets a
    // zero.
    if (!std::isfinite(hit) || hit <= 0) hit = AT_ONCE;
    const f32 swing = std::max(seconds * (isCritical ? 0.4f : 0.5f) - BEFORE, 0.0f), wanted = swing + BEFORE;
    f32 second = AvSeqGetEventTime(GetModel(), sequence.index, EVENT_SECOND_HIT);
    if (!std::isfinite(second) && isCritical) second = wanted + 0.3f * seconds;
    // With an ordinary attack of 2 seconds the blow is wanted at 1.0. If the sequence hits at 0.4,
    // it starts after a wait of 0.6 at its natural speed. If it hits at 1.25, it starts now and is
    // played in 1.0 / 1.25 = 0.8 of its natural duration.
    if (wanted > hit + TOLERANCE) {
        PlayAnimationDefault(CHAR_ANIMATION_WAIT_TO_ATTACK);
        // Animation and index share one word, which OnActionTrigger takes apart again, so the
        // index must fit into 16 bits.
        AddTrigger(TRIGGER_TYPE_ATTACK_START, wanted - hit, sequence.id, animation << 16 | sequence.index);
        second += wanted - hit;
    } else {
        PlayAnimation(animation, sequence, AvUtilGetSeqDuration(GetModel(), sequence.index) * wanted / hit);
        second *= wanted / hit;
    }
    // This comes 0.05 before the hit, so that OnStrike can hand its actions on to the hit trigger
    // in time.
    AddTrigger(TRIGGER_TYPE_STRIKE, swing + TOLERANCE);
    AddTrigger(TRIGGER_TYPE_HIT, wanted);
    if (std::isfinite(second)) AddTrigger(TRIGGER_TYPE_RECOVERY, second);
}

void CAvChar::StopAttack() {
    m_nextActivation = -1;
    for (const ETriggerType type :
         {TRIGGER_TYPE_ATTACK_START, TRIGGER_TYPE_STRIKE, TRIGGER_TYPE_HIT, TRIGGER_TYPE_RECOVERY})
        CancelTriggers(type);
    // The range relies on the order of the attack animations in their enumeration. Any other
    // animation goes on undisturbed.
    if (m_animation == CHAR_ANIMATION_WAIT_TO_ATTACK ||
        (m_animation >= CHAR_ANIMATION_ATTACK && m_animation <= CHAR_ANIMATION_ATTACK_BACK))
        PlayRest();
    m_activeSkill = 0;
}

// ---- Skills ----

static void PostSkillStart(u32 agentId, u32 skill, f32 effectSeconds, f32 seconds) {
    const struct {
        u32 agentId, skill;
        f32 effectSeconds, seconds;
    } msg{agentId, skill, effectSeconds, seconds};
    FrameBroadcastMsg(UI_MSG_SKILL_STARTED, &msg);
}

// Only attack skills are animated here, with the timing of a weapon attack; for other types this
// just tells the interface that the skill has begun.
void CAvChar::UseSkill(const ActionChar& action) {
    constexpr f32 CRITICAL = 1.25f;
    const bool isCritical = action.words[2];
    m_activeSkill = action.words[1];
    const SkillRow& skill = ConstSkillGetData(m_activeSkill);
    f32 effectSeconds = skill.activationTime;
    if (skill.type == SKILL_TYPE_ATTACK) {
        AvSequence sequence;
        // The skill's own two sequences are tried in order, then the general attack of this class
        // of model.
        if (!m_animations->LookupSkill(skill.sequences[0], m_modelClass, &sequence) &&
            !m_animations->LookupSkill(skill.sequences[1], m_modelClass, &sequence))
            m_animations->Lookup(isCritical ? CHAR_ANIMATION_ATTACK_CRITICAL : CHAR_ANIMATION_ATTACK, m_modelClass,
                                 &sequence);
        // An attack skill without an activation time of its own takes as long as a normal attack
        // with the weapon in hand.
        const f32 seconds = (skill.activationTime > 0 ? skill.activationTime : m_attackInterval) * m_attackModifier *
                            (isCritical ? CRITICAL : 1);
        effectSeconds = seconds * (isCritical ? 0.4f : 0.5f);
        TimeAttack(CHAR_ANIMATION_ATTACK_SKILL, sequence, isCritical, seconds);
        if (CAvChar* const target = ManagerFindChar(action.words[0])) target->EnterCombatStance();
    }
    PostSkillStart(GetId(), m_activeSkill, effectSeconds, skill.activationTime);
}

void CAvChar::StartSkill(const ActionChar& action) {
    constexpr f32 AT_ONCE = 0.1f, SHORT = 0.667f, MIDDLE = 1.5f;
    constexpr u32 SKILLFLAG_SPECIAL_CAST = 0x100;
    const bool isOnOther = action.words[0] && action.words[0] != GetId();
    m_activeSkill = action.words[1];
    const SkillRow& skill = ConstSkillGetData(m_activeSkill);
    // Negative means that no activation time was reported, so a reported zero still counts and
    // makes the skill immediate. The exchange keeps it from applying to a second skill.
    const f32 own = std::exchange(m_nextActivation, -1.0f), seconds = own >= 0 ? own : skill.activationTime;
    AddTrigger(TRIGGER_TYPE_HIT, seconds);
    PostSkillStart(GetId(), m_activeSkill, seconds, seconds);
    // Too short to show a cast, but the hit trigger is already set, so waiting effects still get
    // their moment.
    if (seconds < AT_ONCE) return;

    // Adding the flag picks the neighbouring animation, so each version for casting on others must
    // directly follow its counterpart in the enumeration. The same holds for the spell below.
    u32 spell, lead = CHAR_ANIMATION_CAST_ON_SELF + isOnOther;
    if (skill.flags & SKILLFLAG_SPECIAL_CAST) {
        const bool isGlobal = skill.type == SKILL_TYPE_GLOBAL;
        spell = isGlobal ? CHAR_ANIMATION_SPELL_GLOBAL : CHAR_ANIMATION_SPELL_SPECIAL;
        lead = isGlobal ? CHAR_ANIMATION_CAST_GLOBAL : CHAR_ANIMATION_CAST_SPECIAL;
    } else if (seconds <= SHORT) {
        spell = CHAR_ANIMATION_SPELL_SHORT;
    } else {
        spell = (seconds <= MIDDLE ? CHAR_ANIMATION_SPELL : CHAR_ANIMATION_SPELL_LONG) + isOnOther;
    }
    AvSequence sequence;
    if (!m_animations->LookupSkill(skill.sequences[0], m_modelClass, &sequence) &&
        !m_animations->LookupSkill(skill.sequences[1], m_modelClass, &sequence))
        m_animations->Lookup(spell, m_modelClass, &sequence);
    const f32 event = AvSeqGetEventTime(GetModel(), sequence.index, EVENT_HIT);
    const f32 moment = std::isfinite(event) ? event : 0;
    // The lead animation fills the time until the spell must start for its event to meet the hit.
    // With 2 seconds and an event at 0.6, the spell starts after 1.4. With 0.5 seconds and an
    // event at 1.0, it starts now and plays in half its natural duration.
    if (seconds - moment > AT_ONCE) {
        PlayAnimationDefault(lead);
        AddTrigger(TRIGGER_TYPE_SKILL_START, seconds - moment, sequence.id, spell << 16 | sequence.index);
    } else {
        PlayAnimation(spell, sequence, AvUtilGetSeqDuration(GetModel(), sequence.index) * seconds / moment);
    }
}

void CAvChar::EndSkill(bool isInterrupted) {
    if (isInterrupted) {
        // Read before StopAttack, which can change the animation and clears the active skill. The
        // skill is put back because the message at the end must still name it.
        const bool isAttack = m_animation == CHAR_ANIMATION_ATTACK_SKILL;
        const u32 skill = m_activeSkill;
        StopAttack();
        m_activeSkill = skill;
        if (isAttack) PlayRest();
    }
    m_nextActivation = -1;
    CancelTriggers(TRIGGER_TYPE_SKILL_START);
    CancelTriggers(TRIGGER_TYPE_HIT);
    if (m_animationFlags & AV_ANIM_CASTS) PlayRest();
    const u32 msg[] = {GetId(), std::exchange(m_activeSkill, 0)};
    FrameBroadcastMsg(UI_MSG_SKILL_INTERRUPTED, msg);
}

// ---- Moments ----

void CAvChar::OnActionTrigger(CTrigger* trigger) {
    switch (trigger->GetType()) {
        case TRIGGER_TYPE_STANCE_END:
            return LeaveCombatStance();
        case TRIGGER_TYPE_ATTACK_START:
        case TRIGGER_TYPE_SKILL_START:
            return PlayAnimation(trigger->words[1] >> 16, {trigger->words[0], trigger->words[1] & 0xFFFF});
        case TRIGGER_TYPE_STRIKE:
            return OnStrike(trigger);
        case TRIGGER_TYPE_HIT:
        case TRIGGER_TYPE_RECOVERY:
            // The block is lifted even if nothing waits here, and the queue moves on with the next
            // update.
            m_animationFlags &= ~AV_ANIM_BLOCKED;
            while (ActionChar* const action = trigger->waitingActions.Head()) {
                // Sent before the effects run. A second phase sends no message, so the skill isn't
                // reported as completed again by it.
                if (action->code == AV_CHAR_ACTION_SKILL_HIT || action->code == AV_CHAR_ACTION_SKILL_EFFECT_HIT) {
                    const u32 msg[] = {GetId(), m_activeSkill};
                    FrameBroadcastMsg(UI_MSG_SKILL_COMPLETED, msg);
                }
                RunWaitingEffects(action);
            }
            return;
        case TRIGGER_TYPE_FLASH_END: {
            constexpr u32 EFFECT_FLASH = 8;
            SetState(AV_CHAR_FLASHES, false);
            return ModelRemoveEffect(GetModel(), EFFECT_FLASH);
        }
        case TRIGGER_TYPE_KNOCK_DOWN_END: {
            // If something else has begun to play since the fall, the character is no longer lying
            // and must not get up again.
            if (m_animation != CHAR_ANIMATION_FALL && m_animation != CHAR_ANIMATION_LIE) return;
            AvSequence rise;
            m_animations->Lookup(CHAR_ANIMATION_GET_UP, m_modelClass, &rise);
            // The word holds the bits of a float, the seconds that getting up is to take.
            return PlayAnimation(CHAR_ANIMATION_GET_UP, rise, std::bit_cast<f32>(trigger->words[0]));
        }
        default:
            return;
    }
}

// The body that is hit shows it a little before the damage does.
void CAvChar::OnStrike(CTrigger* trigger) {
    constexpr u32 CRITICAL = 0x1, HAS_REACTED = 0x20000;
    // Fetched before the loop, since every waiting action moves on to it. The block stays until
    // that trigger fires.
    CTrigger* const hit = EnsureTrigger(TRIGGER_TYPE_HIT);
    while (ActionChar* const action = trigger->waitingActions.Head()) {
        for (EffectChar* effect = action->effects.Head(); effect; effect = action->effects.Next(effect)) {
            if (effect->code != AV_CHAR_EFFECT_DAMAGE) continue;
            if (CAvChar* const target = ManagerFindChar(effect->agentId))
                target->ReactToHit(effect->words[4] & CRITICAL);
            // Marks the damage as already reacted to, for when it is applied at the hit. Damage
            // reported between strike and hit can still join the action, but goes without the
            // mark.
            effect->words[4] |= HAS_REACTED;
        }
        // Linking to the hit trigger takes the action off this one, which is what ends the loop.
        hit->waitingActions.Link(action);
    }
}
