/*
 * Finds out whether a line between two points is blocked by convex solids. StLoad checks all
 * offsets and counts once, so that the questions can follow them without further checks.
 * StQueryLine walks a tree over x and y, tests the placements listed in its nodes and keeps the
 * smallest fraction found. A query marks the placements it has tested in the CSight itself, so two
 * queries must not run on the same one at once.
 */
#include "Map/Sight/StApi.h"

#include <algorithm>
#include <memory>
#include <unordered_set>

#include "Map/MsChunk.h"
#include "Map/Sight/StInternal.h"

namespace {

constexpr u32 WORD = sizeof(u32);
constexpr u32 PLANE_WORDS = sizeof(Coord4f) / WORD;

// ---- Loading ----

template <class T>
bool ReadList(CByteReader& reader, u32 tag, TArray<T>* out) {
    u32 length;
    if (!MsChunkRead(MAP_STAGE_BLOAT, reader, tag, &length)) return false;
    return length % sizeof(T) == 0 && reader.ReadArray(out, length / sizeof(T));
}

// At the offset stands the number of solids, then their offsets, counted in bytes from the start
// of the whole array. A solid is its flags, its number of planes and the planes.
bool IsModelSound(const TArray<u32>& models, u32 offset) {
    const u32 words = models.Count(), at = offset / WORD;
    if (offset % WORD || at >= words || models[at] > words - at - 1) return false;
    for (const u32 solid : models.Span().subspan(at + 1, models[at])) {
        const u32 solidAt = solid / WORD;
        if (solid % WORD || solidAt >= words || words - solidAt < 2) return false;
        // Subtracting from what is left can't overflow, as a sum could. With 20 words and a solid
        // at 10, 8 remain after its head: room for 2 planes.
        if (models[solidAt + 1] > (words - solidAt - 2) / PLANE_WORDS) return false;
    }
    return true;
}

// The nodes follow each other, and each but the first is the child of one before it.
bool IsTreeSound(const TArray<u32>& tree, u32 placementCount) {
    if (tree.IsEmpty()) return true;
    // A node is four words (low child, high child, split, count) and its placements; with 3
    // placements it takes 7 words, so the next begins at byte 28. Child offset 0 means none, as
    // the root is there.
    std::unordered_map<u32, u32> depths{{0, 0}};  // of the nodes that were named, by their offsets
    for (u32 at = 0; at < tree.Count();) {
        const auto node = depths.find(at * WORD);
        // The depth limit also bounds the recursion of WalkTree.
        if (node == depths.end() || node->second > SIGHT_MAX_DEPTH) return false;
        const u32 depth = node->second;
        depths.erase(node);
        if (tree.Count() - at < 4 || tree[at + 3] > tree.Count() - at - 4) return false;
        // Children must lie ahead and not be named already, which rules out loops and shared
        // nodes.
        for (const u32 child : tree.Span().subspan(at, 2))
            if (child && (child <= at * WORD || !depths.emplace(child, depth + 1).second)) return false;
        const std::span<const u32> listed = tree.Span().subspan(at + 4, tree[at + 3]);
        if (std::ranges::any_of(listed, [=](u32 placement) { return placement >= placementCount; })) return false;
        at += 4 + tree[at + 3];
    }
    // What is left over was named as a child, but no node begins there.
    return depths.empty();
}

// ---- Questions ----

struct Line {
    Coord3f from, to;
    u32 kinds;
    f32 radius;
    f32 fraction = 1;
};

Coord3f ToModel(const StPlacement& placement, const Coord3f& p) {
    const auto row = [&](u32 i) {
        const Coord4f& r = placement.rows[i];
        return r.x * p.x + r.y * p.y + r.z * p.z + r.w;
    };
    return {row(0), row(1), row(2)};
}

void TestPlacement(CSight& sight, u32 index, Line& line) {
    // A placement can be listed in several nodes; the stamp lets each query test it once.
    if (std::exchange(sight.stamps[index], sight.stamp) == sight.stamp) return;
    const StPlacement& placement = sight.placements[index];
    // The line goes into the model's space instead of the planes into the map's. Such a transform
    // keeps ratios along a line, so fractions of different placements can be compared.
    const Coord3f from = ToModel(placement, line.from), to = ToModel(placement, line.to);
    const u32 *words = sight.models.Data(), *model = words + placement.model / WORD, state = sight.states[index];
    for (const u32 offset : std::span(model + 1, *model)) {
        const u32 *solid = words + offset / WORD, flags = solid[0];
        if (!(flags & line.kinds)) continue;
        // In state 0, the initial one, solids tied to state 1 or 2 are both left out.
        if ((flags & SOLID_IN_STATE_1 && state != 1) || (flags & SOLID_IN_STATE_2 && state != 2)) continue;
        const std::span planes(reinterpret_cast<const Coord4f*>(solid + 2), solid[1]);
        line.fraction = std::min(line.fraction, StHitSolid(from, to, planes, line.radius));
    }
}

void WalkTree(CSight& sight, u32 offset, bool isSplitByY, Coord2f from, Coord2f to, Line& line) {
    const u32* node = sight.tree.Data() + offset / WORD;
    for (const u32 placement : std::span(node + 4, node[3]))
        TestPlacement(sight, placement, line);
    const u32 low = node[0], high = node[1];
    const f32 split = std::bit_cast<f32>(node[2]);
    // Signed distances of the ends from the split; the axes alternate from level to level,
    // beginning with x.
    const f32 a = (isSplitByY ? from.y : from.x) - split, b = (isSplitByY ? to.y : to.x) - split;
    const bool reachesLow = std::min(a, b) <= line.radius, reachesHigh = std::max(a, b) > -line.radius;
    Coord2f lowEnds[] = {from, to}, highEnds[] = {from, to};
    if (reachesLow && reachesHigh && line.radius == 0) {  // each side gets its part
        // Both sides are reached, so a and b differ and the division is valid. With a = 2 and b =
        // -6 the middle is at 2 / 8: high gets the first quarter, low the rest. With a radius both
        // sides keep the whole line.
        const Coord2f middle = from + (to - from) * (a / (a - b));
        (a > 0 ? lowEnds[0] : lowEnds[1]) = middle;
        (a > 0 ? highEnds[1] : highEnds[0]) = middle;
    }
    if (reachesLow && low) WalkTree(sight, low, !isSplitByY, lowEnds[0], lowEnds[1], line);
    if (reachesHigh && high) WalkTree(sight, high, !isSplitByY, highEnds[0], highEnds[1], line);
}

}  // namespace

