/*
 * Converts between ATEX or ATTX files and the levels of a DXT image. ImgAtexProbe must come before
 * ImgAtexRead, which takes the level sizes as given. ReadLevel and CLevelWriter mirror each other:
 * both go through PASSES in order, leave blocks marked by an earlier step out of later runs, and
 * then handle the remaining words in the same order, so a change to one needs its counterpart in
 * the other. ImgAtexBloat reads a file, fills up its mip chain and writes it again, in one go or
 * step by step.
 */
#include <algorithm>
#include <vector>

#include "Base/Compress/CmpIo.h"
#include "Image/ImgDxt.h"
#include "Image/ImgFileInternal.h"
#include "Image/ImgMem.h"
#include "Image/ImgScale.h"

// ATEX, the game's own kind of texture file: DXT blocks, of which the simple ones are replaced by a few bits.
//
// Each level begins with a stream of bits. It is made by up to four passes, each of which looks at one half of
// the blocks (alpha or colour), finds those that show a single value, and says in runs which blocks those are.
// A pass is only used where that is shorter. The halves that remain follow as they are. "ATTX" files are the
// terrain's: in their largest level the edges of the tiles are mirror images and left out.

namespace {

// The four letters as they stand in the file, read as a little-endian word.
constexpr u32 MAGIC_ATEX = 0x58455441;
constexpr u32 MAGIC_ATTX = 0x58545441;
constexpr u32 HEADER_BYTES = 12;       // magic, format, width and height
constexpr u32 LEVEL_HEADER_BYTES = 8;  // size with this header, flags
// One more than all flags of ELevelFlag together, so a larger value has bits that the reader
// doesn't know.
constexpr u32 LEVEL_FLAGS_END = 32;

// The flags of a level say which passes its stream of bits holds. ATEX_FLAG_TERRAIN_BORDERS is no
// pass and has no bits in the stream: it marks blocks as done before the first pass.
enum ELevelFlag : u32 {
    ATEX_FLAG_DXT1_TRANSPARENT = 0x01,
    ATEX_FLAG_EXPLICIT_ALPHA = 0x02,
    ATEX_FLAG_INTERP_ALPHA = 0x04,
    ATEX_FLAG_COLOR = 0x08,
    ATEX_FLAG_TERRAIN_BORDERS = 0x10,
};

// The halves of a block, of two words each.
enum EHalf : u8 { HALF_ALPHA = 1, HALF_COLOR = 2 };

struct Layout {
    char code[5];
    u32 words;   // of a block
    u32 halves;  // EHalf
    u32 passes;  // ELevelFlag
    // The colour is the last two words of a block: word 0 in DXT1, word 2 where an alpha half
    // comes first.
    u32 ColorWord() const { return words - 2; }
};
// GetLayout finds a row by its distance from GR_FORMAT_DXT1, and ImgAtexProbe turns a row back
// into a format, so the rows must follow the order of the formats.
constexpr Layout LAYOUTS[] = {
    {"DXT1", 2, HALF_COLOR, ATEX_FLAG_DXT1_TRANSPARENT | ATEX_FLAG_COLOR},
    {"DXT2", 4, HALF_ALPHA | HALF_COLOR, ATEX_FLAG_EXPLICIT_ALPHA | ATEX_FLAG_COLOR},
    {"DXT3", 4, HALF_ALPHA | HALF_COLOR, ATEX_FLAG_EXPLICIT_ALPHA | ATEX_FLAG_COLOR},
    {"DXT4", 4, HALF_ALPHA | HALF_COLOR, ATEX_FLAG_INTERP_ALPHA | ATEX_FLAG_COLOR},
    {"DXT5", 4, HALF_ALPHA | HALF_COLOR, ATEX_FLAG_INTERP_ALPHA | ATEX_FLAG_COLOR},
    {"DXTA", 2, HALF_ALPHA, ATEX_FLAG_INTERP_ALPHA},
    {"DXTL", 4, HALF_ALPHA | HALF_COLOR, ATEX_FLAG_INTERP_ALPHA | ATEX_FLAG_COLOR},
    {"DXTN", 4, HALF_ALPHA | HALF_COLOR, ATEX_FLAG_COLOR},
};
// This checks the number of rows, not their order.
static_assert(GR_FORMAT_DXT1 + arrsize(LAYOUTS) == GR_FORMAT_DXTN + 1);

struct Pass {
    ELevelFlag flag;
    EHalf half;
    u8 valueBits;  // of the value that blocks of the last mode show
    u8 modes;      // 0 stands for blocks that are stored; with three modes, 1 stands for the value 0
};
// The order is part of the file format, as the stream holds the passes one after the other. Both
// passes of DXT1 work on the colour half: blocks that the transparent pass takes are no longer
// there for the colour pass.
constexpr Pass PASSES[] = {
    {ATEX_FLAG_DXT1_TRANSPARENT, HALF_COLOR, 0, 2},
    {ATEX_FLAG_EXPLICIT_ALPHA, HALF_ALPHA, 4, 3},
    {ATEX_FLAG_INTERP_ALPHA, HALF_ALPHA, 8, 3},
    {ATEX_FLAG_COLOR, HALF_COLOR, 24, 2},
};

const Layout& GetLayout(u32 format) {
    return LAYOUTS[format - GR_FORMAT_DXT1];
}

u32 BlockCount(const Coord2u& dims) {
    // Rounded up, since a block at the edge is stored whole: 5 by 3 pixels take 2 blocks.
    return ((dims.x + DXT_BLOCK_CX - 1) / DXT_BLOCK_CX) * ((dims.y + DXT_BLOCK_CY - 1) / DXT_BLOCK_CY);
}

// ---- The stream of bits ----
// A run is its length and its mode.

constexpr u32 MAX_RUN = 18;
// The longest run takes 2 bits and its mode at least 1, so 3 bits cover 18 blocks.
constexpr u32 BLOCKS_PER_BIT = MAX_RUN / 3;  // at best, for one half

u32 RunBits(u32 length) {
    // Must agree with the lengths that WriteRun writes, or WritePass weighs its cost wrongly.
    return length == 1 ? 1 : length == MAX_RUN ? 2 : 6;
}

void WriteRun(CCmpBitWriter& bits, u32 length) {
    if (length == 1)
        bits.Write(1, 1);
    else if (length == MAX_RUN)
        bits.Write(1, 2);
    else
        bits.Write(17 - length, 6);
}

u32 ReadRun(CCmpBitReader& bits) {
    if (bits.Read(1)) return 1;
    // The answer is at least 2 here, so a run never has the length 0, which ReadLevel would count
    // down past zero.
    return bits.Read(1) ? MAX_RUN : 17 - bits.Read(4);
}

u32 ModeBits(const Pass& pass, u32 mode) {
    return mode && pass.modes == 3 ? 2 : 1;
}

void WriteMode(CCmpBitWriter& bits, const Pass& pass, u32 mode) {
    // With three modes the codes are 0, 10 and 11, with two they are 0 and 1.
    bits.Write(mode && pass.modes == 3 ? mode + 1 : mode, ModeBits(pass, mode));
}

u32 ReadMode(CCmpBitReader& bits, const Pass& pass) {
    if (!bits.Read(1)) return 0;
    return pass.modes == 3 ? 1 + bits.Read(1) : 1;
}

// ---- Halves that show one value ----

constexpr u32 EVERY_2_BITS = 0x55555555;
constexpr u32 EVERY_4_BITS = 0x11111111;
constexpr u64 EVERY_3_BITS = 0x249249249249;

std::optional<u32> FindExplicitAlpha(const u32* half) {
    // Answers the alpha as the 4 bits of the block, from 0 to 15, while the interpolated kind
    // answers 8 bits.
    const u32 alpha = half[0] & 15;
    if (half[0] != alpha * EVERY_4_BITS || half[1] != half[0]) return {};
    return alpha;
}

std::optional<u32> FindInterpolatedAlpha(const u32* half) {
    // The two endpoints fill the low 16 bits of the first word; the 16 indices of 3 bits come
    // after them and run across both words.
    const u64 indices = u64{half[1]} << 16 | half[0] >> 16;
    // The product repeats the first index 16 times. Blocks with differing indices are not found,
    // even if their endpoints are equal.
    if (indices != (indices & 7) * EVERY_3_BITS) return {};
    GrColor pixels[16] = {};
    ImgDxtDecodeAlphaInterp(pixels, half);
    return pixels[0] >> 24;
}

std::optional<GrColor> FindColor(const u32* half) {
    if (half[1] != (half[1] & 3) * EVERY_2_BITS) return {};
    GrColor pixels[16];
    ImgDxtDecompressBlock(pixels, half, IMG_DXT_ALPHA_ONE_BIT, IMG_DXT_COLOR_PLAIN);
    return pixels[0];
}

bool IsTransparent(const u32* half) {
    // All indices are 3, and the first endpoint is not above the second, which is when 3 means
    // transparent in DXT1.
    return half[1] == 0xFFFFFFFF && (half[0] & 0xFFFF) <= half[0] >> 16;
}

// What a half becomes that was left to a pass.
void FillHalf(u32* half, const Pass& pass, u32 mode, u32 value, u32 format) {
    // Just the last mode shows the value of the pass. With three modes that leaves mode 1 for 0;
    // with two modes mode 1 is the last.
    if (mode < pass.modes - 1u) value = 0;
    switch (pass.flag) {
        case ATEX_FLAG_DXT1_TRANSPARENT:
            // The endpoints are 0xFFFE and 0xFFFF in rising order, so that index 3 is transparent,
            // as IsTransparent asks.
            half[0] = 0xFFFFFFFE;
            half[1] = 0xFFFFFFFF;
            break;
        case ATEX_FLAG_EXPLICIT_ALPHA:
            half[0] = half[1] = value * EVERY_4_BITS;
            break;
        case ATEX_FLAG_INTERP_ALPHA:
            ImgDxtSolidAlphaBlock(half, value);
            break;
        default:
            ImgDxtSolidColorBlock(half, 0xFF000000 | value, format == GR_FORMAT_DXT1);
    }
}

// ---- The terrain's borders ----

bool HasTerrainBorders(u32 format, const Coord2u& dims) {
    // MirrorBlock and FlipBlock rely on alphas of 4 bits, as DXT2 and DXT3 have them, and
    // RebuildBorders on rows of 64 blocks.
    return dims == Coord2u{256, 256} && (format == GR_FORMAT_DXT2 || format == GR_FORMAT_DXT3);
}

constexpr u32 TERRAIN_CX = 256 / DXT_BLOCK_CX;  // blocks in a row

bool IsBorder(u32 position) {
    // A tile is 32 blocks wide, so the level holds 2 by 2 of them. Positions 0, 1, 30 and 31 of
    // each are border.
    constexpr u32 BORDERS = 0xC0000003;  // the outer two blocks on both sides of a tile
    return BORDERS >> position % 32 & 1;
}

void MarkBorders(std::vector<u8>& marks) {
    // The marks must have an entry for each of the 64 by 64 blocks; callers ask HasTerrainBorders
    // first.
    for (u32 block = 0; block < TERRAIN_CX * TERRAIN_CX; ++block) {
        if (IsBorder(block % TERRAIN_CX) || IsBorder(block / TERRAIN_CX)) marks[block] = HALF_ALPHA | HALF_COLOR;
    }
}

void MirrorBlock(u32* block) {
    for (u32 i = 0; i < 2; ++i) {
        // Each word holds two rows of four alphas. For 0x76543210 the swap of bytes gives
        // 0x10325476, the swap within bytes 0x01234567, and the exchange of the halves puts the
        // rows back in place: 0x45670123.
        const u32 pairs = __builtin_bswap32(block[i]);  // of alphas; this turned the rows as well
        const u32 alphas = (pairs >> 4 & 0x0F0F0F0F) | (pairs & 0x0F0F0F0F) << 4;
        block[i] = alphas << 16 | alphas >> 16;
    }
    // Each byte is a row of four indices, reversed by swapping its nibbles and then the pairs in
    // them: 0xE4 becomes 0x4E and then 0x1B. The endpoints in word 2 don't depend on the position.
    const u32 swapped = (block[3] >> 4 & 0x0F0F0F0F) | (block[3] & 0x0F0F0F0F) << 4;
    block[3] = (swapped >> 2 & 0x33333333) | (swapped & 0x33333333) << 2;
}

void FlipBlock(u32* block) {
    const u32 first = block[0];
    // The four rows of alphas are 16 bits each, so turning them over exchanges the words as well
    // as the halves within them. The rows of indices are bytes.
    block[0] = block[1] << 16 | block[1] >> 16;
    block[1] = first << 16 | first >> 16;
    block[3] = __builtin_bswap32(block[3]);
}

void RebuildBorders(u32* words) {
    for (u32 y = 0; y < TERRAIN_CX; ++y) {
        for (u32 x = 0; x < TERRAIN_CX; ++x) {
            const bool isColumn = IsBorder(x), isRow = IsBorder(y);
            if (!isColumn && !isRow) continue;
            u32* block = words + (y * TERRAIN_CX + x) * 4;
            // The exclusive or reflects a position at the inner edge of the border: 0 and 1 take
            // from 3 and 2, 30 and 31 from 29 and 28. A source is thus never a border block
            // itself, and the blocks can be rebuilt in any order. Corners are reflected both ways.
            const u32 source = (isRow ? y ^ 3 : y) * TERRAIN_CX + (isColumn ? x ^ 3 : x);
            std::memcpy(block, words + source * 4, 16);
            if (isColumn) MirrorBlock(block);
            if (isRow) FlipBlock(block);
        }
    }
}

// ---- Reading ----

void ReadLevel(std::span<const u8> data, u32 flags, u32* words, const Coord2u& dims, u32 format,
               std::vector<u8>& marks) {
    const Layout& layout = GetLayout(format);
    const u32 count = BlockCount(dims);
    marks.assign(count, 0);
    // The flag has no effect on a level of another size or format.
    const bool hasBorders = flags & ATEX_FLAG_TERRAIN_BORDERS && HasTerrainBorders(format, dims);
    if (hasBorders) MarkBorders(marks);

    if (flags) {
        CCmpBitReader bits(data);
        for (const Pass& pass : PASSES) {
            if (!(flags & layout.passes & pass.flag)) continue;
            const u32 value = bits.Read(pass.valueBits);
            u32 halves[3][2];
            // Mode 0 has no entry, since its blocks are skipped below and get their words later.
            for (u32 mode = 1; mode < pass.modes; ++mode)
                FillHalf(halves[mode], pass, mode, value, format);
            u32* half = words + (pass.half == HALF_COLOR ? layout.ColorWord() : 0);
            u32 run = 0, mode = 0;
            for (u32 block = 0; block < count; ++block, half += layout.words) {
                // Blocks that are already marked use up nothing of a run. ForEachBlock skips the
                // same ones when writing.
                if (marks[block] & pass.half) continue;
                if (!run) {
                    run = ReadRun(bits);
                    mode = ReadMode(bits, pass);
                }
                --run;
                if (!mode) continue;
                half[0] = halves[mode][0];
                half[1] = halves[mode][1];
                marks[block] |= pass.half;
            }
        }
        // The words that were not replaced begin where the stream of bits ends.
        data = data.subspan(bits.BytesUsed());
    }

    // Words that the level lacks are zero.
    const auto readWords = [&](EHalf half, u32 first, u32 wordCount) {
        if (!(layout.halves & half)) return;
        u32* out = words + first;
        for (u32 block = 0; block < count; ++block, out += layout.words) {
            if (marks[block] & half) continue;
            // Whole words only: with 6 bytes left, an alpha half gets 4 of them and a zero word,
            // and the next one is all zero.
            const std::size_t bytes = std::min<std::size_t>(wordCount * 4, data.size() & ~std::size_t{3});
            std::memset(out, 0, wordCount * 4);
            std::memcpy(out, data.data(), bytes);
            data = data.subspan(bytes);
        }
    };
    // The words are sorted by kind: the alpha halves of all blocks, then all endpoints, then all
    // indices.
    readWords(HALF_ALPHA, 0, 2);
    readWords(HALF_COLOR, layout.ColorWord(), 1);
    readWords(HALF_COLOR, layout.ColorWord() + 1, 1);
    // Has to come last, as the borders are copied from blocks that must be complete by then.
    if (hasBorders) RebuildBorders(words);
}

// ---- Writing ----

class CLevelWriter {
public:
    // The words are not copied, so they must outlive the writer. A level that doesn't fit the
    // terrain's form is written like any other.
    CLevelWriter(u32 format, const u32* words, const Coord2u& dims, bool isTerrain)
        : m_format(format), m_layout(GetLayout(format)), m_words(words), m_marks(BlockCount(dims)) {
        if (isTerrain && HasTerrainBorders(format, dims)) {
            m_flags = ATEX_FLAG_TERRAIN_BORDERS;
            MarkBorders(m_marks);
        }
    }

