#include "Base/Str.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Chat/CommCli.h"
#include "Game/UiMsg.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlEdit.h"
#include "Ui/Controls/UiCtlPage.h"
#include "Ui/Controls/UiCtlTip.h"
#include "Ui/Core/UiTip.h"
#include "Windows/Template/TemplatesInternal.h"

// The dialogs around a list of templates: to load one, to save one, and to rename or delete them.

namespace {

enum EDialogText : u32 {
    TEXT_CLOSE = 40,
    TEXT_LOADED = 50524,
    TEXT_SAVED = 50529,
    TEXT_LOAD_BAD_CODE = 54096,
    TEXT_LOAD_BAD_FILE = 54097,
    TEXT_LOAD_FAILED = 54098,
    TEXT_TARGET_GONE = 54099,
    TEXT_DELETE_BAD_FILE = 54100,
    TEXT_DELETE_FAILED = 54101,
    TEXT_DELETED = 54102,
    TEXT_SAVE_BAD_FILE = 54103,
    TEXT_SAVE_FAILED = 54104,
    TEXT_DELETE = 54202,
    TEXT_EQUIPMENT_TAB = 54205,
    TEXT_SKILLS_TAB = 54206,
    TEXT_SOURCE_GONE = 55528,
    TEXT_RELOAD = 59046,
    TEXT_OPEN = 59775,
    TEXT_RENAME = 63266,
    TEXT_NEW_NAME = 63267,
    TEXT_RENAME_TITLE = 63268,
    TEXT_RENAMED = 63269,
    TEXT_RENAME_FAILED = 63270,
};
constexpr GrColor COLOR_GONE = 0xFFFC423B;
constexpr f32 MIN_LIST_HEIGHT = 120;

void Report(u32 text, TextParams params) {
    CommCliPostCodedText(COMM_SYSTEM, TextEncodeIdArgs(text, params));
}

u32 ChooseText(u32 result, u32 success, u32 badFile, u32 other) {
    return result == ACCOUNT_TEMPLATE_SUCCESS ? success : result == ACCOUNT_TEMPLATE_BAD_FILE ? badFile : other;
}

// A list above a row of buttons. While a folder is selected, the main button gives way to one that opens it. One that
// leads out of it is another button, so that a double click doesn't come back at once.
class CBrowser : public CTemplatesDialog {
public:
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.frameId == m_listId && notify.notifyId >= FRAME_NOTIFY_EX) {
            if (notify.notifyId == TEMPLATES_LIST_NOTIFY_ACTIVATE) return OnActivate();
            return OnSelectionChanged();
        }
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        switch (notify.childCode) {
            case TEMPLATES_CHILD_CLOSE:
                return Close();
            case TEMPLATES_CHILD_MAIN:
                return OnMain();
            case TEMPLATES_CHILD_OPEN:
            case TEMPLATES_CHILD_BACK:
                return (void)FrameSendMsg(m_listId, TEMPLATES_LIST_MSG_OPEN_FOLDER);
            case TEMPLATES_CHILD_RELOAD:
                return (void)FrameSendMsg(m_listId, TEMPLATES_LIST_MSG_RELOAD);
        }
    }

