/*
 * Copies submodel 0 of each given model into one vertex and one index array, already transformed,
 * and hands both out as a dynamic geometry on a new model. CGrJoined transforms once, in its
 * constructor; Fill only copies the result at each draw. Material, colour, frustum and tag come
 * from the first model, so the others have to match it to look the same, and the list must not be
 * empty.
 */
#include "Graphics/GeosetInternal.h"
#include "Graphics/GrFvf.h"
#include "Graphics/ModelInternal.h"

// One draw in place of many small ones: the vertices are moved to where they stand, and so are their texture
// coordinates.

namespace {

constexpr u32 FVF = GR_FVF_POSITION | GR_FVF_TEXCOORDS(1);
struct Vertex {
    Coord3f position;
    Coord2f uv;
};

class CGrJoined final : public CGrDynBase {
public:
    explicit CGrJoined(std::span<CGrModel* const> models) : CGrDynBase(0) {
        for (CGrModel* model : models)
            Add(*model);
    }

    u32 GetFvf() const override { return FVF; }
    u32 GetVertexCount() const override { return m_vertices.Count(); }
    u32 GetIndexCount() const override { return m_indices.Count(); }
    void Fill(u32, void* vertices, u32, u32, u16* indices, const GrMatrix&, const GrMatrix&, bool* worldSpace,
              u32) override {
        std::memcpy(vertices, m_vertices.Data(), m_vertices.Count() * sizeof(Vertex));
        std::memcpy(indices, m_indices.Data(), m_indices.Count() * sizeof(u16));
        *worldSpace = false;  // but its model stands at the origin
    }

private:
    void Add(CGrModel& model) {
        const CGrGeoset& geoset = *static_cast<const CGrGeoset*>(model.m_submodel[0].geometry);
        const CGrVertices& source = *geoset.m_vertices;
        const u32 first = m_vertices.Count();
        const std::span<Vertex> vertices(m_vertices.Append(source.m_count), source.m_count);
        GrFvfConvert(vertices.data(), FVF, source.m_data, source.m_fvf, source.m_count,
                     model.GetGroupMatrices(0).data());
        if (!model.m_textureTransform.IsEmpty()) {
            const auto& [x, y, z] = model.m_textureTransform[0].m;
            for (Vertex& vertex : vertices) {
                // Both new coordinates need the old pair, hence the copy. The rows are applied to
                // (u, v, 1, 1), so the third and fourth columns both act as offsets.
                const Coord2f uv = vertex.uv;
                vertex.uv = {x[0] * uv.x + x[1] * uv.y + x[2] + x[3], y[0] * uv.x + y[1] * uv.y + y[2] + y[3]};
            }
        }
        // Indices are rebased past the vertices already there: after a model of 4 vertices, index
        // 2 becomes 6. They are 16 bits wide, so all models together may have at most 65,536
        // vertices.
        for (u32 i = 0; i < geoset.m_indexCount; ++i)
            m_indices.Add(static_cast<u16>(first + geoset.m_indices[i]));
    }

    TArray<Vertex> m_vertices;
    TArray<u16> m_indices;
};

}  // namespace

CGrModel* GrModelJoin(std::span<CGrModel* const> models) {
    const CGrModel& first = *models[0];
    CGrModel* const joined = CGrModel::Create(1);
    // This reference goes to the caller.
    joined->AddRef();
    CGrJoined* const geometry = new CGrJoined(models);
    geometry->AddRef();
    joined->SetGeometry(0, geometry);
    geometry->Release();
    joined->SetMaterial(0, first.m_submodel[0].material);
    joined->m_submodel[0].color = first.m_submodel[0].color;
    joined->SetFrustum(first.m_frustum);
    joined->m_tag = first.m_tag;
    return joined;
}
