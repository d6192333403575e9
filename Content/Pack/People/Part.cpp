/*
 * Makes parts of a body from a shape, a function that is above 0 outside and below 0 inside. Add
 * lays a grid of points over the shape for each sheet, and Find searches for each point along a
 * ray. AddMeshes turns the grids into meshes with bones, Bake paints them into a texture, and Draw
 * renders them into a square picture; all three read the kept points, so sheets have to be added
 * first. AddMeshes and Bake have to agree about places and borders, or pictures slip on the mesh.
 * The functions at the end compress pictures and store them in two sizes.
 */
#include "Pack/People/Part.h"

#include <map>

#include "Image/GrImage.h"
#include "Pack/Items/Thing.h"
#include "Pack/Pack.h"
#include "Pack/Shapes.h"
#include "Text/ConstFile.h"

namespace {

constexpr i32 CELL = 128;          // of the grid of 4 x 2 in a body's textures
constexpr u32 COMPONENT_HAIR = 2;  // the last one on the head
constexpr f32 BORDER = 2.5f;       // where a sheet's picture goes on, so that no neighbour shows

// Heads are painted in their natural size, and then grow a little: from afar faces tell more that way.
Coord3f GrowHead(const Coord3f& p) {
    // Grows away from the neck, not at all below 60 and fully from 63.5 on, so that the head stays
    // joined to the body: a point at 72 moves up by 10 * 0.11 to 73.1. Bake still paints with the
    // positions before this.
    constexpr Coord3f NECK = {0, -0.8f, 62};
    constexpr f32 GROWTH = 0.11f;
    return p + (p - NECK) * (GROWTH * Smooth(60, 63.5f, p.z));
}

// The fewest bones with the same mean, in order: graphics devices have room for few different groups.
std::vector<u8> Simplify(std::vector<u8> bones) {
    // The bones of a list count equally, so it can be halved when each is there an even number of
    // times: {2, 2, 3, 3} becomes {2, 3}, and {2, 2, 2, 2} becomes {2} in two rounds, while {2, 2,
    // 2, 3} stays. Sorting also gives equal mixtures the same key in AddMeshes. The list must not
    // be empty, or the rounds would not end.
    std::ranges::sort(bones);
    const auto isTwice = [&] {
        bool isPaired = bones.size() % 2 == 0;
        for (std::size_t i = 0; i + 1 < bones.size(); i += 2)
            isPaired &= bones[i] == bones[i + 1];
        return isPaired;
    };
    // Erases one of each pair: its twin moves to i, and ++i passes over it.
    while (isTwice())
        for (std::size_t i = 0; i < bones.size(); ++i)
            bones.erase(bones.begin() + static_cast<std::ptrdiff_t>(i));
    return bones;
}

}  // namespace

// ---- Points ----

