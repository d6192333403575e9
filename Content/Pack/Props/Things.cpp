/*
 * Builds the smaller things of the valley, from a boat to a flag, out of simple shapes. Each
 * function fills a CProp of its own, adds the blocks and screens that stop walking and looking,
 * and ends with Store, which has to come after all the shapes. PackPropThings queues the functions
 * as separate jobs; they share no state, and those that vary their shapes set a fixed seed first,
 * so that a thing comes out alike each time.
 */
#include "Pack/Pregame/Evening.h"
#include "Pack/Props/Prop.h"

namespace {

// A rowing boat: boards that follow the curve of its hull.
void PackBoat() {
    CProp boat;
    boat.random = CRandom(600);
    constexpr u32 RIBS = 10, PLANKS = 4;
    constexpr f32 LENGTH = 150;
    const auto getHull = [](f32 along, f32 up, f32 side) {  // both from 0 to 1
        // At along = 1 the sine is taken at pi, where rounding can leave it slightly below 0;
        // without the max, pow would return NaN for the end of the hull. At along = 0 the sine is
        // 0.125 and `open` about 0.28, so that end stays blunt, almost 8 to each side at the top.
        const f32 open = std::pow(std::max(std::sin((along * 0.96f + 0.04f) * MATH_PI), 0.0f), 0.62f);
        const f32 rise = 14 * std::pow(std::fabs(2 * along - 1), 2.5f);
        return Coord3f{side * 28 * open * (0.35f + 0.65f * std::pow(up, 0.6f)), (along - 0.5f) * LENGTH,
                       -9 + up * 27 + rise * (0.3f + 0.7f * up)};
    };
    for (const f32 side : {-1.0f, 1.0f})
        for (u32 plank = 0; plank < PLANKS; ++plank)
            for (u32 rib = 0; rib < RIBS; ++rib) {
                // `to` of one rib equals `from` of the next, so the straight beams join into a
                // curve. `up` takes the values 0, 1/3, 2/3 and 1, the last being the rim, which
                // gets a lower beam.
                const f32 from = static_cast<f32>(rib) / RIBS, to = static_cast<f32>(rib + 1) / RIBS,
                          up = static_cast<f32>(plank) / (PLANKS - 1);
                boat.Beam(PROP_WOOD, getHull(from, up, side), getHull(to, up, side), 3.5f,
                          plank + 1 == PLANKS ? 8.0f : 14.0f);
            }
    for (u32 rib = 0; rib < RIBS; ++rib) {  // the floor lies above the waves
        // Taken at the middle of the rib, so that one board fits the hull's width there. With side
        // = 1, edge.x is half of that width.
        const Coord3f edge = getHull((static_cast<f32>(rib) + 0.5f) / RIBS, 0.45f, 1);
        boat.Box(PROP_WOOD, {.middle = {0, edge.y, 2}}, {2 * edge.x, LENGTH / RIBS, 3}, 1);
    }
    for (const f32 y : {-38.0f, 2.0f, 40.0f})
        boat.Box(PROP_WOOD, {.middle = {0, y, 11}}, {50 - std::fabs(y) * 0.25f, 13, 3}, 1);
    boat.Beam(PROP_WOOD, {10, -50, 13}, {-8, 56, 15}, 3.5f, 3.5f);  // an oar
    boat.Box(PROP_WOOD, {.middle = {-9, 62, 15}}, {9, 26, 2}, 0.8f);
    boat.Block({-28, -75}, {28, 75}, 20);
    boat.Store(FILE_PROPS + PROP_BOAT, 80, 40);
}

void PackFence() {  // one piece, 160 long, from left to right
    CProp fence;
    fence.random = CRandom(610);
    for (const f32 x : {-78.0f, 0.0f, 78.0f})
        fence.Beam(PROP_WOOD, {x, 0, -25}, {x + fence.Within(-2, 2), fence.Within(-2, 2), 44 + fence.Within(-3, 3)}, 8,
                   8);
    // The rails run from -84 to 4 and from -4 to 84. They overlap by 8 at the middle post and
    // stand out 4 beyond a piece of 160, so that pieces set end to end show no gap.
    for (const f32 height : {16.0f, 33.0f})
        for (const f32 x : {-84.0f, -4.0f})
            fence.Beam(PROP_WOOD, {x, 5, height + fence.Within(-3, 3)}, {x + 88, 5, height + fence.Within(-3, 3)}, 4,
                       7);
    fence.Block({-84, -6}, {84, 8}, 30);
    fence.Store(FILE_PROPS + PROP_FENCE, 90, 48);
}

void PackSignpost() {
    CProp post;
    post.Beam(PROP_WOOD, {0, 0, -20}, {0, 0, 104}, 8, 8);
    post.Box(PROP_WOOD, PropTurned({22, 5, 88}, 0.08f), {62, 4, 15}, 1.5f);
    post.Box(PROP_WOOD, PropTurned({-20, -5, 68}, -0.5f), {56, 4, 14}, 1.5f);
    post.Block({-6, -6}, {6, 6}, 90);
    post.Store(FILE_PROPS + PROP_SIGNPOST, 52, 106);
}

// Builds both lamps from the same shapes, so that one can take the place of the other without
// anything moving; only the box inside the lantern takes the material `light`.
void PackLampWith(EPropMaterial light, EProp prop) {  // it is 95 above the ground
    CProp lamp;
    lamp.Box(PROP_MASONRY, {.middle = {0, 0, 0}}, {22, 22, 22}, 3);
    lamp.Beam(PROP_WOOD, {0, 0, 5}, {0, 0, 122}, 7, 7);
    lamp.Beam(PROP_WOOD, {0, -4, 116}, {0, 26, 116}, 5, 5);
    lamp.Beam(PROP_WOOD, {0, 0, 98}, {0, 16, 115}, 4, 4);
    lamp.Beam(PROP_IRON, {0, 20, 114}, {0, 20, 107}, 1.5f, 1.5f);
    lamp.Box(PROP_IRON, {.middle = {0, 20, 106}}, {15, 15, 3}, 1);
    lamp.Box(light, {.middle = {0, 20, 95}}, {9, 9, 17}, 2);
    lamp.Box(PROP_IRON, {.middle = {0, 20, 85}}, {14, 14, 3}, 1);
    for (const f32 x : {-6.0f, 6.0f})
        for (const f32 y : {14.0f, 26.0f})
            lamp.Beam(PROP_IRON, {x, y, 85}, {x, y, 106}, 1.6f, 1.6f);
    lamp.Block({-8, -8}, {8, 8}, 100);
    lamp.Store(FILE_PROPS + prop, 34, 124);
}
void PackLamps() {
    PackLampWith(PROP_GLOW, PROP_LAMP);
    PackLampWith(PROP_SHADE, PROP_DARK_LAMP);
}

void PackFire() {
    CProp fire;
    fire.random = CRandom(620);
    constexpr u32 STONES = 11;
    for (u32 i = 0; i < STONES; ++i) {
        const f32 turn = static_cast<f32>(i) / STONES * 2 * MATH_PI, size = fire.Within(6.5f, 9);
        fire.Rock({std::cos(turn) * 29, std::sin(turn) * 29, 1}, {size, size, size * 0.8f}, 621 + 10 * i, 4);
    }
    // Logs that lean together, from 22 away at the ground to 3 away at the top. They stand 0.9
    // radians apart, so a shift of 0.2 either way never makes two of them change places.
    for (u32 i = 0; i < 7; ++i) {
        const f32 turn = static_cast<f32>(i) / 7 * 2 * MATH_PI + fire.Within(-0.2f, 0.2f);
        fire.Tube(PROP_BARK,
                  {{{std::cos(turn) * 22, std::sin(turn) * 22, 1}, 4},
                   {{std::cos(turn) * 3, std::sin(turn) * 3, fire.Within(17, 24)}, 3}},
                  6);
    }
    fire.Rock({0, 0, 3}, {17, 17, 5}, 740, 4);
    fire.Box(PROP_GLOW, PropTurned({0, 0, 8}, 0.6f), {13, 13, 6}, 3);
    // Tongues of fire move upwards and shrink.
    constexpr u32 SECOND = MODEL_TICKS_PER_SECOND;
    // The shapes above may have added textures and materials already, so the indices are taken
    // from the sizes right after each push: first the texture, then the material that names it,
    // then the cloud that names the material.
    fire.model.texturePaths.push_back(PackFileName(FILE_FLAMES));
    fire.model.materials.push_back(
        {.flags = MATERIAL_TWO_SIDED | MATERIAL_NO_DEPTH_WRITE,
         .sortKind = 8,
         .layers = {{.texture = static_cast<u32>(fire.model.texturePaths.size()) - 1, .texOp = LAYER_OP_ADD}}});
    StoredCloud flames = {};
    flames.cloud.cloudFlags = 1;
    flames.cloud.materialIndex = static_cast<u32>(fire.model.materials.size()) - 1;
    flames.cloud.scale = 42;
    // Up is negative here, unlike in the calls that build shapes. In 0.85 seconds a flame rises by
    // about 38 * 0.85 + 0.5 * 30 * 0.85 * 0.85 = 43, not counting its random speed.
    flames.cloud.acceleration = {0, 0, -30};
    flames.cloud.particleLifetime[0] = flames.cloud.particleLifetime[1] = 0.85f;
    flames.cloud.flipbookCellX = flames.cloud.flipbookCellY = 4;
    flames.cloud.flipbookCount = 16;
    // Shows 15.4 of the 16 pictures in a lifetime of 0.85 seconds, so that a flame fades out
    // before the first picture comes again. A new lifetime has to be entered here too.
    flames.cloud.flipbookFps = 15.4f / 0.85f;
    MdlFileEmitter emitter = {};
    emitter.kind = 3;
    emitter.period = 0.035f;
    emitter.shapeSize[1] = 12;
    emitter.velocity = {0, 0, -38};
    emitter.randomSpeed[1] = 6;
    emitter.particleMass[0] = emitter.particleMass[1] = 1;
    flames.emitters = {emitter};
    fire.model.clouds = {flames};
    fire.model.actionPoints = {{1, {0, 0, -12}, 0, 0}};
    MdlFileSequence burning = {};
    burning.id = 1;
    burning.end = 4 * SECOND;
    fire.model.sequences = {burning};
    fire.Block({-26, -26}, {26, 26}, 10);
    // The height leaves room for the flames; the logs end at about 24.
    fire.Store(FILE_PROPS + PROP_FIRE, 40, 60);
}

void PackWell() {
    CProp well;
    well.random = CRandom(630);
    constexpr u32 STONES = 14, COURSES = 4;
    constexpr f32 RADIUS = 38;
    for (u32 course = 0; course < COURSES; ++course)
        for (u32 i = 0; i < STONES; ++i) {
            // Odd courses turn by half a stone, so that joints do not lie above each other. Each
            // stone is turned a further quarter to lie along the ring, and is 2 longer than its
            // share of it, which closes the gaps.
            const f32 turn = (static_cast<f32>(i) + 0.5f * static_cast<f32>(course % 2)) / STONES * 2 * MATH_PI;
            well.Box(PROP_MASONRY,
                     PropTurned({std::cos(turn) * RADIUS, std::sin(turn) * RADIUS, static_cast<f32>(course) * 10 + 1},
                                turn + MATH_PI / 2),
                     {2 * MATH_PI * RADIUS / STONES + 2, well.Within(13, 15), 10.4f}, well.Within(1.5f, 2.5f));
        }
    for (const f32 side : {-1.0f, 1.0f}) {
        well.Beam(PROP_WOOD, {side * 42, 0, 0}, {side * 42, 0, 100}, 8, 8);
        const f32 slope = 0.72f;
        const Coord3f along{0, side * std::cos(slope), -std::sin(slope)};
        // `along` points down the slope, and the slab's long side follows it. Its middle is 26
        // from the ridge but half its length is 28, so the two slabs cross at the top. Flipping
        // `right` with `side` makes the cross product face outwards and up on both.
        PropPlace slab = {.middle = Coord3f{0, 0, 128} + along * 26, .right = {side, 0, 0}, .up = -along};
        slab.front = MathCross(slab.up, slab.right);
        well.Box(PROP_SHINGLES, slab, {112, 5, 56}, 1.5f);
    }
    well.Beam(PROP_WOOD, {-42, 0, 98}, {42, 0, 98}, 7, 7);
    well.Beam(PROP_WOOD, {-44, 0, 70}, {56, 0, 70}, 9, 9);
    well.Beam(PROP_CLOTH, {4, 0, 68}, {4, 0, 44}, 1.6f, 1.6f);
    well.Tube(PROP_WOOD, {{{4, 0, 32}, 7}, {{4, 0, 45}, 9}}, 10);
    well.Block({-46, -46}, {46, 46}, 38);
    well.Screen({-56, -44}, {56, 44}, 38, 128);  // also below the roof, which would cover the view from there
    well.Store(FILE_PROPS + PROP_WELL, 60, 132);
}

void PackChest() {
    CProp chest;
    chest.Box(PROP_WOOD, {.middle = {0, 0, 2}}, {40, 24, 4}, 1);
    for (const f32 side : {-1.0f, 1.0f}) {
        chest.Box(PROP_WOOD, {.middle = {0, side * 11.5f, 11}}, {42, 3, 22}, 1);
        chest.Box(PROP_WOOD, {.middle = {side * 19.5f, 0, 11}}, {3, 20, 22}, 1);
        // The bands stand out 0.8 from the wood and end 0.1 short of its top and bottom, so that
        // no two faces share a plane and flicker.
        for (const f32 x : {-15.0f, 15.0f})
            chest.Box(PROP_IRON, {.middle = {x, side * 13.2f, 11}}, {5, 1.2f, 21.8f}, 1);
    }
    // The upper back edge of the chest. The lid, its bands and the lock have to be built after
    // this call to swing with it; the walls before it stay.
    chest.Hinge({0, -13, 22});
    chest.Box(PROP_WOOD, {.middle = {0, 0, 26.6f}}, {44, 28, 9}, 4);
    for (const f32 x : {-15.0f, 15.0f})
        chest.Box(PROP_IRON, {.middle = {x, 0, 26.9f}}, {5, 29.5f, 9.4f}, 4);
    chest.Box(PROP_IRON, {.middle = {0, 14, 21}}, {8, 3, 10}, 1);
    chest.Block({-22, -14}, {22, 14}, 20);
    chest.Store(FILE_PROPS + PROP_CHEST, 27, 32);
}

void PackStall() {
    CProp stall;
    stall.random = CRandom(640);
    for (const f32 x : {-62.0f, 62.0f})
        for (const f32 y : {-32.0f, 32.0f})
            stall.Beam(PROP_WOOD, {x, y, -10}, {x, y, y > 0 ? 98.0f : 122.0f}, 6, 6);
    stall.Box(PROP_WOOD, {.middle = {0, 22, 42}}, {136, 38, 4}, 1);
    stall.Box(PROP_WOOD, {.middle = {0, 36, 20}}, {128, 3, 42}, 1);
    PropPlace roof = PropTurned({0, 4, 113}, 0, 0);
    // Tilts the roof down to the front, where the posts are shorter. `up` has to be computed again
    // from the new `front`, or the frame would no longer be at right angles.
    roof.front = MathNormalize(Coord3f{0, 1, -0.36f});
    roof.up = MathCross(roof.right, roof.front);
    stall.Box(PROP_CLOTH, roof, {152, 96, 3}, 1.4f);
    stall.Box(PROP_CLOTH, {.middle = {0, 49, 90}}, {152, 2, 15}, 0.9f);
    for (u32 i = 0; i < 4; ++i)  // goods
        stall.Box(PROP_WOOD, PropTurned({-45 + 30 * static_cast<f32>(i), 20, 50}, stall.Within(-0.2f, 0.2f)),
                  {20, 16, 12}, 1.5f);
    stall.Box(PROP_WOOD, PropTurned({-88, 6, 13}, 0.3f), {28, 28, 27}, 1.5f);
    stall.Tube(PROP_WOOD, {{{92, 0, -2}, 13}, {{92, 0, 16}, 16.5f}, {{92, 0, 34}, 13}, {{92, 0, 34.5f}, 0.5f}}, 12);
    stall.Block({-70, -38}, {70, 44}, 60);
    // The turned box reaches to about x = -105.5 and the barrel to 92 + 16.5 = 108.5, so this
    // block has to follow if either is moved.
    stall.Block({-106, -16}, {109, 26}, 34);  // with the box and the barrel beside it
    stall.JoinBlocks();
    stall.Screen({-76, -42}, {76, 50}, 84, 128);
    stall.Store(FILE_PROPS + PROP_STALL, 110, 125);
}

void PackBoard() {
    CProp board;
    board.random = CRandom(650);
    for (const f32 x : {-44.0f, 44.0f})
        board.Beam(PROP_WOOD, {x, 0, -10}, {x, 0, 104}, 7, 7);
    board.Box(PROP_WOOD, {.middle = {0, 0, 66}}, {92, 4, 54}, 1.2f);
    PropPlace roof = PropTurned({0, 3, 106}, 0);
    roof.front = MathNormalize(Coord3f{0, 1, -0.5f});
    roof.up = MathCross(roof.right, roof.front);
    board.Box(PROP_SHINGLES, roof, {112, 30, 4}, 1.2f);
    // Three columns and two rows. Even the largest notices, shifted towards each other, do not
    // overlap: columns keep 30 - 6 - 21 = 3 between them, and rows can just touch at 24 - 4 - 20 =
    // 0.
    for (u32 i = 0; i < 6; ++i)  // notices
        board.Box(PROP_PLASTER,
                  {.middle = {-30 + 30 * static_cast<f32>(i % 3) + board.Within(-3, 3), 2.5f,
                              54 + 24 * static_cast<f32>(i / 3) + board.Within(-2, 2)}},
                  {board.Within(15, 21), 0.8f, board.Within(16, 20)}, 0.3f);
    board.Block({-48, -5}, {48, 5}, 90);
    board.Store(FILE_PROPS + PROP_BOARD, 60, 110);
}

void PackThrower() {  // of stones, along y
    CProp thrower;
    for (const f32 side : {-26.0f, 26.0f}) {
        thrower.Beam(PROP_WOOD, {side, -62, 6}, {side, 62, 6}, 10, 10);
        thrower.Beam(PROP_WOOD, {side, -34, 8}, {side, 0, 84}, 7, 7);
        thrower.Beam(PROP_WOOD, {side, 34, 8}, {side, 0, 84}, 7, 7);
    }
    for (const f32 y : {-52.0f, 52.0f})
        thrower.Beam(PROP_WOOD, {-32, y, 9}, {32, y, 9}, 8, 8);
    thrower.Beam(PROP_IRON, {-32, 0, 82}, {32, 0, 82}, 5, 5);
    // The arm passes y = 0 at a height of about 82, just where the axle lies. Its high end carries
    // the weight and its low end the stone, so moving one end means moving what hangs there.
    thrower.Beam(PROP_WOOD, {0, 40, 112}, {0, -82, 20}, 7, 7);
    thrower.Box(PROP_MASONRY, {.middle = {0, 44, 96}}, {34, 26, 30}, 3);
    thrower.Rock({0, -84, 26}, {11, 11, 10}, 660, 4);
    thrower.Block({-32, -66}, {32, 66}, 70);
    thrower.Store(FILE_PROPS + PROP_THROWER, 85, 120);
}

void PackStrawMan() {  // as tall as those who hit him
    CProp man;
    man.random = CRandom(670);
    man.Beam(PROP_WOOD, {0, 0, -10}, {0, 0, 74}, 5, 5);
    man.Beam(PROP_WOOD, {-30, 0, 58}, {30, 0, 58}, 4, 4);
    man.Tube(PROP_CLOTH, {{{0, 0, 24}, 8}, {{0, 0, 30}, 13}, {{0, 0, 46}, 12}, {{0, 0, 60}, 15}, {{0, 0, 66}, 6}}, 12);
    man.Tube(PROP_CLOTH, {{{0, 0, 66}, 5}, {{0, 0, 71}, 9}, {{0, 0, 79}, 9}, {{0, 0, 84}, 4}}, 10);
    for (const f32 side : {-1.0f, 1.0f})
        man.Tube(PROP_CLOTH, {{{side * 12, 0, 58}, 6}, {{side * 27, 0, 57}, 5}, {{side * 28, 0, 57}, 1}}, 8);
    // Odd ones come out at the hem and even ones at the neck, and all point outwards and down.
    for (u32 i = 0; i < 26; ++i) {  // straw that has come out
        const f32 turn = man.Within(0, 2 * MATH_PI), height = i % 2 ? 26.0f : 66.0f;
        const Coord3f from{std::cos(turn) * 7, std::sin(turn) * 7, height};
        man.Beam(PROP_BARK, from, from + Coord3f{std::cos(turn) * 6, std::sin(turn) * 6, man.Within(-9, -3)}, 1, 1);
    }
    man.Block({-14, -14}, {14, 14}, 80);
    man.Store(FILE_PROPS + PROP_STRAW_MAN, 20, 86);
}

void PackFlag() {  // that teams fight for
    CProp flag;
    flag.Tube(PROP_WOOD, {{{0, 0, -10}, 5}, {{0, 0, 236}, 3.5f}}, 8);
    flag.Tube(PROP_IRON, {{{0, 0, 236}, 4}, {{0, 0, 242}, 5}, {{0, 0, 256}, 0.5f}}, 8);
    flag.Beam(PROP_WOOD, {-6, 0, 226}, {80, 0, 226}, 4, 4);
    // The strips are turned left and right by turns, like a folded screen. Turned by 0.22, a width
    // of 19.6 still covers 19.1 along x, just more than the step of 19, so their edges meet.
    for (u32 i = 0; i < 4; ++i) {  // the cloth is bent a little
        const f32 x = 14 + 19 * static_cast<f32>(i);
        flag.Box(PROP_BANNER, PropTurned({x, 0, 172}, i % 2 ? 0.22f : -0.22f), {19.6f, 1.6f, 104}, 0.4f);
    }
    for (u32 i = 0; i < 6; ++i) {
        const f32 turn = static_cast<f32>(i) * MATH_PI / 3;
        flag.Rock({std::cos(turn) * 14, std::sin(turn) * 14, 2}, {9, 9, 8}, 680 + i, 3);
    }
    flag.Block({-18, -18}, {18, 18}, 60);
    flag.Store(FILE_PROPS + PROP_FLAG, 90, 256);
}

}  // namespace

void PackPropThings() {
    // The functions above can be reached only from here, so a new one has to be added to this list
    // to be packed.
    for (void (*pack)() : {PackBoat, PackFence, PackSignpost, PackLamps, PackFire, PackWell, PackChest, PackStall,
                           PackBoard, PackThrower, PackStrawMan, PackFlag})
        PackAddJob(pack);
}
