/*
 * Runs the compass control: it lays out a square view, hands that view to the parts that draw, and
 * turns clicks, keys and drags into flag commands. The first drawing that has room creates
 * m_parts, which the other handlers test for before they use it, and Update then refreshes m_view
 * and passes it on to the parts. Clicks, keys and drops meet in m_armedFlag: Arm sets it,
 * OnFramePrepare begins the drag that m_startDrag asks for, and Place sends the flag and disarms.
 * Messages about the world and the party come in through HANDLERS.
 */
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
// Indexed by m_armedFlag. The one entry more than there are flags is for COMPASS_FLAG_NONE, so
// OnFrameDragMove needs no test.
constexpr u32 s_flagCursors[AI_COMMAND_FLAGS + 1] = {265536, 265538, 265540, 265542, 265538,
                                                     265538, 265538, 265538, 265536};

bool IsFinite(Coord2f point) {
    return std::isfinite(point.x) && std::isfinite(point.y);
}

// An agent goes before a marker. With neither the answer is empty, and Update keeps the centre it
// was heading for.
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
    bool OnMessage(u32 msgId, FrameParam msg, void*) override {
        // Before the first drawing there is nothing to test against, so the message is left
        // unhandled.
        if (msgId != FRAME_MSG_HIT_TEST || !m_parts) return false;
        const auto& test = UiMsgAs<FrameMsgHitTest>(msg);
        *test.element = (m_buttons && m_buttons->Claims(test.point)) || m_parts->markers.Hit(test.point) ||
                        m_view.Contains(test.point);
        return true;
    }

    void OnFrameCreate(FrameParam) override { FrameSetMouseFlags(m_frameId, FRAME_MOUSE_DROP, 0); }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        // A space of 220 by 220 gives a side of 200, since 220 / 1.1 = 200, and a frame of 200 by
        // 220.
        const f32 side = std::min(measure.maxSize.width, measure.maxSize.height / ASPECT);
        *measure.size = {side, side * ASPECT};
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        const f32 side = std::min(draw.size.width, draw.size.height / ASPECT);
        if (side <= 0) return;
        // The view takes the full width and the upper end of the height: in a frame of 200 by 220
        // it reaches from y 20 to y 220, and the 20 below are the strip. The mouse handlers
        // convert their points with this rectangle.
        m_view.rect = {0, draw.size.height - side, side, draw.size.height};
        // Tested again with each drawing until it succeeds, which is why changes in the party ask
        // for a redraw. Once made, the buttons stay.
        if (!m_buttons && CompassIsFlagAvailable(COMPASS_FLAG_PARTY)) m_buttons.emplace(m_frameId);
        if (!m_parts) m_parts.emplace(m_frameId);
        // The parts need the new rectangle before they add their models. No time has passed, so
        // this moves no animation on.
        Update(0);

        m_parts->map.AddModels(m_frameId);
        m_parts->canvas.AddModels();
        m_parts->targets.AddModels();
        if (m_buttons) m_buttons->Draw(side, m_armedFlag);
        m_parts->model.AddModels(m_frameId);
        m_parts->markers.AddModels(m_frameId);
    }

    void OnFramePrepare(f32 seconds) override {
        // The request is used up even if the flag has been disarmed since the click; it must not
        // start a drag for a flag that is armed later.
        if (std::exchange(m_startDrag, false) && IsArmed()) {
            FrameDragDropBegin(m_frameId, 0, FRAME_DROP_ON_PRESS, GM_DRAG_COMPASS);
            Redraw();
        }
        if (m_parts) Update(seconds);
    }

    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        // Drawing needs button 0 and a point that the flag buttons don't claim, or else a click on
        // them would leave a stroke on the map.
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
        // Releases away from the buttons get here too. Their hit names no flag, and OnClick then
        // disarms whatever was armed.
        if (m_buttons) OnClick(m_buttons->Hit(mouse.point));
        m_parts->canvas.EndStroke(m_view.FrameToWorld(mouse.point));
    }

    void OnFrameTimer(const FrameMsgTimer&) override {  // the key wasn't pressed again
        const u32 flag = std::exchange(m_pendingKeyFlag, COMPASS_FLAG_NONE);
        // A single press works as a switch: the key of the flag that is already armed puts it
        // away.
        if (flag == m_armedFlag) return Cancel();
        // This has to come before Arm, which changes what IsArmed answers. If another flag was
        // armed its drag is still going on, and just the flag that it carries changes.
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
        // When nothing is followed, the last target stays, so the map doesn't jump to the origin.
        m_centre.target = GetViewPoint().value_or(m_centre.target);
        // For an observer the centre glides towards its target; for a player it is there at once.
        if (MissionCliIsObserver())
            MathSmoothDamp2(m_centre, seconds);
        else
            m_centre.value = m_centre.target;
        constexpr f32 MIN_LENGTH_SQ = 0.001f;
        const Coord3f look = GmCamGetLookVector(false);
        // A camera that looks almost straight down has hardly any direction on the ground, and
        // normalizing that would give noise. A flat part of {0.02, 0.02} has the squared length
        // 0.0008, below the limit, so the former direction stays.
        if (const Coord2f flat{look.x, look.y}; MathDot(flat, flat) > MIN_LENGTH_SQ) m_lookDir = MathNormalize(flat);

        m_view.centre = m_centre.value;
        // With the compass locked the rotation no longer tells where the camera looks, so the
        // targets get m_lookDir besides the view. Centre and rotation must both be set before the
        // parts are updated from them.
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
        Redraw();
    }

    // For use while a drag may be under way. Arm alone would leave the pointer dragging without a
    // flag.
    void Cancel() {
        Arm(COMPASS_FLAG_NONE);
        FrameDragDropCancel();
    }

    void Place(const std::optional<MarkerPoint>& point) {
        // The flag must be sent before Arm forgets which one it was. Without a point nothing is
        // sent, and the flag is just put away.
        if (point) CompassSendFlag(m_armedFlag, *point);
        Arm(COMPASS_FLAG_NONE);
    }

    u32 ForgetKey() {  // answers the flag that was waiting for a second press
        // Timer and pending flag go together: a timer left running would cut short the wait for
        // the next key.
        FrameKillTimer(m_frameId, TIMER_KEY);
        return std::exchange(m_pendingKeyFlag, COMPASS_FLAG_NONE);
    }

    // Tells one press from two. The first press just starts the timer, and OnFrameTimer arms the
    // flag if 0.2 seconds pass without another. Key 2 followed in time by key 2 clears flag 2 if
    // it is placed; key 2 followed by key 3 forgets 2 and waits anew for 3. COMPASS_FLAG_NONE
    // stands for giving up: it drops the waiting key and the armed flag.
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
        // A click overrules a key that is still waiting, whose timer would otherwise arm its flag
        // afterwards.
        ForgetKey();
        if (hit.IsUnusable()) return Arm(COMPASS_FLAG_NONE);
        const bool isAgain = m_startDrag && IsArmed() && hit.flag == m_armedFlag;  // the drag hasn't begun yet
        // Two clicks on one flag before the next OnFramePrepare count as a double click, which
        // clears the flag. Once the drag has begun, OnFrameDrop sees the second click instead.
        if (hit.isClear || isAgain) {
            CompassClearFlag(hit.flag);
            return Arm(COMPASS_FLAG_NONE);
        }
        if (hit.flag == COMPASS_FLAG_NONE)
            FrameDragDropCancel();
        else
            m_startDrag |= !IsArmed();
        Arm(hit.flag);
    }

    // A drop beside the buttons places the flag, and a drop on a button works like a click there.
    // With flag 1 armed, a drop on button 2 arms 2 and asks for a new drag, as this one is over; a
    // drop on button 1 puts the flag away.
    void OnFrameDrop(const FrameMsgDrag& drag) override {
        if (!m_parts) return;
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
        // Markers go first, so a flag dropped on one lands exactly on it and on its plane, not
        // just near it. A point that is neither on a marker nor in the view gives nothing, and
        // Place then sends nothing.
        if (MapMarker marker; CharCliMarkerGet(m_parts->markers.Hit(point), &marker))
            return MarkerPoint{marker.x, marker.y, marker.plane};
        if (!m_view.Contains(point)) return {};
        const Coord2f world = m_view.FrameToWorld(point);
        return MarkerPoint{world.x, world.y};
    }

    void MoveFlag(u32 flag, const MarkerPoint& point) {
        // COMPASS_FLAG_NONE is dropped here, so OnHeroFlag can pass on what CompassGetHeroFlag
        // answers without a test.
        if (m_parts && flag != COMPASS_FLAG_NONE)
            m_parts->canvas.MoveFlag(flag, point, m_parts->markers.Near({point.x, point.y}));
    }

    // ---- The pointer ----

    void SetHoverMarker(u32 markerId, Coord2f point = {}) {
        if (m_parts) m_parts->markers.SetHover(markerId);
        // A drag reports its point over and over. While the marker stays the same its tip is left
        // alone, at the place where the pointer first met it.
        if (std::exchange(m_hoverMarkerId, markerId) == markerId) return;
        MapMarker marker;
        if (!CharCliMarkerGet(markerId, &marker) || !marker.tip) return FrameClearTip(m_frameId);

        constexpr f32 GAP = 12;
        const Coord2f origin = FrameMapPoint(m_frameId, {}, FRAME_ROOT);
        const Size2f screen = FrameGetScreenSize();
        // The tip is shifted towards the middle of the screen. With the origin at {1300, 900} on a
        // screen of 1600 by 1200 both are false, which shifts it by {-12, -12}.
        const bool isLeft = origin.x < screen.width / 2, isLow = origin.y <= screen.height / 2;
        UiTipSetText(m_frameId, marker.tip);
        FrameSetTipPlacement(m_frameId, FRAME_TIP_BOTTOM | FRAME_TIP_LEFT,
                             (isLeft ? FRAME_TIP_LEFT : FRAME_TIP_RIGHT) | (isLow ? FRAME_TIP_BOTTOM : FRAME_TIP_TOP),
                             point + Coord2f{isLeft ? GAP : -GAP, isLow ? GAP : -GAP});
    }

    // ---- Drags ----

    void OnFrameDragMove(const FrameMsgDrag& drag) override {
        FrameSetCursor(m_frameId, ConstFileName(s_flagCursors[m_armedFlag]), {});
        if (!drag.accept) FrameSetCursorImage(m_frameId, ConstFileName(FILE_CURSOR_REFUSED));
    }
    void OnFrameDragEnd(const FrameMsgDrag& drag) override {
        if (drag.dragType != GM_DRAG_COMPASS) return;
        FrameClearCursor(m_frameId);
        SetHoverMarker(0);
        // SetHoverMarker returns early if no marker was hovered, so a tip of the buttons has to be
        // cleared here.
        FrameClearTip(m_frameId);
        // After an accepted drop the flag is left as it is, because OnFrameDrop decides about it
        // and may have armed another.
        if (!drag.accept) Arm(COMPASS_FLAG_NONE);
    }
    void OnFrameDragHover(bool isTarget) override {
        if (!isTarget) SetHoverMarker(0);
    }
    void OnFrameDragOver(const FrameMsgDrag& drag) override {
        if (!m_parts) return;
        // Accepted over the whole frame, even where GetDropPoint finds no place; a drop there just
        // disarms.
        if (drag.dragType == GM_DRAG_COMPASS) *drag.accept.As<i32>() = 1;
        if (m_buttons) m_buttons->UpdateHover(drag.point);
        Coord2f point;
        const u32 markerId = m_parts->markers.Hit(drag.point, &point);
        SetHoverMarker(markerId, point);
    }

    // ---- What the game view asks and tells ----

    u32 PlaceByClick(const FrameMsgDrag& click) {
        // Read before Place, which disarms. The answer is true for an armed flag even if the click
        // met no ground.
        const bool isArmed = IsArmed();
        if (isArmed) Place(GmWalkPickGround(click.point));
        return isArmed;
    }
    void PlaceAt(const Coord2f& point) {
        if (IsArmed()) Place(MarkerPoint{point.x, point.y});
    }
    void ShowPath(const std::span<const MarkerPoint>& path) {
        if (m_parts) m_parts->canvas.ShowPath(path);
    }
    void SelectFlag(u32 flag) {
        // Without buttons there is nobody to command, so keys are ignored until the first drawing
        // that makes them.
        if (m_buttons) OnKey(flag);
    }
    void ClearFlags() {
        CompassClearFlag(COMPASS_FLAG_NONE);
        Cancel();
    }
    u32 HasArmedFlag() const { return IsArmed(); }
    u32 GetArmedFlag() const { return m_armedFlag; }
    u32 IsFlagPlaced(u32 flag) const { return CompassIsFlagPlaced(flag); }

    // ---- What happens in the world ----

    void OnExplored() {
        if (m_parts) m_parts->markers.RefreshVisibility();
    }
    void OnMarker(u32 markerId) {
        MapMarker marker;
        if (m_parts && CharCliMarkerGet(markerId, &marker)) m_parts->markers.Add(marker);
        Redraw();
    }
    void OnStroke(const UiMsgCompassStroke& stroke) {
        if (m_parts) m_parts->canvas.AddRemoteStroke(stroke.sender, stroke.stroke, {stroke.knots, stroke.count});
    }
    void OnPing(const UiMsgCompassPing& ping) {
        if (m_parts) m_parts->canvas.PingPoint(CompassCanvasUnpackPoint(ping.point), ping.color);
    }
    void OnCalledTarget(const UiMsgPartyCalledTarget& call) {
        if (m_parts) m_parts->canvas.PingAgent(call.targetAgent);
    }
    void OnHeroFlag(const UiMsgHeroFlag& flag) { MoveFlag(CompassGetHeroFlag(flag.heroAgent), flag.point); }
    void OnPartyFlag(const MarkerPoint& point) { MoveFlag(COMPASS_FLAG_PARTY, point); }
    void OnQuest(const UiMsgQuest& quest) {
        // Several quest messages end here. While a quest is active, news of the others must not
        // replace its marker; with none active, the quest of the message is shown.
        if (u32 active; CharCliQuestGetActive(&active, nullptr, nullptr) && active != quest.quest) return;
        if (!quest.marker.IsPlaced())
            HideQuest();
        else if (m_parts)
            m_parts->targets.ShowQuest(quest.quest, {quest.marker.x, quest.marker.y}, true);
    }
    void OnQuestRemoved(const u32& quest) {
        // Removing some other quest leaves the marker alone.
        if (m_parts && static_cast<i32>(quest) == m_parts->targets.GetQuestId()) HideQuest();
    }
    void HideQuest() {
        if (m_parts) m_parts->targets.HideQuest();
    }

    // Its rectangle comes from OnFrameDraw, centre and rotation from Update.
    CompassView m_view;
    TSmoothDamp<Coord2f> m_centre{.smoothTime = 0.5f};
    Coord2f m_lookDir = COMPASS_NORTH;  // the last one that wasn't straight down
    u32 m_armedFlag = COMPASS_FLAG_NONE;
    u32 m_pendingKeyFlag = COMPASS_FLAG_NONE;  // whose key may be pressed a second time
    bool m_startDrag = false;                  // with the next update, when the click that armed the flag is over
    // 0 while the pointer is over no marker.
    u32 m_hoverMarkerId = 0;
    std::optional<CompassAIControl> m_buttons;  // from when there is anybody to command
    std::optional<Parts> m_parts;

