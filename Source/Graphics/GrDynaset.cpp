/*
 * Keeps geometry that the program rewrites by hand, as plain bytes and 16-bit indices in system
 * memory. A lock sizes an array and hands out its memory, the matching unlock ends that access,
 * and Fill later copies out whatever the arrays hold by then. Vertices are untyped here: the fvf
 * given at creation fixes the stride, and the vertex count is derived from it.
 */
#include "Graphics/GrFvf.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrInternal.h"

namespace {

class CGrDynaset final : public CGrDynBase {
public:
    explicit CGrDynaset(u32 fvf) : CGrDynBase(0), m_fvf(fvf), m_stride(GrFvfGetStride(fvf)) {}

    u32 GetFvf() const override { return m_fvf; }
    u32 GetVertexCount() const override { return m_vertices.Count() / m_stride; }
    u32 GetIndexCount() const override { return m_indices.Count(); }
    void Fill(u32 vertexCount, void* vertices, u32 fvf, u32 indexCount, u16* indices, const GrMatrix&, const GrMatrix&,
              bool* worldSpace, u32 drawFlags) override;
    using CGrDynBase::SetBounds;

    const u32 m_fvf;
    const u32 m_stride;
    TArray<u8> m_vertices;
    TArray<u16> m_indices;
    bool m_verticesLocked = false;
    bool m_indicesLocked = false;
};

// The counts and the fvf must be this object's own, because the vertex copy takes its size from
// the array and not from vertexCount. Both matrices go unused, so the vertices leave in the space
// they were written in.
void CGrDynaset::Fill(u32 vertexCount, void* vertices, u32 fvf, u32 indexCount, u16* indices, const GrMatrix&,
                      const GrMatrix&, bool* worldSpace, u32 drawFlags) {
    ASSERT(vertexCount == GetVertexCount());
    ASSERT(indexCount == GetIndexCount());
    ASSERT(fvf == m_fvf);
    std::memcpy(vertices, m_vertices.Data(), m_vertices.Count());
    if (indexCount) std::memcpy(indices, m_indices.Data(), indexCount * sizeof(u16));
    *worldSpace = false;
    if (!(drawFlags & GR_MATERIAL_HALF_DYNAMIC_COLOR) || !(fvf & GR_FVF_DIFFUSE)) return;
    // The stride of just the fields below the diffuse bit is the offset of the colour. Halving
    // happens in the destination, so the stored colours stay whole and a second Fill does not
    // darken them again.
    u8* color = static_cast<u8*>(vertices) + GrFvfGetStride(fvf & (GR_FVF_DIFFUSE - 1));
    for (u32 i = 0; i < vertexCount; ++i, color += m_stride) {
        GrColor value;
        std::memcpy(&value, color, sizeof value);
        value = GrColorHalf(value);
        std::memcpy(color, &value, sizeof value);
    }
}

CGrDynaset* FromHandle(HGrDynaset dynaset) {
    return GrIdFromHandle<CGrDynaset>(dynaset, GR_KEY_GEOMETRY, DDI_ID_DYNASET);
}

}  // namespace

HGrDynaset GrDynasetCreate(u32 fvf, u32 kind) {
    ASSERT(!kind);
    return HandleCreate<HGrDynaset>(new CGrDynaset(fvf), "HGrDynaset", GR_KEY_GEOMETRY);
}

void* GrDynasetLockVertices(HGrDynaset dynaset, u32 count) {
    CGrDynaset* ptr = FromHandle(dynaset);
    ASSERT(!ptr->m_verticesLocked);
    ptr->m_verticesLocked = true;
    // 4 vertices of 24 bytes make 96 bytes, from which GetVertexCount gets 4 again. Resizing may
    // move the array, so a pointer from an earlier lock must not be kept.
    ptr->m_vertices.SetCount(count * ptr->m_stride);
    return ptr->m_vertices.Data();
}

void GrDynasetUnlockVertices(HGrDynaset dynaset, const Coord3f& minimum, const Coord3f& maximum) {
    CGrDynaset* ptr = FromHandle(dynaset);
    ASSERT(ptr->m_verticesLocked);
    ptr->m_verticesLocked = false;
    ptr->SetBounds(minimum, maximum);
}

u16* GrDynasetLockIndices(HGrDynaset dynaset, u32 count) {
    CGrDynaset* ptr = FromHandle(dynaset);
    ASSERT(!ptr->m_indicesLocked);
    ptr->m_indicesLocked = true;
    ptr->m_indices.SetCount(count);
    return ptr->m_indices.Data();
}

void GrDynasetUnlockIndices(HGrDynaset dynaset) {
    CGrDynaset* ptr = FromHandle(dynaset);
    ASSERT(ptr->m_indicesLocked);
    ptr->m_indicesLocked = false;
}
