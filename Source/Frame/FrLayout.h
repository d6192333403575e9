#pragma once
#include "Frame/FrApi.h"

// Layout items pin children to the frame's edges or to each other.

struct Frame;

struct FrameLayoutItem {
    i32 childCode;
    u32 flags;  // FRAME_LAYOUT_
    i32 siblingCode;
};

struct FrameLayoutPart {
    TArray<FrameLayoutItem> m_layoutItems;
};

void LayoutArrange(Frame* frame, Size2f size);
Size2f LayoutMeasure(Frame* frame, Size2f size);
