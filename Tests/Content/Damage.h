#pragma once
#include <functional>
#include <random>
#include <span>
#include <vector>

#include "Base/Types.h"

// Files with changed bytes are used as the game uses them. Every run follows from its seed alone, and stands in a
// process that others may outlive:
//
//   TEST(MapDeathTest, Damage) {
//       DamageTry(60, [] { auto world = ...; return [world](CDamage& damage) { ... }; });
//   }
//
//   QZ_TEST_SEED=4711 build/dev/bin/TestContent --gtest_filter=DamageDeathTest.MapsThatCome   begins with this seed
//   QZ_TEST_SECONDS=3600 ...                                                    goes on for an hour

class CDamage {
public:
    explicit CDamage(u32 seed) : m_random(seed) {}

    u32 Below(u32 count) { return static_cast<u32>(m_random() % count); }
    f32 Between(f32 from, f32 to) { return from + (to - from) * static_cast<f32>(Below(1 << 20)) / (1 << 20); }
    // Of a chunk file, changes one chunk: the small ones are hit as often as the large ones.
    std::vector<u8> Change(std::span<const u8> file);

private:
    std::mt19937 m_random;
};

using DamageRun = std::function<bool(CDamage& damage)>;  // false: the file was refused
// `start` makes what the runs need, once in each process. A run that ends its process, or that doesn't end at all,
// fails the test with its seed; the others go on. So does it when nothing was used at all.
void DamageTry(u32 runs, const std::function<DamageRun()>& start);
