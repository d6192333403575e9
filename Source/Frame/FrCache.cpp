#include <algorithm>

#include "Frame/FrInternal.h"

namespace {

TArray<Frame*> s_frames;
bool s_stale = true;
u32 s_change;
i32 s_hideCount;  // below 0: frames with FRAME_STATE_CACHE are left out

// Children of one layer share a number; those of a higher layer lie above everything before them.
u32 CollectTree(Frame* frame, u32 order) {
    if (frame->m_state & FRAME_STATE_INVISIBLE) return 0;
    if (s_hideCount >= 0 || !(frame->m_state & FRAME_STATE_CACHE)) {
        frame->m_drawOrder = order;
        s_frames.Add(frame);
    }
    u32 highest = order;
    u32 childOrder = order + 1;
    const Frame* previous = nullptr;
    for (Frame* child = frame->m_depthList.Head(); child; child = frame->m_depthList.Next(child)) {
        if (previous && previous->m_layer != child->m_layer) childOrder = highest + 1;
        previous = child;
        if (child->m_styles & (FRAME_STYLE_POPUP | FRAME_STYLE_OVERLAY)) continue;
        highest = std::max(highest, CollectTree(child, childOrder));
    }
    return highest;
}

void Collect() {
    s_frames.Truncate(0);
    s_stale = false;
    u32 highest = CollectTree(FrameGetRoot(), 0);
    for (Frame* popup : FrameGetPopups()) {
        if (FrameIsVisibleChain(popup)) highest = std::max(highest, CollectTree(popup, highest + 1));
    }
    static TArray<Frame*> overlays;
    overlays.Assign(FrameGetOverlays());
    std::stable_sort(overlays.begin(), overlays.end(),
                     [](const Frame* a, const Frame* b) { return a->m_layer < b->m_layer; });
    for (Frame* overlay : overlays) {
        if (FrameIsVisibleChain(overlay)) highest = std::max(highest, CollectTree(overlay, highest + 1));
    }
    // Stable, so that of two equals the later one lies on top, for the eye and for the pointer.
    std::stable_sort(s_frames.begin(), s_frames.end(),
                     [](const Frame* a, const Frame* b) { return a->m_drawOrder < b->m_drawOrder; });
}

}  // namespace

void FrameCacheDropFrames() {
    s_stale = true;
    ++s_change;
    MouseInvalidate();
}

u32 FrameCacheGetChange() {
    return s_change;
}

void FrameCacheOnStateChanged(Frame*, u32 state, u32 changed) {
    if (FrameVisibilityChanged(state, changed)) FrameCacheDropFrames();
}

std::span<Frame* const> FrameCacheGetFrames() {
    if (s_stale) Collect();
    return s_frames.Span();
}

u32 FrameGetDrawOrder(const Frame* frame) {
    if (s_stale) Collect();
    return frame->m_drawOrder;
}

void FrameShowCachedFrames(bool show) {
    const bool shown = FrameAreCachedFramesShown();
    s_hideCount += show ? 1 : -1;
    if (shown != FrameAreCachedFramesShown()) FrameCacheDropFrames();
}

bool FrameAreCachedFramesShown() {
    return s_hideCount >= 0;
}
