#include "Frame/Controls/CtlDropList.h"

#include <algorithm>
#include <string>
#include <vector>

#include "Event/EventInput.h"
#include "Frame/Controls/CtlInternal.h"
#include "Frame/Controls/CtlList.h"

namespace {

constexpr u32 NONE = CTL_DROPLIST_INDEX_NULL;
constexpr u32 TYPE_AHEAD_TIMER = 0;
constexpr f32 TYPE_AHEAD_SECONDS = 1;
constexpr u32 TYPE_AHEAD_CHARS = 32;
constexpr u32 LIST_STYLES = FRAME_STYLE_POPUP | FRAME_STYLE_PARENT_LAYOUT | FRAME_STYLE_EPHEMERAL;
constexpr f32 BUTTON_WIDTH = 16;
constexpr GrColor OPEN_BUTTON = 0xFF8080FF, CLOSED_BUTTON = 0xFF404040, FIELD = 0xFF202020;

struct AddItemMsg {
    const char16_t* text;
    u32 data;
};
struct ItemTextMsg {
    u32 index;
    u32 maxChars;
    char16_t* text;
};
struct ItemDataMsg {
    u32 index;
    u32 data;
};

u32 s_nextTag;  // of the texts that are decoded for drop-down lists

struct Item {
    u32 tag = 0;  // of its text, while that is being decoded
    u32 data = 0;
    bool isEnabled = true;
    bool isDecoded = false;
    std::u16string codedText;
    std::u16string text;
};

// Follows the pointer with the selection, and takes keys while the box can't have them. A gamepad's directions don't
// lead out of the list.
u32 CtlDropListHoverProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_GAMEPAD_NAVIGATE) {
        FrameDefProc(hdr, msg, out);
        *static_cast<u32*>(out) = true;
        return 0;
    }
    if (hdr->msgId == FRAME_MSG_KEY_DOWN) {
        const u32 key = static_cast<const FrameMsgKey*>(msg)->key;
        if (key == KEY_ENTER || key == KEY_KEYPAD_ENTER) {
            const CtlListRowPoint chosen{CtlListGetSelection(hdr->frameId), 0, {}};
            FrameNotify(hdr->frameId, CTL_LIST_NOTIFY_ACTIVATE, &chosen);
            return 0;
        }
    }
    if (hdr->msgId == FRAME_MSG_MOUSE_MOVE) {
        const auto* mouse = static_cast<const FrameMsgMouse*>(msg);
        u32 row = CTL_LIST_INDEX_NULL;
        if (!mouse->buttonState) CtlListHitTest(hdr->frameId, mouse->point, &row, nullptr);
        if (row != CTL_LIST_INDEX_NULL) CtlListSelect(hdr->frameId, row);
    }
    return FrameDefProc(hdr, msg, out);
}

FrameId GetOpenList(FrameId frameId) {  // one that is closing has no rows any more
    const FrameId listId = FrameGetChild(frameId, CTL_LIST);
    return listId && !FrameIsDestroying(listId) ? listId : 0;
}

class CDropList {
public:
    CDropList(const FrameHdr* hdr) : m_frameId(hdr->frameId), m_styles(hdr->styles) {}
    void OnCreate(FrameParam createParam);
    u32 OnMsg(const FrameHdr* hdr, const void* msg, void* out);

private:
    u32 Count() const { return static_cast<u32>(m_items.size()); }
    bool HasKeys() const { return m_styles & FRAME_STYLE_TABSTOP; }
    FrameId GetList() const { return GetOpenList(m_frameId); }
    CtlDropListMetrics GetMetrics() const {
        return CtlAsk<CtlDropListMetrics>(m_frameId, CTL_DROPLIST_MSG_GET_METRICS);
    }

    void AddItem(const AddItemMsg& add, bool isEnabled);
    void Decode(Item& item);
    void OnTextReady(const FrameMsgTextReady& ready);
    void OnItemsChanged();
    void Sort();
    bool Select(u32 index);
    void Choose(u32 index);
    void ChooseAndClose(u32 index);

