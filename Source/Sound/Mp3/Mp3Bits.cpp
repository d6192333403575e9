/*
 * Unpacks a frame's side information and scale factors into the decoder, and maps the order of
 * lines in the stream to their places in memory. Mp3ReadSideInfo needs the parsed header and fills
 * the granules; the scale factor readers take field widths and block kinds from these, so they
 * come second. Granule 0 goes before granule 1, which may copy its factors. Mp3BuildTables must
 * have run before Mp3GetLayout hands out a layout.
 */
#include <algorithm>

#include "Sound/Mp3/Mp3Internal.h"

// Side information, scale factors and where each line belongs. The names are the standard's.

constexpr u32 RATES = 9;  // MPEG-1, MPEG-2 and MPEG-2.5, three each
constexpr u32 BLOCK_KINDS = 3;
enum EKind : u32 { KIND_LONG, KIND_SHORT, KIND_MIXED };
constexpr u32 MIXED_LINES = 36;      // of a mixed block, which are long
constexpr u32 MIXED_SHORT_BAND = 3;  // the first short band behind them

// Rows go by GetRate. A band ends where the next one starts, hence the closing 576, and 192 for a
// single window. The starts are all even, which Mp3BuildTables needs to step by pairs.
static constexpr Mp3Bands BANDS[RATES] = {
    {{0, 4, 8, 12, 16, 20, 24, 30, 36, 44, 52, 62, 74, 90, 110, 134, 162, 196, 238, 288, 342, 418, 576},
     {0, 4, 8, 12, 16, 22, 30, 40, 52, 66, 84, 106, 136, 192}},
    {{0, 4, 8, 12, 16, 20, 24, 30, 36, 42, 50, 60, 72, 88, 106, 128, 156, 190, 230, 276, 330, 384, 576},
     {0, 4, 8, 12, 16, 22, 28, 38, 50, 64, 80, 100, 126, 192}},
    {{0, 4, 8, 12, 16, 20, 24, 30, 36, 44, 54, 66, 82, 102, 126, 156, 194, 240, 296, 364, 448, 550, 576},
     {0, 4, 8, 12, 16, 22, 30, 42, 58, 78, 104, 138, 180, 192}},
    {{0, 6, 12, 18, 24, 30, 36, 44, 54, 66, 80, 96, 116, 140, 168, 200, 238, 284, 336, 396, 464, 522, 576},
     {0, 4, 8, 12, 18, 24, 32, 42, 56, 74, 100, 132, 174, 192}},
    {{0, 6, 12, 18, 24, 30, 36, 44, 54, 66, 80, 96, 114, 136, 162, 194, 232, 278, 332, 394, 464, 540, 576},
     {0, 4, 8, 12, 18, 26, 36, 48, 62, 80, 104, 136, 180, 192}},
    {{0, 6, 12, 18, 24, 30, 36, 44, 54, 66, 80, 96, 116, 140, 168, 200, 238, 284, 336, 396, 464, 522, 576},
     {0, 4, 8, 12, 18, 26, 36, 48, 62, 80, 104, 134, 174, 192}},
    {{0, 6, 12, 18, 24, 30, 36, 44, 54, 66, 80, 96, 116, 140, 168, 200, 238, 284, 336, 396, 464, 522, 576},
     {0, 4, 8, 12, 18, 26, 36, 48, 62, 80, 104, 134, 174, 192}},
    {{0, 6, 12, 18, 24, 30, 36, 44, 54, 66, 80, 96, 116, 140, 168, 200, 238, 284, 336, 396, 464, 522, 576},
     {0, 4, 8, 12, 18, 26, 36, 48, 62, 80, 104, 134, 174, 192}},
    {{0, 12, 24, 36, 48, 60, 72, 88, 108, 132, 160, 192, 232, 280, 336, 400, 476, 566, 568, 570, 572, 574, 576},
     {0, 8, 16, 24, 36, 52, 72, 96, 124, 160, 162, 164, 166, 192}},
};

