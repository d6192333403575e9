/*
 * Builds models out of pairs of geometry and material and changes their colours, constants and
 * transforms through handles. The submodels lie in the same memory block right behind the model,
 * which holds a reference to each geometry and material. Setters change the state and then or
 * before that tell the model through DrawsAnew, ForgetPose or StandsElsewhere that something is
 * out of date. World transforms are averaged into one matrix for each vertex group, and bounds,
 * ray tests and outside callers get these matrices from GetGroupMatrices.
 */
#include "Graphics/GrModel.h"

#include <algorithm>

#include "Graphics/DeviceInternal.h"
#include "Graphics/GeosetInternal.h"
#include "Graphics/GrFvf.h"
#include "Graphics/ModelInternal.h"

namespace {

// Grows the list up to index: with one slot in it, index 3 adds three unset ones and then
// overwrites the last. The value must not lie in the list itself, as growing may move it.
template <class M>
void SetSlot(TArray<M>* slots, u32 index, const M& value, const M& unset) {
    while (slots->Count() <= index)
        slots->Add(unset);
    (*slots)[index] = value;
}

// The callers index m_submodel with the same number right afterwards, so the range is asserted
// here once for them.
CGrModel* Checked(HGrModel model, u32 submodel) {
    CGrModel* ptr = GrModelFromHandle(model);
    const u32 index = submodel;
    const GrSubmodels& m_submodel = ptr->m_submodel;
    ASSERT(index < m_submodel.Count());
    return ptr;
}

}  // namespace

// ---- The model object ----

CGrModel* CGrModel::Create(u32 submodelCount) {
    // The count is given twice, for the size of the allocation and for the constructor, and must
    // be the same in both.
    return new (submodelCount) CGrModel(submodelCount);
}

void* CGrModel::operator new(std::size_t bytes, u32 submodelCount) {
    // The submodels start where the object ends, so its size has to be a multiple of their
    // alignment.
    static_assert(sizeof(CGrModel) % alignof(GrSubmodel) == 0);
    return MemAlloc(bytes + submodelCount * sizeof(GrSubmodel));
}

// this + 1 is the first byte behind the object, inside the block that operator new made larger.
CGrModel::CGrModel(u32 submodelCount)
    : CGrIdObject(DDI_ID_MODEL), m_submodel{reinterpret_cast<GrSubmodel*>(this + 1), submodelCount} {
    // Submodels start opaque white and without geometry. GetGroupMatrices follows the geometry of
    // the submodels without a test for null, so each has to be given one before the pose is asked
    // for.
    for (GrSubmodel& submodel : m_submodel)
        submodel = {nullptr, nullptr, 0xFFFFFFFF, true, false, 255, 0, nullptr};
}

CGrModel::~CGrModel() {
    for (const GrSubmodel& submodel : m_submodel) {
        if (submodel.geometry) submodel.geometry->Release();
        if (submodel.material) submodel.material->Release();
        MemFree(submodel.consts);
    }
    if (m_frustum) m_frustum->Release();
    if (m_lightZone) m_lightZone->Release();
}

// Gives up a reference to something that queued records may name by its id.
void CGrModel::Drop(CRefObject* object) const {
    if (!object) return;
    // Keeping comes before Release, which may give up the last reference and destroy the object.
    if (m_renderRefCount || m_cachedCount) GrDevicesKeep(object);
    object->Release();
}

void CGrModel::SetGeometry(u32 submodel, CGrGeometry* geometry) {
    GrSubmodel& target = m_submodel[submodel];
    // The new reference is taken before the old one is dropped; otherwise setting the same
    // geometry again could destroy it in between. SetMaterial follows the same order.
    geometry->AddRef();
    Drop(target.geometry);
    target.geometry = geometry;
    target.dynamic = geometry->GetType() == DDI_ID_DYNASET;
    // Counted anew over all submodels, since the geometry just replaced may have been the only
    // dynamic one.
    m_hasDynamic = std::any_of(m_submodel.begin(), m_submodel.end(), [](const GrSubmodel& s) { return s.dynamic; });
    // The group matrices depend on the groups of the geometry as well as on the transforms.
    ForgetPose();
    DrawsAnew();
}

void CGrModel::SetMaterial(u32 submodel, CGrMaterial* material) {
    DrawsAnew();
    material->AddRef();
    Drop(m_submodel[submodel].material);
    m_submodel[submodel].material = material;
}

