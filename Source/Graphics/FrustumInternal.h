#pragma once
#include <vector>

#include "Graphics/GrInternal.h"
#include "Graphics/GrTransform.h"

// The volume behind some polygons, as seen from the eye of one view.
class CGrOccluders : public CRefObject {
public:
    CGrOccluders(const GrMatrix& view, std::span<const Coord3f> points);
    bool Hides(const Coord3f& center, const Coord3f& extent) const;  // a box

    const GrMatrix m_view;

private:
    struct Occluder {
        Coord4f plane[5];  // outward: the polygon's own plane, then through the eye and the four edges
    };
    std::vector<Occluder> m_occluders;
};

// A snapshot of the view, as the back ends and the culling need it.
class GrFrustum : public CGrIdObject {
public:
    GrFrustum(const GrMatrix& view, const GrMatrix& projection, CGrOccluders* occluders);
    // Each frame makes some and drops them again: the memory goes round.
    static void* operator new(std::size_t bytes);
    static void operator delete(void* block);
    ~GrFrustum() override;

    bool IsOrtho() const { return m_projection.flags & GR_MATRIX_ORTHO; }
    // Whether a box can be seen. Never false with an orthographic projection.
    bool CanSee(const Coord3f& center, const Coord3f& extent) const;
    void ComputeVolume(Coord4f planes[5], Coord3f points[5]) const;                       // as GrFrustumGetVolume
    f32 GetDepth(const Coord3f& point) const { return GrPlaneDistance(m_depth, point); }  // along the view

    const GrMatrix m_view, m_projection;
    CGrOccluders* const m_occluders;  // may be null
    GrMatrix44 m_view44, m_projection44;
    Coord3f m_eye;

private:
    Coord4f m_planes[5];  // not of an orthographic projection
    Coord4f m_depth;
};
