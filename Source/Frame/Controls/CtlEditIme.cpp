/*
 * Ties an edit to the input method and looks after the small windows around it: readings,
 * candidates, the Caps Lock hint and the keyboard on the screen. BeginIme switches the method on
 * and hands it the whole text; what the method composes comes back through OnImeMsg to
 * SetComposition, which puts a whole text in place of the old one. Compositions count only from
 * the first state message after BeginIme until EndIme. The windows are placed by the caret anchor
 * and the last layout, so both are stored even when no window is open.
 */
#include <algorithm>

#include "Event/Event.h"
#include "Event/OsInput.h"
#include "Frame/Controls/CtlEditInternal.h"
#include "Frame/Controls/CtlText.h"
#include "Graphics/GrDevice.h"

// The part of the edit control that speaks with input methods, and its other windows.

namespace {

constexpr u32 IME_LANG_NOT_KNOWN = 5;  // until the method tells its state
constexpr f32 CAPS_HINT_FADE = 0.15f;
constexpr u32 POPUP_STYLES = FRAME_STYLE_POPUP | FRAME_STYLE_PARENT_LAYOUT;

bool s_isOskEnabled;

}  // namespace

void CtlEditEnableOsk(bool enable) {
    s_isOskEnabled = enable;
}

// ---- Input methods ----

bool CCtlEdit::OwnsIme() const {
    return m_isImeOn && FrameHasFocus(m_frameId);
}

// While the method is already on, a call only sends the text again. m_imeState outlives EndIme, so
// the state known last is announced until the method reports a new one.
void CCtlEdit::BeginIme() {
    if (!(m_styles & CTL_EDIT_STYLE_ENABLE_IME)) return;
    if (!m_isImeOn) {
        m_isImeOn = true;
        GrDeviceImeCommand({}, GR_IME_ON);
        EventSetImeState({.state = m_imeState, .language = IME_LANG_NOT_KNOWN});
    }
    SyncImeText();
}

// The composition is cancelled while the method is still on. Clearing m_isImeKnown at the end
// makes SetComposition ignore whatever arrives late.
void CCtlEdit::EndIme() {
    if (!m_isImeOn) return;
    // What was composed stays in the text.
    if (m_isComposing) GrDeviceImeCommand({}, GR_IME_CANCEL);
    m_isComposing = m_isInterim = false;
    m_clauses.Truncate(0);
    if (const FrameId windowId = FrameGetChild(m_frameId, CTL_EDIT_CHILD_CANDIDATES)) {
        FrameDestroy(windowId);
        GrDeviceImeCommand({}, GR_IME_CLOSE_CANDIDATES);
    }
    FrameDestroy(FrameGetChild(m_frameId, CTL_EDIT_CHILD_READING));
    GrDeviceImeCommand({}, GR_IME_OFF);
    EventSetImeState({.state = m_imeState});
    m_isImeOn = m_isImeKnown = false;
    m_imeLanguage = 0;
}

// Without the focus nothing is sent, so this edit can't replace the text that the method holds for
// another one.
void CCtlEdit::SyncImeText() {
    if (!OwnsIme()) return;
    OsInputImeSetText(m_text.View());
    SyncImeSelection();
}

void CCtlEdit::SyncImeSelection() {
    if (OwnsIme()) OsInputImeSetSelection(m_text.m_cursorIndex, m_text.m_cursorIndex, m_text.m_selectionIndex);
}

void CCtlEdit::CompleteComposition() {
    if (!m_isComposing) return;
    GrDeviceImeCommand({}, GR_IME_COMPLETE);
    m_isComposing = m_isInterim = false;
    m_clauses.Truncate(0);
    // The composition has been the selection so far; collapsing it to its end puts the caret
    // behind the composed text. What was composed hasn't been filtered yet, hence the false for
    // ApplyLimits.
    m_text.Select(m_text.SelectionEnd(), m_text.SelectionEnd());
    ApplyLimits(false);
    FrameInvalidate(m_frameId);
}

