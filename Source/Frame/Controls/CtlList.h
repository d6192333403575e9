#pragma once
#include "Frame/FrApi.h"

// A table of texts and small images with one selected row. What doesn't fit is scrolled; only the rows that are seen
// cost time. Row 0 may be a header, which stays in place. A row is disabled when its first cell is.
//
//   const f32 widths[] = {0.6f};  // the last column takes the rest
//   const CtlListCreate create{2, widths, nullptr};
//   const FrameId listId = FrameCreate(id, FRAME_STYLE_TABSTOP, CHILD_FILES, CtlListProc, &create);
//   const CtlListItem row[] = {{.fieldMask = CtlListItem::FIELD_TEXT, .text = codedName},
//                              {.fieldMask = CtlListItem::FIELD_TEXT, .text = codedSize}};
//   CtlListInsertRow(listId, row);

u32 CtlListProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 CTL_LIST_STYLE_HEADER = 0x2000;
constexpr u32 CTL_LIST_STYLE_SCROLL_LEFT = 0x4000;
constexpr u32 CTL_LIST_STYLE_NO_SELECT = 0x8000;
constexpr u32 CTL_LIST_STYLE_ORIGIN_BOTTOM = 0x10000;  // row 0 is the lowest; not with a header
constexpr u32 CTL_LIST_STYLE_OWNER_DRAW = 0x20000;     // the parent measures and draws the cells
constexpr u32 CTL_LIST_STYLE_SCROLL_ALWAYS = 0x40000;

constexpr u32 CTL_LIST_ITEM_STYLE_DISABLED = 0x1;
constexpr u32 CTL_LIST_ITEM_STYLE_TEXT_FLAG = 0x2;  // the text stays on one line

constexpr u32 CTL_LIST_INDEX_NULL = 0xFFFFFFFF;
constexpr u32 CTL_LIST_INDEX_HEADER = 0;

constexpr u32 CTL_LIST_PART_SELECTION = 1;

struct CtlListItem {  // a cell
    enum EField : u32 {
        FIELD_DATA = 0x1,
        FIELD_STYLE = 0x2,
        FIELD_IMAGES = 0x4,
        FIELD_INDEX = 0x8,  // where a row is inserted; without it at the end
        FIELD_PARAM = 0x10,
        FIELD_TEXT = 0x20,
        FIELD_COLOR = 0x40,  // and text flags
    };
    u32 fieldMask = 0;  // fields that are given
    u32 index = 0;      // row
    u32 column = 0;
    std::span<const u8> data = {};  // the owner's, copied
    u32 style = 0;
    std::span<const u32> images = {};  // of the list's image list
    u32 param = 0;
    const char16_t* text = nullptr;  // coded; of CtlListGetItem and CtlListFindRow decoded
    GrColor color = 0;               // alpha 0: the text style's
    u32 textFlags = 0;
};

struct CtlListCreate {  // without it there is one column
    u32 columns;
    const f32* widths;               // of all but the last one, as fractions of the list
    const CtlListItem* headerItems;  // one for each column
};

enum ECtlListNotify : u32 {
    CTL_LIST_NOTIFY_DOUBLE_CLICK = FRAME_NOTIFY_EX,  // CtlListRowPoint
    CTL_LIST_NOTIFY_ROW_DELETE,                      // row; it can still be asked for
    CTL_LIST_NOTIFY_CLICK,                           // CtlListClick
    CTL_LIST_NOTIFY_DRAW_CELL,                       // CtlListDrawCell
    CTL_LIST_NOTIFY_ACTIVATE,                        // CtlListRowPoint: released over the list
    CTL_LIST_NOTIFY_MEASURE_CELL,                    // CtlListMeasureCell
    CTL_LIST_NOTIFY_DRAG_END,                        // CtlListDrag, and so the next three
    CTL_LIST_NOTIFY_DRAG_MOVE,
    CTL_LIST_NOTIFY_DRAG_DROP,
    CTL_LIST_NOTIFY_DRAG_OVER,
    CTL_LIST_NOTIFY_SECONDARY,  // CtlListRowPoint: the same with the right button
    CTL_LIST_NOTIFY_SELECT,     // row or none, by the player, also when it is selected already
    CTL_LIST_NOTIFY_HOVER_ENTER,
    CTL_LIST_NOTIFY_HOVER_LEAVE,  // CtlListHover
};

