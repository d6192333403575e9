/*
 * Keeps a window's panels on one and the same agent and lets the player change that agent's second
 * profession. CDeckBuilder creates the children, settles the agent with the roster, and SetAgent
 * hands it to the attribute and skill panels, the templates menu, the profession list and the
 * title before it is broadcast. A pick in the profession list goes to
 * CharCliSetSecondaryProfession, and the list is filled again when a message about that agent
 * arrives. CAttribPanel puts a folding header over the attribute list and keeps the open state in
 * a preference, not in itself.
 */
#include "Windows/Skill/GmDeckBuilder.h"

#include <utility>

#include "Frame/Controls/CtlText.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Graphics/GrFont.h"
#include "Settings/Pref.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlDivider.h"
#include "Ui/Controls/UiCtlDropList.h"
#include "Ui/Controls/UiCtlGroupHeader.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Attributes/AttribList.h"
#include "Windows/Core/GmWorld.h"
#include "Windows/Hud/GmSkBar.h"
#include "Windows/Item/GmAgentDoll.h"
#include "Windows/Skill/GmSkHelpers.h"
#include "Windows/Template/Templates.h"

namespace {

enum EDeckText : u32 {
    TEXT_TITLE = 35886,
    TEXT_PROFESSION_LABEL = 44161,
    TEXT_BOTH_PROFESSIONS = 44162,
    TEXT_TITLE_WITH_NAME = 51772,
    TEXT_ATTRIB_POINTS = 57737,
    TEXT_TITLE_OF_FIXED_BAR = 78942,
};

// ---- Attributes ----

class CAttribPanel : public CUiCtl {
    enum EChild : i32 { CHILD_LIST, CHILD_HEADER };

public:
    void OnFrameCreate(FrameParam) override {
        m_listId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | ATTRIB_LIST_STYLE_NO_PANEL, CHILD_LIST, AttribListProc);
        m_headerId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_HEADER, UiCtlGroupHeaderProc);
        // Both children must exist by now, for this messages the header and shows or hides the
        // list.
        ShowExpansion();
        UpdateHeader();
    }
    void SetAgent(u32 agentId) {
        m_agentId = agentId;
        FrameSendMsg(m_listId, ATTRIB_LIST_MSG_SET_AGENT, m_agentId);
        // The points messages tell only of changes, so the header has to be written once here for
        // the new agent.
        UpdateHeader();
    }
    // Serves the messages for free and for total points alike. UpdateHeader reads both numbers
    // anew, so it needn't know which of them changed.
    void OnPoints(const UiMsgAgentValue& points) {
        if (points.agentId == m_agentId) UpdateHeader();
    }
    void OnPref(const UiMsgPref& changed) {
        if (changed.pref == PREF_FLAG_DECK_ATTRIBUTES) ShowExpansion();
    }
    // The header only stores the flag. Folding the list is left to OnPref, so a change of the flag
    // has the same effect wherever it was made.
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_HEADER && notify.notifyId == UI_GROUP_HEADER_NOTIFY_OPEN)
            PrefSetFlag(PREF_FLAG_DECK_ATTRIBUTES, notify.param.Value());
    }
    void Arrange(CUiRoom& room) override {
        room.Top(CHILD_HEADER);
        room.TopNarrow(CHILD_LIST);
    }

