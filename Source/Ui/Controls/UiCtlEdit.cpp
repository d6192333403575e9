/*
 * Draws the game's look over two engine edit controls and puts an edit field behind a label.
 * UiCtlEditProc and UiCtlEditAutoCompleteProc take their behaviour from a base class and, when a
 * frame is created, add UiCtlEditBoxProc to it, so both share one set of colours, borders and
 * helper windows. What the box doesn't answer goes on through FrameDefProc. CEditLabel owns a
 * label and a UiCtlEditProc field, passes edit messages down and raises the field's notifications
 * as its own. The indicator images last from the box class's registration to its unregistration.
 */
#include "Ui/Controls/UiCtlEdit.h"

#include <utility>

#include "Event/Event.h"
#include "Frame/Controls/CtlEditAutoComplete.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Graphics/GrFont.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlIme.h"
#include "Ui/Controls/UiCtlList.h"
#include "Ui/Controls/UiCtlScroll.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Controls/UiCtlTip.h"
#include "Ui/Core/UiCtl.h"

namespace {

constexpr u32 FILE_FIELD = 134716;
constexpr u32 FILE_FIELD_FOCUSED = 134717;
constexpr u32 FILE_INDICATORS = 8959;
constexpr u32 TEXT_CAPS_LOCK = 42;

constexpr GrColor COLOR_CARET = 0xFFF0F0F0;
constexpr GrColor COLOR_SELECTION = 0x60A096DC;

HFrameImageList s_indicators;

// ---- Input methods ----

enum EImeLang : u32 { IME_LANG_NONE = 0, IME_LANG_CHT = 2, IME_LANG_CHS = 3, IME_LANG_OTHER = 5 };

void DrawIndicator(FrameId frameId, const FrameMsgDrawPart& part) {
    const u32 language = EventGetImeLanguage();
    if (!FrameHasFocus(frameId) || language == IME_LANG_NONE || language == IME_LANG_OTHER || !s_indicators) return;
    const u32 state = EventGetImeState();
    // State 0 gives image 0, and a state with only low bits gives the language's own number, 2 or
    // 3. A value in the upper 16 bits wins over both: mode 1 gives image 5 for IME_LANG_CHT and 16
    // for IME_LANG_CHS.
    u32 image = state ? language : 0;
    if (const u32 mode = state >> 16) {
        constexpr u32 FIRST_CHT = 4, FIRST_CHS = 15;
        // The choice below takes any language but IME_LANG_CHT for IME_LANG_CHS, so a new EImeLang
        // value that gets past the test above needs images of its own.
        ASSERT(language == IME_LANG_CHT || language == IME_LANG_CHS);
        image = mode + (language == IME_LANG_CHT ? FIRST_CHT : FIRST_CHS);
    }
    FrameAddImage(frameId, part.rect, s_indicators, image, part.layer, part.data.As<HGrModel>());
}

// Returns false for a part it doesn't know, which UiCtlEditBoxProc then leaves to the class below.
bool DrawEditPart(FrameId frameId, const FrameMsgDrawPart& part) {
    const auto addColor = [&](GrColor color) {
        FrameAddMaterialQuad(frameId, part.rect, FrameModelColorMaterial(color), {1, 1}, {}, part.layer,
                             part.data.As<HGrModel>());
    };
    switch (part.part) {
        case CTL_EDIT_PART_BACKGROUND: {
            // A read-only field keeps the plain border even with the focus, as nothing can be
            // typed there.
            const bool isActive = FrameHasFocus(frameId) && !CtlEditIsReadOnly(frameId);
            UiDrawBorderPart(frameId, part, isActive ? FILE_FIELD_FOCUSED : FILE_FIELD, {32, 16});
            return true;
        }
        case CTL_EDIT_PART_CARET:
            addColor(COLOR_CARET);
            return true;
        case CTL_EDIT_PART_SELECTION:
            addColor(COLOR_SELECTION);
            return true;
        case CTL_EDIT_PART_INDICATOR:
            // Counts as drawn even when DrawIndicator adds nothing, so the class below doesn't get
            // the part.
            DrawIndicator(frameId, part);
            return true;
    }
    return false;
}

// ---- The field behind a label ----

class CEditLabel : public CUiCtl {
    enum EChild : i32 { CHILD_EDIT, CHILD_LABEL };

