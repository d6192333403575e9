/*
 * Shows the land around the player on a disc, and the ring with its rose above it. Each Update of
 * the disc has the window follow the centre; Follow finds the blocks that are new, from the map's
 * own image, a chunk of the world map or the pattern, and stores them at wrapped places. Only when
 * it reports a change is a new texture made from the blocks. Between such changes, moving and
 * turning are done by the texture transform alone.
 */
#include "Windows/Compass/CompassMap.h"

#include "Base/File.h"
#include "Base/Log.h"
#include "Game/Mission/MsCli.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrTexture.h"
#include "Image/GrImage.h"
#include "Map/MapApi.h"
#include "Text/ConstFile.h"
#include "Text/ConstWorldMap.h"

namespace {

constexpr u32 FILE_PATTERN = 9153;
constexpr u32 FILE_RING = 143016, FILE_ROSE = 143015, FILE_SHINE = 143017;
enum ETextureSlot : i32 { SLOT_TURNING, SLOT_FIXED };

constexpr i32 REFILL_STEP = 32;  // texels
constexpr f32 RANGE_TEXELS = COMPASS_RANGE / COMPASS_MAP_UNIT;
// The range is 46.875 texels: both sides of it, one texel for rounding and a step make 126.75,
// which fits into 128.
static_assert(2 * RANGE_TEXELS + 1 + REFILL_STEP <= CompassMapWindow::SIZE);

bool Contains(const Rect4i& rect, Coord2i texel) {
    return texel.x >= rect.left && texel.x < rect.right && texel.y >= rect.top && texel.y < rect.bottom;
}

}  // namespace

Rect4i CompassGetPlacement() {
    const MissionRow& row = ConstMissionGetData(MissionCliGetMapId());
    return MissionCliGetMap() == MISSION_MAP_OUTPOST ? row.outpostRect : row.missionRect;
}

// ---- The window ----

CompassMapWindow::CompassMapWindow(const Rect4f& mapRect)
    : m_mapRect(mapRect),
      m_validRect{0, 0, MathRoundToInt(mapRect.Width() / COMPASS_MAP_UNIT),
                  MathRoundToInt(mapRect.Height() / COMPASS_MAP_UNIT)},
      m_placement(CompassGetPlacement()),
      m_world(MissionCliGetMapWorld()),
      m_ownImage(ConstMissionGetData(MissionCliGetMapId()).minimap),
      m_pattern(LoadDxt1(ConstFileName(FILE_PATTERN), false)) {
    // At wraps negative texels through u32, which gives the right remainder only for powers of
    // two: with a side of 64, -1 becomes 63.
    if (!MathIsPow2(m_pattern.dims.x) || !MathIsPow2(m_pattern.dims.y)) m_pattern = {};
    LoadOwnImage();
}

void CompassMapWindow::LoadOwnImage() {
    if (m_ownImage) m_missionImage = LoadDxt1(ConstFileName(m_ownImage), true);
}

void CompassMapWindow::LookAgain() {
    // Nothing is loaded again until one of the missing files has turned up. Then the chunks and
    // the filled area are emptied, so that Follow copies the whole window anew.
    if (std::ranges::none_of(m_missing, [](const auto& name) { return FileExistsName({}, name.c_str()); })) return;
    m_missing.clear();
    LoadOwnImage();
    for (Chunk& chunk : m_chunks)
        chunk = {};
    m_filledRect = {};
}

CompassMapWindow::Block CompassMapWindow::Image::At(Coord2i texel) const {
    // A DXT1 block with all bits set is transparent black.
    if (!bits) return ~Block{};
    // A side that isn't a multiple of 4 ends in a partial block, so a width of 6 has two columns.
    const u32 columns = (dims.x + BLOCK_TEXELS - 1) / BLOCK_TEXELS;
    const u32 column = static_cast<u32>(texel.x) % dims.x / BLOCK_TEXELS;
    const u32 row = static_cast<u32>(texel.y) % dims.y / BLOCK_TEXELS;
    Block block;
    std::memcpy(&block, *bits + (row * columns + column) * sizeof block, sizeof block);
    return block;
}

