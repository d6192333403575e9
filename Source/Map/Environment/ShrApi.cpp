/*
 * Keeps animated strips of surf along the shore chains near the viewer, in one cell for each map
 * chunk that has any. ShrUpdate first moves the window of built chunks, closing cells that drop
 * out and building those that come in, then sets the texture transform and colour of each model
 * for the present time. ShrSetLight only stores a colour for the next update, and ShrGetModels
 * appends the cells whose chunk is marked visible. The chains have to be in place before the first
 * update, since a chunk is built only on entering the window.
 */
#include "Map/Environment/ShrApi.h"

#include <algorithm>
#include <cmath>

#include "Base/Log.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Image/GrImage.h"
#include "Map/Environment/ShrInternal.h"
#include "Map/MapApi.h"
#include "Map/MapVis.h"

namespace {

constexpr i32 REACH = 5;   // chunks around the viewer
constexpr u32 COPIES = 2;  // waves under way, half a period apart

struct Cell {  // a chunk with a shore; rows count from the bottom of the map
    i32 x, y;
    std::vector<f32> periods;  // of each submodel, in seconds
    HGrModel models[COPIES];
};

Rect4i Clip(const Rect4i& rect, const Rect4i& to) {
    return {std::max(rect.left, to.left), std::max(rect.top, to.top), std::min(rect.right, to.right),
            std::min(rect.bottom, to.bottom)};
}

bool Contains(const Rect4i& rect, i32 x, i32 y) {
    return x >= rect.left && x < rect.right && y >= rect.top && y < rect.bottom;
}

}  // namespace

struct CShore {
    explicit CShore(const Rect4f& mapRect)
        : rect(mapRect),
          chunks{0, 0, MathRoundToInt(mapRect.Width() / MAP_CHUNK_DIST),
                 MathRoundToInt(mapRect.Height() / MAP_CHUNK_DIST)} {}
    ~CShore() {
        for (const Cell& cell : cells)
            Close(cell);
    }
    // A Cell doesn't close its own models, so this has to be called before one is dropped, as
    // ~CShore and MoveWindow do.
    static void Close(const Cell& cell) {
        for (const HGrModel model : cell.models)
            HandleClose(model);
    }

    void MoveWindow(const Coord3f& camera);
    void BuildCell(i32 x, i32 y);
    HGrMaterial CreateMaterial(const ShrChain& chain, u32 submodel);
    void Animate(f32 heightOffset);

    const Rect4f rect;
    // Here top is 0, the lowest row on the map, and bottom is the number of rows, so loops run
    // from top up to but not including bottom.
    const Rect4i chunks;  // of the map
    std::vector<ShrChain> chains;
    Rect4i window = {};  // chunks that are built
    Coord2f center;      // the viewer, inside the map
    std::vector<Cell> cells;
    f64 time = 0;  // seconds
    GrColor color = 0xFFFFFFFF;
    bool areStagesRefused = false;
};

// ---- Building ----

// The wave's colour and opacity are those of its submodel, and its texture moves by a transform of its own.
HGrMaterial CShore::CreateMaterial(const ShrChain& chain, u32 submodel) {
    const HGrTexture texture = GrTextureCreateFromFile(chain.texture.c_str(), 0);
    const i32 transforms[] = {static_cast<i32>(submodel), -1};
    constexpr i32 arrays[2] = {};
    HGrMaterial material;
    // One refusal by the device settles it for this CShore: the refused material is closed, and
    // this one and all later ones come from the single-stage call below.
    if (!areStagesRefused) {
        constexpr u32 bufferOp = GR_TEXOP_BLEND, stageCount = 2;
        constexpr u32 arguments[] = {3075, 12}, ops[] = {13, 13}, texFlags[] = {10496, 0};
        const HGrTexture textures[] = {texture, {}};
        material = GrMaterialCreateStages(1, &bufferOp, &stageCount, stageCount, arguments, textures, ops, ops,
                                          texFlags, arrays, transforms, GR_MATERIAL_NO_DEPTH_WRITE, GR_SORT_SHORE);
        areStagesRefused = !GrDeviceValidateMaterial({}, material);
        if (areStagesRefused) HandleClose(material);
    }
    if (areStagesRefused) {
        constexpr u32 op = GR_TEXOP_BLEND, texFlags = 10594;
        material = GrMaterialCreate(1, &texture, &op, &texFlags, arrays, transforms, GR_MATERIAL_NO_DEPTH_WRITE,
                                    GR_SORT_SHORE);
    }
    HandleClose(texture);
    return material;
}

