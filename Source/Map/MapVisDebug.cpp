/*
 * Turns the visibility grid into two models, boxes around the blocks near the camera and a picture
 * of the whole grid. MapVisDebugDraw rebuilds both from the grid's present state and keeps them in
 * two shared handles. The collect functions only hand over what was built last, and add nothing
 * while a handle is empty.
 */
#include <algorithm>

#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Image/GrImage.h"
#include "Map/MapApi.h"
#include "Map/MapVis.h"

// Shows what the visibility grid knows, to those who look for a hill that vanished.

namespace {

// The camera's block lies in the middle chunk, blocks 192 to 207 of 400, so going 16 blocks either
// way neither wraps below 0 nor leaves the grid.
constexpr u32 NEARBY = 16;  // blocks around the camera that get a box
constexpr u32 PICTURE_SIDE = 256;

HGrModel s_boxes, s_picture;

// Takes over the replacement, which is built before the old model is closed. An empty one just
// closes the old, and a second time does nothing.
void Replace(HGrModel& model, HGrModel replacement) {
    if (model) HandleClose(model);
    model = replacement;
}

// The upright edges of each box and those of its top.
class CBoxes {
public:
    void Add(const MapVisBlock& block) {
        constexpr f32 SIDE = 2 * XY_DIST, WIDTH = 5;
        constexpr Coord2f CORNERS[] = {{0, 0}, {SIDE, 0}, {SIDE, -SIDE}, {0, -SIDE}};
        for (u32 i = 0; i < 4; ++i) {
            const Coord2f from = block.corner + CORNERS[i], to = block.corner + CORNERS[(i + 1) % 4];
            AddQuad({from.x, from.y, block.top}, {to.x, to.y, block.top}, {0, 0, WIDTH});
            // An upright edge has no extent in x and y, so it is widened diagonally there, while
            // the edges of the top are widened in height.
            AddQuad({from.x, from.y, block.top}, {from.x, from.y, block.bottom}, {WIDTH, WIDTH, 0});
        }
    }
    HGrGeoset Build() const {
        return GrGeosetCreate(static_cast<u32>(m_vertices.size()), GR_FVF_POSITION, m_vertices.data(),
                              static_cast<u32>(m_indices.size()), m_indices.data());
    }
    bool IsEmpty() const { return m_vertices.empty(); }

private:
    void AddQuad(const Coord3f& from, const Coord3f& to, const Coord3f& width) {
        // Indices have 16 bits. A box takes 8 quads of 4 vertices, so 33 x 33 boxes make at most
        // 34848 in one kind. With NEARBY at 23 it could be 47 x 47 x 32 = 70688, too many.
        const u16 first = static_cast<u16>(m_vertices.size());
        m_vertices.insert(m_vertices.end(), {from, to, to + width, from + width});
        for (const u32 corner : {0, 1, 2, 0, 2, 3})
            m_indices.push_back(static_cast<u16>(first + corner));
    }

