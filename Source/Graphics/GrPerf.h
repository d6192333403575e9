#pragma once
#include <span>

#include "Graphics/GrTypes.h"

// Counters of what a frame costs, and graphs that the performance overlay draws.

enum EGrCounter : u32 {
    GR_COUNTER_DRAW_CALLS = 2,
    GR_COUNTER_FRAMES = 4,
    GR_COUNTER_MATERIALS = 6,
    GR_COUNTER_MATERIAL_PASSES = 7,
    GR_COUNTER_PARTICLES = 9,
    GR_COUNTER_TRIANGLES = 12,
    GR_COUNTER_VERTICES_HARDWARE_TRANSFORM = 14,
    GR_COUNTER_VERTICES_SOFTWARE_TRANSFORM = 15,
    GR_COUNTER_VIDMEM_RESOURCES = 16,
    GR_COUNTER_VIDMEM_TOTAL = 17,
    GR_COUNTERS = 18,
};

enum EGrPeriod : u32 {
    GR_PERIOD_CURRENT_FRAME = 0,
    GR_PERIOD_LAST_FRAME = 1,
    GR_PERIOD_FRAME_MEAN = 2,  // over the last second
    GR_PERIOD_SECOND = 3,      // sum over the last second: of the frames, the frame rate
    GR_PERIOD_START = 4,       // sum since the program started
    GR_PERIODS = 5,
};

u32 GrPerfGetCounter(u32 counter, u32 period);
void GrPerfAddCounter(u32 counter, u32 amount);

HGrPerfGraph GrPerfGraphCreate(const char16_t* title, std::span<const char16_t* const> seriesNames,
                               std::span<const GrColor> seriesColors, const Coord2f& range,
                               std::span<const char16_t* const> toggleNames);
void GrPerfGraphAddSample(HGrPerfGraph graph, std::span<const f32> values);  // one for each series
