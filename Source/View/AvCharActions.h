#pragma once
#include <initializer_list>

#include "View/AvCharAnim.h"
#include "View/AvTrigger.h"

// What a character does: one thing after the other, each at its moment. An action plays an animation and sets triggers
// for its moments. Those actions that only announce what will be reported next wait for such a moment, and meanwhile no
// other action begins.

class CAvChar;

enum EAvCharAction : u32 {
    AV_CHAR_ACTION_STRIKE = 0,    // what is reported after it shows when the blow falls,
    AV_CHAR_ACTION_STRIKE_2 = 1,  // and here when the second one does
    AV_CHAR_ACTION_STOP_ATTACK = 2,
    AV_CHAR_ACTION_ATTACK = 3,  // words: target, is another swing, is critical
    AV_CHAR_ACTION_EMOTE = 5,   // words: key, flags, variant
    AV_CHAR_ACTION_GREET = 6,   // words: not read, ghost
    AV_CHAR_ACTION_TIMED = 7,
    AV_CHAR_ACTION_COUNTED = 8,
    AV_CHAR_ACTION_EQUIP = 9,             // words: slot, item or 0
    AV_CHAR_ACTION_FIRE = 11,             // words: target, seconds, effect, x, y, plane
    AV_CHAR_ACTION_WAIT_PROJECTILE = 12,  // what is reported after it shows when it lands; words: target, sound
    AV_CHAR_ACTION_PICK_UP = 13,
    AV_CHAR_ACTION_NPC_PARTS = 15,
    AV_CHAR_ACTION_SKILL_HIT = 17,
    AV_CHAR_ACTION_SKILL_PHASE_2 = 18,
    AV_CHAR_ACTION_SKILL_INTERRUPT = 19,
    AV_CHAR_ACTION_USE_SKILL = 21,  // words: target, skill, is critical
    AV_CHAR_ACTION_SKILL_EFFECT_HIT = 22,
    AV_CHAR_ACTION_SKILL_DONE = 23,
    AV_CHAR_ACTION_NEXT_ACTIVATION = 24,
    AV_CHAR_ACTION_START_SKILL = 25,  // words: target, skill
};

class CAvCharActions {
public:
    explicit CAvCharActions(CAvChar& character) : m_char(character) {}

    void Queue(EAvCharAction code, std::initializer_list<u32> words = {});
    static void MarkCritical();                       // the next attack or skill
    static bool LinkToAnnounced(EffectChar* effect);  // false: there is nothing for it to wait for
    bool IsAboutToPickUp() const;

    void Update();
    void OnTrigger(CTrigger* trigger);
    void CatchUp();  // all that waits happens at once
    void Flush();    // and no trigger is left

private:
    void Process();
    void Run(const ActionChar& action);
    void Release();
    void WaitForProjectile(ActionChar* action);
    void WaitForTrigger(ActionChar* action, ETriggerType type);

    struct Streaks {
        u32 swing, projectile;  // classes
    };
    Streaks GetAttackStreaks() const;
    void Attack(const ActionChar& action);
    void TimeAttack(u32 animation, const AvSequence& sequence, bool isCritical, f32 seconds, Streaks streaks);
    void RemoveArrow();
    void StopAttack();
    void Launch(const ActionChar& action);
    void PickUp();
    const struct SkillRow& BeginSkill(u32 skillId, f32 seconds);
    void UseSkill(const ActionChar& action);
    void StartSkill(const ActionChar& action);
    void EndSkill(bool isInterrupted);

    void OnAttackStart(const CTrigger& trigger);
    void OnStrike(CTrigger* trigger);
    void OnHit(CTrigger* trigger);

    CAvChar& m_char;
    TList<ActionChar> m_queue{&ActionChar::queueLink};
    TList<ActionChar> m_waiting{&ActionChar::queueLink};  // for a trigger
    u32 m_activeSkill = 0;
    u32 m_projectileStreak = 0;
    f32 m_nextActivation = -1;  // seconds of the next skill; below 0: its own
};