PartPoint CPart::Find(const PartSheet& sheet, f32 around, f32 along) const {
    // Sends a ray from outside towards the row's origin and takes the first place where it meets
    // the shape. `around` goes round a row and `along` from row to row, both from 0 to 1.
    const PartRow row = sheet.row(along);
    // Limbs are closed where they face the body.
    const f32 turn = sheet.isLimb ? (2 * around - 0.5f) * MATH_PI
                                  : Blend(sheet.firstTurn, 1, std::pow(around, sheet.front)) * MATH_PI;
    // A limb goes once round, from -90 degrees over the front, at `around` 0.25, to 270. Other
    // sheets go from firstTurn to the back, at 180, and their other half is the mirror image.
    // `front` is made anew to be at right angles to `up`.
    const Coord3f side = MathNormalize(MathCross(row.front, row.up)), front = MathCross(row.up, side);
    const Coord3f direction =
        (front * std::cos(turn) + side * std::sin(turn)) * std::cos(row.lift) + row.up * std::sin(row.lift);
    const auto shape = [&](const Coord3f& p) {  // a limb ends where the other one begins
        return sheet.isLimb ? std::max(m_shape(p), 0.03f - p.x) : m_shape(p);
    };
    // Goes inwards by 0.7 of the value, in case the shape tells more than the true distance, and
    // by at least 0.01, so that it gets on near the surface. A ray that meets nothing ends close
    // to the origin.
    f32 distance = row.reach;
    for (u32 step = 0; step < 60 && distance > 0; ++step) {
        const f32 outside = shape(row.origin + direction * distance);
        if (outside < 0.004f) break;
        distance -= std::max(outside * 0.7f, 0.01f);
    }
    PartPoint point;
    point.position = row.origin + direction * std::max(distance, 0.02f);
    // Points on the seam of both halves get x = 0 and a normal without x, so that the mirrored
    // half meets them exactly and no edge shows in the light. The others are kept from crossing
    // the middle.
    const bool isMiddle = !sheet.isLimb && ((around == 0 && sheet.firstTurn == 0) || around == 1);
    point.position.x = isMiddle ? 0 : std::max(point.position.x, 0.0f);

    constexpr f32 NEAR = 0.08f;
    const auto slope = [&](const Coord3f& way) {
        return m_shape(point.position + way * NEAR) - m_shape(point.position - way * NEAR);
    };
    point.normal = MathNormalize(Coord3f{isMiddle ? 0 : slope({1, 0, 0}), slope({0, 1, 0}), slope({0, 0, 1})});
    point.around = around;
    point.along = along;
    const f32 depth = m_shape(point.position);  // below 0 where another part covers it
    f32 closed = 0;
    // Five probes, from 0.5 to about 4.2 away. In the open the value grows as much as the way, and
    // nothing is added; near another surface it grows less, and a probe adds up to 0.24. The cap
    // keeps the shade at 0.25 or more.
    for (f32 way = 0.5f; way < 5; way *= 1.7f)
        closed += std::clamp(1 - (m_shape(point.position + point.normal * way) - depth) / way, 0.0f, 1.0f) * 0.24f;
    point.shade = 1 - std::min(closed, 0.75f);
    return point;
}

// Keeps the points row by row with columns + 1 in each, as both edges are included; AddMeshes,
// Bake and Draw count on that order. The index it returns is also in the points, so that a painter
// can tell sheets apart. Rows and columns must not be 0.
u32 CPart::Add(const PartSheet& sheet) {
    Points& made = m_sheets.emplace_back();
    made.sheet = sheet;
    for (u32 row = 0; row <= sheet.rows; ++row)
        for (u32 column = 0; column <= sheet.columns; ++column) {
            made.points.push_back(Find(sheet, static_cast<f32>(column) / static_cast<f32>(sheet.columns),
                                       static_cast<f32>(row) / static_cast<f32>(sheet.rows)));
            made.points.back().sheet = static_cast<u32>(m_sheets.size()) - 1;
        }
    return made.points.back().sheet;
}

// Blends around the nearest joint from the bone below to the one above, in quarters, by naming a
// bone up to four times. With `part` 0.3 a wide joint gives the upper bone round(1.2) = 1 of 4,
// and a narrow one 2 * round(0.6) = 2. Of two joints equally near the first one wins. There has to
// be at least one.
std::vector<u8> PartFollow(f32 place, std::initializer_list<PartJoint> joints) {
    const PartJoint* nearest = joints.begin();
    for (const PartJoint& joint : joints)
        if (std::fabs(joint.place - place) < std::fabs(nearest->place - place)) nearest = &joint;
    const f32 part = Smooth(-nearest->width, nearest->width, place - nearest->place);
    constexpr f32 NARROW = 1.5f;  // there half of the way is the only step: nobody sees more in a wrist
    const u32 above =
        nearest->width < NARROW ? 2 * static_cast<u32>(std::lround(part * 2)) : static_cast<u32>(std::lround(part * 4));
    if (!above) return {nearest->below};
    if (above == 4) return {nearest->above};
    std::vector<u8> bones(4, nearest->below);
    std::fill_n(bones.begin(), above, nearest->above);
    return bones;
}

// ---- Models ----

StoredModel CPart::MakeModel(u32 sex) const {
    StoredModel model;
    model.modelSignature = PEOPLE_SIGNATURE + sex;
    model.isPart = true;
    // Every instance brings textures of its own for these.
    model.texturePaths = {PackFileName(FILE_CHARACTER_TEXTURES), PackFileName(FILE_CHARACTER_TEXTURES + 2),
                          PackFileName(FILE_CAPES)};
    AddMeshes(&model);
    return model;
}

