/*
 * Paints the pictures of sky and water texel by texel, traces the shores from the height of the
 * land, and fills in the settings that refer to these pictures by file name. Each picture is a
 * function from u and v to an ink, which StoreTexture runs over an image and stores. The direction
 * of the sun is shared by the painted glow, the shading of the clouds and the stored elevation.
 * The shore's environment refers to the same sky files as the valley's, and it is
 * PackValleyEnvironment that stores them.
 */
#include <cmath>

#include "Image/GrImage.h"
#include "Map/Environment/EnvApi.h"
#include "Pack/Art/Canvas.h"
#include "Pack/Map/StoredEnvironment.h"
#include "Pack/PackMap.h"
#include "Pack/Shapes.h"
#include "Pack/Shore.h"
#include "Pack/Valley.h"
#include "Text/ConstFile.h"

// The sky over the valley on a late summer afternoon, its lakes and their shores.

namespace {

enum EAirTexture : u32 {  // files from here on
    AIR_SKY = FILE_MAP_TEXTURES + 20,
    AIR_BANKS = FILE_MAP_TEXTURES + 21,
    AIR_SUN = FILE_MAP_TEXTURES + 22,
    AIR_CLOUDS = FILE_MAP_TEXTURES + 23,
    AIR_RIPPLES = FILE_MAP_TEXTURES + 24,
    AIR_SURF = FILE_MAP_TEXTURES + 25,
};

constexpr f32 SUN_ELEVATION = 35 * MATH_PI / 180;

// getInk(u, v) for each texel, both from 0 to 1, v downwards.
template <class F>
void StoreTexture(u32 fileId, Coord2u dims, F getInk) {
    u8** const bits = GrImageAlloc(GR_FORMAT_ARGB8888, dims);
    GrColor* pixel = reinterpret_cast<GrColor*>(bits[0]);
    // The clamp keeps a value from spilling into the neighbouring channel once the bytes are
    // packed; adding 0.5 rounds, so that 0.5 becomes 128.
    const auto byte = [](f32 value) { return static_cast<u32>(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f); };
    for (u32 y = 0; y < dims.y; ++y)
        for (u32 x = 0; x < dims.x; ++x) {
            // Sampled at the middles of the texels. In a picture that repeats, the first and last
            // columns are then one step apart instead of showing the same point twice.
            const Ink ink = getInk((static_cast<f32>(x) + 0.5f) / static_cast<f32>(dims.x),
                                   (static_cast<f32>(y) + 0.5f) / static_cast<f32>(dims.y));
            *pixel++ = GrColorMake(byte(ink.red), byte(ink.green), byte(ink.blue), byte(ink.alpha));
        }
    // The smaller levels are made from the first, so it has to be filled by now.
    GrImageBuildMips(bits, nullptr, GR_FORMAT_ARGB8888, dims.x, dims.y, 1, 0, 0);
    TArray<u8> file;
    if (!GrImageWrite(file, u"dds", bits, nullptr, GR_FORMAT_ARGB8888, dims, GrImageCalcLevelCount(dims)))
        PackError("Sky and water", "a texture can't be written");
    GrImageFree(bits);
    PackStore(fileId, {file.begin(), file.end()});
}

// ---- Sky ----

// Where a texel of the dome lies as one sees it from the ground; up is positive here.
Coord3f GetSkyDirection(f32 u, f32 v) {
    // The middle of the picture, u = 0.5, looks west, where SUN stands.
    const f32 turn = (1 - u) * 2 * MATH_PI;
    // Straight up at v = 0, then outwards to radius 1 at v = 0.25, then down the side of the dome.
    // Both branches give a height of 0.25 at v = 0.75, so there is no seam; v = 1 is the horizon.
    const f32 radius = std::min(v * 4, 1.0f), height = v > 0.75f ? 1 - v : std::min(0.25f + (0.75f - v) * 1.5f, 1.0f);
    return MathNormalize(Coord3f{std::cos(turn) * radius, std::sin(turn) * radius, height});
}

// Points to the sun, in the west. Its length is 1, so the dot product with a direction is the
// cosine of the angle between them.
const Coord3f SUN = {-std::cos(SUN_ELEVATION), 0, std::sin(SUN_ELEVATION)};

Ink GetSky(f32 u, f32 v) {
    const Coord3f direction = GetSkyDirection(u, v);
    const f32 sunward = std::max(MathDot(direction, SUN), 0.0f);
    const Ink high = Mix(INK_SKY, INK_SHADE, 0.35f * Ease(0.5f, 1, direction.z));
    const Ink sky = Mix(INK_HORIZON, high, std::pow(Ease(-0.02f, 0.36f, direction.z), 0.7f));
    // The sixth power spreads a wide glow, the sixtieth a narrow one: at a cosine of 0.9 the first
    // still has 0.53 of its strength, the second 0.002.
    return Mix(sky, INK_SUN, 0.25f * std::pow(sunward, 6.0f) + 0.35f * std::pow(sunward, 60.0f));
}

// Sums octaves of noise, each twice as fine and half as strong. A given period doubles along with
// the scale, so that the sum still repeats where the first octave does; the default stands for no
// repetition and stays as it is.
f32 Billows(Coord2f at, u32 seed, u32 octaves, i32 period = 0x10000) {  // 0 to 1
    f32 sum = 0, weight = 0.5f;
    for (u32 i = 0; i < octaves; ++i, weight /= 2, at = at * 2, period *= period < 0x10000 ? 2 : 1)
        sum += weight * Noise(at.x, at.y, seed + i, period);
    // The weight left over gives the sum of those used: after three octaves it is 1/16, and 1 -
    // 2/16 = 0.875 = 0.5 + 0.25 + 0.125.
    return sum / (1 - 2 * weight);
}

// Heaps of clouds on a plane, seen from below. What lies towards the sun takes light away.
Ink GetBanks(f32 u, f32 v) {
    const Coord3f direction = GetSkyDirection(u, v);
    const f32 rise = std::max(direction.z, 0.02f);
    // Where the line of sight meets the plane of the clouds: the lower one looks, the farther out,
    // so the heaps shrink towards the horizon. The bound on rise and the 0.12 keep the factor
    // finite there, at most 1.6 / 0.14, about 11.4.
    const Coord2f at = Coord2f{direction.x, direction.y} * (1.6f / (rise + 0.12f));
    const auto density = [](Coord2f p) { return Ease(0.52f, 0.8f, Billows(p, 900, 5)); };
    const f32 here = density(at), shade = density(at + Coord2f{SUN.x, SUN.y} * 0.25f);
    // The banks fade out right at the horizon, and again upwards, until none are left from 0.85
    // on.
    const f32 shown = here * Ease(0.015f, 0.12f, direction.z) * (1 - Ease(0.55f, 0.85f, direction.z));
    const Ink lit = Mix(INK_TEXT, {1, 1, 1}, 0.6f), dark = Mix(INK_SHADE, INK_HORIZON, 0.55f);
    return Mix(lit, dark, std::clamp(0.75f * shade * here + 0.1f, 0.0f, 1.0f)).Alpha(0.9f * shown);
}

// Thin and combed by the wind.
Ink GetVeils(f32 u, f32 v) {
    const Coord3f direction = GetSkyDirection(u, v);
    const Coord2f at = Coord2f{direction.x, direction.y} * (1 / (std::max(direction.z, 0.05f) + 0.1f));
    const f32 bend = Billows(at * 0.8f, 930, 3);
    // The noise runs more than five times as fast along y as along x, which draws it out into
    // streaks from east to west; bend makes them waver.
    const f32 streaks = Billows({at.x * 1.1f + bend, at.y * 6 + 3 * bend}, 940, 4);
    const f32 shown = Ease(0.5f, 0.85f, streaks) * Ease(0.35f, 0.65f, bend) * Ease(0.1f, 0.4f, direction.z);
    return Mix(INK_TEXT, {1, 1, 1}, 0.7f).Alpha(0.4f * shown);
}

Ink GetVeiledSky(f32 u, f32 v) {  // in one picture: each further dome covers the whole sky once more
    const Ink veil = GetVeils(u, v);
    return Mix(GetSky(u, v), veil.Alpha(1), veil.alpha);
}

Ink GetSun(f32 u, f32 v) {
    const f32 distance = 2 * Length({u - 0.5f, v - 0.5f});
    // The distance is 1 at the middle of each edge. The glow has faded to nothing there, so the
    // square outline of the picture doesn't show; the bound at 0 serves the corners, which lie
    // farther out.
    const f32 disc = 1 - Ease(0.1f, 0.14f, distance), glow = std::pow(std::max(1 - distance, 0.0f), 3.0f);
    return Mix(INK_SUN, {1, 1, 1}, 0.3f + 0.7f * disc).Alpha(std::max(disc, 0.6f * glow));
}

// Small clouds that drift with the wind. They repeat.
Ink GetClouds(f32 u, f32 v) {
    constexpr i32 STEPS = 4;
    // Coordinates and period are both STEPS, so the noise at u = 1 is that at u = 0, and likewise
    // for v. A STEPS that differed between the two would show as a seam.
    const auto density = [](Coord2f p) { return Ease(0.56f, 0.82f, Billows(p * STEPS, 950, 5, STEPS)); };
    // Looks a little towards the sun for cloud that would shade this one. SUN.y is 0, so v needs
    // no shift.
    const f32 here = density({u, v}), shade = density({u + SUN.x * 0.03f, v});
    const Ink lit = Mix(INK_TEXT, {1, 1, 1}, 0.6f), dark = Mix(INK_SHADE, INK_HORIZON, 0.5f);
    return Mix(lit, dark, 0.7f * shade * here).Alpha(0.85f * here);
}

// ---- Water ----

// A net of light lines.
Ink GetRipples(f32 u, f32 v) {
    constexpr i32 STEPS = 8;
    const f32 bend = 0.6f * Billows({u * STEPS, v * STEPS}, 960, 3, STEPS);
    const auto ridge = [&](i32 steps, u32 seed) {
        const Coord2f at = Coord2f{u, v} * static_cast<f32>(steps) + Coord2f{bend, bend};
        // Peaks where the noise passes 0.5, and the ninth power leaves a thin line of it: noise of
        // 0.45 gives 0.9 to the ninth, about 0.39. The bend repeats across the picture as well, so
        // the lines still meet at its edges.
        return std::pow(1 - std::fabs(2 * Noise(at.x, at.y, seed, steps) - 1), 9.0f);
    };
    const f32 crest = std::min(0.7f * ridge(STEPS, 965) + 0.5f * ridge(2 * STEPS, 966), 1.0f);
    return Mix(Mix(INK_WATER, INK_SHADE, 0.4f), INK_HORIZON, crest).Alpha(0.3f + 0.7f * crest);
}

// A wave that runs up: foam at its front, the upper edge, and thinning lines behind it.
Ink GetSurf(f32 u, f32 v) {
    constexpr i32 STEPS = 8;
    // Both repeat along u, the way along the shore, but not along v, which runs across it.
    const f32 bend = Billows({u * STEPS, v * 3}, 970, 3, STEPS), lace = Billows({u * 32, v * 14}, 980, 3, 32);
    // The front wavers between 0.12 and 0.28 of the height; above it the foam ends within 0.05.
    const f32 front = 0.12f + 0.16f * bend;
    const f32 foam = Ease(front - 0.05f, front, v) * std::pow(1 - Ease(front, 0.8f, v), 2.0f);
    // Dense foam lifts the lace over its threshold, so the front is nearly closed while the
    // thinner foam behind it breaks up into holes.
    return Mix(INK_TEXT, {1, 1, 1}, 0.75f).Alpha(foam * Ease(0.35f, 0.75f, lace + 0.3f * foam));
}

// ---- Shores ----

// The lines along which the land meets the water, which lies to their left.
class CShoreLines {
public:
    // Samples all grid points first, 193 by 193 of them row by row, because the cells read the
    // heights of their four corners.
    CShoreLines() {
        for (i32 y = 0; y <= SIDE; ++y)
            for (i32 x = 0; x <= SIDE; ++x)
                m_heights.push_back(ValleyHeight({static_cast<f32>(x) * STEP, static_cast<f32>(y) * STEP}));
        for (i32 y = 0; y < SIDE; ++y)
            for (i32 x = 0; x < SIDE; ++x)
                AddCell(x, y);
    }

