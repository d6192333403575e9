#include "Platform/PlatClipboard.h"

#include <SDL.h>

#include "Platform/PlatBase.h"

std::u16string PlatClipboardGet() {
    if (!SDL_WasInit(SDL_INIT_VIDEO)) return {};
    char* const text = SDL_GetClipboardText();
    std::u16string wide = PlatFromUtf8(text ? text : "");
    SDL_free(text);
    return wide;
}

bool PlatClipboardSet(const char16_t* text) {
    return SDL_WasInit(SDL_INIT_VIDEO) && !SDL_SetClipboardText(PlatToUtf8(text).c_str());
}
