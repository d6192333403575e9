/*
 * Keeps one stack of matrices for each transform and builds moves, turns, projections and view
 * snapshots on them. Operations change the top matrix through Change, which notes when the view or
 * the projection may differ from the last snapshot. GrFrustumGetCurrent reads that mark and makes
 * a new GrFrustum only if the matrices or the occluders really differ; its CanSee then tests boxes
 * against the planes and the occluders. The flags of a matrix travel along with each product and
 * decide later whether a projection divides by depth and whether the short way back through a
 * matrix is allowed.
 */
#include "Graphics/GrTransform.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "Base/Array.h"
#include "Graphics/FrustumInternal.h"

namespace {

constexpr u32 MAX_PUSHED = 30;

struct Stack {
    // Level 0 is the base and can't be popped, hence one more than can be pushed. Only the base
    // starts as the identity; a push fills a higher level before it is used.
    GrMatrix level[MAX_PUSHED + 1] = {GR_MATRIX_IDENTITY};
    u32 depth = 0;
    GrMatrix& Current() { return level[depth]; }
};

Stack s_stack[GR_TRANSFORMS];
GrFrustum* s_frustum;       // the snapshot last made
// Starts as true so that the first request makes a snapshot instead of returning a null pointer.
bool s_viewChanged = true;  // since then
CGrOccluders* s_occluders;
TArray<void*>& s_freeFrustums = *new TArray<void*>;  // never destroyed: models may die at exit

// The current matrix of a stack that is about to change.
GrMatrix& Change(EGrTransform transform) {
    ASSERT(transform < GR_TRANSFORMS);
    // Relies on projection and view being the first two values of the enum. The mark is set even
    // if the matrix ends up the same; GrFrustumGetCurrent compares before it makes anything.
    s_viewChanged |= transform <= GR_TRANSFORM_VIEW;
    return s_stack[transform].Current();
}

GrMatrix& Current(EGrTransform transform) {
    ASSERT(transform < GR_TRANSFORMS);
    return s_stack[transform].Current();
}

void Multiply(EGrTransform transform, const GrMatrix& operation) {
    GrMatrix& current = Change(transform);
    current = GrMatrixMultiply(current, operation);
}

Coord3f Column(const GrMatrix& m, u32 column) {
    return {m.m[0][column], m.m[1][column], m.m[2][column]};
}

void SetColumn(GrMatrix& m, u32 column, const Coord3f& value) {
    m.m[0][column] = value.x;
    m.m[1][column] = value.y;
    m.m[2][column] = value.z;
}

// What the flags of a matrix have to say about its axes.
u32 ClassifyScale(const GrMatrix& m) {
    const Coord3f x = Column(m, 0), y = Column(m, 1), z = Column(m, 2);
    const f32 xx = MathDot(x, x), yy = MathDot(y, y), zz = MathDot(z, z);
    // Squared lengths are compared, with a tolerance relative to the largest, and skewed axes
    // count as uneven. Axes of length 1, 1 and 2 give 1, 1 and 4 with a tolerance of 0.004, so the
    // difference of 3 sets both flags; three axes of length 2 set only GR_MATRIX_SCALED.
    const f32 tolerance = 1e-3f * std::max({xx, yy, zz});
    const bool even = std::fabs(xx - yy) <= tolerance && std::fabs(xx - zz) <= tolerance &&
                      std::fabs(MathDot(x, y)) <= tolerance && std::fabs(MathDot(x, z)) <= tolerance &&
                      std::fabs(MathDot(y, z)) <= tolerance;
    if (!even) return GR_MATRIX_SCALED | GR_MATRIX_NON_UNIFORM_SCALE;
    return std::fabs(xx - 1) <= 1e-3f ? 0 : u32{GR_MATRIX_SCALED};
}

GrMatrix44 ToProjection44(const GrMatrix& m) {
    GrMatrix44 result = GrMatrixToRowVectors(m);  // the third column is z / depth of an orthographic projection
    if (m.flags & GR_MATRIX_ORTHO) return result;
    for (u32 row = 0; row < 4; ++row) {
        const f32 w = m.m[2][row];
        // After the division by w, depth has to run from 0 at the near plane to 1 at the far
        // plane: w = 1/1024 gives 0, w = 1 gives 1 and w = 0.5 gives 0.4995 / 0.5 = 0.999. Row 3
        // holds the constant terms, so the near depth is subtracted only there.
        result.m[row][2] = (w - (row == 3 ? GR_NEAR_DEPTH : 0)) / (1 - GR_NEAR_DEPTH);
        result.m[row][3] = w;
    }
    return result;
}

// The point of view space that the projection takes to the screen point.
Coord3f UnprojectToView(const GrMatrix& projection, f32 x, f32 y, f32 depth) {
    // Undoes the division by w before the inverse is applied; an orthographic projection has none
    // to undo.
    const f32 w = projection.flags & GR_MATRIX_ORTHO ? 1 : depth;
    return GrMatrixTransformPoint(GrMatrixInverse(projection), {x * w, y * w, depth});
}

Coord4f Turned(const Coord4f& plane) {
    return {-plane.x, -plane.y, -plane.z, -plane.w};
}

Coord4f Facing(const Coord4f& plane, const Coord3f& outside) {
    return GrPlaneDistance(plane, outside) < 0 ? Turned(plane) : plane;
}

Coord4f FacingAway(const Coord4f& plane, const Coord3f& inside) {
    return GrPlaneDistance(plane, inside) > 0 ? Turned(plane) : plane;
}

// How far a box reaches from its centre towards the plane.
f32 Reach(const Coord4f& plane, const Coord3f& extent) {
    // The extent is half the size of the box. For the normal (0.6, 0.8, 0) and the extent (1, 2,
    // 3) this is 0.6 + 1.6 = 2.2, in the same measure as the plane distance of the centre.
    return std::fabs(plane.x) * extent.x + std::fabs(plane.y) * extent.y + std::fabs(plane.z) * extent.z;
}

}  // namespace

