#include "Frame/FrInternal.h"

namespace {

TList<Frame> s_rebuild(&Frame::m_rebuildLink);  // frames with layers to build

void InvalidateTree(Frame* frame) {
    for (Frame* child = frame->m_children.Head(); child; child = frame->m_children.Next(child))
        InvalidateTree(child);
    FrameContentInvalidate(frame, FRAME_CONTENT_REBUILD_FRAME);
}

}  // namespace

void FrameContentInit(Frame* frame) {
    s_rebuild.Link(frame);
}

void FrameContentApplyStyles(Frame*) {}

void FrameContentDestroy(Frame*) {}

void FrameContentInvalidate(Frame* frame, u32 change, u32 layerMask) {
    switch (change) {
        case FRAME_CONTENT_REBUILD_FRAME:
        case FRAME_CONTENT_REBUILD_CLIENT:
            layerMask = 0xFFFFFFFF;
            break;
        case FRAME_CONTENT_MOVE_FRAME:
        case FRAME_CONTENT_MOVE_CLIENT:
            return;
        case FRAME_CONTENT_REBUILD_LAYERS:
            ASSERT(layerMask);
            break;
        default:
            ASSERT_SWITCH(change);
    }
    frame->m_invalidLayers |= layerMask;
    s_rebuild.Link(frame);
}

void FrameContentOnStateChanged(Frame* frame, u32 state, u32 changed) {
    if (FrameVisibilityChanged(state, changed)) InvalidateTree(frame);
}

void FrameInvalidate(FrameId frameId) {
    FrameContentInvalidate(FrameFromId(frameId), FRAME_CONTENT_REBUILD_FRAME);
}

void FrameInvalidateLayers(FrameId frameId, u32 layerMask) {
    FrameContentInvalidate(FrameFromId(frameId), FRAME_CONTENT_REBUILD_LAYERS, layerMask);
}

u32 FrameDrawPart(FrameId frameId, u32 part, u32 state, const Rect4f& rect, u32 layer, FrameParam data) {
    const FrameMsgDrawPart msg{part, state, rect, layer, data};
    return FrameSend(FrameFromId(frameId), FRAME_MSG_DRAW_PART, &msg);
}
