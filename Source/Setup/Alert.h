#pragma once
#include "Base/Types.h"

// Messages in a small window of their own, for when the game's interface can't show them. They return when the user
// has answered.

// With a link to a page of Base/Url.h. The texts are in the user's code page.
void AlertShow(const char* text, u32 urlId);
bool AlertAsk(const char* text, const char* question, u32 urlId);  // true for "Yes"

void AlertMessage(const char16_t* title, const char16_t* text);
