/*
 * Keeps one AvCharData for each agent id that AvCharDataGet was asked for. An array indexed by id
 * points to records in a pool, so growing the array doesn't move them. AvCharDataAdvance moves the
 * bars on at their rates, and AvCharDataShutdown gives everything back.
 */
#include "View/AvCharData.h"

#include <algorithm>

#include "Base/Array.h"
#include "Base/BlockPool.h"
#include "Game/Char/CharConstWire.h"

namespace {

struct Cache {
    TArray<AvCharData*> entries;  // by agent id; null: none
    CBlockPool pool;
};
Cache& State() {
    static Cache& cache = *new Cache;
    return cache;
}

// What is already below 0 doesn't get less.
f32 Change(f32* fraction, f32 amount) {
    // At -0.2 a loss of 0.1 changes nothing and answers 0; at 0.9 a gain of 0.3 stops at 1 and
    // answers 0.1.
    const f32 old = *fraction;
    *fraction = std::clamp(old + amount, std::min(old, 0.0f), 1.0f);
    return *fraction - old;
}

}  // namespace

f32 AvCharStat::GetShown() const {
    return std::clamp(std::min(value, predicted), 0.0f, 1.0f);
}

void AvCharStat::Advance(f32 seconds) {
    if (predictedRate != 0) Change(&predicted, predictedRate * seconds);
    if (valueRate != 0) Change(&value, valueRate * seconds);
}

f32 AvCharStat::Predict(f32 amount) {
    // A prediction above the reported value is out of date, so the amount counts from the lower of
    // the two.
    predicted = std::min(predicted, value);
    return Change(&predicted, amount);
}

void AvCharStat::SetMaximum(u32 newMaximum) {
    const f32 old = static_cast<f32>(maximum), now = static_cast<f32>(newMaximum);
    if (!newMaximum) {
        *this = {};
        return;
    }
    maximum = newMaximum;
    if (old == 0) return;
    const auto convert = [&](f32* fraction, f32* rate) {
        // From 100 to 120 points, 0.5 becomes 70 / 120 with 50 still missing; from 100 to 40 it
        // becomes -10 / 40, which GetShown turns into 0.
        const f32 points = old * *fraction + (now - old);
        *fraction = (now > old ? std::min(points, now) : points) / now;
        *rate *= old / now;
    };
    convert(&value, &valueRate);
    convert(&predicted, &predictedRate);
}

bool AvCharData::IsDead() const {
    return status & CHAR_STATUS_DEAD;
}

void AvCharData::Empty() {
    for (AvCharStat& stat : stats)
        stat.predicted = stat.predictedRate = 0;
}

AvCharData* AvCharDataGet(u32 agentId) {
    Cache& cache = State();
    if (agentId >= cache.entries.Count()) cache.entries.SetCountZeroed(agentId + 1);
    AvCharData*& entry = cache.entries[agentId];
    if (!entry) entry = cache.pool.New<AvCharData>();
    return entry;
}

const AvCharData* AvCharDataFind(u32 agentId) {
    const Cache& cache = State();
    return agentId < cache.entries.Count() ? cache.entries[agentId] : nullptr;
}

void AvCharDataAdvance(f32 seconds) {
    for (AvCharData* entry : State().entries) {
        if (!entry) continue;
        for (AvCharStat& stat : entry->stats)
            stat.Advance(seconds);
    }
}

void AvCharDataShutdown() {
    Cache& cache = State();
    for (AvCharData* entry : cache.entries)
        if (entry) cache.pool.Delete(entry);
    cache.entries.Clear();
    cache.pool.Release();
}
