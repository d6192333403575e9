#include "Sound/SndFilterInternal.h"

#include <algorithm>
#include <cstdlib>

// The history stays where it is when the sound is decoded again, since the game may be reading.
void CSndFilter::Init(const SndWaveFormat& format, u32 pcmBytes) {
    m_blockSamples = std::max(format.samplesPerSecond / 1000, 1u);
    if (m_history.empty()) m_history.resize(pcmBytes / 2 / m_blockSamples + READ_START + 2);
    m_writeIndex = 0;
}

void CSndFilter::Process(std::span<const u8> pcm) {
    m_hasData = true;
    for (std::size_t i = 0; i + 1 < pcm.size(); i += 2) {
        if (m_blockCount == m_blockSamples) {
            const f32 target = static_cast<f32>(m_blockPeak) * 0x1p-15f * 0.9f;
            m_velocity += std::clamp(target - m_level - m_velocity, -0.00004f, 0.00009f);
            const f32 level = std::clamp(m_level + m_velocity, 0.0f, 0.4f);
            if (level != m_level + m_velocity) m_velocity = 0;
            m_level = level;
            const u32 index = m_writeIndex;
            std::atomic_ref(m_history[index]).store(level, std::memory_order_relaxed);
            m_writeIndex = (index + 1) % static_cast<u32>(m_history.size());
            m_blockCount = 0;
            m_blockPeak = 0;
        }
        ++m_blockCount;
        m_blockPeak = std::max(m_blockPeak, std::abs(static_cast<i16>(pcm[i] | pcm[i + 1] << 8)));
    }
}

f32 CSndFilter::GetLevel() {
    if (!m_readStep || !m_hasData) return m_level;
    if (m_readIndex == m_writeIndex) return 0;
    const f32 level = std::atomic_ref(m_history[m_readIndex]).load(std::memory_order_relaxed);
    for (u32 i = 0; i < m_readStep && m_readIndex != m_writeIndex; ++i)
        m_readIndex = (m_readIndex + 1) % static_cast<u32>(m_history.size());
    return level;
}
