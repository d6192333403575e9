/*
 * Walks through a byte source and turns it into PCM frame by frame. Mp3Startup must have built the
 * tables before Mp3Open, which clears the decoder, finds the first header and goes back to the
 * start. Each Mp3Read then searches for the next header from mp->read, takes in the side info,
 * adds the main data to the reservoir and decodes. The first header becomes the reference that
 * later ones must agree with.
 */
#include <algorithm>
#include <cstring>

#include "Sound/Mp3/Mp3Internal.h"
#include "Sound/SndInternal.h"

constexpr u32 HEADER_BYTES = 4;
constexpr u32 CRC_BYTES = 2;
constexpr u32 MAX_JUNK = 4093;  // bytes before a header
constexpr u32 LAYER_III = 1;
constexpr u32 MAX_RATE = 32000;  // below it a frame has only one granule

static bool s_mp3Started;

void Mp3Startup() {
    if (s_mp3Started) return;
    Mp3BuildTables();
    Mp3BuildHuffman();
    Mp3BuildKernels();
    s_mp3Started = true;
}

void Mp3Deleter::operator()(Mp3Decoder* mp) const {
    delete mp;
}

Mp3Handle Mp3Create() {
    return Mp3Handle(new Mp3Decoder);
}

u32 Mp3GetBlockBytes(u32 samplesPerSecond, u32 channels, u32 bytesPerSample) {
    ASSERT(channels == 1 || channels == 2);
    ASSERT(bytesPerSample == 2);
    return (samplesPerSecond < MAX_RATE ? 576 : 1152) * channels * bytesPerSample;
}

// ---- Headers ----

u32 Mp3Header::GetSampleRate() const {
    constexpr u32 RATES[] = {44100, 48000, 32000};
    return RATES[rateIndex] >> (isMpeg1 ? 0 : isMpeg25 ? 2 : 1);
}

static u32 GetFrameBytes(const Mp3Header& header) {
    constexpr u32 RATES[2][15] = {{0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160},
                                  {0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320}};
    const u32 bytesPerSecond = RATES[header.isMpeg1][header.bitRateIndex] * 125;
    // At 128 kbit/s and 44100 Hz with two granules this is 16000 * 1152 / 44100 = 417 bytes, plus
    // one if padded. Bit rate index 0 gives 0, and such a frame ends up with no main data.
    return bytesPerSecond * 576 * header.GetGranules() / header.GetSampleRate() + header.padding;
}

static bool ParseHeader(const u8* bytes, Mp3Header* header) {
    const u32 word = u32{bytes[0]} << 24 | u32{bytes[1]} << 16 | u32{bytes[2]} << 8 | bytes[3];
    const auto get = [&](u32 shift, u32 count) { return word >> shift & ((1u << count) - 1); };
    if (get(21, 11) != 0x7FF || get(17, 2) != LAYER_III) return false;
    *header = {.isMpeg1 = get(19, 1) != 0,
               .isMpeg25 = !get(20, 1),
               .hasCrc = !get(16, 1),
               .bitRateIndex = get(12, 4),
               .rateIndex = get(10, 2),
               .padding = get(9, 1),
               .mode = get(6, 2),
               .modeExtension = get(4, 2)};
    // These two indices would read past the end of the rate tables.
    return header->bitRateIndex != 15 && header->rateIndex != 3;
}

// Bit rate, padding and the kind of stereo may change from frame to frame; the output format may
// not.
static bool IsSameStream(const Mp3Header& a, const Mp3Header& b) {
    return a.isMpeg1 == b.isMpeg1 && a.isMpeg25 == b.isMpeg25 && a.rateIndex == b.rateIndex &&
           a.GetChannels() == b.GetChannels();
}

