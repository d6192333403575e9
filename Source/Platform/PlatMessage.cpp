#include "Platform/PlatMessage.h"

#include <SDL.h>

#include <cstdio>

#include "Platform/PlatBase.h"

void PlatMessageShow(const char16_t* caption, const char16_t* text) {
    const std::string title = PlatToUtf8(caption);
    const std::string message = PlatToUtf8(text);
    if (SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_INFORMATION, title.c_str(), message.c_str(), nullptr))
        std::fprintf(stderr, "%s: %s\n", title.c_str(), message.c_str());
}
