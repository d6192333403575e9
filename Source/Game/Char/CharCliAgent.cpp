#include "Game/Char/CharCliMove.h"
#include "Game/Char/CharInternal.h"
#include "Game/Char/CharWire.h"
#include "Game/Guild/GuildCli.h"
#include "Game/Mission/MsCli.h"
#include "Net/Msg/MsgChannel.h"
#include "Text/TextApi.h"

// Players, classes, and the characters on the map.

constexpr u32 MIN_SCALE = 6;  // hundredths; below, a class has no size of its own
constexpr u32 CLASS_BASE = 0xF0000000;

// ---- Records ----

CChar* CharFind(u32 agentId) {
    const auto& chars = CharGetState().chars;
    return agentId < chars.size() ? chars[agentId].get() : nullptr;
}

CChar& CharEnsure(u32 agentId) {
    auto& chars = CharGetState().chars;
    if (agentId >= chars.size()) chars.resize(agentId + 1);
    if (!chars[agentId]) {
        chars[agentId] = std::make_unique<CChar>();
        chars[agentId]->agentId = agentId;
    }
    return *chars[agentId];
}

bool CharIsDead(u32 agentId) {
    const CChar* const character = CharFind(agentId);
    return character && character->status & CHAR_STATUS_DEAD;
}

static CChar& GetChar(u32 agentId) {
    CChar* const agent = CharFind(agentId);
    ASSERT(agent && agent->classId);
    return *agent;
}

static CPlayer* FindPlayer(u32 player) {
    const auto& players = CharGetState().players;
    return player < players.size() ? players[player].get() : nullptr;
}

// ---- Players ----

u32 CharCliPlayerGetAgent(u32 player) {
    const CPlayer* const data = FindPlayer(player);
    return data ? data->agentId : 0;
}

const char16_t* CharCliPlayerGetName(u32 player) {
    const CPlayer* const data = FindPlayer(player);
    return data ? data->name : nullptr;
}

const char16_t* CharCliPlayerGetCodedName(u32 player) {
    const CPlayer* const data = FindPlayer(player);
    return data ? data->codedName.c_str() : nullptr;
}

const char16_t* CharCliPlayerGetChatName(u32 player) {
    return CharCliPlayerGetName(player);
}

u32 CharCliPlayerFindByName(const char16_t* name) {
    const auto& players = CharGetState().players;
    for (u32 player = 1; player < players.size(); ++player) {
        if (players[player] && !StrCmp(players[player]->name, name)) return player;
    }
    return 0;
}

const CharPlayerData* CharCliPlayerGetData(u32 player) {
    const CPlayer* const data = FindPlayer(player);
    return data ? &data->data : nullptr;
}

u32 CharCliPlayerGetGuild(u32 player) {
    const CPlayer* const data = FindPlayer(player);
    return data ? data->guild : 0;
}

u32 CharCliPlayerGetAppearance(u32 player) {
    const CPlayer* const data = FindPlayer(player);
    return data ? data->classData.appearance : 0;
}

const CharPlayerGroup* CharCliPlayerGetGroup(u32 player) {
    const CPlayer* const data = FindPlayer(player);
    return data ? &data->group : nullptr;
}

u32 CharCliPlayerGetDisplayedTitleTier(u32 player) {
    const CPlayer* const data = FindPlayer(player);
    return data ? data->titleTier : 0;
}

const char16_t* CharCliPlayerGetCapeImage(u32 guild, u32, u32) {
    constexpr u32 TEXT_GUILD_AND_TAG = 510;
    const char16_t* const name = guild ? GuildCliGetName(guild) : nullptr;
    if (!name) return nullptr;
    return TextEncodeIdArgs(TEXT_GUILD_AND_TAG, {{TEXT_STR1, name}, {TEXT_STR2, GuildCliGetTag(guild)}});
}

// ---- Classes ----

const CharClass* CharCliClassGetData(u32 classId) {
    static const CharClass s_none;
    const u32 baseClass = classId & CLASS_BASE;
    switch (baseClass) {
        case CHAR_CLASS_NPC: {
            const CNpcClass* const npcClass = CharGetState().classes.Find({classId});
            return npcClass ? &npcClass->data : &s_none;
        }
        case CHAR_CLASS_PLAYER: {
            const CPlayer* const player = FindPlayer(classId - CHAR_CLASS_PLAYER);
            return player ? &player->classData : &s_none;
        }
    }
    ASSERT_SWITCH(baseClass);
}

bool CharCliCharacterEnumCompositeData(u32 agentId, u32* index, u32* compositeId) {
    const CharClass* const data = CharCliAgentGetNpcClass(agentId);
    if (!data || *index >= data->compositeCount) return false;
    *compositeId = data->composites[(*index)++];
    return true;
}

