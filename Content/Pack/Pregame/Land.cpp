/*
 * Paints the ground and the lake around the login's characters and builds the models that carry
 * the pictures. EveningHeight gives the shape of the land and EveningGround its lit colour;
 * pictures and meshes go through the same mappings, Polar or MeadowUv, so that a painted spot lies
 * where the mesh puts it. Sun, shade and firelight are part of the pictures. Tufts and woods are
 * nearly grey and take their hue from a second layer that reads the ground's picture.
 * PackEveningLand queues pictures and models as separate jobs, which meet only in file numbers,
 * cell sizes and mappings.
 */
#include <cmath>

#include "Base/Time.h"
#include "Pack/Art/Art.h"
#include "Pack/Pregame/Evening.h"
#include "Pack/Shapes.h"
#include "Pack/Sound/Sounds.h"
#include "Text/ConstFile.h"

namespace {

constexpr u32 FILE_SET = 301007, FILE_WATER = 300852, FILE_RICH_WATER = 300851;
// The sky's pictures take FILE_PREGAME_TEXTURES + 0 to + 4 and FILE_FLAMES is + 22. These run from
// + 10 to + 16 and must stay clear of both.
enum ETexture : u32 {
    TEXTURE_GRASS = FILE_PREGAME_TEXTURES + 10,  // close by, laid over the next
    TEXTURE_MEADOW,
    TEXTURE_LAND,
    TEXTURE_TUFTS,
    TEXTURE_WOODS,
    TEXTURE_WATER,
    TEXTURE_GLITTER,
};
enum ESetPath : u32 { PATH_MEADOW, PATH_GRASS, PATH_LAND, PATH_TUFTS, PATH_WOODS };  // as the set numbers them
constexpr u32 ACTION_POINT_ORIGIN = 36543;

// Sine goes to x because an azimuth counts from north towards east: a quarter of a turn gives (1,
// 0). The way back is therefore atan2(x, y) and not the usual atan2(y, x).
Coord2f ToWay(f32 azimuth) {
    return {std::sin(azimuth), std::cos(azimuth)};
}
const Coord2f SUNWARD = ToWay(EVENING_SUN_AZIMUTH);
// Up is a negative z here, as in the models. EveningGround turns the sign round, since its normals
// point up with a positive z.
constexpr Coord3f SUN{-0.5193f, -0.8088f, -0.2747f};  // the way to it, as the scene's light shines

// Ways along and across the view towards the sun.
Coord2f ToLake(Coord2f at) {
    // x is the distance towards the sun, negative on the side away from it, and y the distance to
    // the side of that line. SUNWARD has length one, so both are in units of the scene.
    return {MathDot(at, SUNWARD), MathCross(SUNWARD, at)};
}

f32 FromSun(Coord2f at) {  // an angle
    // The remainder brings the difference into half a turn to either side. An azimuth of 3.0, just
    // east of south, would otherwise be 5.57 away from the sun instead of -0.71.
    return std::remainder(std::atan2(at.x, at.y) - EVENING_SUN_AZIMUTH, 2 * MATH_PI);
}

// From the fire down to the shore.
f32 PathDistance(Coord2f at) {
    const Coord2f lake = ToLake(at);
    // The distance is taken straight across the line towards the sun, not at a right angle to the
    // bends. Where lake.x is below 70 the second term ends the path: at 66 it already adds 16, the
    // width that AddTufts keeps free.
    const f32 bend = 34 * std::sin(lake.x / 130) + 0.12f * lake.x - 20;
    return std::fabs(lake.y - bend) + 4 * std::max(70 - lake.x, 0.0f);
}

// ---- Pictures ----

// What is near has more of the picture: rows are steps of the distance's logarithm.
struct Polar {
    f32 azimuth, angle;  // from its left edge on
    f32 near, far;

