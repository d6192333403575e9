/*
 * Acts out on one character the actions queued for it, in order and timed to its animations.
 * Actions wait in m_queue until Process runs them or parks them in m_waiting, linked to a trigger
 * of the character. An attack or skill sets those triggers, and OnTrigger then releases what waits
 * on them, together with the effects linked to the actions. While AV_ANIM_BLOCKED is set, Update
 * holds the queue back; OnHit normally lifts it. Effects find their action through s_announced, so
 * they must arrive after the action they belong to and before another one replaces it.
 */
#include "View/AvCharActions.h"

#include <bit>
#include <cmath>
#include <limits>
#include <utility>

#include "Base/Log.h"
#include "Frame/FrApi.h"
#include "Game/Char/CharCli.h"
#include "Game/Item/ItemCli.h"
#include "Game/UiMsg.h"
#include "Text/ConstEffect.h"
#include "Text/ConstFile.h"
#include "Text/ConstSkill.h"
#include "View/AvChar.h"
#include "View/AvItem.h"
#include "View/AvManager.h"
#include "View/AvMap.h"
#include "View/AvProj.h"
#include "View/AvUtil.h"

namespace {

// How long actions may take, in seconds.
constexpr f32 BLOCKED_MAX = 6, LATE = 2, IN_TIME = 0.05f;

// Events of sequences.
constexpr u32 EVENT_HIT = 1, EVENT_NOCK = 19, EVENT_SECOND_HIT = 21;

constexpr f32 CRITICAL_TIME = 1.25f;  // times that of another attack

// Shared by all characters, so only the latest announcement counts. It holds a code and an id
// instead of a pointer, because the action may have run and gone by the time an effect looks for
// it.
struct {  // what the next effects belong to
    u32 code = 0;
    u32 agentId = 0;  // 0: to nothing
} s_announced;
// Also shared by all characters: the next attack or skill queued takes it, whichever character
// that is for, and resets it.
bool s_isCritical;  // the next attack or skill

f32 GetAge(const ActionChar& action) {
    return static_cast<f32>(TriggerGetClock()) - action.time;
}

// The moment for which it waits.
std::optional<ETriggerType> GetMoment(u32 code) {
    switch (code) {
        case AV_CHAR_ACTION_STRIKE:
        case AV_CHAR_ACTION_SKILL_HIT:
            return TRIGGER_TYPE_STRIKE;
        case AV_CHAR_ACTION_STRIKE_2:
        case AV_CHAR_ACTION_SKILL_PHASE_2:
            return TRIGGER_TYPE_RECOVERY;
        case AV_CHAR_ACTION_FIRE:
        case AV_CHAR_ACTION_SKILL_EFFECT_HIT:
            return TRIGGER_TYPE_HIT;
    }
    // These actions run when their turn comes. AV_CHAR_ACTION_WAIT_PROJECTILE ends up here too,
    // and its callers test for it separately.
    return {};
}

// These codes may come between an announced action and its effects without cutting the link. Other
// codes that announce nothing clear it, so that later effects don't attach to an old action.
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

// What the words of a trigger say that begins an animation.
struct Delayed {
    u32 index : 16;  // of the sequence
    u32 animation : 8;
    u32 streakClass : 8;
};
// Packs three values into one word, since the sequence id already takes the first word of the
// trigger. OnAttackStart unpacks them. Values wider than their field lose their upper bits: an
// index must stay below 65536, the others below 256.
u32 MakeDelayed(const AvSequence& sequence, u32 animation, u32 streakClass) {
    return std::bit_cast<u32>(Delayed{sequence.index, animation, streakClass});
}

}  // namespace

// ---- The queue ----

void CAvCharActions::Queue(EAvCharAction code, std::initializer_list<u32> words) {
    // The action has six words, and nothing here checks the length of the list, so callers must
    // not pass more.
    ActionChar* const action = ActionAlloc();
    action->code = code;
    action->agentId = m_char.GetId();
    std::copy(words.begin(), words.end(), action->words);
    m_queue.Link(action);
    if (GetMoment(code) || code == AV_CHAR_ACTION_WAIT_PROJECTILE)
        s_announced = {code, m_char.GetId()};
    else if (!LeavesAnnouncement(code))
        s_announced = {};
    // Word 2 of these two codes is overwritten here, so a caller's own value there is lost. Attack
    // and UseSkill read it as the critical flag.
    if (code == AV_CHAR_ACTION_ATTACK || code == AV_CHAR_ACTION_USE_SKILL)
        action->words[2] = std::exchange(s_isCritical, false);
}

