/*
 * Lets the player drag, size or nudge a window by way of an outline frame, and stores the result
 * as the window's preference. Dragging changes the outline first; OnFrameRectChanged then fits the
 * window into it, and at the end of the drag OnMoved lays the outline over the window again and
 * stores. In the other direction, a changed preference or screen makes the outline wait for the
 * next prepare message and then copy the window's geometry. Two flags keep these directions from
 * feeding each other. The window is looked up by its child code each time, so the methods cope
 * with it being gone.
 */
#include "Ui/Controls/UiCtlPlace.h"

#include <algorithm>

#include "Base/Key.h"
#include "Base/Str.h"
#include "Event/EventInput.h"
#include "Frame/FrKeyPress.h"
#include "Game/UiMsg.h"
#include "Graphics/GrFont.h"
#include "Settings/Pref.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiCtl.h"

namespace {

constexpr u32 STYLE_NO_CENTER = 0x800;  // of windows that never belong to the middle of the screen
constexpr f32 HANDLE = 8;

struct Handle {
    u32 element;
    f32 x, y;  // as parts of the rectangle
};
// HitTest takes the first match, so the corners stand before the sides: on an outline so small
// that the handles overlap, the corner wins. y grows upwards, so 1 is the top edge.
constexpr Handle s_handles[] = {
    {FRAME_ELEMENT_TOP_LEFT, 0, 1},    {FRAME_ELEMENT_TOP_RIGHT, 1, 1}, {FRAME_ELEMENT_BOTTOM_RIGHT, 1, 0},
    {FRAME_ELEMENT_BOTTOM_LEFT, 0, 0}, {FRAME_ELEMENT_TOP, 0.5f, 1},    {FRAME_ELEMENT_RIGHT, 1, 0.5f},
    {FRAME_ELEMENT_BOTTOM, 0.5f, 0},   {FRAME_ELEMENT_LEFT, 0, 0.5f},
};

// The handle is centred on its point and so reaches half its size beyond the outline: at a width
// of 100 the right one spans 96 to 104.
Rect4f GetHandleRect(const Handle& handle, Size2f size) {
    const f32 x = handle.x * size.width, y = handle.y * size.height;
    return {x - HANDLE / 2, y - HANDLE / 2, x + HANDLE / 2, y + HANDLE / 2};
}

class CPlace : public CUiCtl {
    void HitTest(const FrameMsgHitTest& test) const {
        const auto isIn = [&](const Rect4f& rect) {
            return test.point.x >= rect.left && test.point.x < rect.right && test.point.y >= rect.bottom &&
                   test.point.y < rect.top;
        };
        for (const Handle& handle : s_handles) {
            if (!isIn(GetHandleRect(handle, test.size))) continue;
            *test.element = static_cast<i32>(handle.element);
            return;
        }
        // Reached only when no handle was hit. The whole inside acts as a title bar, by which the
        // outline is moved; elsewhere the element stays as the caller set it.
        if (isIn({0, 0, test.size.width, test.size.height})) *test.element = FRAME_ELEMENT_TITLE;
    }

    void OnElement(const FrameMsgNonclientElement& element) {
        if (element.clickElement) FrameSetFocus(m_frameId);
        if (element.mouseFlags & EVENT_MOUSE_DOUBLE_CLICK && element.clickElement == FRAME_ELEMENT_TITLE) Restore();
        // OnFrameRectChanged reads this to learn which sides the player is moving.
        m_element = element.clickElement;
        Redraw();
    }

    void OnMoved() {
        // The window may have taken another size than the outline was dragged to, so the outline
        // is first put back over it. Store reads the window, not the outline.
        Synchronize();
        Store();
    }
    void OnPrefChanged(const UiMsgPrefWindow& changed) {
        // Leaves out the changes that Store itself causes, and those that come while a wait is
        // already under way.
        if (changed.pref == m_pref && !m_isStoring && !m_waitingForClientPosition) Wait();
    }
    void Redraw() { FrameInvalidateLayers(m_frameId, 1u << FRAME_BACKGROUND_LAYER); }
    void ShowOutline(u32 isShown) { FrameShow(m_frameId, isShown); }
    void Remove() {
        FrameEnable(m_frameId, false);  // lets go of it, and the window's new place is stored
        FrameDestroy(m_frameId);
    }

    // The outline is a sibling of its window, so the code is looked up in their common parent.
    FrameId GetWindow() const { return FrameGetChild(FrameGetParent(m_frameId), m_windowCode); }

