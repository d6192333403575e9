#include "Frame/Controls/CtlEdit.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "Base/OsStore.h"
#include "Event/EventInput.h"
#include "Event/EventSecret.h"
#include "Event/OsInput.h"
#include "Frame/Controls/CtlEditInternal.h"
#include "Frame/Controls/CtlImeCand.h"
#include "Frame/Controls/CtlImeReading.h"
#include "Frame/Controls/CtlScroll.h"
#include "Frame/FrInternal.h"

namespace {

constexpr f32 UNLIMITED = 1e7f;  // wider than any text
constexpr f32 SCROLL_STEP = 80;

struct Highlights {
    u32 count;
    const u32* values;
};
struct Selection {
    u32 cursorIndex;
    u32 selectionTermIndex;
};

void DrawPart(FrameId frameId, const FrameMsgDrawPart& part, bool isActive) {
    static constexpr GrColor COLORS[] = {0,          0xFFF0F0F0, 0,          0x80FA3232, 0,
                                         0x80C8C832, 0xFF64C864, 0x8064C864, 0xFF32C8C8, 0x80FA3232,
                                         0x4032C8C8, 0x40C8C832, 0,          0x60A096DC};
    if (part.part == CTL_EDIT_PART_BACKGROUND) {
        const Rect4f rect{part.rect.left + 1, part.rect.bottom + 1, part.rect.right - 1, part.rect.top - 1};
        CtlAddColor(frameId, rect, isActive ? 0xFF555555 : 0xFF464646, part.layer);
    } else if (part.part < std::size(COLORS) && COLORS[part.part]) {
        CtlDrawColorPart(frameId, part, COLORS[part.part]);
    }
}

}  // namespace

CCtlEdit::CCtlEdit(const FrameHdr* hdr) : m_frameId(hdr->frameId), m_styles(hdr->styles), m_text(hdr->styles) {}

CCtlEdit::~CCtlEdit() {
    if (m_styles & CTL_EDIT_STYLE_PASSWORD && FrameHasFocus(m_frameId)) EventSetSecretInput(false);
    EndIme();
    HideOsk();
}

