#include <algorithm>

#include "Base/Str.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlView.h"
#include "Pregame/Store/StoreInternal.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlEdit.h"

// The lines of the cart as the player edits them: at the checkout, and in what drops from the navigation bar.

namespace IUi::Store {
namespace {

enum ERowMsg : u32 {
    ROW_MSG_GET_ENTRY = FRAME_MSG_EX,  // out u32, left alone once the row is leaving
    ROW_MSG_SET_QUANTITY,              // value
    ROW_MSG_LEAVE,
};

u32 StoreQuantityFilterProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_CHAR) {
        const u32 key = static_cast<const FrameMsgKey*>(msg)->key;
        if (key == u'<' || key == u'>') return 0;
    }
    return FrameDefProc(hdr, msg, out);
}

class CStoreCartRow : public CStoreCtl {
    enum EChild : i32 { CHILD_REMOVE, CHILD_QUANTITY, CHILD_NAME, CHILD_PRICE, CHILD_RULE };
    static constexpr u32 QUANTITY_CHARS = 4;  // with the terminator
    static constexpr u32 TAG_QUANTITY = 1;

    void OnFrameCreate(FrameParam entryId) override {
        constexpr u32 TEXT_REMOVE = 40824, TEXT_QUANTITY = 34888;
        AddButton(CHILD_REMOVE, TEXT_REMOVE, CTL_BTN_STYLE_ASPECT_3);
        const UiCtlEditLabelCreate edit{CTL_EDIT_STYLE_NUMERIC, TextEncodeId(TEXT_QUANTITY)};
        const FrameId editId = FrameCreate(m_frameId, FLOWING, CHILD_QUANTITY, UiCtlEditLabelProc, &edit);
        CtlEditSetMaxChars(editId, QUANTITY_CHARS);
        FrameSubclass(editId, StoreQuantityFilterProc);
        AddText(CHILD_NAME, 0, 0, {.style = TEXT_STYLE_BODY_EMPHASIS});
        FrameCreate(m_frameId, FLOWING, CHILD_PRICE, StorePriceProc);
        AddRule(CHILD_RULE);
        SetEntry(entryId.Value());
        ShowQuantity(StoreGetCart().GetQuantity(m_entry));
        Subscribe({STORE_MSG_ADD_TO_CART, STORE_MSG_REMOVE_FROM_CART, STORE_MSG_CART_ENTRY_REPLACED});
    }

    void OnStoreMsg(u32 msgId, FrameParam param, void* out) override {
        if (m_isLeaving) return;
        switch (msgId) {
            case ROW_MSG_GET_ENTRY:
                *static_cast<u32*>(out) = m_entry;
                return;
            case ROW_MSG_SET_QUANTITY:
                return ShowQuantity(param.Value());
            case ROW_MSG_LEAVE:
                m_isLeaving = true;
                FrameEnable(Child(CHILD_REMOVE), false);
                FrameEnable(Child(CHILD_QUANTITY), false);
                return FrameFade(m_frameId, 1, 0, FADE_SECONDS, FRAME_FADE_DESTROY);
            case STORE_MSG_ADD_TO_CART:
            case STORE_MSG_REMOVE_FROM_CART:
                return ShowPrice();
            case STORE_MSG_CART_ENTRY_REPLACED:
                if (const auto& replaced = *param.As<const StoreMsgReplaced>(); replaced.oldEntryId == m_entry)
                    SetEntry(replaced.newEntryId);
                return;
        }
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (m_isLeaving) return;
        if (notify.childCode == CHILD_QUANTITY && notify.notifyId == CTL_EDIT_NOTIFY_CHANGED) {
            StoreGetCart().SetQuantity(m_entry, GetTyped());
        } else if (notify.childCode == CHILD_REMOVE && notify.notifyId == CTL_BTN_NOTIFY_CLICK) {
            StoreGetCart().Remove(m_entry);
            PlayClick();
        }
    }

    void OnFrameTextReady(const FrameMsgTextReady& ready) override {
        if (ready.tag == TAG_QUANTITY) CtlEditSetText(Child(CHILD_QUANTITY), ready.text);
    }

    void Arrange(CMargins& margins) override {
        constexpr f32 FIELD_WIDTH = 40;
        const f32 h = HalfLine();
        const Size2f editSize{h + UiCtlEditLabelMeasure(Child(CHILD_QUANTITY)).width + FIELD_WIDTH, 0};
        const bool isOneLine = FrameTestStyles(m_frameId, STORE_CART_LIST_STYLE_CHECKOUT);
        margins.Inset(h, BOTTOM | LEFT | RIGHT);
        margins.Place(CHILD_RULE, ROW | BOTTOM | ACROSS);

        CMargins line = margins;
        f32 height = 0;
        const auto place = [&](i32 child, u32 flags, Size2f fixed = {}) {
            height = std::max(height, line.Place(child, flags, fixed).height);
            line.Inset(h, RIGHT);
        };
        if (isOneLine) {
            place(CHILD_PRICE, COLUMN | RIGHT | CENTER);
            place(CHILD_REMOVE, COLUMN | RIGHT | CENTER);
            place(CHILD_QUANTITY, COLUMN | RIGHT | CENTER, editSize);
            place(CHILD_NAME, ACROSS | CENTER);
        } else {
            place(CHILD_PRICE, COLUMN | RIGHT | TOP);
            place(CHILD_NAME, ACROSS | TOP);
            margins.Inset(height + h, TOP);
            line = margins;
            height = 0;
            place(CHILD_QUANTITY, COLUMN | RIGHT | CENTER, editSize);
            place(CHILD_REMOVE, RIGHT | CENTER);
        }
        margins.Inset(height, TOP);
    }

