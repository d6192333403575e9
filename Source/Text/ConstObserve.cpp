/*
 * Turns the kinds of watched games and their events into string ids by table. A kind must be
 * valid, while an unknown event is an ordinary case and gets TEXT_NONE.
 */
#include "Text/ConstObserve.h"

#include "Base/Assert.h"

namespace {

constexpr u32 TEXT_OBSERVE = 26300;
constexpr u32 s_categoryName[OBSERVE_KINDS] = {
    TEXT_OBSERVE,     TEXT_OBSERVE + 1, TEXT_OBSERVE + 2, TEXT_OBSERVE + 3, TEXT_OBSERVE + 4,
    TEXT_OBSERVE + 5, TEXT_OBSERVE + 6, TEXT_OBSERVE + 7, TEXT_OBSERVE + 8, TEXT_OBSERVE + 9,
};

// Events 1 to 24 and 100 to 102 can have names. The sample world has celebrated these.
constexpr u32 FIRST_EVENT = 1, FIRST_LATE_EVENT = 100;
constexpr u32 s_events[] = {TEXT_OBSERVE + 10, TEXT_OBSERVE + 11, TEXT_OBSERVE + 12};
constexpr u32 s_lateEvents[] = {TEXT_OBSERVE + 13};

}  // namespace

u32 ConstObserveCategoryName(u32 kind) {
    ASSERT(kind < OBSERVE_KINDS);
    return s_categoryName[kind];
}

u32 ConstObserveEventText(u32 event) {
    // The subtraction is unsigned, so event 0 wraps to a huge index and fails the test, too. Event
    // 2 has index 1 and gives TEXT_OBSERVE + 11.
    if (event - FIRST_EVENT < arrsize(s_events)) return s_events[event - FIRST_EVENT];
    if (event - FIRST_LATE_EVENT < arrsize(s_lateEvents)) return s_lateEvents[event - FIRST_LATE_EVENT];
    return TEXT_NONE;
}
