#pragma once

// A coded text or nothing, as servers send it, for those who show it: a coded text without content takes the place of
// nothing, which is no coded text.
const char16_t* GameShowText(const char16_t* codedText);
