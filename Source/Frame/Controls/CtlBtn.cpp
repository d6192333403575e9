/*
 * Runs push buttons, check boxes and radio buttons as one class, with style bits choosing the
 * behaviour. Mouse presses, keys and CTL_BTN_MSG_CLICK all end in Click, which changes the checked
 * state first and then notifies the parent. Setters only store a value and invalidate what depends
 * on it; OnMeasure and OnDraw read the state later. The button asks for its metrics and draws its
 * caption and box through messages to its own frame, so that a skin can answer them first. The
 * free functions at the end are thin wrappers over the same messages, and the drawing and group
 * code uses them too.
 */
#include "Frame/Controls/CtlBtn.h"

#include "Frame/Controls/CtlInternal.h"
#include "Graphics/GrFont.h"

namespace {

constexpr u32 FLASH_TIMER = 0;
// A layer number is turned into a bit here, so that the masks can be joined when caption and image
// are both out of date.
constexpr u32 TEXT_LAYERS = 1 << FRAME_TEXT_LAYER;
constexpr u32 IMAGE_LAYERS = 1 << FRAME_BOX_LAYER;
constexpr u32 NO_KEY = 0;  // no caption can ask for this one

// The aspect styles form a two-bit field, of which CTL_BTN_STYLE_ASPECT_3 is the low bit, so the
// division gives an index from 0 to 3. For example, 0x400000 / 0x200000 is 2 and gives 4.5.
// Without any of these styles the index is 0, and the button is at least as wide as it is high.
f32 LeastAspect(u32 styles) {
    constexpr f32 ASPECTS[] = {1, 3, 4.5f, 6};
    return ASPECTS[(styles & CTL_BTN_STYLE_ASPECT_6) / CTL_BTN_STYLE_ASPECT_3];
}

// The key that the caption underlines. Only Latin letters and digits have one.
u32 FindAccelerator(const char16_t* caption) {
    // Only the first underscore counts, so "E_xit" gives X. If it is the last character, mark[1]
    // is the terminator, which lies in neither range and gives NO_KEY.
    const char16_t* mark = StrChr(caption, u'_');
    const char16_t key = mark ? CharToUpperAscii(mark[1]) : char16_t{0};
    return (key >= u'0' && key <= u'9') || (key >= u'A' && key <= u'Z') ? key : NO_KEY;
}

bool IsRadioBtn(FrameId frameId) {
    return FrameTestStyles(frameId, CTL_BTN_STYLE_RADIO);
}

// Buttons that stand beside each other are one group, up to the next one with CTL_BTN_STYLE_GROUP.
void UncheckOthers(FrameId frameId) {
    const FrameId parentId = FrameGetParent(frameId);
    // The style is tested before each step back, so the button that opens the group is still
    // unchecked before the loop ends. If the clicked button opens the group itself, there is
    // nothing to do in this direction. With A (group), B, C and D (group), a click on C unchecks B
    // and A here, and the loop below stops at D.
    for (FrameId id = frameId; !FrameTestStyles(id, CTL_BTN_STYLE_GROUP);) {
        id = FrameGetRelative(parentId, FRAME_REL_CHILD_PREV, id);
        if (!id || !FrameHasClass(id, CtlBtnProc)) break;
        // This message changes the state without a notification, so the parent isn't told that
        // these buttons went off.
        if (IsRadioBtn(id)) CtlBtnSetChecked(id, false);
    }
    // The step comes before the tests, so the clicked button keeps its own check. A neighbour of
    // another class ends the group as well.
    for (FrameId id = frameId; (id = FrameGetRelative(parentId, FRAME_REL_CHILD_NEXT, id));) {
        if (!FrameHasClass(id, CtlBtnProc) || FrameTestStyles(id, CTL_BTN_STYLE_GROUP)) break;
        if (IsRadioBtn(id)) CtlBtnSetChecked(id, false);
    }
}

class CBtn {
public:
    CBtn(const FrameHdr* hdr) : m_frameId(hdr->frameId), m_styles(hdr->styles) {}
    // The handle is the duplicate made in SetImageList, so the caller's own handle is not touched.
    ~CBtn() { HandleCloseSafe(m_imageList); }

