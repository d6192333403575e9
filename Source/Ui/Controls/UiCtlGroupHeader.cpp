/*
 * Joins an expand button and a name into one header line. The button's checked state is the sole
 * record of whether the group is open: the messages read and set it there. A press on the name is
 * turned into a click of the button, and the button's notification into
 * UI_GROUP_HEADER_NOTIFY_OPEN, so the parent hears of both through one path.
 */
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
    FrameId GetOpen() const { return Child(CHILD_OPEN); }
    u32 IsOpen() const { return CtlBtnIsChecked(GetOpen()); }
    void Open(bool isOpen) const { CtlBtnSetChecked(GetOpen(), isOpen); }
    TArray<char16_t> GetName() const {
        TArray<char16_t> name;
        // One more than the length, for the closing zero: a name of 5 characters gives 6.
        name.SetCount(CtlTextBtnGetTextLength(Child(CHILD_NAME)) + 1);
        CtlTextBtnGetText(Child(CHILD_NAME), name.begin(), name.Count());
        return name;
    }
    void SetName(const char16_t* codedName) const {
        ASSERT(codedName);
        CtlTextBtnSetText(Child(CHILD_NAME), codedName);
    }

    void OnFrameCreate(FrameParam createParam) override {
        const auto* create = createParam.As<const UiCtlGroupHeaderCreate>();
        FrameCreate(m_frameId, 0, CHILD_OPEN, UiCtlBtnExpandProc, {}, u"CheckOpen");
        // Without a create parameter the name stays empty until UI_GROUP_HEADER_MSG_SET_NAME.
        const FrameId nameId =
            FrameCreate(m_frameId, 0, CHILD_NAME, CtlTextBtnProc, create ? create->codedName : nullptr, u"TxtName");
        CtlTextBtnSetColor(nameId, &UI_COLOR_SELECTED);
        CtlTextBtnSetHoverColor(nameId, &COLOR_HOVERED);
        CtlTextBtnSetTextFlags(nameId, GR_TEXT_SHADOW_DOWN_RIGHT);
        FrameSetTextStyle(nameId, TEXT_STYLE_HEADER_2);
        if (FrameTestStyles(m_frameId, UI_GROUP_HEADER_STYLE_NO_MOUSE)) FrameSetMouseFlags(nameId, 0, FRAME_ALL_FLAGS);
        FrameSetForm(m_frameId, u"UiCtlGroupHeader");
        if (FrameTestStyles(m_frameId, UI_GROUP_HEADER_STYLE_STATIC)) {
            // The button is hidden, not left out, because IsOpen and Open still use it.
            FrameShow(GetOpen(), false);
            FrameEnable(nameId, false);
        } else {
            FrameSetGamepadFlags(m_frameId, FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP, 0);
        }
    }

    // With two children, whatever isn't from CHILD_OPEN is taken as the name's, so a third child
    // would need a test of its own here.
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_OPEN) {
            if (notify.notifyId == CTL_BTN_NOTIFY_CHECKED || notify.notifyId == CTL_BTN_NOTIFY_UNCHECKED)
                FrameNotify(m_frameId, UI_GROUP_HEADER_NOTIFY_OPEN, notify.notifyId == CTL_BTN_NOTIFY_CHECKED);
        } else if (notify.notifyId == FRAME_NOTIFY_MOUSE_DOWN) {
            // Mouse button 0 alone opens or closes. The click goes through the expand button so
            // that its checked state changes along with the notification.
            if (!notify.param.As<const FrameMsgMouse>()->button) CtlBtnClick(GetOpen());
        } else if (notify.notifyId == CTL_TEXTBTN_NOTIFY_TEXT) {
            FrameNotify(m_frameId, UI_GROUP_HEADER_NOTIFY_NAME, notify.param);
        }
    }
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_GROUP_HEADER_MSG_IS_OPEN, &CGroupHeader::IsOpen>(),
                                             UiOn<UI_GROUP_HEADER_MSG_GET_NAME, &CGroupHeader::GetName>(),
                                             UiOn<UI_GROUP_HEADER_MSG_OPEN, &CGroupHeader::Open>(),
                                             UiOn<UI_GROUP_HEADER_MSG_SET_NAME, &CGroupHeader::SetName>()};
};

}  // namespace

u32 UiCtlGroupHeaderProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGroupHeader>(hdr, msg, out);
}
