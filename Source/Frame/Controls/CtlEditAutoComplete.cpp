/*
 * Completes what the player types from a set of words and offers the matches in a popup list. The
 * words are kept here, while the list is built from them when it is needed and destroyed on blur
 * or choice. A change by the player filters the items by prefix, and then the rest of the first
 * match is put into the edit, selected. Arrow keys walk the shown items and put their text into
 * the edit, with the typed text kept aside to return to. Texts set from here raise no change
 * notification, so neither path starts the filtering again.
 */
#include "Frame/Controls/CtlEditAutoComplete.h"

#include <algorithm>
#include <string>

#include "Base/Hash.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlInternal.h"
#include "Frame/Controls/CtlPacked.h"
#include "Frame/Controls/CtlTextSelectable.h"
#include "Frame/Controls/CtlView.h"

namespace {

// Starts hidden: ShowList decides after each change whether there is anything to show. The place
// comes from OnLayout.
constexpr u32 LIST_STYLES =
    FRAME_STYLE_HIDDEN | FRAME_STYLE_POPUP | FRAME_STYLE_PARENT_LAYOUT | CTL_VIEW_STYLE_SCROLL_ON_RIGHT;
// Hidden until the text is decoded, since ShowItem can't compare a text that is still empty.
constexpr u32 ITEM_STYLES = FRAME_STYLE_HIDDEN | CTL_TEXT_SELECTABLE_STYLE_ACTIVATE_ON_RELEASE |
                            CTL_TEXT_SELECTABLE_STYLE_SINGLE_LINE | CTL_TEXT_SELECTABLE_STYLE_SELECT_ON_HOVER;

// The key points into codedText, so a word stays at its address and its text isn't changed while
// it is in the table.
struct CtlEditAutoCompleteWord : StrKeyI {
    std::u16string codedText;
    u32 id;  // of its item in the list
    u32 generation;
    THashLink m_hashLink;
};

std::u16string TextOfItem(FrameId itemId) {
    TArray<char16_t> text;
    CtlTextSelectableGetText(itemId, &text);
    return text.Data();
}

// Ignores case. An empty start fits every text, and a text shorter than start doesn't fit.
bool BeginsWith(const std::u16string& text, const std::u16string& start) {
    return !StrCmpI(text.c_str(), start.c_str(), static_cast<u32>(start.size()));
}

class CAutoComplete {
public:
    CAutoComplete(const FrameHdr* hdr) : m_frameId(hdr->frameId), m_styles(hdr->styles) {}
    // Deleting a word also unlinks it, so Head moves on until the table is empty.
    ~CAutoComplete() {
        while (CtlEditAutoCompleteWord* word = m_words.Head())
            delete word;
    }
    void OnCreate(FrameParam) {}
    u32 OnMsg(const FrameHdr* hdr, const void* msg, void* out);

private:
    // Looked up each time and not stored, because the list can close without this class having
    // asked for it.
    FrameId GetList() const { return FrameGetChild(m_frameId, CHILD_CANDIDATE_LIST); }
    bool ShowsAll() const { return m_styles & CTL_EDIT_AUTO_STYLE_SHOW_ALL; }
    std::u16string GetText() const;
    CtlEditAutoCompleteMetrics GetMetrics() const;

    FrameId CreateList();  // 0: it has closed at once, perhaps with the edit
    void AddItem(FrameId listId, FrameMsgProc itemProc, const CtlEditAutoCompleteWord& word) {
        CtlFrameListAddItem(listId, ITEM_STYLES, word.id, itemProc, word.codedText.c_str());
    }
    void ShowItem(FrameId itemId, const std::u16string& typed);
    void ShowList();
    void SetWords(const CtlEditAutoCompleteWords& words);
    void OnChanged();
    void OnItem(const FrameMsgNotify& item);
    void Move(bool forward);
    void ScrollTo(u32 code);
    void OnLayout(const FrameMsgLayout& layout);

