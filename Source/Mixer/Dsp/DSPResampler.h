#pragma once
#include "Mixer/Dsp/DSPInternal.h"

// A unit that plays a source at any speed. It fetches blocks in the source's own format and rate into a ring of two,
// and goes idle behind the last one. Clocks are those of the graph; loops only show in the position that it tells.

namespace Smix {

class DSPResampler : public DSPFilter {
public:
    i32 alloc(const DSPDescription& description) override;
    i32 read(f32* buffer, f32** outBuffer, u32* frames, i32 channels, i32* outChannels, i32 speakerMode) override;
    i32 setPosition(u32 frame, bool processInputs) override;
    i32 setFrequency(f32 hz);  // forwards only
    u32 getPosition() const { return static_cast<u32>(m_position >> 32); }

    u32 m_length = LENGTH_UNKNOWN;  // frames
    u32 m_loopStart = 0, m_loopLength = 0;
    i32 m_loopCount = 0;
    u32 m_mode = 0;
    u64 m_startClock = 0, m_stopClock = 0;  // 0: none

protected:
    // Fills a block with frames of m_channels channels; false when the source ends with it.
    virtual bool fetch(void* block, u32 frames) = 0;
    void restart();
    i32 m_channels = 0;

private:
    static constexpr u32 GUARD = 4;  // frames that the kernels may read beyond an end
    void fill();
    bool play(f32* out, u32 frames);
    void movePosition(u32 frames);
    u8* getFrame(u32 frame) { return m_ring.data() + std::size_t{frame + GUARD} * getFrameBytes(); }
    u32 getFrameBytes() const { return static_cast<u32>(m_channels * formatBits(m_description.format) / 8); }

    u64 m_position = 0, m_readPosition = 0, m_speed = 0;  // 32.32; of the source, and in the ring
    TBuffer<u8> m_ring;
    u32 m_blockLength = 0, m_fillPosition = 0;
    u32 m_endPosition = 0;  // 0: not reached yet
    i32 m_fillsPending = 2;
};

// Plays what its one input makes.
class DSPResamplerInput : public DSPResampler {
public:
    i32 alloc(const DSPDescription& description) override;
    i32 read(f32* buffer, f32** outBuffer, u32* frames, i32 channels, i32* outChannels, i32 speakerMode) override;
    i32 connectSource(DSPI* source) override;

private:
    bool fetch(void* block, u32 frames) override;
    TBuffer<f32> m_mixed;
    i32 m_speakerMode = 0;
};

}  // namespace Smix