protected:
    virtual void OnMain() = 0;
    virtual void Update() = 0;
    virtual void OnSelectionChanged() { Update(); }
    virtual void OnActivate() { PressMain(); }
    virtual void Close() { FrameClose(m_frameId); }

    void CreateBrowser(const UiMsgTemplateLoad& target, u32 mainText, u32 closeText) {
        CreateButton(TEMPLATES_CHILD_CLOSE, closeText);
        CreateButton(TEMPLATES_CHILD_MAIN, mainText);
        CreateButton(TEMPLATES_CHILD_OPEN, TEXT_OPEN);
        CreateButton(TEMPLATES_CHILD_BACK, TEXT_BACK);
        CreateButton(TEMPLATES_CHILD_RELOAD, TEXT_RELOAD);
        m_listId = FrameCreate(m_frameId, 0, TEMPLATES_CHILD_LIST, TemplatesListProc, &target);
    }
    void CreateSummary() const {
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT | TEMPLATES_SUMMARY_STYLE_CODE_BUTTON, TEMPLATES_CHILD_SUMMARY,
                    TemplatesSummaryProc);
    }
    void SayHeroIsGone(u32 text, const std::u16string& codedName) const {
        const FrameId noticeId = UiCreatePassive(
            m_frameId, FRAME_STYLE_FILL | CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER, TEMPLATES_CHILD_POPUP,
            CtlTextProc, TextEncodeIdArgs(text, {{TEXT_CODED1, codedName.c_str()}}), 1);
        FrameSubclass(noticeId, UiCtlTipProc);
        CtlTextSetColor(noticeId, &COLOR_GONE);
        FrameSendMsg(m_listId, TEMPLATES_LIST_MSG_SET_AGENT, 0);
    }

    TemplatesSelection GetSelection() const {
        TemplatesSelection selection;
        FrameSendMsg(m_listId, TEMPLATES_LIST_MSG_GET_SELECTION, {}, &selection);
        return selection;
    }
    std::u16string GetPath() const {
        std::u16string path;
        FrameSendMsg(m_listId, TEMPLATES_LIST_MSG_GET_PATH, {}, &path);
        return path;
    }

    void UpdateButtons(bool isMainEnabled) const {
        const TemplatesSelection selection = GetSelection();
        FrameShow(Child(TEMPLATES_CHILD_MAIN), selection.isTemplate);
        Enable(TEMPLATES_CHILD_MAIN, selection.isTemplate && isMainEnabled);
        FrameShow(Child(TEMPLATES_CHILD_OPEN), !selection.isTemplate && selection.id);
        FrameShow(Child(TEMPLATES_CHILD_BACK), !selection.isTemplate && !selection.id);
        FrameInvalidateLayout(m_frameId);
    }
    void PressMain() const {
        for (const i32 code : {TEMPLATES_CHILD_MAIN, TEMPLATES_CHILD_OPEN, TEMPLATES_CHILD_BACK}) {
            const FrameId buttonId = Child(code);
            if (!FrameIsShown(buttonId)) continue;
            if (FrameIsEnabled(buttonId)) CtlBtnClick(buttonId);
            return;
        }
    }

    void ArrangeBrowser(CUiRoom& room) const {  // its buttons
        room.BottomLeft(TEMPLATES_CHILD_RELOAD);
        ArrangeButtons(room,
                       {TEMPLATES_CHILD_CLOSE, TEMPLATES_CHILD_MAIN, TEMPLATES_CHILD_OPEN, TEMPLATES_CHILD_BACK,
                        TEMPLATES_CHILD_SECOND});
        room.Inset(2, FRAME_MARGIN_BOTTOM);
    }
    void ArrangeList(CUiRoom& room) const {  // the window grows to leave it some room
        room.Inset(3, FRAME_MARGIN_BOTTOM);
        if (!room.IsMeasuring())
            FrameSetDefSize(m_frameId, {0, static_cast<i16>(room.GetUsed().height + MIN_LIST_HEIGHT)});
        room.Rest(TEMPLATES_CHILD_LIST);
    }

    FrameId m_listId = 0;
};

// ---- Loading ----

