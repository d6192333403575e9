#pragma once
#include "Frame/FrApi.h"
#include "Graphics/GrLight.h"

// An animated model in a frame, lit by one light of its own. Create it with FRAME_STYLE_NORMALIZED_INPUT, without which
// nothing is drawn, and set a light and a model before its first tick.

u32 Ctl3dModelProc(const FrameHdr* hdr, const void* msg, void* out);

enum ECtl3dModelMsg : u32 {
    CTL_3D_MODEL_MSG_SET_EYE = FRAME_MSG_EX,
    CTL_3D_MODEL_MSG_SET_LIGHT,
    CTL_3D_MODEL_MSG_SET_MODEL = FRAME_MSG_EX + 3,
    CTL_3D_MODEL_MSG_PLAY_SEQUENCE,
    CTL_3D_MODEL_MSG_SET_TARGET,
};

void Ctl3dModelSetEye(FrameId frameId, const Coord3f& eye);
void Ctl3dModelSetTarget(FrameId frameId, const Coord3f& target);  // what the eye looks at; the model's place at first
// The second colour lights all sides alike. With both intensities 0 there is no light any more.
void Ctl3dModelSetLight(FrameId frameId, const Coord3f& direction, GrRgb mainColor, f32 mainIntensity,
                        GrRgb secondColor, f32 secondIntensity);
void Ctl3dModelSetModel(FrameId frameId, const char16_t* fileName);
void Ctl3dModelPlaySequence(FrameId frameId, u32 sequenceId, u32 flags);  // EModelPlay
