/*
 * Keeps the installed library's pointer, null until PlatDsoundSet is called.
 */
#include "Platform/PlatDsound.h"

static IPlatDsound* s_library = nullptr;

IPlatDsound* PlatDsoundGet() {
    return s_library;
}
void PlatDsoundSet(IPlatDsound* library) {
    s_library = library;
}
