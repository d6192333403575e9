#pragma once
#include "Frame/FrApi.h"

// One image of an image list. The create parameter is a CtlImageListImage* or nothing. The mouse passes through it
// until it is given mouse flags.

u32 CtlImageListProc(const FrameHdr* hdr, const void* msg, void* out);

struct CtlImageListImage {
    HFrameImageList imageList;
    u32 imageIndex = 0xFFFFFFFF;  // none
};

enum ECtlImageListNotify : u32 {
    CTL_IMAGE_LIST_NOTIFY_HOVER = FRAME_NOTIFY_EX,  // param 1 or 0
    CTL_IMAGE_LIST_NOTIFY_MOUSE_DOWN,               // param FrameMsgMouse
    CTL_IMAGE_LIST_NOTIFY_DRAG_END,                 // param FrameMsgDrag
};

enum ECtlImageListMsg : u32 {
    CTL_IMAGE_LIST_MSG_GET_IMAGE = FRAME_MSG_EX,
    CTL_IMAGE_LIST_MSG_GET_IMAGE_INDEX,
    CTL_IMAGE_LIST_MSG_SET_IMAGE_INDEX,
    CTL_IMAGE_LIST_MSG_SET_IMAGE,
};

CtlImageListImage CtlImageListGetImage(FrameId frameId);  // the list's handle is the caller's to close
u32 CtlImageListGetImageIndex(FrameId frameId);
void CtlImageListSetImageIndex(FrameId frameId, u32 imageIndex);
void CtlImageListSetImage(FrameId frameId, HFrameImageList imageList, u32 imageIndex);
