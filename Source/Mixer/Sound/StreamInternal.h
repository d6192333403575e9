#pragma once
#include <deque>

#include "Mixer/Channel/ChannelInternal.h"

// A stream keeps a fraction of a second of decoded sound in a ring, which its voices play round and round while the
// stream thread fills what they have left behind. One channel at a time plays it.

namespace Smix {

class Stream;

// Stands between the channel and the voices that play the ring.
class ChannelStream : public ChannelReal {
public:
    explicit ChannelStream(Stream& stream) : m_stream(stream) {}
    void setVoices(ChannelReal* const* voices, i32 count);  // before it plays
    i32 replaceVoices(ChannelReal* const* voices, i32 count);

    bool isVirtual() const override { return !m_voices.empty() && m_voices[0]->isVirtual(); }
    i32 alloc() override;
    i32 start() override;
    i32 stop() override;
    bool isPlaying() override;
    bool isReading() const { return !m_isOver; }
    i32 update() override;
    void advance(u32 elapsedMs) override;
    i32 streamWork();  // on the stream thread

    i32 setPaused(bool isPaused) override;
    i32 setVolume(f32 volume) override;
    i32 setFrequency(f32 frequency) override;
    i32 setPan(f32 pan) override;
    i32 setDelay() override;
    i32 setSpeakerMix(const SpeakerMix& mix) override;
    i32 setSpeakerLevels(i32 row, const f32* levels, i32 count) override;
    i32 setOcclusion() override;
    i32 setReverb(i32 instance) override;
    i32 setMode(u32 flags) override;
    i32 setFrame(u32 frame) override;
    DSPFilter* getDSPHead() override { return m_voices.empty() ? nullptr : m_voices[0]->getDSPHead(); }
    DSPI* getDSPSource() override { return m_voices.empty() ? nullptr : m_voices[0]->getDSPSource(); }

private:
    template <class Call>
    i32 forEach(Call call);
    i32 attachVoices();
    i32 seek(u32 frame);
    i32 fill();  // what the voices have left behind
    i32 decodeChunk(u32 frames);

    Stream& m_stream;
    std::vector<ChannelReal*> m_voices;

    // Counts of frames since the start or the last seek. Where the sound was at each turn tells where it is now.
    u64 m_decoded = 0, m_played = 0;
    u64 m_end = ~0ull;  // of the sound, once it has been decoded
    struct Turn {
        u64 count;
        u32 frame;
    };
    std::deque<Turn> m_turns;
    u32 m_ringFrame = 0;  // where the voices were at the last look
    u32 m_next = 0;       // frame of the sound that is decoded next
    std::atomic<i32> m_pendingSeek{-1};
    std::atomic<bool> m_isOver{true};
};

class Stream : public SoundI {
public:
    Stream() : m_channel(*this) {}
    ~Stream() override;
    bool isStream() const override { return true; }
    i32 setMode(u32 flags) override;
    i32 setLoopCount(i32 count) override;

    // Takes the ring over, a sample without data of its own.
    i32 open(Sample* ring, u32 chunkFrames);
    ChannelStream& getChannel() { return m_channel; }
    Sample* getRing() const { return m_ring; }
    bool isPlaying() const { return m_channel.isReading(); }

    CCritSect m_lock;      // the voices, the codec and the ring
    TBuffer<u8> m_memory;  // that the codec reads, where there is no file
    TBuffer<u8> m_chunk;
    u32 m_chunkFrames = 0;

private:
    Sample* m_ring = nullptr;
    ChannelStream m_channel;
};

}  // namespace Smix