// ---- Matrices ----

void GrMatrixSetIdentity(GrMatrix* matrix) {
    *matrix = GR_MATRIX_IDENTITY;
}

GrMatrix GrMatrixMultiply(const GrMatrix& a, const GrMatrix& b) {
    GrMatrix result;
    // The missing fourth row counts as 0 0 0 1, so b's translation goes through a's axes and a's
    // own translation is added once.
    for (u32 row = 0; row < 3; ++row) {
        const f32* r = a.m[row];
        for (u32 column = 0; column < 4; ++column)
            result.m[row][column] = r[0] * b.m[0][column] + r[1] * b.m[1][column] + r[2] * b.m[2][column];
        result.m[row][3] += r[3];
    }
    // A product never loses a flag: scaling by 2 and then by 0.5 still leaves GR_MATRIX_SCALED
    // set.
    result.flags = a.flags | b.flags;
    return result;
}

GrMatrix GrMatrixInverse(const GrMatrix& matrix) {
    const Coord3f x = Column(matrix, 0), y = Column(matrix, 1), z = Column(matrix, 2);
    // The rows of the inverse are the cross products of the axes over the determinant. With
    // straight axes of length 2 and a translation of 6 along x, the first row starts with 4 / 8 =
    // 0.5 and its translation is -0.5 x 6 = -3.
    const Coord3f rows[3] = {MathCross(y, z), MathCross(z, x), MathCross(x, y)};
    const f32 determinant = MathDot(x, rows[0]);
    GrMatrix result = {};
    result.flags = matrix.flags;
    if (!determinant) return result;
    for (u32 row = 0; row < 3; ++row) {
        const Coord3f r = rows[row] * (1 / determinant);
        result.m[row][0] = r.x;
        result.m[row][1] = r.y;
        result.m[row][2] = r.z;
        result.m[row][3] = -MathDot(r, Column(matrix, 3));
    }
    return result;
}

