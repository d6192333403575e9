#pragma once
#include <optional>

#include "Frame/Controls/CtlEdit.h"
#include "Frame/Controls/CtlEditText.h"
#include "Frame/Controls/CtlInternal.h"

// The edit control, as far as its one-line and its many-line variant share it. A notification may end the frame and
// with it the object: it comes last in every function, or the function answers whether there is still an edit.

struct CtlEditLine {
    u32 first;
    u32 end;      // where the next line begins
    Rect4f rect;  // as it is shown; the right edge counts for nothing
};

class CCtlEdit {
public:
    explicit CCtlEdit(const FrameHdr* hdr);
    virtual ~CCtlEdit();
    CCtlEdit(const CCtlEdit&) = delete;
    CCtlEdit& operator=(const CCtlEdit&) = delete;

    u32 OnMsg(const FrameHdr* hdr, const void* msg, void* out);

protected:
    struct Indices {  // what the caret and the selection look like
        CtlEditRange selection;
        u32 cursorIndex = 0;  // kept in view
        u32 otherIndex = 0;   // likewise, if there is room for both
        bool isBlinking = false;
        bool isCaretShown = false;
    };

    // ---- What the variants do in their own way ----
    virtual std::optional<u32> HitTest(Coord2f point);  // place nearest to it; none: the caret stays
    virtual void SetText(const char16_t* text);
    virtual void Draw(const FrameMsgDraw& draw);
    virtual void OnPostCreate();
    virtual void OnKeyDown(const FrameMsgKey& key);  // without Alt
    virtual void OnMouseWheel(f32) {}
    virtual void OnNotify(const FrameMsgNotify&) {}
    virtual void OnCursorMoved() {}  // by a key, by typing or by an input method

    // ---- Text ----
    bool IsHintShown() const;
    std::u16string_view GetDisplayText();  // the hint or asterisks in place of the text
    Indices GetVisualIndices();
    void MoveCursor(u32 index, bool extendsSelection);
    bool InsertChar(char16_t ch);
    void AssignText(const char16_t* text, u32 cursorIndex);

    // On one line, from its beginning.
    f32 GetWidth(std::u16string_view text) const;
    u32 FitWidth(std::u16string_view text, f32 width) const;
    u32 FindNearest(std::u16string_view text, f32 x) const;

    // ---- Drawing ----
    void AddText(std::u16string_view text, const Rect4f& rect, u32 layoutFlags);
    void DrawSelection(const FrameMsgDraw& draw, const Indices& indices, std::span<const CtlEditLine> lines);
    void DrawCaret(const FrameMsgDraw& draw, f32 x, f32 bottom, f32 top);
    void DrawMarks(const FrameMsgDraw& draw, std::span<const CtlEditLine> lines);
    f32 GetIndicatorSpace() const;  // that the text leaves to the input method's indicator; 0 without one
    void DrawIndicator(const FrameMsgDraw& draw, f32 middle);
    void SetImeAnchor(Coord2f point);  // below the caret

    bool Notify(u32 notifyId);  // false: the edit is gone
    CtlEditChildProcs GetChildProcs();

    const FrameId m_frameId;
    const u32 m_styles;
    CCtlEditText m_text;

private:
    // ---- Editing ----
    bool OnTextChanged();
    void ShowCaret() const;  // it has moved
    void ApplyLimits(bool isFiltered, bool syncs = true);
    void Erase(u32 from, u32 to);
    bool Copy();
    void Paste();
    void SelectAll();
    void SetHighlights(std::span<const u32> values);
    void SetReadOnly(bool readOnly);
    void SetHint(const char16_t* codedText);
    void GetText(u32 maxChars, char16_t* text) const;
    u32 GetTextLength() const;
    void OnMouseDown(const FrameMsgMouse& mouse);
    bool IsAtPress(Coord2f point) const;
    void OnMouseMove(const FrameMsgMouse& mouse);
    void OnFocus(bool isGained);
    void OnMeasure(const FrameMsgMeasure& measure);
    void OnLayout(const FrameMsgLayout& layout);
    void DrawRangeParts(const FrameMsgDraw& draw, const CtlEditRange& range, u32 part, u32 layer, const Rect4f& insets,
                        std::span<const CtlEditLine> lines);

    // ---- Input methods (CtlEditIme) ----
    bool OwnsIme() const;
    void BeginIme();
    void EndIme();
    void SyncImeText();
    void SyncImeSelection();
    void CompleteComposition();
    void SetComposition(const FrameMsgImeComposition& composition);
    void OnImeMsg(const FrameHdr* hdr, const void* msg);
    void SendToImeWindow(ECtlEditChild child, const void* record, bool opens);
    void PlaceImeWindows();

    // ---- The warning about Caps Lock, the keyboard on the screen (CtlEditIme) ----
    void UpdateCapsHint(bool isOn);
    bool ShowOsk();
    void HideOsk();
    Rect4i ToWindow(const Rect4f& rect) const;

    bool m_isReadOnly = false;
    CCtlText m_hint;
    TArray<u32> m_highlights;  // one value per character
    TArray<char16_t> m_mask;   // asterisks of a password
    f32 m_scroll = 0;          // where the text of the one line begins

    Coord2f m_pressPoint;         // of the last press
    std::optional<u32> m_wordMs;  // when a double click has selected a word
    u32 m_pressAnchor = 0;        // other end of the selection that a drag from there makes
    bool m_isDragging = false;

    bool m_isImeOn = false;     // switched on by this edit
    bool m_isImeKnown = false;  // it has told its state since then; what came before was meant for another edit
    u32 m_imeState = 0;
    u32 m_imeLanguage = 0;  // not 0: its indicator is shown
    Coord2f m_imeAnchor;
    bool m_isComposing = false;
    bool m_isInterim = false;  // the whole composition is one character in the making, as in Korean
    u32 m_compositionCaret = 0;
    TArray<FrameImeRun> m_clauses;

    FrameMsgLayout m_layout{};  // the last one
    bool m_isLaidOut = false;
    bool m_isOskShown = false;
    bool m_isOskPending = false;  // asked for before the first layout
};

CCtlEdit* CtlEditMlCreate(const FrameHdr* hdr);  // the many-line variant