// Whatever doesn't fit the first frame is no header. On success the frame's main data comes next.
static bool Mp3FindHeader(Mp3Decoder* mp) {
    const std::span<const u8> source = mp->source;
    // A header may begin at most MAX_JUNK bytes past the place where the search starts.
    const std::size_t end = std::min<std::size_t>(source.size(), mp->read + MAX_JUNK + HEADER_BYTES);
    for (; mp->read + HEADER_BYTES <= end; ++mp->read) {
        Mp3Header header;
        if (!ParseHeader(&source[mp->read], &header)) continue;
        if (mp->hasReference && !IsSameStream(header, mp->reference)) continue;
        if (!mp->hasReference) mp->reference = header;
        mp->hasReference = true;
        mp->header = header;
        const u32 headerBytes = HEADER_BYTES + (header.hasCrc ? CRC_BYTES : 0);
        const u32 sideBytes = Mp3GetSideInfoBytes(header);
        if (mp->read + headerBytes + sideBytes > source.size()) return false;
        Mp3ReadSideInfo(mp, source.subspan(mp->read + headerBytes, sideBytes));
        mp->read += headerBytes + sideBytes;
        const u32 frameBytes = GetFrameBytes(header);
        // The frame's length counts header and side info too. The minimum keeps a frame shorter
        // than these from wrapping around.
        mp->mainBytes = frameBytes - std::min(frameBytes, headerBytes + sideBytes);
        return true;
    }
    return false;
}

// ---- Streams ----

bool Mp3Open(Mp3Decoder* mp, std::span<const u8> source, SndWaveFormat* format) {
    ASSERT(s_mp3Started);
    std::memset(static_cast<void*>(mp), 0, sizeof *mp);
    mp->source = source;
    if (!Mp3FindHeader(mp)) return false;
    // The first Mp3Read finds the same frame again, now with the reference set.
    mp->read = 0;
    if (!format) return true;
    const u32 channels = mp->header.GetChannels(), rate = mp->header.GetSampleRate();
    *format = {.formatTag = 1,
               .channels = static_cast<u16>(channels),
               .samplesPerSecond = rate,
               .bytesPerSecond = channels * rate * 2,
               .blockAlign = static_cast<u16>(channels * 2),
               .bitsPerSample = 16,
               .extraSize = 0};
    return true;
}

// Adds the frame's main data to the reservoir. False when the frame begins in data that never came.
static bool FillReservoir(Mp3Decoder* mp, Mp3Bits* bits) {
    // Keeps the newest half, since a frame's data may begin in bytes that came with earlier
    // frames. A frame must fit into half the reservoir, so that written is large enough for the
    // subtraction.
    if (mp->written + mp->mainBytes > MP3_RESERVOIR) {
        std::memmove(mp->reservoir, mp->reservoir + MP3_RESERVOIR / 2, MP3_RESERVOIR / 2);
        mp->written -= MP3_RESERVOIR / 2;
    }
    const std::span<const u8> rest = mp->source.subspan(mp->read);
    const u32 bytes = static_cast<u32>(std::min<std::size_t>(mp->mainBytes, rest.size()));
    u8* dest = mp->reservoir + mp->written;
    std::memcpy(dest, rest.data(), bytes);
    // A source that breaks off within a frame is filled up with zeros, so the decoder doesn't meet
    // stale bytes.
    std::memset(dest + bytes, 0, mp->mainBytes - bytes);
    const u32 begin = mp->written;
    mp->read += bytes;
    mp->written += mp->mainBytes;
    // With begin at 1000 and main_data_begin at 200, decoding starts at byte 800, which is bit
    // 6400.
    if (begin < mp->main_data_begin) return false;
    *bits = {mp->reservoir, (begin - mp->main_data_begin) * 8};
    return true;
}

// Moves dest past what it wrote, so calls in a row fill one buffer. There should be room for a
// whole frame, as the stream has already moved on when the size is tested.
EMp3Result Mp3Read(Mp3Decoder* mp, std::span<u8>* dest) {
    ASSERT(s_mp3Started);
    ASSERT(mp);
    ASSERT(dest);
    Mp3Bits bits;
    if (!Mp3FindHeader(mp) || !FillReservoir(mp, &bits)) return MP3_END;
    alignas(16) i16 pcm[MP3_MAX_FRAME_BYTES / 2];
    Mp3DecodeFrame(mp, bits, pcm);
    const u32 bytes = mp->header.GetGranules() * mp->header.GetChannels() * MP3_LINES * 2;
    if (bytes > dest->size()) return MP3_NO_ROOM;
    std::memcpy(dest->data(), pcm, bytes);
    *dest = dest->subspan(bytes);
    return MP3_FRAME;
}
