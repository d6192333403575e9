/*
 * Wraps the text into lines, shows a page of them and moves the caret and the view across them.
 * The lines aren't kept up to date between events: drawing, keys, the wheel, the scroll bar and
 * hit tests call UpdateView first, which wraps the text again and finds the first shown line from
 * m_displayedChars.min. Scrolling therefore only changes that character, and a moved caret only
 * sets m_followsCursor; the next UpdateView turns them into a view. The area to wrap in is the one
 * that the last Draw has set.
 */
#include <algorithm>

#include "Frame/Controls/CtlEditInternal.h"
#include "Frame/Controls/CtlEditStep.h"
#include "Frame/Controls/CtlScroll.h"

// The edit with many lines. Its view begins at a whole line and is kept as the character there, so that it holds when
// the text wraps in another way.

namespace {

constexpr f32 WHEEL_STEP = 120;
constexpr f32 ENDLESS = 1e7f;

class CCtlEditMl final : public CCtlEdit {
public:
    explicit CCtlEditMl(const FrameHdr* hdr) : CCtlEdit(hdr) {}

private:
    std::optional<u32> HitTest(Coord2f point) override;
    void SetText(const char16_t* text) override;
    void Draw(const FrameMsgDraw& draw) override;
    void OnPostCreate() override;
    void OnKeyDown(const FrameMsgKey& key) override;
    void OnMouseWheel(f32 amount) override;
    void OnNotify(const FrameMsgNotify& notify) override;
    void OnCursorMoved() override;

    void LayOut();
    void UpdateView();
    void ScrollTo(i32 line);
    void MoveByPage(bool forward, bool extendsSelection);
    void MoveInLine(u32 index, u32 line, f32 preferredX, bool extendsSelection);

    u32 CursorLine(u32 index) const;
    u32 EndOf(u32 line) const;  // its last place, before the character that breaks it
    std::u16string_view GetLetters(u32 line) const { return GetLetters(line, EndOf(line)); }
    std::u16string_view GetLetters(u32 line, u32 end) const {
        return m_displayText.substr(m_lines[line].first, end - m_lines[line].first);
    }
    // The last line that begins at or before the index. It relies on the first line beginning at
    // 0, or the subtraction would wrap.
    u32 LineOf(u32 index) const {
        return static_cast<u32>(std::ranges::upper_bound(m_lines, index, {}, &CtlEditLine::first) - m_lines.begin()) -
               1;
    }

    // UpdateView makes these anew whenever they are needed. There is always a line, and together the lines hold every
    // place of the text.
    std::u16string_view m_displayText;
    TArray<CtlEditLine> m_lines;
    u32 m_firstShown = 0;
    u32 m_page = 1;       // lines that are shown
    u32 m_lastFirst = 0;  // the first one when the text is scrolled to its end

