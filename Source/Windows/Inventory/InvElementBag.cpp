#include "Frame/Controls/CtlText.h"
#include "Game/Item/ItemCli.h"
#include "Game/UiMsg.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Controls/UiCtlStat.h"
#include "Windows/Inventory/InvInternal.h"
#include "Windows/Item/GmTipItem.h"

namespace {

bool IsStored(u32 element) {
    if (element >= ITEM_ELEMENTS) return false;
    const ItemElementRow& row = ConstItemGetElement(element);
    return !(row.flags & ITEM_ELEMENT_NOT_STORED) && row.displayIndex != ITEM_ELEMENTS;
}

// ---- How much there is of a material; the create parameter is its element ----

class CElementSlot : public CUiCtl {
public:
    enum EMsg : u32 { MSG_SET_HIGHLIGHT = FRAME_MSG_EX + 1, MSG_SET_ITEM };
    static constexpr u32 NOTIFY_DRAG_END = FRAME_NOTIFY_EX + 3;

private:
    void OnFrameCreate(FrameParam element) override {
        m_element = element.Value();
        m_textId = FrameCreate(m_frameId, CTLTEXT_STYLE_RIGHT | CTLTEXT_STYLE_VCENTER, 0, CtlTextProc);
    }
    void OnFrameDragMove(const FrameMsgDrag& drag) override { GmItemSetDropCursor(m_frameId, drag.accept.Value()); }
    void OnFrameDragEnd(const FrameMsgDrag&) override {
        GmItemSetHandCursor(m_frameId, m_itemId);
        FrameNotify(m_frameId, NOTIFY_DRAG_END);
    }
    void SetHighlight(bool isHighlighted) {
        m_isHighlighted = isHighlighted;
        Refresh();
    }
    void SetItem(u32 itemId) {
        m_itemId = itemId;
        if (itemId)
            GmTipItemSet(m_frameId, itemId);
        else
            FrameSetTip(m_frameId, 0, GmTipItemElementProc, &m_element, sizeof m_element);
        if (!m_press.m_isDragging) GmItemSetHandCursor(m_frameId, itemId);
        Refresh();
    }
    void Refresh() const {
        const u32 quantity = ItemCliValidate(m_itemId) ? ItemCliGetQuantity(m_itemId) : 0;
        const GrColor color = m_isHighlighted ? 0xFFFFFFFF : m_itemId ? UI_COLOR_SELECTED : UI_COLOR_DISABLED;
        CtlTextSetCodedText(m_textId, TextEncodeIdArgs(TEXT_NUMBER, {{TEXT_NUM1, quantity}}));
        CtlTextSetColor(m_textId, &color);
        Redraw();
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        constexpr f32 PICTURE = 23;
        FrameSetRect(m_textId, {0, -1}, {layout.size.width - PICTURE, layout.size.height});
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr GmItemSheet PICTURES{143027, {128, 128}, {16, 16}};
        constexpr GrColor DIM = 0x90A0A0A0;
        const Rect4f rect{draw.size.width - draw.size.height, 0, draw.size.width, draw.size.height};
        if (UiIsLayer(draw, FRAME_IMAGE_LAYER))
            GmItemAddCell(m_frameId, rect, PICTURES, m_element, FRAME_IMAGE_LAYER,
                          m_itemId || m_isHighlighted ? 0xFFFFFFFF : DIM);
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER) && m_isHighlighted)
            UiAddHoverLight(m_frameId, draw.clientRect, FRAME_BACKGROUND_LAYER);
    }
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (!mouse.button && !(mouse.flags & EVENT_MOUSE_DOUBLE_CLICK)) m_press.Down(mouse.point);
    }
    void OnFrameMouseMove(const FrameMsgMouse& mouse) override {
        if (m_press.IsDragDue(mouse.point) && ItemCliValidate(m_itemId)) m_press.BeginDrag(m_frameId, m_itemId);
    }
    void OnFrameMouseUp(const FrameMsgMouse&) override { m_press.Up(); }

    FrameId m_textId = 0;
    u32 m_element = 0;
    u32 m_itemId = 0;
    bool m_isHighlighted = false;
    CGmItemPress m_press;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<MSG_SET_HIGHLIGHT, &CElementSlot::SetHighlight>(),
                                             UiOn<MSG_SET_ITEM, &CElementSlot::SetItem>()};
};

class CElementBag : public CUiCtl {
    static constexpr u32 COLUMNS = 3;
    static constexpr Size2f CELL{60, 16}, PITCH{70, 20};
    static constexpr f32 MARGIN = 4;

