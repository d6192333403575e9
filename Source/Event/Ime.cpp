#include <algorithm>
#include <cstring>
#include <utility>

#include "Base/Mem.h"
#include "Base/OsSystem.h"
#include "Event/EventInput.h"
#include "Event/Ime.h"
#include "Event/ImeInternal.h"

namespace {

bool s_isServed = false;  // by a text service
u32 s_language = IME_LANG_NONE;
bool s_isEnabled = false;  // a text is edited
bool s_isOpen = false;     // and the method takes part in it
ImeText s_text;

// Allocates header and data as one, for whoever takes the event.
template <class Header>
void Post(EOsInput type, const Header& header, std::u16string_view text, std::span<const PlatClause> clauses = {}) {
    u8* data = static_cast<u8*>(MemAlloc(sizeof header + text.size() * sizeof(char16_t) + clauses.size_bytes()));
    u8* out = static_cast<u8*>(std::memcpy(data, &header, sizeof header)) + sizeof header;
    if (!text.empty()) std::memcpy(out, text.data(), text.size() * sizeof(char16_t));
    if (!clauses.empty()) std::memcpy(out + text.size() * sizeof(char16_t), clauses.data(), clauses.size_bytes());
    OsInputPost({.type = type, .data = data});
}

void SetOpen(bool isOpen) {
    s_isOpen = isOpen;
    ImePostState(isOpen, s_language);
}

void EndComposition(bool keepsText) {
    if (!keepsText) s_text.text.erase(s_text.start, s_text.end - s_text.start);
    s_text.start = s_text.end = s_text.caret = keepsText ? s_text.end : s_text.start;
    s_text.isComposing = s_text.isInterim = false;
    s_text.clauses.clear();
    ImePostComposition(s_text);
}

// ---- What the method does ----

void OnComposition(const PlatComposition& composition) {
    if (!s_isOpen) SetOpen(true);  // whatever the user's language: a method is at work
    // Of Traditional Chinese it is what was typed, not what it will become.
    if (s_language == IME_LANG_CHT && !composition.isResult) return ImePostReading(composition.text, true, -1);

    s_text.text.replace(s_text.start, s_text.end - s_text.start, composition.text);
    s_text.end = s_text.start + static_cast<u32>(composition.text.size());
    if (composition.isResult) return EndComposition(true);
    s_text.caret = std::min(s_text.start + composition.cursor, s_text.end);
    s_text.isComposing = true;
    s_text.isInterim = s_language == IME_LANG_KOR;
    s_text.clauses = composition.clauses;
    for (PlatClause& clause : s_text.clauses) {
        clause.start += s_text.start;
        clause.end += s_text.start;
    }
    ImePostComposition(s_text);
}

void OnEndComposition() {
    if (s_language == IME_LANG_CHT) OsInputPost({.type = OS_INPUT_IME_READING_CLOSED});
    if (s_text.isComposing) EndComposition(true);
}

}  // namespace

u32 ImeLangFromLanguage(u32 language) {
    switch (language) {  // as the program numbers them
        case 1:
            return IME_LANG_KOR;
        case 6:
            return IME_LANG_CHT;
        case 7:
            return IME_LANG_CHS;
        case 8:
            return IME_LANG_JPN;
        default:
            return IME_LANG_NONE;
    }
}

// ---- Events ----

void ImePostState(bool isOpen, u32 imeLanguage) {
    OsInputPost({.type = OS_INPUT_IME_STATE, .a = isOpen, .b = imeLanguage});
}

void ImePostComposition(const ImeText& text) {
    const std::u16string_view terminated(text.text.c_str(), text.text.size() + 1);
    EventImeComposition header{text.start, text.end, text.caret, text.isComposing, text.isInterim, 0, 0, 0, 0};
    header.runCount = static_cast<u32>(text.clauses.size());
    header.textBytes = static_cast<u32>(terminated.size() * sizeof(char16_t));
    header.runBytes = header.runCount * sizeof(PlatClause);
    header.dataBytes = header.textBytes + header.runBytes;
    Post(OS_INPUT_IME_COMPOSITION, header, terminated, text.clauses);
}

void ImePostReading(std::u16string_view text, bool isHorizontal, i32 errorIndex) {
    std::u16string strings;  // of one character each
    for (const char16_t character : text)
        strings += {character, 0};
    const u32 count = static_cast<u32>(text.size());
    Post(OS_INPUT_IME_READING, EventImeReading{isHorizontal, count, errorIndex, count * 4}, strings);
}

