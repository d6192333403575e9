#pragma once
#include "Frame/Controls/CtlTextBtn.h"

// A text that opens one of the game's web pages: a CtlTextBtnProc whose create parameter is an EUiUrl.

u32 UiCtlUrlProc(const FrameHdr* hdr, const void* msg, void* out);

enum EUiUrl : u32 {  // rows of the table of pages; those that have no name yet are numbers
    UI_URL_SUPPORT = 13,
    UI_URLS = 26,
};

constexpr u32 UI_CTL_URL_MSG_SET = 95;  // value: EUiUrl
