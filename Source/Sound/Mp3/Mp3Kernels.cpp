/*
 * Turns the spectra of a frame into 16-bit samples, four floats at a time, and builds the tables
 * for it. Mp3MidSide and Mp3Antialias change the spectra in place, Mp3Imdct turns one granule into
 * time slots of the channel's subband samples, and Mp3Synthesize makes the output from all slots
 * of the frame. Two things outlive a call: the overlap that Mp3Imdct leaves for the next granule,
 * and the last 15 slots of the filter bank. Granules and frames must therefore come in order of
 * time, after Mp3BuildKernels has run.
 */
#include <emmintrin.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Sound/Mp3/Mp3Internal.h"

// The loops that cost the time, each over several subbands or time slots at once. The arithmetic is the same
// whatever the width, so that every processor gives the same samples.

#define MP3_INLINE [[gnu::always_inline]] inline

using V = f32 __attribute__((vector_size(16)));
constexpr u32 WIDTH = 4;

// Copying with memcpy asks for no alignment, which the odd offsets in Mp3Antialias and the slot
// offsets need.
MP3_INLINE static V Load(const f32* from) {
    V value;
    __builtin_memcpy(&value, from, sizeof value);
    return value;
}
MP3_INLINE static void Store(f32* to, V value) {
    __builtin_memcpy(to, &value, sizeof value);
}
MP3_INLINE static void Transpose(V& a, V& b, V& c, V& d) {
    __m128 r0 = a, r1 = b, r2 = c, r3 = d;
    _MM_TRANSPOSE4_PS(r0, r1, r2, r3);
    a = r0, b = r1, c = r2, d = r3;
}

static f32 Cos(f64 part) {  // of a half turn
    return static_cast<f32>(std::cos(part * std::numbers::pi));
}

// ---- Joint stereo and alias reduction ----

void Mp3MidSide(Mp3Spectrum* middle, Mp3Spectrum* side) {
    constexpr f32 HALF_POWER = 0.70710678f;
    for (u32 i = 0; i < MP3_LINES; i += WIDTH) {
        // Both are loaded before either is stored, as the results replace the inputs.
        const V m = Load(middle->lines + i), s = Load(side->lines + i);
        Store(middle->lines + i, (m + s) * HALF_POWER);
        Store(side->lines + i, (m - s) * HALF_POWER);
    }
}

void Mp3Antialias(Mp3Spectrum* spectrum, u32 subbands) {
    constexpr f32 CS[] = {0.857492926f, 0.881741997f, 0.949628649f, 0.983314592f,
                          0.995517816f, 0.999160558f, 0.999899195f, 0.999993155f};
    constexpr f32 CA[] = {-0.514495755f,  -0.471731969f,  -0.313377454f,  -0.181913200f,
                          -0.0945741925f, -0.0409655829f, -0.0141985686f, -0.00369997467f};
    for (u32 i = 0; i < 8; ++i) {
        f32* lowers = spectrum->lines + (MP3_SLOTS - 1 - i) * MP3_SUBBANDS;
        f32* uppers = spectrum->lines + i * MP3_SUBBANDS + 1;
        // Borders are done in fours: 6 subbands take two rounds, which reach the border between 7
        // and 8.
        for (u32 subband = 0; subband + 1 < subbands; subband += WIDTH) {
            // In the last lane the upper pointer has run on to subband 0 of the next slot. The
            // factors 1 and 0 write both values back unchanged.
            const bool isLast = subband + WIDTH == MP3_SUBBANDS;  // which has no upper neighbour
            const V cs{CS[i], CS[i], CS[i], isLast ? 1 : CS[i]}, ca{CA[i], CA[i], CA[i], isLast ? 0 : CA[i]};
            const V lower = Load(lowers + subband), upper = Load(uppers + subband);
            Store(lowers + subband, lower * cs - upper * ca);
            Store(uppers + subband, upper * cs + lower * ca);
        }
    }
}

// ---- From lines to subband samples ----