void CGrModel::SetFrustum(GrFrustum* frustum) {
    if (frustum == m_frustum) return;
    DrawsAnew();
    frustum->AddRef();
    Drop(m_frustum);
    m_frustum = frustum;
}

// Keeps the alpha as given in target.alpha and stores the faded one in target.color, so a later
// fade starts from the full value. It does not call DrawsAnew; functions that recolour an existing
// model do that once after their loop.
void CGrModel::SetColor(u32 submodel, GrColor color) const {
    GrSubmodel& target = m_submodel[submodel];
    target.alpha = static_cast<u8>(color >> 24);
    // Rounds to the nearest: alpha 200 at fade 51 gives (10200 + 127) / 255 = 40. A fade of 255
    // leaves the alpha exactly as it was.
    target.color = (color & 0xFFFFFF) | (target.alpha * m_fade + 127u) / 255 << 24;
}

// Averages the world transforms of a group with equal weights; two that shift by 2 and by 6 along
// an axis give a shift of 4. The group must have at least one transform.
GrMatrix CGrModel::GetGroupMatrix(const GrGroup& group) const {
    GrMatrix matrix = GetWorldTransform(group.transforms[0]);
    if (group.transformCount == 1) return matrix;
    for (u32 t = 1; t < group.transformCount; ++t) {
        const GrMatrix& other = GetWorldTransform(group.transforms[t]);
        for (u32 row = 0; row < 3; ++row)
            for (u32 column = 0; column < 4; ++column)
                matrix.m[row][column] += other.m[row][column];
    }
    const f32 part = 1 / static_cast<f32>(group.transformCount);
    for (f32(&row)[4] : matrix.m)
        for (f32& value : row)
            value *= part;
    // A mean of rotations is in general no rotation: halfway between none and a quarter turn, two
    // of the axes shrink to about 0.71. The flags keep the matrix from being taken for a rigid
    // one.
    matrix.flags |= GR_MATRIX_SCALED | GR_MATRIX_NON_UNIFORM_SCALE;
    return matrix;
}

// The answer points into the model's own storage and holds only until the transforms or the group
// matrices change.
std::span<const GrMatrix> CGrModel::GetGroupMatrices(u32 submodel) {
    const std::span<const GrGroup> groups = m_submodel[submodel].geometry->GetGroups();
    // One group with one transform needs no averaging, so its world transform is given out
    // directly and the cache stays as it is, with its flag still set.
    if (groups.size() == 1 && groups[0].transformCount == 1) return {&GetWorldTransform(groups[0].transforms[0]), 1};

    if (std::exchange(m_groupsChanged, false)) {  // the bounds, each pass and each view ask for them
        m_groupMatrices.Truncate(0);
        // Submodels that take the short way above are stored here too, so that the sum of group
        // counts below finds the right place.
        for (const GrSubmodel& other : m_submodel)
            for (const GrGroup& group : other.geometry->GetGroups())
                m_groupMatrices.Add(GetGroupMatrix(group));
    }
    std::size_t first = 0;
    // With group counts 1, 3 and 2 the matrices of submodel 2 start at 4.
    for (u32 i = 0; i < submodel; ++i)
        first += m_submodel[i].geometry->GetGroups().size();
    return m_groupMatrices.Span().subspan(first, groups.size());
}

// Takes in the groups of all submodels, hidden ones included, each box moved by the matrix of its
// group.
void CGrModel::UpdateBounds() {
    m_boundsChanged = false;
    GrBounds bounds = GR_BOUNDS_EMPTY;
    for (u32 i = 0; i < m_submodel.Count(); ++i) {
        const std::span<const GrMatrix> matrices = GetGroupMatrices(i);
        const std::span<const GrGroup> groups = m_submodel[i].geometry->GetGroups();
        for (u32 group = 0; group < groups.size(); ++group)
            bounds.Add(groups[group].bounds.Transformed(matrices[group]));
    }
    const bool empty = bounds.IsEmpty();
    m_center = empty ? Coord3f{} : (bounds.minimum + bounds.maximum) * 0.5f;
    // An extent of -1 marks a model without bounds, which GrModelsGetBounds leaves out. Zero would
    // not do, since a single point has that extent. Corners 0 and 4 give centre 2 and extent 2.
    m_extent = empty ? Coord3f{-1, -1, -1} : (bounds.maximum - bounds.minimum) * 0.5f;
}

CGrModel* GrModelFromHandle(HGrModel model) {
    return GrIdFromHandle<CGrModel>(model, GR_KEY_MODEL, DDI_ID_MODEL);
}

// ---- Creation ----

