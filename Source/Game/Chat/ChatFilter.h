#pragma once
#include "Base/Types.h"

// Words that players don't want to read, from the game's own list, the message of the day and "ChatFilter.ini".

void CtFilterApply(char16_t* text, u32 level);  // PrefGetChatFilterLevel; changes the text in place

// A name without what stands behind it in round or square brackets, and without double blanks.
void CtCopyPlainName(char16_t* destination, const char16_t* source, u32 destinationChars);