namespace {
// A transform of 36 values overlaps half of the one before it. Its two halves come from 18 values, each of
// which is used twice; the factors hold the window, and what the transform leaves to do.
struct LongWindow {
    // Index 0 is for the samples counted from the start of the half, index 1 for those counted
    // from its end.
    V first[2][9];
    V second[2][9];
};
struct Block {
    V samples[MP3_SLOTS];
    V overlap[MP3_SLOTS];  // for the next granule
};
}  // namespace

static LongWindow s_longWindows[4];  // by block type
static f32 s_shortCosines[6][6];
static f32 s_shortWindow[12];

// out[n] = sum of in[k] * cos((2n + 1) * k * pi / 18)
MP3_INLINE static void Dct9(V* x) {
    constexpr f32 C1 = 0.984807753f, C2 = 0.939692621f, C3 = 0.866025404f, C4 = 0.766044443f;
    constexpr f32 C5 = 0.642787610f, C7 = 0.342020143f, C8 = 0.173648178f;
    // Outputs n and 8 - n have the same terms for even k and opposite ones for odd k, so each pair
    // is a sum and a difference. For n = 4 the odd terms vanish, which leaves e4 alone.
    const V even = x[0] + 0.5f * x[6], rest = x[0] - x[6], turned = x[2] - x[4] - x[8];
    const V p = (x[2] + x[4]) * C2, q = (x[4] - x[8]) * C8, r = (x[2] + x[8]) * C4;
    const V e0 = even + p - q, e1 = rest + 0.5f * turned, e2 = even - p + r, e3 = even + q - r, e4 = rest - turned;
    const V odd = x[3] * C3;
    const V s = (x[1] + x[5]) * C1, t = (x[5] - x[7]) * C7, u = (x[1] + x[7]) * C5;
    const V o0 = odd + s - t, o1 = (x[1] - x[5] - x[7]) * C3, o2 = u - t - odd, o3 = s - u - odd;
    x[0] = e0 + o0, x[8] = e0 - o0;
    x[1] = e1 + o1, x[7] = e1 - o1;
    x[2] = e2 + o2, x[6] = e2 - o2;
    x[3] = e3 + o3, x[5] = e3 - o3;
    x[4] = e4;
}

MP3_INLINE static void Mp3ImdctLong(const f32* lines, const LongWindow& window, Block* block) {
    constexpr f32 HALVES[] = {0.501909918f, 0.517638090f, 0.551688959f, 0.610387294f, 0.707106781f,
                              0.871723397f, 1.18310079f,  1.93185165f,  5.73685662f};  // 1 / (2 cos((2n + 1) pi / 36))
    V even[9], odd[9];
    V last{}, lastOdd{};
    for (u32 i = 0; i < 9; ++i) {
        const V a = Load(lines + 2 * i * MP3_SUBBANDS), b = Load(lines + (2 * i + 1) * MP3_SUBBANDS);
        even[i] = a + last;
        odd[i] = a + b + lastOdd;
        lastOdd = a + b;
        last = b;
    }
    Dct9(even);
    Dct9(odd);
    for (u32 i = 0; i < 9; ++i) {
        // HALVES undoes the folding of the odd part. The difference then gives two samples of this
        // granule, the sum two of the overlap: i = 0 makes numbers 0 and 17 of each.
        const V a = even[8 - i], b = odd[8 - i] * HALVES[8 - i];
        block->samples[i] = (a - b) * window.first[0][i];
        block->samples[17 - i] = (a - b) * window.first[1][i];
        block->overlap[i] = (a + b) * window.second[0][i];
        block->overlap[17 - i] = (a + b) * window.second[1][i];
    }
}

