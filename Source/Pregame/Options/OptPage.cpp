/*
 * Helpers with which pages of options create, fill and arrange their children. Controls that can
 * be operated are made through one function, which makes them tab stops and lays a procedure over
 * them that claims the confirming keys while they have the focus; plain texts skip that step. For
 * the layout, a page first measures its labels and then hands the widest width to each row.
 */
#include "Pregame/Options/OptPage.h"

#include <algorithm>

#include "Base/Key.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlDropList.h"
#include "Ui/Controls/UiCtlScroll.h"
#include "Ui/Controls/UiCtlSkin.h"

namespace {

// The control that was used last has the keys, also before buttons of the screen behind the options.
u32 OptControlProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_FOCUS) {
        // Gaining and losing the focus run through the same keys with the same flag, so that
        // whatever was registered is taken back. The message is still passed on below, like the
        // others.
        const auto set = FrameParam(msg).Value() ? FrameRegisterKey : FrameUnregisterKey;
        for (const u32 key : {KEY_ENTER, KEY_KEYPAD_ENTER, KEY_SPACE})
            set(hdr->frameId, key, FRAME_KEY_PRIORITY);
    }
    return FrameDefProc(hdr, msg, out);
}

FrameId AddControl(FrameId pageId, u32 styles, i32 code, FrameMsgProc proc, const char16_t* codedText,
                   const char16_t* name) {
    const FrameId id =
        FrameCreate(pageId, UI_STYLE_IN_LAYOUT | FRAME_STYLE_TABSTOP | styles, code, proc, codedText, name);
    FrameSubclass(id, OptControlProc);
    return id;
}

}  // namespace

FrameId OptAddText(FrameId pageId, i32 code, u32 textId, const char16_t* name, u32 styles) {
    return FrameCreate(pageId, UI_STYLE_IN_LAYOUT | CTLTEXT_STYLE_VCENTER | CTLTEXT_STYLE_SINGLE_LINE | styles, code,
                       CtlTextProc, TextEncodeId(textId), name);
}

FrameId OptAddHeader(FrameId pageId, i32 code, u32 textId) {
    const FrameId id = OptAddText(pageId, code, textId, u"TxtHeader");
    FrameSetTextStyle(id, TEXT_STYLE_HEADER_2);
    return id;
}

FrameId OptAddLabel(FrameId pageId, i32 code, u32 textId, const char16_t* name) {
    const FrameId id = OptAddText(pageId, code, textId, name);
    CtlTextSetColor(id, &UI_COLOR_SELECTED);
    return id;
}

FrameId OptAddList(FrameId pageId, i32 code, const char16_t* name) {
    return AddControl(pageId, CTL_DROPLIST_STYLE_ITEM_TEXT_FLAG, code, UiCtlDropListProc, nullptr, name);
}

FrameId OptAddCheck(FrameId pageId, i32 code, u32 textId, bool isChecked, const char16_t* name) {
    const FrameId id = AddControl(pageId, CTL_BTN_STYLE_TOGGLE, code, UiCtlBtnProc, TextEncodeId(textId), name);
    CtlBtnSetChecked(id, isChecked);
    return id;
}

FrameId OptAddSlider(FrameId pageId, i32 code, i32 min, i32 max, u32 value, const char16_t* name) {
    const FrameId id = AddControl(pageId, 0, code, UiCtlSliderProc, nullptr, name);
    OptSetSlider(id, min, max, value);
    return id;
}

FrameId OptAddButton(FrameId pageId, i32 code, u32 textId, const char16_t* name, u32 styles) {
    return AddControl(pageId, CTL_BTN_STYLE_NO_BOX | CTL_BTN_STYLE_ASPECT_4_5 | styles, code, UiCtlBtnProc,
                      TextEncodeId(textId), name);
}

// The range is set before the value, so the value meets its new limits. With 0 to 100, a value of
// 250 becomes 100; 0xFFFFFFFF turns into -1 in the cast and becomes 0. Min must not be greater
// than max, as std::clamp requires.
void OptSetSlider(FrameId sliderId, i32 min, i32 max, u32 value) {
    CtlSliderSetRange(sliderId, min, max);
    CtlSliderSetValue(sliderId, std::clamp(static_cast<i32>(value), min, max));
}

// The search stops at the first match or at count. With data 1, 3, 5, looking for 5 selects index
// 2; looking for 4 runs to 3, which is no item, and selects 0. An empty list is left without a
// selection.
void OptSelectData(FrameId listId, u32 data) {
    const u32 count = CtlDropListGetItemCount(listId);
    u32 index = 0;
    while (index < count && CtlDropListGetItemData(listId, index) != data)
        ++index;
    if (count) CtlDropListSelect(listId, index < count ? index : 0);
}

// A box still open under this code is destroyed first, so a new message replaces the old one.
// Unlike the Add functions, this takes text that is already coded, not a string id.
void OptShowMessage(FrameId pageId, i32 code, const char16_t* codedText) {
    if (const FrameId oldId = FrameGetChild(pageId, code)) FrameDestroy(oldId);
    const FrameId id = FrameCreate(pageId, FRAME_STYLE_POPUP | DLG_MSG_STYLE_BTN_5 | DLG_MSG_STYLE_IMAGE_0, code,
                                   UiCtlDlgMsgProc, codedText);
    FrameSubclass(id, UiCtlDlgProc);
    DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_5, TextEncodeId(TEXT_OK));
}

// The label takes its width first and the control gets the remainder, so rows given the same
// labelWidth have their controls aligned.
void OptPlaceRow(CUiRoom& room, i32 labelCode, f32 labelWidth, i32 controlCode) {
    room.Left(labelCode, {.width = labelWidth});
    room.RestOfRow(controlCode);
    room.EndRow(FRAME_MARGIN_TOP);
}

// Codes without a child are skipped, so a page may list labels it created only under some
// condition. If none exists the result is 0.
f32 OptMeasureLabels(FrameId pageId, std::initializer_list<i32> codes) {
    f32 width = 0;
    for (const i32 code : codes)
        if (const FrameId id = FrameGetChild(pageId, code)) width = std::max(width, FrameGetIdealSize(id).width);
    return width;
}
