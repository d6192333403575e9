/*
 * Moves the focus among controls on Tab and on clicks, and lets a dialog hand its focus and its
 * enabled state down to its children. A Tab key goes from CtlDefProc through OnTab to TabFrom,
 * which collects the tab stops with CtlDefWalkTabStops and focuses the first one that can be seen
 * after scrolling. Dialogs use the same walk with CtlDefFocusIfTabStop as its visitor. Setting the
 * focus, enabling and layout may end frames, so ids are tested again after such calls.
 */
#include "Frame/Controls/CtlDef.h"

#include "Frame/Controls/CtlView.h"
#include "Frame/FrKeyPress.h"
#include "Frame/FrRect.h"

namespace {

// Hidden are also those inside, but not what is only scrolled out of sight.
bool IsHidden(FrameId frameId) {
    // The loop stops at the first frame that isn't shown, or at 0 above the topmost one, so the id
    // it ends with is the answer.
    while (frameId && FrameIsShown(frameId))
        frameId = FrameGetParent(frameId);
    return frameId;
}

bool IsCandidate(FrameId frameId) {
    return FrameHasClass(frameId, CtlDefProc) && FrameIsEffectivelyEnabled(frameId) && !IsHidden(frameId);
}

struct Walk {
    u32 childRelation;
    u32 siblingRelation;
    CtlWalkVisitor visitor;
    FrameParam userData;
};

// True ends the walk: the visitor said so, or it is back at its start.
bool CtlDefVisitSubtree(const Walk& walk, FrameId frameId, FrameId stopId) {
    ASSERT(frameId);
    // The stop is tested before the children, so nothing inside the start frame is offered a
    // second time. A stop of 0 matches no frame.
    if (frameId == stopId) return true;
    for (FrameId childId = FrameGetRelative(frameId, walk.childRelation); childId;
         childId = FrameGetRelative(frameId, walk.siblingRelation, childId)) {
        if (CtlDefVisitSubtree(walk, childId, stopId)) return true;
    }
    return IsCandidate(frameId) && walk.visitor(frameId, walk.userData);
}

void FocusFirst(FrameId dialogId) {
    CtlDefWalkTabStops(FrameGetRelative(dialogId, FRAME_REL_CHILD_FIRST), 0, CtlDefFocusIfTabStop);
}

// Tab goes round in it.
bool IsWindow(FrameId frameId) {
    return FrameHasClass(frameId, CtlDefDlgProc) || FrameTestStyles(frameId, FRAME_STYLE_POPUP);
}

bool IsInWindow(FrameId frameId) {
    for (FrameId id = FrameGetParent(frameId); id; id = FrameGetParent(id)) {
        if (IsWindow(id)) return true;
    }
    return false;
}

void ScrollTo(FrameId frameId) {
    Size2f size;
    FrameGetGeometry(frameId, nullptr, &size);
    for (FrameId viewId = FrameGetParent(frameId); viewId; viewId = FrameGetParent(viewId)) {
        const FrameId pageId = FrameHasClass(viewId, CtlViewProc) ? CtlViewGetPage(viewId) : 0;
        if (!pageId || pageId == frameId) continue;
        // The corner is mapped anew for each view, since scrolling an inner view may have moved
        // the frame on the outer pages.
        const Coord2f corner = FrameMapPoint(frameId, {}, pageId);
        CtlViewScrollToRect(viewId, {corner.x, corner.y, corner.x + size.width, corner.y + size.height});
    }
}

// Only what can be seen can have the focus, so it is scrolled there first. The layout may end frames of the walk.
void TabFrom(FrameId frameId, u32 walkFlags) {
    TArray<FrameId> stops;
    constexpr CtlWalkVisitor collect = [](FrameId id, FrameParam collected) {
        if (FrameTestStyles(id, FRAME_STYLE_TABSTOP)) collected.As<TArray<FrameId>>()->Add(id);
        return false;
    };
    // The collecting visitor always answers false, so the walk makes its full round before any
    // scrolling begins.
    CtlDefWalkTabStops(frameId, walkFlags, collect, &stops);
    for (const FrameId id : stops) {
        if (FrameIsValid(id)) ScrollTo(id);
        // The layout must catch up with the scrolling before FrameIsVisible is asked. A stop that
        // is still out of sight is passed over for the next one.
        FrameLayoutPass();
        if (FrameIsValid(id) && FrameIsVisible(id)) return FrameSetFocus(id);
    }
}

void OnTab(FrameId frameId, u32 modifiers) {
    // Tab with a modifier besides Shift does nothing, so below any modifier at all means Shift and
    // thus backward. Outside a dialog or popup there is nothing to go round in, and Tab does
    // nothing either.
    if (modifiers & ~FRAME_MODIFIER_SHIFT || !IsInWindow(frameId)) return;
    TabFrom(frameId, CTL_WALK_SKIP_START | (modifiers ? CTL_WALK_BACKWARD : 0));
}

}  // namespace