CompassMapWindow::Image CompassMapWindow::LoadDxt1(const char16_t* fileName, bool isConversionNoted) {
    u8** bits;
    GrColor* palette = nullptr;
    u32 format;
    Coord2u dims;
    if (!fileName) return {};
    if (!FileExistsName({}, fileName)) m_missing.insert(fileName);
    if (!GrImageReadFile(fileName, &bits, &palette, &format, &dims)) return {};
    // The image owns the bits from here on, so the source is also freed after a conversion.
    Image image{{bits, GrImageFree}, dims};
    if (format == GR_FORMAT_DXT1) return image;
    if (isConversionNoted) LogMsg(LOG_PERF, "Converting world minimap texture to DXT1.\n");
    Image converted{{GrImageAlloc(GR_FORMAT_DXT1, dims, 1), GrImageFree}, dims};
    GrImageBlt(converted.bits.get(), nullptr, GR_FORMAT_DXT1, bits, palette, format, dims, 1, 0);
    return converted;
}

const CompassMapWindow::Image& CompassMapWindow::GetChunk(Coord2u key) {
    if (const Chunk* const known = std::ranges::find(m_chunks, key, &Chunk::key); known != std::end(m_chunks))
        return known->image;
    // The slot loaded longest ago is reused, however recently it was read; empty ones have stamp 0
    // and go first. A failed load keeps its key with an empty image, so that the file isn't tried
    // again for each block.
    Chunk& chunk = *std::ranges::min_element(m_chunks, {}, &Chunk::loadStamp);
    chunk = {key, LoadDxt1(ConstWorldMapGetChunkFile(m_world, key), true), m_updateCount};
    if (chunk.image.dims != Coord2u{CONST_WORLD_CHUNK_SIZE, CONST_WORLD_CHUNK_SIZE}) chunk.image = {};
    return chunk.image;
}

CompassMapWindow::Block CompassMapWindow::FindBlock(Coord2i texel) {
    if (!Contains(m_validRect, texel)) return m_pattern.At(texel);
    if (m_ownImage) return (m_missionImage.bits ? m_missionImage : m_pattern).At(texel);

    const Coord2i place{m_placement.left + texel.x, m_placement.top + texel.y};
    // To the left of the world map or above it, the cast makes the coordinate huge, and the grid
    // test below refuses it.
    const Coord2u key{static_cast<u32>(place.x) / CONST_WORLD_CHUNK_SIZE,
                      static_cast<u32>(place.y) / CONST_WORLD_CHUNK_SIZE};
    const Coord2u grid = ConstWorldMapGetGrid(m_world, WORLD_MAP_CHUNKS);
    if (!m_placement.Width() || key.x >= grid.x || key.y >= grid.y) return m_pattern.At(texel);
    const Image& chunk = GetChunk(key);
    // At takes the remainder by the chunk's side, which GetChunk has checked, so the place on the
    // world map can be passed as it is.
    return chunk.bits ? chunk.At(place) : m_pattern.At(texel);
}

u32 CompassMapWindow::GetIndex(Coord2i texel) {
    // The mask wraps negative texels as well: (-4, 4) is column 31 of row 1, so its index is 63.
    const i32 column = (texel.x & (SIZE - 1)) / BLOCK_TEXELS, row = (texel.y & (SIZE - 1)) / BLOCK_TEXELS;
    return static_cast<u32>(row * (SIZE / BLOCK_TEXELS) + column);
}

Coord2f CompassMapWindow::ToTexels(Coord2f world) const {
    // World y grows to the north, texel rows to the south.
    return Coord2f{world.x - m_mapRect.left, m_mapRect.top - world.y} * (1 / COMPASS_MAP_UNIT);
}

bool CompassMapWindow::Follow(Coord2f centre) {
    constexpr f32 FAR = 1e6f;  // beyond any map, and still a whole number
    // Both ends are widened to whole steps. With a middle of 100, the range from 53.125 to 146.875
    // becomes 32 to 160. At 114 it becomes 64 to 192: just the columns 160 to 191 are copied, into
    // the places of 32 to 63.
    const auto before = [=](f32 middle) {
        return MathFloorToInt(std::clamp(middle, -FAR, FAR) - RANGE_TEXELS) & -REFILL_STEP;
    };
    const auto behind = [=](f32 middle) {
        return (MathCeilToInt(std::clamp(middle, -FAR, FAR) + RANGE_TEXELS) + REFILL_STEP - 1) & -REFILL_STEP;
    };
    LookAgain();
    const Coord2f middle = ToTexels(centre);
    const Rect4i needed{before(middle.x), before(middle.y), behind(middle.x), behind(middle.y)};
    if (Contains(m_filledRect, {needed.left, needed.top}) &&
        Contains(m_filledRect, {needed.right - 1, needed.bottom - 1}))
        return false;

    ++m_updateCount;
    for (i32 y = needed.top; y < needed.bottom; y += BLOCK_TEXELS)
        for (i32 x = needed.left; x < needed.right; x += BLOCK_TEXELS)
            if (!Contains(m_filledRect, {x, y})) m_blocks[GetIndex({x, y})] = FindBlock({x, y});
    m_filledRect = needed;
    return true;
}

