#pragma once
#include "Frame/Controls/CtlLayout.h"

// A frame class written as a C++ class: one object per frame, made on message 9 and deleted on message 11.
// The handlers take the records of their messages; each message also goes on to the classes below. The
// object's layout places the children that OnBuildLayout names.
//
//   class CtlClock : public CtlInstance<CtlClock> {
//       void OnFrameCreate(FrameParam) override { FrameSetTimer(m_frameId, 0, 1); }
//       void OnFrameTimer(const FrameMsgTimer&) override { ... }
//   };
//   FrameCreate(parentId, 0, childCode, CtlClock::FrameProc);
//
// A class that names a base or adds styles answers message 4 in a procedure of its own, which hands all
// other messages to FrameProc.

class CtlInstanceBase {
public:
    CtlInstanceBase(const CtlInstanceBase&) = delete;
    CtlInstanceBase& operator=(const CtlInstanceBase&) = delete;

protected:
    CtlInstanceBase() = default;
    virtual ~CtlInstanceBase() = default;

    virtual void OnBuildLayout(Ui::CLayout&) {}  // once, after OnFrameCreate
    virtual void OnFrameCreate(FrameParam /*createParam*/) {}
    virtual void OnFrameMsg(const FrameHdr*, const void* /*msg*/, void* /*out*/) {}  // from FRAME_MSG_EX up

    virtual void OnFrameDrawPart(const FrameMsgDrawPart&) {}
    virtual void OnFrameChar(const FrameMsgKey&) {}
    virtual void OnFrameClose(u32& /*refuse*/) {}
    virtual void OnFrameDraw(const FrameMsgDraw&) {}
    virtual void OnFrameEnable(bool) {}
    virtual void OnFrameGamepad(const FrameMsgGamepad&, u32& /*taken*/) {}
    virtual void OnFrameGamepadTarget(Coord2f, FrameGamepadTarget&) {}
    virtual void OnFrameGetInsets(Rect4f&) {}
    virtual void OnFrameKeyDown(const FrameMsgKey&) {}
    virtual void OnFrameMouseDown(const FrameMsgMouse&) {}
    virtual void OnFrameMouseHover(bool) {}
    virtual void OnFrameDragEnd(const FrameMsgDrag&) {}
    virtual void OnFrameDragMove(const FrameMsgDrag&) {}
    virtual void OnFrameDrop(const FrameMsgDrag&) {}
    virtual void OnFrameDragHover(bool) {}
    virtual void OnFrameDragOver(const FrameMsgDrag&) {}
    virtual void OnFrameMouseMove(const FrameMsgMouse&) {}
    virtual void OnFrameMouseUp(const FrameMsgMouse&) {}
    virtual void OnFrameNotify(const FrameMsgNotify&) {}
    virtual void OnFrameNotifySelf(const FrameMsgNotify&, u32& /*handled*/) {}
    virtual void OnFrameRectChanged(const FrameMsgRect&) {}
    virtual void OnFrameRender3d(const FrameMsgRender3d&) {}
    virtual void OnFrameShow(bool) {}
    virtual void OnFrameTextReady(const FrameMsgTextReady&) {}
    virtual void OnFrameTimer(const FrameMsgTimer&) {}
    virtual void OnFrameTouchUp(const FrameMsgTouch&) {}
    virtual void OnFrameTouchDown(const FrameMsgTouch&) {}
    virtual void OnFrameTouchMove(const FrameMsgTouch&) {}
    virtual void OnFrameTouchCancel(const FrameMsgTouch&) {}
    // Only after FrameSubscribeMsg.
    virtual void OnFrameRenderBegin(const FrameMsgRenderBegin&) {}
    virtual void OnFrameUpdate(const FrameMsgUpdate&) {}
    virtual void OnFrameGamepadMode(const FrameMsgGamepadMode&) {}
    virtual void OnFrameKeyMapChanged() {}
    virtual void OnFrameLanguage(const FrameMsgLanguage&) {}
    virtual void OnFrameMouseFocus(const FrameMsgMouseFocus&) {}
    virtual void OnFrameNet(const FrameMsgNet&) {}
    virtual void OnFramePrepare(f32 /*seconds*/) {}

