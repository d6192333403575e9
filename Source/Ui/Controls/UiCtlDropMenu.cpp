#include "Ui/Controls/UiCtlDropMenu.h"

#include <algorithm>

#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlImageList.h"
#include "Frame/Controls/CtlText.h"
#include "Graphics/GrFont.h"
#include "Ui/Controls/UiCtlDivider.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Controls/UiCtlTip.h"
#include "Ui/Core/UiArt.h"
#include "Ui/Core/UiCtl.h"

namespace {

// ---- The menu ----

enum EMenuChild : i32 { CTL_BUTTON, CTL_LIST_ENTRIES };
enum EListChild : u32 { LIST_ENTRY, LIST_SEPARATOR };

class CDropMenu : public CUiCtl {
    void OnFrameCreate(FrameParam createParam) override {
        const auto* create = createParam.As<const UiCtlDropMenuCreate>();
        ASSERT(create);
        m_buttonId = FrameCreate(m_frameId, FRAME_STYLE_FILL, CTL_BUTTON, create->btnProc, create->btnCreateParam);
    }
    void OnFrameEnable(bool isEnabled) override {
        if (!isEnabled) Close();
        FrameEnable(m_buttonId, isEnabled);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = FrameMeasure(m_buttonId, measure.maxSize);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CTL_BUTTON) {
            if (notify.notifyId == UI_MENU_BTN_NOTIFY_DOWN) OnPress();
            if (notify.notifyId == UI_MENU_BTN_NOTIFY_UP) Close();
        } else if (notify.notifyId == FRAME_NOTIFY_DESTROY) {
            if (FrameIsDestroying(m_frameId)) return;
            m_hasJustClosed = true;
            Subscribe({FRAME_MSG_RENDER_BEGIN});  // until the next one
            FrameSendMsg(m_buttonId, UI_MENU_BTN_MSG_SET_DOWN, false);
        } else if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_ITEM) {
            const auto& item = *notify.param.As<const FrameMsgNotify>();
            if (item.notifyId != FRAME_NOTIFY_EX) return;
            const u32 value = FrameGetUserData(item.frameId).Value();
            Close();
            FrameNotify(m_frameId, UI_DROP_MENU_NOTIFY_CHOOSE, value);
        }
    }
    void OnFrameRenderBegin(const FrameMsgRenderBegin&) override {
        m_hasJustClosed = false;
        Unsubscribe({FRAME_MSG_RENDER_BEGIN});
    }

    void OnPress() const {
        if (m_hasJustClosed) return Send(CTL_BUTTON, UI_MENU_BTN_MSG_SET_DOWN, false);
        ASSERT(!Child(CTL_LIST_ENTRIES));
        const FrameId listId =
            FrameCreate(m_frameId, FRAME_STYLE_POPUP | FRAME_STYLE_EPHEMERAL | CTL_FRAME_LIST_STYLE_FIT_WIDTH,
                        CTL_LIST_ENTRIES, CtlFrameListProc);
        FrameSubclass(listId, UiCtlTipProc);
        FrameSetRectAnchored(listId, {}, {}, FRAME_ANCHOR_LEFT | FRAME_ANCHOR_TOP);
        FrameSetGamepadFlags(listId, FRAME_GAMEPAD_NAVIGABLE, 0);
        FrameNotify(m_frameId, UI_DROP_MENU_NOTIFY_FILL);
    }
    void Open() const {
        if (Child(CTL_LIST_ENTRIES) || !FrameIsEffectivelyEnabled(m_frameId)) return;
        FrameSendMsg(m_buttonId, UI_MENU_BTN_MSG_SET_DOWN, true);
        OnPress();
    }
    void Close() const { UiDestroyChild(m_frameId, CTL_LIST_ENTRIES); }

    void AddEntry(const UiCtlDropMenuEntry& entry) const { Add(entry, 0); }
    void AddDisabledEntry(const UiCtlDropMenuEntry& entry) const { Add(entry, FRAME_STYLE_DISABLED); }
    void Add(const UiCtlDropMenuEntry& entry, u32 styles) const {
        const FrameId listId = Child(CTL_LIST_ENTRIES);
        if (!listId) return;
        const FrameId id =
            CtlFrameListAddItem(listId, styles, LIST_ENTRY, entry.proc ? entry.proc : UiCtlDropMenuEntryProc, &entry);
        FrameSetUserData(id, entry.value);
    }
    void AddSeparator(FrameMsgProc proc) const {
        if (const FrameId listId = Child(CTL_LIST_ENTRIES))
            CtlFrameListAddItem(listId, 0, LIST_SEPARATOR, proc ? proc : UiCtlDividerProc);
    }
    void Refill() const {
        const FrameId listId = Child(CTL_LIST_ENTRIES);
        if (!listId) return;
        CtlFrameListClear(listId);
        FrameNotify(m_frameId, UI_DROP_MENU_NOTIFY_FILL);
    }
    FrameId GetButton() const { return m_buttonId; }
    void SetButtonState(u32 state) const { FrameSendMsg(m_buttonId, UI_MENU_BTN_MSG_SET_STATE, state); }

    FrameId m_buttonId = 0;
    bool m_hasJustClosed = false;  // perhaps by a press of the button, which must not open it again

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_DROP_MENU_MSG_ADD, &CDropMenu::AddEntry>(),
                                             UiOn<UI_DROP_MENU_MSG_ADD_DISABLED, &CDropMenu::AddDisabledEntry>(),
                                             UiOn<UI_DROP_MENU_MSG_ADD_SEPARATOR, &CDropMenu::AddSeparator>(),
                                             UiOn<UI_DROP_MENU_MSG_GET_BUTTON, &CDropMenu::GetButton>(),
                                             UiOn<UI_DROP_MENU_MSG_REFILL, &CDropMenu::Refill>(),
                                             UiOn<UI_DROP_MENU_MSG_OPEN, &CDropMenu::Open>(),
                                             UiOn<UI_DROP_MENU_MSG_SET_BUTTON_STATE, &CDropMenu::SetButtonState>()};
};

