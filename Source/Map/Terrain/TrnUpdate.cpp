/*
 * Keeps the land around the viewer built and shown: movement and refresh requests become tasks on
 * a queue, and those run in small steps charged against a budget. TrnUpdateView finds the viewer's
 * cell, moves the active rectangle, which releases chunks that leave and requests those that
 * enter, and then calls Run. Run takes one step after another and, when the priority of the queue
 * changes, installs the listed chunks into their models. Steps leave their results in the chunk or
 * in the shared TrnUpdate, whose lists and cursors let unfinished work go on in a later frame. A
 * chunk must be gone from the queue, the lists and its neighbours before it is destroyed.
 */
#include <algorithm>
#include <cmath>

#include "Graphics/GrGeoset.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTransform.h"
#include "Map/MapApi.h"
#include "Map/MapVis.h"
#include "Map/Terrain/TrnInternal.h"

// Decides what has to be done about the chunks near the viewer, and does it within the budget of a frame. Work is
// counted in units that say roughly what a step costs.

namespace {

constexpr u32 UNITS = 1000;  // in one of a budget
// BUDGET_FLUSH is also a mark: Run drops a boost of exactly this value straight to BUDGET_LEAST,
// while others fall by one a run. BUDGET_LEAST gives 3 * 1000 = 3000 units, and the steps charged
// in this file cost at most 1000 each, so a fresh budget always has room for one of them.
constexpr u32 BUDGET_ALL = ~0u, BUDGET_FLUSH = 5000, BUDGET_DETAIL = 10, BUDGET_LEAST = 3;
// A radius of 12 gives at most 12 + 1 + 12 = 25 chunks on a side.
constexpr u32 MAX_RADIUS = 12;  // chunks around the viewer's

// ---- Lists ----

void List(std::vector<Coord2u>* list, CTrnChunk& chunk, u32 flag) {
    // The flag stands for membership in the list and keeps a chunk from being listed twice, so
    // whoever works the list off must clear it.
    if (!chunk.IsBuilt() || chunk.Has(flag)) return;
    chunk.flags |= flag;
    list->push_back(chunk.coord);
}

// The visitor gets the owning pointer itself, which may be null, so that Request can create a
// chunk in its place and Release can destroy it.
template <class F>
void ForChunks(CTerrain& terrain, const MapCellRect& rect, F visit) {
    ASSERT(rect.x1 <= terrain.gridDims.x && rect.y1 <= terrain.gridDims.y);
    for (u32 y = rect.y0; y < rect.y1; ++y)
        for (u32 x = rect.x0; x < rect.x1; ++x)
            visit(terrain.chunks[terrain.ChunkIndex({x, y})], Coord2u{x, y});
}

// ---- Queueing ----

void QueueRebuild(CTerrain& terrain, CTrnChunk& chunk) {
    // Nothing is checked here: callers first make sure that CHUNK_FLAG_BUILD_QUEUED isn't set.
    // They also add TASK_DECIMATE themselves, once after their loop, because it belongs to no
    // single chunk.
    chunk.flags |= CHUNK_FLAG_REBUILD_QUEUED;
    for (const ETrnTask task : {TASK_BUILD, TASK_PREDECIMATE, TASK_TEXTURE})
        terrain.tasks.Add(task, terrain.update.generation, chunk.coord);
}

// The flag must be the one that the step for this task clears, or the chunk could not be queued
// for it again.
void Queue(CTerrain& terrain, CTrnChunk& chunk, ETrnTask task, u32 flag) {
    if (chunk.Has(flag)) return;
    chunk.flags |= flag;
    terrain.tasks.Add(task, terrain.update.generation, chunk.coord);
}

void Request(CTerrain& terrain, const MapCellRect& rect) {
    bool isAny = false;
    ForChunks(terrain, rect, [&](std::unique_ptr<CTrnChunk>& chunk, Coord2u coord) {
        // Columns count to the right from the left edge and rows downwards from the top, so chunk
        // {2, 3} begins at left + 2 * MAP_CHUNK_DIST, top - 3 * MAP_CHUNK_DIST.
        if (!chunk)
            chunk = std::make_unique<CTrnChunk>(coord, Coord2f{terrain.rect.left + MAP_CHUNK_DIST * coord.x,
                                                               terrain.rect.top - MAP_CHUNK_DIST * coord.y});
        if (chunk->Has(CHUNK_FLAG_BUILD_QUEUED)) return;
        isAny = true;
        QueueRebuild(terrain, *chunk);
    });
    if (isAny) terrain.tasks.Add(TASK_DECIMATE, terrain.update.generation);
}

// When the viewer has moved, or how fine the land is to be drawn has changed.
void Rescan(CTerrain& terrain) {
    terrain.update.isRescanWanted = false;
    bool isAny = false;
    ForChunks(terrain, terrain.update.active, [&](std::unique_ptr<CTrnChunk>& chunk, Coord2u) {
        if (!chunk || !chunk->IsBuilt()) return;
        isAny = true;
        // A rebuild brings a texture task with it, so the lesser change asks for the texture
        // alone. Predecimation is wanted for each built chunk, whatever the answer.
        const ETrnLevelChange change = TrnChunkLevel(terrain, *chunk);
        if (change == TRN_LEVEL_REBUILD && !chunk->Has(CHUNK_FLAG_BUILD_QUEUED)) QueueRebuild(terrain, *chunk);
        if (change == TRN_LEVEL_CHANGED) Queue(terrain, *chunk, TASK_TEXTURE, CHUNK_FLAG_TEXTURE_QUEUED);
        Queue(terrain, *chunk, TASK_PREDECIMATE, CHUNK_FLAG_PREDECIMATE_QUEUED);
    });
    if (isAny) terrain.tasks.Add(TASK_DECIMATE, terrain.update.generation);
}

// ---- Steps: false when the budget is too small for one; then nothing has changed ----

bool Charge(i64* budget, i64 cost) {
    // A refusal leaves the budget as it was. A cost equal to the rest is accepted and brings it to
    // exactly 0, which ends the loop in Run.
    if (*budget < cost) return false;
    *budget -= cost;
    return true;
}

// Runs once for a chunk, at its first build. Links are made in both directions here, so of two
// neighbours the one built later connects them; Release cuts them again.
void BeginChunk(CTerrain& terrain, CTrnChunk& chunk) {
    const auto [x, y] = chunk.coord;
    const auto link = [&](u32 direction, u32 otherX, u32 otherY) {
        // At the left or upper edge x - 1 or y - 1 wraps from 0 to the largest u32, and this same
        // test turns it away.
        if (otherX >= terrain.gridDims.x || otherY >= terrain.gridDims.y) return;
        CTrnChunk* const other = terrain.Chunk({otherX, otherY});
        if (!other || !other->IsBuilt()) return;
        chunk.neighbours[direction] = other;
        other->neighbours[TrnOpposite(direction)] = &chunk;
    };
    link(TRN_LEFT, x - 1, y);
    link(TRN_RIGHT, x + 1, y);
    link(TRN_UP, x, y - 1);
    link(TRN_DOWN, x, y + 1);
    // The order is upper left, upper right, lower left, lower right: i = 2 gives column x + 0 and
    // row y + 1.
    for (u32 i = 0; i < 4; ++i)
        chunk.cornerHeights[i] = terrain.map.heights.At((x + i % 2) * MAP_CHUNK_TILES, (y + i / 2) * MAP_CHUNK_TILES);
    // The answer can be ignored, since a build of this chunk is already under way.
    TrnChunkLevel(terrain, chunk);
    chunk.flags |= CHUNK_FLAG_BUILT;
}

// Reads the vertices that phase 0 of the build left in the shared buffers of TrnUpdate, so no
// other chunk's vertices may be built in between.
TrnParts<HGrGeoset> MakeGeosets(const TrnUpdate& update, bool isDetailed) {
    constexpr u32 FVF = GR_FVF_POSITION | GR_FVF_NORMAL, CORNERS[] = {0, 1, 2, 2, 1, 3};
    // A plain chunk gets no indices yet. They come from the modeling phase of DecimateStep and are
    // set by Install.
    if (!isDetailed) return {{GrGeosetCreate(TRN_VERTICES, FVF | GR_FVF_TEXCOORDS(1), update.vertices, 0, nullptr)}};
    u16 indices[MAP_CHUNK_TILES * MAP_CHUNK_TILES * 6];
    // Two triangles for every four vertices: i = 7 is in the second square and gives 7 / 6 * 4 +
    // CORNERS[1] = 5, so that square reads 4, 5, 6, 6, 5, 7.
    for (u32 i = 0; i < arrsize(indices); ++i)
        indices[i] = static_cast<u16>(i / 6 * 4 + CORNERS[i % 6]);
    TrnParts<HGrGeoset> geosets;
    for (u32 i = 0; i < TRN_PARTS; ++i) {
        const std::vector<TrnDetailedVertex>& vertices = update.detailedVertices[i];
        const u32 count = static_cast<u32>(vertices.size());
        // All parts use the beginning of the same index array: 8 vertices are two squares and take
        // 8 / 4 * 6 = 12 indices. The texture coordinates have room for the part with the most
        // layers, and one set more for the light.
        geosets.part[i] =
            GrGeosetCreate(count, FVF | GR_FVF_TEXCOORDS(TRN_PARTS + 1), vertices.data(), count / 4 * 6, indices);
    }
    return geosets;
}

// Works in two phases, each paid for separately: first the vertices, then the geosets. The phase
// is kept in the task at the head of the queue, so the second may follow in a later frame.
bool BuildStep(CTerrain& terrain, i64* budget) {
    TrnTask& task = terrain.tasks.Head(TASK_BUILD);
    CTrnChunk& chunk = *terrain.Chunk(task.chunk);
    if (!task.phase) {
        if (!Charge(budget, chunk.Has(CHUNK_FLAG_DETAILED) ? 1000 : 120)) return false;
        if (!chunk.IsBuilt()) BeginChunk(terrain, chunk);
        if (chunk.Has(CHUNK_FLAG_DETAILED))
            TrnBuildDetailedVertices(terrain, chunk.coord);
        else
            TrnBuildVertices(terrain, chunk.coord);
        // Cleared as soon as the vertices exist, so a change that arrives before phase 1 can queue
        // another build.
        chunk.flags &= ~CHUNK_FLAG_BUILD_QUEUED;
        task.phase = 1;
        return true;
    }
    const bool isDetailed = chunk.Has(CHUNK_FLAG_DETAILED), areErrorsWanted = chunk.Has(CHUNK_FLAG_RECOMPUTE_ERRORS);
    if (!Charge(budget, areErrorsWanted ? (isDetailed ? 1000 : 970) : isDetailed ? 130 : 100)) return false;
    if (areErrorsWanted) {
        TrnComputeBoxErrors(terrain, chunk);
        TrnComputePeaks(terrain, chunk);
    }
    // The finished geosets wait in newGeoset, and the model keeps its present ones until Install.
    // CHUNK_FLAG_GEOSET_DETAILED describes the waiting ones, which may differ in detail from the
    // model.
    TrnParts<HGrGeoset> geosets = MakeGeosets(terrain.update, isDetailed);
    chunk.newGeoset.Take(&geosets);
    chunk.flags &= ~(CHUNK_FLAG_RECOMPUTE_ERRORS | CHUNK_FLAG_GEOSET_DETAILED);
    chunk.flags |= CHUNK_FLAG_NEW_GEOMETRY;
    if (isDetailed) chunk.flags |= CHUNK_FLAG_GEOSET_DETAILED;
    TrnListForInstall(terrain, chunk);
    terrain.tasks.Pop(TASK_BUILD);
    return true;
}

bool PredecimateStep(CTerrain& terrain, i64* budget) {
    if (!Charge(budget, 45)) return false;
    CTrnChunk* const chunk = terrain.Chunk(terrain.tasks.Head(TASK_PREDECIMATE).chunk);
    // The task is paid for and removed even if its chunk is missing or not built.
    if (chunk && chunk->IsBuilt()) {
        chunk->flags &= ~CHUNK_FLAG_PREDECIMATE_QUEUED;
        TrnPredecimate(terrain, *chunk);
    }
    terrain.tasks.Pop(TASK_PREDECIMATE);
    return true;
}

// One task serves all listed chunks, in three phases: triangulate, apply splits, make indices.
// When the budget runs out within a phase, the items before the cursor stay done and the next call
// goes on from there.
bool DecimateStep(CTerrain& terrain, i64* budget) {
    TrnUpdate& update = terrain.update;
    TrnTask& task = terrain.tasks.Head(TASK_DECIMATE);
    switch (task.phase) {
        case 0:
            // The size is read anew each time round, so a chunk listed while the loop runs is
            // still taken in this phase.
            for (; update.triangulationAt < update.triangulation.size(); ++update.triangulationAt) {
                CTrnChunk& chunk = *terrain.Chunk(update.triangulation[update.triangulationAt]);
                const i64 leaves = std::max<std::size_t>(chunk.mesh.Leaves().size(), 1);
                // About 200 units and 1.4 for each leaf: 100 leaves cost (143300 + 204800) >> 10 =
                // 339. From 572 leaves on the cap of 1000 holds, which keeps a very fine chunk
                // within the smallest boost.
                if (!Charge(budget, std::min<i64>((leaves * 1433 + 204800) >> 10, 1000))) return false;
                TrnTriangulate(terrain, chunk);
                TrnListForModeling(terrain, chunk);
                TrnListForInstall(terrain, chunk);
            }
            task.phase = 1;
            return true;
        case 1:
            for (; update.exchangeAt < update.exchange.size(); ++update.exchangeAt) {
                if (!Charge(budget, 5)) return false;
                TrnApplySplits(terrain, *terrain.Chunk(update.exchange[update.exchangeAt]));
            }
            task.phase = 2;
            return true;
        case 2:
            for (; update.modelingAt < update.modeling.size(); ++update.modelingAt) {
                CTrnChunk& chunk = *terrain.Chunk(update.modeling[update.modelingAt]);
                if (!Charge(budget, std::min<i64>(static_cast<i64>(chunk.mesh.Leaves().size()) + 100, 1000)))
                    return false;
                chunk.flags &= ~CHUNK_FLAG_AWAITING_MODELING;
                // Detailed chunks already have the fixed indices of their squares from
                // MakeGeosets.
                if (!chunk.Has(CHUNK_FLAG_DETAILED)) chunk.mesh.MakeIndices(&chunk.indices);
            }
            terrain.tasks.Pop(TASK_DECIMATE);
            for (std::vector<Coord2u>* list : {&update.triangulation, &update.exchange, &update.modeling})
                list->clear();
            // The cursors must go back to 0 together with the clearing of the lists, or the next
            // task would skip its first chunks.
            update.triangulationAt = update.exchangeAt = update.modelingAt = 0;
            return true;
        default:
            ASSERT_SWITCH(task.phase);
    }
}

// Costs a flat 1000 units, however much of the light really changes.
bool LightStep(CTerrain& terrain, i64* budget) {
    if (!Charge(budget, 1000)) return false;
    const Coord2u coord = terrain.tasks.Head(TASK_LIGHT).chunk;
    CTrnChunk* const chunk = terrain.Chunk(coord);
    if (chunk && chunk->IsBuilt()) {
        chunk->flags &= ~CHUNK_FLAG_LIGHT_QUEUED;
        const u32 x = coord.x * MAP_CHUNK_TILES, y = coord.y * MAP_CHUNK_TILES;
        TrnTexRelight(terrain, {x, y, x + TRN_SIDE_VERTICES, y + TRN_SIDE_VERTICES});
    }
    terrain.tasks.Pop(TASK_LIGHT);
    return true;
}

// Also false when no task is active, which is how Run comes to its end on an empty queue.
bool Step(CTerrain& terrain, i64* budget) {
    switch (terrain.tasks.Active()) {
        case TASK_BUILD:
            return BuildStep(terrain, budget);
        case TASK_PREDECIMATE:
            return PredecimateStep(terrain, budget);
        case TASK_DECIMATE:
            return DecimateStep(terrain, budget);
        case TASK_LIGHT:
            return LightStep(terrain, budget);
        case TASK_TEXTURE:
            return TrnTextureStep(terrain, budget);
        default:
            return false;
    }
}

// ---- Showing what is finished ----

void Install(CTerrain& terrain, CTrnChunk& chunk) {
    // Geosets and materials are finished at different times, and a model needs both with the same
    // number of parts. What matches the present model is exchanged in place; what doesn't waits in
    // the chunk for its counterpart.
    ASSERT(chunk.IsBuilt() && chunk.Has(CHUNK_FLAG_AWAITING_INSTALL));
    const bool isModelDetailed = chunk.Has(CHUNK_FLAG_MODEL_DETAILED);
    const bool isGeosetDetailed = chunk.Has(CHUNK_FLAG_GEOSET_DETAILED);
    const bool isMaterialDetailed = chunk.Has(CHUNK_FLAG_MATERIAL_DETAILED);
    const u32 parts = isModelDetailed ? TRN_PARTS : 1;
    if (chunk.newGeoset) {
        // The outline belongs to the old geometry. TrnGetModels has it brought up to date before
        // it hands out models.
        TrnReplace(&chunk.outline, HGrModel());
        if (chunk.model && isGeosetDetailed == isModelDetailed) {
            for (u32 i = 0; i < parts; ++i)
                GrModelSetGeoset(chunk.model, i, chunk.newGeoset.part[i]);
            chunk.geoset.Take(&chunk.newGeoset);
        }
    }
    if (chunk.newMaterial && chunk.model && isMaterialDetailed == isModelDetailed) {
        for (u32 i = 0; i < parts; ++i)
            GrModelSetMaterial(chunk.model, i, chunk.newMaterial.part[i]);
        chunk.material.Take(&chunk.newMaterial);
    }
    // Reached for the first model and when the detail changes. If a chunk turns detailed and only
    // its geosets are ready, the old plain model stays in view until the materials arrive; then
    // both move over and a new model is made.
    if (chunk.newGeoset && chunk.newMaterial && isGeosetDetailed == isMaterialDetailed) {
        chunk.geoset.Take(&chunk.newGeoset);
        chunk.material.Take(&chunk.newMaterial);
        TrnReplace(&chunk.model,
                   GrModelCreate(isGeosetDetailed ? TRN_PARTS : 1, chunk.geoset.part, chunk.material.part));
        // Terrain models are given an identity transform, and the push and pop keep the caller's
        // world matrix intact.
        GrTransformPush(GR_TRANSFORM_WORLD);
        GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
        GrModelSetTransform(chunk.model, 0);
        GrTransformPop(GR_TRANSFORM_WORLD);
        GrModelSetMode(chunk.model, GR_MODEL_TERRAIN);
        chunk.flags &= ~CHUNK_FLAG_MODEL_DETAILED;
        if (isGeosetDetailed) chunk.flags |= CHUNK_FLAG_MODEL_DETAILED;
    }
    // Indices made while the chunk was still plain don't fit the squares of a detailed one.
    if (chunk.Has(CHUNK_FLAG_DETAILED)) chunk.indices.Truncate(0);
    // Triangles for a geoset that waits for its material wait with it.
    if (!chunk.indices.IsEmpty() && !chunk.newGeoset && chunk.geoset && !chunk.Has(CHUNK_FLAG_MODEL_DETAILED)) {
        // Indices count from 0, so a highest index of 80 means 81 vertices. The list isn't empty
        // here, so max_element has something to point at.
        const u32 vertexCount = *std::max_element(chunk.indices.begin(), chunk.indices.end()) + 1u;
        GrGeosetSetIndices(chunk.geoset.part[0], chunk.indices.Count(), chunk.indices.Data(), vertexCount, 0);
        chunk.indices.Truncate(0);
    }
    chunk.flags &= ~(CHUNK_FLAG_DETAIL_PENDING | CHUNK_FLAG_AWAITING_INSTALL);

    if (terrain.tex.displayMode == TRN_DISPLAY_OVERLAY && chunk.model) {  // one texture over the whole land
        const Coord2f chunks = {static_cast<f32>(terrain.gridDims.x), static_cast<f32>(terrain.gridDims.y)};
        GrTransformPush(GR_TRANSFORM_TEXTURE);
        GrTransformLoadIdentity(GR_TRANSFORM_TEXTURE);
        // With 8 chunks across, chunk 2 is moved by (2 - 1/64) / 8 and scaled by 1/8. A coordinate
        // of 1/64 within the chunk then lands at exactly 2/8, and one of 1 + 1/64 at 3/8, where
        // the next chunk begins.
        GrTransformTranslate(GR_TRANSFORM_TEXTURE, {(static_cast<f32>(chunk.coord.x) - 1 / 64.0f) / chunks.x,
                                                    (static_cast<f32>(chunk.coord.y) - 1 / 64.0f) / chunks.y, 0});
        GrTransformScale3(GR_TRANSFORM_TEXTURE, {1 / chunks.x, 1 / chunks.y, 0});
        GrModelSetTextureTransform(chunk.model, 0);
        GrTransformPop(GR_TRANSFORM_TEXTURE);
    }
}

// A budget of 0 means the usual one: the larger of the base budget and the boost.
void Run(CTerrain& terrain, u32 budget) {
    TrnUpdate& update = terrain.update;
    if (update.isPaused) return;
    if (terrain.tasks.IsEmpty() && update.isRescanWanted) Rescan(terrain);
    if (terrain.tasks.IsEmpty() && update.install.empty()) return;
    // Widened before multiplying, since BUDGET_ALL * 1000 is far beyond 32 bits.
    i64 units = i64{budget ? budget : std::max(update.baseBudget, update.boost)} * UNITS;
    // A boost for a jump falls from 5000 to 3 after one run; one for missing detail fades from 10
    // through 9 and 8 to 3.
    update.boost = update.boost == BUDGET_FLUSH ? BUDGET_LEAST : std::max(update.boost - 1, BUDGET_LEAST);
    do {
        // Finished chunks are shown together when the priority changes, not one by one. Rescan
        // comes before the priority is noted, because the tasks it adds may change it.
        if (terrain.tasks.GetPriority() != update.installedGeneration) {
            for (const Coord2u coord : update.install)
                Install(terrain, *terrain.Chunk(coord));
            update.install.clear();
            if (update.isRescanWanted) Rescan(terrain);
            update.installedGeneration = terrain.tasks.GetPriority();
        }
        if (!Step(terrain, &units)) return;
        if (terrain.tasks.IsEmpty()) {
            // Generations start over once the queue is empty. RAN_DRY replaces the noted priority,
            // so that a number used again isn't taken for one already installed.
            update.generation = 0;
            update.installedGeneration = TrnUpdate::RAN_DRY;
        }
    } while (units > 0);
}

// ---- Following the viewer ----

void Release(CTerrain& terrain, const MapCellRect& rect) {
    ForChunks(terrain, rect, [&](std::unique_ptr<CTrnChunk>& chunk, Coord2u coord) {
        if (!chunk) return;
        // The chunk is in the midst of being textured, so the images held for it are given up as
        // well.
        if (chunk->Has(CHUNK_FLAG_TEXTURING)) TrnTexReleaseImages(terrain.tex);
        for (const ETrnTask task : {TASK_BUILD, TASK_PREDECIMATE, TASK_LIGHT, TASK_TEXTURE})
            terrain.tasks.RemoveChunk(task, coord);
        for (std::vector<Coord2u>* list : {&terrain.update.install, &terrain.update.triangulation})
            std::erase(*list, coord);
        // Neighbours hold plain pointers to this chunk, which would dangle after the reset.
        for (u32 direction = 0; direction < TRN_DIRECTIONS; ++direction)
            if (CTrnChunk* const neighbour = chunk->neighbours[direction])
                neighbour->neighbours[TrnOpposite(direction)] = nullptr;
        chunk.reset();
    });
}

// The parts of `rect` that lie outside of `hole`.
template <class F>
void ForRest(const MapCellRect& rect, const MapCellRect& hole, F visit) {
    // The left and right parts take the full height, the upper and lower ones only the width in
    // common, so no cell is visited twice. For columns 0 to 10 and a hole from 3 to 12 the left
    // part is 0 to 3 and the right one is empty.
    const MapCellRect common = {std::max(rect.x0, hole.x0), std::max(rect.y0, hole.y0), std::min(rect.x1, hole.x1),
                                std::min(rect.y1, hole.y1)};
    if (common.IsEmpty()) {
        visit(rect);
        return;
    }
    for (const MapCellRect& part :
         {MapCellRect{rect.x0, rect.y0, common.x0, rect.y1}, MapCellRect{common.x1, rect.y0, rect.x1, rect.y1},
          MapCellRect{common.x0, rect.y0, common.x1, common.y0}, MapCellRect{common.x0, common.y1, common.x1, rect.y1}})
        if (!part.IsEmpty()) visit(part);
}

void UpdateActiveRect(CTerrain& terrain) {
    TrnUpdate& update = terrain.update;
    const i32 radius = static_cast<i32>(std::min(update.range * g_trnPrefs.rangeMultiplier, MAX_RADIUS));
    // Bounds are cut to the grid before they become unsigned. A viewer in column -2 with a radius
    // of 3 gets the columns from 0 up to but not including 2; far outside, both bounds coincide
    // and nothing is active.
    const auto bound = [](i32 value, u32 size) {
        return static_cast<u32>(std::clamp(value, 0, static_cast<i32>(size)));
    };
    const auto [x, y] = update.viewerCell;
    const MapCellRect rect = {bound(x - radius, terrain.gridDims.x), bound(y - radius, terrain.gridDims.y),
                              bound(x + radius + 1, terrain.gridDims.x), bound(y + radius + 1, terrain.gridDims.y)};
    if (rect == update.active) return;
    const MapCellRect old = std::exchange(update.active, rect);
    // Finishing the task also resets its cursors, which the erasing in Release would otherwise
    // throw out of step with the lists.
    if (terrain.tasks.Active() == TASK_DECIMATE)  // its lists name chunks that may go
        for (i64 units = INT64_MAX; terrain.tasks.Active() == TASK_DECIMATE;)
            DecimateStep(terrain, &units);
    ForRest(old, rect, [&](const MapCellRect& part) { Release(terrain, part); });
    ForRest(rect, old, [&](const MapCellRect& part) { Request(terrain, part); });
}

// Far from any map a cell's number could leave the range of integers.
Coord2i FindCell(const CTerrain& terrain, const Coord3f& viewer, f32 side) {
    // Rounds down and not towards zero, so that a viewer just outside the left or upper edge is in
    // cell -1 and not in 0.
    const auto cell = [side](f32 distance) {
        return static_cast<i32>(std::clamp(std::floor(distance / side), -1000000.0f, 1000000.0f));
    };
    return {cell(viewer.x - terrain.rect.left), cell(terrain.rect.top - viewer.y)};
}

// Whether one of the four chunks nearest to the viewer isn't shown in detail yet.
bool IsDetailPending(const CTerrain& terrain, Coord2i halfCell) {
    if (halfCell.x < 0 || halfCell.y < 0) return false;
    for (i32 i = 0; i < 4; ++i) {
        // The half in which the viewer stands decides which neighbour is nearer: half cell 5 is
        // the right half of chunk 2 and gives chunks 2 and 3, half cell 4 gives 1 and 2. At half
        // cell 0 this yields -1, which as unsigned fails the test against the grid.
        const i32 x = halfCell.x / 2 - 1 + halfCell.x % 2 + i % 2, y = halfCell.y / 2 - 1 + halfCell.y % 2 + i / 2;
        const Coord2u coord = {static_cast<u32>(x), static_cast<u32>(y)};
        if (coord.x >= terrain.gridDims.x || coord.y >= terrain.gridDims.y) continue;
        if (const CTrnChunk* chunk = terrain.Chunk(coord); chunk && chunk->Has(CHUNK_FLAG_DETAIL_PENDING)) return true;
    }
    return false;
}

}  // namespace

