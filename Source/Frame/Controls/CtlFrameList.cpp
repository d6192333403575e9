/*
 * Keeps child frames as list items, found by child code, and stacks, measures and sorts them; a
 * second class laid over the first adds one selected item. The free functions at the end pack
 * their arguments into messages, which OnMsg unpacks and gives to a method. CSelectList sees a
 * message first, adjusts the selection and passes what it doesn't answer itself on to CFrameList
 * through FrameDefProc. The items are recorded nowhere but in the frame's own child order. Telling
 * an item or the owner of a change may end the list, so ids are copied to locals and tested
 * afterwards.
 */
#include "Frame/Controls/CtlFrameList.h"

#include <algorithm>
#include <vector>

#include "Frame/Controls/CtlInternal.h"

namespace {

struct AddItemMsg {
    u32 styles;
    u32 code;
    FrameMsgProc proc;
    FrameParam createParam;
};
struct RelatedItemMsg {
    u32 relation;
    u32 code;
    FrameId* itemFrameId;
    u32* itemCode;
};
struct MoveItemMsg {
    u32 code;
    u32 relation;
    u32 siblingCode;
};
struct ShowItemMsg {
    u32 code;
    bool show;
};
// The selecting list's state, and its answer to CTL_FRAME_LIST_MSG_GET_SELECTION. The flag stands
// apart because 0 is a code like any other and can't mean "none".
struct Selection {
    u32 hasSelection;
    u32 code;
};

// Frames take child codes as signed numbers, the list has them unsigned. The casts here and in
// GetCode undo each other: 0xFFFFFFFF goes in as -1 and comes back unchanged. A code without an
// item is the caller's mistake and asserts.
FrameId GetItem(FrameId listId, u32 code) {
    const FrameId itemFrameId = FrameGetChild(listId, static_cast<i32>(code));
    ASSERT(itemFrameId);
    return itemFrameId;
}
u32 GetCode(FrameId itemId) {
    return static_cast<u32>(FrameGetChildCode(itemId));
}
FrameId First(FrameId listId) {
    return FrameGetRelative(listId, FRAME_REL_CHILD_FIRST);
}
FrameId Next(FrameId listId, FrameId itemId) {
    return FrameGetRelative(listId, FRAME_REL_CHILD_NEXT, itemId);
}
FrameId Previous(FrameId listId, FrameId itemId) {
    return FrameGetRelative(listId, FRAME_REL_CHILD_PREV, itemId);
}
// From that item on, itself included.
FrameId FindShown(FrameId listId, FrameId itemId, bool backward) {
    // Takes 0 as a start and answers 0 when nothing shown lies that way, so callers can pass in
    // what Next or Previous gave them without a test.
    while (itemId && !FrameIsShown(itemId))
        itemId = backward ? Previous(listId, itemId) : Next(listId, itemId);
    return itemId;
}

// ---- The list ----

class CFrameList {
public:
    CFrameList(const FrameHdr* hdr) : m_frameId(hdr->frameId), m_styles(hdr->styles) {}
    void OnCreate(FrameParam) {}
    u32 OnMsg(const FrameHdr* hdr, const void* msg, void* out);

private:
    void AddItem(const AddItemMsg& add, FrameId* itemId);
    void GetRelatedItem(const RelatedItemMsg& related, bool onlyShown);
    void MoveItem(const MoveItemMsg& move);
    void ShowItem(const ShowItemMsg& show);
    void SortAll();
    void Resort(FrameId itemFrameId);
    TArray<FrameId> CollectItems() const;  // that take part in the layout
    void Arrange(const FrameMsgLayout& layout);
    void Measure(const FrameMsgMeasure& measure);

