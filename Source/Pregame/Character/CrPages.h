#pragma once
#include "Pregame/Character/CrContext.h"

// The pages of the creation of characters. Their create parameter is the context, which outlives them.

u32 CrStateBarProc(const FrameHdr* hdr, const void* msg, void* out);  // where the player is; leads anywhere
u32 CrChapterProc(const FrameHdr* hdr, const void* msg, void* out);
u32 CrProfessionProc(const FrameHdr* hdr, const void* msg, void* out);
u32 CrSexProc(const FrameHdr* hdr, const void* msg, void* out);
u32 CrAppearanceProc(const FrameHdr* hdr, const void* msg, void* out);
u32 CrBodyScaleProc(const FrameHdr* hdr, const void* msg, void* out);
u32 CrItemColorProc(const FrameHdr* hdr, const void* msg, void* out);
u32 CrDollProc(const FrameHdr* hdr, const void* msg, void* out);  // keeps the character in the scene as it is chosen
u32 CrNameProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 CR_PAGE_NOTIFY_NEXT = FRAME_NOTIFY_EX;  // the choice of this page is made

enum ECrNameMsg : u32 {
    CR_NAME_MSG_GET_NAME = FRAME_MSG_EX,  // value: characters of the buffer; out char16_t*
    CR_NAME_MSG_DROP_FOCUS,
};

constexpr u32 CR_SOUND_CLICK = 175328;