class CTemplatesLoad : public CBrowser {
public:
    void OnFrameCreate(FrameParam createParam) override {
        ASSERT(createParam);
        m_target = *createParam.As<const UiMsgTemplateLoad>();
        const char16_t* name = m_target.agentId ? CharCliAgentGetName(m_target.agentId) : nullptr;
        m_targetName = name ? name : TextEncodeId(TEXT_UNKNOWN);
        CreateSummary();
        CreateBrowser(m_target, TEXT_LOAD, TEXT_CANCEL);
        Update();
    }
    void OnHeroRemoved(const CharHero& hero) {
        if (!m_target.agentId || hero.agentId != m_target.agentId) return;
        m_target.agentId = 0;
        SayHeroIsGone(TEXT_TARGET_GONE, m_targetName);
        Update();
    }
    void Arrange(CUiRoom& room) override {
        ArrangeBrowser(room);
        room.Bottom(TEMPLATES_CHILD_SUMMARY);
        ArrangeList(room);
    }

private:
    void Update() override {
        const u32 templateId = GetSelection().GetTemplate();
        TemplatesSummaryShow(Child(TEMPLATES_CHILD_SUMMARY), {templateId, m_target.agentId});
        TemplateData data;
        const bool isRead = templateId && data.Load(templateId) == ACCOUNT_TEMPLATE_SUCCESS;
        UpdateButtons(isRead && TemplatesCanApplyNow(m_target.agentId, data));
        FrameClearTip(Child(TEMPLATES_CHILD_MAIN));
        if (!isRead) return;
        if (const char16_t* error = TemplatesErrorText(m_target.agentId, TemplatesCanApply(m_target.agentId, data)))
            UiTipSetText(Child(TEMPLATES_CHILD_MAIN), error);
    }
    void OnMain() override {
        const u32 templateId = GetSelection().GetTemplate();
        ASSERT(templateId);
        TemplateData data;
        const u32 result = data.Load(templateId);
        u32 text = ChooseText(result, TEXT_LOADED, TEXT_LOAD_BAD_FILE, TEXT_LOAD_BAD_CODE);
        if (text == TEXT_LOADED && !TemplatesCanApplyNow(m_target.agentId, data)) text = TEXT_LOAD_FAILED;
        if (text == TEXT_LOADED) TemplatesApply(m_target.agentId, data);
        Report(text, {{TEXT_CODED1, m_targetName.c_str()},
                      {TEXT_CODED2, TemplatesTypeName(m_target.type)},
                      {TEXT_STR3, AccountCliTemplateGetName(templateId)}});
        Close();
    }

    UiMsgTemplateLoad m_target{};
    std::u16string m_targetName;  // coded

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_HERO_REMOVED, &CTemplatesLoad::OnHeroRemoved>(),
                                             UiOn<UI_MSG_PARTY_LOCK_CHANGED, &CTemplatesLoad::Update>(),
                                             UiOn<UI_MSG_PROFESSION_BITS_CHANGED, &CTemplatesLoad::Update>(),
                                             UiOn<UI_MSG_TEMPLATE_CHANGED, &CTemplatesLoad::Update>()};
};

// ---- Saving ----

class CTemplatesSave : public CBrowser {
public:
    void OnFrameCreate(FrameParam createParam) override {
        ASSERT(createParam);
        const auto& save = *createParam.As<const UiMsgTemplateSave>();
        m_source.Begin(save.type, save.agentId);
        if (!save.agentId && m_source.data.IsSkills()) m_source.data.skills = save.skills;
        if (!save.agentId && !m_source.data.IsSkills()) m_source.data.equip = save.equip;
        CreateSummary();
        CreateField(TEMPLATES_CHILD_NAME, TEMPLATES_CHILD_NAME_LABEL, TEXT_NAME, CTL_EDIT_STYLE_NO_SCROLLBAR);
        CreateBrowser({save.type, 0}, TEXT_SAVE, TEXT_CANCEL);
        FrameSetFocus(Child(TEMPLATES_CHILD_NAME));
        Update();
    }
    void OnPvpInfo(const u32& inventoryId) {
        if (m_source.OnPvpInfo(inventoryId)) Update();
    }
    void OnHeroRemoved(const CharHero& hero) {
        if (!m_source.agentId || hero.agentId != m_source.agentId) return;
        m_source.agentId = 0;
        if (!m_source.isReady) SayHeroIsGone(TEXT_SOURCE_GONE, m_source.agentName);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != TEMPLATES_CHILD_NAME) return CBrowser::OnFrameNotify(notify);
        if (notify.notifyId == CTL_EDIT_NOTIFY_CHANGED)
            GoToName();
        else if (notify.notifyId == CTL_EDIT_NOTIFY_ENTER)
            PressMain();
        else if (notify.notifyId == CTL_EDIT_NOTIFY_ESCAPE)
            FrameSetFocus(0);
    }
    void Arrange(CUiRoom& room) override {
        ArrangeBrowser(room);
        room.Left(TEMPLATES_CHILD_NAME_LABEL);
        room.Inset(6, FRAME_MARGIN_LEFT);
        room.RestOfRow(TEMPLATES_CHILD_NAME);
        room.EndRow(FRAME_MARGIN_BOTTOM);
        room.Gap(4);
        room.Top(TEMPLATES_CHILD_SUMMARY);
        ArrangeList(room);
    }

