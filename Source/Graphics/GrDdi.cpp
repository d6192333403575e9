/*
 * Lets a back end reach the renderer's objects by id while it carries out commands. Ids are turned
 * into objects by type, and the answer is read from the object or the change is made in it.
 * Several answers are spans or pointers into the object itself or into a static array, so the
 * receiver has to use them before the object changes or the same function runs again.
 * GrDeviceCreate hands the address of the table at the end to the back end with its create
 * command.
 */
#include "Graphics/DeviceInternal.h"
#include "Graphics/GeosetInternal.h"
#include "Graphics/GrFvf.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrPerf.h"
#include "Graphics/ModelInternal.h"
#include "Graphics/PerfInternal.h"

// The callbacks by which the back ends read the renderer's objects, in one constant table.

namespace {

// The cast isn't checked: C has to be the class of the objects that are registered under `type`.
// The small functions below fix that pair in one place for the classes they serve.
template <class C>
C* Get(u32 type, u32 id) {
    return static_cast<C*>(GrIdGetObject(type, id));
}
CGrModel* GetModel(u32 id) {
    return Get<CGrModel>(DDI_ID_MODEL, id);
}
CGrGeoset* GetGeoset(u32 id) {
    return Get<CGrGeoset>(DDI_ID_GEOSET, id);
}
CGrDynBase* GetDynaset(u32 id) {
    return Get<CGrDynBase>(DDI_ID_DYNASET, id);
}
CGrShader* GetShader(u32 id) {
    return Get<CGrShader>(DDI_ID_SHADER, id);
}
GrFrustum* GetFrustum(u32 id) {
    return Get<GrFrustum>(DDI_ID_FRUSTUM, id);
}

// Fills the slots of the table that have no work to do, so that a call through them still lands on
// a function and gets 0.
u32 DdiUnused() {
    return 0;
}

// ---- Device ----

std::span<const Coord4f> DdiDeviceGetConstants(u32 device) {
    // Lends the device's own array, which GrDeviceSetMaterialConstant may grow.
    return GrDeviceFromId(device)->m_constants.Span();
}

// Asks about the mode that the device is in now. False means that the metric has no value in that
// mode; `*value` is then left as it was.
bool DdiGetDeviceMetric(u32 device, u32 metric, u32* value) {
    const CGrDevice* ptr = GrDeviceFromId(device);
    return ptr->GetMetric(ptr->m_mode, metric, value);
}

// `*mode` is written even when the answer is false, so the result has to be checked before the
// mode serves as an index.
bool DdiGetDeviceMode(u32 device, u32* mode) {
    *mode = GrDeviceFromId(device)->m_mode;
    return *mode < GR_MODES;
}

void* DdiGetDeviceParentWindow(u32) {
    return nullptr;
}

// The array is empty until GrDeviceSetTitle fills it. A title set to an empty string still holds
// its end mark, so it comes back as it is and not as "Untitled".
const char* DdiGetDeviceTitle(u32 device) {
    const TArray<char>& title = GrDeviceFromId(device)->m_title;
    return title.IsEmpty() ? "Untitled" : title.Data();
}

// With `markPending`, a change in the current mode comes back to the back end through
// GrDeviceValidate; without it the value is just recorded.
void DdiSetDeviceMetric(u32 device, u32 mode, u32 metric, u32 value, bool markPending) {
    GrDeviceFromId(device)->SetMetric(mode, metric, value, markPending);
}

void DdiSetDeviceMode(u32 device, u32 mode, bool markAllPending) {
    GrDeviceFromId(device)->SetMode(mode, markAllPending);
}

// The flag is read and cleared by GrDeviceEndFrame after its flush, so a reset during that flush
// already counts for the same frame.
void DdiDeviceReset(u32 device) {
    CGrDevice* ptr = GrDeviceFromId(device);
    ++ptr->m_resetCount;
    ptr->m_skipNextPresent = true;
}

// Without this mark DropResource queues no destroy record for the resource, and
// GrDevicesUpdateTexture passes the device by.
void DdiIdSetPresent(u32 device, u32 type, u32 id) {
    GrDeviceFromId(device)->SetResourcePresent(type, id);
}

// ---- Geometry ----

u32 DdiDynasetGetFvf(u32 dynaset) {
    return GetDynaset(dynaset)->GetFvf();
}
u32 DdiDynasetGetIndexCount(u32 dynaset) {
    return GetDynaset(dynaset)->GetIndexCount();
}
u32 DdiDynasetGetVertexCount(u32 dynaset) {
    return GetDynaset(dynaset)->GetVertexCount();
}

// Just the first of `transforms` is used, so there must be at least one; the view comes from the
// frustum.
void DdiDynasetFill(u32 vertexCount, void* vertices, u32 fvf, u32 indexCount, u16* indices, u32 dynaset, u32 frustum,
                    const GrMatrix* transforms, bool* worldSpace, u32 drawFlags) {
    GetDynaset(dynaset)->Fill(vertexCount, vertices, fvf, indexCount, indices, *transforms, GetFrustum(frustum)->m_view,
                              worldSpace, drawFlags);
}

void DdiGeosetGetIndices(u32 geoset, u32* indexCount, const u16** indices, u32* vertexCount) {
    const CGrGeoset* ptr = GetGeoset(geoset);
    *indexCount = ptr->m_indexCount;
    *indices = ptr->m_indices;
    *vertexCount = ptr->m_vertexCount;
}

void DdiGeosetGetVertices(u32 geoset, u32* vertexCount, const void** vertices, u32* fvf) {
    GrGeosetGetVertices(GetGeoset(geoset), vertexCount, vertices, fvf);
}

// ---- Models and views ----

u32 DdiModelGetTag(u32 model) {
    return GetModel(model)->m_tag;
}

void DdiFrustumGetMatrices(u32 frustum, GrMatrix44* view, GrMatrix44* projection, Coord3f* eye) {
    const GrFrustum* ptr = GetFrustum(frustum);
    *view = ptr->m_view44;
    *projection = ptr->m_projection44;
    *eye = ptr->m_eye;
}

std::span<const GrMatrix> DdiModelGetSubmodelTransforms(u32 model, u32 submodel) {
    return GetModel(model)->GetGroupMatrices(submodel);
}

// One plane for each matrix of the submodel: the third row of view times matrix. Its dot product
// with a vertex (x, y, z, 1) in model space is the depth in view space, without a full transform.
// With a third view row of {0, 0, 1, 5} and a matrix that moves by 10 along z, the plane is {0, 0,
// 1, 15}; a vertex at z = 2 gets the depth 17.
std::span<const Coord4f> DdiModelGetDepthPlanes(u32 frustum, u32 model, u32 submodel) {
    static TArray<Coord4f> s_planes;
    const auto& view = GetFrustum(frustum)->m_view.m;
    s_planes.Truncate(0);
    for (const GrMatrix& matrix : GetModel(model)->GetGroupMatrices(submodel)) {
        const auto column = [&](u32 i) {
            return view[2][0] * matrix.m[0][i] + view[2][1] * matrix.m[1][i] + view[2][2] * matrix.m[2][i];
        };
        // The matrices have no fourth row; it counts as {0, 0, 0, 1}, which adds the view's own
        // shift to the last column alone.
        s_planes.Add({column(0), column(1), column(2), column(3) + view[2][3]});
    }
    return s_planes.Span();
}

// One matrix for each source, in the same order. The low byte of a source is the slot and bit
// 0x100 says that it has one: 0x102 takes slot 2, while 0x002 gets a matrix with all bits set.
std::span<const GrMatrix22> DdiModelGetPerturbMatrices(u32 model, std::span<const i32> sources) {
    static TArray<GrMatrix22> s_matrices;
    const TArray<GrMatrix22>& slots = GetModel(model)->m_bumpTransform;
    s_matrices.Truncate(0);
    for (i32 source : sources) {
        // Stays zero when the slot lies past the end of the model's array, such as 0x105 with
        // three slots.
        GrMatrix22 matrix = {};
        // -1 needs its own test, as it has bit 0x100 set like all others.
        if (source == -1 || !(source & 0x100))
            std::memset(&matrix, 0xFF, sizeof matrix);
        else if (static_cast<u32>(source & 0xFF) < slots.Count())
            matrix = slots[source & 0xFF];
        s_matrices.Add(matrix);
    }
    return s_matrices.Span();
}

// Unlike the perturb matrices, these ignore bit 0x100, so 0x102 and 2 both mean slot 2. For -1 or
// a slot that the model lacks the identity goes out, so the answer has an entry for each source.
std::span<const GrMatrix44> DdiModelGetTexCoordMatrices(u32 model, std::span<const i32> sources) {
    static TArray<GrMatrix44> s_matrices;
    const TArray<GrMatrix>& slots = GetModel(model)->m_textureTransform;
    s_matrices.Truncate(0);
    for (i32 source : sources) {
        const u32 slot = source & 0xFF;
        const bool isSet = source != -1 && slot < slots.Count();
        s_matrices.Add(GrMatrixToRowVectors(isSet ? slots[slot] : GR_MATRIX_IDENTITY));
    }
    return s_matrices.Span();
}

// ---- Materials ----

std::span<const u32> DdiMaterialGetLayers(u32 material) {
    return Get<CGrMaterial>(DDI_ID_MATERIAL, material)->GetTextureIds();
}

bool DdiShaderGetPassStages(u32 shader, u32 pass, u32 stageCounts[DDI_MAX_PASSES], DdiStage* stages, u32* shaderFlags,
                            u32* textureTypeMask, bool* lastPass) {
    const CGrShader* ptr = GetShader(shader);
    *shaderFlags = ptr->flags;
    *textureTypeMask = ptr->textureTypeMask;
    return ptr->GetPassStages(pass, stageCounts, stages, lastPass);
}

std::span<const u8> DdiShaderGetChunk(u32 shader, u32 chunkId, u32* shaderFlags, u32* textureTypeMask,
                                      std::span<const i32>* transforms) {
    const CGrShader* ptr = GetShader(shader);
    // Other shaders are read by DdiShaderGetPassStages.
    ASSERT(ptr->IsBinary());
    // Without the flag the culling that a pass brings along holds.
    *shaderFlags = ptr->flags & ~DDI_SHADER_CULL_CCW;
    *textureTypeMask = ptr->textureTypeMask;
    *transforms = ptr->chunkTransforms;
    u32 id;
    // The chunk begins with its own id, so it must hold at least four bytes. They are copied
    // because a byte array promises no alignment for a u32.
    std::memcpy(&id, ptr->chunk.data(), sizeof id);
    // On another id the span is empty, but the flags, the mask and the transforms have been
    // written all the same.
    return id == chunkId ? std::span<const u8>(ptr->chunk) : std::span<const u8>();
}

bool DdiShaderIsBinary(u32 shader) {
    return GetShader(shader)->IsBinary();
}

// ---- Counters and graphs ----

void DdiPerfAddCounter(u32 counter, u32 amount) {
    // A back end that is to count something else needs its counter added here.
    ASSERT(counter == GR_COUNTER_DRAW_CALLS || counter == GR_COUNTER_MATERIALS ||
           counter == GR_COUNTER_MATERIAL_PASSES || counter == GR_COUNTER_VERTICES_HARDWARE_TRANSFORM ||
           counter == GR_COUNTER_VERTICES_SOFTWARE_TRANSFORM || counter == GR_COUNTER_VIDMEM_RESOURCES ||
           counter == GR_COUNTER_VIDMEM_TOTAL);
    GrPerfAddCounter(counter, amount);
}

void DdiPerfGraphGetInfo(u32 graph, DdiPerfGraphInfo* info) {
    *info = {};
    // Find instead of Get, as the graph may be missing; the zeroed info then reports no series and
    // no toggles.
    const CGrPerfGraph* ptr = static_cast<const CGrPerfGraph*>(GrIdFindObject(DDI_ID_PERF_GRAPH, graph));
    if (!ptr) return;
    *info = {ptr->m_title.c_str(),
             static_cast<u32>(ptr->m_seriesTexts.size()),
             ptr->m_seriesTexts.data(),
             ptr->m_seriesColors.data(),
             ptr->m_range.x,
             ptr->m_range.y,
             static_cast<u32>(ptr->m_toggleTexts.size()),
             ptr->m_toggleTexts.data(),
             ptr->m_toggles};
}

void DdiPerfGraphSetToggles(u32 graph, u32 mask) {
    Get<CGrPerfGraph>(DDI_ID_PERF_GRAPH, graph)->m_toggles = mask;
}

}  // namespace

