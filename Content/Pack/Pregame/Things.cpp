/*
 * Paints eight textures in code and builds the five models that use them: a tree, a camp with a
 * burning fire, a soft shadow, a puddle and fireflies. PackEveningThings is the way in and hands
 * the painters and builders to the pack. A painter fills a canvas, in four cases as a grid of
 * small pictures; a builder gathers meshes, bones and particle clouds in a StoredModel of its own
 * and stores it under a fixed number. Both sides share the texture numbers and the layout of the
 * grids, so a grid has to change in both. In the models, up is negative z.
 */
#include <cmath>

#include "Base/Time.h"
#include "Pack/Art/Art.h"
#include "Pack/Pregame/Evening.h"
#include "Pack/Shapes.h"
#include "Pack/Sound/Sounds.h"
#include "Text/ConstFile.h"

namespace {

constexpr u32 FILE_MARKER = 301072, FILE_POOL = 229360, FILE_SHADOW = 164377, FILE_CAMP = 301016, FILE_TREE = 301026;
// Two runs of file numbers: bark and leaves are 20 and 21 after FILE_PREGAME_TEXTURES, the other
// six count up from FILE_FLAMES. An entry put in the middle moves all that follow it in its run.
enum ETexture : u32 {
    TEXTURE_BARK = FILE_PREGAME_TEXTURES + 20,
    TEXTURE_LEAVES,
    TEXTURE_FLAMES = FILE_FLAMES,
    TEXTURE_SPARK,
    TEXTURE_SMOKE,
    TEXTURE_GLOW,
    TEXTURE_SHADOW,
    TEXTURE_POOL,
};
constexpr u32 SECOND = MODEL_TICKS_PER_SECOND;

// ---- Pictures ----

void DrawBark(CCanvas& canvas) {
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        const auto noise = [&](f32 across, f32 along, u32 seed) {
            return Noise(p.x * across / canvas.Width(), p.y * along / canvas.Height(), seed, static_cast<i32>(across));
        };
        // The cracks run where the sum of both noises comes near 0.68. With 16 cells across but
        // only 4 along, they are drawn out along the trunk.
        const f32 crack = std::fabs(noise(16, 4, 900) + 0.35f * noise(32, 8, 901) - 0.68f);
        // On a crack the light is -0.3; from about 0.17 away it stays at 0.2, as the clamp ends at
        // 0.5. The finest noise adds grain to both.
        const f32 light = 0.35f * (noise(64, 32, 902) - 0.5f) + std::clamp(crack * 3, 0.0f, 0.5f) - 0.3f;
        canvas.Blend(x, y, CCanvas::Light(Mix(INK_WOOD, INK_ROCK, 0.3f), light), 1);
    });
}

