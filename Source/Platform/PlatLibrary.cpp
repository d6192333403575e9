/*
 * Loads shared libraries with dlopen, after turning a Windows file name into the native one. A
 * PlatLibrary pointer is simply the handle from dlopen.
 */
#include "Platform/PlatLibrary.h"

#include <dlfcn.h>
#include <strings.h>

#include "Platform/PlatBase.h"
#include "Platform/PlatFile.h"

PlatLibrary* PlatLibraryLoad(const char16_t* name) {
    std::string native = PlatPathToNative(name);
    // The new name ends in ".1", so the ".dll" replacement below leaves it alone.
    if (!strcasecmp(native.c_str(), "openal32.dll")) native = "libopenal.so.1";
    const std::size_t dot = native.rfind('.');
    if (dot != native.npos && !strcasecmp(native.c_str() + dot, ".dll")) native.replace(dot, native.npos, ".so");
    if (native.empty()) return nullptr;
    void* library = nullptr;
    if (native.find('/') == native.npos) {
        const std::string program = PlatPathToNative(PlatFileGetProgram().c_str());
        // For the program "/opt/x/game", "y.so" is tried as "/opt/x/y.so" before the system's
        // folders.
        library = dlopen((program.substr(0, program.rfind('/') + 1) + native).c_str(), RTLD_NOW | RTLD_LOCAL);
    }
    if (!library) library = dlopen(native.c_str(), RTLD_NOW | RTLD_LOCAL);
    return static_cast<PlatLibrary*>(library);
}

void* PlatLibrarySymbol(PlatLibrary* library, const char* name) {
    return dlsym(library, name);
}

void PlatLibraryFree(PlatLibrary* library) {
    dlclose(library);
}
