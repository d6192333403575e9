/*
 * Follows terrain from its stored form through expansion and import, and terrain textures from a
 * plain file to the record used for drawing. The first half compares tiles, heights, variations,
 * shadows and light with what was stored, then cuts or patches the data and expects a refusal. The
 * second half checks that a texture is expanded on first reading, with the result kept in the file
 * behind the original bytes. A texture that can't be read gives a white record instead of a
 * failure.
 */
#include <gtest/gtest.h>

#include <cstring>

#include "Base/Riff.h"
#include "Map/TerrainLand.h"
#include "Model/ModelFiles.h"

namespace {

constexpr Coord2u DIMS = {64, 32};

StoredTerrain MakeStored() {
    StoredTerrain stored = MakeHills(DIMS);
    stored.types = {3, 1};
    stored.ids = {4, 0x7F};
    for (u32 i = 0; i < stored.tiles.size(); ++i) {
        // Columns from 40 on are of kind 1, which has id 0x7F; those before are of kind 0 with id
        // 4.
        stored.tiles[i] = i % DIMS.x >= 40;
        stored.variations[i] = static_cast<u8>(i % DIMS.x % 4);
    }
    stored.isShadowed = [](i32 x, i32) { return x >= 8 * 8 && x < 12 * 8; };  // four columns of tiles
    return stored;
}

// Gives null if the data is refused. Otherwise the caller owns the terrain, so a successful result
// belongs in a Land.
CTerrain* Import(std::span<const u8> data) {
    CMsProgress progress;
    return TrnCreateFromData(GetLandRect(DIMS), 0, data, {}, progress);
}

}  // namespace

TEST(TerrainData, ArrivesAsItWasStored) {
    const Land land = LoadLand(MakeStored());
    ASSERT_TRUE(land);
    EXPECT_EQ(TrnMapGetTileId(*land, 39, 5), 4u);
    EXPECT_EQ(TrnMapGetTileId(*land, 40, 5), 0x7Fu);
    EXPECT_EQ(TrnMapGetTileId(*land, 64, 32), 0x7Fu);  // the last column and row repeat those before them
    EXPECT_EQ(land->map.heights.At(64, 7), land->map.heights.At(63, 7));
    EXPECT_EQ(land->map.heights.At(7, 32), land->map.heights.At(7, 31));
    for (u32 x = 0; x < 64; ++x)
        EXPECT_EQ(land->map.Variation(x, 30), x % 4);
    EXPECT_NEAR(land->tex.lightDirection.z, std::sin(0.6122f), 0.001f);
    EXPECT_EQ(land->update.range, 8u);
    // The shadow covers tiles 8 to 11, and the highest bit of this byte is tile 8, so 0x60 marks 9
    // and 10 alone.
    EXPECT_EQ(land->map.shadows.chunks[0].fullMask[1], 0x60);  // tiles 9 and 10: light reaches into those beside them
    EXPECT_EQ(land->map.shadows.chunks[1].fullMask[1], 0);
}

TEST(TerrainData, FlatGroundUnderTheUsualSunIsBright) {
    // With all heights equal, each texel must get the same light, those at the edges included.
    const std::vector<f32> heights(1024, -70);
    u8 light[1024];
    TrnTexComputeIntensity({32, 32}, {0.766044f, 0, 0.642788f}, heights, light);
    EXPECT_TRUE(std::ranges::all_of(light, [](u8 value) { return value == 251; }));
}

