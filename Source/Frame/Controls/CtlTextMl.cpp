/*
 * Shows marked-up text by walking it once for each purpose: to measure it, to lay it out, to draw
 * it or to collect its links. Run starts such a walk, and CPass receives the snippets and images
 * that the markup yields. Ordinary text is drawn by the control itself, while links and images
 * become child frames that are made anew at each layout. A new text is decoded first; OnTextReady
 * then may offer it to the parent for changes, asks for a new layout, and reports it. Clicks on
 * the children come back through OnNotify, which turns them into the id of the link. The bullet is
 * shared by all controls, while everything else belongs to one.
 */
#include "Frame/Controls/CtlTextMl.h"

#include "Frame/Controls/CtlImg.h"
#include "Frame/Controls/CtlInternal.h"
#include "Frame/Controls/CtlTextBtn.h"
#include "Frame/Controls/CtlTextMlFlow.h"
#include "Frame/FrText.h"

namespace CtlTextMl {

namespace {

// Child codes tell OnNotify and ForEachBtn what a child is, and with it what its user data means:
// for CHILD_ANCHOR_BTN a place in m_anchors, for CHILD_ANCHOR_IMAGE the id of the link itself. A
// CHILD_IMAGE has none and can't be clicked as a link.
constexpr i32 CHILD_IMAGE = 0;
constexpr i32 CHILD_ANCHOR_IMAGE = 1;
constexpr i32 CHILD_ANCHOR_BTN = 2;

// One for all controls. It is replaced only by CtlTextMlSetBullet, which also closes its material.
Bullet s_bullet;

// What a button must remember of its link. The text is a copy, cut to TEXT_CHARS - 1 characters.
struct AnchorParam {
    u32 id;
    char16_t text[TEXT_CHARS];
};

struct AnchorText {  // of CTL_TEXT_ML_STYLE_LIST_ANCHORS
    u32 id;
    // An offset and not a pointer, because m_anchorChars may move while it grows.
    u32 start;  // in the characters of all of them
};

class CControl {
public:
    CControl(const FrameHdr* hdr) : m_frameId(hdr->frameId), m_styles(hdr->styles) {}
    ~CControl() { CloseImages(); }

    void OnCreate(FrameParam createParam) {
        FrameSubscribeMsg(m_frameId, FRAME_MSG_LANGUAGE);
        FrameSetGamepadFlags(m_frameId, 0, FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP);
        if (createParam) m_text.SetCoded(m_frameId, createParam.As<const char16_t>());
    }

