#include "Ui/Controls/UiCtlStat.h"

#include <algorithm>

#include "Base/Str.h"
#include "Frame/Controls/CtlText.h"
#include "Graphics/GrFont.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"

namespace {

constexpr u32 FILE_TITLE_BAND = 134732;

class CStat : public CUiCtl {
    enum EChild : i32 { CHILD_NAME, CHILD_VALUE };

    void OnFrameCreate(FrameParam) override {
        const FrameId nameId =
            UiCreatePassive(m_frameId, UI_STYLE_IN_LAYOUT | CTLTEXT_STYLE_SINGLE_LINE, CHILD_NAME, CtlTextProc);
        CtlTextSetColor(nameId, &UI_COLOR_SELECTED);
        UiCreatePassive(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_VALUE, UiCtlStatValueProc);
    }
    void OnFrameGetInsets(Rect4f& insets) override { insets = {0, 2, 0, 2}; }
    void Arrange(CUiRoom& room) override {
        constexpr f32 GAP = 5;
        room.FitWidth();
        room.Right(CHILD_VALUE);
        room.Inset(GAP, FRAME_MARGIN_RIGHT);
        room.Left(CHILD_NAME);
    }

    void SetName(const char16_t* codedText) { SetText(CHILD_NAME, codedText); }
    void SetValue(const char16_t* codedText) { SetText(CHILD_VALUE, codedText); }
    void SetNumber(u32 value) {
        const bool isNegative = value >> 31;
        SetValue(TextEncodeIdArgs(isNegative ? TEXT_NEGATIVE_NUMBER : TEXT_NUMBER,
                                  {{TEXT_NUM1, isNegative ? 0 - value : value}}));
    }
    void SetText(EChild child, const char16_t* codedText) {
        ASSERT(codedText);
        CtlTextSetCodedText(Child(child), codedText);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_CTL_STAT_MSG_SET_NAME, &CStat::SetName>(),
                                             UiOn<UI_CTL_STAT_MSG_SET_VALUE, &CStat::SetValue>(),
                                             UiOn<UI_CTL_STAT_MSG_SET_NUMBER, &CStat::SetNumber>()};
};

u32 UiCtlStatValueSkinProc(const FrameHdr* hdr, const void* msg, void* out) {
    const u32 result = UiCtlPanelProc(hdr, msg, out);
    if (hdr->msgId == FRAME_MSG_GET_INSETS) static_cast<Rect4f*>(out)->bottom -= 2;
    return result;
}

}  // namespace

u32 UiCtlStatProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CStat>(hdr, msg, out);
}

u32 UiCtlStatValueProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE: {
            const auto& create = *static_cast<const FrameMsgClassCreate*>(msg);
            *create.baseProc = CtlTextProc;
            *create.styles |= CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER | CTLTEXT_STYLE_SINGLE_LINE;
            return 0;
        }
        case FRAME_MSG_CREATE:
            CtlTextSetColor(hdr->frameId, &UI_COLOR_TEXT);
            CtlTextSetFlags(hdr->frameId, GR_TEXT_HALO);
            FrameSubclass(hdr->frameId, UiCtlStatValueSkinProc);
            break;
        case FRAME_MSG_MEASURE: {
            constexpr f32 MIN_WIDTH = 23;
            const u32 result = FrameDefProc(hdr, msg, out);
            f32& width = static_cast<const FrameMsgMeasure*>(msg)->size->width;
            width = std::max(width, MIN_WIDTH);
            return result;
        }
    }
    return FrameDefProc(hdr, msg, out);
}

u32 UiCtlSmallTextProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_CLASS_CREATE) {
        const auto& create = *static_cast<const FrameMsgClassCreate*>(msg);
        *create.baseProc = CtlTextProc;
        *create.styles |= CTLTEXT_STYLE_SINGLE_LINE;
        return 0;
    }
    if (hdr->msgId == FRAME_MSG_CREATE) FrameSetTextStyle(hdr->frameId, TEXT_STYLE_CONTROL);
    return FrameDefProc(hdr, msg, out);
}

u32 UiCtlPlusBtnProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_CLASS_CREATE) {
        const auto& create = *static_cast<const FrameMsgClassCreate*>(msg);
        *create.baseProc = UiCtlBtnProc;
        *create.baseFlags = UI_BTN_SMALL;
        *create.baseCreateParam = TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, u"+"}});
        *create.styles |= CTL_BTN_STYLE_NO_BOX;
        return 0;
    }
    const u32 result = FrameDefProc(hdr, msg, out);
    if (hdr->msgId == FRAME_MSG_MEASURE) static_cast<const FrameMsgMeasure*>(msg)->size->width += 16;
    return result;
}

u32 UiCtlTitledFrameProc(const FrameHdr* hdr, const void* msg, void* out) {
    constexpr f32 BAND = 20;  // inside of the frame
    if (hdr->msgId == FRAME_MSG_GET_INSETS) {
        *static_cast<Rect4f*>(out) = {0, 0, 0, BAND};
        return 0;
    }
    if (hdr->msgId == FRAME_MSG_DRAW) {
        const auto& draw = *static_cast<const FrameMsgDraw*>(msg);
        const Rect4f& frame = draw.frameRect;
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
            UiAddBorder(hdr->frameId, {frame.left + 5, frame.top - BAND, frame.right - 5, frame.top + 12},
                        FILE_TITLE_BAND, {128, 32}, FRAME_BACKGROUND_LAYER);
        if (UiIsLayer(draw, FRAME_TITLE_LAYER))
            FrameAddText(hdr->frameId, FrameGetTitle(hdr->frameId), STR_ALL,
                         {frame.left + 32, frame.top - BAND, frame.right - 32, frame.top},
                         FRAME_TEXT_VALIGN_CENTER | FRAME_TEXT_SINGLE_LINE, TEXT_STYLE_BODY_EMPHASIS, GR_TEXT_HALO,
                         0xFFDCDCDC, nullptr, nullptr, FRAME_TITLE_LAYER);
    }
    return FrameDefProc(hdr, msg, out);
}
