#pragma once
#include "Text/TextId.h"

// Texts about tournaments.

constexpr u32 ConstTournamentGetTicketName(u32 ticketType) {  // a string id; of those that aren't written yet: unknown
    constexpr u32 TEXT_TOURNAMENT_TOKEN = 27480;
    return ticketType == 0 ? TEXT_TOURNAMENT_TOKEN : TEXT_UNKNOWN;
}

// Which round is being played: a coded, temporary text. The kind is that of the tournament's rounds.
const char16_t* ConstObserveGetMatchText(u32 roundCount, u32 roundKind, u32 round);
