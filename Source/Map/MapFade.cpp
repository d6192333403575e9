/*
 * Lowers and raises an opacity by one timer: it falls once m_delay reaches 0 and rises once that
 * is back at 0.5.
 */
#include "Map/MapFade.h"

#include <algorithm>

void CMapFade::Update(f32 seconds, bool isInTheWay) {
    constexpr f32 LEAST = 0.2f, FADE_OUT = 2, FADE_IN = 4;  // per second
    constexpr f32 DELAY_BACK = 0.5f;
    if (isInTheWay) {
        if (m_delay == 0)
            m_opacity = std::max(m_opacity - FADE_OUT * seconds, std::min(m_opacity, LEAST));
        else
            m_delay = std::max(m_delay - seconds, 0.0f);
    } else if (m_delay < DELAY_BACK) {
        m_delay = std::min(m_delay + seconds, DELAY_BACK);
    } else {
        m_opacity = std::min(m_opacity + FADE_IN * seconds, 1.0f);
        // Only full opacity restores the whole patience.
        if (m_opacity == 1) m_delay = PATIENCE;
    }
}
