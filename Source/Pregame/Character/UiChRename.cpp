/*
 * Runs two dialogs that ask for a new character name and send it to the server. Their common base
 * keeps the old and new names, decides when the confirm button is enabled, and carries the request
 * from Send to the answer in OnFrameNet. While a request runs the dialog is disabled and a wait
 * child offers to cancel it. Success closes the dialog, while an error leaves it open for another
 * try. The paid variant also wants the old name typed, a rename left on the account, and a yes to
 * a last question.
 */
#include "Pregame/Character/UiChRename.h"

#include <utility>

#include "Base/Str.h"
#include "Frame/Controls/CtlImageList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Net/NetCharacter.h"
#include "Net/NetEvent.h"
#include "Net/NetLogin.h"
#include "Pregame/Character/ChDialog.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlEdit.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Controls/UiNameCreator.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiError.h"
#include "Ui/Dialog/DlgNetCancel.h"

namespace {

constexpr f32 MAX_WIDTH = 450, BUTTON_WIDTH = 100;

// ---- What both have: buttons, a field for the new name, and the request ----

class CRename : public CUiCtl {
protected:
    // Derived dialogs number their own children from CHILD_EX, so that they can't collide with
    // these four.
    enum EChild : i32 { CHILD_CANCEL = 0, CHILD_CONFIRM = 1, CHILD_WAIT = 2, CHILD_ERROR = 3, CHILD_EX = 4 };

    // The field's number differs between the dialogs, 4 in one and 5 in the other, so each passes
    // its own. The event and the request must belong together, or the answer would be ignored.
    CRename(i32 nameChild, ENetEvent event, ENetRequest request)
        : m_nameChild(nameChild), m_event(event), m_request(request) {}

    virtual void OnUpdate() {}                       // before the buttons
    virtual bool IsAllowed() const { return true; }  // besides the name
    virtual void OnConfirm() { Send(); }

    // Has to run before the derived class creates its texts, since these take the old name from
    // GetNames.
    void Init(FrameParam createParam) {
        constexpr u32 TEXT_CANCEL_RENAME = 444, TEXT_RENAME = 445;
        const struct { const char16_t* createParam; } msg{createParam.As<const char16_t>()};
        ASSERT(msg.createParam);
        StrCopy(m_names.oldName, msg.createParam, arrsize(m_names.oldName));
        AddButton(CHILD_CANCEL, TEXT_CANCEL_RENAME, CTL_BTN_STYLE_ASPECT_4_5 | CTL_BTN_STYLE_KEY_9);
        AddButton(CHILD_CONFIRM, TEXT_RENAME, CTL_BTN_STYLE_ASPECT_4_5 | CTL_BTN_STYLE_KEYS_ALT);
    }

    // Brings the buttons in line with the dialog's state, and is called after whatever can change
    // it: a field, the end of creation, or enabling. OnUpdate is left out while the dialog is
    // disabled.
    void Update() {
        const bool isEnabled = FrameIsEnabled(m_frameId);
        Enable(CHILD_CANCEL, isEnabled);
        if (isEnabled) OnUpdate();
        Enable(CHILD_CONFIRM, isEnabled && IsAllowed() && IsNameNew());
    }

    bool IsNameNew() const {
        const FrameId id = Child(m_nameChild);
        // Without the field the answer is no, so Update may be called before the children exist.
        if (!id || !UiNameCreatorIsValid(id)) return false;
        char16_t name[NET_NAME_CHARS];
        UiNameCreatorGetName(id, name, arrsize(name));
        // StrCmp gives 0 for equal strings, so an unchanged name doesn't count as new.
        return StrCmp(name, m_names.oldName);
    }

    void Send() {
        // The new name is kept in the member because an error message needs it after the answer
        // has come.
        UiNameCreatorGetName(Child(m_nameChild), m_names.newName, arrsize(m_names.newName));
        // Blocks a second confirmation and changes to the fields until OnFrameNet enables the
        // dialog again.
        FrameEnable(m_frameId, false);
        FrameCreate(m_frameId, 0, CHILD_WAIT, DlgNetCancelProc);
        const auto rename =
            m_request == NET_REQUEST_CHARACTER_RENAME ? NetGameClientCharacterRename : NetGameClientCharacterPaidRename;
        rename(m_names.oldName, m_names.newName);
    }

    const CharacterNames& GetNames() const { return m_names; }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == m_nameChild && notify.notifyId == NAME_CREATOR_NOTIFY_CHANGED) return Update();
        // This just asks for the cancellation. The wait child stays until the event arrives, as
        // the rename may still have gone through.
        if (notify.childCode == CHILD_WAIT && notify.notifyId == DLG_MSG_NOTIFY_BTN_2)
            return NetGameClientCancel(m_request);
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        if (notify.childCode == CHILD_CONFIRM) OnConfirm();
        if (notify.childCode == CHILD_CANCEL) Close(CH_RENAME_NOTIFY_CANCEL);
    }

