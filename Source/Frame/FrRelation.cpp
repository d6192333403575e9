/*
 * Keeps the frame tree and the stack of popups. FrameRelationLink enters a new frame in the code
 * table and, below the root, in its parent's two lists; FrameRelationApplyStyles then adds popups
 * and overlays to the global arrays. On the way out FrameRelationDetach has to come before
 * FrameRelationUnlink, which asserts that no popup entry is left. Handlers of the activation
 * messages can change all this, so code that goes on after a send looks its frame up again.
 */
#include <algorithm>

#include "Base/Str.h"
#include "Frame/FrInternal.h"

namespace {

Frame* s_root;
TArray<Frame*> s_popups;  // the active one last
TArray<Frame*> s_overlays;

// Asked for every child at every layout, so it starts with slots enough.
THash<Frame, FrameCodeKey>& CodeTable() {
    static auto* table = [] {
        auto* created = new THash<Frame, FrameCodeKey>(&Frame::m_codeLink);
        created->SetSlotCount(4096);
        return created;
    }();
    return *table;
}

THash<Frame, FrameNameKey>& NameTable() {
    static auto* table = new THash<Frame, FrameNameKey>(&Frame::m_nameLink);
    return *table;
}

// Walks back from the end past siblings of a higher layer and links in front of the last one
// passed, so the list stays sorted and the frame comes after its equals. With layers 0, 0, 2 a new
// 0 passes the 2 and lands third.
void LinkDepth(Frame* frame) {
    frame->m_depthLink.Unlink();
    TList<Frame>& siblings = frame->m_parent->m_depthList;
    Frame* above = siblings.Tail();  // most frames go to the end
    Frame* next = nullptr;
    while (above && above->m_layer > frame->m_layer) {
        next = above;
        above = siblings.Prev(above);
    }
    siblings.Link(frame, LIST_LINK_BEFORE, next);
}

u32 PopupIndex(const Frame* frame) {  // or the count
    return static_cast<u32>(std::find(s_popups.begin(), s_popups.end(), frame) - s_popups.begin());
}

// The tip frame stays above the drag frame, and both above all other popups.
u32 PopupRank(const Frame* frame) {
    // The special codes count just for children of the root; elsewhere the same code ranks 0.
    if (frame->m_parent != s_root) return 0;
    return frame->m_childCode == FRAME_CHILD_TIP ? 2 : frame->m_childCode == FRAME_CHILD_DRAG ? 1 : 0;
}

// To the top of its rank. Answers whether the order changed.
bool RaisePopup(Frame* popup) {
    // The popup must be listed already. The new index is counted in the list without it, so equal
    // values mean that it is back in its place. In A, B, tip, raising A gives from 0 and to 1,
    // hence B, A, tip; raising B gives 1 and 1, hence no change.
    const u32 from = PopupIndex(popup);
    s_popups.DeleteOrdered(from);
    u32 to = s_popups.Count();
    while (to && PopupRank(s_popups[to - 1]) > PopupRank(popup))
        --to;
    s_popups.Insert(to, popup);
    return from != to;
}

// Null only deactivates the top popup and leaves the order alone.
void ActivatePopup(Frame* popup) {
    const FrameId id = popup ? popup->m_id : 0;
    if (!s_popups.IsEmpty()) FrameSend(*s_popups.Top(), FRAME_MSG_ACTIVATE, false);
    // The handler may have destroyed the popup or taken it off the list. The id saved before the
    // send shows the first without touching the pointer, the index shows the second.
    if (!FrameFind(id) || PopupIndex(popup) == s_popups.Count()) return;
    if (RaisePopup(popup)) FrameCacheDropFrames();
    FrameSend(popup, FRAME_MSG_ACTIVATE, true);
}

}  // namespace

