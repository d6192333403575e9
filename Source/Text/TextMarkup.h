#pragma once
#include "Text/TextApi.h"

// As TextDecode, for a text that is read as markup. Plain texts in it are quoted, because people wrote them; only those
// of TEXT_LITERAL may hold tags.
void TextDecodeMarkup(const char16_t* codedText, TextResultFunc resultFunc, void* argument);
