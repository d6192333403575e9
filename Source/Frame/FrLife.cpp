#include "Frame/FrInternal.h"

namespace {

// Frames that are being constructed or torn down right now or get another class, the innermost last. Their
// handlers may destroy them or a frame around them. That has to wait until they are done, because their
// procedures and the engine go on working with them; it is noted here.
TArray<Frame*> s_busy;
TArray<FrameId> s_doomed;

bool HasBusyDescendant(const Frame* frame) {
    for (const Frame* busy : s_busy) {
        if (FrameRelationIsDescendant(frame, busy)) return true;
    }
    return false;
}

void Destroy(Frame* frame);

void DestroyDoomed() {
    for (u32 i = 0; i < s_doomed.Count();) {
        Frame* frame = FrameFind(s_doomed[i]);
        if (frame && HasBusyDescendant(frame)) {
            ++i;
            continue;
        }
        s_doomed.DeleteOrdered(i);
        if (!frame) continue;
        Destroy(frame);
        i = 0;
    }
}

void DestroyOrWait(Frame* frame) {
    if (HasBusyDescendant(frame)) {
        s_doomed.Add(frame->m_id);
    } else {
        Destroy(frame);
    }
}

void Teardown(Frame* frame) {
    s_busy.Add(frame);
    FrameTouchDestroying(frame);
    FrameRelationDetach(frame);
    for (;;) {
        FrameClassesDestroy(frame);
        Frame* child = frame->m_children.Tail();  // made by those handlers, whose own may add classes again
        if (!child) break;
        Destroy(child);
    }

    // From here on nobody can reach the frame any more. What follows still sends messages, to others.
    FrameRelationUnlink(frame);
    FrameCacheDropFrames();
    FrameIdRelease(frame);
    FrameRectApplyStyles(frame);
    KeyOnFrameDestroy(frame);
    GamepadOnFrameDestroy(frame);
    MouseOnFrameDestroy(frame);
    FrameTextDestroy(frame);
    FrameTipDestroy(frame);
    FrameTimerDestroy(frame);
    FrameNonclientDestroy(frame);
    FrameCursorDestroy(frame);
    FrameContentDestroy(frame);

    ASSERT(*s_busy.Top() == frame);
    s_busy.Pop();
    delete frame;
    FrameClassesOnFrameGone();
}

// Whoever is in the middle of destroying a frame finds it gone when a handler destroyed the parent meanwhile.
void Destroy(Frame* frame) {
    const FrameId id = frame->m_id;
    if (!(frame->m_state & FRAME_STATE_DESTROYING)) {
        FrameSetState(frame, FRAME_STATE_DESTROYING, 0);
        FrameNotifyParent(frame, FRAME_NOTIFY_DESTROY);
        if (!FrameFind(id)) return;
    }
    while (Frame* child = frame->m_children.Tail()) {
        Destroy(child);
        if (!FrameFind(id)) return;
    }
    Teardown(frame);
}

}  // namespace

void FrameHold(Frame* frame) {
    s_busy.Add(frame);
}

void FrameLetGo(Frame* frame) {
    ASSERT(*s_busy.Top() == frame);
    s_busy.Pop();
    DestroyDoomed();
}

FrameId FrameConstruct(Frame* parent, u32 styles, i32 childCode, FrameMsgProc proc, FrameParam createParam,
                       const char16_t* name) {
    Frame* frame = new Frame;
    FrameIdAlloc(frame);
    const FrameId id = frame->m_id;
    frame->m_styles = styles;
    frame->m_childCode = childCode;
    frame->m_parent = parent;
    if (parent) frame->m_textStyle = parent->m_textStyle;
    FrameRelationLink(frame, name);
    FrameCursorInit(frame);
    FrameContentInit(frame);
    FrameQueueLayout(frame);

    s_busy.Add(frame);
    TArray<FrameClassCreate> chain;
    FrameClassesCreate(frame, proc, createParam, &chain);
    FrameContentApplyStyles(frame);
    GamepadOnFrameCreated(frame);
    KeyOnFrameCreated(frame);
    MouseOnFrameCreated(frame);
    FrameRectApplyStyles(frame);
    FrameRelationApplyStyles(frame);
    if (frame->m_styles & FRAME_STYLE_HIDDEN) frame->m_state |= FRAME_STATE_HIDDEN;
    if (frame->m_styles & FRAME_STYLE_DISABLED) frame->m_state |= FRAME_STATE_DISABLED;
    FrameCacheDropFrames();
    FrameClassesSendCreate(frame, chain.Span());
    FrameSetState(frame, FRAME_STATE_CREATED, 0);
    ASSERT(*s_busy.Top() == frame);
    s_busy.Pop();

    FrameNotifyParent(frame, FRAME_NOTIFY_CREATE);
    if (FrameFind(id)) FrameSend(frame, FRAME_MSG_POST_CREATE);
    DestroyDoomed();
    return id;
}

FrameId FrameCreate(FrameId parentId, u32 styles, i32 childCode, FrameMsgProc proc, FrameParam createParam,
                    const char16_t* name) {
    return FrameConstruct(FrameFromIdOrRoot(parentId), styles, childCode, proc, createParam, name);
}

void FrameDestroy(FrameId frameId) {
    Frame* frame = FrameFind(frameId);
    if (!frame || frame->m_state & FRAME_STATE_DESTROYING) return;
    DestroyOrWait(frame);
    DestroyDoomed();
}

void FrameDestroyChildren(FrameId frameId) {
    Frame* frame = FrameFromId(frameId);
    TArray<FrameId> children;
    for (Frame* child = frame->m_children.Tail(); child; child = frame->m_children.Prev(child))
        children.Add(child->m_id);
    for (const FrameId childId : children) {
        if (Frame* child = FrameFind(childId)) DestroyOrWait(child);
    }
    DestroyDoomed();
}

void FrameClose(FrameId frameId) {
    Frame* frame = FrameFromId(frameId);
    u32 refuse = 0;
    FrameSend(frame, FRAME_MSG_CLOSE, {}, &refuse);
    if (refuse || !FrameFind(frameId)) return;
    FrameNotifyParent(frame, FRAME_NOTIFY_CLOSE, {}, &refuse);
    if (refuse) return;
    FrameDestroy(frameId);
}

bool FrameIsDestroying(FrameId frameId) {
    return FrameFromId(frameId)->m_state & FRAME_STATE_DESTROYING;
}
