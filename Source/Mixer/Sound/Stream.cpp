/*
 * Sets a stream up around its ring and chunk buffer, and passes mode and loop changes on to its
 * one channel.
 */
#include "Mixer/Sound/StreamInternal.h"
#include "Mixer/System/SystemInternal.h"

namespace Smix {

Stream::~Stream() {
    if (m_system) m_system->removeStream(this);  // only now is nobody left who could add it
    delete m_ring;
}

i32 Stream::open(Sample* ring, u32 chunkFrames) {
    u32 bytes = 0;
    // Owned from here on, even if a step below fails; the destructor deletes it.
    m_ring = ring;
    m_chunkFrames = chunkFrames;
    SMIX_TRY(samplesToBytes(chunkFrames, &bytes, m_channels, m_format));
    return m_chunk.alloc(bytes) ? ResultOk : ResultNoMemory;
}

i32 Stream::setMode(u32 flags) {
    SMIX_TRY(SoundI::setMode(flags));
    // Without an owner the new mode is only stored.
    return m_channel.m_owner ? m_channel.setMode(flags) : ResultOk;
}

i32 Stream::setLoopCount(i32 count) {
    if (m_openState != OpenReady) return ResultNotReady;
    m_loopCount = count;
    return m_channel.setLoopCount(count);
}

}  // namespace Smix