    const FrameId m_frameId;
    const u32 m_styles;
    std::u16string m_typed;  // without what was completed
    THash<CtlEditAutoCompleteWord, StrKeyI> m_words{&CtlEditAutoCompleteWord::m_hashLink};
    // Counts up for each new word. A word keeps its number as item code through every list that is
    // built.
    u32 m_nextId = 0;
    u32 m_generation = 0;
};

u32 CAutoComplete::OnMsg(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        // Up and Down end here, even without a list, and don't reach the default handling.
        case FRAME_MSG_KEY_DOWN: {
            const u32 key = static_cast<const FrameMsgKey*>(msg)->key;
            if (key != KEY_DOWN && key != KEY_UP) break;
            Move(key == KEY_DOWN);
            return 0;
        }
        case FRAME_MSG_FOCUS:
            if (!FrameParam(msg))
                FrameDestroy(GetList());
            else if (ShowsAll() && !GetList())
                CreateList();
            break;
        case FRAME_MSG_NOTIFY: {
            const auto& notify = *static_cast<const FrameMsgNotify*>(msg);
            if (notify.childCode == CHILD_CANDIDATE_LIST && notify.notifyId == CTL_FRAME_LIST_NOTIFY_ITEM)
                OnItem(*notify.param.As<const FrameMsgNotify>());
            break;
        }
        // Comes for edits by the player only. CtlEditSetText doesn't raise it, or a completion
        // would call OnChanged again.
        case FRAME_MSG_NOTIFY_SELF:
            if (static_cast<const FrameMsgNotify*>(msg)->notifyId == CTL_EDIT_NOTIFY_CHANGED) OnChanged();
            break;
        case FRAME_MSG_LAYOUT:
            OnLayout(*static_cast<const FrameMsgLayout*>(msg));
            break;
        case CTL_EDIT_AUTO_MSG_SET_WORDS:
            SetWords(*static_cast<const CtlEditAutoCompleteWords*>(msg));
            break;
        default:
            break;
    }
    return FrameDefProc(hdr, msg, out);
}

std::u16string CAutoComplete::GetText() const {
    // The size leaves out the terminator and the call counts it: for 5 characters it gets 6, and
    // the last lands on the string's own terminator.
    std::u16string text(CtlEditGetTextLength(m_frameId), u'\0');
    CtlEditGetText(m_frameId, static_cast<u32>(text.size()) + 1, text.data());
    return text;
}

CtlEditAutoCompleteMetrics CAutoComplete::GetMetrics() const {
    // The stock procs are preset, so a skin that doesn't answer still gets a working list.
    CtlEditAutoCompleteMetrics metrics{CtlTextSelectableProc, CtlViewProc};
    FrameSendMsg(m_frameId, CTL_EDIT_AUTO_MSG_GET_STYLE, {}, &metrics);
    return metrics;
}

// ---- The list ----

FrameId CAutoComplete::CreateList() {
    ASSERT(!GetList());
    const CtlEditAutoCompleteMetrics metrics = GetMetrics();
    const CtlViewChildCreate page{0, CtlFrameListSelectProc, {}};
    // Escape closes a menu and goes no further. A list that is always there must not keep it from the edit.
    const u32 styles = LIST_STYLES | (ShowsAll() ? 0 : FRAME_STYLE_EPHEMERAL);
    const FrameId listId = FrameCreate(m_frameId, styles, CHILD_CANDIDATE_LIST, metrics.listProc, &page);
    if (!FrameIsValid(listId)) return 0;  // by what the end of another menu has set off
    FrameSetLayer(listId, -1);
    for (const CtlEditAutoCompleteWord* word = m_words.Head(); word; word = m_words.Next(word))
        AddItem(listId, metrics.itemProc, *word);
    CtlFrameListSetSortFunc(listId, [](FrameId a, FrameId b) { return CtlTextSelectableCompare(a, b) > 0; });
    ShowList();
    return listId;
}