private:
    void Update() override {
        const std::u16string name = GetText(TEMPLATES_CHILD_NAME);
        UpdateButtons(m_source.isReady && !name.empty());
        TemplatesSummaryShow(Child(TEMPLATES_CHILD_SUMMARY),
                             {.data = m_source.isReady ? &m_source.data : nullptr,
                              .title = name.empty() ? m_source.GetTitle() : TemplatesLiteral(name.c_str())});
    }
    void OnSelectionChanged() override {
        m_isFolderTyped = false;
        if (const TemplatesSelection selection = GetSelection(); selection.id) {
            const char16_t* name = selection.isTemplate ? AccountCliTemplateGetName(selection.id) : u"";
            if (GetText(TEMPLATES_CHILD_NAME) != name && !m_isTyping) CtlEditSetText(Child(TEMPLATES_CHILD_NAME), name);
        }
        Update();
    }
    void OnMain() override {
        const u32 templateId = GetSelection().GetTemplate();  // however its name was typed
        const std::u16string name =
            templateId ? AccountCliTemplateGetName(templateId) : GetText(TEMPLATES_CHILD_NAME);
        const u32 result = m_source.data.Save((GetPath() + name).c_str());
        Report(ChooseText(result, TEXT_SAVED, TEXT_SAVE_BAD_FILE, TEXT_SAVE_FAILED),
               {{TEXT_CODED1, TemplatesTypeName(m_source.data.type)}, {TEXT_STR2, name.c_str()}});
        Close();
    }

    // The selection follows what is typed. A name that ends in a backslash is that of a folder, and what is
    // typed after it lies in there.
    void GoToName() {
        if (m_isFolderTyped) FrameSendMsg(m_listId, TEMPLATES_LIST_MSG_OPEN_FOLDER);
        std::u16string name = GetText(TEMPLATES_CHILD_NAME);
        const bool isFolder = name.ends_with(u'\\');
        if (isFolder) name.pop_back();
        const TemplatesSelection found = isFolder ? FindFolder(name) : FindTemplate(name);
        if (!found.isTemplate) CtlEditSetText(Child(TEMPLATES_CHILD_NAME), u"");
        m_isTyping = true;
        FrameSendMsg(m_listId, TEMPLATES_LIST_MSG_SELECT, &found);
        m_isTyping = false;
        m_isFolderTyped = !found.isTemplate;
        Update();
    }
    TemplatesSelection FindFolder(const std::u16string& name) const {
        const std::u16string path = GetPath();
        for (u32 id = 0; AccountCliTemplateDirEnum(m_source.data.type, path.c_str(), &id);)
            if (!StrCmpI(AccountCliTemplateDirGetPath(id), (path + name).c_str())) return {id, false};
        return {0, name != u".."};
    }
    TemplatesSelection FindTemplate(const std::u16string& name) const {
        const std::u16string path = GetPath();
        u32 id = 0;
        while (AccountCliTemplateEnum(m_source.data.type, path.c_str(), &id) &&
               StrCmpI(AccountCliTemplateGetName(id), name.c_str())) {
        }
        return {id, true};
    }

    TemplateSource m_source;
    bool m_isTyping = false;
    bool m_isFolderTyped = false;  // the selected one

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_ITEM_PVP_INFO, &CTemplatesSave::OnPvpInfo>(),
                                             UiOn<UI_MSG_HERO_REMOVED, &CTemplatesSave::OnHeroRemoved>()};
};

