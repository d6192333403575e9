/*
 * Runs the steps of a frame and keeps what they share. GmViewOnUpdate advances the game,
 * GmViewOnRenderBegin moves the camera, GmViewRenderWorld collects the models into two lists, and
 * GmViewOnRender3d draws and empties them. The camera's position travels between them in g_gmView,
 * the lists and the clearing values in s_render. The agent under the mouse is looked up along the
 * way, once the agents have been collected. GmViewOpenRender must run before the first frame and
 * GmViewCloseRender drops all of this state.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "Base/Log.h"
#include "Base/Time.h"
#include "Event/Event.h"
#include "Game/Char/CharConstWire.h"
#include "Game/Cinematic/CinematicCli.h"
#include "Game/Mission/MsCli.h"
#include "GameView/GmProximity.h"
#include "GameView/GmViewInternal.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTransform.h"
#include "Graphics/PostProc.h"
#include "Map/MapApi.h"
#include "Net/NetCli.h"
#include "Net/NetGame.h"
#include "Settings/Param.h"
#include "Text/ConstFile.h"
#include "Ui/Core/UiApi.h"
#include "View/AvApi.h"
#include "Windows/AgentText/AtApi.h"
#include "Windows/Core/GmCam.h"
#include "Windows/Core/GmWalk.h"
#include "Windows/Friend/Person.h"

// A frame of the game, in the order of the engine's messages: the state moves on, the camera follows it, the models are
// collected, and they are drawn.

namespace {

constexpr Coord3f UP = {0, 0, -1};

struct Render {
    ModelList models, overlay;  // from their collection until they are drawn
    // Written by MapRender together with the colour, and read when the picture is drawn.
    bool mustClear = true;
    GrColor clearColor = 0xFF000000;
    u64 lastFrameTime = 0;
    u32 ticks = 0;
    // The cursor now set, or 0 for none, so that SetCursor touches the frame only on a change.
    u32 cursorFile = 0;
};
Render s_render;

// ---- The camera ----

void CheckFrustum(const Coord3f& eye, const Coord3f& target, f32 fov) {
    Coord3f corners[8];
    // The bits of i choose the corner: the first two the sides, the third the depth. For example,
    // i = 5 gives x = 1, y = -1 and the third argument set.
    for (u32 i = 0; i < arrsize(corners); ++i)
        corners[i] = GrTransformUnproject(i & 1 ? 1 : -1, i & 2 ? 1 : -1, i & 4);
    const auto isSound = [](const Coord3f& point) {
        constexpr f32 LIMIT = 1000000;
        // A comparison with NaN is false, so a corner that is not a number fails here just as one
        // that is too far away.
        return std::fabs(point.x) <= LIMIT && std::fabs(point.y) <= LIMIT && std::fabs(point.z) <= LIMIT;
    };
    if (std::ranges::all_of(corners, isSound)) return;

    LogMsg(LOG_ERROR, "Invalid frustum:");
    LogMsg(LOG_ERROR, "Fov = %f", fov);
    LogMsg(LOG_ERROR, "Position = %f, %f, %f", eye.x, eye.y, eye.z);
    LogMsg(LOG_ERROR, "Target = %f, %f, %f", target.x, target.y, target.z);
    LogMsg(LOG_ERROR, "Fov = %f", fov);
    for (u32 i = 0; i < arrsize(corners); ++i)
        LogMsg(LOG_ERROR, "Point %u: %f, %f, %f", i, corners[i].x, corners[i].y, corners[i].z);
    // The broken view matrix is not kept; the frame goes on with the identity.
    GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
}

// ---- The agent under the mouse ----

void SetCursor(FrameId view, u32 file) {
    if (file == std::exchange(s_render.cursorFile, file)) return;
    if (file)
        FrameSetCursor(view, ConstFileName(file), {0, 0});
    else
        FrameClearCursor(view);
}

u32 PickHovered(FrameId view) {
    const FrameId focusId = FrameGetMouseFocus();
    if (!focusId) {
        AvClearCursorHits();
        return 0;
    }
    // A window under the mouse hides the world behind it, except while something is dragged to be
    // used. In that case only gadgets can be picked.
    const bool isOverWindow = focusId != view && !g_gmView.Has(GM_VIEW_FLAG_DRAG_USE);
    if (isOverWindow || !g_gmView.Has(GM_VIEW_FLAG_MOUSE_INSIDE)) return 0;
    const u32 filter = g_gmView.Has(GM_VIEW_FLAG_DRAG_USE) ? u32{AV_FILTER_GADGETS} : GM_FILTER_PICK;
    return AvPick(GmViewWithoutSelf(filter), g_gmView.mouse);
}

void UpdateHover(FrameId view) {
    const u32 agentId = PickHovered(view);
    const bool isButtonDown = FrameIsMouseButtonDown(0) || FrameIsMouseButtonDown(1) || FrameIsMouseButtonDown(2);
    // A resting mouse, a held hover or a pressed button leaves the hover target as it was. The
    // cursor below still follows what was picked.
    if (g_gmView.Has(GM_VIEW_FLAG_MOUSE_MOVED) && !g_gmView.Has(GM_VIEW_FLAG_HOVER_HELD) && !isButtonDown)
        AvSetHoverTarget(agentId);

    constexpr u32 FILE_CURSOR_INTERACT = 9075, FILE_CURSOR_HOSTILE = 9077;
    const u32 type = AvGetType(agentId);
    const bool isHostile = type == AV_TYPE_CHAR && AvGetAllegiance(agentId) == CHAR_ALLEGIANCE_ENEMY;
    SetCursor(view, !type ? 0 : isHostile ? FILE_CURSOR_HOSTILE : FILE_CURSOR_INTERACT);
}

// A sleeping device has lost its servers without knowing it.
void SuspendAfterSleep() {
    // File time counts in units of 100 nanoseconds, so this is five seconds. A gap of six seconds
    // between two frames counts as sleep, one of four does not.
    constexpr u64 SLEEP = 5 * 10000000;  // file time
    const u64 now = TimeGetFileTime();
    if (GcPlatformIsSteamDeck() && now > s_render.lastFrameTime + SLEEP) GcSuspendConnections();
    s_render.lastFrameTime = now;
}

}  // namespace

void GmViewOpenRender() {
    // Without this the first frame would be measured from 0 and look like the end of a long sleep.
    s_render.lastFrameTime = TimeGetFileTime();
}

void GmViewCloseRender() {
    s_render = {};
    // Equal positions tell GmViewRenderWorld that there is no camera yet.
    g_gmView.eye = g_gmView.target = {};
}

void GmViewOnUpdate(FrameId view, const FrameMsgUpdate& update) {
    if (!MissionCliIsObserver()) GmWalkUpdate(update.elapsed);
    AvUpdate(update.elapsed);
    if (FrameGetChild(view, CONTROL_PROXIMITY)) ProximityUpdate(update.elapsed);
    // Counts down and stops at zero: 0.1 less a step of 0.3 leaves 0.
    g_gmView.idleClicks = std::max(g_gmView.idleClicks - update.elapsed, 0.0f);
    MissionCliTick(update.rawElapsed);
}

// By the window that opens when somebody greets a customer.
static Rect4f GetCovered(FrameId view) {
    // The first of the two that is shown counts; with neither, the rectangle is empty.
    for (const u32 dialog : {DLG_VENDOR, DLG_INV_ACCOUNT}) {
        const FrameId id = DialogGetFrame(view, dialog);
        if (!id || !FrameIsShown(id)) continue;
        Coord2f at;
        Size2f size;
        FrameGetGeometry(id, &at, &size);
        return {at.x, at.y, at.x + size.width, at.y + size.height};
    }
    return {};
}

void GmViewOnRenderBegin(FrameId view, const FrameMsgRenderBegin& msg) {
    SuspendAfterSleep();
    UiUpdateServices(msg.elapsed);
    PersonUpdate(msg.elapsed);
    // Camera, agents and agent texts are brought up to date only if GmCamUpdate reports a view.
    if (GmCamUpdate(msg.elapsed, &g_gmView.eye, &g_gmView.target, &g_gmView.fieldOfView)) {
        GmViewSetupCamera(view, g_gmView.eye, g_gmView.target, g_gmView.fieldOfView);
        AvSetCamera(g_gmView.eye, g_gmView.target);
        AgentTextUpdate(GetCovered(view));
    }
    if (msg.event) {
        msg.event->checksums[0] = RandU32();
        msg.event->checksums[1] = 0;
    }
}

void GmViewSetupCamera(FrameId view, const Coord3f& eye, const Coord3f& target, f32 fov) {
    GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
    GrTransformLookAt(GR_TRANSFORM_VIEW, eye, target, UP);
    ASSERT(fov != 0.0f);
    const bool fitsWidth = CinematicCliIsRunning() || ParamGetFlag(PARAM_OLDFOV);
    FrameSetProjection(view, fov, MAP_FAR_DISTANCE, fitsWidth ? GR_PERSPECTIVE_WIDTH : GR_PERSPECTIVE_HEIGHT);
    // The corners are computed back from the transforms, so both view and projection must be set
    // by now.
    CheckFrustum(eye, target, fov);
}

void GmViewRenderWorld(FrameId view, f32 seconds) {
    if (g_gmView.eye == g_gmView.target) return;  // the camera has had nothing to follow yet
    ModelList& models = s_render.models;
    models.Truncate(0);
    s_render.overlay.Truncate(0);

    ModelUpdate(seconds);
    Coord3f direction;
    MapUpdate(seconds, g_gmView.eye, g_gmView.target, UP, &direction);
    ModelSetView(g_gmView.eye, direction);

    constexpr u32 LIGHT_ZONE_WORLD = 0, LIGHT_ZONE_AGENTS = 1;
    // The agents are collected and lit in a zone of their own. The world's zone must be selected
    // again before the map is drawn.
    MapEnvSelectLightZone(LIGHT_ZONE_AGENTS);
    u32 firstAgent, agentCount;
    AvCollectRender(seconds, &models, &firstAgent, &agentCount);
    // This points into the storage of the list and holds only until the list grows. MapRender,
    // which is handed the list itself, therefore comes after its last use.
    const std::span<const HGrModel> agents = models.Span().subspan(firstAgent, agentCount);
    GrModelsSetCurrentLightZone(agents);
    MapEnvSelectLightZone(LIGHT_ZONE_WORLD);

    // Picking is done in frames 0, 4, 8 and so on. The count stands still during a cinematic,
    // which shows no cursor.
    constexpr u32 TICKS_A_PICK = 4;
    if (CinematicCliIsRunning())
        SetCursor(view, 0);
    else if (s_render.ticks++ % TICKS_A_PICK == 0)
        UpdateHover(view);

    MapRenderReflection(seconds, g_gmView.Has(GM_VIEW_FLAG_REFLECT_AGENTS) ? agents : agents.first(0));
    MapRender(seconds, &models, &s_render.overlay, &s_render.mustClear, &s_render.clearColor);
    GrDeviceFlush({});
}

void GmViewOnRender3d() {
    // An open world map hides the scene, so drawing it would be wasted, unless the map itself is
    // hidden.
    const bool isCovered = g_gmView.Has(GM_VIEW_FLAG_WORLD_MAP) && !g_gmView.hideMasks[CONTROL_WORLD_MAP];
    if (!isCovered && !g_gmView.Has(GM_VIEW_FLAG_AWAITS_CINEMATIC))
        PostProcRender(&s_render.models, &s_render.overlay, s_render.mustClear, s_render.clearColor);
    // Emptied even if nothing was drawn, so that no model is held beyond its frame.
    s_render.models.Truncate(0);
    s_render.overlay.Truncate(0);
}
