/*
 * Puts a drop-down menu on a frame, through which the dialogs for loading, saving, managing and
 * coding templates are opened. Messages set the target's agent and type, and each such change asks
 * the drop menu to refill; its fill notification is what adds the entries. A chosen entry comes
 * back as its icon value and is turned into the broadcast that opens the dialog. The opening and
 * closing broadcasts lead to another refill, because an entry depends on whether its dialog is
 * open.
 */
#include <utility>

#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlDropMenu.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Windows/Chat/GmChat.h"
#include "Windows/Core/GmViewWindows.h"
#include "Windows/Template/TemplatesInternal.h"

namespace {

constexpr u32 FILE_BUTTONS = 265577, FILE_ICONS = 265579;

enum EMenuText : u32 { TEXT_LOAD = 54455, TEXT_MANAGE = 54456, TEXT_SAVE = 54457, TEXT_CODE = 59953 };
// The order must match the icon images, which lie in pairs: ICON_SAVE is 2, so its pictures are 4
// when up and 5 when down. Open switches on the same values.
enum EStorageIcon : u32 { ICON_MENU, ICON_LOAD, ICON_SAVE, ICON_MANAGE, ICON_CODE, STORAGE_ICONS };  // name the entries

class CStorageMenuBtn : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = UiCtlMenuBtnProc;
    static void Register() {
        sm_backgroundImageList = UiCutImages(FILE_BUTTONS, {64, 32}, {24, 24}, 2);
        sm_iconImageList = UiCutImages(FILE_ICONS, {128, 64}, {24, 24}, 2 * STORAGE_ICONS);
    }
    static void Unregister() {
        // Each handle is emptied as it is closed, so the static members keep no closed list.
        for (HFrameImageList* list : {&sm_backgroundImageList, &sm_iconImageList})
            HandleClose(std::exchange(*list, {}));
    }

    bool OnMessage(u32 msgId, FrameParam msg, void*) override {
        if (msgId != FRAME_MSG_DRAW_PART) return false;
        const auto& part = UiMsgAs<FrameMsgDrawPart>(msg);
        const bool isDown = part.part == UI_MENU_BTN_PART_BODY_DOWN || part.part == UI_MENU_BTN_PART_PICTURE_DOWN;
        // Relies on the order of the part values: those below the highlight are drawn as bodies,
        // those above it as pictures.
        if (part.part == UI_MENU_BTN_PART_HIGHLIGHT)
            UiAddHoverLight(m_frameId, part.rect, part.layer);
        else if (part.part < UI_MENU_BTN_PART_HIGHLIGHT)
            FrameAddImage(m_frameId, part.rect, sm_backgroundImageList, isDown, part.layer);
        else
            FrameAddImage(m_frameId, part.rect, sm_iconImageList, 2 * part.state + isDown, part.layer);
        return true;
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = {23, 23}; }

private:
    static inline HFrameImageList sm_backgroundImageList, sm_iconImageList;
};
constexpr FrameMsgProc TemplatesStorageMenuBtnProc = UiCtlProc<CStorageMenuBtn>;

class CTemplatesStorageMenu : public CUiCtl {
public:
    void OnFrameCreate(FrameParam) override {
        const UiCtlDropMenuCreate create{TemplatesStorageMenuBtnProc, ICON_MENU};
        m_menuId = FrameCreate(m_frameId, FRAME_STYLE_FILL | FRAME_STYLE_PARENT_SIZE, 0, UiCtlDropMenuProc, &create);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // Fill adds entries and clears none, so it runs just in answer to the menu; other code
        // that wants new entries calls Refill.
        if (notify.notifyId == UI_DROP_MENU_NOTIFY_FILL) Fill();
        if (notify.notifyId == UI_DROP_MENU_NOTIFY_CHOOSE) Open(notify.param.Value());
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = FrameMeasure(m_menuId, measure.maxSize);
    }

private:
    void SetAgent(u32 agentId) {
        m_target.agentId = agentId;
        Refill();
    }
    void SetType(u32 type) {
        // ACCOUNT_TEMPLATE_TYPES itself is allowed and means that no type is chosen.
        ASSERT(type <= ACCOUNT_TEMPLATE_TYPES);
        m_target.type = type;
        Refill();
    }
    void Refill() const { FrameSendMsg(m_menuId, UI_DROP_MENU_MSG_REFILL); }

