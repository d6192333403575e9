/*
 * Builds the trees, a bush and two stones, with a job and a CProp for each. Where chance is used,
 * the job sets its own seed first, so a plant comes out the same whatever else is packed. Heights
 * are given upwards here, and the CProp turns them over for the stored model. Trunks and branches
 * are tubes, foliage is crowns or floors of twig cards, and Store comes last, as it works on the
 * finished shape.
 */
#include "Pack/Props/Prop.h"

namespace {

// The values choose the column in the picture of twigs, which CProp::Twig divides into four, so
// their order has to follow that picture.
enum ETwig : u32 { TWIG_OAK, TWIG_BIRCH, TWIG_BUSH, TWIG_PINE };

void PackOak() {
    CProp tree;
    tree.random = CRandom(400);
    tree.Tube(PROP_BARK,
              {{{0, 0, -14}, 40},
               {{1, 1, 12}, 27},
               {{3, 3, 50}, 21},
               {{8, 2, 110}, 18},
               {{8, 6, 170}, 14},
               {{2, 12, 260}, 5}},
              9);
    const Coord3f heart{4, 8, 210};
    // There is one heart for the whole tree: a branch's crown is darker on the side towards it, so
    // the crowns look like one and not like separate balls.
    tree.Crown({2, 12, 300}, 95, 0.8f, 22, 112, TWIG_OAK, heart);
    constexpr u32 BRANCHES = 6;
    for (u32 i = 0; i < BRANCHES; ++i) {
        // Branches are a sixth of a turn apart, give or take 15 degrees each, so two neighbours
        // keep at least 30 between them.
        const f32 turn = (static_cast<f32>(i) + tree.Within(-0.25f, 0.25f)) / BRANCHES * 2 * MATH_PI;
        const f32 from = tree.Within(95, 150), to = from + tree.Within(50, 105), reach = tree.Within(80, 125);
        const Coord3f end{std::cos(turn) * reach, std::sin(turn) * reach, to};
        const Coord3f begin{7, 5, from}, bend = (begin + end) * 0.5f - Coord3f{0, 0, 10};
        tree.Tube(PROP_BARK, {{begin, 9}, {bend, 6}, {end, 2}}, 5);
        tree.Crown(end + Coord3f{0, 0, 14}, tree.Within(70, 88), 0.78f, 18, 104, TWIG_OAK, heart);
    }
    tree.Block({-22, -22}, {22, 22}, 180);
    tree.model.hasImpostor = true;
    tree.Store(FILE_PROPS + PROP_OAK, 217, 390);
}

void PackBirch() {
    CProp tree;
    tree.random = CRandom(410);
    tree.Tube(PROP_BARK, {{{0, 0, -12}, 17}, {{0, 0, 14}, 11}, {{-3, 2, 110}, 9}, {{2, 4, 230}, 6}, {{6, 2, 340}, 2}},
              7);
    const Coord3f heart{0, 2, 230};
    for (u32 i = 0; i < 7; ++i) {
        const f32 part = static_cast<f32>(i) / 6, turn = static_cast<f32>(i) * 2.4f;
        // Slim at both ends: the crowns stand 18 from the middle at the bottom, about 46 near half
        // the height and 11 at the top.
        const f32 reach = 46 * std::sin(0.4f + 2.5f * part);
        const Coord3f at{std::cos(turn) * reach, std::sin(turn) * reach, 140 + 215 * part};
        tree.Crown(at, 70 - 30 * part, 1.0f, 13, 100 - 34 * part, TWIG_BIRCH, heart);
    }
    tree.Block({-11, -11}, {11, 11}, 160);
    tree.model.hasImpostor = true;
    tree.Store(FILE_PROPS + PROP_BIRCH, 119, 400);
}

void PackPine() {
    CProp tree;
    tree.random = CRandom(420);
    tree.Tube(PROP_BARK, {{{0, 0, -12}, 24}, {{0, 0, 14}, 16}, {{0, 0, 200}, 10}, {{0, 0, 410}, 2}}, 7);
    constexpr u32 FLOORS = 10;
    for (u32 floor = FLOORS; floor--;) {  // the upper ones hide a part of the others
        const f32 part = static_cast<f32>(floor) / (FLOORS - 1), height = 105 + 320 * std::pow(part, 0.85f);
        const f32 reach = std::lerp(66.0f, 3.0f, part);
        // In whole numbers: ten twigs on the lowest floor, four on the top one.
        const u32 count = 10 - floor * 2 / 3;
        for (u32 i = 0; i < count; ++i) {
            const f32 turn = (static_cast<f32>(i) + 0.5f * static_cast<f32>(floor % 2) + tree.Within(-0.2f, 0.2f)) /
                             static_cast<f32>(count) * 2 * MATH_PI;
            const Coord3f out{std::cos(turn), std::sin(turn), 0};
            const Coord3f facing = out + Coord3f{0, 0, tree.Within(0.7f, 1.1f) - 0.6f * part};
            tree.Twig(out * reach + Coord3f{0, 0, height + tree.Within(-8, 8)}, facing, 1.1f * reach + 44, TWIG_PINE,
                      facing, 0.3f + 0.5f * part + tree.Within(-0.2f, 0.2f));
        }
    }
    tree.Block({-16, -16}, {16, 16}, 200);
    tree.model.hasImpostor = true;
    tree.Store(FILE_PROPS + PROP_PINE, 126, 440);
}

void PackBush() {
    CProp bush;
    bush.random = CRandom(430);
    const Coord3f heart{0, 0, 6};
    bush.Crown({0, 0, 24}, 32, 0.8f, 12, 50, TWIG_BUSH, heart);
    bush.Crown({22, 12, 16}, 22, 0.8f, 7, 38, TWIG_BUSH, heart);
    bush.Crown({-18, 16, 15}, 22, 0.8f, 7, 38, TWIG_BUSH, heart);
    bush.Store(FILE_PROPS + PROP_BUSH, 60, 62);
}

void PackStone(u32 file, const Coord3f& size, u32 seed, bool blocks) {
    CProp stone;
    stone.Rock({}, size, seed, blocks ? 8 : 3);
    if (blocks) stone.BlockRound(Coord2f{size.x, size.y} * 0.9f, size.z * 1.2f, 0.25f * size.x + PROP_BODY);
    // Set before Store, which would otherwise derive them from the size, for the boulder about 1.2
    // and 3.6.
    stone.model.detailThresholds[0] = 3;
    stone.model.detailThresholds[1] = 9;
    constexpr f32 WEATHERED = 1.2f;  // it isn't quite as round as its size says
    stone.Store(file, WEATHERED * std::max(size.x, size.y), size.z * 1.4f);
}

}  // namespace

void PackPlants() {
    PackAddJob(PackOak);
    PackAddJob(PackBirch);
    PackAddJob(PackPine);
    PackAddJob(PackBush);
    PackAddJob([] { PackStone(FILE_PROPS + PROP_BOULDER, {95, 70, 66}, 440, true); });
    PackAddJob([] { PackStone(FILE_PROPS + PROP_STONE, {20, 16, 12}, 450, false); });
}