// Twigs full of leaves in four cells, from the shade inside of the tree to the sun behind it.
void DrawLeaves(CCanvas& canvas) {
    constexpr f32 CELL = 256;
    CRandom random(910);
    const auto within = [&](f32 from, f32 to) { return std::lerp(from, to, random.Float()); };
    for (u32 cell = 0; cell < 4; ++cell) {
        const f32 sun = static_cast<f32>(cell) / 3, left = static_cast<f32>(cell) * CELL;
        constexpr u32 TWIGS = 17, LEAVES = 34;
        // The loop goes round all 17 twigs 34 times instead of finishing one twig first. Later
        // leaves are painted over earlier ones and get more light, so each twig has its dark
        // leaves below and its bright ones on top.
        for (u32 i = 0; i < TWIGS * LEAVES; ++i) {
            // Each twig grows out from the middle and has leaves on both sides.
            const f32 twig =
                static_cast<f32>(i % TWIGS) / TWIGS * 2 * MATH_PI + 0.3f * std::sin(static_cast<f32>(i % TWIGS) * 2.3f);
            // A twig is 48 to 116 long. With 15 aside and a leaf of 8, nothing gets further than
            // 125 from the middle, so the leaves stay inside their cell, which has 128 to each
            // side. The root moves more leaves to the outer end.
            const f32 out = std::sqrt(random.Float()) * (82 + 34 * std::sin(static_cast<f32>(i % TWIGS) * 4.1f));
            const f32 aside = within(-15, 15);
            const Coord2f middle{left + CELL / 2 + std::cos(twig) * out - std::sin(twig) * aside,
                                 CELL / 2 + std::sin(twig) * out + std::cos(twig) * aside};
            // A leaf points away from its twig on the side where it sits, hence the sign of aside.
            const f32 size = within(4.5f, 8), lean = twig + (aside > 0 ? 0.8f : -0.8f) + within(-0.3f, 0.3f);
            const f32 light = 0.22f * static_cast<f32>(i) / (TWIGS * LEAVES) + within(-0.14f, 0.14f);
            Ink ink = Mix(Mix(INK_LEAVES, INK_GRASS, within(0, 0.8f)), INK_DRY_GRASS, within(0, 0.25f));
            // The shade gets weaker from cell to cell: at a light of 0 it covers 0.7 in the first
            // and 0.2 in the last.
            ink = Mix(ink, Mix(INK_NIGHT, INK_WOOD, 0.4f), std::clamp(0.7f - 0.5f * sun - light, 0.0f, 1.0f));
            // Sunlight grows with the square of sun, so the first cell gets none, the second a
            // ninth and the last all of it, up to 0.7.
            ink =
                Mix(ink, Mix(INK_FIRE, INK_DRY_GRASS, 0.6f), std::clamp(sun * sun * (0.3f + 1.4f * light), 0.0f, 0.7f));
            ink.blue *= 0.72f;
            // No leaf is longer than 8 from its middle, so this window holds it whole and the rest
            // of the canvas is left alone.
            canvas.Clip(middle.x - 9, middle.y - 9, middle.x + 9, middle.y + 9);
            canvas.Fill(
                [&](Coord2f p) {
                    // Gives the distance to the leaf's edge, negative inside. The point is turned
                    // into the leaf's own direction, and what lies across counts 2.1 times, which
                    // makes a leaf about half as wide as it is long.
                    const Coord2f way{p.x - middle.x, p.y - middle.y};
                    const f32 along = way.x * std::cos(lean) + way.y * std::sin(lean);
                    return Length({along, (way.y * std::cos(lean) - way.x * std::sin(lean)) * 2.1f}) - size;
                },
                ink);
        }
    }
    // The window of the last leaf would otherwise stay in force for whatever is drawn next.
    canvas.Unclip();
}

// A tongue of fire from its birth to its end, in 16 pictures. Light is added to what lies behind it.
void DrawFlames(CCanvas& canvas) {
    constexpr f32 CELL = 64;
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        // Pictures run row by row, from age 0 in the first to 1 in the last. The one in column 2
        // of row 1 has the age 6 / 15 = 0.4.
        const f32 column = std::floor(p.x / CELL), row = std::floor(p.y / CELL), age = (row * 4 + column) / 15;
        const Coord2f at{(p.x - column * CELL) / CELL * 2 - 1, (p.y - row * CELL) / CELL * 2 - 1};
        // The tongue starts at about 0.22, is largest with 0.9 near the age of 0.3 and shrinks to
        // about 0.17, so it flares up fast and dies slowly.
        const f32 size = 0.9f * std::sin(std::pow(age, 0.6f) * MATH_PI * 0.86f + 0.25f);
        // The age shifts the noise, so its pattern climbs towards smaller y from picture to
        // picture. That is also the side where the tongue gets narrow.
        const f32 rough = NoiseLayers(at.x * 1.7f + 10, at.y * 1.3f + age * 3.5f + 10, 920, 3) - 0.5f;
        const f32 narrow = at.y < 0 ? 1 - 0.45f * at.y : 1;
        const f32 inside = size * (1 + 0.9f * rough) - Length({at.x * 1.55f * narrow, at.y});
        const f32 heat = std::clamp(inside * 2.2f, 0.0f, 1.0f) * (1 - 0.75f * age);
        // Heat up to 0.5 goes from INK_ROOF to INK_FIRE, the rest from there to INK_SUN.
        const Ink ink = Mix(Mix(INK_ROOF, INK_FIRE, std::min(heat * 2, 1.0f)), INK_SUN, std::max(heat * 2 - 1, 0.0f));
        // The material adds these colours to the scene, so black means nothing at all, and the
        // canvas is covered in full.
        canvas.Blend(x, y, Mix({0, 0, 0}, ink, heat * 0.5f), 1);
    });
}

