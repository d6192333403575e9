#pragma once
#include <string_view>

// Finds the newest window of another program by the beginning of its class and its whole title, and brings it to the
// front. False when there is none. Works without a window of one's own.
bool PlatWindowActivate(std::u16string_view classPrefix, std::u16string_view title);
