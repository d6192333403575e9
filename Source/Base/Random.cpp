/*
 * Supplies random numbers in two ways. The free functions look up the state of the current context
 * at each call and run from fixed seeds until RandSeed() changes them. CRandom carries its own
 * state and depends on no context.
 */
#include <atomic>

#include "Base/Assert.h"
#include "Base/Prop.h"
#include "Base/Time.h"

constexpr u32 SEED_W = 0x1F123BB5;
constexpr u32 SEED_Z = 0x159A55E5;

namespace {
// Two multiply-with-carry generators. The threads without a context share one object: what they read is
// then a matter of chance, which does no harm to random numbers.
struct RandomState {
    std::atomic<u32> w{SEED_W};
    std::atomic<u32> z{SEED_Z};
};
}  // namespace

static constinit RandomState s_default;

static void* RandomCreate() {
    return new RandomState;
}
static void RandomDestroy(void* state) {
    delete static_cast<RandomState*>(state);
}
static const CPropModule s_module(PROP_RANDOM, RandomCreate, RandomDestroy);

static RandomState* Current() {
    RandomState* context = PropIsDefault() ? &s_default : static_cast<RandomState*>(PropGetSlot(PROP_RANDOM));
    ASSERT(context);
    return context;
}

void RandSeed(u32 seed1, u32 seed2) {
    RandomState* context = Current();
    context->w = seed1 ? seed1 : SEED_W;
    // Zero is replaced because the step in RandU32() would turn it into zero again.
    context->z = seed2 ? seed2 : SEED_Z;
}

u32 RandU32() {
    RandomState* context = Current();
    u32 z = context->z.load(std::memory_order_relaxed);
    u32 w = context->w.load(std::memory_order_relaxed);
    // Fits in 32 bits: at most 36969 * 65535 + 65535 = 2422828950.
    z = 36969 * (z & 0xFFFF) + (z >> 16);
    if (!z) z = SEED_Z;
    w = 18000 * (w & 0xFFFF) + (w >> 16);
    if (!w) w = SEED_W;
    context->z.store(z, std::memory_order_relaxed);
    context->w.store(w, std::memory_order_relaxed);
    return (z << 16) + w;
}

u64 RandGetState() {
    const RandomState* context = Current();
    return u64{context->w} << 32 | context->z;
}

i32 RandInt(i32 lo, i32 hi) {
    ASSERT(lo < hi);
    return static_cast<i32>(static_cast<u32>(lo) + RandU32() % (static_cast<u32>(hi) - static_cast<u32>(lo)));
}

f32 RandFloat() {
    // The factor is a little less than 2^-32, so that even 0xFFFFFFFF, which rounds up to 2^32 as
    // f32, gives 1 - 2^-24 and not 1.
    return static_cast<f32>(RandU32()) * (0xFFFFFF / 0x1p56f);
}

f32 RandFloatRange(f32 min, f32 max) {
    return static_cast<f32>(min + f64{RandFloat()} * (f64{max} - f64{min}));
}

void CRandom::Init(u32 seed) {
    m_state = seed ? seed : 123'459'876;
}

// Not quite the textbook's step: the sequence depends on the cleared bit.
u32 CRandom::NextInt() {
    const u32 next = (48271 * m_state - m_state / 44488 * 0x7FFFFFFF) & 0x7FFFFFFF;
    m_state = next ? next : 123'459'876;
    return m_state;
}

f32 CRandom::Float() {
    // Reaches 1.0, unlike RandFloat(): 0x7FFFFFFF rounds up to 2^31 as f32.
    return static_cast<f32>(NextInt()) * 0x1p-31f;
}

i32 CRandom::Range(i32 lo, i32 hi) {
    ASSERT(lo <= hi);
    // Both ends belong to the range: 1 to 6 counts 6. The full range of i32 wraps to 0, which must
    // not become a divisor.
    const u32 count = static_cast<u32>(hi) - static_cast<u32>(lo) + 1;
    return static_cast<i32>(static_cast<u32>(lo) + (count ? NextInt() % count : NextInt()));
}
