/*
 * Paints the valley as a landscape in perspective, and besides it cards, bands, the title and
 * panels in flat shapes. CValley does the landscape: it fills the sky, marches over a height grid
 * column by column, and notes for each pixel how far away its content is. Buildings and trees are
 * then tested against these depths, and water, marked by negative depths, is painted last because
 * it mirrors the finished picture. The remaining functions work directly on a canvas and keep
 * nothing between calls. ArtAddScenes registers drawings for single file ids; the ArtDraw
 * functions are also open to the rules by size.
 */
#include "Pack/Art/Art.h"
#include "Pack/Valley.h"
#include "Text/ConstFile.h"

namespace {

constexpr const char* TITLE_FONT = PACK_FONTS "LinLibertine_DR.otf";

// ---- The valley, seen from four places ----

struct Vector {
    f32 x, y, z;  // east, north, up
};
// The length must not be 0; the land's normals meet this because their z is a step of at least 12.
Vector Normal(Vector v) {
    const f32 length = std::sqrt(v.x * v.x + v.y * v.y + v.z * v.z);
    return {v.x / length, v.y / length, v.z / length};
}
f32 Dot(const Vector& a, const Vector& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
// Of length 1, so that Dot with a unit normal is the cosine of the angle: 0.574 is the sine of 35
// degrees, and 0.579 is its cosine 0.819 times 0.707 for each axis.
constexpr Vector SUN{-0.579f, -0.579f, 0.574f};  // from the south-west, 35 degrees high

struct View {
    Coord2f eye;
    f32 above;    // the ground or the water
    Coord2f aim;  // in the middle of the picture
    // With 0.17 the horizon lies at 0.33 of the height from the top. The aim turns the view
    // sideways only; how far up or down it looks comes from here.
    f32 pitch;    // of the horizon, in picture heights above the middle
};
constexpr View s_views[VALLEY_VIEWS] = {
    {{9700, 2500}, 190, VALLEY_RUIN, 0.17f},   // over the water to the landing and the ruin
    {{2300, 11300}, 520, {8300, 3900}, 0.2f},  // from the hills behind the ruin down to the lake
    {{4300, 5200}, 260, {6900, 5300}, 0.18f},  // past the houses
    {{8700, 3300}, 110, {6000, 6500}, 0.15f},  // from the middle of the lake
};

// The heights on a grid, finer where the valley is: a picture asks for them a million times.
class CHeights {
public:
    static f32 At(Coord2f at) {
        // Both grids are built at the first call and shared by all pictures; the language lets one
        // thread build them while others wait. The near one has 801 points to a side, the far one
        // 376. A point outside of the near grid is looked up in the far one.
        static const CHeights near(-2500, 17500, 25), far(-24000, 36000, 160);
        return near.Covers(at) ? near.Get(at) : far.Get(at);
    }

private:
    CHeights(f32 from, f32 to, f32 step)
        : m_from(from), m_step(step), m_count(static_cast<u32>((to - from) / step) + 1) {
        m_heights.reserve(m_count * m_count);
        for (u32 y = 0; y < m_count; ++y)
            for (u32 x = 0; x < m_count; ++x)
                m_heights.push_back(
                    ValleyHeight({from + static_cast<f32>(x) * step, from + static_cast<f32>(y) * step}));
    }
    bool Covers(Coord2f at) const {
        // One step short of the grid's end, so that the cell to the right and above is still
        // within it: for the near grid the limit is 17475, not 17500.
        const f32 to = m_from + m_step * static_cast<f32>(m_count - 2);
        return at.x >= m_from && at.y >= m_from && at.x < to && at.y < to;
    }
    f32 Get(Coord2f at) const {
        // Keeps the column at most at m_count - 2, so that the neighbours read below exist. With
        // 376 points the limit is 374.999, hence column 374 and neighbour 375, the last one.
        // Points beyond the grid get the height at its border.
        const f32 last = static_cast<f32>(m_count) - 1.001f;
        const f32 x = std::clamp((at.x - m_from) / m_step, 0.0f, last),
                  y = std::clamp((at.y - m_from) / m_step, 0.0f, last);
        const u32 column = static_cast<u32>(x), row = static_cast<u32>(y);
        // The four corners of the cell: `here` and the next one in its row, and the same two a row
        // further north.
        const f32* here = &m_heights[row * m_count + column];
        const f32 u = x - static_cast<f32>(column), v = y - static_cast<f32>(row);
        return std::lerp(std::lerp(here[0], here[1], u), std::lerp(here[m_count], here[m_count + 1], u), v);
    }

    f32 m_from, m_step;
    u32 m_count;
    std::vector<f32> m_heights;
};

class CValley {
public:
    // The view is kept by reference and must outlive this object. Its aim must differ from its
    // eye, or the direction would be divided by 0.
    CValley(CCanvas& canvas, const View& view)
        : m_canvas(canvas), m_view(view), m_depth(canvas.Dims().x * canvas.Dims().y, FAR) {
        // Over the lake the height counts from the water's surface at 0, not from the ground below
        // it.
        m_eye = {view.eye.x, view.eye.y, std::max(CHeights::At(view.eye), 0.0f) + view.above};
        const Coord2f way{view.aim.x - view.eye.x, view.aim.y - view.eye.y};
        m_forward = {way.x / Length(way), way.y / Length(way)};
        m_horizon = canvas.Height() * (0.5f - view.pitch);
        // Pixels per unit at distance 1. On a canvas 1024 wide it is about 840, so something 100
        // wide at a distance of 1000 takes 84 pixels.
        m_scale = canvas.Width() * 0.82f;
        // Pictures twice as wide as high show an image of 4 to 3.
        m_tall = canvas.Height() * 2 == canvas.Width() ? 2.0f / 3 : 1;
    }

    // The order matters: the land fills the depths that hide buildings and trees behind hills, and
    // water needs all of them in place to mirror them. Grain comes last, or the water would mirror
    // it too.
    void Draw() {
        Sky();
        for (u32 x = 0; x < m_canvas.Dims().x; ++x)
            Column(x);
        Buildings();
        Trees();
        Water();
        m_canvas.Grain(0.03f, 11);
    }

private:
    // The depth of pixels that no land reaches, beyond the 22000 at which the march over the land
    // ends, so that sky hides nothing.
    static constexpr f32 FAR = 30000;

    // Haze takes the colour of the horizon, cooler where the hills are dark.
    static Ink Haze(const Ink& ink, f32 distance) {
        // Nothing up to 500, then growing towards 1: at a distance of 9000 it is 63%.
        const f32 part = 1 - std::exp(-std::max(distance - 500, 0.0f) / 8500);
        return Mix(ink, Mix(INK_HORIZON, INK_SKY, 0.45f), part);
    }
    // At 0 the ink is multiplied by the cool shade, at 1 it is warmed, with more red and less
    // blue. Light outside of 0 to 1 is cut off, so callers may add up terms freely.
    static Ink Lit(const Ink& ink, f32 light) {
        const Ink shade{ink.red * INK_SHADE.red * 1.0f, ink.green * INK_SHADE.green * 1.0f,
                        ink.blue * INK_SHADE.blue * 1.0f};
        const Ink sun{std::min(ink.red * 1.28f, 1.0f), std::min(ink.green * 1.14f, 1.0f),
                      std::min(ink.blue * 0.9f, 1.0f)};
        return Mix(shade, sun, std::clamp(light, 0.0f, 1.0f));
    }

    void Sky() {
        m_canvas.Each([&](u32 x, u32 y, Coord2f p) {
            const f32 up = std::clamp((m_horizon - p.y) / (m_canvas.Height() * 0.55f), 0.0f, 1.0f);
            Ink ink = Mix(INK_HORIZON, INK_SKY, std::sqrt(up));
            // Lays the clouds on a flat ceiling: towards the horizon the divisor shrinks, so they
            // get smaller and closer together. The 60 keeps it from reaching 0 at the horizon
            // itself.
            const f32 u = (p.x - m_canvas.Width() / 2) / (m_horizon - p.y + 60) * 3, v = 700 / (m_horizon - p.y + 60);
            f32 cloud = 0, weight = 0.5f;
            for (u32 octave = 0; octave < 5; ++octave, weight /= 2)
                cloud += weight *
                         Noise(u * static_cast<f32>(1 << octave) + 7, v * static_cast<f32>(1 << octave), 60 + octave);
            // The five weights add up to almost 1, and what is below 0.5 stays clear sky. The last
            // factor lets clouds vanish at the horizon, where `up` is 0.
            const f32 cover = std::clamp((cloud - 0.5f) * 5, 0.0f, 1.0f) * std::min(up * 6, 1.0f);
            ink = Mix(ink, Mix(INK_HORIZON, {1, 1, 1}, 0.55f), cover * 0.8f);
            m_canvas.Blend(x, y, ink, 1);
        });
    }

    Ink Ground(Coord2f at, f32 height, const Vector& normal) {
        const f32 noise = Noise(at.x / 130, at.y / 130, 70) * 0.6f + Noise(at.x / 31, at.y / 31, 71) * 0.4f;
        // Each layer is mixed over the one before, so later ones win: dry grass, darker patches,
        // rock, sand by the water, and the path over everything.
        Ink ink = Mix(INK_GRASS, INK_DRY_GRASS, std::clamp(noise * 1.5f - 0.35f + height / 2600, 0.0f, 1.0f));
        ink = Mix(ink, INK_LEAVES, 0.7f * std::clamp((Noise(at.x / 700, at.y / 700, 72) - 0.45f) * 4, 0.0f, 1.0f));
        // Steepness and height add up. Flat ground turns to rock from about 2380 on, while at
        // height 0 the normal's z must drop below about 0.62.
        ink = Mix(ink, INK_ROCK, std::clamp((0.86f - normal.z) * 7 + (height - 1500) / 900, 0.0f, 1.0f));
        // Begins below a height of 26 and is at its full 80% from 10 downwards.
        ink = Mix(ink, Mix(INK_EARTH, INK_HORIZON, 0.55f), std::clamp((26 - height) / 16, 0.0f, 1.0f) * 0.8f);  // sand
        ink = Mix(ink, Mix(INK_EARTH, INK_HORIZON, 0.25f),
                  std::clamp((95 + noise * 60 - ValleyPathDistance(at)) / 40, 0.0f, 1.0f) * 0.85f);
        return Mix(ink, {0, 0, 0}, 0.12f * (1 - noise));
    }

    f32 Light(Coord2f at, f32 height, const Vector& normal) const {
        // Flat land in the sun gets 0.18 + 0.95 * 0.574, about 0.73.
        f32 light = 0.18f + 0.95f * std::max(Dot(normal, SUN), 0.0f);
        // Looks from the point towards the sun in seven growing steps from 90 to about 2170. The
        // ray climbs 0.7 for each unit of way, the tangent of 35 degrees, and starts 8 higher so
        // that the ground doesn't shade itself.
        for (f32 step = 90; step < 2500; step *= 1.7f) {
            const f32 ray = height + SUN.z / 0.819f * step + 8;
            const f32 land = CHeights::At({at.x - 0.707f * step, at.y - 0.707f * step});
            // Land that just reaches the ray leaves 0.34 of light, land 40 or more above it 0.24,
            // which softens the border of the shadow.
            if (land > ray) light = std::min(light, 0.24f + 0.1f * std::clamp(1 - (land - ray) / 40, 0.0f, 1.0f));
        }
        return light;
    }

    // From near to far, each piece of land above the one before it. Of the pixel at its upper edge it covers a part,
    // and what comes behind it the rest.
    void Column(u32 x) {
        const f32 side = (static_cast<f32>(x) + 0.5f - m_canvas.Width() / 2) / m_scale;
        // Not brought to length 1 on purpose of the depths: `distance` counts along the direction
        // of view, as in Project, so that land and buildings can be compared.
        const Coord2f ray{m_forward.x + m_forward.y * side, m_forward.y - m_forward.x * side};
        f32 top = m_canvas.Height();  // all below is drawn
        Ink edge;
        f32 edgeCover = 0;
        // Steps grow with the distance, from 1.3 at the start to 76 at 10000, because far land
        // covers fewer pixels. The march ends early when the column is full.
        for (f32 distance = 40; distance < 22000 && top > 0; distance *= 1.0075f, distance += 1) {
            const Coord2f at{m_view.eye.x + ray.x * distance, m_view.eye.y + ray.y * distance};
            const f32 height = CHeights::At(at);
            const bool isWater = height < 0;
            // Land below 0 is drawn at the water's surface. A row above the picture is cut to 0,
            // so that it can serve as an index.
            const f32 row = std::max(ToRow(std::max(height, 0.0f), distance), 0.0f);
            // Hidden behind nearer land, which already fills the column up to `top`.
            if (row >= top) continue;
            Ink ink = INK_WATER;
            if (!isWater) {
                // The normal is measured over 12 units nearby and 52 at a distance of 10000; a
                // fixed short step would make far slopes flicker from pixel to pixel.
                const f32 step = 12 + distance * 0.004f;
                const Vector normal = Normal(
                    {height - CHeights::At({at.x + step, at.y}), height - CHeights::At({at.x, at.y + step}), step});
                ink = Haze(Lit(Ground(at, height, normal), Light(at, height, normal)), distance);
            }
            // Say the last piece ended at row 100.3: it covers 0.7 of pixel 100, which is still
            // open. If this one ends at 98.6, pixels 100 and 99 are filled, and 100 gets 70% of
            // the former ink and 30% of this one. Clearing edgeCover keeps that share out of the
            // pixels above.
            for (f32 y = std::ceil(top) - 1; y >= row; --y) {
                // The minus sign tells Water which pixels to paint, while the size of the number
                // still serves as the distance.
                Put(x, static_cast<u32>(y), Mix(ink, edge, edgeCover), isWater ? -distance : distance);
                edgeCover = 0;
            }
            const f32 cover = isWater ? 0 : std::ceil(row) - row;  // water is painted later
            // For a piece that ends in the same pixel as the last one: after 0.7 and now 0.9
            // covered, the former ink keeps 0.7 / 0.9 of the mixture.
            edge = cover > 0 ? Mix(ink, edge, std::min(edgeCover / cover, 1.0f)) : ink;
            edgeCover = cover;
            top = row;
        }
        // The uppermost edge has no land behind it, so it is blended with the sky already there.
        if (edgeCover > 0) m_canvas.Blend(x, static_cast<u32>(top), edge, edgeCover);
    }

    // What is as high as the eye lies on the horizon at any distance. Rows count downwards, so
    // lower things get larger rows. The distance must not be 0.
    f32 ToRow(f32 height, f32 distance) const { return m_horizon + (m_eye.z - height) / distance * m_scale * m_tall; }
    void Put(u32 x, u32 y, const Ink& ink, f32 depth) {
        m_canvas.Blend(x, y, ink, 1);
        m_depth[y * m_canvas.Dims().x + x] = depth;
    }

    struct Seen {
        f32 x, y, distance;
    };
    // Returns false for points nearer than 60 or behind the eye, where the division would blow up
    // or mirror them; x and y are then not set.
    bool Project(const Vector& point, Seen* seen) const {
        const Coord2f way{point.x - m_eye.x, point.y - m_eye.y};
        seen->distance = way.x * m_forward.x + way.y * m_forward.y;
        if (seen->distance < 60) return false;
        seen->x = m_canvas.Width() / 2 + (way.x * m_forward.y - way.y * m_forward.x) / seen->distance * m_scale;
        seen->y = ToRow(point.z, seen->distance);
        return true;
    }

    // Draws what lies inside of a shape, where nothing nearer stands.
    template <class F>
    void Paint(f32 left, f32 top, f32 right, f32 bottom, f32 distance, const F& cover) {
        const auto clip = [](f32 value, u32 end) {
            return static_cast<u32>(std::clamp(value, 0.0f, static_cast<f32>(end)));
        };
        // Bounds outside of the picture are cut to its border, so a shape that lies wholly beside
        // it yields an empty loop.
        for (u32 y = clip(top - 1, m_canvas.Dims().y); y < clip(bottom + 2, m_canvas.Dims().y); ++y) {
            for (u32 x = clip(left - 1, m_canvas.Dims().x); x < clip(right + 2, m_canvas.Dims().x); ++x) {
                f32& depth = m_depth[y * m_canvas.Dims().x + x];
                // The size alone counts, as water has negative depths. The margin of 25 lets a
                // wall show where the ground at its foot is slightly nearer: at a distance of 1000
                // it is hidden by depths below 975.
                if (std::fabs(depth) < distance - 25) continue;
                Ink ink;
                const f32 part = cover(Coord2f{static_cast<f32>(x) + 0.5f, static_cast<f32>(y) + 0.5f}, &ink);
                if (part <= 0) continue;
                m_canvas.Blend(x, y, Haze(ink, distance), part);
                // Pixels covered by more than half now belong to the shape. Over water this also
                // removes the minus sign, so that Water leaves them alone and can mirror them.
                if (part > 0.5f) depth = distance;
            }
        }
    }

    // The corners go around the outline; a triangle is given by naming one corner twice. The whole
    // surface gets a single depth, the mean of its corners, and is dropped if one corner can't be
    // projected.
    void Quad(const Vector (&corners)[4], const Ink& ink, const Vector& normal) {
        Seen seen[4];
        f32 left = 1e9f, top = 1e9f, right = -1e9f, bottom = -1e9f, distance = 0;
        for (u32 i = 0; i < 4; ++i) {
            if (!Project(corners[i], &seen[i])) return;
            left = std::min(left, seen[i].x);
            right = std::max(right, seen[i].x);
            top = std::min(top, seen[i].y);
            bottom = std::max(bottom, seen[i].y);
            distance += seen[i].distance / 4;
        }
        const Ink lit = Lit(ink, 0.2f + std::max(Dot(normal, SUN), 0.0f));
        Paint(left, top, right, bottom, distance, [&](Coord2f p, Ink* out) {
            *out = Mix(lit, {0, 0, 0}, 0.15f * Noise(p.x * 0.8f, p.y * 2, 80));
            // Polygon is negative inside, so the edge itself is covered by half and the border
            // fades over one pixel.
            return 0.5f - Polygon(p, {{seen[0].x, seen[0].y},
                                      {seen[1].x, seen[1].y},
                                      {seen[2].x, seen[2].y},
                                      {seen[3].x, seen[3].y}});
        });
    }

    // Walls and a roof with its ridge from west to east; without a roof the top is broken.
    void House(Coord2f at, f32 width, f32 depth, f32 height, const Ink& wall, f32 roof) {
        // The walls start 15 below the ground at the middle of the house, so that no gap opens on
        // a slope; `height` still counts from the ground.
        const f32 ground = CHeights::At(at) - 15, top = ground + 15 + height;
        const f32 w = at.x - width / 2, e = at.x + width / 2, s = at.y - depth / 2, n = at.y + depth / 2;
        const Vector walls[4][4] = {{{w, n, ground}, {e, n, ground}, {e, n, top}, {w, n, top}},
                                    {{e, s, ground}, {e, n, ground}, {e, n, top}, {e, s, top}},
                                    {{w, s, ground}, {w, n, ground}, {w, n, top}, {w, s, top}},
                                    {{w, s, ground}, {e, s, ground}, {e, s, top}, {w, s, top}}};
        // In the order of `walls`. The first two corners of each wall are its lower ones, which
        // the openings below rely on.
        const Vector normals[] = {{0, 1, 0}, {1, 0, 0}, {-1, 0, 0}, {0, -1, 0}};
        for (u32 i = 0; i < 4; ++i) {
            // Walls that face away from the eye are left out.
            if (Dot(normals[i], {m_eye.x - at.x, m_eye.y - at.y, 0}) <= 0) continue;
            Quad(walls[i], wall, normals[i]);
            if (roof <= 0) continue;
            const Vector &from = walls[i][0], &to = walls[i][1];
            for (const f32 part : {0.2f, 0.5f, 0.8f}) {  // a door between two windows
                const bool isDoor = part == 0.5f;
                // Half the width as a part of the wall's length, so doors are 30 wide and windows
                // 24 on any wall.
                const f32 wide = (isDoor ? 15 : 12) / Length({to.x - from.x, to.y - from.y});
                // A door starts at the ground, which is 15 above the sunken foot, and a window 35
                // above it; both end 75 above it.
                const f32 low = ground + (isDoor ? 15 : 50), high = ground + 90;
                const auto corner = [&](f32 along, f32 z) {
                    return Vector{from.x + (to.x - from.x) * along, from.y + (to.y - from.y) * along, z};
                };
                Quad({corner(part - wide, low), corner(part + wide, low), corner(part + wide, high),
                      corner(part - wide, high)},
                     Mix(INK_WOOD, {0, 0, 0}, 0.35f), normals[i]);
            }
        }
        if (roof <= 0) return;
        const f32 ridge = top + roof, over = 14;
        for (const f32 gable : {w, e})
            Quad({{gable, s, top}, {gable, at.y, ridge}, {gable, n, top}, {gable, n, top}}, wall,
                 {gable == w ? -1.0f : 1.0f, 0, 0});
        const Vector slopes[2][4] = {{{w - over, n + over, top - 8},
                                      {e + over, n + over, top - 8},
                                      {e + over, at.y, ridge},
                                      {w - over, at.y, ridge}},
                                     {{w - over, s - over, top - 8},
                                      {e + over, s - over, top - 8},
                                      {e + over, at.y, ridge},
                                      {w - over, at.y, ridge}}};
        const bool isNorthFirst = m_eye.y < at.y;
        // The slope that faces away goes first, so that the nearer one covers it. slopes[0] is the
        // northern one: seen from the south, !isNorthFirst picks it here and isNorthFirst picks
        // the southern one next.
        Quad(slopes[!isNorthFirst], INK_ROOF, {0, isNorthFirst ? 0.6f : -0.6f, 0.8f});
        Quad(slopes[isNorthFirst], INK_ROOF, {0, isNorthFirst ? -0.6f : 0.6f, 0.8f});
    }

    void Buildings() {
        const Ink plaster = Mix(INK_HORIZON, INK_EARTH, 0.2f);
        const auto beside = [](Coord2f at, f32 x, f32 y) { return Coord2f{at.x + x, at.y + y}; };
        House(beside(VALLEY_HOUSES, 190, 210), 240, 170, 120, plaster, 95);
        House(beside(VALLEY_HOUSES, -260, 150), 200, 160, 110, plaster, 85);
        House(beside(VALLEY_HOUSES, 130, -330), 180, 150, 105, plaster, 80);
        House(beside(VALLEY_LANDING, -260, 230), 190, 140, 100, Mix(plaster, INK_WOOD, 0.6f), 70);
        const Ink stone = Mix(INK_ROCK, INK_HORIZON, 0.25f);
        House(VALLEY_RUIN, 190, 190, 520, stone, 0);
        House(beside(VALLEY_RUIN, 230, -60), 300, 60, 170, stone, 0);
        House(beside(VALLEY_RUIN, -210, 40), 220, 60, 260, stone, 0);
    }

    void Trees() {
        struct Tree {
            Seen foot;
            f32 height;
            bool isPine;
            u32 seed;
        };
        std::vector<Tree> trees;
        constexpr f32 CELL = 150;
        const i32 reach = 55;
        // One possible tree to each cell of 150 x 150, up to 55 cells or 8250 units around the
        // eye.
        const i32 middleX = static_cast<i32>(m_eye.x / CELL), middleY = static_cast<i32>(m_eye.y / CELL);
        for (i32 row = middleY - reach; row <= middleY + reach; ++row) {
            for (i32 column = middleX - reach; column <= middleX + reach; ++column) {
                const f32 x = static_cast<f32>(column), y = static_cast<f32>(row);
                // Depends on the cell and the seed alone, so that a tree has the same place and
                // form in all four views.
                const auto chance = [&](u32 seed) { return Noise(x * 7 + 0.5f, y * 7 + 0.5f, seed); };
                const Coord2f at{(x + chance(90)) * CELL, (y + chance(91)) * CELL};
                const f32 height = CHeights::At(at);
                const f32 wood = Noise(at.x / 1300, at.y / 1300, 92) + std::clamp(height / 2500, 0.0f, 0.25f);
                // Woods thicken with `wood`: at 0.52 a cell keeps its tree if its chance is at
                // most 0.3. Shore, high ground and the surroundings of the path stay free.
                if (height < 25 || height > 1500 || chance(93) > (wood - 0.42f) * 3 || ValleyPathDistance(at) < 260)
                    continue;
                if (Length({at.x - VALLEY_RUIN.x, at.y - VALLEY_RUIN.y}) < 480) continue;
                Tree tree{{},
                          210 + 190 * chance(94),
                          chance(95) + height / 1400 > 0.6f,
                          static_cast<u32>(column * 731 + row)};
                // The foot is sunk by 6 into the ground. Trees within 1100 are left out, as one of
                // them could fill much of the picture.
                if (Project({at.x, at.y, height - 6}, &tree.foot) && tree.foot.distance > 1100) trees.push_back(tree);
            }
        }
        // From far to near: their soft edges are blended with what is already there, which has to
        // be the trees behind them.
        std::sort(trees.begin(), trees.end(),
                  [](const Tree& a, const Tree& b) { return a.foot.distance > b.foot.distance; });
        for (const Tree& tree : trees)
            DrawTree(tree.foot, tree.height / tree.foot.distance * m_scale, tree.isPine, tree.seed);
    }

    void DrawTree(const Seen& foot, f32 size, bool isPine, u32 seed) {
        // `size` is in pixels of the picture's width, so the height takes m_tall as the land does.
        const f32 width = size * (isPine ? 0.2f : 0.36f), height = size * m_tall;
        const Ink leaves = isPine ? Mix(INK_LEAVES, INK_WATER, 0.35f) : Mix(INK_LEAVES, INK_GRASS, 0.35f);
        Paint(foot.x - width * 1.3f, foot.y - height * 1.2f, foot.x + width * 1.3f, foot.y, foot.distance,
              [&](Coord2f p, Ink* ink) {
                  const f32 x = (p.x - foot.x) / width, y = (foot.y - p.y) / height;  // y from 0 to 1
                  const f32 rough = Noise(x * 5 + static_cast<f32>(seed % 97), y * 11, seed) - 0.5f;
                  const f32 trunk = std::fabs(x) < 0.07f && y < 0.35f ? 1 : 0;
                  f32 inside;  // 1 in the middle, below 0 outside
                  if (isPine) {
                      // Seven tiers of branches, each widest at its lower end and narrowing
                      // upwards.
                      const f32 branch = 1 - std::fmod(y * 7, 1.0f);
                      inside = (1 - y) * (0.72f + 0.28f * branch) + 0.16f * rough - std::fabs(x);
                      if (y < 0.1f) inside = -1;
                  } else {
                      // An ellipse around a height of 0.62 that reaches 0.4 up and down; the noise
                      // frays its edge.
                      inside = 1 - Length({x, (y - 0.62f) / 0.4f}) + 0.5f * rough;
                  }
                  if (inside <= 0) {
                      *ink = Lit(INK_WOOD, 0.35f);
                      // The trunk shows where no leaves are. On trees smaller than 20 pixels it
                      // fades, at 10 to a half.
                      return trunk * std::min(size / 20, 1.0f);
                  }
                  // The sun stands on the side that its direction shows in the picture.
                  const f32 sunSide = SUN.x * m_forward.y - SUN.y * m_forward.x;
                  const f32 light = 0.42f + 0.38f * x * sunSide + 0.3f * (y - 0.5f) + 0.55f * rough;
                  *ink = Lit(leaves, light);
                  // Turns `inside`, which counts in widths, roughly into pixels for a soft edge.
                  // The least width of 2 keeps far trees from fading away.
                  return std::clamp(inside * std::max(width, 2.0f) * 0.6f, 0.0f, 1.0f);
              });
    }

    // Still water shows what stands behind it upside down: a ray goes up from each of its points until something in
    // the picture stands in its way.
    void Water() {
        const u32 width = m_canvas.Dims().x;
        m_canvas.Each([&](u32 x, u32 y, Coord2f p) {
            const f32 distance = -m_depth[y * width + x];
            if (distance <= 0) return;
            // Waves are at full strength up to 900 and weaken beyond, where many of them would
            // share a pixel.
            const f32 near = std::min(900 / distance, 1.0f);
            const f32 ripple = Noise(p.x / 34, 90000 / distance, 100) - 0.5f,
                      wave = Noise(p.x / 9, 220000 / distance, 101) - 0.5f;
            // How much the mirrored ray climbs for each unit of way, the same as the view falls on
            // its way to the water. From a height of 110 to water 1100 away this is 0.1, apart
            // from the waves.
            const f32 slope = (p.y - m_horizon + (ripple * 14 + wave * 5) * near) / (m_scale * m_tall);
            // If the ray meets nothing, the water shows the row as far above the horizon as this
            // pixel is below it.
            u32 row = static_cast<u32>(std::clamp(2 * m_horizon - p.y, 0.0f, m_horizon));  // the sky
            for (f32 reach = distance * 1.02f; reach < 14000; reach *= 1.02f) {
                // The mirrored ray seems to come from as far below the surface as the eye is above
                // it: with the numbers above its height is 0 at 1100 and 110 at 2200.
                const f32 at = ToRow(slope * reach - m_eye.z, reach);
                if (at < 0) break;
                if (at >= p.y) continue;
                const f32 depth = m_depth[static_cast<u32>(at) * width + x];
                // Passed over are other water, things that the ray hasn't reached yet, and things
                // that stand in front of this piece of water.
                if (depth <= 0 || depth > reach || depth < distance) continue;
                row = static_cast<u32>(at);
                break;
            }
            // Looking flat over the water near the horizon shows 82% of the mirror image; further
            // down in the picture it gives way to the water's own ink.
            const f32 steep = std::clamp((p.y - m_horizon) / m_canvas.Height(), 0.0f, 1.0f);
            m_canvas.Blend(x, y, m_canvas.At(x, row), 0.82f - 0.7f * steep);
            m_canvas.Blend(x, y, INK_HORIZON, std::max(wave + ripple - 0.42f, 0.0f) * 0.9f);
        });
    }

    CCanvas& m_canvas;
    const View& m_view;
    std::vector<f32> m_depth;  // below 0: water
    Vector m_eye;
    Coord2f m_forward;
    f32 m_horizon, m_scale, m_tall;
};

// ---- Paper and clouds ----

// Noise that goes on beyond the picture's edges: so many waves over its size.
f32 Repeated(Coord2f p, f32 size, i32 waves, u32 seed) {
    const f32 scale = static_cast<f32>(waves) / size;
    return Noise(p.x * scale, p.y * scale, seed, waves) * 0.55f +
           Noise(p.x * scale * 2, p.y * scale * 2, seed + 1, waves * 2) * 0.3f +
           Noise(p.x * scale * 4, p.y * scale * 4, seed + 2, waves * 4) * 0.15f;
}

// With an edge above 0 the sheet gets a ragged border with nothing outside of it, and darkens
// towards it over that many pixels: with 26, a point 13 inside takes 35% of wood. With 0 it fills
// the whole canvas evenly.
void Parchment(CCanvas& canvas, f32 edge) {
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        const f32 size = std::max(canvas.Width(), canvas.Height());
        const f32 spots = Repeated(p, size, 8, 120);
        const f32 inside =
            std::min({p.x, p.y, canvas.Width() - p.x, canvas.Height() - p.y}) - 5 * Noise(p.x / 9, p.y / 9, 122);
        Ink ink = Mix(INK_HORIZON, INK_EARTH, 0.12f + 0.28f * spots);
        if (edge > 0) ink = Mix(ink, INK_WOOD, std::clamp(1 - inside / edge, 0.0f, 1.0f) * 0.7f);
        canvas.Blend(x, y, ink, edge > 0 ? inside : 1);
    });
}