void FrameRelationLink(Frame* frame, const char16_t* name) {
    Frame* parent = frame->m_parent;
    ASSERT(parent || !s_root);
    if (!parent) s_root = frame;
    // The record inherits a parentId from each of its two keys, so the cast says which to fill.
    // Keys are set before Add, which files the frame by them.
    static_cast<FrameCodeKey&>(*frame) = {parent ? parent->m_id : 0, frame->m_childCode};
    CodeTable().Add(frame);
    // The root can be found by code under parent id 0, but it has no siblings and joins neither
    // list.
    if (!parent) return;
    parent->m_children.Link(frame);
    LinkDepth(frame);
    if (!name) return;
    static_cast<FrameNameKey&>(*frame) = {parent->m_id, StrHashI(name)};
    NameTable().Add(frame);  // of several with one name the oldest is found
}

void FrameRelationApplyStyles(Frame* frame) {
    const bool popup = frame->m_styles & FRAME_STYLE_POPUP;
    const bool overlay = frame->m_styles & FRAME_STYLE_OVERLAY;
    if (popup && overlay) ASSERT_FAIL("A frame cannot be both a popup and an overlay.");
    if (overlay) s_overlays.Add(frame);
    if (!popup) return;
    // Its classes don't exist yet, so nobody hears of this activation.
    s_popups.Add(frame);
    // Add put it above the tip and drag frames, so it has to sink below those of higher rank.
    RaisePopup(frame);
}

void FrameRelationDetach(Frame* frame) {
    if (frame->m_styles & FRAME_STYLE_OVERLAY) {
        const auto place = std::find(s_overlays.begin(), s_overlays.end(), frame);
        if (place != s_overlays.end()) s_overlays.DeleteOrdered(static_cast<u32>(place - s_overlays.begin()));
    }
    if (!(frame->m_styles & FRAME_STYLE_POPUP)) return;
    const bool active = !s_popups.IsEmpty() && *s_popups.Top() == frame;
    if (active) FrameSend(frame, FRAME_MSG_ACTIVATE, false);
    // Looked up only after the message, as its handler may have reordered the popups.
    const u32 index = PopupIndex(frame);
    if (index < s_popups.Count()) s_popups.DeleteOrdered(index);
    FrameCacheDropFrames();
    if (active && !s_popups.IsEmpty()) FrameSend(*s_popups.Top(), FRAME_MSG_ACTIVATE, true);
}

void FrameRelationUnlink(Frame* frame) {
    ASSERT(PopupIndex(frame) == s_popups.Count());
    frame->m_childLink.Unlink();
    frame->m_depthLink.Unlink();
    frame->m_codeLink.Unlink();
    frame->m_nameLink.Unlink();
    if (s_root == frame) s_root = nullptr;
}

Frame* FrameGetRoot() {
    ASSERT(s_root);
    return s_root;
}

std::span<Frame* const> FrameGetPopups() {
    return s_popups.Span();
}

std::span<Frame* const> FrameGetOverlays() {
    return s_overlays.Span();
}

Frame* FrameFindChildByCode(const Frame* parent, i32 childCode) {
    return CodeTable().Find({parent->m_id, childCode});
}

Frame* FrameFindChildByName(const Frame* parent, u32 nameHash) {
    return NameTable().Find({parent->m_id, nameHash});
}

Frame* FrameRelationGetRelative(const Frame* frame, u32 relation, const Frame* child) {
    switch (relation) {
        case FRAME_REL_DEPTH_FIRST:
            return frame->m_depthList.Head();
        case FRAME_REL_CHILD_FIRST:
            return frame->m_children.Head();
        case FRAME_REL_DEPTH_NEXT:
            return frame->m_depthList.Next(child);
        case FRAME_REL_CHILD_LAST:
            return frame->m_children.Tail();
        case FRAME_REL_DEPTH_PREV:
            return frame->m_depthList.Prev(child);
        case FRAME_REL_CHILD_NEXT:
            return frame->m_children.Next(child);
        case FRAME_REL_CHILD_PREV:
            return frame->m_children.Prev(child);
        case FRAME_REL_DEPTH_LAST:
            return frame->m_depthList.Tail();
        default:
            ASSERT_SWITCH(relation);
    }
}