void CShore::BuildCell(i32 x, i32 y) {
    const f32 left = rect.left + MAP_CHUNK_DIST * static_cast<f32>(x);
    const f32 bottom = rect.bottom + MAP_CHUNK_DIST * static_cast<f32>(y);
    const Rect4f chunk = {left, bottom, left + MAP_CHUNK_DIST, bottom + MAP_CHUNK_DIST};
    Cell cell = {x, y, {}, {}};
    std::vector<HGrGeoset> strips;
    std::vector<HGrMaterial> materials;
    for (ShrChain& chain : chains) {
        const Rect4f& bounds = chain.bounds;
        // A segment belongs to the chunk where it begins, so the box around the points is enough
        // for this test. The right and top edges of the chunk are excluded, as in ShrBuildStrip.
        if (bounds.left >= chunk.right || bounds.right < chunk.left || bounds.bottom >= chunk.top ||
            bounds.top < chunk.bottom)
            continue;
        // ShrBuildStrip divides by the width, so the size has to be known by now. It is kept in
        // the chain, and so is the fallback of 128 by 128, so a texture that can't be read is
        // tried and logged once, not for each chunk.
        if (!chain.textureDims.x) {
            u32 format;
            if (!GrImageReadFile(chain.texture.c_str(), nullptr, nullptr, &format, &chain.textureDims) ||
                !chain.textureDims.x || !chain.textureDims.y) {
                LogMsg(LOG_ERROR, "Could not get texture dimensions for shore texture.\n");
                chain.textureDims = {128, 128};
            }
        }
        std::vector<EnvVertex> vertices;
        std::vector<u16> indices;
        if (!ShrBuildStrip(chain, chunk, &vertices, &indices)) continue;
        // The count before the strip is added is its submodel number. Strips, materials and
        // periods have to grow together, because Animate uses one index for period, transform and
        // colour.
        materials.push_back(CreateMaterial(chain, static_cast<u32>(strips.size())));
        strips.push_back(EnvCreateGeoset(vertices, indices));
        cell.periods.push_back(chain.frequency == 0 ? 0 : 1 / chain.frequency);
    }
    if (strips.empty()) return;
    cell.models[0] = GrModelCreate(static_cast<u32>(strips.size()), strips.data(), materials.data());
    cell.models[1] = GrModelClone(cell.models[0]);
    for (std::size_t i = 0; i < strips.size(); ++i) {
        HandleClose(strips[i]);
        HandleClose(materials[i]);
    }
    cells.push_back(std::move(cell));
}

void CShore::MoveWindow(const Coord3f& camera) {
    center = {std::clamp(camera.x, rect.left, rect.right), std::clamp(camera.y, rect.bottom, rect.top)};
    const i32 x = MathFloorToInt((center.x - rect.left) / MAP_CHUNK_DIST);
    const i32 y = MathFloorToInt((center.y - rect.bottom) / MAP_CHUNK_DIST);
    // With the viewer in column 7 of a wide map this gives columns 2 to 11, as the right side is
    // excluded. On the far edge of the map x can equal the number of columns, which Clip cuts off.
    const Rect4i moved = Clip({x - REACH, y - REACH, x + REACH, y + REACH}, chunks), old = std::exchange(window, moved);
    if (moved.left == old.left && moved.top == old.top && moved.right == old.right && moved.bottom == old.bottom)
        return;
    std::erase_if(cells, [&](const Cell& cell) {
        if (Contains(moved, cell.x, cell.y)) return false;
        Close(cell);
        return true;
    });
    // A chunk that was in the old window is skipped even if it has no cell: it was tried then and
    // gave no strip.
    for (i32 row = moved.top; row < moved.bottom; ++row)
        for (i32 column = moved.left; column < moved.right; ++column)
            if (!Contains(old, column, row)) BuildCell(column, row);
}

