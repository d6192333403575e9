#include <algorithm>

#include "Frame/Controls/CtlEditAutoComplete.h"
#include "Frame/Controls/CtlPage.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Game/Chat/ChatLog.h"
#include "Game/Chat/CommCli.h"
#include "Game/Mission/MsCli.h"
#include "Settings/Pref.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlPage.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Controls/UiCtlTip.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Chat/GmChatInternal.h"

namespace {

// ---- The button ----

constexpr u32 FILE_BUTTON = 143014;
constexpr Coord2u BUTTON_ART_DIMS{64, 64}, BUTTON_CELL{40, 32};

// ---- The tabs ----

u32 GmChatTabBtnProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId != FRAME_MSG_GET_INSETS) return UiCtlTabProc(hdr, msg, out);
    const f32 side = FrameGetPixelSize() > 1 ? 1 : 6;  // letters don't shrink with a small interface
    *static_cast<Rect4f*>(out) = {side, 0, side, CtlBtnIsChecked(hdr->frameId) ? 3.0f : 5.0f};
    return 0;
}

// ---- The filters ----

struct Filter {
    u32 commType;
    u32 text;
    u32 observerText = text;
};
constexpr Filter FILTERS[] = {{COMM_ALL, 718},   {COMM_GUILD, 717},      {COMM_PARTY, 720, 719},
                              {COMM_TRADE, 721}, {COMM_ALLIANCE, 27504}, {COMM_EMOTE, 716}};

class CGmChatFilters : public CUiCtl {
public:
    void OnFrameCreate(FrameParam) override {
        for (i32 code = 0; const Filter& filter : FILTERS) {
            const FrameId id = FrameCreate(m_frameId, CTL_BTN_STYLE_TOGGLE, code++, UiCtlBtnProc,
                                           TextEncodeId(MissionCliIsObserver() ? filter.observerText : filter.text));
            CtlBtnSetChecked(id, !CtChatIsChannelHidden(filter.commType));
        }
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != CTL_BTN_NOTIFY_CHECKED && notify.notifyId != CTL_BTN_NOTIFY_UNCHECKED) return;
        const u32 prefFilterFlag = CtChatGetFilterPref(FILTERS[notify.childCode].commType);
        ASSERT(PREF_FLAGS != prefFilterFlag);
        PrefSetFlag(prefFilterFlag, notify.notifyId == CTL_BTN_NOTIFY_UNCHECKED);
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {  // in two rows where one is too narrow for the names
        constexpr f32 NARROWEST_CELL = 75;
        constexpr i32 COUNT = arrsize(FILTERS);
        const i32 rows = layout.size.width < COUNT * NARROWEST_CELL ? 2 : 1, columns = COUNT / rows;
        const Size2f cell{layout.size.width / static_cast<f32>(columns), layout.size.height / static_cast<f32>(rows)};
        for (i32 code = 0; code < COUNT; ++code) {
            const f32 column = static_cast<f32>(code % columns), row = static_cast<f32>(rows - 1 - code / columns);
            FrameSetRect(Child(code), {column * cell.width, row * cell.height}, cell);
        }
    }
};

// ---- The lines ----

constexpr i32 CHILD_HINT = 0x1000000;

u32 GmChatHintProc(const FrameHdr* hdr, const void* msg, void* out) {
    constexpr f32 MAX_WIDTH = 400;
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlTextMlProc;
            return 0;
        case FRAME_MSG_CREATE:
            FrameSubclass(hdr->frameId, UiCtlTipProc);
            break;
        case FRAME_MSG_MEASURE: {
            FrameMsgMeasure measure = *static_cast<const FrameMsgMeasure*>(msg);
            measure.maxSize.width = std::min(measure.maxSize.width, MAX_WIDTH);
            return FrameDefProc(hdr, &measure, out);
        }
    }
    return FrameDefProc(hdr, msg, out);
}

void SetHint(FrameId lineId, u32 textId) {
    FrameId hintId = FrameGetChild(lineId, CHILD_HINT);
    if (textId == TEXT_NONE) return FrameDestroy(hintId);
    if (!hintId)
        hintId = FrameCreate(lineId, FRAME_STYLE_POPUP | FRAME_STYLE_PARENT_LAYOUT, CHILD_HINT, GmChatHintProc);
    CtlTextMlSetCodedText(hintId, TextEncodeId(textId));
    FrameInvalidateLayout(lineId);
}