bool FrameRelationIsDescendant(const Frame* ancestor, const Frame* frame) {
    while (frame && frame != ancestor)
        frame = frame->m_parent;
    return frame;
}

// Takes the nearest popup, starting with the frame itself. Outside of one the climb ends at null,
// and the top popup is merely deactivated.
void FrameRelationActivate(Frame* frame) {
    while (frame && !(frame->m_styles & FRAME_STYLE_POPUP))
        frame = frame->m_parent;
    ActivatePopup(frame);
}

// Ids are kept instead of pointers so that a child's death during the walk can be noticed. Those
// beyond the first 24 go to m_more.
CFrameChildren::CFrameChildren(const Frame* frame) : m_parentId(frame->m_id) {
    for (const Frame* child = frame->m_children.Head(); child; child = frame->m_children.Next(child)) {
        if (m_count < arrsize(m_ids))
            m_ids[m_count] = child->m_id;
        else
            m_more.Add(child->m_id);
        ++m_count;
    }
}

Frame* CFrameChildren::Next() {
    while (m_index < m_count) {
        const u32 index = m_index++;
        // Index 24 is the first in m_more, at 24 - 24 = 0. The parent is compared by id because it
        // may be gone as well.
        Frame* child = FrameFind(index < arrsize(m_ids) ? m_ids[index] : m_more[index - arrsize(m_ids)]);
        if (child && child->m_parent && child->m_parent->m_id == m_parentId) return child;
    }
    return nullptr;
}

// ---- Public ----

FrameId FrameGetParent(FrameId frameId) {
    const Frame* parent = FrameFromId(frameId)->m_parent;
    return parent ? parent->m_id : 0;
}

FrameId FrameGetChild(FrameId parentId, i32 childCode) {
    const Frame* child = FrameFindChildByCode(FrameFromIdOrRoot(parentId), childCode);
    return child ? child->m_id : 0;
}

i32 FrameGetChildCode(FrameId frameId) {
    return FrameFromId(frameId)->m_childCode;
}

FrameId FrameGetRelative(FrameId frameId, u32 relation, FrameId childId) {
    const Frame* frame = FrameFromId(frameId);
    const Frame* child = childId ? FrameFromId(childId) : nullptr;
    ASSERT(!child || child->m_parent == frame);
    const Frame* relative = FrameRelationGetRelative(frame, relation, child);
    return relative ? relative->m_id : 0;
}

bool FrameIsDescendant(FrameId frameId, FrameId testId) {
    return testId && FrameRelationIsDescendant(FrameFromId(frameId), FrameFromId(testId));
}

// Changes the order of m_children only; the drawing order in m_depthList stays. Mode 0 puts the
// frame after the sibling, mode 1 before it, and a higher one does nothing.
void FrameReorder(FrameId frameId, u32 mode, FrameId siblingId) {
    Frame* frame = FrameFromId(frameId);
    Frame* sibling = siblingId ? FrameFromId(siblingId) : nullptr;
    Frame* parent = frame->m_parent;
    ASSERT(parent);
    ASSERT(!sibling || sibling->m_parent == parent);
    if (mode > 1 || sibling == frame) return;
    parent->m_children.Link(frame, mode ? LIST_LINK_BEFORE : LIST_LINK_AFTER, sibling);
}

void FrameSetLayer(FrameId frameId, i32 layer) {
    Frame* frame = FrameFromId(frameId);
    if (frame->m_layer == layer) return;
    frame->m_layer = layer;
    // The root has no siblings to be sorted among. Another frame goes behind those already in its
    // new layer.
    if (!frame->m_parent) return;
    LinkDepth(frame);
    FrameCacheDropFrames();
}

void FrameActivate(FrameId frameId) {
    FrameRelationActivate(FrameFromId(frameId));
}