static HGrModel MakeHandle(CGrModel* model) {
    return HandleCreate<HGrModel>(model, "HGrModel", GR_KEY_MODEL);
}

// geometry and materials need count entries each. Without colors the submodels stay opaque white.
// The model takes references of its own, so the caller still has to close its handles.
HGrModel GrModelCreate(u32 count, const HGrGeoset* geometry, const HGrMaterial* materials, const GrColor* colors) {
    CGrModel* model = CGrModel::Create(count);
    for (u32 i = 0; i < count; ++i) {
        model->SetGeometry(i, GrGeometryFromHandle(geometry[i]));
        model->SetMaterial(i, GrMaterialFromHandle(materials[i]));
        if (colors) model->SetColor(i, colors[i]);
    }
    return MakeHandle(model);
}

// Merges several geosets into one geoset with a single submodel, with the transforms worked into
// the vertices. The vertex format of the first geoset without its group part is used for all of
// them.
HGrModel GrModelCreateWithTransforms(u32 count, const HGrGeoset* geosets, HGrMaterial material, const Coord4f* xRows,
                                     const Coord4f* yRows, const Coord4f* zRows, const Coord3f* textureXRows,
                                     const Coord3f* textureYRows, u32) {
    ASSERT(count);
    const u32 fvf = GrGeosetFromHandle(geosets[0])->m_vertices->m_fvf & ~GR_FVF_GROUP;
    // Texture coordinates come last in such a vertex, so the size of the format without them is
    // the offset of the first set.
    const u32 stride = GrFvfGetStride(fvf), texCoords = GrFvfGetStride(fvf & ~GR_FVF_TEXCOORD_MASK);
    u32 vertexCount = 0, indexCount = 0;
    for (u32 i = 0; i < count; ++i) {
        const CGrGeoset* geoset = GrGeosetFromHandle(geosets[i]);
        // Exactly 0x10000 vertices still fit, as the highest index is then 0xFFFF. With sets of
        // 30000 vertices the first two are kept; the third and all after it are dropped, even
        // smaller ones.
        if (vertexCount + geoset->m_vertices->m_count > 0x10000) {  // what 16-bit indices can't reach is left out
            count = i;
            break;
        }
        vertexCount += geoset->m_vertices->m_count;
        indexCount += geoset->m_indexCount;
    }
    u8* vertices = static_cast<u8*>(MemAlloc(std::size_t{vertexCount} * stride));
    u16* indices = static_cast<u16*>(MemAlloc(indexCount * sizeof(u16)));
    u8* vertex = vertices;
    u16* index = indices;
    for (u32 i = 0; i < count; ++i) {
        const CGrGeoset* geoset = GrGeosetFromHandle(geosets[i]);
        const CGrVertices& source = *geoset->m_vertices;
        // The rows may hold scaling of some kind, so the matrix is flagged for the general case.
        const GrMatrix world = {{{xRows[i].x, xRows[i].y, xRows[i].z, xRows[i].w},
                                 {yRows[i].x, yRows[i].y, yRows[i].z, yRows[i].w},
                                 {zRows[i].x, zRows[i].y, zRows[i].z, zRows[i].w}},
                                GR_MATRIX_SCALED | GR_MATRIX_NON_UNIFORM_SCALE};
        // Only one matrix is passed to the conversion, which leaves no room for a second group.
        ASSERT(source.m_groups.size() == 1);
        const u32 firstVertex = static_cast<u32>(vertex - vertices) / stride;
        // The indices of a geoset count from its own first vertex and are shifted to where its
        // vertices now begin: with 100 vertices ahead, 3 becomes 103.
        for (u32 j = 0; j < geoset->m_indexCount; ++j)
            *index++ = static_cast<u16>(firstVertex + geoset->m_indices[j]);
        GrFvfConvert(vertex, fvf, source.m_data, source.m_fvf, source.m_count, &world);
        for (u32 j = 0; j < source.m_count; ++j, vertex += stride) {
            // Goes on instead of leaving the loop, because the loop header also moves vertex to
            // the next geoset's place.
            if (!(fvf & GR_FVF_TEXCOORD_MASK) || !textureXRows) continue;
            Coord2f uv;
            std::memcpy(&uv, vertex + texCoords, sizeof uv);
            // The 1 makes the third component of each row a shift. Only the first coordinate set
            // is changed, and textureYRows must be given whenever textureXRows is.
            const Coord3f in = {uv.x, uv.y, 1};
            uv = {MathDot(textureXRows[i], in), MathDot(textureYRows[i], in)};
            std::memcpy(vertex + texCoords, &uv, sizeof uv);
        }
    }
    // The new geoset takes over both buffers, so they are not freed here.
    const HGrGeoset merged = GrGeosetCreate(vertexCount, fvf, vertices, indexCount, indices,
                                            GR_GEOSET_TAKE_INDICES | GR_GEOSET_TAKE_VERTICES);
    const HGrModel model = GrModelCreate(1, &merged, &material);
    // The model holds its own reference to the geoset by now, so closing the handle leaves it
    // alive.
    HandleClose(merged);
    return model;
}