    void OnCreate(FrameParam createParam) {
        FrameSetGamepadFlags(
            m_frameId, FRAME_GAMEPAD_MSG | FRAME_GAMEPAD_NAVIGABLE | FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP, 0);
        FrameSubscribeMsg(m_frameId, FRAME_MSG_LANGUAGE);
        // Space is registered with flags 0 whatever is passed in: with CTL_BTN_STYLE_KEYS_ALT only
        // the two Enter keys get the priority.
        const auto registerKeys = [this](u32 enterFlags) {
            FrameRegisterKey(m_frameId, KEY_ENTER, enterFlags);
            FrameRegisterKey(m_frameId, KEY_KEYPAD_ENTER, enterFlags);
            FrameRegisterKey(m_frameId, KEY_SPACE, 0);
        };
        if (m_styles & CTL_BTN_STYLE_KEYS) registerKeys(0);
        if (m_styles & CTL_BTN_STYLE_KEYS_ALT) registerKeys(FRAME_KEY_PRIORITY);
        if (m_styles & CTL_BTN_STYLE_KEY_9) FrameRegisterKey(m_frameId, KEY_ESCAPE, FRAME_KEY_PRIORITY);
        // Coded text may not be there yet after this call. Its accelerator and size follow in
        // OnCaption, when FRAME_MSG_TEXT_READY comes.
        if (createParam) m_text.SetCoded(m_frameId, createParam.As<const char16_t>());
    }

