/*
 * Cuts a line into pieces, one for each displayed triangle it crosses, and joins them into a list
 * of points. TrnQueryLineVertices clips the line to the terrain and walks its chunks; CProfile
 * gathers the pieces in the order of the mesh, so they must be sorted along the line before use.
 * Positions on the line are fractions of its whole length throughout.
 */
#include "Map/Terrain/TrnQuery.h"

// The ground's profile, as it is displayed, along a line.

namespace {

struct Piece {  // of the line, over one triangle
    f32 from, to;
    f32 z0, z1;
};

class CProfile {
public:
    CProfile(Coord2f start, Coord2f along) : m_start(start), m_along(along) {}

    void CrossChunk(const CTerrain& terrain, const CTrnChunk& chunk, f32 from, f32 to) {
        // Points are taken relative to the start of the line, so the line runs through the origin
        // and position t is simply m_along * t.
        const TrnChunkPoints points(terrain, chunk, m_start);
        for (const u16 leaf : chunk.mesh.Leaves()) {
            const TrnBox& b = g_trnBoxes[leaf];
            // The lower left corner in the world, as grid rows run downwards. The box then reaches
            // from there by size along both axes.
            const Coord3f corner = points.Get({b.x, b.y + b.size});
            const f32 size = XY_DIST * b.size;
            f32 t0 = from, t1 = to;
            if (!TrnClipLine(-corner.x, m_along.x, size, &t0, &t1) ||
                !TrnClipLine(-corner.y, m_along.y, size, &t0, &t1))
                continue;
            chunk.mesh.ForTriangles(
                leaf, [](const TrnTriangle&) { return true; },
                [&](const TrnTriangle& t) {
                    CrossTriangle(points.Get(t.apex), points.Get(t.h0), points.Get(t.h1), t0, t1);
                });
        }
    }

    std::vector<Piece> m_pieces;

private:
    void CrossTriangle(const Coord3f& a, const Coord3f& b, const Coord3f& c, f32 from, f32 to) {
        for (const auto& [p, q] : {std::pair(&a, &b), std::pair(&b, &c), std::pair(&c, &a)}) {  // clockwise
            const Coord2f edge = {q->x - p->x, q->y - p->y};
            // The line at t is outside this side if outside + t * change > 0. With -2 and 4 it
            // leaves at t = 0.5, so to comes down to that; a negative change raises from instead.
            const f32 outside = MathCross(edge, Coord2f{-p->x, -p->y}), change = MathCross(edge, m_along);
            if (change == 0) {
                if (outside > 0) return;
            } else if (change > 0) {
                to = std::min(to, -outside / change);
            } else {
                from = std::max(from, -outside / change);
            }
        }
        // A line that misses the triangle or only touches a corner leaves nothing.
        if (from >= to) return;
        // Normal of the triangle's plane, solved for z in heightAt. Its direction does not matter,
        // since the sign cancels in the division.
        const Coord3f up = MathCross(c - b, a - b);
        const auto heightAt = [&](f32 t) {
            return a.z - (up.x * (m_along.x * t - a.x) + up.y * (m_along.y * t - a.y)) / up.z;
        };
        m_pieces.push_back({from, to, heightAt(from), heightAt(to)});
    }

    const Coord2f m_start, m_along;
};

bool IsNear(const Coord3f& a, const Coord3f& b) {
    constexpr f32 NEAR = 0.1f;
    return std::abs(a.x - b.x) <= NEAR && std::abs(a.y - b.y) <= NEAR && std::abs(a.z - b.z) <= NEAR;
}

}  // namespace

bool TrnQueryLineVertices(CTerrain& terrain, Coord2f from, Coord2f to, TArray<Coord3f>* out) {
    const Rect4f& rect = terrain.rect;
    const Coord2f along = to - from, start = {from.x - rect.left, rect.top - from.y}, down = {along.x, -along.y};
    std::vector<Coord3f> points;
    f32 t0 = 0, t1 = 1;
    if (std::isfinite(MathDot(from, from)) && std::isfinite(MathDot(along, along)) &&
        TrnClipLine(start.x, down.x, rect.Width(), &t0, &t1) && TrnClipLine(start.y, down.y, rect.Height(), &t0, &t1)) {
        CProfile profile(from, along);
        constexpr f32 SCALE = 1 / MAP_CHUNK_DIST;
        TrnWalkCells(start * SCALE, down * SCALE, t0, t1, terrain.gridDims, [&](Coord2u coord, f32 begin, f32 end) {
            if (CTrnChunk* const chunk = terrain.Chunk(coord)) {
                TrnWaitChunk(terrain, *chunk, 3);
                profile.CrossChunk(terrain, *chunk, begin, end);
            }
            // Never stops early: every chunk along the line is wanted.
            return false;
        });
        std::ranges::sort(profile.m_pieces, {}, &Piece::from);
        const auto add = [&](f32 t, f32 z) { points.push_back({from.x + along.x * t, from.y + along.y * t, z}); };
        f32 z;
        TrnQueryAltitudeLod(terrain, {from.x + along.x * t0, from.y + along.y * t0, 0}, &z);
        add(t0, z);
        for (const Piece& piece : profile.m_pieces) {
            // After the first piece only the ends are added, since a piece starts where the one
            // before it ended.
            if (points.size() == 1) add(piece.from, piece.z0);
            add(piece.to, piece.z1);
        }
    }
    // Of points within 0.1 of each other on all axes the later one stays, so the end of the line
    // is kept.
    for (std::size_t i = 0; i < points.size(); ++i)
        if (points.size() <= 2 || i + 1 == points.size() || !IsNear(points[i], points[i + 1])) out->Add(points[i]);
    // The count includes what *out held before the call. Too few points are replaced by a flat
    // line at height 0, so the caller gets at least two.
    if (out->Count() < 2) {
        out->Truncate(0);
        out->Add({from.x, from.y, 0});
        out->Add({to.x, to.y, 0});
    }
    return !points.empty();
}