// Makes one mesh for each material in use. Each sheet goes in twice, as it is and mirrored for the
// left side. The vertices are collected first and then stored group by group, so that those with
// the same bones are in one run.
void CPart::AddMeshes(StoredModel* model) const {
    const StoredLayer skin = {.texture = 0, .texFlags = LAYER_IN_LIGHT, .ownTexture = 1};
    const auto color = [](u8 op) {
        return StoredLayer{.texture = 1, .texFlags = LAYER_IN_LIGHT, .texOp = op, .ownTexture = 2};
    };
    // A sheet's `material` is an index into this table, so the order matters.
    const StoredMaterial materials[PART_MATERIALS] = {
        {.layers = {skin, color(LAYER_OP_BLEND)}},
        {.layers = {skin}},
        {.flags = MATERIAL_TWO_SIDED, .layers = {color(LAYER_OP_ALPHA_TEST)}},
        {.flags = MATERIAL_TWO_SIDED, .layers = {skin, color(LAYER_OP_BLEND)}},
        {.flags = MATERIAL_TWO_SIDED,
         .layers = {{.texture = 2, .texFlags = LAYER_IN_LIGHT, .texOp = LAYER_OP_ALPHA_TEST, .ownTexture = 3}}}};

    model->detailThresholds[0] = 0.7f;
    model->detailThresholds[1] = 2;
    for (u32 material = 0; material < PART_MATERIALS; ++material) {
        struct Vertex {
            Coord3f position, normal;
            Coord2f texCoord;
        };
        std::map<std::vector<u8>, std::vector<u32>> groups;
        std::vector<Vertex> vertices;
        std::vector<u32> indices;
        for (const Points& made : m_sheets) {
            const PartSheet& sheet = made.sheet;
            if (sheet.material != material) continue;
            for (const f32 side : {1.0f, -1.0f}) {
                const u32 first = static_cast<u32>(vertices.size()), width = sheet.columns + 1;
                for (const PartPoint& point : made.points) {
                    std::vector<u8> bones = sheet.bones(point.position, point.along);
                    if (side < 0) std::ranges::transform(bones, bones.begin(), BoneMirror);
                    groups[Simplify(bones)].push_back(static_cast<u32>(vertices.size()));
                    // The counterpart of getPart in Bake: in a place from 0 to 64, part 0 is at
                    // pixel 2.5 and part 1 at 61.5.
                    const auto inset = [](i32 from, i32 to, f32 part) {
                        return (static_cast<f32>(from) + BORDER + part * (static_cast<f32>(to - from) - 2 * BORDER)) /
                               CELL;
                    };
                    const Coord2f place = {inset(sheet.place.left, sheet.place.right, point.around),
                                           inset(sheet.place.top, sheet.place.bottom, point.along)};
                    const Coord3f p = m_component <= COMPONENT_HAIR ? GrowHead(point.position) : point.position;
                    // z is flipped as in ToModel. The sides of an unfolded sheet have halves of
                    // their own in the picture, which meet at 0.5; otherwise both sides share the
                    // same pixels. A component has one cell of the grid: number 5 is in column 1
                    // of row 1, so it starts at 0.25 and 0.5.
                    vertices.push_back({{p.x * side, p.y, -p.z},
                                        {point.normal.x * side, point.normal.y, -point.normal.z},
                                        sheet.isUnfolded ? Coord2f{1 - place.y, (1 + side * (1 - place.x)) / 2}
                                        : m_component == PART_ALONE
                                            ? place
                                            : Coord2f{(static_cast<f32>(m_component % 4) + place.x) / 4,
                                                      (static_cast<f32>(m_component / 4) + place.y) / 2}});
                }
                for (u32 row = 0; row < sheet.rows; ++row)
                    for (u32 column = 0; column < sheet.columns; ++column) {
                        const u32 at = first + row * width + column, below = at + width;
                        for (const auto& [a, b, c] :
                             {std::array{at, below, at + 1}, std::array{at + 1, below, below + 1}}) {
                            const Coord3f &p = vertices[a].position, &q = vertices[b].position,
                                          &r = vertices[c].position;
                            const Coord3f area = MathCross(q - p, r - p);
                            // Where a row shrinks to a point, triangles without an area come up,
                            // and they have no front.
                            if (MathDot(area, area) < 1e-7f) continue;
                            const Coord3f normal = vertices[a].normal + vertices[b].normal + vertices[c].normal;
                            // The corners follow the normals, because mirroring turns their order
                            // round on the left side.
                            const bool isFront = MathDot(area, normal) > 0;
                            indices.insert(indices.end(), {a, isFront ? b : c, isFront ? c : b});
                        }
                    }
            }
        }
        // An unused material is not stored, so a mesh's index may differ from that in the table.
        if (vertices.empty()) continue;

        StoredMesh& mesh = model->meshes.emplace_back();
        mesh.material = static_cast<u32>(model->materials.size());
        model->materials.push_back(materials[material]);
        mesh.texCoords.resize(1);
        // Tells where each vertex went when they were sorted into groups, to translate the
        // indices. With u16 a mesh has room for 65536 vertices.
        std::vector<u16> places(vertices.size());
        for (const auto& [bones, members] : groups) {
            mesh.groups.push_back({static_cast<u32>(members.size()), bones});
            for (const u32 vertex : members) {
                places[vertex] = static_cast<u16>(mesh.positions.size());
                mesh.positions.push_back(vertices[vertex].position);
                mesh.normals.push_back(vertices[vertex].normal);
                mesh.texCoords[0].push_back(vertices[vertex].texCoord);
            }
        }
        for (const u32 index : indices)
            mesh.indices.push_back(places[index]);
    }
}