void ImePostCandidates(EOsInput type, const PlatCandidates& candidates) {
    constexpr u32 MAX_SHOWN = 10, MIN_PAGE = 9, MAX_CHARS = 255;
    const u32 count = static_cast<u32>(candidates.strings.size());
    const u32 pages = static_cast<u32>(candidates.pageStarts.size());
    const u32 start = candidates.page < pages ? std::min(candidates.pageStarts[candidates.page], count) : 0;
    const u32 next = candidates.page + 1 < pages ? candidates.pageStarts[candidates.page + 1] : count;
    const u32 end = std::clamp(next, start, std::min(start + MAX_SHOWN, count));
    std::u16string strings;
    for (u32 i = start; i < end; ++i) {
        std::u16string string = candidates.strings[i];
        std::erase_if(string, [](char16_t character) { return character <= u' '; });
        strings += string.substr(0, MAX_CHARS) + u'\0';
    }
    Post(type,
         EventImeCandidates{candidates.isVertical, count, 1, candidates.selection, start,
                            std::max(end - start, MIN_PAGE), end - start,
                            static_cast<u32>(strings.size() * sizeof(char16_t))},
         strings);
}

// ---- The game window ----

void ImeAttachWindow(PlatWindow* window) {
    s_isServed = CtfCreate(window);
    s_language = ImeLangFromLanguage(OsLocaleGetLanguage());
    s_isEnabled = s_isOpen = false;
    s_text = {};
}

void ImeDestroy() {
    if (std::exchange(s_isServed, false)) CtfDestroy();
}

bool ImeFilterWindowMessage(u32 message, u64 wParam, i64 lParam) {
    switch (message) {
        case PLAT_MSG_KEYDOWN:
        case PLAT_MSG_KEYUP:
            return s_isServed && CtfOnKey(message == PLAT_MSG_KEYDOWN, static_cast<u32>(wParam));
        case PLAT_MSG_IME_COMPOSITION:
            if (s_isEnabled && !s_isServed) OnComposition(*reinterpret_cast<const PlatComposition*>(lParam));
            return true;
        case PLAT_MSG_IME_ENDCOMPOSITION:
            if (s_isEnabled && !s_isServed) OnEndComposition();
            return true;
        default:
            return false;
    }
}

// ---- Commands ----

void ImeEnable() {
    s_isEnabled = true;
    if (s_isServed) return CtfEnable(true);
    PlatImeEnable(true);
    SetOpen(s_language != IME_LANG_NONE);
}

void ImeDisable() {
    s_isEnabled = s_isOpen = false;
    if (s_isServed) return CtfEnable(false);
    PlatImeEnable(false);
    s_text.isComposing = false;
}

// Without a text service the method shows its candidates itself.
void ImeCloseCandidates() {
    if (s_isServed) CtfCloseCandidates();
}
void ImeSelectCandidate(u32 candidate) {
    if (s_isServed) CtfSelectCandidate(candidate);
}

void ImeCancelComposition() {
    if (s_isServed) return CtfEndComposition();
    PlatImeReset();
    if (s_text.isComposing) EndComposition(false);
}
void ImeCompleteComposition() {
    if (s_isServed) return CtfEndComposition();
    PlatImeReset();
    if (s_text.isComposing) EndComposition(true);
}

// ---- The control that is edited ----

void OsInputImeSetText(std::u16string_view text) {
    if (s_isServed) return CtfSetText(text);
    const std::u16string composed = s_text.text.substr(s_text.start, s_text.end - s_text.start);
    s_text.text = text;
    // The text of another control has no composition in it.
    if (s_text.isComposing &&
        text.substr(std::min<std::size_t>(s_text.start, text.size()), composed.size()) != composed)
        s_text.isComposing = false;
    OsInputImeSetSelection(s_text.caret, s_text.start, s_text.end);
}

void OsInputImeSetSelection(u32 caret, u32 start, u32 end) {
    if (s_isServed) return CtfSetSelection(caret, start, end);
    const u32 length = static_cast<u32>(s_text.text.size());
    s_text.caret = std::min(caret, length);
    s_text.start = std::min({start, end, length});
    s_text.end = std::min(std::max(start, end), length);
}

void OsInputImeSetCaretRect(const Rect4i& rect) {
    if (s_isServed)
        CtfSetCaretRect(rect);
    else
        PlatImeSetCaretRect(rect);
}
