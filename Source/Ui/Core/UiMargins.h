#pragma once
#include <algorithm>
#include <initializer_list>

#include "Frame/FrApi.h"

// Places for FrameMarginsLayout that many windows use. All but the first take their room off the margins.

constexpr u32 UI_MARGINS_FILL = FRAME_MARGIN_FILL_H | FRAME_MARGIN_FILL_V;
constexpr u32 UI_MARGINS_ACROSS_TOP = FRAME_MARGIN_TOP | FRAME_MARGIN_FILL_H | FRAME_MARGIN_STACK_V;
constexpr u32 UI_MARGINS_ACROSS_BOTTOM = FRAME_MARGIN_BOTTOM | FRAME_MARGIN_FILL_H | FRAME_MARGIN_STACK_V;
constexpr u32 UI_MARGINS_NEXT_LINE = FRAME_MARGIN_TOP | FRAME_MARGIN_LEFT | FRAME_MARGIN_STACK_V;
constexpr u32 UI_MARGINS_TOP_LEFT = FRAME_MARGIN_TOP | FRAME_MARGIN_LEFT | FRAME_MARGIN_STACK_H;
constexpr u32 UI_MARGINS_TOP_RIGHT = FRAME_MARGIN_TOP | FRAME_MARGIN_RIGHT | FRAME_MARGIN_STACK_H;
constexpr u32 UI_MARGINS_BOTTOM_RIGHT = FRAME_MARGIN_BOTTOM | FRAME_MARGIN_RIGHT | FRAME_MARGIN_STACK_H;
constexpr u32 UI_MARGINS_MIDDLE_LEFT = FRAME_MARGIN_CENTER | FRAME_MARGIN_LEFT | FRAME_MARGIN_STACK_H;
constexpr u32 UI_MARGINS_MIDDLE_RIGHT = FRAME_MARGIN_CENTER | FRAME_MARGIN_RIGHT | FRAME_MARGIN_STACK_H;

inline Rect4f UiMarginsOf(Size2f size) {
    return {0, 0, size.width, size.height};
}

inline void UiMarginsPlaceSized(FrameId frameId, u32 placeFlags, Rect4f* margins, Size2f size) {
    FrameMarginsParams params{FrameMarginsParams::INPUT_WIDTH | FrameMarginsParams::INPUT_HEIGHT, size.width,
                              size.height};
    FrameMarginsLayout(frameId, placeFlags, margins, &params);
}

// Places those of the children that exist side by side, and answers the height of the highest.
inline f32 UiMarginsPlaceRow(FrameId parentId, std::initializer_list<i32> childCodes, u32 placeFlags, Rect4f* margins,
                             f32 minWidth = 0) {
    f32 height = 0;
    for (const i32 childCode : childCodes) {
        const FrameId childId = FrameGetChild(parentId, childCode);
        if (!childId) continue;
        FrameMarginsParams params{FrameMarginsParams::INPUT_MIN_WIDTH, minWidth};
        FrameMarginsLayout(childId, placeFlags, margins, &params);
        height = std::max(height, params.size.height);
    }
    return height;
}
