/*
 * Puts the frame engine through random input while the frames' own handlers make random calls back
 * into it. Run builds a tree, keeps it filled and feeds it input through CRandomHands. The
 * messages this causes arrive in the static procedures, which pass them through s_chaos to Handle.
 * Handle answers them and now and then calls Act, whose engine calls can send further messages
 * before they return, so everything here must stand being entered again. The test repeats this
 * with a new seed for each run and sums up how many frames the handlers destroyed.
 */
#include <cstdlib>
#include <vector>

#include "Base/Key.h"
#include "Frame/RandomHands.h"

// Frames whose handlers do anything at any time, above all destroy frames: their own, the sender's, those that
// are being created or destroyed around them. Nothing of it may touch memory that is gone. Run with the address
// sanitizer, and with FRAME_DESTROY_STEPS=1000000 for a thorough test.

namespace {

constexpr u32 MSG = 0x10000005;
// Counts entries of m_frames. Run refills the list when it has fewer than 30, Create gives up at
// 60.
constexpr u32 MAX_FRAMES = 60;
constexpr u32 MAX_DEPTH = 6;  // handlers inside handlers
// The letters are those that Act registers as keys: 'A' + Below(3) is A, B or C.
constexpr u32 USED_KEYS[] = {'A', 'B', 'C', 'A', 'B', 'C', KEY_ESCAPE};

class CChaos {
public:
    // The procedures are static and find their object through s_chaos, so it must be set before
    // Run makes the first frame. A second object would take over the messages of the first.
    explicit CChaos(u32 seed) : m_hands(seed, USED_KEYS) { s_chaos = this; }

    void Run(u32 steps) {
        m_root = FrameConstruct(nullptr, 0, 0, nullptr, {}, nullptr);
        FrameGamepadSupportEnable();
        GamepadSetPointerImage(u"pointer", {20, 20}, {-10, -10}, 8);
        for (u32 step = 0; step < steps; ++step) {
            // Frames die inside messages without leaving m_frames, so the dead ids are dropped
            // here, before the size is taken as the number of living frames.
            std::erase_if(m_frames, [](FrameId id) { return !FrameIsValid(id); });
            // Below 30 frames this runs Create four times, otherwise not at all. Fewer than four
            // may come of it, as a new frame can be gone before FrameCreate returns.
            for (u32 missing = m_frames.size() < MAX_FRAMES / 2 ? 4 : 0; missing--;)
                Create();
            m_hands.PointAt({Unit(), Unit()});
            m_hands.Act();
            if (Below(3) == 0) m_hands.Tick();
            if (Below(200) == 0) FrameDestroyChildren(m_root);
            // The pointer's frame is a child in the same tree and can go in any step. It is looked
            // up anew each time and set again with the values from before the loop.
            if (!FrameIsValid(FrameGetChild(FRAME_ROOT, FRAME_CHILD_POINTER)))
                GamepadSetPointerImage(u"pointer", {20, 20}, {-10, -10}, 8);
        }
        // The tree must go while this object still lives, because its destroy messages come back
        // to Handle, which frees the instances.
        FrameDestroy(m_root);
        m_hands.LetGo();
    }

    u32 m_destroyed = 0;  // frames that handlers destroyed

private:
    // Belongs to one frame through *hdr->param: made on FRAME_MSG_CREATE, deleted on
    // FRAME_MSG_DESTROY. The guard is never written again, so another value means that the memory
    // was freed or overwritten.
    struct Instance {
        FrameId id;
        u32 guard = 0xFEEDBEEF;
    };

    u32 Below(u32 count) { return m_hands.Below(count); }
    f32 Unit() { return m_hands.Unit(); }
    Coord2f Point() { return {Unit() * 1000, Unit() * 1000}; }

    // Any frame that is still known; often none.
    FrameId Any() {
        // Below serves as an index here, so it must not be asked for a number out of none.
        if (m_frames.empty()) return 0;
        const u32 index = Below(static_cast<u32>(m_frames.size()));
        const FrameId id = m_frames[index];
        if (FrameIsValid(id)) return id;
        // The last entry takes the dead one's place, since order means nothing: drawing the dead 5
        // from {5, 7, 9} leaves {9, 7}. There is no second try, which keeps 0 a frequent answer.
        m_frames[index] = m_frames.back();
        m_frames.pop_back();
        return 0;
    }