static Mp3Layout s_layouts[RATES][BLOCK_KINDS];

static u32 GetRate(const Mp3Header& header) {
    // rateIndex must be below 3: MPEG-2.5 with index 2 gives row 8, the last one.
    return (header.isMpeg1 ? 0 : header.isMpeg25 ? 6 : 3) + header.rateIndex;
}

static EKind GetKind(const Mp3Granule& granule) {
    // The mixed flag counts here for short blocks alone; a start or stop block that carries it has
    // the long layout.
    if (!granule.IsShort()) return KIND_LONG;
    return granule.mixed_block_flag ? KIND_MIXED : KIND_SHORT;
}

const Mp3Bands& Mp3GetBands(const Mp3Header& header) {
    return BANDS[GetRate(header)];
}

const Mp3Layout& Mp3GetLayout(const Mp3Header& header, const Mp3Granule& granule) {
    return s_layouts[GetRate(header)][GetKind(granule)];
}

static u32 GetPlace(u32 subband, u32 slot) {
    return slot * MP3_SUBBANDS + subband;
}

void Mp3BuildTables() {
    for (u32 rate = 0; rate < RATES; ++rate) {
        const Mp3Bands& bands = BANDS[rate];
        Mp3Layout& longs = s_layouts[rate][KIND_LONG];
        Mp3Layout& shorts = s_layouts[rate][KIND_SHORT];
        // As 18 is even, no pair straddles two subbands: its second line is at place + 32.
        for (u32 band = 0; band < MP3_LONG_BANDS; ++band)
            for (u32 line = bands.longs[band]; line < bands.longs[band + 1]; line += 2)
                longs.pairs[line / 2] = {static_cast<u16>(GetPlace(line / MP3_SLOTS, line % MP3_SLOTS)),
                                         static_cast<u16>(band)};
        u32 pair = 0;
        for (u32 band = 0; band < MP3_SHORT_BANDS; ++band)
            for (u32 window = 0; window < MP3_WINDOWS; ++window)
                for (u32 line = bands.shorts[band]; line < bands.shorts[band + 1]; line += 2)
                    shorts.pairs[pair++] = {static_cast<u16>(GetPlace(line / 6, window * 6 + line % 6)),
                                            static_cast<u16>(MP3_LONG_BANDS + band * MP3_WINDOWS + window)};
        // Lines beyond the spectrum land at place 576, which is inside the spare floats of
        // Mp3Spectrum.
        for (Mp3Layout* layout : {&longs, &shorts})
            std::fill_n(layout->pairs + MP3_PAIRS, 2, Mp3Pair{MP3_LINES, 0});
        Mp3Layout& mixed = s_layouts[rate][KIND_MIXED];
        // Copied after the fill, so that the two spare pairs come along.
        mixed = shorts;
        std::copy_n(longs.pairs, MIXED_LINES / 2, mixed.pairs);
    }
}

// ---- Side information ----

u32 Mp3GetSideInfoBytes(const Mp3Header& header) {
    // In bits, MPEG-1 stereo has 9 + 3 + 8 + 4 * 59 = 256, or 32 bytes. At the lower rates a
    // granule takes 63, so mono has 8 + 1 + 63 = 72, or 9 bytes.
    if (header.isMpeg1) return header.mode == MP3_MONO ? 17 : 32;
    return header.mode == MP3_MONO ? 9 : 17;
}

