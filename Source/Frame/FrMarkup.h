#pragma once
#include "Frame/FrApi.h"

// Texts that are read as markup (Frame/Controls/CtlTextMl.h). What people wrote has to stay what it is in them, so they
// have a decoder of their own, which quotes it.

void FrameDecodeMarkup(FrameId frameId, const char16_t* codedText, u32 tag);  // as FrameDecodeText
// Cancelled as all others. As long as there is none, the other texts' decoder takes its place.
void FrameSetMarkupDecoder(decltype(FrameTextDecoder::decode) decode);
