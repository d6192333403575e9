#pragma once
#include "Frame/FrApi.h"

// The object behind a frame class that is written as a C++ class, with one handler for each message of the engine. A
// handler never stops a message: the classes below get it, too. CtlInstance and CUiCtl make and delete it.

class CFrameController {
public:
    CFrameController() = default;
    CFrameController(const CFrameController&) = delete;
    CFrameController& operator=(const CFrameController&) = delete;
    virtual ~CFrameController() = default;

    FrameId ThisFrame() const { return m_frameId; }

    virtual void OnFrameDrawPart(const FrameMsgDrawPart&) {}
    virtual void OnFrameChar(const FrameMsgKey&) {}
    virtual void OnFrameClose(u32& /*refuse*/) {}
    virtual void OnFrameDraw(const FrameMsgDraw&) {}
    virtual void OnFrameCreate(FrameParam /*createParam*/) {}  // ThisFrame is set
    virtual void OnFrameDestroy() {}
    virtual void OnFrameEnable(bool) {}
    virtual void OnFrameGamepad(const FrameMsgGamepad&, u32& /*taken*/) {}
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
    virtual void OnFrameMouseWheel(const FrameMsgMouse&) {}
    virtual void OnFrameScroll(const FrameMsgMouse&) {}
    virtual void OnFrameNotify(const FrameMsgNotify&) {}
    virtual void OnFrameNotifySelf(const FrameMsgNotify&, u32& /*handled*/) {}
    virtual void OnFrameRectChanged(const FrameMsgRect&) {}
    virtual void OnFrameRender3d(const FrameMsgRender3d&) {}
    virtual void OnFrameShow(bool) {}
    virtual void OnFrameLayout(const FrameMsgLayout&) {}
    virtual void OnFrameTextReady(const FrameMsgTextReady&) {}
    virtual void OnFrameTimer(const FrameMsgTimer&) {}
    virtual void OnFrameTouchUp(const FrameMsgTouch&) {}
    virtual void OnFrameTouchDown(const FrameMsgTouch&) {}
    virtual void OnFrameTouchMove(const FrameMsgTouch&) {}
    virtual void OnFrameTouchCancel(const FrameMsgTouch&) {}
    // Questions: they come with the answer of the classes below, which a handler keeps, adds to or replaces.
    virtual void OnFrameGamepadTarget(Coord2f, FrameGamepadTarget&) {}
    virtual void OnFrameGetInsets(Rect4f&) {}
    virtual void OnFrameMeasure(const FrameMsgMeasure&) {}
    // Only after FrameSubscribeMsg.
    virtual void OnFrameRenderBegin(const FrameMsgRenderBegin&) {}
    virtual void OnFrameUpdate(const FrameMsgUpdate&) {}
    virtual void OnFrameGamepadMode(const FrameMsgGamepadMode&) {}
    virtual void OnFrameKeyMapChanged() {}
    virtual void OnFrameLanguage(const FrameMsgLanguage&) {}
    virtual void OnFrameMouseFocus(const FrameMsgMouseFocus&) {}
    virtual void OnFrameNet(const FrameMsgNet&) {}
    virtual void OnFramePrepare(f32 /*seconds*/) {}

    // Calls the handler and the classes below. The object may be gone when it returns.
    u32 Dispatch(const FrameHdr* hdr, const void* msg, void* out);
    void SetFrame(FrameId frameId) { m_frameId = frameId; }

protected:
    FrameId m_frameId = 0;
};