    const FrameId m_frameId;
    const u32 m_styles;
    CtlFrameListArrangeFunc m_arrangeHandler = nullptr;
    CtlFrameListMeasureFunc m_measureHandler = nullptr;
    CtlFrameListSortFunc m_sortHandler = nullptr;
};

u32 CFrameList::OnMsg(const FrameHdr* hdr, const void* msg, void* out) {
    const FrameParam value = msg;
    switch (hdr->msgId) {
        case FRAME_MSG_GAMEPAD_TARGET:
            if (const FrameId itemId = FindShown(m_frameId, First(m_frameId), false))
                static_cast<FrameGamepadTarget*>(out)->redirectId = itemId;
            break;
        case FRAME_MSG_NOTIFY: {
            const FrameMsgNotify notify = *static_cast<const FrameMsgNotify*>(msg);
            // The owner gets the item's notification wrapped in one of the list's own. The
            // parameter points to the copy on this stack, so it holds only until FrameNotify
            // returns. Ids below FRAME_NOTIFY_EX go no further here.
            if (notify.notifyId >= FRAME_NOTIFY_EX) FrameNotify(m_frameId, CTL_FRAME_LIST_NOTIFY_ITEM, &notify);
            break;
        }
        case FRAME_MSG_LAYOUT:
            Arrange(*static_cast<const FrameMsgLayout*>(msg));
            break;
        case FRAME_MSG_MEASURE:
            Measure(*static_cast<const FrameMsgMeasure*>(msg));
            break;

        case CTL_FRAME_LIST_MSG_CLEAR:
            FrameDestroyChildren(m_frameId);
            break;
        case CTL_FRAME_LIST_MSG_ADD_ITEM:
            AddItem(*static_cast<const AddItemMsg*>(msg), static_cast<FrameId*>(out));
            break;
        case CTL_FRAME_LIST_MSG_DELETE_ITEM:
            FrameDestroy(GetItem(m_frameId, value.Value()));
            break;
        case CTL_FRAME_LIST_MSG_GET_RELATED_ITEM:
        case CTL_FRAME_LIST_MSG_GET_RELATED_SHOWN_ITEM:
            GetRelatedItem(*static_cast<const RelatedItemMsg*>(msg),
                           hdr->msgId == CTL_FRAME_LIST_MSG_GET_RELATED_SHOWN_ITEM);
            break;
        case CTL_FRAME_LIST_MSG_GET_ITEM_FRAME_ID:
            *static_cast<FrameId*>(out) = FrameGetChild(m_frameId, static_cast<i32>(value.Value()));
            break;
        case CTL_FRAME_LIST_MSG_GET_ITEM_RECT: {
            Coord2f position;
            Size2f size;
            FrameGetGeometry(GetItem(m_frameId, value.Value()), &position, &size);
            position = FrameMapPoint(m_frameId, position, FRAME_ROOT);
            *static_cast<Rect4f*>(out) = {position.x, position.y, position.x + size.width, position.y + size.height};
            break;
        }
        case CTL_FRAME_LIST_MSG_IS_EMPTY:
            *static_cast<u32*>(out) = !First(m_frameId);
            break;
        case CTL_FRAME_LIST_MSG_IS_ITEM_SHOWN:
            *static_cast<u32*>(out) = FrameIsShown(GetItem(m_frameId, value.Value()));
            break;
        case CTL_FRAME_LIST_MSG_MOVE_ITEM:
            MoveItem(*static_cast<const MoveItemMsg*>(msg));
            break;
        case CTL_FRAME_LIST_MSG_SORT_ITEMS:
            if (m_sortHandler) SortAll();
            break;
        case CTL_FRAME_LIST_MSG_RESORT_ITEM: {
            const FrameId itemId = GetItem(m_frameId, value.Value());
            if (m_sortHandler) Resort(itemId);
            break;
        }
        case CTL_FRAME_LIST_MSG_SET_ARRANGE_FUNC: {
            const CtlFrameListArrangeFunc func = value.As<void(std::span<const FrameId>, const FrameMsgLayout&)>();
            if (std::exchange(m_arrangeHandler, func) != func) FrameInvalidateLayout(m_frameId);
            break;
        }
        case CTL_FRAME_LIST_MSG_SET_MEASURE_FUNC: {
            const CtlFrameListMeasureFunc func = value.As<void(std::span<const FrameId>, const FrameMsgMeasure&)>();
            if (std::exchange(m_measureHandler, func) != func) FrameInvalidateSize(m_frameId);
            break;
        }
        case CTL_FRAME_LIST_MSG_SET_SORT_FUNC: {
            const CtlFrameListSortFunc func = value.As<bool(FrameId, FrameId)>();
            // Taking the function away leaves the items as they stand, and setting the same one
            // again doesn't sort; CTL_FRAME_LIST_MSG_SORT_ITEMS does that when the items
            // themselves have changed.
            if (std::exchange(m_sortHandler, func) != func && func) SortAll();
            break;
        }
        case CTL_FRAME_LIST_MSG_SHOW_ITEM:
            ShowItem(*static_cast<const ShowItemMsg*>(msg));
            break;
        default:
            break;
    }
    return 0;
}

void CFrameList::AddItem(const AddItemMsg& add, FrameId* itemId) {
    const FrameId listId = m_frameId;
    const FrameId newId = FrameCreate(listId, add.styles | FRAME_STYLE_PARENT_LAYOUT | FRAME_STYLE_PARENT_SIZE,
                                      static_cast<i32>(add.code), add.proc, add.createParam);
    const bool exists = FrameIsValid(newId);
    if (itemId) *itemId = exists ? newId : 0;
    if (!exists || !m_sortHandler) return;
    const FrameId firstId = First(listId);
    // An item that needn't come behind the first goes to the front without a walk, even if the two
    // are equal. In a rising order of 3 and 5 a new 2 is done here, while a new 4 must come behind
    // 3 and is placed by Resort.
    if (firstId != newId && !m_sortHandler(newId, firstId)) {
        FrameReorder(newId, 0);
        FrameInvalidateLayout(listId);
    } else {
        Resort(newId);
    }
}

void CFrameList::GetRelatedItem(const RelatedItemMsg& related, bool onlyShown) {
    // Looked up only when called: for the first and last item the code needn't name anything, and
    // GetItem would assert.
    const auto siblingFrameId = [&] { return GetItem(m_frameId, related.code); };
    FrameId itemId = 0;
    bool backward = false;
    switch (related.relation) {
        case CTL_FRAME_LIST_NEXT:
            itemId = Next(m_frameId, siblingFrameId());
            break;
        case CTL_FRAME_LIST_PREVIOUS:
            itemId = Previous(m_frameId, siblingFrameId());
            backward = true;
            break;
        case CTL_FRAME_LIST_FIRST:
            itemId = First(m_frameId);
            break;
        case CTL_FRAME_LIST_LAST:
            itemId = FrameGetRelative(m_frameId, FRAME_REL_CHILD_LAST);
            backward = true;
            break;
        default:
            ASSERT_SWITCH(related.relation);
    }
    if (onlyShown) itemId = FindShown(m_frameId, itemId, backward);
    if (related.itemFrameId) *related.itemFrameId = itemId;
    if (related.itemCode) *related.itemCode = itemId ? GetCode(itemId) : 0;
}

// With a sibling, FrameReorder takes 0 for behind it and 1 for before it; without one, 0 is the
// front and 1 the end. The sort function isn't asked, so after a move Resort may not find the
// others in the order it needs until SortAll has run.
void CFrameList::MoveItem(const MoveItemMsg& move) {
    const FrameId itemId = GetItem(m_frameId, move.code);
    switch (move.relation) {
        case CTL_FRAME_LIST_NEXT:
            FrameReorder(itemId, 0, GetItem(m_frameId, move.siblingCode));
            break;
        case CTL_FRAME_LIST_PREVIOUS:
            FrameReorder(itemId, 1, GetItem(m_frameId, move.siblingCode));
            break;
        case CTL_FRAME_LIST_FIRST:
            FrameReorder(itemId, 0);
            break;
        case CTL_FRAME_LIST_LAST:
            FrameReorder(itemId, 1);
            break;
        default:
            ASSERT_SWITCH(move.relation);
    }
    FrameInvalidateLayout(m_frameId);
}

void CFrameList::ShowItem(const ShowItemMsg& show) {
    const FrameId listId = m_frameId, itemId = GetItem(listId, show.code);
    const bool keepsPlace = m_styles & CTL_FRAME_LIST_STYLE_HIDDEN_ITEMS;
    if (FrameIsShown(itemId) == show.show) return;
    FrameShow(itemId, show.show);
    // The style was read beforehand and the list is tested by its local id, because showing an
    // item may end the list. Where hidden items keep their place, neither stacking nor size
    // changes.
    if (keepsPlace || !FrameIsValid(listId)) return;
    FrameInvalidateLayout(listId);
    FrameInvalidateSize(listId);
}

// ---- Order ----

void CFrameList::SortAll() {
    std::vector<FrameId> items;
    for (FrameId itemId = First(m_frameId); itemId; itemId = Next(m_frameId, itemId))
        items.push_back(itemId);
    const std::vector<FrameId> old = items;
    // The function answers whether its first item must come behind its second, so the arguments
    // are swapped to ask whether a goes before b. It must answer false for equal items, as the
    // sort needs a strict order; they then keep their present order.
    std::ranges::stable_sort(items, [this](FrameId a, FrameId b) { return m_sortHandler(b, a); });
    if (items == old) return;
    // Moving each to the end in turn leaves them sorted. From C, A, B: A goes last for C, B, A,
    // then B for C, A, B, then C for A, B, C.
    for (const FrameId itemId : items)
        FrameReorder(itemId, 1);
    FrameInvalidateLayout(m_frameId);
}

// Moves one item past the neighbours it is out of order with, forward first, and backward only if
// that passed nobody. The others must be in order among themselves, since each walk stops at the
// first that fits. In a rising order 4, 3, 5 the 4 passes 3, stops at 5 and goes behind 3.
void CFrameList::Resort(FrameId itemFrameId) {
    FrameId passedId = 0;
    for (FrameId id = itemFrameId; (id = Next(m_frameId, id)) && m_sortHandler(itemFrameId, id);)
        passedId = id;
    if (passedId) {
        FrameReorder(itemFrameId, 0, passedId);
    } else {
        // The arguments change places, for now the neighbour must come behind the item. With 3, 5,
        // 4 the 4 passes 5, stops at 3 and goes before 5.
        for (FrameId id = itemFrameId; (id = Previous(m_frameId, id)) && m_sortHandler(id, itemFrameId);)
            passedId = id;
        if (!passedId) return;
        FrameReorder(itemFrameId, 1, passedId);
    }
    FrameInvalidateLayout(m_frameId);
}

// ---- Layout ----

TArray<FrameId> CFrameList::CollectItems() const {
    TArray<FrameId> items;
    for (FrameId itemId = First(m_frameId); itemId; itemId = Next(m_frameId, itemId)) {
        if (m_styles & CTL_FRAME_LIST_STYLE_HIDDEN_ITEMS || FrameIsShown(itemId)) items.Add(itemId);
    }
    return items;
}

// Here y grows upward, so stacking starts at the list's height and counts down: in a list 100
// high, items of 30 and 20 get y 70 and 50. Items that need more room run on below 0.
void CFrameList::Arrange(const FrameMsgLayout& layout) {
    const TArray<FrameId> items = CollectItems();
    if (m_arrangeHandler) return m_arrangeHandler(items.Span(), layout);
    f32 y = layout.size.height;
    for (const FrameId itemId : items) {
        const f32 height = FrameMeasure(itemId, {layout.size.width, 0}).height;
        y -= height;
        FrameSetRect(itemId, {0, y}, {layout.size.width, height});
    }
}

// Items of 80 by 20 and 120 by 30 under a maximum width of 200 make 200 by 50, or 120 by 50 with
// CTL_FRAME_LIST_STYLE_FIT_WIDTH. The maximum height isn't applied.
void CFrameList::Measure(const FrameMsgMeasure& measure) {
    const TArray<FrameId> items = CollectItems();
    if (m_measureHandler) return m_measureHandler(items.Span(), measure);
    Size2f size;
    for (const FrameId itemId : items) {
        const Size2f item = FrameMeasure(itemId, {measure.maxSize.width, 0});
        size = {std::max(size.width, item.width), size.height + item.height};
    }
    if (!(m_styles & CTL_FRAME_LIST_STYLE_FIT_WIDTH)) size.width = measure.maxSize.width;
    *measure.size = size;
}

// ---- The selecting list ----

class CSelectList {
public:
    CSelectList(const FrameHdr* hdr) : m_frameId(hdr->frameId), m_styles(hdr->styles) {}
    void OnCreate(FrameParam) {}
    u32 OnMsg(const FrameHdr* hdr, const void* msg, void* out);

private:
    // Items and the list's owner hear of each change, and may end the list.
    void SelectItem(u32 code);
    void DropSelection();
    void MoveSelectionOn();
    bool OnKey(u32 key);  // false: it means nothing to the list
    bool IsSelected(u32 code) const { return m_selection.hasSelection && m_selection.code == code; }