    FrameId m_frameId = 0;
    Ui::CLayout m_layout;

    // A handler may destroy the frame and with it this object: nothing here touches it afterwards.
    u32 Dispatch(const FrameHdr* hdr, const void* msg, void* out) {
        const auto flag = [&] { return FrameParam(msg).Value() != 0; };
        switch (hdr->msgId) {
            case FRAME_MSG_DRAW_PART:
                OnFrameDrawPart(*static_cast<const FrameMsgDrawPart*>(msg));
                break;
            case FRAME_MSG_CHAR:
                OnFrameChar(*static_cast<const FrameMsgKey*>(msg));
                break;
            case FRAME_MSG_CLOSE:
                OnFrameClose(*static_cast<u32*>(out));
                break;
            case FRAME_MSG_DRAW:
                OnFrameDraw(*static_cast<const FrameMsgDraw*>(msg));
                break;
            case FRAME_MSG_ENABLE:
                OnFrameEnable(flag());
                break;
            case FRAME_MSG_GAMEPAD:
                OnFrameGamepad(*static_cast<const FrameMsgGamepad*>(msg), *static_cast<u32*>(out));
                break;
            case FRAME_MSG_GAMEPAD_TARGET:
                OnFrameGamepadTarget(*static_cast<const Coord2f*>(msg), *static_cast<FrameGamepadTarget*>(out));
                break;
            case FRAME_MSG_GET_INSETS:
                OnFrameGetInsets(*static_cast<Rect4f*>(out));
                break;
            case FRAME_MSG_KEY_DOWN:
                OnFrameKeyDown(*static_cast<const FrameMsgKey*>(msg));
                break;
            case FRAME_MSG_MOUSE_DOWN:
                OnFrameMouseDown(*static_cast<const FrameMsgMouse*>(msg));
                break;
            case FRAME_MSG_MOUSE_HOVER:
                OnFrameMouseHover(flag());
                break;
            case FRAME_MSG_DRAG_END:
                OnFrameDragEnd(*static_cast<const FrameMsgDrag*>(msg));
                break;
            case FRAME_MSG_DRAG_MOVE:
                OnFrameDragMove(*static_cast<const FrameMsgDrag*>(msg));
                break;
            case FRAME_MSG_DROP:
                OnFrameDrop(*static_cast<const FrameMsgDrag*>(msg));
                break;
            case FRAME_MSG_DRAG_HOVER:
                OnFrameDragHover(flag());
                break;
            case FRAME_MSG_DRAG_OVER:
                OnFrameDragOver(*static_cast<const FrameMsgDrag*>(msg));
                break;
            case FRAME_MSG_MOUSE_MOVE:
                OnFrameMouseMove(*static_cast<const FrameMsgMouse*>(msg));
                break;
            case FRAME_MSG_MOUSE_UP:
                OnFrameMouseUp(*static_cast<const FrameMsgMouse*>(msg));
                break;
            case FRAME_MSG_NOTIFY:
                OnFrameNotify(*static_cast<const FrameMsgNotify*>(msg));
                break;
            case FRAME_MSG_NOTIFY_SELF:
                OnFrameNotifySelf(*static_cast<const FrameMsgNotify*>(msg), *static_cast<u32*>(out));
                break;
            case FRAME_MSG_RECT_CHANGED:
                OnFrameRectChanged(*static_cast<const FrameMsgRect*>(msg));
                break;
            case FRAME_MSG_RENDER_3D:
                OnFrameRender3d(*static_cast<const FrameMsgRender3d*>(msg));
                break;
            case FRAME_MSG_SHOW:
                OnFrameShow(flag());
                break;
            case FRAME_MSG_LAYOUT: {
                const Size2f size = static_cast<const FrameMsgLayout*>(msg)->size;
                m_layout.Arrange({0, 0, size.width, size.height});
                break;
            }
            case FRAME_MSG_MEASURE: {
                const u32 result = FrameDefProc(hdr, msg, out);
                if (!FrameIsValid(hdr->frameId)) return result;
                const auto* measure = static_cast<const FrameMsgMeasure*>(msg);
                const Size2f size = m_layout.Measure(measure->maxSize);
                if (size.width || size.height) *measure->size = size;
                return result;
            }
            case FRAME_MSG_TEXT_READY:
                OnFrameTextReady(*static_cast<const FrameMsgTextReady*>(msg));
                break;
            case FRAME_MSG_TIMER:
                OnFrameTimer(*static_cast<const FrameMsgTimer*>(msg));
                break;
            case FRAME_MSG_TOUCH_UP:
                OnFrameTouchUp(*static_cast<const FrameMsgTouch*>(msg));
                break;
            case FRAME_MSG_TOUCH_DOWN:
                OnFrameTouchDown(*static_cast<const FrameMsgTouch*>(msg));
                break;
            case FRAME_MSG_TOUCH_MOVE:
                OnFrameTouchMove(*static_cast<const FrameMsgTouch*>(msg));
                break;
            case FRAME_MSG_TOUCH_CANCEL:
                OnFrameTouchCancel(*static_cast<const FrameMsgTouch*>(msg));
                break;
            case FRAME_MSG_RENDER_BEGIN:
                OnFrameRenderBegin(*static_cast<const FrameMsgRenderBegin*>(msg));
                break;
            case FRAME_MSG_UPDATE:
                OnFrameUpdate(*static_cast<const FrameMsgUpdate*>(msg));
                break;
            case FRAME_MSG_GAMEPAD_MODE:
                OnFrameGamepadMode(*static_cast<const FrameMsgGamepadMode*>(msg));
                break;
            case FRAME_MSG_KEYMAP_CHANGED:
                OnFrameKeyMapChanged();
                break;
            case FRAME_MSG_LANGUAGE:
                OnFrameLanguage(*static_cast<const FrameMsgLanguage*>(msg));
                break;
            case FRAME_MSG_MOUSE_FOCUS:
                OnFrameMouseFocus(*static_cast<const FrameMsgMouseFocus*>(msg));
                break;
            case FRAME_MSG_NET:
                OnFrameNet(*static_cast<const FrameMsgNet*>(msg));
                break;
            case FRAME_MSG_PREPARE:
                OnFramePrepare(*static_cast<const f32*>(msg));
                break;
            default:
                if (hdr->msgId >= FRAME_MSG_EX) OnFrameMsg(hdr, msg, out);
                break;
        }
        return FrameDefProc(hdr, msg, out);
    }

