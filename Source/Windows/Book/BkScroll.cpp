#include "Windows/Book/BkInternal.h"

namespace {

class CScrollPage : public CUiCtl {
    static constexpr i32 CHILD_BODY = 1;

    void OnFrameCreate(FrameParam) override { m_bodyId = BkCreateView(m_frameId, CHILD_BODY, BkTextBodyProc); }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER)) BkArtDraw(m_frameId, draw.clientRect, BK_ART_SCROLL, {400, 500});
    }
    void Arrange(CUiRoom& room) override {
        room.Inset(80, UI_EDGES_V);  // the rolls
        room.Inset(30, UI_EDGES_H);
        room.Top(CHILD_BODY);
    }
    void ShowPage(u32 pageIndex) const {
        const char16_t* const text = BkUtilGetPageInfo(pageIndex).texts.body;
        if (text) CtlTextMlSetCodedText(m_bodyId, text);
        BkShow(m_bodyId, text);
    }

    FrameId m_bodyId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<BK_PAGE_MSG_SHOW, &CScrollPage::ShowPage>()};
};

class CScroll : public CUiCtl {
    enum EChild : i32 { CHILD_CLOSE, CHILD_PAGE };

    void OnFrameCreate(FrameParam) override {
        BkArtInit(BOOK_TYPE_SCROLL);
        m_closeId = FrameCreate(m_frameId, BK_BUTTON_STYLE_CLOSE, CHILD_CLOSE, BkButtonProc);
        m_pageId = FrameCreate(m_frameId, 0, CHILD_PAGE, UiCtlProc<CScrollPage>);
        FrameSetLayer(m_pageId, 1);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_CLOSE && notify.notifyId == CTL_BTN_NOTIFY_CLICK)
            FrameNotify(m_frameId, BK_NOTIFY_CLOSE);
    }
    void ShowText() const {
        if (BkContextGet().bookDef.pageCount > 1) FrameSendMsg(m_pageId, BK_PAGE_MSG_SHOW, 1);
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        FrameSetRect(m_pageId, {}, layout.size);
        FrameMove(m_closeId, {391, 450});
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = {400, 500}; }

    FrameId m_closeId = 0, m_pageId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<BK_MSG_OPENED, &CScroll::ShowText>(),
                                             UiOn<BK_MSG_CHANGED, &CScroll::ShowText>()};
};

}  // namespace

u32 BkScrollProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CScroll>(hdr, msg, out);
}