// ---- Managing ----

constexpr u32 RENAME_NOTIFY_DONE = FRAME_NOTIFY_EX;  // param: the new name

// The create parameter is the old name.
class CTemplatesRename : public CTemplatesDialog {
public:
    void OnFrameCreate(FrameParam createParam) override {
        CreateButton(TEMPLATES_CHILD_CLOSE, TEXT_CANCEL);
        CreateButton(TEMPLATES_CHILD_MAIN, TEXT_RENAME);
        Enable(TEMPLATES_CHILD_MAIN, false);
        CreateField(TEMPLATES_CHILD_NAME, TEMPLATES_CHILD_NAME_LABEL, TEXT_NEW_NAME, CTL_EDIT_STYLE_ENABLE_IME);
        FrameSetTitle(m_frameId, TextEncodeIdArgs(TEXT_RENAME_TITLE, {{TEXT_STR1, createParam.As<const char16_t>()}}));
        FrameSetFocus(Child(TEMPLATES_CHILD_NAME));
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const bool isClick = notify.notifyId == CTL_BTN_NOTIFY_CLICK, isName = notify.childCode == TEMPLATES_CHILD_NAME;
        if (isName && notify.notifyId == CTL_EDIT_NOTIFY_CHANGED)
            Enable(TEMPLATES_CHILD_MAIN, !GetText(TEMPLATES_CHILD_NAME).empty());
        else if (isName && notify.notifyId == CTL_EDIT_NOTIFY_ENTER)
            CtlBtnClick(Child(TEMPLATES_CHILD_MAIN));
        else if ((isName && notify.notifyId == CTL_EDIT_NOTIFY_ESCAPE) ||
                 (notify.childCode == TEMPLATES_CHILD_CLOSE && isClick))
            FrameClose(m_frameId);
        else if (notify.childCode == TEMPLATES_CHILD_MAIN && isClick)
            FrameNotify(m_frameId, RENAME_NOTIFY_DONE, GetText(TEMPLATES_CHILD_NAME).c_str());
    }
    void Arrange(CUiRoom& room) override {
        const f32 line = FrameGetTextHeight(m_frameId);
        room.FitWidth(WIDTH, WIDTH);
        ArrangeButtons(room, {TEMPLATES_CHILD_CLOSE, TEMPLATES_CHILD_MAIN});
        room.Gap(line);
        room.Left(TEMPLATES_CHILD_NAME_LABEL);
        room.Inset(line, FRAME_MARGIN_LEFT);
        room.RestOfRow(TEMPLATES_CHILD_NAME);
        room.EndRow(FRAME_MARGIN_TOP);
        room.Gap(line);
    }

private:
    static constexpr f32 WIDTH = 320;
};

constexpr u32 PAGE_NOTIFY_CLOSE = FRAME_NOTIFY_EX;

class CManagePage : public CBrowser {
public:
    void OnFrameCreate(FrameParam createParam) override {
        m_templateType = createParam.Value();
        CreateButton(TEMPLATES_CHILD_SECOND, TEXT_RENAME);
        CreateBrowser({m_templateType, 0}, TEXT_DELETE, TEXT_CLOSE);
        Update();
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == TEMPLATES_CHILD_SECOND && notify.notifyId == CTL_BTN_NOTIFY_CLICK)
            AskForName();
        else if (notify.childCode == TEMPLATES_CHILD_POPUP && notify.notifyId == RENAME_NOTIFY_DONE)
            Rename(notify.param.As<const char16_t>());
        else
            CBrowser::OnFrameNotify(notify);
    }
    void Arrange(CUiRoom& room) override {
        ArrangeBrowser(room);
        room.Rest(TEMPLATES_CHILD_LIST);
    }