u32 CCtlEdit::OnMsg(const FrameHdr* hdr, const void* msg, void* out) {
    const FrameParam value = msg;
    switch (hdr->msgId) {
        case FRAME_MSG_DRAW_PART:
            DrawPart(m_frameId, *static_cast<const FrameMsgDrawPart*>(msg), !m_isReadOnly && FrameHasFocus(m_frameId));
            return 0;
        case FRAME_MSG_CHAR:
            InsertChar(static_cast<char16_t>(static_cast<const FrameMsgKey*>(msg)->key));
            break;
        case FRAME_MSG_DRAW:
            Draw(*static_cast<const FrameMsgDraw*>(msg));
            break;
        case FRAME_MSG_POST_CREATE:
            OnPostCreate();
            break;
        case FRAME_MSG_GAMEPAD:
            if (static_cast<const FrameMsgGamepad*>(msg)->action == FRAME_GAMEPAD_ACTION_ACCEPT && ShowOsk())
                *static_cast<u32*>(out) = 1;
            break;
        case FRAME_MSG_GET_INSETS:
            *static_cast<Rect4f*>(out) = {4, 4, 4, 4};
            break;
        case FRAME_MSG_KEY_DOWN: {
            const auto& key = *static_cast<const FrameMsgKey*>(msg);
            if (!(key.modifiers & FRAME_MODIFIER_ALT)) {
                // The input method let it through.
                if (key.key > KEY_SHIFT && key.key != KEY_CAPS_LOCK) CompleteComposition();
                OnKeyDown(key);
            }
            if (key.key != KEY_TAB) return 0;
            break;
        }
        case FRAME_MSG_KEY_UP:  // the lock begins with the press, and ends with the release
            if (static_cast<const FrameMsgKey*>(msg)->key == KEY_CAPS_LOCK && FrameHasFocus(m_frameId))
                UpdateCapsHint(FrameIsKeyToggled(KEY_CAPS_LOCK));
            break;
        case FRAME_MSG_FOCUS:
            OnFocus(value.Value());
            break;
        case FRAME_MSG_MOUSE_DOWN:
            OnMouseDown(*static_cast<const FrameMsgMouse*>(msg));
            break;
        case FRAME_MSG_MOUSE_MOVE:
            OnMouseMove(*static_cast<const FrameMsgMouse*>(msg));
            break;
        case FRAME_MSG_MOUSE_WHEEL:
            OnMouseWheel(static_cast<const FrameMsgMouse*>(msg)->amount);
            break;
        case FRAME_MSG_NOTIFY:
            OnNotify(*static_cast<const FrameMsgNotify*>(msg));
            break;
        case FRAME_MSG_LAYOUT:
            OnLayout(*static_cast<const FrameMsgLayout*>(msg));
            break;
        case FRAME_MSG_MEASURE:
            OnMeasure(*static_cast<const FrameMsgMeasure*>(msg));
            break;
        case FRAME_MSG_TEXT_STYLE:
            FrameInvalidate(m_frameId);
            FrameInvalidateSize(m_frameId);
            break;
        case FRAME_MSG_TEXT_READY:
            if (m_hint.OnTextReady(*static_cast<const FrameMsgTextReady*>(msg)) && IsHintShown())
                FrameInvalidate(m_frameId);
            break;
        case FRAME_MSG_LANGUAGE:
            m_hint.OnLanguage(m_frameId);
            break;

        case CTL_EDIT_MSG_IS_READ_ONLY:
            *static_cast<u32*>(out) = m_isReadOnly;
            break;
        case CTL_EDIT_MSG_GET_TEXT:
            GetText(value.Value(), static_cast<char16_t*>(out));
            break;
        case CTL_EDIT_MSG_GET_TEXT_LENGTH:
            *static_cast<u32*>(out) = GetTextLength();
            break;
        case CTL_EDIT_MSG_SET_HIGHLIGHTS: {
            const auto& highlights = *static_cast<const Highlights*>(msg);
            SetHighlights({highlights.values, highlights.count});
            break;
        }
        case CTL_EDIT_MSG_SET_MAX_CHARS:
            m_text.m_maxCharCount = value.Value();
            if (m_text.Length() + 1 < value.Value()) break;
            ApplyLimits(true);
            FrameInvalidate(m_frameId);
            break;
        case CTL_EDIT_MSG_SET_READ_ONLY:
            SetReadOnly(value.Value());
            break;
        case CTL_EDIT_MSG_SET_HINT_TEXT:
            SetHint(static_cast<const char16_t*>(msg));
            break;
        case CTL_EDIT_MSG_SET_SELECTION: {
            const auto& selection = *static_cast<const Selection*>(msg);
            ASSERT(selection.cursorIndex <= m_text.Length());
            ASSERT(selection.selectionTermIndex <= m_text.Length());
            m_text.Select(selection.cursorIndex, selection.selectionTermIndex);
            FrameInvalidate(m_frameId);
            SyncImeSelection();
            break;
        }
        case CTL_EDIT_MSG_GET_SELECTION:
            *static_cast<CtlEditRange*>(out) = {m_text.SelectionStart(), m_text.SelectionEnd()};
            break;
        case CTL_EDIT_MSG_SET_TEXT:
            SetText(static_cast<const char16_t*>(msg));
            break;
        case CTL_EDIT_MSG_ADD_TEXT:
            FrameAddTextRecord(m_frameId, *static_cast<const FrameMsgText*>(msg));
            break;
        default:
            if (hdr->msgId >= FRAME_MSG_IME_CANDIDATE_CHANGE && hdr->msgId <= FRAME_MSG_IME_COMPOSITION)
                OnImeMsg(hdr, msg);
            break;
    }
    return FrameDefProc(hdr, msg, out);
}

void CCtlEdit::OnPostCreate() {
    FrameSetScroll(m_frameId, {});  // so that the text ends at the edit's borders
    FrameSetGamepadFlags(m_frameId,
                         FRAME_GAMEPAD_MSG | FRAME_GAMEPAD_NAVIGABLE | FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP, 0);
}