    std::vector<Coord3f> m_vertices;
    std::vector<u16> m_indices;
};

HGrModel BuildBoxes() {
    CBoxes kinds[3];  // hidden, visible, the camera's
    constexpr GrColor COLORS[3] = {0xFFFF0000, 0xFF00FF00, 0xFF0000FF};
    const Coord2u camera = MapVisGetCameraBlock();
    for (u32 y = camera.y - NEARBY; y <= camera.y + NEARBY; ++y)
        for (u32 x = camera.x - NEARBY; x <= camera.x + NEARBY; ++x) {
            const MapVisBlock block = MapVisGetBlock(x, y);
            if (block.bottom < -1e6f) continue;  // beside the map
            kinds[Coord2u{x, y} == camera ? 2 : block.isVisible].Add(block);
        }

    std::vector<HGrGeoset> geosets;
    std::vector<HGrMaterial> materials;
    for (u32 i = 0; i < 3; ++i) {
        // An empty kind is left out of both lists, so each geoset keeps the index of its material.
        if (kinds[i].IsEmpty()) continue;
        geosets.push_back(kinds[i].Build());
        materials.push_back(GrBuildColorMaterial(COLORS[i], GR_MATERIAL_DISABLE_CULLING, 0));
    }
    if (geosets.empty()) return {};
    const HGrModel model = GrModelCreate(static_cast<u32>(geosets.size()), geosets.data(), materials.data());
    std::for_each(geosets.begin(), geosets.end(), HandleClose<HGrGeosetTag>);
    std::for_each(materials.begin(), materials.end(), HandleClose<HGrMaterialTag>);
    // The vertices are in world coordinates already, so the model gets the identity. Push and pop
    // keep the caller's transform.
    GrTransformPush(GR_TRANSFORM_WORLD);
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    GrModelSetTransform(model, 0);
    GrTransformPop(GR_TRANSFORM_WORLD);
    return model;
}

// The land from above, in grey by its height; green where it is visible, and blue around that, where the coarsest level
// says so.
HGrModel BuildPicture() {
    GrTextureDesc desc{nullptr, GR_FORMAT_ARGB8888, {PICTURE_SIDE, PICTURE_SIDE}, 1, 0};
    desc.bits = GrImageAlloc(desc.format, desc.dims, 1);
    GrColor* pixel = reinterpret_cast<GrColor*>(desc.bits[0]);
    const std::span<const u32> coarse = MapVisGetLevel(MAP_VIS_BLOCKS, MAP_VIS_MIP_LEVELS - 1);
    for (u32 row = 0; row < PICTURE_SIDE; ++row)
        for (u32 column = 0; column < PICTURE_SIDE; ++column) {
            // The picture is smaller than the grid, so some blocks are left out: column 128 shows
            // block 200, column 255 block 398.
            const u32 x = column * MAP_VIS_SIDE / PICTURE_SIDE, y = row * MAP_VIS_SIDE / PICTURE_SIDE;
            const MapVisBlock block = MapVisGetBlock(x, y);
            // Height grows towards negative z. A bottom of -800 gives 40 + 50 = 90, and the cap
            // makes 190 the brightest, so adding 60 still fits a byte.
            const u32 grey = block.bottom < -1e6f ? 0 : 40 + static_cast<u32>(std::min(-block.bottom / 16, 150.0f));
            // One bit stands for 16 x 16 blocks and one word for a row of 25 bits: block (200, 40)
            // is bit 12 of word 2.
            const bool isNearVisible = coarse[y / 16] >> x / 16 & 1;
            *pixel++ = GrColorMake(grey, grey + 60 * block.isVisible, grey + 60 * isNearVisible);
        }
    const HGrTexture texture = GrTextureCreate(desc);
    GrImageFree(desc.bits);
    constexpr u32 OP = GR_TEXOP_LOAD, FLAGS = GR_TEXFLAG_CLAMP_U | GR_TEXFLAG_CLAMP_V;
    constexpr i32 ARRAY = 0, TRANSFORM = -1;
    const HGrMaterial material = GrMaterialCreate(
        1, &texture, &OP, &FLAGS, &ARRAY, &TRANSFORM,
        GR_MATERIAL_NO_DEPTH_TEST | GR_MATERIAL_DISABLE_CULLING | GR_MATERIAL_NO_HAZE, GR_SORT_PARTICLES);
    const HGrModel model = GrBuildQuadModel({-0.95f, -0.95f, -0.45f, -0.15f}, 0.5f, GR_TEXTURE_MODE_PICTURE, material);
    HandleClose(material);
    HandleClose(texture);

    constexpr EGrTransform STACKS[] = {GR_TRANSFORM_PROJECTION, GR_TRANSFORM_VIEW, GR_TRANSFORM_WORLD};
    // The model takes its transform and frustum from these stacks, so both calls must come before
    // the pops. With view and world at identity the picture ignores the camera.
    for (const EGrTransform stack : STACKS) {
        GrTransformPush(stack);
        GrTransformLoadIdentity(stack);
    }
    GrTransformOrtho(GR_TRANSFORM_PROJECTION, {-1, -1, 1, 1}, 1);
    GrModelSetTransform(model, 0);
    GrModelSetFrustum(model);
    for (const EGrTransform stack : STACKS)
        GrTransformPop(stack);
    return model;
}

}  // namespace

void MapVisDebugDraw() {
    Replace(s_boxes, BuildBoxes());
    Replace(s_picture, BuildPicture());
}

void MapVisDebugCollect(ModelList* models) {
    if (s_boxes) models->Add(s_boxes);
}

void MapVisDebugCollectPicture(ModelList* models) {
    if (s_picture) models->Add(s_picture);
}

void MapVisDebugFree() {
    Replace(s_boxes, {});
    Replace(s_picture, {});
}
