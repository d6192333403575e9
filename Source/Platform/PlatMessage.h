#pragma once

// Shows a text until the user has read it. It needs no window of the program's; without a display the text goes
// to the error output.
void PlatMessageShow(const char16_t* caption, const char16_t* text);