// ---- Characters ----

const char16_t* CharCliAgentGetName(u32 agentId) {
    const CChar* const character = CharFind(agentId);
    if (!character || !character->classId) return nullptr;
    if (!character->name.empty()) return character->name.c_str();
    return CharCliClassGetData(character->classId)->name;
}

u32 CharCliAgentGetAllegiance(u32 agentId) {
    const CChar& character = GetChar(agentId);
    const u32 token = AgentGetTeamToken(agentId);
    if (token == TEAM_TOKEN_TALKER) return CHAR_ALLEGIANCE_TALKER;
    if (token == TEAM_TOKEN_NEUTRAL) return CHAR_ALLEGIANCE_NEUTRAL;
    const u32 controlled = CharCliAgentGetControlled();
    if (!controlled || AgentGetTeamToken(controlled) != token) return CHAR_ALLEGIANCE_ENEMY;
    const u32 companion = CHAR_CLASS_HENCHMAN | CHAR_CLASS_PAIRED;
    const bool isOwn = character.player || CharCliClassGetData(character.classId)->flags & companion;
    return isOwn ? CHAR_ALLEGIANCE_OWN : CHAR_ALLEGIANCE_FRIEND;
}

const CharClass* CharCliAgentGetClassInfo(u32 agentId) {
    return CharCliClassGetData(GetChar(agentId).classId);
}

const CharClass* CharCliAgentGetNpcClass(u32 agentId) {
    const CChar* const character = CharFind(agentId);
    return character && character->classId && !character->player ? CharCliClassGetData(character->classId) : nullptr;
}

u32 CharCliAgentGetClassAppearance(u32 agentId) {
    const CChar& character = GetChar(agentId);
    return character.look ? character.look : CharCliClassGetData(character.classId)->look;
}

u32 CharCliAgentGetProp(u32 agentId, u32 prop) {
    if (prop >= CHAR_EQUIP_SLOTS) ASSERT_SWITCH(prop);
    const CChar* const character = CharFind(agentId);
    return character ? character->items[prop] : 0;
}

u32 CharCliAgentGetModelOverride(u32 agentId) {
    const CChar* const character = CharFind(agentId);
    return character ? character->appearance : 0;
}

u32 CharCliAgentGetPart(u32 agentId, u32 id) {
    ASSERT(id < 5);
    const CChar* const character = CharFind(agentId);
    return character ? character->parts[id] : 0;
}

u32 CharCliAgentGetPartDye(u32 agentId, u32 id) {
    ASSERT(id < 5);
    const CChar* const character = CharFind(agentId);
    return character ? character->partDyes[id] : 0;
}

u32 CharCliAgentGetBundle(u32 agentId) {
    const CChar* const character = CharFind(agentId);
    return character ? character->bundle : 0;
}

u32 CharCliHoldsBundle() {
    return CharCliAgentGetBundle(CharCliAgentGetControlled());
}

bool CharCliIsPartyAgent(u32 agentId) {
    const CChar* const character = CharFind(agentId);
    return character && character->isPartyAgent;
}

u32 CharCliGetAgentCounter(u32 agentId) {
    const CChar* const character = CharFind(agentId);
    return character ? character->counter : 0;
}

u32 CharCliGetAgentPercent(u32 agentId) {
    const CChar* const character = CharFind(agentId);
    return character ? character->percent : 100;
}

// ---- Agents that are characters ----

static void RefreshAllegiance(CChar& character) {
    const u32 allegiance = CharCliAgentGetAllegiance(character.agentId);
    if (character.allegiance == allegiance) return;
    character.allegiance = allegiance;
    g_charHooks.charSetAllegiance(character.agentId, allegiance);
}

void CharRefreshAllegiances() {
    for (const auto& character : CharGetState().chars) {
        if (character && character->classId) RefreshAllegiance(*character);
    }
}

static void* OnCreated(u32 agentId, u32 classId) {
    CChar& character = CharEnsure(agentId);
    const u32 player = (classId & CLASS_BASE) == CHAR_CLASS_PLAYER ? classId - CHAR_CLASS_PLAYER : 0;
    CPlayer* const data = FindPlayer(player);
    if (!data && !CharGetState().classes.Find({classId})) {
        CharRefuse("class", classId);
        classId = CHAR_CLASS_NPC;
    }
    character.classId = classId;
    character.player = data ? player : 0;
    character.allegiance = CharCliAgentGetAllegiance(agentId);
    if (data) {
        data->agentId = agentId;
        g_charHooks.setGuild(agentId, data->guild);
        g_charHooks.setProfessions(agentId, data->data.primary, data->data.secondary);
        g_charHooks.createPlayerChar(agentId, classId, player);
    } else {
        g_charHooks.createChar(agentId, classId);
    }
    for (u32 slot = 0; slot < CHAR_EQUIP_SLOTS; ++slot) {
        if (character.items[slot]) g_charHooks.charEquip(agentId, slot, character.items[slot]);
    }
    g_charHooks.setAttackSpeed(agentId, character.attackSeconds, character.attackFactor);
    CharOnCreated(agentId);
    return &character;
}

