/*
 * Keeps the skill bars, effects and upkeeps of agents in step with the server, and the counts of
 * learned skills. Setting or swapping skills changes the client's bar at once and sends the
 * request, while using a skill just marks its slot as pending until OnSkillSlot settles it. The
 * server names a slot by skill and copy, not by hot key, so its events go through FindSlot. Bars,
 * effects and upkeeps that arrive get their state from CharEnsureSkills; slot events and removals
 * pass over agents that have none.
 */
#include "Base/Time.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharInternal.h"
#include "Game/Char/CharWire.h"
#include "Game/Mission/MsCli.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/NetGame.h"

// Skill bars, learned skills, effects and upkeeps.

static const CharSlot& GetSlot(u32 agentId, u32 hotKey) {
    ASSERT(hotKey < CHAR_SKILL_HOTKEYS);
    // Static, because a reference to it is returned. It lets the getters below answer for an agent
    // without a state as for an empty slot.
    static constexpr CharSlot EMPTY{};
    const CharSkillState* const state = CharFindSkills(agentId);
    return state ? state->slots[hotKey] : EMPTY;
}

static CharSlot* FindSlot(u32 agentId, u32 skill, u32 copy) {
    CharSkillState* const state = CharFindSkills(agentId);
    // Skill 0 marks an empty slot; without this test a search for it could match one.
    if (!state || !skill) return nullptr;
    for (CharSlot& slot : state->slots) {
        if (slot.info.skill == skill && slot.info.copy == copy) return &slot;
    }
    return nullptr;
}

static void SetPending(u32 agentId, CharSlot& slot, bool isPending) {
    // Asking for the present value posts nothing, so callers needn't check first.
    if (slot.isPending == isPending) return;
    slot.isPending = isPending;
    CharPost(UI_MSG_SKILL_PENDING, agentId, slot.info.skill, slot.info.copy, isPending);
}

// ---- Skill bars ----

void CharCliSkillBarGetSkill(u32 agentId, u32 hotKey, u32* skill, u32* copy) {
    const CharSlot& slot = GetSlot(agentId, hotKey);
    *skill = slot.info.skill;
    *copy = slot.info.copy;
}

void CharCliSkillBarSetSkill(u32 agentId, u32 hotKey, u32 skill, u32 copy) {
    ASSERT(hotKey < CHAR_SKILL_HOTKEYS);
    CharSkillState* const state = CharFindSkills(agentId);
    // Neither a missing state nor a game map is reported: the call just does nothing.
    if (!state || MissionCliGetMap() == MISSION_MAP_GAME) return;
    // An unknown skill empties the slot.
    if (skill >= SKILLS) skill = 0;
    // Replaces the whole slot, so the recharge, adrenaline and pending use of the former skill
    // don't pass to the new one.
    state->slots[hotKey] = {.info = {skill, skill ? copy : 0}};
    GcSendMessage(CharAskSkillSet{.agentId = agentId, .hotKey = hotKey, .skill = skill, .copy = copy});
    CharPost(UI_MSG_SKILL_BAR_CHANGED, agentId);
}

void CharCliSkillBarSwap(u32 agentId, u32 from, u32 to) {
    ASSERT(from < CHAR_SKILL_HOTKEYS && to < CHAR_SKILL_HOTKEYS);
    CharSkillState* const state = CharFindSkills(agentId);
    if (!state) return;
    // Whole slots change places, so recharge, adrenaline and pending use move along with their
    // skill.
    std::swap(state->slots[from], state->slots[to]);
    GcSendMessage(CharAskSkillSwap{.agentId = agentId, .from = from, .to = to});
    CharPost(UI_MSG_SKILL_BAR_CHANGED, agentId);
}

void CharCliSkillBarLoad(u32 agentId, std::span<const u32> skills) {
    CharAskSkillLoad message{.agentId = agentId};
    // The list has to fill the bar exactly; a shorter one isn't padded.
    ASSERT(skills.size() == arrsize(message.skills));
    for (u32 slot = 0; slot < skills.size(); ++slot)
        message.skills[slot] = skills[slot] < SKILLS ? skills[slot] : 0;
    // The client's bar stays as it is here; it changes when the server sends the new one to
    // OnSkillBar.
    GcSendMessage(message);
}

u32 CharCliSkillBarGetAdrenaline(u32 agentId, u32 hotKey) {
    return GetSlot(agentId, hotKey).adrenaline;
}

bool CharCliSkillBarIsDisabled(u32 agentId, u32 hotKey) {
    return GetSlot(agentId, hotKey).isDisabled;
}