void CAvCharActions::MarkCritical() {
    s_isCritical = true;
}

// Returns false and leaves the effect untouched if the announcer or its action is gone; the caller
// then has to deal with the effect itself.
bool CAvCharActions::LinkToAnnounced(EffectChar* effect) {
    const CAvChar* const announcer = ManagerFindChar(s_announced.agentId);
    if (!announcer) return false;
    // The queue is searched before the waiting actions, and both from the tail, because what is
    // still queued came later. With two strikes pending, the effect goes to the later one.
    for (const TList<ActionChar>* const queue : {&announcer->m_actions.m_queue, &announcer->m_actions.m_waiting}) {
        for (ActionChar* action = queue->Tail(); action; action = queue->Prev(action)) {
            if (action->code != s_announced.code) continue;
            effect->cause = action;
            action->effects.Link(effect);
            return true;
        }
    }
    return false;
}

void CAvCharActions::Update() {
    if (m_queue.IsEmpty()) return;
    if (m_char.TestState(AV_CHAR_DEAD)) return Release();
    if (m_char.m_animationFlags & AV_ANIM_BLOCKED) {
        // The age is that of the oldest action still queued, not of the block itself. A missing
        // hit thus holds the queue back for at most about six seconds of that action's life.
        if (GetAge(*m_queue.Head()) <= BLOCKED_MAX) return;
        LogMsg(LOG_DEBUG, "ActionChar queue congestion");
        m_char.m_animationFlags &= ~AV_ANIM_BLOCKED;
    }
    if (GetAge(*m_queue.Head()) < LATE) return Process();
    // Too much has happened: the moments come early until the queue is in time again.
    for (u32 loop = 0; loop < 100 && !m_queue.IsEmpty() && GetAge(*m_queue.Head()) >= IN_TIME; ++loop) {
        for (CTrigger* trigger = m_char.m_triggerList.Head(); trigger;) {
            const bool isAwaited = !trigger->waitingActions.IsEmpty();
            if (isAwaited) TriggerFire(trigger);
            // Firing can change the list, so the scan starts again at its head. A fired strike,
            // for example, hands its actions to the hit trigger, which is then awaited as well.
            trigger = isAwaited ? m_char.m_triggerList.Head() : m_char.m_triggerList.Next(trigger);
        }
        Process();
    }
}

void CAvCharActions::Process() {
    // The loop ends only if each branch takes the head out of the queue: the two waiting methods
    // move it to m_waiting, and RunWaitingEffects has to dispose of it.
    while (ActionChar* const action = m_queue.Head()) {
        const std::optional<ETriggerType> moment = GetMoment(action->code);
        // Actions with a moment pass even when blocked. A strike followed by a shot can therefore
        // both be parked in one call, while an attack queued behind them stays until the block is
        // lifted.
        if (m_char.m_animationFlags & AV_ANIM_BLOCKED && !moment) return;
        if (moment) {
            WaitForTrigger(action, *moment);
        } else if (action->code == AV_CHAR_ACTION_WAIT_PROJECTILE) {
            WaitForProjectile(action);
        } else {
            Run(*action);
            CAvChar::RunWaitingEffects(action);
        }
    }
}

void CAvCharActions::WaitForTrigger(ActionChar* action, ETriggerType type) {
    // The action is in two lists from here on: that of the trigger, which releases it, and
    // m_waiting, where LinkToAnnounced and Release find it.
    m_char.EnsureTrigger(type)->waitingActions.Link(action);
    m_char.EnterCombatStance();
    m_waiting.Link(action);
    // Holds back the following attacks and skills until OnHit, so that a new animation doesn't
    // begin before this blow has landed.
    m_char.m_animationFlags |= AV_ANIM_BLOCKED;
}

// Meanwhile the character goes on.
void CAvCharActions::WaitForProjectile(ActionChar* action) {
    // Launch stores the same value in word 0 of its arrival trigger, and that is how the two are
    // matched.
    const u32 target = action->words[0];
    CTrigger* landing = m_char.m_triggerList.Tail();
    while (landing && (landing->GetType() != TRIGGER_TYPE_PROJECTILE_ARRIVED || landing->words[0] != target))
        landing = m_char.m_triggerList.Prev(landing);
    // With no projectile under way to this target, a trigger without delay is made, so the effects
    // are still released.
    if (!landing) landing = m_char.AddTrigger(TRIGGER_TYPE_PROJECTILE_ARRIVED, 0, target);
    landing->waitingActions.Link(action);
    m_waiting.Link(action);
}