    void Create() {
        if (m_frames.size() >= MAX_FRAMES) return;
        // Nine of the 17 entries are 0, so about half of the frames are plain and the special
        // styles share the rest.
        constexpr u32 STYLES[] = {0,
                                  0,
                                  0,
                                  0,
                                  0,
                                  0,
                                  0,
                                  0,
                                  0,
                                  FRAME_STYLE_POPUP,
                                  FRAME_STYLE_POPUP,
                                  FRAME_STYLE_POPUP | FRAME_STYLE_MODAL,
                                  FRAME_STYLE_EPHEMERAL,
                                  FRAME_STYLE_OVERLAY,
                                  FRAME_STYLE_PARENT_SIZE | FRAME_STYLE_PARENT_LAYOUT,
                                  FRAME_STYLE_NORMALIZED_INPUT | FRAME_STYLE_FILL,
                                  FRAME_STYLE_HIDDEN};
        const FrameId id = FrameCreate(Any(), STYLES[Below(arrsize(STYLES))], static_cast<i32>(Below(4)),
                                       Below(2) ? Proc : DerivedProc);
        // Handlers run during FrameCreate and may have destroyed the new frame or its parent, so
        // an invalid id is an ordinary result here.
        if (!FrameIsValid(id)) return;
        m_frames.push_back(id);
        // The id isn't checked again between these calls. If the messages of one destroy the
        // frame, the next gets an id that is gone, which the engine has to put up with.
        if (Below(2)) FrameSetRect(id, {Unit() * 300, Unit() * 300}, {Unit() * 600, Unit() * 600});
        if (Below(2)) FrameSetMouseFlags(id, Below(0x80) | FRAME_MOUSE_DROP, 0);
        if (Below(2)) FrameSetTouchFlags(id, Below(4), 0);
        if (Below(2)) FrameSetGamepadFlags(id, Below(0x100), 0);
        if (Below(2)) FrameSubscribeMsg(id, MSG);
        if (Below(3) == 0) FrameSubscribeMsg(id, FRAME_MSG_MOUSE_FOCUS);
        if (Below(3) == 0) FrameSetTip(id, 0, Proc);
        if (Below(3) == 0) FrameGamepadEnable(id);  // asks frames for the pointer's place
    }

    void Act() {
        const FrameId id = Any();
        // Drawn apart from id, so it may be the same frame or 0. This second draw can shorten
        // m_frames but removes dead entries only.
        const FrameId other = Any();
        if (!id) return;
        // The cases cover 0 to 36, and the number of labels is the weight: six of 37 draws destroy
        // a frame, three create some. A new case needs a higher count here.
        switch (Below(37)) {
            case 0:
            case 1:
            case 2:
            case 3:
            case 4:
            case 5:
                FrameDestroy(id);
                // Adds 1 only if the frame is gone at once. One that stays valid for now, as
                // during its own creation, isn't counted.
                m_destroyed += !FrameIsValid(id);
                break;
            case 6:
                FrameClose(id);
                break;
            case 7:
                FrameDestroyChildren(id);
                break;
            case 8:
            case 9:
            case 10:
                Create();
                break;
            case 11:
                FrameShow(id, Below(2));
                break;
            case 12:
                FrameEnable(id, Below(2));
                break;
            case 13:
                FrameSetFocus(other);
                break;
            case 14:
                FrameActivate(id);
                break;
            case 15:
                FrameSetLayer(id, static_cast<i32>(Below(3)));
                break;
            case 16:
                FrameSetTimer(id, Below(3), Unit() + 0.001f);
                break;
            case 17:
                FrameKillTimer(id, Below(3));
                break;
            case 18:
                FrameDragDropBegin(id, 0, Below(2), 1, &id, sizeof id);
                break;
            case 19:
                FrameDragDropCancel();
                break;
            case 20:
                FrameBroadcastMsg(MSG);
                break;
            case 21:
                Below(2) ? FrameSubscribeMsg(id, MSG) : FrameUnsubscribeMsg(id, MSG);
                break;
            case 22:
                FrameNotify(id, FRAME_NOTIFY_EX);
                break;
            case 23:
                FrameSubclass(id, Below(2) ? Proc : SubProc);
                break;
            case 24:
                FrameRegisterKey(id, 'A' + Below(3), Below(0x40));
                break;
            case 25:
                FrameInvalidateSize(id);
                break;
            case 26:
                FrameInvalidateLayout(id);
                break;
            case 27:
                FrameSetScroll(id, Point());
                break;
            case 28:
                FrameLayoutAdd(id, static_cast<i32>(Below(4)), Below(0x800));
                break;
            case 29:
                Below(2) ? FrameSetTip(id, 0, Proc) : FrameClearTip(id);
                break;
            case 30:
                FrameMeasure(id, {});
                break;
            case 31:
                FrameSetPosition(id, {Below(0x20), Unit() * 100, Unit() * 100, Unit() * 100, Unit() * 100});
                break;
            case 32:
                FrameGamepadBringToFront(id);
                break;
            case 34:
                FrameSetOpacity(id, static_cast<f32>(Below(3)) / 2);
                break;
            case 35:
                FrameFade(id, Unit(), static_cast<f32>(Below(2)), Unit() / 5, Below(8));
                break;
            case 36:
                Below(2) ? FrameInvalidate(id) : FrameSetHandlesOpacity(id, Below(2));
                break;
            case 33:
                Below(2) ? FrameRegisterChar(id, 0) : GamepadRemoveRoot(id);
                break;
        }
    }

