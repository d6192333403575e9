/*
 * Shows the current map in a window that can be panned and zoomed, or as a popup fixed on the
 * map's centre at zoom 1. CMapWindowView holds extent, centre and size and converts between
 * screen, map and game points; CMapWindow passes frame events to it and to a list of layers that
 * draw the contents. In each prepare step the view follows its focus first, then the layers
 * update, then the player's marker is placed. Mouse presses go to the layers, and one that none of
 * them takes starts a drag.
 */
#include "Windows/WorldMap/GmMapWindow.h"

#include <ranges>

#include "Event/OsInput.h"
#include "Frame/FrContent.h"
#include "Game/Char/CharCliMap.h"
#include "Game/Char/CharCliMove.h"
#include "Game/Mission/MsCli.h"
#include "Map/MapApi.h"
#include "Text/ConstFile.h"
#include "Text/ConstKey.h"
#include "Text/TextApi.h"
#include "Ui/Core/UiCtl.h"
#include "View/AvApi.h"
#include "Windows/Core/GmCam.h"
#include "Windows/Core/GmContext.h"
#include "Windows/WorldMap/GmMapLayers.h"
#include "Windows/WorldMap/GmMapModels.h"

// ---- The view ----

CMapWindowView::CMapWindowView(FrameId frameId, bool isPopup) : frameId(frameId), isPopup(isPopup) {
    if (MapUsesOwnImage()) {
        constexpr f32 FIRST_ZOOM = 2.5f;
        const Rect4f game = MapGetRect();
        mapRect = bounds = {{}, {std::floor(game.Width() / MAP_UNIT), std::floor(game.Height() / MAP_UNIT)}};
        SetZoom(FIRST_ZOOM);
    } else {
        mapRect = GmMapGetCurrentMapRect();
        bounds = MapArea::Of(ConstWorldGetData(MissionCliGetMapWorld()).rect);
        // A map may lie outside its world's rectangle; the view is then confined to the map
        // itself.
        if (!bounds.Overlaps(mapRect)) bounds = mapRect;
    }
    m_focus = mapRect.Centre();
}

f32 CMapWindowView::GetZoom() const {
    // The zoom lives in the shared context, so it outlasts this window; a popup neither reads nor
    // changes it.
    return isPopup ? 1 : GmContextGet().mapZoom;
}

void CMapWindowView::SetZoom(f32 zoom) {
    constexpr f32 MIN_ZOOM = 1, MAX_ZOOM = 3.5f;
    if (!isPopup) GmContextGet().mapZoom = std::clamp(zoom, MIN_ZOOM, MAX_ZOOM);
    SetCentre(m_centre.target, true);
}

void CMapWindowView::SetSize(Size2f size) {
    m_size = {size.width, size.height};
    SetCentre(m_centre.target, true);
}

void CMapWindowView::SetCentre(Coord2f point, bool isImmediate) {
    // The extent shown is the size divided by the zoom: 600 pixels at zoom 2 show 300 map units. A
    // popup ignores the point and stays on the map's centre.
    m_centre.target = bounds.ClampCentre(isPopup ? mapRect.Centre() : point, m_size * (1 / GetZoom()));
    if (isImmediate || isPopup) m_centre.value = m_centre.target;
}

MapArea CMapWindowView::AdjustToScreen() const {
    MapArea visible = GetVisible();
    if (!isPopup) return visible;
    const Rect4f shown = FrameGetBounds(frameId);
    // What the screen's edge cuts off the popup. Of a width of 300 with 260 shown, 40 are taken
    // from the left if the shown part begins at the screen's left edge, else from the right. At
    // zoom 1 pixels and map units are the same.
    const Coord2f cut{std::max(m_size.x - shown.Width(), 0.0f), std::max(m_size.y - shown.Height(), 0.0f)};
    shown.left < 1 ? visible.min.x += cut.x : visible.max.x -= cut.x;
    shown.bottom < 1 ? visible.max.y -= cut.y : visible.min.y += cut.y;
    return visible;
}

Coord2f CMapWindowView::ScreenToMap(Coord2f point) const {
    // Input points run from -1 to 1 about the window's centre, with y upwards. In a window 400
    // wide at zoom 2, x = 1 lies 400 * 0.25 = 100 map units right of the centre.
    return m_centre.value + Coord2f{point.x * m_size.x, -point.y * m_size.y} * (0.5f / GetZoom());
}