f32 Softness(Coord2f p, const CCanvas& canvas) {  // 1 in the middle, 0 at the edge
    // The height is measured by the width as well, so this needs a square canvas.
    const f32 half = canvas.Width() / 2;
    return Ease(1, 0, Length({p.x / half - 1, p.y / half - 1}));
}

void DrawSpark(CCanvas& canvas) {  // glows up and fades in eight pictures
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        // Taking the middle of each picture's time keeps the first and last from being black: they
        // still have sin(pi / 16), about 0.2, of the light.
        const f32 cell = std::floor(p.x / 32), age = (cell + 0.5f) / 8;
        // Divided by 15 and not by 16, so that the light ends one pixel before the cell does and
        // none shows in the next picture.
        const f32 away = Length({p.x - cell * 32 - 16, p.y - 16}) / 15;
        const f32 light = std::pow(std::max(1 - away, 0.0f), 3.0f) * std::sin(age * MATH_PI);
        canvas.Blend(x, y,
                     Mix({0, 0, 0}, Mix(INK_FIRE, INK_SUN, std::min(light * 1.6f, 1.0f)), std::min(light * 1.8f, 1.0f)),
                     1);
    });
}

void DrawSmoke(CCanvas& canvas) {
    constexpr f32 CELL = 64;
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        const f32 column = std::floor(p.x / CELL), row = std::floor(p.y / CELL), age = (row * 4 + column + 0.5f) / 16;
        const Coord2f at{(p.x - column * CELL) / CELL * 2 - 1, (p.y - row * CELL) / CELL * 2 - 1};
        const f32 rough = NoiseLayers(at.x * 1.6f + 5, at.y * 1.6f + age * 2 + 5, 930, 4);
        // Where the noise is 0.5, the puff ends at 0.95 of half a cell; where it is 0.3, already
        // at 0.77. That frays the rim, and the second factor thins the inside.
        const f32 cover = Ease(0.95f, 0, Length(at) + 0.9f * (0.5f - rough)) * (0.3f + 0.7f * rough);
        // Smoke is blended, not added like the fire, so it fades by its alpha instead of by
        // turning black.
        canvas.Blend(x, y, Mix(INK_SHADE, INK_HORIZON, 0.35f).Alpha(0.2f * std::sin(age * MATH_PI)), cover);
    });
}

// ---- The tree ----

struct Crown {  // a part of it that moves by itself
    Coord3f middle;
    f32 radius;
};