// ---- Entries ----

class CDropMenuEntry : public CUiCtl {
    enum EChild : i32 { CHILD_ICON, CHILD_TEXT };

    void OnFrameCreate(FrameParam createParam) override {
        const auto* entry = createParam.As<const UiCtlDropMenuEntry>();
        ASSERT(entry);
        if (entry->iconProc)
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | UI_MENU_BTN_STYLE_PICTURE, CHILD_ICON, entry->iconProc,
                        entry->iconCreateParam);
        constexpr u32 STYLES = UI_STYLE_IN_LAYOUT | CTLTEXT_STYLE_VCENTER | CTLTEXT_STYLE_SINGLE_LINE;
        CtlTextSetFlags(FrameCreate(m_frameId, STYLES, CHILD_TEXT, CtlTextProc, entry->codedText), GR_TEXT_HALO);
        FrameSetGamepadFlags(m_frameId, FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP, 0);
        Color();
    }
    void OnFrameGetInsets(Rect4f& insets) override { insets = {0, 2, 0, 2}; }
    void Arrange(CUiRoom& room) override {
        constexpr f32 BORDER = 2, ICON_GAP = 4;
        room.FitWidth();
        room.Inset(BORDER, UI_EDGES_H);
        if (room.Left(CHILD_ICON).Width() > 0) room.Inset(ICON_GAP, FRAME_MARGIN_LEFT);
        room.Rest(CHILD_TEXT);
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
            UiArtDrawHighlight(m_frameId, draw.frameRect, FRAME_BACKGROUND_LAYER, false, FrameIsHovered(m_frameId));
    }
    void OnFrameEnable(bool) override { Color(); }
    void OnFrameMouseHover(bool) override { Color(); }
    void OnFrameMouseUp(const FrameMsgMouse& mouse) override {
        if (!mouse.button && mouse.inside) FrameNotify(m_frameId, FRAME_NOTIFY_EX);
    }

    void Color() const {
        const bool isEnabled = FrameIsEnabled(m_frameId), isHovered = FrameIsHovered(m_frameId);
        const GrColor color = !isEnabled ? UI_COLOR_DISABLED : isHovered ? UI_COLOR_SELECTED : UI_COLOR_TEXT;
        CtlTextSetColor(Child(CHILD_TEXT), &color);
        Send(CHILD_ICON, UI_MENU_BTN_MSG_HIGHLIGHT, isEnabled && isHovered);
        Redraw();
    }
};

// ---- The button ----