void CAvCharActions::Run(const ActionChar& action) {
    // What a word means depends on the code. Durations travel as the bits of an f32 and must be
    // cast back, not converted.
    const u32(&words)[6] = action.words;
    switch (action.code) {
        case AV_CHAR_ACTION_STOP_ATTACK:
            return StopAttack();
        case AV_CHAR_ACTION_ATTACK:
            return Attack(action);
        case AV_CHAR_ACTION_EMOTE:
            return m_char.Emote(words[0], words[1], words[2]);
        case AV_CHAR_ACTION_GREET:
            return m_char.Greet(words[1]);
        case AV_CHAR_ACTION_TIMED:
            return m_char.PlayTimed(words[0], std::bit_cast<f32>(words[1]));
        case AV_CHAR_ACTION_COUNTED:
            return m_char.PlayCounted(words[0], words[1]);
        case AV_CHAR_ACTION_EQUIP:
            return m_char.SetSlotItem(words[0], words[1]);
        case AV_CHAR_ACTION_PICK_UP:
            return PickUp();
        case AV_CHAR_ACTION_NPC_PARTS:
            return CpsApplyNpcComposites(m_char.m_composite, m_char.GetId());
        case AV_CHAR_ACTION_SKILL_INTERRUPT:
            return EndSkill(true);
        case AV_CHAR_ACTION_USE_SKILL:
            return UseSkill(action);
        case AV_CHAR_ACTION_SKILL_DONE:
            return EndSkill(false);
        case AV_CHAR_ACTION_NEXT_ACTIVATION:
            m_nextActivation = std::bit_cast<f32>(words[0]);
            return;
        case AV_CHAR_ACTION_START_SKILL:
            return StartSkill(action);
    }
    // Codes that wait for a moment or a projectile must not get here; Process sorts them out
    // first.
    ASSERT_SWITCH(action.code);
}

// Nothing is acted out, but nothing that was reported is lost.
void CAvCharActions::Release() {
    // The waiting actions left the queue earlier, so they go first and the effects keep their
    // order.
    for (TList<ActionChar>* const queue : {&m_waiting, &m_queue}) {
        while (ActionChar* const action = queue->Head()) {
            // Equipment and body parts change how the character looks from then on, so they are
            // applied even now. Attacks, emotes and skills are dropped, but their effects still
            // run below.
            if (action->code == AV_CHAR_ACTION_EQUIP || action->code == AV_CHAR_ACTION_NPC_PARTS) Run(*action);
            CAvChar::RunWaitingEffects(action);
        }
    }
    // A pick-up may have been dropped from the queue above, so the items are reported as picked up
    // here.
    ItemsPickedUp(m_char.GetId());
}

void CAvCharActions::Flush() {
    // Must come before the triggers are cancelled, while the waiting actions can still be run with
    // their effects.
    Release();
    m_char.EndFlash();
    while (CTrigger* const trigger = m_char.m_triggerList.Head())
        TriggerCancel(trigger);
    m_char.m_animationFlags &= ~AV_ANIM_BLOCKED;
}

void CAvCharActions::CatchUp() {
    if (m_queue.IsEmpty() && m_waiting.IsEmpty()) return;
    Release();
    // Triggers are left in place, unlike in Flush, so an animation under way goes on. A character
    // that is down stays blocked.
    if (!(m_char.m_animationFlags & AV_ANIM_DOWN)) m_char.m_animationFlags &= ~AV_ANIM_BLOCKED;
}

void CAvCharActions::PickUp() {
    if (AvCharAnimGet(m_char.m_animation).priority < AvCharAnimGet(CHAR_ANIMATION_PICK_UP).priority)
        m_char.PlayAnimationDefault(CHAR_ANIMATION_PICK_UP);
    // Read after the animation may have changed, so it belongs to the sequence now playing. An
    // event at 0.6 s in a sequence at speed 1.5 comes after 0.4 s; without an event the items are
    // picked up at once.
    const f32 time = AvSeqGetEventTime(m_char.GetModel(), m_char.m_sequence.index, EVENT_HIT);
    m_char.AddTrigger(TRIGGER_TYPE_PICK_UP, std::isfinite(time) ? time / m_char.m_sequenceSpeed : 0);
}