// Three short transforms, each six samples behind the one before it.
static void Mp3ImdctShort(const f32* lines, Block* block) {
    // Window 0 covers the values 6 to 17, window 1 12 to 23 and window 2 18 to 29; the six at
    // either end stay zero. The first 18 belong to this granule, the rest to the next.
    V sum[2 * MP3_SLOTS] = {};
    for (u32 window = 0; window < MP3_WINDOWS; ++window) {
        V* out = sum + 6 + 6 * window;
        for (u32 n = 0; n < 6; ++n) {
            V value{};
            for (u32 k = 0; k < 6; ++k)
                value += Load(lines + (window * 6 + k) * MP3_SUBBANDS) * s_shortCosines[n][k];
            // Six values make twelve samples: n = 0 goes to 8 and 9, n = 3 to 0 and 5. The first
            // half mirrors with opposite signs, the second with equal ones.
            const u32 first = n < 3 ? 8 - n : n - 3;  // the two samples that have this value
            const u32 second = n < 3 ? 9 + n : 8 - n;
            out[first] += (n < 3 ? -value : value) * s_shortWindow[first];
            out[second] -= value * s_shortWindow[second];
        }
    }
    std::copy_n(sum, MP3_SLOTS, block->samples);
    std::copy_n(sum + MP3_SLOTS, MP3_SLOTS, block->overlap);
}

static void Mp3Imdct(const f32* lines, const Mp3Granule& side, bool isLowest, Block* block) {
    if (side.IsShort())
        Mp3ImdctShort(lines, block);
    else
        Mp3ImdctLong(lines, s_longWindows[side.block_type], block);
    // The flag counts for start and stop blocks too: their two lowest subbands then get the plain
    // long window.
    if (!isLowest || !side.mixed_block_flag) return;
    Block low;  // the two lowest subbands of a mixed block are always long
    Mp3ImdctLong(lines, s_longWindows[MP3_BLOCK_LONG], &low);
    for (u32 i = 0; i < MP3_SLOTS; ++i)
        for (u32 subband = 0; subband < 2; ++subband) {
            block->samples[i][subband] = low.samples[i][subband];
            block->overlap[i][subband] = low.overlap[i][subband];
        }
}

void Mp3Imdct(Mp3Channel* channel, const Mp3Spectrum& spectrum, const Mp3Granule& side, u32 subbands, u32 firstSlot) {
    constexpr V INVERSION{1, -1, 1, -1};  // of every second sample of every second subband
    for (u32 subband = 0; subband < MP3_SUBBANDS; subband += WIDTH) {
        // Groups from the count on skip the transform, but their old overlap must still be put out
        // and then replaced by these zeros.
        Block block{};
        if (subband < subbands) Mp3Imdct(spectrum.lines + subband, side, !subband, &block);
        // Two spare zeros fill 18 slots up to 20 for the transposition. Those of the first granule
        // are overwritten by the second, so the first must be done before it; those of the second
        // reach slot 37, within MP3_STRIDE.
        V samples[MP3_SLOTS + 2] = {};
        for (u32 i = 0; i < MP3_SLOTS; ++i) {
            f32* overlap = channel->overlap + i * MP3_SUBBANDS + subband;
            samples[i] = block.samples[i] + Load(overlap);
            if (i % 2) samples[i] *= INVERSION;
            Store(overlap, block.overlap[i]);
        }
        for (u32 i = 0; i < MP3_SLOTS; i += WIDTH) {
            Transpose(samples[i], samples[i + 1], samples[i + 2], samples[i + 3]);
            for (u32 j = 0; j < WIDTH; ++j)
                Store(&channel->samples[subband + j][firstSlot + i], samples[i + j]);
        }
    }
}

// ---- The filter bank ----