private:
    // Brings header and list in line with the preference. Folding changes the height the panel
    // asks for as well as the places of its children, hence both invalidations.
    void ShowExpansion() const {
        const bool isExpanded = PrefGetFlag(PREF_FLAG_DECK_ATTRIBUTES);
        FrameSendMsg(m_headerId, UI_GROUP_HEADER_MSG_OPEN, isExpanded);
        FrameShow(m_listId, isExpanded);
        FrameInvalidateLayout(m_frameId);
        FrameInvalidateSize(m_frameId);
    }
    // An agent without attributes gets the unknown text in place of point counts. OnFrameCreate
    // comes here while m_agentId is still 0.
    void UpdateHeader() const {
        FrameSendMsg(m_headerId, UI_GROUP_HEADER_MSG_SET_NAME,
                     CharCliHasAttribs(m_agentId)
                         ? TextEncodeIdArgs(TEXT_ATTRIB_POINTS, {{TEXT_NUM1, CharCliAttribGetPointsFree(m_agentId)},
                                                                 {TEXT_NUM2, CharCliAttribGetPointsTotal(m_agentId)}})
                         : TextEncodeId(TEXT_UNKNOWN));
    }

    FrameId m_listId = 0, m_headerId = 0;
    // 0 until the window sends DECK_PANEL_MSG_SET_AGENT.
    u32 m_agentId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<DECK_PANEL_MSG_SET_AGENT, &CAttribPanel::SetAgent>(),
                                             UiOn<UI_MSG_ATTRIB_POINTS_CHANGED, &CAttribPanel::OnPoints>(),
                                             UiOn<UI_MSG_ATTRIB_TOTAL_CHANGED, &CAttribPanel::OnPoints>(),
                                             UiOn<UI_MSG_PREF_FLAG_CHANGED, &CAttribPanel::OnPref>()};
};
constexpr FrameMsgProc DeckBuilderAttribPanelProc = UiCtlProc<CAttribPanel>;

// ---- Professions ----

const char16_t* GetProfessionsText(u32 primary, u32 secondary) {
    // Profession 0 means none: 0 and 0 give the unknown text, 3 and 0 the name of 3 alone, 3 and 5
    // the text for both.
    if (!secondary) return primary ? GmSkGetProfessionText(primary) : TextEncodeId(TEXT_UNKNOWN);
    return TextEncodeIdArgs(TEXT_BOTH_PROFESSIONS, {{TEXT_CODED1, GmSkGetProfessionText(primary)},
                                                    {TEXT_CODED2, GmSkGetProfessionText(secondary)}});
}

// Builds the list from nothing. An item carries its profession as data, which
// CDeckBuilder::OnFrameNotify reads back when the player picks it.
void DeckBuilderFillProfessions(FrameId listId, u32 agentId) {
    CtlDropListClear(listId);
    const u32 primary = CharCliAgentGetPrimaryProfession(agentId);
    const u32 secondary = CharCliAgentGetSecondaryProfession(agentId);
    // With a profession out of range the list stays empty, and the count test at the end then
    // disables it.
    if (primary < CHAR_PROFESSIONS && secondary < CHAR_PROFESSIONS) {
        const CharHero* hero = CharCliHeroFindByAgent(agentId);
        const CharHeroData* heroData = hero ? CharCliHeroFind(hero->hero) : nullptr;
        // A hero may take any profession, so all bits are set; for others the bit at a
        // profession's number decides.
        const u32 choices = hero ? ~0u : CharCliAgentGetProfessionBits(agentId);
        for (u32 profession = 0; profession < CHAR_PROFESSIONS; ++profession) {
            // With choices 22 (bits 1, 2 and 4) and primary 2, professions 1 and 4 may be chosen:
            // 2 is the primary, 3 has no bit and 0 is never a choice.
            const bool mayChoose = profession && profession != primary && choices >> profession & 1;
            // The present secondary is listed even if it may not be chosen, 0 for none included,
            // so that the list has an item to show as selected.
            if (!mayChoose && profession != secondary) continue;
            const char16_t* text = GetProfessionsText(primary, profession);
            if (heroData) text = TextConcatId(text, heroData->isFemale ? TEXT_FEMALE : TEXT_MALE);
            CtlDropListAddItem(listId, text, profession);
            // The item just added is the last one, so its index is the count less one.
            if (profession == secondary) CtlDropListSelect(listId, CtlDropListGetItemCount(listId) - 1);
        }
    }
    // A single item leaves nothing to choose, so the list is enabled from two items up, and only
    // in an outpost.
    FrameEnable(listId, MissionCliGetMap() == MISSION_MAP_OUTPOST && CtlDropListGetItemCount(listId) > 1);
}

