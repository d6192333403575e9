/*
 * Gives frames their ids, builds and tears down each frame's chain of class procedures, and
 * carries messages along that chain, to the parent and to subscribers. A chain is stored base
 * first, so FrameSend searches from the end for the most derived class, and FrameDefProc steps
 * down from the place noted in the header. FrameClassesCreate must fill the chain before
 * FrameClassesSendCreate makes its classes ready for messages. Handlers run in the middle of
 * nearly everything here, so code that goes on after one looks the id up again or works on lists
 * that may change. The id table, the subscriber table and the sorted list of procedures are shared
 * by all frames.
 */
#include <algorithm>

#include "Frame/FrInternal.h"

namespace {

// ---- Ids ----

Frame* const DEAD = reinterpret_cast<Frame*>(~std::uintptr_t{0});  // destroyed, its id not free yet

// An id goes from live to DEAD to null, and only a null slot's id is handed out again. If frame 2
// is destroyed, slot 2 turns DEAD, so a handler still holding 2 fails Validate instead of meeting
// a new frame. FrameReleasePendingIds ends that wait.
struct IdMgr {
    TArray<Frame*> m_refArray;  // by id; null = free
    TArray<FrameId> m_free;
    TArray<FrameId> m_pending;

    IdMgr() { m_refArray.Add(nullptr); }  // 0 is nobody's id
    bool Validate(FrameId id) const {
        return id < m_refArray.Count() && m_refArray.Data()[id] && m_refArray.Data()[id] != DEAD;
    }
};
IdMgr s_ids;

// ---- Subscriptions ----

struct FrameMsgSubscribers : THashKeyVal<u32> {
    THashLink m_hashLink;
    TList<FrameSubscription> m_list{&FrameSubscription::m_msgLink};
};

// Made at first use and never deleted, so it can be used at any point of start or exit.
THash<FrameMsgSubscribers, THashKeyVal<u32>>& Subscribers() {
    static auto* table = new THash<FrameMsgSubscribers, THashKeyVal<u32>>(&FrameMsgSubscribers::m_hashLink);
    return *table;
}

// FrameSubscribeMsg keeps at most one node per message in a frame, so the first match is the only
// one.
FrameSubscription* FindSubscription(const Frame* frame, u32 msgId) {
    for (FrameSubscription* node = frame->m_subscriptions.Head(); node; node = frame->m_subscriptions.Next(node)) {
        if (node->msgId == msgId) return node;
    }
    return nullptr;
}

// ---- Classes ----

TArray<FrameMsgProc> s_procs;  // all that were used since the first frame, by address
// Raised in FrameIdAlloc, lowered in FrameClassesOnFrameGone; at 0 the classes are unregistered.
u32 s_liveFrames;

void RegisterProc(FrameMsgProc proc) {
    // std::less<> gives a total order even for unrelated function addresses, which the plain
    // operator doesn't promise.
    FrameMsgProc* const place = std::lower_bound(s_procs.begin(), s_procs.end(), proc, std::less<>());
    if (place != s_procs.end() && *place == proc) return;
    // Entered before the call, so a handler that creates a frame of its own class finds it
    // registered and isn't called twice.
    s_procs.Insert(static_cast<u32>(place - s_procs.begin()), proc);
    const FrameHdr hdr{.msgId = FRAME_MSG_CLASS_REGISTER};
    proc(&hdr, nullptr, nullptr);
}

// The header points at the entry's own param, which is how a class stores its instance. Styles and
// flags are copies from the moment of the call.
u32 CallClass(const Frame* frame, FrameClass& entry, u32 index, u32 msgId, FrameParam msg, void* out) {
    ASSERT(entry.proc);
    const FrameHdr hdr{frame->m_id, msgId, &entry.param, frame->m_styles, entry.flags, index};
    return entry.proc(&hdr, msg.As<const void>(), out);
}

}  // namespace

Frame* FrameFind(FrameId frameId) {
    return s_ids.Validate(frameId) ? s_ids.m_refArray[frameId] : nullptr;
}

// For callers that must have a live frame; FrameFind is the one that answers null for a stale id
// or 0.
Frame* FrameFromId(FrameId frameId) {
    ASSERT(frameId);
    ASSERT(s_ids.Validate(frameId));
    return s_ids.m_refArray[frameId];
}

Frame* FrameFromIdOrRoot(FrameId frameId) {
    return frameId ? FrameFromId(frameId) : FrameGetRoot();
}

bool FrameIsValid(FrameId frameId) {
    return s_ids.Validate(frameId);
}