bool CCtlEdit::Notify(u32 notifyId) {
    const FrameId id = m_frameId;
    FrameNotify(id, notifyId);
    return FrameIsValid(id);
}

CtlEditChildProcs CCtlEdit::GetChildProcs() {
    CtlEditChildProcs procs{CtlImeCandProc, CtlImeReadingProc, CtlScrollProc};
    FrameSendMsg(m_frameId, CTL_EDIT_MSG_GET_CHILD_PROCS, {}, &procs);
    return procs;
}

// ---- The text and what is shown of it ----

void CCtlEdit::GetText(u32 maxChars, char16_t* text) const {
    if (!maxChars) return;
    const u32 length = StrCopyCount(text, m_text.Data(), maxChars);
    if (m_styles & CTL_EDIT_STYLE_MULTIWORD && length && CtlEditIsBlank(text[length - 1])) text[length - 1] = 0;
}

u32 CCtlEdit::GetTextLength() const {
    const u32 length = m_text.Length();
    return m_styles & CTL_EDIT_STYLE_MULTIWORD && length && CtlEditIsBlank(m_text.Data()[length - 1]) ? length - 1
                                                                                                      : length;
}

void CCtlEdit::AssignText(const char16_t* text, u32 cursorIndex) {
    CompleteComposition();
    m_text.Set(text);
    m_text.Select(cursorIndex, cursorIndex);
    ApplyLimits(false);
    FrameInvalidate(m_frameId);
    FrameInvalidateSize(m_frameId);
}

void CCtlEdit::SetText(const char16_t* text) {
    AssignText(text, STR_ALL);
}

void CCtlEdit::SetReadOnly(bool readOnly) {
    CompleteComposition();
    m_isReadOnly = readOnly;
    FrameInvalidate(m_frameId);
}

void CCtlEdit::SetHighlights(std::span<const u32> values) {
    if (std::ranges::equal(values, m_highlights.Span())) return;
    m_highlights.Assign(values);
    FrameInvalidate(m_frameId);
}

void CCtlEdit::SetHint(const char16_t* codedText) {
    m_hint.Clear();
    FrameInvalidate(m_frameId);
    if (!codedText || !*codedText) return;
    FrameSubscribeMsg(m_frameId, FRAME_MSG_LANGUAGE);
    m_hint.SetCoded(m_frameId, codedText);
}

bool CCtlEdit::IsHintShown() const {
    return !m_text.Length() && !m_isComposing && m_hint.GetShown();
}

std::u16string_view CCtlEdit::GetDisplayText() {
    if (IsHintShown()) return m_hint.GetShown();
    if (!(m_styles & CTL_EDIT_STYLE_PASSWORD)) return m_text.View();
    while (m_mask.Count() < m_text.Length())
        m_mask.Add('*');
    return {m_mask.Data(), m_text.Length()};
}

CCtlEdit::Indices CCtlEdit::GetVisualIndices() {
    if (IsHintShown()) {
        const bool isFocus = FrameHasFocus(m_frameId);
        return {{0, isFocus ? StrLen(m_hint.GetShown()) : 0}, 0, 0, false, !m_isReadOnly};
    }
    Indices indices{{m_text.SelectionStart(), m_text.SelectionEnd()},
                    m_text.m_cursorIndex,
                    m_text.m_cursorIndex,
                    false,
                    !m_isReadOnly && !m_text.HasSelection()};
    if (!m_isComposing) return indices;
    if (m_isInterim) {
        indices.cursorIndex = indices.selection.max;
        indices.otherIndex = indices.selection.min;
        indices.isBlinking = true;
        return indices;
    }
    // The clauses that are being converted stand out; before there are any, the caret shows where typing goes on.
    const auto isTarget = [](const FrameImeRun& run) { return run.attribute == 1 || run.attribute == 3; };
    const auto first = std::ranges::find_if(m_clauses, isTarget);
    if (first == m_clauses.end()) return {{}, m_compositionCaret, m_compositionCaret, false, true};
    const FrameImeRun* last = m_clauses.end() - 1;
    while (!isTarget(*last))
        --last;
    return {{first->start, last->end}, first->start, last->end, false, false};
}