static void ReadGranule(Mp3Bits* bits, bool isMpeg1, Mp3Granule* granule) {
    granule->part2_3_length = bits->Get(12);
    granule->big_values = bits->Get(9);
    granule->global_gain = bits->Get(8);
    granule->scalefac_compress = bits->Get(isMpeg1 ? 4 : 9);
    granule->window_switching_flag = bits->Get(1);
    // Both branches take 22 bits, so the fields behind them stay in step. Region counts keep old
    // values after a switched window, as do subblock gains without one.
    if (granule->window_switching_flag) {
        granule->block_type = bits->Get(2);
        granule->mixed_block_flag = bits->Get(1);
        granule->table_select[0] = bits->Get(5);
        granule->table_select[1] = bits->Get(5);
        granule->table_select[2] = 0;
        for (u32& gain : granule->subblock_gain)
            gain = bits->Get(3);
    } else {
        granule->block_type = MP3_BLOCK_LONG;
        // Has to be cleared, since Mp3Imdct looks at this flag whatever the block type.
        granule->mixed_block_flag = false;
        for (u32& table : granule->table_select)
            table = bits->Get(5);
        granule->region0_count = bits->Get(4);
        granule->region1_count = bits->Get(3);
    }
    // The && keeps the lower rates from taking a bit that their stream lacks;
    // Mp3ReadLsfScaleFactors sets the flag for them.
    granule->preflag = isMpeg1 && bits->Get(1);
    granule->scalefac_scale = bits->Get(1);
    granule->count1table_select = bits->Get(1);
}

void Mp3ReadSideInfo(Mp3Decoder* mp, std::span<const u8> data) {
    // Get loads 8 bytes at a time: in 32 bytes of data the last read starts at byte 31 and reaches
    // byte 38.
    u8 copy[40] = {};  // with room for the reader
    std::copy(data.begin(), data.end(), copy);
    Mp3Bits bits{copy, 0};
    const Mp3Header& header = mp->header;
    const u32 channels = header.GetChannels();
    mp->main_data_begin = bits.Get(header.isMpeg1 ? 9 : 8);
    bits.Get(header.isMpeg1 ? (channels == 1 ? 5 : 3) : channels);  // private
    if (header.isMpeg1)
        for (u32 channel = 0; channel < channels; ++channel)
            for (bool& isShared : mp->scfsi[channel])
                isShared = bits.Get(1);
    for (u32 granule = 0; granule < header.GetGranules(); ++granule)
        for (u32 channel = 0; channel < channels; ++channel)
            ReadGranule(&bits, header.isMpeg1, &mp->granules[granule][channel]);
}

// ---- Scale factors ----

// The bands in the order of the stream. Mixed blocks begin with long ones.
static u32 GetStreamBand(EKind kind, u32 index, u32 mixedLongs) {
    if (kind == KIND_LONG || (kind == KIND_MIXED && index < mixedLongs)) return index;
    // With 8 long bands, index 8 becomes 9 and gives 22 + 9 = 31: short band 3, window 0.
    if (kind == KIND_MIXED) index += MIXED_SHORT_BAND * MP3_WINDOWS - mixedLongs;
    return MP3_LONG_BANDS + index;
}

void Mp3ReadScaleFactors(Mp3Decoder* mp, u32 granule, u32 channel, Mp3Bits* bits) {
    constexpr u8 SLEN1[] = {0, 0, 0, 0, 3, 1, 1, 1, 2, 2, 2, 3, 3, 3, 4, 4};
    constexpr u8 SLEN2[] = {0, 1, 2, 3, 0, 1, 2, 3, 1, 2, 3, 1, 2, 3, 2, 3};
    constexpr u32 MIXED_LONGS = 8;
    const Mp3Granule& side = mp->granules[granule][channel];
    u8* factors = mp->scaleFactors[granule][channel];
    const u32 slen1 = SLEN1[side.scalefac_compress], slen2 = SLEN2[side.scalefac_compress];
    const EKind kind = GetKind(side);
    if (kind != KIND_LONG) {
        // Short bands 0 to 5 give 18 values at the first width, bands 6 to 11 another 18 at the
        // second. A mixed block starts with 8 long bands and short bands 3 to 5, 17 values. The
        // last short band has no factor in the stream.
        const u32 split = kind == KIND_MIXED ? MIXED_LONGS + 9 : 18;
        for (u32 i = 0; i < split + 18; ++i)
            factors[GetStreamBand(kind, i, MIXED_LONGS)] = static_cast<u8>(bits->Get(i < split ? slen1 : slen2));
        return;
    }
    constexpr u32 GROUPS[] = {0, 6, 11, 16, 21};
    // A shared group takes no bits: granule 1 copies what granule 0 stored.
    for (u32 group = 0; group < 4; ++group)
        for (u32 band = GROUPS[group]; band < GROUPS[group + 1]; ++band)
            factors[band] = granule && mp->scfsi[channel][group]
                                ? mp->scaleFactors[0][channel][band]
                                : static_cast<u8>(bits->Get(group < 2 ? slen1 : slen2));
}