// Transposes for points written as rows: the translation lands in row 3 and the last column is 0 0
// 0 1.
GrMatrix44 GrMatrixToRowVectors(const GrMatrix& m) {
    GrMatrix44 result;
    for (u32 row = 0; row < 4; ++row) {
        for (u32 column = 0; column < 3; ++column)
            result.m[row][column] = m.m[column][row];
        result.m[row][3] = row == 3;
    }
    return result;
}

Coord3f GrMatrixRotateVector(const GrMatrix& matrix, const Coord3f& v) {
    const auto& m = matrix.m;
    return {m[0][0] * v.x + m[0][1] * v.y + m[0][2] * v.z, m[1][0] * v.x + m[1][1] * v.y + m[1][2] * v.z,
            m[2][0] * v.x + m[2][1] * v.y + m[2][2] * v.z};
}

Coord3f GrMatrixTransformPoint(const GrMatrix& matrix, const Coord3f& point) {
    return GrMatrixRotateVector(matrix, point) + Column(matrix, 3);
}

Coord3f GrMatrixInvRotateVector(const GrMatrix& matrix, const Coord3f& v) {
    const Coord3f x = Column(matrix, 0);
    // Dot products with the axes undo a turn without a full inverse. An even scale enters twice
    // and is divided out below by its square: at scale 2, (1, 0, 0) has become (2, 0, 0), the dot
    // product gives 4 and 4 / 4 is 1 again.
    const Coord3f result = {MathDot(x, v), MathDot(Column(matrix, 1), v), MathDot(Column(matrix, 2), v)};
    // A matrix without this flag is taken for a pure turn, so whoever fills in a matrix by hand
    // must set its flags correctly.
    if (!(matrix.flags & GR_MATRIX_SCALED)) return result;
    const u32 flags = matrix.flags;
    ASSERT(!(flags & GR_MATRIX_NON_UNIFORM_SCALE));
    const f32 squaredScale = MathDot(x, x);
    return squaredScale ? result * (1 / squaredScale) : Coord3f{};
}

Coord3f GrMatrixInvTransformPoint(const GrMatrix& matrix, const Coord3f& point) {
    return GrMatrixInvRotateVector(matrix, point - Column(matrix, 3));
}

// ---- The stacks ----

void GrTransformLoadIdentity(EGrTransform transform) {
    Change(transform) = GR_MATRIX_IDENTITY;
}
void GrTransformLoad(EGrTransform transform, const GrMatrix& matrix) {
    Change(transform) = matrix;
}
// The pointer leads into the stack and is no copy. Later operations on that level show through it,
// and after a push it still points to the level below.
const GrMatrix* GrTransformGetCurrent(EGrTransform transform) {
    return &Current(transform);
}

void GrTransformPush(EGrTransform transform) {
    // Doesn't go through Change: a push leaves the current matrix as it was, so the last snapshot
    // stays good.
    const GrMatrix current = Current(transform);
    Stack& stack = s_stack[transform];
    ASSERT(stack.depth < MAX_PUSHED);
    stack.level[++stack.depth] = current;
}

void GrTransformPop(EGrTransform transform, u32 count) {
    // Called only for the check and the mark; the level it returns is about to be dropped.
    Change(transform);
    Stack& stack = s_stack[transform];
    ASSERT(count <= stack.depth);
    stack.depth -= count;
}

// At depth 5 a count of 2 goes back to 3 and then pushes to 4, which now holds a fresh copy of
// level 3. A count of 0 is a plain push.
void GrTransformPushPop(EGrTransform transform, u32 count) {
    GrTransformPop(transform, count);
    GrTransformPush(transform);
}

