#pragma once
#include "Base/Types.h"

// A coded text as a server sent it, or the empty text when it is broken.
const char16_t* GameCheckText(const char16_t* codedText);
