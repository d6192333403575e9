#pragma once
#include <memory>
#include <span>

#include "Base/Types.h"

struct SndWaveFormat;
struct Mp3Decoder;

// MPEG audio layer III from memory to 16-bit samples, a frame a call. Streams share nothing but constant
// tables: each may run on a thread of its own.
//
//   Mp3Startup();
//   Mp3Handle mp = Mp3Create();
//   if (!Mp3Open(mp.get(), file, &format)) return false;
//   while (Mp3Read(mp.get(), &room) == MP3_FRAME) ...

void Mp3Startup();  // builds the tables; again does nothing

struct Mp3Deleter {
    void operator()(Mp3Decoder* mp) const;
};
using Mp3Handle = std::unique_ptr<Mp3Decoder, Mp3Deleter>;
Mp3Handle Mp3Create();

// Starts at the source's first frame, which may come after up to 4,093 other bytes; false when there is none.
// The source must stay until the last Mp3Read. Opening it again plays it again. The format may be null.
bool Mp3Open(Mp3Decoder* mp, std::span<const u8> source, SndWaveFormat* format);

enum EMp3Result : i32 {
    MP3_END = 0,       // no further frame, or one that needs data from before the source's beginning
    MP3_FRAME = 1,     // its samples were taken off the front of the destination
    MP3_NO_ROOM = -2,  // and the frame is lost
};
EMp3Result Mp3Read(Mp3Decoder* mp, std::span<u8>* dest);

constexpr u32 MP3_MAX_FRAME_BYTES = 4608;
u32 Mp3GetBlockBytes(u32 samplesPerSecond, u32 channels, u32 bytesPerSample);  // of a frame's samples
