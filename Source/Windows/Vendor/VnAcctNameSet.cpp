#include <string>
#include <vector>

#include "Frame/Controls/CtlDef.h"
#include "Game/Char/CharCli.h"
#include "Game/Chat/ChatFilter.h"
#include "Game/Chat/CommCli.h"
#include "Game/Mission/MsCli.h"
#include "Net/NetCharacter.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlEdit.h"
#include "Windows/Vendor/VnFrame.h"
#include "Windows/Vendor/VnPage.h"

// The player chooses which of his characters gives the account its name, and types that name once more.

namespace {

constexpr u32 TEXT_CONFIRM = 58766, TEXT_HELP = 58767, TEXT_TYPE_IT = 58768, TEXT_DONE = 58769, TEXT_CURRENT = 63278;

bool IsAccountName(const std::u16string& name) {
    const CharAccountName* const account = CharCliGetAccountNameData();
    return account && account->name && name == account->name;
}

// ---- A name in the list; the create parameter points to it ----

class CNameEntry : public CUiRow {
    enum EChild : i32 { CHILD_NAME = 1, CHILD_CURRENT };

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 STYLES = CTLTEXT_STYLE_VCENTER | FRAME_STYLE_FILL;
        const auto& name = *createParam.As<const std::u16string>();
        CtlTextSetText(AddText(CHILD_NAME, TEXT_EMPTY, {.color = UI_COLOR_TEXT, .styles = STYLES}), name.c_str());
        if (IsAccountName(name))
            AddText(CHILD_CURRENT, TEXT_CURRENT,
                    {.textStyle = TEXT_STYLE_BODY_DEEMPHASIS, .styles = STYLES | CTLTEXT_STYLE_RIGHT});
    }
    void OnSelect() override { CtlTextSetColor(Child(CHILD_NAME), IsSelected() ? &UI_COLOR_SELECTED : &UI_COLOR_TEXT); }
    void OnFrameGetInsets(Rect4f& insets) override { insets = {VN_GAP, 0, VN_GAP, 0}; }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        constexpr f32 HEIGHT = 32;
        *measure.size = {measure.maxSize.width, HEIGHT};
    }
};

// ---- The dialog in which it is typed; the same create parameter ----

enum EConfirmNotify : u32 { CONFIRM_NOTIFY_YES = FRAME_NOTIFY_EX, CONFIRM_NOTIFY_NO };

class CConfirm : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = CtlDefDlgProc;

private:
    enum EChild : i32 { CHILD_TEXT, CHILD_EDIT, CHILD_CONFIRM, CHILD_CANCEL };

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 EDIT_STYLES = CTL_EDIT_STYLE_ALPHA | CTL_EDIT_STYLE_NUMERIC | CTL_EDIT_STYLE_MULTIWORD |
                                    CTL_EDIT_STYLE_LOWERCASE | CTL_EDIT_STYLE_UPPERCASE | CTL_EDIT_STYLE_ENABLE_IME;
        m_name = *createParam.As<const std::u16string>();
        FrameCreate(m_frameId, 0, CHILD_TEXT, CtlTextMlProc,
                    TextEncodeIdArgs(TEXT_TYPE_IT, {{TEXT_STR1, m_name.c_str()}}), u"TxtPrompt");
        const FrameId editId = FrameCreate(m_frameId, EDIT_STYLES, CHILD_EDIT, UiCtlEditProc, {}, u"EditName");
        CtlEditSetMaxChars(editId, NET_NAME_CHARS);
        FrameCreate(m_frameId, CTL_BTN_STYLE_NO_BOX | CTL_BTN_STYLE_KEYS_ALT | FRAME_STYLE_DISABLED, CHILD_CONFIRM,
                    UiCtlBtnProc, TextEncodeId(TEXT_CONFIRM), u"BtnConfirm");
        FrameCreate(m_frameId, CTL_BTN_STYLE_NO_BOX | CTL_BTN_STYLE_KEY_9, CHILD_CANCEL, UiCtlBtnProc,
                    TextEncodeId(TEXT_CANCEL), u"BtnCancel");
        FrameSetForm(m_frameId, u"VnAcctNameSet-Confirm");
        FrameSetFocus(editId);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_EDIT && notify.notifyId == CTL_EDIT_NOTIFY_CHANGED) {
            char16_t text[NET_NAME_CHARS];
            CtlEditGetText(notify.frameId, arrsize(text), text);
            Enable(CHILD_CONFIRM, m_name == text);
        } else if (notify.childCode >= CHILD_CONFIRM && notify.notifyId == CTL_BTN_NOTIFY_CLICK) {
            FrameNotify(m_frameId, notify.childCode == CHILD_CONFIRM ? CONFIRM_NOTIFY_YES : CONFIRM_NOTIFY_NO);
        }
    }

    std::u16string m_name;
};

