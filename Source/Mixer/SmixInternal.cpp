/*
 * Keeps count of the library's memory, converts lengths and sample values between formats, and
 * measures processor load. Each block from MemPool has a header in front that tells its size and
 * the thread slot that pays for it; enter and leave keep the totals in step with what the C heap
 * gives and takes. The counters are atomic, so one thread may free what another has taken. The
 * length functions end in answer, which keeps LENGTH_UNKNOWN free as a mark. A TimeStamp wants
 * stampIn, then any pauses in pairs, then stampOut.
 */
#include "Mixer/SmixInternal.h"

#include <smmintrin.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>

#include "Platform/PlatTime.h"

namespace Smix {

// ---- Memory ----
namespace {

// Before every block; it keeps the block at a multiple of 16 bytes.
struct BlockHeader {
    // What the caller asked for, without the header.
    u64 size;
    u32 slot;
    u32 owner;  // a slot's next thread doesn't pay for the blocks of the last one
};
static_assert(sizeof(BlockHeader) == 16);
// The limit also keeps the sum of block and header from wrapping round.
constexpr std::size_t MAX_BLOCK = std::size_t{1} << 36;  // more than any sound has

struct ThreadSlot {
    std::atomic<bool> isTaken;
    std::atomic<u32> owner;
    std::atomic<i64> bytes;
};
constexpr u32 SLOT_SHARED = 32;  // by the threads that find no slot of their own
// constinit: the counters are ready before any constructor runs, so static objects may allocate
// too.
constinit ThreadSlot s_slots[SLOT_SHARED + 1];
constinit std::atomic<u64> s_currentBytes, s_peakBytes;

class ThreadMark {
public:
    ThreadMark() {
        // exchange answers the old value, so false means that this thread has just won the slot.
        // When all 32 are taken, the loop stops at SLOT_SHARED, which is never marked as taken.
        while (m_slot < SLOT_SHARED && s_slots[m_slot].isTaken.exchange(true))
            ++m_slot;
    }
    ~ThreadMark() {
        if (m_slot == SLOT_SHARED) return;
        // The order matters: the new owner number first, so that blocks still out no longer match;
        // then the count; and the slot is opened to other threads last.
        ++s_slots[m_slot].owner;
        s_slots[m_slot].bytes = 0;
        s_slots[m_slot].isTaken = false;
    }
    u32 get() const { return m_slot; }

private:
    u32 m_slot = 0;
};
thread_local const ThreadMark t_mark;

void* enter(BlockHeader* header, std::size_t bytes) {
    const u32 slot = t_mark.get();
    *header = {bytes, slot, s_slots[slot].owner};
    s_slots[slot].bytes += static_cast<i64>(bytes);
    // The sum that this very addition gave. Reading the counter again could include other threads'
    // blocks.
    const u64 current = s_currentBytes += bytes;
    u64 peak = s_peakBytes;
    // A failed exchange loads the newer peak into the variable, so the loop ends as soon as
    // another thread has stored one at least as high.
    while (peak < current && !s_peakBytes.compare_exchange_weak(peak, current)) {
    }
    return header + 1;
}

// Credits the slot that took the block, not the thread that frees it. If the slot has changed
// hands since, only the global total goes down.
void leave(const BlockHeader& header) {
    s_currentBytes -= header.size;
    ThreadSlot& slot = s_slots[header.slot];
    if (slot.owner == header.owner) slot.bytes -= static_cast<i64>(header.size);
}

}  // namespace

void* MemPool::alloc(std::size_t bytes, bool clear) {
    if (bytes > MAX_BLOCK) return nullptr;
    const std::size_t total = bytes + sizeof(BlockHeader);
    // For 0 bytes there is still a header to allocate, so the caller gets a block that is not null
    // and has to be freed.
    auto* header = static_cast<BlockHeader*>(clear ? std::calloc(1, total) : std::malloc(total));
    return header ? enter(header, bytes) : nullptr;
}

void* MemPool::realloc(void* block, std::size_t bytes) {
    if (!block) return alloc(bytes, false);
    if (bytes > MAX_BLOCK) return nullptr;
    BlockHeader* header = static_cast<BlockHeader*>(block) - 1;
    // Copied out, because std::realloc may free the old header. The counters change only after
    // success, so on failure the old block stays valid and counted.
    const BlockHeader old = *header;
    header = static_cast<BlockHeader*>(std::realloc(header, bytes + sizeof(BlockHeader)));
    if (!header) return nullptr;
    leave(old);
    // The block is now charged to the calling thread, whoever took it first. Bytes that were added
    // are not cleared.
    return enter(header, bytes);
}

void MemPool::free(void* block) {
    if (!block) return;
    BlockHeader* header = static_cast<BlockHeader*>(block) - 1;
    leave(*header);
    std::free(header);
}

u64 MemPool::currentBytes() {
    return s_currentBytes;
}
u64 MemPool::peakBytes() {
    return s_peakBytes;
}
i64 MemPool::threadBytes() {
    // Threads without a slot of their own read the sum of all that share the last one.
    return s_slots[t_mark.get()].bytes;
}

// ---- Formats ----
namespace {

struct Packing {  // of compressed data: so many samples of a channel in so many bytes
    u32 samples, bytes;
};

// Zero samples mean that the format has no such blocks; callers test for that before they divide.
Packing getPacking(i32 format) {
    switch (format) {
        case FormatBlock14:
            return {14, 8};
        case FormatBlock64:
            return {64, 36};
        case FormatBlock28:
            return {28, 16};
        default:
            return {};
    }
}

// A length too large is cut to 0xFFFFFFFE and reported as ResultBadParam, so a real number can't
// be taken for LENGTH_UNKNOWN.
i32 answer(u64 value, u32* result) {
    *result = static_cast<u32>(std::min<u64>(value, LENGTH_UNKNOWN - 1));
    return value < LENGTH_UNKNOWN ? ResultOk : ResultBadParam;
}

}  // namespace

i32 formatBits(i32 format) {
    // Indexed by EFormat, so it depends on the order from FormatNone to FormatFloat.
    constexpr i32 BITS[] = {0, 8, 16, 24, 32, 32};
    return format >= FormatPcm8 && format <= FormatFloat ? BITS[format] : 0;
}

// samples counts frames: 15 of stereo FormatPcm16 are 15 * 2 * 2 = 60 bytes. Zero channels are
// allowed and give 0.
i32 samplesToBytes(u32 samples, u32* bytes, i32 channels, i32 format) {
    *bytes = 0;
    if (channels < 0) return ResultBadParam;
    if (samples == LENGTH_UNKNOWN) {
        *bytes = LENGTH_UNKNOWN;
        return ResultOk;
    }
    if (const i32 bits = formatBits(format)) return answer(u64{samples} * (bits / 8) * channels, bytes);
    // Rounded up to whole blocks: 15 samples of mono FormatBlock14 need (15 + 13) / 14 = 2 blocks,
    // 16 bytes.
    if (const Packing packing = getPacking(format); packing.samples)
        return answer((u64{samples} + packing.samples - 1) / packing.samples * packing.bytes * channels, bytes);
    if (format == FormatStream9 || format == FormatStream10) return answer(samples, bytes);
    return format == FormatNone ? ResultOk : ResultBadFormat;
}

i32 bytesToSamples(u32 bytes, u32* samples, i32 channels, i32 format) {
    *samples = 0;
    // Zero is refused here, unlike in samplesToBytes, because the channels are a divisor.
    if (channels <= 0) return ResultBadParam;
    if (bytes == LENGTH_UNKNOWN) {
        *samples = LENGTH_UNKNOWN;
        return ResultOk;
    }
    if (const i32 bits = formatBits(format)) return answer(bytes / (bits / 8) / channels, samples);
    // Multiplied before dividing, so part of a block counts in proportion: 12 bytes of mono
    // FormatBlock14 give 12 * 14 / 8 = 21.
    if (const Packing packing = getPacking(format); packing.samples)
        return answer(u64{bytes} * packing.samples / packing.bytes / channels, samples);
    if (format == FormatStream9 || format == FormatStream10) return answer(bytes, samples);
    return ResultBadFormat;
}

i32 speakerModeChannels(i32 speakerMode) {
    // Indexed by ESpeakerMode; SpeakerMatrix gives 2, as its surround is folded.
    constexpr i32 CHANNELS[] = {0, 1, 2, 4, 5, 6, 8, 2};
    return speakerMode >= SpeakerRaw && speakerMode <= SpeakerMatrix ? CHANNELS[speakerMode] : 0;
}

namespace {

// To whole numbers, towards zero. The caller has limited the value.
i32 truncate(f32 value, f32 scale, f32 least, f32 most) {
    // Clamped before the cast, since a float that doesn't fit an i32 has no defined result. At
    // scale 32768, 1.0 becomes 32767.
    return static_cast<i32>(std::clamp(value * scale, least, most));
}

void convertTo16(i16* out, const f32* in, u32 samples, f32 scale) {
    const __m128 factor = _mm_set1_ps(scale), most = _mm_set1_ps(32767), least = _mm_set1_ps(-32768);
    u32 i = 0;
    for (; i + 8 <= samples; i += 8) {
        __m128 a = _mm_mul_ps(_mm_loadu_ps(in + i), factor), b = _mm_mul_ps(_mm_loadu_ps(in + i + 4), factor);
        // The limits come before the conversion: a value too large for an i32 would turn into the
        // most negative one, and a loud peak would flip its sign.
        a = _mm_max_ps(_mm_min_ps(a, most), least);
        b = _mm_max_ps(_mm_min_ps(b, most), least);
        _mm_storeu_si128(reinterpret_cast<__m128i*>(out + i),
                         _mm_packs_epi32(_mm_cvttps_epi32(a), _mm_cvttps_epi32(b)));
    }
    // What is left over from the groups of eight: of 20 samples, the last 4.
    for (; i < samples; ++i)
        out[i] = static_cast<i16>(truncate(in[i], scale, -32768, 32767));
}

void convertFrom16(f32* out, const i16* in, u32 samples, f32 scale) {
    const __m128 factor = _mm_set1_ps(scale);
    u32 i = 0;
    for (; i + 4 <= samples; i += 4) {
        // Reads exactly 8 bytes, four samples, so it doesn't run past the end of the source.
        const __m128i four = _mm_cvtepi16_epi32(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(in + i)));
        _mm_storeu_ps(out + i, _mm_mul_ps(_mm_cvtepi32_ps(four), factor));
    }
    for (; i < samples; ++i)
        out[i] = in[i] * scale;
}

}  // namespace

