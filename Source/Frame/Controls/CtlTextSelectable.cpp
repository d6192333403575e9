/*
 * A frame control that shows a text, with an optional number in a column to its left, and that can
 * be selected with the mouse. The control does not select itself: mouse input only sends
 * notifications, and m_isSelected changes when a select or deselect message arrives. Drawing also
 * goes through messages, which OnDraw sends to the control's own frame and OnMsg handles. The
 * functions at the end wrap the messages for callers, and the comparison orders texts with numbers
 * in them.
 */
#include "Frame/Controls/CtlTextSelectable.h"

#include "Frame/Controls/CtlInternal.h"

namespace {

// The layers to redraw when only the text changes; the background is not among them.
constexpr u32 TEXT_LAYERS = 1 << FRAME_TEXT_LAYER;

class CTextSelectable {
public:
    CTextSelectable(const FrameHdr* hdr)
        : m_frameId(hdr->frameId),
          m_styles(hdr->styles),
          m_layoutFlags(hdr->styles & CTL_TEXT_SELECTABLE_STYLE_SINGLE_LINE ? FRAME_TEXT_SINGLE_LINE : 0) {}

    // The parameter is a coded text, and null leaves the control empty.
    void OnCreate(FrameParam createParam) {
        FrameSubscribeMsg(m_frameId, FRAME_MSG_LANGUAGE);
        if (createParam) m_text.SetCoded(m_frameId, createParam.As<const char16_t>());
    }

