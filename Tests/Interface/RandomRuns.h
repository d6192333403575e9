#pragma once
#include <cstdio>
#include <random>

#include "Base/Setting.h"
#include "Interface/InGame.h"

// Tests that do anything in any order. Each goes on for QZ_TEST_SECONDS, run by run. A failure tells the seed, which
// repeats the run (QZ_TEST_SEED), and what was done up to it.

class CChance {
public:
    explicit CChance(u32 seed) : m_random(seed) {}

    u32 Below(std::size_t end) { return static_cast<u32>(m_random() % end); }
    template <class List>
    auto& Pick(List& choices) {
        return choices[Below(std::size(choices))];
    }

private:
    std::mt19937 m_random;
};

class RandomRunsDeathTest : public InGameDeathTest {
protected:
    void PlayRuns(const CInGame::Options& options,
                  const std::function<std::vector<GameStep>(CChance& chance)>& makeSteps) {
        const u32 ms = GetSetting("QZ_TEST_SECONDS", 5) * 1000, startMs = PlatTimeMs();
        u32 seed = GetSetting("QZ_TEST_SEED", 1);
        do {
            setenv("QZ_TEST_SEED", std::to_string(seed).c_str(), true);
            CChance chance(seed);
            Play(makeSteps(chance), options);
            if (HasFailure()) std::fprintf(stderr, "QZ_TEST_SEED=%u repeats this run\n", seed);
            ++seed;
        } while (!std::getenv("OWN_FOLDER") && !HasFailure() && PlatTimeMs() - startMs < ms);
    }
};
