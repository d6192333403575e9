/*
 * Checks how messages reach frames and what holds while handlers change things: class chains,
 * subclasses, ids, broadcasts, notifications, sibling order, names, timers and tips. The procs
 * below write to the shared s_log, which TakeLog reads and empties; handlers in a CFrameScene use
 * the scene's own log. An expected string therefore covers what happened since the log was last
 * taken, so the order of calls and checks matters.
 */
#include "Base/Str.h"
#include "Frame/FrameScene.h"

namespace {

// Three classes, the last one the base, that write down what reaches them.
std::string s_log;

// An entry is the proc's name and the message number, plus an f if flags other than
// CLASS_FLAG_DISPATCHABLE are set. In the expected logs 9 is FRAME_MSG_CREATE and 84 is
// FRAME_MSG_EX.
void Note(const char* name, const FrameHdr* hdr) {
    if (hdr->msgId == FRAME_MSG_GET_INSETS || hdr->msgId == FRAME_MSG_POST_CREATE) return;
    s_log += (s_log.empty() ? "" : " ") + std::string(name) + std::to_string(hdr->msgId);
    if (hdr->flags & ~CLASS_FLAG_DISPATCHABLE) s_log += "f";
}

std::string TakeLog() {
    std::string log;
    log.swap(s_log);
    return log;
}

u32 ProcC(const FrameHdr* hdr, const void* msg, void* out) {
    Note("C", hdr);
    // The classes above don't exist yet.
    if (hdr->msgId == FRAME_MSG_CREATE) FrameSendMsg(hdr->frameId, FRAME_MSG_EX);
    // C ends the chain and answers this message itself. The 7 returns to the sender through
    // FrameDefProc in B and A.
    return hdr->msgId == FRAME_MSG_EX + 1 ? 7 : FrameDefProc(hdr, msg, out);
}

u32 ProcB(const FrameHdr* hdr, const void* msg, void* out) {
    Note("B", hdr);
    if (hdr->msgId == FRAME_MSG_CLASS_CREATE) *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = ProcC;
    return FrameDefProc(hdr, msg, out);
}

u32 ProcA(const FrameHdr* hdr, const void* msg, void* out) {
    Note("A", hdr);
    // A names B as its base and gives it a flag, which shows as the f in B's entries. The hidden
    // style it adds is why the new frame isn't shown.
    if (hdr->msgId == FRAME_MSG_CLASS_CREATE) {
        const auto* create = static_cast<const FrameMsgClassCreate*>(msg);
        *create->baseProc = ProcB;
        *create->baseFlags = 1;
        *create->styles |= FRAME_STYLE_HIDDEN;
    }
    return FrameDefProc(hdr, msg, out);
}

u32 ProcSub(const FrameHdr* hdr, const void* msg, void* out) {
    Note("S", hdr);
    if (hdr->msgId == FRAME_MSG_CREATE) s_log += static_cast<const FrameMsgCreate*>(msg)->createParam ? "!" : "-";
    return FrameDefProc(hdr, msg, out);
}

}  // namespace

