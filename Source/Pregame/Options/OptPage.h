#pragma once
#include "Ui/Core/UiCtl.h"

// What the pages of the options have in common.

// Children; their texts are string ids.
FrameId OptAddHeader(FrameId pageId, i32 code, u32 textId);
FrameId OptAddText(FrameId pageId, i32 code, u32 textId, const char16_t* name, u32 styles = 0);
FrameId OptAddLabel(FrameId pageId, i32 code, u32 textId, const char16_t* name = nullptr);  // in the labels' colour
FrameId OptAddList(FrameId pageId, i32 code, const char16_t* name = nullptr);
FrameId OptAddCheck(FrameId pageId, i32 code, u32 textId, bool isChecked, const char16_t* name = nullptr);
FrameId OptAddSlider(FrameId pageId, i32 code, i32 min, i32 max, u32 value, const char16_t* name = nullptr);
FrameId OptAddButton(FrameId pageId, i32 code, u32 textId, const char16_t* name = nullptr, u32 styles = 0);

void OptSetSlider(FrameId sliderId, i32 min, i32 max, u32 value);  // the nearest value inside of the range
void OptSelectData(FrameId listId, u32 data);                      // the item with that data, else the first

// A box with a text and one button.
void OptShowMessage(FrameId pageId, i32 code, const char16_t* codedText);

constexpr u32 OPT_NOTIFY_CHECKED = 8, OPT_NOTIFY_UNCHECKED = 9;  // of check boxes (CtlBtn.h)
constexpr bool OptIsCheck(const FrameMsgNotify& notify) {
    return notify.notifyId == OPT_NOTIFY_CHECKED || notify.notifyId == OPT_NOTIFY_UNCHECKED;
}

// A label, and behind the width of all labels its control.
void OptPlaceRow(CUiRoom& room, i32 labelCode, f32 labelWidth, i32 controlCode);
f32 OptMeasureLabels(FrameId pageId, std::initializer_list<i32> codes);  // the widest
