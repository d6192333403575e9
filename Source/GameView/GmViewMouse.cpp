#include <cmath>
#include <optional>
#include <utility>

#include "Event/EventInput.h"
#include "Game/Char/CharCliAction.h"
#include "Game/Char/CharConstWire.h"
#include "Game/Cinematic/CinematicCli.h"
#include "Game/Gadget/GadgetWire.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemInventory.h"
#include "Game/Mission/MsCli.h"
#include "GameView/GmSwipeZone.h"
#include "GameView/GmViewInternal.h"
#include "View/AvApi.h"
#include "Windows/Core/GmCam.h"
#include "Windows/Core/GmViewWindows.h"
#include "Windows/Core/GmWalk.h"
#include "Windows/Hud/GmSkBar.h"

// The mouse, fingers and sticks over the world. Points run from -1 to 1.

namespace {

enum EButton : u32 { BUTTON_LEFT = 0, BUTTON_MIDDLE = 1, BUTTON_RIGHT = 2 };

bool IsWorldShut() {
    return g_gmView.Has(GM_VIEW_FLAG_WORLD_MAP) || CinematicCliIsRunning();
}

void NotePoint(Coord2f point) {
    if (point != g_gmView.mouse) g_gmView.Set(GM_VIEW_FLAG_MOUSE_MOVED, true);
    g_gmView.mouse = point;
}

void GmViewOnWorldClick(FrameId view, const FrameMsgMouse& mouse) {
    if (!std::isfinite(mouse.point.x) || !std::isfinite(mouse.point.y)) return;
    if (g_gmView.clickedAgent && mouse.flags & EVENT_MOUSE_FURTHER_CLICK) return;  // two have said it all
    // Whom the first half of a double click has hit gets the second one, too: by now the picture may have moved, or he
    // has gone. And what the first half has opened stays open.
    const bool isSecond = mouse.flags & EVENT_MOUSE_DOUBLE_CLICK;
    const u32 clicked = isSecond ? g_gmView.clickedAgent : 0;
    if (!clicked) DialogCloseTransient(view);
    FrameSetFocus(0);

    constexpr u32 ALL_MODIFIERS = FRAME_MODIFIER_ALT | FRAME_MODIFIER_CTRL | FRAME_MODIFIER_SHIFT;
    if ((mouse.modifiers & ALL_MODIFIERS) == ALL_MODIFIERS && MissionCliIsPrivileged()) {
        if (const u32 agentId = AvPick(AV_FILTER_CHARACTERS, mouse.point)) GmCamSetAgent(agentId);
        return;
    }
    if (mouse.flags & EVENT_MOUSE_GAMEPAD) return;

    const u32 agentId = clicked ? clicked : AvPick(GmViewWithoutSelf(GM_FILTER_PICK), mouse.point);
    if (AvValidate(agentId)) {
        UiMsgGameSelect select{UiMsgGameSelect::FLAG_DUE_TO_CLICK, agentId};
        if (isSecond) select.flags |= UiMsgGameSelect::FLAG_DBL_CLICK;
        return FrameBroadcastMsg(UI_MSG_GAME_SELECT, &select);
    }
    if (clicked) return;
    constexpr u32 MAP_WITHOUT_CLICK_WALK = 467;
    if (MissionCliIsObserver() || g_gmView.Has(GM_VIEW_FLAG_SUPPRESS_ACTIONS | GM_VIEW_FLAG_NO_CLICK_WALK) ||
        MissionCliGetMapId() == MAP_WITHOUT_CLICK_WALK)
        return;
    GmCamNoteClickInteract();
    GmWalkClickToMove(mouse.point);
}

// ---- What is dragged onto the world ----

bool CanDropItem(u32 dragType, u32 itemId) {
    if (!GmViewIsGameMap() || CinematicCliIsRunning()) return false;
    if (dragType == GM_DRAG_GOLD) return true;
    if (!ItemCliValidate(itemId)) return false;
    if (dragType == GM_DRAG_ITEM) return !(ItemCliGetData(itemId)->flags & ITEM_FLAG_BOUND);
    u32 bagSlot, holdsItems;
    ItemCliGetContainerBag(itemId, &bagSlot, &holdsItems);
    return !holdsItems;
}

bool HoversGadgetForItems() {
    const u32 agentId = AvGetHoverTarget();
    return AvGetType(agentId) == AV_TYPE_GADGET && AvGadgetGetKindFlags(agentId) & GADGET_TAKES_ITEMS;
}

// Windows let drops pass for which they have no use, so that what is dragged out of something can be let go of over
// them, too. But into the world goes only what is dropped where a click would reach that.
FrameId GetUnder(FrameId view, const FrameMsgDrag& drag) {  // the view for the world, its child around a panel, or 0
    u32 element;
    const Coord2f point = FrameMapPoint(view, FrameNormalizedToLocal(view, drag.point), FRAME_ROOT);
    FrameId id = FrameHitTest(point, FRAME_MOUSE_LEFT, &element);
    while (id && id != view && FrameGetParent(id) != view)
        id = FrameGetParent(id);
    return id;
}
bool IsOverWorld(FrameId view, const FrameMsgDrag& drag) {  // also where a name or a speech stands before it
    const FrameId id = GetUnder(view, drag);
    return id == view || (id && FrameGetChildCode(id) >= CONTROL_AGENT_FLOATER);
}
bool IsOverWindow(FrameId view, const FrameMsgDrag& drag) {
    const FrameId id = GetUnder(view, drag);
    return !id || FrameTestStyles(id, FRAME_STYLE_POPUP);
}

u32 GetDropEffect(FrameId view, const FrameMsgDrag& drag) {
    constexpr u32 DROP_MOVE = 1;
    switch (drag.dragType) {
        case GM_DRAG_COMPASS:
            return IsOverWorld(view, drag) ? DROP_MOVE : 0;
        case GM_DRAG_GOLD:
        case GM_DRAG_ITEM:
        case GM_DRAG_BAG:
            return CanDropItem(drag.dragType, drag.data.Value()) && IsOverWorld(view, drag) ? GM_DROP_AWAY : 0;
        case GM_DRAG_CART_ITEM:
            return GM_DROP_AWAY;
        case GM_DRAG_SKILL:
            return GmViewIsOutpost() && drag.data.As<const GmSkDrag>()->hotKeyIndex != CHAR_SKILL_HOTKEYS ? GM_DROP_AWAY
                                                                                                          : 0;
        case GM_DRAG_START_ITEM:
        case GM_DRAG_START_ICON:
            return IsOverWindow(view, drag) ? 0 : drag.dragType;  // it would be hidden
        case GM_DRAG_USE: {
            const bool isInside = IsOverWorld(view, drag);
            NotePoint(drag.point);
            g_gmView.Set(GM_VIEW_FLAG_MOUSE_INSIDE | GM_VIEW_FLAG_DRAG_USE, isInside);
            return isInside && HoversGadgetForItems() ? drag.dragType : 0;
        }
    }
    return 0;
}

}  // namespace

