#pragma once
#include <unordered_map>
#include <vector>

#include "Map/Sight/StApi.h"

// Solids are made of planes in the space of their model. Each placement of a model has the way back into that space,
// and a tree over the map tells which placements a line may touch. The three lists are kept as they are stored, in
// words; what refers to them was checked when they were loaded.

constexpr u32 SIGHT_MAGIC = 0x53474854, SIGHT_VERSION = 2;
enum ESightChunk : u32 { SIGHT_CHUNK_TREE = 0, SIGHT_CHUNK_PLACEMENTS = 1, SIGHT_CHUNK_MODELS = 2 };
constexpr u32 SIGHT_MAX_DEPTH = 32;  // of the tree

enum ESolidFlag : u32 {
    SOLID_IN_STATE_1 = 0x1,  // blocks only while its placement has this state
    SOLID_IN_STATE_2 = 0x2,
    SOLID_KINDS = 0xC,  // a question names those that it means
    SOLID_KIND_DEFAULT = 0x8,
};

struct StPlacement {
    u32 model;        // offset in bytes
    Coord4f rows[3];  // from the world into the model's space
    u32 key;          // by which the game changes its state, or 0xFFFFFFFF
};
static_assert(sizeof(StPlacement) == 56);

// Words of the lists:
//   model: count of solids, and the offset of each; solid: flags, count of planes, and four numbers for each
//   node: offsets of the low and the high child, or 0; where it splits, first by x, then by y and so on; count of
//   placements, and their numbers
struct CSight {
    TArray<u32> tree, models;
    TArray<StPlacement> placements;

    std::unordered_map<u32, u32> placementsByKey;
    std::vector<u32> states;  // of the placements
    std::vector<u32> stamps;  // the question that met it last
    u32 stamp = 0;
};

// How far a line gets until it enters a solid, or 1. Only one with a radius is blocked where it begins.
f32 StHitSolid(const Coord3f& from, const Coord3f& to, std::span<const Coord4f> planes, f32 radius);
