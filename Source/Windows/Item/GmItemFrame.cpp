/*
 * Helpers for frames that show and drag items: cells cut from a picture, the state of a press,
 * cursors and questions. A frame feeds its mouse messages to CGmItemPress, begins the drag when
 * IsDragDue says so, and learns from Up whether it was a click. The item id put into the drag is
 * what GmItemDragGetItem gives to the target, whose answer then picks the source's cursor.
 */
#include "Windows/Item/GmItemFrame.h"

#include <utility>

#include "Game/Item/ItemCli.h"
#include "Graphics/GrModel.h"
#include "Text/ConstFile.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Windows/Item/GmCtlItemImage.h"

constexpr u32 FILE_CURSOR_HAND = 134684, FILE_CURSOR_DROP = 9075, FILE_CURSOR_NO_DROP = 8957, FILE_REFUSED = 89820;

// Cells count row by row: in a picture of 256 by 128 with cells of 64, there are 4 columns and
// cell 6 starts at {128, 64}. The width of a cell must be neither 0 nor more than the picture's,
// or the remainder divides by zero.
void GmItemAddCell(FrameId frameId, const Rect4f& rect, const GmItemSheet& sheet, u32 cell, u32 layer, GrColor color) {
    const u32 columns = sheet.dims.x / sheet.cell.x;
    HGrModel model;
    FrameAddArt(frameId, rect, ConstFileName(sheet.fileId), sheet.dims,
                {cell % columns * sheet.cell.x, cell / columns * sheet.cell.y}, sheet.cell, GR_TEXOP_BLEND,
                GM_ITEM_TINTED, layer, &model);
    GrModelSetColor(model, color);
    HandleClose(model);
}

// The type is compared first, since the data of other drags isn't an item id.
u32 GmItemDragGetItem(const FrameMsgDrag& drag, u32 dragType) {
    return drag.dragType == dragType && ItemCliValidate(drag.data.Value()) ? drag.data.Value() : 0;
}

bool CGmItemPress::IsDragDue(Coord2f point) const {
    constexpr f32 DISTANCE = 3;
    const Coord2f way = point - m_point;
    // Compares squares, which saves the root: a way of {2, 2} gives 8 and is still a click, {3, 0}
    // gives 9 and is a drag.
    return m_isPressed && !m_isDragging && way.x * way.x + way.y * way.y >= DISTANCE * DISTANCE;
}

void CGmItemPress::BeginDrag(FrameId frameId, u32 dragType, u32 itemId, u32 count) {
    // From here on IsDragDue answers false, so a further move doesn't begin a second drag, and Up
    // won't report a click.
    m_isDragging = true;
    const GmCtlItemImageCreate create{.flags = GM_CTL_ITEM_NO_BACKGROUND_2 | GM_CTL_ITEM_DRAGGED | GM_CTL_ITEM_COUNT,
                                      .id = itemId};
    const FrameId imageId = FrameCreateDragFrame(0, GmCtlItemImageProc, &create, GM_ITEM_SLOT_SIZE,
                                                 {GM_ITEM_SLOT_SIZE.width / 2, GM_ITEM_SLOT_SIZE.height / 2});
    FrameSetMouseFlags(imageId, 0, FRAME_ALL_FLAGS);
    FrameSendMsg(imageId, GM_CTL_ITEM_MSG_SET_STACK_COUNT, count);
    FrameDragDropBegin(frameId, 0, FRAME_DROP_ON_RELEASE, dragType, itemId);
}

void CGmItemPress::BeginDrag(FrameId frameId, u32 itemId) {
    // The result is used unchecked, so the id must belong to an item that the client knows.
    const bool isBag = ItemCliGetData(itemId)->type == ITEM_TYPE_BAG;
    BeginDrag(frameId, isBag ? GM_DRAG_BAG : GM_DRAG_ITEM, itemId, GM_CTL_ITEM_OWN_COUNT);
}

bool CGmItemPress::Up() {
    // Resets the press in any case, so an Up without a Down answers false.
    const CGmItemPress was = std::exchange(*this, {});
    return was.m_isPressed && !was.m_isDragging;
}

FrameId GmItemAsk(FrameId parentId, i32 childCode, u32 styles, const char16_t* codedText, u32 itemId) {
    // A question still open under this code vanishes unanswered.
    if (const FrameId oldId = FrameGetChild(parentId, childCode)) FrameDestroy(oldId);
    const FrameId id = FrameCreate(parentId, styles, childCode, UiCtlDlgMsgProc, codedText);
    FrameSubclass(id, UiCtlDlgProc);
    // All four captions are set, whichever buttons `styles` asks for.
    DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_6, TextEncodeId(TEXT_YES));
    DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_4, TextEncodeId(TEXT_NO));
    DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_5, TextEncodeId(TEXT_OK));
    DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_2, TextEncodeId(TEXT_CANCEL));
    FrameSetUserData(id, itemId);
    return id;
}

const char16_t* GmItemTextAbout(u32 stringId, u32 itemId, u32 count) {
    // The name is coded text itself and is nested into the sentence as its argument.
    const char16_t* const name = ItemCliGetName({itemId, GM_ITEM_INFO_ALL | ITEM_NAME_COUNTED, count});
    return TextEncodeIdArgs(stringId, {{TEXT_CODED1, name}});
}

void GmItemSetHandCursor(FrameId frameId, bool canTake) {
    // Also removes a cursor left over from a drag.
    FrameClearCursor(frameId);
    if (canTake) FrameSetCursor(frameId, ConstFileName(FILE_CURSOR_HAND), {7, 14});
}

void GmItemSetDragCursor(FrameId frameId, u32 fileId, bool isAccepted, HGrTexture overlay) {
    FrameSetCursor(frameId, ConstFileName(fileId), {0, 0});
    if (overlay) FrameSetCursorTexture(frameId, overlay);
    if (!isAccepted) FrameSetCursorImage(frameId, ConstFileName(FILE_REFUSED));
}

void GmItemSetDropCursor(FrameId frameId, u32 answer) {
    // Every other answer counts as accepted, even GM_ITEM_DROP_REST, where a drop does nothing.
    const bool isAccepted = answer != GM_ITEM_DROP_NONE && answer != GM_ITEM_DROP_REFUSED;
    GmItemSetDragCursor(frameId, isAccepted ? FILE_CURSOR_DROP : FILE_CURSOR_NO_DROP, isAccepted);
}