    void Open();
    void FillList();
    void OpenByPlayer();
    void Close();
    void OnListNotify(const FrameMsgNotify& notify);
    void OnLayout(const FrameMsgLayout& layout);

    u32 FindEnabled(u32 index, bool forward) const;
    bool OnKey(u32 key);  // true: taken
    bool OnChar(char16_t ch);
    u32 HitList(const FrameMsgMouse& mouse) const;

    void DrawBox(const FrameMsgDrawPart& part) const;
    void Draw(const FrameMsgDraw& draw) const;
    Size2f Measure(Size2f maxSize) const;

    const FrameId m_frameId;
    const u32 m_styles;
    std::vector<Item> m_items;
    std::u16string m_typed;  // since the timer ran out
    f32 m_maxListHeight = 2000;
    u32 m_selection = NONE;
    CtlDropListSortFunc m_sortFunc = nullptr;
};

void CDropList::OnCreate(FrameParam createParam) {
    FrameSubscribeMsg(m_frameId, FRAME_MSG_LANGUAGE);
    FrameSetGamepadFlags(m_frameId, FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP, 0);
    const auto* text = createParam.As<const char16_t>();
    for (; text && *text; text += StrLen(text) + 1)
        AddItem({text, 0}, true);
    if (Count()) m_selection = 0;
}

