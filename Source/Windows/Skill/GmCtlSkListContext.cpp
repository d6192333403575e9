/*
 * Keeps one table of open and closed groups per user in s_users: slot 0 is for the controlled
 * character, slot 1 + n for hero n. The lookups go through FindUser, and a table holds just the
 * groups that have left their default state. SetExpanded makes the changes and broadcasts each
 * one, so open windows can follow. The reset clears the tables without a broadcast.
 */
#include "Windows/Skill/GmCtlSkListContext.h"

#include <bitset>
#include <map>

#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Windows/Skill/GmCtlSkList.h"

namespace {

constexpr u32 SKILL_LIST_USERS = 1 + HEROES;

struct GroupKey {
    u32 prefType;
    u32 sortMethod;
    u32 groupCode;
    auto operator<=>(const GroupKey&) const = default;
};

struct SkillListUser {
    std::map<GroupKey, bool> expanded;
    std::bitset<CHAR_ATTRIBS> attribsWithPoints;
};
SkillListUser s_users[SKILL_LIST_USERS];

SkillListUser* FindUser(u32 agentId) {
    if (!agentId) return nullptr;
    if (agentId == CharCliAgentGetControlled()) return &s_users[0];
    const CharHero* hero = CharCliHeroFindByAgent(agentId);
    return hero && hero->hero < HEROES ? &s_users[1 + hero->hero] : nullptr;
}

bool IsExpanded(const SkillListUser* user, const GroupKey& key) {
    ASSERT(key.prefType < GM_CTL_SKILL_LIST_PREF_TYPES);
    ASSERT(key.sortMethod < SKILL_LIST_SORT_METHODS);
    if (user) {
        if (const auto found = user->expanded.find(key); found != user->expanded.end()) return found->second;
    }
    // Without an entry a group is open, except the groups of real attributes in the deck builder,
    // which start closed until points go in.
    return key.prefType != GM_CTL_SKILL_LIST_PREF_DECK_BUILDER || key.sortMethod != SKILL_LIST_SORT_ATTRIBUTE ||
           key.groupCode >= CHAR_ATTRIBS;
}

// Needs a user unless the state is already the wanted one. A repeated state is neither stored nor
// broadcast.
void SetExpanded(SkillListUser* user, u32 agentId, const GroupKey& key, bool isExpanded) {
    if (IsExpanded(user, key) == isExpanded) return;
    user->expanded[key] = isExpanded;
    const UiMsgSkillGroup changed{agentId, key.prefType, key.sortMethod, key.groupCode, isExpanded};
    FrameBroadcastMsg(UI_MSG_SKILL_GROUP_CHANGED, &changed);
}

void FollowAllAttribs(u32 agentId) {
    for (u32 attrib = CHAR_ATTRIBS; attrib--;)
        GmSkListPrefsAttribChanged(agentId, attrib);
}

}  // namespace

bool SkillListPrefGet(u32 agentId, u32 prefType, u32 sortMethod, u32 groupCode) {
    // The type for no preference has to be caught here, since IsExpanded asserts on it.
    if (!agentId || prefType == GM_CTL_SKILL_LIST_PREF_TYPES) return true;
    return IsExpanded(FindUser(agentId), {prefType, sortMethod, groupCode});
}

void SkillListPrefToggle(u32 agentId, u32 prefType, u32 sortMethod, u32 groupCode) {
    const GroupKey key{prefType, sortMethod, groupCode};
    if (SkillListUser* user = FindUser(agentId)) SetExpanded(user, agentId, key, !IsExpanded(user, key));
}

void GmSkListPrefsAttribChanged(u32 agentId, u32 attrib) {
    SkillListUser* user = FindUser(agentId);
    if (!user) return;
    const bool hasPoints = CharCliAttribGet(agentId, attrib)->base;
    // Just the step between no points and some points counts. Going from 3 to 4 leaves a group
    // closed that the player has closed by hand.
    if (user->attribsWithPoints[attrib] == hasPoints) return;
    user->attribsWithPoints[attrib] = hasPoints;
    SetExpanded(user, agentId, {GM_CTL_SKILL_LIST_PREF_DECK_BUILDER, SKILL_LIST_SORT_ATTRIBUTE, attrib}, hasPoints);
}

void GmSkListPrefsPlayerChanged(u32 agentId, u32 player) {
    if (player == MissionCliGetPlayerId()) FollowAllAttribs(agentId);
}

void GmSkListPrefsRefreshAll() {
    FollowAllAttribs(CharCliAgentGetControlled());
    u32 index = 0;
    while (const CharHero* hero = CharCliHeroEnum(&index))
        FollowAllAttribs(hero->agentId);
}

void GmSkListPrefsReset() {
    for (SkillListUser& user : s_users)
        user = {};
}