// ---- The mouse ----

void GmViewOnMouseDown(FrameId view, const FrameMsgMouse& mouse) {
    if (!(mouse.flags & (EVENT_MOUSE_DOUBLE_CLICK | EVENT_MOUSE_FURTHER_CLICK)))
        g_gmView.clickedAgent = 0;  // also when nobody can be clicked now
    if (IsWorldShut()) return;
    const bool isPlayer = !MissionCliIsObserver();
    if (mouse.button == BUTTON_MIDDLE || mouse.button == BUTTON_RIGHT) {
        if (!(mouse.buttonState & (mouse.button == BUTTON_MIDDLE ? FRAME_MOUSE_RIGHT : FRAME_MOUSE_MIDDLE))) {
            GmCamSetMode(GM_CAM_MODE_SPARE, true);
            FrameQueryMouseButton(mouse.button);
        }
    } else if (mouse.buttonState == FRAME_MOUSE_LEFT) {
        GmViewOnWorldClick(view, mouse);
    } else if (mouse.button == BUTTON_LEFT && isPlayer) {
        DialogCloseTransient(view);
        GmWalkMouseBegin();
    }
    if (isPlayer) GmWalkSetButtons(mouse.buttonState, true);
}

void GmViewOnMouseUp(const FrameMsgMouse& mouse) {
    if (mouse.button == BUTTON_MIDDLE || mouse.button == BUTTON_RIGHT) GmCamSetMode(GM_CAM_MODE_SPARE, false);
    if (MissionCliIsObserver()) return;
    if (mouse.button == BUTTON_LEFT) GmWalkMouseUp();
    GmWalkSetButtons(mouse.buttonState, false);
}

