/*
 * Turns times and durations into coded texts, and picks what the current week brings. The
 * formatters split their input into numbers and hand these to TextEncodeIdArgs with the id of a
 * pattern; names of units, days and months go in as coded texts of their own. The two rotations
 * share GetWeek and differ only in their tables.
 */
#include "Text/ConstTime.h"

#include "Base/Assert.h"
#include "Base/OsTime.h"
#include "Base/Str.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"

namespace {

// Indexed by the unit of a TimeDuration, so the order must be that of the time units.
constexpr u32 s_unitStrs[] = {1636, 1637, 1638, 1639, 1640, 1641, 1642};  // seconds to years
static_assert(arrsize(s_unitStrs) == TIME_UNIT_YEARS + 1);

constexpr u32 WEEK_MINUTES = 7 * 24 * 60;
// That is 154 days and 15 hours; 154 days are 22 whole weeks and 2001 began on a Monday, so the
// week turns on Mondays at 15:00 by the clock of TimeGetMinutes.
constexpr u32 FIRST_WEEK = 222660;  // in minutes since 2001
constexpr u32 s_rotationA[] = {12, 130, 25, 24, 131, 129, 23, 132, 128};
constexpr u32 s_rotationB[] = {28, 9, 14, 92, 6, 30};

// The 12 characters hold the largest u32, ten digits, and the terminator. The text lives in the
// object, which must outlast the call that reads it.
struct Digits {  // of a number that isn't an amount
    char16_t text[12];
    Digits(u32 number, const char16_t* format) { StrPrintf(text, format, number); }
};

// Weeks count from 0 at FIRST_WEEK. The subtraction is unsigned, so the clock must not be before
// it.
u32 GetWeek() {
    return (TimeGetMinutes() - FIRST_WEEK) / WEEK_MINUTES;
}

}  // namespace

const char16_t* ConstTimeFormatClock(u64 fileTime, u32 flags) {
    ASSERT(!(flags & CONST_CLOCK_24_HOURS) || !(flags & CONST_CLOCK_AM_PM));
    OsTimeDesc desc;
    (flags & CONST_CLOCK_AS_GIVEN ? OsTimeToDesc : OsTimeToLocalDesc)(fileTime, &desc);
    u32 hour = desc.hour;
    // Midnight and noon both become 12, and 13 becomes 1. Without either format flag the hour is
    // shown this way too, with no AM or PM.
    if (!(flags & CONST_CLOCK_24_HOURS)) hour = hour % 12 ? hour % 12 : 12;
    u32 stringId = TEXT_CLOCK;
    // Asks desc.hour, since hour has already lost the half of the day.
    if (flags & CONST_CLOCK_AM_PM) stringId = desc.hour < 12 ? TEXT_CLOCK_AM : TEXT_CLOCK_PM;
    return TextEncodeIdArgs(stringId, {{TEXT_STR1, Digits(hour, flags & CONST_CLOCK_TWO_DIGITS ? u"%02u" : u"%u").text},
                                       {TEXT_STR2, Digits(desc.minute, u"%02u").text}});
}

const char16_t* ConstTimeFormatDate(u64 fileTime, bool isShort) {
    OsTimeDesc desc;
    OsTimeToLocalDesc(fileTime, &desc);
    return TextEncodeIdArgs(isShort ? 1630 : 61774,
                            {{TEXT_NUM2, desc.day}, {TEXT_NUM3, desc.month}, {TEXT_NUM4, desc.year}});
}

const char16_t* ConstTimeFormatLongDate(u64 fileTime) {
    OsTimeDesc desc;
    OsTimeToLocalDesc(fileTime, &desc);
    ASSERT(desc.dayOfWeek < 7);
    ASSERT(desc.month - 1 < 12);
    // Days of the week count from 0 but months from 1, hence the - 1: March is TEXT_MONTHS + 2.
    return TextEncodeIdArgs(1631, {{TEXT_CODED1, TextEncodeId(TEXT_WEEKDAYS + desc.dayOfWeek)},
                                   {TEXT_NUM2, desc.day},
                                   {TEXT_CODED3, TextEncodeId(TEXT_MONTHS + desc.month - 1)},
                                   {TEXT_NUM4, desc.year}});
}

const char16_t* ConstTimeFormatSimpleElapsed(const TimeDuration& simpleElapsedDesc) {
    ASSERT(simpleElapsedDesc.unit < arrsize(s_unitStrs));
    return TextEncodeIdArgs(
        1635, {{TEXT_NUM1, simpleElapsedDesc.count}, {TEXT_CODED1, TextEncodeId(s_unitStrs[simpleElapsedDesc.unit])}});
}

const char16_t* ConstTimeFormatElapsed(u32 seconds) {
    TimeDuration duration;
    TimeSplitDuration(seconds, &duration);
    return ConstTimeFormatSimpleElapsed(duration);
}

// Drops the seconds and lets the hours run past a day: 7384 gives 2 hours and 3 minutes, 90000
// gives 25 hours and 0 minutes.
const char16_t* ConstTimeFormatHoursMinutes(u32 seconds) {
    return TextEncodeIdArgs(59835, {{TEXT_NUM1, seconds / 3600},
                                    {TEXT_CODED1, TextEncodeId(s_unitStrs[TIME_UNIT_HOURS])},
                                    {TEXT_NUM2, seconds / 60 % 60},
                                    {TEXT_CODED2, TextEncodeId(s_unitStrs[TIME_UNIT_MINUTES])}});
}

const char16_t* ConstTimeFormatSeconds(u32 seconds) {
    const Digits hour(seconds / 3600, u"%02u"), minute(seconds / 60 % 60, u"%02u"), second(seconds % 60, u"%02u");
    // Below an hour a pattern without hours is used: 125 gives 02 and 05, while 3725 gives 01, 02
    // and 05.
    if (seconds < 3600) return TextEncodeIdArgs(31896, {{TEXT_STR2, minute.text}, {TEXT_STR3, second.text}});
    return TextEncodeIdArgs(31895, {{TEXT_STR1, hour.text}, {TEXT_STR2, minute.text}, {TEXT_STR3, second.text}});
}

// Week 10 takes place 10 % 9 = 1, which is 130. With nine rows here and six in the other table,
// the pair repeats after 18 weeks.
u32 ConstWeeklyRotationA() {
    return s_rotationA[GetWeek() % arrsize(s_rotationA)];
}

u32 ConstWeeklyRotationB() {
    return s_rotationB[GetWeek() % arrsize(s_rotationB)];
}