private:
    void Close(u32 notifyId) {
        // The receiver of the notification may destroy this dialog, and the object with it. The id
        // is therefore copied first, and no member is touched afterwards.
        const FrameId frameId = m_frameId;
        FrameNotify(frameId, notifyId);
        if (FrameIsValid(frameId)) FrameDestroy(frameId);
    }

    void OnFrameEnable(bool isEnabled) override {
        if (const FrameId id = Child(m_nameChild)) FrameEnable(id, isEnabled);
        Update();
    }

    void OnFrameNet(const FrameMsgNet& net) override {
        if (net.code != m_event) return;
        const auto& renamed = *static_cast<const NetCharacterRenamed*>(net.data);
        if (StrCmp(renamed.oldName, m_names.oldName)) return;  // cancelled, but done all the same
        // Taken out of the event before frames are destroyed and enabled, so that nothing below
        // depends on its data.
        const u32 result = renamed.result;
        if (const FrameId id = Child(CHILD_WAIT)) FrameDestroy(id);
        // Comes before the result is looked at, so that after an error or a cancellation the
        // player can edit the name and confirm again.
        FrameEnable(m_frameId, true);
        if (result == NET_SUCCESS) {
            Close(CH_RENAME_NOTIFY_DONE);
        } else if (result != NET_CANCELLED) {
            // A cancellation falls through both conditions: the dialog stays open without a
            // message.
            UiErrorShowNet(m_frameId, CHILD_ERROR, m_event, {.code = result, .name = m_names.newName});
        }
    }

    const i32 m_nameChild;
    const ENetEvent m_event;
    const ENetRequest m_request;
    CharacterNames m_names{};

public:
    // Both dialogs inherit this table, so the server's answer reaches the same handler in either.
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_NET, &CRename::OnFrameNet>()};
};

// ---- For a character that must have a new name ----

class CUiChRename : public CRename {
public:
    CUiChRename() : CRename(CHILD_NAME, NET_EVENT_CHARACTER_RENAMED, NET_REQUEST_CHARACTER_RENAME) {}

private:
    enum EChild : i32 { CHILD_NAME = CHILD_EX, CHILD_TEXT };

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_EXPLANATION = 446;
        Init(createParam);
        FrameSetFocus(
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_NAME, UiNameCreatorProc, NAME_CREATOR_CHARACTER));
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_TEXT, CtlTextProc,
                    TextEncodeIdArgs(TEXT_EXPLANATION, {{TEXT_STR1, GetNames().oldName}}));
        // Runs once the children are there and sets the first state of the confirm button.
        Update();
    }

    void Arrange(CUiRoom& room) override {
        const f32 gap = FrameGetTextHeight(m_frameId) / 2;
        room.FitWidth(0, MAX_WIDTH);
        room.Top(CHILD_TEXT);
        room.Gap(gap);
        room.Top(CHILD_NAME);
        room.Gap(gap);
        ChDialogPlaceButtons(room, CHILD_CONFIRM, CHILD_CANCEL, BUTTON_WIDTH, gap);
    }
};

// ---- With a bought one ----

constexpr u32 IMAGE_YES = 1, IMAGE_NO = 3;