// ---- The page ----

std::vector<std::u16string> GetNames() {
    std::vector<std::u16string> names;
    CharacterInfo character;
    for (u32 index = 0; NetGameClientCharacterEnum(index, &character); ++index)
        if (character.state == CHARACTER_LISTED) names.emplace_back(character.characterName);
    if (const char16_t* const charName = CharCliPlayerGetName(MissionCliGetPlayerId())) {
        char16_t plain[NET_NAME_CHARS];
        CtCopyPlainName(plain, charName, arrsize(plain));
        if (!std::ranges::count(names, plain)) names.emplace_back(plain);
    }
    std::ranges::sort(names);
    return names;
}

enum EChild : i32 { CHILD_HELP, CHILD_LIST, CHILD_EXIT, CHILD_CONFIRM, CHILD_DIALOG, CHILD_NOTICE };

class CAcctNameSetPage : public CVnPage {
public:
    CAcctNameSetPage()
        : CVnPage({CHAR_TRANSACTION_ACCT_NAME_SET, CHILD_CONFIRM, CHILD_EXIT, CHILD_NOTICE, VN_SOUND_NONE}) {}

private:
    void OnOpen(const CharTransactionService&) override {
        AddText(CHILD_HELP, TEXT_HELP);
        CreateButtons(TEXT_CONFIRM);
        const FrameId listId = AddList(CHILD_LIST);
        m_names = GetNames();
        for (u32 index = 0; index < m_names.size(); ++index)
            CtlFrameListAddItem(listId, 0, index, UiCtlProc<CNameEntry>, &m_names[index]);
    }

    const std::u16string& GetSelected() const { return m_names[VnListGetSelection(Child(CHILD_LIST))]; }
    void UpdateButton() const { EnableAccept(!m_isIssued && !Child(CHILD_DIALOG) && !IsAccountName(GetSelected())); }

    void OnAccept() override {
        const FrameId id = FrameCreate(m_frameId, FRAME_STYLE_MODAL | FRAME_STYLE_POPUP, CHILD_DIALOG,
                                       UiCtlProc<CConfirm>, &GetSelected());
        FrameSubclass(id, UiCtlDlgProc);
        UpdateButton();
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_LIST) {
            if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_SELECT) UpdateButton();
            if (UiRowIsActivated(notify)) PressAccept();
        } else if (notify.childCode != CHILD_DIALOG) {
            CVnPage::OnFrameNotify(notify);
        } else if (notify.notifyId == CONFIRM_NOTIFY_YES || notify.notifyId == CONFIRM_NOTIFY_NO) {
            FrameDestroy(notify.frameId);
            if (notify.notifyId == CONFIRM_NOTIFY_YES) {
                m_pendingName = GetSelected();
                m_isIssued = CharCliTransactionSetName(m_traits.service, m_pendingName.c_str());
            }
            UpdateButton();
        }
    }
    void OnFailed(u32) override { UpdateButton(); }
    void OnDone() override {
        CommCliPostCodedText(COMM_SYSTEM, TextEncodeIdArgs(TEXT_DONE, {{TEXT_STR1, m_pendingName.c_str()}}));
        Close();
    }

    void Arrange(CUiRoom& room) override {
        room.Top(CHILD_HELP);
        room.Gap(VN_GAP);
        PlaceButtons(room);
        room.Rest(CHILD_LIST);
    }

    std::vector<std::u16string> m_names;  // by the codes of their rows
    std::u16string m_pendingName;
};

}  // namespace

u32 VnAcctNameSetProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAcctNameSetPage>(hdr, msg, out);
}
