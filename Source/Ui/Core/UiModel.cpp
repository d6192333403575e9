#include "Ui/Core/UiModel.h"

#include "Graphics/GrMaterial.h"
#include "Graphics/GrTexture.h"
#include "Text/ConstFile.h"

UiModelHandle UiAdoptModel(HGrModel model) {
    GrModelSetMode(model, GR_MODEL_INTERFACE);
    UiPlaceModel(model, {}, 1);
    return model;
}

TUiHandle<HGrTexture> UiLoadTexture(u32 fileId, u32 textureFlags) {
    return GrTextureCreateFromFile(ConstFileName(fileId), textureFlags);
}

TUiHandle<HGrMaterial> UiCreateMaterial(HGrTexture texture, const UiLook& look) {
    return GrMaterialCreate(1, &texture, &look.texOp, &look.texFlags, nullptr, nullptr, GR_MATERIAL_FLAT,
                            look.sortOrder);
}

UiModelHandle UiCreateModel(HGrGeoset geoset, HGrMaterial material) {
    return UiAdoptModel(GrModelCreate(1, &geoset, &material));
}

UiModelHandle UiCreateSprite(u32 fileId, const UiLook& look) {
    return UiAdoptModel(GrBuildQuadModel({-0.5f, -0.5f, 0.5f, 0.5f}, 0, GR_TEXTURE_MODE_PICTURE,
                                         UiCreateMaterial(UiLoadTexture(fileId), look)));
}

void UiAddModel(FrameId frameId, HGrModel model, u32 layer) {
    FrameAddModels(frameId, {&model, 1}, layer);
}

void UiPlaceModel(HGrModel model, Coord2f point, f32 scale, f32 angle) {
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    GrTransformTranslate(GR_TRANSFORM_WORLD, {point.x, point.y, 0});
    GrTransformScale(GR_TRANSFORM_WORLD, scale);
    if (angle != 0) GrTransformRotate(GR_TRANSFORM_WORLD, angle, {0, 0, 1});
    GrModelSetTransform(model, 0);
}

void UiCropTexture(HGrModel model, f32 left, Size2f size) {
    GrTransformLoadIdentity(GR_TRANSFORM_TEXTURE);
    GrTransformTranslate(GR_TRANSFORM_TEXTURE, {left, 0, 0});
    GrTransformScale3(GR_TRANSFORM_TEXTURE, {size.width, size.height, 1});
    GrModelSetTextureTransform(model, 0);
}

CUiMesh::CUiMesh(HGrTexture texture, const UiLook& look)
    : m_dynaset(GrDynasetCreate(GR_FVF_POSITION | GR_FVF_DIFFUSE | GR_FVF_TEXCOORDS(1))),
      m_model(UiCreateModel(static_cast<HGrDynaset>(m_dynaset), UiCreateMaterial(texture, look))) {}

void CUiMesh::AddPair(const Vertex& first, const Vertex& second, bool isJoined) {
    if (m_vertices.Count() + 2 > MAX_VERTICES) return;
    if (isJoined)
        for (const u32 corner : {0u, 1u, 2u, 2u, 1u, 3u})
            m_indices.Add(static_cast<u16>(m_vertices.Count() - 2 + corner));
    m_vertices.Add(first);
    m_vertices.Add(second);
}

void CUiMesh::AddSquare(Coord2f middle, f32 halfSide, GrColor color, Coord2f texOrigin, Size2f texSize) {
    for (const bool isBottom : {false, true}) {
        const f32 y = middle.y + (isBottom ? -halfSide : halfSide), v = texOrigin.y + (isBottom ? texSize.height : 0);
        AddPair({{middle.x - halfSide, y, 0}, color, {texOrigin.x, v}},
                {{middle.x + halfSide, y, 0}, color, {texOrigin.x + texSize.width, v}}, isBottom);
    }
}

void CUiMesh::Flush() {
    f32 extent = 0;
    for (const Vertex& vertex : m_vertices)
        extent = std::max({extent, std::fabs(vertex.position.x), std::fabs(vertex.position.y)});
    std::ranges::copy(m_vertices, static_cast<Vertex*>(GrDynasetLockVertices(m_dynaset, m_vertices.Count())));
    GrDynasetUnlockVertices(m_dynaset, {-extent, -extent, 0}, {extent, extent, 0});
    std::ranges::copy(m_indices, GrDynasetLockIndices(m_dynaset, m_indices.Count()));
    GrDynasetUnlockIndices(m_dynaset);
    m_vertices.Truncate(0);
    m_indices.Truncate(0);
}
