#include "Windows/WorldMap/GmMapWorld.h"

#include <algorithm>

#include "Event/OsInput.h"
#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlImg.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/FrContent.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliMove.h"
#include "Game/Guild/GuildCli.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Map/MapApi.h"
#include "Settings/Pref.h"
#include "Text/ConstFile.h"
#include "Text/ConstKey.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlTip.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiCtl.h"
#include "View/AvApi.h"
#include "Windows/Core/GmInputGuide.h"
#include "Windows/WorldMap/GmMapCtlLocationTag.h"
#include "Windows/WorldMap/GmMapInfo.h"
#include "Windows/WorldMap/GmMapView.h"
#include "Windows/WorldMap/GmMapWindow.h"

namespace {

enum EMode {
    MAP_WORLD_DRAGGING,
    MAP_WORLD_REGION,
    MAP_WORLD_OVERVIEW,
    MAP_WORLD_ZOOMING_IN,
    MAP_WORLD_ZOOMING_OUT,
};
enum ETimer : u32 { TIMER_CLOSE, TIMER_ZOOM_OUT };
enum ELayer : i32 { LAYER_PLACES, LAYER_PLAYER, LAYER_BUTTONS, LAYER_DIALOGS };

constexpr f32 MAX_WITHOUT_OVERVIEW = 2048;  // map units on a side
constexpr f32 ARROW_SIDE = 32;
constexpr f32 GAP_TO_PLACE = 28;  // of what opens beside it
constexpr u32 KEY_TELEPORT = 'T';

// While the map zooms its places fade out, change their look unseen, and fade in again. The shares are of the zoom's
// time.
constexpr f32 ZOOM_SECONDS = 0.4f;
constexpr f32 LARGE_FADE_SHARE = 0.2f, COMPACT_FADE_SHARE = 0.4f;

Coord2f s_lastPlayerPoint;

class CMapWorld : public CUiCtl {
public:
    static constexpr u32 STYLES = FRAME_STYLE_NORMALIZED_INPUT;

    bool OnMessage(u32 msgId, FrameParam msg, void* out) override;

private:
    void OnFrameCreate(FrameParam createParam) override;
    void OnFrameKeyDown(const FrameMsgKey& key) override;
    void Arrange(CUiRoom& room) override;
    void OnFrameLayout(const FrameMsgLayout& layout) override;
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = measure.maxSize; }
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override;
    void OnFrameMouseMove(const FrameMsgMouse& mouse) override;
    void OnFrameMouseUp(const FrameMsgMouse& mouse) override;
    void OnFrameMouseWheel(const FrameMsgMouse& mouse) override;
    void OnFrameNotify(const FrameMsgNotify& notify) override;
    void OnFrameRender3d(const FrameMsgRender3d&) override;
    void OnFrameScroll(const FrameMsgMouse& mouse) override { Scroll(mouse, {-mouse.amount, 0}); }
    void OnFrameTimer(const FrameMsgTimer& timer) override;
    void OnFrameUpdate(const FrameMsgUpdate& update) override;

    FrameId GetPlace(u32 mission) const { return Child(WORLD_MAP_CHILD_FIRST_PLACE + static_cast<i32>(mission)); }
    void DestroyChild(i32 code) const;
    void CreateButton(i32 code, u32 text, u32 styles = 0) const;
    void CreateArrow() const;
    void CreateTitle() const;

    bool IsLaidOut() const { return m_frameSize != Coord2f{}; }
    MapArea GetVisible() const;
    Coord2f PixelToMap(Coord2f pixel) const;
    Coord2f MapToPixel(Coord2f point) const;
    Coord2f GetPlayerPoint() const;
    void SetCentre(Coord2f centre) { m_centre.value = m_centre.target = m_bounds.ClampCentre(centre, m_frameSize); }
    void PanBy(Coord2f offset);
    void Scroll(const FrameMsgMouse& mouse, Coord2f offset);
    void Refresh();
    void SetActive(bool isActive) const;
    void ShowQuest(const UiMsgQuest& quest);
    void UpdateArrow();

    bool IsZoomedIn() const { return m_mode == MAP_WORLD_REGION || m_mode == MAP_WORLD_DRAGGING; }
    void SetMode(EMode mode);
    void BeginDrag();
    void ZoomIn(Coord2f pixel);
    void ZoomOut();
    void StepZoom(f32 seconds);

