/*
 * Builds a prop from parts and works out its shading. The parts come in coordinates with z up;
 * ToModel turns them over, as the stored model has z down. Box also remembers itself as an
 * occluder, and these boxes alone take light away and hide faces: tubes, rocks and twigs don't.
 * Outline, Block and Deck gather the outlines for walking, Screen and Gable the solids. Store
 * comes last: it drops hidden triangles, bakes light into the second coordinates and writes the
 * file. With a lid, Hinge goes between the fixed parts and the lid's.
 */
#include "Pack/Props/Prop.h"

#include "Base/Math.h"

namespace {

constexpr f32 TEXTURE_SIZE = 128;  // in units of the world
constexpr f32 GOLDEN_ANGLE = 2.3999632f;
constexpr f32 IN_THE_GROUND = -20;  // where solids begin

// A mirror image and so its own inverse: Store uses it to get back from stored corners. It also
// reverses the winding of triangles.
Coord3f ToModel(const Coord3f& v) {
    return {v.x, v.y, -v.z};
}
Coord3f At(const PropPlace& place, const Coord3f& v) {
    return place.middle + place.right * v.x + place.front * v.y + place.up * v.z;
}

// About 109 degrees. Hinge moves the lid by it and Store shades the open lid with it, so the two
// agree.
constexpr f32 LID_TURN = 1.9f;
Coord3f Opened(const Coord3f& v) {  // from the lid's line
    const f32 sine = std::sin(LID_TURN), cosine = std::cos(LID_TURN);
    return {v.x, v.y * cosine - v.z * sine, v.y * sine + v.z * cosine};
}

// Cuts the ray with the three pairs of planes in turn and keeps the stretch that is inside of them
// so far; once that is empty the ray misses. A ray that starts 10 before the middle of a box with
// half size 2 gets 8 to 12. Beginning with 0 and reach leaves out what lies behind or too far, and
// a start inside the box counts as a hit.
bool HitsBox(const Coord3f& origin, const Coord3f& direction, const PropPlace& place, const Coord3f& half, f32 reach) {
    const Coord3f way = origin - place.middle;
    f32 enter = 0, leave = reach;
    const auto clip = [&](const Coord3f& axis, f32 size) {
        const f32 from = MathDot(way, axis), along = MathDot(direction, axis);
        if (std::fabs(along) < 1e-5f) return std::fabs(from) < size;
        const f32 a = (-size - from) / along, b = (size - from) / along;
        enter = std::max(enter, std::min(a, b));
        leave = std::min(leave, std::max(a, b));
        return enter < leave;
    };
    return clip(place.right, half.x) && clip(place.front, half.y) && clip(place.up, half.z);
}

}  // namespace

PropPlace PropTurned(const Coord3f& middle, f32 turn, f32 lean) {
    PropPlace place = {
        .middle = middle, .right = {std::cos(turn), std::sin(turn), 0}, .front = {-std::sin(turn), std::cos(turn), 0}};
    place.up = place.front * std::sin(lean) + Coord3f{0, 0, std::cos(lean)};
    place.front = MathCross(place.up, place.right);
    return place;
}

CProp::CProp() {
    std::ranges::fill(m_meshes, u32{PROP_MATERIALS});
}

// Makes the mesh at the first use of a material; PROP_MATERIALS marks one without. Mesh and
// material share a number, so both lists have to grow together. Don't hold the reference while
// asking for another material, as a new mesh may move the old ones.
StoredMesh& CProp::Mesh(EPropMaterial material) {
    u32& index = m_meshes[material];
    if (index != PROP_MATERIALS) return model.meshes[index];
    index = static_cast<u32>(model.meshes.size());
    const u32 texture = static_cast<u32>(model.texturePaths.size());
    // A banner is dyed again and again, and has its picture once more to begin from.
    constexpr u8 DYED = 2, HAS_SOURCE = 0x20;
    const bool isDyed = material == PROP_BANNER;
    for (u32 i = 0; i <= u32{isDyed}; ++i)
        model.texturePaths.push_back(PackFileName(u32{FILE_MODEL_TEXTURES} + material));
    const u32 shade = static_cast<u32>(model.texturePaths.size());
    model.texturePaths.push_back(PackFileName(u32{FILE_MODEL_TEXTURES} + PROP_SHADE));
    const bool isTwigs = material == PROP_LEAVES;
    StoredMaterial look;
    look.layers = {{.texture = texture,
                    .texFlags = material == PROP_GLOW ? u16{LAYER_SMOOTH_MIPS} : LAYER_IN_LIGHT,
                    .texOp = isTwigs ? u8{LAYER_OP_ALPHA_TEST} : u8{LAYER_OP_LOAD},
                    .ownTexture = isDyed ? u8{DYED | HAS_SOURCE} : u8{0}}};
    // Glow isn't shaded, and twigs bring their shade in their picture, so neither has this layer.
    // Glow keeps the second coordinates all the same, since Store writes them for whatever isn't
    // leaves.
    if (material != PROP_GLOW && !isTwigs)
        look.layers.push_back(
            {.texture = shade, .texFlags = LAYER_SMOOTH_MIPS | LAYER_CLAMP, .texArray = 1, .texOp = LAYER_OP_MODULATE});
    model.materials.push_back(look);
    StoredMesh& mesh = model.meshes.emplace_back();
    mesh.material = index;
    mesh.isReduced = !isTwigs;
    mesh.texCoords.resize(isTwigs ? 1 : 2);
    return mesh;
}