void CtlDefWalkTabStops(FrameId startId, u32 flags, CtlWalkVisitor visitor, FrameParam userData) {
    if (!startId) return;
    const bool backward = flags & CTL_WALK_BACKWARD;
    const Walk walk{backward ? FRAME_REL_CHILD_LAST : FRAME_REL_CHILD_FIRST,
                    backward ? FRAME_REL_CHILD_PREV : FRAME_REL_CHILD_NEXT, visitor, userData};
    if (!(flags & CTL_WALK_SKIP_START) && CtlDefVisitSubtree(walk, startId, 0)) return;
    // Goes on with the siblings, and climbs when there are no more. At a window it starts over at
    // the other end instead of climbing out: with A, B and C in a dialog and a start at B the
    // order is B, C, A, and then B ends it.
    FrameId currentId = startId;
    while (const FrameId parentId = FrameGetParent(currentId)) {
        FrameId nextId = FrameGetRelative(parentId, walk.siblingRelation, currentId);
        if (!nextId) {
            if (!IsWindow(parentId)) {
                currentId = parentId;
                continue;
            }
            nextId = FrameGetRelative(parentId, walk.childRelation);
        }
        if (CtlDefVisitSubtree(walk, nextId, startId)) return;
        currentId = nextId;
    }
}

// Unlike TabFrom, this doesn't scroll a hidden stop into sight first; it refuses it. The answer is
// true even if the focus change ended the frame, as the focus has been dealt with by then.
bool CtlDefFocusIfTabStop(FrameId frameId, FrameParam) {
    if (!FrameTestStyles(frameId, FRAME_STYLE_TABSTOP) || !FrameIsVisible(frameId)) return false;
    FrameSetFocus(frameId);
    if (FrameIsValid(frameId)) ScrollTo(frameId);
    return true;
}

void CtlDefTabInto(FrameId windowId, const FrameMsgKey& key) {
    const FrameId focusId = FrameGetFocus();
    if (focusId && focusId != windowId && FrameIsDescendant(windowId, focusId)) return OnTab(focusId, key.modifiers);
    const bool backward = key.modifiers & FRAME_MODIFIER_SHIFT;
    // The start isn't skipped here, so the first child, or the last one with Shift, can take the
    // focus itself.
    TabFrom(FrameGetRelative(windowId, backward ? FRAME_REL_CHILD_LAST : FRAME_REL_CHILD_FIRST),
            backward ? CTL_WALK_BACKWARD : 0);
}

void CtlDefEnableChildren(FrameId frameId, bool enable) {
    FrameId nextId = 0;
    for (FrameId childId = FrameGetRelative(frameId, FRAME_REL_CHILD_FIRST); FrameIsValid(childId); childId = nextId) {
        // The next sibling is fetched before FrameEnable, which may end the child.
        nextId = FrameGetRelative(frameId, FRAME_REL_CHILD_NEXT, childId);
        if (FrameTestStyles(childId, FRAME_STYLE_POPUP)) continue;
        FrameEnable(childId, enable);
        if (FrameIsValid(childId)) CtlDefEnableChildren(childId, enable);
    }
}

u32 CtlDefProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_DRAW_PART:
            if (!static_cast<const FrameMsgDrawPart*>(msg)->part) return 0;  // controls have no background
            break;
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = FrameStockPartProc;
            return 0;
        case FRAME_MSG_CREATE:
            ASSERT(FrameHasClass(hdr->frameId, CtlDefProc));
            break;
        case FRAME_MSG_KEY_DOWN: {
            const auto& key = *static_cast<const FrameMsgKey*>(msg);
            if (key.key == KEY_TAB)
                OnTab(hdr->frameId, key.modifiers);
            else
                FrameLeaveKey();
            break;
        }
        case FRAME_MSG_MOUSE_DOWN:
            if (!static_cast<const FrameMsgMouse*>(msg)->button && hdr->styles & FRAME_STYLE_TABSTOP)
                FrameSetFocus(hdr->frameId);
            break;
        default:
            break;
    }
    return FrameDefProc(hdr, msg, out);
}

u32 CtlDefDlgProc(const FrameHdr* hdr, const void* msg, void* out) {
    const FrameId id = hdr->frameId;
    switch (hdr->msgId) {
        case FRAME_MSG_ACTIVATE:
        case FRAME_MSG_MOUSE_DOWN:
            // A parameter of 0 means that the dialog is no longer active, and the focus is left
            // alone.
            if (hdr->msgId == FRAME_MSG_ACTIVATE && !FrameParam(msg)) break;
            if (!FrameIsDescendant(id, FrameGetFocus())) FocusFirst(id);
            break;
        case FRAME_MSG_CREATE:
            ASSERT(FrameHasClass(id, CtlDefDlgProc));
            break;
        case FRAME_MSG_ENABLE:
            CtlDefEnableChildren(id, FrameParam(msg).Value());
            break;
        case FRAME_MSG_FOCUS:
            if (!FrameParam(msg)) break;
            FocusFirst(id);
            // If no control took the focus, the dialog still has it and gives it up.
            if (FrameGetFocus() == id) FrameSetFocus(0);
            break;
        default:
            break;
    }
    return FrameDefProc(hdr, msg, out);
}
