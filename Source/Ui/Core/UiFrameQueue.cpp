/*
 * Shows the child frames of one or more queue frames one at a time. Each queue frame joins a list,
 * its own or the shared one, and the frames on a list have one active item and one running number
 * between them. Enqueue creates an item hidden, stamps a number into its user data and activates
 * it if nothing else is active. Later the item's notifications reach OnFrameNotify, where Retire
 * takes the number away and, if the item was active, ActivateNext searches the list for its
 * successor.
 */
#include "Ui/Core/UiFrameQueue.h"

#include <algorithm>
#include <vector>

#include "Game/UiMsg.h"
#include "Ui/Core/UiCtl.h"

namespace {

constexpr u32 NOT_ENQUEUED = 0xFFFFFFFF;  // in place of an item's number

struct UiFrameQueueList {
    struct Member {
        FrameId queueFrame;
        u32 priority;
    };
    std::vector<Member> members;  // the highest priority first
    FrameId activeFrame = 0;
    u32 sequence = 0;
};
UiFrameQueueList s_sharedQueue;

u32 GetNumber(FrameId itemId) {
    return FrameGetUserData(itemId).Value();
}

// Walks the children in sibling order and skips those that had their turn. ActivateNext compares
// just this first hit of each frame, so waiting siblings must stand in the order of their numbers;
// that is why an item that enqueues again is also moved to the end.
FrameId FindEnqueued(FrameId queueFrame, FrameId afterId = 0) {
    FrameId id = afterId ? FrameGetRelative(queueFrame, FRAME_REL_CHILD_NEXT, afterId)
                         : FrameGetRelative(queueFrame, FRAME_REL_CHILD_FIRST);
    while (id && GetNumber(id) == NOT_ENQUEUED)
        id = FrameGetRelative(queueFrame, FRAME_REL_CHILD_NEXT, id);
    return id;
}

void MoveToEnd(FrameId itemId) {
    FrameReorder(itemId, 1);
}

void Hide(FrameId itemId) {
    FrameShow(itemId, false);
    FrameBroadcastMsg(UI_MSG_FRAME_QUEUE_CHANGED, false);
}

class CUiFrameQueue : public CUiCtl {
    void OnFrameCreate(FrameParam createParam) override {
        const UiFrameQueueCreate create = createParam ? *createParam.As<UiFrameQueueCreate>() : UiFrameQueueCreate{};
        m_queue = create.hasOwnQueue ? &m_ownQueue : &s_sharedQueue;
        // The first frame to join starts afresh. An activeFrame left over from earlier members
        // would make new items wait for a turn that nobody ends.
        if (m_queue->members.empty()) *m_queue = {};
        const auto isLower = [&](const auto& member) { return member.priority < create.priority; };
        // Goes in before the first member of lower priority, so the list stays sorted downwards
        // and equals keep their order of creation: with 5, 3, 1 present, another 3 lands between 3
        // and 1.
        m_queue->members.insert(std::ranges::find_if(m_queue->members, isLower), {m_frameId, create.priority});
    }

    void OnFrameDestroy() override {
        std::erase_if(m_queue->members, [&](const auto& member) { return member.queueFrame == m_frameId; });
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const FrameId itemId = notify.frameId;
        switch (notify.notifyId) {
            case FRAME_NOTIFY_DESTROY:
                OnItemDestroyed(itemId);
                break;
            case UI_QUEUE_ITEM_NOTIFY_CLOSED:
            case UI_QUEUE_ITEM_NOTIFY_SET_ASIDE:
                Retire(itemId, notify.notifyId == UI_QUEUE_ITEM_NOTIFY_CLOSED);
                break;
            case UI_QUEUE_ITEM_NOTIFY_HIDE:
                // The item keeps its number and, if it is active, its turn; nothing else moves up.
                Hide(itemId);
                break;
            case UI_QUEUE_ITEM_NOTIFY_ENQUEUE:
                // An item that is active or already waiting keeps its place; a second request
                // changes nothing.
                if (itemId == m_queue->activeFrame || GetNumber(itemId) != NOT_ENQUEUED) break;
                GiveNumber(itemId);
                MoveToEnd(itemId);
                if (!m_queue->activeFrame) ActivateNext();
                break;
            case UI_QUEUE_ITEM_NOTIFY_IS_ACTIVE:
                *notify.param.As<u32>() = itemId == m_queue->activeFrame;
                break;
            case UI_QUEUE_ITEM_NOTIFY_IS_FOLLOWED:
                *notify.param.As<u32>() = FindEnqueued(m_frameId, itemId) != 0;
                break;
        }
    }

    FrameId Enqueue(const UiPlacementItem& item) {
        const FrameId itemId = UiPlacementContainerAddItem(m_frameId, item.styles | FRAME_STYLE_HIDDEN, item.childCode,
                                                           item.proc, item.createParam);
        // An item may step out of the queue while it is being made.
        if (!FrameIsValid(itemId) || GetNumber(itemId) == NOT_ENQUEUED) return itemId;
        GiveNumber(itemId);
        // With the queue idle the item has its turn at once. Otherwise the active item hears that
        // it is followed, but only if it sits in this same frame.
        if (!m_queue->activeFrame)
            Activate(itemId);
        else if (FrameGetParent(m_queue->activeFrame) == m_frameId)
            FrameSendMsg(m_queue->activeFrame, UI_QUEUE_ITEM_MSG_FOLLOWED);
        return itemId;
    }

