#pragma once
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