void CCtlEdit::SetComposition(const FrameMsgImeComposition& composition) {
    if (m_isReadOnly || !m_isImeKnown || !composition.chars) return;
    // The count includes the terminator. An empty count is turned away above, or the subtraction
    // would wrap. A terminator that comes earlier cuts the text there.
    std::u16string_view text(composition.text, composition.chars - 1);
    text = text.substr(0, text.find(u'\0'));
    m_text.Set(text);
    m_text.Select(composition.start, composition.end);
    m_isComposing = composition.composing;
    m_isInterim = m_isComposing && composition.interimChar;
    m_compositionCaret = std::min(composition.caret, m_text.Length());
    m_clauses.Truncate(0);
    if (m_isComposing) {
        m_clauses.Append({composition.runs, composition.runCount});
        // A method that names no clauses gets a single one over the selected range, so there is a
        // clause to mark while something is composed.
        if (m_clauses.IsEmpty()) m_clauses.Add({m_text.SelectionStart(), m_text.SelectionEnd(), 0});
    }
    // What is composed may be anything, but what stays passes the same rules as typed text.
    ApplyLimits(m_isComposing, false);
    OnTextChanged();
}

void CCtlEdit::OnImeMsg(const FrameHdr* hdr, const void* msg) {
    switch (hdr->msgId) {
        case FRAME_MSG_IME_CANDIDATE_OPEN:
        case FRAME_MSG_IME_CANDIDATE_CHANGE:
            // Only the opening message may create the window; a change just feeds one that is
            // there.
            SendToImeWindow(CTL_EDIT_CHILD_CANDIDATES, msg, hdr->msgId == FRAME_MSG_IME_CANDIDATE_OPEN);
            break;
        case FRAME_MSG_IME_CANDIDATE_CLOSE:
            FrameDestroy(FrameGetChild(m_frameId, CTL_EDIT_CHILD_CANDIDATES));
            break;
        case FRAME_MSG_IME_READING:
            SendToImeWindow(CTL_EDIT_CHILD_READING, msg, true);
            break;
        case FRAME_MSG_IME_READING_CLOSE:
            FrameDestroy(FrameGetChild(m_frameId, CTL_EDIT_CHILD_READING));
            break;
        case FRAME_MSG_IME_STATE: {
            const auto& state = *static_cast<const FrameMsgImeState*>(msg);
            // A state that arrives after EndIme doesn't count, because m_isImeOn is false by then.
            m_isImeKnown = m_isImeOn;
            m_imeState = state.state;
            m_imeLanguage = state.language;
            FrameInvalidate(m_frameId);
            break;
        }
        case FRAME_MSG_IME_LANGUAGE: {
            const auto& selection = *static_cast<const FrameMsgImeSelection*>(msg);
            // The caret may be at either end, and the other end becomes the anchor. For a range
            // from 2 to 5, a caret at 5 gives Select(5, 2) and a caret at 2 gives Select(2, 5).
            m_text.Select(selection.caret, selection.caret == selection.end ? selection.start : selection.end);
            FrameInvalidate(m_frameId);
            break;
        }
        case FRAME_MSG_IME_COMPOSITION:
            SetComposition(*static_cast<const FrameMsgImeComposition*>(msg));
            break;
        default:
            break;
    }
}

void CCtlEdit::SendToImeWindow(ECtlEditChild child, const void* record, bool opens) {
    FrameId windowId = FrameGetChild(m_frameId, child);
    if (!windowId && opens) {
        const CtlEditChildProcs procs = GetChildProcs();
        windowId = FrameCreate(m_frameId, POPUP_STYLES, child,
                               child == CTL_EDIT_CHILD_CANDIDATES ? procs.candidateProc : procs.readingProc);
    }
    if (FrameIsValid(windowId)) FrameSendMsg(windowId, FRAME_MSG_EX, record);
}

void CCtlEdit::SetImeAnchor(Coord2f point) {
    m_imeAnchor = point;
    if (m_isImeOn) PlaceImeWindows();
}

void CCtlEdit::PlaceImeWindows() {
    f32 x = m_imeAnchor.x;
    for (const ECtlEditChild child : {CTL_EDIT_CHILD_READING, CTL_EDIT_CHILD_CANDIDATES}) {
        const FrameId windowId = FrameGetChild(m_frameId, child);
        if (!windowId) continue;
        const Size2f size = FrameMeasure(windowId, {});
        // Each window is pushed left until it fits, but not beyond 0. With a width of 300 and the
        // caret at 250, a reading window of 80 goes to 220; x is then 300, and a candidate window
        // of 120 goes to 180.
        x = std::max(0.0f, std::min(x, m_layout.size.width - size.width));
        // y grows upwards, so taking off the height hangs the window below the anchor.
        FrameSetRect(windowId, {x, m_imeAnchor.y - size.height}, size);
        x += size.width;
    }
    // The method's own windows open at the caret, too.
    if (OwnsIme())
        OsInputImeSetCaretRect(
            ToWindow({m_imeAnchor.x, m_imeAnchor.y, m_layout.frameRect.right, m_layout.frameRect.top}));
}