TEST(FrameClasses, AreBuiltFromTheBaseUpAndHandMessagesDown) {
    // s_log outlives a test, so what an earlier one left is dropped first.
    TakeLog();
    CFrameScene scene;
    const FrameId id = FrameCreate(FRAME_ROOT, 0, 1, ProcA, u"param");
    // Creation (9) runs C, B, A, while a message sent to the finished frame runs A, B, C. The lone
    // C84 is what ProcC sends during its own creation.
    EXPECT_EQ(TakeLog(), "A5 A4 B5 B4 C5 C4 C9 C84 B9f A9 A50 B50f C50");
    EXPECT_FALSE(FrameIsShown(id));
    EXPECT_EQ(FrameSendMsg(id, FRAME_MSG_EX + 1), 7u);
    EXPECT_EQ(TakeLog(), "A85 B85f C85");

    const u32 index = FrameSubclass(id, ProcSub);
    EXPECT_EQ(index, 3u);
    FrameSendMsg(id, FRAME_MSG_EX);
    EXPECT_EQ(TakeLog(), "S5 S9- S84 A84 B84f C84");
    // A null proc takes the subclass out: S hears 11 and nothing after it. Clearing flag 1 on B
    // then removes the f from its entry.
    FrameSetSubclass(id, index, nullptr);
    FrameSetClassFlags(id, ProcB, 0, 1);
    FrameSendMsg(id, FRAME_MSG_EX);
    EXPECT_EQ(TakeLog(), "S11 A84 B84 C84");

    // The chain starts at B this time. Message 5 doesn't come again for B and C, and B has no f
    // because A isn't there to set its flag.
    FrameCreate(FRAME_ROOT, 0, 2, ProcB);
    EXPECT_EQ(TakeLog(), "B4 C4 C9 C84 B9 B50 C50");
    FrameDestroy(id);
    EXPECT_EQ(TakeLog(), "A50 B50 C50 A11 B11 C11");
}

TEST(FrameClasses, KeepTheirInstanceSlotsInPlace) {
    CFrameScene scene;
    const FrameId id = FrameCreate(FRAME_ROOT, 0, 1, ProcA);
    static void** slot;
    FrameSubclass(id, [](const FrameHdr* hdr, const void*, void*) -> u32 {
        if (hdr->msgId == FRAME_MSG_CREATE) {
            // Keeps the address of this class's slot, then adds thirty subclasses while its own
            // creation still runs. If the slots moved as the chain grows, a pointer kept by a
            // class would go stale.
            slot = hdr->param;
            *slot = slot;
            for (int i = 0; i < 30; ++i)
                FrameSubclass(hdr->frameId, ProcSub);
        }
        if (hdr->msgId == FRAME_MSG_EX) s_log += hdr->param == slot ? "same" : "moved";
        if (hdr->msgId == FRAME_MSG_DESTROY) *hdr->param = nullptr;
        return 0;
    });
    TakeLog();
    FrameSendMsg(id, FRAME_MSG_EX);
    const std::string log = TakeLog();
    // The subclasses added later hear the message first. The lambda comes after them and passes
    // nothing on, so its word ends the log.
    EXPECT_EQ(log.substr(log.size() - 4), "same");
}

TEST(FrameIds, AreNotUsedAgainBeforeTheNextUpdate) {
    CFrameScene scene;
    const FrameId first = FrameCreate(FRAME_ROOT, 0, 1, nullptr);
    FrameDestroy(first);
    EXPECT_FALSE(FrameIsValid(first));
    FrameDestroy(first);
    const FrameId second = FrameCreate(FRAME_ROOT, 0, 1, nullptr);
    EXPECT_NE(second, first);
    // Destroyed ids wait for this call. Before it, a new frame gets a different id, so an old id
    // can't reach the wrong frame; after it, the first id is handed out again.
    FrameReleasePendingIds();
    EXPECT_EQ(FrameCreate(FRAME_ROOT, 0, 2, nullptr), first);
    EXPECT_EQ(FrameGetChild(FRAME_ROOT, 1), second);
    EXPECT_FALSE(FrameIsValid(0));
}