void GrTransformPopRelative(EGrTransform transform) {
    const GrMatrix top = Current(transform);
    GrTransformPop(transform);
    GrMatrix& current = Change(transform);
    // If the upper level was the lower one times some operation, the inverse of that operation
    // remains: a move by 3 after the push leaves a move by -3. The matrix popped to is
    // overwritten.
    current = GrMatrixMultiply(GrMatrixInverse(top), current);
}

void GrTransformTranslate(EGrTransform transform, const Coord3f& offset) {
    GrMatrix& current = Change(transform);
    // The offset is measured along the current axes: at scale 2 and position 1, an offset of 3
    // leads to 1 + 2 x 3 = 7.
    SetColumn(current, 3, GrMatrixTransformPoint(current, offset));
}

void GrTransformScale(EGrTransform transform, f32 scale) {
    GrMatrix& current = Change(transform);
    for (u32 column = 0; column < 3; ++column)
        SetColumn(current, column, Column(current, column) * scale);
    current.flags |= GR_MATRIX_SCALED;
}

void GrTransformScale3(EGrTransform transform, const Coord3f& scale) {
    GrTransformScaleTranslate(transform, scale, {});
}

void GrTransformScaleTranslate(EGrTransform transform, const Coord3f& scale, const Coord3f& translation) {
    // Equal factors must not get the non-uniform flag, because GrMatrixInvRotateVector refuses
    // matrices that have it. Within the operation the scale acts before the translation: 3 with
    // scale 2 and translation 5 becomes 11.
    const bool even = scale.x == scale.y && scale.x == scale.z;
    const u32 flags = even ? GR_MATRIX_SCALED : GR_MATRIX_SCALED | GR_MATRIX_NON_UNIFORM_SCALE;
    Multiply(transform,
             {{{scale.x, 0, 0, translation.x}, {0, scale.y, 0, translation.y}, {0, 0, scale.z, translation.z}}, flags});
}

void GrTransformRotate(EGrTransform transform, f32 angle, const Coord3f& a) {
    // The axis must have unit length; another length would bring in a scale that the flags of 0
    // deny. A quarter turn about z takes the x axis to the y axis.
    const f32 s = std::sin(angle), c = std::cos(angle), t = 1 - c;
    Multiply(transform, {{{t * a.x * a.x + c, t * a.x * a.y - s * a.z, t * a.x * a.z + s * a.y, 0},
                          {t * a.x * a.y + s * a.z, t * a.y * a.y + c, t * a.y * a.z - s * a.x, 0},
                          {t * a.x * a.z - s * a.y, t * a.y * a.z + s * a.x, t * a.z * a.z + c, 0}},
                         0});
}

void GrTransformMultAxes(EGrTransform transform, const Coord4f& xRow, const Coord4f& yRow, const Coord4f& zRow) {
    GrMatrix axes = {
        {{xRow.x, xRow.y, xRow.z, xRow.w}, {yRow.x, yRow.y, yRow.z, yRow.w}, {zRow.x, zRow.y, zRow.z, zRow.w}}, 0};
    // The rows may hold a scale or a skew, so the flags are measured rather than assumed.
    axes.flags = ClassifyScale(axes);
    Multiply(transform, axes);
}

void GrTransformMultInverseView(EGrTransform transform) {
    // Points given in view space are thereby taken to world space before the matrix that was
    // current acts on them.
    Multiply(transform, GrMatrixInverse(Current(GR_TRANSFORM_VIEW)));
}

