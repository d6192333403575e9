/*
 * Collects command records in one growing buffer and keeps alive what they refer to. KeepModel and
 * CopyConsts tie models and constants to the current run; Execute hands the records over, then
 * lets go of everything but the memory.
 */
#include "Base/Mem.h"
#include "Graphics/DeviceInternal.h"
#include "Graphics/ModelInternal.h"

namespace {

constexpr u32 CONST_BLOCK = 1024;
u32 s_stamp;

}  // namespace

CGrQueue::CGrQueue() : m_stamp(++s_stamp) {}
CGrQueue::~CGrQueue() {
    MemFree(m_data);
}

void CGrQueue::Grow(u32 bytes) {
    m_capacity = std::max(m_capacity * 2, m_bytes + bytes);
    m_data = static_cast<u8*>(MemRealloc(m_data, m_capacity));
}

void CGrQueue::KeepModel(CGrModel* model) {
    // The stamp changes with each Execute, so a model is referenced once per run, however many
    // records use it.
    if (model->m_queueStamp == m_stamp) return;
    model->m_queueStamp = m_stamp;
    model->AddRef();
    ++model->m_renderRefCount;
    m_models.Add(model);
}

DdiMatConst* CGrQueue::CopyConsts(const DdiMatConst* consts, u32 count) {
    // A block is not grown beyond its capacity: records point into it, and moving it would leave
    // them dangling.
    const auto fits = [&] {
        return m_constBlock < m_consts.size() &&
               m_consts[m_constBlock].Capacity() - m_consts[m_constBlock].Count() >= count;
    };
    while (!fits()) {
        if (m_constBlock < m_consts.size()) ++m_constBlock;
        if (m_constBlock == m_consts.size()) m_consts.emplace_back().SetCapacity(std::max(count, CONST_BLOCK), 0);
    }
    DdiMatConst* copy = m_consts[m_constBlock].Append(count);
    std::copy_n(consts, count, copy);
    return copy;
}

u32 CGrQueue::Execute(u32 interfaceId, u32 deviceId) {
    const u32 result = DdiExecuteRun(interfaceId, deviceId, m_bytes, reinterpret_cast<GrCommand*>(m_data));
    m_bytes = 0;
    // Models that are drawn again after this count as new to the queue.
    m_stamp = ++s_stamp;
    for (CGrModel* model : m_models) {
        --model->m_renderRefCount;
        model->Release();
    }
    m_models.Truncate(0);
    for (CRefObject* object : m_kept)
        object->Release();
    m_kept.Truncate(0);
    for (TArray<DdiMatConst>& block : m_consts)
        block.Truncate(0);
    m_constBlock = 0;
    return result;
}