    // Answers the bytes written, which are never more than the level has without any pass.
    u32 Write(std::span<u8> output) {
        CCmpBitWriter bits(output);
        for (const Pass& pass : PASSES) {
            if (m_layout.passes & pass.flag) WritePass(bits, pass);
        }
        bits.Flush();
        u8* out = output.data() + bits.Bytes();
        const auto writeWords = [&](EHalf half, u32 first, u32 wordCount) {
            if (!(m_layout.halves & half)) return;
            for (u32 block = 0; block < m_marks.size(); ++block) {
                if (m_marks[block] & half) continue;
                std::memcpy(out, m_words + block * m_layout.words + first, wordCount * 4);
                out += wordCount * 4;
            }
        };
        writeWords(HALF_ALPHA, 0, 2);
        writeWords(HALF_COLOR, m_layout.ColorWord(), 1);
        writeWords(HALF_COLOR, m_layout.ColorWord() + 1, 1);
        return static_cast<u32>(out - output.data());
    }
    // Complete only after Write, which adds the flag of each pass it uses.
    u32 Flags() const { return m_flags; }

private:
    template <class F>
    void ForEachBlock(const Pass& pass, F&& visit) const {
        const u32* half = m_words + (pass.half == HALF_COLOR ? m_layout.ColorWord() : 0);
        for (u32 block = 0; block < m_marks.size(); ++block, half += m_layout.words) {
            if (!(m_marks[block] & pass.half)) visit(block, half);
        }
    }