void GrTransformStrip(EGrTransform transform, u32 stripFlags) {
    GrMatrix& current = Change(transform);
    if (stripFlags & GR_STRIP_TRANSLATION) SetColumn(current, 3, {});
    for (u32 column = 0; column < 3; ++column) {
        const Coord3f axis = Column(current, column);
        const f32 length = MathLength(axis);
        // For a first axis of (0, 3, 4), stripping the rotation puts its length 5 into x, and
        // stripping the scale as well puts 1 there. Lengths are positive, so a mirrored axis loses
        // its sign.
        if (stripFlags & GR_STRIP_ROTATION) {
            Coord3f straight;
            (column == 0   ? straight.x
             : column == 1 ? straight.y
                           : straight.z) = stripFlags & GR_STRIP_SCALE ? 1 : length;
            SetColumn(current, column, straight);
        } else if (stripFlags & GR_STRIP_SCALE && length) {
            // Without the rotation flag the direction stays, so (0, 3, 4) becomes (0, 0.6, 0.8).
            // An axis of length zero has no direction and is left alone.
            SetColumn(current, column, axis * (1 / length));
        }
    }
    // Stripped axes may be even or of unit length again, so the flags are measured anew.
    // ClassifyScale knows nothing of the orthographic flag, which has to be carried over.
    if (stripFlags & (GR_STRIP_ROTATION | GR_STRIP_SCALE))
        current.flags = (current.flags & GR_MATRIX_ORTHO) | ClassifyScale(current);
}

void GrTransformLookAt(EGrTransform transform, const Coord3f& eye, const Coord3f& target, const Coord3f& up) {
    ASSERT(std::fabs(MathLength(up) - 1) <= 0.01f);
    const Coord3f z = MathNormalize(target - eye);
    // The up vector must not be parallel to the line of sight, or the cross product vanishes and
    // there is no x axis. The y axis needs no normalizing, being the product of two perpendicular
    // unit vectors.
    const Coord3f x = MathNormalize(MathCross(up, z));
    const Coord3f y = MathCross(z, x);
    // The axes are the rows and the last column moves the eye to the origin. From (0, 0, -5)
    // towards the origin, z is (0, 0, 1) and the target ends up at depth 5.
    Multiply(
        transform,
        {{{x.x, x.y, x.z, -MathDot(x, eye)}, {y.x, y.y, y.z, -MathDot(y, eye)}, {z.x, z.y, z.z, -MathDot(z, eye)}}, 0});
}

// ---- Projections ----

void GrTransformPerspective(EGrTransform transform, f32 fieldOfView, f32 farDistance, f32 aspect, u32 perspectiveType) {
    // Half the window's side at distance 1. A height angle of 90 degrees with an aspect of 2 gives
    // the half sizes 2 and 1, which at a far distance of 100 become 200 and 100.
    const f32 half = std::tan(fieldOfView / 2);
    const Coord2f size =
        perspectiveType == GR_PERSPECTIVE_HEIGHT ? Coord2f{half * aspect, half} : Coord2f{half, half / aspect};
    GrTransformFrustum(transform,
                       {-size.x * farDistance, -size.y * farDistance, size.x * farDistance, size.y * farDistance},
                       farDistance);
}

f32 GrTransformConvertFieldOfView(f32 fieldOfView, f32 referenceAspect, u32 perspectiveType) {
    if (perspectiveType != GR_PERSPECTIVE_HEIGHT) return fieldOfView;
    // Takes the given angle as one across the width and returns the matching angle of the height:
    // 90 degrees at 4:3 gives 2 x atan(1 / 1.333), about 73.7 degrees.
    return 2 * std::atan(std::tan(fieldOfView / 2) / referenceAspect);
}

void GrTransformFrustum(EGrTransform transform, const Rect4f& window, f32 farDistance) {
    // x' = w x screen x, with w = z / far: the window's centre moves with z.
    const f32 width = window.Width(), height = window.Height();
    // For a window from 0 to 200 at distance 100, x = 150 there gives 1.5 - 1 = 0.5. Halfway along
    // the same ray, x = 75 and z = 50 give 0.75 - 0.5 = 0.25, which over w = 0.5 is 0.5 again.
    Multiply(transform, {{{2 / width, 0, -(window.left + window.right) / width / farDistance, 0},
                          {0, 2 / height, -(window.bottom + window.top) / height / farDistance, 0},
                          {0, 0, 1 / farDistance, 0}},
                         GR_MATRIX_SCALED | GR_MATRIX_NON_UNIFORM_SCALE});
}

