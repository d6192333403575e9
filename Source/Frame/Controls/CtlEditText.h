#pragma once
#include <string_view>

#include "Base/Array.h"

// What stands in an edit control, with its caret and selection, and the rules for it. Knows nothing of frames.
// A place is an index of UTF-16 units, but never lies inside a pair of them.
class CCtlEditText {
public:
    explicit CCtlEditText(u32 styles) : m_styles(styles) { m_text.Add(0); }

    const char16_t* Data() const { return m_text.Data(); }
    u32 Length() const { return m_text.Count() - 1; }
    std::u16string_view View() const { return {Data(), Length()}; }
    u32 SelectionStart() const { return std::min(m_cursorIndex, m_selectionIndex); }
    u32 SelectionEnd() const { return std::max(m_cursorIndex, m_selectionIndex); }
    bool HasSelection() const { return m_cursorIndex != m_selectionIndex; }

    void Select(u32 cursorIndex, u32 selectionIndex);
    void Set(std::u16string_view text);      // in place of everything, with the caret behind it
    void Replace(std::u16string_view text);  // the selection, with the caret behind it
    u32 GetRoom() const;                     // units that could be typed now

    // What becomes of a typed character between two others: 0 = refused.
    char16_t FilterChar(char16_t ch, char16_t previous, char16_t next) const;
    // Enforces the rules after a change; with `isFiltered` every single character is known to be right already.
    // While something is being composed it may be anything, and doesn't count. Answers whether it changed the text.
    bool ApplyLimits(bool isFiltered, bool isComposing);

    u32 PreviousPlace(u32 index) const;
    u32 NextPlace(u32 index) const;
    u32 WordStart(u32 index) const;  // of the word at the place, or before the blanks there
    u32 WordEnd(u32 index) const;    // behind the word at the place and the blanks that follow it

    u32 m_cursorIndex = 0;
    u32 m_selectionIndex = 0;    // the other end
    u32 m_maxCharCount = 65535;  // with the terminator

private:
    void FilterAll();
    u32 Snap(u32 index) const;

    const u32 m_styles;  // CTL_EDIT_STYLE_
    TArray<char16_t> m_text;
};

constexpr bool CtlEditIsBlank(char16_t ch) {
    return ch == ' ' || (ch >= 9 && ch <= 13);
}
constexpr bool CtlEditIsFirstOfPair(char16_t unit) {
    return (unit & 0xFC00) == 0xD800;
}