    void OnFrameCreate(FrameParam createParam) override {
        const auto& create = *createParam.As<const UiCtlPlaceCreate>();
        m_windowCode = create.windowCode;
        m_pref = create.pref;
        // Kept for as long as the outline exists, so a double click goes back to this place even
        // after several moves have been stored.
        m_atOpen = PrefGetWindow(m_pref);
        Synchronize();
    }

    static void Place(FrameId frameId, FrameId windowId, Coord2f position, Size2f size) {
        Size2f parent;
        // Outline and window share a parent, so the window's parent size serves for placing either
        // of them.
        FrameGetGeometry(windowId, nullptr, nullptr, &parent);
        const bool noCenter = FrameTestStyles(windowId, STYLE_NO_CENTER);
        FrameSetRectAnchored(frameId, position, size, UiPlacementGetSides(position, size, parent, noCenter));
    }

    // The outline goes where the window is, as soon as that is known.
    void Synchronize() {
        const FrameId windowId = GetWindow();
        Coord2f position;
        Size2f size;
        if (windowId) FrameGetGeometry(windowId, &position, &size);
        // Without a width and a height the window has no usable place yet; the next prepare
        // message tries again.
        if (!size.width || !size.height) return Wait();
        Place(m_frameId, windowId, position, size);
        // Cleared only after Place: while it is set, OnFrameRectChanged ignores the outline's new
        // rectangle instead of fitting the window to it.
        m_waitingForClientPosition = false;
        Unsubscribe({FRAME_MSG_PREPARE});
        Redraw();
    }
    void Wait() {
        m_waitingForClientPosition = true;
        Subscribe({FRAME_MSG_PREPARE});
    }
    void OnFramePrepare(f32) override {  // after the window was laid out
        ASSERT(m_waitingForClientPosition);
        Synchronize();
    }

    void Store() {
        const FrameId windowId = GetWindow();
        if (!windowId) return;
        // OnPrefChanged must see this set while the preference is written, or the outline would
        // start waiting on its own change.
        m_isStoring = true;
        PrefSetWindow(m_pref, PrefWindowFromFrame(m_pref, FrameGetPosition(windowId)));
        m_isStoring = false;
    }

    void Restore() const {  // the place, not whether it is visible
        PrefWindow window = m_atOpen;
        // Takes all flags but the visible one from the opening state. A window that was visible
        // then and is hidden now stays hidden.
        window.flags = (window.flags & ~PREF_WINDOW_VISIBLE) | (PrefGetWindow(m_pref).flags & PREF_WINDOW_VISIBLE);
        PrefSetWindow(m_pref, window);
    }

    // The window takes the size that it wants inside of the outline, and keeps the sides that the player doesn't move.
    void OnFrameRectChanged(const FrameMsgRect& rect) override {
        const FrameId windowId = GetWindow();
        if (m_waitingForClientPosition || !windowId) return;
        if (m_element == FRAME_ELEMENT_NONE) return Wait();  // the screen has changed, and the window places itself
        Size2f size = FrameMeasure(windowId, rect.size);
        const Rect4f insets = FrameGetInsets(windowId);  // all that a window measures that wants no size of its own
        if (size.width <= insets.left + insets.right) size.width = rect.size.width;
        if (size.height <= insets.bottom + insets.top) size.height = rect.size.height;
        const auto isActive = [&](std::initializer_list<u32> elements) {
            return std::find(elements.begin(), elements.end(), m_element) != elements.end();
        };
        Coord2f position = rect.position;
        // Dragging on the left keeps the right edge. If the outline is at 100 and 200 wide but the
        // window takes 180, x becomes 120 and the right edge stays at 300.
        if (isActive({FRAME_ELEMENT_TOP_LEFT, FRAME_ELEMENT_BOTTOM_LEFT, FRAME_ELEMENT_LEFT}))
            position.x += rect.size.width - size.width;
        // Unless a top handle is dragged, the top edge stays. An outline at 50 and 100 high with a
        // window of 80 gives y 70, and the top remains at 150.
        if (!isActive({FRAME_ELEMENT_TOP_LEFT, FRAME_ELEMENT_TOP_RIGHT, FRAME_ELEMENT_TOP}))
            position.y += rect.size.height - size.height;
        // Moves the window only. The outline stays as the player drags it, so the two may differ
        // in size until OnMoved.
        Place(windowId, windowId, position, size);
        Redraw();
    }

