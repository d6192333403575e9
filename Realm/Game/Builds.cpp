#include "Realm/Game/Builds.h"

#include <algorithm>
#include <map>
#include <numeric>

#include "Game/Account/AccountWire.h"
#include "Game/Char/CharAskWire.h"
#include "Realm/Game/Companions.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Members.h"
#include "Realm/Game/Skills.h"
#include "Realm/Game/Unlocks.h"
#include "Realm/Realm.h"

namespace {

constexpr u32 ATTRIB_COSTS[MAX_ATTRIB] = {1, 2, 3, 4, 5, 6, 7, 9, 11, 13, 16, 20};  // of each next level
constexpr u32 POINTS_PER_LEVEL = 5;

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

u32 GetSecondProfessions() {  // those that bring something, as bits
    u32 professions = 0;
    for (u32 attrib = 0; attrib < CHAR_ATTRIBS; ++attrib)
        if (const AttribRow& row = ConstAttribGetData(attrib); !row.isPrimary) professions |= 1u << row.profession;
    return professions & ((1u << CHAR_PROFESSIONS) - 2);
}

void TellProfessions(CGameSession& session, const Agent& agent) {
    const Build& build = *agent.build;
    CharMsgProfessions professions{.agentId = agent.id,
                                   .primary = build.primary,
                                   .secondary = build.secondary,
                                   .bits = GetSecondProfessions(),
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
    for (const u32 skill : agent.build->bar)
        if (SkillIsSpared(agent, skill))
            session.Say(
                CharMsgSkillSlot{.agentId = agent.id, .event = CHAR_SLOT_DISABLED, .skill = skill, .value = true});
}

const CNote s_accountName(u"AccountName"), s_favour(u"FavourEarned");

u32 GetFavourEarned(const Player& player) {
    return s_favour.Get(player.sheet.notes, player.sheet.favour);
}

void Refill(Agent& agent, bool heals = true) {
    Vital before[VITALS];
    std::ranges::copy(agent.vitals, before);
    FightFillVitals(agent);
    for (u32 vital = 0; vital < VITALS; ++vital) {
        if (!heals) agent.vitals[vital].value = std::min(before[vital].value, agent.vitals[vital].most);
        FightTellVital(agent, vital);
    }
}

// What a skill still waits for goes with it to its new place.
void Rearrange(Agent& agent, const u32 (&bar)[CHAR_SKILL_HOTKEYS]) {
    if (std::ranges::equal(bar, agent.build->bar)) return;
    SkillBreakOff(agent);
    SkillSlot slots[CHAR_SKILL_HOTKEYS];
    for (u32 slot = 0; slot < CHAR_SKILL_HOTKEYS; ++slot) {
        const auto before = std::ranges::find(agent.build->bar, bar[slot]);
        if (bar[slot] && before != std::end(agent.build->bar)) slots[slot] = agent.slots[before - agent.build->bar];
    }
    std::ranges::copy(slots, agent.slots);
}

// ---- What players change, for themselves and their heroes ----

// Hands the build to `change`, where it may be changed: in outposts, or everywhere. That answers the text of a fault,
// or 0.
template <class Change>
void Edit(Player& player, u32 agentId, const Change& change, bool isForEverywhere = false) {
    Agent* const agent = MemberFindOwn(player, agentId);
    if (!agent) return Refuse(player, TEXT_BAD_TARGET);
    Build& build = agent->player ? player.sheet.build : player.sheet.heroBuilds[agent->person->hero];
    Build changed = build;
    const bool isOutpost = player.zone->map.isOutpost;
    const u32 fault = isOutpost || isForEverywhere ? change(changed) : TEXT_ONLY_IN_OUTPOSTS;
    if (fault || GetPointsSpent(changed) > std::max(GetPointsTotal(*agent), GetPointsSpent(build))) {
        Refuse(player, fault ? fault : TEXT_NO_POINTS);
    } else {
        Rearrange(*agent, changed.bar);
        build = changed;
        Refill(*agent, isOutpost);
    }
}

void Step(Player& player, u32 agentId, u32 sequence, u32 attrib, i32 by) {
    const auto step = [&](Build& build) -> u32 {
        if (!HasAttrib(build, attrib) || build.attribs[attrib] == (by > 0 ? MAX_ATTRIB : 0)) return TEXT_NO_POINTS;
        build.attribs[attrib] = static_cast<u8>(build.attribs[attrib] + by);
        return 0;
    };
    Edit(player, agentId, step, by > 0);  // who gains a level uses its points at once
    const Agent* const agent = MemberFindOwn(player, agentId);
    if (!agent || !HasAttrib(*agent->build, attrib)) return;
    CharMsgAttrib answer{.agentId = agentId, .sequence = sequence, .pointsFree = GetPointsFree(*agent)};
    WriteAttrib(*agent->build, attrib, answer.attrib);
    player.session->Say(answer);
}

void OnRaise(Player& player, const CharAskAttribRaise& wish) {
    Step(player, wish.agentId, wish.sequence, wish.attrib, 1);
}

void OnLower(Player& player, const CharAskAttribLower& wish) {
    Step(player, wish.agentId, wish.sequence, wish.attrib, -1);
}

void OnAttribs(Player& player, const CharAskAttribs& wish) {
    const Agent* const agent = MemberFindOwn(player, wish.agentId);
    Edit(player, wish.agentId, [&](Build& build) -> u32 {
        const u32 most = std::max(GetPointsTotal(*agent), GetPointsSpent(build));
        std::ranges::fill(build.attribs, 0);
        for (u32 i = 0; i < wish.attribCount; ++i) {
            if (!HasAttrib(build, wish.attribs[i]) || wish.values[i] > MAX_ATTRIB) return TEXT_NO_POINTS;
            build.attribs[wish.attribs[i]] = static_cast<u8>(wish.values[i]);
        }
        while (GetPointsSpent(build) > most)  // it may be a build of somebody who has come further
            --*std::ranges::max_element(build.attribs);
        return 0;
    });
    if (agent) TellProfessions(*player.session, *agent);
}

// Of agents, by the second profession: whoever only looks at another one finds his bar and his attributes again.
const TState<std::map<u32, Build>> s_buildsLeft;

void OnProfession(Player& player, const CharAskProfession& wish) {
    Edit(player, wish.agentId, [&](Build& build) -> u32 {
        if (wish.profession == build.primary) return TEXT_NOT_NOW;
        std::map<u32, Build>& left = s_buildsLeft[*MemberFindOwn(player, wish.agentId)];
        left[build.secondary] = build;
        if (const auto found = left.find(wish.profession); found != left.end()) {
            build = found->second;
            return 0;
        }
        build.secondary = wish.profession;
        for (u32 attrib = 0; attrib < CHAR_ATTRIBS; ++attrib)
            if (!HasAttrib(build, attrib)) build.attribs[attrib] = 0;
        std::ranges::replace_if(
            build.bar, [&](u32 skill) { return !BuildCanUse(build, skill); }, 0);
        return 0;
    });
    if (const Agent* const agent = MemberFindOwn(player, wish.agentId)) BuildTell(*player.session, *agent);
    CompanionsTellRoster(player);
}

template <class Change>
void EditBar(Player& player, u32 agentId, const Change& change, bool isForEverywhere = false) {
    Edit(player, agentId, change, isForEverywhere);
    if (const Agent* const agent = MemberFindOwn(player, agentId)) TellBar(*player.session, *agent);
}

// The realm gives nobody a second copy of a skill.
u32 PutOnBar(Player& player, u32 agentId, Build& build, u32 slot, u32 skill) {
    const bool shares = player.zone->Find(agentId)->person || !player.sheet.chapter;
    const bool isKnown = player.sheet.skills.contains(skill) || (shares && BuildIsUnlocked(player, skill));
    constexpr u32 TEXT_OTHER_CALLING = 62361;
    if (slot >= CHAR_SKILL_HOTKEYS || (skill && !isKnown)) return TEXT_SKILL_UNKNOWN;
    if (skill && !BuildCanUse(build, skill)) return TEXT_OTHER_CALLING;
    const u32 conflicts = skill ? ConstSkillGetBarConflicts(skill, slot, build.bar) : 0;
    for (u32 other = 0; other < CHAR_SKILL_HOTKEYS; ++other)
        if (conflicts >> other & 1 || build.bar[other] == skill) build.bar[other] = 0;
    build.bar[slot] = skill;
    return 0;
}

void OnSkillSet(Player& player, const CharAskSkillSet& wish) {
    EditBar(player, wish.agentId,
            [&](Build& build) { return PutOnBar(player, wish.agentId, build, wish.hotKey, wish.skill); });
}

void OnSkillSwap(Player& player, const CharAskSkillSwap& wish) {
    EditBar(player, wish.agentId, [&](Build& build) -> u32 {
        std::swap(build.bar[wish.from], build.bar[wish.to]);
        return 0;
    });
}

// Slots of skills that he doesn't have stay empty.
void OnSkillLoad(Player& player, const CharAskSkillLoad& wish) {
    EditBar(player, wish.agentId, [&](Build& build) -> u32 {
        std::ranges::fill(build.bar, 0);
        for (u32 slot = 0; slot < CHAR_SKILL_HOTKEYS; ++slot)
            PutOnBar(player, wish.agentId, build, slot, wish.skills[slot]);
        return 0;
    });
}

void OnSkillPlace(Player& player, const CharAskSkillPlace& wish) {
    const u32 skill = std::exchange(player.newSkill, 0), agentId = player.agent->id;
    if (wish.slot < 0) return;  // not now
    if (!skill) return Refuse(player, TEXT_NOT_NOW);
    const auto put = [&](Build& build) { return PutOnBar(player, agentId, build, static_cast<u32>(wish.slot), skill); };
    EditBar(player, agentId, put, true);  // he is asked only where he may do it
}

void Fall(Agent& fallen, Agent&) {
    constexpr u32 EXPERIENCE_PER_LEVEL = 25;
    for (Player* const player : FightGetVictors(fallen))
        BuildGainExperience(*player, EXPERIENCE_PER_LEVEL * fallen.level);
}

const CGameModule s_module({GameReceive<OnSkillPlace>(), GameReceive<OnRaise>(), GameReceive<OnLower>(),
                            GameReceive<OnAttribs>(), GameReceive<OnProfession>(), GameReceive<OnSkillSet>(),
                            GameReceive<OnSkillSwap>(), GameReceive<OnSkillLoad>()},
                           {.fall = Fall});

}  // namespace

void BuildTell(CGameSession& session, const Agent& agent) {
    TellProfessions(session, agent);
    TellBar(session, agent);
}

bool BuildIsUnlocked(const Player& player, u32 skill) {
    return skill < SKILLS && (UnlocksHasSkill(player, skill) || UnlocksHasHeroWith(player, skill));
}

void BuildTellUnlocked(const Player& player) {
    AccountMsgSkills unlocked;
    unlocked.wordCount = arrsize(unlocked.words);
    for (u32 skill = 1; skill < SKILLS; ++skill)
        if (BuildIsUnlocked(player, skill)) unlocked.words[skill / 32] |= 1u << skill % 32;
    player.session->Say(unlocked);
}

void BuildTellStats(Player& player) {
    const Sheet& sheet = player.sheet;
    const RewardPoints points = UnlocksGetPoints(player);
    CharMsgStats stats{.statCount = CHAR_STATS};
    stats.stats[CHAR_STAT_EXPERIENCE] = sheet.experience;
    stats.stats[CHAR_STAT_FACTION_0] = sheet.favour;
    stats.stats[CHAR_STAT_FACTION_0_TOTAL] = GetFavourEarned(player);
    stats.stats[CHAR_STAT_FACTION_2] = points.left;
    stats.stats[CHAR_STAT_FACTION_2_TOTAL] = points.total;
    stats.stats[CHAR_STAT_LEVEL] = stats.stats[CHAR_STAT_SKILL_POINTS_TOTAL] = sheet.GetLevel();
    stats.stats[CHAR_STAT_SKILL_POINTS] = sheet.GetLevel() - sheet.skillsBought;
    player.session->Say(stats);

    CharMsgAccountName account{.values = {0, 0, 0, 0, 0, points.left}};
    const std::vector<u32> name = s_accountName.GetAll(player.account->notes);
    std::copy_n(name.begin(), std::min<std::size_t>(name.size(), CHAR_NAME_CHARS), account.name);
    player.session->Say(account);
}

void BuildNameAccount(Player& player, const char16_t* name) {
    const std::u16string_view letters = name;
    if (s_accountName.Set(player.account->notes, {letters.begin(), letters.end()}))
        player.zone->realm.accounts.SetChanged();
    BuildTellStats(player);
}

void BuildRenameAccount(Account& account, const std::u16string& oldName, const std::u16string& name) {
    if (std::ranges::equal(s_accountName.GetAll(account.notes), oldName))
        s_accountName.Set(account.notes, {name.begin(), name.end()});
}

void BuildTellProgress(Player& player) {
    CharMsgSkills skills;
    for (const u32 skill : player.sheet.skills)
        skills.skills[skills.skillCount++] = skill;
    BuildTellUnlocked(player);
    player.session->Say(skills);
    player.session->Say(CharMsgFactions{.maxima = {MAX_FAVOUR, MAX_FAVOUR, MAX_REWARD_POINTS, MAX_FAVOUR}});
    BuildTellStats(player);
}

void BuildSpendFavour(Player& player, u32 points) {
    ASSERT(points <= player.sheet.favour);
    s_favour.Set(player.sheet.notes, {GetFavourEarned(player)});
    player.sheet.favour -= points;
    BuildTellStats(player);
}

void BuildGainExperience(Player& player, u32 experience) {
    Agent& agent = *player.agent;
    player.sheet.experience += std::min(experience, ~player.sheet.experience);
    const u32 favour = std::min(experience, MAX_FAVOUR - player.sheet.favour);  // whoever helps the valley
    s_favour.Set(player.sheet.notes, {GetFavourEarned(player) + favour});
    player.sheet.favour += favour;
    BuildTellStats(player);
    player.session->Say(CharMsgEvent{.agentId = agent.id, .event = CHAR_EVENT_FLOAT_TEXT, .value = experience});
    const u32 level = player.sheet.GetLevel();
    if (std::exchange(agent.level, level) == level) return;
    player.zone->SayEvent(agent, {.event = CHAR_EVENT_LEVEL_GAINED, .value = level});
    Refill(agent);
    player.session->Say(CharMsgPointsTotal{.agentId = agent.id, .points = GetPointsTotal(agent)});
    player.session->Say(CharMsgPointsFree{.agentId = agent.id, .points = GetPointsFree(agent)});
    TellPlayer(player, CText(TEXT_LEVEL_GAINED, {{TEXT_NUM1, level}}));
    CompanionsTellRoster(player);
}

bool BuildCanUse(const Build& build, u32 skill) {
    const u32 profession = ConstSkillGetData(skill).profession;
    return !profession || profession == build.primary || profession == build.secondary;
}

bool BuildIsReal(const World& world, u32 skill) {
    return skill < SKILLS && ConstSkillGetData(skill).isPlayable && world.GetSkill(skill).skill;
}

bool BuildCanLearn(const Player& player, u32 skill) {
    return BuildIsReal(player.zone->realm.world, skill) && BuildCanUse(player.sheet.build, skill) &&
           !player.sheet.skills.contains(skill);
}

void BuildLearn(Player& player, u32 skill) {
    player.sheet.skills.insert(skill);
    player.session->Say(CharMsgSkillLearned{.skill = skill, .copies = 1});
    UnlocksAddSkill(player, skill);
    BuildTellStats(player);
}

void BuildOfferPlace(Player& player, u32 skill) {
    const MapInfo& map = player.zone->map;
    if (!map.isOutpost && !map.section->Number(u"Training")) return;  // bars don't change out there
    player.newSkill = skill;
    player.session->Say(CharMsgSkillPlace{.skill = skill, .agentId = player.agent->id});
}
