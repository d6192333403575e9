/*
 * Turns shore data into chains of points and cuts from them the strips on which waves are drawn.
 * ShrReadChains checks what the later steps rely on, such as two points or more and finite
 * coordinates. ShrBuildStrip then lays pairs of vertices, one on the shore and one out where
 * GetOutward points, for the segments that begin in one rectangle. ShrGetWave stands apart and
 * maps a phase to a texture offset and an opacity.
 */
#include <cmath>

#include "Map/Environment/ShrInternal.h"
#include "Map/MapFile.h"
#include "Map/MsChunk.h"

namespace {

constexpr u32 CLOSED = 1;
constexpr f32 UNITS_PER_TEXEL = 96.0f / 112;

// Out onto the water, across the segments around a point.
Coord2f GetOutward(const ShrChain& chain, u32 point) {
    constexpr u32 FEW = 8;
    const i32 count = static_cast<i32>(chain.points.size()), at = static_cast<i32>(point);
    // The direction is smoothed over up to four segments, two on each side, and longer ones weigh
    // more. An edge of (10, 0) adds (0, 10), which is to its left. Small closed chains use only
    // the two segments that meet at the point.
    const i32 reach = chain.isClosed && chain.points.size() < FEW ? 1 : 2;
    const auto get = [&](i32 i) { return chain.points[static_cast<u32>(i + count) % chain.points.size()]; };
    Coord2f sum;
    for (i32 i = at - reach; i < at + reach; ++i) {
        if (!chain.isClosed && (i < 0 || i + 1 >= count)) continue;
        const Coord2f edge = get(i + 1) - get(i);
        sum = sum + Coord2f{-edge.y, edge.x};
    }
    return MathNormalize(sum);
}

}  // namespace

bool ShrReadChains(std::span<const u8> data, const MapNames& names, std::vector<ShrChain>* chains) {
    CByteReader reader(data);
    if (reader.Read<u32>() != SHORE_MAGIC || reader.Read<u32>() != SHORE_VERSION) return false;
    for (u32 left = reader.Read<u32>(); left; --left) {
        ShrChain chain;
        const auto stored = reader.Read<MapFileShore>();
        chain.isClosed = stored.flags & CLOSED;
        chain.height = stored.height;
        chain.alpha = stored.alpha;
        chain.frequency = stored.frequency;
        const u32 count = stored.pointCount;
        // Checked before the resize, so a damaged count can't ask for more points than the
        // remaining bytes hold.
        if (!reader.IsOk() || count < 2 || count > reader.Left() / sizeof(Coord2f)) return false;
        // Written as negations so that NaN, which fails these comparisons, is rejected too.
        if (!(chain.alpha >= 0 && chain.alpha <= 1) || !std::isfinite(chain.height) || !(chain.frequency >= 0))
            return false;
        chain.points.resize(count);
        reader.ReadTo(chain.points.data(), count * sizeof(Coord2f));
        chain.bounds = {chain.points[0].x, chain.points[0].y, chain.points[0].x, chain.points[0].y};
        for (const Coord2f point : chain.points) {
            if (!std::isfinite(point.x) || !std::isfinite(point.y)) return false;
            chain.bounds = {std::min(chain.bounds.left, point.x), std::min(chain.bounds.bottom, point.y),
                            std::max(chain.bounds.right, point.x), std::max(chain.bounds.top, point.y)};
        }
        const u32 name = reader.Read<u32>();
        if (!reader.IsOk() || name >= names.size()) return false;
        chain.texture = names[name];
        chains->push_back(std::move(chain));
    }
    return MsChunkRead(MAP_STAGE_BLOAT, reader, MS_CHUNK_END);
}

bool ShrBuildStrip(const ShrChain& chain, const Rect4f& rect, std::vector<EnvVertex>* vertices,
                   std::vector<u16>* indices) {
    const u32 pointCount = static_cast<u32>(chain.points.size());
    ASSERT(pointCount >= 2);
    // For a texture of 128 by 128 the strip is about 109.7 units wide, and the texture repeats
    // after the same distance along the shore.
    const f32 width = static_cast<f32>(chain.textureDims.y) * UNITS_PER_TEXEL;
    const f32 perUnit = 1 / (UNITS_PER_TEXEL * static_cast<f32>(chain.textureDims.x));
    constexpr GrColor CLEAR = 0x00FFFFFF;
    const GrColor shown = CLEAR | static_cast<u32>(chain.alpha * 255) << 24;
    const auto isInside = [&](Coord2f p) {
        return p.x >= rect.left && p.x < rect.right && p.y >= rect.bottom && p.y < rect.top;
    };
    const auto addPair = [&](u32 point, f32 u) {
        const Coord2f at = chain.points[point], outer = at + GetOutward(chain, point) * width;
        const bool isEnd = !chain.isClosed && (point == 0 || point == pointCount - 1);
        vertices->push_back({{outer.x, outer.y, (chain.height - 1) / 2}, CLEAR, {u, 1}});
        vertices->push_back({{at.x, at.y, chain.height - 1}, isEnd ? CLEAR : shown, {u, 0}});
    };

    f32 u = 0;
    const u32 segments = chain.isClosed ? pointCount : pointCount - 1;
    for (u32 i = 0; i < segments; ++i) {
        const u32 next = (i + 1) % pointCount;
        const Coord2f from = chain.points[i], to = chain.points[next];
        if (!isInside(from)) continue;
        constexpr u32 MAX_VERTICES = 0xFFF8;
        // Indices have 16 bits. Once full, one more pair still goes in, because the triangles of
        // the segment before may already point at it; at most 65532 vertices result.
        const bool isFull = vertices->size() >= MAX_VERTICES;
        addPair(i, u);
        if (isFull) break;  // with the end of what was begun
        u += MathLength(to - from) * perUnit;
        // The triangles also use the next pair, which isn't there yet: the following segment adds
        // it if it begins inside too, else the last line of the loop does.
        const u32 first = static_cast<u32>(vertices->size()) - 2;
        EnvAddTriangle(indices, first, first + 3, first + 1);
        EnvAddTriangle(indices, first, first + 2, first + 3);
        if (i + 1 == segments || !isInside(to)) addPair(next, u);
    }
    // Where the shore bends sharply the outer edge runs backwards.
    for (std::size_t i = 3; i < indices->size(); i += 6) {
        // This is a segment's second triangle: its outer point, the next outer point and the next
        // shore point. The cross product is negative in a regular strip. If it is positive the
        // outer vertices trade places, and neighbouring segments that share them change as well.
        EnvVertex &a = (*vertices)[(*indices)[i]], &b = (*vertices)[(*indices)[i + 1]];
        const Coord3f& c = (*vertices)[(*indices)[i + 2]].position;
        if (MathCross(c - b.position, a.position - b.position).z > 0) std::swap(a, b);
    }
    return !vertices->empty();
}

ShrWave ShrGetWave(f32 phase) {
    // Both halves meet at phase 0.5 with offset 0.0625 and opacity 0.9, so nothing jumps there.
    if (phase < 0.5f) {  // it runs up
        const f32 swell = std::pow(2 * phase, 8.0f);
        return {1.0625f * std::sin(MATH_PI * phase) - 1, 0.4f * swell + 0.5f};
    }
    const f32 back = (phase - 0.5f) * MATH_PI;
    return {1.0625f * std::cos(back / 2) - 1, 0.9f * std::cos(back)};
}
