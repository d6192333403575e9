#pragma once
#include <span>

#include "Frame/FrApi.h"

// One rectangle of a texture, stretched over the frame, cropped or fitted into it. The create parameter is a
// CtlImgImage* or nothing. The mouse passes through it until it is given mouse flags.

u32 CtlImgProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 CTL_IMG_STYLE_FILL = 0x2000;         // covers the frame, cropped around its middle
constexpr u32 CTL_IMG_STYLE_FILL_ORIGIN = 0x4000;  // the same, cropped at the right and at the bottom
constexpr u32 CTL_IMG_STYLE_FIT = 0x8000;          // shows all of it, in the middle

struct CtlImgImage {
    HGrMaterial material;  // null: nothing
    Size2f texSize;        // of the rectangle, as a part of the texture
    Coord2f texOrigin;     // its upper left corner
    Size2f imageSize;      // in frame units: what the control would like to cover
};

struct CtlImgTexTransform {
    u32 index;  // texture transform of the model
    Coord4f xRow, yRow, zRow;
};

struct CtlImgPoint {
    Coord2f point;
    Coord2f* result;
};

struct CtlImgTexTransforms {
    u32 count;
    const CtlImgTexTransform* transforms;
};

enum ECtlImgNotify : u32 {
    CTL_IMG_NOTIFY_HOVER = FRAME_NOTIFY_EX,  // param 1 or 0
    CTL_IMG_NOTIFY_MOUSE_DOWN,               // param FrameMsgMouse
    CTL_IMG_NOTIFY_DRAG_END,                 // param FrameMsgDrag
};

enum ECtlImgMsg : u32 {
    CTL_IMG_MSG_TO_FRAME = FRAME_MSG_EX,  // CtlImgPoint
    CTL_IMG_MSG_TO_IMAGE,                 // CtlImgPoint
    CTL_IMG_MSG_SET_IMAGE,                // CtlImgImage
    CTL_IMG_MSG_SET_TEX_TRANSFORMS,       // CtlImgTexTransforms
};

// Between points of the frame and fractions of the image, {0, 0} being its upper left corner. They know where the
// image lies once it has been drawn.
Coord2f CtlImgToFrame(FrameId frameId, Coord2f imagePoint);
Coord2f CtlImgToImage(FrameId frameId, Coord2f framePoint);
void CtlImgSetImage(FrameId frameId, HGrMaterial material, Size2f imageSize, Size2f texSize, Coord2f texOrigin);
void CtlImgSetTexTransforms(FrameId frameId, std::span<const CtlImgTexTransform> transforms);
