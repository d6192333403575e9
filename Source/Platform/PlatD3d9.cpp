/*
 * Keeps the installed library's pointer, null until PlatD3d9Set is called.
 */
#include "Platform/PlatD3d9.h"

static IPlatD3d9* s_library = nullptr;

IPlatD3d9* PlatD3d9Get() {
    return s_library;
}
void PlatD3d9Set(IPlatD3d9* library) {
    s_library = library;
}
