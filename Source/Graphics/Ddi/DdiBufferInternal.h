#pragma once
#include <memory>
#include <vector>

#include "Base/Array.h"
#include "Graphics/Ddi.h"

// Vertices and indices on their way to the device. Many geometries share one buffer of the device, which is filled
// from front to back. Geosets are written once and stay; whatever is new in every frame goes to buffers of its own,
// which start over with each frame.

class CDdiContext;

enum EDdiBuffer : u32 {
    DDI_BUFFER_VERTICES,
    DDI_BUFFER_INDICES,
    DDI_BUFFERS,
};

// A buffer of the device. A back end derives its own, which frees it at the end.
class CDdiBuffer {
public:
    CDdiBuffer(EDdiBuffer kind, u32 bytes, bool isPerFrame) : m_kind(kind), m_bytes(bytes), m_isPerFrame(isPerFrame) {}
    virtual ~CDdiBuffer() = default;
    // Memory for a range that is written as a whole. `discard`: the device may forget everything else in the buffer.
    // Null when it refuses; else Unlock follows. One buffer of each kind may be locked at a time.
    virtual void* Lock(u32 offset, u32 bytes, bool discard) = 0;
    virtual void Unlock() = 0;

    const EDdiBuffer m_kind;
    const u32 m_bytes;
    const bool m_isPerFrame;
    u32 m_filled = 0;    // bytes taken from the front
    u32 m_live = 0;      // of these, bytes that are still wanted
    u32 m_lastUsed = 0;  // frame
};

// Elements in a buffer. They are gone when the place has another buffer by now.
struct DdiRange {
    u32 place = 0;
    u32 serial = 0;  // 0: no elements
    u32 first = 0;
    u32 count = 0;
    u32 bytes = 0;  // with the gap in front
};

// What a draw takes from the buffers.
struct DdiGeometry {
    u32 fvf = 0;
    bool isWorldSpace = false;  // the vertices need no further transform
    DdiRange vertices;
    DdiRange indices;  // none: three vertices make a triangle
};

class CDdiBuffers {
public:
    explicit CDdiBuffers(CDdiContext& context) : m_context(context) {}

    // False when the device has no room.
    bool PrepareGeoset(const DdiCmdDrawGeoset& draw, u32 shaderFlags, DdiGeometry* geometry);
    bool PrepareDynaset(const DdiCmdDrawDynaset& draw, DdiGeometry* geometry);
    CDdiBuffer& GetBuffer(const DdiRange& range) { return *m_places[range.place].buffer; }
    void DestroyGeoset(u32 id);
    void EndFrame();
    void DestroyAll();

private:
    struct Geoset {
        DdiGeometry geometry;
        u32 features = 0;  // EDdiShaderFlag that the vertices were made for
    };
    struct Place {
        std::unique_ptr<CDdiBuffer> buffer;
        u32 serial = 0;
    };

    bool IsThere(const DdiRange& range) const { return range.serial && m_places[range.place].serial == range.serial; }
    void Touch(const DdiRange& range) { GetBuffer(range).m_lastUsed = m_frame; }
    DdiRange Allocate(EDdiBuffer kind, u32 stride, u32 count, bool isPerFrame);
    DdiRange Take(u32 place, u32 stride, u32 count);
    void Free(DdiRange* range);
    void Empty(Place* place);  // whoever has a range in it writes it again
    void* Lock(const DdiRange& range, u32 stride);
    void Unlock(const DdiRange& range) { GetBuffer(range).Unlock(); }
    DdiGeometry WriteVertices(const DdiCmdDrawGeoset& draw, u32 features);
    DdiRange WriteIndices(const DdiCmdDrawGeoset& draw, u32 firstVertex, bool isPerFrame);
    std::span<const u16> SortTriangles(const DdiCmdDrawGeoset& draw, std::span<const u16> indices);

    CDdiContext& m_context;
    std::vector<Place> m_places;
    u32 m_lastPlace[DDI_BUFFERS][2] = {};  // where the last range was taken, by kind and whether it is per frame
    std::vector<Geoset> m_geosets;         // by id
    u32 m_frame = 1;
    u32 m_serial = 0;
};