Coord2f CMapWindowView::GetFocusPoint() {
    // An agent in view goes before a view marker. If neither gives a point, the last one stays,
    // which at first is the map's centre.
    if (const u32 agentId = AvGetViewAgent(); agentId && AvValidate(agentId))
        m_focus = GmMapGetAgentPoint(mapRect, agentId);
    else if (MapMarker marker; AvGetViewMarker() && CharCliMarkerGet(AvGetViewMarker(), &marker))
        m_focus = GameToMap({marker.x, marker.y});
    return m_focus;
}

// ---- The window ----

namespace {

constexpr f32 ZOOM_STEP = 0.5f;  // of a key, and of a notch of the wheel

class CMapWindow : public CUiCtl {
public:
    static constexpr u32 STYLES = FRAME_STYLE_NORMALIZED_INPUT;

    bool OnMessage(u32 msgId, FrameParam msg, void* out) override;

private:
    void OnFrameCreate(FrameParam) override;
    void OnFrameDragOver(const FrameMsgDrag& drag) override;
    void OnFrameDraw(const FrameMsgDraw& draw) override;
    void OnFrameDrop(const FrameMsgDrag& drag) override;
    void OnFrameKeyDown(const FrameMsgKey& key) override;
    void OnFrameLayout(const FrameMsgLayout& layout) override { m_view->SetSize(layout.size); }
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override;
    void OnFrameMouseMove(const FrameMsgMouse& mouse) override;
    void OnFrameMouseUp(const FrameMsgMouse&) override;
    void OnFrameMouseWheel(const FrameMsgMouse& mouse) override;
    void OnFramePrepare(f32 seconds) override;
    void OnFrameRender3d(const FrameMsgRender3d&) override;
    void OnFrameScroll(const FrameMsgMouse& mouse) override;

    void SetAnchor(const Coord2f& anchor) { m_anchor = anchor; }
    MapArea GetVisible() const { return m_view->GetVisible(); }
    void SetTitle() const;
    void BuildPlayerMarker();
    void UpdatePlayerMarker();
    void Follow(f32 seconds);
    void ZoomBy(f32 change);
    Coord2f ScreenToGame(Coord2f point) const { return m_view->MapToGame(m_view->ScreenToMap(point)); }
    bool IsOnMap(Coord2f point) const;

    // Created in OnFrameCreate, when frame and style are known. The layers are made from it, and
    // as it is declared before them it is destroyed after them.
    std::optional<CMapWindowView> m_view;
    std::vector<std::unique_ptr<CMapLayer>> m_layers;
    MapModel m_playerMarker;
    std::optional<Coord2f> m_dragPointer;  // where it was at the last step of a drag
    Coord2f m_lastFocus;
    f32 m_followHoldOff = 0;  // seconds
    Coord2f m_anchor;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<MAP_WINDOW_MSG_SET_ANCHOR, &CMapWindow::SetAnchor>(),
                                             UiOn<MAP_WINDOW_MSG_GET_VISIBLE, &CMapWindow::GetVisible>(),
                                             UiOn<FRAME_MSG_PREPARE, &CMapWindow::OnFramePrepare>()};
};

void CMapWindow::OnFrameCreate(FrameParam) {
    constexpr FrameGamepadKey GAMEPAD_KEYS[] = {{OS_PAD_LEFT_SHOULDER, CONST_KEY_GAMEPAD_ZOOM_OUT},
                                                {OS_PAD_RIGHT_SHOULDER, CONST_KEY_GAMEPAD_ZOOM_IN}};
    m_view.emplace(m_frameId, FrameTestStyles(m_frameId, MAP_WINDOW_STYLE_POPUP));
    m_layers = MapCreateLayers(*m_view);
    FrameSetMouseFlags(m_frameId, FRAME_MOUSE_RIGHT | FRAME_MOUSE_WHEEL | FRAME_MOUSE_SCROLL | FRAME_MOUSE_DROP, 0);
    FrameSetGamepadFlags(m_frameId, FRAME_GAMEPAD_NAVIGABLE, 0);
    GamepadSetFrameBindings(m_frameId, GAMEPAD_KEYS);
    for (const FrameGamepadKey& binding : GAMEPAD_KEYS)
        FrameRegisterKey(m_frameId, binding.key, 0);
    SetTitle();
    BuildPlayerMarker();
    m_view->SetCentre(m_view->GetFocusPoint(), true);
}

void CMapWindow::SetTitle() const {
    constexpr u32 TEXT_LOCAL_MAP = 699, TEXT_TITLE_AND_NAME = 55784;
    const u32 name = ConstMissionGetData(MissionCliGetMapId()).name;
    const char16_t* const title = TextEncodeId(TEXT_LOCAL_MAP);
    FrameSetTitle(m_frameId, name == TEXT_NONE
                                 ? title
                                 : TextEncodeIdArgs(TEXT_TITLE_AND_NAME,
                                                    {{TEXT_CODED1, title}, {TEXT_CODED2, TextEncodeId(name)}}));
}