// Asks for the old name as well, as a safeguard before a bought rename is used up. The base does
// the sending; this class adds conditions and the question.
class CUiChPaidRename : public CRename {
public:
    CUiChPaidRename() : CRename(CHILD_NAME, NET_EVENT_CHARACTER_PAID_RENAME, NET_REQUEST_CHARACTER_PAID_RENAME) {}

private:
    enum EChild : i32 {
        CHILD_OLD_NAME = CHILD_EX,
        CHILD_NAME,
        CHILD_TEXT,
        CHILD_OLD_NAME_LABEL,
        CHILD_NAME_LABEL,
        CHILD_LEFT_ICON,
        CHILD_LEFT_TEXT,
        CHILD_MATCH_ICON,
        CHILD_MATCH_TEXT,
        CHILD_QUESTION,
    };

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_EXPLANATION = 87530, TEXT_OLD_NAME = 87531, TEXT_NEW_NAME = 87532, TEXT_NONE_LEFT = 87733,
                      TEXT_SOME_LEFT = 87734;
        Init(createParam);
        // Used for the texts and the icon, which stay as they are created. IsAllowed asks for the
        // number again whenever the buttons are updated.
        const u32 left = ChGetRenamesLeft();
        ChDialogAddNameEdit(m_frameId, CHILD_OLD_NAME);
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_NAME, UiNameCreatorProc, NAME_CREATOR_CHARACTER);
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_TEXT, CtlTextMlProc,
                    TextEncodeIdArgs(TEXT_EXPLANATION, {{TEXT_STR1, GetNames().oldName}, {TEXT_NUM1, left}}));
        AddText(CHILD_OLD_NAME_LABEL, TEXT_OLD_NAME);
        AddText(CHILD_NAME_LABEL, TEXT_NEW_NAME);
        AddIcon(CHILD_LEFT_ICON, left ? IMAGE_YES : IMAGE_NO);
        AddText(CHILD_LEFT_TEXT, left ? TEXT_SOME_LEFT : TEXT_NONE_LEFT, {.styles = CTLTEXT_STYLE_VCENTER});
        // This icon and the text beside it are placeholders: Update, at the end, sets both by
        // comparing the typed old name.
        AddIcon(CHILD_MATCH_ICON, IMAGE_NO);
        AddText(CHILD_MATCH_TEXT, TEXT_NEW_NAME, {.styles = CTLTEXT_STYLE_VCENTER});
        Update();
    }

    void Arrange(CUiRoom& room) override {
        constexpr f32 EDIT_WIDTH = 250;
        const f32 gap = FrameGetTextHeight(m_frameId) / 2;
        // Puts an icon and its text side by side and closes the row, so that what follows starts
        // below them.
        const auto placeRow = [&](i32 icon, i32 text) {
            room.Left(icon);
            room.Left(text);
            room.EndRow(FRAME_MARGIN_TOP);
            room.Gap(gap);
        };
        room.FitWidth(0, MAX_WIDTH);
        room.Top(CHILD_TEXT);
        room.Gap(gap);
        placeRow(CHILD_LEFT_ICON, CHILD_LEFT_TEXT);
        room.TopNarrow(CHILD_OLD_NAME_LABEL);
        room.Gap(gap);
        room.TopNarrow(CHILD_OLD_NAME, {.width = EDIT_WIDTH});
        room.Gap(gap);
        placeRow(CHILD_MATCH_ICON, CHILD_MATCH_TEXT);
        room.TopNarrow(CHILD_NAME_LABEL);
        room.Gap(gap);
        room.Top(CHILD_NAME);
        room.Gap(gap);
        ChDialogPlaceButtons(room, CHILD_CONFIRM, CHILD_CANCEL, BUTTON_WIDTH, gap);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // What belongs to this dialog alone is taken first; the new name, the wait child and the
        // buttons are left to the base.
        if (notify.childCode == CHILD_OLD_NAME && notify.notifyId == CTL_EDIT_NOTIFY_CHANGED) return Update();
        // Button 6 is the yes. The no needs no action here, because nothing has been sent yet.
        if (notify.childCode == CHILD_QUESTION && notify.notifyId == DLG_MSG_NOTIFY_BTN_6) return Send();
        CRename::OnFrameNotify(notify);
    }

    void AddIcon(i32 child, u32 image) {
        const CtlImageListImage icon{sm_imageList, image};
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, child, CtlImageListProc, &icon);
    }

    bool IsConfirmed() const { return ChDialogIsNameTyped(Child(CHILD_OLD_NAME), GetNames().oldName); }
    // A matching old name isn't enough: with no renames left the confirm button stays disabled.
    bool IsAllowed() const override { return IsConfirmed() && ChGetRenamesLeft(); }

    void OnUpdate() override {
        constexpr u32 TEXT_DIFFERS = 87735, TEXT_MATCHES = 87736;
        const FrameId textId = Child(CHILD_MATCH_TEXT);
        if (!textId) return;  // is being created
        const bool isConfirmed = IsConfirmed();
        CtlImageListSetImageIndex(Child(CHILD_MATCH_ICON), isConfirmed ? IMAGE_YES : IMAGE_NO);
        CtlTextSetCodedText(textId, TextEncodeId(isConfirmed ? TEXT_MATCHES : TEXT_DIFFERS));
    }

    // Replaces the base's immediate Send: the request goes out when the question is answered with
    // yes.
    void OnConfirm() override {
        constexpr u32 TEXT_QUESTION = 87755;
        const FrameId id = FrameCreate(
            m_frameId, FRAME_STYLE_POPUP | DLG_MSG_STYLE_IMAGE_1 | DLG_MSG_STYLE_BTN_4 | DLG_MSG_STYLE_BTN_6,
            CHILD_QUESTION, UiCtlDlgMsgProc, TextEncodeId(TEXT_QUESTION));
        FrameSubclass(id, UiCtlDlgProc);
        DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_6, TextEncodeId(TEXT_YES));
        DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_4, TextEncodeId(TEXT_NO));
    }

    // Shared by all dialogs of this class, so Register has to run before one is created.
    static inline HFrameImageList sm_imageList;

public:
    static void Register() {
        constexpr u32 FILE_SIGNS = 157942;
        // Pieces of 32 by 32 from a picture of 64 by 64 make four, from which IMAGE_YES and
        // IMAGE_NO choose.
        sm_imageList = UiCutImages(FILE_SIGNS, {64, 64}, {32, 32}, 4);
    }
    // The exchange empties the member, so no closed handle stays behind in it.
    static void Unregister() { HandleClose(std::exchange(sm_imageList, {})); }
};

}  // namespace

u32 UiChRenameProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CUiChRename>(hdr, msg, out);
}

u32 UiChPaidRenameProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CUiChPaidRename>(hdr, msg, out);
}

u32 ChGetRenamesLeft() {
    constexpr u32 FEATURE_RENAMES = 89;
    const u32 bought = NetGameClientAccountGetFeature(FEATURE_RENAMES), used = NetGameClientAccountGetRenamesUsed();
    // The comparison keeps the unsigned subtraction from wrapping: 2 bought and 3 used give 0, not
    // 4294967295.
    return bought > used ? bought - used : 0;
}