    void Add(u32 icon, u32 text, u32 dialog, bool isPossible = true) const {
        // Stays 0 if nothing answers the query, and the entry then depends on isPossible alone.
        u32 isOpen = 0;
        FrameBroadcastMsg(UI_MSG_TEMPLATE_DIALOG_QUERY, dialog, &isOpen);
        UiCtlDropMenuAdd(m_menuId, {icon, nullptr, TemplatesStorageMenuBtnProc, icon, TextEncodeId(text)},
                         isPossible && !isOpen);
    }
    void Fill() const {
        const bool hasType = m_target.type != ACCOUNT_TEMPLATE_TYPES,
                   isSkills = m_target.type == ACCOUNT_TEMPLATE_TYPE_SKILL;
        // Loading and saving need both a type and an agent. With the skill type but agent 0 the
        // menu holds just the manage and code entries; without a type, just manage. On a
        // MISSION_MAP_GAME map the load entry is still listed, but passed as not possible.
        if (hasType && m_target.agentId) {
            Add(ICON_LOAD, TEXT_LOAD, isSkills ? TEMPLATES_DIALOG_LOAD_SKILL : TEMPLATES_DIALOG_LOAD_EQUIP,
                MissionCliGetMap() != MISSION_MAP_GAME);
            Add(ICON_SAVE, TEXT_SAVE, isSkills ? TEMPLATES_DIALOG_SAVE_SKILL : TEMPLATES_DIALOG_SAVE_EQUIP);
        }
        Add(ICON_MANAGE, TEXT_MANAGE, TEMPLATES_DIALOG_MANAGE);
        if (hasType) Add(ICON_CODE, TEXT_CODE, isSkills ? TEMPLATES_DIALOG_CODE_SKILL : TEMPLATES_DIALOG_CODE_EQUIP);
    }
    void Open(u32 icon) const {
        // Type and agent stand in opposite order in these two messages.
        const UiMsgTemplateSave save{m_target.type, m_target.agentId, {}};
        const UiMsgTemplateCode code{m_target.agentId, m_target.type, u"", nullptr};
        switch (icon) {
            case ICON_LOAD:
                return FrameBroadcastMsg(UI_MSG_TEMPLATE_LOAD_OPEN, &m_target);
            case ICON_SAVE:
                return FrameBroadcastMsg(UI_MSG_TEMPLATE_SAVE_OPEN, &save);
            case ICON_MANAGE:
                return FrameBroadcastMsg(UI_MSG_TEMPLATE_MANAGE_OPEN, &m_target.type);
            case ICON_CODE:
                return FrameBroadcastMsg(UI_MSG_TEMPLATE_CODE_OPEN, &code);
        }
    }

    FrameId m_menuId = 0;
    // No type and no agent until the messages arrive, so at first only the manage entry is added.
    UiMsgTemplateLoad m_target{ACCOUNT_TEMPLATE_TYPES, 0};

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<TEMPLATES_MENU_MSG_SET_AGENT, &CTemplatesStorageMenu::SetAgent>(),
                                             UiOn<TEMPLATES_MENU_MSG_SET_TYPE, &CTemplatesStorageMenu::SetType>(),
                                             UiOn<UI_MSG_TEMPLATE_DIALOG_CLOSE, &CTemplatesStorageMenu::Refill>(),
                                             UiOn<UI_MSG_TEMPLATE_LOAD_OPEN, &CTemplatesStorageMenu::Refill>(),
                                             UiOn<UI_MSG_TEMPLATE_MANAGE_OPEN, &CTemplatesStorageMenu::Refill>(),
                                             UiOn<UI_MSG_TEMPLATE_SAVE_OPEN, &CTemplatesStorageMenu::Refill>(),
                                             UiOn<UI_MSG_TEMPLATE_CODE_OPEN, &CTemplatesStorageMenu::Refill>()};
};

}  // namespace

u32 TemplatesStorageMenuProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CTemplatesStorageMenu>(hdr, msg, out);
}