    // A case that breaks does its work and still passes the message to FrameDefProc; one that
    // returns 0 keeps it from there. That is why a key that clicks returns 0, while one that isn't
    // meant for the button goes on.
    u32 OnMsg(const FrameHdr* hdr, const void* msg, void* out) {
        switch (hdr->msgId) {
            case FRAME_MSG_DRAW_PART: {
                const auto& part = *static_cast<const FrameMsgDrawPart*>(msg);
                if (part.part != CTL_BTN_PART_BODY) break;
                DrawBody(part);
                return 0;
            }
            case FRAME_MSG_DRAW:
                OnDraw(*static_cast<const FrameMsgDraw*>(msg));
                break;
            case FRAME_MSG_ENABLE:
            case FRAME_MSG_FOCUS:
            case FRAME_MSG_MOUSE_HOVER:
            case FRAME_MSG_SHOW:
                // The colours of body and caption depend on whether the button is enabled or
                // hovered, so the whole frame is drawn again.
                FrameInvalidate(m_frameId);
                break;
            case FRAME_MSG_GET_INSETS:
                *static_cast<Rect4f*>(out) = {4, 4, 4, 4};
                return 0;
            case FRAME_MSG_GAMEPAD_TARGET:
                // Until OnDraw has placed a box, x is still -1 and the point in out stays as it
                // came.
                if (m_boxCenter.x >= 0) static_cast<FrameGamepadTarget*>(out)->point = m_boxCenter;
                break;
            case FRAME_MSG_KEY_DOWN:
                if (!IsMeant(*static_cast<const FrameMsgKey*>(msg))) break;
                Click();
                return 0;
            case FRAME_MSG_MOUSE_DOWN: {
                const auto& mouse = *static_cast<const FrameMsgMouse*>(msg);
                if (mouse.button || m_isPushed || !FrameIsEnabled(m_frameId)) break;
                Change(&m_isPushed, true);
                if (m_styles & CTL_BTN_STYLE_CLICK_ON_PRESS) Click();
                break;
            }
            case FRAME_MSG_MOUSE_MOVE: {
                const auto& mouse = *static_cast<const FrameMsgMouse*>(msg);
                // While button 0 is held, leaving the frame lifts the button and coming back
                // pushes it again. A release outside therefore finds m_isPushed false and clicks
                // nothing.
                if (mouse.buttonState & 1) Change(&m_isPushed, mouse.inside && FrameIsEnabled(m_frameId));
                break;
            }
            case FRAME_MSG_MOUSE_UP: {
                const auto& mouse = *static_cast<const FrameMsgMouse*>(msg);
                if (mouse.button || !m_isPushed) break;
                // The button is up again before Click, so a parent that asks during the
                // notifications gets that answer. Click may end this object, so no member may be
                // used after it, here or in the other cases that call it.
                Change(&m_isPushed, false);
                if (mouse.inside && !(m_styles & CTL_BTN_STYLE_CLICK_ON_PRESS)) Click();
                break;
            }
            case FRAME_MSG_MEASURE:
                OnMeasure(*static_cast<const FrameMsgMeasure*>(msg));
                break;
            case FRAME_MSG_TEXT_STYLE:
                FrameInvalidateLayers(m_frameId, TEXT_LAYERS | IMAGE_LAYERS);
                FrameInvalidateSize(m_frameId);
                break;
            case FRAME_MSG_TEXT_READY:
                if (m_text.OnTextReady(*static_cast<const FrameMsgTextReady*>(msg))) OnCaption();
                break;
            case FRAME_MSG_TIMER:
                if (static_cast<const FrameMsgTimer*>(msg)->code != FLASH_TIMER) break;
                m_isTextHidden = !m_isTextHidden;
                // The timer is set anew for each turn, which is how a period changed by SetFlash
                // during a flash takes effect.
                FrameSetTimer(m_frameId, FLASH_TIMER, m_flashSeconds);
                FrameInvalidateLayers(m_frameId, TEXT_LAYERS);
                break;
            case FRAME_MSG_LANGUAGE:
                m_text.OnLanguage(m_frameId);
                break;
            case CTL_BTN_MSG_CLICK:
                // A click by message is dropped while the mouse holds the button down, as the
                // mouse makes its own click from that press.
                if (!m_isPushed) Click();
                break;
            case CTL_BTN_MSG_SET_CHECKED:
                Change(&m_isChecked, FrameParam(msg).Value());
                break;
            case CTL_BTN_MSG_IS_CHECKED:
                *static_cast<u32*>(out) = m_isChecked;
                break;
            case CTL_BTN_MSG_IS_PUSHED:
                *static_cast<u32*>(out) = m_isPushed;
                break;
            case CTL_BTN_MSG_SET_IMAGE_INDEX:
                m_imageIndex = FrameParam(msg).Value();
                FrameInvalidateLayers(m_frameId, IMAGE_LAYERS);
                break;
            case CTL_BTN_MSG_SET_IMAGE_LIST:
                // The message carries the bare record, which is wrapped in a handle again. Null
                // takes the image away.
                SetImageList({FrameParam(msg).As<HandleRec>()});
                break;
            case CTL_BTN_MSG_SET_TEXT:
                // The old key goes at once, since the new caption may arrive later; until then no
                // accelerator clicks the button.
                RegisterAccelerator(NO_KEY);
                m_text.SetCoded(m_frameId, static_cast<const char16_t*>(msg));
                break;
            case CTL_BTN_MSG_SET_FLASH:
                SetFlash(msg ? *static_cast<const f32*>(msg) : 0);
                break;
            case CTL_BTN_MSG_SET_PLAIN_TEXT:
                m_text.SetPlain(static_cast<const char16_t*>(msg));
                OnCaption();
                break;
            case CTL_BTN_MSG_DRAW_TEXT:
                DrawCaption(*static_cast<const FrameMsgText*>(msg));
                break;
            default:
                break;
        }
        return FrameDefProc(hdr, msg, out);
    }

private:
    bool HasBox() const {
        return m_styles & (CTL_BTN_STYLE_TOGGLE | CTL_BTN_STYLE_RADIO) && !(m_styles & CTL_BTN_STYLE_NO_BOX);
    }
    // In the other modes the image's rectangle is derived from the button's size, so only a
    // natural image can add to that size.
    bool HasImageBesideCaption(const CtlBtnMetrics& metrics) const {
        return m_imageList && !HasBox() && metrics.imageMode == CTL_BTN_IMAGE_NATURAL;
    }

    void Change(bool* state, bool value) {
        if (!CtlChange(state, value)) return;
        FrameInvalidate(m_frameId);
        FrameInvalidateLayout(m_frameId);
    }

    // Keys that the button has registered are all meant for it. With the focus it gets every other key too.
    bool IsMeant(const FrameMsgKey& key) const {
        if (!FrameHasFocus(m_frameId)) return true;
        // A key held down doesn't click again and again. This holds only with the focus: a
        // registered key that arrives without it has already been accepted above.
        if (key.repeat) return false;
        return CtlIsClickKey(key.key) || key.key == m_accelerator || key.key >= KEYS ||
               (key.key == KEY_ESCAPE && m_styles & CTL_BTN_STYLE_KEY_9);
    }

