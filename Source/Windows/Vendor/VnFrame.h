#pragma once
#include "Frame/FrMsg.h"

// The window in which the player deals with a character: a page for each service, added by VENDOR_MSG_ADD_SERVICE.
u32 VnFrameProc(const FrameHdr* hdr, const void* msg, void* out);
constexpr i32 VN_FRAME_CHILD_PAGES = 0;
bool VnHasPage(u32 service);

// The pages. Their create parameter points to a CharTransactionService.
u32 VnAcctNameSetProc(const FrameHdr* hdr, const void* msg, void* out);
u32 VnBuyProc(const FrameHdr* hdr, const void* msg, void* out);
u32 VnCollectProc(const FrameHdr* hdr, const void* msg, void* out);
u32 VnCraftProc(const FrameHdr* hdr, const void* msg, void* out);
u32 VnCustomizeProc(const FrameHdr* hdr, const void* msg, void* out);
u32 VnGuildAddServiceProc(const FrameHdr* hdr, const void* msg, void* out);
u32 VnGuildAdjustFactionProc(const FrameHdr* hdr, const void* msg, void* out);
u32 VnGuildRegisterProc(const FrameHdr* hdr, const void* msg, void* out);
u32 VnGuildTabardProc(const FrameHdr* hdr, const void* msg, void* out);
u32 VnLearnSkillProc(const FrameHdr* hdr, const void* msg, void* out);
u32 VnSellProc(const FrameHdr* hdr, const void* msg, void* out);
u32 VnTradeBuyProc(const FrameHdr* hdr, const void* msg, void* out);
u32 VnTradeSellProc(const FrameHdr* hdr, const void* msg, void* out);
u32 VnUnlockHeroProc(const FrameHdr* hdr, const void* msg, void* out);
u32 VnUnlockItemProc(const FrameHdr* hdr, const void* msg, void* out);
u32 VnUnlockSkillProc(const FrameHdr* hdr, const void* msg, void* out);
