#include "Ui/Core/UiCtl.h"

#include <algorithm>

#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlView.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlPanel.h"

constexpr f32 UNLIMITED = 50000;  // wider than any screen

void CUiCtl::OnFrameLayout(const FrameMsgLayout& layout) {
    CUiRoom room(m_frameId, {std::max(layout.size.width, 0.0f), std::max(layout.size.height, 0.0f)}, false);
    Arrange(room);
}

void CUiCtl::OnFrameMeasure(const FrameMsgMeasure& measure) {
    CUiRoom room(m_frameId, measure.maxSize, true);
    Arrange(room);
    const auto [width, height] = room.GetUsed();
    const bool fits = room.FitsWidth() || measure.maxSize.width >= UNLIMITED;
    if (height) *measure.size = {fits ? width : measure.maxSize.width, height};
}

void CUiCtl::Send(i32 child, u32 msgId, FrameParam msg, void* out) const {
    if (const FrameId id = Child(child)) FrameSendMsg(id, msgId, msg, out);
}

u32 CUiCtl::Ask(i32 child, u32 msgId) const {
    u32 answer = 0;
    Send(child, msgId, {}, &answer);
    return answer;
}

void CUiCtl::Show(i32 child, bool isShown) const {
    const FrameId id = Child(child);
    if (!id || FrameIsShown(id) == isShown) return;
    FrameShow(id, isShown);
    Rearrange();
}

void CUiCtl::Enable(i32 child, bool isEnabled) const {
    if (const FrameId id = Child(child)) FrameEnable(id, isEnabled);
}

void CUiCtl::Rearrange() const {
    FrameInvalidateSize(m_frameId);
    FrameInvalidateLayout(m_frameId);
}

void CUiCtl::Subscribe(std::initializer_list<u32> msgIds) const {
    for (const u32 msgId : msgIds)
        FrameSubscribeMsg(m_frameId, msgId);
}

void CUiCtl::Unsubscribe(std::initializer_list<u32> msgIds) const {
    for (const u32 msgId : msgIds)
        FrameUnsubscribeMsg(m_frameId, msgId);
}

FrameId CUiCtl::AddText(i32 child, u32 textId, const UiTextLook& look) const {
    const FrameId id =
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | look.styles, child, CtlTextProc, TextEncodeId(textId), look.name);
    if (look.textStyle >= 0) FrameSetTextStyle(id, look.textStyle);
    if (look.color) CtlTextSetColor(id, &look.color);
    if (look.textFlags) CtlTextSetFlags(id, look.textFlags);
    return id;
}

FrameId CUiCtl::AddButton(i32 child, u32 textId, u32 styles, const char16_t* name) const {
    return FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | CTL_BTN_STYLE_NO_BOX | styles, child, UiCtlBtnProc,
                       TextEncodeId(textId), name);
}

FrameId CUiCtl::AddView(i32 child, FrameMsgProc pageProc, FrameParam pageParam, u32 pageStyles,
                        const char16_t* name) const {
    const CtlViewChildCreate page{pageStyles, pageProc, pageParam};
    return FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | CTL_VIEW_STYLE_SCROLL_ON_RIGHT, child, UiCtlViewProc, &page,
                       name);
}

FrameId CUiCtl::AddList(i32 child, const char16_t* name) const {
    const FrameId id = AddView(child, CtlFrameListSelectProc, {},
                               CTL_FRAME_LIST_STYLE_SELECT_NEIGHBOUR | CTL_FRAME_LIST_STYLE_AUTO_SELECT, name);
    FrameSubclass(id, UiCtlPanelProc);
    return id;
}

void UiSubscribe(FrameId frameId, std::span<const UiHandler> handlers) {
    constexpr u32 FIRST_BROADCAST = 0x10000000;  // others are sent to one frame, but for some of the engine's own
    for (const UiHandler& handler : handlers) {
        const u32 msgId = handler.msgId;
        if (msgId >= FIRST_BROADCAST || (msgId >= FRAME_MSG_RENDER_BEGIN && msgId < FRAME_MSG_EX))
            FrameSubscribeMsg(frameId, msgId);
        UiSubscribe(frameId, handler.table);
    }
}

const UiHandler* UiFindHandler(std::span<const UiHandler> handlers, u32 msgId) {
    for (const UiHandler& handler : handlers) {
        if (handler.call && handler.msgId == msgId) return &handler;
        if (const UiHandler* const found = UiFindHandler(handler.table, msgId)) return found;
    }
    return nullptr;
}