// ---- Editing ----

void CCtlEdit::ApplyLimits(bool isFiltered, bool syncs) {
    if (m_text.ApplyLimits(isFiltered, m_isComposing) || syncs) SyncImeText();
}

bool CCtlEdit::OnTextChanged() {
    const FrameId id = m_frameId;
    ShowCaret();
    OnCursorMoved();
    FrameInvalidate(id);
    FrameInvalidateSize(id);
    return FrameIsValid(id) && Notify(CTL_EDIT_NOTIFY_CHANGED);
}

bool CCtlEdit::InsertChar(char16_t ch) {
    if (m_isReadOnly) return true;
    UpdateCapsHint(false);
    if (m_text.GetRoom() < (CtlEditIsFirstOfPair(ch) ? 2u : 1u)) return true;
    const u32 start = m_text.SelectionStart();
    ch = m_text.FilterChar(ch, start ? m_text.Data()[start - 1] : 0, m_text.Data()[m_text.SelectionEnd()]);
    if (!ch) return true;
    CompleteComposition();
    m_text.Replace({&ch, 1});
    ApplyLimits(true);
    return OnTextChanged();
}

void CCtlEdit::Erase(u32 from, u32 to) {
    if (m_isReadOnly) return;
    m_text.Select(to, from);
    m_text.Replace({});
    ApplyLimits(true);
    OnTextChanged();
}

bool CCtlEdit::Copy() {
    if (m_styles & CTL_EDIT_STYLE_PASSWORD) return false;
    const u32 start = m_text.SelectionStart(), end = m_text.SelectionEnd();
    if (IsHintShown())
        OsClipboardSetText(m_hint.GetShown());
    else if (start != end)
        OsClipboardSetText(std::u16string(m_text.View().substr(start, end - start)).c_str());
    else
        return false;
    return true;
}

void CCtlEdit::Paste() {
    if (m_isReadOnly || m_styles & CTL_EDIT_STYLE_NO_PASTE) return;
    const u32 room = m_text.GetRoom();
    if (!room) return;
    TArray<char16_t> pasted;
    std::u16string_view text = OsClipboardGetText(room + 1, &pasted);
    if (!text.empty() && CtlEditIsFirstOfPair(text.back())) text.remove_suffix(1);  // there was no room for the second
    // Whole lines that were copied end with a break, which would be a blank here, and in a password an unseen one.
    if (!(m_styles & CTL_EDIT_STYLE_MULTILINE)) text = text.substr(0, text.find_last_not_of(u"\r\n") + 1);
    m_text.Replace(text);
    ApplyLimits(false);
    OnTextChanged();
}

void CCtlEdit::ShowCaret() const {
    if (FrameHasFocus(m_frameId)) FrameContentShowCaret();
}

void CCtlEdit::SelectAll() {
    m_text.Select(m_text.Length(), 0);
    FrameInvalidate(m_frameId);
    SyncImeSelection();
}

void CCtlEdit::MoveCursor(u32 index, bool extendsSelection) {
    m_text.Select(index, extendsSelection ? m_text.m_selectionIndex : index);
    ShowCaret();
    OnCursorMoved();
    FrameInvalidate(m_frameId);
    SyncImeSelection();
}

