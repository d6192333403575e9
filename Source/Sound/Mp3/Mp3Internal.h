#pragma once
#include "Sound/Mp3/Mp3Api.h"

// How a frame becomes samples: Mp3Stream (headers) -> Mp3Bits (side information, scale factors, Huffman codes) ->
// Mp3Signal (joint stereo, alias reduction) -> Mp3Kernels (transforms and the filter bank).

constexpr u32 MP3_CHANNELS = 2;
constexpr u32 MP3_GRANULES = 2;  // of a frame, at most
constexpr u32 MP3_SUBBANDS = 32;
constexpr u32 MP3_SLOTS = 18;  // of a granule: each gives 32 samples
constexpr u32 MP3_LINES = MP3_SUBBANDS * MP3_SLOTS;
constexpr u32 MP3_LONG_BANDS = 22;
constexpr u32 MP3_SHORT_BANDS = 13;
constexpr u32 MP3_WINDOWS = 3;  // of a short block
constexpr u32 MP3_BANDS = MP3_LONG_BANDS + MP3_SHORT_BANDS * MP3_WINDOWS;

constexpr u32 MP3_JOINT_STEREO = 1;  // modes
constexpr u32 MP3_MONO = 3;
constexpr u32 MP3_INTENSITY = 1;  // bits of the mode extension
constexpr u32 MP3_MID_SIDE = 2;

struct Mp3Header {
    bool isMpeg1;   // else the half sample rates of MPEG-2
    bool isMpeg25;  // or the quarter ones
    bool hasCrc;
    u32 bitRateIndex;
    u32 rateIndex;
    u32 padding;
    u32 mode;
    u32 modeExtension;

    u32 GetChannels() const { return mode == MP3_MONO ? 1 : 2; }
    u32 GetGranules() const { return isMpeg1 ? 2 : 1; }
    u32 GetSampleRate() const;
};

enum EMp3Block : u32 { MP3_BLOCK_LONG = 0, MP3_BLOCK_START = 1, MP3_BLOCK_SHORT = 2, MP3_BLOCK_STOP = 3 };

struct Mp3Granule {  // of one channel
    u32 part2_3_length;
    u32 big_values;
    u32 global_gain;
    u32 scalefac_compress;
    bool window_switching_flag;
    u32 block_type;
    bool mixed_block_flag;
    u32 table_select[3];
    u32 subblock_gain[MP3_WINDOWS];
    u32 region0_count;
    u32 region1_count;
    bool preflag;
    u32 scalefac_scale;
    u32 count1table_select;

    bool IsShort() const { return block_type == MP3_BLOCK_SHORT; }
};

// Where two neighbouring lines go, and the band that they are in. Lines are stored by their place within a
// subband, then by the subband, so that the transforms work on several subbands at once; short blocks are
// sorted by windows on the way.
struct Mp3Pair {
    u16 place;
    u16 band;  // short ones come after the long ones, three windows each
};
constexpr u32 MP3_PAIRS = MP3_LINES / 2;
struct Mp3Layout {
    Mp3Pair pairs[MP3_PAIRS + 2];  // the last code may be longer than the spectrum
};
const Mp3Layout& Mp3GetLayout(const Mp3Header& header, const Mp3Granule& granule);
struct Mp3Bands {  // first lines
    u16 longs[MP3_LONG_BANDS + 1];
    u16 shorts[MP3_SHORT_BANDS + 1];
};
const Mp3Bands& Mp3GetBands(const Mp3Header& header);

// Bits of a byte string, the first one highest. Reads up to 8 bytes from where it stands.
struct Mp3Bits {
    const u8* data;
    u32 position;
    u32 Get(u32 count) {  // up to 32
        u64 bits;
        __builtin_memcpy(&bits, data + position / 8, sizeof bits);
        bits = __builtin_bswap64(bits) << position % 8;
        position += count;
        return count ? static_cast<u32>(bits >> (64 - count)) : 0;
    }
};

constexpr u32 MP3_STRIDE = 40;   // time slots of a frame, and room for what vectors write beyond them
constexpr u32 MP3_HISTORY = 15;  // time slots that the filter bank looks back

struct alignas(32) Mp3Spectrum {
    f32 lines[MP3_LINES + 2 * MP3_SUBBANDS];  // see Mp3Pair
};

struct alignas(32) Mp3Channel {
    f32 overlap[MP3_LINES];                    // of the last transforms, in the order of the lines
    f32 samples[MP3_SUBBANDS][MP3_STRIDE];     // of the subbands, by time slot
    f32 rising[MP3_HISTORY + MP3_STRIDE][16];  // what the filter bank keeps of each slot
    f32 falling[MP3_HISTORY + MP3_STRIDE][16];
    f32 middle[MP3_HISTORY + MP3_STRIDE];
};

constexpr u32 MP3_RESERVOIR = 8192;
constexpr u32 MP3_RESERVOIR_SLACK = 4608;  // no granule of a damaged frame reads further

struct Mp3Decoder {
    std::span<const u8> source;
    u32 read;  // bytes

    Mp3Header header;
    bool hasReference;
    Mp3Header reference;  // the first frame's: others must fit it
    u32 mainBytes;        // that this frame adds to the reservoir

    u32 main_data_begin;
    bool scfsi[MP3_CHANNELS][4];
    Mp3Granule granules[MP3_GRANULES][MP3_CHANNELS];
    u8 scaleFactors[MP3_GRANULES][MP3_CHANNELS][MP3_BANDS];
    u8 maxPositions[MP3_BANDS];  // for intensity stereo at the lower rates
    bool intensityScale;

    u32 written;  // of the reservoir
    u8 reservoir[MP3_RESERVOIR + MP3_RESERVOIR_SLACK];

    Mp3Spectrum spectra[MP3_CHANNELS];
    Mp3Channel channels[MP3_CHANNELS];
};

u32 Mp3GetSideInfoBytes(const Mp3Header& header);
void Mp3ReadSideInfo(Mp3Decoder* mp, std::span<const u8> data);
void Mp3ReadScaleFactors(Mp3Decoder* mp, u32 granule, u32 channel, Mp3Bits* bits);
void Mp3ReadLsfScaleFactors(Mp3Decoder* mp, u32 channel, Mp3Bits* bits);
// A channel's lines, into its spectrum, which holds zeros; answers how many there are before the last zeros.
u32 Mp3HuffmanDecode(Mp3Decoder* mp, u32 granule, u32 channel, Mp3Bits* bits);
void Mp3DecodeFrame(Mp3Decoder* mp, Mp3Bits bits, i16* pcm);

void Mp3BuildTables();
void Mp3BuildHuffman();
void Mp3BuildKernels();

// ---- Kernels ----
// Subbands from the count on hold zeros.
void Mp3MidSide(Mp3Spectrum* middle, Mp3Spectrum* side);
void Mp3Antialias(Mp3Spectrum* spectrum, u32 subbands);
void Mp3Imdct(Mp3Channel* channel, const Mp3Spectrum& spectrum, const Mp3Granule& side, u32 subbands, u32 firstSlot);
void Mp3Synthesize(Mp3Channel* channels, u32 count, u32 slots, i16* pcm);