    bool IsOffered(u32 mission, bool hasPorts) const;
    void RefreshPlaces();
    void TellPlace(FrameId placeId) const;
    void TellPlaces() const;
    void FadePlaces(f32 to, f32 share) const;
    void OnPlaceNotify(u32 mission, u32 notifyId);
    void OpenInfo(u32 mission) const;
    void Travel(UiMsgDistrict destination) const;

    MapArea GetLocalMapArea() const;
    void ToggleLocalMap();
    void NoteLocalMap(bool isOpen) const;
    void PlaceLocalMap() const;

    u32 m_world = 0;
    std::vector<u32> m_missions;  // of the world, with a position
    MapArea m_bounds;
    MapArea m_mapRect;  // of the loaded map; all 0 while observing
    bool m_isZoomable = false;
    bool m_isOffWorld = false;  // the loaded map lies below the world's pictures
    std::optional<CMapView> m_view;

    EMode m_mode = MAP_WORLD_REGION;
    f32 m_zoom = 1;      // 0 shows the whole world, 1 a region
    f32 m_progress = 0;  // of zooming in or out
    bool m_arePlacesCompact = false;
    TSmoothDamp<Coord2f> m_centre{.smoothTime = 0.25f};  // of the region
    Coord2f m_frameSize;
    Coord2f m_press, m_lastPointer;  // pixels

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<WORLD_MAP_MSG_SHOW, &CMapWorld::SetActive>(),
                                             UiOn<WORLD_MAP_MSG_GET_VISIBLE, &CMapWorld::GetVisible>(),
                                             UiOn<FRAME_MSG_UPDATE, &CMapWorld::OnFrameUpdate>(),
                                             UiOn<UI_MSG_GUILD_JOINED, &CMapWorld::RefreshPlaces>(),
                                             UiOn<UI_MSG_GUILD_RESET, &CMapWorld::RefreshPlaces>(),
                                             UiOn<UI_MSG_GUILD_VALUE_CHANGED, &CMapWorld::RefreshPlaces>()};
};

// ---- Creation and layout ----

void CMapWorld::OnFrameCreate(FrameParam createParam) {
    constexpr u32 TEXT_CLOSE_MAP = 40, TEXT_LEAVE_HALL = 512, TEXT_LOCAL_MAP = 699;
    constexpr FrameGamepadKey GAMEPAD_KEYS[] = {{OS_PAD_RIGHT_SHOULDER, CONST_KEY_GAMEPAD_ZOOM_OUT}};
    m_world = createParam.Value();
    m_bounds = MapArea::Of(ConstWorldGetData(m_world).rect);
    m_isZoomable = std::max(m_bounds.Size().x, m_bounds.Size().y) > MAX_WITHOUT_OVERVIEW;
    for (u32 mission = 0; mission < MISSIONS; ++mission)
        if (ConstMissionGetData(mission).world == m_world && GmMapGetMissionPoint(mission) != Coord2f{})
            m_missions.push_back(mission);
    FrameSetCacheBit(m_frameId, false);

    m_view.emplace(m_world, MAP_VIEW_FLAG_CLOUDS);
    if (!MissionCliIsObserver()) {
        m_mapRect = GmMapGetCurrentMapRect();
        m_isOffWorld = m_bounds.max.y < m_mapRect.min.y;
        m_view->SetCurrentMapRect(m_mapRect);
        m_view->SetShowFootprints(GmMapShowFootprints(MissionCliGetMap(), MissionCliGetMapFlags()));
    }
    const Coord2f start = GetPlayerPoint();
    const bool knowsStart = start.x != 0 && start.y != 0;
    SetCentre(knowsStart ? start : m_bounds.Centre());
    m_arePlacesCompact = m_isZoomable && !knowsStart;
    m_zoom = m_arePlacesCompact ? 0 : 1;
    SetMode(m_arePlacesCompact ? MAP_WORLD_OVERVIEW : MAP_WORLD_REGION);
    if (const std::optional<UiMsgQuest> quest = GmMapGetActiveQuest()) ShowQuest(*quest);

    CreateArrow();
    CreateTitle();
    CreateButton(WORLD_MAP_CHILD_CLOSE, TEXT_CLOSE_MAP, CTL_BTN_STYLE_KEY_9);
    if (MissionCliGetMapCategory() == MISSION_CATEGORY_GUILD_HALL)
        CreateButton(WORLD_MAP_CHILD_LEAVE_HALL, TEXT_LEAVE_HALL);
    if (m_isZoomable) {
        FrameSetLayer(
            FrameCreate(m_frameId, 0, WORLD_MAP_CHILD_INPUT_GUIDE, GmInputGuideProc, INPUT_GUIDE_LAYOUT_WORLD_MAP),
            LAYER_DIALOGS);
        FrameRegisterKey(m_frameId, CONST_KEY_GAMEPAD_ZOOM_OUT, 0);
    }
    if (m_isOffWorld && ConstMissionGetData(MissionCliGetMapId()).marker != Coord2u{}) {
        FrameRegisterKey(m_frameId, CONST_KEY_MAP, FRAME_KEY_ANY_MODIFIERS);
        CreateButton(WORLD_MAP_CHILD_LOCAL_MAP_BUTTON, TEXT_LOCAL_MAP);
        if (PrefGetFlag(PREF_FLAG_LOCAL_MAP)) ToggleLocalMap();
    }
    if (MissionCliIsGameMaster())
        FrameRegisterKey(m_frameId, KEY_TELEPORT, FRAME_KEY_PRIORITY | FRAME_KEY_CTRL | FRAME_KEY_SHIFT);

    CMapView::Subscribe(m_frameId);
    FrameSetGamepadFlags(m_frameId, FRAME_GAMEPAD_NAVIGABLE, 0);
    GamepadSetFrameBindings(m_frameId, GAMEPAD_KEYS);
}

