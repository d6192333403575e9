#pragma once
#include <initializer_list>
#include <optional>
#include <span>
#include <type_traits>
#include <utility>

#include "Event/EventInput.h"
#include "Frame/FrController.h"
#include "Game/UiMsg.h"
#include "Ui/Core/UiRoom.h"

// A frame of the game's interface: one object for each frame, which lives as long.
//
//   class CClock : public CUiCtl {
//       enum EChild : i32 { CHILD_TIME, CHILD_STOP };
//       void OnFrameCreate(FrameParam) override {  // its children
//           AddText(CHILD_TIME, TEXT_EMPTY);
//           AddButton(CHILD_STOP, TEXT_STOP);
//       }
//       void Arrange(CUiRoom& room) override {  // where they go, and what they need
//           room.Bottom(CHILD_STOP);
//           room.Rest(CHILD_TIME);
//       }
//       void OnFrameNotify(const FrameMsgNotify& notify) override {  // what they tell, already while they are made
//           if (notify.childCode == CHILD_STOP && notify.notifyId == CTL_BTN_NOTIFY_CLICK) FrameClose(m_frameId);
//       }
//       void Start(const UiMsgClock& clock) { ... }  // what the game tells
//   public:
//       static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_CLOCK_STARTED, &CClock::Start>()};
//   };
//   FrameCreate(parentId, 0, childCode, UiCtlProc<CClock>);
//
// It may also have
//
//   static constexpr FrameMsgProc BASE = UiCtlTipProc;  // the class below
//   static constexpr FrameParam BASE_PARAM{};           // its create parameter, when that isn't the same
//   static constexpr u32 STYLES = FRAME_STYLE_MODAL;    // added to those that the frame is made with
//   static void Register(), Unregister();               // what all its frames share; both or none
//
// The HANDLERS of a derived class hide those of its parent, unless its table ends with UiOnAll(CParent::HANDLERS).
//
// A window with a form in Content/Forms has no Arrange: the form says where its children go. One that lays them in a
// grid, or where a number says, sets their rectangles in OnFrameLayout.
//
// A plain procedure, as in Ui/Controls/UiCtlPanel.cpp, is enough for what only changes how a control looks or answers.

struct UiTextLook {
    i32 textStyle = -1;              // that of the parent
    GrColor color = 0;               // the style's
    u32 textFlags = 0;               // EGrTextFlag
    u32 styles = 0;                  // of the control
    const char16_t* name = nullptr;  // in the form
};

class CUiCtl : public CFrameController {
public:
    // Messages without a handler in the table, before the other functions get them. True: it is done with.
    virtual bool OnMessage(u32 /*msgId*/, FrameParam /*msg*/, void* /*out*/) { return false; }

protected:
    virtual void Arrange(CUiRoom&) {}
    void OnFrameLayout(const FrameMsgLayout& layout) override;
    void OnFrameMeasure(const FrameMsgMeasure& measure) override;

    // All of these take it when there is no such child.
    FrameId Child(i32 child) const { return FrameGetChild(m_frameId, child); }
    bool IsShown(i32 child) const { return Child(child) && FrameIsShown(Child(child)); }
    void Send(i32 child, u32 msgId, FrameParam msg = {}, void* out = nullptr) const;
    u32 Ask(i32 child, u32 msgId) const;  // for a number; 0 without an answer
    void Show(i32 child, bool isShown) const;
    void Enable(i32 child, bool isEnabled) const;
    void Rearrange() const;
    void Redraw() const { FrameInvalidate(m_frameId); }
    // For a while, or for some frames of the class; all others stand in HANDLERS.
    void Subscribe(std::initializer_list<u32> msgIds) const;
    void Unsubscribe(std::initializer_list<u32> msgIds) const;

    FrameId AddText(i32 child, u32 textId, const UiTextLook& look = {}) const;
    FrameId AddButton(i32 child, u32 textId, u32 styles = 0, const char16_t* name = nullptr) const;
    FrameId AddView(i32 child, FrameMsgProc pageProc, FrameParam pageParam = {}, u32 pageStyles = 0,
                    const char16_t* name = nullptr) const;
    FrameId AddList(i32 child, const char16_t* name = nullptr) const;  // on a panel; one row is always selected
};

// ---- What a frame listens to ----
struct UiHandler {
    u32 msgId = 0;
    void (*call)(CUiCtl* ctl, const void* msg, void* out) = nullptr;
    bool hasAnswer = false;                 // then the classes below don't get it
    std::span<const UiHandler> table = {};  // in place of the others: what stands there
};

// Another table in this one: that of a parent, or one that several classes share. The first row for a message counts.
constexpr UiHandler UiOnAll(std::span<const UiHandler> table) {
    return {.table = table};
}

template <class T>
decltype(auto) UiTake(const void* msg) {  // a record by reference, else the value itself
    if constexpr (std::is_reference_v<T>) {
        ASSERT(msg);
        return *FrameParam(msg).As<std::remove_reference_t<T>>();
    } else if constexpr (std::is_pointer_v<T>) {
        return FrameParam(msg).As<std::remove_pointer_t<T>>();
    } else if constexpr (std::is_floating_point_v<T>) {
        return UiTake<const T&>(msg);
    } else {
        return static_cast<T>(FrameParam(msg).Value());
    }
}

// Whether a function that takes Args may listen to that message. Those of a single frame have no type.
template <class... Args>
struct TUiListener {
    static constexpr bool Takes(u32) { return true; }
    template <class... Carried>
    static constexpr bool Takes(TUiMsg<Carried...>) {
        return !sizeof...(Args) || std::is_same_v<TUiMsg<Carried...>, TUiMsg<Args...>>;
    }
};

