#pragma once
#include "Frame/FrApi.h"

// For developers: shows all text styles and the named colours of marked-up texts.

u32 DlgDevTextProc(const FrameHdr* hdr, const void* msg, void* out);