    // Strings the crossings together into lines and uses up m_next on the way, so a second call
    // returns nothing. A closed line ends when it comes back to its first side, which has been
    // erased by then.
    std::vector<std::vector<Coord2f>> Take() {
        std::vector<std::vector<Coord2f>> lines;
        while (!m_next.empty()) {
            std::vector<Coord2f> line;
            for (auto edge = m_next.begin(); edge != m_next.end();) {
                line.push_back(GetPoint(edge->first));
                // Copied before the erase, which makes the iterator invalid.
                const u32 next = edge->second;
                m_next.erase(edge);
                edge = m_next.find(next);
            }
            constexpr std::size_t PUDDLE = 12;
            if (line.size() >= PUDDLE) lines.push_back(Smoothen(line));
        }
        return lines;
    }

private:
    static constexpr f32 STEP = 64;
    static constexpr i32 SIDE = static_cast<i32>(VALLEY_SIZE / STEP);
    // The corners go round counterclockwise, and side n runs from corner n to corner n + 1: south,
    // east, north, west. The first corner is repeated so that the last side has an end.
    static constexpr i32 CORNERS[5][2] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}};

    f32 Height(i32 x, i32 y) const { return m_heights[static_cast<u32>(y * (SIDE + 1) + x)]; }
    // Sides of cells by number: those to the east of a grid point are even, those to the north odd.
    static u32 GetSide(i32 x, i32 y, u32 side) {
        // Neighbouring cells give their common side the same number, and that is what joins their
        // pieces of line: the east side of cell (0, 0) and the west side of cell (1, 0) are both
        // number 3.
        const i32 column = x + (side == 1), row = y + (side == 2);
        return static_cast<u32>(row * (SIDE + 1) + column) * 2 + side % 2;
    }
    // A line comes in where water turns to land, counterclockwise, and leaves by the nearest side
    // backwards where land turns to water. The search ends, as a ring with one such change has the
    // other, too. With water at two opposite corners, each gets a line of its own and the land
    // between them stays connected.
    void AddCell(i32 x, i32 y) {
        const auto isWater = [&](u32 corner) { return Height(x + CORNERS[corner][0], y + CORNERS[corner][1]) < 0; };
        for (u32 side = 0; side < 4; ++side) {
            if (!isWater(side) || isWater(side + 1)) continue;  // here the line comes in
            u32 end = side;
            do
                end = (end + 3) % 4;
            while (isWater(end) || !isWater(end + 1));
            // No entry overwrites another: the cell beyond this side sees it in the opposite
            // direction, as a way out.
            m_next[GetSide(x, y, side)] = GetSide(x, y, end);
        }
    }
    Coord2f GetPoint(u32 side) const {
        const i32 x = static_cast<i32>(side / 2) % (SIDE + 1), y = static_cast<i32>(side / 2) / (SIDE + 1);
        const i32 east = side % 2 == 0, north = 1 - east;
        // The point at height 0 on a straight line between both ends: from -30 to 10, part is
        // 0.75, or 48 units. One end is below 0 and the other isn't, so the divisor can't be 0.
        const f32 from = Height(x, y), to = Height(x + east, y + north), part = from / (from - to);
        return {(static_cast<f32>(x) + part * static_cast<f32>(east)) * STEP,
                (static_cast<f32>(y) + part * static_cast<f32>(north)) * STEP};
    }
    // Weighs each second point 1-2-1 with its neighbours and takes the line as closed: the first
    // point has the last before it. With an odd count the last point gets no successor of its own;
    // 13 points become 6.
    static std::vector<Coord2f> Smoothen(const std::vector<Coord2f>& line) {  // to half as many points
        std::vector<Coord2f> smooth;
        for (std::size_t i = 0; i + 1 < line.size(); i += 2) {
            const Coord2f before = line[(i + line.size() - 1) % line.size()];
            smooth.push_back((before + line[i] * 2 + line[i + 1]) * 0.25f);
        }
        return smooth;
    }

    std::vector<f32> m_heights;
    std::map<u32, u32> m_next;  // where the line that comes in on one side goes out
};

}  // namespace

