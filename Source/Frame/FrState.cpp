#include "Frame/FrInternal.h"

void FrameSetState(Frame* frame, u32 set, u32 clear, u32 toggle) {
    const u32 old = frame->m_state;
    const u32 state = ((old & ~clear) | set) ^ toggle;
    const u32 changed = old ^ state;
    frame->m_state = state;

    constexpr u32 WATCHED = FRAME_STATE_INVISIBLE | FRAME_STATE_FOCUS | FRAME_STATE_DISABLED | FRAME_STATE_LAID_OUT;
    const FrameId id = frame->m_id;
    if (!(changed & WATCHED) || !FrameFind(id)) return;
    using Hook = void (*)(Frame*, u32, u32);
    for (const Hook hook : {Hook(FrameCacheOnStateChanged), Hook(FrameContentOnStateChanged),
                            Hook(GamepadOnStateChange), Hook(KeyOnStateChange), Hook(MouseOnStateChange)}) {
        hook(frame, state, changed);
        if (!FrameFind(id)) return;
    }
}

bool FrameIsVisibleChain(const Frame* frame) {
    for (; frame; frame = frame->m_parent) {
        if (frame->m_state & FRAME_STATE_INVISIBLE) return false;
    }
    return true;
}

bool FrameIsEnabledChain(const Frame* frame) {
    for (; frame; frame = frame->m_parent) {
        if (frame->m_state & FRAME_STATE_DISABLED) return false;
        if (frame->m_styles & (FRAME_STYLE_POPUP | FRAME_STYLE_OVERLAY)) break;
    }
    return true;
}

void FrameShow(FrameId frameId, bool show) {
    Frame* frame = FrameFromId(frameId);
    if (!(frame->m_state & FRAME_STATE_HIDDEN) == show) return;
    FrameSetState(frame, 0, 0, FRAME_STATE_HIDDEN);
    if (FrameFind(frameId)) FrameSend(frame, FRAME_MSG_SHOW, show);
}

void FrameEnable(FrameId frameId, bool enable) {
    Frame* frame = FrameFromId(frameId);
    if (!(frame->m_state & FRAME_STATE_DISABLED) == enable) return;
    FrameSetState(frame, 0, 0, FRAME_STATE_DISABLED);
    if (FrameFind(frameId)) FrameSend(frame, FRAME_MSG_ENABLE, enable);
}

bool FrameIsShown(FrameId frameId) {
    return !(FrameFromId(frameId)->m_state & FRAME_STATE_HIDDEN);
}

bool FrameIsEnabled(FrameId frameId) {
    return !(FrameFromId(frameId)->m_state & FRAME_STATE_DISABLED);
}

bool FrameIsVisible(FrameId frameId) {
    return FrameIsVisibleChain(FrameFromId(frameId));
}

bool FrameIsEffectivelyEnabled(FrameId frameId) {
    return FrameIsEnabledChain(FrameFromId(frameId));
}

bool FrameIsHovered(FrameId frameId) {
    return FrameFromId(frameId)->m_state & FRAME_STATE_HOVER;
}

bool FrameHasFocus(FrameId frameId) {
    return FrameFromId(frameId)->m_state & FRAME_STATE_FOCUS;
}

u32 FrameTestStyles(FrameId frameId, u32 mask) {
    return FrameFromId(frameId)->m_styles & mask;
}

void FrameSetHandlesOpacity(FrameId frameId, bool handles) {
    Frame* frame = FrameFromId(frameId);
    FrameSetState(frame, handles ? FRAME_STATE_OWN_OPACITY : 0, FRAME_STATE_OWN_OPACITY);
}

void FrameEnableRender3d(FrameId frameId, bool enable) {
    FrameSetState(FrameFromId(frameId), enable ? 0 : FRAME_STATE_NO_RENDER_3D, FRAME_STATE_NO_RENDER_3D);
}

void FrameSetCacheBit(FrameId frameId, bool set) {
    FrameSetState(FrameFromId(frameId), set ? FRAME_STATE_CACHE : 0, FRAME_STATE_CACHE);
}