    u32 OnMsg(const FrameHdr* hdr, const void* msg, void* out) {
        // Only for messages that carry a number in place of a pointer; for the others it means
        // nothing and isn't used.
        const u32 value = FrameParam(msg).Value();
        switch (hdr->msgId) {
            case FRAME_MSG_DRAW: {
                const auto& draw = *static_cast<const FrameMsgDraw*>(msg);
                if (CtlIsLayer(draw, FRAME_TEXT_LAYER)) Run(PASS_DRAW, draw.size);
                break;
            }
            case FRAME_MSG_LAYOUT:
                // The children go before m_anchors is emptied, so that no button is left with a
                // place that no longer exists. The layout pass then makes them all again, so the
                // frame ids of buttons and images don't outlast a layout.
                FrameDestroyChildren(m_frameId);
                m_anchors.Truncate(0);
                Run(PASS_LAYOUT, static_cast<const FrameMsgLayout*>(msg)->size);
                break;
            case FRAME_MSG_MEASURE: {
                const auto& measure = *static_cast<const FrameMsgMeasure*>(msg);
                *measure.size = Run(PASS_MEASURE, measure.maxSize);
                break;
            }
            case FRAME_MSG_TEXT_STYLE:
                OnChange();
                break;
            case FRAME_MSG_TEXT_READY:
                OnTextReady(*static_cast<const FrameMsgTextReady*>(msg));
                break;
            case FRAME_MSG_LANGUAGE:
                m_text.OnLanguage(m_frameId, static_cast<const FrameMsgLanguage*>(msg)->flag);
                break;
            case FRAME_MSG_NOTIFY:
                OnNotify(*static_cast<const FrameMsgNotify*>(msg));
                break;
            case CTL_TEXT_ML_MSG_FILTER:
                // The shown text may already hold the parent's changes, so the offer can't simply
                // be repeated with it. The source is decoded again, and OnTextReady makes the new
                // offer.
                if (m_offersText && m_text.GetShown()) m_text.OnLanguage(m_frameId);
                break;
            case CTL_TEXT_ML_MSG_GET_ANCHOR_TEXT:
                GetAnchorText(*static_cast<const CtlTextMlAnchorQuery*>(msg), static_cast<char16_t*>(out));
                break;
            case CTL_TEXT_ML_MSG_GET_ANCHOR_PARAM:
                GetAnchorParam(*static_cast<const CtlTextMlAnchorQuery*>(msg), static_cast<char16_t*>(out));
                break;
            case CTL_TEXT_ML_MSG_GET_TEXT:
                m_text.CopyShown(static_cast<TArray<char16_t>*>(out));
                break;
            case CTL_TEXT_ML_MSG_GET_CODED_TEXT:
                m_text.CopySource(static_cast<TArray<char16_t>*>(out));
                break;
            case CTL_TEXT_ML_MSG_SET_ANCHOR_COLOR:
                // Even a colour needs the full OnChange: buttons get their colours in
                // AddAnchorBtn, so links follow only when the layout makes them again.
                if (CtlChange(&m_base.anchorColor, *static_cast<const GrColor*>(msg))) OnChange();
                break;
            case CTL_TEXT_ML_MSG_SET_ANCHOR_FLAGS:
                if (CtlChange(&m_base.anchorFlags, value)) OnChange();
                break;
            case CTL_TEXT_ML_MSG_SET_HOVER_COLOR:
                if (CtlChange(&m_base.hoverColor, *static_cast<const GrColor*>(msg))) OnChange();
                break;
            case CTL_TEXT_ML_MSG_SET_TEXT_COLOR:
                if (CtlChange(&m_base.textColor, *static_cast<const GrColor*>(msg))) OnChange();
                break;
            case CTL_TEXT_ML_MSG_SET_OPTION:
                // Only noted here. It counts from the next decoded text on; CtlTextMlFilter brings
                // that about for a text already shown.
                m_offersText = value;
                break;
            case CTL_TEXT_ML_MSG_SET_FLAGS:
                if (CtlChange(&m_base.textFlags, value)) OnChange();
                break;
            case CTL_TEXT_ML_MSG_SET_CODED_TEXT: {
                // No images here means that those of the text before are closed as well.
                const CtlTextMlImages text{static_cast<const char16_t*>(msg), 0, nullptr};
                SetText(text);
                break;
            }
            case CTL_TEXT_ML_MSG_SET_CODED_TEXT_AND_IMAGES:
                SetText(*static_cast<const CtlTextMlImages*>(msg));
                break;
            default:
                break;
        }
        return FrameDefProc(hdr, msg, out);
    }

private:
    // PASS_DRAW adds the text outside links, PASS_MEASURE only finds the size, PASS_LAYOUT creates
    // the children, and PASS_COLLECT gathers the texts of links without measuring or drawing.
    enum EPass { PASS_DRAW, PASS_MEASURE, PASS_LAYOUT, PASS_COLLECT };

    class CPass final : public CMarkup {
    public:
        CPass(CControl* control, EPass pass)
            : CMarkup(control->m_frameId, control->m_base, s_bullet, control->m_images.Span(), pass == PASS_LAYOUT),
              m_control(*control),
              m_pass(pass),
              m_layoutFlags(control->m_styles & CTL_TEXT_ML_STYLE_SINGLE_LINE ? FRAME_TEXT_SINGLE_LINE : 0) {}