void PackTree() {
    // Bone 0 stands still and each crown gets a bone after it. The fixed seed makes the tree the
    // same each time, but one more call of within changes all the numbers drawn after it.
    StoredModel tree;
    tree.texturePaths = {PackFileName(TEXTURE_BARK), PackFileName(TEXTURE_LEAVES)};
    tree.materials.push_back({.layers = {{.texture = 0, .texFlags = LAYER_IN_LIGHT}}});
    tree.materials.push_back({.flags = MATERIAL_TWO_SIDED, .layers = {{.texture = 1, .texOp = LAYER_OP_ALPHA_TEST}}});
    CRandom random(940);
    const auto within = [&](f32 from, f32 to) { return std::lerp(from, to, random.Float()); };
    // The foot is 6 below the ground, so no gap shows under the trunk.
    const Coord3f foot = EveningPoint(EVENING_TREE, -6);
    const auto at = [&](f32 x, f32 y, f32 height) { return foot + Coord3f{x, y, -height}; };

    StoredMesh& wood = ShapeAddMesh(&tree, 0);
    const ShapeRing trunk[] = {{at(0, 0, 0), 44},    {at(1, 2, 14), 31},   {at(3, 3, 40), 25},  {at(8, 4, 90), 22},
                               {at(10, 8, 140), 20}, {at(6, 14, 190), 15}, {at(2, 18, 250), 9}, {at(4, 16, 330), 3}};
    ShapeTube(&wood, trunk, 12, 2);
    // These two parts hide the upper trunk; each branch adds another one at its end, which makes
    // ten in all.
    std::vector<Crown> crowns{{at(0, 14, 330), 92}, {at(-10, 10, 255), 88}};
    constexpr u32 BRANCHES = 8;
    for (u32 i = 0; i < BRANCHES; ++i) {
        // A branch strays by at most a quarter of a step, so two neighbours stay at least half a
        // step, or 22.5 degrees, apart.
        const f32 turn = (static_cast<f32>(i) + within(-0.25f, 0.25f)) / BRANCHES * 2 * MATH_PI;
        const f32 reach = within(110, 165), from = within(105, 175), to = from + within(50, 110);
        const Coord3f out{std::sin(turn), std::cos(turn), 0};
        const Coord3f begin = at(8, 8, from), end = at(0, 8, to) + out * reach;
        // Down is positive, so the middle of the branch hangs 14 below the straight line and the
        // end turns upwards.
        const Coord3f bend = (begin + end) * 0.5f + Coord3f{0, 0, 14};
        const ShapeRing branch[] = {{begin, 11}, {bend, 7}, {end, 2.5f}};
        ShapeTube(&wood, branch, 6);
        crowns.push_back({end - Coord3f{0, 0, 12}, within(62, 84)});
    }

    // The leaves of each part turn a little around its middle, each in its own time.
    constexpr f32 LOOP = 9;
    // The still root has to be there before the crowns' bones, which name it as their parent.
    tree.bones.resize(1);
    StoredMesh& leaves = ShapeAddMesh(&tree, 1);
    const Coord3f sun{std::sin(EVENING_SUN_AZIMUTH), std::cos(EVENING_SUN_AZIMUTH), -0.5f};
    for (const Crown& crown : crowns) {
        StoredBone& bone = tree.bones.emplace_back(StoredBone{.parent = 0, .pivot = crown.middle});
        const f32 phase = within(0, 2 * MATH_PI);
        constexpr u32 KEYS = 18;
        // The last key is at the full loop and has the same turn as the first, because the sines
        // go round 2 and 3 whole times. Without it the leaves would jump every 9 seconds.
        for (u32 key = 0; key <= KEYS; ++key) {
            const f32 time = static_cast<f32>(key) / KEYS, angle = time * 2 * MATH_PI;
            const f32 x = 0.012f * std::sin(2 * angle + phase), y = 0.014f * std::sin(3 * angle + 2 * phase);
            // A unit quaternion: x and y are so small that the root stays real, and a part of
            // 0.014 means a turn of about 1.6 degrees.
            bone.rotations.push_back({static_cast<u32>(time * LOOP * SECOND), {x, y, 0, std::sqrt(1 - x * x - y * y)}});
        }
        const u32 count = static_cast<u32>(crown.radius * 0.42f);
        for (u32 card = 0; card < count; ++card) {
            // Choosing the height evenly spreads the cards evenly over a ball. It starts at -0.7,
            // so the underside stays open.
            const f32 turn = within(0, 2 * MATH_PI), up = within(-0.7f, 1);
            const Coord3f out{std::cos(turn) * std::sqrt(1 - up * up), std::sin(turn) * std::sqrt(1 - up * up),
                              -up * 0.8f};
            // No card lies in the inner 45 percent of the crown, where it would hardly be seen.
            const f32 depth = within(0.45f, 1), size = within(64, 96);
            const Coord3f middle = crown.middle + out * (crown.radius * depth);
            const f32 lean = within(0, MATH_PI);
            const Coord3f right = MathNormalize(Coord3f{std::cos(lean), std::sin(lean), within(-0.5f, 0.5f)});
            // The card's second side is at right angles to the first and to a shaken outward
            // direction. So the cards face roughly outwards, but not all alike.
            const Coord3f down = MathNormalize(MathCross(
                right, MathNormalize(out + Coord3f{within(-0.8f, 0.8f), within(-0.8f, 0.8f), within(-0.5f, 0.5f)})));
            // Inside and below it is dark; at the rim, and towards the sun, light comes through.
            const Coord3f fromTrunk = MathNormalize(middle - at(0, 10, 190));
            // Chooses one of the four pictures of DrawLeaves. With depth 0.8, a sun part of 0.5,
            // up 0.2 and no chance, light is 0.36 + 0.25 + 0.06 = 0.67; times 4 and rounded down
            // that is 2, so the card shows 0.5 to 0.75 of the texture.
            const f32 light = 0.45f * depth + 0.5f * MathDot(fromTrunk, sun) + 0.3f * up + within(-0.2f, 0.2f);
            const f32 cell = std::clamp(std::floor(light * 4), 0.0f, 3.0f) / 4;
            ShapeRoundCard(&leaves, middle, right * size, down * size, {{cell, 0}, {cell + 0.25f, 1}});
        }
        // Groups are runs of vertices in the order they were added, so this has to follow right
        // after the cards of the crown, while its bone is still the last one.
        leaves.groups.push_back({SHAPE_ROUND_CARD_VERTICES * count, {static_cast<u8>(tree.bones.size() - 1)}});
    }
    // Near leaves drawn first let the depth test drop those behind them. The order holds for the
    // view from EVENING_EYE and needs all cards in place.
    ShapeSortNearFirst(&leaves, EVENING_EYE);
    ShapeAddLoop(&tree, LOOP);
    tree.extents.push_back({0, 300, 450, 0});
    EveningAddSound(&tree, SOUND_LOOP_BIRDS, at(0, 0, 250), 900);
    PackStore(FILE_TREE, tree.Write());
}

