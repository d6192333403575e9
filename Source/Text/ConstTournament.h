#pragma once
#include "Text/TextId.h"

// What it costs to take part in a tournament.

constexpr u32 ConstTournamentGetTicketName(u32 ticketType) {  // a string id; of those that aren't written yet: unknown
    constexpr u32 TEXT_TOURNAMENT_TOKEN = 27480;
    return ticketType == 0 ? TEXT_TOURNAMENT_TOKEN : TEXT_UNKNOWN;
}