    private:
        // Handles one run of text in one state. Link text is never drawn here, as the buttons show
        // it, but it is still measured in the draw pass, so that the text after it lands in the
        // right place.
        void OnSnippet(const State& state, const char16_t* text, u32 chars, const Rect4f& rect,
                       FrameTextParams* params) override {
            const bool isHidden = state.isInAnchor && m_control.m_styles & CTL_TEXT_ML_STYLE_LIST_ANCHORS;
            if (m_pass == PASS_COLLECT && state.isInAnchor) m_control.AddAnchorText(state.anchorId, text, chars);
            // Nothing is measured or drawn on this path, so the whole snippet has to be reported
            // as used up by hand.
            if (m_pass == PASS_COLLECT || isHidden) {
                *params->chars = chars;
                return;
            }
            if (m_pass == PASS_DRAW && !state.isInAnchor) {
                if (m_layoutFlags & FRAME_TEXT_SINGLE_LINE) params->flags |= FRAME_TEXT_PARAM_DOTS;
                FrameAddText(m_frameId, text, chars, rect, m_layoutFlags, state.textStyle, state.textFlags,
                             state.textColor, params, nullptr, FRAME_TEXT_LAYER);
                return;
            }
            TArray<FrameTextLine> lines;
            // Only a link in the layout pass needs its single lines, because each becomes a button
            // of its own.
            const bool wantsLines = m_pass == PASS_LAYOUT && state.isInAnchor;
            if (wantsLines) {
                params->flags |= FRAME_TEXT_PARAM_LINE_DATA;
                params->lineData = &lines;
            }
            // Links are measured with their own flags, the same that AddAnchorBtn gives to the
            // buttons, so that both agree on the space.
            FrameMeasureText(m_frameId, text, chars, rect, m_layoutFlags, state.textStyle,
                             state.isInAnchor ? state.anchorFlags : state.textFlags, params);
            // The array is empty unless lines were asked for. A link that wraps over two lines
            // gives two buttons with the same id; a line without drawn characters gives none.
            for (const FrameTextLine& line : lines) {
                if (line.charsDrawn) m_control.AddAnchorBtn(state, line);
            }
        }

        void OnImage(const State& state, const Image& image) override { m_control.AddImage(state, image); }

        CControl& m_control;
        const EPass m_pass;
        const u32 m_layoutFlags;
    };

    // Walks the shown text and returns the size it took, or zero when there is no text. The
    // rectangle runs from bottom to top: a size of 200 by 50 is drawn in {0, 0, 200, 50}, but
    // measured in {0, -50, 200, 0}.
    Size2f Run(EPass pass, Size2f size) {
        const char16_t* text = m_text.GetShown();
        // What is measured hangs from a whole pixel, so that its height doesn't depend on the one that is offered.
        const f32 top = pass == PASS_MEASURE ? 0 : size.height;
        return text ? CPass(this, pass).Markup(text, {0, top - size.height, size.width, top}) : Size2f{};
    }

    // The layout makes the buttons and images again, the size may differ, and the text outside
    // links has to be drawn anew, so all three are asked for.
    void OnChange() {
        FrameInvalidateLayout(m_frameId);
        FrameInvalidateSize(m_frameId);
        FrameInvalidate(m_frameId);
    }

    // ---- The text ----

    void CloseImages() {
        for (const HGrMaterial material : m_images)
            HandleClose(material);
        m_images.Truncate(0);
    }

    // Replaces images and text together. The materials keep the order of the file names, since the
    // markup names an image by its number, and they are in place before the text is handed over
    // for decoding.
    void SetText(const CtlTextMlImages& msg) {
        ASSERT(msg.codedText);
        ASSERT(!(msg.imageCount && !msg.imageFilenames));
        CloseImages();
        for (u32 i = 0; i < msg.imageCount; ++i) {
            const char16_t* filename = msg.imageFilenames[i];
            ASSERT(filename);
            m_images.Add(CreateMaterial(filename, IMAGE_TEXTURE_FLAGS));
        }
        m_text.SetCoded(m_frameId, msg.codedText);
    }

