#include <algorithm>

#include "Mixer/Output/OutputInternal.h"

namespace Smix {

i32 PolledMixer::start(Output* output, i32 blockCount, bool isDriven) {
    m_output = output;
    m_nextBlock = 0;
    m_blockCount = static_cast<u32>(blockCount + output->m_extraBlocks);
    const MixFormat& format = output->m_graph->getFormat();
    const f32 blockMs = format.blockLength * 1000.0f / format.rate;
    const u32 sleepMs = blockMs >= 20 ? 10 : std::max(static_cast<u32>(blockMs / 3), 1u);
    return m_thread.start(
        u"SMIX mixer", [](void* self) { static_cast<PolledMixer*>(self)->mixStep(); }, this, PLAT_PRIORITY_REALTIME,
        isDriven, isDriven ? 0 : sleepMs);
}

void PolledMixer::stop() {
    m_thread.stop();
}

void PolledMixer::wake() {
    m_thread.wake();
}

// Fills every block that has been played since the last time. Extra blocks make the ring longer than the delay, so that
// a thread that wakes late finds sound in them.
i32 PolledMixer::mixStep() {
    DSPGraph& graph = *m_output->m_graph;
    const MixFormat& format = graph.getFormat();
    u32 position = 0, blockBytes = 0;
    SMIX_TRY(m_output->getPosition(&position));
    if (m_output->m_resumeAt >= 0) m_nextBlock = static_cast<u32>(std::exchange(m_output->m_resumeAt, -1));
    SMIX_TRY(samplesToBytes(format.blockLength, &blockBytes, format.outputChannels, format.format));
    const u32 frameBytes = blockBytes / format.blockLength;
    const u32 current = position / format.blockLength % m_blockCount;
    graph.m_meter.stampIn();
    i32 result = ResultOk;
    while (m_nextBlock != current && !result) {
        const u32 block = (m_nextBlock + m_blockCount - m_output->m_extraBlocks) % m_blockCount;
        RingArea area;
        result = m_output->lock(block * blockBytes, blockBytes, &area);
        if (result || area.first.empty()) break;  // no room: the next step tries again
        result = graph.readFromMixer(area.first.data(), static_cast<u32>(area.first.size()) / frameBytes);
        m_output->unlock(area);
        m_output->postMix();
        m_nextBlock = (m_nextBlock + 1) % m_blockCount;
    }
    graph.m_meter.stampOut();
    return result;
}

}  // namespace Smix
