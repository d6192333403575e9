#pragma once

// Libraries that are found by name while the program runs, and that may be missing.

struct PlatLibrary;

// "x.dll" is looked for as "x.so"; a name without a folder first beside the program, then in the system.
PlatLibrary* PlatLibraryLoad(const char16_t* name);  // null when it is missing
void* PlatLibrarySymbol(PlatLibrary* library, const char* name);
void PlatLibraryFree(PlatLibrary* library);
