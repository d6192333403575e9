/*
 * Shows a piece of text, either plain or coded, and tells its owner when coded text has been
 * decoded. Plain text appears at once, while coded text is handed to the text holder and leads to
 * a redraw only when a text-ready message is accepted. Drawing and measuring read the same shown
 * text and use the same layout flags, so the size asked for fits what is drawn. With the model
 * style the drawn text is also kept as models, which can be tinted without drawing again.
 */
#include "Frame/Controls/CtlText.h"

#include "Frame/Controls/CtlInternal.h"
#include "Graphics/GrModel.h"

namespace {

// Pairs of a control style and the layout flag it turns on. A new style that affects layout needs
// only a row here, as drawing and measuring both go through LayoutFlags.
constexpr u32 LAYOUT_FLAGS[][2] = {
    {CTLTEXT_STYLE_CENTER, FRAME_TEXT_ALIGN_CENTER},     {CTLTEXT_STYLE_RIGHT, FRAME_TEXT_ALIGN_RIGHT},
    {CTLTEXT_STYLE_VCENTER, FRAME_TEXT_VALIGN_CENTER},   {CTLTEXT_STYLE_BOTTOM, FRAME_TEXT_VALIGN_BOTTOM},
    {CTLTEXT_STYLE_SINGLE_LINE, FRAME_TEXT_SINGLE_LINE},
};

u32 LayoutFlags(u32 styles) {
    u32 flags = 0;
    // Styles without a row are ignored, and with no match the result is 0.
    for (const auto& [style, flag] : LAYOUT_FLAGS) {
        if (styles & style) flags |= flag;
    }
    return flags;
}

class CText {
public:
    // The styles are copied once, so layout goes by those the control was created with.
    CText(const FrameHdr* hdr) : m_frameId(hdr->frameId), m_styles(hdr->styles) {}
    ~CText() { CtlCloseModels(&m_models); }

    void OnCreate(FrameParam createParam) {
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        FrameSetGamepadFlags(m_frameId, 0, FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP);
        // Coded text depends on the language, so the control asks to hear when it changes.
        FrameSubscribeMsg(m_frameId, FRAME_MSG_LANGUAGE);
        // The create parameter is coded text, not plain text; without one the control starts with
        // nothing set.
        if (createParam) m_text.SetCoded(m_frameId, createParam.As<const char16_t>());
    }

    u32 OnMsg(const FrameHdr* hdr, const void* msg, void* out) {
        switch (hdr->msgId) {
            case FRAME_MSG_DRAW:
                OnDraw(*static_cast<const FrameMsgDraw*>(msg));
                break;
            case FRAME_MSG_MEASURE:
                OnMeasure(*static_cast<const FrameMsgMeasure*>(msg));
                break;
            // A new text style can change both the looks and the extent of the text, so both are
            // renewed.
            case FRAME_MSG_TEXT_STYLE:
                FrameInvalidate(m_frameId);
                FrameInvalidateSize(m_frameId);
                break;
            case FRAME_MSG_TEXT_READY: {
                const auto& ready = *static_cast<const FrameMsgTextReady*>(msg);
                // A result that the text holder does not accept changes nothing and is not told to
                // the owner.
                if (!m_text.OnTextReady(ready)) break;
                OnTextChanged();
                // Sent after the redraw and the new size have been requested, with the tag of the
                // finished text.
                FrameNotify(hdr->frameId, CTL_TEXT_NOTIFY_DECODED, ready.tag);
                break;
            }
            case FRAME_MSG_LANGUAGE:
                m_text.OnLanguage(m_frameId);
                break;
            case CTL_TEXT_MSG_GET_CODED_TEXT:
                m_text.CopySource(static_cast<TArray<char16_t>*>(out));
                break;
            case CTL_TEXT_MSG_GET_COLOR:
                *static_cast<GrColor*>(out) = m_color;
                break;
            case CTL_TEXT_MSG_GET_TEXT:
                m_text.CopyShown(static_cast<TArray<char16_t>*>(out));
                break;
            // Existing models are tinted in place, with no redraw. The colour is also stored,
            // because OnDraw makes new models that need it again.
            case CTL_TEXT_MSG_SET_MODEL_COLOR:
                ASSERT(FrameTestStyles(hdr->frameId, CTLTEXT_STYLE_MODEL));
                m_modelColor = *static_cast<const GrColor*>(msg);
                TintModels();
                break;
            // The text colour goes into FrameAddText, so a change needs a redraw of the text
            // layer, but the size stays the same.
            case CTL_TEXT_MSG_SET_COLOR:
                if (CtlChange(&m_color, *static_cast<const GrColor*>(msg))) Redraw();
                break;
            case CTL_TEXT_MSG_SET_FLAGS:
                // Unlike the colour, the flags also go into FrameMeasureText, so the size has to
                // be worked out again.
                if (CtlChange(&m_textFlags, FrameParam(msg).Value())) OnTextChanged();
                break;
            case CTL_TEXT_MSG_SET_CODED_TEXT:
                // No redraw is asked for here; that happens when FRAME_MSG_TEXT_READY brings the
                // result.
                m_text.SetCoded(m_frameId, static_cast<const char16_t*>(msg));
                break;
            case CTL_TEXT_MSG_SET_TEXT:
                m_text.SetPlain(static_cast<const char16_t*>(msg));
                OnTextChanged();
                break;
            default:
                break;
        }
        return FrameDefProc(hdr, msg, out);
    }

private:
    void Redraw() { FrameInvalidateLayers(m_frameId, 1 << FRAME_TEXT_LAYER); }
    void OnTextChanged() {
        Redraw();
        FrameInvalidateSize(m_frameId);
    }