const CharSkillInfo* CharCliSkillBarGetInfo(u32 agentId, u32 hotKey) {
    const CharSlot& slot = GetSlot(agentId, hotKey);
    // Points into the live slot, so what it shows changes when the slot is replaced or swapped.
    return slot.isPending ? &slot.info : nullptr;
}

bool CharCliSkillBarIsActive(u32 agentId, u32 hotKey) {
    return GetSlot(agentId, hotKey).isActive;
}

u32 CharCliSkillBarGetRechargeMs(u32 agentId, u32 hotKey) {
    const CharSlot& slot = GetSlot(agentId, hotKey);
    // Has to come first, since SetRecharge leaves the end time untouched for an endless recharge.
    if (slot.isRechargeEndless) return SKILL_RECHARGE_NEVER;
    // The signed difference stays right when the millisecond clock wraps: an end at 100 seen at
    // 0xFFFFFF9C leaves 200. An end at 1000 seen at 1200 gives -200, which counts as ready.
    const i32 left = static_cast<i32>(slot.rechargeEndMs - TimeGetMs());
    return slot.isRecharging && left > 0 ? static_cast<u32>(left) : 0;
}

// ---- Using skills ----

u32 CharCliUseSkill(u32 agentId, u32 hotKey, u32 targetAgent, u32 callout) {
    ASSERT(hotKey < CHAR_SKILL_HOTKEYS);
    const u32 map = MissionCliGetMap();
    if (map != MISSION_MAP_GAME) return map;
    CharSkillState* const state = CharFindSkills(agentId);
    // The state is tested before its slot is read; an empty slot and a dead agent give the same
    // answer.
    if (!state || !state->slots[hotKey].info.skill || CharIsDead(agentId)) return CHAR_USE_SKILL_CANNOT_ACT;
    CharSlot& slot = state->slots[hotKey];
    const u32 chapters = CharCliIsPvpCharacter() ? MissionCliGetPvpChapterMask() : MissionCliGetPvmChapterMask();
    const u32 chapter = ConstSkillGetData(slot.info.skill).chapter;
    // Chapter 0 needs no permission. Otherwise the bit with the chapter's number must be set: mask
    // 6 allows chapters 1 and 2 but not 3.
    if (chapter && !(chapters >> chapter & 1)) return CHAR_USE_SKILL_CHAPTER;
    GcSendMessage(CharAskSkillUse{.agentId = agentId, .hotKey = hotKey, .target = targetAgent, .callout = callout});
    // Stays until the server cancels or refuses the use, or reports the skill as instant, active
    // or recharging.
    SetPending(agentId, slot, true);
    // A hero's skill leaves the controlled character alone.
    if (CharControlled* const controlled = CharGetControlled(); controlled && controlled->agentId == agentId)
        CharLetServerLead(*controlled);
    return CHAR_USE_SKILL_SENT;
}

bool CharCliSkillCanTarget(u32 targetType, u32 agentId) {
    const CChar* const character = CharFind(agentId);
    // Something without a character, or with class 0, is no target for any type.
    if (!character || !character->classId) return false;
    const u32 allegiance = CharCliAgentGetAllegiance(agentId);
    const bool isDead = CharIsDead(agentId);
    // The agent's own allegiance counts as friendly, which is why SKILL_TARGET_OTHER_FRIEND has to
    // exclude the controlled agent by itself.
    const bool isFriend =
        allegiance == CHAR_ALLEGIANCE_OWN || allegiance == CHAR_ALLEGIANCE_FRIEND || allegiance == CHAR_ALLEGIANCE_ALLY;
    switch (targetType) {
        case SKILL_TARGET_FOE:
            // Neutral agents count as foes here.
            return !isDead && (allegiance == CHAR_ALLEGIANCE_NEUTRAL || allegiance == CHAR_ALLEGIANCE_ENEMY);
        case SKILL_TARGET_FRIEND:
            return !isDead && isFriend;
        case SKILL_TARGET_OTHER_FRIEND:
            return !isDead && isFriend && agentId != CharCliAgentGetControlled();
        case SKILL_TARGET_DEAD_FRIEND:
            // The one type that accepts the dead; the others want a living target.
            return isDead && isFriend;
        case SKILL_TARGET_ANY:
            return !isDead;
    }
    return false;
}

// ---- Learned skills ----

u32 CharCliIsSkillLearned(u32 skill) {
    const TArray<u32>& counts = CharGetState().own.learnedCounts;
    // Until the server has sent something about learned skills the table may be empty, and each
    // skill then counts as not learned.
    return skill < counts.Count() ? counts[skill] : 0;
}

