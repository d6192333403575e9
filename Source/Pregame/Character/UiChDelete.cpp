/*
 * Asks for the name of a character to be typed before its deletion can be confirmed. The dialog
 * keeps its own copy of the name, enables the delete button while the typed text matches, and
 * tells its owner of the outcome by a confirm or cancel notification. It deletes no character
 * itself, and closes after either answer.
 */
#include "Pregame/Character/UiChDelete.h"

#include "Base/Str.h"
#include "Frame/Controls/CtlDef.h"
#include "Frame/Controls/CtlText.h"
#include "Net/NetConst.h"
#include "Pregame/Character/ChDialog.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Core/UiCtl.h"

namespace {

class CUiChDelete : public CUiCtl {
    enum EChild : i32 {
        CHILD_QUESTION = CHAR_DELETE_CHILD_QUESTION,
        CHILD_NAME = 1,
        CHILD_DELETE = 2,
        CHILD_CANCEL = 3
    };

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_QUESTION = 469, TEXT_DELETE = 448;
        const struct { const char16_t* createParam; } msg{createParam.As<const char16_t>()};
        ASSERT(msg.createParam);
        // Copied because the name is needed after creation: for comparing with what is typed and
        // for the confirmation.
        StrCopy(m_name, msg.createParam, arrsize(m_name));
        FrameSetTextStyle(m_frameId, TEXT_STYLE_HEADER_2);
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_QUESTION, CtlTextProc,
                    TextEncodeIdArgs(TEXT_QUESTION, {{TEXT_STR1, m_name}}));
        ChDialogAddNameEdit(m_frameId, CHILD_NAME);
        // Starts disabled, as nothing has been typed yet; only a change of the name field can
        // enable it.
        AddButton(CHILD_DELETE, TEXT_DELETE, CTL_BTN_STYLE_KEYS_ALT | FRAME_STYLE_DISABLED);
        AddButton(CHILD_CANCEL, TEXT_CANCEL, CTL_BTN_STYLE_KEY_9);
    }

    void Arrange(CUiRoom& room) override {
        constexpr f32 TEXT_WIDTH = 300, BUTTON_WIDTH = 120;
        const f32 gap = FrameGetTextHeight(m_frameId) / 2;
        room.FitWidth(2 * BUTTON_WIDTH, TEXT_WIDTH);
        room.Top(CHILD_QUESTION);
        room.Gap(gap);
        room.Top(CHILD_NAME);
        room.Gap(gap);
        ChDialogPlaceButtons(room, CHILD_DELETE, CHILD_CANCEL, BUTTON_WIDTH, gap);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != FRAME_NOTIFY_EX) return;  // of the field: changed; of the buttons: clicked
        // Kept in a local because the owner may destroy the dialog while it handles the
        // notification, and the member would go with it.
        const FrameId frameId = m_frameId;
        switch (notify.childCode) {
            case CHILD_NAME:
                // Tested at each change, so the button is disabled again when a matching name is
                // altered.
                FrameEnable(FrameGetChild(frameId, CHILD_DELETE), ChDialogIsNameTyped(notify.frameId, m_name));
                return;
            case CHILD_DELETE:
                FrameNotify(frameId, CHAR_DELETE_NOTIFY_CONFIRM, m_name);
                break;
            case CHILD_CANCEL:
                FrameNotify(frameId, CHAR_DELETE_NOTIFY_CANCEL);
                break;
            default:
                return;
        }
        // Reached only after confirm or cancel. The owner may already have destroyed the frame,
        // hence the test.
        if (FrameIsValid(frameId)) FrameDestroy(frameId);
    }

    char16_t m_name[NET_NAME_CHARS];

public:
    static constexpr FrameMsgProc BASE = CtlDefDlgProc;
};

}  // namespace

u32 UiChDeleteProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CUiChDelete>(hdr, msg, out);
}
