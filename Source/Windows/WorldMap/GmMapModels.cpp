/*
 * Builds the flat geometry of the maps and draws it through an orthographic camera. Positions lie
 * in drawing space, where y grows upwards, while in map areas it grows downwards. The builders
 * join geosets with materials to models; a vignette that changes shape gets a new geoset and keeps
 * its ramp texture. MapSetCamera has to come before MapRender, which draws with the current
 * transforms.
 */
#include "Windows/WorldMap/GmMapModels.h"

#include <cstring>

#include "Graphics/GrDevice.h"
#include "Graphics/GrTexture.h"
#include "Image/GrImage.h"
#include "Text/ConstColor.h"

namespace {

struct Vertex {
    Coord3f position;
    Coord2f texCoord;
};
constexpr u32 FVF = GR_FVF_POSITION | GR_FVF_TEXCOORDS(1);
constexpr u32 RAMP_SIZE = 32;

TUiHandle<HGrGeoset> BuildQuad(const Rect4f& rect, Coord2f texBegin, Coord2f texEnd) {
    return MapCreateGeoset<Vertex>(FVF,
                                   {{{rect.left, rect.top}, texBegin},
                                    {{rect.left, rect.bottom}, {texBegin.x, texEnd.y}},
                                    {{rect.right, rect.top}, {texEnd.x, texBegin.y}},
                                    {{rect.right, rect.bottom}, texEnd}},
                                   {0, 1, 2, 2, 1, 3});
}

// Corners 0 to 11 form four strips that fade inwards from the edge; 12 to 15 and the edge's
// corners form a black frame out to the cover. The strips overlap in the corners, where their
// darkening multiplies: half and half leaves a quarter of the light.
TUiHandle<HGrGeoset> MapVignetteGeoset(const Rect4f& edge, f32 band, const Rect4f& cover) {
    // Centres of the ramp's first and last texels, 1/64 and 63/64. FULL reads 255, which darkens
    // to black, and NONE reads 0, which changes nothing.
    constexpr Coord2f FULL{0.5f / RAMP_SIZE, 0.5f / RAMP_SIZE}, NONE = Coord2f{1, 1} - FULL;
    const auto [left, bottom, right, top] = edge;
    // clang-format off
    return MapCreateGeoset<Vertex>(FVF,
        {{{left, top}, FULL},             {{left + band, top}, NONE},  {{left, bottom}, FULL},         {{left + band, bottom}, NONE},
         {{right - band, top}, NONE},     {{right, top}, FULL},        {{right - band, bottom}, NONE}, {{right, bottom}, FULL},
         {{left, top - band}, NONE},      {{right, top - band}, NONE}, {{left, bottom + band}, NONE},  {{right, bottom + band}, NONE},
         {{cover.left, cover.top}, FULL},    {{cover.right, cover.top}, FULL},
         {{cover.left, cover.bottom}, FULL}, {{cover.right, cover.bottom}, FULL}},
        {0, 1, 3,  0, 3, 2,    4, 5, 7,  4, 7, 6,      0, 5, 9,  0, 9, 8,      10, 11, 7,  10, 7, 2,   // the bands
         12, 0, 2, 12, 2, 14,  13, 15, 5,  5, 15, 7,   12, 13, 5,  12, 5, 0,   14, 2, 15,  2, 7, 15});
    // clang-format on
}

MapTexture BuildRamp() {
    constexpr Coord2u DIMS{RAMP_SIZE, RAMP_SIZE};
    u8** const bits = GrImageAlloc(GR_FORMAT_L8, DIMS, 1);
    // Row 0 gets 255, row 1 gets 255 - 8 = 247 and row 31 exactly 0, as the divisor is one less
    // than the number of rows.
    for (u32 row = 0; row < RAMP_SIZE; ++row)
        std::memset(*bits + row * RAMP_SIZE, static_cast<u8>(255 - row * 255 / (RAMP_SIZE - 1)), RAMP_SIZE);
    // The texture takes the bits over, so they are not freed here.
    return GrTextureCreate({bits, GR_FORMAT_L8, DIMS, 1, GR_TEXTURE_KEEP_RESIDENT | GR_TEXTURE_TRANSFER_OWNERSHIP});
}

}  // namespace

// Call it once the quad's four vertices are in, with a count that includes them: 8 gives 4, 5, 6,
// 6, 5, 7. Indices have 16 bits, which limits a mesh to 65536 vertices.
void MapAddQuadIndices(std::vector<u16>* indices, std::size_t vertexCount) {
    for (const u32 corner : {0u, 1u, 2u, 2u, 1u, 3u})
        indices->push_back(static_cast<u16>(vertexCount - 4 + corner));
}

MapModel MapBuildQuadModel(const Rect4f& rect, HGrMaterial material, Coord2f texEnd, Coord2f texBegin) {
    return UiCreateModel(BuildQuad(rect, texBegin, texEnd), material);
}