// When neither side is a float, or the format is not listed, nothing is written. The strides let
// one channel be picked out of interleaved data: a stride of 2 walks one side of stereo.
void convertFormat(void* destination, const void* source, i32 destinationFormat, i32 sourceFormat, u32 samples,
                   i32 destinationStride, i32 sourceStride, f32 volume) {
    const auto each = [=](auto* out, const auto* in, auto&& convert) {
        for (u32 i = 0; i < samples; ++i, out += destinationStride, in += sourceStride)
            *out = convert(*in);
    };
    // Bytes only, so it is 3 bytes long without padding and a stride steps over packed samples.
    // Only the high byte has a sign: FF FF FF is -65536 + 65280 + 255 = -1.
    struct Bytes3 {
        u8 low, middle;
        i8 high;
    };
    if (destinationFormat == FormatFloat && sourceFormat != FormatFloat) {
        auto* out = static_cast<f32*>(destination);
        // Volume and range in one factor. The result is not limited: -32768 at volume 2 becomes
        // -2.
        const auto scale = [=](f32 full) { return volume / full; };
        switch (sourceFormat) {
            case FormatPcm8:
                return each(out, static_cast<const i8*>(source), [v = scale(128)](i8 x) { return x * v; });
            case FormatPcm16:
                if (destinationStride == 1 && sourceStride == 1)
                    return convertFrom16(out, static_cast<const i16*>(source), samples, scale(32768));
                return each(out, static_cast<const i16*>(source), [v = scale(32768)](i16 x) { return x * v; });
            case FormatPcm24:
                return each(out, static_cast<const Bytes3*>(source), [v = scale(8388608)](Bytes3 x) {
                    return static_cast<f32>(x.high * 65536 + x.middle * 256 + x.low) * v;
                });
            case FormatPcm32:
                return each(out, static_cast<const i32*>(source),
                            [v = scale(2147483648.0f)](i32 x) { return static_cast<f32>(x) * v; });
        }
        return;
    }
    if (sourceFormat != FormatFloat) return;
    auto* in = static_cast<const f32*>(source);
    switch (destinationFormat) {
        case FormatPcm8:
            return each(static_cast<i8*>(destination), in,
                        [=](f32 x) { return static_cast<i8>(truncate(x * volume, 128, -128, 127)); });
        case FormatPcm16:
            if (destinationStride == 1 && sourceStride == 1)
                return convertTo16(static_cast<i16*>(destination), in, samples, volume * 32768);
            return each(static_cast<i16*>(destination), in,
                        [=](f32 x) { return static_cast<i16>(truncate(x * volume, 32768, -32768, 32767)); });
        case FormatPcm24:
            return each(static_cast<Bytes3*>(destination), in, [=](f32 x) {
                const i32 value = truncate(x * volume, 8388608, -8388608, 8388607);
                return Bytes3{static_cast<u8>(value), static_cast<u8>(value >> 8), static_cast<i8>(value >> 16)};
            });
        case FormatPcm32:
            return each(static_cast<i32*>(destination), in, [=](f32 x) {
                // In f64, because an f32 can't hold 2147483647 and would round it up to a value
                // that doesn't fit.
                const f64 value = f64{x} * volume * 2147483648.0;
                return static_cast<i32>(std::clamp(value, -2147483647.0, 2147483647.0));
            });
        case FormatFloat:
            return each(static_cast<f32*>(destination), in, [=](f32 x) { return std::clamp(x * volume, -1.0f, 1.0f); });
    }
}

