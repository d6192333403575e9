/*
 * Keeps counters of what frames cost and hands graph samples to the command queue. Amounts gather
 * in s_frame; GrPerfEndFrame folds them into the running second and into the sum since the start,
 * then empties them, so it has to run once at the end of a frame. The graph functions copy their
 * texts into the graph object and send each sample as a queue record that names the graph by its
 * id.
 */
#include "Graphics/GrPerf.h"

#include "Base/ExeTime.h"
#include "Graphics/DeviceInternal.h"
#include "Graphics/PerfInternal.h"

namespace {

struct Sums {
    u32 value[GR_COUNTERS] = {};
};
Sums s_frame, s_lastFrame, s_second, s_lastSecond, s_start;
u32 s_secondBegan;

std::vector<const char16_t*> CopyTexts(std::span<const char16_t* const> texts, std::vector<std::u16string>* copies) {
    // All copies are in place before a pointer is taken: growing the vector afterwards could move
    // short strings and leave the pointers dangling.
    copies->assign(texts.begin(), texts.end());
    std::vector<const char16_t*> pointers;
    for (const std::u16string& copy : *copies)
        pointers.push_back(copy.c_str());
    return pointers;
}

}  // namespace

u32 GrPerfGetCounter(u32 counter, u32 period) {
    ASSERT(counter < GR_COUNTERS);
    ASSERT(period < GR_PERIODS);
    switch (period) {
        case GR_PERIOD_CURRENT_FRAME:
            return s_frame.value[counter];
        case GR_PERIOD_LAST_FRAME:
            return s_lastFrame.value[counter];
        case GR_PERIOD_FRAME_MEAN:
            // The divisor is at least 1 because no frames are on record until the first second
            // closes. 250 draws in 60 frames give 4.
            return s_lastSecond.value[counter] / std::max(s_lastSecond.value[GR_COUNTER_FRAMES], 1u);
        case GR_PERIOD_SECOND:
            return s_lastSecond.value[counter];
        default:
            // s_start lacks the running frame until GrPerfEndFrame, so that is added here.
            return s_start.value[counter] + s_frame.value[counter];
    }
}

void GrPerfAddCounter(u32 counter, u32 amount) {
    ASSERT(counter < GR_COUNTERS);
    s_frame.value[counter] += amount;
}

void GrPerfEndFrame() {
    ++s_frame.value[GR_COUNTER_FRAMES];
    for (u32 i = 0; i < GR_COUNTERS; ++i) {
        s_second.value[i] += s_frame.value[i];
        s_start.value[i] += s_frame.value[i];
    }
    s_lastFrame = std::exchange(s_frame, {});
    const u32 now = ExeTimeGetMs();
    // The unsigned difference survives a wrap of the clock. The interval closes with the first
    // frame that ends after 1000 ms, and its sums are not scaled down to a second.
    if (now - s_secondBegan < 1000) return;
    s_secondBegan = now;
    s_lastSecond = std::exchange(s_second, {});
}

HGrPerfGraph GrPerfGraphCreate(const char16_t* title, std::span<const char16_t* const> seriesName,
                               std::span<const GrColor> seriesColor, const Coord2f& range,
                               std::span<const char16_t* const> toggleNames) {
    const std::size_t seriesCount = seriesName.size(), toggleCount = toggleNames.size();
    ASSERT(title);
    ASSERT(seriesCount);
    ASSERT(seriesColor.size() == seriesCount);
    ASSERT(toggleCount <= 32);
    CGrPerfGraph* graph = new CGrPerfGraph;
    graph->m_title = title;
    graph->m_seriesTexts = CopyTexts(seriesName, &graph->m_seriesNames);
    graph->m_seriesColors.assign(seriesColor.begin(), seriesColor.end());
    graph->m_range = range;
    graph->m_toggleTexts = CopyTexts(toggleNames, &graph->m_toggleNames);
    return HandleCreate<HGrPerfGraph>(graph, "HGrPerfGraph", GR_KEY_PERF_GRAPH);
}

void GrPerfGraphAddSample(HGrPerfGraph graph, std::span<const f32> values) {
    CGrPerfGraph* ptr = GrIdFromHandle<CGrPerfGraph>(graph, GR_KEY_PERF_GRAPH, DDI_ID_PERF_GRAPH);
    const std::size_t seriesCount = ptr->m_seriesColors.size();
    ASSERT(values.size() == seriesCount);
    CGrQueue& queue = GrDeviceFromHandle({})->Queue();
    queue.Keep(ptr);
    // The record already has room for the first sample, so three series need two more floats.
    auto* record = queue.Add<DdiCmdPerfGraph>(static_cast<u32>((seriesCount - 1) * sizeof(f32)));
    record->graph = ptr->GetId();
    std::copy(values.begin(), values.end(), &record->firstSample);
}