void CMapWorld::DestroyChild(i32 code) const {
    if (const FrameId id = Child(code)) FrameDestroy(id);
}

void CMapWorld::CreateButton(i32 code, u32 text, u32 styles) const {
    FrameSetLayer(FrameCreate(m_frameId, styles | CTL_BTN_STYLE_NO_BOX | FRAME_STYLE_PARENT_LAYOUT, code, UiCtlBtnProc,
                              TextEncodeId(text)),
                  LAYER_BUTTONS);
}

void CMapWorld::CreateArrow() const {
    constexpr UiLook LOOK{GR_TEXOP_BLEND, MAP_TEX_FADING | UI_TEX_CLAMP | GR_TEXFLAG_TRANSFORM};
    const FrameId id = FrameCreate(m_frameId, 0, WORLD_MAP_CHILD_ARROW, CtlImgProc);
    CtlImgSetImage(id, UiCreateMaterial(UiLoadTexture(MAP_FILE_ARROW), LOOK), {ARROW_SIDE, ARROW_SIDE}, {1, 1}, {});
    FrameSetLayer(id, LAYER_PLAYER);
    FrameShow(id, !m_mapRect.IsEmpty());
}

void CMapWorld::CreateTitle() const {
    constexpr u32 TEXT_YOU_ARE_IN = 688, TEXT_OBSERVING = 689, TEXT_INSTRUCTIONS = 698, TEXT_FOR_GAMEPADS = 62327;
    constexpr i32 TEXT_STYLE = 8;
    TArray<char16_t> title;
    if (MissionCliIsObserver())
        TextEncodeIdToBuffer(title, TEXT_OBSERVING);
    else
        TextEncodeIdArgsToBuffer(title, TEXT_YOU_ARE_IN,
                                 {{TEXT_CODED1, TextEncodeId(ConstMissionGetData(MissionCliGetMapId()).name)}});
    TextAppendIdToBuffer(title, TEXT_LINE_BREAK);
    TextAppendIdToBuffer(title, FrameIsGamepadActive() ? TEXT_FOR_GAMEPADS : TEXT_INSTRUCTIONS);
    const FrameId id = FrameCreate(m_frameId, CTLTEXT_STYLE_CENTER | FRAME_STYLE_PARENT_LAYOUT, WORLD_MAP_CHILD_TITLE,
                                   CtlTextProc, title.Data());
    FrameSubclass(id, UiCtlTipProc);
    FrameSetLayer(id, LAYER_BUTTONS);
    FrameSetTextStyle(id, TEXT_STYLE);
}

void CMapWorld::Arrange(CUiRoom& room) {
    constexpr f32 MARGIN = 4, GUIDE_MARGIN = 10;
    constexpr UiSize BUTTON{.minWidth = 120}, GUIDE{250, 300};
    CUiRoom left = room;
    left.Inset(GUIDE_MARGIN, FRAME_MARGIN_LEFT);
    left.Left(WORLD_MAP_CHILD_INPUT_GUIDE, GUIDE);

    room.Inset(MARGIN);
    room.TopMiddle(WORLD_MAP_CHILD_TITLE);
    room.BottomRight(WORLD_MAP_CHILD_CLOSE, BUTTON);
    room.BottomRight(WORLD_MAP_CHILD_LEAVE_HALL, BUTTON);
    room.BottomLeft(WORLD_MAP_CHILD_LOCAL_MAP_BUTTON, BUTTON);
}