// Points count from the parent's client rectangle, cell points from the cell's corner.
struct CtlListRowPoint {
    u32 row;
    u32 column;
    Coord2f point;
};
struct CtlListClick {
    u32 row;
    u32 column;
    u32 param;
    Coord2f point;
    Coord2f cellPoint;
    Size2f cellSize;
    u32 buttonState;
    u32 modifiers;
};
struct CtlListHover {
    u32 row;
    u32 column;
    u32 param;
    Coord2f point;
    Coord2f cellPoint;
};
struct CtlListDrag {
    u32 row;  // or none
    u32 param;
    Coord2f point;
    Coord2f cellPoint;
    const FrameMsgDrag* drag;  // also to answer
};
struct CtlListDrawCell {  // add to the list's frame what the layers ask for
    u32 row;
    u32 column;
    Rect4f rect;
    const FrameMsgDraw* draw;
};
struct CtlListMeasureCell {
    u32 row;
    u32 column;
    Size2f maxSize;
    Size2f* size;  // to answer
};

enum ECtlListMsg : u32 {
    CTL_LIST_MSG_INSERT_ROW = FRAME_MSG_EX,
    CTL_LIST_MSG_CLEAR,
    CTL_LIST_MSG_DELETE_ROW,
    CTL_LIST_MSG_INVALIDATE,
    CTL_LIST_MSG_FIND_ROW,
    CTL_LIST_MSG_HIT_TEST,
    CTL_LIST_MSG_GET_ITEM,
    CTL_LIST_MSG_GET_ROW_COUNT,
    CTL_LIST_MSG_GET_METRICS,  // to itself: out CtlListMetrics; a skin answers
    CTL_LIST_MSG_GET_TOP,
    CTL_LIST_MSG_GET_SELECTION,
    CTL_LIST_MSG_ACTIVATE_ROW,  // CtlListRowPoint
    CTL_LIST_MSG_MOVE_ROW,
    CTL_LIST_MSG_SECONDARY_ROW,  // CtlListRowPoint
    CTL_LIST_MSG_SET_IMAGE_LIST,
    CTL_LIST_MSG_SET_ITEM,
    CTL_LIST_MSG_SET_TOP,
    CTL_LIST_MSG_SUBCLASS_SCROLL,
    CTL_LIST_MSG_SELECT,
    CTL_LIST_MSG_DRAW_TEXT,  // to itself: FrameMsgText, and so the next two; a skin answers
    CTL_LIST_MSG_DRAW_TEXT_DISABLED,
    CTL_LIST_MSG_DRAW_TEXT_SELECTED,
};

struct CtlListMetrics {
    FrameMsgProc scrollProc = nullptr;  // added to the scroll bar
    f32 leftBorder = 0, bottomBorder = 0, rightBorder = 0, topBorder = 0;
    f32 rowSpacing = 0;
    f32 columnSpacing = 0;
};

void CtlListInsertRow(FrameId frameId, std::span<const CtlListItem> items);  // one for each column
void CtlListClear(FrameId frameId);                                          // keeps the header
void CtlListDeleteRow(FrameId frameId, u32 row /* none: the selected one */);
void CtlListMoveRow(FrameId frameId, u32 srcIndex, u32 dstIndex);
// False without such a cell; row none is the selected one. Texts and data are the cell's own, until it changes.
bool CtlListGetItem(FrameId frameId, u32 row, u32 column, CtlListItem* item);
void CtlListSetItem(FrameId frameId, const CtlListItem& item);  // the fields that are given
u32 CtlListFindRow(FrameId frameId, const CtlListItem& item);   // first whose cell in that column has these fields
void CtlListInvalidate(FrameId frameId, u32 row, u32 column);   // measured and drawn again; none = all
void CtlListHitTest(FrameId frameId, Coord2f point, u32* row, u32* column);  // either may become none
u32 CtlListGetRowCount(FrameId frameId);                                     // with the header
u32 CtlListGetTop(FrameId frameId);  // first row that is shown, after the header
void CtlListSetTop(FrameId frameId, u32 row);
u32 CtlListGetSelection(FrameId frameId);
void CtlListSelect(FrameId frameId, u32 row);
void CtlListActivateRow(FrameId frameId, u32 row, Coord2f point);   // tells ACTIVATE; row none = the selected one
void CtlListSecondaryRow(FrameId frameId, u32 row, Coord2f point);  // tells SECONDARY
void CtlListSetImageList(FrameId frameId, HFrameImageList images);  // or null
void CtlListSubclassScroll(FrameId frameId, FrameMsgProc proc);
