#pragma once
#include "Base/Types.h"

// Dates, and the counter for measuring. A file time counts 100 ns since 1601-01-01, UTC unless said otherwise.

struct OsTimeDesc {
    u32 year, month, day, dayOfWeek, hour, minute, second;  // months and days from 1, Sunday is 0
};
void OsTimeToDesc(u64 fileTime, OsTimeDesc* desc);
void OsTimeToLocalDesc(u64 fileTime, OsTimeDesc* desc);
u64 OsTimeFromDesc(const OsTimeDesc& desc);  // without the day of week; 0 when there is no such time

// Compact times, in guild and account records: days since 1900 in the low half, minutes of the day above.
u64 OsTimeFromCompact(u32 compact);

enum EOsClockFormat : u32 { OS_CLOCK_24_HOURS = 1, OS_CLOCK_AM_PM = 2, OS_CLOCK_TWO_DIGITS = 4 };
u32 OsTimeGetClockFormat();  // what the user is used to

u64 OsTimeGetTicks();
u64 OsTimeTicksToMs(u64 ticks);
u32 OsTimeTicksToUs(u64 ticks);