// ---- The window ----

class CDeckBuilder : public CUiCtl {
public:
    void OnFrameCreate(FrameParam createParam) override {
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_DROP, 0);
        CreateChildren();
        const FrameId rosterId = Child(DECK_CHILD_ROSTER);
        u32 agentId = createParam ? *createParam.As<const u32>() : 0;
        if (agentId) FrameSendMsg(rosterId, POSSE_ROSTER_MSG_SELECT, agentId);
        // The roster has the last word: it is asked to select the wanted agent, and what it then
        // has selected is read back. If that selection has already come in through OnFrameNotify,
        // SetAgent returns at once.
        FrameSendMsg(rosterId, POSSE_ROSTER_MSG_GET_SELECTED, {}, &agentId);
        SetAgent(agentId);
        // The flag is cleared only where the attributes can be seen; CreateChildren hides them on
        // some maps.
        if (FrameIsShown(Child(DECK_CHILD_ATTRIBS))) PrefSetFlag(PREF_FLAG_LEVEL_HINT, false);
    }
    void OnFrameDestroy() override {
        // Zeroed before the broadcast, so that a listener which answers with
        // UI_MSG_DECK_QUERY_AGENT gets 0 as well.
        m_agentId = 0;
        FrameBroadcastMsg(UI_MSG_DECK_AGENT_CHANGED, m_agentId);
    }

    u32 GetAgent() const { return m_agentId; }
    void OnProfessions(const UiMsgAgentValue& bits) const { RefillProfessions(bits.agentId); }
    void OnReset(const UiMsgProfessions& professions) const { RefillProfessions(professions.agentId); }
    // The list notifies with the index of an item, not with a profession. As some professions are
    // skipped the two differ: in a list of 0, 1 and 4, index 2 is profession 4.
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == DECK_CHILD_PROFESSION && notify.notifyId == CTL_DROPLIST_NOTIFY_SELECT)
            CharCliSetSecondaryProfession(m_agentId, CtlDropListGetItemData(notify.frameId, notify.param.Value()));
        else if (notify.childCode == DECK_CHILD_ROSTER && notify.notifyId == POSSE_ROSTER_NOTIFY_SELECT)
            SetAgent(notify.param.Value());
    }

    void Arrange(CUiRoom& room) override {
        // When the attributes are hidden the whole upper part is skipped, gaps included, and the
        // skills get the full window.
        if (IsShown(DECK_CHILD_ATTRIBS)) {
            room.Top(DECK_CHILD_ROSTER);
            room.Gap(3);
            room.Top(DECK_CHILD_DIVIDER);
            room.Inset(1, FRAME_MARGIN_LEFT);
            room.Left(DECK_CHILD_TEMPLATES);
            room.Inset(10, FRAME_MARGIN_LEFT);
            room.Left(DECK_CHILD_LABEL);
            room.Inset(5, FRAME_MARGIN_LEFT);
            room.RestOfRow(DECK_CHILD_PROFESSION);
            room.EndRow(FRAME_MARGIN_TOP);
            room.Top(DECK_CHILD_ATTRIBS);
            room.Gap(6);
        }
        room.Rest(DECK_CHILD_SKILLS);
    }

