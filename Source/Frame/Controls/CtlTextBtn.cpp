/*
 * Runs a clickable piece of text as a frame control. CtlTextBtnProc hands each frame message to a
 * CTextBtn, and the free functions at the end are thin senders of the control's own messages. A
 * coded text is shown only after FRAME_MSG_TEXT_READY, while a plain one counts at once; both ways
 * end in OnTextChanged, which asks for a new size and a redraw. Mouse and keyboard share Press and
 * Release, which meet in m_isPressed and tell the parent of a click. Each notification is the last
 * use of the control's members in its handler, so the parent may end the control from there.
 */
#include "Frame/Controls/CtlTextBtn.h"

#include "Event/EventInput.h"
#include "Frame/Controls/CtlInternal.h"
#include "Graphics/GrFont.h"
#include "Graphics/GrModel.h"

namespace {

class CTextBtn {
public:
    CTextBtn(const FrameHdr* hdr) : m_frameId(hdr->frameId), m_styles(hdr->styles) {}
    ~CTextBtn() { CtlCloseModels(&m_models); }

    void OnCreate(FrameParam createParam) {
        FrameSubscribeMsg(m_frameId, FRAME_MSG_LANGUAGE);
        FrameSetSystemCursor(m_frameId, FRAME_CURSOR_LINK);
        // Without a create parameter GetShown has nothing to give, which OnDraw, OnMeasure and the
        // text getters all allow for.
        if (createParam) m_text.SetCoded(m_frameId, createParam.As<const char16_t>());
    }

