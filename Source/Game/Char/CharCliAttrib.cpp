#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharInternal.h"
#include "Game/Char/CharWire.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/NetGame.h"

// Professions and attributes.

constexpr u32 ATTRIB_WORDS = sizeof(CharAttrib) / sizeof(u32);

CharSkillState* CharFindSkills(u32 agentId) {
    const CChar* const character = CharFind(agentId);
    return character ? character->skills.get() : nullptr;
}

CharSkillState& CharEnsureSkills(u32 agentId) {
    CChar& character = CharEnsure(agentId);
    if (!character.skills) character.skills = std::make_unique<CharSkillState>();
    return *character.skills;
}

// ---- Professions ----

static CharPlayerData GetProfessions(u32 agentId) {
    const CChar* const character = CharFind(agentId);
    if (character && character->skills && character->skills->hasAttribs) {
        return {character->skills->primary, character->skills->secondary, 0};
    }
    const CharPlayerData* const player = character ? CharCliPlayerGetData(character->player) : nullptr;
    return player ? *player : CharPlayerData{CHAR_PROFESSIONS, CHAR_PROFESSIONS, 0};
}

u32 CharCliAgentGetPrimaryProfession(u32 agentId) {
    return GetProfessions(agentId).primary;
}

u32 CharCliAgentGetSecondaryProfession(u32 agentId) {
    return GetProfessions(agentId).secondary;
}

u32 CharCliAgentGetProfessionBits(u32 agentId) {
    const CharSkillState* const state = CharFindSkills(agentId);
    return state ? state->professionBits : 0;
}

void CharCliSetSecondaryProfession(u32 agentId, u32 profession) {
    GcSendMessage(CharAskProfession{.agentId = agentId, .profession = profession});
}

// ---- Attributes ----

const CharAttrib* CharCliAttribEnum(u32 agentId, u32* index) {
    const CharSkillState* const state = CharFindSkills(agentId);
    while (state && *index < CHAR_ATTRIBS) {
        const u32 attrib = (*index)++;
        if (state->activeAttribs >> attrib & 1) return &state->attribs[attrib];
    }
    return nullptr;
}

const CharAttrib* CharCliAttribGet(u32 agentId, u32 attrib) {
    ASSERT(attrib < CHAR_ATTRIBS);
    static const CharSkillState s_none;
    const CharSkillState* const state = CharFindSkills(agentId);
    return &(state ? state : &s_none)->attribs[attrib];
}

static u32 GetPointsFree(const CharSkillState& state) {
    u32 points = state.pointsFree;
    for (const CharSkillState::Change& change : state.changes)
        points += static_cast<u32>(change.points);
    return points;
}

bool CharCliHasAttribs(u32 agentId) {
    const CharSkillState* const state = CharFindSkills(agentId);
    return state && state->hasAttribs;
}

u32 CharCliAttribGetPointsFree(u32 agentId) {
    const CharSkillState* const state = CharFindSkills(agentId);
    return state ? GetPointsFree(*state) : 0;
}

u32 CharCliAttribGetPointsTotal(u32 agentId) {
    ASSERT(CharCliHasAttribs(agentId));
    return CharFindSkills(agentId)->pointsTotal;
}

static void PostAttrib(u32 agentId, const CharSkillState& state, u32 attrib) {
    const UiMsgAttrib msg{agentId, &state.attribs[attrib]};
    FrameBroadcastMsg(UI_MSG_ATTRIB_CHANGED, &msg);
}

static u32 ChangeHere(u32 agentId, CharSkillState& state, u32 attrib, i32 steps, i32 points) {
    const u32 sequence = ++CharGetState().own.attribSequence;
    state.changes.Add({sequence, attrib, points});
    CharAttrib& entry = state.attribs[attrib];
    entry.base += static_cast<u32>(steps);
    entry.effective += steps;
    PostAttrib(agentId, state, attrib);
    CharPost(UI_MSG_ATTRIB_POINTS_CHANGED, agentId, GetPointsFree(state));
    return sequence;
}

static bool IsWaiting(const CharSkillState& state, u32 attrib) {
    for (const CharSkillState::Change& change : state.changes) {
        if (change.attrib == attrib) return true;
    }
    return false;
}

bool CharCliAttribIsWaiting(u32 agentId, u32 attrib) {
    const CharSkillState* const state = CharFindSkills(agentId);
    return state && IsWaiting(*state, attrib);
}

void CharCliAttribIncrease(u32 agentId, u32 attrib) {
    ASSERT(attrib < CHAR_ATTRIBS);
    CharSkillState* const state = CharFindSkills(agentId);
    if (!state || IsWaiting(*state, attrib)) return;
    const u32 cost = state->attribs[attrib].raiseCosts;
    if (!cost || cost == CHAR_ATTRIB_NO_RAISE || cost > GetPointsFree(*state)) return;
    const u32 sequence = ChangeHere(agentId, *state, attrib, 1, -static_cast<i32>(cost));
    GcSendMessage(CharAskAttribRaise{.agentId = agentId, .sequence = sequence, .attrib = attrib});
}

void CharCliAttribDecrease(u32 agentId, u32 attrib) {
    ASSERT(attrib < CHAR_ATTRIBS);
    CharSkillState* const state = CharFindSkills(agentId);
    if (!state || !state->attribs[attrib].base || IsWaiting(*state, attrib)) return;
    const i32 gives = static_cast<i32>(state->attribs[attrib].lowerGives);
    const u32 sequence = ChangeHere(agentId, *state, attrib, -1, gives);
    GcSendMessage(CharAskAttribLower{.agentId = agentId, .sequence = sequence, .attrib = attrib});
}

