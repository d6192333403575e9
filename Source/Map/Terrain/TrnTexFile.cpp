/*
 * Loads ground textures, and turns a plain picture file into one that also carries the small
 * shapes and the map colour. The full form is the picture, then a RIFF with two chunks, then a
 * trailer that tells where the RIFF begins. A file without the trailer is expanded in memory,
 * loaded from there by the same code as a full one, and written back only if that went well. A
 * failure on the way ends in a plain white record.
 */
#include "Map/Terrain/TrnTexFile.h"

#include <algorithm>
#include <cstring>

#include "Base/Log.h"
#include "Base/Riff.h"
#include "Map/Terrain/TrnApi.h"
#include "Map/Terrain/TrnBlock.h"

namespace {

constexpr u32 CHUNK_SHAPES = 1, CHUNK_COLOR = 2;
constexpr u32 HTILE_LEVELS = 9;

struct Trailer {  // the file's last bytes
    u32 riffOffset;
    u32 zero;
    u32 magic;
};
static_assert(sizeof(Trailer) == 12);
constexpr u32 TRAILER_MAGIC = 0x41545458;  // "XTTA"

// Where the added part begins; 0 when the file has none.
u32 FindAddedPart(std::span<const u8> data) {
    Trailer trailer;
    if (data.size() < sizeof trailer) return 0;
    // The trailer may lie at any address, so it is copied out. An offset that reaches into the
    // trailer itself counts as no added part.
    std::memcpy(&trailer, data.data() + data.size() - sizeof trailer, sizeof trailer);
    const bool isExpanded = !trailer.zero && trailer.magic == TRAILER_MAGIC;
    return isExpanded && trailer.riffOffset < data.size() - sizeof trailer ? trailer.riffOffset : 0;
}

TrnTileBlock* Blocks(const TrnImage& image, u32 level) {
    return reinterpret_cast<TrnTileBlock*>(image.get()[level]);
}

TrnImage ReadImage(std::span<const u8> data, Coord2u wantedDims, u32 wantedLevels) {
    u8** bits;
    u32 format, levels;
    Coord2u dims;
    // Format and size are asked for first, so a picture of the wrong kind is turned down before
    // its texels are read. After the second call image owns them and frees them if there are too
    // few levels.
    if (!GrImageRead(data, nullptr, nullptr, &format, &dims) || format != GR_FORMAT_DXT3 || dims != wantedDims)
        return {};
    if (!GrImageRead(data, &bits, nullptr, &format, &dims, &levels)) return {};
    TrnImage image(bits);
    return levels >= wantedLevels ? std::move(image) : TrnImage();
}

// ---- Expanding ----

TrnTileBlock Turn(const TrnTileBlock& block) {
    // Texel i goes to 15 - i, half a turn of the 4 x 4 block: the alpha of texel 0 moves from bits
    // 0-3 to 60-63, its index from bits 0-1 to 30-31. The colours keep their order, so that the
    // indices keep their meaning.
    TrnTileBlock turned = {0, {{block.color.colors[0], block.color.colors[1]}, 0}};
    for (u32 i = 0; i < 16; ++i) {
        turned.alpha |= (block.alpha >> i * 4 & 15) << (15 - i) * 4;
        turned.color.indices |= (block.color.indices >> i * 2 & 3) << (15 - i) * 2;
    }
    return turned;
}

// From rows of blocks over the whole image to slot after slot.
TrnImage OrderBySlots(const TrnImage& image) {
    TrnImage out(GrImageAlloc(GR_FORMAT_DXT3, TRN_LTILE_TEXELS, TRN_TILE_LEVELS));
    for (u32 level = 0; level < TRN_TILE_LEVELS; ++level) {
        const u32 side = 8 >> level;  // of a slot, in blocks
        TrnTileBlock* to = Blocks(out, level);
        // The slots stand four in a row in the image. At level 0, slot 6 begins there at block 8 *
        // 32 + 16 = 272 and here at 6 * 64 = 384, where BlendTile looks for it.
        for (u32 slot = 0; slot < TRN_SLOTS; ++slot)
            for (u32 row = 0; row < side; ++row, to += side)
                std::copy_n(Blocks(image, level) + (slot / 4 * side + row) * side * 4 + slot % 4 * side, side, to);
    }
    return out;
}

TrnImage BuildShapes(const TrnImage& picture) {
    // Level 2 of a picture of 256 texels is 64 wide, so each of its four pieces has just the 32
    // texels of a slot.
    constexpr u32 FROM_LEVEL = 2, PIECE_TEXELS = 32, PIECE_BLOCKS = PIECE_TEXELS / 4, ROW_BLOCKS = 2 * PIECE_BLOCKS;
    constexpr Coord2u PIECES_DIMS{2 * PIECE_TEXELS, 2 * PIECE_TEXELS};
    const TrnImage turned(GrImageAlloc(GR_FORMAT_DXT3, PIECES_DIMS));
    for (u32 row = 0; row < ROW_BLOCKS; ++row)
        for (u32 column = 0; column < ROW_BLOCKS; ++column) {
            // Each piece is turned within its own square, not the picture as a whole: block row 2
            // goes to 7 - 2 = 5, row 10 to 15 - 2 = 13.
            const u32 toRow = (row | (PIECE_BLOCKS - 1)) - row % PIECE_BLOCKS;
            const u32 toColumn = (column | (PIECE_BLOCKS - 1)) - column % PIECE_BLOCKS;
            Blocks(turned, 0)[toRow * ROW_BLOCKS + toColumn] =
                Turn(Blocks(picture, FROM_LEVEL)[row * ROW_BLOCKS + column]);
        }
    GrImageBuildMips(turned.get(), nullptr, GR_FORMAT_DXT3, PIECES_DIMS.x, PIECES_DIMS.y, 1, 0, 0);

    const TrnImage shapes(GrImageAlloc(GR_FORMAT_DXT3, TRN_LTILE_TEXELS));
    for (u32 slot = 0; slot < TRN_SLOTS; ++slot)
        for (const u16& piece : TRN_SLOT_PIECES[slot]) {
            if (piece == TRN_PIECE_NONE) continue;
            const u8* const* source = piece & TRN_PIECE_TURNED ? turned.get() : picture.get() + FROM_LEVEL;
            const u32 x = PIECE_TEXELS * (piece & 1), y = PIECE_TEXELS * (piece >> 1 & 1);
            // The address tells the second piece from the first, so the loop variable has to be a
            // reference. The second is blended to keep the first where it is clear.
            const bool isSecond = &piece != TRN_SLOT_PIECES[slot];
            GrImageBltRect(shapes.get(), nullptr, GR_FORMAT_DXT3,
                           {PIECE_TEXELS * (slot % 4), PIECE_TEXELS * (slot / 4)}, TRN_LTILE_TEXELS, source, nullptr,
                           GR_FORMAT_DXT3, {x, y, x + PIECE_TEXELS, y + PIECE_TEXELS}, PIECES_DIMS, 0,
                           isSecond ? u32{GR_BLT_BLEND} : 0);
        }
    return OrderBySlots(shapes);
}

u16 FindColor(const TrnImage& picture) {
    // The last level is a single texel, so the lowest index of its block is the one that counts.
    const TrnColorBlock& block = Blocks(picture, HTILE_LEVELS - 1)->color;
    const auto channel = [&](u32 shift, u32 bits) {
        const auto expand = [&](u32 color) {
            const u32 value = color >> shift & ((1 << bits) - 1);
            return value << (8 - bits) | value >> (2 * bits - 8);
        };
        const u32 a = expand(block.colors[0]), b = expand(block.colors[1]);
        const u32 palette[] = {a, b, (2 * a + b + 1) / 3, (a + 2 * b + 1) / 3};
        // Goes back from 8 bits with rounding. A full channel of 5 bits is 255 here, and (255 - 7
        // + 4) / 8 = 31; without the subtraction it would be 32 and spill over into the next
        // channel.
        const u32 value = palette[block.indices & 3], step = 1 << (8 - bits);
        return (value - (value >> bits) + step / 2) / step << shift;
    };
    return static_cast<u16>(channel(11, 5) | channel(5, 6) | channel(0, 5));
}

// ---- Loading ----

// The shapes become parts of DXT1 textures as they are.
void OrderColors(const TrnImage& shapes) {
    // In DXT1 the order of the two colours chooses between four colours and three with a clear
    // one, while DXT3 has four either way. So blocks made as DXT3 need this before they are used.
    for (u32 level = 0; level < TRN_TILE_LEVELS; ++level) {
        const u32 side = TRN_LTILE_TEXELS.x / 4 >> level;
        for (TrnTileBlock& block : std::span(Blocks(shapes, level), side * side))
            block.color.Order();
    }
}

// Needs data that ends in a trailer. After false the record may be half filled and has to be
// dropped.
bool Load(std::span<const u8> data, TrnTexRecord* record) {
    const u32 added = FindAddedPart(data);
    const std::span<const u8> chunks = data.subspan(added, data.size() - sizeof(Trailer) - added);
    if (RiffGetType(chunks) != RIFF_TYPE_TERRAIN_TEXTURE) return false;
    const HRiff riff = RiffOpen(RIFF_OPEN_IN_PLACE, chunks);
    if (const std::span<const u8> shapes = RiffChunkLock(riff, CHUNK_SHAPES); !shapes.empty()) {
        record->small = ReadImage(shapes, TRN_LTILE_TEXELS, TRN_TILE_LEVELS);
        RiffChunkUnlock(riff, CHUNK_SHAPES);
    }
    bool hasColor = false;
    if (const std::span<const u8> color = RiffChunkLock(riff, CHUNK_COLOR); !color.empty()) {
        hasColor = color.size() == sizeof record->color;
        if (hasColor) std::memcpy(&record->color, color.data(), sizeof record->color);
        RiffChunkUnlock(riff, CHUNK_COLOR);
    }
    HandleClose(riff);
    record->large = ReadImage(data.first(added), TRN_HTILE_TEXELS, HTILE_LEVELS);
    if (!hasColor || !record->small || !record->large) return false;
    OrderColors(record->small);
    return true;
}

}  // namespace