    void OnFrameKeyDown(const FrameMsgKey& key) override {
        const f32 step = FrameGetPixelSize();
        Coord2f way{};
        switch (key.key) {
            case KEY_DOWN:
                way.y = -step;
                break;
            case KEY_UP:
                way.y = step;
                break;
            case KEY_LEFT:
                way.x = -step;
                break;
            case KEY_RIGHT:
                way.x = step;
                break;
            default:
                // Keys other than the arrows are handed back, not swallowed.
                return FrameLeaveKey();
        }
        const FrameId windowId = GetWindow();
        if (!windowId) return;
        // Both frames move by the same step, so the outline stays over its window.
        for (const FrameId id : {m_frameId, windowId}) {
            Coord2f position;
            Size2f size;
            FrameGetGeometry(id, &position, &size);
            Place(id, windowId, position + way, size);
        }
        // A key press has no end-of-move message to store the place, so it is done at each step.
        Store();
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        const FrameId windowId = GetWindow();
        if (!windowId) return;
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER)) DrawOutlines(windowId, draw);
        const Rect4f& frame = draw.frameRect;
        if (UiIsLayer(draw, FRAME_TITLE_LAYER))
            FrameAddText(m_frameId, FrameGetTitle(windowId), STR_ALL,
                         {frame.left + 1, frame.bottom + 1, frame.right - 1, frame.top - 1}, 0,
                         FRAME_TEXT_STYLE_DEFAULT, GR_TEXT_HALO, 0xFFFFFF00, nullptr, nullptr, FRAME_TITLE_LAYER);
    }
    void DrawOutlines(FrameId windowId, const FrameMsgDraw& draw) {
        constexpr u32 SOLID = 0xFFFFFFFF, DASHED = 0x0F0F0F0F;
        constexpr f32 CLEARLY = 8;  // another size
        const bool hasFocus = FrameHasFocus(m_frameId);
        const GrColor color = hasFocus ? 0xFFFFFF00 : draw.trackElement ? 0xFFFFFFFF : 0xFFC8C8C8;
        Coord2f windowPosition, position;
        Size2f windowSize, size;
        FrameGetGeometry(windowId, &windowPosition, &windowSize);
        FrameGetGeometry(m_frameId, &position, &size);
        // Drawing is relative to the outline, so the window's corner has to be converted from the
        // parent's coordinates.
        const Coord2f corner = windowPosition - position;
        const auto add = [&](const Rect4f& rect, u32 pattern) {
            FrameAddOutline(m_frameId, rect, color, pattern, FRAME_BACKGROUND_LAYER);
        };
        add({corner.x, corner.y, corner.x + windowSize.width, corner.y + windowSize.height}, SOLID);
        const f32 x = windowSize.width - size.width, y = windowSize.height - size.height;
        // The outline's own rectangle appears only when its size differs by more than 8 in a
        // straight line: 6 and 6 give 72, above 64, and draw it; 5 and 5 give 50 and don't.
        if (x * x + y * y > CLEARLY * CLEARLY) add(draw.frameRect, DASHED);
        if (!hasFocus) return;
        for (const Handle& handle : s_handles)
            add(GetHandleRect(handle, size), SOLID);
    }

    i32 m_windowCode = 0;
    u32 m_pref = 0;
    PrefWindow m_atOpen;
    u32 m_element = FRAME_ELEMENT_NONE;  // that is being dragged
    // While this is set, the window isn't fitted to the outline and preference changes start no
    // second wait.
    bool m_waitingForClientPosition = false;
    bool m_isStoring = false;

public:
    static constexpr u32 STYLES = FRAME_STYLE_POPUP;
    // The focus message redraws because the colour and the handles depend on it.
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_HIT_TEST_FRAME, &CPlace::HitTest>(),
                                             UiOn<FRAME_MSG_NONCLIENT_ELEMENT, &CPlace::OnElement>(),
                                             UiOn<FRAME_MSG_FOCUS, &CPlace::Redraw>(),
                                             UiOn<FRAME_MSG_MOVE_END, &CPlace::OnMoved>(),
                                             UiOn<FRAME_MSG_SIZE_END, &CPlace::OnMoved>(),
                                             UiOn<UI_MSG_PREF_WINDOW_CHANGED, &CPlace::OnPrefChanged>(),
                                             UiOn<UI_MSG_PLACEMENT_SHOW, &CPlace::ShowOutline>(),
                                             UiOn<UI_MSG_PLACEMENT_REMOVE, &CPlace::Remove>()};
};

}  // namespace

u32 UiCtlPlaceProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPlace>(hdr, msg, out);
}