u32 CDropList::OnMsg(const FrameHdr* hdr, const void* msg, void* out) {
    const FrameParam value = msg;
    const auto* mouse = static_cast<const FrameMsgMouse*>(msg);
    switch (hdr->msgId) {
        case FRAME_MSG_DRAW_PART: {
            const auto& part = *static_cast<const FrameMsgDrawPart*>(msg);
            if (!part.part) DrawBox(part);
            break;
        }
        case FRAME_MSG_CHAR:
            if (OnChar(static_cast<char16_t>(static_cast<const FrameMsgKey*>(msg)->key))) return 0;
            break;
        case FRAME_MSG_DRAW:
            Draw(*static_cast<const FrameMsgDraw*>(msg));
            break;
        case FRAME_MSG_GET_INSETS:
            *static_cast<Rect4f*>(out) = {0, 0, BUTTON_WIDTH, 0};
            return 0;
        case FRAME_MSG_KEY_DOWN:
            if (OnKey(static_cast<const FrameMsgKey*>(msg)->key)) return 0;
            break;
        case FRAME_MSG_FOCUS:
            if (!value) Close();
            if (FrameIsValid(hdr->frameId)) FrameInvalidate(hdr->frameId);
            break;
        case FRAME_MSG_MOUSE_DOWN:
            if (mouse->button) break;
            if (GetList())
                Close();
            else
                OpenByPlayer();
            break;
        case FRAME_MSG_MOUSE_MOVE:
            if (mouse->buttonState & 1)
                if (const u32 row = HitList(*mouse); row != NONE) CtlListSelect(GetList(), row);
            break;
        case FRAME_MSG_MOUSE_UP:
            // A gamepad's pointer jumps into the list while the button is still held.
            if (!mouse->button && !(mouse->flags & EVENT_MOUSE_GAMEPAD)) ChooseAndClose(HitList(*mouse));
            break;
        case FRAME_MSG_NOTIFY:
            OnListNotify(*static_cast<const FrameMsgNotify*>(msg));
            break;
        case FRAME_MSG_SHOW:
            if (!value) Close();
            break;
        case FRAME_MSG_LAYOUT:
            OnLayout(*static_cast<const FrameMsgLayout*>(msg));
            break;
        case FRAME_MSG_MEASURE: {
            const auto& measure = *static_cast<const FrameMsgMeasure*>(msg);
            *measure.size = Measure(measure.maxSize);
            break;
        }
        case FRAME_MSG_TEXT_STYLE:
            FrameInvalidate(m_frameId);
            FrameInvalidateSize(m_frameId);
            break;
        case FRAME_MSG_TEXT_READY:
            OnTextReady(*static_cast<const FrameMsgTextReady*>(msg));
            break;
        case FRAME_MSG_TIMER:
            m_typed.clear();
            break;
        case FRAME_MSG_LANGUAGE: {
            TArray<u32> tags;  // a text that comes at once may sort the entries
            for (Item& item : m_items)
                tags.Add(item.tag = s_nextTag++);
            for (const u32 tag : tags)
                Decode(*std::ranges::find(m_items, tag, &Item::tag));
            break;
        }

        case CTL_DROPLIST_MSG_ADD_ITEM:
        case CTL_DROPLIST_MSG_ADD_DISABLED_ITEM:
            AddItem(*static_cast<const AddItemMsg*>(msg), hdr->msgId == CTL_DROPLIST_MSG_ADD_ITEM);
            break;
        case CTL_DROPLIST_MSG_CLEAR:
            Close();
            if (!FrameIsValid(hdr->frameId)) break;
            m_items.clear();
            m_selection = NONE;
            OnItemsChanged();
            break;
        case CTL_DROPLIST_MSG_CLOSE_LIST:
            Close();
            break;
        case CTL_DROPLIST_MSG_GET_ITEM_COUNT:
            *static_cast<u32*>(out) = Count();
            break;
        case CTL_DROPLIST_MSG_GET_SELECTION:
            *static_cast<u32*>(out) = m_selection;
            break;
        case CTL_DROPLIST_MSG_GET_ITEM_TEXT: {
            const auto& get = *static_cast<const ItemTextMsg*>(msg);
            ASSERT(get.index < Count());
            StrCopy(get.text, m_items[get.index].text.c_str(), get.maxChars);
            break;
        }
        case CTL_DROPLIST_MSG_GET_ITEM_DATA:
            ASSERT(value.Value() < Count());
            *static_cast<u32*>(out) = m_items[value.Value()].data;
            break;
        case CTL_DROPLIST_MSG_OPEN_LIST:
            if (GetList()) break;
            Open();
            if (FrameIsValid(hdr->frameId) && HasKeys()) FrameSetFocus(hdr->frameId);
            break;
        case CTL_DROPLIST_MSG_SET_MAX_LIST_HEIGHT:
            m_maxListHeight = *static_cast<const f32*>(msg);
            if (GetList()) FrameInvalidateLayout(m_frameId);
            break;
        case CTL_DROPLIST_MSG_SELECT:
            Select(value.Value() == NONE ? Count() - 1 : value.Value());
            break;
        case CTL_DROPLIST_MSG_SET_SORT_FUNC:
            if (CtlChange(&m_sortFunc, value.As<bool(const char16_t*, u32, const char16_t*, u32)>())) Sort();
            break;
        case CTL_DROPLIST_MSG_SET_ITEM_DATA: {
            const auto& set = *static_cast<const ItemDataMsg*>(msg);
            const u32 index = set.index == NONE ? Count() - 1 : set.index;
            ASSERT(index < Count());
            m_items[index].data = set.data;
            break;
        }
        case CTL_DROPLIST_MSG_DRAW_TEXT:
            FrameAddTextRecord(m_frameId, *static_cast<const FrameMsgText*>(msg));
            break;
        default:
            break;
    }
    return FrameDefProc(hdr, msg, out);
}

// ---- Entries ----

void CDropList::AddItem(const AddItemMsg& add, bool isEnabled) {
    m_items.push_back({s_nextTag++, add.data, isEnabled, false, add.text, {}});
    if (GetList()) FillList();
    Decode(m_items.back());
}

void CDropList::Decode(Item& item) {
    item.isDecoded = false;
    item.text.clear();
    const std::u16string codedText = item.codedText;  // the entry may move before this returns
    FrameDecodeText(m_frameId, codedText.c_str(), item.tag);
}

void CDropList::OnTextReady(const FrameMsgTextReady& ready) {
    const auto item = std::ranges::find(m_items.rbegin(), m_items.rend(), ready.tag, &Item::tag);  // mostly the newest
    if (item == m_items.rend() || item->isDecoded) return;
    item->isDecoded = true;
    item->text = ready.text;
    Sort();
    OnItemsChanged();
}