// Install clears the flag, after which the chunk can be listed again.
void TrnListForInstall(CTerrain& terrain, CTrnChunk& chunk) {
    List(&terrain.update.install, chunk, CHUNK_FLAG_AWAITING_INSTALL);
}

void TrnListForTriangulation(CTerrain& terrain, CTrnChunk& chunk) {
    List(&terrain.update.triangulation, chunk, CHUNK_FLAG_AWAITING_TRIANGULATION);
}

void TrnListForModeling(CTerrain& terrain, CTrnChunk& chunk) {
    List(&terrain.update.modeling, chunk, CHUNK_FLAG_AWAITING_MODELING);
}

void TrnRequestRect(CTerrain& terrain, const MapCellRect& rect) {
    // A new generation sets these tasks apart from those already queued.
    ++terrain.update.generation;
    Request(terrain, rect);
}

void TrnRefreshRect(CTerrain& terrain, const MapCellRect& rect, u32 flags) {
    ++terrain.update.generation;
    bool isAnyBuilt = false;
    ForChunks(terrain, rect, [&](std::unique_ptr<CTrnChunk>& chunk, Coord2u) {
        if (!chunk || !chunk->IsBuilt()) return;
        if (flags & TRN_REFRESH_LIGHT) Queue(terrain, *chunk, TASK_LIGHT, CHUNK_FLAG_LIGHT_QUEUED);
        // Detailed chunks are built anew for a change of texture. The others get only a texture
        // task, and so do chunks whose build is queued already or when only the light is
        // refreshed.
        if (flags & TRN_REFRESH_TEXTURE && chunk->Has(CHUNK_FLAG_DETAILED) && !chunk->Has(CHUNK_FLAG_BUILD_QUEUED)) {
            QueueRebuild(terrain, *chunk);
            isAnyBuilt = true;
        } else {
            Queue(terrain, *chunk, TASK_TEXTURE, CHUNK_FLAG_TEXTURE_QUEUED);
        }
    });
    if (isAnyBuilt) terrain.tasks.Add(TASK_DECIMATE, terrain.update.generation);
}