void CharCliAttribApply(u32 agentId, std::span<const u32> attribs, std::span<const u32> values) {
    CharAskAttribs message{.agentId = agentId};
    ASSERT(attribs.size() <= arrsize(message.attribs) && attribs.size() == values.size());
    message.attribCount = message.valueCount = static_cast<u32>(attribs.size());
    std::copy(attribs.begin(), attribs.end(), message.attribs);
    std::copy(values.begin(), values.end(), message.values);
    GcSendMessage(message);
}

// ---- What the server says ----

static bool TakeAttrib(CharSkillState& state, const u32* words) {
    const CharAttrib attrib{words[0], words[1], static_cast<i32>(words[2]), words[3], words[4]};
    if (attrib.attrib >= CHAR_ATTRIBS) return CharRefuse("attribute", attrib.attrib);
    state.attribs[attrib.attrib] = attrib;
    state.activeAttribs |= u64{1} << attrib.attrib;
    return true;
}

static void OnProfessions(const CharMsgProfessions& msg) {
    if (msg.primary == msg.secondary || msg.attribCount % ATTRIB_WORDS) {
        return (void)CharRefuse("primary profession", msg.primary);
    }
    CharSkillState& state = CharEnsureSkills(msg.agentId);
    const u32 pointsFree = GetPointsFree(state);
    state.primary = msg.primary;
    state.secondary = msg.secondary;
    state.professionBits = msg.bits;
    state.hasAttribs = true;
    state.pointsFree = msg.pointsFree;
    state.pointsTotal = msg.pointsTotal;
    state.changes.Clear();
    state.activeAttribs = 0;
    for (u32 attrib = 0; attrib < CHAR_ATTRIBS; ++attrib)
        state.attribs[attrib] = {.attrib = attrib, .raiseCosts = CHAR_ATTRIB_NO_RAISE};
    for (u32 word = 0; word < msg.attribCount; word += ATTRIB_WORDS)
        TakeAttrib(state, msg.attribs + word);
    g_charHooks.setProfessions(msg.agentId, msg.primary, msg.secondary);
    CharPost(UI_MSG_ATTRIB_RESET, msg.agentId, msg.primary, msg.secondary);
    if (msg.pointsFree != pointsFree) CharPost(UI_MSG_ATTRIB_POINTS_CHANGED, msg.agentId, msg.pointsFree);
}

static void OnAttrib(const CharMsgAttrib& msg) {
    CharSkillState* const state = CharFindSkills(msg.agentId);
    if (!state) return (void)CharRefuse("attribute of agent", msg.agentId);
    const u32 pointsFree = GetPointsFree(*state);
    for (u32 i = state->changes.Count(); i--;) {
        const i32 left = static_cast<i32>(state->changes[i].sequence - msg.sequence);
        if (msg.sequence && left <= 0) state->changes.DeleteOrdered(i);
    }
    state->pointsFree = msg.pointsFree;
    if (!IsWaiting(*state, msg.attrib[0]) && TakeAttrib(*state, msg.attrib)) {
        PostAttrib(msg.agentId, *state, msg.attrib[0]);
    }
    if (GetPointsFree(*state) != pointsFree) {
        CharPost(UI_MSG_ATTRIB_POINTS_CHANGED, msg.agentId, GetPointsFree(*state));
    }
}

static void OnAttribGone(const CharMsgAttribGone& msg) {
    CharSkillState* const state = CharFindSkills(msg.agentId);
    if (!state) return (void)CharRefuse("attribute of agent", msg.agentId);
    state->activeAttribs &= ~(u64{1} << msg.attrib);
    CharPost(UI_MSG_ATTRIB_REMOVED, msg.agentId, msg.attrib);
}

static void OnPointsFree(const CharMsgPointsFree& msg) {
    CharSkillState* const state = CharFindSkills(msg.agentId);
    if (!state) return (void)CharRefuse("points of agent", msg.agentId);
    state->pointsFree = msg.points;
    CharPost(UI_MSG_ATTRIB_POINTS_CHANGED, msg.agentId, GetPointsFree(*state));
}

static void OnPointsTotal(const CharMsgPointsTotal& msg) {
    CharSkillState* const state = CharFindSkills(msg.agentId);
    if (!state) return (void)CharRefuse("points of agent", msg.agentId);
    state->pointsTotal = msg.points;
    CharPost(UI_MSG_ATTRIB_TOTAL_CHANGED, msg.agentId, msg.points);
}

static void OnProfessionBits(const CharMsgProfessionBits& msg) {
    CharSkillState* const state = CharFindSkills(msg.agentId);
    if (!state) return (void)CharRefuse("professions of agent", msg.agentId);
    state->professionBits = msg.bits;
    CharPost(UI_MSG_PROFESSION_BITS_CHANGED, msg.agentId, msg.bits);
}

static const CMsgModule s_messages(MSG_CHANNEL_GAME,
                                   {MsgSend<CharAskProfession>(), MsgSend<CharAskAttribRaise>(),
                                    MsgSend<CharAskAttribLower>(), MsgSend<CharAskAttribs>()},
                                   {MsgReceive<OnProfessions>(), MsgReceive<OnAttrib>(), MsgReceive<OnAttribGone>(),
                                    MsgReceive<OnPointsFree>(), MsgReceive<OnPointsTotal>(),
                                    MsgReceive<OnProfessionBits>()});
