#pragma once
#include "Base/Array.h"

// Renders a font file into pictures of characters, as the client's fonts store them.

// Appends the pictures of the characters first to last, for lines of `lineHeight` pixels; see Font/FntRle.h for
// their form. False when the font file can't be read.
bool GlyphsRender(TArray<u8>* stream, const char* fontFile, u32 lineHeight, char16_t first, char16_t last);
