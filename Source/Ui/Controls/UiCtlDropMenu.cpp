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

class CDropMenu {
public:
    explicit CDropMenu(FrameId frameId) : m_frameId(frameId) {}

    FrameId GetButton() const { return FrameGetChild(m_frameId, CTL_BUTTON); }
    FrameId GetList() const { return FrameGetChild(m_frameId, CTL_LIST_ENTRIES); }

    void AddEntry(const UiCtlDropMenuEntry& entry, bool isEnabled) const {
        const FrameId listId = GetList();
        if (!listId) return;
        const FrameId id = CtlFrameListAddItem(listId, isEnabled ? 0 : FRAME_STYLE_DISABLED, LIST_ENTRY,
                                               entry.proc ? entry.proc : UiCtlDropMenuEntryProc, &entry);
        FrameSetUserData(id, entry.value);
    }
    void AddSeparator(FrameMsgProc proc) const {
        if (const FrameId listId = GetList())
            CtlFrameListAddItem(listId, 0, LIST_SEPARATOR, proc ? proc : UiCtlDividerProc);
    }
    void Refill() const {
        if (!GetList()) return;
        CtlFrameListClear(GetList());
        FrameNotify(m_frameId, UI_DROP_MENU_NOTIFY_FILL);
    }
    void Close() const {
        if (const FrameId listId = GetList()) FrameDestroy(listId);
    }

    void OnNotify(const FrameMsgNotify& notify) const {
        if (notify.childCode == CTL_BUTTON) {
            if (notify.notifyId == UI_MENU_BTN_NOTIFY_DOWN) OnPress(*notify.param.As<const FrameMsgMouse>());
            if (notify.notifyId == UI_MENU_BTN_NOTIFY_UP) Close();
        } else if (notify.notifyId == FRAME_NOTIFY_DESTROY) {
            // The press that closed the list may be the button's, too, which must not open it again.
            if (FrameIsDestroying(m_frameId)) return;
            FrameSetUserData(GetButton(), true);
            FrameSubscribeMsg(m_frameId, FRAME_MSG_RENDER_BEGIN);
            FrameSendMsg(GetButton(), UI_MENU_BTN_MSG_SET_DOWN, false);
        } else if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_ITEM) {
            const auto& item = *notify.param.As<const FrameMsgNotify>();
            if (item.notifyId != FRAME_NOTIFY_EX) return;
            const u32 value = FrameGetUserData(item.frameId).Value();
            Close();
            FrameNotify(m_frameId, UI_DROP_MENU_NOTIFY_CHOOSE, value);
        }
    }

private:
    void OnPress(const FrameMsgMouse& mouse) const {
        if (FrameGetUserData(GetButton()).Value()) {
            FrameSendMsg(GetButton(), UI_MENU_BTN_MSG_SET_DOWN, false);
            return;
        }
        ASSERT(!FrameGetChild(m_frameId, CTL_LIST_ENTRIES));
        constexpr u32 GAMEPAD_POINTER = 2;
        const bool isGamepad = mouse.flags & GAMEPAD_POINTER;
        const FrameId listId =
            FrameCreate(m_frameId, FRAME_STYLE_POPUP | FRAME_STYLE_EPHEMERAL | CTL_FRAME_LIST_STYLE_FIT_WIDTH,
                        CTL_LIST_ENTRIES, CtlFrameListProc);
        FrameSubclass(listId, UiCtlTipProc);
        FrameSetRectAnchored(listId, {}, {}, FRAME_ANCHOR_LEFT | FRAME_ANCHOR_TOP);
        FrameNotify(m_frameId, UI_DROP_MENU_NOTIFY_FILL);
        if (!isGamepad || !FrameIsValid(listId)) return;
        FrameSetGamepadFlags(listId, FRAME_GAMEPAD_NAVIGABLE, 0);
        FrameGamepadEnable(listId);
    }

    const FrameId m_frameId;
};

// ---- Entries ----

enum EEntryChild : i32 { CHILD_ICON, CHILD_TEXT };

constexpr u32 PLACE_ICON = FRAME_MARGIN_LEFT | FRAME_MARGIN_CENTER | FRAME_MARGIN_STACK_H;
constexpr f32 ENTRY_BORDER = 2, ICON_GAP = 4;

void CreateEntry(FrameId frameId, const UiCtlDropMenuEntry& entry) {
    constexpr u32 STYLES = FRAME_STYLE_PARENT_LAYOUT | FRAME_STYLE_PARENT_SIZE;
    if (entry.iconProc)
        FrameCreate(frameId, STYLES | UI_MENU_BTN_STYLE_PICTURE, CHILD_ICON, entry.iconProc, entry.iconCreateParam);
    const FrameId textId = FrameCreate(frameId, STYLES | CTLTEXT_STYLE_VCENTER | CTLTEXT_STYLE_SINGLE_LINE, CHILD_TEXT,
                                       CtlTextProc, entry.codedText);
    CtlTextSetFlags(textId, GR_TEXT_HALO);
    FrameSetGamepadFlags(frameId, FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP, 0);
}