void CMapWorld::OnFrameLayout(const FrameMsgLayout& layout) {
    const Coord2f size{layout.size.width, layout.size.height};
    if (size.x == 0 || size.y == 0) return;
    if (std::exchange(m_frameSize, size) != size) SetCentre(m_centre.target);
    Refresh();
    CUiCtl::OnFrameLayout(layout);
}

// ---- What is shown ----

MapArea CMapWorld::GetVisible() const {
    if (!IsLaidOut()) return {};
    const bool isWide = m_frameSize.y <= m_frameSize.x;
    const f32 wholeScale = isWide ? m_bounds.Size().y / m_frameSize.y : m_bounds.Size().x / m_frameSize.x;
    return MapArea::Around(m_centre.value * m_zoom + m_bounds.Centre() * (1 - m_zoom),
                           m_frameSize * std::lerp(wholeScale, 1.0f, m_zoom));
}

Coord2f CMapWorld::PixelToMap(Coord2f pixel) const {
    const MapArea visible = GetVisible();
    return Coord2f{visible.min.x, visible.max.y} + MapFlip(pixel) * (visible.Size().x / m_frameSize.x);
}

Coord2f CMapWorld::MapToPixel(Coord2f point) const {
    const MapArea visible = GetVisible();
    return MapFlip(point - Coord2f{visible.min.x, visible.max.y}) * (m_frameSize.x / visible.Size().x);
}

Coord2f CMapWorld::GetPlayerPoint() const {
    if (MissionCliIsObserver()) return {};
    if (m_isOffWorld) return GmMapGetMissionPoint(MissionCliGetMapId());
    if (const u32 agentId = CharCliAgentGetControlled(); agentId && AvValidate(agentId))
        s_lastPlayerPoint = GmMapGetAgentPoint(m_mapRect, agentId);
    return s_lastPlayerPoint;
}

// Brings the view and all that stands on the map to the visible area. Chunks are loaded for the region only.
void CMapWorld::Refresh() {
    if (!IsLaidOut()) return;
    const MapArea visible = GetVisible();
    if (IsZoomedIn() || m_mode == MAP_WORLD_ZOOMING_IN)
        m_view->SetVisibleArea(MapArea::Around(m_centre.value, m_frameSize));
    m_view->SetViewRect(visible);
    m_view->SetZoomBlend(m_zoom);
    m_view->SetMarkerScale(std::min(visible.Size().x / m_frameSize.x, 1.0f));
    RefreshPlaces();
    UpdateArrow();
    PlaceLocalMap();
}

void CMapWorld::UpdateArrow() {
    const Coord2f point = GetPlayerPoint();
    m_view->SetPlayerPosition(point);
    if (m_mapRect.IsEmpty() || !IsLaidOut()) return;
    const FrameId id = Child(WORLD_MAP_CHILD_ARROW);
    FrameSetRect(id, MapToPixel(point) - Coord2f{ARROW_SIDE, ARROW_SIDE} * 0.5f, {ARROW_SIDE, ARROW_SIDE});
    const auto [x, y] = GmMapGetHeading(false);
    const CtlImgTexTransform aboutMiddle{0, {y, x, 0, (1 - y - x) / 2}, {-x, y, 0, (1 - y + x) / 2}, {0, 0, 1, 0}};
    CtlImgSetTexTransforms(id, {&aboutMiddle, 1});
}

void CMapWorld::ShowQuest(const UiMsgQuest& quest) {
    const Coord2f onThisMap = GmMapGameToMapPoint(m_mapRect, {quest.marker.x, quest.marker.y});
    if (quest.mapId < MISSIONS && quest.mapId != MissionCliGetMapId())
        m_view->SetMarkers(quest.quest, onThisMap, GmMapGetMissionLabelPoint(m_mapRect, quest.mapId));
    else
        m_view->SetMarkers(quest.quest, MAP_NOWHERE, onThisMap);
    RefreshPlaces();
}

void CMapWorld::OnFrameUpdate(const FrameMsgUpdate& update) {
    const bool glides = m_centre.value != m_centre.target;
    if (glides) MathSmoothDamp2(m_centre, update.elapsed);
    if (m_mode == MAP_WORLD_ZOOMING_IN || m_mode == MAP_WORLD_ZOOMING_OUT)
        StepZoom(update.elapsed);
    else
        glides ? Refresh() : UpdateArrow();
    m_view->Tick(update.elapsed);
}

