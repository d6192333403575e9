/*
 * Passes text to and from SDL's clipboard, which holds UTF-8 where the program uses UTF-16; while
 * g_platPretends is set, a string inside the process takes its place.
 */
#include "Platform/PlatClipboard.h"

#include <SDL.h>

#include "Platform/PlatBase.h"
#include "Platform/PlatFileInternal.h"

static std::u16string s_pretended;  // see PlatPretend

std::u16string PlatClipboardGet() {
    if (g_platPretends) return s_pretended;
    if (!SDL_WasInit(SDL_INIT_VIDEO)) return {};
    char* const text = SDL_GetClipboardText();
    std::u16string wide = PlatFromUtf8(text ? text : "");
    SDL_free(text);
    return wide;
}

bool PlatClipboardSet(const char16_t* text) {
    if (g_platPretends) {
        s_pretended = text;
        return true;
    }
    return SDL_WasInit(SDL_INIT_VIDEO) && !SDL_SetClipboardText(PlatToUtf8(text).c_str());
}
