#include "Realm/Accounts.h"
#include "Realm/Game/Builds.h"

#include <algorithm>
#include <numeric>

#include "Game/Account/AccountWire.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharConst.h"
#include "Realm/Game/Looks.h"

namespace {

constexpr u32 ATTRIB_COSTS[MAX_ATTRIB] = {1, 2, 3, 4, 5, 6, 7, 9, 11, 13, 16, 20};  // of each next level
constexpr u32 POINTS_PER_LEVEL = 5;
constexpr u32 ALL_PROFESSIONS = (1u << CHAR_PROFESSIONS) - 2;

bool HasAttrib(const Build& build, u32 attrib) {
    if (attrib >= CHAR_ATTRIBS) return false;
    const AttribRow& row = ConstAttribGetData(attrib);
    return row.profession == build.primary || (row.profession == build.secondary && !row.isPrimary);
}

u32 GetPointsSpent(const Build& build) {
    u32 points = 0;
    for (const u32 level : build.attribs)
        points = std::accumulate(ATTRIB_COSTS, ATTRIB_COSTS + level, points);
    return points;
}

u32 GetPointsTotal(const Agent& agent) {
    return POINTS_PER_LEVEL * agent.level;
}

u32 GetPointsFree(const Agent& agent) {
    return GetPointsTotal(agent) - std::min(GetPointsTotal(agent), GetPointsSpent(*agent.build));
}

// As CharAttrib has it; answers the place behind.
u32* WriteAttrib(const Build& build, u32 attrib, u32* words) {
    const u32 level = build.attribs[attrib];
    const u32 record[] = {attrib, level, level, level ? ATTRIB_COSTS[level - 1] : 0,
                          level < MAX_ATTRIB ? ATTRIB_COSTS[level] : CHAR_ATTRIB_NO_RAISE};
    return std::ranges::copy(record, words).out;
}

void TellProfessions(CGameSession& session, const Agent& agent) {
    const Build& build = *agent.build;
    CharMsgProfessions professions{.agentId = agent.id,
                                   .primary = build.primary,
                                   .secondary = build.secondary,
                                   .bits = ALL_PROFESSIONS,
                                   .pointsFree = GetPointsFree(agent),
                                   .pointsTotal = GetPointsTotal(agent)};
    u32* words = professions.attribs;
    for (u32 attrib = 0; attrib < CHAR_ATTRIBS; ++attrib)
        if (HasAttrib(build, attrib)) words = WriteAttrib(build, attrib, words);
    professions.attribCount = static_cast<u32>(words - professions.attribs);
    session.Say(professions);
}

void TellBar(CGameSession& session, const Agent& agent) {
    CharMsgSkillBar bar{.agentId = agent.id, .skillCount = CHAR_SKILL_HOTKEYS, .copyCount = CHAR_SKILL_HOTKEYS};
    std::ranges::copy(agent.build->bar, bar.skills);
    session.Say(bar);
}

void TellStats(Player& player) {
    const Sheet& sheet = player.sheet;
    CharMsgStats stats{.statCount = CHAR_STATS};
    stats.stats[CHAR_STAT_EXPERIENCE] = sheet.experience;
    stats.stats[CHAR_STAT_LEVEL] = stats.stats[CHAR_STAT_SKILL_POINTS_TOTAL] = sheet.GetLevel();
    stats.stats[CHAR_STAT_SKILL_POINTS] = sheet.GetLevel() - sheet.skillsBought;
    player.session->Say(stats);
}

}  // namespace

void BuildFillVitals(Agent& agent) {
    constexpr u32 HEALTH = 80, HEALTH_PER_LEVEL = 20, ENERGY = 25, ENERGY_PER_POINT = 2;
    const u32 own = agent.person ? agent.person->health : 0;
    u32 energy = ENERGY;
    for (u32 attrib = 0; attrib < CHAR_ATTRIBS; ++attrib)
        if (ConstAttribGetData(attrib).isPrimary) energy += ENERGY_PER_POINT * agent.build->attribs[attrib];
    Vital(&vitals)[VITALS] = agent.vitals;
    vitals[VITAL_HEALTH].value = vitals[VITAL_HEALTH].most =
        static_cast<f32>(own ? own : HEALTH + HEALTH_PER_LEVEL * agent.level);
    vitals[VITAL_ENERGY].value = vitals[VITAL_ENERGY].most = static_cast<f32>(energy);
}

void BuildTell(CGameSession& session, const Agent& agent) {
    TellProfessions(session, agent);
    TellBar(session, agent);
}

void BuildTellProgress(Player& player) {
    CharMsgSkills skills;
    AccountMsgSkills unlocked;
    unlocked.wordCount = arrsize(unlocked.words);
    for (const u32 skill : player.sheet.skills) {
        skills.skills[skills.skillCount++] = skill;
        unlocked.words[skill / 32] |= 1u << skill % 32;
    }
    for (u32 skill = 1; skill < SKILLS && player.account->holdings.Count(FEATURE_CORE_SKILLS); ++skill)
        if (const SkillRow& row = ConstSkillGetData(skill); row.isPlayable && !row.chapter)
            unlocked.words[skill / 32] |= 1u << skill % 32;
    player.session->Say(unlocked);
    player.session->Say(skills);
    TellStats(player);
}
