#pragma once
#include <span>

#include "Base/Math.h"
#include "Graphics/PostProc.h"

// What the frames are drawn with at this moment.
struct PostProcState {
    u32 enabled = 0;  // EPostProc: what the device and the user allow
    u32 active = 0;   // and what there is to see of it
    f32 bloom = 0;
    bool bloomAddSmooth = false;
    Coord2f motionBlur = {0, 1};  // amount, scale
    Coord2f tint = {0, 1};        // amount, saturation
    Coord3f tintColor = {1, 1, 1};
    bool hasDistortion = false;
    Coord3f distortion;  // amplitude, frequency, phase
};
const PostProcState& PostProcGetState();
void PostProcDropGlow();  // the model by which frames glow that are drawn without effects

// ---- Surfaces: the back buffer, and pictures that passes read and write ----
enum EPostSurface : u32 {
    POST_SURFACE_BACK_BUFFER = 0,
    POST_SURFACE_QUARTER_0 = 4,  // of the screen's width and height
    POST_SURFACE_QUARTER_1 = 5,
    // POST_SURFACE_SCENE
};
void PostProcTargetsInit();
void PostProcTargetsShutdown();
bool PostProcTargetsPrepare();  // before a frame with effects; false when the device can't draw it

// ---- Steps of a frame ----
void PostProcBeginScene(u32 surface, u32 clearFlags, GrColor color);
void PostProcRenderModels(u32 surface, std::span<const HGrModel> models, u32 renderFlags);
void PostProcCopyBackBuffer();  // into the scene's surface
// Each draws the whole of its target from other surfaces.
void PostProcCopy();                           // the scene onto the back buffer
void PostProcMotionBlur(const Coord2f& blur);  // the last frame's scene over the back buffer
void PostProcBuildBloom();                     // what shines in the scene, blurred
// Scene, bloom and colours onto the back buffer.
void PostProcComposite(const PostProcState& state, bool isTinted);
void PostProcEnd();          // leaves the back buffer as target, and the scene for the next frame
void PostProcForgetScene();  // it is older than the last frame