    void SetEntry(u32 entryId) {
        m_entry = entryId;
        CtlTextSetCodedText(Child(CHILD_NAME), TextEncodeId(ConstStoreGetEntry(entryId).nameText));
        ShowPrice();
    }

    void ShowPrice() const {
        const StorePriceInfo price = StoreGetCart().GetLinePrice(m_entry);
        SendToChild(CHILD_PRICE, STORE_PRICE_MSG_SET, &price);
    }

    u32 GetTyped() const {
        char16_t text[QUANTITY_CHARS];
        CtlEditGetText(Child(CHILD_QUANTITY), QUANTITY_CHARS, text);
        return StrToUnsigned(text, nullptr, 10);
    }

    void ShowQuantity(u32 quantity) const {
        constexpr GrColor COLOR_NONE = 0xFFFF0000;
        if (GetTyped() != quantity)  // a field that was emptied stays so, for the next digit
            FrameDecodeText(m_frameId, TextEncodeIdArgs(TEXT_NUMBER, {{TEXT_NUM1, quantity}}), TAG_QUANTITY);
        CtlTextSetColor(Child(CHILD_NAME), quantity ? &UI_COLOR_TEXT : &COLOR_NONE);
    }

    u32 m_entry = STORE_ENTRIES;
    bool m_isLeaving = false;
};

class CStoreCartList : public CStoreCtl {
    enum EChild : i32 { CHILD_VIEW, CHILD_CHECKOUT, CHILD_CLOSE };

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_CLOSE = 40;
        AddView(CHILD_VIEW, CtlFrameListProc, IsPopup() ? CTL_VIEW_STYLE_SCROLL_ALWAYS : 0);
        for (const ShopCartEntry& line : StoreGetCart().GetLines())
            AddRow(line.entry->id);
        if (IsPopup()) {
            AddButton(CHILD_CHECKOUT, TEXT_CHECKOUT, CTL_BTN_STYLE_ASPECT_4_5);
            AddButton(CHILD_CLOSE, TEXT_CLOSE, CTL_BTN_STYLE_ASPECT_4_5);
            UpdateButton();
        }
        Subscribe({STORE_MSG_ADD_TO_CART, STORE_MSG_REMOVE_FROM_CART, STORE_MSG_CART_QUANTITY});
        FrameSubclass(m_frameId, StorePanelProc, IsPopup() ? STORE_PANEL_POPUP : 0);
    }

    void OnStoreMsg(u32 msgId, FrameParam param, void*) override {
        switch (msgId) {
            case STORE_MSG_ADD_TO_CART:
                AddRow(param.Value());
                if (IsPopup()) TellChange();
                break;
            case STORE_MSG_REMOVE_FROM_CART:
                SendToRow(param.Value(), ROW_MSG_LEAVE);
                TellChange();
                break;
            case STORE_MSG_CART_QUANTITY: {
                const auto& changed = *param.As<const StoreMsgQuantity>();
                SendToRow(changed.entryId, ROW_MSG_SET_QUANTITY, changed.quantity);
                break;
            }
        }
        UpdateButton();
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_VIEW || notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        PlayClick();
        FrameNotify(m_frameId, notify.childCode == CHILD_CHECKOUT ? STORE_CART_LIST_NOTIFY_CHECKOUT
                                                                  : STORE_CART_LIST_NOTIFY_CLOSE);
    }

    void Arrange(CMargins& margins) override {
        constexpr f32 GAP = 10;
        margins.Inset(GAP, IsPopup() ? FRAME_MARGIN_EDGE_FLAGS : LEFT | BOTTOM);
        if (IsPopup()) {
            CMargins buttons = margins;
            const f32 height = buttons.Place(CHILD_CHECKOUT, COLUMN | BOTTOM | RIGHT).height;
            buttons.Inset(GAP, RIGHT);
            buttons.Place(CHILD_CLOSE, BOTTOM | RIGHT);
            margins.Inset(height + GAP, BOTTOM);
            margins.rect.top = std::max(margins.rect.top, margins.rect.bottom + 1);
        }
        margins.Place(CHILD_VIEW, FILL);
    }

    bool IsPopup() const { return !FrameTestStyles(m_frameId, STORE_CART_LIST_STYLE_CHECKOUT); }
    void TellChange() const { FrameNotify(m_frameId, STORE_CART_LIST_NOTIFY_CHANGED, !StoreGetCart().IsEmpty()); }
    void UpdateButton() const {
        if (IsPopup()) FrameEnable(Child(CHILD_CHECKOUT), StoreGetCart().IsComplete());
    }

    void AddRow(u32 entryId) {
        const FrameId id =
            CtlFrameListAddItem(Child(CHILD_VIEW), FrameTestStyles(m_frameId, STORE_CART_LIST_STYLE_CHECKOUT),
                                m_count++, UiCtlProc<CStoreCartRow>, entryId);
        FrameFade(id, 0, 1, FADE_SECONDS, FRAME_FADE_FROM_SOURCE);
    }

    void SendToRow(u32 entryId, u32 msgId, FrameParam param = {}) const {
        for (u32 code = 0; code < m_count; ++code) {
            const FrameId rowId = CtlFrameListGetItemFrameId(Child(CHILD_VIEW), code);
            u32 shown = STORE_ENTRIES;
            if (rowId) FrameSendMsg(rowId, ROW_MSG_GET_ENTRY, {}, &shown);
            if (shown == entryId) FrameSendMsg(rowId, msgId, param);
        }
    }

    u32 m_count = 0;  // of the rows that there ever were: the code of the next
};

}  // namespace

u32 StoreCartListProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CStoreCartList>(hdr, msg, out);
}

}  // namespace IUi::Store
