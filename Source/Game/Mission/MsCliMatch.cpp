#include "Game/Mission/MsCliMatch.h"

#include <algorithm>

#include "Base/Time.h"
#include "Game/Mission/MsCliInternal.h"

namespace {

const MissionParty* FindParty(u32 party) {
    const auto& parties = g_mission->facts.parties;
    const auto found = parties.find(party);
    return found == parties.end() ? nullptr : &found->second;
}

}  // namespace

// ---- Parties ----

void MissionCliGetTeamTokens(TArray<u32>* tokens) {
    const u32 first = tokens->Count();
    for (const auto& [party, record] : g_mission->facts.parties) {
        if (std::find(tokens->begin() + first, tokens->end(), record.teamToken) == tokens->end())
            tokens->Add(record.teamToken);
    }
}
u32 MissionCliGetTeamCount() {
    const MissionMapFacts* const context = &g_mission->facts;
    ASSERT(context->map == MISSION_MAP_GAME);
    TArray<u32> tokens;
    MissionCliGetTeamTokens(&tokens);
    return tokens.Count();
}
u32 MissionCliFindTeamParty(u32 teamToken, u32 n) {
    for (const auto& [party, record] : g_mission->facts.parties) {
        if (record.teamToken == teamToken && !n--) return party;
    }
    return 0;
}
u32 MissionCliGetPartyCount() {
    return static_cast<u32>(g_mission->facts.parties.size());
}

const char16_t* MissionCliGetPartyName(u32 party) {
    const MissionParty* const record = FindParty(party);
    return record ? record->name.c_str() : nullptr;
}
u32 MissionCliGetPartyColor(u32 party) {
    const MissionParty* const record = FindParty(party);
    return record ? record->colorId : 0;
}
const GuildTabard* MissionCliGetPartyTabard(u32 party) {
    const MissionParty* const record = FindParty(party);
    return record && record->flags & MissionParty::TABARD ? &record->tabard : nullptr;
}
u32 MissionCliGetPartyRank(u32 party) {
    const MissionParty* const record = FindParty(party);
    return record && record->flags & (MissionParty::ACCOUNT | MissionParty::GUILD) ? record->rank : 0;
}
u32 MissionCliGetPartyRating(u32 party) {
    const MissionParty* const record = FindParty(party);
    return record && record->flags & (MissionParty::ACCOUNT | MissionParty::GUILD) ? record->rating : 0;
}
i32 MissionCliGetPartyRegion(u32 party) {
    const MissionParty* const record = FindParty(party);
    return record ? record->region : TERRITORIES;
}

// ---- Progress ----

bool MissionCliGetProgress(u32 progressId, MissionProgress* progress) {
    const auto& records = g_mission->facts.progress;
    const auto found = records.find(progressId);
    *progress = {};
    if (found == records.end()) return false;
    *progress = found->second.values;
    progress->content = found->second.content.c_str();
    progress->tooltip = found->second.tooltip.empty() ? nullptr : found->second.tooltip.c_str();
    return true;
}

// ---- Score boxes ----

u32 MissionCliGetScoreTimer(u32 boxId) {
    const auto& scores = g_mission->facts.scores;
    const auto found = scores.find(boxId);
    if (found == scores.end() || !(found->second.box.flags & MISSION_SCORE_TIMER)) return 0;
    const MissionScore& score = found->second;
    const u32 elapsed = score.isRunning ? TimeGetMs() - score.startMs : score.storedMs;
    return score.limitMs ? score.limitMs - std::min(elapsed, score.limitMs) : elapsed;
}
