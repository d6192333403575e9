#pragma once
#include "Base/List.h"
#include "Frame/FrApi.h"

// What a frame shows: its layers of models, its opacity, and the queue of frames whose layers must be built.

struct Frame;

struct FrameBackdrop {  // dims what lies behind a modal frame
    f32 elapsed = 0;    // seconds since the frame was made
    HGrModel model;     // null until the frame is drawn
    TLink m_link;
};

struct FrameFadeState {
    f32 seconds = 0;
    f32 elapsed = 0;  // below 0 when the frame is still on its way to the source
    f32 sourceOpacity = 1;
    f32 targetOpacity = 1;
    u32 flags = 0;  // FRAME_FADE_
};

struct FrameContentPart {
    u32 m_invalidLayers = 0xFFFFFFFF;
    bool m_isMoved = false;                     // all models need the frame's new place
    u8 m_builds = 0;                            // in the tick m_buildTick
    u32 m_buildTick = 0;                        //
    u32 m_layerEnd[FRAME_CONTENT_LAYERS] = {};  // in m_models
    TArray<HGrModel> m_models;                  // layer after layer
    f32 m_opacity = 1;
    FrameFadeState m_fade;
    FrameBackdrop* m_backdrop = nullptr;
    TLink m_rebuildLink;
    TLink m_fadeLink;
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

void FrameContentShowCaret();  // for its next layer: it has moved and must be seen, whatever the blinking says

// Once a drawn frame, after the layout: builds layers, fades, blinks the caret. Seconds.
void FrameContentTick(f32 elapsed);

// Into a layer that is being built. The models become the layer's own, or it duplicates their handles.
void FrameContentAdd(Frame* frame, std::span<const HGrModel> models, u32 layer, bool takeOwnership);
std::span<const HGrModel> FrameContentGetLayer(const Frame* frame, u32 layer);

// With that of the frames around it. The layers have it already; this is for what a frame draws by itself, as it does in
// FRAME_MSG_RENDER_3D.
f32 FrameGetShownOpacity(FrameId frameId);