void ColorEntry(FrameId frameId) {
    const bool isEnabled = FrameIsEnabled(frameId), isHovered = FrameIsHovered(frameId);
    const GrColor color = !isEnabled ? UI_COLOR_DISABLED : isHovered ? UI_COLOR_SELECTED : UI_COLOR_TEXT;
    if (const FrameId textId = FrameGetChild(frameId, CHILD_TEXT)) CtlTextSetColor(textId, &color);
    if (const FrameId iconId = FrameGetChild(frameId, CHILD_ICON))
        FrameSendMsg(iconId, UI_MENU_BTN_MSG_HIGHLIGHT, isEnabled && isHovered);
    FrameInvalidate(frameId);
}

void LayOutEntry(FrameId frameId, Size2f size) {
    Rect4f margins{0, 0, size.width, size.height};
    FrameMarginsInset(ENTRY_BORDER, FRAME_MARGIN_LEFT | FRAME_MARGIN_RIGHT, &margins);
    if (const FrameId iconId = FrameGetChild(frameId, CHILD_ICON)) {
        FrameMarginsLayout(iconId, PLACE_ICON, &margins);
        FrameMarginsInset(ICON_GAP, FRAME_MARGIN_LEFT, &margins);
    }
    FrameMarginsLayout(FrameGetChild(frameId, CHILD_TEXT), FRAME_MARGIN_FILL_H | FRAME_MARGIN_FILL_V, &margins);
}

Size2f MeasureEntry(FrameId frameId, Size2f limit) {
    Rect4f margins{0, 0, limit.width, limit.height};
    Size2f used;
    FrameMarginsReserve(ENTRY_BORDER, FRAME_MARGIN_LEFT | FRAME_MARGIN_RIGHT, &margins, &used);
    if (const FrameId iconId = FrameGetChild(frameId, CHILD_ICON)) {
        FrameMarginsMeasure(iconId, PLACE_ICON, &margins, &used);
        FrameMarginsReserve(ICON_GAP, FRAME_MARGIN_LEFT, &margins, &used);
    }
    FrameMarginsMeasure(FrameGetChild(frameId, CHILD_TEXT), PLACE_ICON, &margins, &used);
    return used;
}

// ---- The button ----

class CMenuBtn : public CUiCtl {
public:
    void Highlight(bool isOn) { Change(&m_isHighlighted, isOn); }
    void SetDown(bool isDown) { Change(&m_isDown, isDown); }
    void SetState(u32 state) { Change(&m_state, state); }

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

private:
    bool IsPicture() const { return FrameTestStyles(m_frameId, UI_MENU_BTN_STYLE_PICTURE); }
    template <class T>
    void Change(T* value, T next) {
        if (*value == next) return;
        *value = next;
        FrameInvalidate(m_frameId);
    }

    bool m_isHighlighted = false;
    bool m_isDown = false;
    u32 m_state = 0;
};

// ---- Images that fit ----

void DrawFitting(FrameId frameId, Size2f size, u32 fit) {
    const CtlImageListImage image = CtlImageListGetImage(frameId);
    if (!image.imageList) return;
    const Size2f dims = FrameImageListGetImageDims(image.imageList);
    const f32 x = size.width / dims.width, y = size.height / dims.height;
    Size2f drawn = size;
    if (fit != UI_IMAGE_FIT_STRETCH) {
        const f32 scale = fit == UI_IMAGE_FIT_COVER ? std::max({x, y, 1.0f}) : std::min({x, y, 1.0f});
        drawn = {dims.width * scale, dims.height * scale};
    }
    const f32 left = (size.width - drawn.width) / 2, bottom = (size.height - drawn.height) / 2;
    FrameAddImage(frameId, {left, bottom, left + drawn.width, bottom + drawn.height}, image.imageList, image.imageIndex,
                  FRAME_IMAGE_LAYER);
    HandleClose(image.imageList);
}

}  // namespace

u32 UiCtlDropMenuProc(const FrameHdr* hdr, const void* msg, void* out) {
    const CDropMenu menu(hdr->frameId);
    switch (hdr->msgId) {
        case FRAME_MSG_CREATE: {
            const auto* create = static_cast<const FrameMsgCreate*>(msg)->createParam.As<const UiCtlDropMenuCreate>();
            ASSERT(create);
            FrameCreate(hdr->frameId, FRAME_STYLE_FILL, CTL_BUTTON, create->btnProc, create->btnCreateParam);
            break;
        }
        case FRAME_MSG_ENABLE:
            if (!FrameParam(msg).Value()) menu.Close();
            FrameEnable(menu.GetButton(), FrameParam(msg).Value());
            break;
        case FRAME_MSG_NOTIFY:
            menu.OnNotify(*static_cast<const FrameMsgNotify*>(msg));
            break;
        case FRAME_MSG_RENDER_BEGIN:
            FrameSetUserData(menu.GetButton(), false);
            FrameUnsubscribeMsg(hdr->frameId, FRAME_MSG_RENDER_BEGIN);
            break;
        case FRAME_MSG_MEASURE: {
            const auto& measure = *static_cast<const FrameMsgMeasure*>(msg);
            *measure.size = FrameMeasure(menu.GetButton(), measure.maxSize);
            break;
        }
        case UI_DROP_MENU_MSG_ADD:
        case UI_DROP_MENU_MSG_ADD_DISABLED:
            menu.AddEntry(*static_cast<const UiCtlDropMenuEntry*>(msg), hdr->msgId == UI_DROP_MENU_MSG_ADD);
            break;
        case UI_DROP_MENU_MSG_ADD_SEPARATOR:
            menu.AddSeparator(FrameParam(msg).As<u32(const FrameHdr*, const void*, void*)>());
            break;
        case UI_DROP_MENU_MSG_GET_BUTTON: {
            FrameId* const buttonFrameId = static_cast<FrameId*>(out);
            ASSERT(buttonFrameId);
            *buttonFrameId = menu.GetButton();
            break;
        }
        case UI_DROP_MENU_MSG_REFILL:
            menu.Refill();
            break;
        case UI_DROP_MENU_MSG_SET_BUTTON_STATE:
            FrameSendMsg(menu.GetButton(), UI_MENU_BTN_MSG_SET_STATE, msg);
            break;
    }
    return 0;
}