    // Equal steps of v multiply the distance by equal factors: in s_land v = 0.5 is sqrt(400 *
    // 6200), about 1575, and not the 3300 half way. So near must be above zero. With a negative
    // angle u runs against the azimuth.
    Coord2f At(f32 u, f32 v) const { return ToWay(azimuth + angle * u) * (near * std::pow(far / near, v)); }
};
constexpr f32 MEADOW_RADIUS = 400;
// A full turn that begins and ends in the south, where the left and right edges of the picture
// meet. u = 0.25 is east and u = 0.5 north.
constexpr Polar s_land{MATH_PI, -2 * MATH_PI, MEADOW_RADIUS, 6200};
// Reaches 1.25 to either side of the sun. AddLand leaves out the bed of the lake by the same
// angle, so it follows a change here.
constexpr Polar s_water{EVENING_SUN_AZIMUTH + 1.25f, -2.5f, 420, 4600};
constexpr Polar s_glitter{EVENING_SUN_AZIMUTH + 0.21f, -0.42f, s_water.near, s_water.far};

// Light and dark around a half, without an edge: short blades in all directions, as one sees them from above.
void DrawGrass(CCanvas& canvas) {
    // The picture is laid on with LAYER_OP_MODULATE_2X: a half leaves the meadow's colour as it
    // is, less darkens it and more brightens it.
    canvas.Each([&](u32 x, u32 y, Coord2f) { canvas.Blend(x, y, {0.4f, 0.4f, 0.39f}, 1); });
    CRandom random(800);
    const f32 size = canvas.Width();
    for (u32 blade = 0; blade < 5200; ++blade) {
        const f32 turn = random.Float() * 2 * MATH_PI, length = std::lerp(5.0f, 13.0f, random.Float());
        const Coord2f from{random.Float() * size, random.Float() * size};
        const Coord2f to{from.x + std::cos(turn) * length, from.y + std::sin(turn) * length};
        const f32 light = 0.28f + 0.46f * random.Float();
        // A blade that crosses an edge has to come in again at the opposite one, or the seams
        // would show where the picture repeats on the meadow. Hence nine copies, a whole picture
        // apart.
        for (const f32 x : {-size, 0.0f, size})
            for (const f32 y : {-size, 0.0f, size}) {
                // Limits the fill to the blade's own box, with 2 pixels around it for the stroke's
                // width; 46800 fills of the whole canvas would take far too long.
                canvas.Clip(std::min(from.x, to.x) + x - 2, std::min(from.y, to.y) + y - 2,
                            std::max(from.x, to.x) + x + 2, std::max(from.y, to.y) + y + 2);
                canvas.Fill(
                    [&](Coord2f p) {
                        return Stroke({p.x - x, p.y - y}, from, to, 1.4f);
                    },
                    {light * 1.04f, light, light * 0.88f, 0.8f});
            }
    }
    canvas.Unclip();
}

void DrawMeadow(CCanvas& canvas) {
    // 800 units on 1024 pixels, about 0.78 each. MeadowUv is the inverse of this mapping, and the
    // two have to change together.
    const f32 pixel = 2 * MEADOW_RADIUS / canvas.Width();
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        canvas.Blend(x, y, EveningGround({p.x * pixel - MEADOW_RADIUS, p.y * pixel - MEADOW_RADIUS}, pixel), 1);
    });
}

void DrawLand(CCanvas& canvas) {
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        const Coord2f at = s_land.At(p.x / canvas.Width(), p.y / canvas.Height());
        // A pixel's width on the ground is its share of the circle at that distance: about 1.2
        // units at 400 and 19 at 6200. EveningGround leaves out detail that is finer than that.
        canvas.Blend(x, y, EveningGround(at, Length(at) * 2 * MATH_PI / canvas.Width()), 1);
    });
}

