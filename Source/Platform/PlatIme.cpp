#include "Platform/PlatIme.h"

#include <SDL_syswm.h>

#include <algorithm>
#include <utility>

#include "Platform/PlatBase.h"
#include "Platform/PlatWindowInternal.h"

namespace {

bool s_isEnabled = false;
bool s_isComposing = false;
bool s_isKeyFresh = false;  // a key went down, and its character may follow
bool s_isKeyRepeated = false;
bool s_isShortcut = false;  // with Ctrl, which types nothing in any alphabet

// SDL asks the input method about a key, and reports characters at all, only while text events are on. Without an
// input method they are therefore switched on behind its question: this runs while SDL works on a key press, first
// before the question, then when the press itself is reported. What several keys made together has no key, and comes
// from the keyboard's own rules.
int OnSdlEvent(void*, SDL_Event* event) {
    if (s_isEnabled) return 0;
    if (event->type == SDL_KEYDOWN) SDL_EventState(SDL_TEXTINPUT, SDL_ENABLE);
    if (event->type != SDL_SYSWMEVENT || event->syswm.msg->subsystem != SDL_SYSWM_X11) return 0;
    const XEvent& native = event->syswm.msg->msg.x11.event;
    if (native.type != KeyPress) return 0;
    PlatWindowTakeEvents();  // switching text events off would drop those of the keys before
    SDL_EventState(SDL_TEXTINPUT, native.xkey.keycode ? SDL_DISABLE : SDL_ENABLE);
    return 0;
}

void Compose(PlatWindow* window, PlatComposition composition) {
    s_isComposing = !composition.isResult && !composition.text.empty();
    PlatWindowPostComposition(window, std::move(composition));
    if (!s_isComposing) PlatWindowPost(window, PLAT_MSG_IME_ENDCOMPOSITION, 0, 0);
}

}  // namespace

void PlatImeOpen() {
    SDL_EventState(SDL_SYSWMEVENT, SDL_ENABLE);
    SDL_DelEventWatch(OnSdlEvent, nullptr);
    SDL_AddEventWatch(OnSdlEvent, nullptr);
    s_isEnabled = true;  // SDL starts like that
    PlatImeEnable(false);
}

bool PlatImeOnKey(bool isDown, bool isRepeated, u32 modifiers) {
    s_isShortcut = isDown && modifiers & KMOD_CTRL && !(modifiers & PLAT_ALT_GR);
    s_isKeyFresh = isDown;
    s_isKeyRepeated = isRepeated;
    return isDown && !s_isShortcut;
}

void PlatImeOnText(PlatWindow* window, const char* utf8, bool isSystemKey) {
    std::u16string text = PlatFromUtf8(utf8);
    if (s_isComposing) return Compose(window, {.text = std::move(text), .isResult = true});
    if (s_isShortcut) return;
    const u32 message = isSystemKey ? PLAT_MSG_SYSCHAR : s_isKeyFresh ? PLAT_MSG_CHAR : PLAT_MSG_IME_CHAR;
    for (const char16_t unit : text)
        PlatWindowPost(window, message, unit, s_isKeyRepeated * PLAT_KEY_REPEAT);
}

void PlatImeOnEditing(PlatWindow* window, const char* utf8, i32 start, i32 length) {
    if (!*utf8 && !s_isComposing) return;
    PlatComposition composition{.text = PlatFromUtf8(utf8)};
    const u32 size = static_cast<u32>(composition.text.size());
    composition.cursor = start < 0 ? size : std::min(static_cast<u32>(start), size);
    if (length > 0) {  // the clause that is being converted
        constexpr u32 CHOSEN = 1, CONVERTED = 2;
        const u32 end = std::min(composition.cursor + static_cast<u32>(length), size);
        for (const PlatClause& clause : {PlatClause{0, composition.cursor, CONVERTED},
                                         PlatClause{composition.cursor, end, CHOSEN}, PlatClause{end, size, CONVERTED}})
            if (clause.start < clause.end) composition.clauses.push_back(clause);
    }
    Compose(window, std::move(composition));
}

void PlatImeEnable(bool isOn) {
    if (std::exchange(s_isEnabled, isOn) == isOn) return;
    s_isComposing = false;
    if (isOn)
        SDL_StartTextInput();
    else
        SDL_StopTextInput();
}

void PlatImeReset() {
    s_isComposing = false;
    SDL_ClearComposition();
}

void PlatImeSetCaretRect(const Rect4i& rect) {
    const SDL_Rect place{rect.left, rect.top, rect.Width(), rect.Height()};
    SDL_SetTextInputRect(&place);
}
