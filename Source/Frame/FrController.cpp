#include "Frame/FrController.h"

u32 CFrameController::Dispatch(const FrameHdr* hdr, const void* msg, void* out) {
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
        case FRAME_MSG_CREATE:
            OnFrameCreate(static_cast<const FrameMsgCreate*>(msg)->createParam);
            break;
        case FRAME_MSG_DESTROY:
            OnFrameDestroy();
            break;
        case FRAME_MSG_ENABLE:
            OnFrameEnable(flag());
            break;
        case FRAME_MSG_GAMEPAD:
            OnFrameGamepad(*static_cast<const FrameMsgGamepad*>(msg), *static_cast<u32*>(out));
            break;
        case FRAME_MSG_GAMEPAD_MODE:
            OnFrameGamepadMode(*static_cast<const FrameMsgGamepadMode*>(msg));
            break;
        case FRAME_MSG_KEY_DOWN:
            OnFrameKeyDown(*static_cast<const FrameMsgKey*>(msg));
            break;
        case FRAME_MSG_KEYMAP_CHANGED:
            OnFrameKeyMapChanged();
            break;
        case FRAME_MSG_LANGUAGE:
            OnFrameLanguage(*static_cast<const FrameMsgLanguage*>(msg));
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
        case FRAME_MSG_MOUSE_FOCUS:
            OnFrameMouseFocus(*static_cast<const FrameMsgMouseFocus*>(msg));
            break;
        case FRAME_MSG_MOUSE_MOVE:
            OnFrameMouseMove(*static_cast<const FrameMsgMouse*>(msg));
            break;
        case FRAME_MSG_MOUSE_UP:
            OnFrameMouseUp(*static_cast<const FrameMsgMouse*>(msg));
            break;
        case FRAME_MSG_MOUSE_WHEEL:
            OnFrameMouseWheel(*static_cast<const FrameMsgMouse*>(msg));
            break;
        case FRAME_MSG_SCROLL:
            OnFrameScroll(*static_cast<const FrameMsgMouse*>(msg));
            break;
        case FRAME_MSG_NET:
            OnFrameNet(*static_cast<const FrameMsgNet*>(msg));
            break;
        case FRAME_MSG_NOTIFY:
            OnFrameNotify(*static_cast<const FrameMsgNotify*>(msg));
            break;
        case FRAME_MSG_NOTIFY_SELF:
            OnFrameNotifySelf(*static_cast<const FrameMsgNotify*>(msg), *static_cast<u32*>(out));
            break;
        case FRAME_MSG_PREPARE:
            OnFramePrepare(*static_cast<const f32*>(msg));
            break;
        case FRAME_MSG_RECT_CHANGED:
            OnFrameRectChanged(*static_cast<const FrameMsgRect*>(msg));
            break;
        case FRAME_MSG_RENDER_3D:
            OnFrameRender3d(*static_cast<const FrameMsgRender3d*>(msg));
            break;
        case FRAME_MSG_RENDER_BEGIN:
            OnFrameRenderBegin(*static_cast<const FrameMsgRenderBegin*>(msg));
            break;
        case FRAME_MSG_SHOW:
            OnFrameShow(flag());
            break;
        case FRAME_MSG_LAYOUT:
            OnFrameLayout(*static_cast<const FrameMsgLayout*>(msg));
            break;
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
        case FRAME_MSG_UPDATE:
            OnFrameUpdate(*static_cast<const FrameMsgUpdate*>(msg));
            break;

        // The stock controls write their answers without a look at what stands there.
        case FRAME_MSG_GAMEPAD_TARGET:
        case FRAME_MSG_GET_INSETS:
        case FRAME_MSG_MEASURE: {
            const u32 result = FrameDefProc(hdr, msg, out);
            if (!FrameIsValid(hdr->frameId)) return result;
            if (hdr->msgId == FRAME_MSG_GAMEPAD_TARGET)
                OnFrameGamepadTarget(*static_cast<const Coord2f*>(msg), *static_cast<FrameGamepadTarget*>(out));
            else if (hdr->msgId == FRAME_MSG_GET_INSETS)
                OnFrameGetInsets(*static_cast<Rect4f*>(out));
            else
                OnFrameMeasure(*static_cast<const FrameMsgMeasure*>(msg));
            return result;
        }
    }
    return FrameDefProc(hdr, msg, out);
}
