/*
 * Keeps text, selection and composition in m_text and lets the service at them only while it holds
 * a lock. RequestLock grants the lock by calling the service back, and within that call the
 * service reads and edits; Unlock then catches up on a postponed write and on the news that the
 * layout has changed. Composition callbacks update the same m_text, and OnEndEdit posts the result
 * to the game. Changes from the game's side are dropped while a lock is held.
 */
#include <algorithm>
#include <utility>

#include "Event/CtfInternal.h"

// The text of the edited control as a text service sees it.

// ---- Locks ----

EPlatTextResult CtfTextStore::RequestLock(u32 lock) {
    // Reached when the service asks again from within OnLockGranted. Only a write wanted during a
    // read can wait; a synchronous request can't be met, and the others fail.
    if (m_lock) {
        if (lock & PLAT_TEXT_SYNC) return PLAT_TEXT_SYNCHRONOUS;
        if (m_lock == PLAT_TEXT_WRITE || lock == PLAT_TEXT_READ) return PLAT_TEXT_FAILED;
        m_isWriteWanted = true;
        return PLAT_TEXT_ASYNC;
    }
    // The mask drops the sync flag, so that m_lock can be compared with PLAT_TEXT_WRITE.
    m_lock = lock & PLAT_TEXT_WRITE;
    m_service->OnLockGranted(m_lock);
    Unlock();
    return PLAT_TEXT_OK;
}

void CtfTextStore::Unlock() {
    // Cleared first, or the RequestLock below would find the store busy. Both flags are reset
    // before they are acted on, so the nested Unlock doesn't repeat the work, and the layout is
    // reported with no lock in the way.
    m_lock = 0;
    if (std::exchange(m_isWriteWanted, false)) RequestLock(PLAT_TEXT_WRITE);
    if (std::exchange(m_hasMoved, false)) m_service->OnLayoutChange();
}

// ---- The service's side ----

EPlatTextResult CtfTextStore::GetSelection(PlatTextSelection* selection) {
    if (!m_lock) return PLAT_TEXT_NO_LOCK;
    *selection = {m_text.start, m_text.end, !m_text.isInterim && m_text.caret == m_text.start, m_text.isInterim};
    return PLAT_TEXT_OK;
}

EPlatTextResult CtfTextStore::SetSelection(const PlatTextSelection& selection) {
    if (m_lock != PLAT_TEXT_WRITE) return PLAT_TEXT_NO_LOCK;
    Select(selection);
    // During a composition the selection travels with the whole text that OnEndEdit posts.
    if (!m_text.isComposing && m_isEnabled)
        OsInputPost(
            {.type = OS_INPUT_IME_SELECTION, .x = static_cast<i32>(m_text.caret), .a = m_text.start, .b = m_text.end});
    return PLAT_TEXT_OK;
}

EPlatTextResult CtfTextStore::GetText(u32 start, u32 end, std::u16string* text) {
    if (!m_lock) return PLAT_TEXT_NO_LOCK;
    // A start right at the end is valid and yields an empty text; an end before the start means
    // all the rest.
    if (start > Length()) return PLAT_TEXT_BAD_POSITION;
    *text = m_text.text.substr(start, end < start ? PLAT_TEXT_END : end - start);
    return PLAT_TEXT_OK;
}

EPlatTextResult CtfTextStore::SetText(u32 start, u32 end, std::u16string_view text, PlatTextChange* change) {
    if (m_lock != PLAT_TEXT_WRITE) return PLAT_TEXT_NO_LOCK;
    // Replacing is selecting and inserting: in "abcdef", 2 to 4 replaced by "xyz" gives "abxyzef"
    // and the change {2, 4, 5}.
    Select({start, end});
    return InsertTextAtSelection(text, change);
}

EPlatTextResult CtfTextStore::InsertTextAtSelection(std::u16string_view text, PlatTextChange* change) {
    if (m_lock != PLAT_TEXT_WRITE) return PLAT_TEXT_NO_LOCK;
    *change = {m_text.start, m_text.end, m_text.start + static_cast<u32>(text.size())};
    m_text.text.replace(m_text.start, m_text.end - m_text.start, text);
    // The new text stays selected. The change had to be filled in before, while the old end was
    // known.
    m_text.end = change->newEnd;
    m_hasMoved = true;
    return PLAT_TEXT_OK;
}