TEST(FrameBroadcast, ReachesSubscribersInTheirOrder) {
    constexpr u32 MSG = 0x10000001;
    CFrameScene scene;
    const auto note = [&](const char* name) {
        return [&scene, name](const FrameHdr& hdr, const void*, void*) {
            if (hdr.msgId == MSG) scene.Note(name);
        };
    };
    for (const char* name : {"a", "b", "c", "d"}) {
        scene.Add(name, "", {}, 0, note(name));
        FrameSubscribeMsg(scene.Id(name), MSG);
        // A second subscription must not deliver the message twice.
        FrameSubscribeMsg(scene.Id(name), MSG);
    }
    scene.Log();
    FrameBroadcastMsg(MSG);
    EXPECT_EQ(scene.Log(), "a b c d");
    // Changes the subscribers in the middle of a broadcast. b and c go before their turn and hear
    // nothing, d still does, and e has to wait for the next broadcast.
    scene.On("a", [&](const FrameHdr& hdr, const void*, void*) {
        if (hdr.msgId != MSG) return;
        FrameUnsubscribeMsg(scene.Id("b"), MSG);
        FrameDestroy(scene.Id("c"));
        scene.Add("e", "", {}, 0, note("e"));
        FrameSubscribeMsg(scene.Id("e"), MSG);
    });
    FrameBroadcastMsg(MSG);
    EXPECT_EQ(scene.Log(), "c.destroy d");
    scene.On("a", {});
    FrameBroadcastMsg(MSG);
    // e subscribed last but is expected before d, so the order isn't simply that of subscribing.
    EXPECT_EQ(scene.Log(), "e d");
}

TEST(FrameNotify, GoesToTheFrameThenToItsParent) {
    CFrameScene scene;
    u32 notified = 0;
    bool keep = false;
    scene.Add("p", "", {}, 0, [&](const FrameHdr& hdr, const void* msg, void*) {
        const auto* notify = static_cast<const FrameMsgNotify*>(msg);
        if (hdr.msgId == FRAME_MSG_NOTIFY && notify->notifyId == FRAME_NOTIFY_EX) notified = notify->param.Value();
    });
    scene.Add("c", "p", {}, 0, [&](const FrameHdr& hdr, const void*, void* out) {
        // A 1 in out stops the notification here, so the parent's value stays 5. The same answer
        // to FRAME_MSG_CLOSE keeps the frame alive.
        if (hdr.msgId == FRAME_MSG_NOTIFY_SELF && keep) *static_cast<u32*>(out) = 1;
        if (hdr.msgId == FRAME_MSG_CLOSE && keep) *static_cast<u32*>(out) = 1;
    });
    FrameNotify(scene.Id("c"), FRAME_NOTIFY_EX, 5);
    EXPECT_EQ(notified, 5u);
    keep = true;
    FrameNotify(scene.Id("c"), FRAME_NOTIFY_EX, 6);
    EXPECT_EQ(notified, 5u);
    FrameClose(scene.Id("c"));
    EXPECT_TRUE(FrameIsValid(scene.Id("c")));
    keep = false;
    FrameClose(scene.Id("c"));
    EXPECT_FALSE(FrameIsValid(scene.Id("c")));
}

TEST(FrameRelation, OrdersChildrenByLayer) {
    CFrameScene scene;
    const FrameId parent = scene.Add("p", "", {});
    for (const char* name : {"a", "b", "c"})
        scene.Add(name, "p", {});
    const auto order = [&](u32 first, u32 next) {
        std::string names;
        for (FrameId id = FrameGetRelative(parent, first); id; id = FrameGetRelative(parent, next, id)) {
            for (const char* name : {"a", "b", "c"})
                names += scene.Id(name) == id ? name : "";
        }
        return names;
    };
    FrameSetLayer(scene.Id("a"), 1);
    EXPECT_EQ(order(FRAME_REL_DEPTH_FIRST, FRAME_REL_DEPTH_NEXT), "bca");
    // A frame that enters a layer goes above those already in it, so c comes after a.
    FrameSetLayer(scene.Id("c"), 1);
    EXPECT_EQ(order(FRAME_REL_DEPTH_FIRST, FRAME_REL_DEPTH_NEXT), "bac");
    // Setting the layer a frame already has changes nothing: read from the top, it is still c, a,
    // b.
    FrameSetLayer(scene.Id("a"), 1);
    EXPECT_EQ(order(FRAME_REL_DEPTH_LAST, FRAME_REL_DEPTH_PREV), "cab");
    FrameSetLayer(scene.Id("c"), -1);
    EXPECT_EQ(order(FRAME_REL_DEPTH_FIRST, FRAME_REL_DEPTH_NEXT), "cba");
    // Child order is separate from depth order. It was still a, b, c, and b now moves to the
    // front.
    FrameReorder(scene.Id("b"), 0);
    EXPECT_EQ(order(FRAME_REL_CHILD_FIRST, FRAME_REL_CHILD_NEXT), "bac");
    FrameReorder(scene.Id("b"), 1, scene.Id("c"));
    EXPECT_EQ(order(FRAME_REL_CHILD_LAST, FRAME_REL_CHILD_PREV), "cba");
    scene.Log();
    FrameDestroy(parent);
    EXPECT_EQ(scene.Log(), "c.destroy b.destroy a.destroy p.destroy");
}

