#pragma once
#include "Ui/Core/UiModel.h"
#include "Windows/WorldMap/GmMapHelpers.h"

// The flat models of which the maps are made. They lie in drawing space.

using MapModel = TUiHandle<HGrModel>;
using MapMaterial = TUiHandle<HGrMaterial>;
using MapTexture = TUiHandle<HGrTexture>;

constexpr u32 MAP_TEXOP_DARKEN = 15;  // what lies below, times one minus the texture
constexpr u32 MAP_TEX_FADING = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA;
constexpr u32 MAP_TEX_TINTED = MAP_TEX_FADING | GR_TEXFLAG_MODEL_COLOR;
constexpr UiLook MAP_LOOK_PICTURE{GR_TEXOP_BLEND, UI_TEX_MODEL_COLOR};

constexpr u32 MAP_FILE_ARROW = 23867;
constexpr u32 MAP_FILE_CURSOR_DRAG = 89821;
constexpr Coord2i MAP_CURSOR_DRAG_HOT_SPOT{6, 6};

constexpr GrColor MapWhite(f32 opacity) {
    return UiWithAlpha(0xFFFFFF, opacity * 255);
}
constexpr GrColor MapGrey(f32 strength) {  // in all four bytes
    return static_cast<u32>(strength * 255) * 0x01010101;
}

template <class Vertex>
TUiHandle<HGrGeoset> MapCreateGeoset(u32 fvf, const std::vector<Vertex>& vertices, const std::vector<u16>& indices) {
    return GrGeosetCreate(static_cast<u32>(vertices.size()), fvf, vertices.data(), static_cast<u32>(indices.size()),
                          indices.data());
}
void MapAddQuadIndices(std::vector<u16>* indices, std::size_t vertexCount);  // of the last four: two pairs

MapModel MapBuildQuadModel(const Rect4f& rect, HGrMaterial material, Coord2f texEnd, Coord2f texBegin = {});
// Materials row by row from the top. Overlapping tiles share a texel, so that filtering shows no seam.
MapModel MapBuildTiledGrid(const Rect4f& rect, Coord2u tiles, Coord2u texels, bool overlap,
                           std::span<const MapMaterial> materials);
// Black from `cover` to `edge`, and fading from there inwards.
MapModel MapBuildVignette(const Rect4f& edge, f32 bandWidth, const Rect4f& cover);
void MapUpdateVignette(HGrModel vignette, const Rect4f& edge, f32 bandWidth, const Rect4f& cover);

void MapTintTexture(HGrTexture texture, u32 teamColorId);

void MapSetCamera(const MapArea& visible);
void MapRender(HGrModel model);  // over all before it, with the current camera; nothing for none

// While a window draws: a shadow from its edge to a point of its parent.
void MapAddCallout(FrameId frameId, const FrameMsgDraw& draw, Coord2f anchor, u32 layer);
