#pragma once
#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlEditAutoComplete.h"

// The parts of the chat window.

// ---- Its small controls ----
u32 GmChatBtnProc(const FrameHdr* hdr, const void* msg, void* out);    // opens and closes the window
constexpr u32 GM_CHAT_BTN_MSG_SET_OPEN = CTL_BTN_MSG_GET_METRICS + 1;  // value

u32 GmChatPageProc(const FrameHdr* hdr, const void* msg, void* out);     // a CtlPageProc that is only its tabs
u32 GmChatFiltersProc(const FrameHdr* hdr, const void* msg, void* out);  // which channels are shown

u32 GmChatEditProc(const FrameHdr* hdr, const void* msg, void* out);        // added to both lines
constexpr u32 GM_CHAT_EDIT_MSG_SET_HINT = CTL_EDIT_AUTO_MSG_GET_STYLE + 1;  // value: string id or TEXT_NONE
enum EGmChatEditNotify : u32 {
    GM_CHAT_EDIT_NOTIFY_COLOR =
        CTL_EDIT_AUTO_NOTIFY_CHOSEN + 1,  // param: GrColor* of the text; 0 leaves it to the line
    GM_CHAT_EDIT_NOTIFY_KEY,              // param: FrameMsgKey
    GM_CHAT_EDIT_NOTIFY_CHAR,             // param: GmChatChar*
};
struct GmChatChar {
    char16_t typed;
    bool isTaken = false;  // by the chat: then it isn't written
};

// ---- The log ----
u32 GmChatLogProc(const FrameHdr* hdr, const void* msg, void* out);
constexpr u32 GM_CHAT_LOG_MSG_EXPAND = FRAME_MSG_EX;         // value: all lines are shown, and it scrolls
constexpr u32 GM_CHAT_LOG_NOTIFY_WHISPER = FRAME_NOTIFY_EX;  // data: the name that was clicked

// ---- Commands that never reach the server ----
// Both are false for a message that is none of theirs.
bool GmChatRunLocalCommand(const char16_t* message);
bool GmChatRunWebCommand(const char16_t* message, const char16_t* whisperName /* empty on other tabs */);