    const FrameId m_frameId;
    const u32 m_styles;
    Selection m_selection{};
};

// A break hands the message on to the plain list, a return 0 ends it here. When the selected item
// is to go, the selection moves first, while the item still stands among its neighbours.
u32 CSelectList::OnMsg(const FrameHdr* hdr, const void* msg, void* out) {
    const FrameId listId = m_frameId;
    switch (hdr->msgId) {
        case FRAME_MSG_NOTIFY: {
            const auto& notify = *static_cast<const FrameMsgNotify*>(msg);
            const u32 code = static_cast<u32>(notify.childCode);
            switch (notify.notifyId) {
                case FRAME_NOTIFY_MOUSE_DOWN:
                    CtlDefFocusIfTabStop(listId);
                    break;
                // MoveSelectionOn starts from the item, so it must still be found by its code at
                // this point. If the list itself is being destroyed the selection stays alone, or
                // it would wander from item to item as they go.
                case FRAME_NOTIFY_DESTROY:  // by somebody who didn't ask the list
                    if (IsSelected(code) && !FrameIsDestroying(listId)) MoveSelectionOn();
                    return 0;
                case CTL_FRAME_LIST_ITEM_NOTIFY_UNSELECTABLE:
                    if (IsSelected(code)) MoveSelectionOn();
                    return 0;
                case CTL_FRAME_LIST_ITEM_NOTIFY_SELECT:
                    if (FrameIsShown(notify.frameId)) SelectItem(code);  // it may have been hidden while it was pressed
                    return 0;
                default:
                    break;
            }
            break;
        }
        case FRAME_MSG_KEY_DOWN:
            return OnKey(static_cast<const FrameMsgKey*>(msg)->key) ? 0 : CtlDefProc(hdr, msg, out);  // Tab leads on
        // Dropped before the children are destroyed, so that the neighbour rule doesn't select one
        // item after another as they vanish.
        case CTL_FRAME_LIST_MSG_CLEAR:
        case CTL_FRAME_LIST_MSG_CLEAR_SELECTION:
            DropSelection();
            break;
        case CTL_FRAME_LIST_MSG_ADD_ITEM: {
            FrameDefProc(hdr, msg, out);
            if (!(m_styles & CTL_FRAME_LIST_STYLE_AUTO_SELECT) || !FrameIsValid(listId)) return 0;
            const FrameId firstId = First(listId);
            // Holds only if the list now has exactly one item and it is shown. Hidden items count
            // as well: one added next to a hidden item isn't selected.
            if (firstId && !Next(listId, firstId) && FrameIsShown(firstId)) SelectItem(GetCode(firstId));
            return 0;
        }
        case CTL_FRAME_LIST_MSG_DELETE_ITEM:
            if (IsSelected(FrameParam(msg).Value())) MoveSelectionOn();
            break;
        case CTL_FRAME_LIST_MSG_SHOW_ITEM: {
            const auto& show = *static_cast<const ShowItemMsg*>(msg);
            if (!show.show && IsSelected(show.code)) MoveSelectionOn();
            break;
        }
        case CTL_FRAME_LIST_MSG_GET_SELECTION:
            *static_cast<Selection*>(out) = m_selection;
            return 0;
        case CTL_FRAME_LIST_MSG_SELECT:
            SelectItem(FrameParam(msg).Value());
            return 0;
        default:
            break;
    }
    return FrameDefProc(hdr, msg, out);
}

// The old item hears first, then the owner of its deselection, then the new item, and last the
// owner of the selection. Choosing the selected item again raises nothing.
void CSelectList::SelectItem(u32 code) {
    if (IsSelected(code)) return;
    const FrameId listId = m_frameId, itemFrameId = GetItem(listId, code);
    ASSERT(FrameIsShown(itemFrameId));
    DropSelection();
    // Whoever heard of it may have ended or hidden the item, or chosen another one.
    if (!FrameIsValid(listId) || m_selection.hasSelection) return;
    if (!FrameIsValid(itemFrameId) || !FrameIsShown(itemFrameId)) return;
    m_selection = {true, code};
    FrameSendMsg(itemFrameId, CTL_FRAME_LIST_ITEM_MSG_SELECTED);
    if (FrameIsValid(listId)) FrameNotify(listId, CTL_FRAME_LIST_NOTIFY_SELECT, code);
}

void CSelectList::DropSelection() {
    if (!m_selection.hasSelection) return;
    const FrameId listId = m_frameId;
    const u32 code = m_selection.code;
    // Cleared before anybody is told, so a handler that selects another item starts from no
    // selection, and a nested drop returns at once instead of telling everyone twice.
    m_selection = {};
    FrameSendMsg(GetItem(listId, code), CTL_FRAME_LIST_ITEM_MSG_DESELECTED);
    if (FrameIsValid(listId)) FrameNotify(listId, CTL_FRAME_LIST_NOTIFY_DESELECT, code);
}

// Needs a selection. Looks for a shown item behind the selected one, then before it, and drops the
// selection if there is neither. Of A, B, C, D with B selected and C hidden it takes D, and A if D
// is hidden too.
void CSelectList::MoveSelectionOn() {
    if (!(m_styles & CTL_FRAME_LIST_STYLE_SELECT_NEIGHBOUR)) return DropSelection();
    const FrameId itemId = GetItem(m_frameId, m_selection.code);
    FrameId neighbourId = FindShown(m_frameId, Next(m_frameId, itemId), false);
    if (!neighbourId) neighbourId = FindShown(m_frameId, Previous(m_frameId, itemId), true);
    if (neighbourId)
        SelectItem(GetCode(neighbourId));
    else
        DropSelection();
}

bool CSelectList::OnKey(u32 key) {
    constexpr u32 PAGE = 10;
    // End counts as backward because its search begins at the last item and goes back until one is
    // shown.
    const bool isBackward = key == KEY_UP || key == KEY_PAGE_UP || key == KEY_END;
    u32 steps = 0;
    if (key == KEY_UP || key == KEY_DOWN)
        steps = 1;
    else if (key == KEY_PAGE_UP || key == KEY_PAGE_DOWN)
        steps = PAGE;
    else if (key != KEY_HOME && key != KEY_END)
        return false;

    FrameId itemId = 0;
    if (steps && m_selection.hasSelection) itemId = GetItem(m_frameId, m_selection.code);
    if (!itemId) {
        // Home and End arrive here without steps. With nothing selected the other keys do the
        // same, so Down takes the first shown item and Up the last; the steps are cleared so that
        // it stays there.
        steps = 0;
        itemId = FrameGetRelative(m_frameId, isBackward ? FRAME_REL_CHILD_LAST : FRAME_REL_CHILD_FIRST);
        itemId = FindShown(m_frameId, itemId, isBackward);
    }
    // Hidden items don't count as steps, and at the end the item stays as it is: Page Down from
    // the second of four shown items reaches the fourth in two steps, and the other eight find
    // nothing.
    for (; steps; --steps) {
        const FrameId nextId = isBackward ? Previous(m_frameId, itemId) : Next(m_frameId, itemId);
        if (const FrameId shownId = FindShown(m_frameId, nextId, isBackward)) itemId = shownId;
    }
    if (itemId) SelectItem(GetCode(itemId));
    return true;
}

// Clears the answers first, so they are 0 even if nobody replies. The code was already copied into
// the message, so a caller may use one variable for both question and answer.
void Relate(FrameId frameId, u32 msgId, const RelatedItemMsg& related) {
    if (related.itemFrameId) *related.itemFrameId = 0;
    if (related.itemCode) *related.itemCode = 0;
    FrameSendMsg(frameId, msgId, &related);
}

}  // namespace

