#pragma once
#include <array>
#include <atomic>
#include <memory>
#include <span>
#include <vector>

#include "Base/List.h"
#include "Mixer/SmixInternal.h"

// The mixer is a tree of units. A unit makes a block of interleaved floats out of what its inputs make; the output asks
// the root for one block after the other, and the root asks its inputs. A connection carries a volume and a matrix of
// levels. Units that are read by several others compute once a block.
//
//   DSPI* echo = nullptr;
//   graph.createByType(DSPTypeEcho, &echo);
//   head->addInputQueued(echo);           // the mixer sees it from its next block on
//   echo->setActive(true);
//
// Any thread may edit the graph: edits wait in a queue until the mixer is between two blocks.

namespace Smix {

class DSPI;
class DSPGraph;
class DSPConnectionI;

constexpr i32 MAX_SPEAKERS = 8;
constexpr i32 MAX_MATRIX = 16;  // rows and columns

struct MixFormat {
    i32 rate = 48000;
    i32 format = FormatPcm16;  // of what the output gets
    i32 outputChannels = 2;
    i32 maxInputChannels = 6;
    i32 speakerMode = SpeakerStereo;
    i32 resamplerMethod = 1;  // 0 none, 1 linear, 2 cubic, 3 spline
    u32 blockLength = 1024;   // frames
};

enum EDSPType : i32 {
    DSPTypeNone = 0,
    DSPTypeMixer = 1,
    DSPTypeOscillator = 2,
    DSPTypeLowpass = 3,
    DSPTypeItLowpass = 4,
    DSPTypeHighpass = 5,
    DSPTypeEcho = 6,
    DSPTypeFlange = 7,
    DSPTypeDistortion = 8,
    DSPTypeNormalize = 9,
    DSPTypeParamEq = 10,
    DSPTypePitchShifter = 11,
    DSPTypeChorus = 12,
    DSPTypeReverb = 13,
    DSPTypeItEcho = 16,
    DSPTypeCompressor = 17,
    DSPTypeSfxReverb = 18,
    DSPTypeLowpassSimple = 19,
};

enum EDSPCategory : i32 {
    DSPCategoryFilter = 0,
    DSPCategoryCodec = 4,
    DSPCategorySoundCard = 5,
    DSPCategoryWaveTable = 6,
    DSPCategoryResampler = 7,
};

struct DSPParameterDesc {
    f32 min, max, defaultValue;
    const char* name;   // at most 15 characters, as the label
    const char* label;  // the unit
    const char* description;
};

// What a kind of unit is. It outlives its units.
struct DSPDescription {
    const char* name = "";
    i32 type = DSPTypeNone;
    i32 channels = 0;  // it always puts out this many; 0: as many as come in
    i32 category = DSPCategoryFilter;
    std::span<const DSPParameterDesc> parameters = {};
    std::unique_ptr<DSPI> (*make)() = nullptr;  // null: a plain DSPFilter
    i32 format = FormatFloat;                   // of what a unit fetches from its source
};

enum EDSPFlag : u32 {
    DSPReadThisTick = 0x1,
    DSPActive = 0x2,  // without it a unit counts as silent
    DSPBypass = 0x4,  // its inputs pass through unchanged
    DSPIdle = 0x8,
    DSPNoSignal = 0x10,  // while it is read; afterwards: it made nothing
    DSPDisconnectPending = 0x100,
};

// An edge of the graph. A change of level takes 64 frames, so that it doesn't click. Levels and volume may be set by
// any thread while the mixer runs. Until levels are given, every channel goes where its speaker is.
class DSPConnectionI {
public:
    void reset();
    void copyFrom(const DSPConnectionI& other);  // levels and volume
    void setUnity();
    i32 setInitialLevels(f32 pan, i32 rows, i32 columns, i32 speakerMode);
    i32 setLevels(const f32* matrix, i32 columns);  // rows of `columns` values
    i32 getLevels(f32* matrix, i32 columns) const;
    i32 setVolume(f32 volume);  // -1 to 1
    f32 getVolume() const { return m_volume; }

