/*
 * Draws a list of models by rendering them once, keeping the bytes that this put in the device
 * queue, and copying those bytes back in on later frames. Render drives it: a list that isn't
 * recorded is rendered and, if MayKeep allows, recorded; once it has rested for m_patience frames,
 * Join looks for pieces to merge, and the merged models are recorded instead. Set, Replace and
 * Forget clear m_isRecorded, which sends the next Render back to the start. The helpers split
 * models into pieces, group these into runs and build one model for each run.
 */
#include "Graphics/GrKept.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "Graphics/DeviceInternal.h"
#include "Graphics/GeosetInternal.h"
#include "Graphics/GrFvf.h"
#include "Graphics/GrPerf.h"
#include "Graphics/ModelInternal.h"

namespace {

constexpr u32 MAX_VERTICES = 0x10000;

// One submodel of the list.
struct Piece {
    CGrModel* model;
    u32 submodel;
    const GrSubmodel& Get() const { return model->m_submodel[submodel]; }
    // Expects a CGrGeoset; MayKeep refuses submodels marked dynamic before Join gets to run.
    const CGrVertices& GetVertices() const { return *static_cast<const CGrGeoset*>(Get().geometry)->m_vertices; }
};

// In the order in which they are drawn.
std::vector<Piece> GetPieces(std::span<CGrModel* const> models) {
    std::vector<Piece> pieces;
    for (CGrModel* model : models)
        for (u32 i = 0; model->m_visible && i < model->m_submodel.Count(); ++i) {
            const GrSubmodel& submodel = model->m_submodel[i];
            if (submodel.visible && submodel.material->m_draw.sort != GR_SORT_OVERLAY) pieces.push_back({model, i});
        }
    // Stable, so that pieces of the same sort keep the order of the list.
    std::stable_sort(pieces.begin(), pieces.end(), [](const Piece& a, const Piece& b) {
        return a.Get().material->m_draw.sort < b.Get().material->m_draw.sort;
    });
    return pieces;
}

// Views may differ, as JoinGeosets corrects for them, but the projection can't be baked into the
// vertices and has to match exactly. GR_FVF_GROUP is refused because JoinGeosets moves a whole
// piece by one matrix.
bool CanJoin(const Piece& a, const Piece& b) {
    const GrMatrix &projectionA = a.model->m_frustum->m_projection, &projectionB = b.model->m_frustum->m_projection;
    return a.Get().material == b.Get().material && a.Get().color == b.Get().color && a.Get().material->m_draw.canJoin &&
           a.GetVertices().m_fvf == b.GetVertices().m_fvf && !(a.GetVertices().m_fvf & GR_FVF_GROUP) &&
           projectionA.flags == projectionB.flags && !std::memcmp(projectionA.m, projectionB.m, sizeof projectionA.m);
}

constexpr Rect4f EVERYWHERE = {-INFINITY, -INFINITY, INFINITY, INFINITY};

// Where it is on the screen.
Rect4f GetScreenRect(const Piece& piece) {
    // Covers the whole screen, so that no later piece is moved ahead of it.
    if (!piece.Get().material->m_draw.canJoin) return EVERYWHERE;
    const GrFrustum& frustum = *piece.model->m_frustum;
    const GrMatrix toScreen = GrMatrixMultiply(GrMatrixMultiply(frustum.m_projection, frustum.m_view),
                                               piece.model->GetGroupMatrices(piece.submodel)[0]);
    const GrBounds& bounds = piece.Get().geometry->GetGroups()[0].bounds;
    Rect4f rect = {INFINITY, INFINITY, -INFINITY, -INFINITY};
    // The three bits pick a side for each axis: corner 5 takes the minimum of x and z and the
    // maximum of y.
    for (u32 corner = 0; corner < 8; ++corner) {
        const Coord3f p = GrMatrixTransformPoint(toScreen, {corner & 1 ? bounds.minimum.x : bounds.maximum.x,
                                                            corner & 2 ? bounds.minimum.y : bounds.maximum.y,
                                                            corner & 4 ? bounds.minimum.z : bounds.maximum.z});
        const f32 w = frustum.IsOrtho() ? 1 : p.z;
        // A corner level with the eye or behind it has no usable place on the screen; the negated
        // test catches NaN too.
        if (!(w > 0)) return EVERYWHERE;
        rect = {std::min(rect.left, p.x / w), std::min(rect.bottom, p.y / w), std::max(rect.right, p.x / w),
                std::max(rect.top, p.y / w)};
    }
    return rect;
}

// Pieces that are drawn at once.
struct Run {
    std::vector<Piece> pieces;
    u32 vertexCount = 0;
    Rect4f rect = {INFINITY, INFINITY, -INFINITY, -INFINITY};