    // The parent may end the button in any of its notifications.
    void Click() {
        // The id is copied because m_frameId can't be read once a notification has ended the
        // button. From the first FrameNotify on, only this copy is used, and it is tested before
        // each further step.
        const FrameId id = m_frameId;
        if (!FrameIsEnabled(id)) return;
        if (m_styles & CTL_BTN_STYLE_TOGGLE) {
            // The new state is stored before the parent hears of it, so CtlBtnIsChecked already
            // gives the new answer inside the notification.
            Change(&m_isChecked, !m_isChecked);
            FrameNotify(id, m_isChecked ? CTL_BTN_NOTIFY_CHECKED : CTL_BTN_NOTIFY_UNCHECKED);
        } else if (m_styles & CTL_BTN_STYLE_RADIO) {
            // A click on a radio button that is already checked doesn't uncheck it; the parent
            // gets just CTL_BTN_NOTIFY_CLICK.
            if (!m_isChecked) {
                Change(&m_isChecked, true);
                FrameNotify(id, CTL_BTN_NOTIFY_CHECKED);
            }
            // The others go off after CTL_BTN_NOTIFY_CHECKED and before CTL_BTN_NOTIFY_CLICK. A
            // parent that looks at the whole group should do so in the latter, as two buttons can
            // be checked during the former.
            if (FrameIsValid(id)) UncheckOthers(id);
        }
        if (FrameIsValid(id)) FrameNotify(id, CTL_BTN_NOTIFY_CLICK);
    }

    // ---- Caption ----

    void RegisterAccelerator(u32 key) {
        // Each accelerator is registered twice, plain and with Alt, and both registrations must be
        // removed with the same flags.
        constexpr u32 WITH_ALT = FRAME_KEY_PRIORITY | FRAME_KEY_ALT;
        const u32 old = std::exchange(m_accelerator, key);
        if (old == key) return;
        if (old != NO_KEY) {
            FrameUnregisterKey(m_frameId, old, 0);
            FrameUnregisterKey(m_frameId, old, WITH_ALT);
        }
        if (key != NO_KEY) {
            FrameRegisterKey(m_frameId, key, 0);
            FrameRegisterKey(m_frameId, key, WITH_ALT);
        }
    }

    void OnCaption() {
        RegisterAccelerator(FindAccelerator(m_text.GetShown()));
        FrameInvalidateLayers(m_frameId, TEXT_LAYERS);
        FrameInvalidateSize(m_frameId);
    }

    // Zero and below mean off. A start hides the caption at once: with 0.5 it is gone for half a
    // second, then shown for half a second, and so on. The end shows it again, whichever half it
    // was in.
    void SetFlash(f32 seconds) {
        const bool wasOn = m_flashSeconds > 0, isOn = seconds > 0;
        m_flashSeconds = seconds;
        // If it was flashing and still is, just the period changes, and the running timer isn't
        // disturbed.
        if (wasOn == isOn) return;
        if (isOn)
            FrameRestartTimer(m_frameId, FLASH_TIMER, seconds);
        else
            FrameKillTimer(m_frameId, FLASH_TIMER);
        m_isTextHidden = isOn;
        FrameInvalidateLayers(m_frameId, TEXT_LAYERS);
    }

    void SetImageList(HFrameImageList imageList) {
        const HFrameImageList old = m_imageList;
        // The new handle is duplicated before the old one is closed, so setting the list that is
        // already held doesn't lose it.
        m_imageList = imageList ? HandleDuplicate(imageList) : imageList;
        HandleCloseSafe(old);
        FrameInvalidateLayers(m_frameId, IMAGE_LAYERS);
        FrameInvalidateSize(m_frameId);
    }

    // ---- Drawing ----

    void DrawBody(const FrameMsgDrawPart& part) const {
        GrColor color = 0xFF404040;
        if (CtlBtnIsChecked(m_frameId) || CtlBtnIsPushed(m_frameId))
            color = 0xFF8080FF;
        else if (FrameIsHovered(m_frameId))
            color = 0xFF808080;
        const auto [left, bottom, right, top] = part.rect;
        CtlAddColor(m_frameId, {left + 1, bottom + 1, right - 1, top - 1}, color, part.layer, part.data);
    }