bool CAvCharActions::IsAboutToPickUp() const {
    for (const ActionChar* action = m_queue.Head(); action; action = m_queue.Next(action))
        if (action->code == AV_CHAR_ACTION_PICK_UP) return true;
    // Once the action has run, only its trigger shows that the pick-up is still to come.
    return m_char.FindTrigger(TRIGGER_TYPE_PICK_UP);
}

// ---- Attacks ----

CAvCharActions::Streaks CAvCharActions::GetAttackStreaks() const {
    constexpr u32 FIRST_COLORED = 6, LAST_COLORED = 15, ENCHANTED = 2;  // hand modes, and a selector
    constexpr u32 PLAIN = 1, TRAIL = 2, DARK = 9, PALE = 10, FIERY = 11, COLORS = 12;
    if (const u32 mode = m_char.m_dataVisible.GetHandMode(); mode >= FIRST_COLORED && mode <= LAST_COLORED) {
        // Mode 15 gives streak 12, and modes 6 to 14 give 13 to 21: mode 6 is 12 + 1 + 6 - 6 = 13.
        const u32 streak = mode == LAST_COLORED ? COLORS : COLORS + 1 + mode - FIRST_COLORED;
        return {streak, streak};
    }
    if (m_char.m_dataVisible.GetHandSelector() != ENCHANTED) return {PLAIN, TRAIL};
    switch (m_char.m_rightType) {
        case HELD_SWORD:
            return {PALE, TRAIL};
        case HELD_SPEAR:
            return {PALE, PALE};
        case HELD_SCYTHE:
            return {DARK, TRAIL};
        case HELD_HAMMER:
            return {FIERY, TRAIL};
    }
    return {PLAIN, TRAIL};
}

void CAvCharActions::Attack(const ActionChar& action) {
    const bool isOther = action.words[1], isCritical = action.words[2];
    // The later tests win: a critical attack overrides the other kind, which overrides the
    // alternation between the two ordinary swings.
    u32 animation = m_char.m_animationFlags & AV_ANIM_SWING ? CHAR_ANIMATION_ATTACK_BACK : CHAR_ANIMATION_ATTACK;
    if (isOther) animation = CHAR_ANIMATION_ATTACK_OTHER;
    if (isCritical) animation = CHAR_ANIMATION_ATTACK_CRITICAL;
    AvSequence sequence;
    m_char.m_animations->Lookup(animation, m_char.m_modelClass, &sequence);
    TimeAttack(animation, sequence, isCritical,
               m_char.m_attackInterval * m_char.m_attackModifier * (isCritical ? CRITICAL_TIME : 1),
               GetAttackStreaks());
    if (CAvChar* const target = ManagerFindChar(action.words[0])) target->EnterCombatStance();
}

// The blow falls at a fixed part of the attack: the sequence waits for it, or plays faster or slower.
void CAvCharActions::TimeAttack(u32 animation, const AvSequence& sequence, bool isCritical, f32 seconds,
                                Streaks streaks) {
    constexpr f32 BEFORE = 0.1f, TOLERANCE = 0.05f, AT_ONCE = 0.001f;
    f32 hit = AvSeqGetEventTime(m_char.GetModel(), sequence.index, EVENT_HIT);
    // The smallest `wanted` is 0.1, so a sequence without a usable event goes to the waiting
    // branch below and never to the division by `hit`.
    if (!std::isfinite(hit) || hit <= 0) hit = AT_ONCE;
    // A plain attack of 2 s gives a swing at 0.9 and a hit at 1.0. A very short one is held at a
    // swing of 0 and a hit at 0.1.
    const f32 swing = std::max(seconds * (isCritical ? 0.4f : 0.5f) - BEFORE, 0.0f), wanted = swing + BEFORE;
    f32 second = AvSeqGetEventTime(m_char.GetModel(), sequence.index, EVENT_SECOND_HIT);
    if (!std::isfinite(second) && isCritical) second = wanted + 0.3f * seconds;
    f32 nock = m_char.m_rightType == HELD_BOW ? AvSeqGetEventTime(m_char.GetModel(), sequence.index, EVENT_NOCK)
                                              : CAvChar::NATURAL;
    // Kept for Launch, which runs only when the shot is released at the hit.
    m_projectileStreak = streaks.projectile;
    // With a hit wanted at 1.0 and the event at 0.6, the character waits 0.4 s and then plays the
    // sequence at its own speed. With the event at 1.25, it starts now and lasts 0.8 of its
    // natural length. Later events are shifted or scaled in the same way; a time that is not
    // finite stays so and still means that there is no such event.
    if (wanted > hit + TOLERANCE) {
        m_char.PlayAnimationDefault(CHAR_ANIMATION_WAIT_TO_ATTACK);
        m_char.AddTrigger(TRIGGER_TYPE_ATTACK_START, wanted - hit, sequence.id,
                          MakeDelayed(sequence, animation, streaks.swing));
        second += wanted - hit;
        nock += wanted - hit;
    } else {
        m_char.PlayAnimation(animation, sequence,
                             AvUtilGetSeqDuration(m_char.GetModel(), sequence.index) * wanted / hit);
        m_char.StartWeaponStreaks(streaks.swing, wanted);
        second *= wanted / hit;
        nock *= wanted / hit;
    }
    m_char.AddTrigger(TRIGGER_TYPE_SWING_SOUND, swing);
    // This is 0.05 s before the hit, which gives OnStrike time to show the reaction ahead of the
    // damage.
    m_char.AddTrigger(TRIGGER_TYPE_STRIKE, swing + TOLERANCE);
    m_char.AddTrigger(TRIGGER_TYPE_HIT, wanted);
    if (std::isfinite(nock)) m_char.AddTrigger(TRIGGER_TYPE_NOCK_ARROW, nock);
    if (!std::isfinite(second)) return;
    m_char.AddTrigger(TRIGGER_TYPE_SWING_SOUND, std::max(second - TOLERANCE, 0.0f));
    m_char.AddTrigger(TRIGGER_TYPE_RECOVERY, second);
}