TrnImage TrnImageMakePlain(Coord2u dims, const TrnTileBlock& block) {
    TrnImage image(GrImageAlloc(GR_FORMAT_DXT3, dims));
    for (u32 level = 0; level < GrImageCalcLevelCount(dims); ++level) {
        // Levels of 2 texels and 1 still take a whole block.
        const u32 side = std::max(dims.x >> level, 4u) / 4;
        std::fill_n(Blocks(image, level), side * side, block);
    }
    return image;
}

bool TrnTexFileBloat(std::span<const u8> data, TArray<u8>* out) {
    const TrnImage picture = ReadImage(data, TRN_HTILE_TEXELS, 1);
    if (!picture) return false;
    // BuildShapes reads level 2 and FindColor the last one, so the levels must be made before
    // either is called.
    GrImageBuildMips(picture.get(), nullptr, GR_FORMAT_DXT3, TRN_HTILE_TEXELS.x, TRN_HTILE_TEXELS.y, 1, 0, 0);
    TArray<u8> file;
    if (!GrImageWrite(file, u"attx", picture.get(), nullptr, GR_FORMAT_DXT3, TRN_HTILE_TEXELS, HTILE_LEVELS))
        return false;

    // The count is still the length of the picture alone, so this has to come before the RIFF is
    // put behind it.
    const Trailer trailer = {file.Count(), 0, TRAILER_MAGIC};
    const HRiff riff = RiffCreate(RIFF_TYPE_TERRAIN_TEXTURE);
    GrImageWrite(RiffChunkLockWrite(riff, CHUNK_SHAPES), u"dds", BuildShapes(picture).get(), nullptr, GR_FORMAT_DXT3,
                 TRN_LTILE_TEXELS, TRN_TILE_LEVELS);
    RiffChunkUnlockWrite(riff, CHUNK_SHAPES);
    CByteWriter(RiffChunkLockWrite(riff, CHUNK_COLOR)).Write(FindColor(picture));
    RiffChunkUnlockWrite(riff, CHUNK_COLOR);
    RiffSerialize(riff, &file);
    HandleClose(riff);
    CByteWriter(file).Write(trailer);
    // A failure above leaves out as it was.
    out->Append(file.Span());
    return true;
}

