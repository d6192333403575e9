/*
 * Shows the cart as a list of editable rows and keeps it in step with the cart. A row writes the
 * player's change into the cart; the cart broadcasts it, and the list passes removals and
 * quantities on to the row that shows the entry. Thus changes made elsewhere take the same path as
 * those typed here. One style bit chooses between the wide rows of the checkout and the popup with
 * its two buttons.
 */
#include <algorithm>

#include "Base/Str.h"
#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlView.h"
#include "Pregame/Store/StoreInternal.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlEdit.h"

// The lines of the cart as the player edits them: at the checkout, and in what drops from the navigation bar.

namespace IUi::Store {
namespace {

enum ERowMsg : u32 {
    ROW_MSG_GET_ENTRY = FRAME_MSG_EX,  // out u32; STORE_ENTRIES once the row is leaving
    ROW_MSG_SET_QUANTITY,              // value
    ROW_MSG_LEAVE,
};

// Swallows the two angle brackets before the edit field gets them; everything else goes on to the
// field.
u32 StoreQuantityFilterProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_CHAR) {
        const u32 key = static_cast<const FrameMsgKey*>(msg)->key;
        if (key == u'<' || key == u'>') return 0;
    }
    return FrameDefProc(hdr, msg, out);
}

// One line of the cart. While it lives, m_entry names its entry; from Leave on it is
// STORE_ENTRIES, and the row no longer touches the cart, refreshes its price or answers to an
// entry's id. It keeps no quantity of its own: the field has what was typed, the cart what holds.
class CStoreCartRow : public CUiCtl {
    enum EChild : i32 { CHILD_REMOVE, CHILD_QUANTITY, CHILD_NAME, CHILD_PRICE, CHILD_RULE };
    static constexpr u32 QUANTITY_CHARS = 4;  // with the terminator
    static constexpr u32 TAG_QUANTITY = 1;