// Runs until the chunk no longer has CHUNK_FLAG_FORCE_UPDATE or the queue is empty. The pause must
// be lifted meanwhile: Run returns at once when paused, and the loop would not end.
void TrnWaitChunk(CTerrain& terrain, CTrnChunk& chunk, u32 budget) {
    const bool wasPaused = std::exchange(terrain.update.isPaused, false);
    // A boost left from a jump is spent first, in one large run.
    if (chunk.Has(CHUNK_FLAG_FORCE_UPDATE) && terrain.update.boost == BUDGET_FLUSH) Run(terrain, BUDGET_FLUSH);
    while (chunk.Has(CHUNK_FLAG_FORCE_UPDATE) && !terrain.tasks.IsEmpty())
        Run(terrain, budget);
    terrain.update.isPaused = wasPaused;
}

// A single run of up to 5000 * 1000 units, so work may remain afterwards; while paused it does
// nothing.
void TrnFlush(CTerrain& terrain) {
    if (!terrain.tasks.IsEmpty()) Run(terrain, BUDGET_FLUSH);
}

void TrnSetBudget(CTerrain& terrain, u32 budget) {
    // In thousands of units for a run. A jump's boost of 5000 exceeds only the first of them.
    constexpr u32 BUDGETS[MAP_TERRAIN_BUDGETS] = {3000, 5000, 5000000};
    ASSERT(budget < MAP_TERRAIN_BUDGETS);
    terrain.update.baseBudget = BUDGETS[budget];
}