    Rect4f m_textArea;
    // min carries the scroll position from one layout to the next; max is only derived from the
    // shown lines.
    CtlEditRange m_displayedChars;
    // Used up by the next UpdateView, so that the user can then scroll away from the caret.
    bool m_followsCursor = false;
    // A place where a line breaks inside a word belongs to two lines. The caret is on the upper one.
    bool m_isAtLineEnd = false;
    bool m_takesX = true;  // from the caret; else Up and Down go on at the x that they started from
    f32 m_preferredX = 0;
    CtlEditStepAccumulator m_wheel{WHEEL_STEP, CtlEditStepAccumulator::RESET_ON_TURN};
};

void CCtlEditMl::OnPostCreate() {
    const FrameId scrollFrameId = FrameCreate(m_frameId, 0, CTL_EDIT_CHILD_SCROLL, GetChildProcs().scrollProc);
    // The scroll bar is created even if it isn't wanted and then hidden, because Draw insists on
    // having the child.
    if (m_styles & CTL_EDIT_STYLE_NO_SCROLLBAR) FrameShow(scrollFrameId, false);
    FrameLayoutAdd(m_frameId, CTL_EDIT_CHILD_SCROLL, FRAME_LAYOUT_PARENT | FRAME_LAYOUT_RIGHT);
    FrameSetMouseFlags(m_frameId, FRAME_MOUSE_WHEEL, 0);
    CCtlEdit::OnPostCreate();
}

void CCtlEditMl::SetText(const char16_t* text) {
    AssignText(text, 0);
    m_displayedChars = {};
    m_followsCursor = m_isAtLineEnd = false;
    m_takesX = true;
}

void CCtlEditMl::OnCursorMoved() {
    m_followsCursor = m_takesX = true;
    m_isAtLineEnd = false;
}

// ---- Lines ----

void CCtlEditMl::LayOut() {
    m_displayText = GetDisplayText();
    const u32 length = static_cast<u32>(m_displayText.size());
    // One buffer for all edits, so it has to be emptied here and holds good only until the next
    // layout.
    static TArray<FrameTextLine> laidOut;
    laidOut.Truncate(0);
    FrameTextParams params{.flags = FRAME_TEXT_PARAM_LINE_DATA, .lineData = &laidOut};
    if (length)
        FrameMeasureText(m_frameId, m_displayText.data(), length, {m_textArea.left, -ENDLESS, m_textArea.right, 0}, 0,
                         FRAME_TEXT_STYLE_DEFAULT, 0, &params);
    m_lines.Truncate(0);
    u32 first = 0;
    for (const FrameTextLine& line : laidOut) {
        m_lines.Add({first, first + line.charsUsed, {}});
        first += line.charsUsed;
    }
    // Behind a last break there is an empty line, and in a very narrow area there is a rest that doesn't fit.
    if (first < length || !length || m_displayText.back() == '\n') m_lines.Add({first, length, {}});
}

u32 CCtlEditMl::CursorLine(u32 index) const {
    const u32 line = LineOf(index);
    return line && m_isAtLineEnd && m_lines[line].first == index && EndOf(line - 1) == index ? line - 1 : line;
}

u32 CCtlEditMl::EndOf(u32 line) const {
    const u32 end = m_lines[line].end;
    return line + 1 < m_lines.Count() && end > m_lines[line].first && m_displayText[end - 1] <= ' ' ? end - 1 : end;
}

// ---- The view ----

void CCtlEditMl::UpdateView() {
    LayOut();
    const f32 gap = 2 * FrameGetPixelSize(), height = FrameGetTextHeight(m_frameId), advance = height + gap;
    const u32 count = m_lines.Count();
    // The last line needs no gap below it, so one gap is added to the height. With lines of 16, a
    // gap of 2 and an area of 70, (70 + 2) / 18 makes 4 lines. The small addition keeps a line
    // that just fits from being lost to rounding.
    const f32 fitting = (m_textArea.Height() + gap) / advance + 0.01f;
    m_page = static_cast<u32>(std::clamp(fitting, 1.0f, static_cast<f32>(count)));
    m_lastFirst = count - m_page;
    // The line that now holds the character kept from before comes first, however the text wraps;
    // near the end the limit keeps the page full.
    u32 first = std::min(LineOf(m_displayedChars.min), m_lastFirst);
    if (std::exchange(m_followsCursor, false)) {
        const u32 line = CursorLine(GetVisualIndices().cursorIndex);
        if (line + 1 == first)
            first = line;
        else if (line == first + m_page)
            ++first;
        else if (line < first || line > first + m_page)
            first = std::min(line - std::min(line, m_page / 2), m_lastFirst);
    }
    m_firstShown = first;
    m_displayedChars = {m_lines[first].first, m_lines[first + m_page - 1].end};
    // Only shown lines get a rectangle; those of the others stay empty and must not be used.
    for (u32 line = first; line < first + m_page; ++line) {
        const f32 top = m_textArea.top - static_cast<f32>(line - first) * advance;
        m_lines[line].rect = {m_textArea.left, top - height, m_textArea.right, top};
    }
}

// Takes a signed line because callers pass places before the beginning or behind the end, and
// limits them here. It needs the lines of a fresh UpdateView; the view itself changes with the
// next one.
void CCtlEditMl::ScrollTo(i32 line) {
    const u32 first = static_cast<u32>(std::clamp(line, 0, static_cast<i32>(m_lastFirst)));
    if (first == m_firstShown) return;
    m_displayedChars.min = m_lines[first].first;
    FrameInvalidate(m_frameId);
}

void CCtlEditMl::OnMouseWheel(f32 amount) {
    const f32 steps = m_wheel.Add(amount);
    if (!steps) return;
    UpdateView();
    // One line per message, however many steps have come together.
    ScrollTo(static_cast<i32>(m_firstShown) + (steps < 0 ? 1 : -1));
}

void CCtlEditMl::OnNotify(const FrameMsgNotify& notify) {
    if (notify.childCode != CTL_EDIT_CHILD_SCROLL || notify.notifyId < FRAME_NOTIFY_EX) return;
    UpdateView();
    const i32 first = static_cast<i32>(m_firstShown), page = static_cast<i32>(m_page);
    switch (notify.notifyId) {
        case CTL_SCROLL_NOTIFY_LINE_FORWARD:
            return ScrollTo(first + 1);
        case CTL_SCROLL_NOTIFY_LINE_BACK:
            return ScrollTo(first - 1);
        case CTL_SCROLL_NOTIFY_PAGE_FORWARD:
            return ScrollTo(first + page);
        case CTL_SCROLL_NOTIFY_PAGE_BACK:
            return ScrollTo(first - page);
        case CTL_SCROLL_NOTIFY_POSITION:
            return ScrollTo(static_cast<i32>(notify.param.Value()));
        default:
            break;
    }
}

// ---- Keys and mouse ----

void CCtlEditMl::MoveInLine(u32 index, u32 line, f32 preferredX, bool extendsSelection) {
    const bool isAtLineEnd = index == m_lines[line].end;
    MoveCursor(index, extendsSelection);
    m_isAtLineEnd = isAtLineEnd;
    m_takesX = false;
    m_preferredX = preferredX;
}

void CCtlEditMl::MoveByPage(bool forward, bool extendsSelection) {
    const u32 behind = m_firstShown + m_page;
    u32 index = forward ? m_text.Length() : 0;
    if (forward && behind < m_lines.Count()) {
        index = m_lines[behind].first;
        ScrollTo(static_cast<i32>(behind));
    } else if (!forward && m_firstShown) {
        const u32 first = m_firstShown - std::min(m_firstShown, m_page);
        index = m_lines[first].first;
        ScrollTo(static_cast<i32>(first));
    }
    MoveCursor(index, extendsSelection);
}

void CCtlEditMl::OnKeyDown(const FrameMsgKey& key) {
    const bool isCtrl = key.modifiers & FRAME_MODIFIER_CTRL, isShift = key.modifiers & FRAME_MODIFIER_SHIFT;
    UpdateView();
    const u32 cursor = m_text.m_cursorIndex, line = CursorLine(cursor);
    const auto moveTo = [&](u32 target) {
        // Going down from x 80 across a line only 30 wide puts the caret at that line's end, but
        // 80 is remembered and counts again on the next line.
        const f32 x = m_takesX ? GetWidth(GetLetters(line, cursor)) : m_preferredX;
        MoveInLine(m_lines[target].first + FitWidth(GetLetters(target), x), target, x, isShift);
    };
    switch (key.key) {
        case KEY_ENTER:
        case KEY_KEYPAD_ENTER:
            if (InsertChar('\n')) Notify(CTL_EDIT_NOTIFY_ENTER);
            return;
        case KEY_HOME:
            if (isCtrl) break;
            return MoveInLine(m_lines[line].first, line, 0, isShift);
        case KEY_END:
            if (isCtrl) break;
            // With the full width as preferred x, Up and Down afterwards keep to the line ends,
            // just as Home keeps them at the beginnings.
            return MoveInLine(EndOf(line), line, m_textArea.Width(), isShift);
        case KEY_UP:
            return moveTo(line ? line - 1 : 0);
        case KEY_DOWN:
            return moveTo(std::min(line + 1, m_lines.Count() - 1));
        case KEY_PAGE_UP:
        case KEY_PAGE_DOWN:
            return MoveByPage(key.key == KEY_PAGE_DOWN, isShift);
        default:
            break;
    }
    CCtlEdit::OnKeyDown(key);
}

std::optional<u32> CCtlEditMl::HitTest(Coord2f point) {
    UpdateView();
    m_takesX = true;
    // The hint isn't part of the text, so no place in it can be an index.
    if (IsHintShown()) return 0;
    for (u32 line = m_firstShown; line < m_firstShown + m_page; ++line) {
        // Going from top to bottom, a point above the text takes the first shown line, and one in
        // a gap takes the line below it. A point below the last line finds none.
        if (m_lines[line].rect.bottom > point.y) continue;
        const u32 index = m_lines[line].first + FindNearest(GetLetters(line), point.x - m_textArea.left);
        m_isAtLineEnd = index == m_lines[line].end;
        return index;
    }
    return std::nullopt;
}

// ---- Drawing ----

void CCtlEditMl::Draw(const FrameMsgDraw& draw) {
    const auto [width, height] = draw.size;
    const FrameId scrollFrameId = FrameGetChild(m_frameId, CTL_EDIT_CHILD_SCROLL);
    ASSERT(scrollFrameId);
    // Has to be set before UpdateView, which wraps to this width. On a frame narrower than the
    // indicator the area becomes empty instead of turned around.
    m_textArea = {std::min(GetIndicatorSpace(), width), 0, width, height};
    if (FrameIsShown(scrollFrameId)) {
        const f32 bar = FrameMeasure(scrollFrameId, {width, height}).width + FrameGetTextHeight(m_frameId) / 4;
        m_textArea.right = std::max(width - bar, m_textArea.left);
    }
    UpdateView();
    const bool isScrolled = m_lastFirst;
    // The scroll position is the first shown line: 12 lines with a page of 5 give a range from 0
    // to 7. If all lines fit, the page covers the whole range and there is nothing to scroll.
    CtlScrollSetPageSize(scrollFrameId, isScrolled ? 1 : m_lines.Count());
    CtlScrollSetRange(scrollFrameId, 0, isScrolled ? m_lastFirst : m_lines.Count() - 1);
    CtlScrollSetPos(scrollFrameId, m_firstShown);

    const auto [min, max] = m_displayedChars;
    if (CtlIsLayer(draw, FRAME_TEXT_LAYER) && max > min) AddText(m_displayText.substr(min, max - min), m_textArea, 0);
    const std::span<const CtlEditLine> shown = m_lines.Span().subspan(m_firstShown, m_page);
    const Indices indices = GetVisualIndices();
    DrawSelection(draw, indices, shown);
    DrawMarks(draw, shown);
    DrawIndicator(draw, height - GetIndicatorSpace() / 2);
    const u32 line = CursorLine(indices.cursorIndex);
    const f32 x = std::min(m_textArea.left + GetWidth(GetLetters(line, indices.cursorIndex)), m_textArea.right);
    // A caret outside the view isn't drawn, but the input method's windows still need an anchor,
    // at the bottom edge.
    if (line < m_firstShown || line >= m_firstShown + m_page) return SetImeAnchor({x, 0});
    const Rect4f& rect = m_lines[line].rect;
    if (indices.isCaretShown) DrawCaret(draw, x, rect.bottom, rect.top);
    SetImeAnchor({x, rect.bottom});
}

}  // namespace

CCtlEdit* CtlEditMlCreate(const FrameHdr* hdr) {
    return new CCtlEditMl(hdr);
}