void CDropList::OnItemsChanged() {
    FrameInvalidate(m_frameId);
    FrameInvalidateSize(m_frameId);
}

void CDropList::Sort() {
    if (!m_sortFunc) return;
    std::ranges::stable_sort(m_items, [this](const Item& a, const Item& b) {
        return a.isDecoded && b.isDecoded && m_sortFunc(b.text.c_str(), b.data, a.text.c_str(), a.data);
    });
    FrameInvalidate(m_frameId);
    if (GetList()) FillList();
}

bool CDropList::Select(u32 index) {
    ASSERT(index == NONE || index < Count());
    if (!CtlChange(&m_selection, index)) return false;
    FrameInvalidate(m_frameId);
    if (const FrameId listId = GetList()) CtlListSelect(listId, index);
    return true;
}

// By the player.
void CDropList::Choose(u32 index) {
    if (Select(index)) FrameNotify(m_frameId, CTL_DROPLIST_NOTIFY_SELECT, index);
}

// ---- The open list ----

void CDropList::Open() {
    if (FrameGetChild(m_frameId, CTL_LIST)) return;  // the last one is still closing
    const FrameMsgProc listProc = GetMetrics().listProc;
    const FrameId listId = FrameCreate(m_frameId, LIST_STYLES, CTL_LIST, listProc ? listProc : CtlDropListItemProc);
    if (!FrameIsValid(listId)) return;  // closed by what the end of another menu has set off
    FrameSubclass(listId, CtlDropListHoverProc);
    FillList();
    if (HasKeys()) return FrameRegisterChar(m_frameId, FRAME_KEY_PRIORITY);
    for (const u32 key : {KEY_UP, KEY_DOWN, KEY_ENTER, KEY_KEYPAD_ENTER})
        FrameRegisterKey(listId, key, FRAME_KEY_PRIORITY);
}

void CDropList::FillList() {
    const FrameId listId = GetList();
    const u32 style = m_styles & CTL_DROPLIST_STYLE_ITEM_TEXT_FLAG ? CTL_LIST_ITEM_STYLE_TEXT_FLAG : 0;
    CtlListClear(listId);
    for (const Item& item : m_items) {
        const CtlListItem row{.fieldMask = CtlListItem::FIELD_TEXT | CtlListItem::FIELD_STYLE,
                              .style = style | (item.isEnabled ? 0 : CTL_LIST_ITEM_STYLE_DISABLED),
                              .text = item.codedText.c_str()};
        CtlListInsertRow(listId, {&row, 1});
    }
    if (m_selection != NONE) CtlListSelect(listId, m_selection);
}

void CDropList::OpenByPlayer() {
    const FrameId id = m_frameId;
    Open();
    if (FrameIsValid(id)) FrameNotify(id, CTL_DROPLIST_NOTIFY_OPEN);
}

void CDropList::Close() {
    const FrameId listId = GetList();
    if (listId) FrameDestroy(listId);
}

void CDropList::OnListNotify(const FrameMsgNotify& notify) {
    const FrameId id = m_frameId;
    switch (notify.notifyId) {
        case FRAME_NOTIFY_CREATE:
        case FRAME_NOTIFY_DESTROY:
            FrameInvalidate(id);
            FrameInvalidateLayout(id);
            if (notify.notifyId == FRAME_NOTIFY_CREATE || FrameIsDestroying(id)) break;
            if (HasKeys()) FrameReleaseKeys(id);
            FrameNotify(id, CTL_DROPLIST_NOTIFY_CLOSE);
            break;
        case CTL_LIST_NOTIFY_ACTIVATE:
        case CTL_LIST_NOTIFY_SECONDARY:
            ChooseAndClose(notify.param.As<const CtlListRowPoint>()->row);
            break;
        default:
            break;
    }
}

void CDropList::ChooseAndClose(u32 index) {
    if (index >= Count() || !m_items[index].isEnabled) return;
    const FrameId id = m_frameId;
    Choose(index);
    if (FrameIsValid(id)) Close();
}

