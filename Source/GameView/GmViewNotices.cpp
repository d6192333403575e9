#include "Game/Account/AcctCli.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Char/CharCliQuest.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/Chat/CommCli.h"
#include "Game/Guild/GuildCli.h"
#include "Game/Item/ItemInventory.h"
#include "Game/Mission/MsCli.h"
#include "Game/Party/PartySearch.h"
#include "GameView/GmViewInternal.h"
#include "Text/ConstKey.h"
#include "Text/TextApi.h"
#include "Ui/Core/UiAccountFeature.h"
#include "Ui/Core/UiInput.h"

// What the view tells the player in the chat.

namespace {

void Post(u32 textId, TextParams params) {
    CommCliPostCodedText(COMM_SYSTEM, TextEncodeIdArgs(textId, params));
}

// ---- Heroes say what they lack ----

constexpr u32 TEXT_SPEECH = 1643;
constexpr u32 TEXT_HERO_AI_MODES = 56359;  // + ECharAiMode
constexpr u32 TEXT_HERO_FREE_POINTS = 56362;
constexpr u32 TEXT_HERO_NO_SKILLS = 56560;
constexpr u32 TEXT_HERO_NO_WEAPON = 56561;
constexpr u32 TEXT_HERO_BARRED = 82876;
constexpr u32 TEXT_HERO_CONSTRUCT = 82779;

const char16_t* GetKeyName(u32 command) {
    const u32 key = UiInputGetKey(command);
    return ConstKeyGetText(key ? key : command);
}

void Say(const CharHero& hero, const char16_t* text) {
    const CharHeroData* const data = CharCliHeroFind(hero.hero);
    const char16_t* const name = data && data->name[0] ? TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, data->name}})
                                                       : GmViewGetAgentName(hero.agentId);
    CommCliPostCodedText(COMM_PARTY, TextEncodeIdArgs(TEXT_SPEECH, {{TEXT_CODED1, name}, {TEXT_CODED2, text}}));
}

void GmViewHeroWarning(const CharHero& hero) {
    constexpr u32 FEW_POINTS = 9;
    const u32 free = CharCliAttribGetPointsFree(hero.agentId);
    if (free > FEW_POINTS && free > CharCliAttribGetPointsTotal(hero.agentId) / 2)
        Say(hero,
            TextEncodeIdArgs(TEXT_HERO_FREE_POINTS, {{TEXT_NUM1, free}, {TEXT_CODED1, GetKeyName(CONST_KEY_SKILLS)}}));

    constexpr u32 HERO_CONSTRUCT = 16;
    if (hero.hero == HERO_CONSTRUCT && MissionCliGetMapFlags() & MISSION_TEAMS)
        Post(TEXT_HERO_BARRED, {{TEXT_CODED1, TextEncodeId(TEXT_HERO_CONSTRUCT)}});
}

bool HasSkills(u32 agentId) {
    u32 skill = 0, copy;
    for (u32 hotKey = 0; hotKey < CHAR_SKILL_HOTKEYS && !skill; ++hotKey)
        CharCliSkillBarGetSkill(agentId, hotKey, &skill, &copy);
    return skill;
}

void WarnOfEquipment(const CharHero& hero) {
    if (!HasSkills(hero.agentId))
        Say(hero, TextEncodeIdArgs(TEXT_HERO_NO_SKILLS, {{TEXT_CODED1, GetKeyName(CONST_KEY_SKILLS)}}));
    if (u32 isActive; !ItemCliGetEquippedItem(hero.inventoryId, ITEM_EQUIP_PRIMARY_HAND, &isActive))
        Say(hero, TextEncodeIdArgs(TEXT_HERO_NO_WEAPON, {{TEXT_CODED1, GetKeyName(CONST_KEY_INVENTORY)}}));
}

void OnHeroAiMode(const GmViewMsg& msg) {
    const auto& hero = msg.As<CharHero>();
    if (hero.aiMode < CHAR_AI_MODES) Say(hero, TextEncodeId(TEXT_HERO_AI_MODES + hero.aiMode));
}

