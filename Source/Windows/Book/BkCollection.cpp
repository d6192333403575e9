/*
 * Lays out a book as a grid of slots, one for each page from 1 on, whether the book has that page
 * or not. The window rebuilds the slots whenever the book is opened, changed or refreshed, so a
 * slot is given its page once and looks up the rest when it needs it. Dropping an item on the
 * window asks the parent to add its page, while dragging a removable page out of a slot starts a
 * drag that carries the book's item and the page. Nothing here changes the book itself.
 */
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlImg.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiTip.h"
#include "Windows/Book/BkInternal.h"
#include "Windows/Core/GmWorld.h"
#include "Windows/Item/GmItemFrame.h"
#include "Windows/Item/GmTipItem.h"

// A window with a slot for each page, in rows of three. Items are dropped on it and dragged out of it.

namespace {

constexpr u32 COLUMNS = 3;

// Creates the image as child 0, so CHILD_BACKGROUND has to stay the first code in both classes
// that use this. The material is closed once the frame has been created from it.
void CreateBackground(FrameId parentId, u32 fileId, Size2f size, Size2f texSize) {
    const CtlImgImage image{BkArtLoadMaterial(fileId), texSize, {}, size};
    FrameCreate(parentId, UI_STYLE_IN_LAYOUT, 0, CtlImgProc, &image);
    HandleClose(image.material);
}

// ---- A slot ----

constexpr u32 ENTRY_MSG_SET_PAGE = FRAME_MSG_EX;  // value

class CCollectionEntry : public CUiCtl {
    enum EChild : i32 { CHILD_BACKGROUND, CHILD_PICTURE = 3 };
    static constexpr Size2f SIZE{64, 64};

    void OnFrameCreate(FrameParam) override {
        constexpr u32 FILE_SLOT = 332775;
        CreateBackground(m_frameId, FILE_SLOT, SIZE, {1, 1});
        m_pictureId = UiCreatePassive(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_PICTURE, BkPictureProc, {}, 1);
    }
    void Arrange(CUiRoom& room) override {
        room.Rest(CHILD_BACKGROUND);
        room.Place(CHILD_PICTURE, FRAME_MARGIN_CENTER);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = SIZE; }

    // The page must have a definition, as the picture is made from *info.pageDef without a check.
    // A page that is not in the book is drawn as missing and gets no hand cursor.
    void SetPage(u32 pageIndex) {
        m_pageIndex = pageIndex;
        const BkPageInfo info = BkUtilGetPageInfo(pageIndex);
        BkCollectionSetPicture(m_pictureId, info);
        GmItemSetHandCursor(m_frameId, CanTake());
        SetTip(info);
    }
    // Static because it fills both the slot's own picture and the one that follows the mouse.
    static void BkCollectionSetPicture(FrameId pictureId, const BkPageInfo& info) {
        const BkPicture picture = BkPictureOf(*info.pageDef, true, !info.hasPage);
        FrameSendMsg(pictureId, BK_PICTURE_MSG_SET, &picture);
        BkPictureSetMissing(pictureId, !info.hasPage);
    }
    // A page in the book shows its title, a missing one the text of the item it comes from. If
    // neither gives a text, the tip is made from the item itself.
    void SetTip(const BkPageInfo& info) const {
        const char16_t* text = nullptr;
        if (info.hasPage)
            text = info.texts.title;
        else if (info.pageItem)
            ItemCliGetInfoText(info.pageItem, 0, 1, GM_ITEM_INFO_ALL, &text, nullptr);
        if (text)
            UiTipSetText(m_frameId, text);
        else
            GmTipItemSet(m_frameId, info.pageItem);
    }

    // Asked again at each step of a press, as the page may have left the book since the button
    // went down. The flag test binds tighter than the &&, so both conditions must hold.
    bool CanTake() const {
        const BkPageInfo info = BkUtilGetPageInfo(m_pageIndex);
        return info.hasPage && info.pageDef->flags & BOOK_PAGE_REMOVABLE;
    }
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (!mouse.button && CanTake()) m_press.Down(mouse.point);
    }
    void OnFrameMouseMove(const FrameMsgMouse& mouse) override {
        // A press becomes a drag only when m_press says so, and only if the page can still be
        // taken.
        if (!m_press.IsDragDue(mouse.point) || !CanTake()) return;
        m_press.m_isDragging = true;
        // The hot spot is the middle of the picture, (32, 32) of 64 by 64.
        const FrameId pictureId = FrameCreateDragFrame(0, BkPictureProc, {}, SIZE, {SIZE.width / 2, SIZE.height / 2});
        BkCollectionSetPicture(pictureId, BkUtilGetPageInfo(m_pageIndex));
        // The drag counts pages from 0 and the slots from 1, so slot 1 sends 0. Refill sets the
        // page right after creating the slot, before it can be pressed.
        const GmItemBookPage page{BkContextGet().itemId, m_pageIndex - 1};
        FrameDragDropBegin(m_frameId, 0, FRAME_DROP_ON_RELEASE, GM_DRAG_BOOK_PAGE, &page, sizeof page);
    }
    void OnFrameMouseUp(const FrameMsgMouse& mouse) override {
        if (!mouse.button) m_press.Up();
    }
    void OnFrameDragMove(const FrameMsgDrag& drag) override {
        if (drag.dragType == GM_DRAG_BOOK_PAGE) GmItemSetDropCursor(m_frameId, drag.accept.Value());
    }
    // Undoes what the start of the drag set up: the press, the picture at the mouse and the
    // cursor. The page may be gone by now, so the cursor depends on CanTake again.
    void OnFrameDragEnd(const FrameMsgDrag&) override {
        m_press.Up();
        FrameDestroyDragFrame();
        GmItemSetHandCursor(m_frameId, CanTake());
    }

