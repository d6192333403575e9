/*
 * Keeps where models stand and a stack of views they are seen from. The setters store position,
 * axes or scale in the model and mark it as changed, and position and axes also go to its
 * impostor; matrices are computed from the stored values on each request. A view holds a position
 * and two rotations, worked out from the viewing direction when it is set. ModelSetView writes to
 * the top of the stack, so a push before and a pop after bring the earlier view back.
 */
#include "Model/MdlView.h"

#include "Base/Log.h"
#include "Base/Math.h"
#include "Graphics/GrTransform.h"
#include "Model/MdlImpostor.h"

namespace {

// With these axes ModelMakeBasis gives no rotation: right becomes (1, 0, 0) and down (0, 0, 1).
constexpr Coord3f DEFAULT_FORWARD = {0, 1, 0}, DEFAULT_UP = {0, 0, -1};
// Lengths from about 0.995 to 1.005 pass.
constexpr f32 UNIT_TOLERANCE = 0.01f;  // of the squared length

TArray<MdlView>& Views() {
    static TArray<MdlView> s_modelView;
    // The first view is made on first use, so that Top has something to answer.
    if (s_modelView.IsEmpty()) s_modelView.Add(MdlView());
    return s_modelView;
}

bool IsUnit(f32 lengthSq) {
    return std::fabs(lengthSq - 1) < UNIT_TOLERANCE;
}

void SetRow(GrMatrix* matrix, u32 index, const Coord4f& row) {
    const f32 values[4] = {row.x, row.y, row.z, row.w};
    std::copy_n(values, 4, matrix->m[index]);
}

void SetPlacement(CModel* model, const Coord3f& position, const Coord3f& forward, const Coord3f& up, u32 flags) {
    model->m_position = position;
    model->m_forward = forward;
    model->m_up = up;
    // MODEL_FLAG_BASIS is cleared first, so it stays set only if this call passes it, as
    // ModelPlace does.
    model->m_flags = (model->m_flags & ~MODEL_FLAG_BASIS) | flags;
    ImpostorSetPlacement(model->m_impostor, position, forward, up);
}

}  // namespace

// ---- Placement ----

void ModelMakeBasis(const Coord3f& position, const Coord3f& forward, const Coord3f& up, f32 scale, Coord4f* xRow,
                    Coord4f* yRow, Coord4f* zRow) {
    // The columns are where the model's axes go: to its right, forward, and down.
    const Coord3f right = MathCross(up, forward) * scale, front = forward * scale, down = up * -scale;
    *xRow = {right.x, front.x, down.x, position.x};
    *yRow = {right.y, front.y, down.y, position.y};
    *zRow = {right.z, front.z, down.z, position.z};
}

GrMatrix ModelGetBasis(const CModel* model) {
    GrMatrix matrix = GR_MATRIX_IDENTITY;
    Coord4f rows[3];
    ModelMakeBasis(model->m_position, model->m_forward, model->m_up, 1, &rows[0], &rows[1], &rows[2]);
    for (u32 i = 0; i < 3; ++i)
        SetRow(&matrix, i, rows[i]);
    return matrix;
}

GrMatrix MdlScale(const GrMatrix& matrix, f32 scale) {
    if (scale == 1) return matrix;
    GrMatrix scaled = matrix;
    // Only the first three columns are scaled, as the fourth holds the position. With scale 2 a
    // model doubles in size where it stands.
    for (auto& row : scaled.m)
        for (u32 column = 0; column < 3; ++column)
            row[column] *= scale;
    scaled.flags |= GR_MATRIX_SCALED;
    return scaled;
}

GrMatrix ModelGetPlacement(const CModel* model) {
    return MdlScale(ModelGetBasis(model), model->m_scale);
}

void ModelPlace(CModel* model, const Coord3f& position, const Coord3f& forward, const Coord3f& up) {
    SetPlacement(model, position, forward, up, MODEL_FLAG_DIRTY | MODEL_FLAG_BASIS);
}

void ModelSetPosition(HModel model, const Coord3f& position, const Coord3f& forward, const Coord3f& up) {
    CModel* ptr = ModelFromHandle(model);
    const f32 forwardSq = MathDot(forward, forward), upSq = MathDot(up, up);
    if (IsUnit(forwardSq) && IsUnit(upSq)) return ModelPlace(ptr, position, forward, up);
    LogMsg(LOG_ERROR, "ModelSetPosition: Invalid forward(%f,%f,%f) mag %f or up(%f,%f,%f) mag %f", forward.x, forward.y,
           forward.z, forwardSq, up.x, up.y, up.z, upSq);
    // One bad vector replaces both, so that the axes stay perpendicular to each other.
    ModelPlace(ptr, position, DEFAULT_FORWARD, DEFAULT_UP);
}

void ModelSetPositionForward(HModel model, const Coord3f& position, const Coord3f& forward) {
    if (!IsUnit(MathDot(forward, forward)))
        LogMsg(LOG_ERROR, "ModelSetPosition: Invalid forward(%f,%f,%f)", forward.x, forward.y, forward.z);
    ModelPlace(ModelFromHandle(model), position, forward, DEFAULT_UP);
}

void ModelSetPositionOnly(HModel model, const Coord3f& position) {
    SetPlacement(ModelFromHandle(model), position, DEFAULT_FORWARD, DEFAULT_UP, MODEL_FLAG_DIRTY);
}

void ModelSetScale(HModel model, f32 scale) {
    ASSERT(scale > 0);
    ASSERT(scale < 10000.0f);
    CModel* ptr = ModelFromHandle(model);
    ptr->m_scale = scale;
    ptr->m_flags |= MODEL_FLAG_DIRTY;
}

f32 ModelGetScale(HModel model) {
    return ModelFromHandle(model)->m_scale;
}

// ---- Views ----

const MdlView& ModelGetView() {
    return *Views().Top();
}

void ModelSetView(const Coord3f& position, const Coord3f& direction) {
    MdlView* view = Views().Top();
    view->position = position;
    // Such a direction has no level part, and side would be a zero vector to normalize. The
    // position is still taken over.
    if (!direction.x && !direction.y) return;  // straight up or down: as it was
    const Coord3f back = MathNormalize(-direction);
    const Coord2f side = MathNormalize(Coord2f{back.y, -back.x});
    // The columns are side, back and their cross product. Looking along (0, 1, 0), back is (0, -1,
    // 0) and side (-1, 0), so the model's y axis points at the viewer.
    view->facingRows[0] = {side.x, back.x, back.z * side.y, 0};
    view->facingRows[1] = {side.y, back.y, -side.x * back.z, 0};
    view->facingRows[2] = {0, back.z, side.x * back.y - side.y * back.x, 0};
    view->uprightRows[0] = {side.x, -side.y, 0, 0};
    view->uprightRows[1] = {side.y, side.x, 0, 0};
    view->uprightRows[2] = {0, 0, 1, 0};
}

void ModelPushView() {
    TArray<MdlView>& s_modelView = Views();
    s_modelView.Add(*s_modelView.Top());
    // Catches pushes that lack their pop.
    ASSERT(s_modelView.Count() < MODEL_VIEW_ABUSE);
}

void ModelPopView() {
    TArray<MdlView>& s_modelView = Views();
    s_modelView.Pop();
    // The first view must stay on the stack.
    ASSERT(s_modelView.Count());
}
