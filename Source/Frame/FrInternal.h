#pragma once
#include "Frame/FrCache.h"
#include "Frame/FrContent.h"
#include "Frame/FrCursor.h"
#include "Frame/FrForm.h"
#include "Frame/FrGamepad.h"
#include "Frame/FrKey.h"
#include "Frame/FrLayout.h"
#include "Frame/FrMouse.h"
#include "Frame/FrNonclient.h"
#include "Frame/FrRect.h"
#include "Frame/FrRelation.h"
#include "Frame/FrText.h"
#include "Frame/FrTimer.h"
#include "Frame/FrTip.h"
#include "Frame/FrTouch.h"

// The frame record, for the engine's own modules. Each module has a part of it and a header of its own;
// the parts that walks over many frames read come first, so that they share cache lines.
//
// Whatever sends a message may come back to a frame that is gone. A module keeps the id, never only the
// pointer, and asks FrameFind afterwards; a frame that is being torn down counts as gone.

struct FrameHead {
    FrameId m_id = 0;
    u32 m_state = FRAME_STATE_INITIAL;  // changed through FrameSetState
    u32 m_styles = 0;
    i32 m_childCode = 0;
    Frame* m_parent = nullptr;  // null for the root only
};

// Entries never move while the frame lives, because procedures hold pointers to their instance slots.
class CFrameClasses {
public:
    CFrameClasses() = default;
    ~CFrameClasses() { Clear(); }
    CFrameClasses(const CFrameClasses&) = delete;
    CFrameClasses& operator=(const CFrameClasses&) = delete;

    u32 Count() const { return m_count; }
    FrameClass& operator[](u32 index) { return index < INLINE ? m_inline[index] : *m_more[index - INLINE]; }
    u32 Append(const FrameClass& entry);
    void RemoveLast();
    void Clear();

private:
    static constexpr u32 INLINE = 6;
    u32 m_count = 0;
    FrameClass m_inline[INLINE];
    TArray<FrameClass*> m_more;
};

struct FrameSubscription {
    Frame* frame;
    u32 msgId;
    TLink m_msgLink;
    TLink m_frameLink;
};

struct FrameMsgPart {
    CFrameClasses m_classes;  // the base first, the most derived last
    TList<FrameSubscription> m_subscriptions{&FrameSubscription::m_frameLink};
    FrameParam m_userData;
};

struct Frame final : FrameHead,
                     FrameCachePart,
                     FrameMousePart,
                     FrameTouchPart,
                     FrameRectPart,
                     FrameMsgPart,
                     FrameRelationPart,
                     FrameContentPart,
                     FrameCursorPart,
                     FrameFormPart,
                     FrameGamepadPart,
                     FrameKeyPart,
                     FrameLayoutPart,
                     FrameNonclientPart,
                     FrameTextPart,
                     FrameTimerPart,
                     FrameTipPart {
    Frame() = default;
    Frame(const Frame&) = delete;
    Frame& operator=(const Frame&) = delete;
};

inline FrameRelationPart::FrameRelationPart() : m_children(&Frame::m_childLink), m_depthList(&Frame::m_depthLink) {}

// ---- Ids (FrMsg) ----
Frame* FrameFromId(FrameId frameId);        // a broken contract when it names no live frame
Frame* FrameFromIdOrRoot(FrameId frameId);  // FRAME_ROOT is the root
Frame* FrameFind(FrameId frameId);          // null when it names no live frame
void FrameReleasePendingIds();              // once an update: ids of dead frames may be used again
void FrameIdAlloc(Frame* frame);
void FrameIdRelease(Frame* frame);  // ends its subscriptions too

// ---- Messages (FrMsg) ----
u32 FrameSend(Frame* frame, u32 msgId, FrameParam msg = {}, void* out = nullptr);
void FrameNotifyParent(Frame* frame, u32 notifyId, FrameParam param = {}, FrameParam data = {});
void FrameBroadcast(u32 msgId, FrameParam msg = {}, void* out = nullptr);

// ---- The chain of classes (FrMsg) ----
struct FrameClassCreate {
    FrameMsgProc proc;
    u32 flags;
    FrameParam createParam;
};
void FrameClassesCreate(Frame* frame, FrameMsgProc proc, FrameParam createParam, TArray<FrameClassCreate>* chain);
void FrameClassesSendCreate(Frame* frame, std::span<const FrameClassCreate> chain);
void FrameClassesDestroy(Frame* frame);
void FrameClassesOnFrameGone();  // with the last frame the procedures release what their classes share

// ---- Life (FrLife) ----
// The body of FrameCreate. The root is the frame without a parent.
FrameId FrameConstruct(Frame* parent, u32 styles, i32 childCode, FrameMsgProc proc, FrameParam createParam,
                       const char16_t* name);
// In between the frame and those around it stay valid: whoever destroys them has to wait.
void FrameHold(Frame* frame);
void FrameLetGo(Frame* frame);  // may end it

// ---- State (FrState) ----
// new = (old and not clear, or set) exclusive-or toggle. Tells the modules what changed; their messages may
// end the frame.
void FrameSetState(Frame* frame, u32 set, u32 clear, u32 toggle = 0);
bool FrameIsVisibleChain(const Frame* frame);
bool FrameIsEnabledChain(const Frame* frame);
constexpr bool FrameVisibilityChanged(u32 state, u32 changed) {
    return !(state & FRAME_STATE_INVISIBLE) != !((state ^ changed) & FRAME_STATE_INVISIBLE);
}