void GrTransformOrtho(EGrTransform transform, const Rect4f& window, f32 depth) {
    const f32 width = window.Width(), height = window.Height();
    // The shift sits in the translation column, as nothing is divided by depth. GR_MATRIX_ORTHO
    // tells the other functions here so.
    Multiply(transform, {{{2 / width, 0, 0, -(window.left + window.right) / width},
                          {0, 2 / height, 0, -(window.bottom + window.top) / height},
                          {0, 0, 1 / depth, 0}},
                         GR_MATRIX_SCALED | GR_MATRIX_NON_UNIFORM_SCALE | GR_MATRIX_ORTHO});
}

void GrTransformMapRect(EGrTransform transform, const Rect4f& source, const Rect4f& dest, const Coord2f& offset,
                        const Coord2f& scale, bool projected) {
    const Coord2f factor = {dest.Width() / source.Width() * scale.x, dest.Height() / source.Height() * scale.y};
    // Takes the source's centre to the destination's centre plus the offset. From 0..1 to 0..2
    // with scale 0.5, the factor is 1 and the constant 1 - 0.5 = 0.5, so the result spans 0.5 to
    // 1.5.
    const Coord2f constant = {(dest.left + dest.right) / 2 - (source.left + source.right) / 2 * factor.x + offset.x,
                              (dest.bottom + dest.top) / 2 - (source.bottom + source.top) / 2 * factor.y + offset.y};
    GrMatrix map = {{{factor.x, 0, 0, 0}, {0, factor.y, 0, 0}, {0, 0, 1, 0}},
                    GR_MATRIX_SCALED | GR_MATRIX_NON_UNIFORM_SCALE};
    // In the z column the constant is multiplied by z and so survives the later division by z.
    map.m[0][projected ? 2 : 3] = constant.x;
    map.m[1][projected ? 2 : 3] = constant.y;
    Multiply(transform, map);
}

// ---- Points and directions ----

void GrTransformPoints(EGrTransform transform, bool inverse, std::span<Coord3f> points) {
    const GrMatrix matrix = inverse ? GrMatrixInverse(Current(transform)) : Current(transform);
    for (Coord3f& point : points)
        point = GrMatrixTransformPoint(matrix, point);
}

void GrTransformVectors(EGrTransform transform, bool inverse, std::span<Coord3f> vectors) {
    // Takes the full inverse, which also copes with uneven scales. Translation is left out and the
    // lengths are not restored.
    const GrMatrix matrix = inverse ? GrMatrixInverse(Current(transform)) : Current(transform);
    for (Coord3f& vector : vectors)
        vector = GrMatrixRotateVector(matrix, vector);
}

void GrTransformProject(std::span<Coord4f> points) {
    const GrMatrix44 projection = ToProjection44(Current(GR_TRANSFORM_PROJECTION));
    for (Coord4f& p : points) {
        f32 out[4];
        // The w of the input weighs the translation row, so a position needs 1. The result is not
        // yet divided by its own w.
        for (u32 i = 0; i < 4; ++i)
            out[i] = p.x * projection.m[0][i] + p.y * projection.m[1][i] + p.z * projection.m[2][i] +
                     p.w * projection.m[3][i];
        p = {out[0], out[1], out[2], out[3]};
    }
}

// ---- The current view ----

Coord3f GrTransformUnproject(f32 screenX, f32 screenY, bool farPlane) {
    const f32 depth = farPlane ? 1 : GR_NEAR_DEPTH;
    return GrMatrixTransformPoint(GrMatrixInverse(Current(GR_TRANSFORM_VIEW)),
                                  UnprojectToView(Current(GR_TRANSFORM_PROJECTION), screenX, screenY, depth));
}

Coord3f GrTransformGetPickDirection(f32 screenX, f32 screenY) {
    // Subtracting two points of the same ray works for both kinds of projection; in an
    // orthographic one the rays don't meet in an eye.
    return MathNormalize(GrTransformUnproject(screenX, screenY, true) - GrTransformUnproject(screenX, screenY, false));
}