void CProp::Box(EPropMaterial material, const PropPlace& place, const Coord3f& size, f32 wear) {
    constexpr f32 CELL = 56;  // corners in between, for the shade
    const Coord3f half = size * 0.5f;
    // Stays below the smallest half size, so that the inner box doesn't turn inside out. A board 4
    // thick with a wear of 3 gets 1.8, which is too little for a cut.
    const f32 bevel = std::min({wear, half.x * 0.9f, half.y * 0.9f, half.z * 0.9f});
    // An edge that is hardly worn has no faces of its own, which would be eight in nine: the light alone rounds it.
    constexpr f32 LEAST_CUT = 2, ROUNDING = 0.4f;
    const bool isCut = bevel >= LEAST_CUT;
    const auto getSteps = [=](f32 halfSize) {
        std::vector<f32> steps;
        if (isCut) steps.push_back(-halfSize);
        const f32 inner = isCut ? halfSize - bevel : halfSize;
        // With a half size of 60 and a bevel of 4 the steps are -60, -56, 0, 56 and 60: two cells
        // inside and a strip for each cut.
        const u32 cells = MathCeilToUnsigned(2 * inner / CELL);
        for (u32 i = 0; i <= cells; ++i)
            steps.push_back(std::lerp(-inner, inner, static_cast<f32>(i) / static_cast<f32>(cells)));
        if (isCut) steps.push_back(halfSize);
        return steps;
    };
    StoredMesh& mesh = Mesh(material);
    const Coord2f anywhere{random.Float(), random.Float()};  // no two boards are alike
    for (u32 face = 0; face < 6; ++face) {
        const u32 axis = face / 2;
        const f32 side = face & 1 ? 1 : -1;
        const f32 halves[] = {half.x, half.y, half.z};
        const std::vector<f32> columns = getSteps(halves[(axis + 1) % 3]), rows = getSteps(halves[(axis + 2) % 3]);
        const u32 first = static_cast<u32>(mesh.positions.size()), width = static_cast<u32>(columns.size());
        for (u32 row = 0; row < rows.size(); ++row)
            for (u32 column = 0; column < width; ++column) {
                f32 at[3];
                at[axis] = side * halves[axis];
                at[(axis + 1) % 3] = columns[column];
                at[(axis + 2) % 3] = rows[row];
                const Coord3f corner{at[0], at[1], at[2]};
                // The nearest point of the box without its bevel. With a cut, corners go out from
                // it by the bevel, which rounds the edges, and as neighbouring faces compute the
                // same points there, no gap opens between them.
                const Coord3f inner{std::clamp(at[0], bevel - half.x, half.x - bevel),
                                    std::clamp(at[1], bevel - half.y, half.y - bevel),
                                    std::clamp(at[2], bevel - half.z, half.z - bevel)};
                f32 straight[3] = {};
                // Without a cut the corners stay sharp and only the normals tilt: the face's own
                // part grows to 2.5 bevels, so at an edge they lean out by 0.4 for each 1 straight
                // ahead.
                straight[axis] = isCut ? 0 : side * bevel * (1 / ROUNDING - 1);
                const Coord3f out = MathNormalize(corner - inner + Coord3f{straight[0], straight[1], straight[2]});
                const Coord3f normal = place.right * out.x + place.front * out.y + place.up * out.z;
                mesh.positions.push_back(ToModel(At(place, isCut ? inner + out * bevel : corner)));
                mesh.normals.push_back(ToModel(normal));
                // The picture's upper edge is up, or along the longest side of what lies.
                Coord2f uv = axis == 0   ? Coord2f{at[1], -at[2]}
                             : axis == 1 ? Coord2f{at[0], -at[2]}
                                         : Coord2f{at[0], at[1]};
                // A side is turned when it is more than three times as long as high, so that the
                // picture runs along the board: 100 by 10 is turned, 20 by 10 isn't.
                if (axis == 2 ? half.x > half.y : (axis == 0 ? half.y : half.x) > 3 * half.z) uv = {uv.y, uv.x};
                mesh.texCoords[0].push_back({uv.x / TEXTURE_SIZE + anywhere.x, uv.y / TEXTURE_SIZE + anywhere.y});
                mesh.texCoords[1].push_back({});
                if (row + 1 == rows.size() || column + 1 == width) continue;
                // Indices have 16 bits, so the boxes of one material can't have more than 65536
                // corners in a prop.
                const u32 here = first + row * width + column, above = here + width;
                const u32 quad[2][6] = {{here, here + 1, above, above, here + 1, above + 1},
                                        {here, above, here + 1, here + 1, above, above + 1}};
                for (const u32 index : quad[side > 0])  // mirrored, as up is -z
                    mesh.indices.push_back(static_cast<u16>(index));
            }
    }
    m_occluders.push_back({place, half, isCut ? bevel : 0});
}

