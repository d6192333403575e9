#include "Windows/Compass/Compass.h"

#include "Game/Char/CharUiMsg.h"
#include "Game/Mission/MsCli.h"
#include "Game/Party/PartyCli.h"
#include "Game/UiMsg.h"
#include "Settings/Pref.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiTip.h"
#include "View/AvApi.h"
#include "Windows/Compass/CompassAIControl.h"
#include "Windows/Compass/CompassCanvas.h"
#include "Windows/Compass/CompassMap.h"
#include "Windows/Compass/CompassMarker.h"
#include "Windows/Compass/CompassTarget.h"
#include "Windows/Core/GmCam.h"
#include "Windows/Core/GmWalk.h"
#include "Windows/Core/GmWorld.h"

namespace {

constexpr f32 ASPECT = 1.1f;  // the strip below the square has the buttons
constexpr u32 TIMER_KEY = 0;
constexpr f32 DOUBLE_PRESS_SECONDS = 0.2f;

constexpr u32 FILE_CURSOR_REFUSED = 89820;
constexpr u32 s_flagCursors[AI_COMMAND_FLAGS + 1] = {265536, 265538, 265540, 265542, 265538,
                                                     265538, 265538, 265538, 265536};

constexpr u32 s_uiMsgs[] = {
    UI_MSG_MAP_EXPLORED,           UI_MSG_MAP_MARKER_CHANGED, UI_MSG_COMPASS_STROKE,      UI_MSG_COMPASS_PING,
    UI_MSG_HERO_FLAG_MOVED,        UI_MSG_PARTY_FLAG_MOVED,   UI_MSG_PARTY_CALLED_TARGET, UI_MSG_PARTY_HENCHMAN_ADDED,
    UI_MSG_PARTY_HENCHMAN_REMOVED, UI_MSG_PARTY_HERO_ADDED,   UI_MSG_PARTY_HERO_REMOVED,  UI_MSG_PARTY_LEADER_CHANGED,
    UI_MSG_QUEST_UPDATED,          UI_MSG_QUEST_MARKER,       UI_MSG_QUEST_ACTIVE_SET,    UI_MSG_QUEST_MARKER_SET,
    UI_MSG_QUEST_ACTIVE_CLEARED,   UI_MSG_QUEST_REMOVED,
};

bool IsFinite(Coord2f point) {
    return std::isfinite(point.x) && std::isfinite(point.y);
}

std::optional<Coord2f> GetViewPoint() {  // of what the game view follows
    if (const u32 agentId = AvGetViewAgent(); AvValidate(agentId)) {
        const Coord3f position = AvGetPosition(agentId);
        return Coord2f{position.x, position.y};
    }
    if (MapMarker marker; CharCliMarkerGet(AvGetViewMarker(), &marker)) return Coord2f{marker.x, marker.y};
    return {};
}

class CCompass : public CUiCtl {
public:
    bool OnMessage(u32 msgId, FrameParam msg, void* out) override {
        if (m_parts) OnUiMessage(msgId, msg);
        return OnPointerMessage(msgId, msg) || OnOwnMessage(msgId, msg, static_cast<u32*>(out));
    }

    void OnFrameCreate(FrameParam) override {
        FrameSubscribeMsg(m_frameId, FRAME_MSG_PREPARE);
        for (const u32 msgId : s_uiMsgs)
            FrameSubscribeMsg(m_frameId, msgId);
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_DROP, 0);
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        const f32 side = std::min(measure.maxSize.width, measure.maxSize.height / ASPECT);
        *measure.size = {side, side * ASPECT};
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        const f32 side = std::min(draw.size.width, draw.size.height / ASPECT);
        if (side <= 0) return;
        m_view.rect = {0, draw.size.height - side, side, draw.size.height};
        if (!m_buttons && CompassIsFlagAvailable(COMPASS_FLAG_PARTY)) m_buttons.emplace(m_frameId);
        if (!m_parts) m_parts.emplace(m_frameId);
        Update(0);

        m_parts->map.AddModels(m_frameId);
        m_parts->canvas.AddModels();
        m_parts->targets.AddModels();
        if (m_buttons) m_buttons->Draw(side, m_armedFlag);
        m_parts->model.AddModels(m_frameId);
        m_parts->markers.AddModels(m_frameId);
    }

