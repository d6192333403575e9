#include "Graphics/GrKept.h"

#include <algorithm>
#include <utility>

#include "Graphics/DeviceInternal.h"
#include "Graphics/GrPerf.h"
#include "Graphics/ModelInternal.h"

void CGrKeptModels::Take(CGrModel* model) {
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
    if (std::equal(m_models.begin(), m_models.end(), models.begin(), models.end(), isSame)) return;
    m_isRecorded = false;
    TArray<CGrModel*> old;
    old.Swap(m_models);
    m_models.SetCount(static_cast<u32>(models.size()));
    std::transform(models.begin(), models.end(), m_models.begin(), GrModelFromHandle);
    for (CGrModel* model : m_models)
        Take(model);
    for (CGrModel* model : old)
        Drop(model);
}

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
            if (submodel.dynamic || submodel.constCount || draw.waits || submodel.material->m_filePending ||
                draw.shaderFlags & DDI_SHADER_LIT)
                return false;
        }
    }
    return true;
}

void CGrKeptModels::Render(HGrDevice device) {
    CGrDevice* ptr = GrDeviceFromHandle(device);
    CGrQueue& queue = ptr->Queue();
    if (m_isRecorded) {
        if (m_records.IsEmpty()) return;
        ptr->EnterSubFrame();
        u8* const place = queue.Reserve(m_records.Count());
        queue.Commit(std::copy(m_records.begin(), m_records.end(), place));
        GrPerfAddCounter(GR_COUNTER_TRIANGLES, m_triangles);
        return;
    }
    const u32 first = queue.GetBytes();
    m_triangles = GrRenderModels(ptr, m_models.Span(), GR_RENDER_KEEP_ORDER);
    m_isRecorded = MayKeep();
    if (m_isRecorded) m_records.Assign(queue.GetRecords(first));
}
