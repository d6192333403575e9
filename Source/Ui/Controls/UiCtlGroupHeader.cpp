#include "Ui/Controls/UiCtlGroupHeader.h"

#include "Frame/Controls/CtlTextBtn.h"
#include "Graphics/GrFont.h"
#include "Text/ConstFont.h"
#include "Ui/Controls/UiCtlBtnExpand.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"

namespace {

enum EChild : i32 { CHILD_OPEN, CHILD_NAME };

constexpr GrColor COLOR_HOVERED = 0xFFFFF5DF;

class CGroupHeader : public CUiCtl {
public:
    FrameId GetOpen() const { return FrameGetChild(m_frameId, CHILD_OPEN); }
    FrameId GetName() const { return FrameGetChild(m_frameId, CHILD_NAME); }

    void OnFrameCreate(FrameParam createParam) override {
        const auto* create = createParam.As<const UiCtlGroupHeaderCreate>();
        FrameCreate(m_frameId, 0, CHILD_OPEN, UiCtlBtnExpandProc, {}, u"CheckOpen");
        const FrameId nameId =
            FrameCreate(m_frameId, 0, CHILD_NAME, CtlTextBtnProc, create ? create->codedName : nullptr, u"TxtName");
        CtlTextBtnSetColor(nameId, &UI_COLOR_SELECTED);
        CtlTextBtnSetHoverColor(nameId, &COLOR_HOVERED);
        CtlTextBtnSetTextFlags(nameId, GR_TEXT_SHADOW_DOWN_RIGHT);
        FrameSetTextStyle(nameId, TEXT_STYLE_HEADER_2);
        if (FrameTestStyles(m_frameId, UI_GROUP_HEADER_STYLE_NO_MOUSE)) FrameSetMouseFlags(nameId, 0, FRAME_ALL_FLAGS);
        FrameSetForm(m_frameId, u"UiCtlGroupHeader");
        if (FrameTestStyles(m_frameId, UI_GROUP_HEADER_STYLE_STATIC)) {
            FrameShow(GetOpen(), false);
            FrameEnable(nameId, false);
        } else {
            FrameSetGamepadFlags(m_frameId, FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP, 0);
        }
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_OPEN) {
            if (notify.notifyId == CTL_BTN_NOTIFY_CHECKED || notify.notifyId == CTL_BTN_NOTIFY_UNCHECKED)
                FrameNotify(m_frameId, UI_GROUP_HEADER_NOTIFY_OPEN, notify.notifyId == CTL_BTN_NOTIFY_CHECKED);
        } else if (notify.notifyId == FRAME_NOTIFY_MOUSE_DOWN) {
            if (!notify.param.As<const FrameMsgMouse>()->button) CtlBtnClick(GetOpen());
        } else if (notify.notifyId == CTL_TEXTBTN_NOTIFY_TEXT) {
            FrameNotify(m_frameId, UI_GROUP_HEADER_NOTIFY_NAME, notify.param);
        }
    }
};

}  // namespace

u32 UiCtlGroupHeaderProc(const FrameHdr* hdr, const void* msg, void* out) {
    const auto header = [&] { return UiCtlPtr<CGroupHeader>(hdr); };
    switch (hdr->msgId) {
        case UI_GROUP_HEADER_MSG_IS_OPEN: {
            u32* const isOpen = static_cast<u32*>(out);
            ASSERT(isOpen);
            *isOpen = CtlBtnIsChecked(header()->GetOpen());
            return 0;
        }
        case UI_GROUP_HEADER_MSG_GET_NAME: {
            auto* const decodedName = static_cast<TArray<char16_t>*>(out);
            ASSERT(decodedName);
            const u32 chars = CtlTextBtnGetTextLength(header()->GetName()) + 1;
            decodedName->SetCount(chars);
            CtlTextBtnGetText(header()->GetName(), decodedName->begin(), chars);
            return 0;
        }
        case UI_GROUP_HEADER_MSG_OPEN:
            CtlBtnSetChecked(header()->GetOpen(), FrameParam(msg).Value());
            return 0;
        case UI_GROUP_HEADER_MSG_SET_NAME: {
            const char16_t* const codedName = static_cast<const char16_t*>(msg);
            ASSERT(codedName);
            CtlTextBtnSetText(header()->GetName(), codedName);
            return 0;
        }
    }
    return UiCtlProc<CGroupHeader>(hdr, msg, out);
}
