#pragma once
#include <cmath>
#include <utility>

#include "Base/Math.h"
#include "Frame/FrApi.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTransform.h"

// Flat models that frames make themselves, because they turn, glow or move: the compass and the maps.

inline f32 UiLength(Coord2f offset) {
    return std::hypot(offset.x, offset.y);
}

template <class H>
class TUiHandle {  // closes the handle that it is given
public:
    TUiHandle(H handle = {}) : m_handle(handle) {}
    TUiHandle(TUiHandle&& other) noexcept : m_handle(std::exchange(other.m_handle, {})) {}
    TUiHandle& operator=(TUiHandle other) noexcept {
        std::swap(m_handle, other.m_handle);
        return *this;
    }
    ~TUiHandle() { HandleCloseSafe(m_handle); }

    operator H() const { return m_handle; }
    explicit operator bool() const { return static_cast<bool>(m_handle); }

private:
    H m_handle;
};
using UiModelHandle = TUiHandle<HGrModel>;

constexpr u32 UI_FILE_DOTS = 50465;  // of agents; the upper left quarter is also the brush of drawings

constexpr u32 UI_TEX_CLAMP = GR_TEXFLAG_CLAMP_U | GR_TEXFLAG_CLAMP_V;
constexpr u32 UI_TEX_MODEL_COLOR =
    UI_TEX_CLAMP | GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_COLOR | GR_TEXFLAG_MODEL_ALPHA;
constexpr u32 UI_TEX_VERTEX_COLOR =
    UI_TEX_CLAMP | GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_LIT_COLOR | GR_TEXFLAG_LIT_ALPHA;

struct UiLook {  // a material of one layer
    u32 texOp;
    u32 texFlags;
    u32 sortOrder = GR_SORT_PLAIN;
};
TUiHandle<HGrTexture> UiLoadTexture(u32 fileId, u32 textureFlags = GR_TEXTURE_FULL_DETAIL);
TUiHandle<HGrMaterial> UiCreateMaterial(HGrTexture texture, const UiLook& look);

// These have an identity transform.
UiModelHandle UiAdoptModel(HGrModel model);
UiModelHandle UiCreateModel(HGrGeoset geoset, HGrMaterial material);
UiModelHandle UiCreateSprite(u32 fileId, const UiLook& look);  // a square of side 1 around the origin

void UiAddModel(FrameId frameId, HGrModel model, u32 layer);
void UiPlaceModel(HGrModel model, Coord2f point, f32 scale, f32 angle = 0);  // anticlockwise
void UiCropTexture(HGrModel model, f32 left, Size2f size);

constexpr GrColor UiWithAlpha(GrColor color, f32 alpha) {  // 0 to 255
    return static_cast<u32>(alpha) << 24 | (color & 0xFFFFFF);
}

// Triangles that are made anew for every picture.
class CUiMesh {
public:
    struct Vertex {
        Coord3f position;
        GrColor color;
        Coord2f texCoord;
    };
    static constexpr u32 MAX_VERTICES = 0x10000;  // what is added beyond them is left out

    CUiMesh(HGrTexture texture, const UiLook& look);

    HGrModel Model() const { return m_model; }
    // One more rung of a strip; `isJoined`: with the one before.
    void AddPair(const Vertex& first, const Vertex& second, bool isJoined);
    void AddSquare(Coord2f middle, f32 halfSide, GrColor color, Coord2f texOrigin, Size2f texSize);
    void Flush();  // shows what was added since the last call

private:
    TUiHandle<HGrDynaset> m_dynaset;
    UiModelHandle m_model;
    TArray<Vertex> m_vertices;
    TArray<u16> m_indices;
};