    // ---- Of the mixer ----
    bool isUnity(i32 outChannels, i32 inChannels) const;
    void settle(i32 outChannels, i32 inChannels, i32 speakerMode);  // ends a change at once
    void mix(f32* out, const f32* in, i32 outChannels, i32 inChannels, u32 frames, i32 speakerMode = SpeakerStereo);

    DSPI* m_input = nullptr;   // made this
    DSPI* m_output = nullptr;  // mixes it
    TLink m_inputLink;         // in the inputs of m_output
    TLink m_outputLink;        // in the outputs of m_input

private:
    friend class DSPFilter;
    friend class DSPConnectionPool;
    void updateTarget(i32 outChannels, i32 inChannels, i32 speakerMode);
    void endRamp();
    void mixRamp(f32* out, const f32* in, i32 outChannels, i32 inChannels, u32 frames);
    std::size_t at(i32 row, i32 column) const { return static_cast<std::size_t>(row) * m_columns + column; }
    f32 getLevel(i32 row, i32 column) const { return std::atomic_ref(m_level[at(row, column)]).load(RELAXED); }
    void setLevel(i32 row, i32 column, f32 level) { std::atomic_ref(m_level[at(row, column)]).store(level, RELAXED); }
    static constexpr auto RELAXED = std::memory_order_relaxed;

    i32 m_rows = 0, m_columns = 0;
    f32* m_level = nullptr;  // rows * columns each, out of the pool's memory; this one as it was set
    std::atomic<f32> m_volume{1};
    std::atomic<bool> m_levelsSet{false};
    std::atomic<bool> m_isChanged{false};
    f32* m_target = nullptr;  // these belong to the mixer, and have the volume in them
    f32* m_current = nullptr;
    f32* m_delta = nullptr;  // a frame
    i32 m_rampCount = 0;     // frames left
    i32 m_shape = 0;         // the channels that levels nobody gave were made for
    bool m_isSilent = false;
};

// The base of all units. Read by the mixer's thread; everything else may come from others.
class DSPI {
public:
    DSPI() = default;
    virtual ~DSPI() = default;  // use release()
    DSPI(const DSPI&) = delete;
    DSPI& operator=(const DSPI&) = delete;

    // One block of at most *frames, which has at most MAX_MATRIX channels. It is made in m_buffer, or in `buffer` by a
    // unit that has none; *outBuffer tells where it lies. A second reader in the same tick gets the same block.
    virtual i32 read(f32* buffer, f32** outBuffer, u32* frames, i32 channels, i32* outChannels, i32 speakerMode);
    virtual i32 alloc(const DSPDescription& description);
    virtual i32 setPosition(u32 frame, bool processInputs);
    virtual i32 connectSource(DSPI* source);  // of units that read at their own pace
    virtual void release();                   // leaves the graph; a unit that the graph has made is destroyed

    // ---- What a kind of unit does ----
    virtual i32 onCreate() { return ResultOk; }  // once, after alloc: defaults, buffers
    virtual bool hasProcess() const { return false; }
    // With as many channels out as in, both may be the same block.
    virtual void process(const f32*, f32*, u32 /*frames*/, i32 /*inChannels*/, i32 /*outChannels*/) {}
    virtual i32 onReset() { return ResultUnimplemented; }  // forgets what it has heard
    virtual i32 onSetPosition(u32) { return ResultOk; }
    virtual i32 onSetParameter(i32, f32) { return ResultUnimplemented; }  // within the parameter's range
    virtual i32 onGetParameter(i32, f32*, char* /*text, 32*/) { return ResultUnimplemented; }

    i32 reset() { return onReset(); }
    i32 setParameter(i32 index, f32 value);
    i32 getParameter(i32 index, f32* value, char* text, i32 textLength);
    const DSPDescription& getDescription() const { return m_description; }

