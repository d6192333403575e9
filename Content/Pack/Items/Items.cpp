/*
 * Builds a small model for each item id out of rods, boxes and balls, then draws it into a picture
 * or queues it to be stored. One function per shape adds its pieces to a CThing, and s_items ties
 * each id to such a function and to the view its picture is taken from. PackItems first adds the
 * texture that the models share, then one job per id, while ThingDrawItem builds the item anew on
 * every call and draws it straight into a canvas. Up is -z, and the hafts of weapons run along y.
 */
#include "Pack/Items/Thing.h"
#include "Text/ConstItemWire.h"

// The items of the valley. A person is 72 units high.

namespace {

// The number is the exponent of the cross-section in CThing::Rod: 1 gives a diamond, 2 an ellipse,
// and higher numbers come nearer to a rectangle. At 45 degrees a section of half width 1 reaches
// 0.5 each way with 1 and 0.89 with 6.
constexpr ThingSection BLADE{1}, SQUARE{6};

// A positive z lies below the axis, so the axe's blade at z 2 to 9.4 hangs beneath its haft.
constexpr Coord3f Along(f32 y, f32 z = 0) {
    return {0, y, z};
}
constexpr Coord3f Up(f32 height) {
    return {0, 0, -height};
}

// ---- Weapons ----

void AddHilt(CThing& thing) {
    // The hilt is an item of its own in s_items as well as a part of the sword, so a change here
    // shows in both. It must not call Edge, or the hilt alone would swish like a weapon.
    thing.Rod(STUFF_DARK_LEATHER, {{Along(-3), 0.8f}, {Along(0), 0.95f}, {Along(3), 0.8f}});
    thing.Ball(STUFF_GOLD, Along(-4), 1.4f);
    thing.Rod(STUFF_GOLD, {{Along(4.4f, -5), 0.6f},
                           {Along(3.5f, -2.5f), 0.8f},
                           {Along(3.3f), 1.1f},
                           {Along(3.5f, 2.5f), 0.8f},
                           {Along(4.4f, 5), 0.6f}});
}

void Sword(CThing& thing) {
    AddHilt(thing);
    // Rings hold a middle, a half width and a half thickness. This rod runs along y, so the width
    // lies along z and the thickness along x, which turns the flat of the blade to -x, the side a
    // picture looks at. A ring without a thickness takes its width for it, so the lone 0.05 makes
    // a point.
    thing.Rod(STUFF_STEEL, {{Along(4), 1.9f, 0.6f}, {Along(26), 1.6f, 0.5f}, {Along(31), 0.05f}}, BLADE);
    // These two points go into the stored model and also decide that it gets a swing sound. Shapes
    // that never call Edge, such as the bow and the staffs, get neither.
    thing.Edge(Along(5), Along(31));
}

void Dagger(CThing& thing) {
    thing.Rod(STUFF_DARK_LEATHER, {{Along(-3), 0.7f}, {Along(3), 0.8f}});
    thing.Ball(STUFF_GOLD, Along(-3.6f), 1.1f);
    thing.Rod(STUFF_GOLD, {{Along(3.2f, -2.8f), 0.5f}, {Along(3.2f, 2.8f), 0.5f}});
    thing.Rod(STUFF_STEEL, {{Along(3.4f), 1.5f, 0.5f}, {Along(12, 0.4f), 1.2f, 0.4f}, {Along(16.5f, 1.4f), 0.05f}},
              BLADE);
    thing.Edge(Along(4), Along(16));
}

void Axe(CThing& thing) {
    thing.Rod(STUFF_WOOD, {{Along(-6), 1}, {Along(8), 0.85f}, {Along(23), 0.95f}});
    thing.Rod(STUFF_DARK_LEATHER, {{Along(-3.5f), 1.15f}, {Along(3.5f), 1.1f}});
    thing.Rod(STUFF_IRON, {{Along(18.5f, -2.8f), 1.5f, 1.1f}, {Along(18.5f, 2), 2, 1.3f}}, SQUARE);
    // This rod runs along z, so its width lies along y: the blade fans out from 1.9 to 5.4 while
    // it thins, and the last ring, 0.1 thick, is the cutting edge.
    thing.Rod(STUFF_STEEL,
              {{Along(18.5f, 2), 1.9f, 1},
               {Along(18.3f, 5), 2.8f, 0.8f},
               {Along(18, 8), 5.4f, 0.45f},
               {Along(18, 9.4f), 3.6f, 0.1f}},
              {4});
    // Follows the cutting edge, which at z 8 spans y 12.6 to 23.4.
    thing.Edge(Along(12, 4), Along(23, 8));
}

void Hammer(CThing& thing) {
    thing.Rod(STUFF_WOOD, {{Along(-10), 1.1f}, {Along(26), 1}});
    thing.Rod(STUFF_RED, {{Along(-6), 1.3f}, {Along(6), 1.3f}});
    thing.Ball(STUFF_GOLD, Along(-10.5f), 1.7f);
    thing.Rod(STUFF_IRON,
              {{Along(23, -7.5f), 3.8f}, {Along(23, -5), 3.2f}, {Along(23, 5), 3.2f}, {Along(23, 7.5f), 3.8f}}, SQUARE);
    thing.Rod(STUFF_GOLD, {{Along(23, -1.4f), 3.6f}, {Along(23, 1.4f), 3.6f}}, SQUARE);
    thing.Edge(Along(16), Along(27));
}

void Bow(CThing& thing) {
    std::vector<ThingRing> limbs;
    // Eighths are exact in binary, so part meets 1 exactly and the loop gives 17 rings with both
    // tips. A step such as 0.1 would gather rounding errors and could lose the last tip.
    for (f32 part = -1; part <= 1; part += 0.125f) {
        // The bend is 0 at the grip and deepest, -7.6, where part * 3.5 reaches pi, at about 0.9.
        // At the tips it is 3.8 * (-0.94 - 1) = -7.4, so they curl back a little.
        const f32 bend = 3.8f * (std::cos(part * 3.5f) - 1);
        limbs.push_back({Along(23 * part, bend), 1.15f - 0.6f * std::fabs(part)});
    }
    thing.Rod(STUFF_LINEN, {{limbs.front().middle, 0.2f}, {limbs.back().middle, 0.2f}});
    thing.Rod(STUFF_LEATHER, limbs);
    thing.Rod(STUFF_GREEN, {{Along(-3, -0.2f), 1.45f}, {Along(3, -0.2f), 1.45f}});
}

void Staff(CThing& thing) {
    thing.Rod(STUFF_WOOD, {{Along(-24), 0.8f}, {Along(-8, 0.4f), 1}, {Along(10, -0.4f), 1.05f}, {Along(22), 1.3f}});
    thing.Rod(STUFF_GOLD, {{Along(20), 1.5f}, {Along(22.5f), 1.9f}});
    // Two mirrored prongs. At y 29 their inner sides are 4 - 0.7 = 3.3 from the axis, which clears
    // the ball's radius of 2.9.
    for (const f32 side : {-1.0f, 1.0f})
        thing.Rod(STUFF_WOOD, {{Along(22), 1},
                               {Along(25, 3.6f * side), 0.9f},
                               {Along(29, 4 * side), 0.7f},
                               {Along(33, 1.6f * side), 0.3f}});
    thing.Ball(STUFF_LIGHT, Along(27.5f), 2.9f);
}

void LampStaff(CThing& thing) {  // its lamp hangs in a ring at the top
    thing.Rod(STUFF_WOOD, {{Along(-24), 0.85f}, {Along(0, 0.3f), 1}, {Along(22), 1}});
    thing.Rod(STUFF_DARK_LEATHER, {{Along(-3), 1.2f}, {Along(3), 1.2f}});
    thing.Rod(STUFF_IRON, {{Along(21), 0.9f}, {Along(27, -3.4f), 0.7f}, {Along(33, -2), 0.6f}, {Along(35, 1), 0.5f}});
    // The lamp hangs at z 1, where the hook ends. Its light spans y 27.1 to 31.9 and so meets both
    // the lid, which ends at 31.8, and the base, which starts at 27.2.
    thing.Rod(STUFF_IRON, {{Along(33.5f, 1), 0.6f}, {Along(32.5f, 1), 2.6f}, {Along(31.8f, 1), 2.6f}});
    thing.Ball(STUFF_LIGHT, Along(29.5f, 1), 2.4f);
    thing.Rod(STUFF_IRON, {{Along(27.2f, 1), 2.6f}, {Along(26.3f, 1), 2}});
}

void Scythe(CThing& thing) {
    thing.Rod(STUFF_WOOD, {{Along(-22), 0.9f}, {Along(-4, 0.8f), 1}, {Along(12, 0.5f), 1}, {Along(27, -0.6f), 1.1f}});
    for (const f32 grip : {-14.0f, 4.0f})
        thing.Rod(STUFF_DARK_LEATHER, {{Along(grip - 3, 0.5f), 1.2f}, {Along(grip + 3, 0.7f), 1.25f}});
    thing.Rod(STUFF_IRON, {{Along(24.5f, -0.6f), 1.5f}, {Along(27.5f, -0.6f), 1.5f}}, SQUARE);
    // The blade bends back towards the grips. Rod turns each ring to the line between its
    // neighbours, so the section follows the bend.
    thing.Rod(STUFF_STEEL,
              {{Along(26.5f), 1.8f, 0.6f},
               {Along(28, 7), 2.3f, 0.5f},
               {Along(26.5f, 14), 1.9f, 0.4f},
               {Along(22.5f, 20.5f), 1.2f, 0.3f},
               {Along(18.5f, 24), 0.05f}},
              BLADE);
    thing.Edge(Along(26, 4), Along(19, 23));
}

void Shield(CThing& thing) {  // its face looks along -x
    // This rod runs along x, the axis from which a section's thickness is otherwise measured. Rod
    // takes the cross product of the two, which is zero for parallel lines, so the side has to be
    // another axis here.
    constexpr ThingSection DISC{2, {0, 1, 0}};
    thing.Rod(STUFF_IRON, {{{-1, 0, 0}, 11.5f}, {{-2.2f, 0, 0}, 11.5f}}, DISC);
    thing.Rod(STUFF_BLUE, {{{-2, 0, 0}, 10.3f}, {{-3.2f, 0, 0}, 8}, {{-3.9f, 0, 0}, 4}}, DISC);
    thing.Ball(STUFF_GOLD, {-3.4f, 0, 0}, 3);
    for (f32 rivet = 0; rivet < 6; ++rivet)
        thing.Ball(STUFF_GOLD, {-3.1f, 7.6f * std::sin(rivet * MATH_PI / 3), 7.6f * std::cos(rivet * MATH_PI / 3)},
                   0.9f);
}

// ---- Bags ----

template <EStuff CLOTH>
void Satchel(CThing& thing, f32 width, f32 height) {
    // The extra arguments keep Satchel out of s_items, whose functions take a CThing alone, so
    // Backpack and Pack wrap it. In an upright rod the width lies along y and the thickness along
    // x.
    thing.Rod(CLOTH,
              {{Up(0), width * 0.9f, 3.4f},
               {Up(2), width, 4.2f},
               {Up(height * 0.7f), width, 4},
               {Up(height), width * 0.85f, 2.8f}},
              {4});
    // The flap is a second shell round the upper part of the bag. Its lower rim is 4.6 thick where
    // the body is about 4.1, so it stands out in front.
    thing.Rod(STUFF_DARK_LEATHER,
              {{Up(height * 0.55f), width * 0.9f, 4.6f},
               {Up(height * 0.85f), width * 1.04f, 4.2f},
               {Up(height + 0.5f), width * 0.85f, 2.9f}},
              {4});
    for (const f32 y : {-width / 2, width / 2}) {
        // The strap reaches x -4.7, just past the flap's 4.6. With less it would vanish under the
        // flap.
        thing.Box(STUFF_WOOD, {-4.3f, y, -height * 0.45f}, {0.4f, 0.7f, height * 0.25f});
        thing.Box(STUFF_GOLD, {-4.7f, y, -height * 0.45f}, {0.4f, 1.1f, 1});
    }
}

void Backpack(CThing& thing) {
    Satchel<STUFF_LEATHER>(thing, 7, 15);
    // With a radius of 2.6 the roll reaches down to height 14.9, so it sits in the top of the 15
    // high bag and does not float.
    thing.Rod(STUFF_GREEN, {{Along(-8, -17.5f), 2.6f}, {Along(8, -17.5f), 2.6f}});
}

void Pack(CThing& thing) {
    Satchel<STUFF_BLUE>(thing, 9, 13);
    thing.Rod(STUFF_DARK_LEATHER,
              {{Along(-4, -13), 0.7f}, {Along(-3, -16.5f), 0.7f}, {Along(3, -16.5f), 0.7f}, {Along(4, -13), 0.7f}});
}

template <EStuff CLOTH, u32 SIZE>
void Sack(CThing& thing) {
    constexpr f32 R = SIZE;
    // Every measure is a multiple of R, so the number in s_items scales the whole sack: 4 makes it
    // 8.8 high and 7 makes it 15.4. The neck is narrowest at 1.75 R, where the red cord goes round
    // it.
    thing.Rod(CLOTH, {{Up(0), 0.6f * R},
                      {Up(0.3f * R), 0.92f * R},
                      {Up(0.8f * R), R},
                      {Up(1.35f * R), 0.75f * R},
                      {Up(1.75f * R), 0.3f * R},
                      {Up(2.2f * R), 0.58f * R}});
    thing.Rod(STUFF_RED, {{Up(1.66f * R), 0.42f * R}, {Up(1.82f * R), 0.4f * R}});
    thing.Rod(STUFF_RED, {{{-0.4f * R, 0, -1.7f * R}, 0.07f * R}, {{-0.9f * R, 0.3f * R, -1.25f * R}, 0.09f * R}});
}

// ---- Materials ----

void Dye(CThing& thing) {
    // Draw puts STUFF_DYE alone into the dye mask, so the neck and the cork keep their colours.
    // The glass starts with the ring this rod ends with, which leaves no step between them.
    thing.Rod(STUFF_DYE, {{Up(0), 2.4f}, {Up(1.2f), 3.6f}, {Up(3.4f), 4}, {Up(5.6f), 3.2f}, {Up(6.6f), 2.1f}});
    thing.Rod(STUFF_GLASS, {{Up(6.6f), 2.1f}, {Up(7.6f), 1.2f}, {Up(9.6f), 1.15f}, {Up(10), 1.7f}});
    thing.Rod(STUFF_PALE_WOOD, {{Up(10), 1}, {Up(11.6f), 1.25f}});
}

void Iron(CThing& thing) {
    // The third bar starts at height 2.9 on bars 2.6 high. The ends that Rod adds raise those to
    // 2.6 + 0.18 + 0.15 = 2.93, so no gap shows.
    for (const Coord3f& at : {Coord3f{-2.7f, 0, 0}, {2.7f, 0.6f, 0}, {0, 0, -2.9f}})
        thing.Rod(STUFF_IRON, {{at, 6.5f, 2.5f}, {at + Up(2.6f), 5.7f, 1.8f}}, {10});
}

void Wood(CThing& thing) {
    // Each board is 1.8 thick, so they fill heights 0 to 1.8 and 1.8 to 3.6 and touch.
    thing.Box(STUFF_WOOD, {2, 1, -0.9f}, {2.8f, 10, 0.9f}, 12);
    thing.Box(STUFF_PALE_WOOD, {-1, -0.5f, -2.7f}, {2.8f, 10, 0.9f}, 12);
}

void Linen(CThing& thing) {
    thing.Box(STUFF_LINEN, {-3.5f, 0, -0.4f}, {4, 7, 0.3f});
    thing.Rod(STUFF_LINEN, {{Along(-7, -3), 3}, {Along(7, -3), 3}});
    thing.Rod(STUFF_BLUE, {{Along(-0.7f, -3), 3.2f}, {Along(0.7f, -3), 3.2f}});
    thing.Rod(STUFF_WOOD, {{Along(-8.5f, -3), 0.8f}, {Along(8.5f, -3), 0.8f}});
}

void Leather(CThing& thing) {
    thing.Box(STUFF_DARK_LEATHER, {0.8f, 0.8f, -0.4f}, {6, 6, 0.4f});
    thing.Box(STUFF_LEATHER, Up(1.2f), {5.8f, 5.8f, 0.4f});
    thing.Rod(STUFF_LEATHER, {{{4.6f, -5.8f, -2.6f}, 1.5f}, {{4.6f, 5.8f, -2.6f}, 1.5f}});
}

void Feather(CThing& thing) {
    thing.Rod(STUFF_PALE_WOOD, {{Along(-9, -2), 0.3f}, {Along(0, -3), 0.45f}, {Along(6, -2.8f), 0.3f}});
    thing.Rod(STUFF_LINEN,
              {{Along(-5, -2.5f), 0.6f, 0.2f},
               {Along(-3, -2.8f), 2.1f, 0.3f},
               {Along(1, -3), 2.6f, 0.3f},
               {Along(5, -2.9f), 2.2f, 0.3f}},
              BLADE);
    // Begins with the same ring that ends the linen part, so the colours meet without a step.
    // Change both rings together.
    thing.Rod(STUFF_BLUE, {{Along(5, -2.9f), 2.2f, 0.3f}, {Along(7.5f, -2.4f), 1.5f, 0.2f}, {Along(9.5f, -1.6f), 0.1f}},
              BLADE);
}

void Amber(CThing& thing) {
    // An exponent of 1.4 lies between a diamond and a circle and leaves soft ridges on the lump.
    thing.Rod(STUFF_AMBER, {{Up(0), 1.6f}, {Up(1.6f), 3.4f, 2.6f}, {Up(4), 3.3f, 2.5f}, {{0, 0.8f, -7.5f}, 0.8f}},
              {1.4f});
    thing.Ball(STUFF_AMBER, {-1.5f, 3.6f, -1.3f}, 1.4f);
}

// ---- Others ----

void Draught(CThing& thing) {
    thing.Rod(STUFF_GREEN, {{Up(0), 2}, {Up(1), 3.4f}, {Up(3.6f), 4}, {Up(6), 2.6f}, {Up(7.5f), 1.3f}});
    thing.Rod(STUFF_GLASS, {{Up(7.5f), 1.3f}, {Up(11), 1.2f}, {Up(11.6f), 1.8f}});
    thing.Rod(STUFF_PALE_WOOD, {{Up(11.6f), 1}, {Up(13), 1.2f}});
    thing.Rod(STUFF_LEATHER, {{Up(8.4f), 1.6f}, {Up(9), 1.6f}});
}

void SalvageKit(CThing& thing) {
    thing.Box(STUFF_WOOD, Up(2.6f), {3.2f, 6.5f, 2.6f}, 12);
    for (const f32 y : {-4.5f, 4.5f})
        thing.Box(STUFF_IRON, Along(y, -2.6f), {3.4f, 0.6f, 2.8f}, 12);
    // The tools start at height 4, below the box's top at 5.2, which hides their lower ends.
    thing.Rod(STUFF_PALE_WOOD, {{Along(-1, -4), 0.6f}, {Along(-3.5f, -12), 0.6f}});
    thing.Rod(STUFF_STEEL, {{Along(-6, -11), 1.2f}, {Along(-1, -12.6f), 1.2f}}, SQUARE);
    thing.Rod(STUFF_STEEL, {{Along(2, -4), 0.5f}, {Along(3.2f, -8), 0.5f}});
    thing.Rod(STUFF_RED, {{Along(3.2f, -8), 0.8f}, {Along(4.4f, -12), 1}});
}

void Rune(CThing& thing) {
    thing.Rod(STUFF_STONE, {{Up(0), 3.6f, 1.2f}, {Up(2), 4.6f, 1.5f}, {Up(8), 4.3f, 1.5f}, {Up(11), 2.4f, 1}}, {3});
    // Points are given as (across, height) on the stone's face. At x -1.4 with a radius of 0.42 a
    // stroke reaches -1.82, past the stone's 1.5, so it shows as a line half sunk in the face.
    const auto cut = [&](Coord2f from, Coord2f to) {
        thing.Rod(STUFF_LIGHT, {{{-1.4f, from.x, -from.y}, 0.42f}, {{-1.4f, to.x, -to.y}, 0.42f}});
    };
    cut({-1.2f, 2}, {-1.2f, 9});
    cut({-1.2f, 8}, {2, 5.8f});
    cut({2, 5.8f}, {-1.2f, 3.8f});
}

template <EStuff COVER, EStuff TRIM>
void Book(CThing& thing) {
    thing.Box(STUFF_LINEN, {0, 0.2f, -1.9f}, {6, 4.4f, 1.3f}, 16);
    for (const f32 height : {0.35f, 3.45f})
        thing.Box(COVER, Up(height), {6.6f, 5, 0.35f}, 16);
    // The spine runs along x like the shield's disc, so it needs another side too. With z its
    // thickness covers heights 0 to 3.8, just the span of the two covers.
    thing.Rod(COVER, {{{-6.6f, -4.7f, -1.9f}, 1, 1.9f}, {{6.6f, -4.7f, -1.9f}, 1, 1.9f}}, {2, {0, 0, 1}});
    thing.Rod(TRIM, {{Up(3.6f), 2.6f, 3.4f}, {Up(4.1f), 2.2f, 3}}, BLADE);
    thing.Box(TRIM, {0, 4.7f, -1.9f}, {0.9f, 0.6f, 2.1f});
}

void Bundle(CThing& thing) {
    for (const Coord2f at : {Coord2f{-2, 2}, {2, 2}, {0, 5.2f}, {-3.4f, 5.4f}, {3.4f, 5.2f}}) {
        // Makes the logs uneven, yet the same in every build: x -3.4 gives 10.7 and x 3.4 gives
        // 9.3.
        const f32 length = 10 + std::sin(at.x * 3);
        thing.Rod(STUFF_WOOD, {{{at.x, -length, -at.y}, 1.9f}, {{at.x, length, -at.y}, 1.8f}});
        // A thinner rod inside the log shows as cut wood. Rod's ends bulge the bark by up to 0.35,
        // and the extra 0.4 brings the pale wood out past that.
        thing.Rod(STUFF_PALE_WOOD, {{{at.x, -length - 0.4f, -at.y}, 1.5f}, {{at.x, length + 0.4f, -at.y}, 1.4f}});
    }
    thing.Rod(STUFF_LINEN, {{Along(-0.7f, -3.8f), 3.9f, 5.6f}, {Along(0.7f, -3.8f), 3.9f, 5.6f}}, {3});
}

void Letter(CThing& thing) {
    thing.Rod(STUFF_LINEN, {{Along(-8, -2), 2}, {Along(0, -2), 1.6f}, {Along(8, -2), 2}});
    thing.Rod(STUFF_RED, {{Along(-0.8f, -2), 1.8f}, {Along(0.8f, -2), 1.8f}});
    thing.Ball(STUFF_RED, {-1.4f, 0, -2.3f}, 1.5f);
}

void Tusk(CThing& thing) {
    thing.Rod(STUFF_LINEN, {{Along(-6, -2), 1.9f},
                            {Along(-2, -1.8f), 1.8f},
                            {Along(2, -3), 1.4f},
                            {Along(5, -5.6f), 0.9f},
                            {Along(6.2f, -9.5f), 0.1f}});
    thing.Rod(STUFF_LEATHER, {{Along(-6.6f, -2), 2}, {Along(-4.8f, -1.9f), 2.1f}});
}

void Coins(CThing& thing) {
    // Here z is not a place but the number of coins in the pile.
    for (const Coord3f& pile : {Coord3f{1.5f, -2, 5}, {0.5f, 3, 3}, {-3.2f, 0, 1}})
        for (f32 coin = 0; coin < pile.z; ++coin) {
            // Coins lie 1 apart. A coin's rings span only 0.6, but Rod's ends add about 0.44 above
            // and below, which closes the gaps.
            const Coord3f at{pile.x + 0.4f * std::sin(coin * 2), pile.y + 0.4f * std::cos(coin * 5), -coin};
            thing.Rod(STUFF_GOLD, {{at, 2.4f}, {at + Up(0.6f), 2.4f}});
        }
}

void TornPage(CThing& thing) {
    thing.Box(STUFF_LINEN, Up(0.3f), {5.2f, 7, 0.22f}, 16);
    // The lines rise to height 0.63, above the page's 0.52, or the page would hide them. The last
    // one is shorter.
    for (f32 line = 0; line < 6; ++line)
        thing.Box(STUFF_DARK_LEATHER, {3.4f - line * 1.35f, line == 5 ? -1.5f : -0.3f, -0.55f},
                  {0.2f, line == 5 ? 3.0f : 5.0f, 0.08f}, 16);
    thing.Rod(STUFF_LINEN, {{{-5.2f, -6.8f, -0.5f}, 0.8f}, {{-5.2f, 5, -0.5f}, 0.6f}});
}

void Scroll(CThing& thing) {
    thing.Rod(STUFF_WOOD, {{Along(-10, -2), 0.8f}, {Along(10, -2), 0.8f}});
    thing.Rod(STUFF_LINEN, {{Along(-7.6f, -2), 2.3f}, {Along(7.6f, -2), 2.3f}});
    thing.Rod(STUFF_BLUE, {{Along(-0.7f, -2), 2.5f}, {Along(0.7f, -2), 2.5f}});
    for (const f32 y : {-10.0f, 10.0f})
        thing.Ball(STUFF_GOLD, Along(y, -2), 1.4f);
}

void Cipher(CThing& thing) {
    thing.Rod(STUFF_WOOD, {{Along(-8, -3), 2.6f}, {Along(8, -3), 2.6f}});
    // Five rings, each 2 long at a pitch of 3: the first covers y -7 to -5, the next -4 to -2.
    for (f32 ring = -2; ring <= 2; ++ring)
        thing.Rod(STUFF_GOLD, {{Along(ring * 3 - 1, -3), 3.2f}, {Along(ring * 3 + 1, -3), 3.2f}}, {3});
    for (const f32 y : {-8.6f, 8.6f})
        thing.Rod(STUFF_DARK_LEATHER, {{Along(y - 0.8f, -3), 3.4f}, {Along(y + 0.8f, -3), 3.4f}});
}

void Cabinet(CThing& thing) {
    thing.Box(STUFF_WOOD, Up(5), {3.4f, 7, 5}, 16);
    thing.Box(STUFF_PALE_WOOD, Up(10.2f), {4, 7.6f, 0.5f}, 16);
    for (const f32 height : {1.9f, 5.0f, 8.1f})
        for (const f32 y : {-3.4f, 3.4f}) {
            // The fronts stand 0.4 out of the body. They are 2.4 high at a pitch of 3.1, which
            // leaves a groove of 0.7 between the rows.
            thing.Box(STUFF_PALE_WOOD, {-3.5f, y, -height}, {0.3f, 2.9f, 1.2f}, 16);
            thing.Ball(STUFF_GOLD, {-4.1f, y, -height}, 0.6f);
        }
}

void SaltCrystal(CThing& thing) {
    constexpr ThingSection FACETS{1};
    thing.Rod(STUFF_GLASS, {{Up(0), 2.4f}, {Up(6.5f), 2.8f}, {Up(9.5f), 0.2f}}, FACETS);
    thing.Rod(STUFF_LIGHT, {{{0, 1.6f, 0}, 1.5f}, {{0, 4, -4.5f}, 1.7f}, {{0, 5, -6.5f}, 0.2f}}, FACETS);
    thing.Rod(STUFF_LIGHT, {{{0, -1.6f, 0}, 1.3f}, {{0, -3.6f, -3.2f}, 1.5f}, {{0, -4.6f, -5}, 0.2f}}, FACETS);
}

void Pearl(CThing& thing) {
    thing.Rod(STUFF_PALE_WOOD, {{Up(0), 2}, {Up(0.8f), 4.6f}, {Up(1.6f), 5}});  // in half a shell
    thing.Ball(STUFF_LIGHT, Up(3.6f), 2.6f);
}

void Whetstone(CThing& thing) {
    thing.Box(STUFF_STONE, Up(1.2f), {2.2f, 7, 1.2f}, 8);
    thing.Box(STUFF_LEATHER, {0, 4.6f, -1.2f}, {2.5f, 2.2f, 1.5f}, 8);
}

void Cask(CThing& thing) {
    thing.Rod(STUFF_WOOD, {{Up(0), 6.2f}, {Up(5), 7.6f}, {Up(10), 8}, {Up(15), 7.6f}, {Up(20), 6.2f}});
    // The hoops have to stay wider than the staves: at height 3 the cask is about 7.0 wide against
    // 7.4, at 16 about 7.3.
    for (const f32 height : {3.0f, 16.0f})
        thing.Rod(STUFF_IRON, {{Up(height), 7.4f}, {Up(height + 1.4f), 7.6f}});
    thing.Rod(STUFF_PALE_WOOD, {{Up(19.5f), 5.4f}, {Up(20.2f), 5.4f}});
    thing.Rod(STUFF_DARK_LEATHER, {{Up(20), 1.2f}, {Up(22.5f), 1}});  // the bung
}

// Rows are found by fileId - FILE_ITEMS, so their order must be that of the ids. A missing row at
// the end would still compile and leave a null build function; one too many would not compile.
constexpr struct {
    void (*build)(CThing&);
    ThingView view;
} s_items[FILE_ITEMS_TERM - FILE_ITEMS] = {
    {Sword, VIEW_HELD},
    {Axe, VIEW_HELD},
    {Hammer, VIEW_HELD},
    {Bow, VIEW_HELD},
    {Staff, VIEW_HELD},
    {Shield, {0.35f, 0.15f, 0}},
    {Backpack, VIEW_STANDING},
    {Sack<STUFF_LEATHER, 4>, {0.5f, 0.3f, 0, 0.75f}},
    {Sack<STUFF_PALE_WOOD, 7>, VIEW_STANDING},
    {Pack, VIEW_STANDING},
    {Dye, {0, 0.2f, -0.2f, 0.9f}},
    {Iron, VIEW_LYING},
    {Wood, VIEW_LYING},
    {Linen, VIEW_LYING},
    {Leather, VIEW_LYING},
    {Feather, VIEW_HELD},
    {Amber, {0.3f, 0.3f, 0, 0.8f}},
    {SalvageKit, VIEW_STANDING},
    {AddHilt, {0.25f, 0.1f, 0.9f, 0.85f}},
    {Rune, {0.3f, 0.15f, 0, 0.9f}},
    {Book<STUFF_RED, STUFF_GOLD>, {0.4f, 1, 0}},
    {Book<STUFF_GREEN, STUFF_DARK_LEATHER>, {0.4f, 1, 0}},
    {Bundle, VIEW_LYING},
    {Letter, VIEW_HELD},
    {Tusk, {0.2f, 0.2f, 0.3f, 0.9f}},
    {Coins, {0.3f, 0.5f, 0, 0.9f}},
    {TornPage, {0.35f, 1.1f, 0}},
    {Scroll, VIEW_HELD},
    {Cipher, VIEW_HELD},
    {Cabinet, VIEW_STANDING},
    {SaltCrystal, {0.3f, 0.2f, 0, 0.9f}},
    {Pearl, {0.3f, 0.5f, 0, 0.8f}},
    {Whetstone, VIEW_LYING},
    {Cask, VIEW_STANDING},
    {Dagger, VIEW_HELD},
    {LampStaff, VIEW_HELD},
    {Draught, {0, 0.2f, 0.25f, 0.9f}},
    {Scythe, VIEW_HELD},
};

// The id must lie from FILE_ITEMS up to, but not including, FILE_ITEMS_TERM, as the index is not
// checked.
CThing Build(u32 fileId) {
    CThing thing;
    s_items[fileId - FILE_ITEMS].build(thing);
    return thing;
}

}  // namespace

void ThingDrawItem(CCanvas& canvas, u32 fileId, const Rect4f& room) {
    // Draw also fills a dye mask; here it is scratch and is dropped on return.
    CCanvas mask(canvas.Dims());
    // The outline reaches one pixel beyond the item, so the clip is 2 wider than the room on each
    // side.
    canvas.Clip(room.left - 2, room.bottom - 2, room.right + 2, room.top + 2);
    Build(fileId).Draw(canvas, mask, s_items[fileId - FILE_ITEMS].view, room);
    canvas.Unclip();
}

void PackItems() {
    ThingPackTexture();
    // The id is captured by value because the loop moves on before a job may run. Each job builds
    // its own CThing and only reads s_items, so the jobs share no state here that changes.
    for (u32 fileId = FILE_ITEMS; fileId < FILE_ITEMS_TERM; ++fileId)
        PackAddJob([fileId] { Build(fileId).Store(fileId, s_items[fileId - FILE_ITEMS].view); });
}
