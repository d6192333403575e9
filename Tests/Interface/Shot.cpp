#include "Interface/Shot.h"

#include <algorithm>
#include <cmath>

#include "Base/Time.h"
#include "GameView/GmView.h"
#include "Graphics/GrDevice.h"
#include "Graphics/Picture.h"
#include "Interface/UiRun.h"
#include "Screens/UiGameInternal.h"
#include "View/AvApi.h"
#include "Windows/Hud/GmStartMenu.h"
#include "Windows/Item/GmDoll.h"
#include "Windows/Party/PtWindows.h"

namespace {

struct {
    const char* name;  // null: none is taken
    FrameId panelId, groundId;
    u32 frames;
} s_shot;

u32 GroundProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_RENDER_3D) GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, 0xFF30506A);
    return FrameDefProc(hdr, msg, out);
}

// The area, in parts of the screen, grows over the frame.
void Cover(FrameId id, Rect4f* area) {
    Coord2f corner;
    Size2f size;
    FrameGetGeometry(id, &corner, &size);
    corner = FrameMapPoint(FrameGetParent(id), corner, FRAME_ROOT);
    const Coord2f from = FrameScreenFraction(corner);
    const Coord2f to = FrameScreenFraction(corner + Coord2f{size.width, size.height});
    *area = {std::clamp(from.x, 0.0f, area->left), std::clamp(from.y, 0.0f, area->bottom),
             std::clamp(to.x, area->right, 1.0f), std::clamp(to.y, area->top, 1.0f)};
}

void CoverWindows(FrameId parentId, Rect4f* area) {
    for (FrameId id = FrameGetRelative(parentId, FRAME_REL_CHILD_FIRST); id;
         id = FrameGetRelative(parentId, FRAME_REL_CHILD_NEXT, id)) {
        if (!FrameIsShown(id)) continue;
        if (FrameHasClass(id, GmDollProc)) FrameEnableRender3d(id, false);  // it breathes
        const bool isHud = FrameHasClass(id, PtFrameProc) || FrameHasClass(id, GmStartMenuButtonProc);
        if (FrameTestStyles(id, FRAME_STYLE_POPUP | FRAME_STYLE_OVERLAY) && !isHud) Cover(id, area);
        CoverWindows(id, area);
    }
}

}  // namespace

void ShotSetDate() {
    constexpr u32 NOON = 2'524'651'200;  // of the first day of 2050: clocks only go forward
    constexpr u64 UNITS_A_MS = 10'000, MOST = 1u << 31;
    for (u64 ms = (TimeSecondsToFileTime(NOON) - TimeGetFileTime()) / UNITS_A_MS; ms;) {
        const u64 step = std::min(ms, MOST);
        TimeAdvanceContextClock(static_cast<u32>(step));
        ms -= step;
    }
}

void ShotStart(const char* name, i32 panel) {
    constexpr i32 CODE = -2, LAYER_UNDER_PANELS = -6, LAYER_OVER_PANELS = 99;
#ifdef __SANITIZE_ADDRESS__
    return;  // such a program is too slow to show the same moment
#endif
    if (!PictureIsKept("Interface", name) && !PicturesAreNew()) return;
    s_shot = {name, 0, 0, 0};
    const FrameId view = UiGameGetScreen(GAME_CHILD_VIEW);
    if (!view) return;  // other screens are taken whole
    AvHideLabels();
    if (const FrameId fading = FrameGetChild(view, CONTROL_ERROR_TEXT)) FrameShow(fading, false);
    s_shot.panelId = FrameGetChild(view, panel);
    s_shot.groundId = FrameCreate(view, FRAME_STYLE_FILL | FRAME_STYLE_NORMALIZED_INPUT, CODE, GroundProc);
    FrameSetLayer(s_shot.groundId, s_shot.panelId ? LAYER_UNDER_PANELS : LAYER_OVER_PANELS);
}

void ShotOnFrame() {
    constexpr u32 PATIENCE = 300, SETTLED = 30;
    if (!s_shot.name) return;
    Rect4f area{1, 1, 0, 0};
    if (s_shot.panelId)
        Cover(s_shot.panelId, &area);
    else
        CoverWindows(FrameGetParent(s_stageId), &area);
    if (++s_shot.frames < SETTLED && PicturesAreNew()) return;
    const Coord2u dims{GrDeviceGetMetric({}, GR_METRIC_WIDTH), GrDeviceGetMetric({}, GR_METRIC_HEIGHT)};
    const auto toPixel = [](f32 part, u32 pixels) {
        return static_cast<u32>(std::lround(part * static_cast<f32>(pixels)));
    };
    const PicturePart part{toPixel(area.left, dims.x), toPixel(1 - area.top, dims.y), toPixel(area.right, dims.x),
                           toPixel(1 - area.bottom, dims.y)};
    const bool isLast = s_shot.frames == PATIENCE;
    if (!PictureStillLooksLike("Interface", s_shot.name, dims, isLast, part) && !isLast) return;
    if (s_shot.groundId) {
        FrameDestroy(s_shot.groundId);
        AvShowLabels();
    }
    s_shot = {};
}

bool ShotIsDone() {
    return !s_shot.name;
}
