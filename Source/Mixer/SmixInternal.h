#pragma once
#include <atomic>
#include <cmath>
#include <memory>
#include <new>

#include "Base/Lock.h"
#include "Mixer/Smix.h"

// What all of the mixing library shares: memory that may run out, formats and their sizes.

namespace Smix {

// Returns the result when it is a failure.
#define SMIX_TRY(call)                                           \
    do {                                                         \
        if (const i32 result_ = (call); result_) return result_; \
    } while (false)

// Sounds can be large and their sizes come from files, so this memory may be refused: null, then. Any thread.
class MemPool {
public:
    static void* alloc(std::size_t bytes, bool clear = true);
    static void* realloc(void* block, std::size_t bytes);  // the old block stays when it answers null
    static void free(void* block);
    static u64 currentBytes();
    static u64 peakBytes();
    static i64 threadBytes();  // of the calling thread: what it has taken less what of that was given back
};

// An owned block of elements that begins at a multiple of 16 bytes, as the mixing loops want it.
template <class T>
class TBuffer {
public:
    TBuffer() = default;
    ~TBuffer() { release(); }
    TBuffer(TBuffer&& other) noexcept { swap(other); }
    TBuffer& operator=(TBuffer&& other) noexcept {
        swap(other);
        return *this;
    }
    bool alloc(std::size_t count) {  // cleared; false when there is no memory
        release();
        m_data = static_cast<T*>(MemPool::alloc(count * sizeof(T)));
        m_count = m_data ? count : 0;
        return m_data;
    }
    void release() {
        MemPool::free(m_data);
        m_data = nullptr;
        m_count = 0;
    }
    void swap(TBuffer& other) noexcept {
        std::swap(m_data, other.m_data);
        std::swap(m_count, other.m_count);
    }
    T* data() const { return m_data; }
    std::size_t count() const { return m_count; }
    explicit operator bool() const { return m_data; }

private:
    T* m_data = nullptr;
    std::size_t m_count = 0;
};

constexpr u32 LENGTH_UNKNOWN = 0xFFFFFFFF;

inline bool isNumber(const Coord3f& vector) {  // and not a broken one that a caller has worked out
    return std::isfinite(vector.x + vector.y + vector.z);
}

// What a codec tells of the sound in a file.
struct WaveFormat {
    char name[256] = {};
    i32 format = FormatNone;
    i32 channels = 0;
    f32 frequency = 44100;
    u32 lengthBytes = 0;             // of the raw data
    u32 lengthPcm = 0;               // frames; LENGTH_UNKNOWN: it ends when it ends
    u32 blockAlign = 0;              // bytes
    u32 loopStart = 0, loopEnd = 0;  // frames; an end of 0: the last one
    u32 mode = 0;                    // ModeLoop... where the file says so
    u32 channelMask = 0;             // speakers; or one of these
};
constexpr u32 CHANNEL_MASK_ALL_MONO = 0x10000000;
constexpr u32 CHANNEL_MASK_ALL_STEREO = 0x20000000;  // left and right take turns

i32 formatBits(i32 format);  // of one sample; 0 when it is compressed or unknown
i32 samplesToBytes(u32 samples, u32* bytes, i32 channels, i32 format);
i32 bytesToSamples(u32 bytes, u32* samples, i32 channels, i32 format);
i32 speakerModeChannels(i32 speakerMode);  // 0: it has no number of its own

// Values of one format in another: to and from float only. Strides are in samples.
void convertFormat(void* destination, const void* source, i32 destinationFormat, i32 sourceFormat, u32 samples,
                   i32 destinationStride = 1, i32 sourceStride = 1, f32 volume = 1);

// How much of the processor's time a piece of work takes, in percent and smoothed.
class TimeStamp {
public:
    void stampIn();
    void stampOut(i32 smoothing = 95);  // percent that the past keeps
    void pause(bool isPaused);          // the work of others inside it; may nest
    f32 getUsage() const { return m_reported; }

private:
    u64 m_timeIn = 0, m_timeOut = 0, m_pausedAt = 0, m_excluded = 0;  // microseconds
    i32 m_nesting = 0;
    f32 m_total = 0, m_usage = 0;
    std::atomic<f32> m_reported{0};
    bool m_isRunning = false;
};

}  // namespace Smix