    void OnFrameCreate(FrameParam entryId) override {
        constexpr u32 TEXT_REMOVE = 40824, TEXT_QUANTITY = 34888;
        AddButton(CHILD_REMOVE, TEXT_REMOVE, CTL_BTN_STYLE_ASPECT_3);
        const UiCtlEditLabelCreate edit{CTL_EDIT_STYLE_NUMERIC, TextEncodeId(TEXT_QUANTITY)};
        const FrameId editId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_QUANTITY, UiCtlEditLabelProc, &edit);
        CtlEditSetMaxChars(editId, QUANTITY_CHARS);
        FrameSubclass(editId, StoreQuantityFilterProc);
        AddText(CHILD_NAME, TEXT_EMPTY, {.textStyle = TEXT_STYLE_BODY_EMPHASIS});
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_PRICE, StorePriceProc);
        AddRule(m_frameId, CHILD_RULE);
        // SetEntry and ShowQuantity write into the children, so these must have been created
        // first.
        SetEntry(entryId.Value());
        ShowQuantity(StoreGetCart().GetQuantity(m_entry));
    }

    u32 GetEntry() const { return m_entry; }
    void Leave() {
        // The entry is given up before the fade, as the frame lives on until the fade ends. If the
        // same product is added again meanwhile, it gets a new row and this one isn't mistaken for
        // it.
        m_entry = STORE_ENTRIES;
        Enable(CHILD_REMOVE, false);
        Enable(CHILD_QUANTITY, false);
        FrameFade(m_frameId, 1, 0, FADE_SECONDS, FRAME_FADE_DESTROY);
    }
    void Replace(const StoreMsgReplaced& replaced) {
        if (replaced.oldEntryId == m_entry) SetEntry(replaced.newEntryId);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (m_entry == STORE_ENTRIES) return;
        if (notify.childCode == CHILD_QUANTITY && notify.notifyId == CTL_EDIT_NOTIFY_CHANGED) {
            // The cart may lower the number, and its broadcast comes back through the list to
            // ShowQuantity. If 50 is typed and 20 is the limit, the field is set to 20; typed and
            // held numbers then agree, and the exchange ends.
            StoreGetCart().SetQuantity(m_entry, GetTyped());
        } else if (notify.childCode == CHILD_REMOVE && notify.notifyId == CTL_BTN_NOTIFY_CLICK) {
            // During this call the list sends ROW_MSG_LEAVE, so m_entry is already STORE_ENTRIES
            // when it returns.
            StoreGetCart().Remove(m_entry);
            PlayClick();
        }
    }

    void OnFrameTextReady(const FrameMsgTextReady& ready) override {
        // The text that ShowQuantity had decoded arrives here; the tag tells what it is for.
        if (ready.tag == TAG_QUANTITY) CtlEditSetText(Child(CHILD_QUANTITY), ready.text);
    }

    void Arrange(CUiRoom& room) override {
        constexpr f32 FIELD_WIDTH = 40;
        const f32 h = FrameGetTextHeight(m_frameId) / 2;
        const UiSize editSize{.width = h + UiCtlEditLabelMeasure(Child(CHILD_QUANTITY)).width + FIELD_WIDTH};
        room.Inset(h, FRAME_MARGIN_BOTTOM | UI_EDGES_H);
        room.Bottom(CHILD_RULE);
        // At the checkout everything stands in one row, placed from the right, and the name gets
        // the width that is left.
        if (FrameTestStyles(m_frameId, STORE_CART_LIST_STYLE_CHECKOUT)) {
            room.Right(CHILD_PRICE);
            room.Inset(h, FRAME_MARGIN_RIGHT);
            room.Right(CHILD_REMOVE);
            room.Inset(h, FRAME_MARGIN_RIGHT);
            room.Right(CHILD_QUANTITY, editSize);
            room.Inset(h, FRAME_MARGIN_RIGHT);
            room.RestOfRow(CHILD_NAME);
        } else {
            // In the popup the name and the price share an upper line. They are placed in a copy,
            // so that the room itself keeps its full width for the quantity and the button below.
            CUiRoom line = room;
            const f32 priceHeight = line.TopRight(CHILD_PRICE).Height();
            line.Inset(h, FRAME_MARGIN_RIGHT);
            // The upper line is as high as the taller of the two, since a long name may wrap.
            room.Gap(std::max(priceHeight, line.Top(CHILD_NAME).Height()) + h);
            room.Right(CHILD_QUANTITY, editSize);
            room.Inset(h, FRAME_MARGIN_RIGHT);
            room.Right(CHILD_REMOVE);
        }
    }

    void SetEntry(u32 entryId) {
        m_entry = entryId;
        CtlTextSetCodedText(Child(CHILD_NAME), TextEncodeId(ConstStoreGetEntry(entryId).nameText));
        ShowPrice();
    }

    // The price depends on the other lines too: a second campaign can be halved or lose that when
    // another one comes or goes. That is why HANDLERS calls this for additions and removals of any
    // entry.
    void ShowPrice() const {
        if (m_entry == STORE_ENTRIES) return;
        const StorePriceInfo price = StoreGetCart().GetLinePrice(m_entry);
        Send(CHILD_PRICE, STORE_PRICE_MSG_SET, &price);
    }

    u32 GetTyped() const {
        char16_t text[QUANTITY_CHARS];
        CtlEditGetText(Child(CHILD_QUANTITY), QUANTITY_CHARS, text);
        return StrToUnsigned(text, nullptr, 10);
    }

    void ShowQuantity(u32 quantity) const {
        constexpr GrColor COLOR_NONE = 0xFFFF0000;
        // An emptied field counts as 0, which is also what the cart then holds, so no "0" is
        // written into it.
        if (GetTyped() != quantity)  // a field that was emptied stays so, for the next digit
            FrameDecodeText(m_frameId, TextEncodeIdArgs(TEXT_NUMBER, {{TEXT_NUM1, quantity}}), TAG_QUANTITY);
        // The colour marks a line with quantity 0, which keeps the cart from being complete.
        CtlTextSetColor(Child(CHILD_NAME), quantity ? &UI_COLOR_TEXT : &COLOR_NONE);
    }

    u32 m_entry = STORE_ENTRIES;

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<ROW_MSG_GET_ENTRY, &CStoreCartRow::GetEntry>(),
        UiOn<ROW_MSG_SET_QUANTITY, &CStoreCartRow::ShowQuantity>(),
        UiOn<ROW_MSG_LEAVE, &CStoreCartRow::Leave>(),
        UiOn<STORE_MSG_ADD_TO_CART, &CStoreCartRow::ShowPrice>(),
        UiOn<STORE_MSG_REMOVE_FROM_CART, &CStoreCartRow::ShowPrice>(),
        UiOn<STORE_MSG_CART_ENTRY_REPLACED, &CStoreCartRow::Replace>(),
    };
};

