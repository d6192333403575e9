/*
 * Owns the tree of units and pulls sound through it. Other threads file their edits as requests; a
 * block starts by applying them, then reads the tree from the root down, then clears the marks of
 * units already read. Locks go api, mix, request, and a thread enters one again while it holds it,
 * as readFromMixer and readBlock both do with the mix lock. init builds the root with the target
 * as its input.
 */
#include <xmmintrin.h>

#include <algorithm>
#include <cstring>

#include "Mixer/Dsp/DSPInternal.h"
#include "Mixer/Dsp/DSPResampler.h"

namespace Smix {

namespace {

// Numbers next to nothing cost a hundred times the time of others, and filters that fade out are full of them.
class FlushTinyNumbers {
public:
    // 0x8000 turns tiny results into zero, 0x0040 does so with tiny operands. The register belongs
    // to the thread, so the destructor gives the caller its own setting back.
    FlushTinyNumbers() { _mm_setcsr(m_old | 0x8040); }
    ~FlushTinyNumbers() { _mm_setcsr(m_old); }
    FlushTinyNumbers(const FlushTinyNumbers&) = delete;
    FlushTinyNumbers& operator=(const FlushTinyNumbers&) = delete;

private:
    const u32 m_old = _mm_getcsr();
};

}  // namespace

i32 DSPGraph::init(const MixFormat& format, i32 connections) {
    close();
    if (format.rate <= 0 || format.blockLength == 0 || format.outputChannels < 1 ||
        format.outputChannels > MAX_SPEAKERS || !formatBits(format.format))
        return ResultBadParam;
    m_format = format;
    m_format.maxInputChannels = std::clamp(format.maxInputChannels, format.outputChannels, MAX_MATRIX);
    m_clock = 0;
    m_requests.reserve(MAX_REQUESTS);
    SMIX_TRY(m_connections.init(connections, format.outputChannels, MAX_MATRIX));
    SMIX_TRY(allocBlock(&m_scratch));

    const DSPDescription soundCard{
        .name = "SMIX SoundCard Unit", .channels = format.outputChannels, .category = DSPCategorySoundCard};
    SMIX_TRY(create(soundCard, &m_soundCard));
    // The root needs its level before the target is hooked up, since addInputImmediate passes
    // levels down only from a unit that has one. The target gets level 1.
    SMIX_TRY(m_soundCard->setTreeLevel(0));
    m_soundCard->setActive(true);
    SMIX_TRY(create({.name = "SMIX ChannelGroup Target Unit"}, &m_target));
    m_target->setDefaults(static_cast<f32>(format.rate), -1, -1, -1);
    m_target->setActive(true);
    return m_soundCard->addInputImmediate(m_target, false, nullptr, nullptr, true);
}

void DSPGraph::close() {
    flushRequests(true);
    // release() takes the unit out of m_units, which ends this loop. It also hands connections
    // back, so the pool closes only afterwards.
    while (!m_units.empty())
        m_units.back()->release();
    m_soundCard = m_target = nullptr;
    m_connections.close();
    m_levelBuffers.clear();
    m_scratch.release();
}

// ---- Units ----
i32 DSPGraph::createInPlace(const DSPDescription& description, DSPI* unit) {
    if (!unit) return ResultBadParam;
    // alloc refuses a unit without a graph, so the pointer is set first. It is taken back on
    // failure, which makes a later release() do nothing.
    unit->m_graph = this;
    i32 result = unit->alloc(description);
    if (!result) result = unit->onCreate();
    if (result) unit->m_graph = nullptr;
    return result;
}

i32 DSPGraph::create(const DSPDescription& description, DSPI** unit) {
    if (!unit) return ResultBadParam;
    *unit = nullptr;
    std::unique_ptr<DSPI> made;
    if (description.make)
        made = description.make();
    else if (description.category == DSPCategoryResampler)
        made = std::make_unique<DSPResamplerInput>();
    else
        made = std::make_unique<DSPFilter>();
    SMIX_TRY(createInPlace(description, made.get()));
    made->m_isOwnedByGraph = true;
    const CAutoLock request(m_requestLock);
    m_units.push_back(made.get());
    *unit = made.release();
    return ResultOk;
}

i32 DSPGraph::createByType(i32 type, DSPI** unit) {
    if (!unit) return ResultBadParam;
    *unit = nullptr;
    if (type == DSPTypeMixer) return create({.name = "SMIX Mixer unit", .type = DSPTypeMixer}, unit);
    for (const DSPDescription* description : getDescriptions())
        if (description->type == type) return create(*description, unit);
    return ResultPluginMissing;
}

i32 DSPGraph::allocBlock(TBuffer<f32>* buffer) const {
    return buffer->alloc(std::size_t{m_format.blockLength} * MAX_MATRIX) ? ResultOk : ResultNoMemory;
}

i32 DSPGraph::getLevelBuffer(i32 level, f32** buffer) {
    // Units on one level share this buffer, made on first use. The level must be 0 or more, as -1
    // would become a huge index.
    const u32 index = static_cast<u32>(level);
    if (m_levelBuffers.size() <= index) m_levelBuffers.resize(index + 1);
    if (!m_levelBuffers[index]) SMIX_TRY(allocBlock(&m_levelBuffers[index]));
    *buffer = m_levelBuffers[index].data();
    return ResultOk;
}

i32 DSPGraph::takeConnection(DSPConnectionI** connection) {
    const CAutoLock request(m_requestLock);
    return m_connections.alloc(connection);
}

// ---- Edits that wait ----
void DSPGraph::queue(const Request& request) {
    m_requestLock.Enter();
    // The request lock is let go before the flush, which takes the mix lock first. Waiting for
    // that with the request lock in hand could deadlock with the mixer. A full queue thus makes
    // its caller wait for the block being mixed.
    const bool isFull = m_requests.size() >= MAX_REQUESTS;
    m_requestLock.Leave();
    if (isFull) flushRequests(true);

    const CAutoLock lock(m_requestLock);
    m_requests.push_back(request);
    // The mixer leaves out at once what is to go.
    if (request.kind == Request::DISCONNECT)
        (request.target ? request.target : request.unit)->setFlag(DSPDisconnectPending, true);
    else if (request.kind == Request::DISCONNECT_OUTPUTS || request.kind == Request::DISCONNECT_BOTH)
        request.unit->setFlag(DSPDisconnectPending, true);
}

i32 DSPGraph::apply(const Request& request) {
    DSPI* unit = request.unit;
    i32 result = ResultOk;
    switch (request.kind) {
        case Request::ADD:
        case Request::ADD_CHECKED:
            // flushRequests already holds the locks, so none are asked for. The cycle check runs
            // now because earlier requests may have changed the tree since this one was queued.
            return unit->addInputImmediate(request.target, request.kind == Request::ADD_CHECKED, request.connection,
                                           nullptr, false);
        case Request::DISCONNECT:
            result = unit->disconnectFrom(request.target, nullptr, false);
            (request.target ? request.target : unit)->setFlag(DSPDisconnectPending, false);
            return result;
        case Request::DISCONNECT_INPUTS:
            return unit->disconnectAll(true, false, false);
        case Request::DISCONNECT_OUTPUTS:
        case Request::DISCONNECT_BOTH:
            result = unit->disconnectAll(request.kind == Request::DISCONNECT_BOTH, true, false);
            unit->setFlag(DSPDisconnectPending, false);
            return result;
    }
    return result;
}

i32 DSPGraph::flushRequests(bool lockMix) {
    if (lockMix) m_mixLock.Enter();
    m_requestLock.Enter();
    // Others wait for the mix lock, so only the mixing thread can get here during a read. Its
    // edits stay queued, and the lists it is walking don't change. m_isFlushing keeps a nested
    // call from clearing the requests under the loop.
    if (!m_isFlushing && !m_isReading) {
        m_isFlushing = true;
        for (const Request& request : m_requests)
            apply(request);  // who asked has gone on long ago
        m_requests.clear();
        m_isFlushing = false;
    }
    m_requestLock.Leave();
    if (lockMix) m_mixLock.Leave();
    return ResultOk;
}

// ---- Mixing ----
i32 DSPGraph::readBlock(DSPI* unit, i32 channels, i32 speakerMode, u32* frames, f32** block, i32* outChannels) {
    const FlushTinyNumbers flushTinyNumbers;
    const CAutoLock mix(m_mixLock);
    // This comes before m_isReading is set, which would hold the edits back.
    flushRequests(false);
    m_isReading = true;
    const i32 result = unit->read(nullptr, block, frames, channels, outChannels, speakerMode);
    m_isReading = false;
    // Clears the read marks, so that the next call makes a new block instead of handing out this
    // one.
    if (!result) unit->updateTreeFlags();
    return result;
}

i32 DSPGraph::readFromMixer(void* buffer, u32 frames) {
    if (!buffer || !frames || !m_soundCard) return ResultBadParam;
    const CAutoLock api(m_apiLock);
    const CAutoLock mix(m_mixLock);
    u32 frameBytes = 0;
    SMIX_TRY(samplesToBytes(1, &frameBytes, m_format.outputChannels, m_format.format));
    // A pass asks for all that is left and moves on by what it got: if 1024 of 1500 frames come
    // back, the next one asks for 476.
    for (u8* out = static_cast<u8*>(buffer); frames;) {
        u32 done = frames;
        f32* block = nullptr;
        i32 channels = 0;
        const i32 result =
            readBlock(m_soundCard, m_format.outputChannels, m_format.speakerMode, &done, &block, &channels);
        if (result) {
            // Blocks from earlier passes stay; only the rest is zeroed, and the clock doesn't
            // count it.
            std::memset(out, 0, std::size_t{frames} * frameBytes);
            return result;
        }
        if (m_format.format == FormatFloat)
            std::memcpy(out, block, std::size_t{done} * frameBytes);
        else
            convertFormat(out, block, m_format.format, FormatFloat, done * m_format.outputChannels);
        m_clock += done;
        out += std::size_t{done} * frameBytes;
        frames -= done;
    }
    return ResultOk;
}

}  // namespace Smix