// The synthesis window times 65536, up to its middle. The other half mirrors it, with changed signs except at
// every 64th value.
static constexpr i32 WINDOW[] = {
    0,      -1,     -1,     -1,     -1,     -1,     -1,     -2,     -2,     -2,     -2,     -3,     -3,     -4,
    -4,     -5,     -5,     -6,     -7,     -7,     -8,     -9,     -10,    -11,    -13,    -14,    -16,    -17,
    -19,    -21,    -24,    -26,    -29,    -31,    -35,    -38,    -41,    -45,    -49,    -53,    -58,    -63,
    -68,    -73,    -79,    -85,    -91,    -97,    -104,   -111,   -117,   -125,   -132,   -139,   -147,   -154,
    -161,   -169,   -176,   -183,   -190,   -196,   -202,   -208,   213,    218,    222,    225,    227,    228,
    228,    227,    224,    221,    215,    208,    200,    189,    177,    163,    146,    127,    106,    83,
    57,     29,     -2,     -36,    -72,    -111,   -153,   -197,   -244,   -294,   -347,   -401,   -459,   -519,
    -581,   -645,   -711,   -779,   -848,   -919,   -991,   -1064,  -1137,  -1210,  -1283,  -1356,  -1428,  -1498,
    -1567,  -1634,  -1698,  -1759,  -1817,  -1870,  -1919,  -1962,  -2001,  -2032,  -2057,  -2075,  -2085,  -2087,
    -2080,  -2063,  2037,   2000,   1952,   1893,   1822,   1739,   1644,   1535,   1414,   1280,   1131,   970,
    794,    605,    402,    185,    -45,    -288,   -545,   -814,   -1095,  -1388,  -1692,  -2006,  -2330,  -2663,
    -3004,  -3351,  -3705,  -4063,  -4425,  -4788,  -5153,  -5517,  -5879,  -6237,  -6589,  -6935,  -7271,  -7597,
    -7910,  -8209,  -8491,  -8755,  -8998,  -9219,  -9416,  -9585,  -9727,  -9838,  -9916,  -9959,  -9966,  -9935,
    -9863,  -9750,  -9592,  -9389,  -9139,  -8840,  -8492,  -8092,  -7640,  -7134,  6574,   5959,   5288,   4561,
    3776,   2935,   2037,   1082,   70,     -998,   -2122,  -3300,  -4533,  -5818,  -7154,  -8540,  -9975,  -11455,
    -12980, -14548, -16155, -17799, -19478, -21189, -22929, -24694, -26482, -28289, -30112, -31947, -33791, -35640,
    -37489, -39336, -41176, -43006, -44821, -46617, -48390, -50137, -51853, -53534, -55178, -56778, -58333, -59838,
    -61289, -62684, -64019, -65290, -66494, -67629, -68692, -69679, -70590, -71420, -72169, -72835, -73415, -73908,
    -74313, -74630, -74856, -74992, 75038};

// Eight pairs are the current slot and the 15 before it, which is where MP3_HISTORY comes from.
constexpr u32 TAPS = 8;   // pairs of time slots that a sample is made of
constexpr u32 HALF = 16;  // of the 32 samples of a slot

// Factors for the samples 0 to 15, and for 32 down to 17, of what each slot keeps.
struct alignas(32) Taps {
    f32 lowRising[HALF], lowFalling[HALF], highRising[HALF], highFalling[HALF];
    f32 middle;
};
static Taps s_taps[TAPS];
static f32 s_dctFactors[32];  // for 32 values, then for 16, 8, 4 and 2

// out[n] = sum of in[k] * cos(n * (2k + 1) * pi / (2N))
template <u32 N>
MP3_INLINE static void Dct(V* x) {
    if constexpr (N > 1) {
        V sums[N / 2], differences[N / 2];
        // Halves the size at each level. The sums give the even outputs. As 2 cos(a) cos(na) =
        // cos((n - 1)a) + cos((n + 1)a), the differences, divided by 2 cos(a) beforehand, give
        // each odd output as the sum of two neighbours; the last has just one, since the term
        // after it is zero.
        for (u32 i = 0; i < N / 2; ++i) {
            sums[i] = x[i] + x[N - 1 - i];
            differences[i] = (x[i] - x[N - 1 - i]) * s_dctFactors[32 - N + i];
        }
        Dct<N / 2>(sums);
        Dct<N / 2>(differences);
        for (u32 i = 0; i < N / 2; ++i) {
            x[2 * i] = sums[i];
            x[2 * i + 1] = i + 1 < N / 2 ? differences[i] + differences[i + 1] : differences[i];
        }
    }
}