private:
    void Update() override {
        UpdateButtons(GetSelection().id);
        Enable(TEMPLATES_CHILD_SECOND, GetSelection().GetTemplate());
    }
    void OnActivate() override {}
    void Close() override { FrameNotify(m_frameId, PAGE_NOTIFY_CLOSE); }

    void OnMain() override {
        const u32 templateId = GetSelection().GetTemplate();
        ASSERT(templateId);
        const std::u16string name = AccountCliTemplateGetName(templateId);
        u32 result;
        AccountCliTemplateDelete(templateId, &result);
        Report(ChooseText(result, TEXT_DELETED, TEXT_DELETE_BAD_FILE, TEXT_DELETE_FAILED),
               {{TEXT_CODED1, TemplatesTypeName(m_templateType)}, {TEXT_STR2, name.c_str()}});
    }
    void AskForName() const {
        const FrameId dialogId = FrameCreate(m_frameId, FRAME_STYLE_POPUP | FRAME_STYLE_MODAL, TEMPLATES_CHILD_POPUP,
                                             UiCtlProc<CTemplatesRename>, AccountCliTemplateGetName(GetSelection().id));
        FrameSubclass(dialogId, UiCtlDlgProc, UI_DLG_CLOSE | UI_DLG_TITLE);
        FrameSetRectAnchored(dialogId, {}, {}, 0);
    }
    void Rename(const char16_t* newName) const {
        if (const u32 templateId = GetSelection().GetTemplate()) {
            const std::u16string oldName = AccountCliTemplateGetName(templateId), path = GetPath() + newName;
            u32 result;
            Report(AccountCliTemplateRename(templateId, path.c_str(), &result) ? TEXT_RENAMED : TEXT_RENAME_FAILED,
                   {{TEXT_CODED1, TemplatesTypeName(m_templateType)},
                    {TEXT_STR2, oldName.c_str()},
                    {TEXT_STR3, newName}});
        }
        FrameDestroy(Child(TEMPLATES_CHILD_POPUP));
    }

    u32 m_templateType = ACCOUNT_TEMPLATE_TYPES;
};

class CTemplatesManage : public CUiCtl {
public:
    void OnFrameCreate(FrameParam createParam) override {
        ASSERT(createParam);
        const FrameId pagesId = FrameCreate(m_frameId, FRAME_STYLE_FILL, 0, UiCtlPageProc);
        for (const u32 type : {ACCOUNT_TEMPLATE_TYPE_SKILL, ACCOUNT_TEMPLATE_TYPE_EQUIP}) {
            CtlPageAddPage(pagesId, {TextEncodeId(type ? TEXT_EQUIPMENT_TAB : TEXT_SKILLS_TAB), 0,
                                     static_cast<i32>(type), UiCtlProc<CManagePage>, type});
        }
        CtlPageSelectPage(pagesId, *createParam.As<const u32>() == ACCOUNT_TEMPLATE_TYPE_EQUIP);
        FrameSetDefSize(m_frameId, {370, 200});
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId == CTL_PAGE_NOTIFY_PAGE &&
            notify.param.As<const CtlPageNotification>()->notifyId == PAGE_NOTIFY_CLOSE)
            FrameClose(m_frameId);
    }
};

}  // namespace

u32 TemplatesLoadProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CTemplatesLoad>(hdr, msg, out);
}

u32 TemplatesSaveProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CTemplatesSave>(hdr, msg, out);
}

u32 TemplatesManageProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CTemplatesManage>(hdr, msg, out);
}