ArtDraw Card(u32 motif) {
    return [=](CCanvas& canvas) { ArtDrawSceneCard(canvas, motif); };
}

// Over the top of the loading screen. From three quarters of its width on it is the same all along.
void LoadingBand(CCanvas& canvas) {
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        // Full down to row 48, then fading until it is gone at 118.
        canvas.Blend(x, y, INK_PANEL, 0.92f * std::clamp((118 - p.y) / 70, 0.0f, 1.0f));
    });
    canvas.Raise([](Coord2f p) { return Box(p, -9, 56, 600, 58.6f); }, INK_EDGE, 1.4f, 0.8f);
    canvas.Raise([](Coord2f p) { return Polygon(p, {{300, 49}, {312, 57}, {300, 65}, {288, 57}}); }, INK_EDGE, 4, 0.8f);
}

// Below the cards of the characters; its middle is stretched.
void CardBand(CCanvas& canvas) {
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        // Starts at row 40 and reaches its full strength at 190.
        canvas.Blend(x, y, INK_PANEL, 0.85f * std::clamp((p.y - 40) / 150, 0.0f, 1.0f));
    });
}

// Stands for a character that isn't there: a figure in the mist.
void CardPlaceholder(CCanvas& canvas) {
    const f32 width = canvas.Width(), height = canvas.Height();
    // A distance of -1 everywhere counts as inside, so this fills the whole canvas.
    canvas.Fill([](Coord2f) { return -1.0f; }, Mix(INK_HORIZON, INK_SHADE, 0.55f), Mix(INK_PANEL, INK_SHADE, 0.3f));
    const auto figure = [&](Coord2f p) {
        return std::min(Circle(p, width / 2, height * 0.4f, width * 0.15f),
                        Box(p, width * 0.2f, height * 0.62f, width * 0.8f, height * 1.4f, width * 0.2f));
    };
    canvas.Glow(figure, INK_HORIZON.Alpha(0.35f), width * 0.1f);
    canvas.Fill(figure, INK_PANEL.Alpha(0.6f));
    canvas.Grain(0.03f, 12);
}

}  // namespace