void CAvCharActions::Launch(const ActionChar& action) {
    constexpr f32 BODY_HEIGHT = 24, AUDIBLE_SECONDS = 0.25f;
    const u32 target = action.words[0], effect = action.words[2];
    const f32 seconds = std::bit_cast<f32>(action.words[1]);
    const Coord2f place = {std::bit_cast<f32>(action.words[3]), std::bit_cast<f32>(action.words[4])};
    Coord3f start;
    if (!AvUtilGetActionPoint(m_char.GetModel(), AV_POINT_MUZZLE, &start))
        start = m_char.GetActionPoint(AV_POINT_RIGHT_HAND);
    // Heights grow downwards, so the smaller z is the higher one. This keeps the start at least 1
    // above the ground, and the end below lies 24 above it.
    start.z = std::min(start.z, AvMapGroundPoint({start.x, start.y}, m_char.GetMapPoint().plane).z - 1);
    const Coord3f end = AvMapGroundPoint(place, action.words[5]) - Coord3f{0, 0, BODY_HEIGHT};
    // A thrown spear flies with the model of the item in slot 0, so it looks like the one in hand.
    // Other projectiles take the model of their effect.
    const bool isWeapon =
        m_char.m_rightType == HELD_SPEAR && effect == EFFECT_THROWN_SPEAR && ItemCliValidate(m_char.m_slotItems[0]);
    const u32 fileId = isWeapon ? ItemCliGetData(m_char.m_slotItems[0])->fileId : AvSpawnGetEffectFile(effect);
    if (AvProjectile* const projectile = AvProjCreate(fileId, start, end, seconds)) {
        AvProjSetStreakClass(projectile, m_projectileStreak);
        if (m_char.m_modelClass == AV_MODEL_CLASS_BOW && seconds > AUDIBLE_SECONDS)
            AvSoundSwing(seconds, start, end, m_char.IsFollowed());
    }
    // Set even if no projectile could be created, because the effects that wait for its arrival
    // still need a release.
    m_char.AddTrigger(TRIGGER_TYPE_PROJECTILE_ARRIVED, seconds, target);
}

void CAvCharActions::RemoveArrow() {
    m_char.CancelTriggers(TRIGGER_TYPE_NOCK_ARROW);  // a moment that came early may have overtaken it
    m_char.m_links.Remove(AV_LINK_ARROW, 0);
}

void CAvCharActions::StopAttack() {
    RemoveArrow();
    // Negative means that no activation time was announced, since 0 is a valid one.
    m_nextActivation = -1;
    for (const ETriggerType type : {TRIGGER_TYPE_ATTACK_START, TRIGGER_TYPE_SWING_SOUND, TRIGGER_TYPE_STRIKE,
                                    TRIGGER_TYPE_HIT, TRIGGER_TYPE_RECOVERY})
        m_char.CancelTriggers(type);
    // The range test relies on the order of the enum: the attack animations must stay between
    // these two.
    if (m_char.m_animation == CHAR_ANIMATION_WAIT_TO_ATTACK ||
        (m_char.m_animation >= CHAR_ANIMATION_ATTACK && m_char.m_animation <= CHAR_ANIMATION_ATTACK_BACK))
        m_char.PlayRest();
    m_activeSkill = m_projectileStreak = 0;
}

