#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlTextBtn.h"
#include "Text/ConstFont.h"
#include "Windows/Book/BkInternal.h"

namespace {

// ---- A line: a button that adds the page, its title, dots, its number ----

class CEntry : public CUiCtl {
    enum EChild : i32 { CHILD_TAB, CHILD_TITLE, CHILD_LEADER, CHILD_NUMBER };

    void OnFrameCreate(FrameParam) override {
        constexpr GrColor COLOR = 0xFF054B50, HOVER_COLOR = 0xFF09828B;
        constexpr char16_t DOTS[] = u" . . . . . . . . . . . . . . . . . . . . . . . . . . . . . . . .";
        m_titleId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_TITLE, CtlTextBtnProc);
        FrameSetTextStyle(m_titleId, TEXT_STYLE_BOOK_BODY);
        CtlTextBtnSetColor(m_titleId, &COLOR);
        CtlTextBtnSetHoverColor(m_titleId, &HOVER_COLOR);
        FrameSetGamepadFlags(m_titleId, FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP, 0);
        m_leaderId = FrameCreate(m_frameId, CTLTEXT_STYLE_SINGLE_LINE, CHILD_LEADER, BkTextSmallProc,
                                 TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, DOTS}}));
        m_numberId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_NUMBER, BkTextSmallProc);
        m_tabId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | CTL_BTN_STYLE_NO_BOX, CHILD_TAB, BkTabButtonProc);
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
    }
    void OnFrameGetInsets(Rect4f& insets) override { insets = {0, 4, 0, 4}; }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != FRAME_NOTIFY_EX) return;  // a click, on either button
        if (notify.childCode == CHILD_TAB) FrameNotify(m_frameId, BK_TOC_NOTIFY_ADD);
        if (notify.childCode == CHILD_TITLE) FrameNotify(m_frameId, BK_TOC_NOTIFY_OPEN);
    }

    void Arrange(CUiRoom& room) override {
        constexpr f32 NUMBER_ROOM = 4;
        const f32 halfLine = FrameGetTextHeight(m_frameId) / 2;
        room.Left(CHILD_TAB);
        room.Inset(2, FRAME_MARGIN_LEFT);
        const bool hasNumber = FrameIsShown(m_numberId);
        if (hasNumber) {
            room.Right(CHILD_NUMBER, {.width = FrameMeasure(m_numberId, {}).width + NUMBER_ROOM});
            room.Inset(halfLine, FRAME_MARGIN_RIGHT);
        }
        const f32 title = FrameMeasure(m_titleId, {room.GetRect().Width(), 0}).height;
        room.Left(CHILD_TITLE, {.height = std::min(title, 2 * FrameGetTextHeight(m_titleId))});
        if (room.IsMeasuring()) return;
        FrameShow(m_leaderId, hasNumber && room.GetRect().Width() > 4 * halfLine);
        room.Inset(halfLine, FRAME_MARGIN_LEFT);
        room.RestOfRow(CHILD_LEADER);
    }

    void SetPage(u32 pageIndex) const {
        const BkPageInfo info = BkUtilGetPageInfo(pageIndex);
        const bool isCipher = BkContextGet().bookDef.bookType == BOOK_TYPE_CIPHER;
        const bool canAdd = !info.hasPage && info.pageItem;
        const u32 row = info.hasPage ? BK_TAB_ROW_PRESENT
                        : !canAdd    ? BK_TAB_ROW_NONE
                        : isCipher   ? BK_TAB_ROW_ADD_CIPHER
                                     : BK_TAB_ROW_ADD;
        FrameSendMsg(m_tabId, BK_TAB_MSG_SET_ROW, row);
        FrameSendMsg(m_tabId, BK_TAB_MSG_SET_COLUMN, info.hasPage ? 0 : BK_TAB_COLUMN_STATE);
        FrameEnable(m_tabId, canAdd);
        FrameSetMouseFlags(m_tabId, canAdd ? FRAME_MOUSE_DEFAULT : 0, FRAME_ALL_FLAGS);

        FrameShow(m_numberId, !isCipher);
        FrameShow(m_leaderId, !isCipher);
        CtlTextSetCodedText(m_numberId, TextEncodeIdArgs(TEXT_NUMBER, {{TEXT_NUM1, pageIndex}}));
        const char16_t* const title = BkUtilGetPageTitle(info);
        if (title) CtlTextBtnSetText(m_titleId, title);
        FrameShow(m_titleId, title);
    }

    FrameId m_tabId = 0, m_titleId = 0, m_leaderId = 0, m_numberId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<BK_TOC_ENTRY_MSG_SET_PAGE, &CEntry::SetPage>()};
};