    // The parent may end the control or give it another text at each notification.
    void OnTextReady(const FrameMsgTextReady& ready) {
        // Kept on the stack, because the members may be gone after a notification. FrameIsValid
        // must be asked before a member is touched again.
        const FrameId id = m_frameId;
        if (!m_text.OnTextReady(ready)) return;
        if (m_offersText) {
            // The parent works on a local copy, which outlives the control if the handler ends it.
            TArray<char16_t> text;
            m_text.CopyShown(&text);
            // Notices a newer text that was offered during the notification. If this offer is
            // number 1 and the handler causes number 2, m_textCount is 2 on return, so this older
            // text is dropped and doesn't overwrite the newer one.
            const u32 count = ++m_textCount;
            FrameNotify(id, CTL_TEXT_ML_NOTIFY_FILTER, {}, &text);
            if (!FrameIsValid(id) || count != m_textCount) return;
            m_text.GetDecoded() = std::move(text);
        }
        OnChange();
        FrameNotify(id, CTL_TEXT_ML_NOTIFY_DECODED, ready.tag);
        // The notification above may have ended the control too, so the check comes before
        // m_styles is read.
        if (FrameIsValid(id) && m_styles & CTL_TEXT_ML_STYLE_LIST_ANCHORS) ListAnchors();
    }

    // ---- Links ----

    void AddAnchorText(u32 id, const char16_t* text, u32 chars) {
        // Texts lie one behind the other, each with a terminator: "Ferry" and then "Bus" start at
        // 0 and 6. A link that arrives in several snippets gets an entry for each, all with its
        // id.
        m_anchorTexts.Add({id, m_anchorChars.Append(text, chars)});
        m_anchorChars.Add(0);
    }

    void ListAnchors() {
        m_anchorTexts.Truncate(0);
        m_anchorChars.Truncate(0);
        // An empty size will do, as OnSnippet doesn't measure in this pass.
        Run(PASS_COLLECT, {});
        // Pointers are made only now that m_anchorChars has stopped growing. They and the list
        // last for the notification, so the parent must copy what it wants to keep.
        TArray<CtlTextMlAnchor> anchors;
        for (const AnchorText& anchor : m_anchorTexts)
            anchors.Add({anchor.id, m_anchorChars.Data() + anchor.start});
        const CtlTextMlAnchors list{anchors.Data(), anchors.Count()};
        FrameNotify(m_frameId, CTL_TEXT_ML_NOTIFY_ANCHORS, {}, &list);
    }

    // Makes the button for one line of a link. Its colours and flags are those of the state at
    // this point of the markup, so tags inside the text can differ from m_base.
    void AddAnchorBtn(const State& state, const FrameTextLine& line) {
        const u32 styles = m_styles & CTL_TEXT_ML_STYLE_ANCHOR_STYLE ? CTL_TEXTBTN_STYLE_CLICK_ON_PRESS : 0;
        const FrameId btnId = FrameCreate(m_frameId, styles, CHILD_ANCHOR_BTN, CtlTextBtnProc);
        AnchorParam param{state.anchorId, {}};
        // The copy adds no terminator, but param starts as zeros and its last character is never
        // written.
        state.anchorText.copy(param.text, TEXT_CHARS - 1);
        FrameSetUserData(btnId, m_anchors.Add(param));
        if (state.textStyle != FRAME_TEXT_STYLE_DEFAULT) FrameSetTextStyle(btnId, state.textStyle);
        // The line is a piece of the decoded text with no terminator of its own, so the count of
        // drawn characters bounds it. It goes in as plain text, since it must not be decoded
        // again.
        CtlTextBtnSetPlainText(btnId, line.text, line.charsDrawn);
        CtlTextBtnSetColor(btnId, &state.anchorColor);
        CtlTextBtnSetHoverColor(btnId, &state.hoverColor);
        CtlTextBtnSetTextFlags(btnId, state.anchorFlags);
        // A button measures its own text, so it is only moved into place, while AddImage gives its
        // child a full rectangle.
        FrameMove(btnId, {line.rect.left, line.rect.bottom});
    }