// Shares geometry, materials, frustum and light zone by reference, but copies colours, constants
// and transforms, so later changes to one model don't show in the other.
HGrModel GrModelClone(HGrModel model) {
    const CGrModel* source = GrModelFromHandle(model);
    CGrModel* clone = CGrModel::Create(source->m_submodel.Count());
    for (u32 i = 0; i < clone->m_submodel.Count(); ++i) {
        const GrSubmodel& from = source->m_submodel[i];
        GrSubmodel& to = clone->m_submodel[i];
        clone->SetGeometry(i, from.geometry);
        clone->SetMaterial(i, from.material);
        // Colour and alpha are copied as they are. SetColor would apply the fade to a colour that
        // has it already.
        to.color = from.color;
        to.alpha = from.alpha;
        to.visible = from.visible;
        to.constCount = from.constCount;
        // Each model frees its constants when it is destroyed, so the clone needs a block of its
        // own.
        if (from.constCount)
            to.consts = static_cast<DdiMatConst*>(MemDup(from.consts, from.constCount * sizeof(DdiMatConst)));
    }
    clone->m_visible = source->m_visible;
    clone->m_tag = source->m_tag;
    clone->m_mode = source->m_mode;
    clone->m_isJoinable = source->m_isJoinable;
    clone->m_fade = source->m_fade;
    if (source->m_frustum) clone->SetFrustum(source->m_frustum);
    if ((clone->m_lightZone = source->m_lightZone)) clone->m_lightZone->AddRef();
    clone->m_worldToCombined.Assign(source->m_worldToCombined.Span());
    clone->m_textureTransform.Assign(source->m_textureTransform.Span());
    clone->m_bumpTransform.Assign(source->m_bumpTransform.Span());
    return MakeHandle(clone);
}

// ---- Parts ----

void GrModelSetMaterial(HGrModel model, u32 submodel, HGrMaterial material) {
    Checked(model, submodel)->SetMaterial(submodel, GrMaterialFromHandle(material));
}

void GrModelSetMaterialAll(HGrModel model, HGrMaterial material) {
    CGrModel* ptr = GrModelFromHandle(model);
    for (u32 i = 0; i < ptr->m_submodel.Count(); ++i)
        ptr->SetMaterial(i, GrMaterialFromHandle(material));
}

void GrModelSetGeoset(HGrModel model, u32 submodel, HGrGeoset geometry) {
    Checked(model, submodel)->SetGeometry(submodel, GrGeometryFromHandle(geometry));
}

// May name fewer submodels than the model has; the remaining ones keep their geometry.
void GrModelSetGeosets(HGrModel model, std::span<const HGrGeoset> geometry) {
    for (u32 i = 0; i < geometry.size(); ++i)
        GrModelSetGeoset(model, i, geometry[i]);
}

// ---- Looks ----

void GrModelSetColor(HGrModel model, GrColor color) {
    const CGrModel* ptr = GrModelFromHandle(model);
    for (u32 i = 0; i < ptr->m_submodel.Count(); ++i)
        ptr->SetColor(i, color);
    ptr->DrawsAnew();
}

void GrModelSetSubmodelColor(HGrModel model, u32 submodel, GrColor color) {
    const CGrModel* ptr = Checked(model, submodel);
    ptr->SetColor(submodel, color);
    ptr->DrawsAnew();
}

// Takes the alpha before fading, since SetColor applies the fade again. It has to be at most 255,
// because higher bits are lost in the shift and 256 would become 0.
static void SetAlpha(const CGrModel* model, u32 submodel, u32 alpha) {
    model->SetColor(submodel, (model->m_submodel[submodel].color & 0xFFFFFF) | alpha << 24);
}

void GrModelSetOpacity(HGrModel model, u32 alpha) {
    const CGrModel* ptr = GrModelFromHandle(model);
    for (u32 i = 0; i < ptr->m_submodel.Count(); ++i)
        SetAlpha(ptr, i, std::min(alpha, 255u));
    ptr->DrawsAnew();
}