// Clips the line against planes whose normals point outwards, each moved out by the radius. The
// result is the fraction where it enters the solid, or 1 for a miss.
f32 StHitSolid(const Coord3f& from, const Coord3f& to, std::span<const Coord4f> planes, f32 radius) {
    constexpr f32 NEAR = 1e-8f;
    f32 enter = -1, leave = 1;
    bool startsOutside = false, endsOutside = false;
    for (const Coord4f& plane : planes) {
        const Coord3f normal{plane.x, plane.y, plane.z};
        const f32 a = MathDot(normal, from) + plane.w - radius, b = MathDot(normal, to) + plane.w - radius;
        // Both ends outside the same plane: the line can't touch a convex solid.
        if (a > 0 && b > 0) return 1;
        startsOutside |= a > 0;
        endsOutside |= b > 0;
        if (a < 0 && b < 0) continue;
        if (a > b)
            enter = std::max(enter, (a - NEAR) / (a - b));
        else if (a < b)
            leave = std::min(leave, (a + NEAR) / (a - b));
    }
    // Starting inside blocks at once when there is a radius, but a thin line ignores the solid it
    // starts in.
    if (!startsOutside) return radius > 0 ? 0 : 1;
    if ((enter >= leave && endsOutside) || enter <= -1) return 1;
    return std::max(enter, 0.0f);
}

CSight* StCreate(const MapGuid&, const Rect4f&) {
    return new CSight;
}

CSight* StLoad(const MapGuid&, const Rect4f&, std::span<const u8> bloatData) {
    CByteReader reader(bloatData);
    if (reader.Read<u32>() != SIGHT_MAGIC || reader.Read<u32>() != SIGHT_VERSION) return nullptr;
    auto sight = std::make_unique<CSight>();
    if (!ReadList(reader, SIGHT_CHUNK_TREE, &sight->tree) ||
        !ReadList(reader, SIGHT_CHUNK_PLACEMENTS, &sight->placements) ||
        !ReadList(reader, SIGHT_CHUNK_MODELS, &sight->models) || !MsChunkRead(MAP_STAGE_BLOAT, reader, MS_CHUNK_END))
        return nullptr;

    const u32 count = sight->placements.Count();
    std::unordered_set<u32> soundModels;
    for (u32 i = 0; i < count; ++i) {
        const StPlacement& placement = sight->placements[i];
        // Placements can share a model, so each offset is checked just once.
        if (soundModels.insert(placement.model).second && !IsModelSound(sight->models, placement.model)) return nullptr;
        if (placement.key != 0xFFFFFFFF) sight->placementsByKey.emplace(placement.key, i);
    }
    if (!IsTreeSound(sight->tree, count)) return nullptr;
    sight->states.resize(count);
    sight->stamps.resize(count);
    return sight.release();
}

void StDestroy(CSight* sight) {
    delete sight;
}

bool StQueryLine(CSight& sight, const Coord3f& from, const Coord3f& to, u32 flags, f32* fraction, f32 radius) {
    *fraction = 1;
    if (sight.tree.IsEmpty()) return false;
    // No flags mean the default kinds. The mask removes other bits, which could otherwise match
    // the state flags of a solid.
    Line line = {from, to, (flags ? flags : u32{SOLID_KIND_DEFAULT}) & SOLID_KINDS, std::max(radius, 0.0f)};
    ++sight.stamp;
    WalkTree(sight, 0, false, {from.x, from.y}, {to.x, to.y}, line);
    *fraction = line.fraction;
    return line.fraction < 1;
}

void StSetPlacementState(CSight& sight, u32 key, u32 value) {
    const auto placement = sight.placementsByKey.find(key);
    // Unknown keys are ignored. A new state counts from the next query on.
    if (placement != sight.placementsByKey.end()) sight.states[placement->second] = value;
}
