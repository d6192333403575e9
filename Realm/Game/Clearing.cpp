/*
 * Counts a zone's foes afresh whenever the number is needed, so no tally has to be kept in step
 * with deaths. Hold shows the count to players and observers, and Pass uses the same count to
 * reward each account once when nobody is left.
 */
#include <algorithm>
#include <set>

#include "Realm/Game/Achievements.h"
#include "Realm/Game/Builds.h"
#include "Realm/Game/Facts.h"
#include "Realm/Game/Members.h"
#include "Text/ConstChar.h"
#include "Text/ConstMission.h"

// In hard mode a land can be cleared of its foes. Everybody there sees how many are left.

namespace {

constexpr u32 SKILL_FOES_LEFT = 1912, EFFECT_ID = 0x10000;  // behind those that zones give
constexpr u32 TEXT_CLEARED = 62212;
constexpr u32 EXPERIENCE = 2000;

bool Counts(const CZone& zone) {
    return zone.mode && ConstMissionGetData(zone.map.id).flags & MISSION_COUNTS_OBJECTIVES;
}

bool IsFoe(const Spawn& spawn) {
    // Awaited spawns are left out of both the total and the living, so they never hold up the
    // clearing.
    return spawn.person->role == u"Foe" && !spawn.isAwaited;
}

CharMsgObjectiveValues Count(const CZone& zone) {
    const auto isLeft = [](const auto& entry) {
        return entry.second.spawn && IsFoe(*entry.second.spawn) && entry.second.IsAlive();
    };
    const u32 all = static_cast<u32>(std::ranges::count_if(zone.map.spawns, IsFoe));
    const u32 left = static_cast<u32>(std::ranges::count_if(zone.agents, isLeft));
    // With 40 foes on the map and 12 alive this gives 12 left and 28 fallen. The minimum keeps the
    // unsigned difference from wrapping if more are alive than the map lists.
    return {.count = left, .value = all - std::min(all, left)};
}

void Hold(CFacts& facts) {
    if (!Counts(facts.zone)) return;
    facts.Say(Count(facts.zone), CharMsgObjectiveValues{});
    if (facts.player.isObserver) return;
    const u32 agentId = facts.player.agent->id;
    facts.Say(CharMsgEffect{.agentId = agentId, .skill = SKILL_FOES_LEFT, .effectId = EFFECT_ID, .source = agentId},
              CharMsgEffectGone{.agentId = agentId, .effectId = EFFECT_ID});
}

const TState<std::set<const Account*>> s_rewarded;  // of zones

// Whoever belongs there when the last one has fallen, or comes while the others are still there.
void Pass(CZone& zone, f32) {
    if (!Counts(zone)) return;
    const CharMsgObjectiveValues foes = Count(zone);
    // With none left, `value` is the total, so 0 means a land that had no foes, which earns
    // nothing.
    if (foes.count || !foes.value) return;
    CharMsgComplete complete{
        .kind = CHAR_COMPLETE_OBJECTIVES, .rewardCount = 4, .rewards = {CHAR_REWARD_SIMPLE, EXPERIENCE}};
    CText(TEXT_CLEARED).CopyTo(complete.notes);
    const auto reward = [=, mapId = zone.map.id](Player& player) {
        AchievementAdd(player, mapId, ACHIEVED_CLEARED);
        BuildGainExperience(player, EXPERIENCE);
        player.session->Say(complete);
    };
    // The pass comes here again and again once the land is cleared; the insertion succeeds only
    // the first time for an account.
    for (Player* const player : MembersFindAll(zone))
        if (s_rewarded[zone].insert(player->account).second) MemberGain(*player, reward);
}

const CGameModule s_module({}, {.pass = Pass, .hold = Hold});

}  // namespace
