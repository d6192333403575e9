#include "Windows/Help/HelpGuide.h"

#include <algorithm>
#include <set>
#include <string>
#include <vector>

#include "Base/Log.h"
#include "Base/Url.h"
#include "Frame/Controls/CtlEdit.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextSelectable.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliQuest.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/Guild/GuildCli.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Text/ConstChar.h"
#include "Text/ConstFont.h"
#include "Text/ConstMission.h"
#include "Text/ConstSkill.h"
#include "Text/TextApi.h"
#include "Ui/Controls/GmCtlEditReleaseFocus.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDivider.h"
#include "Ui/Controls/UiCtlGroupHeader.h"
#include "Ui/Controls/UiCtlWebLink.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiCtl.h"

namespace {

// ---- What the player has met, the newest first ----

struct Mission {
    u32 id, map;
    bool operator==(const Mission&) const = default;
};
std::vector<Mission> s_recentMissions;
std::vector<u32> s_recentSkills;

template <class T>
void AddRecent(std::vector<T>& recent, const T& entry, std::size_t limit, u32 msgId) {
    if (!recent.empty() && recent.front() == entry) return;
    std::erase(recent, entry);
    if (recent.size() == limit) recent.pop_back();
    recent.insert(recent.begin(), entry);
    FrameBroadcastMsg(msgId);
}

u32 GetKindText(const Mission& mission) {
    constexpr struct {
        u32 first, last;  // categories
        u32 outpost, game;
    } KINDS[] = {{0, 0, 70144, 70143},   {1, 1, 70151, 70150}, {2, 2, 0, 70145},         {3, 3, 0, 70146},
                 {4, 4, 70147, 0},       {5, 9, 70149, 70148}, {10, 10, 70152, 0},       {11, 11, 70154, 70153},
                 {12, 12, 70151, 70150}, {13, 13, 70155, 0},   {15, 15, 70142, 0},       {16, 16, 70141, 70140},
                 {18, 18, 0, 71286},     {19, 19, 77604, 0},   {20, 20, 0, TEXT_UNKNOWN}};
    const u32 category = ConstMissionGetData(mission.id).category;
    for (const auto& kind : KINDS) {
        const u32 text = mission.map == MISSION_MAP_OUTPOST ? kind.outpost : kind.game;
        if (text && category >= kind.first && category <= kind.last) return text;
    }
    LogMsg(LOG_ERROR,
           "CHelpEntryGroupFrame::CreateEntryForWikiMission() ERROR: There's no type string for missionId %u and "
           "missionMap (%u)",
           mission.id, mission.map);
    return TEXT_UNKNOWN;
}

std::vector<u32> GetBarSkills() {
    std::vector<u32> skills;
    const u32 agentId = CharCliAgentGetControlled();
    for (u32 slot = 0; agentId && slot < CHAR_SKILL_HOTKEYS; ++slot) {
        u32 skill, copy;
        CharCliSkillBarGetSkill(agentId, slot, &skill, &copy);
        if (skill && skill < SKILLS) skills.push_back(skill);
    }
    return skills;
}

// ---- A group of links; value: EGroupType. One without links is hidden ----

enum EGroupType : u32 { QUESTS_GROUP, GUILDS, RECENT_MISSIONS, RECENT_SKILLS, OWN_SKILLS, TOPICS, GROUP_TYPES };
bool s_isCollapsed[GROUP_TYPES];

constexpr struct {
    u32 type, msgId;
} s_refills[] = {
    {QUESTS_GROUP, UI_MSG_QUEST_UPDATED},
    {QUESTS_GROUP, UI_MSG_QUEST_REMOVED},
    {QUESTS_GROUP, UI_MSG_OBJECTIVE_ADDED},
    {GUILDS, UI_MSG_GUILD_ALLIANCE_ADD},
    {GUILDS, UI_MSG_GUILD_ALLIANCE_REMOVE},
    {GUILDS, UI_MSG_GUILD_ALLIANCE_CLEAR},
    {GUILDS, UI_MSG_GUILD_JOINED},
    {GUILDS, UI_MSG_GUILD_RESET},
    {GUILDS, UI_MSG_GUILD_LOADED},
    {GUILDS, UI_MSG_GUILD_INVITATION_ADD},
    {GUILDS, UI_MSG_GUILD_INVITATION_REMOVE},
    {RECENT_MISSIONS, UI_MSG_HELP_RECENT_CHANGED},
    {RECENT_SKILLS, UI_MSG_HELP_RECENT_SKILLS_CHANGED},
    {RECENT_SKILLS, UI_MSG_SKILL_BAR_CHANGED},
    {OWN_SKILLS, UI_MSG_SKILL_BAR_CHANGED},
    {OWN_SKILLS, UI_MSG_ATTRIB_RESET},
};

bool HelpEntryGroupCompareText(FrameId linkA, FrameId linkB) {
    TArray<char16_t> a, b;
    FrameSendMsg(linkA, UI_WEB_LINK_MSG_GET_CAPTION, {}, &a);
    FrameSendMsg(linkB, UI_WEB_LINK_MSG_GET_CAPTION, {}, &b);
    return CtlTextSelectableCompareText(a.Data(), b.Data()) > 0;
}

class CHelpEntryGroupFrame : public CUiCtl {
public:
    bool OnMessage(u32 msgId, FrameParam msg, void*) override {
        if (std::ranges::none_of(s_refills, [msgId](const auto& row) { return row.msgId == msgId; })) return false;
        const bool isAboutAgent = msgId == UI_MSG_SKILL_BAR_CHANGED || msgId == UI_MSG_ATTRIB_RESET;
        if (!isAboutAgent || UiMsgAs<u32>(msg) == CharCliAgentGetControlled()) Fill();
        return true;
    }

private:
    enum EChild : i32 { CHILD_HEADER, CHILD_LIST };