void CDropList::OnLayout(const FrameMsgLayout& layout) {
    const FrameId listId = GetList();
    if (!listId) return;
    const CtlDropListMetrics metrics = GetMetrics();
    const Rect4f& box = layout.frameRect;
    // Below the box, or above it when there is no room. A long list takes the better side and scrolls.
    const f32 bottom = FrameMapPoint(m_frameId, {box.left, box.bottom}, FRAME_ROOT).y + metrics.belowOffset;
    const f32 roomAbove = FrameGetScreenSize().height - bottom - box.Height() - metrics.aboveOffset;
    const f32 wanted = FrameMeasure(listId, {box.Width(), m_maxListHeight}).height;
    const f32 height = std::min(wanted, std::max({bottom, roomAbove, 1.0f}));
    const f32 y = height <= bottom ? box.bottom - height + metrics.belowOffset : box.top + metrics.aboveOffset;
    FrameSetRect(listId, {box.left + metrics.leftOffset, y},
                 {box.Width() - metrics.leftOffset + metrics.widthExtra, height});
}

// ---- Keys ----

// The next enabled entry in that direction; without one the index itself.
u32 CDropList::FindEnabled(u32 index, bool forward) const {
    u32 next = index;
    for (u32 left = Count(); left; --left) {
        next = forward ? next + 1 : (next == NONE ? Count() : next) - 1;  // none + 1 is the first
        if (next >= Count()) break;
        if (m_items[next].isEnabled) return next;
    }
    return index;
}

bool CDropList::OnKey(u32 key) {
    const bool isOpen = GetList();
    switch (key) {
        case KEY_ESCAPE:
        case KEY_ENTER:
        case KEY_KEYPAD_ENTER:
            Close();
            return isOpen;
        case KEY_DOWN:
        case KEY_RIGHT:
            if (isOpen)
                Choose(FindEnabled(m_selection, true));
            else
                OpenByPlayer();
            return true;
        case KEY_UP:
        case KEY_LEFT:
            if (isOpen) Choose(FindEnabled(m_selection, false));
            return isOpen;
        default:
            return isOpen && key != KEY_TAB;  // what it types looks for an entry
    }
}

bool CDropList::OnChar(char16_t ch) {
    if (!HasKeys() || !GetList()) return false;
    if (m_typed.empty() && ch <= u' ') return true;  // of the key that has opened it
    if (m_typed.size() < TYPE_AHEAD_CHARS) m_typed += ch;
    FrameRestartTimer(m_frameId, TYPE_AHEAD_TIMER, TYPE_AHEAD_SECONDS);
    for (u32 index = 0; index < Count(); ++index) {
        const Item& item = m_items[index];
        if (!item.isEnabled || StrCmpI(item.text.c_str(), m_typed.c_str(), static_cast<u32>(m_typed.size()))) continue;
        Choose(index);
        break;
    }
    return true;
}

// ---- Mouse ----

u32 CDropList::HitList(const FrameMsgMouse& mouse) const {
    const FrameId listId = GetList();
    u32 row = CTL_LIST_INDEX_NULL;
    if (listId) CtlListHitTest(listId, FrameMapPoint(m_frameId, mouse.point, listId), &row, nullptr);
    return row;
}

// ---- The box ----

void CDropList::DrawBox(const FrameMsgDrawPart& part) const {
    const Rect4f& rect = part.rect;
    const f32 middle = rect.right - rect.Height();
    CtlAddColor(m_frameId, {middle, rect.bottom, rect.right, rect.top}, GetList() ? OPEN_BUTTON : CLOSED_BUTTON,
                part.layer);
    CtlAddColor(m_frameId, {rect.left, rect.bottom, middle, rect.top}, FIELD, part.layer);
}

void CDropList::Draw(const FrameMsgDraw& draw) const {
    if (!CtlIsLayer(draw, FRAME_TEXT_LAYER) || m_selection == NONE || !m_items[m_selection].isDecoded) return;
    FrameSendTextMsg(m_frameId, CTL_DROPLIST_MSG_DRAW_TEXT, m_items[m_selection].text.c_str(), STR_ALL, draw.clientRect,
                     FRAME_TEXT_SINGLE_LINE | FRAME_TEXT_VALIGN_CENTER, 0);
}