    void Add(const Piece& piece, const Rect4f& place) {
        pieces.push_back(piece);
        vertexCount += piece.GetVertices().m_count;
        rect = {std::min(rect.left, place.left), std::min(rect.bottom, place.bottom), std::max(rect.right, place.right),
                std::max(rect.top, place.top)};
    }
    // Comparing with the first piece is enough, since all others in the run agree with it. The
    // limit keeps the highest index at 65,535, which still fits a u16; a larger piece stays alone
    // in its run.
    bool Takes(const Piece& piece) const {
        return CanJoin(pieces[0], piece) && vertexCount + piece.GetVertices().m_count <= MAX_VERTICES;
    }
    bool Touches(const Rect4f& place) const {
        return place.left < rect.right && rect.left < place.right && place.bottom < rect.top && rect.bottom < place.top;
    }
};

// A piece may be drawn earlier than it was when it touches nothing of what is drawn in between.
std::vector<Run> FindRuns(const std::vector<Piece>& pieces) {
    constexpr std::size_t FARTHEST = 16;
    std::vector<Run> runs;
    for (const Piece& piece : pieces) {
        const Rect4f place = GetScreenRect(piece);
        // At most 16 runs back are tried: with 20 runs, last is 4 and run 4 is the earliest one
        // looked at.
        const std::size_t last = runs.size() - std::min(runs.size(), FARTHEST);
        std::size_t i = runs.size();
        // Walks back over runs that neither take the piece nor touch it. For A, B, C where C
        // matches only A, C joins A if it is clear of B, giving {A, C}, {B}; otherwise the walk
        // stops at B and C starts a run. Overlap with the run that takes it does no harm, as the
        // piece is added at its end.
        while (i > last && !runs[i - 1].Takes(piece) && !runs[i - 1].Touches(place))
            --i;
        // The test against last comes first: when that is 0, runs[i - 1] would lie before the
        // array.
        if (i == last || !runs[i - 1].Takes(piece)) {
            runs.emplace_back();
            i = runs.size();
        }
        runs[i - 1].Add(piece, place);
    }
    return runs;
}

// One geoset of several pieces, as it looks through the view of the first one.
CGrGeometry* JoinGeosets(std::span<const Piece> pieces) {
    u32 vertexCount = 0, indexCount = 0;
    for (const Piece& piece : pieces) {
        vertexCount += piece.GetVertices().m_count;
        indexCount += static_cast<const CGrGeoset*>(piece.Get().geometry)->m_indexCount;
    }
    const u32 fvf = pieces[0].GetVertices().m_fvf, stride = GrFvfGetStride(fvf);
    u8* const vertices = static_cast<u8*>(MemAlloc(std::size_t{vertexCount} * stride));
    u16* const indices = static_cast<u16*>(MemAlloc(indexCount * sizeof(u16)));
    // Drawn through the first view V0, a piece seen through V must be placed by inverse(V0) * V *
    // M: V0 then cancels out and leaves V * M.
    const GrMatrix fromView = GrMatrixInverse(pieces[0].model->m_frustum->m_view);
    u32 firstVertex = 0;
    u16* index = indices;
    for (const Piece& piece : pieces) {
        const CGrVertices& source = piece.GetVertices();
        GrMatrix place = piece.model->GetGroupMatrices(piece.submodel)[0];
        if (piece.model->m_frustum != pieces[0].model->m_frustum)
            place = GrMatrixMultiply(GrMatrixMultiply(fromView, piece.model->m_frustum->m_view), place);
        GrFvfConvert(vertices + std::size_t{firstVertex} * stride, fvf, source.m_data, fvf, source.m_count, &place);
        const CGrGeoset* geoset = static_cast<const CGrGeoset*>(piece.Get().geometry);
        for (u32 i = 0; i < geoset->m_indexCount; ++i)
            *index++ = static_cast<u16>(firstVertex + geoset->m_indices[i]);
        firstVertex += source.m_count;
    }
    return new CGrGeoset(new CGrVertices(vertexCount, fvf, vertices, {GrGroup()}), indexCount, indices);
}

// What draws the pieces at once, or a single one as it is.
CGrModel* MakeJoined(std::span<const Piece> pieces) {
    const CGrModel& first = *pieces[0].model;
    const GrSubmodel& submodel = pieces[0].Get();
    CGrModel* model = CGrModel::Create(1);
    model->AddRef();
    model->SetGeometry(0, pieces.size() == 1 ? submodel.geometry : JoinGeosets(pieces));
    model->SetMaterial(0, submodel.material);
    model->m_submodel[0].color = submodel.color;
    model->SetFrustum(first.m_frustum);
    model->m_tag = first.m_tag;
    // Joined vertices are already placed; a single piece shares its geometry unmoved and still
    // needs the matrices of its model.
    if (pieces.size() > 1) return model;
    model->m_worldToCombined.Assign(first.m_worldToCombined.Span());
    model->m_textureTransform.Assign(first.m_textureTransform.Span());
    model->m_bumpTransform.Assign(first.m_bumpTransform.Span());
    return model;
}

}  // namespace

CGrKeptModels::~CGrKeptModels() {
    Set({});
    DropJoined();
}