// ---- Each frame ----

void CShore::Animate(f32 heightOffset) {
    GrTransformPush(GR_TRANSFORM_WORLD);
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    GrTransformTranslate(GR_TRANSFORM_WORLD, {0, 0, std::min(heightOffset, 0.0f)});
    for (const Cell& cell : cells)
        for (u32 copy = 0; copy < COPIES; ++copy) {
            const HGrModel model = cell.models[copy];
            GrModelSetTransform(model, 0);
            for (u32 i = 0; i < cell.periods.size(); ++i) {
                const f64 period = cell.periods[i];
                // With a period of 4 and a time of 5 the copies are at 0.25 and 0.75. Still water
                // has period 0 and stays at 0.5, where offset and opacity peak, without a division
                // by zero.
                const f64 phase = period == 0 ? 0.5 : std::fmod(time / period + 0.5 * copy, 1.0);
                const ShrWave wave = ShrGetWave(static_cast<f32>(phase));
                constexpr f32 ASIDE[COPIES] = {0, -0.65f};  // so that the two don't look alike
                GrTransformLoadIdentity(GR_TRANSFORM_TEXTURE);
                GrTransformTranslate(GR_TRANSFORM_TEXTURE, {ASIDE[copy], wave.offset, 0});
                GrModelSetTextureTransform(model, i);
                // Rounding can take the phase to 1, where the cosine may come out a hair below
                // zero, and a negative number mustn't be cast to unsigned.
                const u32 alpha = static_cast<u32>(std::clamp(wave.alpha * 255, 0.0f, 255.0f));
                GrModelSetSubmodelColor(model, i, (color & 0xFFFFFF) | alpha << 24);
            }
        }
    GrTransformPop(GR_TRANSFORM_WORLD);
}

void ShrUpdate(CShore& shore, f32 seconds, f32 heightOffset, const Coord3f& camera) {
    shore.MoveWindow(camera);
    shore.time += seconds;
    shore.Animate(heightOffset);
}

void ShrSetLight(CShore& shore, const Coord3f& direction, GrColor diffuse, f32 diffuseScale, GrColor ambient,
                 f32 ambientScale) {
    const f32 full = ModelGetLightingMode() ? 2 : 1;  // as models and land are lit
    const auto light = [&](u32 shift) {
        const f32 sun = static_cast<f32>(diffuse >> shift & 0xFF) * diffuseScale * direction.z;
        const f32 sum = sun + static_cast<f32>(ambient >> shift & 0xFF) * ambientScale;
        return static_cast<u32>(std::clamp(full * sum, 0.0f, 255.0f));
    };
    shore.color = GrColorMake(light(16), light(8), light(0));
}

u32 ShrGetModels(CShore& shore, ModelList* models) {
    constexpr u32 LEVEL = 4;  // a bit for each chunk, a word for each row
    const std::span<const u32> rows = MapVisGetLevel(MAP_VIS_BLOCKS, LEVEL);
    const Coord2i origin = MapVisFindOrigin(shore.rect, {shore.center.x, shore.center.y, 0});
    const u32 before = models->Count();
    for (const Cell& cell : shore.cells) {
        // The visibility rows count from the top of the map and the cells from the bottom, hence
        // the flip: with 32 rows, cell row 31 becomes 0 before the origin is taken off. The shift
        // needs a column from 0 to 31.
        const i32 column = cell.x - origin.x, row = shore.chunks.bottom - 1 - cell.y - origin.y;
        if (rows[static_cast<u32>(row)] >> column & 1) models->Append(cell.models, COPIES);
    }
    return models->Count() - before;
}

// ---- Life ----

CShore* ShrCreate(const Rect4f& mapRect) {
    return new CShore(mapRect);
}

CShore* ShrDataImport(const Rect4f& mapRect, std::span<const u8> data, const MapNames& names) {
    std::vector<ShrChain> chains;
    // Chains are read before the CShore is made, so damaged data leaves nothing to free.
    if (!ShrReadChains(data, names, &chains)) return nullptr;
    CShore* shore = ShrCreate(mapRect);
    shore->chains = std::move(chains);
    return shore;
}

void ShrDestroy(CShore* shore) {
    delete shore;
}