void GmViewOnMouseMove(const FrameMsgMouse& mouse) {
    NotePoint(mouse.point);
    g_gmView.Set(GM_VIEW_FLAG_MOUSE_INSIDE, mouse.inside);
    g_gmView.Set(GM_VIEW_FLAG_DRAG_USE, false);
    if (!MissionCliIsObserver()) GmWalkMouseMove(mouse.point);
}

void GmViewOnMouseWheel(const FrameMsgMouse& mouse) {
    constexpr f32 NOTCH = 120;
    if (!IsWorldShut() && std::fabs(mouse.amount) >= NOTCH) GmCamZoom(mouse.amount / NOTCH);
}

void GmViewDragQuery(FrameId view, const FrameMsgDrag& drag) {
    *drag.accept.As<i32>() = static_cast<i32>(GetDropEffect(view, drag));
}

void GmViewOnDrop(FrameId view, const FrameMsgDrag& drag) {
    const u32 effect = static_cast<u32>(*drag.accept.As<const i32>());
    if (drag.dragType == GM_DRAG_COMPASS) {
        u32 isTaken = 0;
        GmViewSend(view, CONTROL_COMPASS, COMPASS_MSG_WORLD_CLICK, &drag, &isTaken);
    } else if (drag.dragType == GM_DRAG_USE && effect == GM_DRAG_USE && AvValidate(AvGetHoverTarget())) {
        CharCliUseOnAgent(AvGetHoverTarget(), drag.data.Value());
    } else if (effect == GM_DROP_AWAY) {
        GmViewDropOnWorld(view, drag);
    }
}

// ---- Fingers ----

void GmViewOnSwipeNotify(FrameId view, const FrameMsgNotify& notify) {
    if (notify.notifyId < SWIPE_ZONE_NOTIFY_TOUCH) return;
    const auto& touch = *notify.param.As<const SwipeZoneTouch>();
    if (notify.notifyId == SWIPE_ZONE_NOTIFY_TOUCH) g_gmView.swipeTouch = touch.touch;
    if (g_gmView.swipeTouch != touch.touch) return;
    switch (notify.notifyId) {
        case SWIPE_ZONE_NOTIFY_TAP: {
            FrameMsgMouse click{};
            click.point = FrameLocalToNormalized(view, FrameMapPoint(notify.frameId, touch.point, view));
            GmViewOnWorldClick(view, click);
            GmViewOnMouseUp(click);
            return g_gmView.swipeTouch.reset();
        }
        case SWIPE_ZONE_NOTIFY_DRAG_BEGIN:
            return GmCamSetMode(GM_CAM_MODE_SPARE, true);
        case SWIPE_ZONE_NOTIFY_DRAG:
            return GmCamInput(GM_CAM_INPUT_ROTATE, touch.point);
        case SWIPE_ZONE_NOTIFY_DRAG_END:
            GmCamSetMode(GM_CAM_MODE_SPARE, false);
            return g_gmView.swipeTouch.reset();
    }
}

// ---- Sticks ----

void GmViewSetWalkStick(FrameId view, Coord2f stick) {
    if (MissionCliIsObserver() || CinematicCliIsRunning()) return;
    if (stick != Coord2f{}) DialogCloseTransient(view);
    GmWalkSetStick(stick);
}

void GmViewOnStick(FrameId view, const FrameMsgGamepadStick& stick) {
    constexpr u32 STICK_WALK = 1, STICK_CAMERA = 2;
    if (stick.action == STICK_WALK) GmViewSetWalkStick(view, {stick.x, stick.y});
    if (stick.action == STICK_CAMERA && !CinematicCliIsRunning()) GmCamSetStick({stick.x, stick.y});
}

void GmViewReleaseSticks() {
    GmCamSetStick({});
    if (!MissionCliIsObserver()) GmWalkSetStick({});
}