// ---- Skills ----

static void PostSkillStart(u32 agentId, u32 skill, f32 effectSeconds, f32 seconds) {
    const UiMsgSkillWarmup msg{agentId, skill, effectSeconds, seconds};
    FrameBroadcastMsg(UI_MSG_SKILL_STARTED, &msg);
}

// What all skills show from their beginning on; `seconds`: how long this one takes.
const SkillRow& CAvCharActions::BeginSkill(u32 skillId, f32 seconds) {
    constexpr u32 SKILL_TYPE_RITUAL = 27;
    constexpr f32 LONG_RITUAL = 1.5f;
    // Has to be set before the callers post their start message, which reads it. It stays until
    // OnHit, StopAttack or EndSkill clears it.
    m_activeSkill = skillId;
    const SkillRow& skill = ConstSkillGetData(skillId);
    for (const u32 fileId : skill.preloadModels)
        if (fileId) ModelPreload(ConstFileName(fileId));
    if (const u32 fileId = AvSpawnGetEffectFile(skill.preloadEffect)) ModelPreload(ConstFileName(fileId));
    // Only players and two kinds of NPC classes show this extra ghost; under 1.5 s it is the quick
    // one.
    if (skill.type == SKILL_TYPE_RITUAL &&
        (m_char.m_player || m_char.GetClass().flags & (CHAR_CLASS_HENCHMAN | CHAR_CLASS_PAIRED)))
        m_char.SpawnGhost(
            AvSpawnGetEffectFile(seconds < LONG_RITUAL ? EFFECT_QUICK_RITUAL : EFFECT_LONG_RITUAL));
    m_char.SpawnGhost(AvSpawnGetEffectFile(skill.ghostEffect));
    if (skill.type == SKILL_TYPE_ATTACK) m_char.SpawnGhost(AvSpawnGetEffectFile(EFFECT_ATTACK_SKILL));
    return skill;
}

void CAvCharActions::UseSkill(const ActionChar& action) {
    const bool isCritical = action.words[2];
    f32 effectSeconds = ConstSkillGetData(action.words[1]).activationTime;
    const SkillRow& skill = BeginSkill(action.words[1], effectSeconds);
    if (skill.type == SKILL_TYPE_ATTACK) {
        AvSequence sequence;
        // The first lookup that succeeds ends the chain and leaves its result in `sequence`. Only
        // if both fail is an ordinary attack used.
        if (!m_char.m_animations->LookupSkill(skill.sequences[0], m_char.m_modelClass, &sequence) &&
            !m_char.m_animations->LookupSkill(skill.sequences[1], m_char.m_modelClass, &sequence))
            m_char.m_animations->Lookup(isCritical ? CHAR_ANIMATION_ATTACK_CRITICAL : CHAR_ANIMATION_ATTACK,
                                        m_char.m_modelClass, &sequence);
        // An attack skill without a time of its own takes as long as a weapon attack. With an
        // interval of 2 s and a modifier of 1, the reported effect comes after 1 s, the same
        // moment at which TimeAttack puts the hit.
        const f32 seconds = (skill.activationTime > 0 ? skill.activationTime : m_char.m_attackInterval) *
                            m_char.m_attackModifier * (isCritical ? CRITICAL_TIME : 1);
        effectSeconds = seconds * (isCritical ? 0.4f : 0.5f);
        constexpr u32 PLAIN_TRAIL = 2;
        TimeAttack(CHAR_ANIMATION_ATTACK_SKILL, sequence, isCritical, seconds,
                   {skill.streakClass, skill.streakClass ? skill.streakClass : PLAIN_TRAIL});
        if (CAvChar* const target = ManagerFindChar(action.words[0])) target->EnterCombatStance();
    }
    PostSkillStart(m_char.GetId(), m_activeSkill, effectSeconds, skill.activationTime);
}

