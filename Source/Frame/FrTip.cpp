#include "Frame/FrTip.h"

#include "Frame/FrInternal.h"

struct FrameTip {
    u32 styles = 0;
    FrameMsgProc proc = nullptr;
    FrameParam createParam;
    void* ownParam = nullptr;  // a copy, when the parameter was given with its size
    u32 anchors = FRAME_TIP_RIGHT | FRAME_TIP_TOP;
    u32 tipAnchors = FRAME_TIP_LEFT | FRAME_TIP_BOTTOM;
    Coord2f offset;

    ~FrameTip() { MemFree(ownParam); }
};

namespace {

FrameId s_active;  // owner of the tip that is shown
FrameId s_tipFrame;

f32 AnchorPoint(u32 anchors, u32 low, u32 high, f32 from, f32 to) {
    return anchors & low ? from : anchors & high ? to : (from + to) / 2;
}

void CloseTip() {
    const FrameId tip = s_tipFrame;
    s_tipFrame = 0;
    FrameDestroy(tip);
}

void OpenTip() {
    const Frame* owner = FrameFind(s_active);
    const FrameTip* tip = owner ? owner->m_tip : nullptr;
    if (!tip || !tip->proc) return;
    const FrameId ownerId = s_active;
    const FrameId id =
        FrameCreate(FRAME_ROOT, tip->styles | FRAME_STYLE_POPUP, FRAME_CHILD_TIP, tip->proc, tip->createParam);
    if (!FrameIsValid(id)) return;
    if (s_active != ownerId || !FrameFind(ownerId) || FrameIsValid(s_tipFrame)) {  // a handler chose another
        FrameDestroy(id);
        return;
    }
    s_tipFrame = id;
    FrameSetMouseFlags(id, 0, FRAME_ALL_FLAGS);
    const Size2f size = FrameMeasure(id, {});
    owner = FrameFind(ownerId);
    tip = owner ? owner->m_tip : nullptr;
    if (s_tipFrame != id || !FrameIsValid(id) || !tip) return;
    const Rect4f& rect = owner->m_outerRect;
    const Coord2f anchor{AnchorPoint(tip->anchors, FRAME_TIP_LEFT, FRAME_TIP_RIGHT, rect.left, rect.right),
                         AnchorPoint(tip->anchors, FRAME_TIP_BOTTOM, FRAME_TIP_TOP, rect.bottom, rect.top)};
    const Coord2f own{AnchorPoint(tip->tipAnchors, FRAME_TIP_LEFT, FRAME_TIP_RIGHT, 0, size.width),
                      AnchorPoint(tip->tipAnchors, FRAME_TIP_BOTTOM, FRAME_TIP_TOP, 0, size.height)};
    FrameMove(id, anchor - own + tip->offset);
}

// For a change of the settings: closes the open tip, which may still use them. Null when that ended the frame.
FrameTip* BeginChange(FrameId frameId) {
    if (frameId == s_active) CloseTip();
    Frame* frame = FrameFind(frameId);
    if (!frame) return nullptr;
    if (!frame->m_tip) frame->m_tip = new FrameTip;
    return frame->m_tip;
}

void EndChange(FrameId frameId) {
    if (frameId == s_active && !FrameIsValid(s_tipFrame)) OpenTip();
}

}  // namespace

void FrameTipSetActive(Frame* owner) {
    const FrameId id = owner ? owner->m_id : 0;
    if (id == s_active) return;
    const Frame* tip = FrameFind(s_tipFrame);
    if (tip && owner && FrameRelationIsDescendant(tip, owner)) return;
    s_active = id;
    CloseTip();
    if (s_active == id) OpenTip();
}

void FrameTipDestroy(Frame* frame) {
    FrameTip* tip = frame->m_tip;
    frame->m_tip = nullptr;
    if (frame->m_id == s_active) {
        s_active = 0;
        CloseTip();
    }
    delete tip;
}

void FrameSetTip(FrameId frameId, u32 styles, FrameMsgProc frameProc, FrameParam createParam, u32 createBytes) {
    ASSERT(FrameFromId(frameId));
    ASSERT(frameProc);
    ASSERT(!createBytes || createParam);
    void* const copy = createBytes ? MemDup(createParam.As<const void>(), createBytes) : nullptr;
    FrameTip* tip = BeginChange(frameId);
    if (!tip) {
        MemFree(copy);
        return;
    }
    MemFree(tip->ownParam);
    tip->styles = styles;
    tip->proc = frameProc;
    tip->createParam = copy ? FrameParam(copy) : createParam;
    tip->ownParam = copy;
    EndChange(frameId);
}

void FrameSetTipPlacement(FrameId frameId, u32 anchors, u32 tipAnchors, Coord2f offset) {
    ASSERT(FrameFromId(frameId));
    FrameTip* tip = BeginChange(frameId);
    if (!tip) return;
    tip->anchors = anchors;
    tip->tipAnchors = tipAnchors;
    tip->offset = offset;
    EndChange(frameId);
}

void FrameClearTip(FrameId frameId) {
    FrameTipDestroy(FrameFromId(frameId));
}

bool FrameHasTip(FrameId frameId) {
    const FrameTip* tip = FrameFromId(frameId)->m_tip;
    return tip && tip->proc;
}
