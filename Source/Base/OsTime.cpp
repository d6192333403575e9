/*
 * Turns file times into calendar fields and back with integer arithmetic, leaving the calendar
 * itself to std::chrono. A time is cut into whole days, added to EPOCH, and a rest below one day
 * that gives the clock; fractions of a second are lost. Local time, the clock pattern and the
 * counter come from the platform layer.
 */
#include "Base/OsTime.h"

#include <chrono>

#include "Base/Assert.h"
#include "Platform/PlatSystem.h"
#include "Platform/PlatTime.h"

namespace {

constexpr u64 SECOND = 10'000'000;
constexpr u64 DAY = 24 * 60 * 60 * SECOND;
constexpr std::chrono::sys_days EPOCH = std::chrono::year(1601) / 1 / 1;

}  // namespace

void OsTimeToDesc(u64 fileTime, OsTimeDesc* desc) {
    ASSERT(desc);
    const std::chrono::sys_days day = EPOCH + std::chrono::days(fileTime / DAY);
    const std::chrono::year_month_day date = day;
    const u32 seconds = static_cast<u32>(fileTime % DAY / SECOND);
    desc->year = static_cast<u32>(static_cast<i32>(date.year()));
    desc->month = static_cast<u32>(date.month());
    desc->day = static_cast<u32>(date.day());
    desc->dayOfWeek = std::chrono::weekday(day).c_encoding();
    desc->hour = seconds / 3600;
    desc->minute = seconds / 60 % 60;
    desc->second = seconds % 60;
}

void OsTimeToLocalDesc(u64 fileTime, OsTimeDesc* desc) {
    OsTimeToDesc(PlatTimeFileToLocal(fileTime), desc);
}

u64 OsTimeFromDesc(const OsTimeDesc& desc) {
    const std::chrono::year_month_day date =
        std::chrono::year(static_cast<i32>(desc.year)) / std::chrono::month(desc.month) / std::chrono::day(desc.day);
    // The raw month and day are tested too, since the chrono types hold them in a small integer
    // where 257 may turn into a valid day. date.ok() catches the likes of 30 February.
    if (desc.year < 1601 || desc.year > 30827 || desc.month > 12 || desc.day > 31 || !date.ok()) return 0;
    if (desc.hour > 23 || desc.minute > 59 || desc.second > 59) return 0;
    const u64 days = static_cast<u64>((std::chrono::sys_days(date) - EPOCH).count());
    return days * DAY + (desc.hour * 3600 + desc.minute * 60 + desc.second) * SECOND;
}

u64 OsTimeFromCompact(u32 compact) {
    constexpr u64 DAYS_1601_TO_1900 = 109207;
    // For example 0x003C0001 is day 1 and minute 60, so 109208 days and one hour after 1601:
    // 1900-01-02 01:00.
    return (compact & 0xFFFF) * DAY + DAYS_1601_TO_1900 * DAY + (compact >> 16) * 60 * SECOND;
}

u32 OsTimeGetClockFormat() {
    const std::u16string pattern = PlatClockPattern();
    const auto has = [&](const char16_t* part) { return pattern.find(part) != pattern.npos; };
    u32 format = 0;
    if (has(u"hh")) format |= OS_CLOCK_TWO_DIGITS;
    if (has(u"H"))
        format |= OS_CLOCK_24_HOURS;
    else if (has(u"t"))
        format |= OS_CLOCK_AM_PM;
    return format;
}

u64 OsTimeGetTicks() {
    return PlatTimeCounter();
}

u64 OsTimeTicksToMs(u64 ticks) {
    return ticks * 1000 / PLAT_COUNTER_FREQUENCY;
}

u32 OsTimeTicksToUs(u64 ticks) {
    // The cast wraps after 2^32 microseconds, about 71 minutes.
    return static_cast<u32>(ticks * 1'000'000 / PLAT_COUNTER_FREQUENCY);
}