// ---- Meter ----
static u64 getMicroseconds() {
    // The ticks of one microsecond are worked out first, so the counter's frequency has to be a
    // whole multiple of a million.
    return PlatTimeCounter() / (PLAT_COUNTER_FREQUENCY / 1'000'000);
}

void TimeStamp::stampIn() {
    m_timeIn = getMicroseconds();
    m_isRunning = true;
}

// Both sums fade by the same factor. With 2000 of work every 10000 microseconds, m_total settles
// at 200000, each call adds 2000 * 100 / (0.05 * 200000) = 20, m_usage settles at 400 and 20
// percent is reported. smoothing has to stay below 100, or the divisor becomes 0.
void TimeStamp::stampOut(i32 smoothing) {
    const f32 kept = static_cast<f32>(smoothing) * 0.01f;
    const u64 now = getMicroseconds();
    if (m_timeOut) {  // the first time, there is no span yet to measure against
        m_total = kept * m_total + (now > m_timeOut ? static_cast<f32>(now - m_timeOut) : 0);
        m_usage *= kept;
        // Compared before subtracting, as the times are unsigned and would wrap.
        if (now > m_timeIn + m_excluded && m_total > 0)
            m_usage += static_cast<f32>(now - m_excluded - m_timeIn) * 100 / ((1 - kept) * m_total);
    }
    m_timeOut = now;
    m_excluded = 0;
    m_nesting = 0;
    m_isRunning = false;
    // The one atomic field, so getUsage may be called from another thread; the rest belongs to the
    // thread that stamps.
    m_reported = (1 - kept) * m_usage;
}

void TimeStamp::pause(bool isPaused) {
    if (!m_isRunning) return;
    if (isPaused) {
        // Only the outermost pair is timed: a pause from 100 to 150 with another from 120 to 130
        // inside it excludes 50.
        if (m_nesting++ == 0) m_pausedAt = getMicroseconds();
    } else if (m_nesting > 0 && --m_nesting == 0) {
        m_excluded += getMicroseconds() - m_pausedAt;
    }
}

}  // namespace Smix
