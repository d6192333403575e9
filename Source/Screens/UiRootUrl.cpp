#include "Base/Mem.h"
#include "Base/Str.h"
#include "Base/Url.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Game/UiMsg.h"
#include "Graphics/GrDevice.h"
#include "Platform/PlatWindow.h"
#include "Screens/UiRoot.h"
#include "Settings/Pref.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiError.h"

// Web pages open in the user's browser: a class that is added to the root frame. The player is asked first, for each
// of the two kinds of pages until the box in the question is ticked.

namespace {

constexpr u32 TEXT_ASK = 68604;
constexpr u32 TEXT_DONT_ASK = 68605;
constexpr u32 TEXT_NO_BROWSER = 68606;
constexpr u32 TEXT_ABOUT_WIKI = 69099;

u32 AskPref(const char* address) {
    return UrlIsWiki(address) ? PREF_FLAG_WARN_ON_URL_LAUNCH_WIKI : PREF_FLAG_WARN_ON_URL_LAUNCH_GENERIC;
}

void Open(const char* address) {
    auto* window = static_cast<PlatWindow*>(GrDeviceGetWindow({}));
    if (!UrlOpenA(address)) {
        char16_t page[256];
        StrFromUtf8(page, address, arrsize(page));
        UiErrorShowText(FRAME_ROOT, 0, TextEncodeIdArgs(TEXT_NO_BROWSER, {{TEXT_STR1, page}}), false, false);
    } else if (window && GrDeviceGetMode({}) == GR_MODE_FULL_SCREEN) {
        PlatWindowMinimize(window);
    }
    FrameBroadcastMsg(UI_MSG_URL_OPENED, address);
}

void Ask(FrameId rootId, const char* address) {
    if (const FrameId old = FrameGetChild(rootId, UI_ROOT_URL_CONFIRM)) FrameDestroy(old);
    const FrameId id =
        FrameCreate(rootId, DLG_MSG_STYLE_BTN_2 | DLG_MSG_STYLE_BTN_5 | DLG_MSG_STYLE_BTN_CHECK | DLG_MSG_STYLE_IMAGE_2,
                    UI_ROOT_URL_CONFIRM, UiCtlDlgMsgProc);
    FrameSubclass(id, UiCtlDlgProc);
    FrameSetUserData(id, StrDup(address));

    const char16_t* question = TextEncodeId(TEXT_ASK);
    if (UrlIsWiki(address)) question = TextConcatId(TextConcatId(question, TEXT_PARAGRAPH), TEXT_ABOUT_WIKI);
    DlgMsgSetText(id, question);
    DlgMsgSetBtnText(id, DLG_MSG_CHILD_CHECK, TextEncodeId(TEXT_DONT_ASK));
    DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_5, TextEncodeId(TEXT_OK));
    DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_2, TextEncodeId(TEXT_CANCEL));
}

void OnAnswer(const FrameMsgNotify& notify) {
    char* const urlCopy = FrameGetUserData(notify.frameId).As<char>();
    switch (notify.notifyId) {
        case FRAME_NOTIFY_DESTROY:
            ASSERT(urlCopy);
            FrameSetUserData(notify.frameId, {});
            MemFree(urlCopy);
            break;
        case DLG_MSG_NOTIFY_BTN_2:
            ASSERT(urlCopy);
            FrameBroadcastMsg(UI_MSG_URL_DECLINED, urlCopy);
            break;
        case DLG_MSG_NOTIFY_BTN_5:
            ASSERT(urlCopy);
            if (DlgMsgIsChecked(notify.frameId)) PrefSetFlag(AskPref(urlCopy), 0);
            Open(urlCopy);
            break;
    }
}

}  // namespace

u32 UiRootUrlProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CREATE:
            FrameSubscribeMsg(hdr->frameId, UI_MSG_OPEN_URL);
            break;
        case UI_MSG_OPEN_URL: {
            const char* url = static_cast<const char*>(msg);
            ASSERT(url);
            ASSERT(url[0]);
            if (PrefGetFlag(AskPref(url)))
                Ask(hdr->frameId, url);
            else
                Open(url);
            return 0;
        }
        case FRAME_MSG_NOTIFY: {
            const auto& notify = *static_cast<const FrameMsgNotify*>(msg);
            if (notify.childCode == UI_ROOT_URL_CONFIRM) OnAnswer(notify);
            break;
        }
    }
    return FrameDefProc(hdr, msg, out);
}