bool CharCliSkillEnumOwned(u32* index, u32* skill, u32* count) {
    const TArray<u32>& counts = CharGetState().own.learnedCounts;
    // Start with index 0 and pass the same variable on. Counts of 0, 0, 2, 0, 1 give skill 2 with
    // two copies, then skill 4 with one, then false. The outputs are also written for skipped
    // skills, so they mean nothing after false.
    while (*index < counts.Count()) {
        *skill = (*index)++;
        *count = counts[*skill];
        if (*count) return true;
    }
    return false;
}

void CharCliSendSkillCapture(u32 skill) {
    if (CharGetUnlocked()) GcSendMessage(CharAskCapture{.skill = skill});
}

void CharCliSendSkillCaptureCancel() {
    if (CharGetUnlocked()) GcSendMessage(CharAskCaptureCancel{});
}

void CharCliSendSkillPlace(i32 slot) {
    if (CharGetUnlocked()) GcSendMessage(CharAskSkillPlace{.slot = slot});
}

// ---- Effects ----

const CharEffect* CharCliEnumEffects(u32 agentId, u32* index) {
    const CharSkillState* const state = CharFindSkills(agentId);
    // The index moves on with each effect and null ends the walk. The state keeps ownership, so
    // the pointer is good until the effect is removed; a removal during the walk shifts the later
    // ones down by one.
    return state && *index < state->effects.size() ? state->effects[(*index)++].get() : nullptr;
}

const CharUpkeep* CharCliEnumUpkeeps(u32 agentId, u32* index) {
    const CharSkillState* const state = CharFindSkills(agentId);
    return state && *index < state->upkeeps.size() ? state->upkeeps[(*index)++].get() : nullptr;
}

void CharCliDropUpkeep(u32 buffId) {
    if (CharGetLiving()) GcSendMessage(CharAskUpkeepDrop{.buffId = buffId});
}

// ---- What the server says of skill bars ----

static void OnSkillBar(const CharMsgSkillBar& msg) {
    // Built aside because FindSlot still reads the old bar. If 10, 20 became 20, 10 in place, the
    // first write would wipe out the slot of 10 before it was looked up.
    CharSlot slots[CHAR_SKILL_HOTKEYS] = {};
    for (u32 hotKey = 0; hotKey < CHAR_SKILL_HOTKEYS; ++hotKey) {
        const u32 skill = msg.skills[hotKey];
        const CharSlot* const old = FindSlot(msg.agentId, skill, msg.copies[hotKey]);
        // A skill that stays on the bar keeps its recharge and other state, even at another hot
        // key; a new one starts fresh.
        slots[hotKey] = old ? *old : CharSlot{.info = {skill, skill ? msg.copies[hotKey] : 0}};
    }
    std::copy(std::begin(slots), std::end(slots), CharEnsureSkills(msg.agentId).slots);
    CharPost(UI_MSG_SKILL_BAR_CHANGED, msg.agentId);
}

static void SetActive(u32 agentId, CharSlot& slot, bool isActive) {
    if (slot.isActive == isActive) return;
    slot.isActive = isActive;
    CharPost(UI_MSG_SKILL_ACTIVE, agentId, slot.info.skill, slot.info.copy, isActive);
}

static void SetRecharge(u32 agentId, CharSlot& slot, f32 secondsLeft, f32 secondsTotal) {
    // So long a time means never. The limit is the constant in milliseconds brought down to
    // seconds.
    slot.isRechargeEndless = secondsLeft >= static_cast<f32>(SKILL_RECHARGE_NEVER / 1000);
    slot.isRecharging = secondsLeft > 0;
    // An endless time would be too large for the conversion to milliseconds; a negative one is
    // raised to 0 for the same conversion.
    if (!slot.isRechargeEndless)
        slot.rechargeEndMs = TimeGetMs() + static_cast<u32>(std::max(secondsLeft, 0.0f) * 1000);
    const UiMsgSkillRecharge msg{agentId, slot.info.skill, slot.info.copy, secondsLeft, secondsTotal};
    FrameBroadcastMsg(UI_MSG_SKILL_RECHARGE, &msg);
}

