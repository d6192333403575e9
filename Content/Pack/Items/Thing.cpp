/*
 * Turns rods, boxes and balls into one triangle mesh, and makes from it both a stored model and a
 * small shaded picture. Box and Ball hand their rings to Rod, which adds to m_mesh and writes the
 * stuff into the texture coordinates; Draw reads it back from there, keeps the nearest surfaces in
 * a CDepthPicture and colours them with Shade. Store packs the same mesh together with its
 * extents, sound and pictures. All shapes have to be added before Draw or Store, since both read
 * the finished mesh.
 */
#include "Pack/Items/Thing.h"

#include <limits>

#include "Pack/Art/Art.h"
#include "Pack/People/Part.h"
#include "Pack/Sound/BodySounds.h"
#include "Text/ConstItemWire.h"
#include "Text/ConstSound.h"

namespace {

// Must stay clear of the item ids, under which the models themselves are stored.
constexpr u32 FILE_STUFFS = FILE_ITEMS + 49;

// Indexed by EStuff, so the rows must keep the order of the enum. The same number picks the band
// in the texture.
constexpr struct {
    Ink ink;
    f32 gloss;
} s_stuffs[STUFFS] = {
    {Mix(INK_ROCK, {0.9f, 0.94f, 1}, 0.55f), 0.9f},
    {Mix(INK_ROCK, INK_NIGHT, 0.2f), 0.6f},
    {Mix(Mix(INK_EDGE, INK_SUN, 0.35f), {1, 0.75f, 0.1f}, 0.4f), 0.9f},
    {Mix(INK_WOOD, INK_FIRE, 0.15f), 0.1f},
    {Mix(INK_EARTH, INK_SUN, 0.45f), 0},
    {Mix(INK_EARTH, INK_FIRE, 0.3f), 0.15f},
    {Mix(INK_WOOD, INK_NIGHT, 0.3f), 0.15f},
    {INK_HORIZON, 0},
    {Mix(INK_ROOF, {0.8f, 0.1f, 0.1f}, 0.3f), 0.2f},
    {INK_GRASS, 0.1f},
    {Mix(INK_WATER, INK_SKY, 0.25f), 0.2f},
    {Mix(INK_FIRE, {1, 0.6f, 0}, 0.5f), 1},
    {INK_ROCK, 0.1f},
    {Mix(INK_SKY, {0.6f, 1, 1}, 0.5f), 1},
    {Mix(INK_SKY, INK_HORIZON, 0.6f), 1},
    {INK_CLOTH, 1},
};

// The nearest surface at each of several points of a pixel.
class CDepthPicture {
public:
    static constexpr u32 SAMPLES = 4;  // each way
    struct Point {
        Coord3f place;  // x and y in pixels, z away from the eye
        Coord3f normal;
        // STUFFS, one past the last stuff, marks a sample where nothing has been drawn.
        u32 stuff = STUFFS;
    };

    explicit CDepthPicture(Coord2u dims) : m_dims{dims.x * SAMPLES, dims.y * SAMPLES}, m_points(m_dims.x * m_dims.y) {}