    template <class F>
    void ForEachRun(const Pass& pass, F&& visit) const {
        u32 length = 0, mode = 0;
        ForEachBlock(pass, [&](u32 block, const u32*) {
            // Marked blocks in between don't end a run, as the reader skips them too. Twenty
            // blocks of one mode make a run of 18 and one of 2.
            if (length && (m_modes[block] != mode || length == MAX_RUN)) {
                visit(length, mode);
                length = 0;
            }
            mode = m_modes[block];
            ++length;
        });
        if (length) visit(length, mode);
    }

    // Finds the mode of every block and answers the pass's value: the one that most blocks show.
    u32 ChooseModes(const Pass& pass) {
        m_modes.assign(m_marks.size(), 0);
        if (pass.flag == ATEX_FLAG_DXT1_TRANSPARENT) {
            ForEachBlock(pass, [&](u32 block, const u32* half) { m_modes[block] = IsTransparent(half); });
            return 0;
        }
        return pass.half == HALF_ALPHA ? ChooseAlphaModes(pass) : ChooseColorModes(pass);
    }

    u32 ChooseAlphaModes(const Pass& pass) {
        const auto find = pass.flag == ATEX_FLAG_EXPLICIT_ALPHA ? FindExplicitAlpha : FindInterpolatedAlpha;
        u32 counts[256] = {}, best = 0;
        ForEachBlock(pass, [&](u32, const u32* half) {
            const std::optional<u32> alpha = find(half);
            // Zero is left out of the count because it has a mode of its own. Its count stays 0,
            // so the first other value found replaces it.
            if (alpha && *alpha && ++counts[*alpha] > counts[best]) best = *alpha;
        });
        ForEachBlock(pass, [&](u32 block, const u32* half) {
            const std::optional<u32> alpha = find(half);
            m_modes[block] = !alpha ? 0 : *alpha == 0 ? 1 : *alpha == best ? 2 : 0;
        });
        return best;
    }

