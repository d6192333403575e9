#include <algorithm>

#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlEdit.h"
#include "Game/Char/CharCli.h"
#include "Game/UiMsg.h"
#include "Text/TextApi.h"
#include "Windows/Chat/GmChat.h"
#include "Windows/Skill/GmSkHelpers.h"
#include "Windows/Template/TemplatesInternal.h"

// Shows the code of a template and takes one that is typed: to put it on, to save it, or to send it to the chat.

namespace {

enum ECodeText : u32 { TEXT_SKILLS_OF = 44160, TEXT_TO_CHAT = 59954, TEXT_EQUIPMENT_OF = 59955, TEXT_CODE = 59956 };
constexpr f32 WIDTH = 440, EDIT_WIDTH = 380;

class CTemplatesCode : public CTemplatesDialog {
public:
    void OnFrameCreate(FrameParam createParam) override {
        ASSERT(createParam);
        const auto& open = *createParam.As<const UiMsgTemplateCode>();
        CreateButton(TEMPLATES_CHILD_CLOSE, TEXT_CANCEL);
        CreateButton(TEMPLATES_CHILD_MAIN, TEXT_LOAD);
        CreateButton(TEMPLATES_CHILD_SECOND, TEXT_SAVE);
        CreateButton(TEMPLATES_CHILD_CHAT, TEXT_TO_CHAT);
        CreateField(TEMPLATES_CHILD_NAME, TEMPLATES_CHILD_NAME_LABEL, TEXT_NAME, CTL_EDIT_STYLE_ENABLE_IME);
        CreateField(TEMPLATES_CHILD_CODE, TEMPLATES_CHILD_CODE_LABEL, TEXT_CODE, CTL_EDIT_STYLE_NO_WHITESPACE);
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, TEMPLATES_CHILD_SUMMARY, TemplatesSummaryProc);
        m_source.Begin(open.type, open.agentId);
        if (!open.agentId) {
            CtlEditSetText(Child(TEMPLATES_CHILD_NAME), open.name ? open.name : u"");
            CtlEditSetText(Child(TEMPLATES_CHILD_CODE), open.code ? open.code : u"");
        } else if (m_source.isReady) {
            ShowCode();
        }
        Parse();
    }
    void OnPvpInfo(const u32& inventoryId) {
        if (!m_source.OnPvpInfo(inventoryId)) return;
        if (GetText(TEMPLATES_CHILD_CODE).empty()) ShowCode();  // the player may have typed another one
        Parse();
    }
    void OnFrameTextReady(const FrameMsgTextReady& ready) override {
        if (GetText(TEMPLATES_CHILD_NAME).empty()) CtlEditSetText(Child(TEMPLATES_CHILD_NAME), ready.text);
        Parse();
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        static_assert(CTL_BTN_NOTIFY_CLICK == CTL_EDIT_NOTIFY_CHANGED);
        if (notify.notifyId == CTL_EDIT_NOTIFY_ENTER || notify.notifyId == CTL_EDIT_NOTIFY_ESCAPE) FrameSetFocus(0);
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        switch (notify.childCode) {
            case TEMPLATES_CHILD_CLOSE:
                return FrameClose(m_frameId);
            case TEMPLATES_CHILD_MAIN:
                if (CanApply()) TemplatesApply(CharCliAgentGetControlled(), m_shown);
                return;
            case TEMPLATES_CHILD_SECOND:
                return OpenSave();
            case TEMPLATES_CHILD_CHAT:
                return SendToChat();
            case TEMPLATES_CHILD_NAME:
            case TEMPLATES_CHILD_CODE:
                return Parse();
        }
    }
    void Arrange(CUiRoom& room) override {
        const f32 gap = FrameGetTextHeight(m_frameId) / 2;
        room.FitWidth(WIDTH, WIDTH);
        room.Top(TEMPLATES_CHILD_SUMMARY);
        for (const auto& [edit, label] : {std::pair{TEMPLATES_CHILD_NAME, TEMPLATES_CHILD_NAME_LABEL},
                                          std::pair{TEMPLATES_CHILD_CODE, TEMPLATES_CHILD_CODE_LABEL}}) {
            room.Gap(gap);
            room.Right(edit, {.width = EDIT_WIDTH});
            room.Left(label);
            room.EndRow(FRAME_MARGIN_TOP);
        }
        room.Gap(2 * gap);
        ArrangeButtons(room,
                       {TEMPLATES_CHILD_CLOSE, TEMPLATES_CHILD_SECOND, TEMPLATES_CHILD_MAIN, TEMPLATES_CHILD_CHAT});
    }

private:
    void ShowCode() const {
        CtlEditSetText(Child(TEMPLATES_CHILD_CODE), m_source.data.Encode());
        if (m_source.agentId != CharCliAgentGetControlled()) return;
        const u32 text = m_source.data.IsSkills() ? TEXT_SKILLS_OF : TEXT_EQUIPMENT_OF;
        FrameDecodeText(m_frameId, TextEncodeIdArgs(text, {{TEXT_CODED1, m_source.agentName.c_str()}}), 0);
    }
    bool CanApply() const { return m_isValid && TemplatesCanApplyNow(CharCliAgentGetControlled(), m_shown); }
    void Parse() {
        m_shown.type = m_source.data.type;
        m_isValid = m_shown.Decode(GetText(TEMPLATES_CHILD_CODE).c_str());
        const std::u16string name = GetText(TEMPLATES_CHILD_NAME);
        Enable(TEMPLATES_CHILD_MAIN, CanApply());
        Enable(TEMPLATES_CHILD_SECOND, m_isValid);
        Enable(TEMPLATES_CHILD_CHAT, m_isValid && !name.empty());
        const char16_t* title = m_source.agentId || name.empty() ? m_source.GetTitle() : TemplatesLiteral(name.c_str());
        TemplatesSummaryShow(Child(TEMPLATES_CHILD_SUMMARY), {0, m_source.agentId, &m_shown, title});
    }

    void OpenSave() const {
        UiMsgTemplateSave save{m_shown.type, 0, {m_shown.equip}};
        if (m_shown.IsSkills()) save.skills = m_shown.skills;
        FrameBroadcastMsg(UI_MSG_TEMPLATE_SAVE_OPEN, &save);
    }
    void SendToChat() const {
        TemplateData data = m_shown;
        for (u32& skillId : data.skills.skill)
            if (skillId < SKILLS) skillId = GmSkGetOriginal(skillId);
        std::u16string name = GetText(TEMPLATES_CHILD_NAME);
        std::ranges::replace(name, u';', u',');  // which ends the name in a link
        const std::u16string link = u'[' + name + u';' + data.Encode() + u']';
        FrameBroadcastMsg(UI_MSG_CHAT_INSERT_TEXT, link.c_str());
    }

    TemplateSource m_source;
    TemplateData m_shown;  // what the code says
    bool m_isValid = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_ITEM_PVP_INFO, &CTemplatesCode::OnPvpInfo>(),
                                             UiOn<UI_MSG_PARTY_LOCK_CHANGED, &CTemplatesCode::Parse>()};
};

}  // namespace

u32 TemplatesCodeProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CTemplatesCode>(hdr, msg, out);
}
