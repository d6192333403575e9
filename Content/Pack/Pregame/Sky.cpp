/*
 * Paints the evening sky and puts it on a sphere around the scene. Sky mixes air, glow, clouds and
 * sun for one direction, and EveningView lays the mountains over it, also for the lake's mirror
 * image in the land's pictures. Four bands show this view from 5 degrees below the horizon to 40
 * above; the cap over them needs Sky alone, since the mountains end far lower. PackSkyModel has to
 * repeat the mapping of PackBand and PackCap, or seams would open between the pictures.
 */
#include <cmath>

#include "Pack/Art/Canvas.h"
#include "Pack/Pregame/Evening.h"
#include "Pack/Shapes.h"
#include "Text/ConstFile.h"

namespace {

constexpr u32 FILE_SKY = 301069;
constexpr f32 DEGREE = MATH_PI / 180;

f32 Sunward(f32 azimuth) {  // 1: one looks towards the sun, 0: away from it
    return 0.5f + 0.5f * std::cos(azimuth - EVENING_SUN_AZIMUTH);
}

f32 SunDistance(f32 azimuth, f32 elevation) {
    const f32 cosine = std::sin(elevation) * std::sin(EVENING_SUN_ELEVATION) +
                       std::cos(elevation) * std::cos(EVENING_SUN_ELEVATION) * std::cos(azimuth - EVENING_SUN_AZIMUTH);
    // Rounding can carry the cosine slightly past 1 when one looks straight at the sun, and acos
    // would then give NaN.
    return std::acos(std::clamp(cosine, -1.0f, 1.0f));
}

// ---- Clouds: thin banks far away, lit from below ----
f32 CloudCover(f32 x, f32 y) {
    // Noise that shifts the place where the other noise is read, which makes the banks curl. y is
    // read twice as fast as x, so clouds are drawn out sideways to the sun.
    const f32 bend = 0.7f * Noise(x * 0.8f + 3, y * 0.8f + 3, 710);
    return Ease(0.5f, 0.74f, NoiseLayers(x * 0.75f + bend + 9, y * 1.5f + bend + 4, 700, 7));
}

Ink Sky(f32 azimuth, f32 elevation) {
    // Below the horizon `up` stays 0, so the colours of the air go on downwards as they are at its
    // edge.
    const f32 up = std::max(std::sin(elevation), 0.0f), toSun = Sunward(azimuth), glow = toSun * toSun;
    const f32 away = SunDistance(azimuth, elevation);
    const Ink zenith = Mix(Mix(INK_SKY, INK_SHADE, 0.4f), INK_NIGHT, 0.56f);
    const Ink low = Mix(Mix(INK_SHADE, INK_HORIZON, 0.3f), Mix(INK_HORIZON, INK_FIRE, 0.4f), glow);
    const Ink middle = Mix(Mix(INK_SKY, INK_SHADE, 0.55f), Mix(INK_HORIZON, INK_SHADE, 0.4f), glow);
    Ink ink = Mix(Mix(low, middle, Ease(0, 0.3f, up)), zenith, Ease(0.06f, 0.75f, up));
    ink = Mix(ink, INK_FIRE, 0.6f * glow * std::exp(-up * 8));  // the sun's own colour, through much air
    ink = Mix(ink, Mix(INK_ROOF, INK_SHADE, 0.6f), 0.4f * (1 - toSun) * std::exp(-up * 7));
    ink = AddLight(ink, Mix(INK_SUN, INK_FIRE, 0.3f), 0.22f * std::exp(-away * 4) + 0.3f * std::exp(-away * 14));

    // On a plane above one's head, drawn out across the view towards the sun.
    const f32 reach = 1 / (up + 0.12f), turn = azimuth - EVENING_SUN_AZIMUTH;
    const f32 x = std::sin(turn) * reach, y = std::cos(turn) * reach;
    // The 0.12 in `reach` keeps the plane finite: 8.3 at the horizon and 0.9 overhead. Near the
    // horizon the pattern is squeezed together, and the clouds fade out there.
    const f32 cover = CloudCover(x, y) * Ease(0.02f, 0.16f, up);
    if (cover > 0) {
        // y grows towards the sun. If there is less cloud a step further that way, this spot faces
        // the light: 0.6 here against 0.3 there gives 0.92, nearly all of the lit colour.
        const f32 edge = std::clamp(0.5f + (cover - CloudCover(x, y + 0.12f)) * 1.4f, 0.0f, 1.0f);
        const Ink lit = Mix(Mix(INK_HORIZON, INK_SHADE, 0.5f), Mix(INK_SUN, INK_FIRE, 0.45f), glow);
        const Ink dark = Mix(Mix(INK_SHADE, INK_NIGHT, 0.42f), Mix(INK_ROOF, INK_SHADE, 0.5f), toSun * 0.8f);
        ink = Mix(ink, Mix(dark, lit, edge), cover * 0.75f);
    }
    return Mix(ink, INK_SUN, Ease(0.034f, 0.027f, away));
}

// ---- Mountains, one range behind the other ----
struct Range {
    f32 low, high;  // degrees
    f32 waves;      // around the view, a power of two
    f32 haze;
    f32 rough;
    u32 seed;
};
// From the farthest to the nearest, because EveningView paints them in this order, one over the
// other. Towards the front they get lower and less hazy.
constexpr Range s_ranges[] = {
    {5.0f, 8.5f, 16, 0.80f, 1.0f, 720},
    {3.4f, 6.5f, 16, 0.62f, 0.9f, 740},
    {2.2f, 4.2f, 32, 0.42f, 0.6f, 760},
};

f32 RangeHeight(const Range& range, f32 azimuth) {
    f32 height = 0, weight = 0.5f, waves = range.waves;
    for (u32 octave = 0; octave < 7; ++octave, waves *= 2) {
        // The noise repeats after `waves` steps, which is one turn, so the crest closes where the
        // azimuth jumps from half a turn to minus half a turn. This needs whole numbers of waves.
        f32 noise = Noise(azimuth / (2 * MATH_PI) * waves, 0.5f, range.seed + octave, static_cast<i32>(waves));
        // Folds the noise at its middle: 0.5 becomes 1 and 0.2 becomes 0.4, which makes sharp
        // crests. The three finest octaves stay smooth.
        if (octave < 4) noise = std::lerp(noise, 1 - std::fabs(2 * noise - 1), range.rough);  // ridges
        height += weight * noise;
        weight *= 0.47f;
    }
    // Lower where the sun goes down, so that the valley opens.
    const f32 gap = 1 - 0.5f * std::exp(8 * (std::cos(azimuth - EVENING_SUN_AZIMUTH) - 1));
    // Straight towards the sun `gap` halves the height; a quarter of a turn away it is practically
    // 1.
    return (range.low + range.high * (height - 0.35f) * 1.6f) * gap * DEGREE;
}

Ink RangeInk(const Range& range, f32 azimuth, f32 elevation, f32 top) {
    const f32 toSun = Sunward(azimuth), below = (top - elevation) / DEGREE;
    const f32 turns = azimuth / (2 * MATH_PI);
    const f32 relief = Noise(turns * 256 + below * 0.9f, below * 1.3f, range.seed + 10, 256) * 0.6f +
                       Noise(turns * 1024 - below * 1.7f, below * 3.1f, range.seed + 11, 1024) * 0.4f;
    // In front of the sun one sees their shade, on the other side its last light.
    const f32 lit = Ease(0.45f, 0.75f, relief) * (1 - toSun) * std::exp(-below * 0.25f);
    const Ink wood = Mix(INK_LEAVES, INK_SHADE, 0.5f);
    Ink ink = Mix(Mix(wood, INK_ROCK, range.rough * 0.5f), INK_NIGHT, 0.5f - 0.25f * relief);
    ink = Mix(ink, Mix(INK_FIRE, INK_ROCK, 0.45f), lit * 0.75f);
    // Grows with the depth below the crest: the first range has 0.8 at its top and 0.93 five
    // degrees lower.
    const f32 mist = 1 - (1 - range.haze) * std::exp(-below * 0.22f);  // lies in the valleys
    return Mix(ink, EveningHaze(azimuth), mist);
}

// ---- Textures: four pictures around, and one above ----
constexpr f32 BAND_LOW = -5 * DEGREE, BAND_HIGH = 40 * DEGREE;
constexpr u32 BAND_WIDTH = 1024, BAND_HEIGHT = 512, CAP_SIZE = 1024;
constexpr u32 BANDS = 4;
constexpr f32 BAND_ANGLE = 2 * MATH_PI / BANDS;
constexpr f32 RADIUS = 30000;

f32 Dither(u32 x, u32 y) {  // hides the steps between the few colours of a block
    return (Noise(static_cast<f32>(x) * 0.97f, static_cast<f32>(y) * 0.97f, 790) - 0.5f) * 0.012f;
}

void PackBand(u32 band) {
    CCanvas canvas({BAND_WIDTH, BAND_HEIGHT});
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        // Half a pixel at each side is shared with the neighbour.
        const f32 azimuth = BAND_ANGLE * (static_cast<f32>(band) + (p.x - 0.5f) / (canvas.Width() - 1)) - MATH_PI;
        const f32 elevation = std::lerp(BAND_HIGH, BAND_LOW, (p.y - 0.5f) / (canvas.Height() - 1));
        const f32 dither = Dither(x, y);
        canvas.Blend(x, y, AddLight(EveningView(azimuth, elevation, BAND_ANGLE / BAND_WIDTH), {1, 1, 1}, dither), 1);
    });
    PackStore(FILE_PREGAME_TEXTURES + band, canvas.Encode());
}

