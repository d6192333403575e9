/*
 * Decides the detail of the land chunk by chunk and keeps neighbouring meshes joined.
 * TrnChunkLevel sets the level and the near flag from the viewer's distance; TrnPredecimate reads
 * that flag, chooses the boxes to split and lists the chunk if they changed. TrnTriangulate builds
 * the mesh and queues the chunk for an exchange, in which TrnApplySplits gives each side the
 * border points that only the other has. Whatever gains points is queued again, as they may spread
 * further.
 */
#include <algorithm>

#include "Map/Terrain/TrnInternal.h"

// Chooses how fine each chunk is drawn, from its distance and from how rough its ground is.

ETrnLevelChange TrnChunkLevel(CTerrain& terrain, CTrnChunk& chunk) {
    const Coord3f& viewer = terrain.update.viewer;
    // How far a value lies outside the chunk along one axis, 0 within it. The larger of the two
    // axes counts, so the rings around the viewer are square, and height plays no part.
    const auto outside = [](f32 value, f32 low) {
        return std::max({low - value, value - (low + MAP_CHUNK_DIST), 0.0f});
    };
    const f32 distance =
        std::max(outside(viewer.x, chunk.origin.x), outside(viewer.y, chunk.origin.y - MAP_CHUNK_DIST)) *
        g_trnPrefs.lodScale;
    const bool isDetailPossible = terrain.tex.quality >= 2;
    const f32 nearDistance = isDetailPossible ? 3071.69287f : 1535.69287f;
    const u32 oldLevel = chunk.level;
    // Counted in chunk widths beyond the near distance: one and a half widths give level 2, three
    // or more give level 3.
    const f32 chunks = std::min(std::max(distance - nearDistance, 0.0f) / MAP_CHUNK_DIST, 3.0f);
    chunk.level = distance > 0 ? MathCeilToUnsigned(chunks) : 0;

    // Read before the flags are rewritten below, or crossing the near border would go unnoticed.
    const bool wasNear = chunk.Has(CHUNK_FLAG_NEAR), isNear = !chunk.level;
    if (isNear && isDetailPossible) {
        // Only on the way into detail, so a chunk that stays near doesn't become pending again
        // each time.
        if (!chunk.Has(CHUNK_FLAG_DETAILED)) chunk.flags |= CHUNK_FLAG_DETAIL_PENDING;
        chunk.flags |= CHUNK_FLAG_NEAR | CHUNK_FLAG_DETAILED;
    } else {
        chunk.flags &= ~(CHUNK_FLAG_NEAR | CHUNK_FLAG_DETAILED | CHUNK_FLAG_DETAIL_PENDING);
        if (isNear) chunk.flags |= CHUNK_FLAG_NEAR;
    }
    if (isDetailPossible && isNear != wasNear) return TRN_LEVEL_REBUILD;
    return chunk.level != oldLevel && !(isDetailPossible && isNear) ? TRN_LEVEL_CHANGED : TRN_LEVEL_SAME;
}

// ---- Boxes ----

namespace {

class CBoxChooser {
public:
    CBoxChooser(const CTrnChunk& chunk, const Coord3f& viewer) : m_errors(chunk.boxErrors) {
        for (u32 i = 0; i < 4; ++i) {
            const Coord3f corner = {chunk.origin.x + (i % 2 ? MAP_CHUNK_DIST : 0),
                                    chunk.origin.y - (i / 2 ? MAP_CHUNK_DIST : 0), chunk.cornerHeights[i]};
            const Coord3f offset = corner - viewer;
            const f32 distanceSq = MathDot(offset, offset);
            // The fourth power hardly counts nearby but takes over far away: at a distance of
            // 10000 it adds 1000, and with a lodScale of 1 the corner gets 11000 / 5000 = 2.2.
            m_corners[i] =
                (MathSqrt(distanceSq) + 1e-13f * distanceSq * distanceSq) * MathRecip(5000 * g_trnPrefs.lodScale);
        }
    }

