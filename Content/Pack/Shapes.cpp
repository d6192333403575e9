/*
 * Builds the pieces of models by appending vertices, texture coordinates and triangles to a mesh,
 * which may already hold other pieces. Tube, card and rock describe a surface with two small
 * functions, one for points and one for texture coordinates, and leave the rest to ShapeGrid; the
 * round card writes its own vertices. Give a mesh its texture coordinate sets before the first
 * piece, as a set added later lacks the earlier vertices. Indices have 16 bits, so a mesh can hold
 * 65536 vertices at most.
 */
#include "Pack/Shapes.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "Base/File.h"
#include "Pack/Art/Canvas.h"

namespace {

// `direction` need not have length 1.
Coord3f GetRockPoint(const Coord3f& direction, const Coord3f& size, u32 seed) {
    // The noise depends on the direction alone, so faces of the cube that meet at an edge get the
    // same points there and leave no gap.
    const Coord3f d = MathNormalize(direction);
    f32 radius = 1;
    for (u32 octave = 0; octave < 3; ++octave) {
        const f32 scale = 1.7f * static_cast<f32>(1 << octave);
        const auto noise = [&](f32 a, f32 b, u32 side) {
            return Noise((a + 2) * scale, (b + 2) * scale, seed + 3 * octave + side) - 0.5f;
        };
        radius += (noise(d.x, d.y, 0) + noise(d.y, d.z, 1) + noise(d.z, d.x, 2)) * 0.5f / scale;
    }
    // Up is -z, so the last term lifts the ball: without noise it reaches 1.4 * size.z above the
    // ground point and 0.6 * size.z below it.
    return {d.x * radius * size.x, d.y * radius * size.y, d.z * radius * size.z - 0.4f * size.z};
}

}  // namespace

std::u16string PackFileName(u32 fileId) {
    char16_t name[FILE_ID_MAX_PATH];
    FileIdToPath(fileId, name);
    return name;
}

StoredMesh& ShapeAddMesh(StoredModel* model, u32 material, u32 texCoordSets) {
    StoredMesh& mesh = model->meshes.emplace_back();
    mesh.material = material;
    mesh.isReduced = false;
    mesh.texCoords.resize(texCoordSets);
    return mesh;
}

void ShapeAddLoop(StoredModel* model, f32 seconds) {
    MdlFileSequence sequence = {};
    sequence.id = 1;
    sequence.end = static_cast<u32>(seconds * MODEL_TICKS_PER_SECOND);
    model->sequences.push_back(sequence);
}

void ShapeTube(StoredMesh* mesh, std::span<const ShapeRing> rings, u32 sides, f32 aroundTimes) {
    const auto getRing = [&](f32 row) -> ShapeRing {
        const f32 clamped = std::clamp(row, 0.0f, static_cast<f32>(rings.size() - 1));
        // The last row has no ring after it: with 5 rings, row 4 becomes ring 3 with part 1. There
        // must be at least two rings, or size() - 2 wraps around.
        const u32 from = std::min(static_cast<u32>(clamped), static_cast<u32>(rings.size() - 2));
        const f32 part = clamped - static_cast<f32>(from);
        return {rings[from].middle + (rings[from + 1].middle - rings[from].middle) * part,
                std::lerp(rings[from].radius, rings[from + 1].radius, part)};
    };
    std::vector<f32> lengths{0};
    for (u32 i = 1; i < rings.size(); ++i) {
        const Coord3f way = rings[i].middle - rings[i - 1].middle;
        lengths.push_back(lengths.back() + MathLength(way));
    }
    // The length that one repeat of the texture covers, measured at the first ring. With radius 20
    // and one time around it is about 126, so a tube 150 long ends at v = 1.19.
    const f32 around = 2 * MATH_PI * rings[0].radius / aroundTimes;
    // One direction aside for all rings, so that the tube isn't twisted.
    const Coord3f whole = MathNormalize(rings.back().middle - rings[0].middle);
    // A cross product of parallel directions has no length, so this takes an axis that the tube as
    // a whole doesn't follow.
    const Coord3f aside = std::fabs(whole.x) < 0.7f ? Coord3f{1, 0, 0} : Coord3f{0, 1, 0};
    const auto getPoint = [&](f32 column, f32 row) {
        // For the normals ShapeGrid also asks 0.3 of a row before and after a ring. Rounding gives
        // all three the same axes, so only the middle and the radius change between them.
        const u32 at = static_cast<u32>(std::clamp(MathRoundToInt(row), 0, static_cast<i32>(rings.size()) - 1));
        const Coord3f along = MathNormalize(rings[std::min<std::size_t>(at + 1, rings.size() - 1)].middle -
                                            rings[at ? at - 1 : 0].middle);
        const Coord3f side = MathNormalize(MathCross(along, aside));
        const Coord3f other = MathCross(along, side);
        const f32 angle = column / static_cast<f32>(sides) * 2 * MATH_PI;
        const ShapeRing ring = getRing(row);
        return ring.middle + (side * std::cos(angle) + other * std::sin(angle)) * ring.radius;
    };
    ShapeGrid(mesh, sides, static_cast<u32>(rings.size() - 1), getPoint, [&](f32 column, f32 row, u32) {
        return Coord2f{column / static_cast<f32>(sides) * aroundTimes, lengths[static_cast<u32>(row)] / around};
    });
}