// Blades in eight cells, dark at the ground and bright where the sun shines through them; in the last two something
// blooms. Their colour is that of the ground.
constexpr u32 TUFT_CELLS = 8, FIRST_FLOWERS = 6;
void DrawTufts(CCanvas& canvas) {
    constexpr f32 CELL = 128;
    CRandom random(810);
    const auto within = [&](f32 from, f32 to) { return std::lerp(from, to, random.Float()); };
    for (u32 number = 0; number < TUFT_CELLS; ++number) {
        const f32 cell = static_cast<f32>(number) * CELL, middle = cell + CELL / 2;
        for (u32 blade = 0; blade < 42; ++blade) {
            const f32 foot = middle + within(-36, 36), tip = foot + (foot - middle) * 0.5f + within(-14, 14);
            const f32 height = within(34, 120), width = within(2, 4);
            const f32 tone = within(0.85f, 1.15f);
            // Leaning outwards, a tip can be 36 + 18 + 14 = 68 pixels from the middle, though a
            // cell ends at 64. The clip keeps it 2 pixels inside, so that no blade shows up in the
            // neighbour's card.
            canvas.Clip(std::max(std::min(foot, tip) - 8, cell + 2), 0,
                        std::min(std::max(foot, tip) + 8, cell + CELL - 2), CELL);
            canvas.Each([&](u32 x, u32 y, Coord2f p) {
                const f32 up = (CELL - p.y) / height;
                if (up > 1) return;
                // Half the blade's width, which tapers to nothing at the tip, less the distance
                // from its middle line. That line bends with the square of the height, so a blade
                // leaves the ground upright.
                const f32 inside = width * (1 - up * up) / 2 - std::fabs(p.x - foot - (tip - foot) * up * up);
                const f32 light = tone * (0.24f + 0.5f * up);
                const Ink lit{light * 1.06f, light, light * 0.8f};
                canvas.Blend(x, y, lit, inside + 0.5f);
            });
            // Flowers sit on every fifth blade, if it is at least 60 high. Their heads are then
            // moved to 10 pixels from the cell's sides, as petals reach out 6.2.
            if (number < FIRST_FLOWERS || blade % 5 || height < 60) continue;
            const Coord2f head{std::clamp(tip, cell + 10, cell + CELL - 10), CELL - height + 2};
            const Ink petals =
                number == FIRST_FLOWERS ? Mix(INK_HORIZON, INK_SUN, 0.4f) : Mix(INK_ROOF, INK_FIRE, 0.35f);
            canvas.Clip(head.x - 8, head.y - 8, head.x + 8, head.y + 8);
            canvas.Fill(
                [&](Coord2f p) {
                    return Circle(p, head.x, head.y, 5 + 1.2f * std::cos(5 * std::atan2(p.y - head.y, p.x - head.x)));
                },
                petals);
            canvas.Fill([&](Coord2f p) { return Circle(p, head.x, head.y, 1.8f); },
                        Mix(INK_DRY_GRASS, INK_EARTH, 0.4f));
        }
    }
    canvas.Unclip();
}

// Trees as one sees them from far away, in the colour of the ground: two broad ones and two pines.
constexpr u32 WOOD_CELLS = 4;
void DrawWoods(CCanvas& canvas) {
    constexpr f32 CELL = 256;
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        const f32 cell = std::floor(p.x / CELL), across = (p.x - cell * CELL) / CELL * 2 - 1, up = 1 - p.y / CELL;
        const u32 seed = 895 + 10 * static_cast<u32>(cell);
        const f32 clump = NoiseLayers(p.x / 30, p.y / 26, seed, 2) - 0.5f,
                  leaf = NoiseLayers(p.x / 7, p.y / 6, seed + 5, 2) - 0.5f;
        // A saw tooth with eleven tiers over the height, widest at the foot of a tier. The square
        // of `across` lowers the tiers towards the sides, so that the branches hang.
        const f32 branch = 1 - std::fmod(up * 11 + 0.7f * across * across, 1.0f);
        // Positive inside the tree. Pines narrow towards the top; broad crowns are an ellipse
        // around 0.58 of the height whose edge the noise frays.
        const f32 inside = cell >= 2
                               ? (1 - up) * (0.3f + 0.16f * branch) + 0.1f * leaf + 0.05f * clump - std::fabs(across)
                               : 0.78f + 0.75f * clump + 0.35f * leaf - Length({across * 1.08f, (up - 0.58f) * 2.2f});
        const bool isTrunk = std::fabs(across + 0.03f * std::sin(9 * up)) < 0.035f && up < 0.4f;
        const f32 light =
            0.15f + 0.2f * up + 0.42f * clump + 0.3f * leaf + 0.1f * std::clamp(1 - 5 * inside, 0.0f, 1.0f);
        canvas.Blend(x, y, {light * 0.95f, light, light * 0.78f}, std::max(inside * 40, isTrunk ? 1.0f : 0.0f));
    });
}