TEST(FrameRelation, FindsTheOldestOfAName) {
    CFrameScene scene;
    const FrameId first = FrameCreate(FRAME_ROOT, 0, 1, nullptr, {}, u"Window");
    const FrameId second = FrameCreate(FRAME_ROOT, 0, 2, nullptr, {}, u"window");
    // The hash ignores case, so both frames match; the older one is found until it is destroyed.
    const auto find = [] { return FrameFindChildByName(FrameGetRoot(), StrHashI(u"WINDOW")); };
    EXPECT_EQ(find(), FrameFromId(first));
    FrameDestroy(first);
    EXPECT_EQ(find(), FrameFromId(second));
    FrameDestroy(second);
    EXPECT_EQ(find(), nullptr);
}

TEST(FrameTimer, FiresOnceAndSurvivesItsHandlers) {
    CFrameScene scene;
    std::vector<std::pair<u32, f32>> fired;
    const auto note = [&](const FrameHdr& hdr, const void* msg, void*) {
        if (hdr.msgId != FRAME_MSG_TIMER) return;
        const auto* timer = static_cast<const FrameMsgTimer*>(msg);
        fired.emplace_back(timer->code, timer->elapsed);
        if (timer->code == 1) FrameKillTimer(hdr.frameId, 2);
        if (timer->code == 3) FrameSetTimer(hdr.frameId, 4, 0.3f);     // counts this tick already
        if (timer->code == 5) FrameSetTimer(scene.Id("b"), 6, 10.0f);  // must not count b's other timer twice
    };
    const auto run = [&](f32 seconds) {
        fired.clear();
        FrameTimerTick(seconds);
        std::string codes;
        for (const auto& [code, elapsed] : fired)
            codes += std::to_string(code) + " ";
        return codes;
    };
    const FrameId a = scene.Add("a", "", {}, 0, note), b = scene.Add("b", "", {}, 0, note);
    FrameSetTimer(a, 9, 1);
    // The third tick passes one second, at 1.2. The calls are alike, so it doesn't matter in which
    // order they are evaluated, and fired holds the run that fired.
    EXPECT_EQ(run(0.4f) + run(0.4f) + run(0.4f), "9 ");
    EXPECT_GE(fired[0].second, 1.0f);
    FrameSetTimer(a, 1, 0);
    FrameSetTimer(a, 2, 0);
    FrameSetTimer(a, 7, 0);
    FrameSetTimer(a, 7, 0);
    // 2 is missing because the handler of 1 killed it while it was due. 7 comes twice, since
    // setting a code again adds a timer and doesn't replace the first.
    EXPECT_EQ(run(0), "1 7 7 ");
    FrameSetTimer(a, 3, 0);
    EXPECT_EQ(run(0.4f), "3 4 ");
    FrameSetTimer(b, 8, 1);
    FrameSetTimer(a, 5, 0);
    // Timer 8 has counted 0.6 of its second. Counted twice it would be at 1.2 and fire here; it
    // fires in the next tick, at 1.1.
    EXPECT_EQ(run(0.6f), "5 ");
    EXPECT_EQ(run(0.5f), "8 ");
    // The frame whose timers were set last comes last.
    FrameSetTimer(a, 10, 0);
    FrameSetTimer(b, 11, 0);
    FrameSetTimer(a, 12, 0);
    EXPECT_EQ(run(0), "11 10 12 ");
    FrameSetTimer(a, 13, 0);
    FrameRestartTimer(a, 13, 5);
    EXPECT_EQ(run(1), "");
}