void CCtlEdit::OnKeyDown(const FrameMsgKey& key) {
    const bool isCtrl = key.modifiers & FRAME_MODIFIER_CTRL, isShift = key.modifiers & FRAME_MODIFIER_SHIFT;
    const u32 cursor = m_text.m_cursorIndex, start = m_text.SelectionStart(), end = m_text.SelectionEnd();
    const bool collapses = start != end && !isShift;
    switch (isCtrl ? OsKeyGetShortcut(key.key) : key.key) {
        case KEY_ESCAPE:  // a held one may have been pressed for what was here before
            if (!key.repeat) Notify(CTL_EDIT_NOTIFY_ESCAPE);
            return;
        case KEY_BACKSPACE:
            return Erase(start == end ? m_text.PreviousPlace(start) : start, end);
        case KEY_DELETE:
            return Erase(start, start == end ? m_text.NextPlace(end) : end);
        case KEY_ENTER:
        case KEY_KEYPAD_ENTER:
            if (!key.repeat) Notify(CTL_EDIT_NOTIFY_ENTER);
            return;
        case KEY_TAB:
            Notify(CTL_EDIT_NOTIFY_TAB);
            return;
        case KEY_END:
            return MoveCursor(m_text.Length(), isShift);
        case KEY_HOME:
            return MoveCursor(0, isShift);
        case KEY_LEFT:
            if (isCtrl) return MoveCursor(cursor ? m_text.WordStart(cursor - 1) : 0, isShift);
            return MoveCursor(collapses ? start : m_text.PreviousPlace(cursor), isShift);
        case KEY_RIGHT:
            if (isCtrl) return MoveCursor(m_text.WordEnd(cursor + 1), isShift);
            return MoveCursor(collapses ? end : m_text.NextPlace(cursor), isShift);
        case 'A':
            if (isCtrl) SelectAll();
            return;
        case 'C':
            if (isCtrl) Copy();
            return;
        case 'V':
            if (isCtrl) Paste();
            return;
        case 'X':
            if (isCtrl && !m_isReadOnly && Copy()) Erase(start, end);
            return;
        default:
            return;
    }
}

// ---- Mouse and focus ----

bool CCtlEdit::IsAtPress(Coord2f point) const {
    constexpr f32 RADIUS = 5;
    const Coord2f way = point - m_pressPoint;
    return std::abs(way.x) <= RADIUS && std::abs(way.y) <= RADIUS;
}

void CCtlEdit::OnMouseDown(const FrameMsgMouse& mouse) {
    if (m_isComposing) return CompleteComposition();
    if (mouse.button) return;
    constexpr u32 ROW_MS = 500;  // a third click, which people make without meaning it, leaves the word selected
    const u32 index = HitTest(mouse.point).value_or(m_text.m_cursorIndex);
    if (mouse.flags & EVENT_MOUSE_DOUBLE_CLICK) {
        m_text.Select(m_text.WordEnd(index), m_text.WordStart(index));
        m_wordMs = MouseGetTime();
    } else if (!m_wordMs || MouseGetTime() - *m_wordMs > ROW_MS || !IsAtPress(mouse.point)) {
        m_text.Select(index, mouse.modifiers & FRAME_MODIFIER_SHIFT ? m_text.m_selectionIndex : index);
    }
    m_pressPoint = mouse.point;
    m_pressAnchor = m_text.m_selectionIndex;
    m_isDragging = false;
    ShowCaret();
    FrameInvalidate(m_frameId);
    SyncImeSelection();
    if (FrameHasFocus(m_frameId)) ShowOsk();
}

void CCtlEdit::OnMouseMove(const FrameMsgMouse& mouse) {
    if (m_isComposing || !(mouse.buttonState & 1)) return;
    const std::optional<u32> index = HitTest(mouse.point);
    // A hand that shakes doesn't drag. The focus that came with the press has selected everything meanwhile.
    if (!index || (!m_isDragging && IsAtPress(mouse.point))) return;
    if (m_isDragging && *index == m_text.m_cursorIndex) return;
    m_isDragging = true;
    m_text.Select(*index, m_pressAnchor);
    FrameInvalidate(m_frameId);
    SyncImeSelection();
}

void CCtlEdit::OnFocus(bool isGained) {
    const bool keepsSelection = m_styles & CTL_EDIT_STYLE_KEEP_SELECTION;
    FrameInvalidate(m_frameId);
    if (m_styles & CTL_EDIT_STYLE_PASSWORD) EventSetSecretInput(isGained);
    if (!isGained) {
        const bool hadIme = m_isImeOn;
        UpdateCapsHint(false);
        EndIme();
        HideOsk();
        if (!keepsSelection) m_text.Select(m_text.m_cursorIndex, m_text.m_cursorIndex);
        if (!hadIme || Notify(CTL_EDIT_NOTIFY_CHANGED)) Notify(CTL_EDIT_NOTIFY_BLUR);
        return;
    }
    UpdateCapsHint(FrameIsKeyToggled(KEY_CAPS_LOCK));
    if (!m_isReadOnly && !keepsSelection) m_text.Select(m_text.Length(), 0);
    if (!Notify(CTL_EDIT_NOTIFY_FOCUS) || !FrameHasFocus(m_frameId)) return;
    BeginIme();
    ShowOsk();
}