// ---- The fire ----

void AddCloud(StoredModel* model, u32 material, f32 size, f32 life, u32 columns, u32 rows,
              const MdlFileEmitter& emitter, const Coord3f& acceleration) {
    // What isn't set below stays zero. Both ends of the lifetime are equal, so all particles of a
    // cloud live equally long.
    StoredCloud cloud = {};
    cloud.cloud.cloudFlags = 1;
    cloud.cloud.materialIndex = material;
    cloud.cloud.scale = size;
    cloud.cloud.acceleration = acceleration;
    cloud.cloud.particleLifetime[0] = cloud.cloud.particleLifetime[1] = life;
    cloud.cloud.flipbookCellX = columns;
    cloud.cloud.flipbookCellY = rows;
    cloud.cloud.flipbookCount = columns * rows;
    // Plays the pictures once in a life. For 16 pictures in 0.8 seconds that is 15.4 / 0.8 = 19.25
    // a second; a particle dies at 15.4, still in the last picture, and doesn't start over with
    // the first.
    cloud.cloud.flipbookFps = (static_cast<f32>(columns * rows) - 0.6f) / life;
    cloud.emitters = {emitter};
    model->clouds.push_back(cloud);
}

// Sets only the upper one of each pair of sizes and random speeds; the lower one stays 0 unless
// the caller fills it in.
MdlFileEmitter MakeEmitter(u32 point, f32 period, f32 size, const Coord3f& velocity, f32 anyVelocity) {
    MdlFileEmitter emitter = {};
    emitter.sortKey = point;
    emitter.kind = 3;  // a ball
    emitter.period = period;
    emitter.shapeSize[1] = size;
    emitter.velocity = velocity;
    emitter.randomSpeed[1] = anyVelocity;
    emitter.particleMass[0] = emitter.particleMass[1] = 1;
    return emitter;
}