    u32 OnMsg(const FrameHdr* hdr, const void* msg, void* out) {
        switch (hdr->msgId) {
            case FRAME_MSG_DRAW:
                OnDraw(*static_cast<const FrameMsgDraw*>(msg));
                break;
            case FRAME_MSG_ENABLE:
                // The text's colour depends on whether the frame is enabled, so the text is drawn
                // again.
                FrameInvalidateLayers(m_frameId, TEXT_LAYERS);
                // A frame that gets disabled asks to be deselected. It stays selected until the
                // deselect message comes.
                if (!FrameParam(msg) && m_isSelected) FrameNotify(hdr->frameId, CTL_TEXT_SELECTABLE_NOTIFY_DESELECT);
                break;
            // The order is left, bottom, right, top: one at either side, nothing below and two
            // above.
            case FRAME_MSG_GET_INSETS:
                *static_cast<Rect4f*>(out) = {1, 0, 1, 2};
                break;
            case FRAME_MSG_MOUSE_DOWN: {
                const auto& mouse = *static_cast<const FrameMsgMouse*>(msg);
                if (mouse.button || !m_isSelectable) break;
                // Read before the first notification, because its receiver may destroy this frame,
                // and the members with it.
                const bool activates = !(m_styles & CTL_TEXT_SELECTABLE_STYLE_ACTIVATE_ON_RELEASE);
                if (!m_isSelected) FrameNotify(hdr->frameId, CTL_TEXT_SELECTABLE_NOTIFY_SELECT);
                // The frame may be gone after the select notification. For the same reason the ID
                // comes from the header and not from m_frameId.
                if (activates && FrameIsValid(hdr->frameId))
                    FrameNotify(hdr->frameId, CTL_TEXT_SELECTABLE_NOTIFY_ACTIVATE, msg);
                break;
            }
            case FRAME_MSG_MOUSE_HOVER:
                if (m_isSelectable) FrameInvalidate(m_frameId);
                break;
            case FRAME_MSG_MOUSE_MOVE:
                // Sent on each move until the control is selected, since nothing here remembers an
                // earlier notification.
                if (m_isSelectable && !m_isSelected && m_styles & CTL_TEXT_SELECTABLE_STYLE_SELECT_ON_HOVER)
                    FrameNotify(hdr->frameId, CTL_TEXT_SELECTABLE_NOTIFY_SELECT);
                break;
            case FRAME_MSG_MOUSE_UP: {
                const auto& mouse = *static_cast<const FrameMsgMouse*>(msg);
                // The button has to be released inside the frame, so dragging the mouse out of it
                // cancels the activation.
                if (!mouse.button && mouse.inside && m_isSelectable &&
                    m_styles & CTL_TEXT_SELECTABLE_STYLE_ACTIVATE_ON_RELEASE)
                    FrameNotify(hdr->frameId, CTL_TEXT_SELECTABLE_NOTIFY_ACTIVATE, msg);
                break;
            }
            case FRAME_MSG_MEASURE:
                OnMeasure(*static_cast<const FrameMsgMeasure*>(msg));
                break;
            case FRAME_MSG_TEXT_STYLE:
                OnTextChanged();
                break;
            case FRAME_MSG_TEXT_READY: {
                const auto& ready = *static_cast<const FrameMsgTextReady*>(msg);
                if (!m_text.OnTextReady(ready)) break;
                // The new text is taken over first, so a receiver of the notification already
                // finds it in place.
                OnTextChanged();
                FrameNotify(hdr->frameId, CTL_TEXT_SELECTABLE_NOTIFY_DECODED, ready.tag);
                break;
            }
            case FRAME_MSG_LANGUAGE:
                m_text.OnLanguage(m_frameId);
                break;
            case CTL_TEXT_SELECTABLE_MSG_DESELECT:
                // Sending this to a control that is not selected is an error, so the sender has to
                // know the state or ask for it.
                ASSERT(m_isSelected);
                m_isSelected = false;
                FrameInvalidate(m_frameId);
                break;
            case CTL_TEXT_SELECTABLE_MSG_SELECT:
                ASSERT(!m_isSelected);
                // A control that cannot be selected must be made selectable before this message is
                // sent.
                ASSERT(m_isSelectable);
                m_isSelected = true;
                FrameInvalidate(m_frameId);
                break;
            case CTL_TEXT_SELECTABLE_MSG_GET_NUMBER:
                *static_cast<CtlTextSelectableNumber*>(out) = m_number;
                break;
            case CTL_TEXT_SELECTABLE_MSG_IS_SELECTABLE:
                *static_cast<u32*>(out) = m_isSelectable;
                break;
            case CTL_TEXT_SELECTABLE_MSG_IS_SELECTED:
                *static_cast<u32*>(out) = m_isSelected;
                break;
            case CTL_TEXT_SELECTABLE_MSG_GET_TEXT:
                m_text.CopyShown(static_cast<TArray<char16_t>*>(out));
                break;
            case CTL_TEXT_SELECTABLE_MSG_SET_NUMBER:
                // The width counts as well as the number, as both affect the layout.
                if (CtlChange(&m_number, *static_cast<const CtlTextSelectableNumber*>(msg))) OnTextChanged();
                break;
            case CTL_TEXT_SELECTABLE_MSG_SET_SELECTABLE:
                if (!CtlChange(&m_isSelectable, FrameParam(msg).Value() != 0)) break;
                FrameInvalidate(m_frameId);
                // The selection is not cleared here. The control still answers that it is selected
                // until the deselect message arrives, but DrawBackground shows no highlight any
                // more.
                if (!m_isSelectable && m_isSelected) FrameNotify(hdr->frameId, CTL_TEXT_SELECTABLE_NOTIFY_DESELECT);
                break;
            case CTL_TEXT_SELECTABLE_MSG_SET_CODED_TEXT:
            case CTL_TEXT_SELECTABLE_MSG_SET_TEXT:
                SetText(static_cast<const char16_t*>(msg), hdr->msgId == CTL_TEXT_SELECTABLE_MSG_SET_CODED_TEXT);
                break;
            // Text and number are drawn alike; what sets them apart is the rectangle and the flags
            // that OnDraw put into the message. The text of a disabled frame is grey.
            case CTL_TEXT_SELECTABLE_MSG_DRAW_TEXT:
            case CTL_TEXT_SELECTABLE_MSG_DRAW_NUMBER: {
                const auto& text = *static_cast<const FrameMsgText*>(msg);
                FrameAddText(m_frameId, text.text, text.length, text.rect, text.layoutFlags, FRAME_TEXT_STYLE_DEFAULT,
                             text.textFlags, FrameIsEnabled(m_frameId) ? 0 : 0xFF808080, text.params, text.models,
                             FRAME_TEXT_LAYER);
                break;
            }
            case CTL_TEXT_SELECTABLE_MSG_DRAW_BACKGROUND:
                DrawBackground(*static_cast<const FrameMsgDraw*>(msg));
                break;
            default:
                break;
        }
        return FrameDefProc(hdr, msg, out);
    }

private:
    // The text needs both steps: drawing it again, and measuring it again because its size may
    // differ.
    void OnTextChanged() {
        FrameInvalidateLayers(m_frameId, TEXT_LAYERS);
        FrameInvalidateSize(m_frameId);
    }