    void OnFramePrepare(f32 seconds) override {
        if (std::exchange(m_startDrag, false) && IsArmed()) {
            FrameDragDropBegin(m_frameId, 0, FRAME_DROP_ON_PRESS, GM_DRAG_COMPASS);
            FrameInvalidate(m_frameId);
        }
        if (m_parts) Update(seconds);
    }

    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (!m_parts || !IsFinite(mouse.point) || mouse.button || (m_buttons && m_buttons->Claims(mouse.point))) return;
        m_parts->canvas.BeginStroke(m_view.FrameToWorld(mouse.point));
    }

    void OnFrameMouseHover(bool isInside) override {
        if (!isInside && m_buttons) m_buttons->Leave();
    }

    void OnFrameMouseMove(const FrameMsgMouse& mouse) override {
        if (!m_parts || !IsFinite(mouse.point)) return;
        if (m_buttons) m_buttons->UpdateHover(mouse.point);
        m_parts->canvas.MoveStroke(m_view.FrameToWorld(mouse.point));
    }

    void OnFrameMouseUp(const FrameMsgMouse& mouse) override {
        if (!m_parts || !IsFinite(mouse.point)) return;
        if (m_buttons) OnClick(m_buttons->Hit(mouse.point));
        m_parts->canvas.EndStroke(m_view.FrameToWorld(mouse.point));
    }

    void OnFrameTimer(const FrameMsgTimer&) override {  // the key wasn't pressed again
        const u32 flag = std::exchange(m_pendingKeyFlag, COMPASS_FLAG_NONE);
        if (flag == m_armedFlag) return Cancel();
        m_startDrag |= !IsArmed();
        Arm(flag);
    }