    u32 ChooseColorModes(const Pass& pass) {
        std::vector<GrColor> colors;
        ForEachBlock(pass, [&](u32, const u32* half) {
            const std::optional<GrColor> color = FindColor(half);
            // Transparent halves have no vote, since FillHalf makes the value of this pass opaque.
            if (color && *color >> 24 == 255) colors.push_back(*color);
        });
        std::sort(colors.begin(), colors.end());
        GrColor best = 0;
        std::size_t bestCount = 0;
        // The loop goes one past the end so that the last group of equal colours is counted too.
        for (std::size_t first = 0, i = 1; i <= colors.size(); ++i) {
            if (i < colors.size() && colors[i] == colors[first]) continue;
            if (i - first > bestCount) best = colors[first], bestCount = i - first;
            first = i;
        }
        // Has to happen before the loop below, which may change the colour to one that these
        // blocks don't show.
        ForEachBlock(pass, [&](u32 block, const u32* half) { m_modes[block] = FindColor(half) == best; });

        // Blocks can't show every colour: the file names the one that the reader's block will have.
        for (;;) {
            u32 half[2];
            ImgDxtSolidColorBlock(half, best, m_format == GR_FORMAT_DXT1);
            // Relies on a solid block having one index for all its pixels; otherwise FindColor
            // would answer nothing.
            const GrColor shown = *FindColor(half);
            if (shown == best) return best & 0xFFFFFF;
            best = shown;
        }
    }