// Owns the rows and, as a popup, the buttons for checkout and closing. Rows are made from the cart
// at creation and from STORE_MSG_ADD_TO_CART later; the parent hears of changes and clicks through
// notifications.
class CStoreCartList : public CUiCtl {
    enum EChild : i32 { CHILD_VIEW, CHILD_CHECKOUT, CHILD_CLOSE };

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_CLOSE = 40;
        const CtlViewChildCreate list{UI_STYLE_IN_LAYOUT, CtlFrameListProc, {}};
        FrameCreate(m_frameId, CTL_VIEW_STYLE_SCROLL_ON_RIGHT | (IsPopup() ? CTL_VIEW_STYLE_SCROLL_ALWAYS : 0),
                    CHILD_VIEW, UiCtlViewProc, &list);
        for (const ShopCartEntry& line : StoreGetCart().GetLines())
            AddRow(line.entry->id);
        if (IsPopup()) {
            AddButton(CHILD_CHECKOUT, TEXT_CHECKOUT, CTL_BTN_STYLE_ASPECT_4_5);
            AddButton(CHILD_CLOSE, TEXT_CLOSE, CTL_BTN_STYLE_ASPECT_4_5);
            UpdateButton();
        }
        FrameSubclass(m_frameId, StorePanelProc, IsPopup() ? STORE_PANEL_POPUP : 0);
    }

    void OnAdded(u32 entryId) {
        AddRow(entryId);
        if (IsPopup()) TellChange();
        UpdateButton();
    }
    // When the cart is cleared, the messages for its lines come while it still holds them. The
    // last one carries NO_LINE, which fits no row, but TellChange then reports the cart as empty.
    void OnRemoved(u32 entryId) {
        SendToRow(entryId, ROW_MSG_LEAVE);
        TellChange();
        UpdateButton();
    }
    void OnQuantity(const StoreMsgQuantity& changed) {
        SendToRow(changed.entryId, ROW_MSG_SET_QUANTITY, changed.quantity);
        UpdateButton();
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // Notifications from the view are not clicks on a button, so they stop here.
        if (notify.childCode == CHILD_VIEW || notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        PlayClick();
        FrameNotify(m_frameId, notify.childCode == CHILD_CHECKOUT ? STORE_CART_LIST_NOTIFY_CHECKOUT
                                                                  : STORE_CART_LIST_NOTIFY_CLOSE);
    }

    void Arrange(CUiRoom& room) override {
        constexpr f32 GAP = 10;
        room.Inset(GAP, IsPopup() ? FRAME_MARGIN_EDGE_FLAGS : FRAME_MARGIN_LEFT | FRAME_MARGIN_BOTTOM);
        if (IsPopup()) {
            // The buttons are placed in a copy; the room then gives up their height and a gap, so
            // the view ends above them.
            CUiRoom buttons = room;
            const f32 height = buttons.BottomRight(CHILD_CHECKOUT).Height();
            buttons.Inset(GAP, FRAME_MARGIN_RIGHT);
            buttons.BottomRight(CHILD_CLOSE);
            room.Inset(height + GAP, FRAME_MARGIN_BOTTOM);
        }
        room.Top(CHILD_VIEW, {.height = std::max(room.GetRect().Height(), 1.0f)});  // it opens from nothing
    }

    bool IsPopup() const { return !FrameTestStyles(m_frameId, STORE_CART_LIST_STYLE_CHECKOUT); }
    void TellChange() const { FrameNotify(m_frameId, STORE_CART_LIST_NOTIFY_CHANGED, !StoreGetCart().IsEmpty()); }
    void UpdateButton() const {
        // The button exists only in the popup, hence the test.
        if (IsPopup()) Enable(CHILD_CHECKOUT, StoreGetCart().IsComplete());
    }

    void AddRow(u32 entryId) {
        // The row gets the list's checkout bit as its own style, and its Arrange goes by that.
        // Codes are never used again, because a removed row keeps its frame while it fades.
        const FrameId id =
            CtlFrameListAddItem(Child(CHILD_VIEW), FrameTestStyles(m_frameId, STORE_CART_LIST_STYLE_CHECKOUT),
                                m_count++, UiCtlProc<CStoreCartRow>, entryId);
        FrameFade(id, 0, 1, FADE_SECONDS, FRAME_FADE_FROM_SOURCE);
    }

    void SendToRow(u32 entryId, u32 msgId, FrameParam param = {}) const {
        // Asks each code ever given out. After rows 0 to 2, the removal of row 1 and an addition,
        // the codes are 0 to 3; code 1 is skipped once its frame is gone, and until then it
        // answers STORE_ENTRIES.
        for (u32 code = 0; code < m_count; ++code) {
            const FrameId rowId = CtlFrameListGetItemFrameId(Child(CHILD_VIEW), code);
            u32 shown = STORE_ENTRIES;
            if (rowId) FrameSendMsg(rowId, ROW_MSG_GET_ENTRY, {}, &shown);
            if (shown == entryId) FrameSendMsg(rowId, msgId, param);
        }
    }

    u32 m_count = 0;  // of the rows that there ever were: the code of the next

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<STORE_MSG_ADD_TO_CART, &CStoreCartList::OnAdded>(),
                                             UiOn<STORE_MSG_REMOVE_FROM_CART, &CStoreCartList::OnRemoved>(),
                                             UiOn<STORE_MSG_CART_QUANTITY, &CStoreCartList::OnQuantity>()};
};

}  // namespace

// Gives other files a way to create the list, whose class is local to this one.
u32 StoreCartListProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CStoreCartList>(hdr, msg, out);
}

}  // namespace IUi::Store