void PackCap() {
    CCanvas canvas({CAP_SIZE, CAP_SIZE});
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        const Coord2f way{(p.x - CAP_SIZE / 2) / (CAP_SIZE / 2 - 2), (p.y - CAP_SIZE / 2) / (CAP_SIZE / 2 - 2)};
        // The circle of radius 1 is the upper edge of the bands, 510 pixels from the middle. The
        // corners lie beyond it and are not shown, but are painted too, so that filtering at the
        // rim finds sky.
        const f32 elevation = MATH_PI / 2 - Length(way) * (MATH_PI / 2 - BAND_HIGH);
        canvas.Blend(x, y, AddLight(Sky(std::atan2(way.x, way.y), elevation), {1, 1, 1}, Dither(x, y)), 1);
    });
    PackStore(FILE_PREGAME_TEXTURES + BANDS, canvas.Encode());
}

Coord3f OnSphere(f32 azimuth, f32 elevation) {
    return Coord3f{std::sin(azimuth) * std::cos(elevation), std::cos(azimuth) * std::cos(elevation),
                   -std::sin(elevation)} *
           RADIUS;
}

void PackSkyModel() {
    StoredModel sky;
    for (u32 i = 0; i <= BANDS; ++i) {
        sky.texturePaths.push_back(PackFileName(FILE_PREGAME_TEXTURES + i));
        sky.materials.push_back({.layers = {{.texture = i, .texFlags = LAYER_CLAMP}}});
        StoredMesh& mesh = ShapeAddMesh(&sky, i);
        constexpr f32 COLUMNS = 12, ROWS = 6;
        const f32 from = static_cast<f32>(i) * BAND_ANGLE - MATH_PI;
        if (i < BANDS)
            ShapeGrid(
                &mesh, COLUMNS, ROWS,
                [&](f32 column, f32 row) {
                    return OnSphere(from + column / COLUMNS * BAND_ANGLE, std::lerp(BAND_HIGH, BAND_LOW, row / ROWS));
                },
                [&](f32 column, f32 row, u32) {
                    // From the centre of the first pixel to that of the last, as PackBand has
                    // painted them. Neighbouring bands hold the same colours there, apart from the
                    // dither.
                    return Coord2f{std::lerp(0.5f, BAND_WIDTH - 0.5f, column / COLUMNS) / BAND_WIDTH,
                                   std::lerp(0.5f, BAND_HEIGHT - 0.5f, row / ROWS) / BAND_HEIGHT};
                });
        else
            ShapeGrid(
                &mesh, BANDS * COLUMNS, ROWS,
                [&](f32 column, f32 row) {
                    // As many columns as the four bands have together, from the same azimuth on,
                    // so that the corners of cap and bands coincide at 40 degrees.
                    return OnSphere(column / COLUMNS * BAND_ANGLE - MATH_PI,
                                    std::lerp(MATH_PI / 2, BAND_HIGH, row / ROWS));
                },
                [&](f32 column, f32 row, u32) {
                    const f32 azimuth = column / COLUMNS * BAND_ANGLE - MATH_PI;
                    // At the rim 510 / 1024, the radius that PackCap gives to the bands' upper
                    // edge.
                    const f32 out = row / ROWS * (CAP_SIZE / 2 - 2) / CAP_SIZE;
                    return Coord2f{0.5f + std::sin(azimuth) * out, 0.5f + std::cos(azimuth) * out};
                });
    }
    sky.extents.push_back({0, RADIUS, RADIUS, 0});
    PackStore(FILE_SKY, sky.Write());
}

}  // namespace

Ink EveningHaze(f32 azimuth) {
    const f32 toSun = Sunward(azimuth);
    return Mix(Mix(INK_SHADE, INK_NIGHT, 0.15f), Mix(INK_HORIZON, INK_FIRE, 0.55f), toSun * toSun);
}

Ink EveningView(f32 azimuth, f32 elevation, f32 pixel) {
    Ink ink = Sky(azimuth, elevation);
    for (const Range& range : s_ranges) {
        // How far the crest is above this direction, in pixels. The half makes a pixel whose
        // centre lies on the crest half covered, which smooths the outline.
        const f32 top = RangeHeight(range, azimuth), cover = (top - elevation) / pixel + 0.5f;
        if (cover > 0) ink = Mix(ink, RangeInk(range, azimuth, elevation, top), std::min(cover, 1.0f));
    }
    return ink;
}

void PackEveningSky() {
    for (u32 band = 0; band < BANDS; ++band)
        PackAddJob([band] { PackBand(band); });
    PackAddJob(PackCap);
    PackAddJob(PackSkyModel);
}