    void SetText(const char16_t* text, bool isCoded) {
        // The same text again costs nothing: no decoding, no layout.
        if (text && !StrCmp(m_text.GetSource(), text)) return;
        if (text && isCoded) {
            m_text.SetCoded(m_frameId, text);
            // The display is not refreshed yet. FRAME_MSG_TEXT_READY does that when the decoded
            // text has arrived.
            return;
        }
        if (text)
            m_text.SetPlain(text);
        else
            m_text.Clear();
        OnTextChanged();
    }

    void OnDraw(const FrameMsgDraw& draw) const {
        const FrameId id = m_frameId;
        if (CtlIsLayer(draw, FRAME_TEXT_LAYER)) {
            // The column takes its set width, but no more than the frame has. With a width of 30
            // in a frame of 200, the number gets 0 to 30 and the text 30 to 200; in a frame of 20
            // nothing is left for the text.
            const f32 column = std::min(m_number.width, draw.size.width);
            // A number of -1 means that there is none.
            if (m_number.number != -1) {
                // Twenty characters are ample, as the longest 32-bit number, -2147483648, takes
                // eleven and the terminator.
                char16_t digits[20];
                StrPrintf(digits, u"%i", m_number.number);
                FrameSendTextMsg(id, CTL_TEXT_SELECTABLE_MSG_DRAW_NUMBER, digits, STR_ALL,
                                 {0, 0, column, draw.size.height}, 0, 0);
            }
            if (const char16_t* text = m_text.GetShown())
                FrameSendTextMsg(id, CTL_TEXT_SELECTABLE_MSG_DRAW_TEXT, text, STR_ALL,
                                 {column, 0, draw.size.width, draw.size.height}, m_layoutFlags, 0);
        }
        // Sent for whatever layer is being drawn; DrawBackground picks out its own.
        FrameSendMsg(id, CTL_TEXT_SELECTABLE_MSG_DRAW_BACKGROUND, &draw);
    }

    void DrawBackground(const FrameMsgDraw& draw) const {
        const bool isHovered = FrameIsHovered(m_frameId);
        // Nothing is drawn behind a control that is neither selected nor under the mouse, or that
        // cannot be selected.
        if (!m_isSelectable || !CtlIsLayer(draw, FRAME_BACKGROUND_LAYER) || (!m_isSelected && !isHovered)) return;
        // Hovering alone gives the darkest grey, selection a lighter one, and both together the
        // lightest.
        const GrColor color = !m_isSelected ? 0xFF404040 : isHovered ? 0xFF969696 : 0xFF808080;
        CtlAddColor(m_frameId, draw.frameRect, color, FRAME_BACKGROUND_LAYER);
    }

    // Answers the size through the pointer in the message, limited to the largest size allowed.
    void OnMeasure(const FrameMsgMeasure& measure) const {
        const Size2f max = measure.maxSize;
        const f32 lineHeight = FrameGetTextHeight(m_frameId);
        Size2f size;
        if (const char16_t* text = m_text.GetShown())
            size = FrameMeasureText(m_frameId, text, STR_ALL, {0, 0, max.width, max.height}, m_layoutFlags,
                                    FRAME_TEXT_STYLE_DEFAULT, 0);
        else if (m_layoutFlags & FRAME_TEXT_SINGLE_LINE)
            size.height = std::min(lineHeight, max.height);
        // A number adds its column and asks for at least one line of height. A text 80 wide with a
        // column of 30 needs 110, which a maximum of 100 cuts to 100.
        if (m_number.number != -1)
            size = {std::min(size.width + m_number.width, max.width),
                    std::min(std::max(size.height, lineHeight), max.height)};
        *measure.size = size;
    }