    void AddImage(const State& state, const Image& image) {
        const Size2f size{image.rect.Width(), image.rect.Height()};
        const FrameId imageId =
            FrameCreate(m_frameId, 0, state.isInAnchor ? CHILD_ANCHOR_IMAGE : CHILD_IMAGE, CtlImgProc);
        // Only images in links take the mouse. Their user data is the id itself, since they need
        // no entry in m_anchors.
        if (state.isInAnchor) {
            FrameSetMouseFlags(imageId, FRAME_MOUSE_DEFAULT, 0);
            FrameSetUserData(imageId, state.anchorId);
        }
        CtlImgSetImage(imageId, image.material, size, image.texSize, image.texOrigin);
        FrameSetRect(imageId, {image.rect.left, image.rect.bottom}, size);
    }

    // Turns a child's notification into a click on its link; other notifications, such as
    // hovering, are dropped. An image clicks on the press whatever the styles say, a button as its
    // own style has it.
    void OnNotify(const FrameMsgNotify& notify) const {
        const u32 userData = FrameGetUserData(notify.frameId).Value();
        if (notify.childCode == CHILD_ANCHOR_BTN && notify.notifyId == CTL_TEXTBTN_NOTIFY_CLICK)
            FrameNotify(m_frameId, CTL_TEXT_ML_NOTIFY_CLICK, m_anchors[userData].id, notify.data);
        else if (notify.childCode == CHILD_ANCHOR_IMAGE && notify.notifyId == CTL_IMG_NOTIFY_MOUSE_DOWN)
            FrameNotify(m_frameId, CTL_TEXT_ML_NOTIFY_CLICK, userData, notify.data);
    }

    // Visits the buttons of one link, of which there may be several. They exist only after a
    // layout, and not at all with CTL_TEXT_ML_STYLE_LIST_ANCHORS, so a visitor may never be
    // called. It must not destroy the button it is given, as the walk goes on from there.
    template <class Visit>
    void ForEachBtn(u32 anchorId, Visit visit) const {  // until it answers false
        for (FrameId id = FrameGetRelative(m_frameId, FRAME_REL_CHILD_FIRST); id;
             id = FrameGetRelative(m_frameId, FRAME_REL_CHILD_NEXT, id)) {
            if (FrameGetChildCode(id) != CHILD_ANCHOR_BTN) continue;
            const AnchorParam& param = m_anchors[FrameGetUserData(id).Value()];
            if (param.id == anchorId && !visit(id, param)) return;
        }
    }

    // Joins the lines of a link again. With maxChars 8, "Next " and "ferry" give "Next fe": the
    // first leaves room for 3, the second fills it, and 7 + 1 < 8 ends the walk. An unknown id
    // gives an empty string, and a maxChars of 0 leaves the buffer alone.
    void GetAnchorText(const CtlTextMlAnchorQuery& query, char16_t* decodedText) const {
        ASSERT(decodedText);
        if (!query.maxChars) return;
        *decodedText = 0;
        u32 length = 0;
        ForEachBtn(query.id, [&](FrameId id, const AnchorParam&) {
            CtlTextBtnGetText(id, decodedText + length, query.maxChars - length);
            length += StrLen(decodedText + length);
            return length + 1 < query.maxChars;
        });
    }

    // The first button is enough, because each button carries its link's parameter. Without a
    // match the result is an empty string.
    void GetAnchorParam(const CtlTextMlAnchorQuery& query, char16_t* decodedText) const {
        ASSERT(decodedText);
        if (query.maxChars) *decodedText = 0;
        ForEachBtn(query.id, [&](FrameId, const AnchorParam& param) {
            StrCopy(decodedText, param.text, query.maxChars);
            return false;
        });
    }

    const FrameId m_frameId;
    const u32 m_styles;
    CCtlText m_text{true};
    u32 m_textCount = 0;  // that were offered to the parent
    bool m_offersText = false;
    // The state each walk starts from. The setters change it, and tags may override it along the
    // way.
    State m_base;
    // In the order of the file names given to SetText. The control owns them and closes them with
    // the next text or at its end.
    TArray<HGrMaterial> m_images;
    TArray<AnchorParam> m_anchors;  // of the buttons, which know their places
    TArray<AnchorText> m_anchorTexts;
    TArray<char16_t> m_anchorChars;
};

}  // namespace

}  // namespace CtlTextMl