    void DrawCaption(const FrameMsgText& text) const {
        // The hidden half of a flash still sends the message, so a skin that draws the caption
        // itself has to test this word too.
        if (text.extra) return;
        const bool enabled = FrameIsEnabled(m_frameId);
        const GrColor color = !enabled ? 0xFF808080 : FrameIsHovered(m_frameId) ? 0xFFFFFFFF : 0xFFDCDCDC;
        FrameAddText(m_frameId, text.text, text.length, text.rect, text.layoutFlags, FRAME_TEXT_STYLE_DEFAULT,
                     text.textFlags, color, text.params, text.models, FRAME_TEXT_LAYER);
    }

    // For an image of 64 x 64 in a button of 128 x 32, COVER takes max(1, 2, 0.5) = 2 and gets 128
    // x 128, which reaches 48 beyond the button above and below. FIT takes min(1, 2, 0.5) = 0.5
    // and gets 32 x 32, 48 from the left. The 1 in both keeps COVER from shrinking and FIT from
    // growing. The insets are taken off after scaling, and a natural image ignores them.
    Rect4f ImageRect(const CtlBtnMetrics& metrics, Size2f size) const {
        const Rect4f& insets = metrics.insets;
        const Size2f image = FrameImageListGetImageDims(m_imageList);
        f32 scale = 1;
        switch (metrics.imageMode) {
            case CTL_BTN_IMAGE_INSET:
                return {insets.left, insets.bottom, size.width - insets.right, size.height - insets.top};
            case CTL_BTN_IMAGE_COVER:
                scale = std::max({1.0f, size.width / image.width, size.height / image.height});
                break;
            case CTL_BTN_IMAGE_FIT:
                scale = std::min({1.0f, size.width / image.width, size.height / image.height});
                break;
            default:
                return BoxRect(image, size);
        }
        const Size2f scaled{image.width * scale, image.height * scale};
        const Coord2f corner{(size.width - scaled.width) / 2, (size.height - scaled.height) / 2};
        return {corner.x + insets.left, corner.y + insets.bottom, corner.x + scaled.width - insets.right,
                corner.y + scaled.height - insets.top};
    }

    // Stands at the left edge, centred in height: a box 16 high in a button 24 high goes from 4 to
    // 20.
    static Rect4f BoxRect(Size2f box, Size2f size) {
        const f32 bottom = (size.height - box.height) / 2;
        return {0, bottom, box.width, bottom + box.height};
    }

    void OnDraw(const FrameMsgDraw& draw) {
        const auto metrics = CtlAsk<CtlBtnMetrics>(m_frameId, CTL_BTN_MSG_GET_METRICS);
        const bool hasBox = HasBox();
        Rect4f area;
        // An image takes the place of the box. The area is worked out before the layers are
        // tested, because the caption starts at its right edge even when just the text layer is
        // drawn.
        if (m_imageList)
            area = ImageRect(metrics, draw.size);
        else if (hasBox)
            area = BoxRect({metrics.boxWidth, metrics.boxHeight}, draw.size);
        if (hasBox) m_boxCenter = {(area.left + area.right) / 2, (area.bottom + area.top) / 2};

        if (CtlIsLayer(draw, FRAME_BOX_LAYER)) {
            if (m_imageList)
                FrameAddImage(m_frameId, area, m_imageList, m_imageIndex, FRAME_BOX_LAYER);
            else if (hasBox)
                FrameDrawPart(m_frameId, CTL_BTN_PART_BOX, 0, area, FRAME_BOX_LAYER);
        }
        const char16_t* caption = m_text.GetShown();
        if (!caption || !CtlIsLayer(draw, FRAME_TEXT_LAYER)) return;
        // With a box 16 wide and a gap of 4 the caption starts at 20 and isn't centred, so that it
        // stays next to its box.
        const Rect4f rect{area.right + (hasBox ? metrics.gap : 0), 0, draw.size.width, draw.size.height};
        FrameSendTextMsg(m_frameId, CTL_BTN_MSG_DRAW_TEXT, caption, STR_ALL, rect,
                         FRAME_TEXT_VALIGN_CENTER | (hasBox ? 0 : FRAME_TEXT_ALIGN_CENTER), GR_TEXT_HOTKEY,
                         m_isTextHidden);
    }

