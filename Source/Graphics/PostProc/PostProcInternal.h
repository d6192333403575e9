#pragma once
#include <span>
#include <string>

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
    POST_SURFACE_BACK_BUFFER_DEPTH = 1,
    POST_SURFACE_HALF_0 = 2,  // of the screen's width and height
    POST_SURFACE_HALF_1 = 3,
    POST_SURFACE_QUARTER_0 = 4,
    POST_SURFACE_QUARTER_1 = 5,
    // POST_SURFACE_SCENE
    POST_SURFACE_FULL = 7,
    POST_SURFACE_DEPTH = 8,
    POST_SURFACES = 9,
};
void PostProcTargetsInit(u32 surfaceMask);
void PostProcTargetsShutdown();
bool PostProcTargetsPrepare();  // before a frame with effects; false when the device can't draw it

// ---- Steps of a frame ----
void PostProcBeginScene(u32 surface, u32 depth, u32 clearFlags, GrColor color);
void PostProcRenderModels(u32 surface, u32 depth, std::span<const HGrModel> models, u32 renderFlags);
// Each draws the whole of its target from other surfaces.
void PostProcCopy(u32 source, u32 dest);                     // from the back buffer only into one of its size
void PostProcTransfer(u32 source, u32 dest);                 // makes the target darker where the source is dark
void PostProcMotionBlurPass(u32 dest, const Coord2f& blur);  // the last frame's scene over the new one
u32 PostProcBuildBloom(bool isHd);                           // what shines in the scene, blurred; answers where
void PostProcComposite(const PostProcState& state, u32 bloom, u32 dest, bool isTinted);  // scene, bloom and colours
void PostProcFxaaPass(u32 source, u32 dest);
void PostProcOcclude(u32 between, u32 dest);  // how much light reaches what the depth surface shows, blurred
void PostProcEnd();                           // leaves the back buffer as target, and the scene for the next frame
void PostProcForgetScene();                   // it is older than the last frame

// ---- Programs ----
enum EPostPass : u32 {
    POST_PASS_COPY,
    POST_PASS_TRANSFER,
    POST_PASS_BRIGHT,
    POST_PASS_BLUR,
    POST_PASS_FIRST_DOWN,
    POST_PASS_DOWN,
    POST_PASS_UP,
    POST_PASS_MOTION_BLUR,
    POST_PASS_BLOOM,
    POST_PASS_BLOOM_SCREEN,
    POST_PASS_TINT,
    POST_PASS_WAVES,
    POST_PASS_FXAA,
    POST_PASS_SSAO,
};
struct PostPassProgram {
    const char* vertex = nullptr;  // without its version, which is that of the other one
    std::string pixel;
    bool readsBloom = false;  // a second surface
    bool readsDepth = false;
    bool blends = false;  // by its alpha
    bool isGrid = false;  // whose vertices move
};
PostPassProgram PostProcGetProgram(EPostPass pass);