class CMenuBtn : public CUiCtl {
    void OnFrameCreate(FrameParam createParam) override {
        m_state = createParam.Value();
        if (IsPicture())
            FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        else
            FrameSetGamepadFlags(m_frameId, FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP, 0);
    }
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (mouse.button || !mouse.inside) return;
        SetDown(!m_isDown);
        FrameNotify(m_frameId, m_isDown ? UI_MENU_BTN_NOTIFY_DOWN : UI_MENU_BTN_NOTIFY_UP, &mouse);
    }
    void OnFrameMouseHover(bool isHovered) override { Highlight(isHovered); }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        const auto drawPart = [&](u32 layer, u32 part, u32 state) {
            if (UiIsLayer(draw, layer)) FrameDrawPart(m_frameId, part, state, draw.clientRect, layer);
        };
        if (!IsPicture()) drawPart(0, m_isDown ? UI_MENU_BTN_PART_BODY_DOWN : UI_MENU_BTN_PART_BODY, 0);
        drawPart(1, m_isDown ? UI_MENU_BTN_PART_PICTURE_DOWN : UI_MENU_BTN_PART_PICTURE, m_state);
        if (!m_isDown && (m_isHighlighted || FrameIsHovered(m_frameId))) drawPart(2, UI_MENU_BTN_PART_HIGHLIGHT, 0);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        constexpr f32 LARGEST = 24;
        const f32 side = std::min({measure.maxSize.width, measure.maxSize.height, LARGEST});
        *measure.size = {side, side};
    }

    void Highlight(bool isOn) { Change(&m_isHighlighted, isOn); }
    void SetDown(bool isDown) { Change(&m_isDown, isDown); }
    void SetState(u32 state) { Change(&m_state, state); }
    bool IsPicture() const { return FrameTestStyles(m_frameId, UI_MENU_BTN_STYLE_PICTURE); }
    template <class T>
    void Change(T* value, T next) {
        if (*value == next) return;
        *value = next;
        Redraw();
    }

    bool m_isHighlighted = false;
    bool m_isDown = false;
    u32 m_state = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MENU_BTN_MSG_HIGHLIGHT, &CMenuBtn::Highlight>(),
                                             UiOn<UI_MENU_BTN_MSG_SET_STATE, &CMenuBtn::SetState>(),
                                             UiOn<UI_MENU_BTN_MSG_SET_DOWN, &CMenuBtn::SetDown>()};
};

// ---- Images that fit ----

class CImageFit : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = CtlImageListProc;
    static constexpr FrameParam BASE_PARAM{};

    bool OnMessage(u32 msgId, FrameParam msg, void*) override {
        if (msgId != FRAME_MSG_DRAW || m_fit == UI_IMAGE_FIT_NONE) return false;
        const auto& draw = UiMsgAs<FrameMsgDraw>(msg);
        if (UiIsLayer(draw, FRAME_IMAGE_LAYER)) Draw(draw.size);
        return true;
    }

private:
    void OnFrameCreate(FrameParam fit) override { m_fit = fit.Value() & 0xFF; }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        if (m_fit != UI_IMAGE_FIT_NONE) *measure.size = measure.maxSize;
    }

    void Draw(Size2f size) const {
        const CtlImageListImage image = CtlImageListGetImage(m_frameId);
        if (!image.imageList) return;
        const Size2f dims = FrameImageListGetImageDims(image.imageList);
        const f32 x = size.width / dims.width, y = size.height / dims.height;
        Size2f drawn = size;
        if (m_fit != UI_IMAGE_FIT_STRETCH) {
            const f32 scale = m_fit == UI_IMAGE_FIT_COVER ? std::max({x, y, 1.0f}) : std::min({x, y, 1.0f});
            drawn = {dims.width * scale, dims.height * scale};
        }
        const f32 left = (size.width - drawn.width) / 2, bottom = (size.height - drawn.height) / 2;
        FrameAddImage(m_frameId, {left, bottom, left + drawn.width, bottom + drawn.height}, image.imageList,
                      image.imageIndex, FRAME_IMAGE_LAYER);
        HandleClose(image.imageList);
    }

    u32 m_fit = UI_IMAGE_FIT_NONE;
};

}  // namespace

u32 UiCtlDropMenuProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CDropMenu>(hdr, msg, out);
}

void UiCtlDropMenuAdd(FrameId frameId, const UiCtlDropMenuEntry& entry, bool isEnabled) {
    FrameSendMsg(frameId, isEnabled ? UI_DROP_MENU_MSG_ADD : UI_DROP_MENU_MSG_ADD_DISABLED, &entry);
}

u32 UiCtlDropMenuEntryProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CDropMenuEntry>(hdr, msg, out);
}

u32 UiCtlMenuBtnProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CMenuBtn>(hdr, msg, out);
}

u32 UiCtlImageFitProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CImageFit>(hdr, msg, out);
}