template <class T>
void UiAnswer(void* out, T answer) {
    *static_cast<T*>(out) = std::move(answer);
}
template <class T>
void UiAnswer(void* out, std::optional<T> answer) {  // none: somebody else is asked
    if (answer) *static_cast<T*>(out) = std::move(*answer);
}

template <auto METHOD, class C, class Answer, class... Args>
void UiCall(CUiCtl* ctl, const void* msg, void* out) {
    if constexpr (std::is_void_v<Answer>)
        (static_cast<C*>(ctl)->*METHOD)(UiTake<Args>(msg)...);
    else
        UiAnswer(out, (static_cast<C*>(ctl)->*METHOD)(UiTake<Args>(msg)...));
}
template <auto MSG, auto METHOD, class C, class Answer, class... Args>
constexpr UiHandler UiOnAs(Answer (C::*)(Args...)) {
    static_assert(TUiListener<Args...>::Takes(MSG), "the message carries something else");
    return {MSG, UiCall<METHOD, C, Answer, Args...>, !std::is_void_v<Answer>};
}
template <auto MSG, auto METHOD, class C, class Answer, class... Args>
constexpr UiHandler UiOnAs(Answer (C::*)(Args...) const) {
    static_assert(TUiListener<Args...>::Takes(MSG), "the message carries something else");
    return {MSG, UiCall<METHOD, C, Answer, Args...>, !std::is_void_v<Answer>};
}
template <auto MSG, auto METHOD>
constexpr UiHandler UiOn() {
    return UiOnAs<MSG, METHOD>(METHOD);
}

// ---- The procedure of every class ----
void UiSubscribe(FrameId frameId, std::span<const UiHandler> handlers);
const UiHandler* UiFindHandler(std::span<const UiHandler> handlers, u32 msgId);

template <class T>
T* UiCtlPtr(const FrameHdr* hdr) {
    ASSERT(hdr->param);
    ASSERT(*hdr->param);
    return static_cast<T*>(*hdr->param);
}

template <class T>
u32 UiCtlProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            if constexpr (requires { T::BASE; }) *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = T::BASE;
            if constexpr (requires { T::BASE_PARAM; })
                *static_cast<const FrameMsgClassCreate*>(msg)->baseCreateParam = T::BASE_PARAM;
            if constexpr (requires { T::STYLES; }) *static_cast<const FrameMsgClassCreate*>(msg)->styles |= T::STYLES;
            return 0;
        case FRAME_MSG_CLASS_REGISTER:
            if constexpr (requires { T::Register(); }) T::Register();
            return 0;
        case FRAME_MSG_CLASS_UNREGISTER:
            if constexpr (requires { T::Register(); }) T::Unregister();
            return 0;
        case FRAME_MSG_CREATE: {
            ASSERT(!*hdr->param);
            T* const created = new T;
            *hdr->param = created;
            created->SetFrame(hdr->frameId);
            if constexpr (requires { T::HANDLERS; }) UiSubscribe(hdr->frameId, T::HANDLERS);
            return created->Dispatch(hdr, msg, out);
        }
    }
    // Before its creation and after its destruction the frame may still be one of the classes below.
    const auto get = [hdr] { return hdr->param ? static_cast<T*>(*hdr->param) : nullptr; };
    if (!get()) return FrameDefProc(hdr, msg, out);
    if constexpr (requires { T::HANDLERS; }) {
        if (const UiHandler* const handler = UiFindHandler(T::HANDLERS, hdr->msgId)) {
            handler->call(get(), msg, out);
            return handler->hasAnswer ? 0 : FrameDefProc(hdr, msg, out);
        }
    }
    if (static_cast<CUiCtl*>(get())->OnMessage(hdr->msgId, msg, out)) return 0;
    T* const ctl = get();
    if (!ctl) return FrameDefProc(hdr, msg, out);  // the message has ended it
    const u32 result = ctl->Dispatch(hdr, msg, out);
    if (hdr->msgId == FRAME_MSG_DESTROY) {
        *hdr->param = nullptr;
        delete ctl;
    }
    return result;
}

// ---- Small things ----
template <class T>
const T& UiMsgAs(FrameParam msg) {
    ASSERT(msg);
    return *msg.As<const T>();
}

template <class T = u32>
T UiGet(FrameId frameId, u32 msgId, FrameParam msg = {}) {  // what the frame answers to the message
    T answer{};
    FrameSendMsg(frameId, msgId, msg, &answer);
    return answer;
}

template <class F>
void UiForEachChild(FrameId parentId, F visit) {  // in their order; none may be destroyed meanwhile
    for (FrameId id = FrameGetRelative(parentId, FRAME_REL_CHILD_FIRST); id;
         id = FrameGetRelative(parentId, FRAME_REL_CHILD_NEXT, id))
        visit(id);
}

// A child that only shows something: the mouse passes through it.
inline FrameId UiCreatePassive(FrameId parentId, u32 styles, i32 childCode, FrameMsgProc proc,
                               FrameParam createParam = {}, i32 layer = 0) {
    const FrameId frameId = FrameCreate(parentId, styles, childCode, proc, createParam);
    FrameSetLayer(frameId, layer);
    FrameSetMouseFlags(frameId, 0, FRAME_ALL_FLAGS);
    return frameId;
}

inline void UiDestroyChild(FrameId parentId, i32 childCode) {  // if it is there
    if (const FrameId childId = FrameGetChild(parentId, childCode)) FrameDestroy(childId);
}

inline bool UiIsClick(const FrameMsgMouse& mouse) {  // a press of the left button
    return mouse.button == 0 && mouse.buttonState;
}
inline bool UiIsDoubleClick(const FrameMsgMouse& mouse) {
    return mouse.button == 0 && mouse.flags & EVENT_MOUSE_DOUBLE_CLICK;
}