// What the lake mirrors, as one sees it from the meadow.
void DrawWater(CCanvas& canvas) {
    constexpr f32 EYE = 75 - EVENING_WATER;
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        const Coord2f at = s_water.At(p.x / canvas.Width(), p.y / canvas.Height());
        const f32 distance = Length(at), azimuth = std::atan2(at.x, at.y);
        const f32 calm = 420 / distance;
        const f32 wave = NoiseLayers(at.x / 46, at.y / 46, 820, 3) - 0.44f;
        // The eye is 75 above the meadow and so 121 above the water. It looks down at the near
        // shore by atan(121 / 420), 0.28, and the mirrored ray goes up about as steeply. Waves can
        // tilt it below the horizon; fabs turns it up again, where there is sky to see.
        const f32 elevation = std::fabs(std::atan(EYE / distance) * 1.35f + wave * (0.05f + 0.11f * calm)) + 0.012f;
        const Ink mirrored = EveningView(azimuth + wave * 0.02f, elevation, 0.012f);
        // Water mirrors less the more steeply one looks into it. At 420 the clamp's 0.25 holds and
        // the mirrored share is 0.41; at 4600 it is about 0.74.
        const f32 clear = std::clamp(0.62f - 1.6f * std::sin(std::atan(EYE / distance)), 0.25f, 0.62f);
        Ink ink = Mix(Mix(INK_WATER, INK_NIGHT, 0.5f), mirrored, clear + 0.16f);
        // A road of light below the sun.
        const f32 turn = FromSun(at) / (0.05f + 0.05f * calm);
        const f32 spark =
            Ease(0.5f, 0.75f, Noise(at.x / 21, at.y / 21, 830) * 0.6f + Noise(at.x / 7, at.y / 7, 831) * 0.4f);
        ink = AddLight(ink, Mix(INK_SUN, INK_FIRE, 0.25f), std::exp(-turn * turn) * (0.22f + 0.5f * spark));
        canvas.Blend(x, y, ink, 1);
    });
}

// A piece of the sun's road: sparks that grow fewer to both sides, and none at the edges.
void DrawGlitter(CCanvas& canvas) {
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        const f32 aside = p.x / canvas.Width() * 2 - 1, road = Ease(1, 0, std::fabs(aside));
        // The height of the picture takes waves * 2 steps, and after as many the noise repeats. So
        // top and bottom fit together, which PackWater needs for its moving layer; the sides need
        // not, as `road` is zero there.
        const auto noise = [&](f32 waves, u32 seed) {
            return Noise(p.x * waves / canvas.Width(), p.y * waves * 2 / canvas.Height(), seed,
                         static_cast<i32>(waves * 2));
        };
        const f32 spark =
            Ease(0.86f - 0.3f * road, 0.98f - 0.2f * road, noise(32, 890) * 0.55f + noise(16, 891) * 0.45f);
        // Black is the ground colour because the layer is added to what lies below: where there is
        // no spark, nothing changes.
        canvas.Blend(x, y, Mix({0, 0, 0}, Mix(INK_SUN, INK_FIRE, 0.25f), spark * road * 0.8f), 1);
    });
}

// ---- Models ----

// A surface on the ground whose texture is drawn for one who stands in the middle.
template <class H>
void AddPolar(StoredMesh* mesh, const Polar& polar, u32 columns, u32 rows, const H& getHeight) {
    const f32 across = static_cast<f32>(columns), down = static_cast<f32>(rows);
    ShapeGrid(
        mesh, columns, rows,
        [&](f32 column, f32 row) {
            // The picture's u and v are the mesh's own, so a corner gets the texel that was
            // painted for its place on the ground.
            const Coord2f at = polar.At(column / across, row / down);
            return Coord3f{at.x, at.y, -getHeight(at)};
        },
        [&](f32 column, f32 row, u32) {
            return Coord2f{column / across, row / down};
        });
}

Coord2f MeadowUv(Coord2f at) {
    return {0.5f + at.x / (2 * MEADOW_RADIUS), 0.5f + at.y / (2 * MEADOW_RADIUS)};
}