// ---- Size ----

void CCtlEdit::OnMeasure(const FrameMsgMeasure& measure) {
    const f32 lineHeight = FrameGetTextHeight(m_frameId);
    const std::u16string_view text = GetDisplayText();
    *measure.size = text.empty() ? Size2f{lineHeight, lineHeight}
                                 : FrameMeasureText(m_frameId, text.data(), static_cast<u32>(text.size()),
                                                    {0, 0, measure.maxSize.width, measure.maxSize.height},
                                                    FRAME_TEXT_SINGLE_LINE, FRAME_TEXT_STYLE_DEFAULT, 0);
}

f32 CCtlEdit::GetWidth(std::u16string_view text) const {
    if (text.empty()) return 0;
    return FrameMeasureText(m_frameId, text.data(), static_cast<u32>(text.size()), {0, 0, UNLIMITED, 1},
                            FRAME_TEXT_SINGLE_LINE, FRAME_TEXT_STYLE_DEFAULT, 0)
        .width;
}

u32 CCtlEdit::FitWidth(std::u16string_view text, f32 width) const {
    if (text.empty() || width <= 0) return 0;
    u32 chars = 0;
    FrameTextParams params{.flags = FRAME_TEXT_PARAM_CHARS, .chars = &chars};
    FrameMeasureText(m_frameId, text.data(), static_cast<u32>(text.size()), {0, 0, width, 1}, FRAME_TEXT_SINGLE_LINE,
                     FRAME_TEXT_STYLE_DEFAULT, 0, &params);
    return chars;
}

u32 CCtlEdit::FindNearest(std::u16string_view text, f32 x) const {
    const u32 fitting = FitWidth(text, x);
    if (fitting >= text.size()) return fitting;
    const f32 before = x - GetWidth(text.substr(0, fitting)), behind = GetWidth(text.substr(0, fitting + 1)) - x;
    return before > behind ? fitting + 1 : fitting;
}

std::optional<u32> CCtlEdit::HitTest(Coord2f point) {
    if (IsHintShown()) return 0;
    if (point.x > m_layout.size.width) return m_text.Length();
    return FindNearest(GetDisplayText(), point.x - m_scroll);
}

// ---- Drawing ----

void CCtlEdit::Draw(const FrameMsgDraw& draw) {
    const auto [width, height] = draw.size;
    const std::u16string_view text = GetDisplayText();
    const Indices indices = GetVisualIndices();
    const f32 cursorX = GetWidth(text.substr(0, indices.cursorIndex)), total = GetWidth(text);

    // What matters stays in view; the text moves by larger steps, so that it doesn't move with every key.
    const f32 space = GetIndicatorSpace();
    if (total < width - space) {
        m_scroll = space;
    } else {
        const f32 step = std::clamp(width - space, 1.0f, SCROLL_STEP);
        const auto keepInView = [&](f32 x) {
            if (m_scroll + x > width)
                m_scroll -= std::ceil((m_scroll + x - width) / step) * step;
            else if (m_scroll + x < space)
                m_scroll += std::ceil((space - m_scroll - x) / step) * step;
        };
        keepInView(GetWidth(text.substr(0, indices.otherIndex)));
        keepInView(cursorX);
        m_scroll = std::min(std::max(m_scroll, width - total), space);
    }

    if (CtlIsLayer(draw, FRAME_TEXT_LAYER) && !text.empty()) {
        // Without the characters that are out of view to the left: there may be thousands.
        const u32 hidden = std::min(FitWidth(text, -m_scroll), static_cast<u32>(text.size()) - 1);
        const f32 left = GetWidth(text.substr(0, hidden + 1)) - GetWidth(text.substr(hidden, 1));
        // To the right a letter of which only a part has room is cut off.
        AddText(text.substr(hidden), {m_scroll + left, 0, width + FrameGetTextHeight(m_frameId), height},
                FRAME_TEXT_SINGLE_LINE | FRAME_TEXT_VALIGN_CENTER);
    }
    const u32 length = static_cast<u32>(text.size());
    const CtlEditLine whole{0, length, {m_scroll, 0, width, height}};
    DrawSelection(draw, indices, {&whole, 1});
    const f32 x = m_scroll + cursorX;
    if (indices.isCaretShown) DrawCaret(draw, x, 0, height);
    DrawIndicator(draw, height / 2);
    SetImeAnchor({x, 0});
    const f32 lineHeight = FrameGetTextHeight(m_frameId), bottom = (height - lineHeight) / 2;
    const CtlEditLine letters{0, length, {m_scroll, bottom, width, bottom + lineHeight}};
    DrawMarks(draw, {&letters, 1});
}

