#pragma once
#include "Frame/FrApi.h"

// The options. Whoever opens them adds the look of a window and its title, and applies the form "UiOptions" to the
// parent:
//
//   const FrameId id = FrameCreate(rootId, FRAME_STYLE_POPUP, UI_ROOT_OPTIONS, DlgOptionsProc, {}, u"Options");
//   FrameSubclass(id, UiCtlDlgProc, UI_DLG_CLOSE | UI_DLG_SIZE_WIDTH | UI_DLG_SIZE_HEIGHT);

u32 DlgOptionsProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 DLG_OPTIONS_STYLE_PREGAME = 0x1000;    // without keys and windows; has a place of its own
constexpr u32 DLG_OPTIONS_STYLE_CUSTOMIZE = 0x2000;  // opens with the page of the windows

// ---- Pages ----
u32 DlgOptGeneralProc(const FrameHdr* hdr, const void* msg, void* out);
u32 DlgOptGrProc(const FrameHdr* hdr, const void* msg, void* out);
u32 DlgOptGrAdvancedProc(const FrameHdr* hdr, const void* msg, void* out);  // the lower half of the graphics page
u32 DlgOptAudioProc(const FrameHdr* hdr, const void* msg, void* out);
u32 DlgKeyProc(const FrameHdr* hdr, const void* msg, void* out);
u32 DlgCustomizeProc(const FrameHdr* hdr, const void* msg, void* out);
u32 DlgOptGamepadProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 OPT_MSG_REFRESH = FRAME_MSG_EX;        // to the advanced graphics page: show the settings as they are
constexpr u32 OPT_NOTIFY_APPLIED = FRAME_NOTIFY_EX;  // from it