MapModel MapBuildTiledGrid(const Rect4f& rect, Coord2u tiles, Coord2u texels, bool overlap,
                           std::span<const MapMaterial> materials) {
    ASSERT(materials.size() == tiles.x * tiles.y);
    // The width alone gives the size of a texel in both directions. For 2 tiles of 256 texels over
    // a width of 512 it is 1; overlapping tiles then step by 255, and the grid ends 2 units short
    // of the right side.
    const f32 texel = rect.Width() / static_cast<f32>(texels.x * tiles.x);
    const Coord2f step = MapToFloat({texels.x - overlap, texels.y - overlap}) * texel;
    const Coord2f inset{0.5f / static_cast<f32>(texels.x), 0.5f / static_cast<f32>(texels.y)};
    std::vector<TUiHandle<HGrGeoset>> quads;
    for (u32 i = 0; i < materials.size(); ++i) {
        const Coord2f tile = MapToFloat({i % tiles.x, i / tiles.x});
        const f32 left = rect.left + tile.x * step.x, top = rect.top - tile.y * step.y;
        quads.push_back(BuildQuad({left, top - step.y, left + step.x, top}, inset, Coord2f{1, 1} - inset));
    }
    const std::vector<HGrGeoset> geosets(quads.begin(), quads.end());
    const std::vector<HGrMaterial> looks(materials.begin(), materials.end());
    MapModel model = GrModelCreate(tiles.x * tiles.y, geosets.data(), looks.data());
    UiPlaceModel(model, {}, 1);
    return model;
}

MapModel MapBuildVignette(const Rect4f& edge, f32 bandWidth, const Rect4f& cover) {
    constexpr UiLook LOOK{MAP_TEXOP_DARKEN, MAP_TEX_TINTED | GR_TEXFLAG_CLAMP_U, GR_SORT_PARTICLES};
    return UiCreateModel(MapVignetteGeoset(edge, bandWidth, cover), UiCreateMaterial(BuildRamp(), LOOK));
}

void MapUpdateVignette(HGrModel vignette, const Rect4f& edge, f32 bandWidth, const Rect4f& cover) {
    GrModelSetGeoset(vignette, 0, MapVignetteGeoset(edge, bandWidth, cover));
}

void MapTintTexture(HGrTexture texture, u32 teamColorId) {
    const ConstColorInfo& color = ConstColorGetTeamInfo(teamColorId);
    GrTextureAdjustColor(texture, color.brightness, color.contrast, color.hue, color.saturation, color.value);
}

void MapSetCamera(const MapArea& visible) {
    GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
    // Moves the area's lower left corner to the origin. An area from (100, 200) to (300, 350) has
    // drawing y from -350 to -200; adding 350 makes that 0 to 150.
    GrTransformTranslate(GR_TRANSFORM_VIEW, {-visible.min.x, visible.max.y, 0});
    GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
    GrTransformOrtho(GR_TRANSFORM_PROJECTION, {0, 0, visible.Size().x, visible.Size().y}, 1);
}

void MapRender(HGrModel model) {
    if (!model) return;
    GrModelSetFrustum(model);
    GrDeviceRender({}, {&model, 1}, 0);
}

void MapAddCallout(FrameId frameId, const FrameMsgDraw& draw, Coord2f anchor, u32 layer) {
    constexpr GrColor SHADOW = 0x60000000;
    if (!(draw.layers >> layer & 1)) return;
    const Rect4f& rect = draw.frameRect;
    const Rect4f box{rect.left + 5, rect.bottom + 4, rect.right - 4, rect.top + 3};  // the border as it is painted
    const auto [x, y] = FrameMapPoint(FrameGetParent(frameId), anchor, frameId);
    const bool isRight = 2 * x >= rect.left + rect.right, isAbove = 2 * y >= rect.bottom + rect.top;
    const Coord2f near{isRight ? box.right : box.left, isAbove ? box.top : box.bottom};
    const Coord2f far{isRight ? box.left : box.right, isAbove ? box.bottom : box.top};

    std::vector<u16> indices;
    // Each triangle joins the point to a side of the box that faces it. With a box of 100 by 50 at
    // the origin and a point at (130, 70), near is (100, 50), and the top and the right side get
    // one each. A point inside the box gets none.
    if (y < box.bottom || y > box.top) indices.insert(indices.end(), {0, 2, 1});
    if (x < box.left || x > box.right) indices.insert(indices.end(), {0, 1, 3});
    if (indices.empty()) return;
    const std::vector<Coord3f> corners{{x, y}, {near.x, near.y}, {far.x, near.y}, {near.x, far.y}};
    const MapMaterial material = UiCreateMaterial(MapTexture(GrBuildColorTexture(SHADOW)), {GR_TEXOP_BLEND, 0});
    UiAddModel(frameId, UiCreateModel(MapCreateGeoset(GR_FVF_POSITION, corners, indices), material), layer);
}