void CAvCharActions::StartSkill(const ActionChar& action) {
    constexpr f32 AT_ONCE = 0.1f, SHORT = 0.667f, MIDDLE = 1.5f;
    constexpr u32 SKILLFLAG_SPECIAL_CAST = 0x100;
    const bool isOnOther = action.words[0] && action.words[0] != m_char.GetId();
    // Taken out at once, so an announced time counts for one skill only. An announced 0 is used as
    // it is, not replaced by the time in the table.
    const f32 own = std::exchange(m_nextActivation, -1.0f);
    const f32 seconds = own >= 0 ? own : ConstSkillGetData(action.words[1]).activationTime;
    const SkillRow& skill = BeginSkill(action.words[1], seconds);
    // Set before the early return, so that even an instant skill gets the moment at which its
    // waiting effects are released.
    m_char.AddTrigger(TRIGGER_TYPE_HIT, seconds);
    PostSkillStart(m_char.GetId(), m_activeSkill, seconds, seconds);
    if (seconds < AT_ONCE) return;

    // Adding the bool picks the next enum value, so each animation for another target must
    // directly follow the one for oneself. A target of 0 counts as oneself.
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
    if (!m_char.m_animations->LookupSkill(skill.sequences[0], m_char.m_modelClass, &sequence) &&
        !m_char.m_animations->LookupSkill(skill.sequences[1], m_char.m_modelClass, &sequence))
        m_char.m_animations->Lookup(spell, m_char.m_modelClass, &sequence);
    const f32 event = AvSeqGetEventTime(m_char.GetModel(), sequence.index, EVENT_HIT);
    const f32 moment = std::isfinite(event) ? event : 0;
    // A skill of 2 s whose event lies at 0.8 plays the lead for 1.2 s and then the spell, so that
    // the event falls at 2 s. If the event comes at 1 s and the skill takes 0.75 s, the spell
    // starts now at 0.75 of its length.
    if (seconds - moment > AT_ONCE) {
        m_char.PlayAnimationDefault(lead);
        m_char.AddTrigger(TRIGGER_TYPE_SKILL_START, seconds - moment, sequence.id, MakeDelayed(sequence, spell, 0));
    } else {
        m_char.PlayAnimation(spell, sequence,
                             AvUtilGetSeqDuration(m_char.GetModel(), sequence.index) * seconds / moment);
    }
}

void CAvCharActions::EndSkill(bool isInterrupted) {
    if (isInterrupted) {
        // Must be read before StopAttack, which may already change the animation.
        const bool isAttack = m_char.m_animation == CHAR_ANIMATION_ATTACK_SKILL;
        const u32 skill = m_activeSkill;
        StopAttack();
        // StopAttack clears the active skill, but the message at the end has to name it.
        m_activeSkill = skill;
        if (isAttack) m_char.PlayRest();
    } else {
        AvSoundEffect(SOUND_EFFECT_SKILL_END, m_char.GetPosition(), m_char.IsFollowed());
    }
    constexpr u32 FILE_FIZZLE = 22223;
    m_char.SpawnGhost(FILE_FIZZLE);
    m_nextActivation = -1;
    m_projectileStreak = 0;
    m_char.CancelTriggers(TRIGGER_TYPE_SKILL_START);
    m_char.CancelTriggers(TRIGGER_TYPE_HIT);
    if (m_char.m_animationFlags & AV_ANIM_CASTS) m_char.PlayRest();
    const UiMsgSkillUse msg{m_char.GetId(), std::exchange(m_activeSkill, 0)};
    FrameBroadcastMsg(UI_MSG_SKILL_INTERRUPTED, &msg);
}

// ---- Moments ----

void CAvCharActions::OnTrigger(CTrigger* trigger) {
    switch (trigger->GetType()) {
        case TRIGGER_TYPE_STANCE_END:
            return m_char.LeaveCombatStance();
        case TRIGGER_TYPE_NOCK_ARROW:
            return m_char.AddLinkObject(AV_LINK_ARROW, 0, FILE_ARROW);
        case TRIGGER_TYPE_ATTACK_START:
        case TRIGGER_TYPE_SKILL_START:
            return OnAttackStart(*trigger);
        case TRIGGER_TYPE_SWING_SOUND:
            return m_char.PlaySwingSound();
        case TRIGGER_TYPE_STRIKE:
            return OnStrike(trigger);
        case TRIGGER_TYPE_RECOVERY:
            // Word 0 is the agent that OnStrike noted for the second hit.
            m_char.HitReaction(trigger->words[0], AV_HIT_NO_FLINCH, 0);
            return OnHit(trigger);
        case TRIGGER_TYPE_HIT:
            return OnHit(trigger);
        case TRIGGER_TYPE_PROJECTILE_ARRIVED:
            // The loop relies on RunWaitingEffects to take the action off the trigger.
            while (ActionChar* const action = trigger->waitingActions.Head())
                CAvChar::RunWaitingEffects(action);
            return;
        case TRIGGER_TYPE_PICK_UP:
            return ItemsPickedUp(m_char.GetId());
        case TRIGGER_TYPE_FLASH_END:
            return m_char.EndFlash();
        case TRIGGER_TYPE_KNOCK_DOWN_END: {
            // If something else is playing by now, the character is no longer on the ground and
            // must not get up again.
            if (m_char.m_animation != CHAR_ANIMATION_FALL && m_char.m_animation != CHAR_ANIMATION_LIE) return;
            AvSequence rise;
            m_char.m_animations->Lookup(CHAR_ANIMATION_GET_UP, m_char.m_modelClass, &rise);
            return m_char.PlayAnimation(CHAR_ANIMATION_GET_UP, rise, std::bit_cast<f32>(trigger->words[0]));
        }
        default:
            return;
    }
}

