#include "Ui/Core/UiError.h"

#include "Base/Str.h"
#include "Event/Event.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Net/NetEvent.h"
#include "Setup/OsPatch.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiScreens.h"

namespace {

constexpr i32 CHILD_BOX = 0;
constexpr u32 STYLE_WIDE = 0x1000;  // of the frame around a plain box
constexpr u32 STYLE_LARGE = 0x2000;

constexpr u32 TEXT_RESTART = 79557;
constexpr u32 TEXT_WITH_CODE = 1240;

// The frame around a box covers its parent, so that the box stands in its middle.
constexpr u32 BOX_STYLES = FRAME_STYLE_FILL | FRAME_STYLE_POPUP;

void CreateBox(const FrameHdr* hdr, const void* msg, u32 styles, u32 acceptTextId, u32 cancelTextId) {
    const FrameId id = FrameCreate(hdr->frameId, styles, CHILD_BOX, UiCtlDlgMsgProc,
                                   static_cast<const FrameMsgCreate*>(msg)->createParam);
    FrameSubclass(id, UiCtlDlgProc);
    DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_5, TextEncodeId(acceptTextId));
    DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_2, TextEncodeId(cancelTextId));
}

// The parent may destroy the box meanwhile.
void Close(FrameId frameId, u32 notifyId) {
    FrameNotify(frameId, notifyId);
    if (FrameIsValid(frameId)) FrameDestroy(frameId);
}

u32 NotifyOf(const void* msg) {
    return static_cast<const FrameMsgNotify*>(msg)->notifyId;
}

// Tells of an error. Links in its text lead to web pages.
u32 UiErrorDlgProc(const FrameHdr* hdr, const void* msg, void*) {
    switch (hdr->msgId) {
        case FRAME_MSG_CREATE: {
            u32 styles = DLG_MSG_STYLE_BTN_5 | DLG_MSG_STYLE_KEEP_OPEN;
            if (!(hdr->styles & STYLE_WIDE)) styles |= DLG_MSG_STYLE_IMAGE_0;
            if (hdr->styles & STYLE_LARGE) styles |= DLG_MSG_STYLE_WIDE;
            CreateBox(hdr, msg, styles, TEXT_OK, TEXT_CANCEL);
            break;
        }
        case FRAME_MSG_ACTIVATE:
            if (FrameParam(msg).Value()) FrameActivate(FrameGetChild(hdr->frameId, CHILD_BOX));
            break;
        case FRAME_MSG_NOTIFY: {
            constexpr u32 URLS[] = {17, 8, 37, 13, 14, 16, 18, 11, 12};  // of the links 1 to 9
            const u32 link = static_cast<const FrameMsgNotify*>(msg)->param.Value() - 1;
            if (NotifyOf(msg) == DLG_MSG_NOTIFY_LINK && link < arrsize(URLS)) UiOpenUrl(URLS[link]);
            if (NotifyOf(msg) == DLG_MSG_NOTIFY_BTN_5) Close(hdr->frameId, UI_ERROR_NOTIFY_CLOSED);
            break;
        }
    }
    return 0;
}

constexpr u32 QUESTION_STYLES = DLG_MSG_STYLE_BTN_2 | DLG_MSG_STYLE_BTN_5 | DLG_MSG_STYLE_IMAGE_1;

u32 UiErrorConfirmProc(const FrameHdr* hdr, const void* msg, void*) {
    if (hdr->msgId == FRAME_MSG_CREATE) CreateBox(hdr, msg, QUESTION_STYLES, TEXT_OK, TEXT_CANCEL);
    if (hdr->msgId != FRAME_MSG_NOTIFY) return 0;
    if (NotifyOf(msg) == DLG_MSG_NOTIFY_BTN_5) Close(hdr->frameId, UI_ERROR_NOTIFY_ACCEPTED);
    if (NotifyOf(msg) == DLG_MSG_NOTIFY_BTN_2) Close(hdr->frameId, UI_ERROR_NOTIFY_CLOSED);
    return 0;
}