void CMapWorld::OnFrameRender3d(const FrameMsgRender3d&) {
    m_view->SetTransparency(FrameGetShownOpacity(m_frameId));
    m_view->Render();
    m_view->RenderMarker();
}

// ---- Zooming ----

void CMapWorld::SetMode(EMode mode) {
    constexpr u32 FILE_CURSOR_ZOOM_IN = 52793, FILE_CURSOR_ZOOM_OUT = 52795;
    constexpr Coord2i LENS{11, 11};
    m_mode = mode;
    m_progress = 0;
    TellPlaces();
    if (mode == MAP_WORLD_DRAGGING)
        FrameSetCursor(m_frameId, ConstFileName(MAP_FILE_CURSOR_DRAG), MAP_CURSOR_DRAG_HOT_SPOT);
    else if (!m_isZoomable)
        FrameClearCursor(m_frameId);
    else if (mode == MAP_WORLD_REGION || mode == MAP_WORLD_OVERVIEW)
        FrameSetCursor(m_frameId, ConstFileName(mode == MAP_WORLD_REGION ? FILE_CURSOR_ZOOM_OUT : FILE_CURSOR_ZOOM_IN),
                       LENS);
    for (const i32 code : {WORLD_MAP_CHILD_LOCAL_MAP, WORLD_MAP_CHILD_LOCAL_MAP_BUTTON})
        if (const FrameId id = Child(code)) FrameShow(id, IsZoomedIn());
}

void CMapWorld::ZoomIn(Coord2f pixel) {
    DestroyChild(WORLD_MAP_CHILD_INFO);
    SetCentre(PixelToMap(pixel));
    SetMode(MAP_WORLD_ZOOMING_IN);
    Refresh();
    FadePlaces(0, COMPACT_FADE_SHARE);
}

void CMapWorld::ZoomOut() {
    constexpr f32 SECONDS = LARGE_FADE_SHARE * ZOOM_SECONDS;
    if (m_mode != MAP_WORLD_REGION || !m_isZoomable) return;
    SetMode(MAP_WORLD_ZOOMING_OUT);
    RefreshPlaces();
    FadePlaces(0, LARGE_FADE_SHARE);
    FrameFade(Child(WORLD_MAP_CHILD_ARROW), 1, 0, SECONDS);
    if (const FrameId infoId = Child(WORLD_MAP_CHILD_INFO)) {
        FrameEnable(infoId, false);
        FrameFade(infoId, 1, 0, SECONDS, FRAME_FADE_DESTROY);
    }
}

void CMapWorld::StepZoom(f32 seconds) {
    const bool zoomsIn = m_mode == MAP_WORLD_ZOOMING_IN;
    const f32 before = std::exchange(m_progress, std::min(m_progress + seconds / ZOOM_SECONDS, 1.0f));
    const auto passes = [&](f32 share) { return before < share && m_progress >= share; };
    const f32 fadeOut = zoomsIn ? COMPACT_FADE_SHARE : LARGE_FADE_SHARE,
              fadeIn = zoomsIn ? LARGE_FADE_SHARE : COMPACT_FADE_SHARE;
    if (passes(fadeOut)) {
        m_arePlacesCompact = !zoomsIn;
        TellPlaces();
    }
    if (passes(1 - fadeIn)) {
        FadePlaces(1, fadeIn);
        if (zoomsIn) FrameFade(Child(WORLD_MAP_CHILD_ARROW), 0, 1, fadeIn * ZOOM_SECONDS);
    }
    const f32 near = zoomsIn ? m_progress : 1 - m_progress;
    m_zoom = std::min(near * near * (3 - 2 * near), 1.0f);
    if (m_progress == 1) SetMode(zoomsIn ? MAP_WORLD_REGION : MAP_WORLD_OVERVIEW);
    Refresh();
}

// ---- Input ----

void CMapWorld::PanBy(Coord2f offset) {
    SetCentre(m_centre.value - offset);
    Refresh();
}

void CMapWorld::Scroll(const FrameMsgMouse& mouse, Coord2f offset) {
    if (mouse.modifiers & FRAME_MODIFIER_CTRL && m_mode == MAP_WORLD_REGION) PanBy(offset);
}

void CMapWorld::OnFrameMouseWheel(const FrameMsgMouse& mouse) {
    if (mouse.modifiers & FRAME_MODIFIER_CTRL) return Scroll(mouse, {0, mouse.amount});
    if (mouse.amount < 0) return ZoomOut();
    if (m_mode == MAP_WORLD_OVERVIEW) ZoomIn(FrameNormalizedToLocal(m_frameId, mouse.point));
}