void CProp::Beam(EPropMaterial material, const Coord3f& from, const Coord3f& to, f32 width, f32 thickness) {
    const Coord3f way = to - from;
    const f32 length = MathLength(way);
    PropPlace place = {.middle = (from + to) * 0.5f, .up = way * (1 / length)};
    // For a beam within about 18 degrees of upright, z would be nearly parallel to it and the
    // cross product nearly nothing, so y steps in. The two ends must differ, as the length is a
    // divisor.
    const Coord3f aside = std::fabs(place.up.z) > 0.95f ? Coord3f{0, 1, 0} : Coord3f{0, 0, 1};
    place.right = MathNormalize(MathCross(aside, place.up));
    place.front = MathCross(place.up, place.right);
    Box(material, place, {width, thickness, length}, 1);
}

void CProp::Tube(EPropMaterial material, std::vector<ShapeRing> rings, u32 sides) {
    for (ShapeRing& ring : rings)
        ring.middle = ToModel(ring.middle);
    // A whole number of pictures goes around, so that the seam closes: a foot with radius 40
    // measures 251 around, hence 2.
    const f32 around = std::max(1.0f, MathRound(2 * MATH_PI * rings[0].radius / TEXTURE_SIZE));
    ShapeTube(&Mesh(material), rings, sides, around);
}

void CProp::Rock(const Coord3f& middle, const Coord3f& size, u32 seed, u32 steps) {
    ShapeRock(&Mesh(PROP_ROCK), ToModel(middle), size, seed, steps);
}

void CProp::Crag(const Coord3f& size, u32 seed) {
    // IN_THE_GROUND is a depth here and hides the file's constant of that name. The square roots
    // below make the section boxy, with steep walls and a flat top, and the ends keep about a
    // seventh of its size instead of coming to a point.
    constexpr f32 COLUMNS = 12, ROWS = 8, IN_THE_GROUND = 80, PICTURE = 256;
    const auto getPoint = [&](f32 column, f32 row) {
        const f32 along = column / COLUMNS - 0.5f, turn = row / ROWS * MATH_PI, front = std::cos(turn);
        const f32 end = std::sqrt(std::max(1 - std::pow(2 * along, 6.0f), 0.02f));  // then in the ground
        const f32 bulge = end * (1 + 0.5f * Noise(column * 0.8f, row * 0.9f, seed));
        return ToModel({along * size.x, std::copysign(std::sqrt(std::fabs(front)), front) * size.y / 2 * bulge,
                        std::sqrt(std::max(std::sin(turn), 0.0f)) * size.z * bulge - IN_THE_GROUND});
    };
    ShapeGrid(&Mesh(PROP_ROCK), COLUMNS, ROWS, getPoint, [&](f32 column, f32 row, u32) {
        return Coord2f{column / COLUMNS * size.x, row / ROWS * 2 * size.z} * (1 / PICTURE);
    });
}

