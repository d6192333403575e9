#include "Ui/Controls/UiCtlDlg.h"

#include <utility>

#include "Base/Key.h"
#include "Base/Str.h"
#include "Frame/Controls/CtlView.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Frame/FrKeyPress.h"
#include "Game/UiMsg.h"
#include "Graphics/GrFont.h"
#include "Graphics/GrModel.h"
#include "Settings/Pref.h"
#include "Text/ConstFont.h"
#include "Text/ConstKey.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlScroll.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiInput.h"

namespace {

constexpr u32 FILE_BORDER = 134710;
constexpr u32 FILE_BODY = 134712;
constexpr u32 FILE_BODY_SIZE_WIDTH = 293020;
constexpr u32 FILE_BODY_SIZE_HEIGHT = 293021;
constexpr u32 FILE_BODY_SIZE = 134711;
constexpr u32 FILE_BODY_TINTED = 158484;
constexpr u32 FILE_TITLE = 134731;
constexpr u32 FILE_BUTTONS = 134733;

constexpr u32 SIZABLE = UI_DLG_SIZE_WIDTH | UI_DLG_SIZE_HEIGHT;
constexpr f32 TITLE_HEIGHT = 20;
constexpr f32 BUTTON = 16;
constexpr f32 MAXIMIZE_OFFSET = -18;

enum EImage : u32 { IMAGE_CLOSE = 0, IMAGE_MAXIMIZE = 3, IMAGE_RESTORE = 5 };

HFrameImageList s_imgList;

bool IsMaximized(FrameId frameId) {
    return FrameGetPosition(frameId).anchors & FRAME_ANCHOR_MAXIMIZED;
}

// From the frame's upper right corner to that of the close button.
Coord2f GetCloseOffset(bool isTitled) {
    return isTitled ? Coord2f{-8, -2} : Coord2f{-10, 2};
}

void DrawBorder(FrameId frameId, const FrameMsgDraw& draw, u32 flags, GrColor tint) {
    const Rect4f& frame = draw.frameRect;
    const Rect4f border{frame.left - 3, frame.bottom - 5, frame.right + 3, frame.top + 12};
    const bool hasBorder = UiIsLayer(draw, FRAME_BORDER_LAYER);
    if (!(flags & UI_DLG_TITLE)) {
        if (!hasBorder) return;
        HGrModel model;
        UiAddBorder(frameId, border, FILE_BORDER, {128, 128}, FRAME_BORDER_LAYER, &model);
        if (flags & UI_DLG_FAINT) GrModelSetColor(model, 0x50FFFFFF);
        HandleClose(model);
        return;
    }
    constexpr f32 STRIP = 32;
    const f32 stripBottom = border.top - STRIP;
    const Rect4f body{border.left, border.bottom, border.right, stripBottom};
    if (tint >> 24 && UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
        UiAddTint(frameId, {body.left + 10, body.bottom + 14, body.right - 10, body.top}, tint, FRAME_BACKGROUND_LAYER);
    if (!hasBorder) return;
    UiAddBorder(frameId, {border.left, stripBottom, border.right, border.top}, FILE_TITLE, {128, 32},
                FRAME_BORDER_LAYER);
    const u32 size = flags & SIZABLE;
    const u32 file = !size                        ? FILE_BODY
                     : tint >> 24                 ? FILE_BODY_TINTED
                     : size == SIZABLE            ? FILE_BODY_SIZE
                     : size == UI_DLG_SIZE_HEIGHT ? FILE_BODY_SIZE_HEIGHT
                                                  : FILE_BODY_SIZE_WIDTH;
    UiAddBorder(frameId, body, file, {128, 128}, FRAME_BORDER_LAYER);
}

void DrawTitle(FrameId frameId, const Rect4f& frame, u32 flags) {
    char16_t text[64];
    const char16_t* const hotkey = FrameGetHotkeyText(frameId);
    if (*hotkey && !FrameIsGamepadActive())
        StrPrintf(text, u"%s  [%s]", FrameGetTitle(frameId), hotkey);
    else
        StrCopy(text, FrameGetTitle(frameId), arrsize(text));
    const f32 right = frame.right - (flags & UI_DLG_CLOSE ? 46 : 16);
    FrameAddText(frameId, text, STR_ALL, {frame.left + 16, frame.top - TITLE_HEIGHT, right, frame.top},
                 FRAME_TEXT_VALIGN_CENTER | FRAME_TEXT_SINGLE_LINE, TEXT_STYLE_BODY_EMPHASIS, GR_TEXT_HALO, 0xFFDCDCDC,
                 nullptr, nullptr, FRAME_TITLE_LAYER);
}

void DrawButtons(FrameId frameId, const FrameMsgDraw& draw, u32 flags) {
    if (!s_imgList) return;
    const Rect4f& frame = draw.frameRect;
    const auto add = [&](Coord2f offset, u32 image) {
        const Coord2f corner{frame.right + offset.x, frame.top + offset.y};
        FrameAddImage(frameId, {corner.x - BUTTON, corner.y - BUTTON, corner.x, corner.y}, s_imgList, image,
                      FRAME_BUTTON_LAYER);
    };
    const Coord2f offset = GetCloseOffset(flags & UI_DLG_TITLE);
    if (flags & UI_DLG_CLOSE) {
        const bool isHovered = draw.trackElement == FRAME_ELEMENT_CLOSE;
        const bool isPressed = isHovered && draw.clickElement == FRAME_ELEMENT_CLOSE;
        add(offset, IMAGE_CLOSE + isHovered + isPressed);
    }
    if (flags & UI_DLG_MAXIMIZE) {
        const bool isLit = draw.trackElement == FRAME_ELEMENT_MAXIMIZE && draw.clickElement != FRAME_ELEMENT_MAXIMIZE;
        add({offset.x + MAXIMIZE_OFFSET, offset.y}, (IsMaximized(frameId) ? IMAGE_RESTORE : IMAGE_MAXIMIZE) + isLit);
    }
}

void DrawGamepadHint(FrameId frameId, const Rect4f& frame) {
    const UiInputIcon icon = UiInputGetCommandIcon(CONST_KEY_CLOSE);
    if (icon.kind == UI_INPUT_ICON_NONE) return;
    FrameAddImage(frameId, {frame.right - 16, frame.top - 22, frame.right - 3, frame.top - 9}, icon.images, icon.index,
                  FRAME_IMAGE_LAYER);
}

void Draw(FrameId frameId, const FrameMsgDraw& draw, u32 flags, GrColor tint) {
    DrawBorder(frameId, draw, flags, tint);
    if (flags & UI_DLG_TITLE && UiIsLayer(draw, FRAME_TITLE_LAYER)) DrawTitle(frameId, draw.frameRect, flags);
    if (UiIsLayer(draw, FRAME_BUTTON_LAYER)) DrawButtons(frameId, draw, flags);
    if (UiIsLayer(draw, FRAME_IMAGE_LAYER) && (flags & (UI_DLG_CLOSE | UI_DLG_NO_CLOSE_KEYS)) == UI_DLG_CLOSE &&
        FrameIsGamepadActive() && !IsMaximized(frameId))
        DrawGamepadHint(frameId, draw.frameRect);
}

void GetInsets(u32 flags, Rect4f* insets) {
    *insets = {9, 10, 9, 3};
    if (!(flags & UI_DLG_THIN)) *insets = {14, 16, 14, 10};
    if (flags & UI_DLG_TITLE)
        insets->top += TITLE_HEIGHT;
    else if (flags & (UI_DLG_CLOSE | UI_DLG_MAXIMIZE))
        insets->top = BUTTON;
}

void HitTest(const FrameMsgHitTest& test, u32 flags) {
    const auto isIn = [&](f32 left, f32 bottom, f32 right, f32 top) {
        return test.point.x >= left && test.point.x < right && test.point.y >= bottom && test.point.y < top;
    };
    const f32 width = test.size.width, height = test.size.height;
    const auto isInButton = [&](Coord2f offset) {
        const Coord2f corner{width + offset.x, height + offset.y};
        return isIn(corner.x - BUTTON, corner.y - BUTTON, corner.x, corner.y);
    };
    const Coord2f offset = GetCloseOffset(flags & UI_DLG_TITLE);
    const u32 size = flags & SIZABLE;
    if (size && isIn(width - 28, 0, width, 24))
        *test.element = size == SIZABLE             ? FRAME_ELEMENT_BOTTOM_RIGHT
                        : size == UI_DLG_SIZE_WIDTH ? FRAME_ELEMENT_RIGHT
                                                    : FRAME_ELEMENT_BOTTOM;
    else if (flags & UI_DLG_CLOSE && isInButton(offset))
        *test.element = FRAME_ELEMENT_CLOSE;
    else if (flags & UI_DLG_MAXIMIZE && isInButton({offset.x + MAXIMIZE_OFFSET, offset.y}))
        *test.element = FRAME_ELEMENT_MAXIMIZE;
    else if (flags & UI_DLG_TITLE && isIn(0, height - TITLE_HEIGHT, width, height))
        *test.element = FRAME_ELEMENT_TITLE;
}

void SetCloseKeys(const FrameHdr* hdr) {
    UiCtlDlgSetCloseKeys(hdr->frameId, hdr->flags & UI_DLG_CLOSE, !(hdr->flags & UI_DLG_NO_CLOSE_KEYS));
}

void TellMoved(FrameId frameId) {
    FrameBroadcastMsg(UI_MSG_DIALOG_MOVED, &frameId);
}

}  // namespace

void UiCtlDlgSetCloseKeys(FrameId frameId, bool hasClose, bool enabled) {
    const bool staysForEscape = PrefGetFlag(PREF_FLAG_ESCAPE_KEEPS_WINDOWS);
    for (const u32 flags : {0u, FRAME_KEY_NOT_ESCAPE})
        FrameUnregisterKey(frameId, CONST_KEY_CLOSE, flags);
    FrameUnregisterKey(frameId, KEY_ESCAPE, FRAME_KEY_ON_TOP);
    if (!hasClose || !enabled || IsMaximized(frameId)) return;
    FrameRegisterKey(frameId, CONST_KEY_CLOSE, staysForEscape ? FRAME_KEY_NOT_ESCAPE : 0);
    if (!staysForEscape) FrameRegisterKey(frameId, KEY_ESCAPE, FRAME_KEY_ON_TOP);
}

u32 UiCtlDlgProc(const FrameHdr* hdr, const void* msg, void* out) {
    const FrameId frameId = hdr->frameId;
    const u32 flags = hdr->flags | (hdr->flags & SIZABLE ? u32{UI_DLG_TITLE} : 0);
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_REGISTER:
            ASSERT(!s_imgList);
            s_imgList = UiCutImages(FILE_BUTTONS, {128, 16}, {16, 16}, 7);
            break;
        case FRAME_MSG_CLASS_UNREGISTER:
            HandleCloseSafe(std::exchange(s_imgList, {}));
            break;
        case FRAME_MSG_CREATE:
            FrameSetMouseFlags(frameId, FRAME_MOUSE_WHEEL, 0);  // it doesn't reach what lies behind the window
            SetCloseKeys(hdr);
            FrameSubscribeMsg(frameId, UI_MSG_PREF_FLAG_CHANGED);
            FrameSubscribeMsg(frameId, FRAME_MSG_GAMEPAD_MODE);
            break;
        case FRAME_MSG_DRAW:
            Draw(frameId, *static_cast<const FrameMsgDraw*>(msg), flags, UiGetWord(hdr));
            break;
        case FRAME_MSG_GET_INSETS:
            GetInsets(flags, static_cast<Rect4f*>(out));
            return 0;
        case FRAME_MSG_HIT_TEST_FRAME:
            HitTest(*static_cast<const FrameMsgHitTest*>(msg), flags);
            return 0;
        case FRAME_MSG_KEY_DOWN: {
            const u32 key = static_cast<const FrameMsgKey*>(msg)->key;
            if (key != CONST_KEY_CLOSE && (key != KEY_ESCAPE || PrefGetFlag(PREF_FLAG_ESCAPE_KEEPS_WINDOWS))) break;
            FrameClose(frameId);
            if (!FrameIsValid(frameId)) return 0;
            break;
        }
        case FRAME_MSG_NONCLIENT_ELEMENT:
            if (static_cast<const FrameMsgNonclientElement*>(msg)->changed &
                (1u << FRAME_ELEMENT_CLOSE | 1u << FRAME_ELEMENT_MAXIMIZE))
                FrameInvalidateLayers(frameId, 1u << FRAME_BUTTON_LAYER | 1u << FRAME_IMAGE_LAYER);
            break;
        case FRAME_MSG_MAXIMIZE:
            TellMoved(frameId);
            SetCloseKeys(hdr);
            break;
        case FRAME_MSG_RECT_CHANGED:
            if (!(flags & UI_DLG_MAXIMIZE) && IsMaximized(frameId)) {
                FramePosition position = FrameGetPosition(frameId);
                position.anchors &= ~FRAME_ANCHOR_MAXIMIZED;
                FrameSetPosition(frameId, position);
            }
            SetCloseKeys(hdr);
            break;
        case FRAME_MSG_MOVE_END:
        case FRAME_MSG_SIZE_END:
            if (!(flags & UI_DLG_QUIET)) TellMoved(frameId);
            break;
        case FRAME_MSG_GAMEPAD_MODE:
            FrameInvalidate(frameId);
            break;
        case UI_DLG_MSG_SET_TINT:  // without a colour it is another question, of a scrolling view
            if (msg && UiSetWord(hdr, *static_cast<const GrColor*>(msg))) FrameInvalidate(frameId);
            break;
        case UI_MSG_PREF_FLAG_CHANGED:
            if (*static_cast<const u32*>(msg) == PREF_FLAG_ESCAPE_KEEPS_WINDOWS) SetCloseKeys(hdr);
            break;
    }
    return FrameDefProc(hdr, msg, out);
}

u32 UiCtlDlgMsgProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = DlgMsgProc;
            return 0;
        case DLG_MSG_MSG_GET_PROCS:
            *static_cast<DlgMsgProcs*>(out) = {UiCtlBtnProc, UiCtlViewProc};
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}

FrameId UiAsk(FrameId parentId, i32 childCode, u32 styles, const char16_t* codedQuestion) {
    UiDestroyChild(parentId, childCode);
    const FrameId id = FrameCreate(parentId, DLG_MSG_STYLE_BTN_6 | DLG_MSG_STYLE_BTN_4 | styles, childCode,
                                   UiCtlDlgMsgProc, codedQuestion);
    FrameSubclass(id, UiCtlDlgProc);
    DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_6, TextEncodeId(TEXT_YES));
    DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_4, TextEncodeId(TEXT_NO));
    return id;
}

u32 UiCtlViewProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlViewProc;
            return 0;
        case CTL_VIEW_MSG_GET_SCROLL_PROC:
            *static_cast<FrameMsgProc*>(out) = UiCtlScrollProc;
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}