// ---- Pictures ----

std::vector<Ink> CPart::Bake(const Coord2u& dims, const Paint& paint) const {
    // Finds for each pixel of a sheet's place the spot on the grid and lets `paint` say its
    // colour. Places are in pixels of a cell of 128, so a picture of 256 x 256 doubles them; both
    // sides should be whole multiples of 128.
    std::vector<Ink> pixels(dims.x * dims.y);
    std::vector<bool> isPainted(pixels.size());
    const i32 scaleX = static_cast<i32>(dims.x) / CELL, scaleY = static_cast<i32>(dims.y) / CELL;
    for (const Points& made : m_sheets) {
        const PartSheet& sheet = made.sheet;
        const i32 left = sheet.place.left * scaleX, right = sheet.place.right * scaleX;
        const i32 top = sheet.place.top * scaleY, bottom = sheet.place.bottom * scaleY;
        for (i32 y = top; y < bottom; ++y)
            for (i32 x = left; x < right; ++x) {
                const auto getPart = [](i32 pixel, i32 length, i32 scale) {
                    // Takes the middle of the pixel. At scale 1 and length 64, pixel 2 gives 0 and
                    // pixel 61 gives 1; the rim beyond is clamped, so it repeats the edge.
                    const f32 border = BORDER * static_cast<f32>(scale);
                    const f32 way = static_cast<f32>(length) - 2 * border;
                    return std::clamp((static_cast<f32>(pixel) + 0.5f - border) / way, 0.0f, 1.0f);
                };
                const f32 around = getPart(x - left, right - left, scaleX);
                const f32 along = getPart(y - top, bottom - top, scaleY);
                const f32 column = around * static_cast<f32>(sheet.columns), row = along * static_cast<f32>(sheet.rows);
                // At the far edge the last square is used with a share of 1, so that the corners
                // to the right and below stay within the points.
                const u32 x0 = std::min(static_cast<u32>(column), sheet.columns - 1);
                const u32 y0 = std::min(static_cast<u32>(row), sheet.rows - 1);
                const PartPoint* const corner = &made.points[y0 * (sheet.columns + 1) + x0];
                const auto mix = [&](auto PartPoint::*field) {
                    const f32 partX = column - static_cast<f32>(x0), partY = row - static_cast<f32>(y0);
                    const PartPoint* const below = corner + sheet.columns + 1;
                    return Blend(Blend(corner->*field, corner[1].*field, partX),
                                 Blend(below->*field, below[1].*field, partX), partY);
                };
                const std::size_t pixel = static_cast<std::size_t>(y) * dims.x + static_cast<std::size_t>(x);
                pixels[pixel] = paint({mix(&PartPoint::position), MathNormalize(mix(&PartPoint::normal)), around, along,
                                       mix(&PartPoint::shade), corner->sheet});
                isPainted[pixel] = true;
            }
    }
    // Gaps take the colour of the pixel before, so that smaller levels mix no blank into the
    // sheets' edges.
    for (std::size_t i = 1; i < pixels.size(); ++i)  // what no sheet has
        if (!isPainted[i]) pixels[i] = pixels[i - 1];
    return pixels;
}