void CProp::Twig(const Coord3f& at, const Coord3f& facing, f32 size, u32 twig, const Coord3f& normal, f32 light) {
    const Coord3f front = ToModel(MathNormalize(facing)), any{Within(-1, 1), Within(-1, 1), Within(-1, 1)};
    const Coord3f right = MathNormalize(MathCross(any, front)), down = MathCross(front, right);
    constexpr f32 SHADES = PROP_TWIG_SHADES;
    // Columns are kinds of twigs, rows are steps of light. The frame used below stays 0.004 inside
    // the cell, so that filtering doesn't bring in the neighbours.
    const Coord2f cell{static_cast<f32>(twig) / 4, std::clamp(std::floor(light * SHADES), 0.0f, SHADES - 1) / SHADES};
    StoredMesh& mesh = Mesh(PROP_LEAVES);
    const std::size_t first = mesh.positions.size();
    ShapeCard(&mesh, ToModel(at) - (right + down) * (size / 2), right * size, down * size,
              {cell + Coord2f{0.004f, 0.004f}, cell + Coord2f{0.246f, 1 / SHADES - 0.004f}});
    // The card's own normals give way to the one handed in, so that a crown is lit as one round
    // body. Twigs before first keep theirs.
    std::fill(mesh.normals.begin() + static_cast<std::ptrdiff_t>(first), mesh.normals.end(),
              ToModel(MathNormalize(normal)));
}

void CProp::Crown(const Coord3f& middle, f32 radius, f32 flatness, u32 count, f32 twigSize, u32 twig,
                  const Coord3f& heart) {
    const f32 firstTurn = Within(0, 2 * MATH_PI);
    for (u32 i = 0; i < count; ++i) {  // evenly all around
        const f32 up = 1 - 2 * (static_cast<f32>(i) + 0.5f) / static_cast<f32>(count), flat = std::sqrt(1 - up * up);
        const f32 turn = firstTurn + static_cast<f32>(i) * GOLDEN_ANGLE;
        const Coord3f out{std::cos(turn) * flat, std::sin(turn) * flat, up};
        const Coord3f at = middle + Coord3f{out.x, out.y, out.z * flatness} * (radius * Within(0.45f, 0.8f));
        // Leaves take the light of the crown that they make up; inside of it and below it is dark.
        const Coord3f fromHeart = MathNormalize(at - heart);
        const f32 light = 0.42f + 0.25f * MathDot(out, fromHeart) + 0.3f * up + Within(-0.12f, 0.12f);
        Twig(at, out + Coord3f{Within(-0.4f, 0.4f), Within(-0.4f, 0.4f), Within(-0.3f, 0.3f)},
             twigSize * Within(0.85f, 1.15f), twig, fromHeart + out * 0.5f + Coord3f{0, 0, 0.5f}, light);
    }
}

void CProp::Deck(f32 from, f32 to, f32 width, std::span<const f32> heights, bool isOpenAtBothEnds) {
    const f32 x = width / 2;
    StoredCollision& surface = model.collisions.emplace_back();
    // Needs at least two heights, as it divides by their number less one.
    for (u32 i = 0; i < heights.size(); ++i) {
        constexpr f32 OVER = 6;  // outlines are rounded to whole units
        const f32 y = std::lerp(from - OVER, to + OVER, static_cast<f32>(i) / static_cast<f32>(heights.size() - 1));
        surface.positions.insert(surface.positions.end(), {{-x - OVER, y, -heights[i]}, {x + OVER, y, -heights[i]}});
        if (!i) continue;
        for (const u32 corner : {0, 2, 1, 1, 2, 3})
            surface.indices.push_back(static_cast<u16>(2 * (i - 1) + corner));
    }

    // The ground and the deck have an outline each, and share the portals. That of the ground keeps its distance, so
    // that a coarse grid has a closed cell between the two, too. Before the ends it opens like a funnel: who comes from
    // beside gets onto the boards.
    constexpr u8 GROUND = 0, DECK = 1;
    constexpr f32 GAP = 70;
    for (const u8 polygon : {GROUND, DECK}) {
        const auto add = [&](f32 atX, f32 atY, u8 portal = 0, u8 flags = 0) {
            model.pathPoints.push_back(
                {polygon, flags, portal, portal && polygon == GROUND ? DECK : GROUND, {atX, atY, 0}});
        };
        const auto addSide = [&](f32 atX, f32 begin, f32 end) {
            add(atX, begin);
            if (polygon == DECK) return;
            // A deck from 0 to 200 with x at 30 gives the ground (30, 0), (100, -35) and (100,
            // 235): wide beside the boards and closing in on each end. The sign comes from end -
            // begin, as the second side runs back.
            const f32 along = std::copysign(GAP / 2, end - begin);
            add(atX + std::copysign(GAP, atX), begin - along);
            add(atX + std::copysign(GAP, atX), end + along);
        };
        add(-x, from, 1);
        addSide(x, from, to);
        add(x, to, isOpenAtBothEnds ? 2 : 0);
        addSide(-x, to, from);
        add(-x, from, 0, MODEL_FLAG_COLLISION_END);
    }
    model.pathPoints.push_back({DECK, MODEL_FLAG_COLLISION_SINGLE, 0, 0, {0, (from + to) / 2, 0}});
}