void AddMeadow(StoredModel* set) {
    set->materials.push_back(
        {.layers = {
             {.texture = PATH_MEADOW, .texFlags = LAYER_CLAMP, .texArray = 0},
             {.texture = PATH_GRASS, .texFlags = LAYER_SHARP_MIPS, .texArray = 1, .texOp = LAYER_OP_MODULATE_2X}}});
    StoredMesh& mesh = ShapeAddMesh(set, 0, 2);
    constexpr u32 COLUMNS = 64, ROWS = 12;
    const auto getAt = [](f32 column, f32 row) {
        // The exponent draws the rings together near the middle: ring 6 of 12 is at about 162
        // instead of 200. Row 0 is a single point. std::max keeps a negative row from std::pow,
        // which has no real result for it with such an exponent.
        return ToWay(column / COLUMNS * -2 * MATH_PI) * (MEADOW_RADIUS * std::pow(std::max(row, 0.0f) / ROWS, 1.3f));
    };
    ShapeGrid(
        &mesh, COLUMNS, ROWS, [&](f32 column, f32 row) { return EveningPoint(getAt(column, row)); },
        [&](f32 column, f32 row, u32 coordinates) {
            const Coord2f at = getAt(column, row);
            return coordinates ? Coord2f{at.x / 52, at.y / 52} : MeadowUv(at);
        });
}

// Without the bed of the lake, which nobody sees.
void AddLand(StoredMesh* mesh) {
    AddPolar(mesh, s_land, 128, 40, EveningHeight);
    // A triangle is dropped only if its three corners are all under water and within the lake's
    // angle, so those that cross the shore stay whole. The 0.05 lets land and water overlap at the
    // sides of the water's surface.
    const auto isDry = [&](u16 vertex) {
        const Coord3f& at = mesh->positions[vertex];
        const bool isBesideTheWater = std::fabs(FromSun({at.x, at.y})) > -s_water.angle / 2 - 0.05f;
        return -at.z > EVENING_WATER || isBesideTheWater;
    };
    std::vector<u16> seen;
    for (auto corners = mesh->indices.begin(); corners != mesh->indices.end(); corners += 3)
        if (std::any_of(corners, corners + 3, isDry)) seen.insert(seen.end(), corners, corners + 3);
    mesh->indices = std::move(seen);
}

// Expects the materials of the meadow and the land to be there, since the mesh names material 2 by
// number. AddWoods takes the next free number instead.
void AddTufts(StoredModel* set) {
    set->materials.push_back({.flags = MATERIAL_TWO_SIDED,
                              .layers = {{.texture = PATH_TUFTS, .texOp = LAYER_OP_ALPHA_TEST},
                                         {.texture = PATH_MEADOW, .texArray = 1, .texOp = LAYER_OP_MODULATE_2X}}});
    StoredMesh& mesh = ShapeAddMesh(set, 2, 2);
    CRandom random(840);
    for (u32 tuft = 0; tuft < 1500; ++tuft) {
        const f32 distance = 50 + 345 * std::pow(random.Float(), 0.85f);
        const Coord2f at = ToWay(random.Float() * 2 * MATH_PI) * distance;
        // Tufts close to the middle stay small: at a distance of 50 they reach 6.8 at most, and
        // only from 280 on the full 25.
        const f32 size = std::lerp(6.0f, 25.0f, random.Float() * std::min((distance - 40) / 240, 1.0f));
        const f32 turn = random.Float() * MATH_PI, kind = random.Float() * 7;
        // std::floor makes both choices an f32, so the division keeps its fraction: cell 6 begins
        // at 0.75. One tuft in seven blooms on average.
        const f32 cell = (kind < FIRST_FLOWERS ? std::floor(kind) : FIRST_FLOWERS) / TUFT_CELLS;
        const f32 growth = Noise(at.x / 90, at.y / 90, 841);
        // The random numbers of a tuft are drawn before it can be skipped. A change to these
        // conditions therefore leaves the other tufts where they are.
        if (growth < 0.36f || PathDistance(at) < 16 || EveningHeight(at) < EVENING_WATER + 6 ||
            Length(at - EVENING_FIRE) < 46)
            continue;
        const Coord3f right{std::cos(turn) * size * 1.3f, std::sin(turn) * size * 1.3f, 0};
        // Up is negative, so the card starts 0.94 of its size above the ground and its foot is
        // sunk by the rest, which hides gaps on a slope.
        ShapeCard(&mesh, EveningPoint(at) - right * 0.5f - Coord3f{0, 0, size * 0.94f}, right, {0, 0, size},
                  {{cell, 0.01f}, {cell + 1.0f / TUFT_CELLS, 1}});
        // The card's four corners get the same spot of the meadow's picture, which gives the whole
        // tuft the colour of the ground it stands on.
        std::fill(mesh.texCoords[1].end() - 4, mesh.texCoords[1].end(), MeadowUv(at));
    }
    ShapeSortNearFirst(&mesh, EVENING_EYE);
}

