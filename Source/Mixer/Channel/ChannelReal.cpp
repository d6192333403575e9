#include <algorithm>
#include <cmath>

#include "Mixer/System/SystemInternal.h"

namespace Smix {

i32 ChannelReal::init(i32 index, SystemI* system, DSPI*) {
    m_index = index;
    m_system = system;
    return ResultOk;
}

void ChannelReal::attach(ChannelI* owner, SoundI* sound, i32 part) {
    const auto* sample = sound->isStream() ? nullptr : static_cast<Sample*>(sound);
    m_system->m_graph.lockDSP();  // the mixer may still be at the last block of what this voice has played before
    m_owner = owner;
    m_sound = sample && !sample->m_parts.empty() ? sample->m_parts[static_cast<u32>(part)] : sound;
    m_part = part;
    m_mode = sound->m_mode;
    m_loopStart = sound->m_loopStart;
    m_loopLength = sound->m_loopLength;
    m_loopCount = sound->m_loopCount;
    m_frame = 0;
    m_system->m_graph.unlockDSP();
}

i32 ChannelReal::stop() {
    m_flags = (m_flags & VoiceHeld) | VoiceStopped;
    return ResultOk;
}

bool ChannelReal::isPlaying() {
    return has(VoicePending | VoiceStarted);
}

f32 ChannelReal::getGain(f32 volume, u32 cardWork) const {
    const ChannelI& owner = *m_owner;
    const f32 share = m_mode & Mode3D ? owner.m_level3D : 0;
    f32 gain = volume * m_system->m_group.volume * (1 - share + share * owner.m_coneVolume);
    if (!(cardWork & CardFades)) gain *= 1 - share + share * owner.m_distanceVolume;
    if (!(cardWork & CardMuffles)) gain *= owner.m_directGain;
    return m_sound->m_group ? gain * m_sound->m_group->m_volume : gain;
}

f32 ChannelReal::getOpenness() const {
    return m_system->m_group.directGain * (1 - m_owner->m_directOcclusion);
}

f32 ChannelReal::getPitched(f32 frequency) const {
    const f32 share = m_mode & Mode3D ? m_owner->m_level3D : 0;
    const f32 pitched = frequency * (1 - share + share * m_owner->m_dopplerPitch) * m_system->m_group.pitch;
    return std::clamp(pitched, m_minFrequency, m_maxFrequency);
}

i32 ChannelReal::setPaused(bool isPaused) {
    setFlag(VoicePaused, isPaused);
    return ResultOk;
}

// Voices that only know a volume and a balance get the nearest to it.
i32 ChannelReal::setSpeakerMix(const SpeakerMix& mix) {
    if (!m_sound || !m_owner) return ResultBadHandle;
    const f32 levels[MAX_SPEAKERS] = {mix.frontLeft, mix.frontRight, mix.center,   mix.lfe,
                                      mix.backLeft,  mix.backRight,  mix.sideLeft, mix.sideRight};
    if (m_owner->getSound() && m_owner->getSound()->m_channels > 1) {
        SMIX_TRY(setVolume(levels[m_part % MAX_SPEAKERS]));
        return setPan(m_part & 1 ? 1 : -1);
    }
    f32 sum = 0;
    for (const f32 level : levels)
        sum += level;
    SMIX_TRY(setVolume(m_owner->m_volume * std::min(sum, 1.0f)));
    return setPan(std::clamp(
        mix.frontRight + mix.backRight + mix.sideRight - (mix.frontLeft + mix.backLeft + mix.sideLeft), -1.0f, 1.0f));
}

i32 ChannelReal::setSpeakerLevels(i32, const f32*, i32) {
    if (!m_owner || !m_owner->m_speakerLevels) return ResultBadHandle;
    const auto columns = static_cast<u32>(m_system->getFormat().maxInputChannels);
    f32 sum = 0, pan = 0;
    for (u32 speaker = 0; speaker < MAX_SPEAKERS; ++speaker) {
        const f32 level = m_owner->m_speakerLevels.data()[speaker * columns + static_cast<u32>(m_part) % columns];
        sum += std::abs(level);
        if (speaker == Center || speaker == LowFrequency) continue;
        pan += speaker & 1 ? level : -level;
    }
    SMIX_TRY(setVolume(m_owner->m_volume * std::min(sum, 1.0f)));
    return setPan(std::clamp(pan, -1.0f, 1.0f));
}

i32 ChannelReal::setOcclusion() {
    return setVolume(m_owner->has(ChannelMuted) ? 0 : m_owner->m_volume);
}

i32 ChannelReal::setMode(u32 flags) {
    if (m_mode & ModeHardware) flags &= ~(Mode2D | Mode3D);  // its voices are of one kind for good
    m_mode = mergeModes(m_mode, flags);
    return ResultOk;
}

i32 ChannelReal::setLoopPoints(u32 start, u32 length) {
    if (!m_sound) return ResultBadHandle;
    if (!length || start > m_sound->m_length || length > m_sound->m_length - start) return ResultBadParam;
    m_loopStart = start;
    m_loopLength = length;
    return ResultOk;
}

i32 ChannelReal::setLoopCount(i32 count) {
    m_loopCount = count;
    return ResultOk;
}

i32 ChannelReal::setFrame(u32 frame) {
    m_frame = frame;
    return ResultOk;
}

// ---- Pools ----
i32 ChannelPool::add(SystemI* system, DSPI* parent, std::unique_ptr<ChannelReal> voice) {
    SMIX_TRY(voice->init(getCount(), system, parent));
    m_voices.push_back(std::move(voice));
    return ResultOk;
}

i32 ChannelPool::allocate(ChannelReal** voices, i32 count, i32* got, bool includeHeld) {
    i32 found = 0;
    for (auto voice = m_voices.begin(); voice != m_voices.end() && found < count; ++voice) {
        ChannelReal& candidate = **voice;
        if (candidate.has(VoicePending | VoiceTaken) || (candidate.has(VoiceHeld) && !includeHeld)) continue;
        if (!candidate.isPlaying()) voices[found++] = &candidate;
    }
    if (got) *got = found;
    if (found < count || !count) return ResultNoFreeChannel;
    for (ChannelReal* voice : std::span(voices, static_cast<u32>(count))) {
        voice->setFlag(VoicePending | VoiceTaken, true);
        voice->setFlag(VoiceStopped | VoiceHeld, false);
    }
    return ResultOk;
}

i32 Output::getFreeChannel(u32 mode, ChannelReal** voices, i32 count, i32* got, bool includeHeld) {
    ChannelPool* pool = mode & Mode3D ? m_channelPool3D : m_channelPool2D;
    return pool ? pool->allocate(voices, count, got, includeHeld) : ResultNoFreeChannel;
}

// ---- Emulated voices ----
ChannelEmulated::~ChannelEmulated() {
    if (m_group) m_dspHead.release();
}

i32 ChannelEmulated::init(i32 index, SystemI* system, DSPI* parent) {
    SMIX_TRY(ChannelReal::init(index, system, parent));
    m_minFrequency = -m_maxFrequency;
    if (!parent) return ResultOk;
    static constexpr DSPDescription HEAD{.name = "EmulatedChannel DSPHead Unit"};
    SMIX_TRY(system->m_graph.createInPlace(HEAD, &m_dspHead));
    m_group = parent;
    m_dspHead.setIdle(true, true);
    return ResultOk;
}

i32 ChannelEmulated::alloc() {
    m_isReturning = false;
    if (!m_group) return ResultOk;
    SMIX_TRY(m_dspHead.queueDisconnect(nullptr));
    return m_group->addInputQueued(&m_dspHead);
}

i32 ChannelEmulated::stop() {
    if (m_group && !has(VoiceStopped)) {
        m_dspHead.setActive(false);
        m_dspHead.queueDisconnectAll(false, true);
        m_dspHead.setFlag(DSPReadThisTick, false);
        m_dspHead.setIdle(true, false);
    }
    return ChannelReal::stop();
}

void ChannelEmulated::advance(u32 elapsedMs) {
    if (has(VoicePaused) || !has(VoiceStarted) || m_owner->has(ChannelNoVoice) || m_mode & ModeVirtualFromStart) return;
    if (m_system->m_graph.getClock() < m_owner->m_startClock) return;

    i64 step = static_cast<i64>(m_owner->m_frequency * m_owner->m_dopplerPitch) * elapsedMs / 1000;
    if (m_isReturning) step = -step;
    const bool isForward = step >= 0;
    i64 frame = m_frame + step;

    const i64 start = m_loopStart, length = m_loopLength, end = start + length;
    const u32 mode = m_mode;
    i32 count = m_loopCount;
    bool isOver = false;
    if (length && (mode & ModeLoopNormal || (mode & ModeLoopBidi && count))) {
        while (!isOver && (isForward ? frame >= end : frame < start)) {
            if (!count) {
                isOver = true;
                frame = isForward ? end : start;
            } else if (mode & ModeLoopNormal) {
                frame += isForward ? -length : length;
            } else {
                m_isReturning = !m_isReturning;
                frame = std::clamp<i64>(m_frame, start, end - 1);
            }
            if (count > 0) --count;
        }
        m_loopCount = count;
    } else if (isForward ? frame >= m_sound->m_length : frame < 0) {
        isOver = true;
        frame = isForward ? m_sound->m_length : 0;
    }
    m_frame = static_cast<u32>(frame);
    if (isOver) setFlag(VoiceStarted, false);
}

}  // namespace Smix