    void TintModels() {
        for (const HGrModel model : m_models)
            GrModelSetColor(model, m_modelColor);
    }

    void OnDraw(const FrameMsgDraw& draw) {
        if (!CtlIsLayer(draw, FRAME_TEXT_LAYER)) return;
        // Done before the test for text, so that models of an earlier text don't stay when there
        // is nothing to show.
        CtlCloseModels(&m_models);
        const char16_t* text = m_text.GetShown();
        if (!text) return;
        // Models are collected only with CTLTEXT_STYLE_MODEL; otherwise the list stays empty and
        // TintModels has nothing to do.
        FrameAddText(m_frameId, text, STR_ALL, draw.clientRect, LayoutFlags(m_styles), FRAME_TEXT_STYLE_DEFAULT,
                     m_textFlags, m_color, nullptr, m_styles & CTLTEXT_STYLE_MODEL ? &m_models : nullptr,
                     FRAME_TEXT_LAYER);
        TintModels();
    }

    // The largest size allowed serves as the box to lay the text out in. Without text, a
    // single-line control still asks for the height of a line at zero width, so it keeps its
    // height while empty; other controls leave the size as it was.
    void OnMeasure(const FrameMsgMeasure& measure) {
        const char16_t* text = m_text.GetShown();
        if (text)
            *measure.size =
                FrameMeasureText(m_frameId, text, STR_ALL, {0, 0, measure.maxSize.width, measure.maxSize.height},
                                 LayoutFlags(m_styles), FRAME_TEXT_STYLE_DEFAULT, m_textFlags);
        else if (m_styles & CTLTEXT_STYLE_SINGLE_LINE)
            *measure.size = {0, FrameGetTextHeight(m_frameId)};
    }

    const FrameId m_frameId;
    const u32 m_styles;
    CCtlText m_text;
    GrColor m_color = 0;
    u32 m_textFlags = 0;
    // Owned here: closed before each new drawing of the text layer and when the control ends.
    TArray<HGrModel> m_models;  // only with CTLTEXT_STYLE_MODEL
    GrColor m_modelColor = 0xFFFFFFFF;
};

}  // namespace

u32 CtlTextProc(const FrameHdr* hdr, const void* msg, void* out) {
    return CtlProc<CText>(hdr, msg, out);
}

void CtlTextGetCodedText(FrameId frameId, TArray<char16_t>* codedText) {
    CtlAskText(frameId, CTL_TEXT_MSG_GET_CODED_TEXT, codedText);
}
GrColor CtlTextGetColor(FrameId frameId) {
    return CtlAsk<GrColor>(frameId, CTL_TEXT_MSG_GET_COLOR);
}
void CtlTextGetText(FrameId frameId, TArray<char16_t>* decodedText) {
    CtlAskText(frameId, CTL_TEXT_MSG_GET_TEXT, decodedText);
}
// Allowed only for a control with CTLTEXT_STYLE_MODEL, which the handler asserts. The colour is
// read through the pointer, so it must not be null.
void CtlTextSetModelColor(FrameId frameId, const GrColor* color) {
    FrameSendMsg(frameId, CTL_TEXT_MSG_SET_MODEL_COLOR, color);
}
void CtlTextSetColor(FrameId frameId, const GrColor* color) {
    FrameSendMsg(frameId, CTL_TEXT_MSG_SET_COLOR, color);
}
// The flags travel in the message parameter itself, not through a pointer as the colours do.
void CtlTextSetFlags(FrameId frameId, u32 textFlags) {
    FrameSendMsg(frameId, CTL_TEXT_MSG_SET_FLAGS, textFlags);
}
void CtlTextSetCodedText(FrameId frameId, const char16_t* codedText) {
    // Null is not a way to clear the text, here or in CtlTextSetText.
    ASSERT(codedText);
    FrameSendMsg(frameId, CTL_TEXT_MSG_SET_CODED_TEXT, codedText);
}
void CtlTextSetText(FrameId frameId, const char16_t* text) {
    ASSERT(text);
    FrameSendMsg(frameId, CTL_TEXT_MSG_SET_TEXT, text);
}
