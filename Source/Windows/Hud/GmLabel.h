#pragma once
#include "Frame/FrApi.h"
#include "Game/Char/CharUiMsg.h"

// A large title with a line below it, over everything its parent shows. It fades in, stays a while and ends by itself.
// A new one makes those before it go.

void GmLabelShow(FrameId parentId, i32 childCode, const UiMsgMapLabel& label);  // without seconds it stays for 4
void GmLabelShowMapTitle(FrameId parentId, i32 childCode);                      // not on every kind of map
void GmLabelHideAll();