public:
    // Changes in the party need no handler of their own: a redraw is enough, since drawing asks
    // again which flags are available.
    static constexpr UiHandler HANDLERS[] = {UiOn<COMPASS_MSG_WORLD_CLICK, &CCompass::PlaceByClick>(),
                                             UiOn<COMPASS_MSG_PLACE_AT, &CCompass::PlaceAt>(),
                                             UiOn<COMPASS_MSG_IS_ARMED, &CCompass::HasArmedFlag>(),
                                             UiOn<COMPASS_MSG_SHOW_PATH, &CCompass::ShowPath>(),
                                             UiOn<COMPASS_MSG_SELECT_FLAG, &CCompass::SelectFlag>(),
                                             UiOn<COMPASS_MSG_CLEAR_FLAGS, &CCompass::ClearFlags>(),
                                             UiOn<COMPASS_MSG_GET_ARMED, &CCompass::GetArmedFlag>(),
                                             UiOn<COMPASS_MSG_IS_FLAG_PLACED, &CCompass::IsFlagPlaced>(),
                                             UiOn<FRAME_MSG_PREPARE, &CCompass::OnFramePrepare>(),
                                             UiOn<UI_MSG_MAP_EXPLORED, &CCompass::OnExplored>(),
                                             UiOn<UI_MSG_MAP_MARKER_CHANGED, &CCompass::OnMarker>(),
                                             UiOn<UI_MSG_COMPASS_STROKE, &CCompass::OnStroke>(),
                                             UiOn<UI_MSG_COMPASS_PING, &CCompass::OnPing>(),
                                             UiOn<UI_MSG_HERO_FLAG_MOVED, &CCompass::OnHeroFlag>(),
                                             UiOn<UI_MSG_PARTY_FLAG_MOVED, &CCompass::OnPartyFlag>(),
                                             UiOn<UI_MSG_PARTY_CALLED_TARGET, &CCompass::OnCalledTarget>(),
                                             UiOn<UI_MSG_PARTY_HENCHMAN_ADDED, &CCompass::Redraw>(),
                                             UiOn<UI_MSG_PARTY_HENCHMAN_REMOVED, &CCompass::Redraw>(),
                                             UiOn<UI_MSG_PARTY_HERO_ADDED, &CCompass::Redraw>(),
                                             UiOn<UI_MSG_PARTY_HERO_REMOVED, &CCompass::Redraw>(),
                                             UiOn<UI_MSG_PARTY_LEADER_CHANGED, &CCompass::Redraw>(),
                                             UiOn<UI_MSG_QUEST_UPDATED, &CCompass::OnQuest>(),
                                             UiOn<UI_MSG_QUEST_MARKER, &CCompass::OnQuest>(),
                                             UiOn<UI_MSG_QUEST_ACTIVE_SET, &CCompass::OnQuest>(),
                                             UiOn<UI_MSG_QUEST_MARKER_SET, &CCompass::OnQuest>(),
                                             UiOn<UI_MSG_QUEST_REMOVED, &CCompass::OnQuestRemoved>(),
                                             UiOn<UI_MSG_QUEST_ACTIVE_CLEARED, &CCompass::HideQuest>()};
};

}  // namespace

u32 CompassFrameProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CCompass>(hdr, msg, out);
}