u32 CtlTextMlProc(const FrameHdr* hdr, const void* msg, void* out) {
    // No control owns the shared bullet, so it is let go together with the class.
    if (hdr->msgId == FRAME_MSG_CLASS_UNREGISTER) CtlTextMlSetBullet(nullptr, {}, {}, {}, {});
    return CtlProc<CtlTextMl::CControl>(hdr, msg, out);
}

void CtlTextMlFilter(FrameId frameId) {
    FrameSendMsg(frameId, CTL_TEXT_ML_MSG_FILTER);
}
void CtlTextMlGetAnchorText(FrameId frameId, u32 anchorId, char16_t* text, u32 maxChars) {
    const CtlTextMlAnchorQuery query{anchorId, maxChars};
    FrameSendMsg(frameId, CTL_TEXT_ML_MSG_GET_ANCHOR_TEXT, &query, text);
}
void CtlTextMlGetAnchorParam(FrameId frameId, u32 anchorId, char16_t* text, u32 maxChars) {
    const CtlTextMlAnchorQuery query{anchorId, maxChars};
    FrameSendMsg(frameId, CTL_TEXT_ML_MSG_GET_ANCHOR_PARAM, &query, text);
}
void CtlTextMlGetText(FrameId frameId, TArray<char16_t>* decodedText) {
    CtlAskText(frameId, CTL_TEXT_ML_MSG_GET_TEXT, decodedText);
}
void CtlTextMlGetCodedText(FrameId frameId, TArray<char16_t>* codedText) {
    CtlAskText(frameId, CTL_TEXT_ML_MSG_GET_CODED_TEXT, codedText);
}
void CtlTextMlSetAnchorColor(FrameId frameId, const GrColor* color) {
    FrameSendMsg(frameId, CTL_TEXT_ML_MSG_SET_ANCHOR_COLOR, color);
}
void CtlTextMlSetAnchorFlags(FrameId frameId, u32 textFlags) {
    FrameSendMsg(frameId, CTL_TEXT_ML_MSG_SET_ANCHOR_FLAGS, textFlags);
}
void CtlTextMlSetSecondColor(FrameId frameId, const GrColor* color) {
    FrameSendMsg(frameId, CTL_TEXT_ML_MSG_SET_HOVER_COLOR, color);
}
void CtlTextMlSetThirdColor(FrameId frameId, const GrColor* color) {
    FrameSendMsg(frameId, CTL_TEXT_ML_MSG_SET_TEXT_COLOR, color);
}
void CtlTextMlSetOption(FrameId frameId, bool offersText) {
    FrameSendMsg(frameId, CTL_TEXT_ML_MSG_SET_OPTION, offersText);
}
void CtlTextMlSetFlags(FrameId frameId, u32 textFlags) {
    FrameSendMsg(frameId, CTL_TEXT_ML_MSG_SET_FLAGS, textFlags);
}
void CtlTextMlSetCodedText(FrameId frameId, const char16_t* codedText) {
    ASSERT(codedText);
    FrameSendMsg(frameId, CTL_TEXT_ML_MSG_SET_CODED_TEXT, codedText);
}
void CtlTextMlSetCodedTextAndImages(FrameId frameId, const char16_t* codedText,
                                    std::span<const char16_t* const> imageFilenames) {
    // An empty span may have a null data pointer, which SetText accepts as long as the count is 0.
    const CtlTextMlImages text{codedText, static_cast<u32>(imageFilenames.size()), imageFilenames.data()};
    FrameSendMsg(frameId, CTL_TEXT_ML_MSG_SET_CODED_TEXT_AND_IMAGES, &text);
}

void CtlTextMlSetBullet(const char16_t* artFile, Size2f artSize, Coord2f viewPos, Size2f viewSize, Coord2f offset) {
    using namespace CtlTextMl;
    // The old material is closed before its handle is overwritten, and without a file an empty
    // handle takes its place. No control is invalidated here; each is handed s_bullet at its next
    // walk.
    HandleCloseSafe(s_bullet.material);
    s_bullet = {artFile ? CreateMaterial(artFile, BULLET_TEXTURE_FLAGS) : HGrMaterial{}, artSize, viewPos, viewSize,
                offset};
}
