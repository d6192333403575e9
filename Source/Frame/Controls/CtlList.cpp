#include "Frame/Controls/CtlList.h"

#include <algorithm>
#include <cfloat>
#include <memory>
#include <string>
#include <vector>

#include "Base/Hash.h"
#include "Event/EventInput.h"
#include "Frame/Controls/CtlEditStep.h"
#include "Frame/Controls/CtlInternal.h"
#include "Frame/Controls/CtlScroll.h"

namespace {

constexpr i32 CHILD_SCROLL = 0;
constexpr u32 NONE = CTL_LIST_INDEX_NULL;
constexpr f32 WHEEL_STEP = 120;
constexpr f32 SLACK = 0.25f;  // a row may be that much too high
constexpr GrColor PLACEHOLDER = 0xFF000000;

struct CellPlace {
    u32 row = NONE;
    u32 column = NONE;
    bool operator==(const CellPlace&) const = default;
};
struct MoveRowMsg {
    u32 srcIndex;
    u32 dstIndex;
};
struct HitTestMsg {
    Coord2f point;
    CellPlace* place;
};

u32 s_nextTag;  // of the texts that are decoded for lists

struct Cell : THashKeyVal<u32> {  // by the tag of its text
    THashLink m_tagLink;          // while that is being decoded
    u32 style = 0;
    u32 param = 0;
    u32 textFlags = 0;
    GrColor color = 0;
    bool hasColor = false;
    std::u16string codedText;
    std::u16string text;
    std::vector<u8> data;
    std::vector<u32> images;

    bool IsDecoding() const { return m_tagLink.IsLinked(); }
};

struct Row {
    std::unique_ptr<Cell[]> cells;
    f32 height = 0;
    u32 measuredIn = 0;  // the height holds for that generation
};

struct ShownRow {
    u32 row;
    f32 bottom;
    f32 height;
};

class CList {
public:
    CList(const FrameHdr* hdr) : m_frameId(hdr->frameId), m_styles(hdr->styles) {}
    ~CList() { HandleCloseSafe(m_images); }
    void OnCreate(FrameParam createParam);
    u32 OnMsg(const FrameHdr* hdr, const void* msg, void* out);

private:
    // ---- Rows and cells ----
    u32 RowCount() const { return static_cast<u32>(m_rowArray.size()); }
    u32 FirstData() const { return m_styles & CTL_LIST_STYLE_HEADER ? 1 : 0; }
    u32 DataCount() const { return RowCount() - std::min(FirstData(), RowCount()); }
    bool IsItem(u32 row) const { return row < RowCount(); }
    bool IsDisabled(u32 row) const { return m_rowArray[row].cells[0].style & CTL_LIST_ITEM_STYLE_DISABLED; }
    u32 Column(u32 column) const { return m_widths.Count() < 2 ? 0 : column; }
    Cell* GetCell(u32 row, u32 column);
    void InsertRow(std::span<const CtlListItem> items);
    void DeleteRow(u32 row);
    void MoveRow(const MoveRowMsg& move);
    bool ClearRows(u32 first);
    void Fill(Cell* cell, const CtlListItem& item);
    void Decode(Cell* cell);
    void SetItem(const CtlListItem& item);
    bool GetItem(CtlListItem* item);
    u32 FindRow(const CtlListItem& item) const;
    void OnRowsChanged();
    void Invalidate(const CellPlace& place);

    // ---- Selection and hover ----
    void Select(u32 row, bool notifies);
    void MoveSelection(bool forward);
    bool Navigate(Coord2f direction);
    u32 FindEnabled(u32 row, bool forward) const;
    bool SetHover(const CellPlace& place, Coord2f point);
    void OnMouseDown(const FrameMsgMouse& mouse);
    void OnMouseUp(const FrameMsgMouse& mouse);
    void OnDrag(u32 notifyId, const FrameMsgDrag& drag);
    void NotifyRow(u32 notifyId, CtlListRowPoint rowPoint);
    Coord2f ToParent(Coord2f point) const { return FrameMapPoint(m_frameId, point, FrameGetParent(m_frameId)); }

    // ---- Layout ----
    CtlListMetrics GetMetrics() const;
    FrameId GetScroll() const { return FrameGetChild(m_frameId, CHILD_SCROLL); }
    Size2f MeasureCell(u32 row, u32 column, Size2f maxSize) const;
    f32 GetHeight(u32 row);
    u32 GetPage();
    void SetDims(Size2f dims);
    void OnLayout(Size2f size);
    Size2f Measure(Size2f maxSize) const;
    void UpdateShown();
    CellPlace HitTest(Coord2f point);
    Rect4f GetRect(const ShownRow& shown, u32 column) const;
    Rect4f GetRect(const CellPlace& place) const;  // empty when it isn't shown
    Coord2f GetMiddle(u32 row);
    Coord2f CornerOf(const CellPlace& place) const {
        const Rect4f rect = GetRect(place);
        return {rect.left, rect.bottom};
    }

    // ---- Scrolling ----
    void ScrollTo(i64 top);
    void ScrollBy(i32 rows) { ScrollTo(i64{m_top} + (m_styles & CTL_LIST_STYLE_ORIGIN_BOTTOM ? -rows : rows)); }
    void ShowSelection();
    void UpdateScroll();
    void OnScroll(const FrameMsgNotify& notify);

    // ---- Drawing ----
    void Draw(const FrameMsgDraw& draw);
    void DrawCell(const FrameMsgDraw& draw, u32 row, u32 column, const Rect4f& rect);