    void OnFrameCreate(FrameParam createParam) override {
        const auto& create = *createParam.As<const UiCtlEditLabelCreate>();
        FrameCreate(m_frameId, create.editStyles | UI_STYLE_IN_LAYOUT, CHILD_EDIT, UiCtlEditProc);
        const FrameId labelId =
            UiCreatePassive(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_LABEL, CtlTextMlProc, create.codedLabel);
        CtlTextMlSetFlags(labelId, GR_TEXT_SHADOW_DOWN_RIGHT);
    }
    void Arrange(CUiRoom& room) override {
        room.Left(CHILD_LABEL);
        // A gap of half a line between label and field: 8 for a text height of 16.
        room.Inset(FrameGetTextHeight(m_frameId) / 2, FRAME_MARGIN_LEFT);
        room.RestOfRow(CHILD_EDIT);
        room.EndRow(FRAME_MARGIN_TOP);
    }
    void OnFrameEnable(bool isEnabled) override { Enable(CHILD_EDIT, isEnabled); }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // Relies on the ids from CHANGED to TAB being one unbroken run in CtlEdit.h. Notifications
        // outside it stop here.
        if (notify.childCode == CHILD_EDIT && notify.notifyId >= CTL_EDIT_NOTIFY_CHANGED &&
            notify.notifyId <= CTL_EDIT_NOTIFY_TAB)
            FrameNotify(m_frameId, notify.notifyId, notify.param, notify.data);
    }

    Size2f MeasureLabel() const { return FrameGetIdealSize(Child(CHILD_LABEL)); }
    void SetColor(const GrColor* color) const { CtlTextMlSetThirdColor(Child(CHILD_LABEL), color); }

public:
    bool OnMessage(u32 msgId, FrameParam msg, void* out) override {  // those of the field go to it
        // UI_CTL_EDIT_LABEL_MSG_MEASURE equals CTL_EDIT_MSG_EX, so the upper bound leaves the
        // label's own messages to HANDLERS.
        if (msgId < CTL_EDIT_MSG_IS_READ_ONLY || msgId >= CTL_EDIT_MSG_EX) return false;
        Send(CHILD_EDIT, msgId, msg, out);
        return true;
    }

    static constexpr UiHandler HANDLERS[] = {UiOn<UI_CTL_EDIT_LABEL_MSG_MEASURE, &CEditLabel::MeasureLabel>(),
                                             UiOn<UI_CTL_EDIT_LABEL_MSG_SET_COLOR, &CEditLabel::SetColor>()};
};

}  // namespace

u32 UiCtlEditProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlEditProc;
            return 0;
        case FRAME_MSG_CREATE:
            // The message still goes on to the base class after this, which has its own part in
            // creating the field.
            FrameSubclass(hdr->frameId, UiCtlEditBoxProc);
            break;
    }
    return FrameDefProc(hdr, msg, out);
}

u32 UiCtlEditAutoCompleteProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlEditAutoCompleteProc;
            return 0;
        case FRAME_MSG_CREATE:
            FrameSubclass(hdr->frameId, UiCtlEditBoxProc);
            break;
        case CTL_EDIT_AUTO_MSG_GET_STYLE:
            *static_cast<CtlEditAutoCompleteMetrics*>(out) = {
                UiCtlSelectableTextProc, UiCtlCalloutViewProc, 1, -1, 0, 0, 100};
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}

u32 UiCtlEditBoxProc(const FrameHdr* hdr, const void* msg, void* out) {
    const FrameId frameId = hdr->frameId;
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_REGISTER:
            ASSERT(!s_indicators);
            s_indicators = UiCutImages(FILE_INDICATORS, {128, 128}, {17, 17}, 24);
            return 0;
        case FRAME_MSG_CLASS_UNREGISTER:
            // The emptied handle lets the assertion above pass when the class is registered again.
            HandleCloseSafe(std::exchange(s_indicators, {}));
            return 0;
        case FRAME_MSG_DRAW_PART:
            if (DrawEditPart(frameId, *static_cast<const FrameMsgDrawPart*>(msg))) return 0;
            break;
        case FRAME_MSG_ENABLE:
            // The text colour depends on the enabled state, so the field must be drawn again.
            FrameInvalidate(frameId);
            break;
        case FRAME_MSG_GET_INSETS:
            *static_cast<Rect4f*>(out) = {6, 3, 6, 3};
            return 0;
        case CTL_EDIT_MSG_ADD_TEXT:
            UiAddSkinText(frameId, *static_cast<const FrameMsgText*>(msg), 0, 0,
                          FrameIsEnabled(frameId) ? UI_COLOR_TEXT : UI_COLOR_DISABLED);
            return 0;
        case CTL_EDIT_MSG_GET_CAPS_HINT:
            *static_cast<CtlEditCapsHint*>(out) = {TextEncodeId(TEXT_CAPS_LOCK), UiCtlTipProc};
            return 0;
        case CTL_EDIT_MSG_GET_CHILD_PROCS:
            ASSERT(out);
            *static_cast<CtlEditChildProcs*>(out) = {UiCtlImeCandProc, UiCtlImeReadingProc, UiCtlScrollProc};
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}

u32 UiCtlEditLabelProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CEditLabel>(hdr, msg, out);
}

// The label's size alone, without the gap and the field. frameId must be a UiCtlEditLabelProc
// frame, since the message id is the first after CtlEdit's own.
Size2f UiCtlEditLabelMeasure(FrameId frameId) {
    Size2f size;
    FrameSendMsg(frameId, UI_CTL_EDIT_LABEL_MSG_MEASURE, {}, &size);
    return size;
}
