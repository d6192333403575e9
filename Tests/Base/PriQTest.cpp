#include "Base/PriQ.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

namespace {
struct Job {
    u32 id = 0;
    TPriority<> due;
};
struct Node {
    TPriority<f32, std::greater<f32>> score;
};
}  // namespace

TEST(PriQ, KeepsItsOrderWhileElementsMoveAndLeave) {
    std::mt19937 random(1);
    std::vector<Job> jobs(300);
    TPriQ<Job> queue(&Job::due);
    constexpr u32 START = 0xFFFFFE00;  // so that the times wrap
    for (u32 round = 0; round < 20'000; ++round) {
        Job& job = jobs[random() % jobs.size()];
        const i32 due = static_cast<i32>(START + random() % 1024);
        if (!job.due.IsLinked()) {
            job.due.SetPriority(due);
            queue.Push(&job);
        } else if (random() % 2) {
            job.due.SetPriority(due);
        } else {
            queue.Remove(&job);
        }
    }
    u32 linked = 0;
    for (const Job& job : jobs)
        linked += job.due.IsLinked();
    EXPECT_EQ(queue.Count(), linked);
    u32 last = 0;
    while (Job* job = queue.Root()) {
        const u32 since = static_cast<u32>(job->due.GetPriority()) - START;
        EXPECT_GE(since, last);
        last = since;
        queue.RemoveAt(0);
    }
}

TEST(PriQ, TakesAnyOrderAndForgetsElementsThatEnd) {
    TPriQ<Node, TPriority<f32, std::greater<f32>>> queue(&Node::score);
    Node small, large;
    small.score.SetPriority(1);
    large.score.SetPriority(3);
    queue.Push(&small);
    queue.Push(&large);
    {
        Node largest;
        largest.score.SetPriority(7);
        queue.Push(&largest);
        EXPECT_EQ(queue.Root(), &largest);
    }
    EXPECT_EQ(queue.Root(), &large);
    queue.Clear();
    EXPECT_FALSE(small.score.IsLinked());
    EXPECT_FALSE(queue.Root());
}