TEST(TerrainData, WhatIsDamagedIsRefused) {
    const Rect4f rect = GetLandRect(DIMS);
    const StoredChunk good = MakeStored().Write();
    const TArray<u8> expanded = ExpandLand(good, rect);
    ASSERT_FALSE(expanded.IsEmpty());
    // Cut off anywhere.
    for (u32 length = 0; length < good.data.size(); length += length < 100 ? 1 : 371)
        EXPECT_TRUE(ExpandLand({{good.data.begin(), good.data.begin() + length}, {}}, rect).IsEmpty()) << length;
    for (u32 length = 0; length < expanded.Count(); length += length < 100 ? 1 : 1371)
        EXPECT_FALSE(Import(expanded.Span().first(length))) << length;
    // Of another size than the map.
    EXPECT_TRUE(ExpandLand(good, {0, 0, 3072, 3072}).IsEmpty());

    // Offset of the first land field: the size is at 0, the distance at 8, the sun at 12, 26 bytes
    // in all. Five bytes later come the heights, four bytes for each of 64 * 32 tiles, and after
    // another five the tile kinds, one byte each.
    const u32 header = 13;
    // Patches a copy, overwriting as many bytes as the type of the value has, so the literals must
    // have the exact type of the field. It uses memcpy since the offsets aren't aligned.
    const auto with = [&](u32 at, auto value) {
        std::vector<u8> data(expanded.begin(), expanded.end());
        std::memcpy(&data[at], &value, sizeof value);
        return data;
    };
    // The values lie just outside what is allowed: 63 is no multiple of the 32 tiles of a chunk,
    // 1.5707965 slightly exceeds a quarter turn, and kind 2 doesn't exist when only 0 and 1 are
    // listed.
    struct {
        const char* fault;
        std::vector<u8> data;
    } cases[] = {
        {"version", with(4, 18u)},
        {"huge", with(header, Coord2u{4128, 4096})},
        {"no whole chunks", with(header, Coord2u{63, 32})},
        {"no distance", with(header + 8, -1.0f)},
        {"sun behind the zenith", with(header + 12, 1.5707965f)},
        {"height that is no number", with(header + 26 + 5 + 400, NAN)},
        {"tile of no kind", with(header + 26 + 5 + 64 * 32 * 4 + 5 + 100, u8{2})},
    };
    // The unpatched data must load, or the refusals below would prove nothing.
    EXPECT_TRUE(Land(Import(expanded.Span())));
    for (const auto& c : cases)
        EXPECT_FALSE(Import(c.data)) << c.fault;
}

// ---- Textures ----

namespace {

// Each quarter has a colour of its own, and is opaque in its lower half.
std::vector<u8> MakeTexture() {
    const TrnImage image(GrImageAlloc(GR_FORMAT_DXT3, TRN_HTILE_TEXELS));
    TrnTileBlock* block = reinterpret_cast<TrnTileBlock*>(image.get()[0]);
    constexpr u16 colors[] = {0xF800, 0x07E0, 0x001F, 0xFFE0};
    // The quarters are red and green above, blue and yellow below. Each is 32 blocks wide and
    // high, of which the first 16 rows are transparent.
    for (u32 y = 0; y < 64; ++y)
        for (u32 x = 0; x < 64; ++x)
            *block++ = {y % 32 < 16 ? 0 : ~u64{0}, {{colors[x / 32 + y / 32 * 2], 0}, 0}};
    // The smaller levels are derived from level 0, so it has to be filled first.
    GrImageBuildMips(image.get(), nullptr, GR_FORMAT_DXT3, 256, 256, 1, 0, 0);
    TArray<u8> file;
    EXPECT_TRUE(GrImageWrite(file, u"attx", image.get(), nullptr, GR_FORMAT_DXT3, TRN_HTILE_TEXELS, 9));
    return {file.begin(), file.end()};
}

std::unique_ptr<TrnTexRecord> LoadTexture(const std::u16string& name) {
    const HFile file = FileOpen(name.c_str(), FILE_OPEN_READ);
    auto record = TrnTexRecordCreate(name.c_str(), file);
    HandleClose(file);
    return record;
}

}  // namespace