void GrModelSetFade(HGrModel model, u32 alpha) {
    CGrModel* ptr = GrModelFromHandle(model);
    ASSERT(alpha <= 255);
    // The new fade has to be stored before the loop, as SetColor reads it there.
    if (std::exchange(ptr->m_fade, static_cast<u8>(alpha)) == alpha) return;
    for (u32 i = 0; i < ptr->m_submodel.Count(); ++i)
        SetAlpha(ptr, i, ptr->m_submodel[i].alpha);
    ptr->DrawsAnew();
}

// Keeps the constants of a submodel sorted by index with no index twice, which the binary search
// depends on. Setting a known index only overwrites its value.
void GrModelSetSubmodelParam(HGrModel model, u32 submodel, u32 constant, const Coord4f& value) {
    const CGrModel* ptr = Checked(model, submodel);
    ptr->DrawsAnew();
    GrSubmodel& target = ptr->m_submodel[submodel];
    const DdiMatConst added = {constant, {value.x, value.y, value.z, value.w}};
    DdiMatConst* end = target.consts + target.constCount;
    DdiMatConst* place = std::lower_bound(target.consts, end, constant,
                                          [](const DdiMatConst& entry, u32 index) { return entry.index < index; });
    if (place != end && place->index == constant) {
        *place = added;
        return;
    }
    // The place is turned into an index before the block grows, since growing may move it and
    // leave the pointer behind.
    const std::ptrdiff_t index = place - target.consts;
    target.consts = static_cast<DdiMatConst*>(MemRealloc(target.consts, (target.constCount + 1) * sizeof(DdiMatConst)));
    // Copies from the end, as source and target overlap. Adding 4 to 2, 5, 9 moves 9 and then 5 up
    // by one and frees place 1.
    std::copy_backward(target.consts + index, target.consts + target.constCount, target.consts + target.constCount + 1);
    target.consts[index] = added;
    ++target.constCount;
}

void GrModelSetVisible(HGrModel model, bool visible) {
    CGrModel* ptr = GrModelFromHandle(model);
    if (ptr->m_visible == visible) return;
    ptr->m_visible = visible;
    ptr->DrawsAnew();
}

void GrModelShowSubmodel(HGrModel model, u32 submodel, bool visible) {
    const CGrModel* ptr = Checked(model, submodel);
    ptr->m_submodel[submodel].visible = visible;
    ptr->DrawsAnew();
}

void GrModelSetTag(HGrModel model, u32 tag) {
    GrModelFromHandle(model)->m_tag = tag;
}
void GrModelSetMode(HGrModel model, u32 mode) {
    GrModelFromHandle(model)->m_mode = mode;
}
void GrModelSetJoinable(HGrModel model) {
    GrModelFromHandle(model)->m_isJoinable = true;
}

// ---- Place ----

void GrModelSetTransform(HGrModel model, u32 index) {
    CGrModel* ptr = GrModelFromHandle(model);
    SetSlot(&ptr->m_worldToCombined, index, *GrTransformGetCurrent(GR_TRANSFORM_WORLD), GR_MATRIX_IDENTITY);
    ptr->ForgetPose();
    ptr->StandsElsewhere();
}

// Gives out the slots for writing and never shortens the list. The pose is forgotten before the
// caller has written, so the writing must be finished before anything asks for the matrices or
// adds more slots.
std::span<GrMatrix> GrModelWriteTransforms(HGrModel model, u32 count) {
    CGrModel* ptr = GrModelFromHandle(model);
    TArray<GrMatrix>& m_worldToCombined = ptr->m_worldToCombined;
    while (m_worldToCombined.Count() < count)
        m_worldToCombined.Add(GR_MATRIX_IDENTITY);
    ptr->ForgetPose();
    ptr->StandsElsewhere();
    return m_worldToCombined.Span().first(count);
}

void GrModelLoadTransform(HGrModel model, u32 index) {
    const TArray<GrMatrix>& m_worldToCombined = GrModelFromHandle(model)->m_worldToCombined;
    ASSERT(index < m_worldToCombined.Count());
    GrTransformLoad(GR_TRANSFORM_WORLD, m_worldToCombined[index]);
}

void GrModelSetTextureTransform(HGrModel model, u32 index) {
    CGrModel* ptr = GrModelFromHandle(model);
    SetSlot(&ptr->m_textureTransform, index, *GrTransformGetCurrent(GR_TRANSFORM_TEXTURE), GR_MATRIX_IDENTITY);
    // The group matrices and the bounds do not depend on texture transforms, so the pose is kept.
    ptr->StandsElsewhere();
}

