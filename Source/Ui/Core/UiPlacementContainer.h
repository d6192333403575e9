#pragma once
#include "Frame/FrApi.h"

// An invisible frame whose items keep their own size and lean to the edges of the screen that it is nearest to.

u32 UiPlacementContainerProc(const FrameHdr* hdr, const void* msg, void* out);

struct UiPlacementItem {
    u32 styles;
    i32 childCode;
    FrameMsgProc proc;
    FrameParam createParam;
};

enum EUiPlacementMsg : u32 {
    UI_PLACEMENT_MSG_ADD = FRAME_MSG_EX,  // UiPlacementItem, out FrameId
    UI_PLACEMENT_MSG_DESTROY,             // value: child code
    UI_PLACEMENT_MSG_GET,                 // value: child code, out FrameId
    UI_PLACEMENT_MSG_EX,
};
FrameId UiPlacementContainerAddItem(FrameId frameId, u32 styles, i32 childCode, FrameMsgProc proc,
                                    FrameParam createParam = {});
FrameId UiPlacementContainerGetItem(FrameId frameId, i32 childCode);  // it must be there

bool UiPlacementIsInLeftHalf(FrameId frameId, const FrameMsgRect& rect);  // of the screen, by its middle