StoredChunk PackValleyWater() {
    return StoreWater(false);
}

StoredChunk PackValleyShore() {
    StoreTexture(AIR_SURF, {256, 64}, GetSurf);
    std::vector<ShrChain> chains;
    for (std::vector<Coord2f>& line : CShoreLines().Take()) {
        ShrChain& chain = chains.emplace_back();
        chain.isClosed = true;
        chain.alpha = 0.7f;
        // The count includes the new chain, so the frequencies go 0.18, 0.20, 0.16 and round
        // again, and waves on successive shores don't run in step.
        chain.frequency = 0.16f + 0.02f * static_cast<f32>(chains.size() % 3);
        chain.points = std::move(line);
        chain.texture = PackFileName(AIR_SURF);
    }
    return StoreShore(chains);
}

static EnvColor ToEnvColor(const Ink& ink, f32 alpha = 1) {
    return {ink.red * 255, ink.green * 255, ink.blue * 255, alpha * 255};
}

// Dust hangs over the galleries, and little of the sun comes through. The other places of the shore have the valley's
// air.
static StoredRegion MakeMineAir(const EnvSettings& base) {
    StoredRegion mine;
    // Names the parts that are changed below; the rest of the settings is a copy of the base.
    mine.groups = ENV_GROUP_HAZE | ENV_GROUP_LIGHT | ENV_GROUP_POST_PROCESS;
    mine.settings = base;
    mine.center = (SHORE_MINE + SHORE_PIT) * 0.5f;
    mine.inner = 900;
    mine.outer = 1500;
    const Ink dust = Mix(INK_EARTH, INK_HORIZON, 0.45f);
    mine.settings.blend.haze = {ToEnvColor(dust), 300, 5200, -1000, -1000};
    mine.settings.blend.light = {ToEnvColor(Mix(INK_SHADE, dust, 0.5f)), 0.45f, ToEnvColor(INK_SUN), 0.24f};
    mine.settings.blend.postProcess.saturation = 0.8f;
    return mine;
}