f32 CCtlEdit::GetIndicatorSpace() const {
    return m_imeLanguage ? FrameGetTextHeight(m_frameId) * 1.2f : 0;
}

void CCtlEdit::DrawIndicator(const FrameMsgDraw& draw, f32 middle) {
    if (!m_imeLanguage || !CtlIsLayer(draw, FRAME_OVERLAY_LAYER)) return;
    const f32 size = std::max(16 * FrameGetPixelSize(), FrameGetTextHeight(m_frameId));
    const f32 left = draw.frameRect.left + 1;
    FrameDrawPart(m_frameId, CTL_EDIT_PART_INDICATOR, 0, {left, middle - size / 2, left + size, middle + size / 2},
                  FRAME_OVERLAY_LAYER);
}

// ---- Other windows ----

void CCtlEdit::UpdateCapsHint(bool isOn) {
    if (!(m_styles & CTL_EDIT_STYLE_PASSWORD)) return;
    FrameId hintId = FrameGetChild(m_frameId, CTL_EDIT_CHILD_CAPS_HINT);
    if (!isOn) {
        // The window ends itself once it has faded. If Caps Lock is switched on before that, it is
        // still found as a child and fades in again instead of being created anew.
        if (hintId) FrameFade(hintId, 1, 0, CAPS_HINT_FADE, FRAME_FADE_DESTROY);
        return;
    }
    if (!hintId) {
        CtlEditCapsHint hint;
        FrameSendMsg(m_frameId, CTL_EDIT_MSG_GET_CAPS_HINT, {}, &hint);
        if (!hint.codedText) return;
        hintId = FrameCreate(m_frameId, POPUP_STYLES, CTL_EDIT_CHILD_CAPS_HINT, CtlTextProc, hint.codedText);
        if (hint.proc) FrameSubclass(hintId, hint.proc);
        FrameSetOpacity(hintId, 0);
    }
    FrameFade(hintId, 0, 1, CAPS_HINT_FADE);
}

// The layout is stored first because PlaceImeWindows and ShowOsk read it. m_isLaidOut has to be
// set before ShowOsk, which would otherwise only note the request as pending again.
void CCtlEdit::OnLayout(const FrameMsgLayout& layout) {
    m_layout = layout;
    if (const FrameId hintId = FrameGetChild(m_frameId, CTL_EDIT_CHILD_CAPS_HINT)) {
        const Size2f size = FrameMeasure(hintId, {200, 0});
        FrameSetRect(hintId, {layout.frameRect.left - size.width - 16, layout.frameRect.bottom - size.height}, size);
    }
    PlaceImeWindows();
    m_isLaidOut = true;
    if (std::exchange(m_isOskPending, false)) ShowOsk();
}

// Before the first layout there is no rectangle to show the keyboard for: the request is kept, the
// answer is false, and OnLayout asks again.
bool CCtlEdit::ShowOsk() {
    if (!s_isOskEnabled) return false;
    m_isOskPending = !m_isLaidOut;
    if (m_isOskPending || !OsInputOskShow(ToWindow(m_layout.frameRect))) return false;
    m_isOskShown = true;
    return true;
}

// Also drops a request still waiting for the layout. The keyboard is hidden only if this edit has
// shown it.
void CCtlEdit::HideOsk() {
    m_isOskPending = false;
    if (std::exchange(m_isOskShown, false)) OsInputOskHide();
}

// From frame units with y upwards to whole pixels with y downwards. With a pixel size of 0.5 and a
// screen height of 600, a top at 120 becomes (600 - 120) / 0.5 = 960 and a bottom at 100 becomes
// 1000.
Rect4i CCtlEdit::ToWindow(const Rect4f& rect) const {
    const f32 pixel = FrameGetPixelSize(), height = FrameGetScreenSize().height;
    const Coord2f low = FrameMapPoint(m_frameId, {rect.left, rect.bottom}, FRAME_ROOT);
    const Coord2f high = FrameMapPoint(m_frameId, {rect.right, rect.top}, FRAME_ROOT);
    const auto whole = [pixel](f32 value) { return static_cast<i32>(value / pixel + 0.5f); };
    return {whole(low.x), whole(height - high.y), whole(high.x), whole(height - low.y)};
}