void FrameReleasePendingIds() {
    for (const FrameId id : s_ids.m_pending) {
        ASSERT(s_ids.m_refArray[id]);
        s_ids.m_refArray[id] = nullptr;
        s_ids.m_free.Add(id);
    }
    s_ids.m_pending.Truncate(0);
}

// Slot 0 is taken by the constructor, so the first frame gets 1. New slots are added only when no
// freed id is left.
void FrameIdAlloc(Frame* frame) {
    ++s_liveFrames;
    if (s_ids.m_free.IsEmpty()) {
        frame->m_id = s_ids.m_refArray.Add(frame);
    } else {
        frame->m_id = s_ids.m_free.Pop();
        s_ids.m_refArray[frame->m_id] = frame;
    }
}

void FrameIdRelease(Frame* frame) {
    s_ids.m_refArray[frame->m_id] = DEAD;
    s_ids.m_pending.Add(frame->m_id);
    // Deleting a node unlinks it from the frame and from its message's list, which is what lets
    // this loop end.
    while (FrameSubscription* node = frame->m_subscriptions.Head())
        delete node;
}

void FrameClassesOnFrameGone() {
    ASSERT(s_liveFrames);
    if (--s_liveFrames) return;
    const FrameHdr hdr{.msgId = FRAME_MSG_CLASS_UNREGISTER};
    // Each procedure leaves the list before it is called. The list ends empty, so the next use of
    // a class registers it again.
    while (!s_procs.IsEmpty())
        s_procs.Pop()(&hdr, nullptr, nullptr);
}

// ---- The chain of classes ----

u32 CFrameClasses::Append(const FrameClass& entry) {
    // Entries past INLINE are allocated one by one, so a FrameClass& held by a caller stays good
    // while a handler appends more.
    if (m_count < INLINE)
        m_inline[m_count] = entry;
    else
        m_more.Add(new FrameClass(entry));
    return m_count++;
}

void CFrameClasses::RemoveLast() {
    ASSERT(m_count);
    // The count drops first: from INLINE + 1 it becomes INLINE and the last allocated entry goes;
    // from INLINE it becomes INLINE - 1 and nothing is freed.
    if (--m_count >= INLINE) delete m_more.Pop();
}

void CFrameClasses::Clear() {
    while (m_count)
        RemoveLast();
}

// Asks each procedure for its base until one names none, then reverses the list. A button built on
// a control gives button, control, and is stored as control at 0, button at 1. No class is
// dispatchable yet, and the create parameters stay in `chain` for FrameClassesSendCreate.
void FrameClassesCreate(Frame* frame, FrameMsgProc proc, FrameParam createParam, TArray<FrameClassCreate>* chain) {
    chain->Reserve(8, 0);
    const FrameId parentId = frame->m_parent ? frame->m_parent->m_id : 0;
    for (u32 flags = 0; proc;) {
        RegisterProc(proc);
        chain->Add({proc, flags, createParam});

        FrameMsgProc baseProc = nullptr;
        u32 baseFlags = 0;
        // Preset, so a class that doesn't answer passes its own create parameter down to its base.
        FrameParam baseCreateParam = createParam;
        const FrameMsgClassCreate create{parentId,  &frame->m_styles, createParam,
                                         &baseProc, &baseFlags,       &baseCreateParam};
        const FrameHdr hdr{.msgId = FRAME_MSG_CLASS_CREATE};
        proc(&hdr, &create, nullptr);
        ASSERT(!(baseFlags & CLASS_FLAG_DISPATCHABLE));
        ASSERT(baseProc != proc);
        proc = baseProc;
        flags = baseFlags;
        createParam = baseCreateParam;
    }
    std::reverse(chain->begin(), chain->end());
    for (const FrameClassCreate& link : *chain)
        frame->m_classes.Append({link.proc, nullptr, link.flags});
}

void FrameClassesSendCreate(Frame* frame, std::span<const FrameClassCreate> chain) {
    // Handlers append classes, which get their own message from FrameSubclass.
    for (u32 index = 0; index < chain.size(); ++index) {
        FrameClass& entry = frame->m_classes[index];
        const FrameHdr hdr{frame->m_id, FRAME_MSG_CREATE, &entry.param, frame->m_styles, entry.flags, 0};
        // Set before the call, so messages sent from inside the handler reach this class. With
        // three classes, while 1 is being created FrameSend skips 2, which isn't ready, and stops
        // at 1.
        entry.flags |= CLASS_FLAG_DISPATCHABLE;
        const FrameMsgCreate create{chain[index].createParam};
        if (entry.proc) entry.proc(&hdr, &create, nullptr);
    }
}