    u32 OnMsg(const FrameHdr* hdr, const void* msg, void* out) {
        switch (hdr->msgId) {
            case FRAME_MSG_DRAW:
                OnDraw(*static_cast<const FrameMsgDraw*>(msg));
                break;
            case FRAME_MSG_KEY_DOWN: {
                const auto& key = *static_cast<const FrameMsgKey*>(msg);
                if (!CtlIsClickKey(key.key)) break;
                // A repeat of a held key must not press again, or CTL_TEXTBTN_STYLE_CLICK_ON_PRESS
                // would click for each repeat. It is still swallowed with the first one, so click
                // keys don't reach FrameDefProc on the way down.
                if (!key.repeat) Press(0);
                return 0;
            }
            case FRAME_MSG_KEY_UP:
                // A key has no position, so its release counts as inside.
                if (CtlIsClickKey(static_cast<const FrameMsgKey*>(msg)->key)) Release(true);
                break;
            case FRAME_MSG_FOCUS:
                FrameInvalidate(m_frameId);
                break;
            case FRAME_MSG_MOUSE_DOWN: {
                const auto& mouse = *static_cast<const FrameMsgMouse*>(msg);
                if (!mouse.button) Press(mouse.flags & EVENT_MOUSE_DOUBLE_CLICK);
                break;
            }
            case FRAME_MSG_MOUSE_MOVE: {
                const auto& mouse = *static_cast<const FrameMsgMouse*>(msg);
                // While the first button is held, the pressed state follows the pointer: leaving
                // drops it, so that a release outside doesn't click, and coming back sets it
                // again. Press isn't called, so coming back doesn't click by itself.
                if (mouse.buttonState & 1) m_isPressed = mouse.inside;
                break;
            }
            case FRAME_MSG_MOUSE_UP: {
                const auto& mouse = *static_cast<const FrameMsgMouse*>(msg);
                if (!mouse.button) Release(mouse.inside);
                break;
            }
            case FRAME_MSG_MOUSE_HOVER:
                // OnDraw picks the colour by FrameIsHovered, so entering and leaving both need a
                // redraw. The message pointer itself carries the 1 or 0 that is passed on to the
                // parent.
                FrameInvalidate(m_frameId);
                FrameNotify(hdr->frameId, CTL_TEXTBTN_NOTIFY_HOVER, FrameParam(msg).Value());
                break;
            case FRAME_MSG_MEASURE:
                OnMeasure(*static_cast<const FrameMsgMeasure*>(msg));
                break;
            case FRAME_MSG_TEXT_STYLE:
                OnTextChanged();
                break;
            case FRAME_MSG_TEXT_READY: {
                const auto& ready = *static_cast<const FrameMsgTextReady*>(msg);
                // A refusal by m_text ends the matter here: no redraw, no new size, and the parent
                // isn't told.
                if (!m_text.OnTextReady(ready)) break;
                OnTextChanged();
                FrameNotify(hdr->frameId, CTL_TEXTBTN_NOTIFY_TEXT, ready.tag);
                break;
            }
            case FRAME_MSG_LANGUAGE:
                m_text.OnLanguage(m_frameId);
                break;
            case CTL_TEXTBTN_MSG_CLICK:
                // A click by message is dropped while the control is held down, and comes without
                // the double click data.
                if (!m_isPressed) FrameNotify(hdr->frameId, CTL_TEXTBTN_NOTIFY_CLICK);
                break;
            case CTL_TEXTBTN_MSG_GET_COLOR:
                *static_cast<GrColor*>(out) = m_color;
                break;
            case CTL_TEXTBTN_MSG_GET_HOVER_COLOR:
                *static_cast<GrColor*>(out) = m_hoverColor;
                break;
            case CTL_TEXTBTN_MSG_GET_TEXT: {
                const auto& buffer = *static_cast<const CtlTextBtnBuffer*>(msg);
                const char16_t* text = m_text.GetShown();
                // With nothing to show, the caller gets an empty string and not an untouched
                // buffer.
                StrCopy(buffer.text, text ? text : u"", buffer.maxChars);
                break;
            }
            // The terminator isn't counted, so the buffer for CTL_TEXTBTN_MSG_GET_TEXT needs one
            // character more than this length.
            case CTL_TEXTBTN_MSG_GET_TEXT_LENGTH:
                *static_cast<u32*>(out) = m_text.GetShown() ? StrLen(m_text.GetShown()) : 0;
                break;
            case CTL_TEXTBTN_MSG_SET_COLOR:
                // A colour doesn't alter the size, so a redraw is enough, and the same colour
                // again costs nothing.
                if (CtlChange(&m_color, *static_cast<const GrColor*>(msg))) FrameInvalidate(m_frameId);
                break;
            case CTL_TEXTBTN_MSG_SET_TEXT_FLAGS:
                if (CtlChange(&m_textFlags, FrameParam(msg).Value())) OnTextChanged();
                break;
            case CTL_TEXTBTN_MSG_SET_HOVER_COLOR:
                if (CtlChange(&m_hoverColor, *static_cast<const GrColor*>(msg))) FrameInvalidate(m_frameId);
                break;
            case CTL_TEXTBTN_MSG_SET_TINT:
                // The tint goes straight to the models of the last draw, without a redraw. It is
                // also kept, because OnDraw makes new models and has to tint them again.
                m_tint = *static_cast<const GrColor*>(msg);
                TintModels();
                break;
            case CTL_TEXTBTN_MSG_SET_TEXT:
                // Nothing is invalidated yet; that follows in FRAME_MSG_TEXT_READY, when the
                // decoded text is there.
                m_text.SetCoded(m_frameId, static_cast<const char16_t*>(msg));
                break;
            case CTL_TEXTBTN_MSG_SET_PLAIN_TEXT: {
                const auto& text = *static_cast<const CtlTextBtnText*>(msg);
                // Plain text needs no decoding, so the change is handled at once and
                // CTL_TEXTBTN_NOTIFY_TEXT isn't sent for it.
                m_text.SetPlain(text.text, text.maxChars);
                OnTextChanged();
                break;
            }
            default:
                break;
        }
        return FrameDefProc(hdr, msg, out);
    }

private:
    void OnTextChanged() {
        FrameInvalidate(m_frameId);
        FrameInvalidateSize(m_frameId);
    }

    // Arms the control for Release. With CTL_TEXTBTN_STYLE_CLICK_ON_PRESS the click goes out here,
    // and this is the only place that passes on the double click data.
    void Press(u32 doubleClick) {
        m_isPressed = true;
        if (m_styles & CTL_TEXTBTN_STYLE_CLICK_ON_PRESS)
            FrameNotify(m_frameId, CTL_TEXTBTN_NOTIFY_CLICK, {}, doubleClick);
    }

    void Release(bool inside) {
        // The flag is cleared before the parent is told, so one press gives at most one click, and
        // a CtlTextBtnClick from the parent's handler isn't blocked by it. A release without a
        // press, or after the pointer was dragged out, stops here.
        if (!std::exchange(m_isPressed, false)) return;
        if (inside && !(m_styles & CTL_TEXTBTN_STYLE_CLICK_ON_PRESS)) FrameNotify(m_frameId, CTL_TEXTBTN_NOTIFY_CLICK);
    }

    void TintModels() {
        for (const HGrModel model : m_models)
            GrModelSetColor(model, m_tint);
    }

