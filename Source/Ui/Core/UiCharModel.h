#pragma once
#include <span>

#include "View/CpsApi.h"

// For screens that show characters outside of the game world: their lights, how they stand with what they hold, and
// what they wear.

// ---- Lights: a zone of its own, there as long as somebody keeps it ----
void UiCharModelLightsAcquire();
void UiCharModelLightsRelease();
void UiCharModelLightsApply(std::span<const HGrModel> models);

// ---- Pose ----
void UiCharModelPlayPose(HModel model, u32 itemId, bool isAlternate);  // idle, with the item in hand; 0: none

// ---- Equipment ----
enum EUiCharModelEquip : u32 {
    UI_CHAR_MODEL_HIDE_HELM = 0x1,
    UI_CHAR_MODEL_ALTERNATE_POSE = 0x2,
    UI_CHAR_MODEL_HIDE_COSTUME_1 = 0x4,
    UI_CHAR_MODEL_HIDE_COSTUME_2 = 0x8,
};
// Puts on what stands in one slot of the lists; without dyes items keep their own. `model` is the composite's.
void UiCharModelSetEquipment(HComposite composite, HModel model, std::span<const u32> itemIds,
                             std::span<const u32> dyes, u32 slot, u32 flags);