// Each class takes two rounds: one to send the message and empty the entry, one to remove it. If
// B, above A, adds C while being destroyed, C gets its message and goes, then the empty B goes,
// then A gets its turn.
void FrameClassesDestroy(Frame* frame) {
    CFrameClasses& classes = frame->m_classes;
    while (const u32 count = classes.Count()) {
        FrameClass& entry = classes[count - 1];
        if (entry.proc) {
            // It stays in its place: the handler may add a class, whose turn comes first then.
            CallClass(frame, entry, 0, FRAME_MSG_DESTROY, {}, nullptr);
            entry = {};
        } else {
            classes.RemoveLast();
        }
    }
}

bool FrameHasClass(FrameId frameId, FrameMsgProc proc) {
    Frame* frame = FrameFromId(frameId);
    for (u32 index = frame->m_classes.Count(); index--;) {
        if (frame->m_classes[index].proc == proc) return true;
    }
    return false;
}

u32 FrameSubclass(FrameId frameId, FrameMsgProc proc, u32 classFlags) {
    // An empty entry holds the place first; FrameSend passes over it until FrameSetSubclass fills
    // it. The new class stands last and so sees messages before the others.
    const u32 index = FrameFromId(frameId)->m_classes.Append({});
    FrameSetSubclass(frameId, index, proc, classFlags);
    return index;
}

void FrameSetSubclass(FrameId frameId, u32 index, FrameMsgProc proc, u32 classFlags) {
    Frame* frame = FrameFromId(frameId);
    CFrameClasses& m_classes = frame->m_classes;
    ASSERT(index < m_classes.Count());
    // Tested before the old class hears FRAME_MSG_DESTROY, so only a class that keeps nothing in
    // its word may be replaced.
    ASSERT(!m_classes[index].param);
    if (m_classes[index].proc) {
        CallClass(frame, m_classes[index], index, FRAME_MSG_DESTROY, {}, nullptr);
        // The old class's handler may have destroyed the frame, and m_classes would then refer
        // into it. The same holds after RegisterProc.
        if (!FrameFind(frameId)) return;
    }
    if (proc) {
        RegisterProc(proc);
        if (!FrameFind(frameId)) return;
    }
    m_classes[index] = {proc, nullptr, classFlags | CLASS_FLAG_DISPATCHABLE};
    // A null procedure leaves an empty place that delivery skips, so the indices of the other
    // classes don't shift.
    if (!proc) return;
    const FrameMsgCreate create{};
    FrameHold(frame);
    CallClass(frame, m_classes[index], index, FRAME_MSG_CREATE, &create, nullptr);
    FrameLetGo(frame);
}

void FrameUnsubclass(FrameId frameId, u32 index) {
    CFrameClasses& m_classes = FrameFromId(frameId)->m_classes;
    // Only the last class can go, since removing another would shift the indices that
    // FrameSubclass returned. No FRAME_MSG_DESTROY is sent from here.
    ASSERT(index == m_classes.Count() - 1);
    m_classes.RemoveLast();
}

void FrameSetClassFlags(FrameId frameId, FrameMsgProc subclassFrameProc, u32 set, u32 clear) {
    ASSERT(subclassFrameProc);
    ASSERT(!(set & CLASS_FLAG_DISPATCHABLE));
    ASSERT(!(clear & CLASS_FLAG_DISPATCHABLE));
    Frame* frame = FrameFromId(frameId);
    for (u32 index = frame->m_classes.Count(); index--;) {
        FrameClass& entry = frame->m_classes[index];
        // A bit in both masks ends up set. Flags 0x80000005 with set 0x2 and clear 0x1 become
        // 0x80000006.
        if (entry.proc == subclassFrameProc) entry.flags = set | (entry.flags & ~clear);
    }
}

// ---- Delivery ----

u32 FrameSend(Frame* frame, u32 msgId, FrameParam msg, void* out) {
    // These two go to every class in turn, straight from the functions above, and not by way of
    // the most derived one.
    ASSERT(msgId != FRAME_MSG_CREATE);
    ASSERT(msgId != FRAME_MSG_DESTROY);
    for (u32 index = frame->m_classes.Count(); index--;) {
        FrameClass& entry = frame->m_classes[index];
        // One class gets the message; those below see it only if it calls FrameDefProc. Nothing is
        // touched after the call, as the frame may be gone.
        if (entry.proc && entry.flags & CLASS_FLAG_DISPATCHABLE) return CallClass(frame, entry, index, msgId, msg, out);
    }
    return 0;
}