    static i32 GetCode(u32 element) { return static_cast<i32>(ConstItemGetElement(element).displayIndex) + 1; }
    FrameId GetCell(u32 element) const { return IsStored(element) ? Child(GetCode(element)) : 0; }
    u32 GetElement(u32 itemId) const {  // that has a cell here
        const u32 element = itemId ? ItemCliGetElement(itemId) : ITEM_ELEMENTS;
        return GetCell(element) ? element : ITEM_ELEMENTS;
    }

    void OnFrameCreate(FrameParam bagSlot) override {
        m_bagSlot = bagSlot.Value();
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_DROP, 0);
        for (u32 element = 0; element < ItemCliGetBagSize(m_bagSlot); ++element) {
            if (!IsStored(element)) continue;
            FrameCreate(m_frameId, 0, GetCode(element), UiCtlProc<CElementSlot>, element);
            ++m_cellCount;
        }
        Refresh();
        if (!FrameTestStyles(m_frameId, INV_BAG_STYLE_NO_TITLE)) FrameSubclass(m_frameId, UiCtlTitledFrameProc);
    }
    void Refresh() const {
        TArray<u32> itemIds;
        ItemCliGetBagInfo(m_bagSlot, &itemIds);
        for (u32 element = 0; element < itemIds.Count(); ++element)
            if (const FrameId id = GetCell(element)) FrameSendMsg(id, CElementSlot::MSG_SET_ITEM, itemIds[element]);
    }
    void OnFrameDragOver(const FrameMsgDrag& drag) override {
        Highlight(GetElement(GmItemDragGetItem(drag, GM_DRAG_ITEM)));
        if (m_dragElement != ITEM_ELEMENTS) GmItemDragAnswer(drag) = GM_ITEM_DROP_MOVE;
    }
    void OnFrameDragHover(bool) override { Highlight(ITEM_ELEMENTS); }
    void OnFrameDrop(const FrameMsgDrag& drag) override { MoveToElement({drag.data.Value(), GmItemDragIsSplit(drag)}); }
    void Highlight(u32 element) {
        if (element == m_dragElement) return;
        if (const FrameId id = GetCell(std::exchange(m_dragElement, element)))
            FrameSendMsg(id, CElementSlot::MSG_SET_HIGHLIGHT, false);
        if (const FrameId id = GetCell(element)) FrameSendMsg(id, CElementSlot::MSG_SET_HIGHLIGHT, true);
    }
    void MoveToElement(const InvDrop& drop) {
        Highlight(ITEM_ELEMENTS);
        if (const u32 element = GetElement(drop.itemId); element != ITEM_ELEMENTS)
            GmItemRequestMove(drop.itemId, m_bagSlot, element, drop.isSplit);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId == CElementSlot::NOTIFY_DRAG_END) FrameNotify(m_frameId, INV_BAG_NOTIFY_DRAG_END);
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override { InvBagAddBorder(m_frameId, draw); }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        for (u32 place = 0, index = 0; index < ITEM_ELEMENTS; ++index) {
            const FrameId id = Child(static_cast<i32>(index) + 1);
            if (!id) continue;
            const f32 column = static_cast<f32>(place % COLUMNS), row = static_cast<f32>(place / COLUMNS);
            FrameSetRect(
                id, {MARGIN + column * PITCH.width, layout.size.height - MARGIN - CELL.height - row * PITCH.height},
                CELL);
            ++place;
        }
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        const u32 rows = (m_cellCount + COLUMNS - 1) / COLUMNS;
        *measure.size = {2 * MARGIN + (COLUMNS - 1) * PITCH.width + CELL.width,
                         static_cast<f32>(rows) * PITCH.height + MARGIN};
    }

    u32 m_bagSlot = 0;
    u32 m_cellCount = 0;
    u32 m_dragElement = ITEM_ELEMENTS;

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<INV_BAG_MSG_TAKE, &CElementBag::MoveToElement>(),
        UiOn<UI_MSG_BAG_CONTENTS_CHANGED, &CElementBag::Refresh>(), UiOn<UI_MSG_ITEM_ADDED, &CElementBag::Refresh>(),
        UiOn<UI_MSG_ITEM_REMOVED, &CElementBag::Refresh>(), UiOn<UI_MSG_ITEM_CHANGED, &CElementBag::Refresh>()};
};

}  // namespace

u32 InvElementBagProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CElementBag>(hdr, msg, out);
}