// Whoever belongs to the player keeps what his windows show.
static bool IsKept(u32 agentId) {
    return agentId == CharCliGetPlayerAgent() || CharCliHeroFindByAgent(agentId);
}

static void OnDestroyed(u32 agentId, void* record) {
    g_charHooks.destroyChar(agentId);
    CChar& character = *static_cast<CChar*>(record);
    if (CPlayer* const player = FindPlayer(character.player); player && player->agentId == agentId) player->agentId = 0;
    CharOnDestroyed(agentId);
    if (!IsKept(agentId)) return CharGetState().chars[agentId].reset();
    character.classId = character.player = 0;
}

static void OnChanged(u32 agentId, EAgentChange change) {
    CharControlled& controlled = CharGetState().own.controlled;
    const bool isControlled = controlled.agentId == agentId;
    switch (change) {
        case AGENT_CHANGE_GOAL:
            if (!isControlled || controlled.isSteered) return;
            controlled.hasGoal = true;
            controlled.goalMs = AgentGetTime();
            return;
        case AGENT_CHANGE_PLACE:
            if (isControlled) CharCliStopMoving();  // the server may have heard of another move since
            return;
        case AGENT_CHANGE_LOOK:
            controlled.hasTurned |= isControlled;  // the server may have heard since where else it looks
            return;
        case AGENT_CHANGE_TOKEN:
            if (isControlled) return CharRefreshAllegiances();
            return RefreshAllegiance(GetChar(agentId));
    }
}

static const CAgentOwner s_owner(QZ_AGENTDEF_CHAR, {OnCreated, OnDestroyed, OnChanged, CharReset, CharAdvance});

// ---- What the server says of players and classes ----

static void OnPlayer(const CharMsgPlayer& msg) {
    auto& players = CharGetState().players;
    if (msg.player >= players.size()) players.resize(msg.player + 1);
    const bool isNew = !players[msg.player];
    if (isNew) players[msg.player] = std::make_unique<CPlayer>();
    CPlayer& player = *players[msg.player];

    const bool isLookNew = player.classData.appearance != msg.appearance;
    const bool isGuildNew = player.guild != msg.guild;
    const bool isGroupNew = player.group.count != msg.groupCount;
    const bool isTitleNew = player.titleTier != msg.titleTier;
    const CharPlayerData old = player.data;
    player.agentId = msg.agentId;
    player.guild = msg.guild;
    player.titleTier = msg.titleTier;
    player.group.count = msg.groupCount;
    player.data = {msg.primary, msg.secondary, msg.isPvp, msg.level};
    StrCopy(player.name, msg.name, arrsize(player.name));
    player.codedName = TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, player.name}});
    player.classData.appearance = msg.appearance;
    player.classData.profession = player.data.primary;
    player.classData.name = player.codedName.c_str();
    if (msg.player == MissionCliGetPlayerId())  // texts speak to the player as to his character
        TextSetSex(CharCliAppearanceGet(CHAR_APPEARANCE_SEX, msg.appearance) == 1);
    if (isNew) return;

    const CChar* const character = CharFind(msg.agentId);
    const bool isOnMap = character && character->classId;
    const bool areProfessionsNew = old.primary != player.data.primary || old.secondary != player.data.secondary;
    if (isGuildNew && isOnMap) g_charHooks.setGuild(msg.agentId, msg.guild);
    if (areProfessionsNew && isOnMap) {
        g_charHooks.setProfessions(msg.agentId, player.data.primary, player.data.secondary);
    }
    if (isLookNew && isOnMap) {
        g_charHooks.charRebuildModel(msg.agentId, 0);
        CharPost(UI_MSG_AGENT_LOOK_CHANGED, 0, msg.agentId);
    }
    if (isGroupNew && isOnMap) g_charHooks.refreshColor(msg.agentId);
    if (isGroupNew) FrameBroadcastMsg(UI_MSG_PARTY_MARKER_CHANGED, msg.player);
    if (isTitleNew) CharPost(UI_MSG_PLAYER_TITLE_CHANGED, msg.player);
}