EPlatTextResult CtfTextStore::GetTextExt(Rect4i* caret, bool* isClipped) {
    if (!m_lock) return PLAT_TEXT_NO_LOCK;
    const Rect4i client = PlatWindowGetRect(m_window);
    *caret = {m_caretRect.left + client.left, m_caretRect.top + client.top, m_caretRect.right + client.left,
              m_caretRect.bottom + client.top};
    *isClipped = caret->left < client.left || caret->top < client.top || caret->right > client.right ||
                 caret->bottom > client.bottom;
    return PLAT_TEXT_OK;
}

void CtfTextStore::Select(const PlatTextSelection& selection) {
    // The end is clamped first and then bounds the start, so 7 to 3 becomes the empty selection 3
    // to 3.
    m_text.end = std::min(selection.end, Length());
    m_text.start = std::min(selection.start, m_text.end);
    m_text.isInterim = selection.isInterim;
    m_text.caret = selection.isCaretAtStart && !selection.isInterim ? m_text.start : m_text.end;
}

// ---- Compositions ----

void CtfTextStore::OnStartComposition() {
    if (m_text.isComposing) return;
    m_text.isComposing = true;
    m_text.isInterim = false;
    m_text.clauses.clear();
    m_compositionStart = m_compositionLength = 0;
}

// If a composition of 6 at 4 becomes one of 3 at 7, its first part is finished and the caret moves
// to 7 at least. A start that moves without the length shrinking leaves the caret alone.
void CtfTextStore::OnUpdateComposition(u32 start, u32 length) {
    // What was composed at its front has become text.
    if (m_compositionStart < start && length < m_compositionLength) m_text.caret = std::max(m_text.caret, start);
    m_compositionStart = std::min(start, Length());
    m_compositionLength = std::min(length, Length() - m_compositionStart);
}

void CtfTextStore::OnEndComposition(u32, u32 length) {
    if (length) m_text.caret = m_text.end;
    m_text.isComposing = m_text.isInterim = false;
    m_text.clauses.clear();
    m_compositionStart = m_compositionLength = 0;
}

void CtfTextStore::OnEndEdit(std::span<const PlatClause> changedAttributes) {
    // The method tells only what changed; what is older stays, as far as the composition reaches.
    for (const PlatClause& changed : changedAttributes) {
        // Ranges are half-open, so 2 to 5 and 5 to 8 both stay. An overlapped older clause goes as
        // a whole; it isn't trimmed.
        std::erase_if(m_text.clauses,
                      [&](const PlatClause& old) { return old.start < changed.end && changed.start < old.end; });
        m_text.clauses.push_back(changed);
    }
    std::erase_if(m_text.clauses, [&](const PlatClause& clause) {
        return clause.start < m_compositionStart || clause.end > m_compositionStart + m_compositionLength;
    });
    // Changed clauses were appended in the order of their arrival.
    std::ranges::sort(m_text.clauses, {}, &PlatClause::start);
    if (m_isEnabled) ImePostComposition(m_text);
}

// ---- The game's side ----

void CtfTextStore::SetControlText(std::u16string_view text) {
    if (m_lock) return;  // the service is at it
    m_lock = PLAT_TEXT_WRITE;
    m_text.text = text;
    // Fits the old selection into the new text: 5 to 8 in a text of 6 becomes 5 to 6.
    Select({m_text.start, m_text.end, m_text.caret == m_text.start, m_text.isInterim});
    m_hasMoved = true;
    Unlock();
}

// Accepts start and end in either order. Nothing is posted, as the game already knows this
// selection.
void CtfTextStore::SetControlSelection(u32 caret, u32 start, u32 end) {
    if (m_lock) return;
    m_text.start = std::min({start, end, Length()});
    m_text.end = std::min(std::max(start, end), Length());
    m_text.caret = std::min(caret, Length());
}
