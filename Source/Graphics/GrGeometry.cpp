/*
 * Grows and transforms axis-aligned boxes, in which an inverted infinite box stands for "empty",
 * and sets the bounds of dynamic geometry.
 */
#include <algorithm>

#include "Graphics/GrInternal.h"
#include "Graphics/GrTransform.h"

void GrBounds::Add(const Coord3f& point) {
    minimum = {std::min(minimum.x, point.x), std::min(minimum.y, point.y), std::min(minimum.z, point.z)};
    maximum = {std::max(maximum.x, point.x), std::max(maximum.y, point.y), std::max(maximum.z, point.z)};
}

void GrBounds::Add(const GrBounds& other) {
    // The infinite corners of an empty box would otherwise stretch this one to infinity.
    if (other.IsEmpty()) return;
    Add(other.minimum);
    Add(other.maximum);
}

GrBounds GrBounds::Transformed(const GrMatrix& matrix) const {
    if (IsEmpty()) return *this;
    const Coord3f center = GrMatrixTransformPoint(matrix, (minimum + maximum) * 0.5f);
    const Coord3f half = (maximum - minimum) * 0.5f;
    const auto reach = [&](const f32* row) {
        // Absolute values give the farthest corner on each axis: half sizes 1 and 1 turned by 45
        // degrees reach 0.707 + 0.707 = 1.414. The centre already carries the translation.
        return std::fabs(row[0]) * half.x + std::fabs(row[1]) * half.y + std::fabs(row[2]) * half.z;
    };
    const Coord3f extent = {reach(matrix.m[0]), reach(matrix.m[1]), reach(matrix.m[2])};
    return {center - extent, center + extent};
}

void CGrDynBase::SetBounds(const Coord3f& minimum, const Coord3f& maximum) {
    constexpr f32 FAR_AWAY = 1000000;
    const bool valid = std::min({minimum.x, minimum.y, minimum.z}) >= -FAR_AWAY &&
                       std::max({maximum.x, maximum.y, maximum.z}) <= FAR_AWAY;
    m_group.bounds = valid ? GrBounds{minimum, maximum} : GR_BOUNDS_EMPTY;
}
