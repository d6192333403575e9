#include "Base/Str.h"
#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlDef.h"
#include "Frame/Controls/CtlDropList.h"
#include "Frame/Controls/CtlEdit.h"
#include "Frame/Controls/CtlSlider.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/CtlInstance.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Gallery/Gallery.h"

// Stock controls at work together. How a window of the game is written stands in Ui/Core/UiCtl.h.

namespace {

enum EChild : i32 { NAME_LABEL, NAME, CRAFT_LABEL, CRAFT, AGE_LABEL, AGE, START, RESET, QUESTION };

class CScreen : public CtlInstance<CScreen> {
    static FrameId Label(FrameId parentId, i32 code, const char16_t* text) {
        return FrameCreate(parentId, CTLTEXT_STYLE_SINGLE_LINE, code, CtlTextProc, text);
    }

    void OnFrameCreate(FrameParam) override {
        const CtlSliderRange years{16, 80};
        Label(m_frameId, NAME_LABEL, u"Name");
        FrameCreate(m_frameId, CTL_EDIT_STYLE_ALPHA | CTL_EDIT_STYLE_MULTIWORD, NAME, CtlEditProc);
        Label(m_frameId, CRAFT_LABEL, u"Craft");
        FrameCreate(m_frameId, FRAME_STYLE_TABSTOP, CRAFT, CtlDropListProc, u"Ferrier\0Smith\0Scribe\0");
        Label(m_frameId, AGE_LABEL, u"Age");
        FrameCreate(m_frameId, FRAME_STYLE_TABSTOP, AGE, CtlSliderProc, &years);
        FrameCreate(m_frameId, FRAME_STYLE_TABSTOP | CTL_BTN_STYLE_ASPECT_4_5, START, CtlBtnProc, u"_Start");
        FrameCreate(m_frameId, FRAME_STYLE_TABSTOP | CTL_BTN_STYLE_ASPECT_4_5, RESET, CtlBtnProc, u"_Reset");
        CtlEditSetMaxChars(Child(NAME), 20);
        Reset();
    }

    void OnBuildLayout(Ui::CLayout& layout) override {
        layout.BeginColumn(Ui::HPLACE_LEFT, Ui::VPLACE_TOP, true)->SetBorder({20, 20, 20, 20});
        for (const i32 code : {NAME_LABEL, CRAFT_LABEL, AGE_LABEL}) {
            layout.BeginRow(Ui::HPLACE_LEFT, Ui::VPLACE_TOP, true)->SetBorder({0, 4, 0, 4});
            layout.AddFrame(code, Ui::HPLACE_LEFT, Ui::VPLACE_CENTER, true)->SetDims({80, 0}, Ui::DIMS_FIXED);
            layout.AddFrame(code + 1, Ui::HPLACE_LEFT, Ui::VPLACE_CENTER, true)->SetDims({200, 0}, Ui::DIMS_FIXED);
            layout.End();
        }
        layout.BeginRow(Ui::HPLACE_RIGHT, Ui::VPLACE_TOP, true)->SetBorder({0, 0, 0, 10});
        layout.AddFrame(START, Ui::HPLACE_LEFT, Ui::VPLACE_TOP, true);
        layout.AddFrame(RESET, Ui::HPLACE_LEFT, Ui::VPLACE_TOP, true);
        layout.End();
        layout.End();
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == NAME && notify.notifyId == CTL_EDIT_NOTIFY_CHANGED)
            FrameEnable(Child(START), CtlEditGetTextLength(notify.frameId));
        else if (notify.childCode == AGE && notify.notifyId == CTL_SLIDER_NOTIFY_CHANGE)
            ShowAge();
        else if (notify.childCode == START && notify.notifyId == CTL_BTN_NOTIFY_CLICK)
            Ask();
        else if (notify.childCode == RESET && notify.notifyId == CTL_BTN_NOTIFY_CLICK)
            Reset();
        else if (notify.childCode == QUESTION && notify.notifyId == DLG_MSG_NOTIFY_BTN_5)
            Reset();
    }

    FrameId Child(i32 code) const { return FrameGetChild(m_frameId, code); }

    void Reset() {
        CtlEditSetText(Child(NAME), u"");
        CtlDropListSelect(Child(CRAFT), 0);
        CtlSliderSetValue(Child(AGE), 20);
        ShowAge();
        FrameEnable(Child(START), false);
    }

    void ShowAge() {
        char16_t text[20];
        StrPrintf(text, u"Age %i", CtlSliderGetValue(Child(AGE)));
        CtlTextSetText(Child(AGE_LABEL), text);
    }

    void Ask() {
        char16_t name[20], question[80];
        CtlEditGetText(Child(NAME), arrsize(name), name);
        StrPrintf(question, u"Begin the journey as <b>%s</b>?", name);
        const FrameId id =
            FrameCreate(m_frameId, DLG_MSG_STYLE_BTN_5 | DLG_MSG_STYLE_BTN_2, QUESTION, DlgMsgProc, question);
        FrameSubclass(id, GalleryPanelProc);
        DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_5, u"Begin");
        DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_2, u"Wait");
    }
};

}  // namespace

u32 GalleryScreenProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId != FRAME_MSG_CLASS_CREATE) return CScreen::FrameProc(hdr, msg, out);
    *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlDefDlgProc;  // brings the tab order
    return 0;
}