void CAvCharActions::OnAttackStart(const CTrigger& trigger) {
    const Delayed delayed = std::bit_cast<Delayed>(trigger.words[1]);
    if (m_char.m_animationFlags & AV_ANIM_DOWN) return;  // it has been knocked down meanwhile
    m_char.PlayAnimation(delayed.animation, {trigger.words[0], delayed.index});
    // The streak must last until the hit, so its length is the time left until that trigger is
    // due.
    if (const CTrigger* const hit = m_char.FindTrigger(TRIGGER_TYPE_HIT))
        m_char.StartWeaponStreaks(delayed.streakClass, hit->due.GetPriority() - static_cast<f32>(TriggerGetClock()));
}

// The body that is hit shows it a little before the damage does.
void CAvCharActions::OnStrike(CTrigger* trigger) {
    CTrigger* const hit = m_char.EnsureTrigger(TRIGGER_TYPE_HIT);
    while (ActionChar* const action = trigger->waitingActions.Head()) {
        // Linking moves the action from one trigger to the other, which is what ends the loop. The
        // effects themselves run only in OnHit.
        hit->waitingActions.Link(action);
        if (!m_char.TestFlags(AV_FLAG_MODEL_TESTS)) continue;
        for (EffectChar* effect = action->effects.Head(); effect; effect = action->effects.Next(effect)) {
            if (effect->code != AV_CHAR_EFFECT_DAMAGE) continue;
            u32& flags = effect->words[AV_DAMAGE_FLAGS_WORD];
            // A character that this effect fells doesn't flinch first. The flag must be set before
            // the reaction below reads it.
            if (CAvChar::IsFelledWith(*effect)) flags |= AV_HIT_NO_FLINCH;
            m_char.HitReaction(effect->agentId, flags, 0);
            // Stays on the effect until it runs, to tell that the reaction has been shown already.
            flags |= AV_HIT_HAS_REACTED;
            if (CTrigger* const recovery = m_char.FindTrigger(TRIGGER_TYPE_RECOVERY))
                recovery->words[0] = effect->agentId;
        }
    }
}

void CAvCharActions::OnHit(CTrigger* trigger) {
    // One who has been knocked down stays blocked even though the blow has landed.
    if (!(m_char.m_animationFlags & AV_ANIM_DOWN)) m_char.m_animationFlags &= ~AV_ANIM_BLOCKED;
    RemoveArrow();
    // If the hit comes before its action, the active skill and the streak are kept, so an action
    // that arrives later still finds them.
    if (trigger->waitingActions.IsEmpty()) return;
    while (ActionChar* const action = trigger->waitingActions.Head()) {
        // The shot must be launched before RunWaitingEffects, after which the action may no longer
        // be used.
        if (action->code == AV_CHAR_ACTION_FIRE) Launch(*action);
        if (action->code == AV_CHAR_ACTION_SKILL_HIT || action->code == AV_CHAR_ACTION_SKILL_EFFECT_HIT) {
            const UiMsgSkillUse msg{m_char.GetId(), m_activeSkill};
            FrameBroadcastMsg(UI_MSG_SKILL_COMPLETED, &msg);
        }
        CAvChar::RunWaitingEffects(action);
    }
    // With a second hit still to come, skill and streak are kept for the actions that wait for it.
    if (!m_char.FindTrigger(TRIGGER_TYPE_RECOVERY)) m_activeSkill = m_projectileStreak = 0;
}