    const FrameId m_frameId;
    const u32 m_styles;
    std::vector<Row> m_rowArray;
    TArray<f32> m_widths;  // of the columns, as fractions of the inner width
    THash<Cell, THashKeyVal<u32>> m_decoding{&Cell::m_tagLink};
    HFrameImageList m_images;

    u32 m_selection = NONE;
    bool m_isSelectionPending = false;  // to be shown once there is a layout
    bool m_isRowPressed = false;
    CellPlace m_hover;
    Coord2f m_hoverPoint;

    Size2f m_size;             // of the list, as it was last laid out
    Size2f m_dims;             // of what the rows have of it
    f32 m_scrollColumn = 0;    // taken by the scroll bar
    f32 m_pixelSize = 0;       // the heights hold for this one
    u32 m_generation = 1;      // new when all heights are out of date
    u32 m_top = 0;             // first row that is shown, without the header
    CtlListMetrics m_metrics;  // asked for with every layout
    TArray<ShownRow> m_shown;  // see UpdateShown
    CtlEditStepAccumulator m_wheel{WHEEL_STEP, CtlEditStepAccumulator::RESET_ON_TURN};
};

void CList::OnCreate(FrameParam createParam) {
    const auto* create = createParam.As<const CtlListCreate>();
    FrameSetMouseFlags(m_frameId, FRAME_MOUSE_WHEEL | FRAME_MOUSE_RIGHT, 0);
    FrameSetGamepadFlags(m_frameId, FRAME_GAMEPAD_NAVIGABLE | FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SELF_NAVIGATE, 0);
    FrameSubscribeMsg(m_frameId, FRAME_MSG_LANGUAGE);
    FrameCreate(m_frameId, 0, CHILD_SCROLL, CtlScrollProc);
    FrameLayoutAdd(
        m_frameId, CHILD_SCROLL,
        FRAME_LAYOUT_PARENT | (m_styles & CTL_LIST_STYLE_SCROLL_LEFT ? FRAME_LAYOUT_LEFT : FRAME_LAYOUT_RIGHT));

    f32 remainingWidth = 1;
    if (create) {
        ASSERT(create->columns);
        for (u32 column = 0; column + 1 < create->columns; ++column) {
            const f32 colWidth = create->widths[column];
            ASSERT(colWidth > -FLT_EPSILON);
            ASSERT(colWidth <= remainingWidth);
            m_widths.Add(colWidth);
            remainingWidth -= colWidth;
        }
    }
    m_widths.Add(remainingWidth);

    if (!(m_styles & CTL_LIST_STYLE_HEADER)) return;
    ASSERT(!(m_styles & CTL_LIST_STYLE_ORIGIN_BOTTOM));
    ASSERT(create);
    ASSERT(create->headerItems);
    InsertRow({create->headerItems, create->columns});
    for (u32 column = 0; column < create->columns; ++column)
        m_rowArray[0].cells[column].style |= CTL_LIST_ITEM_STYLE_DISABLED;
}

u32 CList::OnMsg(const FrameHdr* hdr, const void* msg, void* out) {
    const FrameParam value = msg;
    const auto* mouse = static_cast<const FrameMsgMouse*>(msg);
    switch (hdr->msgId) {
        case FRAME_MSG_DRAW:
            Draw(*static_cast<const FrameMsgDraw*>(msg));
            break;
        case FRAME_MSG_POST_CREATE:
            if (const FrameMsgProc proc = GetMetrics().scrollProc) FrameSubclass(GetScroll(), proc);
            break;
        case FRAME_MSG_KEY_DOWN:
            switch (static_cast<const FrameMsgKey*>(msg)->key) {
                case KEY_DOWN:
                case KEY_RIGHT:
                    MoveSelection(true);
                    return 0;
                case KEY_UP:
                case KEY_LEFT:
                    MoveSelection(false);
                    return 0;
                default:
                    Select(m_selection, true);
                    break;
            }
            break;
        case FRAME_MSG_GAMEPAD_TARGET:
            if (m_selection != NONE) static_cast<FrameGamepadTarget*>(out)->point = GetMiddle(m_selection);
            break;
        case FRAME_MSG_GAMEPAD_NAVIGATE:
            if (Navigate(static_cast<const FrameMsgGamepadNavigate*>(msg)->direction)) *static_cast<u32*>(out) = true;
            break;
        case FRAME_MSG_MOUSE_DOWN:
            OnMouseDown(*mouse);
            break;
        case FRAME_MSG_MOUSE_HOVER:
            if (!value) SetHover({}, {});
            break;
        case FRAME_MSG_MOUSE_MOVE:
            if (!mouse->buttonState) SetHover(HitTest(mouse->point), mouse->point);
            break;
        case FRAME_MSG_MOUSE_UP:
            OnMouseUp(*mouse);
            break;
        case FRAME_MSG_MOUSE_WHEEL:
            if (const f32 steps = m_wheel.Add(mouse->amount)) ScrollBy(steps > 0 ? -1 : 1);
            break;
        case FRAME_MSG_DRAG_END:
            OnDrag(CTL_LIST_NOTIFY_DRAG_END, *static_cast<const FrameMsgDrag*>(msg));
            break;
        case FRAME_MSG_DRAG_MOVE:
            OnDrag(CTL_LIST_NOTIFY_DRAG_MOVE, *static_cast<const FrameMsgDrag*>(msg));
            break;
        case FRAME_MSG_DROP:
            OnDrag(CTL_LIST_NOTIFY_DRAG_DROP, *static_cast<const FrameMsgDrag*>(msg));
            break;
        case FRAME_MSG_DRAG_OVER:
            OnDrag(CTL_LIST_NOTIFY_DRAG_OVER, *static_cast<const FrameMsgDrag*>(msg));
            break;
        case FRAME_MSG_NOTIFY:
            OnScroll(*static_cast<const FrameMsgNotify*>(msg));
            break;
        case FRAME_MSG_NOTIFY_SELF:  // the rows can still be asked for
            if (static_cast<const FrameMsgNotify*>(msg)->notifyId == FRAME_NOTIFY_DESTROY) ClearRows(0);
            break;
        case FRAME_MSG_LAYOUT:
            OnLayout(static_cast<const FrameMsgLayout*>(msg)->size);
            break;
        case FRAME_MSG_MEASURE: {
            const auto& measure = *static_cast<const FrameMsgMeasure*>(msg);
            *measure.size = Measure(measure.maxSize);
            break;
        }
        case FRAME_MSG_TEXT_STYLE:
            Invalidate({});
            break;
        case FRAME_MSG_TEXT_READY: {
            const auto& ready = *static_cast<const FrameMsgTextReady*>(msg);
            Cell* cell = m_decoding.Find({ready.tag});
            if (!cell) break;
            m_decoding.Remove(cell);
            cell->text = ready.text;
            Invalidate({});
            break;
        }
        case FRAME_MSG_LANGUAGE:
            for (const Row& row : m_rowArray) {
                for (u32 column = 0; column < m_widths.Count(); ++column)
                    if (!row.cells[column].codedText.empty()) Decode(&row.cells[column]);
            }
            break;

        case CTL_LIST_MSG_INSERT_ROW:
            InsertRow(*static_cast<const std::span<const CtlListItem>*>(msg));
            break;
        case CTL_LIST_MSG_CLEAR:
            if (!SetHover({}, {})) break;
            m_selection = NONE;
            if (ClearRows(FirstData())) OnRowsChanged();
            break;
        case CTL_LIST_MSG_DELETE_ROW:
            DeleteRow(value.Value() == NONE ? m_selection : value.Value());
            break;
        case CTL_LIST_MSG_INVALIDATE:
            Invalidate(*static_cast<const CellPlace*>(msg));
            break;
        case CTL_LIST_MSG_FIND_ROW:
            *static_cast<u32*>(out) = FindRow(*static_cast<const CtlListItem*>(msg));
            break;
        case CTL_LIST_MSG_HIT_TEST:
            *static_cast<CellPlace*>(out) = HitTest(*static_cast<const Coord2f*>(msg));
            break;
        case CTL_LIST_MSG_GET_ITEM:
            if (!GetItem(static_cast<CtlListItem*>(out))) static_cast<CtlListItem*>(out)->index = NONE;
            break;
        case CTL_LIST_MSG_GET_ROW_COUNT:
            *static_cast<u32*>(out) = RowCount();
            break;
        case CTL_LIST_MSG_GET_TOP:
            *static_cast<u32*>(out) = m_top;
            break;
        case CTL_LIST_MSG_GET_SELECTION:
            *static_cast<u32*>(out) = m_selection;
            break;
        case CTL_LIST_MSG_ACTIVATE_ROW:
            NotifyRow(CTL_LIST_NOTIFY_ACTIVATE, *static_cast<const CtlListRowPoint*>(msg));
            break;
        case CTL_LIST_MSG_MOVE_ROW:
            MoveRow(*static_cast<const MoveRowMsg*>(msg));
            break;
        case CTL_LIST_MSG_SECONDARY_ROW:
            NotifyRow(CTL_LIST_NOTIFY_SECONDARY, *static_cast<const CtlListRowPoint*>(msg));
            break;
        case CTL_LIST_MSG_SET_IMAGE_LIST: {
            const auto& images = *static_cast<const HFrameImageList*>(msg);
            const HFrameImageList old = std::exchange(m_images, images ? HandleDuplicate(images) : images);
            HandleCloseSafe(old);
            FrameInvalidate(m_frameId);
            break;
        }
        case CTL_LIST_MSG_SET_ITEM:
            SetItem(*static_cast<const CtlListItem*>(msg));
            break;
        case CTL_LIST_MSG_SET_TOP:
            ASSERT(value.Value() < m_rowArray.size());
            ScrollTo(value.Value());
            break;
        case CTL_LIST_MSG_SUBCLASS_SCROLL:
            FrameSubclass(GetScroll(), value.As<u32(const FrameHdr*, const void*, void*)>());
            break;
        case CTL_LIST_MSG_SELECT:
            Select(value.Value(), false);
            break;
        case CTL_LIST_MSG_DRAW_TEXT:
        case CTL_LIST_MSG_DRAW_TEXT_DISABLED:
        case CTL_LIST_MSG_DRAW_TEXT_SELECTED:
            FrameAddTextRecord(m_frameId, *static_cast<const FrameMsgText*>(msg));
            break;
        default:
            break;
    }
    return FrameDefProc(hdr, msg, out);
}

// ---- Rows and cells ----

Cell* CList::GetCell(u32 row, u32 column) {
    column = Column(column);
    return IsItem(row) && column < m_widths.Count() ? &m_rowArray[row].cells[column] : nullptr;
}

void CList::Fill(Cell* cell, const CtlListItem& item) {
    if (item.fieldMask & CtlListItem::FIELD_DATA) cell->data.assign(item.data.begin(), item.data.end());
    if (item.fieldMask & CtlListItem::FIELD_STYLE) cell->style = item.style;
    if (item.fieldMask & CtlListItem::FIELD_IMAGES) cell->images.assign(item.images.begin(), item.images.end());
    if (item.fieldMask & CtlListItem::FIELD_PARAM) cell->param = item.param;
    if (item.fieldMask & CtlListItem::FIELD_TEXT) cell->codedText = item.text;
    if (item.fieldMask & CtlListItem::FIELD_COLOR) {
        cell->hasColor = true;
        cell->color = item.color;
        cell->textFlags = item.textFlags;
    }
}

void CList::Decode(Cell* cell) {
    cell->text.clear();
    cell->m_value = s_nextTag++;
    m_decoding.Add(cell);
    FrameDecodeText(m_frameId, cell->codedText.c_str(), cell->m_value);  // may answer at once
}

void CList::InsertRow(std::span<const CtlListItem> items) {
    ASSERT(items.size() == m_widths.Count());
    const u32 row = items[0].fieldMask & CtlListItem::FIELD_INDEX ? std::min(items[0].index, RowCount()) : RowCount();
    ASSERT(row >= FirstData() || !RowCount());
    if (!SetHover({}, {})) return;
    Row inserted{std::make_unique<Cell[]>(items.size())};
    Cell* const cells = inserted.cells.get();
    for (u32 column = 0; column < items.size(); ++column)
        Fill(&cells[column], items[column]);
    m_rowArray.insert(m_rowArray.begin() + row, std::move(inserted));
    if (m_selection != NONE && m_selection >= row) ++m_selection;
    for (u32 column = 0; column < items.size(); ++column)
        if (items[column].fieldMask & CtlListItem::FIELD_TEXT) Decode(&cells[column]);
    OnRowsChanged();
}

// Tells the owner of each row before it goes. False: the list is gone.
bool CList::ClearRows(u32 first) {
    const FrameId id = m_frameId;
    while (RowCount() > first) {
        FrameNotify(id, CTL_LIST_NOTIFY_ROW_DELETE, RowCount() - 1);
        if (!FrameIsValid(id)) return false;
        if (RowCount() > first) m_rowArray.pop_back();
    }
    return true;
}

void CList::DeleteRow(u32 row) {
    if (!IsItem(row)) return;
    ASSERT(row >= FirstData());
    const FrameId id = m_frameId;
    if (!SetHover({}, {})) return;
    FrameNotify(id, CTL_LIST_NOTIFY_ROW_DELETE, row);
    if (!FrameIsValid(id) || !IsItem(row)) return;
    m_rowArray.erase(m_rowArray.begin() + row);
    OnRowsChanged();
    if (!FrameIsValid(id)) return;
    if (m_selection == NONE || m_selection < row) return;
    if (m_selection > row) {
        --m_selection;
        return;
    }
    // The one before it takes over, else the one behind it.
    m_selection = NONE;
    const u32 next = std::min(row, RowCount() - std::min(RowCount(), 1u));
    const u32 previous = FindEnabled(next + 1, false);
    Select(previous != NONE ? previous : FindEnabled(next, true), true);
}

void CList::MoveRow(const MoveRowMsg& move) {
    const auto [from, to] = move;
    ASSERT(IsItem(from));
    ASSERT(IsItem(to));
    ASSERT(from >= FirstData());
    ASSERT(to >= FirstData());
    if (from == to || !SetHover({}, {})) return;
    const auto rows = m_rowArray.begin();
    if (from < to)
        std::rotate(rows + from, rows + from + 1, rows + to + 1);
    else
        std::rotate(rows + to, rows + from, rows + from + 1);
    if (m_selection == from)
        m_selection = to;
    else if (m_selection != NONE && m_selection > from && m_selection <= to)
        --m_selection;
    else if (m_selection != NONE && m_selection < from && m_selection >= to)
        ++m_selection;
    FrameInvalidate(m_frameId);
}

void CList::SetItem(const CtlListItem& item) {
    if (!item.fieldMask) return;
    Cell* cell = GetCell(item.index, item.column);
    ASSERT(cell);
    Fill(cell, item);
    Invalidate({item.index, item.column});
    if (item.fieldMask & CtlListItem::FIELD_TEXT) Decode(cell);
}

bool CList::GetItem(CtlListItem* item) {
    if (item->index == NONE) item->index = m_selection;
    const Cell* cell = GetCell(item->index, item->column);
    if (!cell) return false;
    item->data = cell->data;
    item->style = cell->style;
    item->images = cell->images;
    item->param = cell->param;
    item->text = cell->text.c_str();
    item->color = cell->color;
    item->textFlags = cell->textFlags;
    return true;
}

u32 CList::FindRow(const CtlListItem& item) const {
    const u32 column = Column(item.column);
    ASSERT(column < m_widths.Count());
    const auto wants = [&](u32 field) { return item.fieldMask & field; };
    for (u32 row = FirstData(); row < RowCount(); ++row) {
        const Cell& cell = m_rowArray[row].cells[column];
        if (wants(CtlListItem::FIELD_TEXT) && (cell.IsDecoding() || cell.text != item.text)) continue;
        if (wants(CtlListItem::FIELD_STYLE) && cell.style != item.style) continue;
        if (wants(CtlListItem::FIELD_IMAGES) && !std::ranges::equal(cell.images, item.images)) continue;
        if (wants(CtlListItem::FIELD_DATA) && !std::ranges::equal(cell.data, item.data)) continue;
        if (wants(CtlListItem::FIELD_PARAM) && cell.param != item.param) continue;
        if (wants(CtlListItem::FIELD_COLOR) && (cell.color != item.color || cell.textFlags != item.textFlags)) continue;
        return row;
    }
    return NONE;
}

void CList::OnRowsChanged() {
    FrameInvalidateLayout(m_frameId);
    FrameInvalidate(m_frameId);
    FrameInvalidateSize(m_frameId);
}

void CList::Invalidate(const CellPlace& place) {
    if (place.row == NONE)
        ++m_generation;
    else if (IsItem(place.row))
        m_rowArray[place.row].measuredIn = 0;
    OnRowsChanged();
}

// ---- Selection and hover ----

// From that row on, or the nearest one before it.
u32 CList::FindEnabled(u32 row, bool forward) const {
    if (forward) {
        while (row < RowCount() && IsDisabled(row))
            ++row;
        return row < RowCount() ? row : NONE;
    }
    row = std::min(row, RowCount());
    while (row && IsDisabled(row - 1))
        --row;
    return row - 1;  // or none
}

void CList::MoveSelection(bool forward) {
    u32 row = FindEnabled(forward ? m_selection + 1 : m_selection, forward);  // none + 1 is the first
    if (row == NONE) row = m_selection;
    Select(row, true);
}

// By a gamepad, whose pointer goes along. False: past the last row other controls follow.
bool CList::Navigate(Coord2f direction) {
    const FrameId id = m_frameId;
    const u32 before = m_selection;
    const bool isDown = direction.y < 0, growsUp = m_styles & CTL_LIST_STYLE_ORIGIN_BOTTOM;
    if (direction.y) MoveSelection(isDown != growsUp);
    if (!FrameIsValid(id)) return true;
    if (m_selection == before) return false;
    if (m_selection != NONE) GamepadMovePointer(FrameMapPoint(id, GetMiddle(m_selection), FRAME_ROOT));
    return true;
}

void CList::Select(u32 row, bool notifies) {
    if (m_styles & CTL_LIST_STYLE_NO_SELECT) return;
    ASSERT(row == NONE || IsItem(row));
    if (row != NONE && IsDisabled(row)) row = NONE;
    if (CtlChange(&m_selection, row)) {
        ShowSelection();
        FrameInvalidate(m_frameId);
    }
    if (notifies) FrameNotify(m_frameId, CTL_LIST_NOTIFY_SELECT, m_selection);
}

// Without a row the pointer has left. False: the list is gone.
bool CList::SetHover(const CellPlace& place, Coord2f point) {
    const FrameId id = m_frameId;
    const auto notify = [&](u32 notifyId) {
        const Cell* cell = GetCell(m_hover.row, m_hover.column);
        if (!cell) return true;
        const CtlListHover hover{m_hover.row, m_hover.column, cell->param, ToParent(m_hoverPoint),
                                 m_hoverPoint - CornerOf(m_hover)};
        FrameNotify(id, notifyId, &hover);
        return FrameIsValid(id);
    };
    if (place == m_hover) {
        m_hoverPoint = point;
        return true;
    }
    if (!notify(CTL_LIST_NOTIFY_HOVER_LEAVE)) return false;
    m_hover = place;
    m_hoverPoint = point;
    return notify(CTL_LIST_NOTIFY_HOVER_ENTER);
}

void CList::OnMouseDown(const FrameMsgMouse& mouse) {
    const FrameId id = m_frameId;
    const CellPlace place = HitTest(mouse.point);
    const Cell* cell = GetCell(place.row, place.column);
    m_isRowPressed = cell && !(cell->style & CTL_LIST_ITEM_STYLE_DISABLED);
    if (!m_isRowPressed) return;
    Select(place.row, true);
    if (!FrameIsValid(id) || !(cell = GetCell(place.row, place.column))) return;
    const Coord2f point = ToParent(mouse.point);
    if (!mouse.button && mouse.flags & EVENT_MOUSE_DOUBLE_CLICK) {
        const CtlListRowPoint rowPoint{place.row, place.column, point};
        FrameNotify(id, CTL_LIST_NOTIFY_DOUBLE_CLICK, &rowPoint);
    } else if (mouse.buttonState == 1) {
        const Rect4f rect = GetRect(place);
        const CtlListClick click{place.row,
                                 place.column,
                                 cell->param,
                                 point,
                                 mouse.point - CornerOf(place),
                                 {rect.Width(), rect.Height()},
                                 mouse.buttonState,
                                 mouse.modifiers};
        FrameNotify(id, CTL_LIST_NOTIFY_CLICK, &click);
    }
}

void CList::OnMouseUp(const FrameMsgMouse& mouse) {
    // A release elsewhere, or one that began beside the rows, chooses nothing.
    if (!m_isRowPressed || m_selection == NONE || (mouse.button != 0 && mouse.button != 2)) return;
    if (!mouse.inside || HitTest(mouse.point).row != m_selection) return;
    const CtlListRowPoint rowPoint{m_selection, 0, mouse.point};
    FrameSendMsg(m_frameId, mouse.button ? CTL_LIST_MSG_SECONDARY_ROW : CTL_LIST_MSG_ACTIVATE_ROW, &rowPoint);
}

void CList::NotifyRow(u32 notifyId, CtlListRowPoint rowPoint) {
    if (rowPoint.row == NONE) rowPoint.row = m_selection;
    rowPoint.point = ToParent(rowPoint.point);
    if (IsItem(rowPoint.row)) FrameNotify(m_frameId, notifyId, &rowPoint);
}

void CList::OnDrag(u32 notifyId, const FrameMsgDrag& drag) {
    const CellPlace place = HitTest(drag.point);
    const Cell* cell = GetCell(place.row, 0);
    const CtlListDrag record{place.row, cell ? cell->param : 0, ToParent(drag.point), drag.point - CornerOf(place),
                             &drag};
    FrameNotify(m_frameId, notifyId, &record);
}

// ---- Layout ----

CtlListMetrics CList::GetMetrics() const {
    CtlListMetrics metrics;
    FrameSendMsg(m_frameId, CTL_LIST_MSG_GET_METRICS, {}, &metrics);
    return metrics;
}

Size2f CList::MeasureCell(u32 row, u32 column, Size2f maxSize) const {
    if (m_styles & CTL_LIST_STYLE_OWNER_DRAW) {
        Size2f size;
        const CtlListMeasureCell measure{row, column, maxSize, &size};
        FrameNotify(m_frameId, CTL_LIST_NOTIFY_MEASURE_CELL, &measure);
        return size;
    }
    const Cell& cell = m_rowArray[row].cells[column];
    if (cell.IsDecoding()) return {0, 3};
    const f32 lineHeight = FrameGetTextHeight(m_frameId), indent = static_cast<f32>(cell.images.size()) * lineHeight;
    const Size2f text = FrameMeasureText(
        m_frameId, cell.text.c_str(), STR_ALL, {indent, 0, maxSize.width, maxSize.height},
        cell.style & CTL_LIST_ITEM_STYLE_TEXT_FLAG ? FRAME_TEXT_SINGLE_LINE : 0, FRAME_TEXT_STYLE_DEFAULT, 0);
    return {indent + text.width, std::max(text.height, lineHeight)};
}

f32 CList::GetHeight(u32 row) {
    if (m_rowArray[row].measuredIn != m_generation) {
        f32 height = 0;
        for (u32 column = 0; column < m_widths.Count(); ++column)
            height =
                std::max(height, MeasureCell(row, column, {m_widths[column] * m_dims.width, m_dims.height}).height);
        m_rowArray[row].height = height;
        m_rowArray[row].measuredIn = m_generation;
    }
    return m_rowArray[row].height;
}

// The rows that fit when the last one is shown; at least 1.
u32 CList::GetPage() {
    f32 height = FirstData() ? GetHeight(0) : 0;
    u32 page = 0;
    while (page < DataCount()) {
        height += GetHeight(RowCount() - 1 - page) + (page ? m_metrics.rowSpacing : 0);
        if (height > m_dims.height + SLACK) break;
        ++page;
    }
    return std::max(page, 1u);
}

void CList::SetDims(Size2f dims) {
    const f32 pixelSize = FrameGetPixelSize();
    if (CtlChange(&m_dims, dims) | CtlChange(&m_pixelSize, pixelSize)) ++m_generation;
}

void CList::OnLayout(Size2f size) {
    m_metrics = GetMetrics();
    m_size = size;
    const f32 columns = static_cast<f32>(m_widths.Count());
    Size2f dims{size.width - m_metrics.leftBorder - m_metrics.rightBorder - m_metrics.columnSpacing * columns,
                size.height - m_metrics.topBorder - m_metrics.bottomBorder};
    const FrameId scrollId = GetScroll();
    const f32 scrollColumn = FrameMeasure(scrollId, size).width + FrameGetTextHeight(m_frameId) / 4;
    // Try first as it was: most layouts change nothing, and the heights stay good.
    bool isScrolled = m_styles & CTL_LIST_STYLE_SCROLL_ALWAYS;
    if (!isScrolled) {
        SetDims({dims.width - (m_scrollColumn ? scrollColumn : 0), dims.height});
        isScrolled = GetPage() < DataCount();
    }
    m_scrollColumn = isScrolled ? scrollColumn : 0;
    SetDims({dims.width - m_scrollColumn, dims.height});
    FrameShow(scrollId, isScrolled);

    CtlScrollSetRange(scrollId, 0, std::max(DataCount(), 1u) - 1);
    CtlScrollSetPageSize(scrollId, GetPage());
    if (std::exchange(m_isSelectionPending, false)) ShowSelection();
    ScrollTo(m_top);
    UpdateScroll();
    FrameInvalidate(m_frameId);
}

Size2f CList::Measure(Size2f maxSize) const {
    const CtlListMetrics metrics = GetMetrics();
    const f32 gaps = metrics.columnSpacing * static_cast<f32>(m_widths.Count() - 1);
    const Size2f border{metrics.leftBorder + metrics.rightBorder + gaps, metrics.topBorder + metrics.bottomBorder};
    const Size2f available{maxSize.width - border.width, maxSize.height - border.height};
    Size2f size;
    for (u32 row = 0; row < RowCount(); ++row) {
        Size2f rowSize;
        for (u32 column = 0; column < m_widths.Count(); ++column) {
            const Size2f cell = MeasureCell(row, column, {m_widths[column] * available.width, available.height});
            rowSize = {rowSize.width + cell.width, std::max(rowSize.height, cell.height)};
        }
        if (row > FirstData()) rowSize.height += metrics.rowSpacing;
        if (size.height + rowSize.height > available.height + SLACK) break;
        size = {std::max(size.width, rowSize.width), size.height + rowSize.height};
    }
    return {size.width + border.width, size.height + border.height};
}

// Which rows are shown, and where. It costs little once they are measured, so nobody has to tell what has changed.
void CList::UpdateShown() {
    m_shown.Truncate(0);
    f32 y = 0;
    const auto add = [&](u32 row, f32 gap) {
        const f32 height = GetHeight(row);
        if (y + gap + height > m_dims.height + SLACK) return false;
        y += gap;
        const f32 bottom = m_styles & CTL_LIST_STYLE_ORIGIN_BOTTOM ? y : m_dims.height - y - height;
        m_shown.Add({row, m_metrics.bottomBorder + bottom, height});
        y += height;
        return true;
    };
    if (m_dims.width <= 0 || (FirstData() && RowCount() && !add(0, 0))) return;
    const u32 first = FirstData() + m_top;
    for (u32 row = first; row < RowCount() && add(row, row == first ? 0 : m_metrics.rowSpacing);)
        ++row;
}

Rect4f CList::GetRect(const ShownRow& shown, u32 column) const {
    f32 x = m_metrics.leftBorder + (m_styles & CTL_LIST_STYLE_SCROLL_LEFT ? m_scrollColumn : 0);
    for (u32 before = 0; before < column; ++before)
        x += m_widths[before] * m_dims.width + m_metrics.columnSpacing;
    const Coord2f corner = FramePixelRound({x, shown.bottom});
    return {corner.x, corner.y, corner.x + m_widths[column] * m_dims.width, corner.y + shown.height};
}

Rect4f CList::GetRect(const CellPlace& place) const {
    for (const ShownRow& shown : m_shown)
        if (shown.row == place.row) return GetRect(shown, place.column);
    return {};
}

Coord2f CList::GetMiddle(u32 row) {
    UpdateShown();
    const Rect4f rect = GetRect(CellPlace{row, 0});
    return {(rect.left + rect.right) / 2, (rect.bottom + rect.top) / 2};
}

CellPlace CList::HitTest(Coord2f point) {
    UpdateShown();
    for (const ShownRow& shown : m_shown) {
        const f32 top = shown.bottom + shown.height + (shown.row ? m_metrics.rowSpacing : 0);  // no holes between rows
        for (u32 column = 0; column < m_widths.Count() && point.y >= shown.bottom && point.y < top; ++column) {
            const Rect4f rect = GetRect(shown, column);
            if (point.x >= rect.left && point.x < rect.right) return {shown.row, column};
        }
    }
    return {};
}

// ---- Scrolling ----

void CList::ScrollTo(i64 top) {
    const i64 last = i64{DataCount()} - GetPage();
    const u32 clamped = static_cast<u32>(std::clamp(top, i64{0}, std::max(last, i64{0})));
    if (!CtlChange(&m_top, clamped)) return;
    UpdateScroll();
    FrameInvalidate(m_frameId);
}

void CList::UpdateScroll() {
    const u32 page = GetPage(), count = DataCount();
    const bool isReversed = m_styles & CTL_LIST_STYLE_ORIGIN_BOTTOM;
    CtlScrollSetPos(GetScroll(), isReversed ? count - std::min(count, page + m_top) : m_top);
}

void CList::ShowSelection() {
    m_isSelectionPending = !m_size.height;
    if (m_isSelectionPending || m_selection == NONE) return;
    const u32 row = m_selection - FirstData();
    if (row < m_top) return ScrollTo(row);
    // The first row of a view that ends with the selected one.
    f32 height = GetHeight(m_selection) + (FirstData() ? GetHeight(0) : 0);
    u32 top = row;
    while (top > m_top) {
        height += GetHeight(FirstData() + top - 1) + m_metrics.rowSpacing;
        if (height > m_dims.height + SLACK) return ScrollTo(top);
        --top;
    }
}

void CList::OnScroll(const FrameMsgNotify& notify) {
    if (notify.childCode != CHILD_SCROLL || notify.notifyId < FRAME_NOTIFY_EX) return;
    const i32 page = std::max(static_cast<i32>(GetPage()) - 1, 1);  // one row stays in view
    switch (notify.notifyId) {
        case CTL_SCROLL_NOTIFY_LINE_FORWARD:
            return ScrollBy(1);
        case CTL_SCROLL_NOTIFY_LINE_BACK:
            return ScrollBy(-1);
        case CTL_SCROLL_NOTIFY_PAGE_FORWARD:
            return ScrollBy(page);
        case CTL_SCROLL_NOTIFY_PAGE_BACK:
            return ScrollBy(-page);
        case CTL_SCROLL_NOTIFY_POSITION: {
            const i64 position = notify.param.Value();
            return ScrollTo(m_styles & CTL_LIST_STYLE_ORIGIN_BOTTOM ? i64{DataCount()} - GetPage() - position
                                                                    : position);
        }
        default:
            break;
    }
}

// ---- Drawing ----

void CList::Draw(const FrameMsgDraw& draw) {
    UpdateShown();
    for (const ShownRow& shown : m_shown) {
        if (shown.row == m_selection && CtlIsLayer(draw, FRAME_BOX_LAYER)) {
            const Rect4f first = GetRect(shown, 0);
            FrameDrawPart(m_frameId, CTL_LIST_PART_SELECTION, 0,
                          {first.left, first.bottom, first.left + m_dims.width, first.top}, FRAME_BOX_LAYER);
        }
        for (u32 column = 0; column < m_widths.Count(); ++column)
            DrawCell(draw, shown.row, column, GetRect(shown, column));
    }
}

void CList::DrawCell(const FrameMsgDraw& draw, u32 row, u32 column, const Rect4f& rect) {
    if (m_styles & CTL_LIST_STYLE_OWNER_DRAW) {
        const CtlListDrawCell cell{row, column, rect, &draw};
        return FrameNotify(m_frameId, CTL_LIST_NOTIFY_DRAW_CELL, &cell);
    }
    if (!CtlIsLayer(draw, FRAME_TEXT_LAYER)) return;
    const Cell& cell = m_rowArray[row].cells[column];
    if (cell.IsDecoding())
        return CtlAddColor(m_frameId, {rect.left, rect.bottom + 1, rect.right, rect.bottom + 2}, PLACEHOLDER,
                           FRAME_TEXT_LAYER);
    const f32 lineHeight = FrameGetTextHeight(m_frameId);
    f32 x = rect.left;
    for (const u32 image : cell.images) {
        if (!m_images || x + lineHeight > rect.right) break;
        FrameAddImage(m_frameId, {x, rect.top - lineHeight, x + lineHeight, rect.top}, m_images, image,
                      FRAME_TEXT_LAYER);
        x += lineHeight;
    }
    if (cell.text.empty()) return;
    const Rect4f textRect{rect.left + static_cast<f32>(cell.images.size()) * lineHeight, rect.bottom, rect.right,
                          rect.top};
    const u32 layoutFlags = cell.style & CTL_LIST_ITEM_STYLE_TEXT_FLAG ? FRAME_TEXT_SINGLE_LINE : 0;
    if (cell.hasColor)
        return FrameAddText(m_frameId, cell.text.c_str(), STR_ALL, textRect, layoutFlags, FRAME_TEXT_STYLE_DEFAULT,
                            cell.textFlags, cell.color, nullptr, nullptr, FRAME_TEXT_LAYER);
    const u32 msgId = row == m_selection                          ? CTL_LIST_MSG_DRAW_TEXT_SELECTED
                      : cell.style & CTL_LIST_ITEM_STYLE_DISABLED ? CTL_LIST_MSG_DRAW_TEXT_DISABLED
                                                                  : CTL_LIST_MSG_DRAW_TEXT;
    FrameSendTextMsg(m_frameId, msgId, cell.text.c_str(), STR_ALL, textRect, layoutFlags, 0);
}

}  // namespace

