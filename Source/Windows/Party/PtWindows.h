#pragma once
#include "Frame/FrApi.h"

// The windows of the party, for the tables of the game view. What it says to them is in Windows/Core/GmViewWindows.h.

u32 PtFrameProc(const FrameHdr* hdr, const void* msg, void* out);  // adds UiCtlDlgProc by itself
u32 PtMinionWindowProc(const FrameHdr* hdr, const void* msg, void* out);
u32 PtSearchProc(const FrameHdr* hdr, const void* msg, void* out);
u32 PtBattleGuideProc(const FrameHdr* hdr, const void* msg, void* out);
u32 GmAgentCommanderProc(const FrameHdr* hdr, const void* msg, void* out);
u32 GmPetCommanderProc(const FrameHdr* hdr, const void* msg, void* out);

u32 PtObservedHudProc(const FrameHdr* hdr, const void* msg, void* out);  // the parties of an observed game
u32 PtRedirectProc(const FrameHdr* hdr, const void* msg, void* out);     // the party may move on to another map

// A question with two buttons. The create parameter points to its options.
u32 PartyContextMenuProc(const FrameHdr* hdr, const void* msg, void* out);

struct PartyContextOptions {
    const char16_t* headerText;  // coded
    const char16_t* acceptText;
    const char16_t* cancelText;
    u32 words[3];  // come back with PARTY_MENU_NOTIFY_CHOICE
};