static void Mp3Matrix(Mp3Channel* channel, u32 slot) {
    V x[MP3_SUBBANDS];
    for (u32 i = 0; i < MP3_SUBBANDS; ++i)
        x[i] = Load(&channel->samples[i][slot]);
    Dct<MP3_SUBBANDS>(x);
    const u32 at = MP3_HISTORY + slot;
    Store(&channel->middle[at], x[0]);
    for (u32 i = 0; i < HALF; i += WIDTH) {
        // falling holds the outputs 16 down to 1, rising 16 to 31. Number 16 goes to both, so it
        // has to be copied here before the second transposition overwrites it.
        V a = x[16 - i], b = x[15 - i], c = x[14 - i], d = x[13 - i];
        Transpose(a, b, c, d);
        Store(&channel->falling[at][i], a), Store(&channel->falling[at + 1][i], b);
        Store(&channel->falling[at + 2][i], c), Store(&channel->falling[at + 3][i], d);
        Transpose(x[16 + i], x[17 + i], x[18 + i], x[19 + i]);
        for (u32 j = 0; j < WIDTH; ++j)
            Store(&channel->rising[at + j][i], x[16 + i + j]);
    }
}

static void Mp3Window(const Mp3Channel& channel, u32 slot, f32* out) {
    const u32 at = MP3_HISTORY + slot;
    for (u32 i = 0; i < HALF; i += WIDTH) {
        V low{}, high{};
        for (u32 tap = 0; tap < TAPS; ++tap) {
            // rising is taken from every second slot back from the current one, falling from the
            // slots between. The oldest is at - 15, which is entry 0 for slot 0.
            const V rising = Load(&channel.rising[at - 2 * tap][i]),
                    falling = Load(&channel.falling[at - 2 * tap - 1][i]);
            const Taps& taps = s_taps[tap];
            low += rising * Load(taps.lowRising + i) + falling * Load(taps.lowFalling + i);
            high += rising * Load(taps.highRising + i) + falling * Load(taps.highFalling + i);
        }
        Store(out + i, low);
        // Lane 0 is sample 32 - i, so the order is reversed and the store starts at 29 - i. For i
        // = 0 this also writes out[32], which lies in the spare room of the caller's array.
        const __m128 turned = _mm_shuffle_ps(high, high, _MM_SHUFFLE(0, 1, 2, 3));
        Store(out + 29 - i, turned);
    }
    // Sample 16 falls between the low and the high half. Its rising term would be output 32, whose
    // cosines are all zero, so output 0 of the slots between is enough.
    f32 middle = 0;
    for (u32 tap = 0; tap < TAPS; ++tap)
        middle += channel.middle[at - 2 * tap - 1] * s_taps[tap].middle;
    out[HALF] = middle;
}

MP3_INLINE static __m128i ToSamples(const f32* values) {  // eight, rounded and limited
    const auto round = [](const f32* from) {
        // Limited before the conversion, because _mm_cvtps_epi32 turns anything too large for 32
        // bits into the lowest integer, and a loud peak would flip its sign.
        const __m128 limited = _mm_max_ps(_mm_min_ps(_mm_loadu_ps(from), _mm_set1_ps(32767)), _mm_set1_ps(-32768));
        return _mm_cvtps_epi32(limited);
    };
    return _mm_packs_epi32(round(values), round(values + 4));
}

void Mp3Synthesize(Mp3Channel* channels, u32 count, u32 slots, i16* pcm) {
    // With 18 slots the last round also does slots 18 and 19; they lie behind what is kept as
    // history.
    for (u32 channel = 0; channel < count; ++channel)
        for (u32 slot = 0; slot < slots; slot += WIDTH)
            Mp3Matrix(&channels[channel], slot);

    f32 out[MP3_CHANNELS][MP3_SUBBANDS + WIDTH];
    __m128i* dest = reinterpret_cast<__m128i*>(pcm);
    for (u32 slot = 0; slot < slots; ++slot) {
        for (u32 channel = 0; channel < count; ++channel)
            Mp3Window(channels[channel], slot, out[channel]);
        for (u32 i = 0; i < MP3_SUBBANDS; i += 8) {
            const __m128i left = ToSamples(out[0] + i);
            if (count == 1) {
                _mm_storeu_si128(dest++, left);
                continue;
            }
            const __m128i right = ToSamples(out[1] + i);
            // Interleaves to left, right, left, right. A frame of 36 slots in stereo gives 36 * 32
            // * 2 samples of 2 bytes, 4,608 bytes.
            _mm_storeu_si128(dest++, _mm_unpacklo_epi16(left, right));
            _mm_storeu_si128(dest++, _mm_unpackhi_epi16(left, right));
        }
    }

    for (u32 i = 0; i < count; ++i) {  // the last slots are the next frame's history
        Mp3Channel& channel = channels[i];
        // Slot s is stored at entry 15 + s, so the 15 entries from slots on are the newest ones.
        std::copy_n(channel.rising[slots], MP3_HISTORY * HALF, channel.rising[0]);
        std::copy_n(channel.falling[slots], MP3_HISTORY * HALF, channel.falling[0]);
        std::copy_n(channel.middle + slots, MP3_HISTORY, channel.middle);
    }
}

