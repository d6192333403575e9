#pragma once
#include <bit>
#include <cmath>
#include <span>

#include "Graphics/Ddi.h"
#include "Graphics/GrTypes.h"

// What the files of this room share: objects that back ends know by an id, and the base of all geometry.

inline GrColor GrColorHalf(GrColor color) {
    return color >> 1 & 0x7F7F7F7F;
}

inline f32 GrPlaneDistance(const Coord4f& plane, const Coord3f& point) {
    return plane.x * point.x + plane.y * point.y + plane.z * point.z + plane.w;
}

// ---- Sorting ----
// The key in the upper half, an index in the lower one.
using GrSortKey = u64;
void GrSort(std::span<GrSortKey> keys);  // into rising order; equal keys stay as they are
inline u32 GrDepthKey(f32 depth) {       // rises as the depth falls
    const u32 bits = std::bit_cast<u32>(depth);
    return bits & 0x80000000 ? bits : ~bits & 0x7FFFFFFF;
}

// ---- Objects with an id ----
class CGrIdObject : public CRefObject {
public:
    u32 GetType() const { return m_type; }
    u32 GetId() const { return m_id; }

protected:
    explicit CGrIdObject(u32 type);  // EDdiIdType
    ~CGrIdObject() override;         // has the back ends drop what they hold for the id

private:
    const u32 m_type;
    const u32 m_id;
};

// The object behind an id of a record; there must be one.
CGrIdObject* GrIdGetObject(u32 type, u32 id);
CGrIdObject* GrIdFindObject(u32 type, u32 id);  // null when there is none
CGrIdObject* GrIdCheckType(CGrIdObject* object, u32 type);

// The object behind a handle, which must be of that type. Adds no reference.
template <class C, class Tag>
C* GrIdFromHandle(THandle<Tag> handle, u32 accessKey, u32 type) {
    return static_cast<C*>(GrIdCheckType(HandleGet<CGrIdObject>(handle, accessKey), type));
}

// ---- Geometry ----
struct GrBounds {
    Coord3f minimum, maximum;
    bool IsEmpty() const { return !(minimum.x <= maximum.x); }
    void Add(const Coord3f& point);
    void Add(const GrBounds& other);
    GrBounds Transformed(const GrMatrix& matrix) const;
};
constexpr GrBounds GR_BOUNDS_EMPTY = {{INFINITY, INFINITY, INFINITY}, {-INFINITY, -INFINITY, -INFINITY}};

// Vertices that move together, by the mean of one to four world transforms of the model.
struct GrGroup {
    u32 transformCount = 1;
    u32 transforms[4] = {};
    GrBounds bounds = GR_BOUNDS_EMPTY;  // of the vertices as they are stored
};

class CGrGeometry : public CGrIdObject {
public:
    std::span<const GrGroup> GetGroups() const { return m_groups; }  // at least one

protected:
    using CGrIdObject::CGrIdObject;
    std::span<const GrGroup> m_groups;
};

// Geometry that writes its vertices anew for every draw: dynasets and effects. A model draws it with the one
// world transform that it names here. For one draw a back end asks for the vertex format, the vertex count and
// the index count, and then calls Fill.
class CGrDynBase : public CGrGeometry {
public:
    virtual u32 GetFvf() const = 0;
    virtual u32 GetVertexCount() const = 0;
    virtual u32 GetIndexCount() const = 0;  // 0: three vertices make a triangle
    // `worldSpace` is set when the positions need no further transform. `drawFlags`: GR_MATERIAL_DRAW_MASK.
    virtual void Fill(u32 vertexCount, void* vertices, u32 fvf, u32 indexCount, u16* indices, const GrMatrix& world,
                      const GrMatrix& view, bool* worldSpace, u32 drawFlags) = 0;
    // Without indices nothing is drawn, although there are vertices (streaks).
    virtual bool NeedsIndices() const { return false; }

protected:
    explicit CGrDynBase(u32 transformIndex) : CGrGeometry(DDI_ID_DYNASET) {
        m_group.transforms[0] = transformIndex;
        m_groups = {&m_group, 1};
    }
    void SetBounds(const Coord3f& minimum, const Coord3f& maximum);  // empty when they lie a million units away

private:
    GrGroup m_group;
};

CGrGeometry* GrGeometryFromHandle(HGrGeoset geometry);  // of any kind