// The servers have a newer program.
u32 UiErrorRestartProc(const FrameHdr* hdr, const void* msg, void*) {
    if (hdr->msgId == FRAME_MSG_CREATE) CreateBox(hdr, msg, QUESTION_STYLES, TEXT_RESTART, TEXT_CANCEL);
    if (hdr->msgId != FRAME_MSG_NOTIFY) return 0;
    if (NotifyOf(msg) == DLG_MSG_NOTIFY_BTN_5) {
        if (OsPatchRelaunchSelf()) EventQuit();
        Close(hdr->frameId, UI_ERROR_NOTIFY_CLOSED);
    }
    if (NotifyOf(msg) == DLG_MSG_NOTIFY_BTN_2) Close(hdr->frameId, UI_ERROR_NOTIFY_CLOSED);
    return 0;
}

// The account server doesn't know the login any more.
u32 UiErrorReauthProc(const FrameHdr* hdr, const void* msg, void*) {
    if (hdr->msgId == FRAME_MSG_CREATE)
        FrameSubclass(UiScreenCreate(UI_SCREEN_LOGIN_AGAIN, hdr->frameId, 0, CHILD_BOX), UiCtlDlgProc);
    if (hdr->msgId != FRAME_MSG_NOTIFY) return 0;
    if (NotifyOf(msg) == LOGIN_AGAIN_NOTIFY_DONE) Close(hdr->frameId, UI_ERROR_NOTIFY_ACCEPTED);
    if (NotifyOf(msg) == LOGIN_AGAIN_NOTIFY_CANCELLED) Close(hdr->frameId, UI_ERROR_NOTIFY_CLOSED);
    return 0;
}

const char16_t* AddCode(const char16_t* codedText, u32 errorCode) {
    char16_t code[16];
    StrPrintf(code, u"%03d", errorCode);
    return TextEncodeIdArgs(TEXT_WITH_CODE, {{TEXT_CODED1, codedText}, {TEXT_STR2, code}});
}

constexpr u32 ERROR_RESTART = 58;
constexpr u32 ERROR_CONFIRM = 104;

FrameId Show(FrameId parentId, i32 childCode, u32 styles, const char16_t* codedText, u32 errorCode) {
    const FrameMsgProc proc = errorCode == ERROR_RESTART   ? UiErrorRestartProc
                              : errorCode == ERROR_CONFIRM ? UiErrorConfirmProc
                                                           : UiErrorDlgProc;
    return FrameCreate(parentId, styles, childCode, proc, codedText);
}

}  // namespace

FrameId UiErrorShowText(FrameId parentId, i32 childCode, const char16_t* codedText, bool isWide, bool flag) {
    const u32 styles = BOX_STYLES | (isWide ? STYLE_WIDE : 0) | (flag ? STYLE_LARGE : 0);
    return FrameCreate(parentId, styles, childCode, UiErrorDlgProc, codedText);
}

FrameId UiErrorShowReauth(FrameId parentId, i32 childCode) {
    return FrameCreate(parentId, BOX_STYLES, childCode, UiErrorReauthProc);
}

FrameId UiErrorShowCode(FrameId parentId, i32 childCode, const char16_t* codedText, u32 errorCode) {
    constexpr u32 ERROR_LONG_TEXT = 227;
    if (errorCode == NET_ERR_LOGIN_AGAIN) return UiErrorShowReauth(parentId, childCode);
    if (errorCode != ERROR_CONFIRM) codedText = AddCode(codedText, errorCode);
    return Show(parentId, childCode, BOX_STYLES | (errorCode == ERROR_LONG_TEXT ? STYLE_LARGE : 0), codedText,
                errorCode);
}

FrameId UiErrorShowNet(FrameId parentId, i32 childCode, u32 netEvent, const UiNetError& error) {
    u32 errorCode;
    const char16_t* const text = UiErrorGetText(netEvent, error, &errorCode);
    return UiErrorShowCode(parentId, childCode, text, errorCode);
}

FrameId UiErrorShowCodeOnly(FrameId parentId, i32 childCode, u32 errorCode) {
    return UiErrorShowCode(parentId, childCode, UiErrorGetCodeText(errorCode), errorCode);
}

FrameId UiErrorShowCodeNamed(FrameId parentId, i32 childCode, u32 errorCode, const char16_t* name) {
    const UiNetError error{.code = errorCode, .name = name};
    const char16_t* const text = UiErrorGetText(NET_EVENT_CHARACTER_RENAMED, error, &errorCode);
    return Show(parentId, childCode, FRAME_STYLE_FILL, AddCode(text, errorCode), errorCode);
}
