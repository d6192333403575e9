/*
 * Keeps the latest state of the mouse in g_gmView for the rest of the view.
 */
#include "Ui/Game/GmViewInternal.h"

// The mouse over the world.

void GmViewOnMouseMove(const FrameMsgMouse& mouse) {
    // Compares with the old point, so it has to come before the next line overwrites it.
    if (mouse.point != g_gmView.mouse) g_gmView.Set(GM_VIEW_FLAG_MOUSE_MOVED, true);
    g_gmView.mouse = mouse.point;
    g_gmView.Set(GM_VIEW_FLAG_MOUSE_INSIDE, mouse.inside);
    g_gmView.Set(GM_VIEW_FLAG_DRAG_USE, false);
}