TEST(FrameTimer, SetsItselfAgainAndKeepsItsPace) {
    CFrameScene scene;
    u32 count = 0;
    f32 told = 0;
    const FrameId id = scene.Add("a", "", {}, 0, [&](const FrameHdr& hdr, const void* msg, void*) {
        if (hdr.msgId != FRAME_MSG_TIMER) return;
        ++count;
        told += static_cast<const FrameMsgTimer*>(msg)->elapsed;
        // The new timer counts from when this one was due, not from the end of the tick. A tick of
        // 0.35 thus fires at 0.1, 0.2 and 0.3, and the remaining 0.05 plus 0.06 is enough for the
        // fourth.
        FrameSetTimer(hdr.frameId, 0, 0.1f);
    });
    FrameSetTimer(id, 0, 0.1f);
    FrameTimerTick(0.35f);  // as after a file that took long
    EXPECT_EQ(count, 3u);
    FrameTimerTick(0.06f);
    EXPECT_EQ(count, 4u);
    EXPECT_FLOAT_EQ(told, 0.41f);  // no moment is told twice
}

TEST(FrameTip, BelongsToTheHoveredFrame) {
    CFrameScene scene;
    scene.Add("a", "", {10, 10, 60, 30});
    scene.Add("b", "", {200, 10, 260, 30});
    scene.Tick();
    static std::u16string text;
    const FrameMsgProc tip = [](const FrameHdr* hdr, const void* msg, void* out) {
        if (hdr->msgId == FRAME_MSG_CREATE)
            text = static_cast<const FrameMsgCreate*>(msg)->createParam.As<const char16_t>();
        if (hdr->msgId == FRAME_MSG_MEASURE) *static_cast<const FrameMsgMeasure*>(msg)->size = {100, 40};
        return FrameDefProc(hdr, msg, out);
    };
    char16_t buffer[] = u"tip";
    FrameSetTip(scene.Id("a"), 0, tip, buffer, sizeof buffer);
    // The tip is created later and still shows the text, so FrameSetTip has to keep a copy of the
    // buffer.
    buffer[0] = 0;
    const auto tipRect = [] {
        const FrameId id = FrameGetChild(FRAME_ROOT, FRAME_CHILD_TIP);
        return id ? FrameFromId(id)->m_outerRect : Rect4f{};
    };
    EXPECT_EQ(tipRect(), Rect4f{});
    scene.Move(20, 20);
    scene.Tick();
    EXPECT_EQ(text, u"tip");
    // By default the tip's lower left corner sits on a's upper right corner, {60, 30}.
    EXPECT_EQ(tipRect(), (Rect4f{60, 30, 160, 70}));
    FrameSetTipPlacement(scene.Id("a"), FRAME_TIP_LEFT, FRAME_TIP_LEFT, {1, 0});
    scene.Tick();
    // The left edges line up, 10 plus the offset of 1, and the tip is centred on a's middle at 20,
    // so it covers 0 to 40.
    EXPECT_EQ(tipRect(), (Rect4f{11, 0, 111, 40}));
    scene.Move(220, 20);
    // The tip goes as soon as the mouse reaches b, without a tick in between.
    EXPECT_EQ(tipRect(), Rect4f{});
    scene.Move(20, 20);
    MouseOnLeaveEvent();
    EXPECT_EQ(FrameGetChild(FRAME_ROOT, FRAME_CHILD_TIP), 0u);
    scene.Move(20, 20);
    EXPECT_NE(FrameGetChild(FRAME_ROOT, FRAME_CHILD_TIP), 0u);
    FrameDestroy(scene.Id("a"));
    EXPECT_EQ(FrameGetChild(FRAME_ROOT, FRAME_CHILD_TIP), 0u);
}