// ---- The page ----

class CTocPage : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = BkPageProc;

private:
    enum EChild : i32 { CHILD_DIVIDER, CHILD_PICTURE, CHILD_LINES, CHILD_COVER_TEXT, CHILD_HEADING };

    void OnFrameCreate(FrameParam) override {
        m_coverTextId =
            FrameCreate(m_frameId, CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER, CHILD_COVER_TEXT, BkTextTitleProc);
        m_pictureId = FrameCreate(m_frameId, BK_CHILD_STYLES, CHILD_PICTURE, BkPictureProc);
        m_headingId =
            FrameCreate(m_frameId, BK_CHILD_STYLES, CHILD_HEADING, BkTextHeaderProc, TextEncodeId(TEXT_BOOK_CONTENTS));
        FrameCreate(m_frameId, BK_CHILD_STYLES | UI_DIVIDER_STYLE_OTHER_ART, CHILD_DIVIDER, UiCtlDividerProc);
        m_linesId = BkCreateView(m_frameId, CHILD_LINES, CtlFrameListProc);
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (m_isRight && UiIsLayer(draw, BK_CORNER_LAYER)) BkArtDrawCorner(m_frameId, false, draw.frameRect);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_LINES || notify.notifyId != CTL_FRAME_LIST_NOTIFY_ITEM) return;
        const auto& line = *notify.param.As<const FrameMsgNotify>();
        FrameNotify(m_frameId, line.notifyId, line.childCode);
    }
    void Arrange(CUiRoom& room) override {
        const f32 halfLine = FrameGetTextHeight(m_frameId) / 2;
        room.Top(CHILD_HEADING);
        room.Top(CHILD_DIVIDER);
        room.Gap(halfLine);
        if (IsShown(CHILD_LINES)) room.Inset(32, FRAME_MARGIN_BOTTOM);
        room.Top(CHILD_LINES);
        room.TopMiddle(CHILD_PICTURE);
        if (IsShown(CHILD_PICTURE)) room.Gap(halfLine);
        room.Top(CHILD_COVER_TEXT);
    }

    void BkTocShow(const BkTocRange& tocDef) {
        ASSERT(tocDef.min <= tocDef.max);
        const BkContext::BookDef& book = BkContextGet().bookDef;
        const bool isEmpty = tocDef.min == tocDef.max;
        if (std::exchange(m_isRight, tocDef.isRight) != tocDef.isRight) Redraw();
        FrameSendMsg(m_frameId, BK_PAGE_MSG_SET_SIDE, tocDef.isRight);
        CtlTextSetCodedText(m_headingId, BkUtilGetBookName());

        const bool hasPicture = isEmpty && book.coverFileId, hasText = isEmpty && book.coverTextId != TEXT_NONE;
        if (hasPicture) {
            const BkPicture picture{true, book.coverFileId, BkPicture::LARGE, false};
            FrameSendMsg(m_pictureId, BK_PICTURE_MSG_SET, &picture);
        }
        if (hasText) CtlTextSetCodedText(m_coverTextId, TextEncodeId(book.coverTextId));
        BkShow(m_pictureId, hasPicture);
        BkShow(m_coverTextId, hasText);

        CtlFrameListClear(m_linesId);
        for (u32 pageIndex = tocDef.min; pageIndex < tocDef.max; ++pageIndex)
            FrameSendMsg(CtlFrameListAddItem(CtlViewGetPage(m_linesId), 0, pageIndex, BkTocEntryProc),
                         BK_TOC_ENTRY_MSG_SET_PAGE, pageIndex);
        BkShow(m_linesId, !isEmpty);
    }

    bool m_isRight = false;
    FrameId m_coverTextId = 0, m_pictureId = 0, m_headingId = 0, m_linesId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<BK_PAGE_MSG_SHOW, &CTocPage::BkTocShow>()};
};

}  // namespace

u32 BkTocEntryProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CEntry>(hdr, msg, out);
}
u32 BkTocPageProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CTocPage>(hdr, msg, out);
}
