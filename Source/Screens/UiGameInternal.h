#pragma once
#include "Ui/Core/UiScreens.h"

// What the parts of the Game frame share. There is one such frame.

FrameId UiGameGetScreen(i32 childCode);  // EGameChild; 0 also for one that is on its way out
void UiGameWait(i32 childCode);          // for a server: what the player could do meanwhile is shut off

void UiGameSetDownloadMode(u32 mode);  // EDownloadMode; applied when the new screen has been drawn once
