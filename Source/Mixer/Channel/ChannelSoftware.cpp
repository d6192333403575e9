#include <algorithm>
#include <cmath>

#include "Mixer/System/SystemInternal.h"

namespace Smix {

constexpr f32 FULL_CUTOFF = 22050;

ChannelSoftware::~ChannelSoftware() {
    m_waveTable.release();
    if (m_lowPass) m_lowPass->release();
    m_dspHead.release();
}

i32 ChannelSoftware::init(i32 index, SystemI* system, DSPI* parent) {
    SMIX_TRY(ChannelPanned3D::init(index, system, parent));
    static constexpr DSPDescription HEAD{.name = "SMIX Channel DSPHead Unit"};
    static constexpr DSPDescription WAVE_TABLE{.name = "SMIX WaveTable Unit", .category = DSPCategoryWaveTable};
    DSPGraph& graph = system->m_graph;
    SMIX_TRY(graph.createInPlace(HEAD, &m_dspHead));
    SMIX_TRY(graph.createInPlace(WAVE_TABLE, &m_waveTable));
    m_group = parent;
    if (system->getInitFlags() & (InitSoftwareOcclusion | InitSoftwareHrtf)) {
        SMIX_TRY(graph.createByType(DSPTypeLowpassSimple, &m_lowPass));
        m_lowPass->setFlag(DSPBypass, true);
    }
    m_waveTable.m_outputRate = system->getFormat().rate;
    m_dspHead.setIdle(true, true);
    m_waveTable.setIdle(true, true);
    m_minFrequency = -m_maxFrequency;  // a sample can be played backwards
    return ResultOk;
}

i32 ChannelSoftware::alloc() {
    m_panAngle = 0;
    if (m_sound->m_mode & ModeCompressedSample) return ResultBadFormat;
    SMIX_TRY(m_dspHead.queueDisconnect(nullptr));
    if (m_lowPass) SMIX_TRY(m_lowPass->queueDisconnect(nullptr));
    SMIX_TRY(m_waveTable.queueDisconnect(nullptr));

    // The mixer may still be at the last block of what this voice has played before.
    DSPGraph& graph = m_system->m_graph;
    graph.lockDSP();
    m_waveTable.play(this, m_sound);
    m_dspHead.setIdle(false, false);
    m_waveTable.setIdle(false, false);
    m_dspHead.setActive(false);
    m_waveTable.setActive(false);
    if (m_lowPass) m_lowPass->setActive(false);
    graph.unlockDSP();

    if (m_group) SMIX_TRY(m_group->addInputQueued(&m_dspHead, true, nullptr, &m_groupConnection));
    if (m_lowPass) {
        SMIX_TRY(m_dspHead.addInputQueued(m_lowPass));
        SMIX_TRY(m_lowPass->addInputQueued(&m_waveTable));
    } else {
        SMIX_TRY(m_dspHead.addInputQueued(&m_waveTable));
    }
    m_reverbSource = m_system->getInitFlags() & InitReverbAfterEffects ? &m_dspHead : static_cast<DSPI*>(&m_waveTable);
    return connectReverbs();
}

i32 ChannelSoftware::start() {
    m_waveTable.setActive(true);
    if (m_lowPass) m_lowPass->setActive(true);
    return setPaused(has(VoicePaused));
}

i32 ChannelSoftware::stop() {
    if (!has(VoiceStopped) && m_reverbSource) {
        m_dspHead.setIdle(true, false);
        m_dspHead.setActive(false);
        m_dspHead.queueDisconnectAll(false, true);
        m_waveTable.setIdle(true, false);
        m_waveTable.setActive(false);
        m_waveTable.queueDisconnectAll(false, true);
        for (i32 i = 0; i < REVERB_INSTANCES && m_group; ++i) {
            for (ReverbI* reverb : m_system->getReverbs())
                if (ReverbI::Send* send = reverb->getSend(i, m_index)) *send = {};
        }
    }
    m_reverbSource = nullptr;
    m_groupConnection = nullptr;
    return ChannelReal::stop();
}

bool ChannelSoftware::isPlaying() {
    if (has(VoicePending)) return true;
    if (!has(VoiceStarted)) return false;
    if (!m_waveTable.has(DSPIdle) || m_waveTable.isIdleRequested() || isRingingOut()) return true;
    setFlag(VoiceStarted, false);
    return false;
}

i32 ChannelSoftware::setPaused(bool isPaused) {
    m_dspHead.setActive(!isPaused);
    if (m_reverbSource) m_reverbSource->setActive(!isPaused);
    return ChannelPanned3D::setPaused(isPaused);
}

// ---- Volume ----
i32 ChannelSoftware::setVolume(f32 volume) {
    if (m_part) return ResultOk;
    SMIX_TRY(updateVolume(volume));
    return updateReverbs(volume);
}

i32 ChannelSoftware::setOcclusion() {
    return setVolume(m_owner->has(ChannelMuted) ? 0 : m_owner->m_volume);
}

i32 ChannelSoftware::updateVolume(f32 volume) {
    return m_groupConnection ? m_groupConnection->setVolume(getGain(volume) * muffle()) : ResultOk;
}

f32 ChannelSoftware::muffle() {
    const f32 direct = getOpenness();
    if (!m_lowPass) return direct;
    f32 cutoff = FULL_CUTOFF;
    if (m_system->getInitFlags() & InitSoftwareHrtf) {
        const f32 start = m_system->m_hrtfStartAngle / 2, full = m_system->m_hrtfFullAngle / 2;
        const f32 lowest = m_system->m_hrtfMinCutoff;
        if (m_panAngle >= full) {
            cutoff = lowest;
        } else if (m_panAngle > start) {
            cutoff = lowest + (1 - (m_panAngle - start) / (full - start)) * (FULL_CUTOFF - lowest);
        }
    }
    const f32 share = m_mode & Mode3D ? m_owner->m_level3D : 0;
    cutoff = share * cutoff + (1 - share) * FULL_CUTOFF;
    const bool isOpen = direct >= 1 && cutoff >= FULL_CUTOFF;
    m_lowPass->setFlag(DSPBypass, isOpen);
    if (!isOpen) m_lowPass->setParameter(0, std::min(cutoff, direct * direct * FULL_CUTOFF));
    return 1;
}

i32 ChannelSoftware::updateReverbs(f32 volume) {
    for (ReverbI* reverb : m_system->getReverbs()) {
        if (reverb->getKind() != ReverbZoneBlend) SMIX_TRY(updateReverbMix(reverb, volume));
    }
    return ResultOk;
}

i32 ChannelSoftware::updateReverbMix(ReverbI* reverb, f32 volume) {
    const ChannelI& owner = *m_owner;
    const ChannelGroupI& group = m_system->m_group;
    const bool is3D = m_mode & Mode3D;
    const bool isGlobal = reverb == m_system->m_reverb.get();
    for (i32 i = 0; i < REVERB_INSTANCES; ++i) {
        const ReverbI::Send* send = reverb->getSend(i, m_index);
        if (!reverb->getUnit(i) || !send || !send->connection) continue;
        f32 gain =
            std::pow(10.0f, static_cast<f32>(owner.m_reverb[static_cast<u32>(i)].room) / 2000) * group.volume * volume;
        if (is3D) {
            gain *= (1 - owner.m_reverbOcclusion) * group.reverbGain * owner.m_distanceVolume;
            if (m_sound->m_group) gain *= m_sound->m_group->m_volume;
            if (isGlobal && m_system->m_isAmbientActive) gain = 0;  // the zones have taken over
            if (reverb->getKind() == ReverbZoneOwn) gain *= std::max(reverb->m_gain, send->presence);
        } else if (!isGlobal) {
            gain = 0;
        }
        SMIX_TRY(send->connection->setVolume(gain));
    }
    return ResultOk;
}

i32 ChannelSoftware::connectReverbs() {
    if (!m_group) return ResultOk;
    for (ReverbI* reverb : m_system->getReverbs()) {
        for (i32 i = 0; i < REVERB_INSTANCES; ++i) {
            ReverbI::Send* send = reverb->getSend(i, m_index);
            if (!send || send->connection || !reverb->getUnit(i)) continue;
            SMIX_TRY(reverb->getUnit(i)->addInputQueued(m_reverbSource, true, nullptr, &send->connection));
        }
    }
    return ResultOk;
}

i32 ChannelSoftware::setReverb(i32) {
    if (!m_reverbSource) return ResultOk;
    SMIX_TRY(connectReverbs());
    return setVolume(m_owner->has(ChannelMuted) ? 0 : m_owner->m_volume);
}

// ---- The rest ----
i32 ChannelSoftware::setFrequency(f32 frequency) {
    m_waveTable.setSpeed(getPitched(frequency));
    return ResultOk;
}

i32 ChannelSoftware::setPan(f32 pan) {
    if (!m_sound) return ResultBadHandle;
    return setSpeakerMix(getPanMix(pan, m_sound->m_channels, m_sound->m_channelMask));
}

i32 ChannelSoftware::setSpeakerMix(const SpeakerMix& mix) {
    if (!m_sound || !m_groupConnection) return ResultBadHandle;
    const u32 mask = m_sound->m_channelMask;
    f32 matrix[MAX_MATRIX * MAX_MATRIX] = {};
    i32 columns = 0;
    buildSpeakerMix(mix, m_system->getFormat().speakerMode, m_sound->m_channels,
                    mask == CHANNEL_MASK_ALL_MONO     ? 1
                    : mask == CHANNEL_MASK_ALL_STEREO ? 2
                                                      : 0,
                    matrix, &columns);
    return m_groupConnection->setLevels(matrix, columns);
}

i32 ChannelSoftware::setSpeakerLevels(i32 row, const f32* levels, i32 count) {
    if (!m_groupConnection) return ResultBadHandle;
    f32 matrix[MAX_MATRIX * MAX_MATRIX] = {};
    SMIX_TRY(m_groupConnection->getLevels(matrix, MAX_MATRIX));
    std::copy_n(levels, std::min(count, MAX_MATRIX), matrix + row * MAX_MATRIX);
    return m_groupConnection->setLevels(matrix, MAX_MATRIX);
}

i32 ChannelSoftware::setDelay() {
    m_waveTable.m_startClock = m_owner->m_startClock;
    m_waveTable.m_endClock = m_owner->m_endClock;
    return ResultOk;
}

i32 ChannelSoftware::setFrame(u32 frame) {
    return m_waveTable.setPosition(frame, false);
}

u32 ChannelSoftware::getFrame() {
    return m_waveTable.getFrame();
}

}  // namespace Smix