    void OnMeasure(const FrameMsgMeasure& measure) const {
        const auto metrics = CtlAsk<CtlBtnMetrics>(m_frameId, CTL_BTN_MSG_GET_METRICS);
        const bool hasBox = HasBox();
        const f32 boxWidth = hasBox ? metrics.gap + metrics.boxWidth : 0;
        Size2f size;
        if (const char16_t* caption = m_text.GetShown()) {
            // The text is measured in what the box and gap leave of the greatest width. Only a
            // caption without a box is held to a single line.
            size = FrameMeasureText(m_frameId, caption, STR_ALL,
                                    {boxWidth, 0, measure.maxSize.width, measure.maxSize.height},
                                    hasBox ? 0 : FRAME_TEXT_SINGLE_LINE, FRAME_TEXT_STYLE_DEFAULT, GR_TEXT_HOTKEY);
            if (HasImageBesideCaption(metrics)) {
                const Size2f image = FrameImageListGetImageDims(m_imageList);
                size = {size.width + image.width, std::max(size.height, image.height)};
            }
        } else if (m_imageList) {
            size = FrameImageListGetImageDims(m_imageList);
        } else {
            size.width = size.height = FrameGetTextHeight(m_frameId);
        }
        // The aspect applies to the part without the box. A caption of 40 x 20 with
        // CTL_BTN_STYLE_ASPECT_3 becomes 60 wide, and box and gap of 20 make it 80. The box's
        // height is applied afterwards, so a high box doesn't widen the button.
        size.width = std::max(size.width, size.height * LeastAspect(m_styles)) + boxWidth;
        if (hasBox) size.height = std::max(size.height, metrics.boxHeight);
        *measure.size = size;
    }

    const FrameId m_frameId;
    const u32 m_styles;
    CCtlText m_text;
    u32 m_accelerator = NO_KEY;
    bool m_isChecked = false;
    bool m_isPushed = false;
    bool m_isTextHidden = false;
    f32 m_flashSeconds = 0;  // 0: not flashing
    HFrameImageList m_imageList;
    u32 m_imageIndex = 0;
    Coord2f m_boxCenter{-1, -1};  // where the gamepad's pointer goes, once there is a box
};

}  // namespace

u32 CtlBtnProc(const FrameHdr* hdr, const void* msg, void* out) {
    return CtlProc<CBtn>(hdr, msg, out);
}

void CtlBtnClick(FrameId frameId) {
    FrameSendMsg(frameId, CTL_BTN_MSG_CLICK);
}
// Unlike a click, this neither notifies the parent nor unchecks the rest of a radio group, and it
// works on a disabled button too.
void CtlBtnSetChecked(FrameId frameId, bool checked) {
    FrameSendMsg(frameId, CTL_BTN_MSG_SET_CHECKED, checked);
}
bool CtlBtnIsChecked(FrameId frameId) {
    return CtlAsk<u32>(frameId, CTL_BTN_MSG_IS_CHECKED);
}
bool CtlBtnIsPushed(FrameId frameId) {
    return CtlAsk<u32>(frameId, CTL_BTN_MSG_IS_PUSHED);
}
// The button duplicates the list's handle, so the caller keeps its own and still has to close it.
void CtlBtnSetImage(FrameId frameId, HFrameImageList imageList, u32 imageIndex) {
    FrameSendMsg(frameId, CTL_BTN_MSG_SET_IMAGE_LIST, imageList.m_rec);
    FrameSendMsg(frameId, CTL_BTN_MSG_SET_IMAGE_INDEX, imageIndex);
}
void CtlBtnSetText(FrameId frameId, const char16_t* codedText) {
    ASSERT(codedText);
    FrameSendMsg(frameId, CTL_BTN_MSG_SET_TEXT, codedText);
}
void CtlBtnSetFlash(FrameId frameId, f32 seconds) {
    FrameSendMsg(frameId, CTL_BTN_MSG_SET_FLASH, &seconds);
}
void CtlBtnSetPlainText(FrameId frameId, const char16_t* text) {
    ASSERT(text);
    FrameSendMsg(frameId, CTL_BTN_MSG_SET_PLAIN_TEXT, text);
}
