/*
 * Checks at which sizes a TArray grows when elements are added singly, and that Push returns a
 * pointer to the new element.
 */
#include "Base/Array.h"

#include <gtest/gtest.h>

TEST(Array, GrowsByDoublingThenByChunksThatDouble) {
    TArray<u32> words;
    TArray<u32> capacities;
    for (u32 i = 0; i < 2100; ++i) {
        words.Add(i);
        if (capacities.IsEmpty() || *capacities.Top() != words.Capacity()) capacities.Add(words.Capacity());
    }
    // The step is 64 from 128 on, 128 at 1024 and 256 at 2048, hence 1152 and 2304.
    const u32 start[] = {1, 2, 4, 8, 16, 32, 64, 128, 192, 256};
    EXPECT_TRUE(std::equal(std::begin(start), std::end(start), capacities.begin()));
    u32 index;
    EXPECT_TRUE(capacities.FindSorted(1024, &index));
    EXPECT_EQ(capacities[index + 1], 1152u);
    EXPECT_TRUE(capacities.FindSorted(2048, &index));
    EXPECT_EQ(capacities[index + 1], 2304u);
    EXPECT_EQ(words[2099], 2099u);
}

TEST(Array, PushAnswersTheNewElement) {
    TArray<u32> words;
    for (u32 i = 0; i < 10; ++i)
        EXPECT_EQ(*words.Push(i), i);
}
