#pragma once
#include <atomic>
#include <span>
#include <vector>

#include "Base/Handle.h"
#include "Sound/SndInternal.h"

// Follows the loudness of a sound, so that lips can move with a voice. It never changes the sound. The
// decode thread feeds it ahead of time; the game reads the level of what is heard now.

class CSndFilter final : public CRefObject {
public:
    // The decode thread: with the length of the sound, or of the ring that it goes through.
    void Init(const SndWaveFormat& format, u32 pcmBytes);
    void Process(std::span<const u8> pcm);

    // The game loop. The level stands for a block of a millisecond, or of half of one in stereo.
    void Reset() { m_readIndex = READ_START; }         // the sound plays from its beginning
    void SetStep(u32 blocks) { m_readStep = blocks; }  // that pass until the next GetLevel
    f32 GetLevel();                                    // 0 to 0.4

private:
    static constexpr u32 READ_START = 200;  // the level is ahead of the sound by as much
    std::vector<f32> m_history;
    u32 m_readStep = 0;
    u32 m_readIndex = READ_START;
    std::atomic<u32> m_writeIndex = 0;
    u32 m_blockSamples = 1;
    u32 m_blockCount = 0;
    i32 m_blockPeak = 0;
    std::atomic<f32> m_level = 0;
    f32 m_velocity = 0;
    std::atomic<bool> m_hasData = false;
};
