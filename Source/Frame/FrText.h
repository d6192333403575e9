#pragma once
#include "Frame/FrApi.h"

// Text styles, the layout of texts, and decoding for frames.

struct Frame;

struct FrameTextPart {
    u32 m_textStyle = 0;  // at first the parent's
};

void FrameTextDestroy(Frame* frame);  // cancels what is being decoded for it