// Also keeps the farthest corner's distance, which Store writes as the radius of the second
// extent. There must be at least one corner.
void CProp::Outline(std::span<const Coord2f> corners) {
    for (std::size_t i = 0; i <= corners.size(); ++i) {  // it ends where it began
        const Coord2f at = corners[i % corners.size()];
        const u8 flags = i == corners.size() ? u8{MODEL_FLAG_COLLISION_END} : u8{0};
        model.pathPoints.push_back({0, flags, 0, 0, {at.x, at.y, 0}});
        m_blockRadius = std::max(m_blockRadius, Length(at));
    }
}

// Puts the outlines so far into one convex hull and leaves the solids alone. It takes positions
// only, so a Deck's polygons and portals would be lost, and it needs at least one outline.
void CProp::JoinBlocks() {
    std::vector<Coord2f> points, hull;
    for (const MdlFilePathPoint& point : std::exchange(model.pathPoints, {}))
        points.push_back({point.position.x, point.position.y});
    std::ranges::sort(points, {}, [](Coord2f at) { return std::pair(at.x, at.y); });
    for (const bool isFirst : {true, false}) {  // half of it from left to right, the other half back
        if (!isFirst) std::ranges::reverse(points);
        const std::size_t first = hull.size();
        for (const Coord2f at : points) {
            // Pops a corner that doesn't turn left, which also removes points in a line and
            // doubles, such as the repeated first one of an outline. The limit protects the half
            // already done.
            while (hull.size() > first + 1 && MathCross(hull.back() - hull.end()[-2], at - hull.back()) <= 0)
                hull.pop_back();
            hull.push_back(at);
        }
        hull.pop_back();
    }
    Outline(hull);
}

void CProp::Block(Coord2f from, Coord2f to, f32 height, f32 turn, f32 room) {
    const Coord2f right{std::cos(turn), std::sin(turn)}, front{-right.y, right.x};
    // The outline is wider by room, for the middle of a body that walks along it; the solid keeps
    // the size as given. The turn is about the prop's origin, not the block's middle.
    const Coord2f least = from - Coord2f{room, room}, most = to + Coord2f{room, room};
    const Coord2f corners[] = {right * least.x + front * least.y, right * most.x + front * least.y,
                               right * most.x + front * most.y, right * least.x + front * most.y};
    Outline(corners);
    Screen(from, to, IN_THE_GROUND, height, turn);
}

void CProp::BlockRound(Coord2f radii, f32 height, f32 room) {
    constexpr u32 SIDES = 12;
    const auto getCorner = [](Coord2f size, u32 corner) {  // the sides touch the circle
        const f32 turn = static_cast<f32>(corner) / SIDES * 2 * MATH_PI, out = 1 / std::cos(MATH_PI / SIDES);
        return Coord2f{std::cos(turn) * size.x, std::sin(turn) * size.y} * out;
    };
    Coord2f corners[SIDES];
    // A point is inside where normal * point + distance isn't above 0. With z down, a height h is
    // stored as -h, so the first plane gives h - height and the second -20 - h.
    StoredSolid solid = {.planes = {{0, 0, -1, -height}, {0, 0, 1, IN_THE_GROUND}}};
    for (u32 i = 0; i < SIDES; ++i) {
        corners[i] = getCorner(radii + Coord2f{room, room}, i);
        const Coord2f from = getCorner(radii, i), side = getCorner(radii, i + 1) - from;
        const Coord2f out = MathNormalize(Coord2f{side.y, -side.x});
        solid.planes.push_back({out.x, out.y, 0, -MathDot(out, from)});
    }
    Outline(corners);
    model.solids.push_back(solid);
}