    // ---- The graph ----
    i32 addInputQueued(DSPI* input, bool checkCycle = true, const DSPConnectionI* levelsOf = nullptr,
                       DSPConnectionI** connection = nullptr);
    i32 addInputImmediate(DSPI* input, bool checkCycle, DSPConnectionI* connection, DSPConnectionI** out, bool lock);
    i32 queueDisconnect(DSPI* target);  // null: from everything
    i32 queueDisconnectAll(bool inputs, bool outputs);
    i32 disconnectFrom(DSPI* target, DSPConnectionI* connection, bool lock);
    i32 disconnectAll(bool inputs, bool outputs, bool lock);
    i32 remove();  // what was its input becomes that of its output
    i32 getInput(i32 index, DSPI** unit, DSPConnectionI** connection, bool lock);
    i32 getOutput(i32 index, DSPI** unit, DSPConnectionI** connection, bool lock);
    i32 getNumInputs(i32* count, bool lock);
    i32 getNumOutputs(i32* count, bool lock);
    i32 isReachable(DSPI* target, bool lock);
    i32 setTreeLevel(i32 level);
    void updateTreeFlags();

    void setActive(bool isActive) { setFlag(DSPActive, isActive); }
    void setIdle(bool isIdle, bool now);  // later: after the block that is being mixed
    i32 getTreeLevel() const { return m_treeLevel; }
    bool isIdleRequested() const { return m_idleRequest; }
    void setFlag(u32 flag, bool isOn) { isOn ? m_flags |= flag : m_flags &= ~flag; }
    bool has(u32 flag) const { return m_flags & flag; }

    // What a channel takes over when it plays this unit.
    i32 setDefaults(f32 frequency, f32 volume, f32 pan, i32 priority);
    f32 m_defaultFrequency = 44100, m_defaultVolume = 1, m_defaultPan = 0;
    i32 m_defaultPriority = 128;

    DSPGraph* m_graph = nullptr;
    i32 m_outputRate = 0;
    u16 m_speakerMask = 0xFFFF;  // channels that an effect leaves alone are clear
    void* m_userData = nullptr;

protected:
    friend class DSPGraph;
    friend class DSPFilter;
    DSPDescription m_description;
    std::atomic<u32> m_flags{0};
    std::atomic<bool> m_idleRequest{false};
    TList<DSPConnectionI> m_inputs{&DSPConnectionI::m_inputLink};  // in order of connection
    TList<DSPConnectionI> m_outputs{&DSPConnectionI::m_outputLink};
    i32 m_numInputs = 0, m_numOutputs = 0;
    TBuffer<f32> m_bufferMemory;  // of a unit that has had several outputs
    f32* m_buffer = nullptr;      // its own, or the one that its level of the tree shares
    i32 m_treeLevel = -1;         // -1: in no tree; the root is 0
    i32 m_lastOutputChannels = 0;
    bool m_isOwnedByGraph = false;

private:
    i32 checkInput(const DSPI* input) const;
    void cut(DSPConnectionI* connection);
};

// The standard unit: it mixes its inputs and processes the result.
class DSPFilter : public DSPI {
public:
    i32 read(f32* buffer, f32** outBuffer, u32* frames, i32 channels, i32* outChannels, i32 speakerMode) override;

    // ---- What it played last; see Spectrum.cpp ----
    i32 getSpectrum(std::span<f32> spectrum, i32 channel, i32 window);  // as many values as half of 128 to 16384
    i32 getWaveData(std::span<f32> wave, i32 channel);                  // the last frames, at most 16384

protected:
    struct History;
    void writeHistory(const f32* block, u32 frames, i32 channels);
    std::shared_ptr<History> m_history;  // from the first question on
    i32 m_cachedChannels = 0;            // of the block that a second reader gets
};

// The levels of the eight speakers as a matrix for one speaker mode. *columns is 0 when there is no rule for it.
struct SpeakerMix {
    f32 frontLeft, frontRight, center, lfe, backLeft, backRight, sideLeft, sideRight;
};
void buildSpeakerMix(const SpeakerMix& mix, i32 speakerMode, i32 inChannels, i32 speakerMap, f32* matrix, i32* columns);

// Connections in blocks, so that playing a sound allocates nothing.
class DSPConnectionPool {
public:
    i32 init(i32 count, i32 maxOutputChannels, i32 maxInputChannels);
    i32 alloc(DSPConnectionI** connection);
    i32 free(DSPConnectionI* connection);
    void close();

private:
    struct Block {
        std::unique_ptr<DSPConnectionI[]> connections;
        TBuffer<f32> levels;
    };
    i32 addBlock();
    std::vector<Block> m_blocks;
    std::vector<DSPConnectionI*> m_free;  // the last one goes out next
    static constexpr u32 MAX_BLOCKS = 128;
    i32 m_blockSize = 0, m_rows = 0, m_columns = 0;
};

// The tree of one system, with what its units share. Lock order: api, mix, request.
class DSPGraph {
public:
    DSPGraph() = default;
    ~DSPGraph() { close(); }
    i32 init(const MixFormat& format, i32 connections);  // makes the root
    void close();

