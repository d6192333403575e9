#include <algorithm>

#include "Frame/Controls/CtlFrameList.h"
#include "Windows/Book/BkInternal.h"
#include "Windows/Core/GmWorld.h"
#include "Windows/Item/GmItemFrame.h"

// The table of contents of a cipher book: what the item that was dropped on it can become. The item lies in a slot,
// out of which it can be dragged again.

namespace {

u32 AskForItem(FrameId frameId, u32 notifyId) {
    u32 itemId = BK_NO_ITEM;
    FrameNotify(frameId, notifyId, {}, &itemId);
    return itemId != BK_NO_ITEM && ItemCliValidate(itemId) ? itemId : BK_NO_ITEM;
}

// ---- The slot ----

constexpr u32 SLOT_MSG_SET_PAGE = FRAME_MSG_EX;  // value
enum ESlotNotify : u32 {
    SLOT_NOTIFY_ITEM_TAKEN = FRAME_NOTIFY_EX,
    SLOT_NOTIFY_GET_ITEM,  // data u32*
};

u32 GetSlotItem(FrameId slotId) {
    return AskForItem(slotId, SLOT_NOTIFY_GET_ITEM);
}

class CSlot : public CUiCtl {
    static constexpr i32 CHILD_PICTURE = 0;

    void OnFrameCreate(FrameParam) override {
        m_pictureId = FrameCreate(m_frameId, BK_CHILD_STYLES, CHILD_PICTURE, BkPictureProc);
    }
    void SetPage(u32 pageIndex) const {
        const BkPageInfo info = BkUtilGetPageInfo(pageIndex);
        const bool isGrey = !info.hasPage && GetSlotItem(m_frameId) == BK_NO_ITEM;
        ASSERT(info.pageDef->fileId);
        const BkPicture picture = BkPictureOf(*info.pageDef, true, isGrey);
        FrameSendMsg(m_pictureId, BK_PICTURE_MSG_SET, &picture);
        BkPictureSetMissing(m_pictureId, isGrey);
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
            BkArtDraw(m_frameId, draw.clientRect, BK_ART_CIPHER_SLOT, BkArtGetDims(BK_ART_CIPHER_SLOT));
    }
    void Arrange(CUiRoom& room) override { room.Place(CHILD_PICTURE, FRAME_MARGIN_CENTER, {52, 64}); }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = BkArtGetDims(BK_ART_CIPHER_SLOT); }

    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (!mouse.button && GetSlotItem(m_frameId) != BK_NO_ITEM) m_press.Down(mouse.point);
    }
    void OnFrameMouseMove(const FrameMsgMouse& mouse) override {
        if (!m_press.IsDragDue(mouse.point)) return;
        if (const u32 itemId = GetSlotItem(m_frameId); itemId != BK_NO_ITEM) m_press.BeginDrag(m_frameId, itemId);
    }
    void OnFrameMouseUp(const FrameMsgMouse& mouse) override {
        if (!mouse.button) m_press.Up();
    }
    void OnFrameDragMove(const FrameMsgDrag& drag) override {
        if (drag.dragType == GM_DRAG_ITEM) GmItemSetDropCursor(m_frameId, drag.accept.Value());
    }
    void OnFrameDragEnd(const FrameMsgDrag& drag) override {
        m_press.Up();
        FrameDestroyDragFrame();
        FrameClearCursor(m_frameId);
        if (drag.accept) FrameNotify(m_frameId, SLOT_NOTIFY_ITEM_TAKEN);
    }

    FrameId m_pictureId = 0;
    CGmItemPress m_press;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<SLOT_MSG_SET_PAGE, &CSlot::SetPage>()};
};

// ---- The page ----

class CTocCipherPage : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = BkPageProc;