static void OnSkillSlot(const CharMsgSkillSlot& msg) {
    CharSkillState* const state = CharFindSkills(msg.agentId);
    CharSlot* const slot = FindSlot(msg.agentId, msg.skill, msg.copy);
    // Without a skill the value is for the whole bar. This has to precede the test for a missing
    // slot, because FindSlot finds nothing for skill 0.
    if (msg.event == CHAR_SLOT_ADRENALINE && state && !msg.skill) {
        for (CharSlot& each : state->slots)
            each.adrenaline = msg.value;
        return CharPost(UI_MSG_ADRENALINE_UPDATED, msg.agentId);
    }
    if (!slot) return;  // it has left the bar meanwhile
    switch (msg.event) {
        case CHAR_SLOT_CANCELED:
            SetPending(msg.agentId, *slot, false);
            SetActive(msg.agentId, *slot, false);
            return CharPost(UI_MSG_SKILL_CANCELED, msg.agentId, msg.skill);
        case CHAR_SLOT_INSTANT:
            SetPending(msg.agentId, *slot, false);
            return CharPost(UI_MSG_SKILL_INSTANT, msg.agentId, msg.skill);
        case CHAR_SLOT_ADRENALINE: {
            slot->adrenaline = msg.value;
            CharPost(UI_MSG_ADRENALINE_UPDATED, msg.agentId);
            const UiMsgAdrenaline gained{msg.agentId, msg.secondsLeft};
            if (msg.secondsLeft > 0) FrameBroadcastMsg(UI_MSG_ADRENALINE_GAINED, &gained);
            return;
        }
        case CHAR_SLOT_DISABLED: {
            slot->isDisabled = msg.value;
            // The message wants the hot key, which is the slot's position in the bar. The state
            // can't be null here, as FindSlot took the slot from it.
            const auto hotKey = static_cast<u32>(slot - state->slots);
            return CharPost(UI_MSG_SKILL_SLOT_DISABLED, msg.agentId, hotKey, slot->isDisabled);
        }
        case CHAR_SLOT_REFUSED:
            return SetPending(msg.agentId, *slot, false);
        case CHAR_SLOT_ACTIVE:
            SetPending(msg.agentId, *slot, false);
            // Only one skill of a bar is active at a time: the others are switched off first, each
            // with its own message if it was on.
            if (msg.value) {
                for (CharSlot& each : state->slots) {
                    if (&each != slot) SetActive(msg.agentId, each, false);
                }
            }
            return SetActive(msg.agentId, *slot, msg.value);
        case CHAR_SLOT_RECHARGE:
            // A starting recharge also answers the request to use the skill.
            SetPending(msg.agentId, *slot, false);
            return SetRecharge(msg.agentId, *slot, msg.secondsLeft, msg.secondsTotal);
    }
}

// ---- What it says of learned skills ----

static TArray<u32>& GetLearnedCounts() {
    TArray<u32>& counts = CharGetState().own.learnedCounts;
    // Gives each skill below SKILLS an entry. OnSkillLearned relies on earlier counts surviving
    // this call, while OnSkills clears them itself.
    counts.SetCountZeroed(SKILLS);
    return counts;
}

static void OnSkills(const CharMsgSkills& msg) {
    TArray<u32>& counts = GetLearnedCounts();
    counts.Zero(0, SKILLS);
    for (u32 i = 0; i < msg.skillCount; ++i) {
        // A skill is listed once for each copy, and 0 is skipped: 5, 0, 5, 9 counts two of skill 5
        // and one of 9.
        if (msg.skills[i]) ++counts[msg.skills[i]];
    }
    FrameBroadcastMsg(UI_MSG_SKILLS_LEARNED_SET);
}

static void OnSkillLearned(const CharMsgSkillLearned& msg) {
    u32& count = GetLearnedCounts()[msg.skill];
    const u32 old = count;
    // The message carries the new total, not a difference. From 1 to 2 is announced as learned,
    // from 1 to 0 as forgotten, and from 2 to 1 not at all.
    count = msg.copies;
    if (count > old) FrameBroadcastMsg(UI_MSG_SKILL_LEARNED, msg.skill);
    if (!count && old) FrameBroadcastMsg(UI_MSG_SKILL_FORGOTTEN, msg.skill);
}

static void OnSkillPlace(const CharMsgSkillPlace& msg) {
    if (!CharFindSkills(msg.agentId)) return (void)CharRefuse("skill for agent", msg.agentId);
    // The last value tells the UI whether the skill was learned before.
    CharPost(UI_MSG_SKILL_PLACE_OPEN, msg.skill, msg.agentId, CharCliIsSkillLearned(msg.skill) != 0);
}