void CCtlEdit::AddText(std::u16string_view text, const Rect4f& rect, u32 layoutFlags) {
    FrameTextParams params;  // so that no dots stand for the letters behind the field's end
    FrameSendTextMsg(m_frameId, CTL_EDIT_MSG_ADD_TEXT, text.data(), static_cast<u32>(text.size()), rect, layoutFlags, 0,
                     0, &params);
}

void CCtlEdit::DrawSelection(const FrameMsgDraw& draw, const Indices& indices, std::span<const CtlEditLine> lines) {
    DrawRangeParts(draw, indices.selection, CTL_EDIT_PART_SELECTION,
                   indices.isBlinking ? FRAME_CARET_LAYER : FRAME_SELECTION_LAYER, {}, lines);
}

void CCtlEdit::DrawCaret(const FrameMsgDraw& draw, f32 x, f32 bottom, f32 top) {
    if (!CtlIsLayer(draw, FRAME_CARET_LAYER)) return;
    const f32 pixel = FrameGetPixelSize();
    x = std::clamp(FramePixelRound({x, 0}).x, pixel, std::max(draw.size.width - pixel, pixel));
    FrameDrawPart(m_frameId, CTL_EDIT_PART_CARET, 0, {x - pixel, bottom, x + pixel, top}, FRAME_CARET_LAYER);
}

void CCtlEdit::DrawMarks(const FrameMsgDraw& draw, std::span<const CtlEditLine> lines) {
    const u32 count = std::min(m_highlights.Count(), m_text.Length());
    for (u32 i = 0, end; i < count; i = end) {
        for (end = i + 1; end < count && m_highlights[end] == m_highlights[i];)
            ++end;
        if (m_highlights[i])
            DrawRangeParts(draw, {i, end}, CTL_EDIT_PART_HIGHLIGHT + m_highlights[i], FRAME_BOX_LAYER, {0, -1, 0, 1},
                           lines);
    }
    for (const FrameImeRun& clause : m_clauses)
        DrawRangeParts(draw, {clause.start, clause.end}, CTL_EDIT_PART_CLAUSE + clause.attribute, FRAME_BOX_LAYER,
                       {1, -1, -1, 1}, lines);
}

void CCtlEdit::DrawRangeParts(const FrameMsgDraw& draw, const CtlEditRange& range, u32 part, u32 layer,
                              const Rect4f& insets, std::span<const CtlEditLine> lines) {
    if (!CtlIsLayer(draw, layer)) return;
    const std::u16string_view text = GetDisplayText();
    for (const CtlEditLine& line : lines) {
        const u32 from = std::max(range.min, line.first), to = std::min(range.max, line.end);
        if (from >= to) continue;
        const std::u16string_view letters = text.substr(line.first, to - line.first);
        f32 left = line.rect.left + GetWidth(letters.substr(0, from - line.first));
        f32 right = line.rect.left + GetWidth(letters);
        if (letters.back() == '\n') right += line.rect.Height() / 4;  // shows that the break belongs to it
        if (range.min >= line.first) left += insets.left;
        if (range.max <= line.end) right += insets.right;
        left = std::max(left, 0.0f);
        right = std::min(right, draw.size.width);
        if (left < right)
            FrameDrawPart(m_frameId, part, 0,
                          {left, line.rect.bottom + insets.bottom, right, line.rect.top + insets.top}, layer);
    }
}

