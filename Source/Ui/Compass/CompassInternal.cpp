#include "Ui/Compass/CompassInternal.h"

#include "Graphics/GrMaterial.h"
#include "Graphics/GrTexture.h"
#include "Text/ConstFile.h"

// ---- Geometry ----

Coord2f CompassView::WorldToOffset(Coord2f world) const {
    const Coord2f way = (world - centre) * COMPASS_SCALE;
    return {MathCross(way, rotation), MathDot(way, rotation)};
}

Coord2f CompassView::OffsetToFrame(Coord2f offset) const {
    return {rect.left + (offset.x + 0.5f) * rect.Width(), rect.bottom + (offset.y + 0.5f) * rect.Height()};
}

Coord2f CompassView::FrameToOffset(Coord2f point) const {
    return {(point.x - rect.left) / rect.Width() - 0.5f, (point.y - rect.bottom) / rect.Height() - 0.5f};
}

Coord2f CompassView::WorldToFrame(Coord2f world, f32 radius) const {
    return OffsetToFrame(CompassClampOffset(WorldToOffset(world), radius));
}

Coord2f CompassView::FrameToWorld(Coord2f point) const {
    const Coord2f offset = FrameToOffset(point), right{rotation.y, -rotation.x};
    return centre + (right * offset.x + rotation * offset.y) * (1 / COMPASS_SCALE);
}

bool CompassView::Contains(Coord2f point) const {
    return CompassLength(FrameToOffset(point)) < COMPASS_RADIUS;
}

Coord2f CompassClampOffset(Coord2f offset, f32 radius) {
    const f32 length = CompassLength(offset);
    return length > radius ? offset * (radius / length) : offset;
}

// ---- Models ----

static CompassModelHandle Prepare(HGrModel model) {
    GrModelSetMode(model, GR_MODEL_INTERFACE);
    CompassPlaceModel(model, {}, 1);
    return model;
}

TCompassHandle<HGrTexture> CompassLoadTexture(u32 fileId, u32 textureFlags) {
    return GrTextureCreateFromFile(ConstFileName(fileId), textureFlags);
}

TCompassHandle<HGrMaterial> CompassCreateMaterial(HGrTexture texture, const CompassLook& look) {
    return GrMaterialCreate(1, &texture, &look.texOp, &look.texFlags, nullptr, nullptr, GR_MATERIAL_FLAT,
                            look.sortOrder);
}

CompassModelHandle CompassCreateModel(HGrGeoset geoset, HGrMaterial material) {
    return Prepare(GrModelCreate(1, &geoset, &material));
}

CompassModelHandle CompassCreateSprite(u32 fileId, const CompassLook& look) {
    return Prepare(GrBuildQuadModel({-0.5f, -0.5f, 0.5f, 0.5f}, 0, GR_TEXTURE_MODE_PICTURE,
                                    CompassCreateMaterial(CompassLoadTexture(fileId), look)));
}

CompassModelHandle CompassCreateDisc(u32 textureMode, HGrMaterial material) {
    constexpr u32 SEGMENTS = 16;
    return Prepare(GrBuildDisc({}, COMPASS_RADIUS, SEGMENTS, textureMode, material));
}

void CompassAddModel(FrameId frameId, HGrModel model, u32 layer) {
    FrameAddModels(frameId, {&model, 1}, layer);
}

void CompassPlaceModel(HGrModel model, Coord2f point, f32 scale, f32 angle) {
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    GrTransformTranslate(GR_TRANSFORM_WORLD, {point.x, point.y, 0});
    GrTransformScale(GR_TRANSFORM_WORLD, scale);
    if (angle != 0) GrTransformRotate(GR_TRANSFORM_WORLD, angle, {0, 0, 1});
    GrModelSetTransform(model, 0);
}

void CompassTurnTexture(HGrModel model, u32 slot, Coord2f rotation, Coord2f middle, f32 scale) {
    GrTransformLoadIdentity(GR_TRANSFORM_TEXTURE);
    GrTransformMultAxes(GR_TRANSFORM_TEXTURE, {rotation.y, rotation.x, 0, middle.x},
                        {rotation.x, -rotation.y, 0, middle.y}, {0, 0, 1, 0});
    GrTransformScale(GR_TRANSFORM_TEXTURE, scale);
    GrModelSetTextureTransform(model, slot);
}

void CompassCropTexture(HGrModel model, f32 left, Size2f size) {
    GrTransformLoadIdentity(GR_TRANSFORM_TEXTURE);
    GrTransformTranslate(GR_TRANSFORM_TEXTURE, {left, 0, 0});
    GrTransformScale3(GR_TRANSFORM_TEXTURE, {size.width, size.height, 1});
    GrModelSetTextureTransform(model, 0);
}

CCompassMesh::CCompassMesh(HGrTexture texture, const CompassLook& look)
    : m_dynaset(GrDynasetCreate(GR_FVF_POSITION | GR_FVF_DIFFUSE | GR_FVF_TEXCOORDS(1))),
      m_model(CompassCreateModel(static_cast<HGrDynaset>(m_dynaset), CompassCreateMaterial(texture, look))) {}

void CCompassMesh::AddPair(const Vertex& first, const Vertex& second, bool isJoined) {
    if (m_vertices.Count() + 2 > MAX_VERTICES) return;
    if (isJoined)
        for (const u32 corner : {0u, 1u, 2u, 2u, 1u, 3u})
            m_indices.Add(static_cast<u16>(m_vertices.Count() - 2 + corner));
    m_vertices.Add(first);
    m_vertices.Add(second);
}

void CCompassMesh::AddSquare(Coord2f middle, f32 halfSide, GrColor color, Coord2f texOrigin, Size2f texSize) {
    for (const bool isBottom : {false, true}) {
        const f32 y = middle.y + (isBottom ? -halfSide : halfSide), v = texOrigin.y + (isBottom ? texSize.height : 0);
        AddPair({{middle.x - halfSide, y, 0}, color, {texOrigin.x, v}},
                {{middle.x + halfSide, y, 0}, color, {texOrigin.x + texSize.width, v}}, isBottom);
    }
}

void CCompassMesh::Flush() {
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