    void OnFrameCreate(FrameParam type) override {
        constexpr u32 NAMES[] = {69095, 70159, 70160, 70161, 70162};
        m_groupType = type.Value();
        m_listId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_LIST, CtlFrameListProc);
        FrameShow(m_listId, !s_isCollapsed[m_groupType]);
        if (m_groupType == QUESTS_GROUP || m_groupType == GUILDS)
            CtlFrameListSetSortFunc(m_listId, HelpEntryGroupCompareText);
        if (m_groupType != TOPICS) {
            const UiCtlGroupHeaderCreate header{TextEncodeId(NAMES[m_groupType])};
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_HEADER, UiCtlGroupHeaderProc, &header);
            Send(CHILD_HEADER, UI_GROUP_HEADER_MSG_OPEN, !s_isCollapsed[m_groupType]);
        }
        Fill();
        for (const auto& row : s_refills)  // a group hears only of what it shows
            if (row.type == m_groupType) Subscribe({row.msgId});
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_HEADER && notify.notifyId == UI_GROUP_HEADER_NOTIFY_OPEN) {
            s_isCollapsed[m_groupType] = !notify.param;
            FrameShow(m_listId, notify.param.Value());
            Rearrange();
        } else if (notify.childCode == CHILD_LIST && notify.notifyId == CTL_FRAME_LIST_NOTIFY_ITEM) {
            const auto& link = *notify.param.As<const FrameMsgNotify>();
            if (link.notifyId == UI_WEB_LINK_NOTIFY_CAPTION && !m_isAdding)
                CtlFrameListResortItem(m_listId, static_cast<u32>(link.childCode));
        }
    }

    void Fill() {
        CtlFrameListClear(m_listId);
        switch (m_groupType) {
            case QUESTS_GROUP:
                AddQuests();
                break;
            case GUILDS:
                AddGuilds();
                break;
            case RECENT_MISSIONS:
                AddRecentMissions();
                break;
            case RECENT_SKILLS:
                AddRecentSkills();
                break;
            case OWN_SKILLS:
                AddOwnSkills();
                break;
            case TOPICS:
                AddTopics();
                break;
        }
        CtlFrameListShowItem(FrameGetParent(m_frameId), m_groupType, !CtlFrameListIsEmpty(m_listId));
        Rearrange();
    }

    void Add(const char16_t* codedText, u32 targetMsgId, FrameParam target) {
        m_isAdding = true;
        const FrameId id = CtlFrameListAddItem(m_listId, UI_WEB_LINK_STYLE_SPACED, m_nextCode++, UiCtlWebLinkProc);
        m_isAdding = false;
        FrameSendMsg(id, UI_WEB_LINK_MSG_SET_CAPTION, codedText);
        FrameSendMsg(id, targetMsgId, target);
    }
    void AddSkill(u32 skill) { Add(TextEncodeId(ConstSkillGetData(skill).name), UI_WEB_LINK_MSG_SET_SKILL, skill); }
    void CreateEntryForWikiMission(const Mission& mission) {
        constexpr u32 TEXT_MISSION = 70139;
        const UiWebLinkMap target{mission.id, mission.map};
        Add(TextEncodeIdArgs(TEXT_MISSION, {{TEXT_CODED1, TextEncodeId(ConstMissionGetData(mission.id).name)},
                                            {TEXT_CODED2, TextEncodeId(GetKindText(mission))}}),
            UI_WEB_LINK_MSG_SET_MAP, &target);
    }

    void AddQuests() {
        u32 index = 0;
        for (i32 found; (found = CharCliQuestEnum(&index)) != QUEST_NONE;) {
            const u32 quest = static_cast<u32>(found);
            CharQuestInfo info;
            CharCliQuestGetInfo(quest, &info);
            if (quest < QUESTS && info.name && *info.name) Add(info.name, UI_WEB_LINK_MSG_SET_QUEST, quest);
        }
        index = 0;
        if (CharCliObjectiveEnum(&index) != QUEST_NONE)
            CreateEntryForWikiMission({MissionCliGetMapId(), MissionCliGetMap()});
    }
    void AddGuilds() {
        std::set<std::u16string> known;
        const auto add = [&](const char16_t* name) {
            if (name && *name && known.insert(name).second)
                Add(TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, name}}), UI_WEB_LINK_MSG_SET_GUILD, name);
        };
        for (const GuildAllianceEntry* entry = nullptr; (entry = GuildCliNextAllianceGuild(entry));)
            add(GuildCliGetName(entry->guild));
        for (u32 index = 0; const char16_t* const name = GuildCliEnumEntryName(&index);)
            add(name);
    }
    void AddRecentMissions() {
        for (const Mission& mission : s_recentMissions)
            CreateEntryForWikiMission(mission);
    }
    void AddRecentSkills() {
        constexpr u32 MOST_LISTED = 10;
        const std::vector<u32> bar = GetBarSkills();
        for (u32 listed = 0; const u32 skill : s_recentSkills)
            if (!std::ranges::count(bar, skill) && listed++ < MOST_LISTED) AddSkill(skill);
    }
    void AddOwnSkills() {
        constexpr u32 TEXT_PROFESSION = 70157;
        const u32 agentId = CharCliAgentGetControlled();
        if (!agentId) return;
        for (const u32 profession :
             {CharCliAgentGetPrimaryProfession(agentId), CharCliAgentGetSecondaryProfession(agentId)}) {
            if (!profession || profession >= CHAR_PROFESSIONS) continue;
            const char16_t* const name = TextEncodeId(ConstCharGetProfessionName(profession));
            Add(TextEncodeIdArgs(TEXT_PROFESSION, {{TEXT_CODED1, name}}), UI_WEB_LINK_MSG_SET_PROFESSION, profession);
        }
        for (const u32 skill : GetBarSkills())
            AddSkill(skill);
    }
    void AddTopics() {
        constexpr struct { u32 text, urlId; } LINKS[] = {{69093, 4}, {69091, 5}, {70158, 19}, {69090, 3}, {91435, 39}};
        for (const auto& link : LINKS)
            Add(TextEncodeId(link.text), UI_WEB_LINK_MSG_SET_URL, link.urlId);
    }

    void Arrange(CUiRoom& room) override {
        room.Top(CHILD_HEADER);
        room.Inset(18, FRAME_MARGIN_LEFT);
        room.Top(CHILD_LIST);
    }

    FrameId m_listId = 0;
    u32 m_groupType = GROUP_TYPES;
    u32 m_nextCode = 0;
    bool m_isAdding = false;  // a link that can't be asked for its caption yet
};