void CMapWindow::BuildPlayerMarker() {
    constexpr u32 FILE_PLAYER = 158487;
    // The picture turns about the origin, which lies 11.5 units above the lower edge of a 32 unit
    // square rather than in its middle.
    constexpr Rect4f AROUND_PIVOT{-16, -11.5f, 16, 20.5f};
    constexpr Coord2f HALF_TEXEL{1.0f / 64, 1.0f / 64};
    const MapMaterial material = UiCreateMaterial(UiLoadTexture(MissionCliIsObserver() ? MAP_FILE_ARROW : FILE_PLAYER),
                                                  {GR_TEXOP_BLEND, MAP_TEX_FADING | UI_TEX_CLAMP});
    m_playerMarker = MapBuildQuadModel(AROUND_PIVOT, material, Coord2f{1, 1} - HALF_TEXEL, HALF_TEXEL);
}

void CMapWindow::UpdatePlayerMarker() {
    const bool isObserver = MissionCliIsObserver();
    Coord2f point = m_view->GetFocusPoint();
    if (isObserver) {
        Coord3f eye, target;
        f32 fieldOfView;
        GmCamGetView(&eye, &target, &fieldOfView);
        point = m_view->GameToMap({eye.x, eye.y});
    }
    const Coord2f heading = GmMapGetHeading(isObserver);
    // Dividing by the zoom keeps the marker's size on the screen. A heading of (0, 1) gives angle
    // 0, and (1, 0) gives -pi/2, a quarter turn clockwise.
    UiPlaceModel(m_playerMarker, MapFlip(point), 1 / m_view->GetZoom(), std::atan2(-heading.x, heading.y));
    GrModelSetColor(m_playerMarker, MapWhite(FrameGetShownOpacity(m_frameId)));
}

// A player is followed as soon as he moves; what is observed, only when it comes near the edge.
void CMapWindow::Follow(f32 seconds) {
    constexpr f32 STANDSTILL = 0.02f, PLAYER_HOLD_OFF = 1, OBSERVER_HOLD_OFF = 6, EDGE_SHARE = 0.125f;
    const Coord2f focus = m_view->GetFocusPoint();
    // The last focus is replaced in each call, also during a drag, so movement is measured from
    // one step to the next.
    const bool hasMoved = UiLength(focus - std::exchange(m_lastFocus, focus)) > STANDSTILL;
    const bool isObserver = MissionCliIsObserver();
    m_followHoldOff = std::max(m_followHoldOff - seconds, 0.0f);
    m_view->Update(seconds);
    // Dragging stops the following. Each step of it renews the hold-off: 6 seconds for an
    // observer, 1 for a player who moves meanwhile.
    if (m_dragPointer) {
        if (isObserver || hasMoved) m_followHoldOff = isObserver ? OBSERVER_HOLD_OFF : PLAYER_HOLD_OFF;
        return;
    }
    const MapArea visible = m_view->GetVisible();
    // In a view of 400 by 240 units the margin is 30, an eighth of the shorter side.
    const f32 edge = std::min(visible.Size().x, visible.Size().y) * EDGE_SHARE;
    const bool follows = isObserver ? !visible.Grown({-edge, -edge}).Contains(focus) : hasMoved;
    if (follows && m_followHoldOff == 0) m_view->SetCentre(focus, false);
}

void CMapWindow::OnFramePrepare(f32 seconds) {
    Follow(seconds);
    for (const auto& layer : m_layers)
        layer->Update(seconds);
    UpdatePlayerMarker();
}

void CMapWindow::OnFrameRender3d(const FrameMsgRender3d&) {
    const MapArea visible = m_view->AdjustToScreen();
    if (visible.IsEmpty()) return;
    MapSetCamera(visible);
    // Every layer's back is drawn before the first front, so a back does not cover another layer's
    // front.
    for (const auto& layer : m_layers)
        layer->RenderBack();
    for (const auto& layer : m_layers)
        layer->RenderFront();
    if (!m_view->mapRect.IsEmpty()) MapRender(m_playerMarker);
}

void CMapWindow::OnFrameDraw(const FrameMsgDraw& draw) {
    if (m_view->isPopup) MapAddCallout(m_frameId, draw, m_anchor, FRAME_BACKGROUND_LAYER);
}

// ---- Input ----

void CMapWindow::ZoomBy(f32 change) {
    m_view->SetZoom(m_view->GetZoom() + change);
    for (const auto& layer : m_layers)
        layer->OnZoomChanged();
}

