#pragma once
#include "Base/Types.h"

// Screenshots. The first call hides what shall not be in the picture and raises the quality; the next frame is drawn
// that way, and at its end the second call writes it and puts everything back.

void UiScreenBegin(bool keepUi);
void UiScreenComplete();

// The next free name, "qz001.jpg" to "qz999.jpg" in the folder "Screens" of the user's data. False when there is none.
bool UiScreenMakePath(u32 chars, char16_t* path);
