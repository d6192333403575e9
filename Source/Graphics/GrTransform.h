#pragma once
#include <span>

#include "Base/Math.h"
#include "Graphics/GrTypes.h"

// Five stacks of matrices that say where models, cameras and texture coordinates are. An operation
// multiplies the current matrix from the right (current = current x operation), so of several operations
// the last one acts first on a point. A model keeps a copy of what it is given (GrModelSetTransform,
// GrModelSetFrustum) and doesn't follow the stacks afterwards.
//
// View space has x to the right, y up and z forward. The projection takes a view-space point to (x', y', w)
// and the screen point is (x' / w, y' / w). w is the depth as a fraction of the far distance: the far plane
// lies at w = 1, the near plane at w = 1/1024.

enum EGrTransform : u32 {
    GR_TRANSFORM_PROJECTION,
    GR_TRANSFORM_VIEW,
    GR_TRANSFORM_WORLD,
    GR_TRANSFORM_TEXTURE,
    GR_TRANSFORM_BUMP,
    GR_TRANSFORMS,
};

enum EGrStrip : u32 {
    GR_STRIP_TRANSLATION = 1,
    GR_STRIP_ROTATION = 2,  // keeps the lengths of the axes
    GR_STRIP_SCALE = 4,
};

// Which side of the window an angle of view measures.
enum EGrPerspective : u32 {
    GR_PERSPECTIVE_WIDTH = 0,
    GR_PERSPECTIVE_HEIGHT = 2,
};

constexpr f32 GR_NEAR_DEPTH = 1.0f / 1024;

// ---- Matrices ----
constexpr GrMatrix GR_MATRIX_IDENTITY = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}}, 0};
void GrMatrixSetIdentity(GrMatrix* matrix);
GrMatrix GrMatrixMultiply(const GrMatrix& a, const GrMatrix& b);  // b acts first
GrMatrix GrMatrixInverse(const GrMatrix& matrix);                 // of a matrix that flattens space: all zero
Coord3f GrMatrixTransformPoint(const GrMatrix& matrix, const Coord3f& point);
Coord3f GrMatrixRotateVector(const GrMatrix& matrix, const Coord3f& vector);
GrMatrix44 GrMatrixToRowVectors(const GrMatrix& matrix);
// Back through a matrix that moves, turns and scales evenly.
Coord3f GrMatrixInvTransformPoint(const GrMatrix& matrix, const Coord3f& point);
Coord3f GrMatrixInvRotateVector(const GrMatrix& matrix, const Coord3f& vector);

// ---- The stacks ----
void GrTransformLoadIdentity(EGrTransform transform);
void GrTransformLoad(EGrTransform transform, const GrMatrix& matrix);
const GrMatrix* GrTransformGetCurrent(EGrTransform transform);
void GrTransformPush(EGrTransform transform);  // at most 30 deep
void GrTransformPop(EGrTransform transform, u32 count = 1);
// One step of a walk over a tree of bones: back by `count` levels, then a push.
void GrTransformPushPop(EGrTransform transform, u32 count);
// Pops one level; the current matrix becomes the one popped to, seen from the one that was on top.
void GrTransformPopRelative(EGrTransform transform);

void GrTransformTranslate(EGrTransform transform, const Coord3f& offset);
void GrTransformScale(EGrTransform transform, f32 scale);
void GrTransformScale3(EGrTransform transform, const Coord3f& scale);
void GrTransformScaleTranslate(EGrTransform transform, const Coord3f& scale, const Coord3f& translation);
void GrTransformRotate(EGrTransform transform, f32 angle, const Coord3f& unitAxis);  // radians
// The rows of a 3 x 4 matrix, the translation in w.
void GrTransformMultAxes(EGrTransform transform, const Coord4f& xRow, const Coord4f& yRow, const Coord4f& zRow);
void GrTransformMultInverseView(EGrTransform transform);
void GrTransformStrip(EGrTransform transform, u32 stripFlags);
void GrTransformLookAt(EGrTransform transform, const Coord3f& eye, const Coord3f& target, const Coord3f& unitUp);

// ---- Projections ----
void GrTransformPerspective(EGrTransform transform, f32 fieldOfView, f32 farDistance, f32 aspect, u32 perspectiveType);
// An angle of view given for a window of `referenceAspect`, as the type measures it.
f32 GrTransformConvertFieldOfView(f32 fieldOfView, f32 referenceAspect, u32 perspectiveType);
// The view whose window at `farDistance` is the rectangle.
void GrTransformFrustum(EGrTransform transform, const Rect4f& window, f32 farDistance);
void GrTransformOrtho(EGrTransform transform, const Rect4f& window, f32 depth);
// Maps one rectangle onto another, then scales about its centre and moves. `projected`: the coordinates
// are divided by z afterwards.
void GrTransformMapRect(EGrTransform transform, const Rect4f& source, const Rect4f& dest, const Coord2f& offset,
                        const Coord2f& scale, bool projected);

// ---- Points and directions, in place ----
void GrTransformPoints(EGrTransform transform, bool inverse, std::span<Coord3f> points);
void GrTransformVectors(EGrTransform transform, bool inverse, std::span<Coord3f> vectors);
void GrTransformProject(std::span<Coord4f> points);  // view space to clip space

// ---- The current view ----
Coord3f GrTransformUnproject(f32 screenX, f32 screenY, bool farPlane);  // world point on the far or near plane
Coord3f GrTransformGetPickDirection(f32 screenX, f32 screenY);
Coord2f GrTransformGetProjectionScale();  // half the width and height of the view at distance 1
void GrTransformGetViewProjection(GrMatrix44* view, GrMatrix44* projection);
// Models behind these polygons of four points each are not drawn with snapshots of the current view.
void GrTransformSetOccluders(std::span<const Coord3f> points);

// A plane is {normal, d}: normal . p + d is positive on the side that the normal points to.
inline Coord4f GrPlaneFromPoints(const Coord3f& a, const Coord3f& b, const Coord3f& c) {
    return MathPlaneFromPoints(a, b, c);
}

// A snapshot of the view. Lives while a model or a queue holds it; GrFrustumGetCurrent adds no reference.
class GrFrustum;
GrFrustum* GrFrustumGetCurrent();
// Five planes with outward normals (the sides, then the far plane) and five points (the eye, then the far
// corners; planes i and i + 1 meet on the edge to corner i + 1).
void GrFrustumGetVolume(const GrFrustum* frustum, Coord4f planes[5], Coord3f points[5]);
