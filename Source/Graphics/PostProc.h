#pragma once
#include "Base/Array.h"
#include "Graphics/GrTypes.h"

// Draws every 3D frame, through screen effects when there are any: a glow around what is bright (bloom), a tint,
// waves, and the trail of earlier frames. Each effect has a base, which the map sets, and a target, which a spell
// or a scene sets; targets show while the effects are blended in.
//
//   PostProcSetTintTarget(1, 0xFF000000, 1);
//   PostProcBlendIn(0.5f);
//   ...
//   PostProcUpdate(seconds);                          // once a frame
//   PostProcRender(&scene, nullptr, true, skyColor);
//
// Only the colour of a GrColor counts here, not its alpha.

enum EPostProc : u32 {  // effects that can be asked for
    POSTPROC_BLOOM = 0x01,
    POSTPROC_BLOOM_HD = 0x02,  // wider; as FXAA and SSAO only with GR_CAPS_PIXEL_SHADER_3_0
    POSTPROC_OVERLAY = 0x04,
    POSTPROC_MOTION_BLUR = 0x08,
    POSTPROC_TINT = 0x10,  // and waves
    POSTPROC_FXAA = 0x20,  // smooth edges
    POSTPROC_SSAO = 0x40,  // corners get less light; also needs GR_CAPS_DEPTH_TEXTURES
};
void PostProcInit(u32 requested);  // what the device can't do is left out
void PostProcShutdown();           // what is to be shown stays, and shows when it is on again
bool PostProcIsInitialized();

// ---- What is shown ----
void PostProcReset();  // to no effects
void PostProcUpdate(f32 seconds);
void PostProcBlendIn(f32 smoothTime);  // seconds; 0: at once
void PostProcBlendOut(f32 smoothTime);

void PostProcSetBloomTarget(f32 amount);
void PostProcSetDistortionTarget(f32 amplitude, f32 frequency, f32 speed);  // waves; seen only with bloom or tint
void PostProcSetMotionBlurTarget(f32 amount, f32 scale);  // how strong the last frame shows, and how much larger
void PostProcSetTintTarget(f32 amount, GrColor color, f32 saturation);  // saturation 1: as it is, 0: grey

void PostProcSetBloomBase(f32 amount, bool addSmooth);  // `addSmooth` never grows beyond white; not for tints
void PostProcSetTintBase(f32 amount, GrColor color, f32 saturation);

// ---- Frames ----
// Clears the target and draws the scene, then the materials of GR_SORT_OVERLAY in `overlay`, which may be null. The
// scene may get another model at its end.
void PostProcRender(TArray<HGrModel>* scene, const TArray<HGrModel>* overlay, bool clearColor, GrColor color);

// What the effects draw into; null while there is none. Not a new reference.
constexpr u32 POST_SURFACE_SCENE = 6;  // the last frame without its overlay
HGrTexture PostProcGetRenderTarget(u32 surface);
