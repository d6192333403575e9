/*
 * Declares the copy of the edited control's text that a text service reads and changes under a
 * lock, while the game replaces text and selection through the SetControl methods. CtfClient owns
 * it and sets the two public fields directly.
 */
#pragma once
#include "Event/ImeInternal.h"

class CtfTextStore final : public IPlatTextStore {
public:
    CtfTextStore(IPlatTextService* service, PlatWindow* window) : m_service(service), m_window(window) {}

    EPlatTextResult RequestLock(u32 lock) override;
    EPlatTextResult GetSelection(PlatTextSelection* selection) override;
    EPlatTextResult SetSelection(const PlatTextSelection& selection) override;
    EPlatTextResult GetText(u32 start, u32 end, std::u16string* text) override;
    EPlatTextResult SetText(u32 start, u32 end, std::u16string_view text, PlatTextChange* change) override;
    EPlatTextResult InsertTextAtSelection(std::u16string_view text, PlatTextChange* change) override;
    EPlatTextResult GetTextExt(Rect4i* caret, bool* isClipped) override;
    void OnStartComposition() override;
    void OnUpdateComposition(u32 start, u32 length) override;
    void OnEndComposition(u32 start, u32 length) override;
    void OnEndEdit(std::span<const PlatClause> changedAttributes) override;

    // Of the control that is edited.
    void SetControlText(std::u16string_view text);
    void SetControlSelection(u32 caret, u32 start, u32 end);
    void EndComposition() { m_text.isComposing = false; }

    Rect4i m_caretRect;
    // Holds back only what is posted to the game; the text itself is kept up to date regardless.
    bool m_isEnabled = false;

private:
    u32 Length() const { return static_cast<u32>(m_text.text.size()); }
    void Unlock();
    void Select(const PlatTextSelection& selection);

    IPlatTextService* const m_service;
    PlatWindow* const m_window;
    u32 m_lock = 0;  // PLAT_TEXT_READ or PLAT_TEXT_WRITE
    // A write was asked for during a read lock; Unlock grants it.
    bool m_isWriteWanted = false;
    bool m_hasMoved = false;  // the text is elsewhere on the screen
    // Its selection keeps start <= end <= Length(), which the replacing of text relies on.
    ImeText m_text;
    // Clauses that reach outside this range are dropped in OnEndEdit.
    u32 m_compositionStart = 0, m_compositionLength = 0;
};
