/*
 * Pulls one block of sound through the tree of units: each unit reads its inputs recursively,
 * mixes them or takes over a single block as it lies, then lets its own process work on the
 * result. Flags carry the state between units, telling whether a unit has already been read in
 * this tick and whether its block holds any signal.
 */
#include <algorithm>
#include <cstring>

#include "Mixer/Dsp/DSPInternal.h"

namespace Smix {

namespace {

void clear(f32* block, u32 frames, i32 channels) {
    std::memset(block, 0, std::size_t{frames} * channels * sizeof(f32));
}
void copy(f32* to, const f32* from, u32 frames, i32 channels) {
    std::memcpy(to, from, std::size_t{frames} * channels * sizeof(f32));
}

}  // namespace

// A unit writes into the buffer of its own level of the tree, and all that it reads lies on deeper levels. Where only
// one input speaks, and at its full level, its block goes up as it lies there.
i32 DSPFilter::read(f32* buffer, f32** outBuffer, u32* frames, i32 channels, i32* outChannels, i32 speakerMode) {
    // A unit with several outputs is asked more than once a tick. Later callers get the stored
    // block, so process runs once and its state moves on by one block only.
    if (has(DSPReadThisTick)) {
        *outBuffer = m_buffer;
        *outChannels = m_cachedChannels;
        return ResultOk;
    }
    *frames = std::min(*frames, m_graph->getFormat().blockLength);
    setFlag(DSPNoSignal, true);
    f32* const own = m_buffer ? m_buffer : buffer;
    f32* result = nullptr;
    i32 resultChannels = channels;
    const bool isFixed =
        m_description.category == DSPCategorySoundCard || m_description.category == DSPCategoryResampler;

    for (DSPConnectionI* connection = m_inputs.Head(); connection; connection = m_inputs.Next(connection)) {
        DSPI* input = connection->m_input;
        const u32 state = input->m_flags;
        // The mask demands that active is set and that neither idle nor a pending disconnect is.
        if ((state & (DSPActive | DSPIdle | DSPDisconnectPending)) == DSPActive && input->m_buffer) {
            f32* block = nullptr;
            i32 blockChannels = 0;
            // One voice that fails must not silence all others.
            const i32 failure = input->read(input->m_buffer, &block, frames, channels, &blockChannels, speakerMode);
            if (!failure && block && !input->has(DSPNoSignal)) {
                setFlag(DSPNoSignal, false);
                const bool isStraight = connection->isUnity(channels, blockChannels) ||
                                        (!connection->m_levelsSet && connection->m_volume == 1 && !isFixed);
                // A unit that processes a fixed number of channels cannot take a block of another
                // width as it lies; it has to be mixed.
                const bool isOther = hasProcess() && m_description.channels && m_description.channels != blockChannels;
                if (m_numInputs == 1 && isStraight && !isOther) {
                    connection->settle(channels, blockChannels, speakerMode);
                    result = block;
                    resultChannels = blockChannels;
                } else {
                    if (!result) clear(own, *frames, channels);
                    result = own;
                    connection->mix(own, block, channels, blockChannels, *frames, speakerMode);
                }
            }
        }
        input->setFlag(DSPReadThisTick, true);
    }
    if (!result) {  // an effect goes on with as many channels as it has heard
        result = own;
        if (m_numInputs && m_lastOutputChannels) resultChannels = m_lastOutputChannels;
        clear(own, *frames, resultChannels);
    }

    if (hasProcess() && !has(DSPBypass)) {
        const i32 inChannels = resultChannels;
        if (m_description.channels) resultChannels = m_description.channels;
        // When the width changes, input and output frames no longer lie at the same places, so
        // writing into the same buffer would overwrite samples still to be read. With equal widths
        // process works in place.
        const bool isInPlace = result == own && resultChannels != inChannels;
        f32* out = isInPlace ? m_graph->m_scratch.data() : own;
        // Clearing is left out where the output is also the input, which it would erase.
        if (m_description.channels && out != result) clear(out, *frames, resultChannels);
        process(result, out, *frames, inChannels, resultChannels);
        if (isInPlace) copy(own, out, *frames, resultChannels);
        result = own;
        // Even with silent inputs the block counts as signal, otherwise the reader above would
        // drop the tail of an echo.
        setFlag(DSPNoSignal, false);
    }
    // The early return above hands out the unit's own buffer, so a borrowed block must be copied
    // there if others will ask for it.
    if (result != own && m_numOutputs > 1) {
        copy(own, result, *frames, resultChannels);
        result = own;
    }
    if (m_history) writeHistory(result, *frames, resultChannels);
    m_cachedChannels = m_lastOutputChannels = resultChannels;
    *outBuffer = result;
    *outChannels = resultChannels;
    return ResultOk;
}

}  // namespace Smix