Coord2f GrTransformGetProjectionScale() {
    const GrMatrix& projection = Current(GR_TRANSFORM_PROJECTION);
    // The difference from the centre removes the shift of an off-centre window. With a far corner
    // at (200, 100, 100) and the centre on the axis, the result is (2, 1).
    const Coord3f center = UnprojectToView(projection, 0, 0, 1), corner = UnprojectToView(projection, 1, 1, 1);
    const f32 distance = projection.flags & GR_MATRIX_ORTHO ? 1 : corner.z;
    return {(corner.x - center.x) / distance, (corner.y - center.y) / distance};
}

void GrTransformGetViewProjection(GrMatrix44* view, GrMatrix44* projection) {
    *view = GrMatrixToRowVectors(Current(GR_TRANSFORM_VIEW));
    *projection = ToProjection44(Current(GR_TRANSFORM_PROJECTION));
}

// ---- Snapshots ----

CGrOccluders::CGrOccluders(const GrMatrix& view, std::span<const Coord3f> points) : m_view(view) {
    const Coord3f eye = GrMatrixTransformPoint(GrMatrixInverse(view), {});
    // Each group of four must go round the outline of its polygon, as successive points are taken
    // for edges. Points left over at the end are ignored.
    for (; points.size() >= 4; points = points.subspan(4)) {
        const Coord3f center = (points[0] + points[1] + points[2] + points[3]) * 0.25f;
        Occluder occluder;
        occluder.plane[0] = Facing(GrPlaneFromPoints(points[0], points[1], points[2]), eye);
        if (GrPlaneDistance(occluder.plane[0], eye) <= 0) continue;  // seen edge-on
        // Together with the polygon's own plane, the four planes through the eye and an edge
        // enclose the space hidden behind the polygon. Inside it all five distances are negative.
        for (u32 edge = 0; edge < 4; ++edge)
            occluder.plane[edge + 1] = FacingAway(GrPlaneFromPoints(eye, points[edge], points[(edge + 1) % 4]), center);
        m_occluders.push_back(occluder);
    }
}

bool CGrOccluders::Hides(const Coord3f& center, const Coord3f& extent) const {
    for (const Occluder& occluder : m_occluders) {
        bool behind = true;
        // The whole box has to lie behind all five planes of one occluder: a distance of -3 with a
        // reach of 2 passes, -1 doesn't. Two polygons that each cover half of a box don't hide it.
        for (const Coord4f& plane : occluder.plane)
            behind = behind && GrPlaneDistance(plane, center) + Reach(plane, extent) <= 0;
        if (behind) return true;
    }
    return false;
}

GrFrustum::GrFrustum(const GrMatrix& view, const GrMatrix& projection, CGrOccluders* occluders)
    : CGrIdObject(DDI_ID_FRUSTUM),
      m_view(view),
      m_projection(projection),
      m_occluders(occluders),
      m_view44(GrMatrixToRowVectors(view)),
      m_projection44(ToProjection44(projection)),
      m_depth{view.m[2][0], view.m[2][1], view.m[2][2], view.m[2][3]} {
    if (occluders) occluders->AddRef();
    // The inverse of the view takes the origin of view space to the eye. Must be set before
    // ComputeVolume, which reads it.
    m_eye = Column(GrMatrixInverse(view), 3);
    Coord3f points[5];
    if (!IsOrtho()) ComputeVolume(m_planes, points);  // nothing is culled otherwise
}

