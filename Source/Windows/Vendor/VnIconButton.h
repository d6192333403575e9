#pragma once
#include <span>

#include "Ui/Core/UiRoom.h"

// Square buttons with a picture, which filter the lists of the pages. They are CtlBtnProcs without a caption.

// A check box for each bag, whose child code is its slot; VN_BAG_EQUIPMENT for what is worn.
u32 VnBagButtonProc(const FrameHdr* hdr, const void* msg, void* out);
constexpr u32 VN_BAG_EQUIPMENT = 21;

// Radio buttons for a profession (0: none) or a type of item.
u32 VnProfessionButtonProc(const FrameHdr* hdr, const void* msg, void* out);
u32 VnUnlockItemTypeProc(const FrameHdr* hdr, const void* msg, void* out);
enum EVnFilterMsg : u32 {
    VN_FILTER_MSG_GET_VALUE = 95,  // out u32
    VN_FILTER_MSG_SET_VALUE,
};
constexpr u32 VN_FILTER_PROFESSIONS[] = {1, 2, 3, 4, 5, 6, 7, 8, 10, 9, 0};  // in the order of their buttons

// A group with the codes from `firstCode` on. With a name they are called by it and their index.
void VnFilterCreate(FrameId parentId, i32 firstCode, FrameMsgProc proc, std::span<const u32> values,
                    const char16_t* name = nullptr);
void VnFilterCheck(FrameId parentId, i32 firstCode, std::span<const u32> values, u32 value);  // silently
void VnFilterPlace(CUiRoom& room, i32 firstCode, u32 count);                                  // a row at the top