void UiCtlDropMenuAdd(FrameId frameId, const UiCtlDropMenuEntry& entry, bool isEnabled) {
    FrameSendMsg(frameId, isEnabled ? UI_DROP_MENU_MSG_ADD : UI_DROP_MENU_MSG_ADD_DISABLED, &entry);
}

u32 UiCtlDropMenuEntryProc(const FrameHdr* hdr, const void* msg, void* out) {
    const FrameId frameId = hdr->frameId;
    switch (hdr->msgId) {
        case FRAME_MSG_CREATE: {
            const auto* entry = static_cast<const FrameMsgCreate*>(msg)->createParam.As<const UiCtlDropMenuEntry>();
            ASSERT(entry);
            CreateEntry(frameId, *entry);
            ColorEntry(frameId);
            break;
        }
        case FRAME_MSG_ENABLE:
        case FRAME_MSG_MOUSE_HOVER:
            ColorEntry(frameId);
            break;
        case FRAME_MSG_DRAW: {
            const auto& draw = *static_cast<const FrameMsgDraw*>(msg);
            if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
                UiArtDrawHighlight(frameId, draw.frameRect, FRAME_BACKGROUND_LAYER, false, FrameIsHovered(frameId));
            break;
        }
        case FRAME_MSG_GET_INSETS:
            *static_cast<Rect4f*>(out) = {0, 2, 0, 2};
            return 0;
        case FRAME_MSG_MOUSE_UP: {
            const auto& mouse = *static_cast<const FrameMsgMouse*>(msg);
            if (mouse.button || !mouse.inside) break;
            FrameNotify(frameId, FRAME_NOTIFY_EX);
            return 0;
        }
        case FRAME_MSG_LAYOUT:
            LayOutEntry(frameId, static_cast<const FrameMsgLayout*>(msg)->size);
            break;
        case FRAME_MSG_MEASURE: {
            const auto& measure = *static_cast<const FrameMsgMeasure*>(msg);
            *measure.size = MeasureEntry(frameId, measure.maxSize);
            return 0;
        }
    }
    return FrameDefProc(hdr, msg, out);
}

u32 UiCtlMenuBtnProc(const FrameHdr* hdr, const void* msg, void* out) {
    const u32 value = FrameParam(msg).Value();
    switch (hdr->msgId) {
        case UI_MENU_BTN_MSG_HIGHLIGHT:
            UiCtlPtr<CMenuBtn>(hdr)->Highlight(value);
            return 0;
        case UI_MENU_BTN_MSG_SET_STATE:
            UiCtlPtr<CMenuBtn>(hdr)->SetState(value);
            return 0;
        case UI_MENU_BTN_MSG_SET_DOWN:
            UiCtlPtr<CMenuBtn>(hdr)->SetDown(value);
            return 0;
    }
    return UiCtlProc<CMenuBtn>(hdr, msg, out);
}

u32 UiCtlImageFitProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE: {
            const auto& create = *static_cast<const FrameMsgClassCreate*>(msg);
            *create.baseProc = CtlImageListProc;
            *create.baseCreateParam = {};
            return 0;
        }
        case FRAME_MSG_CREATE:
            UiSetWord(hdr, static_cast<const FrameMsgCreate*>(msg)->createParam.Value() & 0xFF);
            break;
        case FRAME_MSG_DRAW: {
            const auto& draw = *static_cast<const FrameMsgDraw*>(msg);
            if (!UiGetWord(hdr)) break;
            if (UiIsLayer(draw, FRAME_IMAGE_LAYER)) DrawFitting(hdr->frameId, draw.size, UiGetWord(hdr));
            return 0;
        }
        case FRAME_MSG_MEASURE: {
            if (!UiGetWord(hdr)) break;
            const auto& measure = *static_cast<const FrameMsgMeasure*>(msg);
            *measure.size = measure.maxSize;
            return 0;
        }
    }
    return FrameDefProc(hdr, msg, out);
}