static void OnPlayerGone(const CharMsgPlayerGone& msg) {
    const CPlayer* const player = FindPlayer(msg.player);
    if (!player) return;
    const CChar* const character = CharFind(player->agentId);
    if (character && character->classId) return (void)CharRefuse("end of a player on the map", msg.player);
    CharGetState().players[msg.player].reset();
}

static void OnClass(const CharMsgClass& msg) {
    if ((msg.classId & CLASS_BASE) != CHAR_CLASS_NPC) return (void)CharRefuse("class", msg.classId);
    auto& classes = CharGetState().classes;
    CNpcClass* npcClass = classes.Find({msg.classId});
    if (!npcClass) {
        npcClass = new CNpcClass;
        npcClass->m_value = msg.classId;
        classes.Add(npcClass);
    }
    npcClass->name = msg.name;
    CharClass& data = npcClass->data;
    data = {.flags = msg.flags,
            .appearance = msg.appearance,
            .profession = msg.profession,
            .level = msg.level,
            .modelFileId = msg.modelFileId,
            .textureFileId = msg.textureFileId,
            .look = msg.look >> 24 < MIN_SCALE ? (msg.look & 0xFFFFFF) | CHAR_CLASS_LOOK : msg.look,
            .compositeCount = msg.compositeCount,
            .composites = {},
            .name = CharGetTextOrNull(npcClass->name)};
    std::copy(msg.composites, msg.composites + msg.compositeCount, data.composites);
}

// ---- What it says of a character ----

static void OnEquip(const CharMsgEquip& msg) {
    constexpr u32 MAX_HAND_ITEM = 65535;
    if (msg.slot < 2 && msg.itemId > MAX_HAND_ITEM) return (void)CharRefuse("item in a hand", msg.itemId);
    CChar& character = CharEnsure(msg.agentId);
    character.items[msg.slot] = msg.itemId;
    if (!character.classId) return;
    if (msg.itemId)
        g_charHooks.charEquip(msg.agentId, msg.slot, msg.itemId);
    else
        g_charHooks.charUnequip(msg.agentId, msg.slot);
}

static void OnLook(const CharMsgLook& msg) {
    CChar& character = CharEnsure(msg.agentId);
    character.appearance = msg.appearance;
    std::copy(std::begin(msg.parts), std::end(msg.parts), character.parts);
    std::copy(std::begin(msg.dyes), std::end(msg.dyes), character.partDyes);
    character.look = msg.look && msg.look >> 24 < MIN_SCALE ? (msg.look & 0xFFFFFF) | CHAR_CLASS_LOOK : msg.look;
    if (character.classId) g_charHooks.charRebuildModel(msg.agentId, 0);
    CharPost(UI_MSG_AGENT_LOOK_CHANGED, 0, msg.agentId);
}

static void OnName(const CharMsgName& msg) {
    CharEnsure(msg.agentId).name = msg.name;
    g_charHooks.nameChanged(msg.agentId);
    CharPost(UI_MSG_AGENT_NAME_OVERRIDE, msg.agentId);
}

static void OnBundle(const CharMsgBundle& msg) {
    u32& bundle = CharEnsure(msg.agentId).bundle;
    if (bundle == msg.itemId) return;
    bundle = msg.itemId;
    if (bundle)
        CharPost(UI_MSG_BUNDLE_HELD, msg.agentId, bundle);
    else
        CharPost(UI_MSG_BUNDLE_DROPPED, msg.agentId);
}

static void OnMember(const CharMsgMember& msg) {
    CChar& character = CharEnsure(msg.agentId);
    character.isPartyAgent = msg.isMember;
    if (character.classId) g_charHooks.charRefreshParty(msg.agentId);
}

static void OnCounter(const CharMsgCounter& msg) {
    CChar& character = CharEnsure(msg.agentId);
    const bool isCounterNew = character.counter != msg.counter;
    const bool isPercentNew = character.percent != msg.percent;
    character.counter = msg.counter;
    character.percent = msg.percent;
    if (isCounterNew) CharPost(UI_MSG_AGENT_COUNTER_CHANGED, msg.agentId);
    if (isPercentNew) CharPost(UI_MSG_AGENT_PERCENT_CHANGED, msg.agentId);
}

static const CMsgModule s_messages(MSG_CHANNEL_GAME, {},
                                   {MsgReceive<OnPlayer>(), MsgReceive<OnPlayerGone>(), MsgReceive<OnClass>(),
                                    MsgReceive<OnEquip>(), MsgReceive<OnLook>(), MsgReceive<OnName>(),
                                    MsgReceive<OnBundle>(), MsgReceive<OnMember>(), MsgReceive<OnCounter>()});