// Replaces the whole set by marking and sweeping. After {a, b} in generation 1, a call with {b, c}
// marks b with 2 and adds c with 2; a still has 1 and is deleted. Words that stay keep their id
// and their item, so an open list isn't rebuilt.
void CAutoComplete::SetWords(const CtlEditAutoCompleteWords& words) {
    const FrameMsgProc itemProc = GetMetrics().itemProc;
    const FrameId listId = GetList();
    ++m_generation;
    std::u16string_view strings(words.strings, words.chars);
    while (!strings.empty()) {
        std::u16string text(CtlTakeString(&strings));
        if (text.empty()) continue;
        // Also catches a string given twice in one call, which is only marked again.
        if (CtlEditAutoCompleteWord* known = m_words.Find({text.c_str()})) {
            known->generation = m_generation;
            continue;
        }
        auto* word = new CtlEditAutoCompleteWord{{}, std::move(text), m_nextId++, m_generation, {}};
        // Set after the text has moved into the word, as a short string lies inside the object and
        // its address changes with the move. Add needs the key in place.
        word->StrKeyI::text = word->codedText.c_str();
        m_words.Add(word);
        if (listId) AddItem(listId, itemProc, *word);
    }
    for (CtlEditAutoCompleteWord *word = m_words.Head(), *next; word; word = next) {
        // Taken first, because word may be gone at the end of the pass.
        next = m_words.Next(word);
        if (word->generation == m_generation) continue;
        if (listId) CtlFrameListDeleteItem(listId, word->id);
        delete word;
    }
    if (listId) ShowList();
}

// Shows the word if it begins with what was typed. One that is still being decoded keeps its state.
void CAutoComplete::ShowItem(FrameId itemId, const std::u16string& typed) {
    const std::u16string text = TextOfItem(itemId);
    if (text.empty()) return;
    CtlFrameListShowItem(GetList(), static_cast<u32>(FrameGetChildCode(itemId)), BeginsWith(text, typed));
}

void CAutoComplete::ShowList() {  // unless it is empty
    const FrameId listId = GetList();
    FrameId firstId = 0;
    // firstId stays 0 when no item is shown, and so hides the list.
    CtlFrameListGetRelatedShownItem(listId, CTL_FRAME_LIST_FIRST, 0, &firstId, nullptr);
    FrameShow(listId, firstId);
}

// Puts the list below the edit, or above it if it would pass the bottom of the root; y grows
// upwards. With the edit from 100 to 120 in root coordinates, a height of 150 and no offsets, y
// would be -50, so it becomes 120.
void CAutoComplete::OnLayout(const FrameMsgLayout& layout) {
    const FrameId listId = GetList();
    if (!listId) return;
    const CtlEditAutoCompleteMetrics metrics = GetMetrics();
    const Rect4f& edit = layout.frameRect;
    const f32 width = std::max(0.0f, edit.Width() - metrics.offsetX + metrics.extraWidth);
    const f32 height = FrameMeasure(listId, {width, metrics.maxHeight}).height;
    Coord2f position{edit.left + metrics.offsetX, edit.bottom + metrics.offsetBelow - height};
    if (FrameMapPoint(m_frameId, position, FRAME_ROOT).y < 0) position.y = edit.top + metrics.offsetAbove;
    FrameSetRect(listId, position, {width, height});
}

// ---- The player ----

void CAutoComplete::OnChanged() {
    // m_typed is renewed before any return, since Move restores it and the next change is compared
    // with it.
    const std::u16string typed = GetText(), before = std::exchange(m_typed, typed);
    FrameId listId = GetList();
    if (typed.empty() && !ShowsAll()) return FrameDestroy(listId);
    // Without the focus no list may open: it is the loss of focus that closes it.
    if (!FrameHasFocus(m_frameId)) return;
    if (!listId) {
        listId = CreateList();
        if (!listId) return;
    } else {
        // Items of an existing list are filtered again here. Those of a new one are judged when
        // their decoding is reported.
        const FrameId pageId = CtlViewGetPage(listId);
        for (FrameId itemId = FrameGetRelative(pageId, FRAME_REL_CHILD_FIRST); itemId;
             itemId = FrameGetRelative(pageId, FRAME_REL_CHILD_NEXT, itemId))
            ShowItem(itemId, typed);
    }
    ShowList();
    // The player erases, or what is selected is on the way to a sign and would end here.
    const CtlEditRange composed = CtlEditGetSelection(m_frameId);
    // After "sw" was completed to "sword", Backspace removes the selected "ord" and leaves "sw",
    // equal to before. Completing again would make erasing impossible.
    if (BeginsWith(before, typed) || composed.min != composed.max) return CtlFrameListClearSelection(listId);

    FrameId firstId = 0;
    CtlFrameListGetRelatedShownItem(listId, CTL_FRAME_LIST_FIRST, 0, &firstId, nullptr);
    const std::u16string word = firstId ? TextOfItem(firstId) : std::u16string();
    // Without a match word is empty and the typed text stays.
    if (word.size() < typed.size()) return;
    CtlEditSetText(m_frameId, word.c_str());
    // For "sw" and "sword" the cursor goes to 5 and the selection covers 2 to 5, so the next key
    // replaces the completed part. The length is asked of the edit, which may have cut the word to
    // its limit.
    CtlEditSetSelection(m_frameId, CtlEditGetTextLength(m_frameId), static_cast<u32>(typed.size()));
}

