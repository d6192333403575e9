#pragma once
#include "Frame/FrApi.h"

// A square picture of a map. The create parameter is the map's id, or MISSIONS for none yet.

u32 UiMapPictureProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 UI_MAP_PICTURE_STYLE_NO_FRAME = 0x1000;
constexpr u32 UI_MAP_PICTURE_STYLE_NO_CAPTION = 0x2000;

constexpr u32 UI_MAP_PICTURE_MSG_SET = FRAME_MSG_EX;  // value: map id

HGrMaterial UiMapPictureMaterial(u32 fileId);  // to be closed