void CMapWorld::BeginDrag() {
    FrameKillTimer(m_frameId, TIMER_ZOOM_OUT);
    SetMode(MAP_WORLD_DRAGGING);
}

void CMapWorld::OnFrameMouseDown(const FrameMsgMouse& mouse) {
    constexpr u32 LEFT = 0, RIGHT = 2;
    constexpr f32 SECONDS_TO_BEGIN_A_DRAG = 0.2f;
    m_press = m_lastPointer = FrameNormalizedToLocal(m_frameId, mouse.point);
    DestroyChild(WORLD_MAP_CHILD_INFO);  // over which the press has raised the map
    if (m_mode == MAP_WORLD_OVERVIEW && mouse.button == LEFT) return ZoomIn(m_press);
    if (m_mode != MAP_WORLD_REGION) return;
    if (mouse.button == RIGHT) BeginDrag();
    if (mouse.button == LEFT && m_isZoomable && !FrameIsGamepadActive())
        FrameRestartTimer(m_frameId, TIMER_ZOOM_OUT, SECONDS_TO_BEGIN_A_DRAG);
}

void CMapWorld::OnFrameMouseMove(const FrameMsgMouse& mouse) {
    constexpr f32 LEAST_DRAG = 3;
    const Coord2f pointer = FrameNormalizedToLocal(m_frameId, mouse.point),
                  last = std::exchange(m_lastPointer, pointer);
    if (m_mode == MAP_WORLD_REGION && mouse.buttonState & FRAME_MOUSE_LEFT && UiLength(pointer - m_press) >= LEAST_DRAG)
        BeginDrag();
    if (m_mode == MAP_WORLD_DRAGGING) PanBy(MapFlip(pointer - last));
}

void CMapWorld::OnFrameMouseUp(const FrameMsgMouse& mouse) {
    if (m_mode == MAP_WORLD_DRAGGING && !(mouse.buttonState & (FRAME_MOUSE_LEFT | FRAME_MOUSE_RIGHT)))
        SetMode(MAP_WORLD_REGION);
}

void CMapWorld::OnFrameKeyDown(const FrameMsgKey& key) {
    constexpr u32 TELEPORT = FRAME_MODIFIER_CTRL | FRAME_MODIFIER_SHIFT;
    if (!IsLaidOut()) return;
    switch (key.key) {
        case KEY_TELEPORT:
            if ((key.modifiers & TELEPORT) == TELEPORT && MissionCliIsGameMaster() && !MissionCliIsObserver()) {
                const auto [x, y] = GmMapMapToGamePoint(m_mapRect, PixelToMap(m_lastPointer));
                CharCliRequestTeleport({x, y});
            }
            break;
        case CONST_KEY_MAP:
            if (m_mode == MAP_WORLD_REGION && Child(WORLD_MAP_CHILD_LOCAL_MAP_BUTTON)) ToggleLocalMap();
            break;
        case CONST_KEY_GAMEPAD_ZOOM_OUT:
            m_mode == MAP_WORLD_OVERVIEW ? ZoomIn(m_lastPointer) : ZoomOut();
            break;
    }
}

void CMapWorld::OnFrameTimer(const FrameMsgTimer& timer) {
    timer.code == TIMER_CLOSE ? CtlBtnClick(Child(WORLD_MAP_CHILD_CLOSE)) : ZoomOut();
}

// ---- Places ----

bool CMapWorld::IsOffered(u32 mission, bool hasPorts) const {
    const MissionRow& row = ConstMissionGetData(mission);
    if (row.flags & MISSION_PORT && !hasPorts) return false;
    if (row.category == MISSION_CATEGORY_GUILD_HALL) {
        if (mission != GuildCliGetHallMapId()) return false;
    } else if (m_world == MAP_WORLD_OF_BATTLES && !CharCliIsPvpCharacter() && !hasPorts) {
        return false;
    }
    return MapGetMissionDisplayFlags(mission) & (MAP_DISPLAY_PLACE | MAP_DISPLAY_MARKER);
}