    u32 m_pageIndex = 0;
    CGmItemPress m_press;
    FrameId m_pictureId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<ENTRY_MSG_SET_PAGE, &CCollectionEntry::SetPage>()};
};

// ---- The slots ----

Size2f MeasureEntry(std::span<const FrameId> items) {
    return items.empty() ? Size2f{} : FrameGetIdealSize(items.front());
}
void BkCollectionArrange(std::span<const FrameId> items, const FrameMsgLayout& layout) {
    const Size2f size = MeasureEntry(items);
    // Heights count from the bottom, so rows are subtracted from the top edge. Slot 4 is in column
    // 1 of row 1 and lands at x 64, 128 below the top.
    for (u32 index = 0; index < items.size(); ++index)
        FrameMove(items[index], {static_cast<f32>(index % COLUMNS) * size.width,
                                 layout.size.height - static_cast<f32>(index / COLUMNS + 1) * size.height});
}
void BkCollectionMeasure(std::span<const FrameId> items, const FrameMsgMeasure& measure) {
    // Rounds up to whole rows: 7 slots need (7 + 2) / 3 = 3 rows, which makes 192 by 192. An empty
    // list has no rows and no size.
    const Size2f size = MeasureEntry(items);
    *measure.size = {COLUMNS * size.width, static_cast<f32>((items.size() + COLUMNS - 1) / COLUMNS) * size.height};
}

// ---- The window ----

class CCollection : public CUiCtl {
    enum EChild : i32 { CHILD_BACKGROUND, CHILD_SLOTS };

    void OnFrameCreate(FrameParam) override {
        constexpr u32 FILE_CLOTH = 332773;
        BkArtInit(BOOK_TYPE_COLLECTION);
        m_listId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_SLOTS, CtlFrameListProc);
        CtlFrameListSetArrangeFunc(m_listId, BkCollectionArrange);
        CtlFrameListSetMeasureFunc(m_listId, BkCollectionMeasure);
        CreateBackground(m_frameId, FILE_CLOTH, {256, 512}, {1, 0.5f});
        FrameSubclass(m_frameId, UiCtlDlgProc, UI_DLG_CLOSE | UI_DLG_TITLE);
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_DROP, 0);
    }
    void OnOpened() const {
        FrameSetTitle(m_frameId, BkUtilGetBookName());
        Refill();
    }
    // The old slots are thrown away first, so this can be called any number of times. Page 0 gets
    // no slot: a page count of 8 gives slots 1 to 7.
    void Refill() const {
        CtlFrameListClear(m_listId);
        for (u32 pageIndex = 1; pageIndex < BkContextGet().bookDef.pageCount; ++pageIndex)
            FrameSendMsg(CtlFrameListAddItem(m_listId, 0, pageIndex, UiCtlProc<CCollectionEntry>), ENTRY_MSG_SET_PAGE,
                         pageIndex);
    }
    void OnFrameClose(u32& refuse) override {
        refuse = true;  // the book's window closes, and takes this one with it
        FrameNotify(m_frameId, BK_NOTIFY_CLOSE);
    }
    void Arrange(CUiRoom& room) override {
        room.Rest(CHILD_BACKGROUND);
        room.Place(CHILD_SLOTS, FRAME_MARGIN_CENTER);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = {256, 256}; }

    // Gives BK_NO_PAGE both for a drag without an item and for an item that is no page of this
    // book.
    static i32 FindPage(const FrameMsgDrag& drag) {
        const u32 itemId = GmItemDragGetItem(drag, GM_DRAG_ITEM);
        return itemId ? BkUtilFindPageByItem(itemId) : BK_NO_PAGE;
    }
    void OnFrameDragOver(const FrameMsgDrag& drag) override {
        const i32 page = FindPage(drag);
        // A page that the book already has is refused. The cast comes after the test for
        // BK_NO_PAGE, so that value is not looked up as a page.
        const bool isTaken = page != BK_NO_PAGE && !BkContextGet().HasPage(static_cast<u32>(page));
        GmItemDragAnswer(drag) = isTaken ? GM_ITEM_DROP_MOVE : GM_ITEM_DROP_NONE;
    }
    void OnFrameDrop(const FrameMsgDrag& drag) override {
        // Only asks for the page; the slots change when the parent sends BK_MSG_CHANGED or
        // BK_MSG_REFRESH.
        if (const i32 page = FindPage(drag); page != BK_NO_PAGE) FrameNotify(m_frameId, BK_NOTIFY_ADD_PAGE, page);
    }

    FrameId m_listId = 0;

public:
    static constexpr u32 STYLES = FRAME_STYLE_POPUP;
    static constexpr UiHandler HANDLERS[] = {UiOn<BK_MSG_OPENED, &CCollection::OnOpened>(),
                                             UiOn<BK_MSG_CHANGED, &CCollection::Refill>(),
                                             UiOn<BK_MSG_REFRESH, &CCollection::Refill>()};
};

}  // namespace

u32 BkCollectionProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CCollection>(hdr, msg, out);
}