    void Create(FrameId frameId, const void* msg) {
        m_frameId = frameId;
        m_layout.SetFrame(frameId);
        OnFrameCreate(static_cast<const FrameMsgCreate*>(msg)->createParam);
        OnBuildLayout(m_layout);
    }
};

template <class T>
class CtlInstance : public CtlInstanceBase {
public:
    static T* Ptr(const FrameHdr* hdr) {
        ASSERT(hdr->param);
        ASSERT(*hdr->param);
        return static_cast<T*>(*hdr->param);
    }

    static u32 FrameProc(const FrameHdr* hdr, const void* msg, void* out) {
        switch (hdr->msgId) {
            case FRAME_MSG_CLASS_CREATE:
            case FRAME_MSG_CLASS_REGISTER:
            case FRAME_MSG_CLASS_UNREGISTER:
                return FrameDefProc(hdr, msg, out);
            case FRAME_MSG_CREATE: {
                ASSERT(!*hdr->param);
                T* object = new T;
                *hdr->param = object;
                object->Create(hdr->frameId, msg);
                return FrameDefProc(hdr, msg, out);
            }
            case FRAME_MSG_DESTROY: {
                T* object = Ptr(hdr);
                *hdr->param = nullptr;  // what its destructor sends here goes to the classes below
                delete object;
                return FrameDefProc(hdr, msg, out);
            }
        }
        T* object = static_cast<T*>(*hdr->param);
        return object ? object->Dispatch(hdr, msg, out) : FrameDefProc(hdr, msg, out);
    }
};
