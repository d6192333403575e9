#include "Base/Prop.h"

#include <gtest/gtest.h>

#include <vector>

// Slots that no module has.
constexpr u32 FIRST = 4, SECOND = 7, SILENT = 13;

static std::vector<i32> s_calls;

static const CPropModule s_second(
    SECOND,
    []() -> void* {
        s_calls.push_back(SECOND);
        return PropGetSlot(FIRST);  // those before it are there
    },
    [](void* object) {
        EXPECT_EQ(object, PropGetSlot(FIRST));
        s_calls.push_back(-i32{SECOND});
    });
static const CPropModule s_first(
    FIRST,
    []() -> void* {
        s_calls.push_back(FIRST);
        return &s_calls;
    },
    [](void*) { s_calls.push_back(-i32{FIRST}); });
static const CPropModule s_silent(
    SILENT, []() -> void* { return nullptr; }, [](void*) { ADD_FAILURE(); });

TEST(Prop, CreatesSlotsInOrderAndDestroysThemInReverse) {
    s_calls.clear();
    PropContext* context = PropContextCreate(PROP_CONTEXT_INTERACTIVE);
    EXPECT_TRUE(PropIsDefault());
    PropContextSet(context);
    EXPECT_TRUE(PropIsInteractive());
    EXPECT_FALSE(PropIsDefault());
    EXPECT_EQ(PropGetSlot(SECOND), &s_calls);
    PropContextSet(nullptr);
    PropContextDestroy(context);
    EXPECT_EQ(s_calls, (std::vector<i32>{FIRST, SECOND, -i32{SECOND}, -i32{FIRST}}));
}

TEST(Prop, AnEmptyContextHasNoModules) {
    s_calls.clear();
    PropContext* context = PropContextCreate(PROP_CONTEXT_NO_CREATE);
    EXPECT_TRUE(PropIsInteractive());  // a thread without a context
    PropContextSet(context);
    EXPECT_FALSE(PropIsInteractive());
    for (u32 slot = 0; slot < PROP_SLOTS; ++slot)
        EXPECT_FALSE(PropGetSlot(slot));
    EXPECT_DEATH(PropContextDestroy(context), "context != ");
    PropContextSet(nullptr);
    PropContextDestroy(context);
    EXPECT_TRUE(s_calls.empty());
}