    // Fills the samples inside a triangle, weighting its corners by u, v and w. Dividing by the
    // signed area lets both windings through, so depth alone decides what is seen. The stuff comes
    // from the first corner, so all three must share one.
    void Add(const Point& a, const Point& b, const Point& c) {
        const auto area = [](const Coord3f& p, const Coord3f& q, const Coord3f& r) {
            return MathCross(q - p, r - p).z;
        };
        const f32 whole = area(a.place, b.place, c.place);
        // A triangle seen edge-on has no area to divide by.
        if (std::fabs(whole) < 1e-6f) return;
        const auto [left, right] = std::minmax({a.place.x, b.place.x, c.place.x});
        const auto [top, bottom] = std::minmax({a.place.y, b.place.y, c.place.y});
        for (u32 y = ToSample(top, m_dims.y); y <= ToSample(bottom, m_dims.y); ++y)
            for (u32 x = ToSample(left, m_dims.x); x <= ToSample(right, m_dims.x); ++x) {
                const Coord3f p{(static_cast<f32>(x) + 0.5f) / SAMPLES, (static_cast<f32>(y) + 0.5f) / SAMPLES, 0};
                const f32 u = area(p, b.place, c.place) / whole, v = area(a.place, p, c.place) / whole, w = 1 - u - v;
                const Coord3f place = a.place * u + b.place * v + c.place * w;
                Point& point = m_points[y * m_dims.x + x];
                // The small tolerance lets neighbours both claim a sample on their common edge, so
                // no cracks open between them.
                if (std::min({u, v, w}) >= -1e-4f && (point.stuff == STUFFS || place.z < point.place.z))
                    point = {place, a.normal * u + b.normal * v + c.normal * w, a.stuff};
            }
    }
    // Calls see(point) for what lies in a pixel, and as far as `reach` samples around it.
    template <class F>
    void Look(u32 column, u32 row, u32 reach, const F& see) const {
        // At row 0 the subtraction wraps to a huge number, and counting up wraps back through 0.
        // That is why the loops end with != and not <, and the bounds test drops the wrapped
        // values.
        for (u32 y = row * SAMPLES - reach; y != (row + 1) * SAMPLES + reach; ++y)
            for (u32 x = column * SAMPLES - reach; x != (column + 1) * SAMPLES + reach; ++x)
                if (x < m_dims.x && y < m_dims.y && m_points[y * m_dims.x + x].stuff != STUFFS)
                    see(m_points[y * m_dims.x + x]);
    }

private:
    static u32 ToSample(f32 pixel, u32 end) {
        // Clamped before the cast, as a negative float has no defined value as unsigned.
        return static_cast<u32>(std::clamp(pixel * SAMPLES, 0.0f, static_cast<f32>(end - 1)));
    }

    Coord2u m_dims;
    std::vector<Point> m_points;
};

Ink Shade(const CDepthPicture::Point& point) {
    // The sun stands to the upper left on the eye's side, since y runs down and z away from the
    // eye.
    const Coord3f sun = MathNormalize(Coord3f{-0.5f, -0.65f, -0.6f}), normal = MathNormalize(point.normal);
    const f32 lit = MathDot(normal, sun), grain = Noise(point.place.x * 0.6f, point.place.y * 0.6f, 700) - 0.5f;
    const f32 shine = std::pow(std::max(MathDot(normal, MathNormalize(sun + Coord3f{0, 0, -1})), 0.0f), 24.0f);
    const auto& stuff = s_stuffs[point.stuff];
    // A face turned straight to the eye has lit 0.59, close to the 0.62 at which this is neutral.
    // Gloss raises the contrast and fades the grain.
    const f32 light = (lit - 0.62f) * (0.62f + 0.25f * stuff.gloss) + 0.12f * grain * (1 - stuff.gloss);
    return Mix(CCanvas::Light(stuff.ink, std::max(light, -0.7f)), {1, 1, 1}, shine * stuff.gloss * 0.7f);
}

PackData Encode(CCanvas& canvas) {  // in the form that can be dyed
    std::vector<Ink> pixels;
    canvas.Each([&](u32 x, u32 y, Coord2f) {
        const Ink ink = canvas.At(x, y);
        // Divides the alpha out of the colour: red 0.3 at alpha 0.5 becomes 0.6. Empty pixels have
        // no alpha to divide by and stay black.
        const f32 scale = ink.alpha > 0 ? 1 / ink.alpha : 0;
        pixels.push_back({ink.red * scale, ink.green * scale, ink.blue * scale, ink.alpha});
    });
    return PartEncode(pixels, canvas.Dims(), true);
}

}  // namespace

Ink ThingGetInk(EStuff stuff) {
    return s_stuffs[stuff].ink;
}

void ThingPackTexture() {  // a band for each stuff, which goes round a rod
    ArtAddFile(FILE_STUFFS, {32, 8 * STUFFS}, [](CCanvas& canvas) {
        canvas.Each([&](u32 x, u32 y, Coord2f p) {
            const auto& stuff = s_stuffs[y / 8];
            // The sine has a period of 16, so two whole waves fit the 32 pixels and the seam round
            // a rod does not show.
            const f32 sheen = stuff.gloss * 0.15f * std::sin(p.x * MATH_PI / 8);
            canvas.Blend(x, y, CCanvas::Light(stuff.ink, sheen + 0.15f * (Noise(p.x, 0, 701, 32) - 0.5f)), 1);
        });
    });
}

