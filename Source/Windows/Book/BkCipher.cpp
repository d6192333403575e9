/*
 * Shows a book that is either empty, with a list of contents, or holds a page, and animates the
 * change between the two. Adding or removing a page shuts the case at once, notifies the parent
 * and notes in m_lastPage what is expected. The update handler opens it again only when it is
 * nearly shut and the book's page mask agrees with that expectation. The contents and the page are
 * two panels in the same place, and they are swapped while the case is shut. An item dropped on
 * the book is remembered and offered to the contents, which ask for it by notification.
 */
#include <algorithm>

#include "Base/Math.h"
#include "Frame/Controls/Ctl3dModel.h"
#include "Frame/Controls/CtlImg.h"
#include "Game/Item/ItemInventory.h"
#include "Game/UiMsg.h"
#include "Windows/Book/BkInternal.h"
#include "Windows/Core/GmWorld.h"
#include "Windows/Item/GmItemFrame.h"

// A book that holds one page at a time. The page comes out of a case, a model that stands at its left, and goes back
// into it when the page is changed: it stays inside until the server has agreed.

namespace {

// ---- The page ----

class CCipherPage : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = BkPageProc;

private:
    enum EChild : i32 { CHILD_TAKE, CHILD_DIVIDER, CHILD_BODY, CHILD_TITLE = 4 };

    void OnFrameCreate(FrameParam) override {
        m_bodyId = BkCreateView(m_frameId, CHILD_BODY, BkTextBodyProc);
        m_titleId = FrameCreate(m_frameId, BK_CHILD_STYLES, CHILD_TITLE, BkTextTitleProc);
        FrameCreate(m_frameId, BK_CHILD_STYLES | UI_DIVIDER_STYLE_OTHER_ART, CHILD_DIVIDER, UiCtlDividerProc);
        AddButton(CHILD_TAKE, TEXT_BOOK_TAKE_PAGE);
        FrameSendMsg(m_frameId, BK_PAGE_MSG_SET_SIDE, BK_PAGE_RIGHT);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_TAKE && notify.notifyId == CTL_BTN_NOTIFY_CLICK)
            FrameNotify(m_frameId, BK_PAGE_NOTIFY_REMOVE);
    }
    void Arrange(CUiRoom& room) override {
        room.Top(CHILD_TITLE);
        room.Top(CHILD_DIVIDER);
        room.Gap(FrameGetTextHeight(m_frameId));
        room.BottomMiddle(CHILD_TAKE);
        room.Top(CHILD_BODY);
    }

    void EnableButton(bool isEnabled) const { Enable(CHILD_TAKE, isEnabled); }
    // A page may lack a title or a body. The text is then not set, and its frame is hidden so that
    // the text of the page before does not show.
    void ShowPage(u32 pageIndex) const {
        const BkPageInfo info = BkUtilGetPageInfo(pageIndex);
        const char16_t* const title = BkUtilGetPageTitle(info);
        if (title) CtlTextSetCodedText(m_titleId, title);
        if (info.texts.body) CtlTextMlSetCodedText(m_bodyId, info.texts.body);
        BkShow(m_titleId, title);
        BkShow(m_bodyId, info.texts.body);
    }

    FrameId m_bodyId = 0, m_titleId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<BK_PAGE_MSG_ENABLE, &CCipherPage::EnableButton>(),
                                             UiOn<BK_PAGE_MSG_SHOW, &CCipherPage::ShowPage>()};
};

// ---- The book ----

class CCipher : public CUiCtl {
    enum EChild : i32 { CHILD_CLOSE, CHILD_MODEL, CHILD_CONTENTS, CHILD_PAGE, CHILD_STRIP };
    static constexpr Size2f SIZE{512, 490};
    static constexpr f32 MARGIN = 20;  // above and below the paper

