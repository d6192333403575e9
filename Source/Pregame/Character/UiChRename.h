#pragma once
#include "Frame/FrApi.h"
#include "Ui/Core/UiScreens.h"

// Give a character a new name. The create parameter is the old one. They are gone after either notification.

u32 UiChRenameProc(const FrameHdr* hdr, const void* msg, void* out);      // for one that must have a new name
u32 UiChPaidRenameProc(const FrameHdr* hdr, const void* msg, void* out);  // uses up one that the account has bought

enum EChRenameNotify : u32 {
    CH_RENAME_NOTIFY_DONE = FRAME_NOTIFY_EX,
    CH_RENAME_NOTIFY_CANCEL,
};

u32 ChGetRenamesLeft();  // that the account has bought and not used
