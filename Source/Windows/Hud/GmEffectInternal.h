#pragma once
#include "Game/Char/CharCliSkill.h"
#include "Windows/Hud/GmHudInternal.h"

// The icons of the effects monitor. Their create parameter is a GmEffectIconCreate.

struct GmEffectIconCreate {
    u32 agentId;
    u32 skillId = 0;
    const CharUpkeep* upkeep = nullptr;
};

u32 GmEffectSkillIconProc(const FrameHdr* hdr, const void* msg, void* out);
u32 GmEffectUpkeepIconProc(const FrameHdr* hdr, const void* msg, void* out);
u32 GmEffectObjectivesIconProc(const FrameHdr* hdr, const void* msg, void* out);
u32 GmEffectCounterIconProc(const FrameHdr* hdr, const void* msg, void* out);
u32 GmEffectPercentIconProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 EFFECT_ICON_STYLE_CALM = 0x1000;
constexpr u32 EFFECT_PERCENT_NONE = 100;

enum EEffectIconMsg : u32 {
    EFFECT_ICON_MSG_POP_IN = FRAME_MSG_EX,
    EFFECT_ICON_MSG_SET_PLACEMENT,  // HudPlacement of the monitor
    EFFECT_ICON_MSG_ADD_EFFECT,     // CharEffect, at the address under which it will be removed
};
enum EEffectIconNotify : u32 {
    EFFECT_ICON_NOTIFY_CHANGED = FRAME_NOTIFY_EX,
    EFFECT_ICON_NOTIFY_OVER,  // it is destroyed before the notification returns
};
