/*
 * Holds the text of an edit with its caret and selection, and applies the rules of the styles to
 * it. The array keeps its terminator as the last element, so counts and m_maxCharCount include it.
 * Replace changes the text without checking it; ApplyLimits filters and shortens it afterwards.
 * Places go through Snap, so that none lies inside a surrogate pair.
 */
#include "Frame/Controls/CtlEditText.h"

#include "Base/Str.h"
#include "Frame/Controls/CtlEdit.h"

namespace {

constexpr u32 CASE_STYLES = CTL_EDIT_STYLE_LOWERCASE | CTL_EDIT_STYLE_UPPERCASE;
constexpr u32 CONTEXT_STYLES = CASE_STYLES | CTL_EDIT_STYLE_MULTIWORD;  // a change can make other characters wrong

constexpr bool IsSecondOfPair(char16_t unit) {
    return (unit & 0xFC00) == 0xDC00;
}

}  // namespace

void CCtlEditText::Select(u32 cursorIndex, u32 selectionIndex) {
    m_cursorIndex = Snap(cursorIndex);
    m_selectionIndex = Snap(selectionIndex);
}

void CCtlEditText::Set(std::u16string_view text) {
    m_cursorIndex = 0;
    m_selectionIndex = Length();
    Replace(text);
}

// The rest behind the selection moves with its terminator, after the array has grown if needed.
// Replacing "bc" in "abcdef" with four characters appends 2, moves 4 elements from 3 to 5 and
// leaves 9. The new text is copied last, so it must not be a view of this one.
void CCtlEditText::Replace(std::u16string_view text) {
    const u32 start = SelectionStart(), end = SelectionEnd(), length = static_cast<u32>(text.size());
    const u32 rest = m_text.Count() - end;
    if (start + length > end) m_text.Append(start + length - end);
    m_text.Move(start + length, end, rest);
    m_text.Truncate(start + length + rest);
    if (length) std::memcpy(m_text.Data() + start, text.data(), length * sizeof(char16_t));
    m_cursorIndex = m_selectionIndex = start + length;
}

// For a limit of 10, "hello" with 2 characters selected keeps 4 elements and has room for 6.
u32 CCtlEditText::GetRoom() const {
    const u32 kept = m_text.Count() - (SelectionEnd() - SelectionStart());
    return m_maxCharCount > kept ? m_maxCharCount - kept : 0;
}

// Answers the character to store, or 0 to drop it. Control characters become spaces first, so that
// the rules for blanks apply to them. Both case styles together mean a capital at the beginning of
// each word and small letters after it.
char16_t CCtlEditText::FilterChar(char16_t ch, char16_t previous, char16_t next) const {
    if (IsSecondOfPair(ch) && !CtlEditIsFirstOfPair(previous)) return 0;  // the first had no room
    if ((ch < ' ' && !(ch == '\n' && m_styles & CTL_EDIT_STYLE_MULTILINE)) || ch == 127) ch = ' ';

    const u32 wantedCase = m_styles & CASE_STYLES;
    const bool isWordStart = !previous || CtlEditIsBlank(previous);
    if (wantedCase == CTL_EDIT_STYLE_UPPERCASE || (wantedCase == CASE_STYLES && isWordStart))
        ch = CharToUpperAscii(ch);
    else if (wantedCase)
        ch = CharToLowerAscii(ch);

    if (ch == '\n' && m_styles & CTL_EDIT_STYLE_NO_NEWLINE) return 0;
    if (CtlEditIsBlank(ch)) {
        if (m_styles & CTL_EDIT_STYLE_NO_WHITESPACE) return 0;
        // Of several blanks only the last stays, as one space, and none at the beginning.
        // Answering here lets spaces between words pass even if only letters or digits are
        // accepted.
        if (m_styles & CTL_EDIT_STYLE_MULTIWORD) return isWordStart || CtlEditIsBlank(next) ? 0 : ' ';
    }
    if (!(m_styles & (CTL_EDIT_STYLE_ALPHA | CTL_EDIT_STYLE_NUMERIC))) return ch;
    const bool isAccepted = (m_styles & CTL_EDIT_STYLE_ALPHA && CharIsLetter(ch)) ||
                            (m_styles & CTL_EDIT_STYLE_NUMERIC && ch >= '0' && ch <= '9');
    return isAccepted ? ch : 0;
}

// Works in place, as kept never gets ahead of i. Each dropped character before the caret moves it
// back by one: with letters only, "a1b2" and a caret at 4 become "ab" and 2.
void CCtlEditText::FilterAll() {
    char16_t* const text = m_text.Data();
    const u32 cursor = m_cursorIndex, selection = m_selectionIndex;
    u32 kept = 0;
    for (u32 i = 0; text[i]; ++i) {
        if (const char16_t ch = FilterChar(text[i], kept ? text[kept - 1] : 0, text[i + 1])) {
            text[kept++] = ch;
        } else {
            m_cursorIndex -= cursor > i;
            m_selectionIndex -= selection > i;
        }
    }
    text[kept] = 0;
    m_text.Truncate(kept + 1);
}

// During a composition nothing is filtered and the selected part doesn't count towards the limit.
// True means that the text may have changed, not that it has.
bool CCtlEditText::ApplyLimits(bool isFiltered, bool isComposing) {
    const bool filters = !isComposing && (!isFiltered || m_styles & CONTEXT_STYLES);
    if (filters) FilterAll();
    const u32 count = m_text.Count() - (isComposing ? SelectionEnd() - SelectionStart() : 0);
    if (count > m_maxCharCount) {
        u32 length = m_maxCharCount - 1;
        // Cutting between the halves of a pair would leave a lone first half, so that goes as
        // well.
        if (length && CtlEditIsFirstOfPair(m_text[length - 1])) --length;
        m_text.Truncate(length + 1);
        m_text[length] = 0;
    }
    Select(m_cursorIndex, m_selectionIndex);
    return filters || count > m_maxCharCount;
}

// ---- Places ----

u32 CCtlEditText::Snap(u32 index) const {
    index = std::min(index, Length());
    return index && IsSecondOfPair(m_text[index]) && CtlEditIsFirstOfPair(m_text[index - 1]) ? index - 1 : index;
}

u32 CCtlEditText::PreviousPlace(u32 index) const {
    return index ? Snap(index - 1) : 0;
}

u32 CCtlEditText::NextPlace(u32 index) const {
    if (index >= Length()) return Length();
    return Snap(index + 1) == index ? index + 2 : index + 1;
}

// Looks at the character at the index itself: in "one two", 5 and 4 both give 4, but the blank at
// 3 gives 0.
u32 CCtlEditText::WordStart(u32 index) const {
    u32 end = std::min(index, Length()) + 1;  // behind the character that is looked at
    while (end && CtlEditIsBlank(m_text[end - 1]))
        --end;
    while (end && !CtlEditIsBlank(m_text[end - 1]))
        --end;
    return end;
}

// Passes the blanks behind the word, too, so "one two" from 0 gives 4, where the next word begins.
u32 CCtlEditText::WordEnd(u32 index) const {
    index = std::min(index, Length());
    while (index < Length() && !CtlEditIsBlank(m_text[index]))
        ++index;
    while (index < Length() && CtlEditIsBlank(m_text[index]))
        ++index;
    return index;
}