u32 CtlListProc(const FrameHdr* hdr, const void* msg, void* out) {
    return CtlProc<CList>(hdr, msg, out);
}

void CtlListInsertRow(FrameId frameId, std::span<const CtlListItem> items) {
    FrameSendMsg(frameId, CTL_LIST_MSG_INSERT_ROW, &items);
}
void CtlListClear(FrameId frameId) {
    FrameSendMsg(frameId, CTL_LIST_MSG_CLEAR);
}
void CtlListDeleteRow(FrameId frameId, u32 row) {
    FrameSendMsg(frameId, CTL_LIST_MSG_DELETE_ROW, row);
}
void CtlListMoveRow(FrameId frameId, u32 srcIndex, u32 dstIndex) {
    const MoveRowMsg move{srcIndex, dstIndex};
    FrameSendMsg(frameId, CTL_LIST_MSG_MOVE_ROW, &move);
}
bool CtlListGetItem(FrameId frameId, u32 row, u32 column, CtlListItem* item) {
    ASSERT(item);
    *item = {.index = row, .column = column};
    FrameSendMsg(frameId, CTL_LIST_MSG_GET_ITEM, {}, item);
    return item->index != NONE;
}
void CtlListSetItem(FrameId frameId, const CtlListItem& item) {
    FrameSendMsg(frameId, CTL_LIST_MSG_SET_ITEM, &item);
}
u32 CtlListFindRow(FrameId frameId, const CtlListItem& item) {
    u32 row = NONE;
    FrameSendMsg(frameId, CTL_LIST_MSG_FIND_ROW, &item, &row);
    return row;
}
void CtlListInvalidate(FrameId frameId, u32 row, u32 column) {
    const CellPlace place{row, column};
    FrameSendMsg(frameId, CTL_LIST_MSG_INVALIDATE, &place);
}
void CtlListHitTest(FrameId frameId, Coord2f point, u32* row, u32* column) {
    const CellPlace place = CtlAsk<CellPlace>(frameId, CTL_LIST_MSG_HIT_TEST, &point);
    if (row) *row = place.row;
    if (column) *column = place.column;
}
u32 CtlListGetRowCount(FrameId frameId) {
    return CtlAsk<u32>(frameId, CTL_LIST_MSG_GET_ROW_COUNT);
}
u32 CtlListGetTop(FrameId frameId) {
    return CtlAsk<u32>(frameId, CTL_LIST_MSG_GET_TOP);
}
void CtlListSetTop(FrameId frameId, u32 row) {
    FrameSendMsg(frameId, CTL_LIST_MSG_SET_TOP, row);
}
u32 CtlListGetSelection(FrameId frameId) {
    return CtlAsk<u32>(frameId, CTL_LIST_MSG_GET_SELECTION);
}
void CtlListSelect(FrameId frameId, u32 row) {
    FrameSendMsg(frameId, CTL_LIST_MSG_SELECT, row);
}
void CtlListActivateRow(FrameId frameId, u32 row, Coord2f point) {
    const CtlListRowPoint rowPoint{row, 0, point};
    FrameSendMsg(frameId, CTL_LIST_MSG_ACTIVATE_ROW, &rowPoint);
}
void CtlListSecondaryRow(FrameId frameId, u32 row, Coord2f point) {
    const CtlListRowPoint rowPoint{row, 0, point};
    FrameSendMsg(frameId, CTL_LIST_MSG_SECONDARY_ROW, &rowPoint);
}
void CtlListSetImageList(FrameId frameId, HFrameImageList images) {
    FrameSendMsg(frameId, CTL_LIST_MSG_SET_IMAGE_LIST, &images);
}
void CtlListSubclassScroll(FrameId frameId, FrameMsgProc proc) {
    FrameSendMsg(frameId, CTL_LIST_MSG_SUBCLASS_SCROLL, proc);
}