void PlaceHint(FrameId lineId, const Rect4f& line) {  // at the corner that looks to the middle of the screen
    const FrameId hintId = FrameGetChild(lineId, CHILD_HINT);
    if (!hintId) return;
    const Size2f size = FrameGetIdealSize(hintId);
    const UiScreenSide side = UiGetScreenSide(lineId);
    FrameSetRect(hintId,
                 {side.isLeft ? line.right : line.left - size.width, side.isLow ? line.top : line.bottom - size.height},
                 size);
}

}  // namespace

u32 GmChatBtnProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = UiCtlBtnProc;
            return 0;
        case FRAME_MSG_DRAW: {
            const auto& draw = *static_cast<const FrameMsgDraw*>(msg);
            if (UiIsLayer(draw, FRAME_IMAGE_LAYER))
                FrameAddArt(hdr->frameId, draw.frameRect, ConstFileName(FILE_BUTTON), BUTTON_ART_DIMS,
                            {0, UiGetWord(hdr) * BUTTON_CELL.y}, BUTTON_CELL, GR_TEXOP_BLEND, 0, FRAME_IMAGE_LAYER);
            break;
        }
        case GM_CHAT_BTN_MSG_SET_OPEN:
            if (UiSetWord(hdr, FrameParam(msg).Value() != 0)) FrameInvalidate(hdr->frameId);
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}

u32 GmChatPageProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlPageProc;
            return 0;
        case FRAME_MSG_CREATE:
            FrameSetMouseFlags(hdr->frameId, 0, FRAME_ALL_FLAGS);
            break;
        case FRAME_MSG_NOTIFY: {  // a click on the tab that is selected leads to the line, too
            const auto& notify = *static_cast<const FrameMsgNotify*>(msg);
            const i32 selected = CtlPageGetSelectedPage(hdr->frameId);
            if (notify.notifyId == CTL_BTN_NOTIFY_CLICK && notify.childCode == ~selected)
                FrameNotify(hdr->frameId, CTL_PAGE_NOTIFY_SELECT, selected);
            break;
        }
        case CTL_PAGE_MSG_GET_METRICS:
            *static_cast<CtlPageMetrics*>(out) = {.btnProc = GmChatTabBtnProc,
                                                  .tabSpacing = 0,
                                                  .tabHeight = FrameGetTextHeight(hdr->frameId) + 8,
                                                  .tabMinWidth = 36};
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}

u32 GmChatFiltersProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmChatFilters>(hdr, msg, out);
}

u32 GmChatEditProc(const FrameHdr* hdr, const void* msg, void* out) {
    const FrameId frameId = hdr->frameId;
    switch (hdr->msgId) {
        case FRAME_MSG_KEY_DOWN:
            FrameNotify(frameId, GM_CHAT_EDIT_NOTIFY_KEY, msg);
            // The chat has moved the focus, where it wants it moved.
            if (!FrameIsValid(frameId) || static_cast<const FrameMsgKey*>(msg)->key == KEY_TAB) return 0;
            break;
        case FRAME_MSG_CHAR: {
            GmChatChar ch{static_cast<char16_t>(static_cast<const FrameMsgKey*>(msg)->key)};
            FrameNotify(frameId, GM_CHAT_EDIT_NOTIFY_CHAR, &ch);
            if (ch.isTaken) return 0;
            break;
        }
        case FRAME_MSG_LAYOUT:
            PlaceHint(frameId, static_cast<const FrameMsgLayout*>(msg)->frameRect);
            break;
        case CTL_EDIT_MSG_ADD_TEXT: {
            GrColor color = 0;
            FrameNotify(frameId, GM_CHAT_EDIT_NOTIFY_COLOR, &color);
            if (!color) break;
            UiAddSkinText(frameId, *static_cast<const FrameMsgText*>(msg), 0, 0, color);
            return 0;
        }
        case GM_CHAT_EDIT_MSG_SET_HINT:
            SetHint(frameId, FrameParam(msg).Value());
            return 0;
        case CTL_EDIT_AUTO_MSG_GET_STYLE: {  // its names stand above the tabs
            constexpr f32 TABS_HEIGHT = 22;
            const u32 answer = FrameDefProc(hdr, msg, out);
            static_cast<CtlEditAutoCompleteMetrics*>(out)->offsetAbove = TABS_HEIGHT;
            return answer;
        }
    }
    return FrameDefProc(hdr, msg, out);
}
