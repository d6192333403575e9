#pragma once
#include "Frame/FrApi.h"

// Tooltips: at most one tip frame, a popup of the root, belongs to the hovered frame.

struct Frame;
struct FrameTip;

struct FrameTipPart {
    FrameTip* m_tip = nullptr;
};

void FrameTipDestroy(Frame* frame);
void FrameTipSetActive(Frame* frame);  // or null
