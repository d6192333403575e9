#pragma once
#include <string>

// The clipboard, for the thread that owns the windows; without a window it's empty. What is put there is gone
// when the program ends.
std::u16string PlatClipboardGet();
bool PlatClipboardSet(const char16_t* text);