void CProp::Screen(Coord2f from, Coord2f to, f32 bottom, f32 top, f32 turn) {
    const Coord2f right{std::cos(turn), std::sin(turn)}, front{-right.y, right.x};
    model.solids.push_back({.planes = {{right.x, right.y, 0, -to.x},
                                       {-right.x, -right.y, 0, from.x},
                                       {front.x, front.y, 0, -to.y},
                                       {-front.x, -front.y, 0, from.y},
                                       {0, 0, -1, -top},
                                       {0, 0, 1, bottom}}});
}

void CProp::Gable(Coord2f half, f32 eaves, f32 ridge) {
    // With half.y 40, eaves 100 and ridge 130 this is (0.6, 0.8). The faces then allow a height of
    // 130 above the middle, and at the edge 24 + 0.8 * h - 104 <= 0, so 100. The ridge runs along
    // x.
    const Coord2f out = MathNormalize(Coord2f{ridge - eaves, half.y});  // of its faces, to the side and up
    model.solids.push_back({.planes = {{1, 0, 0, -half.x},
                                       {-1, 0, 0, -half.x},
                                       {0, out.x, -out.y, -ridge * out.y},
                                       {0, -out.x, -out.y, -ridge * out.y},
                                       {0, 0, 1, eaves}}});
}

bool CProp::IsInside(const Coord3f& at) const {
    return std::ranges::any_of(m_occluders, [&](const Occluder& box) {
        const Coord3f way = at - box.place.middle;
        const f32 x = box.half.x - std::fabs(MathDot(way, box.place.right)),
                  y = box.half.y - std::fabs(MathDot(way, box.place.front)),
                  z = box.half.z - std::fabs(MathDot(way, box.place.up));
        // These are depths below the three pairs of faces. Two of them together must exceed the
        // cut, which takes the worn edges off: with a cut of 4, depths of 1 and 2 are still
        // outside.
        return std::min({x, y, z}) > 0 && std::min({x + y, y + z, z + x}) > box.cut;
    });
}

// Where a beam lies in a wall, or a stone on another, nobody sees their faces: all along them the space in front is
// taken.
void CProp::DropHidden(StoredMesh* mesh) const {
    // Looks at 28 points spread over the triangle, each 0.2 in front of it. One in the open keeps
    // the triangle; the boxes that cover the points needn't be the same.
    const auto isHidden = [&](const u16* corners) {
        constexpr u32 STEPS = 6;
        constexpr f32 IN_FRONT = 0.2f;
        const Coord3f a = ToModel(mesh->positions[corners[0]]), b = ToModel(mesh->positions[corners[1]]) - a,
                      c = ToModel(mesh->positions[corners[2]]) - a;
        const Coord3f out =
            MathNormalize(ToModel(mesh->normals[corners[0]] + mesh->normals[corners[1]] + mesh->normals[corners[2]])) *
            IN_FRONT;
        for (u32 i = 0; i <= STEPS; ++i)
            for (u32 k = 0; i + k <= STEPS; ++k)
                if (!IsInside(a + b * (static_cast<f32>(i) / STEPS) + c * (static_cast<f32>(k) / STEPS) + out))
                    return false;
        return true;
    };
    // Only indices go; the corners stay, so that their numbers and the groups of vertices hold.
    std::vector<u16> left;
    for (std::size_t i = 0; i < mesh->indices.size(); i += 3)
        if (!isHidden(&mesh->indices[i])) left.insert(left.end(), &mesh->indices[i], &mesh->indices[i] + 3);
    mesh->indices = std::move(left);
}

// Which part of the sky, and of the light that comes back from the ground, reaches a place.
f32 CProp::GetLight(const Coord3f& at, const Coord3f& normal) const {
    constexpr u32 RAYS = 40;
    constexpr f32 REACH = 260, GROUND = 0.8f;
    f32 light = 0;
    for (u32 i = 0; i < RAYS; ++i) {
        const f32 z = 1 - 2 * (static_cast<f32>(i) + 0.5f) / RAYS, turn = static_cast<f32>(i) * GOLDEN_ANGLE;
        const f32 flat = std::sqrt(1 - z * z);
        // A ball of directions on the normal's tip is dense where light counts most.
        const Coord3f direction =
            MathNormalize(normal * 1.001f + Coord3f{std::cos(turn) * flat, std::sin(turn) * flat, z});
        // Lifted off the surface, or the box that the place belongs to could hide it.
        const Coord3f start = at + normal * 1.5f;
        const bool isHidden = std::ranges::any_of(
            m_occluders, [&](const Occluder& box) { return HitsBox(start, direction, box.place, box.half, REACH); });
        // Light from below fades towards the ground: a face turned straight down in the open gets
        // 0.8 from a height of 40 on, 0.4 at 20 and no less than 0.2.
        if (!isHidden) light += direction.z < 0 ? GROUND * std::clamp(at.z / 40, 0.25f, 1.0f) : 1;
    }
    return light / RAYS;
}

