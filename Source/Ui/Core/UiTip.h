#pragma once
#include "Frame/FrApi.h"

// Tooltips with a text, for FrameSetTip. They break their lines at 400 units.

constexpr u32 UI_TIP_STYLE_NARROW = 0x1000;  // at 200
constexpr u32 UI_TIP_STYLE_WIDE = 0x2000;    // at 600

u32 UiTipTextProc(const FrameHdr* hdr, const void* msg, void* out);  // the create parameter is a coded text
// Such a tip, with a copy of the text.
void UiTipSetText(FrameId frameId, const char16_t* codedText, u32 styles = 0);

// A text that changes while it is shown. The create parameter points to a UiTipDynamic, behind which the factory
// finds what it needs:
//
//   struct GoldTip : UiTipDynamic { u32 bagId; };
//   const GoldTip tip{{CreateGoldTip}, bagId};
//   FrameSetTip(frameId, 0, UiTipDynamicProc, &tip, sizeof tip);
class ITipContent {
public:
    virtual ~ITipContent() = default;
    virtual const char16_t* GetText() = 0;  // coded
    // For every message that the tooltip gets; true when the text has changed.
    virtual bool OnMessage(u32 msgId, FrameParam msg) = 0;
    virtual void GetMessageIds(TArray<u32>* msgIds) = 0;  // to subscribe to
};
struct UiTipDynamic {
    ITipContent* (*factory)(const UiTipDynamic* param);
};
u32 UiTipDynamicProc(const FrameHdr* hdr, const void* msg, void* out);
