/*
 * Turns blocks of a source into float output at a variable speed, through a ring of two blocks.
 * read works out which part of the tick is to sound, play runs a resampling kernel over the ring
 * and asks for a new block when one is left behind, and fill gets that block from the fetch of the
 * derived class. movePosition counts the position told to callers apart from the ring. In
 * DSPResamplerInput, fetch pulls what its input makes, possibly several times in a tick.
 */
#include "Mixer/Dsp/DSPResampler.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "Mixer/Dsp/EffectInternal.h"

namespace Smix {

constexpr u64 ONE = u64{1} << 32;
constexpr u64 STANDING = 256;  // at this speed or below, no block is ever left behind

i32 DSPResampler::alloc(const DSPDescription& description) {
    SMIX_TRY(DSPFilter::alloc(description));
    if (m_description.format == FormatNone) m_description.format = FormatFloat;
    m_channels = description.channels;
    m_blockLength = m_graph->getFormat().blockLength;
    u32 bytes = 0;
    // Leaves GUARD frames before the two blocks and 2 * GUARD behind them. Without a fixed channel
    // count it reserves for MAX_MATRIX, as m_channels is settled later.
    SMIX_TRY(samplesToBytes(2 * m_blockLength + 3 * GUARD, &bytes, m_channels ? m_channels : MAX_MATRIX,
                            m_description.format));
    if (!m_ring.alloc(bytes)) return ResultNoMemory;
    restart();
    return ResultOk;
}

void DSPResampler::restart() {
    m_endPosition = 0;
    m_readPosition = 0;
    m_fillPosition = 0;
    m_fillsPending = 2;
}

i32 DSPResampler::setPosition(u32 frame, bool processInputs) {
    SMIX_TRY(DSPFilter::setPosition(frame, processInputs));
    restart();
    m_position = u64{frame} << 32;
    return ResultOk;
}

i32 DSPResampler::setFrequency(f32 hz) {
    const f64 speed = f64{hz} / m_graph->getFormat().rate;  // no step may leave out a block
    // In 32.32 fixed point, 22050 Hz at a rate of 44100 is 0.5, stored as 1 << 31. The limit needs
    // m_blockLength, so alloc must come first.
    m_speed = static_cast<u64>(std::clamp(speed, 0.0, static_cast<f64>(m_blockLength)) * static_cast<f64>(ONE));
    return ResultOk;
}

void DSPResampler::fill() {
    for (; m_fillsPending > 0; --m_fillsPending) {
        const u32 start = m_fillPosition;
        const bool isEnding = !m_endPosition && !fetch(getFrame(start), m_blockLength);
        // Once the source has ended, further blocks are silence. m_endPosition is set only below
        // this, so the last real block is not wiped.
        if (m_endPosition) std::memset(getFrame(start), 0, m_blockLength * getFrameBytes());
        m_fillPosition = start ? 0 : m_blockLength;
        if (isEnding) m_endPosition = start + m_blockLength;
        // Repeats the start of the ring behind its end, because play wraps only GUARD frames past
        // the end and a kernel may look GUARD frames further.
        if (start == 0) std::memcpy(getFrame(2 * m_blockLength), getFrame(0), 2 * GUARD * getFrameBytes());
    }
}

// Answers whether the source goes on.
bool DSPResampler::play(f32* out, u32 frames) {
    while (frames) {
        fill();
        u32 count = frames;
        bool isEnd = false, isBoundary = false;
        if (m_speed > STANDING) {
            const u32 frame = static_cast<u32>(m_readPosition >> 32);
            // A block is left behind only GUARD frames past its end, as a kernel may still look
            // back. With blocks of 1024, position 1024 counts as block 0 and has 4 frames to go.
            const u32 block = frame < GUARD ? 0 : (frame - GUARD) / m_blockLength;
            u64 distance = (u64{(block + 1) * m_blockLength + GUARD} << 32) - m_readPosition;
            const u64 end = u64{m_endPosition} << 32;
            // An end below the read position lies in a block already refilled for the next round,
            // so it counts only after the wrap.
            const bool isLast = end > m_readPosition && end - m_readPosition <= distance;
            if (isLast) distance = end - m_readPosition;
            // Rounded up: 4 frames at speed 1.5 take 3 steps. The check against STANDING also
            // keeps a speed of 0 away from this division.
            const u64 needed = (distance + m_speed - 1) / m_speed;
            if (needed <= count) {
                count = static_cast<u32>(needed);
                (isLast ? isEnd : isBoundary) = true;
            }
        }
        const ResampleKernel kernel =
            m_speed == ONE ? resampleNone : getResampleKernel(m_graph->getFormat().resamplerMethod);
        kernel(out, count, getFrame(0), m_description.format, &m_readPosition, m_speed, m_channels);
        const u64 length = u64{2 * m_blockLength} << 32;
        if (m_readPosition >= length + (u64{GUARD} << 32)) m_readPosition -= length;
        if (isEnd) return false;
        if (isBoundary) ++m_fillsPending;
        out += std::size_t{count} * m_channels;
        frames -= count;
    }
    return true;
}

void DSPResampler::movePosition(u32 frames) {
    // Trims a loop that runs over the end: with length 1000, start 900 and loop length 200, 100
    // remain. The sum is made in 64 bits so that it can't overflow.
    if (u64{m_loopStart} + m_loopLength > m_length) m_loopLength = m_length - std::min(m_loopStart, m_length);
    const bool isLooping = (m_mode & ModeLoopNormal) && m_loopCount != 0;
    const u32 end = isLooping ? m_loopStart + m_loopLength : m_length;
    m_position += frames * m_speed;
    if (m_position >> 32 < end) return;
    if (isLooping || m_length == LENGTH_UNKNOWN)
        m_position -= u64{m_loopLength} << 32;
    else
        m_position = u64{m_length} << 32;
}

i32 DSPResampler::read(f32* buffer, f32** outBuffer, u32* frames, i32, i32* outChannels, i32) {
    if (has(DSPIdle)) return ResultOk;
    setFlag(DSPNoSignal, false);
    f32* const out = m_buffer ? m_buffer : buffer;
    *outBuffer = out;
    if (has(DSPReadThisTick)) {
        *outChannels = m_cachedChannels;
        return ResultOk;
    }
    *frames = std::min(*frames, m_graph->getFormat().blockLength);
    const u64 clock = m_graph->getClock();
    u32 count = *frames, silence = 0;  // that comes first
    // With clock 1000, 512 frames, start 1200 and stop 1300, count becomes 300 and silence 200, so
    // 100 frames play and the unit is idle from the next read on.
    if (m_stopClock && clock + count > m_stopClock) {
        count = m_stopClock > clock ? static_cast<u32>(m_stopClock - clock) : 0;
        setFlag(DSPIdle, true);
    }
    if (m_startClock > clock) silence = static_cast<u32>(std::min<u64>(count, m_startClock - clock));
    // Cleared as a whole, so that the frames before the start, after the stop and behind the
    // source's end are silent.
    std::memset(out, 0, std::size_t{*frames} * m_channels * sizeof(f32));
    if (const u32 wanted = count - silence) {
        if (!play(out + std::size_t{silence} * m_channels, wanted)) setFlag(DSPIdle, true);
        movePosition(wanted);
    }
    *outChannels = m_cachedChannels = m_lastOutputChannels = m_channels;
    return ResultOk;
}

// ---- Of another unit ----
i32 DSPResamplerInput::alloc(const DSPDescription& description) {
    SMIX_TRY(DSPResampler::alloc(description));
    return m_mixed.alloc(std::size_t{m_graph->getFormat().blockLength} * MAX_MATRIX) ? ResultOk : ResultNoMemory;
}

i32 DSPResamplerInput::connectSource(DSPI* source) {
    SMIX_TRY(addInputQueued(source));
    // m_channels sets the size of a frame in the ring, so the mixer must not see it change
    // halfway, and the frames of the old layout must go.
    const MixerLock lock(m_graph);
    const i32 channels = source->getDescription().channels;
    m_channels = channels ? channels : m_graph->getFormat().outputChannels;
    restart();
    return ResultOk;
}

i32 DSPResamplerInput::read(f32* buffer, f32** outBuffer, u32* frames, i32 channels, i32* outChannels,
                            i32 speakerMode) {
    if (m_channels == 0) m_channels = channels;
    // Kept for fetch, which is handed only a block and a frame count.
    m_speakerMode = speakerMode;
    return DSPResampler::read(buffer, outBuffer, frames, channels, outChannels, speakerMode);
}

bool DSPResamplerInput::fetch(void* block, u32 frames) {
    // Within one tick it may need several blocks, and each is a new one.
    for (DSPConnectionI* input = m_inputs.Head(); input; input = m_inputs.Next(input))
        input->m_input->updateTreeFlags();
    f32* const own = std::exchange(m_buffer, nullptr);  // there lies what it has made so far
    f32* mixed = nullptr;
    i32 channels = 0;
    const i32 result = DSPFilter::read(m_mixed.data(), &mixed, &frames, m_channels, &channels, m_speakerMode);
    m_buffer = own;
    // The copy is in floats, so the ring's format must be FormatFloat here. A failed read or
    // another channel count gives silence instead of frames of the wrong size.
    if (!result && channels == m_channels)
        std::memcpy(block, mixed, std::size_t{frames} * channels * sizeof(f32));
    else
        std::memset(block, 0, std::size_t{frames} * m_channels * sizeof(f32));
    setFlag(DSPNoSignal, false);
    // The source never counts as ended, so m_endPosition stays 0 and play does not report an end.
    return true;
}

}  // namespace Smix