private:
    enum EChild : i32 { CHILD_NOTE, CHILD_DIVIDER, CHILD_SLOT, CHILD_LINES, CHILD_HEADING, CHILD_CHOOSE };

    void OnFrameCreate(FrameParam) override {
        m_headingId =
            FrameCreate(m_frameId, BK_CHILD_STYLES, CHILD_HEADING, BkTextHeaderProc, TextEncodeId(TEXT_BOOK_CONTENTS));
        FrameCreate(m_frameId, BK_CHILD_STYLES | UI_DIVIDER_STYLE_OTHER_ART, CHILD_DIVIDER, UiCtlDividerProc);
        m_chooseId = FrameCreate(m_frameId, BK_CHILD_STYLES, CHILD_CHOOSE, BkTextBodyProc,
                                 TextEncodeId(TEXT_BOOK_CIPHER_CHOOSE));
        m_noteId =
            FrameCreate(m_frameId, BK_CHILD_STYLES, CHILD_NOTE, BkTextBodyProc, TextEncodeId(TEXT_BOOK_CIPHER_HINT));
        m_slotId = FrameCreate(m_frameId, BK_CHILD_STYLES, CHILD_SLOT, UiCtlProc<CSlot>);
        m_linesId = BkCreateView(m_frameId, CHILD_LINES, CtlFrameListProc);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_SLOT && notify.notifyId == SLOT_NOTIFY_GET_ITEM)
            FrameNotify(m_frameId, BK_TOC_NOTIFY_GET_ITEM, {}, notify.data);
        if (notify.childCode == CHILD_SLOT && notify.notifyId == SLOT_NOTIFY_ITEM_TAKEN)
            FrameNotify(m_frameId, BK_TOC_NOTIFY_ITEM_TAKEN);
        if (notify.childCode != CHILD_LINES || notify.notifyId != CTL_FRAME_LIST_NOTIFY_ITEM) return;
        const auto& line = *notify.param.As<const FrameMsgNotify>();
        FrameNotify(m_frameId, line.notifyId, line.childCode);
    }
    void Arrange(CUiRoom& room) override {
        const f32 halfLine = FrameGetTextHeight(m_frameId) / 2;
        room.Top(CHILD_HEADING);
        room.Top(CHILD_DIVIDER);
        room.Gap(halfLine);
        room.TopMiddle(CHILD_SLOT);
        room.Gap(halfLine);
        room.Inset(32, FRAME_MARGIN_BOTTOM);
        room.Inset(20, FRAME_MARGIN_LEFT);
        room.Inset(10, FRAME_MARGIN_RIGHT);
        room.Top(CHILD_NOTE);
        room.Gap(halfLine);
        room.TopNarrow(CHILD_CHOOSE);
        room.Gap(halfLine);
        room.Top(CHILD_LINES);
    }

    void BkTocCipherShow(const BkTocRange& tocDef) const {
        ASSERT(tocDef.min < tocDef.max);
        const u32 itemId = AskForItem(m_frameId, BK_TOC_NOTIFY_GET_ITEM);
        const u32 end = std::min(tocDef.max, BkContextGet().bookDef.pageCount);
        u32 itemKey = ITEM_BOOK_KEY_NONE;
        const bool hasItem = itemId != BK_NO_ITEM && ItemCliGetItemKey(itemId, &itemKey);
        u32 chosen = tocDef.min;
        CtlFrameListClear(m_linesId);
        for (u32 pageIndex = tocDef.min; hasItem && pageIndex < end; ++pageIndex) {
            if (BkUtilGetPageInfo(pageIndex).pageDef->itemKey != itemKey) continue;
            chosen = pageIndex;
            FrameSendMsg(CtlFrameListAddItem(CtlViewGetPage(m_linesId), 0, pageIndex, BkTocEntryProc),
                         BK_TOC_ENTRY_MSG_SET_PAGE, pageIndex);
        }
        if (chosen < end) FrameSendMsg(m_slotId, SLOT_MSG_SET_PAGE, chosen);
        const char16_t* const note = hasItem && chosen < end ? BkUtilGetPageInfo(chosen).texts.cipherNote : nullptr;
        CtlTextMlSetCodedText(m_noteId,
                              hasItem ? (note ? note : TextEncodeId(TEXT_EMPTY)) : TextEncodeId(TEXT_BOOK_CIPHER_HINT));
        FrameShow(m_chooseId, hasItem);
        FrameInvalidateLayout(m_frameId);
        FrameSendMsg(m_frameId, BK_PAGE_MSG_SET_SIDE, tocDef.isRight);
        CtlTextSetCodedText(m_headingId, BkUtilGetBookName());
    }

    FrameId m_headingId = 0, m_chooseId = 0, m_noteId = 0, m_slotId = 0, m_linesId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<BK_PAGE_MSG_SHOW, &CTocCipherPage::BkTocCipherShow>()};
};

}  // namespace

u32 BkTocCipherPageProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CTocCipherPage>(hdr, msg, out);
}
