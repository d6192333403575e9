#pragma once
#include "Frame/Controls/CtlPage.h"

// The game's tabbed pages, and classes for what stands on them.

u32 UiCtlPageProc(const FrameHdr* hdr, const void* msg, void* out);
u32 UiCtlPageBodyProc(const FrameHdr* hdr, const void* msg, void* out);  // added to each page
u32 UiCtlTabProc(const FrameHdr* hdr, const void* msg, void* out);       // added to each tab

u32 UiCtlHeaderTextProc(const FrameHdr* hdr, const void* msg, void* out);   // a CtlTextProc
u32 UiCtlFadeOnHoverProc(const FrameHdr* hdr, const void* msg, void* out);  // pale while the pointer is elsewhere
