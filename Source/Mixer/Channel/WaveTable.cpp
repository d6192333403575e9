#include <algorithm>
#include <cmath>
#include <cstring>

#include "Mixer/System/SystemInternal.h"

namespace Smix {

// Positions and speeds are frames in 32.32 fixed point.
constexpr i64 ONE_FRAME = 1ll << 32;
constexpr i64 toPosition(i64 frames) {
    return frames * ONE_FRAME;
}

// A sound that plays others in an order is read sample by sample.
struct DSPWaveTable::Source {
    const u8* data;
    i64 offset;  // of its first frame in the whole sound, in frames
    i64 end;     // of what is played of it, in frames of its own
    i32 format;
    i32 channels;
    u32 frameBytes;
    i64 loopStart, loopLength;  // what follows the end; a length of 0: silence
    bool isMirrored;
};

void DSPWaveTable::play(ChannelReal* voice, const SoundI* sound) {
    m_voice = voice;
    m_sound = sound;
    m_position = 0;
    m_frame = 0;
    m_seek = NO_SEEK;
    m_isReturning = false;
    m_startClock = m_endClock = 0;
}

i32 DSPWaveTable::onSetPosition(u32 frame) {
    if (!m_sound) return ResultBadParam;
    m_seek = std::min(frame, m_sound->m_length);
    return ResultOk;
}

u32 DSPWaveTable::getFrame() const {
    const i64 seek = m_seek;
    return seek != NO_SEEK ? static_cast<u32>(seek) : m_frame.load();
}

void DSPWaveTable::setSpeed(f32 frequency) {
    m_speed = static_cast<i64>(static_cast<f64>(frequency) / m_outputRate * static_cast<f64>(ONE_FRAME));
}

bool DSPWaveTable::findSource(i64 frame, Source* source) const {
    const SoundI* sound = m_sound;
    i64 offset = 0;
    if (const auto sentence = m_sound->getSentence(); !sentence.empty()) {
        u32 inEntry = 0;
        const u32 entry = m_sound->findEntry(static_cast<u32>(frame), &inEntry);
        SoundI* part = nullptr;
        if (m_sound->getSubSound(sentence[entry].subSound, &part) || !part) return false;
        sound = part;
        offset = frame - inEntry;
    }
    const auto* sample = static_cast<const SampleSoftware*>(sound);
    if (!sample->getData() || sample->m_channels != m_sound->m_channels) return false;
    *source = {.data = sample->getData(),
               .offset = offset,
               .end = sample->m_length,
               .format = sample->m_format,
               .channels = sample->m_channels,
               .frameBytes = 0,
               .loopStart = 0,
               .loopLength = 0,
               .isMirrored = false};
    return !samplesToBytes(1, &source->frameBytes, sample->m_channels, sample->m_format);
}

// The kernels look at frames around the one that they play. At both ends of what is played they get a copy, in which
// what comes next follows: so nothing has to lie behind the data, and each channel may loop as it likes.
void DSPWaveTable::resampleEdge(f32* out, u32 frames, const Source& source, i64 speed) {
    constexpr i64 BEFORE = 2, ROOM = 16;
    alignas(16) u8 window[ROOM * MAX_VOICES * sizeof(f32)];
    const i64 first = (m_position >> 32) - source.offset - BEFORE;
    for (i64 i = 0; i < ROOM; ++i) {
        i64 frame = first + i;
        if (frame >= source.end && source.loopLength) {
            const i64 behind = frame - source.end;
            frame = source.isMirrored ? std::max<i64>(source.end - 1 - behind, 0)
                                      : source.loopStart + behind % source.loopLength;
        }
        u8* to = window + i * source.frameBytes;
        if (frame >= 0 && frame < source.end) {
            std::memcpy(to, source.data + frame * source.frameBytes, source.frameBytes);
        } else {
            std::memset(to, 0, source.frameBytes);
        }
    }
    const i64 base = (m_position & ~(ONE_FRAME - 1)) - BEFORE * ONE_FRAME;
    u64 position = static_cast<u64>(m_position - base);
    getResampleKernel(m_graph->getFormat().resamplerMethod)(out, frames, window, source.format, &position,
                                                            static_cast<u64>(speed), source.channels);
    m_position = base + static_cast<i64>(position);
}

// Until the position reaches the boundary, and at most `frames`. Answers how many it made.
u32 DSPWaveTable::resample(f32* out, u32 frames, const Source& source, i64 speed, i64 boundary) {
    constexpr i64 HEAD = 2, TAIL = 4;  // frames that the widest kernel needs on each side
    const i64 begin = source.offset * ONE_FRAME;
    const i64 safeFrom = begin + HEAD * ONE_FRAME, safeTo = begin + (source.end - TAIL) * ONE_FRAME;
    const auto framesTo = [&](i64 limit) {
        const i64 distance = speed < 0 ? m_position - limit : limit - m_position;
        return std::max<i64>((distance + std::abs(speed) - 1) / std::abs(speed), 1);
    };
    u32 done = 0;
    while (done < frames && (speed < 0 ? m_position > boundary : m_position < boundary)) {
        i64 count = std::min<i64>(framesTo(boundary), frames - done);
        f32* to = out + done * static_cast<u32>(source.channels);
        if (m_position >= safeFrom && m_position < safeTo) {
            count = std::min(count, framesTo(speed < 0 ? safeFrom : safeTo));
            u64 position = static_cast<u64>(m_position - begin);
            getResampleKernel(m_graph->getFormat().resamplerMethod)(to, static_cast<u32>(count), source.data,
                                                                    source.format, &position, static_cast<u64>(speed),
                                                                    source.channels);
            m_position = begin + static_cast<i64>(position);
        } else {
            constexpr i64 AHEAD = 8 * ONE_FRAME;  // which the copy holds; it has nothing to go back to
            count = speed < 0 ? 1 : std::min(count, std::max<i64>(AHEAD / speed, 1));
            resampleEdge(to, static_cast<u32>(count), source, speed);
        }
        done += static_cast<u32>(count);
    }
    return done;
}

i32 DSPWaveTable::read(f32* buffer, f32** outBuffer, u32* frames, i32 channels, i32* outChannels, i32) {
    f32* out = m_buffer ? m_buffer : buffer;
    *outBuffer = out;
    if (has(DSPReadThisTick)) {
        *outChannels = m_cachedChannels;
        setFlag(DSPNoSignal, false);
        return ResultOk;
    }
    *outChannels = m_lastOutputChannels = m_cachedChannels = m_sound ? m_sound->m_channels : channels;
    setFlag(DSPNoSignal, !m_sound);
    if (!m_sound) return ResultOk;

    *frames = std::min(*frames, m_graph->getFormat().blockLength);
    const u32 count = *frames, width = static_cast<u32>(m_cachedChannels);
    if (const i64 seek = m_seek.exchange(NO_SEEK); seek != NO_SEEK) m_position = seek * ONE_FRAME;

    // The clocks cut off the beginning and the end of the block.
    const u64 clock = m_graph->getClock(), startClock = m_startClock, endClock = m_endClock;
    u32 done = startClock > clock ? static_cast<u32>(std::min<u64>(startClock - clock, count)) : 0;
    const bool isLastBlock = endClock && endClock <= clock + count;
    const u32 last = !isLastBlock ? count : endClock > clock ? static_cast<u32>(endClock - clock) : 0;
    std::fill_n(out, done * width, 0.0f);

    bool isOver = false;
    while (done < last && !isOver) {
        const u32 mode = m_voice->m_mode;
        const i32 loopCount = m_voice->m_loopCount;
        const i64 loopStart = m_voice->m_loopStart, loopLength = m_voice->m_loopLength;
        const bool isLooping = mode & (ModeLoopNormal | ModeLoopBidi) && loopCount && loopLength;
        const bool isBidi = isLooping && !(mode & ModeLoopNormal);
        const i64 speed = isBidi && m_isReturning ? -m_speed : m_speed.load();
        const bool isBackward = speed < 0;
        const i64 soundEnd = isLooping ? loopStart + loopLength : m_sound->m_length;
        const i64 soundStart = isLooping ? loopStart : 0;

        const bool isStanding = isLooping && !speed;  // also where it would turn
        if (isStanding || (isBackward ? m_position > toPosition(soundStart) : m_position < toPosition(soundEnd))) {
            Source source;
            const i64 frame = (m_position - isBackward) >> 32;
            if (!findSource(std::min(frame, soundEnd - 1), &source)) break;
            source.end = std::min(source.end, soundEnd - source.offset);
            if (isLooping && source.offset + source.end == soundEnd && loopStart >= source.offset) {
                source.loopStart = loopStart - source.offset;
                source.loopLength = loopLength;
                source.isMirrored = isBidi;
            }
            f32* to = out + done * width;
            if (!speed) {  // it stands still
                resampleEdge(to, last - done, source, 0);
                done = last;
            } else {
                const i64 boundary = isBackward ? std::max(source.offset, soundStart) : source.offset + source.end;
                done += resample(to, last - done, source, speed, toPosition(boundary));
            }
            continue;
        }
        if (!isLooping) {
            m_position = toPosition(isBackward ? 0 : soundEnd);
            isOver = true;
            break;
        }
        const i64 start = toPosition(loopStart), length = toPosition(loopLength);
        if (isBidi) {
            m_isReturning = !m_isReturning;
            m_position = isBackward ? start : start + length;
        } else if (isBackward) {
            m_position = start + length - (start - m_position) % length;
        } else {
            m_position = start + (m_position - start) % length;
        }
        if (loopCount > 0) {
            i32 expected = loopCount;  // unless the caller has just set another
            m_voice->m_loopCount.compare_exchange_strong(expected, loopCount - 1);
        }
    }
    std::fill_n(out + done * width, (count - done) * width, 0.0f);
    m_frame = static_cast<u32>(std::max<i64>(m_position, 0) >> 32);
    if (done < last || isLastBlock || isOver) setIdle(true, false);
    return ResultOk;
}

}  // namespace Smix
