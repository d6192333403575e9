#pragma once
#include "Frame/FrMsg.h"

// The screens around the account. How they join the others stands in Ui/Core/UiScreens.h.

u32 ActFrLoginProc(const FrameHdr* hdr, const void* msg, void* out);  // the login, with all that belongs to it
u32 ActCreateProc(const FrameHdr* hdr, const void* msg, void* out);   // a new account; raises EAccountWizardNotify
u32 ActEditProc(const FrameHdr* hdr, const void* msg, void* out);     // what the account holds; the same

// The questions that the error boxes and the game ask. Both tell their parent the answer and are gone.
u32 ActDlgAuthProc(const FrameHdr* hdr, const void* msg, void* out);  // log in again, in an ActDlgAuthBoxProc
u32 DlgConciseSkillsProc(const FrameHdr* hdr, const void* msg, void* out);
enum EDlgConciseNotify : u32 { DLG_CONCISE_NOTIFY_CONCISE = FRAME_NOTIFY_EX, DLG_CONCISE_NOTIFY_FULL };