std::unique_ptr<TrnTexRecord> TrnTexRecordCreateSolid() {
    auto record = std::make_unique<TrnTexRecord>();
    record->name = u"SolidWhite";
    // All blocks are alike, so no order of slots is needed, and the first colour is already the
    // greater one.
    constexpr TrnTileBlock WHITE = {~u64{0}, {{0xFFFF, 0}, 0}};
    record->small = TrnImageMakePlain(TRN_LTILE_TEXELS, WHITE);
    record->large = TrnImageMakePlain(TRN_HTILE_TEXELS, WHITE);
    return record;
}

std::unique_ptr<TrnTexRecord> TrnTexRecordCreate(const char16_t* name, HFile file) {
    auto record = std::make_unique<TrnTexRecord>();
    const std::u16string shown = FileGetDisplayName(name);
    bool isLoaded = false;
    if (file) {
        const std::span<const u8> data = FileLock(file);
        TArray<u8> expanded;
        // A file with a trailer isn't expanded again: if its added part doesn't load, white is
        // used.
        if (FindAddedPart(data)) {
            isLoaded = Load(data, record.get());
        } else {
            LogMsg(LOG_PERF, "Bloating terrain texture: '%s'", shown.c_str());
            isLoaded = TrnTexFileBloat(data, &expanded) && Load(expanded.Span(), record.get());
        }
        FileUnlock(file, data.data());
        // If the file can't be opened for writing, the record is still good, and the file is
        // expanded again when next loaded.
        if (const HFile target = isLoaded && !expanded.IsEmpty() ? FileOpen(name, FILE_OPEN_WRITE) : HFile()) {
            FileWrite(target, expanded.Span());
            HandleClose(target);
        }
    }
    if (!isLoaded) {
        LogMsg(LOG_ERROR, "Terrain texture '%s' failed to load.Solid texture substituted.", shown.c_str());
        record = TrnTexRecordCreateSolid();
    }
    // Set last, so that white too goes by the name asked for; TrnTexSetTiles finds its records by
    // it.
    record->name = name;
    return record;
}