    void WritePass(CCmpBitWriter& bits, const Pass& pass) {
        const u32 value = ChooseModes(pass);
        u64 cost = pass.valueBits, saving = 0;
        ForEachRun(pass, [&](u32 length, u32 mode) {
            // In bits, as is the saving, where each block left to the pass spares its half of 64
            // bits.
            cost += RunBits(length) + ModeBits(pass, mode);
            if (mode) saving += length * 64;
        });
        // One solid colour at the start of 4096 blocks would cost 24 + 2 + 681 + 7 = 714 bits to
        // save 64, so the pass is dropped. A level of a single solid block costs 26 bits and keeps
        // it.
        if (cost >= saving) return;
        m_flags |= pass.flag;
        bits.Write(value, pass.valueBits);
        ForEachRun(pass, [&](u32 length, u32 mode) {
            WriteRun(bits, length);
            WriteMode(bits, pass, mode);
        });
        // Only now, since both walks over the runs must see the same unmarked blocks.
        for (u32 block = 0; block < m_marks.size(); ++block) {
            if (m_modes[block]) m_marks[block] |= pass.half;
        }
    }

    u32 m_format;
    const Layout& m_layout;
    const u32* m_words;
    std::vector<u8> m_marks;  // EHalf: what no longer has to be written
    std::vector<u8> m_modes;  // of the pass at work
    u32 m_flags = 0;
};

bool Write(TArray<u8>& output, const u8* const* levels, const ImgFileInfo& info, u32 magic) {
    if (!(ImgFmtClassify(info.format) & IMG_FMT_COMPRESSED)) return false;
    if (info.dims.x > 0xFFFF || info.dims.y > 0xFFFF || !info.levels) return false;
    u64 bytes = HEADER_BYTES;
    // Room for the case that no pass pays off in any level; the rest is cut off at the end.
    for (u32 level = 0; level < info.levels; ++level)
        bytes += LEVEL_HEADER_BYTES + ImgCalcLevelSize(info.format, info.dims, level);
    ASSERT(bytes < MAX_ALLOC);
    output.SetCount(static_cast<u32>(bytes));
    ImgFilePut<u32>(output, 0, magic);
    std::memcpy(output.Data() + 4, GetLayout(info.format).code, 4);
    ImgFilePut<u16>(output, 8, static_cast<u16>(info.dims.x));
    ImgFilePut<u16>(output, 10, static_cast<u16>(info.dims.y));

    u32 at = HEADER_BYTES;
    Coord2u dims = info.dims;
    for (u32 level = 0; level < info.levels; ++level, dims = ImgHalveDims(dims)) {
        // Only the largest level of an ATTX file can leave out its borders.
        CLevelWriter writer(info.format, reinterpret_cast<const u32*>(levels[level]), dims,
                            magic == MAGIC_ATTX && !level);
        const u32 levelBytes = LEVEL_HEADER_BYTES + writer.Write(output.Span().subspan(at + LEVEL_HEADER_BYTES));
        ImgFilePut<u32>(output, at, levelBytes);
        ImgFilePut<u32>(output, at + 4, writer.Flags());
        at += levelBytes;
    }
    output.Truncate(at);
    return true;
}

}  // namespace