// ---- Tables ----

static void BuildLongWindows() {
    for (u32 type = 0; type < 4; ++type) {
        f32 window[36] = {};
        for (u32 i = 0; i < 36; ++i) {
            const f32 longSine = Cos(0.5 - (i + 0.5) / 36);
            const bool isFirst = i < 18;
            // A start block falls like a short one, a stop block rises like one. In a start block
            // the values 18 to 23 are 1, 24 to 29 follow the short sine, and 30 to 35 stay zero.
            const bool isShortSide = isFirst ? type == MP3_BLOCK_STOP : type == MP3_BLOCK_START;
            const u32 place = isFirst ? i : 35 - i;  // both sides rise to the middle
            if (!isShortSide)
                window[i] = longSine;
            else if (place >= 12)
                window[i] = 1;
            else if (place >= 6)
                window[i] = Cos(0.5 - (place - 6 + 0.5) / 12);
        }
        for (u32 i = 0; i < 9; ++i) {
            // The last step of the transform, a division by twice a cosine, and its signs are put
            // into the window here, so that Mp3ImdctLong multiplies just once.
            const f32 late = 0.5f / Cos((2 * (9 + i) + 1) / 72.0), early = 0.5f / Cos((2 * (8 - i) + 1) / 72.0);
            LongWindow& out = s_longWindows[type];
            out.first[0][i] = V{} + window[i] * late;
            out.first[1][i] = V{} - window[17 - i] * late;
            out.second[0][i] = V{} - window[18 + i] * early;
            out.second[1][i] = V{} - window[35 - i] * early;
        }
    }
}

void Mp3BuildKernels() {
    BuildLongWindows();
    for (u32 n = 0; n < 6; ++n)
        for (u32 k = 0; k < 6; ++k)
            s_shortCosines[n][k] = Cos((2 * n + 1) * (2 * k + 1) / 24.0);
    for (u32 i = 0; i < 12; ++i)
        s_shortWindow[i] = Cos(0.5 - (i + 0.5) / 12);

    for (u32 n = 32; n > 1; n /= 2)
        for (u32 i = 0; i < n / 2; ++i)
            s_dctFactors[32 - n + i] = 0.5f / Cos((2 * i + 1) / (2.0 * n));

    const auto window = [](u32 i) {
        // Index 512 does occur, for highFalling with the last tap and i = 0, and lies behind the
        // window. Index 300 gives -WINDOW[212], while 320, a multiple of 64, keeps the sign of
        // WINDOW[192].
        if (i >= 512) return 0.0f;
        const i32 value = i <= 256 ? WINDOW[i] : i % 64 ? -WINDOW[512 - i] : WINDOW[512 - i];
        return static_cast<f32>(value * (32767.0 / 65536));
    };
    for (u32 tap = 0; tap < TAPS; ++tap) {
        Taps& taps = s_taps[tap];
        for (u32 i = 0; i < HALF; ++i) {
            // A pair of slots spans 64 window values, with falling 32 behind rising: tap 1 of
            // sample 3 uses 67 and 99. Sample 32 - i uses the same stored outputs as sample i, but
            // output 48 - i is the negative of output 16 + i, hence the minus for highRising.
            taps.lowRising[i] = window(64 * tap + i);
            taps.lowFalling[i] = -window(64 * tap + 32 + i);
            taps.highRising[i] = -window(64 * tap + 32 - i);
            taps.highFalling[i] = -window(64 * tap + 64 - i);
        }
        taps.middle = -window(64 * tap + 48);
    }
}
