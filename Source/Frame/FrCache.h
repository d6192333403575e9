#pragma once
#include <span>

#include "Frame/FrApi.h"

// The frames to draw in one flat list, the topmost last, and what is drawn of them. Both are gathered again only
// after something changed that they depend on.

struct Frame;

struct FrameCachePart {
    u32 m_drawOrder = 0;  // frames of one number are drawn layer by layer together
};

void FrameCacheDropFrames();  // relations, layers, popups or visibility changed
void FrameCacheOnStateChanged(Frame* frame, u32 state, u32 changed);
std::span<Frame* const> FrameCacheGetFrames();
u32 FrameCacheGetChange();  // another number after each FrameCacheDropFrames: the list may name dead frames
u32 FrameGetDrawOrder(const Frame* frame);

void FrameCacheDropDrawList();       // before models of a layer are closed, and when some are added
void FrameCacheRender(f32 elapsed);  // seconds