// Outside the namespace and not in the table: this one and the next are called by name. The copy
// requires that a GrMatrix starts with the twelve values of a GrMatrix34, in the same order.
std::span<const GrMatrix34> DdiModelGetGroupMatrices(u32 model, u32 submodel) {
    static TArray<GrMatrix34> s_matrices;
    const std::span<const GrMatrix> matrices = GetModel(model)->GetGroupMatrices(submodel);
    s_matrices.SetCount(static_cast<u32>(matrices.size()));
    for (u32 i = 0; i < matrices.size(); ++i)
        std::memcpy(&s_matrices[i], matrices[i].m, sizeof(GrMatrix34));
    return s_matrices.Span();
}

GrMatrix34 DdiModelGetWorldMatrix(u32 model, u32 submodel) {
    CGrModel* ptr = GetModel(model);
    GrMatrix34 matrix;
    // The first group stands for the whole submodel, so its geometry must have at least one group.
    std::memcpy(&matrix, ptr->GetGroupMatrix(ptr->m_submodel[submodel].geometry->GetGroups()[0]).m, sizeof matrix);
    return matrix;
}

// Designated initializers have to follow the order in which the members are declared, so a new
// callback goes in at its member's place.
const GrDdiCallbacks GR_DDI_CALLBACKS = {
    .DdiMaterialGetLayers = DdiMaterialGetLayers,
    .DdiUnused1 = DdiUnused,
    .DdiDeviceGetConstants = DdiDeviceGetConstants,
    .DdiGetDeviceMetric = DdiGetDeviceMetric,
    .DdiGetDeviceMode = DdiGetDeviceMode,
    .DdiGetDeviceParentWindow = DdiGetDeviceParentWindow,
    .DdiGetDeviceTitle = DdiGetDeviceTitle,
    .DdiSetDeviceMetric = DdiSetDeviceMetric,
    .DdiSetDeviceMode = DdiSetDeviceMode,
    .DdiDeviceReset = DdiDeviceReset,
    .DdiDynasetGetFvf = DdiDynasetGetFvf,
    .DdiDynasetGetIndexCount = DdiDynasetGetIndexCount,
    .DdiDynasetGetVertexCount = DdiDynasetGetVertexCount,
    .DdiDynasetFill = DdiDynasetFill,
    .DdiFvfComputeDepths = GrFvfComputeDepths,
    .DdiFvfConvert = GrFvfConvert,
    .DdiGeosetGetIndices = DdiGeosetGetIndices,
    .DdiGeosetGetVertices = DdiGeosetGetVertices,
    .DdiIdSetPresent = DdiIdSetPresent,
    .DdiModelGetTag = DdiModelGetTag,
    .DdiPerfAddCounter = DdiPerfAddCounter,
    .DdiPerfGraphGetInfo = DdiPerfGraphGetInfo,
    .DdiPerfGraphSetToggles = DdiPerfGraphSetToggles,
    .DdiShaderGetPassStages = DdiShaderGetPassStages,
    .GrMatConstRegister = GrMatConstRegister,
    .DdiMatConstGetName = GrMatConstGetName,
    .DdiShaderGetChunk = DdiShaderGetChunk,
    .DdiUnused27 = DdiUnused,
    .DdiUnused28 = DdiUnused,
    .DdiShaderIsBinary = DdiShaderIsBinary,
    .DdiTextureUploaded = DdiTextureUploaded,
    .DdiTextureBlt = DdiTextureBlt,
    .DdiTextureBltRect = DdiTextureBltRect,
    .DdiTextureCubeBlt = DdiTextureCubeBlt,
    .DdiTextureGetInfo = DdiTextureGetInfo,
    .DdiTextureGetFormat = DdiTextureGetFormat,
    .DdiTextureGetType = DdiTextureGetType,
    .DdiUnused37 = DdiUnused,
    .DdiFrustumGetMatrices = DdiFrustumGetMatrices,
    .DdiModelGetDepthPlanes = DdiModelGetDepthPlanes,
    .DdiModelGetSubmodelTransforms = DdiModelGetSubmodelTransforms,
    .DdiUnused41 = DdiUnused,
    .DdiModelGetPerturbMatrices = DdiModelGetPerturbMatrices,
    .DdiModelGetTexCoordMatrices = DdiModelGetTexCoordMatrices,
};
