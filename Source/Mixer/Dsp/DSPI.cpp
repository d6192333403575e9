/*
 * Gives units their common behaviour: checking descriptions, guarding parameters, and linking and
 * cutting the connections of the tree. Edits come in two forms, one that files a request with the
 * graph and one that changes the lists at once; the graph carries out the first by calling the
 * second. The immediate form needs the mix and request locks, and its lock argument tells whether
 * to take them or whether the caller has them. Linking passes levels down from a reader to its
 * inputs, and the level picks the shared buffer for a unit without its own.
 */
#include <algorithm>
#include <cstring>

#include "Mixer/Dsp/DSPInternal.h"

namespace Smix {

namespace {

// The mixer's lock and that of the requests, always in this order.
class EditLock {
public:
    // With isWanted false nothing is locked, because the caller already holds both.
    EditLock(CCritSect& mix, CCritSect& request, bool isWanted)
        : m_mix(isWanted ? &mix : nullptr), m_request(isWanted ? &request : nullptr) {
        if (m_mix) m_mix->Enter();
        if (m_request) m_request->Enter();
    }
    ~EditLock() {
        if (m_request) m_request->Leave();
        if (m_mix) m_mix->Leave();
    }
    EditLock(const EditLock&) = delete;
    EditLock& operator=(const EditLock&) = delete;

private:
    CCritSect* const m_mix;
    CCritSect* const m_request;
};

}  // namespace

i32 DSPI::read(f32*, f32**, u32*, i32, i32*, i32) {
    return ResultInternal;
}
i32 DSPI::connectSource(DSPI*) {
    return ResultDspConnection;
}

i32 DSPI::alloc(const DSPDescription& description) {
    if (!m_graph) return ResultUninitialised;
    const i32 channels = description.channels;
    if (channels < 0 || channels > MAX_MATRIX) return ResultBadParam;
    switch (description.category) {
        case DSPCategoryFilter:
            if (channels > m_graph->getFormat().outputChannels) return ResultTooManyChannels;
            break;
        case DSPCategorySoundCard:
        case DSPCategoryWaveTable:
            break;
        case DSPCategoryResampler:
            if (channels != 0) return ResultBadParam;
            break;
        default:
            // Categories 1 to 4 end up here and, unlike a filter, may not leave their channel
            // count at 0.
            if (description.category < 0 || description.category > DSPCategoryCodec || channels == 0)
                return ResultBadParam;
    }
    m_description = description;
    setActive(false);
    m_speakerMask = 0xFFFF;
    return ResultOk;
}

i32 DSPI::setPosition(u32 frame, bool processInputs) {
    // Inputs move before the unit itself. The first failure stops the walk, and units already
    // moved stay where they are.
    if (processInputs)
        for (DSPConnectionI* input = m_inputs.Head(); input; input = m_inputs.Next(input))
            SMIX_TRY(input->m_input->setPosition(frame, true));
    return onSetPosition(frame);
}

void DSPI::release() {
    if (!m_graph) return;
    DSPGraph& graph = *m_graph;
    // The callback runs while the unit is still whole and in its tree.
    if (graph.m_onUnitReleased) graph.m_onUnitReleased(graph.m_onUnitReleasedContext, this);
    {
        const EditLock lock(graph.m_mixLock, graph.m_requestLock, true);
        // A waiting request may point to this unit, so the queue is emptied before the unit goes.
        graph.flushRequests(true);
        remove();
        std::erase(graph.m_units, this);
        m_graph = nullptr;
        m_buffer = nullptr;
        m_bufferMemory.release();
        m_treeLevel = -1;
    }
    if (m_isOwnedByGraph) delete this;
}

i32 DSPI::setParameter(i32 index, f32 value) {
    const auto& parameters = m_description.parameters;
    if (parameters.empty()) return ResultUnimplemented;
    if (index < 0 || static_cast<u32>(index) >= parameters.size()) return ResultBadParam;
    return onSetParameter(index, std::clamp(value, parameters[index].min, parameters[index].max));
}

i32 DSPI::getParameter(i32 index, f32* value, char* text, i32 textLength) {
    if (m_description.parameters.empty()) return ResultUnimplemented;
    if (index < 0 || static_cast<u32>(index) >= m_description.parameters.size()) return ResultBadParam;
    f32 current = 0;
    char shown[32] = {};
    SMIX_TRY(onGetParameter(index, &current, shown));
    if (value) *value = current;
    if (text && textLength > 0) std::memcpy(text, shown, std::min(textLength, 16));
    return ResultOk;
}

i32 DSPI::setDefaults(f32 frequency, f32 volume, f32 pan, i32 priority) {
    m_defaultFrequency = frequency;
    m_defaultVolume = std::clamp(volume, 0.0f, 1.0f);
    m_defaultPan = std::clamp(pan, -1.0f, 1.0f);
    m_defaultPriority = std::clamp(priority, 0, 256);
    return ResultOk;
}

void DSPI::setIdle(bool isIdle, bool now) {
    // Going idle later only leaves a note, which updateTreeFlags picks up. Other calls act at once
    // and drop a waiting note, so waking a unit cancels the sleep asked for before.
    if (isIdle && !now) {
        m_idleRequest = true;
        return;
    }
    if (now && m_graph) m_graph->m_mixLock.Enter();
    m_idleRequest = false;
    setFlag(DSPIdle, isIdle);
    if (now && m_graph) m_graph->m_mixLock.Leave();
}

// ---- Connecting ----
i32 DSPI::checkInput(const DSPI* input) const {
    if (!input) return ResultBadParam;
    if (!m_graph) return ResultUninitialised;
    // A resampler wants its input to itself, so one that already has a reader is refused. The
    // sound card is the root and can't be an input.
    const bool isTaken = m_description.category == DSPCategoryResampler && input->m_numOutputs > 0;
    return isTaken || input->m_description.category == DSPCategorySoundCard ? ResultDspConnection : ResultOk;
}

i32 DSPI::addInputQueued(DSPI* input, bool checkCycle, const DSPConnectionI* levelsOf, DSPConnectionI** connection) {
    SMIX_TRY(checkInput(input));
    DSPConnectionI* added = nullptr;
    // The connection is taken now, so that the caller gets its pointer while the edge still waits.
    // A cycle is found only when the request is applied and isn't reported here.
    SMIX_TRY(m_graph->takeConnection(&added));
    if (levelsOf)
        added->copyFrom(*levelsOf);
    else
        added->reset();
    using Request = DSPGraph::Request;
    m_graph->queue({checkCycle ? Request::ADD_CHECKED : Request::ADD, this, input, added});
    if (connection) *connection = added;
    return ResultOk;
}

i32 DSPI::addInputImmediate(DSPI* input, bool checkCycle, DSPConnectionI* connection, DSPConnectionI** out, bool lock) {
    SMIX_TRY(checkInput(input));
    const EditLock edit(m_graph->m_mixLock, m_graph->m_requestLock, lock);
    // The new edge would close a loop if this unit is the input itself or lies somewhere below it.
    if (checkCycle && input->isReachable(this, false) == ResultOk) return ResultDspConnection;
    // Several readers in one tick need a block that nobody else writes to.
    if (input->m_numOutputs > 0 && !input->m_bufferMemory) SMIX_TRY(m_graph->allocBlock(&input->m_bufferMemory));
    if (!connection) {
        SMIX_TRY(m_graph->takeConnection(&connection));
        connection->reset();
    }
    connection->m_input = input;
    connection->m_output = this;
    m_inputs.Link(connection);
    input->m_outputs.Link(connection);
    ++m_numInputs;
    ++input->m_numOutputs;
    if (out) *out = connection;
    if (input->m_bufferMemory) input->m_buffer = input->m_bufferMemory.data();
    // A reader on level 2 puts its input on level 3. A reader in no tree has no level to pass on
    // yet.
    return m_treeLevel >= 0 ? input->setTreeLevel(m_treeLevel + 1) : ResultOk;
}

i32 DSPI::setTreeLevel(i32 level) {
    // Say its readers are on levels 1 and 3, so it stands on 4. If it moved up to 2, its inputs
    // would go to 3 and could write to the buffer that the reader on 3 mixes in.
    if (m_numOutputs > 1 && level < m_treeLevel) return ResultOk;  // it stays below all that read it
    m_treeLevel = level;
    if (m_bufferMemory)
        m_buffer = m_bufferMemory.data();
    else
        SMIX_TRY(m_graph->getLevelBuffer(level, &m_buffer));
    for (DSPConnectionI* input = m_inputs.Head(); input; input = m_inputs.Next(input))
        SMIX_TRY(input->m_input->setTreeLevel(level + 1));
    return ResultOk;
}

i32 DSPI::isReachable(DSPI* target, bool lock) {
    const EditLock edit(m_graph->m_mixLock, m_graph->m_requestLock, lock);
    // A unit reaches itself. ResultBadParam at the end just means not found.
    if (target == this) return ResultOk;
    for (DSPConnectionI* input = m_inputs.Head(); input; input = m_inputs.Next(input))
        if (input->m_input->isReachable(target, false) == ResultOk) return ResultOk;
    return ResultBadParam;
}

// ---- Disconnecting ----
i32 DSPI::queueDisconnect(DSPI* target) {
    if (!m_graph) return ResultUninitialised;
    m_graph->queue({DSPGraph::Request::DISCONNECT, this, target, nullptr});
    return ResultOk;
}

i32 DSPI::queueDisconnectAll(bool inputs, bool outputs) {
    if (!m_graph) return ResultUninitialised;
    using Request = DSPGraph::Request;
    if (inputs || outputs)
        m_graph->queue({!outputs  ? Request::DISCONNECT_INPUTS
                        : !inputs ? Request::DISCONNECT_OUTPUTS
                                  : Request::DISCONNECT_BOTH,
                        this, nullptr, nullptr});
    return ResultOk;
}

void DSPI::cut(DSPConnectionI* connection) {
    // Both ends are noted before the connection goes back to the pool. The loops of disconnectAll
    // end only if free also unlinks it. The input is no longer below the output, so each side has
    // its flags updated separately.
    DSPI* input = connection->m_input;
    DSPI* output = connection->m_output;
    --output->m_numInputs;
    --input->m_numOutputs;
    m_graph->m_connections.free(connection);
    output->updateTreeFlags();
    input->updateTreeFlags();
}

i32 DSPI::disconnectFrom(DSPI* target, DSPConnectionI* connection, bool lock) {
    if (!m_graph) return ResultUninitialised;
    if (!target) return disconnectAll(true, true, lock);
    const EditLock edit(m_graph->m_mixLock, m_graph->m_requestLock, lock);
    DSPConnectionI* found = m_inputs.Head();
    // A given connection decides alone. Otherwise the first one from the target is cut, and a
    // second edge between the same two units stays.
    while (found && (connection ? found != connection : found->m_input != target))
        found = m_inputs.Next(found);
    if (!found) return ResultDspNotFound;
    cut(found);
    return ResultOk;
}

i32 DSPI::disconnectAll(bool inputs, bool outputs, bool lock) {
    if (!m_graph) return ResultUninitialised;
    const EditLock edit(m_graph->m_mixLock, m_graph->m_requestLock, lock);
    while (inputs && !m_inputs.IsEmpty())
        cut(m_inputs.Head());
    while (outputs && !m_outputs.IsEmpty())
        cut(m_outputs.Head());
    return ResultOk;
}

i32 DSPI::remove() {
    if (!m_graph) return ResultUninitialised;
    const EditLock edit(m_graph->m_mixLock, m_graph->m_requestLock, true);
    // Only a unit with one input and one output is bridged; with two inputs, say, its edges are
    // just cut.
    if (m_numInputs != 1 || m_numOutputs != 1) return disconnectAll(true, true, false);
    DSPI* input = m_inputs.Head()->m_input;
    DSPI* output = m_outputs.Head()->m_output;
    setActive(false);
    SMIX_TRY(disconnectAll(true, true, false));
    // The new edge starts with reset levels, not those of the two that were cut. It needs no cycle
    // check, since the same path led through this unit before.
    return output->addInputImmediate(input, false, nullptr, nullptr, false);
}

// ---- Looking around ----
static i32 find(const TList<DSPConnectionI>& list, i32 count, i32 index, DSPConnectionI** found) {
    // An empty list gives ResultInternal, which tells it apart from an index out of range.
    if (index < 0 || index >= count) return count ? ResultBadParam : ResultInternal;
    *found = list.Head();
    while (index--)
        *found = list.Next(*found);
    return ResultOk;
}

i32 DSPI::getInput(i32 index, DSPI** unit, DSPConnectionI** connection, bool lock) {
    // Here lock means that waiting edits are applied first. The flush takes the mix lock, so it
    // has to come before the request lock.
    if (lock) m_graph->flushRequests(true);
    const CAutoLock request(m_graph->m_requestLock);
    DSPConnectionI* found = nullptr;
    SMIX_TRY(find(m_inputs, m_numInputs, index, &found));
    if (unit) *unit = found->m_input;
    if (connection) *connection = found;
    return ResultOk;
}

i32 DSPI::getOutput(i32 index, DSPI** unit, DSPConnectionI** connection, bool lock) {
    if (lock) m_graph->flushRequests(true);
    const CAutoLock request(m_graph->m_requestLock);
    DSPConnectionI* found = nullptr;
    SMIX_TRY(find(m_outputs, m_numOutputs, index, &found));
    if (unit) *unit = found->m_output;
    if (connection) *connection = found;
    return ResultOk;
}

i32 DSPI::getNumInputs(i32* count, bool lock) {
    if (!count) return ResultBadParam;
    if (lock) m_graph->flushRequests(true);
    const CAutoLock request(m_graph->m_requestLock);
    *count = m_numInputs;
    return ResultOk;
}

i32 DSPI::getNumOutputs(i32* count, bool lock) {
    if (!count) return ResultBadParam;
    if (lock) m_graph->flushRequests(true);
    const CAutoLock request(m_graph->m_requestLock);
    *count = m_numOutputs;
    return ResultOk;
}

void DSPI::updateTreeFlags() {
    for (DSPConnectionI* input = m_inputs.Head(); input; input = m_inputs.Next(input))
        input->m_input->updateTreeFlags();
    setFlag(DSPReadThisTick, false);
    // exchange reads and clears the note in one step, so a request from another thread is either
    // met now or kept for the next call.
    if (m_idleRequest.exchange(false)) setFlag(DSPIdle, true);
}

}  // namespace Smix
