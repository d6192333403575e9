#pragma once
#include "Frame/FrApi.h"

// What is listed on the marketplace leaves it when it is worn, moved, dropped, used, dyed or upgraded, so the player is
// asked first:
//
//   if (!MarpConfirmRemoval(m_frameId, CHILD_CONFIRM, {bagId, 0, MARP_REMOVAL_EQUIP_BAG})) ItemCliEquipBag(bagId, -1);
//
//   void OnFrameNotify(...) {
//       if (notify.childCode == CHILD_CONFIRM && notify.notifyId == MARP_CONFIRM_NOTIFY_YES)
//           ItemCliEquipBag(notify.param.Value(), -1);

enum EMarpRemoval : u32 {
    MARP_REMOVAL_EQUIP = 0,
    MARP_REMOVAL_MOVE = 2,
    MARP_REMOVAL_EQUIP_BAG = 3,
    MARP_REMOVAL_DROP = 5,
    MARP_REMOVAL_USE = 6,
    MARP_REMOVAL_APPLY = 7,  // an upgrade or a tool
    MARP_REMOVAL_DYE = 8,
    MARKETPLACE_CONFIRM_REMOVAL_REASONS = 10,
};
struct MarpRemoval {
    u32 targetItemId;  // comes back with the answer
    u32 namedItemId;   // the listed one; 0: the target
    u32 reason;
};
bool MarpConfirmRemoval(FrameId parentId, i32 childCode, const MarpRemoval& removal);  // false: it isn't listed

enum EMarpConfirmNotify : u32 {  // param: the target
    MARP_CONFIRM_NOTIFY_YES = FRAME_NOTIFY_EX,
    MARP_CONFIRM_NOTIFY_NO,
};

// Who knows the marketplace tells it here. Until then nothing is listed.
void MarpSetListedHook(bool (*isListed)(u32 itemId));
bool MarpIsListed(u32 itemId);