    void Handle(const FrameHdr* hdr, const void* msg, void* out) {
        switch (hdr->msgId) {
            case FRAME_MSG_CREATE:
                *hdr->param = new Instance{hdr->frameId};
                // A frame may ask for its own end while it is being made. The check at the end of
                // this method expects it to outlive the message all the same.
                if (Below(50) == 0) FrameDestroy(hdr->frameId);
                break;
            case FRAME_MSG_MEASURE:
                *static_cast<const FrameMsgMeasure*>(msg)->size = {Unit() * 200, Unit() * 200};
                break;
            case FRAME_MSG_GET_INSETS:
                *static_cast<Rect4f*>(out) = {1, 2, 3, 4};
                break;
            case FRAME_MSG_HIT_TEST_FRAME: {
                const auto* test = static_cast<const FrameMsgHitTest*>(msg);
                if (*test->element && Below(2)) *test->element = static_cast<i32>(Below(14));
                break;
            }
            case FRAME_MSG_DRAG_OVER:
                *static_cast<const FrameMsgDrag*>(msg)->accept.As<i32>() = static_cast<i32>(Below(2));
                break;
            case FRAME_MSG_GAMEPAD_TARGET:
                static_cast<FrameGamepadTarget*>(out)->redirectId = Any();
                static_cast<FrameGamepadTarget*>(out)->claim = Below(2);
                break;
        }
        // Act can lead back into Handle. m_depth counts these levels: at 5 one more Act may start,
        // at 6 messages are still answered but start nothing, which bounds the stack.
        if (m_depth < MAX_DEPTH && Below(16) == 0) {
            ++m_depth;
            Act();
            --m_depth;
        }
        if (hdr->msgId == FRAME_MSG_CREATE) {  // what is being made doesn't go away meanwhile
            EXPECT_TRUE(FrameIsValid(hdr->frameId));
            EXPECT_EQ(static_cast<Instance*>(*hdr->param)->guard, 0xFEEDBEEF);
        }
        // Comes after Act, so that whatever Act sets off still finds the instance of the frame
        // that is going.
        if (hdr->msgId == FRAME_MSG_DESTROY) {
            auto* instance = static_cast<Instance*>(*hdr->param);
            EXPECT_EQ(instance->guard, 0xFEEDBEEF);
            EXPECT_EQ(instance->id, hdr->frameId);
            delete instance;
            *hdr->param = nullptr;
        }
    }

    static u32 Proc(const FrameHdr* hdr, const void* msg, void* out) {
        // Without a frame id there is no instance to work on, so such messages skip Handle.
        if (hdr->frameId) s_chaos->Handle(hdr, msg, out);
        return FrameDefProc(hdr, msg, out);
    }
    static u32 DerivedProc(const FrameHdr* hdr, const void* msg, void* out) {
        // Names Proc as the base class, so a frame of this class has two procedures that lead to
        // Handle.
        if (hdr->msgId == FRAME_MSG_CLASS_CREATE) *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = Proc;
        if (hdr->frameId) s_chaos->Handle(hdr, msg, out);
        return FrameDefProc(hdr, msg, out);
    }
    static u32 SubProc(const FrameHdr* hdr, const void* msg, void* out) { return FrameDefProc(hdr, msg, out); }

    static inline CChaos* s_chaos = nullptr;
    CRandomHands m_hands;
    FrameId m_root = 0;
    std::vector<FrameId> m_frames;
    u32 m_depth = 0;
};

}  // namespace

TEST(FrameDestroy, IsSafeInTheMiddleOfAnyMessage) {
    const char* wanted = std::getenv("FRAME_DESTROY_STEPS");
    const u32 steps = wanted ? static_cast<u32>(std::atoi(wanted)) : 6000;
    constexpr u32 STEPS_OF_ONE = 2000;
    u32 destroyed = 0;
    // Seeds go on until their runs cover the steps: 6000 gives seeds 0, 1 and 2 with 2000 steps
    // each, 500 gives one run of 500. A variable that atoi reads as 0 gives no run, and the last
    // check fails.
    for (u32 seed = 0; seed * STEPS_OF_ONE < steps; ++seed) {
        SCOPED_TRACE(seed);
        CChaos chaos(seed);
        chaos.Run(std::min(STEPS_OF_ONE, steps));
        destroyed += chaos.m_destroyed;
    }
    // Shows that the handlers really did something: 6000 steps must bring more than 60 destroyed
    // frames.
    EXPECT_GT(destroyed, steps / 100);
}
