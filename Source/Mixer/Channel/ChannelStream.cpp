#include <algorithm>
#include <cstring>

#include "Mixer/File/CodecInternal.h"
#include "Mixer/Sound/StreamInternal.h"
#include "Mixer/System/SystemInternal.h"

namespace Smix {

template <class Call>
i32 ChannelStream::forEach(Call call) {
    i32 result = ResultOk;
    for (ChannelReal* voice : m_voices) {
        const i32 answer = call(*voice);
        if (!result) result = answer;
    }
    return result;
}

void ChannelStream::setVoices(ChannelReal* const* voices, i32 count) {
    const CAutoLock lock(m_stream.m_lock);
    m_system = m_stream.m_system;
    m_voices.assign(voices, voices + count);
    m_minFrequency = std::max(voices[0]->m_minFrequency, 100.0f);  // a file can't be read backwards
    m_maxFrequency = voices[0]->m_maxFrequency;
}

i32 ChannelStream::attachVoices() {
    Sample* ring = m_stream.getRing();
    i32 part = 0;
    return forEach([&](ChannelReal& voice) {
        voice.attach(m_owner, ring, part++);
        voice.m_mode = (m_mode & ~LOOP_MODES) | ModeLoopNormal;
        voice.m_loopStart = 0;
        voice.m_loopLength = ring->m_length;
        voice.m_loopCount = -1;
        return voice.alloc();
    });
}

// The other voices go on in the ring where these are.
i32 ChannelStream::replaceVoices(ChannelReal* const* voices, i32 count) {
    const CAutoLock lock(m_stream.m_lock);
    const u32 frame = m_voices.empty() ? 0 : m_voices[0]->getFrame();
    forEach([](ChannelReal& voice) { return voice.stop(); });
    setVoices(voices, count);
    SMIX_TRY(attachVoices());
    SMIX_TRY(forEach([&](ChannelReal& voice) { return voice.setFrame(frame); }));
    return start();
}

i32 ChannelStream::alloc() {
    const CAutoLock lock(m_stream.m_lock);
    SMIX_TRY(attachVoices());
    return seek(0);
}

i32 ChannelStream::start() {
    m_isOver = false;
    const bool isPaused = has(VoicePaused);
    return forEach([&](ChannelReal& voice) {
        voice.setFlag(VoicePaused, isPaused);
        const i32 result = voice.start();
        voice.setFlag(VoicePending, false);
        voice.setFlag(VoiceStarted, true);
        return result;
    });
}

i32 ChannelStream::stop() {
    const CAutoLock lock(m_stream.m_lock);
    m_isOver = true;
    const i32 result = forEach([](ChannelReal& voice) { return voice.stop(); });
    m_voices.clear();
    ChannelReal::stop();
    return result;
}

bool ChannelStream::isPlaying() {
    return !m_isOver && has(VoicePending | VoiceStarted);
}

i32 ChannelStream::update() {
    return forEach([](ChannelReal& voice) { return voice.update(); });
}

void ChannelStream::advance(u32 elapsedMs) {
    for (ChannelReal* voice : m_voices)
        voice->advance(elapsedMs);
}

// ---- Reading ahead ----
i32 ChannelStream::streamWork() {
    const CAutoLock lock(m_stream.m_lock);
    if (m_isOver || m_voices.empty()) return ResultOk;
    if (const i32 frame = m_pendingSeek.exchange(-1); frame >= 0) SMIX_TRY(seek(static_cast<u32>(frame)));

    const u32 length = m_stream.getRing()->m_length, frame = m_voices[0]->getFrame() % length;
    m_played = std::min(m_played + (frame + length - m_ringFrame) % length, m_decoded);
    m_ringFrame = frame;
    while (m_turns.size() > 1 && m_turns[1].count <= m_played)
        m_turns.pop_front();
    m_frame = m_turns[0].frame + static_cast<u32>(std::min(m_played, m_end) - m_turns[0].count);

    const i32 result = m_played < m_end ? fill() : ResultOk;
    if (!result && m_played < m_end) return ResultOk;
    if (result) m_stream.m_openState = OpenFailed;
    m_isOver = true;
    forEach([](ChannelReal& voice) { return voice.setPaused(true); });
    return result;
}

i32 ChannelStream::fill() {
    const u32 length = m_stream.getRing()->m_length;
    while (m_decoded - m_played + m_stream.m_chunkFrames <= length)
        SMIX_TRY(decodeChunk(m_stream.m_chunkFrames));
    return ResultOk;
}

i32 ChannelStream::decodeChunk(u32 frames) {
    Codec* codec = m_stream.m_codec.get();
    Sample* ring = m_stream.getRing();
    u8* chunk = m_stream.m_chunk.data();
    u32 frameBytes = 0;
    SMIX_TRY(samplesToBytes(1, &frameBytes, m_stream.m_channels, m_stream.m_format));

    u32 done = 0;
    while (done < frames && m_end == ~0ull) {
        const i32 loopCount = m_loopCount;
        const u32 mode = m_mode;
        const u64 loopEnd = u64{m_loopStart} + m_loopLength;
        const bool isLooping = mode & (ModeLoopNormal | ModeLoopBidi) && loopCount && m_loopLength;
        const u64 end = isLooping && m_next < loopEnd                                   ? loopEnd
                        : m_stream.m_length != LENGTH_UNKNOWN && codec->m_stopsAtLength ? m_stream.m_length
                                                                                        : ~0ull;
        const u32 wanted = static_cast<u32>(std::min<u64>(frames - done, end > m_next ? end - m_next : 0));
        u32 bytes = 0;
        i32 result = ResultOk;
        if (wanted) {
            result = m_stream.readData(chunk + done * frameBytes, wanted * frameBytes, &bytes);
            if (result && result != ResultFileEof) return result;
        }
        const u32 got = bytes / frameBytes;
        done += got;
        m_next += got;
        if (got && got == wanted && m_next < end) continue;
        if (isLooping && (got || m_next > m_loopStart)) {
            SMIX_TRY(m_stream.seekData(m_loopStart));
            m_next = m_loopStart;
            m_turns.push_back({m_decoded + done, m_next});
            if (loopCount > 0) {
                i32 expected = loopCount;
                m_loopCount.compare_exchange_strong(expected, loopCount - 1);
            }
        } else {
            m_end = m_decoded + done;
        }
    }
    std::memset(chunk + done * frameBytes, 0, (frames - done) * frameBytes);

    // Only the copying keeps the mixer waiting.
    void* parts[2] = {};
    u32 sizes[2] = {};
    const u32 offset = static_cast<u32>(m_decoded % ring->m_length) * frameBytes;
    SMIX_TRY(ring->lock(offset, frames * frameBytes, &parts[0], &parts[1], &sizes[0], &sizes[1]));
    m_system->m_graph.lockDSP();
    std::memcpy(parts[0], chunk, sizes[0]);
    if (sizes[1]) std::memcpy(parts[1], chunk + sizes[0], sizes[1]);
    m_system->m_graph.unlockDSP();
    SMIX_TRY(ring->unlock(parts[0], parts[1], sizes[0], sizes[1]));
    m_decoded += frames;
    return ResultOk;
}

i32 ChannelStream::seek(u32 frame) {
    const i32 result = m_stream.seekData(frame);
    if (result && (frame || m_next)) return result;  // what can't be sought may still play from its beginning
    m_decoded = m_played = 0;
    m_end = ~0ull;
    m_next = m_frame = frame;
    m_turns.assign(1, {0, frame});
    m_ringFrame = 0;
    SMIX_TRY(forEach([](ChannelReal& voice) { return voice.setFrame(0); }));
    return fill();
}

i32 ChannelStream::setFrame(u32 frame) {
    if (m_stream.m_mode & ModeNonBlocking) {
        m_pendingSeek = static_cast<i32>(frame);
        m_frame = frame;
        return ResultOk;
    }
    const CAutoLock lock(m_stream.m_lock);
    return seek(frame);
}

// ---- Settings go to the voices ----
i32 ChannelStream::setPaused(bool isPaused) {
    ChannelReal::setPaused(isPaused);
    return forEach([&](ChannelReal& voice) { return voice.setPaused(isPaused); });
}
i32 ChannelStream::setVolume(f32 volume) {
    return forEach([&](ChannelReal& voice) { return voice.setVolume(volume); });
}
i32 ChannelStream::setFrequency(f32 frequency) {
    return forEach([&](ChannelReal& voice) { return voice.setFrequency(frequency); });
}
i32 ChannelStream::setPan(f32 pan) {
    const bool isPair = m_voices.size() == 2;
    return forEach([&](ChannelReal& voice) { return voice.setPan(!isPair ? pan : voice.m_part & 1 ? 1.0f : -1.0f); });
}
i32 ChannelStream::setDelay() {
    return forEach([](ChannelReal& voice) { return voice.setDelay(); });
}
i32 ChannelStream::setSpeakerMix(const SpeakerMix& mix) {
    return forEach([&](ChannelReal& voice) { return voice.setSpeakerMix(mix); });
}
i32 ChannelStream::setSpeakerLevels(i32 row, const f32* levels, i32 count) {
    return forEach([&](ChannelReal& voice) { return voice.setSpeakerLevels(row, levels, count); });
}
i32 ChannelStream::setOcclusion() {
    return forEach([](ChannelReal& voice) { return voice.setOcclusion(); });
}
i32 ChannelStream::setReverb(i32 instance) {
    return forEach([&](ChannelReal& voice) { return voice.setReverb(instance); });
}
i32 ChannelStream::setMode(u32 flags) {
    ChannelReal::setMode(flags);
    return forEach([&](ChannelReal& voice) { return voice.setMode(flags & ~LOOP_MODES); });
}

}  // namespace Smix