// What exists now is fixed and hangs on bone 0; what is added afterwards becomes the lid, on bone
// 1. Meshes first made afterwards have no groups yet, by which Store knows them to be lid
// throughout.
void CProp::Hinge(const Coord3f& line) {
    constexpr u32 TICKS = MODEL_TICKS_PER_SECOND * 7 / 10, KEYS = 8, CLOSED = 0, OPENING = 1;
    m_hinge = line;
    m_fixedOccluders = m_occluders.size();
    for (StoredMesh& mesh : model.meshes)
        mesh.groups = {{static_cast<u32>(mesh.positions.size()), {0}}};
    StoredBone lid{.parent = 0, .pivot = ToModel(line), .rotations = {{CLOSED, {0, 0, 0, 1}}}};
    for (u32 key = 0; key <= KEYS; ++key) {
        // Eases in and out. It is half the angle, as a quaternion takes it: 0.475 at the middle
        // key, 0.95 at the end.
        const f32 part = static_cast<f32>(key) / KEYS, half = LID_TURN * part * part * (3 - 2 * part) / 2;
        lid.rotations.push_back({OPENING + TICKS * key / KEYS, {std::sin(half), 0, 0, std::cos(half)}});
    }
    model.bones = {{}, lid};
    model.events = {{TICKS, PROP_EVENT_DONE}};
    MdlFileSequence open = {}, idle = {};
    open.id = PROP_SEQUENCE_OPEN;
    open.start = OPENING;
    open.end = OPENING + TICKS;
    open.loopStart = -1;
    open.endEvent = idle.firstEvent = idle.endEvent = 1;
    idle.id = PROP_SEQUENCE_IDLE;
    idle.end = OPENING;
    model.sequences = {open, idle};
}

void CProp::Store(u32 file, f32 radius, f32 height) {
    if (m_hinge) m_occluders.resize(m_fixedOccluders);  // an open lid hides nothing
    for (StoredMesh& mesh : model.meshes) {
        // Leaves have their light from Twig and no second coordinates to write to.
        if (m_meshes[PROP_LEAVES] == mesh.material) continue;
        DropHidden(&mesh);
        const std::size_t fixed = !m_hinge              ? mesh.positions.size()
                                  : mesh.groups.empty() ? 0
                                                        : mesh.groups[0].vertexCount;
        if (m_hinge && fixed < mesh.positions.size())
            mesh.groups.push_back({static_cast<u32>(mesh.positions.size() - fixed), {1}});
        for (std::size_t i = 0; i < mesh.positions.size(); ++i) {
            const Coord3f at = ToModel(mesh.positions[i]), normal = ToModel(mesh.normals[i]);
            f32 light = GetLight(at, normal);
            // Light is baked once for both states, so a corner of the lid takes the brighter one;
            // otherwise its inside would stay dark when it opens.
            if (i >= fixed) light = std::max(light, GetLight(*m_hinge + Opened(at - *m_hinge), Opened(normal)));
            mesh.texCoords[1][i] = {std::clamp(light, 0.0f, 1.0f), 0.5f};
        }
    }
    if (!model.detailThresholds[0]) {  // as people, who are simpler from 500 units on; what is larger, from farther away
        constexpr f32 PERSON = 72;
        // An oak with radius 217 and height 390 counts as 434: growth is 2.46 and the thresholds
        // are 1.7 and 4.9.
        const f32 growth = std::sqrt(std::max(2 * radius, height) / PERSON);
        model.detailThresholds[0] = 0.7f * growth;
        model.detailThresholds[1] = 2 * growth;
    }
    model.extents.push_back({0, radius, height, 0});
    model.extents.push_back({1, m_blockRadius, height, 0});
    PackStore(file, model.Write());
}
