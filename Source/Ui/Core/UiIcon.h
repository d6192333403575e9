#pragma once
#include "Frame/FrApi.h"

// Icons of items and skills. Those that were asked for last are kept, so that no window loads one again.

// New handles, for the caller to close.
HGrTexture UiIconGetItem(u32 itemId);
HGrTexture UiIconGetPvpItem(u32 pvpIndex, u32 extra);  // extra: its dye
HGrTexture UiIconGetUnlock(u32 unlockIndex);

void UiIconRelease(u32 itemId);      // forgets it
void UiIconReleaseItem(u32 itemId);  // and tells the windows to ask again: UI_MSG_ICON_CHANGED

// ---- Framed icons in the cells of an image list ----
constexpr Coord2u UI_ICON_DIMS{56, 56};
// The cells of a small list fade with their frame. The list grows beyond its capacity.
HFrameImageList UiIconCreateImageList(u32 capacity, bool isSmall);

enum EUiIconSkillFlag : u32 {
    UI_ICON_SKILL_GRAY = 0x1,
    UI_ICON_SKILL_EMPTY_SLOT = 0x4,  // in place of any skill
    UI_ICON_SKILL_MARK_1 = 0x8,
    UI_ICON_SKILL_MARK_2 = 0x10,
};
void UiIconSetSkill(HFrameImageList list, u32 index, u32 skillId /* or 0 */, u32 flags);
void UiIconSetFromFile(HFrameImageList list, u32 index, const char16_t* filename);

void UiIconCreateSkillOverlays();  // ahead of the first cell, which would make them otherwise
void UiIconShutdown();             // forgets all; the ids of items last only as long as their map