std::optional<ImgFileInfo> ImgAtexProbe(std::span<const u8> data) {
    if (data.size() < HEADER_BYTES + LEVEL_HEADER_BYTES) return {};
    const u32 magic = ImgFileGet<u32>(data, 0);
    if (magic != MAGIC_ATEX && magic != MAGIC_ATTX) return {};
    const auto* layout = std::find_if(std::begin(LAYOUTS), std::end(LAYOUTS), [&](const Layout& entry) {
        return !std::memcmp(data.data() + 4, entry.code, 4);
    });
    if (layout == std::end(LAYOUTS)) return {};
    ImgFileInfo info;
    info.format = GR_FORMAT_DXT1 + static_cast<u32>(layout - LAYOUTS);
    info.dims = {ImgFileGet<u16>(data, 8), ImgFileGet<u16>(data, 10)};

    std::size_t at = HEADER_BYTES;
    // A file may hold fewer levels than its size allows, but no more are counted: 256 by 256 has
    // at most 9. What follows the last of them is ignored.
    for (info.levels = 0; (info.dims.x | info.dims.y) >> info.levels && at != data.size(); ++info.levels) {
        const std::size_t left = data.size() - at;
        const u32 bytes = ImgFileGet<u32>(data, at);
        if (left < LEVEL_HEADER_BYTES || bytes <= LEVEL_HEADER_BYTES || bytes > left) return {};
        if (ImgFileGet<u32>(data, at + 4) >= LEVEL_FLAGS_END) return {};
        at += bytes;
    }
    // By runs alone, a byte of the file can stand for 8 bits * 6 halves * 8 bytes = 384 bytes of
    // blocks.
    if (!ImgFileIsPlausible(info, data.size(), 8 * BLOCKS_PER_BIT * 8)) return {};
    return info;
}

