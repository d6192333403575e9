#pragma once
#include "Frame/FrApi.h"

u32 CreditsCategoryProc(const FrameHdr* hdr, const void* msg, void* out);  // the create parameter is a CreditsRow