void AddWoods(StoredModel* set) {
    const u32 material = static_cast<u32>(set->materials.size());
    set->materials.push_back(
        {.flags = MATERIAL_TWO_SIDED,
         .layers = {{.texture = PATH_WOODS, .texFlags = LAYER_SHARP_MIPS, .texOp = LAYER_OP_ALPHA_TEST},
                    {.texture = PATH_LAND, .texFlags = LAYER_CLAMP_V, .texArray = 1, .texOp = LAYER_OP_MODULATE_2X}}});
    StoredMesh& mesh = ShapeAddMesh(set, material, 2);
    CRandom random(845);
    for (u32 tree = 0; tree < 3400; ++tree) {
        // Drawn in the land picture's own coordinates, so that `uv` serves as the place and,
        // further down, as the spot to take the colour from. The range of v is about 1410 to 5120
        // units.
        const Coord2f uv{random.Float(), std::lerp(0.46f, 0.93f, random.Float())}, at = s_land.At(uv.x, uv.y);
        const f32 height = EveningHeight(at), wood = NoiseLayers(at.x / 620 + 7, at.y / 620 + 7, 846, 3);
        const f32 size = std::lerp(190.0f, 330.0f, random.Float()), kind = random.Float() * 2;
        if (wood < 0.53f || height < EVENING_WATER + 14) continue;
        const f32 cell = (std::floor(kind) + (height > 190 ? 2 : 0)) / WOOD_CELLS;
        // At a right angle to the line of sight, so the card faces the middle of the scene and is
        // never seen from its edge there.
        const Coord2f way = at * (1 / Length(at));
        const Coord3f right = Coord3f{-way.y, way.x, 0} * size;
        ShapeCard(&mesh, EveningPoint(at) - right * 0.5f - Coord3f{0, 0, size * 0.96f}, right, {0, 0, size},
                  {{cell + 0.005f, 0.01f}, {cell + 1.0f / WOOD_CELLS - 0.005f, 1}});
        std::fill(mesh.texCoords[1].end() - 4, mesh.texCoords[1].end(), uv);
    }
    ShapeSortNearFirst(&mesh, EVENING_EYE);
}

void PackSet() {
    StoredModel set;
    // In the order of ESetPath, whose values index this list. ETexture has another order, with the
    // grass first.
    for (const u32 texture : {TEXTURE_MEADOW, TEXTURE_GRASS, TEXTURE_LAND, TEXTURE_TUFTS, TEXTURE_WOODS})
        set.texturePaths.push_back(PackFileName(texture));
    AddMeadow(&set);
    set.materials.push_back({.layers = {{.texture = PATH_LAND, .texFlags = LAYER_CLAMP_V}}});
    AddLand(&ShapeAddMesh(&set, 1));
    AddTufts(&set);
    AddWoods(&set);
    set.actionPoints = {{ACTION_POINT_ORIGIN, {}, 0, 0}};
    set.extents.push_back({0, s_land.far, 800, 0});
    PackStore(FILE_SET, set.Write());
}