// In a region only those near the screen have a frame.
void CMapWorld::RefreshPlaces() {
    constexpr Coord2f MARGIN{200, 100};
    if (!IsLaidOut()) return;
    const auto liesElsewhere = [this](u32 port) { return ConstMissionGetData(port).world != m_world; };
    const bool hasPorts = std::ranges::any_of(MapGetPortList(m_world), liesElsewhere);
    const MapArea near = GetVisible().Grown(MARGIN);
    for (const u32 mission : m_missions) {
        const i32 code = WORLD_MAP_CHILD_FIRST_PLACE + static_cast<i32>(mission);
        const Coord2f point = GmMapGetMissionPoint(mission);
        if ((IsZoomedIn() && !near.Contains(point)) || !IsOffered(mission, hasPorts)) {
            DestroyChild(code);
            continue;
        }
        if (!Child(code))
            TellPlace(FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, code, MapLocationLabelProc, mission));
        const Size2f size = FrameMeasure(Child(code), {});
        FrameSetRect(Child(code), MapToPixel(point) - Coord2f{size.width, size.height} * 0.5f, size);
    }
}

void CMapWorld::TellPlace(FrameId placeId) const {
    FrameSendMsg(placeId, MAP_LOCATION_MSG_SET_COMPACT, m_arePlacesCompact);
    FrameEnable(placeId, m_mode == MAP_WORLD_REGION || m_mode == MAP_WORLD_OVERVIEW);
}

void CMapWorld::TellPlaces() const {
    for (const u32 mission : m_missions)
        if (const FrameId id = GetPlace(mission)) TellPlace(id);
}

void CMapWorld::FadePlaces(f32 to, f32 share) const {
    for (const u32 mission : m_missions)
        if (const FrameId id = GetPlace(mission)) FrameFade(id, 1 - to, to, share * ZOOM_SECONDS);
}

void CMapWorld::OnPlaceNotify(u32 mission, u32 notifyId) {
    if (notifyId < MAP_LOCATION_NOTIFY_CLICK || !(MapGetMissionDisplayFlags(mission) & MAP_DISPLAY_CLICKABLE)) return;
    const bool isPort = ConstMissionGetData(mission).flags & MISSION_PORT;  // from which several ways lead
    if (notifyId == MAP_LOCATION_NOTIFY_CLICK || isPort) return OpenInfo(mission);
    UiMsgDistrict destination{mission, 0, 0, 0};
    UiGetPreferredDistrict(mission, &destination.territory, &destination.language);
    Travel(destination);
}

// Beside the place, towards the middle of the screen.
void CMapWorld::OpenInfo(u32 mission) const {
    FrameKillTimer(m_frameId, TIMER_ZOOM_OUT);  // of a click beside it
    DestroyChild(WORLD_MAP_CHILD_INFO);
    const MapInfoCreate create{mission, MapToPixel(GmMapGetMissionPoint(mission))};
    const FrameId id = FrameCreate(m_frameId, 0, WORLD_MAP_CHILD_INFO, MapInfoProc, &create);
    FrameSetLayer(id, LAYER_DIALOGS);
    const auto beside = [](f32 place, f32 own, f32 whole) {
        return std::max(place < whole / 2 ? place + GAP_TO_PLACE : place - own - GAP_TO_PLACE, 0.0f);
    };
    const Size2f size = FrameGetIdealSize(id);
    FrameSetRect(
        id, {beside(create.anchor.x, size.width, m_frameSize.x), beside(create.anchor.y, size.height, m_frameSize.y)},
        size);
}

void CMapWorld::Travel(UiMsgDistrict destination) const {
    constexpr f32 SECONDS_TO_CLOSE = 0.5f;
    destination.mapId = MapResolveMission(destination.mapId);
    const MissionRow& row = ConstMissionGetData(destination.mapId);
    if (row.flags & MISSION_PORT) return;
    FrameRestartTimer(m_frameId, TIMER_CLOSE, SECONDS_TO_CLOSE);  // first: the journey may be the end of this frame
    if (row.category != MISSION_CATEGORY_GUILD_HALL) return FrameBroadcastMsg(UI_MSG_TRAVEL, &destination);
    const GameKey key = GuildCliGetPlayerGuildKey();
    FrameBroadcastMsg(UI_MSG_GUILD_TRAVEL_HALL, &key);
}

// ---- The popup of a map that the world's pictures don't show ----

MapArea CMapWorld::GetLocalMapArea() const {
    const Coord2f point = GmMapGetMissionPoint(MissionCliGetMapId()), middle = m_bounds.Size() * 0.5f;
    const Coord2f size = Coord2f{MapGetRect().Width(), MapGetRect().Height()} * (1 / MAP_UNIT);
    const Coord2f reach = size * 0.5f + Coord2f{GAP_TO_PLACE, GAP_TO_PLACE};
    return MapArea::Around(
        point + Coord2f{point.x >= middle.x ? -reach.x : reach.x, point.y >= middle.y ? -reach.y : reach.y}, size);
}