    void OnFrameCreate(FrameParam) override {
        constexpr u32 FILE_CASE = 329762;
        constexpr GrRgb WHITE{255, 255, 255};
        BkArtInit(BOOK_TYPE_CIPHER);
        m_modelId = FrameCreate(m_frameId, BK_CHILD_STYLES | FRAME_STYLE_NORMALIZED_INPUT, CHILD_MODEL, Ctl3dModelProc);
        FrameSetLayer(m_modelId, 3);
        // The model covers the left half of the book but takes no part in mouse input; drops are
        // accepted by the book's own frame, below.
        FrameSetMouseFlags(m_modelId, 0, FRAME_ALL_FLAGS);
        Ctl3dModelSetEye(m_modelId, {0, 39.5f, 0});
        Ctl3dModelSetLight(m_modelId, {1, -1, -1}, WHITE, 0.75f, WHITE, 0.1f);
        Ctl3dModelSetModel(m_modelId, ConstFileName(FILE_CASE));

        const Size2f dims = BkArtGetDims(BK_ART_CIPHER_STRIP);
        const CtlImgImage strip{
            BkArtGetMaterial(BK_ART_CIPHER_STRIP), {1, BK_PAGE_SIZE.height / dims.height}, {}, dims};
        m_stripId = FrameCreate(m_frameId, 0, CHILD_STRIP, CtlImgProc, &strip);
        // The handle is closed here, after the frame has been created from it. The struct is a
        // local, so its address is of use only during that call.
        HandleClose(strip.material);
        FrameSetLayer(m_stripId, 1);
        m_closeId = FrameCreate(m_frameId, BK_BUTTON_STYLE_CLOSE, CHILD_CLOSE, BkButtonProc);
        FrameSetLayer(m_closeId, 2);
        m_contentsId = CreateHolder(CHILD_CONTENTS, BkTocCipherPageProc);
        m_pageId = CreateHolder(CHILD_PAGE, UiCtlProc<CCipherPage>);

        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_DROP, 0);
        FrameFade(m_frameId, 0, 1, 0.5f, FRAME_FADE_FROM_SOURCE);
    }
    // Both panels start hidden, and ShowPanel later picks one. Messages for the content are sent
    // to the holder's id, and its notifications arrive under the holder's code.
    FrameId CreateHolder(i32 code, FrameMsgProc proc) const {
        const FrameId holderId = FrameCreate(m_frameId, FRAME_STYLE_HIDDEN, code, BkPageHolderProc);
        const CtlViewChildCreate content{0, proc, {}};
        FrameSendMsg(holderId, BK_HOLDER_MSG_SET_CONTENT, &content);
        return holderId;
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        FrameSetRect(m_modelId, {}, {layout.size.width / 2, layout.size.height});
        FrameMove(m_stripId, {layout.size.width / 4, MARGIN});
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = SIZE; }

    // ---- Items that become pages ----

    void OnFrameDragOver(const FrameMsgDrag& drag) override {
        const u32 itemId = GmItemDragGetItem(drag, GM_DRAG_ITEM);
        // Refuses the item that already lies in the book, any item while the book holds a page,
        // and items that belong to no page of it.
        const bool isTaken = itemId && itemId != m_dropItem && !BkContextGet().bookDef.pageMask &&
                             BkUtilFindPageByItem(itemId) != BK_NO_PAGE;
        GmItemDragAnswer(drag) = isTaken ? GM_ITEM_DROP_MOVE : GM_ITEM_DROP_NONE;
    }
    void OnFrameDrop(const FrameMsgDrag& drag) override {
        const u32 itemId = GmItemDragGetItem(drag, GM_DRAG_ITEM);
        if (itemId && itemId != m_dropItem && BkUtilFindPageByItem(itemId) != BK_NO_PAGE) SetDropItem(itemId);
    }
    void OnRemoved(const UiMsgItemPlace& place) {
        // The remembered item has left its place, so the contents must stop offering it.
        if (place.itemId == m_dropItem) SetDropItem(BK_NO_ITEM);
    }
    void SetDropItem(u32 itemId) {
        m_dropItem = itemId;
        ShowContents();
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_CLOSE && notify.notifyId == CTL_BTN_NOTIFY_CLICK)
            return FrameNotify(m_frameId, BK_NOTIFY_CLOSE);
        if (notify.childCode == CHILD_PAGE && notify.notifyId == BK_PAGE_NOTIFY_REMOVE) {
            BkCipherFlip();
            // Zero means that an empty book is now expected, so the case stays shut until the mask
            // is zero. The old number is kept for the parent.
            const u32 page = std::exchange(m_lastPage, 0);
            SetDropItem(BK_NO_ITEM);
            return FrameNotify(m_frameId, BK_NOTIFY_REMOVE_PAGE, page);
        }
        if (notify.childCode != CHILD_CONTENTS) return;
        switch (notify.notifyId) {
            case BK_TOC_NOTIFY_ADD:
            case BK_TOC_NOTIFY_OPEN:
                BkCipherFlip();
                // The page is filled in while its panel is still hidden; the case stays shut until
                // the mask is no longer zero.
                m_lastPage = notify.param.Value();
                FrameSendMsg(m_pageId, BK_PAGE_MSG_SHOW, m_lastPage);
                return FrameNotify(m_frameId, BK_NOTIFY_ADD_PAGE, m_lastPage);
            case BK_TOC_NOTIFY_GET_ITEM:
                *notify.data.As<u32>() = m_dropItem;
                return;
            case BK_TOC_NOTIFY_ITEM_TAKEN:
                return SetDropItem(BK_NO_ITEM);
        }
    }

    // ---- What is seen ----

    void ShowContents() const {
        constexpr BkTocRange ALL{1, 10, true};
        FrameSendMsg(m_contentsId, BK_PAGE_MSG_SHOW, &ALL);
    }
    void OnOpened() {
        // Comes first so that the visible panel matches the mask; otherwise the last check in
        // BkCipherShowPage could start a flip on opening.
        ShowPanel();
        BkCipherShowPage();
    }
    // Brings m_lastPage in line with the mask, which also ends a wait in OnFrameUpdate. A page
    // that is still in the book stays; otherwise the highest one is taken: if bit 2 is the highest
    // set, that is page 3.
    void BkCipherShowPage() {
        const BkContext& book = BkContextGet();
        const u32 pageMask = book.bookDef.pageMask;
        if (!pageMask)
            m_lastPage = 0;
        else if (!m_lastPage || !book.HasPage(m_lastPage))
            m_lastPage = MathHighBitPos(pageMask) + 1;
        if (m_lastPage)
            FrameSendMsg(m_pageId, BK_PAGE_MSG_SHOW, m_lastPage);
        else
            ShowContents();
        // The server has changed it unasked.
        if (m_isOpen && FrameIsShown(m_pageId) != (pageMask != 0)) BkCipherFlip();
    }
    void ShowPanel() const {
        const bool hasPage = BkContextGet().bookDef.pageMask;
        FrameShow(m_pageId, hasPage);
        FrameShow(m_contentsId, !hasPage);
    }

    // Both panels are disabled until the case opens again, so no second request can be made from
    // them while one is pending.
    void BkCipherFlip() {
        constexpr u32 SEQUENCE_TURN = 0x30502BC2;
        Ctl3dModelPlaySequence(m_modelId, SEQUENCE_TURN, 4);
        m_opening.target = 0;
        m_isOpen = false;
        SetEnabled(false);
    }
    void SetEnabled(bool isEnabled) const {
        FrameSendMsg(m_pageId, BK_PAGE_MSG_ENABLE, isEnabled);
        FrameEnable(m_contentsId, isEnabled);
    }

    void OnFrameUpdate(const FrameMsgUpdate& update) override {
        constexpr f32 SHUT = 0.1f;
        MathSmoothDamp(m_opening, update.elapsed);
        const bool isConfirmed = (m_lastPage != 0) == (BkContextGet().bookDef.pageMask != 0);
        // The value only creeps toward 0, so less than 0.1 counts as shut. If the answer is late
        // it sinks further, and is set back to 0.1 so that each opening starts from the same
        // point.
        if (!m_isOpen && m_opening.value < SHUT && isConfirmed) {
            m_opening.target = 1;
            m_opening.value = SHUT;
            m_isOpen = true;
            // Has to precede Unroll, which moves whichever panel is visible.
            ShowPanel();
            SetEnabled(true);
        }
        Unroll(m_opening.value);
    }

    // First the page comes out of the middle of the case, then, for the last quarter, the strip of paper between them.
    void Unroll(f32 position) const {
        constexpr f32 STRIP = SIZE.width / 4, PANEL = SIZE.width - STRIP, HEIGHT = SIZE.height - 2 * MARGIN;
        constexpr f32 PANEL_OUT = 0.75f, LEAST = 0.1f, CLOSE_FROM_RIGHT = 139, CLOSE_HEIGHT = 400;
        const f32 stripPart = std::max((position - PANEL_OUT) / (1 - PANEL_OUT), 0.0f);
        // Below a tenth of its width, that is before position 0.775, the strip stays hidden.
        const bool hasStrip = stripPart >= LEAST;
        FrameShow(m_stripId, hasStrip);
        if (hasStrip) {
            FrameSetSize(m_stripId, {STRIP * stripPart, HEIGHT});
            FrameSetScroll(m_stripId, {(position - 1) * STRIP, 0});
        }
        const f32 panelPart = std::min(position / PANEL_OUT, 1.0f);
        const FrameId panelId = FrameIsShown(m_contentsId) ? m_contentsId : m_pageId;
        // Starting one unit early makes the panel overlap the end of the strip, and the width does
        // not fall below 1 even when the case is shut.
        const f32 left = STRIP * (1 + stripPart) - 1, width = std::max(PANEL * panelPart, 1.0f);
        FrameSetRect(panelId, {left, MARGIN}, {width, HEIGHT});
        FrameSetScroll(panelId, {width - PANEL, 0});
        FrameMove(m_closeId, {left + width - CLOSE_FROM_RIGHT, CLOSE_HEIGHT});
    }

    // False from BkCipherFlip until OnFrameUpdate has swapped the panels.
    bool m_isOpen = true;
    u32 m_dropItem = BK_NO_ITEM;
    u32 m_lastPage = 0;                      // that is shown, or will be; 0: the contents
    TSmoothDamp<f32> m_opening{1, 1, 1, 0};  // 0 shut, 1 open
    FrameId m_modelId = 0, m_stripId = 0, m_closeId = 0, m_contentsId = 0, m_pageId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<BK_MSG_OPENED, &CCipher::OnOpened>(), UiOn<BK_MSG_CHANGED, &CCipher::BkCipherShowPage>(),
        UiOn<BK_MSG_REFRESH, &CCipher::ShowContents>(), UiOn<UI_MSG_ITEM_REMOVED, &CCipher::OnRemoved>(),
        UiOn<FRAME_MSG_UPDATE, &CCipher::OnFrameUpdate>()};
};

}  // namespace

u32 BkCipherProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CCipher>(hdr, msg, out);
}
