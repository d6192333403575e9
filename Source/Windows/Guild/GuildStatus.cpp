#include "Frame/Controls/CtlEdit.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlView.h"
#include "Text/ConstFont.h"
#include "Ui/Controls/GmCtlEditReleaseFocus.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Windows/Guild/GuildUiInternal.h"

// The page of the message of the day and of the guild's history.

namespace {

class CGuildMotd : public CUiCtl {
    enum EChild : i32 { CHILD_TITLE, CHILD_AUTHOR, CHILD_MESSAGE, CHILD_EDIT, CHILD_CANCEL, CHILD_SUBMIT };
    static constexpr u32 MESSAGE_CHARS = 256;

    static bool MayEdit() { return GuildCliGetPlayerRank() >= GUILD_RANK_OFFICER; }

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_EDIT = 18, TEXT_TITLE = 580;
        constexpr u32 EDIT_STYLES = CTL_EDIT_STYLE_ENABLE_IME | CTL_EDIT_STYLE_NO_SCROLLBAR | CTL_EDIT_STYLE_MULTILINE |
                                    CTL_EDIT_STYLE_NO_NEWLINE;
        GuildUiCreateLine(m_frameId, CHILD_TITLE, u"TxtTitle", TEXT_STYLE_HEADER_2, TextEncodeId(TEXT_TITLE));
        m_authorId =
            GuildUiCreateLine(m_frameId, CHILD_AUTHOR, u"TxtAuthor", TEXT_STYLE_BODY, nullptr, CTLTEXT_STYLE_RIGHT);
        m_editId = FrameCreate(m_frameId, EDIT_STYLES, CHILD_MESSAGE, GmCtlEditReleaseFocusProc, {}, u"EditMessage");
        CtlEditSetMaxChars(m_editId, MESSAGE_CHARS);
        GuildUiCreateButton(m_frameId, CHILD_EDIT, u"BtnEdit", TEXT_EDIT);
        GuildUiCreateButton(m_frameId, CHILD_CANCEL, u"BtnCancel", TEXT_CANCEL);
        GuildUiCreateButton(m_frameId, CHILD_SUBMIT, u"BtnSubmit", TEXT_OK);
        FrameSetForm(m_frameId, u"GuildMotd");
        Reload(false);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_MESSAGE && m_isEditing) {
            if (notify.notifyId == CTL_EDIT_NOTIFY_ENTER) Submit();
            if (notify.notifyId == CTL_EDIT_NOTIFY_ESCAPE) Reload(false);
        } else if (notify.childCode >= CHILD_EDIT && notify.notifyId == CTL_BTN_NOTIFY_CLICK) {
            if (notify.childCode == CHILD_SUBMIT) return Submit();
            Reload(notify.childCode == CHILD_EDIT);
        }
    }

    void OnChanged() {
        if (!m_isEditing || !MayEdit()) Reload(false);
    }
    void Reload(bool isEditing) {
        CtlEditSetText(m_editId, GuildCliGetMotd());
        SetMode(isEditing, GuildCliGetMotdAuthor());
    }
    void Submit() {
        char16_t text[MESSAGE_CHARS];
        CtlEditGetText(m_editId, MESSAGE_CHARS, text);
        GuildCliSetMotd(text, 0);
        SetMode(false, *text ? GuildCliGetPlayerName() : nullptr);
    }
    void SetMode(bool isEditing, const char16_t* author) {
        constexpr u32 TEXT_EDITING = 578, TEXT_AUTHOR = 579;
        m_isEditing = isEditing;
        for (const i32 code : {CHILD_EDIT, CHILD_CANCEL, CHILD_SUBMIT}) {
            FrameShow(Child(code), MayEdit());
            Enable(code, MayEdit() && isEditing != (code == CHILD_EDIT));
        }
        CtlEditSetReadOnly(m_editId, !isEditing);
        if (isEditing || FrameHasFocus(m_editId)) FrameSetFocus(isEditing ? m_editId : 0);
        const u32 line = isEditing ? TEXT_EDITING : author && *author ? TEXT_AUTHOR : TEXT_EMPTY;
        CtlTextSetCodedText(m_authorId, GuildUiAbout(line, author));
    }

    FrameId m_authorId = 0, m_editId = 0;
    bool m_isEditing = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_GUILD_MOTD_CHANGED, &CGuildMotd::OnChanged>(),
                                             UiOn<UI_MSG_GUILD_RANK_CHANGED, &CGuildMotd::OnChanged>()};
};

struct CHistoryEntry : CUiCtl {
    static constexpr FrameMsgProc BASE = CtlTextProc;
    void OnFrameGetInsets(Rect4f& insets) override { insets = {0, 4, 0, 4}; }
};

class CGuildHistory : public CUiCtl {
    enum EChild : i32 { CHILD_TITLE, CHILD_EVENTS };

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_TITLE = 577;
        GuildUiCreateLine(m_frameId, CHILD_TITLE, u"TxtTitle", TEXT_STYLE_HEADER_2, TextEncodeId(TEXT_TITLE));
        const CtlViewChildCreate page{0, CtlFrameListProc, {}};
        m_listId =
            FrameCreate(m_frameId, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, CHILD_EVENTS, UiCtlViewProc, &page, u"ListEvents");
        FrameSetForm(m_frameId, u"GuildHistory");
        while (const GuildHistoryEvent* const event = GuildCliGetHistoryEvent(m_count))
            Add(*event);
    }
    void OnEvent(const UiMsgGuildHistory& added) { Add(*added.event); }
    void Add(const GuildHistoryEvent& event) {
        constexpr u32 TEXT_EVENT = 31279;
        const char16_t* const text = *event.text ? event.text : TextEncodeId(TEXT_UNKNOWN);
        CtlFrameListAddItem(
            m_listId, 0, m_count, UiCtlProc<CHistoryEntry>,
            TextEncodeIdArgs(TEXT_EVENT, {{TEXT_CODED1, GuildUiFormatDate(event.date)}, {TEXT_CODED2, text}}));
        CtlFrameListMoveItem(m_listId, m_count++, CTL_FRAME_LIST_FIRST);
    }

    FrameId m_listId = 0;
    u32 m_count = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_GUILD_HISTORY_ADD, &CGuildHistory::OnEvent>()};
};

class CGuildStatusPage : public CUiCtl {
    enum EChild : i32 { CHILD_MOTD, CHILD_HISTORY };

    void OnFrameCreate(FrameParam) override {
        FrameSubclass(FrameCreate(m_frameId, 0, CHILD_MOTD, UiCtlProc<CGuildMotd>, {}, u"MOTD"), UiCtlPanelProc);
        FrameSubclass(FrameCreate(m_frameId, 0, CHILD_HISTORY, UiCtlProc<CGuildHistory>, {}, u"History"),
                      UiCtlPanelProc);
        FrameSetForm(m_frameId, u"GuildStatus");
    }
};

}  // namespace

u32 GuildStatusPageProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGuildStatusPage>(hdr, msg, out);
}