    void Choose(u32 box, TrnBoxSet* out) const {
        const u32 size = g_trnBoxes[box].size;
        ASSERT(size >= 2);
        const u32 wanted = GetWantedSize(box);
        // Very rough ground, with an error above 40, is split even where the distance would allow
        // the whole box.
        if (wanted == size && m_errors[box] <= 40) return;
        out->Split(box);
        // The boxes form a tree with four children each, box 0 having 1 to 4. A box of size 2
        // splits into single tiles, which have no errors to look up, so it ends here.
        for (u32 child = 4 * box + 1; size > 2 && child <= 4 * box + 4; ++child)
            Choose(child, out);
    }

private:
    // From the distance alone, then larger as long as that makes little difference.
    u32 GetWantedSize(u32 box) const {
        const TrnBox& b = g_trnBoxes[box];
        const f32 u = b.x / f32{MAP_CHUNK_TILES}, v = b.y / f32{MAP_CHUNK_TILES};
        // Blends the four corner values at the box's own position in the chunk.
        const f32 top = m_corners[0] + u * (m_corners[1] - m_corners[0]);
        const f32 bottom = m_corners[2] + u * (m_corners[3] - m_corners[2]);
        const f32 factor = std::min((top + (bottom - top) * v) * 0.666666687f, f32{MAP_CHUNK_TILES});
        // The largest power of two in an odd number, so never 0: a factor of 5.3 gives 11 and a
        // size of 8, one below 1 gives single tiles.
        u32 wanted = 1u << MathHighBitPos(2 * MathFloorToUnsigned(factor) + 1);
        // Cut to the box's size, since Choose tests for equality.
        if (wanted >= b.size) return b.size;
        u32 first = box;  // of the four boxes of that size in its upper left corner
        for (u32 size = b.size; size > wanted; size /= 2)
            first = 4 * first + 1;
        // Each round tries the next larger size. It stops when the parent's error exceeds that of
        // one of its four children by more than 6; single tiles count as 0.
        for (; wanted < b.size; wanted *= 2, first = (first - 1) / 4) {
            const i32 error = m_errors[(first - 1) / 4];
            for (u32 child = first; child < first + 4; ++child)
                if (error - (wanted > 1 ? m_errors[child] : 0) > 6) return wanted;
        }
        return wanted;
    }

    const u8 (&m_errors)[TRN_SPLIT_BOXES];
    f32 m_corners[4];  // grow with the distance
};

}  // namespace

void TrnPredecimate(CTerrain& terrain, CTrnChunk& chunk) {
    TrnBoxSet boxes;
    if (chunk.Has(CHUNK_FLAG_NEAR))
        boxes.SplitAll();
    else
        CBoxChooser(chunk, terrain.update.viewer).Choose(0, &boxes);
    // The same boxes give the same triangles, unless the ground changed or an update is forced.
    // The forced flag stays set until TrnTriangulate clears it.
    if (boxes == chunk.wantedBoxes && !chunk.Has(CHUNK_FLAG_NEW_GEOMETRY | CHUNK_FLAG_FORCE_UPDATE)) return;
    chunk.wantedBoxes = boxes;
    chunk.flags &= ~CHUNK_FLAG_NEW_GEOMETRY;
    TrnListForTriangulation(terrain, chunk);
}

// ---- Triangles ----

void TrnTriangulate(CTerrain& terrain, CTrnChunk& chunk) {
    ASSERT(chunk.Has(CHUNK_FLAG_AWAITING_TRIANGULATION));
    chunk.flags &= ~(CHUNK_FLAG_AWAITING_TRIANGULATION | CHUNK_FLAG_FORCE_UPDATE);
    chunk.mesh.Build(chunk.wantedBoxes);
    for (u32 direction = 0; direction < TRN_DIRECTIONS; ++direction) {
        // Right after Build the mesh has only the points of its own boxes, so this must happen
        // before borders are added. If the old border was 1010 and the new one is 0010, the point
        // 1000 is gone and the neighbour has to be built again without it.
        const u64 gone = std::exchange(chunk.ownBorders[direction], chunk.mesh.GetBorder(direction));
        CTrnChunk* const neighbour = chunk.neighbours[direction];
        // It has triangles only for the sake of points that are no longer there.
        if (neighbour && gone & ~chunk.ownBorders[direction]) TrnListForTriangulation(terrain, *neighbour);
    }
    // Takes the neighbour's own points, not all those in its mesh; otherwise points that came from
    // here would return and never disappear.
    for (u32 direction = 0; direction < TRN_DIRECTIONS; ++direction)
        if (const CTrnChunk* const neighbour = chunk.neighbours[direction])
            chunk.mesh.AddBorder(direction, neighbour->ownBorders[TrnOpposite(direction)]);
    terrain.update.exchange.push_back(chunk.coord);
}

void TrnApplySplits(CTerrain& terrain, CTrnChunk& chunk) {
    for (u32 direction = 0; direction < TRN_DIRECTIONS; ++direction) {
        CTrnChunk* const neighbour = chunk.neighbours[direction];
        // A forced neighbour is still to be rebuilt, and takes over this border then.
        if (!neighbour || neighbour->Has(CHUNK_FLAG_FORCE_UPDATE)) continue;
        // A point on one side only would leave a crack between the chunks. Points are only added
        // here, so the exchange comes to an end.
        const u64 here = chunk.mesh.GetBorder(direction), there = neighbour->mesh.GetBorder(TrnOpposite(direction));
        // A new point on one border may bring others on the other ones.
        if (chunk.mesh.AddBorder(direction, there & ~here)) terrain.update.exchange.push_back(chunk.coord);
        if (!neighbour->mesh.AddBorder(TrnOpposite(direction), here & ~there)) continue;
        terrain.update.exchange.push_back(neighbour->coord);
        TrnListForModeling(terrain, *neighbour);
        TrnListForInstall(terrain, *neighbour);
    }
}