class CHelpPage : public CUiCtl {
    enum EChild : i32 { CHILD_TOPICS, CHILD_GROUPS, CHILD_TOPICS_HEADING, CHILD_GROUPS_HEADING };

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_TOPICS = 69096, TEXT_GROUPS = 70163;
        AddSection(CHILD_TOPICS_HEADING, TEXT_TOPICS, CHILD_TOPICS, {TOPICS});
        AddSection(CHILD_GROUPS_HEADING, TEXT_GROUPS, CHILD_GROUPS,
                   {QUESTS_GROUP, OWN_SKILLS, RECENT_SKILLS, RECENT_MISSIONS, GUILDS});
    }
    void AddSection(i32 headingCode, u32 heading, i32 listCode, std::initializer_list<u32> types) {
        AddText(headingCode, heading, {.textStyle = TEXT_STYLE_HEADER_2, .styles = CTLTEXT_STYLE_SINGLE_LINE});
        const FrameId listId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, listCode, CtlFrameListProc);
        for (const u32 type : types)
            CtlFrameListAddItem(listId, 0, type, UiCtlProc<CHelpEntryGroupFrame>, type);
    }
    void Arrange(CUiRoom& room) override {
        room.Top(CHILD_TOPICS_HEADING);
        room.Top(CHILD_TOPICS);
        room.Gap(12);
        room.Top(CHILD_GROUPS_HEADING);
        room.Top(CHILD_GROUPS);
    }
};

