#pragma once
#include <span>
#include <utility>

#include "Base/Math.h"
#include "Frame/FrApi.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTransform.h"

// What the parts of the compass share: its geometry, and the making of their models.

// ---- Geometry ----
// An offset counts from the middle of the compass's square, in lengths of its side.
constexpr f32 COMPASS_RANGE = 4500;                      // world units from the middle to the rim
constexpr f32 COMPASS_RADIUS = 0.40625f;                 // offset of the rim
constexpr f32 COMPASS_INNER_RADIUS = 0.375f;             // pings and drawings stay within it
constexpr f32 COMPASS_FADE_RADIUS = COMPASS_RADIUS / 4;  // markers fade within it, so as not to hide the player
constexpr f32 COMPASS_SCALE = COMPASS_RADIUS / COMPASS_RANGE;
constexpr f32 COMPASS_ART_SIDE = 256;  // sizes are given for a compass that large
constexpr f32 COMPASS_MAP_UNIT = 96;   // world units in a texel of the map, and in a step of a drawing
constexpr Coord2f COMPASS_NORTH{0, 1};

struct CompassView {
    Rect4f rect;                       // the square, in the frame
    Coord2f centre;                    // of the world, in its middle
    Coord2f rotation = COMPASS_NORTH;  // the direction in the world that is shown upwards

    f32 Side() const { return std::min(rect.Width(), rect.Height()); }
    f32 ArtUnit() const { return Side() / COMPASS_ART_SIDE; }
    Coord2f WorldToOffset(Coord2f world) const;
    Coord2f OffsetToFrame(Coord2f offset) const;
    Coord2f FrameToOffset(Coord2f point) const;
    Coord2f WorldToFrame(Coord2f world, f32 radius) const;  // what lies further out is moved onto that circle
    Coord2f FrameToWorld(Coord2f point) const;
    bool Contains(Coord2f point) const;
};

inline f32 CompassLength(Coord2f offset) {
    return std::hypot(offset.x, offset.y);
}
Coord2f CompassClampOffset(Coord2f offset, f32 radius);

// ---- Models ----
template <class H>
class TCompassHandle {  // closes the handle that it is given
public:
    TCompassHandle(H handle = {}) : m_handle(handle) {}
    TCompassHandle(TCompassHandle&& other) noexcept : m_handle(std::exchange(other.m_handle, {})) {}
    TCompassHandle& operator=(TCompassHandle other) noexcept {
        std::swap(m_handle, other.m_handle);
        return *this;
    }
    ~TCompassHandle() { HandleCloseSafe(m_handle); }

    operator H() const { return m_handle; }
    explicit operator bool() const { return static_cast<bool>(m_handle); }

private:
    H m_handle;
};
using CompassModelHandle = TCompassHandle<HGrModel>;

constexpr u32 COMPASS_FILE_DOTS = 50465;  // the upper left quarter is also the brush of drawings

constexpr u32 COMPASS_TEX_CLAMP = GR_TEXFLAG_CLAMP_U | GR_TEXFLAG_CLAMP_V;
constexpr u32 COMPASS_TEX_MODEL_COLOR =
    COMPASS_TEX_CLAMP | GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_COLOR | GR_TEXFLAG_MODEL_ALPHA;
constexpr u32 COMPASS_TEX_VERTEX_COLOR =
    COMPASS_TEX_CLAMP | GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_LIT_COLOR | GR_TEXFLAG_LIT_ALPHA;

struct CompassLook {  // a material of one layer
    u32 texOp;
    u32 texFlags;
    u32 sortOrder = GR_SORT_PLAIN;
};
TCompassHandle<HGrTexture> CompassLoadTexture(u32 fileId, u32 textureFlags = GR_TEXTURE_FULL_DETAIL);
TCompassHandle<HGrMaterial> CompassCreateMaterial(HGrTexture texture, const CompassLook& look);

// These have an identity transform.
CompassModelHandle CompassCreateModel(HGrGeoset geoset, HGrMaterial material);
CompassModelHandle CompassCreateSprite(u32 fileId, const CompassLook& look);  // a square of side 1 around the origin
CompassModelHandle CompassCreateDisc(u32 textureMode, HGrMaterial material);  // of COMPASS_RADIUS

void CompassAddModel(FrameId frameId, HGrModel model, u32 layer);
void CompassPlaceModel(HGrModel model, Coord2f point, f32 scale, f32 angle = 0);  // anticlockwise
// For centred texture coordinates: `middle` of the picture lies in the middle, and its top points north.
void CompassTurnTexture(HGrModel model, u32 slot, Coord2f rotation, Coord2f middle = {0.5f, 0.5f}, f32 scale = 0.5f);
void CompassCropTexture(HGrModel model, f32 left, Size2f size);

constexpr GrColor COMPASS_WHITE = 0xFFFFFFFF;
constexpr GrColor CompassWithAlpha(GrColor color, f32 alpha) {  // 0 to 255
    return static_cast<u32>(alpha) << 24 | (color & 0xFFFFFF);
}

// Triangles that are made anew for every picture.
class CCompassMesh {
public:
    struct Vertex {
        Coord3f position;
        GrColor color;
        Coord2f texCoord;
    };
    static constexpr u32 MAX_VERTICES = 0x10000;  // what is added beyond them is left out

    CCompassMesh(HGrTexture texture, const CompassLook& look);

    HGrModel Model() const { return m_model; }
    // One more rung of a strip; `isJoined`: with the one before.
    void AddPair(const Vertex& first, const Vertex& second, bool isJoined);
    void AddSquare(Coord2f middle, f32 halfSide, GrColor color, Coord2f texOrigin, Size2f texSize);
    void Flush();  // shows what was added since the last call

private:
    TCompassHandle<HGrDynaset> m_dynaset;
    CompassModelHandle m_model;
    TArray<Vertex> m_vertices;
    TArray<u16> m_indices;
};