TEST(TerrainTexture, IsExpandedWhenItIsFirstRead) {
    CModelFiles files;
    const std::vector<u8> stored = MakeTexture();
    const std::u16string name = CModelFiles::Write(77, stored);
    // The first round expands the plain file and the second reads what was kept; both must give
    // the same record.
    for (u32 time = 0; time < 2; ++time) {
        const auto record = LoadTexture(name);
        const TrnTileBlock* const shapes = reinterpret_cast<const TrnTileBlock*>(record->small.get()[0]);
        // Without the lowest bits, which may change when blocks are packed.
        const auto colorOf = [&](u32 slot, u32 row) {
            // A slot has 8 by 8 blocks, and the fourth block of the given row is taken. The mask
            // clears the lowest bit of green and of blue, so 0x07E0 reads as 0x07C0 and 0xFFE0 as
            // 0xFFC0.
            return shapes[slot * 64 + row * 8 + 3].color.colors[0] & 0xFFDE;
        };
        EXPECT_EQ(colorOf(12, 0), 0xF800);
        EXPECT_EQ(colorOf(2, 7), 0x07C0);
        EXPECT_EQ(colorOf(5, 0), 0x001E);
        EXPECT_EQ(colorOf(8, 7), 0xFFC0);
        EXPECT_EQ(shapes[12 * 64].alpha, 0u);      // the first piece as it is
        EXPECT_EQ(shapes[3 * 64].alpha, ~u64{0});  // and upside down
        EXPECT_EQ(colorOf(7, 7), 0x07C0);          // the second piece covers the lower half
        EXPECT_EQ(colorOf(7, 0), 0x001E);
    }
    const std::vector<u8> kept = CModelFiles::Read(77, 0);
    EXPECT_GT(kept.size(), stored.size());
    // The original bytes stay in front unchanged, and the expanded part is added after them.
    EXPECT_TRUE(std::equal(stored.begin(), stored.end(), kept.begin()));
}

TEST(TerrainTexture, WhiteStandsInForDamagedFiles) {
    CModelFiles files;
    TArray<u8> good;
    ASSERT_TRUE(TrnTexFileBloat(MakeTexture(), &good));
    // The file ends in 12 bytes, the first four of which hold the offset where the added part
    // begins.
    const u32 trailer = good.Count() - 12;
    u32 added;
    std::memcpy(&added, &good[trailer], sizeof added);
    const auto with = [&](u32 at, u32 value) {
        std::vector<u8> data(good.begin(), good.end());
        std::memcpy(&data[at], &value, sizeof value);
        return data;
    };
    // The forged part sits at the right offset and gets the genuine trailer, so it is found and
    // read, and fails by its contents.
    const HRiff riff = RiffCreate(RIFF_TYPE_TERRAIN_TEXTURE);  // with a colour of three bytes
    RiffChunkLockWrite(riff, 2).Append(good.Data(), 3);
    RiffChunkUnlockWrite(riff, 2);
    TArray<u8> wrongColor;
    wrongColor.Append(good.Span().first(added));
    RiffSerialize(riff, &wrongColor);
    wrongColor.Append(good.Span().subspan(trailer));
    HandleClose(riff);

    // Too short for a trailer, empty, a wrong offset, a spoilt start of the added part, a spoilt
    // start of the original, and the forged colour.
    const std::vector<u8> damaged[] = {{1, 2, 3},      {},         with(trailer, 5),
                                       with(added, 0), with(0, 0), {wrongColor.begin(), wrongColor.end()}};
    for (u32 i = 0; i < arrsize(damaged); ++i) {
        const auto record = LoadTexture(CModelFiles::Write(100 + i, damaged[i]));
        // The index goes into the file number, so each case has a file of its own. The white
        // record must have a usable image as well as a colour.
        EXPECT_EQ(record->color, 0xFFFF) << i;
        EXPECT_EQ(reinterpret_cast<const TrnTileBlock*>(record->small.get()[3])->color.colors[0], 0xFFFF);
    }
    EXPECT_EQ(TrnTexRecordCreate(u"Missing", {})->color, 0xFFFF);
}
