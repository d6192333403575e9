#pragma once
#include "Frame/FrApi.h"

// The window of one list of the best. It wants UI_MSG_FEAT_BOARD_SHOW to know which, and takes later ones by itself.

u32 FeatBoardProc(const FrameHdr* hdr, const void* msg, void* out);