private:
    // Messages come for other agents too; the list shows only the window's own.
    void RefillProfessions(u32 agentId) const {
        if (agentId == m_agentId) DeckBuilderFillProfessions(Child(DECK_CHILD_PROFESSION), m_agentId);
    }

    // Where the story lends the character a bar, there is nothing else to show.
    void CreateChildren() const {
        // Goes to every child but the skill panel, which is the one that stays visible on such a
        // map.
        const u32 styles = FRAME_STYLE_PARENT_LAYOUT | (MissionCliIsMapChapter5() ? FRAME_STYLE_HIDDEN : 0);
        FrameSubclass(FrameCreate(m_frameId, styles, DECK_CHILD_ATTRIBS, DeckBuilderAttribPanelProc), UiCtlPanelProc);
        FrameCreate(m_frameId, styles, DECK_CHILD_PROFESSION, UiCtlDropListProc);
        FrameSendMsg(FrameCreate(m_frameId, styles, DECK_CHILD_TEMPLATES, TemplatesStorageMenuProc),
                     TEMPLATES_MENU_MSG_SET_TYPE, ACCOUNT_TEMPLATE_TYPE_SKILL);
        FrameCreate(m_frameId, styles | FRAME_STYLE_PARENT_SIZE, DECK_CHILD_DIVIDER, UiCtlDividerProc);
        const FrameId labelId =
            FrameCreate(m_frameId, styles, DECK_CHILD_LABEL, CtlTextProc, TextEncodeId(TEXT_PROFESSION_LABEL));
        CtlTextSetColor(labelId, &UI_COLOR_SELECTED);
        CtlTextSetFlags(labelId, GR_TEXT_SHADOW_DOWN_RIGHT);
        FrameSetTextStyle(labelId, TEXT_STYLE_HEADER_2);
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, DECK_CHILD_SKILLS, DeckBuilderSkillPanelProc);
        // Needed even when hidden, since OnFrameCreate asks it which agent is selected.
        FrameCreate(m_frameId, styles, DECK_CHILD_ROSTER, GmPosseRosterProc);
    }

    void SetAgent(u32 agentId) {
        // The member changes before anything is sent, so whoever asks for the agent during the
        // calls below gets the new one. The same agent again is no work and no broadcast.
        if (std::exchange(m_agentId, agentId) == agentId) return;
        for (const i32 code : {DECK_CHILD_ATTRIBS, DECK_CHILD_SKILLS})
            Send(code, DECK_PANEL_MSG_SET_AGENT, agentId);
        Send(DECK_CHILD_TEMPLATES, TEMPLATES_MENU_MSG_SET_AGENT, agentId);
        DeckBuilderFillProfessions(Child(DECK_CHILD_PROFESSION), agentId);
        const char16_t* title = TextEncodeId(MissionCliIsMapChapter5() ? TEXT_TITLE_OF_FIXED_BAR : TEXT_TITLE);
        const char16_t* name = agentId && !MissionCliIsMapChapter5() ? CharCliAgentGetName(agentId) : nullptr;
        // The plain title becomes the first argument of the longer one. Agent 0, a missing name or
        // a fixed bar leaves it plain.
        if (name) title = TextEncodeIdArgs(TEXT_TITLE_WITH_NAME, {{TEXT_CODED1, title}, {TEXT_CODED2, name}});
        FrameSetTitle(m_frameId, title);
        // Comes last, when the panels have been given the agent.
        FrameBroadcastMsg(UI_MSG_DECK_AGENT_CHANGED, agentId);
    }

    // A skill that is dragged from the bar onto the window leaves the bar.
    void OnFrameDragOver(const FrameMsgDrag& drag) override {
        if (drag.dragType != GM_DRAG_SKILL || MissionCliGetMap() != MISSION_MAP_OUTPOST) return;
        // Slots count from 0 to CHAR_SKILL_HOTKEYS - 1, so an index equal to CHAR_SKILL_HOTKEYS
        // marks a skill that wasn't taken from the bar. For such a drag the answer is left
        // untouched.
        if (drag.data.As<const GmSkDrag>()->hotKeyIndex != CHAR_SKILL_HOTKEYS) *drag.accept.As<i32>() = GM_DROP_AWAY;
    }

    u32 m_agentId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_DECK_QUERY_AGENT, &CDeckBuilder::GetAgent>(),
                                             UiOn<UI_MSG_PROFESSION_BITS_CHANGED, &CDeckBuilder::OnProfessions>(),
                                             UiOn<UI_MSG_ATTRIB_RESET, &CDeckBuilder::OnReset>()};
};

}  // namespace

u32 DeckBuilderProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CDeckBuilder>(hdr, msg, out);
}
