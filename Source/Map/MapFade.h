#pragma once
#include "Base/Types.h"

// Whatever hides the figure that the camera looks at fades after a moment, and comes back when it hides it no longer:
// plants, props and gadgets alike.

class CMapFade {
public:
    void Update(f32 seconds, bool isInTheWay);  // in each frame
    void SetOpacity(f32 opacity) { m_opacity = opacity; }
    f32 GetOpacity() const { return m_opacity; }

private:
    static constexpr f32 PATIENCE = 1.5f;  // seconds

    f32 m_opacity = 1, m_delay = PATIENCE;
};