class CHelpGuide : public CUiCtl {
    enum EChild : i32 { CHILD_SEARCH, CHILD_EDIT, CHILD_DIVIDER, CHILD_VIEW };
    static constexpr u32 URL_CHARS = 256;

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_SEARCH = 70138;
        FrameSetClassFlags(AddButton(CHILD_SEARCH, TEXT_SEARCH), UiCtlBtnProc, UI_BTN_SMALL, 0);
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_EDIT, GmCtlEditReleaseFocusProc);
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT | UI_DIVIDER_STYLE_HEAVY, CHILD_DIVIDER, UiCtlDividerProc);
        AddView(CHILD_VIEW, UiCtlProc<CHelpPage>);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_EDIT && notify.notifyId == CTL_EDIT_NOTIFY_ENTER)
            return CtlBtnClick(Child(CHILD_SEARCH));
        if (notify.childCode != CHILD_SEARCH || notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        char16_t text[URL_CHARS];
        char address[URL_CHARS];
        CtlEditGetText(Child(CHILD_EDIT), URL_CHARS, text);
        if (*text)
            UrlSearch(text, URL_CHARS, address);
        else
            UrlGet(URL_ID_WIKI, URL_CHARS, address);
        UiOpenUrlText(address);
    }

    void Arrange(CUiRoom& room) override {
        room.Right(CHILD_SEARCH, {.minWidth = 100});
        room.Inset(3, FRAME_MARGIN_RIGHT);
        room.RestOfRow(CHILD_EDIT);
        room.EndRow(FRAME_MARGIN_BOTTOM);
        room.Bottom(CHILD_DIVIDER);
        room.Rest(CHILD_VIEW);
    }
};

}  // namespace

u32 HelpGuideProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CHelpGuide>(hdr, msg, out);
}

void HelpGuideAddRecentMission(u32 missionId, u32 missionMap) {
    constexpr std::size_t MOST_MISSIONS = 5;
    ASSERT(missionId < MISSIONS);
    AddRecent(s_recentMissions, {missionId, missionMap}, MOST_MISSIONS, UI_MSG_HELP_RECENT_CHANGED);
}

void HelpGuideAddRecentSkill(u32 skillId) {
    constexpr std::size_t MOST_SKILLS = 18;
    if (skillId && skillId < SKILLS && ConstSkillGetData(skillId).name != TEXT_NONE)
        AddRecent(s_recentSkills, skillId, MOST_SKILLS, UI_MSG_HELP_RECENT_SKILLS_CHANGED);
}

void HelpGuideClearRecent() {
    s_recentMissions.clear();
    s_recentSkills.clear();
}