void ShapeCard(StoredMesh* mesh, const Coord3f& topLeft, const Coord3f& right, const Coord3f& down, const ShapeUv& uv) {
    ShapeGrid(
        mesh, 1, 1, [&](f32 column, f32 row) { return topLeft + right * column + down * row; },
        [&](f32 column, f32 row, u32) {
            return Coord2f{std::lerp(uv.from.x, uv.to.x, column), std::lerp(uv.from.y, uv.to.y, row)};
        });
}

void ShapeRoundCard(StoredMesh* mesh, const Coord3f& middle, const Coord3f& right, const Coord3f& down,
                    const ShapeUv& uv) {
    constexpr f32 CUT = 0.2071f;  // where the sides of a regular octagon end
    constexpr Coord2f CORNERS[SHAPE_ROUND_CARD_VERTICES] = {{-CUT, -0.5f}, {CUT, -0.5f}, {0.5f, -CUT}, {0.5f, CUT},
                                                            {CUT, 0.5f},   {-CUT, 0.5f}, {-0.5f, CUT}, {-0.5f, -CUT}};
    const u32 first = static_cast<u32>(mesh->positions.size());
    for (const Coord2f& corner : CORNERS) {
        mesh->positions.push_back(middle + right * corner.x + down * corner.y);
        mesh->normals.push_back(MathNormalize(MathCross(right, down)));
        for (std::vector<Coord2f>& set : mesh->texCoords)
            set.push_back(
                {std::lerp(uv.from.x, uv.to.x, corner.x + 0.5f), std::lerp(uv.from.y, uv.to.y, corner.y + 0.5f)});
    }
    // First the square between every second corner, then the four flat triangles on its sides, all
    // turned like the normal.
    for (const u32 corner : {0, 2, 4, 4, 6, 0, 0, 1, 2, 2, 3, 4, 4, 5, 6, 6, 7, 0})
        mesh->indices.push_back(static_cast<u16>(first + corner));
}

void ShapeSortNearFirst(StoredMesh* mesh, const Coord3f& eye) {
    using Triangle = std::array<u16, 3>;
    const std::span triangles(reinterpret_cast<Triangle*>(mesh->indices.data()), mesh->indices.size() / 3);
    std::ranges::stable_sort(triangles, {}, [&](const Triangle& corners) {
        // Three times the way from the eye to the triangle's middle. The factor is the same for
        // all triangles, so the order needs neither a division nor a root.
        const Coord3f way =
            mesh->positions[corners[0]] + mesh->positions[corners[1]] + mesh->positions[corners[2]] - eye * 3;
        return MathDot(way, way);
    });
}

void ShapeRock(StoredMesh* mesh, const Coord3f& middle, const Coord3f& size, u32 seed, u32 steps) {
    for (u32 face = 0; face < 6; ++face) {  // of a cube, blown up
        const f32 side = face & 1 ? 1 : -1, count = static_cast<f32>(steps);
        const auto getPoint = [&](f32 column, f32 row) {
            // Equal steps of the angle, from -45 to 45 degrees, make the tiles on the ball more
            // even than equal steps on the cube: of 8 steps, step 2 lands at -0.41 instead of
            // -0.5.
            const auto toCube = [&](f32 step) { return std::tan((step / count - 0.5f) * MATH_PI / 2); };
            const Coord3f d = {side, toCube(column), side * toCube(row)};  // the side, right and down turn to the right
            const Coord3f direction = face / 2 == 0   ? d
                                      : face / 2 == 1 ? Coord3f{d.z, d.x, d.y}
                                                      : Coord3f{d.y, d.z, d.x};
            return middle + GetRockPoint(direction, size, seed);
        };
        ShapeGrid(mesh, steps, steps, getPoint, [&](f32 column, f32 row, u32) {
            return Coord2f{column / count, row / count + 0.37f * static_cast<f32>(face)};
        });
    }
}
