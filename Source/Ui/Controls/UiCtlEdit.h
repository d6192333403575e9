#pragma once
#include "Frame/Controls/CtlEdit.h"

// The game's edit fields.

u32 UiCtlEditProc(const FrameHdr* hdr, const void* msg, void* out);              // a CtlEditProc
u32 UiCtlEditAutoCompleteProc(const FrameHdr* hdr, const void* msg, void* out);  // a CtlEditAutoCompleteProc
u32 UiCtlEditBoxProc(const FrameHdr* hdr, const void* msg, void* out);           // the look of both, added to an edit

// A field behind its label. It takes the messages of CtlEdit.h and raises their notifications.
u32 UiCtlEditLabelProc(const FrameHdr* hdr, const void* msg, void* out);

struct UiCtlEditLabelCreate {
    u32 editStyles;
    const char16_t* codedLabel;
};

enum EUiCtlEditLabelMsg : u32 {
    UI_CTL_EDIT_LABEL_MSG_MEASURE = CTL_EDIT_MSG_EX,  // out Size2f, of the label
    UI_CTL_EDIT_LABEL_MSG_SET_COLOR,                  // const GrColor*, of the label
};
Size2f UiCtlEditLabelMeasure(FrameId frameId);
