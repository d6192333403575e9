/*
 * Renders one picture by marching rays over height grids and writes it to standard output as a
 * JPEG. Before main runs, three grids are filled in the order of their declaration, each later one
 * reading those before it: bare land, land with trees, and sunlight. For each pixel main averages
 * four rays from Look, which chooses between water, land, tower and sky. Water sends one mirrored
 * ray through Meet and Shade, and these never call Water, so reflection stops after one bounce.
 * Colours stay proportional to light until Expose turns them into bytes. The randomness comes from
 * Hash alone, so a run can be repeated.
 */
#include <algorithm>
#include <cstdio>
#include <thread>
#include <vector>

#include "Base/Math.h"
#include "Platform/PlatJpeg.h"

// Paints the lake with the tower that stands behind the update window:
//
//   MakeLandscape >Source/Setup/Art/Background.jpg
//
// Everything follows from a height function: rays from the eye meet land, trees, tower or water, and haze and one low
// sun do the rest. x goes to the right, y into the picture, z up; the water lies at 0.

namespace {

constexpr u32 WIDTH = 2000, HEIGHT = 1322;

// ---- Numbers and noise ----

f32 Mix(f32 a, f32 b, f32 t) {
    return a + (b - a) * t;
}
Coord3f Mix(const Coord3f& a, const Coord3f& b, f32 t) {
    return a + (b - a) * t;
}
Coord3f Times(const Coord3f& a, const Coord3f& b) {
    return {a.x * b.x, a.y * b.y, a.z * b.z};
}
// Rises from 0 to 1 between the two limits, with no slope at either end. Limits in falling order
// reverse it: Smooth(26, 6, x) is 1 up to 6 and 0 from 26. They must differ, or the division
// fails.
f32 Smooth(f32 from, f32 to, f32 x) {
    const f32 t = std::clamp((x - from) / (to - from), 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}

f32 Hash(i32 x, i32 y, u32 seed = 0) {  // 0 to 1
    u32 h = static_cast<u32>(x) * 0x8DA6B343 ^ static_cast<u32>(y) * 0xD8163841 ^ seed * 0xCB1AB31F;
    h = (h ^ h >> 15) * 0x2C1B3C6D;
    h = (h ^ h >> 12) * 0x297A2D39;
    // The last shift leaves 24 bits, as many as an f32 holds exactly, and the divisor is 2 to the
    // 24th. The result can therefore be 0 but stays below 1.
    return static_cast<f32>((h ^ h >> 15) >> 8) / 16777216;
}
i32 Cell(f32 x) {
    // Rounds down, where a bare cast would round towards zero: -0.5 belongs to cell -1, not to
    // cell 0, which would otherwise be twice as wide.
    return static_cast<i32>(std::floor(x));
}
f32 Noise(f32 x, f32 y, u32 seed = 0) {
    const i32 i = Cell(x), j = Cell(y);
    // This curve has no slope and no curvature at 0 and 1, so neighbouring cells join without
    // visible creases.
    const auto ease = [](f32 t) { return t * t * t * (t * (t * 6 - 15) + 10); };
    const f32 u = ease(x - std::floor(x)), v = ease(y - std::floor(y));
    return Mix(Mix(Hash(i, j, seed), Hash(i + 1, j, seed), u), Mix(Hash(i, j + 1, seed), Hash(i + 1, j + 1, seed), u),
               v);
}
// Octaves of noise, each turned against the one before; with `ridges` the middle values become crests.
f32 Octaves(f32 x, f32 y, u32 count, u32 seed, bool ridges = false) {
    f32 sum = 0, weight = 1;
    for (f32 amplitude = 0.5f; count; --count, ++seed, amplitude /= 2) {
        f32 value = Noise(x, y, seed);
        if (ridges) {
            // A value of 0.5 becomes 1, and 0 or 1 becomes 0. The square sharpens the crest, and
            // the weight passes it on, so finer octaves show on ridges and fade in valleys.
            value = 1 - std::abs(2 * value - 1);
            value *= value;
            sum += amplitude * value * weight;
            weight = std::min(value * 1.4f, 1.0f);
        } else {
            sum += amplitude * value;
        }
        const f32 oldX = x;
        // Doubles the frequency and turns by about 37 degrees, since 1.6 and 1.2 are the sides of
        // a triangle whose longest side is 2. The second line needs the old x, which this one
        // overwrites.
        x = 1.6f * x + 1.2f * y + 17;
        y = 1.6f * y - 1.2f * oldX + 31;
    }
    return sum;
}

// ---- Colours, in proportion to light ----

Coord3f Color(GrColor color) {
    // Undoes the display curve, which Expose applies again at the end: a byte of 128 becomes about
    // 0.22.
    const auto linear = [color](u32 bit) { return std::pow(static_cast<f32>(color >> bit & 255) / 255, 2.2f); };
    return {linear(16), linear(8), linear(0)};
}
// Points towards the sun: left, into the picture and up. The sunlight grid reads it while it is
// being built, so it must be defined above that grid.
const Coord3f SUN = MathNormalize(Coord3f{-0.62f, 0.50f, 0.42f});
const Coord3f SUNLIGHT = Color(0xFFE2B0) * 2.5f, SHADE = Color(0x6E86A8) * 0.75f;

f32 TowardsSun(const Coord3f& direction) {
    return std::max(0.0f, MathDot(direction, SUN));
}

Coord3f Sky(const Coord3f& ray) {
    const f32 towardsSun = TowardsSun(ray);
    Coord3f color = Mix(Color(0xF0DDB4), Color(0x5E93C4), 1 - std::exp(-4.2f * std::max(ray.z, 0.0f))) +
                    SUNLIGHT * (0.16f * std::pow(towardsSun, 6.0f) + 0.35f * std::pow(towardsSun, 60.0f));
    if (ray.z <= 0.01f) return color;
    // Projects the ray onto a flat layer of clouds. The added 0.09 limits how far the pattern
    // stretches near the horizon.
    const f32 distance = 2.14f / (ray.z + 0.09f);
    const auto cloud = [&](f32 x, f32 y, u32 octaves) {
        return Octaves(x + 0.6f * Octaves(ray.x * distance, ray.y * distance, 3, 5), y * 1.5f, octaves, 41);
    };
    const f32 here = cloud(ray.x * distance, ray.y * distance, 7);
    const f32 sunwards = cloud(ray.x * distance + SUN.x * 0.35f, ray.y * distance + SUN.y * 0.35f, 6);
    // Compares the density here with that a little nearer the sun. Thinner cloud on that side
    // means a lit edge: a difference of 0.1 raises the light from 0.62 to 0.94.
    const f32 light = std::clamp(0.62f + (here - sunwards) * 3.2f, 0.0f, 1.0f);
    return Mix(color, Mix(Color(0x9FB0C6), Color(0xFFF3DC) * 1.25f, light),
               0.88f * Smooth(0.47f, 0.74f, here) * Smooth(0, 0.16f, ray.z));
}

Coord3f Haze(const Coord3f& color, const Coord3f& ray, f32 distance, f32 z) {
    // Haze thins with height, up to z = 3900. Over a distance of 21000 it covers about 68 percent
    // at the water and 33 percent up there.
    const f32 thinner = std::clamp(z / 5200, 0.0f, 0.75f);
    const Coord3f haze = Mix(Color(0xB9CBDA), Color(0xF4DDB2) * 1.15f, 0.3f + 0.6f * std::pow(TowardsSun(ray), 3.0f));
    return Mix(color, haze, 1 - std::exp(-distance / 21000 * (1.15f - thinner)));
}

// ---- The land ----

constexpr i32 CELLS = 3072;
// One cell is 8 units wide. The grid is centred on x = 0 and begins at y = -600, just behind the
// eye in main.
constexpr f32 SIZE = 24576, CELL = SIZE / CELLS, NEAREST = -600;
constexpr f32 ISLE_X = 980, ISLE_Y = 2500, TOWER_RADIUS = 72;

f32 Ground(f32 x, f32 y) {
    const f32 far = Smooth(7000, 19000, y + 0.25f * std::abs(x));
    const f32 side = Smooth(900, 6200, std::abs(x + 300 * std::sin(y / 2600)));
    f32 height = -190 + 560 * (Octaves(x / 2600, y / 2600, 7, 3) - 0.35f);
    height += side * 1500 * Octaves(x / 3400, y / 3400, 6, 11) + side * side * 600;
    height += far * 5600 * Octaves(x / 7800 + 3.7f, y / 7800 + 1.2f, 9, 23, true);
    const f32 lakeX = (x - 250) / 1900, lakeY = (y - 5200) / 2700;
    height -= 330 * std::exp(-lakeX * lakeX - lakeY * lakeY);
    const f32 fromIsle =
        std::hypot((x - ISLE_X) / 1.25f, y - ISLE_Y) * (0.72f + 0.56f * Octaves(x / 420, y / 420, 5, 8));
    // The isle is a cone with noise, and max lets it raise the land but never lower it. Without
    // the noise it stands at 105 in the middle and at -39 where fromIsle is 420, below the water.
    return std::max(height, 105 - 0.2f * fromIsle - 60 * Smooth(230, 420, fromIsle) +
                                70 * (Octaves(x / 150, y / 150, 5, 9) - 0.5f));
}

// The crown of a tree above a point, or 0. Each square of 58 units has room for one.
f32 Tree(f32 x, f32 y, f32 ground) {
    constexpr f32 SQUARE = 58;
    if (ground < 25 || ground > 1900) return 0;
    const f32 fromTower = std::hypot(x - ISLE_X, y - ISLE_Y);
    const f32 forest = fromTower < 560 ? 0.5f + 0.1f * Noise(x / 150, y / 150)
                                       : Octaves(x / 1500, y / 1500, 4, 77) + 0.25f * Smooth(200, 900, ground);
    f32 height = 0;
    // Crowns reach at most 32 units from their stems, less than one square, so the neighbouring
    // squares are enough to search. The test of fromTower keeps a clearing around the tower.
    for (i32 j = Cell(y / SQUARE) - 1; fromTower > 190 && j <= Cell(y / SQUARE) + 1; ++j) {
        for (i32 i = Cell(x / SQUARE) - 1; i <= Cell(x / SQUARE) + 1; ++i) {
            // Where forest is 0.5 or less the limit is 0 and practically no square has a tree;
            // from 0.62 on, about 95 in 100 have one.
            if (Hash(i, j, 7) > 0.95f * Smooth(0.5f, 0.62f, forest)) continue;
            const f32 treeX = (static_cast<f32>(i) + 0.15f + 0.7f * Hash(i, j, 5)) * SQUARE;
            const f32 treeY = (static_cast<f32>(j) + 0.15f + 0.7f * Hash(i, j, 6)) * SQUARE;
            const f32 fromStem = std::hypot(x - treeX, y - treeY) / (19 + 13 * Hash(i, j, 8));
            if (fromStem < 1) height = std::max(height, (85 + 75 * Hash(i, j, 9)) * (1 - std::pow(fromStem, 1.25f)));
        }
    }
    return height;
}

template <class Function>
void InParallel(i32 count, Function function) {
    // The threads join when this vector is destroyed, so the function returns only after all the
    // work is done. That keeps the caller's variables, which the work refers to, alive long
    // enough.
    std::vector<std::jthread> threads;
    const i32 workers = static_cast<i32>(std::max(1u, std::thread::hardware_concurrency()));
    for (i32 worker = 0; worker < workers; ++worker)
        threads.emplace_back([=] {
            // Rows are dealt out in turn: of 8 workers, number 1 takes 1, 9, 17 and so on. This
            // spreads costly regions evenly. The calls run at the same time, so each must write to
            // its own row only.
            for (i32 i = worker; i < count; i += workers)
                function(i);
        });
}

class CGrid {  // of values over the land
public:
    template <class Function>
    explicit CGrid(Function function) : m_values(CELLS * CELLS) {
        InParallel(CELLS, [&](i32 j) {
            for (i32 i = 0; i < CELLS; ++i)
                m_values[j * CELLS + i] =
                    function(static_cast<f32>(i) * CELL - SIZE / 2, static_cast<f32>(j) * CELL + NEAREST);
        });
    }
    f32 At(f32 x, f32 y) const {
        const f32 u = (x + SIZE / 2) / CELL, v = (y - NEAREST) / CELL;
        const i32 i = Cell(u), j = Cell(v);
        // Blending needs the next column and row, so the last ones do not count as inside. Beyond
        // the edge the land is immensely deep, so rays there meet nothing and the sun is not
        // blocked.
        if (i < 0 || j < 0 || i >= CELLS - 1 || j >= CELLS - 1) return -1e9f;
        const f32* const row = &m_values[j * CELLS + i];
        const f32 s = u - static_cast<f32>(i);
        return Mix(Mix(row[0], row[1], s), Mix(row[CELLS], row[CELLS + 1], s), v - static_cast<f32>(j));
    }
    Coord3f Normal(f32 x, f32 y, f32 step) const {
        // The slope is left undivided, with 2 * step as the upward part. Land that rises 16 units
        // over a step of 8 to each side gives (-16, 0, 16), a tilt of 45 degrees.
        return MathNormalize(Coord3f{At(x - step, y) - At(x + step, y), At(x, y - step) - At(x, y + step), 2 * step});
    }

private:
    std::vector<f32> m_values;
};

const CGrid s_ground(Ground);
const CGrid s_top([](f32 x, f32 y) {  // with the trees
    const f32 ground = s_ground.At(x, y);
    return ground + Tree(x, y, ground);
});
const CGrid s_sunlight([](f32 x, f32 y) {  // 0 in shadow
    // The lift of 3 units keeps a point from being shaded by its own surface.
    const f32 z = s_top.At(x, y) + 3;
    f32 light = 1;
    for (f32 t = 10; t < 2600 && light > 0; t *= 1.09f) {
        const f32 above = z + SUN.z * t - s_top.At(x + SUN.x * t, y + SUN.y * t);
        // The edge of a shadow softens with the distance of what casts it. At t = 100 the divisor
        // is 9.5, so light goes from none to full as the sun's ray passes from 4.75 below the land
        // to 4.75 above it.
        light = std::min(light, std::clamp(0.5f + above / (t * 0.035f + 6), 0.0f, 1.0f));
    }
    return light;
});

// ---- What a ray meets ----

enum EKind { NOTHING, GROUND, TREE, TOWER };
struct Hit {
    EKind kind = NOTHING;
    f32 distance = 1e9f;
    Coord3f point, normal;
};

Hit MeetLand(const Coord3f& eye, const Coord3f& ray) {
    for (f32 t = 20, last = t; t < 25500;) {
        const Coord3f point = eye + ray * t;
        const f32 above = point.z - s_top.At(point.x, point.y);
        if (above < 0) {
            // The surface lies between last, above it, and t, below it. Nine halvings narrow that
            // gap to a 512th, and t stays on the lower side.
            for (u32 i = 0; i < 9; ++i) {
                const f32 middle = (last + t) / 2;
                const Coord3f between = eye + ray * middle;
                (between.z < s_top.At(between.x, between.y) ? t : last) = middle;
            }
            const Coord3f found = eye + ray * t;
            const bool isTree = s_top.At(found.x, found.y) > s_ground.At(found.x, found.y) + 2;
            return {isTree ? TREE : GROUND, t, found, s_top.Normal(found.x, found.y, CELL * (1 + t / 9000))};
        }
        if (point.z > 5200 && ray.z > 0) break;
        last = t;
        // Steps grow with distance and with height above the land, so open air is crossed quickly.
        // A large step can pass over a thin crest; larger factors are faster but coarser.
        t += std::max({2.0f, t * 0.0011f, above * 0.22f});
    }
    return {};
}

// A hollow cylinder whose wall has lost its upper part, with windows.
Hit MeetTower(const Coord3f& eye, const Coord3f& ray) {
    static const f32 s_foot = s_ground.At(ISLE_X, ISLE_Y);
    const f32 x = eye.x - ISLE_X, y = eye.y - ISLE_Y;
    const f32 a = ray.x * ray.x + ray.y * ray.y, b = x * ray.x + y * ray.y;
    const f32 root = b * b - a * (x * x + y * y - TOWER_RADIUS * TOWER_RADIUS);
    // Also catches a vertical ray, for which a, b and root are all 0, before the division by a.
    if (root <= 0) return {};
    // The nearer wall comes first. Where it is broken away or has a window, the loop goes on to
    // the far wall, seen from inside.
    for (const f32 side : {-1.0f, 1.0f}) {
        const f32 t = (-b + side * std::sqrt(root)) / a;
        if (t < 1) continue;
        const Coord3f point = eye + ray * t;
        const f32 angle = std::atan2(point.y - ISLE_Y, point.x - ISLE_X);
        const f32 wall = s_foot + 350 - 95 * Smooth(0.1f, 1, std::sin(angle + 0.9f)) -
                         60 * Smooth(0.3f, 0.9f, Noise(angle * 2.2f + 9, 3)) -
                         8 * Hash(Cell(angle * TOWER_RADIUS / 17), 9);
        const bool isWindow = std::abs(std::remainder(angle + 1.75f, 1.3f)) * TOWER_RADIUS < 6 &&
                              std::abs(std::remainder(point.z - s_foot - 60, 130.0f)) < 22;
        // The broken edge is rounded down to whole rows of 12, the height of the stones in Stones:
        // a wall of 347 ends at 336.
        if (isWindow || point.z > std::floor(wall / 12) * 12 || point.z < s_foot - 60) continue;
        // Turns the normal outwards on the near wall and inwards on the far one, towards the
        // viewer in both cases. Division by the radius makes its length 1.
        const f32 out = -side / TOWER_RADIUS;
        return {TOWER, t, point, {out * (point.x - ISLE_X), out * (point.y - ISLE_Y), 0}};
    }
    return {};
}

Hit Meet(const Coord3f& eye, const Coord3f& ray) {
    const Hit land = MeetLand(eye, ray), tower = MeetTower(eye, ray);
    return tower.distance < land.distance ? tower : land;
}

// ---- What it looks like ----

Coord3f Stones(const Coord3f& p) {
    const f32 around = std::atan2(p.y - ISLE_Y, p.x - ISLE_X) * TOWER_RADIUS, row = std::floor(p.z / 12);
    // Odd rows are shifted by half a stone, as in masonry; stones are 19 units wide and 12 high.
    const f32 along = around / 19 + 0.5f * std::fmod(row, 2.0f);
    const f32 fromJoint = std::min(std::abs(along - std::round(along)) * 19, std::abs(std::remainder(p.z, 12.0f)));
    const f32 stain = Octaves(around / 30, p.z / 30, 5, 6);
    const Coord3f stone =
        Mix(Color(0x7E7B74), Color(0xBFAF90), 0.25f + 0.45f * Hash(Cell(along), Cell(row), 4) + 0.3f * stain) *
        (0.55f + 0.45f * Smooth(0, 1.6f, fromJoint));
    const f32 damp = 0.25f * Smooth(120, 0, p.z - s_ground.At(ISLE_X, ISLE_Y));
    return Mix(stone, Color(0x5F7038), 0.8f * Smooth(0.52f, 0.66f, stain + damp));
}

Coord3f Leaves(const Coord3f& p, f32 ground, f32 fine, f32 wide) {
    Coord3f color = Mix(Color(0x3F5C2C), Color(0x7E8A3E), std::clamp(fine * 1.1f + (wide - 0.5f) * 1.2f, 0.0f, 1.0f));
    if (Hash(Cell(p.x / 58), Cell(p.y / 58), 3) > 0.93f) color = Mix(color, Color(0xB98A3C), 0.55f);
    return color * (0.45f + 0.55f * std::clamp((p.z - ground) / 90, 0.0f, 1.0f)) * (ground > 700 ? 0.8f : 1.0f);
}

Coord3f Soil(const Coord3f& p, f32 ground, f32 fine, f32 wide) {
    // The upward part of the normal: 1 on flat land and less on slopes. Steep places turn to bare
    // rock and hold no snow.
    const f32 level = s_ground.Normal(p.x, p.y, 30).z;
    const Coord3f grass = Mix(Color(0x66803D), Color(0xB3A55A), Smooth(0.32f, 0.62f, wide + 0.25f * (fine - 0.5f)));
    const f32 bare = std::max(Smooth(0.80f, 0.66f, level + 0.1f * (fine - 0.5f)),
                              0.9f * Smooth(1300, 2100, ground + 700 * (fine - 0.5f)));
    Coord3f color = Mix(grass * (0.75f + 0.5f * fine), Mix(Color(0x6F7177), Color(0xA79F92), fine), bare);
    color = Mix(color, Color(0xF4F3F0),
                Smooth(2500, 3100, ground + 900 * (wide - 0.5f)) * Smooth(0.55f, 0.78f, level + 0.08f * fine));
    return Mix(color, Color(0xB9A67C), 0.8f * Smooth(26, 6, ground));
}

Coord3f Shade(const Hit& hit, const Coord3f& ray) {
    const Coord3f& p = hit.point;
    const f32 ground = s_ground.At(p.x, p.y);
    const f32 fine = Octaves(p.x / 55, p.y / 55, 5, 91), wide = Octaves(p.x / 700, p.y / 700, 4, 93);
    Coord3f normal = hit.normal, color;
    f32 sunlight = s_sunlight.At(p.x, p.y);
    if (hit.kind == TOWER) {
        color = Stones(p);
        // The grids know nothing of the tower, so the value read above belongs to the land at its
        // foot.
        sunlight = 1;
    } else if (hit.kind == TREE) {
        color = Leaves(p, ground, fine, wide);
        sunlight = 0.25f + 0.75f * sunlight;
        // Bumps get wider with distance, from 8 units near the eye to 18 at 9000, so that they do
        // not shrink to grain finer than a pixel.
        const f32 twig = 8 + hit.distance / 900;
        const auto bend = [&](f32 x, f32 y, u32 seed) { return 1.5f * (Noise(x / twig, y / twig, seed) - 0.5f); };
        normal = MathNormalize(normal +
                               Coord3f{bend(p.x, p.y + p.z, 51), bend(p.x, p.y + p.z, 52), bend(p.x + p.z, p.y, 53)});
    } else {
        color = Soil(p, ground, fine, wide);
    }
    const Coord3f light =
        SUNLIGHT * (TowardsSun(normal) * sunlight) + SHADE * (0.55f + 0.45f * normal.z) + Color(0x86753F) * 0.1f;
    return Haze(Times(color, light), ray, hit.distance, p.z);
}

Coord3f Water(const Coord3f& p, const Coord3f& ray, f32 distance) {
    constexpr f32 STEP = 1.5f;
    const auto wave = [](f32 x, f32 y) {
        return Octaves(x / 46, y / 15, 4, 61) * 1.6f + Octaves(x / 210, y / 70, 3, 67) * 3.5f;
    };
    // Waves flatten with distance, to half at 1400, where they would otherwise be too fine for the
    // rays and turn to noise.
    const f32 calm = 1 / (1 + distance / 1400), here = wave(p.x, p.y);
    const Coord3f normal = MathNormalize(
        Coord3f{(here - wave(p.x + STEP, p.y)) * 0.22f * calm, (here - wave(p.x, p.y + STEP)) * 0.12f * calm, STEP});
    Coord3f mirrored = ray - normal * (2 * MathDot(ray, normal));
    // A tilted wave can send the mirrored ray below the surface; this keeps it just above the
    // horizon.
    mirrored.z = std::max(mirrored.z, 0.004f);
    mirrored = MathNormalize(mirrored);
    const Hit hit = Meet(p + Coord3f{0, 0, 1}, mirrored);
    // Schlick's approximation of reflection: 0.06 when looking straight down, rising towards 1 at
    // a grazing angle. The rest shows the water's own colour, which reaches its deepest at 60
    // units.
    const f32 mirror = 0.06f + 0.94f * std::pow(1 - std::max(0.0f, -MathDot(ray, normal)), 5.0f);
    const f32 depth = std::clamp(-s_ground.At(p.x, p.y) / 60, 0.0f, 1.0f);
    const Coord3f color = Mix(Mix(Color(0x7C8A6A) * 0.8f, Color(0x1F4A58) * 0.55f, depth),
                              hit.kind ? Shade(hit, mirrored) : Sky(mirrored), std::min(mirror * 1.05f, 0.92f));
    return Haze(color, ray, distance, 0) + SUNLIGHT * (1.2f * std::pow(TowardsSun(mirrored), 260.0f));
}

Coord3f Look(const Coord3f& eye, const Coord3f& ray) {
    const Hit hit = Meet(eye, ray);
    // Where the ray crosses z = 0: from a height of 330 with a slope of -0.1 that is at 3300. Land
    // below the water is hit later than this, so the water covers it.
    const f32 toWater = ray.z < 0 ? -eye.z / ray.z : 1e9f;
    if (toWater < 26000 && toWater < hit.distance) return Water(eye + ray * toWater, ray, toWater);
    return hit.kind ? Shade(hit, ray) : Sky(ray);
}

u32 Expose(f32 light) {  // as film does
    light = std::max(0.0f, light * 1.1f - 0.035f);
    // Bright light levels off instead of clipping hard. The curve tends to about 1.03, so the
    // result is limited to 1 before it becomes a byte.
    light = light * (2.51f * light + 0.03f) / (light * (2.43f * light + 0.59f) + 0.14f);
    return MathRoundToUnsigned(255 * std::pow(std::min(light, 1.0f), 1 / 2.2f));
}

}  // namespace

int main() {
    constexpr Coord3f EYE = {-250, -520, 330};
    constexpr u32 RAYS = 2;  // across a pixel, and down
    std::vector<u32> pixels(WIDTH * HEIGHT);
    InParallel(HEIGHT, [&](i32 row) {
        for (u32 column = 0; column < WIDTH; ++column) {
            Coord3f light;
            const f32 left = static_cast<f32>(column), top = static_cast<f32>(row);
            for (u32 i = 0; i < RAYS * RAYS; ++i) {
                const f32 x = (left + (static_cast<f32>(i % RAYS) + 0.5f) / RAYS) / WIDTH - 0.5f;
                // Both axes are divided by WIDTH, which keeps pixels square. The four rays pass at
                // a quarter and three quarters of the pixel in each direction.
                const f32 y = 0.5f * HEIGHT / WIDTH - (top + (static_cast<f32>(i / RAYS) + 0.5f) / RAYS) / WIDTH;
                light += Look(EYE, MathNormalize(Coord3f{x * 1.2f, 1, y * 1.2f - 0.045f})) * (1.0f / (RAYS * RAYS));
            }
            const f32 x = left / WIDTH - 0.5f, y = top / HEIGHT - 0.5f;
            // The factor is 1.07 in the middle and about 0.8 in the corners, where x * x + y * y
            // is 0.5.
            light = light * (1.07f - 0.55f * (x * x + y * y));                   // darker corners
            light = Mix(light, Color(0x0A1624), 0.45f * Smooth(0.2f, 0.5f, y));  // and a quiet ground for texts
            pixels[static_cast<u32>(row) * WIDTH + column] =
                GrColorMake(Expose(light.x), Expose(light.y), Expose(light.z));
        }
    });
    const std::vector<u8> file = PlatJpegEncode(pixels.data(), WIDTH, HEIGHT, 88);
    std::fwrite(file.data(), 1, file.size(), stdout);
}