// ---- Guilds and parties ----

void PostGuildAnnouncements() {
    constexpr struct { u32 index, textId; } TEXTS[] = {{2, 32923}, {0, 32921}, {1, 32922}};
    for (const auto& [index, textId] : TEXTS)
        if (const char16_t* const text = GuildCliGetAnnouncement(index)) Post(textId, {{TEXT_STR1, text}});
}

void OnGuildInvitation(const GmViewMsg& msg) {
    constexpr u32 TEXTS[] = {32919, 1844, 32920};  // by EGuildInvitation
    const GuildInvitation& invitation = *msg.As<UiMsgGuildInvitation>().invitation;
    if (invitation.kind == GUILD_INVITATION_ALLIANCE)
        Post(TEXTS[invitation.kind], {{TEXT_STR1, invitation.guildName}});
    else if (invitation.kind < arrsize(TEXTS))
        Post(TEXTS[invitation.kind], {{TEXT_STR1, invitation.inviter}, {TEXT_STR2, invitation.guildName}});
}

void OnSearchRequest(const GmViewMsg& msg) {
    constexpr u32 TEXT_WANTS_TO_JOIN = 57793;
    if (const PartySearchEntry* const entry = PartyCliGetSearchEntry(msg.As<u32>()))
        Post(TEXT_WANTS_TO_JOIN, {{TEXT_STR1, entry->leaderName}});
}

// ---- The account and quests ----

void OnAccountCount(const GmViewMsg& msg) {
    constexpr u32 TEXT_UNLOCKS_LEFT = 1728;
    const u32 type = UiAccountFeatureTypeFromId(msg.As<u32>());
    if (type == ACCOUNT_UNLOCK_TYPES) return;
    if (const u32 available = UiAccountFeatureGetAvailable(type))
        Post(TEXT_UNLOCKS_LEFT,
             {{TEXT_NUM1, available}, {TEXT_CODED1, TextEncodeId(UiAccountFeatureGetNameText(type))}});
}

void OnQuestUpdated(const GmViewMsg& msg) {
    constexpr u32 TEXT_QUEST_UPDATED = 1735;
    CharQuestInfo info;
    CharCliQuestGetInfo(msg.As<u32>(), &info);
    if (!info.name || !info.name[0]) return;
    const UiMsgText notice{TextEncodeIdArgs(TEXT_QUEST_UPDATED, {{TEXT_CODED1, info.name}})};
    FrameBroadcastMsg(UI_MSG_NOTIFY_TEXT, &notice);
}

constexpr GmViewReaction s_reactions[] = {
    {UI_MSG_HERO_ADDED, [](const GmViewMsg& msg) { GmViewHeroWarning(msg.As<CharHero>()); }},
    {UI_MSG_HERO_AI_MODE, OnHeroAiMode},
    {UI_MSG_GUILD_INVITATION_ADD, OnGuildInvitation},
    {UI_MSG_SEARCH_REQUEST_IN, OnSearchRequest},
    {UI_MSG_ACCOUNT_COUNT_SET, OnAccountCount},
    {UI_MSG_QUEST_UPDATED, OnQuestUpdated},
};

}  // namespace

std::span<const GmViewReaction> GmViewGetNoticeReactions() {
    return s_reactions;
}

const char16_t* GmViewGetAgentName(u32 agentId) {
    const char16_t* const name = CharCliAgentGetName(agentId);
    return name && name[0] ? name : TextEncodeId(TEXT_UNKNOWN);
}

void GmViewPostArrivalNotices() {
    if (GmViewIsOutpost()) PostGuildAnnouncements();
    for (u32 index = 0; const CharHero* const hero = CharCliHeroEnum(&index);) {
        GmViewHeroWarning(*hero);
        if (GmViewIsGameMap()) WarnOfEquipment(*hero);
    }
}