bool ImgAtexRead(std::span<const u8> data, const ImgFileInfo& info, u8* const* levels, GrColor* palette) {
    ASSERT(!palette);
    // Shared by the levels to reuse its memory; ReadLevel resets it each time.
    std::vector<u8> marks;
    std::size_t at = HEADER_BYTES;
    Coord2u dims = info.dims;
    for (u32 level = 0; level < info.levels; ++level, dims = ImgHalveDims(dims)) {
        const u32 bytes = ImgFileGet<u32>(data, at), flags = ImgFileGet<u32>(data, at + 4);
        const std::span<const u8> levelData = data.subspan(at + LEVEL_HEADER_BYTES, bytes - LEVEL_HEADER_BYTES);
        ReadLevel(levelData, flags, reinterpret_cast<u32*>(levels[level]), dims, info.format, marks);
        at += bytes;
    }
    return true;
}

bool ImgAtexWrite(TArray<u8>& output, const u8* const* levels, const GrColor*, const ImgFileInfo& info) {
    return Write(output, levels, info, MAGIC_ATEX);
}

bool ImgAttxWrite(TArray<u8>& output, const u8* const* levels, const GrColor*, const ImgFileInfo& info) {
    return Write(output, levels, info, MAGIC_ATTX);
}

// What ImgAtexBloat keeps between its calls. It owns the image, which has room for the full chain:
// the file fills the first info.levels, the scaler makes the rest.
struct AtexBloatParam {
    explicit AtexBloatParam(const ImgFileInfo& file)
        : info(file), levelCount(ImgCalcLevels(file.dims)), bits(ImgMemAlloc(file.format, file.dims, 0, nullptr)) {}
    ~AtexBloatParam() { MemFree(bits); }

    ImgFileInfo info;
    u32 levelCount;
    u8** bits;
    std::optional<CImgMipScaler> scaler;  // from the second step on
};

// Without a job everything happens in one call. With one, *job starts as null, and each call does
// a single step: reading, setting up the scaler, one step of scaling, and at last writing. The end
// shows by *job being null again, and only then is the output filled. The data is needed in the
// first call alone.
bool ImgAtexBloat(std::span<const u8> data, TArray<u8>& output, AtexBloatParam** job) {
    AtexBloatParam* started = nullptr;
    const bool isWhole = !job;
    if (isWhole) job = &started;
    if (!*job) {
        const std::optional<ImgFileInfo> info = ImgAtexProbe(data);
        // Nothing has been created yet, so *job stays null when the file is refused.
        if (!info) return false;
        *job = new AtexBloatParam(*info);
        ImgAtexRead(data, *info, (*job)->bits, nullptr);
        if (!isWhole) return true;
    }
    AtexBloatParam& param = **job;
    if (!param.scaler) {
        param.scaler.emplace(param.bits, nullptr, param.info.format, param.info.dims, param.info.levels,
                             param.levelCount, 1.0f);
        if (!isWhole) return true;
    }
    while (param.scaler->Step()) {
        if (!isWhole) return true;
    }
    const bool isWritten =
        ImgAtexWrite(output, param.bits, nullptr, {param.info.format, param.info.dims, param.levelCount});
    delete *job;
    *job = nullptr;
    return isWritten;
}