static StoredEnvironment MakeAir() {
    const auto color = [](const Ink& ink, f32 alpha = 1) { return ToEnvColor(ink, alpha); };
    // Static, because the settings keep bare pointers into these strings and are written after
    // this function has returned.
    static const std::u16string sky = PackFileName(AIR_SKY), banks = PackFileName(AIR_BANKS),
                                sun = PackFileName(AIR_SUN), clouds = PackFileName(AIR_CLOUDS),
                                ripples = PackFileName(AIR_RIPPLES);
    StoredEnvironment air;
    EnvSettings& base = air.base;
    base.sunElevation = SUN_ELEVATION;
    // Half is bright on maps of this version: together they show sunlit ground a little lighter than it is painted.
    base.blend.light = {color(Mix(INK_SHADE, {1, 1, 1}, 0.33f)), 0.5f, color(INK_SUN), 0.43f};
    base.blend.haze = {color(Mix(INK_HORIZON, INK_SKY, 0.42f)), 3000, 17000, -1000, -1000};
    base.blend.postProcess = {0, 1, 0, {}};
    base.clouds = {0.75f, 0.1f, 2600, 11, 0.5f, clouds.c_str()};
    base.blend.sky = {0.8f, 0, 0.16f, 0.02f, 0.05f, 0.16f};
    base.skyLayers[0] = sky.c_str();
    base.skyLayers[1] = banks.c_str();
    base.sunTexture = sun.c_str();
    base.blend.wind = {0.4f, 0, 0.3f, 90};

    EnvBlend::Water& water = base.blend.water;
    water.amplitude = 0.6f;
    water.noiseScale = 3;
    water.perturbation = 0.45f;
    water.perturbationSpeed = 0.35f;
    water.patternScale = 9;
    water.patternSpeed = 0.5f;
    water.fresnel = 1.5f;
    water.absorption = color(Mix(INK_WATER, INK_PANEL, 0.1f), 0.82f);
    water.pattern = color(Mix(INK_SHADE, INK_SKY, 0.5f), 0.12f);
    base.water.content = WATER_SHOWS_LAND;  // the highest setting shows trees and houses, too
    base.water.pattern = ripples.c_str();
    return air;
}

StoredChunk PackValleyEnvironment() {
    StoreTexture(AIR_SKY, {512, 256}, GetVeiledSky);
    StoreTexture(AIR_BANKS, {1024, 256}, GetBanks);
    StoreTexture(AIR_SUN, {128, 128}, GetSun);
    StoreTexture(AIR_CLOUDS, {256, 256}, GetClouds);
    StoreTexture(AIR_RIPPLES, {256, 256}, GetRipples);
    return MakeAir().Write();
}
StoredChunk PackShoreEnvironment() {
    StoredEnvironment air = MakeAir();
    // The region starts from the finished base, so changes to the valley's air reach the mine,
    // too, apart from what it sets itself.
    air.regions = {MakeMineAir(air.base)};
    return air.Write();
}