// Pausing keeps the queue and the lists, and the work goes on from there later.
void TrnSetActive(CTerrain& terrain, bool active) {
    terrain.update.isPaused = !active;
}

// In whole chunks and at least 3: a distance of 5.4 chunks gives 5, one of a single chunk gives 3.
// The active rectangle follows when the viewer next enters another cell.
void TrnSetRange(CTerrain& terrain, f32 viewDistance) {
    terrain.update.range = std::max(MathRoundToUnsigned(viewDistance / MAP_CHUNK_DIST), 3u);
}

void TrnUpdateView(CTerrain& terrain, const Coord3f& viewer, const Coord3f&, bool runNow) {
    TrnTexCheckPrograms(terrain);
    TrnTexUpdateShiny(terrain.tex);
    TrnUpdate& update = terrain.update;
    const Coord2i halfCell = FindCell(terrain, viewer, MAP_CHUNK_DIST / 2);
    const Coord2f move = {viewer.x - update.viewer.x, viewer.y - update.viewer.y};
    constexpr f32 JUMP = MAP_CHUNK_DIST / 2;
    // More than half a chunk since the last call, measured across the ground only; squares are
    // compared to spare the root.
    const bool isJump = MathDot(move, move) > JUMP * JUMP;
    const u32 boost = isJump ? BUDGET_FLUSH : IsDetailPending(terrain, halfCell) ? BUDGET_DETAIL : BUDGET_LEAST;
    // If the last call didn't ask for a run, its boost may be unspent, and a small move after it
    // must not lower it.
    update.boost = update.isBoostPending ? std::max(boost, update.boost) : boost;
    update.isBoostPending = !runNow;
    update.viewer = viewer;
    // Detail depends on the nearest half cell, so a rescan is due at each crossing. The edge of a
    // whole cell is also that of a half one, so the active rectangle needs checking only in here.
    if (halfCell != update.viewerHalfCell) {
        ++update.generation;
        update.viewerHalfCell = halfCell;
        update.isRescanWanted = true;
        if (const Coord2i cell = FindCell(terrain, viewer, MAP_CHUNK_DIST); cell != update.viewerCell) {
            update.viewerCell = cell;
            UpdateActiveRect(terrain);
        }
    }
    if (isJump)
        Run(terrain, BUDGET_ALL);  // what grows there takes its light in this frame
    else if (runNow)
        Run(terrain, 0);
}

void TrnGetModels(CTerrain& terrain, u32 visType, ModelList* models) {
    ASSERT(models);
    constexpr u32 VIS_LEVEL = 4;  // a bit for each chunk
    const std::span<const u32> rows = MapVisGetLevel(visType, VIS_LEVEL);
    const Coord2i origin = MapVisFindOrigin(terrain.rect, terrain.update.viewer);
    ForChunks(terrain, terrain.update.active, [&](std::unique_ptr<CTrnChunk>& chunk, Coord2u coord) {
        const i32 x = static_cast<i32>(coord.x) - origin.x, y = static_cast<i32>(coord.y) - origin.y;
        // A row holds one bit for each column counted from the origin: column 20 with an origin of
        // 8 is bit 12. The active rectangle must lie within the window of these rows, as neither
        // index is checked.
        if (!(rows[static_cast<u32>(y)] >> x & 1) || !chunk || !chunk->IsBuilt()) return;
        TrnUpdateOutline(terrain, *chunk);
        for (const HGrModel model : {chunk->model, chunk->outline})
            if (model) models->Add(model);
    });
}