void CGrKeptModels::Take(CGrModel* model) {
    // Counted for each entry, so a model that is listed twice has an m_cachedCount of 2 and fails
    // MayKeep.
    model->AddRef();
    ++model->m_cachedCount;
}

void CGrKeptModels::Drop(CGrModel* model) {
    const u32 m_cachedCount = model->m_cachedCount--;
    ASSERT(m_cachedCount);
    if (model->m_keeper == this) model->m_keeper = nullptr;
    GrDevicesKeep(model);  // queued records may name it
    model->Release();
}

void CGrKeptModels::Set(std::span<const HGrModel> models) {
    const auto isSame = [](const CGrModel* kept, HGrModel model) { return kept == GrModelFromHandle(model); };
    // The same list again keeps the recording, so Set may be called every frame.
    if (std::equal(m_models.begin(), m_models.end(), models.begin(), models.end(), isSame)) return;
    m_isRecorded = false;
    m_patience = FIRST_PATIENCE;
    TArray<CGrModel*> old;
    old.Swap(m_models);
    m_models.SetCount(static_cast<u32>(models.size()));
    std::transform(models.begin(), models.end(), m_models.begin(), GrModelFromHandle);
    // New ones are taken before old ones are dropped; a model in both lists could otherwise lose
    // its last reference in between.
    for (CGrModel* model : m_models)
        Take(model);
    for (CGrModel* model : old)
        Drop(model);
}

// Overwrites entries from `first` on, which must exist, as the list doesn't grow. Unlike Set it
// leaves m_patience alone.
void CGrKeptModels::Replace(u32 first, std::span<const HGrModel> models) {
    m_isRecorded = false;
    for (HGrModel handle : models) {
        CGrModel* model = GrModelFromHandle(handle);
        Take(model);
        Drop(std::exchange(m_models[first++], model));
    }
}

// Whether the next frame draws the same, as long as no model calls Forget.
bool CGrKeptModels::MayKeep() {
    for (CGrModel* model : m_models) {
        if (model->m_cachedCount != 1) return false;  // it tells only one list
        model->m_keeper = this;
        for (const GrSubmodel& submodel : model->m_submodel) {
            const GrMaterialDraw& draw = submodel.material->m_draw;
            // One such submodel is enough to have the whole list rendered anew each frame.
            if (submodel.dynamic || submodel.constCount || draw.waits || submodel.material->m_filePending ||
                draw.shaderFlags & DDI_SHADER_LIT)
                return false;
        }
    }
    return true;
}

void CGrKeptModels::Record(CGrDevice* device, std::span<CGrModel* const> models) {
    CGrQueue& queue = device->Queue();
    const u32 first = queue.GetBytes();
    m_triangles = GrRenderModels(device, models, GR_RENDER_KEEP_ORDER);
    if (m_isRecorded) m_records.Assign(queue.GetRecords(first));
}

// False when there is nothing to join.
bool CGrKeptModels::Join() {
    const std::vector<Piece> pieces = GetPieces(m_models.Span());
    const std::vector<Run> runs = FindRuns(pieces);
    // Every run holds at least one piece, so equal counts mean that nothing was merged.
    if (runs.size() == pieces.size()) return false;
    for (const Run& run : runs)
        m_joined.Add(MakeJoined(run.pieces));
    return true;
}

void CGrKeptModels::DropJoined() {
    for (CGrModel* model : m_joined) {
        GrDevicesKeep(model);  // queued records may name it
        model->Release();
    }
    m_joined.Truncate(0);
}

void CGrKeptModels::Render(HGrDevice device) {
    CGrDevice* ptr = GrDeviceFromHandle(device);
    if (!m_isRecorded) {
        // Joined draws that have to go double the wait before the next try, from 8 frames to 16
        // and on up to 1024, so a list that keeps changing is joined less often.
        if (!m_joined.IsEmpty()) m_patience = std::min(m_patience * 2, LAST_PATIENCE);
        DropJoined();
        m_restingFrames = 0;
        // Set before Record, which stores the bytes only when this is true.
        m_isRecorded = MayKeep();
        Record(ptr, m_models.Span());
        return;
    }
    // The count stops at m_patience, so joining is tried once per recording. With a patience of 8
    // the first Render records, the next seven replay and the ninth tries; if nothing can be
    // joined, that one replays as well.
    if (m_restingFrames < m_patience && ++m_restingFrames == m_patience && Join()) {
        Record(ptr, m_joined.Span());
        return;
    }
    if (m_records.IsEmpty()) return;
    ptr->EnterSubFrame();
    CGrQueue& queue = ptr->Queue();
    u8* const place = queue.Reserve(m_records.Count());
    queue.Commit(std::copy(m_records.begin(), m_records.end(), place));
    // GrRenderModels isn't called on a replay, so the triangles it counted are added here.
    GrPerfAddCounter(GR_COUNTER_TRIANGLES, m_triangles);
}
