/*
 * Shows a failure as two frames: an outer one, a child of the frame that asked and run by one of
 * the classes below, and in it the box itself as CHILD_BOX. The UiErrorShow functions settle text,
 * styles and class, and the class builds its box on creation. Notifications from the box come back
 * to the class, which passes a closing one on to the parent as closed or accepted and then
 * destroys its own frame.
 */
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
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiScreens.h"

namespace {

constexpr i32 CHILD_BOX = 0;
constexpr u32 STYLE_WIDE = 0x1000;  // of the frame around a plain box
constexpr u32 STYLE_LARGE = 0x2000;

constexpr u32 TEXT_RESTART = 79557;
constexpr u32 TEXT_WITH_CODE = 1240;

// The frame around a box covers its parent, so that the box stands in its middle.
constexpr u32 BOX_STYLES = FRAME_STYLE_FILL | FRAME_STYLE_POPUP;

class CErrorBase : public CUiCtl {
protected:
    void CreateBox(FrameParam codedText, u32 styles, u32 acceptTextId) const {
        const FrameId id = FrameCreate(m_frameId, styles, CHILD_BOX, UiCtlDlgMsgProc, codedText);
        FrameSubclass(id, UiCtlDlgProc);
        DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_5, TextEncodeId(acceptTextId));
        DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_2, TextEncodeId(TEXT_CANCEL));
    }
    // The parent may destroy this frame while it handles the notification, and this object goes
    // with it. The id is therefore copied first, and neither this method nor its callers may touch
    // a member afterwards.
    void Close(u32 notifyId) const {
        const FrameId frameId = m_frameId;
        FrameNotify(frameId, notifyId);
        if (FrameIsValid(frameId)) FrameDestroy(frameId);  // unless its parent has done so
    }
};

// Tells of an error. Links in its text lead to web pages.
class CErrorDlg : public CErrorBase {
    void OnFrameCreate(FrameParam codedText) override {
        u32 styles = DLG_MSG_STYLE_BTN_5 | DLG_MSG_STYLE_KEEP_OPEN;
        // The names cross over here: STYLE_WIDE only leaves out the image, while STYLE_LARGE is
        // what makes the box wide.
        if (!FrameTestStyles(m_frameId, STYLE_WIDE)) styles |= DLG_MSG_STYLE_IMAGE_0;
        if (FrameTestStyles(m_frameId, STYLE_LARGE)) styles |= DLG_MSG_STYLE_WIDE;
        CreateBox(codedText, styles, TEXT_OK);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        constexpr u32 URLS[] = {17, 8, 37, 13, 14, 16, 18, 11, 12};  // of the links 1 to 9
        // Link 1 becomes index 0 and opens 17, link 9 becomes index 8 and opens 12. A value of 0
        // wraps to the largest u32 and fails the bounds check.
        const u32 link = notify.param.Value() - 1;
        if (notify.notifyId == DLG_MSG_NOTIFY_LINK && link < arrsize(URLS)) UiOpenUrl(URLS[link]);
        if (notify.notifyId == DLG_MSG_NOTIFY_BTN_5) Close(UI_ERROR_NOTIFY_CLOSED);
    }
    // Reached through HANDLERS, as it overrides nothing. It hands the activation on to the box
    // inside.
    void Activate(bool isActive) {
        if (isActive) FrameActivate(Child(CHILD_BOX));
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_ACTIVATE, &CErrorDlg::Activate>()};
};

constexpr u32 QUESTION_STYLES = DLG_MSG_STYLE_BTN_2 | DLG_MSG_STYLE_BTN_5 | DLG_MSG_STYLE_IMAGE_1;

class CErrorConfirm : public CErrorBase {
    void OnFrameCreate(FrameParam codedText) override { CreateBox(codedText, QUESTION_STYLES, TEXT_OK); }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // Returns at once, because the frame and this object may be gone after Close.
        if (notify.notifyId == DLG_MSG_NOTIFY_BTN_5) return Close(UI_ERROR_NOTIFY_ACCEPTED);
        if (notify.notifyId == DLG_MSG_NOTIFY_BTN_2) Close(UI_ERROR_NOTIFY_CLOSED);
    }
};

// The servers have a newer program.
class CErrorRestart : public CErrorBase {
    void OnFrameCreate(FrameParam codedText) override { CreateBox(codedText, QUESTION_STYLES, TEXT_RESTART); }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // Other notifications must not close the box.
        if (notify.notifyId != DLG_MSG_NOTIFY_BTN_5 && notify.notifyId != DLG_MSG_NOTIFY_BTN_2) return;
        // The program quits only if its successor could be started. Either way the parent hears
        // that the box was closed, never that it was accepted.
        if (notify.notifyId == DLG_MSG_NOTIFY_BTN_5 && OsPatchRelaunchSelf()) EventQuit();
        Close(UI_ERROR_NOTIFY_CLOSED);
    }
};

