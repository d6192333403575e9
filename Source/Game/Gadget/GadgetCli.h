#pragma once
#include "Base/Types.h"

// Gadgets: doors, chests, levers and whatever else stands on the map and can be used. Each is of a kind that the server
// describes.

enum EGadgetKindFlags : u32 { GADGET_SELECTABLE = 0x6, GADGET_TAKES_ITEMS = 0x4 };
struct GadgetKind {
    u32 modelFileId;
    u32 flags;
    u8 scale;  // percent
};
const GadgetKind* GadgetCliGetKind(u32 kind);   // asserts that the server has described it
const char16_t* GadgetCliGetName(u32 agentId);  // coded: its own or that of its kind; null for none
