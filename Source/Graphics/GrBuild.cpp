#include <cmath>

#include "Base/Math.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrModel.h"

namespace {

constexpr u32 SHAPE_FVF = GR_FVF_POSITION | GR_FVF_NORMAL | GR_FVF_TEXCOORDS(1);
struct Vertex {
    Coord3f position;
    Coord3f normal;
    Coord2f uv;
};

// A shape under construction. Triangles a, b, c show the side to which (b - a) x (c - a) points.
class CShape {
public:
    u16 Add(const Coord3f& position, const Coord3f& normal, const Coord2f& uv) {
        return static_cast<u16>(m_vertices.Add({position, normal, uv}));
    }
    void AddTriangle(u32 a, u32 b, u32 c) {
        for (u32 index : {a, b, c})
            m_indices.Add(static_cast<u16>(index));
    }
    // A rectangle around the centre; it shows the side to which up x right points.
    void AddRect(const Coord3f& center, const Coord3f& right, const Coord3f& up, u32 textureMode) {
        const Coord3f normal = MathNormalize(MathCross(up, right));
        constexpr Coord2f corners[4] = {{-1, -1}, {-1, 1}, {1, 1}, {1, -1}};
        const u32 first = m_vertices.Count();
        for (const Coord2f& corner : corners)
            Add(center + right * corner.x + up * corner.y, normal, GetUv(corner, textureMode));
        AddTriangle(first, first + 1, first + 2);
        AddTriangle(first, first + 2, first + 3);
    }
    // A disc in the x-y plane that shows the side of smaller or larger z.
    void AddDisc(const Coord3f& center, f32 radius, u32 rings, bool toLargerZ, u32 textureMode) {
        const Coord3f normal = {0, 0, toLargerZ ? 1.0f : -1.0f};
        const u32 middle = Add(center, normal, GetUv({}, textureMode));
        for (u32 i = 0; i <= rings; ++i) {
            const Coord2f edge = OnCircle(i, rings);
            Add(center + Coord3f{edge.x, edge.y, 0} * radius, normal, GetUv(edge, textureMode));
            if (!i) continue;
            const u32 last = middle + 1 + i;
            toLargerZ ? AddTriangle(middle, last - 1, last) : AddTriangle(middle, last, last - 1);
        }
    }
    static Coord2f OnCircle(u32 step, u32 rings) {
        const f32 angle = 2 * MATH_PI * static_cast<f32>(step % rings) / static_cast<f32>(rings);
        return {std::cos(angle), std::sin(angle)};
    }
    HGrGeoset Finish() const {
        return GrGeosetCreate(m_vertices.Count(), SHAPE_FVF, m_vertices.Data(), m_indices.Count(), m_indices.Data());
    }

private:
    static Coord2f GetUv(const Coord2f& place, u32 textureMode) {
        if (textureMode == GR_TEXTURE_MODE_CENTERED) return place;
        return {place.x * 0.5f + 0.5f, 0.5f - place.y * 0.5f};
    }

    TArray<Vertex> m_vertices;
    TArray<u16> m_indices;
};

HGrModel MakeModel(HGrGeoset geoset, HGrMaterial material) {  // closes the geoset
    const HGrModel model = GrModelCreate(1, &geoset, &material);
    HandleClose(geoset);
    return model;
}

}  // namespace

HGrGeoset GrBuildQuadGeoset(const Rect4f& rect, f32 z, u32 textureMode) {
    CShape shape;
    shape.AddRect({(rect.left + rect.right) / 2, (rect.bottom + rect.top) / 2, z}, {rect.Width() / 2, 0, 0},
                  {0, rect.Height() / 2, 0}, textureMode);
    return shape.Finish();
}

HGrModel GrBuildQuadModel(const Rect4f& rect, f32 z, u32 textureMode, HGrMaterial material) {
    return MakeModel(GrBuildQuadGeoset(rect, z, textureMode), material);
}

HGrModel GrBuildDisc(const Coord3f& center, f32 radius, u32 rings, u32 textureMode, HGrMaterial material) {
    ASSERT(rings >= 3);
    CShape shape;
    shape.AddDisc(center, radius, rings, false, textureMode);
    return MakeModel(shape.Finish(), material);
}

HGrGeoset GrBuildBoxGeoset(const Coord3f& minimum, const Coord3f& maximum) {
    const Coord3f center = (minimum + maximum) * 0.5f, half = (maximum - minimum) * 0.5f;
    const Coord3f x = {half.x, 0, 0}, y = {0, half.y, 0}, z = {0, 0, half.z};
    CShape shape;
    shape.AddRect(center + x, z, y, GR_TEXTURE_MODE_PICTURE);
    shape.AddRect(center - x, y, z, GR_TEXTURE_MODE_PICTURE);
    shape.AddRect(center + y, x, z, GR_TEXTURE_MODE_PICTURE);
    shape.AddRect(center - y, z, x, GR_TEXTURE_MODE_PICTURE);
    shape.AddRect(center + z, y, x, GR_TEXTURE_MODE_PICTURE);
    shape.AddRect(center - z, x, y, GR_TEXTURE_MODE_PICTURE);
    return shape.Finish();
}

HGrGeoset GrBuildCylinderGeoset(const Coord2f& center, f32 radius, const Coord2f& zRange, u32 rings) {
    ASSERT(rings >= 3);
    const f32 low = std::min(zRange.x, zRange.y), high = std::max(zRange.x, zRange.y);
    CShape shape;
    shape.AddDisc({center.x, center.y, low}, radius, rings, false, GR_TEXTURE_MODE_PICTURE);
    shape.AddDisc({center.x, center.y, high}, radius, rings, true, GR_TEXTURE_MODE_PICTURE);
    for (u32 i = 0; i <= rings; ++i) {
        const Coord2f edge = CShape::OnCircle(i, rings);
        const Coord3f normal = {edge.x, edge.y, 0};
        const Coord3f foot = {center.x + edge.x * radius, center.y + edge.y * radius, low};
        const f32 u = static_cast<f32>(i) / static_cast<f32>(rings);
        shape.Add(foot, normal, {u, 0});
        const u32 last = shape.Add({foot.x, foot.y, high}, normal, {u, 1});
        if (!i) continue;
        shape.AddTriangle(last - 3, last - 1, last);
        shape.AddTriangle(last - 3, last, last - 2);
    }
    return shape.Finish();
}

HGrModel GrBuildCylinderModel(const Coord2f& center, f32 radius, const Coord2f& zRange, u32 rings,
                              HGrMaterial material) {
    return MakeModel(GrBuildCylinderGeoset(center, radius, zRange, rings), material);
}