void PackCamp() {
    StoredModel camp;
    for (const u32 texture : {FILE_MODEL_TEXTURES + 0u, u32{TEXTURE_BARK}, u32{TEXTURE_FLAMES}, u32{TEXTURE_SPARK},
                              u32{TEXTURE_SMOKE}, u32{TEXTURE_GLOW}})
        camp.texturePaths.push_back(PackFileName(texture));
    // Each material has the number of its texture: 0 and 1 come from this loop, 2 to 5 from
    // addLight. The meshes and clouds below count on that order.
    for (u32 texture = 0; texture < 2; ++texture)
        camp.materials.push_back({.layers = {{.texture = texture, .texFlags = LAYER_IN_LIGHT}}});
    const auto addLight = [&](u32 texture, u8 op) {
        // Without depth writes, flames, smoke and glow don't cut holes into one another.
        camp.materials.push_back({.flags = MATERIAL_TWO_SIDED | MATERIAL_NO_DEPTH_WRITE,
                                  .sortKind = 8,
                                  .layers = {{.texture = texture, .texOp = op}}});
    };
    addLight(2, LAYER_OP_ADD);
    addLight(3, LAYER_OP_ADD);
    addLight(4, LAYER_OP_BLEND);
    addLight(5, LAYER_OP_ADD);

    CRandom random(950);
    const auto within = [&](f32 from, f32 to) { return std::lerp(from, to, random.Float()); };
    // Azimuth 0 points along y and a quarter turn along x, measured from the fire.
    const auto at = [](f32 azimuth, f32 distance, f32 above) {
        return EveningPoint(
            {EVENING_FIRE.x + std::sin(azimuth) * distance, EVENING_FIRE.y + std::cos(azimuth) * distance}, above);
    };
    StoredMesh& stones = ShapeAddMesh(&camp, 0);
    constexpr u32 STONES = 11;
    for (u32 i = 0; i < STONES; ++i) {
        const f32 size = within(4.6f, 7);
        ShapeRock(&stones, at(static_cast<f32>(i) / STONES * 2 * MATH_PI, within(19, 21.5f), 1),
                  {size, size * within(0.8f, 1.1f), size * 0.8f}, 951 + 10 * i, 3);
    }
    constexpr struct {  // and larger ones in the grass
        Coord2f at;
        f32 size;
    } BOULDERS[] = {{{-62, -330}, 28}, {{-108, -346}, 17}, {{128, -312}, 20}, {{-262, -318}, 32},
                    {{236, 124}, 30},  {{268, 96}, 16},    {{-196, 226}, 24}, {{36, 318}, 20}};
    // The seed comes from the size, so the two boulders of size 20 share one and differ by their
    // random proportions. All are sunk 3 into the ground.
    for (const auto& boulder : BOULDERS)
        ShapeRock(&stones, EveningPoint(boulder.at, -3),
                  {boulder.size, boulder.size * within(0.7f, 1), boulder.size * within(0.5f, 0.75f)},
                  static_cast<u32>(1100 + boulder.size), 4);
    StoredMesh& logs = ShapeAddMesh(&camp, 1);
    for (u32 i = 0; i < 6; ++i) {
        const f32 turn = static_cast<f32>(i) / 6 * 2 * MATH_PI + within(-0.2f, 0.2f);
        // Each log leans from 15 outside to 2 from the middle, and its tip is turned a little
        // further, so that the logs pass each other instead of meeting in one point.
        const ShapeRing log[] = {{at(turn, 15, 0), 2.9f}, {at(turn + 0.3f, 2, within(12, 17)), 2.2f}};
        ShapeTube(&logs, log, 6);
    }
    const Coord3f seatFrom = at(0.75f, 56, 6), seatTo = at(1.55f, 57, 6);  // to sit on
    // A ring of radius 0 at the place of its neighbour closes the end with a flat disc. The middle
    // is 53 from the fire because a straight line between the ends passes it at about 52.
    const ShapeRing seat[] = {{seatFrom, 0}, {seatFrom, 8.5f}, {at(1.15f, 53, 6.5f), 9}, {seatTo, 8}, {seatTo, 0}};
    ShapeTube(&logs, seat, 10, 2);

    camp.bones = {{}, {.parent = 0, .pivot = at(0, 0, 14), .flags = MODEL_GEO_ANIM_FACES_CAMERA}};
    constexpr f32 LOOP = 4;
    for (u32 key = 0; key <= 40; ++key) {
        // The first and the last key are both 1, so the flicker has no jump when the loop starts
        // again.
        const f32 size = key % 40 ? within(0.9f, 1.12f) : 1;
        camp.bones[1].scales.push_back({static_cast<u32>(key * LOOP / 40 * SECOND), {size, size, size}});
    }
    StoredMesh& glow = ShapeAddMesh(&camp, 5);
    constexpr f32 GLOW = 75;
    // The card's middle is the pivot of bone 1, so it can turn to the camera and flicker without
    // leaving its place.
    ShapeRoundCard(&glow, at(0, 0, 14), {2 * GLOW, 0, 0}, {0, 0, 2 * GLOW});
    glow.groups = {{SHAPE_ROUND_CARD_VERTICES, {1}}};

    const Coord3f fire = at(0, 0, 4);
    // The second point is 24 above the first. Flames are made with 0, sparks and smoke with 1,
    // like the places in this list.
    camp.actionPoints = {{1, fire, 0, 0}, {2, fire - Coord3f{0, 0, 24}, 0, 0}};
    // The columns and rows have to be those of the painters: 4 by 4 for flames and smoke, 8 by 1
    // for sparks.
    AddCloud(&camp, 2, 26, 0.8f, 4, 4, MakeEmitter(0, 0.035f, 8, {0, 0, -26}, 5), {0, 0, -22});
    AddCloud(&camp, 3, 2.6f, 2.4f, 8, 1, MakeEmitter(1, 0.16f, 8, {0, 0, -30}, 14), {3, 2, -5});
    AddCloud(&camp, 4, 46, 6, 4, 4, MakeEmitter(1, 0.55f, 6, {4, 3, -26}, 4), {1.5f, 1, 0});
    ShapeAddLoop(&camp, LOOP);
    camp.extents.push_back({0, 400, 120, 0});
    EveningAddSound(&camp, SOUND_LOOP_FIRE, fire, 400);
    PackStore(FILE_CAMP, camp.Write());
}