// `view` must be below VALLEY_VIEWS; it isn't checked here.
void ArtDrawValley(CCanvas& canvas, u32 view) {
    CValley(canvas, s_views[view]).Draw();
}

void ArtDrawCard(CCanvas& canvas, u32 motif) {
    Parchment(canvas, 26);
    const f32 size = std::min(canvas.Width(), canvas.Height());
    MotifDraw(canvas, motif, {canvas.Width() / 2, canvas.Height() * 0.42f}, size * 0.62f,
              Mix(INK_WOOD, INK_EDGE, 0.35f));
}

void ArtDrawTitle(CCanvas& canvas) {
    const f32 middle = canvas.Width() / 2, high = canvas.Height() / 2;
    // Canvases lower than 200 get the name alone, as the ornament below it wouldn't fit.
    if (high < 100) return canvas.RaiseText(u"Ostrevale", {middle, high}, 104, INK_EDGE, TITLE_FONT);
    canvas.RaiseText(u"Ostrevale", {middle, high - 8}, 126, Mix(INK_EDGE, INK_SUN, 0.25f), TITLE_FONT);
    // A stone between two lines that grow thin.
    const auto line = [=](Coord2f p) {
        const f32 away = std::fabs(p.x - middle);
        // The largest of three distances is where all three shapes overlap: a line that thins from
        // 1.9 to 0 on each side of its axis, a gap of 18 around the stone, and the end at 190 from
        // the middle.
        return std::max({std::fabs(p.y - high - 62) - 1.9f * (1 - away / 190), 18 - away, away - 190});
    };
    const auto stone = [=](Coord2f p) {
        return Polygon(p,
                       {{middle, high + 54}, {middle + 11, high + 62}, {middle, high + 70}, {middle - 11, high + 62}});
    };
    // One shadow for line and stone together; two would darken each other where they meet.
    canvas.Shadow([&](Coord2f p) { return std::min(line(p), stone(p)); }, 4, 0.6f);
    canvas.Fill(line, Mix(INK_EDGE, INK_SUN, 0.35f));
    canvas.Raise(stone, Mix(INK_EDGE, INK_SUN, 0.2f), 5, 0.8f);
}

