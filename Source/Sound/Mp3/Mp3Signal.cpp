/*
 * Turns the bits of one frame into PCM. For each granule both channels are decoded into
 * mp->spectra, then joint stereo rewrites the two spectra in place, and alias reduction and the
 * IMDCT run on the result. Stereo has to come first of these, because it judges by the zeros that
 * the right channel was left with. The IMDCT puts one granule behind the other in mp->channels,
 * and a single synthesis over the whole frame makes the samples.
 */
#include <algorithm>
#include <cmath>
#include <cstring>

#include "Sound/Mp3/Mp3Internal.h"

// From a granule's lines to samples: joint stereo, and the order of the transforms.

constexpr u8 NOT_CODED = 7;    // from this position on, both channels have lines of their own
constexpr u32 LAST_LONG = 20;  // the last band with a scale factor; the rest follows it
constexpr u32 LAST_SHORT = 11;
constexpr f32 HALF_POWER = 0.70710678f;

namespace {
struct Gains {
    f32 left;
    f32 right;
};
}  // namespace

// ---- Intensity stereo ----
// Above the right channel's last line, its scale factors say where the left channel's lines lie between the
// two speakers.

// The right channel's lines may be stored otherwise than the left one's: blocks differ in rare streams.
static u32 FindLastLine(const Mp3Layout& layout, const f32* lines, u32 count) {
    // Goes down from the top pair, with an odd count rounded up: 5 lines make pairs 2, 1 and 0.
    // The second line of a pair is the higher one and lies MP3_SUBBANDS floats further on, so it
    // is tested first.
    for (u32 pair = (count + 1) / 2; pair--;) {
        const f32* line = lines + layout.pairs[pair].place;
        if (line[MP3_SUBBANDS]) return pair * 2 + 1;
        if (line[0]) return pair * 2;
    }
    return 0;
}

// Bands that the right channel still reaches are left alone, so positions must hold NOT_CODED
// beforehand.
static void FindLongPositions(const Mp3Decoder* mp, const u8* factors, u32 lastLine, u32 lastBand, u8* positions) {
    const Mp3Bands& bands = Mp3GetBands(mp->header);
    for (u32 band = 0; band <= lastBand; ++band)
        if (bands.longs[band] > lastLine) positions[band] = factors[band];
}

// The left channel's blocks decide which bands there are, the right channel's layout where its
// lines are stored. In short blocks each window has a border of its own.
static void FindPositions(const Mp3Decoder* mp, u32 granule, u32 rightLines, u8* positions) {
    constexpr u32 MIXED_SHORT_BAND = 3;
    const Mp3Granule& left = mp->granules[granule][0];
    const Mp3Layout& layout = Mp3GetLayout(mp->header, mp->granules[granule][1]);
    const f32* lines = mp->spectra[1].lines;
    const u8* factors = mp->scaleFactors[granule][1];
    if (!left.IsShort()) {
        FindLongPositions(mp, factors, FindLastLine(layout, lines, rightLines), LAST_LONG, positions);
        return;
    }
    const u32 firstBand = left.mixed_block_flag ? MIXED_SHORT_BAND : 0;
    u32 begins[MP3_WINDOWS] = {firstBand, firstBand, firstBand};
    bool isLongCoded = left.mixed_block_flag;
    for (u32 pair = 0; pair < MP3_PAIRS; ++pair) {
        const Mp3Pair& place = Mp3GetLayout(mp->header, left).pairs[pair];
        const f32* line = lines + layout.pairs[pair].place;
        if (place.band < MP3_LONG_BANDS || (!line[0] && !line[MP3_SUBBANDS])) continue;
        const u32 slot = place.band - MP3_LONG_BANDS;
        // The last pair with a line wins. Slot 17 is window 2 of band 5, so intensity in that
        // window begins with band 6.
        begins[slot % MP3_WINDOWS] = slot / MP3_WINDOWS + 1;
        isLongCoded = false;
    }
    for (u32 window = 0; window < MP3_WINDOWS; ++window) {
        const auto at = [&](u32 band) { return MP3_LONG_BANDS + band * MP3_WINDOWS + window; };
        for (u32 band = begins[window]; band <= LAST_SHORT; ++band)
            positions[at(band)] = factors[at(band)];
    }
    // One right line in a short band means that the long bands of a mixed block, which lie below
    // it, all keep their own lines.
    if (!isLongCoded) return;
    constexpr u32 LONG_LINES = 36, LAST_MIXED_LONG = 7;
    const u32 lastLine = FindLastLine(layout, lines, LONG_LINES);
    // FindLastLine returns 0 both for silence and for a line at 0 alone. In silence band 0 takes a
    // position too; with a line at 0, begin is 1 and band 0 keeps its own.
    const bool isSilent = !lastLine && !lines[layout.pairs[0].place];
    const u32 begin = isSilent ? 0 : lastLine + 1;
    for (u32 band = 0; band <= LAST_MIXED_LONG; ++band)
        if (Mp3GetBands(mp->header).longs[band] >= begin) positions[band] = factors[band];
}

// MPEG-1 splits the line by the tangent of position times 15 degrees: 0 gives all to the right, 3
// half to each, 6 practically all to the left. Otherwise one side stays at 1 and the other sinks:
// positions 1 and 2 scale the left and the right by base, 3 and 4 by its square.
static Gains GetIntensityGains(const Mp3Decoder* mp, u32 position) {
    if (mp->header.isMpeg1) {
        const f32 ratio = std::tan(static_cast<f32>(position) * 0.26179939f);
        return {ratio / (1 + ratio), 1 / (1 + ratio)};
    }
    const f32 base = mp->intensityScale ? HALF_POWER : 0.84089642f;  // 2^(-1/4)
    const f32 gain = std::pow(base, static_cast<f32>((position + 1) / 2));
    return position % 2 ? Gains{gain, 1} : Gains{1, gain};
}

