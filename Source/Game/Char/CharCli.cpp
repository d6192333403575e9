#include "Game/Char/CharCli.h"

#include "Base/Log.h"
#include "Base/PropState.h"
#include "Base/Time.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharInternal.h"
#include "Game/Char/CharWire.h"
#include "Game/Mission/MsCli.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/NetGame.h"
#include "Settings/Pref.h"

// ---- Life ----

CharHooks g_charHooks;

struct CharContext {
    std::unique_ptr<CharState> state = std::make_unique<CharState>();
    bool hasAccountName = false;
    CharAccountName accountName;
    char16_t accountNameText[64] = {};
};

static const TPropState<PROP_CHAR, CharContext> s_context;

CharState& CharGetState() {
    return *s_context->state;
}

CharState::~CharState() {
    while (CNpcClass* npcClass = classes.Head())
        delete npcClass;
}

void CharReset() {
    s_context->state = std::make_unique<CharState>();
}

// ---- For all modules ----

bool CharRefuse(const char* what, u32 value) {
    LogMsg(LOG_ERROR, "A message of the game server can't be: %s %u", what, value);
    return false;
}

CharControlled* CharGetControlled() {
    CharControlled& controlled = CharGetState().own.controlled;
    return controlled.agentId ? &controlled : nullptr;
}

CharControlled* CharGetUnlocked() {
    CharControlled* const controlled = CharGetControlled();
    return controlled && !(controlled->flags & CHAR_TRANSACTION) ? controlled : nullptr;
}

CharControlled* CharGetLiving() {
    CharControlled* const controlled = CharGetControlled();
    return controlled && !CharIsDead(controlled->agentId) ? controlled : nullptr;
}

void CharLetServerLead(CharControlled& controlled) {
    controlled.isSteered = false;
    AgentYieldOwnMove(controlled.agentId);
}

// ---- Getters ----

u32 CharCliAgentGetControlled() {
    return CharGetState().own.controlled.agentId;
}

u32 CharCliGetPlayerAgent() {
    return CharGetState().own.playerAgent;
}

u32 CharCliGetChapter() {
    return CharGetState().own.chapter;
}

bool CharCliIsPvpCharacter() {
    const CharPlayerData* const data = CharCliPlayerGetData(MissionCliGetPlayerId());
    return data && data->isPvp;
}

bool CharCliIsBusy() {
    const CharControlled& controlled = CharGetState().own.controlled;
    return controlled.flags & CHAR_BUSY || TimeGetMs() - controlled.fellMs < controlled.downMs;
}

u32 CharCliGetStat(u32 stat) {
    ASSERT(stat < CHAR_STATS);
    return CharGetState().own.stats[stat];
}

u32 CharCliGetFactionMax(u32 faction) {
    ASSERT(faction < CHAR_FACTIONS);
    return CharGetState().own.factionMaxima[faction];
}

u32 CharCliGetAllegiance() {
    const u32(&allegiance)[2] = CharGetState().own.allegiance;
    return allegiance[0] == allegiance[1] ? 4 : allegiance[1] > allegiance[0];
}

u32 CharCliGetModeOption() {
    return CharGetState().own.modeOption;
}

u32 CharCliGetVisibilityMask() {
    return CharGetState().own.visibility;
}

bool CharCliOwnNameTagOff() {
    return CharGetState().own.isNameTagOff;
}

const CharAccountName* CharCliGetAccountNameData() {
    const CharContext& context = *s_context;
    return context.hasAccountName ? &context.accountName : nullptr;
}

// ---- Commands ----

void CharCliSetVisibility(u32 setBits, u32 clearBits) {
    GcSendMessage(CharAskVisibility{.setBits = setBits, .clearBits = clearBits});
}

void CharSendSettings(std::span<const u8> settings) {
    if (!CharCliGetPlayerAgent()) return;
    CharAskSettings message{};
    const std::size_t bytes = settings.size();
    ASSERT(bytes <= sizeof(message.data));
    message.bytes = static_cast<u32>(bytes);
    std::copy(settings.begin(), settings.end(), message.data);
    GcSendMessage(message);
}

void CharCliCreateSetPreview(u32 chapter, u32 profession) {
    GcSendMessage(CharAskPreview{.chapter = chapter, .profession = profession});
}

void CharCliSendAppearanceChange(u32 appearance) {
    GcSendMessage(CharAskAppearance{.appearance = appearance});
}

// ---- Control ----