void CAutoComplete::OnItem(const FrameMsgNotify& item) {
    switch (item.notifyId) {
        // The text is read before the list is destroyed, as the item goes with it. The
        // notification comes last, when the edit has its final text, all selected.
        case CTL_TEXT_SELECTABLE_NOTIFY_ACTIVATE:
            CtlEditSetText(m_frameId, TextOfItem(item.frameId).c_str());
            CtlEditSetSelection(m_frameId, CtlEditGetTextLength(m_frameId), 0);
            FrameDestroy(GetList());
            FrameNotify(m_frameId, CTL_EDIT_AUTO_NOTIFY_CHOSEN);
            break;
        case CTL_TEXT_SELECTABLE_NOTIFY_DECODED:
            // The item was sorted in before its text was known, so it needs its place anew.
            CtlFrameListResortItem(GetList(), static_cast<u32>(item.childCode));
            ShowItem(item.frameId, GetText());
            ShowList();
            break;
        default:
            break;
    }
}

// Goes round through the shown items and the typed text. With three items, Down pressed four times
// gives the first, second, third and then what was typed; Up starts at the last. m_typed and the
// filter stay untouched meanwhile.
void CAutoComplete::Move(bool forward) {
    const FrameId listId = GetList();
    if (!listId) return;
    u32 code = 0;
    FrameId itemId = 0;
    if (CtlFrameListGetSelection(listId, &code)) {
        CtlFrameListGetRelatedShownItem(listId, forward ? CTL_FRAME_LIST_NEXT : CTL_FRAME_LIST_PREVIOUS, code, &itemId,
                                        &code);
        if (!itemId) {  // beyond the end there is what was typed
            CtlFrameListClearSelection(listId);
            return CtlEditSetText(m_frameId, m_typed.c_str());
        }
    } else {
        CtlFrameListGetRelatedShownItem(listId, forward ? CTL_FRAME_LIST_FIRST : CTL_FRAME_LIST_LAST, 0, &itemId,
                                        &code);
        if (!itemId) return;
    }
    CtlFrameListSelect(listId, code);
    CtlEditSetText(m_frameId, TextOfItem(itemId).c_str());
    ScrollTo(code);
}

void CAutoComplete::ScrollTo(u32 code) {
    const FrameId listId = GetList(), pageId = CtlViewGetPage(listId);
    Rect4f rect;
    CtlFrameListGetItemRect(listId, code, &rect);
    // Carries the item's rectangle from root coordinates to the page: the page's origin is
    // subtracted and its insets added. With an origin at x 100 and a left inset of 4, a left edge
    // of 110 becomes 14.
    const Coord2f corner = FrameMapPoint(pageId, {}, FRAME_ROOT);
    const Rect4f insets = FrameGetInsets(pageId);
    const f32 x = insets.left - corner.x, y = insets.bottom - corner.y;
    CtlViewScrollToRect(listId, {rect.left + x, rect.bottom + y, rect.right + x, rect.top + y});
}

}  // namespace

u32 CtlEditAutoCompleteProc(const FrameHdr* hdr, const void* msg, void* out) {
    return CtlProc<CAutoComplete, CtlEditProc>(hdr, msg, out);
}

void CtlEditAutoCompleteSetWords(FrameId frameId, std::span<const char16_t> strings) {
    const CtlEditAutoCompleteWords words{strings.data(), 0, static_cast<u32>(strings.size())};
    FrameSendMsg(frameId, CTL_EDIT_AUTO_MSG_SET_WORDS, &words);
}
