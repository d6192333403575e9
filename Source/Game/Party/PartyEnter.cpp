#include "Game/Party/PartyEnter.h"

#include "Game/Mission/MsCliTourn.h"
#include "Game/Party/PartyInternal.h"

const PartyBattle* PartyCliBattleEnum(u32* index) {
    while (*index < g_party->battles.size()) {
        const PartyBattle& battle = g_party->battles[(*index)++];
        if (!battle.tournamentId || MissionCliGetTournament(battle.tournamentId)) return &battle;
    }
    return nullptr;
}
const PartyBattle* PartyCliBattleGet(u32 battleId) {
    for (const PartyBattle& battle : g_party->battles) {
        if (battle.battleId == battleId) return &battle;
    }
    return nullptr;
}
