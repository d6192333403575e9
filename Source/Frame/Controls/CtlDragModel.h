#pragma once
#include "Frame/FrApi.h"

// Shows one model that somebody made and lets the mouse through, so that it can follow the pointer in a drag.
// The create parameter is a pointer to the model's handle, or nothing. The frame keeps a handle of its own.

u32 CtlDragModelProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 CTL_DRAG_MODEL_MSG_SET_MODEL = FRAME_MSG_EX;  // HGrModel*

void CtlDragModelSetModel(FrameId frameId, HGrModel model);  // null: none