void ArtDrawPanel(CCanvas& canvas) {
    const f32 width = canvas.Width(), height = canvas.Height();
    // A twentieth of the shorter side, from 1 to 3 pixels: a panel 32 high gets 1.6, one of 256
    // gets 3.
    const f32 line = std::clamp(std::min(width, height) / 20, 1.0f, 3.0f);
    const auto box = [&](Coord2f p) { return Box(p, 1, 1, width - 1, height - 1, line * 1.6f); };
    canvas.Fill(box, Mix(INK_PANEL, INK_WOOD, 0.25f).Alpha(PANEL_ALPHA), INK_PANEL.Alpha(PANEL_ALPHA));
    canvas.Raise([&](Coord2f p) { return Ring(box(p), line); }, INK_EDGE, line * 0.7f, 0.8f);
}

// Ids named here are found before the rules by size apply, so a card keeps its motif whatever its
// number would give. Sizes come from the picture list, and each id named here must stand in it, or
// PackArt reports it. Two cards may use the same motif, as 16 does, and are still drawn
// separately.
void ArtAddScenes() {
    ArtAdd({205455}, LoadingBand);
    ArtAdd({205453}, [](CCanvas& canvas) {
        canvas.Each([&](u32 x, u32 y, Coord2f) { canvas.Blend(x, y, INK_PANEL, PANEL_ALPHA); });
    });

    // Cards of character creation: professions 1 to 10, men and women, campaigns, kinds of play
    ArtAdd({164455}, Card(15));
    ArtAdd({164451}, Card(31));
    ArtAdd({164447}, Card(25));
    ArtAdd({164449}, Card(27));
    ArtAdd({164445}, Card(21));
    ArtAdd({164443}, Card(13));
    ArtAdd({164441}, Card(16));
    ArtAdd({164453}, Card(26));
    ArtAdd({205464}, Card(33));
    ArtAdd({205462}, Card(32));
    ArtAdd({164467}, Card(28));
    ArtAdd({164465}, Card(10));
    ArtAdd({164429}, Card(30));
    ArtAdd({164431}, Card(29));
    ArtAdd({205456}, Card(34));
    ArtAdd({FILE_CARD_BAND}, CardBand);
    ArtAdd({FILE_CARD_PLACEHOLDER}, CardPlaceholder);
    ArtAdd({164471}, Card(20));
    ArtAdd({164473}, Card(16));
}