// Needs at least two rings, with middles that differ, and a rod that nowhere runs parallel to
// section.side; otherwise a direction comes out as zero.
void CThing::Rod(EStuff stuff, std::vector<ThingRing> rings, const ThingSection& section) {
    std::vector<Coord3f> ways;  // along the rod at each ring
    for (u32 i = 0; i < rings.size(); ++i) {
        if (!rings[i].thickness) rings[i].thickness = rings[i].width;
        ways.push_back(
            MathNormalize(rings[std::min<std::size_t>(i + 1, rings.size() - 1)].middle - rings[i ? i - 1 : 0].middle));
    }
    // The second pass starts from the ring the first one added. At width 2 the end grows by 0.2 to
    // a ring of 1.7, then by 0.17 to one of 0.034, which all but closes it.
    for (const f32 scale : {0.85f, 0.02f}) {  // flat ends with a worn edge
        const auto shrink = [scale](const ThingRing& ring, const Coord3f& out) {
            return ThingRing{ring.middle + out * (0.1f * std::min(ring.width, ring.thickness)), ring.width * scale,
                             ring.thickness * scale};
        };
        rings.insert(rings.begin(), shrink(rings.front(), ways.front() * -1.0f));
        rings.push_back(shrink(rings.back(), ways.back()));
        ways.insert(ways.begin(), ways.front());
        ways.push_back(ways.back());
    }
    // With 16 sides a vertex falls on 45 degrees, where a squarish section has its corner; 12
    // sides would cut it off, but they still meet the tips of a diamond.
    const u32 rows = static_cast<u32>(rings.size() - 1), sides = section.corners > 2 ? 16 : 12;
    const auto getCorner = [&](u32 row, f32 column) {
        const f32 angle = column / static_cast<f32>(sides) * 2 * MATH_PI, x = std::cos(angle), y = std::sin(angle);
        const f32 scale = std::pow(std::pow(std::fabs(x), section.corners) + std::pow(std::fabs(y), section.corners),
                                   -1 / section.corners);
        const Coord3f across = MathNormalize(MathCross(ways[row], section.side)), side = MathCross(across, ways[row]);
        return rings[row].middle + side * (x * scale * rings[row].thickness) + across * (y * scale * rings[row].width);
    };
    ShapeGrid(
        &m_mesh, sides, rows,
        [&](f32 column, f32 row) {
            // Rows beyond the ends give the end ring. The last row uses the interval before it
            // with a fraction of 1, so from + 1 stays in range.
            row = std::clamp(row, 0.0f, static_cast<f32>(rows));
            const u32 from = std::min(static_cast<u32>(row), rows - 1);
            const Coord3f start = getCorner(from, column);
            return start + (getCorner(from + 1, column) - start) * (row - static_cast<f32>(from));
        },
        [&](f32 column, f32, u32) {
            // Aims at the middle of the stuff's band, away from its neighbours. Draw multiplies by
            // STUFFS and cuts: stuff 2 is kept as 2.5 / STUFFS and read as 2.
            return Coord2f{column / static_cast<f32>(sides), (static_cast<f32>(stuff) + 0.5f) / f32{STUFFS}};
        });
}

void CThing::Box(EStuff stuff, const Coord3f& middle, const Coord3f& half, f32 corners) {
    const Coord3f along{0, half.y, 0};
    // The rod runs along y, so half.z is its width and half.x its thickness. Its ends reach
    // slightly past half.y.
    Rod(stuff, {{middle - along, half.z, half.x}, {middle + along, half.z, half.x}}, {corners});
}

void CThing::Ball(EStuff stuff, const Coord3f& middle, f32 radius) {
    std::vector<ThingRing> rings;
    // Stops short of the poles, where the radius would be 0. The ends from Rod close the rest, out
    // to about 1.01 of the radius.
    for (const f32 part : {-0.95f, -0.65f, 0.0f, 0.65f, 0.95f})
        rings.push_back({middle + Coord3f{0, 0, part * radius}, radius * std::sqrt(1 - part * part)});
    Rod(stuff, rings);
}

void CThing::Edge(const Coord3f& hilt, const Coord3f& tip) {
    constexpr u32 POINT_STREAK = 0x5D820664;
    // Replaces the points of an earlier call.
    m_points = {{POINT_STREAK, hilt, 0, 0}, {POINT_STREAK, tip, 0, 0}};
}