TUiHandle<HGrTexture> CompassMapWindow::CreateTexture() const {
    // The texture takes ownership of these bits, so they aren't freed here.
    u8** const bits = GrImageAlloc(GR_FORMAT_DXT1, {SIZE, SIZE}, 1);
    std::memcpy(*bits, m_blocks, sizeof m_blocks);
    return GrTextureCreate(
        {bits, GR_FORMAT_DXT1, {SIZE, SIZE}, 1, GR_TEXTURE_FULL_DETAIL | GR_TEXTURE_TRANSFER_OWNERSHIP});
}

// ---- The disc ----

CompassMap::CompassMap()
    : m_window(MapGetRect()),
      m_model(CompassCreateDisc(GR_TEXTURE_MODE_CENTERED,
                                TUiHandle(GrBuildColorMaterial(GrColorMake(0, 0, 0), GR_MATERIAL_FLAT, 0)))) {}

void CompassMap::Update(const CompassView& view) {
    if (m_window.Follow(view.centre)) {
        // The coordinates aren't reduced to the window, so the texture must wrap: texel 192 is 1.5
        // and shows its middle.
        constexpr UiLook LOOK{GR_TEXOP_LOAD, GR_TEXFLAG_WRAP_U | GR_TEXFLAG_WRAP_V | GR_TEXFLAG_TRANSFORM};
        GrModelSetMaterial(m_model, 0, UiCreateMaterial(m_window.CreateTexture(), LOOK));
    }
    constexpr f32 TEXEL = 1.0f / CompassMapWindow::SIZE;
    UiPlaceModel(m_model, view.OffsetToFrame({}), view.Side());
    CompassTurnTexture(m_model, 0, view.rotation, m_window.ToTexels(view.centre) * TEXEL, RANGE_TEXELS * TEXEL);
}

// ---- The ring ----

CompassModel::CompassModel() {
    const TUiHandle<HGrTexture> ring = UiLoadTexture(FILE_RING), rose = UiLoadTexture(FILE_ROSE),
                                shine = UiLoadTexture(FILE_SHINE);
    const HGrTexture textures[] = {ring, rose, shine};
    constexpr u32 FLAGS = UI_TEX_CLAMP | GR_TEXFLAG_TRANSFORM;
    constexpr u32 ops[] = {GR_TEXOP_BLEND, GR_TEXOP_BLEND, GR_TEXOP_MODULATE_2X};
    constexpr u32 flags[] = {FLAGS, FLAGS, FLAGS | GR_TEXFLAG_DXTL};
    // The ring and the shine share the slot that is set once below; the rose has its own, which
    // Update turns.
    constexpr i32 slots[] = {SLOT_FIXED, SLOT_TURNING, SLOT_FIXED};
    const TUiHandle material(
        GrMaterialCreate(arrsize(textures), textures, ops, flags, nullptr, slots, GR_MATERIAL_FLAT, GR_SORT_PARTICLES));
    m_model = UiCreateModel(TUiHandle(GrBuildQuadGeoset({0, 0, 1, 1}, 0, GR_TEXTURE_MODE_CENTERED)), material);
    CompassTurnTexture(m_model, SLOT_FIXED, COMPASS_NORTH);
}

void CompassModel::Update(const CompassView& view) {
    // The quad runs from 0 to 1 instead of around its middle, so it is placed by its corner.
    UiPlaceModel(m_model, {view.rect.left, view.rect.bottom}, view.rect.Width());
    CompassTurnTexture(m_model, SLOT_TURNING, view.rotation);
}
