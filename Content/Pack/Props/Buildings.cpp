/*
 * Builds a house, a mill, a ruined tower, a bridge and a landing out of boxes, beams and tubes.
 * Each builder seeds a CProp of its own, adds the visible parts, then tells where one can't walk
 * or, for bridge and landing, where one can, and stores the prop last. House and mill share
 * AddHouse for walls, roof, door and windows. Nothing ties the visible parts to the blocks and
 * decks, so a change of one needs a look at the other. Up is positive z here.
 */
#include "Pack/Props/Prop.h"

namespace {

constexpr f32 CAMERA_ROOM = 31;  // nearer, one's camera would see beams, window frames and stones from inside

// Width runs along x and depth along y, both as full sizes. The roof is the height of the ridge
// and has to be above the wall.
struct House {
    f32 width, depth, wall, roof;  // heights above the ground
    bool isStone = false;
};

// Timbers around plastered walls on a base of stones, and a roof that hangs over. The door looks to the front.
void AddHouse(CProp* prop, const House& house) {
    const f32 x = house.width / 2, y = house.depth / 2, wall = house.wall, base = 18;
    // Reaches from 40 below the ground up to 18, so the house has no gap beneath it on uneven
    // ground.
    prop->Box(PROP_MASONRY, {.middle = {0, 0, base / 2 - 20}}, {house.width + 10, house.depth + 10, base + 40}, 3);
    prop->Box(house.isStone ? PROP_MASONRY : PROP_PLASTER, {.middle = {0, 0, (wall + base) / 2}},
              {house.width, house.depth, wall - base}, 2);
    const auto beam = [prop](const Coord3f& from, const Coord3f& to, f32 size = 9) {
        prop->Beam(PROP_WOOD, from, to, size, size);
    };
    if (!house.isStone) {
        for (const f32 side : {-1.0f, 1.0f}) {
            for (u32 i = 0; i < 5; ++i) {
                const f32 at = std::lerp(-x, x, static_cast<f32>(i) / 4);
                // The middle post at the front is left out, as the door is there.
                if (side < 0 || i != 2) beam({at, side * y, base - 4}, {at, side * y, wall});
            }
            // Here side means left or right, while above it meant back or front; one loop serves
            // both.
            beam({side * x, 0, base - 4}, {side * x, 0, wall});
            beam({side * x, -y, (wall + base) * 0.5f}, {side * x, y, (wall + base) * 0.5f}, 7);
            beam({side * x, side * y, base + 4}, {side * x, 0, (wall + base) * 0.5f}, 7);
            beam({-x - 5, side * y, base + 2}, {x + 5, side * y, base + 2}, 10);
        }
    }
    for (const f32 side : {-1.0f, 1.0f}) {
        beam({-x - 14, side * y, wall}, {x + 14, side * y, wall}, 11);
        beam({side * x, -y, wall}, {side * x, y, wall}, 11);
    }

    // The roof's ridge runs from left to right; the gables below it are boards that grow shorter.
    const f32 rise = house.roof - wall, over = 26;
    constexpr u32 BOARDS = 7;
    for (u32 i = 0; i < BOARDS; ++i) {
        // A board is as long as the gable is wide at half the board's height. In PackHouse, half
        // goes from about 79 for the lowest down to 6 for the highest.
        const f32 part = (static_cast<f32>(i) + 0.5f) / BOARDS, half = y * (1 - part);
        for (const f32 side : {-1.0f, 1.0f})
            prop->Box(PROP_WOOD, {.middle = {side * (x - 4), 0, wall + rise * part}},
                      {8, 2 * half + 6, rise / BOARDS + 1}, 1.2f);
    }
    // From the ridge to the wall, plus 26 that hang over. For PackHouse the rise is 104 and y is
    // 85, so the slope is about 51 degrees and the length 134 + 26 = 160.
    const f32 slope = std::atan2(rise, y), length = std::sqrt(rise * rise + y * y) + over;
    for (const f32 side : {-1.0f, 1.0f}) {
        const Coord3f along{0, side * std::cos(slope), -std::sin(slope)};  // down from the ridge
        // Right changes its sign with the side, so that the front, made from up and right, points
        // outwards and up on both halves of the roof.
        PropPlace slab = {.middle = Coord3f{0, 0, house.roof + 5} + along * (length / 2), .right = {side, 0, 0}};
        slab.up = -along;
        slab.front = MathCross(slab.up, slab.right);
        prop->Box(PROP_SHINGLES, slab, {house.width + 2 * over, 9, length}, 3);
        for (const f32 end : {-1.0f, 1.0f}) {  // boards along the gable
            const f32 at = end * (x + over + 1);
            prop->Beam(PROP_WOOD, {at, 0, house.roof + 4}, Coord3f{at, 0, house.roof + 4} + along * length, 13, 5);
        }
    }
    prop->Beam(PROP_WOOD, {-x - over, 0, house.roof + 10}, {x + over, 0, house.roof + 10}, 10, 10);
    constexpr f32 CLEARANCE = 50, BOARD = 8;  // over the ridge one sees all of who stands behind
    // From below the eaves to above the ridge: in PackHouse from about 94 to 276, and 107 to the
    // front and back.
    prop->Gable({x + over + 4, length * std::cos(slope) + 6}, house.roof - length * std::sin(slope) - BOARD,
                house.roof + CLEARANCE);

    // A door, 90 high, and windows that glow a little.
    prop->Box(PROP_WOOD, {.middle = {0, y + 1, base - 6 + 46}}, {46, 6, 92}, 1.5f);
    for (const f32 side : {-1.0f, 1.0f})
        prop->Beam(PROP_WOOD, {side * 27, y + 2, base - 6}, {side * 27, y + 2, base + 90}, 8, 9);
    prop->Beam(PROP_WOOD, {-33, y + 2, base + 91}, {33, y + 2, base + 91}, 9, 10);
    prop->Box(PROP_IRON, {.middle = {16, y + 5, base + 40}}, {4, 4, 7}, 1);
    prop->Box(PROP_MASONRY, {.middle = {0, y + 18, base - 12}}, {64, 32, 12}, 3);  // the step
    // Two windows each at the front and at the back. Side moves the sill and frame outwards on
    // both walls.
    for (const f32 at : {-x * 0.62f, x * 0.62f}) {
        for (const f32 side : {-1.0f, 1.0f}) {
            const f32 front = side * (y + 1), sill = base + 46;
            prop->Box(PROP_GLOW, {.middle = {at, front, sill + 17}}, {28, 3, 32}, 1);
            prop->Box(PROP_WOOD, {.middle = {at, front + side * 2, sill}}, {38, 9, 6}, 1.2f);
            prop->Box(PROP_WOOD, {.middle = {at, front + side, sill + 35}}, {38, 7, 5}, 1.2f);
            for (const f32 bar : {-16.0f, 0.0f, 16.0f})
                prop->Box(PROP_WOOD, {.middle = {at + bar, front + side, sill + 17}}, {bar == 0 ? 3.0f : 5.0f, 6, 34},
                          1);
        }
    }
    // As wide as the stone base, which stands out 5 from the walls.
    prop->Block({-x - 5, -y - 5}, {x + 5, y + 5}, wall, 0, CAMERA_ROOM);
}

void PackHouse() {
    CProp house;
    // Has to be set before the first shape, so that the same numbers are drawn each time.
    house.random = CRandom(500);
    AddHouse(&house, {240, 170, 122, 226});
    // Starts at 135, below the roof, which is about 184 high at this place, so no gap shows where
    // it comes out.
    house.Box(PROP_MASONRY, {.middle = {74, -34, 200}}, {34, 30, 130}, 3);  // the chimney
    house.Box(PROP_MASONRY, {.middle = {74, -34, 266}}, {42, 38, 10}, 3);
    house.Store(FILE_PROPS + PROP_HOUSE, 186, 275);
}

void PackMill() {
    CProp mill;
    mill.random = CRandom(510);
    AddHouse(&mill, {200, 190, 150, 270, true});
    // The wheel turns in the brook at the left side.
    const f32 x = -128, height = 66, radius = 74;
    constexpr u32 SPOKES = 12;
    mill.Beam(PROP_WOOD, {-90, 0, height}, {-158, 0, height}, 12, 12);
    for (u32 i = 0; i < SPOKES; ++i) {
        const f32 turn = static_cast<f32>(i) / SPOKES * 2 * MATH_PI,
                  next = static_cast<f32>(i + 1) / SPOKES * 2 * MATH_PI;
        // A point on the wheel, which stands in the plane of y and z; at is its place along the
        // axle.
        const auto rim = [&](f32 angle, f32 at, f32 size) {
            return Coord3f{at, std::cos(angle) * size, height + std::sin(angle) * size};
        };
        for (const f32 side : {-15.0f, 15.0f}) {
            mill.Beam(PROP_WOOD, rim(turn, x + side, radius), rim(next, x + side, radius), 10, 4);
            // Only odd steps have a spoke, which gives six in each of the two rims, while all
            // twelve have a paddle.
            if (i % 2) mill.Beam(PROP_WOOD, rim(turn, x + side, 4), rim(turn, x + side, radius), 5, 5);
        }
        mill.Beam(PROP_WOOD, rim(turn, x - 17, radius + 4), rim(turn, x + 17, radius + 4), 16, 3);
    }
    // Keeps one out of the wheel. It ends where the wall begins, so it overlaps the block of the
    // house, and JoinBlocks comes after both.
    mill.Block({-158, -80}, {-100, 80}, 120);
    mill.JoinBlocks();
    mill.Store(FILE_PROPS + PROP_MILL, 200, 290);
}

// What is left of a round tower: courses of stones, of which the upper ones have fallen.
void PackTower() {
    CProp tower;
    tower.random = CRandom(520);
    constexpr u32 STONES = 18, COURSES = 13;
    constexpr f32 RADIUS = 118, HEIGHT = 29;
    for (u32 course = 0; course < COURSES; ++course)
        for (u32 i = 0; i < STONES; ++i) {
            // Odd courses are moved by half a stone, so that joints don't lie above each other.
            const f32 turn = (static_cast<f32>(i) + 0.5f * static_cast<f32>(course % 2)) / STONES * 2 * MATH_PI;
            // The highest course still standing at this angle. It is largest at 0.7 and smallest
            // on the opposite side, where 4.2 still leaves courses 0 to 4.
            const f32 left = 4.2f + 7.5f * std::pow(0.5f + 0.5f * std::cos(turn - 0.7f), 1.2f) +
                             1.5f * Noise(turn * 2.2f, 0.5f, 521);
            // The door is 4 courses high. Even courses lose the stones at 80 and 100 degrees, odd
            // ones just the one at 90.
            const bool isDoor = course < 4 && std::fabs(turn - MATH_PI / 2) < 0.3f;
            if (static_cast<f32>(course) > left || isDoor) continue;
            // Drawn only for stones that stand, so another outline of the ruin also changes where
            // the fallen stones lie.
            const f32 out = RADIUS + tower.Within(-2, 2);
            tower.Box(
                PROP_MASONRY,
                PropTurned({std::cos(turn) * out, std::sin(turn) * out, (static_cast<f32>(course) + 0.4f) * HEIGHT},
                           turn + MATH_PI / 2),
                {2 * MATH_PI * RADIUS / STONES + 2, 34, HEIGHT + 0.5f}, 1.5f);
        }
    constexpr f32 OUTSIDE = RADIUS + 21;
    for (u32 i = 0; i < 14; ++i) {  // and where they lie now
        const f32 turn = tower.Within(2.2f, 5.6f), out = tower.Within(60, 230), width = tower.Within(28, 42);
        const f32 lean = tower.Within(-0.4f, 0.4f), side = tower.Within(0, 3), height = tower.Within(2, 9);
        const Coord2f at{std::cos(turn) * out, std::sin(turn) * out}, right{std::cos(side), std::sin(side)};
        tower.Box(PROP_MASONRY, PropTurned({at.x, at.y, height}, side, lean), {width, 30, 27}, 5);
        // The block is turned by side, so its middle has to be given along the stone's own axes.
        // With side a quarter turn and the stone at (200, 0), that is (0, -200), which the turn
        // brings back to (200, 0).
        const Coord2f middle{MathDot(right, at), MathCross(right, at)}, half{width / 2, 15};
        // Stones closer in need no block, as the round one below covers them.
        if (out > OUTSIDE) tower.Block(middle - half, middle + half, height + 13, side);
    }
    // Some fill the door, which is too narrow to walk through.
    tower.Box(PROP_MASONRY, PropTurned({-19, 116, 12}, 0.1f), {39, 32, 28}, 4);
    tower.Box(PROP_MASONRY, PropTurned({20, 121, 11}, -0.14f), {38, 31, 28}, 4);
    tower.Box(PROP_MASONRY, PropTurned({2, 115, 38}, 0.2f, 0.12f), {40, 30, 27}, 4);
    tower.Box(PROP_MASONRY, PropTurned({-12, 150, 7}, 0.7f, 0.3f), {36, 29, 27}, 5);
    // Covers the inside as well, so the tower is solid for whoever walks there.
    tower.BlockRound({OUTSIDE, OUTSIDE}, 200, CAMERA_ROOM);
    tower.JoinBlocks();
    tower.Store(FILE_PROPS + PROP_TOWER, 248, 380);
}

// An arch of boards over the brook.
void PackBridge() {
    CProp bridge;
    bridge.random = CRandom(530);
    constexpr f32 LENGTH = 560, WIDTH = 150;
    // The curve is 27 high in the middle and 3 below the ground at both ends, so one steps onto
    // the boards without an edge.
    const auto getHeight = [](f32 y) { return 30 * std::cos(y / LENGTH * MATH_PI) - 3; };
    constexpr u32 BOARDS = 36;
    std::vector<f32> deck;
    for (u32 i = 0; i < BOARDS; ++i) {
        const f32 y = std::lerp(-LENGTH / 2, LENGTH / 2, (static_cast<f32>(i) + 0.5f) / BOARDS);
        const f32 slope = std::atan2(getHeight(y + 1) - getHeight(y - 1), 2.0f);
        // A board's middle is 3 above the curve and it is 5 thick, so its top is at 5.5. Deck gets
        // one height for each board, in order along y.
        deck.push_back(getHeight(y) + 5.5f);
        bridge.Box(PROP_WOOD,
                   PropTurned({bridge.Within(-2, 2), y, getHeight(y) + 3}, bridge.Within(-0.02f, 0.02f), -slope),
                   {WIDTH + 12, LENGTH / BOARDS - 1.5f, 5}, 1.2f);
    }
    constexpr u32 POSTS = 8;
    for (const f32 side : {-WIDTH / 2, WIDTH / 2})
        for (u32 i = 0; i < POSTS; ++i) {
            const f32 y = std::lerp(-LENGTH / 2 + 8, LENGTH / 2 - 8, static_cast<f32>(i) / (POSTS - 1));
            bridge.Beam(PROP_WOOD, {side, y, -150}, {side, y, getHeight(y) + 48}, 9, 9);
            // The last post has no next one for the rails to reach.
            if (i + 1 == POSTS) continue;
            const f32 next = y + (LENGTH - 16) / (POSTS - 1);
            for (const f32 rail : {24.0f, 44.0f})
                bridge.Beam(PROP_WOOD, {side, y, getHeight(y) + rail}, {side, next, getHeight(next) + rail}, 5, 7);
            bridge.Beam(PROP_WOOD, {side, y, getHeight(y) - 6}, {side, next, getHeight(next) - 6}, 9, 14);
        }
    // Narrower than the boards, so one stays 15 away from the posts on each side.
    bridge.Deck(-LENGTH / 2, LENGTH / 2, WIDTH - 30, deck, true);
    bridge.Store(FILE_PROPS + PROP_BRIDGE, 295, 80);
}

void PackLanding() {
    CProp landing;
    landing.random = CRandom(540);
    constexpr u32 BOARDS = 30;
    constexpr f32 LENGTH = 420, WIDTH = 130;
    for (u32 i = 0; i < BOARDS; ++i) {
        // Boards start at y = 0 and go one way only, 14 apart with gaps of 1.6.
        const f32 y = (static_cast<f32>(i) + 0.5f) * LENGTH / BOARDS;
        landing.Box(
            PROP_WOOD,
            PropTurned({landing.Within(-4, 4), y, 16 + landing.Within(-0.6f, 0.6f)}, landing.Within(-0.03f, 0.03f)),
            {WIDTH + 14, LENGTH / BOARDS - 1.6f, 5}, 1.2f);
    }
    for (const f32 side : {-WIDTH / 2, WIDTH / 2}) {
        landing.Beam(PROP_WOOD, {side * 0.8f, 0, 9}, {side * 0.8f, LENGTH, 9}, 9, 10);
        for (u32 i = 0; i < 5; ++i) {
            const f32 y = 20 + static_cast<f32>(i) * (LENGTH - 30) / 4;
            // Piles reach 150 down; every other one ends low, close above the boards. The last
            // ring, almost a point, closes the top.
            landing.Tube(PROP_BARK,
                         {{{side, y, -150}, 8},
                          {{side, y, 0}, 7.5f},
                          {{side, y, i % 2 ? 24.0f : 42.0f}, 6.5f},
                          {{side, y, i % 2 ? 25.0f : 43.0f}, 0.5f}},
                         8);
        }
    }
    // The boards' middle at 16 plus half of their 5; two equal heights make it level.
    constexpr f32 DECK[] = {18.5f, 18.5f};
    landing.Deck(0, LENGTH - 16, WIDTH - 20, DECK, false);
    landing.Store(FILE_PROPS + PROP_LANDING, 430, 50);
}

}  // namespace

void PackBuildings() {
    // A new building has to be added to this list, or it isn't packed.
    for (void (*pack)() : {PackHouse, PackMill, PackTower, PackBridge, PackLanding})
        PackAddJob(pack);
}
