#pragma once
#include "Frame/FrApi.h"

// What a skill image lays over its icon. Each is a frame that fills it.

enum EGmSkMark : u32 {  // pictures that don't change
    GM_SK_MARK_SUPPRESSED,
    GM_SK_MARK_SELECTED,
    GM_SK_MARK_HOVER,
    GM_SK_MARK_ACTIVE,
    GM_SK_MARK_READY,
    GM_SK_MARK_DROP,
    GM_SK_MARKS,
};
FrameMsgProc GmCtlSkEffectImageProc(EGmSkMark mark);  // each is a class of its own

u32 GmCtlSkEffectDisabledProc(const FrameHdr* hdr, const void* msg, void* out);
u32 GmCtlSkEffectPendingProc(const FrameHdr* hdr, const void* msg, void* out);
// The create parameter is the id of a file; it fades away and destroys itself when that has arrived.
u32 GmCtlSkEffectLoadingProc(const FrameHdr* hdr, const void* msg, void* out);

u32 GmCtlSkEffectAdrenalineProc(const FrameHdr* hdr, const void* msg, void* out);
constexpr u32 GM_SK_ADRENALINE_MSG_SET_FILL = FRAME_MSG_EX;       // f32, 0 to 1
constexpr u32 GM_SK_ADRENALINE_MSG_SET_TIMER = FRAME_MSG_EX + 1;  // f32 seconds; it blinks before they are over

u32 GmCtlSkEffectTimerBarProc(const FrameHdr* hdr, const void* msg, void* out);
constexpr u32 GM_SK_TIMER_BAR_MSG_SET_COLOR = FRAME_MSG_EX;     // value
constexpr u32 GM_SK_TIMER_BAR_MSG_SET_TIME = FRAME_MSG_EX + 1;  // GmSkTime
void GmCtlSkEffectPlaceBar(FrameId barId, Size2f iconSize);     // a thin one, along the lower edge

u32 GmCtlSkEffectKeyProc(const FrameHdr* hdr, const void* msg, void* out);
constexpr u32 GM_SK_KEY_MSG_SET_ACTION = FRAME_MSG_EX;  // value: a command, or 0

u32 GmCtlSkEffectRechargeProc(const FrameHdr* hdr, const void* msg, void* out);
constexpr u32 GM_SK_RECHARGE_MSG_SET_TIME = FRAME_MSG_EX;  // GmSkTime
constexpr u32 GM_SK_RECHARGE_NOTIFY_DONE = FRAME_NOTIFY_EX;

u32 GmCtlSkEffectRequirementsProc(const FrameHdr* hdr, const void* msg, void* out);
constexpr u32 GM_SK_REQUIREMENTS_MSG_HAS_FAILED = FRAME_MSG_EX;  // out bool
constexpr u32 GM_SK_REQUIREMENTS_MSG_SET = FRAME_MSG_EX + 1;     // GmSkRequirements

u32 GmCtlSkCaptureProc(const FrameHdr* hdr, const void* msg, void* out);  // a flash that destroys itself

void GmSkModelFit(HGrModel unitModel, Size2f size);  // stretches a model of 1 x 1 over a frame