    const MixFormat& getFormat() const { return m_format; }
    u64 getClock() const { return m_clock; }  // frames mixed so far
    void advanceClock(u64 frames) { m_clock += frames; }

    i32 create(const DSPDescription& description, DSPI** unit);        // the graph owns it until release()
    i32 createInPlace(const DSPDescription& description, DSPI* unit);  // the caller does
    i32 createByType(i32 type, DSPI** unit);
    static std::span<const DSPDescription* const> getDescriptions();  // the effects, in their order

    DSPI* getSoundCardUnit() const { return m_soundCard; }
    DSPI* getTargetUnit() const { return m_target; }  // the channel groups are its inputs

    // Mixes `frames` frames in the output's format. The output's thread calls it.
    i32 readFromMixer(void* buffer, u32 frames);
    // The next block of a unit that has no outputs, for those who play it by themselves. It stays until the caller, who
    // has locked the mixer out, lets it go on.
    i32 readBlock(DSPI* unit, i32 channels, i32 speakerMode, u32* frames, f32** block, i32* outChannels);
    i32 flushRequests(bool lockMix);

    void lockDSP() { m_apiLock.Enter(); }  // keeps the mixer out, as for new settings of an effect
    void unlockDSP() { m_apiLock.Leave(); }

    void (*m_onUnitReleased)(void* context, DSPI* unit) = nullptr;  // stops the channels that play it
    void* m_onUnitReleasedContext = nullptr;
    TimeStamp m_meter;

private:
    friend class DSPI;
    friend class DSPFilter;
    struct Request {
        enum EKind : i32 { ADD, ADD_CHECKED, DISCONNECT, DISCONNECT_INPUTS, DISCONNECT_OUTPUTS, DISCONNECT_BOTH };
        EKind kind;
        DSPI* unit;
        DSPI* target;
        DSPConnectionI* connection;
    };
    static constexpr u32 MAX_REQUESTS = 1024;
    void queue(const Request& request);
    i32 apply(const Request& request);
    i32 takeConnection(DSPConnectionI** connection);
    i32 allocBlock(TBuffer<f32>* buffer) const;
    i32 getLevelBuffer(i32 level, f32** buffer);

    MixFormat m_format;
    std::atomic<u64> m_clock{0};
    CCritSect m_apiLock, m_mixLock, m_requestLock;
    std::vector<Request> m_requests;
    bool m_isFlushing = false;
    bool m_isReading = false;  // under the mix lock
    DSPConnectionPool m_connections;
    std::vector<DSPI*> m_units;  // that it owns
    std::vector<TBuffer<f32>> m_levelBuffers;
    TBuffer<f32> m_scratch;
    DSPI* m_soundCard = nullptr;
    DSPI* m_target = nullptr;
};

// ---- Reading a source at another rate ----
// Positions and speeds are frames in 32.32 fixed point; a speed below 0, as its two's complement, plays backwards.
// Around the frame at the position they read 0 before and 0 behind it, 0 and 1, 1 and 2, or 2 and 3. Another method
// than the four is the linear one. A format without a size of its samples leaves everything as it was.
using ResampleKernel = void (*)(f32* out, u32 frames, const void* source, i32 format, u64* position, u64 speed,
                                i32 channels);
void resampleNone(f32* out, u32 frames, const void* source, i32 format, u64* position, u64 speed, i32 channels);
void resampleLinear(f32* out, u32 frames, const void* source, i32 format, u64* position, u64 speed, i32 channels);
void resampleCubic(f32* out, u32 frames, const void* source, i32 format, u64* position, u64 speed, i32 channels);
void resampleSpline(f32* out, u32 frames, const void* source, i32 format, u64* position, u64 speed, i32 channels);
ResampleKernel getResampleKernel(i32 method);

}  // namespace Smix
