#include "Windows/Help/Announcement.h"

#include "Frame/Controls/CtlDef.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/Controls/CtlView.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiCtl.h"

namespace {

struct CAnnouncement : CUiCtl {
    static constexpr FrameMsgProc BASE = CtlDefDlgProc;

    void OnFrameCreate(FrameParam codedText) override {
        const CtlViewChildCreate page{0, CtlTextMlProc, codedText};
        FrameCreate(m_frameId, FRAME_STYLE_FILL | CTL_VIEW_STYLE_SCROLL_ON_RIGHT, 0, UiCtlViewProc, &page);
    }
};

}  // namespace

u32 AnnouncementProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAnnouncement>(hdr, msg, out);
}