private:
    struct Parts {  // from the first drawing on
        explicit Parts(FrameId frameId) : targets(frameId), canvas(frameId) {}

        CompassMarker markers;
        CompassModel model;
        CompassMap map;
        CompassTarget targets;
        CompassCanvas canvas;
    };

    void Update(f32 seconds) {
        m_centre.target = GetViewPoint().value_or(m_centre.target);
        if (MissionCliIsObserver())
            MathSmoothDamp2(m_centre, seconds);
        else
            m_centre.value = m_centre.target;
        constexpr f32 MIN_LENGTH_SQ = 0.001f;
        const Coord3f look = GmCamGetLookVector(false);
        if (const Coord2f flat{look.x, look.y}; MathDot(flat, flat) > MIN_LENGTH_SQ) m_lookDir = MathNormalize(flat);

        m_view.centre = m_centre.value;
        m_view.rotation = PrefGetFlag(PREF_FLAG_COMPASS_LOCK) ? COMPASS_NORTH : m_lookDir;
        m_parts->canvas.Update(m_view);
        m_parts->model.Update(m_view);
        m_parts->map.Update(m_view);
        m_parts->targets.Update(m_view, m_lookDir, seconds);
        m_parts->markers.Update(m_view);
    }

    // ---- Flags ----

    bool IsArmed() const { return m_armedFlag != COMPASS_FLAG_NONE; }

    void Arm(u32 flag) {
        m_armedFlag = flag;
        FrameInvalidate(m_frameId);
    }

    void Cancel() {
        Arm(COMPASS_FLAG_NONE);
        FrameDragDropCancel();
    }

    void Place(const std::optional<MarkerPoint>& point) {
        if (point) CompassSendFlag(m_armedFlag, *point);
        Arm(COMPASS_FLAG_NONE);
    }

    u32 ForgetKey() {  // answers the flag that was waiting for a second press
        FrameKillTimer(m_frameId, TIMER_KEY);
        return std::exchange(m_pendingKeyFlag, COMPASS_FLAG_NONE);
    }

    void OnKey(u32 aiFlag) {
        if (aiFlag == COMPASS_FLAG_NONE) {
            ForgetKey();
            if (IsArmed()) Cancel();
            return;
        }
        ASSERT(aiFlag < AI_COMMAND_FLAGS);
        if (!CompassIsFlagAvailable(aiFlag)) return;
        if (ForgetKey() != aiFlag) {
            m_pendingKeyFlag = aiFlag;
            FrameSetTimer(m_frameId, TIMER_KEY, DOUBLE_PRESS_SECONDS);
        } else if (CompassIsFlagPlaced(aiFlag)) {
            CompassClearFlag(aiFlag);
            Cancel();
        }
    }

    void OnClick(const CompassButtonHit& hit) {
        ForgetKey();
        if (hit.IsUnusable()) return Arm(COMPASS_FLAG_NONE);
        if (hit.isClear)
            CompassClearFlag(COMPASS_FLAG_NONE);
        else if (hit.flag == COMPASS_FLAG_NONE)
            FrameDragDropCancel();
        else
            m_startDrag |= !IsArmed();
        Arm(hit.flag);
    }

    void OnDrop(const FrameMsgDrag& drag) {
        const CompassButtonHit hit = m_buttons ? m_buttons->Hit(drag.point) : CompassButtonHit{};
        if (hit.IsUnusable()) return Arm(COMPASS_FLAG_NONE);
        if (drag.doubleClick || hit.isClear) {
            CompassClearFlag(hit.flag);
            return Arm(COMPASS_FLAG_NONE);
        }
        if (hit.flag == COMPASS_FLAG_NONE) return Place(GetDropPoint(drag.point));
        m_startDrag = hit.flag != m_armedFlag;
        Arm(m_startDrag ? hit.flag : COMPASS_FLAG_NONE);
    }

    std::optional<MarkerPoint> GetDropPoint(Coord2f point) const {
        if (MapMarker marker; CharCliMarkerGet(m_parts->markers.Hit(point), &marker))
            return MarkerPoint{marker.x, marker.y, marker.plane};
        if (!m_view.Contains(point)) return {};
        const Coord2f world = m_view.FrameToWorld(point);
        return MarkerPoint{world.x, world.y};
    }

    void MoveFlag(u32 flag, const MarkerPoint& point) {
        if (flag != COMPASS_FLAG_NONE) m_parts->canvas.MoveFlag(flag, point, m_parts->markers.Near({point.x, point.y}));
    }

    // ---- The pointer ----

    void SetHoverMarker(u32 markerId, Coord2f point = {}) {
        m_parts->markers.SetHover(markerId);
        if (std::exchange(m_hoverMarkerId, markerId) == markerId) return;
        MapMarker marker;
        if (!CharCliMarkerGet(markerId, &marker) || !marker.tip) return FrameClearTip(m_frameId);

        constexpr f32 GAP = 12;
        const Coord2f origin = FrameMapPoint(m_frameId, {}, FRAME_ROOT);
        const Size2f screen = FrameGetScreenSize();
        const bool isLeft = origin.x < screen.width / 2, isLow = origin.y <= screen.height / 2;
        UiTipSetText(m_frameId, marker.tip);
        FrameSetTipPlacement(m_frameId, FRAME_TIP_BOTTOM | FRAME_TIP_LEFT,
                             (isLeft ? FRAME_TIP_LEFT : FRAME_TIP_RIGHT) | (isLow ? FRAME_TIP_BOTTOM : FRAME_TIP_TOP),
                             point + Coord2f{isLeft ? GAP : -GAP, isLow ? GAP : -GAP});
    }

    void OnDragOver(const FrameMsgDrag& drag) {
        if (drag.dragType == GM_DRAG_COMPASS) *drag.accept.As<i32>() = 1;
        if (m_buttons) m_buttons->UpdateHover(drag.point);
        Coord2f point;
        const u32 markerId = m_parts->markers.Hit(drag.point, &point);
        SetHoverMarker(markerId, point);
    }

    void OnDragEnd(const FrameMsgDrag& drag) {
        if (drag.dragType != GM_DRAG_COMPASS) return;
        FrameClearCursor(m_frameId);
        SetHoverMarker(0);
        FrameClearTip(m_frameId);
        if (!drag.accept) Arm(COMPASS_FLAG_NONE);
    }

    bool OnPointerMessage(u32 msgId, FrameParam msg) {
        if (!m_parts) return false;
        switch (msgId) {
            case FRAME_MSG_HIT_TEST: {
                const auto& test = UiMsgAs<FrameMsgHitTest>(msg);
                *test.element = (m_buttons && m_buttons->Claims(test.point)) || m_parts->markers.Hit(test.point) ||
                                m_view.Contains(test.point);
                return true;
            }
            case FRAME_MSG_DRAG_MOVE:
                FrameSetCursor(m_frameId, ConstFileName(s_flagCursors[m_armedFlag]), {});
                if (!UiMsgAs<FrameMsgDrag>(msg).accept)
                    FrameSetCursorImage(m_frameId, ConstFileName(FILE_CURSOR_REFUSED));
                return true;
            case FRAME_MSG_DRAG_HOVER:
                if (!FrameParam(msg)) SetHoverMarker(0);
                return true;
            case FRAME_MSG_DRAG_OVER:
                OnDragOver(UiMsgAs<FrameMsgDrag>(msg));
                return true;
            case FRAME_MSG_DROP:
                OnDrop(UiMsgAs<FrameMsgDrag>(msg));
                return true;
            case FRAME_MSG_DRAG_END:
                OnDragEnd(UiMsgAs<FrameMsgDrag>(msg));
                return true;
        }
        return false;
    }

    // ---- Messages ----

    bool OnOwnMessage(u32 msgId, FrameParam msg, u32* out) {
        switch (msgId) {
            case COMPASS_MSG_WORLD_CLICK:
                *out = IsArmed();
                if (IsArmed()) Place(GmWalkPickGround(UiMsgAs<FrameMsgDrag>(msg).point));
                return true;
            case COMPASS_MSG_PLACE_AT:
                if (IsArmed()) Place(MarkerPoint{UiMsgAs<Coord2f>(msg).x, UiMsgAs<Coord2f>(msg).y});
                return true;
            case COMPASS_MSG_IS_ARMED:
                *out = IsArmed();
                return true;
            case COMPASS_MSG_SHOW_PATH:
                if (m_parts) m_parts->canvas.ShowPath(UiMsgAs<std::span<const MarkerPoint>>(msg));
                return true;
            case COMPASS_MSG_SELECT_FLAG:
                if (m_buttons) OnKey(FrameParam(msg).Value());
                return true;
            case COMPASS_MSG_CLEAR_FLAGS:
                CompassClearFlag(COMPASS_FLAG_NONE);
                Cancel();
                return true;
            case COMPASS_MSG_GET_ARMED:
                *out = m_armedFlag;
                return true;
            case COMPASS_MSG_IS_FLAG_PLACED:
                *out = CompassIsFlagPlaced(FrameParam(msg).Value());
                return true;
        }
        return false;
    }

    void OnQuestMarker(const UiMsgQuest& quest) {
        if (u32 active; CharCliQuestGetActive(&active, nullptr, nullptr) && active != quest.quest) return;
        if (quest.marker.IsPlaced())
            m_parts->targets.ShowQuest(quest.quest, {quest.marker.x, quest.marker.y}, true);
        else
            m_parts->targets.HideQuest();
    }

    void OnUiMessage(u32 msgId, FrameParam msg) {
        switch (msgId) {
            case UI_MSG_MAP_EXPLORED:
                return m_parts->markers.RefreshVisibility();
            case UI_MSG_MAP_MARKER_CHANGED:
                if (MapMarker marker; CharCliMarkerGet(FrameParam(msg).Value(), &marker)) m_parts->markers.Add(marker);
                return FrameInvalidate(m_frameId);
            case UI_MSG_COMPASS_STROKE: {
                const auto& stroke = UiMsgAs<UiMsgCompassStroke>(msg);
                return m_parts->canvas.AddRemoteStroke(stroke.sender, stroke.stroke, {stroke.knots, stroke.count});
            }
            case UI_MSG_COMPASS_PING: {
                const auto& ping = UiMsgAs<UiMsgCompassPing>(msg);
                return m_parts->canvas.PingPoint(CompassCanvasUnpackPoint(ping.point), ping.color);
            }
            case UI_MSG_HERO_FLAG_MOVED: {
                const auto& flag = UiMsgAs<UiMsgHeroFlag>(msg);
                return MoveFlag(CompassGetHeroFlag(flag.heroAgent), flag.point);
            }
            case UI_MSG_PARTY_FLAG_MOVED:
                return MoveFlag(COMPASS_FLAG_PARTY, UiMsgAs<MarkerPoint>(msg));
            case UI_MSG_PARTY_CALLED_TARGET:
                return m_parts->canvas.PingAgent(UiMsgAs<UiMsgPartyCalledTarget>(msg).targetAgent);
            case UI_MSG_PARTY_HENCHMAN_ADDED:
            case UI_MSG_PARTY_HENCHMAN_REMOVED:
            case UI_MSG_PARTY_HERO_ADDED:
            case UI_MSG_PARTY_HERO_REMOVED:
            case UI_MSG_PARTY_LEADER_CHANGED:
                return FrameInvalidate(m_frameId);
            case UI_MSG_QUEST_UPDATED:
            case UI_MSG_QUEST_MARKER:
            case UI_MSG_QUEST_ACTIVE_SET:
            case UI_MSG_QUEST_MARKER_SET:
                return OnQuestMarker(UiMsgAs<UiMsgQuest>(msg));
            case UI_MSG_QUEST_REMOVED:
                if (UiMsgAs<i32>(msg) != m_parts->targets.GetQuestId()) return;
                [[fallthrough]];
            case UI_MSG_QUEST_ACTIVE_CLEARED:
                return m_parts->targets.HideQuest();
        }
    }

    CompassView m_view;
    TSmoothDamp<Coord2f> m_centre{.smoothTime = 0.5f};
    Coord2f m_lookDir = COMPASS_NORTH;  // the last one that wasn't straight down
    u32 m_armedFlag = COMPASS_FLAG_NONE;
    u32 m_pendingKeyFlag = COMPASS_FLAG_NONE;  // whose key may be pressed a second time
    bool m_startDrag = false;                  // with the next update, when the click that armed the flag is over
    u32 m_hoverMarkerId = 0;
    std::optional<CompassAIControl> m_buttons;  // from when there is anybody to command
    std::optional<Parts> m_parts;
};

}  // namespace

u32 CompassFrameProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CCompass>(hdr, msg, out);
}