    void OnDraw(const FrameMsgDraw& draw) {
        if (!CtlIsLayer(draw, FRAME_TEXT_LAYER)) return;
        // The models of the last draw go first, even when there is no text now; otherwise the
        // array would gather those of every draw.
        CtlCloseModels(&m_models);
        const char16_t* text = m_text.GetShown();
        if (!text) return;
        FrameAddText(m_frameId, text, STR_ALL, draw.clientRect, FRAME_TEXT_VALIGN_CENTER, FRAME_TEXT_STYLE_DEFAULT,
                     m_textFlags, FrameIsHovered(m_frameId) ? m_hoverColor : m_color, nullptr,
                     m_styles & CTL_TEXTBTN_STYLE_TINT ? &m_models : nullptr, FRAME_TEXT_LAYER);
        // FrameAddText has just filled m_models anew, so they don't have the tint yet. Without
        // CTL_TEXTBTN_STYLE_TINT the array is empty and this does nothing.
        TintModels();
    }

    // The alignment, style and text flags must stay the same as in OnDraw, or the text would not
    // fit the size asked for here. Without a text the size is left as it came.
    void OnMeasure(const FrameMsgMeasure& measure) const {
        const char16_t* text = m_text.GetShown();
        if (text)
            *measure.size =
                FrameMeasureText(m_frameId, text, STR_ALL, {0, 0, measure.maxSize.width, measure.maxSize.height},
                                 FRAME_TEXT_VALIGN_CENTER, FRAME_TEXT_STYLE_DEFAULT, m_textFlags);
    }

    const FrameId m_frameId;
    // Taken once at creation, so a later change of the frame's styles isn't seen here.
    const u32 m_styles;
    CCtlText m_text;
    // Set between a press and its release, and only while the pointer is inside.
    bool m_isPressed = false;
    GrColor m_color = 0xFF64BEEB;
    GrColor m_hoverColor = 0xFF78D2FF;
    u32 m_textFlags = GR_TEXT_UNDERLINE;
    TArray<HGrModel> m_models;  // only with CTL_TEXTBTN_STYLE_TINT
    GrColor m_tint = 0xFFFFFFFF;
};

}  // namespace

u32 CtlTextBtnProc(const FrameHdr* hdr, const void* msg, void* out) {
    return CtlProc<CTextBtn>(hdr, msg, out);
}

void CtlTextBtnClick(FrameId frameId) {
    FrameSendMsg(frameId, CTL_TEXTBTN_MSG_CLICK);
}
GrColor CtlTextBtnGetColor(FrameId frameId) {
    return CtlAsk<GrColor>(frameId, CTL_TEXTBTN_MSG_GET_COLOR);
}
GrColor CtlTextBtnGetHoverColor(FrameId frameId) {
    return CtlAsk<GrColor>(frameId, CTL_TEXTBTN_MSG_GET_HOVER_COLOR);
}
void CtlTextBtnGetText(FrameId frameId, char16_t* text, u32 maxChars) {
    ASSERT(text);
    // The struct lives on the stack: the handler has to fill the caller's buffer before
    // FrameSendMsg returns.
    const CtlTextBtnBuffer buffer{text, maxChars};
    FrameSendMsg(frameId, CTL_TEXTBTN_MSG_GET_TEXT, &buffer);
}
u32 CtlTextBtnGetTextLength(FrameId frameId) {
    return CtlAsk<u32>(frameId, CTL_TEXTBTN_MSG_GET_TEXT_LENGTH);
}
// The handler reads through the pointer unchecked, so the colour must not be null; the same holds
// for the hover colour and the tint.
void CtlTextBtnSetColor(FrameId frameId, const GrColor* color) {
    FrameSendMsg(frameId, CTL_TEXTBTN_MSG_SET_COLOR, color);
}
void CtlTextBtnSetTextFlags(FrameId frameId, u32 textFlags) {
    FrameSendMsg(frameId, CTL_TEXTBTN_MSG_SET_TEXT_FLAGS, textFlags);
}
void CtlTextBtnSetHoverColor(FrameId frameId, const GrColor* color) {
    FrameSendMsg(frameId, CTL_TEXTBTN_MSG_SET_HOVER_COLOR, color);
}
void CtlTextBtnSetTint(FrameId frameId, const GrColor* color) {
    FrameSendMsg(frameId, CTL_TEXTBTN_MSG_SET_TINT, color);
}
void CtlTextBtnSetText(FrameId frameId, const char16_t* codedText) {
    ASSERT(codedText);
    FrameSendMsg(frameId, CTL_TEXTBTN_MSG_SET_TEXT, codedText);
}
// The text may be a piece of a longer one, as when CtlTextMl passes one line of a link; maxChars
// then marks its end.
void CtlTextBtnSetPlainText(FrameId frameId, const char16_t* text, u32 maxChars) {
    ASSERT(text);
    const CtlTextBtnText plain{text, maxChars};
    FrameSendMsg(frameId, CTL_TEXTBTN_MSG_SET_PLAIN_TEXT, &plain);
}
