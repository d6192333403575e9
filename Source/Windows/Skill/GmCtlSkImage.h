#pragma once
#include <span>

#include "Frame/FrApi.h"

// The icon of a skill, with what there is to say about it laid over it: recharge, adrenaline, its key, what it needs.

u32 GmCtlSkImageProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 GM_CTL_SKILL_IMAGE_STYLE_TYPED_FRAME = 0x1000;  // frame and timer bar in the colour of the skill's type
constexpr u32 GM_CTL_SKILL_IMAGE_STYLE_WARN_ON_FAILED_REQUIREMENTS = 0x2000;

struct GmSkIconModel {
    HGrModel model;  // the receiver's to close
    Rect4f rect;     // that it covers
};
struct GmSkAdrenaline {
    u32 current = 0;
    u32 total = 0;
};
struct GmSkTime {  // seconds; both are infinite for what never ends
    f32 remaining = 0;
    f32 total = 0;
};

enum EGmCtlSkImageMsg : u32 {                            // those without a word take a value, 1 or 0
    GM_CTL_SKILL_IMAGE_MSG_PLAY_CAPTURE = FRAME_MSG_EX,  // a flash
    GM_CTL_SKILL_IMAGE_MSG_GET_ICON_MODEL,               // out GmSkIconModel
    GM_CTL_SKILL_IMAGE_MSG_SET_AGENT,                    // value: whose skill it is
    GM_CTL_SKILL_IMAGE_MSG_SET_ADRENALINE,               // GmSkAdrenaline or nothing
    GM_CTL_SKILL_IMAGE_MSG_SET_ADRENALINE_TIMER,         // f32 seconds until it is lost
    GM_CTL_SKILL_IMAGE_MSG_SHOW_OVERLAY_0,               // a hero doesn't use it by itself
    GM_CTL_SKILL_IMAGE_MSG_SET_DESATURATED,
    GM_CTL_SKILL_IMAGE_MSG_SET_TIMER_BAR,  // GmSkTime or nothing
    GM_CTL_SKILL_IMAGE_MSG_SHOW_DISABLED,
    GM_CTL_SKILL_IMAGE_MSG_SHOW_OVERLAY_5,        // selected
    GM_CTL_SKILL_IMAGE_MSG_SET_HOTKEY,            // value: a command, or 0
    GM_CTL_SKILL_IMAGE_MSG_SHOW_OVERLAY_8,        // under the pointer
    GM_CTL_SKILL_IMAGE_MSG_SHOW_PENDING,          //
    GM_CTL_SKILL_IMAGE_MSG_SHOW_OVERLAY_10,       // a hero is about to use it
    GM_CTL_SKILL_IMAGE_MSG_SET_RECHARGE,          // GmSkTime or nothing
    GM_CTL_SKILL_IMAGE_MSG_SHOW_OVERLAY_14,       // would take what is dragged
    GM_CTL_SKILL_IMAGE_MSG_SET_FALLBACK_OVERLAY,  // shines while nothing keeps it from being used
    GM_CTL_SKILL_IMAGE_MSG_SET_SKILL,             // value: skill id, or 0
};

// ---- The textures of the icons: there as long as somebody holds the cache, as skill images do ----
void GmSkImageCacheAddRef();
void GmSkImageCacheRelease();
void GmSkImageCachePreload(std::span<const u32> iconFileIds);
void GmSkImageCacheTrim();  // to a hundred, as far as they aren't shown

HGrModel GmSkImageCreateQuadModel(const Rect4f& rect, HGrMaterial material, Coord2f uvOrigin, Size2f uvSize);