void CThing::Draw(CCanvas& picture, CCanvas& mask, const ThingView& view, const Rect4f& room) const {
    const auto see = [&](Coord3f v) {
        // Turns the thing, then maps y to the right, z down and x to depth, so the eye looks from
        // -x.
        v = MathRotateAxis(MathRotateAxis(v, {0, 0, 1}, view.turn), {0, 1, 0}, view.tilt);
        return MathRotateAxis({v.y, v.z, v.x}, {0, 0, 1}, -view.roll);
    };
    constexpr f32 FAR = std::numeric_limits<f32>::max();
    Coord2f low{FAR, FAR}, high{-FAR, -FAR};
    for (const Coord3f& position : m_mesh.positions) {
        const Coord3f p = see(position);
        low = {std::min(low.x, p.x), std::min(low.y, p.y)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y)};
    }
    // The tighter direction sets the scale, so the whole thing fits the room. Needs a mesh that is
    // not empty.
    const f32 scale = view.size * std::min(room.Width() / (high.x - low.x), room.Height() / (high.y - low.y));
    const Coord3f shift{(room.left + room.right - (low.x + high.x) * scale) / 2,
                        (room.bottom + room.top - (low.y + high.y) * scale) / 2, 0};
    CDepthPicture depth(picture.Dims());
    const auto getPoint = [&](std::size_t corner) {
        const u16 i = m_mesh.indices[corner];
        return CDepthPicture::Point{see(m_mesh.positions[i]) * scale + shift, see(m_mesh.normals[i]),
                                    static_cast<u32>(m_mesh.texCoords[0][i].y * f32{STUFFS})};
    };
    for (std::size_t i = 0; i < m_mesh.indices.size(); i += 3)
        depth.Add(getPoint(i), getPoint(i + 1), getPoint(i + 2));

    constexpr f32 SHARE = 1.0f / (CDepthPicture::SAMPLES * CDepthPicture::SAMPLES);
    picture.Each([&](u32 x, u32 y, Coord2f) {
        f32 near = 0, cover = 0, dyed = 0;
        Ink ink{0, 0, 0};
        // An empty pixel beside a straight edge finds 4 * 12 = 48 samples in reach, so near is 3
        // and the outline gets its full strength.
        depth.Look(x, y, CDepthPicture::SAMPLES, [&](const auto&) { near += SHARE; });
        depth.Look(x, y, 0, [&](const CDepthPicture::Point& point) {
            cover += SHARE;
            // A running average: the samples enter with weights 1, 1/2, 1/3 and so on, so all
            // count the same.
            ink = Mix(ink, Shade(point), SHARE / cover);
            if (point.stuff == STUFF_DYE) dyed += SHARE;
        });
        picture.Blend(x, y, {0, 0, 0, 0.6f}, near / 3);  // an outline
        picture.Blend(x, y, ink, cover);
        mask.Blend(x, y, {1, 1, 1}, dyed);
    });
}

void CThing::Store(u32 fileId, const ThingView& view) const {
    StoredModel model;
    model.texturePaths = {PackFileName(FILE_STUFFS)};
    model.materials.push_back({.layers = {{.texFlags = LAYER_IN_LIGHT}}});
    model.meshes = {m_mesh};
    model.detailThresholds[0] = 0.4f;
    model.detailThresholds[1] = 1.5f;
    model.actionPoints = m_points;
    if (!m_points.empty()) SoundAddKeyed(&model, ConstSoundGetEventKey(SOUND_EVENT_SWING), FILE_SOUND_SWISH);
    f32 radius = 0, height = 0;
    for (const Coord3f& position : m_mesh.positions) {
        // Measured from the upright axis through the origin, not from the middle of the thing.
        radius = std::max(radius, Length({position.x, position.y}));
        height = std::max(height, -position.z);
    }
    constexpr f32 AROUND = 8;  // the mark around it has to be seen
    model.extents = {{0, radius, height, 0}, {1, radius + AROUND, height, 0}};

    CCanvas picture(THING_PICTURE), mask(THING_PICTURE);
    // One call draws both, so the mask lines up with the picture pixel for pixel.
    Draw(picture, mask, view, THING_PICTURE_ROOM);
    model.picture = Encode(picture);
    model.pictureDyes = Encode(mask);
    PackStoreWithPicture(fileId, model);
}