void GrFrustum::ComputeVolume(Coord4f planes[5], Coord3f points[5]) const {
    const GrMatrix toWorld = GrMatrixInverse(m_view);
    points[0] = m_eye;
    constexpr Coord2f corners[4] = {{-1, -1}, {-1, 1}, {1, 1}, {1, -1}};
    for (u32 i = 0; i < 4; ++i)
        points[i + 1] = GrMatrixTransformPoint(toWorld, UnprojectToView(m_projection, corners[i].x, corners[i].y, 1));
    const Coord3f center = (points[1] + points[3]) * 0.5f;
    // The corners go round the window, so neighbours share a side; side 0 closes the ring from
    // corner 4 to corner 1, because point 0 is the eye. The centre of the far window lies inside
    // all four sides and settles which way is out.
    for (u32 side = 0; side < 4; ++side)
        planes[side] = FacingAway(GrPlaneFromPoints(m_eye, points[side ? side : 4], points[side + 1]), center);
    planes[4] = FacingAway(GrPlaneFromPoints(points[1], points[2], points[3]), m_eye);
}

void* GrFrustum::operator new(std::size_t bytes) {
    // Blocks are reused without a look at their size, so they must all be of the same size.
    return s_freeFrustums.IsEmpty() ? MemAlloc(bytes) : s_freeFrustums.Pop();
}

void GrFrustum::operator delete(void* block) {
    s_freeFrustums.Add(block);
}

GrFrustum::~GrFrustum() {
    if (m_occluders) m_occluders->Release();
}

bool GrFrustum::CanSee(const Coord3f& center, const Coord3f& extent) const {
    if (IsOrtho()) return true;
    for (const Coord4f& plane : m_planes) {
        // Out of sight only if the box lies wholly outside one plane: a distance of 3 with a reach
        // of 2 is rejected, 1 is not. A box outside near an edge may still pass, which costs
        // drawing but loses nothing.
        if (GrPlaneDistance(plane, center) > Reach(plane, extent)) return false;
    }
    return !m_occluders || !m_occluders->Hides(center, extent);
}

void GrTransformSetOccluders(std::span<const Coord3f> points) {
    ASSERT(!(points.size() % 4));
    // Snapshots made earlier hold their own reference and keep the old occluders.
    if (s_occluders) s_occluders->Release();
    s_occluders = nullptr;
    if (!points.empty()) {
        // The hidden space is built from the current view, so the view has to be on its stack
        // before this call.
        s_occluders = new CGrOccluders(Current(GR_TRANSFORM_VIEW), points);
        s_occluders->AddRef();
    }
    // Neither stack has changed, so without this the last snapshot would be returned with the old
    // occluders.
    s_viewChanged = true;
}

GrFrustum* GrFrustumGetCurrent() {
    if (!s_viewChanged) return s_frustum;
    s_viewChanged = false;
    const GrMatrix& view = Current(GR_TRANSFORM_VIEW);
    const GrMatrix& projection = Current(GR_TRANSFORM_PROJECTION);
    // Compares bytes, flags included. Equal values written differently, such as 0 and -0, merely
    // cost a new snapshot.
    const auto same = [](const GrMatrix& a, const GrMatrix& b) { return !std::memcmp(&a, &b, sizeof a); };
    // The map sets its occluders once and then draws with other cameras, too.
    CGrOccluders* occluders = s_occluders && same(s_occluders->m_view, view) ? s_occluders : nullptr;
    // A push, change and pop of the view sets the mark although the old view is back; the same
    // snapshot is then shared again. Comparing the occluders by address is enough, since the
    // snapshot's reference keeps that address from being reused.
    if (s_frustum && s_frustum->m_occluders == occluders && same(s_frustum->m_view, view) &&
        same(s_frustum->m_projection, projection))
        return s_frustum;
    GrFrustum* frustum = new GrFrustum(view, projection, occluders);
    frustum->AddRef();
    // Drops only the reference held here; whoever else holds the old snapshot keeps it alive.
    if (s_frustum) s_frustum->Release();
    return s_frustum = frustum;
}

void GrFrustumGetVolume(const GrFrustum* frustum, Coord4f planes[5], Coord3f points[5]) {
    // Computed again because the constructor keeps the planes but not the points.
    frustum->ComputeVolume(planes, points);
}