// ---- Around the characters ----

void PackShadow() {
    StoredModel shadow;
    shadow.texturePaths = {PackFileName(TEXTURE_SHADOW)};
    shadow.materials.push_back({.flags = MATERIAL_TWO_SIDED | MATERIAL_NO_DEPTH_WRITE,
                                .sortKind = 4,
                                .layers = {{.texFlags = LAYER_CLAMP, .texOp = LAYER_OP_BLEND}}});
    constexpr f32 SIZE = 30;
    // Lies flat around the model's origin, raised by 0.4 so that it doesn't flicker against the
    // ground.
    ShapeCard(&ShapeAddMesh(&shadow, 0), {-SIZE, SIZE, -0.4f}, {2 * SIZE, 0, 0}, {0, -2 * SIZE, 0});
    shadow.extents.push_back({0, SIZE, 1, 0});
    PackStore(FILE_SHADOW, shadow.Write());
}

// A puddle on the path, with a glimpse of what the camera has seen in the last frame.
void PackPool() {
    constexpr u32 SCENE_SLOT = 6, SCENE_MOVE = 1;  // until there is a frame
    constexpr i8 SEEN_FROM_CAMERA = -1;
    StoredModel pool;
    pool.texturePaths = {PackFileName(TEXTURE_POOL), PackFileName(FILE_ENVIRONMENT_CUBE)};
    // The first layer shows the scene; the second, with the drawn water and earth, is blended over
    // it and lets through what its alpha leaves.
    pool.materials.push_back({.flags = MATERIAL_TWO_SIDED,
                              .layers = {{.texture = 0x80 | 1,
                                          .texFlags = LAYER_CLAMP | LAYER_MOVING,
                                          .texArray = SEEN_FROM_CAMERA,
                                          .uvAnimId = SCENE_MOVE,
                                          .ownTexture = SCENE_SLOT},
                                         {.texture = 0, .texFlags = LAYER_CLAMP, .texOp = LAYER_OP_BLEND}}});
    constexpr f32 SIDES = 40, RINGS = 3;
    const auto getWay = [](f32 column, f32 row) {
        // The rim lies between 0.44 and 1 times the full size, flattened to 0.7 along y. Both
        // sines go round whole times, so column 40 meets column 0 and the outline closes.
        const f32 turn = -column / SIDES * 2 * MATH_PI;
        const f32 bay = 0.72f + 0.2f * std::sin(2 * turn + 1) + 0.08f * std::sin(5 * turn);
        return Coord2f{std::sin(turn), std::cos(turn) * 0.7f} * (bay * row / RINGS);
    };
    ShapeGrid(
        &ShapeAddMesh(&pool, 0), SIDES, RINGS,
        [&](f32 column, f32 row) { return EveningPoint(EVENING_POOL + getWay(column, row) * 26, 0.6f); },
        [&](f32 column, f32 row, u32) {  // its bays have the rim, too
            // The outer row is put on a circle of 0.5 around the texture's middle, however far in
            // the bay reaches, so the painted shore follows the outline.
            const f32 turn = -column / SIDES * 2 * MATH_PI;
            return Coord2f{std::sin(turn), std::cos(turn)} * (row / RINGS * 0.5f) + Coord2f{0.5f, 0.5f};
        });
    StoredUvAnim& anim = pool.uvAnims.emplace_back();
    anim.anim = {{0.5f, 0.2f, 0}, 0, SCENE_MOVE};
    // Two equal keys hold the scale still for the whole loop of one second.
    anim.scales = {{0, {0.0008f, 0.002f, 1}}, {SECOND, {0.0008f, 0.002f, 1}}};
    ShapeAddLoop(&pool, 1);
    pool.extents.push_back({0, 40, 1, 0});
    PackStore(FILE_POOL, pool.Write());
}

