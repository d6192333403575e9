#pragma once
#include "Base/Time.h"

// Times and dates as coded texts, in the way of the player's language. A file time is UTC; dates and, unless said
// otherwise, clocks are shown in local time.

enum EConstClock : u32 {  // the first three as in EOsClockFormat
    CONST_CLOCK_24_HOURS = 1,
    CONST_CLOCK_AM_PM = 2,
    CONST_CLOCK_TWO_DIGITS = 4,
    CONST_CLOCK_AS_GIVEN = 8,  // the time isn't UTC and stays as it is
};
const char16_t* ConstTimeFormatClock(u64 fileTime, u32 flags);
const char16_t* ConstTimeFormatDate(u64 fileTime, bool isShort);
const char16_t* ConstTimeFormatLongDate(u64 fileTime);

const char16_t* ConstTimeFormatSimpleElapsed(const TimeDuration& simpleElapsedDesc);
const char16_t* ConstTimeFormatElapsed(u32 seconds);  // in the largest unit that it reaches
const char16_t* ConstTimeFormatHoursMinutes(u32 seconds);
const char16_t* ConstTimeFormatSeconds(u32 seconds);  // as a stopwatch shows it

// What the week brings, by its number in a round.
u32 ConstWeeklyRotationA();
u32 ConstWeeklyRotationB();
