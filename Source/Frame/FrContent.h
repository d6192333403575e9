#pragma once
#include "Base/List.h"
#include "Frame/FrApi.h"

// What a frame shows: its layers of models, its opacity, and the queue of frames whose layers must be built.

struct Frame;

struct FrameContentPart {
    u32 m_invalidLayers = 0xFFFFFFFF;
    TLink m_rebuildLink;
};

enum EFrameContentChange : u32 {
    FRAME_CONTENT_REBUILD_FRAME = 0,  // the frame or its client rectangle has another size
    FRAME_CONTENT_MOVE_FRAME = 1,     // only another place
    FRAME_CONTENT_REBUILD_CLIENT = 2,
    FRAME_CONTENT_MOVE_CLIENT = 3,
    FRAME_CONTENT_REBUILD_LAYERS = 4,  // those of the mask
};

void FrameContentInit(Frame* frame);
void FrameContentApplyStyles(Frame* frame);  // the backdrop of a modal frame
void FrameContentDestroy(Frame* frame);
void FrameContentInvalidate(Frame* frame, u32 change, u32 layerMask = 0);
void FrameContentOnStateChanged(Frame* frame, u32 state, u32 changed);
