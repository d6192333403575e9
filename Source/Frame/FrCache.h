#pragma once
#include <span>

#include "Frame/FrApi.h"

// The frames to draw in one flat list, the topmost last, and what is drawn of them. Both are gathered again only
// after something changed that they depend on.

struct Frame;

struct FrameCachePart {
    u32 m_drawOrder = 0;   // frames of one number are drawn layer by layer together
    u32 m_firstPlace = 0;  // where the draw list has its layers
    u32 m_placeCount = 0;
};

void FrameCacheDropFrames();  // relations, layers, popups or visibility changed
void FrameCacheOnStateChanged(Frame* frame, u32 state, u32 changed);
std::span<Frame* const> FrameCacheGetFrames();
u32 FrameCacheGetChange();  // another number after each FrameCacheDropFrames: the list may name dead frames
u32 FrameGetDrawOrder(const Frame* frame);

void FrameCacheDropDrawList();                                    // layers have more or fewer models than before
void FrameCacheReplaceModels(const Frame* frame, u32 layerMask);  // they have others, but as many
void FrameCacheRender(f32 elapsed);                               // seconds
void FrameCacheFree();                                            // with the last frame