void PackWater(u32 fileId, bool glitters) {
    StoredModel water;
    for (const u32 texture : {TEXTURE_WATER, TEXTURE_GLITTER})
        water.texturePaths.push_back(PackFileName(texture));
    water.materials.push_back({.layers = {{.texFlags = LAYER_CLAMP}}});
    const auto addSurface = [&](u32 material, const Polar& polar, u32 columns, f32 above) -> StoredMesh& {
        StoredMesh& mesh = ShapeAddMesh(&water, material);
        AddPolar(&mesh, polar, columns, 24, [above](Coord2f) { return EVENING_WATER + above; });
        return mesh;
    };
    addSurface(0, s_water, 24, 0);
    if (glitters) {  // two roads of light that move over each other
        constexpr u32 LOOP_SECONDS = 30;
        // Whole numbers of repeats in a loop, so that the picture stands as at the start when the
        // loop begins again; 2.5 would make it jump.
        for (const f32 way : {3.0f, -2.0f}) {
            const u32 id = static_cast<u32>(water.materials.size());
            water.materials.push_back(
                {.flags = MATERIAL_NO_DEPTH_WRITE,
                 .sortKind = 8,
                 .layers = {
                     {.texture = 1, .texFlags = LAYER_CLAMP_U | LAYER_MOVING, .texOp = LAYER_OP_ADD, .uvAnimId = id}}});
            // The ids are 1 and 2, which puts the roads 0.6 and 0.9 above the water: apart from it
            // and from each other, so that they do not flicker.
            StoredMesh& mesh = addSurface(id, s_glitter, 4, 0.3f + 0.3f * static_cast<f32>(id));
            for (u32 i = 0; i < mesh.positions.size(); ++i) {
                const Coord2f at{mesh.positions[i].x, mesh.positions[i].y};
                const f32 turn = FromSun(at);
                // Replaces the coordinates from AddPolar. u goes from 0 to 1 across the road; v
                // grows with the logarithm of the distance, from 0.2 at 420 to 12.2 at 4600, and
                // so repeats the picture about twelve times.
                mesh.texCoords[0][i] = {0.5f - turn / s_glitter.angle, 5 * std::log(Length(at)) - 30};
            }
            StoredUvAnim& anim = water.uvAnims.emplace_back();
            anim.anim = {{0.5f, 0.5f, 0}, 0, id};
            anim.translations = {{0, {}}, {LOOP_SECONDS * MODEL_TICKS_PER_SECOND, {0, way, 0}}};
        }
        ShapeAddLoop(&water, LOOP_SECONDS);
    }
    water.extents.push_back({0, s_water.far, 0, 0});
    EveningAddSound(&water, SOUND_LOOP_WAVES, EveningPoint(SUNWARD * 620), 1500);
    PackStore(fileId, water.Write());
}

}  // namespace

// The order of the steps counts. Hills and the slope to the lake are faded out towards the middle,
// which is level at 0 within 60 units, where the characters stand. Far hills come after that, and
// the lake's bed last, so that it cuts through whatever was there.
f32 EveningHeight(Coord2f at) {
    const f32 distance = Length(at);
    const Coord2f lake = ToLake(at);
    const f32 open = Ease(900, 300, std::fabs(lake.y)) * Ease(-300, 200, lake.x);  // the view over the water
    f32 height = (NoiseLayers(at.x / 800 + 3, at.y / 800 + 3, 850, 5) - 0.42f) * 330 * (1 - 0.8f * open);
    height -= 0.085f * std::max(lake.x, 0.0f);
    height *= Ease(60, 700, distance);
    height += Ease(2400, 5600, distance) * 900 * NoiseLayers(at.x / 1500, at.y / 1500, 860, 4);
    const f32 out =
        Length({(lake.x - 2150) / 1500, lake.y / 2100}) * (0.86f + 0.3f * Noise(at.x / 420, at.y / 420, 870));
    // `out` is 1 on an ellipse around a point 2150 units towards the sun, frayed by noise. Inside
    // 0.8 the ground is the bed, 130 below the water; beyond 1.06 the land is untouched.
    return std::lerp(height, EVENING_WATER - 130, Ease(1.06f, 0.8f, out));
}