u32 FrameDefProc(const FrameHdr* hdr, const void* msg, void* out) {
    // Messages to a procedure alone carry id 0, so they end here as well.
    Frame* frame = FrameFind(hdr->frameId);
    // Every class gets these two from the engine.
    if (!frame || hdr->msgId == FRAME_MSG_CREATE || hdr->msgId == FRAME_MSG_DESTROY) return 0;
    ASSERT(hdr->reserved < frame->m_classes.Count());
    // With three classes a message starts at place 2, is handed to 1, then to 0, where the loop
    // doesn't run and the answer is 0.
    for (u32 index = hdr->reserved; index--;) {
        FrameClass& entry = frame->m_classes[index];
        if (!entry.proc) continue;
        const FrameHdr next{hdr->frameId, hdr->msgId, &entry.param, hdr->styles, entry.flags, index};
        return entry.proc(&next, msg, out);
    }
    return 0;
}

void FrameNotifyParent(Frame* frame, u32 notifyId, FrameParam param, FrameParam data) {
    if (!frame->m_parent) return;
    // Copied because the frame's own handler may destroy it; the last line tests this id before it
    // reads m_parent again.
    const FrameId id = frame->m_id;
    const FrameMsgNotify notify{id, frame->m_childCode, notifyId, param, data};
    u32 handled = 0;
    FrameSend(frame, FRAME_MSG_NOTIFY_SELF, &notify, &handled);
    if (FrameFind(id) && !handled) FrameSend(frame->m_parent, FRAME_MSG_NOTIFY, &notify);
}

void FrameBroadcast(u32 msgId, FrameParam msg, void* out) {
    FrameMsgSubscribers* subscribers = Subscribers().Find({msgId});
    if (!subscribers || subscribers->m_list.IsEmpty()) return;
    // Who leaves meanwhile leaves this list too; who comes waits for the next broadcast.
    TList<FrameSubscription> waiting(&FrameSubscription::m_msgLink);
    waiting.Splice(subscribers->m_list);
    while (FrameSubscription* node = waiting.Head()) {
        ASSERT(node->msgId == msgId);
        // Linked back before the send, and not read after it, because the handler may unsubscribe
        // and so delete the node. If A's handler removes B, B drops out of `waiting` and C is
        // next.
        subscribers->m_list.Link(node);
        FrameSend(node->frame, msgId, msg, out);
    }
}

// ---- Public ----

u32 FrameSendMsg(FrameId frameId, u32 msgId, FrameParam msg, void* out) {
    // Numbers below FRAME_MSG_EX belong to the engine, which sends them through FrameSend
    // directly.
    ASSERT(msgId >= FRAME_MSG_EX);
    return FrameSend(FrameFromId(frameId), msgId, msg, out);
}

u32 FrameSendTextMsg(FrameId frameId, u32 msgId, const char16_t* text, u32 length, const Rect4f& rect, u32 layoutFlags,
                     u32 textFlags, u32 extra, FrameTextParams* params, TArray<HGrModel>* models) {
    ASSERT(text);
    // The record lives on the stack, so a handler must not keep its address.
    const FrameMsgText record{text, length, rect, layoutFlags, textFlags, extra, params, models};
    return FrameSendMsg(frameId, msgId, &record);
}

void FrameNotify(FrameId childId, u32 notifyId, FrameParam param, FrameParam data) {
    ASSERT(childId);
    ASSERT(notifyId >= FRAME_NOTIFY_EX);
    FrameNotifyParent(FrameFromId(childId), notifyId, param, data);
}

void FrameBroadcastMsg(u32 msgId, FrameParam msg, void* out) {
    ASSERT(msgId >= FRAME_MSG_EX);
    FrameBroadcast(msgId, msg, out);
}

void FrameSubscribeMsg(FrameId frameId, u32 msgId) {
    Frame* frame = FrameFromId(frameId);
    // A second request changes nothing, so a frame gets each broadcast once.
    if (FindSubscription(frame, msgId)) return;
    FrameMsgSubscribers* subscribers = Subscribers().Find({msgId});
    if (!subscribers) {
        subscribers = new FrameMsgSubscribers;
        subscribers->m_value = msgId;
        Subscribers().Add(subscribers);
    }
    auto* node = new FrameSubscription{frame, msgId, {}, {}};
    // The node sits in two lists: the message's, for FrameBroadcast, and the frame's, so that
    // FrameIdRelease can drop all of them.
    subscribers->m_list.Link(node);
    frame->m_subscriptions.Link(node);
}

void FrameUnsubscribeMsg(FrameId frameId, u32 msgId) {
    // Without a subscription this deletes null, which does nothing.
    delete FindSubscription(FrameFromId(frameId), msgId);
}

void FrameSetUserData(FrameId frameId, FrameParam data) {
    FrameFromId(frameId)->m_userData = data;
}

FrameParam FrameGetUserData(FrameId frameId) {
    return FrameFromId(frameId)->m_userData;
}
