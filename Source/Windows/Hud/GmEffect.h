#pragma once
#include "Frame/FrApi.h"

// An icon for everything that an agent is under, or for each skill that it holds up. They fill the frame from the
// corner that is nearest to that of the screen.

u32 GmEffectProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 GM_EFFECT_STYLE_WHOLE_AREA = 0x1000;  // it measures as all that it is offered
constexpr u32 GM_EFFECT_STYLE_UPKEEP = 0x2000;
constexpr u32 GM_EFFECT_STYLE_CALM = 0x4000;  // icons don't grow as much when they appear

enum EGmEffectMsg : u32 {
    GM_EFFECT_MSG_SET_AGENT = FRAME_MSG_EX,  // value
    GM_EFFECT_MSG_SET_ICON_SIZE,             // f32
};

enum EGmEffectCode : i32 {  // of its children
    CTL_EFFECT_OBJECTIVES = 1,
    CTL_EFFECT_COUNTER = 2,
    CTL_EFFECT_PERCENT = 3,
    CTL_EFFECT_SKILL_FIRST = 4,  // + skill id
    CTL_EFFECT_SKILL_TERM = 0x1000004,
    CTL_EFFECT_UPKEEP_FIRST = CTL_EFFECT_SKILL_TERM,  // + buff id
    CTL_EFFECT_UPKEEP_TERM = 0x2000004,
};

f32 GmEffectGetDefaultIconSize();
