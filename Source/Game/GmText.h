#pragma once
#include "Base/Types.h"

// A coded text as a server sent it, or the empty text when it is broken.
const char16_t* GameCheckText(const char16_t* codedText);
// The same text, for those who show it: an empty one is no coded text, so a coded one without content takes its place.
const char16_t* GameShowText(const char16_t* codedText);
// The id of a file as a server sent it, or 0 when no file can have it.
u32 GameCheckFile(u32 fileId);