void PackMarker() {  // fireflies, at the height of the face
    StoredModel marker;
    marker.texturePaths = {PackFileName(TEXTURE_SPARK)};
    marker.materials.push_back(
        {.flags = MATERIAL_TWO_SIDED | MATERIAL_NO_DEPTH_WRITE, .sortKind = 8, .layers = {{.texOp = LAYER_OP_ADD}}});
    marker.actionPoints = {{1, {0, 0, 18}, 0, 0}};
    MdlFileEmitter emitter = MakeEmitter(0, 0.3f, 34, {0, 0, -3}, 6);
    // Has to come before AddCloud, which keeps a copy of the emitter.
    emitter.shapeSize[0] = 22;
    AddCloud(&marker, 0, 3, 3.2f, 8, 1, emitter, {});
    ShapeAddLoop(&marker, 1);
    marker.extents.push_back({0, 40, 40, 40});
    PackStore(FILE_MARKER, marker.Write());
}

}  // namespace

void PackEveningThings() {
    // The sizes follow from the painters' cells: 4 times 256 for the leaves, 4 times 64 each way
    // for flames and smoke, 8 times 32 for the spark.
    ArtAddFile(TEXTURE_BARK, {256, 256}, DrawBark);
    ArtAddFile(TEXTURE_LEAVES, {1024, 256}, DrawLeaves);
    ArtAddFile(TEXTURE_FLAMES, {256, 256}, DrawFlames);
    ArtAddFile(TEXTURE_SPARK, {256, 32}, DrawSpark);
    ArtAddFile(TEXTURE_SMOKE, {256, 256}, DrawSmoke);
    ArtAddFile(TEXTURE_GLOW, {64, 64}, [](CCanvas& canvas) {
        canvas.Each([&](u32 x, u32 y, Coord2f p) {
            canvas.Blend(x, y, Mix({0, 0, 0}, INK_FIRE, 0.4f * std::pow(Softness(p, canvas), 1.6f)), 1);
        });
    });
    ArtAddFile(TEXTURE_SHADOW, {64, 64}, [](CCanvas& canvas) {
        canvas.Each([&](u32 x, u32 y, Coord2f p) {
            canvas.Blend(x, y, Ink{0.02f, 0.025f, 0.015f, 0.6f}, Softness(p, canvas));
        });
    });
    ArtAddFile(TEXTURE_POOL, {128, 128}, [](CCanvas& canvas) {  // wet earth around water that the evening sky lights
        canvas.Each([&](u32 x, u32 y, Coord2f p) {
            const f32 out = Length({p.x / 64 - 1, p.y / 64 - 1});
            const f32 ripple = Ease(0.35f, 0.75f, NoiseLayers(p.x / 26, p.y / 9, 960, 3));
            const Ink water = Mix(Mix(Mix(INK_WATER, INK_NIGHT, 0.5f), INK_EARTH, 0.3f), INK_HORIZON, 0.1f + 0.2f * ripple);
            // Up to 0.75 from the middle the alpha is 0.8, so a fifth of the scene below shines
            // through; from 0.95 on the earth is opaque.
            canvas.Blend(x, y, Mix(Mix(INK_EARTH, INK_NIGHT, 0.4f), water, Ease(0.95f, 0.75f, out)),
                         std::lerp(1.0f, 0.8f, Ease(0.95f, 0.75f, out)));
        });
    });
    // No builder uses the result of another one, so their order is free.
    PackAddJob(PackTree);
    PackAddJob(PackCamp);
    PackAddJob(PackShadow);
    PackAddJob(PackPool);
    PackAddJob(PackMarker);
}