std::vector<Ink> CPart::Draw(u32 side, bool hasBothSides, bool isLit, const Paint& paint) const {
    const f32 turned = hasBothSides ? 0.45f : 1.5f;  // one alone shows the back of its hand
    constexpr Rect4f ROOM = THING_PICTURE_ROOM;
    const f32 c = std::cos(turned), s = std::sin(turned);
    // Afterwards y is the depth and grows towards the viewer. x is negated, as he stands in front
    // and sees the figure's right side on his left.
    const auto turn = [&](const Coord3f& p) {  // to the right, towards the viewer and down
        return Coord3f{-(p.x * c + p.y * s), p.y * c - p.x * s, -p.z};
    };
    std::vector<std::array<PartPoint, 3>> triangles;
    for (const Points& made : m_sheets)
        for (const f32 mirror : {1.0f, -1.0f}) {
            if (mirror < 0 && !hasBothSides) continue;
            const u32 width = made.sheet.columns + 1;
            const auto get = [&](u32 i) {
                PartPoint point = made.points[i];
                point.position.x *= mirror;
                point.normal.x *= mirror;
                return point;
            };
            for (u32 row = 0; row < made.sheet.rows; ++row)
                for (u32 column = 0; column < made.sheet.columns; ++column) {
                    const u32 at = row * width + column;
                    // The order of corners does not matter here: triangles are drawn from both
                    // sides, and the depth decides.
                    triangles.push_back({get(at), get(at + 1), get(at + width)});
                    triangles.push_back({get(at + 1), get(at + width + 1), get(at + width)});
                }
        }
    // y stays 0 in both, so that centring leaves the depth alone.
    Coord3f low = {1e9f, 0, 1e9f}, high = {-1e9f, 0, -1e9f};
    for (const auto& triangle : triangles)
        for (const PartPoint& point : triangle) {
            const Coord3f p = turn(point.position);
            low = {std::min(low.x, p.x), 0, std::min(low.z, p.z)};
            high = {std::max(high.x, p.x), 0, std::max(high.z, p.z)};
        }
    const f32 zoom = static_cast<f32>(side) / THING_PICTURE.x;
    // The smaller of both scales, so that the whole part fits into the room and keeps its
    // proportions.
    const f32 scale = zoom * std::min(ROOM.Width() / (high.x - low.x), ROOM.Height() / (high.z - low.z));
    const Coord2f middle = Coord2f{ROOM.left + ROOM.right, ROOM.bottom + ROOM.top} * (zoom / 2);
    const auto toPicture = [&](const PartPoint& point) {
        const Coord3f p = turn(point.position) - (low + high) * 0.5f;
        return Coord3f{p.x * scale + middle.x, p.y, p.z * scale + middle.y};
    };

    std::vector<Ink> pixels(side * side, {0, 0, 0, 0});
    std::vector<f32> nearest(pixels.size(), -1e9f);
    for (const auto& triangle : triangles) {
        const Coord3f a = toPicture(triangle[0]), b = toPicture(triangle[1]), d = toPicture(triangle[2]);
        // Twice the area, with a sign. v and w are divided by it, which makes either order of
        // corners work; a triangle seen edge-on is left out, as it would divide by almost nothing.
        const f32 area = (b.x - a.x) * (d.z - a.z) - (d.x - a.x) * (b.z - a.z);
        if (std::fabs(area) < 1e-6f) continue;
        const auto clamp = [side](f32 value) {
            return std::clamp(static_cast<i32>(value), 0, static_cast<i32>(side) - 1);
        };
        for (i32 y = clamp(std::min({a.z, b.z, d.z})); y <= clamp(std::max({a.z, b.z, d.z})); ++y)
            for (i32 x = clamp(std::min({a.x, b.x, d.x})); x <= clamp(std::max({a.x, b.x, d.x})); ++x) {
                const f32 px = static_cast<f32>(x) + 0.5f - a.x, py = static_cast<f32>(y) + 0.5f - a.z;
                // The shares of the second and third corner; the first one has 1 - v - w. A share
                // below 0 means that the pixel is outside.
                const f32 v = (px * (d.z - a.z) - (d.x - a.x) * py) / area,
                          w = ((b.x - a.x) * py - px * (b.z - a.z)) / area;
                const f32 depth = a.y + v * (b.y - a.y) + w * (d.y - a.y);
                const std::size_t pixel = static_cast<std::size_t>(y) * side + static_cast<std::size_t>(x);
                if (v < 0 || w < 0 || v + w > 1 || depth <= nearest[pixel]) continue;
                const auto mix = [&](auto PartPoint::*field) {
                    return triangle[0].*field * (1 - v - w) + triangle[1].*field * v + triangle[2].*field * w;
                };
                const PartPoint point = {mix(&PartPoint::position), MathNormalize(mix(&PartPoint::normal)),
                                         mix(&PartPoint::around),   mix(&PartPoint::along),
                                         mix(&PartPoint::shade),    triangle[0].sheet};
                const Ink ink = paint(point);
                // Has to come before the depth is written: what lies behind a transparent spot can
                // then still be drawn, in whatever order the triangles come.
                if (ink.alpha < 0.5f) continue;
                // The light comes from the figure's right, front and above, and turns along with
                // it. Facing it gives 1.1, clamped to 1; at right angles it is 0.45, and turned
                // away 0, where `dark` still keeps some of the ink.
                const f32 light = 0.45f + 0.65f * MathDot(point.normal, MathNormalize(Coord3f{0.6f, 0.7f, 0.8f}));
                const Ink dark = Mix(ink, {0, 0, 0, ink.alpha}, 0.6f),
                          bright = Mix(ink, INK_SUN.Alpha(ink.alpha), 0.12f);
                nearest[pixel] = depth;
                pixels[pixel] = isLit ? Mix(dark, bright, std::clamp(light, 0.0f, 1.0f)) : ink;
            }
    }
    return pixels;
}

