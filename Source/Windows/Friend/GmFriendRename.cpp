#include <vector>

#include "Base/Str.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Char/CharConstWire.h"
#include "Game/Chat/CommCli.h"
#include "Game/Friend/Friend.h"
#include "Game/UiMsg.h"
#include "Net/GmChatText.h"
#include "Net/NetLogin.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlEdit.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Friend/GmFriendsList.h"

// The dialog that gives a friend another name in the player's own list.

namespace {

class CFriendRename : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = UiCtlDlgProc;

private:
    enum EChild : i32 { CHILD_OK, CHILD_CANCEL, CHILD_OLD_LABEL, CHILD_OLD, CHILD_NEW_LABEL, CHILD_NEW, CHILD_ERROR };

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_CANCEL_RENAME = 444, TEXT_RENAME = 445, TEXT_OLD_NAME = 87531, TEXT_NEW_NAME = 87532;
        constexpr u32 BUTTON = CTL_BTN_STYLE_NO_BOX | CTL_BTN_STYLE_ASPECT_4_5;
        constexpr GrColor COLOR_ERROR = 0xFFFC423B;
        const auto& record = *createParam.As<const FriendRecord>();
        m_userGuid = record.userGuid;
        FrameCreate(m_frameId, BUTTON | CTL_BTN_STYLE_KEYS_ALT | FRAME_STYLE_DISABLED, CHILD_OK, UiCtlBtnProc,
                    TextEncodeId(TEXT_RENAME));
        FrameCreate(m_frameId, BUTTON | CTL_BTN_STYLE_KEY_9, CHILD_CANCEL, UiCtlBtnProc,
                    TextEncodeId(TEXT_CANCEL_RENAME));
        AddText(CHILD_OLD_LABEL, TEXT_OLD_NAME);
        FrameCreate(m_frameId, CTL_EDIT_STYLE_NO_NEWLINE, CHILD_OLD, UiCtlEditProc);
        CtlEditSetText(Child(CHILD_OLD), record.friendName);
        CtlEditSetReadOnly(Child(CHILD_OLD), true);
        AddText(CHILD_NEW_LABEL, TEXT_NEW_NAME);
        FrameCreate(m_frameId, CTL_EDIT_STYLE_NO_NEWLINE | CTL_EDIT_STYLE_ENABLE_IME, CHILD_NEW, UiCtlEditProc);
        CtlEditSetMaxChars(Child(CHILD_NEW), CHAR_NAME_CHARS);
        FrameSetFocus(Child(CHILD_NEW));
        AddText(CHILD_ERROR, TEXT_EMPTY, {.color = COLOR_ERROR, .styles = FRAME_STYLE_HIDDEN});
        FrameSetPosition(m_frameId, {.anchors = 0});
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_NEW && notify.notifyId == CTL_EDIT_NOTIFY_CHANGED) return CheckName();
        if (notify.childCode == CHILD_NEW && notify.notifyId == CTL_EDIT_NOTIFY_ENTER) return Rename();
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        if (notify.childCode == CHILD_OK) return Rename();
        if (notify.childCode == CHILD_CANCEL) FrameDestroy(m_frameId);
    }

    void CheckName() {
        constexpr u32 TEXT_BAD_CHARACTERS = 715, TEXT_BAD_WORD = 1275;
        char16_t typed[CHAR_NAME_CHARS], clean[CHAR_NAME_CHARS] = {};
        CtlEditGetText(Child(CHILD_NEW), arrsize(typed), typed);
        u32 failures = 0;
        GmChatTextSanitize(clean, typed, arrsize(clean), NetGameClientGetTerritory(), true, &failures);
        ConstFilterChatText(clean, 1);
        std::vector<u32> marks;
        for (u32 i = 0; typed[i]; ++i)
            marks.push_back(typed[i] != clean[i]);
        CtlEditSetHighlights(Child(CHILD_NEW), marks);

        const bool isClean = !StrCmp(typed, clean);
        Enable(CHILD_OK, isClean && *typed);
        if (!isClean) return ShowError(failures ? TEXT_BAD_CHARACTERS : TEXT_BAD_WORD, typed);
        FrameShow(Child(CHILD_ERROR), false);
        Rearrange();
    }

    void ShowError(u32 text, const char16_t* name) {
        CtlTextSetCodedText(Child(CHILD_ERROR), TextEncodeIdArgs(text, {{TEXT_STR1, name}}));
        FrameShow(Child(CHILD_ERROR), true);
        Rearrange();
    }

    void Rename() {
        const FriendRecord* const record = FriendFindByUserGuid(m_userGuid);
        if (!record || !FrameIsEnabled(Child(CHILD_OK))) return;
        char16_t name[CHAR_NAME_CHARS];
        CtlEditGetText(Child(CHILD_NEW), arrsize(name), name);
        for (const i32 code : {CHILD_NEW, CHILD_OK, CHILD_CANCEL})
            Enable(code, false);
        FriendRename(record->friendId, name);
    }

    void OnAnswered(const UiMsgFriendRenamed& answer) {
        if (!answer.result) return FrameDestroy(m_frameId);
        Enable(CHILD_NEW, true);
        Enable(CHILD_CANCEL, true);
        ShowError(CommCliGetErrorTextId(answer.result), answer.name);
    }

    void Arrange(CUiRoom& room) override {
        constexpr f32 FIELD_WIDTH = 250, BUTTON_WIDTH = 110;
        room.FitWidth(0, FIELD_WIDTH);
        room.Top(CHILD_OLD_LABEL);
        room.Gap(1);
        room.Top(CHILD_OLD, {.width = FIELD_WIDTH});
        room.Gap(10);
        room.Top(CHILD_NEW_LABEL);
        room.Gap(1);
        room.Top(CHILD_NEW, {.width = FIELD_WIDTH});
        room.Gap(4);
        room.Top(CHILD_ERROR);
        room.Gap(IsShown(CHILD_ERROR) ? 4 : 11);
        room.Left(CHILD_OK, {.width = BUTTON_WIDTH});
        room.Inset(5, FRAME_MARGIN_LEFT);
        room.Left(CHILD_CANCEL, {.width = BUTTON_WIDTH});
        room.EndRow(FRAME_MARGIN_TOP | FRAME_MARGIN_CENTER);
    }

    GameKey m_userGuid;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_FRIEND_RENAMED, &CFriendRename::OnAnswered>()};
};

}  // namespace

u32 GmFriendRenameDlgProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CFriendRename>(hdr, msg, out);
}
