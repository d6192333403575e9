#pragma once
#include <cmath>

#include "Base/Types.h"

// Turns what the mouse wheel tells, which may be parts of a notch, into whole steps.
class CtlEditStepAccumulator {
public:
    static constexpr u32 RESET_ON_TURN = 0x1;  // forget the rest when the direction changes

    CtlEditStepAccumulator(f32 step, u32 flags) : m_step(std::fabs(step)), m_flags(flags) {}

    f32 Add(f32 delta) {  // answers a multiple of the step
        if (!std::isfinite(delta)) return 0;
        if (m_flags & RESET_ON_TURN && delta * m_value < 0) m_value = 0;
        m_value += delta;
        const f32 result = std::trunc(m_value / m_step) * m_step;
        m_value -= result;
        return result;
    }

private:
    f32 m_value = 0;
    f32 m_step;
    u32 m_flags;
};
