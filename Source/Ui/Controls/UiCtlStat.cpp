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

namespace {

constexpr u32 FILE_TITLE_BAND = 134732;

enum EChild : i32 { CHILD_NAME, CHILD_VALUE };

constexpr u32 PLACE_NAME = FRAME_MARGIN_LEFT | FRAME_MARGIN_CENTER | FRAME_MARGIN_STACK_H;
constexpr u32 PLACE_VALUE = FRAME_MARGIN_RIGHT | FRAME_MARGIN_CENTER | FRAME_MARGIN_STACK_H;

void CreateStat(FrameId frameId) {
    constexpr u32 STYLES = FRAME_STYLE_PARENT_LAYOUT | FRAME_STYLE_PARENT_SIZE;
    const FrameId nameId = FrameCreate(frameId, STYLES | CTLTEXT_STYLE_SINGLE_LINE, CHILD_NAME, CtlTextProc);
    CtlTextSetColor(nameId, &UI_COLOR_SELECTED);
    FrameSetMouseFlags(nameId, 0, FRAME_ALL_FLAGS);
    FrameSetMouseFlags(FrameCreate(frameId, STYLES, CHILD_VALUE, UiCtlStatValueProc), 0, FRAME_ALL_FLAGS);
}

void MeasureStat(FrameId frameId, const FrameMsgMeasure& measure) {
    constexpr f32 GAP = 5;
    Rect4f margins{0, 0, measure.maxSize.width, measure.maxSize.height};
    Size2f used;
    FrameMarginsMeasure(FrameGetChild(frameId, CHILD_VALUE), PLACE_VALUE, &margins, &used);
    FrameMarginsReserve(GAP, FRAME_MARGIN_RIGHT, &margins, &used);
    FrameMarginsMeasure(FrameGetChild(frameId, CHILD_NAME), PLACE_NAME, &margins, &used);
    *measure.size = used;
}

u32 UiCtlStatValueSkinProc(const FrameHdr* hdr, const void* msg, void* out) {
    const u32 result = UiCtlPanelProc(hdr, msg, out);
    if (hdr->msgId == FRAME_MSG_GET_INSETS) static_cast<Rect4f*>(out)->bottom -= 2;
    return result;
}

}  // namespace

u32 UiCtlStatProc(const FrameHdr* hdr, const void* msg, void* out) {
    const FrameId frameId = hdr->frameId;
    const auto setValue = [&](const char16_t* codedText) {
        ASSERT(codedText);
        CtlTextSetCodedText(FrameGetChild(frameId, CHILD_VALUE), codedText);
        return 0;
    };
    switch (hdr->msgId) {
        case FRAME_MSG_CREATE:
            CreateStat(frameId);
            break;
        case FRAME_MSG_GET_INSETS:
            *static_cast<Rect4f*>(out) = {0, 2, 0, 2};
            return 0;
        case FRAME_MSG_LAYOUT: {
            const Size2f size = static_cast<const FrameMsgLayout*>(msg)->size;
            Rect4f margins{0, 0, size.width, size.height};
            FrameMarginsLayout(FrameGetChild(frameId, CHILD_VALUE), PLACE_VALUE, &margins);
            FrameMarginsLayout(FrameGetChild(frameId, CHILD_NAME), PLACE_NAME, &margins);
            return 0;
        }
        case FRAME_MSG_MEASURE:
            MeasureStat(frameId, *static_cast<const FrameMsgMeasure*>(msg));
            return 0;
        case UI_CTL_STAT_MSG_SET_NAME: {
            const char16_t* const codedName = static_cast<const char16_t*>(msg);
            ASSERT(codedName);
            CtlTextSetCodedText(FrameGetChild(frameId, CHILD_NAME), codedName);
            return 0;
        }
        case UI_CTL_STAT_MSG_SET_VALUE:
            return setValue(static_cast<const char16_t*>(msg));
        case UI_CTL_STAT_MSG_SET_NUMBER: {
            const u32 value = FrameParam(msg).Value();
            const bool isNegative = value >> 31;
            return setValue(TextEncodeIdArgs(isNegative ? TEXT_NEGATIVE_NUMBER : TEXT_NUMBER,
                                             {{TEXT_NUM1, isNegative ? 0 - value : value}}));
        }
    }
    return FrameDefProc(hdr, msg, out);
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