void GrModelSetBumpTransform(HGrModel model, u32 index) {
    const GrMatrix& m = *GrTransformGetCurrent(GR_TRANSFORM_BUMP);
    const auto limit = [](f32 value) { return std::clamp(value, -1.0f, 1.0f); };
    // Only the upper left 2 by 2 part is used, each value limited to -1 to 1, so 1.5 is stored as
    // 1.
    const GrMatrix22 bump = {{{limit(m.m[0][0]), limit(m.m[0][1])}, {limit(m.m[1][0]), limit(m.m[1][1])}}};
    CGrModel* ptr = GrModelFromHandle(model);
    SetSlot(&ptr->m_bumpTransform, index, bump, GrMatrix22{});
    ptr->StandsElsewhere();
}

void GrModelSetFrustum(HGrModel model) {
    GrModelFromHandle(model)->SetFrustum(GrFrustumGetCurrent());
}

void GrModelsSetFrustum(std::span<const HGrModel> models) {
    GrFrustum* frustum = GrFrustumGetCurrent();
    for (HGrModel model : models)
        GrModelFromHandle(model)->SetFrustum(frustum);
}

static void SetLightZone(std::span<const HGrModel> models, CGrLightZone* zone) {
    for (HGrModel model : models) {
        CGrModel* ptr = GrModelFromHandle(model);
        // Tested before the assertion, so naming the zone a model already has is allowed even
        // while it is being rendered.
        if (ptr->m_lightZone == zone) continue;
        const u32 m_renderRefCount = ptr->m_renderRefCount;
        // The old zone is released directly and not through Drop, so no queued record may still
        // refer to the model. A null zone just takes the old one away.
        ASSERT(m_renderRefCount == 0);
        if (zone) zone->AddRef();
        if (ptr->m_lightZone) ptr->m_lightZone->Release();
        ptr->m_lightZone = zone;
    }
}

void GrModelsSetLightZone(std::span<const HGrModel> models, HGrLightZone zone) {
    SetLightZone(models, GrLightZoneFromHandle(zone));
}

void GrModelsSetCurrentLightZone(std::span<const HGrModel> models) {
    SetLightZone(models, GrLightZoneGetCurrent());
}

// ---- Questions ----

bool GrModelIntersectRay(HGrModel model, const Coord3f& origin, const Coord3f& unitDirection, f32 radius,
                         f32* distance) {
    CGrModel* ptr = GrModelFromHandle(model);
    bool found = false;
    for (u32 i = 0; i < ptr->m_submodel.Count(); ++i) {
        const GrSubmodel& submodel = ptr->m_submodel[i];
        // Dynamic geometry is left out before the cast below, which is valid only for a CGrGeoset.
        if (!submodel.visible || submodel.dynamic) continue;
        // The sweep is called for each remaining submodel even after a hit, because |= does not
        // stop early.
        found |= GrGeosetSweep(*static_cast<CGrGeoset*>(submodel.geometry), ptr->GetGroupMatrices(i).data(), origin,
                               unitDirection, radius, distance);
    }
    return found;
}

// Works the bounds of each model out anew, whatever m_boundsChanged says. If no model has bounds,
// the result is the two corners of GR_BOUNDS_EMPTY.
void GrModelsGetBounds(std::span<const HGrModel> models, Coord3f* minimum, Coord3f* maximum) {
    GrBounds bounds = GR_BOUNDS_EMPTY;
    for (HGrModel model : models) {
        CGrModel* ptr = GrModelFromHandle(model);
        ptr->UpdateBounds();
        if (ptr->m_extent.x >= 0) bounds.Add(GrBounds{ptr->m_center - ptr->m_extent, ptr->m_center + ptr->m_extent});
    }
    *minimum = bounds.minimum;
    *maximum = bounds.maximum;
}

// The pointer comes without a reference of its own; the caller has to add one to keep it beyond
// the next change of geometry.
CGrGeometry* GrModelGetSubmodelGeometry(HGrModel model, u32 submodel) {
    return Checked(model, submodel)->m_submodel[submodel].geometry;
}

// Answers one matrix for each group of the geometry, in the order of its groups.
std::span<const GrMatrix> GrModelGetSubmodelTransforms(HGrModel model, u32 submodel) {
    return Checked(model, submodel)->GetGroupMatrices(submodel);
}