Ink EveningGround(Coord2f at, f32 pixel) {
    // The slope is measured over a pixel, but over 3 units at least, so that distant ground is not
    // lit by bumps too small to be seen.
    const f32 step = std::max(pixel, 3.0f), height = EveningHeight(at);
    const Coord3f normal = MathNormalize(
        Coord3f{height - EveningHeight({at.x + step, at.y}), height - EveningHeight({at.x, at.y + step}), step});
    const f32 coarse = Noise(at.x / 130, at.y / 130, 880) * 0.6f + Noise(at.x / 31, at.y / 31, 881) * 0.4f;
    // Where a pixel covers 9 units or more, this noise would only flicker, and its mean stands in
    // for it. In the land's picture that begins at about 2930.
    const f32 fine = pixel < 9 ? Noise(at.x / 7, at.y / 7, 882) : 0.5f;
    Ink ink = Mix(INK_GRASS, INK_DRY_GRASS, Ease(0.3f, 0.8f, coarse * 0.8f + fine * 0.2f));
    ink = Mix(ink, INK_LEAVES, 0.75f * Ease(0.45f, 0.65f, Noise(at.x / 460, at.y / 460, 883)));
    ink = Mix(ink, INK_ROCK, Ease(0.86f, 0.7f, normal.z));
    const f32 worn =
        std::max(Ease(18, 7, PathDistance(at) + 7 * fine), Ease(44, 24, Length(at - EVENING_FIRE) + 8 * fine));
    ink = Mix(ink, Mix(INK_EARTH, INK_HORIZON, 0.18f), worn * 0.85f);
    ink = Mix(ink, Mix(INK_EARTH, INK_HORIZON, 0.3f), Ease(EVENING_WATER + 12, EVENING_WATER + 3, height));

    // From the tree, x runs away from the sun, the way its shadow falls. The crown's shadow is an
    // ellipse 330 units out, and a round patch joins it to the trunk.
    const Coord2f fromTree = at - EVENING_TREE, shade{-MathDot(fromTree, SUNWARD), MathCross(SUNWARD, fromTree)};
    const f32 shadow =
        0.85f * std::max(Ease(1.1f, 0.6f, Length({(shade.x - 330) / 420, shade.y / 150}) + 0.3f * (coarse - 0.5f)),
                         Ease(120, 20, Length(fromTree)));
    const f32 sun = std::max(MathDot(normal, Coord3f{SUN.x, SUN.y, -SUN.z}), 0.0f) * (1 - shadow);
    const Ink light = AddLight(Ink{INK_SHADE.red * 0.36f, INK_SHADE.green * 0.36f, INK_SHADE.blue * 0.36f},
                               Mix(INK_SUN, INK_FIRE, 0.35f), 1.5f * sun);
    const f32 fire = Length(at - EVENING_FIRE);
    const Ink all = AddLight(light, INK_FIRE, 1.5f * std::exp(-fire / 46));
    const f32 shine = 0.86f + 0.28f * fine;
    ink = {ink.red * all.red * shine, ink.green * all.green * shine, ink.blue * all.blue * shine};
    // Haze begins at 500 units and hides at most 0.8 of the colour; at 4100 it is 0.8 * (1 - 1/e),
    // about half.
    return Mix(ink, EveningHaze(std::atan2(at.x, at.y)),
               0.8f * (1 - std::exp(-std::max(Length(at) - 500, 0.0f) / 3600)));
}

// The sizes belong to the drawing code: eight tufts of 128 pixels and four trees of 256 fill their
// widths exactly.
void PackEveningLand() {
    ArtAddFile(TEXTURE_LAND, {2048, 512}, DrawLand);
    ArtAddFile(TEXTURE_MEADOW, {1024, 1024}, DrawMeadow);
    ArtAddFile(TEXTURE_WATER, {1024, 512}, DrawWater);
    ArtAddFile(TEXTURE_TUFTS, {1024, 128}, DrawTufts);
    ArtAddFile(TEXTURE_WOODS, {1024, 256}, DrawWoods);
    ArtAddFile(TEXTURE_GRASS, {256, 256}, DrawGrass);
    PackAddJob(PackSet);
    ArtAddFile(TEXTURE_GLITTER, {256, 256}, DrawGlitter);
    PackAddJob([] { PackWater(FILE_WATER, false); });
    PackAddJob([] { PackWater(FILE_RICH_WATER, true); });
}