std::vector<u8> PartEncode(const std::vector<Ink>& pixels, const Coord2u& dims, bool hasAlpha) {
    u8** const bits = GrImageAlloc(GR_FORMAT_ARGB8888, dims);
    // Clamped before rounding, as a painter's values may leave 0 to 1; 0.5 becomes 128.
    const auto toByte = [](f32 value) { return static_cast<u32>(std::lround(std::clamp(value, 0.0f, 1.0f) * 255)); };
    for (std::size_t i = 0; i < pixels.size(); ++i)
        reinterpret_cast<GrColor*>(bits[0])[i] = GrColorMake(toByte(pixels[i].red), toByte(pixels[i].green),
                                                             toByte(pixels[i].blue), toByte(pixels[i].alpha));
    const u32 format = hasAlpha ? GR_FORMAT_DXT5 : GR_FORMAT_DXT1;
    // With all levels, so that painting with it needs to make none.
    const u32 levels = GrImageCalcLevelCount(dims);
    GrImageBuildMips(bits, nullptr, GR_FORMAT_ARGB8888, dims.x, dims.y, 1, levels, 0);
    u8** const packed = GrImageAlloc(format, dims, levels);
    GrImageBlt(packed, nullptr, format, bits, nullptr, GR_FORMAT_ARGB8888, dims, levels, 0);
    TArray<u8> file;
    if (!GrImageWrite(file, u"atex", packed, nullptr, format, dims, levels)) PackError("People", "a picture fails");
    GrImageFree(packed);
    GrImageFree(bits);
    // Copies the bytes; both images made here are freed by then.
    return {file.begin(), file.end()};
}

// Each new pixel is the mean of a square of four, so both sides have to be even: 4 x 2 gives 2 x
// 1.
std::vector<Ink> PartHalve(const std::vector<Ink>& pixels, const Coord2u& dims) {
    std::vector<Ink> small;
    for (u32 y = 0; y < dims.y; y += 2)
        for (u32 x = 0; x < dims.x; x += 2) {
            const Ink* const corner = &pixels[y * dims.x + x];
            small.push_back(Mix(Mix(corner[0], corner[1], 0.5f), Mix(corner[dims.x], corner[dims.x + 1], 0.5f), 0.5f));
        }
    return small;
}

// Takes up two ids, fileId for the picture and the next one for its half, so the ids of two
// pictures have to be at least 2 apart.
void PartStore(u32 fileId, const std::vector<Ink>& pixels, const Coord2u& dims, bool hasAlpha) {
    PackStore(fileId, PartEncode(pixels, dims, hasAlpha));
    PackStore(fileId + 1, PartEncode(PartHalve(pixels, dims), {dims.x / 2, dims.y / 2}, hasAlpha));
}
