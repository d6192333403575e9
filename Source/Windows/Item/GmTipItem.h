#pragma once
#include "Windows/Item/GmItemFrame.h"

// Tooltips of items, for FrameSetTip: the name above the description. They follow changes of their items.

struct GmTipItem {
    u32 id;
    u32 infoFlags = GM_ITEM_INFO_ALL;
};
u32 GmTipItemProc(const FrameHdr* hdr, const void* msg, void* out);
u32 GmTipItemPvpProc(const FrameHdr* hdr, const void* msg, void* out);     // the id is a row of the PvP items
u32 GmTipItemUnlockProc(const FrameHdr* hdr, const void* msg, void* out);  // of the PvP unlocks

struct GmTipItemCount {
    u32 itemId;
    u32 count;
    u32 infoFlags = GM_ITEM_INFO_ALL;
};
u32 GmTipItemCountProc(const FrameHdr* hdr, const void* msg, void* out);  // of so many
u32 GmTipItemStackProc(const FrameHdr* hdr, const void* msg, void* out);  // says how many lots of that count it makes

struct GmTipItemPair {
    u32 itemIdA;
    u32 itemIdB;
    u32 infoFlags = GM_ITEM_INFO_ALL;
};
u32 GmTipItemPairProc(const FrameHdr* hdr, const void* msg, void* out);

u32 GmTipItemElementProc(const FrameHdr* hdr, const void* msg, void* out);  // points to the u32 of a material's element

void GmTipItemSet(FrameId frameId, u32 itemId);  // a GmTipItemProc; 0: no tooltip
