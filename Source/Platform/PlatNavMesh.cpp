/*
 * Holds a plain pointer to the navigation library, null until one is set.
 */
#include "Platform/PlatNavMesh.h"

static IPlatNavLibrary* s_library = nullptr;

IPlatNavLibrary* PlatNavLibraryGet() {
    return s_library;
}
void PlatNavLibrarySet(IPlatNavLibrary* library) {
    s_library = library;
}
