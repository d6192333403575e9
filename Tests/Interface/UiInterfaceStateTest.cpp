/*
 * Checks the way through numbered interface states: forward, back and replacement in place.
 */
#include "Ui/Core/UiInterfaceState.h"

#include <gtest/gtest.h>

TEST(UiInterfaceState, LeadsForwardAndBack) {
    enum { A, B, C, PAGES };
    CUiInterfaceState state(PAGES, A);
    EXPECT_FALSE(state.ValidateState(PAGES));
    state.SetNext(B);
    EXPECT_EQ(state.Forward(), B);
    EXPECT_EQ(state.Back(), A);
    EXPECT_EQ(state.Forward(), B);

    // B turns into C, which then stands between A and what follows.
    EXPECT_FALSE(state.Replace(B));
    EXPECT_TRUE(state.Replace(C));
    EXPECT_EQ(state.Back(), A);
    EXPECT_EQ(state.Forward(), C);

    CUiInterfaceState first(PAGES, A);
    EXPECT_TRUE(first.Replace(B));
    // Replacing the first state must not turn it into a previous one, since nothing came before
    // it.
    EXPECT_EQ(first.GetPrev(), CUiInterfaceState::NONE);
}
