#pragma once
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiFrameQueue.h"

// An item of a frame queue that fades in when its turn has come and it knows how long it takes to read, stays that
// long, and fades away for good. Its procedure is GmTransientProc<T>.

class CGmTransient : public CUiCtl {
public:
    void OnFrameTimer(const FrameMsgTimer&) override;
    void OnQueueMsg(u32 msgId, void* out);

protected:
    void SetDuration(f32 seconds);  // the first call counts
    virtual void OnShow() {}

private:
    void Show();
    void FadeAway();

    f32 m_duration = 0;
};

template <class T>
u32 GmTransientProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_CREATE) FrameSetOpacity(hdr->frameId, 0);
    if (hdr->msgId < FRAME_MSG_EX) return UiCtlProc<T>(hdr, msg, out);
    UiCtlPtr<T>(hdr)->OnQueueMsg(hdr->msgId, out);
    return 0;
}

bool GmTransientIsDismissal(const FrameMsgMouse& press);  // a double click, or one with Alt

// One line of text. The create parameter is the coded text.
u32 GmNotifyTextProc(const FrameHdr* hdr, const void* msg, void* out);
