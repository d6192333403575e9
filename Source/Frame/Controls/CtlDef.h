#pragma once
#include "Frame/FrApi.h"

// The two procedures at the bottom of every control and every dialog. A control takes the focus when it is
// clicked and hands it on with Tab, round the dialog or popup that it stands in; a dialog gives it to its first control
// that can take it, and enables and disables its controls with itself. A control keeps the keys that it uses from
// CtlDefProc: the others do what they do without the focus.

u32 CtlDefProc(const FrameHdr* hdr, const void* msg, void* out);
u32 CtlDefDlgProc(const FrameHdr* hdr, const void* msg, void* out);

// Offers the enabled controls around a frame to the visitor until it answers true, also those that are scrolled out of
// sight: first those inside the frame and itself, then what follows it in the dialog, round to the frame again.
// Children come before their parent. Nothing happens for frame 0.
constexpr u32 CTL_WALK_BACKWARD = 0x1;
constexpr u32 CTL_WALK_SKIP_START = 0x2;  // begin with what follows the frame
using CtlWalkVisitor = bool (*)(FrameId frameId, FrameParam userData);
void CtlDefWalkTabStops(FrameId startId, u32 flags, CtlWalkVisitor visitor, FrameParam userData = {});

bool CtlDefFocusIfTabStop(FrameId frameId, FrameParam = {});  // a visitor, for what is in sight
// For a window that has registered Tab, so that it works there before one of its controls has the focus.
void CtlDefTabInto(FrameId windowId, const FrameMsgKey& key);

// Everything below the frame, but not popups and what they hold.
void CtlDefEnableChildren(FrameId frameId, bool enable);