void CMapWindow::OnFrameKeyDown(const FrameMsgKey& key) {
    if (key.key == CONST_KEY_GAMEPAD_ZOOM_IN) ZoomBy(ZOOM_STEP);
    if (key.key == CONST_KEY_GAMEPAD_ZOOM_OUT) ZoomBy(-ZOOM_STEP);
}

void CMapWindow::OnFrameMouseWheel(const FrameMsgMouse& mouse) {
    constexpr f32 NOTCH = 120;
    // One notch changes the zoom by 0.5. With Ctrl the wheel pans instead; the minus makes a
    // forward roll move the view up, as map y grows downwards.
    if (mouse.modifiers & FRAME_MODIFIER_CTRL)
        m_view->PanBy({0, -mouse.amount});
    else
        ZoomBy(mouse.amount / NOTCH * ZOOM_STEP);
}

void CMapWindow::OnFrameScroll(const FrameMsgMouse& mouse) {
    if (mouse.modifiers & FRAME_MODIFIER_CTRL) m_view->PanBy({mouse.amount, 0});
}

void CMapWindow::OnFrameMouseDown(const FrameMsgMouse& mouse) {
    constexpr u32 TELEPORT = FRAME_MODIFIER_CTRL | FRAME_MODIFIER_SHIFT;
    // Tested before the layers are asked, so that none of them can take the press; both keys have
    // to be down.
    if (MissionCliIsPrivileged() && (mouse.modifiers & TELEPORT) == TELEPORT) {
        const auto [x, y] = ScreenToGame(mouse.point);
        return CharCliRequestTeleport({x, y});
    }
    // Layers drawn later lie on top, so they are asked first.
    for (const auto& layer : m_layers | std::views::reverse)
        if (layer->OnMouseDown(mouse)) return;
    m_dragPointer = mouse.point;
    FrameSetCursor(m_frameId, ConstFileName(MAP_FILE_CURSOR_DRAG), MAP_CURSOR_DRAG_HOT_SPOT);
}

void CMapWindow::OnFrameMouseMove(const FrameMsgMouse& mouse) {
    constexpr f32 ZOOM_PER_DRAG = 0.25f;
    if (!m_dragPointer) {
        for (const auto& layer : m_layers)
            layer->OnMouseMove(mouse);
        return;
    }
    const Coord2f last = std::exchange(*m_dragPointer, mouse.point);
    // Old point minus new keeps the same spot of the map under the pointer: in a window 400 wide
    // at zoom 2, going from x = 0 to 0.5 pans by -50.
    if (mouse.buttonState & FRAME_MOUSE_LEFT)
        m_view->PanBy(m_view->ScreenToMap(last) - m_view->ScreenToMap(mouse.point));
    // A drag over the window's whole height is 2 units and changes the zoom by 0.5.
    if (mouse.buttonState & (FRAME_MOUSE_MIDDLE | FRAME_MOUSE_RIGHT)) ZoomBy((mouse.point.y - last.y) * ZOOM_PER_DRAG);
}

void CMapWindow::OnFrameMouseUp(const FrameMsgMouse&) {
    if (std::exchange(m_dragPointer, std::nullopt)) FrameClearCursor(m_frameId);
}

bool CMapWindow::IsOnMap(Coord2f point) const {
    const Rect4f game = MapGetRect();
    // The test is made in game coordinates, where bottom is the smaller y.
    return MapArea{{game.left, game.bottom}, {game.right, game.top}}.Contains(ScreenToGame(point));
}

void CMapWindow::OnFrameDragOver(const FrameMsgDrag& drag) {
    constexpr u32 DRAG_TYPE_FLAG = 0;
    if (drag.dragType == DRAG_TYPE_FLAG) *drag.accept.As<i32>() = IsOnMap(drag.point);
}

void CMapWindow::OnFrameDrop(const FrameMsgDrag& drag) {
    if (!IsOnMap(drag.point)) return;
    const Coord2f gamePoint = ScreenToGame(drag.point);
    // The receiver gets the address of a local, so it has to read the point during the call.
    FrameNotify(m_frameId, MAP_WINDOW_NOTIFY_CLICK, &gamePoint);
}

bool CMapWindow::OnMessage(u32 msgId, FrameParam msg, void*) {  // to which the layers have subscribed
    constexpr u32 FIRST_UI_MSG = 0x10000000;
    // Messages with lower numbers do not reach the layers. The answer is false in either case,
    // whether or not a layer made use of the message.
    if (msgId < FIRST_UI_MSG) return false;
    for (const auto& layer : m_layers)
        layer->OnUiMsg(msgId, msg);
    return false;
}

}  // namespace

u32 MapWindowProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CMapWindow>(hdr, msg, out);
}
