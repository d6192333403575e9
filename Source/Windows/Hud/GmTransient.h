#pragma once
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiFrameQueue.h"

// An item of a frame queue that fades in when its turn has come and it knows how long it takes to read, stays that
// long, and fades away for good.

class CGmTransient : public CUiCtl {
public:
    void OnFrameTimer(const FrameMsgTimer&) override;

protected:
    void SetDuration(f32 seconds);  // the first call counts
    virtual void OnShow() {}

private:
    void OnActivate();
    u32 OnDequeue();
    void Show();
    void FadeAway();

    f32 m_duration = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_QUEUE_ITEM_MSG_ACTIVATE, &CGmTransient::OnActivate>(),
                                             UiOn<UI_QUEUE_ITEM_MSG_DEQUEUE, &CGmTransient::OnDequeue>()};
};

bool GmTransientIsDismissal(const FrameMsgMouse& press);  // a double click, or one with Alt

// One line of text. The create parameter is the coded text.
u32 GmNotifyTextProc(const FrameHdr* hdr, const void* msg, void* out);