// The lower sampling frequencies. A right channel in intensity stereo has positions in place of factors.
void Mp3ReadLsfScaleFactors(Mp3Decoder* mp, u32 channel, Mp3Bits* bits) {
    // Rows go by the range of scalefac_compress, then by block kind; the four numbers say how many
    // factors have each width. They add up to 21 for long blocks, 36 for short and 33 for mixed.
    constexpr u8 COUNTS[6][BLOCK_KINDS][4] = {
        {{6, 5, 5, 5}, {9, 9, 9, 9}, {6, 9, 9, 9}},       {{6, 5, 7, 3}, {9, 9, 12, 6}, {6, 9, 12, 6}},
        {{11, 10, 0, 0}, {18, 18, 0, 0}, {15, 18, 0, 0}}, {{7, 7, 7, 0}, {12, 12, 12, 0}, {6, 15, 12, 0}},
        {{6, 6, 6, 3}, {12, 9, 9, 6}, {6, 12, 9, 6}},     {{8, 8, 5, 0}, {15, 12, 9, 0}, {6, 18, 9, 0}},
    };
    constexpr u32 MIXED_LONGS = 6;
    Mp3Granule& side = mp->granules[0][channel];
    const u32 s = side.scalefac_compress;
    // Widths that are not set below stay 0, and their factors read as 0 without taking bits.
    u32 slen[4] = {};
    u32 row;
    if (channel && mp->header.mode == MP3_JOINT_STEREO && mp->header.modeExtension & MP3_INTENSITY) {
        mp->intensityScale = s & 1;
        const u32 c = s >> 1;
        // The widths are digits to the bases 5, 6 and 6, hence the limit of 180: c = 100 gives 2,
        // 28 / 6 = 4 and 100 % 6 = 4.
        if (c < 180) {
            row = 3;
            slen[0] = c / 36, slen[1] = c % 36 / 6, slen[2] = c % 6;
        } else if (c < 244) {
            row = 4;
            slen[0] = (c - 180) / 16, slen[1] = (c - 180) % 16 / 4, slen[2] = c % 4;
        } else {
            row = 5;
            slen[0] = (c - 244) / 3, slen[1] = (c - 244) % 3;
        }
    } else if (s < 400) {
        row = 0;
        // For s = 300, 300 >> 4 = 18 gives 3 and 3, and the low four bits, 12, give 3 and 0.
        slen[0] = (s >> 4) / 5, slen[1] = (s >> 4) % 5, slen[2] = (s & 15) >> 2, slen[3] = s & 3;
    } else if (s < 500) {
        row = 1;
        slen[0] = ((s - 400) >> 2) / 5, slen[1] = ((s - 400) >> 2) % 5, slen[2] = s & 3;
    } else {
        row = 2;
        slen[0] = (s - 500) / 3, slen[1] = (s - 500) % 3;
    }
    side.preflag = row == 2;

    const EKind kind = GetKind(side);
    u32 index = 0;
    for (u32 part = 0; part < 4; ++part)
        for (u32 i = COUNTS[row][kind][part]; i--; ++index) {
            const u32 band = GetStreamBand(kind, index, MIXED_LONGS);
            mp->scaleFactors[0][channel][band] = static_cast<u8>(bits->Get(slen[part]));
            // The largest value that this width can hold: 7 for 3 bits, 0 for none.
            if (channel) mp->maxPositions[band] = static_cast<u8>((1u << slen[part]) - 1);
        }
}
