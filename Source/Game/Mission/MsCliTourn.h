#pragma once
#include "Base/Types.h"

// Automated tournaments: those announced, their instances, and the parties in them.

struct MissionTournament {
    u32 tournamentId;  // not 0
    u32 type;          // 0 or 1
    u32 name;          // string ids
    u32 description;
    u32 startTime;  // seconds since 2001-01-01 UTC
    u32 endTime;
    u32 nextTime;
    u32 roundCount;
    u32 roundKind;  // 0 to 4
    u32 round;
    u32 instanceCount;  // they are numbered from 1
    u32 numberA;
    u32 numberB;
    u32 numberC;  // 0: not shown
    u32 ticketCount;
    u32 ticketType;  // below 32
    u32 period;      // 0 to 5; 1: it has not started
};
const MissionTournament* MissionCliGetTournament(u32 tournamentId);
u32 MissionCliGetTournamentCount();
const MissionTournament* MissionCliGetNextTournament(u32* cursor);  // from 0 on; null at the end

struct MissionTournamentParty {
    char16_t name[32];
    char16_t tag[5];
    i32 opponent;      // another party of the instance, or -1
    u32 scores[2][6];  // the second of a party of category 1, the first of all others
    u32 numberX;       // 0: not shown
    u32 isCategory1;
    u32 place;   // in the first column, 0 none
    u32 status;  // 0 to 13
};
u32 MissionCliGetJoinedTournamentInstance(u32 tournamentId);  // of the own party, 0 none
u32 MissionCliGetTournamentPartyCount(u32 tournamentId, u32 instance);
const MissionTournamentParty* MissionCliGetTournamentParty(u32 tournamentId, u32 instance, u32 index);
// UI_MSG_TOURNAMENT_PARTIES_CHANGED follows, unless they are new already.
void MissionCliRequestTournamentParties(u32 tournamentId, u32 instance);

struct UiMsgTournamentParties {
    u32 tournamentId;
    u32 instance;
};
