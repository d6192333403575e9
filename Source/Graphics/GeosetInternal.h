#pragma once
#include <vector>

#include "Base/Array.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrInternal.h"

// Vertices that several geosets may share.
class CGrVertices : public CRefObject {
public:
    CGrVertices(u32 count, u32 fvf, void* data, std::vector<GrGroup> groups);  // takes the data
    ~CGrVertices() override { MemFree(m_data); }

    Coord3f GetPosition(u32 index) const {
        Coord3f position;
        std::memcpy(&position, static_cast<const u8*>(m_data) + std::size_t{index} * m_stride, sizeof position);
        return position;
    }
    u32 GetGroup(u32 index) const {
        u32 group = 0;
        if (m_fvf & GR_FVF_GROUP)
            std::memcpy(&group, static_cast<const u8*>(m_data) + std::size_t{index} * m_stride + 12, sizeof group);
        return group;
    }

    const u32 m_count;
    const u32 m_fvf;
    const u32 m_stride;
    void* const m_data;
    std::vector<GrGroup> m_groups;
};

class CGrGeoset : public CGrGeometry {
public:
    CGrGeoset(CGrVertices* vertices, u32 indexCount, u16* indices);  // takes the indices
    ~CGrGeoset() override;
    void SetIndices(u32 indexCount, u16* indices, u32 vertexCount);

    CGrVertices* const m_vertices;
    u32 m_indexCount = 0;
    u16* m_indices = nullptr;
    u32 m_vertexCount = 0;  // largest index + 1
};

CGrGeoset* GrGeosetFromHandle(HGrGeoset geoset);
void GrGeosetGetVertices(const CGrGeoset* geoset, u32* vertexCount, const void** vertices, u32* fvf);

// A ray or, with a radius, a moving sphere against the triangles in world space; one matrix for each group.
bool GrGeosetSweep(const CGrGeoset& geoset, const GrMatrix* groupMatrices, const Coord3f& origin,
                   const Coord3f& direction, f32 radius, f32* distance);
