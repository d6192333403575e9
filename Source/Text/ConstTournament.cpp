/*
 * Picks a pattern by the kind of round, with a general one for unknown kinds, and fills in both
 * numbers.
 */
#include "Text/ConstTournament.h"

#include "Text/TextApi.h"

const char16_t* ConstObserveGetMatchText(u32 roundCount, u32 roundKind, u32 round) {
    constexpr u32 TEXTS[] = {73504, 73499, 73500, 73501, 73497};  // by the kind
    constexpr u32 TEXT_OTHER = 73496;
    return TextEncodeIdArgs(roundKind < arrsize(TEXTS) ? TEXTS[roundKind] : TEXT_OTHER,
                            {{TEXT_NUM1, roundCount}, {TEXT_NUM2, round}});
}