u32 CtlFrameListProc(const FrameHdr* hdr, const void* msg, void* out) {
    return CtlProc<CFrameList, nullptr>(hdr, msg, out);
}
u32 CtlFrameListSelectProc(const FrameHdr* hdr, const void* msg, void* out) {
    return CtlProc<CSelectList, CtlFrameListProc>(hdr, msg, out);
}

void CtlFrameListClear(FrameId frameId) {
    FrameSendMsg(frameId, CTL_FRAME_LIST_MSG_CLEAR);
}
FrameId CtlFrameListAddItem(FrameId frameId, u32 styles, u32 code, FrameMsgProc proc, FrameParam createParam) {
    const AddItemMsg add{styles, code, proc, createParam};
    return CtlAsk<FrameId>(frameId, CTL_FRAME_LIST_MSG_ADD_ITEM, &add);
}
void CtlFrameListDeleteItem(FrameId frameId, u32 code) {
    FrameSendMsg(frameId, CTL_FRAME_LIST_MSG_DELETE_ITEM, code);
}
void CtlFrameListGetRelatedItem(FrameId frameId, u32 relation, u32 code, FrameId* itemFrameId, u32* itemCode) {
    Relate(frameId, CTL_FRAME_LIST_MSG_GET_RELATED_ITEM, {relation, code, itemFrameId, itemCode});
}
void CtlFrameListGetRelatedShownItem(FrameId frameId, u32 relation, u32 code, FrameId* itemFrameId, u32* itemCode) {
    Relate(frameId, CTL_FRAME_LIST_MSG_GET_RELATED_SHOWN_ITEM, {relation, code, itemFrameId, itemCode});
}
FrameId CtlFrameListGetItemFrameId(FrameId frameId, u32 code) {
    return CtlAsk<FrameId>(frameId, CTL_FRAME_LIST_MSG_GET_ITEM_FRAME_ID, code);
}
void CtlFrameListGetItemRect(FrameId frameId, u32 code, Rect4f* itemRect) {
    ASSERT(itemRect);
    *itemRect = CtlAsk<Rect4f>(frameId, CTL_FRAME_LIST_MSG_GET_ITEM_RECT, code);
}
TArray<FrameId> CtlFrameListGetItems(FrameId frameId) {
    TArray<FrameId> items;
    FrameId id = 0;
    u32 code = 0;
    // Walks by code, hidden items included; each answer overwrites the code that the next question
    // starts from. The codes must differ, since the walk finds its place again by them.
    for (u32 relation = CTL_FRAME_LIST_FIRST;; relation = CTL_FRAME_LIST_NEXT) {
        CtlFrameListGetRelatedItem(frameId, relation, code, &id, &code);
        if (!id) return items;
        items.Add(id);
    }
}