// ---- The procedure ----

u32 CtlEditProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE: {
            const auto& create = *static_cast<const FrameMsgClassCreate*>(msg);
            const u32 styles = *create.styles;
            ASSERT(!(styles & CTL_EDIT_STYLE_ENABLE_IME && styles & CTL_EDIT_STYLE_PASSWORD));
            ASSERT(!(styles & CTL_EDIT_STYLE_MULTIWORD && !(styles & (CTL_EDIT_STYLE_ALPHA | CTL_EDIT_STYLE_NUMERIC))));
            ASSERT(!(styles & CTL_EDIT_STYLE_MULTIWORD && styles & CTL_EDIT_STYLE_NO_WHITESPACE));
            *create.styles |= FRAME_STYLE_TABSTOP;
            *create.baseProc = CtlDefProc;
            return 0;
        }
        case FRAME_MSG_CLASS_REGISTER:
        case FRAME_MSG_CLASS_UNREGISTER:
            return 0;
        case FRAME_MSG_CREATE:
            ASSERT(!*hdr->param);
            *hdr->param = hdr->styles & CTL_EDIT_STYLE_MULTILINE ? CtlEditMlCreate(hdr) : new CCtlEdit(hdr);
            return 0;
        case FRAME_MSG_DESTROY:
            ASSERT(*hdr->param);
            delete static_cast<CCtlEdit*>(std::exchange(*hdr->param, nullptr));
            return 0;
        default:
            break;
    }
    auto* edit = static_cast<CCtlEdit*>(*hdr->param);
    return edit ? edit->OnMsg(hdr, msg, out) : FrameDefProc(hdr, msg, out);
}

bool CtlEditIsReadOnly(FrameId frameId) {
    return CtlAsk<u32>(frameId, CTL_EDIT_MSG_IS_READ_ONLY);
}
CtlEditRange CtlEditGetSelection(FrameId frameId) {
    return CtlAsk<CtlEditRange>(frameId, CTL_EDIT_MSG_GET_SELECTION);
}
void CtlEditGetText(FrameId frameId, u32 maxChars, char16_t* text) {
    ASSERT(text);
    if (maxChars) *text = 0;
    FrameSendMsg(frameId, CTL_EDIT_MSG_GET_TEXT, maxChars, text);
}
u32 CtlEditGetTextLength(FrameId frameId) {
    return CtlAsk<u32>(frameId, CTL_EDIT_MSG_GET_TEXT_LENGTH);
}
void CtlEditSetHighlights(FrameId frameId, std::span<const u32> values) {
    const Highlights highlights{static_cast<u32>(values.size()), values.data()};
    FrameSendMsg(frameId, CTL_EDIT_MSG_SET_HIGHLIGHTS, &highlights);
}
void CtlEditSetMaxChars(FrameId frameId, u32 charCount) {
    ASSERT(charCount >= 1);
    FrameSendMsg(frameId, CTL_EDIT_MSG_SET_MAX_CHARS, charCount);
}
void CtlEditSetReadOnly(FrameId frameId, bool readOnly) {
    FrameSendMsg(frameId, CTL_EDIT_MSG_SET_READ_ONLY, readOnly);
}
void CtlEditSetHintText(FrameId frameId, const char16_t* codedText) {
    FrameSendMsg(frameId, CTL_EDIT_MSG_SET_HINT_TEXT, codedText);
}
void CtlEditSetSelection(FrameId frameId, u32 cursorIndex, u32 selectionTermIndex) {
    const Selection selection{cursorIndex, selectionTermIndex};
    FrameSendMsg(frameId, CTL_EDIT_MSG_SET_SELECTION, &selection);
}
void CtlEditSetText(FrameId frameId, const char16_t* text) {
    ASSERT(text);
    FrameSendMsg(frameId, CTL_EDIT_MSG_SET_TEXT, text);
}