void CMapWorld::NoteLocalMap(bool isOpen) const {
    FrameShow(Child(WORLD_MAP_CHILD_ARROW), !isOpen && !m_mapRect.IsEmpty());
    PrefSetFlag(PREF_FLAG_LOCAL_MAP, isOpen);
}

void CMapWorld::ToggleLocalMap() {
    const bool opens = !Child(WORLD_MAP_CHILD_LOCAL_MAP);
    NoteLocalMap(opens);
    if (!opens) return DestroyChild(WORLD_MAP_CHILD_LOCAL_MAP);
    const FrameId id =
        FrameCreate(m_frameId, MAP_WINDOW_STYLE_POPUP | UI_STYLE_IN_LAYOUT, WORLD_MAP_CHILD_LOCAL_MAP, MapWindowProc);
    FrameSubclass(id, UiCtlDlgProc, UI_DLG_CLOSE | UI_DLG_NO_CLOSE_KEYS | UI_DLG_QUIET);
    FrameSetLayer(id, LAYER_PLAYER);
    PlaceLocalMap();
    const Coord2f centre = GetLocalMapArea().Centre();
    if (IsLaidOut() && !GetVisible().Contains(centre)) m_centre.target = m_bounds.ClampCentre(centre, m_frameSize);
}

void CMapWorld::PlaceLocalMap() const {
    const FrameId id = Child(WORLD_MAP_CHILD_LOCAL_MAP);
    if (!id || !IsLaidOut()) return;
    const MapArea area = GetLocalMapArea();
    const Coord2f anchor = MapToPixel(GmMapGetMissionPoint(MissionCliGetMapId()));
    const Coord2f corner = MapToPixel({area.min.x, area.max.y}), size = MapToPixel({area.max.x, area.min.y}) - corner;
    FrameSendMsg(id, MAP_WINDOW_MSG_SET_ANCHOR, &anchor);
    FrameSetRect(id, corner, {size.x, size.y});
    FrameInvalidate(id);
}

// ---- Messages ----

void CMapWorld::OnFrameNotify(const FrameMsgNotify& notify) {
    if (notify.childCode >= WORLD_MAP_CHILD_FIRST_PLACE)
        return OnPlaceNotify(static_cast<u32>(notify.childCode - WORLD_MAP_CHILD_FIRST_PLACE), notify.notifyId);
    if (notify.childCode == WORLD_MAP_CHILD_LOCAL_MAP && notify.notifyId == FRAME_NOTIFY_CLOSE)
        return NoteLocalMap(false);
    static_assert(MAP_INFO_NOTIFY_TRAVEL == CTL_BTN_NOTIFY_CLICK);
    if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
    switch (notify.childCode) {
        case WORLD_MAP_CHILD_CLOSE:
            return FrameNotify(m_frameId, WORLD_MAP_NOTIFY_CLOSE);
        case WORLD_MAP_CHILD_LEAVE_HALL:
            return FrameBroadcastMsg(UI_MSG_GUILD_LEAVE_HALL);
        case WORLD_MAP_CHILD_LOCAL_MAP_BUTTON:
            return ToggleLocalMap();
        case WORLD_MAP_CHILD_INFO: {
            UiMsgDistrict destination;
            FrameSendMsg(notify.frameId, MAP_INFO_MSG_GET_DESTINATION, {}, &destination);
            FrameDestroy(notify.frameId);
            return Travel(destination);
        }
    }
}

void CMapWorld::SetActive(bool isActive) const {
    constexpr u32 MOUSE = FRAME_MOUSE_DEFAULT | FRAME_MOUSE_RIGHT | FRAME_MOUSE_WHEEL | FRAME_MOUSE_SCROLL;
    FrameSetMouseFlags(m_frameId, isActive ? MOUSE : 0, MOUSE);
    FrameSetGamepadFlags(m_frameId, FRAME_GAMEPAD_NAVIGABLE, isActive ? 0 : FRAME_GAMEPAD_NAVIGABLE);
}

bool CMapWorld::OnMessage(u32 msgId, FrameParam msg, void*) {  // those that the view subscribes to
    const UiMsgQuest* const quest = m_view ? m_view->OnUiMsg(msgId, msg) : nullptr;
    if (quest) ShowQuest(*quest);
    return false;
}

}  // namespace

u32 MapWorldProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CMapWorld>(hdr, msg, out);
}