static void OnSkillCapture(const CharMsgSkillCapture& msg) {
    // No bosses means that the capture is over.
    if (!msg.bossCount) return FrameBroadcastMsg(UI_MSG_SKILL_CAPTURE_END);
    const UiMsgSkillCapture capture{msg.bossCount, msg.bosses, msg.skillCount, msg.skills};
    FrameBroadcastMsg(UI_MSG_SKILL_CAPTURE_OPEN, &capture);
}

static void OnSealedDeck(const CharMsgSealedDeck& msg) {
    FrameBroadcastMsg(UI_MSG_SEALED_DECK, msg.seed);
}

// ---- What it says of effects ----

static void OnEffect(const CharMsgEffect& msg) {
    // The message gives a duration but no start, so the time of arrival is kept with it.
    const CharEffect effect{msg.skill, msg.levelKey, msg.effectId, msg.source, msg.seconds, TimeGetMs()};
    auto& effects = CharEnsureSkills(msg.agentId).effects;
    // A known effect is overwritten where it is, so pointers handed out earlier stay valid and
    // show the new values.
    for (const auto& known : effects) {
        if (known->effectId != msg.effectId) continue;
        *known = effect;
        const UiMsgEffectRenewed renewed{msg.effectId, msg.source, msg.seconds, msg.levelKey};
        return FrameBroadcastMsg(UI_MSG_EFFECT_RENEWED, &renewed);
    }
    // Each effect has its own allocation, so its address holds when the vector grows; the
    // broadcast below and CharCliEnumEffects hand that address out.
    effects.push_back(std::make_unique<CharEffect>(effect));
    const UiMsgEffect added{msg.agentId, effects.back().get()};
    FrameBroadcastMsg(UI_MSG_EFFECT_ADDED, &added);
}

static void OnEffectGone(const CharMsgEffectGone& msg) {
    CharSkillState* const state = CharFindSkills(msg.agentId);
    if (!state) return;
    for (auto it = state->effects.begin(); it != state->effects.end(); ++it) {
        if ((*it)->effectId != msg.effectId) continue;
        // Taking ownership keeps the effect alive through the broadcast, although the list no
        // longer holds it by then.
        const std::unique_ptr<CharEffect> effect = std::move(*it);
        state->effects.erase(it);
        return FrameBroadcastMsg(UI_MSG_EFFECT_REMOVED, effect.get());
    }
}

static void OnUpkeep(const CharMsgUpkeep& msg) {
    auto& upkeeps = CharEnsureSkills(msg.agentId).upkeeps;
    for (const auto& known : upkeeps) {
        // A repeated upkeep is ignored, whereas a repeated effect is renewed.
        if (known->buffId == msg.buffId) return;
    }
    upkeeps.push_back(std::make_unique<CharUpkeep>(CharUpkeep{msg.skill, msg.word, msg.buffId, msg.target}));
    const UiMsgUpkeep added{msg.agentId, upkeeps.back().get()};
    FrameBroadcastMsg(UI_MSG_UPKEEP_ADDED, &added);
}

static void OnUpkeepGone(const CharMsgUpkeepGone& msg) {
    CharSkillState* const state = CharFindSkills(msg.agentId);
    if (!state) return;
    // The upkeep is already destroyed when the message goes out, so that carries its id and no
    // pointer. An unknown id posts nothing.
    const auto erased = std::erase_if(state->upkeeps, [&](const auto& upkeep) { return upkeep->buffId == msg.buffId; });
    if (erased) CharPost(UI_MSG_UPKEEP_REMOVED, msg.agentId, msg.buffId);
}

// Ties this file's requests and handlers to the game channel. Being static, it doesn't clash with
// tables of the same name elsewhere.
static const CMsgModule s_messages(MSG_CHANNEL_GAME,
                                   {MsgSend<CharAskSkillSet>(), MsgSend<CharAskSkillSwap>(),
                                    MsgSend<CharAskSkillLoad>(), MsgSend<CharAskSkillUse>(), MsgSend<CharAskCapture>(),
                                    MsgSend<CharAskCaptureCancel>(), MsgSend<CharAskSkillPlace>(),
                                    MsgSend<CharAskUpkeepDrop>()},
                                   {MsgReceive<OnSkillBar>(), MsgReceive<OnSkillSlot>(), MsgReceive<OnSkills>(),
                                    MsgReceive<OnSkillLearned>(), MsgReceive<OnSkillPlace>(),
                                    MsgReceive<OnSkillCapture>(), MsgReceive<OnSealedDeck>(), MsgReceive<OnEffect>(),
                                    MsgReceive<OnEffectGone>(), MsgReceive<OnUpkeep>(), MsgReceive<OnUpkeepGone>()});