Size2f CDropList::Measure(Size2f maxSize) const {
    const f32 lineHeight = FrameGetTextHeight(m_frameId);
    Size2f size{lineHeight, lineHeight};
    for (const Item& item : m_items) {
        if (!item.text.empty())
            size.width = std::max(
                size.width, FrameMeasureText(m_frameId, item.text.c_str(), STR_ALL,
                                             {0, 0, maxSize.width, maxSize.height}, 0, FRAME_TEXT_STYLE_DEFAULT, 0)
                                .width);
    }
    return size;
}

}  // namespace

u32 CtlDropListProc(const FrameHdr* hdr, const void* msg, void* out) {
    return CtlProc<CDropList>(hdr, msg, out);
}

u32 CtlDropListItemProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_CLASS_CREATE) {
        *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlListProc;
        return 0;
    }
    if (hdr->msgId == FRAME_MSG_DRAW_PART) {
        const auto& part = *static_cast<const FrameMsgDrawPart*>(msg);
        if (!part.part) CtlDrawColorPart(hdr->frameId, part, FIELD);
    }
    return FrameDefProc(hdr, msg, out);
}

void CtlDropListAddItem(FrameId frameId, const char16_t* text, u32 data) {
    ASSERT(text);
    const AddItemMsg add{text, data};
    FrameSendMsg(frameId, CTL_DROPLIST_MSG_ADD_ITEM, &add);
}
void CtlDropListAddDisabledItem(FrameId frameId, const char16_t* text, u32 data) {
    ASSERT(text);
    const AddItemMsg add{text, data};
    FrameSendMsg(frameId, CTL_DROPLIST_MSG_ADD_DISABLED_ITEM, &add);
}
void CtlDropListClear(FrameId frameId) {
    FrameSendMsg(frameId, CTL_DROPLIST_MSG_CLEAR);
}
u32 CtlDropListGetItemCount(FrameId frameId) {
    return CtlAsk<u32>(frameId, CTL_DROPLIST_MSG_GET_ITEM_COUNT);
}
void CtlDropListGetItemText(FrameId frameId, u32 index, u32 maxChars, char16_t* text) {
    ASSERT(text);
    const ItemTextMsg get{index, maxChars, text};
    FrameSendMsg(frameId, CTL_DROPLIST_MSG_GET_ITEM_TEXT, &get);
}
u32 CtlDropListGetItemData(FrameId frameId, u32 index) {
    return CtlAsk<u32>(frameId, CTL_DROPLIST_MSG_GET_ITEM_DATA, index);
}
void CtlDropListSetItemData(FrameId frameId, u32 index, u32 data) {
    const ItemDataMsg set{index, data};
    FrameSendMsg(frameId, CTL_DROPLIST_MSG_SET_ITEM_DATA, &set);
}
u32 CtlDropListGetSelection(FrameId frameId) {
    return CtlAsk<u32>(frameId, CTL_DROPLIST_MSG_GET_SELECTION);
}
void CtlDropListSelect(FrameId frameId, u32 index) {
    FrameSendMsg(frameId, CTL_DROPLIST_MSG_SELECT, index);
}
void CtlDropListSetSortFunc(FrameId frameId, CtlDropListSortFunc func) {
    FrameSendMsg(frameId, CTL_DROPLIST_MSG_SET_SORT_FUNC, func);
}
void CtlDropListSetMaxListHeight(FrameId frameId, f32 height) {
    FrameSendMsg(frameId, CTL_DROPLIST_MSG_SET_MAX_LIST_HEIGHT, &height);
}
void CtlDropListOpenList(FrameId frameId) {
    FrameSendMsg(frameId, CTL_DROPLIST_MSG_OPEN_LIST);
}
void CtlDropListCloseList(FrameId frameId) {
    FrameSendMsg(frameId, CTL_DROPLIST_MSG_CLOSE_LIST);
}
bool CtlDropListIsOpen(FrameId frameId) {
    ASSERT(frameId);
    return GetOpenList(frameId);
}