bool CtlFrameListIsEmpty(FrameId frameId) {
    // The list writes a whole u32 as its answer, so one is asked for and turned into a bool only
    // here.
    return CtlAsk<u32>(frameId, CTL_FRAME_LIST_MSG_IS_EMPTY);
}
bool CtlFrameListIsItemShown(FrameId frameId, u32 code) {
    return CtlAsk<u32>(frameId, CTL_FRAME_LIST_MSG_IS_ITEM_SHOWN, code);
}
void CtlFrameListMoveItem(FrameId frameId, u32 code, u32 relation, u32 siblingCode) {
    const MoveItemMsg move{code, relation, siblingCode};
    FrameSendMsg(frameId, CTL_FRAME_LIST_MSG_MOVE_ITEM, &move);
}
void CtlFrameListSortItems(FrameId frameId) {
    FrameSendMsg(frameId, CTL_FRAME_LIST_MSG_SORT_ITEMS);
}
void CtlFrameListResortItem(FrameId frameId, u32 code) {
    FrameSendMsg(frameId, CTL_FRAME_LIST_MSG_RESORT_ITEM, code);
}
void CtlFrameListSetArrangeFunc(FrameId frameId, CtlFrameListArrangeFunc func) {
    FrameSendMsg(frameId, CTL_FRAME_LIST_MSG_SET_ARRANGE_FUNC, func);
}
void CtlFrameListSetMeasureFunc(FrameId frameId, CtlFrameListMeasureFunc func) {
    FrameSendMsg(frameId, CTL_FRAME_LIST_MSG_SET_MEASURE_FUNC, func);
}
void CtlFrameListSetSortFunc(FrameId frameId, CtlFrameListSortFunc func) {
    FrameSendMsg(frameId, CTL_FRAME_LIST_MSG_SET_SORT_FUNC, func);
}
void CtlFrameListShowItem(FrameId frameId, u32 code, bool show) {
    const ShowItemMsg msg{code, show};
    FrameSendMsg(frameId, CTL_FRAME_LIST_MSG_SHOW_ITEM, &msg);
}
void CtlFrameListClearSelection(FrameId frameId) {
    FrameSendMsg(frameId, CTL_FRAME_LIST_MSG_CLEAR_SELECTION);
}
bool CtlFrameListGetSelection(FrameId frameId, u32* selectedCode) {
    ASSERT(selectedCode);
    // Without a selection *selectedCode becomes 0, since DropSelection clears flag and code
    // together.
    const Selection selection = CtlAsk<Selection>(frameId, CTL_FRAME_LIST_MSG_GET_SELECTION);
    *selectedCode = selection.code;
    return selection.hasSelection;
}
void CtlFrameListSelect(FrameId frameId, u32 code) {
    FrameSendMsg(frameId, CTL_FRAME_LIST_MSG_SELECT, code);
}
