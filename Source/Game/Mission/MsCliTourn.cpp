#include "Game/Mission/MsCliTourn.h"

#include "Game/Mission/MsCliInternal.h"

namespace {

MissionTournamentInstance* FindInstance(u32 tournamentId, u32 instance) {
    auto& instances = g_mission->tournamentInstances;
    const auto found = instances.find(u64{tournamentId} << 32 | instance);
    return found == instances.end() ? nullptr : &found->second;
}

}  // namespace

const MissionTournament* MissionCliGetTournament(u32 tournamentId) {
    const auto found = g_mission->tournaments.find(tournamentId);
    return found == g_mission->tournaments.end() ? nullptr : &found->second;
}
u32 MissionCliGetTournamentCount() {
    return static_cast<u32>(g_mission->tournaments.size());
}
const MissionTournament* MissionCliGetNextTournament(u32* cursor) {
    const auto next = g_mission->tournaments.lower_bound(*cursor);
    if (next == g_mission->tournaments.end()) return nullptr;
    *cursor = next->first + 1;
    return &next->second;
}

u32 MissionCliGetJoinedTournamentInstance(u32 tournamentId) {
    const auto found = g_mission->joinedInstances.find(tournamentId);
    return found == g_mission->joinedInstances.end() ? 0 : found->second;
}
u32 MissionCliGetTournamentPartyCount(u32 tournamentId, u32 instance) {
    const MissionTournamentInstance* const found = FindInstance(tournamentId, instance);
    return found ? static_cast<u32>(found->parties.size()) : 0;
}
const MissionTournamentParty* MissionCliGetTournamentParty(u32 tournamentId, u32 instance, u32 index) {
    const MissionTournamentInstance* const found = FindInstance(tournamentId, instance);
    return found && index < found->parties.size() ? &found->parties[index] : nullptr;
}