// The account server doesn't know the login any more.
class CErrorReauth : public CErrorBase {
    // The login screen takes the place of the message box under the same child code, so the text
    // parameter isn't needed.
    void OnFrameCreate(FrameParam) override {
        FrameSubclass(UiScreenCreate(UI_SCREEN_LOGIN_AGAIN, m_frameId, 0, CHILD_BOX), UiCtlDlgProc);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId == LOGIN_AGAIN_NOTIFY_DONE) return Close(UI_ERROR_NOTIFY_ACCEPTED);
        if (notify.notifyId == LOGIN_AGAIN_NOTIFY_CANCELLED) Close(UI_ERROR_NOTIFY_CLOSED);
    }
};

// Pads to three digits: 7 is shown as 007, while a longer number such as 1791010 stays whole.
const char16_t* AddCode(const char16_t* codedText, u32 errorCode) {
    char16_t code[16];
    StrPrintf(code, u"%03d", errorCode);
    return TextEncodeIdArgs(TEXT_WITH_CODE, {{TEXT_CODED1, codedText}, {TEXT_STR2, code}});
}

constexpr u32 ERROR_RESTART = 58;
constexpr u32 ERROR_CONFIRM = 104;

FrameId Show(FrameId parentId, i32 childCode, u32 styles, const char16_t* codedText, u32 errorCode) {
    const FrameMsgProc proc = errorCode == ERROR_RESTART   ? UiCtlProc<CErrorRestart>
                              : errorCode == ERROR_CONFIRM ? UiCtlProc<CErrorConfirm>
                                                           : UiCtlProc<CErrorDlg>;
    return FrameCreate(parentId, styles, childCode, proc, codedText);
}

}  // namespace

// Uses CErrorDlg whatever the failure was, and adds no number to the text.
FrameId UiErrorShowText(FrameId parentId, i32 childCode, const char16_t* codedText, bool isWide, bool flag) {
    const u32 styles = BOX_STYLES | (isWide ? STYLE_WIDE : 0) | (flag ? STYLE_LARGE : 0);
    return FrameCreate(parentId, styles, childCode, UiCtlProc<CErrorDlg>, codedText);
}

FrameId UiErrorShowReauth(FrameId parentId, i32 childCode) {
    return FrameCreate(parentId, BOX_STYLES, childCode, UiCtlProc<CErrorReauth>);
}

FrameId UiErrorShowCode(FrameId parentId, i32 childCode, const char16_t* codedText, u32 errorCode) {
    constexpr u32 ERROR_LONG_TEXT = 227;
    // Comes first, since the login screen replaces both the text and the number.
    if (errorCode == NET_ERR_LOGIN_AGAIN) return UiErrorShowReauth(parentId, childCode);
    // The question of ERROR_CONFIRM is shown without its number.
    if (errorCode != ERROR_CONFIRM) codedText = AddCode(codedText, errorCode);
    return Show(parentId, childCode, BOX_STYLES | (errorCode == ERROR_LONG_TEXT ? STYLE_LARGE : 0), codedText,
                errorCode);
}

FrameId UiErrorShowNet(FrameId parentId, i32 childCode, u32 netEvent, const UiNetError& error) {
    u32 errorCode;
    const char16_t* const text = UiErrorGetText(netEvent, error, &errorCode);
    // The code may differ from error.code: for the store UiErrorGetText combines two numbers. The
    // combined one is shown and also decides the class of the box.
    return UiErrorShowCode(parentId, childCode, text, errorCode);
}

FrameId UiErrorShowCodeOnly(FrameId parentId, i32 childCode, u32 errorCode) {
    return UiErrorShowCode(parentId, childCode, UiErrorGetCodeText(errorCode), errorCode);
}

FrameId UiErrorShowCodeNamed(FrameId parentId, i32 childCode, u32 errorCode, const char16_t* name) {
    const UiNetError error{.code = errorCode, .name = name};
    // Borrows the event of a renaming, so that codes 25, 29 and 31 get the texts that contain the
    // name. Other codes fall back to their general text.
    const char16_t* const text = UiErrorGetText(NET_EVENT_CHARACTER_RENAMED, error, &errorCode);
    // Goes past UiErrorShowCode: the number is added for every code, and no code leads to the
    // login screen.
    return Show(parentId, childCode, FRAME_STYLE_FILL, AddCode(text, errorCode), errorCode);
}