static void CombineSlowly(Mp3Decoder* mp, u32 granule, u32 rightLines) {
    const bool isIntensity = mp->header.modeExtension & MP3_INTENSITY;
    const bool isMidSide = mp->header.modeExtension & MP3_MID_SIDE;
    u8 positions[MP3_BANDS];
    std::fill_n(positions, MP3_BANDS, NOT_CODED);
    if (isIntensity) FindPositions(mp, granule, rightLines, positions);

    const Mp3Layout& leftLayout = Mp3GetLayout(mp->header, mp->granules[granule][0]);
    const Mp3Layout& rightLayout = Mp3GetLayout(mp->header, mp->granules[granule][1]);
    Gains gains[MP3_BANDS] = {};
    bool isCoded[MP3_BANDS] = {};
    for (u32 band = 0; band < MP3_BANDS; ++band) {
        const u32 position = positions[band];
        isCoded[band] =
            mp->header.isMpeg1 ? position < NOT_CODED : position != NOT_CODED && position != mp->maxPositions[band];
        if (isCoded[band]) gains[band] = GetIntensityGains(mp, position);
    }
    const auto follow = [&](u32 band, u32 previous) {  // the last bands have no factors of their own
        isCoded[band] = isCoded[previous];
        gains[band] = gains[previous];
    };
    // Runs after the loop, which has marked these bands as not coded. If the right channel has
    // lines in the last band, the band below it got no position either, so the copy holds there
    // too.
    follow(LAST_LONG + 1, LAST_LONG);
    for (u32 band = MP3_BANDS - MP3_WINDOWS; band < MP3_BANDS; ++band)
        follow(band, band - MP3_WINDOWS);
    for (u32 pair = 0; pair < MP3_PAIRS; ++pair) {
        const u32 band = leftLayout.pairs[pair].band;
        f32* left = mp->spectra[0].lines + leftLayout.pairs[pair].place;
        f32* right = mp->spectra[1].lines + rightLayout.pairs[pair].place;
        for (u32 i = 0; i < 2; ++i, left += MP3_SUBBANDS, right += MP3_SUBBANDS) {
            // Both are read before either is written, as the work is done in place. Intensity goes
            // before mid/side, and its bands don't use s.
            const f32 m = *left, s = *right;
            if (isCoded[band]) {
                *left = m * gains[band].left;
                *right = m * gains[band].right;
            } else if (isMidSide) {
                *left = (m + s) * HALF_POWER;
                *right = (m - s) * HALF_POWER;
            }
        }
    }
}

static void Mp3Stereo(Mp3Decoder* mp, u32 granule, u32 rightLines) {
    if (mp->header.mode != MP3_JOINT_STEREO || !mp->header.modeExtension) return;
    const Mp3Layout* leftLayout = &Mp3GetLayout(mp->header, mp->granules[granule][0]);
    // The quick way is given no layout, so both channels must store their lines alike.
    if (mp->header.modeExtension == MP3_MID_SIDE && leftLayout == &Mp3GetLayout(mp->header, mp->granules[granule][1])) {
        Mp3MidSide(&mp->spectra[0], &mp->spectra[1]);
        return;
    }
    CombineSlowly(mp, granule, rightLines);
}

// ---- Frames ----

// Alias reduction carries the last eight lines of a subband over into the next.
static u32 GetSubbands(u32 lines) {
    constexpr u32 SPREAD = 8;
    return std::min((lines + SPREAD + MP3_SLOTS - 1) / MP3_SLOTS, MP3_SUBBANDS);
}

static void DecodeGranule(Mp3Decoder* mp, u32 granule, Mp3Bits* bits) {
    const u32 channels = mp->header.GetChannels();
    u32 lines[MP3_CHANNELS] = {};
    bool isAnyShort = false;
    for (u32 channel = 0; channel < channels; ++channel) {
        std::memset(&mp->spectra[channel], 0, sizeof mp->spectra[channel]);
        lines[channel] = Mp3HuffmanDecode(mp, granule, channel, bits);
        isAnyShort |= mp->granules[granule][channel].IsShort();
    }
    if (channels == 2) Mp3Stereo(mp, granule, lines[1]);
    // Stereo can move lines from either channel to the other, so both get the larger count.
    const u32 subbands = isAnyShort ? MP3_SUBBANDS : GetSubbands(std::max(lines[0], lines[1]));
    for (u32 channel = 0; channel < channels; ++channel) {
        const Mp3Granule& side = mp->granules[granule][channel];
        if (!side.IsShort()) Mp3Antialias(&mp->spectra[channel], subbands);
        Mp3Imdct(&mp->channels[channel], mp->spectra[channel], side, subbands, granule * MP3_SLOTS);
    }
}

void Mp3DecodeFrame(Mp3Decoder* mp, Mp3Bits bits, i16* pcm) {
    const u32 granules = mp->header.GetGranules();
    for (u32 granule = 0; granule < granules; ++granule)
        DecodeGranule(mp, granule, &bits);
    Mp3Synthesize(mp->channels, mp->header.GetChannels(), granules * MP3_SLOTS, pcm);
}