    const FrameId m_frameId;
    const u32 m_styles;
    const u32 m_layoutFlags;
    CCtlText m_text;
    bool m_isSelected = false;
    bool m_isSelectable = true;
    CtlTextSelectableNumber m_number;
};

bool IsDigit(char16_t c) {
    return c >= u'0' && c <= u'9';
}

// Reads the number at the cursor and moves behind it. If the conversion did not move, one
// character is skipped, so that the comparison cannot stay on the same spot forever.
u32 ReadNumber(const char16_t** cursor) {
    const char16_t* const start = *cursor;
    const u32 number = StrToUnsigned(start, cursor);
    if (*cursor == start) ++*cursor;
    return number;
}

}  // namespace

u32 CtlTextSelectableProc(const FrameHdr* hdr, const void* msg, void* out) {
    return CtlProc<CTextSelectable>(hdr, msg, out);
}

// The result is asked for as a u32 because that is what the handler writes through its pointer.
bool CtlTextSelectableIsSelectable(FrameId frameId) {
    return CtlAsk<u32>(frameId, CTL_TEXT_SELECTABLE_MSG_IS_SELECTABLE);
}
bool CtlTextSelectableIsSelected(FrameId frameId) {
    return CtlAsk<u32>(frameId, CTL_TEXT_SELECTABLE_MSG_IS_SELECTED);
}
void CtlTextSelectableGetText(FrameId frameId, TArray<char16_t>* text) {
    CtlAskText(frameId, CTL_TEXT_SELECTABLE_MSG_GET_TEXT, text);
}
void CtlTextSelectableSetNumber(FrameId frameId, i32 number, f32 width) {
    // The message points to this local, and the handler copies it into m_number.
    const CtlTextSelectableNumber msg{number, width};
    FrameSendMsg(frameId, CTL_TEXT_SELECTABLE_MSG_SET_NUMBER, &msg);
}
void CtlTextSelectableSetSelectable(FrameId frameId, bool selectable) {
    // The flag itself travels in place of a pointer, and the handler reads it back with
    // FrameParam.
    FrameSendMsg(frameId, CTL_TEXT_SELECTABLE_MSG_SET_SELECTABLE, selectable);
}
// Takes a text that needs no decoding; null clears the control.
void CtlTextSelectableSetText(FrameId frameId, const char16_t* text) {
    FrameSendMsg(frameId, CTL_TEXT_SELECTABLE_MSG_SET_TEXT, text);
}

// Answers 1, 0 or -1. Runs of digits compare as numbers, so "Item 9" comes before "Item 10"; other
// characters compare by their code, so case matters.
i32 CtlTextSelectableCompareText(const char16_t* text1, const char16_t* text2) {
    ASSERT(text1);
    ASSERT(text2);
    u32 number1 = 0, number2 = 0;  // of the last digits; they decide when the texts behind them are alike
    for (;;) {
        if (IsDigit(*text1) && IsDigit(*text2)) {
            // The texts between the last digits and these were alike, so the earlier numbers
            // decide: "a2b3" comes before "a10b1".
            if (number1 != number2) break;
            number1 = ReadNumber(&text1);
            number2 = ReadNumber(&text2);
            continue;
        }
        // A difference in the text goes before the numbers in front of it: "a2x" comes after
        // "a10b", since 'x' is greater than 'b'. A text that ends first is the smaller one, as its
        // terminator is 0.
        if (*text1 != *text2) return *text1 > *text2 ? 1 : -1;
        if (!*text1) break;
        ++text1;
        ++text2;
    }
    return number1 == number2 ? 0 : number1 > number2 ? 1 : -1;
}

// Compares the texts as they are shown, not their coded sources. The numbers in the columns play
// no part.
i32 CtlTextSelectableCompare(FrameId frameId1, FrameId frameId2) {
    TArray<char16_t> text1, text2;
    CtlTextSelectableGetText(frameId1, &text1);
    CtlTextSelectableGetText(frameId2, &text2);
    return CtlTextSelectableCompareText(text1.Data(), text2.Data());
}