static void Control(u32 agentId) {
    CharOwn& own = CharGetState().own;
    own.awaitedAgent = 0;
    if (own.controlled.agentId != agentId) own.controlled = {.agentId = agentId, .lastSent = AgentGetPoint(agentId)};
    own.controlled.cameraDir = AgentGetDirection(agentId);  // also when it is told again, after a new beginning
    CharRefreshAllegiances();
    g_charHooks.setViewAgent(agentId);
    if (own.isInitialized) return;
    own.isInitialized = true;
    FrameBroadcastMsg(UI_MSG_AGENT_INIT);
}

void CharOnCreated(u32 agentId) {
    if (CharGetState().own.awaitedAgent == agentId) Control(agentId);
}

void CharOnDestroyed(u32 agentId) {
    CharOwn& own = CharGetState().own;
    if (own.controlled.agentId == agentId) own.controlled = {};
}

static void OnControl(const CharMsgControl& msg) {
    CharOwn& own = CharGetState().own;
    const CChar* const character = CharFind(msg.agentId);
    if (character && character->classId) return Control(msg.agentId);
    own.controlled = {};
    own.awaitedAgent = msg.agentId;
}

// ---- What the server says ----

static void OnOwn(const CharMsgOwn& msg) {
    CharOwn& own = CharGetState().own;
    own.playerAgent = msg.agentId;
    own.chapter = msg.chapter;
}

static void OnPlayerNumber(const CharMsgPlayerNumber& msg) {
    FrameBroadcastMsg(UI_MSG_PLAYER_CHANGED, msg.player);
}

static void OnStats(const CharMsgStats& msg) {
    u32(&stats)[CHAR_STATS] = CharGetState().own.stats;
    u32 old[CHAR_STATS];
    std::copy(std::begin(stats), std::end(stats), old);
    std::copy(msg.stats, msg.stats + msg.statCount, stats);
    for (u32 stat = 0; stat < CHAR_STATS; ++stat) {
        if (stats[stat] != old[stat]) FrameBroadcastMsg(UI_MSG_CHAR_STAT_CHANGED, stat);
    }
}

static void OnFactions(const CharMsgFactions& msg) {
    for (u32 faction = 0; faction < CHAR_FACTIONS; ++faction) {
        u32& maximum = CharGetState().own.factionMaxima[faction];
        if (maximum == msg.maxima[faction]) continue;
        maximum = msg.maxima[faction];
        FrameBroadcastMsg(UI_MSG_FACTION_0_MAX_CHANGED + faction);
    }
}

static void OnFacts(const CharMsgFacts& msg) {
    CharOwn& own = CharGetState().own;
    const u32 changed = (own.visibility ^ msg.visibility) & CHAR_STATS_VIS;
    const bool isOptionNew = own.modeOption != msg.modeOption;
    own.visibility = msg.visibility & CHAR_STATS_VIS;
    own.modeOption = msg.modeOption;
    std::copy(std::begin(msg.allegiance), std::end(msg.allegiance), own.allegiance);
    own.isNameTagOff = msg.isNameTagOff;
    if (changed) CharPost(UI_MSG_VISIBILITY_CHANGED, changed);
    if (isOptionNew) CharPost(UI_MSG_MODE_OPTION, msg.modeOption);
}

static void OnAccountName(const CharMsgAccountName& msg) {
    CharContext& context = *s_context;
    const bool isNew = !context.hasAccountName;
    const bool isNameNew = StrCmp(context.accountNameText, msg.name);
    const bool areValuesNew = !std::equal(std::begin(msg.values), std::end(msg.values), context.accountName.values);
    StrCopy(context.accountNameText, msg.name, arrsize(context.accountNameText));
    std::copy(std::begin(msg.values), std::end(msg.values), context.accountName.values);
    context.accountName.name = context.accountNameText;
    context.hasAccountName = true;
    if (isNew) return FrameBroadcastMsg(UI_MSG_ACCOUNT_DATA_SET, &context.accountName);
    if (isNameNew) FrameBroadcastMsg(UI_MSG_ACCOUNT_NAME_CHANGED, &context.accountName);
    if (areValuesNew) FrameBroadcastMsg(UI_MSG_ACCOUNT_VALUES_CHANGED, &context.accountName);
}

static void OnSettings(const CharMsgSettings& msg) {
    PrefLoadCharacter({msg.settings, msg.settingsBytes});
}

static const CMsgModule s_messages(MSG_CHANNEL_GAME,
                                   {MsgSend<CharAskVisibility>(), MsgSend<CharAskSettings>(), MsgSend<CharAskPreview>(),
                                    MsgSend<CharAskAppearance>()},
                                   {MsgReceive<OnOwn>(), MsgReceive<OnControl>(), MsgReceive<OnPlayerNumber>(),
                                    MsgReceive<OnStats>(), MsgReceive<OnFactions>(), MsgReceive<OnFacts>(),
                                    MsgReceive<OnAccountName>(), MsgReceive<OnSettings>()});