    void Dequeue(i32 childCode) {
        const FrameId itemId = Child(childCode);
        if (!itemId) return;
        // A hidden item is destroyed without being asked. A shown one that has already been
        // retired is left alone by the next check.
        if (!FrameIsShown(itemId)) return FrameDestroy(itemId);
        if (GetNumber(itemId) == NOT_ENQUEUED) return;
        u32 hide = 1;
        FrameSendMsg(itemId, UI_QUEUE_ITEM_MSG_DEQUEUE, {}, &hide);
        // The item may have destroyed itself while handling the message. If it set hide to 0, it
        // loses its turn but stays on screen.
        if (FrameIsValid(itemId)) Retire(itemId, hide);
    }

    void Clear() {
        // None of them gets a turn while those before it go.
        while (const FrameId itemId = FindEnqueued(m_frameId))
            FrameSetUserData(itemId, NOT_ENQUEUED);
        FrameDestroyChildren(m_frameId);
    }

    FrameId GetItem(i32 childCode) const {
        FrameId itemId = 0;
        FrameSendMsg(m_frameId, UI_PLACEMENT_MSG_GET, childCode, &itemId);
        return itemId;
    }

    void GiveNumber(FrameId itemId) {
        // The counter belongs to the list, so numbers can be compared across its frames. It steps
        // over the value that marks an item as not enqueued: after 0xFFFFFFFE comes 0.
        if (++m_queue->sequence == NOT_ENQUEUED) m_queue->sequence = 0;
        FrameSetUserData(itemId, m_queue->sequence);
    }

    // The number must go before ActivateNext runs, or the search could pick the same item again.
    // Retiring an item that is merely waiting leaves the active one in place.
    void Retire(FrameId itemId, bool hide) {
        FrameSetUserData(itemId, NOT_ENQUEUED);
        MoveToEnd(itemId);
        if (hide) Hide(itemId);
        if (itemId == m_queue->activeFrame) ActivateNext();
    }

    void OnItemDestroyed(FrameId itemId) {
        // Retire sends messages whose handlers may destroy this queue frame, so the id is copied
        // first and no member is read afterwards.
        const FrameId frameId = m_frameId;
        Retire(itemId, true);
        // Retire has just moved the item to the end, so it can be the first child only if it is
        // the sole one. With children A and B, the end of A leaves B first and the frame stays.
        if (FrameIsValid(frameId) && !FrameIsDestroying(frameId) &&
            FrameTestStyles(frameId, UI_FRAME_QUEUE_STYLE_TRANSIENT) &&
            FrameGetRelative(frameId, FRAME_REL_CHILD_FIRST) == itemId)
            FrameDestroy(frameId);
    }

    void Activate(FrameId itemId) {
        // ActivateNext may choose an item of another frame on the list, so the frame to lay out
        // again is the item's parent, not necessarily this one.
        const FrameId queueFrame = FrameGetParent(itemId);
        // Set before any message goes out, so that an item asking during its activation learns
        // that it is active.
        m_queue->activeFrame = itemId;
        FrameInvalidateSize(queueFrame);
        FrameInvalidateLayout(queueFrame);
        FrameShow(itemId, true);
        FrameSendMsg(itemId, UI_QUEUE_ITEM_MSG_ACTIVATE);
        FrameBroadcastMsg(UI_MSG_FRAME_QUEUE_CHANGED, true);
    }

    void ActivateNext() {
        m_queue->activeFrame = 0;
        FrameId nextId = 0;
        u32 priority = 0;
        for (const auto& member : m_queue->members) {
            // Members are sorted by priority, so the search ends at the first lower one once
            // something is found. If priority 5 has nothing waiting, two frames of priority 3
            // offer numbers 8 and 6, and priority 1 offers 2, then 6 wins.
            if (nextId && member.priority != priority) break;
            priority = member.priority;
            // A frame that is being destroyed offers nothing, so its remaining children are not
            // shown on their way out.
            const FrameId itemId = FrameIsDestroying(member.queueFrame) ? 0 : FindEnqueued(member.queueFrame);
            if (itemId && (!nextId || GetNumber(itemId) < GetNumber(nextId))) nextId = itemId;
        }
        if (nextId) Activate(nextId);
    }

    UiFrameQueueList m_ownQueue;
    UiFrameQueueList* m_queue = nullptr;

public:
    static constexpr FrameMsgProc BASE = UiPlacementContainerProc;
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_FRAME_QUEUE_MSG_CLEAR, &CUiFrameQueue::Clear>(),
                                             UiOn<UI_FRAME_QUEUE_MSG_DEQUEUE, &CUiFrameQueue::Dequeue>(),
                                             UiOn<UI_FRAME_QUEUE_MSG_ENQUEUE, &CUiFrameQueue::Enqueue>(),
                                             UiOn<UI_FRAME_QUEUE_MSG_GET, &CUiFrameQueue::GetItem>()};
};

bool AskQueue(FrameId itemId, u32 notifyId) {
    // Stays 0, and so reads as no, if nothing handles the notification.
    u32 answer = 0;
    FrameNotify(itemId, notifyId, &answer);
    return answer;
}

}  // namespace

u32 UiFrameQueueProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CUiFrameQueue>(hdr, msg, out);
}

FrameId UiFrameQueueEnqueue(FrameId frameId, u32 styles, i32 childCode, FrameMsgProc proc, FrameParam createParam) {
    const UiPlacementItem item{styles, childCode, proc, createParam};
    FrameId itemId = 0;
    FrameSendMsg(frameId, UI_FRAME_QUEUE_MSG_ENQUEUE, &item, &itemId);
    return itemId;
}

bool UiFrameQueueItemIsActive(FrameId itemId) {
    return AskQueue(itemId, UI_QUEUE_ITEM_NOTIFY_IS_ACTIVE);
}

bool UiFrameQueueItemIsFollowed(FrameId itemId) {
    return AskQueue(itemId, UI_QUEUE_ITEM_NOTIFY_IS_FOLLOWED);
}
