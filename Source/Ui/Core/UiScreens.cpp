#include "Ui/Core/UiScreens.h"

#include "Frame/FrApi.h"

static FrameMsgProc s_procs[UI_SCREENS];

FrameId UiScreenCreate(EUiScreen screen, FrameId parentId, u32 styles, i32 childCode, FrameParam createParam) {
    ASSERT(screen < UI_SCREENS);
    return s_procs[screen] ? FrameCreate(parentId, styles, childCode, s_procs[screen], createParam) : 0;
}

void UiScreenSetProc(EUiScreen screen, FrameMsgProc proc) {
    ASSERT(screen < UI_SCREENS);
    s_procs[screen] = proc;
}
